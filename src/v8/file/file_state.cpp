// What conversions record in the file's translation state, and what they ask it.
#include "core/session/drawing_symbols.h"
#include "core/session/name_maps.h"
#include "platform/host/database/db_database.h"
#include "util/maps.h"
#include "v8/file/trans_state.h"

namespace {

// Holds what a conversion learns, such as which host objects an element became and which layers,
// styles and blocks stand for which DGN items, so that later steps can ask for it. Everything lies
// in m_state, which can be reset, or set aside with snapshotTransState and put back with
// restoreTransState around another conversion. Elements that wait for others are listed there too,
// and those the state owns must leave the registry before they are destroyed. Most lookups report
// a missing entry by false, a null id or an empty optional.
struct Snapshot final : MsTransStateSnapshot {
  MsTransRecords records;
  MsTransBelongings belongings;
  MsModel* activeModel = nullptr;
  MsModel::CallbackState modelState;
};

// The direction's own value is the index into the pairs of name maps, so its enumerators must stay
// within their size.
std::size_t indexOf(TransDirection direction) { return static_cast<std::size_t>(direction); }

}  // namespace

void MsDatabase::resetTransState() {
  // Must come before the state is replaced: the registry holds plain pointers to the owned
  // elements, which would outlive them.
  clearPendingElements();
  *m_state = MsTransState();  // in its old place: a context that ends without memory resets it too
  m_activeModel = nullptr;
}

std::unique_ptr<MsTransStateSnapshot> MsDatabase::snapshotTransState() {
  auto snapshot = std::make_unique<Snapshot>();
  // The records are copied and stay in use, while the belongings are moved out and leave an empty
  // set behind. Work done before the restore thus sees the earlier records but starts with no
  // belongings.
  snapshot->records = *m_state;
  snapshot->belongings = std::exchange<MsTransBelongings>(*m_state, {});
  snapshot->activeModel = m_activeModel;
  if (m_activeModel) snapshot->modelState = m_activeModel->saveCallbackState();
  return snapshot;
}

// Takes only what snapshotTransState made, since the cast is unchecked. Whatever was recorded
// after the snapshot is lost. Without a snapshot the present state stays as it is.
void MsDatabase::restoreTransState(std::unique_ptr<MsTransStateSnapshot> snapshot) {
  if (!snapshot) return;
  auto& saved = static_cast<Snapshot&>(*snapshot);
  clearPendingElements();
  *m_state = {std::move(saved.records), std::move(saved.belongings)};
  m_activeModel = saved.activeModel;
  // The snapshot keeps only a pointer to the model, which therefore has to live until the restore.
  if (m_activeModel) m_activeModel->restoreCallbackState(saved.modelState);
}

MsConversionData& MsDatabase::allConversionData() { return m_state->conversionData; }

// ---- Elements and host objects.

void MsDatabase::recordPostedObject(MsPostedElement& posted, KyDbObjectId id, PostForm form) {
  const auto& element = static_cast<const MsElement&>(posted);
  setDwgIdForElement(element.getElementId(), id);
  // Only references posted in list form are also entered the other way round, from object to
  // element.
  if (form == PostForm::List && element.getType() == dgntype::kReference) {
    setElementIdForDwgId(id, element.getElementId());
  }
}

// Adds to the objects already known for the element instead of replacing them. Elements without an
// id are not recorded.
void MsDatabase::setDwgIdForElement(std::uint64_t id, KyDbObjectId object) {
  if (id != 0) m_state->objectsOfElement.add(id, object.asU64());
}

// The size of the array decides what becomes of earlier entries. If an element already has A, then
// {B} leaves only B, {B, C} is added to A, and an empty array leaves nothing.
void MsDatabase::setDwgIdsForElement(std::uint64_t id, const KyDbObjectIdArray& objects) {
  if (objects.length() <= 1) m_state->objectsOfElement.erase(id);  // a single one takes the place of earlier ones
  for (KyDbObjectId object : objects) setDwgIdForElement(id, object);
}

bool MsDatabase::findDwgIdForElement(std::uint64_t id, KyDbObjectId& object) const {
  // Zero means that nothing is recorded, and the caller's object then keeps its value.
  const std::uint64_t found = m_state->objectsOfElement.lowest(id);
  if (found != 0) object = KyDbObjectId::fromU64(found);
  return found != 0;
}

bool MsDatabase::findDwgIdsForElement(std::uint64_t id, KyDbObjectIdArray& objects) const {
  // Emptied first, so that a result of false always comes with an empty array and nothing of an
  // earlier call remains.
  objects.setLength(0);
  m_state->objectsOfElement.forEach(id, [&](std::uint64_t object) { objects.append(KyDbObjectId::fromU64(object)); });
  return !objects.isEmpty();
}

void MsDatabase::setElementIdForDwgId(KyDbObjectId object, std::uint64_t id) {
  if (!object.isNull()) m_state->elementsOfObject.add(object.asU64(), id);
}

bool MsDatabase::findElementIdForDwgId(KyDbObjectId object, std::uint64_t& id) const {
  const std::uint64_t found = m_state->elementsOfObject.lowest(object.asU64());
  if (found != 0) id = found;
  return found != 0;
}

bool MsDatabase::findElementIdsForDwgId(KyDbObjectId object, std::vector<std::uint64_t>& ids) const {
  ids.clear();
  m_state->elementsOfObject.forEach(object.asU64(), [&](std::uint64_t id) { ids.push_back(id); });
  return !ids.empty();
}

void MsDatabase::setChainComponent(std::uint64_t componentId, KyDbObjectId entity, std::uint32_t segment) {
  // A component has one entity and segment. Recording it again overwrites the pair.
  m_state->chainComponents[componentId] = {entity, segment};
}

bool MsDatabase::findChainComponent(std::uint64_t componentId, KyDbObjectId& entity, std::uint32_t& segment) const {
  const auto found = findValue(m_state->chainComponents, componentId);
  if (found) std::tie(entity, segment) = *found;
  return found.has_value();
}

std::uint64_t MsDatabase::getPostedCount() const { return m_state->postedCount; }
void MsDatabase::setPostedCount(std::uint64_t count) { m_state->postedCount = count; }
void MsDatabase::addImportedText(KyDbObjectId id) { m_state->importedTexts.append(id); }
const KyDbObjectIdArray& MsDatabase::getImportedTexts() const { return m_state->importedTexts; }

// ---- Elements that wait for others.

void MsDatabase::addPendingElement(MsElement& element, Ownership ownership) {
  m_state->pending.push_back(&element);
  if (ownership == Ownership::Taken) m_state->ownedPending.emplace_back(&element);
}

std::uint32_t MsDatabase::getPendingElementCount() const { return static_cast<std::uint32_t>(m_state->pending.size()); }

MsElement* MsDatabase::getPendingElementAt(std::uint32_t index) const {
  // The index is checked against the present size, so a caller can go on until null even if
  // elements are added on the way.
  return index < m_state->pending.size() ? m_state->pending[index] : nullptr;
}

void MsDatabase::clearPendingElements() {
  // Unregistering reads each element and its children, so it has to happen while they still exist.
  // Borrowed elements stay registered.
  for (const auto& element : m_state->ownedPending) unregisterElement(*element);
  m_state->ownedPending.clear();
  m_state->pending.clear();
}

// ---- Levels and layers.

void MsDatabase::setDwgLayerIdForLevel(std::uint32_t levelId, KyDbObjectId layer) {
  m_state->layerOfLevel[levelId] = layer;
}
bool MsDatabase::findDwgLayerIdForLevel(std::uint32_t levelId, KyDbObjectId& layer) const {
  return lookUp(m_state->layerOfLevel, levelId, layer);
}
void MsDatabase::markLevelFailed(std::uint32_t levelId) { m_state->failedLevels.insert(levelId); }
// A level counts as convertible until it is marked as failed, even if nothing else is known of it.
bool MsDatabase::isLevelConvertible(std::uint32_t levelId) const { return !m_state->failedLevels.contains(levelId); }
void MsDatabase::addExportedLayerName(const KyString& name) { m_state->exportedLayers.insert(name); }
bool MsDatabase::hasExportedLayer(const KyString& name) const { return m_state->exportedLayers.contains(name); }
void MsDatabase::setDefpointsLayerId(KyDbObjectId layer) { m_state->defpointsLayer = layer; }
KyDbObjectId MsDatabase::getDefpointsLayerId() const { return m_state->defpointsLayer; }

void MsDatabase::setLevelNameMapping(const KyString& from, const KyString& to, TransDirection direction) {
  // Only the key is lower-cased, the target keeps its spelling: "Walls" to "A-Wall" is filed as
  // "walls" to "A-Wall". Whoever searches the map has to lower-case the name first.
  m_state->levelNames[indexOf(direction)][toLowerCase(from)] = to;
}
MsDatabase::NameMap MsDatabase::getLevelNameMap(TransDirection direction) const {
  // Hands out a copy, so mappings made later do not show in it.
  return m_state->levelNames[indexOf(direction)];
}

// ---- Styles and applications.

void MsDatabase::setLineStyleForLinetype(KyDbObjectId linetype, std::uint32_t lineStyle) {
  m_state->styleOfLinetype[linetype] = lineStyle;
}
std::optional<std::uint32_t> MsDatabase::getLineStyleForLinetype(KyDbObjectId linetype) const {
  // An empty result means that no style is recorded, which sets it apart from style number 0.
  return findValue(m_state->styleOfLinetype, linetype);
}
bool MsDatabase::findLineStyleForDwgLinetype(KyDbObjectId linetype, std::uint32_t& lineStyle) const {
  return lookUp(m_state->styleOfLinetype, linetype, lineStyle);
}
void MsDatabase::setLinetypeForLineStyle(std::uint32_t lineStyle, KyDbObjectId linetype) {
  // This map and styleOfLinetype are filled separately. Setting one direction does not answer
  // questions in the other.
  m_state->linetypeOfStyle[lineStyle] = linetype;
}
bool MsDatabase::findDwgLinetypeForLineStyle(std::uint32_t lineStyle, KyDbObjectId& linetype) const {
  return lookUp(m_state->linetypeOfStyle, lineStyle, linetype);
}
void MsDatabase::setLineStyleNameMapping(const KyString& from, const KyString& to, TransDirection direction) {
  m_state->lineStyleNames[indexOf(direction)][toLowerCase(from)] = to;
}
MsDatabase::NameMap MsDatabase::getNameMapCopy(TransDirection direction) const {
  return m_state->lineStyleNames[indexOf(direction)];
}

void MsDatabase::setDwgTextStyleIdForName(const KyString& name, KyDbObjectId style) {
  // Lower-cased here and in hasDwgTextStyleName, so that the case of the name makes no difference.
  // Both sides must keep doing it.
  if (!name.isEmpty()) m_state->textStyles[toLowerCase(name)] = style;
}
bool MsDatabase::hasDwgTextStyleName(const KyString& name) const {
  return m_state->textStyles.contains(toLowerCase(name));
}
void MsDatabase::setDefaultDwgDimStyleId(KyDbObjectId style) { m_state->defaultDimStyle = style; }
KyDbObjectId MsDatabase::getDefaultDwgDimStyleId() const { return m_state->defaultDimStyle; }
void MsDatabase::addRegAppName(const KyString& name) { m_state->regApps.insert(toLowerCase(name)); }
bool MsDatabase::hasRegAppName(const KyString& name) const { return m_state->regApps.contains(toLowerCase(name)); }

// ---- Blocks, cells and dimensions.

void MsDatabase::setSharedCellBlockId(const KyString& key, KyDbObjectId block) {
  if (!key.isEmpty()) m_state->sharedCellBlocks[toLowerCase(key)] = block;
}
KyDbObjectId MsDatabase::findSharedCellBlockId(const KyString& key) const {
  // A null id tells that no block has been made for this key.
  return findValue(m_state->sharedCellBlocks, toLowerCase(key)).value_or(KyDbObjectId());
}
void MsDatabase::setCellForBlock(KyDbObjectId block) { m_state->cellBlocks.insert(block); }
bool MsDatabase::hasCellForBlock(KyDbObjectId block) const { return m_state->cellBlocks.contains(block); }
void MsDatabase::setCellMovement(std::uint64_t cellId, const KyGeMatrix3d& movement) {
  m_state->cellMovements[cellId] = movement;
}
bool MsDatabase::findCellMovement(std::uint64_t cellId, KyGeMatrix3d& movement) const {
  return lookUp(m_state->cellMovements, cellId, movement);
}
void MsDatabase::setDimensionSegment(const KyDbObject* dimension, std::uint32_t segment) {
  // The key is the object's address, so an entry is good only as long as the object stays in the
  // same place.
  m_state->dimensionSegments[dimension] = segment;
}
bool MsDatabase::findDimensionSegmentByObject(const KyDbObject* dimension, std::uint32_t& segment) const {
  return lookUp(m_state->dimensionSegments, dimension, segment);
}
bool MsDatabase::findDimensionSegment(KyDbObjectId dimension, std::uint32_t& segment) const {
  // The map knows addresses, not ids, so the object has to be opened to find its entry. If it
  // cannot be opened, the answer is the same as for a dimension without a segment.
  const KyDbOpened<KyDbObject> object(dimension, OpenMode::Read);
  return object && findDimensionSegmentByObject(object.get(), segment);
}

// ---- Layouts and references.

void MsDatabase::requestXrefResolve() { m_state->isXrefResolveRequested = true; }
bool MsDatabase::isXrefResolveRequested() const { return m_state->isXrefResolveRequested; }

const MsFileRecord* MsDatabase::getReferenceLevelRecord(std::uint64_t referenceId) {
  return getAttachedFileLevels(referenceId, *this);
}
const MsSymbolNumbers* MsDatabase::getXrefLevelMaps(KyDbObjectId blockReference) {
  return findSymbolNumbersForXref(blockReference);
}

// ---- Counters.

void MsDatabase::countSplineFrame(bool isDisplayed) { m_state->hasSplineFrame |= isDisplayed; }
bool MsDatabase::noSplineFrame() const { return !m_state->hasSplineFrame; }
std::uint32_t MsDatabase::getNameSuffixCounter(const KyString& name) const {
  // A name without a counter starts at 0.
  return findValue(m_state->suffixCounters, name).value_or(0);
}
void MsDatabase::setNameSuffixCounter(const KyString& name, std::uint32_t next) {
  if (!name.isEmpty()) m_state->suffixCounters[name] = next;
}

// ---- The drawing.

KyDbObjectId MsDatabase::getLayerZeroId() { return cachedSymbolId(m_state->layerZero, &KyDbDatabase::layerZeroId); }
KyDbObjectId MsDatabase::getByLayerLinetypeId() {
  return cachedSymbolId(m_state->byLayerLinetype, &KyDbDatabase::byLayerLinetypeId);
}
KyDbObjectId MsDatabase::getByBlockLinetypeId() {
  return cachedSymbolId(m_state->byBlockLinetype, &KyDbDatabase::byBlockLinetypeId);
}
KyDbObjectId MsDatabase::getContinuousLinetypeId() {
  return cachedSymbolId(m_state->continuousLinetype, &KyDbDatabase::continuousLinetypeId);
}
