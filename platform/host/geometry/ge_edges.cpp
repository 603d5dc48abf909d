// The four kinds of hatch edge, and the infinite line in the plane.
#include <algorithm>
#include <utility>

#include "platform/host/geometry/ge.h"
#include "platform/host/geometry/ge_curves.h"
#include "platform/host/geometry/nurbs.h"

namespace {

// Evaluates, samples, moves and reverses the curves that bound a hatch, and intersects lines and
// segments in the plane. Arcs and ellipses hold a centre, unit axes and a parameter range, so
// moving them changes the frame and leaves the range alone. Splines keep their definition as given
// and build a NurbsCurve from it whenever a point or the range is wanted. Sampling of all four
// kinds ends in one helper that hits both ends exactly. The counter below is shared by all curves
// and changes only in the base constructors and destructor.
int s_liveCurves = 0;

// Applies the 2 x 2 part only, since directions must not pick up the translation.
KyGeVector2d moved(const KyGeMatrix2d& m, const KyGeVector2d& v) {
  return {m(0, 0) * v.x + m(0, 1) * v.y, m(1, 0) * v.x + m(1, 1) * v.y};
}

// count parameters from start to end, both exact
template <class PointAt>
void sample(int count, double start, double end, std::vector<KyGePoint2d>& points, PointAt pointAt) {
  // Testing i == 0 first also keeps a count of 1 from dividing by zero: it yields just the start.
  // Five samples of 0 to 1 give 0, 0.25, 0.5, 0.75, 1; a count of 0 leaves the list empty.
  points.clear();
  for (int i = 0; i < count; ++i)
    points.push_back(pointAt(i == 0 ? start : i + 1 == count ? end : start + (end - start) * i / (count - 1)));
}

std::vector<KyGePoint3d> lifted(const std::vector<KyGePoint2d>& points) {
  std::vector<KyGePoint3d> result;
  result.reserve(points.size());
  for (const KyGePoint2d& point : points) result.push_back({point.x, point.y, 0.0});
  return result;
}

}  // namespace

KyGeCurve2d::KyGeCurve2d() { ++s_liveCurves; }
// Written out because an implicit copy constructor would not count, while the destructor would
// still count the copy down.
KyGeCurve2d::KyGeCurve2d(const KyGeCurve2d&) { ++s_liveCurves; }
KyGeCurve2d::~KyGeCurve2d() { --s_liveCurves; }
int KyGeCurve2d::liveCount() { return s_liveCurves; }

bool KyGeLine2d::intersectWith(const KyGeLine2d& other, KyGePoint2d& point, const KyGeTol& tol) const {
  const KyGeVector2d &a = m_direction, &b = other.m_direction;
  if (a.isZeroLength(tol) || b.isZeroLength(tol) || a.isParallelTo(b, tol)) return false;
  // Crossing both sides with b removes the other line's unknown. From (0,0) along (2,0), against
  // (3,-1) along (0,1), the factor is 3 / 2 and the point (3,0). The parallel test above keeps the
  // divisor from being zero.
  point = m_point + a * ((other.m_point - m_point).cross(b) / a.cross(b));
  return true;
}

void KyGeLineSeg2d::transformBy(const KyGeMatrix2d& matrix) {
  m_start.transformBy(matrix);
  m_end.transformBy(matrix);
}

void KyGeLineSeg2d::getSamplePoints(int count, std::vector<KyGePoint2d>& points) const {
  // Returns the stored end itself at t = 1, as start + (end - start) may round to a neighbour.
  sample(count, 0.0, 1.0, points, [&](double t) { return t == 1.0 ? m_end : m_start + (m_end - m_start) * t; });
}

bool KyGeLineSeg2d::intersectWith(const KyGeLineSeg2d& other, KyGePoint2d& point, const KyGeTol& tol) const {
  KyGePoint2d meeting;
  if (!line().intersectWith(other.line(), meeting, tol)) return false;
  auto isOn = [&](const KyGeLineSeg2d& segment) {
    const KyGeVector2d along = segment.m_end - segment.m_start;
    // The projection is a distance from the segment's start, so the tolerance applies in drawing
    // units. The size is not zero here: the line test has already refused segments without length.
    const double size = along.length(), at = (meeting - segment.m_start).dotProduct(along) / size;
    return at >= -tol.equalPoint && at <= size + tol.equalPoint;
  };
  if (!isOn(*this) || !isOn(other)) return false;
  point = meeting;
  return true;
}

bool KyGeLineSeg2d::isCollinearWith(const KyGeLineSeg2d& other, const KyGeTol& tol) const {
  // With a unit direction the cross product is the distance from the line. A segment without
  // length has no direction and is collinear with nothing.
  const KyGeVector2d along = (m_end - m_start).normal(tol);
  if (along.isZeroLength(tol)) return false;
  auto isNear = [&](const KyGePoint2d& p) { return std::abs(along.cross(p - m_start)) <= tol.equalPoint; };
  return isNear(other.m_start) && isNear(other.m_end);
}

KyGeCircArc2d::KyGeCircArc2d(const KyGePoint2d& center, double radius) : KyGeCircArc2d(center, radius, 0.0, kTwoPi) {}

KyGeCircArc2d::KyGeCircArc2d(const KyGePoint2d& center, double radius, double startAngle, double endAngle,
                             const KyGeVector2d& refVec, bool isClockWise)
    : m_center(center),
      m_refVec(refVec.normal()),
      m_radius(radius),
      m_start(startAngle),
      m_end(endAngle),
      m_clockWise(isClockWise) {}

// For (0,0) to (4,0) with bulge 0.5 the centre is (2,1.5), the radius 2.5 and the sweep 4
// atan(0.5), about 1.85. A zero bulge would divide by zero, so callers test isStraight first. The
// end angle may exceed 2 pi, which keeps it above the start.
KyGeCircArc2d KyGeCircArc2d::fromBulge(const KyGePoint2d& start, const KyGePoint2d& end, double bulge) {
  const KyGeVector2d chord = end - start;
  const KyGePoint2d center =
      start + chord * 0.5 + KyGeVector2d{-chord.y, chord.x} * ((1.0 - bulge * bulge) / (4.0 * bulge));
  const double radius = chord.length() * (1.0 + bulge * bulge) / (4.0 * std::abs(bulge));
  const bool clockWise = bulge < 0.0;
  double from = (start - center).angle();
  // Angles count in the running direction, so a clockwise arc needs its polar angle negated.
  if (clockWise) from = -from;
  if (from < 0.0) from += kTwoPi;
  return KyGeCircArc2d(center, radius, from, from + 4.0 * std::atan(std::abs(bulge)), {1.0, 0.0}, clockWise);
}

KyGePoint2d KyGeCircArc2d::pointAt(double angle) const {
  return m_center + KyGeVector2d(m_refVec).rotateBy(m_clockWise ? -angle : angle) * m_radius;
}

// The radius takes the stretch of the reference vector, which presumes equal scale in both
// directions. The angles stay: after a mirror they are simply counted the other way round.
void KyGeCircArc2d::transformBy(const KyGeMatrix2d& matrix) {
  m_center.transformBy(matrix);
  const KyGeVector2d reference = moved(matrix, m_refVec);
  m_radius *= reference.length();
  m_refVec = reference.normal();
  if (matrix.determinant() < 0.0) m_clockWise = !m_clockWise;
}

void KyGeCircArc2d::reverseParam() {
  m_clockWise = !m_clockWise;
  // An angle a becomes 2 pi - a, and the ends swap so that start stays below end. A quarter from 0
  // to pi/2 becomes 3 pi/2 to 2 pi, counted clockwise. The exchange reads the old start before it
  // is overwritten.
  m_start = kTwoPi - std::exchange(m_end, kTwoPi - m_start);
}

void KyGeCircArc2d::getSamplePoints(int count, std::vector<KyGePoint2d>& points) const {
  sample(count, m_start, m_end, points, [&](double t) { return pointAt(t); });
}

KyGeEllipArc2d::KyGeEllipArc2d(const KyGePoint2d& center, const KyGeVector2d& majorAxis, const KyGeVector2d& minorAxis,
                               double majorRadius, double minorRadius)
    : KyGeEllipArc2d(center, majorAxis, minorAxis, majorRadius, minorRadius, 0.0, kTwoPi) {}

KyGeEllipArc2d::KyGeEllipArc2d(const KyGePoint2d& center, const KyGeVector2d& majorAxis, const KyGeVector2d& minorAxis,
                               double majorRadius, double minorRadius, double start, double end)
    : m_center(center),
      m_majorAxis(majorAxis.normal()),
      m_minorAxis(minorAxis.normal()),
      m_majorRadius(majorRadius),
      m_minorRadius(minorRadius),
      m_start(start),
      m_end(end) {}

KyGePoint2d KyGeEllipArc2d::pointAt(double t) const {
  return m_center + m_majorAxis * (std::cos(t) * m_majorRadius) + m_minorAxis * (std::sin(t) * m_minorRadius);
}

// Each axis passes its own stretch to its radius, so unequal scales work and the parameters keep
// their meaning. A mirror needs no flag, because the turn from major to minor axis changes sign by
// itself.
void KyGeEllipArc2d::transformBy(const KyGeMatrix2d& matrix) {
  m_center.transformBy(matrix);
  const KyGeVector2d major = moved(matrix, m_majorAxis), minor = moved(matrix, m_minorAxis);
  m_majorRadius *= major.length();
  m_minorRadius *= minor.length();
  m_majorAxis = major.normal();
  m_minorAxis = minor.normal();
}

void KyGeEllipArc2d::reverseParam() {
  // With the minor axis negated, t now names the point that -t named before; hence the same change
  // of range as for a circular arc.
  m_minorAxis = -m_minorAxis;
  m_start = kTwoPi - std::exchange(m_end, kTwoPi - m_start);
}

void KyGeEllipArc2d::getSamplePoints(int count, std::vector<KyGePoint2d>& points) const {
  sample(count, m_start, m_end, points, [&](double t) { return pointAt(t); });
}

KyGeNurbCurve2d::KyGeNurbCurve2d(int degree, const KyGeKnotVector& knots, const std::vector<KyGePoint2d>& points,
                                 bool periodic)
    : KyGeNurbCurve2d(degree, knots, points, {}, periodic) {}

KyGeNurbCurve2d::KyGeNurbCurve2d(int degree, const KyGeKnotVector& knots, const std::vector<KyGePoint2d>& points,
                                 const std::vector<double>& weights, bool periodic) {
  m_degree = degree;
  m_periodic = periodic;
  m_knots = knots;
  m_points = points;
  m_weights = weights;
}

// Builds a new curve with copies of points and knots on each call, so loops should call it once.
// At degree 3 with 6 points, 10 knots are an open curve and an 11th makes it closed.
NurbsCurve KyGeSplineEnt2d::curve() const {
  return {m_degree, lifted(m_points), m_weights, m_knots.knots(), isClosedByKnots()};
}

// Without control points there is no curve to ask, and the range is 0 to 1.
double KyGeSplineEnt2d::startParam() const { return m_points.empty() ? 0.0 : curve().start(); }
double KyGeSplineEnt2d::endParam() const { return m_points.empty() ? 1.0 : curve().end(); }

KyGePoint2d KyGeNurbCurve2d::pointAt(double parameter) const {
  if (m_points.empty()) return {};
  const KyGePoint3d point = curve().pointAt(parameter);
  return {point.x, point.y};
}

// Moving the control points moves the whole curve; knots and weights stay valid. Fit points and
// tangents go along so that the fit data still describe it.
void KyGeNurbCurve2d::transformBy(const KyGeMatrix2d& matrix) {
  for (KyGePoint2d& point : m_points) point.transformBy(matrix);
  for (KyGePoint2d& point : m_fitPoints) point.transformBy(matrix);
  m_startTangent = moved(matrix, m_startTangent);
  m_endTangent = moved(matrix, m_endTangent);
}

void KyGeNurbCurve2d::reverseParam() {
  std::reverse(m_points.begin(), m_points.end());
  std::reverse(m_weights.begin(), m_weights.end());
  std::reverse(m_fitPoints.begin(), m_fitPoints.end());
  m_startTangent = -std::exchange(m_endTangent, -m_startTangent);
  std::vector<double> knots = m_knots.knots();
  if (knots.empty()) return;
  const double sum = knots.front() + knots.back();  // the range stays, and knots still grow
  std::reverse(knots.begin(), knots.end());
  // Mirrors the knot spacing: 0 0 0 1 3 3 3 becomes 0 0 0 2 3 3 3.
  for (double& knot : knots) knot = sum - knot;
  m_knots = KyGeKnotVector(std::move(knots), m_knots.tolerance());
}

void KyGeNurbCurve2d::getSamplePoints(int count, std::vector<KyGePoint2d>& points) const {
  points.clear();
  if (m_points.empty()) return;
  // Built once for all samples, where the member pointAt would rebuild it for each.
  const NurbsCurve spline = curve();
  sample(count, spline.start(), spline.end(), points, [&](double t) {
    const KyGePoint3d point = spline.pointAt(t);
    return KyGePoint2d{point.x, point.y};
  });
}

void KyGeNurbCurve2d::getDefinitionData(int& degree, bool& rational, bool& periodic, KyGeKnotVector& knots,
                                        std::vector<KyGePoint2d>& points, std::vector<double>& weights) const {
  degree = m_degree;
  rational = isRational();
  // The stored flag only: a curve closed by surplus knots can still report false here.
  periodic = m_periodic;
  knots = m_knots;
  points = m_points;
  weights = m_weights;
}

// Only stores the tangents. Call it before setFitData, which reads them; a later call leaves the
// curve as it was.
void KyGeNurbCurve2d::setFitTangents(const KyGeVector2d& start, const KyGeVector2d& end) {
  m_startTangent = start;
  m_endTangent = end;
}

void KyGeNurbCurve2d::setFitData(int degree, const std::vector<KyGePoint2d>& fitPoints, const KyGeTol& tolerance) {
  m_fitPoints = fitPoints;
  m_fitTolerance = tolerance;
  const NurbsFit fit = fitNurbs(degree, lifted(fitPoints), {m_startTangent.x, m_startTangent.y, 0.0},
                                {m_endTangent.x, m_endTangent.y, 0.0});
  m_degree = fit.degree;
  m_periodic = false;
  // Old weights belong to the replaced control points, and leaving them would keep the curve
  // rational.
  m_weights.clear();
  m_knots = KyGeKnotVector(fit.knots);
  m_points.clear();
  for (const KyGePoint3d& point : fit.points) m_points.push_back({point.x, point.y});
}
