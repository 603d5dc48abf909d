// What V7 files draw with lines and curves.
//
//   open elements       line.h, line_string.h, arc.h, curve.h, bspline_curve.h; complex_chain.h joins several of them
//   closed elements     shape.h, ellipse.h; complex_shape.h: an outline made of open elements
//   writing a class     point_list.h, round_element.h, complex_element.h: bases for bodies that are alike
//                       coordinates.h, rounded_fields.h, orientation.h: what files round, and keep all the same
//                       widths.h, polyline_parts.h, design_cube.h: between host entities and elements
//                       bspline_components.h: poles, knots and weights; line_style_converter.h: line styles 0 to 7
//
// Beside this room, fills/ holds what fills an area (filled_hatch.h, patterned_hatch.h; hatch_loops.h: the outline that
// elements hand to them), and multilines/ has mline.h, mline_look.h for their lines, caps and fill, and mline_style.h
// for the looks of the next one.
#pragma once

#include "v7/element/graphic_element.h"
