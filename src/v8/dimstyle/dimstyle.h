// Dimension styles of version 8 files, and the host's dimension styles that stand for them.
//
//   dim_style_record   every setting as plain values, with the defaults of a design file
//   dim_style_extras   scale and notes: the part of them that a dimension keeps too
//   dim_style          the table entry, its table and its header; _import and _export convert
//   dim_properties     the record against the DGN library's numbered properties
//   dim_property_io    reads or writes those, for styles and dimensions alike
//   dim_values         units and characters around a value, for styles and dimensions alike
//   lost_settings      what a design file has no place for
//   restore_record     what a host style cannot hold, kept in the drawing for the way back
//   terminator_blocks  cells as arrowheads of the host
//   arrowhead_cells    arrowheads of the host as cells
#pragma once

#include "v8/dimstyle/dim_style.h"
