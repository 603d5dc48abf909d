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

// Feet and inches are told by their size, or by their marks where the host's own factor has made up the unit.
bool hasFeetMarks(const DimUnitBlock& units, DimValueFormat format) {
  return format == DimValueFormat::MasterLabelDashSubLabel && units.master.label == DimUnit::foot().label &&
         units.sub.label == DimUnit::inch().label;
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
  if (!model) return convertLengthDgn2Dwg(1.0);

  const bool isInSubUnits = showsSubUnitsOnly(m_style.primaryFormat);
  const double primary = shownUnit(m_style.primaryUnits, m_style.primaryFormat)
                             .value_or(isInSubUnits ? model->getSubUnitRatio() : model->getMasterUnitRatio());
  const DimUnitBlock secondaryUnits = m_style.secondaryUnits.value_or(m_style.primaryUnits);
  const bool isSecondaryInFeet = hasFeetMarks(secondaryUnits, m_style.secondaryFormat);
  const double secondary = isSecondaryInFeet ? secondaryUnits.sub.ratio()
                                             : shownUnit(secondaryUnits, m_style.secondaryFormat).value_or(primary);
  const bool isAngle = KyDb3PointAngularDimension::cast(&dimension);
  if (isAngle) {
    applyAngleFormats(dimension);
  } else {
    MsDimAccuracy accuracy = accuracyIn(secondary, m_style.secondaryAccuracy);
    if (isSecondaryInFeet) accuracy.kind = accuracy.kind == kFractional ? kArchitectural : kEngineering;
    applyLengthFormats(dimension, accuracyIn(primary, m_style.primaryAccuracy), accuracy);
  }
  setIfOther(dimension, &KyDbDimSettings::setDimdsep, dimension.dimdsep(), m_style.hasDecimalComma ? L',' : L'.');

  // The host takes the first factor on what it measures in the drawing, and the second one on the result.
  const double counted = countedUnit(primary, dimension.dimlunit());
  const double unitFactor = factorBetween(drawingUnit(*model), counted);
  dimension.setDimlfac(std::max(std::abs(unitFactor * m_style.linearScale), kSmallestFactor));
  dimension.setDimaltf(std::max(factorBetween(counted, countedUnit(secondary, dimension.dimaltu())), kSmallestFactor));
  return isAngle ? 1.0 / uorsPerDegree(*model) : convertLengthDgn2Dwg(unitFactor);
}

void MsDimensionImport::applyLengthFormats(KyDbDimension& dimension, const MsDimAccuracy& primary,
                                           const MsDimAccuracy& secondary) const {
  using Host = KyDbDimSettings;
  const int format = primary.kind == kDecimal && m_style.usesSystemDecimals ? kSystem : primary.kind;
  setIfOther(dimension, &Host::setDimlunit, dimension.dimlunit(), format);
  setIfOther(dimension, &Host::setDimzin, dimension.dimzin(), m_style.primaryZeros.forLengths());
  // Beside a tolerance the element has the places of the finer of the two. The style tells them apart if it has these.
  const auto isAsInStyle = [&](int ofValue, int ofTolerance, const MsDimAccuracy& own) {
    return m_hasOwnDimStyle && m_style.tolerance && std::max(ofValue, ofTolerance) == own.precision;
  };
  if (!isAsInStyle(dimension.dimdec(), dimension.dimtdec(), primary)) {
    setIfOther(dimension, &Host::setDimdec, dimension.dimdec(), primary.precision);
    if (m_style.tolerance) setIfOther(dimension, &Host::setDimtdec, dimension.dimtdec(), primary.precision);
  }
  if (m_hasOwnDimStyle && !m_style.hasSecondaryUnits) return;
  setIfOther(dimension, &Host::setDimaltu, dimension.dimaltu(), secondary.kind);
  if (!isAsInStyle(dimension.dimaltd(), dimension.dimalttd(), secondary)) {
    setIfOther(dimension, &Host::setDimaltd, dimension.dimaltd(), secondary.precision);
  }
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
