// Named groups of elements and the values that hang on them, and what a drawing makes of them: blocks, references to
// them, hatches and attributes.
//
//   cells          cell.h: a group with components of its own. cell_import.cpp; cell_export.cpp for entities that no
//                  other element can say; region.cpp and hatch_export.cpp: filled areas; store_component.h: OLE objects
//   shared cells   shared_cell_def.h: a definition; shared_cell.h: the instances that place it
//   both           components.h: components into a block, and entities into components
//   tags           tag.h: tag_import.cpp, tag_export.cpp; attribute_export.h: the attributes of block references
#pragma once

#include "v8/cells/cell.h"
#include "v8/cells/shared_cell.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/cells/tag.h"
