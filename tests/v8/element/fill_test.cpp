/*
 * Checks how fills, gradients and patterns of design elements become hatches in a drawing, and how
 * hatches survive the trip to a design file and back. The fixture first writes pattern files into
 * a support folder of its own. Most tests then put a filled shape into design, import it and
 * examine the hatches, with the outline as the measure for place, colour or order. Design
 * coordinates count kMetre units to the metre and the drawing counts metres, so expected lengths
 * are the input divided by kMetre.
 */
#include <filesystem>

#include "data/v8_design.h"
#include "platform/dgn/element/cells.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/services.h"
#include "tests/support/hatch_area.h"
#include "tests/support/notes.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"

namespace {

constexpr double kMetre = 10000;
using Edit = IAreaFillPropertiesEdit;

class Fills : public V8RoundTrip {
 protected:
  Fills() {
    std::filesystem::create_directory(folder() + "/support");
    hostServices().setRootFolders(path(L""), path(L""));
    for (const wchar_t* name : {L"support/default.pat", L"support/defaultiso.pat"}) {
      writeFile(name, "*WALL\n0, 0,0, 0,0.5\n90, 0.25,0, 0.5,1, 0.5,-0.5\n");
    }
  }
  EditElementHandle square(double x, double y, double side) const {  // in metres
    const double left = x * kMetre, bottom = y * kMetre, right = left + side * kMetre, top = bottom + side * kMetre;
    return design.shape({{left, bottom, 0}, {right, bottom, 0}, {right, top, 0}, {left, top, 0}});
  }
  // A failed ASSERT leaves this helper but not the test that called it. The shape is then missing
  // from design, and the count of hatches fails later.
  void addPatterned(const PatternParams& pattern) {
    EditElementHandle shape = square(0, 0, 10);
    ASSERT_TRUE(Edit::AddPattern(shape, pattern));
    design.add(shape);
  }
  static PatternParams spaced(double spacing, double angle) {
    PatternParams pattern;
    // The modifiers tell which fields of the pattern count. Tests that set further fields have to
    // add their flags too.
    pattern.modifiers = PatternParams::kSpace1 | PatternParams::kAngle1;
    pattern.space1 = spacing * kMetre;
    pattern.angle1 = angle;
    return pattern;
  }
  // Hatches are listed in the order of the drawing's entities, and the outlines remain available
  // through entities(). Call it once in a test, since another call would import design into the
  // same drawing again.
  std::vector<const KyDbHatch*> importedHatches() {
    EXPECT_EQ(import(design), Status::Ok);
    std::vector<const KyDbHatch*> hatches;
    for (const KyDbEntity* entity : entities()) {
      if (const KyDbHatch* hatch = KyDbHatch::cast(entity)) hatches.push_back(hatch);
    }
    return hatches;
  }
  static std::vector<double> drawnLines(const KyDbHatch& hatch) {
    std::vector<KyGePoint2d> starts, ends;
    EXPECT_EQ(hatch.getHatchLinesData(starts, ends), Status::Ok);
    std::vector<double> numbers;
    for (std::size_t i = 0; i < starts.size(); ++i) {
      // Four numbers stand for each line, in thousandths and rounded, so that two hatches can be
      // compared with ==. An end at 1.2344 becomes 1234. The order of the lines counts as well.
      for (double value : {starts[i].x, starts[i].y, ends[i].x, ends[i].y}) numbers.push_back(std::round(value * 1e3));
    }
    return numbers;
  }
  V8Design design;
};

TEST_F(Fills, ColourAndPatternGiveTwoHatchesBelowTheOutlineThatTheyFollow) {
  design.addLevel(1, L"Rooms");
  EditElementHandle shape = square(0, 0, 10);
  ASSERT_TRUE(Edit::AddSolidFill(shape, 3) && Edit::AddPattern(shape, spaced(0.5, 0.3)));
  design.add(shape, 1);
  const auto hatches = importedHatches();
  ASSERT_EQ(hatches.size(), 2u);
  const auto order = drawOrderOf(drawing.database.modelSpaceId());
  // The outline is the first entity but the last in the drawing order, so it lies on top. The
  // solid fill is at the bottom, with the pattern between them.
  EXPECT_EQ(order, (std::vector<const KyDbEntity*>{hatches[0], hatches[1], entities()[0]}));
  EXPECT_TRUE(hatches[0]->isSolidFill());
  // The solid fill has a colour of its own, while the pattern takes that of the outline.
  EXPECT_NE(hatches[0]->colorIndex(), order[2]->colorIndex());
  EXPECT_EQ(hatches[1]->colorIndex(), order[2]->colorIndex());
  EXPECT_NEAR(hatches[1]->patternSpace(), 0.5, 1e-12);
  EXPECT_EQ(hatches[1]->patternAngle(), 0.3);
  for (const KyDbHatch* hatch : hatches) {
    EXPECT_EQ(nameOf(hatch->layer()), L"Rooms");
    EXPECT_TRUE(hatch->associative());
    EXPECT_NEAR(hatchArea(*hatch), 100, 0.2);
  }
}

TEST_F(Fills, GradientsTakeTheirOuterColoursAndTheNameOfTheirMode) {
  // The red values 10, 20 and 30 mark the keys, so the last colour that arrives tells which key it
  // came from.
  const std::vector<GradientSymb::Key> keys{{{10, 0, 0}, 0}, {{20, 0, 0}, 0.5}, {{30, 0, 0}, 1}};
  // With flag 1 the linear gradient is expected to turn by half a circle, to 1 + pi. Mode 4
  // instead gets a name with INV in front and keeps its angle.
  const struct {
    std::uint16_t mode, flags;
    std::ptrdiff_t keys;
    const wchar_t* name;
    double angle;
    int lastRed;
  } cases[] = {{1, 0, 3, L"LINEAR", 1, 30},
               {1, 1, 2, L"LINEAR", 1 + kPi, 20},
               {4, 1, 1, L"INVSPHERICAL", 1, 10},
               {2, 0, 0, L"CURVED", 1, -1}};
  for (const auto& one : cases) {
    EditElementHandle shape = square(0, 0, 10);
    // Each case takes the first keys of the list: with 2 of them the colours end at 20, with 1
    // they begin and end at 10.
    ASSERT_TRUE(
        Edit::AddGradientFill(shape, {1, 0.25, 0.5, one.mode, one.flags, {keys.begin(), keys.begin() + one.keys}}));
    design.add(shape);
  }
  const auto hatches = importedHatches();
  ASSERT_EQ(hatches.size(), std::size(cases));
  for (std::size_t i = 0; i < hatches.size(); ++i) {
    const KyDbHatch& hatch = *hatches[i];
    EXPECT_EQ(hatch.gradientName(), cases[i].name);
    EXPECT_NEAR(hatch.gradientAngle(), cases[i].angle, 1e-12);
    EXPECT_EQ(hatch.gradientShift(), 0.5f);
    EXPECT_EQ(hatch.gradientOneColorMode(), cases[i].keys == 1);
    // Without keys there are no colours to compare, so the -1 in the table is never used.
    if (cases[i].keys == 0) continue;
    std::vector<KyCmColor> colors;
    std::vector<float> values;
    ASSERT_EQ(hatch.getGradientColors(colors, values), Status::Ok);
    EXPECT_EQ(colors.front().red(), 10);
    EXPECT_EQ(colors.back().red(), cases[i].lastRed);
  }
}

TEST_F(Fills, AGradientOfPaletteColoursComesBackInThem) {
  auto hatch = std::make_unique<KyDbHatch>();
  hatch->setGradientName(L"INVCURVED");
  (void)hatch->setGradientColors({KyCmColor::fromIndex(3), KyCmColor::fromRgb(1, 2, 3)}, {0.0f, 1.0f});
  hatch->appendLoop(hatchloop::kExternal | hatchloop::kPolyline, {{0, 0}, {6, 0}, {6, 5}}, {});
  drawing.add(std::move(hatch));
  const KyDbHatch& arrived = onlyOf<KyDbHatch>(comeBack());
  EXPECT_EQ(arrived.gradientName(), L"INVCURVED");
  std::vector<KyCmColor> colors;
  std::vector<float> values;
  ASSERT_EQ(arrived.getGradientColors(colors, values), Status::Ok);
  EXPECT_EQ(colors.front().color(), KyCmColor::fromRgb(255, 0, 0).color());
  EXPECT_EQ(colors.back().color(), KyCmColor::fromRgb(1, 2, 3).color());
}

TEST_F(Fills, TwoDirectionsAreADoubleHatchOnlyWhenAlikeAndSquare) {
  // The first direction has spacing 1 and angle 0.2. Only the first pair matches it in spacing and
  // is square to it; the second pair is turned by 60 degrees instead, and the third is spaced 2
  // apart.
  for (const auto& [spacing, angle] : {std::pair{1.0, kPi / 2}, {1.0, kPi / 3}, {2.0, kPi / 2}}) {
    PatternParams pattern = spaced(1, 0.2);
    pattern.modifiers |= PatternParams::kSpace2 | PatternParams::kAngle2;
    pattern.space2 = spacing * kMetre;
    pattern.angle2 = 0.2 + angle;
    addPatterned(pattern);
  }
  const auto hatches = importedHatches();
  ASSERT_EQ(hatches.size(), 3u);
  EXPECT_TRUE(hatches[0]->patternDouble() && hatches[0]->patternType() == HatchPatternType::UserDefined);
  // The base point is not examined, so one variable receives both of its coordinates.
  double angle = 0, base = 0, offsetX = 0, offsetY = 0;
  std::vector<double> dashes;
  EXPECT_EQ(hatches[1]->patternName(), L"DGN_USER");
  ASSERT_EQ(hatches[1]->getPatternDefinitionAt(1, angle, base, base, offsetX, offsetY, dashes), Status::Ok);
  EXPECT_NEAR(angle, 0.2 + kPi / 3, 1e-6);
  ASSERT_EQ(hatches[2]->getPatternDefinitionAt(1, angle, base, base, offsetX, offsetY, dashes), Status::Ok);
  // The offset leads from one line to the next in a direction that depends on the angle. Its
  // length is the spacing, here 2.
  EXPECT_NEAR(std::hypot(offsetX, offsetY), 2, 1e-6);
}

TEST_F(Fills, APatternCellRepeatsAndItsNameStaysInTheSupportFolder) {
  PatternParams pattern;
  pattern.modifiers = PatternParams::kCell | PatternParams::kSpace1 | PatternParams::kSpace2;
  // The slashes, the comma and the line break each become an underscore in the name. A slash would
  // lead the file name into another folder, and the other two would break up the header line of
  // the pattern file.
  pattern.cellId = design.addDefinition(L"../../x,\n", {design.line({0, 0, 0}, {kMetre, 0, 0})});
  pattern.space1 = 0.5 * kMetre;
  pattern.space2 = 3 * kMetre;
  addPatterned(pattern);
  const auto hatches = importedHatches();
  ASSERT_EQ(hatches.size(), 1u);
  EXPECT_EQ(hatches[0]->patternType(), HatchPatternType::Custom);
  EXPECT_EQ(hatches[0]->patternName(), L"DGN_.._.._x__");
  // The line of the cell is 1 long and the gap after it 3, which gives the dashes 1,-3 and a
  // repeat every 4. The cell has no height, so the rows are just the other gap apart, 0.5.
  EXPECT_EQ(readFile(L"support/DGN_.._.._x__.pat"), "*DGN_.._.._x__\r\n0,0,0,0,0.5,1,-3\r\n");
}

TEST_F(Fills, ASlopingLineOfACellKeepsItsSlopeWhateverTheSizeOfTheCell) {
  for (const double width : {0.1, 0.3, 1.0, 30.0}) {
    for (const double slope : {20.0, -50.0, 88.0}) {
      SCOPED_TRACE(testing::Message() << width << " " << slope);
      // Each pass starts with an empty design and imports into a drawing of its own, so the last
      // entity is the hatch of this pass.
      design = V8Design();
      const double length = width * kMetre;
      const KyGePoint3d end{length * std::cos(slope * kDegree), length * std::sin(slope * kDegree), 0};
      PatternParams pattern;
      pattern.modifiers = PatternParams::kCell | PatternParams::kSpace1 | PatternParams::kSpace2;
      pattern.cellId = design.addDefinition(L"SLOPE", {design.line({0, 0, 0}, end)});
      pattern.space1 = pattern.space2 = 0.1 * length;
      addPatterned(pattern);
      design.save(path(L"design.dgn"));
      Drawing made;
      ASSERT_EQ(importFile(path(L"design.dgn"), made), Status::Ok);
      const auto all = entitiesOf(made.database.modelSpaceId());
      const KyDbHatch* hatch = KyDbHatch::cast(all.back());
      ASSERT_TRUE(hatch);
      double angle, baseX, baseY, offsetX, offsetY;
      std::vector<double> dashes;
      ASSERT_EQ(hatch->getPatternDefinitionAt(0, angle, baseX, baseY, offsetX, offsetY, dashes), Status::Ok);
      // The remainder treats angles a full turn apart as equal: 310 found for a slope of -50
      // differs by 360, which gives 0.
      EXPECT_NEAR(std::remainder(angle / kDegree - slope, 360.0), 0.0, 0.3);
      ASSERT_FALSE(dashes.empty());
      // The first dash is the line of the cell itself, so its length must match to within 1
      // percent.
      EXPECT_NEAR(dashes[0], width, 0.01 * width);
    }
  }
}

TEST_F(Fills, TheUserHearsOfHatchLinesThatAreLeftOut) {
  PatternParams pattern;
  pattern.modifiers = PatternParams::kDefinitionLines;
  // The 450 lines are 50 more than the 400 that a hatch is expected to keep, and the message must
  // give that difference.
  for (int i = 0; i < 450; ++i) pattern.lines.push_back({0, {0, 100.0 * i}, {0, 1e5}, {}});
  addPatterned(pattern);
  EXPECT_EQ(notesOf([&] { EXPECT_EQ(importedHatches().at(0)->numPatternDefinitions(), 400); }),
            std::vector<KyString>{L"Lines of hatch patterns with more than 400 were left out: 50."});
}

TEST_F(Fills, APatternOfNothingLeavesOnlyTheOutline) {
  // The three patterns are empty in different ways: a cell id that names nothing, definition lines
  // without a line, and an angle without a spacing.
  for (const std::uint32_t kind : {PatternParams::kCell, PatternParams::kDefinitionLines, PatternParams::kAngle1}) {
    PatternParams pattern;
    pattern.modifiers = kind;
    pattern.cellId = 999999;
    addPatterned(pattern);
  }
  EXPECT_TRUE(importedHatches().empty());
  EXPECT_EQ(entities().size(), 3u);
}

TEST_F(Fills, APatternLeavesEveryHoleOfAGroupedHoleFree) {
  EditElementHandle solid = square(0, 0, 10), cell;
  ElementAgenda holes{square(1, 1, 2), square(5, 5, 3)};
  ASSERT_EQ(GroupedHoleHandler::CreateGroupedHoleElement(cell, solid, holes), DgnLibraryStatus::Ok);
  ASSERT_TRUE(Edit::AddPattern(cell, spaced(0.5, 0)));
  design.add(cell);
  const auto hatches = importedHatches();
  ASSERT_EQ(hatches.size(), 1u);
  // The holes have sides of 2 and 3, so 100 - 4 - 9 = 87 square metres remain. Missing either hole
  // would exceed the tolerance.
  EXPECT_NEAR(hatchArea(*hatches[0]), 100 - 4 - 9, 0.2);
}

TEST_F(Fills, HatchesComeBackDrawingTheSameLines) {
  writeFile(L"support/OWN.pat", "*OWN\n30, 0.1,0.2, 0.3,0.7, 0.4,-0.2\n");
  addRecord<KyDbRegAppTableRecord>(drawing, SymbolTable::RegApp, L"ROOM");
  const KyDbXData data{{1001, KyString(L"ROOM")}, {1070, std::int16_t{12}}};
  const struct {
    HatchPatternType type;
    // A predefined pattern keeps its name, while a custom one is expected under its name with DGN_
    // in front.
    const wchar_t *name, *nameAfterwards;
  } cases[] = {{HatchPatternType::PreDefined, L"WALL", L"WALL"}, {HatchPatternType::Custom, L"OWN", L"DGN_OWN"}};
  for (const auto& one : cases) {
    auto hatch = std::make_unique<KyDbHatch>();
    hatch->setPatternAngle(0.4);
    (void)hatch->setPatternScale(2);
    hatch->setOriginPoint({1.5, 0.3});
    ASSERT_EQ(hatch->setPattern(one.type, one.name), Status::Ok);
    hatch->appendLoop(hatchloop::kExternal | hatchloop::kPolyline, {{20, 10}, {26, 10}, {26, 15}, {20, 15}}, {});
    (void)Drawing::write<KyDbHatch>(drawing.add(std::move(hatch)))->setExtendedData(data);
  }
  const auto arrived = comeBack();
  ASSERT_EQ(arrived.size(), std::size(cases));
  for (std::size_t i = 0; i < arrived.size(); ++i) {
    const KyDbHatch* hatch = KyDbHatch::cast(arrived[i]);
    ASSERT_TRUE(hatch);
    EXPECT_EQ(hatch->patternName(), cases[i].nameAfterwards);
    // Two hatches without lines would also be equal. More than 20 numbers means at least six lines
    // on which the next comparison can rest.
    EXPECT_GT(drawnLines(*hatch).size(), 20u);
    EXPECT_EQ(drawnLines(*hatch), drawnLines(*KyDbHatch::cast(entities()[i])));
    EXPECT_EQ(hatch->extendedData(), data);
  }
}

TEST_F(Fills, APatternStartsAtItsOffsetFromTheElementWhereverTheGlobalOriginLies) {
  design.setGlobalOrigin({3.3 * kMetre, -7.1 * kMetre, 0});
  PatternParams pattern = spaced(1, 0);
  pattern.modifiers |= PatternParams::kOrigin;
  pattern.origin = {0.25 * kMetre, 0.5 * kMetre, 0};
  addPatterned(pattern);
  const auto hatches = importedHatches();
  ASSERT_EQ(hatches.size(), 1u);
  KyDbExtents outline;
  ASSERT_EQ(entities()[0]->getGeomExtents(outline), Status::Ok);
  // The place is measured from the corner of the outline, so the shift of the global origin drops
  // out and just the offset of 0.25 and 0.5 remains.
  EXPECT_NEAR(hatches[0]->originPoint().x, outline.minPoint().x + 0.25, 1e-9);
  EXPECT_NEAR(hatches[0]->originPoint().y, outline.minPoint().y + 0.5, 1e-9);
}

TEST_F(Fills, APatternCellIsTheSameOnAFloorAndOnAWall) {
  design = V8Design(true);
  PatternParams pattern;
  pattern.modifiers = PatternParams::kCell | PatternParams::kSpace1 | PatternParams::kSpace2;
  pattern.cellId = design.addDefinition(L"Tile", {design.lineString({{0, 0, 0}, {kMetre, 0, 0}, {kMetre, kMetre, 0}})});
  pattern.space1 = pattern.space2 = kMetre;
  addPatterned(pattern);
  constexpr double kSide = 10 * kMetre;
  // The wall stands in the plane x = 0, and its first edge runs along y as that of the floor runs
  // along x. Seen in its own plane it is the same square, so its hatch must consist of the same
  // lines.
  EditElementHandle wall = design.shape({{0, 0, 0}, {0, kSide, 0}, {0, kSide, kSide}, {0, 0, kSide}});
  ASSERT_TRUE(Edit::AddPattern(wall, pattern));
  design.add(wall);
  const auto hatches = importedHatches();
  ASSERT_EQ(hatches.size(), 2u);
  EXPECT_GT(drawnLines(*hatches[0]).size(), 20u);
  EXPECT_EQ(drawnLines(*hatches[1]), drawnLines(*hatches[0]));
}

}  // namespace
