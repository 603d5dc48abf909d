// Mapping setups that are worked out for one design file or drawing: an entry for each of its levels or layers and line
// styles, with the name that a conversion would give it.
#include "api/database_list.h"
#include "api/dgnio.h"
#include "api/settings/trans_setup.h"
#include "core/values/line_style_bridge.h"
#include "core/values/symbol_mapping.h"
#include "v7/file/database.h"
#include "v8/file/database.h"

namespace {

template <class Item>
DgnOwned<Item> makeItem(const KyString& dgnName, const KyString& dwgName) {
  DgnOwned<Item> item(new Item);
  item->setDgnName(dgnName);
  item->setDwgName(dwgName);
  return item;
}

MsNameMap mapLevels(const MsDatabaseBase& file, const MsNameMap& userMap) {
  MsNameRegistry names;
  return file.isV7() ? static_cast<const MsV7Database&>(file).findLayersOfLevels(userMap, names)
                     : static_cast<const MsDatabase&>(file).buildImportLevelMapping(userMap, names);
}

MsNameMap mapLineStyles(const MsDatabaseBase& file, const IDgnMappingSetup& setup) {
  const MsLoadedDgnFileScope loaded(file.getFileName());
  MsNameRegistry names;
  const MsNameMap userMap = importLineTypeEntries(setup, file.getFileName(), names);
  if (!file.isV7()) return static_cast<const MsDatabase&>(file).buildImportLineStyleMapping(userMap, names);
  const std::vector<KyString> styles = static_cast<const MsV7Database&>(file).getLineStylesToMap();
  return buildImportLineStyleMapping(file.getFileName(), styles, userMap, names);
}

// V7 elements carry weights of their own, never "by level".
void removeByLevelWeights(IDgnMappingSetup& setup) {
  for (std::uint32_t i = setup.getLineWeightCount(); i-- > 0;)
    if (setup.getLineWeightItem(i)->getDgnWeight() < 0) setup.removeLineWeightItemAt(i);
}

}  // namespace

IDgnTransSetup* DGNCreateTransSetup() { return new TransSetup; }

IDgnMappingSetup* DGNCreateRealImportMappingSetup(const IDgnMappingSetup* base, DgnFileHandle handle) {
  if (!base || base->getKind() == MappingKind::Export || !isListedDatabase(handle)) return nullptr;
  const auto& file = *static_cast<const MsDatabaseBase*>(handle);
  DgnOwned<IDgnMappingSetup> setup(new CDgnMappingSetup);
  if (!setup->copyFrom(MappingKind::Import, *base)) return nullptr;

  const MsNameMap layerOfLevel = mapLevels(file, layerEntries(*setup, TransDirection::Import));
  setup->clearLayerItems();
  for (const auto& [level, layer] : layerOfLevel) setup->addLayerItem(makeItem<CMappingItemLayer>(level, layer));

  const MsNameMap linetypeOfStyle = mapLineStyles(file, *setup);
  setup->clearLineTypeItems();
  for (const auto& [style, linetype] : linetypeOfStyle)
    setup->addLineTypeItem(makeItem<CMappingItemLineType>(style, linetype));
  if (file.isV7()) removeByLevelWeights(*setup);
  return setup.release();
}

IDgnMappingSetup* DGNCreateRealExportMappingSetup(const IDgnMappingSetup* base, KyDbDatabase* drawing,
                                                  std::uint8_t forV8) {
  if (!base || !drawing || forV8 > 1 || base->getKind() == MappingKind::Import) return nullptr;
  DgnOwned<IDgnMappingSetup> setup(new CDgnMappingSetup);
  if (!setup->copyFrom(MappingKind::Export, *base)) return nullptr;

  MsNameRegistry levelNames;
  MsNameMap userLayers = layerEntries(*setup, TransDirection::Export);
  setup->clearLayerItems();
  std::vector<MsLevelOfLayer> levels;
  if (!forV8)
    levels = MsV7Database::findLevelsOfLayers(drawing, userLayers, levelNames);
  else if (failed(buildExportLayerMapping(*drawing, userLayers, levelNames, levels)))
    return nullptr;
  for (const MsLevelOfLayer& entry : levels) setup->addLayerItem(makeItem<CMappingItemLayer>(entry.level, entry.layer));

  const MsNameMap styleOfLinetype = buildExportLineTypeMapping(*drawing, exportLineTypeEntries(*setup));
  setup->clearLineTypeItems();
  for (const auto& [linetype, style] : styleOfLinetype)
    setup->addLineTypeItem(makeItem<CMappingItemLineType>(style, linetype));
  return setup.release();
}
