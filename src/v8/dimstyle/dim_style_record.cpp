#include "v8/dimstyle/dim_style_record.h"

#include "platform/dgn/file/model_info.h"
#include "v8/dimstyle/dim_values.h"

namespace {

struct WordField {
  std::uint8_t DimStyleTemplate::*field;
  int shift;
  std::uint32_t mask;
};

// Flags 610 and 801 have two bits only: their third ones are those of 316 and of the left extension line.
constexpr WordField kWordFields[] = {
    {&DimStyleTemplate::flag710, 0, 7},
    {&DimStyleTemplate::leftTerminator, 3, 7},
    {&DimStyleTemplate::rightTerminator, 6, 7},
    {&DimStyleTemplate::flag712, 9, 7},
    {&DimStyleTemplate::flag610, 12, 3},
    {&DimStyleTemplate::flag316, 14, 1},
    {&DimStyleTemplate::flag615, 16, 7},
    {&DimStyleTemplate::flag801, 19, 3},
    {&DimStyleTemplate::leftExtensionLine, 21, 1},
    {&DimStyleTemplate::rightExtensionLine, 22, 1},
    {&DimStyleTemplate::flag836, 23, 3},
    {&DimStyleTemplate::centerMark, 25, 1},
    {&DimStyleTemplate::flag213, 30, 1},
};

}  // namespace

DimStyleTemplates defaultDimTemplates() {
  using namespace dimterminator;
  DimStyleTemplates templates;
  auto at = [&](std::size_t number) -> DimStyleTemplate& { return templates[number - 1]; };
  for (std::size_t number : {1, 2, 3, 4, 5, 6, 7, 8, 13, 14, 15}) {
    at(number).leftExtensionLine = at(number).rightExtensionLine = 1;
  }
  at(2).leftTerminator = at(2).rightTerminator = kStroke;
  at(3).flag710 = kOrigin;
  at(3).leftTerminator = kNone;
  at(4).flag316 = at(7).flag316 = at(8).flag316 = 1;
  at(13).flag610 = at(14).flag610 = 1;
  at(16).leftTerminator = at(16).rightTerminator = kNone;
  at(11) = {.flag610 = 2, .usesLayoutB = true};
  at(12) = {.flag610 = 1, .usesLayoutB = true};
  at(17) = {.flag710 = 2, .flag610 = 2, .usesLayoutB = true};
  at(18) = {.flag710 = 3, .flag610 = 1, .usesLayoutB = true};
  return templates;
}

std::uint32_t packDimTemplate(const DimStyleTemplate& flags) {
  std::uint32_t word = 0;
  for (const auto& [field, shift, mask] : kWordFields) word |= (flags.*field & mask) << shift;
  return word;
}

DimStyleTemplate unpackDimTemplate(std::uint32_t word, bool usesLayoutB) {
  DimStyleTemplate flags{.usesLayoutB = usesLayoutB};
  for (const auto& [field, shift, mask] : kWordFields) flags.*field = static_cast<std::uint8_t>(word >> shift & mask);
  if (flags.flag836 == 3) flags.flag836 = 1;
  return flags;
}

DimStyleTemplate DimStyleRecord::getTemplate(std::size_t index) const {
  return restoreRecordLoaded ? unpackDimTemplate(templateWords[index], templates[index].usesLayoutB) : templates[index];
}

const DimSymbol* DimStyleRecord::findTerminator(std::uint8_t number) const {
  const DimSymbol* const terminators[] = {nullptr, &arrow, &stroke, &origin, &dot};
  return number < std::size(terminators) ? terminators[number] : nullptr;
}

std::pair<bool, bool> DimStyleRecord::areExtensionLinesHidden() const {
  const DimStyleTemplate linear = getTemplate(0);
  if (extensionLinesOn) return {false, false};
  if (linear.leftExtensionLine && linear.rightExtensionLine) return {true, true};
  return {!linear.leftExtensionLine, !linear.rightExtensionLine};
}

DimAffixes DimStyleRecord::getPrimaryAffixes() const {
  if (secondaryUnitsOn) return {textOf(primaryPrefixChar), textOf(primarySuffixChar)};
  return {textOf(prefixSymbol.character) + textOf(prefixChar), textOf(suffixChar) + textOf(suffixSymbol.character)};
}

DimAffixes DimStyleRecord::getSecondaryAffixes() const {
  return {textOf(secondaryPrefixChar), textOf(secondarySuffixChar)};
}

const DimStyleOptions* DimStyleRecord::findNoteSettings() const {
  return extras && extras->noteSettings ? &*extras->noteSettings : nullptr;
}

DimStyleOptions& DimStyleRecord::makeNoteSettings() {
  if (!extras) extras.emplace();
  if (!extras->noteSettings) extras->noteSettings.emplace();
  return *extras->noteSettings;
}

DimUnit DimUnit::masterOf(const MsModelSettingsBase& model) {
  return {model.isMasterUnitMetric() ? unitsystem::kMetric : unitsystem::kEnglish, model.getMasterUnitNumerator(),
          model.getMasterUnitDenominator(), model.getMasterUnitLabel()};
}

DimUnit DimUnit::subOf(const MsModelSettingsBase& model) {
  return {model.isSubUnitMetric() ? unitsystem::kMetric : unitsystem::kEnglish, model.getSubUnitNumerator(),
          model.getSubUnitDenominator(), model.getSubUnitLabel()};
}

DimUnit DimUnit::dividedBy(double factor) const {
  if (factor > 1.0) return {code, numerator * factor, denominator};
  return {code, numerator, std::abs(factor) < 1e-10 ? denominator : denominator / factor};
}

DimUnit DimUnit::fromDgn(const UnitDefinition& unit) {
  return {unit.system * 8 + unit.base, unit.numerator, unit.denominator, unit.label};
}

UnitDefinition DimUnit::toDgn() const { return {code & 7, code >> 3, numerator, denominator, label}; }
