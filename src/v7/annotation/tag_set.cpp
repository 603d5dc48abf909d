/*
 * Stores the definitions that tags refer to by id, reads and writes them as the body of an
 * element, and makes attribute definitions for a drawing from them. One template lays out a
 * definition for both directions, while read and write each spell out the head of the set, so a
 * change there must be made in both. Lookup tries the place that the id suggests before it
 * searches. Pointers and references to definitions last only until the set gets another one.
 */
#include "v7/annotation/tag_set.h"

#include "common/blocks/attributes.h"
#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/system/code_pages.h"
#include "v7/element/fields.h"

namespace {
constexpr std::size_t kLongestTagText = 65535;
constexpr std::size_t kLongestDefault = 256;  // that a drawing gets
}  // namespace

// The order of the calls is the layout in the file. When writing, io takes the values from the
// members; when reading, it fills them, so the type must come before the default that depends on
// it.
template <class Io>
void MsV7TagDefinition::fields(Io& io) {
  io.terminatedText(name, kLongestTagName);
  if (Io::kReads && name.isEmpty()) return;  // the end of the definitions
  io.word(id);
  io.terminatedText(prompt, kLongestTagText);
  auto number = static_cast<std::uint16_t>(type);
  io.word(number);
  type = static_cast<MsTagType>(number);
  io.zeros(2);
  auto flags = packBits16(1, isInvisible, 1, isPreset, 1, isVerifiable, 1, isConstant);
  io.word(flags);
  unpackBits16(flags, 1, &isInvisible, 1, &isPreset, 1, &isVerifiable, 1, &isConstant);
  io.zeros(1);
  // At most one default is stored. Any other type, List included, has none in the file.
  if (type == MsTagType::Text) io.terminatedText(defaultText, kLongestTagText);
  if (type == MsTagType::Integer) io.plainInteger(defaultInteger);
  if (type == MsTagType::Double) io.vax(defaultDouble);
}

KyString MsV7TagDefinition::showDefault() const {
  if (type == MsTagType::Integer) return KyString().format(L"%d", defaultInteger);
  return type == MsTagType::Double ? showTagNumber(defaultDouble) : defaultText;
}

// Fills all three forms whatever the type is, so the type may be set before or after.
void MsV7TagDefinition::setDefault(const KyString& text) {
  defaultText = text;
  defaultDouble = leadingNumber(text.view());
  defaultInteger = leadingInteger(text.view());
}

MsV7TagSet::MsV7TagSet() : MsV7GrElement(v7::type::kApplication, v7::application::kTagSet) {
  setRange({}, {2147483647.0, 2147483647.0, 2147483647.0});
}

void MsV7TagSet::setSetId(std::uint32_t id) {
  m_setId = id;
  setLinkage7D2F(MsV7IdState::Stored, id);
}

Status MsV7TagSet::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  std::uint16_t count = 0;
  KyString secondName;  // nobody asks for it
  // These four bytes are where write puts two zeros and a word; the two after the count are where
  // it puts its second word.
  reader.zeros(4);
  reader.plainInteger(m_setId);
  reader.word(count);
  reader.zeros(2);
  reader.terminatedText(m_name, kLongestTagName);
  if (failed(reader.status()) || m_name.isEmpty()) return reader.status();
  reader.terminatedText(secondName, kLongestTagName);
  // A linkage with the element id counts more; it is read later.
  if (m_setId) setLinkage7D2F(MsV7IdState::InMemory, m_setId);
  m_definitions.clear();
  // The count is only an upper limit: an empty name or a failed read ends the list early.
  for (int i = 0; i < count; ++i) {
    MsV7TagDefinition definition;
    definition.fields(reader);
    if (failed(reader.status()) || definition.name.isEmpty()) break;
    m_definitions.push_back(std::move(definition));
  }
  return Status::Ok;  // what came before a damaged definition stays
}

Status MsV7TagSet::write(MsByteStream& stream) {
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  writer.zeros(2);
  writer.word(0x0F81);
  writer.plainInteger(m_setId);
  writer.word(static_cast<std::uint16_t>(m_definitions.size()));
  writer.word(3);
  writer.terminatedText(m_name, kLongestTagName);
  writer.terminatedText({}, kLongestTagName);
  // Works on copies, because an empty default goes to the file as "1" while the set keeps it
  // empty.
  for (MsV7TagDefinition definition : m_definitions) {
    recordLostLetters(definition.name);
    if (definition.prompt != definition.name) recordLostLetters(definition.prompt);
    if (definition.type == MsTagType::Text) recordLostLetters(definition.defaultText);
    if (definition.defaultText.isEmpty()) definition.defaultText = L"1";
    definition.fields(writer);
  }
  // Pads to whole words: after 101 bytes one zero follows.
  if ((stream.tell() - start) & 1) writer.zeros(1);
  return writer.status();
}

// Without gaps, id n is at index n - 1. With the ids 1 and 3 left, 3 exceeds the size and 2 meets
// the wrong id, so both are searched for; 3 is found and 2 gives null.
const MsV7TagDefinition* MsV7TagSet::findDefinition(std::uint16_t id) const {
  if (id > 0 && id <= m_definitions.size() && m_definitions[id - 1u].id == id) return &m_definitions[id - 1u];
  const auto found = std::ranges::find(m_definitions, id, &MsV7TagDefinition::id);  // some were taken out of the set
  return found == m_definitions.end() ? nullptr : &*found;
}

// The name alone decides: a present definition is returned unchanged, even if the other fields
// differ. The id of the argument is not used.
const MsV7TagDefinition& MsV7TagSet::addDefinition(const MsV7TagDefinition& definition) {
  for (const MsV7TagDefinition& present : m_definitions) {
    if (present.name == definition.name) return present;
  }
  m_definitions.push_back(definition);
  m_definitions.back().id = static_cast<std::uint16_t>(m_definitions.size());
  return m_definitions.back();
}

Status MsV7TagSet::keepOrigin(const MsV7TagDefinition& from, KyDbAttributeDefinition& made) const {
  const bool isNamedByTag = m_definitions.size() == 1 && m_name.startsWith(from.name.left(kTagNameStem));
  if (m_name.isEmpty() || (isNamedByTag && from.type == MsTagType::Text)) return Status::Ok;
  return keepTagOrigin({m_name, static_cast<std::uint16_t>(from.type)}, made);
}

std::unique_ptr<KyDbAttributeDefinition> MsV7TagSet::makeDwgAttributeDefinition(std::uint16_t id) const {
  const MsV7TagDefinition* from = findDefinition(id);
  if (!from || from->name.isEmpty()) return nullptr;
  KyString text = from->showDefault();
  if (from->type == MsTagType::Double) text.format(L"%f", from->defaultDouble);
  // 64 letters of at most four bytes fit in 256 bytes, so only longer texts take the way through
  // bytes that cuts them.
  if (text.length() > kLongestDefault / 4) text = bytesToWide(wideToBytes(text, kProcessPage, kLongestDefault));

  auto definition = std::make_unique<KyDbAttributeDefinition>();
  FirstFailure result;
  result.add(definition->setTextString(text));
  result.add(definition->setTag(from->name));
  result.add(definition->setPrompt(from->prompt.isEmpty() ? from->name : from->prompt));
  result.add(definition->setInvisible(from->isInvisible));
  result.add(definition->setPreset(from->isPreset));
  result.add(definition->setConstant(from->isConstant));
  result.add(definition->setVerifiable(from->isVerifiable));
  return failed(result.status()) ? nullptr : std::move(definition);
}
