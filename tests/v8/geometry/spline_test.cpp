// B-splines and curves: from a drawing through a V8 file and back, and out of files that other programs wrote.
#include "data/v8_design.h"
#include "platform/dgn/element/properties.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/splines.h"
#include "tests/support/v8_round_trip.h"
#include "tests/v8/geometry/polylines.h"

namespace {

using Points = std::vector<KyGePoint3d>;
using Values = std::vector<double>;

// A curve element uses its first two and last two points just to steer, so over these seven it
// runs from (4, -3) to (9, 6). As poles of a cubic spline they need 7 + 3 + 1 = 11 knots.
const Points kPoles{{0, 0, 0}, {2, 5, 0}, {4, -3, 0}, {7, 1, 0}, {9, 6, 0}, {12, 2, 0}, {13, 7, 0}};
const Points kRing{{0, 0, 0}, {6, -1, 0}, {7, 4, 0}, {3, 7, 0}, {-2, 4, 0}, {-3, 1, 0}};

struct Place {
  KyGeMatrix3d move;
  bool is3d;
};
// The order counts: tests take front() for the unmoved case and back() for the tilted one, the
// single entry that leaves z = 0 and so needs a 3D design. The second turns the normal to -Z and
// the third lies far from the origin.
std::vector<Place> places() {
  return {{{}, false},
          {KyGeMatrix3d::planeToWorld({0, 0, -1}), false},
          {KyGeMatrix3d::translation({500000, 5400000, 0}), false},
          {KyGeMatrix3d::rotation(1.0, KyGeVector3d{1, 2, 3}.normal(), {4, 5, 6}), true}};
}

// The cast to a reference throws on another kind of entity, which ends the test there, while a
// failed read is recorded and the test goes on.
struct Nurbs {
  explicit Nurbs(const KyDbEntity* entity) {
    int degree;
    bool rational, closed;
    double tolerance;
    const auto& spline = dynamic_cast<const KyDbSpline&>(*entity);
    EXPECT_EQ(spline.getNurbsData(degree, rational, closed, periodic, poles, knots, weights, tolerance, tolerance),
              Status::Ok);
  }
  bool periodic;
  Points poles;
  Values knots, weights;
};

void expectValues(const Values& found, const Values& wanted) {
  ASSERT_EQ(found.size(), wanted.size());
  for (std::size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], wanted[i], 1e-9) << i;
}

// Everything is given in metres, as it arrives.
class V8Splines : public V8RoundTrip {
 protected:
  static Points uors(Points points) {
    for (KyGePoint3d& point : points) point = KyGePoint3d() + point.toVector() * kM;
    return points;
  }
  template <class Curve>
  EditElementHandle elementOf(const Curve& curve) const {
    EditElementHandle made;
    EXPECT_TRUE(succeeded(BSplineCurveHandler::CreateBSplineCurveElement(made, curve, design.is3d(), design.model())));
    return made;
  }
  // Knots go in unchecked, so a test can store too few, falling or NAN ones. The order is the
  // degree plus one, 4 for a cubic.
  EditElementHandle spline(const Points& poles, bool closed, const Values& knots = {}, int order = 4) const {
    return elementOf(
        MSBsplineCurve{.order = order, .closed = closed, .poles = uors(poles), .weights{}, .knots = knots});
  }
  EditElementHandle curve(const Points& points) const {
    EditElementHandle made;
    EXPECT_TRUE(succeeded(CurveHandler::CreateCurveElement(made, uors(points), design.is3d(), design.model())));
    return made;
  }
  EditElementHandle line(const KyGePoint3d& a, const KyGePoint3d& b) const {
    const Points ends = uors({a, b});
    return design.line(ends[0], ends[1]);
  }
  // Overwrites the type number alone and leaves the rest of the data as the element was built,
  // which gives one type with the geometry of another.
  static EditElementHandle asType(std::uint16_t type, EditElementHandle element) {
    element.GetElementDataP()->type = type;
    return element;
  }
  static EditElementHandle filled(EditElementHandle element) {
    EXPECT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(element, 3));
    return element;
  }
  // Writes the design and reads it into a new Drawing. The pointers returned belong to that
  // drawing, so those of an earlier call are dead after the next one. Tests find their entities by
  // index, so the order in which elements were added matters.
  std::vector<const KyDbEntity*> imported() {
    design.save(path(L"design.dgn"));
    back = std::make_unique<Drawing>();
    EXPECT_EQ(importFile(path(L"design.dgn"), *back), Status::Ok);
    return entitiesOf(back->database.modelSpaceId());
  }
  static std::vector<const KyDbEntity*> contentsOf(const KyDbEntity* reference) {
    return entitiesOf(dynamic_cast<const KyDbBlockReference&>(*reference).block());
  }

  // Tests that loop over 2D and 3D assign a new design in each round; otherwise the elements of
  // the round before would be imported again.
  V8Design design;
};

}  // namespace

TEST_F(V8Splines, ComeBackWithTheirShapeInEveryPlane) {
  Points teardrop = kPoles;
  teardrop.back() = teardrop.front();
  const Values clamped{0, 0, 0, 0, .25, .5, .75, 1, 1, 1, 1}, weights{1, 2, 4, 1, 0.5, 3, 1};
  // The second runs from 2 to 7 in uneven steps, so a knot vector stretched onto 0 to 1 on the way
  // would show in the comparison below.
  std::vector<KyDbSpline> splines{{3, false, false, false, kPoles, clamped},
                                  {3, true, false, false, kPoles, {2, 2, 2, 2, 3, 3.5, 6, 7, 7, 7, 7}, weights},
                                  {3, true, true, false, teardrop, clamped, weights},
                                  KyDbSpline(kPoles)};
  // The four splines up to here must bring back their very knots. Those added next are compared by
  // shape and weights, and the first of them must also stay periodic.
  const std::size_t exact = splines.size();
  for (const KyDbSpline& spline : unclampedSplines()) splines.push_back(spline);
  for (const Place& place : places()) {
    Drawing source;
    // Taken by value, so that each place moves the untouched spline and the moves don't add up.
    for (KyDbSpline spline : splines) {
      ASSERT_EQ(spline.transformBy(place.move), Status::Ok);
      source.add(std::make_unique<KyDbSpline>(spline));
    }
    const auto all = comeBack(Dimension{place.is3d}, source), original = entitiesOf(source.database.modelSpaceId());
    ASSERT_EQ(all.size(), splines.size());
    for (std::size_t i = 0; i < all.size(); ++i) {
      SCOPED_TRACE(i);
      expectSameSpline(all[i], *KyDbSpline::cast(original[i]), kClose);
      expectValues(Nurbs(all[i]).weights, Nurbs(original[i]).weights);
      if (i < exact) expectValues(Nurbs(all[i]).knots, Nurbs(original[i]).knots);
    }
    EXPECT_TRUE(Nurbs(all[exact]).periodic);
    EXPECT_FALSE(back->database.splframe());
  }
}

TEST_F(V8Splines, AHelixComesBackAsTheSplineThatItIs) {
  const Values clamped{0, 0, 0, 0, .25, .5, .75, 1, 1, 1, 1};
  for (const bool is3d : {false, true}) {
    Drawing source;
    source.add(std::make_unique<KyDbHelix>(3, false, false, false, kPoles, clamped));
    const auto all = comeBack(Dimension{is3d}, source);
    expectSameSpline(&onlyOf<KyDbSpline>(all), KyDbSpline(3, false, false, false, kPoles, clamped), kClose);
  }
}

TEST_F(V8Splines, KeepTheirPlaceWithAGlobalOriginAndShowTheirFrame) {
  V8Design seed(true);
  // The coordinates must come back as they were in spite of this origin, so export and import have
  // to allow for it in the same way. The seed must be on disk before the export names it.
  seed.setGlobalOrigin({50000, -30000, 7000});
  seed.save(path(L"seed.dgn"));
  KyDbSpline rational = unclampedSplines()[1];
  ASSERT_EQ(rational.transformBy(places().back().move), Status::Ok);
  drawing.add(std::make_unique<KyDbSpline>(rational));
  drawing.database.setSplframe(true);
  ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, path(L"seed.dgn").c_str(), true), Status::Ok);
  Drawing returned;
  ASSERT_EQ(importFile(target(), returned), Status::Ok);
  expectSameSpline(&onlyOf<KyDbSpline>(entitiesOf(returned.database.modelSpaceId())), rational, kClose);
  EXPECT_TRUE(returned.database.splframe());
}

TEST_F(V8Splines, FittedPolylinesComeBackAsSplinesOrWithTheirWidths) {
  for (const bool closed : {false, true}) {
    for (const Polyline2dType type : {Polyline2dType::Quadratic, Polyline2dType::Cubic}) {
      Drawing source;
      for (const double width : {0.0, 0.5}) {
        auto flat = std::make_unique<KyDb2dPolyline>();
        flat->setPolyType(type);
        flat->setClosed(closed);
        flat->setNormal({0, 0, -1});
        for (const KyGePoint3d& pole : kRing) {
          // With a width of 0.5 each vertex widens from 0.5 to 1.0, the two values looked for at
          // the ends of the outline below.
          auto vertex = std::make_unique<KyDb2dVertex>(pole, 0.0, width, 2 * width);
          ASSERT_EQ(flat->appendVertex(vertex), Status::Ok);
        }
        ASSERT_EQ(flat->splineFit(), Status::Ok);
        source.add(std::move(flat));
      }
      auto spatial = std::make_unique<KyDb3dPolyline>(Polyline3dType::Cubic, kRing, closed);
      ASSERT_EQ(spatial->splineFit(), Status::Ok);
      source.add(std::move(spatial));

      if (closed) source.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 2, 3}));  // makes the design 3D
      const auto all = comeBack(Dimension{closed}, source), original = entitiesOf(source.database.modelSpaceId());
      ASSERT_EQ(all.size(), original.size());
      // Stops at three: flat without width, flat with width, spatial. The closed round has a line
      // as its fourth entity, which is no part of this check.
      for (std::size_t i = 0; i < 3; ++i) {
        const KyDbCurve &returned = *KyDbCurve::cast(all[i]), &own = *KyDbCurve::cast(original[i]);
        EXPECT_EQ(returned.isA(), i == 1 ? KyDb2dPolyline::desc() : KyDbSpline::desc());
        EXPECT_EQ(returned.isClosed(), closed);
        for (double part : {0.0, 0.25, 1.0})
          EXPECT_TRUE(isNear(pointAtPart(returned, part), pointAtPart(own, part), kClose));
      }
      const std::unique_ptr<KyDbCurve> outline = KyDb2dPolyline::cast(all[1])->outline();
      const KyDbPolyline& wide = *KyDbPolyline::cast(outline.get());
      double start, end, unused;
      ASSERT_EQ(wide.getWidthsAt(0, start, unused), Status::Ok);
      ASSERT_EQ(wide.getWidthsAt(wide.numVerts() - 1, unused, end), Status::Ok);
      expectValues({start, end}, {0.5, 1.0});
    }
  }
}

TEST_F(V8Splines, HatchesKeepTheirSplineEdges) {
  for (const Place& place : places()) {
    for (const std::size_t kind : {0, 1, 2}) {
      Drawing source;
      auto hatch = std::make_unique<KyDbHatch>();
      ASSERT_EQ(hatch->setPattern(HatchPatternType::PreDefined, L"SOLID"), Status::Ok);
      const KyDbSpline outline = unclampedSplines()[kind];
      const Nurbs ring(&outline);
      for (const double size : {1.0, 0.25}) {  // with a hole
        std::vector<KyGePoint2d> poles;
        // Shrinks about (3, 3): at a size of 0.25 an x of 7 becomes 3 + 4 * 0.25 = 4. Knots and
        // weights stay as they are, since scaling moves the poles alone.
        for (const KyGePoint3d& pole : ring.poles) poles.push_back({3 + (pole.x - 3) * size, 3 + (pole.y - 3) * size});
        KyGeCurveArray edges;
        KyGeEdgeTypeArray types;
        edges.append(std::make_shared<KyGeNurbCurve2d>(3, KyGeKnotVector(ring.knots), poles, ring.weights, false));
        types.append(HatchEdgeType::Spline);
        ASSERT_EQ(hatch->appendLoop(size == 1.0 ? hatchloop::kExternal : hatchloop::kDefault, edges, types),
                  Status::Ok);
      }
      // Taken before the move, which turns and shifts but doesn't scale, so the area still holds
      // after it. The box does change, and is measured after the move but before the source takes
      // the hatch over.
      const double area = hatchArea(*hatch);
      ASSERT_EQ(hatch->transformBy(place.move), Status::Ok);
      KyDbExtents box, returnedBox;
      ASSERT_EQ(hatch->getGeomExtents(box), Status::Ok);
      source.add(std::move(hatch));
      const KyDbHatch& returned = onlyOf<KyDbHatch>(comeBack(Dimension{place.is3d}, source));
      EXPECT_EQ(returned.numLoops(), 2);
      EXPECT_NEAR(hatchArea(returned), area, 0.05);
      ASSERT_EQ(returned.getGeomExtents(returnedBox), Status::Ok);
      EXPECT_TRUE(isNear(returnedBox, box, 1e-4));
    }
  }
}

TEST_F(V8Splines, GetTheKnotsThatTheirFileLeavesOut) {
  const Values even{0, 0, 0, 0, 1. / 3, 2. / 3, 1, 1, 1, 1};
  Values fourteenths;
  for (int i = 1; i <= 13; ++i) fourteenths.push_back(i / 14.0);
  // Open rings: the 2 after a 3 is raised to 3, and too few knots or a NAN bring the even ones.
  // Eleven knots are one more than needed: a surplus 2 is dropped and the rest scaled from 2 to 10
  // onto 0 to 1, so 4 gives (4 - 2) / 8 = 0.25.
  const struct {
    bool closed;
    // Closed rings: the curve covers the fourth to the tenth of 13 knots, first 0 to 8. These are
    // scaled onto 0 to 1, so 1 gives 0.125 and 6 gives 0.75, and what lies outside is drawn to the
    // ends. In the last case the range is 0.2 to 0.6, and 0.25 gives 0.05 / 0.4 = 0.125.
    Values stored, wanted;
  } cases[] = {
      {false, {}, even},
      {true, {}, fourteenths},
      {false, {0, 0, 0, 0, 3, 2, 5, 5, 5, 5}, {0, 0, 0, 0, 3, 3, 5, 5, 5, 5}},
      {false, {0, 0.5}, even},  // too few
      {false, {0, 0, 0, 0, NAN, 2, 5, 5, 5, 5}, even},
      {false, {2, 2, 2, 2, 2, 4, 6, 10, 10, 10, 10}, {0, 0, 0, 0, .25, .5, 1, 1, 1, 1}},
      {true, {-3, -2, -1, 0, 1, 2, 4, 6, 7, 8, 9, 10, 12}, {0, 0, 0, 0, .125, .25, .5, .75, .875, 1, 1, 1, 1}},
      {true,
       {0, .05, .1, .2, .25, .3, .4, .5, .55, .6, .65, .7, .8},
       {0, 0, 0, 0, .125, .25, .5, .75, .875, 1, 1, 1, 1}},
  };
  for (const auto& c : cases) design.add(spline(kRing, c.closed, c.stored));
  const auto all = imported();
  ASSERT_EQ(all.size(), std::size(cases));
  for (std::size_t i = 0; i < all.size(); ++i) {
    SCOPED_TRACE(i);
    expectValues(Nurbs(all[i]).knots, cases[i].wanted);
    const KyDbCurve& made = *KyDbCurve::cast(all[i]);
    EXPECT_EQ(bool(isNear(pointAtPart(made, 0), pointAtPart(made, 1))), cases[i].closed);
  }
}

TEST_F(V8Splines, InterpolationAndAkimaCurvesRunThroughTheirPoints) {
  MSInterpolationCurve through;
  through.fitPoints = uors(kPoles);
  through.knots = {0, 1};
  // Points down although the second point lies up at (2, 5), so the curve dips below y = 0 at its
  // start if the tangent is used.
  through.startTangent = {0, -1, 0};
  design.add(elementOf(through));
  design.add(asType(27, curve(kPoles)));
  const auto all = imported();
  ASSERT_EQ(all.size(), 2u);
  const KyDbSpline &fit = *KyDbSpline::cast(all[0]), &akima = *KyDbSpline::cast(all[1]);
  ASSERT_EQ(fit.fitPoints().size(), kPoles.size());
  EXPECT_TRUE(isNear(fit.fitPoints()[3], kPoles[3]));
  EXPECT_LT(pointAtPart(fit, 0.001).y, 0.0);
  EXPECT_TRUE(isNear(pointAtPart(akima, 0), kPoles[2]));
  EXPECT_TRUE(isNear(pointAtPart(akima, 1), kPoles[4]));
}

TEST_F(V8Splines, WhatMakesNoCurveIsPassedOver) {
  for (const bool is3d : {false, true}) {
    design = V8Design(is3d);
    // Three poles are fewer than the order of 4, so neither the outline nor its fill may appear.
    design.add(filled(spline({kRing[0], kRing[1], kRing[2]}, true)));
    design.add(spline(kRing, false, {}, 1));
    design.add(spline({kRing[0], {NAN, 0, 0}}, false, {}, 2));
    // Of five points the third is also the third last, which leaves a single point and no length;
    // two points have no third at all.
    const Points tooFew(kPoles.begin(), kPoles.begin() + (is3d ? 5 : 2));
    design.add(curve(tooFew));
    design.add(design.chain(false, {line({0, 0, 0}, {1, 0, 0}), curve(tooFew), line({1, 0, 0}, {1, 1, 0})}));
    const auto all = imported();
    ASSERT_EQ(all.size(), 1u);
    // The curve between the lines is left out of the chain and both neighbours keep their own end,
    // which gives (1, 0) twice.
    expectCorners(all[0], {{0, 0}, {1, 0}, {1, 0}, {1, 1}});
  }
}

TEST_F(V8Splines, ClosedOnesAreFilledInTheirPlaneAndLeaveNoGap) {
  for (const Place& place : {places().front(), places().back()}) {
    design = V8Design(place.is3d);
    Points ring = kRing, bent = kRing;
    for (KyGePoint3d& pole : ring) pole.transformBy(place.move);
    bent[2].z = 3;
    design.add(filled(spline(ring, true)));
    design.add(filled(design.chain(true, {spline(ring, true)})));
    design.add(filled(spline(place.is3d ? bent : kRing, place.is3d)));  // in no plane, or open
    const auto all = imported();
    // Spline and hatch, then hatch and block for the chain, then the last spline alone, whose fill
    // is dropped.
    ASSERT_EQ(all.size(), 5u);
    const KyDbHatch *own = KyDbHatch::cast(all[1]), *ofShape = KyDbHatch::cast(all[2]);
    ASSERT_TRUE(own && ofShape);
    // Created after its outline, the hatch must still be drawn first, or it would cover the line.
    EXPECT_EQ(drawOrderOf(back->database.modelSpaceId())[0], own);
    EXPECT_GT(hatchArea(*own), 30);
    EXPECT_NEAR(hatchArea(*ofShape), hatchArea(*own), 0.05);
    for (const KyDbHatch* hatch : {own, ofShape}) {
      // A pole lies in the plane of the hatch when its distance along the normal equals the
      // elevation, and a curve lies in the plane of its poles.
      for (const KyGePoint3d& pole : ring)
        EXPECT_NEAR(hatch->normal().dotProduct(pole.toVector()), hatch->elevation(), kClose);
    }
    // A closing line between end and start would be a second entity here.
    EXPECT_EQ(contentsOf(all[3]).size(), 1u);
  }
}

TEST_F(V8Splines, TheFillOfAClosedOneWithKnotsFollowsItsCurve) {
  const auto ring = [&] { return spline(kRing, true, {-3, -2, -1, 0, 1, 2, 4, 6, 7, 8, 9, 10, 12}); };
  design.add(filled(ring()));
  design.add(filled(design.chain(true, {ring()})));
  const auto all = imported();
  ASSERT_EQ(all.size(), 4u);
  KyDbExtents wanted, found;
  ASSERT_EQ(all[0]->getGeomExtents(wanted), Status::Ok);
  for (const KyDbEntity* fill : {all[1], all[2]}) {
    ASSERT_TRUE(KyDbHatch::cast(fill));
    ASSERT_EQ(fill->getGeomExtents(found), Status::Ok);
    EXPECT_TRUE(isNear(found, wanted, 0.01));  // those of a hatch go by chords
  }
}

TEST_F(V8Splines, CurvesRunFromTheirThirdPointToTheThirdLast) {
  for (const bool is3d : {false, true}) {
    design = V8Design(is3d);
    design.add(curve(kPoles));
    design.add(design.chain(false, {line({0, -3, 0}, kPoles[2]), curve(kPoles)}));
    design.add(filled(design.chain(true, {curve(kPoles), line(kPoles[4], {9, -3, 0})})));
    const auto all = imported();
    ASSERT_EQ(all.size(), 4u);
    const KyDbCurve& alone = *KyDbCurve::cast(all[0]);
    EXPECT_TRUE(isNear(pointAtPart(alone, 0), kPoles[2]));
    EXPECT_TRUE(isNear(pointAtPart(alone, 1), kPoles[4]));
    if (is3d) {
      // Five knots with doubled ends belong to degree one: straight pieces through (4, -3), (7, 1)
      // and (9, 6).
      expectValues(Nurbs(all[0]).knots, {0, 0, 1, 2, 2});
    } else {
      EXPECT_EQ(KyDbPolyline::cast(all[0])->numVerts(), 35);
    }
    // The line adds one vertex to the 3 or 35 of the curve, since the point they share is kept
    // once.
    EXPECT_EQ(KyDbPolyline::cast(all[1])->numVerts(), is3d ? 4 : 36);
    // Above y = -3 the straight pieces enclose 3 * 4 / 2 + 2 * (4 + 9) / 2 = 6 + 13 = 19. The 2D
    // curve bends between the points, hence the wider tolerance.
    EXPECT_NEAR(hatchArea(*KyDbHatch::cast(all[3])), 19, is3d ? 0.05 : 2);
  }
}

TEST_F(V8Splines, ACurveThatReportsOtherGeometryBecomesThat) {
  for (const bool is3d : {false, true}) {
    design = V8Design(is3d);
    const auto roof = [&] { return asType(11, design.lineString(uors({{4, 4, 0}, {2, 6, 0}, {0, 4, 0}}))); };
    design.add(asType(11, line({0, 0, 0}, {1, 2, 0})));
    design.add(asType(11, design.arc({}, kM, 0, 1)));
    design.add(asType(11, spline(kRing, false)));
    design.add(design.chain(false, {roof()}));
    design.add(design.chain(false, {line({4, 0, 0}, {4, 4, 0}), roof()}));
    design.add(filled(design.chain(
        true, {line({0, 4, 0}, {0, 0, 0}), line({0, 0, 0}, {4, 0, 0}), line({4, 0, 0}, {4, 4, 0}), roof()})));
    const auto all = imported();
    ASSERT_EQ(all.size(), 7u);
    EXPECT_TRUE(KyDbLine::cast(all[0]) && KyDbArc::cast(all[1]) && KyDbSpline::cast(all[2]));
    expectCorners(all[3], {{4, 4}, {2, 6}, {0, 4}});
    // Line and roof stay separate entities inside a block, whereas the chain with the roof alone
    // came in without one.
    EXPECT_EQ(contentsOf(all[4]).size(), 2u);
    // A square of 4 x 4 with a roof of 4 * 2 / 2 on it: 16 + 4 = 20.
    EXPECT_NEAR(hatchArea(dynamic_cast<const KyDbHatch&>(*all[5])), 20, 0.05);
    EXPECT_EQ(contentsOf(all[6]).size(), 4u);
  }
}
