/*
 * Packs a colour into 32 bits, the method in the top byte above its value, and converts between
 * palette indices, red, green and blue values and text. The palette is built at compile time; the
 * nearest-index search and both lookups read it, and colorIndex() of a true colour goes through
 * that search. The text functions change the caller's colour only once the input is accepted.
 * Colour book entries live in the shared runtime state and must be added before they can be found.
 */
#include "platform/host/runtime/cm.h"

#include <array>
#include <numbers>
#include <span>

#include "platform/host/runtime/runtime_state.h"

namespace {

constexpr std::uint32_t kIndexOfForeground = 7;

constexpr std::uint32_t pack(std::uint32_t red, std::uint32_t green, std::uint32_t blue) {
  return red << 16 | green << 8 | blue;
}
constexpr std::uint32_t pack(ColorMethod method, std::uint32_t value) {
  return static_cast<std::uint32_t>(method) << 24 | value;
}

// Rows of 16. Behind the first row the columns repeat eight hues that get darker from row to row; the last column runs
// through cyan.
constexpr std::array<std::uint32_t, 256> makePalette() {
  std::array<std::uint32_t, 256> palette = {
      pack(255, 255, 255), pack(0, 0, 255),     pack(0, 255, 0),     pack(255, 0, 0),
      pack(255, 255, 0),   pack(255, 0, 255),   pack(255, 127, 0),   pack(255, 255, 255),
      pack(64, 64, 64),    pack(192, 192, 192), pack(254, 0, 96),    pack(160, 224, 0),
      pack(0, 254, 160),   pack(128, 0, 160),   pack(176, 176, 176), pack(0, 240, 240)};
  // Row 1 has v = 240 and w = 225, row 15 has 30 and 15, so no channel falls below zero; the green
  // of the sixth hue goes from 122 down to 52.
  for (std::uint32_t row = 1; row < 16; ++row) {
    std::uint32_t v = 255 - 15 * row;
    std::uint32_t w = 240 - 15 * row;
    const std::uint32_t hues[8] = {pack(v, v, v),
                                   pack(0, 0, v),
                                   pack(0, v, 0),
                                   pack(v, 0, 0),
                                   pack(v, v, 0),
                                   pack(v, 0, v),
                                   pack(v, 127 - 5 * row, 0),
                                   pack(0, v, v)};
    for (std::uint32_t column = 0; column < 15; ++column) palette[16 * row + column] = hues[column % 8];
    palette[16 * row + 15] = pack(0, w, w);
  }
  palette[24] = pack(0, 255, 255);  // 7 is white here, so pure cyan stands in the place of a grey that came twice
  // The last two entries overwrite what the loop computed, so they must be set after it.
  palette[254] = pack(192, 192, 192);
  palette[255] = pack(0, 0, 0);
  return palette;
}
constexpr std::array<std::uint32_t, 256> kPalette = makePalette();

// Each number but the last ends at a comma, and a missing comma fails; the last number takes all
// the text that is left. On failure the earlier numbers may already be written, so callers pass a
// local array.
bool parseNumbers(const KyString& text, std::span<std::uint32_t> numbers, std::uint32_t largest) {
  std::wstring_view rest = text.view();
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    std::size_t end = i + 1 < numbers.size() ? rest.find(L',') : rest.size();
    if (end == std::wstring_view::npos) return false;
    std::uint32_t value = KyString(rest.substr(0, end)).asUDeci(2);
    if (value > largest) return false;
    numbers[i] = value;
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return true;
}

// Adding and finding both build their key here, so the two can't drift apart.
KyString bookKey(const KyString& book, const KyString& name) { return book + L"|:" + name; }

}  // namespace

std::uint8_t KyCmEntityColor::lookUpACI(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
  // The largest squared distance is 3 * 255 * 255 = 195075, which still fits in 32 bits after the
  // shift by 8. Ties go to the lower index: grey 192 stands at 9 and 254, and 9 wins. Index 0 is
  // left out, so white gives 7.
  std::uint32_t best = ~0u;  // squared distance above the index: the smallest is the nearest, then the first
  for (std::uint32_t index = 1; index < 256; ++index) {
    std::int32_t dr = static_cast<std::int32_t>(kPalette[index] >> 16) - red;
    std::int32_t dg = static_cast<std::int32_t>(kPalette[index] >> 8 & 0xFF) - green;
    std::int32_t db = static_cast<std::int32_t>(kPalette[index] & 0xFF) - blue;
    best = std::min(best, static_cast<std::uint32_t>(dr * dr + dg * dg + db * db) << 8 | index);
  }
  return static_cast<std::uint8_t>(best);
}

std::uint32_t KyCmEntityColor::lookUpRGB(std::uint8_t index) { return kPalette[index]; }

std::uint32_t kydbiGetRGB(std::uint8_t index) {
  std::uint32_t color = kPalette[index];
  return (color & 0xFF) << 16 | (color & 0xFF00) | color >> 16;
}

KyCmColor KyCmColor::fromRgb(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
  KyCmColor color;
  color.m_packed = pack(ColorMethod::TrueColor, pack(red, green, blue));
  return color;
}

// A change of method zeroes the value, since an index means nothing as a true colour; asking for
// the present method keeps it. A colour switched to TrueColor is thus black until its bytes are
// set.
Status KyCmColor::setColorMethod(ColorMethod method) {
  if (method < ColorMethod::ByLayer || method > ColorMethod::None) return Status::Refused;
  if (method != colorMethod()) m_packed = pack(method, 0);
  return Status::Ok;
}

Status KyCmColor::setByte(int shift, std::uint8_t value) {
  if (colorMethod() != ColorMethod::TrueColor) return Status::NotApplicable;
  // With shift 8 and value 0x80, 0xC2102030 becomes 0xC2108030: only the chosen byte changes.
  m_packed = (m_packed & ~(0xFFu << shift)) | static_cast<std::uint32_t>(value) << shift;
  return Status::Ok;
}

std::uint16_t KyCmColor::colorIndex() const {
  switch (colorMethod()) {
    case ColorMethod::ByLayer:
      return 256;
    case ColorMethod::ByBlock:
      return 0;
    case ColorMethod::TrueColor:
      return KyCmEntityColor::lookUpACI(red(), green(), blue());
    case ColorMethod::Foreground:
      return kIndexOfForeground;
    default:
      return static_cast<std::uint16_t>(m_packed);
  }
}

Status KyCmColor::setColorIndex(std::uint16_t index) {
  if (index > 256) return Status::IndexOutOfRange;
  setPacked(pack(ColorMethod::Index, index));
  // Names described the former colour. They go only after the range check, so a refused index
  // leaves the colour as it was.
  m_names.reset();
  return Status::Ok;
}

// Gives by block and by layer a single packed form, because equality compares the packed values:
// index 256 becomes 0xC0000000, the same as a default colour. Names are kept here.
void KyCmColor::setPacked(std::uint32_t packed) {
  m_packed = packed;
  if (colorMethod() != ColorMethod::Index) return;
  std::uint32_t index = packed & 0xFFFF;
  m_packed = index == 0     ? pack(ColorMethod::ByBlock, 0)
             : index == 256 ? pack(ColorMethod::ByLayer, 0)
                            : pack(ColorMethod::Index, index);
}

Status KyCmColor::setNames(const KyString& colorName, const KyString* bookName) {
  // Copies of a colour share their names, so a new object is made instead of changing the old one.
  // The flag tells an empty book name from none at all.
  m_names = std::make_shared<const Names>(Names{colorName, bookName ? *bookName : KyString(), bookName != nullptr});
  return Status::Ok;
}

bool operator==(const KyCmColor& a, const KyCmColor& b) {
  if (a.m_packed != b.m_packed) return false;
  // The pointer test settles shared names and the case where neither colour has any; otherwise
  // both must have names, and equal ones.
  return a.m_names == b.m_names || (a.m_names && b.m_names && *a.m_names == *b.m_names);
}

Status kycmGetColorFromRGBName(const KyString& text, KyCmColor& color) {
  std::uint32_t rgb[3];
  if (!parseNumbers(text, rgb, 255)) return Status::Refused;
  auto byte = [&](int i) { return static_cast<std::uint8_t>(rgb[i]); };
  color = KyCmColor::fromRgb(byte(0), byte(1), byte(2));
  return Status::Ok;
}

Status kycmGetColorFromACIName(const KyString& text, KyCmColor& color) {
  // The preset 256 is what BYLAYER yields, since that word skips the parsing.
  std::uint32_t index[1] = {256};
  if (text.equalsNoCase(L"BYBLOCK"))
    index[0] = 0;
  else if (!text.equalsNoCase(L"BYLAYER") && !parseNumbers(text, index, 256))
    return Status::Refused;
  return color.setColorIndex(static_cast<std::uint16_t>(index[0]));
}

Status kycmGetColorFromColorBookName(const KyString& book, const KyString& name, KyCmColor& color) {
  const auto& colors = runtimeState().colorBook;
  auto entry = colors.find(bookKey(book, name));
  if (entry == colors.end()) return Status::Refused;
  // The stored entry carries only the true colour, so the names are attached to the caller's copy.
  color = entry->second;
  return color.setNames(name, &book);
}

void addColorBookEntry(const KyString& book, const KyString& name, std::uint8_t red, std::uint8_t green,
                       std::uint8_t blue) {
  runtimeState().colorBook[bookKey(book, name)] = KyCmColor::fromRgb(red, green, blue);
}
