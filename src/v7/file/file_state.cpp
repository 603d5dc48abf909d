// What conversions record in the file's translation state, and what they ask it.
#include "core/session/drawing_symbols.h"
#include "platform/host/database/db_database.h"
#include "util/maps.h"
#include "v7/file/database.h"

// In its old place: a context that ends without memory resets it too.
void MsV7Database::resetTransState() { *m_state = MsV7TransState(); }

// The snapshot is a full copy, so what is recorded afterwards does not reach it.
std::unique_ptr<MsTransStateSnapshot> MsV7Database::snapshotTransState() {
  return std::make_unique<MsV7TransState>(*m_state);
}

// Takes over the snapshot instead of copying it. It must come from snapshotTransState of a V7
// file, since the cast does not check. Pointers into the former state end here; a null snapshot
// changes nothing.
void MsV7Database::restoreTransState(std::unique_ptr<MsTransStateSnapshot> snapshot) {
  if (snapshot) m_state.reset(static_cast<MsV7TransState*>(snapshot.release()));
}

void MsV7Database::recordPostedObject(MsPostedElement& element, KyDbObjectId id, PostForm) {
  addObjectIdForElement(static_cast<const MsV7Element*>(&element), id);
}

void MsV7Database::addObjectIdForElement(const MsV7Element* element, KyDbObjectId id) {
  std::uint32_t elementId;
  // The id only decides whether the element is recorded. The key is the element's address, so
  // copies that repeat an id keep separate lists.
  if (element && element->getLinkage7D2F(elementId) != MsV7IdState::None) m_state->objectsOfElements.add(element, id);
}

// Clears what was recorded for everything inside the element, at any depth, but leaves the entries
// of the element itself.
void MsV7Database::forgetObjectsOfComponents(const MsV7Element& element) {
  for (std::size_t i = 0; i < element.getChildCount(); ++i) {
    const MsV7Element* component = element.getChild(i);
    if (!component) continue;
    // This comes before the test for an id, so components inside a component without an id are
    // reached as well.
    forgetObjectsOfComponents(*component);
    std::uint32_t id;
    if (component->getLinkage7D2F(id) == MsV7IdState::None) continue;
    m_state->objectsOfElements.remove(component);
    // Unlike the line above, this map is keyed by id, so the entry goes for all components that
    // share the id.
    m_state->componentEntities.erase(id);
  }
}

// True says only that an element was given, not that it has objects; callers must look at the
// array. The ids are added behind those already there.
bool MsV7Database::getObjectIdsForElement(const MsV7Element* element, KyDbObjectIdArray& ids) const {
  m_state->objectsOfElements.forEach(element, [&](KyDbObjectId id) { ids.append(id); });
  return element != nullptr;
}

// Here the result does tell whether an object is known, and id is left alone if none is.
bool MsV7Database::getFirstObjectIdForElement(const MsV7Element* element, KyDbObjectId& id) const {
  const KyDbObjectId* first = m_state->objectsOfElements.first(element);
  if (first) id = *first;
  return first != nullptr;
}

void MsV7Database::mapElementToBlock(KyDbObjectId id, MsV7Element* element) {
  if (!id.isNull() && element) m_state->elementsOfObjects.add(id, element);
}

bool MsV7Database::getElementIdsForObject(KyDbObjectId id, std::vector<MsV7Element*>& elements) const {
  m_state->elementsOfObjects.forEach(id, [&](MsV7Element* element) { elements.push_back(element); });
  // The answer depends on the map and not on the vector, which may have held elements before the
  // call.
  return m_state->elementsOfObjects.first(id) != nullptr;
}

void MsV7Database::recordComponentEntity(std::uint32_t componentId, KyDbObjectId id, std::uint32_t index) {
  // A component has one entry, so a later entity with the same component id replaces the earlier
  // one.
  m_state->componentEntities[componentId] = {id, index};
}

bool MsV7Database::getKeyedIdEntry(std::uint32_t componentId, KyDbObjectId& id, std::uint32_t& index) const {
  MsV7ComponentEntity entity;
  if (!lookUp(m_state->componentEntities, componentId, entity)) return false;
  id = entity.id;
  index = entity.index;
  return true;
}

// The ids of these standard symbols are cached in the translation state. Resetting it drops them,
// and restoring a snapshot brings back those of that time.
KyDbObjectId MsV7Database::getLayerZeroId() { return cachedSymbolId(m_state->layerZero, &KyDbDatabase::layerZeroId); }
KyDbObjectId MsV7Database::getByLayerLinetypeId() {
  return cachedSymbolId(m_state->byLayerLinetype, &KyDbDatabase::byLayerLinetypeId);
}
KyDbObjectId MsV7Database::getByBlockLinetypeId() {
  return cachedSymbolId(m_state->byBlockLinetype, &KyDbDatabase::byBlockLinetypeId);
}
KyDbObjectId MsV7Database::getContinuousLinetypeId() {
  return cachedSymbolId(m_state->continuousLinetype, &KyDbDatabase::continuousLinetypeId);
}

// The two directions are separate maps, and setting one does not fill the other. Several linetypes
// can therefore lead to one line style while that style names a single linetype. In both maps the
// last entry for a key counts.
void MsV7Database::setLineStyleForLinetype(KyDbObjectId linetype, std::uint32_t lineStyle) {
  m_state->styleOfLinetype[linetype] = lineStyle;
}
std::optional<std::uint32_t> MsV7Database::getLineStyleForLinetype(KyDbObjectId linetype) const {
  return findValue(m_state->styleOfLinetype, linetype);
}
void MsV7Database::setLinetypeForLineStyle(std::uint32_t lineStyle, KyDbObjectId linetype) {
  m_state->linetypeOfStyle[lineStyle] = linetype;
}
bool MsV7Database::getLinetypeForLineStyle(std::uint32_t lineStyle, KyDbObjectId& linetype) const {
  return lookUp(m_state->linetypeOfStyle, lineStyle, linetype);
}

// Both functions fold the name to lower case, so "Plan" and "PLAN" are one entry. A name stored
// without folding would not be found.
void MsV7Database::addRegAppName(const KyString& name) { m_state->regApps.insert(toLowerCase(name)); }
bool MsV7Database::hasRegAppName(const KyString& name) const { return m_state->regApps.contains(toLowerCase(name)); }

void MsV7Database::markDwgDimension(KyDbObjectId dimension, std::uint64_t value) {
  m_state->dimensionMarks[dimension] = value;
}
bool MsV7Database::getDimensionMark(KyDbObjectId dimension, std::uint64_t& value) const {
  return lookUp(m_state->dimensionMarks, dimension, value);
}
// Curves whose polygon is not displayed leave the count unchanged.
void MsV7Database::countBSplineCurve(bool polygonDisplayed) {
  if (polygonDisplayed) ++m_state->framedBSplines;
}

// Takes the rotation of the first view that is on. Without a header or such a view the result is a
// default matrix.
KyGeMatrix3d MsV7Database::getActiveViewMatrix() const {
  const MsV7ViewBlock* view = m_header ? m_header->firstViewOn() : nullptr;
  return view ? viewBlockToMatrix(*view, is3D(), MsV7ViewPart::Rotation) : KyGeMatrix3d();
}
