// Arcs, ellipses and splines of a drawing into a design file and back.
#include <numbers>

#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "tests/support/v7_export.h"
#include "v7/geometry/bspline_components.h"

using V7Curves = V7Conversion;

namespace {

// Seven poles in the plane z = 0. A cubic spline over them needs 7 + 3 + 1 = 11 knots, so a change
// here must be carried into the knot and weight lists below.
const std::vector<KyGePoint3d> kPoles{{0, 0, 0}, {2, 5, 0}, {4, -3, 0}, {7, 1, 0}, {9, 6, 0}, {12, 2, 0}, {13, 7, 0}};

// Start, middle and end.
std::vector<KyGePoint3d> pointsOn(const KyDbCurve& curve) {
  double start, end;
  EXPECT_EQ(curve.startParam(start), Status::Ok);
  EXPECT_EQ(curve.endParam(end), Status::Ok);
  std::vector<KyGePoint3d> points(3);
  for (int i = 0; i < 3; ++i) {
    // The multiplication by i comes first and yields a double, so dividing by 2 does not cut off
    // the middle: i = 1 gives half of the span.
    EXPECT_EQ(curve.getPointAtParam(start + (end - start) * i / 2, points[static_cast<std::size_t>(i)]), Status::Ok);
  }
  return points;
}

// Both curves are sampled at the same fractions of their own parameter range, so the ranges may
// differ, for example 0 to 8 against 0 to 1. Direction and the spacing of the knots must agree,
// though. A failed ASSERT leaves only this helper; the calling test goes on.
void expectSameCurve(const KyDbCurve& a, const KyDbCurve& b) {
  double startA, endA, startB, endB;
  ASSERT_EQ(a.startParam(startA), Status::Ok);
  ASSERT_EQ(a.endParam(endA), Status::Ok);
  ASSERT_EQ(b.startParam(startB), Status::Ok);
  ASSERT_EQ(b.endParam(endB), Status::Ok);
  // On a range from 0 to 8 the part 0.35 is the parameter 2.8, which lies between the knots 2 and
  // 4, so inner spans are compared as well as the ends.
  for (double part : {0.0, 0.1, 0.35, 0.6, 0.85, 1.0}) {
    KyGePoint3d onA, onB;
    EXPECT_EQ(a.getPointAtParam(startA + (endA - startA) * part, onA), Status::Ok);
    EXPECT_EQ(b.getPointAtParam(startB + (endB - startB) * part, onB), Status::Ok);
    EXPECT_TRUE(isNear(onA, onB, kOneUnit));
  }
}

}  // namespace

TEST_F(V7Curves, ArcsComeBackAsTheyLeftInEveryPlane) {
  const KyGeVector3d normals[] = {{0, 0, 1}, {0, 0, -1}, {1, 2, 2}, {-3, 1, -2}, {1, 0, 0}};
  for (bool is3D : {false, true}) {
    // A flat file gets no height in its origin, nor do the centers below.
    useFile(is3D, {5000, -300, is3D ? 700.0 : 0.0});
    for (const KyGeVector3d& direction : normals) {
      const KyGeVector3d normal = direction.normal();
      // A flat file can hold only curves that face straight up or down. (1, 2, 2) has the length 3
      // and so a z of 2/3, and is left to the 3D pass.
      if (!is3D && std::abs(normal.z) != 1.0) continue;
      const KyGePoint3d center{3, 4, is3D ? 5.0 : 0.0};
      // Turning about the normal keeps the axis in the plane of the ellipse but moves it off the
      // default direction, so a lost rotation shows in the points.
      const KyGeVector3d major = normal.perpendicularVector().rotateBy(0.7, normal) * 8.0;
      const std::unique_ptr<KyDbCurve> curves[] = {
          std::make_unique<KyDbArc>(center, normal, 2.5, 0.5, 2.0),
          std::make_unique<KyDbArc>(center, normal, 2.5, 5.5, 1.0),  // over the start of the circle
          std::make_unique<KyDbEllipse>(center, normal, major, 0.25, 0.5, 4.0),
          std::make_unique<KyDbEllipse>(center, normal, major, 0.25, 5.5, 1.0),
      };
      for (const auto& curve : curves) {
        // The elements on the way are temporaries that end with this statement; only the imported
        // entity lives on.
        auto returned = imported<KyDbCurve>(*reread(*exported(*curve)));
        ASSERT_TRUE(returned);
        const std::vector<KyGePoint3d> before = pointsOn(*curve), after = pointsOn(*returned);
        // An ellipse seen from behind runs the other way: flat ones have no side.
        const bool turned = !after[0].isEqualTo(before[0], {.equalPoint = kOneUnit});
        // The reversed direction is accepted for one case alone: an ellipse with a downward normal
        // in a flat file. Arcs must keep their direction there, and in 3D ellipses must too.
        EXPECT_TRUE(!turned || (!is3D && normal.z < 0 && curve->isA() == KyDbEllipse::desc()));
        // For a turned curve the start is compared with the end, index 0 with 2, while the middle
        // stays its own partner.
        for (std::size_t i : {0, 1, 2}) EXPECT_TRUE(isNear(after[i], before[turned ? 2 - i : i], kOneUnit));
      }
    }
  }
}

TEST_F(V7Curves, SplinesComeBackWithTheirShape) {
  // Both lists repeat the end knots four times, as a clamped cubic does. The second starts at 5,
  // is only 0.5 long and has unequal steps, so neither the start nor the scale of the knots may
  // affect the shape.
  const std::vector<double> uneven{0, 0, 0, 0, 2, 4, 6, 8, 8, 8, 8},
      shifted{5, 5, 5, 5, 5.1, 5.3, 5.4, 5.5, 5.5, 5.5, 5.5};
  std::vector<KyGePoint3d> ring = kPoles;
  // The closed splines need their last pole on the first one.
  ring.back() = ring.front();
  for (bool is3D : {false, true}) {
    useFile(is3D, {5000, -300, is3D ? 700.0 : 0.0});
    KyGeMatrix3d move;
    // In 2D the matrix stays the identity, since a tilted spline would not fit into a flat file.
    if (is3D) move = KyGeMatrix3d::rotation(1.0, KyGeVector3d{1, 2, 3}.normal(), {4, 5, 6});
    // Knot counts follow poles + degree + 1: 11 for the cubics, 3 + 2 + 1 = 6 for the single
    // quadratic piece and 7 + 1 + 1 = 9 for the closed one of degree 1. The third has weights of
    // its own.
    KyDbSpline splines[] = {
        {3, false, false, false, kPoles, uneven},
        {3, false, false, false, kPoles, shifted},
        {3, true, false, false, kPoles, uneven, {1, 2, 4, 1, 0.5, 3, 1}},
        {2, false, false, false, {kPoles.begin(), kPoles.begin() + 3}, {0, 0, 0, 1, 1, 1}},
        {3, false, true, false, ring, uneven},
        {1, false, true, false, ring, {0, 0, 1, 2, 3, 4, 5, 6, 6}},
    };
    for (KyDbSpline& spline : splines) {
      // The spline itself is moved, so it serves both as the source and as what is expected back.
      ASSERT_EQ(spline.transformBy(move), Status::Ok);
      auto returned = imported<KyDbSpline>(*reread(*exported(spline)));
      ASSERT_TRUE(returned);
      EXPECT_EQ(returned->degree(), spline.degree());
      EXPECT_EQ(returned->isClosed(), spline.isClosed());
      expectSameCurve(spline, *returned);
    }
  }
}

TEST_F(V7Curves, FilesKeepInnerKnotsAndRelativeWeights) {
  useFile(false, {-5000, 0, 0});
  const KyDbSpline spline(3, true, false, false, kPoles, {0, 0, 0, 0, 2, 4, 6, 8, 8, 8, 8}, {2, 4, 1, 1, 1, 1, 1});
  std::unique_ptr<MsV7Element> curve = reread(*exported(spline));
  // One drawing unit is 1000 positions and the origin is added: the first pole at 0 lands on
  // -5000, the last at 13 on 13000 - 5000 = 8000.
  EXPECT_EQ(curve->getRangeLow().x, -5000);
  EXPECT_EQ(curve->getRangeHigh().x, 8000);
  ASSERT_EQ(curve->getChildCount(), 3u);  // knots, poles, weights
  const auto& knots = static_cast<const MsV7BSplineValues&>(*curve->getChild(0)).values();
  const auto& weights = static_cast<const MsV7BSplineValues&>(*curve->getChild(2)).values();
  // Of the 11 knots the four at each end are left out. The inner ones are scaled to a range from 0
  // to 1: 2, 4 and 6 of 8 become 0.25, 0.5 and 0.75.
  ASSERT_EQ(knots.size(), 3u);
  ASSERT_EQ(weights.size(), 7u);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(knots[static_cast<std::size_t>(i)], 0.25 * (i + 1), 1e-9);
  // Weights are divided by the largest, here 4: 2 becomes 0.5, 4 becomes 1 and 1 becomes 0.25.
  EXPECT_NEAR(weights[0], 0.5, 1e-9);
  EXPECT_EQ(weights[1], 1.0);
  EXPECT_NEAR(weights[2], 0.25, 1e-9);
}

TEST_F(V7Curves, FittedPolylinesGiveTheirControlVertices) {
  useFile(true);
  struct Case {
    std::size_t vertices;
    int degree;
  };
  // A cubic needs at least four control points, so three vertices give degree 2 although the
  // polyline asks for a cubic fit.
  for (const Case& c : {Case{3, 2}, Case{7, 3}}) {
    KyDb3dPolyline polyline(Polyline3dType::Cubic, {kPoles.begin(), kPoles.begin() + static_cast<int>(c.vertices)},
                            false);
    ASSERT_EQ(polyline.splineFit(), Status::Ok);
    {
      auto spline = imported<KyDbSpline>(*reread(*exported(polyline)));
      EXPECT_EQ(spline->degree(), c.degree);
      EXPECT_EQ(spline->numControlPoints(), static_cast<int>(c.vertices));
    }

    KyDb2dPolyline flat;
    ASSERT_EQ(flat.setPolyType(Polyline2dType::Cubic), Status::Ok);
    // With a normal straight down the x axis of the entity's own plane points to -x. The vertex
    // (2, 5) therefore stands at (-2, 5) in the world, where the pole is expected below.
    ASSERT_EQ(flat.setNormal({0, 0, -1}), Status::Ok);
    for (std::size_t i = 0; i < c.vertices; ++i) {
      auto vertex = std::make_unique<KyDb2dVertex>(kPoles[i]);
      ASSERT_EQ(flat.appendVertex(vertex), Status::Ok);
    }
    ASSERT_EQ(flat.splineFit(), Status::Ok);
    auto mirrored = imported<KyDbSpline>(*reread(*exported(flat)));
    KyGePoint3d pole;
    EXPECT_EQ(mirrored->getControlPointAt(1, pole), Status::Ok);
    EXPECT_TRUE(isNear(pole, {-2, 5, 0}, kOneUnit));
  }
}

// The empty class gives these tests a suite name of their own on top of the shared fixture.
class V7Road : public V7Export {};

// A whole drawing into a file and into an empty drawing, through the functions that the module exports.
TEST_F(V7Road, CurvesOfADrawingComeBackInPlaceAndOrder) {
  for (bool isTilted : {false, true}) {
    const KyGeMatrix3d move =
        isTilted ? KyGeMatrix3d::rotation(1.0, KyGeVector3d{1, 2, 3}.normal(), {4, 5, 6}) : KyGeMatrix3d();
    Drawing source;
    std::vector<std::unique_ptr<KyDbCurve>> curves;
    curves.push_back(std::make_unique<KyDbArc>(KyGePoint3d{20, 5, 0}, KyGeVector3d{0, 0, 1}, 2.5, 0.5, 4.0));
    curves.push_back(std::make_unique<KyDbEllipse>(KyGePoint3d{30, 5, 0}, KyGeVector3d{0, 0, 1}, KyGeVector3d{3, 4, 0},
                                                   0.5, 0.5, 4.0));
    curves.push_back(std::make_unique<KyDbSpline>(3, false, false, false, kPoles,
                                                  std::vector<double>{0, 0, 0, 0, 2, 4, 6, 8, 8, 8, 8}));
    auto polyline = std::make_unique<KyDbPolyline>();
    for (int i = 0; i < 120; ++i) {
      // Bulges sit at the vertices 20, 60 and 100, so arcs occur between long runs of straight
      // segments.
      ASSERT_EQ(polyline->addVertexAt(i, {i * 0.5, i % 3 * 1.0}, i % 40 == 20 ? 0.5 : 0.0), Status::Ok);
    }
    curves.push_back(std::move(polyline));
    std::vector<KyDbObjectId> before;
    for (auto& curve : curves) {
      ASSERT_EQ(curve->transformBy(move), Status::Ok);
      // The drawing takes the curve over and leaves a null pointer in the list, so from here on
      // the originals are reached by their ids.
      before.push_back(source.add(std::move(curve)));
    }
    Drawing returned;
    ASSERT_EQ(takeOverTheRoad(source, returned), Status::Ok);
    const auto after = entitiesOf(returned.database.modelSpaceId());
    ASSERT_EQ(after.size(), before.size());
    for (std::size_t i = 0; i < before.size(); ++i) {
      const KyDbCurve* original = kydbPeek<KyDbCurve>(before[i]);
      // The classes must match before the points are compared: a polyline that came back in pieces
      // or as a spline would fail here or at the count.
      ASSERT_EQ(after[i]->isA(), original->isA());
      expectSameCurve(*original, *KyDbCurve::cast(after[i]));
    }
  }
}

TEST_F(V7Road, FlatBulgesStayArcsAndKeepTheirEnds) {
  struct Case {
    double place, bulge, returned;
  };
  // A bulge is the tangent of a quarter of the arc's angle, so over the chord of 1000 the radius
  // is about 1000 / (4 * bulge). The bulge 1e-4 gives 2.5e6 and must stay an arc; -1e-6 gives
  // 2.5e8 and 1.5e-7 even more, and both come back straight. At 1e-6 the arc rises only 0.0005
  // above its chord.
  const Case cases[] = {
      {0, 1e-4, 1e-4}, {150000, 1.5e-4, 1.5e-4}, {150000, -5e-4, -5e-4}, {0, 1.5e-7, 0}, {150000, -1e-6, 0}};
  for (const auto& [place, bulge, wanted] : cases) {
    for (const bool is3d : {false, true}) {
      SCOPED_TRACE(testing::Message() << place << " " << bulge << " " << is3d);
      Drawing source;
      auto polyline = std::make_unique<KyDbPolyline>();
      const KyGePoint2d points[] = {{place, place}, {place + 1000, place}, {place + 1000, place + 10}};
      for (int i = 0; i < 3; ++i) ASSERT_EQ(polyline->addVertexAt(i, points[i], i == 0 ? bulge : 0.0), Status::Ok);
      source.add(std::move(polyline));
      const auto& returned = onlyOf<KyDbPolyline>(goAndComeBack(Version::V7, is3d, source));
      ASSERT_EQ(returned.numVerts(), 3);
      double found;
      ASSERT_EQ(returned.getBulgeAt(0, found), Status::Ok);
      // The tolerance is well below 1.5e-7, so a tiny bulge that survived would not pass for zero.
      EXPECT_NEAR(found, wanted, 1e-9);
      for (int i = 0; i < 3; ++i) {
        KyGePoint3d point;
        ASSERT_EQ(returned.getPointAt(i, point), Status::Ok);
        EXPECT_TRUE(isNear(point, {points[i].x, points[i].y, 0}, 1e-4));
      }
    }
  }
}
