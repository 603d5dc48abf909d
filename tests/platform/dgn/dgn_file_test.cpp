/*
 * Checks how a design file is opened and recognised, using real files written into the fixture's
 * folder. The tests go through create(), which wraps a path in a document and asks for a DgnFile,
 * and then through LoadDgnFile(), which gives a verdict on the contents. The two steps refuse
 * different things: a missing or write-protected file yields no object, while bad contents or a
 * file that has since vanished show up as a load status.
 */
#include "platform/dgn/file/dgn_file.h"

#include <sys/stat.h>

#include "platform/system/storage.h"
#include "tests/support/host_fixture.h"

namespace {

struct DgnFileTest : HostFixture {
  std::shared_ptr<DgnFile> create(const KyString& name, DgnOpenMode mode = DgnOpenMode::Read) {
    return DgnFile::Create(DgnDocument::CreateForLocalFile(path(name)), mode, nullptr);
  }
};

// Overwrites the first bytes of a zero-filled file, so its length stays at size. A literal
// converts to string_view up to its first zero byte, so start must not contain one.
std::string v7File(std::string_view start, std::size_t size = 1538) {
  std::string file(size, '\0');
  return file.replace(0, start.size(), start);
}

}  // namespace

TEST_F(DgnFileTest, TheHeaderTellsWhatTheFileIs) {
  // The "cut" row starts like the accepted "2D" one, so its length alone makes it fail; the two
  // rows after it differ from "2D" in a single byte.
  const struct {
    const char* what;
    std::string bytes;
    DgnLibraryStatus status;
  } cases[] = {{"2D", v7File("\x08\x09\xFE\x02"), DgnLibraryStatus::Ok},
               {"3D", v7File("\xC8\x09\xFE\x02"), DgnLibraryStatus::Ok},
               {"cut", v7File("\x08\x09\xFE\x02", 1535), DgnLibraryStatus::NotADesignFile},
               {"another first element", v7File("\x08\x05\xFE\x02"), DgnLibraryStatus::NotADesignFile},
               {"another length", v7File("\x08\x09\xFE\x03"), DgnLibraryStatus::NotADesignFile},
               {"empty", "", DgnLibraryStatus::NotADesignFile}};
  for (const auto& c : cases) {
    writeFile(L"a.dgn", c.bytes);
    auto file = create(L"a.dgn");
    ASSERT_NE(file, nullptr);
    DgnFormat format = DgnFormat::Unknown;
    int major = 0, minor = 0;
    EXPECT_NE(file->GetVersion(format, major, minor), DgnLibraryStatus::Ok);  // not loaded yet
    EXPECT_EQ(file->LoadDgnFile(), c.status) << c.what;
    EXPECT_EQ(file->GetVersion(format, major, minor) == DgnLibraryStatus::Ok, c.status == DgnLibraryStatus::Ok);
    EXPECT_EQ(format, c.status == DgnLibraryStatus::Ok ? DgnFormat::V7 : DgnFormat::Unknown) << c.what;
  }
  // A storage with nothing put into it is enough to get a status of its own instead of
  // NotADesignFile.
  ASSERT_TRUE(IStorage::create()->save(path(L"v8.dgn")));
  EXPECT_EQ(create(L"v8.dgn")->LoadDgnFile(), DgnLibraryStatus::NewerVersion);
}

TEST_F(DgnFileTest, FilesMustExistAndBeWritableForWriting) {
  EXPECT_EQ(DgnDocument::CreateForLocalFile(L""), nullptr);
  EXPECT_EQ(DgnDocument::CreateForLocalFile(path(L"")), nullptr);
  EXPECT_NE(DgnDocument::CreateForLocalFile(path(L"new.dgn")), nullptr);
  EXPECT_EQ(create(L"new.dgn"), nullptr);
  // One byte is no design file, yet create() accepts it, because the contents are not judged
  // before loading.
  writeFile(L"a.dgn", "x");
  EXPECT_NE(create(L"a.dgn", DgnOpenMode::ReadWrite), nullptr);
  ASSERT_EQ(::chmod((folder() + "/a.dgn").c_str(), 0444), 0);
  EXPECT_EQ(create(L"a.dgn", DgnOpenMode::ReadWrite), nullptr);
  auto file = create(L"a.dgn");
  ASSERT_NE(file, nullptr);
  // The object does not keep the file readable: once the path is gone, loading reports CannotRead.
  ASSERT_EQ(::unlink((folder() + "/a.dgn").c_str()), 0);
  EXPECT_EQ(file->LoadDgnFile(), DgnLibraryStatus::CannotRead);
}
