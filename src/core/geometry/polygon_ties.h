// Several rings as one, hung together by edges that lie on each other.
#pragma once

#include "core/geometry/polygon_segments.h"

namespace polygon {

// Holes run against their outline. Not without any ring.
Points tieRings(const std::vector<Points>& rings);

}  // namespace polygon
