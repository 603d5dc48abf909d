#include "common/drawing/block_tests.h"

#include "common/drawing/entity_kinds.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"

namespace {

constexpr int kDeepestNesting = 100;

// What cannot be read, or lies deeper than anybody nests, says no. A block that holds itself is taken to pass while it
// is looked into.
template <class Passes>
bool allEntitiesPass(KyDbObjectId blockId, MsBlockTests::Answers& known, Passes passes, int depth = 0) {
  if (depth > kDeepestNesting) return false;
  if (const auto [answer, isNew] = known.try_emplace(blockId, true); !isNew) return answer->second;
  const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
  if (!block) return known[blockId] = false;
  for (auto it = block->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
    if (!entity || !passes(*entity, *block->database())) return known[blockId] = false;
    const auto* reference = KyDbBlockReference::cast(entity.get());
    if (reference && !allEntitiesPass(reference->block(), known, passes, depth + 1)) return known[blockId] = false;
  }
  return true;
}

// The codes of a paragraph text can give a colour of its own to its first letters, and with them to the whole element.
bool beginsInOwnColor(const KyDbEntity& entity) {
  const KyDbMText* text = KyDbMText::cast(&entity);
  bool isOwn = false;
  if (!text || !text->contentsText().contains(L"\\")) return isOwn;
  text->explodeFragments([&](const KyDbMTextFragment& first) {
    const ColorMethod method = first.color.colorMethod();
    isOwn = method == ColorMethod::Index || method == ColorMethod::TrueColor;
    return false;
  });
  return isOwn;
}

bool isOnLayerZero(const KyDbEntity& entity, const KyDbDatabase& drawing) {
  return entity.layer() == drawing.layerZeroId();
}

}  // namespace

bool MsBlockTests::isBlockOnLayerZero(KyDbObjectId block) {
  return allEntitiesPass(block, m_onLayer[KyDbObjectId()], isOnLayerZero);
}

bool MsBlockTests::isBlockOnLayer(KyDbObjectId block, KyDbObjectId layer) {
  return isBlockOnLayerZero(block) ||
         allEntitiesPass(block, m_onLayer[layer], [layer](const KyDbEntity& entity, const KyDbDatabase& drawing) {
           return entity.layer() == layer || isOnLayerZero(entity, drawing);
         });
}

bool MsBlockTests::isBlockColorByBlock(KyDbObjectId block) {
  return allEntitiesPass(block, m_color, [](const KyDbEntity& entity, const KyDbDatabase& drawing) {
    const bool isByBlock = entity.color().isByBlock() || (entity.color().isByLayer() && isOnLayerZero(entity, drawing));
    return isByBlock && !beginsInOwnColor(entity);
  });
}

bool MsBlockTests::isBlockLinetypeByBlock(KyDbObjectId block) {
  return allEntitiesPass(block, m_linetype, [](const KyDbEntity& entity, const KyDbDatabase& drawing) {
    return entity.linetype() == drawing.byBlockLinetypeId() ||
           (entity.linetype() == drawing.byLayerLinetypeId() && isOnLayerZero(entity, drawing));
  });
}

bool MsBlockTests::isBlockWeightByBlock(KyDbObjectId block) {
  return allEntitiesPass(block, m_weight, [](const KyDbEntity& entity, const KyDbDatabase& drawing) {
    return entity.lineWeight() == lineweight::kByBlock ||
           (entity.lineWeight() == lineweight::kByLayer && isOnLayerZero(entity, drawing));
  });
}

bool MsBlockTests::isBlockWithoutFills(KyDbObjectId block) {
  return allEntitiesPass(block, m_fills,
                         [](const KyDbEntity& entity, const KyDbDatabase&) { return !hidesWhatLiesBelow(entity); });
}

bool MsBlockTests::isBlockColorOfLayer(KyDbObjectId block) {
  return allEntitiesPass(block, m_colorOfLayer, [](const KyDbEntity& entity, const KyDbDatabase& drawing) {
    return entity.color().isByLayer() && isOnLayerZero(entity, drawing);
  });
}

bool MsBlockTests::isBlockLinetypeOfLayer(KyDbObjectId block) {
  return allEntitiesPass(block, m_linetypeOfLayer, [](const KyDbEntity& entity, const KyDbDatabase& drawing) {
    return entity.linetype() == drawing.byLayerLinetypeId() && isOnLayerZero(entity, drawing);
  });
}

bool MsBlockTests::isBlockWeightOfLayer(KyDbObjectId block) {
  return allEntitiesPass(block, m_weightOfLayer, [](const KyDbEntity& entity, const KyDbDatabase& drawing) {
    return entity.lineWeight() == lineweight::kByLayer && isOnLayerZero(entity, drawing);
  });
}
