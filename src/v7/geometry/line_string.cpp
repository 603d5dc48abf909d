/*
 * Converts open chains of points to and from drawing entities, and cuts chains that one element
 * cannot hold. On the way in, host vertices become design points, and the range and widths are set
 * from there. On the way out, the points need a common plane before they can be a polyline;
 * without one they become a spline. Cutting builds new elements with the looks of the old one and
 * computes their ranges, so the results can stand in its place.
 */
#include "v7/geometry/line_string.h"

#include <algorithm>

#include "common/curves/lines.h"
#include "common/curves/polylines.h"
#include "core/geometry/entity_geometry.h"
#include "core/geometry/geometry.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/design_cube.h"
#include "v7/geometry/widths.h"

// Every piece after the first steps back one vertex, to begin where the piece before it ended.
// With 150 points in 2D and a limit of 97, Even gives 75 points and then 76, both holding vertex
// 74, while Full gives 97 and then 54. No points give no pieces.
template <class Point>
MsV7Elements cutIntoLineStrings(const MsV7GrElement& element, std::span<const Point> points, MsV7Cut cut,
                                std::size_t limit) {
  // A caller can ask for shorter pieces but not for longer ones. New line strings keep their
  // fractions, so 3D pieces stop at 65 vertices even with the default limit of 97.
  limit = std::min(limit, v7::vertexLimit(kAxes<Point> == 3));
  MsV7Elements pieces;
  for (std::size_t start = 0; start < points.size();) {
    if (start > 0) --start;
    const std::size_t left = points.size() - start;
    const bool halves = cut == MsV7Cut::Even && left > limit && left < 2 * limit;
    const std::size_t count = halves ? left / 2 : std::min(left, limit);
    auto piece = std::make_unique<MsV7LineString<Point>>();
    const auto first = points.begin() + static_cast<std::ptrdiff_t>(start);
    piece->setPoints({first, first + static_cast<std::ptrdiff_t>(count)});
    piece->takeLooks(element);
    piece->computeRange();
    pieces.push_back(std::move(piece));
    start += count;
  }
  return pieces;
}

template <class Point>
MsV7Split MsV7LineString<Point>::splitIfOversized(MsV7Database&, MsV7Elements& replacements, MsV7Elements&) {
  const std::size_t count = this->getVertexCount();
  const bool fits = !this->hasTooManyVertices() && this->estimateWords() <= v7::kElementWordLimit;
  // An empty line string is not kept: cutting it yields no pieces, so it is replaced by nothing.
  if (fits && count > 0) return MsV7Split::Kept;
  replacements = cutIntoLineStrings<Point>(*this, this->points(), MsV7Cut::Even);
  return MsV7Split::Replaced;
}

template <class Point>
Status MsV7LineString<Point>::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return Status::MissingObject;

  std::vector<KyGePoint3d> vertices;
  bool isPolyline;
  if (Status status = getPolylineVertices(*entity, isPolyline, vertices); failed(status)) return status;
  // Ok with handled still false tells the caller that the entity is of a kind not taken here.
  if (!isPolyline && !isStraightLineEntity(entity)) return Status::Ok;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  if (!isPolyline) {
    vertices.resize(2);
    if (Status status = getLinearEntityEndPoints(entity, vertices[0], vertices[1]); failed(status)) return status;
  }
  PooledVector<Point> points;
  points.reserve(vertices.size());
  for (const KyGePoint3d& vertex : vertices) points.push_back(toDgnPoint<Point>(vertex));
  if (!isPolyline) {
    // Clipping works on design coordinates, so it has to follow toDgnPoint. Polyline vertices go
    // through unclipped.
    KyGePoint3d start = inSpace(points[0]), end = inSpace(points[1]);
    clipSegmentToDesignCube(start, end);
    points = {fromSpace<Point>(start), fromSpace<Point>(end)};
  }
  this->takeVertices(std::move(points));
  this->computeRange();

  MsWidths widths;
  if (Status status = getEntityWidths(*entity, widths); failed(status)) return status;
  if (widths.isVisible()) setDgnWidths(*this, widths);
  return Status::Ok;
}

template <class Point>
Status MsV7LineString<Point>::createDwgEntity(std::unique_ptr<KyDbObject>& object) const {
  std::vector<KyGePoint3d> points;
  points.reserve(this->getVertexCount());
  appendVertices(points);
  // One point or none makes no entity: object stays as it was and the status is still Ok.
  if (points.size() < 2) return Status::Ok;

  const std::optional<MsWidths> widths = getDwgWidths(*this);
  KyGeVector3d normal = KyGeVector3d::kUnitZ;
  const auto findPlane = widths ? findV7Plane : findV7PlaneOfLines;  // a spline has no widths
  // 2D points keep +Z without a search. In 3D, points that share no plane become a spline, even if
  // that costs them their widths. Points on one line lie in many planes, so with widths they get a
  // normal of their own and stay a polyline.
  if (kAxes<Point> == 3 && !findPlane(points, normal, this->getRounding())) {
    if (!widths || !lieOnOneLine(points)) {
      object = createStraightSpline(points);
      return Status::Ok;
    }
    normal = normalOfLine(points);
  }
  std::unique_ptr<KyDbPolyline> polyline;
  if (Status status = createPolyline(points, normal, polyline); failed(status)) return status;
  if (widths) {
    if (Status status = spreadWidths(points, *widths, *polyline); failed(status)) return status;
  }
  object = std::move(polyline);
  return Status::Ok;
}

// Gives design units, as getEndPoint does, whereas appendVertices converts to drawing units.
// Without points it returns false and leaves the argument alone.
template <class Point>
bool MsV7LineString<Point>::getStartPoint(KyGePoint3d& point) const {
  if (this->points().empty()) return false;
  point = inSpace(this->points().front());
  return true;
}

template <class Point>
bool MsV7LineString<Point>::getEndPoint(KyGePoint3d& point) const {
  if (this->points().empty()) return false;
  point = inSpace(this->points().back());
  return true;
}

template <class Point>
bool MsV7LineString<Point>::appendVertices(std::vector<KyGePoint3d>& points) const {
  for (const Point& point : this->points()) points.push_back(toDwgPoint(point));
  return true;
}

template <class Point>
Status MsV7LineString<Point>::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  return appendStraightEdges<Point>(loop, hatchloop::kExternal, this->points(), hatch);
}

template <class Point>
void MsV7LineString<Point>::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                                double) const {
  appendStraightPieces<Point>(pieces, this->points(), normal);
}

// The member templates are defined in this source file, so other sources can link just to the 2D
// and 3D forms instantiated here.
template class MsV7LineString<KyGePoint2d>;
template class MsV7LineString<KyGePoint3d>;
template MsV7Elements cutIntoLineStrings(const MsV7GrElement&, std::span<const KyGePoint2d>, MsV7Cut, std::size_t);
template MsV7Elements cutIntoLineStrings(const MsV7GrElement&, std::span<const KyGePoint3d>, MsV7Cut, std::size_t);
