// The design cube: all that V7 coordinates, signed integers of 32 bits, can reach.
#pragma once

#include "platform/host/geometry/ge.h"

// Shortens a segment, in UORs, to its part in the cube; one that lies beyond a face becomes two points at 0. A segment
// that only passes by an edge can keep ends outside, which writing moves to the nearest coordinate there is.
void clipSegmentToDesignCube(KyGePoint3d& start, KyGePoint3d& end);
bool isInsideDesignPlane(const KyGePoint3d& point, bool is3D);  // heights count in 3D only
bool isSegmentInsideDesignCube(const KyGePoint3d& start, const KyGePoint3d& end);
bool isSegmentOutsideDesignCube(const KyGePoint3d& start, const KyGePoint3d& end);  // beyond one face
