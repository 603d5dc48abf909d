/*
 * Evaluates weighted B-spline curves and fits cubics or straight pieces through points. The
 * constructor settles the poles and knots, and everything after it relies on their numbers
 * matching. Points and derivatives both come out of evaluate(), which works on coordinates
 * multiplied by their weight; pointAt() and derivativeAt() divide the weight out again. Extents
 * and nearest-point search start from the parameters that steps() lays out. fitNurbs() stands
 * apart and returns plain points and knots, finding its control points with solve().
 */
#include "platform/host/geometry/nurbs.h"

#include <algorithm>
#include <array>

#include "platform/host/geometry/curve_search.h"

namespace {

bool isNotDecreasing(const std::vector<double>& knots) {
  for (std::size_t i = 0; i < knots.size(); ++i)
    if (!std::isfinite(knots[i]) || (i > 0 && knots[i] < knots[i - 1])) return false;
  return true;
}

}  // namespace

// The degree limit matches the 26 poles evaluate() has room for. Without points the curve stays
// empty and has no knots, so check isEmpty() before asking for its start, its end or a point.
NurbsCurve::NurbsCurve(int degree, const std::vector<KyGePoint3d>& points, const std::vector<double>& weights,
                       const std::vector<double>& knots, bool closed)
    : m_degree(std::clamp(degree, 1, 25)) {
  std::size_t count = points.size();
  if (count == 0) return;
  m_poles.reserve(count + static_cast<std::size_t>(m_degree));
  for (std::size_t i = 0; i < count; ++i) {
    // Weights that are missing, zero, negative or NaN become 1, so the weight divided out later is
    // positive.
    const double w = i < weights.size() && weights[i] > 0.0 ? weights[i] : 1.0;
    m_poles.push_back({points[i].x * w, points[i].y * w, points[i].z * w, w});
  }
  // A single point is doubled, which makes a piece of no length instead of a special case.
  if (count == 1) m_poles.push_back(m_poles[0]), ++count;

  const auto d = static_cast<std::size_t>(m_degree);
  const bool usable = isNotDecreasing(knots);
  // Looks at the poles as they are at the time of the call, so it can be tried again once a closed
  // curve has its first poles repeated. The range from start to end must not be empty, because
  // evaluate() divides by the width of a span.
  auto take = [&] {
    if (!usable || knots.size() != m_poles.size() + d + 1 || !(knots[d] < knots[m_poles.size()])) return false;
    m_knots = knots;
    return true;
  };
  if (count > d && take()) return;

  // Knots that do not fit still lend their first and last value as the parameter range.
  const bool hasRange = usable && !knots.empty() && knots.front() < knots.back();
  const double start = hasRange ? knots.front() : 0.0, end = hasRange ? knots.back() : 1.0;
  if (closed && count > d) {
    // The last points may already repeat the first. For degree 3 and 8 points, points 5, 6, 7 are
    // compared with 0, 1, 2; if they match, nothing is appended.
    bool repeated = count > 2 * d;
    for (std::size_t i = 0; i < d && repeated; ++i) repeated = points[i].isEqualTo(points[count - d + i]);
    if (!repeated) {
      for (std::size_t i = 0; i < d; ++i) m_poles.push_back(m_poles[i]);
      if (take()) {  // knots before the start and behind the end repeat those inside, or the curve would not close
        // For degree 3 and 5 points there are 12 knots: 0 to 2 are taken from 5 to 7 less the
        // period, and 9 to 11 from 4 to 6 plus the period.
        const double period = m_knots[count + d] - m_knots[d];
        for (std::size_t i = 0; i < d; ++i) {
          m_knots[i] = m_knots[count + i] - period;
          m_knots[count + d + 1 + i] = m_knots[d + 1 + i] + period;
        }
        return;
      }
    }
    setUniformKnots(start, end, true);
    return;
  }
  // Three points with degree 5 give degree 2. A closed curve with so few points comes here too and
  // runs open.
  if (count <= d) m_degree = static_cast<int>(count) - 1;
  setUniformKnots(start, end, false);
}

void NurbsCurve::setUniformKnots(double start, double end, bool periodic) {
  const int poles = static_cast<int>(m_poles.size()), spans = poles - m_degree;
  m_knots.resize(static_cast<std::size_t>(poles + m_degree + 1));
  for (int i = 0; i < static_cast<int>(m_knots.size()); ++i) {
    // Open knots are held at both ends: degree 3 with 5 poles over 0 to 1 gives four 0s, 0.5 and
    // four 1s. Periodic ones run on past the range, here from -1.5 to 2.5.
    const int at = periodic ? i - m_degree : std::clamp(i - m_degree, 0, spans);
    m_knots[static_cast<std::size_t>(i)] = at == spans ? end : start + (end - start) * at / spans;
  }
}

// De Boor's scheme: the poles of one span are mixed level by level until a single one is left.
// Parameters outside the range are moved to its nearer end.
NurbsCurve::Local NurbsCurve::evaluate(double parameter) const {
  const auto d = static_cast<std::size_t>(m_degree);
  const double t = std::clamp(parameter, start(), end());
  // The search stops before the end knot, so the end parameter falls into the last span and not
  // behind it.
  auto above = std::upper_bound(m_knots.begin() + m_degree, m_knots.begin() + static_cast<long>(m_poles.size()), t);
  std::size_t span = static_cast<std::size_t>(above - m_knots.begin()) - 1;
  while (span > d && m_knots[span] == m_knots[span + 1]) --span;  // the end of a curve with repeated last knots

  std::array<Pole, 26> work;
  for (std::size_t i = 0; i <= d; ++i) work[i] = m_poles[span - d + i];
  auto mix = [](const Pole& a, const Pole& b, double f) {
    return Pole{a.x + (b.x - a.x) * f, a.y + (b.y - a.y) * f, a.z + (b.z - a.z) * f, a.w + (b.w - a.w) * f};
  };
  Local local{};
  for (std::size_t level = 1; level <= d; ++level) {
    // Before the last mix the two remaining poles give the derivative: their difference times the
    // degree over the width of the span.
    if (level == d) {
      const double f = m_degree / (m_knots[span + 1] - m_knots[span]);
      const Pole &a = work[d - 1], &b = work[d];
      local.derivative = {(b.x - a.x) * f, (b.y - a.y) * f, (b.z - a.z) * f, (b.w - a.w) * f};
    }
    // Runs downwards because each mix needs its lower neighbour from the previous level.
    for (std::size_t i = d; i >= level; --i) {
      const double low = m_knots[span - d + i], high = m_knots[span + 1 + i - level];
      work[i] = mix(work[i - 1], work[i], high > low ? (t - low) / (high - low) : 0.0);
    }
  }
  local.point = work[d];
  return local;
}

KyGePoint3d NurbsCurve::pointAt(double parameter) const {
  const Pole p = evaluate(parameter).point;
  return {p.x / p.w, p.y / p.w, p.z / p.w};
}

KyGeVector3d NurbsCurve::derivativeAt(double parameter) const {
  const Local at = evaluate(parameter);
  const Pole &p = at.point, &q = at.derivative;
  const double slope = q.w / p.w;
  // The quotient rule, since the weight changes along the curve as well.
  return {(q.x - p.x * slope) / p.w, (q.y - p.y * slope) / p.w, (q.z - p.z * slope) / p.w};
}

std::vector<double> NurbsCurve::steps(int count) const {
  if (isEmpty()) return {};
  const int pieces = m_degree == 1 ? 1 : count;
  std::vector<double> result{start()};
  for (std::size_t i = static_cast<std::size_t>(m_degree); i < m_poles.size(); ++i) {
    // Repeated knots enclose no curve and would only give the same parameter again.
    if (m_knots[i] == m_knots[i + 1]) continue;
    for (int piece = 1; piece < pieces; ++piece)
      result.push_back(m_knots[i] + (m_knots[i + 1] - m_knots[i]) * piece / pieces);
    result.push_back(m_knots[i + 1]);
  }
  return result;
}

void NurbsCurve::addExtents(KyDbExtents& extents) const {
  // A cubic gets 12 steps to a span.
  const std::vector<double> at = steps(4 * m_degree);
  for (std::size_t i = 0; i < at.size(); ++i) {
    extents.addPoint(pointAt(at[i]));
    if (m_degree == 1 || i == 0) continue;
    // Where a coordinate turns round within the step, halve it down to the turning point. Both ends are seen from
    // inside, since the direction may jump at a knot.
    const double inside = (at[i] - at[i - 1]) * 1e-9;
    const KyGeVector3d a = derivativeAt(at[i - 1] + inside), b = derivativeAt(at[i] - inside);
    for (double KyGeVector3d::*axis : {&KyGeVector3d::x, &KyGeVector3d::y, &KyGeVector3d::z}) {
      // No change of direction within the step, so its ends, added as points, bound this
      // coordinate.
      if (a.*axis * (b.*axis) >= 0.0) continue;
      extents.addPoint(
          pointAt(turningPoint(at[i - 1], at[i], [&](double t) { return derivativeAt(t).*axis * (a.*axis) > 0.0; })));
    }
  }
}

double NurbsCurve::parameterNear(const KyGePoint3d& point, double& distance) const {
  return nearestParameter(
      steps(4 * m_degree), point, [&](double t) { return pointAt(t); }, [&](double t) { return derivativeAt(t); },
      distance);
}

namespace {

// Rows a, b, c of a tridiagonal system; the answer comes in place of the right-hand side.
void solve(const std::vector<std::array<double, 3>>& rows, std::vector<KyGeVector3d>& values) {
  // Elimination downwards, then substitution upwards, without exchanging rows, so the pivots must
  // not become zero. The first entry of the first row and the last of the last row are not read.
  const std::size_t n = rows.size();
  std::vector<double> above(n);
  double pivot = rows[0][1];
  values[0] = values[0] / pivot;
  for (std::size_t i = 1; i < n; ++i) {
    above[i - 1] = rows[i - 1][2] / pivot;
    pivot = rows[i][1] - rows[i][0] * above[i - 1];
    values[i] = (values[i] - values[i - 1] * rows[i][0]) / pivot;
  }
  for (std::size_t i = n - 1; i-- > 0;) values[i] = values[i] - values[i + 1] * above[i];
}

}  // namespace

NurbsFit fitNurbs(int degree, const std::vector<KyGePoint3d>& fitPoints, const KyGeVector3d& startTangent,
                  const KyGeVector3d& endTangent) {
  std::vector<KyGePoint3d> through;
  // Only neighbours are compared, so a closed run keeps its last point.
  for (const KyGePoint3d& point : fitPoints)
    if (through.empty() || !through.back().isEqualTo(point)) through.push_back(point);

  NurbsFit fit;
  fit.degree = degree == 1 ? 1 : 3;
  if (through.empty()) return fit;
  if (through.size() == 1) through.push_back(through[0]);
  const std::size_t n = through.size(), last = n - 1;

  std::vector<double> at(n, 0.0);  // chord lengths make the parameter
  for (std::size_t i = 1; i < n; ++i) at[i] = at[i - 1] + through[i].distanceTo(through[i - 1]);
  const double total = at[last] > 0.0 ? at[last] : 1.0;
  for (double& value : at) value /= total;
  // Set exactly, free of rounding; it also gives a single doubled point a range from 0 to 1.
  at[last] = 1.0;
  // The chord parameters already hold one 0 and one 1, so each end knot comes degree + 1 times.
  fit.knots.assign(static_cast<std::size_t>(fit.degree), 0.0);
  fit.knots.insert(fit.knots.end(), at.begin(), at.end());
  fit.knots.insert(fit.knots.end(), static_cast<std::size_t>(fit.degree), 1.0);
  if (fit.degree == 1) {
    fit.points = std::move(through);
    return fit;
  }

  KyGeVector3d first = startTangent.normal(), final = endTangent.normal();
  // The joint of a closed run takes the direction from the last point but one to the second.
  if (n > 2 && through[0].isEqualTo(through[last]) && first.isZeroLength() && final.isZeroLength())
    first = final = (through[1] - through[last - 1]).normal();

  // Control points 1 to n: an end condition, the inner fit points, an end condition. At a knot only three control
  // points count.
  std::vector<std::array<double, 3>> rows(n);
  std::vector<KyGeVector3d> values(n);
  const KyGeVector3d start = through[0].toVector(), end = through[last].toVector();
  auto endCondition = [&](std::size_t row, const KyGeVector3d& corner, const KyGeVector3d& tangent, double near,
                          double next) {
    if (!tangent.isZeroLength()) {
      rows[row] = {0.0, 1.0, 0.0};
      // A third of the first span along the tangent, at a speed of the total chord length per unit
      // of parameter.
      values[row] = corner + tangent * (total * near / 3.0);
    } else {  // no curvature at the end
      const double a = 1.0 / near, b = 1.0 / (near + next);
      // The neighbour's factor stands on both sides so that the row suits either end; the caller
      // clears the side that has no neighbour.
      rows[row] = {-b, a + b, -b};
      values[row] = corner * a;
    }
  };
  // Two points have no inner rows. Without tangents the control points lie at the thirds, 3 and 6
  // on a length of 9, and the curve is straight.
  if (n == 2) {
    values[0] = start + (first.isZeroLength() ? end - start : first * total) / 3.0;
    values[1] = end - (final.isZeroLength() ? end - start : final * total) / 3.0;
  } else {
    endCondition(0, start, first, at[1], at[2] - at[1]);
    rows[0][0] = 0.0;
    endCondition(last, end, -final, at[last] - at[last - 1], at[last - 1] - at[last - 2]);
    rows[last][2] = 0.0;
    for (std::size_t i = 1; i < last; ++i) {
      const double before = at[i] - at[i - 1], behind = at[i + 1] - at[i];
      const double wideLow = at[i + 1] - (i > 1 ? at[i - 2] : at[0]);
      const double wideHigh = (i + 2 < n ? at[i + 2] : at[last]) - at[i - 1];
      const double middle = at[i + 1] - at[i - 1];
      // The weights of the outer two control points at this knot; the middle one gets the rest.
      // With even spacing away from the ends they are 1/6, 2/3 and 1/6.
      const double a = behind * behind / (wideLow * middle), c = before * before / (wideHigh * middle);
      rows[i] = {a, 1.0 - a - c, c};
      values[i] = through[i].toVector();
    }
    solve(rows, values);
  }
  fit.points.reserve(n + 2);
  fit.points.push_back(through[0]);
  for (const KyGeVector3d& value : values) fit.points.push_back(KyGePoint3d() + value);
  fit.points.push_back(through[last]);
  return fit;
}
