/*
 * Finds the levels and colours in use in a seed file. The elements of each model and the shared
 * cell definitions are walked down to their components. The colours of the levels come last,
 * because the set of levels must be complete by then.
 */
#include "v8/file/seed_use.h"

#include "platform/dgn/file/model.h"
#include "platform/dgn/tables/levels.h"
#include "v8/element/element_types.h"

namespace {

void addUse(const ElementHandle& element, MsSeedUse& use) {
  const DgnElementData& data = *element.GetElementData();
  if (data.flags & DgnElementData::kDeleted) return;
  use.levels.insert(data.level);
  // Values from 256 up do not fit the set, and bitset::set() would throw for them.
  if (data.display.color < use.colors.size()) use.colors.set(data.display.color);
  for (const ElementHandle component : ChildElemIter(element)) addUse(component, use);
}

}  // namespace

MsSeedUse findSeedUse(DgnFile& seed) {
  MsSeedUse use;
  for (const DgnModelIndexEntry& entry : seed.GetModelIndexCollection()) {
    DgnModel* model = seed.LoadRootModelById(entry.id);
    if (!model) continue;
    for (const ElementRefPtr& element : *model->GetGraphicElementsP()) addUse({element, model}, use);
  }
  DgnModel& dictionary = seed.GetDictionaryModel();
  for (const ElementRefPtr& reference : *dictionary.GetControlElementsP()) {
    const ElementHandle element(reference, &dictionary);
    if (element.GetElementType() == dgntype::kSharedCellDef) addUse(element, use);
  }
  // Erased before the loop, so the default level does not add its colour.
  use.levels.erase(v8::kDefaultLevel);
  for (const std::uint32_t id : use.levels) {
    const LevelDefinition* level = seed.GetLevelCacheR().GetLevel(id);
    const std::uint32_t color = level ? level->GetByLevelColor().GetColor() : 0;
    if (level && color < use.colors.size()) use.colors.set(color);
  }
  return use;
}
