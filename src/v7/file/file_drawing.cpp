// What an export asks about the drawing: the levels and line styles that its layers and linetypes become, and whether a
// block takes its looks from the references to it.
#include <algorithm>

#include "core/values/line_style_mapping.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/file/database.h"

bool MsV7Database::getLevelForLayer(KyDbObjectId layer, std::uint8_t& level) const {
  const auto found = m_state->layers.find(layer);
  if (found == m_state->layers.end() || !found->second.hasLevel) return false;
  level = found->second.level;
  return true;
}

std::uint8_t MsV7Database::getLayerColor(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  return found == m_state->layers.end() ? 0 : found->second.color;
}

std::uint8_t MsV7Database::getLayerWeight(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  return found == m_state->layers.end() ? 0 : found->second.weight;
}

namespace {

constexpr std::uint32_t kLevels = 63;

MsNameRules levelNameRules() {
  MsNameRules rules;
  rules.maxLength = 16;
  rules.numberFormat = L"_%d";
  return rules;
}

std::vector<KyString> ownLayers(KyDbDatabase& drawing) {
  std::vector<KyString> names;
  const KyDbOpened<KyDbLayerTable> table(drawing.symbolTableId(SymbolTable::Layer), OpenMode::Read);
  if (!table) return names;
  for (auto it = table->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbLayerTableRecord> layer(it->recordId(), OpenMode::Read);
    if (!layer) return {};
    if (!layer->isDependent() || !layer->isResolved()) names.push_back(layer->name());
  }
  std::ranges::sort(names, {}, toLowerCase);
  return names;
}

}  // namespace

// Levels are handed out in the order of the layer names; behind the last one they are shared.
std::vector<MsLevelOfLayer> MsV7Database::fillExportMappingSetup(KyDbDatabase* drawing, const NameMap& userMap,
                                                                 MsNameRegistry& levelNames) {
  std::vector<MsLevelOfLayer> result;
  if (!drawing) return result;
  const MsNameRules rules = levelNameRules();
  std::array<KyString, kLevels + 1> nameOfLevel;
  std::unordered_map<KyString, std::uint32_t> levelOfTarget;
  std::uint32_t next = 0;
  for (const KyString& layer : ownLayers(*drawing)) {
    const KyString* target = userTarget(userMap, layer);
    const auto shared = target ? levelOfTarget.find(toLowerCase(*target)) : levelOfTarget.end();
    std::uint32_t level;
    if (shared != levelOfTarget.end()) {
      level = shared->second;
    } else {
      level = next++ % kLevels + 1;
      if (layer == L"0") level = kLevels;
      if (target) levelOfTarget[toLowerCase(*target)] = level;
    }
    KyString& name = nameOfLevel[level];
    if (name.isEmpty()) name = makeUniqueName(target ? *target : layer, rules, levelNames);
    result.push_back({layer, name, level});
  }
  return result;
}

const KyString& MsV7Database::cellNameOf(const KyDbBlockTableRecord& block) {
  const auto [name, isNew] = m_state->cellNameOfBlock.try_emplace(block.objectId());
  if (isNew) name->second = makeV7Name(block.name(), NameSide::V7);
  return name->second;
}

namespace {

// Asks every entity of a block, and of the blocks that it references. What cannot be read says no and is asked again.
// A block that holds itself is taken to pass while it is looked into.
template <class Known, class Passes>
bool allEntitiesPass(KyDbObjectId blockId, Known known, Passes passes) {
  if (const std::int8_t answer = known(blockId); answer >= 0) return answer != 0;
  const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
  if (!block) return false;
  known(blockId) = 1;
  for (auto it = block->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
    if (!entity) {
      known(blockId) = -1;
      return false;
    }
    const auto* reference = KyDbBlockReference::cast(entity.get());
    if (reference ? allEntitiesPass(reference->block(), known, passes) : passes(*entity)) continue;
    known(blockId) = 0;
    return false;
  }
  return true;
}

}  // namespace

bool MsV7Database::isBlockOnLayerZero(KyDbObjectId block) {
  const KyDbObjectId zero = getLayerZeroId();
  return allEntitiesPass(
      block, [this](KyDbObjectId id) -> std::int8_t& { return m_state->blockTests[id].onLayerZero; },
      [zero](const KyDbEntity& entity) { return entity.layer() == zero; });
}

bool MsV7Database::isBlockOnLayer(KyDbObjectId block, KyDbObjectId layer) {
  if (isBlockOnLayerZero(block)) return true;
  const KyDbObjectId zero = getLayerZeroId();
  if (const KyDbObjectId known = m_state->blockTests[block].onLayer; !known.isNull()) return known == layer;
  std::unordered_map<KyDbObjectId, std::int8_t> asked;
  const bool passes = allEntitiesPass(
      block, [&asked](KyDbObjectId id) -> std::int8_t& { return asked.try_emplace(id, -1).first->second; },
      [zero, layer](const KyDbEntity& entity) { return entity.layer() == zero || entity.layer() == layer; });
  if (passes) m_state->blockTests[block].onLayer = layer;
  return passes;
}

bool MsV7Database::isBlockColorByBlock(KyDbObjectId block) {
  const KyDbObjectId zero = getLayerZeroId();
  return allEntitiesPass(
      block, [this](KyDbObjectId id) -> std::int8_t& { return m_state->blockTests[id].colorByBlock; },
      [zero](const KyDbEntity& entity) {
        return entity.color().isByBlock() || (entity.color().isByLayer() && entity.layer() == zero);
      });
}

bool MsV7Database::isBlockLinetypeByBlock(KyDbObjectId block) {
  const KyDbObjectId zero = getLayerZeroId(), byBlock = getByBlockLinetypeId(), byLayer = getByLayerLinetypeId();
  return allEntitiesPass(
      block, [this](KyDbObjectId id) -> std::int8_t& { return m_state->blockTests[id].linetypeByBlock; },
      [=](const KyDbEntity& entity) {
        return entity.linetype() == byBlock || (entity.linetype() == byLayer && entity.layer() == zero);
      });
}

bool MsV7Database::isBlockWeightByBlock(KyDbObjectId block) {
  const KyDbObjectId zero = getLayerZeroId();
  return allEntitiesPass(
      block, [this](KyDbObjectId id) -> std::int8_t& { return m_state->blockTests[id].weightByBlock; },
      [zero](const KyDbEntity& entity) {
        return entity.lineWeight() == lineweight::kByBlock ||
               (entity.lineWeight() == lineweight::kByLayer && entity.layer() == zero);
      });
}
