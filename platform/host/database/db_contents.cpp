// What every drawing holds: made for a new one, completed for one that was read.
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"

namespace {

// Adds an object that the caller goes on with by its id.
template <class T>
KyDbObjectId addClosed(KyDbDatabase& database, std::unique_ptr<T> object, KyDbObjectId owner = KyDbObjectId()) {
  KyDbObjectId id;
  (void)database.addObject(object.get(), id, owner);  // a new object is never refused
  (void)object.release()->close();
  return id;
}

template <class Record>
KyDbObjectId findOrAddRecord(KyDbObjectId tableId, const wchar_t* name) {
  auto* table = kydbPeek<KyDbSymbolTable>(tableId);
  KyDbObjectId id;
  if (succeeded(table->getAt(name, id))) return id;
  auto record = std::make_unique<Record>();
  (void)record->setName(name);
  return table->add(std::move(record))->objectId();
}

KyString freeName(const KyDbDictionary& dictionary, const KyString& wished) {
  KyString name = wished;
  for (int number = 2; dictionary.has(name); ++number) name.format(L"%s (%d)", wished.c_str(), number);
  return name;
}

template <class T>
KyDbObjectId findOrAddEntry(KyDbObjectId dictionaryId, const wchar_t* name) {
  auto* dictionary = kydbPeek<KyDbDictionary>(dictionaryId);
  KyDbObjectId id;
  if (succeeded(dictionary->getAt(name, id))) {
    const auto* known = kydbPeek<T>(id);
    if (known && known->ownerId() == dictionaryId) return id;
    (void)dictionary->setName(name, freeName(*dictionary, name));  // something else: it stays, under another name
  }
  return dictionary->setAt(name, std::make_unique<T>())->objectId();
}

void makeStandardMlineStyle(KyDbObjectId styleId, KyDbObjectId byLayerLinetype) {
  auto* style = kydbPeek<KyDbMlineStyle>(styleId);
  if (!style->name().isEmpty()) return;
  style->setName(L"Standard");
  for (double offset : {0.5, -0.5}) (void)style->addElement(offset, KyCmColor(), byLayerLinetype);
}

// A block and its layout name each other. What names no layout, or that of another block, is a plain block.
void matchLayouts(const KyDbSymbolTable& blocks) {
  for (KyDbObjectId id : blocks.recordIds()) {
    auto* block = kydbPeek<KyDbBlockTableRecord>(id);
    auto* layout = kydbPeek<KyDbLayout>(block->layout());
    const auto* shown = layout ? kydbPeek<KyDbBlockTableRecord>(layout->blockRecord()) : nullptr;
    if (layout && (!shown || shown->layout() != block->layout())) {
      layout->setBlockRecord(id);
      shown = block;
    }
    if (shown != block) block->setLayout({});
  }
}

// Each space has a layout; the layout's name is a wish.
void giveLayout(KyDbDatabase& database, KyDbObjectId blockId, const KyString& wishedName, int tabOrder) {
  auto* block = kydbPeek<KyDbBlockTableRecord>(blockId);
  if (kydbPeek<KyDbLayout>(block->layout())) return;
  auto* layouts = kydbPeek<KyDbDictionary>(database.layoutDictionaryId());
  const KyString name = freeName(*layouts, wishedName);
  auto layout = layouts->setAt(name, std::make_unique<KyDbLayout>());
  layout->setName(name);
  layout->setBlockRecord(blockId);
  layout->setTabOrder(tabOrder);
  block->setLayout(layout->objectId());
}

}  // namespace

void KyDbDatabase::makeContents() {
  (void)setInsunits(0);  // nobody has said yet what it counts in
  completeContents();
  // A drawing can do without its second sheet, so reading a file doesn't bring it back.
  const KyDbObjectId blocks = symbolTableId(SymbolTable::Block);
  giveLayout(*this, findOrAddRecord<KyDbBlockTableRecord>(blocks, L"*Paper_Space0"), L"Layout2", 2);
}

void KyDbDatabase::completeContents() {
  auto table = [this]<class Table>(std::unique_ptr<Table> made) {
    KyDbObjectId& id = m_tables[static_cast<std::size_t>(Table::kKind)];
    if (!kydbPeek<Table>(id)) id = addClosed(*this, std::move(made));
    return id;
  };
  const KyDbObjectId blocks = table(std::make_unique<KyDbBlockTable>());
  const KyDbObjectId layers = table(std::make_unique<KyDbLayerTable>());
  const KyDbObjectId linetypes = table(std::make_unique<KyDbLinetypeTable>());
  const KyDbObjectId textStyles = table(std::make_unique<KyDbTextStyleTable>());
  const KyDbObjectId dimStyles = table(std::make_unique<KyDbDimStyleTable>());
  table(std::make_unique<KyDbViewTable>());
  const KyDbObjectId viewports = table(std::make_unique<KyDbViewportTable>());
  table(std::make_unique<KyDbUCSTable>());
  table(std::make_unique<KyDbRegAppTable>());

  if (!kydbPeek<KyDbDictionary>(m_namedObjects)) m_namedObjects = addClosed(*this, std::make_unique<KyDbDictionary>());
  m_groups = findOrAddEntry<KyDbDictionary>(m_namedObjects, L"Groups");
  m_mlineStyles = findOrAddEntry<KyDbDictionary>(m_namedObjects, L"MlineStyles");
  m_layouts = findOrAddEntry<KyDbDictionary>(m_namedObjects, L"Layouts");

  m_byLayer = findOrAddRecord<KyDbLinetypeTableRecord>(linetypes, L"ByLayer");
  m_byBlock = findOrAddRecord<KyDbLinetypeTableRecord>(linetypes, L"ByBlock");
  m_continuous = findOrAddRecord<KyDbLinetypeTableRecord>(linetypes, L"Continuous");
  m_layerZero = findOrAddRecord<KyDbLayerTableRecord>(layers, L"0");
  const KyDbObjectId textStyle = findOrAddRecord<KyDbTextStyleTableRecord>(textStyles, L"Standard");
  const KyDbObjectId dimStyle = findOrAddRecord<KyDbDimStyleTableRecord>(dimStyles, L"Standard");
  const KyDbObjectId mlineStyle = findOrAddEntry<KyDbMlineStyle>(m_mlineStyles, L"Standard");
  makeStandardMlineStyle(mlineStyle, m_byLayer);
  findOrAddRecord<KyDbViewportTableRecord>(viewports, L"*Active");

  m_modelSpace = findOrAddRecord<KyDbBlockTableRecord>(blocks, L"*Model_Space");
  matchLayouts(*kydbPeek<KyDbBlockTable>(blocks));
  giveLayout(*this, m_modelSpace, L"Model", 0);
  giveLayout(*this, findOrAddRecord<KyDbBlockTableRecord>(blocks, L"*Paper_Space"), L"Layout1", 1);

  auto keepOrSet = []<class T>(KyDbObjectId& id, KyDbObjectId standard, T*) {
    if (!kydbPeek<T>(id)) id = standard;
  };
  keepOrSet(m_currentSpace, m_modelSpace, static_cast<KyDbBlockTableRecord*>(nullptr));
  keepOrSet(m_clayer, m_layerZero, static_cast<KyDbLayerTableRecord*>(nullptr));
  keepOrSet(m_celtype, m_byLayer, static_cast<KyDbLinetypeTableRecord*>(nullptr));
  keepOrSet(m_textstyle, textStyle, static_cast<KyDbTextStyleTableRecord*>(nullptr));
  keepOrSet(m_dimstyle, dimStyle, static_cast<KyDbDimStyleTableRecord*>(nullptr));
  keepOrSet(m_cmlstyleID, mlineStyle, static_cast<KyDbMlineStyle*>(nullptr));
}
