#include "core/values/design_plane.h"

#include <gtest/gtest.h>

#include <limits>

#include "tests/support/geometry.h"

namespace {

TEST(DesignPlaneTest, WhatDoesNotFitIsMovedAndScaledByTensWhenItIsTooLargeInItself) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  const struct {
    KyGePoint3d low, high;
    double uorsPerUnit, scale;
    KyGeVector3d shift;
    double shownScale = 1.0;
  } cases[] = {{{0, 0, 0}, {2147483647, 2, 0}, 1, 1, {}},
               {{-3e9, 0, 0}, {0, 2, 0}, 1, 1, {1.5e9, -1, 0}},
               {{-5e9, 0, 0}, {0, 2, 0}, 1, 0.1, {2.5e8, -0.1, 0}},
               {{1e12, 1e12, 0}, {1e12 + 10, 1e12 + 10, 0}, 1, 1, {-1e12 - 5, -1e12 - 5, 0}},
               {{0, 0, 0}, {3001, 2, 0}, 1e6, 1, {-1501, -1, 0}},  // in whole units
               {{0, 0, 0}, {0.02, 0, 0}, 1, 100, {}},
               {{0, 0, 0}, {1e-11, 0, 0}, 1, 1, {}},
               {{0, 0, 0}, {kInfinity, 1, 0}, 1, 1, {}},
               {{0, 0, 0}, {1e10, 1, 0}, 1e308, 1, {}},                 // no number holds the product
               {{0, 0, 0}, {1, 1, 0}, 10, 1000, {}, 1000},              // a block in unit size, in millimetres
               {{1000, 1000, 0}, {1001, 1001, 0}, 10, 1000, {}, 1000},  // its base point stays
               {{0, 0, 0}, {1, 1, 0}, 10, 1, {}, 2}};
  for (const auto& c : cases) {
    const KyGeMatrix3d placement = DesignPlane(c.uorsPerUnit, c.uorsPerUnit, false).fit({c.low, c.high}, c.shownScale);
    EXPECT_DOUBLE_EQ(placement.scale(), c.scale) << c.high.x;
    EXPECT_TRUE(isNear(placement.translationPart(), c.shift, 1e-5)) << c.high.x;
  }
}

}  // namespace
