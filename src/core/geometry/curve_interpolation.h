// Akima's interpolation of curve elements, which pass through their points.
#pragma once

#include <span>
#include <vector>

#include "platform/host/geometry/ge.h"

class KyGeLineSeg2d;

constexpr int kVerticesPerPoint = 5;  // of a 2D curve, which is followed closely

// Appends order x n points on the curve. The first two and the last two points only give the directions at its ends;
// fewer than six points leave nothing between them, and fewer than three give no points at all.
void interpolateCurvePoints(const std::vector<KyGePoint3d>& points, std::vector<KyGePoint3d>& curve, int order = 4);

// Appends the segments along a 2D curve of these points, in UORs, as they lie in the drawing.
void curvePointsToSegments2d(std::span<const KyGePoint2d> points, std::vector<KyGeLineSeg2d>& segments);
