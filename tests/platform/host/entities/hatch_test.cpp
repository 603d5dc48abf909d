#include "platform/host/entities/db_hatch.h"

#include <filesystem>

#include "data/drawing.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/runtime/services.h"
#include "tests/support/hatch_area.h"
#include "tests/support/host_fixture.h"

namespace {

using Hatch = HostFixture;

}  // namespace

TEST_F(Hatch, TakesItsPatternFromTheFileForTheMeasurementOfItsDrawing) {
  std::filesystem::create_directory(folder() + "/support");
  hostServices().setRootFolders(path(L""), path(L""));
  writeFile(L"support/default.pat", "*WALL\n0, 0,0, 0,0.5\n");
  writeFile(L"support/defaultiso.pat", "*WALL\n0, 0,0, 0,12.7\n");
  for (const auto& [measurement, spacing] : {std::pair{0, 0.5}, {1, 12.7}}) {
    Drawing drawing;
    ASSERT_EQ(drawing.database.setMeasurement(static_cast<std::int16_t>(measurement)), Status::Ok);
    const auto hatch = Drawing::write<KyDbHatch>(drawing.add(std::make_unique<KyDbHatch>()));
    ASSERT_EQ(hatch->setPattern(HatchPatternType::PreDefined, L"WALL"), Status::Ok);
    double angle, baseX, baseY, offsetX, offsetY;
    std::vector<double> dashes;
    ASSERT_EQ(hatch->getPatternDefinitionAt(0, angle, baseX, baseY, offsetX, offsetY, dashes), Status::Ok);
    EXPECT_EQ(offsetY, spacing);
  }
}

TEST_F(Hatch, AFilledOneIsStretchedAPatternIsNot) {
  KyGeMatrix3d stretched = KyGeMatrix3d::rotation(0.6, KyGeVector3d::kUnitZ);
  stretched(0, 0) *= 2.0;
  stretched(0, 1) *= 2.0;
  const std::vector<KyGePoint2d> square{{1, 1}, {5, 1}, {5, 5}, {1, 5}};
  for (const std::vector<double>& bulges : {std::vector<double>{}, {0, 1, 0, -0.4}}) {
    KyDbHatch hatch;
    ASSERT_EQ(hatch.appendLoop(hatchloop::kExternal, square, bulges), Status::Ok);
    ASSERT_EQ(hatch.appendLoop(hatchloop::kOutermost, {{2, 2}, {3, 2}}, {1, 1}), Status::Ok);  // a round hole
    ASSERT_EQ(hatch.setPattern(HatchPatternType::UserDefined, L"USER"), Status::Ok);
    EXPECT_EQ(hatch.transformBy(stretched), Status::CannotTransform);
    ASSERT_EQ(hatch.setPattern(HatchPatternType::PreDefined, L"SOLID"), Status::Ok);
    const double area = hatchArea(hatch);
    ASSERT_EQ(hatch.transformBy(stretched), Status::Ok);
    EXPECT_NEAR(hatchArea(hatch), 2.0 * area, 0.005 * area);
  }
}

TEST_F(Hatch, FollowsAnOutlineSeenFromBothSides) {
  Drawing drawing;
  auto gate = std::make_unique<KyDbPolyline>();  // with a round top, and a round notch at its foot
  for (const auto& [x, y, bulge] : {std::tuple{2, 0, 0.0}, {2, 3, 1.0}, {0, 3, 0.0}, {0, 0, -0.5}})
    (void)gate->addVertexAt(gate->numVerts(), {1.0 * x, 1.0 * y}, bulge);
  (void)gate->setClosed(true);
  KyDbObjectIdArray outline;
  outline.append(drawing.add(std::move(gate)));
  std::vector<double> areas;
  for (const double side : {1.0, -1.0}) {
    KyDbHatch hatch;
    hatch.setNormal({0, 0, side});
    ASSERT_EQ(hatch.appendLoop(hatchloop::kExternal, outline), Status::Ok);
    areas.push_back(hatchArea(hatch));
  }
  EXPECT_GT(areas[0], 6.5);  // a rectangle of 6, and more above it than is missing below
  EXPECT_NEAR(areas[0], areas[1], 0.02);
}
