/*
 * Converts arcs of circles and ellipses between a file and a drawing. Reading from either side
 * fills m_geometry, from which the range, the end points, hatch edges and polyline vertices are
 * then worked out. Methods that must turn or reverse the arc do so on a copy, so the element keeps
 * its own axes and sweep.
 */
#include "v8/geometry/arc.h"

#include "common/curves/outlines.h"
#include "common/fills/boundaries.h"
#include "common/fills/hatch_loop.h"
#include "platform/dgn/element/curves.h"
#include "platform/host/geometry/ge.h"

namespace {

constexpr double kFlatCircleSlack = 1e-6;  // radii of 2D arcs that differ by less are one

}  // namespace

Status MsArc::fromElement(const ElementHandle& handle) { return readGeometry(handle, false); }

Status MsArc::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  MsArcGeometry arc = m_geometry;
  if (is3d()) {
    std::unique_ptr<KyDbEntity> entity = createDwgArc(arc);
    const std::optional<double> thickness = getDwgThickness();
    if (KyDbArc* circular = KyDbArc::cast(entity.get()); circular && thickness) circular->setThickness(*thickness);
    return complete(std::move(entity), object);
  }
  // Negating both axes and adding half a turn leaves each point where it was, since cosine and
  // sine change sign too: a start of 0.5 becomes 0.5 + pi and is the same point.
  if (arc.secondary > arc.primary && !arc.isCircular()) {  // the major axis is the lower half of the secondary one
    arc.x = -arc.x;
    arc.y = -arc.y;
    arc.start += kPi;
  }
  return complete(createDwgArc(arc, kFlatCircleSlack), object);
}

Status MsArc::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  // Other objects leave handled false and still return Ok. Past this test the object is an arc or
  // an ellipse, which the cast to KyDbRoundCurve relies on.
  const KyDbArc* circular = KyDbArc::cast(object);
  if (!circular && !KyDbEllipse::cast(object)) return Status::Ok;
  const auto& curve = static_cast<const KyDbRoundCurve&>(*object);
  if (Status status = readDwgArc(curve, is3d(), m_geometry); failed(status)) return status;
  if (circular) setDgnThickness(circular->thickness());
  // Follows the thickness, because the range of a 3D arc includes it.
  getRange();
  return MsGrElement::fromDwgEntity(object, handled);
}

Status MsArc::createElement(EditElementHandle& handle, DgnModelRef& model) {
  const MsArcGeometry& arc = m_geometry;
  const DgnLibraryStatus made = ArcHandler::CreateArcElement(handle, arc.center, arc.primary, arc.secondary, getAxes(),
                                                             arc.start, arc.sweep, is3d(), &model);
  return failed(made) ? Status::DgnLibraryFailed : Status::Ok;
}

void MsArc::getRange() {
  const KyDbExtents box = m_geometry.extents();
  const KyGePoint3d low = wholeUors(box.minPoint());
  KyGeVector3d extent = wholeUors(box.maxPoint()) - low;
  if (is3d()) {
    double thickness = 0.0;
    (void)getThickness(thickness);  // without one it stays 0
    // A side is at least 1 UOR long. A negative thickness lengthens z and also lowers the corner:
    // with low z 10, height 0 and thickness -5 the range starts at z 5 and is 6 high.
    extent = {std::max(extent.x, 1.0), std::max(extent.y, 1.0), std::max(extent.z, 1.0) + std::abs(thickness)};
    setRangeFrom(low + KyGeVector3d{0.0, 0.0, std::min(thickness, 0.0)}, extent);
  } else {
    setRangeFrom(low, extent + KyGeVector3d{1.0, 1.0, 0.0});
  }
  widenRange();
}

bool MsArc::getStartPoint(KyGePoint3d& point) const {
  point = m_geometry.startPoint();
  return true;
}

bool MsArc::getEndPoint(KyGePoint3d& point) const {
  point = m_geometry.endPoint();
  return true;
}

Status MsArc::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const {
  // An arc without radii adds no edge, which is not an error.
  if (!m_geometry.hasRadii()) return Status::Ok;
  HatchEdge edge;
  if (Status status = createArcEdge(m_geometry, hatch, edge); failed(status)) return status;
  loop.appendCurve(std::move(edge.curve), edge.type);
  return Status::Ok;
}

void MsArc::strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal, double) const {
  appendArcPieces(segments, m_geometry, 3, normal);
}

Status MsArc::appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const {
  MsArcGeometry arc = m_geometry;
  if (!is3d() && arc.isFullTurn()) {  // a flat circle is drawn against its sweep
    arc.sweep = (arc.sweep < 0.0 ? 2 : -2) * kPi;
  }
  return outline.addArc(arc, widths);
}
