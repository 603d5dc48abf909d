/*
 * Reads and writes tag elements of a V7 file, measures them and estimates their size. One template
 * names the fixed fields for both directions, so that reading and writing cannot drift apart.
 * Behind these fields stand the length of the value, two zero bytes and the value itself, whose
 * form depends on the value type; the type must therefore be known before the value is touched.
 * Values that are extended data go through the functions for tag entries, and such tags are also
 * announced to the database under their target's id.
 */
#include "v7/annotation/tag.h"

#include "common/blocks/attributes.h"
#include "core/session/losses.h"
#include "v7/annotation/tag_entries.h"
#include "v7/annotation/text_attributes.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"

namespace {

template <class Io>
void plainPoint(Io& io, KyGePoint3d& point) {
  io.plainTruncated(point.x);
  io.plainTruncated(point.y);
  io.plainTruncated(point.z);
}

template <class Io>
void constant(Io& io, std::uint16_t value) {  // written so by every program, and not looked at
  io.word(value);
}

}  // namespace

// Integers stand with their low word first here, other than in most elements.
template <class Io>
void MsV7Tag::fields(Io& io) {
  io.plainInteger(m_sequenceNumber);
  constant(io, 3);
  // Values that share a word are packed, passed through io and unpacked again. A reader replaces
  // the packed word, so the unpacking brings in what the file says; with a writer it gives back
  // what was there. The member has the opposite sense of the stored bit, hence the copy.
  bool isAttached = !m_isOffsetForm;
  auto flags =
      packBits16(1, isAttached, 1, m_isRelativeToOrigin, 1, m_isInvisible, 1, true, 1, m_isDefinitionInvisible);
  io.word(flags);
  unpackBits16(flags, 1, &isAttached, 1, &m_isRelativeToOrigin, 1, &m_isInvisible, 1, nullptr, 1,
               &m_isDefinitionInvisible);
  m_isOffsetForm = !isAttached;
  // The flags have to be through io by now: in reading, they decide which of the two forms
  // follows.
  if (isAttached) {
    io.plainInteger(m_targetElementId);
    io.zeros(6);
    constant(io, 0x0700);
  } else {
    plainPoint(io, m_offset);
  }
  plainPoint(io, m_origin);
  io.plainInteger(m_setId);
  io.word(m_definitionId);
  // The enumeration travels through a plain word, as io needs a 16 bit variable that it can also
  // fill.
  auto type = static_cast<std::uint16_t>(m_valueType);
  io.word(type);
  m_valueType = static_cast<MsTagType>(type);
  io.zeros(6);

  auto look = packBits16(1, m_hasSpacing, 1, false, 1, m_isUnderlined, 1, m_hasSlant, 1, m_isVertical);
  io.word(look);
  unpackBits16(look, 1, &m_hasSpacing, 1, nullptr, 1, &m_isUnderlined, 1, &m_hasSlant, 1, &m_isVertical);
  io.vax(m_slant);
  io.vax(m_characterSpacing);
  io.vax(m_underlineSpacing);
  io.plainTruncated(m_lengthMultiplier);
  io.plainTruncated(m_heightMultiplier);
  m_place.plainTurn(io);
  io.zeros(12);
  io.byte(m_font);
  io.byte(m_justification);
  io.zeros(4);
}

Status MsV7Tag::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  fields(reader);
  std::uint16_t length = 0;
  reader.word(length);
  reader.zeros(2);
  if (failed(reader.status())) return reader.status();
  if (m_valueType == MsTagType::Text) {
    const Status status = readV7Letters(stream, length, m_valueText);
    m_displayText = m_valueText;
    return status;
  }
  std::span<const std::uint8_t> value;
  // A length beyond the end of the element is cut to what is there: with 24 announced and 10 bytes
  // left, the value has 10 bytes.
  if (Status status = stream.readView(value, std::min<std::uint32_t>(length, stream.remaining())); failed(status)) {
    return status;
  }
  return readValue(value);
}

Status MsV7Tag::readValue(std::span<const std::uint8_t> value) {
  // The stream covers the value alone, so a number that is cut short cannot take bytes from behind
  // it.
  MsByteStream stream(MsByteStream::Read, value);
  MsV7FieldReader reader(stream);
  switch (m_valueType) {
    case MsTagType::Integer:
      reader.plainInteger(m_integerValue);
      m_displayText.format(L"%d", m_integerValue);
      break;
    case MsTagType::Double:
      reader.vax(m_doubleValue);
      m_displayText = showTagNumber(m_doubleValue);
      break;
    case MsTagType::List:
      m_isPlain = false;
      m_entryList = readTagEntries(value);
      break;
    default:
      // A value of an unknown type is no error, but its content is not taken over.
      m_isPlain = false;
  }
  return reader.status();
}

Status MsV7Tag::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  fields(writer);
  if (m_valueType == MsTagType::Text) recordLostLetters(m_valueText);
  for (const KyDbXDataItem& item : m_entryList) {
    if (const KyString* text = std::get_if<KyString>(&item.value)) recordLostLetters(*text);
  }
  // The value is written to a stream of its own first, because its length stands before it.
  MsByteStream value(MsByteStream::Write);
  if (Status status = writeValue(value); failed(status)) return status;
  writer.word(static_cast<std::uint16_t>(value.length()));
  writer.zeros(2);
  if (failed(writer.status())) return writer.status();
  if (Status status = stream.writeBytes(value.bytes().data(), value.length()); failed(status)) return status;
  // Fills up to whole words. The stored length does not count the filler: a value of 5 bytes says
  // 5 and takes 6.
  return value.length() & 1 ? stream.writeByte(0) : Status::Ok;
}

Status MsV7Tag::writeValue(MsByteStream& stream) const {
  MsV7FieldWriter writer(stream);
  switch (m_valueType) {
    case MsTagType::Integer:
      writer.plainInteger(m_integerValue);
      return writer.status();
    case MsTagType::Double:
      writer.vax(m_doubleValue);
      return writer.status();
    case MsTagType::List:
      return writeTagEntries(m_entryList, stream);
    default:
      const std::string text = m_valueText.toAnsi();
      // The closing zero belongs to the value and counts in its length: "AB" takes 3 bytes.
      return stream.writeBytes(text.c_str(), static_cast<std::uint32_t>(text.size() + 1));
  }
}

std::uint32_t MsV7Tag::estimateWords() const {
  MsByteStream value(MsByteStream::Write);
  (void)writeValue(value);  // what cannot be written takes no room
  // Bytes are rounded up to words, so a value of 5 bytes counts as 3.
  return MsV7GrElement::estimateWords() + 64 + (value.length() + 1) / 2;
}

Status MsV7Tag::registerWith(MsV7Database& file) {
  if (hasEntryListValue()) file.addEntryListTag(m_targetElementId, *this);
  return Status::Ok;
}

// A box around the text whatever its justification.
void MsV7Tag::computeRange() {
  // The multipliers are negative for mirrored text, while the box needs plain sizes.
  const double height = std::abs(m_heightMultiplier) / v7::kTextSizeUnit;
  const double length = std::abs(m_lengthMultiplier) / v7::kTextSizeUnit * static_cast<double>(m_valueText.length());
  const double x = m_isVertical ? height : length;
  const double y = m_isVertical ? length : height;
  KyDbExtents range;
  // The box reaches one text size to the left and below, and two to the right and above. A text 4
  // long and 1 high gets -4 to 8 and -1 to 2, before the corners are turned into the design.
  for (const KyGeVector3d& corner : {KyGeVector3d{-x, -y, 0}, {2 * x, -y, 0}, {2 * x, 2 * y, 0}, {-x, 2 * y, 0}}) {
    range.addPoint(m_place.getOrigin() + m_place.toDesign(corner));
  }
  setRange(range.minPoint(), range.maxPoint());
}
