// What a host dimension shows: units, places, zeros, tolerances. Units are told by their size in metres.
#include "core/values/formats.h"
#include "v8/dimension/dimension_import.h"

namespace {

using namespace dimunits;

constexpr double kSmallestFactor = 1e-10;

bool isFoot(double unit) {
  constexpr int kFeet = 2;
  int code = 0;
  return findUnitByScale(unit, code) && code == kFeet;
}

// Nothing for a unit that was never set.
std::optional<double> shownUnit(const DimUnitBlock& units, DimValueFormat format) {
  const DimUnit& unit = showsSubUnitsOnly(format) ? units.sub : units.master;
  return std::abs(unit.numerator) < kSmallestFactor ? std::nullopt : std::optional(unit.ratio());
}

// The host writes feet and inches from a value in inches.
double countedUnit(double unit, int format) { return isFoot(unit) && isFeetAndInches(format) ? unit / 12.0 : unit; }

double factorBetween(double from, double to) {
  const double factor = from / to;
  return std::abs(factor - 1.0) < 1e-12 ? 1.0 : factor;
}

MsDimAccuracy accuracyIn(double unit, std::uint8_t code) {
  MsDimAccuracy accuracy = convertDimAccuracyDgn2Dwg(code);
  if (isFoot(unit) && accuracy.kind != kScientific) {
    accuracy.kind = accuracy.kind == kFractional ? kArchitectural : kEngineering;
  }
  return accuracy;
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

void MsDimensionImport::applyUnitOverrides(KyDbDimension& dimension) const {
  dimension.setDimalt(m_style.hasSecondaryUnits);
  dimension.setDimscale(getDivisor());
  applyFractionFormat(dimension, m_style);
  const MsModelSettingsBase* model = m_file.getActiveModel() ? m_file.getActiveModel()->getSettings() : nullptr;
  if (!model) return;

  const bool isInSubUnits = showsSubUnitsOnly(m_style.primaryFormat);
  const double primary = shownUnit(m_style.primaryUnits, m_style.primaryFormat)
                             .value_or(isInSubUnits ? model->getSubUnitRatio() : model->getMasterUnitRatio());
  const double secondary =
      shownUnit(m_style.secondaryUnits.value_or(m_style.primaryUnits), m_style.secondaryFormat).value_or(primary);
  if (!m_hasOwnDimStyle) {  // else that style carries the formats
    if (KyDb3PointAngularDimension::cast(&dimension)) {
      applyAngleFormats(dimension);
    } else {
      applyLengthFormats(dimension, primary, secondary);
    }
    dimension.setDimdsep(m_style.hasDecimalComma ? L',' : L'.');
  }

  // The host takes the first factor on what it measures in the drawing, and the second one on the result.
  const double drawingUnit = model->getStorageUnitRatio() / model->getUorPerStorage() / convertLengthDgn2Dwg(1.0);
  const double counted = countedUnit(primary, dimension.dimlunit());
  dimension.setDimlfac(std::max(std::abs(factorBetween(drawingUnit, counted) * m_style.linearScale), kSmallestFactor));
  dimension.setDimaltf(std::max(factorBetween(counted, countedUnit(secondary, dimension.dimaltu())), kSmallestFactor));
}

void MsDimensionImport::applyLengthFormats(KyDbDimension& dimension, double primaryUnit, double secondaryUnit) const {
  const MsDimAccuracy primary = accuracyIn(primaryUnit, m_style.primaryAccuracy);
  const MsDimAccuracy secondary = accuracyIn(secondaryUnit, m_style.secondaryAccuracy);
  const auto formatOf = [&](int kind) { return kind == kDecimal && m_style.usesSystemDecimals ? kSystem : kind; };
  dimension.setDimlunit(formatOf(primary.kind));
  dimension.setDimdec(primary.precision);
  dimension.setDimaltu(secondary.kind);
  dimension.setDimaltd(secondary.precision);
  dimension.setDimzin(m_style.primaryZeros.forLengths());
  dimension.setDimalttz(m_style.secondaryZeros.forTolerances());
}

void MsDimensionImport::applyAngleFormats(KyDbDimension& dimension) const {
  constexpr int kPlacesWithMinutes[] = {3, 5, 6, 7, 8, 8, 8};  // the host counts minutes and seconds as two each
  const std::uint8_t places = m_style.primaryAccuracy;
  const bool hasMinutes = m_style.angleMode == dimangle::kMinutes;
  dimension.setDimaunit(m_style.angleMode);
  dimension.setDimadec(places >= std::size(kPlacesWithMinutes) ? 0 : hasMinutes ? kPlacesWithMinutes[places] : places);
  dimension.setDimazin(m_style.secondaryZeros.forAngles());
}

void MsDimensionImport::applyToleranceOverrides(KyDbDimension& dimension) const {
  const std::optional<DimToleranceBlock>& block = m_style.tolerance;
  if (!block) return applyDimTolerance(dimension, std::nullopt);
  const bool differ = block->areTwoValues || std::abs(block->upper - block->lower) >= kTiny;
  applyDimTolerance(dimension,
                    DimToleranceValues{.upper = block->upper,
                                       .lower = block->lower,
                                       .areLimits = m_style.showsLimits,
                                       .areTwoValues = differ && !m_style.showsLimits,
                                       .textSize = block->textSize,
                                       .valueTextHeight = m_style.textHeight,
                                       .places = convertDimAccuracyDgn2Dwg(m_style.primaryAccuracy).precision,
                                       .zeros = m_style.primaryZeros});
}
