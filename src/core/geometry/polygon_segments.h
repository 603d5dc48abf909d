// Where segments cross, for the polygon operations.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "core/values/tolerance.h"
#include "platform/host/geometry/ge.h"

namespace polygon {

using Points = std::vector<KyGePoint2d>;

struct Crossing {
  double first;  // 0 to 1 along the first segment
  double second;
  KyGePoint2d point;
};

// Both ends of b lie on the infinite line through a.
inline bool onOneLine(const KyGePoint2d& a1, const KyGePoint2d& a2, const KyGePoint2d& b1, const KyGePoint2d& b2,
                      double tolerance) {
  const KyGeVector2d a = a2 - a1;
  return std::max(std::abs(a.cross(b1 - a1)), std::abs(a.cross(b2 - a1))) <= tolerance * a.length();
}

// Segments that only touch at an end, or that lie on one line, do not cross.
inline std::optional<Crossing> crossing(const KyGePoint2d& a1, const KyGePoint2d& a2, const KyGePoint2d& b1,
                                        const KyGePoint2d& b2) {
  if (std::max(a1.x, a2.x) < std::min(b1.x, b2.x) || std::max(b1.x, b2.x) < std::min(a1.x, a2.x) ||
      std::max(a1.y, a2.y) < std::min(b1.y, b2.y) || std::max(b1.y, b2.y) < std::min(a1.y, a2.y)) {
    return std::nullopt;
  }
  const KyGeVector2d a = a2 - a1, b = b2 - b1, between = b1 - a1;
  const double lengthA = a.length(), lengthB = b.length(), turn = a.cross(b);
  const double tolerance = KyGeContext::gTol.equalPoint;
  if (lengthA <= tolerance || lengthB <= tolerance || turn == 0.0) return std::nullopt;
  if (onOneLine(a1, a2, b1, b2, tolerance)) return std::nullopt;

  const double s = between.cross(b) / turn, t = between.cross(a) / turn;
  const auto within = [](double parameter, double length) {
    return parameter * length >= kTiny && (1.0 - parameter) * length >= kTiny;
  };
  if (!within(s, lengthA) || !within(t, lengthB)) return std::nullopt;
  return Crossing{s, t, a1 + a * s};
}

inline bool samePlace(const KyGePoint2d& a, const KyGePoint2d& b) { return a.distanceTo(b) < kTiny; }

}  // namespace polygon
