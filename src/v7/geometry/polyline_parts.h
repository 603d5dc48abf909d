// What complex chains and shapes are made of when they stand for a host polyline: arcs, line strings and lines.
#pragma once

#include "v7/geometry/complex_element.h"

// Adds the components for a polyline of any kind, and gives the element its widths. The outline of a complex shape is
// closed even when the polyline is not. Level and symbology of the components are those of the element, which must have
// them by now.
[[nodiscard]] Status addPolylineParts(MsV7ComplexGraphBase& element, const KyDbEntity& polyline);

void copyLevelAndSymbology(MsV7GrElement& target, const MsV7GrElement& source);
