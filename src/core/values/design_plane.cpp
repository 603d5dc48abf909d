#include "core/values/design_plane.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/geometry.h"

namespace {

constexpr double kDesignPlane = 2147483647.0;  // the largest coordinate on every axis
constexpr double kMostEnlarged = 3.0;          // so that no more than one unit or two get lost

double reachOf(const KyDbExtents& extents) {
  const KyGePoint3d &low = extents.minPoint(), &high = extents.maxPoint();
  return std::max(std::abs(std::max({high.x, high.y, high.z})), std::abs(std::min({low.x, low.y, low.z})));
}

void flatten(KyDbExtents& extents) {
  const KyGePoint3d &low = extents.minPoint(), &high = extents.maxPoint();
  extents.set({low.x, low.y, 0.0}, {high.x, high.y, 0.0});
}

KyGePoint3d inWhole(double unit, const KyGePoint3d& point) {
  const auto round = [unit](double value) { return std::round(value / unit) * unit + 0.0; };  // no "-0"
  return {round(point.x), round(point.y), round(point.z)};
}

}  // namespace

KyGeMatrix3d DesignPlane::fit(KyDbExtents extents, double shownScale) const {
  if (extents.isEmpty()) return {};
  if (m_isFlat) flatten(extents);
  double uors = reachOf(extents) * m_uorsPerUnit;
  if (reachOf(extents) < 1e-10 || !std::isfinite(uors) || !(uors > 0.0)) return {};
  KyGeVector3d shift;
  if (uors > kDesignPlane) {
    shift = -inWhole(m_uorsPerMaster / m_uorsPerUnit, centreOf(extents)).toVector();
    extents.transformBy(KyGeMatrix3d::translation(shift));
    uors = std::max(reachOf(extents) * m_uorsPerUnit, 1.0);
  }
  double scale = 1.0;
  for (; uors > kDesignPlane; uors /= 10.0) scale /= 10.0;
  const auto isTooCoarse = [&] { return shownScale > kMostEnlarged * scale && uors < kDesignPlane / 100.0; };
  for (; uors < 1.0 || isTooCoarse(); uors *= 10.0) scale *= 10.0;
  return KyGeMatrix3d::scaling(scale).setTranslationPart(shift * scale);
}

bool DesignPlane::holds(const KyDbExtents& extents, const KyGePoint3d& origin) const {
  KyDbExtents placed = extents;
  placed.transformBy(KyGeMatrix3d::translation(origin.toVector()) * KyGeMatrix3d::scaling(m_uorsPerUnit));
  if (m_isFlat) flatten(placed);
  return reachOf(placed) <= kDesignPlane;
}

KyGePoint3d DesignPlane::inWholeMasterUnits(const KyGePoint3d& origin) const {
  return inWhole(m_uorsPerMaster, origin);
}
