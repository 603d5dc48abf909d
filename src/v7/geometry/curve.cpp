#include "v7/geometry/curve.h"

#include "core/geometry/curve_interpolation.h"
#include "platform/host/entities/db_spline.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/coordinates.h"

template <class Point>
std::span<const Point> MsV7Curve<Point>::pointsOnCurve() const {
  const std::span<const Point> points = this->points();
  return points.size() > 4 ? points.subspan(2, points.size() - 4) : std::span<const Point>();
}

template <class Point>
std::unique_ptr<KyDbSpline> MsV7Curve<Point>::createDwgSpline(bool convert) const {
  if (pointsOnCurve().size() < 2) return nullptr;
  std::vector<KyGePoint3d> points, curve;
  points.reserve(this->getVertexCount());
  for (const Point& point : this->points()) points.push_back(convert ? toDwgPoint(point) : inSpace(point));
  interpolateCurvePoints(points, curve);
  return std::make_unique<KyDbSpline>(curve);
}

template <class Point>
std::vector<KyGePoint3d> MsV7Curve<Point>::getDwgVertices() const {
  std::vector<KyGePoint3d> vertices;
  if constexpr (kAxes<Point> == 3) {
    for (const Point& point : pointsOnCurve()) vertices.push_back(toDwgPoint(point));
  } else if (constexpr std::size_t kFewestPoints = 4; this->getVertexCount() >= kFewestPoints) {
    std::vector<KyGePoint3d> points;
    for (const Point& point : this->points()) points.push_back(toDwgPoint(point));
    interpolateCurvePoints(points, vertices, kVerticesPerPoint);
  }
  return vertices;
}

template <class Point>
Status MsV7Curve<Point>::createDwgEntity(std::unique_ptr<KyDbObject>& object) const {
  object = createDwgSpline(true);
  return Status::Ok;
}

template <class Point>
bool MsV7Curve<Point>::getStartPoint(KyGePoint3d& point) const {
  if (this->getVertexCount() < 3) return false;
  point = inSpace(this->getVertexAt(2));
  return true;
}

template <class Point>
bool MsV7Curve<Point>::getEndPoint(KyGePoint3d& point) const {
  if (this->getVertexCount() < 3) return false;
  point = inSpace(this->getVertexAt(this->getVertexCount() - 3));
  return true;
}

template <class Point>
bool MsV7Curve<Point>::appendVertices(std::vector<KyGePoint3d>& points) const {
  if constexpr (kAxes<Point> == 2) return false;
  for (const Point& point : this->points()) points.push_back(toDwgPoint(point));
  return true;
}

// A 2D curve is followed closely; of a 3D one the points on it are joined.
template <class Point>
Status MsV7Curve<Point>::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  if constexpr (kAxes<Point> == 3) {
    return appendStraightEdges<Point>(loop, hatchloop::kExternal, pointsOnCurve(), hatch);
  } else {
    std::vector<KyGeLineSeg2d> pieces;
    curvePointsToSegments2d(this->points(), pieces);
    for (const KyGeLineSeg2d& piece : pieces) {
      loop.appendSegment(hatchloop::kExternal, piece.startPoint(), piece.endPoint());
    }
    return Status::Ok;
  }
}

template <class Point>
void MsV7Curve<Point>::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                           double) const {
  if constexpr (kAxes<Point> == 3) {
    appendStraightPieces<Point>(pieces, pointsOnCurve(), normal);
  } else {
    curvePointsToSegments2d(this->points(), pieces);
  }
}

template class MsV7Curve<KyGePoint2d>;
template class MsV7Curve<KyGePoint3d>;
