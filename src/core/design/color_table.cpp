#include "core/design/color_table.h"

#include <algorithm>

#include "platform/dgn/tables/color_map.h"

namespace {

MsRgb rgb(int red, int green, int blue) {
  return {static_cast<std::uint8_t>(red), static_cast<std::uint8_t>(green), static_cast<std::uint8_t>(blue)};
}

}  // namespace

MsColorTable::MsColorTable(Palette palette) { palette == Palette::Dwg ? fillFromDwgPalette() : fillDgnDefault(); }

void MsColorTable::fillDgnDefault() {
  static const DgnColorMap defaults;
  for (std::size_t i = 0; i < m_colors.size(); ++i) {
    const DgnRgb color = defaults.GetColor(static_cast<std::uint8_t>(i));
    m_colors[i] = {color.red, color.green, color.blue};
  }
}

void MsColorTable::fillFromDwgPalette() {
  for (int i = 1; i < 255; ++i) {
    std::uint32_t packed = kydbiGetRGB(static_cast<std::uint8_t>(i));  // red in the low byte
    m_colors[i] = rgb(packed & 0xFF, packed >> 8 & 0xFF, packed >> 16 & 0xFF);
  }
  m_colors[0] = m_colors[7] = rgb(255, 255, 255);
  m_colors[255] = rgb(0, 0, 0);
}

void MsColorTable::makeRoomFor(const std::vector<MsNumberedColor>& colors) {
  constexpr std::size_t kForeground = 0, kBackground = 255;
  std::bitset<256> isTaken = m_kept;
  isTaken.set(kForeground).set(kBackground);
  std::vector<MsNumberedColor> missing;
  for (const MsNumberedColor& color : colors) {
    const std::uint8_t place = getColor(color.number) == color.rgb ? color.number : findColor(color.rgb);
    if (getColor(place) == color.rgb)
      isTaken.set(place);
    else
      missing.push_back(color);
  }
  for (const MsNumberedColor& color : missing) {
    std::size_t place = color.number;
    if (isTaken[place]) place = kBackground;
    while (place > 0 && isTaken[place]) --place;
    if (place == 0) return;
    m_colors[place] = color.rgb;
    isTaken.set(place);
  }
}

std::uint8_t MsColorTableBase::findColor(MsRgb color) const {
  const MsRgbTable& colors = getColors();
  if (const auto same = std::ranges::find(colors, color); same != colors.end())
    return static_cast<std::uint8_t>(same - colors.begin());
  int best = 0;
  int bestDistance = 0x80000;
  for (int i = 0; i < 256; ++i) {
    int red = colors[i].red - color.red;
    int green = colors[i].green - color.green;
    int blue = colors[i].blue - color.blue;
    int distance = red * red + green * green + blue * blue;
    if (distance < bestDistance) bestDistance = distance, best = i;
  }
  return static_cast<std::uint8_t>(best);
}
