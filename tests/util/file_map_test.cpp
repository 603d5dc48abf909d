/*
 * Tests a map whose keys are files rather than path texts. Entries go in through operator[] under
 * one path and are looked up under other spellings, through links, or after the file on disk has
 * been replaced. The order of steps on disk and in the map is part of each test.
 */
#include "util/file_map.h"

#include <filesystem>

#include "platform/system/files.h"
#include "tests/support/host_fixture.h"

namespace {

class FileMapTest : public HostFixture {
 protected:
  void link(const char* target, const char* name) const {
    std::filesystem::create_symlink(folder() + "/" + target, folder() + "/" + name);
  }
};

TEST_F(FileMapTest, FindsAFileUnderEveryPathThatNamesIt) {
  writeFile(L"site.dgn", "one");
  std::filesystem::create_directory(folder() + "/real");
  link("site.dgn", "other.dgn");
  link("real", "way");
  FileMap<int> files;
  files[path(L"site.dgn")] = 1;
  // The key is stored before its file exists, and must still match once the file is written and
  // reached through the link.
  files[path(L"real\\new.dgn")] = 2;  // not there yet
  writeFile(L"real/new.dgn", "two");
  const struct {
    const wchar_t* name;
    int value;
  } cases[] = {
      {L"SITE.DGN", 1}, {L"real\\..\\site.dgn", 1}, {L"other.dgn", 1}, {L"way\\New.dgn", 2}, {L"real\\site.dgn", 0}};
  for (const auto& one : cases) {
    const int* found = files.find(path(one.name));
    EXPECT_EQ(found ? *found : 0, one.value) << KyString(one.name).toUtf8();
  }
  EXPECT_FALSE(files.find(L""));
}

TEST_F(FileMapTest, KeepsTheOthersWhenOneIsRemovedAndAFileWhenItIsReplaced) {
  FileMap<int> files;
  for (int i = 1; i <= 3; ++i) {
    const KyString name = std::to_wstring(i) + L".dgn";
    writeFile(name, "old");
    files[path(name)] = i;
  }
  files.removeValue(2);
  // Deleting first puts a new file behind the old name, yet the entry has to stay.
  ASSERT_TRUE(deleteFile(path(L"3.dgn")));
  writeFile(L"3.dgn", "another file of the same name");
  EXPECT_EQ(*files.find(path(L"1.dgn")), 1);
  EXPECT_FALSE(files.find(path(L"2.dgn")));
  EXPECT_EQ(*files.find(path(L"3.dgn")), 3);
  files[path(L"2.dgn")] = 4;
  EXPECT_EQ(*files.find(path(L"2.dgn")), 4);
}

}  // namespace
