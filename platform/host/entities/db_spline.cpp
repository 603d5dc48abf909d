#include "platform/host/entities/db_spline.h"

#include "platform/host/geometry/nurbs.h"
#include "platform/host/geometry/points_plane.h"

KyDbSpline::KyDbSpline(int degree, bool rational, bool closed, bool periodic,
                       const std::vector<KyGePoint3d>& controlPoints, const std::vector<double>& knots,
                       const std::vector<double>& weights, double controlPointTolerance, double knotTolerance)
    : m_controlPoints(controlPoints),
      m_knots(knots),
      m_controlPointTolerance(controlPointTolerance),
      m_knotTolerance(knotTolerance),
      m_degree(degree),
      m_rational(rational),
      m_closed(closed),
      m_periodic(periodic) {
  if (rational) m_weights = weights;
}

KyDbSpline::KyDbSpline(const std::vector<KyGePoint3d>& fitPoints, const KyGeVector3d& startTangent,
                       const KyGeVector3d& endTangent, int order, double fitTolerance)
    : m_fitPoints(fitPoints), m_startTangent(startTangent), m_endTangent(endTangent), m_fitTolerance(fitTolerance) {
  NurbsFit fit = fitNurbs(order - 1, fitPoints, startTangent, endTangent);
  m_degree = fit.degree;
  m_controlPoints = std::move(fit.points);
  m_knots = std::move(fit.knots);
  m_closed = fitPoints.size() > 2 && fitPoints.front().isEqualTo(fitPoints.back());
}

KyDbSpline::KyDbSpline(const std::vector<KyGePoint3d>& fitPoints, int order, double fitTolerance)
    : KyDbSpline(fitPoints, {}, {}, order, fitTolerance) {}

NurbsCurve KyDbSpline::curve() const { return {m_degree, m_controlPoints, m_weights, m_knots, m_closed || m_periodic}; }

Status KyDbSpline::getNurbsData(int& degree, bool& rational, bool& closed, bool& periodic,
                                std::vector<KyGePoint3d>& controlPoints, std::vector<double>& knots,
                                std::vector<double>& weights, double& controlPointTolerance,
                                double& knotTolerance) const {
  degree = m_degree;
  rational = m_rational;
  closed = m_closed;
  periodic = m_periodic;
  controlPoints = m_controlPoints;
  knots = m_knots;
  weights = m_weights;
  controlPointTolerance = m_controlPointTolerance;
  knotTolerance = m_knotTolerance;
  return Status::Ok;
}

Status KyDbSpline::getControlPointAt(int index, KyGePoint3d& point) const {
  if (index < 0 || index >= numControlPoints()) return Status::IndexOutOfRange;
  point = m_controlPoints[static_cast<std::size_t>(index)];
  return Status::Ok;
}

double KyDbSpline::weightAt(int index) const {
  return index >= 0 && index < static_cast<int>(m_weights.size()) ? m_weights[static_cast<std::size_t>(index)] : 1.0;
}

Status KyDbSpline::transformBy(const KyGeMatrix3d& matrix) {
  for (KyGePoint3d& point : m_controlPoints) point.transformBy(matrix);
  for (KyGePoint3d& point : m_fitPoints) point.transformBy(matrix);
  m_startTangent.transformBy(matrix);
  m_endTangent.transformBy(matrix);
  return Status::Ok;
}

Status KyDbSpline::getGeomExtents(KyDbExtents& extents) const {
  if (m_controlPoints.empty()) return Status::NoExtents;
  extents = KyDbExtents();
  curve().addExtents(extents);
  return Status::Ok;
}

bool KyDbSpline::isPlanar() const { return pointsPlanarity(m_controlPoints) != Planarity::NonPlanar; }

Status KyDbSpline::plane(KyGePlane& plane, Planarity& kind) const {
  kind = pointsPlanarity(m_controlPoints, &plane);
  return Status::Ok;
}

Status KyDbSpline::startParam(double& parameter) const {
  if (m_controlPoints.empty()) return Status::NotApplicable;
  parameter = curve().start();
  return Status::Ok;
}

Status KyDbSpline::endParam(double& parameter) const {
  if (m_controlPoints.empty()) return Status::NotApplicable;
  parameter = curve().end();
  return Status::Ok;
}

Status KyDbSpline::getPointAtParam(double parameter, KyGePoint3d& point) const {
  if (m_controlPoints.empty()) return Status::NotApplicable;
  const NurbsCurve nurbs = curve();
  const double slack = 1e-9 * (nurbs.end() - nurbs.start());
  if (!(parameter >= nurbs.start() - slack && parameter <= nurbs.end() + slack)) return Status::IndexOutOfRange;
  point = nurbs.pointAt(parameter);
  return Status::Ok;
}

Status KyDbSpline::getParamAtPoint(const KyGePoint3d& point, double& parameter) const {
  if (m_controlPoints.empty()) return Status::NotApplicable;
  double distance = 0.0;
  const double nearest = curve().parameterNear(point, distance);
  if (!isOnCurve(point, distance)) return Status::PointNotOnCurve;
  parameter = nearest;
  return Status::Ok;
}

void KyDbSpline::strokePoints(std::vector<KyGePoint3d>& points) const {
  const NurbsCurve nurbs = curve();
  for (double parameter : nurbs.steps(8)) points.push_back(nurbs.pointAt(parameter));
}

std::vector<double> KyDbSpline::strokeParameters() const { return curve().steps(8); }

KyGeVector3d KyDbSpline::derivativeAt(double parameter) const {
  return m_controlPoints.empty() ? KyGeVector3d() : curve().derivativeAt(parameter);
}

bool KyDbSpline::worldDraw(KyGiWorldDraw* draw) const {
  std::vector<KyGePoint3d> points;
  strokePoints(points);
  return draw->geometry().polyline(static_cast<int>(points.size()), points.data());
}

void KyDbSpline::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.field("degree", m_degree);
  fields.field("rational", m_rational);
  fields.field("closed", m_closed);
  fields.field("periodic", m_periodic);
  fields.field("controlPointTolerance", m_controlPointTolerance);
  fields.field("knotTolerance", m_knotTolerance);
  fields.list("controlPoints", m_controlPoints);
  fields.list("knots", m_knots);
  fields.list("weights", m_weights);
  fields.list("fitPoints", m_fitPoints);
  fields.field("fitTolerance", m_fitTolerance);
  fields.field("startTangent", m_startTangent);
  fields.field("endTangent", m_endTangent);
}

Status KyDbHelix::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  parts.push_back(std::make_unique<KyDbSpline>(*this));
  return Status::Ok;
}
