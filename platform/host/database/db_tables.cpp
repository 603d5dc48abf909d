// Symbol tables: names, order, iterators.
#include "platform/host/database/db_tables.h"

#include "platform/host/database/db_database.h"

// Symbol tables keep record ids in order of adding, beside an index from name to id. A new record
// passes the checks of add(), then adopt() enters it in both; setName() moves its index entry on
// renaming. Erased records stay in both places, so find() and the iterators peek at each id before
// they count it as present.
KyDbIdIterator::KyDbIdIterator(const std::vector<KyDbObjectId>& ids, WalkFrom from, Erased erased)
    : m_ids(ids), m_at(from == WalkFrom::Start ? 0 : ids.size() - 1), m_from(from), m_erased(erased) {
  // An empty list walked from the end starts at 0 - 1, the largest size_t, and so is done at once.
  skipErased();
}

// Behind the last id, or, going backwards, before the first one (the index has wrapped around then).
bool KyDbIdIterator::done() const { return m_at >= m_ids.size(); }

void KyDbIdIterator::step() {
  // A finished forward walk stays at size(), so an id appended later is still met.
  if (done()) return;
  m_at += m_from == WalkFrom::Start ? 1 : -1;
  skipErased();
}

KyDbObjectId KyDbIdIterator::id() const { return done() ? KyDbObjectId() : m_ids[m_at]; }

void KyDbIdIterator::skipErased() {
  if (m_erased == Erased::Include) return;
  while (!done() && !kydbPeek<KyDbObject>(m_ids[m_at])) m_at += m_from == WalkFrom::Start ? 1 : -1;
}

// Records ------------------------------------------------------------------------------------------------------------

Status KyDbSymbolTableRecord::setName(const KyString& name) {
  if (name.isEmpty()) return Status::InvalidInput;
  auto* table = kydbPeek<KyDbSymbolTable>(ownerId());
  // From "Walls" to "WALLS" the index key stays equal, so only m_name changes; find() would meet
  // this very record and refuse it.
  if (table && !name.equalsNoCase(m_name)) {
    if (table->find(name) && !table->allowsDuplicates()) return Status::DuplicateRecordName;
    auto old = table->m_byName.find(m_name);
    // Where duplicates are allowed, the entry may belong to another record of the same name and
    // must stay.
    if (old != table->m_byName.end() && old->second == objectId()) table->m_byName.erase(old);
    table->m_byName[name] = objectId();
  }
  m_name = name;
  return Status::Ok;
}

bool KyDbSymbolTableRecord::isResolved() const {
  const auto* block = kydbPeek<KyDbBlockTableRecord>(m_xrefBlock);
  return block && block->xrefStatus() == XrefStatus::Resolved;
}

// Asks whether the name is still free. The record itself has to be erased at that time, or find()
// could meet it and the answer would be no.
bool KyDbSymbolTableRecord::mayReturn() const {
  const auto* table = kydbPeek<KyDbSymbolTable>(ownerId());
  return !table || table->allowsDuplicates() || !table->find(m_name);
}

void KyDbSymbolTableRecord::visitFields(KyDbFields& fields) {
  fields.field("name", m_name);
  BaseClass::visitFields(fields);
  fields.field("xrefBlock", m_xrefBlock);
}

// Tables -------------------------------------------------------------------------------------------------------------

KyDbSymbolTableRecord* KyDbSymbolTable::find(const KyString& name) const {
  auto at = m_byName.find(name);
  if (at == m_byName.end()) return nullptr;
  if (auto* record = kydbPeek<KyDbSymbolTableRecord>(at->second)) return record;
  if (!allowsDuplicates()) return nullptr;
  for (KyDbObjectId id : m_records) {  // the first of this name was erased, another may be there
    auto* record = kydbPeek<KyDbSymbolTableRecord>(id);
    if (record && record->name().equalsNoCase(name)) return record;
  }
  return nullptr;
}

Status KyDbSymbolTable::getAt(const KyString& name, KyDbObjectId& id) const {
  const KyDbSymbolTableRecord* record = find(name);
  // On failure the caller's id becomes null rather than keeping its old value.
  id = record ? record->objectId() : KyDbObjectId();
  return record ? Status::Ok : Status::KeyNotFound;
}

bool KyDbSymbolTable::has(const KyString& name) const { return find(name) != nullptr; }

Status KyDbSymbolTable::add(KyDbSymbolTableRecord* record) {
  KyDbObjectId id;
  return add(record, id);
}

Status KyDbSymbolTable::add(KyDbSymbolTableRecord* record, KyDbObjectId& id) {
  if (!record || !record->isA()->isDerivedFrom(recordClass())) return Status::InvalidInput;
  if (!isResident()) return Status::NotInDatabase;
  // Records without a name pass, any number of them, until setName() gives them one.
  if (!record->name().isEmpty() && !allowsDuplicates() && find(record->name())) return Status::DuplicateRecordName;
  // adopt() stores the record's objectId(), so it runs from within addObject and not ahead of it.
  return database()->addObject(record, id, objectId(), [&] { return adopt(*record); });
}

Status KyDbSymbolTable::adopt(KyDbObject& object) {
  auto* record = KyDbSymbolTableRecord::cast(&object);
  if (!record || !record->isA()->isDerivedFrom(recordClass())) return BaseClass::adopt(object);
  const KyString& name = record->name();
  if (!name.isEmpty()) {  // one without name gets it later
    // An entry that leads to an erased record counts as free and is overwritten here; emplace
    // would keep the old id.
    if (!find(name))
      m_byName[name] = record->objectId();
    else if (!allowsDuplicates())
      return Status::DuplicateRecordName;
  }
  // A second "*Active" viewport gets here without an index entry of its own; find() reaches it by
  // its scan once the first is erased.
  m_records.push_back(record->objectId());
  return Status::Ok;
}

// The iterator refers to m_records itself, so it must not outlive the table.
std::unique_ptr<KyDbSymbolTableIterator> KyDbSymbolTable::newIterator(WalkFrom from, Erased erased) const {
  return std::make_unique<KyDbSymbolTableIterator>(m_records, from, erased);
}

// The header declares these tables before their record classes are complete, so desc() cannot be
// called inline there.
const KyRxClass* KyDbBlockTable::recordClass() const { return KyDbBlockTableRecord::desc(); }
const KyRxClass* KyDbLayerTable::recordClass() const { return KyDbLayerTableRecord::desc(); }
const KyRxClass* KyDbLinetypeTable::recordClass() const { return KyDbLinetypeTableRecord::desc(); }
const KyRxClass* KyDbTextStyleTable::recordClass() const { return KyDbTextStyleTableRecord::desc(); }
const KyRxClass* KyDbDimStyleTable::recordClass() const { return KyDbDimStyleTableRecord::desc(); }
const KyRxClass* KyDbViewTable::recordClass() const { return KyDbViewTableRecord::desc(); }
const KyRxClass* KyDbViewportTable::recordClass() const { return KyDbViewportTableRecord::desc(); }
const KyRxClass* KyDbUCSTable::recordClass() const { return KyDbUCSTableRecord::desc(); }
const KyRxClass* KyDbRegAppTable::recordClass() const { return KyDbRegAppTableRecord::desc(); }
