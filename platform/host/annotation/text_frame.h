// How flat entities with a reading direction (texts, frames, references) stand in their plane and are moved.
#pragma once

#include "platform/host/geometry/ge_curves.h"

// The plane of the normal through a point: x, y in the plane, z the height above it.
KyGeMatrix3d planeMatrixThrough(const KyGeVector3d& normal, const KyGePoint3d& point);

inline KyGeVector2d atAngle(double angle) { return {std::cos(angle), std::sin(angle)}; }

// Angles in a plane begin at its x axis and go counter-clockwise.
KyGeVector3d directionInPlane(const KyGeVector3d& normal, double angle);
double angleInPlane(const KyGeVector3d& direction, const KyGeVector3d& normal);

enum class WhenMirrored { TurnNormal, MirrorInX };  // the second keeps a normal that would be seen from behind

struct TextFrame {
  KyGeVector3d normal;
  KyGeVector3d direction;
  double slant = 0.0;  // tangent of the oblique angle
  bool isMirroredInX = false;
  bool isMirroredInY = false;

  // Factors that heights and lengths along the direction take; false, and nothing changed, when nothing flat remains.
  bool transformBy(const KyGeMatrix3d& matrix, WhenMirrored whenMirrored, double& heightFactor, double& lengthFactor);
};
