// What cells and shared cells have in common where they stand in a drawing.
#pragma once

#include "v7/file/graphic_element.h"

class KyDbBlockReference;

// Where references are bound into the drawing, cells shrink to points: at the origin, in UORs, with the cell's normal.
[[nodiscard]] Status makeV7CellPoint(MsV7GrElement& element, const KyGePoint3d& origin, const KyGeMatrix3d& transform,
                                     std::unique_ptr<KyDbObject>& point);

// One attribute for each definition in the block. Tags within a cell are values. Those within a shared cell definition
// only say what an instance can have: its attributes are empty until its own tags come.
enum class AttributeValues : bool { Empty, OfDefinitions };
[[nodiscard]] Status appendBlockAttributes(KyDbObjectId block, KyDbBlockReference& reference, AttributeValues values);
