// What an exported dimension shows: units, places, zeros, and what stands before and behind the value.
#include "core/session/losses.h"
#include "core/values/formats.h"
#include "v8/dimension/dimension_export.h"
#include "v8/dimstyle/dim_values.h"

namespace {

using namespace dimunits;

std::uint8_t accuracyOf(int format, int places) {
  return convertDimAccuracyDwg2Dgn({format == kSystem ? kDecimal : format, places}).value_or(0);
}

// The element has one accuracy for a value and its tolerance.
int placesOf(const KyDbDimension& dimension, int ofValue, int ofTolerance) {
  return dimension.dimtol() || dimension.dimlim() ? std::max(ofValue, ofTolerance) : ofValue;
}

// What stands behind a value is its unit, and can be longer than the place for a suffix.
void exportUnitLabel(const KyString& suffix, DimUnit& unit, DimValueFormat& format) {
  if (isOneCharacter(suffix) || findDimSymbol(suffix)) return;
  if (format != DimValueFormat::Master) return recordLoss(MsLoss::CutDimensionText, suffix);
  unit.label = suffix;
  format = DimValueFormat::MasterLabel;
}

// The host's factor counts from the unit that it measures in, which for feet and inches is the inch.
DimUnitBlock secondaryUnitsOf(const KyDbDimension& dimension, const DimUnitBlock& primary) {
  const DimUnit& measured = isFeetAndInches(dimension.dimlunit()) ? primary.sub : primary.master;
  const DimUnit unit = measured.dividedBy(dimension.dimaltf());
  if (!isFeetAndInches(dimension.dimaltu())) return {unit, unit};
  DimUnitBlock units{unit.dividedBy(1.0 / 12.0), unit};
  units.master.label = DimUnit::foot().label;
  units.sub.label = DimUnit::inch().label;
  return units;
}

}  // namespace

Status MsDimensionExport::exportUnitSettings(const KyDbDimension& dimension) {
  const MsModelSettingsBase* model = m_file.getActiveModel() ? m_file.getActiveModel()->getSettings() : nullptr;
  if (!model) return Status::MissingObject;
  const bool isAngle = m_style.measuresAngle && dimkind::isAngular(m_record.kind);
  const DimExportUnits units(*model, isAngle ? kDecimal : dimension.dimlunit());
  m_style.primaryUnits = {units.master, units.sub};
  m_unitFactor = units.factor;
  m_style.linearScale = std::abs(dimension.dimlfac()) * m_unitFactor;
  m_style.hasSecondaryUnits = dimension.dimalt();
  m_style.hasDecimalComma = dimension.dimdsep() == L',';
  m_style.primaryZeros = DimZeros::ofLengths(dimension.dimzin());
  m_style.secondaryZeros = DimZeros::ofLengths(dimension.dimalttz());
  if (isAngle) {
    exportAngleFormats(dimension);
  } else {
    exportLengthFormats(dimension);
  }
  if (!dimension.dimalt()) return Status::Ok;

  m_style.secondaryAccuracy =
      accuracyOf(dimension.dimaltu(), placesOf(dimension, dimension.dimaltd(), dimension.dimalttd()));
  m_style.secondaryUnits = secondaryUnitsOf(dimension, m_style.primaryUnits);
  if (isFeetAndInches(dimension.dimaltu())) m_style.secondaryFormat = DimValueFormat::MasterLabelDashSubLabel;
  exportUnitLabel(splitDimAffixes(dimension.dimpost(), L"<>").suffix, m_style.primaryUnits.master,
                  m_style.primaryFormat);
  exportUnitLabel(splitDimAffixes(dimension.dimapost(), L"[]").suffix, m_style.secondaryUnits->master,
                  m_style.secondaryFormat);
  return Status::Ok;
}

void MsDimensionExport::exportLengthFormats(const KyDbDimension& dimension) {
  m_style.primaryAccuracy =
      accuracyOf(dimension.dimlunit(), placesOf(dimension, dimension.dimdec(), dimension.dimtdec()));
  m_style.usesSystemDecimals = dimension.dimlunit() == kSystem;
  if (isFeetAndInches(dimension.dimlunit())) m_style.primaryFormat = DimValueFormat::MasterLabelDashSubLabel;
}

void MsDimensionExport::exportAngleFormats(const KyDbDimension& dimension) {
  constexpr int kMostPlaces = 6, kPlacesToSeconds = 4;
  const int unit = dimension.dimaunit();
  const int places = std::clamp(dimension.dimadec(), 0, 8);
  const bool hasMinutes = unit == dimangle::kMinutes;
  m_style.primaryAccuracy =
      static_cast<std::uint8_t>(hasMinutes ? std::max(places - kPlacesToSeconds, 0) : std::min(places, kMostPlaces));
  const bool isKnown = hasMinutes ? places > 0 : unit == dimangle::kGradians || unit == dimangle::kRadians;
  m_style.angleMode = isKnown ? static_cast<std::uint8_t>(unit) : dimangle::kDegrees;
  m_style.secondaryZeros = DimZeros::ofAngles(dimension.dimazin());
}

// The element has room for a symbol or one character on each side of a value.
DimAffixes MsDimensionExport::exportAffixes(const KyDbDimension& dimension) {
  const DimAffixes primary = splitDimAffixes(dimension.dimpost(), L"<>");
  if (!dimension.dimpost().isEmpty()) {  // else the host shows the usual sign of a radius or diameter
    m_style.prefixSymbol = findDimSymbol(primary.prefix);
    m_style.suffixSymbol = findDimSymbol(primary.suffix);
  }
  const auto place = [](const KyString& affix, std::uint16_t& character) {
    if (findDimSymbol(affix)) return KyString();
    if (!isOneCharacter(affix)) return affix;
    character = firstCharacter(affix);
    return KyString();
  };
  if (!dimension.dimalt()) {
    return {place(primary.prefix, m_style.symbolCharacters.prefix),
            place(primary.suffix, m_style.symbolCharacters.suffix)};
  }
  // A text goes in front of both values and behind both: a long suffix is a unit's label instead.
  const DimAffixes secondary = splitDimAffixes(dimension.dimapost(), L"[]");
  (void)place(primary.suffix, m_style.upperAffixes.suffix);
  if (isOneCharacter(secondary.suffix)) m_style.lowerAffixes.suffix = firstCharacter(secondary.suffix);
  m_style.lowerAffixes.prefix = firstCharacter(secondary.prefix);
  if (!isOneCharacter(secondary.prefix)) recordLoss(MsLoss::CutDimensionText, secondary.prefix);
  return {place(primary.prefix, m_style.upperAffixes.prefix), {}};
}
