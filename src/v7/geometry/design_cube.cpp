/*
 * Tests segments against the faces of the cube and cuts them there, one axis at a time. The inside
 * and outside tests are not opposites: a segment that crosses a face is neither, and those are the
 * ones the clipping works on.
 */
#include "v7/geometry/design_cube.h"

#include <algorithm>
#include <iterator>

#include "core/values/design_plane.h"

namespace {

using Axis = double KyGePoint3d::*;
constexpr Axis kLastAxisFirst[] = {&KyGePoint3d::z, &KyGePoint3d::y, &KyGePoint3d::x};
constexpr double kLow = DesignPlane::kLowest, kHigh = DesignPlane::kHighest;

}  // namespace

bool isInsideDesignPlane(const KyGePoint3d& point, bool is3D) {
  const KyGePoint3d counted{point.x, point.y, is3D ? point.z : 0.0};
  return isSegmentInsideDesignCube(counted, counted);
}

// Two ends inside are enough, as the cube is convex. Points on a face count as inside.
bool isSegmentInsideDesignCube(const KyGePoint3d& start, const KyGePoint3d& end) {
  return std::all_of(std::begin(kLastAxisFirst), std::end(kLastAxisFirst), [&](Axis axis) {
    const auto [low, high] = std::minmax(start.*axis, end.*axis);
    return low >= kLow && high <= kHigh;
  });
}

bool isSegmentOutsideDesignCube(const KyGePoint3d& start, const KyGePoint3d& end) {
  return std::any_of(std::begin(kLastAxisFirst), std::end(kLastAxisFirst), [&](Axis axis) {
    const auto [low, high] = std::minmax(start.*axis, end.*axis);
    return high < kLow || low > kHigh;
  });
}

void clipSegmentToDesignCube(KyGePoint3d& start, KyGePoint3d& end) {
  // Each cut is reckoned from the original ends, so rounding does not build up from axis to axis.
  const KyGePoint3d from = start, to = end;
  for (Axis axis : kLastAxisFirst) {
    if (isSegmentInsideDesignCube(start, end) || isSegmentOutsideDesignCube(start, end)) break;
    const auto cutAt = [&](double face) {
      KyGePoint3d cut = from + (to - from) * ((face - from.*axis) / (to.*axis - from.*axis));
      // Sets the coordinate exactly, or rounding could leave it just beyond the face. From 0 to
      // twice kHigh the factor is 0.5, and the other two coordinates are taken halfway.
      cut.*axis = face;
      return cut;
    };
    // References, so that a cut changes start or end in place and the segment keeps its direction.
    KyGePoint3d& low = start.*axis < end.*axis ? start : end;
    KyGePoint3d& high = &low == &start ? end : start;
    if (low.*axis < kLow && high.*axis > kLow) low = cutAt(kLow);
    if (high.*axis > kHigh && low.*axis < kHigh) high = cutAt(kHigh);
  }
  if (isSegmentOutsideDesignCube(start, end)) start = end = {};
}
