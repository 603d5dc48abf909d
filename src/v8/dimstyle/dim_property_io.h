// Reads or writes the numbered properties of the DGN library's dimension styles, so that one list of them serves both
// ways: for the styles of a file and for the copy of one that every dimension has.
#pragma once

#include <cmath>
#include <concepts>
#include <optional>

#include "platform/dgn/tables/dimension_style.h"
#include "v8/dimstyle/dim_style_record.h"

// The properties that styles and dimensions share, by what they do. One that stands as a bare number in the lists is
// only carried from file to file; nobody here knows more of it than its value.
namespace dimprop {
enum : DimStyleProp {
  // A text that was moved away from its line, and notes.
  kMovedTextAlignment = 101,
  kMovedTextTerminator = 102,
  kMovedTextLeader = 103,
  kMovedTextElbow = 105,
  kNoteArrowRatio = 108,
  kIsTextMoved = 110,
  kNoteFrame = 401,
  kIsNoteCurved = 405,
  kNoteTextGapRatio = 410,
  kNoteLineGapRatio = 411,

  // Extension lines. The first and the second one are flags of the template.
  kExtensionColor = 201,
  kExtensionBeyond = 202,
  kJoinsWhenTextOutside = 203,
  kFirstExtension = 204,
  kExtensionLineStyle = 205,
  kExtensionOffset = 206,
  kHasExtensionColor = 207,
  kHasExtensionLineStyle = 208,
  kHasExtensionWeight = 209,
  kSecondExtension = 210,
  kHasExtensionLines = 211,
  kExtensionWeight = 212,

  // The dimension line and the whole. Centre mark and stack are flags of the template.
  kAlignment = 301,
  kCentreSize = 302,
  kLineColor = 303,
  kLinearScale = 304,
  kDescription = 305,
  kName = 306,
  kLineStyle = 309,
  kHasLineColor = 310,
  kHasLineStyle = 311,
  kHasLineWeight = 312,
  kCentreMark = 315,
  kIsStacked = 316,
  kStackOffset = 317,
  kLineWeight = 318,
  kLevel = 502,
  kHasScale = 506,
  kScale = 507,

  // Around the value. Of a symbol the cell, the character, the font and the kind have numbers in a row.
  kDiameterCharacter = 601,
  kDiameterFont = 602,
  kDiameterKind = 603,
  kSecondaryPrefix = 604,
  kSecondarySuffix = 605,
  kPrefix = 606,
  kSuffix = 607,
  kPrefixSign = 610,  // of the template, see dimSymbolText
  kPrefixSymbol = 611,
  kPrefixCharacter = 612,
  kSuffixSign = 615,
  kSuffixSymbol = 616,
  kSuffixCharacter = 617,
  kTolerancePrefix = 620,
  kToleranceSuffix = 621,
  kPrimaryPrefix = 622,
  kPrimarySuffix = 623,

  // Terminators. Which of them an end has is a flag of the template.
  kArrowSymbol = 701,
  kDotSymbol = 706,
  kOuterTerminator = 710,
  kTerminatorHeight = 711,
  kJointTerminator = 712,
  kFirstTerminator = 713,
  kArrowOrientation = 716,
  kOriginSymbol = 721,
  kSecondTerminator = 728,
  kArrowheadForm = 729,
  kStrokeSymbol = 730,
  kTerminatorWidth = 735,
  kNoteTerminator = 736,
  kNoteTerminatorMode = 737,
  kNoteTerminatorCell = 738,
  kNoteTerminatorCharacter = 739,
  kNoteTerminatorFont = 740,

  // Text.
  kTextFont = 307,
  kHasArcSymbol = 801,  // of the template
  kIsTextBoxed = 803,
  kTextColor = 805,
  kHasTextFont = 808,
  kTextHeight = 809,
  kIsTextHorizontal = 810,
  kInlineMargin = 811,
  kTextJustification = 812,
  kHasTextColor = 816,
  kHasTextHeight = 817,
  kHasTextWeight = 818,
  kHasTextWidth = 819,
  kTextLift = 824,
  kTextWeight = 825,
  kTextWidth = 826,
  kTextPlace = 835,
  kTextFrame = 837,

  // The value.
  kHasDecimalComma = 806,
  kShowsLeadingZero = 813,
  kShowsSecondaryLeadingZero = 820,
  kHasSecondaryUnits = 821,
  kFractionAlignment = 829,
  kHasStackedFractions = 830,
  kFractionFormat = 831,
  kFractionScale = 832,
  kPrimaryAccuracy = 1001,
  kSecondaryThreshold = 1013,
  kPrimaryThreshold = 1021,
  kAngleMode = 1023,
  kShowsAngleLeadingZero = 1024,
  kMeasuresAngle = 1025,
  kAnglePlaces = 1026,
  kShowsAngleTrailingZeros = 1027,
  kSecondaryAccuracy = 1029,
  kShowsSecondaryTrailingZeros = 1033,
  kShowsTrailingZeros = 1039,
  kPrimaryUnits = 1048,  // the labels of the units are also the properties 1049 to 1052
  kSecondaryUnits = 1053,
  kHasOwnUnits = 1054,
  kHasStartValue = 1056,
  kStartValue = 1057,
  kIsOrdinate = 1065,
  kPrimaryFormat = 1066,
  kSmallPrimaryFormat = 1067,  // the small ones are for values below the threshold
  kSecondaryFormat = 1068,
  kSmallSecondaryFormat = 1069,
  kSmallPrimaryDisplay = 1070,
  kSmallSecondaryDisplay = 1071,
  kDecimalFormat = 1072,
  kLabelLineFormat = 1077,

  // Tolerances.
  kToleranceLower = 901,
  kShowsLimits = 902,
  kHasTolerance = 903,
  kHasTwoTolerances = 904,
  kToleranceInlineMargin = 905,
  kToleranceTextScale = 906,
  kToleranceLift = 908,
  kToleranceUpper = 909,
  kToleranceAccuracy = 910,
  kSecondaryToleranceAccuracy = 911,
};
}  // namespace dimprop

class DimPropertyReader {
 public:
  static constexpr bool kReads = true;
  // The template is the kind of dimension that the flags are for.
  explicit DimPropertyReader(const DimensionStyle& style, std::uint32_t templateNumber = 0)
      : m_style(style), m_template(templateNumber) {}
  void useTemplate(std::uint32_t number) { m_template = number; }
  bool isSound() const { return m_isSound; }  // every real was a number; one that is not leaves its field alone

  void operator()(DimStyleProp number, KyString& field) { field = m_style.GetStringProp(number); }
  void operator()(DimStyleProp number, bool& field) { field = m_style.GetBooleanProp(number); }
  void operator()(DimStyleProp number, double& field, double unit = 1.0) {
    const double value = m_style.GetDoubleProp(number) * unit;
    m_isSound &= std::isfinite(value);
    if (std::isfinite(value)) field = value;
  }
  template <std::integral Integer>
  void operator()(DimStyleProp number, Integer& field, int bits = 32) {
    field = static_cast<Integer>(lowBits(m_style.GetIntegerProp(number), bits));
  }
  // A value that the field keeps in a way of its own.
  template <class Field, std::invocable<std::int32_t> Keep>
  void operator()(DimStyleProp number, Field& field, Keep keep) {
    field = keep(m_style.GetIntegerProp(number));
  }
  template <class Field>
  void templateFlag(DimStyleProp number, Field& field, int bits = 32) {
    field = static_cast<Field>(lowBits(m_style.GetTemplateFlagProp(m_template, number), bits));
  }
  template <class Field, std::invocable<std::uint16_t> Keep>
  void templateFlag(DimStyleProp number, Field& field, Keep keep) {
    field = static_cast<Field>(keep(m_style.GetTemplateFlagProp(m_template, number)));
  }
  void units(DimStyleProp number, DimUnit& master, DimUnit& sub) {
    UnitDefinition first, second;
    m_style.GetUnitsProp(first, second, number);
    master = DimUnit::fromDgn(first);
    sub = DimUnit::fromDgn(second);
  }
  // What only some have. Null: this one has not.
  template <class Block>
  Block* block(std::optional<Block>& block, bool isInFile = true) {
    return isInFile ? &block.emplace() : nullptr;
  }

 private:
  static std::int32_t lowBits(std::int32_t value, int bits) { return bits < 32 ? value & ((1 << bits) - 1) : value; }

  const DimensionStyle& m_style;
  std::uint32_t m_template;
  bool m_isSound = true;
};

class DimPropertyWriter {
 public:
  static constexpr bool kReads = false;
  explicit DimPropertyWriter(DimensionStyle& style, std::uint32_t templateNumber = 0)
      : m_style(style), m_template(templateNumber) {}
  void useTemplate(std::uint32_t number) { m_template = number; }

  void operator()(DimStyleProp number, const KyString& field) { m_style.SetStringProp(field, number); }
  void operator()(DimStyleProp number, double field, double unit = 1.0) { m_style.SetDoubleProp(field / unit, number); }
  template <std::integral Integer>
  void operator()(DimStyleProp number, Integer field, auto...) {
    m_style.SetIntegerProp(static_cast<std::int32_t>(field), number);
  }
  void templateFlag(DimStyleProp number, std::uint16_t field, auto...) {
    m_style.SetTemplateFlagProp(field, m_template, number);
  }
  void units(DimStyleProp number, const DimUnit& master, const DimUnit& sub) {
    m_style.SetUnitsProp(master.toDgn(), sub.toDgn(), number);
  }
  template <class Block>
  Block* block(std::optional<Block>& block, bool = true) {
    return block ? &*block : nullptr;
  }

 private:
  DimensionStyle& m_style;
  std::uint32_t m_template;
};

template <class Io>
void dimValueFormat(Io& io, DimStyleProp number, DimValueFormat& format) {  // an unknown one changes nothing
  auto value = static_cast<std::uint32_t>(format);
  io(number, value);
  if (value <= static_cast<std::uint32_t>(DimValueFormat::MasterLabelDashSubLabel)) {
    format = static_cast<DimValueFormat>(value);
  }
}
