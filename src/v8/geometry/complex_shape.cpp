/*
 * Turns a closed outline of several components into drawing entities, and makes the fills of
 * elements with components. The shape first looks for a common plane, then picks one of the ways
 * into the drawing. The polyline must be posted before its hatches, since they name it as their
 * boundary. The finish of the polyline then records which components it stands for. The functions
 * at the end find the plane of a fill and pass it on to the element's own hatch making.
 */
#include "v8/geometry/complex_shape.h"

#include "core/geometry/geometry.h"
#include "core/session/options.h"
#include "core/session/posting.h"
#include "core/values/units.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"

// releaseChildren hands over the whole list, so the children can be added again from back to front
// without meeting the old ones.
void MsComplexShape::reverseComponentOrder() {
  MsElements components = releaseChildren();
  for (auto at = components.rbegin(); at != components.rend(); ++at) addChild(std::move(*at));
}

Status MsComplexShape::toDwgBlockReference(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  // The hatches go into the target and not into the block, and ahead of the reference in ids.
  if (getAreaFill()) {
    if (Status status = createElementFillHatches(*this, target, ids); failed(status)) return status;
  }
  KyDbObjectId block;
  if (Status status = createComplexBlock(L"DGN_COMPLEXSHAPE", block); failed(status)) return status;
  auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d(), block);
  if (Status status = applySymbology(*reference); failed(status)) return status;
  KyDbOpened<KyDbBlockReference> added = appendCountedEntityWithId(&target, std::move(reference));
  if (!added) return added.status();
  file->setDwgIdForElement(getElementId(), added->objectId());
  ids.append(added->objectId());
  return MsGrElement::finishDwgObject(*added);  // dimensions find the components in the block
}

Status MsComplexShape::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (isEmpty()) return Status::Ok;
  const std::optional<Plane> plane = findPlane();
  // Without a plane neither a polyline nor a fill could be placed, so this test comes before those
  // that need one.
  if (!plane || getChainImportOption()) return convertSeparately(target, ids);
  if (!showsOutline()) return createElementFillHatches(*this, target, ids);
  if (needsBlock()) return toDwgBlockReference(target, ids);
  std::unique_ptr<KyDbPolyline> polyline;
  // A null polyline with Ok had too few vertices, and the shape then leaves nothing in the
  // drawing.
  if (Status status = buildPolylineEntity(*plane, polyline); failed(status) || !polyline) return status;
  const MsAreaFill* fill = getAreaFill();
  if (Status status = postDwgEntity(std::move(polyline), target, ids); failed(status) || !fill) return status;

  KyDbObjectIdArray boundary;
  // The polyline was posted just now, so its id is the last one.
  boundary.append(ids[ids.length() - 1]);
  if (Status status = createElementFillHatches(*this, target, ids, boundary); failed(status)) return status;
  if (fill->goesBelowOutline()) putHatchesFirst(ids);
  return Status::Ok;
}

Status MsComplexShape::finishDwgObject(KyDbObject& object) {
  if (Status status = MsGrElement::finishDwgObject(object); failed(status)) return status;
  recordComponents(object);
  return Status::Ok;
}

// Leaves the caller's loop alone and appends a finished one to the hatch itself. A loop without
// edges is not appended.
Status MsComplexShape::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop&) const {
  MsHatchLoop loop;
  if (Status status = appendEdges(hatch, loop); failed(status)) return status;
  return loop.isEmpty() ? Status::Ok : hatch.appendLoop(loopType(), loop.curves(), loop.edgeTypes());
}

void MsComplexShape::strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                                      double elevation) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    // The gap before a component goes in first, so the segments follow the outline. At index 0 it
    // is the one that closes the shape.
    if (KyGeLineSeg2d gap; componentGapSegment(*this, i, normal, gap)) segments.push_back(gap);
    getChild(i)->strokeToSegments(segments, normal, elevation);
  }
}

bool computeFillPlane(const MsGrElement& element, KyGeVector3d& normal, double& elevation) {
  std::vector<KyGePoint3d> points;
  KyGeVector3d found = normal;
  // No points at all is not a failure: the caller's normal is then the starting value and the
  // elevation stays as it was. Points that tell no plane end the call with both arguments
  // untouched.
  if (collectComponentPoints(element, points) && !computePointsPlane(points, found)) return false;
  const MsAreaFill* fill = element.getAreaFill();  // a cell with holes shows that of a component
  normal = fill ? fillNormal(*fill, found) : facesAway(found) ? -found : found;
  if (!points.empty()) elevation = normal.dotProduct(points[0].toVector());
  return true;
}

Status createElementFillHatches(const MsGrElement& element, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids,
                                const KyDbObjectIdArray& boundary) {
  const MsAreaFill* fill = element.getAreaFill();
  if (!fill) return Status::MissingObject;
  MsFillPlace place;
  place.boundary = boundary;
  place.origin = convertPointDgn2Dwg(element.range().lowPoint());
  // A 3D element whose components share no plane gets no hatches, but still counts as converted.
  if (element.is3d() && !computeFillPlane(element, place.normal, place.elevation)) return Status::Ok;
  return element.createFillHatches(target, ids, *fill, place);
}
