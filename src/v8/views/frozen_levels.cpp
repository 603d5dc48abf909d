/*
 * Translates what a viewport freezes into levels, and hidden levels into layers to freeze. Layers
 * and levels need not match one to one, so both directions first collect what shows and then hide
 * only what shares nothing with it. Where that keeps something visible, the loss is recorded
 * instead of hiding too much.
 */
#include "v8/views/frozen_levels.h"

#include <unordered_set>

#include "common/drawing/symbol_tables.h"
#include "core/session/drawing_symbols.h"
#include "core/session/losses.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_tables.h"
#include "v8/file/database.h"
#include "v8/tables/level.h"

namespace {

// Of the layers that show in the viewport: a mapping can put others on the same levels.
std::unordered_set<std::uint64_t> findShownLevels(const KyDbViewport& viewport, const KyDbObjectIdArray& frozen,
                                                  const MsDatabase& file) {
  std::unordered_set<std::uint64_t> shown;
  const std::unordered_set<KyDbObjectId> hidden(frozen.begin(), frozen.end());
  (void)forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(*viewport.database(), [&](const auto& layer) {
    std::vector<std::uint64_t> levels;
    const bool isShown = !isHidden(layer) && !hidden.contains(layer.objectId());
    if (isShown && file.findElementIdsForDwgId(layer.objectId(), levels)) shown.insert(levels.begin(), levels.end());
    return Status::Ok;
  });
  return shown;
}

}  // namespace

std::vector<std::uint64_t> findFrozenLevels(const KyDbViewport& viewport, const MsDatabase& file) {
  std::vector<std::uint64_t> all;
  KyDbObjectIdArray layers;
  // Returning here spares the walk over the whole layer table when nothing is frozen.
  if (failed(viewport.getFrozenLayerList(layers)) || layers.isEmpty()) return all;
  const std::unordered_set<std::uint64_t> shown = findShownLevels(viewport, layers, file);
  const bool hasReferences = file.getTransOptions().translationOption != exportmode::kSkip;
  for (KyDbObjectId id : layers) {
    std::vector<std::uint64_t> levels;
    (void)file.findElementIdsForDwgId(id, levels);  // none for layers of references
    const KyDbOpened<KyDbLayerTableRecord> layer(id, OpenMode::Read);
    const bool showed = hasReferences && layer && !isHidden(*layer);
    if (levels.empty() && showed && layer->isDependent()) recordLossOnce(MsLoss::ThawedLayer, layer->name());
    for (const std::uint64_t level : levels) {
      // If frozen layer A and visible layer B both map to level 7, freezing 7 would hide B too. So
      // 7 is left out and the loss is noted under A.
      if (!shown.contains(level)) {
        all.push_back(level);
      } else if (layer) {
        recordLossOnce(MsLoss::ShownLevel, layer->name());
      }
    }
  }
  return all;
}

KyDbObjectIdArray findLayersToFreeze(const MsDatabase& file, const std::function<bool(const MsLevel&)>& isHidden) {
  // Two passes are needed, since a shown level may come after a hidden one of the same layer.
  // Levels that are neither hidden by the callback nor shown count for neither side, and so do not
  // stop a layer from being frozen.
  std::unordered_set<KyDbObjectId> shown;
  std::vector<std::pair<KyDbObjectId, const MsLevel*>> hidden;
  for (const MsLevel* level : file.getLevelHeader()->levels()) {
    KyDbObjectId layer;
    if (!file.findDwgLayerIdForLevel(level->getLevelId(), layer)) continue;
    if (isHidden(*level)) {
      hidden.emplace_back(layer, level);
    } else if (level->isShown()) {
      shown.insert(layer);
    }
  }
  KyDbObjectIdArray layers;
  for (const auto& [layer, level] : hidden) {
    if (shown.contains(layer)) {
      recordLossOnce(MsLoss::ShownLevel, level->getName());
    } else {
      layers.append(layer);
    }
  }
  return layers;
}
