// Which element a host entity becomes.
#include <gtest/gtest.h>

#include <numbers>

#include "core/session/session.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "v7/element/factories.h"

namespace {

// Between the units of the file, unless it steps from one to the next.
KyDbPolyline polyline(int vertices, bool closed, double bulge = 0.0, double lastWidth = 0.0, double step = 0.3) {
  KyDbPolyline result;
  for (int i = 0; i < vertices; ++i) {
    const bool last = i + 1 == vertices;
    // Bulge and end width are set on the last vertex alone. In a closed polyline that vertex
    // begins the closing segment; in an open one no segment follows it.
    EXPECT_EQ(result.addVertexAt(i, {step * i, double(i % 2)}, last ? bulge : 0.0, 0.0, last ? lastWidth : 0.0),
              Status::Ok);
  }
  EXPECT_EQ(result.setClosed(closed), Status::Ok);
  return result;
}

KyDbSpline spline(int poles) {
  std::vector<KyGePoint3d> points;
  std::vector<double> knots;
  for (int i = 0; i < poles; ++i) points.push_back({double(i), 0, 0});
  // Clamped cubic knots, always poles + 4 of them. Five poles give 0 0 0 0 1 2 2 2 2.
  for (int i = 0; i < poles + 4; ++i) knots.push_back(std::clamp(i - 3, 0, poles - 3));
  return KyDbSpline(3, false, false, false, points, knots);
}

// Half axes 2 and 1, beginning at angle 0, so the sweep is also the end angle.
KyDbEllipse ellipse(double sweep) { return KyDbEllipse({}, {0, 0, 1}, {2, 0, 0}, 0.5, 0.0, sweep); }

}  // namespace

// Types 4 and 6 are a single line string and shape, 12 and 14 their complex forms made of several
// elements. Off the whole units, an open polyline fits into one element with up to 97 vertices in
// 2D and 65 in 3D; on whole units the limit is 101 in both. A closed one has room for one vertex
// fewer, 96, 64 or 100, as its first point is repeated at the end.
TEST(V7HostFactory, VertexLimitsDecideAboutPolylines) {
  struct Case {
    KyDbPolyline entity;
    int in2D, in3D;
  };
  // A bulge or a widening segment calls for the complex form even with 3 or 4 vertices. The open
  // polyline of two vertices stays a line string in spite of its width.
  for (const Case& c :
       {Case{polyline(97, false), 4, 12}, Case{polyline(98, false), 12, 12}, Case{polyline(65, false), 4, 4},
        Case{polyline(3, false, 0.5), 12, 12}, Case{polyline(64, true), 6, 6}, Case{polyline(65, true), 6, 14},
        Case{polyline(96, true), 6, 14}, Case{polyline(97, true), 14, 14}, Case{polyline(98, true), 14, 14},
        Case{polyline(4, true, 0.5), 14, 14}, Case{polyline(4, true, 0.0, 2.0), 14, 14},
        Case{polyline(4, false, 0.0, 2.0), 12, 12}, Case{polyline(2, false, 0.0, 2.0), 4, 4},
        Case{polyline(101, false, 0.0, 0.0, 1.0), 4, 4}, Case{polyline(102, false, 0.0, 0.0, 1.0), 12, 12}}) {
    EXPECT_EQ(elementTypeForEntity(c.entity, false), c.in2D) << c.entity.numVerts();
    EXPECT_EQ(elementTypeForEntity(c.entity, true), c.in3D) << c.entity.numVerts();
  }
  // One vertex less than for the open polyline on whole units: 100 still make a shape, 101 do not.
  EXPECT_EQ(elementTypeForEntity(polyline(100, true, 0.0, 0.0, 1.0), true), 6);
  EXPECT_EQ(elementTypeForEntity(polyline(101, true, 0.0, 0.0, 1.0), true), 14);
}

// As shapes of designs come in.
TEST(V7HostFactory, OpenPolylinesThatEndWhereTheyBeganAreShapes) {
  // The bulge goes on every vertex here, unlike in polyline().
  const auto chosen = [](std::vector<KyGePoint2d> corners, double bulge) {
    KyDbPolyline entity;
    for (const KyGePoint2d& corner : corners) (void)entity.addVertexAt(entity.numVerts(), corner, bulge);
    return elementTypeForEntity(entity, false);
  };
  EXPECT_EQ(chosen({{0, 0}, {5, 0}, {5, 3}, {0, 0}}, 0.0), 6);
  // A gap of 1e-4 is already too wide for the ends to count as one point.
  EXPECT_EQ(chosen({{0, 0}, {5, 0}, {5, 3}, {0, 1e-4}}, 0.0), 4);
  EXPECT_EQ(chosen({{0, 0}, {5, 0}, {0, 0}}, 0.0), 4);   // there and back
  EXPECT_EQ(chosen({{0, 0}, {5, 0}, {0, 0}}, 1.0), 14);  // a circle
  // This start at y = 0.25 is the one point off the whole units, and it is enough to bring the
  // lower limit into force. With the start repeated there are 97 points, the most for a shape in
  // 2D; the next repetition makes 98.
  std::vector<KyGePoint2d> ring{{0, 0.25}};
  while (ring.size() < 96) ring.push_back({static_cast<double>(ring.size()), 1});
  ring.push_back(ring[0]);
  EXPECT_EQ(chosen(ring, 0.0), 6);
  ring.push_back(ring[0]);
  EXPECT_EQ(chosen(ring, 0.0), 14);
}

TEST(V7HostFactory, PolylinesOfVerticesFollowTheirKind) {
  for (auto [kind, closed, in2D] : {std::tuple{Polyline2dType::Simple, false, 4},
                                    {Polyline2dType::Simple, true, 6},
                                    {Polyline2dType::CurveFit, false, 12},
                                    {Polyline2dType::CurveFit, true, 14},
                                    {Polyline2dType::Cubic, false, 27}}) {
    KyDb2dPolyline entity;
    for (double x : {0.0, 1.0, 2.0}) {
      auto vertex = std::make_unique<KyDb2dVertex>(KyGePoint3d{x, 0, 0});
      ASSERT_EQ(entity.appendVertex(vertex), Status::Ok);
    }
    ASSERT_EQ(entity.setPolyType(kind), Status::Ok);
    ASSERT_EQ(entity.setClosed(closed), Status::Ok);
    EXPECT_EQ(elementTypeForEntity(entity, false), in2D);
  }
  // 66 points off the whole units are one too many for a line string in 3D but not in 2D. The last
  // point differs so that the ends do not meet, which could make a shape of the open polyline.
  std::vector<KyGePoint3d> points(66, KyGePoint3d{0.25, 0, 0});
  points.back() = {1, 0, 0};
  EXPECT_EQ(elementTypeForEntity(KyDb3dPolyline(Polyline3dType::Simple, points, false), true), 12);
  EXPECT_EQ(elementTypeForEntity(KyDb3dPolyline(Polyline3dType::Simple, points, false), false), 4);
  EXPECT_EQ(elementTypeForEntity(KyDb3dPolyline(Polyline3dType::Simple, points, true), true), 14);
}

// Type 0 means that no element is made, as for a face or for an entity that is invisible, whatever
// its class.
TEST(V7HostFactory, ExactClassDecidesAboutTheRest) {
  const double turn = 2 * std::numbers::pi;
  EXPECT_EQ(elementTypeForEntity(KyDbLine(), false), 3);
  EXPECT_EQ(elementTypeForEntity(KyDbXline(), false), 3);
  EXPECT_EQ(elementTypeForEntity(KyDbCircle(), false), 15);
  EXPECT_EQ(elementTypeForEntity(ellipse(turn), false), 15);
  // A gap of 2e-5 radians is enough to make an arc, type 16, of a full ellipse.
  EXPECT_EQ(elementTypeForEntity(ellipse(turn - 2e-5), false), 16);
  // The limits of 101 poles in 2D and 67 in 3D come to about the same number of coordinates: 101 *
  // 2 = 202 and 67 * 3 = 201. One pole more and the spline becomes a cell, type 2.
  EXPECT_EQ(elementTypeForEntity(spline(101), false), 27);
  EXPECT_EQ(elementTypeForEntity(spline(102), false), 2);
  EXPECT_EQ(elementTypeForEntity(spline(67), true), 27);
  EXPECT_EQ(elementTypeForEntity(spline(68), true), 2);
  EXPECT_EQ(elementTypeForEntity(KyDbMText(), false), 7);
  EXPECT_EQ(elementTypeForEntity(KyDbText(), false), 17);
  EXPECT_EQ(elementTypeForEntity(KyDbAttributeDefinition(), false), 37);
  EXPECT_EQ(elementTypeForEntity(KyDbSolid(), false), 6);
  EXPECT_EQ(elementTypeForEntity(KyDbHatch(), false), 2);
  EXPECT_EQ(elementTypeForEntity(KyDbMInsertBlock(), false), 2);
  EXPECT_EQ(elementTypeForEntity(KyDbPoint(), false), 35);
  EXPECT_EQ(elementTypeForEntity(KyDbFace(), false), 0);
  KyDbLine hidden;
  ASSERT_EQ(hidden.setVisibility(Visibility::Invisible), Status::Ok);
  EXPECT_EQ(elementTypeForEntity(hidden, false), 0);
}

// The session is not passed on, yet it changes the answer: elementTypeForEntity looks up the
// running one itself. Without a session a line gives type 3, as in the test before; with default
// export options it gives 4.
TEST(V7HostFactory, StraightEntitiesOfAnExportFollowItsOption) {
  MsTransSession session(MsTransSession::Kind::Export);
  session.exportOptions.emplace();
  EXPECT_EQ(elementTypeForEntity(KyDbLine(), false), 4);
  EXPECT_EQ(elementTypeForEntity(polyline(2, true), false), 4);
  EXPECT_EQ(elementTypeForEntity(KyDbRay(), false), 3);
  // The option is read at each call, so changing it in the running session takes effect at once.
  // The ray above is type 3 even without it.
  session.exportOptions->optionByte = 1;
  EXPECT_EQ(elementTypeForEntity(KyDbLine(), false), 3);
}
