/*
 * Walks the symbol tables and two dictionaries of a drawing and reports names with their ids to a
 * visitor, and answers small questions about default symbols, hidden layers and cached ids. One
 * helper opens tables and another dictionaries, and both pass the first failure up, which ends the
 * whole walk. Blocks are the nested case: a block is reported first and then searched for
 * attribute tags. Names reported before a failure aren't taken back, so a caller must check the
 * status before relying on them.
 */
#include "core/session/drawing_symbols.h"

#include "core/session/trans_context.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/database/db_database.h"

namespace {

template <class Visit>
Status forEachRecord(const KyDbDatabase& drawing, SymbolTable kind, Visit visit) {
  KyDbOpened<KyDbSymbolTable> table(drawing.symbolTableId(kind), OpenMode::Read);
  if (!table) return table.status();
  for (auto at = table->newIterator(); !at->done(); at->step()) {
    KyDbOpened<KyDbSymbolTableRecord> record(at->recordId(), OpenMode::Read);
    if (!record) return record.status();
    if (Status status = visit(*record); failed(status)) return status;
  }
  return Status::Ok;
}

template <class T>
Status visitDictionary(KyDbObjectId id, HostSymbol kind, const HostSymbolVisitor& visit) {
  KyDbOpened<KyDbDictionary> dictionary(id, OpenMode::Read);
  if (!dictionary) return dictionary.status();
  for (const KyDbDictionary::Entry& entry : dictionary->entries()) {
    KyDbOpened<T> object(entry.id, OpenMode::Read);
    // An entry of another class than T is passed over and the walk goes on; any other failure to
    // open ends it.
    if (object) {
      visit(kind, entry.name, entry.id);
    } else if (object.status() != Status::OtherClass) {
      return object.status();
    }
  }
  return Status::Ok;
}

// Layouts hold attributes, other blocks the definitions of theirs.
Status visitTags(const KyDbBlockTableRecord& block, const HostSymbolVisitor& visit) {
  const bool isLayout = block.isLayout();
  // Spares the walk through blocks without definitions; a layout is walked in any case.
  if (!isLayout && !block.hasAttributeDefinitions()) return Status::Ok;
  for (auto at = block.newIterator(); !at->done(); at->step()) {
    KyDbOpened<KyDbEntity> entity(at->entityId(), OpenMode::Read);
    if (!entity) return entity.status();
    // The class has to match exactly, and a definition lying in a layout isn't reported, nor an
    // attribute inside another block.
    if (isLayout && entity->isA() == KyDbAttribute::desc()) {
      visit(HostSymbol::AttributeTag, KyDbAttribute::cast(entity.get())->tag(), at->entityId());
    } else if (!isLayout && entity->isA() == KyDbAttributeDefinition::desc()) {
      visit(HostSymbol::AttributeTag, KyDbAttributeDefinition::cast(entity.get())->tag(), at->entityId());
    }
  }
  return Status::Ok;
}

}  // namespace

Status visitDrawingSymbols(const KyDbDatabase& drawing, const HostSymbolVisitor& visit) {
  auto visitTable = [&](SymbolTable table, HostSymbol kind) {
    return forEachRecord(drawing, table, [&](const KyDbSymbolTableRecord& record) {
      visit(kind, record.name(), record.objectId());
      // The cast holds because the Block kind is only passed together with the block table.
      return kind == HostSymbol::Block ? visitTags(static_cast<const KyDbBlockTableRecord&>(record), visit)
                                       : Status::Ok;
    });
  };
  Status status = visitTable(SymbolTable::TextStyle, HostSymbol::TextStyle);
  if (succeeded(status)) status = visitTable(SymbolTable::DimStyle, HostSymbol::DimStyle);
  if (succeeded(status)) status = visitTable(SymbolTable::Layer, HostSymbol::Layer);
  if (succeeded(status)) status = visitTable(SymbolTable::Linetype, HostSymbol::Linetype);
  if (succeeded(status)) {
    status = visitDictionary<KyDbMlineStyle>(drawing.mlineStyleDictionaryId(), HostSymbol::MLineStyle, visit);
  }
  if (succeeded(status)) {
    status = visitDictionary<KyDbGroup>(drawing.groupDictionaryId(), HostSymbol::Group, visit);
  }
  if (succeeded(status)) status = visitTable(SymbolTable::Block, HostSymbol::Block);
  if (succeeded(status)) status = visitTable(SymbolTable::View, HostSymbol::View);
  if (succeeded(status)) status = visitTable(SymbolTable::Ucs, HostSymbol::Ucs);
  if (succeeded(status)) status = visitTable(SymbolTable::RegApp, HostSymbol::RegApp);
  return status;
}

bool isDefaultSymbol(HostSymbol kind, const KyString& name) {
  if (kind == HostSymbol::Layer) return name == L"0";
  const bool isStyle = kind == HostSymbol::TextStyle || kind == HostSymbol::DimStyle || kind == HostSymbol::MLineStyle;
  return isStyle && name.equalsNoCase(L"Standard");
}

bool isHidden(const KyDbLayerTableRecord& layer) { return layer.isOff() || layer.isFrozen(); }

bool isOnHiddenLayer(const KyDbEntity& entity) {
  // A layer that yields no record here counts as visible.
  const auto* layer = kydbPeek<KyDbLayerTableRecord>(entity.layer());
  return layer && isHidden(*layer);
}

KyDbObjectId cachedSymbolId(KyDbObjectId& id, KyDbObjectId (KyDbDatabase::*find)() const) {
  // If nothing is found the id stays null and the next call searches again. An id once found is
  // returned without a look at the current drawing, so one cache must serve one drawing only.
  const KyDbDatabase* drawing = id.isNull() ? currentDwgDatabase() : nullptr;
  if (drawing) id = (drawing->*find)();
  return id;
}
