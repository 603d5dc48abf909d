// What V8 files draw with lines and curves.
//
//   open elements     line.h, line_string.h, point_string.h, arc.h, curve.h; complex_chain.h joins several of them
//   closed elements   shape.h, ellipse.h; complex_shape.h: an outline made of open elements
//   B-splines         bspline_curve.h, open or closed; bspline_components.h: their parts, where a file shows them
//   multilines        mline.h
//   hatches           hatch_components.h: the loops and edges of a host hatch as components
//   writing a class   path_element.h: what complex elements ask of their components
//                     point_list.h, round_element.h, complex_element.h: bases for bodies that are alike
#pragma once

#include "v8/geometry/path_element.h"
