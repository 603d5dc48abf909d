/*
 * Checks the translation between Windows paths and Linux files, the handling of path text and the
 * tables of drives and shares. The fixture builds a small tree and maps D: and one share into it;
 * whatever no other drive covers lies on Z:, the root. Lookups ignore case, and folders unchanged
 * for long are looked up through a remembered listing. That is why several tests set folder times
 * by hand or run their cases twice.
 */
#include "platform/system/paths.h"

#include <filesystem>

#include "platform/system/network.h"
#include "tests/support/host_fixture.h"

namespace fs = std::filesystem;

namespace {

struct PathsTest : HostFixture {
  PathsTest() {
    fs::create_directories(folder() + "/cad/site");
    fs::create_directories(folder() + "/plans");
    for (const char* file : {"/cad/site/Plan.dgn", "/plans/b.dgn", "/cad/\u00C4x.dgn"})
      writeFile(KyString::fromUtf8(file), "");
    setDrive(L'D', folder() + "/cad/");
    setShare(L"\\\\SRV1\\plans", folder() + "/plans");
  }
  // Nobody has changed anything for long: names are then looked up in another way.
  void quieten() const {
    const auto anHourAgo = fs::file_time_type::clock::now() - std::chrono::hours(1);
    for (const char* name : {"", "/cad", "/cad/site", "/plans"}) fs::last_write_time(folder() + name, anHourAgo);
  }
  std::string linux(const KyString& path) const {  // below the test's folder
    // The folder differs from run to run, so it is cut off. Other results, such as the empty one
    // for a path that leads nowhere, stay as they are.
    std::string found = toLinuxPath(path);
    return found.starts_with(folder()) ? found.substr(folder().size()) : found;
  }
};

}  // namespace

TEST_F(PathsTest, WindowsTextFindsTheLinuxFile) {
  // Drives and shares are roots that ".." cannot leave. An empty result means that the drive, the
  // share or a folder on the way is unknown, or that the path contains a zero; a missing last name
  // is no error.
  const struct {
    KyString path;
    std::string file;
  } cases[] = {
      {L"D:\\site\\Plan.dgn", "/cad/site/Plan.dgn"},
      {L"d:/SITE/plan.DGN", "/cad/site/Plan.dgn"},
      {L"D:site\\plan.dgn", "/cad/site/Plan.dgn"},
      {L"D:\\site\\.\\\\..\\x.dgn", "/cad/x.dgn"},
      {L"D:\\..\\..\\x.dgn", "/cad/x.dgn"},
      {L"\\\\srv1\\Plans\\B.DGN", "/plans/b.dgn"},
      {L"\\\\srv1\\Plans\\..\\..\\B.DGN", "/plans/b.dgn"},
      {L"D:\\\u00E4X.DGN", "/cad/\u00C4x.dgn"},
      {L"D:\\SITE\\New.dgn", "/cad/site/New.dgn"},  // a new file is spelled as asked, its folder as it is
      {L"D:\\", "/cad"},
      {L"\\\\srv2\\plans\\b.dgn", ""},
      {L"\\\\srv1", ""},
      {L"E:\\b.dgn", ""},
      {L"D:\\nowhere\\b.dgn", ""},
      {L"", ""},
      {KyString(std::wstring(L"D:\\site\0x", 9)), ""},
  };
  for (const auto& c : cases) EXPECT_EQ(linux(c.path), c.file) << c.path.toUtf8();
  // The folders were made just now, so the first pass read them afresh. The second must find the
  // same through the remembered listing.
  quieten();
  for (const auto& c : cases) EXPECT_EQ(linux(c.path), c.file) << c.path.toUtf8();

  KyString upper = path(L"PLANS\\B.DGN").toUpper();
  EXPECT_EQ(linux(upper), "/plans/b.dgn");
  EXPECT_EQ(linux(upper.mid(2)), "/plans/b.dgn");  // "\..." is the root of the current drive
}

TEST_F(PathsTest, OfEqualNamesTheExactOneThenTheFirstCounts) {
  for (const wchar_t* name : {L"plan", L"plaN", L"PLan", L"plAn", L"pLan"})
    writeFile(L"cad/site/" + KyString(name) + L".dgn", "");
  for (int round = 0; round < 2; ++round, quieten()) {
    EXPECT_EQ(linux(L"D:\\site\\plan.dgn"), "/cad/site/plan.dgn");
    // No file is spelled like this, so the first in byte order counts: "PL" comes before "Pl", and
    // capitals before small letters.
    EXPECT_EQ(linux(L"D:\\site\\PLAN.DGN"), "/cad/site/PLan.dgn");
  }
}

// Nobody sees a folder being read, but what appears in it without a change of its time is only found by reading again.
TEST_F(PathsTest, AQuietFolderIsReadOnceUntilItsTimeChanges) {
  const std::string site = folder() + "/cad/site";
  const auto anHourAgo = fs::file_time_type::clock::now() - std::chrono::hours(1);
  fs::last_write_time(site, anHourAgo);
  EXPECT_EQ(linux(L"D:\\site\\ROAD.DGN"), "/cad/site/ROAD.DGN");  // there is none
  writeFile(L"cad/site/Road.dgn", "");
  // Writing the file changed the time of the folder. Setting it back makes the remembered listing
  // look current, so the file stays unseen.
  fs::last_write_time(site, anHourAgo);
  EXPECT_EQ(linux(L"D:\\site\\ROAD.DGN"), "/cad/site/ROAD.DGN");

  // Any other time makes the folder be read again.
  fs::last_write_time(site, anHourAgo + std::chrono::seconds(1));
  EXPECT_EQ(linux(L"D:\\site\\ROAD.DGN"), "/cad/site/Road.dgn");

  const auto justNow = fs::file_time_type::clock::now();  // on a disk that counts in long steps
  // A time this recent proves nothing, as another change could leave it the same. Such a folder is
  // read at each lookup, so Bridge.dgn is found although the time did not move.
  fs::last_write_time(site, justNow);
  EXPECT_EQ(linux(L"D:\\site\\BRIDGE.DGN"), "/cad/site/BRIDGE.DGN");
  writeFile(L"cad/site/Bridge.dgn", "");
  fs::last_write_time(site, justNow);
  EXPECT_EQ(linux(L"D:\\site\\BRIDGE.DGN"), "/cad/site/Bridge.dgn");
}

TEST_F(PathsTest, RelativePathsStartInTheWorkingFolder) {
  // The working folder belongs to the whole process, so it is put back at the end.
  fs::path before = fs::current_path();
  fs::current_path(folder() + "/cad/site");
  EXPECT_EQ(linux(L"plan.dgn"), "/cad/site/Plan.dgn");
  EXPECT_EQ(linux(L"..\\..\\PLANS/b.dgn"), "/plans/b.dgn");
  EXPECT_EQ(fullPath(L"..\\New.dgn"), L"D:\\New.dgn");
  // One step further up lies outside the folder of D:, so the result can only be named on Z:.
  EXPECT_EQ(fullPath(L"..\\..\\New.dgn"), path(L"New.dgn"));
  EXPECT_EQ(toWindowsPath("plan.dgn"), L"D:\\site\\plan.dgn");
  fs::current_path(before);
}

TEST_F(PathsTest, LinuxFilesGetTheLongestDrive) {
  setDrive(L'E', folder() + "/cad/site");
  // E: lies inside D: and wins as the longer match. Only whole folder names match, so cadx does
  // not belong to cad. A backslash or broken UTF-8 in a Linux name has no Windows spelling and
  // gives empty text.
  const struct {
    std::string file;
    KyString path;
  } cases[] = {
      {folder() + "/cad/a.dgn", L"D:\\a.dgn"},
      {folder() + "/cad", L"D:\\"},
      {folder() + "/cad/site/x/", L"E:\\x"},
      {folder() + "/cadx/a.dgn", path(L"cadx\\a.dgn")},
      {"/", L"Z:\\"},
      {folder() + "/plans/b.dgn", path(L"plans\\b.dgn")},
      {folder() + "/a\\b.dgn", L""},
      {folder() + "/a\xFF.dgn", L""},
  };
  for (const auto& c : cases) EXPECT_EQ(toWindowsPath(c.file), c.path) << c.file;
  setDrive(L'Z', "");  // cannot be taken away
  EXPECT_EQ(toWindowsPath("/x"), L"Z:\\x");
}

TEST_F(PathsTest, PathTextIsCutWithoutTheDisk) {
  // Either slash separates, but the parts keep them as written. The extension starts at the last
  // dot of the name, so the dot in the folder "a.b" does not count.
  const struct {
    KyString path, drive, folder, name, extension;
  } cases[] = {{L"C:\\a\\b/c\\m.dgn", L"C:", L"\\a\\b/c\\", L"m", L".dgn"},
               {L"\\\\srv\\plans\\m.v1.dgn", L"", L"\\\\srv\\plans\\", L"m.v1", L".dgn"},
               {L"a.b\\name", L"", L"a.b\\", L"name", L""},
               {L"C:m", L"C:", L"", L"m", L""}};
  for (const auto& c : cases) {
    PathParts parts = splitPath(c.path);
    // The bars keep the parts apart, so a character in the wrong part is noticed.
    EXPECT_EQ(parts.drive + L"|" + parts.folder + L"|" + parts.name + L"|" + parts.extension,
              c.drive + L"|" + c.folder + L"|" + c.name + L"|" + c.extension);
  }
  // The third ".." has nothing left to remove and stops at the root. The slash at the end is
  // dropped.
  EXPECT_EQ(fullPath(L"x:\\a\\.\\B\\..\\..\\..\\c/"), L"x:\\c");
  EXPECT_EQ(fullPath(L"q:a"), L"q:\\a");
  // Server and share together form the root, so ".." removes neither.
  EXPECT_EQ(fullPath(L"//srv/Plans/../x"), L"\\\\srv\\Plans\\x");
  EXPECT_EQ(safeFileName(L"..\\a/b:c\n*d.pat"), L".._a_b_c__d.pat");
}

TEST_F(PathsTest, LongPathsAreSpelledAsOnTheDisk) {
  // Folders and file get their spelling from the disk, while the drive, like a share, stays as
  // typed.
  EXPECT_EQ(longPath(L"d:\\SITE\\..\\site\\PLAN.dgn"), L"d:\\site\\Plan.dgn");
  EXPECT_EQ(longPath(L"\\\\srv1\\PLANS\\B.DGN"), L"\\\\srv1\\PLANS\\b.dgn");
  EXPECT_EQ(longPath(L"D:\\"), L"D:\\");
  EXPECT_EQ(longPath(L"D:\\site\\missing.dgn"), L"");
}

TEST_F(PathsTest, NetworkTablesFollowDrivesAndShares) {
  setComputerName(L"DESK");
  setShare(L"\\\\desk\\cad", folder() + "/cad");
  // This share is listed without its folder, yet asking for it by name still gives the folder.
  setShare(L"\\\\DESK\\hidden", folder() + "/plans", ShareListing::WithoutFolder);
  setDrive(L'N', folder() + "/plans", L"\\\\SRV1\\plans");
  EXPECT_EQ(driveRoots(), (std::vector<KyString>{L"D:\\", L"N:\\", L"Z:\\"}));
  EXPECT_EQ(driveType(L"d:"), DriveType::Local);
  EXPECT_EQ(driveType(L"N:\\"), DriveType::Network);
  EXPECT_EQ(driveType(L"Q:"), DriveType::Missing);

  KyString name;
  // D: is a local drive without a network name, so an error code comes back.
  EXPECT_EQ(universalName(L"D:\\x", name), 2250u);
  EXPECT_EQ(universalName(L"n:\\sub\\b.dgn", name), 0u);
  EXPECT_EQ(name, L"\\\\SRV1\\plans\\sub\\b.dgn");
  setUniversalNameError(L'N', 1222);
  EXPECT_EQ(universalName(L"N:\\b.dgn", name), 1222u);

  std::vector<LocalShare> shares = localShares();
  // Only shares of this computer are listed, its name compared without case, so the one on SRV1 is
  // missing.
  ASSERT_EQ(shares.size(), 2u);
  EXPECT_EQ(shares[0].name + shares[0].folder, L"\\\\desk\\cadD:\\");
  EXPECT_EQ(shares[1].name + shares[1].folder, L"\\\\DESK\\hidden");
  NetShareInfo* info = nullptr;
  ASSERT_EQ(netShareGetInfo(nullptr, L"HIDDEN", 2, &info), 0u);
  // The folder is given as a Windows path, and N: is the drive that covers it.
  EXPECT_EQ(KyString(info->folder), L"N:\\");
  // The caller owns the returned information and has to free it.
  EXPECT_EQ(netApiBufferFree(info), 0u);
  EXPECT_NE(netShareGetInfo(nullptr, L"other", 2, &info), 0u);
}
