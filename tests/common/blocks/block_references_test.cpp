/*
 * Checks that clips set on a block reference are read back as closed rings in a known form, and
 * that points, attributes and boundary entities convert as expected. The clip tests share a
 * fixture that places one block in a drawing. They store a clip through the reference's id, then
 * open the reference again and read the clip into an MsBlockClip, so each check covers writing and
 * reading together. The remaining tests build their own entities and need a drawing only where a
 * block has to be looked up by its id.
 */
#include "common/blocks/block_references.h"

#include "common/blocks/attributes.h"
#include "common/blocks/shared_cells.h"
#include "common/references/clips.h"
#include "data/drawing.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/geometry.h"
#include "tests/support/host_fixture.h"

namespace {

// The block holds a single diagonal from (0, 0) to (10, 10) and is inserted at x = 100, so it
// covers 100 to 110 by 0 to 10 in the drawing. The expected numbers in the tests rest on these
// sizes.
class BlockClips : public HostFixture {
 protected:
  BlockClips() : m_block(m_drawing.addBlock(L"TABLE")) {
    m_drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{0, 0, 0}, KyGePoint3d{10, 10, 0}), m_block);
    m_reference = m_drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{100, 0, 0}, m_block));
  }

  // Passes the status on instead of checking it, because some tests expect a refusal. The back
  // distance is left unset here; a test that needs one has to define the filter itself.
  Status clip(std::vector<KyGePoint2d> points, bool isInverted = false, double front = kNoClipDistance) {
    return addClipFilterToBlockReference(KyArray<KyGePoint2d>(std::move(points)), {}, KyGeVector3d::kUnitZ, m_reference,
                                         front, kNoClipDistance, isInverted);
  }
  // Expects Ok even where no clip exists: whether there is one is told by m_found alone. The flag
  // is reset first so that an earlier read cannot answer for this one.
  MsBlockClip readClip() {
    MsBlockClip clip;
    m_found = false;
    EXPECT_EQ(readClipFilterOfBlockReference(reference().get(), m_found, clip), Status::Ok);
    return clip;
  }
  KyDbOpened<KyDbBlockReference> reference() { return Drawing::read<KyDbBlockReference>(m_reference); }

  // Has to stay the first member: the constructor uses it to make m_block, and members are
  // initialised in the order of their declaration.
  Drawing m_drawing;
  KyDbObjectId m_block;
  KyDbObjectId m_reference;
  bool m_found = false;
};

// Counts the edges that cross the height of the point to its right; an odd count means inside. The
// ring must repeat its first point at the end, as no edge is added from the last point to the
// first. In a square from (0, 0) to (4, 4), the point (1, 1) has only the edge at x = 4 to its
// right, so it is inside.
bool isInside(const std::vector<KyGePoint2d>& ring, const KyGePoint2d& point) {
  bool inside = false;
  for (std::size_t i = 0; i + 1 < ring.size(); ++i) {
    const KyGePoint2d &a = ring[i], &b = ring[i + 1];
    // Also skips level edges, which keeps the division below from dividing by zero.
    if ((a.y > point.y) == (b.y > point.y)) continue;
    if (point.x < a.x + (point.y - a.y) / (b.y - a.y) * (b.x - a.x)) inside = !inside;
  }
  return inside;
}

}  // namespace

TEST_F(BlockClips, KeepOnlyTheCornersOfTheirPolygon) {
  // Of the seven points, (5, 0) lies on a straight edge, (10, 0) comes twice and the last repeats
  // the first. Four corners remain, and the closing point makes five.
  ASSERT_EQ(clip({{0, 0}, {5, 0}, {10, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}, true), Status::Ok);
  const MsBlockClip read = readClip();
  EXPECT_TRUE(m_found);
  EXPECT_TRUE(read.isInverted);
  EXPECT_EQ(read.points.size(), 5u);  // closed
  EXPECT_TRUE(read.points.front() == read.points.back());
  EXPECT_TRUE(isNear(KyGePoint3d{}.transformBy(read.inverseBlockTransform), {-100, 0, 0}));
}

TEST_F(BlockClips, WithoutAnAreaAreNone) {
  EXPECT_EQ(clip({}), Status::InvalidInput);
  // Three equal points are accepted, unlike an empty list, but leave no clip to be found.
  EXPECT_EQ(clip({{3, 3}, {3, 3}, {3, 3}}), Status::Ok);
  readClip();
  EXPECT_FALSE(m_found);
}

TEST_F(BlockClips, OfTwoCornersAreRectangles) {
  // Only there to give the reference a filter, whose definition is then replaced by one of two
  // points.
  ASSERT_EQ(clip({{0, 0}, {9, 0}, {9, 9}}, false, 10), Status::Ok);
  {
    // The scope ends both handles before readClip opens the reference again.
    const KyDbOpened<KyDbBlockReference> open = reference();
    KyDbFilter* found = nullptr;
    ASSERT_EQ(KyDbIndexFilterManager::getFilter(open.get(), KyDbSpatialFilter::desc(), OpenMode::Write, found),
              Status::Ok);
    const KyDbOpened<KyDbSpatialFilter> filter(KyDbSpatialFilter::cast(found));
    ASSERT_EQ(filter->setDefinition(KyArray<KyGePoint2d>({{1, 2}, {5, 7}}), KyGeVector3d::kUnitZ, 0, 10,
                                    kNoClipDistance, true),
              Status::Ok);
  }
  const MsBlockClip read = readClip();
  const std::vector<KyGePoint2d> expected{{1, 2}, {1, 7}, {5, 7}, {5, 2}, {1, 2}};
  ASSERT_EQ(read.points.size(), expected.size());
  for (std::size_t i = 0; i < expected.size(); ++i) EXPECT_TRUE(read.points[i] == expected[i]) << i;
  EXPECT_EQ(read.frontDistance, 10);
  // No back was set, and the front's distance is expected in its place.
  EXPECT_EQ(read.backDistance, 10);

  std::vector<KyGePoint3d> polygon;
  const KyGeMatrix3d shift = KyGeMatrix3d::translation({0, 0, 3});
  ASSERT_EQ(getClipPolygonOfBlockReference(reference().get(), shift, m_found, polygon), Status::Ok);
  ASSERT_EQ(polygon.size(), 5u);
  // The second corner is (5, 2) here but (1, 7) in the ring above, so the two functions do not
  // list corners in the same order. The height 3 comes from the matrix, while the reference's own
  // offset of 100 is not added.
  EXPECT_TRUE(isNear(polygon[1], {5, 2, 3}));
}

// The clip still hides the same part when the reference was moved after it was clipped.
TEST_F(BlockClips, ThatHideTheirInsideBecomeOnesWithAHole) {
  ASSERT_EQ(clip({{104, 4}, {106, 4}, {106, 6}, {104, 6}}, true), Status::Ok);
  {
    const KyDbOpened<KyDbBlockReference> open = Drawing::write<KyDbBlockReference>(m_reference);
    ASSERT_EQ(open->transformBy(KyGeMatrix3d::translation({5000, 0, 0})), Status::Ok);
  }
  MsBlockClip read = readClip();
  turnInvertedClip(*reference(), read);
  EXPECT_FALSE(read.isInverted);
  EXPECT_FALSE(isInside(read.points, {105, 5}));
  // These points lie within the block's 100 to 110 by 0 to 10 but outside the hole from 104 to
  // 106. They are given as before the move by 5000, since the ring keeps the coordinates in which
  // it was clipped.
  for (const KyGePoint2d& shown : {KyGePoint2d{100.5, 9}, {109.5, 1}, {103, 5}}) {
    EXPECT_TRUE(isInside(read.points, shown)) << shown.x;
  }
}

TEST(Points, StandTurnedAsTheDrawingSays) {
  KyDbPoint point;
  ASSERT_EQ(point.setEcsRotation(0.3), Status::Ok);
  EXPECT_TRUE(isNear(KyGeVector3d(KyGeVector3d::kUnitX).transformBy(orientationOfPoint(point)),
                     {std::cos(0.3), std::sin(0.3), 0}));
}

TEST(Attributes, AnInvisibleOneIsAnInvisibleText) {
  KyDbAttributeDefinition definition({}, L"12", L"PRICE", L"");
  for (const bool isInvisible : {false, true}) {
    ASSERT_EQ(definition.setInvisible(isInvisible), Status::Ok);
    EXPECT_EQ(textOfAttribute(definition)->visibility() == Visibility::Invisible, isInvisible);
  }
}

TEST(ClipBoundaries, FollowArcsAndLinesThatRunBackwards) {
  Drawing drawing;
  KyDbPolyline round;
  // A bulge of 1 is a half circle that runs counterclockwise, so from (0, 0) to (4, 0) it dips to
  // (2, -2). A boundary that took only the vertices would stay at y = 0.
  ASSERT_EQ(round.addVertexAt(0, {0, 0}, 1.0), Status::Ok);
  ASSERT_EQ(round.addVertexAt(1, {4, 0}), Status::Ok);
  std::vector<KyGePoint3d> points;
  ASSERT_EQ(boundaryFromEntities(round, points), Status::Ok);
  EXPECT_TRUE(std::ranges::any_of(points, [](const KyGePoint3d& point) { return point.y < -1.9; }));

  const KyDbObjectId block = drawing.addBlock(L"FIELD");
  const KyGePoint3d a{0, 0, 0}, b{4, 0, 0}, c{0, 3, 0};
  // The second line starts at a, where the first one starts too, so the first has to be turned
  // round: b, a, c. The third then runs from c back to b, against its own direction.
  for (const auto& [start, end] : {std::pair{a, b}, {a, c}, {b, c}}) {
    drawing.add(std::make_unique<KyDbLine>(start, end), block);
  }
  const KyDbObjectId id = drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  points.clear();
  ASSERT_EQ(boundaryFromEntities(*kydbPeek<KyDbBlockReference>(id), points), Status::Ok);
  EXPECT_EQ(points, (std::vector<KyGePoint3d>{b, a, c, b}));
}

TEST(ClipBoundaries, HaveAFrontAndABack) {
  KyDbBlockReference reference;
  const KyArray<KyGePoint2d> square({{0, 0}, {4, 0}, {4, 4}, {0, 4}});
  // This reference is in no drawing, so the filter is added to the object itself instead of
  // through an id.
  ASSERT_EQ(addClipFilter(reference, square, {}, KyGeVector3d::kUnitZ, 5.0, -2.0, false), Status::Ok);
  bool isClipped = false;
  MsBlockClip clip;
  ASSERT_EQ(readClipFilterOfBlockReference(&reference, isClipped, clip), Status::Ok);
  ASSERT_TRUE(isClipped);
  EXPECT_EQ(clip.frontDistance, 5.0);
  EXPECT_EQ(clip.backDistance, -2.0);
}
