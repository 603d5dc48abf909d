/*
 * Turns the raw settings of a dimension style into answers that its readers can use, and the flags
 * of a dimension's kind into a 32-bit word and back. One table of bit fields serves packing and
 * unpacking, so both agree on every place. Once a restore record is loaded, the words are the
 * source of the flags, and the array of templates only tells their layout. Units are likewise
 * converted between the model, the file and the record.
 */
#include "v8/dimstyle/dim_style_record.h"

#include "platform/dgn/file/model_info.h"
#include "v8/dimstyle/dim_values.h"

namespace {

struct WordField {
  // The mask is that of the value before it is shifted, so its width is the number of bits that
  // the flag has in the word.
  std::uint8_t DimStyleTemplate::*field;
  int shift;
  std::uint32_t mask;
};

// Flags 610 and 801 have two bits only: their third ones are those of 316 and of the left extension line.
constexpr WordField kWordFields[] = {
    {&DimStyleTemplate::outerTerminator, 0, 7},    {&DimStyleTemplate::firstTerminator, 3, 7},
    {&DimStyleTemplate::secondTerminator, 6, 7},   {&DimStyleTemplate::jointTerminator, 9, 7},
    {&DimStyleTemplate::prefixSign, 12, 3},        {&DimStyleTemplate::flag316, 14, 1},
    {&DimStyleTemplate::suffixSign, 16, 7},        {&DimStyleTemplate::flag801, 19, 3},
    {&DimStyleTemplate::leftExtensionLine, 21, 1}, {&DimStyleTemplate::rightExtensionLine, 22, 1},
    {&DimStyleTemplate::flag836, 23, 3},           {&DimStyleTemplate::centerMark, 25, 1},
    {&DimStyleTemplate::flag213, 30, 1},
};

}  // namespace

DimStyleTemplates defaultDimTemplates() {
  using namespace dimterminator;
  DimStyleTemplates templates;
  // Templates are numbered from 1, the array from 0.
  auto at = [&](std::size_t number) -> DimStyleTemplate& { return templates[number - 1]; };
  // The templates not in this list, 9 to 12 and 16 to 18, start without extension lines.
  for (std::size_t number : {1, 2, 3, 4, 5, 6, 7, 8, 13, 14, 15}) {
    at(number).leftExtensionLine = at(number).rightExtensionLine = 1;
  }
  at(2).firstTerminator = at(2).secondTerminator = kStroke;
  at(3).outerTerminator = kOrigin;
  at(3).firstTerminator = kNone;
  at(4).flag316 = at(7).flag316 = at(8).flag316 = 1;
  at(13).prefixSign = at(14).prefixSign = 1;
  at(16).firstTerminator = at(16).secondTerminator = kNone;
  // Replaces the whole template; members not named here go back to the defaults of the struct.
  at(11) = {.prefixSign = 2, .usesLayoutB = true};
  at(12) = {.prefixSign = 1, .usesLayoutB = true};
  at(17) = {.outerTerminator = 2, .prefixSign = 2, .usesLayoutB = true};
  at(18) = {.outerTerminator = 3, .prefixSign = 1, .usesLayoutB = true};
  return templates;
}

std::uint32_t packDimTemplate(const DimStyleTemplate& flags) {
  std::uint32_t word = 0;
  // The mask comes before the shift, so that a value too large for its field cannot spill into the
  // next one: a prefixSign of 5 is cut to 1 and stored as 0x1000. Bits outside the table stay 0.
  for (const auto& [field, shift, mask] : kWordFields) word |= (flags.*field & mask) << shift;
  return word;
}

DimStyleTemplate unpackDimTemplate(std::uint32_t word, bool usesLayoutB) {
  // The word does not hold the layout, so the caller has to supply it.
  DimStyleTemplate flags{.usesLayoutB = usesLayoutB};
  // The shift binds before the mask. The word 0x600000 has bits 21 and 22 and gives both extension
  // lines.
  for (const auto& [field, shift, mask] : kWordFields) flags.*field = static_cast<std::uint8_t>(word >> shift & mask);
  // Two bits can hold 3, but the flag knows only 0 to 2. A word with 3 is therefore not the same
  // after it is packed again.
  if (flags.flag836 == 3) flags.flag836 = 1;
  return flags;
}

DimStyleTemplate DimStyleRecord::getTemplate(std::size_t index) const {
  // The index counts from 0, is not checked and must be below kDimTemplateCount.
  return restoreRecordLoaded ? unpackDimTemplate(templateWords[index], templates[index].usesLayoutB) : templates[index];
}

const DimSymbol* DimStyleRecord::findTerminator(std::uint8_t number) const {
  // The place in this list is the terminator's number. The pointers lead into the record and are
  // good only as long as it lives.
  const DimSymbol* const terminators[] = {nullptr, &arrow, &stroke, &origin, &dot};
  return number < std::size(terminators) ? terminators[number] : nullptr;
}

std::pair<bool, bool> DimStyleRecord::areExtensionLinesHidden() const {
  const DimStyleTemplate linear = getTemplate(0);
  if (extensionLinesOn) return {false, false};
  if (linear.leftExtensionLine && linear.rightExtensionLine) return {true, true};
  // With the lines off, a template with only the left one gives {false, true}, and one with
  // neither gives {true, true}.
  return {!linear.leftExtensionLine, !linear.rightExtensionLine};
}

DimAffixes DimStyleRecord::getPrimaryAffixes() const {
  // Beside a secondary value other characters apply, and the two symbols are left out.
  if (secondaryUnitsOn) return {textOf(primaryPrefixChar), textOf(primarySuffixChar)};
  // The symbols stand outermost, with the characters between them and the value.
  return {textOf(prefixSymbol.character) + textOf(prefixChar), textOf(suffixChar) + textOf(suffixSymbol.character)};
}

DimAffixes DimStyleRecord::getSecondaryAffixes() const {
  return {textOf(secondaryPrefixChar), textOf(secondarySuffixChar)};
}

const DimNoteSettings* DimStyleRecord::findNoteSettings() const {
  return extras && extras->noteSettings ? &*extras->noteSettings : nullptr;
}

DimNoteSettings& DimStyleRecord::makeNoteSettings() {
  // Each part is made only where it is missing, since emplace would throw away the settings
  // already there.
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
  // The ratio counts units in a metre, so a smaller unit needs a larger one: a foot, 10000/3048,
  // divided by 12 becomes 120000/3048, an inch. A factor of 0.5 turns 1/1 into 1/2.
  if (factor > 1.0) return {code, numerator * factor, denominator};
  return {code, numerator, std::abs(factor) < 1e-10 ? denominator : denominator / factor};
}

DimUnit DimUnit::fromDgn(const UnitDefinition& unit) {
  // The base takes the low three bits, the system those above: system 2 with base 1 gives 17,
  // which toDgn splits into 1 and 2 again. A base must therefore be below 8.
  return {unit.system * 8 + unit.base, unit.numerator, unit.denominator, unit.label};
}

UnitDefinition DimUnit::toDgn() const { return {code & 7, code >> 3, numerator, denominator, label}; }
