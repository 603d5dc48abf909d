// A dimension style's record against the numbered properties of the DGN library: one list, which reading and writing
// walk. Values only change their form here, never their unit.
#include <cmath>
#include <limits>

#include "platform/dgn/tables/dimension_style.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/file/database.h"
#include "v8/text/text_style.h"

namespace {

template <auto Get, auto Set>
struct Kind {};
#define DIM_KIND(Name) constexpr Kind<&DimensionStyle::Get##Name##Prop, &DimensionStyle::Set##Name##Prop> k##Name
DIM_KIND(Accuracy);
DIM_KIND(Boolean);
DIM_KIND(Char);
DIM_KIND(Color);
DIM_KIND(Double);
DIM_KIND(Font);
DIM_KIND(Integer);
DIM_KIND(LineStyle);
DIM_KIND(String);
DIM_KIND(Weight);
#undef DIM_KIND

constexpr DimStyleProp kDescription = 305, kName = 306, kLevel = 502;

// How a value of the file becomes that of the record, where it is not simply cut to the field's type.
template <int Count>
std::uint8_t lowBits(std::int32_t value) {
  return static_cast<std::uint8_t>(value & ((1 << Count) - 1));
}
bool isOne(std::int32_t value) { return value == 1; }
std::uint8_t decimalFormat(std::int32_t value) { return value == 2 ? 2 : value > 0; }
std::uint32_t wholeNumber(double value) {
  return value >= 0.0 && value <= std::numeric_limits<std::uint32_t>::max() ? static_cast<std::uint32_t>(value) : 0;
}

class Reader {
 public:
  static constexpr bool kReads = true;
  explicit Reader(const DimensionStyle& style) : m_style(style) {}

  template <auto Get, auto Set, class Field>
  void operator()(Kind<Get, Set>, DimStyleProp number, Field& field) {
    auto value = static_cast<Field>((m_style.*Get)(number));
    if constexpr (std::is_floating_point_v<Field>) {
      if (!std::isfinite(value)) return;
    }
    field = std::move(value);
  }
  template <auto Get, auto Set, class Field>
  void operator()(Kind<Get, Set>, DimStyleProp number, Field& field, auto keep) {
    field = keep((m_style.*Get)(number));
  }
  void units(DimStyleProp number, DimUnit& master, DimUnit& sub) {
    UnitDefinition first, second;
    m_style.GetUnitsProp(first, second, number);
    master = DimUnit::fromDgn(first);
    sub = DimUnit::fromDgn(second);
  }
  void templateFlag(std::uint32_t kind, DimStyleProp number, std::uint8_t& field, bool isHeld, auto keep) {
    if (isHeld) field = keep(m_style.GetTemplateFlagProp(kind, number));
  }

 private:
  const DimensionStyle& m_style;
};

class Writer {
 public:
  static constexpr bool kReads = false;
  explicit Writer(DimensionStyle& style) : m_style(style) {}

  template <auto Get, auto Set>
  void operator()(Kind<Get, Set>, DimStyleProp number, const auto& field, auto...) {
    (m_style.*Set)(field, number);
  }
  void units(DimStyleProp number, const DimUnit& master, const DimUnit& sub) {
    m_style.SetUnitsProp(master.toDgn(), sub.toDgn(), number);
  }
  void templateFlag(std::uint32_t kind, DimStyleProp number, std::uint8_t field, bool, auto) {
    m_style.SetTemplateFlagProp(field, kind, number);
  }

 private:
  DimensionStyle& m_style;
};

template <class Io>
void valueFormat(Io& io, DimStyleProp number, DimValueFormat& format) {  // an unknown one changes nothing
  auto value = static_cast<std::int32_t>(format);
  io(kInteger, number, value);
  const bool isKnown = value >= 0 && value <= static_cast<std::int32_t>(DimValueFormat::MasterLabelDashSubLabel);
  if (isKnown) format = static_cast<DimValueFormat>(value);
}

// Cell, character, font and kind have numbers in a row.
template <class Io>
void symbol(Io& io, DimStyleProp first, DimSymbol& symbol, std::uint8_t (*kind)(std::int32_t)) {
  io(kString, first, symbol.cellName);
  io(kChar, first + 1, symbol.character);
  io(kFont, first + 2, symbol.font);
  io(kInteger, first + 3, symbol.type, kind);
}

template <class Io>
void lineProperties(Io& io, DimStyleRecord& s) {
  io(kColor, 201, s.extensionLineColor);
  io(kDouble, 202, s.extensionExtend);
  io(kBoolean, 203, s.joinWhenTextOutside);
  io(kLineStyle, 205, s.extensionLineStyle);
  io(kDouble, 206, s.extensionOffset);
  io(kBoolean, 207, s.extensionLineColorOverride);
  io(kBoolean, 208, s.extensionLineStyleOverride);
  io(kBoolean, 209, s.extensionLineWeightOverride);
  io(kBoolean, 211, s.extensionLinesOn);
  io(kWeight, 212, s.extensionLineWeight);
  io(kInteger, 301, s.generalOption301, lowBits<2>);
  io(kDouble, 302, s.centerSize);
  io(kColor, 303, s.dimLineColor);
  io(kBoolean, 308, s.generalFlag308);
  io(kLineStyle, 309, s.dimLineStyle);
  io(kBoolean, 310, s.dimLineColorOverride);
  io(kBoolean, 311, s.dimLineStyleOverride);
  io(kBoolean, 312, s.dimLineWeightOverride);
  io(kInteger, 313, s.general313, lowBits<2>);
  io(kBoolean, 314, s.generalFlag314);
  io(kDouble, 317, s.stackOffset);
  io(kWeight, 318, s.dimLineWeight);
}

template <class Io>
void symbolProperties(Io& io, DimStyleRecord& s) {
  io(kChar, 601, s.symbolChar601);
  io(kFont, 602, s.symbolFont602);
  io(kInteger, 603, s.symbol603, lowBits<4>);
  io(kChar, 604, s.secondaryPrefixChar);
  io(kChar, 605, s.secondarySuffixChar);
  io(kChar, 606, s.prefixChar);
  io(kChar, 607, s.suffixChar);
  io(kChar, 608, s.symbolChar608);
  io(kInteger, 609, s.symbol609, lowBits<4>);
  symbol(io, 611, s.prefixSymbol, lowBits<4>);
  symbol(io, 616, s.suffixSymbol, lowBits<4>);
  io(kChar, 620, s.tolerancePrefixChar620);
  io(kChar, 621, s.toleranceSuffixChar621);
  io(kChar, 622, s.primaryPrefixChar);
  io(kChar, 623, s.primarySuffixChar);
  symbol(io, 701, s.arrow, lowBits<2>);
  symbol(io, 706, s.dot, lowBits<2>);
  io(kDouble, 711, s.terminatorHeight);
  io(kDouble, 715, s.terminatorValue715);
  symbol(io, 721, s.origin, lowBits<2>);
  io(kBoolean, 725, s.terminatorFlag725);
  io(kBoolean, 726, s.terminatorFlag726);
  io(kBoolean, 727, s.terminatorFlag727);
  io(kInteger, 729, s.arrowheadType, lowBits<2>);
  symbol(io, 730, s.stroke, lowBits<2>);
  io(kDouble, 735, s.terminatorWidth);
  io(kString, 738, s.noteTerminatorCellName);
  io(kBoolean, 741, s.terminatorFlag741);
}

template <class Io>
void textProperties(Io& io, DimStyleRecord& s) {
  io(kInteger, 101, s.textMoveFlag101);
  io(kInteger, 102, s.textMoveFlag102);
  io(kInteger, 103, s.textMoveLeader);
  io(kBoolean, 105, s.textMoveFlag105);
  io(kInteger, 110, s.textMoveSet, isOne);
  io(kFont, 307, s.textFont);
  io(kInteger, 401, s.placement401, lowBits<4>);
  io(kInteger, 402, s.placement402, lowBits<2>);
  io(kBoolean, 403, s.placementFlag403);
  io(kBoolean, 503, s.placementFlag503);
  io(kInteger, 504, s.placementOption504, lowBits<2>);
  io(kBoolean, 505, s.placementFlag505);
  io(kInteger, 716, s.textInside, lowBits<2>);
  io(kBoolean, 802, s.textFlag802);
  io(kBoolean, 803, s.textBoxed);
  io(kBoolean, 804, s.textFlag804);
  io(kColor, 805, s.textColor);
  io(kBoolean, 808, s.textFontOverride);
  io(kDouble, 809, s.textHeight);
  io(kBoolean, 810, s.textHorizontal);
  io(kDouble, 811, s.textWidthFactor811);
  io(kInteger, 812, s.textJustification, lowBits<2>);
  io(kBoolean, 816, s.textColorOverride);
  io(kBoolean, 817, s.textHeightOverride);
  io(kBoolean, 818, s.textWeightOverride);
  io(kBoolean, 819, s.textWidthOverride);
  io(kBoolean, 822, s.textFlag822);
  io(kDouble, 824, s.textMargin);
  io(kWeight, 825, s.textWeight);
  io(kDouble, 826, s.textWidth);
  io(kBoolean, 834, s.textFlag834);
  io(kInteger, 839, s.value839Nonzero);
}

template <class Io>
void valueProperties(Io& io, DimStyleRecord& s) {
  io(kDouble, 304, s.scaleFactor);
  io(kBoolean, 806, s.decimalComma);
  io(kBoolean, 813, s.showLeadingZero);
  io(kBoolean, 820, s.secondaryShowLeadingZero);
  io(kBoolean, 821, s.secondaryUnitsOn);
  io(kBoolean, 830, s.archUnitsFlag830);
  io(kInteger, 831, s.fractionFormat, lowBits<2>);
  io(kBoolean, 833, s.archUnitsFlag833);
  io(kAccuracy, 1001, s.primaryAccuracy);
  io(kAccuracy, 1002, s.accuracy1002);
  io(kBoolean, 1003, s.valueFlag1003);
  io(kAccuracy, 1004, s.accuracy1004);
  io(kBoolean, 1005, s.valueFlag1005);
  io(kDouble, 1013, s.value1013, wholeNumber);
  io(kDouble, 1021, s.value1021, wholeNumber);
  io(kInteger, 1023, s.angleMode);
  io(kBoolean, 1024, s.angleShowLeadingZero);
  io(kBoolean, 1025, s.angleFormatOn);
  std::int32_t anglePrecision = s.anglePrecision - 1;
  io(kInteger, 1026, anglePrecision);
  s.anglePrecision = static_cast<std::uint8_t>(lowBits<8>(anglePrecision) + 1);
  io(kBoolean, 1027, s.angleShowTrailingZeros);
  io(kAccuracy, 1029, s.secondaryAccuracy);
  io(kBoolean, 1033, s.secondaryShowTrailingZeros);
  io(kBoolean, 1039, s.showTrailingZeros);
  io.units(1048, s.primaryMasterUnit, s.primarySubUnit);  // their labels are also the properties 1049 to 1052
  io.units(1053, s.secondaryMasterUnit, s.secondarySubUnit);
  io(kBoolean, 1054, s.useStyleUnits);
  valueFormat(io, 1066, s.primaryFormat);
  valueFormat(io, 1068, s.secondaryFormat);
  io(kInteger, 1070, s.value1070, lowBits<2>);
  io(kInteger, 1071, s.value1071, lowBits<2>);
  io(kInteger, 1072, s.decimalFormat, decimalFormat);
}

template <class Io>
void toleranceProperties(Io& io, DimStyleRecord& s) {
  io(kInteger, 829, s.toleranceJust, lowBits<2>);
  io(kDouble, 901, s.toleranceLower);
  io(kBoolean, 902, s.toleranceAsLimits);
  io(kBoolean, 903, s.toleranceOn);
  io(kBoolean, 904, s.toleranceTwoValues);
  io(kDouble, 905, s.tolerance905);
  io(kDouble, 906, s.toleranceTextScale);
  io(kDouble, 907, s.tolerance907);
  io(kDouble, 908, s.tolerance908);
  io(kDouble, 909, s.toleranceUpper);
  io(kBoolean, 912, s.toleranceFlag912);
  valueFormat(io, 1067, s.primaryToleranceFormat);
  valueFormat(io, 1069, s.secondaryToleranceFormat);
}

// A flag that the template's layout does not hold is not read, and is written as it was at first.
template <class Io>
void templateFlags(Io& io, std::uint32_t kind, DimStyleTemplate& flags) {
  const bool isA = !flags.usesLayoutB;
  const auto isSet = [](std::uint16_t value) { return value != 0; };
  const auto oneOrTwo = [](std::uint16_t value) { return static_cast<std::uint8_t>(value <= 2 ? value : 0); };
  io.templateFlag(kind, 710, flags.flag710, true, isA ? lowBits<3> : lowBits<8>);
  io.templateFlag(kind, 713, flags.leftTerminator, isA, lowBits<3>);
  io.templateFlag(kind, 728, flags.rightTerminator, isA, lowBits<3>);
  io.templateFlag(kind, 712, flags.flag712, isA, lowBits<3>);
  io.templateFlag(kind, 213, flags.flag213, isA, isSet);
  io.templateFlag(kind, 315, flags.centerMark, !isA, isSet);
  io.templateFlag(kind, 610, flags.flag610, true, lowBits<3>);
  io.templateFlag(kind, 316, flags.flag316, true, isSet);
  io.templateFlag(kind, 615, flags.flag615, true, lowBits<3>);
  io.templateFlag(kind, 801, flags.flag801, true, lowBits<1>);
  io.templateFlag(kind, 204, flags.leftExtensionLine, true, isSet);
  io.templateFlag(kind, 210, flags.rightExtensionLine, true, isSet);
  io.templateFlag(kind, 836, flags.flag836, true, oneOrTwo);
}

template <class Io>
void noteProperties(Io& io, DimNoteSettings& notes, bool& textInline) {
  io(kDouble, 108, notes.value108);
  io(kInteger, 404, notes.value404);
  io(kBoolean, 405, notes.flag405);
  io(kInteger, 406, notes.value406);
  io(kInteger, 407, notes.value407);
  io(kInteger, 408, notes.value408);
  io(kInteger, 409, notes.value409);
  io(kDouble, 410, notes.value410);
  io(kDouble, 411, notes.value411);
  io(kBoolean, 412, notes.flag412);
  io(kDouble, 413, notes.value413);
  io(kInteger, 736, notes.noteTerminator);
  io(kInteger, 737, notes.noteTerminatorMode);
  io(kDouble, 832, notes.value832);
  io(kInteger, 837, notes.value837);
  io(kBoolean, 1055, notes.flag1055);
  io(kBoolean, 1056, notes.flag1056);
  io(kInteger, 1077, notes.value1077);
  std::int32_t textPlace = textInline ? 0 : notes.textAboveCode + 1;
  io(kInteger, 835, textPlace);
  if constexpr (Io::kReads) {
    textInline = textPlace == 0;
    notes.textAboveCode = textInline ? 0 : static_cast<std::uint8_t>(lowBits<8>(textPlace) - 1);
  }
}

template <class Io>
void extraProperties(Io& io, DimStyleExtras& extras, bool& textInline) {
  io(kBoolean, 506, extras.useScale);
  io(kDouble, 507, extras.scale);
  io(kChar, 739, extras.noteTerminatorChar);
  io(kFont, 740, extras.noteTerminatorFont);
  io(kDouble, 1057, extras.value1057);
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
    templateFlags(io, index + 1, flags);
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

void copySettingsFromStyle(DimStyleExtras& settings, bool& textInline, const DimensionStyle& style) {
  Reader reader(style);
  extraProperties(reader, settings, textInline);
}

void copySettingsToStyle(DimStyleExtras settings, bool textInline, DimensionStyle& style) {
  Writer writer(style);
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
  Reader reader(style);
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
  Writer writer(*style);
  properties(writer, *this);
  writeFixedProperties(*style, *this);
  if (failed(style->Replace())) return Status::DgnLibraryFailed;
  setDgnElementId(style->GetID());
  if (isActiveStyle) DimensionStyle::ReplaceSettings(*style, target);
  return Status::Ok;
}
