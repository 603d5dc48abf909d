// The order in which the entities of a layout go into a design file, and in which those of an import are drawn.
#pragma once

#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;
class KyDbEntity;
class KyDbLayout;

// Draw order. On paper the sheet itself, which is the viewport of the lowest number, comes before everything else.
enum class SpaceKind : bool { Model, Paper };
[[nodiscard]] Status collectExportOrder(KyDbBlockTableRecord& block, SpaceKind space, KyDbObjectIdArray& ids);

// The entities of a layout in that order, open for reading, each with its place in it; the first failure ends the walk.
// A list that is not empty names the only ones wanted besides the sheet itself, in the drawing or in the one that it is
// a copy of. DGN underlays are left out when the translation setup says so.
using MsEntityVisitor = std::function<Status(KyDbOpened<KyDbEntity>& entity, std::uint32_t position)>;
[[nodiscard]] Status forEachEntityToExport(const KyDbLayout& layout, const KyDbObjectIdArray* onlyThese,
                                           const MsEntityVisitor& visit);

// The first of these new entities is drawn first, whether the block is a layout or the contents of a cell; the others
// keep their places. While that is the order of appending the block needs no table for it.
void setDrawOrder(KyDbBlockTableRecord& block, KyDbObjectIdArray ids);
