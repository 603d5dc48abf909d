/*
 * Carries colours between the library's form and the translator's. The table part loads and saves
 * the palette of a design file and can refill it while chosen entries stay as they are. The cache
 * part translates true colours and book colours to element colour numbers and back, with one map
 * for each direction, so that the library is asked only for what is not yet known. Both need an
 * open design file behind them.
 */
#include "v8/file/colors.h"

#include <tuple>

#include "platform/dgn/tables/color_map.h"
#include "v8/file/database.h"

namespace {

MsRgb fromLibrary(DgnRgb color) { return {color.red, color.green, color.blue}; }
DgnRgb toLibrary(MsRgb color) { return {color.red, color.green, color.blue}; }
KyString textOf(const KyString* name) { return name ? *name : KyString(); }

}  // namespace

void MsFileColorTable::readFromFile(DgnFile& file) {
  const DgnColorMap map = DgnColorMap::GetForFile(file);
  for (std::size_t i = 0; i < m_colors.size(); ++i)
    m_colors[i] = fromLibrary(map.GetColor(static_cast<std::uint8_t>(i)));
  m_loaded = true;
}

// Only marks the entries and stores the palette for the rest; the colours change in reset().
// Without a design, m_others is left as it was.
void MsFileColorTable::keep(const std::bitset<256>& colors, DgnFile* design) {
  m_kept = colors;
  if (!design) return;
  MsFileColorTable others;
  others.readFromFile(*design);
  m_others = others.getColors();
}

void MsFileColorTable::reset() {
  // The copy must be taken before the base class overwrites the table. The kept entries go in
  // last, so they win over both the default palette and that of the design: with only entry 5
  // kept, entry 6 takes the other palette's colour.
  const MsRgbTable before = m_colors;
  MsColorTable::reset();
  if (m_others) m_colors = *m_others;
  for (std::size_t i = 0; i < m_colors.size(); ++i)
    if (m_kept[i]) m_colors[i] = before[i];
}

void MsFileColorTable::writeToFile(DgnFile& file) const {
  // Starts from the map that the file already has and replaces its colours, then hands the whole
  // map back.
  DgnColorMap map = DgnColorMap::GetForFile(file);
  for (std::size_t i = 0; i < m_colors.size(); ++i) map.GetColor(static_cast<std::uint8_t>(i)) = toLibrary(m_colors[i]);
  DgnColorMap::SetForFile(map, file);
}

// Orders by colour, then book, then name, so the same RGB value under two book names makes two
// entries.
bool MsColorBookCache::Key::operator<(const Key& other) const {
  return std::tie(rgb.red, rgb.green, rgb.blue, book, name) <
         std::tie(other.rgb.red, other.rgb.green, other.rgb.blue, other.book, other.name);
}

void MsColorBookCache::toElementColor(const KyCmColor& color, std::uint32_t& elementColor) {
  const MsRgb rgb{color.red(), color.green(), color.blue()};
  elementColor = elementColorOf({rgb, textOf(color.bookName()), textOf(color.colorName())});
}

void MsColorBookCache::toElementColorRgb(MsRgb color, std::uint32_t& elementColor) {
  elementColor = elementColorOf({color, {}, {}});
}

std::uint32_t MsColorBookCache::elementColorOf(const Key& key) {
  // One lookup both finds and inserts. The new entry holds 0 until the library's number is stored
  // in it.
  const auto [known, isNew] = m_elementColors.try_emplace(key);
  if (isNew)
    known->second = DgnColorMap::CreateElementColor(toLibrary(key.rgb), key.book, key.name, *m_file.getDgnFile());
  return known->second;
}

Status MsColorBookCache::toDwgColor(std::uint32_t elementColor, KyCmColor& color) {
  auto known = m_hostColors.find(elementColor);
  if (known == m_hostColors.end()) {
    DgnColorInfo info;
    // A failure is not remembered, so the next call asks again; the caller's colour is left
    // untouched.
    if (failed(DgnColorMap::ExtractElementColorInfo(info, elementColor, *m_file.getDgnFile()))) {
      return Status::LinkageRefused;
    }
    Key key{info.isTrueColor ? fromLibrary(info.color) : MsRgb(), {}, {}};
    // Book and name count only as a pair. If one is missing, the plain RGB value is all that
    // remains.
    if (!info.book.isEmpty() && !info.name.isEmpty()) key.book = info.book, key.name = info.name;
    known = m_hostColors.emplace(elementColor, std::move(key)).first;
  }
  const Key& key = known->second;
  // The RGB value is set first, and the names are added to it where there are any.
  color = KyCmColor::fromRgb(key.rgb.red, key.rgb.green, key.rgb.blue);
  return key.name.isEmpty() ? Status::Ok : color.setNames(key.name, &key.book);
}
