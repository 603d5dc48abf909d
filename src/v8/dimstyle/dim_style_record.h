// Every setting of a dimension style, as a design file has it: lengths in UORs, "relative" ones in text heights;
// colours, weights, line styles and fonts by their numbers. A number in a name is that of the DGN library's property,
// whose own name in dimprop tells what is known of it; one without a name there is only carried.
#pragma once

#include <array>
#include <cstdint>

#include "common/dimensions/dimension_formats.h"
#include "core/design/model_settings_base.h"
#include "v8/dimstyle/dim_style_extras.h"

// The flags of one kind of dimension. Radii and diameters (layout B) have no terminators of their own here, the other
// kinds (layout A) no centre mark.
struct DimStyleTemplate {
  std::uint8_t outerTerminator = 0;  // where a chain begins; of layout B how the line runs through the circle
  std::uint8_t firstTerminator = dimterminator::kArrow;
  std::uint8_t secondTerminator = dimterminator::kArrow;
  std::uint8_t jointTerminator = 0;  // where two dimensions of a chain meet
  std::uint8_t prefixSign = 0;       // see dimSymbolText
  std::uint8_t flag316 = 0;          // stacked
  std::uint8_t suffixSign = 0;
  std::uint8_t flag801 = 0;  // with the sign of an arc
  std::uint8_t leftExtensionLine = 0;
  std::uint8_t rightExtensionLine = 0;
  std::uint8_t flag836 = 0;  // 0, 1 or 2
  std::uint8_t centerMark = 0;
  std::uint8_t flag213 = 0;
  bool usesLayoutB = false;
  bool operator==(const DimStyleTemplate&) const = default;
};

constexpr std::size_t kDimTemplateCount = 18;
using DimStyleTemplates = std::array<DimStyleTemplate, kDimTemplateCount>;  // template 1 first
DimStyleTemplates defaultDimTemplates();

// A terminator, or a symbol beside the value: the usual one (kind 0), a character (1) or a cell (2).
struct DimSymbol {
  std::uint8_t type = 0;
  std::uint16_t character = 0;
  std::uint32_t font = 0;
  KyString cellName{};
  bool isCell() const { return type == dimterminator::kKindCell; }
};

struct UnitDefinition;

struct DimUnit {
  std::uint32_t code = unitsystem::kMetric;  // system * 8 + base
  double numerator = 1.0;
  double denominator = 1.0;
  KyString label{};
  double ratio() const { return unitRatio(numerator, denominator); }  // metres

  static DimUnit masterOf(const MsModelSettingsBase& model);
  static DimUnit subOf(const MsModelSettingsBase& model);
  static DimUnit foot() { return {unitsystem::kEnglish, 10000.0, 3048.0, L"'"}; }
  static DimUnit inch() { return {unitsystem::kEnglish, 10000.0, 254.0, L"\""}; }
  DimUnit dividedBy(double factor) const;  // without a label; as it is for a factor of 0
  static DimUnit fromDgn(const UnitDefinition& unit);
  UnitDefinition toDgn() const;
};

struct DimUnitBlock {
  DimUnit master;
  DimUnit sub;
};

// Which units a value shows, and whether with labels.
enum class DimValueFormat : std::uint8_t {
  Master,
  MasterLabel,
  Sub,
  SubLabel,
  MasterDashSub,
  MasterLabelSubLabel,
  MasterLabelDashSubLabel,
};
constexpr bool showsSubUnitsOnly(DimValueFormat format) {
  return format == DimValueFormat::Sub || format == DimValueFormat::SubLabel;
}
constexpr bool showsBothUnits(DimValueFormat format) { return format >= DimValueFormat::MasterDashSub; }

struct DimStyleRecord {
  static constexpr double kDefaultTextHeight = 2500.0;
  static constexpr std::uint8_t kFourPlaces = 0x88;
  static constexpr std::uint8_t kDecimalOfSystem = 2;  // of decimalFormat

  std::uint32_t styleNumber = 0;      // unique in its table; 0 until it is added
  std::uint32_t textStyleNumber = 0;  // 0: none
  std::uint32_t levelId = 0;

  // ---- The dimension line.
  bool dimLineColorOverride = false;
  bool dimLineStyleOverride = false;
  bool dimLineWeightOverride = false;
  std::uint32_t dimLineColor = 0;
  std::int32_t dimLineStyle = 0;
  std::uint32_t dimLineWeight = 0;
  double stackOffset = 0.0;
  double centerSize = 0.0;
  bool joinWhenTextOutside = false;
  std::uint8_t alignment = 0;  // the plane: 0 that of the view, 2 its own
  std::uint8_t general313 = 3;
  bool generalFlag308 = false;
  bool generalFlag314 = false;

  // ---- The extension lines.
  bool extensionLinesOn = true;
  bool extensionLineColorOverride = false;
  bool extensionLineStyleOverride = false;
  bool extensionLineWeightOverride = false;
  std::uint32_t extensionLineColor = 0;
  std::int32_t extensionLineStyle = 0;
  std::uint32_t extensionLineWeight = 0;
  double extensionOffset = 0.5;  // relative; negative: lines of that fixed length
  double extensionExtend = 0.5;  // relative

  // ---- The text and its place.
  double textHeight = kDefaultTextHeight;
  double textWidth = kDefaultTextHeight;
  double textMargin = 0.5;    // relative; from the line to a text above it
  double inlineMargin = 0.5;  // relative; beside a text in the line
  std::uint32_t textColor = 0;
  std::uint32_t textWeight = 0;
  std::uint32_t textFont = 0;
  bool textColorOverride = false;
  bool textWeightOverride = false;
  bool textFontOverride = false;
  bool textHeightOverride = false;
  bool textWidthOverride = false;
  bool textInline = false;  // in the dimension line, not above it
  bool textHorizontal = false;
  bool textBoxed = false;
  std::uint8_t textJustification = 2;  // 1 at the first extension line, 2 centred, 3 at the second, 0 none
  std::uint8_t arrowOrientation = arrowplace::kUsual;
  bool isTextMoved = false;  // the next four count
  std::uint8_t movedTextLeader = 0;
  std::uint8_t movedTextAlignment = 0;
  std::uint8_t movedTextTerminator = 0;  // of its leader
  bool movedTextElbow = false;           // its leader has one
  bool textFlag802 = false;
  bool textFlag804 = false;
  bool textFlag822 = false;
  bool textFlag834 = false;
  bool value839Nonzero = false;
  std::uint8_t noteFrame = 0;
  std::uint8_t placement402 = 0;
  bool placementFlag403 = true;
  bool placementFlag503 = false;
  std::uint8_t placementOption504 = 0;
  bool placementFlag505 = false;

  // ---- The value.
  double scaleFactor = 1.0;
  bool useStyleUnits = false;  // in place of the model's
  DimUnit primaryMasterUnit{.denominator = 12.0, .label = L"mu"};
  DimUnit primarySubUnit{.label = L"su"};
  DimValueFormat primaryFormat = DimValueFormat::Master;
  std::uint8_t primaryAccuracy = kFourPlaces;
  bool showLeadingZero = true;
  bool showTrailingZeros = false;
  bool decimalComma = false;
  std::uint8_t decimalFormat = 0;  // 0, 1 or 2
  std::uint8_t fractionFormat = 0;
  std::uint8_t fractionAlignment = 0;  // of stacked tolerances too
  bool hasUnstackedFractions = false;  // fractions leave the line of the value
  bool archUnitsFlag833 = false;
  std::uint8_t accuracy1002 = 0;
  bool valueFlag1003 = false;
  std::uint32_t primaryThreshold = 0;  // values below it are small
  std::uint8_t smallPrimaryDisplay = 1;
  DimValueFormat smallPrimaryFormat = DimValueFormat::Master;

  // ---- The same value in other units.
  bool secondaryUnitsOn = false;
  DimUnit secondaryMasterUnit{.denominator = 12.0};
  DimUnit secondarySubUnit;
  DimValueFormat secondaryFormat = DimValueFormat::Master;
  std::uint8_t secondaryAccuracy = kFourPlaces;
  bool secondaryShowLeadingZero = false;
  bool secondaryShowTrailingZeros = false;
  std::uint8_t accuracy1004 = 0;
  bool valueFlag1005 = false;
  std::uint32_t secondaryThreshold = 0;  // likewise
  std::uint8_t smallSecondaryDisplay = 1;
  DimValueFormat smallSecondaryFormat = DimValueFormat::Master;

  // ---- Angles.
  bool angleFormatOn = true;
  std::uint8_t angleMode = 0;
  std::uint8_t anglePrecision = 0;  // the file's value and one
  bool angleShowLeadingZero = false;
  bool angleShowTrailingZeros = false;

  // ---- Tolerances.
  bool toleranceOn = false;
  bool toleranceAsLimits = false;
  bool toleranceTwoValues = false;
  double toleranceLower = 0.0;
  double toleranceUpper = 0.0;
  double toleranceTextScale = 1.0;
  std::uint8_t toleranceAccuracy = kFourPlaces;
  std::uint8_t secondaryToleranceAccuracy = kFourPlaces;
  double toleranceInlineMargin = 0.5;  // relative
  double tolerance907 = 0.5;
  double toleranceLift = 0.5;  // relative; above the line
  bool toleranceFlag912 = false;

  // ---- Around the value. 0: no character.
  std::uint16_t prefixChar = 0;
  std::uint16_t suffixChar = 0;
  std::uint16_t primaryPrefixChar = 0;  // these two in their place beside a secondary value
  std::uint16_t primarySuffixChar = 0;
  std::uint16_t secondaryPrefixChar = 0;
  std::uint16_t secondarySuffixChar = 0;
  std::uint16_t tolerancePrefixChar = 0;  // around a tolerance
  std::uint16_t toleranceSuffixChar = 0;
  DimSymbol prefixSymbol;
  DimSymbol suffixSymbol;
  std::uint8_t diameterKind = 0;  // the sign of diameters: its kind, character and font
  std::uint16_t diameterCharacter = 0;
  std::uint32_t diameterFont = dimterminator::kSymbolFont;
  std::uint8_t symbol609 = 0;
  std::uint32_t symbolChar608 = 0;

  // ---- Terminators.
  DimSymbol arrow{.font = dimterminator::kSymbolFont};
  DimSymbol stroke{.font = dimterminator::kSymbolFont};
  DimSymbol origin{.font = dimterminator::kSymbolFont};
  DimSymbol dot;
  KyString noteTerminatorCellName;
  std::uint8_t arrowheadForm = 2;  // 0 open, 1 closed, 2 filled
  double terminatorHeight = 0.5;   // relative
  double terminatorWidth = 1.0;    // relative
  double terminatorValue715 = 3.5;
  bool terminatorFlag725 = false;
  bool terminatorFlag726 = false;
  bool terminatorFlag727 = false;
  bool terminatorFlag741 = false;

  DimStyleTemplates templates = defaultDimTemplates();
  std::array<std::uint32_t, kDimTemplateCount> templateWords{};  // as the restore record had them
  bool restoreRecordLoaded = false;                              // the words count, not the templates
  std::optional<DimStyleExtras> extras;

  DimStyleTemplate getTemplate(std::size_t index) const;       // from the words where these count
  const DimSymbol* findTerminator(std::uint8_t number) const;  // null for none
  // The first and the second extension line: both where lines are left out, and the template has them all the same.
  std::pair<bool, bool> areExtensionLinesHidden() const;
  DimAffixes getPrimaryAffixes() const;
  DimAffixes getSecondaryAffixes() const;
  const DimNoteSettings* findNoteSettings() const;
  DimNoteSettings& makeNoteSettings();  // with the extras, where they are missing
};

std::uint32_t packDimTemplate(const DimStyleTemplate& flags);
DimStyleTemplate unpackDimTemplate(std::uint32_t word, bool usesLayoutB);
