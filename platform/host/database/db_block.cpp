// Block records: their entities, who shows them, their draw order.
#include "platform/host/entities/db_block_reference.h"

#include <set>
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/object_state.h"

namespace {

constexpr const wchar_t* kSortentsKey = L"DrawOrder";  // in the block's extension dictionary

}  // namespace

KyDbBlockTableRecord::KyDbBlockTableRecord(const KyDbBlockTableRecord& other)
    : KyDbSymbolTableRecord(other),
      m_origin(other.m_origin),
      m_comments(other.m_comments),
      m_blockScaling(other.m_blockScaling),
      m_isExplodable(other.m_isExplodable),
      m_path(other.m_path),
      m_isOverlay(other.m_isOverlay) {}

KyDbBlockTableRecord::KyDbBlockTableRecord() = default;
KyDbBlockTableRecord::~KyDbBlockTableRecord() { releaseXref(); }

// Other blocks can show the same drawing: it belongs to the outermost one (see db_xref.cpp).
void KyDbBlockTableRecord::releaseXref() { (void)m_xrefDatabase.release(); }

Status KyDbBlockTableRecord::appendKyDbEntity(KyDbEntity* entity) {
  KyDbObjectId id;
  return appendKyDbEntity(id, entity);
}

Status KyDbBlockTableRecord::appendKyDbEntity(KyDbObjectId& id, KyDbEntity* entity) {
  if (!isResident()) return Status::NotInDatabase;
  if (!isOpenForWrite()) return Status::NotOpenForWrite;
  return database()->addObject(entity, id, objectId(), [&] { return m_entities.push_back(id), Status::Ok; });
}

Status KyDbBlockTableRecord::adopt(KyDbObject& object) {
  if (!KyDbEntity::cast(&object)) return BaseClass::adopt(object);
  m_entities.push_back(object.objectId());
  return Status::Ok;
}

std::unique_ptr<KyDbBlockIterator> KyDbBlockTableRecord::newIterator(WalkFrom from, Erased erased) const {
  return std::make_unique<KyDbBlockIterator>(m_entities, from, erased);
}

Status KyDbBlockTableRecord::getGeomExtents(KyDbExtents& extents) const {
  extents = KyDbExtents();
  if (m_xrefDatabase) {
    const auto* shown = kydbPeek<KyDbBlockTableRecord>(m_xrefDatabase->modelSpaceId());
    return shown->getGeomExtents(extents);
  }
  for (KyDbObjectId id : m_entities) {
    const auto* entity = kydbPeek<KyDbEntity>(id);
    KyDbExtents own;
    if (entity && succeeded(entity->getGeomExtents(own))) extents.addExtents(own);
  }
  return extents.isEmpty() ? Status::NoExtents : Status::Ok;
}

bool KyDbBlockTableRecord::hasAttributeDefinitions() const {
  return std::ranges::any_of(m_entities, [](KyDbObjectId id) { return kydbPeek<KyDbAttributeDefinition>(id); });
}

Status KyDbBlockTableRecord::getBlockReferenceIds(KyDbObjectIdArray& ids, bool directOnly, bool /*forceValid*/) const {
  ids.setLength(0);
  if (!isResident()) return Status::NotInDatabase;
  std::set<KyDbObjectId> found;
  std::vector<KyDbObjectId> shown{objectId()};
  std::unordered_set<KyDbObjectId> met{objectId()};
  while (!shown.empty()) {
    const KyDbObjectId block = shown.back();
    shown.pop_back();
    for (KyDbObjectId reference : database()->referencesTo(block)) {
      found.insert(reference);
      const KyDbObjectId owner = kydbPeek<KyDbObject>(reference)->ownerId();
      if (!directOnly && met.insert(owner).second) shown.push_back(owner);
    }
  }
  for (KyDbObjectId id : found) ids.append(id);
  return ids.isEmpty() ? Status::NotReferenced : Status::Ok;
}

const std::vector<KyDbObjectId>& KyDbDatabase::referencesTo(KyDbObjectId block) const {
  if (m_references.state != hostChanges()) {
    m_references.state = hostChanges();
    m_references.byBlock.clear();
    forEachObject([this](const KyDbObject& object) {
      const auto* reference = KyDbBlockReference::cast(&object);
      if (reference && !reference->isErased() && kydbPeek<KyDbObject>(reference->ownerId()))
        m_references.byBlock[reference->block()].push_back(reference->objectId());
    });
  }
  return m_references.byBlock[block];
}

Status KyDbBlockTableRecord::getSortentsTable(KyDbSortentsTable*& table, OpenMode mode, bool createWhenMissing) {
  table = nullptr;
  auto* dictionary = kydbPeek<KyDbDictionary>(extensionDictionaryId(createWhenMissing));
  if (!dictionary) return Status::KeyNotFound;
  Status status = dictionary->getAt(kSortentsKey, table, mode);
  if (status != Status::KeyNotFound || !createWhenMissing) return status;
  auto made = std::make_unique<KyDbSortentsTable>();
  made->setBlock(objectId());
  if (status = dictionary->setAt(kSortentsKey, made.get()); failed(status)) return status;
  table = made.release();
  return mode == OpenMode::Read ? table->downgradeToRead() : Status::Ok;
}

// External references ------------------------------------------------------------------------------------------------

XrefStatus KyDbBlockTableRecord::xrefStatus() const {
  if (m_path.isEmpty()) return XrefStatus::NotAnXref;
  if (m_xrefDatabase) return XrefStatus::Resolved;
  if (m_isUnloaded) return XrefStatus::Unloaded;
  return m_wasNotFound ? XrefStatus::FileNotFound : XrefStatus::Unresolved;
}

Status KyDbBlockTableRecord::pathName(KyString& path) const {
  path = m_path;
  return path.isEmpty() ? Status::NotApplicable : Status::Ok;
}

Status KyDbBlockTableRecord::setPathName(const KyString& path) {
  if (path.isEmpty()) return Status::InvalidInput;
  m_path = path;
  return Status::Ok;
}

void KyDbBlockTableRecord::clearXrefFlags() {
  m_path.clear();
  m_isOverlay = m_isUnloaded = m_wasNotFound = false;
  releaseXref();
}

void KyDbBlockTableRecord::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.field("path", m_path);
  fields.field("isOverlay", m_isOverlay);
  fields.field("isUnloaded", m_isUnloaded);
}
