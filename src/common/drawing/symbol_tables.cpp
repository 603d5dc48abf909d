/*
 * Finds, adds and erases records in the symbol tables of a drawing, and gathers the layers,
 * colours and layouts in use. findUsedLayers and findUsedColors share the walk of forEachEntity.
 * New blocks go into the current drawing through openBlockTable, and addAnonymousBlock names its
 * block after adding it. The opened results carry a status, so a caller must test them before
 * using the record.
 */
#include "common/drawing/symbol_tables.h"

#include <algorithm>
#include <cwchar>
#include <functional>
#include <set>

#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_field_walk.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"

// The status of getAt is dropped; a caller such as nameAnonymously tells by a null id that the
// name is free.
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
    if (auto* entity = kydbPeek<KyDbEntity>(id)) visit(*entity);
  };
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, [&](const KyDbBlockTableRecord& block) {
    for (const KyDbObjectId id : block.entityIds()) {
      visitOne(id);
      const auto* reference = kydbPeek<KyDbBlockReference>(id);
      // Attributes belong to the insert and not to the block's own list, so they are visited from
      // here.
      if (reference) std::ranges::for_each(reference->attributeIds(), visitOne);
    }
    return Status::Ok;
  });
}

}  // namespace

// Counts only layers on which entities lie; the current layer is missing if nothing lies there.
std::unordered_set<KyDbObjectId> findUsedLayers(const KyDbDatabase& drawing) {
  std::unordered_set<KyDbObjectId> used;
  forEachEntity(drawing, [&](const KyDbEntity& entity) { used.insert(entity.layer()); });
  return used;
}

namespace {

// Whatever holds one: styles, entities and what they consist of, and the codes of paragraphs.
class ColorFinder final : public KyDbFieldWalk {
 public:
  void add(const KyCmColor& color) { m_found.insert(color.color()); }
  std::vector<MsNumberedColor> colors() const {
    std::vector<MsNumberedColor> colors;
    // Colours for which numberedColorOf gives nothing are dropped; the set has already removed
    // duplicates.
    for (const std::uint32_t packed : m_found)
      if (const auto color = numberedColorOf(KyCmEntityColor(packed))) colors.push_back(*color);
    return colors;
  }

  using KyDbFieldWalk::field;
  void field(const char*, KyString& text) override {  // "\C30;" and, with red in the low byte, "\c65280;"
    for (std::size_t at = text.find(L"\\"); at != KyString::npos; at = text.find(L"\\", at + 1)) {
      // The text ends with a zero, so for a backslash at its very end this reads that zero and
      // goes on.
      const wchar_t* code = text.c_str() + at + 1;
      if (*code != L'C' && *code != L'c') continue;
      // Reading stops at the first character that is no digit, here the semicolon.
      const unsigned long value = std::wcstoul(code + 1, nullptr, 10);
      const auto byteAt = [&](int shift) { return static_cast<std::uint8_t>(value >> shift); };
      // 65280 is 0xFF00: the low byte, red, is 0 and the next, green, is 255, so "\c65280;" is
      // pure green.
      add(*code == L'C' ? KyCmColor::fromIndex(static_cast<std::uint16_t>(value))
                        : KyCmColor::fromRgb(byteAt(0), byteAt(8), byteAt(16)));
    }
  }
  void field(const char*, KyCmColor& color) override { add(color); }

 private:
  std::set<std::uint32_t, std::greater<>> m_found;  // colours by number go before true ones
};

}  // namespace

std::vector<MsNumberedColor> findUsedColors(const KyDbDatabase& drawing) {
  ColorFinder finder;
  // visitFields is followed by Ok to give forEachRecord the status it expects; forEachEntity
  // ignores it.
  const auto visit = [&](KyDbObject& object) { return object.visitFields(finder), Status::Ok; };
  // The current colour counts as used even if nothing is drawn in it yet.
  finder.add(drawing.cecolor());
  forEachEntity(drawing, visit);
  (void)forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(drawing, visit);
  (void)forEachRecord<KyDbDimStyleTable, KyDbDimStyleTableRecord>(drawing, visit);
  // Multiline styles lie in a dictionary and not in a symbol table, so they need a loop of their
  // own.
  if (const auto* styles = kydbPeek<KyDbDictionary>(drawing.mlineStyleDictionaryId())) {
    for (const KyDbDictionary::Entry& entry : styles->entries())
      if (auto* style = kydbPeek<KyDbMlineStyle>(entry.id)) visit(*style);
  }
  return finder.colors();
}

KyDbOpened<KyDbBlockTable> openBlockTable() {
  const KyDbDatabase* drawing = currentDwgDatabase();
  // Busy stands for the lack of a current drawing; addBlock and addUnnamedBlock pass it on to
  // their callers.
  if (!drawing) return KyDbOpened<KyDbBlockTable>(Status::Busy);
  return {drawing->symbolTableId(SymbolTable::Block), OpenMode::Write};
}

KyDbOpened<KyDbBlockTableRecord> addBlock(const KyString& name) {
  auto block = std::make_unique<KyDbBlockTableRecord>();
  // Named before it joins the table, so a name that is refused leaves the drawing unchanged.
  if (Status status = block->setName(name); failed(status)) return KyDbOpened<KyDbBlockTableRecord>(status);
  const KyDbOpened<KyDbBlockTable> table = openBlockTable();
  return table ? table->add(std::move(block)) : KyDbOpened<KyDbBlockTableRecord>(table.status());
}

KyDbOpened<KyDbBlockTableRecord> addUnnamedBlock() {
  const KyDbOpened<KyDbBlockTable> table = openBlockTable();
  return table ? table->add(std::make_unique<KyDbBlockTableRecord>())
               : KyDbOpened<KyDbBlockTableRecord>(table.status());
}

// The contents go first and the block last. An entity that cannot be opened or erased ends this
// early: those before it are gone, the block is still there.
Status eraseWithContents(KyDbBlockTableRecord& block) {
  for (const KyDbObjectId id : block.entityIds()) {
    const KyDbOpened<KyDbObject> entity(id, OpenMode::Write);
    if (entity.status() == Status::ObjectErased) continue;  // a fill that became a mask
    if (!entity) return entity.status();
    if (Status status = entity->erase(); failed(status)) return status;
  }
  return block.erase();
}

KyDbOpened<KyDbBlockTableRecord> addAnonymousBlock() {
  // Added first and named second, because the name is made from the handle that the record has in
  // the drawing.
  KyDbOpened<KyDbBlockTableRecord> added = addUnnamedBlock();
  if (!added) return added;
  const Status status = nameAnonymously(*added);
  return failed(status) ? KyDbOpened<KyDbBlockTableRecord>(status) : std::move(added);
}

// The handle is a number that hardly any other block has.
Status nameAnonymously(KyDbBlockTableRecord& block) {
  KyString name;
  // The empty name forces the first round. For handle 500 the number 500 is tried, then 501 if a
  // block has that name, and so on.
  for (std::uint64_t number = block.objectId().handle();
       name.isEmpty() || !findRecord(*block.database(), SymbolTable::Block, name).isNull(); ++number)
    name = kAnonymousBlock + std::to_wstring(number);
  return block.setName(name);
}

bool splitDependentName(const KyString& dependent, KyString& reference, KyString& name) {
  const std::size_t bar = dependent.find(L"|");
  // Both sides need a character: "plan|wall" gives "plan" and "wall", while "|wall" and "plan|"
  // are refused and leave the results untouched.
  if (bar == KyString::npos || bar == 0 || bar + 1 == dependent.length()) return false;
  reference = dependent.left(bar);
  name = dependent.mid(bar + 1);
  return true;
}

Status collectExportLayouts(const KyDbDatabase& drawing,
                            const std::function<bool(const KyDbLayout&, const KyDbBlockTableRecord&)>& isWanted,
                            MsDrawingLayouts& found) {
  // Emptied first, so that nothing from an earlier call remains.
  found = {};
  return forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, [&](const KyDbBlockTableRecord& block) {
    // Noted before the test for a layout, which ends the visit for other blocks, those of
    // references among them.
    found.hasReferences |= block.isFromExternalReference() || block.isFromOverlayReference();
    if (!block.isLayout()) return Status::Ok;
    const KyDbOpened<KyDbLayout> layout(block.layout(), OpenMode::Read);
    // An id that leads to an object of another class is reported as NullObject; other failures
    // pass through unchanged.
    if (!layout) return layout.status() == Status::OtherClass ? Status::NullObject : layout.status();
    if (layout->modelType()) {
      // The model's layout goes to the front without isWanted being asked; the others follow in
      // the order in which they are met.
      found.layouts.insert(found.layouts.begin(), block.layout());
    } else if (isWanted(*layout, block)) {
      found.layouts.push_back(block.layout());
    }
    return Status::Ok;
  });
}
