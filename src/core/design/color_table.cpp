#include "core/design/color_table.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <span>
#include <utility>

#include "platform/dgn/tables/color_map.h"

namespace {

MsRgb rgb(int red, int green, int blue) {
  return {static_cast<std::uint8_t>(red), static_cast<std::uint8_t>(green), static_cast<std::uint8_t>(blue)};
}

int distance(const MsRgb& one, const MsRgb& other) {  // squared
  const int red = one.red - other.red, green = one.green - other.green, blue = one.blue - other.blue;
  return red * red + green * green + blue * blue;
}

}  // namespace

MsRgb paletteColor(std::uint8_t number) {
  const std::uint32_t packed = kydbiGetRGB(number);  // red in the low byte
  return rgb(packed & 0xFF, packed >> 8 & 0xFF, packed >> 16 & 0xFF);
}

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
  m_colors[0] = m_colors[7] = rgb(255, 255, 255);
  m_colors[255] = rgb(0, 0, 0);
}

void MsColorTable::makeRoomFor(const std::vector<MsNumberedColor>& colors, const std::bitset<256>& mapped) {
  std::bitset<256> isTaken = m_kept;
  isTaken.set(0).set(kBackgroundColor);
  const auto take = [&](const MsNumberedColor& color) {
    const std::uint8_t place = findColor(color.rgb, color.number);
    const bool leadsBack = color.number == 0 || findPaletteNumber(color.rgb, place) == color.number;
    if (getColor(place) != color.rgb || !leadsBack) return false;
    isTaken.set(place);
    return true;
  };
  // From 8 on: people draw most with those before.
  const auto nearestFree = [&](MsRgb color) {
    const auto rank = [&](std::size_t place) {
      return std::pair(isTaken.test(place), distance(m_colors[place], color));
    };
    return std::ranges::min(std::views::iota(std::size_t{8}, std::size_t{kBackgroundColor}) | std::views::reverse, {},
                            rank);
  };
  // More, as a traced picture has, would leave too little of the palette to whoever draws on: each becomes the nearest.
  constexpr std::ptrdiff_t kMostTrueColors = 100;  // with the foreground
  const bool areTooMany = std::ranges::count(colors, 0, &MsNumberedColor::number) > kMostTrueColors;
  std::vector<MsNumberedColor> missing;
  std::ranges::remove_copy_if(colors, std::back_inserter(missing), take);
  for (MsNumberedColor& color : missing) {
    if (color.number == 0 && (areTooMany || color.rgb == rgb(255, 255, 255)))  // which is the foreground's
      color.number = findPaletteNumber(color.rgb, 0), color.rgb = paletteColor(color.number);
    if (take(color)) continue;
    if (color.number == 0) isTaken |= mapped;
    std::size_t place = color.number == 0 ? nearestFree(color.rgb) : color.number;
    if (isTaken[place]) place = kBackgroundColor;
    while (place > 0 && isTaken[place]) --place;
    if (place == 0) return;
    m_colors[place] = color.rgb;
    isTaken.set(place);
  }
}

std::uint8_t MsColorTableBase::findColor(MsRgb color, std::uint8_t number) const {
  const std::span others = std::span(getColors()).first(kBackgroundColor);
  if (number < others.size() && others[number] == color) return number;
  const auto distanceTo = [&](const MsRgb& other) { return distance(other, color); };
  return static_cast<std::uint8_t>(std::ranges::min_element(others, {}, distanceTo) - others.begin());
}
