/*
 * Drops what the direction has along the normal and lays the point's old radius along the rest,
 * starting from the centre.
 */
#include "v7/annotation/radius_point.h"

void movePointOntoCircleDirection(const KyGePoint3d& centre, const KyGePoint3d& direction, const KyGeVector3d& normal,
                                  KyGePoint3d& point) {
  const KyGeVector3d up = normal.normal();
  const KyGeVector3d towards = (direction - centre) - up * (direction - centre).dotProduct(up);
  const KyGeVector3d radius = point - centre;
  // A direction point straight above or below the centre leaves nothing in the plane either, so
  // the point stays then too.
  if (radius.isZeroLength() || towards.isZeroLength()) return;
  point = centre + towards.normal() * radius.length();
}
