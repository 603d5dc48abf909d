/*
 * Checks elliptical arcs as words of an element, as imported entities, as ranges and as edges of
 * hatches. Each test sets the two axes, the start angle and the sweep through shape(), and adds an
 * orientation or an origin where the plane matters. Angles are radians, a negative sweep runs
 * clockwise, and 1000 units of the file make one metre of the drawing.
 */
#include "v7/geometry/arc.h"

#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "v7/fills/hatch_loops.h"

using V7Arc = V7Conversion;

namespace {

template <class Point>
void shape(MsV7Arc<Point>& arc, double primary, double secondary, double start, double sweep) {
  arc.setPrimaryAxis(primary);
  arc.setSecondaryAxis(secondary);
  arc.setStartAngle(start);
  arc.setSweepAngle(sweep);
}

}  // namespace

TEST_F(V7Arc, WordsKeepAnglesBeyondTheirUnitUntilAnotherProgramTurnsThem) {
  // The format counts angles in 360000ths of a degree. The start is 3644444.444 of them, so whole
  // units alone would lose 0.444; the tolerance of a 30000th of a unit shows that the rest is kept
  // as well.
  const double unit = kPi / 180 / 360000, start = 10.123456789 * kPi / 180;
  MsV7Arc2D flat;
  shape(flat, 1000, 500, start, -start);
  v7words::Words words = writeWords(flat);
  EXPECT_EQ(words[20] & 0x8000, 0x8000);  // the sign of the sweep
  const std::unique_ptr<MsV7Element> same = elementOf(words);
  EXPECT_NEAR(static_cast<const MsV7Arc2D&>(*same).getStartAngle(), start, unit / 30000);
  EXPECT_NEAR(static_cast<const MsV7Arc2D&>(*same).getSweepAngle(), -start, unit / 30000);
  EXPECT_EQ(static_cast<const MsV7Arc2D&>(*same).getPrimaryAxis(), 1000);
  // Adds three units to the stored start angle, as a program would that knows whole units only.
  // The rest kept for the old angle no longer applies, and exactly 3644447 units must come back.
  words[19] += 3;
  const std::unique_ptr<MsV7Element> turned = elementOf(words);
  EXPECT_NEAR(static_cast<const MsV7Arc2D&>(*turned).getStartAngle(), (std::round(start / unit) + 3) * unit,
              unit / 1000);
}

TEST_F(V7Arc, ClockwiseArcsOfFlatFilesKeepTheirDirection) {
  MsV7Arc2D arc;
  shape(arc, 1000, 1000, 0.0, -kPi / 2);
  auto polyline = imported<KyDbPolyline>(*reread(arc));
  ASSERT_EQ(polyline->numVerts(), 2);
  KyGePoint3d start, end;
  EXPECT_EQ(polyline->getPointAt(0, start), Status::Ok);
  EXPECT_EQ(polyline->getPointAt(1, end), Status::Ok);
  EXPECT_TRUE(isNear(start, {1, 0, 0}));
  EXPECT_TRUE(isNear(end, {0, -1, 0}));
  double bulge;
  EXPECT_EQ(polyline->getBulgeAt(0, bulge), Status::Ok);
  // A bulge is the tangent of a quarter of the sweep, here -90 / 4 degrees, or about -0.414.
  EXPECT_NEAR(bulge, std::tan(-kPi / 8), 1e-9);
}

TEST_F(V7Arc, SmallAndFullArcs) {
  struct Case {
    double primary, secondary, sweep;
    const KyRxClass* becomes;
  };
  const Case cases[] = {
      {5e-8, 5e-8, 1, nullptr},
      {5e-8, 1000, 1, KyDbLine::desc()},  // seen from its edge
      {1000, 5e-4, 1, KyDbLine::desc()},
      {1e-5, 1e-5, 1, KyDbPoint::desc()},
      {1000, 1000, -2 * kPi, KyDbArc::desc()},
      {1000, 2000, 2 * kPi, KyDbEllipse::desc()},
  };
  for (const Case& c : cases) {
    MsV7Arc2D arc;
    shape(arc, c.primary, c.secondary, 0.3, c.sweep);
    const KyDbObjectIdArray& ids = importAll(arc);
    ASSERT_EQ(ids.length(), c.becomes ? 1 : 0);
    if (!c.becomes) continue;
    auto entity = Drawing::read<KyDbEntity>(ids[0]);
    EXPECT_EQ(entity->isA(), c.becomes);
    const KyDbCurve* curve = KyDbCurve::cast(entity.get());
    // Only the lines are open curves: a point is no curve, so its cast gives null, and the arc and
    // the ellipse make full turns.
    EXPECT_EQ(curve && !curve->isClosed(), c.becomes == KyDbLine::desc());
  }
  // The smallest sweep that the format can tell, on a circle large enough to show it.
  MsV7Arc2D flat;
  // The radius is 1e6 m and the sweep about 4.8e-8, so the arc is nearly 5 cm long and must not be
  // taken for a full turn.
  shape(flat, 1e9, 1e9, 0.0, kPi / 180 / 360000);
  auto arc = imported<KyDbArc>(flat);
  EXPECT_FALSE(arc->isClosed());
}

TEST_F(V7Arc, RangeReachesWhatTheSweepReaches) {
  MsV7Arc2D arc;
  shape(arc, 1000, 500, kPi / 4, -kPi / 2);  // passes the end of its primary axis
  MsV7Orientation<KyGePoint2d> upright;
  upright.setRotation(kPi / 2);
  arc.setOrientation(upright);
  arc.computeRange();
  // The sweep runs from 45 to -45 degrees, and the orientation turns the primary axis onto y. The
  // highest y is therefore the end of that axis at 1000, not one of the arc's own ends, which lie
  // at y = 707 and x = -354 and 354.
  EXPECT_EQ(arc.getRangeHigh().y, 1000);
  EXPECT_EQ(arc.getRangeLow().y, std::round(1000 * std::sqrt(0.5)));
  EXPECT_EQ(arc.getRangeHigh().x, std::round(500 * std::sqrt(0.5)));
}

TEST_F(V7Arc, TellsWhichPointsLieOnIt) {
  for (auto [primary, secondary] : {std::pair{1000.0, 400.0}, std::pair{400.0, 1000.0}}) {
    MsV7Arc3D arc;
    // Covers the angles from 1.0 down to -1.0, so 1.2 and -1.1 below fall just outside its two
    // ends.
    shape(arc, primary, secondary, 1.0, -2.0);
    arc.setOrigin({10, 20, 30});
    MsV7Orientation<KyGePoint3d> tilted;
    tilted.setAxes({0, 0.6, 0.8}, {1, 0, 0});
    arc.setOrientation(tilted);
    for (double angle : {1.0, 0.0, -0.9}) EXPECT_TRUE(arc.isPointOnArc(arc.pointAtAngle(angle)));
    for (double angle : {1.2, 3.0, -1.1}) EXPECT_FALSE(arc.isPointOnArc(arc.pointAtAngle(angle)));
    EXPECT_FALSE(arc.isPointOnArc(arc.getOrigin()));
  }
}

// The edge in a hatch runs along the same points as the element.
TEST_F(V7Arc, BecomesAnEdgeOfAHatchInItsPlane) {
  useFile(true);
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0.6, 0, 0.8}}) {
    for (double side : {1.0, -1.0}) {  // the element can face away from the hatch
      for (double secondary : {1000.0, 400.0, 2500.0}) {
        for (double sweep : {2.0, -2.0, 6.0}) {
          MsV7Arc3D arc;
          shape(arc, 1000, secondary, 0.4, sweep);
          MsV7Orientation<KyGePoint3d> plane;
          plane.setAxes(normal.perpendicularVector().rotateBy(0.3, normal), normal * side);
          arc.setOrientation(plane);
          arc.setOrigin({1000, 2000, 3000});
          KyDbHatch hatch;
          ASSERT_EQ(hatch.setNormal(normal), Status::Ok);
          MsV7HatchLoop loop;
          ASSERT_EQ(arc.appendHatchBoundary(loop, hatch), Status::Ok);
          ASSERT_EQ(loop.curves().length(), 1);
          std::vector<KyGePoint2d> samples;
          // Takes the start, middle and end of the edge, so for a sweep of 2 the angles 0.4, 1.4
          // and 2.4. The test gives the hatch only a normal; its elevation, needed to get back
          // into space, comes from appendHatchBoundary.
          loop.curves()[0]->getSamplePoints(3, samples);
          const KyGeMatrix3d toWorld = KyGeMatrix3d::planeToWorld(normal);
          for (int i = 0; i < 3; ++i) {
            const KyGePoint2d& sample = samples[static_cast<std::size_t>(i)];
            const KyGePoint3d expected = arc.pointAtAngle(0.4 + sweep * i / 2);
            EXPECT_TRUE(
                isNear(KyGePoint3d{sample.x, sample.y, hatch.elevation()}.transformBy(toWorld), expected, 1e-6));
          }
        }
      }
    }
  }
}

TEST_F(V7Arc, RangeInSpaceHoldsTheWidthAndHasAHeight) {
  MsV7Arc3D arc;
  shape(arc, 5000, 5000, 0, kPi);
  MsV7Orientation<KyGePoint3d> flat;
  flat.setAxes({1, 0, 0}, {0, 0, 1});
  arc.setOrientation(flat);
  arc.setStartWidth(1000);
  arc.setEndWidth(2000);
  arc.computeRange();
  // Half of the greater width, 1000, is added on each side of the half circle: 5000 becomes 6000,
  // and the lowest y goes from 0 to -1000. A flat arc still gets a height of one unit.
  EXPECT_TRUE(isNear(arc.getRangeLow(), {-6000, -1000, 0}, 1e-6));
  EXPECT_TRUE(isNear(arc.getRangeHigh(), {6000, 6000, 1}, 1e-6));
}
