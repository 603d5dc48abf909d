// Lines and curves between the plain values of design files and the entities of drawings.
//
//   points.h       what 2D and 3D elements do differently with a point
//   arcs.h         arcs and ellipses
//   lines.h        lines, rays and construction lines
//   polylines.h    host polylines through points, their vertices and widths
//   widths.h       how wide a line is at its ends
//   outlines.h     the components of a complex element as one polyline
//   components.h   a host polyline as the components of a complex element
//   splines.h      B-splines: their knots, their ends, their hatch edges
//   multilines.h   the gaps in the lines of a multiline and the band between two; mline_styles.h: caps and joints
#pragma once
