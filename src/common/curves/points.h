// What the 2D and the 3D class of an element do differently with a point. Points of 2D elements lie at height 0.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "core/values/units.h"
#include "platform/host/geometry/ge.h"

template <class Point>
inline constexpr std::uint32_t kAxes = sizeof(Point) / sizeof(double);

inline KyGePoint3d inSpace(const KyGePoint2d& point) { return {point.x, point.y, 0.0}; }
inline const KyGePoint3d& inSpace(const KyGePoint3d& point) { return point; }
template <class Point>
Point fromSpace(const KyGePoint3d& point) {
  if constexpr (kAxes<Point> == 3) {
    return point;
  } else {
    return {point.x, point.y};
  }
}

inline KyGePoint3d toDwgPoint(const KyGePoint2d& point) { return convertPoint2dTo3dDgn2Dwg(point); }
inline KyGePoint3d toDwgPoint(const KyGePoint3d& point) { return convertPointDgn2Dwg(point); }
inline KyGePoint3d toDwgPoint(const KyGePoint3d& point, bool is3D) {
  return is3D ? toDwgPoint(point) : toDwgPoint(fromSpace<KyGePoint2d>(point));
}
template <class Point>
void appendDwgPoints(std::span<const Point> points, std::vector<KyGePoint3d>& converted) {
  if (converted.empty()) converted.reserve(points.size() + 1);  // outlines go on to their first point
  for (const Point& point : points) converted.push_back(toDwgPoint(point));
}

template <class Point>
Point toDgnPoint(const KyGePoint3d& point) {
  return fromSpace<Point>(convertPointDwg2Dgn(point, GlobalOrigin::Add));
}
inline KyGePoint3d toDgnPoint(const KyGePoint3d& point, bool is3D) {
  return is3D ? toDgnPoint<KyGePoint3d>(point) : inSpace(toDgnPoint<KyGePoint2d>(point));
}

// Into a drawing, as coordinates in the plane of a normal. 2D elements lie in their plane already.
template <class Point>
[[nodiscard]] Status toDwgPlane(std::span<const Point> points, const KyGeVector3d& normal,
                                std::vector<KyGePoint2d>& converted, bool is3D = kAxes<Point> == 3);
