// What an exported dimension shows: units, places, zeros, and what stands before and behind the value.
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

std::uint16_t characterUnlessSymbol(const KyString& text) { return findDimSymbol(text) ? 0 : firstCharacter(text); }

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
  // The host's factor counts from the unit that it measures in, which for feet and inches is the inch.
  const bool countsInches = m_style.primaryFormat == DimValueFormat::MasterLabelDashSubLabel;
  DimUnit secondary =
      (countsInches ? m_style.primaryUnits.sub : m_style.primaryUnits.master).dividedBy(dimension.dimaltf());
  if (isFeetAndInches(dimension.dimaltu()) || dimension.dimaltu() == kSystem) {
    secondary.label = L"\"";
    m_style.secondaryFormat = DimValueFormat::MasterLabel;
  }
  m_style.secondaryUnits = {secondary, secondary};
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
  if (dimension.dimalt()) {
    const DimAffixes secondary = splitDimAffixes(dimension.dimapost(), L"[]");
    m_style.upperAffixes = {characterUnlessSymbol(primary.prefix), characterUnlessSymbol(primary.suffix)};
    m_style.lowerAffixes = {firstCharacter(secondary.prefix), firstCharacter(secondary.suffix)};
    return {};
  }
  const auto place = [](const KyString& affix, std::uint16_t& character) {
    if (findDimSymbol(affix)) return KyString();
    if (affix.length() > 1) return affix;
    character = firstCharacter(affix);
    return KyString();
  };
  return {place(primary.prefix, m_style.symbolCharacters.prefix),
          place(primary.suffix, m_style.symbolCharacters.suffix)};
}
