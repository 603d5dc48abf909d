// The settings of scale and notes, which dimension styles and single dimensions keep alike. A number in a name or a
// comment is that of the DGN library's property; one without a comment is only carried.
#pragma once

#include <cstdint>
#include <optional>

#include "common/dimensions/arrowheads.h"

namespace dimterminator {
using namespace terminator;
constexpr std::uint8_t kNoteCell = 5;  // notes only
constexpr std::uint8_t kKindCell = 2;  // of a terminator's kind: a cell draws it
constexpr std::uint32_t kSymbolFont = 102;
}  // namespace dimterminator

struct DimNoteSettings {
  bool flag1056 = false;  // ordinates count from value1057
  bool flag1055 = false;
  std::uint8_t value1077 = 0;  // what a label line shows, see labelLineContents
  std::uint8_t value404 = 0;
  double value832 = 1.0;  // the scale of fractions
  double value108 = 2.0;  // the arrow of a note, in text heights
  double value410 = 0.5;  // the gaps beside its text, in text heights
  double value411 = 0.5;
  std::uint8_t noteTerminator = dimterminator::kNone;  // 736
  std::uint8_t value406 = 0;
  std::uint8_t value407 = 0;
  std::uint8_t value408 = 2;  // where a leader meets the text on its one side, and on the other
  std::uint8_t value409 = 2;
  bool flag405 = false;                 // a curved leader
  std::uint8_t noteTerminatorMode = 0;  // 737
  bool elementFlag = false;             // the dimension's own; styles leave it alone
  std::uint8_t textAboveCode = 0;       // 835 less one
  std::uint8_t value837 = 0;            // holds the frame of the text
  bool flag412 = false;
  double value413 = 0.0;

  std::uint8_t textFrame() const { return value837 & 3; }  // 0 none, 1 a box; 2 another
};

struct DimStyleExtras {
  bool useScale = false;   // 506
  double value1057 = 0.0;  // what the first point of ordinates shows
  std::optional<DimNoteSettings> noteSettings;
  double scale = 1.0;                                             // 507
  std::uint16_t noteTerminatorChar = 0;                           // 739
  std::uint32_t noteTerminatorFont = dimterminator::kSymbolFont;  // 740
};

// From and to the values of one dimension. The place of the text shares its property with the note settings.
class DimensionStyle;
void copySettingsFromStyle(DimStyleExtras& settings, bool& textInline, const DimensionStyle& style);
void copySettingsToStyle(DimStyleExtras settings, bool textInline, DimensionStyle& style);
