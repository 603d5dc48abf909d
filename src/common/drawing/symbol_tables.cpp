#include "common/drawing/symbol_tables.h"

#include <algorithm>

#include "core/session/trans_context.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"

KyDbObjectId findRecord(const KyDbDatabase& drawing, SymbolTable kind, const KyString& name) {
  KyDbObjectId id;
  if (const auto* table = kydbPeek<KyDbSymbolTable>(drawing.symbolTableId(kind))) (void)table->getAt(name, id);
  return id;
}

std::unordered_set<KyDbObjectId> findUsedLayers(const KyDbDatabase& drawing) {
  std::unordered_set<KyDbObjectId> used;
  const auto add = [&](KyDbObjectId id) {
    if (const auto* entity = kydbPeek<KyDbEntity>(id)) used.insert(entity->layer());
  };
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, [&](const KyDbBlockTableRecord& block) {
    for (const KyDbObjectId id : block.entityIds()) {
      add(id);
      const auto* reference = kydbPeek<KyDbBlockReference>(id);
      if (reference) std::ranges::for_each(reference->attributeIds(), add);
    }
    return Status::Ok;
  });
  return used;
}

KyDbOpened<KyDbBlockTable> openBlockTable() {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return KyDbOpened<KyDbBlockTable>(Status::Busy);
  return {drawing->symbolTableId(SymbolTable::Block), OpenMode::Write};
}

KyDbOpened<KyDbBlockTableRecord> addBlock(const KyString& name) {
  auto block = std::make_unique<KyDbBlockTableRecord>();
  if (Status status = block->setName(name); failed(status)) return KyDbOpened<KyDbBlockTableRecord>(status);
  const KyDbOpened<KyDbBlockTable> table = openBlockTable();
  return table ? table->add(std::move(block)) : KyDbOpened<KyDbBlockTableRecord>(table.status());
}

KyDbOpened<KyDbBlockTableRecord> addUnnamedBlock() {
  const KyDbOpened<KyDbBlockTable> table = openBlockTable();
  return table ? table->add(std::make_unique<KyDbBlockTableRecord>())
               : KyDbOpened<KyDbBlockTableRecord>(table.status());
}

Status eraseWithContents(KyDbBlockTableRecord& block) {
  for (const KyDbObjectId id : block.entityIds()) {
    const KyDbOpened<KyDbObject> entity(id, OpenMode::Write);
    if (!entity) return entity.status();
    if (Status status = entity->erase(); failed(status)) return status;
  }
  return block.erase();
}

KyDbOpened<KyDbBlockTableRecord> addAnonymousBlock() {
  KyDbOpened<KyDbBlockTableRecord> added = addUnnamedBlock();
  if (!added) return added;
  const Status status = nameAnonymously(*added);
  return failed(status) ? KyDbOpened<KyDbBlockTableRecord>(status) : std::move(added);
}

// The handle is a number that hardly any other block has.
Status nameAnonymously(KyDbBlockTableRecord& block) {
  KyString name;
  for (std::uint64_t number = block.objectId().handle();
       name.isEmpty() || !findRecord(*block.database(), SymbolTable::Block, name).isNull(); ++number)
    name = kAnonymousBlock + std::to_wstring(number);
  return block.setName(name);
}

bool splitDependentName(const KyString& dependent, KyString& reference, KyString& name) {
  const std::size_t bar = dependent.find(L"|");
  if (bar == KyString::npos || bar == 0 || bar + 1 == dependent.length()) return false;
  reference = dependent.left(bar);
  name = dependent.mid(bar + 1);
  return true;
}

Status collectExportLayouts(const KyDbDatabase& drawing,
                            const std::function<bool(const KyDbLayout&, const KyDbBlockTableRecord&)>& isWanted,
                            MsDrawingLayouts& found) {
  found = {};
  return forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, [&](const KyDbBlockTableRecord& block) {
    found.hasReferences |= block.isFromExternalReference() || block.isFromOverlayReference();
    if (!block.isLayout()) return Status::Ok;
    const KyDbOpened<KyDbLayout> layout(block.layout(), OpenMode::Read);
    if (!layout) return layout.status() == Status::OtherClass ? Status::NullObject : layout.status();
    if (layout->modelType()) {
      found.layouts.insert(found.layouts.begin(), block.layout());
    } else if (isWanted(*layout, block)) {
      found.layouts.push_back(block.layout());
    }
    return Status::Ok;
  });
}
