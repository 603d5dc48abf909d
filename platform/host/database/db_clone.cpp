#include "platform/host/database/db_clone.h"

#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_underlay.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

// Every drawing has these, and they mean the same everywhere.
bool isShared(const KyDbSymbolTableRecord& record) {
  const KyString& name = record.name();
  if (KyDbLayerTableRecord::cast(&record)) return name == L"0" || name.equalsNoCase(L"Defpoints");
  if (!KyDbLinetypeTableRecord::cast(&record)) return KyDbRegAppTableRecord::cast(&record) != nullptr;
  return name.equalsNoCase(L"ByLayer") || name.equalsNoCase(L"ByBlock") || name.equalsNoCase(L"Continuous");
}

std::vector<KyDbObjectId> drawOrderOf(const KyDbBlockTableRecord& block) {
  KyDbSortentsTable* table = nullptr;
  if (failed(kydbPeek<KyDbBlockTableRecord>(block.objectId())->getSortentsTable(table, OpenMode::Read)))
    return block.entityIds();
  KyDbObjectIdArray ids;
  (void)KyDbOpened<KyDbSortentsTable>(table)->getFullDrawOrder(ids);  // the block is there
  return ids.items();
}

// "block|layer", in the order of the table.
std::vector<const KyDbLayerTableRecord*> dependentLayers(const KyDbBlockTableRecord& block) {
  std::vector<const KyDbLayerTableRecord*> layers;
  for (KyDbObjectId id : kydbPeek<KyDbLayerTable>(block.database()->symbolTableId(SymbolTable::Layer))->recordIds()) {
    const auto* layer = kydbPeek<KyDbLayerTableRecord>(id);
    if (layer && layer->xrefBlock() == block.objectId()) layers.push_back(layer);
  }
  return layers;
}

KyString nameBehindBlock(const KyDbLayerTableRecord& layer, const KyDbBlockTableRecord& block) {
  return layer.name().mid(block.name().length() + 1);
}

std::wstring looksOf(const KyDbBlockTableRecord& block) {
  std::wstring looks;
  for (const KyDbLayerTableRecord* layer : dependentLayers(block)) {
    const auto* linetype = kydbPeek<KyDbSymbolTableRecord>(layer->linetype());
    const bool isOwn = linetype && linetype->xrefBlock().isNull();
    looks += nameBehindBlock(*layer, block).view();
    for (const std::int64_t value :
         {std::int64_t{layer->isOff()}, std::int64_t{layer->isFrozen()}, std::int64_t{layer->isPlottable()},
          std::int64_t{layer->lineWeight()}, std::int64_t{layer->color().color()}}) {
      looks += L'|' + std::to_wstring(value);
    }
    looks += L'|';
    if (isOwn) looks += linetype->name().view();
    looks += L'\n';
  }
  return looks;
}

// A relative name counts from the folder of the drawing that it stands in. Empty when it leads nowhere.
KyString fileBeside(const KyDbDatabase& drawing, const KyString& name) {
  KyString own;
  if (!splitPath(name).drive.isEmpty() || name.startsWith(L"\\") || failed(drawing.getFilename(own))) return {};
  const KyString path = splitPath(fullPath(own)).folderPath() + name;
  return fileExists(path) ? fullPath(path) : KyString();
}

template <class Definition>
void keepFile(const KyDbObject& source, KyDbObject& copy) {
  Definition* definition = Definition::cast(&copy);
  const KyString path = definition ? fileBeside(*source.database(), definition->sourceFileName()) : KyString();
  if (path.isEmpty()) return;
  const bool wasLoaded = definition->isLoaded();
  (void)definition->setSourceFileName(path);  // unloads an image
  if constexpr (requires { definition->loadImage(); }) {
    if (wasLoaded) (void)definition->loadImage();
  }
}

}  // namespace

KyString kydbBoundName(const KyDbSymbolTable& table, const KyString& prefix, const KyString& name) {
  KyString bound;
  for (int number = 0; number == 0 || table.has(bound); ++number)
    bound.format(L"%s$%d$%s", prefix.c_str(), number, name.c_str());
  return bound;
}

KyDbObjectId KyDbCloner::copyOf(KyDbObjectId source) {
  if (auto known = m_copies.find(source); known != m_copies.end()) return known->second;
  const KyDbObject* object = kydbPeek<KyDbObject>(source);
  if (!object || object->database() == &m_target) return object ? source : KyDbObjectId();
  if (const auto* record = KyDbSymbolTableRecord::cast(object)) return copyRecord(*record);
  const auto* dictionary = kydbPeek<KyDbDictionary>(object->ownerId());
  const bool canStandAlone = dictionary && !KyDbLayout::cast(object) && !KyDbGroup::cast(object);
  return m_copies[source] = canStandAlone ? copyEntry(*object, *dictionary) : KyDbObjectId();
}

// Records ------------------------------------------------------------------------------------------------------------

KyString KyDbCloner::nameFor(const KyDbSymbolTableRecord& source, const KyDbSymbolTable& table) {
  const KyString& name = source.name();
  if (name.startsWith(L"*")) {  // an anonymous block keeps its kind and gets a number of its own
    const KyString stem = name.left(std::min(name.findAnyOf(L"0123456789"), name.length()));
    KyString numbered;
    do {
      numbered.format(L"%s%d", stem.c_str(), ++m_anonymous[stem]);
    } while (table.has(numbered));
    return numbered;
  }
  if (m_names == CloneNames::Merged) return name;
  return m_names == CloneNames::Dependent ? m_prefix + L"|" + name : kydbBoundName(table, m_prefix, name);
}

KyDbObjectId KyDbCloner::copyRecord(const KyDbSymbolTableRecord& source) {
  KyDbObjectId& known = m_copies[source.objectId()];
  const auto* shown = KyDbBlockTableRecord::cast(&source);
  const KyDbDatabase* drawing = shown && shown->origin() == KyGePoint3d() ? shown->xrefDatabase() : nullptr;
  const Drawings::key_type look{drawing, drawing ? looksOf(*shown) : std::wstring()};
  if (const auto copied = m_drawings->find(look); copied != m_drawings->end()) return known = copied->second;
  auto* table = kydbPeek<KyDbSymbolTable>(m_target.symbolTableId(kydbPeek<KyDbSymbolTable>(source.ownerId())->kind()));
  const KyString name = isShared(source) ? source.name() : nameFor(source, *table);
  if (succeeded(table->getAt(name, known))) return known;  // merged, or here since an earlier time

  std::unique_ptr<KyDbObject> made = source.copy();
  auto* copy = static_cast<KyDbSymbolTableRecord*>(made.get());
  (void)copy->setName(name);
  copy->setXrefBlock(m_xrefBlock);
  auto* block = KyDbBlockTableRecord::cast(copy);
  if (block) block->setLayout(KyDbObjectId());
  if (failed(table->add(copy, known))) return known = KyDbObjectId();
  const KyDbObjectId id = known;
  if (drawing) m_drawings->emplace(look, id);
  KyDbOpened<KyDbSymbolTableRecord> opened(static_cast<KyDbSymbolTableRecord*>(made.release()));
  copy->visitFields(*this);
  if (const auto outside = m_layersOutside.find(source.objectId()); outside != m_layersOutside.end())
    takeLooks(*outside->second, static_cast<KyDbLayerTableRecord&>(*copy));
  if (block) copyContents(static_cast<const KyDbBlockTableRecord&>(source), *block);
  copyExtension(source, *copy);
  return id;
}

void KyDbCloner::takeLooks(const KyDbLayerTableRecord& from, KyDbLayerTableRecord& copy) {
  copy.setIsOff(from.isOff());
  (void)copy.setIsFrozen(from.isFrozen());  // these take any value of another layer
  copy.setIsPlottable(from.isPlottable());
  copy.setColor(from.color());
  copy.setLineWeight(from.lineWeight());
  const auto* linetype = kydbPeek<KyDbSymbolTableRecord>(from.linetype());
  if (linetype && linetype->xrefBlock().isNull()) (void)copy.setLinetype(m_outside->copyOf(from.linetype()));
}

// An external reference that is loaded becomes an ordinary block, any other stays what it is.
void KyDbCloner::copyContents(const KyDbBlockTableRecord& source, KyDbBlockTableRecord& copy) {
  if (const KyDbDatabase* external = source.xrefDatabase()) {
    KyDbCloner inner(m_target, source.name(), m_names, m_xrefBlock);
    inner.shareDrawings(m_drawings);
    inner.m_outside = this;
    const auto* layers = kydbPeek<KyDbSymbolTable>(external->symbolTableId(SymbolTable::Layer));
    for (const KyDbLayerTableRecord* layer : dependentLayers(source)) {
      if (KyDbObjectId id; succeeded(layers->getAt(nameBehindBlock(*layer, source), id)))
        inner.m_layersOutside.emplace(id, layer);
    }
    inner.copyEntities(*kydbPeek<KyDbBlockTableRecord>(external->modelSpaceId()), copy);
    copy.clearXrefFlags();
  } else {
    copyEntities(source, copy);
  }
}

void KyDbCloner::copyEntities(const KyDbBlockTableRecord& from, KyDbBlockTableRecord& to) {
  std::vector<std::pair<const KyDbEntity*, KyDbOpened<KyDbEntity>>> copies;
  for (KyDbObjectId id : drawOrderOf(from)) {
    const auto* entity = kydbPeek<KyDbEntity>(id);
    if (!entity) continue;
    std::unique_ptr<KyDbObject> made = entity->copy();
    auto* copy = static_cast<KyDbEntity*>(made.get());
    if (failed(to.appendKyDbEntity(m_copies[id], copy))) continue;
    (void)made.release();  // the block has it
    copies.emplace_back(entity, KyDbOpened<KyDbEntity>(copy));
  }
  for (auto& [source, copy] : copies) {  // now that entities can find each other
    copy->visitFields(*this);
    copyExtension(*source, *copy);
  }
}

// Dictionaries -------------------------------------------------------------------------------------------------------

void KyDbCloner::copyExtension(const KyDbObject& source, KyDbObject& copy) {
  if (const auto* from = kydbPeek<KyDbDictionary>(source.extensionDictionaryId()))
    copyEntries(*from, *kydbPeek<KyDbDictionary>(copy.extensionDictionaryId(true)));
}

void KyDbCloner::copyEntries(const KyDbDictionary& from, KyDbDictionary& to) {
  for (const KyDbDictionary::Entry& entry : from.entries()) {
    const auto* source = kydbPeek<KyDbObject>(entry.id);
    KyDbOpened<KyDbObject> copy = to.setAt(entry.name, source->copy());
    if (!copy) continue;
    m_copies[entry.id] = copy->objectId();
    const auto* inner = KyDbDictionary::cast(source);
    if (inner)
      copyEntries(*inner, static_cast<KyDbDictionary&>(*copy));
    else
      copy->visitFields(*this);
    copyExtension(*source, *copy);
  }
}

// The dictionary that stands at the same place of the target, null outside the named objects.
KyDbDictionary* KyDbCloner::dictionaryFor(const KyDbDictionary& source) {
  if (source.objectId() == source.database()->namedObjectsId())
    return kydbPeek<KyDbDictionary>(m_target.namedObjectsId());
  const auto* parent = kydbPeek<KyDbDictionary>(source.ownerId());
  KyDbDictionary* place = parent ? dictionaryFor(*parent) : nullptr;
  KyString name;
  if (!place || failed(parent->nameAt(source.objectId(), name))) return nullptr;
  KyDbObjectId id;
  if (failed(place->getAt(name, id))) id = place->setAt(name, std::make_unique<KyDbDictionary>())->objectId();
  return kydbPeek<KyDbDictionary>(id);
}

KyDbObjectId KyDbCloner::copyEntry(const KyDbObject& source, const KyDbDictionary& from) {
  KyDbDictionary* to = dictionaryFor(from);
  KyString name;
  if (!to || failed(from.nameAt(source.objectId(), name))) return KyDbObjectId();
  KyDbObjectId known;
  if (m_names == CloneNames::Merged && succeeded(to->getAt(name, known))) return known;
  const KyString wished = name;
  for (int number = 0; to->has(name); ++number) name.format(L"%s$%d$%s", m_prefix.c_str(), number, wished.c_str());
  KyDbOpened<KyDbObject> copy = to->setAt(name, source.copy());
  if (!copy) return KyDbObjectId();
  m_copies[source.objectId()] = copy->objectId();
  if (auto* style = KyDbMlineStyle::cast(copy.get())) style->setName(name);
  keepFile<KyDbRasterImageDef>(source, *copy);
  keepFile<KyDbUnderlayDefinition>(source, *copy);
  copy->visitFields(*this);
  copyExtension(source, *copy);
  return copy->objectId();
}
