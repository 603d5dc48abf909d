/*
 * Checks how a point moves around a circle onto a given direction.
 */
#include "v7/annotation/radius_point.h"

#include <gtest/gtest.h>

TEST(RadiusPoint, KeepsItsDistanceInTheNewDirection) {
  struct Case {
    KyGePoint3d direction, point, moved;
  };
  // In the first case the point lies 3 from the centre (1, 1); straight up from there that makes
  // (1, 4).
  for (const Case& c : {Case{{1, 9, 0}, {4, 1, 0}, {1, 4, 0}}, Case{{-5, 1, 0}, {4, 1, 0}, {-2, 1, 0}},
                        Case{{1, 1, 0}, {4, 1, 0}, {4, 1, 0}},     // no direction
                        Case{{1, 9, 0}, {1, 1, 0}, {1, 1, 0}},     // no radius
                        Case{{1, 9, 5}, {4, 1, 0}, {1, 4, 0}}}) {  // out of the plane
    KyGePoint3d point = c.point;
    movePointOntoCircleDirection({1, 1, 0}, c.direction, KyGeVector3d::kUnitZ, point);
    EXPECT_EQ(point, c.moved);
  }
}
