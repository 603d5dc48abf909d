/*
 * Turns a two-point line into a drawing entity and back, and lends its two points to ranges, hatch
 * loops, strokes and outlines. On the way out, toDwgEntity tries a ray or construction line first,
 * then a point, then a polyline with width, and last a plain line. On the way in, fromDwgEntity
 * stores the converted points and builds m_hostLine from them. For an endless line, writeExtraData
 * later saves that record in a linkage, which readExtraData takes up again.
 */
#include "v8/geometry/line.h"

#include "common/curves/outlines.h"
#include "common/curves/polylines.h"
#include "common/fills/boundaries.h"
#include "core/geometry/entity_geometry.h"
#include "core/geometry/quaternion.h"
#include "core/session/losses.h"
#include "core/values/byte_stream.h"
#include "core/values/tolerance.h"
#include "platform/dgn/element/curves.h"
#include "v8/geometry/point_list.h"

namespace {

template <class Entity>
std::optional<double> thicknessOf(const KyDbEntity& entity) {
  // An empty result means that the entity is of another class, so the caller tries the next one. A
  // result of 0.0 means the class fits but there is no thickness to keep.
  const Entity* line = Entity::cast(&entity);
  if (!line) return std::nullopt;
  // Tested before the normal, so that a tilted line without thickness records no loss.
  if (std::abs(line->thickness()) <= kTiny) return 0.0;
  if (line->normal().isParallelTo(KyGeVector3d::kUnitZ)) return upwardThickness(line->thickness(), line->normal());
  recordLoss(MsLoss::TiltedThickness);
  return 0.0;
}

// The first class that fits decides, even when its thickness is 0. Other entities count as flat.
double thicknessOf(const KyDbEntity& entity) {
  if (const auto thickness = thicknessOf<KyDbLine>(entity)) return *thickness;
  if (const auto thickness = thicknessOf<KyDbPolyline>(entity)) return *thickness;
  return thicknessOf<KyDb2dPolyline>(entity).value_or(0.0);
}

}  // namespace

Status MsLine::fromElement(const ElementHandle& handle) {
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  const std::span<const KyGePoint3d> points = getPathPoints(handle);
  // Guards points[1]. Points after the second are ignored.
  if (points.size() < 2) return Status::InvalidInput;
  setStartPoint(points[0]);
  setEndPoint(points[1]);
  return Status::Ok;
}

Status MsLine::readExtraData(MsByteStream& stream, std::uint16_t linkageId) {
  return linkageId == dgnlinkage::kHostLineKind ? m_hostLine.read(stream, stream.remaining())
                                                : MsGrElement::readExtraData(stream, linkageId);
}

Status MsLine::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  const KyGePoint3d start = toDwg(m_points[0]), end = toDwg(m_points[1]);
  // Comes before the length test, so an endless line whose two points nearly coincide does not
  // become a point.
  if (kind() != MsLineKind::Line) return complete(createUnboundedLine(kind(), start, end), object);
  // Measured on the stored points, in UORs, and not on the converted ones.
  if (m_points[0].distanceTo(m_points[1]) < kTiny) {
    return complete(std::make_unique<KyDbPoint>(is3d() ? start : end), object);
  }
  if (const std::optional<MsWidths> widths = getDwgWidths(LoneWidth::Tapers); widths && drawsWidths()) {
    return toDwgPolyline(*widths, object);
  }
  auto line = std::make_unique<KyDbLine>(start, end);
  if (const std::optional<double> thickness = is3d() ? getDwgThickness() : std::nullopt) line->setThickness(*thickness);
  return complete(std::move(line), object);
}

Status MsLine::toDwgPolyline(MsWidths widths, std::unique_ptr<KyDbObject>& object) const {
  // With absolute widths the line does not taper: a start of 2 and an end of 5 become 2 and 2.
  if (getModifiers()->has(MsLineStyleModifiers::kAbsoluteWidths)) widths.end = widths.start;
  KyGeVector3d normal = KyGeVector3d::kUnitZ;
  // A 2D line, or one without a stored rotation, keeps the Z axis as its normal.
  if (std::array<double, 4> q; is3d() && getLineStyleRotation(q)) {
    normal = MsQuaternion(q[0], q[1], q[2], q[3]).inverseRotateVector(normal);
  }
  std::unique_ptr<KyDbPolyline> polyline;
  Status status = createWideLine(toDwg(m_points[0]), toDwg(m_points[1]), normal, widths, polyline);
  return failed(status) ? status : complete(std::move(polyline), object);
}

Status MsLine::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return Status::InvalidInput;
  KyGePoint3d start, end;
  MsWidths widths;
  // End points and widths go into locals first, so a failure in either leaves the element as it
  // was.
  if (Status status = getLinearEntityEndPoints(entity, start, end); failed(status)) return status;
  if (Status status = getEntityWidths(*entity, widths); failed(status)) return status;
  // The base class may decline without an error. The line then keeps its old points, and handled
  // stays false.
  if (Status status = MsGrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;

  m_points = {toDgn(start), toDgn(end)};
  // Made from the converted points, because kind() later asks it about these same two.
  m_hostLine = MsHostLine(*entity, m_points[0], m_points[1]);
  if (widths.isVisible()) setDgnWidths(widths);
  if (is3d()) setDgnThickness(thicknessOf(*entity));
  // Has to follow the points and the thickness, as it reads both.
  getRange();
  return Status::Ok;
}

Status MsLine::createElement(EditElementHandle& handle, DgnModelRef& model) {
  const DgnLibraryStatus made = LineHandler::CreateLineElement(handle, m_points[0], m_points[1], is3d(), &model);
  return failed(made) ? Status::DgnLibraryFailed : Status::Ok;
}

Status MsLine::writeExtraData(EditElementHandle& handle) {
  if (Status status = MsGrElement::writeExtraData(handle); failed(status)) return status;
  // A bounded line needs no linkage of its own.
  if (!m_hostLine.isEndless()) return Status::Ok;
  MsByteStream body(MsByteStream::Write);
  if (Status status = m_hostLine.write(body); failed(status)) return status;
  return appendUserDataLinkage(handle, dgnlinkage::kHostLineKind, body);
}

void MsLine::getRange() {
  double thickness = 0.0;
  if (is3d()) (void)getThickness(thickness);  // without one it stays 0
  KyDbExtents box;
  for (const KyGePoint3d& point : m_points) {
    box.addPoint(point);
    // A negative thickness stretches the box downwards in the same way.
    box.addPoint(point + KyGeVector3d{0.0, 0.0, thickness});
  }
  KyGePoint3d low = box.minPoint();
  if (is3d() && std::abs(thickness) <= kTiny) low = wholeUors(low);
  // In 3D the size grows by one unit along each axis. A line at height 0 with thickness 5 fills 0
  // to 5, and its range gets the height 6.
  setRangeFrom(low, box.maxPoint() - low + (is3d() ? KyGeVector3d{1.0, 1.0, 1.0} : KyGeVector3d()));
  widenRange();
}

// The two points of an endless line do not bound it, so they say nothing about its extent.
bool MsLine::countsForRange() const { return kind() != MsLineKind::Ray && kind() != MsLineKind::Xline; }

bool MsLine::getStartPoint(KyGePoint3d& point) const {
  point = m_points[0];
  return true;
}

bool MsLine::getEndPoint(KyGePoint3d& point) const {
  point = m_points[1];
  return true;
}

Status MsLine::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const {
  return appendStraightEdges(loop, m_points, is3d(), hatch);
}

void MsLine::strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal, double) const {
  appendStraightPieces<KyGePoint3d>(segments, m_points, normal, is3d());
}

void MsLine::appendPlanePoints(std::vector<KyGePoint3d>& points) const {
  for (const KyGePoint3d& point : m_points) points.push_back(toDwg(point));
}

Status MsLine::appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const {
  // The end point is left out: in a chain it is the start of the next component and would come
  // twice.
  return outline.addVertex(toDwg(m_points[0]), widths);
}
