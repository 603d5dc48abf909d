/*
 * Carries whole ellipses and circles both ways between the element and the drawing. Either reader
 * fills m_geometry, and the rest works from it: the outline, the fill, the range, the hatch loop
 * and the coarse segments. On the way into a drawing the outline is posted before the fill, so
 * that the hatches can name it as their boundary.
 */
#include "v8/geometry/ellipse.h"

#include "common/fills/boundaries.h"
#include "platform/dgn/element/curves.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "v8/element/area_fill.h"

Status MsEllipse::fromElement(const ElementHandle& handle) { return readGeometry(handle, true); }

Status MsEllipse::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  std::unique_ptr<KyDbEntity> outline = createDwgEllipse(m_geometry);
  // Geometry that makes no entity is left out without a failure.
  if (!outline) return Status::Ok;
  // Only a round curve encloses an area to fill. This is settled before the outline is moved away
  // below.
  const MsAreaFill* fill = KyDbRoundCurve::cast(outline.get()) ? getAreaFill() : nullptr;
  const std::optional<double> thickness = getDwgThickness();
  if (KyDbCircle* circle = KyDbCircle::cast(outline.get()); circle && thickness) circle->setThickness(*thickness);
  MsFillPlace place;
  // An outline that is not shown is still posted if there is no fill, or nothing would be left of
  // the element. A fill without an outline gets an empty boundary.
  if (!fill || showsOutline()) {
    if (Status status = postDwgEntity(std::move(outline), target, ids); failed(status) || !fill) return status;
    place.boundary.append(ids[ids.length() - 1]);
  }
  place.origin = toDwg(m_geometry.center);
  if (is3d()) place.normal = fillNormal(*fill, m_geometry.normal());
  // With a centre of (4, 0, 5) and a normal of (0, 0, 1) the elevation is 5.
  place.elevation = place.normal.dotProduct(place.origin.toVector());
  return postFillHatches(target, ids, place);
}

Status MsEllipse::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbCircle* circle = KyDbCircle::cast(object);
  if (!circle && !KyDbEllipse::cast(object)) return Status::Ok;
  // The cast holds because the object has just proved to be a circle or an ellipse.
  m_geometry = readDwgEllipse(static_cast<const KyDbRoundCurve&>(*object), is3d());
  if (circle && is3d()) setDgnThickness(circle->thickness());
  getRange();
  return MsGrElement::fromDwgEntity(object, handled);
}

Status MsEllipse::createElement(EditElementHandle& handle, DgnModelRef& model) {
  const MsArcGeometry& own = m_geometry;
  _dEllipse3d ellipse;
  ellipse.InitFromScaledRotMatrix(own.center, getAxes(), own.primary, own.secondary, own.start, own.sweep);
  GPArray array;
  array.Add(ellipse);
  return failed(array.ToElement(handle, is3d(), &model)) ? Status::DgnLibraryFailed : Status::Ok;
}

void MsEllipse::getRange() {
  if (is3d()) {
    const KyGeVector3d all{1.0, 1.0, 1.0};
    // The larger radius serves for all three axes, so the tilt of the ellipse plays no part.
    const double radius = std::max(m_geometry.primary, m_geometry.secondary);
    return setRangeFrom(m_geometry.center - all * radius, all * (2 * std::trunc(radius)));
  }
  const KyDbExtents box = m_geometry.extents();
  const KyGePoint3d low = wholeUors(box.minPoint());
  // One UOR is added in X and Y: from 10 to 20 the size is 11. Z gets nothing in 2D.
  setRangeFrom(low, wholeUors(box.maxPoint()) - low + KyGeVector3d{1.0, 1.0, 0.0});
}

Status MsEllipse::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop&) const {
  // An ellipse without radii has no edge to offer and leaves the hatch as it is.
  if (!m_geometry.hasRadii()) return Status::Ok;
  HatchEdge edge;
  if (Status status = createEllipseEdge(m_geometry, hatch, edge); failed(status)) return status;
  if (is3d()) {
    if (Status status = setHatchElevation(hatch, m_geometry.center); failed(status)) return status;
  }
  MsHatchLoop loop;
  loop.appendCurve(std::move(edge.curve), edge.type);
  return hatch.appendLoop(loopType(), loop.curves(), loop.edgeTypes());
}

// A hexagon.
void MsEllipse::strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal, double) const {
  // A copy, so that setting the full turn leaves the element's own angles alone. Each of the 6
  // pieces spans 60 degrees.
  MsArcGeometry whole = m_geometry;
  whole.start = 0.0;
  whole.sweep = kTwoPi;
  appendArcPieces(segments, whole, 6, normal);
}

// Points as far apart as the ellipse is wide: nearer ones could fail to tell a plane in the drawing.
void MsEllipse::appendPlanePoints(std::vector<KyGePoint3d>& points) const {
  points.push_back(toDwg(m_geometry.center));
  // A quarter turn apart, so they are not on one line with the centre: radii of 3 and 2 along X
  // and Y give (3, 0) and (0, 2) from it.
  for (double angle : {0.0, kPi / 2}) points.push_back(toDwg(m_geometry.pointAtAngle(angle)));
}
