/*
 * Answers the host's questions about the current element, by name or by index, from the facts that
 * a session put into MsFilerElement. Integer questions meet in findInteger, and getDouble and
 * getUnsigned only read its 32 bits in another way. Tag questions meet in findTagValue, which
 * turns the names of set and tag into ids and looks these up among the values of the element's tag
 * owner. A question by name that has no answer returns false and leaves the caller's variable as
 * it was.
 */
#include "api/filer/filer_attributes.h"

#include <algorithm>
#include <cmath>

#include "core/design/database_base.h"
#include "core/session/trans_context.h"
#include "core/values/colors.h"

namespace {

// Indexes from the host are signed, so a negative one is refused before the cast would turn it
// into a huge number. With three items, 0 to 2 are found, while -1 and 3 give null. The const is
// cast away because the host's interfaces take pointers to objects that are not const.
template <class Item>
Item* itemAt(const std::vector<Item>& items, std::int32_t index) {
  bool exists = index >= 0 && static_cast<std::size_t>(index) < items.size();
  return exists ? const_cast<Item*>(&items[static_cast<std::size_t>(index)]) : nullptr;
}

// A text value read as a number is the code of its first character.
std::int32_t firstCharacter(const KyString& text) {
  std::string character = text.left(1).toAnsi();
  // The byte is read as signed: 0x41 gives 65, but 0xE9 gives -23. An empty text gives 0.
  return character.empty() ? 0 : static_cast<signed char>(character.front());
}

// Cuts off the fraction and clamps, because converting a double outside the range of the integer
// is undefined. 3.9 gives 3, -3.9 gives -3 and 5e9 gives 2147483647. NaN fails both comparisons
// and ends as the least value.
std::int32_t truncated(double value) {
  constexpr double kMost = 2147483647.0, kLeast = -2147483648.0;
  if (value > kMost) return static_cast<std::int32_t>(kMost);
  return value >= kLeast ? static_cast<std::int32_t>(value) : static_cast<std::int32_t>(kLeast);  // also for no number
}

// Ties a name to the field that answers it, so that lookUp can serve several record types.
template <class Record, class Value>
struct Attribute {
  const wchar_t* name;
  Value Record::*member;
};
using Look = MsFilerElement::Look;
using Text = MsFilerElement::Text;
// The colour is left out here because findInteger has to translate it first.
constexpr Attribute<Look, std::uint32_t> kLookAttributes[] = {{L"igds_class", &Look::elementClass},
                                                              {L"igds_graphic_group", &Look::graphicGroup},
                                                              {L"igds_style", &Look::lineStyle},
                                                              {L"igds_weight", &Look::weight}};
constexpr Attribute<Text, std::uint32_t> kTextAttributes[] = {{L"igds_font", &Text::font},
                                                              {L"igds_justification", &Text::justification}};
constexpr Attribute<MsFeatureRecord, std::uint16_t> kFeatureAttributes[] = {
    {L"state_num", &MsFeatureRecord::stateNumber},
    {L"comp_count", &MsFeatureRecord::componentCount},
    {L"comp_num", &MsFeatureRecord::componentNumber},
    {L"feat_num", &MsFeatureRecord::featureNumber}};

// Gives a value only when the name has a row and the element has the record; an element without
// text, for instance, has no answer for igds_font.
template <class Table, class Record>
std::optional<std::uint32_t> lookUp(const Table& table, const KyString& name, const std::optional<Record>& record) {
  auto row = std::ranges::find_if(table, [&](const auto& attribute) { return name.equalsNoCase(attribute.name); });
  if (!record || row == std::end(table)) return std::nullopt;
  return (*record).*(row->member);
}

// By level and by cell stay as they are; any other is the host's index, or its red, green and blue.
std::optional<std::uint32_t> hostColorNumber(std::uint32_t elementColor) {
  constexpr std::uint32_t kByCell = 0xFFFFFFFE;
  // Exactly 0xFFFFFFFE and 0xFFFFFFFF pass through here.
  if (elementColor >= kByCell) return elementColor;
  KyCmColor color;
  if (failed(convertColorDgn2Dwg(elementColor, color))) return std::nullopt;
  // Drops the top byte and keeps the lower 24 bits, so 0xC3010203 becomes 0x010203.
  return color.color() & 0xFFFFFF;
}

}  // namespace

// Copies what the host may ask for, so the level itself is not needed afterwards.
void CDgnLevel::bind(const MsLevelbase& level) {
  m_name = level.getLevelName().left(kLongestFilerText);
  m_number = level.getLevelCode();
  m_id = level.getDatabase()->isV7() ? 0 : level.getLevelId();
}

std::uint32_t CDgnColumn::getType() {
  switch (m_valueType) {
    case 1:
      return 4;  // text
    case 3:
      return 1;  // integer
    case 4:
      return 3;  // floating point
    default:
      // V7 columns end here, as they carry type 0.
      return 5;
  }
}

bool CDgnTagSet::getColumn(DgnColumn*& column, std::int32_t index) {
  column = itemAt(m_columns, index);
  return column != nullptr;
}

// With columns "Size" and "SIZE", a search for "size" finds the first under InAnyCase and nothing
// under Exactly. With two columns "Size", a search for "Size" finds the first under InAnyCase but
// the last under Exactly, because the loop then runs to its end.
const CDgnColumn* CDgnTagSet::findColumn(const KyString& name) const {
  const CDgnColumn* found = nullptr;
  for (const CDgnColumn& column : m_columns) {
    if (m_names == Names::InAnyCase && column.name().equalsNoCase(name)) return &column;
    if (column.name() == name) found = &column;
  }
  return found;
}

bool CDgnTagSets::getAt(DgnTagSet*& set, std::int32_t index) {
  auto* found = itemAt(m_sets, index);
  set = found ? found->get() : nullptr;
  return set != nullptr;
}

// Each set has its own allocation, so a growing vector moves only the pointers, and the addresses
// in the name map and at the host stay valid. Of two sets with one name, getAt still reaches both.
void CDgnTagSets::add(CDgnTagSet set) {
  m_sets.push_back(std::make_unique<CDgnTagSet>(std::move(set)));
  m_byName[m_sets.back()->name()] = m_sets.back().get();
}

const CDgnTagSet* CDgnTagSets::find(const KyString& name) const {
  auto found = m_byName.find(name);
  return found == m_byName.end() ? nullptr : found->second;
}

// Names fit in any case. A name whose record is missing falls through to the tables, finds nothing
// there and so has no answer. An element alone is not enough: a current design file is needed too.
std::optional<std::uint32_t> CHSLAttributes::findInteger(const KyString& name) const {
  if (!m_element || !currentDgnDatabase()) return std::nullopt;
  if (name.equalsNoCase(L"igds_type")) return m_element->type;
  if (name.equalsNoCase(L"igds_id")) return m_element->id;
  if (name.equalsNoCase(L"igds_color") && m_element->look) return hostColorNumber(m_element->look->color);
  if (name.equalsNoCase(L"ufid") && m_element->feature) return m_element->feature->featureId;
  if (auto value = lookUp(kLookAttributes, name, m_element->look)) return value;
  if (auto value = lookUp(kTextAttributes, name, m_element->text)) return value;
  return lookUp(kFeatureAttributes, name, m_element->feature);
}

bool CHSLAttributes::getInteger(const wchar_t* name, std::uint32_t& value) {
  const std::optional<std::uint32_t> found = findInteger(name);
  value = found.value_or(value);
  return found.has_value();
}

bool CHSLAttributes::getDouble(const wchar_t* name, double& value) {
  std::uint32_t number = 0;
  if (!getInteger(name, number)) return false;
  // The bits are read as a signed number, so 0xFFFFFFFF becomes -1.0 and not 4294967295.0.
  value = static_cast<std::int32_t>(number);
  return true;
}

bool CHSLAttributes::getUnsigned(const wchar_t* name, std::uint32_t& value) {
  std::uint32_t number = 0;
  if (!getInteger(name, number)) return false;
  // A number with its top bit set counts as negative, so a colour answered as 0xFFFFFFFF comes out
  // as 0 here.
  value = static_cast<std::int32_t>(number) < 0 ? 0 : number;
  return true;
}

const MsFilerTagSets* CHSLAttributes::ownerTagSets() const {
  if (!m_element || !m_tagValues || !m_element->tagOwner) return nullptr;
  auto owner = m_tagValues->find(*m_element->tagOwner);
  return owner == m_tagValues->end() ? nullptr : &owner->second;
}

std::uint32_t CHSLAttributes::getTagSetCountForElement() {
  const MsFilerTagSets* sets = ownerTagSets();
  return sets ? static_cast<std::uint32_t>(sets->size()) : 0;
}

// The set's name leads to its element id and the tag's name to its number; with these two the
// value is looked up among the owner's tags. Null when any step finds nothing, also when the set
// has not been added to the tag sets yet.
const MsFilerTagValue* CHSLAttributes::findTagValue(const wchar_t* set, const wchar_t* tag) const {
  const MsFilerTagSets* sets = ownerTagSets();
  const CDgnTagSet* definition = sets && m_tagSets ? m_tagSets->find(set) : nullptr;
  const CDgnColumn* column = definition ? definition->findColumn(tag) : nullptr;
  if (!column) return nullptr;
  auto values = sets->find(definition->elementId());
  if (values == sets->end()) return nullptr;
  auto value = values->second.find(column->tagId());
  return value == values->second.end() ? nullptr : &value->second;
}

bool CHSLAttributes::getDoubleTagValue(const wchar_t* set, const wchar_t* tag, double& value) {
  const MsFilerTagValue* found = findTagValue(set, tag);
  // Index 0 is the empty alternative. Without this test the call would report success with the
  // value untouched.
  if (!found || found->index() == 0) return false;
  if (const auto* integer = std::get_if<std::int32_t>(found)) value = *integer;
  if (const auto* real = std::get_if<double>(found)) value = *real;
  if (const auto* text = std::get_if<KyString>(found)) value = firstCharacter(*text);
  return true;
}

bool CHSLAttributes::getUIntTagValue(const wchar_t* set, const wchar_t* tag, std::uint32_t& value) {
  const MsFilerTagValue* found = findTagValue(set, tag);
  if (!found || found->index() == 0) return false;
  std::int32_t number = 0;
  if (const auto* integer = std::get_if<std::int32_t>(found)) number = *integer;
  if (const auto* real = std::get_if<double>(found)) number = truncated(*real);
  if (const auto* text = std::get_if<KyString>(found)) number = firstCharacter(*text);
  // A negative number keeps its bits: -1 arrives as 4294967295, where getUnsigned would give 0.
  value = static_cast<std::uint32_t>(number);
  return true;
}

bool CHSLAttributes::getTagValue(const wchar_t* set, const wchar_t* tag, const wchar_t*& value) {
  const MsFilerTagValue* found = findTagValue(set, tag);
  // Numbers are not turned into text; the host has to ask for them through the numeric calls.
  const auto* text = found ? std::get_if<KyString>(found) : nullptr;
  if (!text) return false;
  // Kept in a member so that the pointer outlasts the call; the next text handed out replaces it.
  m_text = text->left(kLongestFilerText);
  value = m_text.c_str();
  return true;
}

std::uint32_t CHSLAttributes::getLinkageCount() {
  return m_element ? static_cast<std::uint32_t>(m_element->links.size()) : 0;
}

// 0 also stands for an index out of range, so only getLinkageCount tells a missing link from one
// whose value is 0.
std::uint64_t CHSLAttributes::getLinkValue(std::int32_t index) {
  bool exists = index >= 0 && static_cast<std::uint32_t>(index) < getLinkageCount();
  return exists ? m_element->links[index].value : 0;
}

std::uint32_t CHSLAttributes::getEntityNumber(std::int32_t index) {
  bool exists = index >= 0 && static_cast<std::uint32_t>(index) < getLinkageCount();
  return exists ? m_element->links[index].entityNumber : 0;
}
