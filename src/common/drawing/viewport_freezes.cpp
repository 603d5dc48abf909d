/*
 * Notes a loss when a viewport on a paper layout hides a reference by a layer that will no longer
 * hide it in a design. tellShown first asks whether the reference reaches model space, then
 * compares its layers with the frozen ones of each viewport. Both answers are kept in the object:
 * the viewports are read once, at the first call that needs them, so one object should serve one
 * drawing.
 */
#include "common/drawing/viewport_freezes.h"

#include <algorithm>

#include "common/drawing/entity_order.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/drawing_symbols.h"
#include "core/session/losses.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"

namespace {

// The first viewport is the sheet itself, whose list counts for what lies on the paper.
std::vector<std::unordered_set<KyDbObjectId>> readViewports(const KyDbDatabase& drawing) {
  std::vector<std::unordered_set<KyDbObjectId>> viewports;
  const auto read = [&](const KyDbBlockTableRecord& block) {
    if (block.layout().isNull() || block.objectId() == drawing.modelSpaceId()) return Status::Ok;
    const KyDbOpened<KyDbBlockTableRecord> paper(block.objectId(), OpenMode::Read);
    KyDbObjectIdArray ids, layers;
    if (!paper || failed(collectExportOrder(*paper, SpaceKind::Paper, ids))) return Status::Ok;
    bool isSheet = true;
    for (const KyDbObjectId id : ids) {
      const KyDbOpened<KyDbViewport> viewport(id, OpenMode::Read);
      // The flag is used up only by an entity that opens as a viewport, so other entities ahead of
      // the sheet don't count as it.
      if (!viewport || std::exchange(isSheet, false) || failed(viewport->getFrozenLayerList(layers))) continue;
      if (!layers.isEmpty()) viewports.emplace_back(layers.begin(), layers.end());
    }
    return Status::Ok;
  };
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, read);  // only a note hangs on it
  return viewports;
}

bool isHiddenEverywhere(KyDbObjectId id) {
  const KyDbOpened<KyDbLayerTableRecord> layer(id, OpenMode::Read);
  return layer && isHidden(*layer);
}

}  // namespace

bool MsViewportFreezes::isInModelSpace(KyDbObjectId block, const KyDbDatabase& drawing) {
  // Climbs from the block to the owners of its references until model space turns up. With A
  // inserted in B and B in model space, the owners grow to A, B, model space, and the third ends
  // the search. The set of seen owners keeps a block from being queued twice.
  const auto [known, isNew] = m_inModelSpace.try_emplace(block, false);
  if (!isNew) return known->second;
  std::unordered_set<KyDbObjectId> seen{block};
  std::vector<KyDbObjectId> owners{block};
  for (std::size_t i = 0; i < owners.size(); ++i) {
    if (owners[i] == drawing.modelSpaceId()) return known->second = true;
    for (const KyDbObjectId id : drawing.referencesTo(owners[i])) {
      const KyDbOpened<KyDbEntity> reference(id, OpenMode::Read);
      if (reference && seen.insert(reference->ownerId()).second) owners.push_back(reference->ownerId());
    }
  }
  return false;
}

void MsViewportFreezes::tellShown(const KyDbEntity& outermost, std::span<const KyDbObjectId> around,
                                  std::initializer_list<KyDbObjectId> stillHiding) {
  const KyDbDatabase* drawing = outermost.database();
  if (!drawing || !isInModelSpace(outermost.ownerId(), *drawing)) return;
  if (!m_viewports) m_viewports = readViewports(*drawing);
  for (const Layers& frozen : *m_viewports) {
    const auto isFrozen = [&](KyDbObjectId layer) { return frozen.contains(layer); };
    const auto found = std::ranges::find_if(around, isFrozen);
    // With A around and B still hiding, a viewport that freezes only A is told of; one that
    // freezes both is not, as B goes on hiding the reference.
    if (found == around.end() || std::ranges::any_of(stillHiding, isFrozen)) continue;
    // A layer hidden in the whole drawing hides the reference whatever the viewports do, so the
    // remaining ones need no look.
    if (std::ranges::any_of(stillHiding, isHiddenEverywhere)) return;
    if (const KyDbOpened<KyDbLayerTableRecord> layer(*found, OpenMode::Read); layer)
      recordLossOnce(MsLoss::ThawedInBlock, layer->name());
  }
}
