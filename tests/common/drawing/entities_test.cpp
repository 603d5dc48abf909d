// What the core finds out about single entities and blocks of a drawing.
#include "common/drawing/entity_filters.h"
#include "core/geometry/entity_geometry.h"
#include "data/drawing.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_underlay.h"
#include "tests/support/geometry.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"

namespace {

using Entities = HostFixture;

// The three values are empty, all skipped and some skipped, read after each addition to the same
// block, so the expectations depend on the order in which the entities are added.
TEST_F(Entities, ABlockScanTellsHowMuchConverts) {
  Drawing drawing;
  const KyDbObjectId block = drawing.addBlock(L"Parts");
  const auto scan = [&](std::uint32_t flags) {
    MsBlockScan found;
    EXPECT_EQ(scanBlockForExport(Drawing::read<KyDbBlockTableRecord>(block).get(), flags, canBecomeCell, found),
              Status::Ok);
    return std::tuple(found.empty, found.allSkipped, found.someSkipped);
  };
  drawing.add(std::make_unique<KyDbDgnReference>(), block);
  // Without the flag the underlay is not counted at all: the block is empty rather than full of
  // skipped things.
  EXPECT_EQ(scan(0), std::tuple(true, false, false));
  EXPECT_EQ(scan(kScanDgnReferences), std::tuple(false, false, false));
  drawing.add(std::make_unique<KyDb3dSolid>(), block);
  drawing.add(std::make_unique<KyDbLight>(), block);
  // The underlay still lies in the block but stays uncounted, so the solid and the light, both
  // turned down, make up the whole. When all are skipped, some are skipped too.
  EXPECT_EQ(scan(0), std::tuple(false, true, true));
  drawing.add(std::make_unique<KyDbLine>(), block);
  // One line that converts clears "all skipped" and leaves "some skipped" set.
  EXPECT_EQ(scan(0), std::tuple(false, false, true));
}

TEST_F(Entities, OnlyOneStraightSegmentHasTwoEnds) {
  KyDbPolyline straight, bent;
  for (KyDbPolyline* polyline : {&straight, &bent}) {
    // The bulge belongs to the segment that starts at this vertex, so 0.5 turns the single segment
    // of the second polyline into an arc.
    polyline->addVertexAt(0, {1, 2}, polyline == &bent ? 0.5 : 0.0);
    polyline->addVertexAt(1, {3, 4});
    polyline->setElevation(5);
  }
  const KyDb3dPolyline two(Polyline3dType::Simple, {{1, 2, 3}, {4, 5, 6}}, false);
  const KyDb3dPolyline three(Polyline3dType::Simple, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, false);
  const KyDbXline endless;
  const KyDbRay ray;
  const KyDbPoint point({7, 8, 9});
  const struct {
    const KyDbEntity* entity;
    bool isLine;
    Status status;
    KyGePoint3d start{}, end{};
  } cases[] = {{&straight, true, Status::Ok, {1, 2, 5}, {3, 4, 5}},
               {&two, true, Status::Ok, {1, 2, 3}, {4, 5, 6}},
               {&endless, false, Status::Ok, {-500000, 0, 0}, {500000, 0, 0}},
               {&ray, false, Status::Ok, {0, 0, 0}, {1000000, 0, 0}},
               {&point, false, Status::Ok, {7, 8, 9}, {7, 8, 9}},
               {&bent, false, Status::InvalidInput},
               {&three, false, Status::InvalidInput},
               {nullptr, false, Status::MissingObject}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    KyGePoint3d start, end;
    EXPECT_EQ(isStraightLineEntity(c.entity), c.isLine);
    EXPECT_EQ(getLinearEntityEndPoints(c.entity, start, end), c.status);
    EXPECT_TRUE(isNear(start, c.start));
    EXPECT_TRUE(isNear(end, c.end));
  }
}

TEST_F(Entities, ATextInColumnsGivesWayToItsPieces) {
  KyDbMText text;
  text.setContents(L"left\\Pright");
  // The same vector serves all four calls, and the sizes 1, 2, 1, 2 hold only if each call
  // replaces what the one before left there.
  std::vector<MsTextPart> parts;
  ASSERT_EQ(explodeMTextColumns(&text, parts), Status::Ok);
  ASSERT_EQ(parts.size(), 1u);
  // A text that needs no splitting is lent, not copied: the part points at the caller's own
  // object, which must outlive it.
  EXPECT_EQ(parts[0].entity, &text);

  text.setColumnType(1);
  text.setColumnCount(2);
  ASSERT_EQ(explodeMTextColumns(&text, parts), Status::Ok);
  ASSERT_EQ(parts.size(), 2u);
  // The paragraph break gives two lines, one for each column. These pieces are new entities, so
  // the parts own them.
  EXPECT_TRUE(parts[0].owner && parts[1].owner);

  // Two columns are still set, but one line fills just the first of them, and the text itself
  // comes back.
  text.setContents(L"one piece");
  ASSERT_EQ(explodeMTextColumns(&text, parts), Status::Ok);
  ASSERT_EQ(parts.size(), 1u);
  EXPECT_EQ(parts[0].entity, &text);

  text.setShowsBorders(true);
  ASSERT_EQ(text.setNormal({1, -2, 3}), Status::Ok);
  ASSERT_EQ(text.setLocation({5, 6, 7}), Status::Ok);
  // With a single column the second part can come from the borders alone. The oblique normal shows
  // that the frame is built in the plane of the text.
  text.setColumnCount(1);
  ASSERT_EQ(explodeMTextColumns(&text, parts), Status::Ok);
  ASSERT_EQ(parts.size(), 2u);
  EXPECT_EQ(parts[0].entity, &text);
  const KyDbPolyline* frame = KyDbPolyline::cast(parts[1].entity);
  ASSERT_TRUE(frame && frame->isClosed());
  KyGePoint3d corner;
  ASSERT_EQ(frame->getPointAt(3, corner), Status::Ok);  // half a letter beyond the first one's top
  const KyGeVector3d up = text.normal().crossProduct(text.direction());
  EXPECT_TRUE(isNear(corner, text.location() + (up - text.direction()) * 0.5));
}

TEST_F(Entities, TheOutlineOfAnImageLiesInItsPlaneAndDoesNotCrossItself) {
  loadImageModule();
  KyDbWipeout upright;
  // The sides run along x and z, so their cross product points to -y. The origin at y = -3 lies 3
  // along that normal, which is the elevation expected below.
  ASSERT_EQ(upright.setOrientation({0, -3, 0}, {4, 0, 0}, {0, 0, 2}), Status::Ok);
  KyArray<KyGePoint2d> eight;
  // The second and fourth sides of this ring cross the first and third in such a way that the
  // outline passes through the middle of the image twice.
  eight.items() = {{-0.5, -0.5}, {0.5, 0.5}, {0.5, -0.5}, {-0.5, 0.5}};
  ASSERT_EQ(upright.setClipPolygon(KyDbRasterImage::kPolygon, eight), Status::Ok);

  std::vector<KyGePoint2d> outline;
  KyGeVector3d normal;
  double elevation = 0;
  ASSERT_EQ(dwgImageOutline3d(&upright, outline, normal, elevation), Status::Ok);
  EXPECT_NEAR(normal.y, -1, 1e-12);
  EXPECT_NEAR(elevation, 3, 1e-12);
  // The middle of the image is (2, -3, 1) in the world and (2, 1) in its plane. It must be a
  // vertex at both passes, so that two triangles touch there instead of crossing.
  EXPECT_EQ(std::ranges::count(outline, KyGePoint2d{2, 1}), 2);

  KyDbPolyline polyline;
  ASSERT_EQ(buildOutlinePolyline(&upright, polyline, true), Status::Ok);
  EXPECT_TRUE(polyline.isClosed());
  KyGePoint3d crossing;
  ASSERT_EQ(polyline.getPointAt(1, crossing), Status::Ok);
  EXPECT_TRUE(isNear(crossing, {2, -3, 1}));

  ASSERT_EQ(upright.setOrientation({0, 0, 7}, {4, 0, 0}, {0, 2, 0}), Status::Ok);
  ASSERT_EQ(dwgImageOutline2d(&upright, outline), Status::Ok);
  EXPECT_EQ(std::ranges::count(outline, KyGePoint2d{2, 1}), 2);
  EXPECT_EQ(dwgImageOutline2d(nullptr, outline), Status::InvalidInput);
}

}  // namespace
