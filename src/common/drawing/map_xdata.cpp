/*
 * Reads and writes the extended data that tie an entity to its design element. A map function
 * tests the key at the position together with its value; on a match it leaves the position on the
 * last item it used, so that the caller's increment reaches the next key, and on a mismatch it
 * does not move it. keepLinksAsXData writes the same keys and value types that mapMsLinkXData
 * reads.
 */
#include "common/drawing/map_xdata.h"

#include "common/drawing/host_xdata.h"
#include "core/session/losses.h"
#include "core/session/module_state.h"

namespace {

// Null past the end as well, so callers may probe a position such as position + 2 without checking
// the size.
const KyString* textAt(const KyDbXData& items, std::size_t position) {
  if (position >= items.size() || items[position].code != xdatacode::kText) return nullptr;
  return std::get_if<KyString>(&items[position].value);
}

bool isKey(const KyDbXData& items, std::size_t position, std::wstring_view key) {
  const KyString* text = textAt(items, position);
  return text && text->equalsNoCase(key);
}

// The code and the type held in the item must both fit; either mismatch gives null.
template <class T>
const T* valueAt(const KyDbXData& items, std::size_t position, std::int16_t code) {
  if (position >= items.size() || items[position].code != code) return nullptr;
  return std::get_if<T>(&items[position].value);
}

std::optional<std::int32_t> integerAt(const KyDbXData& items, std::size_t position) {
  if (const auto* narrow = valueAt<std::int16_t>(items, position, xdatacode::kShort)) return *narrow;
  if (const auto* wide = valueAt<std::int32_t>(items, position, xdatacode::kLong)) return *wide;
  return std::nullopt;
}

}  // namespace

std::optional<MsMapLink> mapMsLinkXData(const KyDbXData& items, std::size_t& position) {
  const bool linkFirst = isKey(items, position, L"mslink");
  // The pairs may come in either order. With "entityno" at 1, its number is at 2, "mslink" at 3
  // and the link at 4.
  const std::size_t linkKey = linkFirst ? position : position + 2, entityKey = linkFirst ? position + 2 : position;
  if (!isKey(items, linkKey, L"mslink") || !isKey(items, entityKey, L"entityno")) return std::nullopt;
  const auto* link = valueAt<std::int32_t>(items, linkKey + 1, xdatacode::kLong);
  const auto* entity = valueAt<std::int16_t>(items, entityKey + 1, xdatacode::kShort);
  if (!link || !entity) return std::nullopt;
  // A link takes four items, so from 1 the position goes to 4, the last of them.
  position += 3;
  // The casts keep the bits: an entity number of 65535 is stored as -1 by keepLinksAsXData and
  // becomes 65535 again here.
  return MsMapLink{static_cast<std::uint16_t>(*entity), static_cast<std::uint32_t>(*link)};
}

std::optional<MsMapPropertyValue> mapIgdsXData(const KyDbXData& items, std::size_t& position) {
  constexpr std::pair<const wchar_t*, MsMapProperty> kProperties[] = {
      {L"igds_class", MsMapProperty::Class},   {L"igds_graphic_group", MsMapProperty::GraphicGroup},
      {L"igds_color", MsMapProperty::Color},   {L"igds_style", MsMapProperty::Style},
      {L"igds_weight", MsMapProperty::Weight}, {L"igds_font", MsMapProperty::Font}};
  // Without an integer behind it even a known key is refused, and the position stays.
  const auto value = integerAt(items, position + 1);
  if (!value) return std::nullopt;
  for (const auto& [key, property] : kProperties) {
    if (!isKey(items, position, key)) continue;
    ++position;
    return MsMapPropertyValue{property, *value};
  }
  return std::nullopt;
}

std::uint8_t nearestPaletteColor(std::int32_t rgb) {
  constexpr std::uint8_t kLast = 254;
  const auto channel = [rgb](int shift) { return static_cast<std::uint8_t>(rgb >> shift); };
  // An index of 255 is lowered to 254.
  return std::min(kLast, KyCmEntityColor::lookUpACI(channel(16), channel(8), channel(0)));
}

bool mapFeatureXData(const KyDbXData& items, std::size_t& position, std::optional<MsFeatureRecord>& record) {
  constexpr std::pair<const wchar_t*, std::uint16_t MsFeatureRecord::*> kNumbers[] = {
      {L"state_num", &MsFeatureRecord::stateNumber},
      {L"comp_num", &MsFeatureRecord::componentNumber},
      {L"comp_count", &MsFeatureRecord::componentCount},
      {L"feat_num", &MsFeatureRecord::featureNumber}};
  const auto value = integerAt(items, position + 1);
  if (!value) return false;
  // Stays null for "ufid", whose value needs 32 bits and so has no place among the 16-bit members
  // of the table.
  std::uint16_t MsFeatureRecord::*number = nullptr;
  for (const auto& [key, member] : kNumbers) {
    if (isKey(items, position, key)) number = member;
  }
  if (!number && !isKey(items, position, L"ufid")) return false;
  // Made at the first key that fits, so the record stays empty where there is no feature; later
  // keys fill in the same one.
  if (!record) record.emplace();
  if (number) {
    (*record).*number = static_cast<std::uint16_t>(*value);
  } else {
    record->featureId = static_cast<std::uint32_t>(*value);
  }
  ++position;
  return true;
}

void keepLinksAsXData(const std::vector<MsMapLink>& links, KyDbObject& object) {
  if (links.empty() || moduleState().filerSession) return;
  KyDbXData data{{xdatacode::kApplication, KyString(kMapApplication)}};
  for (const auto& [entityNumber, link] : links) {
    data.push_back({xdatacode::kText, KyString(L"mslink")});
    data.push_back({xdatacode::kLong, static_cast<std::int32_t>(link)});
    data.push_back({xdatacode::kText, KyString(L"entityno")});
    data.push_back({xdatacode::kShort, static_cast<std::int16_t>(entityNumber)});
  }
  // The data are set only once the application is registered. If either fails, the links are
  // recorded as a loss and the object stays.
  if (failed(registerApplication(kMapApplication)) || failed(object.setExtendedData(data)))
    recordLoss(MsLoss::DatabaseLink);
}
