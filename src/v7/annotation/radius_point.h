// Where the radius of a dimension meets its circle.
#pragma once

#include "platform/host/geometry/ge.h"

// Turns the point about the centre until it lies towards the direction point, at its old distance. It stays where it is
// when one of them is the centre. The direction is taken into the plane of the normal, which whole UORs seldom meet.
void movePointOntoCircleDirection(const KyGePoint3d& centre, const KyGePoint3d& direction, const KyGeVector3d& normal,
                                  KyGePoint3d& point);
