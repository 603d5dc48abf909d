/*
 * Checks the geometry types against results that can be worked out by hand: plane frames,
 * matrices, vectors, boxes, hatch edges, intersections and spline curves. The tests are
 * independent of each other and share the list of normals, the two comparison helpers and moved().
 * Results are compared within a tolerance that fits the size of the numbers, and exactly where a
 * value must not be rounded at all. Beside the plain cases they pin down the answers for zero
 * vectors, parallel lines, flat matrices and knots that don't fit.
 */
#include <gtest/gtest.h>

#include "platform/host/geometry/ge.h"
#include "platform/host/geometry/ge_curves.h"
#include "platform/host/geometry/nurbs.h"

namespace {

// Includes normals that aren't of unit length and some that differ from the Z axis by as little as
// 1e-9, where a cross product with Z nearly vanishes.
const KyGeVector3d kNormals[] = {{0, 0, 1},    {0, 0, -1},   {1, 0, 0},     {0, -3, 0},      {1, 2, 3},
                                 {-1, 2, -.5}, {1e-3, 0, 1}, {1e-6, 0, -1}, {1e-9, 2e-9, 1}, {0, 1e-9, -1}};

// A tolerance of 0.0 asks for equal coordinates, because a distance is never negative.
void expectNear(const KyGePoint3d& a, const KyGePoint3d& b, double tolerance = 1e-9) {
  EXPECT_LE(a.distanceTo(b), tolerance) << a.x << " " << a.y << " " << a.z << " / " << b.x << " " << b.y << " " << b.z;
}

void expectNear(const KyGePoint2d& a, const KyGePoint2d& b, double tolerance = 1e-9) {
  EXPECT_LE(a.distanceTo(b), tolerance) << a.x << " " << a.y << " / " << b.x << " " << b.y;
}

// Takes the point by value, since transformBy changes the point it is called on.
KyGePoint3d moved(KyGePoint3d point, const KyGeMatrix3d& matrix) { return point.transformBy(matrix); }

}  // namespace

TEST(PlaneFrame, IsARightHandedFrameWhoseXAxisLiesAcrossWorldZ) {
  for (const KyGeVector3d& normal : kNormals) {
    const KyGeMatrix3d frame = KyGeMatrix3d::planeToWorld(normal);
    KyGePoint3d origin;
    KyGeVector3d x, y, z;
    frame.getAxes(origin, x, y, z);
    // A determinant of +1 together with perpendicular axes of equal length means unit axes and a
    // right-handed frame; a mirrored one would give -1.
    EXPECT_NEAR(frame.determinant(), 1.0, 1e-14);
    EXPECT_TRUE(frame.isScaledOrthogonal({1e-14, 1e-14}));
    EXPECT_LE((z - normal.normal()).length(), 1e-15);
    // The looser tolerance leaves room for the normals that lie 1e-9 beside the Z axis.
    EXPECT_NEAR(x.z, 0.0, 1e-8);
    EXPECT_TRUE((frame * KyGeMatrix3d::worldToPlane(normal)).isIdentity({1e-14, 1e-14}));
    // Ties the two functions together: angles counted from perpendicularVector start at the X axis
    // of the frame.
    EXPECT_EQ(normal.perpendicularVector().angleTo(x), 0.0);
  }
  const KyGeMatrix3d down = KyGeMatrix3d::planeToWorld({0, 0, -1});
  // Seen from below, X is reversed and Y stays. With Z reversed as well, two axes have changed
  // sign, which keeps the frame right-handed.
  expectNear(moved({1, 0, 0}, down), {-1, 0, 0}, 0.0);
  expectNear(moved({0, 1, 0}, down), {0, 1, 0}, 0.0);
  expectNear(moved({1, 0, 0}, KyGeMatrix3d::planeToWorld({1, 0, 0})), {0, 1, 0}, 0.0);
  // A zero normal has no direction, and the answer is then the identity.
  EXPECT_TRUE(KyGeMatrix3d::planeToWorld({0, 0, 0}).isIdentity());
}

TEST(PlaneFrame, TakesPointsToTheWorldAndBackAtDesignFileCoordinates) {
  const KyGePoint3d point{5123456.789, -7654321.012, 33.25};
  for (const KyGeVector3d& normal : kNormals) {
    KyGePoint3d world, back;
    ASSERT_TRUE(kydbEcs2Wcs(point, world, normal));
    ASSERT_TRUE(kydbWcs2Ecs(world, back, normal));
    // Near 7.6 million neighbouring doubles lie about 1e-9 apart, so the default tolerance would
    // allow hardly one rounding step. 1e-8 allows about ten.
    expectNear(back, point, 1e-8);
  }
  KyGePoint3d out;
  // Numbers that aren't finite are answered with false, whether they come in the point or in the
  // normal.
  EXPECT_FALSE(kydbEcs2Wcs({std::nan(""), 0, 0}, out, {0, 0, 1}));
  EXPECT_FALSE(kydbWcs2Ecs({0, 0, 0}, out, {0, 0, HUGE_VAL}));
}

TEST(Matrix3d, ProductsActFromRightToLeft) {
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(kPi / 2, {0, 0, 5}, {1, 0, 0});
  const KyGeMatrix3d move = KyGeMatrix3d::translation({10, 0, 0});
  // The point lies one unit to the right of the centre (1, 0, 0), and the quarter turn puts it one
  // unit above.
  expectNear(moved({2, 0, 0}, turn), {1, 1, 0});
  expectNear(moved({2, 0, 0}, move * turn), {11, 1, 0});
  // Here the move acts first: (12, 0, 0) lies 11 units from the centre and turns to (1, 11, 0). In
  // the product before, the turn came first and gave (11, 1, 0).
  expectNear(moved({2, 0, 0}, turn * move), {1, 11, 0});
  // preMultBy changes the matrix it is called on, so a copy is used. It puts the move on the left,
  // which means that it acts last.
  expectNear(moved({2, 0, 0}, KyGeMatrix3d(turn).preMultBy(move)), {11, 1, 0});
  expectNear(moved({2, 0, 0}, KyGeMatrix3d(turn).postMultBy(move)), {1, 11, 0});
  const KyGeMatrix3d mirror = KyGeMatrix3d::mirroring(KyGePlane({3, 0, 0}, {1, 0, 0}));
  // The mirror stands at x = 3, so x = 1 goes to 2 * 3 - 1 = 5.
  expectNear(moved({1, 7, 8}, mirror), {5, 7, 8});
}

TEST(Matrix3d, InverseUndoesAnyScaleButNotAFlattening) {
  const KyGePoint3d point{3, -4, 5};
  for (double scale : {1e-9, 1e-3, 1.0, 1e7}) {
    // At a scale of 1e-9 the determinant is only 1e-27, and the matrix can still be undone.
    // Smallness alone must not pass for flatness.
    const KyGeMatrix3d matrix = KyGeMatrix3d::scaling(scale, {1, 2, 3}) * KyGeMatrix3d::rotation(0.7, {1, 1, 0});
    expectNear(moved(moved(point, matrix), matrix.inverse(scale)), point, 1e-6);
    EXPECT_NEAR(matrix.scale(), scale, 1e-12 * scale);
    EXPECT_TRUE(matrix.isScaledOrthogonal());
  }
  KyGeMatrix3d flat;
  flat.setAxes({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 0});
  // With a zero Z axis the determinant is 0 and no inverse exists; the answer is the identity.
  EXPECT_TRUE(flat.inverse().isIdentity());
  KyGeMatrix3d uneven;
  KyGeScale3d{2, 1, 1}.getMatrix(uneven);
  EXPECT_FALSE(uneven.isScaledOrthogonal());
}

TEST(Matrix3d, AligningCarriesOneSystemOntoTheOther) {
  // The first four arguments are the origin and axes of the system to start from, the last four
  // those of the target.
  const KyGeMatrix3d matrix = KyGeMatrix3d::alignCoordSys({1, 1, 1}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {5, 0, 0},
                                                          {0, 0, 2}, {0, 2, 0}, {2, 0, 0});
  expectNear(moved({1, 1, 1}, matrix), {5, 0, 0});
  // One step along the first system's X axis from its origin becomes one step along the target's X
  // axis, which is two units of world Z.
  expectNear(moved({1, 2, 1}, matrix), {5, 0, 2});
  expectNear(moved({0, 1, 1}, matrix), {5, 2, 0});
}

TEST(Vector3d, AnglesCountCounterClockwiseAboutTheReference) {
  const KyGeVector3d x{1, 0, 0}, up{0, 0, 1};
  for (double angle = 0.0; angle < 2 * kPi; angle += 0.1)
    for (const KyGeVector3d& normal : kNormals) {
      // The start vector has length 3 and rotateBy gets the normal at its given length, so neither
      // length may affect the angle.
      const KyGeVector3d start = normal.perpendicularVector() * 3.0, axis = normal.normal();
      EXPECT_NEAR(start.angleTo(KyGeVector3d(start).rotateBy(angle, normal), axis), angle, 1e-14);
    }
  // Just below the axis the angle would be a full turn less 1e-17, which rounds to the full turn
  // itself. The answer has to be 0, so that angles stay below 2 pi.
  EXPECT_EQ(x.angleTo({1, -1e-17, 0}, up), 0.0);
  EXPECT_EQ(x.angleTo({0, 0, 0}, up), 0.0);
  // A zero vector counts as neither parallel nor perpendicular, although its dot product with
  // anything is 0.
  EXPECT_FALSE(KyGeVector3d().isParallelTo(x));
  EXPECT_FALSE(KyGeVector3d().isPerpendicularTo(x));
  EXPECT_TRUE(x.isParallelTo({-7, 0, 0}));
  EXPECT_FALSE(x.hasSameDirectionAs({-7, 0, 0}));
}

TEST(Vector3d, RotateToTakesTheShortestWay) {
  for (const KyGeVector3d& target : kNormals) {
    const KyGeMatrix3d turn = KyGeVector3d::kUnitZ.rotateTo(target, KyGeVector3d::kUnitX);
    EXPECT_LE((KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(turn) - target.normal()).length(), 1e-8);
    EXPECT_NEAR(turn.determinant(), 1.0, 1e-12);
  }
  // The cross product of opposite vectors is zero and can't supply an axis, so the second argument
  // decides.
  const KyGeMatrix3d over = KyGeVector3d::kUnitZ.rotateTo({0, 0, -1}, KyGeVector3d::kUnitX);
  expectNear(moved({1, 0, 0}, over), {1, 0, 0});  // half a turn about the given axis
}

TEST(Extents, EmptyOnesAddNothing) {
  KyDbExtents extents;
  extents.addExtents({});
  EXPECT_TRUE(extents.isEmpty());
  extents.addPoint({1, 2, 3});
  // Adding an empty box after the point must leave both corners on that point.
  extents.addExtents({});
  expectNear(extents.minPoint(), {1, 2, 3});
  expectNear(extents.maxPoint(), {1, 2, 3});
}

// Every kind of hatch edge, and what its samples must do when it is reversed, mirrored and copied.
TEST(HatchEdge, ReversingMirroringAndCopyingKeepTheCurve) {
  // Nine knots for five points of degree 3, by the rule points + degree + 1. Four equal knots at
  // either end make the curve start and end on its outer points.
  const KyGeKnotVector knots({0, 0, 0, 0, .3, 1, 1, 1, 1});
  const std::vector<KyGePoint2d> points{{0, 0}, {1, 2}, {3, 1}, {4, -2}, {6, 0}};
  KyGeNurbCurve2d fitted;
  fitted.setFitTangents({0, 1}, {0, 0});
  fitted.setFitData(3, points, KyGeContext::gTol);
  // Counted after the fitted curve was made, so the comparison at the end concerns just the edges
  // and clones of the inner block.
  const int before = KyGeCurve2d::liveCount();
  {
    // The order matters: the checks after the loop use index 2, the clockwise arc, and index 3,
    // the full circle.
    std::vector<KyGeCurvePtr> edges{
        std::make_shared<KyGeLineSeg2d>(KyGePoint2d{1, 2}, KyGePoint2d{3, 5}),
        std::make_shared<KyGeCircArc2d>(KyGePoint2d{1, 2}, 3.0, .5, 2.0, KyGeVector2d{0, 1}, false),
        std::make_shared<KyGeCircArc2d>(KyGePoint2d{1, 2}, 3.0, .5, 2.0, KyGeVector2d{1, 1}, true),
        std::make_shared<KyGeCircArc2d>(KyGePoint2d{1, 2}, 3.0),
        std::make_shared<KyGeEllipArc2d>(KyGePoint2d{1, 2}, KyGeVector2d{1, 1}, KyGeVector2d{1, -1}, 3.0, 1.0, .5, 4.0),
        std::make_shared<KyGeNurbCurve2d>(3, knots, points, std::vector<double>{1, 2, 1, .5, 1}, false),
        std::make_shared<KyGeNurbCurve2d>(fitted)};
    KyGeMatrix2d mirror;
    // Mirrors across the Y axis, which changes the sign of x.
    mirror.setToMirroring(KyGeLine2d({0, 0}, {0, 1}));
    for (std::size_t edge = 0; edge < edges.size(); ++edge) {
      SCOPED_TRACE(edge);
      const KyGeCurve2d& curve = *edges[edge];
      std::vector<KyGePoint2d> samples, back, mirrored;
      curve.getSamplePoints(7, samples);
      ASSERT_EQ(samples.size(), 7u);
      expectNear(samples.front(), curve.startPoint(), 0.0);
      expectNear(samples.back(), curve.endPoint(), 0.0);

      const std::unique_ptr<KyGeCurve2d> reversed = curve.clone(), other = curve.clone();
      reversed->reverseParam();
      reversed->getSamplePoints(7, back);
      other->transformBy(mirror);
      other->getSamplePoints(7, mirrored);
      for (std::size_t i = 0; i < 7; ++i) {
        // With seven samples, number 0 of the reversed curve has to meet number 6 of the original,
        // so the same points are passed in the opposite order.
        expectNear(back[6 - i], samples[i]);
        expectNear(mirrored[i], {-samples[i].x, samples[i].y});
      }
    }
    const auto& clockwise = static_cast<const KyGeCircArc2d&>(*edges[2]);
    // The reference direction (1, 1) lies at pi / 4. A clockwise arc counts its start angle of .5
    // downwards from there, hence the subtraction.
    expectNear(clockwise.startPoint(),
               KyGePoint2d{1, 2} + KyGeVector2d{std::cos(kPi / 4 - .5), std::sin(kPi / 4 - .5)} * 3);
    EXPECT_TRUE(edges[3]->isClosed());
  }
  EXPECT_EQ(KyGeCurve2d::liveCount(), before);
}

TEST(LineSegment2d, MeetsOnlyWithinBothSegments) {
  const KyGeLineSeg2d flat({0, 0}, {4, 0});
  KyGePoint2d point;
  ASSERT_TRUE(flat.intersectWith({{1, -1}, {3, 1}}, point));
  expectNear(point, {2, 0});
  // Touching at an end point counts as meeting. The next segment crosses the same line at x = 5,
  // beyond the end, and doesn't.
  EXPECT_TRUE(flat.intersectWith({{4, 0}, {4, 3}}, point));
  EXPECT_FALSE(flat.intersectWith({{5, -1}, {5, 1}}, point));
  EXPECT_FALSE(flat.intersectWith({{1, 1}, {3, 1}}, point));
  // The far point is 5e-7 off the line, inside the tolerance of 1e-6; ten times as much is outside
  // it.
  EXPECT_TRUE(flat.isCollinearWith({{9, 5e-7}, {7, 0}}, {1e-6, 1e-6}));
  EXPECT_FALSE(flat.isCollinearWith({{9, 5e-6}, {7, 0}}, {1e-6, 1e-6}));
}

TEST(Plane, CutsSegmentsLinesAndPlanes) {
  // The plane is z = 2, with a normal that points down and has length 3.
  const KyGePlane plane({0, 0, 2}, {0, 0, -3});
  KyGePoint3d point;
  ASSERT_TRUE(plane.intersectWith(KyGeLineSeg3d({0, 0, 0}, {4, 4, 4}), point));
  expectNear(point, {2, 2, 2});
  // This segment ends at z = 1.9, just short of the plane. The next one lies within the plane,
  // which gives no single point and is answered with false.
  EXPECT_FALSE(plane.intersectWith(KyGeLineSeg3d({0, 0, 0}, {1, 1, 1.9}), point));
  EXPECT_FALSE(plane.intersectWith(KyGeLineSeg3d({0, 0, 2}, {1, 1, 2}), point));
  // The point is two units below the plane, on the side the normal points to, so the distance is
  // positive. Using the normal's length as it is would give 6.
  EXPECT_EQ(plane.signedDistanceTo({5, 5, 0}), 2.0);
  expectNear(plane.projectAlong({1, 0, 0}, {1, 0, 1}), {3, 0, 2});

  KyGeLine3d line;
  const KyGePlane slope({1, 0, 0}, {1, 1, 1});
  ASSERT_TRUE(plane.intersectWith(slope, line));
  // Positions on both sides of the line's base point have to lie on both planes, which checks the
  // direction as well as the point.
  for (double at : {-3.0, 0.0, 5.0}) {
    EXPECT_TRUE(plane.isOnPlane(line.pointOnLine() + line.direction() * at));
    EXPECT_TRUE(slope.isOnPlane(line.pointOnLine() + line.direction() * at));
  }
  EXPECT_FALSE(plane.intersectWith(KyGePlane({0, 0, 9}, {0, 0, 1}), line));
}

TEST(Circle3d, AnswersPointsInTheLinesDirection) {
  const KyGeCircArc3d circle({1, 1, 5}, {0, 0, 1}, 2.0);
  int count = 0;
  KyGePoint3d first, second;
  // The line starts at x = 9 and runs towards smaller x, so it reaches x = 3 before x = -1.
  ASSERT_TRUE(circle.intersectWith(KyGeLine3d({9, 1, 5}, KyGeVector3d{-1, 0, 0}), count, first, second));
  ASSERT_EQ(count, 2);
  expectNear(first, {3, 1, 5});
  expectNear(second, {-1, 1, 5});
  // The ray starts at the centre, so the crossing behind it doesn't count. The length 7 of its
  // direction has no influence.
  ASSERT_TRUE(circle.intersectWithRay({1, 1, 5}, {0, 7, 0}, count, first, second));
  ASSERT_EQ(count, 1);
  expectNear(first, {1, 3, 5});
  ASSERT_TRUE(circle.intersectWith(KyGeLine3d({0, 3, 5}, KyGeVector3d{1, 0, 0}), count, first, second));
  EXPECT_EQ(count, 1);  // a tangent
  EXPECT_FALSE(circle.intersectWith(KyGeLine3d({0, 3.1, 5}, KyGeVector3d{1, 0, 0}), count, first, second));
  // This line runs across the circle's plane and pierces it at (3, 1, 5), a point on the circle.
  ASSERT_TRUE(circle.intersectWith(KyGeLine3d({3, 1, 0}, KyGeVector3d{0, 0, 1}), count, first, second));
  expectNear(first, {3, 1, 5});
  const KyGeCircArc3d quarter({0, 0, 0}, {0, 0, 1}, 1.0, 0.0, kPi / 2);
  // The full circle would be crossed at 45 and at 225 degrees, but the arc covers 0 to 90. The
  // point that remains lies against the line's direction.
  ASSERT_TRUE(quarter.intersectWith(KyGeLine3d({0, 0, 0}, KyGeVector3d{-1, -1, 0}), count, first, second));
  EXPECT_EQ(count, 1);
  EXPECT_GT(first.x, 0.0);
}

TEST(Line3d, MeetsOnlyLinesThatCross) {
  const KyGeLine3d line({0, 0, 0}, KyGeVector3d{1, 0, 0});
  KyGePoint3d point;
  // The crossing lies behind the second line's base point, at -1.5 times its direction; lines run
  // both ways without end.
  ASSERT_TRUE(line.intersectWith(KyGeLine3d({5, 3, 3}, KyGeVector3d{0, 2, 2}), point));
  expectNear(point, {5, 0, 0});
  // Passes one unit above the first line: at y = 0 it has z = 1.
  EXPECT_FALSE(line.intersectWith(KyGeLine3d({5, 3, 4}, KyGeVector3d{0, 2, 2}), point));
  EXPECT_FALSE(line.intersectWith(KyGeLine3d({5, 1, 0}, KyGeVector3d{-2, 0, 0}), point));
  EXPECT_TRUE(line.isCollinearWith(KyGeLine3d({5, 0, 0}, KyGeVector3d{-2, 0, 0})));
}

TEST(Nurbs, RationalQuadraticIsAnExactCircle) {
  const double h = std::sqrt(0.5);
  const std::vector<KyGePoint3d> points{{1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {-1, 1, 0}, {-1, 0, 0}};
  // Corner points weighted with the cosine of 45 degrees make a quadratic piece an exact quarter
  // circle. The double knot at 1 joins two such quarters at (0, 1, 0).
  const NurbsCurve half(2, points, {1, h, 1, h, 1}, {0, 0, 0, 1, 1, 2, 2, 2}, false);
  for (double t = 0.0; t <= 2.0; t += 0.01) {
    const KyGePoint3d point = half.pointAt(t);
    EXPECT_NEAR(point.toVector().length(), 1.0, 1e-14);
    // On a circle about the origin the direction of travel is perpendicular to the radius.
    EXPECT_NEAR(half.derivativeAt(t).dotProduct(point.toVector()), 0.0, 1e-13);
  }
  KyDbExtents extents;
  half.addExtents(extents);
  expectNear(extents.minPoint(), {-1, 0, 0});
  expectNear(extents.maxPoint(), {1, 1, 0});
  double distance = 0.0;
  expectNear(half.pointAt(half.parameterNear({-3, 3, 4}, distance)), {-h, h, 0}, 1e-8);
  // Within the plane the point is sqrt(18) from the centre, so sqrt(18) - 1 from the circle; the
  // height of 4 is the other leg of the right triangle.
  EXPECT_NEAR(distance, std::hypot(std::sqrt(18.0) - 1.0, 4.0), 1e-12);
}

// How many knots come with how many points, and whether the curve closes.
TEST(Nurbs, KnotsThatDoNotFitStillGiveTheCurveThatIsMeant) {
  const std::vector<KyGePoint3d> ring{{0, 0, 0}, {4, 0, 0}, {6, 3, 0}, {4, 6, 0}, {0, 6, 0}, {-2, 3, 0}};
  std::vector<KyGePoint3d> repeated = ring;
  // Repeating as many points as the degree, three here, closes a periodic curve. Nine points of
  // degree 3 then need 9 + 3 + 1 = 13 knots, the number built below.
  repeated.insert(repeated.end(), ring.begin(), ring.begin() + 3);
  std::vector<double> uniform;
  for (int i = 1; i <= 13; ++i) uniform.push_back(i / 14.0);

  const NurbsCurve expected(3, repeated, {}, uniform, true);
  expectNear(expected.pointAt(expected.start()), expected.pointAt(expected.end()));
  struct Case {
    const char* what;
    // Holds a reference, so the two point lists have to outlive the table of cases.
    const std::vector<KyGePoint3d>& points;
    std::vector<double> knots;
  } closedCases[] = {{"no knots", ring, {}},
                     {"no knots, points repeated", repeated, {}},
                     {"uniform knots for repeated points", ring, uniform},
                     {"clamped knots around those of the ring",
                      ring,
                      {0, 0, 0, 0, 1 / 6., 2 / 6., 3 / 6., 4 / 6., 5 / 6., 1, 1, 1, 1}},
                     {"one knot lost on the way", ring, {0, 0, 0, 0, .2, .4, .6, .8, 1, 1, 1, 1}},
                     {"two knots too many", repeated, std::vector<double>(15, 0.5)},
                     {"knots that decrease", ring, {3, 2, 1}}};
  for (const Case& test : closedCases) {
    SCOPED_TRACE(test.what);
    const NurbsCurve curve(3, test.points, {}, test.knots, true);
    // Curves are compared at the same fraction of their own ranges, since differing knots may give
    // differing ranges. Steps of 0.125 are exact in binary, so the last one is the end itself.
    for (double part = 0.0; part <= 1.0; part += 0.125)
      expectNear(curve.pointAt(curve.start() + (curve.end() - curve.start()) * part),
                 expected.pointAt(expected.start() + (expected.end() - expected.start()) * part));
  }

  // Tries degrees far above what the points allow, along with knots that are missing, too few or
  // all zero. An open curve must still run from its first point to its last.
  for (int degree : {1, 2, 3, 5, 40})
    for (std::size_t count : {1, 2, 3, 6})
      for (std::size_t knotCount : {0, 1, 4, 30}) {
        const std::vector<KyGePoint3d> points(ring.begin(), ring.begin() + static_cast<long>(count));
        const NurbsCurve open(degree, points, {}, std::vector<double>(knotCount, 0.0), false);
        expectNear(open.pointAt(open.start()), points.front());
        expectNear(open.pointAt(open.end()), points.back());
      }
}

TEST(Nurbs, FitsRunThroughTheirPoints) {
  // The second and third points are equal, so the distance between neighbours is zero once.
  const std::vector<KyGePoint3d> points{{0, 0, 0}, {1, 2, 0}, {1, 2, 0}, {4, 2, 1}, {5, 0, 3}, {9, 1, 0}};
  for (int degree : {1, 3})
    for (std::size_t count = 1; count <= points.size(); ++count)
      for (const KyGeVector3d& tangent : {KyGeVector3d{}, KyGeVector3d{0, 5, 0}}) {
        const std::vector<KyGePoint3d> through(points.begin(), points.begin() + static_cast<long>(count));
        const NurbsFit fit = fitNurbs(degree, through, tangent, tangent);
        // The rule is checked with the degree the fit reports, not the one asked for, and the
        // curve below is built from the same degree.
        ASSERT_EQ(fit.knots.size(), fit.points.size() + static_cast<std::size_t>(fit.degree) + 1);
        const NurbsCurve curve(fit.degree, fit.points, {}, fit.knots, false);
        for (const KyGePoint3d& point : through) {
          // Starts at 1.0, so a search that left it untouched would fail the check.
          double distance = 1.0;
          curve.parameterNear(point, distance);
          EXPECT_LE(distance, 1e-9);
        }
        // Tangents are checked for cubic fits of two or more points, when one was given; straight
        // pieces can't follow it. Only the direction has to agree, not the length.
        if (degree == 3 && count > 1 && !tangent.isZeroLength()) {
          EXPECT_TRUE(curve.derivativeAt(0.0).hasSameDirectionAs(tangent));
          EXPECT_TRUE(curve.derivativeAt(1.0).hasSameDirectionAs(tangent));
        }
      }
  // The last point repeats the first and no tangents are given. The fit then has to leave the
  // joint in the direction in which it arrives there.
  const NurbsFit ring = fitNurbs(3, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}}, {}, {});
  const NurbsCurve closed(3, ring.points, {}, ring.knots, false);
  EXPECT_TRUE(closed.derivativeAt(0.0).hasSameDirectionAs(closed.derivativeAt(1.0)));
}
