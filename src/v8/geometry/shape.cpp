#include "v8/geometry/shape.h"

#include <algorithm>

#include "common/curves/lines.h"
#include "common/curves/outlines.h"
#include "common/curves/polylines.h"
#include "common/drawing/entity_kinds.h"
#include "common/fills/boundaries.h"
#include "common/images/masks.h"
#include "core/geometry/entity_geometry.h"
#include "core/geometry/geometry.h"
#include "core/values/tolerance.h"
#include "platform/dgn/element/curves.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"

namespace {

Status getFaceOutline(const KyDbFace& face, std::vector<KyGePoint3d>& outline) {
  outline.resize(4);
  for (int i = 0; i < 4; ++i) {
    if (Status status = face.getVertexAt(i, outline[static_cast<std::size_t>(i)]); failed(status)) return status;
  }
  if (outline[2] == outline[3]) outline.pop_back();
  return Status::Ok;
}

// No points for an entity that is no shape.
Status getOutline(const KyDbEntity& entity, bool is3d, std::vector<KyGePoint3d>& outline) {
  if (const auto* area = KyDbFilledCorners::cast(&entity)) return getFilledOutline(*area, outline);
  if (KyGeVector3d normal; KyDbWipeout::cast(&entity)) return getImageOutline(&entity, outline, normal);
  if (const auto* face = KyDbFace::cast(&entity)) return is3d ? getFaceOutline(*face, outline) : Status::Ok;
  bool taken;
  return getPolylineVertices(entity, taken, outline);
}

}  // namespace

bool MsShape::isDegenerate() const {
  return std::ranges::all_of(points(),
                             [&](const KyGePoint3d& point) { return point.distanceTo(points()[0]) <= kTiny; });
}

Status MsShape::fromElement(const ElementHandle& handle) { return readVertices(handle); }

Status MsShape::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (points().empty()) return Status::Ok;
  std::vector<KyGePoint3d> corners = getDwgPoints();
  KyGeVector3d normal = KyGeVector3d::kUnitZ;
  const bool isPlanar = !is3d() || findOutlinePlane(corners, normal);

  const MsAreaFill* fill = getAreaFill();
  MsFillPlace place;
  place.origin = corners[0];
  place.normal = is3d() && fill ? fillNormal(*fill, normal) : normal;
  place.elevation = place.normal.dotProduct(place.origin.toVector());
  if (fill && fill->isMask() && !fill->hasPattern && (!getDwgWidths(LoneWidth::Even) || !showsOutline())) {
    std::unique_ptr<KyDbWipeout> wipeout;
    if (Status status = makeWipeout(corners, place.normal, is3d(), wipeout); failed(status)) return status;
    wipeout->setFrame(showsOutline());
    return postDwgEntity(std::move(wipeout), target, ids);
  }
  if (!isPlanar) {
    return postDwgEntity(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, corners, true), target, ids);
  }
  if (place.normal.isParallelTo(normal)) normal = place.normal;  // a pattern in another plane must not flatten it
  if (showsOutline()) {
    if (Status status = postPolyline(std::move(corners), normal, target, ids); failed(status) || !fill) return status;
    place.boundary.append(ids[ids.length() - 1]);
  }
  return postFillHatches(target, ids, place);
}

Status MsShape::postPolyline(std::vector<KyGePoint3d> points, const KyGeVector3d& normal, KyDbBlockTableRecord& target,
                             KyDbObjectIdArray& ids) {
  closeOutline(points);
  std::unique_ptr<KyDbPolyline> polyline;
  if (Status status = createPolyline(points, normal, polyline); failed(status)) return status;
  if (const std::optional<MsWidths> widths = getDwgWidths(LoneWidth::Even)) {
    if (Status status = polyline->setConstantWidth(widths->start); failed(status)) return status;
  }
  if (const std::optional<double> thickness = getDwgThickness()) {
    polyline->setThickness(upwardThickness(*thickness, normal));
  }
  return postDwgEntity(std::move(polyline), target, ids);
}

Status MsShape::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return Status::MissingObject;
  std::vector<KyGePoint3d> outline;
  if (Status status = getOutline(*entity, is3d(), outline); failed(status)) return status;
  const bool isTrace = entity->isA() == KyDbTrace::desc();
  if (!isTrace) closeOutline(outline);
  setDwgPoints(outline);
  if (isDegenerate()) return Status::Ok;
  if (Status status = takePolylineLook(*entity); failed(status)) return status;
  if (Status status = MsGrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;

  const auto* area = KyDbFilledCorners::cast(entity);
  const auto* wipeout = KyDbWipeout::cast(entity);
  if (area || wipeout) {
    MsAreaFill& fill = getOrCreateAreaFill();
    fill.isSolid = true;
    fill.fillColor = area ? getColor() : kBackgroundColor;
  }
  if (area && (is3d() || isTrace)) setDgnThickness(upwardThickness(area->thickness(), area->normal()));
  if (wipeout && !wipeout->frame()) setColor(kBackgroundColor);
  getRange();
  return Status::Ok;
}

Status MsShape::createElement(EditElementHandle& handle, DgnModelRef& model) {
  if (getVertexCount() > kMaxDgnVertices) return Status::InvalidInput;
  const DgnLibraryStatus made = ShapeHandler::CreateShapeElement(handle, points(), is3d(), &model);
  return failed(made) ? Status::DgnLibraryFailed : Status::Ok;
}

Status MsShape::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop&) const {
  if (points().empty()) return Status::Ok;
  if (is3d()) {
    if (KyGeVector3d normal; !computePointsPlane(getDwgPoints(), normal)) return Status::Ok;
    if (Status status = setHatchElevation(hatch, points()[0]); failed(status)) return status;
  }
  std::vector<KyGePoint2d> corners;
  if (Status status = toDwgPlane(points(), hatch.normal(), corners, is3d()); failed(status)) return status;
  return hatch.appendLoop(loopType(), corners, std::vector<double>(corners.size(), 0.0));
}

void MsShape::strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal, double) const {
  appendStraightPieces<KyGePoint3d>(segments, points(), normal, is3d());
}

Status MsShape::appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const {
  return outline.addVertices(getDwgPoints(), widths);
}
