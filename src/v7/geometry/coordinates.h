// Coordinates as V7 elements store them: whole UORs in the body, and behind it a linkage that keeps what rounding lost.
// The linkage counts only as long as no other program has moved the element; a check word over the body tells.
#pragma once

#include <span>
#include <vector>

#include "core/values/units.h"
#include "platform/host/geometry/ge.h"

class MsByteStream;

// What the 2D and 3D class of an element do differently with a point. Points of 2D elements lie at height 0.
template <class Point>
inline constexpr std::uint32_t kV7Axes = sizeof(Point) / sizeof(double);

inline KyGePoint3d inSpace(const KyGePoint2d& point) { return {point.x, point.y, 0.0}; }
inline const KyGePoint3d& inSpace(const KyGePoint3d& point) { return point; }
template <class Point>
Point fromSpace(const KyGePoint3d& point) {
  if constexpr (kV7Axes<Point> == 3) {
    return point;
  } else {
    return {point.x, point.y};
  }
}
inline KyGePoint3d toDwgPoint(const KyGePoint2d& point) { return convertPoint2dTo3dDgn2Dwg(point); }
inline KyGePoint3d toDwgPoint(const KyGePoint3d& point) { return convertPointDgn2Dwg(point); }
template <class Point>
Point toDgnPoint(const KyGePoint3d& point) {
  return fromSpace<Point>(convertPointDwg2Dgn(point, GlobalOrigin::Add));
}
// Into a drawing, as coordinates in the plane of a normal. 2D elements lie in their plane already.
template <class Point>
[[nodiscard]] Status toDwgPlane(std::span<const Point> points, const KyGeVector3d& normal,
                                std::vector<KyGePoint2d>& converted);

// The range of an element with these points: 2D ones reach through all heights, and no points give 0.
template <class Point>
KyDbExtents rangeOfV7Points(std::span<const Point> points);

// Both for KyGePoint2d and KyGePoint3d. The check word is the exclusive or of the body's coordinate words.
template <class Point>
[[nodiscard]] Status readV7Points(MsByteStream& stream, std::span<Point> points, std::uint16_t& check);
template <class Point>
[[nodiscard]] Status writeV7Points(MsByteStream& stream, std::span<const Point> points, std::uint16_t& check);

template <class Point>
[[nodiscard]] Status readV7Fractions(std::uint32_t size, MsByteStream& stream, std::span<Point> points,
                                     std::uint16_t check);
template <class Point>
[[nodiscard]] Status writeV7Fractions(MsByteStream& stream, std::span<const Point> points, std::uint16_t check);
