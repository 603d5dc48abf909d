// Walks and looks into the symbol tables and layouts of a drawing.
#pragma once

#include <unordered_set>

#include "core/design/color_table.h"
#include "platform/host/database/db_database.h"

class KyDbLayout;

// Opens every record of a table in turn; the first failure ends the walk.
template <class Table, class Record, class Visit>
[[nodiscard]] Status forEachRecord(const KyDbDatabase& drawing, Visit visit, OpenMode mode = OpenMode::Read) {
  const KyDbOpened<Table> table(drawing.symbolTableId(Table::kKind), OpenMode::Read);
  if (!table) return table.status();
  for (auto it = table->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<Record> record(it->recordId(), mode);
    if (!record) return record.status();
    if (Status status = visit(*record); failed(status)) return status;
  }
  return Status::Ok;
}

KyDbObjectId findRecord(const KyDbDatabase& drawing, SymbolTable kind, const KyString& name);  // null without one

// The layers on which something lies, also in blocks and as an attribute.
std::unordered_set<KyDbObjectId> findUsedLayers(const KyDbDatabase& drawing);
std::vector<MsNumberedColor> findUsedColors(const KyDbDatabase& drawing);  // likewise, and those of layers and styles

// That of the current drawing, for write. Close it before the block is filled, which can need blocks of its own.
KyDbOpened<KyDbBlockTable> openBlockTable();
KyDbOpened<KyDbBlockTableRecord> addBlock(const KyString& name);  // an empty one
// One that gets its name when it stays: what is erased takes none from others.
KyDbOpened<KyDbBlockTableRecord> addUnnamedBlock();
[[nodiscard]] Status eraseWithContents(KyDbBlockTableRecord& block);

// What a drawing had in blocks that nobody named, or in none, comes back in such a block too: "*U" and a number. Who
// puts one drawing into another gets the blocks of both, as hosts number these anew. Of two blocks with any other name
// in common only the first would stay.
inline constexpr const wchar_t* kAnonymousBlock = L"*U";
KyDbOpened<KyDbBlockTableRecord> addAnonymousBlock();
[[nodiscard]] Status nameAnonymously(KyDbBlockTableRecord& block);  // one of the current drawing; no table may be open

// "reference|name", as a symbol is called that came with an external reference. False without both halves.
bool splitDependentName(const KyString& dependent, KyString& reference, KyString& name);

// The layers of an external reference's drawing, each with the one that stands for it where that is attached, or null.
template <class Visit>
[[nodiscard]] Status forEachAttachedLayer(const KyDbBlockTableRecord& reference, OpenMode mode, Visit visit) {
  if (!reference.xrefDatabase()) return Status::Ok;
  return forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(*reference.xrefDatabase(), [&](const auto& there) {
    const KyString name = reference.name() + L"|" + there.name();
    const KyDbOpened<KyDbLayerTableRecord> here(findRecord(*reference.database(), SymbolTable::Layer, name), mode);
    visit(there, here.get());
    return Status::Ok;
  });
}

struct MsDrawingLayouts {
  std::vector<KyDbObjectId> layouts;  // that of model space first, the others in the order of their blocks
  bool hasReferences = false;         // external ones
};
// The paper layouts that the test accepts.
[[nodiscard]] Status collectExportLayouts(
    const KyDbDatabase& drawing, const std::function<bool(const KyDbLayout&, const KyDbBlockTableRecord&)>& isWanted,
    MsDrawingLayouts& found);
