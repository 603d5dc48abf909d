// The loops and edges of a host hatch as components. They take level, colour, line style, weight and dimension of the
// element that gets them.
#pragma once

#include "platform/host/geometry/ge_curves.h"
#include "v8/geometry/complex_shape.h"

// One loop; the shape becomes invisible. When the edges of a gradient's loop run clockwise, each is turned round: the
// caller then reverses their order.
[[nodiscard]] Status convertHatchLoopsDwg2Dgn(MsComplexShape& shape, const KyDbHatch& hatch, int index,
                                              bool& clockwise);

// One edge, for a complex shape or a cell. The edge is reversed or mirrored in place.
[[nodiscard]] Status convertHatchEdgeDwg2Dgn(MsGrElement& owner, KyGeCurve2d& edge, HatchEdgeType type,
                                             const KyDbHatch& hatch, bool clockwise, bool invisible);
