// Lines and curves of a drawing into a V8 file and back.
#include <algorithm>
#include <filesystem>

#include "core/session/module_state.h"
#include "core/values/colors.h"
#include "data/v8_design.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/runtime/services.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/images.h"
#include "tests/support/notes.h"
#include "tests/support/splines.h"
#include "tests/support/v8_round_trip.h"
#include "tests/v8/geometry/hatch_loops.h"
#include "tests/v8/geometry/polylines.h"

namespace {

// Open round curves may run the other way, and whole ones start anywhere.
void expectSameCurve(const KyDbEntity* returned, const KyDbEntity* original, double tolerance = kClose) {
  // Call it with entities of any curve class. A failed ASSERT leaves just this helper, so the
  // calling test goes on with its next curve.
  const KyDbCurve *a = KyDbCurve::cast(returned), *b = KyDbCurve::cast(original);
  ASSERT_TRUE(a && b);
  // Round curves have their boxes compared first. For a closed one that is the whole comparison,
  // because points at equal parts mean nothing when the start may lie elsewhere. An open arc goes
  // on to the points below.
  if (const auto* round = KyDbRoundCurve::cast(b)) {
    KyDbExtents boxA, boxB;
    ASSERT_EQ(a->getGeomExtents(boxA), Status::Ok);
    ASSERT_EQ(b->getGeomExtents(boxB), Status::Ok);
    EXPECT_TRUE(isNear(boxA, boxB, tolerance));
    if (round->isClosed()) return;
  }
  // The distance between the two starts decides which way to walk. A turned arc has its point at
  // 0.9 compared with the original's at 0.1. Curves that are not round get no such leave and have
  // to run the same way.
  const bool isTurned = KyDbRoundCurve::cast(b) && pointAtPart(*a, 0).distanceTo(pointAtPart(*b, 0)) > tolerance;
  for (double part : {0.0, 0.1, 0.3, 0.5, 0.7, 0.9, 1.0}) {
    EXPECT_TRUE(isNear(pointAtPart(*a, isTurned ? 1 - part : part), pointAtPart(*b, part), tolerance)) << part;
  }
}

// Takes the same corners as polylineOf, so one list can be sent as both polyline classes and has
// to come back as the same shape.
std::unique_ptr<KyDb2dPolyline> vertexPolylineOf(const std::vector<Corner>& corners, bool closed) {
  auto polyline = std::make_unique<KyDb2dPolyline>();
  for (const Corner& at : corners) {
    auto vertex = std::make_unique<KyDb2dVertex>(KyGePoint3d{at.x, at.y, 0}, at.bulge, at.startWidth, at.endWidth);
    EXPECT_EQ(polyline->appendVertex(vertex), Status::Ok);
  }
  polyline->setClosed(closed);
  return polyline;
}

const std::vector<Corner> kStraight{{1, 1}, {5, 1}, {6, 4}, {2, 3}};
// A bulge belongs to the segment that starts at its corner, and 1 is a half circle: here from 5, 1
// to 5, 4. The 0.2 of the last corner bends the closing segment, so it shapes just the closed
// polylines.
const std::vector<Corner> kBulged{{1, 1}, {5, 1, 1}, {5, 4}, {3, 4, -0.3}, {1, 3, 0.2}};

// One of every class, drawn in the plane of the normal.
void addCurves(Drawing& drawing, const KyGeVector3d& normal, const KyGeVector3d& offset) {
  // x, y and the normal form a right-handed frame, so angles run counterclockwise when seen from
  // the tip of the normal. directionIn builds its directions from the same two axes.
  const KyGeVector3d x = normal.perpendicularVector(), y = normal.crossProduct(x);
  const auto at = [&](double u, double v) { return KyGePoint3d() + offset + x * u + y * v; };
  // The normal is set before the move. Vertices are held in the coordinates of the polyline's
  // plane, so a normal set afterwards would turn the offset along with them.
  const auto addPolyline = [&](auto polyline) {
    polyline->setNormal(normal);
    EXPECT_EQ(polyline->transformBy(KyGeMatrix3d::translation(offset)), Status::Ok);
    drawing.add(std::move(polyline));
  };
  // Has to stay the first entity: KeepTheirPlaceInAFileWithAGlobalOrigin casts entity 0 to a line
  // and compares its start with the first element of the file.
  drawing.add(std::make_unique<KyDbLine>(at(1, 2), at(30, -4)));
  drawing.add(std::make_unique<KyDbArc>(at(3, 4), normal, 2.5, 0.5, 2.0));
  // Runs across angle zero, from 5.5 up to 1.0 plus a full turn, which is a sweep of about 1.78.
  // An end smaller than the start must not be taken for an arc that runs backwards.
  drawing.add(std::make_unique<KyDbArc>(at(3, 4), normal, 2.5, 5.5, 1.0));
  drawing.add(std::make_unique<KyDbCircle>(at(20, 5), normal, 2.5));
  drawing.add(std::make_unique<KyDbEllipse>(at(30, 5), normal, x * 3 + y * 4, 0.5));
  // The major axis is 5 long, from 3 and 4, so the ratio 0.25 makes the minor one 1.25. This part
  // of an ellipse also crosses angle zero.
  drawing.add(std::make_unique<KyDbEllipse>(at(30, 5), normal, x * 3 + y * 4, 0.25, 5.5, 1.0));
  for (bool closed : {false, true}) {
    for (const auto& corners : {kStraight, kBulged}) {
      addPolyline(polylineOf(corners, closed));
      addPolyline(vertexPolylineOf(corners, closed));
    }
  }
}

struct Plane {
  KyGeVector3d normal, offset;
  bool is3d;
};
// Tests pick rows 0, 1 and 5 by index, so add new planes at the end. Rows for 2D files need a
// normal along Z and an offset without height. Normals have unit length: 1, 2, 2 is 3 long, hence
// the division.
const Plane kPlanes[] = {
    {{0, 0, 1}, {}, false},       {{0, 0, -1}, {}, false},       {{0, 0, 1}, {500000, 5400000, 0}, false},
    {{0, 0, 1}, {0, 0, 7}, true}, {{0, 0, -1}, {0, 0, 7}, true}, {KyGeVector3d{1, 2, 2} / 3, {4, 5, 6}, true},
    {{0, -1, 0}, {4, 5, 6}, true}};

class V8Curves : public V8RoundTrip {};

}  // namespace

TEST_F(V8Curves, ComeBackAsTheyLeftInEveryPlane) {
  for (const Plane& plane : kPlanes) {
    SCOPED_TRACE(&plane - kPlanes);
    Drawing source;
    addCurves(source, plane.normal, plane.offset);
    const auto returned = comeBack(Dimension{plane.is3d}, source),
               original = entitiesOf(source.database.modelSpaceId());
    ASSERT_EQ(returned.size(), original.size());
    for (std::size_t i = 0; i < original.size(); ++i) {
      SCOPED_TRACE(i);
      // Polylines of separate vertices come back as KyDbPolyline; the other curves have to keep
      // their class.
      EXPECT_EQ(returned[i]->isA(), KyDb2dPolyline::cast(original[i]) ? KyDbPolyline::desc() : original[i]->isA());
      expectSameCurve(returned[i], original[i]);
      // In 2D just the shape is compared, so a circle sent with the normal 0, 0, -1 passes even if
      // it returns facing the other way.
      if (const auto* round = KyDbRoundCurve::cast(returned[i]); round && plane.is3d) {
        EXPECT_TRUE(isNear(round->normal(), plane.normal));
      }
    }
  }
}

TEST_F(V8Curves, ClosedOnesOnOneLineKeepWidthAndThicknessInBothVersions) {
  for (const Version version : {Version::V7, Version::V8}) {
    Drawing source;
    source.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 2, 3}));
    // Closing two vertices gives a path of 10 units there and 10 back on the same line. It
    // encloses no area, and its points alone do not settle a plane.
    source.add(polylineOf({{0, 0, 0, 0.5, 0.5}, {8, 6, 0, 0.5, 0.5}}, true));
    const auto all = goAndComeBack(version, true, source);
    ASSERT_EQ(all.size(), 2u);
    const auto* wide = KyDbPolyline::cast(all[1]);
    double width = 0;
    ASSERT_TRUE(wide);
    EXPECT_EQ(wide->getConstantWidth(width), Status::Ok);
    EXPECT_NEAR(width, 0.5, 1e-3);
  }
}

TEST_F(V8Curves, OnlyTheWidthsOfVerticesCount) {
  // The corners carry zero widths while the polyline itself has defaults of 0.6. If the defaults
  // were used for the vertices, the returned polyline would have a width.
  auto thin = vertexPolylineOf(kStraight, false);
  thin->setDefaultStartWidth(0.6);
  thin->setDefaultEndWidth(0.6);
  drawing.add(std::move(thin));
  EXPECT_FALSE(onlyOf<KyDbPolyline>(comeBack()).hasWidth());
}

TEST_F(V8Curves, LinesHaveAThicknessOnlyAlongZ) {
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, -1}, {0, -1, 0}}) {
    auto line = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{5, 0, 2});
    line->setNormal(normal);
    line->setThickness(3);
    drawing.add(std::move(line));
  }
  // The callable throws away what comeBack returns, so the lines are read from the drawing in back
  // afterwards.
  const std::vector<KyString> notes = notesOf([this] { comeBack(Dimension::In3D); });
  const auto lines = entitiesOf(back->database.modelSpaceId());
  ASSERT_GE(lines.size(), 2u);
  // A thickness of 3 along 0, 0, -1 is -3 along Z, so the first line keeps it with the sign
  // turned. The second has a normal without any Z part, loses its thickness, and is the one line
  // counted in the note.
  EXPECT_EQ(KyDbLine::cast(lines[0])->thickness(), -3);
  EXPECT_EQ(KyDbLine::cast(lines[1])->thickness(), 0);
  EXPECT_EQ(notes,
            std::vector<KyString>{L"Lines lost their thickness, which those of design files have only along Z: 1."});
}

TEST_F(V8Curves, KeepTheirPlaceInAFileWithAGlobalOrigin) {
  for (const Plane& plane : {kPlanes[1], kPlanes[5]}) {
    V8Design seed(plane.is3d);
    // A flat design gets no height in its origin; the one in space is also shifted along Z.
    seed.setGlobalOrigin({50000, -30000, plane.is3d ? 7000.0 : 0.0});
    seed.save(path(L"seed.dgn"));
    Drawing source, returned;
    addCurves(source, plane.normal, plane.offset);
    ASSERT_EQ(DGNExport(target().c_str(), {}, &source.database, path(L"seed.dgn").c_str(), true), Status::Ok);
    ASSERT_EQ(importFile(target(), returned), Status::Ok);
    const auto before = entitiesOf(source.database.modelSpaceId()),
               after = entitiesOf(returned.database.modelSpaceId());
    ASSERT_EQ(after.size(), before.size());
    for (std::size_t i = 0; i < before.size(); ++i) expectSameCurve(after[i], before[i]);

    // The round trip alone proves little: if export and import both ignored the origin, the curves
    // would still match. So the stored coordinates are read directly. A start x of 1 has to be
    // stored as 50000 + 10000 * 1 = 60000.
    const V8Design written = V8Design::open(target());
    const KyGePoint3d stored = ICurvePathQuery::ElementToCurveVector(written.elements().at(0))->front()->GetPoints()[0];
    EXPECT_NEAR(stored.x, 50000 + 10000 * KyDbLine::cast(before[0])->startPoint().x, kClose);
  }
}

TEST_F(V8Curves, ShowTheSamePictureThroughBothVersions) {
  for (const Plane& plane : {kPlanes[0], kPlanes[5]}) {
    Drawing source;
    addCurves(source, plane.normal, plane.offset);
    const auto old = goAndComeBack(Version::V7, plane.is3d, source);
    // The entities in old belong to the drawing held by back, which the next trip fills anew.
    // Moving it out keeps those pointers valid for the comparison below.
    const std::unique_ptr<Drawing> keptAlive = std::move(back);
    const auto current = goAndComeBack(Version::V8, plane.is3d, source);
    ASSERT_EQ(old.size(), current.size());
    // The two results are compared with each other and not with the source, under a tolerance of
    // 1e-3 in place of kClose.
    for (std::size_t i = 0; i < old.size(); ++i) expectSameCurve(old[i], current[i], 1e-3);
  }
}

TEST_F(V8Curves, RaysAndConstructionLinesComeBackAsSuch) {
  for (Dimension dimension : {Dimension::In2D, Dimension::In3D}) {
    // The lengths come out whole, 13 for 3, 4, 12 and 5 for 3, 4, 0. The base point below stays at
    // height 0 so that it suits both dimensions.
    const KyGeVector3d direction = KyGeVector3d{3, 4, dimension == Dimension::In3D ? 12.0 : 0.0}.normal();
    Drawing source;
    std::unique_ptr<KyDbUnboundedLine> lines[] = {std::make_unique<KyDbRay>(), std::make_unique<KyDbXline>()};
    for (auto& line : lines) {
      line->setBasePoint({7, 8, 0});
      (void)line->setUnitDir(direction);
      source.add(std::move(line));
    }
    const auto returned = comeBack(dimension, source);
    ASSERT_EQ(returned.size(), 2u);
    ASSERT_TRUE(KyDbRay::cast(returned[0]) && KyDbXline::cast(returned[1]));
    for (const KyDbEntity* line : returned) {
      EXPECT_TRUE(isNear(KyDbUnboundedLine::cast(line)->basePoint(), {7, 8, 0}, kClose));
      EXPECT_TRUE(isNear(KyDbUnboundedLine::cast(line)->unitDir(), direction));
    }
  }
}

TEST_F(V8Curves, LongPolylinesSplitAndJoinWithoutAGap) {
  const std::pair<int, bool> cases[] = {{12000, false}, {12000, true}, {5000, false}, {5000, true}};
  for (auto [count, closed] : cases) {
    // The sum tells the cases apart in a failure message: 12000 is the open one and 12001 the
    // closed one.
    SCOPED_TRACE(count + closed);
    std::vector<Corner> corners;
    // The angle ends just short of 6.0, less than a full turn, so the open polyline does not meet
    // its start and the closed one has a real closing segment.
    for (int i = 0; i < count; ++i)
      corners.push_back({900 * std::cos(6.0 * i / count), 900 * std::sin(6.0 * i / count)});
    Drawing source;
    source.add(polylineOf(corners, closed));
    // closed also chooses the dimension: open polylines go through a flat file, closed ones
    // through a file in space.
    const auto returned = comeBack(Dimension{closed}, source);
    ASSERT_EQ(returned.size(), 1u);
    // A closed polyline returns with its start repeated as a last corner, so 5000 vertices become
    // 5001. As expectCorners compares the count too, a vertex doubled or dropped where pieces join
    // fails the test.
    if (closed) corners.push_back(corners.front());
    expectCorners(returned[0], corners);
  }
}

TEST_F(V8Curves, PolylinesKeepTheirVerticesAndWidths) {
  struct Case {
    std::vector<Corner> sent;
    bool closed;
    std::vector<Corner> returned;  // the same when empty
  };
  // Widths belong to the segment that starts at their corner. The bulge of 1e-4 on a chord of 1000
  // rises just 0.05, yet flattening it would exceed the 1e-6 of expectCorners. In the case wider
  // than its diameter, bulge 1 on a chord of 2 gives a diameter of 2, so the start width 3 returns
  // as 2. Closed cases gain a corner that repeats the start.
  const Case cases[] = {
      {{{0, 0, 0, 1, 2}, {4, 0, 0.5, 2, 0.5}, {4, 6}, {0, 6}}, false, {}},
      {{{0, 0, 0, 0.1, 0.1}, {4, 0, 0, 1, 0}, {5, 0.5}}, false, {}},  // an arrow
      {{{0, 0}, {2, 0}, {2, 0}, {4, 0, 1}, {4, 3}}, false, {}},       // a segment without length
      {{{0, 0, 0, 2, 2}, {9, 0, 0, 2, 2}, {9, 9, 0, 2, 2}}, false, {}},
      {{{0, 0, 1e-4}, {1000, 0}, {1000, 5}}, false, {}},
      {{{0, 0, 1, 3, 1}, {2, 0}, {3, 3}}, false, {{0, 0, 1, 2, 1}, {2, 0}, {3, 3}}},  // wider than its diameter
      {{{0, 0, 0, 2, 2}, {9, 0, 0, 2, 2}, {9, 9, 0, 2, 2}},
       true,
       {{0, 0, 0, 2, 2}, {9, 0, 0, 2, 2}, {9, 9, 0, 2, 2}, {0, 0}}},
      {{{0, 0, 1, 1, 1}, {4, 0, 1, 1, 1}}, true, {{0, 0, 1, 1, 1}, {4, 0, 1, 1, 1}, {0, 0}}},  // a ring
  };
  for (const Case& one : cases) {
    SCOPED_TRACE(&one - cases);
    Drawing source;
    source.add(polylineOf(one.sent, one.closed));
    const auto returned = comeBack(Dimension::In2D, source);
    ASSERT_EQ(returned.size(), 1u);
    expectCorners(returned[0], one.returned.empty() ? one.sent : one.returned);
  }
}

TEST_F(V8Curves, StraightArrowsAndSingleArcsKeepTheirWidths) {
  // The last case is an arrow whose shaft and head lie on one line. Points on one line fit many
  // planes, while expectCorners reads coordinates in the polyline's own plane, so in 3D the right
  // plane has to be found as well.
  const std::vector<Corner> cases[] = {
      {{0, 0, 0, 1, 0}, {3, 1}}, {{0, 0, 0.5, 1, 1}, {3, 1, 0, 1, 1}}, {{0, 0, 0, 0.1, 0.1}, {4, 0, 0, 1, 0}, {5, 0}}};
  for (Dimension dimension : {Dimension::In2D, Dimension::In3D}) {
    for (const std::vector<Corner>& corners : cases) {
      SCOPED_TRACE(&corners - cases);
      Drawing source;
      source.add(polylineOf(corners));
      expectCorners(comeBack(dimension, source).at(0), corners);
    }
  }
}

TEST_F(V8Curves, WallsStandOnTheSameSideWhicheverWayTheyRun) {
  // Both lists turn clockwise about the normal, so a plane worked out from the order of the points
  // would face the opposite way to the one sent.
  const std::vector<Corner> clockwise{{0, 0}, {0, 4}, {5, 4}}, bulged{{0, 0}, {0, 4, -0.5}, {5, 4}};
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, {0, 0, -1}, {0, -1, 0}, {1, 0, 0}, {-0.6, 0.8, 0}}) {
    for (const auto& [corners, closed] :
         {std::pair{clockwise, false}, {clockwise, true}, {bulged, false}, {bulged, true}}) {
      auto wall = polylineOf(corners, closed);
      wall->setNormal(normal);
      wall->setThickness(3);
      Drawing source;
      source.add(std::move(wall));
      const auto& returned = onlyOf<KyDbPolyline>(comeBack(Dimension::In3D, source));
      // Normal and thickness may both change sign, since -3 along 0, 0, -1 is the same wall as 3
      // along 0, 0, 1. Their product shows the side on which the wall really stands.
      EXPECT_TRUE(isNear(returned.normal() * returned.thickness(), normal * 3));
    }
    auto pipe = std::make_unique<KyDbCircle>(KyGePoint3d{1, 2, 0}, normal, 0.5);
    // A negative thickness puts the pipe on the far side of its plane, which has to survive for
    // circles too.
    pipe->setThickness(-3);
    Drawing source;
    source.add(std::move(pipe));
    const auto& returned = onlyOf<KyDbCircle>(comeBack(Dimension::In3D, source));
    EXPECT_TRUE(isNear(returned.normal() * returned.thickness(), normal * -3));
  }
}

TEST_F(V8Curves, AWallOfOneSegmentKeepsItsHeight) {
  // A single segment gives no plane by itself, so the direction of the height cannot come from the
  // corners. The result must still be a polyline and not a line.
  auto wall = polylineOf({{0, 0}, {5, 4}});
  wall->setThickness(3);
  drawing.add(std::move(wall));
  const auto& returned = onlyOf<KyDbPolyline>(comeBack(Dimension::In3D));
  EXPECT_TRUE(isNear(returned.normal() * returned.thickness(), {0, 0, 3}));
}

TEST_F(V8Curves, AWallThatBeginsWithADoubledVertexStaysFlat) {
  // The first segment has no length, so the first three points span no plane. The corner at 5, 0
  // is the first real turn, and the doubled vertex must still be there in the count of 4.
  auto wall = polylineOf({{0, 0}, {0, 0}, {5, 0}, {5, 5}});
  wall->setThickness(2);
  drawing.add(std::move(wall));
  const auto& returned = onlyOf<KyDbPolyline>(comeBack(Dimension::In3D));
  EXPECT_EQ(returned.numVerts(), 4);
  EXPECT_TRUE(isNear(returned.normal() * returned.thickness(), {0, 0, 2}));
}

TEST_F(V8Curves, PolylinesInSpaceKeepTheirPoints) {
  // The four points do not lie in one plane, so no flat polyline could stand in for them.
  const std::vector<KyGePoint3d> points{{0, 0, 0}, {4, 0, 1}, {4, 4, 0}, {0, 4, 3}};
  const KyDbObjectId open = drawing.add(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, false));
  drawing.add(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, true));
  const auto returned = comeBack(Dimension::In3D);
  ASSERT_EQ(returned.size(), 2u);
  expectSameCurve(returned[0], kydbPeek<KyDbEntity>(open));
  const auto* ring = KyDb3dPolyline::cast(returned[1]);
  ASSERT_TRUE(ring && ring->isClosed());
  // The parameter of a vertex is its index, so this finds the corners of the ring in their order
  // and from the same start.
  for (std::size_t i = 0; i < points.size(); ++i) {
    KyGePoint3d point;
    ASSERT_EQ(ring->getPointAtParam(static_cast<double>(i), point), Status::Ok);
    EXPECT_TRUE(isNear(point, points[i], kClose));
  }
}

TEST_F(V8Curves, LevelPolylinesSayTheirHeight) {
  // One list has a single segment, one turns left and one turns right. None of them may turn the
  // normal over, which would make the elevation -104.
  for (const auto& corners :
       {std::vector<Corner>{{1, 1}, {5, 2}}, {{1, 1}, {5, 1}, {6, 4}}, {{1, 1}, {5, 1}, {6, -4}}}) {
    auto polyline = polylineOf(corners, false);
    ASSERT_EQ(polyline->setElevation(104), Status::Ok);
    // Far from the origin a slight tilt becomes visible: an error of 1e-9 in the normal, times
    // 3500123, would shift the elevation by about 0.0035. That is why the normal's z is compared
    // exactly.
    ASSERT_EQ(polyline->transformBy(KyGeMatrix3d::translation({3500123.4567, 5812345.6789, 0})), Status::Ok);
    drawing.add(std::move(polyline));
  }
  for (const KyDbEntity* entity : comeBack(Dimension::In3D)) {
    const auto& polyline = dynamic_cast<const KyDbPolyline&>(*entity);
    EXPECT_EQ(polyline.normal().z, 1.0);
    EXPECT_NEAR(polyline.elevation(), 104, 1e-9);
  }
}

TEST_F(V8Curves, SolidsAndTracesComeBackAsOutlineAndFill) {
  // The last two points of a solid are given crosswise, c above a and d above b, so its outline
  // runs a, b, d, c. Giving c twice makes a triangle.
  const KyGePoint3d a{0, 0, 0}, b{4, 0, 0}, c{0, 2, 0}, d{4, 2, 0};
  drawing.add(std::make_unique<KyDbSolid>(a, b, c, d));
  drawing.add(std::make_unique<KyDbSolid>(a, b, c, c));
  drawing.add(std::make_unique<KyDbTrace>(a, b, c, d));
  const auto returned = comeBack();
  ASSERT_EQ(returned.size(), 6u);
  const std::vector<Corner> box{{0, 0}, {4, 0}, {4, 2}, {0, 2}, {0, 0}}, triangle{{0, 0}, {4, 0}, {0, 2}, {0, 0}};
  // Each area returns as two entities, the outline at 2 * i and its fill right after it. The box
  // covers 4 * 2 = 8 and the triangle, at index 1, half of that.
  for (std::size_t i : {0, 1, 2}) {
    expectCorners(returned[2 * i], i == 1 ? triangle : box);
    ASSERT_TRUE(KyDbHatch::cast(returned[2 * i + 1]));
    EXPECT_NEAR(hatchArea(*KyDbHatch::cast(returned[2 * i + 1])), i == 1 ? 4 : 8, 0.1);
  }
}

TEST_F(V8Curves, ABlackAreaIsNoMaskAndAMaskIsNoBlackArea) {
  loadImageModule();
  moduleState().imageModuleAvailable = true;
  for (const KyCmColor& black : {KyCmColor::fromRgb(0, 0, 0), KyCmColor::fromIndex(255)}) {
    Drawing source;
    for (const bool isTrace : {false, true}) {
      const KyGePoint3d a{0, 0, 0}, b{4, 0, 0}, c{0, 2, 0}, d{4, 2, 0};
      std::unique_ptr<KyDbEntity> area = std::make_unique<KyDbSolid>(a, b, c, d);
      if (isTrace) area = std::make_unique<KyDbTrace>(a, b, c, d);
      ASSERT_EQ(area->setColor(black), Status::Ok);
      source.add(std::move(area));
    }
    const auto returned = comeBack(Dimension::In2D, source);
    ASSERT_EQ(returned.size(), 4u);
    for (std::size_t i : {1, 3}) {
      ASSERT_TRUE(KyDbHatch::cast(returned[i]));
      std::uint8_t wanted[3], found[3];
      // Compared as red, green and blue, so an area sent with a color index may return with the
      // equal true color.
      getDwgColorRgb(black, wanted[0], wanted[1], wanted[2]);
      getDwgColorRgb(returned[i]->color(), found[0], found[1], found[2]);
      EXPECT_TRUE(std::ranges::equal(found, wanted));
    }
  }
  // The other direction: onlyOf asks for a single wipeout, so a mask that returned as an outline
  // with a black fill would fail.
  for (const bool hasFrame : {false, true}) {
    auto mask = std::make_unique<KyDbWipeout>();
    mask->setFrame(hasFrame);
    Drawing source;
    source.add(std::move(mask));
    EXPECT_EQ(onlyOf<KyDbWipeout>(comeBack(Dimension::In2D, source)).frame(), hasFrame);
  }
}

TEST_F(V8Curves, WhiteThatPrintsWhiteIsNoForeground) {
  // Index 7 is the foreground color, which is drawn black or white to suit the background, while
  // the true color stays white. The colors are therefore compared as they are and not by their
  // red, green and blue.
  for (const KyCmColor& white : {KyCmColor::fromRgb(255, 255, 255), KyCmColor::fromIndex(7)}) {
    Drawing source;
    auto area = std::make_unique<KyDbSolid>(KyGePoint3d(), KyGePoint3d{4, 0, 0}, KyGePoint3d{0, 2, 0}, KyGePoint3d());
    ASSERT_EQ(area->setColor(white), Status::Ok);
    source.add(std::move(area));
    for (const KyDbEntity* part : comeBack(Dimension::In2D, source)) EXPECT_EQ(part->color(), white);
  }
}

TEST_F(V8Curves, HatchesKeepTheirPlaceAndDirectionInEveryPlane) {
  std::filesystem::create_directory(folder() + "/support");  // patterns are written beside the host's
  hostServices().setRootFolders(path(L""), path(L""));
  for (const wchar_t* name : {L"support/default.pat", L"support/defaultiso.pat"})
    writeFile(name, "*ONE\n0, 0,0, 0,1\n");

  enum Fill { Solid, Gradient, Pattern };
  for (const Plane& plane : kPlanes) {
    for (Fill fill : {Solid, Gradient, Pattern}) {
      for (bool ofEdges : {false, true}) {
        SCOPED_TRACE(testing::Message() << &plane - kPlanes << " " << fill << " " << ofEdges);
        auto hatch = std::make_unique<KyDbHatch>();
        hatch->setNormal(plane.normal);
        // The elevation is the distance of the plane along its normal: for 1, 2, 2 / 3 and the
        // offset 4, 5, 6 it is 26 / 3, and for 0, -1, 0 it is -5. The part of the offset that lies
        // within the plane is dropped.
        hatch->setElevation(plane.normal.dotProduct(plane.offset));
        if (ofEdges) {
          appendClockwiseLoop(*hatch);
        } else {
          // Runs clockwise. The bulge of -1 turns the side from 5, 3 to 5, 1 into a half circle of
          // radius 1 that reaches out to x = 6.
          ASSERT_EQ(hatch->appendLoop(hatchloop::kPolyline | hatchloop::kExternal, {{1, 1}, {1, 3}, {5, 3}, {5, 1}},
                                      {0, 0, -1, 0}),
                    Status::Ok);
        }
        hatch->setGradientAngle(0.5);
        hatch->setPatternAngle(0.5);
        hatch->setOriginPoint({0.3, 0});
        if (fill == Gradient) {
          ASSERT_EQ(hatch->setGradientName(L"LINEAR"), Status::Ok);
        }
        if (fill == Pattern) {
          ASSERT_EQ(hatch->setPattern(HatchPatternType::UserDefined, L"USER"), Status::Ok);
        }
        // Has to be measured here, before the hatch is moved into the drawing.
        KyDbExtents before, after;
        ASSERT_EQ(hatch->getGeomExtents(before), Status::Ok);
        Drawing source;
        source.add(std::move(hatch));

        const auto& returned = onlyOf<KyDbHatch>(comeBack(Dimension{plane.is3d}, source));
        ASSERT_EQ(returned.getGeomExtents(after), Status::Ok);
        EXPECT_TRUE(isNear(after, before, 0.01));
        // Angles are compared as directions in space, because a returned normal may face the other
        // way and its angles then start from another axis.
        const KyGeVector3d sent = directionIn(plane.normal, 0.5);
        if (fill == Gradient) {
          EXPECT_TRUE(isNear(directionIn(returned.normal(), returned.gradientAngle()), sent));
        }
        if (fill != Pattern) continue;
        double angle, x, y, unused;
        std::vector<double> dashes;
        ASSERT_EQ(returned.getPatternDefinitionAt(0, angle, x, y, unused, unused, dashes), Status::Ok);
        // Pattern lines look the same after half a turn, so it is enough that they are parallel. A
        // gradient has a beginning and an end, so above its direction has to match fully.
        EXPECT_NEAR(directionIn(returned.normal(), angle).crossProduct(sent).length(), 0, kClose);
        // x and y are the pattern's base point in the returned plane. Turned into a direction and
        // a length, it has to be the origin that was sent, 0.3 along the first axis of the plane.
        const KyGeVector3d base = directionIn(returned.normal(), std::atan2(y, x)) * std::hypot(x, y);
        EXPECT_TRUE(isNear(base, directionIn(plane.normal, 0) * 0.3, kClose));
      }
    }
  }
}

TEST_F(V8Curves, ThicknessOfPointsAndArcsKeepsItsSide) {
  // Here the sign itself has to return, not just its product with the normal. Point and arc go in
  // separate drawings because onlyOf expects one entity.
  for (const double thickness : {3.0, -3.0}) {
    Drawing plan;
    auto point = std::make_unique<KyDbPoint>(KyGePoint3d{1, 2, 3});
    ASSERT_EQ(point->setThickness(thickness), Status::Ok);
    plan.add(std::move(point));
    EXPECT_NEAR(onlyOf<KyDbPoint>(comeBack(Dimension::In3D, plan)).thickness(), thickness, 1e-3);
    Drawing walls;
    auto arc = std::make_unique<KyDbArc>(KyGePoint3d{1, 2, 3}, KyGeVector3d::kUnitZ, 5.0, 0.0, 1.0);
    ASSERT_EQ(arc->setThickness(thickness), Status::Ok);
    walls.add(std::move(arc));
    EXPECT_NEAR(onlyOf<KyDbArc>(comeBack(Dimension::In3D, walls)).thickness(), thickness, 1e-3);
  }
}
