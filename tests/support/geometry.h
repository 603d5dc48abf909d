// Comparisons of points, vectors and boxes that print what differs.
#pragma once

#include <gtest/gtest.h>

#include "platform/host/geometry/ge.h"

inline constexpr double kClose = 1e-6;    // in drawing units
inline constexpr double kOneUnit = 1e-3;  // of the resolution of version 7 designs, in the drawing
inline constexpr double kM = 10000;       // UORs in a metre of version 8 designs

inline ::testing::AssertionResult isNear(const KyGePoint3d& a, const KyGePoint3d& b, double tolerance = 1e-9) {
  if (a.distanceTo(b) <= tolerance) return ::testing::AssertionSuccess();
  return ::testing::AssertionFailure() << "(" << a.x << ", " << a.y << ", " << a.z << ") is not (" << b.x << ", " << b.y
                                       << ", " << b.z << ")";
}
inline ::testing::AssertionResult isNear(const KyGeVector3d& a, const KyGeVector3d& b, double tolerance = 1e-9) {
  return isNear(KyGePoint3d() + a, KyGePoint3d() + b, tolerance);
}
inline ::testing::AssertionResult isNear(const KyDbExtents& a, const KyDbExtents& b, double tolerance = 1e-9) {
  ::testing::AssertionResult low = isNear(a.minPoint(), b.minPoint(), tolerance);
  return low ? isNear(a.maxPoint(), b.maxPoint(), tolerance) : low;
}
