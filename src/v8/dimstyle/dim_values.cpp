/*
 * Converts what a design's dimensions show to the host's formats, units and characters, and back.
 * DimShownValue serves the way to the host: from units, format and accuracy code it gets a host
 * accuracy and the unit to count as 1. DimExportUnits, secondaryUnitsOf, valueFormatOf and
 * accuracyCodeOf serve the way back. Feet and inches are a special case both ways, since the host
 * counts them in inches. The character functions rest on readCharacter, which reads one character
 * however it is spelled.
 */
#include "v8/dimstyle/dim_values.h"

#include <cwchar>

#include "core/session/trans_setup.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_dim_settings.h"
#include "text/text_styles.h"
#include "v8/text/text_style.h"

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

// The codes are tried before the plain character, or "%%c" would read as a percent sign. The
// length lets isOneCharacter see whether anything follows: "\U+2205" gives 0x2205 and 7. Empty
// text, or a first character above 0xFFFF, gives 0 and 0.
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

DimShownValue::DimShownValue(const DimUnitBlock& units, DimValueFormat format, std::uint8_t accuracyCode)
    : accuracy(convertDimAccuracyDgn2Dwg(accuracyCode)),
      unit((showsSubUnitsOnly(format) ? units.sub : units.master).ratio()) {
  // Feet are told by their size, or by the marks where the host's own factor has made up the units.
  const bool hasMarks = units.master.label == DimUnit::foot().label && units.sub.label == DimUnit::inch().label;
  // A foot of 0.3048 m becomes 0.0254 m below, as the host counts inches in both of these formats.
  if (!showsBothUnits(format) || accuracy.kind == kScientific || !(isFoot(unit) || hasMarks)) return;
  accuracy.kind = accuracy.kind == kFractional ? kArchitectural : kEngineering;
  unit /= 12.0;
}

bool showsFractions(const KyDbDimSettings& settings) {
  return hasFractions(settings.dimlunit()) || (settings.dimalt() && hasFractions(settings.dimaltu()));
}

KyDbObjectId textStyleOf(const KyDbDimSettings& settings) {
  return settings.dimtxsty().isNull() ? findStandardDwgTextStyle() : settings.dimtxsty();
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
    // The model's units stay here, unless its sub unit stands in for the master; in the cases
    // above areOwn stays true.
    areOwn = !usesMasterUnits();
  }
}

bool hasLettersOf(const MsTextStyle& style, double height, double width) {
  // The tolerance grows with the height asked for. A style with height 0 and width factor 0.8
  // takes on a height of 2.5 and matches a width of 2.0.
  const auto isNear = [&](double a, double b) { return std::abs(a - b) <= 1e-6 * std::abs(height); };
  const double own = std::abs(style.getHeight()) >= kTiny ? std::abs(style.getHeight()) : height;
  return isNear(own, height) && isNear(own * style.getWidthFactor(), width);
}

DimUnitBlock secondaryUnitsOf(const KyDbDimSettings& settings, const DimUnitBlock& primary) {
  const DimUnit& measured = isFeetAndInches(settings.dimlunit()) ? primary.sub : primary.master;
  // Dividing by a factor below 1 makes the unit larger: millimetres with a factor of 1/25.4 give
  // 25.4 mm, the inch. For feet and inches this is the sub unit, and dividing it by 1/12 gives the
  // foot.
  const DimUnit unit = measured.dividedBy(settings.dimaltf());
  if (!isFeetAndInches(settings.dimaltu())) return {unit, unit};
  DimUnitBlock units{unit.dividedBy(1.0 / 12.0), unit};
  units.master.label = DimUnit::foot().label;
  units.sub.label = DimUnit::inch().label;
  return units;
}

DimValueFormat valueFormatOf(int format) {
  return isFeetAndInches(format) ? DimValueFormat::MasterLabelDashSubLabel : DimValueFormat::Master;
}

std::uint8_t accuracyCodeOf(int format, int places) {
  return convertDimAccuracyDwg2Dgn({format == kSystem ? kDecimal : format, places}).value_or(0);
}

std::uint16_t firstCharacter(const KyString& text) { return readCharacter(text).code; }

// Empty text passes, as 0 equals 0. A character above 0xFFFF fails, as its length is read as 0.
bool isOneCharacter(const KyString& text) { return readCharacter(text).length == text.length(); }

KyString textOf(std::uint16_t character) { return KyString(character ? 1 : 0, static_cast<wchar_t>(character)); }
