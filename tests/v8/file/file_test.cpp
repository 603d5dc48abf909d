// V8 files as a whole: what the exported functions list, making one from a seed, what stands beside the models.
#include "core/design/open_files.h"
#include "core/values/colors.h"
#include "platform/dgn/tables/color_map.h"
#include "platform/dgn/tables/levels.h"
#include "platform/host/annotation/db_attribute.h"
#include "tests/v8/file/file_fixture.h"
#include "v8/file/dictionary.h"
#include "v8/file/doc_properties.h"
#include "v8/file/file_header.h"
#include "v8/file/tag_set.h"

namespace {

// Exercises whole V8 files, through the exported DGN functions and through files made from a seed.
// A V8Design is the source: it is saved to disk, then loaded, imported or used as the seed of a
// new target. New files are changed in memory, saved, and mostly checked on a second object opened
// from the target, so that what is compared has been through the disk. Handles, contexts and file
// objects have to end in the right order, because the list of open files and the current
// translation setup are reached through global functions and outlive single calls.
class V8File : public V8FileFixture {
 protected:
  static DgnFileHandle load(const KyString& design) { return DGNLoadFile(design, KyString(), 0x80000000, 1); }
  static DgnError lastError() { return static_cast<DgnError>(getLastErrorCode()); }
  // Goes through the list of open files, so a file made here counts as open until it is closed,
  // and a second request for its target can be refused.
  Status createListed(const KyString& name, MsDatabaseBase*& file) {
    return openFiles()->createDatabase(path(name), path(L""), false, file);
  }
  V8Design design;
};

TEST_F(V8File, IsListedThroughTheExportedFunctions) {
  design.addLevel(7, L"Walls");
  design.addModel(L"Paper", DgnModelType::Sheet);
  // The last two numbers make a foot 3048/10000 of a metre. At 10000 units to the metre, the line
  // added next runs from x = -1 ft to 10 ft and up to y = 2 ft, which is what the extents below
  // must say.
  changeInfo(design.addModel(L"Site"), [](ModelInfo& info) { info.masterUnit = {1, 1, 10000, 3048, L"ft"}; });
  design.add(design.line({-3048, 0, 0}, {30480, 6096, 0}), 7);
  DgnColorMap colors;
  colors.GetColor(5) = {1, 2, 3};
  DgnColorMap::SetForFile(colors, design.file());

  DgnFileHandle file = load(saved(design));
  ASSERT_EQ(DGNGetVersion(file), DgnVersion::V8);
  // The design has three models, but the sheet is not counted among the items. Site therefore
  // follows the design's first model at index 1.
  ASSERT_EQ(DGNGetItemCount(file), 2u);
  DgnItemHandle item = DGNGetItem(file, 1);
  MsDgnItemInfo info;
  KyDbExtents extents;
  std::uint32_t unit = 0;
  ASSERT_EQ(DGNGetItemInfo(item, info), Status::Ok);
  EXPECT_EQ(info.name, L"Site");
  EXPECT_TRUE(!info.isMasterUnitMetric && info.isSubUnitMetric && info.isStorageUnitMetric);
  EXPECT_EQ(DGNGetItemUnits(item, true, unit), Status::Ok);
  EXPECT_EQ(unit, 2u);
  EXPECT_EQ(DGNGetItemExtents(item, true, extents), Status::Ok);
  EXPECT_NEAR(extents.minPoint().x, -1, 1e-9);
  EXPECT_NEAR(extents.maxPoint().y, 2, 1e-9);

  KyString name;
  // One more than the level added here, and Walls still comes first.
  ASSERT_EQ(DGNGetLevelCount(file), 2u);
  EXPECT_EQ(DGNGetLevelName(DGNGetLevel(file, 0), name), Status::Ok);
  EXPECT_EQ(name, L"Walls");
  KyArray<KyString> styles;
  DGNGetLineStyleNames(file, styles);
  EXPECT_EQ(styles.length(), 8);
  // The first colour component ends up in the lowest byte: {1, 2, 3} reads as 0x030201.
  EXPECT_EQ(DGNGetColorTableItem(file, 5), 0x030201u);

  // Closing the file succeeds while an item is still held, but the file stays open until that item
  // is closed too. The translation setup follows the same life: it is there between the two calls
  // and gone after the second.
  EXPECT_EQ(DGNCloseFile(file), Status::Ok);
  EXPECT_EQ(DGNGetVersion(file), DgnVersion::V8);  // its model is still in use
  EXPECT_NE(currentTransSetup(), nullptr);
  EXPECT_EQ(DGNCloseItem(item), Status::Ok);
  EXPECT_EQ(DGNGetVersion(file), DgnVersion::NotOpen);
  EXPECT_EQ(currentTransSetup(), nullptr);
}

// The handle from load() stays open across both imports, so they meet a file that is already in
// use. If the first import used up the elements or left its translation state behind, the second
// would find fewer than the line and the shared cell, or an empty Door block.
TEST_F(V8File, OneThatStaysOpenGivesEachImportAllItsElements) {
  design.addLevel(7, L"Walls");
  design.add(design.line({0, 0, 0}, {10000, 0, 0}), 7);
  design.addDefinition(L"Door", {design.line({0, 0, 0}, {0, 10000, 0})});
  design.add(design.sharedCell(L"Door", {0, 0, 0}), 7);
  DgnFileHandle file = load(saved(design));
  for (int imports = 0; imports < 2; ++imports) {
    // A fresh drawing for each round; otherwise the entities of the first import would be counted
    // again in the second.
    Drawing into;
    ASSERT_EQ(importFile(path(L"design.dgn"), into), Status::Ok);
    const auto made = entitiesOf(into.database.modelSpaceId());
    ASSERT_EQ(made.size(), 2u);
    EXPECT_EQ(made[0]->layer(), recordOf<KyDbLayerTableRecord>(into, SymbolTable::Layer, L"Walls")->objectId());
    EXPECT_EQ(entitiesOf(recordOf<KyDbBlockTableRecord>(into, SymbolTable::Block, L"Door")->objectId()).size(), 1u);
  }
  EXPECT_EQ(DGNCloseFile(file), Status::Ok);
}

TEST_F(V8File, OnlyItsExtensionMakesItACellLibrary) {
  // The extension counts in any case of letters, while "cel" as the name before it does not.
  EXPECT_TRUE(open(design, L"doors.Cel")->isCellLibrary());
  EXPECT_FALSE(open(design, L"cel.dgn")->isCellLibrary());
  // Relies on the line before, which left cel.dgn on disk. A missing file also answers false, so
  // false alone does not prove that a two-dimensional seed exists.
  EXPECT_FALSE(isSeedFile3d(path(L"cel.dgn")));
  EXPECT_TRUE(isSeedFile3d(saved(V8Design(true))));
  EXPECT_FALSE(isSeedFile3d(path(L"missing.dgn")));
}

TEST_F(V8File, ATargetKeepsItsContentUntilTheNewFileIsComplete) {
  writeFile(L"out.dgn", "old");
  design.addLevel(7, L"Of the seed");
  const auto file = create(design);
  // Read after create(), to be compared at the end: saving the new file must not write back into
  // its seed.
  const std::string seed = readFile(L"seed2d.dgn");
  file->getActiveModel()->setName(L"Plan");
  // Saving the tables succeeds, yet the target still holds its old bytes. Only save() replaces
  // them.
  EXPECT_EQ(file->getDictionary().saveTables(), Status::Ok);
  EXPECT_EQ(readFile(L"out.dgn"), "old");

  // The limit makes the save fail part of the way. The old content has to survive that, and the
  // file object has to stay usable, since the same object is saved again once the limit is lifted.
  failWrites(target(), 1000);
  EXPECT_EQ(file->save(), Status::FileNotFound);
  EXPECT_EQ(lastError(), DgnError::LoadFailed);
  EXPECT_EQ(readFile(L"out.dgn"), "old");

  failWrites(target(), UINT64_MAX);
  EXPECT_EQ(file->save(), Status::Ok);
  // A successful save also clears the error that the failed one left.
  EXPECT_EQ(lastError(), DgnError::None);
  const auto written = open(target());
  EXPECT_TRUE(written->findModelByName(L"Plan"));
  // The one level comes from the seed; nothing was added to the new file itself.
  EXPECT_EQ(written->getLevelCount(), 1u);
  EXPECT_EQ(readFile(L"seed2d.dgn"), seed);
}

TEST_F(V8File, IsNotMadeWithoutAUsableSeedAndTarget) {
  MsDatabaseBase* file = nullptr;
  // No seed has been saved yet, so this fails before the target matters. The seed is written next,
  // which leaves the missing folder as the cause of the following failure.
  EXPECT_EQ(createListed(L"out.dgn", file), Status::InvalidInput);
  saved(design, L"seed2d.dgn");
  EXPECT_EQ(createListed(L"no folder\\out.dgn", file), Status::FileNotFound);
  // A failed creation must not leave a translation setup behind.
  EXPECT_EQ(currentTransSetup(), nullptr);

  ASSERT_EQ(createListed(L"out.dgn", file), Status::Ok);
  MsDatabaseBase* second = nullptr;
  // Targets are compared without regard to case, so OUT.dgn is the file that is already open.
  EXPECT_EQ(createListed(L"OUT.dgn", second), Status::TargetIsOpen);
  EXPECT_EQ(lastError(), DgnError::CannotOpen);
  // Without this the last attempt would meet an open target, and the count at the end could not be
  // zero.
  file->close();

  // The seed is rewritten with its first model hidden and a second one beside it, and is then
  // refused, although the same target was accepted before.
  changeInfo(*design.model(), [](ModelInfo& info) { info.hidden = true; });
  design.addModel(L"Second");
  saved(design, L"seed2d.dgn");
  EXPECT_EQ(createListed(L"out.dgn", file), Status::InvalidInput);
  // Holds for both attempts on this target: the first file was closed without a save, and the
  // second was never made.
  EXPECT_FALSE(fileExists(target()));
  EXPECT_EQ(openFiles()->getCount(), 0u);
}

TEST_F(V8File, TheHeaderComesBackWithEveryPrecisionOfItsReadout) {
  // Apart from 0 the codes are the powers of two from 1 to 32, alone and with 128 added. The
  // header option depends on that addition: 132 gives true, 4 gives false, and 0 counts with the
  // first group.
  for (std::uint32_t code : {0, 129, 130, 132, 136, 144, 160, 1, 2, 4, 8, 16, 32}) {
    const auto file = create();
    file->getFileHeader()->setReadoutPrecision(code);
    file->getFileHeader()->setLineStyleScale(2.5);
    file->getFileHeader()->setPaperSpaceLineStyleScale(true);
    ASSERT_EQ(file->save(), Status::Ok);
    const auto written = open(target());
    EXPECT_EQ(written->getFileHeader()->getReadoutPrecision(), code);
    EXPECT_EQ(written->getHeaderOption(), code == 0 || code > 128);
    EXPECT_EQ(written->getFileHeader()->getLineStyleScale(), 2.5);
    EXPECT_TRUE(written->getFileHeader()->getPaperSpaceLineStyleScale());
  }
}

TEST_F(V8File, ColoursBeyondTheTableComeBackWithTheirBooks) {
  const KyString book = L"Paints";
  // Both colours have the same RGB value and differ only in their names, so the named one comes
  // back equal only if its book survives as well.
  KyCmColor plain = KyCmColor::fromRgb(11, 22, 33), named = plain, color;
  ASSERT_EQ(named.setNames(L"Night", &book), Status::Ok);
  std::uint32_t ofPlain = 0, ofNamed = 0;
  {
    const auto file = create();
    // The conversion functions take no file; they find it through the current context. Declared
    // after the file, the context ends before it, and both are gone before the target is opened
    // again.
    const MsTransContext context(&drawing.database, file.get(), TransDirection::Export, nullptr);
    ASSERT_EQ(convertColorDwg2Dgn(plain, ofPlain), Status::Ok);
    ASSERT_EQ(convertColorDwg2Dgn(named, ofNamed), Status::Ok);
    ASSERT_EQ(file->save(), Status::Ok);
  }
  const auto file = open(target());
  const MsTransContext context(&drawing.database, file.get(), TransDirection::Import, nullptr);
  EXPECT_TRUE(succeeded(convertColorDgn2Dwg(ofNamed, color)) && color == named);
  EXPECT_TRUE(succeeded(convertColorDgn2Dwg(ofPlain, color)) && color == plain);
  EXPECT_EQ(file->getColorBookCache()->toDwgColor(0x7000, color), Status::LinkageRefused);
}

TEST_F(V8File, DocumentPropertiesGoBothWays) {
  KyDbSummaryInfo info, back;
  info.setTitle(L"Straße 北");
  info.setLastSavedBy(L"me");
  // A custom property may bear the name of a standard one. It must come back as custom and leave
  // the real title alone.
  ASSERT_EQ(info.addCustom(L"Title", L"only a name"), Status::Ok);
  ASSERT_EQ(info.addCustom(L"Phase", L"2"), Status::Ok);
  const auto file = create();
  file->copySummaryInfo(info);
  file->getDocProperties().setProperty(L"Client", PropVariant::fromText(L"Town"));
  file->getDocProperties().setProperty(L"Checked", {PropVariant::Bool, std::uint16_t{0xFFFF}});
  ASSERT_EQ(file->save(), Status::Ok);

  const auto written = open(target());
  const MsDocProperties& properties = written->getDocProperties();
  // What was set as Client is found again under Category.
  EXPECT_EQ(*properties.getProperty(L"Category"), PropVariant::fromText(L"Town"));
  EXPECT_EQ(*properties.getProperty(L"CreatedDate"), *properties.getProperty(L"LastSaveDate"));
  // Applied twice to the same summary, to show that a repeated import does not double the custom
  // entries.
  for (int imports = 0; imports < 2; ++imports) EXPECT_EQ(properties.applyToHostSummaryInfo(back), Status::Ok);
  EXPECT_EQ(back.title(), info.title());
  EXPECT_EQ(back.lastSavedBy(), L"me");
  std::vector<KyString> custom;
  KyString name, text;
  // Ends at the first index without an entry. The entries come back in order of name, not of
  // insertion, and the boolean 0xFFFF arrives as the text True.
  for (int i = 0; succeeded(back.customAt(i, name, text)); ++i) custom.push_back(name + L"=" + text);
  EXPECT_EQ(custom, (std::vector<KyString>{L"Checked=True", L"Phase=2", L"Title=only a name"}));
}

TEST_F(V8File, AThumbnailIsOnlyHandedOnWhenItHoldsWhatItClaims) {
  const auto bitmap = [](std::uint32_t side, std::uint32_t colors, std::uint32_t imageSize) {
    const std::uint32_t words[15] = {40, side, side, 0x00200001, 0, imageSize, 0, 0, colors};
    // The fifteen words are 60 bytes: a header of 40, one colour of 4 and an image of 16. Only the
    // first case describes exactly that.
    return Bytes(reinterpret_cast<const std::uint8_t*>(words), reinterpret_cast<const std::uint8_t*>(words + 15));
  };
  // The second case accounts for 44 bytes of the 60 and the fourth for 61. In the third, four
  // bytes for each of 0x40000000 colours would wrap to 0 in 32 bits, so a size computed that
  // narrowly would look plausible.
  const std::pair<Bytes, bool> cases[] = {{bitmap(2, 1, 16), true},
                                          {bitmap(1, 0, 4), false},
                                          {bitmap(2, 0x40000000, 16), false},
                                          {bitmap(2, 1, 17), false},
                                          {Bytes(), false}};
  for (const auto& [given, isTaken] : cases) {
    const auto file = create();
    file->writeThumbnail(given);
    ASSERT_EQ(file->save(), Status::Ok);
    // A refused thumbnail does not fail the save; the file just comes back without one.
    EXPECT_EQ(open(target())->readThumbnail(), isTaken ? given : Bytes());
  }
}

TEST_F(V8File, TagSetsAreMadeFromBlocksWithNamesThatTheFileCanHold) {
  const KyString fits(32, L's');
  // The second and third names differ in their 33rd character alone, so they become equal once
  // they are cut.
  const KyDbObjectId blocks[] = {drawing.addBlock(fits), drawing.addBlock(fits + L"a"), drawing.addBlock(fits + L"b")};
  for (const KyString& tag : {KyString(L"ROOM"), KyString(32, L't'), KyString(40, L't')}) {
    drawing.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d(), L"Küche", tag, KyString(300, L'p')),
                blocks[0]);
  }
  {
    const auto file = create();
    const MsTransContext context(&drawing.database, file.get(), TransDirection::Export, nullptr);
    // The first block is converted twice, and the repeat succeeds without adding a set: four
    // rounds leave three.
    for (KyDbObjectId block : {blocks[0], blocks[0], blocks[1], blocks[2]}) {
      MsDgnStoreHeader set;
      bool handled = false;
      ASSERT_EQ(set.fromDwgEntity(Drawing::read<KyDbObject>(block).get(), handled), Status::Ok);
      ASSERT_EQ(set.addToModel(file->getDgnFile()->GetDictionaryModel()), Status::Ok);
    }
    ASSERT_EQ(file->save(), Status::Ok);
  }
  const auto file = open(target());
  const auto& sets = file->getDictionary().getTagSetDefs();
  ASSERT_EQ(sets.size(), 3u);
  EXPECT_EQ(sets[0]->getSetName(), fits);
  // The cut goes down to 26 characters, which leaves room for the number that tells the two names
  // apart.
  EXPECT_EQ(sets[2]->getSetName(), fits.left(26) + L"_1");
  const auto& tags = sets[0]->getTagDefinitions();
  ASSERT_EQ(tags.size(), 3u);
  EXPECT_EQ(tags[0].defaultText, L"Küche");
  EXPECT_EQ(tags[0].prompt.length(), 254u);
  // The tags of 32 and 40 letters are both too long and would be cut to the same text, so
  // shortening has to keep them distinct.
  EXPECT_NE(tags[1].name, tags[2].name);
  for (const MsTagDefinition& tag : tags) EXPECT_LT(tag.name.length(), 32u);
  // Tags are looked up by a number that starts at 1, while the list starts at 0.
  EXPECT_EQ(sets[0]->getTagDefinition(3), &tags[2]);
  EXPECT_EQ(sets[0]->getTagDefinition(0), nullptr);
}

}  // namespace
