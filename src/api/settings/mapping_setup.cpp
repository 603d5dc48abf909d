/*
 * Fills, thins out and collects mapping setups. The kind of a setup says which side is its source,
 * and the duplicate removals keep the first item for each source value, so the kind has to be set
 * before they run. The collection gives a setup its id when it is appended, and removal by place
 * or name ends in removeById, which refuses to take out the standard setup.
 */
#include "api/settings/mapping_setup.h"

#include <algorithm>
#include <unordered_set>

#include "api/settings/std_mapping.h"
#include "platform/host/runtime/services.h"

void CMappingItemLineWeight::setDgnWeight(std::int32_t weight, bool unset) {
  // With unset the given number is ignored, so callers may pass anything.
  m_dgnWeight = unset ? 0 : weight;
  m_dgnUnset = unset;
}

void CMappingItemLineWeight::setDwgLineWeight(std::int32_t weight, bool unset) {
  m_dwgLineWeight = unset ? lineweight::kDefault : weight;
  m_dwgUnset = unset;
}

void CMappingItemLineWeight::copyFrom(const IDgnMappingItemLineWeight* item) {
  if (!item) return;
  m_dwgLineWeight = item->getDwgLineWeight();
  m_dgnWeight = item->getDgnWeight();
  m_dwgUnset = item->isDwgUnset();
  m_dgnUnset = item->isDgnUnset();
}

void CMappingItemColor::copyFrom(const IDgnMappingItemColor* item) {
  if (!item) return;
  m_dgnColor = item->getDgnColor();
  m_dwgColor = item->getDwgColor();
}

void CDgnMappingSetup::clearAll() {
  m_lineWeights.clear();
  m_lineTypes.clear();
  m_colors.clear();
  m_layers.clear();
}

bool CDgnMappingSetup::copyFrom(MappingKind kind, const IDgnMappingSetup& source) {
  // Refused before anything is cleared, so the old contents survive this failure.
  if (kind == MappingKind::Standard) return false;
  // The source has to be another setup, because this one is emptied before the source is read.
  clearAll();
  m_name = source.getName();
  m_description = source.getDescription();
  m_id = source.getId();
  m_kind = kind;
  // The standard setup in the collection has no items of its own; its contents are made here for
  // the wanted direction.
  if (source.getKind() == MappingKind::Standard) return CDgnStdMappingSetupMgr::fillSetup(*this, kind);

  for (std::uint32_t i = 0; i < source.getLineWeightCount(); ++i)
    m_lineWeights.addCopy<CMappingItemLineWeight>(source.getLineWeightItem(i));
  for (std::uint32_t i = 0; i < source.getLineTypeCount(); ++i)
    m_lineTypes.addCopy<CMappingItemLineType>(source.getLineTypeItem(i));
  for (std::uint32_t i = 0; i < source.getLayerCount(); ++i)
    m_layers.addCopy<CMappingItemLayer>(source.getLayerItem(i));
  // Colours are copied only within one direction. When the direction changes, the setup ends up
  // without colour items.
  if (source.getKind() == kind) {
    for (std::uint32_t i = 0; i < source.getColorCount(); ++i)
      m_colors.addCopy<CMappingItemColor>(source.getColorItem(i));
  } else {
    // Turning a setup round can make its source ambiguous. Levels "A" and "B" that both go to
    // layer "X" are fine for import, but for export "X" would stand twice, and only the pair with
    // "A" stays.
    removeDuplicateLayers();
    removeDuplicateLineTypes();
    removeDuplicateLineWeights();
  }
  return true;
}

void CDgnMappingSetup::removeDuplicateLineWeights() {
  std::unordered_set<std::int32_t> seen;
  m_lineWeights.keepIf([&](const IDgnMappingItemLineWeight& item) {
    // insert reports true only for a value that is new, which makes the first item with it the one
    // that stays.
    return seen.insert(sourceIsDgn() ? item.getDgnWeight() : item.getDwgLineWeight()).second;
  });
}

void CDgnMappingSetup::removeDuplicateColors() {
  if (sourceIsDgn()) {
    std::unordered_set<std::uint32_t> seen;
    m_colors.keepIf([&](const IDgnMappingItemColor& item) { return seen.insert(item.getDgnColor()).second; });
    return;
  }
  std::vector<KyCmColor> seen;
  m_colors.keepIf([&](const IDgnMappingItemColor& item) {
    KyCmColor color = item.getDwgColor();
    bool known = std::ranges::any_of(seen, [&](const KyCmColor& other) {
      // Unset colours are matched by their method alone, so one unset item at most remains.
      return item.isDwgUnset() ? other.colorMethod() == ColorMethod::None : other == color;
    });
    if (!known) seen.push_back(color);
    return !known;
  });
}

template <class Item>
void CDgnMappingSetup::removeDuplicateNames(MappingItems<Item>& items) {
  std::unordered_set<KyString, KyStringNoCaseHash, KyStringNoCaseEqual> seen;
  items.keepIf(
      [&](const Item& item) { return seen.insert(sourceIsDgn() ? item.getDgnName() : item.getDwgName()).second; });
}

void CDgnMappingSetup::removeDuplicateLineTypes() { removeDuplicateNames(m_lineTypes); }
void CDgnMappingSetup::removeDuplicateLayers() { removeDuplicateNames(m_layers); }

CDgnMappingSetups::CDgnMappingSetups() { addStandardSetup(); }

void CDgnMappingSetups::addStandardSetup() {
  DgnOwned<IDgnMappingSetup> setup(new CDgnMappingSetup);
  setup->setName(kydbGetReservedString(L"standard", true));
  setup->setKind(MappingKind::Standard);
  append(std::move(setup));
}

void CDgnMappingSetups::append(DgnOwned<IDgnMappingSetup> setup) {
  // The counter only moves forward, so the id of a removed setup is not given to a later one.
  setup->setId(m_nextId++);
  m_setups.push_back(std::move(setup));
}

bool CDgnMappingSetups::add(DgnOwned<IDgnMappingSetup>& setup) {
  if (!setup || setup->getKind() == MappingKind::Standard || setup->getName().isEmpty()) return false;
  if (findByName(setup->getName())) return false;
  // The setup leaves the caller's hands only here; after a refusal above the caller still owns it.
  append(std::move(setup));
  return true;
}

IDgnMappingSetup* CDgnMappingSetups::getById(std::uint32_t id) const {
  auto found = std::ranges::find_if(m_setups, [&](const auto& setup) { return setup->getId() == id; });
  return found == m_setups.end() ? nullptr : found->get();
}

IDgnMappingSetup* CDgnMappingSetups::findByName(const KyString& name) const {
  auto found = std::ranges::find_if(m_setups, [&](const auto& setup) { return setup->getName().equalsNoCase(name); });
  return found == m_setups.end() ? nullptr : found->get();
}

bool CDgnMappingSetups::removeById(std::uint32_t id) {
  const IDgnMappingSetup* setup = getById(id);
  // An id that is not there counts as removed, whereas removeByName reports false for an unknown
  // name.
  if (!setup) return true;
  if (setup->getKind() == MappingKind::Standard) return false;
  std::erase_if(m_setups, [&](const auto& listed) { return listed.get() == setup; });
  return true;
}

bool CDgnMappingSetups::removeAt(std::uint32_t index) {
  // Place 0 is refused outright, as the standard setup is put there.
  return index > 0 && index < m_setups.size() && removeById(m_setups[index]->getId());
}

bool CDgnMappingSetups::removeByName(const KyString& name) {
  const IDgnMappingSetup* setup = findByName(name);
  return setup && removeById(setup->getId());
}
