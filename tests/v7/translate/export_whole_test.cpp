// What an export must keep whole: elements at and beyond the limits of the format, blocks within blocks, the seed's
// settings, the target.
#include <filesystem>

#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_round_trip.h"

namespace {

// The tests fill the member drawing, export it to a V7 design and look at the elements written, at
// the entities an import makes of them, or at both. comeBack does the whole round trip for one
// dimension, and elements() and design then speak of the exported file. A test that exports
// through DGNExport or DGNSaveDatabaseEx calls readDesign before it looks at design. The
// application NOTES is registered at the start, since extended data is filed under a registered
// name.
class WholeExport : public V7RoundTrip {
 protected:
  WholeExport() { (void)addRecord<KyDbRegAppTableRecord>(drawing, SymbolTable::RegApp, L"NOTES"); }

  // The points lie on a circle of radius 10, but the angle stays below 6 where a full turn is
  // about 6.28, so the last point never falls on the first. With 97 vertices it stands at 6 * 96 /
  // 97, about 5.94. Closing is left to the polyline's flag.
  static std::vector<KyGePoint3d> ring(int vertices) {
    std::vector<KyGePoint3d> points;
    for (int i = 0; i < vertices; ++i)
      points.push_back({10 * std::cos(6.0 * i / vertices), 10 * std::sin(6.0 * i / vertices), 0});
    return points;
  }
  KyDbObjectId addLightPolyline(int vertices, bool isClosed) {
    auto polyline = std::make_unique<KyDbPolyline>();
    for (int i = 0; const KyGePoint3d& point : ring(vertices)) (void)polyline->addVertexAt(i++, {point.x, point.y});
    polyline->setClosed(isClosed);
    return drawing.add(std::move(polyline));
  }
  KyDbObjectId addLine(const KyGePoint3d& end, KyDbObjectId block = {}) {
    return drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), end), block);
  }
  // ASSERT_EQ returns from the function it stands in, so this has to be void, and a failure ends
  // note() but not the calling test.
  void note(KyDbObjectId entity) { ASSERT_EQ(Drawing::write<KyDbEntity>(entity)->setExtendedData(notes), Status::Ok); }
  Status exportWithSeed(const KyString& seed) {
    return DGNExport(target().c_str(), {}, &drawing.database, seed.c_str(), false);
  }

  const KyDbXData notes{{1001, KyString(L"NOTES")}, {1000, KyString(L"oak")}};
};

TEST_F(WholeExport, AClosedPolylineAtTheVertexLimitStaysClosed) {
  for (const auto& [dimension, limit] : {std::pair(Dimension::In2D, 97), {Dimension::In3D, 65}}) {
    // Each round erases its polyline at the end, so the 3D export meets the 65 vertices alone,
    // without the 97 of the round before.
    const KyDbObjectId id = addLightPolyline(limit, true);
    const KyDbPolyline& polyline = onlyOf<KyDbPolyline>(comeBack(dimension));
    EXPECT_EQ(elements(v7::type::kComplexShape).size(), 1u);
    EXPECT_EQ(polyline.numVerts(), limit + 1);  // it ends on its first vertex
    (void)Drawing::write<KyDbEntity>(id)->erase();
  }
}

TEST_F(WholeExport, PiecesOfASplitChainKeepItsLinetypeAndTheFirstOneItsData) {
  const KyDbObjectId fence = addLinetype(drawing, L"FENCE", {1, -1}), chain = addLightPolyline(20000, false);
  note(chain);
  (void)Drawing::write<KyDbEntity>(chain)->setLinetype(fence);
  const std::vector<const KyDbEntity*> pieces = comeBack(Dimension::In2D);
  // Without this the test would also pass for a chain that was never split, as the loops below
  // hold for a single piece too.
  ASSERT_GT(pieces.size(), 1u);
  for (MsV7Element* piece : elements(v7::type::kComplexChain)) {
    std::uint32_t style = 0;
    KyString name;
    EXPECT_TRUE(MsV7GrElement::cast(piece)->getModifierStyle(style) && design->getLineStyleName(style, name));
    EXPECT_EQ(name, L"FENCE");
  }
  for (std::size_t i = 0; i < pieces.size(); ++i)
    EXPECT_EQ(pieces[i]->extendedData(L"NOTES"), i == 0 ? notes : KyDbXData()) << i;
}

// Which an import keeps as extended data.
TEST_F(WholeExport, WhatALinetypeCannotSayOfALineStyleReturnsWithIt) {
  const KyString application = L"PEXO_DGNLS";
  addRecord<KyDbRegAppTableRecord>(drawing, SymbolTable::RegApp, application);
  const auto line = Drawing::write<KyDbLine>(addLine({10, 0, 0}));
  ASSERT_EQ(line->setLinetype(addLinetype(drawing, L"FENCE", {1, -1})), Status::Ok);
  ASSERT_EQ(line->setExtendedData({{1001, application}, {1071, 0x22}, {1040, 0.75}, {1040, 2.5}}), Status::Ok);
  // The pointer lives to the end of the test, so it is closed by hand; the export would otherwise
  // find the line still open for writing.
  line->close();
  comeBack(Dimension::In2D);
  const MsV7GrElement& returned = *MsV7GrElement::cast(elements(v7::type::kLine).at(0));
  const MsLineStyleModifiers* modifiers = returned.getModifiers();
  ASSERT_TRUE(modifiers && modifiers->has(MsLineStyleModifiers::kDashScale));
  EXPECT_EQ(modifiers->dashScale, 0.75);
  // The second real number, 2.5, is a quarter of the line's length of 10, so four times the phase
  // matches the line's extent in x at whatever resolution; the tolerance of 2 leaves room for
  // rounding.
  EXPECT_NEAR(modifiers->phaseDistance * 4, returned.getRangeHigh().x - returned.getRangeLow().x, 2);
  EXPECT_TRUE(elements(v7::type::kTag).empty());
}

TEST_F(WholeExport, AContourStaysOneLineWithItsData) {
  std::vector<KyGePoint3d> points = ring(900);
  // One height for every vertex lets the 3D polyline return as a flat KyDbPolyline, which has a
  // single elevation instead of a z per vertex.
  for (KyGePoint3d& point : points) point.z = 412.5;
  note(drawing.add(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, false)));
  const auto& contour = onlyOf<KyDbPolyline>(comeBack(Dimension::In3D));
  EXPECT_EQ(contour.numVerts(), 900);
  EXPECT_NEAR(contour.elevation(), 412.5, 1e-9);
  EXPECT_EQ(contour.extendedData(L"NOTES"), notes);
}

TEST_F(WholeExport, ExtendedDataComesBackWithinABlockToo) {
  const KyDbObjectId block = drawing.addBlock(L"DOOR");
  note(addLine({1, 0, 0}, block));
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  const auto& reference = onlyOf<KyDbBlockReference>(comeBack(Dimension::In2D));
  EXPECT_EQ(entitiesOf(reference.block()).at(0)->extendedData(L"NOTES"), notes);
}

TEST_F(WholeExport, ANestedReferenceWithLooksOfItsOwnKeepsThem) {
  const KyDbObjectId inner = drawing.addBlock(L"INNER"), outer = drawing.addBlock(L"OUTER");
  const auto dress = [&](KyDbObjectId id, std::uint16_t color, std::int16_t weight, const KyString& layer) {
    const auto entity = Drawing::write<KyDbEntity>(id);
    (void)entity->setColorIndex(color);
    (void)entity->setLineWeight(weight);
    if (!layer.isEmpty())
      (void)entity->setLayer(addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, layer)->objectId());
  };
  // Color 0 and kByBlock make the line take its looks from the reference around it. The two
  // references differ in everything, 1, 50 and WALL inside against 3, 0 and TOP outside, so a
  // mix-up shows.
  dress(addLine({1, 0, 0}, inner), 0, lineweight::kByBlock, {});
  dress(drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), inner), outer), 1, 50, L"WALL");
  dress(drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), outer)), 3, 0, L"TOP");

  const auto& top = onlyOf<KyDbBlockReference>(comeBack(Dimension::In2D));
  const auto& nested = onlyOf<KyDbBlockReference>(entitiesOf(top.block()));
  EXPECT_EQ(top.layerName(), L"TOP");
  EXPECT_EQ(nested.layerName(), L"WALL");
  EXPECT_EQ(nested.color().colorIndex(), 1);
  EXPECT_GT(nested.lineWeight(), 0);
}

TEST_F(WholeExport, APointOnDefpointsIsALineOfNoLength) {
  const KyDbObjectId defpoints = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Defpoints")->objectId();
  (void)Drawing::write<KyDbEntity>(drawing.add(std::make_unique<KyDbPoint>(KyGePoint3d{2, 3, 0})))->setLayer(defpoints);
  // This point keeps its default layer and accounts for the one shared cell counted at the end;
  // the point on Defpoints must not add a second.
  drawing.add(std::make_unique<KyDbPoint>(KyGePoint3d{4, 5, 0}));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  KyGePoint3d start, end;
  const auto& line = only<MsV7GrElement>(v7::type::kLine);
  ASSERT_TRUE(line.getStartPoint(start) && line.getEndPoint(end));
  const double uors = design->model().getSettings()->getUorPerStorage();
  EXPECT_EQ(start, (KyGePoint3d{2 * uors, 3 * uors, 0}));
  EXPECT_EQ(end, start);
  EXPECT_EQ(elements(v7::type::kSharedCell).size(), 1u);
}

TEST_F(WholeExport, TheViewportOfASheetIsTheViewOfItsFile) {
  KyDbObjectId layout, block;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layout, block, &drawing.database), Status::Ok);
  (void)kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297);
  // The viewport measures 42 by 30 and the paper 420 by 297, so the view read back shows which of
  // the two it was taken from.
  auto sheet = std::make_unique<KyDbViewport>();
  sheet->setWidth(42);
  sheet->setHeight(30);
  drawing.add(std::move(sheet), block);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  Drawing paper;
  ASSERT_EQ(importFile(path(L"out - A3.dgn"), paper), Status::Ok);
  const auto* view = recordOf<KyDbViewportTableRecord>(paper, SymbolTable::Viewport, L"*Active");
  EXPECT_NEAR(view->width(), 42, 1e-3);
  EXPECT_NEAR(view->height(), 30, 1e-3);
}

TEST_F(WholeExport, WithoutASeedTheResolutionIsFittedToTheDrawing) {
  const MsDgnExportOrigin automatic;
  std::vector<std::int32_t> resolutions;
  const KyDbObjectId line = addLine({});
  for (const double length : {100.0, 1000000.0}) {
    (void)Drawing::write<KyDbLine>(line)->setEndPoint({length, length, 0});
    ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, &automatic, &drawing.database, false, nullptr, nullptr,
                                DgnUnitsChoice::Master, {}, nullptr),
              Status::Ok);
    ASSERT_EQ(readDesign(target()), Status::Ok);
    EXPECT_EQ(design->model().getSettings()->getMasterUnitLabel(), L"m");
    resolutions.push_back(design->model().getSettings()->getUorsPerSubUnit());
    Drawing copy;
    ASSERT_EQ(importFile(target(), copy), Status::Ok);
    // The tolerance grows with the drawing, from 0.0001 at a length of 100 to 1 at 1000000, as the
    // resolution becomes coarser.
    EXPECT_NEAR(copy.database.extmax().x - copy.database.extmin().x, length, length * 1e-6);
  }
  // Coordinates in the design are 32-bit integers, so a drawing 10000 times as large has to make
  // do with fewer steps per sub unit.
  EXPECT_GT(resolutions[0], resolutions[1]);
}

TEST_F(WholeExport, TheCallersSeedGivesItsUnitsOrSaysWhyItCannotServe) {
  V7Design(false, {.master = "ft", .sub = "in", .subPerMaster = 12, .uorPerSub = 8000}).save(path(L"feet.dgn"));
  writeFile(L"letter.dgn", std::string(4000, 'x'));
  addLine({1, 1, 0});
  ASSERT_EQ(exportWithSeed(path(L"feet.dgn")), Status::Ok);
  ASSERT_EQ(readDesign(target()), Status::Ok);
  EXPECT_EQ(design->model().getSettings()->getMasterUnitLabel(), L"ft");
  EXPECT_EQ(design->model().getSettings()->getUorsPerSubUnit(), 8000);

  // Both refusals return InvalidInput, so the status alone cannot tell a file that is no design
  // from a drawing the seed cannot take; the last error code is read right after each export for
  // that.
  EXPECT_EQ(exportWithSeed(path(L"letter.dgn")), Status::InvalidInput);
  EXPECT_EQ(static_cast<DgnError>(getLastErrorCode()), DgnError::SeedUnreadable);
  // This line climbs from z 0 to z 1 and is all that has been added since feet.dgn served as a
  // seed, so the refusal that follows is due to the height.
  addLine({1, 1, 1});
  EXPECT_EQ(exportWithSeed(path(L"feet.dgn")), Status::InvalidInput);
  EXPECT_EQ(static_cast<DgnError>(getLastErrorCode()), DgnError::UnsupportedForm);
}

TEST_F(WholeExport, TheTargetKeepsItsPermissionsAndALinkStaysOne) {
  namespace fs = std::filesystem;
  const fs::path real = folder() + "/real.dgn", link = folder() + "/out.dgn";
  writeFile(L"real.dgn", "old");
  // Writing a new file and renaming it over the target would replace the link and give the file
  // default permissions. Access for the owner alone differs from the usual default, so such a loss
  // would show.
  fs::permissions(real, fs::perms::owner_read | fs::perms::owner_write);
  fs::create_symlink(real, link);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  EXPECT_TRUE(fs::is_symlink(link));
  EXPECT_EQ(readDesign(path(L"real.dgn")), Status::Ok);
  EXPECT_EQ(fs::status(real).permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

}  // namespace
