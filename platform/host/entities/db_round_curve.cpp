// Circles, arcs and ellipses.

#include "platform/host/entities/db_entity.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/geometry/plane_move.h"

namespace {

constexpr double kFullTurnSlack = 1e-7;

// The end angle as it is kept: a full turn past the start when both mean the same direction, and never further.
double checkedEnd(double start, double end) {
  const double turn = end - start;
  if (std::abs(std::remainder(turn, kTwoPi)) <= kFullTurnSlack) return start + kTwoPi;
  return std::abs(turn) > kTwoPi ? start + std::fmod(turn, kTwoPi) : end;
}

// The end as a parameter above the start.
double runningEnd(double start, double end) { return end > start ? end : end + kTwoPi; }

// Parameters from the start to the end. A number far beyond a turn tells no direction any more, and nobody can count up
// to it.
struct Range {
  Range(double from, double to) : start(from) {
    constexpr double kFar = 1e6;
    if (!(std::abs(from) <= kFar && std::abs(to) <= kFar)) {
      start = std::isfinite(from) ? std::remainder(from, kTwoPi) : 0.0;
      to = checkedEnd(start, std::isfinite(to) ? std::remainder(to, kTwoPi) : 0.0);
    }
    end = runningEnd(start, to);
  }
  double start;
  double end;
};

}  // namespace

bool KyDbRoundCurve::isClosed() const {
  const Shape s = shape();
  return s.end - s.start >= kTwoPi - kFullTurnSlack;
}

Status KyDbRoundCurve::getGeomExtents(KyDbExtents& extents) const {
  const Shape s = shape();
  extents = KyDbExtents();
  auto add = [&](double t) { extents.addPoint(m_center + s.a * std::cos(t) + s.b * std::sin(t)); };
  add(s.start);
  add(s.end);
  for (double KyGeVector3d::*axis : {&KyGeVector3d::x, &KyGeVector3d::y, &KyGeVector3d::z}) {
    const double highest = std::atan2(s.b.*axis, s.a.*axis);
    for (double turning : {highest, highest + kPi}) {
      turning += kTwoPi * std::ceil((s.start - turning) / kTwoPi);  // the first time at or behind the start
      if (turning < s.end) add(turning);
    }
  }
  if (const KyGeVector3d up = extrusion(); !up.isZeroLength()) {
    const KyDbExtents flat = extents;
    extents.addPoint(flat.minPoint() + up);
    extents.addPoint(flat.maxPoint() + up);
  }
  return Status::Ok;
}

Status KyDbRoundCurve::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(m_center, m_normal);
  kind = Planarity::Planar;
  return Status::Ok;
}

void KyDbRoundCurve::planeMatrix(KyGeMatrix3d& matrix) const {
  matrix = KyGeMatrix3d::planeToWorld(m_normal);
  matrix.setTranslationPart(m_normal * m_center.toVector().dotProduct(m_normal));
}

Status KyDbRoundCurve::startParam(double& parameter) const {
  parameter = shape().start;
  return Status::Ok;
}

Status KyDbRoundCurve::endParam(double& parameter) const {
  parameter = shape().end;
  return Status::Ok;
}

Status KyDbRoundCurve::getPointAtParam(double parameter, KyGePoint3d& point) const {
  const Shape s = shape();
  point = m_center + s.a * std::cos(parameter) + s.b * std::sin(parameter);
  return Status::Ok;
}

std::vector<double> KyDbRoundCurve::strokeParameters() const {
  const Shape s = shape();
  const int pieces = std::max(1, static_cast<int>(std::ceil((s.end - s.start) / (kPi / 16.0) - 1e-6)));
  std::vector<double> result;
  result.reserve(static_cast<std::size_t>(pieces) + 1);
  for (int i = 0; i < pieces; ++i) result.push_back(s.start + (s.end - s.start) * i / pieces);
  result.push_back(s.end);
  return result;
}

KyGeVector3d KyDbRoundCurve::derivativeAt(double parameter) const {
  const Shape s = shape();
  return s.b * std::cos(parameter) - s.a * std::sin(parameter);
}

bool KyDbRoundCurve::extendedRange(double& start, double& end) const {
  start = shape().start;
  end = start + kTwoPi;
  return true;
}

KyDbRoundCurve::Shape KyDbCircle::shape() const {
  const KyGeVector3d x = m_normal.perpendicularVector();
  return {x * m_radius, m_normal.crossProduct(x) * m_radius, 0.0, kTwoPi};
}

Status KyDbCircle::transformBy(const KyGeMatrix3d& matrix) {
  const PlaneMove move(m_normal, matrix);
  if (!move.keepsShape) return Status::CannotTransform;
  m_center.transformBy(matrix);
  m_normal = move.normal;
  m_radius *= move.scale;
  m_thickness *= move.thicknessScale;
  return Status::Ok;
}

bool KyDbCircle::worldDraw(KyGiWorldDraw* draw) const { return draw->geometry().circle(m_center, m_radius, m_normal); }

void KyDbCircle::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  BaseClass::visitProperties(fields);
  visitProperties(fields);
}

KyDbArc::KyDbArc(const KyGePoint3d& center, const KyGeVector3d& normal, double radius, double startAngle,
                 double endAngle)
    : KyDbRoundCurve(center, normal),
      m_radius(radius),
      m_startAngle(startAngle),
      m_endAngle(checkedEnd(startAngle, endAngle)) {}

Status KyDbArc::setStartAngle(double angle) {
  m_startAngle = angle;
  m_endAngle = checkedEnd(angle, m_endAngle);
  return Status::Ok;
}

Status KyDbArc::setEndAngle(double angle) {
  m_endAngle = checkedEnd(m_startAngle, angle);
  return Status::Ok;
}

KyDbRoundCurve::Shape KyDbArc::shape() const {
  const KyGeVector3d x = m_normal.perpendicularVector();
  const Range angles(m_startAngle, m_endAngle);
  return {x * m_radius, m_normal.crossProduct(x) * m_radius, angles.start, angles.end};
}

Status KyDbArc::transformBy(const KyGeMatrix3d& matrix) {
  const PlaneMove move(m_normal, matrix);
  if (!move.keepsShape) return Status::CannotTransform;
  const Shape old = shape();
  const KyGeVector3d toStart =
      (old.a * std::cos(old.start) + old.b * std::sin(old.start)).normal({0.0, 0.0}).transformBy(matrix);
  m_center.transformBy(matrix);
  m_normal = move.normal;
  m_radius *= move.scale;
  m_thickness *= move.thicknessScale;
  m_startAngle = m_normal.perpendicularVector().angleTo(toStart, m_normal);
  m_endAngle = checkedEnd(m_startAngle, m_startAngle + old.end - old.start);
  return Status::Ok;
}

bool KyDbArc::worldDraw(KyGiWorldDraw* draw) const {
  const Shape s = shape();
  return draw->geometry().arc(m_center, m_radius, m_normal, s.a * std::cos(s.start) + s.b * std::sin(s.start),
                              s.end - s.start, GiArcType::Simple);
}

void KyDbArc::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  BaseClass::visitProperties(fields);
  visitProperties(fields);
  fields.field("startAngle", m_startAngle);
  fields.field("endAngle", m_endAngle);
}

KyDbEllipse::KyDbEllipse(const KyGePoint3d& center, const KyGeVector3d& normal, const KyGeVector3d& majorAxis,
                         double radiusRatio, double startAngle, double endAngle) {
  (void)set(center, normal, majorAxis, radiusRatio, startAngle, endAngle);  // impossible values leave a unit circle
}

Status KyDbEllipse::set(const KyGePoint3d& center, const KyGeVector3d& normal, const KyGeVector3d& majorAxis,
                        double radiusRatio, double startAngle, double endAngle) {
  KyDbEllipse checked;
  if (Status status = checked.setMajorAxis(majorAxis); failed(status)) return status;
  if (Status status = checked.setRadiusRatio(radiusRatio); failed(status)) return status;
  m_center = center;
  m_normal = normal;
  m_majorAxis = majorAxis;
  m_radiusRatio = radiusRatio;
  m_startAngle = startAngle;
  m_endAngle = checkedEnd(startAngle, endAngle);
  return Status::Ok;
}

Status KyDbEllipse::setMajorAxis(const KyGeVector3d& axis) {
  if (!(axis.length() > 0.0) || !std::isfinite(axis.length())) return Status::InvalidInput;
  m_majorAxis = axis;
  return Status::Ok;
}

Status KyDbEllipse::setRadiusRatio(double ratio) {
  constexpr double kRounding = 1e-10;
  if (!(ratio >= 1e-6 * (1.0 - kRounding) && ratio <= 1.0 + kRounding)) return Status::InvalidInput;
  m_radiusRatio = ratio;
  return Status::Ok;
}

Status KyDbEllipse::setStartAngle(double angle) {
  m_startAngle = angle;
  m_endAngle = checkedEnd(angle, m_endAngle);
  return Status::Ok;
}

Status KyDbEllipse::setEndAngle(double angle) {
  m_endAngle = checkedEnd(m_startAngle, angle);
  return Status::Ok;
}

double KyDbEllipse::paramAtAngle(double angle) const {
  const double x = std::cos(angle), y = std::sin(angle);
  return angle + std::atan2(y * x * (1.0 - m_radiusRatio), m_radiusRatio * x * x + y * y);  // in the same quadrant
}

KyDbRoundCurve::Shape KyDbEllipse::shape() const {
  const Range angles(m_startAngle, m_endAngle);
  return {m_majorAxis, minorAxis(), paramAtAngle(angles.start), paramAtAngle(angles.end)};
}

Status KyDbEllipse::transformBy(const KyGeMatrix3d& matrix) {
  const PlaneMove move(m_normal, matrix);
  if (!move.keepsShape) return Status::CannotTransform;
  m_center.transformBy(matrix);
  m_normal = move.normal;
  m_majorAxis.transformBy(matrix);
  return Status::Ok;
}

bool KyDbEllipse::worldDraw(KyGiWorldDraw* draw) const {
  std::vector<KyGePoint3d> points;
  strokePoints(points);
  return draw->geometry().polyline(static_cast<int>(points.size()), points.data());
}

void KyDbEllipse::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  BaseClass::visitProperties(fields);
  fields.field("majorAxis", m_majorAxis);
  fields.field("radiusRatio", m_radiusRatio);
  fields.field("startAngle", m_startAngle);
  fields.field("endAngle", m_endAngle);
}
