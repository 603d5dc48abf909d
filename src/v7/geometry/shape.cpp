/*
 * Turns closed areas of a drawing into V7 shapes and back. Filled corners, wipeouts and polylines
 * are all reduced to one outline, which is closed and converted before fills and widths are put
 * on. On the way back a shape becomes a 3D polyline, a mask, or an outline followed by its
 * hatches, depending on its plane, its fills and its widths. The other methods offer the shape as
 * a boundary for hatches and cut one that is too large for a single element into line strings.
 */
#include "v7/geometry/shape.h"

#include "common/curves/lines.h"
#include "common/curves/polylines.h"
#include "common/drawing/entity_kinds.h"
#include "core/geometry/entity_geometry.h"
#include "core/geometry/geometry.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_image.h"
#include "v7/fills/filled_hatch.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/line_string.h"
#include "v7/geometry/widths.h"

template <class Point>
Status MsV7Shape<Point>::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return Status::MissingObject;
  const KyDbFilledCorners* area = KyDbFilledCorners::cast(entity);
  const KyDbWipeout* wipeout = KyDbWipeout::cast(entity);

  std::vector<KyGePoint3d> outline;
  // For a polyline or anything else getPolylineVertices has the say.
  bool taken = area || wipeout;
  KyGeVector3d normal;
  const Status read = area      ? getFilledOutline(*area, outline)
                      : wipeout ? getImageOutline(wipeout, outline, normal)
                                : getPolylineVertices(*entity, taken, outline);
  // The base class is called only once there is an outline, so an entity turned down here leaves
  // the element as it was and handled false.
  if (failed(read) || !taken || outline.empty()) return read;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;

  closeOutline(outline);
  PooledVector<Point> points;
  points.reserve(outline.size());
  for (const KyGePoint3d& point : outline) points.push_back(toDgnPoint<Point>(point));
  this->takeVertices(std::move(points));
  this->computeRange();

  // Needs the base class call above, since the fill takes the colour that the element has by now.
  if (area) replaceFillsBySolid(*this, this->getColor());
  if (wipeout) replaceFillsBySolid(*this, kBackgroundColor);
  // Without a frame the outline takes the colour of the fill, so that it does not stand out.
  if (wipeout && !wipeout->frame()) this->setColor(kBackgroundColor);
  return takeWidths(*entity);
}

template <class Point>
Status MsV7Shape<Point>::takeWidths(const KyDbEntity& entity) {
  if (const KyDbPolyline* polyline = KyDbPolyline::cast(&entity)) {
    if (kAxes<Point> == 2 && polyline->hasPlinegen()) this->setModifierMode(false);
    if (!polyline->hasWidth()) return Status::Ok;
    double width;
    if (Status status = polyline->getConstantWidth(width); failed(status)) return status;
    setDgnWidths(*this, {width, width});
  } else if (KyDb2dPolyline::cast(&entity)) {
    MsWidths widths;
    if (Status status = getEntityWidths(entity, widths); failed(status)) return status;
    // Each end is set by itself and only above zero: widths of 0 and 5 set the end width alone.
    if (widths.start > 0.0) this->setStartWidth(convertLengthDwg2Dgn(widths.start));
    if (widths.end > 0.0) this->setEndWidth(convertLengthDwg2Dgn(widths.end));
  }
  return Status::Ok;
}

template <class Point>
Status MsV7Shape<Point>::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (this->points().empty()) return Status::Ok;
  std::vector<KyGePoint3d> points;
  points.reserve(this->getVertexCount() + 1);
  for (const Point& point : this->points()) points.push_back(toDwgPoint(point));

  KyGeVector3d normal = KyGeVector3d::kUnitZ;
  // Vertices that fit no plane within the slack cannot become a flat polyline or bound a hatch.
  // They leave as a closed 3D polyline, without widths or fills.
  if (kAxes<Point> == 3 && !findOutlinePlane(points, normal, getV7PlaneSlack(this->getRounding()))) {
    auto outline = std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, true);
    return this->postDwgEntity(std::move(outline), target, ids);
  }
  closeOutline(points);
  const std::optional<MsWidths> widths = getDwgWidths(*this);
  // A mask with widths on a visible outline goes the longer way below, where spreadWidths can
  // apply them.
  if (this->isMask() && this->getFillLinkages().size() == 1 && (!widths || !this->showsOutline()))
    return this->postMask(points, normal, kAxes<Point> == 3, target, ids);
  if (this->showsOutline()) {
    std::unique_ptr<KyDbPolyline> outline;
    if (Status status = createPolyline(points, normal, outline); failed(status)) return status;
    if (Status status = widths ? spreadWidths(points, *widths, *outline) : Status::Ok; failed(status)) return status;
    if (Status status = this->postDwgEntity(std::move(outline), target, ids); failed(status)) return status;
  }
  return this->createDwgHatches(target, ids, inSpace(this->points().front()));
}

template <class Point>
MsV7Split MsV7Shape<Point>::splitIfOversized(MsV7Database&, MsV7Elements& replacements, MsV7Elements&) {
  if (!this->hasTooManyVertices() && this->estimateWords() <= v7::kElementWordLimit) return MsV7Split::Kept;
  // The pieces are line strings, so the result no longer holds a shape.
  replacements = cutIntoLineStrings<Point>(*this, this->points(), MsV7Cut::Full);
  return MsV7Split::Replaced;
}

template <class Point>
bool MsV7Shape<Point>::appendVertices(std::vector<KyGePoint3d>& points) const {
  if constexpr (kAxes<Point> == 2) return false;
  for (const Point& point : this->points()) points.push_back(toDwgPoint(point));
  return true;
}

template <class Point>
bool MsV7Shape<Point>::getNormal(KyGeVector3d& normal) const {
  // In 2D appendVertices returns false, which makes this succeed with the Z axis. In 3D success
  // depends on whether the vertices share a plane.
  normal = KyGeVector3d::kUnitZ;
  std::vector<KyGePoint3d> points;
  return !appendVertices(points) || findV7Plane(points, normal, this->getRounding());
}

template <class Point>
Status MsV7Shape<Point>::collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  return appendAsLoop(*this, hatch, loops);
}

template <class Point>
Status MsV7Shape<Point>::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  // A shape without a plane adds no edges, and that is not an error.
  if (KyGeVector3d normal; !getNormal(normal)) return Status::Ok;
  const bool isInner = kAxes<Point> == 3 && this->isHole();
  const int type = isInner ? hatchloop::kDefault : hatchloop::kExternal;
  return appendStraightEdges<Point>(loop, type, this->points(), hatch);
}

template <class Point>
void MsV7Shape<Point>::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                           double) const {
  appendStraightPieces<Point>(pieces, this->points(), normal);
}

// The members are defined in this source file, so both point types have to be instantiated here
// for other files to link.
template class MsV7Shape<KyGePoint2d>;
template class MsV7Shape<KyGePoint3d>;
