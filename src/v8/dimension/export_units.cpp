// What an exported dimension shows: units, places, zeros, and what stands before and behind the value.
#include "core/session/losses.h"
#include "core/values/formats.h"
#include "v8/dimension/dimension_export.h"
#include "v8/dimstyle/dim_values.h"

namespace {

using namespace dimunits;

// What stands behind a value is its unit, and can be longer than the place for a suffix.
void exportUnitLabel(const KyString& suffix, DimUnit& unit, DimValueFormat& format) {
  // One character or a symbol fits the place for a suffix, which exportAffixes fills, so neither
  // needs a label.
  if (isOneCharacter(suffix) || findDimSymbol(suffix)) return;
  // A label goes with the plain master format; with another one the suffix is dropped and the loss
  // recorded.
  if (format != DimValueFormat::Master) return recordLoss(MsLoss::CutDimensionText, suffix);
  unit.label = suffix;
  format = DimValueFormat::MasterLabel;
}

}  // namespace

// Has to run before exportTolerance, which multiplies by the m_unitFactor stored here. Without an
// active model it fails before anything is set.
Status MsDimensionExport::exportUnitSettings(const KyDbDimension& dimension) {
  const MsModelSettingsBase* model = m_file.getActiveModel() ? m_file.getActiveModel()->getSettings() : nullptr;
  if (!model) return Status::MissingObject;
  const bool isAngle = m_style.measuresAngle && dimkind::isAngular(m_record.kind);
  // An angle takes decimal units whatever the host's length unit is.
  const DimExportUnits units(*model, isAngle ? kDecimal : dimension.dimlunit());
  m_style.primaryUnits = {units.master, units.sub};
  m_unitFactor = units.factor;
  // The sign of dimlfac is dropped: -2 with a unit factor of 1000 gives 2000.
  m_style.linearScale = std::abs(dimension.dimlfac()) * m_unitFactor;
  m_style.hasSecondaryUnits = dimension.dimalt();
  m_style.hasDecimalComma = dimension.dimdsep() == L',';
  m_style.primaryZeros = DimZeros::ofLengths(dimension.dimzin());
  m_style.secondaryZeros = DimZeros::ofLengths(dimension.dimaltz());
  m_style.angleZeros = DimZeros::ofAngles(dimension.dimazin());
  if (isAngle) {
    exportAngleFormats(dimension);
  } else {
    exportLengthFormats(dimension);
  }
  // With a single value a long suffix needs no label, since exportAffixes hands it back as a text.
  if (!dimension.dimalt()) return Status::Ok;

  m_style.secondaryAccuracy = accuracyCodeOf(dimension.dimaltu(), dimension.dimaltd());
  m_style.secondaryToleranceAccuracy = accuracyCodeOf(dimension.dimaltu(), dimension.dimalttd());
  m_style.secondaryUnits = secondaryUnitsOf(dimension, m_style.primaryUnits);
  m_style.secondaryFormat = valueFormatOf(dimension.dimaltu());
  // The labels come last: they read and change the formats set above, and the second one writes
  // into the secondary units that were just made.
  exportUnitLabel(splitDimAffixes(dimension.dimpost(), L"<>").suffix, m_style.primaryUnits.master,
                  m_style.primaryFormat);
  exportUnitLabel(splitDimAffixes(dimension.dimapost(), L"[]").suffix, m_style.secondaryUnits->master,
                  m_style.secondaryFormat);
  return Status::Ok;
}

void MsDimensionExport::exportLengthFormats(const KyDbDimension& dimension) {
  m_style.primaryAccuracy = accuracyCodeOf(dimension.dimlunit(), dimension.dimdec());
  m_style.toleranceAccuracy = accuracyCodeOf(dimension.dimlunit(), dimension.dimtdec());
  m_style.usesSystemDecimals = dimension.dimlunit() == kSystem;
  m_style.primaryFormat = valueFormatOf(dimension.dimlunit());
}

void MsDimensionExport::exportAngleFormats(const KyDbDimension& dimension) {
  constexpr int kMostPlaces = 6, kPlacesToSeconds = 4;
  const int unit = dimension.dimaunit();
  // Negative places count as none, and more than 8 as 8.
  const int places = std::clamp(dimension.dimadec(), 0, 8);
  const bool hasMinutes = unit == dimangle::kMinutes;
  // In minutes the first four places stand for minutes and seconds, so 6 places leave 2 decimals
  // and 3 leave none; other units keep up to 6.
  m_style.primaryAccuracy =
      static_cast<std::uint8_t>(hasMinutes ? std::max(places - kPlacesToSeconds, 0) : std::min(places, kMostPlaces));
  // Minutes without places come down to whole degrees and are exported as such, as is a unit not
  // listed here.
  const bool isKnown = hasMinutes ? places > 0 : unit == dimangle::kGradians || unit == dimangle::kRadians;
  m_style.angleMode = isKnown ? static_cast<std::uint8_t>(unit) : dimangle::kDegrees;
}

// The element has room for a symbol or one character on each side of a value.
DimAffixes MsDimensionExport::exportAffixes(const KyDbDimension& dimension) {
  const DimAffixes primary = splitDimAffixes(dimension.dimpost(), L"<>");
  if (!dimension.dimpost().isEmpty()) {  // else the host shows the usual sign of a radius or diameter
    m_style.prefixSign = findDimSymbol(primary.prefix);
    m_style.suffixSign = findDimSymbol(primary.suffix);
  }
  // Returns what still has to be a text. A symbol is among the signs already and one character
  // goes into its field, so both give an empty string; a longer affix comes back unchanged.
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
  // The lower value has room for one character in front; a longer prefix is cut to its first.
  m_style.lowerAffixes.prefix = firstCharacter(secondary.prefix);
  if (!isOneCharacter(secondary.prefix)) recordLoss(MsLoss::CutDimensionText, secondary.prefix);
  return {place(primary.prefix, m_style.upperAffixes.prefix), {}};
}
