/*
 * Checks how findHatchIslands sorts the loops of a hatch into outlines and holes, and which loop
 * owns a hole. Pairs of loops that touch, coincide or nearly meet are tried in both orders, and a
 * last case gives an arc an absurd angle.
 */
#include "common/fills/hatch_islands.h"

#include <gtest/gtest.h>

#include "platform/host/entities/db_hatch.h"

// Loops may touch each other, and arcs are only followed closely: neither makes an outline of an island, nor an island
// of a neighbour.
TEST(HatchIslands, LieInTheLoopsAroundThem) {
  using Points = std::vector<KyGePoint2d>;
  // In the fourth row the second loop fills the notch of a U: all its corners lie on the outline,
  // yet it is outside. In the fifth, two bulges of 1 make a circle of radius 5, and the corner at
  // -4.98 is just 0.02 inside.
  const struct {
    Points outline, other;
    std::vector<double> bulges;  // of the outline
    bool isIsland;
  } cases[] = {
      {{{0, 0}, {9, 0}, {9, 9}, {0, 9}}, {{0, 2}, {3, 2}, {3, 5}, {0, 5}}, {}, true},          // at its edge
      {{{0, 0}, {9, 0}, {9, 9}, {0, 9}}, {{9, 2}, {12, 2}, {12, 5}, {9, 5}}, {}, false},       // beside it
      {{{0, 0}, {9, 0}, {9, 9}, {0, 9}}, {{4.5, 0}, {9, 4.5}, {4.5, 9}, {0, 4.5}}, {}, true},  // corners at edges
      {{{0, 0}, {9, 0}, {9, 9}, {6, 9}, {6, 3}, {3, 3}, {3, 9}, {0, 9}}, {{3, 3}, {6, 3}, {6, 9}, {3, 9}}, {}, false},
      {{{-5, 0}, {5, 0}}, {{-4.98, 0}, {0, -1}, {1, 1}}, {1, 1}, true},                // in a circle
      {{{0, 0}, {9, 0}, {9, 9}, {0, 9}}, {{0, 0}, {9, 0}, {9, 9}, {0, 9}}, {}, true},  // the same again
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(&one - cases);
    for (const bool otherFirst : {false, true}) {
      KyDbHatch hatch;
      for (const bool isOther : {otherFirst, !otherFirst}) {
        const Status status = isOther ? hatch.appendLoop(hatchloop::kDefault, one.other, {})
                                      : hatch.appendLoop(hatchloop::kDefault, one.outline, one.bulges);
        ASSERT_EQ(status, Status::Ok);
      }
      const std::vector<MsHatchIsland> islands = findHatchIslands(hatch);
      ASSERT_EQ(islands.size(), 2u);
      EXPECT_FALSE(islands[0].isHole());
      EXPECT_EQ(islands[1].isHole(), one.isIsland);
      if (one.isIsland) {
        // The owner is the loop's number in the hatch: 1 if the outline was appended second,
        // otherwise 0. Of two equal loops the first one owns the other, whatever the order.
        EXPECT_EQ(islands[1].owner, one.other != one.outline && otherFirst);
      }
    }
  }
}

TEST(HatchIslands, AreFoundWhateverAngleADamagedDrawingSays) {
  KyGeCurveArray edges;
  // Following this sweep in steps of a fixed angle would never come to an end.
  edges.append(std::make_shared<KyGeCircArc2d>(KyGePoint2d{5, 5}, 2.0, 0.0, 1e301));
  KyGeEdgeTypeArray types;
  types.append(HatchEdgeType::CircularArc);
  KyDbHatch hatch;
  ASSERT_EQ(hatch.appendLoop(hatchloop::kDefault, {{0, 0}, {9, 0}, {9, 9}, {0, 9}}, {}), Status::Ok);
  ASSERT_EQ(hatch.appendLoop(hatchloop::kDefault, edges, types), Status::Ok);
  EXPECT_EQ(findHatchIslands(hatch).size(), 2u);
  std::vector<KyGePoint2d> starts, ends;
  EXPECT_EQ(hatch.getHatchLinesData(starts, ends), Status::Ok);
}
