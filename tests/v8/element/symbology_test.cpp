/*
 * Checks that layer, colour, weight, line style and element class keep their meaning between host
 * entities and V8 elements. Some tests fill the fixture's drawing and compare what comeBack
 * returns; others build a V8Design, import it and inspect the entities it became. Two stay on the
 * V8 side and look at a property query and at a wrapper that is written and read again. Results
 * are picked by index, so the order in which a test adds its lines is part of what it expects.
 */
#include "data/v8_design.h"
#include "platform/dgn/element/properties.h"
#include "platform/dgn/tables/levels.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"
#include "v8/element/graphic_element.h"
#include "v8/element/properties_query.h"

namespace {

class Symbology : public V8RoundTrip {
 protected:
  // SetLineStyle is not given the line, so the style reaches it only with Apply. The caller still
  // has to add the line to a level, which decides the outcome when the style is by level.
  static EditElementHandle styledLine(const V8Design& design, std::int32_t style, const LineStyleParams& params) {
    EditElementHandle line = design.line({0, 0, 0}, {10000, 0, 0});
    ElementPropertiesSetter setter;
    setter.SetLineStyle(style, &params);
    setter.Apply(line);
    return line;
  }
  // The test framework makes a new fixture object for each test, so this is in place before the
  // test body runs and gone after it.
  WithLineStyleTranslator translator;
};

TEST_F(Symbology, ComesBackAsItWas) {
  const KyDbObjectId layer = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Walls")->objectId();
  auto line = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d(10, 0, 0));
  (void)line->setLayer(layer);
  (void)line->setColorIndex(3);
  (void)line->setLineWeight(53);
  const KyDbObjectId linetype = addLinetype(drawing, L"Fence", {0.5, -0.25});
  (void)line->setLinetype(linetype);
  (void)line->setLinetypeScale(2.5);
  line->setThickness(1.5);
  line->setVisibility(Visibility::Invisible);
  drawing.add(std::move(line));
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d(0, 10, 0)));
  auto fence = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d(0, 20, 0));
  (void)fence->setLinetype(linetype);
  drawing.add(std::move(fence));

  const auto lines = comeBack(Dimension::In3D);
  ASSERT_EQ(lines.size(), 3u);
  // The third line names a linetype but sets no scale, and must return with exactly these two
  // items. The plain line must return with none.
  EXPECT_EQ(lines[2]->extendedData(), (KyDbXData{{1001, KyString(L"PEXO_DGNLS")}, {1071, 0x2000}}));
  const KyDbLine& own = *KyDbLine::cast(lines[0]);
  EXPECT_EQ(nameOf(own.layer()), L"Walls");
  EXPECT_EQ(own.colorIndex(), 3);
  EXPECT_EQ(own.lineWeight(), 53);
  EXPECT_EQ(nameOf(own.linetype()), L"Fence");
  EXPECT_EQ(own.linetypeScale(), 2.5);
  EXPECT_NEAR(own.thickness(), 1.5, 1e-9);
  EXPECT_EQ(own.visibility(), Visibility::Invisible);
  // A line with nothing set must still defer to its layer afterwards. If the conversion wrote
  // resolved values instead, later changes to the layer would no longer reach the line.
  const KyDbEntity& plain = *lines[1];
  EXPECT_EQ(nameOf(plain.layer()), L"0");
  EXPECT_EQ(plain.colorIndex(), 256);
  EXPECT_EQ(plain.lineWeight(), lineweight::kByLayer);
  EXPECT_TRUE(nameOf(plain.linetype()).equalsNoCase(L"ByLayer"));
  EXPECT_EQ(plain.visibility(), Visibility::Visible);
  EXPECT_TRUE(plain.extendedData().empty());
}

TEST_F(Symbology, DashesKeepTheirLengthInLeadersAndMultilinesAndBesideEndlessLines) {
  auto wall = std::make_unique<KyDbMline>();
  auto leader = std::make_unique<KyDbLeader>();
  for (const double x : {0.0, 50.0}) {
    ASSERT_EQ(wall->appendSeg({x, 0, 0}), Status::Ok);
    ASSERT_TRUE(leader->appendVertex({x, 5, 0}));
  }
  wall->setStyle(drawing.database.cmlstyleID());
  const KyDbObjectId fence = addLinetype(drawing, L"Fence", {0.5, -0.25});
  // The raw pointers are good here because the unique pointers still own both entities; the moves
  // into the drawing have to stay behind this loop.
  for (KyDbEntity* entity : std::initializer_list<KyDbEntity*>{wall.get(), leader.get()}) {
    ASSERT_EQ(entity->setLinetype(fence), Status::Ok);
    ASSERT_EQ(entity->setLinetypeScale(2.5), Status::Ok);
  }
  drawing.add(std::move(wall));
  drawing.add(std::move(leader));
  const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d(50, 0, 0)));
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLinetype(addLinetype(drawing, L"DGN2", {0.2, -0.2})), Status::Ok);
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLinetypeScale(20), Status::Ok);
  // An entity without ends, added so that the finite ones are converted in its company. Their
  // dashes and scales must not depend on it.
  drawing.add(std::make_unique<KyDbXline>());

  const auto back = comeBack();
  ASSERT_EQ(back.size(), 4u);
  EXPECT_EQ(back[0]->linetypeScale(), 2.5);
  EXPECT_EQ(back[1]->linetypeScale(), 2.5);
  // Dash and scale are checked apart: 0.2 at scale 20 draws 4 units, but so would a dash of 4 at
  // scale 1, and that must not pass.
  EXPECT_NEAR(dashesOf(back[2]->linetype()).at(0), 0.2, 0.01);
  EXPECT_EQ(back[2]->linetypeScale(), 20);
}

TEST_F(Symbology, TheClassOfAnElementMovesOrHidesIt) {
  V8Design design;
  design.addLevel(1, L"Walls");
  // The layer exists before the import, under the level's name with a suffix, and the construction
  // line is expected on it.
  addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Walls(Construction)");
  for (const std::uint16_t elementClass : {v8::kConstructionClass, v8::kHiddenClass}) {
    EditElementHandle line = design.line({0, 0, 0}, {10000, 0, 0});
    // Or-ing the class in leaves the other property bits of the line as design.line set them.
    line.GetElementDataP()->display.properties |= elementClass;
    design.add(line, 1);
  }
  ASSERT_EQ(import(design), Status::Ok);
  const auto lines = entities();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(nameOf(lines[0]->layer()), L"Walls(Construction)");
  // A hidden element stays on the layer of its level and becomes invisible instead of moving.
  EXPECT_EQ(nameOf(lines[1]->layer()), L"Walls");
  EXPECT_EQ(lines[1]->visibility(), Visibility::Invisible);
}

TEST_F(Symbology, ModifiersOfNamedStylesAreKeptAsExtendedDataAndReturn) {
  V8Design design;
  // Both lines get the same parameters and take their style by level, so the levels alone make the
  // difference: under style 3 nothing is kept, under style 9 the modifiers are.
  design.addLevel(1, L"Standard").SetByLevelLineStyle({3});
  design.addLevel(2, L"Named").SetByLevelLineStyle({9});
  const LineStyleParams params{.modifiers = 0x1 | 0x4 | 0x8 | 0x20,
                               .scale = 2,
                               .gapScale = 3,
                               .startWidth = 0.25,
                               .phaseDistance = 5000,
                               .rotation = {}};
  for (const DgnLevelId level : {1, 2}) design.add(styledLine(design, v8::kStyleByLevel, params), level);
  ASSERT_EQ(import(design), Status::Ok);
  const auto lines = entities();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_TRUE(lines[0]->extendedData().empty());
  EXPECT_EQ(lines[1]->linetypeScale(), 2);
  // The flags are kept unchanged, 0x1 | 0x4 | 0x8 | 0x20 = 0x2D, and so are the scales 2 and 3.
  // The phase of 5000 is stored as 0.5.
  const KyDbXData kept{
      {1001, KyString(L"PEXO_DGNLS")}, {1071, 0x2D}, {1040, 2.0}, {1040, 3.0}, {1040, 0.5}, {1040, 0.5}};
  EXPECT_EQ(lines[1]->extendedData(), kept);

  ASSERT_EQ(exportDrawing(), Status::Ok);
  ElementPropertiesQuery query;
  const V8Design returned = V8Design::open(target());
  PropertyContext::QueryElementProperties(returned.elements().at(1), query);
  const LineStyleParams back = query.lineStyleParams.all().at(0);
  // 0x25 is 0x1 | 0x4 | 0x20, so neither the bit 0x8 nor the start width is compared here. The
  // phase must be 5000 again, which shows that the export undoes the conversion of the import.
  EXPECT_EQ(back.modifiers & 0x25, 0x25);
  EXPECT_EQ(std::tuple(back.scale, back.gapScale, back.phaseDistance), std::tuple(2, 3, 5000));
}

TEST_F(Symbology, AQueryCollectsWhatTheComponentsUse) {
  const V8Design design;
  std::vector<EditElementHandle> lines;
  for (const std::uint32_t color : {3, 5, 3}) {
    lines.push_back(design.line({0, 0, 0}, {10000, 0, 0}));
    lines.back().GetElementDataP()->display.color = color;
  }
  const EditElementHandle chain = design.chain(false, {lines[0], lines[1], lines[2]});
  ElementPropertiesQuery query;
  for (const ElementHandle line : ChildElemIter(chain)) PropertyContext::QueryElementProperties(line, query);
  // The callbacks are called directly to pass chosen flags. Colour 7 with flag 0x4 and thickness
  // 2.0 with flag 0x1 must leave no trace in the lists.
  query.EachColorCallback({{0x4}, 7});
  query.EachThicknessCallback({{0x1}, 2.0});
  for (const std::uint64_t style : {7, 9, 7}) query.EachDimStyleCallback({{}, style});
  // Repeats are dropped and the first occurrence sets the order: 7, 9, 7 gives 7, 9.
  EXPECT_EQ(query.dimStyles.all(), (std::vector<std::uint64_t>{7, 9}));
  EXPECT_EQ(query.colors.all(), (std::vector<std::uint32_t>{3, 5}));
  EXPECT_EQ(query.lineStyles.all().size(), 1u);
  // Parameters are not merged: three lines give three entries, although their common style is
  // listed once.
  EXPECT_EQ(query.lineStyleParams.all().size(), 3u);
  EXPECT_TRUE(query.thicknesses.all().empty());
}

TEST_F(Symbology, AWrapperWritesWhatItRead) {
  V8Design design(true);
  const LineStyleParams params{
      .modifiers = 0x2000 | 0x200 | 0x10, .endWidth = -4, .rotation = rotMatrix::FromAngle(0.5)};
  // The second handle starts empty and is filled by buildElement, so whatever it holds has passed
  // through the first wrapper.
  EditElementHandle line = styledLine(design, 9, params), copy;
  line.GetElementDataP()->display.graphicGroup = 17;
  line.GetElementDataP()->display.properties |= v8::kConstructionClass;
  line.GetElementDataP()->display.priority = -3;
  const auto first = MsElement::createFromElement(line);
  ASSERT_EQ(first->buildElement(copy, *design.model()), Status::Ok);

  const auto second = MsElement::createFromElement(copy);
  const MsGrElement &read = *MsGrElement::cast(first.get()), &again = *MsGrElement::cast(second.get());
  EXPECT_EQ(again.getGraphicGroup(), 17u);
  EXPECT_EQ(again.getElementClass(), v8::kConstructionClass);
  EXPECT_EQ(again.getPriority(), -3);
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(again.getModifiers()->rotation[i], read.getModifiers()->rotation[i], 1e-12);
  // Starts at 1 so that the final 0 proves a write. No start width was given, so its getter
  // answers false; the end width of -4 counts as present but is read as 0.
  double width = 1;
  EXPECT_FALSE(again.getStartWidth(width));
  EXPECT_TRUE(again.getEndWidth(width));
  EXPECT_EQ(width, 0);
}

TEST_F(Symbology, AConstructionLayerIsMadeLikeTheLayerOfItsLevel) {
  const KyDbObjectId walls = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Walls")->objectId();
  Drawing::write<KyDbLayerTableRecord>(walls)->setColor(KyCmColor::fromIndex(3));
  (void)Drawing::write<KyDbLine>(drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d(1, 1, 0))))
      ->setLayer(walls);
  ASSERT_EQ(exportDrawing(), Status::Ok);  // which gives the file an active view
  V8Design design = V8Design::open(target());
  EditElementHandle line = design.line({0, 0, 0}, {10000, 0, 0});
  line.GetElementDataP()->display.properties |= v8::kConstructionClass;
  // The level is taken from the exported line, which puts the new line on the level that Walls
  // became.
  design.add(line, design.elements().front().GetElementData()->level);
  design.save(path(L"design.dgn"));

  // A second drawing, to which the test adds no construction layer. The import has to make one,
  // and its colour must match that of the first line's layer.
  Drawing arrived;
  ASSERT_EQ(importFile(path(L"design.dgn"), arrived), Status::Ok);
  const auto lines = entitiesOf(arrived.database.modelSpaceId());
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(nameOf(lines[1]->layer()), L"Walls(Construction)");
  EXPECT_EQ(kydbPeek<KyDbLayerTableRecord>(lines[1]->layer())->color(),
            kydbPeek<KyDbLayerTableRecord>(lines[0]->layer())->color());
}

}  // namespace
