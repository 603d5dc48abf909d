// Lines, planes, arcs, and the four kinds of curve that hatch edges are made of.
#pragma once

#include <memory>
#include <vector>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_array.h"

class KyGeLineSeg2d;
class NurbsCurve;

class KyGeLine2d {  // infinite
 public:
  KyGeLine2d(const KyGePoint2d& point, const KyGeVector2d& direction) : m_point(point), m_direction(direction) {}
  const KyGePoint2d& pointOnLine() const { return m_point; }
  const KyGeVector2d& direction() const { return m_direction; }
  bool intersectWith(const KyGeLine2d& other, KyGePoint2d& point, const KyGeTol& tol = KyGeContext::gTol) const;

 private:
  KyGePoint2d m_point;
  KyGeVector2d m_direction;
};

// Edge curves travel in arrays that own them; hatches copy them in and out.
class KyGeCurve2d {
 public:
  KyGeCurve2d();
  KyGeCurve2d(const KyGeCurve2d& other);
  KyGeCurve2d& operator=(const KyGeCurve2d&) = default;
  virtual ~KyGeCurve2d();
  virtual std::unique_ptr<KyGeCurve2d> clone() const = 0;
  virtual void transformBy(const KyGeMatrix2d& matrix) = 0;  // a mirror turns an arc's running direction over
  virtual void reverseParam() = 0;
  virtual KyGePoint2d startPoint() const = 0;
  virtual KyGePoint2d endPoint() const = 0;
  // count points, evenly in parameter, first = start, last = end
  virtual void getSamplePoints(int count, std::vector<KyGePoint2d>& points) const = 0;
  bool isClosed(const KyGeTol& tol = KyGeContext::gTol) const { return startPoint().isEqualTo(endPoint(), tol); }

  static int liveCount();  // curves that exist now; tests look for leaks
};

using KyGeCurvePtr = std::shared_ptr<KyGeCurve2d>;
using KyGeCurveArray = KyArray<KyGeCurvePtr>;

enum class HatchEdgeType : int { Line = 1, CircularArc = 2, EllipticalArc = 3, Spline = 4 };

class KyGeLineSeg2d : public KyGeCurve2d {  // zero length is allowed
 public:
  KyGeLineSeg2d() = default;
  KyGeLineSeg2d(const KyGePoint2d& start, const KyGePoint2d& end) : m_start(start), m_end(end) {}
  std::unique_ptr<KyGeCurve2d> clone() const override { return std::make_unique<KyGeLineSeg2d>(*this); }
  void transformBy(const KyGeMatrix2d& matrix) override;
  void reverseParam() override { std::swap(m_start, m_end); }
  KyGePoint2d startPoint() const override { return m_start; }
  KyGePoint2d endPoint() const override { return m_end; }
  void getSamplePoints(int count, std::vector<KyGePoint2d>& points) const override;
  KyGeLine2d line() const { return {m_start, m_end - m_start}; }
  // The point must lie on both segments; false when parallel.
  bool intersectWith(const KyGeLineSeg2d& other, KyGePoint2d& point, const KyGeTol& tol = KyGeContext::gTol) const;
  // Both ends of the other lie within the point tolerance of this segment's infinite line.
  bool isCollinearWith(const KyGeLineSeg2d& other, const KyGeTol& tol = KyGeContext::gTol) const;

 private:
  KyGePoint2d m_start;
  KyGePoint2d m_end;
};

// Angles count from the reference vector in the arc's own running direction; start < end always.
class KyGeCircArc2d : public KyGeCurve2d {
 public:
  KyGeCircArc2d() = default;
  KyGeCircArc2d(const KyGePoint2d& center, double radius);  // full circle
  KyGeCircArc2d(const KyGePoint2d& center, double radius, double startAngle, double endAngle,
                const KyGeVector2d& refVec = {1.0, 0.0}, bool isClockWise = false);
  // Bulge = tan(sweep / 4), positive counter-clockwise, not straight. The start angle lies in 0 to 2 pi.
  static KyGeCircArc2d fromBulge(const KyGePoint2d& start, const KyGePoint2d& end, double bulge);
  // Mere rounding is no arc: its centre lies too far away to compute with, and its sweep passes for a full turn.
  static bool isStraight(double bulge) { return std::abs(bulge) < 3e-8; }
  std::unique_ptr<KyGeCurve2d> clone() const override { return std::make_unique<KyGeCircArc2d>(*this); }
  void transformBy(const KyGeMatrix2d& matrix) override;
  void reverseParam() override;
  KyGePoint2d pointAt(double angle) const;
  KyGePoint2d startPoint() const override { return pointAt(m_start); }
  KyGePoint2d endPoint() const override { return pointAt(m_end); }
  void getSamplePoints(int count, std::vector<KyGePoint2d>& points) const override;
  const KyGePoint2d& center() const { return m_center; }
  double radius() const { return m_radius; }
  const KyGeVector2d& refVec() const { return m_refVec; }
  double startAng() const { return m_start; }
  double endAng() const { return m_end; }
  bool isClockWise() const { return m_clockWise; }

 private:
  KyGePoint2d m_center;
  KyGeVector2d m_refVec{1.0, 0.0};
  double m_radius = 0.0;
  double m_start = 0.0;
  double m_end = 0.0;
  bool m_clockWise = false;
};

// Start and end are parameters, not polar angles; the running direction is the turn from major to minor axis.
class KyGeEllipArc2d : public KyGeCurve2d {
 public:
  KyGeEllipArc2d() = default;
  KyGeEllipArc2d(const KyGePoint2d& center, const KyGeVector2d& majorAxis, const KyGeVector2d& minorAxis,
                 double majorRadius, double minorRadius);  // full ellipse
  KyGeEllipArc2d(const KyGePoint2d& center, const KyGeVector2d& majorAxis, const KyGeVector2d& minorAxis,
                 double majorRadius, double minorRadius, double start, double end);
  std::unique_ptr<KyGeCurve2d> clone() const override { return std::make_unique<KyGeEllipArc2d>(*this); }
  void transformBy(const KyGeMatrix2d& matrix) override;
  void reverseParam() override;
  KyGePoint2d pointAt(double parameter) const;
  KyGePoint2d startPoint() const override { return pointAt(m_start); }
  KyGePoint2d endPoint() const override { return pointAt(m_end); }
  void getSamplePoints(int count, std::vector<KyGePoint2d>& points) const override;
  const KyGePoint2d& center() const { return m_center; }
  const KyGeVector2d& majorAxis() const { return m_majorAxis; }
  const KyGeVector2d& minorAxis() const { return m_minorAxis; }
  double majorRadius() const { return m_majorRadius; }
  double minorRadius() const { return m_minorRadius; }
  double startAng() const { return m_start; }
  double endAng() const { return m_end; }
  bool isClockWise() const { return m_majorAxis.cross(m_minorAxis) < 0.0; }

 private:
  KyGePoint2d m_center;
  KyGeVector2d m_majorAxis{1.0, 0.0};
  KyGeVector2d m_minorAxis{0.0, 1.0};
  double m_majorRadius = 0.0;
  double m_minorRadius = 0.0;
  double m_start = 0.0;
  double m_end = 0.0;
};

class KyGeKnotVector {
 public:
  static inline double globalKnotTolerance = 1e-9;
  KyGeKnotVector() = default;
  explicit KyGeKnotVector(std::vector<double> knots, double tolerance = globalKnotTolerance)
      : m_knots(std::move(knots)), m_tolerance(tolerance) {}
  int length() const { return static_cast<int>(m_knots.size()); }
  double operator[](int index) const { return m_knots[static_cast<std::size_t>(index)]; }
  const std::vector<double>& knots() const { return m_knots; }
  double tolerance() const { return m_tolerance; }

 private:
  std::vector<double> m_knots;
  double m_tolerance = globalKnotTolerance;
};

// The number of knots may differ from points + degree + 1. Readers get the given ones, and the curve runs on knots of
// its own: more knots than the points need mean a closed curve (see nurbs.h).
class KyGeSplineEnt2d : public KyGeCurve2d {
 public:
  int degree() const { return m_degree; }
  bool isRational() const { return !m_weights.empty(); }
  bool isPeriodic() const { return m_periodic; }
  double startParam() const;  // first and last knot of the active range
  double endParam() const;
  int numKnots() const { return m_knots.length(); }
  double knotAt(int index) const { return m_knots[index]; }
  bool hasFitData() const { return !m_fitPoints.empty(); }
  int numControlPoints() const { return static_cast<int>(m_points.size()); }
  const KyGePoint2d& controlPointAt(int index) const { return m_points[static_cast<std::size_t>(index)]; }

 protected:
  int m_degree = 3;
  bool m_periodic = false;
  KyGeKnotVector m_knots;
  std::vector<KyGePoint2d> m_points;
  std::vector<double> m_weights;
  std::vector<KyGePoint2d> m_fitPoints;
  KyGeVector2d m_startTangent;
  KyGeVector2d m_endTangent;
  KyGeTol m_fitTolerance;

  NurbsCurve curve() const;
  bool isClosedByKnots() const { return m_periodic || numKnots() > numControlPoints() + m_degree + 1; }
};

class KyGeNurbCurve2d : public KyGeSplineEnt2d {
 public:
  KyGeNurbCurve2d() = default;
  KyGeNurbCurve2d(int degree, const KyGeKnotVector& knots, const std::vector<KyGePoint2d>& points, bool periodic);
  KyGeNurbCurve2d(int degree, const KyGeKnotVector& knots, const std::vector<KyGePoint2d>& points,
                  const std::vector<double>& weights, bool periodic);
  std::unique_ptr<KyGeCurve2d> clone() const override { return std::make_unique<KyGeNurbCurve2d>(*this); }
  void transformBy(const KyGeMatrix2d& matrix) override;
  void reverseParam() override;
  KyGePoint2d pointAt(double parameter) const;
  KyGePoint2d startPoint() const override { return pointAt(startParam()); }
  KyGePoint2d endPoint() const override { return pointAt(endParam()); }
  void getSamplePoints(int count, std::vector<KyGePoint2d>& points) const override;
  int numWeights() const { return static_cast<int>(m_weights.size()); }
  double weightAt(int index) const { return m_weights[static_cast<std::size_t>(index)]; }
  void getDefinitionData(int& degree, bool& rational, bool& periodic, KyGeKnotVector& knots,
                         std::vector<KyGePoint2d>& points, std::vector<double>& weights) const;
  // Fit data: afterwards control points and knots exist as well. A degree other than 1 gives a cubic.
  void setFitTangents(const KyGeVector2d& start, const KyGeVector2d& end);  // a zero vector = none
  void setFitData(int degree, const std::vector<KyGePoint2d>& fitPoints, const KyGeTol& tolerance);
  const std::vector<KyGePoint2d>& fitPoints() const { return m_fitPoints; }
  const KyGeVector2d& startTangent() const { return m_startTangent; }
  const KyGeVector2d& endTangent() const { return m_endTangent; }
  void keepFitPoints(const std::vector<KyGePoint2d>& fitPoints) { m_fitPoints = fitPoints; }  // the curve stays
};

class KyGeLine3d {  // infinite
 public:
  KyGeLine3d() = default;
  KyGeLine3d(const KyGePoint3d& first, const KyGePoint3d& second) : m_point(first), m_direction(second - first) {}
  KyGeLine3d(const KyGePoint3d& point, const KyGeVector3d& direction) : m_point(point), m_direction(direction) {}
  const KyGePoint3d& pointOnLine() const { return m_point; }
  const KyGeVector3d& direction() const { return m_direction; }
  bool intersectWith(const KyGeLine3d& line, KyGePoint3d& point, const KyGeTol& tol = KyGeContext::gTol) const;
  bool isCollinearWith(const KyGeLine3d& line, const KyGeTol& tol = KyGeContext::gTol) const;

 private:
  KyGePoint3d m_point;
  KyGeVector3d m_direction{1.0, 0.0, 0.0};
};

class KyGeLineSeg3d {
 public:
  KyGeLineSeg3d() = default;
  KyGeLineSeg3d(const KyGePoint3d& start, const KyGePoint3d& end) : m_start(start), m_end(end) {}
  const KyGePoint3d& startPoint() const { return m_start; }
  const KyGePoint3d& endPoint() const { return m_end; }

 private:
  KyGePoint3d m_start;
  KyGePoint3d m_end;
};

class KyGeCircArc3d {
 public:
  KyGeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, double radius);  // full circle
  KyGeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, double radius, double startAngle,
                double endAngle);
  const KyGePoint3d& center() const { return m_center; }
  const KyGeVector3d& normal() const { return m_normal; }
  double radius() const { return m_radius; }
  // 0 to 2 points, in order along the line's direction; a tangent gives one.
  bool intersectWith(const KyGeLine3d& line, int& count, KyGePoint3d& first, KyGePoint3d& second,
                     const KyGeTol& tol = KyGeContext::gTol) const;
  bool intersectWithRay(const KyGePoint3d& start, const KyGeVector3d& direction, int& count, KyGePoint3d& first,
                        KyGePoint3d& second, const KyGeTol& tol = KyGeContext::gTol) const;

 private:
  bool meet(const KyGeLine3d& line, double from, int& count, KyGePoint3d& first, KyGePoint3d& second,
            const KyGeTol& tol) const;
  bool isOnArc(const KyGePoint3d& point, const KyGeTol& tol) const;

  KyGePoint3d m_center;
  KyGeVector3d m_normal;
  double m_radius;
  double m_start;
  double m_end;
};

class KyGePlane {
 public:
  KyGePlane() = default;
  KyGePlane(const KyGePoint3d& point, const KyGeVector3d& normal) : m_point(point), m_normal(normal.normal()) {}
  const KyGePoint3d& pointOnPlane() const { return m_point; }
  const KyGeVector3d& normal() const { return m_normal; }
  bool intersectWith(const KyGeLineSeg3d& segment, KyGePoint3d& point, const KyGeTol& tol = KyGeContext::gTol) const;
  bool intersectWith(const KyGeLine3d& line, KyGePoint3d& point, const KyGeTol& tol = KyGeContext::gTol) const;
  bool intersectWith(const KyGePlane& plane, KyGeLine3d& line, const KyGeTol& tol = KyGeContext::gTol) const;
  bool isOnPlane(const KyGePoint3d& point, const KyGeTol& tol = KyGeContext::gTol) const;
  double signedDistanceTo(const KyGePoint3d& point) const { return (point - m_point).dotProduct(m_normal); }
  KyGePoint3d projectAlong(const KyGePoint3d& point, const KyGeVector3d& direction) const;
  bool isCoplanarTo(const KyGePlane& plane, const KyGeTol& tol = KyGeContext::gTol) const;

 private:
  KyGePoint3d m_point;
  KyGeVector3d m_normal{0.0, 0.0, 1.0};
};
