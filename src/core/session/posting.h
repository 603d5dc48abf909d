// How converted entities get into the drawing: counted against the host's element limit, placed, tied to the element
// they came from, and handed to that element once more before they are closed. Runs for every element.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/host/entities/db_entity.h"

class KyDbBlockTableRecord;
class MsDatabaseBase;

using MsDwgEntities = std::vector<std::unique_ptr<KyDbEntity>>;
using MsOpenEntities = std::vector<KyDbEntity*>;

// What an import asks of an element of any version. The base does nothing in all of it.
class MsPostedElement {
 public:
  virtual ~MsPostedElement() = default;

  // Asked in this order until something was made. New objects belong to the caller.
  [[nodiscard]] virtual Status toDwgEntities(MsDwgEntities& entities);
  [[nodiscard]] virtual Status toDwgEntity(std::unique_ptr<KyDbObject>& object);
  // Puts what it makes into the target itself, and finishes it.
  [[nodiscard]] virtual Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);

  // Before the new entities are closed; they are in the drawing and open for write. The first for those of
  // toDwgEntities, the second for that of toDwgEntity.
  [[nodiscard]] virtual Status applyToDwgObjects(const MsOpenEntities& entities);
  [[nodiscard]] virtual Status finishDwgObject(KyDbObject& object);
};

// Where entities go and which element they come from.
struct MsPostTarget {
  KyDbBlockTableRecord* block = nullptr;    // open for write
  MsDatabaseBase* file = nullptr;           // the element's
  const KyGeMatrix3d* transform = nullptr;  // null: they lie where they belong
};

// The road of every element into the drawing: asks it for entities, and posts what it made. New ids go behind those
// that the array holds.
[[nodiscard]] Status convertElement(MsPostedElement& element, const MsPostTarget& target, KyDbObjectIdArray& ids);

// For what was made already. On success and on failure nothing stays with the caller: what could not be appended is
// deleted.
[[nodiscard]] Status postConvertedEntity(MsPostedElement* element, std::unique_ptr<KyDbEntity> entity,
                                         const MsPostTarget& target, KyDbObjectIdArray& ids);
[[nodiscard]] Status postConvertedEntities(MsPostedElement* element, MsDwgEntities& entities,
                                           const MsPostTarget& target, KyDbObjectIdArray& ids);

// A new object as the class that it should be of; null, and the object is gone, when it is of another.
template <class T, class Base>
std::unique_ptr<T> takeAs(std::unique_ptr<Base> object) {
  return std::unique_ptr<T>(T::cast(object.get()) ? static_cast<T*>(object.release()) : nullptr);
}

// Appends one entity without the hooks. On success it belongs to the drawing and is open for write; on a failure it
// stays the caller's. LimitReached when the file has made as many objects as the host allows.
[[nodiscard]] Status appendCountedEntity(KyDbBlockTableRecord* block, KyDbEntity* entity);

// The same for an entity that nobody needs when it is refused: it is deleted then. Else it comes back with its id, and
// closes itself.
template <class T>
[[nodiscard]] KyDbOpened<T> appendCountedEntityWithId(KyDbBlockTableRecord* block, std::unique_ptr<T> entity) {
  Status status = appendCountedEntity(block, entity.get());
  return failed(status) ? KyDbOpened<T>(status) : KyDbOpened<T>(entity.release());
}

// The limit holds for each design file; 0 is none.
std::uint64_t getImportElementLimit();
void setImportElementLimit(std::uint64_t limit);
bool exceedsImportMax(std::uint64_t count);
void addElementCount(std::uint32_t count, MsDatabaseBase* file = nullptr);  // null: the current context's
bool isElementLimitReached();                                               // tells the host so too
