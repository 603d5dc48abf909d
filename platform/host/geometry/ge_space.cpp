// Lines, planes and circles in space.
#include <algorithm>

#include "platform/host/geometry/ge.h"
#include "platform/host/geometry/ge_curves.h"

// Writes the point only on success; it lies on this line, and the other line may pass it within
// the point tolerance.
bool KyGeLine3d::intersectWith(const KyGeLine3d& line, KyGePoint3d& point, const KyGeTol& tol) const {
  if (m_direction.isZeroLength(tol) || line.m_direction.isZeroLength(tol)) return false;
  const KyGeVector3d a = m_direction.normal(tol), b = line.m_direction.normal(tol), across = a.crossProduct(b);
  // For unit directions this length is the sine of the angle between them, so parallel lines are
  // refused, coincident ones included.
  if (across.length() <= tol.equalVector) return false;
  const KyGeVector3d between = line.m_point - m_point;
  const double size = across.length();
  if (std::abs(between.dotProduct(across)) / size > tol.equalPoint) return false;  // they pass each other
  // With this line along X through the origin and the other along Y through (4, -2, 0), the triple
  // product is 4 and the point is (4, 0, 0).
  point = m_point + a * (between.crossProduct(b).dotProduct(across) / (size * size));
  return true;
}

// The cross product with a unit direction has the length of the other point's distance from this
// line.
bool KyGeLine3d::isCollinearWith(const KyGeLine3d& line, const KyGeTol& tol) const {
  const KyGeVector3d between = line.m_point - m_point;
  return m_direction.isParallelTo(line.m_direction, tol) &&
         between.crossProduct(m_direction.normal(tol)).length() <= tol.equalPoint;
}

KyGeCircArc3d::KyGeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, double radius)
    : KyGeCircArc3d(center, normal, radius, 0.0, kTwoPi) {}

// The normal is made unit length because meet() takes heights and slopes from it. The angles are
// kept as given; isOnArc() uses their difference as the sweep, so the end must not be less than
// the start.
KyGeCircArc3d::KyGeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, double radius, double startAngle,
                             double endAngle)
    : m_center(center), m_normal(normal.normal()), m_radius(radius), m_start(startAngle), m_end(endAngle) {}

// Does the work for lines and rays: finds where the line has the circle's radius, then drops what
// lies before "from" or off the arc. Points that are not found leave first and second untouched.
bool KyGeCircArc3d::meet(const KyGeLine3d& line, double from, int& count, KyGePoint3d& first, KyGePoint3d& second,
                         const KyGeTol& tol) const {
  count = 0;
  if (line.direction().isZeroLength(tol)) return false;
  const KyGeVector3d along = line.direction().normal(tol);
  const double height = (line.pointOnLine() - m_center).dotProduct(m_normal), climb = along.dotProduct(m_normal);

  double distances[2];  // along the line, of the points at the circle's radius
  int found = 0;
  // The line runs parallel to the circle's plane, so it must lie in that plane to meet the circle.
  if (std::abs(climb) <= tol.equalVector) {
    if (std::abs(height) > tol.equalPoint) return false;
    const double nearest = (m_center - line.pointOnLine()).dotProduct(along);
    const double off = (line.pointOnLine() + along * nearest).distanceTo(m_center);
    if (off > m_radius + tol.equalPoint) return false;
    // Tested before the root below: a line that touches gives one point, and what remains is
    // inside the circle, so the root is of a positive number.
    if (std::abs(off - m_radius) <= tol.equalPoint) {
      distances[found++] = nearest;
    } else {
      // Half the chord: radius 5 at distance 3 from the centre gives 4 to either side of the
      // nearest point.
      const double half = std::sqrt(m_radius * m_radius - off * off);
      distances[found++] = nearest - half;
      distances[found++] = nearest + half;
    }
  } else {
    // The distance to the plane: from height 6 at a climb of -0.5 it is 12. The crossing counts
    // only at the radius, not inside it.
    const double through = -height / climb;
    const double off = (line.pointOnLine() + along * through).distanceTo(m_center);
    if (std::abs(off - m_radius) <= tol.equalPoint) distances[found++] = through;
  }

  // If the nearer point is dropped, the farther one goes into first.
  for (int i = 0; i < found; ++i) {
    const KyGePoint3d point = line.pointOnLine() + along * distances[i];
    if (distances[i] < from - tol.equalPoint || !isOnArc(point, tol)) continue;
    (count++ == 0 ? first : second) = point;
  }
  return count > 0;
}

// Tests the angle alone; the point is expected to be on the circle already.
bool KyGeCircArc3d::isOnArc(const KyGePoint3d& point, const KyGeTol& tol) const {
  if (m_end - m_start >= kTwoPi - tol.equalVector) return true;
  const double angle = m_normal.perpendicularVector().angleTo(point - m_center, m_normal);
  // The point tolerance as an angle; the larger divisor avoids dividing by a zero radius and
  // limits it to 1.
  const double slack = tol.equalPoint / std::max(m_radius, tol.equalPoint);
  // fmod keeps the sign, hence the added turn. In degrees, an arc from 350 to 370 sees a point at
  // 5 as -345, then 15, which is within its sweep of 20.
  double behind = std::fmod(angle - m_start, kTwoPi);
  if (behind < 0.0) behind += kTwoPi;
  // The second test admits a point just before the start, which appears almost a full turn behind
  // it.
  return behind <= m_end - m_start + slack || behind >= kTwoPi - slack;
}

bool KyGeCircArc3d::intersectWith(const KyGeLine3d& line, int& count, KyGePoint3d& first, KyGePoint3d& second,
                                  const KyGeTol& tol) const {
  // So low a limit that it holds back no point on either side.
  return meet(line, -1e300, count, first, second, tol);
}

bool KyGeCircArc3d::intersectWithRay(const KyGePoint3d& start, const KyGeVector3d& direction, int& count,
                                     KyGePoint3d& first, KyGePoint3d& second, const KyGeTol& tol) const {
  return meet(KyGeLine3d(start, direction), 0.0, count, first, second, tol);
}

bool KyGePlane::intersectWith(const KyGeLineSeg3d& segment, KyGePoint3d& point, const KyGeTol& tol) const {
  const KyGeVector3d along = segment.endPoint() - segment.startPoint();
  KyGePoint3d meeting;
  if (!intersectWith(KyGeLine3d(segment.startPoint(), along), meeting, tol)) return false;
  // The distance along the segment, whose ends count within the tolerance.
  const double at = (meeting - segment.startPoint()).dotProduct(along.normal(tol));
  if (at < -tol.equalPoint || at > along.length() + tol.equalPoint) return false;
  point = meeting;
  return true;
}

bool KyGePlane::intersectWith(const KyGeLine3d& line, KyGePoint3d& point, const KyGeTol& tol) const {
  const KyGeVector3d along = line.direction().normal(tol);
  const double climb = along.dotProduct(m_normal);
  if (line.direction().isZeroLength(tol) || std::abs(climb) <= tol.equalVector) return false;
  // The climb is the change in height per unit of length, so height over climb is how far to go
  // back.
  point = line.pointOnLine() - along * (signedDistanceTo(line.pointOnLine()) / climb);
  return true;
}

bool KyGePlane::intersectWith(const KyGePlane& plane, KyGeLine3d& line, const KyGeTol& tol) const {
  const KyGeVector3d along = m_normal.crossProduct(plane.m_normal);
  const double size = along.length();
  if (size <= tol.equalVector) return false;
  // From this plane's point straight to the other plane, staying in this one.
  const KyGeVector3d inPlane = along.crossProduct(m_normal);
  const double distance = plane.signedDistanceTo(m_point);
  // The divisor is the squared sine of the angle between the unit normals, so the check above
  // keeps it from zero.
  line = KyGeLine3d(m_point - inPlane * (distance / inPlane.dotProduct(plane.m_normal)), along / size);
  return true;
}

bool KyGePlane::isOnPlane(const KyGePoint3d& point, const KyGeTol& tol) const {
  return std::abs(signedDistanceTo(point)) <= tol.equalPoint;
}

KyGePoint3d KyGePlane::projectAlong(const KyGePoint3d& point, const KyGeVector3d& direction) const {
  // Starts as the point itself because intersectWith writes its result only on success.
  KyGePoint3d result = point;
  intersectWith(KyGeLine3d(point, direction), result);  // a direction within the plane leaves the point where it is
  return result;
}

bool KyGePlane::isCoplanarTo(const KyGePlane& plane, const KyGeTol& tol) const {
  // With parallel normals, one point of the other plane on this one is enough.
  return m_normal.isParallelTo(plane.m_normal, tol) && isOnPlane(plane.m_point, tol);
}
