// A partner's design goes into a drawing, gets something new there, and returns over itself: what others rely on is as
// it was. They know its levels by number, plot by the indexes of its colours, and have levels off in single views.
#include "common/drawing/symbol_tables.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_tables.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_export.h"
#include "v7/views/view.h"

using v7words::join;
using v7words::Words;

namespace {

// UORs in a metre: 100 centimetres of 100 UORs each, 100 * 100 = 1e4. lineAt relies on it to find
// lines.
constexpr double kMetre = 1e4;
constexpr std::uint8_t kColorOfWalls = 35;

// Grey from 0 to 255, but for one.
Words colorTable() {
  Words body = join({v7words::integer(420), {0, 0, 0}});
  const auto colorAt = [](int place) {  // the background comes first
    const int index = (place + 255) % 256;
    return index == kColorOfWalls ? std::array{200, 90, 10} : std::array{index, index, index};
  };
  std::vector<int> bytes;
  for (int i = 0; i < 256; ++i)
    for (const int part : colorAt(i)) bytes.push_back(part);
  // 256 colours of 3 bytes are 768 bytes, an even number, so bytes[i + 1] is always there. They
  // fill 384 words, first byte low: place 36, which has index 35, starts at byte 108 with 200 and
  // 90, and these make 0x5AC8.
  for (std::size_t i = 0; i < bytes.size(); i += 2)
    body.push_back(static_cast<std::uint16_t>(bytes[i] | bytes[i + 1] << 8));
  return v7words::plainElement(5, 1, join({body, Words(33, 0x2020)}));
}

// Levels that are off, in the words of a view.
Words levelsWithout(std::initializer_list<int> hidden) {
  Words levels(4, 0xFFFF);
  // Level n is bit (n - 1) % 16 of word (n - 1) / 16, and a cleared bit hides it. Level 40 is bit
  // 7 of word 2, which becomes 0xFF7F. The four words hold levels 1 to 64; other numbers would
  // reach outside them.
  for (const int level : hidden) levels[(level - 1) / 16] &= static_cast<std::uint16_t>(~(1 << (level - 1) % 16));
  return levels;
}

// An offset in bytes: a view takes 59 words, or 118 bytes, so the second one starts at 46 + 118 =
// 164. Its flags are the first word, and its level mask follows at viewAt(n) + 2.
constexpr std::size_t viewAt(std::size_t number) { return 46 + 118 * number; }

// exportDrawing writes over target() and leaves the result in design, where elements and lineAt
// look. A test that exports in another way has to call readDesign first.
class ReplacedV7Design : public V7Export {
 protected:
  // Draws a line one unit long at x, where lineAt(x) can find it in the design. A layer of that
  // name is made if there is none.
  KyDbObjectId addLineOn(const wchar_t* layer, double x) {
    KyDbObjectId id = findRecord(drawing.database, SymbolTable::Layer, layer);
    if (id.isNull()) id = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, layer)->objectId();
    const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{x, 0, 0}, KyGePoint3d{x, 1, 0}));
    EXPECT_EQ(Drawing::write<KyDbLine>(line)->setLayer(id), Status::Ok);
    return line;
  }
  // Returns the first line whose low x is less than 1 UOR away from x * kMetre, which holds as
  // long as the design has its global origin at zero. If there is none it throws, which ends the
  // test instead of handing out a bad reference.
  const MsV7Element& lineAt(double x) const {
    for (const MsV7Element* line : elements(v7::type::kLine))
      if (std::abs(line->getRangeLow().x - x * kMetre) < 1) return *line;
    throw std::runtime_error("no line there");
  }
};

}  // namespace

TEST_F(ReplacedV7Design, KeepsWhatOthersRelyOn) {
  // Names that are hard to bring through the layers of a drawing: Doors and DOORS differ in case
  // alone, and 1:100 has a colon. Each must still return with its number and spelling.
  const std::pair<int, std::string> levels[] = {
      {7, "Walls"}, {3, "Furniture"}, {12, "1:100"}, {40, "Doors"}, {20, "DOORS"}};
  V7Design partners(true, {.master = "m", .sub = "cm", .subPerMaster = 100, .uorPerSub = 100});
  partners.add(colorTable()).add(v7words::levelNames({std::begin(levels), std::end(levels)}));
  for (const auto& [level, name] : levels) {
    partners.add(v7words::line({.level = level, .color = kColorOfWalls}, {level * kMetre, 0, 0},
                               {level * kMetre, kMetre, 0}, v7words::Fractions::None, true));
  }
  constexpr std::uint16_t kOn = 0xB2DC;
  partners.setHeaderWords(viewAt(1), {kOn});
  partners.setHeaderWords(viewAt(0) + 2, levelsWithout({3}));
  partners.setHeaderWords(viewAt(1) + 2, levelsWithout({40, 12}));
  partners.save(target());
  ASSERT_EQ(importFile(target(), drawing), Status::Ok);
  const KyDbObjectId axis = addLineOn(L"Axes", 55);
  ASSERT_EQ(Drawing::write<KyDbLine>(axis)->setColor(KyCmColor::fromIndex(3)), Status::Ok);
  addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Columns");

  ASSERT_EQ(exportDrawing(), Status::Ok);
  for (const auto& [level, name] : levels) {
    EXPECT_EQ(lineAt(level).getLevel(), level) << name;
    EXPECT_EQ(static_cast<const MsV7GrElement&>(lineAt(level)).getColor(), kColorOfWalls) << name;
    EXPECT_EQ(design->findLevelEntry(static_cast<std::uint32_t>(level))->name.toUtf8(), name);
  }
  const MsV7DgnFileHeader& header = *design->getFileHeader();
  const int ofAxes = lineAt(55).getLevel();
  for (unsigned view : {0u, 1u}) {
    const MsV7LevelMask& shown = header.getView(view)->levels;
    EXPECT_TRUE(shown.has(7) && shown.has(static_cast<unsigned>(ofAxes)));
    EXPECT_EQ(shown.has(3), view == 1);
    EXPECT_EQ(shown.has(40) && shown.has(12), view == 0);
  }
  EXPECT_TRUE(header.is3D());
  EXPECT_EQ(header.getSubUnitName(), L"cm");
  const MsColorTableBase& colors = *design->getColorTable();
  EXPECT_EQ(colors.getColor(kColorOfWalls).green, 90);
  EXPECT_EQ(colors.getColor(static_cast<const MsV7GrElement&>(lineAt(55)).getColor()), (MsRgb{255, 0, 0}));
}

// Numbers of levels that the drawing has no more stay free: others may hide them. Cyan is colour 7 in a design without
// a table.
TEST_F(ReplacedV7Design, NewLayersTakeNoLevelThatOthersKnow) {
  V7Design old(false, {.uorPerSub = 10});
  // This design is not imported; the export meets it when it replaces it. Walls gets level 3 by
  // its name, while Axes stays off 1 and 2, though the drawing has no layers Doors and Furniture.
  old.add(v7words::levelNames({{1, "Doors"}, {2, "Furniture"}, {3, "Walls"}})).save(target());
  for (const wchar_t* layer : {L"Axes", L"Walls"}) addLineOn(layer, layer[0] == L'A' ? 5 : 6);
  const KyDbObjectId cyan = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{7, 0, 0}, KyGePoint3d{7, 1, 0}));
  ASSERT_EQ(Drawing::write<KyDbEntity>(cyan)->setColor(KyCmColor::fromRgb(0, 255, 255)), Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  EXPECT_EQ(static_cast<const MsV7GrElement&>(lineAt(7)).getColor(), 7u);
  EXPECT_EQ(lineAt(6).getLevel(), 3);
  EXPECT_GT(lineAt(5).getLevel(), 3);
  // This export replaces the design of the one before, so the names of levels 1 and 2 must have
  // been kept there for Beams to avoid them.
  addLineOn(L"Beams", 8);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  EXPECT_GT(lineAt(8).getLevel(), 3);
}

// A tile goes back to the view that it was made of. What a closed one hides nobody has chosen.
TEST_F(ReplacedV7Design, OpensNoOtherView) {
  constexpr std::uint16_t kOff = 0xB25C, kOn = 0xB2DC;
  // The first view is closed and hides both levels. With the second open, its mask counts: Doors
  // stay hidden and Walls show. With none open, the first is opened and neither level is hidden,
  // although both masks leave out Doors.
  const struct {
    const char* name;
    std::uint16_t second;  // the first is closed
    unsigned open;
    bool hidesDoors;
  } cases[] = {{"the second is open", kOn, 1, true}, {"none is", kOff, 0, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    V7Design partners(false, {.uorPerSub = 10});
    partners.add(v7words::levelNames({{3, "Doors"}, {7, "Walls"}}));
    for (const int level : {3, 7}) partners.add(v7words::line({.level = level}, {}, {level * kMetre, kMetre, 0}));
    partners.setHeaderWords(viewAt(0), {kOff}).setHeaderWords(viewAt(0) + 2, levelsWithout({3, 7}));
    partners.setHeaderWords(viewAt(1), {c.second}).setHeaderWords(viewAt(1) + 2, levelsWithout({3}));
    partners.save(target());
    Drawing plan;
    ASSERT_EQ(importFile(target(), plan), Status::Ok);
    ASSERT_EQ(DGNExport(target().c_str(), {}, &plan.database, nullptr, false), Status::Ok);
    ASSERT_EQ(readDesign(target()), Status::Ok);
    const MsV7DgnFileHeader& header = *design->getFileHeader();
    EXPECT_EQ(header.firstViewOn(), header.getView(c.open));
    EXPECT_EQ(header.isLevelOffInAllViews(3), c.hidesDoors);
    EXPECT_FALSE(header.isLevelOffInAllViews(7));
  }
}

// A design that has nothing to do with the drawing too, such as one for plots in black.
TEST_F(ReplacedV7Design, LendsNoColorThatTheDrawingLacks) {
  Words black = join({v7words::integer(420), {0, 0, 0}, Words(384, 0), Words(33, 0x2020)});
  V7Design(false).add(v7words::plainElement(5, 1, black)).save(target());
  // Each line stands at x = its colour index, so after the way there and back its start tells
  // which index it must have, whatever the black table held at that place.
  for (std::uint16_t index = 1; index < 256; ++index) {
    const KyDbObjectId line =
        drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{index * 1.0, 0, 0}, KyGePoint3d{index * 1.0, 1, 0}));
    ASSERT_EQ(Drawing::write<KyDbLine>(line)->setColor(KyCmColor::fromIndex(index)), Status::Ok);
  }
  Drawing back;
  ASSERT_EQ(takeOverTheRoad(drawing, back), Status::Ok);
  for (const KyDbEntity* line : entitiesOf(back.database.modelSpaceId())) {
    EXPECT_EQ(line->colorIndex(), std::lround(dynamic_cast<const KyDbLine&>(*line).startPoint().x));
  }
}

// No entity has these colours.
TEST_F(ReplacedV7Design, HasRoomForTheColoursOfWordsAndStyles) {
  V7Design(false).add(colorTable()).save(target());
  auto text = std::make_unique<KyDbMText>();
  // The text has index 30 and the true colour 65280, which is 0x00FF00, and the style adds index
  // 50. As no line is drawn in them, the export has to look into the words and the style to give
  // them places.
  ASSERT_EQ(text->setContents(L"a {\\C30;pen} and {\\c65280;green}"), Status::Ok);
  drawing.add(std::move(text));
  ASSERT_EQ(Drawing::write<KyDbDimStyleTableRecord>(drawing.database.dimstyle())->setDimclrd(KyCmColor::fromIndex(50)),
            Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const MsColorTableBase& colors = *design->getColorTable();
  // findColor gives the place and getColor what is there, so the test leaves the place open but
  // wants the colour itself, not a near one.
  for (const std::uint8_t number : {2, 30, 50})
    EXPECT_EQ(colors.getColor(colors.findColor(paletteColor(number))), paletteColor(number)) << int{number};
}

// Some programs show the plan in the colours of the sheet that attaches it.
TEST_F(ReplacedV7Design, LendsItsColoursToNewSheets) {
  const auto draw = [&](const std::vector<KyCmColor>& colors) {
    for (const KyCmColor& color : colors) (void)Drawing::write<KyDbLine>(addLineOn(L"Walls", 0))->setColor(color);
    return exportDrawing();
  };
  ASSERT_EQ(draw({KyCmColor::fromRgb(236, 7, 225), KyCmColor::fromRgb(192, 69, 255), KyCmColor::fromRgb(149, 129, 98),
                  KyCmColor::fromRgb(85, 188, 74)}),
            Status::Ok);
  KyDbObjectId layout, block;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"Sheet", layout, block, &drawing.database), Status::Ok);
  (void)kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297);
  ASSERT_EQ(draw({KyCmColor::fromIndex(45), KyCmColor::fromIndex(144), KyCmColor::fromIndex(152)}), Status::Ok);
  // Taken before readDesign puts the sheet into design. The sheet replaces no file and has no
  // table of its own to keep, so it must get that of the plan.
  const MsRgbTable colors = design->getColorTable()->getColors();
  ASSERT_EQ(readDesign(path(L"out - Sheet.dgn")), Status::Ok);
  EXPECT_EQ(design->getColorTable()->getColors(), colors);
}

TEST_F(ReplacedV7Design, GoesOnInSpaceWhereTheDrawingHasHeights) {
  V7Design flat(false, {.master = "m", .sub = "cm", .subPerMaster = 100, .uorPerSub = 100});
  flat.setHeaderWords(1240, v7words::join({v7words::vax(7e6), v7words::vax(-3e6)}));
  flat.setHeaderWords(viewAt(0) + 2, levelsWithout({3})).setHeaderWords(viewAt(1), {0xB2DC});
  flat.add(v7words::levelNames({{3, "Walls"}})).save(target());
  addLineOn(L"Walls", 5);
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{6, 0, 2.5}, KyGePoint3d{6, 1, 2.5}));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const MsV7DgnFileHeader& header = *design->getFileHeader();
  EXPECT_TRUE(header.is3D());
  EXPECT_EQ(header.getSubUnitName(), L"cm");
  EXPECT_EQ(header.getGlobalOrigin(), (KyGePoint3d{7e6, -3e6, 0}));
  // The origin is added to each point: x = 6 gives 7e6 + 6 * 1e4 = 7.06e6 UORs, and the height 2.5
  // gives 2.5e4. lineAt does not reckon with an origin, so the line is taken by its order.
  EXPECT_EQ(elements(v7::type::kLine)[1]->getRangeLow(), (KyGePoint3d{7e6 + 6e4, -3e6, 2.5e4}));
  EXPECT_FALSE(header.getView(0)->levels.has(3));
  const MsV7ViewBlock& second = *header.getView(1);
  // The open view needs a depth that takes in the plane z = 0 as well as the line at 2.5e4, or the
  // line would not show.
  EXPECT_TRUE(second.levels.has(3) && second.origin.z < 0 && second.origin.z + second.extent.z > 2.5e4);
}

TEST_F(ReplacedV7Design, WhatViewsOfASeedHideIsItsOwn) {
  V7Design(false).add(v7words::levelNames({{3, "Doors"}, {9, "Old"}})).save(target());
  V7Design seed(false, {.uorPerSub = 10});
  // Level 3 means Doors in the replaced design but Axes in the seed, and level 9 is Old in both.
  // The seed's first view hides Axes and Old, so Doors on level 3 must show, while Old stays
  // hidden.
  seed.add(v7words::levelNames({{3, "Axes"}, {9, "Old"}})).setHeaderWords(viewAt(1), {0xB2DC});
  seed.setHeaderWords(viewAt(0) + 2, levelsWithout({3, 9})).save(path(L"seed.dgn"));
  addLineOn(L"Doors", 5);
  addLineOn(L"Old", 6);
  addLineOn(L"Axes", 7);
  ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, path(L"seed.dgn").c_str(), false), Status::Ok);
  ASSERT_EQ(readDesign(target()), Status::Ok);
  const MsV7LevelMask& shown = design->getFileHeader()->getView(0)->levels;
  EXPECT_EQ(lineAt(5).getLevel(), 3);  // as the replaced design says
  EXPECT_TRUE(shown.has(3));
  EXPECT_FALSE(shown.has(9));
}

// Those that share a level too: whoever hides it goes on hiding them. They get one of their own once layers are gone.
TEST_F(ReplacedV7Design, LayersBeyondTheLastLevelStayWhereTheyAre) {
  constexpr int kLayers = 80, kRemoved = 40;
  const auto levels = [&] {
    EXPECT_EQ(exportDrawing(), Status::Ok);
    std::vector<int> levels;
    for (int i = kRemoved; i < kLayers; ++i) levels.push_back(lineAt(i).getLevel());
    return levels;
  };
  std::vector<KyDbObjectId> lines;
  for (int i = 0; i < kLayers; ++i) lines.push_back(addLineOn(KyString().format(L"Layer %02d", i).c_str(), i));
  const std::vector<int> before = levels();
  addLineOn(L"Axes", 90);
  EXPECT_EQ(levels(), before);
  std::vector<KyDbObjectId> layers;
  for (int i = 0; i < kRemoved; ++i) {
    layers.push_back(kydbPeek<KyDbLine>(lines[i])->layer());
    ASSERT_EQ(Drawing::write<KyDbLine>(lines[i])->erase(), Status::Ok);
  }
  EXPECT_EQ(levels(), before);
  // Without their lines the layers still held their levels. Once they are gone too, the 40 that
  // stay and Axes are few enough for each to have a level of its own.
  for (const KyDbObjectId layer : layers) ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(layer)->erase(), Status::Ok);
  const std::vector<int> after = levels();
  EXPECT_EQ(std::set<int>(after.begin(), after.end()).size(), after.size());
}

// Even if it shared a level that shows until now: it takes that of the layer with a new name.
TEST_F(ReplacedV7Design, AFrozenLayerBeyondTheLastLevelIsHidden) {
  for (int i = 0; i < 80; ++i) addLineOn(KyString().format(L"Layer %02d", i).c_str(), i);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const auto layer = [&](const wchar_t* name) {
    return Drawing::write<KyDbLayerTableRecord>(findRecord(drawing.database, SymbolTable::Layer, name));
  };
  ASSERT_EQ(layer(L"Layer 30")->setName(L"Walls"), Status::Ok);
  // With 80 layers on 63 levels some have to share, and a shared level cannot hide one layer and
  // show the other. A layer that is frozen may therefore have to leave its level.
  ASSERT_EQ(layer(L"Layer 70")->setIsFrozen(true), Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  EXPECT_TRUE(design->getFileHeader()->isLevelOffInAllViews(lineAt(70).getLevel()));
}

// Walls go with walls, and stay there when a new floor gets a level that became free.
TEST_F(ReplacedV7Design, LayersOfBoundPlansShareLevelsWithTheirNamesakes) {
  // Line n lies at x = n, and n % kLayers is the number of its layer within the floor: 27 is Layer
  // 7 of OG1. Axes at 200 and Site at 300 are beyond the last, 99. If namesakes share, the 102
  // layers need just 22 levels.
  constexpr std::size_t kLayers = 20, kHidden = 7;
  std::vector<int> levels;
  addLineOn(L"Site", 300);
  const KyDbObjectId axis = addLineOn(L"Axes", 200);
  for (const KyString floor : {L"EG", L"OG1", L"OG2", L"DG", L"Wing"}) {
    for (std::size_t i = 0; i < kLayers; ++i) {
      const KyString layer = floor + L"$0$Layer " + std::to_wstring(i);
      addLineOn(layer.c_str(), static_cast<double>(levels.size()));
      levels.push_back(0);
      Drawing::write<KyDbLayerTableRecord>(findRecord(drawing.database, SymbolTable::Layer, layer))
          ->setIsOff(i == kHidden);
    }
    if (floor == L"Wing") (void)Drawing::write<KyDbLine>(axis)->erase();
    ASSERT_EQ(exportDrawing(), Status::Ok);
    std::map<int, std::size_t> layerOfLevel;
    for (std::size_t i = 0; i < levels.size(); ++i) {
      const int level = lineAt(static_cast<double>(i)).getLevel();
      // try_emplace keeps the layer number first seen on a level, so a different number on the
      // same level fails. A 0 in levels marks a layer that has not been exported yet.
      EXPECT_EQ(layerOfLevel.try_emplace(level, i % kLayers).first->second, i % kLayers) << i;
      EXPECT_EQ(design->getFileHeader()->isLevelOffInAllViews(level), i % kLayers == kHidden) << i;
      EXPECT_TRUE(levels[i] == 0 || levels[i] == level) << i;
      levels[i] = level;
    }
  }
}

// Of more layers than there are levels, those on which something lies choose first, also when they were empty before.
// None that is hidden shows, levels keep names that nobody needs, and layers with a new name their levels.
TEST_F(ReplacedV7Design, LevelsGoToWhatIsDrawn) {
  V7Design(false, {.uorPerSub = 10}).add(v7words::levelNames({{60, "Doors"}})).save(target());
  const auto layerOf = [](int i) { return KyString().format(L"A-%03d-FURNITURE-EXISTING", i); };
  // Lines lie on the 21 layers with i % 7 == 3, and of these 10, 45, 80 and 115 are frozen. The
  // other 129 are empty, far more than there are levels left.
  for (int i = 0; i < 150; ++i) {
    if (i % 7 != 3) {
      addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, layerOf(i));
      continue;
    }
    addLineOn(layerOf(i).c_str(), i);
    const KyDbObjectId layer = findRecord(drawing.database, SymbolTable::Layer, layerOf(i));
    ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(layer)->setIsFrozen(i % 5 == 0), Status::Ok);
  }
  // These three were empty so far and are not frozen, which suits the check of number % 5 below.
  // Each turn draws on one more of them and exports over the last design.
  for (const int drawnNext : {1, 69, 148}) {
    addLineOn(layerOf(drawnNext).c_str(), drawnNext);
    Drawing back;
    ASSERT_EQ(takeOverTheRoad(drawing, back), Status::Ok);
    for (const KyDbEntity* line : entitiesOf(back.database.modelSpaceId())) {
      const int number = static_cast<int>(std::lround(dynamic_cast<const KyDbLine&>(*line).startPoint().x));
      EXPECT_EQ(line->layerName(), layerOf(number));
      EXPECT_EQ(kydbPeek<KyDbLayerTableRecord>(line->layer())->isOff(), number % 5 == 0) << number;
    }
  }
  ASSERT_EQ(readDesign(target()), Status::Ok);
  // The drawing has no layer Doors, yet the name must keep level 60 however many layers look for a
  // level.
  EXPECT_EQ(design->findLevelEntry(60)->name.toUtf8(), "Doors");
  const int level = lineAt(3).getLevel();
  const KyDbObjectId layer = findRecord(drawing.database, SymbolTable::Layer, layerOf(3));
  ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(layer)->setName(L"Renamed"), Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  EXPECT_EQ(lineAt(3).getLevel(), level);
}
