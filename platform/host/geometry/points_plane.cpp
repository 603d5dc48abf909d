/*
 * Takes the point farthest from the first one, then the point farthest to the side of that line,
 * and lets these two span a candidate plane. If nothing leaves the line by more than the slack,
 * the answer is Linear; otherwise the points are measured against the candidate, and one outlier
 * makes the answer NonPlanar.
 */
#include "platform/host/geometry/points_plane.h"

#include <algorithm>

Planarity pointsPlanarity(const std::vector<KyGePoint3d>& points, KyGePlane* plane) {
  // Reset first, so an empty or non-planar input leaves a default plane.
  if (plane) *plane = KyGePlane();
  if (points.empty()) return Planarity::Linear;
  const KyGePoint3d& base = points.front();
  auto farthest = [&](auto measure) {
    return *std::max_element(points.begin(), points.end(),
                             [&](const KyGePoint3d& a, const KyGePoint3d& b) { return measure(a) < measure(b); });
  };
  const KyGeVector3d reach = farthest([&](const KyGePoint3d& p) { return p.distanceTo(base); }) - base;
  const double size = reach.length();
  // Coordinates have 15 to 16 digits: what lies off by less than their rounding lies in the plane.
  const double slack = KyGeContext::gTol.equalPoint + 1e-13 * base.toVector().length() + 1e-12 * size;

  const KyGeVector3d along = size > slack ? reach / size : KyGeVector3d::kUnitX;
  auto aside = [&](const KyGePoint3d& p) { return (p - base).crossProduct(along).length(); };
  const KyGePoint3d corner = farthest(aside);
  if (size <= slack || aside(corner) <= slack) {
    // Z without its part along the line is the most upright normal: for (0.6, 0, 0.8) it is
    // (-0.48, 0, 0.36). A vertical line leaves nothing, so another perpendicular is taken.
    const KyGeVector3d up = KyGeVector3d::kUnitZ - along * along.z;
    if (plane) *plane = KyGePlane(base, up.isZeroLength() ? along.perpendicularVector() : up);
    return Planarity::Linear;
  }
  KyGeVector3d normal = along.crossProduct(corner - base);
  normal = normal / normal.length();
  const KyGePlane found(base, normal);
  for (const KyGePoint3d& point : points)
    if (std::abs(found.signedDistanceTo(point)) > slack) return Planarity::NonPlanar;
  if (plane) *plane = found;
  return Planarity::Planar;
}
