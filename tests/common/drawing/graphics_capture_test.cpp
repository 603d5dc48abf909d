/*
 * Draws primitives into a MsGiWorldDraw and checks the entities it makes of them. A test calls the
 * geometry interface directly or lets an entity draw itself, then calls take(), which moves what
 * has gathered into the fixture, and reads it with at(). Entities come in the order of drawing, so
 * the indices rest on how many each primitive yields. Traits and text styles are state of the
 * drawing and must be set before the call they are meant for.
 */
#include "common/drawing/graphics_capture.h"

#include "data/drawing.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"
#include "tests/support/host_fixture.h"

namespace {

const KyGeVector3d kUp{0, 0, 1};

class GraphicsCapture : public HostFixture {
 protected:
  KyGiWorldGeometry& geometry() { return capture.geometry(); }
  // Returns a reference and so has no way to say "nothing": an index beyond the end and an entity
  // of another type both throw, which ends the test as a failure. Needs take() first.
  template <class T>
  const T& at(std::size_t index) const {
    const T* entity = index < captured.size() ? T::cast(captured[index].get()) : nullptr;
    if (!entity) throw std::runtime_error("not captured as expected");
    return *entity;
  }
  // Replaces the earlier entities, so references from at() must not be used after the next call.
  // The capture starts anew, which lets a loop expect one entity each time.
  std::size_t take() {
    captured = capture.takeCapturedEntities();
    return captured.size();
  }

  MsGiWorldDraw capture;
  MsCapturedEntities captured;
};

TEST_F(GraphicsCapture, CirclesAndArcsThroughPoints) {
  geometry().circle3Points({3, 0, 5}, {0, 3, 5}, {-3, 0, 5});
  geometry().circle3Points({0, 0, 0}, {1, 1, 0}, {2, 2, 0});  // no circle
  geometry().arc3Points({2, 0, 0}, {0, 2, 0}, {-2, 0, 0}, GiArcType::Sector);
  geometry().arc3Points({2, 0, 0}, {0, 2, 0}, {-2, 0, 0}, GiArcType::Chord);
  // One circle, nothing for the three points on a line, an arc with two radii for the sector, and
  // an arc with its chord: 1 + 0 + 3 + 2.
  ASSERT_EQ(take(), 6u);
  EXPECT_EQ(at<KyDbCircle>(0).center(), (KyGePoint3d{0, 0, 5}));
  EXPECT_NEAR(at<KyDbCircle>(0).radius(), 3, 1e-12);
  EXPECT_NEAR(at<KyDbArc>(1).endAngle(), kPi, 1e-12);
  EXPECT_EQ(at<KyDbLine>(2).startPoint(), KyGePoint3d());
  EXPECT_EQ(at<KyDbLine>(3).endPoint(), (KyGePoint3d{-2, 0, 0}));
  EXPECT_EQ(at<KyDbLine>(5).startPoint(), (KyGePoint3d{2, 0, 0}));
}

// Whatever the plane and the sense of the sweep, the captured arc runs through the same points.
TEST_F(GraphicsCapture, ArcsStayInTheirPlace) {
  for (const KyGeVector3d& normal : {kUp, KyGeVector3d{0, 0, -1}, KyGeVector3d{1, 0, 0}, KyGeVector3d{1, 2, 3}}) {
    // 4.0 is more than half a turn, and -1.0 runs against the normal.
    for (double sweep : {0.5, 4.0, -1.0}) {
      const KyGePoint3d center{7, 8, 9};
      const KyGeVector3d toStart = normal.normal().perpendicularVector() * 4.0;
      geometry().arc(center, 4, normal.normal(), toStart, sweep, GiArcType::Simple);
      ASSERT_EQ(take(), 1u);
      const auto& arc = at<KyDbArc>(0);
      double start, end;
      ASSERT_EQ(arc.startParam(start), Status::Ok);
      ASSERT_EQ(arc.endParam(end), Status::Ok);
      // The inner point tells the direction: for the sweep -1.0 a quarter of the way must lie at
      // -0.25 radians from the start, so an arc with its ends exchanged would not pass.
      for (double part : {0.0, 0.25, 1.0}) {
        KyGePoint3d point;
        ASSERT_EQ(arc.getPointAtParam(start + part * (end - start), point), Status::Ok);
        // Turns a copy, because rotateBy changes the vector it is called on and toStart is needed
        // for the next point.
        const KyGePoint3d expected = center + KyGeVector3d(toStart).rotateBy(part * sweep, normal);
        EXPECT_LT(point.distanceTo(expected), 1e-9) << normal.x << " " << sweep << " " << part;
      }
    }
  }
  // An arc over a full turn is captured as a circle.
  KyDbArc(KyGePoint3d(), kUp, 2, 0, 2 * kPi).worldDraw(&capture);
  ASSERT_EQ(take(), 1u);
  EXPECT_NEAR(at<KyDbCircle>(0).radius(), 2, 1e-12);
}

TEST_F(GraphicsCapture, OutlinesAreFlatOrNot) {
  const KyGePoint3d upright[] = {{0, 5, 0}, {4, 5, 0}, {4, 5, 3}, {0, 5, 3}};
  const KyGePoint3d bent[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 1}, {0, 4, 0}};
  geometry().polygon(4, upright);
  geometry().polygon(4, bent);
  geometry().polygon(2, bent);
  geometry().polyline(4, bent);
  geometry().polyline(3, upright);
  geometry().polyline(2, bent);
  geometry().polyline(1, bent);
  // Seven calls give five entities, since two points make no polygon and one point makes no
  // polyline.
  ASSERT_EQ(take(), 5u);
  const auto& flat = at<KyDbPolyline>(0);
  EXPECT_TRUE(flat.isClosed());
  for (int i = 0; i < 4; ++i) {
    KyGePoint3d corner;
    ASSERT_EQ(flat.getPointAt(i, corner), Status::Ok);
    EXPECT_EQ(corner, upright[i]);
  }
  // The bent polygon cannot be a flat polyline. It comes as a 3D polyline whose closed flag is
  // off.
  EXPECT_FALSE(at<KyDb3dPolyline>(1).isClosed());
  EXPECT_FALSE(at<KyDb3dPolyline>(2).isClosed());
  EXPECT_EQ(at<KyDbPolyline>(3).numVerts(), 3);
  EXPECT_FALSE(at<KyDbPolyline>(3).isClosed());
  EXPECT_EQ(at<KyDbLine>(4).endPoint(), bent[1]);
}

TEST_F(GraphicsCapture, PolylinesKeepTheirPlaneArcsAndWidths) {
  KyDbPolyline drawn;
  ASSERT_EQ(drawn.setNormal({0, 0, -1}), Status::Ok);
  ASSERT_EQ(drawn.setElevation(3), Status::Ok);
  // After the point come the bulge, then the widths at the start and at the end of the segment.
  ASSERT_EQ(drawn.addVertexAt(0, {0, 0}, 0.5, 1, 2), Status::Ok);
  ASSERT_EQ(drawn.addVertexAt(1, {4, 0}), Status::Ok);
  ASSERT_EQ(drawn.setClosed(true), Status::Ok);
  drawn.worldDraw(&capture);
  ASSERT_EQ(take(), 1u);
  const auto& polyline = at<KyDbPolyline>(0);
  EXPECT_TRUE(polyline.isClosed());
  ASSERT_EQ(polyline.numVerts(), 2);
  double bulge, start, end;
  KyGePoint3d corner;
  ASSERT_EQ(polyline.getBulgeAt(0, bulge), Status::Ok);
  ASSERT_EQ(polyline.getWidthsAt(0, start, end), Status::Ok);
  ASSERT_EQ(polyline.getPointAt(1, corner), Status::Ok);
  EXPECT_EQ(bulge, 0.5);
  EXPECT_EQ(std::pair(start, end), std::pair(1.0, 2.0));
  // With the normal (0, 0, -1) the plane's x axis is (-1, 0, 0), so the vertex (4, 0) at elevation
  // 3 lands at (-4, 0, -3).
  EXPECT_TRUE(isNear(corner, {-4, 0, -3}));
}

TEST_F(GraphicsCapture, TextsKeepTheStyleTheyWereDrawnWith) {
  KyGiTextStyle style;
  style.setTextSize(2.5);
  style.setFileName(L"gdt");
  // The length 3 counts, not the end of the string, so "abc" is captured. The direction along y
  // gives the rotation of a quarter turn.
  geometry().styledText({1, 2, 3}, kUp, {0, 1, 0}, L"abcdef", 3, false, style);
  geometry().plainText({}, kUp, {1, 0, 0}, 1, 1, 0.2, L"plain");
  geometry().plainText({}, kUp, {1, 0, 0}, 1, 1, 0, L"");
  // The empty text leaves no entity.
  ASSERT_EQ(take(), 2u);
  EXPECT_EQ(at<KyDbText>(0).textString(), L"abc");
  EXPECT_EQ(at<KyDbText>(0).height(), 2.5);
  EXPECT_NEAR(at<KyDbText>(0).rotation(), kPi / 2, 1e-12);
  ASSERT_TRUE(capture.getCapturedTextStyle(*captured[0]));
  EXPECT_EQ(capture.getCapturedTextStyle(*captured[0])->fileName(), L"gdt");
  // A style is kept per entity, and just for texts that were drawn with one.
  EXPECT_FALSE(capture.getCapturedTextStyle(*captured[1]));
}

TEST_F(GraphicsCapture, EntitiesLookAsTheTraitsSay) {
  Drawing drawing;
  const KyDbObjectId id = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  {
    const auto line = Drawing::write<KyDbLine>(id);
    (void)line->setColorIndex(5);
  }
  const auto line = Drawing::read<KyDbLine>(id);
  // Takes colour and layer from the line before it draws, as the first captured entity shows.
  capture.seedTraitsFromEntity(line.get());
  line->worldDraw(&capture);
  capture.traits().setColorIndex(257);
  // Set after the index, the true colour is the one that the next entity carries.
  capture.traits().setTrueColor(KyCmEntityColor(0xC2102030u));
  capture.traits().setLineWeight(50);
  line->worldDraw(&capture);
  geometry().nested(*line);  // as it is
  ASSERT_EQ(take(), 3u);
  EXPECT_EQ(captured[0]->colorIndex(), 5);
  EXPECT_EQ(captured[0]->layer(), drawing.database.layerZeroId());
  EXPECT_EQ(captured[1]->color().color(), 0xC2102030u);
  EXPECT_EQ(captured[1]->lineWeight(), 50);
  // A nested entity keeps its own line weight: the 50 still set in the traits does not reach it.
  EXPECT_EQ(captured[2]->lineWeight(), lineweight::kByLayer);
  line->worldDraw(&capture);  // what nobody takes goes with the capture
}

}  // namespace
