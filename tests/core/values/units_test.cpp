// Lengths and points on their way between design file and drawing, and the place of a drawing in a V7 design plane.
#include "core/values/units.h"

#include <gtest/gtest.h>

#include "core/core.h"
#include "core/geometry/block_extents.h"
#include "core/values/placement.h"
#include "data/drawing.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_underlay.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/geometry.h"
#include "tests/support/module_fixture.h"
#include "tests/support/table_records.h"

namespace {

// The model counts in metres and millimetres, with 1000 UORs to the millimetre.
struct UnitsTest : ModuleFixture {
  // The model is set as active in the body, when all members exist; it belongs to the file, which
  // is therefore declared first.
  explicit UnitsTest(DgnFormat format = DgnFormat::V8) : file(L"C:\\plan.dgn", format) { file.setActiveModel(&model); }
  MsTransSetupScope setup;
  Drawing drawing;
  FakeDesignFile file;
  FakeModel& model = file.addModel(L"Plan");
};

TEST_F(UnitsTest, TheModelAndTheSettingsChooseTheUnitOfAnImport) {
  const struct {
    double master, sub;  // in metres
    bool masterUnits, sheet;
    // The size of a drawing unit in metres. Only a model that is no sheet swaps feet for inches,
    // so the last case stays at 0.3048.
    double unitScale;
  } cases[] = {{1.0, 0.001, true, false, 1.0},
               {1.0, 0.001, false, false, 0.001},
               {0.3048, 0.0254, true, false, 0.0254},  // feet and inches are drawn in inches
               {0.3048, 0.0254, true, true, 0.3048}};
  model.settings.subNumerator = 1.0;
  for (const auto& c : cases) {
    model.settings.masterDenominator = c.master, model.settings.subDenominator = c.sub, model.settings.sheet = c.sheet;
    currentTransSetup()->setMasterUnits(TransDirection::Import, c.masterUnits);
    MsTransContext context(&drawing.database, &file, TransDirection::Import, &model);
    EXPECT_DOUBLE_EQ(context.unitScale(), c.unitScale);
  }
}

TEST_F(UnitsTest, AnExportTakesUnknownUnitsAsMetresAndAnArchitecturalDrawingAsInches) {
  const struct {
    std::uint32_t system;
    std::int16_t lunits;
    double unitScale;
  } cases[] = {{unitsystem::kMetric, 2, 1000.0}, {0, 2, 1.0}, {unitsystem::kMetric, 4, 0.0254}};
  // A master unit of 1000 m can be told apart from the 1.0 that an unknown system falls back to.
  model.settings.masterDenominator = 1000.0;
  for (const auto& c : cases) {
    model.settings.unitCode = c.system;
    ASSERT_EQ(drawing.database.setLunits(c.lunits), Status::Ok);
    MsTransContext context(&drawing.database, &file, TransDirection::Export, nullptr);
    context.setUnitScaleFromModel(&model);
    EXPECT_DOUBLE_EQ(context.unitScale(), c.unitScale);
  }
}

TEST_F(UnitsTest, AnImportCountsPointsFromTheGlobalOriginAndLeavesThePlacementToPosting) {
  MsGlobalOriginGuard origin({1e6, 2e6, 3e6});
  // The origin is subtracted even without a context, so only the 5 UORs in z remain.
  EXPECT_TRUE(isNear(convertPointDgn2Dwg({1e6, 2e6, 3e6 + 5}), {0, 0, 5}));  // no context: no scale
  EXPECT_EQ(convertLengthDgn2Dwg(7.0), 7.0);

  MsTransContext context(&drawing.database, &file, TransDirection::Import, &model);
  // The results below show nothing of this shift of 100, as an import does not apply it to points.
  setCurrentTransform(KyGeMatrix3d::translation({100, 0, 0}));
  // A metre has 1e6 UORs: x gives (2e6 - 1e6) / 1e6 = 1, and z gives (0 - 3e6) / 1e6 = -3.
  EXPECT_TRUE(isNear(convertPointDgn2Dwg({2e6, 2e6, 0}), {1, 0, -3}));
  // A flat point gets a z of 0 and not the -3 that the origin would give it.
  EXPECT_TRUE(isNear(convertPoint2dTo3dDgn2Dwg({2e6, 4e6}), {1, 2, 0}));
}

TEST_F(UnitsTest, AnExportPlacesPointsAndAddsTheOriginOutsideDefinitions) {
  model.settings.origin = {5, 6, 7};
  MsTransContext context(&drawing.database, &file, TransDirection::Export, nullptr);
  // Ten metres of 1e6 UORs each. The transform set next makes this a tenth, and the way back
  // undoes both.
  EXPECT_DOUBLE_EQ(convertLengthDwg2Dgn(10.0), 1e7);
  setCurrentTransform(KyGeMatrix3d::scaling(0.1));
  EXPECT_DOUBLE_EQ(convertLengthDwg2Dgn(10.0), 1e6);
  EXPECT_DOUBLE_EQ(convertLengthDgn2Dwg(1e6), 10.0);
  // The origin is added last and is not scaled: 10 * 1e6 * 0.1 + 5.
  EXPECT_TRUE(isNear(convertPointDwg2Dgn({10, 0, 0}, GlobalOrigin::Add), {1e6 + 5, 6, 7}));
  EXPECT_TRUE(isNear(convertPointDwg2Dgn({10, 0, 0}, GlobalOrigin::LeaveOut), {1e6, 0, 0}));
  EXPECT_TRUE(isNear(convertPointDgn2Dwg({1e6, 0, 0}), {10, 0, 0}));
  // This flag of the context wins over a caller that asks for the origin to be added.
  context.noGlobalOrigin = true;
  EXPECT_TRUE(isNear(convertPointDwg2Dgn({10, 0, 0}, GlobalOrigin::Add), {1e6, 0, 0}));
}

// The same model in a V7 file, whose 32-bit coordinates reach only about 2147 units of a million
// UORs to either side of zero.
struct PlacementTest : UnitsTest {
  PlacementTest() : UnitsTest(DgnFormat::V7) {}
};

TEST_F(PlacementTest, AMillimetreTakesLessOfThePlaneThanAMetre) {
  // In metres, 3000 units are 3e9 UORs, too far from zero, and must be placed anew. In millimetres
  // they are 3e6 and stay where they are.
  for (const bool masterUnits : {true, false}) {
    const KyGeMatrix3d placement =
        computeV7PlacementTransform({{}, {3000, 1, 0}}, masterUnits, &drawing.database, &model);
    EXPECT_EQ(placement.isIdentity(), !masterUnits);
  }
}

TEST_F(PlacementTest, InsertionPointsCountOnlyOfReferencesThatShowSomething) {
  auto extents = [&] {
    return computeBlockExtents(Drawing::read<KyDbBlockTableRecord>(drawing.database.modelSpaceId()).get());
  };
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{-50, -50, 0}, drawing.addBlock(L"Empty")));
  // The reference at -50,-50 shows an empty block, so the extents stay a single point at zero.
  EXPECT_TRUE(isNear(extents(), KyDbExtents({}, {})));

  const KyDbObjectId block = drawing.addBlock(L"Door");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{5, 5, 0}, KyGePoint3d{6, 7, 0}), block);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{10, 20, 0}, block));
  // The line alone would begin at 15,25; the insertion point at 10,20 extends the box because the
  // block shows something.
  EXPECT_TRUE(isNear(extents(), KyDbExtents({10, 20, 0}, {16, 27, 0})));
}

// The innermost block shows itself, and each of the others the next one twice.
TEST_F(PlacementTest, BlocksWithUnderlaysAreMeasuredOnceHoweverOftenTheyShow) {
  KyDbObjectId block = drawing.addBlock(L"INNERMOST");
  // A block that contains itself would never end if each reference were simply followed.
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block), block);
  drawing.add(std::make_unique<KyDbDgnReference>(), block);
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{6000, 2000, 0}), block);
  // Forty levels with two references each show the innermost block 2^40 times, so this finishes
  // only if each block is measured once.
  for (int i = 0; i < 40; ++i) {
    const KyDbObjectId inner = std::exchange(block, drawing.addBlock(KyString().format(L"LEVEL %d", i)));
    for (const double x : {0, 1}) drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{x, 0, 0}, inner), block);
  }
  const MsPlaceInPlane place = findPlaceInPlane(*Drawing::read<KyDbBlockTableRecord>(block), true, model.settings);
  // The line is 6000 units long and the plane about 4295 wide, so moving is not enough and the
  // drawing shrinks to a tenth.
  EXPECT_DOUBLE_EQ(place.placement.scale(), 0.1);
  EXPECT_TRUE(isNear(place.globalOrigin, {}));
}

TEST_F(PlacementTest, TheGlobalOriginTakesUpTheWayAndReferencesCanAskForTheScale) {
  drawing.database.setFilename(L"C:\\plan.dwg");
  const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d()));
  const MsDgnExportOrigin whereItLies{false, false, {}}, moved{false, true, {}};
  // The seed origin stays if everything fits with it: 2000 + 7 does, and so does 0 to 4000 moved
  // by -2100. With 4000 + 7 it does not, so the middle at 2000,1000 moves to zero. If the caller
  // asks for no move, the seed is replaced by zero; a point that the caller names becomes the new
  // zero, so the origin is its negative.
  const struct {
    std::optional<MsDgnExportOrigin> asked;
    KyGePoint3d end, seedOrigin, origin;  // the origins in millions of UORs
    double scale = 1.0;
  } cases[] = {{std::nullopt, {2000, 2000, 0}, {7, 7, 0}, {7, 7, 0}},
               {std::nullopt, {4000, 2000, 0}, {7, 7, 0}, {-2000, -1000, 0}},
               {std::nullopt, {4000, 2000, 0}, {-2100, 7, 0}, {-2100, 7, 0}},
               {std::nullopt, {6000, 2000, 0}, {}, {}, 0.1},
               {MsDgnExportOrigin(), {4000, 2000, 0}, {}, {-2000, -1000, 0}},
               {whereItLies, {4000, 2000, 0}, {7, 7, 0}, {}},
               {moved, {4000, 2000, 0}, {7, 7, 0}, {-2000, -1000, 0}},
               {MsDgnExportOrigin{false, true, KyGePoint3d{1, 2, 3}}, {4000, 2000, 0}, {}, {-1, -2, -3}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    (void)Drawing::write<KyDbLine>(line)->setEndPoint(c.end);
    // Placements are kept by file name for as long as the session lives, so each case starts with
    // a new one.
    MsTransSession session(MsTransSession::Kind::Export);
    session.exportOrigin = c.asked;
    file.setActiveModel(&model);
    // Must be set before the context is made, which reads this origin and writes the final one
    // back into the model.
    model.settings.origin = KyGePoint3d() + c.seedOrigin.toVector() * 1e6;
    MsTransContext context(&drawing.database, &file, TransDirection::Export, nullptr);
    EXPECT_TRUE(isNear(model.settings.origin, KyGePoint3d() + c.origin.toVector() * 1e6));
    EXPECT_TRUE(context.placement().isEqualTo(KyGeMatrix3d::scaling(c.scale)));
    EXPECT_TRUE(getPlacementMatrix(L"C:\\plan.dwg").isEqualTo(KyGeMatrix3d::scaling(c.scale)));
  }
  EXPECT_TRUE(getPlacementMatrix(L"C:\\plan.dwg").isIdentity());  // gone with the session
}

// Blocks are often drawn in their place, and then lie at 0,0.
TEST_F(PlacementTest, ThePlaneReachesToInsertionPointsWhereItCan) {
  const KyDbObjectId hut = drawing.addBlock(L"Hut");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{1600, 0, 0}, KyGePoint3d{1700, 0, 0}), hut);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), hut));
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{1500, 0, 0}, KyGePoint3d{3500, 0, 0}));
  const auto block = Drawing::read<KyDbBlockTableRecord>(drawing.database.modelSpaceId());
  // The lines alone reach from 1500 to 3500. An origin of -2000 also keeps the insertion point at
  // 0 inside, as everything then lies between -2000 and 1500.
  EXPECT_TRUE(isNear(findPlaceInPlane(*block, true, model.settings).globalOrigin, {-2000e6, 0, 0}));
}

// Also in a block that lies at 0,0.
TEST_F(PlacementTest, AHiddenAttributeNeedsNoRoom) {
  const KyDbObjectId point = drawing.addBlock(L"Point"), plan = drawing.addBlock(L"Plan");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 1, 0}), point);
  const KyDbObjectId placed =
      drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{9000, 9000, 0}, point), plan);
  auto number = std::make_unique<KyDbAttribute>(KyGePoint3d(), L"7", L"NUMBER");
  // The attribute is released only after it was appended; if that fails, the test ends here and
  // the pointer still owns it.
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(placed)->appendAttribute(number.get()), Status::Ok);
  const KyDbOpened<KyDbAttribute> attribute(number.release());
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), plan));
  for (const bool isHidden : {false, true}) {
    attribute->setInvisible(isHidden);
    const auto layout = Drawing::read<KyDbBlockTableRecord>(drawing.database.modelSpaceId());
    // The visible text at 0,0 stretches the plan over 9000 units, which needs a tenth. Once it is
    // hidden, the point at 9000,9000 can be moved into the plane at full size, although the block
    // is inserted at 0,0.
    EXPECT_DOUBLE_EQ(findPlaceInPlane(*layout, true, model.settings).placement.scale(), isHidden ? 1.0 : 0.1);
  }
}

// A survey that shows enlarged fits as it is, but not as it shows.
TEST_F(PlacementTest, AHiddenAttributeNeedsNoRoomInWhatShowsEnlarged) {
  const KyDbObjectId point = drawing.addBlock(L"Point"), survey = drawing.addBlock(L"Survey");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 1, 0}), point);
  KyGePoint3d place{1500, 1500, 0};
  const KyDbObjectId placed = drawing.add(std::make_unique<KyDbBlockReference>(place, point), survey);
  auto number = std::make_unique<KyDbAttribute>(KyGePoint3d(), L"7", L"NUMBER");
  number->setInvisible(true);
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(placed)->appendAttribute(number.get()), Status::Ok);
  (void)number.release()->close();
  // Shown ten times larger, 1500 becomes 15000 and lies outside, so the survey is moved to its
  // point. If the hidden text at 0,0 counted, the width would be 15000 as well, and moving alone
  // would not do.
  place.transformBy(computeBlockV7PlacementTransform(*Drawing::read<KyDbBlockTableRecord>(survey), &model, 10.0));
  EXPECT_LT(place.distanceTo({}), 10.0) << place.x;
}

// A spot height shows nothing else.
TEST_F(PlacementTest, AVisibleAttributeTakesRoomBesideAHiddenOne) {
  const KyGePoint3d place{9000, 9000, 0};
  // The block is empty, so that only the attributes can give the reference an extent.
  const KyDbObjectId spot = drawing.add(std::make_unique<KyDbBlockReference>(place, drawing.addBlock(L"Spot")));
  for (const KyGePoint3d& point : {KyGePoint3d(), place}) {
    auto attribute = std::make_unique<KyDbAttribute>(point, L"7", L"NUMBER");
    attribute->setInvisible(point == KyGePoint3d());
    ASSERT_EQ(Drawing::write<KyDbBlockReference>(spot)->appendAttribute(attribute.get()), Status::Ok);
    (void)attribute.release()->close();
  }
  const auto layout = Drawing::read<KyDbBlockTableRecord>(drawing.database.modelSpaceId());
  // The hidden text at 0,0 would pull the corner there.
  EXPECT_TRUE(isNear(MsOwnExtents().of(*layout).minPoint(), place));
}

// What attaches a design knows its plane. A unit of the drawing has a million UORs, and the plane some 4295 units.
TEST_F(PlacementTest, AFileKeepsTheOriginThatItBeginsWith) {
  const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d()));
  const struct {
    double start, end, first, origin;  // along x, in units of the drawing
  } cases[] = {
      {0, 100, 700, 700}, {0, 100, 2200, 0}, {0, 100, 0, 0}, {5000, 5100, 0, -5000}, {5000, 5100, -4321, -4321}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    (void)Drawing::write<KyDbLine>(line)->setStartPoint({c.start, 0, 0});
    (void)Drawing::write<KyDbLine>(line)->setEndPoint({c.end, 0, 0});
    file.setActiveModel(&model);
    model.settings.origin = {c.first * 1e6, 0, 0};
    MsTransContext context(&drawing.database, &file, TransDirection::Export, nullptr);
    EXPECT_TRUE(isNear(model.settings.origin, {c.origin * 1e6, 0, 0}));
  }
}

// The boundary around a house is none, nor a plan in which something was left far away.
TEST_F(PlacementTest, OnlyWhatLiesFarFromAllOthersIsAstray) {
  // A plan of forty short lines between 0 and 195, the crowd against which the two outer lines are
  // judged.
  for (int i = 0; i < 40; ++i)
    drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{i * 5.0, 0, 0}, KyGePoint3d{i * 5.0, 9, 0}));
  const KyDbObjectId first =
      drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{-2500, 0, 0}, KyGePoint3d{-2500, 9, 0}));
  const KyDbObjectId last = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d()));
  // Lines at -2500 and 2500 or 4500 count as part of the plan, which is then too wide and shrinks
  // to a tenth. A line from 30 to 5e5 begins inside the plan and belongs to it: a hundredth would
  // still leave over 5000 units, so it takes a thousandth. Only the line that lies at 5e5
  // altogether is left out, and the rest then fits at full size.
  const struct {
    double start, end, scale;
    bool isAstray, hidesFirst = false;
  } cases[] = {{2500, 2500, 0.1, false},
               {4500, 4500, 0.1, false},
               {30, 5e5, 0.001, false},
               {5e5, 5e5, 1, true},
               {30, 5e5, 0.001, false, true}};  // which has room for what is hidden too
  const auto hidden = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Hidden");
  // The layer is switched off, which hides the first line in the last case.
  hidden->setIsOff(true);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.start);
    (void)Drawing::write<KyDbLine>(last)->setStartPoint({c.start, 0, 0});
    (void)Drawing::write<KyDbLine>(last)->setEndPoint({c.end, 9, 0});
    (void)Drawing::write<KyDbLine>(first)->setLayer(c.hidesFirst ? hidden->objectId() : drawing.database.layerZeroId());
    // Opened again for each case, after the lines have been changed and closed.
    const auto block = Drawing::read<KyDbBlockTableRecord>(drawing.database.modelSpaceId());
    const MsPlaceInPlane place = findPlaceInPlane(*block, true, model.settings);
    EXPECT_DOUBLE_EQ(place.placement.scale(), c.scale);
    EXPECT_EQ(place.leftOut.size(), c.isAstray ? 1u : 0u);
  }
}

}  // namespace
