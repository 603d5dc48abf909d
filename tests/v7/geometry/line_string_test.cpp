/*
 * Checks line strings against the host entities they can become: polylines where the points lie in
 * one plane, and splines of degree 1 where they do not. Besides the round trip of vertices,
 * heights and widths, the cases cover damaged counts and the splitting of strings that are too
 * long for one element. The helpers supply the two ends of such comparisons: world points read
 * from a polyline, and a regular row of points whose x is its index.
 */
#include "v7/geometry/line_string.h"

#include "common/curves/polylines.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "v7/element/dash_scales.h"

using V7LineString = V7Conversion;

namespace {

// Returns world coordinates, with normal and elevation applied, so that polylines whose planes are
// described differently can still be compared.
std::vector<KyGePoint3d> verticesOf(const KyDbPolyline& polyline) {
  std::vector<KyGePoint3d> points(static_cast<std::size_t>(polyline.numVerts()));
  for (int i = 0; i < polyline.numVerts(); ++i) {
    EXPECT_EQ(polyline.getPointAt(i, points[static_cast<std::size_t>(i)]), Status::Ok);
  }
  return points;
}

// Since x equals the index, a vertex can be recognised after splitting, and no vertex lies on the
// line between its neighbours.
PooledVector<KyGePoint2d> zigzag(std::size_t count) {
  PooledVector<KyGePoint2d> points;
  for (std::size_t i = 0; i < count; ++i) points.push_back({double(i), double(i % 2)});
  return points;
}

}  // namespace

TEST_F(V7LineString, ComesBackWordForWordAndTakesNoMoreThanItHolds) {
  const std::vector<KyGePoint3d> points{{1, 2, 3}, {-4, 5, 6}, {7, -8, 9}};
  for (bool is3D : {false, true}) {
    useFile(is3D);
    v7words::Words words = v7words::lineString({.level = 5, .color = 3}, points, is3D);
    EXPECT_EQ(writeWords(*elementOf(words)), words);
    // The count in the element is not to be relied on: the reader has to stop at the three points
    // that the words really hold.
    words[18] = 60000;  // points, in an element that holds three
    std::vector<KyGePoint3d> read;
    EXPECT_TRUE(static_cast<const MsV7GrElement&>(*elementOf(words)).appendVertices(read));
    EXPECT_EQ(read.size(), 3u);
  }
}

TEST_F(V7LineString, PolylinesOfAnyPlaneKeepTheirVertices) {
  const KyGeVector3d tilted = KyGeVector3d{1, 2, 3}.normal();
  for (bool is3D : {false, true}) {
    useFile(is3D, {5000, -300, 0});
    // Straight segments stay straight when seen from the side, so even the tilted plane is tested
    // in 2D, where x and y have to match and the height becomes 0.
    for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, tilted}) {
      KyDbPolyline source;
      ASSERT_EQ(source.setNormal(normal), Status::Ok);
      ASSERT_EQ(source.setElevation(4), Status::Ok);
      for (const KyGePoint2d& point : {KyGePoint2d{1, 0}, {2, 0}, {2, 1}, {5, 7}}) {
        ASSERT_EQ(source.addVertexAt(source.numVerts(), point), Status::Ok);
      }
      const std::vector<KyGePoint3d> expected = verticesOf(source);
      const std::vector<KyGePoint3d> again = verticesOf(*imported<KyDbPolyline>(*reread(*exported(source))));
      ASSERT_EQ(again.size(), expected.size());
      for (std::size_t i = 0; i < again.size(); ++i) {
        EXPECT_TRUE(isNear(again[i], {expected[i].x, expected[i].y, is3D ? expected[i].z : 0.0}, kOneUnit));
      }
    }
  }
}

TEST_F(V7LineString, PolylinesOfVertexObjectsAreTakenWhereTheyLie) {
  useFile(true);
  KyDb2dPolyline flat;
  // With this normal the x axis is mirrored, so the third vertex (4, 16) lies at (-4, 16) in the
  // world.
  ASSERT_EQ(flat.setNormal({0, 0, -1}), Status::Ok);
  for (double x : {1.0, 2.0, 4.0}) {
    auto vertex = std::make_unique<KyDb2dVertex>(KyGePoint3d{x, x * x, 0});
    ASSERT_EQ(flat.appendVertex(vertex), Status::Ok);
  }
  EXPECT_TRUE(isNear(verticesOf(*imported<KyDbPolyline>(*exported(flat)))[2], {-4, 16, 0}, kOneUnit));

  // The last point leaves the plane of the other three, so no flat polyline can hold them; a
  // spline of degree 1 with the same points takes its place.
  const std::vector<KyGePoint3d> points{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 5}};
  auto spline = imported<KyDbSpline>(*exported(KyDb3dPolyline(Polyline3dType::Simple, points, false)));
  EXPECT_EQ(spline->degree(), 1);
  ASSERT_EQ(spline->numControlPoints(), 4);
  KyGePoint3d last;
  ASSERT_EQ(spline->getControlPointAt(3, last), Status::Ok);
  EXPECT_TRUE(isNear(last, points[3], kOneUnit));
}

TEST_F(V7LineString, LevelOnesSayTheirHeight) {
  useFile(true);
  // Large coordinates make it easy to lose digits when a plane is computed from the points. The
  // comparisons below are exact, so 104000 has to become 104.0 and the normal exactly upright.
  const KyGePoint3d a{1234567890, -1987654321, 104000}, b = a + KyGeVector3d{3000, 1700, 0};
  for (const std::vector<KyGePoint3d>& points :
       {std::vector{a, b}, {a, b, b + KyGeVector3d{-900, 5000, 0}}, {a, b, b + KyGeVector3d{900, -5000, 0}}}) {
    const auto polyline = imported<KyDbPolyline>(*elementOf(v7words::lineString({}, points, true)));
    EXPECT_EQ(polyline->normal().z, 1.0);
    EXPECT_EQ(polyline->elevation(), 104.0);
  }
}

// One that falls by less than a step of the file is still no level one.
TEST_F(V7LineString, InSpaceTheyKeepTheirPoints) {
  useFile(true);
  for (const double fall : {0.0004, 0.25}) {
    for (const std::size_t count : {2u, 5u, 66u, 300u}) {
      std::vector<KyGePoint3d> points;
      // The height repeats 0, 1, 2 and 3 times the fall above 104, so even the tiny fall leaves a
      // string that is not level.
      for (std::size_t i = 0; i < count; ++i) points.push_back({1.0 * i, i % 3 * 0.5, 104 + i % 4 * fall});
      for (const bool isClosed : {false, true}) {
        // Short strings are tested open only.
        if (isClosed && count < 5) continue;
        const auto source = isClosed ? std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, true)
                                     : createStraightSpline(points);
        const auto returned = imported<KyDbEntity>(*reread(*exported(*source)));
        std::vector<KyGePoint3d> vertices;
        bool isTaken;
        ASSERT_EQ(getPolylineVertices(*returned, isTaken, vertices), Status::Ok);
        // A closed polyline returns its first vertex again at the end, which adds one to the
        // count.
        ASSERT_EQ(vertices.size(), count + isClosed);
        // The tolerance is well below the fall of 0.0004, so a point rounded to whole element
        // units would fail.
        for (std::size_t i = 0; i < count; ++i) EXPECT_TRUE(isNear(vertices[i], points[i], 1e-6));
      }
    }
  }
}

TEST_F(V7LineString, WidthsAreEvenOrSpreadAlongTheLength) {
  KyDbPolyline source;
  ASSERT_EQ(source.addVertexAt(0, {0, 0}, 0.0, 1.0, 2.0), Status::Ok);
  // The element keeps the first start width and the last end width, so the 9.0 in the middle gets
  // lost. From 1 to 5 over a length of 10 + 30, the width at the corner is 1 + 4 * 10 / 40 = 2.
  ASSERT_EQ(source.addVertexAt(1, {10, 0}, 0.0, 9.0, 5.0), Status::Ok);
  ASSERT_EQ(source.addVertexAt(2, {10, 30}), Status::Ok);
  double start, end;
  {
    MsV7LineString2D element;
    ASSERT_TRUE(fill(element, source));
    auto tapered = imported<KyDbPolyline>(element);
    ASSERT_EQ(tapered->getWidthsAt(0, start, end), Status::Ok);
    EXPECT_NEAR(start, 1, 1e-9);
    EXPECT_NEAR(end, 2, 1e-9);
    ASSERT_EQ(tapered->getWidthsAt(1, start, end), Status::Ok);
    EXPECT_NEAR(start, 2, 1e-9);
    EXPECT_NEAR(end, 5, 1e-9);
  }
  ASSERT_EQ(source.setConstantWidth(2.0), Status::Ok);
  // Status::Ok also says that the width is the same along the whole polyline.
  EXPECT_EQ(imported<KyDbPolyline>(*exported(source))->getConstantWidth(start), Status::Ok);
  EXPECT_NEAR(start, 2, 1e-9);
}

// Points on one line do not determine a plane. The import still has to give a polyline, since a
// spline could not carry the width.
TEST_F(V7LineString, WidthsStayInSpaceWhenAllVerticesLieOnOneLine) {
  useFile(true);
  for (int vertices : {2, 4}) {
    KyDbPolyline wall;
    ASSERT_EQ(wall.setElevation(3), Status::Ok);
    for (int i = 0; i < vertices; ++i) ASSERT_EQ(wall.addVertexAt(i, {3.0 * i, 1.7 * i}, 0, 0.3, 0.3), Status::Ok);
    auto again = imported<KyDbPolyline>(*reread(*exported(wall)));
    double width = 0;
    EXPECT_EQ(again->getConstantWidth(width), Status::Ok);
    EXPECT_NEAR(width, 0.3, 1e-9);
    EXPECT_TRUE(isNear(verticesOf(*again).back(), verticesOf(wall).back(), kOneUnit));
  }
}

TEST_F(V7LineString, LongOnesAreWrittenAsSeveralThatMeet) {
  struct Case {
    std::size_t vertices;
    std::vector<std::size_t> pieces;
  };
  // Neighbours share a vertex, so the pieces add up to one more for each joint: 49 + 50 = 98 + 1
  // and 97 + 52 + 53 = 200 + 2. The remainder is halved instead of leaving a tiny last piece.
  for (const Case& c : {Case{97, {97}}, Case{98, {49, 50}}, Case{200, {97, 52, 53}}, Case{0, {}}}) {
    MsV7LineString2D whole;
    whole.setPoints(zigzag(c.vertices));
    whole.setColor(7);
    whole.setModifierStyle(12);
    setDashScale(whole, 2.5);
    MsV7Elements pieces, before;
    if (whole.splitIfOversized(file(), pieces, before) == MsV7Split::Kept) {
      // This holds for 97 vertices. An empty string must not get here, because {0} differs from
      // its expected {}; it has to be split into no pieces at all.
      EXPECT_EQ(c.pieces, std::vector{c.vertices});
      continue;
    }
    std::vector<std::size_t> sizes;
    double next = 0;
    for (const auto& piece : pieces) {
      const auto& part = static_cast<const MsV7LineString2D&>(*piece);
      sizes.push_back(part.getVertexCount());
      EXPECT_EQ(part.points().front().x, next);
      // The assignment inside the check also stores the last x, where the next piece has to begin.
      // As x grows with the index, it is the upper limit of the piece's own range too.
      EXPECT_EQ(part.getRangeHigh().x, next = part.points().back().x);
      EXPECT_EQ(part.getColor(), 7);
      // Colour, style and dash scale have to be repeated on each piece, since nothing else ties
      // the pieces to the original string.
      ASSERT_TRUE(part.getModifiers());
      EXPECT_EQ(part.getModifiers()->lineStyle, 12u);
      EXPECT_EQ(part.getModifiers()->scale, 2.5);
    }
    EXPECT_EQ(sizes, c.pieces);
  }
}

TEST_F(V7LineString, TooFewVerticesMakeNothing) {
  // Unlike a line without length, a single vertex does not become a point.
  for (std::size_t count : {0u, 1u}) {
    MsV7LineString2D lineString;
    lineString.setPoints(zigzag(count));
    EXPECT_TRUE(importAll(lineString).isEmpty());
  }
}
