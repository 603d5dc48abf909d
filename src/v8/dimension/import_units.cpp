// What a host dimension shows: units, places, zeros, tolerances. Units are told by their size in metres.
#include "core/values/formats.h"
#include "v8/dimension/dimension_import.h"
#include "v8/dimstyle/dim_values.h"

namespace {

using namespace dimunits;

constexpr double kSmallestFactor = 1e-10;

// Not for a unit that was never set.
bool areSet(const DimUnitBlock& units, DimValueFormat format) {
  return std::abs((showsSubUnitsOnly(format) ? units.sub : units.master).numerator) >= kSmallestFactor;
}

void applyFractionFormat(KyDbDimension& dimension, const DimElementStyle& style) {
  constexpr int kOverEachOther = 0, kWithSlash = 1, kOnTheLine = 2;
  if (style.fractionFormat > dimfraction::kDiagonal || !showsFractions(dimension)) return;
  if (std::isfinite(style.options().value832)) dimension.setDimtfac(style.options().value832);
  const bool isStacked = style.fractionFormat == dimfraction::kStacked;
  const bool isOnTheLine = style.fractionFormat == dimfraction::kOfFont && style.hasUnstackedFractions;
  dimension.setDimfrac(isStacked ? kOverEachOther : isOnTheLine ? kOnTheLine : kWithSlash);
  if (isStacked && style.fractionAlignment <= 2) dimension.setDimtolj(style.fractionAlignment);
}

// The places of a value and of its tolerance. In files written before, the value has the finer of the two, and the
// tolerance what the style had: only a finer one is sure to be the dimension's own.
struct Places {
  int ofValue;
  int ofTolerance;
  bool operator==(const Places&) const = default;
};
Places placesOf(const MsDimAccuracy& value, std::uint8_t toleranceCode, const Places& present) {
  const Places own{value.precision, convertDimAccuracyDgn2Dwg(toleranceCode).precision};
  return own == present ? own : Places{own.ofValue, std::max(own.ofValue, own.ofTolerance)};
}

}  // namespace

double MsDimensionImport::applyUnitOverrides(KyDbDimension& dimension) const {
  dimension.setDimalt(m_style.hasSecondaryUnits);
  dimension.setDimscale(getDivisor());
  const MsModelSettingsBase* model = m_file.getActiveModel() ? m_file.getActiveModel()->getSettings() : nullptr;
  if (!model) return convertLengthDgn2Dwg(1.0);

  const DimUnitBlock ofModel{DimUnit::masterOf(*model), DimUnit::subOf(*model)};
  const DimUnitBlock& primaryUnits =
      areSet(m_style.primaryUnits, m_style.primaryFormat) ? m_style.primaryUnits : ofModel;
  const DimUnitBlock secondaryUnits = m_style.secondaryUnits.value_or(primaryUnits);
  const DimShownValue primary(primaryUnits, m_style.primaryFormat, m_style.primaryAccuracy);
  const DimShownValue secondary(areSet(secondaryUnits, m_style.secondaryFormat) ? secondaryUnits : primaryUnits,
                                m_style.secondaryFormat, m_style.secondaryAccuracy);
  dimension.setDimdsep(m_style.hasDecimalComma ? L',' : L'.');
  if (KyDb3PointAngularDimension::cast(&dimension)) {
    applyAngleFormats(dimension);
    return 1.0 / uorsPerDegree(*model);
  }
  applyLengthFormats(dimension, primary.accuracy, secondary.accuracy);
  applyFractionFormat(dimension, m_style);

  // The host takes the first factor on what it measures in the drawing, and the second one on the result.
  const double unitFactor = factorBetween(drawingUnit(*model), primary.unit);
  dimension.setDimlfac(std::max(std::abs(unitFactor * m_style.linearScale), kSmallestFactor));
  dimension.setDimaltf(std::max(factorBetween(primary.unit, secondary.unit), kSmallestFactor));
  return convertLengthDgn2Dwg(unitFactor);
}

void MsDimensionImport::applyLengthFormats(KyDbDimension& dimension, const MsDimAccuracy& primary,
                                           const MsDimAccuracy& secondary) const {
  const int format = primary.kind == kDecimal && m_style.usesSystemDecimals ? kSystem : primary.kind;
  dimension.setDimlunit(format);
  dimension.setDimzin(m_style.primaryZeros.forLengths());
  const Places places = placesOf(primary, m_style.toleranceAccuracy, {dimension.dimdec(), dimension.dimtdec()});
  dimension.setDimdec(places.ofValue);
  if (m_style.tolerance) dimension.setDimtdec(places.ofTolerance);
  if (m_hasOwnDimStyle && !m_style.hasSecondaryUnits) return;
  const Places second =
      placesOf(secondary, m_style.secondaryToleranceAccuracy, {dimension.dimaltd(), dimension.dimalttd()});
  dimension.setDimaltu(secondary.kind);
  dimension.setDimaltz(m_style.secondaryZeros.forTolerances());
  dimension.setDimaltd(second.ofValue);
  if (!m_style.tolerance) return;
  dimension.setDimalttd(second.ofTolerance);
  dimension.setDimalttz(m_style.secondaryZeros.forTolerances());
}

void MsDimensionImport::applyAngleFormats(KyDbDimension& dimension) const {
  constexpr int kPlacesWithMinutes[] = {3, 5, 6, 7, 8, 8, 8};  // the host counts minutes and seconds as two each
  const std::uint8_t code = m_style.primaryAccuracy;
  const bool isKnown = code < std::size(kPlacesWithMinutes);
  const int places = !isKnown ? 0 : m_style.angleMode == dimangle::kMinutes ? kPlacesWithMinutes[code] : code;
  dimension.setDimaunit(m_style.angleMode);
  if (isKnown || !m_hasOwnDimStyle) dimension.setDimadec(places);
  dimension.setDimazin(m_style.angleZeros.forAngles());
}

// The host shows a tolerance as it is, without the factor on the value.
void MsDimensionImport::applyToleranceOverrides(KyDbDimension& dimension, double factor) const {
  const std::optional<DimToleranceBlock>& block = m_style.tolerance;
  if (!block) return applyDimTolerance(dimension, std::nullopt);
  const bool differ = block->areTwoValues || std::abs(block->upper - block->lower) >= kTiny;
  applyDimTolerance(dimension, DimToleranceValues{.upper = block->upper * factor,
                                                  .lower = block->lower * factor,
                                                  .areLimits = m_style.showsLimits,
                                                  .areTwoValues = differ && !m_style.showsLimits,
                                                  .textSize = block->textSize,
                                                  .valueTextHeight = m_style.textHeight,
                                                  .zeros = m_style.primaryZeros});
}
