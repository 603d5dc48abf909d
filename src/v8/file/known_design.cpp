/*
 * Finds by name what designs hold, and compares the level display in views of the first design
 * with the levels of now. Adding a design fills three name tables, for levels, line styles and
 * sheets. An entry once made is not replaced, so an earlier design wins. The tables hold plain
 * pointers into the designs, which the shared ownership of the files keeps alive.
 */
#include "v8/file/known_design.h"

#include <algorithm>

#include "core/values/name_rules.h"
#include "platform/dgn/file/model.h"
#include "platform/dgn/tables/levels.h"
#include "platform/dgn/tables/line_styles.h"
#include "platform/dgn/views/views.h"
#include "v8/element/element_types.h"
#include "v8/file/file_header.h"
#include "v8/tables/level.h"

namespace {

const KyString& nameOf(const DgnModel& model) { return model.GetModelInfo().name; }
template <class Item>
const KyString& nameOf(const Item& item) {
  return item.name;
}

// As an import names them, which numbers those that become alike; and as they are, since the user can map a layer to
// any name.
template <class Item, class ByName>
void enter(const std::vector<const Item*>& items, ByName& byName) {
  MsNameRules rules = hostNameRules();
  rules.numberFormat = L"_%d";
  MsNameRegistry names;
  for (const Item* item : items) byName.try_emplace(makeUniqueName(nameOf(*item), rules, names), item);
  // The plain names come after all the made ones, so an item's own name cannot take the entry of
  // another item whose made name is the same.
  for (const Item* item : items) byName.try_emplace(nameOf(*item), item);
}

std::vector<const LevelDefinition*> levelsOf(DgnFile& file) {
  std::vector<const LevelDefinition*> levels;
  for (const LevelDefinition* level : file.GetLevelCacheR().GetLevels()) {
    if (level->GetLevelId() != v8::kDefaultLevel && !level->name.isEmpty()) levels.push_back(level);
  }
  return levels;
}

std::vector<DgnModel*> modelsOf(DgnFile& file, DgnModelType type) {
  std::vector<DgnModel*> models;
  for (const DgnModelIndexEntry& entry : file.GetModelIndexCollection()) {
    DgnModel* model = file.LoadRootModelById(entry.id);
    if (model && !entry.hidden && model->GetModelInfo().type == type) models.push_back(model);
  }
  return models;
}

bool isOpen(const ViewInfo& view) { return (view.GetGeomInfo().flags[0] & ViewGeomInfo::kOpen) != 0; }

bool showsModel(const ViewGroup& group, DgnModelId model) {
  return group.modelId == model && std::ranges::any_of(group.views, isOpen);
}

bool showsLevel(const ViewInfo& view, DgnModel& model, DgnLevelId level) {
  bool isShown = true;
  // A view that cannot answer counts as showing the level, whatever the failed call left in
  // isShown.
  return failed(view.GetLevelDisplay(isShown, model, level)) || isShown;
}

}  // namespace

void MsKnownDesign::add(std::shared_ptr<DgnFile> design) {
  enter(levelsOf(*design), m_levels);
  std::vector<const LsMapEntry*> styles;
  for (const auto& style : *design->GetLineStyleMapP())
    if (!style->name.isEmpty()) styles.push_back(style.get());
  enter(styles, m_lineStyles);
  const std::vector<DgnModel*> sheets = modelsOf(*design, DgnModelType::Sheet);
  enter(std::vector<const DgnModel*>(sheets.begin(), sheets.end()), m_sheets);
  // Moved last, since the lines above still read through the pointer.
  m_files.push_back(std::move(design));
}

std::vector<const LevelDefinition*> MsKnownDesign::getLevels() const {
  std::vector<const LevelDefinition*> levels;
  for (const auto& file : m_files) std::ranges::copy(levelsOf(*file), std::back_inserter(levels));
  return levels;
}

const LevelDefinition* MsKnownDesign::getDefaultLevel() const {
  return getFile() ? getFile()->GetLevelCacheR().GetLevel(v8::kDefaultLevel) : nullptr;
}

DgnModel* MsKnownDesign::getDesignModel() const {
  if (!getFile()) return nullptr;
  const std::vector<DgnModel*> models = modelsOf(*getFile(), DgnModelType::Design);
  return models.empty() ? nullptr : models.front();
}

const NamedView* MsKnownDesign::findView(const KyString& name) const {
  return getFile() ? getFile()->GetNamedViews().find(name) : nullptr;
}

// Prefers the group that the file header names as active, provided that it belongs to the design
// model and has an open view. If the header cannot be read or the group fails this test, the first
// group that passes is taken.
const ViewGroup* MsKnownDesign::findViewGroup() const {
  const DgnModel* model = getDesignModel();
  if (!model) return nullptr;
  const ViewGroupCollection& groups = getFile()->GetViewGroups();
  MsDgnFileHeader header;
  const ViewGroup* active =
      succeeded(header.readFromFile(*getFile())) ? groups.find(header.getActiveViewGroupId()) : nullptr;
  if (active && showsModel(*active, model->GetModelId())) return active;
  for (const auto& group : groups.all())
    if (showsModel(*group, model->GetModelId())) return group.get();
  return nullptr;
}

std::vector<MsLevelInView> MsKnownDesign::getLevelsOf(const ViewInfo& view, const MsLevels& now) const {
  std::vector<MsLevelInView> levels;
  DgnModel* model = view.GetRootModelP();
  for (const MsLevel* level : now.levels()) {
    const std::uint32_t id = level->getLevelId();
    const LevelDefinition* known = model ? getFile()->GetLevelCacheR().GetLevel(id) : nullptr;
    // The number alone is not enough, as it may now belong to a level of another name. Without a
    // root model nothing is known, and the list stays empty.
    if (!known || known->name != level->getName()) continue;
    if (const bool isShown = showsLevel(view, *model, id); isShown != level->isDisplayed())
      levels.push_back({id, isShown});
  }
  return levels;
}

std::vector<MsLevelInView> MsKnownDesign::getLevelsOf(const ViewGroup& group, std::size_t view,
                                                      const std::vector<MsViewWindow>& tiles,
                                                      const MsLevels& now) const {
  std::vector<MsLevelInView> levels = getLevelsOf(group.GetViewInfo(view), now);
  // The group has to come from findViewGroup, which returns one only when there is a design model.
  DgnModel& model = *getDesignModel();
  std::erase_if(levels, [&](const MsLevelInView& level) {
    // A drawing made of the tiles shows a level that is displayed itself and that at least one
    // tile shows. If this differs from the level's state now, the entry is dropped. For example, a
    // level displayed in the design but hidden in both of two tiles gives false; if it is
    // displayed now, it goes from the list.
    const bool wasShown = getFile()->GetLevelCacheR().GetLevel(level.levelId)->GetDisplay() &&
                          std::ranges::any_of(tiles, [&](const MsViewWindow& tile) {
                            return showsLevel(group.GetViewInfo(tile.view), model, level.levelId);
                          });
    return wasShown != now.findById(level.levelId)->isDisplayed();
  });
  return levels;
}
