#include "common/curves/points.h"

#include "core/geometry/geometry.h"

template <class Point>
Status toDwgPlane(std::span<const Point> points, const KyGeVector3d& normal, std::vector<KyGePoint2d>& converted) {
  converted.resize(points.size());
  for (std::size_t i = 0; i < points.size(); ++i) {
    const KyGePoint3d point = toDwgPoint(points[i]);
    converted[i] = {point.x, point.y};
    if constexpr (kAxes<Point> == 3) {
      if (Status status = wcsToEcsPoint2d(point, converted[i], normal); failed(status)) return status;
    }
  }
  return Status::Ok;
}

template Status toDwgPlane(std::span<const KyGePoint2d>, const KyGeVector3d&, std::vector<KyGePoint2d>&);
template Status toDwgPlane(std::span<const KyGePoint3d>, const KyGeVector3d&, std::vector<KyGePoint2d>&);
