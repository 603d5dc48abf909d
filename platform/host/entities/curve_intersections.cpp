// Where two curves meet: straight pieces of both that come close give a first guess, and steps of Newton's method the
// point.
#include <algorithm>

#include "platform/host/entities/db_polyline.h"

// One curve as the search sees it. Seen along a direction, everything is flattened against it.
class CurvePath {
 public:
  CurvePath(const KyDbCurve& given, bool isExtended, const KyGePlane* projection)
      : m_outline(KyDbVertexPolyline::cast(&given) ? static_cast<const KyDbVertexPolyline&>(given).outline() : nullptr),
        m_curve(m_outline ? *m_outline : given),
        m_along(projection ? projection->normal() : KyGeVector3d()) {
    const KyDbCurve& curve = m_curve;
    double start = 0.0, end = 0.0;
    const bool isUnbounded = failed(curve.startParam(start)) || failed(curve.endParam(end));
    // extendedRange replaces start and end. An end beyond kFar means no end at all: the two steps
    // then only hold the range until limitTo cuts it.
    m_isEndless = (isExtended || isUnbounded) && curve.extendedRange(start, end) && end > kFar;
    if (m_isEndless) {
      m_steps = {start, end};
      return;
    }
    m_steps = curve.strokeParameters();
    const double last = m_steps.empty() ? 0.0 : m_steps.back();
    if (isExtended && !m_steps.empty() && end > last) {  // an arc goes on to the full turn
      // From 5.0 to 6.28 this makes 7 pieces, as 6.4 is rounded up. The last step takes end
      // itself, so that rounding can't lead out of the range.
      const int pieces = static_cast<int>(std::ceil((end - last) / 0.2));
      for (int i = 1; i <= pieces; ++i) m_steps.push_back(i == pieces ? end : last + (end - last) * i / pieces);
    }
  }

  bool isEndless() const { return m_isEndless; }
  bool isEmpty() const { return m_steps.size() < 2; }
  // With no steps this would wrap around to a huge number, so isEmpty() has to be asked first.
  std::size_t pieces() const { return m_steps.size() - 1; }
  double from(std::size_t piece) const { return m_steps[piece]; }
  double to(std::size_t piece) const { return m_steps[piece + 1]; }
  // Brings a parameter into the range of a closed curve; false when it lies outside an open one.
  bool reach(double& parameter) const {
    const double start = m_steps.front(), end = m_steps.back();
    if (parameter >= start && parameter <= end) return true;
    // Shifts by one turn at most: in a range from 0 to 6.28, -0.1 becomes 6.18. The parameter
    // stays shifted even when the answer is false.
    parameter += parameter < start ? end - start : start - end;
    return pointAt(start).isEqualTo(pointAt(end), {1e-6, 1e-6}) && parameter >= start && parameter <= end;
  }

  KyGePoint3d pointAt(double parameter) const {
    KyGePoint3d point;
    (void)m_curve.getPointAtParam(parameter, point);  // all parameters come from the range of the curve
    return point;
  }
  KyGeVector3d directionAt(double parameter) const { return seen(m_curve.derivativeAt(parameter)); }
  KyGeVector3d seen(const KyGeVector3d& v) const { return v - m_along * v.dotProduct(m_along); }

  // Cuts an endless line down to where the other curve is.
  void limitTo(const CurvePath& other) {
    // Works out where each step of the other curve falls on this line, in the line's own
    // parameter. With a direction of (2,0,0) and a point at (6,3,0) from the base that is 12 / 4 =
    // 3.
    const KyGePoint3d base = pointAt(0.0);
    const KyGeVector3d direction = directionAt(0.0);
    const double speed = direction.dotProduct(direction);
    if (!(speed > 0.0)) return m_steps.clear();  // seen from its end, a line is a point
    double low = 1e300, high = -1e300, size = 0.0;
    for (double step : other.m_steps) {
      const double at = (other.pointAt(step) - base).dotProduct(direction) / speed;
      size = std::max(size, other.pointAt(step).distanceTo(other.pointAt(other.m_steps.front())));
      low = std::min(low, at);
      high = std::max(high, at);
    }
    const double margin = 1.0 + size / std::sqrt(speed);
    m_steps = {std::max(low - margin, m_steps.front()), std::min(high + margin, m_steps.back())};
    // Happens when the other curve lies farther behind the start of a ray than the margin, or has
    // no steps itself, as low then stays above high.
    if (!(m_steps[0] < m_steps[1])) m_steps.clear();
  }

  // A piece as a straight one, and how far the curve strays from it.
  struct Chord {
    KyGePoint3d start;
    KyGeVector3d along;
    double slack;
  };
  std::vector<Chord> chords() const {
    std::vector<Chord> result;
    for (std::size_t i = 0; i < pieces(); ++i) {
      const KyGePoint3d a = pointAt(from(i)), b = pointAt(to(i)), middle = pointAt(0.5 * (from(i) + to(i)));
      // Measured at the middle of the piece, with half as much again for places that stray more.
      // An arc of radius 10 over 0.2 radians strays 0.05, which gives a slack of 0.075.
      result.push_back({a, seen(b - a), 1.5 * seen(middle - (a + (b - a) * 0.5)).length()});
    }
    return result;
  }

 private:
  static constexpr double kFar = 1e299;
  // Has to stand before m_curve: members are built in this order, and m_curve may refer to the
  // outline.
  std::unique_ptr<KyDbCurve> m_outline;  // vertex objects would be gathered for every single point
  const KyDbCurve& m_curve;
  KyGeVector3d m_along;
  std::vector<double> m_steps;
  bool m_isEndless = false;
};

namespace {

struct Meeting {
  double a, b;  // parameters
};

// The parameters (0 to 1) at which two straight pieces are nearest.
Meeting nearestOfChords(const KyGeVector3d& between, const KyGeVector3d& a, const KyGeVector3d& b) {
  const double aa = a.dotProduct(a), bb = b.dotProduct(b), ab = a.dotProduct(b);
  const double ra = a.dotProduct(between), rb = b.dotProduct(between), area = aa * bb - ab * ab;
  // Clamping t moves the best place for s, so s is worked out again at the end. For a = (10,0,0),
  // b = (0,10,0) and between = (4,-5,0), s is 4000 / 10000 = 0.4 and t is 50 / 100 = 0.5.
  double s = area > 1e-14 * aa * bb ? std::clamp((ra * bb - rb * ab) / area, 0.0, 1.0) : 0.5;
  const double t = bb > 0.0 ? std::clamp((s * ab - rb) / bb, 0.0, 1.0) : 0.0;
  if (aa > 0.0) s = std::clamp((t * ab + ra) / aa, 0.0, 1.0);
  return {s, t};
}

class Search {
 public:
  Search(const CurvePath& a, const CurvePath& b) : m_a(a), m_b(b) {}

  std::vector<Meeting> run() {
    const std::vector<CurvePath::Chord> chordsA = m_a.chords(), chordsB = m_b.chords();
    for (const auto& chord : chordsA) m_size = std::max(m_size, chord.start.toVector().length() + chord.along.length());
    // Must be set before the pairs are tried, since refine() measures with it. It grows with the
    // coordinates, as their rounding errors do: at 1e6 it is 1e-5 wider.
    m_tolerance = KyGeContext::gTol.equalPoint + 1e-11 * m_size;
    for (std::size_t i = 0; i < chordsA.size(); ++i)
      for (std::size_t j = 0; j < chordsB.size(); ++j) {
        const auto &a = chordsA[i], &b = chordsB[j];
        const KyGeVector3d between = m_a.seen(b.start - a.start);
        const Meeting near = nearestOfChords(between, a.along, b.along);
        const double gap = (between + b.along * near.b - a.along * near.a).length();
        if (gap <= a.slack + b.slack + m_tolerance) refine(i, j, near);
      }
    std::sort(m_found.begin(), m_found.end(), [](const Meeting& x, const Meeting& y) { return x.a < y.a; });
    return m_found;
  }

 private:
  void refine(std::size_t i, std::size_t j, const Meeting& near) {
    const double lowA = m_a.from(i), highA = m_a.to(i), lowB = m_b.from(j), highB = m_b.to(j);
    Meeting at{lowA + (highA - lowA) * near.a, lowB + (highB - lowB) * near.b};
    KyGeVector3d between;
    // Each step goes to where the two tangents are nearest. Clamping keeps it within this pair of
    // pieces, so a meeting beyond them is left to the neighbouring pairs.
    for (int step = 0; step < 60; ++step) {
      between = gap(at);
      const KyGeVector3d a = m_a.directionAt(at.a), b = m_b.directionAt(at.b);
      const double aa = a.dotProduct(a), bb = b.dotProduct(b), ab = a.dotProduct(b);
      const double damping = 1.0 + 1e-12;  // where the curves touch, both run the same way
      const double area = aa * bb * damping * damping - ab * ab;
      // Thanks to the damping, parallel directions still leave about 2e-12 * aa * bb here; a
      // derivative of zero length gives 0 and ends the steps.
      if (!(area > 0.0)) break;
      const double ra = a.dotProduct(between), rb = b.dotProduct(between);
      const Meeting next{std::clamp(at.a + (ra * bb * damping - rb * ab) / area, lowA, highA),
                         std::clamp(at.b + (ra * ab - rb * aa * damping) / area, lowB, highB)};
      const bool isSettled = std::abs(next.a - at.a) <= 1e-15 * (std::abs(at.a) + highA - lowA) &&
                             std::abs(next.b - at.b) <= 1e-15 * (std::abs(at.b) + highB - lowB);
      at = next;
      if (isSettled) break;
    }
    if (gap(at).length() > m_tolerance || runTogether(at, i)) return;
    const KyGePoint3d point = m_a.pointAt(at.a);
    // Neighbouring pieces share an end and can find the same meeting twice. Points are compared,
    // not parameters, because the start and end of a closed curve are one place.
    for (const Meeting& known : m_found)
      if (m_a.pointAt(known.a).distanceTo(point) <= 100.0 * m_tolerance) return;
    m_found.push_back(at);
  }

  KyGeVector3d gap(const Meeting& at) const { return m_a.seen(m_b.pointAt(at.b) - m_a.pointAt(at.a)); }

  // Curves that lie on each other have no single points in common.
  bool runTogether(const Meeting& at, std::size_t i) const {
    const KyGeVector3d a = m_a.directionAt(at.a), b = m_b.directionAt(at.b);
    if (!a.isParallelTo(b, {1e-6, 1e-6})) return false;
    // Turns a step on a into one of the same length on b: derivatives of (2,0,0) and (4,0,0) give
    // 8 / 16 = 0.5. It is negative when the curves run against each other.
    const double sizeA = m_a.to(i) - m_a.from(i), ratio = a.dotProduct(b) / b.dotProduct(b);
    for (double part : {-0.1, 0.1}) {
      Meeting aside{at.a + part * sizeA, at.b + part * sizeA * ratio};
      if (m_a.reach(aside.a) && m_b.reach(aside.b) && gap(aside).length() <= 10.0 * m_tolerance) return true;
    }
    return false;
  }

  const CurvePath& m_a;
  const CurvePath& m_b;
  std::vector<Meeting> m_found;
  double m_size = 0.0;
  double m_tolerance = 0.0;
};

}  // namespace

Status KyDbCurve::intersections(const KyDbEntity& other, IntersectMode mode, std::vector<KyGePoint3d>& points,
                                const KyGePlane* projection) const {
  const auto* otherCurve = KyDbCurve::cast(&other);
  if (!otherCurve) return Status::NotApplicable;
  CurvePath a(*this, mode != IntersectMode::OnBoth, projection);
  CurvePath b(*otherCurve, mode == IntersectMode::ExtendBoth, projection);
  if (a.isEndless() && b.isEndless()) {  // two lines: where they are nearest, if anywhere
    const KyGeVector3d along = a.directionAt(0.0), otherAlong = b.directionAt(0.0);
    if (along.isZeroLength() || along.isParallelTo(otherAlong)) return Status::Ok;
    const KyGeVector3d across = along.crossProduct(otherAlong);
    const KyGeVector3d between = a.seen(b.pointAt(0.0) - a.pointAt(0.0));
    // With along = (1,0,0), otherAlong = (0,1,0) and between = (3,-2,0), at is 3 and atOther is 2,
    // which is the same point on both lines.
    const double at = between.crossProduct(otherAlong).dotProduct(across) / across.dotProduct(across);
    const double atOther = between.crossProduct(along).dotProduct(across) / across.dotProduct(across);
    const double gap = a.seen(b.pointAt(atOther) - a.pointAt(at)).length();
    const double slack = KyGeContext::gTol.equalPoint;
    // Lines that pass each other in space leave a gap. Only the lower ends are checked, for rays;
    // the upper ones lie beyond 1e299.
    if (gap <= slack + 1e-11 * a.pointAt(at).toVector().length() && at >= a.from(0) - slack &&
        atOther >= b.from(0) - slack)
      points.push_back(a.pointAt(at));
    return Status::Ok;
  }
  // At most one of the two is endless here, so the curve it is cut to has finite steps.
  if (a.isEndless()) a.limitTo(b);
  if (b.isEndless()) b.limitTo(a);
  if (a.isEmpty() || b.isEmpty()) return Status::Ok;
  for (const Meeting& meeting : Search(a, b).run()) points.push_back(a.pointAt(meeting.a));
  return Status::Ok;
}
