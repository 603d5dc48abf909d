// What the dimensions of an imported style show.
#include "core/values/formats.h"
#include "core/values/tolerance.h"
#include "platform/host/annotation/db_dim_settings.h"
#include "v8/dimstyle/dim_style_import.h"
#include "v8/file/model_settings.h"

namespace {

// Bounds two things in applyUnits: a unit numerator below it is refused, and DIMLFAC is never set
// lower.
constexpr double kTinyRatio = 1e-10;

// Degrees, minutes and seconds count their places in a way of their own.
MsDwgAngleFormat angleFormatOf(const DimStyleRecord& style) {
  constexpr int kMinutesAndSeconds = 1;
  constexpr int kPlaces[] = {8, 3, 5, 6, 7, 8, 8, 8, 8, 8};
  if (style.angleMode != kMinutesAndSeconds) return convertAngleFormatDgn2Dwg({style.anglePrecision, style.angleMode});
  // The precision is an index into the table: 0 gives 8 places, 2 gives 5. One beyond the ten
  // entries gives 3.
  return {kMinutesAndSeconds, style.anglePrecision < std::size(kPlaces) ? kPlaces[style.anglePrecision] : 3};
}

}  // namespace

DimShownValue MsDimStyleImport::primaryValue() const {
  // Only the units change with useStyleUnits; format and accuracy are the style's in both cases.
  const DimUnitBlock units = m_style.useStyleUnits ? DimUnitBlock{m_style.primaryMasterUnit, m_style.primarySubUnit}
                                                   : DimUnitBlock{DimUnit::masterOf(m_model), DimUnit::subOf(m_model)};
  return {units, m_style.primaryFormat, m_style.primaryAccuracy};
}

double MsDimStyleImport::unitFactor() const { return factorBetween(drawingUnit(m_model), primaryValue().unit); }

void MsDimStyleImport::applyNumberFormat(const MsDimAccuracy& accuracy) const {
  m_host.setDimlunit(accuracy.kind);
  m_host.setDimdec(accuracy.precision);
  m_host.setDimtdec(convertDimAccuracyDgn2Dwg(m_style.toleranceAccuracy).precision);
  m_host.setDimzin(zeros().forLengths());
  if (accuracy.kind != dimunits::kDecimal) return;
  // A comma goes before the system's separator. Only without it does decimalFormat 2 turn the unit
  // to kSystem, and then no separator is written.
  if (!m_style.decimalComma && m_style.decimalFormat == DimStyleRecord::kDecimalOfSystem) {
    m_host.setDimlunit(dimunits::kSystem);
  } else {
    m_host.setDimdsep(m_style.decimalComma ? L',' : L'.');
  }
}

void MsDimStyleImport::applyFractionFormat() const {
  // Reads back the unit formats of both values, so applyUnits must have set DIMLUNIT and DIMALTU
  // before.
  if (!hasFractions(m_host.dimlunit()) && !hasFractions(m_host.dimaltu())) return;
  const bool isStacked = m_style.fractionFormat & 1;
  // The lowest bit decides first: a format of 3 gives DIMFRAC 0, a horizontal bar. A format of 2,
  // or unstacked fractions, gives 1, a diagonal one. A format of 0 without them gives 2, not
  // stacked.
  m_host.setDimfrac(isStacked ? 0 : m_style.fractionFormat != 0 || m_style.hasUnstackedFractions ? 1 : 2);
  if (isStacked && m_style.fractionAlignment <= 2) m_host.setDimtolj(m_style.fractionAlignment);
}

void MsDimStyleImport::applyAngleFormat() const {
  if (m_style.angleFormatOn) {
    const MsDwgAngleFormat angles = angleFormatOf(m_style);
    m_host.setDimaunit(angles.aunits);
    m_host.setDimadec(angles.auprec);
  }
  // The zeros are written even where the angle format is off and the host keeps its own unit and
  // precision.
  m_host.setDimazin(DimZeros{m_style.angleShowLeadingZero, m_style.angleShowTrailingZeros}.forAngles());
}

Status MsDimStyleImport::applyUnits() const {
  // Both units of the model are checked, even when the style brings its own, and before any
  // setting of this group is written.
  if (std::abs(m_model.getMasterUnitNumerator()) < kTinyRatio || std::abs(m_model.getSubUnitNumerator()) < kTinyRatio) {
    return Status::InvalidInput;
  }
  const DimShownValue primary = primaryValue();
  applyNumberFormat(primary.accuracy);
  applyAngleFormat();
  // The host would apply a negative DIMLFAC in paper space only, hence the absolute value. A
  // drawing in metres with values in millimetres and a scale factor of 2 gives 1000 * 2 = 2000.
  m_host.setDimlfac(std::max(std::abs(unitFactor() * m_style.scaleFactor), kTinyRatio));

  // The host takes the alternate value from the primary one, which has the scale factor in it already.
  const DimShownValue secondary({m_style.secondaryMasterUnit, m_style.secondarySubUnit}, m_style.secondaryFormat,
                                m_style.secondaryAccuracy);
  // Written even when the second value is off, because applyFractionFormat looks at this unit.
  m_host.setDimaltu(secondary.accuracy.kind);
  m_host.setDimaltd(secondary.accuracy.precision);
  m_host.setDimalttd(convertDimAccuracyDgn2Dwg(m_style.secondaryToleranceAccuracy).precision);
  // Goes from unit to unit without the scale factor: millimetres to inches gives about 0.03937.
  m_host.setDimaltf(std::max(factorBetween(primary.unit, secondary.unit), kTiny));
  applyFractionFormat();
  if (m_style.secondaryUnitsOn) {
    m_host.setDimalt(true);
    m_host.setDimaltrnd(0.0);
    m_host.setDimaltz(secondaryZeros().forTolerances());
  }
  return Status::Ok;
}

void MsDimStyleImport::applyAffixes() const {
  const auto around = [](const DimAffixes& affixes, const wchar_t* mark) {
    // The mark stands for the measured value: a prefix R and a suffix mm give R<>mm. With neither,
    // the text stays empty and the host shows the plain value.
    return affixes.prefix.isEmpty() && affixes.suffix.isEmpty() ? KyString() : affixes.prefix + mark + affixes.suffix;
  };
  const KyString primary = around(m_style.getPrimaryAffixes(), L"<>");
  m_host.setDimpost(m_style.secondaryUnitsOn ? primary + L"\\X" : primary);  // that one goes below the line
  if (m_style.secondaryUnitsOn) m_host.setDimapost(around(m_style.getSecondaryAffixes(), L"[]"));
}

void MsDimStyleImport::applyTolerance() const {
  if (!m_style.toleranceOn) return;
  // The UORs become a length of the drawing first, and then a number in the unit of the primary
  // value.
  const double upper = convertLengthDgn2Dwg(m_style.toleranceUpper) * unitFactor();
  const double lower = convertLengthDgn2Dwg(m_style.toleranceLower) * unitFactor();
  // When both values are zero, neither limits nor tolerances are turned on, but the text scale,
  // place and zeros below are still written.
  if (std::abs(m_style.toleranceUpper) >= kTiny || std::abs(m_style.toleranceLower) >= kTiny) {
    m_host.setDimtp(upper);
    if (m_style.toleranceAsLimits) {
      m_host.setDimlim(true);
      // Limits take the lower value as it is, while a plus and minus tolerance gets its own from
      // lowerDimTolerance.
      m_host.setDimtm(lower);
    } else {
      m_host.setDimtol(true);
      m_host.setDimtm(lowerDimTolerance(upper, lower, m_style.toleranceTwoValues));
    }
  }
  m_host.setDimtfac(m_style.toleranceTextScale);
  // Centres the tolerance vertically and replaces what applyFractionFormat may have set from
  // stacked fractions.
  m_host.setDimtolj(1);
  m_host.setDimtzin(zeros().forTolerances());
  if (m_style.secondaryUnitsOn) m_host.setDimalttz(secondaryZeros().forTolerances());
}
