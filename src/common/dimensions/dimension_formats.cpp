// The settings of host dimensions take any value, so that their setters cannot fail.
#include "common/dimensions/dimension_formats.h"

#include <array>

#include "core/design/model_settings_base.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_dim_settings.h"

namespace {

// The position in the array is the symbol's number, which findDimSymbol returns and dimSymbolText
// looks up, so the order must stay.
constexpr std::array kSymbols{L"", L"%%c", L"R", L"\\U+25A1", L"SR", L"S%%c"};

KyString replaceFirst(const KyString& text, std::wstring_view what, std::wstring_view by) {
  const std::size_t at = text.find(what);
  return at == KyString::npos ? text : text.left(at) + by + text.mid(at + what.size());
}

// L stands for the length, A for the angle. A line of its own that is left blank keeps the other above or below.
std::wstring_view labelLayout(std::uint8_t format) {
  // A code that is not listed, such as 3, gets an empty layout, and labelLineContents then returns
  // an empty text.
  constexpr std::pair<std::uint8_t, std::wstring_view> kLayouts[] = {{0, L"L\nA"},    {1, L"L\n "},    {2, L" \nA"},
                                                                     {4, L"A\nL"},    {5, L" \nL"},    {6, L"A\n "},
                                                                     {8, L"L\tA\n "}, {12, L" \nL\tA"}};
  for (const auto& [code, layout] : kLayouts) {
    if (code == format) return layout;
  }
  return {};
}

}  // namespace

double factorBetween(double from, double to) {
  const double factor = from / to;
  return std::abs(factor - 1.0) < 1e-12 ? 1.0 : factor;
}

double drawingUnit(const MsModelSettingsBase& model) { return model.getUorRatio() / convertLengthDgn2Dwg(1.0); }

void applyJustification(KyDbDimSettings& settings, DimJustification justification) {
  using enum DimJustification;
  if (justification != Free) settings.setDimjust(justification == AtFirst ? 1 : justification == AtSecond ? 2 : 0);
}

DimJustification justificationOf(const KyDbDimSettings& settings) {
  using enum DimJustification;
  const int code = settings.dimjust();
  // Codes 3 and 4 name the same two ends as 1 and 2, so applyJustification writes them back as 1
  // or 2.
  return code == 1 || code == 3 ? AtFirst : code == 2 || code == 4 ? AtSecond : Centred;
}

const wchar_t* dimSymbolText(std::uint8_t symbol) { return symbol < kSymbols.size() ? kSymbols[symbol] : L""; }

std::uint8_t findDimSymbol(const KyString& text) {
  const KyString plain = replaceFirst(text, L"%%C", L"%%c");
  const auto found = std::find(kSymbols.begin(), kSymbols.end(), plain);
  return found == kSymbols.end() ? 0 : static_cast<std::uint8_t>(found - kSymbols.begin());
}

DimAffixes splitDimAffixes(const KyString& text, const wchar_t* mark) {
  // What follows the "\X" is dropped from both parts: "R<> mm\Xnote" gives the prefix "R" and the
  // suffix " mm".
  const KyString line = text.left(text.find(L"\\X"));
  const std::size_t at = line.find(mark);
  if (at == KyString::npos) return {{}, line};
  return {line.left(at), line.mid(at + std::wstring_view(mark).size())};
}

KyString starToValueMark(const KyString& text) { return replaceFirst(text, L"*", L"<>"); }
KyString valueMarkToStar(const KyString& text) { return replaceFirst(text, L"<>", L"*"); }

bool keepStarsFromValue(KyString& text) {
  // Only stars before the mark matter, since valueMarkToStar puts its own star there: "2*<>" must
  // change, "<>*" can stay.
  KyString before = text.left(text.find(L"<>"));
  if (!before.contains(L"*")) return true;
  before.replace(L"*", L"\u2217");
  // The other sign is one character long, like the star, so the length still tells where the rest
  // of the text begins.
  text = before + text.mid(before.length());
  return false;
}

double uorsPerDegree(const MsModelSettingsBase& model) {
  return model.getMasterUnitRatio() / model.getStorageUnitRatio() * model.getUorPerStorage();
}

double lowerDimTolerance(double upper, double lower, bool areTwoValues) {
  constexpr double kApart = 1e-9;
  // Two values of 0.1 give a lower one of 0.100000001, which the exact comparison in
  // findToleranceMode tells apart. A single value returns the upper one itself, so that they
  // compare equal.
  return std::abs(upper - lower) >= kTiny ? lower : areTwoValues ? upper + kApart : upper;
}

void applyDimTolerance(KyDbDimSettings& settings, const std::optional<DimToleranceValues>& tolerance) {
  settings.setDimtol(tolerance && !tolerance->areLimits && std::abs(tolerance->textSize) >= kTiny);
  settings.setDimlim(tolerance && tolerance->areLimits);
  // Without a tolerance only the two switches are cleared; the numbers keep what they had.
  if (!tolerance) return;
  settings.setDimtp(tolerance->upper);
  settings.setDimtm(lowerDimTolerance(tolerance->upper, tolerance->lower, tolerance->areTwoValues));
  settings.setDimtzin(tolerance->zeros.forTolerances());
  settings.setDimtolj(1);
  // A tolerance text of 2.5 beside a value of 5 gives 0.5. A value height of 0 must not divide,
  // and a factor near or below 0 falls back to 1.
  const double factor = tolerance->valueTextHeight == 0.0 ? 1.0 : tolerance->textSize / tolerance->valueTextHeight;
  settings.setDimtfac(factor < kTiny ? 1.0 : factor);
}

KyString labelLineContents(std::uint8_t format, const KyString& length, const KyString& angle, DimOwnTexts which,
                           const std::vector<KyString>& texts) {
  const std::wstring_view layout = labelLayout(format);
  const bool hasBoth = layout.find(L'L') != layout.npos && layout.find(L'A') != layout.npos;
  if (layout.empty() || texts.empty()) which = DimOwnTexts::None;
  // The single text takes the line of both values, and the blank line keeps it above or below.
  // Past this point, Both with two values has at least two texts, which the index further down
  // needs.
  if (which == DimOwnTexts::Both && hasBoth && texts.size() == 1) {  // one text for the two values
    return layout.front() == L' ' ? L" \n" + texts[0] : texts[0] + L"\n ";
  }
  // With one value shown, only First can refer to it; Second and Both fall back to the computed
  // value.
  if (which != DimOwnTexts::First && !hasBoth) which = DimOwnTexts::None;

  KyString contents;
  for (int values = 0; wchar_t letter : layout) {
    if (letter != L'L' && letter != L'A') {
      contents += letter;
      continue;
    }
    // The count follows the layout, not the letter, and equals the bits of DimOwnTexts. Format 0
    // with Second, the text "x<>", length "5" and angle "30" gives "5", then "x30" on the next
    // line.
    const int bit = ++values;  // 1 for the first value, 2 for the second
    const bool hasOwn = static_cast<int>(which) & bit;
    KyString text = !hasOwn ? KyString(L"<>") : which == DimOwnTexts::Both ? texts[bit - 1u] : texts[0];
    text.replace(L"<>", letter == L'L' ? length : angle);
    contents += text;
  }
  return contents;
}

void dropTrailingZeros(KyString& number) {
  // Without a decimal sign the zeros belong to the number, so "100" stays. With one, the loop
  // stops at the sign at the latest: "2.500" becomes "2.5" and "3.00" becomes "3".
  if (number.findAnyOf(L".,") == KyString::npos) return;
  std::size_t length = number.length();
  while (number[length - 1] == L'0') --length;
  if (number[length - 1] == L'.' || number[length - 1] == L',') --length;
  number.erase(length);
}

KyString formatDecimal(double value, int places, bool keepsTrailingZeros) {
  KyString text;
  text.format(L"%.*f", places, value);
  if (!keepsTrailingZeros) dropTrailingZeros(text);
  return text;
}
