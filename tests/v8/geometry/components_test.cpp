// Single wrappers, without a file: their ranges, and hatch loops that become components and loops again.
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/module_fixture.h"
#include "tests/v8/geometry/hatch_loops.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"
#include "v8/geometry/arc.h"
#include "v8/geometry/bspline_curve.h"
#include "v8/geometry/complex_chain.h"
#include "v8/geometry/ellipse.h"
#include "v8/geometry/hatch_components.h"
#include "v8/geometry/line.h"
#include "v8/geometry/shape.h"

namespace {

using Numbers = std::array<std::int64_t, 3>;
using V8Components = ModuleFixture;

// Tests single geometry wrappers without a file on disk: the integer ranges they compute, and the
// way between host entities, their components and hatch loops. Entities are converted by
// fromDwgEntity() or the hatch function inside an export context where one is needed, and the
// wrappers are then asked for their children or turned back into a hatch. Areas and extents are
// compared, since the pieces of a loop may differ while the outline is the same. This helper
// returns an owned line, ready to be handed to a complex element as a child.
std::unique_ptr<MsLine> line(const KyGePoint3d& start, const KyGePoint3d& end, bool is3d = false) {
  auto made = std::make_unique<MsLine>(is3d);
  made->setStartPoint(start);
  made->setEndPoint(end);
  return made;
}

void expectRange(MsGrElement&& element, const Numbers& low, const Numbers& extent) {
  // Computes the range and stores it in the element; range() below reads what was stored, so this
  // has to come first.
  element.getRange();
  EXPECT_EQ(element.range().low, low);
  EXPECT_EQ(element.range().extent, extent);
}

}  // namespace

TEST_F(V8Components, RangesAreWholeUnitsAroundTheGeometry) {
  expectRange(std::move(*line({0, 0, 0}, {10, 0, 0}, true)), {0, 0, 0}, {11, 1, 1});
  auto wide = line({0, 0, 0}, {10, 4, 0});
  wide->setStartWidth(100);
  // Half the width is added on each side: from -50 over 10 + 100 = 110 units in x and 4 + 100 =
  // 104 in y. The thin line before has one unit more than its length instead.
  expectRange(std::move(*wide), {-50, -50, 0}, {110, 104, 0});

  MsShape2D shape;
  shape.appendVertex({-1.5, 2.5, 0});
  shape.appendVertex({3.5, 4.5, 0});
  // The low corner loses its fraction towards zero, so -1.5 becomes -1 and 2.5 becomes 2. The
  // extents are the sizes plus one: 5 + 1 and 2 + 1.
  expectRange(std::move(shape), {-1, 2, 0}, {6, 3, 0});

  MsArc2D circle;
  circle.setGeometry({.center = {}, .primary = 10, .secondary = 10});
  expectRange(std::move(circle), {-10, -10, 0}, {21, 21, 0});
  MsEllipse3D ellipse;
  ellipse.setGeometry({.center = {5, 5, 5}, .primary = 10.7, .is3D = true});
  // The primary radius reaches out in all three directions, whatever the plane. The numbers fit a
  // radius cut to 10: 5 - 10 = -5, and 20 across.
  expectRange(std::move(ellipse), {-5, -5, -5}, {20, 20, 20});
}

TEST_F(V8Components, HatchLoopsBecomeComponentsThatCoverTheSameArea) {
  const std::pair<KyGeVector3d, bool> planes[] = {{{0, 0, 1}, false}, {{0, 0, -1}, false}, {{1, 2, -2}, true}};
  for (const auto& [normal, is3d] : planes) {
    for (int form : {0, 1, 2}) {  // edges, edges of a gradient, a polyline
      // Makes one number out of both loop variables, different for each combination: the tilted
      // plane gives -20, -19 and -18.
      SCOPED_TRACE(form + normal.z * 10);
      KyDbHatch hatch;
      hatch.setNormal(normal);
      hatch.setElevation(is3d ? 7 : 0);
      hatch.setIsGradient(form == 1);
      if (form < 2) appendClockwiseLoop(hatch);
      if (form == 2) {
        ASSERT_EQ(hatch.appendLoop(hatchloop::kPolyline, {{1, 1}, {5, 1}, {5, 3}, {1, 3}}, {0, 1, 0, 0}), Status::Ok);
      }
      MsComplexShape shape(is3d);
      shape.setColor(5);
      bool clockwise;
      ASSERT_EQ(convertHatchLoopsDwg2Dgn(shape, hatch, 0, clockwise), Status::Ok);
      // The loop runs clockwise for both forms with edges, but it is reported only for the
      // gradient. The caller then has to reverse the components itself, as the next line does.
      EXPECT_EQ(clockwise, form == 1);
      if (clockwise) shape.reverseComponentOrder();
      // The polyline has four sides, of which the second is an arc. The two straight sides after
      // the arc share one component, which leaves three.
      ASSERT_EQ(shape.getChildCount(), form == 2 ? 3u : 4u);
      for (std::size_t i = 0; i < shape.getChildCount(); ++i) {
        // No component may leave a gap to its neighbour, as the components have to form one closed
        // outline.
        EXPECT_FALSE(getComponentGap(shape, i)) << i;
        EXPECT_EQ(MsGrElement::cast(shape.getChild(i))->getColor(), 5u);
      }

      KyDbHatch again;
      // Flat shapes go back into a hatch with its default normal, even if the original looked
      // down.
      if (is3d) again.setNormal(normal);
      MsHatchLoop unused;
      ASSERT_EQ(shape.getHatchLoopCurves(again, unused), Status::Ok);
      KyDbExtents before, after;
      ASSERT_EQ(hatch.getGeomExtents(before), Status::Ok);
      ASSERT_EQ(again.getGeomExtents(after), Status::Ok);
      EXPECT_TRUE(isNear(after, before, 0.01));
      // The flag has done its work in the conversion; without it the original is measured as an
      // ordinary hatch.
      hatch.setIsGradient(false);
      EXPECT_NEAR(hatchArea(again), hatchArea(hatch), 0.05);
    }
  }
}

TEST_F(V8Components, AWholeEllipseBoundsItsArea) {
  for (const bool is3d : {false, true}) {
    // All three pairs have the product 4, so each area is about 12.57, also when the secondary
    // radius is the longer one.
    for (const auto& [primary, secondary] : {std::pair{2.0, 2.0}, {4.0, 1.0}, {1.0, 4.0}}) {
      MsEllipse ellipse(is3d);
      // In 3D the ellipse stands upright: the normal is the x axis and the cross product below
      // makes its y direction (0, 0, 1).
      const KyGeVector3d x = is3d ? KyGeVector3d{0, 1, 0} : KyGeVector3d{1, 0, 0},
                         normal{is3d ? 1.0 : 0.0, 0, !is3d * 1.0};
      ellipse.setGeometry({.center = {10, 20, is3d * 5.0},
                           .x = x,
                           .y = normal.crossProduct(x),
                           .primary = primary,
                           .secondary = secondary,
                           .is3D = is3d});
      KyDbHatch hatch;
      hatch.setNormal(normal);
      MsHatchLoop unused;
      ASSERT_EQ(ellipse.getHatchLoopCurves(hatch, unused), Status::Ok);
      EXPECT_NEAR(hatchArea(hatch), kPi * primary * secondary, 0.1);
      // The elevation is the distance of the centre along the normal, which is its x of 10 for the
      // upright ellipse.
      EXPECT_EQ(hatch.elevation(), is3d ? 10 : 0);
      std::vector<KyGeLineSeg2d> pieces;
      ellipse.strokeToSegments(pieces, normal, 0);
      ASSERT_EQ(pieces.size(), 6u);
      // The last stroke has to end at the first point, or the outline would leave an opening.
      EXPECT_TRUE(pieces.back().endPoint().isEqualTo(pieces.front().startPoint()));
    }
  }
}

TEST_F(V8Components, AFaceBecomesItsOutline) {
  KyDbDatabase drawing;
  MsDatabase file;
  const MsTransContext context(&drawing, &file, TransDirection::Export, nullptr);
  const KyGePoint3d a{0, 0, 1}, b{4, 0, 1}, c{4, 2, 3}, d{0, 2, 3};
  for (const bool isTriangle : {false, true}) {
    // A triangular face repeats its third corner as the fourth. The repeat must not become a
    // vertex: 3 corners and the closing point make 4, against 5 for a quadrilateral.
    const KyDbFace face(a, b, c, isTriangle ? c : d);
    MsShape3D shape;
    bool handled = false;
    ASSERT_EQ(shape.fromDwgEntity(&face, handled), Status::Ok);
    EXPECT_TRUE(handled);
    ASSERT_EQ(shape.getVertexCount(), isTriangle ? 4u : 5u);
    EXPECT_EQ(shape.getVertexAt(shape.getVertexCount() - 1), shape.getVertexAt(0));
  }
}

TEST_F(V8Components, AnExportedShapeKnowsHowManyComponentsItNeeds) {
  KyDbDatabase drawing;
  MsDatabase file;
  const MsTransContext context(&drawing, &file, TransDirection::Export, nullptr);
  KyDbPolyline outline;
  int index = 0;
  for (const KyGePoint2d& point : {KyGePoint2d{0, 0}, {40, 0}, {40, 20}}) {
    // The bulge at vertex 1 belongs to the side from there to vertex 2. With the closing side this
    // gives line, arc, line, hence three components.
    ASSERT_EQ(outline.addVertexAt(index, point, index == 1 ? 0.5 : 0.0), Status::Ok);  // an arc between two lines
    ++index;
  }
  outline.setClosed(true);
  MsComplexShape shape(false);
  bool handled = false;
  ASSERT_EQ(shape.fromDwgEntity(&outline, handled), Status::Ok);
  EXPECT_EQ(shape.getExpectedComponentCount(), 3u);
  EXPECT_TRUE(shape.isComplete());
  shape.removeChildAt(1);
  EXPECT_FALSE(shape.isComplete());
  // If a component is dropped on purpose, the expected number has to follow, or the shape would
  // stay incomplete.
  EXPECT_EQ(shape.decrementExpectedComponentCount(), 2u);
  EXPECT_TRUE(shape.isComplete());

  MsComplexShape read(false);  // of which nobody said what it needs
  read.addChild(line({0, 0, 0}, {4, 0, 0}));
  // The expected number is 0 here and stays there instead of wrapping around. A shape without a
  // known number is never complete, although it has a child.
  EXPECT_EQ(read.decrementExpectedComponentCount(), 0u);
  EXPECT_FALSE(read.isComplete());
}

TEST_F(V8Components, AnExportedSplineIsMadeOfPolesKnotsAndWeights) {
  KyDbDatabase drawing;
  MsDatabase file;
  const MsTransContext context(&drawing, &file, TransDirection::Export, nullptr);
  const std::vector<KyGePoint3d> poles{{0, 0, 0}, {2, 5, 0}, {4, -3, 0}, {7, 1, 0}, {9, 6, 0}};
  // Degree 3 and five poles need 5 + 3 + 1 = 9 knots. Poles and knots are a component each, and
  // the weights add a third for the rational spline alone.
  const std::vector<double> knots{0, 0, 0, 0, 0.3, 1, 1, 1, 1}, weights{1, 2, 1, 3, 1};
  for (const bool isRational : {false, true}) {
    const KyDbSpline spline(3, isRational, false, false, poles, knots, isRational ? weights : std::vector<double>());
    MsBSplineCurve curve(false);
    bool handled = false;
    ASSERT_EQ(curve.fromDwgEntity(&spline, handled), Status::Ok);
    EXPECT_EQ(curve.getExpectedComponentCount(), isRational ? 3u : 2u);
    EXPECT_TRUE(curve.isComplete());
  }
}

TEST_F(V8Components, AShapeClosesItsLoopAndAChainSaysThatItDoesNot) {
  MsComplexChain chain(false);
  MsComplexShape shape(false);
  // The list names the base type because the two addresses have different types, from which the
  // loop could not deduce one.
  for (MsComplexElement* element : std::initializer_list<MsComplexElement*>{&chain, &shape}) {
    element->addChild(line({0, 0, 0}, {4, 0, 0}));
    element->addChild(line({4, 0, 0}, {4, 4, 0}));
  }
  // The hole flag has no effect on the loop type: the shape still gives a default loop below.
  shape.setHole(true);
  KyDbHatch hatch;
  MsHatchLoop unused;
  ASSERT_EQ(chain.getHatchLoopCurves(hatch, unused), Status::Ok);
  ASSERT_EQ(shape.getHatchLoopCurves(hatch, unused), Status::Ok);
  EXPECT_EQ(hatch.loopTypeAt(0), hatchloop::kNotClosed);
  EXPECT_EQ(hatch.loopTypeAt(1), hatchloop::kDefault);

  std::vector<KyGeLineSeg2d> open, closed;
  chain.strokeToSegments(open, KyGeVector3d::kUnitZ, 0);
  shape.strokeToSegments(closed, KyGeVector3d::kUnitZ, 0);
  EXPECT_EQ(open.size(), 2u);
  // The two lines leave the way from (4, 4) back to the origin open. The shape adds that third
  // segment, the chain does not.
  EXPECT_EQ(closed.size(), 3u);
}
