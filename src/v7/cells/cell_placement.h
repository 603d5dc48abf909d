// What cells and shared cells have in common where they stand in a drawing.
#pragma once

#include "v7/element/graphic_element.h"

class KyDbAttributeDefinition;
class KyDbBlockReference;

// Where references are bound into the drawing, cells shrink to points: at the origin, in UORs, with the cell's normal.
[[nodiscard]] Status makeV7CellPoint(MsV7GrElement& element, const KyGePoint3d& origin, const KyGeMatrix3d& transform,
                                     std::unique_ptr<KyDbObject>& point);

// The attribute that a definition gives a reference, with that value. Constant definitions show by themselves.
[[nodiscard]] Status appendAttribute(const KyDbAttributeDefinition& definition, const KyString& value,
                                     KyDbBlockReference& reference);
// Tags within a shared cell definition only say what an instance can have: its attributes are empty until its own tags
// come.
[[nodiscard]] Status appendEmptyAttributes(KyDbObjectId block, KyDbBlockReference& reference);
