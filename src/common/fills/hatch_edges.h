// The edges of hatch loops on their way into a design file: their order, their direction, and what arcs need.
#pragma once

#include <optional>

#include "common/curves/components.h"
#include "core/geometry/quaternion.h"
#include "platform/host/entities/hatch_loop.h"

class KyDbHatch;

// The edges of a closed loop, put end to end: each begins where the one before it ends.
[[nodiscard]] Status readHatchEdges(const KyDbHatch& hatch, int index, KyGeCurveArray& edges, KyGeEdgeTypeArray& types);
// Of edges in that order.
bool isHatchLoopClockwise(const KyGeCurveArray& edges, const KyGeEdgeTypeArray& types);

// Turns the edge round in a loop that is to run the other way, and over for a 2D element when the hatch is seen from
// behind.
void orientHatchEdge(KyGeCurve2d& edge, const KyDbHatch& hatch, bool reversed, bool is3D);

// A circular or elliptical edge in the terms of arc elements, in drawing units and in the plane of the hatch.
struct MsHatchArc {
  KyGePoint2d center;
  double primary = 0.0;
  double secondary = 0.0;
  double rotation = 0.0;  // of the primary axis, counter-clockwise
  double start = 0.0;     // a parameter from that axis
  double sweep = 0.0;     // negative: clockwise
};
std::optional<MsHatchArc> arcOfHatchEdge(const KyGeCurve2d& edge, HatchEdgeType type);  // none for other edges
MsQuaternion orientationOfHatchArc(const MsHatchArc& arc, const KyDbHatch& hatch);      // in 3D files

// Without the last point, at which the next edge begins. Chords leave an arc no further than the sag; 0: 32 of them for
// half a turn.
void appendPointsAlong(const KyGeCurve2d& edge, HatchEdgeType type, std::vector<KyGePoint2d>& points, double sag = 0.0);

// An edge that has been oriented. Of a spline only the poles: degree, knots and weights stay to be read from the edge.
// NullObject for a type that is none of the four.
[[nodiscard]] Status componentOfHatchEdge(const KyGeCurve2d& edge, HatchEdgeType type, const KyDbHatch& hatch,
                                          bool is3D, MsComponent& component);
[[nodiscard]] Status readHatchPolylineLoop(const KyDbHatch& hatch, int index, MsPolylineOutline& outline);
