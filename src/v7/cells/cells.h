// Named groups of elements, and what a drawing makes of them: blocks and references to them.
//
//   cells          cell.h: a group with components of its own. cell_import.cpp; cell_export.cpp and hatch_cell.cpp for
//                  entities that no other element can say
//   shared cells   shared_cell.h: a definition, and instances that place it. shared_cell_import.cpp, _export.cpp
//                  exported_blocks.h: which definitions the blocks of a drawing get; block_placement.h: in which size
//                  point_display.cpp: the figure that marks points; pattern_cell.cpp: cells that fill areas
//   both           component_import.h: components into a block
//                  cell_placement.h: where an instance stands
//                  oversized.cpp: elements that are too large for the format
#pragma once

#include "v7/cells/cell.h"
#include "v7/cells/shared_cell.h"
