/*
 * Hands the outlines of elements to hatches as loops, and to other callers as flat line pieces.
 * Points are first projected into the plane of a normal, in drawing units, and then joined by
 * edges that skip repeated points.
 */
#include "v7/geometry/hatch_loops.h"

#include "core/geometry/geometry.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/file/graphic_element.h"
#include "v7/geometry/coordinates.h"

namespace {

// The first point meets itself and is skipped, so A, A, B, C gives A-B and B-C. No closing edge is
// added: an outline closes only if its last point repeats the first. With no points the loop never
// runs, and last is not read.
template <class Visit>
void visitEdges(const std::vector<KyGePoint2d>& points, Visit visit) {
  const KyGePoint2d* last = points.data();
  for (const KyGePoint2d& point : points) {
    if (point == *last) continue;
    visit(*last, point);
    last = &point;
  }
}

}  // namespace

// The loop is handed over only on success, so a failed element leaves the loops as they were.
Status appendAsLoop(const MsV7GrElement& element, KyDbHatch& hatch, MsV7HatchLoops& loops) {
  MsV7HatchLoop loop;
  if (Status status = element.appendHatchBoundary(loop, hatch); failed(status)) return status;
  loops.append(std::move(loop));
  return Status::Ok;
}

template <class Point>
Status appendStraightEdges(MsV7HatchLoop& loop, int loopType, std::span<const Point> points, KyDbHatch& hatch) {
  if (points.empty()) return Status::Ok;
  if constexpr (kV7Axes<Point> == 3) {
    // The distance of the plane from the origin along the normal: for the normal (0, 0, 1) and the
    // point (3, 4, 5) it is 5. Only the first point counts, and each 3D outline sets it anew.
    const double elevation = hatch.normal().dotProduct(toDwgPoint(points.front()).toVector());
    if (Status status = hatch.setElevation(elevation); failed(status)) return status;
  }
  std::vector<KyGePoint2d> corners;
  if (Status status = toDwgPlane<Point>(points, hatch.normal(), corners); failed(status)) return status;
  visitEdges(corners,
             [&](const KyGePoint2d& start, const KyGePoint2d& end) { loop.appendSegment(loopType, start, end); });
  return Status::Ok;
}

template <class Point>
void appendStraightPieces(std::vector<KyGeLineSeg2d>& pieces, std::span<const Point> points,
                          const KyGeVector3d& normal) {
  std::vector<KyGePoint2d> corners;
  if (failed(toDwgPlane<Point>(points, normal, corners))) return;  // an outline that cannot be seen
  visitEdges(corners, [&](const KyGePoint2d& start, const KyGePoint2d& end) { pieces.emplace_back(start, end); });
}

#define INSTANTIATE(Point)                                                                      \
  template Status appendStraightEdges(MsV7HatchLoop&, int, std::span<const Point>, KyDbHatch&); \
  template void appendStraightPieces(std::vector<KyGeLineSeg2d>&, std::span<const Point>, const KyGeVector3d&);
INSTANTIATE(KyGePoint2d)
INSTANTIATE(KyGePoint3d)
