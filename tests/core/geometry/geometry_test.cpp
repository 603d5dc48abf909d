/*
 * Compares the numerical helpers of the conversion with results worked out by hand: drawn widths,
 * quaternions, overlaps, arcs, planes, curve samples and format codes. Many tests hold a table of
 * inputs and expected values and loop over it, naming the failing row in the message. Where two
 * functions undo each other, a value is sent there and back, and the test states what may be lost
 * on the way. The tests share no state, so their order does not matter.
 */
#include "core/geometry/geometry.h"

#include <gtest/gtest.h>

#include "core/geometry/curve_interpolation.h"
#include "core/geometry/drawn_width.h"
#include "core/geometry/quaternion.h"
#include "core/values/formats.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"

namespace {

using Points = std::vector<KyGePoint3d>;

// The scalar part comes first. Signs are compared as they are, although a quaternion and its
// negative mean the same rotation, so the tables also settle which of the two is stored.
void expectQuaternion(const MsQuaternion& quaternion, std::array<double, 4> expected) {
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(quaternion[i], expected[static_cast<std::size_t>(i)], 1e-9) << i;
}

TEST(DrawnWidth, LeavesOutTheFewThatLieFarFromAllOthers) {
  // The width runs from the lowest to the highest end of the elements that are kept. With two
  // elements neither can be called stray, so both count. In the fourth row two of five are far
  // off, and the rest reaches from 4e6 - 20 to 4e6 + 150, which is 170. In the fifth the far ones
  // are half of all, so nothing is left out.
  const struct {
    std::vector<std::pair<double, double>> elements;
    double width;
  } cases[] = {
      {{}, 0},
      {{{0, 100}, {9e6, 9e6 + 5}}, 9e6 + 5},  // either may be the stray one
      {{{0, 100}, {10, 20}, {9e6, 9e6 + 5}}, 100},
      {{{0, 9}, {4e6, 4e6 + 100}, {4e6 - 20, 4e6 + 5}, {4e6 + 40, 4e6 + 150}, {9e6, 9e6 + 5}}, 170},
      {{{0, 9}, {4e6, 4e6 + 100}, {4e6 + 30, 4e6 + 50}, {9, 4e6 + 40}}, 4e6 + 100},  // half of them
      {{{0, 1}, {50, 51}, {100, 101}}, 101},
      {{{0, 100}, {10, 20}, {30, 40}, {1500, 1505}}, 1505},  // not that far
  };
  for (const auto& [elements, width] : cases) {
    MsDrawnWidth drawn;
    for (const auto& [low, high] : elements) drawn.add(low, high);
    EXPECT_EQ(drawn.width(), width) << elements.size() << " elements";
  }

  MsDrawnWidth leftovers;  // of a title block
  // These reach from 4e6 to 4e6 + 39 + 10, hence 49. The three near the origin are few enough to
  // be left out.
  for (int i = 0; i < 40; ++i) leftovers.add(4e6 + i, 4e6 + i + 10);
  for (int i = 0; i < 3; ++i) leftovers.add(i, i + 5);
  EXPECT_EQ(leftovers.width(), 49);
}

TEST(Quaternion, ReadsAndMakesMatricesTheWayElementsStoreThem) {
  const struct {
    KyGeMatrix3d matrix;
    std::array<double, 4> quaternion;
  } cases[] = {
      {{}, {-1, 0, 0, 0}},
      {KyGeMatrix3d::rotation(kPi / 2, KyGeVector3d::kUnitZ), {-std::sqrt(0.5), 0, 0, -std::sqrt(0.5)}},
      {KyGeMatrix3d::rotation(kPi, KyGeVector3d::kUnitX), {0, 1, 0, 0}},
      {KyGeMatrix3d::rotation(kPi, KyGeVector3d::kUnitY), {0, 0, 1, 0}},
      {KyGeMatrix3d::rotation(kPi, KyGeVector3d::kUnitZ), {0, 0, 0, 1}},
  };
  for (const auto& c : cases) {
    MsQuaternion quaternion;
    quaternion.initFromMatrix(c.matrix);
    expectQuaternion(quaternion, c.quaternion);
    // The matrix comes back transposed, because an element stores the inverse of the turn.
    EXPECT_TRUE(quaternion.toMatrix().isEqualTo(c.matrix.transpose()));
  }
  // Near a half turn the scalar part, the cosine of half the angle, is almost zero: about 1.5e-5
  // at kPi - 3e-5. Dividing by it would cost digits that the tolerance of 1e-12 does not allow.
  for (const double angle : {3.0, kPi - 3e-5, kPi + 2e-5, 3.5}) {  // where the scalar part is small
    for (const KyGeVector3d& axis : {KyGeVector3d{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0.6, 0, 0.8}}) {
      const KyGeMatrix3d matrix = KyGeMatrix3d::rotation(angle, axis);
      const KyGeMatrix3d back = MsQuaternion().setFromMatrix(matrix).toMatrix();
      for (int i = 0; i < 9; ++i) EXPECT_NEAR(back(i % 3, i / 3), matrix(i / 3, i % 3), 1e-12) << angle;
    }
  }
  MsQuaternion back;
  // The squares add up to 1. As toMatrix() transposes, reading its matrix gives the inverse turn,
  // which shows as a changed sign of the scalar part alone.
  back.setFromMatrix(MsQuaternion(0.1, 0.3, -0.5, std::sqrt(0.65)).toMatrix());
  expectQuaternion(back, {-0.1, 0.3, -0.5, std::sqrt(0.65)});

  KyGeMatrix3d halfTurn;
  halfTurn(0, 0) = halfTurn(1, 1) = -1.0;
  // A quaternion made without arguments is a half turn about z, not the identity.
  EXPECT_TRUE(MsQuaternion().toMatrix().isEqualTo(halfTurn));

  const MsQuaternion quarter(std::sqrt(0.5), 0, 0, std::sqrt(0.5));
  double rows[9];
  quarter.toRotMatrix(rows);
  // Rows come first in the array. An ordinary quarter turn about z would have -1 here and 1 in
  // rows[3]; the signs are swapped because this is the inverse.
  EXPECT_NEAR(rows[1], 1.0, 1e-12);
  EXPECT_NEAR(rows[3], -1.0, 1e-12);
  const KyGePoint3d point{1, 2, 3};
  EXPECT_EQ(quarter.inverseRotateXyz(quarter.rotatePoint(point)), point);
}

TEST(Quaternion, AngleAndAxisStayNumbersWhenRoundingWentPastOne) {
  // The values just beyond 1 are the neighbouring doubles. The arc cosine of such a number is NaN,
  // so it has to be limited first. Where the vector part is zero there is no axis to read, and z
  // is given.
  const struct {
    MsQuaternion quaternion;
    double angle;
    KyGeVector3d axis;
  } cases[] = {{{-1, 0, 0, 0}, 2 * kPi, {0, 0, 1}},
               {{-1.0000000000000002, 0, 0, 0}, 2 * kPi, {0, 0, 1}},
               {{1.0000000000000002, 0, 0, 0}, 0, {0, 0, 1}},
               {{std::cos(0.5), std::sin(0.5), 0, 0}, 1.0, {1, 0, 0}}};
  for (const auto& c : cases) {
    double angle = 0;
    KyGeVector3d axis;
    c.quaternion.toAngleAxis(angle, axis);
    EXPECT_NEAR(angle, c.angle, 1e-7);
    EXPECT_NEAR((axis - c.axis).length(), 0.0, 1e-9);
  }
}

TEST(Quaternion, TextsTurnInTheirOwnPlane) {
  const KyDbText text;
  double angle = 0;
  MsQuaternion turned;
  for (const double expected : {0.5, 3.0}) {
    turned.initFromMatrix(KyGeMatrix3d::rotation(expected, KyGeVector3d::kUnitZ));
    EXPECT_EQ(turned.getTextRotation(&text, angle), Status::Ok);
    // remainder() lets the sum be any multiple of a full turn.
    EXPECT_NEAR(std::remainder(angle + expected, 2 * kPi), 0.0, 1e-9);  // the stored turn is the inverse one
  }
  EXPECT_EQ(turned.getTextRotation(nullptr, angle), Status::MissingObject);
  const KyDbLine line;
  EXPECT_EQ(turned.getTextRotation(&line, angle), Status::NothingMade);
}

TEST(Geometry, OverlapCountsOnceACornerLiesInside) {
  // In spite of its name a square of 4 by 4. The bar in "plus sign" really covers 4 of it, but no
  // corner of either lies inside the other, so the expected result is 0. In "around" the corners
  // of this square lie in the other one.
  const MsCornerRect unit{{0, 0}, {4, 4}};
  const struct {
    const char* what;
    MsCornerRect other;
    double area;
  } cases[] = {{"identical", unit, 16},         {"corner", {{3, 3}, {9, 9}}, 1},    {"side", {{3, 1}, {9, 2}}, 1},
               {"inside", {{1, 1}, {2, 3}}, 2}, {"around", {{-1, -1}, {9, 9}}, 16}, {"plus sign", {{1, -1}, {2, 9}}, 0},
               {"apart", {{5, 5}, {6, 6}}, 0},  {"half", {{2, 0}, {6, 4}}, 8}};
  for (const auto& c : cases) {
    EXPECT_NEAR(computeOverlapArea(unit, c.other), c.area, 1e-9) << c.what;
    EXPECT_NEAR(computeOverlapArea(c.other, unit), c.area, 1e-9) << c.what;
  }
}

TEST(Geometry, KnotsBulgesAndEllipses) {
  // 4 points of degree 2 need 4 + 2 + 1 = 7 knots. The clamped ones repeat each end three times;
  // the uniform ones start at -2 so that the curve itself starts at 0.
  EXPECT_EQ(generateKnotVector(4, 2, KnotType::Clamped), (std::vector<double>{0, 0, 0, 1, 2, 2, 2}));
  EXPECT_EQ(generateKnotVector(4, 2, KnotType::Uniform), (std::vector<double>{-2, -1, 0, 1, 2, 3, 4}));

  double radius = 0;
  KyGePoint2d centre;
  // A bulge is the tangent of a quarter of the arc's angle, so 1 is a half circle, with half the
  // chord of 2 as its radius. Zero is a straight line and gives no arc.
  EXPECT_TRUE(computeArcFromBulge({1, 0}, {-1, 0}, 1.0, radius, centre));
  EXPECT_NEAR(radius, 1.0, 1e-12);
  EXPECT_EQ(centre, (KyGePoint2d{0, 0}));
  EXPECT_TRUE(computeArcFromBulge({1, 0}, {0, 1}, -std::tan(kPi / 8), radius, centre));  // a quarter, clockwise
  EXPECT_EQ(centre, (KyGePoint2d{1, 1}));
  EXPECT_FALSE(computeArcFromBulge({1, 0}, {-1, 0}, 0.0, radius, centre));

  EXPECT_NEAR(ellipseAngleToParam(kPi / 4, 2, 1), std::atan(2.0), 1e-12);
  // The arc tangent alone would land in the fourth quadrant, so half a turn is added.
  EXPECT_NEAR(ellipseAngleToParam(3 * kPi / 4, 2, 1), std::atan(-2.0) + kPi, 1e-12);
  for (const double t : {0.3, 2.0, 4.0}) {
    EXPECT_NEAR(std::remainder(ellipseAngleToParam(ellipseParamToAngle(t, 3, 2), 3, 2) - t, 2 * kPi), 0.0, 1e-9);
  }
}

TEST(Geometry, PlanesOfPointLists) {
  // Millimetres of a national grid, where a number ends at its sixth place.
  Points roof;
  // Height is 3x + 2y, hence the normal (-3, -2, 1). It is taken from the small offsets, while x
  // and y carry the large ones, where neighbouring doubles lie up to about 1e-6 apart.
  for (const auto& [x, y] : {std::pair{4207.7, 5803.4}, {720.9, 7206.1}, {4041.4, 186.2}, {7481.8, 8935.8}})
    roof.push_back({3500000000 + x, 5400000000 + y, 3 * x + 2 * y});
  // A level list gives +z whichever way it runs, while on a slope the direction of the points
  // decides. "One step lower" has a slack of 3, in which a level plane would fit too, but the true
  // slope is wanted. "Without a side" crosses itself so that its signed areas cancel, and still
  // has a plane.
  const struct {
    const char* what;
    Points points;
    bool planar;
    KyGeVector3d normal;
    double slack = 1e-6;
  } cases[] = {
      {"counter-clockwise", {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, true, {0, 0, 1}},
      {"clockwise", {{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}}, true, {0, 0, 1}},
      {"clockwise on a slope", {{0, 0, 0}, {0, 1, 1}, {1, 1, 1}, {1, 0, 0}}, true, KyGeVector3d{0, 1, -1}.normal()},
      {"level but for rounding", {{0, 0, 9}, {0, 2, 9}, {3, 2, 9.0000005}, {3, 0, 9}}, true, {0, 0, 1}},
      {"one step lower", {{0, 0, 9}, {20, 0, 9}, {20, 20, 8}, {0, 20, 8}}, true, KyGeVector3d{0, 1, 20}.normal(), 3},
      {"on a line", {{0, 0, 0}, {1, 1, 1}, {2, 2, 2}}, false, {}},
      {"on a line first", {{0, 0, 5}, {1, 0, 5}, {2, 0, 5}, {2, 2, 5}}, true, {0, 0, 1}},
      {"repeated first point", {{0, 0, 0}, {0, 0, 0}, {0, 1, 0}, {0, 1, 1}}, true, {1, 0, 0}},
      {"warped", {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0.1}}, false, {}},
      {"two", {{0, 0, 0}, {1, 0, 0}}, false, {}},
      {"two, and a third that rounding moved", {{0, 0, 0}, {1, 0, 0}, {1, 5e-8, 3e-8}, {2, 0, 2}}, true, {0, -1, 0}},
      {"sloping, far from the origin", roof, true, KyGeVector3d{-3, -2, 1}.normal()},
      {"without a side", {{0, 0, 0}, {1, 0, 0}, {0, 1, 1}, {1, 1, 1}}, true, KyGeVector3d{0, -1, 1}.normal()},
  };
  for (const auto& c : cases) {
    KyGeVector3d normal;
    EXPECT_EQ(computePointsPlane(c.points, normal, c.slack), c.planar) << c.what;
    // Rows that are not planar state no normal, so there is nothing to compare.
    if (c.planar) {
      EXPECT_NEAR((normal - c.normal).length(), 0.0, 1e-9) << c.what;
    }
  }
}

TEST(Geometry, ScalesComeOutOfMatrices) {
  const KyGeMatrix3d rotation = KyGeMatrix3d::rotation(1.0, KyGeVector3d{1, 2, 3});
  double scale = 0;
  KyGeMatrix3d matrix = rotation * KyGeMatrix3d::scaling(2.0);
  // The matrix is changed in place: the scale is divided out and the pure rotation stays.
  EXPECT_TRUE(extractUniformScale(matrix, scale));
  EXPECT_NEAR(scale, 2.0, 1e-12);
  EXPECT_TRUE(matrix.isEqualTo(rotation));
  matrix = KyGeMatrix3d();
  matrix(0, 0) = matrix(1, 1) = 2.0;
  matrix(2, 2) = 3.0;
  EXPECT_FALSE(extractUniformScale(matrix, scale));
  // Read after the failed call, so this also shows that unequal scales leave the matrix as it was.
  EXPECT_EQ(matrixAxisLengths(matrix), (std::array<double, 3>{2, 2, 3}));
}

TEST(Geometry, PointsGoToTheirPlaneAndBack) {
  // Not of length 1, so the functions have to cope with that themselves.
  const KyGeVector3d normal{1, 1, 0};
  std::vector<KyGePoint3d> world;
  std::vector<KyGePoint2d> plane;
  EXPECT_EQ(ecsToWcsPoints({{1, 2}, {3, 4}}, world, normal, 5.0), Status::Ok);
  EXPECT_EQ(KyGePoint3d(KyGePoint3d{1, 2, 5}).transformBy(KyGeMatrix3d::planeToWorld(normal)), world[0]);
  // Going back to two dimensions drops the height of 5.
  EXPECT_EQ(wcsToEcsPoints2d(world, plane, normal), Status::Ok);
  EXPECT_EQ(plane, (std::vector<KyGePoint2d>{{1, 2}, {3, 4}}));
  EXPECT_EQ(wcsToEcsPoints2d({}, plane, normal), Status::InvalidInput);
  KyGePoint3d point;
  // A normal of zero length leaves the axes as they are, so the point just gets its height.
  EXPECT_EQ(ecsToWcsPoint({1, 2}, point, {0, 0, 0}, 3.0), Status::Ok);
  EXPECT_EQ(point, (KyGePoint3d{1, 2, 3}));
  EXPECT_EQ(ecsToWcsPoint({std::nan(""), 2}, point, normal, 3.0), Status::NoPlaneConversion);
}

TEST(CurveInterpolation, FollowsTheInnerPoints) {
  // The first two and last two points merely shape the ends: the curve runs from index 2 to index
  // 5. Their y of 5 must not bend it. The repeated point has no distance to its neighbour, where a
  // division could give NaN.
  const Points straight{{-2, 5, 0}, {-1, 0, 0}, {0, 0, 0}, {2, 0, 0}, {2, 0, 0}, {6, 0, 0}, {7, 0, 0}, {8, 5, 0}};
  Points curve{{9, 9, 9}};
  interpolateCurvePoints(straight, curve);
  // Samples are appended, four for every given point, so the one already there keeps index 0.
  ASSERT_EQ(curve.size(), 1 + 4 * straight.size());
  EXPECT_EQ(curve[1], straight[2]);
  EXPECT_EQ(curve.back(), straight[5]);
  for (std::size_t i = 1; i < curve.size(); ++i) {
    EXPECT_TRUE(std::isfinite(curve[i].x));
    EXPECT_NEAR(curve[i].y, 0.0, 1e-9);
  }

  // Points on a circle: every sample is close to it, and they follow each other at an even pace.
  Points circle;
  for (int i = 0; i < 24; ++i) circle.push_back({std::cos(0.2 * i), std::sin(0.2 * i), 1.0});
  curve.clear();
  interpolateCurvePoints(circle, curve);
  EXPECT_EQ(curve.size(), 96u);
  for (const KyGePoint3d& point : curve) EXPECT_NEAR(std::hypot(point.x, point.y), 1.0, 1e-4);
  EXPECT_EQ(curve.back(), circle[21]);
  for (const std::size_t few : {3u, 5u}) {
    curve.clear();
    interpolateCurvePoints({circle.begin(), circle.begin() + static_cast<std::ptrdiff_t>(few)}, curve);
    // With 5 points the inner stretch is the single point 2. The full number of samples is still
    // made, all on the point at few - 3, which is 0 for 3 points.
    EXPECT_EQ(curve, Points(4 * few, circle[few - 3]));
  }
}

TEST(Formats, AngleCodesOfBothVersions) {
  // Not every precision survives: 7 and 8 share code 7 in the newer version and both come back as
  // 6, while V7 has a code for either.
  const struct {
    int auprec, code, v7Code, back, v7Back;
  } cases[] = {{0, 1, 2, 0, 0}, {3, 4, 5, 3, 3}, {4, 0, 1, 4, 4}, {5, 6, 7, 5, 5}, {7, 7, 9, 6, 7}, {8, 7, 10, 6, 8}};
  for (const auto& c : cases) {
    const auto dgn = convertAngleFormatDwg2Dgn({0, c.auprec}), v7 = convertV7AngleFormatDwg2Dgn({4, c.auprec});
    EXPECT_EQ(dgn, (MsDgnAngleFormat{c.code, 0}));
    EXPECT_EQ(v7, (MsDgnAngleFormat{c.v7Code, 1}));
    EXPECT_EQ(convertAngleFormatDgn2Dwg(*dgn), (MsDwgAngleFormat{0, c.back}));
    EXPECT_EQ(convertV7AngleFormatDgn2Dwg(*v7), (MsDwgAngleFormat{1, c.v7Back}));
  }
  EXPECT_FALSE(convertAngleFormatDwg2Dgn({5, 0}));
  EXPECT_FALSE(convertV7AngleFormatDwg2Dgn({0, 9}));
  EXPECT_EQ(convertAngleFormatDgn2Dwg({5, 7}), (MsDwgAngleFormat{0, 4}));
}

TEST(Formats, DimensionAccuracies) {
  // The counter is an int because a byte would never reach 256. Bytes read as precision 0 are
  // skipped, since no single byte can be told from that value.
  for (int byte = 0; byte < 256; ++byte) {  // every byte that says something comes back
    const MsDimAccuracy accuracy = convertDimAccuracyDgn2Dwg(static_cast<std::uint8_t>(byte));
    if (accuracy.precision == 0) continue;
    EXPECT_EQ(convertDimAccuracyDwg2Dgn(accuracy), byte);
  }
  EXPECT_EQ(convertDimAccuracyDgn2Dwg(128), (MsDimAccuracy{2, 8}));
  EXPECT_EQ(convertDimAccuracyDgn2Dwg(0), (MsDimAccuracy{2, 0}));
  EXPECT_EQ(convertDimAccuracyDgn2Dwg(32), (MsDimAccuracy{5, 6}));
  EXPECT_EQ(convertDimAccuracyDgn2Dwg(71), (MsDimAccuracy{1, 8}));
  // No byte stands for {4, 7} itself; the one given reads back as {5, 6}, as shown above.
  EXPECT_EQ(convertDimAccuracyDwg2Dgn({4, 7}), 32);
  EXPECT_EQ(convertDimAccuracyDwg2Dgn({8, 0}), 0);
  EXPECT_FALSE(convertDimAccuracyDwg2Dgn({9, 1}));
  EXPECT_FALSE(convertDimAccuracyDwg2Dgn({2, 9}));
}

}  // namespace
