/*
 * Reads and writes settings that consist of a fixed head, a body from the derived class and a name
 * in a linkage. headFields lists the head once for both directions, so the two cannot drift apart.
 * The word at which the linkages begin is known only when the sizes are, so fixWordCounts goes
 * back and fills it in, and getLinkageStart uses it on reading.
 */
#include "v7/element/named_setting.h"

#include "v7/element/fields.h"

namespace {
constexpr std::uint16_t kNameLinkage = 22;
}

MsV7NamedSetting::MsV7NamedSetting(std::uint16_t word16, std::uint16_t word17)
    : MsV7Element(v7::type::kSettings, v7::settings::kNamedSetting), m_word16(word16), m_word17(word17) {}

template <class Io>
void MsV7NamedSetting::headFields(Io& io) {
  io.word(m_word14);
  io.word(m_attributeIndex);
  io.word(m_word16);
  io.word(m_word17);
  // Radix 50 packs three characters into a word: nine words for 27 characters, two for the 6 of
  // the name.
  io.template radix50<9>(m_description);
}

std::uint32_t MsV7NamedSetting::getLinkageStart() const {
  // The index does not count the first 16 words: 64 means that the linkages start at word 80. With
  // 0 the base class decides.
  return m_attributeIndex ? m_attributeIndex + 16u : MsV7Element::getLinkageStart();
}

Status MsV7NamedSetting::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  headFields(reader);
  readBody(reader);
  return reader.status();
}

Status MsV7NamedSetting::write(MsByteStream& stream) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  headFields(writer);
  writeBody(writer);
  return writer.status();
}

Status MsV7NamedSetting::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id, MsByteStream& stream) {
  // The name fills two words, so a linkage of less than 4 bytes cannot hold it.
  if (id != kNameLinkage || size < 4) return MsV7Element::readLinkage(size, header, id, stream);
  MsV7FieldReader reader(stream);
  reader.radix50<2>(m_name);
  return reader.status();
}

Status MsV7NamedSetting::writeLinkages(MsByteStream& stream) {
  MsV7FieldWriter writer(stream);
  // The low byte counts the words that follow: the id and two for the name.
  writer.word(0x1003);
  writer.word(kNameLinkage);
  writer.radix50<2>(m_name);
  if (failed(writer.status())) return writer.status();
  return MsV7Element::writeLinkages(stream);
}

Status MsV7NamedSetting::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                       std::uint32_t componentBytes) {
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7Element::fixWordCounts(stream, ownBytes, linkageBytes, componentBytes); failed(status)) {
    return status;
  }
  // Word 15 is m_attributeIndex. With 200 bytes, 40 of them linkages, it becomes 160 / 2 - 16 =
  // 64.
  stream.seek(start + 2 * 15);
  return stream.writeUInt16(static_cast<std::uint16_t>((ownBytes - linkageBytes) / 2 - 16));
}

// The 13 are four words and nine of description, the 4 are the name linkage.
std::uint32_t MsV7NamedSetting::estimateWords() const { return MsV7Element::estimateWords() + 13 + bodyWords() + 4; }
