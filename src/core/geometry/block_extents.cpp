#include "core/geometry/block_extents.h"

#include "core/values/nesting.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_underlay.h"

KyDbExtents computeBlockExtents(const KyDbBlockTableRecord* block, InsertionPoints points) {
  KyDbExtents extents;
  if (!block) return extents;
  for (auto it = block->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
    KyDbExtents own;
    if (!entity || failed(entity->getGeomExtents(own))) continue;
    extents.addExtents(own);
    if (points == InsertionPoints::Count && entity->isA() == KyDbBlockReference::desc()) {
      extents.addPoint(static_cast<const KyDbBlockReference&>(*entity).position());
    }
  }
  return extents.isEmpty() ? KyDbExtents({}, {}) : extents;
}

KyDbExtents MsOwnExtents::of(const KyDbEntity& entity) {
  KyDbExtents extents;
  if (KyDbUnderlayReference::cast(&entity)) return extents;
  const auto* reference = KyDbBlockReference::cast(&entity);
  const Contents* shown = reference ? &contentsOf(reference->block()) : nullptr;
  if (!shown || !shown->holdsReferences) {
    (void)entity.getGeomExtents(extents);  // without any the box stays empty
    return extents;
  }
  extents = shown->extents;
  if (!extents.isEmpty()) extents.transformBy(reference->blockTransform());
  return extents;
}

// Drawings can show a block thousands of times. One that shows itself, or lies too deep, counts as empty there.
const MsOwnExtents::Contents& MsOwnExtents::contentsOf(KyDbObjectId id) {
  const auto [known, isNew] = m_contents.try_emplace(id);
  Contents& contents = known->second;
  if (!isNew || m_depth == kDeepestNesting) return contents;
  ++m_depth;
  const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
  contents = block ? look(*block) : Contents();
  --m_depth;
  return contents;
}

MsOwnExtents::Contents MsOwnExtents::look(const KyDbBlockTableRecord& block) {
  Contents contents{.holdsReferences = !block.path().isEmpty(), .extents = {}};
  if (contents.holdsReferences) return contents;
  for (const KyDbObjectId id : block.entityIds()) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
    if (!entity) continue;
    const auto* reference = KyDbBlockReference::cast(entity.get());
    contents.holdsReferences |=
        KyDbUnderlayReference::cast(entity.get()) || (reference && contentsOf(reference->block()).holdsReferences);
    contents.extents.addExtents(of(*entity));
  }
  return contents;
}
