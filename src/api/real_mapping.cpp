// Mapping setups that are worked out for one design file or drawing: an entry for each of its levels or layers and line
// styles, with the name that a conversion would give it.
#include "api/database_list.h"
#include "api/dgnio.h"
#include "api/trans_setup.h"
#include "core/line_style_bridge.h"
#include "core/line_style_mapping.h"
#include "v7/file/database.h"

namespace {

enum class Side : std::uint8_t { Dgn, Dwg };  // the side that is translated

// Of two entries for one name the first counts, as in a conversion.
template <class Item>
void addEntry(const Item& item, Side source, MsNameMap& entries) {
  // The key is in lower case, so names that differ only in case meet in one entry, and emplace
  // leaves an entry that is there already. With "Walls" to "A" followed by "WALLS" to "B", the map
  // holds "walls" to "A".
  const KyString &dgn = item.getDgnName(), &dwg = item.getDwgName();
  entries.emplace(toLowerCase(source == Side::Dgn ? dgn : dwg), source == Side::Dgn ? dwg : dgn);
}

MsNameMap layerEntries(const IDgnMappingSetup& setup, Side source) {
  MsNameMap entries;
  for (std::uint32_t i = 0; i < setup.getLayerCount(); ++i) addEntry(*setup.getLayerItem(i), source, entries);
  return entries;
}

MsNameMap lineTypeEntries(const IDgnMappingSetup& setup, Side source) {
  MsNameMap entries;
  for (std::uint32_t i = 0; i < setup.getLineTypeCount(); ++i) addEntry(*setup.getLineTypeItem(i), source, entries);
  return entries;
}

template <class Item>
DgnOwned<Item> makeItem(const KyString& dgnName, const KyString& dwgName) {
  // The item goes into its owner at once, so it is freed if setting a name throws.
  DgnOwned<Item> item(new Item);
  item->setDgnName(dgnName);
  item->setDwgName(dwgName);
  return item;
}

// V7 elements carry weights of their own, never "by level".
void removeByLevelWeights(IDgnMappingSetup& setup) {
  // Counting down keeps the walk right while items go: removing item 1 of three moves item 2 to
  // place 1, and that one has been looked at already. The test comes before the decrement, so the
  // unsigned index ends at 0 without wrapping. The negative weights are the symbolic ones, such as
  // -1 for "by level".
  for (std::uint32_t i = setup.getLineWeightCount(); i-- > 0;)
    if (setup.getLineWeightItem(i)->getDgnWeight() < 0) setup.removeLineWeightItemAt(i);
}

class LoadedDgnFileScope {  // the line-style translator reads definitions from the file meanwhile
 public:
  explicit LoadedDgnFileScope(const KyString& path) : m_path(path) { lsTransSetLoadedDgnFile(m_path); }
  ~LoadedDgnFileScope() { lsTransSetClosedDgnFile(m_path); }
  // A copy would report the same file as closed a second time.
  LoadedDgnFileScope(const LoadedDgnFileScope&) = delete;
  LoadedDgnFileScope& operator=(const LoadedDgnFileScope&) = delete;

 private:
  KyString m_path;
};

// The numbers 0 to 7 are names of their own. "0" is always among them.
std::vector<KyString> usedLineStyles(const MsV7Database& file) {
  std::vector<std::uint32_t> numbers;
  file.collectUsedLineStyles(numbers);
  std::vector<KyString> names{L"0"};
  for (std::uint32_t number : numbers) {
    KyString name = KyString().format(L"%d", number);
    // Below 8 the name lookup is not asked, so style 5 stays "5". From 8 on a style is listed only
    // when the file has a name for it.
    if (number < 8 || file.getLineStyleName(number, name)) names.push_back(name);
  }
  return names;
}

}  // namespace

IDgnTransSetup* DGNCreateTransSetup() { return new TransSetup; }

// Works on a copy of the base setup, which stays as it is. The result belongs to the caller; null
// comes back for a missing or an export base, for a handle that is not listed and for a file that
// is not V7.
IDgnMappingSetup* DGNCreateRealImportMappingSetup(const IDgnMappingSetup* base, DgnFileHandle handle) {
  // The handle is an untyped pointer, so it has to be found in the list of databases before the
  // casts below may look into it.
  if (!base || base->getKind() == MappingKind::Export || !isListedDatabase(handle)) return nullptr;
  const auto* open = static_cast<const MsDatabaseBase*>(handle);
  if (!open->isV7()) return nullptr;
  const auto& file = static_cast<const MsV7Database&>(*open);
  DgnOwned<IDgnMappingSetup> setup(new CDgnMappingSetup);
  if (!setup->copyFrom(MappingKind::Import, *base)) return nullptr;

  MsNameRegistry layerNames, linetypeNames;
  MsNameMap layerOfLevel;
  std::vector<KyString> levels;
  // The user's entries are taken from the copied layers before the next statement clears them.
  // Afterwards the setup has items for the levels of this file only.
  file.fillImportMappingSetup(layerEntries(*setup, Side::Dgn), layerNames, layerOfLevel, levels);
  setup->clearLayerItems();
  for (const auto& [level, layer] : layerOfLevel) setup->addLayerItem(makeItem<CMappingItemLayer>(level, layer));

  MsNameMap userLineTypes = lineTypeEntries(*setup, Side::Dgn);
  setup->clearLineTypeItems();
  // Has to stand before the mapping is built and lasts until the function returns.
  LoadedDgnFileScope loaded(file.getFileName());
  for (const auto& [style, linetype] :
       buildImportLineStyleMapping(file.getFileName(), usedLineStyles(file), userLineTypes, linetypeNames))
    setup->addLineTypeItem(makeItem<CMappingItemLineType>(style, linetype));
  removeByLevelWeights(*setup);
  // From here the caller has to release the setup; on the earlier returns its owner does that.
  return setup.release();
}

// The counterpart for a drawing: its layers and linetypes are the source, so the user's entries
// are looked up by their DWG names. The last argument is a flag, and a value above 1 is refused.
IDgnMappingSetup* DGNCreateRealExportMappingSetup(const IDgnMappingSetup* base, KyDbDatabase* drawing,
                                                  std::uint8_t forV8) {
  if (!base || !drawing || forV8 > 1 || base->getKind() == MappingKind::Import) return nullptr;
  DgnOwned<IDgnMappingSetup> setup(new CDgnMappingSetup);
  if (!setup->copyFrom(MappingKind::Export, *base)) return nullptr;

  MsNameRegistry levelNames;
  MsNameMap userLayers = layerEntries(*setup, Side::Dwg);
  setup->clearLayerItems();
  if (forV8) {
    std::vector<MsLevelOfLayer> levels;
    // A failure drops the half-filled setup, and the caller gets null and no partial mapping.
    if (failed(buildExportLayerMapping(*drawing, userLayers, levelNames, levels))) return nullptr;
    for (const MsLevelOfLayer& entry : levels)
      setup->addLayerItem(makeItem<CMappingItemLayer>(entry.level, entry.layer));
  } else {
    MsNameMap levelOfLayer;
    std::vector<KyString> layers;
    std::map<KyString, std::uint32_t> levelNumbers;
    MsV7Database::fillExportMappingSetup(drawing, userLayers, levelNames, levelOfLayer, layers, levelNumbers);
    // The list of layers gives the order of the items, the map only the level for each.
    for (const KyString& layer : layers) setup->addLayerItem(makeItem<CMappingItemLayer>(levelOfLayer[layer], layer));
  }

  MsNameMap styleOfLinetype;
  std::vector<KyString> linetypes;
  // The old linetype items are read here as an argument, so they may be cleared only after this
  // call.
  MsV7Database::fillExportLineStyleMapping(drawing, lineTypeEntries(*setup, Side::Dwg), styleOfLinetype, linetypes);
  setup->clearLineTypeItems();
  // This map is keyed by linetype, while makeItem wants the DGN name first; hence the pair is
  // turned round.
  for (const auto& [linetype, style] : styleOfLinetype)
    setup->addLineTypeItem(makeItem<CMappingItemLineType>(style, linetype));
  return setup.release();
}
