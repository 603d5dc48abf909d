/*
 * Turns design points into drawing units and then into 2D coordinates, one for each input in the
 * same order, replacing what the output held.
 */
#include "common/curves/points.h"

#include "core/geometry/geometry.h"

template <class Point>
Status toDwgPlane(std::span<const Point> points, const KyGeVector3d& normal, std::vector<KyGePoint2d>& converted,
                  bool is3D) {
  converted.resize(points.size());
  for (std::size_t i = 0; i < points.size(); ++i) {
    const KyGePoint3d point = toDwgPoint(inSpace(points[i]), is3D);
    converted[i] = {point.x, point.y};
    // For 2D points x and y are the result already; the normal matters to 3D points only.
    if (!is3D) continue;
    if (Status status = wcsToEcsPoint2d(point, converted[i], normal); failed(status)) return status;
  }
  return Status::Ok;
}

// The template's body is visible only here, so other sources can link just these two
// instantiations.
template Status toDwgPlane(std::span<const KyGePoint2d>, const KyGeVector3d&, std::vector<KyGePoint2d>&, bool);
template Status toDwgPlane(std::span<const KyGePoint3d>, const KyGeVector3d&, std::vector<KyGePoint2d>&, bool);
