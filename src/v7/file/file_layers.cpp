// The layers that a drawing gets for the levels of the design file, and what an export records about layers.
#include "core/session/name_maps.h"
#include "core/session/trans_context.h"
#include "core/values/line_style_mapping.h"
#include "platform/host/database/db_database.h"
#include "v7/file/database.h"

namespace {
constexpr std::uint32_t kLastLevel = 63;
}

bool MsV7Database::getLayerIdForLevel(std::uint32_t level, KyDbObjectId& layer) const {
  if (level > kLastLevel || m_state->layerOfLevel[level].isNull()) return false;
  layer = m_state->layerOfLevel[level];
  return true;
}

void MsV7Database::setLayerForLevel(std::uint32_t level, KyDbObjectId layer) {
  if (level <= kLastLevel) m_state->layerOfLevel[level] = layer;
}

Status MsV7Database::getOrCreateLayerForLevel(std::uint32_t level, KyDbObjectId& layer) {
  if (level == 0 || level > kLastLevel) return Status::InvalidInput;
  if (getLayerIdForLevel(level, layer)) return Status::Ok;
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::Busy;
  KyDbOpened<KyDbLayerTable> table(drawing->symbolTableId(SymbolTable::Layer), OpenMode::Write);
  if (!table) return table.status();
  auto record = std::make_unique<KyDbLayerTableRecord>();
  const KyString name = makeLayerName(std::to_wstring(level), NameSide::Host);
  if (Status status = record->setName(name); failed(status)) return status;
  record->setIsOff(m_header && m_header->isLevelOffInAllViews(level));
  const KyDbOpened<KyDbLayerTableRecord> added = table->add(std::move(record));
  if (!added) return added.status();
  layer = added->objectId();
  setLayerForLevel(level, layer);
  mergeReferenceFileLevelNames(m_path, {{level, name}});
  return Status::Ok;
}

const MsV7NamedLevel::Entry* MsV7Database::findLevelEntry(std::uint32_t level) const {
  for (const MsV7NamedLevel* element : m_namedLevels) {
    if (const MsV7NamedLevel::Entry* entry = element->findEntry(level)) return entry;
  }
  return nullptr;
}

// Elements of the construction class lie on layers of their own, so that a drawing too can hide them. A design whose
// view shows them has them on the layer of their level.
bool MsV7Database::getConstructionLayerId(std::uint32_t level, KyDbObjectId& layer, WhenMissing whenMissing) {
  if (level > kLastLevel) return false;
  KyDbObjectId& known = m_state->constructionLayerOfLevel[level];
  if (known.isNull() && whenMissing == WhenMissing::Create) known = makeConstructionLayer(level);
  layer = known;
  return !known.isNull();
}

KyDbObjectId MsV7Database::makeConstructionLayer(std::uint32_t level) {
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return {};
  const bool shown = m_header && m_header->firstViewShowsConstructions();
  KyString name, description;
  if (KyDbObjectId ofLevel; getLayerIdForLevel(level, ofLevel)) {
    if (shown) return ofLevel;
    if (KyDbOpened<KyDbLayerTableRecord> record(ofLevel, OpenMode::Read); record) {
      name = record->name();
      description = record->description();
    }
  }
  if (const MsV7NamedLevel::Entry* entry = name.isEmpty() ? findLevelEntry(level) : nullptr) {
    name = entry->name;
    description = entry->description;
  }
  if (name.isEmpty()) name = std::to_wstring(level);
  if (!shown) name += L"(Construction)";

  KyDbOpened<KyDbLayerTable> table(drawing->symbolTableId(SymbolTable::Layer), OpenMode::Write);
  if (!table) return {};
  auto record = std::make_unique<KyDbLayerTableRecord>();
  name = makeLayerName(name, NameSide::Host);
  if (failed(record->setName(name))) return {};
  const MsV7ViewBlock* view = m_header ? m_header->firstViewOn() : nullptr;
  record->setIsOff(view && (!shown || !view->levels.has(level)));
  record->setDescription(description);
  KyDbObjectId layer;
  if (KyDbOpened<KyDbLayerTableRecord> added = table->add(std::move(record)); added) {
    layer = added->objectId();
  } else if (added.status() != Status::DuplicateRecordName || failed(table->getAt(name, layer))) {
    return {};
  }
  if (shown) setLayerForLevel(level, layer);
  return layer;
}

MsDatabaseBase::NameMap MsV7Database::fillImportMappingSetup(const NameMap& userMap, MsNameRegistry& layerNames) const {
  std::vector<KyString> levels;
  for (const auto& level : m_levels) levels.push_back(level->getLevelName());
  return buildImportLayerMapping(levels, userMap, layerNames);
}

void MsV7Database::setLevelForLayer(KyDbObjectId layer, std::uint8_t level) {
  m_state->layers[layer].level = level;
  m_state->layers[layer].hasLevel = true;
}
void MsV7Database::setLayerColor(KyDbObjectId layer, std::uint8_t color) { m_state->layers[layer].color = color; }
void MsV7Database::setLayerWeight(KyDbObjectId layer, std::uint8_t weight) { m_state->layers[layer].weight = weight; }
void MsV7Database::setLayerOn(KyDbObjectId layer, bool on) { m_state->layers[layer].isOn = on; }
void MsV7Database::setLayerFrozen(KyDbObjectId layer, bool frozen) { m_state->layers[layer].isFrozen = frozen; }
void MsV7Database::setLayerLinetype(KyDbObjectId layer, KyDbObjectId linetype) {
  m_state->layers[layer].linetype = linetype;
}

bool MsV7Database::getObjectFlag(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  return found == m_state->layers.end() || found->second.isFrozen;
}

std::optional<KyDbObjectId> MsV7Database::getStoredId(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  if (found == m_state->layers.end() || found->second.linetype.isNull()) return std::nullopt;
  return found->second.linetype;
}
