/*
 * Tests how closed outlines of several components, with their fills and masks, pass between host
 * entities and V7 elements. A case exports an entity or fills an MsV7ComplexShape from a hatch,
 * imports the element in most cases, and compares points, extents, widths or areas with the
 * source. expectClosed checks the rule that binds the components: they form one ring without gaps.
 * Where a case depends on a 2D or 3D file, useFile comes before the conversions. Element
 * coordinates are a thousand times those of the drawing, so a tolerance on an element means far
 * less than the same number on an entity.
 */
#include "v7/geometry/complex_shape.h"

#include <numbers>

#include "core/session/module_state.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/runtime/rx.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/images.h"
#include "tests/support/v7_conversion.h"
#include "v7/fills/filled_hatch.h"

namespace {

struct V7ComplexShape : V7Conversion {
  // As the entity's own outline runs: at the vertices and in the middle of each segment.
  static void expectSameCourse(const KyDbCurve& expected, const KyDbCurve& actual, int segments, bool is3D) {
    // Five segments are sampled at 0, 0.5, 1 and so on up to 4.5. The halves matter: an arc
    // replaced by its chord would still agree at the vertices. A failed ASSERT leaves just this
    // helper, and the calling test runs on.
    for (int i = 0; i < 2 * segments; ++i) {
      KyGePoint3d a, b;
      ASSERT_EQ(expected.getPointAtParam(i / 2.0, a), Status::Ok);
      ASSERT_EQ(actual.getPointAtParam(i / 2.0, b), Status::Ok);
      EXPECT_TRUE(isNear(b, {a.x, a.y, is3D ? a.z : 0.0}, 2 * kOneUnit)) << "at " << i / 2.0;
    }
  }
  static std::vector<int> typesOf(const MsV7Element& element) {
    std::vector<int> types;
    for (std::size_t i = 0; i < element.getChildCount(); ++i) types.push_back(element.getChild(i)->getType());
    return types;
  }
  // Each component begins where the one before it ends.
  static void expectClosed(const MsV7Element& element) {
    const std::size_t count = element.getChildCount();
    // Without components the loop below would have nothing to compare and the check would pass.
    ASSERT_GT(count, 0u);
    for (std::size_t i = 0; i < count; ++i) {
      KyGePoint3d end, start;
      ASSERT_TRUE(MsV7GrElement::cast(element.getChild(i))->getEndPoint(end));
      // The index wraps round, so the last component has to end where the first begins, and a lone
      // component has to close on itself. The tolerance is in element units: 0.01 is a
      // hundred-thousandth of a drawing unit.
      ASSERT_TRUE(MsV7GrElement::cast(element.getChild((i + 1) % count))->getStartPoint(start));
      EXPECT_TRUE(isNear(start, end, 0.01)) << "behind component " << i;
    }
  }
};

// Builds the outline shared by several tests: three straight segments and two arcs at elevation 2
// in the plane of the given normal. It checks with EXPECT because ASSERT returns without a value
// and so does not compile in a function that returns one.
KyDbPolyline roundedBox(const KyGeVector3d& normal) {
  KyDbPolyline box;
  EXPECT_EQ(box.setNormal(normal), Status::Ok);
  EXPECT_EQ(box.setElevation(2), Status::Ok);
  // A bulge belongs to the segment that starts at its vertex. So the course is line, line, arc,
  // line, and at last a half circle (bulge -1) from (1, 3) back to (1, 0), with radius 1.5.
  const std::pair<KyGePoint2d, double> vertices[] = {
      {{1, 0}, 0}, {{5, 0}, 0}, {{5, 3}, 0.5}, {{2, 4}, 0}, {{1, 3}, -1}};
  for (const auto& [point, bulge] : vertices) EXPECT_EQ(box.addVertexAt(box.numVerts(), point, bulge), Status::Ok);
  EXPECT_EQ(box.setClosed(true), Status::Ok);
  return box;
}

}  // namespace

TEST_F(V7ComplexShape, ArcsOfAPolylineStayBesideTheirLinesInAnyPlane) {
  for (bool is3D : {false, true}) {
    useFile(is3D, {5000, -300, 0});
    for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, KyGeVector3d{0.6, 0, 0.8}}) {
      if (!is3D && std::abs(normal.z) != 1) continue;  // seen from the side an arc is none
      const KyDbPolyline box = roundedBox(normal);
      std::unique_ptr<MsV7Element> element = reread(*exported(box));
      ASSERT_EQ(element->getType(), v7::type::kComplexShape);
      // The first two lines share one line string (4), the arcs stand alone (16), and the line
      // between them is a line string too: five segments, four components.
      EXPECT_EQ(typesOf(*element), (std::vector<int>{4, 16, 4, 16}));
      expectClosed(*element);
      // The import has to give five segments again, although two of them travelled in one
      // component; otherwise the params would no longer match.
      expectSameCourse(box, *imported<KyDbPolyline>(*element), 5, is3D);
    }
  }
}

TEST_F(V7ComplexShape, LongOutlinesRunThroughSeveralLineStrings) {
  std::vector<KyGePoint3d> points;
  for (int i = 0; i < 150; ++i) {
    // 150 steps of pi / 75 make one full turn without repeating the first point, so closing the
    // polyline adds the last segment. The height swings twice per turn, which keeps the 3D
    // polyline out of any single plane.
    const double angle = i * std::numbers::pi / 75;
    points.push_back({9 * std::cos(angle), 9 * std::sin(angle), std::sin(2 * angle)});
  }
  KyDbPolyline flat;
  for (const KyGePoint3d& p : points) ASSERT_EQ(flat.addVertexAt(flat.numVerts(), {p.x, p.y}), Status::Ok);
  ASSERT_EQ(flat.setClosed(true), Status::Ok);
  for (bool is3D : {false, true}) {
    useFile(is3D);
    std::unique_ptr<MsV7Element> element = exported(flat);
    // The same outline needs one component more in 3D, where a vertex has three coordinates
    // instead of two and fewer fit into one line string.
    EXPECT_EQ(element->getChildCount(), is3D ? 3u : 2u);
    expectClosed(*element);
    element = exported(KyDb3dPolyline(Polyline3dType::Simple, points, true));
    ASSERT_TRUE(element);
    expectClosed(*element);
    std::vector<KyGePoint3d> vertices;
    ASSERT_TRUE(static_cast<const MsV7GrElement&>(*element).appendVertices(vertices));
    EXPECT_GE(vertices.size(), 150u);
  }
}

TEST_F(V7ComplexShape, WidthsStayWithTheirSegments) {
  KyDbPolyline box = roundedBox({0, 0, 1});
  // Each segment gets its own pair, such as 0.2 to 0.25 for segment 2, so a width that slips to a
  // neighbour is noticed.
  for (int i = 0; i < 5; ++i) ASSERT_EQ(box.setWidthsAt(i, 0.1 * i, 0.1 * i + 0.05), Status::Ok);
  ASSERT_EQ(box.setWidthsAt(4, 0.5, 90), Status::Ok);  // wider than its arc
  std::unique_ptr<MsV7Element> element = reread(*exported(box));
  // With widths the first two lines no longer share a line string. Each becomes a line (3) of its
  // own, which can carry its own start and end width.
  EXPECT_EQ(typesOf(*element), (std::vector<int>{3, 3, 16, 3, 16}));
  auto again = imported<KyDbPolyline>(*element);
  for (int i = 0; i < 5; ++i) {
    double start, end;
    ASSERT_EQ(again->getWidthsAt(i, start, end), Status::Ok);
    EXPECT_NEAR(start, i == 4 ? 0.5 : 0.1 * i, 1e-6);
    // The last arc has radius 1.5, and its end width of 90 comes back as 3.0, the diameter: at
    // that width the inner edge has just reached the centre.
    EXPECT_NEAR(end, i == 4 ? 3.0 : 0.1 * i + 0.05, 1e-3);
  }
}

TEST_F(V7ComplexShape, HatchLoopsOfEveryKindOfEdgeFillTheSameArea) {
  const double pi = std::numbers::pi;
  // A line, half a circle, a line and a spline, given clockwise and out of order.
  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  // Curve and edge type go into parallel arrays, so both have to be appended together to keep
  // their indexes in step.
  const auto add = [&](KyGeCurvePtr edge, HatchEdgeType type) {
    edges.append(std::move(edge));
    types.append(type);
  };
  add(std::make_shared<KyGeLineSeg2d>(KyGePoint2d{1, 0}, KyGePoint2d{1, 4}), HatchEdgeType::Line);
  add(std::make_shared<KyGeLineSeg2d>(KyGePoint2d{5, 4}, KyGePoint2d{5, 0}), HatchEdgeType::Line);
  // Clockwise from angle pi to 2 pi, this runs from (1, 4) over the top at (3, 6) to (5, 4). It
  // links the two lines above, the second of which does not start where the first ends; the
  // conversion has to sort this out.
  add(std::make_shared<KyGeCircArc2d>(KyGePoint2d{3, 4}, 2.0, pi, 2 * pi, KyGeVector2d{1, 0}, true),
      HatchEdgeType::CircularArc);
  // The knots run from 5 to 7, so code that takes a spline's range to be 0 to 1 fails here. The
  // curve leads from (5, 0) back to (1, 0) and bends into the area.
  add(std::make_shared<KyGeNurbCurve2d>(3, KyGeKnotVector({5, 5, 5, 5, 7, 7, 7, 7}),
                                        std::vector<KyGePoint2d>{{5, 0}, {4, 1}, {2, 1}, {1, 0}}, false),
      HatchEdgeType::Spline);
  for (bool is3D : {false, true}) {
    useFile(is3D, {0, 700, 0});
    for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, KyGeVector3d{0, 0.6, 0.8}}) {
      if (!is3D && std::abs(normal.z) != 1) continue;
      KyDbHatch hatch;
      ASSERT_EQ(hatch.setNormal(normal), Status::Ok);
      ASSERT_EQ(hatch.setElevation(is3D ? 3 : 0), Status::Ok);
      ASSERT_EQ(hatch.appendLoop(hatchloop::kExternal, edges, types), Status::Ok);
      // The shape is built for the same dimension as the file set by useFile.
      MsV7ComplexShape shape(is3D);
      ASSERT_TRUE(fill(shape, hatch));
      expectClosed(shape);
      const KyDbObjectIdArray& ids = importAll(*reread(shape));
      ASSERT_EQ(ids.length(), 2);  // the outline and its solid fill, in one colour
      auto again = Drawing::read<KyDbHatch>(ids[1]);
      ASSERT_TRUE(again);
      EXPECT_TRUE(again->isSolidFill());
      KyDbExtents expected, box;
      ASSERT_EQ(hatch.getGeomExtents(expected), Status::Ok);
      ASSERT_EQ(again->getGeomExtents(box), Status::Ok);
      EXPECT_TRUE(isNear(box, expected, 0.01));
      // The square of 16 and the half disc of 2 pi, less the 2.1 that the spline cuts off, give
      // about 20.18. Extents alone would miss a wrongly bent spline, since it lies inside the box.
      EXPECT_NEAR(hatchArea(*again), hatchArea(hatch), 0.1);
    }
  }
}

TEST_F(V7ComplexShape, AHoleStaysAHole) {
  KyGeCurveArray ring;
  // A full circle is a loop with a single edge, closed in itself.
  ring.append(std::make_shared<KyGeCircArc2d>(KyGePoint2d{5, 5}, 2.0));
  KyGeEdgeTypeArray types;
  types.append(HatchEdgeType::CircularArc);
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, KyGeVector3d{0, 0.6, 0.8}}) {
    // Just the tilted normal has a y part, so it alone runs in a 3D file; the two upright ones
    // stay in 2D.
    useFile(normal.y != 0);
    KyDbHatch hatch;
    ASSERT_EQ(hatch.setNormal(normal), Status::Ok);
    ASSERT_EQ(hatch.appendLoop(hatchloop::kExternal, {{0, 0}, {10, 0}, {10, 10}, {0, 10}}, {}), Status::Ok);
    ASSERT_EQ(hatch.appendLoop(hatchloop::kDefault, ring, types), Status::Ok);
    // The source is checked first: 100 - 4 pi is about 87.43. If the helper ignored holes, source
    // and result could agree at 100 and the comparison below would prove nothing.
    ASSERT_NEAR(hatchArea(hatch), 100 - 4 * std::numbers::pi, 0.2);
    MsV7ComplexShape shape(file().is3D());
    ASSERT_TRUE(fill(shape, hatch));
    const KyDbObjectIdArray& ids = importAll(*reread(shape));
    ASSERT_EQ(ids.length(), 2);
    EXPECT_NEAR(hatchArea(*Drawing::read<KyDbHatch>(ids[1])), hatchArea(hatch), 0.2);
  }
}

TEST_F(V7ComplexShape, WipeoutsHideWithTheColourOfTheBackgroundAndComeBack) {
  loadImageModule();
  setImageModuleAvailable(true);
  for (bool hasFrame : {false, true}) {
    for (int corners : {4, 120}) {
      useFile(true);
      KyDbWipeout wipeout;
      ASSERT_EQ(wipeout.setOrientation({1, 2, 3}, {4, 0, 0}, {0, 2.4, 3.2}), Status::Ok);
      KyArray<KyGePoint2d> clip;
      for (int i = 0; i < corners; ++i) {
        const double angle = i * 2 * std::numbers::pi / corners;
        // Clip coordinates are relative to the middle of the image and reach from -0.5 to 0.5.
        // Both corner counts are multiples of four, so both polygons touch all four sides and have
        // the same extents.
        clip.append({std::cos(angle) / 2, std::sin(angle) / 2});
      }
      ASSERT_EQ(wipeout.setClipPolygon(KyDbRasterImage::kPolygon, clip), Status::Ok);
      ASSERT_EQ(wipeout.setFrame(hasFrame), Status::Ok);
      ASSERT_EQ(wipeout.setColorIndex(1), Status::Ok);
      std::unique_ptr<MsV7Element> element = exported(wipeout);
      ASSERT_TRUE(element);
      // Four corners fit into a single shape, while 120 need several components.
      EXPECT_EQ(element->getType(), corners == 4 ? v7::type::kShape : v7::type::kComplexShape);
      const auto& shape = static_cast<const MsV7GrElement&>(*element);
      // Without a frame the outline takes the background colour 255 and so stays unseen; with a
      // frame it must not. The fill has colour 255 in both cases.
      EXPECT_EQ(shape.getColor() == 255, !hasFrame);
      ASSERT_EQ(shape.getFillLinkages().size(), 1u);
      EXPECT_EQ(static_cast<const MsV7FilledHatch&>(*shape.getFillLinkages()[0]).getFillColor(), 255);
      // The image spans (4, 0, 0) and (0, 2.4, 3.2) from (1, 2, 3), so its far corner is (5, 4.4,
      // 6.2), here times 1000.
      EXPECT_TRUE(
          isNear({element->getRangeLow(), element->getRangeHigh()}, {{1000, 2000, 3000}, {5000, 4400, 6200}}, 2));

      const auto returned = imported<KyDbWipeout>(*reread(*element));
      EXPECT_EQ(returned->frame(), hasFrame);
      KyDbExtents box;
      ASSERT_EQ(returned->getGeomExtents(box), Status::Ok);
      EXPECT_TRUE(isNear(box, {{1, 2, 3}, {5, 4.4, 6.2}}, 2 * kOneUnit));
    }
  }
}

TEST_F(V7ComplexShape, AMaskLiesBelowAnOutlineThatNoFrameCanShow) {
  loadImageModule();
  setImageModuleAvailable(true);
  KyDbPolyline wide;
  for (const KyGePoint2d& corner : {KyGePoint2d{1, 1}, {5, 1}, {4, 3}}) (void)wide.addVertexAt(wide.numVerts(), corner);
  ASSERT_EQ(wide.setClosed(true), Status::Ok);
  ASSERT_EQ(wide.setConstantWidth(0.3), Status::Ok);
  const KyDbCircle circle({3, 4, 0}, KyGeVector3d::kUnitZ, 2);
  const KyDbPolyline box = roundedBox(KyGeVector3d::kUnitZ);
  for (const KyDbEntity* outline : std::initializer_list<const KyDbEntity*>{&wide, &circle, &box}) {
    for (const bool isSeen : {true, false}) {
      useFile(false);
      std::unique_ptr<MsV7Element> element = exported(*outline);
      auto& shape = static_cast<MsV7GrElement&>(*element);
      // In the background colour the outline itself has nothing to show, and the import gives the
      // mask alone.
      shape.setColor(isSeen ? 3 : kBackgroundColor);
      setSolidFill(shape, kBackgroundColor);
      const KyDbObjectIdArray& ids = importAll(*reread(shape));
      ASSERT_EQ(ids.length(), isSeen ? 2 : 1);
      // The mask has to come first, so that the outline created after it is drawn on top.
      const auto mask = Drawing::read<KyDbWipeout>(ids[0]);
      ASSERT_TRUE(mask);
      EXPECT_FALSE(mask->frame());
      KyDbExtents expected, covered;
      ASSERT_EQ(outline->getGeomExtents(expected), Status::Ok);
      ASSERT_EQ(mask->getGeomExtents(covered), Status::Ok);
      // Half of the width 0.3 is 0.15, so along the sides a mask that follows the centre line of
      // the wide polyline still passes.
      EXPECT_TRUE(isNear(covered, expected, 0.2));
      if (isSeen) EXPECT_EQ(Drawing::read<KyDbEntity>(ids[1])->isA(), outline->isA());
    }
  }
}

TEST_F(V7ComplexShape, PolylineLoopsAndSplinesOfManyPolesBecomeSimplerComponents) {
  KyDbHatch hatch;
  ASSERT_EQ(hatch.setNormal({0, 0, -1}), Status::Ok);
  ASSERT_EQ(hatch.appendLoop(hatchloop::kExternal, std::vector<KyGePoint2d>{{3, 4}, {6, 4}, {6, 8}}, {0, 0.5, 0}),
            Status::Ok);
  MsV7ComplexShape shape(false);
  ASSERT_TRUE(fill(shape, hatch));
  // The closing segment meets the first line at (3, 4) but stays a component of its own, because
  // the components begin at the loop's first vertex.
  EXPECT_EQ(typesOf(shape), (std::vector<int>{4, 16, 4}));
  expectClosed(shape);
  KyGePoint3d first;
  ASSERT_TRUE(MsV7GrElement::cast(shape.getChild(0))->getStartPoint(first));
  // With the normal pointing down, the x axis of the hatch plane is mirrored: (3, 4) lies at (-3,
  // 4) in the world.
  EXPECT_TRUE(isNear(first, {-3000, 4000, 0}, 1.0));

  std::vector<KyGePoint2d> poles;
  std::vector<double> knots{0};
  for (int i = 0; i < 102; ++i) {
    poles.push_back({std::cos(i * 2 * std::numbers::pi / 101), std::sin(i * 2 * std::numbers::pi / 101)});
    // Together with the extra knot at either end this gives 104 knots: 102 poles plus degree 1
    // plus 1. Pole 101 falls on pole 0 after a full turn, so the single edge closes the loop.
    knots.push_back(i);
  }
  knots.push_back(101);
  KyGeCurveArray edges;
  edges.append(std::make_shared<KyGeNurbCurve2d>(1, KyGeKnotVector(knots), poles, false));
  KyGeEdgeTypeArray types;
  types.append(HatchEdgeType::Spline);
  KyDbHatch ring;
  ASSERT_EQ(ring.appendLoop(hatchloop::kExternal, edges, types), Status::Ok);
  MsV7ComplexShape stroked(false);
  ASSERT_TRUE(fill(stroked, ring));
  // A spline with this many poles is expected as line strings. The loop also passes for a shape
  // without children, which expectClosed then rejects.
  for (std::size_t i = 0; i < stroked.getChildCount(); ++i) EXPECT_EQ(stroked.getChild(i)->getType(), 4);
  expectClosed(stroked);
}
