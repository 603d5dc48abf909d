// The values of a dimension element against the numbered properties of the DGN library: one list, which reading and
// writing walk.
#include <cmath>

#include "core/values/tolerance.h"
#include "v8/dimension/dimension_record.h"
#include "v8/dimstyle/dim_property_io.h"

namespace {

constexpr std::int32_t kCharacterMode = 1;

template <class Io>
void lineProperties(Io& io, DimElementStyle& s, std::uint8_t kind) {
  io(301, s.alignment, 2);
  if (Io::kReads || kind != dimkind::kNote) io(205, s.extLineStyle);
  io(212, s.extLineWeight);
  io(201, s.extLineColor);
  io(206, s.extensionOffset, s.textHeight);
  io(202, s.extensionBeyond, s.textHeight);
  io.templateFlag(204, s.hasFirstExtension);
  io.templateFlag(210, s.hasSecondExtension);
  io(203, s.joinsWhenTextOutside);
  io.templateFlag(316, s.isStacked);
  io(317, s.stackOffset);
  io.templateFlag(315, s.hasCentreMark);
  io(302, s.centreSize);
  io(314, s.flag314);
}

// Cell, character, font and mode have numbers in a row.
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
  io.templateFlag(710, s.terminators.outer, 3);
  io.templateFlag(713, s.terminators.first, 3);
  io.templateFlag(728, s.terminators.second, 3);
  io.templateFlag(712, s.terminators.joint, 3);
  terminatorSlot(io, 701, s.terminatorSlots[0]);
  terminatorSlot(io, 730, s.terminatorSlots[1]);
  terminatorSlot(io, 721, s.terminatorSlots[2]);
  terminatorSlot(io, 706, s.terminatorSlots[3]);
  io(729, s.arrowheadForm, 2);
  io(716, s.arrowOrientation, 2);
  io(735, s.terminatorWidth, s.textHeight);
  io(711, s.terminatorHeight, s.textHeight);
}

template <class Io>
void textProperties(Io& io, DimElementStyle& s, std::uint8_t kind) {
  io(307, s.textFont);
  io(805, s.textColor);
  io(825, s.textWeight);
  io(816, s.hasTextColor);
  io(818, s.hasTextWeight);
  io(810, s.isTextHorizontal);
  io(824, s.textLift, s.textHeight);
  io(811, s.textMargin, s.textHeight);
  io(802, s.flag802);
  io(822, s.flag822);
  if (auto* frame = io.block(s.noteFrame, kind == dimkind::kNote)) io(401, *frame);

  constexpr std::uint8_t kChained = 5;
  std::uint8_t chainTerminator = 0;
  bool isMoved = s.ballChainBlock.has_value();
  io(110, isMoved);
  if constexpr (Io::kReads) io(102, chainTerminator);
  if (auto* chain = io.block(s.ballChainBlock, isMoved || chainTerminator == kChained || kind == dimkind::kNote)) {
    io(101, chain->alignment, 2);
    io(102, chain->terminator, 3);
    io(103, chain->chainType, 2);
    io(105, chain->hasElbow);
  }
}

template <class Io>
void smallFormat(Io& io, std::optional<DimUnitFormatBlock>& block, std::array<DimStyleProp, 3> numbers) {
  if (!io.block(block)) return;
  dimValueFormat(io, numbers[0], block->format);
  io(numbers[1], block->display, 2);
  io(numbers[2], block->threshold);
}

template <class Io>
void valueProperties(Io& io, DimElementStyle& s, std::uint8_t kind) {
  io(304, s.linearScale);
  io(1025, s.measuresAngle);
  io(1023, s.angleMode);
  if (s.measuresAngle && dimkind::isAngular(kind)) {
    io(1026, s.primaryAccuracy);
  } else {
    io(1001, s.primaryAccuracy);
    io(1029, s.secondaryAccuracy);
  }
  dimValueFormat(io, 1066, s.primaryFormat);
  dimValueFormat(io, 1068, s.secondaryFormat);
  io(821, s.hasSecondaryUnits);
  io.units(1048, s.primaryUnits.master, s.primaryUnits.sub);  // their labels are also the properties 1049 to 1052
  if (auto* units = io.block(s.secondaryUnits)) io.units(1053, units->master, units->sub);
  smallFormat(io, s.primarySmallFormat, {1067, 1070, 1021});
  smallFormat(io, s.secondarySmallFormat, {1069, 1071, 1013});
  io(813, s.primaryZeros.leading);
  io(1039, s.primaryZeros.trailing);
  io(820, s.secondaryZeros.leading);
  io(1033, s.secondaryZeros.trailing);
  io(806, s.hasDecimalComma);
  std::int32_t decimals = DimStyleRecord::kDecimalOfSystem;
  if (Io::kReads || s.usesSystemDecimals) io(1072, decimals);
  s.usesSystemDecimals = decimals == DimStyleRecord::kDecimalOfSystem;
  io(831, s.fractionFormat, 2);
  io(829, s.fractionAlignment, 2);
  io(Io::kReads ? 830 : 833, s.hasUnstackedFractions);
  if constexpr (Io::kReads) s.hasUnstackedFractions = !s.hasUnstackedFractions;
}

// The character counts only in the mode that stands two numbers on.
template <class Io>
void symbolCharacter(Io& io, DimStyleProp number, std::uint16_t& character) {
  std::int32_t mode = character ? kCharacterMode : 0;
  io(number + 2, mode);
  if (mode == kCharacterMode) io(number, character);
}

template <class Io>
void affixProperties(Io& io, DimElementStyle& s) {
  io.templateFlag(610, s.prefixSymbol, 3);
  io.templateFlag(615, s.suffixSymbol, 3);
  io.templateFlag(801, s.hasArcSymbol);
  symbolCharacter(io, 612, s.symbolCharacters.prefix);
  symbolCharacter(io, 617, s.symbolCharacters.suffix);
  symbolCharacter(io, 601, s.diameterCharacter);
  io(606, s.mainAffixes.prefix);
  io(607, s.mainAffixes.suffix);
  io(622, s.upperAffixes.prefix);
  io(623, s.upperAffixes.suffix);
  io(604, s.lowerAffixes.prefix);
  io(605, s.lowerAffixes.suffix);
}

template <class Io>
void toleranceProperties(Io& io, DimElementStyle& s) {
  bool hasTolerance = s.tolerance.has_value();
  io(903, hasTolerance);
  io(902, s.showsLimits);
  DimToleranceBlock* block = io.block(s.tolerance, hasTolerance);
  if (!block) return;
  io(904, block->areTwoValues);
  io(906, block->textSize, s.textHeight);
  io(901, block->lower);
  io(909, block->upper);
  io(905, block->margin905, s.textHeight);
  io(908, block->margin908, s.textHeight);
  io(620, block->prefixChar);
  io(621, block->suffixChar);
}

template <class Io>
void properties(Io& io, DimElementStyle& s, std::uint8_t kind, double scale) {
  io(809, s.textHeight, scale);  // first: other lengths count in text heights
  io(826, s.textWidth, scale);
  lineProperties(io, s, kind);
  terminatorProperties(io, s);
  textProperties(io, s, kind);
  valueProperties(io, s, kind);
  affixProperties(io, s);
  toleranceProperties(io, s);
}

// The file has the sizes before the scale.
double sizeFactor(const DimStyleSettings& settings) {
  return settings.useScale && std::abs(settings.scale) >= kTiny ? std::abs(settings.scale) : 1.0;
}

}  // namespace

Status DimElementStyle::readFrom(const DimensionStyle& style, std::uint8_t kind,
                                 std::optional<double> annotationScale) {
  copySettingsFromStyle(settings, isTextInline, style);
  DimPropertyReader reader(style, kind);
  properties(reader, *this, kind, annotationScale.value_or(sizeFactor(settings)));
  if (!reader.isSound() || !std::isfinite(settings.scale + settings.value1057) || textHeight < kTiny)
    return Status::InvalidInput;
  if (textWidth < kTiny) textWidth = textHeight;
  if (std::abs(centreSize) < kTiny) centreSize = std::abs(terminatorHeight);
  constexpr std::uint8_t kOtherMinutes = 4;
  if (angleMode >= kOtherMinutes) angleMode = angleMode == kOtherMinutes ? dimangle::kMinutes : dimangle::kDegrees;
  return Status::Ok;
}

void DimElementStyle::writeTo(DimensionStyle& style, std::uint8_t kind) const {
  DimElementStyle values = *this;
  DimPropertyWriter writer(style, kind);
  properties(writer, values, kind, sizeFactor(settings));
  copySettingsToStyle(settings, isTextInline, style);
  style.SetBooleanProp(options().elementFlag, 1065);
}
