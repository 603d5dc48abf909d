/*
 * Reads and writes the bodies of raster reference elements, behind the header that the base class
 * handles. On reading, the low byte of the component word picks attachment, display or clip; on
 * writing, m_part does. The templated field functions take a reader or a writer, so the order of
 * their calls is the file layout for both directions. Attachments and displays carry a second
 * block, which is found by searching for its marker word. The attachment's stored word count
 * leaves out four words for each clip, which readChild adds again and fixWordCounts takes off.
 */
#include "v7/annotation/raster.h"

#include <algorithm>

#include "v7/element/fields.h"

namespace {

constexpr std::uint16_t kExtensionMark = 0x5258;  // begins the block behind the linkages
constexpr std::uint32_t kAttachmentWords = 19;    // up to the word that counts the others, that one included
constexpr std::uint32_t kUncountedClipWords = 4;  // that word leaves them out for every clip component
// Pixel sizes are stored as whole numbers of 1/50000: 0.5 becomes 25000.
constexpr double kPixelSizeScale = 50000.0;
constexpr std::uint32_t kDisplayBytes = 556;

// What follows the element header, whatever the element says about an image.
struct RasterHead {
  std::uint16_t attributeIndex = 0;
  std::uint16_t properties = 0;
  std::uint16_t component = 0;  // the kind in the low byte

  template <class Io>
  void fields(Io& io) {
    io.zeros(2);
    io.word(attributeIndex);
    io.word(properties);
    io.zeros(2);
    io.word(component);
  }
};

// Cuts the text so that the last byte of the field stays 0, which relies on arrays that start out
// zeroed. The offset has to be below N, or the unsigned room for the text wraps around.
template <std::size_t N>
void setText(std::array<std::uint8_t, N>& field, std::string_view text, std::size_t at = 0) {
  std::copy_n(text.begin(), std::min(text.size(), N - 1 - at), field.begin() + static_cast<std::ptrdiff_t>(at));
}

// Goes behind the next marker within the element; false when there is none.
bool findMarkerWord(MsByteStream& stream) {
  // Goes word by word from where the stream stands, so a marker at an odd distance from there is
  // not seen.
  std::uint16_t word = 0;
  while (succeeded(stream.readUInt16(word))) {
    if (word == kExtensionMark) return true;
  }
  return false;
}

// The clamp keeps the conversion within 32 bits. A size below 1/50000 becomes 0, which
// extensionFields takes on reading as no size given.
std::uint32_t storedPixelSize(double size) {
  return static_cast<std::uint32_t>(std::clamp(size * kPixelSizeScale, 0.0, 4294967295.0));
}

}  // namespace

struct MsV7RasterRefAttachment::FileNameFields {
  std::array<std::uint8_t, 66> start{};
  std::array<std::uint8_t, 64> continuation{};

  // A long name stands behind a 0 byte and goes on in the continuation.
  static constexpr std::size_t kFirstPart = 64;
  KyString get() const {
    return start[0] ? textOfField(start) : textOfField(std::span(start).subspan(1)) + textOfField(continuation);
  }
  void set(const std::string& name) {
    // Up to 65 bytes fit into start with a closing 0. A name of 100 bytes puts a 0 first, 64 bytes
    // behind it and the other 36 in the continuation. That one holds 63 at most, and 64 + 63 is
    // the 127 of kLongestFileName.
    if (name.size() < start.size()) {
      setText(start, name);
    } else {
      setText(start, std::string_view(name).substr(0, kFirstPart), 1);
      setText(continuation, std::string_view(name).substr(kFirstPart));
    }
  }
};

template <class Io>
void MsV7RasterRefAttachment::attachmentFields(Io& io, std::uint16_t& wordsWithComponents, FileNameFields& name) {
  io.word(wordsWithComponents);
  io.zeros(2);
  io.bytes(name.start);
  io.byte(m_orderByte);
  io.zeros(5);
  io.vax(m_placement.origin.x);
  io.vax(m_placement.origin.y);
  io.vax(m_placement.origin.z);
  io.vax(m_placement.extentX);
  io.vax(m_placement.extentY);
  io.template ansiText<24>(m_logicalName);
  io.template ansiText<42>(m_description);
}

template <class Io>
void MsV7RasterRefAttachment::extensionFields(Io& io, FileNameFields& name) {
  std::array<std::uint8_t, 16> scales{0, 0, 0, 0, 0, 0, 0xF0, 0x3F, 0, 0, 0, 0, 0, 0, 0xF0, 0x3F};  // 1.0 twice
  // Written as they stand. On reading, these two take in the stored words, which are then dropped.
  std::uint16_t carried = 0xC000;
  std::uint16_t carriedNext = 0x0200;
  auto rotation = static_cast<std::uint32_t>(convertRadiansToV7Angle(m_placement.rotation));
  auto skew = static_cast<std::uint32_t>(convertRadiansToV7Angle(m_placement.skew));
  std::uint32_t pixelSizeX = storedPixelSize(m_placement.pixelSizeX);
  std::uint32_t pixelSizeY = storedPixelSize(m_placement.pixelSizeY);
  io.bytes(scales);
  io.bytes(name.continuation);
  io.zeros(16);
  io.word(carried);
  io.word(carriedNext);
  io.zeros(8);
  io.plainInteger(rotation);
  io.plainInteger(skew);
  io.plainInteger(pixelSizeX);
  io.plainInteger(pixelSizeY);
  // The integers are worked out from the placement in both directions, but a reader has
  // overwritten them by now, so they are turned back. A stored pixel size of 0 leaves the present
  // one alone.
  if constexpr (Io::kReads) {
    m_placement.rotation = convertV7AngleToRadians(rotation);
    m_placement.skew = convertV7AngleToRadians(skew);
    if (pixelSizeX) m_placement.pixelSizeX = pixelSizeX / kPixelSizeScale;
    if (pixelSizeY) m_placement.pixelSizeY = pixelSizeY / kPixelSizeScale;
  }
}

template <class Io>
void MsV7RasterRefAttachment::displayFields(Io& io) {
  std::uint16_t carried = 0x0203;
  // On reading, this one is taken in and dropped; the alpha at the end of the block is the one
  // that counts.
  std::uint8_t alphaInFront = m_display.alpha;  // where earlier releases left it
  io.zeros(98);
  io.word(carried);
  io.byte(m_display.contrast);
  io.byte(m_display.brightness);
  io.byte(alphaInFront);
  io.zeros(7);
  io.byte(m_display.alpha);
}

Status MsV7RasterRefAttachment::read(MsByteStream& stream) {
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  RasterHead head;
  MsV7FieldReader reader(stream);
  head.fields(reader);
  if (failed(reader.status())) return reader.status();
  // The high byte is ignored: writeDisplay stores 0x0102 and writeClip 0x0104. A kind without a
  // case becomes Other, for which nothing beyond this head is read and write adds nothing to what
  // the base class does.
  switch (head.component & 0xFF) {
    case 0:
      m_part = Part::Attachment;
      // writeAttachment stores the index 95, which puts the level word 2 * (95 + 15) = 220 bytes
      // behind the start.
      return readAttachment(stream, start + 2 * (head.attributeIndex + 15u));
    case 2:
    case 3:
      m_part = Part::Display;
      return readDisplay(stream);
    case 4:
      m_part = Part::Clip;
      m_clipKind = head.properties & 0x8000 ? ClipKind::Mask : ClipKind::Boundary;
      return readClip(stream);
    default:
      m_part = Part::Other;
      return Status::Ok;
  }
}

Status MsV7RasterRefAttachment::readAttachment(MsByteStream& stream, std::uint32_t linkageStart) {
  FileNameFields name;
  std::uint16_t words = 0;
  MsV7FieldReader reader(stream);
  attachmentFields(reader, words, name);
  if (failed(reader.status())) return reader.status();
  setWordCount(words + kAttachmentWords);
  // Taken now in case no extension follows. The continuation is still empty here, so a long name
  // has just its first 64 bytes until it is taken again below.
  m_fileName = name.get();

  stream.seek(linkageStart);
  std::uint16_t levelWord;
  if (Status status = stream.readUInt16(levelWord); failed(status)) return status;
  // The level is the low byte. The high one, which writeAttachment sets to 255 or 0, is dropped by
  // the cast.
  setLevel(static_cast<std::uint8_t>(levelWord));
  if (!findMarkerWord(stream)) return Status::Ok;
  extensionFields(reader, name);
  m_fileName = name.get();
  return reader.status();
}

Status MsV7RasterRefAttachment::readDisplay(MsByteStream& stream) {
  std::uint16_t flags = 0;
  MsV7FieldReader reader(stream);
  reader.zeros(4);
  reader.word(flags);
  m_display.isTransparent = flags & 1;
  // Without the block behind the marker, alpha, brightness and contrast keep the values they had.
  if (findMarkerWord(stream)) displayFields(reader);
  return reader.status();
}

Status MsV7RasterRefAttachment::readClip(MsByteStream& stream) {
  std::uint16_t count = 0;
  if (Status status = stream.readUInt16(count); failed(status)) return status;
  // A point takes two coordinates of four bytes each. Testing this before the resize keeps a count
  // that the element cannot hold from allocating up to 65535 points.
  if (stream.remaining() < 8u * count) return Status::EndOfStream;
  m_clipPoints.resize(count);
  MsV7FieldReader reader(stream);
  for (KyGePoint2d& point : m_clipPoints) {
    reader.coordinate(point.x);
    reader.coordinate(point.y);
  }
  return reader.status();
}

Status MsV7RasterRefAttachment::readChild(MsByteStream& stream, bool is3D, MsV7Element*& child) {
  if (Status status = MsV7Element::readChild(stream, is3D, child); failed(status)) return status;
  // The part of the child is known only after the base class has read it, so this has to come
  // second.
  if (const MsV7RasterRefAttachment* component = cast(child); component && component->m_part == Part::Clip) {
    setWordCount(getWordCount() + kUncountedClipWords);
  }
  return Status::Ok;
}

Status MsV7RasterRefAttachment::write(MsByteStream& stream) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  switch (m_part) {
    case Part::Attachment:
      return writeAttachment(stream);
    case Part::Display:
      return writeDisplay(stream);
    case Part::Clip:
      return writeClip(stream);
    case Part::Other:
      break;
  }
  return Status::Ok;
}

Status MsV7RasterRefAttachment::writeAttachment(MsByteStream& stream) {
  const std::string fileName = m_fileName.toAnsi();
  // The limit is for the converted bytes. Beyond it, FileNameFields would cut off the end of the
  // name without a word.
  if (fileName.size() > kLongestFileName) return Status::UnusableName;
  FileNameFields name;
  name.set(fileName);
  MsV7FieldWriter writer(stream);
  RasterHead{95, 0x0E00, 0}.fields(writer);
  std::uint16_t wordsWithComponents = 0;  // filled in when they are written
  attachmentFields(writer, wordsWithComponents, name);
  writer.byte(getLevel());
  writer.byte(m_isLoaded ? 255 : 0);
  writer.zeros(4);
  // None of these equals the marker, or a reader would stop in front of the real one.
  for (std::uint16_t word : {0x1003, 0x7D2F, 0x0070, 0x0000, 0x104B}) writer.word(word);
  writer.word(kExtensionMark);
  extensionFields(writer, name);
  writer.zeros(20);
  return writer.status();
}

Status MsV7RasterRefAttachment::writeDisplay(MsByteStream& stream) {
  // The base class has just written the header, so the element began that many bytes back.
  const std::uint32_t start = stream.tell() - 2 * v7::kHeaderWords;
  MsV7FieldWriter writer(stream);
  RasterHead{6, 0x0800, 0x0102}.fields(writer);
  writer.zeros(4);
  writer.word(m_display.isTransparent);
  writer.zeros(2);
  writer.word(0x10FF);
  writer.word(kExtensionMark);
  displayFields(writer);
  // Pads the element to kDisplayBytes, header included. The fields above have to stay within that
  // size, since the difference is unsigned.
  writer.zeros(start + kDisplayBytes - stream.tell());
  return writer.status();
}

Status MsV7RasterRefAttachment::writeClip(MsByteStream& stream) const {
  const auto count = static_cast<std::uint16_t>(m_clipPoints.size());
  MsV7FieldWriter writer(stream);
  // The index is four words for each point and four more: 5 points give 24. At kMostClipPoints it
  // is 64004, which still fits 16 bits; 16383 points would reach 65536.
  RasterHead{static_cast<std::uint16_t>((count + 1) * 4), static_cast<std::uint16_t>(isMask() ? 0x8000 : 0), 0x0104}
      .fields(writer);
  writer.word(count);
  for (const KyGePoint2d& point : m_clipPoints) {
    writer.coordinate(point.x);
    writer.coordinate(point.y);
  }
  return writer.status();
}

Status MsV7RasterRefAttachment::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                              std::uint32_t componentBytes) {
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7Element::fixWordCounts(stream, ownBytes, linkageBytes, componentBytes); failed(status)) {
    return status;
  }
  if (m_part != Part::Attachment) return Status::Ok;
  // With 400 own bytes and 600 of components there are 500 words; less 19, and less 4 for a single
  // clip, the file gets 477. Reading makes 477 + 19 + 4 = 500 of it again.
  std::uint32_t words = (ownBytes + componentBytes) / 2 - kAttachmentWords;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7RasterRefAttachment* component = cast(getChild(i));
    if (component && component->m_part == Part::Clip) words -= kUncountedClipWords;
  }
  stream.seek(start + 2 * kAttachmentWords);
  return stream.writeUInt16(static_cast<std::uint16_t>(words));
}
