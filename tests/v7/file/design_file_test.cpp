// Design files as a whole: opened, made and written.
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/system.h"
#include "tests/support/v7_words.h"
#include "v7/file/database.h"
#include "v7/geometry/line.h"

using v7words::Words;

namespace {

// Each test gets a folder of its own, made in the constructor and removed with all that the test
// wrote in the destructor, so tests leave nothing behind for one another.
class V7DesignFile : public testing::Test {
 protected:
  V7DesignFile() : m_folder(temporarySubfolder(L"V7")), m_path(m_folder + L"a.dgn") {}
  ~V7DesignFile() override { deleteFolder(m_folder); }

  // Goes through a real file on disk, since the database opens paths and not bytes. Each call
  // replaces m_file with a fresh database, so nothing of an earlier read remains, and pointers
  // into the earlier one dangle from then on.
  Status read(const std::vector<std::uint8_t>& bytes) {
    EXPECT_TRUE(writeWholeFile(m_path, bytes));
    m_file = std::make_unique<MsV7Database>();
    return m_file->readFile(m_path);
  }
  Status read(const V7Design& design) { return read(design.bytes()); }

  // EXPECT and not ASSERT, because a fatal assertion needs a function that returns void. After a
  // failed read the test goes on with whatever bytes there are.
  std::vector<std::uint8_t> contents(const KyString& path) {
    std::vector<std::uint8_t> bytes;
    EXPECT_TRUE(readWholeFile(path, bytes));
    return bytes;
  }

  // Must stay declared before m_path: members are initialized in the order of their declaration,
  // and m_path is built from this one.
  KyString m_folder;
  KyString m_path;
  std::unique_ptr<MsV7Database> m_file;
};

// Builds a level name table: seven words in front, the last of them the number of entries, then
// for each entry the level, its name and 34 zero words.
Words namedLevels(const std::vector<std::pair<int, std::string>>& names) {
  Words body{0, 421, 0x0200, 0, 0, 0, static_cast<std::uint16_t>(names.size())};
  for (const auto& [level, name] : names) {
    body = v7words::join({body, {static_cast<std::uint16_t>(level)}, v7words::ansi(name, 34), Words(34, 0)});
  }
  // The body has a fixed length, so short lists are filled up with zeros. A list that is too long
  // would lose its last names here without notice.
  body.resize(423, 0);
  return v7words::plainElement(66, 6, body);
}

}  // namespace

TEST_F(V7DesignFile, OpensOnlyWhatBeginsWithItsHeader) {
  V7Design design;
  std::vector<std::uint8_t> header = design.withoutEnd().bytes();
  EXPECT_EQ(read(header), Status::Ok);
  EXPECT_EQ(m_file->getFileName(), m_path);
  EXPECT_EQ(MsV7Database().readHeaderOnly(m_path), Status::Ok);
  // Byte 2 is the low half of the second word, which holds the length of the header. The two ways
  // to open tell this apart differently: readFile finds no design file, while readHeaderOnly
  // reports that nothing was made.
  header[2] = 0xFD;  // one word less
  EXPECT_EQ(read(header), Status::NotADesignFile);
  EXPECT_EQ(MsV7Database().readHeaderOnly(m_path), Status::NothingMade);
  // Now the last byte is gone too, so the file is shorter than a header and both ways give the
  // same answer.
  header.pop_back();
  EXPECT_EQ(read(header), Status::NotADesignFile);
  EXPECT_EQ(MsV7Database().readHeaderOnly(m_path), Status::NotADesignFile);
  EXPECT_EQ(MsV7Database().readFile(m_folder + L"none.dgn"), Status::NotADesignFile);
}

TEST_F(V7DesignFile, OpensNothingThatOffsetsOf32BitsDoNotReach) {
  ASSERT_EQ(read(V7Design()), Status::Ok);
  // The file still begins with a good header, so only its size can be the reason to refuse it. Cut
  // to 32 bits, that size would be 4096, which looks like a small and complete design; the check
  // has to be made on the full size.
  std::filesystem::resize_file(toLinuxPath(m_path), (1ull << 32) + 4096);  // takes no room on the disk
  EXPECT_EQ(MsV7Database().readFile(m_path), Status::NotADesignFile);
  EXPECT_EQ(MsV7Database().readHeaderOnly(m_path), Status::NotADesignFile);
}

TEST_F(V7DesignFile, ComesBackByteForByte) {
  V7Design design;
  design.add(v7words::line({.level = 5, .color = 3, .weight = 2}, {0, 0, 0}, {1000000, 0, 0}));
  const Words line = v7words::line({.level = 5}, {0, 0, 0}, {5.25, 0, 0}, v7words::Fractions::Written);
  for (int i = 0; i < 3000; ++i) design.add(v7words::complex(12, {}, {line, line}));  // more than one piece of writing
  ASSERT_EQ(read(design), Status::Ok);
  const KyString copy = m_folder + L"b.dgn";
  ASSERT_EQ(m_file->writeFile(copy), Status::Ok);
  const std::vector<std::uint8_t> written = contents(copy);
  std::vector<std::uint8_t> expected = design.bytes();
  expected[1532] = 4;  // what the header of a 2D file ends with
  // This must be an ASSERT: the mismatch below takes the length from written alone and would run
  // past the end of a shorter expected.
  ASSERT_EQ(written.size(), expected.size());
  // Comparing the position of the first difference with the length makes a failure print one
  // offset instead of two large byte dumps. Without a difference the position equals the length.
  const auto difference = std::mismatch(written.begin(), written.end(), expected.begin());
  EXPECT_EQ(difference.first - written.begin(), written.end() - written.begin()) << "first byte that differs";
}

TEST_F(V7DesignFile, KeepsTheOldContentWhenWritingFails) {
  ASSERT_EQ(read(V7Design()), Status::Ok);
  const std::vector<std::uint8_t> old = contents(m_path);
  MsV7Database unwritable;
  ASSERT_EQ(unwritable.readFile(m_path), Status::Ok);
  // A name map is added so that this database differs from the file on disk, which makes a write
  // that did take place visible in the content and in the size.
  auto& names = *unwritable.addElement(std::make_unique<MsV7NameMaps>());
  ASSERT_TRUE(names.addName(1, KyString(1000, L'x')));
  EXPECT_EQ(unwritable.writeFile(m_folder + L"no such folder\\a.dgn"), Status::InvalidInput);
  EXPECT_EQ(contents(m_path), old);
  // A failed write leaves the database usable: the same object can be written afterwards, even
  // over the file that it was read from, and the growth of 1520 bytes comes from the added name
  // map.
  EXPECT_EQ(unwritable.writeFile(m_path), Status::Ok);
  EXPECT_EQ(contents(m_path).size(), old.size() + 1520);
}

TEST_F(V7DesignFile, ListsTheLevelsThatItsElementsUse) {
  const auto line = [](int level, int style = 0) {
    return v7words::line({.level = level, .style = style}, {0, 0, 0}, {1, 0, 0});
  };
  V7Design design;
  // Level 9 has a name but only a deleted line, so it must not be listed. Level 5 is named twice,
  // and the first table wins with A.
  design.add(line(7, 3))
      .add(v7words::deleted(line(9)))
      .add(v7words::complex(12, {.level = 2}, {line(5), v7words::complex(12, {.level = 6}, {line(4)}), line(3)}))
      .add(namedLevels({{5, "A"}, {9, "no"}}))
      .add(namedLevels({{5, "B"}, {7, "C"}}));
  ASSERT_EQ(read(design), Status::Ok);
  std::vector<KyString> names;
  for (std::uint32_t i = 0; i < m_file->getLevelCount(); ++i) names.push_back(m_file->getLevel(i)->getLevelName());
  // The order is that of first use, with the direct components of an element before deeper ones:
  // after the chain on level 2 come 5, 6 and 3, and only then the 4 that lies within 6.
  EXPECT_EQ(names, (std::vector<KyString>{L"C", L"2", L"A", L"6", L"3", L"4"}));
  EXPECT_EQ(m_file->getLevel(6), nullptr);
}

TEST_F(V7DesignFile, TakesUnitsAndRangeFromItsHeader) {
  V7Design::Units units{.master = "FT", .sub = "IN", .subPerMaster = 12, .uorPerSub = 1000000000};
  ASSERT_EQ(read(V7Design(true, units)), Status::Ok);
  const MsModelSettingsBase& settings = *m_file->getActiveModel()->getSettings();
  EXPECT_TRUE(settings.is3D());
  // 12 inches to the foot times 1000000000 units to the inch gives 12000000000, while 32 bits end
  // at 4294967295. The product has to be made in a wider type.
  EXPECT_EQ(settings.getUorPerStorage(), 12e9);  // beyond 32 bits
  EXPECT_EQ(settings.getMasterUnitRatio(), 0.3048);
  EXPECT_EQ(settings.getSubUnitRatio(), 0.0254);
  EXPECT_FALSE(settings.isSubUnitMetric());
  EXPECT_EQ(settings.getSubUnitLabel(), L"IN");
  KyGePoint3d low;
  KyGePoint3d high;
  settings.getRange(low, high);
  // The range reaches up to the largest signed 32-bit coordinate.
  EXPECT_EQ(high.y, 2147483647);
  EXPECT_EQ(m_file->getModels().getCount(HiddenModels::Included), 1u);
  EXPECT_EQ(m_file->getModels().getAt(HiddenModels::Included, 1), nullptr);
}

TEST_F(V7DesignFile, HandsOutIdsAndKeysThatNoElementHas) {
  V7Design design;
  for (int id : {5, 9}) {
    design.add(v7words::element(3, {}, Words(8, 0), {v7words::linkage(0x7D2F, v7words::plainInteger(id))}));
  }
  ASSERT_EQ(read(design), Status::Ok);
  // One more than the highest id in the file, not the gap at 6. The call uses the number up, which
  // is why the elements below go on with 11.
  EXPECT_EQ(m_file->nextSequenceNumber(), 10u);
  // Index 0 is the file header, so the first added element stands at 1.
  EXPECT_EQ(m_file->findElementById(5), m_file->getActiveModel()->getElementAt(1));
  EXPECT_EQ(m_file->findElementById(6), nullptr);
  EXPECT_EQ(m_file->nextGeneratedCellName(), L"CMP001");
  EXPECT_EQ(m_file->nextGeneratedCellName(), L"CMP002");

  // Elements of an export get theirs when they are appended, components first.
  auto chain = MsV7Element::createFromHeader({.type = 12}, false);
  chain->addChild(std::make_unique<MsV7Line2D>());
  // The model takes ownership, so the chain is reached through the returned pointer from here on.
  // Register is what gives ids to the chain and its component: 11 to the line, then 12 to the
  // chain.
  MsV7Element* added = m_file->model().appendElement(std::move(chain), MsV7Model::Ids::Register);
  std::uint32_t id = 0;
  EXPECT_EQ(added->getChild(0)->getLinkage7D2F(id), MsV7IdState::InMemory);
  EXPECT_EQ(id, 11u);
  (void)added->getLinkage7D2F(id);
  EXPECT_EQ(id, 12u);
}
