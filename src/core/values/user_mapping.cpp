/*
 * Turns the user's mapping setup into tables of names and answers single questions about colours
 * and line weights. The tables for layers and linetypes are built whole, with lower-case keys; an
 * empty value there means that the user has no wish, and userTarget reads it as no entry. Colours
 * and weights are searched at the first question, and the answer, even a missing one, stays in the
 * caches of the translation context, so later changes to the setup do not reach it. Where several
 * items fit one key, the first counts.
 */
#include "core/values/user_mapping.h"

#include <optional>

#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "core/values/line_style_bridge.h"
#include "core/values/name_rules.h"
#include "core/values/standard_linetypes.h"
#include "core/values/text_helpers.h"

bool isOwnName(const MsNameRegistry& names, const KyString& name) {
  // A name with "|" comes from an attached reference, so it is not the drawing's own.
  return !name.contains(L"|") && names.usedNames.contains(toLowerCase(name));
}

bool isNamedForItself(const KyString& symbol, const KyString& target) {
  return target.equalsNoCase(symbol) || target.equalsNoCase(nameInDrawing(symbol));
}

const KyString* userTarget(const MsNameMap& userMap, const KyString& name) {
  auto entry = userMap.find(toLowerCase(name));
  // The pointer leads into userMap and holds only as long as that entry does. The map must have
  // lower-case keys.
  return entry == userMap.end() || entry->second.isEmpty() ? nullptr : &entry->second;
}

MsNameMap layerEntries(const IDgnMappingSetup& setup, TransDirection direction) {
  MsNameMap entries;
  for (std::uint32_t i = 0; i < setup.getLayerCount(); ++i) {
    const KyString &level = setup.getLayerItem(i)->getDgnName(), &layer = setup.getLayerItem(i)->getDwgName();
    const bool isImport = direction == TransDirection::Import;
    // emplace keeps the first item of a key. With "A" and "B" both mapped to "Walls", an import
    // has two entries, but an export has one, from "walls" to "A".
    entries.emplace(toLowerCase(isImport ? level : layer), isImport ? layer : level);
  }
  return entries;
}

MsNameMap layerEntries(TransDirection direction) {
  const IDgnMappingSetup* setup = currentMappingSetup(direction);
  return setup ? layerEntries(*setup, direction) : MsNameMap();
}

MsNameMap importLineTypeEntries(const IDgnMappingSetup& setup, const KyString& dgnFile,
                                const MsNameRegistry& linetypeNames) {
  const auto isNoWish = [&](const KyString& style, const KyString& linetype) {
    // For "3" the linetype "DGN3" is what an import aims at anyway, as is "CONTINUOUS" for "0";
    // another linetype is a wish.
    if (const auto standard = standardLineStyleOfNumber(style))
      return linetype.equalsNoCase(linetypeOfStandardStyle(*standard));
    // A style mapped to its own name is still a wish if the drawing has that linetype and the
    // design file does not define the style: the entry then points to the drawing's linetype.
    const bool onlyNamesUsersOwn = isOwnName(linetypeNames, linetype) && failed(lsTransLSDefExists(style, dgnFile));
    return isNamedForItself(style, linetype) && !onlyNamesUsersOwn;
  };
  MsNameMap entries;
  for (std::uint32_t i = 0; i < setup.getLineTypeCount(); ++i) {
    const KyString &style = setup.getLineTypeItem(i)->getDgnName(), &linetype = setup.getLineTypeItem(i)->getDwgName();
    // Stored even when empty, so that a later item for the same style cannot take its place.
    entries.emplace(toLowerCase(style), isNoWish(style, linetype) ? KyString() : linetype);
  }
  return entries;
}

MsNameMap exportLineTypeEntries(const IDgnMappingSetup& setup) {
  MsNameMap entries;
  for (std::uint32_t i = 0; i < setup.getLineTypeCount(); ++i) {
    const KyString &style = setup.getLineTypeItem(i)->getDgnName(), &linetype = setup.getLineTypeItem(i)->getDwgName();
    // buildExportLineTypeMapping takes off the prefix by itself, so "DASHED" for "REF$0$DASHED"
    // asks for nothing new.
    const bool isNoWish = style.equalsNoCase(stripBoundXrefPrefix(linetype));
    entries.emplace(toLowerCase(linetype), isNoWish ? KyString() : style);
  }
  return entries;
}

// ---- Colours and line weights. Items with an unset side say nothing.

namespace {

// Searches the setup once for each value; after that the context knows the answer.
template <class Map, class Value, class Search>
bool lookUp(TransDirection direction, Map MsMappingCaches::*cache, const typename Map::key_type& key, Value& value,
            Search search) {
  MsTransContext* context = MsTransContext::current();
  if (!context || !currentTransSetup()) return false;
  Map& known = context->mappingCaches().*cache;
  auto entry = known.find(key);
  if (entry == known.end()) {
    const IDgnMappingSetup* setup = currentMappingSetup(direction);
    // This is not cached, so a setup that is there at a later call is still searched.
    if (!setup) return false;
    entry = known.emplace(key, search(*setup)).first;
  }
  // value stays as it was where the setup has no answer, so a caller can put its default there.
  if (entry->second) value = *entry->second;
  return entry->second.has_value();
}

template <class Matches>
const IDgnMappingItemColor* findColor(const IDgnMappingSetup& setup, Matches matches) {
  for (std::uint32_t i = 0; i < setup.getColorCount(); ++i) {
    const IDgnMappingItemColor* item = setup.getColorItem(i);
    if (item && !item->isDgnUnset() && !item->isDwgUnset() && matches(*item)) return item;
  }
  return nullptr;
}

template <class Matches>
const IDgnMappingItemLineWeight* findWeight(const IDgnMappingSetup& setup, Matches matches) {
  for (std::uint32_t i = 0; i < setup.getLineWeightCount(); ++i) {
    const IDgnMappingItemLineWeight* item = setup.getLineWeightItem(i);
    if (item && !item->isDgnUnset() && !item->isDwgUnset() && matches(*item)) return item;
  }
  return nullptr;
}

// Elements of a version 7 file have one byte for it, which holds no "by level".
std::optional<std::uint32_t> usableInFile(std::uint32_t value) {
  const MsDatabaseBase* file = currentDgnDatabase();
  if (!file || !file->isV7()) return value;
  // Without a number the mapping counts as none, and the caller's value stays. Other numbers lose
  // all but the low byte: 261 becomes 5.
  if (value == kDgnByLevel || value == kDgnByCell) return std::nullopt;
  return value & 0xFF;
}

// One number for each colour that counts as the same: by layer and by block have two spellings.
std::uint32_t colorKey(KyCmEntityColor color) {
  if (isByBlockEntityColor(color)) return static_cast<std::uint32_t>(ColorMethod::ByBlock) << 24;
  if (isByLayerEntityColor(color)) return static_cast<std::uint32_t>(ColorMethod::ByLayer) << 24;
  // Bits 16 to 23 of an indexed colour are cleared, so that colours that differ only there get one
  // key. Colours of other methods keep all their bits.
  return color.colorMethod() == ColorMethod::Index ? color.packed() & 0xFF00FFFFu : color.packed();
}

}  // namespace

bool mapColorDgn2Dwg(std::uint32_t dgnColor, KyCmColor& color) {
  return lookUp(TransDirection::Import, &MsMappingCaches::importColors, dgnColor, color,
                [&](const IDgnMappingSetup& setup) -> std::optional<KyCmColor> {
                  const auto* item = findColor(setup, [&](const auto& i) { return i.getDgnColor() == dgnColor; });
                  return item ? std::optional(item->getDwgColor()) : std::nullopt;
                });
}

bool mapLineWeightDgn2Dwg(std::uint32_t dgnWeight, std::int32_t& lineWeight) {
  return lookUp(TransDirection::Import, &MsMappingCaches::importWeights, dgnWeight, lineWeight,
                [&](const IDgnMappingSetup& setup) -> std::optional<std::int32_t> {
                  const auto* item = findWeight(
                      setup, [&](const auto& i) { return static_cast<std::uint32_t>(i.getDgnWeight()) == dgnWeight; });
                  return item ? std::optional(item->getDwgLineWeight()) : std::nullopt;
                });
}

std::bitset<256> mappedDgnColors() {
  std::bitset<256> numbers;
  const IDgnMappingSetup* setup = currentTransSetup() ? currentMappingSetup(TransDirection::Export) : nullptr;
  for (std::uint32_t i = 0; setup && i < setup->getColorCount(); ++i) {
    const IDgnMappingItemColor* item = setup->getColorItem(i);
    // bitset::set throws beyond 255, so the mask is needed; 261 marks 5, as in usableInFile. An
    // item counts here even if its drawing side is unset.
    if (item && !item->isDgnUnset()) numbers.set(item->getDgnColor() & 0xFF);
  }
  return numbers;
}

bool mapColorDwg2Dgn(const KyCmColor& color, std::uint32_t& dgnColor) {
  return lookUp(TransDirection::Export, &MsMappingCaches::hostColors, color, dgnColor,
                [&](const IDgnMappingSetup& setup) -> std::optional<std::uint32_t> {
                  // Compares with the colour's own ==, where mapEntityColorDwg2Dgn goes by
                  // colorKey, so the two keep separate caches.
                  const auto* item = findColor(setup, [&](const auto& i) { return i.getDwgColor() == color; });
                  return item ? usableInFile(item->getDgnColor()) : std::nullopt;
                });
}

bool mapEntityColorDwg2Dgn(KyCmEntityColor color, std::uint32_t& dgnColor) {
  const std::uint32_t key = colorKey(color);
  return lookUp(TransDirection::Export, &MsMappingCaches::entityColors, key, dgnColor,
                [&](const IDgnMappingSetup& setup) -> std::optional<std::uint32_t> {
                  // The item's colour goes through colorKey as well, so an item for by layer fits
                  // either spelling.
                  const auto* item = findColor(
                      setup, [&](const auto& i) { return colorKey(KyCmEntityColor(i.getDwgColor().color())) == key; });
                  return item ? usableInFile(item->getDgnColor()) : std::nullopt;
                });
}

bool mapLineWeightDwg2Dgn(std::int32_t lineWeight, std::uint32_t& dgnWeight) {
  return lookUp(TransDirection::Export, &MsMappingCaches::exportWeights, lineWeight, dgnWeight,
                [&](const IDgnMappingSetup& setup) -> std::optional<std::uint32_t> {
                  const auto* item =
                      findWeight(setup, [&](const auto& i) { return i.getDwgLineWeight() == lineWeight; });
                  // usableInFile runs before the answer is cached, so the cache holds numbers cut
                  // for the file that was current at the first question.
                  return item ? usableInFile(static_cast<std::uint32_t>(item->getDgnWeight())) : std::nullopt;
                });
}
