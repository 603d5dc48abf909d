// What an export asks about the drawing: the levels and line styles that its layers and linetypes become, and the names
// of its blocks.
#include <algorithm>

#include "core/values/line_style_mapping.h"
#include "core/values/name_rules.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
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

MsNameRules shortLevelNameRules() {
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
  const MsNameRules rules = shortLevelNameRules();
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
    if (name.isEmpty()) name = makeUniqueName(toCodePageLetters(target ? *target : layer), rules, levelNames);
    result.push_back({layer, name, level});
  }
  return result;
}

const KyString& MsV7Database::cellNameOf(const KyDbBlockTableRecord& block) {
  const auto [name, isNew] = m_state->cellNameOfBlock.try_emplace(block.objectId());
  if (isNew) name->second = makeV7Name(block.name(), NameSide::V7);
  return name->second;
}
