#include "platform/host/annotation/text_frame.h"

KyGeMatrix3d planeMatrixThrough(const KyGeVector3d& normal, const KyGePoint3d& point) {
  KyGeMatrix3d matrix = KyGeMatrix3d::planeToWorld(normal);
  return matrix.setTranslationPart(normal * normal.dotProduct(point.toVector()));
}

KyGeVector3d directionInPlane(const KyGeVector3d& normal, double angle) {
  KyGeVector3d direction{std::cos(angle), std::sin(angle), 0.0};
  if (normal.x == 0.0 && normal.y == 0.0 && normal.z > 0.0) return direction;  // nearly all texts
  return direction.transformBy(KyGeMatrix3d::planeToWorld(normal));
}

double angleInPlane(const KyGeVector3d& direction, const KyGeVector3d& normal) {
  return normal.perpendicularVector().angleTo(direction, normal);
}

bool TextFrame::transformBy(const KyGeMatrix3d& matrix, WhenMirrored whenMirrored, double& heightFactor,
                            double& lengthFactor) {
  // The letters lean along the direction, against it when they are mirrored once.
  auto lean = [this] { return isMirroredInX == isMirroredInY ? 1.0 : -1.0; };
  KyGeVector3d along = direction;
  KyGeVector3d up = normal.crossProduct(direction) + direction * (lean() * slant);
  along.transformBy(matrix);
  up.transformBy(matrix);
  KyGeVector3d unitAlong = along.normal();
  KyGeVector3d upright = up - unitAlong * up.dotProduct(unitAlong);
  if (along.isZeroLength() || upright.isZeroLength()) return false;

  KyGeVector3d newNormal = unitAlong.crossProduct(upright).normal();
  if (whenMirrored == WhenMirrored::MirrorInX && matrix.determinant() < 0.0 && newNormal.dotProduct(normal) < 0.0) {
    newNormal = -newNormal;
    unitAlong = -unitAlong;
    isMirroredInX = !isMirroredInX;
  }
  normal = newNormal;
  direction = unitAlong;
  heightFactor = upright.length();
  lengthFactor = along.length();
  slant = lean() * up.dotProduct(unitAlong) / heightFactor;
  return true;
}
