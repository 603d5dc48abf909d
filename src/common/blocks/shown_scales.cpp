/*
 * Finds how large a block shows by going from it outwards through whatever places it. findPlaces
 * reads the whole drawing once and notes the owners and factors for each block; scaleOf multiplies
 * along these and keeps the results. Both maps belong to m_drawing and are rebuilt only when a
 * block of another drawing is asked for, so later changes to the same drawing don't count.
 */
#include "common/blocks/shown_scales.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/drawing/symbol_tables.h"
#include "core/values/nesting.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/entities/db_block_reference.h"

double MsShownScales::of(const KyDbBlockTableRecord& block) {
  if (block.database() != std::exchange(m_drawing, block.database())) findPlaces();
  return scaleOf(block.objectId(), 0);
}

// A dimension shows a block too, in its own size.
void MsShownScales::findPlaces() {
  m_places.clear();
  m_scales.clear();
  if (!m_drawing) return;
  const auto visit = [this](const KyDbBlockTableRecord& owner) {
    for (const KyDbObjectId id : owner.entityIds()) {
      const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
      if (const auto* reference = KyDbBlockReference::cast(entity.get())) {
        const KyGeScale3d& scale = reference->scaleFactors();
        // Mirroring doesn't matter: (-3, 1, 1) counts as 3.
        const double largest = std::max({std::abs(scale.x), std::abs(scale.y), std::abs(scale.z)});
        m_places[reference->block()].push_back({owner.objectId(), largest});
      } else if (const auto* dimension = KyDbDimension::cast(entity.get())) {
        m_places[dimension->block()].push_back({owner.objectId(), 1.0});
      }
    }
    return Status::Ok;
  };
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(*m_drawing, visit);  // what cannot be read shows nothing
}

double MsShownScales::scaleOf(KyDbObjectId block, int depth) {
  // The 1.0 is stored before the recursion, so a block that leads back to itself finds it there
  // and the search ends.
  const auto [known, isNew] = m_scales.try_emplace(block, 1.0);  // also while a damaged drawing leads here again
  const auto places = m_places.find(block);
  if (!isNew || places == m_places.end() || depth > kDeepestNesting) return known->second;
  double largest = 0.0;
  // A block placed at 2 in another, which is placed at 3 in the model, shows at 6.
  for (const Place& place : places->second) largest = std::max(largest, place.scale * scaleOf(place.owner, depth + 1));
  // Looked up anew, as the recursion may have added entries and so made the iterator known
  // invalid.
  return m_scales[block] = largest;
}
