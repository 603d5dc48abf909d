// Lines, rays, construction lines and points.
#include "platform/host/entities/db_entity.h"
#include "platform/host/geometry/plane_move.h"

namespace {

// Large but finite, so that the ends of an extended range can still be compared and calculated
// with.
constexpr double kEndless = 1e300;

// Counts both ends of the extrusion, since thickness lifts a point along its normal. With zero
// thickness the two coincide.
void addExtruded(KyDbExtents& extents, const KyGePoint3d& point, const KyGeVector3d& extrusion) {
  extents.addPoint(point);
  extents.addPoint(point + extrusion);
}

// Carries the normal through the matrix as a vector and moves its change of length into the
// thickness: under a uniform scale of 2, a thickness of 3 becomes 6.
void moveNormal(KyDbNormal& normal, double& thickness, const KyGeMatrix3d& matrix) {
  const KyGeVector3d extrusion = KyGeVector3d(normal).transformBy(matrix);
  // A matrix that flattens the normal leaves no direction to keep, so normal and thickness both
  // stay as they were.
  if (extrusion.isZeroLength()) return;
  thickness *= extrusion.length();
  normal = extrusion;
}

}  // namespace

Status KyDbLine::transformBy(const KyGeMatrix3d& matrix) {
  m_startPoint.transformBy(matrix);
  m_endPoint.transformBy(matrix);
  moveNormal(m_normal, m_thickness, matrix);
  return Status::Ok;
}

Status KyDbLine::getGeomExtents(KyDbExtents& extents) const {
  extents = KyDbExtents();
  addExtruded(extents, m_startPoint, m_normal * m_thickness);
  addExtruded(extents, m_endPoint, m_normal * m_thickness);
  return Status::Ok;
}

Status KyDbLine::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(m_startPoint, m_normal);
  kind = Planarity::Linear;
  return Status::Ok;
}

Status KyDbLine::startParam(double& parameter) const {
  parameter = 0.0;
  return Status::Ok;
}

Status KyDbLine::endParam(double& parameter) const {
  // The parameter is the distance from the start point, so the range runs from 0 to the length.
  parameter = m_startPoint.distanceTo(m_endPoint);
  return Status::Ok;
}

Status KyDbLine::getPointAtParam(double parameter, KyGePoint3d& point) const {
  const KyGeVector3d along = m_endPoint - m_startPoint;
  const double length = along.length();
  // The end point is returned as stored, free of rounding. On a line from (0, 0, 0) to (10, 0, 0),
  // parameter 4 gives the fraction 0.4 and so (4, 0, 0). Parameters outside the range extend the
  // line, and a line without length stays at its start.
  point = parameter == length ? m_endPoint : m_startPoint + along * (length > 0.0 ? parameter / length : 0.0);
  return Status::Ok;
}

KyGeVector3d KyDbLine::derivativeAt(double) const {
  const KyGeVector3d along = m_endPoint - m_startPoint;
  const double length = along.length();
  // Has length 1 because the parameter is a distance; coincident ends give the zero vector rather
  // than a division by zero.
  return length > 0.0 ? along / length : along;
}

bool KyDbLine::extendedRange(double& start, double& end) const {
  start = -kEndless;
  end = kEndless;
  // Coincident ends have no direction to extend in, which is answered with false although the
  // range has been filled in.
  return !(m_startPoint == m_endPoint);
}

bool KyDbLine::worldDraw(KyGiWorldDraw* draw) const {
  const KyGePoint3d ends[] = {m_startPoint, m_endPoint};
  return draw->geometry().line(ends);
}

Status KyDbUnboundedLine::setUnitDir(const KyGeVector3d& direction) {
  const double length = direction.length();
  // The negated test also catches NaN. A refused direction leaves the old one in place, so
  // m_unitDir isn't replaced by something that can't be normalized.
  if (!(length > 0.0) || !std::isfinite(length)) return Status::InvalidInput;
  m_unitDir = direction / length;
  return Status::Ok;
}

Status KyDbUnboundedLine::transformBy(const KyGeMatrix3d& matrix) {
  // The direction goes first because only it can fail; the base point is then still unmoved when
  // the matrix is refused.
  if (Status status = setUnitDir(KyGeVector3d(m_unitDir).transformBy(matrix)); failed(status))
    return Status::CannotTransform;
  m_basePoint.transformBy(matrix);
  return Status::Ok;
}

Status KyDbUnboundedLine::getGeomExtents(KyDbExtents&) const { return Status::NoExtents; }

Status KyDbUnboundedLine::plane(KyGePlane& plane, Planarity& kind) const {
  // A plane that holds the line: its normal is as upright as it can be.
  const KyGeVector3d up = KyGeVector3d::kUnitZ - m_unitDir * m_unitDir.z;
  // Taking from Z its part along the line leaves a vector perpendicular to the line. For a line
  // along X that is Z itself; for a vertical line nothing remains, so some perpendicular has to
  // serve.
  plane = KyGePlane(m_basePoint, up.isZeroLength() ? m_unitDir.perpendicularVector() : up);
  kind = Planarity::Linear;
  return Status::Ok;
}

// Failing here is how a line says it has no start: getParamAtPoint() and extendedRange() ask this
// method, and KyDbRay overrides it to begin at 0.
Status KyDbUnboundedLine::startParam(double&) const { return Status::NotApplicable; }
Status KyDbUnboundedLine::endParam(double&) const { return Status::NotApplicable; }

Status KyDbUnboundedLine::getPointAtParam(double parameter, KyGePoint3d& point) const {
  point = m_basePoint + m_unitDir * parameter;
  return Status::Ok;
}

Status KyDbUnboundedLine::getParamAtPoint(const KyGePoint3d& point, double& parameter) const {
  // Projects the point onto the line. For a ray from the origin along X, the point (-3, 0, 0)
  // projects to -3 and is held at 0, so its distance of 3 is what isOnCurve() judges.
  double nearest = (point - m_basePoint).dotProduct(m_unitDir), start = 0.0;
  if (succeeded(startParam(start))) nearest = std::max(nearest, start);
  if (!isOnCurve(point, point.distanceTo(m_basePoint + m_unitDir * nearest))) return Status::PointNotOnCurve;
  parameter = nearest;
  return Status::Ok;
}

Status KyDbUnboundedLine::distanceAtParam(double parameter, double& distance) const {
  // Parameter and distance are the same number because the direction has length 1.
  distance = parameter;
  return Status::Ok;
}

Status KyDbUnboundedLine::paramAtDistance(double distance, double& parameter) const {
  parameter = distance;
  return Status::Ok;
}

// Adds no points, as an endless line has no finite stretch to divide.
void KyDbUnboundedLine::strokePoints(std::vector<KyGePoint3d>&) const {}

void KyDbUnboundedLine::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.field("unitDir", m_unitDir);
}

bool KyDbUnboundedLine::extendedRange(double& start, double& end) const {
  // A ray keeps its start of 0 here, while a construction line runs back to -kEndless.
  if (failed(startParam(start))) start = -kEndless;
  end = kEndless;
  return true;
}

Status KyDbRay::startParam(double& parameter) const {
  parameter = 0.0;
  return Status::Ok;
}

bool KyDbRay::worldDraw(KyGiWorldDraw* draw) const {
  // The second point only gives the direction; it lies one unit from the base.
  return draw->geometry().ray(basePoint(), basePoint() + unitDir());
}

bool KyDbXline::worldDraw(KyGiWorldDraw* draw) const {
  return draw->geometry().constructionLine(basePoint(), basePoint() + unitDir());
}

Status KyDbPoint::transformBy(const KyGeMatrix3d& matrix) {
  m_position.transformBy(matrix);
  const PlaneMove move(m_normal, matrix);
  // Without a positive scale there is no usable new plane, so just the position has moved.
  if (!(move.scale > 0.0)) return Status::Ok;
  // The direction of the point's own X axis has to be taken with the old normal and rotation,
  // before either is replaced. Its angle is then measured afresh around the new normal, whose
  // perpendicularVector() may point elsewhere.
  const KyGeVector3d across = m_normal.perpendicularVector().rotateBy(m_ecsRotation, m_normal).transformBy(matrix);
  m_normal = move.normal;
  m_thickness *= move.thicknessScale;
  m_ecsRotation = m_normal.perpendicularVector().angleTo(across, m_normal);
  return Status::Ok;
}

Status KyDbPoint::getGeomExtents(KyDbExtents& extents) const {
  extents = KyDbExtents();
  addExtruded(extents, m_position, m_normal * m_thickness);
  return Status::Ok;
}

Status KyDbPoint::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(m_position, m_normal);
  kind = Planarity::Linear;
  return Status::Ok;
}

bool KyDbPoint::worldDraw(KyGiWorldDraw* draw) const {
  const KyGeVector3d normal = m_normal;
  return draw->geometry().points(1, &m_position, &normal, nullptr);
}
