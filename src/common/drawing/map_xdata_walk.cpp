/*
 * Walks the items of the group and hands what it recognises to the target's virtual methods,
 * trying link, property, feature and tag in that order. Feature keys gather in one record that is
 * passed on after the loop, and a text that nothing takes is recorded as a loss.
 */
#include "common/drawing/map_xdata_walk.h"

#include "core/session/losses.h"
#include "core/values/xdata_value.h"

void MsMapXDataTarget::applyMapXData(const KyDbXData& items, const MsExportedTagSets* tagSets) {
  std::optional<MsFeatureRecord> feature;
  std::size_t unknownValue = 0;
  // Item 0 is the application's name. The increment steps past the value on which a map function
  // stopped.
  for (std::size_t i = 1; i < items.size(); ++i) {
    if (const auto link = mapMsLinkXData(items, i)) {
      addLink(*link);
    } else if (const auto property = isGraphic() ? mapIgdsXData(items, i) : std::nullopt) {
      setProperty(*property);
    } else if (!mapFeatureXData(items, i, feature) && !(tagSets && mapTagValueXData(items, i, *tagSets))) {
      const auto* key = std::get_if<KyString>(&items[i].value);
      if (!key || i == unknownValue) continue;
      recordLoss(MsLoss::MapXData, *key);
      // A text directly behind an unknown key is its value and must not be reported as another
      // key.
      unknownValue = i + 1;
    }
  }
  if (feature) setFeature(*feature);
}

// "set.tag", followed by the value.
bool MsMapXDataTarget::mapTagValueXData(const KyDbXData& items, std::size_t& position,
                                        const MsExportedTagSets& tagSets) {
  const auto* key = std::get_if<KyString>(&items[position].value);
  const std::size_t dot = key && items[position].code == xdatacode::kText ? key->find(L".") : KyString::npos;
  if (dot == KyString::npos || position + 1 >= items.size()) return false;
  const auto set = tagSets.find(key->left(dot));
  if (set == tagSets.end()) return false;
  const auto tag = set->second.tags.find(key->mid(dot + 1));
  if (tag == set->second.tags.end() || !addTag(set->second.elementId, tag->second, items[position + 1])) return false;
  ++position;
  return true;
}
