/*
 * Checks how the layers of a drawing become the levels of a V8 design and the other way round. The
 * fixture's tests go three ways: a full trip that compares the layers of drawing with those of
 * back, an export whose file is opened as a design, and an import of a design built by hand. The
 * last test works on the level table by itself, without a file. Level 64 is the default one: it
 * stands for layer 0 and is passed over when free ids are given out.
 */
#include "v8/tables/level.h"

#include "core/values/colors.h"
#include "data/v8_design.h"
#include "platform/dgn/tables/levels.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"

namespace {

class Levels : public V8RoundTrip {
 protected:
  KyDbOpened<KyDbLayerTableRecord> addLayer(const KyString& name) {
    return addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, name);
  }
  // Throws when the layer is missing, so that a test ends with its name instead of going on
  // without a record.
  static const KyDbLayerTableRecord& layerOf(const Drawing& in, const KyString& name) {
    const auto* layer = recordOf<KyDbLayerTableRecord>(in, SymbolTable::Layer, name);
    if (!layer) throw std::runtime_error("no layer " + name.toUtf8());
    return *layer;
  }
  WithLineStyleTranslator translator;
};

TEST_F(Levels, LayersComeBackAsTheyWere) {
  addLayer(L"Off")->setIsOff(true);
  (void)addLayer(L"Frozen")->setIsFrozen(true);
  addLayer(L"Locked")->setIsLocked(true);
  addLayer(L"Unplotted")->setIsPlottable(false);
  const KyDbObjectId fence = addLinetype(drawing, L"Fence", {0.5, -0.25, 0});
  KyCmColor color;
  setDwgTrueColor(12, 34, 56, color);
  {
    const auto rich = addLayer(L"Rich");
    rich->setColor(color);
    rich->setLineWeight(70);
    rich->setDescription(L"Z\u00e4une");
    (void)rich->setLinetype(fence);
  }
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0}));

  comeBack();
  for (const wchar_t* name : {L"Off", L"Frozen", L"Locked", L"Unplotted", L"Rich"}) {
    SCOPED_TRACE(KyString(name).toUtf8());
    const KyDbLayerTableRecord &was = layerOf(drawing, name), &is = layerOf(*back, name);
    EXPECT_EQ(is.isOff(), was.isOff());
    EXPECT_EQ(is.isFrozen(), was.isFrozen());
    EXPECT_EQ(is.isLocked(), was.isLocked());
    EXPECT_EQ(is.isPlottable(), was.isPlottable());
    EXPECT_EQ(is.description(), was.description());
    EXPECT_EQ(is.color().color(), was.color().color());
    // Compared by name, since the ids belong to two databases.
    EXPECT_EQ(nameOf(is.linetype()), nameOf(was.linetype()));
  }
  EXPECT_EQ(layerOf(*back, L"Rich").lineWeight(), 70);
  EXPECT_EQ(dashesOf(layerOf(*back, L"Rich").linetype()), (std::vector{0.5, -0.25, 0.0}));
}

TEST_F(Levels, ALockedLayerZeroLocksOnlyTheDefaultLevel) {
  Drawing::write<KyDbLayerTableRecord>(layerOf(drawing, L"0").objectId())->setIsLocked(true);
  addLayer(L"A");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0}));
  ASSERT_EQ(exportDrawing(), Status::Ok);

  const V8Design design = V8Design::open(target());
  const LevelCache& levels = design.file().GetLevelCacheR();
  EXPECT_EQ(levels.GetLevel(64)->GetElementAccess(), 1u);
  EXPECT_EQ(levels.GetLevel(64)->GetLevelCode(), 0u);
  ASSERT_TRUE(levels.GetLevelByName(L"A"));
  EXPECT_EQ(levels.GetLevelByName(L"A")->GetElementAccess(), 0u);
}

TEST_F(Levels, LayersWhoseNamesLevelsCanHaveKeepThem) {
  for (const wchar_t* name : {L"A.1", L"A 1", L"R&D", L"R D"}) addLayer(name);
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0}));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const V8Design design = V8Design::open(target());
  std::vector<KyString> names;
  for (const LevelDefinition* level : design.file().GetLevelCacheR().GetLevels()) names.push_back(level->name);
  // A blank takes the place of the dot and the ampersand, and A 1 and R D already exist, so the
  // changed names get a 1 at the end. Names that needed no change come first, although A.1 was
  // added before A 1.
  EXPECT_EQ(names, (std::vector<KyString>{L"A 1", L"R D", L"A 11", L"R D1", L"0"}));
}

TEST_F(Levels, EveryLevelGetsALayerOfItsOwn) {
  V8Design design;
  DgnLevelId id = 0;
  for (const wchar_t* name : {L"A:B", L"A;B", L"", L""}) {
    design.addLevel(++id, name);
    design.add(design.line({0, 0, 0}, {10000, 0, 0}), id);
  }
  ASSERT_EQ(import(design), Status::Ok);

  std::vector<KyString> layers;
  for (const KyDbEntity* line : entities()) layers.push_back(nameOf(line->layer()));
  // Colon and semicolon both turn into a blank, so the second A B gets _1. Levels without a name
  // are told apart in the same way.
  EXPECT_EQ(layers, (std::vector<KyString>{L"A B", L"A B_1", L"anonymous", L"anonymous_1"}));
}

TEST_F(Levels, TheCurrentLayerTakesAllOfItsLevelButTheFreezing) {
  V8Design design;
  LevelDefinition& level = *design.file().GetLevelCacheR().GetLevel(64);
  level.SetFrozen(true);
  level.SetPlot(false);
  design.add(design.line({0, 0, 0}, {10000, 0, 0}));
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_FALSE(layerOf(drawing, L"0").isFrozen());
  EXPECT_FALSE(layerOf(drawing, L"0").isPlottable());
}

TEST(LevelTable, GivesTheLowestFreeIdButNeverThatOfTheDefaultLevel) {
  MsLevels levels;
  // An id of 0 asks the table for a free one. The element id counts up, so that no two levels
  // share it.
  auto add = [&, count = 0](const KyString& name, std::uint32_t id) mutable {
    auto level = std::make_unique<MsLevel>();
    level->setName(name);
    level->setLevelId(id);
    level->setElementId(++count);
    return levels.addLevel(std::move(level));
  };
  const MsLevel* first = add(L"first", 1);
  add(L"third", 3);
  EXPECT_EQ(add(L"second", 0)->getLevelCode(), 2u);
  // A name that is already there gives back its level and adds nothing, which the count at the end
  // relies on.
  EXPECT_EQ(add(L"first", 0), first);
  for (int i = 4; i < 64; ++i) add(std::to_wstring(i), 0);
  // Ids 1 to 63 are taken and 64 is left out, so 65 is next, which makes 63 + 1 = 64 levels.
  EXPECT_EQ(add(L"next", 0)->getLevelId(), 65u);
  EXPECT_EQ(levels.getCount(), 64u);
}

}  // namespace
