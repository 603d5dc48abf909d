#include "common/drawing/new_dashes.h"

#include <algorithm>
#include <cmath>

#include "common/drawing/readout.h"
#include "core/session/trans_context.h"
#include "core/values/text_helpers.h"
#include "core/values/tolerance.h"
#include "platform/host/database/db_database.h"

namespace {

// What shows dashes as the user's own entities do.
class UsersDashes {
 public:
  UsersDashes(const KyDbDatabase& drawing, const MsNewDashes& dashes) : m_drawing(drawing), m_dashes(dashes) {}

  bool areOn(const KyDbEntity& entity) {
    const KyDbObjectId linetype = entity.linetype();
    if (linetype == m_drawing.byLayerLinetypeId()) return areOfLayer(entity.layer());
    return linetype == m_drawing.byBlockLinetypeId() ? areOnInsertOf(entity.ownerId()) : areOf(linetype);
  }

 private:
  bool areOf(KyDbObjectId id) const {
    if (m_dashes.usersLinetypes.empty()) return false;
    const KyDbOpened<KyDbLinetypeTableRecord> linetype(id, OpenMode::Read);
    return linetype && m_dashes.usersLinetypes.contains(toLowerCase(stripBoundXrefPrefix(linetype->name())));
  }

  // Layer "0" hardly ever has dashes, and in a block it stands for the layer of each insert: mostly one of the design.
  bool areOfLayer(KyDbObjectId id) const {
    if (id == m_drawing.layerZeroId()) return false;
    if (id.handle() < m_dashes.firstOfImport) return true;
    const KyDbOpened<KyDbLayerTableRecord> layer(id, OpenMode::Read);
    return layer && areOf(layer->linetype());
  }

  bool areOnInsertOf(KyDbObjectId block) {
    const auto [known, isNew] = m_onInserts.try_emplace(block, false);
    if (!isNew) return known->second;
    const bool are = std::ranges::any_of(m_drawing.referencesTo(block), [&](KyDbObjectId id) {
      const KyDbOpened<KyDbEntity> insert(id, OpenMode::Read);
      return insert && areOn(*insert);
    });
    return m_onInserts[block] = are;
  }

  const KyDbDatabase& m_drawing;
  const MsNewDashes& m_dashes;
  std::unordered_map<KyDbObjectId, bool> m_onInserts;  // by the block
};

}  // namespace

void recordUsersLinetypes(const MsNameMap& linetypeOfStyle, const MsNameMap& userMap) {
  for (const auto& [style, linetype] : linetypeOfStyle)
    if (userTarget(userMap, style)) MsTransContext::root()->usersLinetypes().insert(toLowerCase(linetype));
}

void fitNewDashes(KyDbDatabase& drawing, std::uint64_t firstNew, const MsNewDashes& dashes) {
  const double factor = dashes.designLinetypeScale / linetypeScaleOfModel(drawing);
  if (!std::isfinite(factor) || std::abs(factor - 1.0) <= kTiny) return;
  UsersDashes usersDashes(drawing, dashes);
  const std::uint64_t end = drawing.nextHandle();  // dimensions draw themselves anew
  for (std::uint64_t handle = firstNew; handle < end; ++handle) {
    const KyDbOpened<KyDbEntity> entity(drawing.idOf(handle), OpenMode::Write);
    if (!entity || usersDashes.areOn(*entity)) continue;
    (void)entity->setLinetypeScale(entity->linetypeScale() * factor);  // one that is refused stays as it is
  }
}
