// What complex chains and shapes are made of when they stand for a host polyline: arcs, line strings and lines.
#pragma once

#include "common/curves/components.h"
#include "v7/geometry/complex_element.h"

// Adds the components for a polyline of any kind, and gives the element its widths. The outline of a complex shape is
// closed even when the polyline is not. Level and symbology of the components are those of the element, which must have
// them by now.
[[nodiscard]] Status buildFromPolyline(MsV7ComplexGraphBase& element, const KyDbEntity& polyline);
void buildFromPolyline(MsV7ComplexGraphBase& element, const MsPolylineOutline& outline);
MsV7GrElement& addPart(MsV7ComplexGraphBase& element, const MsComponent& component);  // any but a spline
