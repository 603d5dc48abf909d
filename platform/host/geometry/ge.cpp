/*
 * Carries out the longer operations of the vectors, points and extents, and converts points
 * between world and plane coordinates. The tests for parallel and perpendicular directions scale
 * the tolerance by both lengths, so they judge the angle and not the size, and they refuse vectors
 * of zero length. Turns in space go through KyGeMatrix3d::rotation, while planeToWorld and
 * worldToPlane supply the frame for a normal.
 */
#include "platform/host/geometry/ge.h"

#include <limits>

namespace {

bool isFinite(const KyGePoint3d& p) { return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z); }

bool movePoint(const KyGePoint3d& in, KyGePoint3d& out, const KyGeVector3d& normal, const KyGeMatrix3d& frame) {
  // The normal is added to the origin to use the check for points. On failure out keeps its old
  // value.
  if (!isFinite(in) || !isFinite(KyGePoint3d() + normal)) return false;
  out = in;
  out.transformBy(frame);
  return true;
}

}  // namespace

const KyGeVector2d KyGeVector2d::kUnitX{1.0, 0.0};
const KyGeVector2d KyGeVector2d::kUnitY{0.0, 1.0};
const KyGePoint2d KyGePoint2d::kOrigin{};
const KyGeVector3d KyGeVector3d::kUnitX{1.0, 0.0, 0.0};
const KyGeVector3d KyGeVector3d::kUnitY{0.0, 1.0, 0.0};
const KyGeVector3d KyGeVector3d::kUnitZ{0.0, 0.0, 1.0};
const KyGePoint3d KyGePoint3d::kOrigin{};

KyGeVector2d& KyGeVector2d::normalize(const KyGeTol& tol) {
  const double size = length();
  // A vector within the tolerance stays as it is, so the result need not have length 1.
  if (size > tol.equalVector) *this = *this / size;
  return *this;
}

KyGeVector2d& KyGeVector2d::rotateBy(double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  // Both sums are formed from the old x and y before the assignment.
  return *this = {x * c - y * s, x * s + y * c};
}

bool KyGeVector2d::isParallelTo(const KyGeVector2d& other, const KyGeTol& tol) const {
  const double sizes = length() * other.length();
  // The cross product is the sine times both lengths: for lengths 2 and 50 it may reach 100 times
  // the tolerance. Opposite directions pass as well.
  return !isZeroLength(tol) && !other.isZeroLength(tol) && std::abs(cross(other)) <= tol.equalVector * sizes;
}

bool KyGeVector2d::isPerpendicularTo(const KyGeVector2d& other, const KyGeTol& tol) const {
  const double sizes = length() * other.length();
  return !isZeroLength(tol) && !other.isZeroLength(tol) && std::abs(dotProduct(other)) <= tol.equalVector * sizes;
}

bool KyGeVector2d::hasSameDirectionAs(const KyGeVector2d& other, const KyGeTol& tol) const {
  return isParallelTo(other, tol) && dotProduct(other) > 0.0;
}

KyGePoint2d& KyGePoint2d::rotateBy(double angle, const KyGePoint2d& base) {
  return *this = base + (*this - base).rotateBy(angle);
}

KyGePoint2d& KyGePoint2d::transformBy(const KyGeMatrix2d& m) {
  // The third column is the shift.
  return *this = {m(0, 0) * x + m(0, 1) * y + m(0, 2), m(1, 0) * x + m(1, 1) * y + m(1, 2)};
}

KyGeVector3d& KyGeVector3d::normalize(const KyGeTol& tol) {
  const double size = length();
  if (size > tol.equalVector) *this = *this / size;
  return *this;
}

double KyGeVector3d::angleTo(const KyGeVector3d& other) const {
  // Gives 0 to pi, and keeps its precision near both ends, where an arc cosine loses digits.
  return std::atan2(crossProduct(other).length(), dotProduct(other));
}

// Counts the full turn as seen along the reference: from x to y it is a quarter about z, but three
// quarters about minus z.
double KyGeVector3d::angleTo(const KyGeVector3d& other, const KyGeVector3d& reference) const {
  const double angle = angleTo(other);
  if (crossProduct(other).dotProduct(reference) >= 0.0) return angle;
  const double turned = kTwoPi - angle;
  // A tiny angle backwards would round to a full turn; it becomes 0, so the result stays below two
  // pi.
  return turned >= kTwoPi * (1.0 - 4.0 * std::numeric_limits<double>::epsilon()) ? 0.0 : turned;
}

KyGeVector3d& KyGeVector3d::rotateBy(double angle, const KyGeVector3d& axis) {
  return transformBy(KyGeMatrix3d::rotation(angle, axis));
}

KyGeMatrix3d KyGeVector3d::rotateTo(const KyGeVector3d& other, const KyGeVector3d& axis) const {
  const KyGeVector3d from = normal(), to = other.normal();
  if (from.isZeroLength() || to.isZeroLength()) return {};
  KyGeVector3d turn = from.crossProduct(to);
  if (turn.isZeroLength()) {
    if (from.dotProduct(to) > 0.0) return {};
    // Takes from the axis its share along from, which has length 1 here. If nothing is left
    // because the axis runs along from, some perpendicular serves.
    turn = axis - from * axis.dotProduct(from);  // half a turn needs an axis across
    if (turn.isZeroLength()) turn = from.perpendicularVector();
  }
  return KyGeMatrix3d::rotation(angleTo(other), turn);
}

KyGeVector3d KyGeVector3d::perpendicularVector() const {
  const KyGeMatrix3d frame = KyGeMatrix3d::planeToWorld(*this);
  return {frame(0, 0), frame(1, 0), frame(2, 0)};
}

bool KyGeVector3d::isParallelTo(const KyGeVector3d& other, const KyGeTol& tol) const {
  const double sizes = length() * other.length();
  return !isZeroLength(tol) && !other.isZeroLength(tol) && crossProduct(other).length() <= tol.equalVector * sizes;
}

bool KyGeVector3d::isPerpendicularTo(const KyGeVector3d& other, const KyGeTol& tol) const {
  const double sizes = length() * other.length();
  return !isZeroLength(tol) && !other.isZeroLength(tol) && std::abs(dotProduct(other)) <= tol.equalVector * sizes;
}

bool KyGeVector3d::hasSameDirectionAs(const KyGeVector3d& other, const KyGeTol& tol) const {
  return isParallelTo(other, tol) && dotProduct(other) > 0.0;
}

void KyDbExtents::addExtents(const KyDbExtents& extents) {
  // An empty box has no corners to add; for others two opposite ones span the rest.
  if (extents.isEmpty()) return;
  addPoint(extents.m_min);
  addPoint(extents.m_max);
}

// A turn can make any corner the outermost, so all eight are moved. The result encloses the moved
// box and may grow: a unit square turned by 45 degrees gets sides of about 1.414.
void KyDbExtents::transformBy(const KyGeMatrix3d& matrix) {
  if (isEmpty()) return;
  KyDbExtents moved;
  for (int corner = 0; corner < 8; ++corner) {
    // The bits choose the sides: corner 5, binary 101, takes the greatest x, the least y and the
    // greatest z.
    KyGePoint3d point{corner & 1 ? m_max.x : m_min.x, corner & 2 ? m_max.y : m_min.y, corner & 4 ? m_max.z : m_min.z};
    moved.addPoint(point.transformBy(matrix));
  }
  *this = moved;
}

// The last argument has no effect. False means that the point or the normal is not finite.
bool kydbEcs2Wcs(const KyGePoint3d& in, KyGePoint3d& out, const KyGeVector3d& normal, bool) {
  return movePoint(in, out, normal, KyGeMatrix3d::planeToWorld(normal));
}

bool kydbWcs2Ecs(const KyGePoint3d& in, KyGePoint3d& out, const KyGeVector3d& normal, bool) {
  return movePoint(in, out, normal, KyGeMatrix3d::worldToPlane(normal));
}
