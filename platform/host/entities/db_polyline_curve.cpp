// The lightweight polyline as a curve and as an entity.

#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/curve_search.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/geometry/plane_move.h"

KyGePoint2d KyDbPolyline::Segment::pointAt(double fraction) const {
  if (fraction == 0.0) return start;
  if (fraction == 1.0) return end;
  if (bulge == 0.0 || start == end) return start + (end - start) * fraction;
  const KyGeCircArc2d arc = KyGeCircArc2d::fromBulge(start, end, bulge);
  return arc.pointAt(arc.startAng() + (arc.endAng() - arc.startAng()) * fraction);
}

KyGeVector2d KyDbPolyline::Segment::derivativeAt(double fraction) const {
  if (bulge == 0.0 || start == end) return end - start;
  const KyGeVector2d spoke = pointAt(fraction) - KyGeCircArc2d::fromBulge(start, end, bulge).center();
  return KyGeVector2d{-spoke.y, spoke.x} * (4.0 * std::atan(bulge));
}

KyDbPolyline::Segment KyDbPolyline::segmentAtParam(double parameter, double& fraction) const {
  const int index = std::clamp(static_cast<int>(std::floor(parameter)), 0, segmentCount() - 1);
  fraction = std::clamp(parameter - index, 0.0, 1.0);
  return segmentAt(index);
}

Status KyDbPolyline::startParam(double& parameter) const {
  if (m_points.empty()) return Status::NotApplicable;
  parameter = 0.0;
  return Status::Ok;
}

Status KyDbPolyline::endParam(double& parameter) const {
  if (m_points.empty()) return Status::NotApplicable;
  parameter = segmentCount();
  return Status::Ok;
}

Status KyDbPolyline::getPointAtParam(double parameter, KyGePoint3d& point) const {
  constexpr double kSlack = 1e-9;
  if (m_points.empty()) return Status::NotApplicable;
  if (!(parameter >= -kSlack && parameter <= segmentCount() + kSlack)) return Status::IndexOutOfRange;
  KyGePoint2d flat = m_points[0];
  if (double fraction; segmentCount() > 0) flat = segmentAtParam(parameter, fraction).pointAt(fraction);
  point = KyGePoint3d{flat.x, flat.y, m_elevation}.transformBy(KyGeMatrix3d::planeToWorld(m_normal));
  return Status::Ok;
}

// Only the few edges are searched that come near the point: no edge leaves the circle around the middle of its ends.
Status KyDbPolyline::getParamAtPoint(const KyGePoint3d& point, double& parameter) const {
  if (segmentCount() == 0) return KyDbCurve::getParamAtPoint(point, parameter);
  const KyGePoint3d flat = KyGePoint3d(point).transformBy(KyGeMatrix3d::planeToWorld(m_normal).inverse());
  const auto pointAt = [&](double t) {
    KyGePoint3d at;
    (void)getPointAtParam(t, at);  // the steps lie on the curve
    return at;
  };
  const auto derivative = [&](double t) { return derivativeAt(t); };
  double nearest = std::numeric_limits<double>::infinity(), found = 0.0;
  for (int i = 0; i < segmentCount(); ++i) {
    const Segment segment = segmentAt(i);
    const KyGeVector2d half = (segment.end - segment.start) * 0.5;
    const double radius = half.length() * std::max(1.0, std::abs(segment.bulge));
    if (!isOnCurve(point, (segment.start + half).distanceTo({flat.x, flat.y}) - radius)) continue;
    std::vector<double> steps{static_cast<double>(i)};
    appendStrokes(i, steps);
    double distance = 0.0;
    const double here = nearestParameter(steps, point, pointAt, derivative, distance);
    if (distance < nearest) nearest = distance, found = here;
  }
  if (!isOnCurve(point, nearest)) return Status::PointNotOnCurve;
  parameter = found;
  return Status::Ok;
}

void KyDbPolyline::appendStrokes(int index, std::vector<double>& parameters) const {
  const double sweep = 4.0 * std::atan(std::abs(segmentAt(index).bulge));
  const int pieces = std::max(1, static_cast<int>(std::ceil(sweep / (kPi / 16.0) - 1e-6)));
  for (int piece = 1; piece < pieces; ++piece) parameters.push_back(index + static_cast<double>(piece) / pieces);
  parameters.push_back(index + 1.0);
}

std::vector<double> KyDbPolyline::strokeParameters() const {
  if (m_points.empty()) return {};
  std::vector<double> result{0.0};
  for (int i = 0; i < segmentCount(); ++i) appendStrokes(i, result);
  return result;
}

KyGeVector3d KyDbPolyline::derivativeAt(double parameter) const {
  if (segmentCount() == 0) return {};
  double fraction = 0.0;
  const Segment segment = segmentAtParam(parameter, fraction);
  const KyGeVector2d flat = segment.derivativeAt(fraction);
  return KyGeVector3d{flat.x, flat.y, 0.0}.transformBy(KyGeMatrix3d::planeToWorld(m_normal));
}

Status KyDbPolyline::transformBy(const KyGeMatrix3d& matrix) {
  const FlatMove move(m_normal, m_elevation, matrix);
  if (!move.isPossible(hasBulges())) return Status::CannotTransform;
  for (KyGePoint2d& point : m_points) point.transformBy(move.matrix);
  if (move.isMirrored)
    for (double& bulge : m_bulges) bulge = -bulge;
  for (Widths& widths : m_widths) widths = {widths.start * move.plane.scale, widths.end * move.plane.scale};
  m_constantWidth *= move.plane.scale;
  m_thickness *= std::abs(move.plane.thicknessScale);
  m_normal = move.normal;
  m_elevation = move.elevation;
  return Status::Ok;
}

Status KyDbPolyline::getGeomExtents(KyDbExtents& extents) const {
  if (m_points.empty()) return Status::NoExtents;
  extents = KyDbExtents();
  const KyGeMatrix3d frame = KyGeMatrix3d::planeToWorld(m_normal);
  auto lift = [&](const KyGePoint2d& p) { return KyGePoint3d{p.x, p.y, m_elevation}.transformBy(frame); };
  for (const KyGePoint2d& point : m_points) extents.addPoint(lift(point));
  for (int i = 0; !m_bulges.empty() && i < segmentCount(); ++i) {
    if (segType(i) != SegmentType::Arc) continue;
    KyDbExtents part;
    if (succeeded(arcOf(segmentAt(i)).getGeomExtents(part))) extents.addExtents(part);
  }
  if (m_thickness != 0.0) {
    const KyDbExtents flat = extents;
    extents.addPoint(flat.minPoint() + m_normal * m_thickness);
    extents.addPoint(flat.maxPoint() + m_normal * m_thickness);
  }
  return Status::Ok;
}

KyDbArc KyDbPolyline::arcOf(const Segment& s) const {
  const KyGeCircArc2d flat = s.bulge > 0.0 ? KyGeCircArc2d::fromBulge(s.start, s.end, s.bulge)
                                           : KyGeCircArc2d::fromBulge(s.end, s.start, -s.bulge);
  const KyGePoint3d center{flat.center().x, flat.center().y, m_elevation};
  return KyDbArc(KyGePoint3d(center).transformBy(KyGeMatrix3d::planeToWorld(m_normal)), m_normal, flat.radius(),
                 flat.startAng(), flat.endAng());
}

Status KyDbPolyline::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  for (int i = 0; i < segmentCount(); ++i) {
    const SegmentType type = segType(i);
    if (type == SegmentType::Line) {
      KyGeLineSeg3d segment;
      if (Status status = getLineSegAt(i, segment); failed(status)) return status;
      auto line = std::make_unique<KyDbLine>(segment.startPoint(), segment.endPoint());
      line->setNormal(m_normal);
      line->setThickness(m_thickness);
      line->setPropertiesFrom(*this);
      parts.push_back(std::move(line));
    } else if (type == SegmentType::Arc) {
      auto arc = std::make_unique<KyDbArc>(arcOf(segmentAt(i)));
      arc->setThickness(m_thickness);
      arc->setPropertiesFrom(*this);
      parts.push_back(std::move(arc));
    }
  }
  return Status::Ok;
}

Status KyDbPolyline::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(KyGePoint3d() + m_normal * m_elevation, m_normal);
  kind = Planarity::Planar;
  return Status::Ok;
}

void KyDbPolyline::planeMatrix(KyGeMatrix3d& matrix) const {
  matrix = KyGeMatrix3d::planeToWorld(m_normal);
  matrix.setTranslationPart(m_normal * m_elevation);
}

bool KyDbPolyline::worldDraw(KyGiWorldDraw* draw) const { return draw->geometry().lightPolyline(*this); }

void KyDbPolyline::Widths::visitFields(KyDbFields& fields) {
  fields.field("start", start);
  fields.field("end", end);
}

void KyDbPolyline::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.field("closed", m_closed);
  fields.field("plinegen", m_plinegen);
  fields.field("constantWidth", m_constantWidth);
  fields.list("points", m_points);
  fields.list("bulges", m_bulges);
  fields.list("widths", m_widths);
  fields.list("identifiers", m_identifiers);
  if (!fields.isReading()) return;
  if (!m_bulges.empty()) m_bulges.resize(m_points.size());
  if (!m_widths.empty()) m_widths.resize(m_points.size());
  if (!m_identifiers.empty()) m_identifiers.resize(m_points.size());
}
