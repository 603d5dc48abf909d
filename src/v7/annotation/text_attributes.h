// What texts, text nodes and tags store alike: their letters, and the linkage that keeps how letters look.
#pragma once

#include <cmath>
#include <cstdint>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class MsByteStream;

namespace v7 {
namespace linkage {
constexpr std::uint16_t kTextAttributes = 0x80D4;
}

// Sizes of texts stand in files as multiples of a line of six thousandths: a size in UORs times this.
constexpr double kTextSizeUnit = 1000.0 / 6.0;
constexpr double kLargestTextSize = 2147483647.0 / kTextSizeUnit;  // UORs
// -> UORs. Files cut off fractions of a multiple: what misses a whole unit by no more was one.
inline double textSizeOf(double multiple) {
  const double size = multiple / kTextSizeUnit, whole = std::round(size);
  return std::abs(whole * kTextSizeUnit - multiple) < 0.7 ? whole : size;
}
}  // namespace v7

// Of a text of the drawing: what no text of a version 7 file shows.
struct MsV7LostLooks {
  bool bold = false;
  bool italic = false;
  bool overlined = false;
  bool masked = false;   // the background behind its letters
  bool stacked = false;  // one half of a fraction above the other
};
void recordLostLooks(const MsV7LostLooks& looks);
void recordLostFont(const KyString& font);  // a file or a typeface; nothing for what the usual one stands for
KyString withoutShapeExtension(const KyString& font);  // a drawing may name a font file with or without it

// What the size of a letter has to shrink by to fit the file. Tells of the text when that is less than 1.
double fitTextSize(double length, double height, const KyString& text);

// Letters of the ANSI page, or wide ones behind a marker that counts among the bytes. Ends with the stream.
[[nodiscard]] Status readV7Letters(MsByteStream& stream, std::uint32_t bytes, KyString& letters);

struct MsV7TextAttributes {
  bool hasCharacterSpacing = false;
  bool flag1 = false;  // this and the extra bits are only carried
  bool hasUnderline = false;
  bool hasSlant = false;
  bool isVertical = false;
  std::uint16_t extraBits = 0;
  double characterSpacing = 0.0;  // between letters, UORs
  double slant = 0.0;             // radians
  double underlineSpacing = 0.0;  // of the line below the letters, as stored

  double spacing() const { return hasCharacterSpacing ? characterSpacing : 0.0; }
  void setCharacterSpacing(double spacing) { hasCharacterSpacing = true, characterSpacing = spacing; }
  void setSlant(double angle) { hasSlant = true, slant = angle; }
  void setUnderlineSpacing(double textHeight) {
    hasUnderline = true, underlineSpacing = 0.2 * v7::kTextSizeUnit * textHeight;
  }

  // The size is that of the linkage behind its id.
  [[nodiscard]] Status read(std::uint32_t size, MsByteStream& stream);
  [[nodiscard]] Status write(MsByteStream& stream) const;  // nothing when there is nothing to keep
  std::uint32_t getLinkageWords() const;
};
