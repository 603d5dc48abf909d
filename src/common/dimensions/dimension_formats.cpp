// The settings of host dimensions take any value, so that their setters cannot fail.
#include "common/dimensions/dimension_formats.h"

#include <array>

#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_dim_settings.h"

namespace {

constexpr std::array kSymbols{L"", L"%%c", L"R", L"\\U+25A1", L"SR", L"S%%c"};

KyString replaceFirst(const KyString& text, std::wstring_view what, std::wstring_view by) {
  const std::size_t at = text.find(what);
  return at == KyString::npos ? text : text.left(at) + by + text.mid(at + what.size());
}

}  // namespace

void applyJustification(KyDbDimSettings& settings, DimJustification justification) {
  using enum DimJustification;
  if (justification != Free) settings.setDimjust(justification == AtFirst ? 1 : justification == AtSecond ? 2 : 0);
}

DimJustification justificationOf(const KyDbDimSettings& settings) {
  using enum DimJustification;
  const int code = settings.dimjust();
  return code == 1 || code == 3 ? AtFirst : code == 2 || code == 4 ? AtSecond : Centred;
}

const wchar_t* dimSymbolText(std::uint8_t symbol) { return symbol < kSymbols.size() ? kSymbols[symbol] : L""; }

std::uint8_t findDimSymbol(const KyString& text) {
  const KyString plain = replaceFirst(text, L"%%C", L"%%c");
  const auto found = std::find(kSymbols.begin(), kSymbols.end(), plain);
  return found == kSymbols.end() ? 0 : static_cast<std::uint8_t>(found - kSymbols.begin());
}

DimAffixes splitDimAffixes(const KyString& text, const wchar_t* mark) {
  const KyString line = text.left(text.find(L"\\X"));
  const std::size_t at = line.find(mark);
  if (at == KyString::npos) return {{}, line};
  return {line.left(at), line.mid(at + std::wstring_view(mark).size())};
}

KyString starToValueMark(const KyString& text) { return replaceFirst(text, L"*", L"<>"); }
KyString valueMarkToStar(const KyString& text) { return replaceFirst(text, L"<>", L"*"); }

void applyDimTolerance(KyDbDimSettings& settings, const std::optional<DimToleranceValues>& tolerance) {
  settings.setDimtol(tolerance && !tolerance->areLimits && std::abs(tolerance->textSize) >= kTiny);
  settings.setDimlim(tolerance && tolerance->areLimits);
  if (!tolerance) return;
  constexpr double kApart = 1e-9;  // equal values would be shown as one
  settings.setDimtp(convertLengthDgn2Dwg(tolerance->upper));
  settings.setDimtm(convertLengthDgn2Dwg(tolerance->lower) + (tolerance->areTwoValues ? kApart : 0.0));
  settings.setDimtdec(tolerance->places);
  settings.setDimtzin(tolerance->zeros.forTolerances());
  settings.setDimtolj(1);
  if (tolerance->areLimits) return;
  const double factor = tolerance->valueTextHeight == 0.0 ? 1.0 : tolerance->textSize / tolerance->valueTextHeight;
  settings.setDimtfac(factor < kTiny ? 1.0 : factor);
}

void dropTrailingZeros(KyString& number) {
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
