/*
 * Computes the boxes around blocks and entities. computeBlockExtents adds up what the host reports
 * for each entity, while MsOwnExtents builds the box of a reference itself when something in it
 * must not count: an underlay, a block with a path or an invisible attribute. Its methods call
 * each other down through nested blocks, and contentsOf keeps one result per block and limits the
 * depth.
 */
#include "core/geometry/block_extents.h"

#include <algorithm>

#include "core/values/nesting.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_underlay.h"

namespace {

// Many programs leave it at 0,0, however far away the block lies.
bool hasHiddenAttribute(const KyDbBlockReference& reference) {
  return std::ranges::any_of(reference.attributeIds(), [](KyDbObjectId id) {
    const auto* attribute = kydbPeek<KyDbAttribute>(id);
    return attribute && attribute->isInvisible();
  });
}

}  // namespace

KyDbExtents computeBlockExtents(const KyDbBlockTableRecord* block, InsertionPoints points) {
  KyDbExtents extents;
  if (!block) return extents;
  for (auto it = block->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
    KyDbExtents own;
    // An entity without extents is passed over entirely, its insertion point included.
    if (!entity || failed(entity->getGeomExtents(own))) continue;
    extents.addExtents(own);
    if (points == InsertionPoints::Count && entity->isA() == KyDbBlockReference::desc()) {
      extents.addPoint(static_cast<const KyDbBlockReference&>(*entity).position());
    }
  }
  // Without any extents the result is a point at the origin, whereas a missing block gives an
  // empty box.
  return extents.isEmpty() ? KyDbExtents({}, {}) : extents;
}

KyDbExtents MsOwnExtents::of(const KyDbEntity& entity) {
  KyDbExtents extents;
  // An underlay passes neither branch, so its box stays empty.
  if (!holdsUncounted(entity)) {
    (void)entity.getGeomExtents(extents);  // without any the box stays empty
  } else if (const auto* reference = KyDbBlockReference::cast(&entity)) {
    extents = contentsOf(reference->block()).extents;
    // The contents are kept in the block's own coordinates, so each reference transforms its copy.
    // The attributes come after this, as their boxes are added untransformed.
    if (!extents.isEmpty()) extents.transformBy(reference->blockTransform());
    for (const KyDbObjectId id : reference->attributeIds()) {
      const auto* attribute = kydbPeek<KyDbAttribute>(id);
      KyDbExtents box;
      if (attribute && !attribute->isInvisible() && succeeded(attribute->getGeomExtents(box))) extents.addExtents(box);
    }
  }
  return extents;
}

bool MsOwnExtents::holdsUncounted(const KyDbEntity& entity) {
  const auto* reference = KyDbBlockReference::cast(&entity);
  return KyDbUnderlayReference::cast(&entity) ||
         (reference && (hasHiddenAttribute(*reference) || contentsOf(reference->block()).holdsUncounted));
}

// Drawings can show a block thousands of times. One that shows itself, or lies too deep, counts as empty there.
const MsOwnExtents::Contents& MsOwnExtents::contentsOf(KyDbObjectId id) {
  // The empty entry must be there before the block is looked into: a block that shows itself finds
  // it and stops. Nested calls add entries while this reference is held, so the map must keep
  // references to its elements valid.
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
  Contents contents{.holdsUncounted = !block.path().isEmpty(), .extents = {}};
  // What such a block holds is not looked at, and its box stays empty.
  if (contents.holdsUncounted) return contents;
  for (const KyDbObjectId id : block.entityIds()) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
    if (!entity) continue;
    // The flag climbs through every level of nesting, so an underlay deep inside marks all blocks
    // around it. The loop goes on after a hit, because the box still needs the other entities.
    contents.holdsUncounted |= holdsUncounted(*entity);
    contents.extents.addExtents(of(*entity));
  }
  return contents;
}
