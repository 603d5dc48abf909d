// Cuts an area of a hatch that is too large for one element of a design file.
#pragma once

#include <memory>
#include <span>
#include <vector>

class KyDbHatch;

// What lies on either side of a line through the middle of the area's corners, in the plane of the hatch. The first of
// the loops is the outline and the others are its holes, here and in the parts. Arcs that the line meets become chords
// that leave them no further than the sag. None when there is nothing to cut.
std::vector<std::unique_ptr<KyDbHatch>> cutHatchArea(const KyDbHatch& hatch, std::span<const int> loops, double sag);
