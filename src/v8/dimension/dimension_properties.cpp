// The values of a dimension element against the numbered properties of the DGN library: one list, which reading and
// writing walk.
#include <cmath>

#include "core/values/tolerance.h"
#include "v8/dimension/dimension_record.h"
#include "v8/dimstyle/dim_property_io.h"

namespace {

using namespace dimprop;

// Carries the values of a DimElementStyle to and from numbered properties through one set of
// templates, which readFrom runs with a DimPropertyReader and writeTo with a DimPropertyWriter. A
// call on io pairs a property with the field that it fills or supplies, and Io::kReads marks the
// places where the two directions differ. Several fields decide which properties follow them, so
// the order of the calls matters as much as their content. After the walk readFrom rejects or
// completes what it got, while writeTo adds the settings and the ordinate flag.
constexpr std::int32_t kCharacterMode = 1;

template <class Io>
void lineProperties(Io& io, DimElementStyle& s, std::uint8_t kind) {
  io(kAlignment, s.alignment, 2);
  // Writing a note leaves this property out, so the target style keeps the line style it had;
  // reading takes it for every kind.
  if (Io::kReads || kind != dimkind::kNote) io(kExtensionLineStyle, s.extLineStyle);
  io(kExtensionWeight, s.extLineWeight);
  io(kExtensionColor, s.extLineColor);
  io(kExtensionOffset, s.extensionOffset, s.textHeight);
  io(kExtensionBeyond, s.extensionBeyond, s.textHeight);
  io.templateFlag(kFirstExtension, s.hasFirstExtension);
  io.templateFlag(kSecondExtension, s.hasSecondExtension);
  io(kJoinsWhenTextOutside, s.joinsWhenTextOutside);
  io.templateFlag(kIsStacked, s.isStacked);
  io(kStackOffset, s.stackOffset);
  io.templateFlag(kCentreMark, s.hasCentreMark);
  io(kCentreSize, s.centreSize);
  io(314, s.generalFlag314);
}

// The numbers of a slot hang together by distance: cell name at first, character at first + 1,
// font at first + 2, type at first + 3. The type goes first because, on reading, the tests below
// depend on the value just read. A slot that is neither a cell nor a character passes its type
// alone.
template <class Io>
void terminatorSlot(Io& io, DimStyleProp first, DimSymbol& slot) {
  io(first + 3, slot.type);
  if (slot.isCell()) io(first, slot.cellName);
  if (slot.type != kCharacterMode) return;
  io(first + 1, slot.character);
  io(first + 2, slot.font);
}

template <class Io>
void terminatorProperties(Io& io, DimElementStyle& s) {
  io.templateFlag(kOuterTerminator, s.terminators.outer, 3);
  io.templateFlag(kFirstTerminator, s.terminators.first, 3);
  io.templateFlag(kSecondTerminator, s.terminators.second, 3);
  io.templateFlag(kJointTerminator, s.terminators.joint, 3);
  // The index in terminatorSlots is tied to the property here, so the order of the array must not
  // change without these lines.
  terminatorSlot(io, kArrowSymbol, s.terminatorSlots[0]);
  terminatorSlot(io, kStrokeSymbol, s.terminatorSlots[1]);
  terminatorSlot(io, kOriginSymbol, s.terminatorSlots[2]);
  terminatorSlot(io, kDotSymbol, s.terminatorSlots[3]);
  io(kArrowheadForm, s.arrowheadForm, 2);
  io(kArrowOrientation, s.arrowOrientation, 2);
  io(kTerminatorWidth, s.terminatorWidth, s.textHeight);
  io(kTerminatorHeight, s.terminatorHeight, s.textHeight);
}

template <class Io>
void textProperties(Io& io, DimElementStyle& s, std::uint8_t kind) {
  io(kTextFont, s.textFont);
  io(kTextColor, s.textColor);
  io(kTextWeight, s.textWeight);
  io(kHasTextColor, s.hasTextColor);
  io(kHasTextWeight, s.hasTextWeight);
  io(kIsTextHorizontal, s.isTextHorizontal);
  io(kTextLift, s.textLift, s.textHeight);
  io(kInlineMargin, s.inlineMargin, s.textHeight);
  io(802, s.textFlag802);
  io(822, s.textFlag822);
  if (auto* frame = io.block(s.noteFrame, kind == dimkind::kNote)) io(kNoteFrame, *frame);

  constexpr std::uint8_t kChained = 5;
  std::uint8_t chainTerminator = 0;
  bool isMoved = s.ballChainBlock.has_value();
  io(kIsTextMoved, isMoved);
  // Read ahead into a local because a terminator of 5 calls for the block even when the text is
  // not marked as moved. Writing must skip this, or the zero of the local would go out as the
  // terminator.
  if constexpr (Io::kReads) io(kMovedTextTerminator, chainTerminator);
  if (auto* chain = io.block(s.ballChainBlock, isMoved || chainTerminator == kChained || kind == dimkind::kNote)) {
    io(kMovedTextAlignment, chain->alignment, 2);
    io(kMovedTextTerminator, chain->terminator, 3);
    io(kMovedTextLeader, chain->chainType, 2);
    io(kMovedTextElbow, chain->hasElbow);
  }
}

// The numbers come in the order format, display, threshold. Without a block none of the three is
// passed.
template <class Io>
void smallFormat(Io& io, std::optional<DimUnitFormatBlock>& block, std::array<DimStyleProp, 3> numbers) {
  if (!io.block(block)) return;
  dimValueFormat(io, numbers[0], block->format);
  io(numbers[1], block->display, 2);
  io(numbers[2], block->threshold);
}

template <class Io>
void valueProperties(Io& io, DimElementStyle& s, std::uint8_t kind) {
  io(kLinearScale, s.linearScale);
  io(kMeasuresAngle, s.measuresAngle);
  io(kAngleMode, s.angleMode);
  // measuresAngle has to be passed before this test, which on reading uses the fresh value. An
  // angle keeps its decimal places in primaryAccuracy; the length of an arc is angular in kind but
  // takes the linear accuracies.
  if (s.measuresAngle && dimkind::isAngular(kind)) {
    io(kAnglePlaces, s.primaryAccuracy);
  } else {
    io(kPrimaryAccuracy, s.primaryAccuracy);
    io(kSecondaryAccuracy, s.secondaryAccuracy);
    io(kToleranceAccuracy, s.toleranceAccuracy);
    io(kSecondaryToleranceAccuracy, s.secondaryToleranceAccuracy);
  }
  dimValueFormat(io, kPrimaryFormat, s.primaryFormat);
  dimValueFormat(io, kSecondaryFormat, s.secondaryFormat);
  io(kHasSecondaryUnits, s.hasSecondaryUnits);
  io.units(kPrimaryUnits, s.primaryUnits.master, s.primaryUnits.sub);
  if (auto* units = io.block(s.secondaryUnits)) io.units(kSecondaryUnits, units->master, units->sub);
  smallFormat(io, s.primarySmallFormat, {kSmallPrimaryFormat, kSmallPrimaryDisplay, kPrimaryThreshold});
  smallFormat(io, s.secondarySmallFormat, {kSmallSecondaryFormat, kSmallSecondaryDisplay, kSecondaryThreshold});
  io(kShowsLeadingZero, s.primaryZeros.leading);
  io(kShowsTrailingZeros, s.primaryZeros.trailing);
  io(kShowsSecondaryLeadingZero, s.secondaryZeros.leading);
  io(kShowsSecondaryTrailingZeros, s.secondaryZeros.trailing);
  io(kShowsAngleLeadingZero, s.angleZeros.leading);
  io(kShowsAngleTrailingZeros, s.angleZeros.trailing);
  io(kHasDecimalComma, s.hasDecimalComma);
  // Starts as the system's value, so a writer that gets past the test below writes just that. With
  // the flag clear nothing is written and the style's own format stays; the assignment afterwards
  // then sets the flag, which touches only the copy that writeTo made.
  std::int32_t decimals = DimStyleRecord::kDecimalOfSystem;
  if (Io::kReads || s.usesSystemDecimals) io(kDecimalFormat, decimals);
  s.usesSystemDecimals = decimals == DimStyleRecord::kDecimalOfSystem;
  io(kFractionFormat, s.fractionFormat, 2);
  io(kFractionAlignment, s.fractionAlignment, 2);
  // The property has the opposite sense of the field, so it is inverted on the way in and again on
  // the way out. After a write the field is back at its old value.
  bool leaveTheLine = !s.hasUnstackedFractions;
  io(kHasStackedFractions, leaveTheLine);
  s.hasUnstackedFractions = !leaveTheLine;
}

// The character counts only in the mode that stands two numbers on.
template <class Io>
void symbolCharacter(Io& io, DimStyleProp number, std::uint16_t& character) {
  // When writing, the mode follows from the character: 0 gives mode 0 and no character, 65 gives
  // mode 1 and then the 65. When reading, a mode other than 1 leaves the character as it was.
  std::int32_t mode = character ? kCharacterMode : 0;
  io(number + 2, mode);
  if (mode == kCharacterMode) io(number, character);
}

template <class Io>
void affixProperties(Io& io, DimElementStyle& s) {
  io.templateFlag(kPrefixSign, s.prefixSign, 3);
  io.templateFlag(kSuffixSign, s.suffixSign, 3);
  io.templateFlag(kHasArcSymbol, s.hasArcSymbol);
  symbolCharacter(io, kPrefixCharacter, s.symbolCharacters.prefix);
  symbolCharacter(io, kSuffixCharacter, s.symbolCharacters.suffix);
  symbolCharacter(io, kDiameterCharacter, s.diameterCharacter);
  io(kPrefix, s.mainAffixes.prefix);
  io(kSuffix, s.mainAffixes.suffix);
  io(kPrimaryPrefix, s.upperAffixes.prefix);
  io(kPrimarySuffix, s.upperAffixes.suffix);
  io(kSecondaryPrefix, s.lowerAffixes.prefix);
  io(kSecondarySuffix, s.lowerAffixes.suffix);
}

template <class Io>
void toleranceProperties(Io& io, DimElementStyle& s) {
  // Presence of the block stands for the flag when writing; when reading, the flag replaces this
  // start value and then decides whether a block is asked for.
  bool hasTolerance = s.tolerance.has_value();
  io(kHasTolerance, hasTolerance);
  io(kShowsLimits, s.showsLimits);
  DimToleranceBlock* block = io.block(s.tolerance, hasTolerance);
  if (!block) return;
  io(kHasTwoTolerances, block->areTwoValues);
  io(kToleranceTextScale, block->textSize, s.textHeight);
  io(kToleranceLower, block->lower);
  io(kToleranceUpper, block->upper);
  io(kToleranceInlineMargin, block->inlineMargin, s.textHeight);
  io(kToleranceLift, block->lift, s.textHeight);
  io(kTolerancePrefix, block->prefixChar);
  io(kToleranceSuffix, block->suffixChar);
}

// The scale is handed only to text height and width. Lengths that are passed with s.textHeight get
// it through that height, so they must not be scaled again.
template <class Io>
void properties(Io& io, DimElementStyle& s, std::uint8_t kind, double scale) {
  io(kTextHeight, s.textHeight, scale);  // first: other lengths count in text heights
  io(kTextWidth, s.textWidth, scale);
  lineProperties(io, s, kind);
  terminatorProperties(io, s);
  textProperties(io, s, kind);
  valueProperties(io, s, kind);
  affixProperties(io, s);
  toleranceProperties(io, s);
}

// The file has the sizes before the scale.
double sizeFactor(const DimStyleExtras& settings) {
  // The sign of the scale is dropped, and a scale that is off or nearly zero counts as 1: -2 gives
  // 2, 0 gives 1.
  return settings.useScale && std::abs(settings.scale) >= kTiny ? std::abs(settings.scale) : 1.0;
}

}  // namespace

Status DimElementStyle::readFrom(const DimensionStyle& style, std::uint8_t kind,
                                 std::optional<double> annotationScale) {
  // Must precede the walk, because sizeFactor takes the scale from these settings when no
  // annotation scale is given.
  copySettingsFromStyle(settings, isTextInline, style);
  DimPropertyReader reader(style, kind);
  properties(reader, *this, kind, annotationScale.value_or(sizeFactor(settings)));
  // The sum is not finite as soon as one of its terms is not, so one test covers both. The fields
  // are already overwritten at this point, so after InvalidInput the object holds a partial
  // result.
  if (!reader.isSound() || !std::isfinite(settings.scale + settings.value1057) || textHeight < kTiny)
    return Status::InvalidInput;
  if (textWidth < kTiny) textWidth = textHeight;
  // A negative size would ask for centre lines, so the fallback takes the terminator height
  // without its sign.
  if (std::abs(centreSize) < kTiny) centreSize = std::abs(terminatorHeight);
  constexpr std::uint8_t kOtherMinutes = 4;
  // Modes 0 to 3 stay, 4 becomes minutes and anything higher becomes degrees.
  if (angleMode >= kOtherMinutes) angleMode = angleMode == kOtherMinutes ? dimangle::kMinutes : dimangle::kDegrees;
  return Status::Ok;
}

void DimElementStyle::writeTo(DimensionStyle& style, std::uint8_t kind) const {
  // The walk takes its fields by mutable reference and changes some of them even when writing,
  // hence a copy.
  DimElementStyle values = *this;
  DimPropertyWriter writer(style, kind);
  properties(writer, values, kind, sizeFactor(settings));
  copySettingsToStyle(settings, isTextInline, style);
  style.SetBooleanProp(options().elementFlag, kIsOrdinate);
}
