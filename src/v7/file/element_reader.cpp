/*
 * Turns the bytes of a design into top-level elements, one for each call of readNextElement(),
 * until it returns null. Each round looks at the header without moving, steps over the element's
 * own bytes, then creates and reads it. Components that follow are hung into it before it is
 * returned, and every element read gets its linkages and is entered by its id. Whatever cannot be
 * read is stepped over and partly counted as a loss. The file header has to be registered before
 * later elements are read, since the database tells their dimension.
 */
#include "v7/file/element_reader.h"

#include "core/values/byte_stream.h"
#include "core/values/linkages.h"
#include "core/values/nesting.h"
#include "v7/element/factories.h"
#include "v7/element/words.h"

namespace {

bool hasComponents(std::uint8_t type) { return v7::is(type, MsElementTrait::HasComponents); }

// With its components, as its header tells; 0 for an element of a kind that has none.
std::size_t bytesWithComponents(std::uint8_t type, std::span<const std::uint8_t> bytes) {
  using namespace v7::type;
  // These two kinds count in 32 bits, high word first: the words 1 and 2 mean 65538 words behind
  // the count.
  const bool countsInTwoWords = type == kBSplineCurve || type == kBSplineSurface;
  const std::size_t counted = v7::kCountWord + (countsInTwoWords ? 2 : 1);
  if (bytes.size() < 2 * counted) return 0;
  std::size_t words = v7::wordAt(bytes.data(), v7::kCountWord);
  if (countsInTwoWords) {
    words = words << 16 | v7::wordAt(bytes.data(), v7::kCountWord + 1);
  } else if (!hasComponents(type) && type != kSurface && type != kSolid && type != kSharedCellDef) {
    return 0;
  }
  return 2 * (counted + words);
}

}  // namespace

MsV7ElementReader::Next MsV7ElementReader::peek() {
  // The position can lie behind the image, as it moves by lengths that the file tells; without the
  // limit subspan() would be undefined.
  const std::span<const std::uint8_t> rest = m_image.subspan(std::min(m_position, m_image.size()));
  if (rest.size() >= 2 && v7::wordAt(rest.data(), 0) == v7::kEndOfDesign) return Next::EndOfDesign;
  if (rest.size() <= 2 * v7::kHeaderWords) return Next::EndOfImage;
  m_peek.fromBytes(rest);
  return Next::Element;
}

bool MsV7ElementReader::isWanted() const {
  // A drawn element with too short a header is refused in either kind of load.
  if (v7::is(m_peek.type, MsElementTrait::Drawn) && !m_peek.longEnough) return false;
  return m_load == MsV7Database::Load::Everything || m_peek.type == v7::type::kDigitizer ||
         m_peek.type == v7::type::kLevelSymbology ||
         (m_peek.type == v7::type::kApplication && m_peek.level == v7::application::kViewport) ||
         (m_peek.type == v7::type::kFileHeader && m_peek.level == v7::fileheader::kHeader);
}

std::span<const std::uint8_t> MsV7ElementReader::ownBytes() const {
  // Cut at the end of the image. The subtraction needs a position within it, which holds after
  // peek() has found an element.
  return m_image.subspan(m_position, std::min(ownLength(), m_image.size() - m_position));
}

std::unique_ptr<MsV7Element> MsV7ElementReader::create(std::span<const std::uint8_t> bytes) const {
  if (!m_peek.isExtendedTcb()) return MsV7Element::createFromHeader(m_peek, m_database.is3D());
  // The signature takes bytes 36 to 39, the last four of the head; a block without a byte behind
  // the head is not created.
  if (bytes.size() <= MsV7ExtendedTcb::kHeadBytes) return nullptr;
  std::uint32_t signature;
  std::memcpy(&signature, bytes.data() + MsV7ExtendedTcb::kHeadBytes - 4, sizeof signature);
  return MsV7ExtendedTcb::createFromSignature(signature);
}

// Some programs mark the header of a complex element as a component too. Any other component is one without its
// element. (In a file header the same bit tells the dimension.)
bool MsV7ElementReader::isTopLevel(std::size_t start) {
  if (m_peek.complex && m_peek.type != v7::type::kFileHeader) {
    // A marked header inside the range of an element that was passed over belongs to that one, so
    // it does not become an element of its own.
    return hasComponents(m_peek.type) && start >= m_passedOverEnd;
  }
  m_passedOverEnd = 0;  // whatever a length has told
  return true;
}

void MsV7ElementReader::passOver(std::size_t start, std::span<const std::uint8_t> bytes) {
  // Inside a range already passed over nothing is counted again, so a lost complex element is one
  // loss, whatever its components are.
  if (start < m_passedOverEnd) return;
  m_passedOverEnd = start + bytesWithComponents(m_peek.type, bytes);
  noteLoss();
}

void MsV7ElementReader::noteLoss() {
  const bool isCut = m_position > m_image.size();  // which is told of the file
  if (isCut || m_peek.deleted || m_load != MsV7Database::Load::Everything) return;
  if (v7::is(m_peek.type, MsElementTrait::Body)) {
    ++m_database.readLosses().solids;
  } else if (v7::is(m_peek.type, MsElementTrait::Drawn)) {
    ++m_database.readLosses().unread;
  }
}

std::unique_ptr<MsV7Element> MsV7ElementReader::readNextElement() {
  Next next = Next::Element;
  while ((next = peek()) == Next::Element) {
    const std::size_t start = m_position;
    const std::span<const std::uint8_t> bytes = ownBytes();
    // Moved before reading, so that a failure continues at the next element; noteLoss() also
    // relies on it to recognize an element that the image cuts off.
    m_position += ownLength();
    // isTopLevel() goes first because it also ends the passed-over range, which has to happen for
    // unwanted elements too.
    std::unique_ptr<MsV7Element> element = isTopLevel(start) && isWanted() ? create(bytes) : nullptr;
    MsByteStream stream(MsByteStream::Read, bytes);
    if (!element || failed(element->read(stream))) {
      passOver(start, bytes);
      continue;
    }
    if (hasComponents(m_peek.type)) element->setComplex(false);
    finishElement(*element, bytes);
    // A count beyond the element's own words means that components follow.
    if (element->getWordCount() <= m_peek.totalWords || readComponents(*element, start)) return element;
    m_database.readLosses().isCutOff = true;
    return nullptr;
  }
  // A design may end right behind its last element, without a mark.
  m_database.readLosses().isCutOff = next == Next::EndOfImage && m_position != m_image.size();
  return nullptr;
}

bool MsV7ElementReader::readComponents(MsV7Element& top, std::size_t start) {
  // A stack in place of recursion. With a parent that ends at byte 900 and a nested cell that ends
  // at 500, components before 500 go to the cell; then its frame is popped and the rest go to the
  // parent.
  m_frames.assign(1, {&top, start});
  while (!m_frames.empty()) {
    const Frame frame = m_frames.back();
    if (m_position >= frame.end()) {
      m_frames.pop_back();
      continue;
    }
    const Next next = peek();
    if (next == Next::EndOfImage) return false;
    // The position stays on this element, so the next call of readNextElement() begins with it.
    if (next == Next::EndOfDesign || !m_peek.complex) return true;  // fewer components than the lengths told
    const std::size_t componentStart = m_position;
    const std::span<const std::uint8_t> bytes = ownBytes();
    m_position += ownLength();
    if (m_peek.deleted) {  // with the components of its own
      m_position = std::max(m_position, componentStart + bytesWithComponents(m_peek.type, bytes));
      continue;
    }
    MsByteStream stream(MsByteStream::Read, bytes);
    MsV7Element* component = nullptr;
    if (!isWanted() || failed(frame.parent->readChild(stream, m_database.is3D(), component)) || !component) {
      noteLoss();
      continue;
    }
    finishElement(*component, bytes);
    m_database.recordComponentParent(*component, *frame.parent);
    if (component->getWordCount() <= m_peek.totalWords) continue;
    const Frame inner{component, componentStart};
    if (std::ssize(m_frames) < kDeepestNesting) {
      m_frames.push_back(inner);
    } else {  // deeper ones are left out
      // The component itself has been attached already; only what lies inside it is jumped over.
      m_position = std::max(m_position, inner.end());
    }
  }
  return true;
}

void MsV7ElementReader::finishElement(MsV7Element& element, std::span<const std::uint8_t> bytes) {
  if (element.getType() == v7::type::kSharedCell) element.setDefinition(&m_database);
  readLinkages(element, bytes);
  m_database.registerElementId(element);
}

void MsV7ElementReader::readLinkages(MsV7Element& element, std::span<const std::uint8_t> bytes) {
  if (element.getLinkageStart() >= element.getWordsToFollow()) return;
  MsByteStream stream(MsByteStream::Read, bytes);
  std::size_t position = 2 * std::size_t{element.getLinkageStart()};
  // Four bytes are the least that is read here: count, kind and the id word.
  while (position + 4 <= bytes.size()) {
    const std::uint8_t count = bytes[position];
    const std::uint8_t kind = bytes[position + 1];
    std::uint16_t id = v7::linkage::kShortDatabase;
    std::size_t idBytes = 0;
    // Without a count a linkage is 8 bytes long: two of head and six of data.
    std::uint32_t length = 6;
    if (count != 0) {
      const std::optional<std::uint32_t> known = linkageDataLength(kind, count);
      if (!known) return;  // nobody can tell where the next one begins
      length = *known;
      id = v7::wordAt(&bytes[position], 1);
      idBytes = 2;
    }
    const std::size_t next = position + 2 + length;
    // Linkages without a count hold a database key or, with one of these bits, what no element reads.
    if (count != 0 || !(kind & 0x7F)) {
      // The loop's test keeps this start within the bytes, so the length passed below cannot wrap
      // around; a linkage that runs over the end is offered only what is there.
      const std::size_t start = position + 2 + idBytes;
      stream.seek(static_cast<std::uint32_t>(start));
      // A damaged linkage costs itself, not its element.
      (void)element.readLinkage(static_cast<std::uint32_t>(std::min(next, bytes.size()) - start), kind, id, stream);
    }
    position = next;
  }
}
