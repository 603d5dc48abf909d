/*
 * Brings the entities that an element converts to into the drawing and keeps count of them per
 * design file. convertElement asks the element for a list, then for a single object, then lets it
 * write into the block itself; the first two results go through the post functions. These append
 * each entity under the limit, apply the target's transform, record which element it came from and
 * call the element's hook while the entities are still open. Texts are noted besides, for a later
 * adjustment.
 */
#include "core/session/posting.h"

#include "core/session/report.h"
#include "core/session/trans_context.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_database.h"

// Ok with nothing made is what sends convertElement on to the next way of asking, so an element
// overrides only the ways that it uses.
Status MsPostedElement::toDwgEntities(MsDwgEntities&) { return Status::Ok; }
Status MsPostedElement::toDwgEntity(std::unique_ptr<KyDbObject>&) { return Status::Ok; }
Status MsPostedElement::appendToDwg(KyDbBlockTableRecord&, KyDbObjectIdArray&) { return Status::Ok; }
Status MsPostedElement::applyToDwgObjects(const MsOpenEntities&) { return Status::Ok; }
Status MsPostedElement::finishDwgObject(KyDbObject&) { return Status::Ok; }

std::uint64_t getImportElementLimit() { return moduleState().importElementLimit; }
void setImportElementLimit(std::uint64_t limit) { moduleState().importElementLimit = limit; }

bool exceedsImportMax(std::uint64_t count) {
  std::uint64_t limit = getImportElementLimit();
  return limit != 0 && count > limit;
}

void addElementCount(std::uint32_t count, MsDatabaseBase* file) {
  // Without a file and without a current context the count is dropped silently.
  if (!file) file = currentDgnDatabase();
  if (file) file->setPostedCount(file->getPostedCount() + count);
}

bool isElementLimitReached() {
  const MsDatabaseBase* file = currentDgnDatabase();
  if (!file || !exceedsImportMax(file->getPostedCount())) return false;
  sendElementLimitMessage(file->getFileName());
  return true;
}

Status appendCountedEntity(KyDbBlockTableRecord* block, KyDbEntity* entity) {
  if (!block || !entity) return Status::MissingObject;
  MsDatabaseBase* file = currentDgnDatabase();
  if (!file) return Status::Busy;
  // The check is made for the entity about to be added: with a limit of 100 and 99 posted, 100
  // still passes; with 100 posted, 101 is refused and the host is told.
  if (exceedsImportMax(file->getPostedCount() + 1)) {
    sendElementLimitMessage(file->getFileName());
    return Status::LimitReached;
  }
  Status status = block->appendKyDbEntity(entity);
  // Counted only after the append succeeded, so refused entities use up nothing of the limit.
  if (succeeded(status)) file->setPostedCount(file->getPostedCount() + 1);
  return status;
}

namespace {

bool moves(const KyGeMatrix3d* transform) { return transform && !transform->isIdentity(); }

// Their alignment needs the host's fonts; the import lets the host adjust them at its end.
void recordText(MsDatabaseBase& file, const KyDbEntity& entity) {
  // The exact class is compared, so objects of classes derived from it are not recorded.
  if (entity.isA() == KyDbText::desc()) file.addImportedText(entity.objectId());
}

void moveEntities(const KyDbObjectIdArray& ids, const KyGeMatrix3d* transform) {
  if (!moves(transform)) return;
  for (const KyDbObjectId id : ids) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Write);
    if (entity) (void)entity->transformBy(*transform);  // refused: it stays as it was made
  }
}

}  // namespace

Status convertElement(MsPostedElement& element, const MsPostTarget& target, KyDbObjectIdArray& ids) {
  if (!target.block) return Status::InvalidInput;
  // moveEntities below moves everything in the array, so ids from earlier elements must not be in
  // it. The call is repeated once with an empty array, and its ids are added to the caller's even
  // after a failure, as those entities may be in the drawing already.
  if (!ids.isEmpty()) {
    KyDbObjectIdArray own;
    const Status status = convertElement(element, target, own);
    ids.append(own);
    return status;
  }
  MsDwgEntities entities;
  if (Status status = element.toDwgEntities(entities); failed(status)) return status;
  if (!entities.empty()) return postConvertedEntities(&element, entities, target, ids);

  std::unique_ptr<KyDbObject> object;
  if (Status status = element.toDwgEntity(object); failed(status)) return status;
  // An object that is no entity is deleted by takeAs, and the element is then asked to append by
  // itself.
  if (auto entity = takeAs<KyDbEntity>(std::move(object))) {
    return postConvertedEntity(&element, std::move(entity), target, ids);
  }
  const Status status = element.appendToDwg(*target.block, ids);
  // The post functions place their entities themselves; what the element appended on its own is
  // moved only here, also when it reported a failure.
  moveEntities(ids, target.transform);
  return status;
}

Status postConvertedEntity(MsPostedElement* element, std::unique_ptr<KyDbEntity> entity, const MsPostTarget& target,
                           KyDbObjectIdArray& ids) {
  if (!entity) return Status::Ok;
  if (!element || !target.block || !target.file) return Status::InvalidInput;
  KyDbOpened<KyDbEntity> posted = appendCountedEntityWithId(target.block, std::move(entity));
  if (!posted) return posted.status();
  const KyDbObjectId id = posted->objectId();
  // Moved before the hook runs, so that finishDwgObject sees the entity where it will lie.
  if (moves(target.transform)) (void)posted->transformBy(*target.transform);  // refused: it stays as it was made
  const Status status = element->finishDwgObject(*posted);
  // Recorded even when the hook failed, because the entity is in the drawing by then; its id,
  // however, reaches the caller only on success.
  target.file->recordPostedObject(*element, id, PostForm::Single);  // behind the pairs that the hook records
  if (failed(status)) return status;

  recordText(*target.file, *posted);
  posted.close();
  ids.append(id);
  return Status::Ok;
}

Status postConvertedEntities(MsPostedElement* element, MsDwgEntities& entities, const MsPostTarget& target,
                             KyDbObjectIdArray& ids) {
  if (!element || !target.block || !target.file) return Status::InvalidInput;
  // Taking over the list empties the caller's, and entities not yet appended are deleted with rest
  // on an early return.
  MsDwgEntities rest = std::exchange(entities, {});
  if (exceedsImportMax(target.file->getPostedCount() + static_cast<std::uint64_t>(ids.length())))
    return Status::LimitReached;

  std::vector<KyDbOpened<KyDbEntity>> posted;  // closes them on every way out
  MsOpenEntities appended;
  for (std::unique_ptr<KyDbEntity>& entity : rest) {
    if (!entity) return Status::InvalidInput;
    if (moves(target.transform)) (void)entity->transformBy(*target.transform);  // refused: it stays as it was made
    posted.push_back(appendCountedEntityWithId(target.block, std::move(entity)));
    // Entities appended before this one stay in the drawing with their ids handed out, but
    // applyToDwgObjects is not called for them.
    if (!posted.back()) return posted.back().status();
    // These pointers lead to the entities, not to the handles in posted, so they hold when that
    // vector grows.
    appended.push_back(posted.back().get());
    ids.append(appended.back()->objectId());
    target.file->recordPostedObject(*element, appended.back()->objectId(), PostForm::List);
    recordText(*target.file, *appended.back());
  }
  // Called once for the whole list, in the order of the entities, while posted still keeps them
  // open.
  return element->applyToDwgObjects(appended);
}
