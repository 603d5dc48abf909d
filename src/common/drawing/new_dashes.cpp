/*
 * Rescales the dashes of new entities so that the drawing's own linetype scale does not alter the
 * lengths that the design shows. fitNewDashes asks ShownDashes whose dashes an entity shows,
 * following layers and, for entities in blocks, the inserts, and changes only those of the design.
 * The names gathered by recordUsersLinetypes must be in the root context before the import copies
 * them into MsNewDashes.
 */
#include "common/drawing/new_dashes.h"

#include <algorithm>
#include <cmath>

#include "common/drawing/readout.h"
#include "core/session/trans_context.h"
#include "core/values/text_helpers.h"
#include "core/values/tolerance.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_mline.h"

namespace {

// Whose dashes an entity shows. What shows several, in a block that is inserted on layers of both, counts as the last.
enum class Dashes : std::uint8_t { None, OfDesign, OfUser };

// Remembers its answers per block, so one object serves a whole walk. It holds references to the
// drawing and the dashes, which must outlive it.
class ShownDashes {
 public:
  ShownDashes(const KyDbDatabase& drawing, const MsNewDashes& dashes) : m_drawing(drawing), m_dashes(dashes) {}

  Dashes of(const KyDbEntity& entity) {
    const Dashes shown = ofLinetypeOf(entity);
    const bool hasOthers = KyDbDimension::cast(&entity) || KyDbMline::cast(&entity);  // by their styles
    // A dimension with a continuous linetype still counts as the design's, while OfUser, the
    // highest value, is kept.
    return hasOthers ? std::max(shown, Dashes::OfDesign) : shown;
  }

 private:
  using OfInsert = Dashes (ShownDashes::*)(const KyDbEntity&);
  using OfBlocks = std::unordered_map<KyDbObjectId, Dashes>;

  Dashes ofLinetypeOf(const KyDbEntity& entity) {
    const KyDbObjectId linetype = entity.linetype();
    if (linetype == m_drawing.byLayerLinetypeId()) return ofLayerOf(entity);
    if (linetype != m_drawing.byBlockLinetypeId()) return ofLinetype(linetype);
    // The insert may itself be "by block" inside another block, so the question passes outwards
    // from block to block.
    return ofInserts(entity.ownerId(), m_byBlock, &ShownDashes::ofLinetypeOf);
  }

  Dashes ofLinetype(KyDbObjectId id) const {
    if (id == m_drawing.continuousLinetypeId()) return Dashes::None;
    if (m_dashes.usersLinetypes.empty()) return Dashes::OfDesign;
    const KyDbOpened<KyDbLinetypeTableRecord> linetype(id, OpenMode::Read);
    // The names were stored in lower case, so this one is lowered too, after the prefix of a bound
    // reference is taken off. A linetype that cannot be opened counts as the design's.
    const bool isUsers =
        linetype && m_dashes.usersLinetypes.contains(toLowerCase(stripBoundXrefPrefix(linetype->name())));
    return isUsers ? Dashes::OfUser : Dashes::OfDesign;
  }

  // In a block layer "0" stands for that of each insert.
  Dashes ofLayerOf(const KyDbEntity& entity) {
    const KyDbObjectId id = entity.layer();
    if (id == m_drawing.layerZeroId() && entity.ownerId() != m_drawing.modelSpaceId())
      return ofInserts(entity.ownerId(), m_byLayerZero, &ShownDashes::ofLayerOf);
    if (id.handle() < m_dashes.firstOfImport) return Dashes::OfUser;
    const KyDbOpened<KyDbLayerTableRecord> layer(id, OpenMode::Read);
    return layer ? ofLinetype(layer->linetype()) : Dashes::OfDesign;
  }

  Dashes ofInserts(KyDbObjectId block, OfBlocks& known, OfInsert ofInsert) {
    // The entry is made before the inserts are followed: a block that leads back to itself finds
    // it, and the recursion ends.
    const auto [found, isNew] = known.try_emplace(block, Dashes::OfDesign);  // as long as nothing inserts it
    if (!isNew) return found->second;
    std::optional<Dashes> shown;
    for (const KyDbObjectId id : m_drawing.referencesTo(block)) {
      const KyDbOpened<KyDbEntity> insert(id, OpenMode::Read);
      if (insert) shown = std::max(shown.value_or(Dashes::None), (this->*ofInsert)(*insert));
    }
    // Looked up anew, because the recursion may have added blocks and so made the iterator
    // invalid.
    return known[block] = shown.value_or(Dashes::OfDesign);
  }

  const KyDbDatabase& m_drawing;
  const MsNewDashes& m_dashes;
  OfBlocks m_byBlock, m_byLayerZero;
};

}  // namespace

void recordUsersLinetypes(const MsNameMap& linetypeOfStyle, const MsNameMap& userMap) {
  for (const auto& [style, linetype] : linetypeOfStyle)
    if (userTarget(userMap, style)) MsTransContext::root()->usersLinetypes().insert(toLowerCase(linetype));
}

void fitNewDashes(KyDbDatabase& drawing, std::uint64_t firstNew, const MsNewDashes& dashes) {
  // With a design scale of 1 and a drawing scale of 2 the factor is 0.5; an entity's scale of 1
  // becomes 0.5, and times 2 it shows 1 again.
  const double factor = dashes.designLinetypeScale / linetypeScaleOfModel(drawing);
  // A drawing scale of zero gives no finite factor, and then nothing is changed.
  if (!std::isfinite(factor) || std::abs(factor - 1.0) <= kTiny) return;
  ShownDashes shown(drawing, dashes);
  const std::uint64_t end = drawing.nextHandle();  // dimensions draw themselves anew
  for (std::uint64_t handle = firstNew; handle < end; ++handle) {
    const KyDbOpened<KyDbEntity> entity(drawing.idOf(handle), OpenMode::Write);
    // Handles also belong to objects that are no entities; those do not open here and are passed
    // over.
    if (!entity || shown.of(*entity) != Dashes::OfDesign) continue;
    (void)entity->setLinetypeScale(entity->linetypeScale() * factor);  // one that is refused stays as it is
  }
}
