// What a host dimension shows: the value with the texts and symbols around it, units, zeros, tolerances. Its settings
// take any value, so that their setters cannot fail.
#include <algorithm>
#include <bit>

#include "core/values/formats.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "v7/annotation/dimension_import.h"

namespace {

using namespace dimunits;

// Up to the first 0.
template <std::size_t N>
KyString textOf(const std::array<std::uint8_t, N>& characters) {
  return KyString::fromAnsi(std::string(characters.begin(), std::find(characters.begin(), characters.end(), 0)));
}
// A single character of 0 gives an empty string, so an unset symbol adds nothing.
KyString textOf(std::uint8_t character) { return textOf(std::array{character}); }

// A unit of the alternate value: its length in metres, for the conversion factor, and the label
// used when the record has none.
struct SecondaryUnit {
  double metres;
  const wchar_t* label;
};
// A metric primary value pairs with inches or feet, an English one with a unit from the table. The
// mask keeps the index within its four entries, so a value of 5 selects centimetres like 1.
SecondaryUnit secondaryUnitOf(const MsV7DimRecord& record) {
  constexpr SecondaryUnit kInches{kMetresPerInch, L"IN"}, kFeet{0.3048, L"FT"};
  constexpr SecondaryUnit kOfEnglish[] = {{0.001, L"MM"}, {0.01, L"CM"}, kFeet, {1.0, L"M"}};
  if (record.isMetricPrimary) return record.alternateConversion == 0 ? kInches : kFeet;
  return kOfEnglish[record.alternateConversion & 3];
}

}  // namespace

// Sets the top bit on 1, 2, 4, 8, 16 and 32, so 4 becomes 132. Without it such a value reads as a
// fraction, as findUnitFormat shows; 0, 3 or 64 come back unchanged.
std::uint8_t decimalsToDimAccuracy(std::uint8_t accuracy) {
  return std::has_single_bit(accuracy) && accuracy < 64 ? accuracy | 128 : accuracy;
}

// Metric accuracies are always meant as decimals and so pass through the conversion. English ones
// go out as stored, because there a single bit stands for a fraction. The secondary accuracy is
// the mirror image.
std::uint8_t MsV7DimRecord::primaryAccuracyCode() const {
  return isMetricPrimary ? decimalsToDimAccuracy(metricAccuracy) : englishAccuracy;
}
std::uint8_t MsV7DimRecord::secondaryAccuracyCode() const {
  return isMetricPrimary ? englishAccuracy : decimalsToDimAccuracy(metricAccuracy);
}

// Sets the text override and switches alternate units on. Has to run before applyDimensionStyle,
// whose steps build on both.
void MsV7DimensionImport::applyDimensionText(KyDbDimension& dimension, std::size_t point) const {
  const KyString primary = starToValueMark(m_element.getText(point, MsV7Dimension::Units::Primary));
  if (!primary.isEmpty()) dimension.setTextOverride(primary);
  if (!m_record.hasSecondaryUnits) return;

  const KyString secondary = m_element.getText(point, MsV7Dimension::Units::Secondary);
  const std::size_t star = secondary.find(L"*");
  // Secondary text without a star has no place for a value, so alternate units stay off and the
  // text is not used.
  if (!secondary.isEmpty() && star == KyString::npos) return;
  dimension.setDimalt(true);
  if (secondary.isEmpty() && !m_record.showsSecondaryLabel) return;
  KyString label;
  if (m_record.showsSecondaryLabel) {
    label = textOf(m_record.secondaryLabel);
    // The record's own label wins; the name of the unit only fills in for an empty one.
    if (label.isEmpty()) label = secondaryUnitOf(m_record).label;
  }
  // "(*)" with the label MM becomes "([]MM)". For an empty text star is npos and star + 1 wraps to
  // 0, so both parts come out empty and only the brackets and the label remain.
  dimension.setDimapost(secondary.left(star) + L"[]" + label + secondary.mid(star + 1));
}

// True only for twelve sub units to the master unit and a matching pair of names. Mixed pairs such
// as ' with in are not accepted, and without a file header the answer is no.
bool MsV7DimensionImport::isInFeetAndInches() const {
  const MsV7DgnFileHeader* header = m_file->getFileHeader();
  if (!header || header->getSubUnitsPerMaster() != 12) return false;
  const KyString feet = header->getMasterUnitName();
  const KyString inches = header->getSubUnitName();
  return (feet == L"'" && (inches == L"\"" || inches == L"''")) ||
         (feet.equalsNoCase(L"ft") && inches.equalsNoCase(L"in"));
}

// Decimal, engineering or architectural.
int MsV7DimensionImport::findUnitFormat() const {
  if (!isInFeetAndInches()) return kDecimal;
  const std::uint8_t accuracy = m_record.englishAccuracy;
  // With English primary units 8 is a fraction and gives the architectural format, while 136 or 0
  // gives engineering.
  const bool isFraction = !m_record.isMetricPrimary && std::has_single_bit(accuracy) && accuracy < 64;
  return isFraction ? kArchitectural : kEngineering;
}

bool MsV7DimensionImport::showsUnitLabel() const {
  const std::uint8_t mode = m_record.unitLabelMode;
  return m_record.showsSecondaryLabel && (mode == 2 || mode == 3 || mode == 7);
}

// Of the unit that a number of the drawing counts; nothing where the design has no name for that.
KyString MsV7DimensionImport::findUnitLabel() const {
  if (!showsUnitLabel()) return {};
  const MsV7ModelSettings& model = *m_file->getActiveModel()->getSettings();
  const double counted = drawingUnit(model);
  // Compared exactly, so a label appears only if the drawing counts precisely one master unit or
  // one sub unit. For any other unit no name would be true.
  if (factorBetween(counted, model.getMasterUnitRatio()) == 1.0) return model.getMasterUnitLabel();
  return factorBetween(counted, model.getSubUnitRatio()) == 1.0 ? model.getSubUnitLabel() : KyString();
}

// Around the value, from the inside outwards: texts of the element, unit label, characters, symbols.
void MsV7DimensionImport::applySymbols(KyDbDimension& dimension) const {
  // Moves the text around the value mark out of the override and into the host's pattern. It must
  // run once only: afterwards the override is a bare mark, and a second pass would lose those
  // texts.
  const KyString text = dimension.textOverride();
  const std::size_t value = text.find(L"<>");
  if (!text.isEmpty() && value == KyString::npos) return;  // a text of its own in place of the value
  KyString prefix = text.left(value);
  // The host puts the signs of angles, and the marks of feet and inches, behind the numbers itself.
  const bool isAngle = KyDb3PointAngularDimension::cast(&dimension);
  const bool isLabelled = !isAngle && !isFeetAndInches(findUnitFormat());
  // With "about <> max" the part behind the mark starts two characters after it. An empty text has
  // no mark, and npos + 2 would wrap to 1, hence the 0.
  KyString suffix = (isLabelled ? findUnitLabel() : KyString()) + text.mid(text.isEmpty() ? 0 : value + 2);
  const MsV7DimBlocks& blocks = m_element.blocks();
  if (blocks.unitSymbols) {
    prefix = textOf(blocks.unitSymbols->primaryPrefix) + prefix;
    suffix += textOf(blocks.unitSymbols->primarySuffix);
  }
  prefix = dimSymbolText(m_record.prefixSign) + prefix;
  suffix += dimSymbolText(m_record.suffixSign);
  if (dimension.dimalt()) {
    if (!isAngle) suffix += L"\\X";  // the secondary value goes below the line; an angle has none
  } else {
    // The extra characters are added only while there is no alternate value.
    if (blocks.prefix) prefix = textOf(blocks.prefix->character) + prefix;
    if (blocks.suffix) suffix += textOf(blocks.suffix->character);
  }
  dimension.setDimpost(prefix + L"<>" + suffix);
  dimension.setTextOverride(L"<>");

  if (!dimension.dimalt() || !blocks.unitSymbols) return;
  // An empty pattern means the bare alternate value. It has to be spelled out before anything is
  // put around it, or the value would have no place.
  const KyString alternate = dimension.dimapost().isEmpty() ? KyString(L"[]") : dimension.dimapost();
  dimension.setDimapost(textOf(blocks.unitSymbols->secondaryPrefix) + alternate +
                        textOf(blocks.unitSymbols->secondarySuffix));
}

// Angles and lengths use separate host settings. The part for angles returns early, with the
// alternate factor at a neutral 1.
void MsV7DimensionImport::applyUnits(KyDbDimension& dimension, bool isAngle) const {
  const int format = findUnitFormat();
  dimension.setDimscale(getDivisor());
  dimension.setDimtolj(1);
  dimension.setDimfrac(1);
  // Feet and inches keep the point, whatever the record says.
  dimension.setDimdsep(m_record.hasDecimalComma && format == kDecimal ? L',' : L'.');
  if (isAngle) {
    const std::uint8_t places = m_record.primaryAccuracy();
    dimension.setDimadec(places <= 6 ? places : 0);
    // For the host 0 means decimal degrees, 1 degrees with minutes and seconds, and 2 gradians.
    dimension.setDimaunit(m_record.showsMinutes ? 1 : m_record.isInGradians ? 2 : 0);
    dimension.setDimazin(m_record.zeros().forAngles());
    dimension.setDimaltf(1.0);
    return;
  }
  // The host writes feet and inches from a value in inches.
  const MsV7ModelSettings& model = *m_file->getActiveModel()->getSettings();
  const double counted = isFeetAndInches(format) ? model.getSubUnitRatio() : drawingUnit(model);
  const MsDimAccuracy secondary = convertDimAccuracyDgn2Dwg(m_record.secondaryAccuracyCode());
  // Turns the drawn length into the number shown. If the drawing counts feet and the format is
  // architectural, the factor is 12 at scale 1, so 2.5 drawn units count as 30 inches.
  dimension.setDimlfac(getDivisor() * factorBetween(drawingUnit(model), counted));
  dimension.setDimlunit(format);
  dimension.setDimdec(convertDimAccuracyDgn2Dwg(m_record.primaryAccuracyCode()).precision);
  dimension.setDimzin(m_record.zeros().forLengths());
  dimension.setDimaltu(secondary.kind);
  dimension.setDimaltd(secondary.precision);
  dimension.setDimalttz(
      DimZeros{m_record.keepsAlternateLeadingZeros, m_record.keepsAlternateTrailingZeros}.forTolerances());
  // Starts from the unit of the primary value, since the host applies this factor on top of the
  // one for lengths. It relies on applyDimensionText having decided about alternate units.
  dimension.setDimaltf(dimension.dimalt() ? factorBetween(counted, secondaryUnitOf(m_record).metres) : 1.0);
}

void MsV7DimensionImport::applyTolerance(KyDbDimension& dimension) const {
  const auto& tolerance = m_element.blocks().tolerance;
  // The helper is called without values too, so that the dimension states explicitly that it has
  // no tolerance.
  if (!m_record.hasTolerance || !tolerance) return applyDimTolerance(dimension, std::nullopt);
  const bool isAngle = KyDb3PointAngularDimension::cast(&dimension);
  // Angular tolerances are stored in design units per degree and lengths in plain design units, so
  // each needs its own factor.
  const double factor =
      isAngle ? 1.0 / uorsPerDegree(*m_file->getActiveModel()->getSettings()) : convertLengthDgn2Dwg(1.0);
  dimension.setDimtdec(convertDimAccuracyDgn2Dwg(m_record.primaryAccuracyCode()).precision);
  // Whether there are two values is judged on the stored numbers, before the factor: 0.1 and 0.1
  // count as one, 0.1 and 0.2 as two.
  applyDimTolerance(dimension,
                    DimToleranceValues{.upper = tolerance->upper * factor,
                                       .lower = tolerance->lower * factor,
                                       .areLimits = m_record.showsLimits,
                                       .areTwoValues = std::abs(tolerance->upper - tolerance->lower) >= kTiny,
                                       .textSize = tolerance->textSize,
                                       .valueTextHeight = m_record.textHeight,
                                       .zeros = m_record.zeros()});
}
