// What a host dimension shows: units, places, zeros, tolerances. Units are told by their size in metres.
#include "core/values/formats.h"
#include "v8/dimension/dimension_import.h"
#include "v8/dimstyle/dim_values.h"

namespace {

using namespace dimunits;

constexpr double kSmallestFactor = 1e-10;

// Nothing for a unit that was never set.
std::optional<double> shownUnit(const DimUnitBlock& units, DimValueFormat format) {
  const DimUnit& unit = showsSubUnitsOnly(format) ? units.sub : units.master;
  return std::abs(unit.numerator) < kSmallestFactor ? std::nullopt : std::optional(unit.ratio());
}

// A dimension goes on following its style in what the two agree on.
template <class Value>
void setIfOther(KyDbDimSettings& settings, Status (KyDbDimSettings::*set)(const Value&), Value present, Value wanted) {
  if (wanted != present) (settings.*set)(wanted);
}

void applyFractionFormat(KyDbDimension& dimension, const DimElementStyle& style) {
  constexpr int kOverEachOther = 0, kWithSlash = 1, kOnTheLine = 2;
  if (style.fractionFormat > dimfraction::kDiagonal) return;
  if (std::isfinite(style.options().value832)) dimension.setDimtfac(style.options().value832);
  if (style.fractionFormat == dimfraction::kStacked) {
    dimension.setDimfrac(kOverEachOther);
    if (style.fractionAlignment <= 2) dimension.setDimtolj(style.fractionAlignment);
  } else {
    const bool isOnTheLine = style.fractionFormat == dimfraction::kOfFont && style.hasUnstackedFractions;
    dimension.setDimfrac(isOnTheLine ? kOnTheLine : kWithSlash);
  }
}

}  // namespace

double MsDimensionImport::applyUnitOverrides(KyDbDimension& dimension) const {
  dimension.setDimalt(m_style.hasSecondaryUnits);
  dimension.setDimscale(getDivisor());
  applyFractionFormat(dimension, m_style);
  const MsModelSettingsBase* model = m_file.getActiveModel() ? m_file.getActiveModel()->getSettings() : nullptr;
  if (!model) return 1.0;

  const bool isInSubUnits = showsSubUnitsOnly(m_style.primaryFormat);
  const double primary = shownUnit(m_style.primaryUnits, m_style.primaryFormat)
                             .value_or(isInSubUnits ? model->getSubUnitRatio() : model->getMasterUnitRatio());
  const double secondary =
      shownUnit(m_style.secondaryUnits.value_or(m_style.primaryUnits), m_style.secondaryFormat).value_or(primary);
  const bool isAngle = KyDb3PointAngularDimension::cast(&dimension);
  if (isAngle) {
    applyAngleFormats(dimension);
  } else {
    applyLengthFormats(dimension, primary, secondary);
  }
  setIfOther(dimension, &KyDbDimSettings::setDimdsep, dimension.dimdsep(), m_style.hasDecimalComma ? L',' : L'.');

  // The host takes the first factor on what it measures in the drawing, and the second one on the result.
  const double counted = countedUnit(primary, dimension.dimlunit());
  const double unitFactor = factorBetween(drawingUnit(*model), counted);
  dimension.setDimlfac(std::max(std::abs(unitFactor * m_style.linearScale), kSmallestFactor));
  dimension.setDimaltf(std::max(factorBetween(counted, countedUnit(secondary, dimension.dimaltu())), kSmallestFactor));
  return isAngle ? 1.0 : unitFactor;
}

void MsDimensionImport::applyLengthFormats(KyDbDimension& dimension, double primaryUnit, double secondaryUnit) const {
  using Host = KyDbDimSettings;
  const MsDimAccuracy primary = accuracyIn(primaryUnit, m_style.primaryAccuracy);
  const MsDimAccuracy secondary = accuracyIn(secondaryUnit, m_style.secondaryAccuracy);
  const int format = primary.kind == kDecimal && m_style.usesSystemDecimals ? kSystem : primary.kind;
  setIfOther(dimension, &Host::setDimlunit, dimension.dimlunit(), format);
  setIfOther(dimension, &Host::setDimzin, dimension.dimzin(), m_style.primaryZeros.forLengths());
  // Beside a tolerance the element has the places of the finer of the two, and only its style those of the value.
  const bool takesPlaces = !m_hasOwnDimStyle || !m_style.tolerance;
  if (takesPlaces) setIfOther(dimension, &Host::setDimdec, dimension.dimdec(), primary.precision);
  if (m_hasOwnDimStyle && !m_style.hasSecondaryUnits) return;
  setIfOther(dimension, &Host::setDimaltu, dimension.dimaltu(), secondary.kind);
  if (takesPlaces) setIfOther(dimension, &Host::setDimaltd, dimension.dimaltd(), secondary.precision);
  if (!m_hasOwnDimStyle) dimension.setDimalttz(m_style.secondaryZeros.forTolerances());
}

void MsDimensionImport::applyAngleFormats(KyDbDimension& dimension) const {
  constexpr int kPlacesWithMinutes[] = {3, 5, 6, 7, 8, 8, 8};  // the host counts minutes and seconds as two each
  const std::uint8_t code = m_style.primaryAccuracy;
  const bool isKnown = code < std::size(kPlacesWithMinutes);
  const int places = !isKnown ? 0 : m_style.angleMode == dimangle::kMinutes ? kPlacesWithMinutes[code] : code;
  setIfOther(dimension, &KyDbDimSettings::setDimaunit, dimension.dimaunit(), int{m_style.angleMode});
  if (isKnown || !m_hasOwnDimStyle) setIfOther(dimension, &KyDbDimSettings::setDimadec, dimension.dimadec(), places);
  if (!m_hasOwnDimStyle) dimension.setDimazin(m_style.secondaryZeros.forAngles());
}

// The host shows a tolerance as it is, without the factor on the value.
void MsDimensionImport::applyToleranceOverrides(KyDbDimension& dimension, double unitFactor) const {
  const std::optional<DimToleranceBlock>& block = m_style.tolerance;
  if (!block) return applyDimTolerance(dimension, std::nullopt);
  const bool differ = block->areTwoValues || std::abs(block->upper - block->lower) >= kTiny;
  applyDimTolerance(dimension,
                    DimToleranceValues{.upper = block->upper * unitFactor,
                                       .lower = block->lower * unitFactor,
                                       .areLimits = m_style.showsLimits,
                                       .areTwoValues = differ && !m_style.showsLimits,
                                       .textSize = block->textSize,
                                       .valueTextHeight = m_style.textHeight,
                                       .places = convertDimAccuracyDgn2Dwg(m_style.primaryAccuracy).precision,
                                       .zeros = m_style.primaryZeros});
}
