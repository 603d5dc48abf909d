/*
 * Turns element colour numbers into colours and back. A number below 256 is a position in the
 * file's colour table, and a multiple of 256 stands for an entry in the file's list of true
 * colours. CreateElementColor finds or appends such an entry through a lookup that the file keeps
 * beside the list, and ExtractElementColorInfo reads the entry back by undoing the same
 * arithmetic. The numbers depend on list positions, so entries must not be moved or removed once a
 * number has been given out.
 */
#include "platform/dgn/tables/color_map.h"

#include "platform/dgn/file/contents.h"

namespace {

DgnRgb rgb(int red, int green, int blue) {
  return {static_cast<std::uint8_t>(red), static_cast<std::uint8_t>(green), static_cast<std::uint8_t>(blue)};
}

// Equal keys share one element colour. The colour is packed into one number, so 255, 127, 0
// becomes 0xFF7F00; book and name take part too, and the same colour under another name therefore
// gets a number of its own.
auto keyOf(const DgnColorInfo& info) {
  const auto packed = static_cast<std::uint32_t>(info.color.red << 16 | info.color.green << 8 | info.color.blue);
  return std::tuple(packed, info.book, info.name);
}

}  // namespace

// Sixteen rows of sixteen: the first holds the pure colours, each further row the same series a step darker.
DgnColorMap::DgnColorMap()
    : m_colors{{{255, 255, 255},
                {0, 0, 255},
                {0, 255, 0},
                {255, 0, 0},
                {255, 255, 0},
                {255, 0, 255},
                {255, 127, 0},
                {0, 255, 255},
                {64, 64, 64},
                {192, 192, 192},
                {254, 0, 96},
                {160, 224, 0},
                {0, 254, 160},
                {128, 0, 160},
                {176, 176, 176}}} {
  for (int row = 1; row < 16; ++row) {
    // Runs from 240 in row 1 down to 30 in row 15.
    const int v = 255 - 15 * row;
    const DgnRgb series[8] = {
        rgb(v, v, v), rgb(0, 0, v), rgb(0, v, 0), rgb(v, 0, 0), rgb(v, v, 0), rgb(v, 0, v), rgb(v, 127 - 5 * row, 0),
        rgb(0, v, v)};
    // Columns 8 to 14 repeat the first seven colours of the series, and column 15 is left to the
    // next loop.
    for (int column = 0; column < 15; ++column) m_colors[16 * row + column] = series[column % 8];
  }
  // Includes row 0, whose last column the initializer does not list, and stops at row 14, which is
  // entry 239.
  for (int row = 0; row < 15; ++row) m_colors[16 * row + 15] = rgb(0, 240 - 15 * row, 240 - 15 * row);
  // Entry 254 is row 15, column 14, so this must follow the loop above, which would otherwise
  // overwrite it.
  m_colors[254] = rgb(192, 192, 192);
}

DgnColorMap DgnColorMap::GetForFile(DgnFile& file) { return file.contents().colors; }

DgnLibraryStatus DgnColorMap::SetForFile(const DgnColorMap& map, DgnFile& file) {
  file.contents().colors = map;
  return DgnLibraryStatus::Ok;
}

// The n-th true colour of a file is 256 (n + 1).
std::uint32_t DgnColorMap::CreateElementColor(DgnRgb color, const KyString& book, const KyString& name, DgnFile& file) {
  std::vector<DgnColorInfo>& colors = file.contents().trueColors;
  auto& indexes = file.contents().trueColorIndexes;
  // Entries that are in the list without a lookup are indexed first, so that they are found again
  // under their old numbers. Of equal entries the first one counts.
  if (indexes.empty()) {
    for (std::size_t i = 0; i < colors.size(); ++i) indexes.emplace(keyOf(colors[i]), i);
  }
  const DgnColorInfo info{color, 0, true, book, name};
  // The size before the append is the position the new entry will take. If the key is known,
  // emplace changes nothing and yields the position already stored.
  const auto [entry, isNew] = indexes.emplace(keyOf(info), colors.size());
  if (isNew) colors.push_back(info);
  return static_cast<std::uint32_t>(256 * (entry->second + 1));
}

DgnLibraryStatus DgnColorMap::ExtractElementColorInfo(DgnColorInfo& info, std::uint32_t elementColor, DgnFile& file) {
  const DgnFileContents& contents = file.contents();
  if (elementColor < 256) {
    info = {contents.colors.m_colors[elementColor], elementColor, false, {}, {}};
    return DgnLibraryStatus::Ok;
  }
  // With two true colours, 256 and 512 pass, 300 fails as no multiple of 256, and 768 fails
  // because 3 is above 2. On refusal info is left as it was.
  if (elementColor % 256 != 0 || elementColor / 256 > contents.trueColors.size()) return DgnLibraryStatus::Refused;
  info = contents.trueColors[elementColor / 256 - 1];
  return DgnLibraryStatus::Ok;
}
