// How converted entities get into the drawing: counted against the host's element limit, placed, tied to the element
// they came from, and handed to that element once more before and after they are closed. Runs for every element.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/host/entities/db_entity.h"

class KyDbBlockTableRecord;
class MsDatabaseBase;

// What posting asks of an element of any generation. The forms with a block table id serve entities that were made
// through the block table. The base does nothing in all of them.
class MsPostedElement {
 public:
  virtual ~MsPostedElement() = default;

  // Before the entities are closed; they are in the drawing and open for write.
  [[nodiscard]] virtual Status applyColorAndConvert(KyDbObjectId blockTable, KyDbObject& object);
  [[nodiscard]] virtual Status applyToDwgEntitiesInBlock(KyDbObjectId blockTable,
                                                         const std::vector<KyDbEntity*>& entities);
  [[nodiscard]] virtual Status applyToDwgEntities(const std::vector<KyDbEntity*>& entities);
  [[nodiscard]] virtual Status applyColorAndConvertTo(KyDbObject& object);

  // After they were closed. The ids are all that the array of the caller holds.
  [[nodiscard]] virtual Status finishDwgBlockReference(KyDbObjectId blockTable, KyDbObjectId id);
  [[nodiscard]] virtual Status finishDwgEntityIdsInBlock(KyDbObjectId blockTable, const KyDbObjectIdArray& ids);
  [[nodiscard]] virtual Status finishDwgEntityIds(const KyDbObjectIdArray& ids);
  [[nodiscard]] virtual Status finishDwgEntityId(KyDbObjectId id);
};

// Where entities go and which element they come from.
struct MsPostTarget {
  KyDbBlockTableRecord* block = nullptr;  // open for write
  MsDatabaseBase* file = nullptr;         // the element's
  bool intoBlock = false;                 // made through the block table: the hooks with its id are called
  KyDbObjectId blockTable;
  const KyGeMatrix3d* transform = nullptr;  // null: they lie where they belong
};

// New ids go behind those that the array holds. On success and on failure nothing stays with the caller: what could not
// be appended is deleted.
[[nodiscard]] Status postConvertedEntity(MsPostedElement* element, std::unique_ptr<KyDbEntity> entity,
                                         const MsPostTarget& target, KyDbObjectIdArray& ids);
[[nodiscard]] Status postConvertedEntities(MsPostedElement* element, std::vector<std::unique_ptr<KyDbEntity>>& entities,
                                           const MsPostTarget& target, KyDbObjectIdArray& ids);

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
