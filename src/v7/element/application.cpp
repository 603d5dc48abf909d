/*
 * Reads and writes three kinds of application element: settings, the layout of windows on the
 * screen, and data blocks told apart by a signature. Each read and write first lets the base class
 * handle the common part, then goes through the body in file order. The settings describe that
 * order once, in templates that take either a reader or a writer; the other two have separate code
 * for each direction, which has to be kept in step by hand. Data blocks that name a raster
 * settings file lead on to the import of its images.
 */
#include "v7/element/application.h"

#include "v7/annotation/image_manager.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"

namespace {

// Length of a written data element, common part included. In a data part 24 bytes come before the
// data, 1468 are kept for it and 4 follow, which leaves 36 for the base class.
constexpr std::uint32_t kInfoBytes = 1532;

// In memory a pixel is a double, in the file a signed word. The clamp comes first because casting
// a double outside the range of the integer is undefined: 40000 is stored as 32767. The second
// cast brings the sign back, so 0xFFFB is read as -5.
template <class Io>
void pixel(Io& io, double& value) {
  auto stored = static_cast<std::uint16_t>(static_cast<std::int16_t>(std::clamp(value, -32768.0, 32767.0)));
  io.word(stored);
  if constexpr (Io::kReads) value = static_cast<std::int16_t>(stored);
}

template <class Io>
void pixels(Io& io, MsCornerRect& rect) {
  for (KyGePoint2d* corner : {&rect.minimum, &rect.maximum}) {
    pixel(io, corner->x);
    pixel(io, corner->y);
  }
}

}  // namespace

// One record takes 120 bytes: 8 for the words and gaps, 8 for the value, 104 of zeros. Eight of
// them fill the space from byte 52 to 1012, where bytes1012 starts.
template <class Io>
void MsV7TcbViewRecord::fields(Io& io) {
  io.word(flags);
  io.zeros(2);
  io.word(carriedWord);
  io.zeros(2);
  io.vax(carriedValue);
  io.zeros(104);
}

MsV7ApplicationTcb::MsV7ApplicationTcb() : MsV7GrElement(v7::type::kApplication, v7::application::kTcb) {
  setGraphic(false);
}

// The order of the calls is the file format, and a field added or resized moves all that follow.
// The numbers in the carried names serve as a check: bytes1130 ends at 1134, the angle precision
// and three zeros take 4 bytes, and word1138 comes next.
template <class Io>
void MsV7ApplicationTcb::fields(Io& io) {
  io.vax(m_carried.value36);
  io.vax(m_carried.value44);
  for (MsV7TcbViewRecord& view : m_views) view.fields(io);
  io.bytes(m_carried.bytes1012);
  io.template radix50<2>(m_carried.name1016);
  io.vax(m_carried.value1020);
  io.template radix50<2>(m_carried.name1028);
  // A coordinate takes 4 bytes here, a vax value 8, so the two calls cannot be exchanged.
  io.coordinate(m_carried.value1032);
  for (double& value : m_carried.values1036) io.vax(value);
  io.coordinate(m_carried.value1052);
  io.template radix50<2>(m_carried.name1056);
  io.vax(m_carried.value1060);
  io.template radix50<2>(m_carried.name1068);
  io.bytes(m_carried.bytes1072);
  for (std::uint16_t& word : m_carried.words1076) io.word(word);
  io.template ansiText<50>(m_carried.text1080);
  io.bytes(m_carried.bytes1130);
  io.byte(m_anglePrecision);
  io.zeros(3);
  io.word(m_carried.word1138);
  io.vax(m_gridRatio);
  for (std::uint16_t& word : m_carried.words1148) io.word(word);
  io.bytes(m_carried.bytes1154);
  io.vax(m_carried.value1172);
  for (double& value : m_carried.values1180) io.coordinate(value);
}

Status MsV7ApplicationTcb::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  fields(reader);
  return reader.status();
}

Status MsV7ApplicationTcb::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  fields(writer);
  return writer.status();
}

Status MsV7ApplicationTcb::registerWith(MsV7Database& database) { return database.registerElement(*this); }

Status MsV7ApplicationViewport::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  // These 48 bytes are what write fills with three integers, 24 zeros and three more integers;
  // likewise the 12 before each view are an integer and 8 zeros.
  reader.zeros(48);
  MsCornerRect screen;
  pixels(reader, screen);
  // A rectangle without width or height, or with its corners reversed, leaves m_screen as it was,
  // which is 1024 by 768 in a new element.
  const bool hasSize = screen.maximum.x > screen.minimum.x && screen.maximum.y > screen.minimum.y;
  if (hasSize) m_screen = screen;  // some programs leave it empty
  reader.zeros(24);
  for (MsCornerRect& view : m_views) {
    reader.zeros(12);
    pixels(reader, view);
  }
  return reader.status();
}

Status MsV7ApplicationViewport::write(MsByteStream& stream) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  for (std::uint32_t value : {0x01E10000u, 1024u, 1024u}) writer.plainInteger(value);
  writer.zeros(24);
  for (std::uint32_t value : {0u, 1u, 0u}) writer.plainInteger(value);
  pixels(writer, m_screen);
  writer.zeros(24);
  for (MsCornerRect& view : m_views) {
    writer.plainInteger(1u);
    writer.zeros(8);
    pixels(writer, view);
  }
  // read stops after the last view, so this tail matters to the file alone.
  writer.zeros(320);
  writer.plainInteger(1u);
  writer.zeros(12);
  return writer.status();
}

Status MsV7ApplicationViewport::registerWith(MsV7Database& database) { return database.registerElement(*this); }

MsV7ApplicationInfo::MsV7ApplicationInfo(std::uint16_t signature, Part part, std::uint32_t sequence)
    : MsV7GrElement(v7::type::kApplication, v7::application::kInfo),
      m_signature(signature),
      m_part(part),
      m_sequence(sequence) {}

Status MsV7ApplicationInfo::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  reader.word(m_signature);
  if (isRasterApplication()) {
    reader.zeros(12);
    // The string comes straight from the stream, past the reader, so an error of the reader has to
    // be caught first.
    if (failed(reader.status())) return reader.status();
    return stream.readTerminatedString(m_settingsFile, false);
  }
  // With other signatures nothing after the signature is looked at.
  if (!hasParts()) return reader.status();
  std::uint16_t part = 0;
  reader.zeros(4);
  reader.word(part);
  m_part = static_cast<Part>(part);
  // A head holds no data, and its sequence number is left unread.
  if (m_part == Part::Head) return reader.status();
  std::uint32_t size = 0;
  reader.plainInteger(m_sequence);
  reader.plainInteger(size);
  reader.zeros(8);
  // The size is used on the next step, so it must have been read without error.
  if (failed(reader.status())) return reader.status();
  std::span<const std::uint8_t> data;
  if (Status status = stream.readView(data, size); failed(status)) return status;
  // Copies the bytes, so that the element does not depend on the view into the stream.
  setData(data);
  return Status::Ok;
}

Status MsV7ApplicationInfo::write(MsByteStream& stream) {
  // Taken before the base class writes, because the length of a head is counted from the start of
  // the element.
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  if (!hasParts() || (m_part != Part::Head && m_part != Part::Data)) return Status::Ok;
  if (m_part == Part::Data && m_data.empty()) return Status::MissingObject;
  MsV7FieldWriter writer(stream);
  writer.word(m_signature);
  writer.zeros(4);
  writer.word(static_cast<std::uint16_t>(m_part));
  writer.plainInteger(m_sequence);
  if (m_part == Part::Head) {
    // The head has 12 bytes of its own here; zeros fill the rest up to kInfoBytes.
    writer.zeros(kInfoBytes - (stream.tell() - start));
    return writer.status();
  }
  const auto size = static_cast<std::uint32_t>(m_data.size());
  writer.plainInteger(size);
  writer.zeros(8);
  if (failed(writer.status())) return writer.status();
  if (Status status = stream.writeBytes(m_data.data(), size); failed(status)) return status;
  // Data of 1000 bytes is followed by 468 zeros. The minimum keeps the unsigned difference from
  // wrapping round when the data is longer than a piece. The sequence number is then repeated
  // behind the data.
  writer.zeros(kLargestPiece - std::min(size, kLargestPiece));
  writer.plainInteger(m_sequence);
  return writer.status();
}

// Only data parts of the storage are handed to the database; for the rest, Ok means there was
// nothing to register.
Status MsV7ApplicationInfo::registerWith(MsV7Database& database) {
  return isDataOf(kStorage) ? database.registerElement(*this) : Status::Ok;
}

Status MsV7ApplicationInfo::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  return isRasterApplication() ? importRasterImages(m_settingsFile, target, ids) : Status::Ok;
}
