#include "v8/geometry/point_list.h"

#include <algorithm>

#include "common/curves/components.h"
#include "common/curves/lines.h"
#include "common/curves/polylines.h"
#include "common/fills/boundaries.h"
#include "common/fills/hatch_loop.h"
#include "core/session/losses.h"
#include "core/values/tolerance.h"
#include "platform/dgn/element/curves.h"
#include "platform/host/entities/db_polyline.h"

namespace {

// Points on one line give the element no plane of its own, so that its thickness stands upright.
double heldThickness(const KyDbEntity& entity, double thickness, const KyGeVector3d& normal) {
  std::vector<KyGePoint3d> points;
  bool taken = false;
  const bool isKnown = std::abs(thickness) > kTiny && succeeded(getPolylineVertices(entity, taken, points));
  if (isKnown && !points.empty() && lieOnOneLine(points) && !normalOfLine(points).isParallelTo(normal)) {
    recordLoss(MsLoss::TiltedThickness);
    return 0.0;
  }
  return upwardThickness(thickness, normal);
}

}  // namespace

void MsPointList::setPoints(std::span<const KyGePoint3d> points) {
  m_points.clear();
  m_points.reserve(points.size());
  for (const KyGePoint3d& point : points) appendVertex(point);
}

void MsPointList::getRange() {
  KyDbExtents box;
  if (m_points.empty()) box.addPoint({});
  for (const KyGePoint3d& point : m_points) box.addPoint(point);
  setRangeFrom(box.minPoint(), box.maxPoint() - box.minPoint() + KyGeVector3d{1.0, 1.0, is3d() ? 1.0 : 0.0});
}

void MsPointList::appendPlanePoints(std::vector<KyGePoint3d>& points) const {
  for (const KyGePoint3d& point : m_points) points.push_back(toDwg(point));
}

Status MsPointList::readVertices(const ElementHandle& handle) {
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  const std::span<const KyGePoint3d> points = getPathPoints(handle);
  setPoints(points.first(std::min(points.size(), kMaxDgnVertices)));
  return points.empty() ? Status::InvalidInput : Status::Ok;
}

void MsPointList::setDwgPoints(std::span<const KyGePoint3d> points) {
  m_points.clear();
  m_points.reserve(points.size());
  for (const KyGePoint3d& point : points) m_points.push_back(toDgn(point));
}

std::vector<KyGePoint3d> MsPointList::getDwgPoints() const {
  std::vector<KyGePoint3d> points;
  points.reserve(m_points.size() + 1);  // an outline may go on to its first point
  MsPointList::appendPlanePoints(points);
  return points;
}

Status MsPointList::takePolylineLook(const KyDbEntity& entity) {
  bool hasPlinegen = false;
  if (const KyDbPolyline* polyline = KyDbPolyline::cast(&entity)) {
    if (double width; polyline->hasWidth()) {
      if (Status status = polyline->getConstantWidth(width); failed(status)) return status;
      setStartWidth(convertLengthDwg2Dgn(width));
    }
    setDgnThickness(heldThickness(entity, polyline->thickness(), polyline->normal()));
    hasPlinegen = polyline->hasPlinegen();
  } else if (KyDb2dPolyline::cast(&entity)) {
    MsPolylineOutline outline;
    if (Status status = outline.read(entity); failed(status)) return status;
    if (outline.hasWidths) setDgnWidths(outline.vertices.front().widths);
    setDgnThickness(heldThickness(entity, outline.thickness, outline.normal));
    hasPlinegen = outline.hasPlinegen;
  }
  if (hasPlinegen) setDashesRunOn();
  return Status::Ok;
}

bool areNumbers(std::span<const KyGePoint3d> points) {
  return std::ranges::all_of(points, [](const KyGePoint3d& point) {
    return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
  });
}

std::span<const KyGePoint3d> getPathPoints(const ElementHandle& handle) {
  const std::optional<CurveVector> curves = ICurvePathQuery::ElementToCurveVector(handle);
  const ICurvePrimitive* primitive = curves ? curves->front() : nullptr;
  if (!primitive) return {};
  const std::span<const KyGePoint3d> points = primitive->GetPoints();
  return areNumbers(points) ? points : std::span<const KyGePoint3d>();
}

Status appendStraightEdges(MsHatchLoop& loop, std::span<const KyGePoint3d> points, bool is3d, KyDbHatch& hatch) {
  std::vector<KyGeLineSeg2d> edges;
  if (Status status = appendStraightEdges<KyGePoint3d>(edges, points, hatch, is3d); failed(status)) return status;
  for (const KyGeLineSeg2d& edge : edges) loop.appendSegment(edge.startPoint(), edge.endPoint());
  return Status::Ok;
}
