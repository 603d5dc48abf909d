// What dimensions of both versions have in common, on plain values and host objects.
//
//   dimension_kinds.h      the kinds of dimension elements, which both number alike
//   arrowheads.h           which terminator an end has, and the host's arrowhead for it
//   dimension_formats.h    justification, zeros, symbols, tolerances, numbers of label lines
//   dimension_geometry.h   planes, text places, ordinate leaders, centre marks
//   leader_lines.h         the lines that leaders and frames add around a text
//   snaps.h                ties between a dimension and the objects that it measures
#pragma once
