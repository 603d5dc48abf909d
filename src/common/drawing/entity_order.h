// The order in which the entities of a layout go into a design file.
#pragma once

#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;

// Draw order. On paper the sheet itself, which is the viewport of the lowest number, comes before everything else.
enum class SpaceKind : bool { Model, Paper };
[[nodiscard]] Status collectExportOrder(KyDbBlockTableRecord& block, SpaceKind space, KyDbObjectIdArray& ids);
