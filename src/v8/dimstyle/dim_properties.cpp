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

using namespace dimprop;

// How a value of the file becomes that of the record, where it is not simply cut to the field's type.
bool isOne(std::int32_t value) { return value == 1; }
// 0 and less give 0, 2 stays 2, and other positive numbers give 1: 5 becomes 1, not a third
// format.
std::uint8_t decimalFormat(std::int32_t value) { return value == 2 ? 2 : value > 0; }

// Whole numbers that the library has as reals.
template <class Io>
void wholeNumber(Io& io, DimStyleProp number, std::uint32_t& field) {
  // Starts from the field, so that writing passes it on and a real that the reader refuses leaves
  // it as it was.
  double value = field;
  io(number, value);
  // The range is tested before the cast, which is undefined for a value that does not fit: 2.7
  // becomes 2, -1 becomes 0. When writing, the field gets its own value back, as a double holds
  // each 32-bit number exactly.
  field = value >= 0.0 && value <= std::numeric_limits<std::uint32_t>::max() ? static_cast<std::uint32_t>(value) : 0;
}

// Four properties in a row from the first number: for kPrefixSymbol the cell is 611, the character
// 612, the font 613 and the kind 614. kindBits is how much of the kind is kept when reading.
template <class Io>
void symbol(Io& io, DimStyleProp first, DimSymbol& symbol, int kindBits) {
  io(first, symbol.cellName);
  io(first + 1, symbol.character);
  io(first + 2, symbol.font);
  io(first + 3, symbol.type, kindBits);
}

// In this list and those below, the type of the field picks the overload of io and with it the
// call to the library, so another type in the record changes how the property is read or written.
// A number as third argument is the count of low bits that the reader keeps; the writer ignores
// it.
template <class Io>
void lineProperties(Io& io, DimStyleRecord& s) {
  io(kExtensionColor, s.extensionLineColor);
  io(kExtensionBeyond, s.extensionExtend);
  io(kJoinsWhenTextOutside, s.joinWhenTextOutside);
  io(kExtensionLineStyle, s.extensionLineStyle);
  io(kExtensionOffset, s.extensionOffset);
  io(kHasExtensionColor, s.extensionLineColorOverride);
  io(kHasExtensionLineStyle, s.extensionLineStyleOverride);
  io(kHasExtensionWeight, s.extensionLineWeightOverride);
  io(kHasExtensionLines, s.extensionLinesOn);
  io(kExtensionWeight, s.extensionLineWeight);
  // Two bits leave 0 to 3: a 5 in the file is read as 5 & 3 = 1.
  io(kAlignment, s.alignment, 2);
  io(kCentreSize, s.centerSize);
  io(kLineColor, s.dimLineColor);
  io(308, s.generalFlag308);
  io(kLineStyle, s.dimLineStyle);
  io(kHasLineColor, s.dimLineColorOverride);
  io(kHasLineStyle, s.dimLineStyleOverride);
  io(kHasLineWeight, s.dimLineWeightOverride);
  io(313, s.general313, 2);
  io(314, s.generalFlag314);
  io(kStackOffset, s.stackOffset);
  io(kLineWeight, s.dimLineWeight);
}

template <class Io>
void symbolProperties(Io& io, DimStyleRecord& s) {
  io(kDiameterCharacter, s.diameterCharacter);
  io(kDiameterFont, s.diameterFont);
  io(kDiameterKind, s.diameterKind, 4);
  io(kSecondaryPrefix, s.secondaryPrefixChar);
  io(kSecondarySuffix, s.secondarySuffixChar);
  io(kPrefix, s.prefixChar);
  io(kSuffix, s.suffixChar);
  io(608, s.symbolChar608);
  io(609, s.symbol609, 4);
  symbol(io, kPrefixSymbol, s.prefixSymbol, 4);
  symbol(io, kSuffixSymbol, s.suffixSymbol, 4);
  io(kTolerancePrefix, s.tolerancePrefixChar);
  io(kToleranceSuffix, s.toleranceSuffixChar);
  io(kPrimaryPrefix, s.primaryPrefixChar);
  io(kPrimarySuffix, s.primarySuffixChar);
  symbol(io, kArrowSymbol, s.arrow, 2);
  symbol(io, kDotSymbol, s.dot, 2);
  io(kTerminatorHeight, s.terminatorHeight);
  io(715, s.terminatorValue715);
  symbol(io, kOriginSymbol, s.origin, 2);
  io(725, s.terminatorFlag725);
  io(726, s.terminatorFlag726);
  io(727, s.terminatorFlag727);
  io(kArrowheadForm, s.arrowheadForm, 2);
  symbol(io, kStrokeSymbol, s.stroke, 2);
  io(kTerminatorWidth, s.terminatorWidth);
  io(kNoteTerminatorCell, s.noteTerminatorCellName);
  io(741, s.terminatorFlag741);
}

template <class Io>
void textProperties(Io& io, DimStyleRecord& s) {
  io(kMovedTextAlignment, s.movedTextAlignment);
  io(kMovedTextTerminator, s.movedTextTerminator);
  io(kMovedTextLeader, s.movedTextLeader);
  io(kMovedTextElbow, s.movedTextElbow);
  // Only a 1 is read as moved; another nonzero number is not. The writer passes over isOne and
  // puts the flag as 0 or 1.
  io(kIsTextMoved, s.isTextMoved, isOne);
  io(kTextFont, s.textFont);
  io(kNoteFrame, s.noteFrame, 4);
  io(402, s.placement402, 2);
  io(403, s.placementFlag403);
  io(503, s.placementFlag503);
  io(504, s.placementOption504, 2);
  io(505, s.placementFlag505);
  io(kArrowOrientation, s.arrowOrientation, 2);
  io(802, s.textFlag802);
  io(kIsTextBoxed, s.textBoxed);
  io(804, s.textFlag804);
  io(kTextColor, s.textColor);
  io(kHasTextFont, s.textFontOverride);
  io(kTextHeight, s.textHeight);
  io(kIsTextHorizontal, s.textHorizontal);
  io(kInlineMargin, s.inlineMargin);
  io(kTextJustification, s.textJustification, 2);
  io(kHasTextColor, s.textColorOverride);
  io(kHasTextHeight, s.textHeightOverride);
  io(kHasTextWeight, s.textWeightOverride);
  io(kHasTextWidth, s.textWidthOverride);
  io(822, s.textFlag822);
  io(kTextLift, s.textMargin);
  io(kTextWeight, s.textWeight);
  io(kTextWidth, s.textWidth);
  io(834, s.textFlag834);
  io(839, s.value839Nonzero);
}

template <class Io>
void valueProperties(Io& io, DimStyleRecord& s) {
  io(kLinearScale, s.scaleFactor);
  io(kHasDecimalComma, s.decimalComma);
  io(kShowsLeadingZero, s.showLeadingZero);
  io(kShowsSecondaryLeadingZero, s.secondaryShowLeadingZero);
  io(kHasSecondaryUnits, s.secondaryUnitsOn);
  io(kHasStackedFractions, s.hasUnstackedFractions);
  io(kFractionFormat, s.fractionFormat, 2);
  io(833, s.archUnitsFlag833);
  io(kPrimaryAccuracy, s.primaryAccuracy);
  io(1002, s.accuracy1002);
  io(1003, s.valueFlag1003);
  io(1004, s.accuracy1004);
  io(1005, s.valueFlag1005);
  wholeNumber(io, kSecondaryThreshold, s.secondaryThreshold);
  wholeNumber(io, kPrimaryThreshold, s.primaryThreshold);
  io(kAngleMode, s.angleMode);
  io(kShowsAngleLeadingZero, s.angleShowLeadingZero);
  io(kMeasuresAngle, s.angleFormatOn);
  // The record counts one higher than the library: 3 in the file is 4 in the record, and a 0 in
  // the record is written as -1. The signed local is what can hold that -1.
  std::int32_t anglePrecision = s.anglePrecision - 1;
  io(kAnglePlaces, anglePrecision);
  // Runs both ways; after writing it only restores the value that the field had.
  s.anglePrecision = static_cast<std::uint8_t>(anglePrecision + 1);
  io(kShowsAngleTrailingZeros, s.angleShowTrailingZeros);
  io(kSecondaryAccuracy, s.secondaryAccuracy);
  io(kShowsSecondaryTrailingZeros, s.secondaryShowTrailingZeros);
  io(kShowsTrailingZeros, s.showTrailingZeros);
  // One property number stands for both units, so the master and the sub unit are read and written
  // together.
  io.units(kPrimaryUnits, s.primaryMasterUnit, s.primarySubUnit);
  io.units(kSecondaryUnits, s.secondaryMasterUnit, s.secondarySubUnit);
  io(kHasOwnUnits, s.useStyleUnits);
  dimValueFormat(io, kPrimaryFormat, s.primaryFormat);
  dimValueFormat(io, kSecondaryFormat, s.secondaryFormat);
  io(kSmallPrimaryDisplay, s.smallPrimaryDisplay, 2);
  io(kSmallSecondaryDisplay, s.smallSecondaryDisplay, 2);
  // The function is for reading alone; the writer puts the field as it is.
  io(kDecimalFormat, s.decimalFormat, decimalFormat);
}

template <class Io>
void toleranceProperties(Io& io, DimStyleRecord& s) {
  io(kFractionAlignment, s.fractionAlignment, 2);
  io(kToleranceLower, s.toleranceLower);
  io(kShowsLimits, s.toleranceAsLimits);
  io(kHasTolerance, s.toleranceOn);
  io(kHasTwoTolerances, s.toleranceTwoValues);
  io(kToleranceInlineMargin, s.toleranceInlineMargin);
  io(kToleranceTextScale, s.toleranceTextScale);
  io(907, s.tolerance907);
  io(kToleranceLift, s.toleranceLift);
  io(kToleranceUpper, s.toleranceUpper);
  io(kToleranceAccuracy, s.toleranceAccuracy);
  io(kSecondaryToleranceAccuracy, s.secondaryToleranceAccuracy);
  io(912, s.toleranceFlag912);
  dimValueFormat(io, kSmallPrimaryFormat, s.smallPrimaryFormat);
  dimValueFormat(io, kSmallSecondaryFormat, s.smallSecondaryFormat);
}

// A flag that the template's layout does not hold is not read, and is written as it was at first.
template <class Io>
void dimTemplateFlags(Io& io, DimStyleTemplate& flags) {
  // io is called whether the layout holds the flag or not, because the writer has to put it in
  // either case. What was read goes into a copy first and is dropped when the flag is not held.
  // keep is a count of bits or a function, as templateFlag takes both.
  const auto ifHeld = [&](bool isHeld, DimStyleProp number, std::uint8_t& field, auto keep) {
    std::uint8_t value = field;
    io.templateFlag(number, value, keep);
    if (isHeld) field = value;
  };
  const auto isSet = [](std::uint16_t value) { return value != 0; };
  // 0, 1 and 2 stay, and larger numbers become 0 instead of being cut to their low bits, where 5
  // would pass for 1.
  const auto oneOrTwo = [](std::uint16_t value) { return value <= 2 ? value : 0; };
  const bool isA = !flags.usesLayoutB;
  // Held by both layouts, but in different widths: 0 to 7 in layout A, 0 to 255 in layout B.
  io.templateFlag(kOuterTerminator, flags.outerTerminator, isA ? 3 : 8);
  ifHeld(isA, kFirstTerminator, flags.firstTerminator, 3);
  ifHeld(isA, kSecondTerminator, flags.secondTerminator, 3);
  ifHeld(isA, kJointTerminator, flags.jointTerminator, 3);
  ifHeld(isA, 213, flags.flag213, isSet);
  ifHeld(!isA, kCentreMark, flags.centerMark, isSet);
  io.templateFlag(kPrefixSign, flags.prefixSign, 3);
  io.templateFlag(kIsStacked, flags.flag316, isSet);
  io.templateFlag(kSuffixSign, flags.suffixSign, 3);
  io.templateFlag(kHasArcSymbol, flags.flag801, 1);
  io.templateFlag(kFirstExtension, flags.leftExtensionLine, isSet);
  io.templateFlag(kSecondExtension, flags.rightExtensionLine, isSet);
  io.templateFlag(836, flags.flag836, oneOrTwo);
}

template <class Io>
void noteProperties(Io& io, DimNoteSettings& notes, bool& textInline) {
  io(kNoteArrowRatio, notes.value108);
  io(404, notes.value404);
  io(kIsNoteCurved, notes.flag405);
  io(406, notes.value406);
  io(407, notes.value407);
  io(408, notes.value408);
  io(409, notes.value409);
  io(kNoteTextGapRatio, notes.value410);
  io(kNoteLineGapRatio, notes.value411);
  io(412, notes.flag412);
  io(413, notes.value413);
  io(kNoteTerminator, notes.noteTerminator);
  io(kNoteTerminatorMode, notes.noteTerminatorMode);
  io(kFractionScale, notes.value832);
  io(kTextFrame, notes.value837);
  io(1055, notes.flag1055);
  io(kHasStartValue, notes.flag1056);
  io(kLabelLineFormat, notes.value1077);
  // The library has one number for two fields: 0 is text in the line, and above that it is
  // textAboveCode + 1. So code 1 is written as 2, and 2 is read as not inline with code 1.
  std::int32_t textPlace = textInline ? 0 : notes.textAboveCode + 1;
  io(kTextPlace, textPlace);
  // For reading only. On the way out an inline text would otherwise lose its textAboveCode, since
  // the 0 that is written says nothing of it.
  if constexpr (Io::kReads) {
    textInline = textPlace == 0;
    notes.textAboveCode = textInline ? 0 : static_cast<std::uint8_t>(textPlace - 1);
  }
}

template <class Io>
void extraProperties(Io& io, DimStyleExtras& extras, bool& textInline) {
  io(kHasScale, extras.useScale);
  io(kScale, extras.scale);
  io(kNoteTerminatorCharacter, extras.noteTerminatorChar);
  io(kNoteTerminatorFont, extras.noteTerminatorFont);
  io(kStartValue, extras.value1057);
  // The place of the text goes with the note settings: without them textInline is neither read nor
  // written.
  if (extras.noteSettings) noteProperties(io, *extras.noteSettings, textInline);
}

template <class Io>
void properties(Io& io, DimStyleRecord& s) {
  lineProperties(io, s);
  symbolProperties(io, s);
  textProperties(io, s);
  valueProperties(io, s);
  toleranceProperties(io, s);
  // Indexes count from 0 in the record and from 1 in the library, so templates[0] is template 1.
  for (std::uint32_t index = 0; index < kDimTemplateCount; ++index) {
    DimStyleTemplate flags = s.getTemplate(index);
    // Has to come before the flags, which go to the template that was chosen last.
    io.useTemplate(index + 1);
    dimTemplateFlags(io, flags);
    // The list worked on a copy, which is put back only after reading; writing leaves the record's
    // templates alone.
    if constexpr (Io::kReads) s.templates[index] = flags;
  }
  if (s.extras) extraProperties(io, *s.extras, s.textInline);
}

// What the record has no field for.
void writeFixedProperties(DimensionStyle& style) {
  // None of the numbers in this function is in the lists above, so it overrides nothing that they
  // wrote. Nor are they read: a style that is read and written again gets these values, whatever
  // it had before. A property that gains a field in the record has to leave this function.
  for (DimStyleProp number : {742, 743, 744, 745, 1042, 1043, 1044, 1061, 1062, 1063, 1078, 1079, 1080, 1081, 1085}) {
    style.SetBooleanProp(true, number);
  }
  for (DimStyleProp number : {106, 109, 501, 815, 1012, 1020, 1028, 1035, 1041, 1045}) {
    style.SetBooleanProp(false, number);
  }
  style.SetBooleanProp(false, kIsOrdinate);
  style.SetDoubleProp(0.0, 107);
  style.SetIntegerProp(0, 1082);
}

}  // namespace

// The caller has to make the note settings beforehand; where they are null, the notes are passed
// over and textInline keeps its value. A real that is not finite leaves its field as it was.
void copySettingsFromStyle(DimStyleExtras& settings, bool& textInline, const DimensionStyle& style) {
  DimPropertyReader reader(style);
  extraProperties(reader, settings, textInline);
}

// By value, because the shared list takes references that it could change; the caller's settings
// stay untouched.
void copySettingsToStyle(DimStyleExtras settings, bool textInline, DimensionStyle& style) {
  DimPropertyWriter writer(style);
  extraProperties(writer, settings, textInline);
}

Status MsDimStyle::readFromDgn(const DimensionStyle& style, const MsDatabase& file) {
  setDgnElementId(style.GetID());
  if (const auto textStyle = style.GetTextStyleProp()) {
    const MsTextStyles* textStyles = file.getTextStyleHeader();
    // A missing table is an error only for a style that names a text style.
    if (!textStyles) return Status::MissingEntry;
    // A text style that the table does not know leaves textStyleNumber as it was, and reading goes
    // on.
    if (const MsTextStyle* entry = textStyles->findByElementId(textStyle->GetID())) {
      textStyleNumber = entry->getStyleNumber();
    }
  }
  setName(style.GetStringProp(kName));
  setDwgName(style.GetStringProp(kDescription));
  levelId = style.GetLevelProp(kLevel);
  // Before the list is walked, as extraProperties skips the notes of a record that has no settings
  // for them.
  makeNoteSettings();
  DimPropertyReader reader(style);
  properties(reader, *this);
  return Status::Ok;
}

Status MsDimStyle::writeToDgn(DgnFile& target, const MsDatabase& file) {
  const auto style = DimensionStyle::Create(getName(), target);
  // The style goes into the file with little more than its name; what is set below reaches it with
  // Replace.
  if (!style || failed(style->Add())) return Status::DgnLibraryFailed;
  // 0 stands for no text style, and then the table is not needed.
  if (textStyleNumber != 0) {
    const MsTextStyles* textStyles = file.getTextStyleHeader();
    if (!textStyles) return Status::MissingObject;
    const MsTextStyle* entry = textStyles->findByStyleNumber(textStyleNumber);
    // Looks in the target by element id, so the text styles have to be written there before the
    // dimension styles. One that is not found is left out without an error.
    if (const auto textStyle = entry ? DgnTextStyle::GetByID(entry->getDgnElementId(), target) : nullptr) {
      style->SetTextStyleProp(*textStyle);
    }
  }
  // The DWG name travels as the description, where readFromDgn takes it from again.
  style->SetStringProp(getDwgName(), kDescription);
  DimPropertyWriter writer(*style);
  properties(writer, *this);
  writeFixedProperties(*style);
  // After the list, which has put the record's own font number under kTextFont; here the number
  // that the font has in the file takes its place.
  if (MsFonts* fonts = file.getFontHeader(); fonts && textFont)
    style->SetFontProp(fonts->getNumberInFile(textFont), kTextFont);
  if (failed(style->Replace())) return Status::DgnLibraryFailed;
  setDgnElementId(style->GetID());
  // Last, so that the active settings of the file are taken from the complete style.
  if (isActiveStyle) DimensionStyle::ReplaceSettings(*style, target);
  return Status::Ok;
}
