/*
 * Builds tag sets from library elements or from the attribute definitions of a block, and writes
 * them to a design file. Both sources end in addTagDefinition(), which enforces the length limits.
 * A block's definitions are split into one tag per line of text, and tags and sets that need a new
 * name get one that is not yet taken or is numbered. addToModel() compares the finished list with
 * the sets already in the file, so all definitions must be added before it is called.
 */
#include "v8/file/tag_set.h"

#include "common/blocks/attributes.h"
#include "common/blocks/cell_contents.h"
#include "core/values/name_rules.h"
#include "platform/dgn/element/tags.h"
#include "platform/dgn/file/model.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/database/db_database.h"
#include "platform/system/code_pages.h"
#include "v8/file/database.h"

namespace {

constexpr std::size_t kLongestTagName = 31, kLongestPrompt = 254, kLongestSetName = 32;
// 26 characters, an underscore and up to five digits fill the 32 allowed.
constexpr std::size_t kSetNameStem = 26;  // what stays of a longer name, before its number

MsTagDefinition fromLibrary(const DgnTagDefinition& source) {
  MsTagDefinition definition;
  definition.name = source.name;
  definition.prompt = source.prompt;
  definition.type = source.value.type;
  // Only the value that fits the type is taken; the others keep their empty or zero defaults.
  if (definition.type == MsTagDefinition::Text) definition.defaultText = bytesToWide(source.value.text, kVersion8Page);
  if (definition.type == MsTagDefinition::Short || definition.type == MsTagDefinition::Integer) {
    definition.defaultInteger = source.value.integer;
  }
  if (definition.type == MsTagDefinition::Double) definition.defaultDouble = source.value.real;
  return definition;
}

DgnTagDefinition toLibrary(const MsTagDefinition& source) {
  DgnTagDefinition definition;
  definition.name = source.name;
  definition.prompt = source.prompt;
  definition.value = {source.type, wideToBytes(source.defaultText.view(), kVersion8Page), source.defaultInteger,
                      source.defaultDouble};
  return definition;
}

KyString setNameOf(const KyString& blockName, MsDatabase& file) {
  if (blockName.length() <= kLongestSetName) return blockName;
  const KyString stem = blockName.left(kSetNameStem);
  // The counter belongs to the stem, so two long names that share their first 26 characters get
  // successive numbers.
  const std::uint32_t number = file.getNameSuffixCounter(stem);
  file.setNameSuffixCounter(stem, number + 1);
  return stem + KyString().format(L"_%d", static_cast<int>(number));
}

// A tag holds one line. The first keeps the name, by which the values of all references go.
void addDefinition(const KyDbAttributeDefinition& source, const KyDbText& line, bool isFirst, MsNameRegistry& names,
                   MsDgnStoreHeader& set) {
  static const MsNameRules furtherLine{.maxLength = kLongestTagName};
  MsTagDefinition definition;
  definition.name = isFirst ? source.tag() : makeUniqueName(source.tag(), furtherLine, names);
  if (isFirst) definition.attribute = source.objectId();
  // Follows the position in the list, so getTagDefinition() finds the tag again by this id: the
  // third one gets 3.
  definition.id = static_cast<std::uint16_t>(set.getTagDefinitions().size() + 1);
  definition.prompt = source.prompt();
  definition.defaultText = line.textString();
  set.addTagDefinition(std::move(definition));
}

struct ShortTagNames : std::unordered_map<KyString, KyString> {};

// One tag has the same name in all sets.
KyString shortTagName(const KyString& tag, MsDatabase& file) {
  const auto [name, isNew] = file.conversionData<ShortTagNames>().try_emplace(tag);
  // Only the first meeting with a tag makes its name, from the last 31 characters; later sets read
  // it from the file's conversion data.
  if (isNew) name->second = file.legalizeTagName(tag.right(kLongestTagName), NameSide::Dgn);
  return name->second;
}

bool isSame(const DgnTagDefinition& a, const DgnTagDefinition& b) {
  const auto values = [](const DgnTagDefinition& d) {
    // The value is compared in all its forms, not only in that of its type.
    return std::tie(d.name, d.prompt, d.value.type, d.value.text, d.value.integer, d.value.real);
  };
  return values(a) == values(b);
}

}  // namespace

KyString MsTagDefinition::showValue() const {
  if (type == Short || type == Integer) return KyString().format(L"%d", defaultInteger);
  return type == Double ? showTagNumber(defaultDouble) : defaultText;
}

void MsTagDefinition::setValue(const KyString& text) {
  // All three forms are filled, so that showValue() can pick by type: 12 is kept as text, as 12.0
  // and as 12.
  defaultText = text;
  defaultDouble = leadingNumber(text.view());
  defaultInteger = leadingInteger(text.view());
}

MsDgnStoreHeader::MsDgnStoreHeader() : MsElement(dgntype::kStoreHeader) {}

void MsDgnStoreHeader::addTagDefinition(MsTagDefinition definition) {
  if (KyString& name = definition.name; name.length() > kLongestTagName) {
    MsDatabase* file = currentV8Database();
    // Without a current file there is nowhere to remember a short name, so the first 31 characters
    // stay.
    name = file ? shortTagName(name, *file) : name.left(kLongestTagName);
  }
  definition.prompt = definition.prompt.left(kLongestPrompt);
  m_definitions.push_back(std::move(definition));
}

const MsTagDefinition* MsDgnStoreHeader::getTagDefinition(std::uint16_t number) const {
  // The pointer leads into the vector, so adding another definition may invalidate it.
  return number >= 1 && number <= m_definitions.size() ? &m_definitions[number - 1] : nullptr;
}

Status MsDgnStoreHeader::fromElement(const ElementHandle& element) {
  if (!element.IsValid()) return Status::InvalidInput;
  if (!dynamic_cast<const TagSetHandler*>(&element.GetHandler())) return Status::WrongObjectType;
  // Set before the definitions are read, so that it holds even when they cannot be extracted.
  setDgnElementId(element.GetElementId());
  std::vector<DgnTagDefinition> definitions;
  if (failed(TagSetHandler::ExtractTagDefs(element, definitions))) return Status::Ok;  // its tags still find the set
  if (KyString name; succeeded(TagSetHandler::GetSetName(element, name))) m_setName = name;
  for (const DgnTagDefinition& definition : definitions) addTagDefinition(fromLibrary(definition));
  return Status::Ok;
}

Status MsDgnStoreHeader::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const auto* block = KyDbBlockTableRecord::cast(object);
  MsDatabase* file = currentV8Database();
  if (!block || !file) return Status::MissingObject;
  m_setName = setNameOf(block->name(), *file);
  const auto forEachDefinition = [block](auto visit) {  // those of other sets stay there
    return forEachEntity(*block, [&](const KyDbEntity& entity) {
      const auto* definition = KyDbAttributeDefinition::cast(&entity);
      return definition && !tagOriginOf(*definition) ? visit(*definition) : Status::Ok;
    });
  };
  MsNameRegistry names;  // of this set
  // All tags are reserved before any definition is added; otherwise the name made for a second
  // line could be the tag of a later definition.
  Status status = forEachDefinition(
      [&](const KyDbAttributeDefinition& definition) { return names.reserve(definition.tag()), Status::Ok; });
  if (failed(status)) return status;
  status = forEachDefinition([&](const KyDbAttributeDefinition& definition) {
    bool isFirst = true;
    return forEachLine(definition, [&](const KyDbText& line) {
      // The first call passes true and clears the flag for the lines after it.
      addDefinition(definition, line, std::exchange(isFirst, false), names, *this);
      return Status::Ok;
    });
  });
  // Stays false on every earlier return, so a set that was only partly read does not count as
  // handled.
  handled = succeeded(status);
  return status;
}

Status MsDgnStoreHeader::addToModel(DgnModelRef& model) {
  DgnFile& file = *model.GetDgnFileP();
  std::vector<DgnTagDefinition> definitions;
  for (const MsTagDefinition& definition : m_definitions) definitions.push_back(toLibrary(definition));
  // Taken once, before the loop, so that numbers replace each other instead of piling up: Doors,
  // Doors_0, Doors_1.
  const KyString stem = m_setName.left(kSetNameStem);
  for (int number = 0;; ++number) {
    const ElementHandle present = TagSetHandler::GetByName(m_setName, file);
    if (!present.IsValid()) break;
    std::vector<DgnTagDefinition> defined;
    // Order counts: the same tags in another sequence make another set. On a match m_setName is
    // already the name of the set found.
    if (succeeded(TagSetHandler::ExtractTagDefs(present, defined)) && std::ranges::equal(defined, definitions, isSame))
      return Status::Ok;
    m_setName = stem + KyString().format(L"_%d", number);
  }
  EditElementHandle element;
  if (failed(TagSetHandler::Create(element, definitions, m_setName, file))) return Status::DgnLibraryFailed;
  element.SetModel(&model);
  if (succeeded(element.AddToModel())) setDgnElementId(element.GetElementId());  // else only the set's tags are lost
  return Status::Ok;
}
