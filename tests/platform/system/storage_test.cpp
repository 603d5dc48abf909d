/*
 * Exercises storages in memory and as files: trees are saved, reopened and compared, damaged files
 * are opened, and names, stream positions, copies and failing calls are checked. makeTree builds
 * the common sample from seeded bytes, so two calls give equal trees, and describe turns a tree
 * into one string for comparison. failStorage makes a coming storage call fail, to show that the
 * failure reaches the caller.
 */
#include "platform/system/storage.h"

#include <sys/stat.h>

#include <map>
#include <random>

#include "platform/system/ole.h"
#include "tests/support/host_fixture.h"

namespace {

using StorageTest = HostFixture;

constexpr ClassId kSomeClass = makeClassId(0x7AABBB95, 0x79BE, 0x4C0F, {1, 2, 3, 4, 5, 6, 7, 8});

// The same size and seed give the same bytes. The 1 is added because minstd_rand replaces a seed
// of 0 by 1, so seeds 0 and 1 would otherwise give equal streams.
Bytes someBytes(std::size_t size, std::uint32_t seed) {
  std::minstd_rand random(seed + 1);
  Bytes bytes(size);
  for (auto& byte : bytes) byte = static_cast<std::uint8_t>(random() >> 8);
  return bytes;
}

// Streams at every limit of the format, storages in storages, names of any script.
std::shared_ptr<IStorage> makeTree() {
  auto root = IStorage::create();
  root->setClassId(kSomeClass);
  // Each stream has its own seed, so streams exchanged in the file differ in content and not just
  // in name.
  std::uint32_t seed = 0;
  for (std::size_t size : {0, 1, 63, 64, 65, 511, 512, 4095, 4096, 4097, 70000})
    root->createStream(KyString().format(L"stream %d", static_cast<int>(size)))->setBytes(someBytes(size, seed++));
  auto below = root->createStorage(L"00000001");
  below->setClassId(kSomeClass);
  below->createStorage(L"\u00C4\u0416")
      ->createStream(
          L"\x01"
          L"Ole")
      ->setBytes(someBytes(20, seed));
  return root;
}

// The map sorts by UTF-8 name, so the order in which a storage lists its entries does not matter.
// Each storage starts with its class id and stands in braces within its parent, so a lost id or a
// moved entry changes the text.
std::string describe(const IStorage& storage) {  // everything below, in name order
  std::map<std::string, std::string> entries;
  for (const auto& entry : storage.entries())
    entries[entry.name.toUtf8()] = entry.stream
                                       ? std::string(entry.stream->bytes().begin(), entry.stream->bytes().end())
                                       : "{" + describe(*entry.storage) + "}";
  std::string text(storage.classId().begin(), storage.classId().end());
  for (const auto& [name, content] : entries) text += name + "=" + content + ";";
  return text;
}

}  // namespace

TEST_F(StorageTest, ATreeComesBackWhole) {
  auto root = makeTree();
  ASSERT_TRUE(root->save(path(L"a.dgn")));
  // Opened in other case than it was saved, which must still find the file.
  auto read = IStorage::open(path(L"A.dgn"));
  ASSERT_NE(read, nullptr);
  EXPECT_EQ(describe(*read), describe(*root));
  // Both names have eight characters, so the letters decide, and '0' comes before 's'.
  EXPECT_EQ(read->entries()[0].name, L"00000001");  // shorter names first, then by letter
  EXPECT_EQ(read->entries()[1].name, L"stream 0");
  // Case is ignored beyond ASCII too: the names were made with capital letters.
  EXPECT_NE(read->openStorage(L"00000001")->openStorage(L"\u00E4\u0436"), nullptr);
}

TEST_F(StorageTest, AStreamThatIsMadeWhileItIsWrittenStandsInTheFileLikeAnyOther) {
  for (const std::size_t size : {100, 4096, 70001}) {
    const auto whole = makeTree(), made = makeTree();
    const Bytes content = someBytes(size, 7);
    whole->createStream(L"Design")->setBytes(content);
    // The size is promised beforehand and the callback must deliver just that much: for 100, ten
    // zeros and then 90 bytes, after which the first ten are replaced. The start is asked of the
    // target because the stream need not begin at position 0 there. The content is captured by
    // reference and has to outlive both toBytes and save.
    made->createStream(L"Design")->setSource(size, [&](ByteTarget& target) {
      const std::uint64_t start = target.position();
      target.write(Bytes(10));
      target.write(std::span(content).subspan(10));
      target.rewrite(start, std::span(content).first(10));
    });
    Bytes expected, inMemory, inFile;
    ASSERT_TRUE(whole->toBytes(expected) && made->toBytes(inMemory) && made->save(path(L"a.dgn")));
    ASSERT_TRUE(readWholeFile(path(L"a.dgn"), inFile));
    EXPECT_EQ(inMemory, expected) << size;
    EXPECT_EQ(inFile, expected) << size;
  }
}

TEST_F(StorageTest, ManyEntriesAndLargeFilesKeepTheirTables) {
  auto root = IStorage::create();
  for (int i = 0; i < 40000; ++i)
    root->createStream(KyString().format(L"%08d", i))->setBytes({static_cast<std::uint8_t>(i)});
  Bytes large(16'000'000);  // the header has room for the tables of 7 MB, the first list behind it for 8 more
  // One byte in each block of 512 carries the low eight bits of the block number, so neighbouring
  // blocks that change places show: offset 512 holds 1, offset 1024 holds 2.
  for (std::size_t at = 0; at < large.size(); at += 512) large[at] = static_cast<std::uint8_t>(at >> 9);
  root->createStream(L"large")->setBytes(large);
  Bytes file;
  ASSERT_TRUE(root->toBytes(file));
  auto read = IStorage::openBytes(file);
  ASSERT_NE(read, nullptr);
  EXPECT_EQ(read->entries().size(), 40001u);
  EXPECT_EQ(read->openStream(L"00039999")->bytes(), Bytes{39999 & 0xFF});
  EXPECT_EQ(read->openStream(L"LARGE")->bytes(), large);
}

TEST_F(StorageTest, DamagedFilesAreRefusedOrReadButNeverOverrun) {
  Bytes whole;
  ASSERT_TRUE(makeTree()->toBytes(whole));
  // Steps of 509 move each cut by three bytes against the 512-byte blocks, so cuts fall at varying
  // places within them. Size 0 is among them: empty input gives null too.
  for (std::size_t size = 0; size + 1024 < whole.size(); size += 509)
    EXPECT_EQ(IStorage::openBytes(std::span(whole).first(size)), nullptr) << size;
  // The fixed seed repeats the same damage in every run.
  std::minstd_rand random(5);
  std::size_t tables = whole.size() - 4096;  // directory and tables stand at the end
  for (int i = 0; i < 4000; ++i) {
    Bytes damaged = whole;
    for (int k = 0; k < 4; ++k) {
      // Half of the hits go to the first 512 bytes and half to the last 4096, where a wrong value
      // misleads the reader more than in stream content.
      std::size_t at = random() % 2 ? random() % 512 : tables + random() % 4096;
      damaged[at] = static_cast<std::uint8_t>(random() % 3 ? random() >> 8 : 0xFF);
    }
    (void)IStorage::openBytes(damaged);  // the sanitizers judge
  }
}

TEST_F(StorageTest, NamesAreUniqueWithoutRegardToCaseAndLimited) {
  auto root = IStorage::create();
  EXPECT_EQ(root->createStream(L""), nullptr);
  // The limit counts UTF-16 units: 31 fit and 32 do not, so 16 characters of two units each are
  // already too long.
  EXPECT_EQ(root->createStream(KyString(32, L'x')), nullptr);
  EXPECT_EQ(root->createStorage(KyString(16, L'\U0001D11E')), nullptr);  // two units each
  EXPECT_NE(root->createStream(KyString(31, L'x')), nullptr);
  root->createStream(L"Contain");
  root->createStream(L"b");
  // Takes the place of the stream "Contain", since the names differ only in case. That leaves
  // three entries, and the name no longer opens as a stream.
  root->createStorage(L"CONTAIN");
  EXPECT_EQ(root->entries().size(), 3u);
  EXPECT_EQ(root->openStream(L"contain"), nullptr);
  EXPECT_TRUE(root->remove(L"Contain"));
  EXPECT_FALSE(root->remove(L"Contain"));
  EXPECT_NE(root->openStream(L"B"), nullptr);
}

TEST_F(StorageTest, StreamsAreWrittenAtTheirPositionWhileOthersAreAdded) {
  auto root = IStorage::create();
  auto stream = root->createStream(L"Contain");
  std::size_t written = 0;
  EXPECT_TRUE(stream->write(Bytes{1, 2, 3}, &written));
  // Adding an entry between two writes must disturb neither the stream held here nor its position.
  root->createStorage(L"00000001");
  EXPECT_TRUE(stream->write(Bytes{4}));
  stream->seek(1);
  EXPECT_TRUE(stream->write(Bytes{9}));
  EXPECT_EQ(stream->bytes(), (Bytes{1, 9, 3, 4}));
  // Two bytes past the end of four; the gap is filled with zeros.
  stream->seek(6);
  EXPECT_TRUE(stream->write(Bytes{7}));
  EXPECT_EQ(stream->bytes(), (Bytes{1, 9, 3, 4, 0, 0, 7}));
  // Only the next write fails. It must report 0 bytes written and leave the stream usable for the
  // write after it.
  failStorage(StorageCall::Write);
  EXPECT_FALSE(stream->write(Bytes{5}, &written));
  EXPECT_EQ(written, 0u);
  EXPECT_TRUE(stream->write(Bytes{5}));
}

TEST_F(StorageTest, CopiesAndItemsAreIndependent) {
  auto root = makeTree();
  auto target = root->createStorage(L"copy");  // inside its own source
  // The target grows within the tree that is being copied, and the copy must still come to an end.
  ASSERT_TRUE(root->copyTo(*target));
  COleClientItem item;
  ASSERT_TRUE(loadOleObject(*target, item));
  std::string before = describe(*target);
  // Emptying the stream in the copy must reach neither the item loaded from it nor the source it
  // was copied from.
  target->openStream(L"stream 1")->setBytes({});
  EXPECT_EQ(describe(*item.storage()), before);
  EXPECT_NE(describe(*target), before);
  EXPECT_EQ(root->openStream(L"stream 1")->bytes().size(), 1u);
  EXPECT_FALSE(saveOleObject(COleClientItem(), *root));
  failStorage(StorageCall::Copy);
  EXPECT_FALSE(saveOleObject(item, *root));
}

TEST_F(StorageTest, OnlyWritableFilesOpenForWriting) {
  writeFile(L"text.dgn", std::string(3000, 'x'));
  EXPECT_EQ(IStorage::open(path(L"text.dgn")), nullptr);
  ASSERT_TRUE(makeTree()->save(path(L"a.dgn")));
  // Without write permission the file still opens for reading, but neither opens for writing nor
  // lets save replace it.
  ASSERT_EQ(::chmod((folder() + "/a.dgn").c_str(), 0444), 0);
  EXPECT_NE(IStorage::open(path(L"a.dgn")), nullptr);
  EXPECT_EQ(IStorage::open(path(L"a.dgn"), true), nullptr);
  EXPECT_FALSE(makeTree()->save(path(L"a.dgn")));
}
