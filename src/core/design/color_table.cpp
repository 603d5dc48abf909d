#include "core/design/color_table.h"

namespace {

MsRgb rgb(int red, int green, int blue) {
  return {static_cast<std::uint8_t>(red), static_cast<std::uint8_t>(green), static_cast<std::uint8_t>(blue)};
}

// Sixteen rows of sixteen: the first holds the pure colours, each further row the same series a step darker.
MsRgbTable makeDefaultDgnColors() {
  MsRgbTable table;
  constexpr int kFirstRow[15][3] = {{255, 255, 255}, {0, 0, 255},   {0, 255, 0},   {255, 0, 0},   {255, 255, 0},
                                    {255, 0, 255},   {255, 127, 0}, {0, 255, 255}, {64, 64, 64},  {192, 192, 192},
                                    {254, 0, 96},    {160, 224, 0}, {0, 254, 160}, {128, 0, 160}, {176, 176, 176}};
  for (int i = 0; i < 15; ++i) table[i] = rgb(kFirstRow[i][0], kFirstRow[i][1], kFirstRow[i][2]);
  for (int row = 1; row < 16; ++row) {
    int v = 255 - 15 * row;
    const MsRgb series[8] = {
        rgb(v, v, v), rgb(0, 0, v), rgb(0, v, 0), rgb(v, 0, 0), rgb(v, v, 0), rgb(v, 0, v), rgb(v, 127 - 5 * row, 0),
        rgb(0, v, v)};
    for (int column = 0; column < 15; ++column) table[16 * row + column] = series[column % 8];
  }
  for (int row = 0; row < 15; ++row) table[16 * row + 15] = rgb(0, 240 - 15 * row, 240 - 15 * row);
  table[254] = rgb(192, 192, 192);
  table[255] = rgb(0, 0, 0);
  return table;
}

}  // namespace

MsColorTable::MsColorTable(Palette palette) { palette == Palette::Dwg ? fillFromDwgPalette() : fillDgnDefault(); }

void MsColorTable::fillDgnDefault() {
  static const MsRgbTable table = makeDefaultDgnColors();
  m_colors = table;
}

void MsColorTable::fillFromDwgPalette() {
  for (int i = 1; i < 255; ++i) {
    std::uint32_t packed = kydbiGetRGB(static_cast<std::uint8_t>(i));  // red in the low byte
    m_colors[i] = rgb(packed & 0xFF, packed >> 8 & 0xFF, packed >> 16 & 0xFF);
  }
  m_colors[0] = m_colors[7] = rgb(255, 255, 255);
  m_colors[255] = rgb(0, 0, 0);
}

std::uint8_t MsColorTableBase::findColor(MsRgb color) const {
  const MsRgbTable& colors = getColors();
  int best = 0;
  int bestDistance = 0x80000;
  for (int i = 0; i < 256 && bestDistance != 0; ++i) {
    int red = colors[i].red - color.red;
    int green = colors[i].green - color.green;
    int blue = colors[i].blue - color.blue;
    int distance = red * red + green * green + blue * blue;
    if (distance < bestDistance) bestDistance = distance, best = i;
  }
  return static_cast<std::uint8_t>(best);
}
