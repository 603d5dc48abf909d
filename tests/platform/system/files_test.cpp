/*
 * Checks reading, writing, replacing and deleting files through Windows paths, and reading profile
 * files. The fixture gives each test a folder: path() names something in it the Windows way,
 * folder() the Linux way, so results can be checked past the code under test. Writing must either
 * succeed or leave the old file with its content, owner and mode. Several tests depend on who runs
 * them, because root is not bound by mode bits.
 */
#include "platform/system/files.h"

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "platform/system/folders.h"
#include "platform/system/profile.h"
#include "tests/support/host_fixture.h"

namespace fs = std::filesystem;

namespace {

struct FilesTest : HostFixture {
  // An empty name means the test's folder itself.
  void setMode(const std::string& name, mode_t mode) { ASSERT_EQ(::chmod((folder() + "/" + name).c_str(), mode), 0); }
  // Counting the entries also reveals temporary files left behind by a failed operation.
  std::size_t fileCount() {
    return static_cast<std::size_t>(std::distance(fs::directory_iterator(folder()), fs::directory_iterator()));
  }
};

Bytes bytesOf(std::string_view text) { return Bytes(text.begin(), text.end()); }

}  // namespace

TEST_F(FilesTest, WholeFilesAreReadAndReplaced) {
  // The old content shows that a failed read empties the buffer instead of leaving stale bytes.
  Bytes bytes = bytesOf("old");
  EXPECT_FALSE(readWholeFile(path(L"a.dgn"), bytes));
  EXPECT_TRUE(bytes.empty());
  EXPECT_FALSE(readWholeFile(path(L""), bytes));  // a folder
  ASSERT_TRUE(writeWholeFile(path(L"Plan.dgn"), bytesOf("one")));
  ASSERT_TRUE(writeWholeFile(path(L"PLAN.DGN"), bytesOf("second")));
  ASSERT_TRUE(readWholeFile(path(L"plan.dgn"), bytes));
  EXPECT_EQ(bytes, bytesOf("second"));
  EXPECT_EQ(readFile(L"Plan.dgn"), "second");  // the file keeps its name
  EXPECT_EQ(fileCount(), 1u);
}

TEST_F(FilesTest, AFailedWriteLeavesTheOldContent) {
  writeFile(L"a.dgn", "old");
  setMode("a.dgn", 0640);
  // Two bytes still get through before writing fails. "new" therefore breaks off after "ne", while
  // "up" further down fits and succeeds.
  failWrites(path(L"a.dgn"), 2);
  EXPECT_FALSE(writeWholeFile(path(L"a.dgn"), bytesOf("new")));
  EXPECT_EQ(readFile(L"a.dgn"), "old");
  EXPECT_FALSE(writeWholeFile(path(L"missing\\a.dgn"), bytesOf("new")));
  EXPECT_EQ(fileCount(), 1u);
  EXPECT_TRUE(writeWholeFile(path(L"a.dgn"), bytesOf("up")));
  // The mode set above must survive, even though the content was replaced.
  EXPECT_EQ(fs::status(folder() + "/a.dgn").permissions(), fs::perms(0640));
}

TEST_F(FilesTest, LinksAreWrittenThrough) {
  writeFile(L"real.dgn", "old");
  // The content has to reach the target. Putting a new file in place of the link would leave
  // real.dgn old and destroy the link.
  fs::create_symlink("real.dgn", folder() + "/link.dgn");
  ASSERT_TRUE(writeWholeFile(path(L"link.dgn"), bytesOf("new")));
  EXPECT_TRUE(fs::is_symlink(folder() + "/link.dgn"));
  EXPECT_EQ(readFile(L"real.dgn"), "new");
}

TEST_F(FilesTest, ReadOnlyIsDecidedByTheModeBits) {
  writeFile(L"a.dgn", "old");
  writeFile(L"b.dgn", "b");
  EXPECT_FALSE(isReadOnlyFile(path(L"a.dgn")));
  // A file that is not there counts as read-only, so callers cannot take false to mean it exists.
  EXPECT_TRUE(isReadOnlyFile(path(L"missing.dgn")));
  // Root could write here regardless of the mode, so the functions must look at the bits
  // themselves for these refusals to hold.
  setMode("a.dgn", 0444);
  RawFile file;
  EXPECT_TRUE(isReadOnlyFile(path(L"a.dgn")));
  EXPECT_FALSE(writeWholeFile(path(L"a.dgn"), bytesOf("new")));
  EXPECT_FALSE(createEmptyFile(path(L"a.dgn")));
  EXPECT_FALSE(replaceFile(path(L"b.dgn"), path(L"a.dgn")));
  EXPECT_FALSE(deleteFile(path(L"a.dgn")));
  EXPECT_FALSE(file.open(path(L"a.dgn"), RawFile::Mode::ReadWrite));
  EXPECT_TRUE(file.open(path(L"a.dgn"), RawFile::Mode::Read));
  EXPECT_EQ(readFile(L"a.dgn"), "old");

  EXPECT_TRUE(isWritableFolder(path(L"")));
  setMode("", 0555);
  EXPECT_FALSE(isWritableFolder(path(L"")));
  EXPECT_FALSE(createEmptyFile(path(L"new.dgn")));
  EXPECT_EQ(temporaryFile(path(L""), L"DGN"), L"");
  setMode("", 0755);
  // None of the refused calls may have left a new file or removed one.
  EXPECT_EQ(fileCount(), 2u);
}

// As in a shared folder: only the owner of a file may change its mode.
TEST_F(FilesTest, FilesOfOthersAreReplacedWhereAllMayWriteThem) {
  constexpr uid_t kRoot = 0, kNobody = 65534;
  if (::getuid() != kRoot) GTEST_SKIP() << "only root can act as somebody else";
  for (const char* name : {"open.dgn", "shut.dgn", "new.tmp"}) writeFile(KyString::fromUtf8(name), name);
  setMode("open.dgn", 0666);
  // Replacing a file needs write permission for its folder, so the folder and its parent are
  // opened to everybody.
  for (const char* name : {"", ".."}) setMode(name, 0777);
  // Root stays as the saved user, which is what allows the change back below.
  ASSERT_EQ(::setresuid(kNobody, kNobody, kRoot), 0);
  // Results are only collected while acting as nobody. A failing assertion would leave the test
  // here and let the rest of the process run as the wrong user.
  const bool isShut = isReadOnlyFile(path(L"shut.dgn")), isOpen = !isReadOnlyFile(path(L"open.dgn"));
  const bool writesShut = writeWholeFile(path(L"shut.dgn"), bytesOf("new"));
  const bool replacesOpen = replaceFile(path(L"new.tmp"), path(L"open.dgn"));
  ASSERT_EQ(::setresuid(kRoot, kRoot, kRoot), 0);
  EXPECT_TRUE(isShut && isOpen && replacesOpen && !writesShut);
  // Each file was filled with its own name: open.dgn now holds the text of new.tmp, and shut.dgn
  // still its own.
  EXPECT_EQ(readFile(L"open.dgn") + readFile(L"shut.dgn"), "new.tmpshut.dgn");
}

TEST_F(FilesTest, WhatReplacesAFileBelongsToItsOwnerAndGroup) {
  constexpr uid_t kDraughtsman = 4710;
  constexpr gid_t kOffice = 4711;
  for (const char* name : {"written.dgn", "moved.dgn", "new.tmp"}) writeFile(KyString::fromUtf8(name), "old");
  for (const std::string name : {"written.dgn", "moved.dgn"}) {
    if (::chown((folder() + "/" + name).c_str(), kDraughtsman, kOffice) != 0)
      GTEST_SKIP() << "only root can give files away";
    // The mode includes the set-group-ID bit, which is easily lost when a file is replaced.
    setMode(name, 02660);
  }
  // Both ways of replacing are tried, since each must pass on owner, group and mode.
  EXPECT_TRUE(writeWholeFile(path(L"written.dgn"), bytesOf("new")));
  EXPECT_TRUE(replaceFile(path(L"new.tmp"), path(L"moved.dgn")));
  for (const std::string name : {"written.dgn", "moved.dgn"}) {
    struct stat status {};
    ASSERT_EQ(::stat((folder() + "/" + name).c_str(), &status), 0);
    EXPECT_EQ(status.st_uid, kDraughtsman) << name;
    EXPECT_EQ(status.st_gid, kOffice) << name;
    EXPECT_EQ(status.st_mode & 07777, 02660u) << name;
  }
}

TEST_F(FilesTest, FilesAreMadeMovedAndDeleted) {
  fs::create_directory(folder() + "/sub");
  EXPECT_FALSE(fileExists(path(L"sub")));
  EXPECT_FALSE(deleteFile(path(L"sub")));
  writeFile(L"a.dgn", "text");
  // An existing file is emptied, not refused.
  EXPECT_TRUE(createEmptyFile(path(L"a.dgn")));
  EXPECT_EQ(readFile(L"a.dgn"), "");
  writeFile(L"new.tmp", "new");
  EXPECT_TRUE(replaceFile(path(L"new.tmp"), path(L"A.DGN")));
  EXPECT_EQ(readFile(L"a.dgn"), "new");
  // Replacing moved new.tmp away, so a second attempt finds no source.
  EXPECT_FALSE(replaceFile(path(L"new.tmp"), path(L"a.dgn")));
  EXPECT_TRUE(deleteFile(path(L"A.dgn")));
  // Deleting what is already gone counts as success.
  EXPECT_TRUE(deleteFile(path(L"A.dgn")));
  EXPECT_FALSE(fileExists(path(L"a.dgn")));
}

TEST_F(FilesTest, IdentityIsSharedByHardLinksOnly) {
  writeFile(L"a.dgn", "same");
  fs::create_hard_link(folder() + "/a.dgn", folder() + "/link.dgn");
  fs::copy_file(folder() + "/a.dgn", folder() + "/copy.dgn");
  FileIdentity a, link, copy;
  ASSERT_TRUE(fileIdentity(path(L"a.dgn"), a) && fileIdentity(path(L"link.dgn"), link) &&
              fileIdentity(path(L"copy.dgn"), copy));
  // A hard link is a second name for the same file, while a copy with equal content is another
  // file.
  EXPECT_EQ(a, link);
  EXPECT_NE(a, copy);
  EXPECT_FALSE(fileIdentity(path(L""), a));
}

TEST_F(FilesTest, TemporaryFilesAreNewAndTheirFoldersGoWithEverything) {
  KyString a = temporaryFile(temporaryFolder(), L"KyD");
  KyString b = temporaryFile(temporaryFolder(), L"KyD");
  EXPECT_TRUE(fileExists(a) && fileExists(b) && a != b);
  EXPECT_TRUE(a.startsWith(temporaryFolder() + L"KyD")) << a.toUtf8();
  EXPECT_EQ(createdFiles().size(), 2u);
  EXPECT_TRUE(deleteFile(a) && deleteFile(b));

  KyString sub = temporarySubfolder(L"KyDgn");
  ASSERT_TRUE(writeWholeFile(sub + L"drawing.txt", bytesOf("copy")));
  // The first two files are gone from the list. The new entries are the subfolder and the drawing
  // in it, and deleteFolder removes both.
  EXPECT_EQ(createdFiles().size(), 2u);
  EXPECT_TRUE(deleteFolder(sub));
  EXPECT_TRUE(createdFiles().empty());
  EXPECT_FALSE(deleteFolder(path(L"")));  // only what was made as temporary
  setFolder(SystemFolder::Temporary, L"");
  // Without a temporary folder both functions return empty text rather than a path somewhere else.
  EXPECT_EQ(temporaryFolder() + temporarySubfolder(L"KyDgn"), L"");
}

TEST_F(FilesTest, RawFilesPatchInPlaceAndReportEveryLostByte) {
  RawFile file;
  EXPECT_FALSE(file.open(path(L"a.dgn"), RawFile::Mode::Write));  // neither made
  writeFile(L"a.dgn", "0123456789");
  ASSERT_TRUE(file.open(path(L"a.dgn"), RawFile::Mode::ReadWrite));  // nor emptied
  // The two bytes land at 4 and 5 and the position moves to 6, so readSome can fill only four of
  // its six bytes.
  file.seek(4);
  file.write(bytesOf("xy"));
  EXPECT_EQ(file.length(), 10u);
  Bytes bytes(6);
  EXPECT_EQ(file.readSome(bytes), 4u);
  file.seek(8);
  // Only two bytes follow position 8. Unlike readSome, read must fill the whole buffer or throw.
  EXPECT_THROW(file.read(bytes), FileError);
  file.close();
  EXPECT_EQ(readFile(L"a.dgn"), "0123xy6789");

  // Three bytes get through: "ab" and the first of "cd". The lost byte is reported by an
  // exception, and what was written stays in the file.
  failWrites(path(L"A.dgn"), 3);
  ASSERT_TRUE(file.open(path(L"a.dgn"), RawFile::Mode::Create));
  file.write(bytesOf("ab"));
  EXPECT_THROW(file.write(bytesOf("cd")), FileError);
  file.close();
  EXPECT_EQ(readFile(L"a.dgn"), "abc");

  if (fs::exists("/dev/full")) {  // a real full disk
    fs::create_symlink("/dev/full", folder() + "/full.dgn");
    EXPECT_FALSE(writeWholeFile(path(L"full.dgn"), bytesOf("x")));
  }
}

TEST_F(FilesTest, ProfilesAreReadLikeTheSystemReadsThem) {
  // The text mixes what real files contain: two kinds of line ends, blanks around names and
  // values, empty lines, a comment, a repeated key and a repeated section.
  const std::string text =
      "before=1\r\n[other]\nkey=no\n[ ImageManager ]\r\nImages=\r\n no , name \r\n\r\n;note\n 1,a b.png,1,0, \r\n"
      "Key = \"  42 \" \nKEY=second\n[ImageManager]\nkey=late\n";
  writeFile(L"a.ini", text);
  // Only the first section of that name counts, so "late" is missing. Lines without an equals sign
  // are kept, trimmed.
  EXPECT_EQ(profileSection(path(L"A.ini"), L"imagemanager"),
            (std::vector<KyString>{L"Images=", L"no , name", L"1,a b.png,1,0,", L"Key=\"  42 \"", L"KEY=second"}));
  // The first of two equal keys wins. Its quotes go, but the blanks they protect stay.
  EXPECT_EQ(profileString(path(L"a.ini"), L"ImageManager", L"key"), L"  42 ");
  EXPECT_EQ(profileString(path(L"a.ini"), L"ImageManager", L"none"), L"");
  EXPECT_TRUE(profileSection(path(L"a.ini"), L"missing").empty());
  EXPECT_TRUE(profileSection(path(L"missing.ini"), L"other").empty());

  // FF FE marks UTF-16 with the low byte first, so the loop puts a zero after each character.
  std::string wide = "\xFF\xFE";
  for (char c : std::string("[s]\nk=\xE4" + std::string(60, 'x'))) wide += {c, '\0'};
  writeFile(L"wide.ini", wide);
  EXPECT_EQ(profileString(path(L"wide.ini"), L"s", L"k"), L"\u00E4" + KyString(40, L'x'));
}
