// Splines, given by control points or by fit points, and helices.
#pragma once

#include "platform/host/entities/db_entity.h"

// Degree, points, knots and weights are kept as they were given. When the knots don't fit the points, the curve runs on
// knots of its own (see nurbs.h); readers still get the given ones.
class NurbsCurve;

class KyDbSpline : public KyDbCurve {
  KYDB_OBJECT(KyDbSpline, KyDbCurve)
  KyDbSpline() = default;
  KyDbSpline(int degree, bool rational, bool closed, bool periodic, const std::vector<KyGePoint3d>& controlPoints,
             const std::vector<double>& knots, const std::vector<double>& weights = {},
             double controlPointTolerance = 0.0, double knotTolerance = 0.0);
  // Through fit points; zero tangents = none. Control points and knots exist as well then.
  KyDbSpline(const std::vector<KyGePoint3d>& fitPoints, const KyGeVector3d& startTangent,
             const KyGeVector3d& endTangent, int order = 4, double fitTolerance = 0.0);
  explicit KyDbSpline(const std::vector<KyGePoint3d>& fitPoints, int order = 4, double fitTolerance = 0.0);

  Status getNurbsData(int& degree, bool& rational, bool& closed, bool& periodic,
                      std::vector<KyGePoint3d>& controlPoints, std::vector<double>& knots, std::vector<double>& weights,
                      double& controlPointTolerance, double& knotTolerance) const;
  int degree() const { return m_degree; }
  bool isRational() const { return m_rational; }
  bool isClosed() const override { return m_closed; }
  bool isPeriodic() const { return m_periodic; }
  bool hasFitData() const { return !m_fitPoints.empty(); }
  const std::vector<KyGePoint3d>& fitPoints() const { return m_fitPoints; }
  int numControlPoints() const { return static_cast<int>(m_controlPoints.size()); }
  Status getControlPointAt(int index, KyGePoint3d& point) const;
  double weightAt(int index) const;  // 1.0 without weights

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override;
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  Status startParam(double& parameter) const override;
  Status endParam(double& parameter) const override;
  Status getPointAtParam(double parameter, KyGePoint3d& point) const override;
  Status getParamAtPoint(const KyGePoint3d& point, double& parameter) const override;
  void strokePoints(std::vector<KyGePoint3d>& points) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  std::vector<double> strokeParameters() const override;
  KyGeVector3d derivativeAt(double parameter) const override;

 private:
  NurbsCurve curve() const;

  std::vector<KyGePoint3d> m_controlPoints;
  std::vector<double> m_knots;
  std::vector<double> m_weights;
  std::vector<KyGePoint3d> m_fitPoints;
  KyGeVector3d m_startTangent;
  KyGeVector3d m_endTangent;
  double m_fitTolerance = 0.0;
  double m_controlPointTolerance = 0.0;
  double m_knotTolerance = 0.0;
  int m_degree = 3;
  bool m_rational = false;
  bool m_closed = false;
  bool m_periodic = false;
};

class KyDbHelix : public KyDbSpline {  // the spline that it explodes into is all that anybody asks of it
  KYDB_OBJECT(KyDbHelix, KyDbSpline)
  using KyDbSpline::KyDbSpline;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;
};
