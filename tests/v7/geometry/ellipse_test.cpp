/*
 * Checks circles and ellipses on their way between host entities and V7 ellipse elements, as
 * outlines and as boundaries of fills. An element has a primary and a secondary axis of any
 * relative length, while the host ellipse wants the longer one first, so the tests look at
 * lengths, directions and the degenerate cases. Some cases go through the written words to check
 * what the file itself keeps, others work on an element in memory.
 */
#include "v7/geometry/ellipse.h"

#include <numbers>

#include "platform/host/entities/db_hatch.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/v7_conversion.h"
#include "v7/fills/filled_hatch.h"
#include "v7/fills/hatch_loops.h"

using V7Ellipse = V7Conversion;

TEST_F(V7Ellipse, CirclesAndEllipsesComeBackFromAnyPlane) {
  const KyGeVector3d tilted = KyGeVector3d{1, 2, -3}.normal();
  for (bool is3D : {false, true}) {
    useFile(is3D, {5000, -300, 0});
    for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, tilted}) {
      if (!is3D && normal.z != 1) continue;  // in 2D only what lies flat keeps its form
      const KyGePoint3d center{3, 4, is3D ? 5.0 : 0.0};
      auto circle = imported<KyDbCircle>(*reread(*exported(KyDbCircle(center, normal, 2.5))));
      EXPECT_TRUE(isNear(circle->center(), center, kOneUnit));
      EXPECT_TRUE(isNear(circle->normal(), normal, 1e-6));
      EXPECT_NEAR(circle->radius(), 2.5, kOneUnit);

      // The cross product gives an axis in the plane of the ellipse, as its definition requires.
      // The fixed vector is parallel to none of the normals, so the result has a length to
      // normalise.
      const KyGeVector3d major = normal.crossProduct({0.2, 1, 0.1}).normal() * 8.0;
      auto ellipse = imported<KyDbEllipse>(*reread(*exported(KyDbEllipse(center, normal, major, 0.625))));
      EXPECT_TRUE(isNear(ellipse->center(), center, kOneUnit));
      EXPECT_TRUE(isNear(ellipse->normal(), normal, 1e-6));
      EXPECT_TRUE(isNear(ellipse->majorAxis(), major, kOneUnit));
      EXPECT_NEAR(ellipse->radiusRatio(), 0.625, 1e-6);
    }
  }
}

TEST_F(V7Ellipse, TheLongerAxisLeadsTheHostEllipse) {
  MsV7Ellipse2D ellipse;
  ellipse.setPrimaryAxis(50000);
  ellipse.setSecondaryAxis(80000);
  MsV7Orientation<KyGePoint2d> turned;
  turned.setRotation(std::numbers::pi / 6);
  ellipse.setOrientation(turned);
  auto host = imported<KyDbEllipse>(ellipse);
  // The secondary axis is the longer one and becomes the major axis. It stands at right angles to
  // the rotation of 30 degrees, with length 80; the opposite direction would describe the same
  // ellipse, but this sign is expected. The ratio is 50 / 80.
  EXPECT_TRUE(isNear(host->majorAxis(), {40, -80 * std::sqrt(0.75), 0}, 1e-6));
  EXPECT_NEAR(host->radiusRatio(), 0.625, 1e-9);
  ellipse.computeRange();
  // The reach in x combines both turned axes: the root of 43301² + 40000² is about 58949.
  EXPECT_EQ(ellipse.getRangeHigh().x, std::round(std::hypot(50000 * std::sqrt(0.75), 40000)));
  // A 2D element has no height, so its range extends to the largest 32-bit value in z.
  EXPECT_EQ(ellipse.getRangeHigh().z, 2147483647.0);
}

TEST_F(V7Ellipse, AWholeOneBoundsItsArea) {
  // The pairs cover equal axes and either one as the longer, so a swap of the axes shows up in the
  // extents, though not in the area.
  for (const auto& [primary, secondary] : {std::pair{2.0, 2.0}, {4.0, 1.0}, {1.0, 4.0}}) {
    MsV7Ellipse2D ellipse;
    ellipse.setPrimaryAxis(primary);
    ellipse.setSecondaryAxis(secondary);
    ellipse.setOrigin({10, 20});
    KyDbHatch hatch;
    MsV7HatchLoop loop;
    ASSERT_EQ(ellipse.appendHatchBoundary(loop, hatch), Status::Ok);
    ASSERT_EQ(hatch.appendLoop(hatchloop::kExternal, loop.curves(), loop.edgeTypes()), Status::Ok);
    EXPECT_NEAR(hatchArea(hatch), std::numbers::pi * primary * secondary, 0.1);
    KyDbExtents box;
    ASSERT_EQ(hatch.getGeomExtents(box), Status::Ok);
    EXPECT_TRUE(isNear(box.maxPoint(), {10 + primary, 20 + secondary, 0}, 0.05));

    std::vector<KyGeLineSeg2d> pieces;
    ellipse.appendCurvePieces2d(pieces, {0, 0, 1}, 0);
    ASSERT_EQ(pieces.size(), 6u);
    // The pieces have to close on exactly the same point, not on one computed again with a
    // rounding error.
    EXPECT_TRUE(pieces.back().endPoint().isEqualTo(pieces.front().startPoint()));
  }
}

TEST_F(V7Ellipse, ASingleAxisIsALineAndNoneIsNothing) {
  MsV7Ellipse2D ellipse;
  // A secondary axis of 0.0005 is below what counts as a width, so it gives the same line as 0.
  for (double axis : {0.0, 0.0005}) {
    ellipse.setPrimaryAxis(1000);
    ellipse.setSecondaryAxis(axis);
    const KyDbObjectIdArray ids = importAll(ellipse);
    ASSERT_EQ(ids.length(), 1);
    EXPECT_TRUE(kydbPeek<KyDbLine>(ids[0]));
  }
  ellipse.setPrimaryAxis(0);
  ellipse.setSecondaryAxis(0);
  EXPECT_TRUE(importAll(ellipse).isEmpty());
}

TEST_F(V7Ellipse, FractionsCountOnlyForTheRotationThatTheyWereWrittenFor) {
  MsV7Ellipse2D ellipse;
  MsV7Orientation<KyGePoint2d> turned;
  const double angle = 12.3456789 * std::numbers::pi / 180;
  turned.setRotation(angle);
  ellipse.setOrientation(turned);
  v7words::Words words = writeWords(ellipse);
  // The file counts rotation in 360000ths of a degree. The angle makes 4444444.404 units, so the
  // whole number alone would lose 0.404 of a unit.
  const double unit = std::numbers::pi / 180 / 360000;
  const auto rotation = [&] {
    return static_cast<const MsV7Ellipse2D&>(*elementOf(words)).getOrientation().getRotation();
  };
  // The tolerance is far below one unit, so this passes only if the fraction was written as well.
  EXPECT_NEAR(rotation(), angle, unit / 30000);
  // The low 16 bits of 4444444 are 53532, so adding one does not wrap. The stored fraction no
  // longer belongs to this rotation and must be ignored: exactly 4444445 units are expected.
  words[27] += 1;  // another program turns it by one unit
  EXPECT_NEAR(rotation(), std::round(angle / unit) * unit + unit, unit / 1000);
}

TEST_F(V7Ellipse, IsTheBoundaryOfItsFill) {
  useFile(true);
  std::unique_ptr<MsV7Element> element = exported(KyDbEllipse({1, 2, 3}, {0, 0.6, 0.8}, {4, 0, 0}, 0.5));
  // The cast relies on the 3D file chosen above.
  auto& ellipse = static_cast<MsV7Ellipse3D&>(*element);
  replaceFillsBySolid(ellipse, 200);
  const KyDbObjectIdArray& ids = importAll(*reread(ellipse));
  ASSERT_EQ(ids.length(), 2);
  // The fill has a colour of its own and comes before the outline, which thus lies on top.
  auto hatch = Drawing::read<KyDbHatch>(ids[0]);
  ASSERT_TRUE(hatch);
  KyDbExtents box;
  ASSERT_EQ(hatch->getGeomExtents(box), Status::Ok);
  // The minor axis is (0, 1.6, -1.2), half as long as the major one, which gives the reach in y
  // and z around (1, 2, 3).
  EXPECT_TRUE(isNear(box, {{-3, 0.4, 1.8}, {5, 3.6, 4.2}}, 0.01));
}
