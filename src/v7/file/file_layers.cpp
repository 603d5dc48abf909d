// The layers that a drawing gets for the levels of the design file, and what an export records about layers.
#include "core/session/name_maps.h"
#include "core/session/trans_context.h"
#include "core/values/symbol_mapping.h"
#include "platform/host/database/db_database.h"
#include "v7/file/database.h"

namespace {
// The highest index into both arrays of layer ids, one slot per level. Slot 0 can be read and set
// here, but getOrCreateLayerForLevel refuses level 0.
constexpr std::uint32_t kLastLevel = 63;
}

// On false, layer keeps what the caller had in it. Nothing is made here; a null id in the slot
// means that the level has no layer yet.
bool MsV7Database::getLayerIdForLevel(std::uint32_t level, KyDbObjectId& layer) const {
  if (level > kLastLevel || m_state->layerOfLevel[level].isNull()) return false;
  layer = m_state->layerOfLevel[level];
  return true;
}

// Levels above 63 are dropped without a word. A null id makes the level count as without a layer
// again.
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
  // Level 12 asks for the name "12", but makeLayerName may return another one to keep it unique.
  // So the name that came back, not the number, goes on to mergeReferenceFileLevelNames below.
  const KyString name = makeLayerName(std::to_wstring(level), NameSide::Host);
  if (Status status = record->setName(name); failed(status)) return status;
  // Without a header nothing is known about the views, and the layer is on.
  record->setIsOff(m_header && m_header->isLevelOffInAllViews(level));
  const KyDbOpened<KyDbLayerTableRecord> added = table->add(std::move(record));
  if (!added) return added.status();
  layer = added->objectId();
  // Recorded only once the table has taken the record, so that after a failure the level still has
  // no layer and the next call tries again.
  setLayerForLevel(level, layer);
  mergeReferenceFileLevelNames(m_path, {{level, name}});
  return Status::Ok;
}

// Pairs the description with the level number, for just those entries whose level name is empty.
// Repeated descriptions or numbers are kept.
std::vector<std::pair<KyString, std::uint32_t>> MsV7Database::getFurtherLayers() const {
  std::vector<std::pair<KyString, std::uint32_t>> layers;
  for (const MsV7NamedLevel* element : m_namedLevels)
    for (std::size_t i = 0; i < element->getEntryCount(); ++i)
      if (element->getLevelName(i).isEmpty())
        layers.emplace_back(element->getEntryDescription(i), element->getEntryLevel(i));
  return layers;
}

const MsV7NamedLevel::Entry* MsV7Database::findLevelEntry(std::uint32_t level) const {
  // Where several elements describe the same level, the first in the order of m_namedLevels wins.
  for (const MsV7NamedLevel* element : m_namedLevels) {
    if (const MsV7NamedLevel::Entry* entry = element->findEntry(level)) return entry;
  }
  return nullptr;
}

// Elements of the construction class lie on layers of their own, so that a drawing too can hide them. A design whose
// view shows them has them on the layer of their level.
KyDbObjectId MsV7Database::getConstructionLayerId(std::uint32_t level) {
  if (level > kLastLevel || (m_header && m_header->firstViewShowsConstructions())) return {};
  // A reference into the state, so the assignment below is what remembers the layer. A failed
  // attempt leaves it null and is repeated at the next call.
  KyDbObjectId& known = m_state->constructionLayerOfLevel[level];
  if (known.isNull()) known = makeConstructionLayer(level);
  return known;
}

KyDbObjectId MsV7Database::makeConstructionLayer(std::uint32_t level) {
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return {};
  KyString name = std::to_wstring(level), description;
  // With a layer "Walls" for level 5 the result is "Walls(Construction)", without one
  // "5(Construction)". The level's own layer is only looked up, not made.
  if (KyDbObjectId ofLevel; getLayerIdForLevel(level, ofLevel)) {
    if (const KyDbOpened<KyDbLayerTableRecord> record(ofLevel, OpenMode::Read); record) {
      name = record->name();
      description = record->description();
    }
  }
  name = makeLayerName(name + L"(Construction)", NameSide::Host);

  KyDbOpened<KyDbLayerTable> table(drawing->symbolTableId(SymbolTable::Layer), OpenMode::Write);
  if (!table) return {};
  auto record = std::make_unique<KyDbLayerTableRecord>();
  if (failed(record->setName(name))) return {};
  // The caller has already returned if the first view shows constructions, so a view that is on
  // here hides them, and the layer starts off. Without a header or such a view it is on.
  record->setIsOff(m_header && m_header->firstViewOn());
  record->setDescription(description);
  if (const KyDbOpened<KyDbLayerTableRecord> added = table->add(std::move(record)); added) return added->objectId();
  // The table refused the record, which is moved away by now; a layer that already has this name
  // serves instead, otherwise the id is null.
  KyDbObjectId layer;
  return succeeded(table->getAt(name, layer)) ? layer : KyDbObjectId();
}

MsDatabaseBase::NameMap MsV7Database::findLayersOfLevels(const NameMap& userMap, MsNameRegistry& layerNames) const {
  std::vector<KyString> levels;
  std::set<KyString> hidden;
  for (const auto& level : m_levels) {
    levels.push_back(level->getLevelName());
    // Hidden levels are noted by name, so levels of the same name are all hidden as soon as one of
    // them is.
    if (m_header && m_header->isLevelOffInAllViews(level->getLevelNumber())) hidden.insert(levels.back());
  }
  return buildImportLayerMapping(levels, userMap, layerNames, hidden);
}

void MsV7Database::setLevelForLayer(KyDbObjectId layer, std::uint8_t level) {
  // The first setter called for a layer creates its entry, so the setters can come in any order.
  // hasLevel tells a level that was set from the entry's initial value.
  m_state->layers[layer].level = level;
  m_state->layers[layer].hasLevel = true;
}
void MsV7Database::setLayerColor(KyDbObjectId layer, std::uint8_t color) { m_state->layers[layer].color = color; }
void MsV7Database::setLayerWeight(KyDbObjectId layer, std::uint8_t weight) { m_state->layers[layer].weight = weight; }
void MsV7Database::setLayerFrozen(KyDbObjectId layer, bool frozen) { m_state->layers[layer].isFrozen = frozen; }
void MsV7Database::setLayerLinetype(KyDbObjectId layer, KyDbObjectId linetype) {
  m_state->layers[layer].linetype = linetype;
}

// A layer without an entry counts as frozen. Once any of the setters has made one, its isFrozen
// decides.
bool MsV7Database::isLayerFrozen(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  return found == m_state->layers.end() || found->second.isFrozen;
}

// An unknown layer and one whose linetype is null give the same answer, so a value returned here
// is not a null id.
std::optional<KyDbObjectId> MsV7Database::getLayerLinetype(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  if (found == m_state->layers.end() || found->second.linetype.isNull()) return std::nullopt;
  return found->second.linetype;
}
