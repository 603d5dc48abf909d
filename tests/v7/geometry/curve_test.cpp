/*
 * Checks curve elements, which carry two points at either end that shape the curve without lying
 * on the part that is drawn. The helper builds raw words from a line string, and the tests turn
 * them into elements and look at the imported spline, the start point and the hatch boundary.
 * Import and boundary have to agree on when a curve is too short to exist.
 */
#include "v7/geometry/curve.h"

#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_spline.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "v7/fills/hatch_loops.h"

using V7Curve = V7Conversion;

namespace {

// A curve element through points on a parabola.
v7words::Words curve(int count, bool is3D) {
  std::vector<KyGePoint3d> points;
  // In drawing units the points lie on y = x * x / 10. At least one point is passed on even for a
  // count of 0; the count word set below then says that there is none.
  for (int i = 0; i < std::max(count, 1); ++i) points.push_back({1000.0 * i, 100.0 * i * i, 0});
  v7words::Words words = v7words::lineString({}, points, is3D);
  // The type sits in the high byte of the first word; the low byte is kept. Word 18 holds the
  // number of points.
  words[0] = static_cast<std::uint16_t>((words[0] & 0xFF) | 11 << 8);
  words[18] = static_cast<std::uint16_t>(count);
  return words;
}

}  // namespace

TEST_F(V7Curve, BecomesASplineBetweenItsInnerPoints) {
  for (bool is3D : {false, true}) {
    useFile(is3D);
    std::unique_ptr<MsV7Element> element = elementOf(curve(8, is3D));
    auto spline = imported<KyDbSpline>(*element);
    EXPECT_EQ(spline->fitPoints().size(), 32u);
    KyGePoint3d point;
    ASSERT_EQ(spline->getStartPoint(point), Status::Ok);
    // Of the points 0 to 7 the curve runs from point 2 to point 5: (2, 0.4) to (5, 2.5).
    EXPECT_TRUE(isNear(point, {2, 0.4, 0}));
    ASSERT_EQ(spline->getEndPoint(point), Status::Ok);
    EXPECT_TRUE(isNear(point, {5, 2.5, 0}));
    for (const KyGePoint3d& fit : spline->fitPoints()) EXPECT_NEAR(fit.y, fit.x * fit.x / 10, 0.02);

    KyDbHatch hatch;
    MsV7HatchLoop loop;
    ASSERT_EQ(static_cast<const MsV7GrElement&>(*element).appendHatchBoundary(loop, hatch), Status::Ok);
    ASSERT_FALSE(loop.isEmpty());
    EXPECT_NEAR(loop.curves()[loop.curves().length() - 1]->endPoint().x, 5000, 1e-9);  // no conversion runs
  }
}

TEST_F(V7Curve, WithTooFewPointsItIsNothing) {
  // Five points leave start and end on the same point, number 2, so there is no segment yet.
  for (int count : {0, 2, 3, 5}) {
    for (bool is3D : {false, true}) {
      useFile(is3D);
      std::unique_ptr<MsV7Element> element = elementOf(curve(count, is3D));
      EXPECT_TRUE(importAll(*element).isEmpty()) << count;
      const auto& graphic = static_cast<const MsV7GrElement&>(*element);
      KyGePoint3d point;
      // The start is the third point, so it can be read from three points on, even though nothing
      // is drawn.
      EXPECT_EQ(graphic.getStartPoint(point), count >= 3);
      KyDbHatch hatch;
      MsV7HatchLoop loop;
      // A curve that is too short is no error: the call succeeds and leaves the loop empty.
      EXPECT_EQ(graphic.appendHatchBoundary(loop, hatch), Status::Ok);
      EXPECT_TRUE(loop.isEmpty());
    }
  }
}
