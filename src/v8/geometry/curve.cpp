/*
 * Reads a curve from its element and gives it to the drawing as a polyline, a spline or whatever
 * its proxy makes. fromElement settles which: for an Akima curve it stores the points, and for the
 * kinds listed below it makes a proxy that reads the same element. The methods for entities, hatch
 * loops and segments ask the proxy first and use the curve's own points only without one.
 * fromElement must therefore run before the others.
 */
#include "v8/geometry/curve.h"

#include "common/curves/outlines.h"
#include "common/curves/polylines.h"
#include "common/fills/boundaries.h"
#include "core/geometry/curve_interpolation.h"
#include "platform/dgn/element/curves.h"

namespace {

std::optional<std::uint32_t> proxyTypeFor(CurvePrimitiveType type) {
  switch (type) {
    case CurvePrimitiveType::Line:
      return dgntype::kLine;
    case CurvePrimitiveType::LineString:
      return dgntype::kLineString;
    case CurvePrimitiveType::Arc:
      return dgntype::kArc;
    case CurvePrimitiveType::BsplineCurve:
    case CurvePrimitiveType::InterpolationCurve:
      return dgntype::kBSplineCurve;
    case CurvePrimitiveType::PointString:
      return dgntype::kPointString;
    default:
      return std::nullopt;
  }
}

}  // namespace

Status MsCurve::fromElement(const ElementHandle& handle) {
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  const std::optional<CurveVector> curves = ICurvePathQuery::ElementToCurveVector(handle);
  if (!curves) return Status::InvalidInput;
  const CurvePrimitiveType reported = curves->HasSingleCurvePrimitive();
  if (reported == CurvePrimitiveType::AkimaCurve) setPoints(getPathPoints(handle));
  // An Akima curve has no proxy type, so it leaves here with its points. Other kinds not in the
  // list leave with neither points nor proxy.
  const std::optional<std::uint32_t> type = proxyTypeFor(reported);
  if (!type) return Status::Ok;

  m_proxy = createForType(*type, is3d());
  if (!m_proxy) return Status::NullObject;
  if (Status status = m_proxy->fromElement(handle); failed(status)) return status;
  m_proxy->setType(*type);  // the header told that of a curve
  return Status::Ok;
}

std::vector<KyGePoint3d> MsCurve::getVertices() const {
  if (!hasEnoughPoints()) return {};
  // The two points at either end only give directions. Of 7 points, those at index 2, 3 and 4
  // remain, and the minimum of 6 leaves two.
  if (is3d()) return {points().begin() + 2, points().end() - 2};
  std::vector<KyGePoint3d> vertices;
  // In 2D the curve is worked out between its points, with kVerticesPerPoint setting how finely.
  interpolateCurvePoints({points().begin(), points().end()}, vertices, kVerticesPerPoint);
  return vertices;
}

std::vector<KyGePoint3d> MsCurve::getDwgVertices() const {
  std::vector<KyGePoint3d> vertices = getVertices();
  for (KyGePoint3d& vertex : vertices) vertex = toDwg(vertex);
  return vertices;
}

Status MsCurve::toDwgEntities(MsDwgEntities& entities) {
  // Without a proxy nothing is added here; toDwgEntity makes the curve's single entity.
  return m_proxy ? m_proxy->toDwgEntities(entities) : Status::Ok;
}

Status MsCurve::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  if (m_proxy) return m_proxy->toDwgEntity(object);
  // Too few points give a null object, which goes through complete like the others.
  if (!hasEnoughPoints()) return complete(nullptr, object);
  if (is3d()) return complete(createStraightSpline(getDwgVertices()), object);
  std::unique_ptr<KyDbPolyline> polyline;
  if (Status status = createPolyline(getDwgVertices(), KyGeVector3d::kUnitZ, polyline); failed(status)) return status;
  return complete(std::move(polyline), object);
}

// The base class still reads what it can and its status is passed on, but handled is cleared
// afterwards, so the caller sees the entity as not taken.
Status MsCurve::fromDwgEntity(const KyDbObject* object, bool& handled) {
  const Status status = MsGrElement::fromDwgEntity(object, handled);
  handled = false;
  return status;
}

Status MsCurve::createElement(EditElementHandle& handle, DgnModelRef& model) {
  if (getVertexCount() > kMaxDgnVertices) return Status::InvalidInput;
  // The points go out whole, with those for the directions at the ends, as the library's curve
  // element expects them.
  return failed(CurveHandler::CreateCurveElement(handle, points(), is3d(), &model)) ? Status::DgnLibraryFailed
                                                                                    : Status::Ok;
}

bool MsCurve::getStartPoint(KyGePoint3d& point) const {
  // The first two points only give a direction, so the curve starts at the third.
  if (hasEnoughPoints()) point = getVertexAt(2);
  return hasEnoughPoints();
}

bool MsCurve::getEndPoint(KyGePoint3d& point) const {
  // The mirror of the start: of 8 points, index 5 is the last one on the curve.
  if (hasEnoughPoints()) point = getVertexAt(getVertexCount() - 3);
  return hasEnoughPoints();
}

Status MsCurve::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const {
  return m_proxy ? m_proxy->getHatchLoopCurves(hatch, loop) : appendStraightEdges(loop, getVertices(), is3d(), hatch);
}

void MsCurve::strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                               double elevation) const {
  if (m_proxy) return m_proxy->strokeToSegments(segments, normal, elevation);
  appendStraightPieces<KyGePoint3d>(segments, getVertices(), normal, is3d());
}

void MsCurve::appendPlanePoints(std::vector<KyGePoint3d>& points) const {
  // A proxy that is no path element falls through to the next line, where the curve has no points
  // of its own and adds nothing.
  if (const MsPathElement* proxy = cast(m_proxy.get())) return proxy->appendPlanePoints(points);
  if (hasEnoughPoints()) MsPointList::appendPlanePoints(points);
}

// Belongs with appendPolylineVertices: the 3D taper is meant for addTaperedVertices, the 2D widths
// for addVertices. A change to one branch needs the same change in the other.
MsWidths MsCurve::getComponentWidths(bool inShape) const {
  return is3d() ? getTaper(inShape) : getDwgWidths(LoneWidth::Tapers).value_or(MsWidths());
}

Status MsCurve::appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const {
  return is3d() ? outline.addTaperedVertices(getDwgVertices(), widths) : outline.addVertices(getDwgVertices(), widths);
}
