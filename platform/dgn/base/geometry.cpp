/*
 * Does the arithmetic behind rotations, elliptic arcs and B-spline curves. Matrices are read row
 * by row, and both the angle with axis and the quaternion come from one helper that starts from
 * the largest component. An arc is a centre plus two scaled axes, from which its extents are
 * worked out exactly rather than by sampling. Curves are filled through Populate, which checks the
 * counts; InitAkima builds poles and knots and hands them to it.
 */
#include "platform/dgn/base/geometry.h"
#include "platform/host/geometry/ge.h"

#include <algorithm>

namespace {

// w, x, y, z with w >= 0: from the largest of the four, so that no turn loses digits.
std::array<double, 4> quaternionOf(const rotMatrix& matrix) {
  const double* m = matrix.form;
  // For a rotation, each row is the quaternion times four times one of its components, so the
  // diagonal holds four times the squares. These add up to 4, so the largest is at least 1 and the
  // division below stays well away from zero.
  const double products[4][4] = {{1 + m[0] + m[4] + m[8], m[7] - m[5], m[2] - m[6], m[3] - m[1]},
                                 {m[7] - m[5], 1 + m[0] - m[4] - m[8], m[1] + m[3], m[2] + m[6]},
                                 {m[2] - m[6], m[1] + m[3], 1 - m[0] + m[4] - m[8], m[5] + m[7]},
                                 {m[3] - m[1], m[2] + m[6], m[5] + m[7], 1 - m[0] - m[4] + m[8]}};
  int largest = 0;
  for (int i = 1; i < 4; ++i) {
    if (products[i][i] > products[largest][largest]) largest = i;
  }
  const double* q = products[largest];
  // A quaternion and its negative mean the same turn; the sign picks the one with w >= 0, which
  // keeps angles within 0 to pi.
  const double length = std::sqrt(q[0] * q[0] + q[1] * q[1] + q[2] * q[2] + q[3] * q[3]) * (q[0] < 0.0 ? -1.0 : 1.0);
  return {q[0] / length, q[1] / length, q[2] / length, q[3] / length};
}

// The mean of the slopes around a point, each weighted by how much the curve bends on the other side.
double akimaSlope(double farBefore, double before, double behind, double farBehind) {
  const double bendBehind = std::abs(farBehind - behind), bendBefore = std::abs(before - farBefore);
  // Both sides are straight here, and the weights would divide zero by zero.
  if (bendBehind + bendBefore < 1e-12) return (before + behind) / 2.0;
  // Slopes 0, 0, 1, 2 give bends of 0 before and 1 behind, so the result is 0: the tangent follows
  // the straight side.
  return (bendBehind * before + bendBefore * behind) / (bendBehind + bendBefore);
}

// Reads two points on either side, so at must be at least 2 and at + 2 a valid index. The chords
// are normalised first, so only their directions count.
KyGeVector3d akimaTangent(std::span<const KyGePoint3d> points, std::size_t at) {
  KyGeVector3d s[4];
  for (std::size_t i = 0; i < 4; ++i) s[i] = (points[at + i - 1] - points[at + i - 2]).normal();
  return {akimaSlope(s[0].x, s[1].x, s[2].x, s[3].x), akimaSlope(s[0].y, s[1].y, s[2].y, s[3].y),
          akimaSlope(s[0].z, s[1].z, s[2].z, s[3].z)};
}

}  // namespace

rotMatrix rotMatrix::FromColumns(const KyGeVector3d& x, const KyGeVector3d& y, const KyGeVector3d& z) {
  return {{x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z}};
}

rotMatrix rotMatrix::FromAngle(double angle) {
  const double cosine = std::cos(angle), sine = std::sin(angle);
  return {{cosine, -sine, 0, sine, cosine, 0, 0, 0, 1}};
}

rotMatrix rotMatrix::FromMatrix(const KyGeMatrix3d& matrix) {
  rotMatrix result;
  for (int i = 0; i < 9; ++i) result.form[i] = matrix(i / 3, i % 3);
  return result;
}

KyGeMatrix3d rotMatrix::ToMatrix() const {
  KyGeMatrix3d matrix;
  for (int i = 0; i < 9; ++i) matrix(i / 3, i % 3) = form[i];
  return matrix;
}

KyGeVector3d rotMatrix::Multiply(const KyGeVector3d& vector) const {
  return {GetRow(0).dotProduct(vector), GetRow(1).dotProduct(vector), GetRow(2).dotProduct(vector)};
}

void rotMatrix::Transpose() { *this = FromColumns(GetRow(0), GetRow(1), GetRow(2)); }

double rotMatrix::GetRotationAngleAndVector(KyGeVector3d& axis) const {
  // A quarter turn about +Z gives w = z = 0.7071, and twice atan2 of the two is pi / 2.
  const auto [w, x, y, z] = quaternionOf(*this);
  const double sine = KyGeVector3d{x, y, z}.length();
  axis = sine > 1e-15 ? KyGeVector3d{x, y, z} / sine : KyGeVector3d{0, 0, 1};
  return sine > 1e-15 ? 2.0 * std::atan2(sine, w) : 0.0;
}

void rotMatrix::InitFromQuaternion(double w, double x, double y, double z) {
  const double square = w * w + x * x + y * y + z * z;
  // Dividing by the square lets a quaternion of any length in; one of all zeros gives the
  // identity.
  const double s = square > 0.0 ? 2.0 / square : 0.0;
  *this = {{1 - s * (y * y + z * z), s * (x * y - w * z), s * (x * z + w * y),  //
            s * (x * y + w * z), 1 - s * (x * x + z * z), s * (y * z - w * x),  //
            s * (x * z - w * y), s * (y * z + w * x), 1 - s * (x * x + y * y)}};
}

std::array<double, 4> rotMatrix::GetQuaternion() const {
  rotMatrix transposed = *this;
  transposed.Transpose();
  return quaternionOf(transposed);
}

void _dEllipse3d::InitFromScaledRotMatrix(const KyGePoint3d& centre, const rotMatrix& axes, double primary,
                                          double secondary, double start, double sweep) {
  m_centre = centre;
  m_axes = axes;
  m_primary = primary;
  m_secondary = secondary;
  m_start = start;
  m_sweep = sweep;
}

void _dEllipse3d::GetScaledRotMatrix(KyGePoint3d& centre, rotMatrix& axes, double& primary, double& secondary,
                                     double& start, double& sweep) const {
  centre = m_centre;
  axes = m_axes;
  primary = m_primary;
  secondary = m_secondary;
  start = m_start;
  sweep = m_sweep;
}

bool _dEllipse3d::IsFullEllipse() const { return std::abs(m_sweep) >= kTwoPi - 1e-10; }

void _dEllipse3d::AddToRange(KyDbExtents& range) const {
  const KyGeVector3d u = m_axes.GetColumn(0) * m_primary, v = m_axes.GetColumn(1) * m_secondary;
  const auto along = [&](double angle) { return u * std::cos(angle) + v * std::sin(angle); };
  // A negative sweep is walked from its other end: start pi / 2 with sweep -pi / 2 becomes 0 with
  // pi / 2.
  const double first = std::min(m_start, m_start + m_sweep), sweep = std::abs(m_sweep);
  const KyGeVector3d from = along(first), to = along(first + sweep);

  // A coordinate swings out fully where it turns round within the arc.
  KyGeVector3d low, high;
  for (auto axis : {&KyGeVector3d::x, &KyGeVector3d::y, &KyGeVector3d::z}) {
    // u cos a + v sin a is one cosine wave, and this is its height.
    const double swing = std::sqrt(u.*axis * u.*axis + v.*axis * v.*axis);
    const auto passes = [&](double side) {
      if (swing == 0.0 || IsFullEllipse()) return true;
      // Takes the angle of the extreme as seen from the start, wrapped into one turn. For a unit
      // quarter arc from 0, x has its maximum at 0, within the sweep, so high is 1; its minimum
      // lies at pi, outside, so low is the smaller end, 0.
      const double turns = (std::atan2(side * v.*axis, side * u.*axis) - first) / kTwoPi;
      return (turns - std::floor(turns)) * kTwoPi <= sweep;
    };
    low.*axis = passes(-1.0) ? -swing : std::min(from.*axis, to.*axis);
    high.*axis = passes(1.0) ? swing : std::max(from.*axis, to.*axis);
  }
  range.addPoint(m_centre + low);
  range.addPoint(m_centre + high);
}

DgnLibraryStatus MSBsplineCurve::Populate(std::span<const KyGePoint3d> newPoles, std::span<const double> newWeights,
                                          std::span<const double> newKnots, int newOrder, bool isClosed) {
  if (newOrder < 2 || newPoles.size() < 2 || (!newWeights.empty() && newWeights.size() != newPoles.size())) {
    return DgnLibraryStatus::Refused;
  }
  // Dropped before the check, so knots that don't fit are no reason to refuse a closed curve.
  if (isClosed) newKnots = {};
  if (!newKnots.empty() &&
      (newKnots.size() != newPoles.size() + static_cast<std::size_t>(newOrder) || !std::ranges::is_sorted(newKnots))) {
    return DgnLibraryStatus::Refused;
  }
  // Nothing is written before this point, so a refused call leaves the curve as it was.
  order = newOrder;
  closed = isClosed;
  rational = !newWeights.empty();
  poles.assign(newPoles.begin(), newPoles.end());
  weights.assign(newWeights.begin(), newWeights.end());
  knots.assign(newKnots.begin(), newKnots.end());
  if (closed && poles.back() == poles.front()) {
    poles.pop_back();
    if (rational) weights.pop_back();
  }
  return DgnLibraryStatus::Ok;
}

void MSBsplineCurve::MakeRational() {
  rational = true;
  // Weights that are there stay; only missing ones become 1, which leaves their weighted poles
  // unchanged.
  weights.resize(poles.size(), 1.0);
}

// One cubic piece from each point to the next, with knots by the length of the chords.
DgnLibraryStatus MSBsplineCurve::InitAkima(std::span<const KyGePoint3d> points) {
  // Six points make just one piece, from the third to the fourth.
  if (points.size() < 6) return DgnLibraryStatus::Refused;
  std::vector<KyGePoint3d> newPoles{points[2]};
  std::vector<double> newKnots(4, 0.0);
  for (std::size_t i = 2; i + 3 < points.size(); ++i) {
    const double length = points[i].distanceTo(points[i + 1]);
    // Coinciding neighbours add no piece, as their chord has no direction and would repeat knots.
    if (!(length > 0.0)) continue;
    newPoles.insert(newPoles.end(), {points[i] + akimaTangent(points, i) * (length / 3.0),
                                     points[i + 1] - akimaTangent(points, i + 1) * (length / 3.0), points[i + 1]});
    newKnots.insert(newKnots.end(), 3, newKnots.back() + length);
  }
  const double whole = newKnots.back();
  // Chords of 1 and 3 give 0 0 0 0 1 1 1 4 4 4 and this last 4: 11 knots for 7 poles of order 4.
  // The copy in whole matters, since the loop below also divides the last knot.
  newKnots.push_back(whole);
  for (double& knot : newKnots) knot /= whole;
  // When no chord had any length there is a single pole, and Populate refuses it before it looks
  // at the knots.
  return Populate(newPoles, {}, newKnots, 4, false);
}

void MSBsplineCurve::GetKnotRange(int& first, int& last) const {
  // With 11 knots and order 4 the range is 3 to 7, the last of the leading knots to the first of
  // the closing ones. Without stored knots, last is negative.
  first = order - 1;
  last = static_cast<int>(knots.size()) - order;
}
