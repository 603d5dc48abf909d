#include "v7/geometry/arc.h"

#include "core/geometry/geometry.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/hatch_loops.h"

namespace {

constexpr double kTiny = 1e-7;
constexpr double kTwoPi = 2 * std::numbers::pi;
constexpr double kSmallestRatio = 1e-6;
constexpr double kShortestSweep = 1.001e-7;  // less than that, and the host takes the arc for a full turn

// What a counter-clockwise entity of the host has.
struct Span {
  Span(double from, double to) : start(std::min(from, to)), end(std::max(from, to)) {
    if (from != to) end = std::max(end, start + kShortestSweep);
  }
  double start, end;
};

// The direction of the point at a parameter, in the same turn.
double polarAngle(double parameter, double primary, double secondary) {
  return parameter + std::remainder(ellipseParamToAngle(parameter, primary, secondary) - parameter, kTwoPi);
}

}  // namespace

template <class Point>
std::uint32_t MsV7Arc<Point>::estimateWords() const {
  constexpr std::uint32_t body = kV7Axes<Point> == 3 ? 32 : 22, fractions = kV7Axes<Point> == 3 ? 6 : 3;
  return MsV7GrElement::estimateWords() + body + this->wordListLinkageWords(fractions, false);
}

template <class Point>
bool MsV7Arc<Point>::isPointOnArc(const Point& point) const {
  const KyGeVector3d x = m_orientation.toDesign(KyGeVector3d::kUnitX), y = m_orientation.toDesign(KyGeVector3d::kUnitY);
  const bool swapped = m_secondary > m_primary;
  KyDbEllipse ellipse;
  const Status status = ellipse.set(inSpace(m_origin), x.crossProduct(y), swapped ? y * m_secondary : x * m_primary,
                                    swapped ? m_primary / m_secondary : m_secondary / m_primary);
  double angle;
  if (failed(status) || failed(ellipse.getParamAtPoint(inSpace(point), angle))) return false;
  return this->isAngleInSweep(swapped ? angle + std::numbers::pi / 2 : angle);
}

template <class Point>
Status MsV7Arc<Point>::fromDwgEntity(const KyDbObject* object, bool& handled, MsBlockStack blocks) {
  handled = false;
  const KyDbArc* arc = KyDbArc::cast(object);
  const KyDbEllipse* ellipse = KyDbEllipse::cast(object);
  if (!arc && !ellipse) return Status::Ok;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled, blocks); failed(status) || !handled) return status;

  const KyDbRoundCurve& curve = arc ? static_cast<const KyDbRoundCurve&>(*arc) : *ellipse;
  double end;
  if (Status status = curve.startParam(m_start); failed(status)) return status;
  if (Status status = curve.endParam(end); failed(status)) return status;
  m_sweep = end - m_start;
  m_origin = toDgnPoint<Point>(curve.center());
  m_primary = convertLengthDwg2Dgn(arc ? arc->radius() : ellipse->majorAxis().length());
  m_secondary = arc ? m_primary : convertLengthDwg2Dgn(ellipse->minorAxis().length());
  m_orientation.setAxes(arc ? arc->normal().perpendicularVector() : ellipse->majorAxis(), curve.normal());
  if (kV7Axes<Point> == 2 && curve.normal().z < 0.0) {  // seen from behind, it runs the other way round
    m_start = -m_start;
    m_sweep = -m_sweep;
  }
  this->computeRange();
  return Status::Ok;
}

template <class Point>
Status MsV7Arc<Point>::createDwgEntity(std::unique_ptr<KyDbObject>& object) const {
  if (m_primary < kTiny || m_secondary < kTiny) return Status::Ok;
  const double primary = convertLengthDgn2Dwg(m_primary), secondary = convertLengthDgn2Dwg(m_secondary);
  const KyGePoint3d center = toDwgPoint(m_origin);
  if (std::min(primary, secondary) <= kTiny) {
    object = std::make_unique<KyDbPoint>(center);
    return Status::Ok;
  }
  const KyGeVector3d x = m_orientation.toDesign(KyGeVector3d::kUnitX).normal();
  const KyGeVector3d normal = m_orientation.toDesign(KyGeVector3d::kUnitZ).normal();
  if (std::abs(primary - secondary) < kTiny) {
    if (kV7Axes<Point> == 2 && m_sweep < 0.0 && !this->isFullTurn()) return createDwgPolyline(object);
    const double turn = normal.perpendicularVector().angleTo(x, normal);  // the host counts from there
    const Span span(turn + m_start, turn + m_start + m_sweep);
    object = std::make_unique<KyDbArc>(center, normal, primary, span.start, span.end);
    return Status::Ok;
  }

  const bool swapped = secondary > primary;
  const double ratio = swapped ? primary / secondary : secondary / primary;
  if (ratio < kSmallestRatio) return Status::Ok;
  const KyGeVector3d major = swapped ? normal.crossProduct(x) * secondary : x * primary;
  const double turn = swapped ? -std::numbers::pi / 2 : 0.0;  // the host counts from the longer axis
  const Span span(turn + polarAngle(m_start, primary, secondary),
                  turn + polarAngle(m_start + m_sweep, primary, secondary));
  object = std::make_unique<KyDbEllipse>(center, normal, major, ratio, span.start, span.end);
  return Status::Ok;
}

// The arcs of the host run counter-clockwise; in a plane drawing only a polyline keeps another direction.
template <class Point>
Status MsV7Arc<Point>::createDwgPolyline(std::unique_ptr<KyDbObject>& object) const {
  auto polyline = std::make_unique<KyDbPolyline>(2);
  const KyGePoint3d start = toDwgPoint(this->getPointAtAngle(m_start));
  const KyGePoint3d end = toDwgPoint(this->getPointAtAngle(m_start + m_sweep));
  if (Status status = polyline->addVertexAt(0, {start.x, start.y}, std::tan(m_sweep / 4)); failed(status))
    return status;
  if (Status status = polyline->addVertexAt(1, {end.x, end.y}); failed(status)) return status;
  object = std::move(polyline);
  return Status::Ok;
}

template <class Point>
bool MsV7Arc<Point>::getStartPoint(KyGePoint3d& point) const {
  point = inSpace(this->getPointAtAngle(m_start));
  return true;
}

template <class Point>
bool MsV7Arc<Point>::getEndPoint(KyGePoint3d& point) const {
  point = inSpace(this->getPointAtAngle(m_start + m_sweep));
  return true;
}

template <class Point>
bool MsV7Arc<Point>::appendVertices(std::vector<KyGePoint3d>& points) const {
  std::vector<double> parts{0.0, 0.5, 1.0};
  // Start, middle and end of a full turn lie on one line, and would give no plane.
  if (this->isFullTurn()) parts.insert(parts.begin() + 2, 1.0 / 1.5);
  for (double part : parts) points.push_back(toDwgPoint(this->getPointAtAngle(m_start + m_sweep * part)));
  return true;
}

template <class Point>
Status MsV7Arc<Point>::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  const KyGeVector3d normal = hatch.normal();
  if constexpr (kV7Axes<Point> == 3) {
    const double elevation = normal.dotProduct(toDwgPoint(m_origin).toVector());
    if (Status status = hatch.setElevation(elevation); failed(status)) return status;
  }
  std::vector<KyGePoint2d> center;
  const Point origin[] = {m_origin};
  if (Status status = toDwgPlane<Point>(origin, normal, center); failed(status)) return status;
  // The directions of the axes in the plane of the hatch.
  const KyGeVector3d plane = kV7Axes<Point> == 3 ? normal : KyGeVector3d::kUnitZ;
  KyGeVector2d x, y;
  Status status = wcsToEcsVector2d(m_orientation.toDesign(KyGeVector3d::kUnitX), x, plane);
  if (succeeded(status)) status = wcsToEcsVector2d(m_orientation.toDesign(KyGeVector3d::kUnitY), y, plane);
  if (failed(status)) return status;

  const double primary = convertLengthDgn2Dwg(m_primary), secondary = convertLengthDgn2Dwg(m_secondary);
  const bool isBackwards = m_sweep < 0.0;
  double start = isBackwards ? -m_start : m_start;
  if (std::abs(primary - secondary) < kTiny) {
    const bool isClockwise = isBackwards != (x.cross(y) < 0.0);
    start += isClockwise ? -x.angle() : x.angle();
    loop.appendCurve(hatchloop::kExternal,
                     std::make_shared<KyGeCircArc2d>(center[0], primary, start, start + std::abs(m_sweep),
                                                     KyGeVector2d::kUnitX, isClockwise),
                     HatchEdgeType::CircularArc);
    return Status::Ok;
  }
  if (isBackwards) y = -y;
  if (primary < secondary) {
    std::tie(x, y) = std::pair{y, -x};
    start -= std::numbers::pi / 2;
  }
  if (!x.isPerpendicularTo(y)) x = KyGeVector2d::kUnitX, y = KyGeVector2d::kUnitY;
  loop.appendCurve(hatchloop::kExternal,
                   std::make_shared<KyGeEllipArc2d>(center[0], x, y, std::max(primary, secondary),
                                                    std::min(primary, secondary), start, start + std::abs(m_sweep)),
                   HatchEdgeType::EllipticalArc);
  return Status::Ok;
}

template <class Point>
void MsV7Arc<Point>::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal, double) const {
  std::vector<Point> points;
  for (int i = 0; i <= 3; ++i) points.push_back(this->getPointAtAngle(m_start + m_sweep * i / 3));
  appendStraightPieces<Point>(pieces, points, normal);
}

template class MsV7Arc<KyGePoint2d>;
template class MsV7Arc<KyGePoint3d>;
