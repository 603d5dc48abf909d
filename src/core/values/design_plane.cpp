/*
 * Finds the scale and shift that bring the extents of a drawing into the range of 32-bit
 * coordinates. A fit settles the scale first, then tests a plane scaled by it, and looks for an
 * origin only when the extents don't lie there around zero or their base point is out of reach.
 * Extents are measured in UORs, without heights in flat files.
 */
#include "core/values/design_plane.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/geometry.h"

namespace {

constexpr double kWidth = DesignPlane::kHighest - DesignPlane::kLowest;
constexpr double kMostEnlarged = 3.0;  // so that no more than one unit or two get lost

double lowest(const KyGePoint3d& point) { return std::min({point.x, point.y, point.z}); }
double highest(const KyGePoint3d& point) { return std::max({point.x, point.y, point.z}); }

KyGePoint3d inWhole(double unit, const KyGePoint3d& point) {
  const auto round = [unit](double value) { return std::round(value / unit) * unit + 0.0; };  // no "-0"
  return {round(point.x), round(point.y), round(point.z)};
}

}  // namespace

KyDbExtents DesignPlane::measure(const KyDbExtents& extents) const {
  KyGePoint3d low = toDesign(extents.minPoint().toVector()), high = toDesign(extents.maxPoint().toVector());
  if (m_isFlat) low.z = high.z = 0.0;
  return {low, high};
}

bool DesignPlane::holds(const KyDbExtents& extents, const KyGePoint3d& origin) const {
  const KyDbExtents uors = measure(extents);
  const KyGeVector3d way{origin.x, origin.y, m_isFlat ? 0.0 : origin.z};
  // Half a unit more is rounded away.
  return lowest(uors.minPoint() + way) > kLowest - 0.5 && highest(uors.maxPoint() + way) < kHighest + 0.5;
}

bool DesignPlane::holdsBase(const KyDbExtents& extents, double shownScale) const {
  return shownScale <= 1.0 || scaledBy(shownScale).holds(extents, {});
}

KyGeMatrix3d DesignPlane::fit(const KyDbExtents& extents, double shownScale) const {
  if (extents.isEmpty()) return {};
  const double scale = scaleFor(extents, shownScale);
  const DesignPlane scaled = scaledBy(scale);
  KyGeMatrix3d placement = KyGeMatrix3d::scaling(scale);
  if (scaled.holds(extents, {}) && holdsBase(extents, shownScale)) return placement;
  // The matrix works on drawing units before they become UORs, so the origin is divided by the
  // unscaled factor.
  return placement.setTranslationPart(scaled.originInSteps(extents, m_uorsPerMaster).toVector() / m_uorsPerUnit);
}

double DesignPlane::scaleFor(const KyDbExtents& extents, double shownScale) const {
  const KyDbExtents uors = measure(extents);
  double width = highest(KyGePoint3d() + (uors.maxPoint() - uors.minPoint()));
  double scale = 1.0;
  if (!std::isfinite(width)) return scale;
  // A side of 5e10 UORs takes two steps, over 5e9 to 5e8, which gives a scale of 0.01.
  for (; width >= kWidth + 1.0; width /= 10.0) scale /= 10.0;
  double reach = std::max(width / 2.0, 1.0);
  if (holds(extents, {}) && holdsBase(extents, shownScale))
    reach = std::max(highest(uors.maxPoint()), -lowest(uors.minPoint()));
  if (reach < 1e-10) return scale;  // a point
  const auto isTooCoarse = [&] { return shownScale > kMostEnlarged * scale && reach < kHighest / 100.0; };
  // A reach of 5000 shown at 1000 ends at scale 1000 and reach 5e6. Enlarging starts only below a
  // hundredth of the highest coordinate, so its last step stays below a tenth.
  for (; reach < 1.0 || isTooCoarse(); reach *= 10.0) scale *= 10.0;
  return scale;
}

KyGePoint3d DesignPlane::originFor(const KyDbExtents& extents) const {
  // Rounding to a step of at most a quarter of the width moves the middle by an eighth at most.
  // With 1000 UORs per master unit the step is 1e6 master units.
  const double mostMasterUnits = kWidth / 4.0 / m_uorsPerMaster;
  return originInSteps(extents, m_uorsPerMaster * std::pow(10.0, std::floor(std::log10(mostMasterUnits))));
}

// Minus the middle in whole steps; finer ones only while the plane doesn't hold it.
KyGePoint3d DesignPlane::originInSteps(const KyDbExtents& extents, double step) const {
  constexpr double kDown = -0.25;  // for halves: the plane reaches one unit further below zero than above
  const KyGePoint3d way = KyGePoint3d() - centreOf(measure(extents)).toVector();
  if (!std::isfinite(way.x + way.y + way.z)) return {};
  for (; step >= 1.0; step /= 10.0) {
    const KyGePoint3d origin = inWhole(1.0, inWhole(step, way));
    if (holds(extents, origin)) return origin;
  }
  // Extents from -4294967295 to 0 have 2147483647.5 as their way, which would round to one unit
  // too many; a quarter less gives 2147483647.
  return inWhole(1.0, way + KyGeVector3d{kDown, kDown, kDown});
}
