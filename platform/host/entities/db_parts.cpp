/*
 * Keeps an ordered list of parts for an entity and carries out the entity's work by passing each
 * call to the parts. A part is held directly while the owner is not resident, and by id once the
 * database has taken it.
 */
#include "platform/host/entities/db_parts.h"

#include "platform/host/database/db_database.h"

Status KyDbPartList::append(KyDbObject& owner, std::unique_ptr<KyDbObject>& part) {
  if (!part) return Status::NullObject;
  if (!owner.isResident()) {
    m_parts.emplace_back(std::move(part));
    return Status::Ok;
  }
  KyDbObjectId id;
  // Captures id by reference, so the entry gets the value it has when addObject runs this, not the
  // null one of now.
  const auto enter = [&] { return m_parts.emplace_back().id = id, Status::Ok; };
  const Status status = owner.database()->addObject(part.get(), id, owner.objectId(), enter);
  if (succeeded(status)) (void)part.release();  // the database has it
  return status;
}

Status KyDbStoredEntity::appendPart(std::unique_ptr<KyDbEntity>& part) { return m_parts.append(*this, part); }

Status KyDbStoredEntity::transformBy(const KyGeMatrix3d& matrix) {
  return m_parts.forEach<KyDbEntity>([&](KyDbEntity& part) { return part.transformBy(matrix); });
}

Status KyDbStoredEntity::getGeomExtents(KyDbExtents& extents) const {
  // Gathered apart, so the caller's extents stay untouched when no part has any.
  KyDbExtents all;
  (void)m_parts.forEach<KyDbEntity>([&](const KyDbEntity& part) {
    if (KyDbExtents box; succeeded(part.getGeomExtents(box))) all.addExtents(box);
    return Status::Ok;
  });
  if (all.isEmpty()) return Status::NoExtents;
  extents = all;
  return Status::Ok;
}

Status KyDbStoredEntity::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  if (m_parts.length() == 0) return Status::NotApplicable;
  return m_parts.forEach<KyDbEntity>([&](const KyDbEntity& part) {
    parts.push_back(part.copy());
    return Status::Ok;
  });
}

bool KyDbStoredEntity::worldDraw(KyGiWorldDraw* draw) const {
  // LimitReached serves as a stop signal here: the first nested() that answers true ends the walk
  // and makes the result true.
  return m_parts.forEach<KyDbEntity>([&](const KyDbEntity& part) {
    return draw->geometry().nested(part) ? Status::LimitReached : Status::Ok;
  }) == Status::LimitReached;
}

void KyDbStoredEntity::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  m_parts.visitFields("parts", fields);
}
