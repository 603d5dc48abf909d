// A dimension style's record against the numbered properties of the DGN library: one list, which reading and writing
// walk. Values only change their form here, never their unit.
#include <cmath>
#include <limits>

#include "v8/dimstyle/dim_property_io.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/file/database.h"
#include "v8/text/font.h"
#include "v8/text/text_style.h"

namespace {

constexpr DimStyleProp kDescription = 305, kName = 306, kLevel = 502;

// How a value of the file becomes that of the record, where it is not simply cut to the field's type.
bool isOne(std::int32_t value) { return value == 1; }
std::uint8_t decimalFormat(std::int32_t value) { return value == 2 ? 2 : value > 0; }

// Whole numbers that the library has as reals.
template <class Io>
void wholeNumber(Io& io, DimStyleProp number, std::uint32_t& field) {
  double value = field;
  io(number, value);
  field = value >= 0.0 && value <= std::numeric_limits<std::uint32_t>::max() ? static_cast<std::uint32_t>(value) : 0;
}

// Cell, character, font and kind have numbers in a row.
template <class Io>
void symbol(Io& io, DimStyleProp first, DimSymbol& symbol, int kindBits) {
  io(first, symbol.cellName);
  io(first + 1, symbol.character);
  io(first + 2, symbol.font);
  io(first + 3, symbol.type, kindBits);
}

template <class Io>
void lineProperties(Io& io, DimStyleRecord& s) {
  io(201, s.extensionLineColor);
  io(202, s.extensionExtend);
  io(203, s.joinWhenTextOutside);
  io(205, s.extensionLineStyle);
  io(206, s.extensionOffset);
  io(207, s.extensionLineColorOverride);
  io(208, s.extensionLineStyleOverride);
  io(209, s.extensionLineWeightOverride);
  io(211, s.extensionLinesOn);
  io(212, s.extensionLineWeight);
  io(301, s.generalOption301, 2);
  io(302, s.centerSize);
  io(303, s.dimLineColor);
  io(308, s.generalFlag308);
  io(309, s.dimLineStyle);
  io(310, s.dimLineColorOverride);
  io(311, s.dimLineStyleOverride);
  io(312, s.dimLineWeightOverride);
  io(313, s.general313, 2);
  io(314, s.generalFlag314);
  io(317, s.stackOffset);
  io(318, s.dimLineWeight);
}

template <class Io>
void symbolProperties(Io& io, DimStyleRecord& s) {
  io(601, s.symbolChar601);
  io(602, s.symbolFont602);
  io(603, s.symbol603, 4);
  io(604, s.secondaryPrefixChar);
  io(605, s.secondarySuffixChar);
  io(606, s.prefixChar);
  io(607, s.suffixChar);
  io(608, s.symbolChar608);
  io(609, s.symbol609, 4);
  symbol(io, 611, s.prefixSymbol, 4);
  symbol(io, 616, s.suffixSymbol, 4);
  io(620, s.tolerancePrefixChar620);
  io(621, s.toleranceSuffixChar621);
  io(622, s.primaryPrefixChar);
  io(623, s.primarySuffixChar);
  symbol(io, 701, s.arrow, 2);
  symbol(io, 706, s.dot, 2);
  io(711, s.terminatorHeight);
  io(715, s.terminatorValue715);
  symbol(io, 721, s.origin, 2);
  io(725, s.terminatorFlag725);
  io(726, s.terminatorFlag726);
  io(727, s.terminatorFlag727);
  io(729, s.arrowheadType, 2);
  symbol(io, 730, s.stroke, 2);
  io(735, s.terminatorWidth);
  io(738, s.noteTerminatorCellName);
  io(741, s.terminatorFlag741);
}

template <class Io>
void textProperties(Io& io, DimStyleRecord& s) {
  io(101, s.textMoveFlag101);
  io(102, s.textMoveFlag102);
  io(103, s.textMoveLeader);
  io(105, s.textMoveFlag105);
  io(110, s.textMoveSet, isOne);
  io(307, s.textFont);
  io(401, s.placement401, 4);
  io(402, s.placement402, 2);
  io(403, s.placementFlag403);
  io(503, s.placementFlag503);
  io(504, s.placementOption504, 2);
  io(505, s.placementFlag505);
  io(716, s.textInside, 2);
  io(802, s.textFlag802);
  io(803, s.textBoxed);
  io(804, s.textFlag804);
  io(805, s.textColor);
  io(808, s.textFontOverride);
  io(809, s.textHeight);
  io(810, s.textHorizontal);
  io(811, s.textWidthFactor811);
  io(812, s.textJustification, 2);
  io(816, s.textColorOverride);
  io(817, s.textHeightOverride);
  io(818, s.textWeightOverride);
  io(819, s.textWidthOverride);
  io(822, s.textFlag822);
  io(824, s.textMargin);
  io(825, s.textWeight);
  io(826, s.textWidth);
  io(834, s.textFlag834);
  io(839, s.value839Nonzero);
}

template <class Io>
void valueProperties(Io& io, DimStyleRecord& s) {
  io(304, s.scaleFactor);
  io(806, s.decimalComma);
  io(813, s.showLeadingZero);
  io(820, s.secondaryShowLeadingZero);
  io(821, s.secondaryUnitsOn);
  io(830, s.archUnitsFlag830);
  io(831, s.fractionFormat, 2);
  io(833, s.archUnitsFlag833);
  io(1001, s.primaryAccuracy);
  io(1002, s.accuracy1002);
  io(1003, s.valueFlag1003);
  io(1004, s.accuracy1004);
  io(1005, s.valueFlag1005);
  wholeNumber(io, 1013, s.value1013);
  wholeNumber(io, 1021, s.value1021);
  io(1023, s.angleMode);
  io(1024, s.angleShowLeadingZero);
  io(1025, s.angleFormatOn);
  std::int32_t anglePrecision = s.anglePrecision - 1;
  io(1026, anglePrecision);
  s.anglePrecision = static_cast<std::uint8_t>(anglePrecision + 1);
  io(1027, s.angleShowTrailingZeros);
  io(1029, s.secondaryAccuracy);
  io(1033, s.secondaryShowTrailingZeros);
  io(1039, s.showTrailingZeros);
  io.units(1048, s.primaryMasterUnit, s.primarySubUnit);  // their labels are also the properties 1049 to 1052
  io.units(1053, s.secondaryMasterUnit, s.secondarySubUnit);
  io(1054, s.useStyleUnits);
  dimValueFormat(io, 1066, s.primaryFormat);
  dimValueFormat(io, 1068, s.secondaryFormat);
  io(1070, s.value1070, 2);
  io(1071, s.value1071, 2);
  io(1072, s.decimalFormat, decimalFormat);
}

template <class Io>
void toleranceProperties(Io& io, DimStyleRecord& s) {
  io(829, s.toleranceJust, 2);
  io(901, s.toleranceLower);
  io(902, s.toleranceAsLimits);
  io(903, s.toleranceOn);
  io(904, s.toleranceTwoValues);
  io(905, s.tolerance905);
  io(906, s.toleranceTextScale);
  io(907, s.tolerance907);
  io(908, s.tolerance908);
  io(909, s.toleranceUpper);
  io(912, s.toleranceFlag912);
  dimValueFormat(io, 1067, s.primaryToleranceFormat);
  dimValueFormat(io, 1069, s.secondaryToleranceFormat);
}

// A flag that the template's layout does not hold is not read, and is written as it was at first.
template <class Io>
void dimTemplateFlags(Io& io, DimStyleTemplate& flags) {
  const auto ifHeld = [&](bool isHeld, DimStyleProp number, std::uint8_t& field, auto keep) {
    std::uint8_t value = field;
    io.templateFlag(number, value, keep);
    if (isHeld) field = value;
  };
  const auto isSet = [](std::uint16_t value) { return value != 0; };
  const auto oneOrTwo = [](std::uint16_t value) { return value <= 2 ? value : 0; };
  const bool isA = !flags.usesLayoutB;
  io.templateFlag(710, flags.flag710, isA ? 3 : 8);
  ifHeld(isA, 713, flags.leftTerminator, 3);
  ifHeld(isA, 728, flags.rightTerminator, 3);
  ifHeld(isA, 712, flags.flag712, 3);
  ifHeld(isA, 213, flags.flag213, isSet);
  ifHeld(!isA, 315, flags.centerMark, isSet);
  io.templateFlag(610, flags.flag610, 3);
  io.templateFlag(316, flags.flag316, isSet);
  io.templateFlag(615, flags.flag615, 3);
  io.templateFlag(801, flags.flag801, 1);
  io.templateFlag(204, flags.leftExtensionLine, isSet);
  io.templateFlag(210, flags.rightExtensionLine, isSet);
  io.templateFlag(836, flags.flag836, oneOrTwo);
}

template <class Io>
void noteProperties(Io& io, DimStyleOptions& notes, bool& textInline) {
  io(108, notes.value108);
  io(404, notes.value404);
  io(405, notes.flag405);
  io(406, notes.value406);
  io(407, notes.value407);
  io(408, notes.value408);
  io(409, notes.value409);
  io(410, notes.value410);
  io(411, notes.value411);
  io(412, notes.flag412);
  io(413, notes.value413);
  io(736, notes.noteTerminator);
  io(737, notes.noteTerminatorMode);
  io(832, notes.value832);
  io(837, notes.value837);
  io(1055, notes.flag1055);
  io(1056, notes.flag1056);
  io(1077, notes.value1077);
  std::int32_t textPlace = textInline ? 0 : notes.textAboveCode + 1;
  io(835, textPlace);
  if constexpr (Io::kReads) {
    textInline = textPlace == 0;
    notes.textAboveCode = textInline ? 0 : static_cast<std::uint8_t>(textPlace - 1);
  }
}

template <class Io>
void extraProperties(Io& io, DimStyleSettings& extras, bool& textInline) {
  io(506, extras.useScale);
  io(507, extras.scale);
  io(739, extras.noteTerminatorChar);
  io(740, extras.noteTerminatorFont);
  io(1057, extras.value1057);
  if (extras.noteSettings) noteProperties(io, *extras.noteSettings, textInline);
}

template <class Io>
void properties(Io& io, DimStyleRecord& s) {
  lineProperties(io, s);
  symbolProperties(io, s);
  textProperties(io, s);
  valueProperties(io, s);
  toleranceProperties(io, s);
  for (std::uint32_t index = 0; index < kDimTemplateCount; ++index) {
    DimStyleTemplate flags = s.getTemplate(index);
    io.useTemplate(index + 1);
    dimTemplateFlags(io, flags);
    if constexpr (Io::kReads) s.templates[index] = flags;
  }
  if (s.extras) extraProperties(io, *s.extras, s.textInline);
}

// What the record has no field for.
void writeFixedProperties(DimensionStyle& style, const DimStyleRecord& record) {
  for (DimStyleProp number : {742, 743, 744, 745, 1042, 1043, 1044, 1061, 1062, 1063, 1078, 1079, 1080, 1081, 1085}) {
    style.SetBooleanProp(true, number);
  }
  for (DimStyleProp number : {106, 109, 501, 815, 1012, 1020, 1028, 1035, 1041, 1045, 1065}) {
    style.SetBooleanProp(false, number);
  }
  style.SetDoubleProp(0.0, 107);
  style.SetIntegerProp(0, 1082);
  style.SetAccuracyProp(record.primaryAccuracy, 910);  // tolerances are as accurate as their values
  style.SetAccuracyProp(record.secondaryAccuracy, 911);
}

}  // namespace

void copySettingsFromStyle(DimStyleSettings& settings, bool& textInline, const DimensionStyle& style) {
  DimPropertyReader reader(style);
  extraProperties(reader, settings, textInline);
}

void copySettingsToStyle(DimStyleSettings settings, bool textInline, DimensionStyle& style) {
  DimPropertyWriter writer(style);
  extraProperties(writer, settings, textInline);
}

Status MsDimStyle::readFromDgn(const DimensionStyle& style, const MsDatabase& file) {
  setDgnElementId(style.GetID());
  if (const auto textStyle = style.GetTextStyleProp()) {
    const MsTextStyles* textStyles = file.getTextStyleHeader();
    if (!textStyles) return Status::MissingEntry;
    if (const MsTextStyle* entry = textStyles->findByElementId(textStyle->GetID())) {
      textStyleNumber = entry->getStyleNumber();
    }
  }
  setName(style.GetStringProp(kName));
  setDwgName(style.GetStringProp(kDescription));
  levelId = style.GetLevelProp(kLevel);
  makeNoteSettings();
  DimPropertyReader reader(style);
  properties(reader, *this);
  return Status::Ok;
}

Status MsDimStyle::writeToDgn(DgnFile& target, const MsDatabase& file) {
  const auto style = DimensionStyle::Create(getName(), target);
  if (!style || failed(style->Add())) return Status::DgnLibraryFailed;
  if (textStyleNumber != 0) {
    const MsTextStyles* textStyles = file.getTextStyleHeader();
    if (!textStyles) return Status::MissingObject;
    const MsTextStyle* entry = textStyles->findByStyleNumber(textStyleNumber);
    if (const auto textStyle = entry ? DgnTextStyle::GetByID(entry->getDgnElementId(), target) : nullptr) {
      style->SetTextStyleProp(*textStyle);
    }
  }
  style->SetStringProp(getDwgName(), kDescription);
  DimPropertyWriter writer(*style);
  properties(writer, *this);
  writeFixedProperties(*style, *this);
  if (MsFonts* fonts = file.getFontHeader(); fonts && textFont)
    style->SetFontProp(fonts->getNumberInFile(textFont), 307);
  if (failed(style->Replace())) return Status::DgnLibraryFailed;
  setDgnElementId(style->GetID());
  if (isActiveStyle) DimensionStyle::ReplaceSettings(*style, target);
  return Status::Ok;
}
