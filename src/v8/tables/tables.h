// The tables of a version 8 file that say how lines look, and the host's records that stand for their entries. Each is
// an entry class, a table and the header element that owns both. Fonts and text styles live in v8/text, dimension
// styles in v8/dimstyle.
//
//   level            levels and layers
//   line_style       line styles; _linetypes finds the linetype of a number, _export writes a linetype into the file
//   line_style_def   a definition as a tree of strokes and symbols, to and from a linetype
//   mline_style      multiline styles; mline_records holds what multilines have too
//   reg_app          registered applications
//   entry_table      what these tables do alike
#pragma once

#include "v8/tables/level.h"
#include "v8/tables/line_style.h"
#include "v8/tables/mline_style.h"
#include "v8/tables/reg_app.h"
