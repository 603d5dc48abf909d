// What holds for every curve, whatever its class, and the rules that single classes have.
#include <gtest/gtest.h>

#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/geometry/ge.h"

namespace {

using Curve = std::unique_ptr<KyDbCurve>;

// A curve without points leaves the list empty, which the spline test relies on.
std::vector<KyGePoint3d> strokes(const KyDbCurve& curve) {
  std::vector<KyGePoint3d> points;
  curve.strokePoints(points);
  return points;
}

// This helper returns a value, and the ASSERT macros need a void function, so a failure is
// recorded and the point is returned as it is.
KyGePoint3d startOf(const KyDbCurve& curve) {
  KyGePoint3d point;
  EXPECT_EQ(curve.getStartPoint(point), Status::Ok);
  return point;
}

KyGePoint3d endOf(const KyDbCurve& curve) {
  KyGePoint3d point;
  EXPECT_EQ(curve.getEndPoint(point), Status::Ok);
  return point;
}

// Makes 30 curves: one line, eight planar ones for each of three normals, and five in space. Names
// repeat across normals and between open and closed, so a name in a failure message stands for
// several curves. Adding a curve here puts it through each test that walks the list.
std::vector<std::pair<const char*, Curve>> allCurves() {
  std::vector<std::pair<const char*, Curve>> curves;
  auto add = [&](const char* name, Curve curve) { curves.emplace_back(name, std::move(curve)); };
  add("line", std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 3}, KyGePoint3d{4, -1, 5}));
  const KyGeVector3d tilted{1, 2, 3};
  // The third normal is neither of unit length nor along an axis. The second one points down,
  // which reverses the sense of turning as seen from above.
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, tilted}) {
    add("circle", std::make_unique<KyDbCircle>(KyGePoint3d{1, 2, 3}, normal, 2.5));
    // The end angle is smaller than the start, so the arc runs through angle zero and sweeps 1 - 5
    // + 2 pi, about 2.28.
    add("arc", std::make_unique<KyDbArc>(KyGePoint3d{1, 2, 3}, normal, 2.5, 5.0, 1.0));
    add("ellipse",
        std::make_unique<KyDbEllipse>(KyGePoint3d{1, 2, 3}, normal, normal.perpendicularVector() * 4.0, 0.3, 0.7, 4.0));
    add("full ellipse",
        std::make_unique<KyDbEllipse>(KyGePoint3d{1, 2, 3}, normal, normal.perpendicularVector() * 4.0, 0.3));
    for (bool isClosed : {false, true}) {
      auto polyline = std::make_unique<KyDbPolyline>(4);
      polyline->setNormal(normal);
      polyline->setElevation(1.5);
      // A bulge is the tangent of a quarter of the arc's angle. Zero is straight, 0.6 turns about
      // 124 degrees, and -2 turns about 254 degrees the other way, which is more than a half
      // circle. The last one belongs to the segment that closes the polyline and matters just when
      // it is closed.
      const double bulges[] = {0.0, 0.6, -2.0, 0.3};
      const KyGePoint2d points[] = {{0, 0}, {3, 0}, {3, 2}, {1, 4}};
      auto vertexPolyline = std::make_unique<KyDb2dPolyline>();
      vertexPolyline->setNormal(normal);
      vertexPolyline->setElevation(1.5);
      for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(polyline->addVertexAt(i, points[i], bulges[i], i * 0.1, 0.2), Status::Ok);
        // Both kinds of polyline get the same points, bulges and widths, so they describe the same
        // shape. The height comes from the elevation of the polyline, not from the vertex.
        auto vertex = std::make_unique<KyDb2dVertex>(KyGePoint3d{points[i].x, points[i].y, 0}, bulges[i], i * 0.1, 0.2);
        EXPECT_EQ(vertexPolyline->appendVertex(vertex), Status::Ok);
      }
      polyline->setClosed(isClosed);
      vertexPolyline->setClosed(isClosed);
      add("polyline", std::move(polyline));
      add("2D polyline", std::move(vertexPolyline));
    }
  }
  const std::vector<KyGePoint3d> points{{0, 0, 0}, {1, 3, 1}, {4, 3, -1}, {5, 0, 2}, {8, -2, 0}};
  add("3D polyline", std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, false));
  add("closed 3D polyline", std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, true));
  add("fitted spline", std::make_unique<KyDbSpline>(points));
  // Five points of degree 3 need 5 + 3 + 1 = 9 knots. The inner knot at 2 splits the range 0 to 5
  // unevenly, and the weights make the curve rational.
  add("spline",
      std::make_unique<KyDbSpline>(3, true, false, false, points, std::vector<double>{0, 0, 0, 0, 2, 5, 5, 5, 5},
                                   std::vector<double>{1, 2, 1, 0.5, 1}));
  // Degree 1 runs straight from point to point, with corners at the parameters 1, 2 and 3.
  add("straight spline",
      std::make_unique<KyDbSpline>(1, false, false, false, points, std::vector<double>{0, 0, 1, 2, 3, 4, 4}));
  return curves;
}

// The plane passes through (1,0,2) and not the origin, so mirroring moves the curves as well as
// turning them over.
KyGeMatrix3d mirror(const KyGeVector3d& normal) { return KyGeMatrix3d::mirroring(KyGePlane({1, 0, 2}, normal)); }

// All of these scale evenly in each direction, so circles stay circles and each class can take
// them. Uneven scales, which an arc refuses, don't belong in this list.
const std::vector<KyGeMatrix3d>& moves() {
  static const std::vector<KyGeMatrix3d> all{
      KyGeMatrix3d::translation({100, -50, 7}),
      KyGeMatrix3d::rotation(0.8, {0, 0, 1}, {3, 3, 3}),
      KyGeMatrix3d::rotation(2.1, {1, -1, 0.5}),
      mirror({1, 0, 0}),
      mirror({0, 0, 1}),
      mirror({1, 2, -1}),
      KyGeMatrix3d::scaling(-2.0, {1, 1, 1}),
      mirror({0, 1, 0}) * KyGeMatrix3d::scaling(1000.0) * KyGeMatrix3d::rotation(-1.0, {0, 1, 1})};
  return all;
}

}  // namespace

TEST(Curves, MoveWithTheirPointsAndBack) {
  for (const auto& [name, curve] : allCurves())
    for (std::size_t i = 0; i < moves().size(); ++i) {
      SCOPED_TRACE(testing::Message() << name << ", move " << i);
      const KyGeMatrix3d& matrix = moves()[i];
      // The move works on a copy, because the untouched curve is needed for comparison.
      std::unique_ptr<KyDbObject> copy = curve->copy();
      auto& moved = static_cast<KyDbCurve&>(*copy);
      ASSERT_EQ(moved.transformBy(matrix), Status::Ok);
      // Points on the original must land on the moved curve. Just the status is checked, since the
      // parameter itself may change, as it does for a circle.
      for (KyGePoint3d point : strokes(*curve)) {
        double parameter = 0.0;
        EXPECT_EQ(moved.getParamAtPoint(point.transformBy(matrix), parameter), Status::Ok);
      }
      if (!KyDbCircle::cast(curve.get())) {  // a circle begins on the x axis of its new plane
        // The allowed error grows with the matrix: for the one that scales by 1000 it is 1e-6.
        EXPECT_LE(startOf(moved).distanceTo(startOf(*curve).transformBy(matrix)), 1e-9 * matrix.scale());
        EXPECT_LE(endOf(moved).distanceTo(endOf(*curve).transformBy(matrix)), 1e-9 * matrix.scale());
      }
      ASSERT_EQ(moved.transformBy(matrix.inverse()), Status::Ok);
      // After the way back the strokes must match in number and one by one, so a move may not
      // change how finely a curve is divided.
      const std::vector<KyGePoint3d> before = strokes(*curve), after = strokes(moved);
      ASSERT_EQ(before.size(), after.size());
      for (std::size_t at = 0; at < before.size(); ++at) EXPECT_LE(before[at].distanceTo(after[at]), 1e-9);
    }
}

TEST(Curves, ExtentsTouchTheCurveOnAllSides) {
  for (const auto& [name, curve] : allCurves()) {
    SCOPED_TRACE(name);
    double start = 0.0, end = 0.0;
    ASSERT_EQ(curve->startParam(start), Status::Ok);
    ASSERT_EQ(curve->endParam(end), Status::Ok);
    KyDbExtents sampled, extents;
    // The samples include both ends. With 4200 steps the straight spline's range of 0 to 4 has
    // 1050 steps to the unit, so its corners are hit exactly and not cut off.
    for (int i = 0; i <= 4200; ++i) {
      KyGePoint3d point;
      ASSERT_EQ(curve->getPointAtParam(start + (end - start) * i / 4200, point), Status::Ok);
      sampled.addPoint(point);
    }
    ASSERT_EQ(curve->getGeomExtents(extents), Status::Ok);
    for (double KyGePoint3d::*axis : {&KyGePoint3d::x, &KyGePoint3d::y, &KyGePoint3d::z}) {
      // Sampled points lie on the curve, so their box can fall slightly short of the true one but
      // not exceed it. The loose bound allows for that shortfall.
      EXPECT_NEAR(extents.minPoint().*axis, sampled.minPoint().*axis, 1e-5);
      EXPECT_NEAR(extents.maxPoint().*axis, sampled.maxPoint().*axis, 1e-5);
      // In the other direction the bound is tight, because extents that leave out a point of the
      // curve are wrong and not merely imprecise.
      EXPECT_LE(extents.minPoint().*axis, sampled.minPoint().*axis + 1e-12);
      EXPECT_GE(extents.maxPoint().*axis, sampled.maxPoint().*axis - 1e-12);
    }
  }
}

TEST(Curves, LengthsLeadBackToTheirParameters) {
  for (const auto& [name, curve] : allCurves()) {
    SCOPED_TRACE(name);
    double start = 0.0, end = 0.0, length = 0.0, measured = 0.0;
    ASSERT_EQ(curve->startParam(start), Status::Ok);
    ASSERT_EQ(curve->endParam(end), Status::Ok);
    ASSERT_EQ(curve->distanceAtParam(end, length), Status::Ok);
    KyGePoint3d before = startOf(*curve), point;
    for (int i = 1; i <= 4200; ++i) {
      ASSERT_EQ(curve->getPointAtParam(start + (end - start) * i / 4200, point), Status::Ok);
      // The exchange hands over the previous point and stores the new one in the same step, so
      // each chord is added once.
      measured += point.distanceTo(std::exchange(before, point));
    }
    // Chords are a little shorter than the arcs they span, hence a tolerance relative to the
    // length.
    EXPECT_NEAR(length, measured, 1e-5 * length);
    for (double part : {0.0, 0.1, 0.5, 0.77, 1.0}) {
      double distance = 0.0, parameter = 0.0;
      ASSERT_EQ(curve->distanceAtParam(start + (end - start) * part, distance), Status::Ok);
      ASSERT_EQ(curve->paramAtDistance(distance, parameter), Status::Ok);
      // Going from parameter to distance and back must give the same parameter, at both ends as
      // well as in between.
      EXPECT_NEAR(parameter, start + (end - start) * part, 1e-8);
    }
    double parameter = 0.0;
    // A distance past the end is refused for closed curves too. It doesn't wrap around to the
    // start.
    EXPECT_NE(curve->paramAtDistance(length * 1.01, parameter), Status::Ok);
    EXPECT_EQ(curve->getParamAtPoint({50, 50, 50}, parameter), Status::PointNotOnCurve);
  }
}

TEST(Arc, EqualAnglesAreAFullTurnAndOthersStayAsGiven) {
  // Angles that differ by less than about 1e-7, or by whole turns, count as equal and give a full
  // turn: 0.9e-7 is widened to 2 pi, while 1.001e-7 stays a tiny arc. Ends more than a turn away
  // are brought back, so 0 to 3 pi ends at pi. From 5 to 1 the end stays below the start.
  struct Case {
    double start, end, keptEnd;
  } cases[] = {{1.0, 1.0, 1.0 + 2 * kPi},
               {1.0, 1.0 + 2 * kPi, 1.0 + 2 * kPi},
               {1.0, 1.0 - 2 * kPi, 1.0 + 2 * kPi},
               {1.0, 1.0 + 0.9e-7, 1.0 + 2 * kPi},
               {1.0, 1.0 + 1.001e-7, 1.0 + 1.001e-7},
               {5.0, 1.0, 1.0},
               {0.0, 4 * kPi, 2 * kPi},
               {0.0, 3 * kPi, kPi}};
  for (const Case& test : cases) {
    const KyDbArc arc({}, {0, 0, 1}, 1.0, test.start, test.end);
    // The start must come back bit for bit, while the end may carry the rounding of a subtracted
    // turn.
    EXPECT_EQ(arc.startAngle(), test.start);
    EXPECT_NEAR(arc.endAngle(), test.keptEnd, 1e-14) << test.start << " to " << test.end;
    // Ellipses follow the same rule for their angles.
    const KyDbEllipse ellipse({}, {0, 0, 1}, {1, 0, 0}, 0.5, test.start, test.end);
    EXPECT_NEAR(ellipse.endAngle(), test.keptEnd, 1e-14);
  }
  EXPECT_TRUE(KyDbArc({}, {0, 0, 1}, 1.0, 2.0, 2.0).isClosed());
  EXPECT_FALSE(KyDbArc({}, {0, 0, 1}, 1.0, 2.0, 1.0).isClosed());
}

TEST(Arc, MirroringTurnsTheNormalOver) {
  // The arc runs from (3,0) to (2,1). Mirrored at the plane x = 0 it runs from (-3,0) to (-2,1),
  // which is clockwise seen from above. Arcs run counterclockwise about their normal, so the
  // normal turns down and the start stays the start.
  KyDbArc arc({2, 0, 0}, {0, 0, 1}, 1.0, 0.0, kPi / 2);
  ASSERT_EQ(arc.transformBy(KyGeMatrix3d::mirroring(KyGePlane({}, {1, 0, 0}))), Status::Ok);
  EXPECT_TRUE(arc.normal().isEqualTo({0, 0, -1}));
  EXPECT_LE(startOf(arc).distanceTo({-3, 0, 0}), 1e-12);
  EXPECT_LE(endOf(arc).distanceTo({-2, 1, 0}), 1e-12);
  KyGeMatrix3d uneven;
  KyGeScale3d{2, 1, 1}.getMatrix(uneven);
  EXPECT_EQ(arc.transformBy(uneven), Status::CannotTransform);
  // The refused transform must leave the arc as it was.
  EXPECT_EQ(arc.radius(), 1.0);
}

TEST(Ellipse, AnglesArePolarAndParametersParametric) {
  const KyDbEllipse ellipse({1, 1, 0}, {0, 0, 1}, {0, 4, 0}, 0.5, kPi / 4, kPi);
  const KyGeVector3d toStart = startOf(ellipse) - KyGePoint3d{1, 1, 0};
  // The start angle is measured at the centre from the major axis, as the real direction to the
  // point.
  EXPECT_NEAR(KyGeVector3d(0, 4, 0).angleTo(toStart, {0, 0, 1}), kPi / 4, 1e-14);
  double parameter = 0.0;
  ASSERT_EQ(ellipse.getParamAtPoint(startOf(ellipse), parameter), Status::Ok);
  // The parameter differs from the angle because the minor axis is half as long: tan(t) = tan(45
  // degrees) / 0.5 = 2. At 180 degrees both agree, and the end lies opposite the major axis at
  // (1,-3).
  EXPECT_NEAR(parameter, std::atan(2.0), 1e-14);
  EXPECT_LE(endOf(ellipse).distanceTo({1, -3, 0}), 1e-14);
  EXPECT_TRUE(ellipse.minorAxis().isEqualTo({-2, 0, 0}));

  KyDbEllipse unchanged({1, 1, 0}, {0, 0, 1}, {0, 4, 0}, 0.5);
  // A ratio below 1e-6, a ratio above 1 and a major axis of zero length are all refused, and the
  // ellipse keeps its former ratio of 0.5.
  EXPECT_EQ(unchanged.set({}, {0, 0, 1}, {1, 0, 0}, 0.9e-6), Status::InvalidInput);
  EXPECT_EQ(unchanged.set({}, {0, 0, 1}, {1, 0, 0}, 1.1), Status::InvalidInput);
  EXPECT_EQ(unchanged.set({}, {0, 0, 1}, {0, 0, 0}, 0.5), Status::InvalidInput);
  EXPECT_EQ(unchanged.radiusRatio(), 0.5);
}

TEST(Entity, NormalsOfAnyLengthBecomeUnitVectors) {
  KyDbCircle circle;
  ASSERT_EQ(circle.setNormal({0, 0, 2147483647.0}), Status::Ok);
  EXPECT_EQ(circle.normal().z, 1.0);
  // Even a vector this short has a direction and must not be taken for zero.
  ASSERT_EQ(circle.setNormal({0, 3e-9, 0}), Status::Ok);
  EXPECT_EQ(circle.normal().y, 1.0);
  // A zero vector has no direction. It is accepted and becomes the Z axis instead of being
  // reported as an error.
  ASSERT_EQ(circle.setNormal({0, 0, 0}), Status::Ok);
  EXPECT_EQ(circle.normal().z, 1.0);
}

TEST(Entity, LinesStaySmall) {
  // At 200 bytes a million lines take about 200 MB. The size counts the object itself and not what
  // it may hold on the heap.
  EXPECT_LE(sizeof(KyDbLine), 200u);  // a million of them stand in one drawing
}

TEST(Spline, KeepsWhatItWasGivenAndRunsAnyway) {
  const std::vector<KyGePoint3d> ring{{0, 0, 0}, {4, 0, 0}, {6, 3, 0}, {4, 6, 0}, {0, 6, 0}, {-2, 3, 0}};
  // Twelve knots are given where six points of degree 3 would call for 6 + 3 + 1 = 10. The spline
  // must hand them back unchanged and still run as a closed curve.
  const std::vector<double> knots{0, 0, 0, 0, .2, .4, .6, .8, 1, 1, 1, 1};
  const KyDbSpline spline(3, false, true, true, ring, knots);
  int degree = 0;
  // The flags start with the opposite of what is expected, so a call that leaves them alone fails
  // the test.
  bool isRational = true, isClosed = false, isPeriodic = false;
  std::vector<KyGePoint3d> points;
  std::vector<double> givenKnots, weights;
  double pointTolerance = 0.0, knotTolerance = 0.0;
  ASSERT_EQ(spline.getNurbsData(degree, isRational, isClosed, isPeriodic, points, givenKnots, weights, pointTolerance,
                                knotTolerance),
            Status::Ok);
  EXPECT_EQ(givenKnots, knots);
  EXPECT_TRUE(isClosed && isPeriodic && !isRational);
  EXPECT_LE(startOf(spline).distanceTo(endOf(spline)), 1e-12);

  KyDbExtents extents;
  EXPECT_EQ(KyDbSpline(3, false, false, false, {}, {}).getGeomExtents(extents), Status::NoExtents);
  // One point with two knots is far too little for degree 3, yet the point still has extents. A
  // spline without points has none, and gives no strokes either.
  EXPECT_EQ(KyDbSpline(3, false, false, false, {{1, 2, 3}}, {0, 1}).getGeomExtents(extents), Status::Ok);
  EXPECT_EQ(strokes(KyDbSpline(std::vector<KyGePoint3d>{})).size(), 0u);
}

TEST(UnboundedLine, HasADirectionButNoExtents) {
  KyDbRay ray;
  ASSERT_EQ(ray.setBasePoint({1, 1, 1}), Status::Ok);
  ASSERT_EQ(ray.setUnitDir({0, 5, 0}), Status::Ok);
  // A zero direction is refused, and the one set before stays in place with its length brought to
  // 1.
  EXPECT_EQ(ray.setUnitDir({0, 0, 0}), Status::InvalidInput);
  EXPECT_EQ(ray.unitDir().y, 1.0);
  KyDbExtents extents;
  EXPECT_EQ(ray.getGeomExtents(extents), Status::NoExtents);
  double parameter = 0.0;
  EXPECT_EQ(ray.getParamAtPoint({1, 4, 1}, parameter), Status::Ok);
  // The direction has unit length, so the parameter is the distance from the base point: 4 - 1 =
  // 3. A point behind the base point is not on the ray.
  EXPECT_EQ(parameter, 3.0);
  EXPECT_EQ(ray.getParamAtPoint({1, -4, 1}, parameter), Status::PointNotOnCurve);
}

TEST(Planarity, FollowsFromThePoints) {
  // The third case lies a million units from the origin on a slanted plane, where rounding is
  // largest and must not make it seem uneven. Points on one line, or all in one place, count as
  // linear.
  struct Case {
    std::vector<KyGePoint3d> points;
    Planarity kind;
  } cases[] = {{{{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 5, 1}}, Planarity::Planar},
               {{{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 5, 2}}, Planarity::NonPlanar},
               {{{1e6, 1e6, 0}, {1e6 + 1, 1e6, 1}, {1e6, 1e6 + 1, 1}, {1e6 + 1, 1e6 + 1, 2}}, Planarity::Planar},
               {{{0, 0, 0}, {1, 1, 1}, {3, 3, 3}, {2, 2, 2}}, Planarity::Linear},
               {{{0, 0, 0}, {0, 0, 0}}, Planarity::Linear}};
  for (const Case& test : cases) {
    const KyDb3dPolyline polyline(Polyline3dType::Simple, test.points, false);
    KyGePlane plane;
    Planarity kind{};
    ASSERT_EQ(polyline.plane(plane, kind), Status::Ok);
    EXPECT_EQ(kind, test.kind);
    EXPECT_EQ(polyline.isPlanar(), test.kind != Planarity::NonPlanar);
    // For points on one line many planes would do, but the one returned must still contain them
    // all.
    for (const KyGePoint3d& point : test.points) EXPECT_TRUE(kind == Planarity::NonPlanar || plane.isOnPlane(point));
  }
}

TEST(Curves, ThicknessWidthAndGapsGrowWithThem) {
  const KyGeMatrix3d twice = KyGeMatrix3d::scaling(2.0);
  KyDbCircle circle({}, KyGeVector3d::kUnitZ, 1.0);
  ASSERT_EQ(circle.setThickness(3.0), Status::Ok);
  ASSERT_EQ(circle.transformBy(twice), Status::Ok);
  EXPECT_NEAR(circle.thickness(), 6.0, 1e-9);

  KyDbPolyline polyline;
  // The width is set before there are any vertices, and it must still hold after two are added
  // without widths of their own.
  ASSERT_EQ(polyline.setConstantWidth(0.5), Status::Ok);
  ASSERT_EQ(polyline.setThickness(3.0), Status::Ok);
  for (const double x : {0.0, 1.0}) ASSERT_EQ(polyline.addVertexAt(polyline.numVerts(), {x, 0}), Status::Ok);
  ASSERT_EQ(polyline.transformBy(twice), Status::Ok);
  double width = 0.0;
  ASSERT_EQ(polyline.getConstantWidth(width), Status::Ok);
  EXPECT_NEAR(width, 1.0, 1e-9);
  EXPECT_NEAR(polyline.thickness(), 6.0, 1e-9);

  KyDbMline mline;
  for (const double x : {0.0, 9.0}) ASSERT_EQ(mline.appendSeg({x, 0, 0}), Status::Ok);
  ASSERT_EQ(mline.setParametersAt(0, {{0.5, 0.0, 3.0, 4.0}}), Status::Ok);
  ASSERT_EQ(mline.transformBy(twice), Status::Ok);
  KyDbMlineParameters parameters;
  ASSERT_EQ(mline.getParametersAt(0, parameters), Status::Ok);
  // All values of the segment are distances and double along with the points.
  EXPECT_EQ(parameters, (KyDbMlineParameters{{1.0, 0.0, 6.0, 8.0}}));

  KyDbViewport viewport;
  ASSERT_EQ(viewport.setCustomScale(0.25), Status::Ok);
  ASSERT_EQ(viewport.transformBy(twice), Status::Ok);
  // The scale doubles with the viewport, from 0.25 to 0.5.
  EXPECT_NEAR(viewport.customScale(), 0.5, 1e-9);
}
