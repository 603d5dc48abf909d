#include "v8/dimstyle/dim_values.h"

#include <cwchar>

#include "core/session/trans_setup.h"
#include "core/values/units.h"

using namespace dimunits;

namespace {

bool isFoot(double unit) {
  int code = 0;
  return findUnitByScale(unit, code) && code == insunits::kFeet;
}

struct Character {
  std::uint16_t code = 0;
  std::size_t length = 0;  // of its spelling
};

Character readCharacter(const KyString& text) {
  constexpr std::pair<const wchar_t*, wchar_t> kSigns[] = {
      {L"%%c", L'\u2205'}, {L"%%d", L'\u00B0'}, {L"%%p", L'\u00B1'}};
  for (const auto& [code, sign] : kSigns) {
    if (text.left(3).equalsNoCase(code)) return {static_cast<std::uint16_t>(sign), 3};
  }
  if (text.startsWith(L"\\U+")) {
    return {static_cast<std::uint16_t>(std::wcstoul(text.mid(3, 4).c_str(), nullptr, 16)), 7};
  }
  return !text.isEmpty() && text[0] <= 0xFFFF ? Character{static_cast<std::uint16_t>(text[0]), 1} : Character();
}

}  // namespace

MsDimAccuracy accuracyIn(double unit, std::uint8_t code) {
  MsDimAccuracy accuracy = convertDimAccuracyDgn2Dwg(code);
  if (isFoot(unit) && accuracy.kind != kScientific) {
    accuracy.kind = accuracy.kind == kFractional ? kArchitectural : kEngineering;
  }
  return accuracy;
}

double countedUnit(double unit, int format) { return isFoot(unit) && isFeetAndInches(format) ? unit / 12.0 : unit; }

double factorBetween(double from, double to) {
  const double factor = from / to;
  return std::abs(factor - 1.0) < 1e-12 ? 1.0 : factor;
}

double drawingUnit(const MsModelSettingsBase& model) {
  return model.getStorageUnitRatio() / model.getUorPerStorage() / convertLengthDgn2Dwg(1.0);
}

DimExportUnits::DimExportUnits(const MsModelSettingsBase& model, int format)
    : master(usesMasterUnits() ? DimUnit::masterOf(model) : DimUnit::subOf(model)), sub(DimUnit::subOf(model)) {
  const double toDrawing = factorBetween(DimUnit::inch().ratio(), drawingUnit(model));
  if (isFeetAndInches(format)) {
    master = DimUnit::foot();
    sub = DimUnit::inch();
    factor = toDrawing;
  } else if (toDrawing == 1.0 && factorBetween(master.ratio(), drawingUnit(model)) != 1.0) {
    master = sub = DimUnit::inch();  // a drawing in feet and inches counts them in any model
  } else {
    areOwn = !usesMasterUnits();
  }
}

std::uint16_t firstCharacter(const KyString& text) { return readCharacter(text).code; }

bool isOneCharacter(const KyString& text) { return readCharacter(text).length == text.length(); }

KyString textOf(std::uint16_t character) { return KyString(character ? 1 : 0, static_cast<wchar_t>(character)); }
