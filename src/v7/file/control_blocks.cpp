/*
 * Reads and writes elements that hold settings of a whole design: blocks told apart by a
 * signature, the colour table, and elements kept as raw bytes. A block is read from the base class
 * downwards: element header, block header, then its own fields if hasBody finds any. The settings
 * then hand themselves to the database through registerWith.
 */
#include "v7/file/control_blocks.h"

#include "v7/element/fields.h"
#include "v7/file/database.h"

namespace {
constexpr std::uint16_t kSmallestBody = 19;       // blocks that say less than this hold none
constexpr std::uint16_t kSequenceHeadBytes = 10;  // before the entries of an update sequence
constexpr std::uint16_t kSequenceEntries = 256;
}  // namespace

MsV7ExtendedTcb::MsV7ExtendedTcb(std::uint32_t signature)
    : MsV7Element(v7::type::kApplication, v7::application::kExtendedTcb), m_signature(signature) {}

Status MsV7ExtendedTcb::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  reader.zeros(2);
  reader.word(m_blockSize);
  reader.zeros(4);
  reader.plainInteger(m_signature);
  return reader.status();
}

Status MsV7ExtendedTcb::write(MsByteStream& stream) { return writeBlock(stream, 0); }

// Writes the block header alone; the caller must follow it with exactly bodyBytes bytes. The
// layout is the one that read takes apart: 2 bytes, the size, 4 bytes, the signature.
Status MsV7ExtendedTcb::writeBlock(MsByteStream& stream, std::uint16_t bodyBytes) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  writer.word(0);
  writer.word(bodyBytes);
  writer.plainInteger(6u);
  writer.plainInteger(m_signature);
  return writer.status();
}

// Valid only after read has set m_blockSize. Both the size that the block claims and the bytes
// really left are tested, as either can be too small.
bool MsV7ExtendedTcb::hasBody(const MsByteStream& stream) const {
  return m_blockSize >= kSmallestBody && stream.remaining() > kSequenceHeadBytes;
}

Status MsV7LineStyleSettings::read(MsByteStream& stream) {
  if (Status status = MsV7ExtendedTcb::read(stream); failed(status) || !hasBody(stream)) return status;
  constexpr std::uint32_t kBytesBehindNumber = 52;
  MsV7FieldReader reader(stream);
  reader.zeros(64);
  for (std::uint32_t& number : m_profiles) {
    reader.plainInteger(number);
    reader.zeros(kBytesBehindNumber);
  }
  for (std::size_t i = 0; i < m_further.size(); ++i) {
    // The gap lies between the numbers and not behind the last one, so reading does not run beyond
    // it. The first of these numbers follows the gap of the last profile.
    if (i > 0) reader.zeros(kBytesBehindNumber);
    reader.plainInteger(m_further[i]);
  }
  return reader.status();
}

// Hands out the numbers one per call and passes over empty places: 0, 5, 0, 7 gives 5, then 7,
// then 0 for the end. The cursor is not set back here.
std::uint32_t MsV7LineStyleSettings::nextLineStyle() {
  while (m_cursor < m_profiles.size()) {
    if (std::uint32_t number = m_profiles[m_cursor++]) return number;
  }
  return 0;
}

Status MsV7LineStyleSettings::registerWith(MsV7Database& database) { return database.registerElement(*this); }

// A mark, 0 or kRasters, that directly follows its equal is dropped; 0, 0, 3, 0 is kept as 0, 3,
// 0. Other numbers may repeat.
void MsV7UpdateSequence::append(std::uint32_t number) {
  const bool mark = number == 0 || number == kRasters;
  if (mark && !m_numbers.empty() && m_numbers.back() == number) return;
  m_numbers.push_back(number);
}

void MsV7UpdateSequence::normalize() {
  const auto rasters = std::ranges::find(m_numbers, kRasters), own = std::ranges::find(m_numbers, 0u);
  // The order of the two marks is saved before the raster marks are removed below. With no 0 in
  // the list, its position is the end, and rasters count as first.
  if (rasters != m_numbers.end()) m_rastersFirst = rasters < own;
  if (std::find(m_numbers.begin(), m_numbers.end(), 0u) == m_numbers.end()) return;
  bool fileSeen = false;
  // std::exchange returns the old value, so the first 0 stays and later ones go: kRasters, 0, 3, 0
  // becomes 0, 3.
  std::erase_if(m_numbers, [&](std::uint32_t number) {
    return number == kRasters || (number == 0 && std::exchange(fileSeen, true));
  });
}

// A number that is not in the sequence is returned itself.
std::uint32_t MsV7UpdateSequence::indexOf(std::uint32_t number) const {
  auto found = std::find(m_numbers.begin(), m_numbers.end(), number);
  return found == m_numbers.end() ? number : static_cast<std::uint32_t>(found - m_numbers.begin());
}

Status MsV7UpdateSequence::read(MsByteStream& stream) {
  if (Status status = MsV7ExtendedTcb::read(stream); failed(status) || !hasBody(stream)) return status;
  std::uint8_t flags = 0;
  MsV7FieldReader reader(stream);
  reader.zeros(8);
  reader.byte(flags);
  reader.zeros(1);
  m_rastersFirst = flags & 2;
  // hasBody has made sure of a size of at least 19, so the subtraction cannot wrap. A full block
  // of 266 bytes gives 256 entries.
  const std::uint32_t limit = std::min<std::uint32_t>(getBlockSize() - kSequenceHeadBytes, stream.remaining());
  bool fileSeen = false;
  while (m_numbers.size() < limit) {
    std::uint8_t number = 0;
    reader.byte(number);
    // The first 0 is an entry, while a second one is the padding that write puts behind the list.
    if (number == 0 && std::exchange(fileSeen, true)) break;
    m_numbers.push_back(number);
  }
  return reader.status();
}

Status MsV7UpdateSequence::write(MsByteStream& stream) {
  if (Status status = writeBlock(stream, kSequenceHeadBytes + kSequenceEntries); failed(status)) return status;
  const std::size_t count = std::min<std::size_t>(m_numbers.size(), kSequenceEntries);
  MsV7FieldWriter writer(stream);
  writer.zeros(8);
  // Both values set the lowest bit; the 2 in 3 is the bit that read tests.
  writer.byte(m_rastersFirst ? 3 : 1);
  writer.zeros(1);
  // An entry is one byte, so a number from 256 up would lose its high part.
  for (std::size_t i = 0; i < count; ++i) writer.byte(static_cast<std::uint8_t>(m_numbers[i]));
  writer.zeros(static_cast<std::uint32_t>(kSequenceEntries - count));
  return writer.status();
}

Status MsV7UpdateSequence::registerWith(MsV7Database& database) { return database.registerElement(*this); }

void MsV7ColorTable::reset() {
  fillFromDwgPalette();
  m_loaded = false;
}

Status MsV7ColorTable::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  std::uint16_t screen = 0;
  MsV7FieldReader reader(stream);
  reader.zeros(8);
  reader.word(screen);
  // A table for another screen is no error, but m_loaded stays false, so registerWith passes it
  // over.
  if (failed(reader.status()) || screen != 0) return reader.status();
  // The colours are read into a copy, so a table that breaks off leaves the present ones as they
  // were.
  MsRgbTable colors = m_colors;
  for (std::size_t i = 0; i < colors.size(); ++i) {
    // Entry 0 of the file goes to index 255, entry 1 to index 0, entry 2 to index 1. write uses
    // the same shift.
    MsRgb& color = colors[(i + 255) % 256];  // the background comes first
    reader.byte(color.red);
    reader.byte(color.green);
    reader.byte(color.blue);
  }
  if (failed(reader.status())) return reader.status();
  m_colors = colors;
  m_loaded = true;
  return Status::Ok;
}

Status MsV7ColorTable::write(MsByteStream& stream) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  // This integer and the six zeros fill the ten bytes before the colours; the last two are the
  // screen, 0, which read requires.
  writer.integer(420u);
  writer.zeros(6);
  for (std::size_t i = 0; i < m_colors.size(); ++i) {
    const MsRgb& color = m_colors[(i + 255) % 256];
    writer.byte(color.red);
    writer.byte(color.green);
    writer.byte(color.blue);
  }
  writer.zeros(2);
  for (int i = 0; i < 64; ++i) writer.byte(' ');
  return writer.status();
}

// That of another screen was not read.
Status MsV7ColorTable::registerWith(MsV7Database& database) {
  return m_loaded ? database.registerElement(*this) : Status::Ok;
}

Status MsV7RawElement::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  // The stored count leaves out the first two words, and a word has two bytes: 34 words to follow
  // make 72 bytes.
  const std::uint32_t own = 2 * (getWordsToFollow() + 2);
  const std::uint32_t header = 2 * v7::kHeaderWords;
  std::span<const std::uint8_t> body;
  // An element no longer than its header has an empty body; without the test the unsigned
  // difference would wrap to a huge size.
  if (Status status = stream.readView(body, own > header ? own - header : 0); failed(status)) return status;
  // The view does not own its bytes, so they are copied for write to give back unchanged.
  m_body.assign(body.begin(), body.end());
  return Status::Ok;
}

Status MsV7RawElement::write(MsByteStream& stream) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  return stream.writeBytes(m_body.data(), static_cast<std::uint32_t>(m_body.size()));
}
