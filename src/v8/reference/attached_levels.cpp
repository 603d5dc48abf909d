/*
 * Works out what one attachment does to the layers of the drawing made from its file. The
 * constructor pairs levels with layers through the file's record, by name, by number or by id, and
 * chooses for each layer one level whose looks count. findHiddenLayers and applyTo answer from
 * that choice, while hides looks the level up afresh. The choice is kept as indices into m_levels,
 * so levels may be added but not moved or removed.
 */
#include "v8/reference/attached_levels.h"

#include "core/session/losses.h"
#include "core/session/name_maps.h"
#include "core/values/colors.h"
#include "core/values/standard_linetypes.h"
#include "platform/host/database/db_tables.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/tables/level.h"
#include "v8/tables/line_style.h"
#include "v8/views/view_group.h"

MsAttachedLevels::MsAttachedLevels(MsDatabase& file, std::uint64_t attachment)
    : m_file(file), m_attachment(attachment), m_views(file.getDictionary().findViewGroupOf(file.getActiveModel())) {
  // Attachment 0, or one without a record, leaves the list of levels empty. Then no layer is
  // reported and applyTo changes nothing.
  m_record = m_attachment ? m_file.getReferenceLevelRecord(m_attachment) : nullptr;
  if (!m_record) return;
  if (const MsLevels* table = m_file.getDictionary().findReferenceLevelTable(m_attachment)) {
    collectLevels(*table);
  } else {
    collectLevelIds();
  }
  // With a level table this is the second choice: the first was made before the renamed levels
  // came in.
  chooseLevelsForLooks();
}

// By name, since the attached file can be a newer one with other numbers. A level that it lacks was renamed, unless
// another one has its number now.
void MsAttachedLevels::collectLevels(const MsLevels& table) {
  const auto add = [this](const MsLevel& level, const KyString& layer) {
    m_levels.push_back({layer, level.getLevelName(), level.getLevelId(), &level});
  };
  std::vector<const MsLevel*> renamed;
  for (const MsLevel* level : table.levels()) {
    const auto layer = m_record->levelNameMap.find(level->getLevelName().toLower());
    if (layer == m_record->levelNameMap.end())
      renamed.push_back(level);
    else
      add(*level, layer->second);
  }
  // This early choice lets findLevelForLooks tell which layers are already claimed by name. It
  // isn't renewed inside the loop, so several renamed levels that share a layer are all added.
  chooseLevelsForLooks();
  for (const MsLevel* level : renamed) {
    const auto layer = m_record->levelNames.find(level->getLevelCode());
    if (layer != m_record->levelNames.end() && !findLevelForLooks(layer->second)) add(*level, layer->second);
  }
}

void MsAttachedLevels::collectLevelIds() {
  for (const auto& [level, id] : m_record->levelIds) {
    const auto layer = m_record->levelNameMap.find(level.toLower());
    // These levels have no definition of the attachment's own, so they can hide a layer but give
    // it no looks.
    if (layer != m_record->levelNameMap.end()) m_levels.push_back({layer->second, level, id});
  }
}

void MsAttachedLevels::chooseLevelsForLooks() {
  for (std::size_t i = 0; i < m_levels.size(); ++i) {
    // try_emplace keeps an earlier choice, which makes a second run harmless. If levels 0, 1 and 2
    // share a layer and only 0 is hidden, the choice moves from 0 to 1 and stays there; if all are
    // hidden, it stays at 0.
    std::size_t& chosen = m_levelsForLooks.try_emplace(m_levels[i].layer, i).first->second;
    if (isHidden(m_levels[chosen]) && !isHidden(m_levels[i])) chosen = i;
  }
}

const MsAttachedLevels::Level* MsAttachedLevels::findLevelForLooks(const KyString& layer) const {
  const auto chosen = m_levelsForLooks.find(layer);
  // The pointer leads into m_levels and holds only until a level is added.
  return chosen == m_levelsForLooks.end() ? nullptr : &m_levels[chosen->second];
}

std::optional<bool> MsAttachedLevels::isHiddenInViews(std::uint32_t levelId) const {
  // No value means that the views have no say. Callers compare with true, so that this doesn't
  // count as hidden.
  return m_views ? m_views->isLevelOffInAllViews(m_file.findMappedId(m_attachment), levelId) : std::nullopt;
}

bool MsAttachedLevels::isHidden(const Level& level) const {
  return (level.own && !level.own->isShown()) || isHiddenInViews(level.id) == true;
}

MsAttachedLayers MsAttachedLevels::findHiddenLayers() const {
  MsAttachedLayers hidden;
  for (const Level& level : m_levels) {
    // The constructor ends with a choice over the whole list, so each layer in it has an entry and
    // the pointer isn't null.
    const Level& chosen = *findLevelForLooks(level.layer);
    // The chosen level is hidden only if all levels of its layer are. If just some are, the layer
    // shows and each hidden one is recorded as a loss. A layer is entered as shown only when the
    // attachment has its own level and the views have a say; otherwise it is left out and nothing
    // is claimed about it.
    if (isHidden(chosen)) {
      hidden[level.layer] = true;
    } else if (isHidden(level)) {
      recordLoss(MsLoss::ShownLevel, level.name);
    } else if (chosen.own && isHiddenInViews(chosen.id).has_value()) {
      hidden[level.layer] = false;
    }
  }
  return hidden;
}

bool MsAttachedLevels::hides(const MsLevelbase& levelOfFile) const {
  const auto* own = dynamic_cast<const MsLevel*>(&levelOfFile);
  // A level that the file itself hides is not the attachment's doing.
  if (own && !own->isShown()) return false;
  const MsLevels* table = m_file.getDictionary().findReferenceLevelTable(m_attachment);
  const MsLevel* attached = table ? table->findById(levelOfFile.getLevelId()) : nullptr;
  return (attached && !attached->isShown()) || isHiddenInViews(levelOfFile.getLevelId()) == true;
}

Status MsAttachedLevels::applyTo(KyDbLayerTableRecord& layer, const KyString& name) const {
  const Level* chosen = findLevelForLooks(name);
  if (chosen && chosen->own) return applyLevel(*chosen->own, layer);
  return chosen && isHidden(*chosen) ? layer.setIsOff(true) : Status::Ok;
}

// The number of a named style means something in this file only when the attachment has chosen it.
bool MsAttachedLevels::overridesLineStyle(const MsLevel& level) const {
  if (level.getLineStyle() >= kStandardLineStyles) return level.isLineStyleOverridden();
  const auto own = m_record->levelLineStyles.find(level.getLevelCode());
  // A standard number is compared with the one that the file's level has. A level that the file
  // lacks has nothing to compare with and counts as overridden.
  return own == m_record->levelLineStyles.end() || own->second != level.getLineStyle();
}

Status MsAttachedLevels::applyLevel(const MsLevel& level, KyDbLayerTableRecord& layer) const {
  if (!m_record->colorTable) return Status::Ok;
  KyCmColor color;
  const Status converted = level.getColor() > 255
                               ? convertColorDgn2Dwg(level.getColor(), color)  // a true colour is in no table
                               : colorTableToDwgColor(m_record->colorTable.get(), level.getColor(), color);
  if (failed(converted)) return converted;
  layer.setColor(color);
  KyDbObjectId linetype;
  if (overridesLineStyle(level) && succeeded(getDwgLinetypeId(level.getLineStyle(), linetype))) {
    (void)layer.setLinetype(linetype);  // it refuses only a null id
  }
  layer.setLineWeight(static_cast<std::int16_t>(convertLineWeightDgn2Dwg(level.getWeight())));
  // A displayed level on which the views have no say leaves the layer on or off as it was.
  layer.setIsOff(!level.isDisplayed() || isHiddenInViews(level.getLevelId()).value_or(layer.isOff()));
  return layer.setIsFrozen(level.isFrozen());
}
