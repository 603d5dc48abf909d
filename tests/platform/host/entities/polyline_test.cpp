#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/hatch_loop.h"
#include "platform/host/geometry/ge.h"

#include <gtest/gtest.h>

namespace {

void expectNear(const KyGePoint2d& a, const KyGePoint2d& b) {
  EXPECT_LE(a.distanceTo(b), 1e-12) << a.x << " " << a.y << " / " << b.x << " " << b.y;
}

KyDbPolyline polylineOf(const std::vector<KyGePoint2d>& points, bool isClosed = false) {
  KyDbPolyline polyline;
  for (const KyGePoint2d& point : points) EXPECT_EQ(polyline.addVertexAt(polyline.numVerts(), point), Status::Ok);
  polyline.setClosed(isClosed);
  return polyline;
}

std::vector<KyGePoint2d> pointsOf(const KyDbPolyline& polyline) {
  std::vector<KyGePoint2d> points(static_cast<std::size_t>(polyline.numVerts()));
  for (int i = 0; i < polyline.numVerts(); ++i)
    EXPECT_EQ(polyline.getPointAt(i, points[static_cast<std::size_t>(i)]), Status::Ok);
  return points;
}

}  // namespace

TEST(Polyline, AnswersPointsInItsPlaneAndInTheWorld) {
  KyDbPolyline polyline = polylineOf({{1, 2}, {3, 4}});
  polyline.setNormal({0, 0, -1});
  polyline.setElevation(5.0);
  KyGePoint2d flat;
  KyGePoint3d world;
  ASSERT_EQ(polyline.getPointAt(0, flat), Status::Ok);
  ASSERT_EQ(polyline.getPointAt(0, world), Status::Ok);
  expectNear(flat, {1, 2});
  EXPECT_LE(world.distanceTo({-1, 2, -5}), 1e-15);
  EXPECT_EQ(polyline.getPointAt(2, flat), Status::IndexOutOfRange);
  EXPECT_EQ(polyline.getPointAt(-1, world), Status::IndexOutOfRange);
}

TEST(Polyline, MirroredInItsPlaneItKeepsItsNormal) {
  KyDbPolyline polyline;
  ASSERT_EQ(polyline.addVertexAt(0, {1, 2}, 0.5, 1, 2), Status::Ok);
  ASSERT_EQ(polyline.addVertexAt(1, {3, 4}), Status::Ok);
  ASSERT_EQ(polyline.transformBy(KyGeMatrix3d::mirroring(KyGePlane({}, {1, 0, 0}))), Status::Ok);
  EXPECT_EQ(polyline.normal().z, 1.0);
  const std::vector<KyGePoint2d> points = pointsOf(polyline);
  expectNear(points[0], {-1, 2});
  expectNear(points[1], {-3, 4});
  double bulge = 0.0;
  ASSERT_EQ(polyline.getBulgeAt(0, bulge), Status::Ok);
  EXPECT_EQ(bulge, -0.5);
}

TEST(Polyline, SegmentTypesCoverEveryVertex) {
  KyDbPolyline polyline = polylineOf({{0, 0}, {1, 0}, {1, 0}, {2, 2}});
  ASSERT_EQ(polyline.setBulgeAt(2, 1.0), Status::Ok);
  const SegmentType open[] = {SegmentType::Line, SegmentType::Coincident, SegmentType::Arc, SegmentType::Point};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(polyline.segType(i), open[i]);
  EXPECT_EQ(polyline.segType(4), SegmentType::Empty);
  polyline.setClosed(true);
  EXPECT_EQ(polyline.segType(3), SegmentType::Line);
  KyGeLineSeg3d closing;
  ASSERT_EQ(polyline.getLineSegAt(3, closing), Status::Ok);
  EXPECT_LE(closing.endPoint().distanceTo({0, 0, 0}), 0.0);
}

// Joined and converted polylines have it; as an arc it would be a circle of millions of kilometres.
TEST(Polyline, ABulgeOfMereRoundingIsALine) {
  for (double bulge : {2.4e-8, -1e-8, 1e-13}) {
    SCOPED_TRACE(bulge);
    KyDbPolyline polyline = polylineOf({{0, 0}, {128, 0}, {128, 30}}, true);
    for (int i = 0; i < 3; ++i) ASSERT_EQ(polyline.setBulgeAt(i, bulge), Status::Ok);
    KyDbExtents extents;
    ASSERT_EQ(polyline.getGeomExtents(extents), Status::Ok);
    EXPECT_LE(extents.minPoint().distanceTo({0, 0, 0}) + extents.maxPoint().distanceTo({128, 30, 0}), 1e-12);
    KyGePoint3d middle;
    ASSERT_EQ(polyline.getPointAtParam(1.5, middle), Status::Ok);
    EXPECT_LE(middle.distanceTo({128, 15, 0}), 1e-12);
    EXPECT_TRUE(polyline.isOnlyLines());
    HatchLoop outline;
    outline.points = pointsOf(polyline);
    outline.bulges = {bulge, bulge, bulge};
    for (const HatchEdge& edge : outline.allEdges()) EXPECT_EQ(edge.type, HatchEdgeType::Line);
  }
}

TEST(Polyline, ArcSegmentsCountTheirAnglesInTheirRunningDirection) {
  for (double bulge : {0.3, -0.3, 1.0, -1.0, 3.0, -3.0}) {
    SCOPED_TRACE(bulge);
    KyDbPolyline polyline = polylineOf({{2, 1}, {-1, 5}});
    ASSERT_EQ(polyline.setBulgeAt(0, bulge), Status::Ok);
    KyGeCircArc2d arc;
    ASSERT_EQ(polyline.getArcSegAt(0, arc), Status::Ok);
    EXPECT_EQ(arc.isClockWise(), bulge < 0.0);
    expectNear({arc.refVec().x, arc.refVec().y}, {1, 0});
    EXPECT_GE(arc.startAng(), 0.0);
    EXPECT_NEAR(arc.endAng() - arc.startAng(), 4 * std::atan(std::abs(bulge)), 1e-12);
    expectNear(arc.startPoint(), {2, 1});
    expectNear(arc.endPoint(), {-1, 5});
    // Counter-clockwise, the arc lies to the right of its chord.
    const KyGeVector2d chord{-3, 4}, toMiddle = arc.pointAt(0.5 * (arc.startAng() + arc.endAng())) - KyGePoint2d{2, 1};
    EXPECT_EQ(chord.cross(toMiddle) < 0.0, bulge > 0.0);
  }
}

TEST(Polyline, ConstantWidthFailsWhereWidthsDiffer) {
  KyDbPolyline polyline = polylineOf({{0, 0}, {1, 0}});
  double width = -1.0, start = 0.0, end = 0.0;
  EXPECT_FALSE(polyline.hasWidth());
  ASSERT_EQ(polyline.getConstantWidth(width), Status::Ok);
  EXPECT_EQ(width, 0.0);
  ASSERT_EQ(polyline.setConstantWidth(2.0), Status::Ok);
  ASSERT_EQ(polyline.addVertexAt(1, {5, 5}), Status::Ok);
  ASSERT_EQ(polyline.getWidthsAt(1, start, end), Status::Ok);
  EXPECT_TRUE(start == 2.0 && end == 2.0 && polyline.hasWidth());
  ASSERT_EQ(polyline.setWidthsAt(2, 2.0, 3.0), Status::Ok);
  EXPECT_NE(polyline.getConstantWidth(width), Status::Ok);
  ASSERT_EQ(polyline.addVertexAt(0, {9, 9}, 0.0, 7.0), Status::Ok);
  ASSERT_EQ(polyline.getWidthsAt(3, start, end), Status::Ok);
  EXPECT_TRUE(start == 2.0 && end == 3.0);
  EXPECT_EQ(polyline.addVertexAt(9, {0, 0}), Status::IndexOutOfRange);
}

TEST(Polyline, OffsetCopiesLieToTheRightWithMitredCorners) {
  struct Case {
    KyDbPolyline path;
    std::vector<KyGePoint2d> expected;
  } cases[] = {{polylineOf({{0, 0}, {10, 0}, {10, 10}}), {{0, -1}, {11, -1}, {11, 10}}},
               {polylineOf({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true), {{-1, -1}, {11, -1}, {11, 11}, {-1, 11}}},
               {polylineOf({{0, 0}, {0, 0}, {10, 0}}), {{0, -1}, {0, -1}, {10, -1}}}};
  for (const Case& test : cases) {
    std::vector<std::unique_ptr<KyDbPolyline>> copies;
    ASSERT_EQ(test.path.offsetCopies(1.0, copies), Status::Ok);
    ASSERT_EQ(copies.size(), 1u);
    const std::vector<KyGePoint2d> points = pointsOf(*copies[0]);
    ASSERT_EQ(points.size(), test.expected.size());
    for (std::size_t i = 0; i < points.size(); ++i) expectNear(points[i], test.expected[i]);
  }
  std::vector<std::unique_ptr<KyDbPolyline>> none;
  EXPECT_NE(polylineOf({{1, 1}, {1, 1}}).offsetCopies(1.0, none), Status::Ok);
}

TEST(Polyline, ExplodesIntoLinesAndArcsThatRunThroughItsVertices) {
  KyDbPolyline polyline = polylineOf({{0, 0}, {4, 0}, {4, 4}}, true);
  ASSERT_EQ(polyline.setBulgeAt(1, -0.5), Status::Ok);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(polyline.explode(parts), Status::Ok);
  ASSERT_EQ(parts.size(), 3u);
  const auto* arc = KyDbArc::cast(parts[1].get());
  ASSERT_NE(arc, nullptr);
  KyGePoint3d start, end;
  ASSERT_EQ(arc->getStartPoint(start), Status::Ok);
  ASSERT_EQ(arc->getEndPoint(end), Status::Ok);
  EXPECT_LE(start.distanceTo({4, 4, 0}), 1e-12);  // a host arc always runs counter-clockwise
  EXPECT_LE(end.distanceTo({4, 0, 0}), 1e-12);
}

TEST(VertexPolyline, SplineFitAddsTheCurveThatTheVerticesLead) {
  KyDb2dPolyline polyline;
  const KyGePoint3d corners[] = {{0, 0, 0}, {2, 4, 0}, {6, 4, 0}, {8, 0, 0}};
  for (const KyGePoint3d& corner : corners) {
    auto vertex = std::make_unique<KyDb2dVertex>(corner, 0.0, 1.0, 1.0);
    ASSERT_EQ(polyline.appendVertex(vertex), Status::Ok);
    EXPECT_EQ(vertex, nullptr);
  }
  for (int run = 0; run < 2; ++run) {  // a second fit replaces the first
    ASSERT_EQ(polyline.splineFit(), Status::Ok);
    EXPECT_EQ(polyline.polyType(), Polyline2dType::Cubic);
    int controls = 0, all = 0;
    for (auto at = polyline.vertexIterator(); !at->done(); at->step(), ++all)
      controls += static_cast<KyDb2dVertex*>(at->vertex())->vertexType() == VertexType::SplineControl;
    EXPECT_EQ(controls, 4);
    EXPECT_EQ(all, 4 + 9);
  }
  KyGePoint3d middle;
  double end = 0.0;
  ASSERT_EQ(polyline.endParam(end), Status::Ok);
  ASSERT_EQ(polyline.getPointAtParam(0.5 * end, middle), Status::Ok);
  EXPECT_LE(middle.distanceTo({4, 3, 0}), 1e-12);  // (0 + 3 * 4 + 3 * 4 + 0) / 8
  KyDbExtents extents;
  ASSERT_EQ(polyline.getGeomExtents(extents), Status::Ok);
  EXPECT_NEAR(extents.maxPoint().y, 3.0, 1e-12);
}

TEST(VertexPolyline, LooseVerticesBelongToThePolylineAndAreCopiedWithIt) {
  const int before = looseObjectCount();
  {
    const KyDb3dPolyline polyline(Polyline3dType::Simple, {{0, 0, 0}, {1, 2, 3}}, false);
    const std::unique_ptr<KyDbObject> copy = polyline.copy();
    ASSERT_EQ(static_cast<KyDb3dPolyline&>(*copy).transformBy(KyGeMatrix3d::translation({1, 0, 0})), Status::Ok);
    KyGePoint3d start;
    ASSERT_EQ(polyline.getStartPoint(start), Status::Ok);
    EXPECT_EQ(start.x, 0.0);
  }
  EXPECT_EQ(looseObjectCount(), before);
}
