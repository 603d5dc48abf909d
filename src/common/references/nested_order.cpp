/*
 * Decides whether something attached within a block goes above or below the whole block, by what
 * overlaps it before and after it in the order of drawing. The caller enters a block, calls next
 * after each entity and leaves again. Answers depend on earlier ones, because what went above is
 * remembered for the whole walk.
 */
#include "common/references/nested_order.h"

#include "common/blocks/block_references.h"
#include "common/blocks/cell_contents.h"
#include "common/drawing/covering.h"
#include "core/session/losses.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_underlay.h"

const MsDrawnParts& MsNestedOrder::partsOf(const KyDbBlockTableRecord& block) {
  // Levels keep pointers to these lists, which stay valid because an unordered_map doesn't move
  // its elements when it grows.
  const auto [known, isNew] = m_known.try_emplace(block.objectId());
  MsDrawnParts& parts = known->second;
  if (!isNew) return parts;
  (void)forEachEntity(block, [&](const KyDbEntity& entity) {  // what cannot be read ends the walk of the caller too
    // What doesn't count still gets an entry, with an empty box, so that positions match the walk.
    const bool counts = !isAttached(entity) && isShown(entity);
    parts.push_back({entity.objectId(), counts ? shownBoxOf(entity) : KyDbExtents(), coversOthers(entity, m_tests)});
    return Status::Ok;
  });
  return parts;
}

void MsNestedOrder::enter(const KyDbBlockTableRecord& block, const KyGeMatrix3d& toWorld) {
  m_levels.push_back({&partsOf(block), toWorld});
}

// Lines on lines look the same in any order.
MsNestedOrder::Neighbours MsNestedOrder::findNeighbours(const KyDbExtents& box, const KyDbExtents& inWorld,
                                                        bool covers) const {
  Neighbours found;
  const auto add = [&](bool isBelow, bool isFill) {
    (isBelow ? found.areBelow : found.areAbove) = true;
    found.isFillBelow |= isBelow && isFill;
  };
  for (const Above& above : m_above) {
    if ((covers || above.covers) && overlap(above.box, inWorld)) add(true, above.covers);
  }
  for (const Level& level : m_levels) {
    KyDbExtents here = box;
    // From the innermost block to the world, and from there into the block of this level.
    if (&level != &m_levels.back()) here.transformBy(level.toWorld.inverse() * m_levels.back().toWorld);
    for (std::size_t i = 0; i < level.parts->size(); ++i) {
      const MsDrawnPart& part = (*level.parts)[i];
      // The part at the current position is the attachment itself or, further out, the reference
      // that leads to it.
      if (i == level.at || !(covers || part.covers) || !overlap(part.box, here)) continue;
      const KyDbOpened<KyDbEntity> entity(part.id, OpenMode::Read);
      // For a fill the boxes suffice; lines must really reach in. What can't be opened counts as
      // reaching.
      if (part.covers || !entity || reachesInto(*entity, here)) add(i < level.at, part.covers);
    }
  }
  return found;
}

bool MsNestedOrder::goesAbove(const KyDbEntity& attached) {
  const KyDbExtents box = shownBoxOf(attached);
  if (box.isEmpty()) return false;
  KyDbExtents inWorld = box;
  inWorld.transformBy(m_levels.back().toWorld);
  const bool covers = coversOthers(attached, m_tests);
  const Neighbours neighbours = findNeighbours(box, inWorld, covers);
  const bool isBetween = neighbours.areBelow && neighbours.areAbove;
  if (isBetween) recordLoss(MsLoss::NestedOrder, fileOfAttached(attached));
  // Between two neighbours, a fill below decides for above, where it can't hide the attachment.
  // With only lines below it goes below.
  const bool isAbove = isBetween ? neighbours.isFillBelow : neighbours.areBelow;
  if (isAbove) m_above.push_back({inWorld, covers});
  return isAbove;
}
