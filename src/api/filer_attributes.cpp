/*
 * Answers the host's questions about one V7 element by name, and holds the level, column and tag
 * set descriptions that go with them. Fixed attributes are found in constant tables that pair a
 * name with a function reading the value. Tag values take two steps: the set and tag names are
 * resolved through the tag set definitions to an element id and a tag number, and these lead into
 * the values collected for the element. The getters report through their result whether there was
 * an answer, and the numeric attribute getters all build on getInteger.
 */
#include "api/filer_attributes.h"

#include <algorithm>
#include <cmath>

#include "core/design/level_base.h"
#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "v7/annotation/text.h"

namespace {

// Gives null for an index below zero or past the end. The sign has to be tested first, since a
// negative index turns into a huge one when cast to std::size_t. The pointer is into the vector
// and lasts only until the vector changes.
template <class Item>
Item* itemAt(const std::vector<Item>& items, std::int32_t index) {
  bool exists = index >= 0 && static_cast<std::size_t>(index) < items.size();
  return exists ? const_cast<Item*>(&items[static_cast<std::size_t>(index)]) : nullptr;
}

// A text value read as a number is the code of its first character.
std::int32_t firstCharacter(const KyString& text) {
  // The byte is taken as signed, so codes above 127 come out negative: "A" gives 65, the byte 0xE9
  // gives -23. Empty text gives 0.
  std::string character = text.left(1).toAnsi();
  return character.empty() ? 0 : static_cast<signed char>(character.front());
}

// Cuts toward zero and clamps, because converting a double that does not fit into an int is
// undefined. 3.9 gives 3, -3.9 gives -3 and 1e10 gives 2147483647. A NaN fails both comparisons
// and ends as the least value.
std::int32_t truncated(double value) {
  constexpr double kMost = 2147483647.0, kLeast = -2147483648.0;
  if (value > kMost) return static_cast<std::int32_t>(kMost);
  return value >= kLeast ? static_cast<std::int32_t>(value) : static_cast<std::int32_t>(kLeast);  // also for no number
}

// The function is a plain pointer, which a lambda without captures converts to; this lets the
// table be constexpr.
struct GraphicAttribute {
  const wchar_t* name;
  std::uint32_t (*value)(const MsV7GrElement&);
};
constexpr GraphicAttribute kGraphicAttributes[] = {
    {L"igds_class", [](const MsV7GrElement& element) -> std::uint32_t { return element.getElementClass(); }},
    {L"igds_graphic_group", [](const MsV7GrElement& element) -> std::uint32_t { return element.getGraphicGroup(); }},
    {L"igds_style", [](const MsV7GrElement& element) -> std::uint32_t { return element.getLineStyle(); }},
    {L"igds_weight", [](const MsV7GrElement& element) -> std::uint32_t { return element.getWeight(); }},
};

struct TextAttribute {
  const wchar_t* name;
  std::uint32_t (*value)(const MsV7Text&);
};
constexpr TextAttribute kTextAttributes[] = {
    {L"igds_font", [](const MsV7Text& text) -> std::uint32_t { return text.getFont(); }},
    {L"igds_justification", [](const MsV7Text& text) -> std::uint32_t { return text.getJustification(); }},
};

struct FeatureAttribute {
  const wchar_t* name;
  std::uint32_t (*value)(const MsV7IdRecord&);
};
constexpr FeatureAttribute kFeatureAttributes[] = {
    {L"ufid", [](const MsV7IdRecord& record) -> std::uint32_t { return record.featureId; }},
    {L"state_num", [](const MsV7IdRecord& record) -> std::uint32_t { return record.stateNumber; }},
    {L"comp_count", [](const MsV7IdRecord& record) -> std::uint32_t { return record.componentCount; }},
    {L"comp_num", [](const MsV7IdRecord& record) -> std::uint32_t { return record.componentNumber; }},
    {L"feat_num", [](const MsV7IdRecord& record) -> std::uint32_t { return record.featureNumber; }},
};

// Works for all three tables, given a source of the type their functions take. Names match without
// regard to case, and the value is left untouched when no row fits.
template <class Table, class Source>
bool lookUp(const Table& table, const KyString& name, const Source& source, std::uint32_t& value) {
  auto row = std::ranges::find_if(table, [&](const auto& attribute) { return name.equalsNoCase(attribute.name); });
  if (row == std::end(table)) return false;
  value = row->value(source);
  return true;
}

}  // namespace

void CDgnLevel::bind(const MsLevelbase& level) {
  m_name = level.getLevelName().left(kLongestFilerText);
  m_number = level.getLevelCode();
  // Levels of a V7 file report 0 as their id; their number is what tells them apart.
  m_id = level.getDatabase()->isV7() ? 0 : level.getLevelId();
}

// Translates the value type of a tag definition into the type number the host expects. Anything
// but 1, 3 and 4 comes out as 5.
std::uint32_t CDgnColumn::getType() {
  switch (m_valueType) {
    case 1:
      return 4;  // text
    case 3:
      return 1;  // integer
    case 4:
      return 3;  // floating point
    default:
      return 5;
  }
}

bool CDgnTagSet::getColumn(DgnColumn*& column, std::int32_t index) {
  column = itemAt(m_columns, index);
  return column != nullptr;
}

// Ignores case and returns the first match. The pointer is into m_columns, so it must not be kept
// beyond the set.
const CDgnColumn* CDgnTagSet::findColumn(const KyString& name) const {
  auto column = std::ranges::find_if(m_columns, [&](const CDgnColumn& item) { return item.name().equalsNoCase(name); });
  return column == m_columns.end() ? nullptr : &*column;
}

bool CDgnTagSets::getAt(DgnTagSet*& set, std::int32_t index) {
  auto* found = itemAt(m_sets, index);
  set = found ? found->get() : nullptr;
  return set != nullptr;
}

void CDgnTagSets::add(CDgnTagSet set) {
  // Each set lives in its own allocation, so pointers given out by getAt and held in m_byName stay
  // good when the vector grows.
  m_sets.push_back(std::make_unique<CDgnTagSet>(std::move(set)));
  // With two sets of the same name, find gives the later one, while getAt still reaches both by
  // index.
  m_byName[m_sets.back()->name()] = m_sets.back().get();
}

const CDgnTagSet* CDgnTagSets::find(const KyString& name) const {
  auto found = m_byName.find(name);
  return found == m_byName.end() ? nullptr : found->second;
}

// Tries the names from the general to the special: type and id for every element, then the graphic
// attributes, the color, the text attributes, and last the feature record. False means that the
// element has no such attribute or that no design file is current.
bool CHSLAttributes::getInteger(const wchar_t* name, std::uint32_t& value) {
  if (!m_element || !currentDgnDatabase()) return false;
  KyString wanted(name);
  if (wanted.equalsNoCase(L"igds_type")) return value = m_element->getType(), true;
  if (wanted.equalsNoCase(L"igds_id")) return value = 0, true;  // V7 elements have none that a host could use

  if (m_element->isGraphic()) {
    const auto& graphic = static_cast<const MsV7GrElement&>(*m_element);
    if (lookUp(kGraphicAttributes, wanted, graphic, value)) return true;
    if (wanted.equalsNoCase(L"igds_color")) {
      KyCmColor color;
      if (failed(convertColorDgn2Dwg(graphic.getColor(), color))) return false;
      // Keeps the low 24 bits and drops the top byte: 0xC3FF0000 becomes 0xFF0000.
      value = color.color() & 0xFFFFFF;
      return true;
    }
    const MsV7Text* text = MsV7Text::cast(m_element);
    if (text && lookUp(kTextAttributes, wanted, *text, value)) return true;
  }
  // Reached by graphic and other elements alike, as long as no earlier table knew the name.
  const MsV7IdRecord* feature = m_element->getIdRecord();
  return feature && lookUp(kFeatureAttributes, wanted, *feature, value);
}

bool CHSLAttributes::getDouble(const wchar_t* name, double& value) {
  std::uint32_t number = 0;
  if (!getInteger(name, number)) return false;
  // Goes through the signed type so that negative numbers survive: 0xFFFFFFFF becomes -1.0, not
  // 4294967295.0.
  value = static_cast<std::int32_t>(number);
  return true;
}

bool CHSLAttributes::getUnsigned(const wchar_t* name, std::uint32_t& value) {
  std::uint32_t number = 0;
  if (!getInteger(name, number)) return false;
  // What would be negative as a signed number becomes 0, so 0xFFFFFFFF gives 0 and 7 stays 7.
  value = static_cast<std::int32_t>(number) < 0 ? 0 : number;
  return true;
}

// The values are filed under the id in the element's linkage. Null covers several cases alike: no
// element, no values set, no id on the element, or no tags under that id.
const MsFilerTagSets* CHSLAttributes::elementTagSets() const {
  std::uint32_t id = 0;
  if (!m_element || !m_tagValues || m_element->getLinkage7D2F(id) == MsV7IdState::None) return nullptr;
  auto owner = m_tagValues->find(id);
  return owner == m_tagValues->end() ? nullptr : &owner->second;
}

std::uint32_t CHSLAttributes::getTagSetCountForElement() {
  const MsFilerTagSets* sets = elementTagSets();
  return sets ? static_cast<std::uint32_t>(sets->size()) : 0;
}

// The names lead to a definition first, and its element id and column number are the keys into the
// values. Null therefore means either an unknown name or a known tag that this element does not
// carry.
const MsFilerTagValue* CHSLAttributes::findTagValue(const wchar_t* set, const wchar_t* tag) const {
  const MsFilerTagSets* sets = elementTagSets();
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
  // Index 0 is the empty alternative, a tag whose type the filer does not carry; it is reported as
  // having no value.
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
  // Negative numbers wrap here and are not set to 0 as in getUnsigned: a tag value of -1 is
  // returned as 4294967295.
  value = static_cast<std::uint32_t>(number);
  return true;
}

bool CHSLAttributes::getTagValue(const wchar_t* set, const wchar_t* tag, const wchar_t*& value) {
  const MsFilerTagValue* found = findTagValue(set, tag);
  const auto* text = found ? std::get_if<KyString>(found) : nullptr;
  if (!text) return false;
  // The host gets a pointer into m_text, so the text lasts only until the next successful call on
  // this object.
  m_text = text->left(kLongestFilerText);
  value = m_text.c_str();
  return true;
}

std::uint32_t CHSLAttributes::getLinkageCount() {
  return m_element ? static_cast<std::uint32_t>(m_element->getDatabaseLinkages().size()) : 0;
}

std::uint64_t CHSLAttributes::getLinkValue(std::int32_t index) {
  // The sign is tested before the cast; otherwise -1 would become a huge index. Out of range gives
  // 0, which a real link could also hold, so callers should go by getLinkageCount.
  bool exists = index >= 0 && static_cast<std::uint32_t>(index) < getLinkageCount();
  return exists ? m_element->getDatabaseLinkages()[index].link : 0;
}

std::uint32_t CHSLAttributes::getEntityNumber(std::int32_t index) {
  bool exists = index >= 0 && static_cast<std::uint32_t>(index) < getLinkageCount();
  return exists ? m_element->getDatabaseLinkages()[index].entityNumber : 0;
}
