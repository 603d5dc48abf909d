// The curve behind the host's splines: evaluation on control points and knots that may not fit each other, and curves
// through fit points. 2D splines use it with z = 0.
#pragma once

#include <vector>

#include "platform/host/geometry/ge.h"

class NurbsCurve {
 public:
  // Knots that fit the points (points + degree + 1, not decreasing) are used as they are. Otherwise
  // - a closed curve runs once round its points, on the given inner knots when the knots fit the points with the first
  //   ones repeated behind the last, else on uniform ones;
  // - an open curve runs from the first to the last point on uniform knots.
  // Too few points lower the degree; missing weights are 1.
  NurbsCurve(int degree, const std::vector<KyGePoint3d>& points, const std::vector<double>& weights,
             const std::vector<double>& knots, bool closed);

  bool isEmpty() const { return m_poles.empty(); }
  double start() const { return m_knots[static_cast<std::size_t>(m_degree)]; }
  double end() const { return m_knots[m_poles.size()]; }
  KyGePoint3d pointAt(double parameter) const;
  KyGeVector3d derivativeAt(double parameter) const;
  std::vector<double> steps(int count) const;  // from start to end, count to a span between knots (1 for straight ones)
  void addExtents(KyDbExtents& extents) const;
  // The parameter of the nearest point; the distance to it comes with it.
  double parameterNear(const KyGePoint3d& point, double& distance) const;

 private:
  struct Pole {  // weighted
    double x, y, z, w;
  };
  struct Local {
    Pole point, derivative;
  };
  Local evaluate(double parameter) const;
  void setUniformKnots(double start, double end, bool periodic);

  int m_degree;
  std::vector<Pole> m_poles;
  std::vector<double> m_knots;
};

struct NurbsFit {
  int degree = 3;
  std::vector<KyGePoint3d> points;
  std::vector<double> knots;  // clamped, from 0 to 1
};

// A curve through the points: straight pieces for degree 1, a cubic with continuous curvature for any other. Tangents
// are directions, zero = none; without them a closed run of points gives a smooth joint. Repeated points count once.
NurbsFit fitNurbs(int degree, const std::vector<KyGePoint3d>& fitPoints, const KyGeVector3d& startTangent,
                  const KyGeVector3d& endTangent);
