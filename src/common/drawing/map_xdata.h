// The extended data in which a mapping application keeps what an element of a design file was: keys, each followed by
// its value. Every map function looks at the key at the position; when the key and its value are what it knows, the
// position moves on to the value.
#pragma once

#include <cstddef>
#include <optional>

#include "platform/host/database/db_object.h"

inline constexpr const wchar_t* kMapApplication = L"Tervix_E615D163-C9D7-11d3-839F-0060B0FB6B57";

struct MsMapLink {  // to a record of a database
  std::uint16_t entityNumber = 0;
  std::uint32_t link = 0;
};
std::optional<MsMapLink> mapMsLinkXData(const KyDbXData& items, std::size_t& position);

enum class MsMapProperty : std::uint8_t { Class, GraphicGroup, Color, Style, Weight, Font };
struct MsMapPropertyValue {
  MsMapProperty property;
  std::int32_t value;
};
std::optional<MsMapPropertyValue> mapIgdsXData(const KyDbXData& items, std::size_t& position);
std::uint8_t nearestPaletteColor(std::int32_t rgb);  // red above green above blue; the last one for what is near it

struct MsFeatureRecord {
  std::uint32_t featureId = 0;
  std::uint16_t stateNumber = 0;
  std::uint16_t componentNumber = 0;
  std::uint16_t componentCount = 0;
  std::uint16_t featureNumber = 0;
  bool operator==(const MsFeatureRecord&) const = default;
};
bool mapFeatureXData(const KyDbXData& items, std::size_t& position, std::optional<MsFeatureRecord>& record);

// Of an element of any version. Some programs give every element a link without a row.
template <class Linkages>
std::vector<MsMapLink> linksToRows(const Linkages& linkages) {
  std::vector<MsMapLink> links;
  for (const auto& [entityNumber, link] : linkages) {
    if (entityNumber || link) links.push_back({entityNumber, static_cast<std::uint32_t>(link)});
  }
  return links;
}
// On an import, where an export looks for them. The filer hands them out by itself.
void keepLinksAsXData(const std::vector<MsMapLink>& links, KyDbObject& object);
