/*
 * Turns the stored points of a curve into what the rest of the program can use. One path
 * interpolates them into a host spline; the other follows the curve with many short steps, for
 * vertices, hatch edges and flat pieces. Both hand over all stored points, as the outer ones shape
 * the ends.
 */
#include "v7/geometry/curve.h"

#include "core/geometry/curve_interpolation.h"
#include "platform/host/entities/db_spline.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/coordinates.h"

// Seven stored points leave three on the curve, those at index 2 to 4. Four or fewer leave none.
template <class Point>
std::span<const Point> MsV7Curve<Point>::pointsOnCurve() const {
  const std::span<const Point> points = this->points();
  return points.size() > 4 ? points.subspan(2, points.size() - 4) : std::span<const Point>();
}

// Two points on the curve are the least, so six stored ones. With convert the points change to
// drawing units before the interpolation.
template <class Point>
std::unique_ptr<KyDbSpline> MsV7Curve<Point>::createDwgSpline(bool convert) const {
  if (pointsOnCurve().size() < 2) return nullptr;
  std::vector<KyGePoint3d> points, curve;
  points.reserve(this->getVertexCount());
  for (const Point& point : this->points()) points.push_back(convert ? toDwgPoint(point) : inSpace(point));
  interpolateCurvePoints(points, curve);
  return std::make_unique<KyDbSpline>(curve);
}

// The result stays in UORs and in the element's own point type, because the hatch helpers convert
// to the drawing themselves.
template <class Point>
std::vector<Point> MsV7Curve<Point>::pointsAlong() const {
  std::vector<KyGePoint3d> points, curve;
  for (const Point& point : this->points()) points.push_back(inSpace(point));
  interpolateCurvePoints(points, curve, kVerticesPerPoint);
  std::vector<Point> along;
  for (const KyGePoint3d& point : curve) along.push_back(fromSpace<Point>(point));
  return along;
}

template <class Point>
std::vector<KyGePoint3d> MsV7Curve<Point>::getDwgVertices() const {
  std::vector<KyGePoint3d> vertices;
  for (const Point& point : pointsAlong()) vertices.push_back(toDwgPoint(point));
  return vertices;
}

// Too few points still give Ok, with a null object, so the caller has to test the object too.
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

// Mirrors getStartPoint from the other end: of seven points, index 2 is the start and index 4 the
// end. The test for three keeps both indices in range.
template <class Point>
bool MsV7Curve<Point>::getEndPoint(KyGePoint3d& point) const {
  if (this->getVertexCount() < 3) return false;
  point = inSpace(this->getVertexAt(this->getVertexCount() - 3));
  return true;
}

// In 2D nothing is appended and the answer is false. In 3D the points that only give directions
// are appended as well.
template <class Point>
bool MsV7Curve<Point>::appendVertices(std::vector<KyGePoint3d>& points) const {
  if constexpr (kAxes<Point> == 2) return false;
  for (const Point& point : this->points()) points.push_back(toDwgPoint(point));
  return true;
}

template <class Point>
Status MsV7Curve<Point>::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  return appendStraightEdges<Point>(loop, hatchloop::kExternal, pointsAlong(), hatch);
}

template <class Point>
void MsV7Curve<Point>::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                           double) const {
  appendStraightPieces<Point>(pieces, pointsAlong(), normal);
}

template class MsV7Curve<KyGePoint2d>;
template class MsV7Curve<KyGePoint3d>;
