#include "common/drawing/symbol_tables.h"

#include <algorithm>
#include <functional>
#include <set>

#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"

KyDbObjectId findRecord(const KyDbDatabase& drawing, SymbolTable kind, const KyString& name) {
  KyDbObjectId id;
  if (const auto* table = kydbPeek<KyDbSymbolTable>(drawing.symbolTableId(kind))) (void)table->getAt(name, id);
  return id;
}

namespace {

// With those of all blocks, and attributes.
template <class Visit>
void forEachEntity(const KyDbDatabase& drawing, Visit visit) {
  const auto visitOne = [&](KyDbObjectId id) {
    if (const auto* entity = kydbPeek<KyDbEntity>(id)) visit(*entity);
  };
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, [&](const KyDbBlockTableRecord& block) {
    for (const KyDbObjectId id : block.entityIds()) {
      visitOne(id);
      const auto* reference = kydbPeek<KyDbBlockReference>(id);
      if (reference) std::ranges::for_each(reference->attributeIds(), visitOne);
    }
    return Status::Ok;
  });
}

}  // namespace

std::unordered_set<KyDbObjectId> findUsedLayers(const KyDbDatabase& drawing) {
  std::unordered_set<KyDbObjectId> used;
  forEachEntity(drawing, [&](const KyDbEntity& entity) { used.insert(entity.layer()); });
  return used;
}

std::vector<MsNumberedColor> findUsedColors(const KyDbDatabase& drawing) {
  std::set<std::uint32_t, std::greater<>> used;  // colours by number go before true ones
  forEachEntity(drawing, [&](const KyDbEntity& entity) { used.insert(entity.color().color()); });
  (void)forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(
      drawing, [&](const KyDbLayerTableRecord& layer) { return used.insert(layer.color().color()), Status::Ok; });
  std::vector<MsNumberedColor> colors;
  for (const std::uint32_t packed : used) {
    KyCmColor color;
    color.setPacked(packed);
    const bool isNumber = color.colorMethod() == ColorMethod::Index;
    if (!isNumber && color.colorMethod() != ColorMethod::TrueColor) continue;
    MsNumberedColor& one = colors.emplace_back();
    if (isNumber) one.number = static_cast<std::uint8_t>(color.colorIndex());
    getDwgColorRgb(color, one.rgb.red, one.rgb.green, one.rgb.blue);
  }
  return colors;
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
