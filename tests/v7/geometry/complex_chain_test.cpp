// Polylines of a drawing as complex chains, and back.
#include "v7/geometry/complex_chain.h"

#include "platform/host/entities/db_polyline.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/line_string.h"

using V7Chain = V7Conversion;

namespace {

// Compares vertex by vertex, so both polylines must start at the same end. A failed ASSERT leaves
// only this function, not the test that called it.
void expectSamePolyline(const KyDbPolyline& a, const KyDbPolyline& b) {
  ASSERT_EQ(a.numVerts(), b.numVerts());
  // Seen from above, a polyline that faced down runs the other way round.
  const double side = a.normal().z * b.normal().z < 0.0 ? -1.0 : 1.0;
  for (int i = 0; i < a.numVerts(); ++i) {
    KyGePoint3d pointA, pointB;
    double bulgeA, bulgeB, startA, startB, endA, endB;
    ASSERT_EQ(a.getPointAt(i, pointA), Status::Ok);
    ASSERT_EQ(b.getPointAt(i, pointB), Status::Ok);
    ASSERT_EQ(a.getBulgeAt(i, bulgeA), Status::Ok);
    ASSERT_EQ(b.getBulgeAt(i, bulgeB), Status::Ok);
    ASSERT_EQ(a.getWidthsAt(i, startA, endA), Status::Ok);
    ASSERT_EQ(b.getWidthsAt(i, startB, endB), Status::Ok);
    // Coordinates are rounded to whole units in a file, so points may differ by one unit.
    EXPECT_TRUE(isNear(pointA, pointB, kOneUnit)) << i;
    EXPECT_NEAR(bulgeA * side, bulgeB, 1e-6) << i;
    if (i + 1 == a.numVerts()) break;  // no segment starts there
    EXPECT_NEAR(startA, startB, kOneUnit) << i;
    EXPECT_NEAR(endA, endB, kOneUnit) << i;
  }
}

}  // namespace

TEST_F(V7Chain, PolylinesWithArcsComeBackFromEveryPlane) {
  const KyGeVector3d tilted = KyGeVector3d{1, 2, 2}.normal();
  for (bool is3D : {false, true}) {
    useFile(is3D, {5000, -300, is3D ? 700.0 : 0.0});
    for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, tilted}) {
      // A flat file has no third dimension and can hold only polylines that lie level.
      if (!is3D && std::abs(normal.z) != 1.0) continue;
      for (double widening : {0.0, 0.05}) {
        KyDbPolyline polyline;
        ASSERT_EQ(polyline.setNormal(normal), Status::Ok);
        ASSERT_EQ(polyline.setElevation(is3D ? 3.0 : 0.0), Status::Ok);
        const KyGePoint2d points[] = {{0, 0}, {3, 0}, {3, 2}, {7, 2}, {9, 6}, {9, 9}, {4, 12}};
        const double bulges[] = {0, 0, 0.6, -0.3, 0, 0, 0};
        for (int i = 0; i < 7; ++i) {
          // Each segment starts as wide as the one before it ended: with a widening of 0.05, the
          // third runs from 0.2 to 0.25. The bulges make the third and fourth segments arcs, one
          // to each side.
          ASSERT_EQ(polyline.addVertexAt(i, points[i], bulges[i], 0.1 + widening * i, 0.1 + widening * (i + 1)),
                    Status::Ok);
        }
        std::unique_ptr<MsV7Element> chain = exported(polyline);
        ASSERT_EQ(chain->getType(), v7::type::kComplexChain);
        expectSamePolyline(polyline, *imported<KyDbPolyline>(*reread(*chain)));
      }
    }
  }
}

// The joints are counted twice, since each line string starts at the last point of the one before:
// 65 + 65 + 65 + 8 is 200 vertices and 3 joints, 97 + 97 + 8 is 200 and 2. The polyline that comes
// back must not show the joints as extra vertices.
TEST_F(V7Chain, LongPolylinesAreCutIntoLineStringsThatMeet) {
  for (bool is3D : {false, true}) {
    useFile(is3D);
    KyDbPolyline polyline;
    for (int i = 0; i < 200; ++i) ASSERT_EQ(polyline.addVertexAt(i, {i * 0.1, i % 2 * 0.3}), Status::Ok);
    std::unique_ptr<MsV7Element> chain = exported(polyline);
    std::vector<std::size_t> counts;
    for (std::size_t i = 0; i < chain->getChildCount(); ++i) {
      std::vector<KyGePoint3d> points;
      EXPECT_TRUE(static_cast<const MsV7GrElement&>(*chain->getChild(i)).appendVertices(points));
      counts.push_back(points.size());
    }
    EXPECT_EQ(counts, is3D ? (std::vector<std::size_t>{65, 65, 65, 8}) : (std::vector<std::size_t>{97, 97, 8}));
    expectSamePolyline(polyline, *imported<KyDbPolyline>(*reread(*chain)));
  }
}

TEST_F(V7Chain, TakesArcsOfVertexPolylinesWhereTheyLie) {
  for (bool is3D : {false, true}) {
    useFile(is3D);
    // A polyline that faces down has its coordinates mirrored in space, and its arcs bulge to the
    // other side there.
    for (double side : {1.0, -1.0}) {
      KyDb2dPolyline source;
      ASSERT_EQ(source.setNormal({0, 0, side}), Status::Ok);
      for (auto [x, bulge] : {std::pair{0.0, 1.0}, std::pair{2.0, 0.0}, std::pair{5.0, -1.0}, std::pair{9.0, 0.0}}) {
        auto vertex = std::make_unique<KyDb2dVertex>(KyGePoint3d{x, 1, 0}, bulge);
        ASSERT_EQ(source.appendVertex(vertex), Status::Ok);
      }
      auto polyline = imported<KyDbPolyline>(*reread(*exported(source)));
      ASSERT_EQ(polyline->numVerts(), 4);
      KyGePoint3d expected, middle;
      // The vertices alone would match even if an arc bulged to the wrong side. Halfway along the
      // segments 0 and 2 the difference shows: the first half circle has a radius of 1 m, so its
      // top would be 2 m off.
      for (double parameter : {0.5, 2.5}) {  // the tops of the half circles
        ASSERT_EQ(source.getPointAtParam(parameter, expected), Status::Ok);
        ASSERT_EQ(polyline->getPointAtParam(parameter, middle), Status::Ok);
        EXPECT_TRUE(isNear(middle, expected, kOneUnit));
      }
    }
  }
}
