// The outlines of elements on their way into a hatch: 2D curves in drawing units, in the plane of the hatch. A 3D
// element takes that plane to its own height.
#pragma once

#include <span>

#include "common/curves/arcs.h"
#include "common/curves/points.h"
#include "platform/host/entities/hatch_loop.h"

class KyDbHatch;

// From point to point, in UORs. Points that coincide with the one before add nothing.
template <class Point>
[[nodiscard]] Status appendStraightEdges(std::vector<KyGeLineSeg2d>& edges, std::span<const Point> points,
                                         KyDbHatch& hatch, bool is3D = kAxes<Point> == 3);
// The same in the plane of a normal; nothing for an outline that cannot be taken there.
template <class Point>
void appendStraightPieces(std::vector<KyGeLineSeg2d>& pieces, std::span<const Point> points, const KyGeVector3d& normal,
                          bool is3D = kAxes<Point> == 3);
// Chords of equal sweep.
void appendArcPieces(std::vector<KyGeLineSeg2d>& pieces, const MsArcGeometry& arc, int chords,
                     const KyGeVector3d& normal);
// The straight way across a gap between two components, in UORs.
[[nodiscard]] Status createGapEdge(const KyGePoint3d& start, const KyGePoint3d& end, bool is3D,
                                   const KyGeVector3d& normal, KyGeLineSeg2d& edge);

[[nodiscard]] Status createArcEdge(const MsArcGeometry& arc, KyDbHatch& hatch, HatchEdge& edge);
// The whole ellipse, counter-clockwise from either side. This one leaves the height of the hatch alone.
[[nodiscard]] Status createEllipseEdge(const MsArcGeometry& ellipse, const KyDbHatch& hatch, HatchEdge& edge);

[[nodiscard]] Status setHatchElevation(KyDbHatch& hatch, const KyGePoint3d& point);  // through a point in UORs

// False in the pictures of dimensions, and in blocks that an import made of these and others without a name: nobody
// tied their arrowheads to an outline.
bool followsOutline(const KyDbHatch& hatch);
