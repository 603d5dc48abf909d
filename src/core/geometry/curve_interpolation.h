// Akima's interpolation of curve elements, which pass through their points.
#pragma once

#include <vector>

#include "platform/host/geometry/ge.h"

constexpr int kVerticesPerPoint = 5;  // of a curve that is followed closely

// Appends order x n points on the curve. The first two and the last two points only give the directions at its ends;
// fewer than six points leave nothing between them, and fewer than three give no points at all.
void interpolateCurvePoints(const std::vector<KyGePoint3d>& points, std::vector<KyGePoint3d>& curve, int order = 4);
