/*
 * Checks to which edge of an entity a dimension point is tied when several edges could claim it.
 * The tests put a polyline in the drawing and ask makePointReference for a reference from a point,
 * a named edge and a kind of snap. The edge named by the design wins if the point fits it;
 * otherwise the first one that fits is taken. The last test needs no drawing and checks which
 * points the segments of stacked and chained dimensions use.
 */
#include "common/dimensions/snaps.h"

#include <gtest/gtest.h>

#include "data/drawing.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/module_fixture.h"

namespace {

struct DimensionTies : ModuleFixture {
  Drawing drawing;
};

}  // namespace

// The first edge of the outline and the third one cross in (3.6, 3.6).
TEST_F(DimensionTies, APointOfTwoEdgesBelongsToTheOneThatTheDesignNames) {
  auto outline = std::make_unique<KyDbPolyline>();
  int index = 0;
  for (const KyGePoint2d& point : {KyGePoint2d{0, 0}, {10, 10}, {10, 2}, {0, 4.5}}) {
    ASSERT_EQ(outline->addVertexAt(index++, point), Status::Ok);
  }
  outline->setClosed(true);
  outline->setElevation(7);
  const KyDbObjectId id = drawing.add(std::move(outline));

  // Edges count from 1, and the fourth closes the outline. The crossing lies at 0.36 of the first
  // edge and, as the third runs from x = 10 back to 0, at 0.64 of that one. With edge 2 named, the
  // fraction 0.64 alone does not lead to edge 3. The points carry the outline's elevation of 7.
  const struct {
    int edge;
    double fraction;
    KyGePoint3d point;
    SnapType type;
    int tiedEdge;
  } cases[] = {
      {1, 0.36, {3.6, 3.6, 7}, SnapType::Nearest, 1}, {3, 0.64, {3.6, 3.6, 7}, SnapType::Nearest, 3},
      {2, 0.64, {3.6, 3.6, 7}, SnapType::Nearest, 1},  // the edge was another one
      {9, 0.64, {3.6, 3.6, 7}, SnapType::Nearest, 1},  // or there is none of that number
      {4, 0.00, {0.0, 0.0, 7}, SnapType::Start, 1},    // where the outline closes
      {4, 1.00, {0.0, 0.0, 7}, SnapType::End, 4},     {4, 0.50, {0.0, 2.25, 7}, SnapType::Middle, 4},
  };
  for (const auto& c : cases) {
    const DimSnap snap{DimSnap::Kind::OnCurve, c.edge, c.fraction};
    const std::unique_ptr<KyDbOsnapPointRef> reference = makePointReference(c.point, snap, {{id}});
    ASSERT_TRUE(reference) << c.edge;
    EXPECT_EQ(reference->snapType(), c.type) << c.edge;
    EXPECT_EQ(reference->mainPath().edge, c.tiedEdge) << c.edge;
  }
}

TEST_F(DimensionTies, TheCentreOfTwoArcsBelongsToTheOneThatTheDesignNames) {
  auto circle = std::make_unique<KyDbPolyline>();
  ASSERT_EQ(circle->addVertexAt(0, {4, 5}, 1.0), Status::Ok);
  ASSERT_EQ(circle->addVertexAt(1, {8, 5}, 1.0), Status::Ok);
  circle->setClosed(true);
  const KyDbObjectId id = drawing.add(std::move(circle));
  // Two half circles share the centre (6, 5), so only the named number can tell them apart. There
  // is no third arc, and the first is used instead.
  for (const auto& [named, tied] : {std::pair{1, 1}, {2, 2}, {3, 1}}) {
    const auto reference = makePointReference({6, 5, 0}, {DimSnap::Kind::Centre, named}, {{id}});
    ASSERT_TRUE(reference) << named;
    EXPECT_EQ(reference->snapType(), SnapType::Center) << named;
    EXPECT_EQ(reference->mainPath().edge, tied) << named;
  }
}

TEST(DimensionTiesOf, StackedOnesAllBeginAtTheFirstPoint) {
  const auto first = [](std::uint8_t kind, std::size_t segment, bool isStacked, std::size_t tie) {
    // Points count from 0, so the third segment of a chain begins at point 2, while a stacked one
    // goes back to point 0.
    return findDimTies(kind, segment, isStacked, false).at(tie).point;
  };
  EXPECT_EQ(first(1, 3, true, 0), 0u);
  EXPECT_EQ(first(1, 3, false, 0), 2u);
  EXPECT_EQ(first(5, 4, true, 1), 1u);
  EXPECT_EQ(first(5, 4, false, 1), 3u);
}
