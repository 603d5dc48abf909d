/*
 * Gives fonts their numbers within a file and keeps one font object for each name. The number map
 * holds two directions, number to font and font to number, and AddFont writes both. The second
 * direction is keyed by the address of the font, which works because FindSystemFont hands out the
 * same object whenever it is asked for the same name.
 */
#include "platform/dgn/tables/fonts.h"

#include <algorithm>

#include "platform/dgn/file/dgn_file.h"

namespace {

constexpr std::uint32_t kFirstTrueType = 1024, kFirstShapeFont = 2000;

constexpr const wchar_t* kTrueTypeFaces[] = {L"Arial",     L"Arial Black",     L"Arial Narrow", L"Calibri",
                                             L"Cambria",   L"Consolas",        L"Courier New",  L"Georgia",
                                             L"MS Gothic", L"Segoe UI",        L"SimSun",       L"Symbol",
                                             L"Tahoma",    L"Times New Roman", L"Verdana"};

bool isTrueType(const DgnFont& font) {
  return std::ranges::any_of(kTrueTypeFaces, [&](const wchar_t* face) { return font.GetName().equalsNoCase(face); });
}

}  // namespace

const DgnFont* DgnFontNumMap::GetFontP(std::uint32_t number) const {
  const auto found = m_fonts.find(number);
  return found == m_fonts.end() ? nullptr : found->second;
}

// A font that has a number keeps it. When the font is missing and may not be added, number stays
// untouched.
bool DgnFontNumMap::GetFontNumber(std::uint32_t& number, const DgnFont& font, bool addIfMissing) {
  if (const auto found = m_numbers.find(&font); found != m_numbers.end()) {
    number = found->second;
    return true;
  }
  if (!addIfMissing) return false;
  number = isTrueType(font) ? kFirstTrueType : kFirstShapeFont;
  // Goes one past the highest number in use, but not below 2000: after 2004 comes 2005, after 1030
  // comes 2000.
  if (!isTrueType(font) && !m_fonts.empty()) number = std::max(number, m_fonts.rbegin()->first + 1);  // no search
  while (m_fonts.contains(number)) ++number;
  AddFont(number, font);
  return true;
}

std::vector<const DgnFont*> DgnFontNumMap::CreateUsedFontList() const {
  std::vector<const DgnFont*> fonts;
  for (const auto& [number, font] : m_fonts) {
    // A number may stand in the map with a null font, and such entries are left out.
    if (font) fonts.push_back(font);
  }
  return fonts;
}

void DgnFontNumMap::AddFont(std::uint32_t number, const DgnFont& font) {
  m_fonts[number] = &font;
  m_numbers[&font] = number;
}

const DgnFont* DgnFontManager::FindSystemFont(const KyString& name) {
  // The map's elements stay in place when it grows, so pointers to the fonts remain valid.
  static std::unordered_map<KyString, DgnFont> fonts;
  return name.isEmpty() ? nullptr : &fonts.try_emplace(name, name).first->second;
}

const DgnFont& DgnFontManager::GetDefaultTrueTypeFont() {
  // Looked up once, on the first call; the name is not empty, so the pointer is not null.
  static const DgnFont* const font = FindSystemFont(kTrueTypeFaces[0]);
  return *font;
}

DgnFontNumMap* DgnFontManager::GetDgnFontMapP(DgnFile& file) { return file.GetDgnFontMapP(); }
