// The objects of a drawing by handle, and what every drawing holds from the start.
#include "platform/host/database/db_database.h"

#include <charconv>
#include <ranges>

#include "platform/host/database/object_state.h"

namespace {

// By number, null where a database is gone. Never destroyed: databases may outlive the end of main().
constinit std::vector<KyDbDatabase*>* g_databases = nullptr;
// An id is one 64-bit value, the handle in the low kHandleBits and the database number above them;
// this is how many numbers fit, the unused 0 among them.
constexpr std::uint64_t kMaxDatabases = std::uint64_t{1} << (64 - KyDbObjectId::kHandleBits);

std::vector<KyDbObjectId>& abandonedObjects() {  // open when their database went
  static std::vector<KyDbObjectId> ids;
  return ids;
}

}  // namespace

// Numbers are not given again before the list has reached kMaxDatabases. Until then an id kept
// from a destroyed database finds null, not an object of a newer database.
std::uint64_t registerDatabase(KyDbDatabase* database) {
  if (!g_databases) g_databases = new std::vector<KyDbDatabase*>{nullptr};  // number 0 would make ids null
  std::size_t number = g_databases->size();
  if (number >= kMaxDatabases) {
    number =
        static_cast<std::size_t>(std::ranges::find(*g_databases | std::views::drop(1), nullptr) - g_databases->begin());
    (*g_databases)[number] = database;
  } else {
    g_databases->push_back(database);
  }
  return number;
}

// The slot stays, nulled, because the numbers of the other databases are their places in this
// list.
void unregisterDatabase(std::uint64_t number) { (*g_databases)[number] = nullptr; }

KyDbDatabase* KyDbObjectId::database() const {
  const std::uint64_t number = m_value >> kHandleBits;
  return number != 0 && g_databases && number < g_databases->size() ? (*g_databases)[number] : nullptr;
}

std::vector<KyDbObjectId> openObjects() {
  std::vector<KyDbObjectId> ids = std::exchange(abandonedObjects(), {});
  if (!g_databases) return ids;
  for (KyDbDatabase* database : *g_databases)
    if (database) database->collectOpenObjects(ids);
  return ids;
}

KyDbDatabase::KyDbDatabase(Registered) : m_number(registerDatabase(this)) {}

// It is made by then: when its contents fail, the destructor takes it off the list.
KyDbDatabase::KyDbDatabase(Contents contents) : KyDbDatabase(Registered()) {
  if (contents == Contents::Default) makeContents();
}

KyDbDatabase::~KyDbDatabase() {
  // Must run before clear(), while the objects still exist. A failed allocation is swallowed,
  // since an exception leaving a destructor would end the program.
  try {
    collectOpenObjects(abandonedObjects());
  } catch (const std::bad_alloc&) {  // they are only told of
  }
  clear();
  kydbForgetXrefs(*this);
  // Last, so that ids still lead to this database while its objects are destroyed.
  unregisterDatabase(m_number);
}

void KyDbDatabase::collectOpenObjects(std::vector<KyDbObjectId>& ids) const {
  forEachObject([&](const KyDbObject& object) {
    if (object.m_isWritten || object.m_readers > 0) ids.push_back(object.objectId());
  });
}

void KyDbDatabase::clear() {
  // reset() nulls the page pointer before it deletes the page, so objectAt finds null for that
  // page while its objects are being destroyed.
  for (std::unique_ptr<Page>& page : m_pages) page.reset();
  m_pages.clear();
  m_objectCount = 0;
  m_nextHandle = 1;
  static_cast<KyDbHeader&>(*this) = KyDbHeader();
  m_tables = {};
  m_namedObjects = m_currentSpace = KyDbObjectId();
}

// Objects ------------------------------------------------------------------------------------------------------------

Status KyDbDatabase::addObject(KyDbObject* object, KyDbObjectId& id, KyDbObjectId owner) {
  if (!object) return Status::InvalidInput;
  if (object->isResident()) return Status::AlreadyInDatabase;
  // Outside the try block: the allocations in makeResident come before it takes the object, so
  // when one fails there is nothing to take back.
  makeResident(object, m_nextHandle, owner);
  try {
    makePartsResident(object);
    object->becameResident();
  } catch (...) {
    takeBack(object);
    throw;
  }
  id = object->objectId();
  return Status::Ok;
}

void KyDbDatabase::makeResident(KyDbObject* object, std::uint64_t handle, KyDbObjectId owner) {
  // Handle 2050 lies in page 2 at place 2, as a page holds 1024. Pages skipped on the way stay
  // null until a handle falls into them.
  const std::size_t page = handle / kPageSize;
  if (page >= m_pages.size()) m_pages.resize(page + 1);
  if (!m_pages[page]) m_pages[page] = std::make_unique<Page>();
  (*m_pages[page])[handle % kPageSize].reset(object);
  object->m_id = idOf(handle);
  object->m_owner = owner;
  object->m_isWritten = true;
  countLooseObject(-1);
  ++m_objectCount;
  // The handle need not be the next one: with 5 next, handle 32 moves it to 33, while handle 3
  // leaves it at 5.
  m_nextHandle = std::max(m_nextHandle, handle + 1);
}

void KyDbDatabase::makePartsResident(KyDbObject* owner) {
  auto takeIn = [this, owner](KyDbPart& part) {
    if (!part.object) return;
    // If this throws, the part still owns its object. Once it succeeds, the part lets go and notes
    // the id at once, because takeBack finds a resident part by that id alone.
    makeResident(part.object.get(), m_nextHandle, owner->objectId());
    KyDbObject* object = part.object.release();
    part.id = object->objectId();
    // Depth first: an object is told that it became resident after its own parts have been. Parts
    // end up closed; only the outermost object stays open for write.
    makePartsResident(object);
    object->becameResident();
    object->m_isWritten = false;
  };
  owner->visitParts(takeIn);
  if (owner->m_extras) takeIn(owner->m_extras->field);
}

void KyDbDatabase::takeBack(KyDbObject* object) noexcept {
  // Also undoes a makePartsResident that stopped halfway: a part that still holds its object is
  // not resident yet and is passed over.
  const auto takeOut = [this](KyDbPart& part) {
    KyDbObject* resident = part.object ? nullptr : objectAt(part.id.handle());
    if (!resident) return;
    // The recursive call releases the slot before the part takes the pointer back, otherwise both
    // would own the object.
    takeBack(resident);
    part.object.reset(resident);
    part.id = {};
  };
  object->visitParts(takeOut);
  if (object->m_extras) takeOut(object->m_extras->field);
  const std::uint64_t handle = object->m_id.handle();
  (void)(*m_pages[handle / kPageSize])[handle % kPageSize].release();  // its maker has it
  object->m_id = object->m_owner = {};
  object->m_isWritten = false;
  countLooseObject(1);
  // m_nextHandle is not wound back, so the handles used up here are not given to later objects.
  --m_objectCount;
}

Status KyDbDatabase::getKyDbObjectId(KyDbObjectId& id, bool /*create*/, const KyString& handleText) const {
  id = KyDbObjectId();
  const std::string digits = handleText.toUtf8();
  std::uint64_t handle = 0;
  // Hexadecimal, and the whole text must be used up: "1F" gives 31, while "1G", "0x1F" and an
  // empty text end in UnknownObject.
  auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), handle, 16);
  if (error != std::errc() || end != digits.data() + digits.size()) return Status::UnknownObject;
  const KyDbObject* object = objectAt(handle);
  if (!object) return Status::UnknownObject;
  id = object->objectId();
  return Status::Ok;
}

// Contents -----------------------------------------------------------------------------------------------------------

Status KyDbDatabase::namedObjects(KyDbDictionary*& dictionary, OpenMode mode) const {
  return kydbOpenObject(dictionary, m_namedObjects, mode);
}
Status KyDbDatabase::groupDictionary(KyDbDictionary*& dictionary, OpenMode mode) const {
  return kydbOpenObject(dictionary, m_groups, mode);
}
Status KyDbDatabase::getMLStyleDictionary(KyDbDictionary*& dictionary, OpenMode mode) const {
  return kydbOpenObject(dictionary, m_mlineStyles, mode);
}
Status KyDbDatabase::layoutDictionary(KyDbDictionary*& dictionary, OpenMode mode) const {
  return kydbOpenObject(dictionary, m_layouts, mode);
}

Status KyDbDatabase::setCurrentSpace(KyDbObjectId blockId) {
  const auto* block = kydbPeek<KyDbBlockTableRecord>(blockId);
  if (!block || !block->isLayout() || block->database() != this) return Status::InvalidInput;
  m_currentSpace = blockId;
  return Status::Ok;
}

Status KyDbDatabase::updateExt(bool /*bestFit*/) {
  const auto* modelSpace = kydbPeek<KyDbBlockTableRecord>(m_modelSpace);
  if (!modelSpace) return Status::UnknownObject;
  KyDbExtents extents;
  // Failing extents count as empty, so the corners go to the origin instead of keeping the values
  // of an earlier call.
  const bool isEmpty = failed(modelSpace->getGeomExtents(extents)) || extents.isEmpty();
  m_extmin = isEmpty ? KyGePoint3d() : extents.minPoint();
  m_extmax = isEmpty ? KyGePoint3d() : extents.maxPoint();
  return Status::Ok;
}

Status KyDbDatabase::getFilename(KyString& path) const {
  path = m_filename;
  return path.isEmpty() ? Status::NotApplicable : Status::Ok;
}

const wchar_t* KyDbDatabase::originalFileName() const { return m_filename.isEmpty() ? nullptr : m_filename.c_str(); }
