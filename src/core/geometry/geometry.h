// Small geometry that the element converters share.
#pragma once

#include <array>
#include <cmath>
#include <vector>

#include "core/values/tolerance.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_array.h"
#include "platform/host/runtime/status.h"

inline bool isEqualPoint2d(const KyGePoint2d& a, const KyGePoint2d& b) {
  return std::abs(a.x - b.x) < kTiny && std::abs(a.y - b.y) < kTiny;
}
inline bool isNotEqualPoint2d(const KyGePoint2d& a, const KyGePoint2d& b) {
  return std::abs(a.x - b.x) > kTiny || std::abs(a.y - b.y) > kTiny;
}

inline KyGePoint3d centreOf(const KyDbExtents& extents) {
  return extents.minPoint() + (extents.maxPoint() - extents.minPoint()) / 2.0;
}

struct MsCornerRect {
  KyGePoint2d minimum;
  KyGePoint2d maximum;
};
inline double rectArea(const MsCornerRect& rect) {
  return (rect.maximum.y - rect.minimum.y) * (rect.maximum.x - rect.minimum.x);
}
// 0 also for rectangles that cross like a plus sign, with no corner of one inside the other.
double computeOverlapArea(const MsCornerRect& a, const MsCornerRect& b);

enum class KnotType : int { Clamped = 1, Uniform = 2 };
std::vector<double> generateKnotVector(int poleCount, int degree, KnotType type);

// False for a bulge that makes no arc.
bool computeArcFromBulge(const KyGePoint2d& start, const KyGePoint2d& end, double bulge, double& radius,
                         KyGePoint2d& centre);
double ellipseParamToAngle(double parameter, double radiusX, double radiusY);
std::array<double, 4> quaternionFromMatrix(const KyGeMatrix3d& matrix);  // w, x, y, z

// Between the world and the plane of a normal; a zero normal counts as +z.
[[nodiscard]] Status ecsToWcsPoint(const KyGePoint2d& in, KyGePoint3d& out, const KyGeVector3d& normal,
                                   double elevation);
[[nodiscard]] Status ecsToWcsPoints(const std::vector<KyGePoint2d>& in, std::vector<KyGePoint3d>& out,
                                    const KyGeVector3d& normal, double elevation);
[[nodiscard]] Status wcsToEcsPoint2d(const KyGePoint3d& in, KyGePoint2d& out, const KyGeVector3d& normal);
[[nodiscard]] Status wcsToEcsPoints2d(const std::vector<KyGePoint3d>& in, std::vector<KyGePoint2d>& out,
                                      const KyGeVector3d& normal);
[[nodiscard]] Status wcsToEcsVector2d(const KyGeVector3d& in, KyGeVector2d& out, const KyGeVector3d& normal);

KyGeMatrix3d planeToWorldWithElevation(const KyGeVector3d& normal, double elevation);

// How a ring lies to another one. Both are closed, whether they repeat their first point or not.
enum class MsRingPlace : std::uint8_t { Beside, Across, Within };
MsRingPlace placeOfRing(const std::vector<KyGePoint2d>& ring, const std::vector<KyGePoint2d>& other);

// A design file keeps no side for an outline of points. What needs one is seen from above, and in an upright plane from
// the front or else from the right.
bool facesAway(const KyGeVector3d& normal);
// The normal itself when the direction lies in its plane, else the nearest one whose plane holds it.
KyGeVector3d normalAcross(const KyGeVector3d& direction, const KyGeVector3d& normal);

// True, with the normal of the outline, when the points lie in one plane and not all on one line. They may lie off the
// plane by the slack: coordinates that a file has rounded do. A level outline is seen from above, whichever way it
// runs, so that its elevation is its height.
bool computePointsPlane(const std::vector<KyGePoint3d>& points, KyGeVector3d& normal, double slack = 1e-6);
bool lieLevel(const std::vector<KyGePoint3d>& points, double slack = 1e-6);

// ---- No conversion calls these.
double ellipseAngleToParam(double angle, double radiusX, double radiusY);
std::array<double, 3> matrixAxisLengths(const KyGeMatrix3d& matrix);  // of the rows
// Takes a uniform scale out of the matrix; false, and 1, when the axes are not scaled alike.
bool extractUniformScale(KyGeMatrix3d& matrix, double& scale);
