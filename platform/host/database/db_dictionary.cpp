// Dictionaries, xrecords, groups, multiline styles, draw order.
#include "platform/host/database/db_dictionary.h"

#include <algorithm>

#include "platform/host/database/db_database.h"

// The lists stay empty because the objects in them have the other dictionary as their owner.
KyDbDictionary::KyDbDictionary(const KyDbDictionary& other) : KyDbObject(other) {}

void KyDbDictionary::Entry::visitFields(KyDbFields& fields) {
  fields.field("name", name);
  fields.field("id", id);
}

// Erasing an object leaves its entry in m_entries, so the places held in both maps stay valid.
// Such an entry counts as missing here, which frees its name. The pointer returned holds only
// until m_entries grows.
const KyDbDictionary::Entry* KyDbDictionary::find(const KyString& name) const {
  auto at = m_byName.find(name);
  if (at == m_byName.end() || !kydbPeek<KyDbObject>(m_entries[at->second].id)) return nullptr;
  return &m_entries[at->second];
}

Status KyDbDictionary::setAt(const KyString& name, KyDbObject* object) {
  KyDbObjectId id;
  return setAt(name, object, id);
}

Status KyDbDictionary::setAt(const KyString& name, KyDbObject* object, KyDbObjectId& id) {
  if (!object || name.isEmpty()) return Status::InvalidInput;
  if (!isResident()) return Status::NotInDatabase;
  if (find(name)) return Status::DuplicateKey;
  // addObject fills id before it runs the lambda, which therefore captures it by reference. The
  // dictionary passes itself as owner.
  return database()->addObject(object, id, objectId(), [&] {
    m_entries.push_back({name, id});
    // Both maps hold the place in m_entries. When the name belonged to an erased object, it now
    // leads to the new entry: with "A" erased at place 0 and "B" at 1, a new "A" gets place 2.
    m_byName[name] = m_byId[id] = m_entries.size() - 1;
    return Status::Ok;
  });
}

Status KyDbDictionary::getAt(const KyString& name, KyDbObjectId& id) const {
  const Entry* entry = find(name);
  id = entry ? entry->id : KyDbObjectId();
  return entry ? Status::Ok : Status::KeyNotFound;
}

bool KyDbDictionary::has(const KyString& name) const { return find(name) != nullptr; }

Status KyDbDictionary::nameAt(KyDbObjectId id, KyString& name) const {
  auto at = m_byId.find(id);
  if (at == m_byId.end() || !kydbPeek<KyDbObject>(id)) return Status::KeyNotFound;
  name = m_entries[at->second].name;
  return Status::Ok;
}

Status KyDbDictionary::setName(const KyString& oldName, const KyString& newName) {
  const Entry* entry = find(oldName);
  if (!entry) return Status::KeyNotFound;
  if (newName.isEmpty()) return Status::InvalidInput;
  // A new name that differs only in case finds the entry itself and is allowed, as from "Door" to
  // "DOOR".
  if (const Entry* other = find(newName); other && other != entry) return Status::DuplicateKey;
  const std::size_t place = static_cast<std::size_t>(entry - m_entries.data());
  // The old key goes first: for a change of case alone the map would otherwise keep the old
  // spelling, as both count as the same key.
  m_byName.erase(oldName);
  m_byName[newName] = place;
  m_entries[place].name = newName;
  return Status::Ok;
}

Status KyDbDictionary::remove(const KyString& name) {
  const Entry* entry = find(name);
  if (!entry) return Status::KeyNotFound;
  // Only the object is erased; the entry stays in the lists, and find passes over it from then on.
  KyDbOpened<KyDbObject> object(entry->id, OpenMode::Write);
  return object ? object->erase() : object.status();
}

std::vector<KyDbDictionary::Entry> KyDbDictionary::entries() const {
  std::vector<Entry> live;
  std::ranges::copy_if(m_entries, std::back_inserter(live), [](const Entry& e) { return kydbPeek<KyDbObject>(e.id); });
  return live;
}

int KyDbDictionary::numEntries() const { return static_cast<int>(entries().size()); }

void KyDbDictionary::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  if (!fields.isReading()) {  // names of erased objects are free
    std::vector<Entry> live = entries();
    fields.list("entries", live);
    return;
  }
  // The maps are not stored but built again from the list. A name or id that occurs twice is
  // refused, "Wall" and "WALL" included, since a map can lead to one place only.
  fields.list("entries", m_entries);
  m_byName.clear();
  m_byId.clear();
  for (std::size_t i = 0; i < m_entries.size(); ++i)
    if (!m_byName.emplace(m_entries[i].name, i).second || !m_byId.emplace(m_entries[i].id, i).second)
      fields.refuse("entries");
}

// Dictionaries list their entries themselves.
Status KyDbDictionary::adopt(KyDbObject& object) {
  // An object that the list already names needs nothing more; any other is left to the base class
  // to decide.
  return m_byId.contains(object.objectId()) ? Status::Ok : BaseClass::adopt(object);
}

// Xrecords -----------------------------------------------------------------------------------------------------------

namespace {

using XrecordValue = decltype(KyDbXrecordItem::value);

// An empty value of the kind that the code says.
std::optional<XrecordValue> xrecordValue(std::int16_t code) {
  // The ranges leave gaps: 62 gives an i16 and 290 an i8, but 80 lies in none and gives nullopt.
  // The integer types are spelled out because a plain 0 would make an i32.
  auto within = [code](int first, int last) { return code >= first && code <= last; };
  if (within(0, 9) || within(100, 109) || within(300, 309)) return KyString();
  if (within(10, 39)) return KyGePoint3d();
  if (within(40, 59) || within(140, 149)) return 0.0;
  if (within(60, 79) || within(170, 179)) return std::int16_t{0};
  if (within(90, 99)) return std::int32_t{0};
  if (within(280, 299)) return std::int8_t{0};
  if (within(310, 319)) return std::vector<std::uint8_t>();
  if (within(320, 369)) return KyDbObjectId();
  return std::nullopt;
}

}  // namespace

void KyDbXrecordItem::visitFields(KyDbFields& fields) {
  // The code comes first, because on reading it decides which kind of value follows. The value is
  // then set to an empty one of that kind, so that the visit below reads the matching type.
  const char* name = fields.groupCode(code);
  if (fields.isReading()) {
    std::optional<XrecordValue> empty = xrecordValue(code);
    if (!empty) return fields.refuse(name);
    value = std::move(*empty);
  }
  std::visit([&](auto& held) { fields.field(name, held); }, value);
}

Status KyDbXrecord::setItems(std::vector<KyDbXrecordItem> items) {
  // Everything is checked before m_items is touched, so a refused list leaves the old one in
  // place. The kinds must match exactly: code 70 with an i32 is refused, even if the number would
  // fit an i16.
  for (const KyDbXrecordItem& item : items) {
    std::optional<XrecordValue> expected = xrecordValue(item.code);
    if (!expected || expected->index() != item.value.index()) return Status::InvalidInput;
  }
  m_items = std::move(items);
  return Status::Ok;
}

void KyDbXrecord::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.list("items", m_items);
}

// Groups -------------------------------------------------------------------------------------------------------------

KyString KyDbGroup::name() const {
  KyString name;
  // The status can be dropped: when the owner is no dictionary or does not list the group, name is
  // still empty.
  if (const auto* dictionary = kydbPeek<KyDbDictionary>(ownerId())) (void)dictionary->nameAt(objectId(), name);
  return name;
}

Status KyDbGroup::appendMember(KyDbObjectId id) {
  if (id.isNull()) return Status::InvalidInput;
  // The set finds duplicates, the vector keeps the order, and both must change together. A member
  // that was erased stays in both, so adding its id again still gives AlreadyInGroup.
  if (!m_isMember.insert(id).second) return Status::AlreadyInGroup;
  m_members.push_back(id);
  return Status::Ok;
}

std::vector<KyDbObjectId> KyDbGroup::members() const {
  std::vector<KyDbObjectId> live;
  std::ranges::copy_if(m_members, std::back_inserter(live), [](KyDbObjectId id) { return kydbPeek<KyDbObject>(id); });
  return live;
}

std::unique_ptr<KyDbBlockIterator> KyDbGroup::newIterator() const {
  return std::make_unique<KyDbBlockIterator>(m_members, WalkFrom::Start, Erased::Skip);
}

void KyDbGroup::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.list("members", m_members);
  // The set is not stored; without this, appendMember would accept members that were read from the
  // file a second time.
  if (fields.isReading()) m_isMember = {m_members.begin(), m_members.end()};
}

// Multiline styles ---------------------------------------------------------------------------------------------------

Status KyDbMlineStyle::initMlineStyle() { return copyFrom(KyDbMlineStyle()); }

Status KyDbMlineStyle::addElement(double offset, const KyCmColor& color, KyDbObjectId linetype, bool checkLinetype) {
  if (checkLinetype && !kydbPeek<KyDbLinetypeTableRecord>(linetype)) return Status::InvalidInput;
  // Inserts before the first smaller offset, or at the end if there is none. Adding 0 to 0.5 and
  // -0.5 puts it between them; an equal offset goes behind those already there.
  auto behind = std::ranges::find_if(m_elements, [offset](const Element& element) { return element.offset < offset; });
  m_elements.insert(behind, {offset, color, linetype});
  return Status::Ok;
}

Status KyDbMlineStyle::getElementAt(int index, double& offset, KyCmColor& color, KyDbObjectId& linetype) const {
  // On failure the three results are left as they were.
  if (index < 0 || index >= numElements()) return Status::IndexOutOfRange;
  const Element& element = m_elements[static_cast<std::size_t>(index)];
  offset = element.offset;
  color = element.color;
  linetype = element.linetype;
  return Status::Ok;
}

Status KyDbMlineStyle::copyFrom(const KyDbMlineStyle& style) {
  // A copy, not a reference: copyProperties overwrites m_name along with the other properties, and
  // the name is put back afterwards.
  const KyString name = m_name;
  copyProperties(style);
  m_name = name;
  m_elements = style.m_elements;
  return Status::Ok;
}

void KyDbMlineStyle::Element::visitFields(KyDbFields& fields) {
  fields.field("offset", offset);
  fields.field("color", color);
  fields.field("linetype", linetype);
}

void KyDbMlineStyle::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.list("elements", m_elements);
}

// Draw order ---------------------------------------------------------------------------------------------------------

namespace {

std::vector<KyDbObjectId> withoutErased(std::vector<KyDbObjectId> ids) {
  // Peeking as an entity also drops ids that lead to some other kind of object.
  std::erase_if(ids, [](KyDbObjectId id) { return !kydbPeek<KyDbEntity>(id); });
  return ids;
}

}  // namespace

// First the ids in m_order, then the block's entities missing from it, in the order of appending;
// erased ones are dropped at the end. With A, B, C, D in the block and C, A in m_order the result
// is C, A, B, D.
std::vector<KyDbObjectId> KyDbSortentsTable::fullOrder() const {
  const auto* block = kydbPeek<KyDbBlockTableRecord>(m_block);
  if (!block) return {};
  std::vector<KyDbObjectId> order = m_order;
  const std::unordered_set<KyDbObjectId> placed(order.begin(), order.end());
  std::ranges::copy_if(block->entityIds(), std::back_inserter(order),
                       [&](KyDbObjectId id) { return !placed.contains(id); });
  return withoutErased(std::move(order));
}

Status KyDbSortentsTable::setRelativeDrawOrder(const KyDbObjectIdArray& ids) {
  const auto* block = kydbPeek<KyDbBlockTableRecord>(m_block);
  if (!block) return Status::UnknownObject;
  std::vector<KyDbObjectId> named;
  std::unordered_set<KyDbObjectId> isNamed;
  for (KyDbObjectId id : ids) {
    const auto* entity = kydbPeek<KyDbEntity>(id);
    // Only live entities of this block count, each once. With D, D, B a repeated D would fill both
    // places and B would be lost.
    if (entity && entity->ownerId() == m_block && isNamed.insert(id).second) named.push_back(id);
  }
  std::vector<KyDbObjectId> order = fullOrder();
  auto next = named.begin();
  // Walks the places held by named entities and fills them in the order asked for; the others do
  // not move. From A, B, C, D the request D, B gives A, D, C, B.
  for (KyDbObjectId& place : order)
    if (isNamed.contains(place)) place = *next++;
  // Back in the order of appending, the list is emptied, and fullOrder then takes its order from
  // the block alone.
  m_order = order == withoutErased(block->entityIds()) ? std::vector<KyDbObjectId>() : std::move(order);
  return Status::Ok;
}

Status KyDbSortentsTable::getFullDrawOrder(KyDbObjectIdArray& ids, std::uint8_t /*option*/) const {
  // Tells a missing block from one without entities, as fullOrder returns an empty list for both.
  // The caller's ids are untouched in the first case and emptied in the second.
  if (!kydbPeek<KyDbBlockTableRecord>(m_block)) return Status::UnknownObject;
  ids.setLength(0);
  for (KyDbObjectId id : fullOrder()) ids.append(id);
  return Status::Ok;
}

void KyDbSortentsTable::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.field("block", m_block);
  // Stored as it stands, not as the full order, so an empty list still means the order of
  // appending after reading.
  fields.list("order", m_order);
}
