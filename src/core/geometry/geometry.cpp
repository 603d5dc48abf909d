/*
 * Holds the arithmetic for rectangles, knots, bulges, ellipses, planes and rings. The conversions
 * between the world and a plane go point by point through the host and stop at the first failure;
 * their flat results carry no height, so callers keep the elevation themselves. computePointsPlane
 * builds on lieLevel and normalAcross to find a normal for an outline, and placeOfRing combines a
 * crossing test with a point-in-ring test. The functions share no state.
 */
#include "core/geometry/geometry.h"

#include <algorithm>
#include <limits>

#include "core/geometry/quaternion.h"
#include "core/values/tolerance.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/geometry/ge_curves.h"

namespace {

KyGeVector3d usableNormal(const KyGeVector3d& normal) { return normal.isZeroLength() ? KyGeVector3d::kUnitZ : normal; }

}  // namespace

double computeOverlapArea(const MsCornerRect& a, const MsCornerRect& b) {
  const auto hasCornerIn = [](const MsCornerRect& corners, const MsCornerRect& rect) {
    const auto within = [](double value, double low, double high) {
      return value > low - kTiny && value < high + kTiny;
    };
    const bool left = within(corners.minimum.x, rect.minimum.x, rect.maximum.x);
    const bool right = within(corners.maximum.x, rect.minimum.x, rect.maximum.x);
    const bool bottom = within(corners.minimum.y, rect.minimum.y, rect.maximum.y);
    const bool top = within(corners.maximum.y, rect.minimum.y, rect.maximum.y);
    // A corner pairs one of the two x values with one of the two y values, so this holds when at
    // least one of the four corners is inside.
    return (left || right) && (bottom || top);
  };
  // Both ways are needed. For a square from 0 to 4 and one from 1 to 2 inside it, only the small
  // one has corners in the other; the area is 1.
  if (!hasCornerIn(a, b) && !hasCornerIn(b, a)) return 0.0;
  const double width = std::min(a.maximum.x, b.maximum.x) - std::max(a.minimum.x, b.minimum.x);
  const double height = std::min(a.maximum.y, b.maximum.y) - std::max(a.minimum.y, b.minimum.y);
  // Rectangles that only touch within kTiny can leave a slightly negative width or height, which
  // must not count.
  return std::max(width, 0.0) * std::max(height, 0.0);
}

std::vector<double> generateKnotVector(int poleCount, int degree, KnotType type) {
  std::vector<double> knots(static_cast<std::size_t>(std::max(poleCount + degree + 1, 0)));
  double knot = -degree;
  for (double& entry : knots) {
    // Five poles of degree 3 give nine knots from -3 to 5. Clamped, they become 0 0 0 0 1 2 2 2 2.
    // The inner max keeps the upper limit from falling below the lower one, which std::clamp does
    // not allow.
    entry = type == KnotType::Uniform ? knot : std::clamp(knot, 0.0, std::max(0.0, 1.0 * poleCount - degree));
    knot += 1.0;
  }
  return knots;
}

bool computeArcFromBulge(const KyGePoint2d& start, const KyGePoint2d& end, double bulge, double& radius,
                         KyGePoint2d& centre) {
  // A bulge is the tangent of a quarter of the sweep, and its sign gives the direction: positive
  // runs counterclockwise.
  const double sweep = 4.0 * std::atan(bulge), c = std::cos(sweep), s = std::sin(sweep);
  if (std::abs(1.0 - c) < kTiny) return false;
  const double half = std::sin(std::abs(sweep) / 2.0);
  if (std::abs(2.0 * half) < kTiny) {
    radius = 0.0;
    return false;
  }
  radius = start.distanceTo(end) / (2.0 * half);
  // The centre is the point around which the sweep turns start into end. From 1,0 to 0,1 with a
  // sweep of 90 degrees, a and k are 0, the centre is 0,0 and the radius 1. centre.x uses
  // centre.y, so the order matters.
  const double a = end.x * c + end.y * s - start.x, k = (end.y * c - end.x * s - start.y) / 2.0;
  centre.y = a * s / (2.0 - 2.0 * c) - k;
  centre.x = (centre.y * s - a) / (1.0 - c);
  return true;
}

double ellipseParamToAngle(double parameter, double radiusX, double radiusY) {
  // The parameter is not the angle seen from the centre unless the radii are equal: 45 degrees on
  // radii 2 and 1 gives about 26.57 degrees.
  const KyGeVector3d direction{radiusX * std::cos(parameter), radiusY * std::sin(parameter), 0.0};
  return KyGeVector3d::kUnitX.angleTo(direction, KyGeVector3d::kUnitZ);
}

double ellipseAngleToParam(double angle, double radiusX, double radiusY) {
  if (std::abs(std::cos(angle)) <= kTiny && std::abs(radiusX) <= kTiny && std::abs(radiusY) <= kTiny) {
    return std::sin(angle) > 0.0 ? kPi / 2.0 : -kPi / 2.0;
  }
  // The arctangent covers only the right half, so the left half gets a half turn added. With radii
  // 2 and 1, 26.57 degrees gives 45, and 153.43 gives -45 + 180 = 135.
  return std::atan(std::tan(angle) * radiusX / radiusY) + (std::cos(angle) < 0.0 ? kPi : 0.0);
}

std::array<double, 4> quaternionFromMatrix(const KyGeMatrix3d& matrix) {
  MsQuaternion quaternion;
  // The transpose of a rotation is its inverse, so the quaternion is set from the turn the other
  // way round.
  quaternion.initFromMatrix(matrix.transpose());
  return {quaternion[0], quaternion[1], quaternion[2], quaternion[3]};
}

Status ecsToWcsPoint(const KyGePoint2d& in, KyGePoint3d& out, const KyGeVector3d& normal, double elevation) {
  return kydbEcs2Wcs({in.x, in.y, elevation}, out, usableNormal(normal)) ? Status::Ok : Status::NoPlaneConversion;
}

Status ecsToWcsPoints(const std::vector<KyGePoint2d>& in, std::vector<KyGePoint3d>& out, const KyGeVector3d& normal,
                      double elevation) {
  out.clear();
  // No points is a failure, not an empty result; the outline functions for images rely on that.
  // After a later failure out holds the points converted so far.
  if (in.empty()) return Status::InvalidInput;
  out.reserve(in.size());
  for (const KyGePoint2d& point : in) {
    KyGePoint3d converted;
    if (Status status = ecsToWcsPoint(point, converted, normal, elevation); failed(status)) return status;
    out.push_back(converted);
  }
  return Status::Ok;
}

Status wcsToEcsPoint2d(const KyGePoint3d& in, KyGePoint2d& out, const KyGeVector3d& normal) {
  KyGePoint3d converted;
  if (!kydbWcs2Ecs(in, converted, usableNormal(normal))) return Status::NoPlaneConversion;
  // The height along the normal is dropped here. Whoever needs it takes the dot product of a unit
  // normal and the point.
  out = {converted.x, converted.y};
  return Status::Ok;
}

Status wcsToEcsPoints2d(const std::vector<KyGePoint3d>& in, std::vector<KyGePoint2d>& out, const KyGeVector3d& normal) {
  out.clear();
  if (in.empty()) return Status::InvalidInput;
  out.reserve(in.size());
  for (const KyGePoint3d& point : in) {
    KyGePoint2d converted;
    if (Status status = wcsToEcsPoint2d(point, converted, normal); failed(status)) return status;
    out.push_back(converted);
  }
  return Status::Ok;
}

Status wcsToEcsVector2d(const KyGeVector3d& in, KyGeVector2d& out, const KyGeVector3d& normal) {
  KyGePoint3d converted;
  if (!kydbWcs2Ecs({in.x, in.y, in.z}, converted, usableNormal(normal), true)) return Status::NoPlaneConversion;
  out = {converted.x, converted.y};
  return Status::Ok;
}

KyGeMatrix3d planeToWorldWithElevation(const KyGeVector3d& normal, double elevation) {
  // The plane is turned into the world first and then pushed along the normal. The normal must
  // have length 1 for the elevation to be a distance, and a zero normal is not replaced here.
  return KyGeMatrix3d::translation(normal * elevation) * KyGeMatrix3d::planeToWorld(normal);
}

std::array<double, 3> matrixAxisLengths(const KyGeMatrix3d& matrix) {
  std::array<double, 3> lengths;
  for (int row = 0; row < 3; ++row) {
    lengths[static_cast<std::size_t>(row)] = KyGeVector3d{matrix(row, 0), matrix(row, 1), matrix(row, 2)}.length();
  }
  return lengths;
}

bool extractUniformScale(KyGeMatrix3d& matrix, double& scale) {
  scale = 1.0;
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  matrix.getAxes(origin, x, y, z);
  const double squared = x.dotProduct(x);
  // Written as a negation so that a value that is no number also ends in false.
  if (!(squared >= kTiny)) return false;
  if (std::abs(squared - 1.0) < kTiny) return true;
  if (!(std::abs(squared - y.dotProduct(y)) < kTiny) || !(std::abs(squared - z.dotProduct(z)) < kTiny)) return false;
  scale = std::sqrt(squared);
  // Axes of length 2 give squared = 4 and scale = 2, and scaling by 0.5 on the right brings them
  // back to 1 without touching the translation.
  matrix.postMultBy(KyGeMatrix3d::scaling(1.0 / scale));
  return true;
}

bool facesAway(const KyGeVector3d& normal) {
  constexpr double kRounding = 1e-6;  // of a normal that was worked out from points
  // Height decides first, then y, then x, each only when the one before is too small to trust.
  // 0,1,0 and -1,0,0 face away; 0,-1,0 and 1,0,0 do not.
  if (std::abs(normal.z) > kRounding) return normal.z < 0.0;
  return std::abs(normal.y) > kRounding ? normal.y > 0.0 : normal.x < 0.0;
}

KyGeVector3d normalAcross(const KyGeVector3d& direction, const KyGeVector3d& normal) {
  if (std::abs(direction.dotProduct(normal)) <= kTiny) return normal;
  const KyGeVector3d along = direction.normal();
  // This is the part of the normal at right angles to the direction. Direction 1,0,1 and normal
  // 0,0,1 give -0.707,0,0.707. If the two are parallel nothing is left, and any perpendicular
  // serves.
  const KyGeVector3d across = along.crossProduct(normal).crossProduct(along);
  return across.isZeroLength() ? along.perpendicularVector() : across.normal();
}

bool lieLevel(const std::vector<KyGePoint3d>& points, double slack) {
  return std::ranges::all_of(points,
                             [&](const KyGePoint3d& point) { return std::abs(point.z - points[0].z) <= slack; });
}

bool computePointsPlane(const std::vector<KyGePoint3d>& points, KyGeVector3d& normal, double slack) {
  constexpr double kSlack = 1e-6;
  if (points.size() < 3) return false;
  const KyGePoint3d& origin = points[0];
  // At 1e10 from 0,0 this comes to about 1.8e-5, more than the default slack, because doubles are
  // that coarse there.
  slack = std::max(slack, 8 * std::numeric_limits<double>::epsilon() * origin.toVector().length());  // far coordinates
  // Points close together, or almost on one line, say nothing sure about the plane. The widest triangle does.
  const auto furthest = [&](auto distance) {
    KyGeVector3d reach;
    double most = 0.0;
    for (const KyGePoint3d& point : points) {
      const double own = distance(point - origin);
      if (own > most) most = own, reach = point - origin;
    }
    return reach;
  };
  const KyGeVector3d reach = furthest([](const KyGeVector3d& v) { return v.dotProduct(v); });
  const KyGeVector3d along = reach.normal();
  // As along has length 1, the cross product is as long as the point's distance from the line. The
  // widest such distance decides whether there is a plane at all.
  const KyGeVector3d aside = furthest([&](const KyGeVector3d& v) {
    const KyGeVector3d off = along.crossProduct(v);
    return off.dotProduct(off);
  });
  const KyGeVector3d across = along.crossProduct(aside);
  if (across.length() <= kSlack) return false;
  if (lieLevel(points)) {
    normal = KyGeVector3d::kUnitZ;
    return true;
  }
  // Within the slack of one line any plane through it will do, and the most level one is likely.
  const KyGeVector3d found =
      across.length() > slack ? across / across.length() : normalAcross(along, KyGeVector3d::kUnitZ);

  KyGeVector3d turn;  // twice the area of the outline
  for (std::size_t i = 0; i < points.size(); ++i) {
    const KyGeVector3d a = points[i] - origin, b = points[(i + 1) % points.size()] - origin;
    if (std::abs(a.dotProduct(found)) > slack) return false;
    // Triangles fanned out from the first point add up to the area, and their sign follows the
    // direction of the outline. The upright square 0,0,0 1,0,0 1,0,1 0,0,1 gives turn 0,-2,0
    // against found 0,1,0, so the normal becomes 0,-1,0.
    turn += a.crossProduct(b);
  }
  const double side = turn.dotProduct(found);
  // An outline that crosses itself can have no side; it is seen from above then.
  const bool hasSide = std::abs(side) > kSlack * reach.length();
  normal = (hasSide ? side : found.z) < 0.0 ? -found : found;
  return true;
}

namespace {

using Ring = std::vector<KyGePoint2d>;

// Twice the signed area of the triangle, positive when the point lies left of the way from one to
// the other.
double sideOf(const KyGePoint2d& point, const KyGePoint2d& from, const KyGePoint2d& to) {
  return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x);
}

template <class Visit>
void forEachEdge(const Ring& ring, Visit visit) {
  // The last edge leads back to the first point. In a ring that repeats that point the edge has no
  // length and changes none of the tests below.
  for (std::size_t i = 0; i < ring.size(); ++i) visit(ring[i], ring[(i + 1) % ring.size()]);
}

bool holdsPoint(const Ring& ring, const KyGePoint2d& point) {
  bool isInside = false;
  forEachEdge(ring, [&](const KyGePoint2d& a, const KyGePoint2d& b) {
    // Counts the edges to the right of the point; an odd number means inside. An edge holds only
    // one of its ends by this comparison, so a vertex at the point's height is not counted twice,
    // and a level edge is not counted.
    if ((a.y > point.y) != (b.y > point.y) && (sideOf(point, a, b) > 0.0) == (b.y > a.y)) isInside = !isInside;
  });
  return isInside;
}

bool doEdgesCross(const Ring& ring, const Ring& other) {
  bool cross = false;
  forEachEdge(ring, [&](const KyGePoint2d& a, const KyGePoint2d& b) {
    forEachEdge(other, [&](const KyGePoint2d& c, const KyGePoint2d& d) {
      // Each edge must have the ends of the other strictly on opposite sides, so edges that touch
      // or lie on each other do not cross.
      cross |= sideOf(a, c, d) * sideOf(b, c, d) < 0.0 && sideOf(c, a, b) * sideOf(d, a, b) < 0.0;
    });
  });
  return cross;
}

}  // namespace

MsRingPlace placeOfRing(const Ring& ring, const Ring& other) {
  if (ring.empty() || other.empty()) return MsRingPlace::Beside;
  // Once no edges cross, one point speaks for its whole ring. A square from 1 to 2 is Within one
  // from 0 to 4; the other way round the answer is Across.
  if (doEdgesCross(ring, other) || holdsPoint(ring, other.front())) return MsRingPlace::Across;
  return holdsPoint(other, ring.front()) ? MsRingPlace::Within : MsRingPlace::Beside;
}
