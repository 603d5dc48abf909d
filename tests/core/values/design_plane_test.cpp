#include "core/values/design_plane.h"

#include <gtest/gtest.h>

#include <limits>

#include "tests/support/geometry.h"

namespace {

TEST(DesignPlaneTest, WhatDoesNotFitIsScaledByTensWhenItIsTooLargeInItselfOrElseMoved) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  const struct {
    KyGePoint3d low, high;
    double uorsPerUnit, scale;
    KyGeVector3d shift;
    double shownScale = 1.0;
  } cases[] = {{{0, 0, 0}, {2147483647, 2, 0}, 1, 1, {}},
               {{-2147483648, 0, 0}, {0, 2, 0}, 1, 1, {}},
               {{-3e9, 0, 0}, {0, 2, 0}, 1, 1, {1.5e9, -1, 0}},
               {{-5e9, 0, 0}, {0, 2, 0}, 1, 0.1, {}},
               {{1e12, 1e12, 0}, {1e12 + 10, 1e12 + 10, 0}, 1, 1, {-1e12 - 5, -1e12 - 5, 0}},
               {{0, 0, 0}, {3001, 2, 0}, 1e6, 1, {-1501, -1, 0}},  // in whole units
               {{0, 0, 0}, {0.02, 0, 0}, 1, 100, {}},
               {{0, 0, 0}, {1e-11, 0, 0}, 1, 1, {}},
               {{0, 0, 0}, {kInfinity, 1, 0}, 1, 1, {}},
               {{0, 0, 0}, {1e10, 1, 0}, 1e308, 1, {}},                 // no number holds the product
               {{0, 0, 0}, {1, 1, 0}, 10, 1000, {}, 1000},              // a block in unit size, in millimetres
               {{1000, 1000, 0}, {1001, 1001, 0}, 10, 1000, {}, 1000},  // its base point stays
               {{0, 0, 0}, {1, 1, 0}, 10, 1, {}, 2},
               // ... but not in a survey in metres that is moved to a house in millimetres
               {{3568000, 5344000, 0}, {3568050, 5344020, 0}, 10, 1000, {-3568025e3, -5344010e3, 0}, 1000}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const KyGeMatrix3d placement = DesignPlane(c.uorsPerUnit, c.uorsPerUnit, false).fit({c.low, c.high}, c.shownScale);
    EXPECT_DOUBLE_EQ(placement.scale(), c.scale);
    EXPECT_TRUE(isNear(placement.translationPart(), c.shift, 1e-5));
  }
}

// In metres of 10,000 UORs the plane is 429 km wide, and the steps are 100 km.
TEST(DesignPlaneTest, DrawingsOfOneRegionShareAnOriginAndLargeOnesFillThePlane) {
  constexpr double kWidth = 429496.7295;
  const struct {
    KyGePoint3d low, size, origin;  // the origin in metres
    double uorsPerMetre = 1e4;
    bool isFlat = false;
  } cases[] = {{{3510000, 5760000, 420}, {50, 20, 9}, {-3.5e6, -5.8e6, 0}},
               {{3549000, 5841000, 2900}, {500, 70, 60}, {-3.5e6, -5.8e6, 0}},
               {{3440000, 5800000, 0}, {400000, 90, 0}, {-3.64e6, -5.8e6, 0}},  // 40 km less, and it would not fit
               {{3500000.1234, 0, 0}, {kWidth, kWidth, 0}, {-3714748.4882, -214748.3648, 0}},
               {{3500, 5800, 2400}, {50, 20, 9}, {-4000, -6000, -2000}, 1e6},
               {{3500, 5800, 2400}, {50, 20, 9}, {-4000, -6000, 0}, 1e6, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const DesignPlane plane(c.uorsPerMetre, c.uorsPerMetre, c.isFlat);
    const KyDbExtents extents(c.low, c.low + c.size.toVector());
    const KyGePoint3d origin = plane.originFor(extents);
    EXPECT_TRUE(isNear(KyGePoint3d() + origin.toVector() / c.uorsPerMetre, c.origin, 1e-7)) << origin.x << origin.y;
    EXPECT_TRUE(plane.holds(extents, origin));
    EXPECT_FALSE(plane.holds(extents, {}));
  }
}

}  // namespace
