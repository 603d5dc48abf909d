/*
 * Fills the 256 entries of a design's colour table and matches colours between it and the
 * drawing's palette. A table starts from one of two sets of colours; makeRoomFor then overwrites
 * entries so that the colours of a drawing find an exact match, and findColor gives the entry for
 * a colour. Both rest on the same lookup: makeRoomFor asks findColor whether an entry already
 * shows a colour, and findPaletteNumber whether that entry leads back to the colour's number.
 */
#include "core/design/color_table.h"

#include <algorithm>
#include <span>

#include "platform/dgn/tables/color_map.h"

namespace {

MsRgb rgb(int red, int green, int blue) {
  return {static_cast<std::uint8_t>(red), static_cast<std::uint8_t>(green), static_cast<std::uint8_t>(blue)};
}

// At most 3 * 255 * 255 = 195075, which fits an int; the order is that of the true distances, so
// no root is needed.
int distance(const MsRgb& one, const MsRgb& other) {  // squared
  const int red = one.red - other.red, green = one.green - other.green, blue = one.blue - other.blue;
  return red * red + green * green + blue * blue;
}

}  // namespace

MsRgb paletteColor(std::uint8_t number) {
  const std::uint32_t packed = kydbiGetRGB(number);  // red in the low byte
  return rgb(packed & 0xFF, packed >> 8 & 0xFF, packed >> 16 & 0xFF);
}

// Entry 0 never counts as its own number, so callers without an entry to prefer pass 0.
std::uint8_t findPaletteNumber(MsRgb color, std::uint8_t entry) {
  const bool isOwn = entry > 0 && paletteColor(entry) == color;
  return isOwn ? entry : KyCmEntityColor::lookUpACI(color.red, color.green, color.blue);
}

MsColorTable::MsColorTable(Palette palette) { palette == Palette::Dwg ? fillFromDwgPalette() : fillDgnDefault(); }

void MsColorTable::fillDgnDefault() {
  static const DgnColorMap defaults;
  for (std::size_t i = 0; i < m_colors.size(); ++i) {
    const DgnRgb color = defaults.GetColor(static_cast<std::uint8_t>(i));
    m_colors[i] = {color.red, color.green, color.blue};
  }
}

void MsColorTable::fillFromDwgPalette() {
  for (int i = 1; i < 255; ++i) m_colors[i] = paletteColor(static_cast<std::uint8_t>(i));
  // Must follow the loop, which has just given 7 its palette colour.
  m_colors[0] = m_colors[7] = rgb(255, 255, 255);
  m_colors[255] = rgb(0, 0, 0);
}

void MsColorTable::makeRoomFor(const std::vector<MsNumberedColor>& colors, const std::bitset<256>& mapped) {
  // Places whose colour must stay from here on. Exact matches claim theirs first, then numbers,
  // then true colours, so a later step can't overwrite what an earlier one relies on.
  std::bitset<256> isTaken = m_kept;
  isTaken.set(0).set(kBackgroundColor);
  const auto take = [&](const MsNumberedColor& color) {
    const std::uint8_t place = findColor(color.rgb, color.number);
    const bool leadsBack = color.number == 0 || findPaletteNumber(color.rgb, place) == color.number;
    if (getColor(place) != color.rgb || !leadsBack) return false;
    isTaken.set(place);
    return true;
  };
  // More, as a traced picture has, would leave too little of the palette to whoever draws on: each becomes the nearest.
  constexpr std::ptrdiff_t kMostTrueColors = 100;  // with the foreground
  const bool areTooMany = std::ranges::count(colors, 0, &MsNumberedColor::number) > kMostTrueColors;
  std::vector<MsNumberedColor> numbers, trueColors;  // that are missing
  for (MsNumberedColor color : colors) {
    if (take(color)) continue;
    if (color.number == 0 && (areTooMany || color.rgb == rgb(255, 255, 255)))  // which is the foreground's
      color.number = findPaletteNumber(color.rgb, 0), color.rgb = paletteColor(color.number);
    (color.number == 0 ? trueColors : numbers).push_back(color);
  }

  for (const MsNumberedColor& color : numbers) {
    // Asked again, as a place filled earlier in this loop may show the colour by now.
    if (take(color)) continue;
    // When its own number is taken, the search starts at 255, itself always taken, and walks down:
    // with 254 and 253 taken too, it ends at 252.
    std::size_t place = isTaken[color.number] ? kBackgroundColor : color.number;
    while (place > 0 && isTaken[place]) --place;
    if (place == 0) return;
    m_colors[place] = color.rgb;
    isTaken.set(place);
  }

  // People draw most with 1 to 10, the full tens, and 250 to 254: these stay free for what they draw next.
  std::vector<std::size_t> free;
  // 11 to 249 without the 23 full tens: at most 216 places.
  for (std::size_t place = 249; place > 10; --place)
    if (place % 10 != 0 && !isTaken[place] && !mapped[place]) free.push_back(place);
  for (const MsNumberedColor& color : trueColors) {
    // A place that shows the colour by now was filled above or earlier in this loop, so it is not
    // in the free list.
    if (take(color)) continue;
    const auto distanceTo = [&](std::size_t place) { return distance(m_colors[place], color.rgb); };
    const auto nearest = std::ranges::min_element(free, {}, distanceTo);
    if (nearest == free.end()) return;
    m_colors[*nearest] = color.rgb;
    free.erase(nearest);
  }
}

std::uint8_t MsColorTableBase::findColor(MsRgb color, std::uint8_t number) const {
  // Leaves out 255, so black never lands on the background's entry. With the drawing's palette
  // white is at 0 and 7: asked with number 7 this gives 7, without a number 0.
  const std::span others = std::span(getColors()).first(kBackgroundColor);
  if (number < others.size() && others[number] == color) return number;
  const auto distanceTo = [&](const MsRgb& other) { return distance(other, color); };
  return static_cast<std::uint8_t>(std::ranges::min_element(others, {}, distanceTo) - others.begin());
}
