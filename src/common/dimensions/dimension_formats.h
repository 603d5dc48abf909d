// How the value of a dimension stands and is written: the switches of a design against the numbers of the host.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/host/runtime/ky_string.h"

class KyDbDimSettings;
class MsModelSettingsBase;

namespace dimunits {  // formats of lengths, in host dimensions and drawings
constexpr int kScientific = 1, kDecimal = 2, kEngineering = 3, kArchitectural = 4, kFractional = 5, kSystem = 6;
constexpr bool isFeetAndInches(int format) { return format == kEngineering || format == kArchitectural; }
}  // namespace dimunits

// Units are told by their size in metres.
double factorBetween(double from, double to);          // exactly 1 between equal units
double drawingUnit(const MsModelSettingsBase& model);  // what the drawing counts in, in the running conversion

enum class DimJustification : std::uint8_t { Free = 0, AtFirst = 1, Centred = 2, AtSecond = 3 };
void applyJustification(KyDbDimSettings& settings, DimJustification justification);  // nothing for a free text
DimJustification justificationOf(const KyDbDimSettings& settings);                   // never free

struct DimZeros {  // those that are shown
  bool leading = true;
  bool trailing = true;

  int forLengths() const { return 3 | hidden(); }                // dimzin
  int forTolerances() const { return hidden() ? hidden() : 1; }  // dimtzin, dimaltz, dimalttz
  int forAngles() const { return hidden() / 4; }                 // dimazin
  static DimZeros ofLengths(int suppression) { return {!(suppression & 4), !(suppression & 8)}; }  // tolerances too
  static DimZeros ofAngles(int suppression) { return {!(suppression & 1), !(suppression & 2)}; }

 private:
  int hidden() const { return (leading ? 0 : 4) | (trailing ? 0 : 8); }
};

// Symbols before or behind the value, 1 to 5: diameter, radius, square, spherical radius and diameter.
const wchar_t* dimSymbolText(std::uint8_t symbol);  // empty for other numbers
std::uint8_t findDimSymbol(const KyString& text);   // 0 for another text

struct DimAffixes {
  KyString prefix;
  KyString suffix;
};
// Around the mark that stands for the value, "<>" or "[]", up to a "\X". A text without the mark is all suffix.
DimAffixes splitDimAffixes(const KyString& text, const wchar_t* mark);

// "*" stands for the value in the texts of a design, "<>" in those of the host; only the first one counts.
KyString starToValueMark(const KyString& text);
KyString valueMarkToStar(const KyString& text);
// False for a text whose own star would be taken for the value. It has another sign for those then.
bool keepStarsFromValue(KyString& text);

// In a design the tolerance of an angle has a degree where others have a master unit, whatever the conversion counts
// in.
double uorsPerDegree(const MsModelSettingsBase& model);

struct DimToleranceValues {  // as the host shows them; both text sizes are lengths of the design
  double upper = 0.0;
  double lower = 0.0;
  bool areLimits = false;
  bool areTwoValues = false;  // else the host shows one behind a plus-minus sign
  double textSize = 0.0;
  double valueTextHeight = 0.0;
  DimZeros zeros;
};
// The host shows equal values as one, behind a plus-minus sign: two of them must differ by a trace.
double lowerDimTolerance(double upper, double lower, bool areTwoValues);
void applyDimTolerance(KyDbDimSettings& settings, const std::optional<DimToleranceValues>& tolerance);

// The text of a label line: its length, its angle, or both, in the order and on the lines that the format tells.
// Texts of the element's own can stand for the first value that is shown, the second, or both.
enum class DimOwnTexts : std::uint8_t { None = 0, First = 1, Second = 2, Both = 3 };
KyString labelLineContents(std::uint8_t format, const KyString& length, const KyString& angle, DimOwnTexts which,
                           const std::vector<KyString>& texts);

// Numbers of label lines. Trailing zeros go with the decimal sign that is left over.
void dropTrailingZeros(KyString& number);
KyString formatDecimal(double value, int places, bool keepsTrailingZeros);
