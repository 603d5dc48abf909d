/*
 * Holds what is common to every element: the 14-word header, the tree of components, ids and
 * linkages, and the replacement of oversized elements by pieces. Reading starts with a peek that
 * picks the class, after which the stream goes back and read takes the header from word 0. Writing
 * goes the other way: header first, linkages behind the body, and fixWordCounts corrects word 1
 * once the sizes are known. Components belong to their parent and carry the complex flag, which
 * both addChild and splitChildren set. Rarely used data sits in Extras, made when first stored.
 */
#include "v7/element/element.h"

#include <algorithm>

#include "common/drawing/entity_filters.h"
#include "core/values/linkages.h"
#include "v7/element/element_extras.h"
#include "v7/element/factories.h"
#include "v7/element/fields.h"
#include "v7/element/words.h"

namespace {

constexpr std::uint32_t kRangeOffset = 0x80000000;  // between a stored range value and the coordinate

// The high word comes first, whatever the byte order inside each word: 0x00012345 becomes 0x0001,
// 0x2345.
void storeInteger(std::uint16_t* words, std::uint32_t value) {
  words[0] = static_cast<std::uint16_t>(value >> 16);
  words[1] = static_cast<std::uint16_t>(value);
}

// XOR with the offset flips the sign bit, so that stored values sort as unsigned numbers.
// 0x80000000 in the file is coordinate 0, and 0x7FFFFFFF is -1. The same XOR in write turns it
// back.
std::int32_t rangeValue(const std::uint8_t* header, std::uint32_t word) {
  return static_cast<std::int32_t>(v7::integerAt(header, word) ^ kRangeOffset);
}

}  // namespace

MsV7Element::MsV7Element(std::uint8_t type, std::uint8_t level) : m_type(type), m_level(level) {}
// Defined here because the unique_ptr to Extras needs the complete type to delete it, and the
// header only declares that type.
MsV7Element::~MsV7Element() = default;

// For writers only: it allocates on first use. Getters test m_extras themselves, so that asking an
// element costs no memory.
MsV7Element::Extras& MsV7Element::extras() {
  if (!m_extras) m_extras = std::make_unique<Extras>();
  return *m_extras;
}

// Words 0 and 1 are not in the words to follow, hence the 2. Children add theirs recursively; an
// element with 16 words to follow and one child of 20 total words gives 38.
std::uint32_t MsV7Element::getTotalWords() const {
  std::uint32_t words = m_wordsToFollow + 2;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    if (const MsV7Element* child = getChild(i)) words += child->getTotalWords();
  }
  return words;
}

// The kinds table gives a shared cell definition the Drawn trait, but the definition itself is not
// an instance in the drawing, so it is taken out here.
bool MsV7Element::isDrawn() const {
  return v7::is(getType(), MsElementTrait::Drawn) && getType() != v7::type::kSharedCellDef;
}

// Takes the children's ranges as they stand and does not compute them, so nested elements need
// theirs brought up to date from the inside out.
void MsV7Element::computeRange() {
  KyDbExtents box;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7Element* child = getChild(i);
    if (!child || !child->countsForRange()) continue;
    box.addPoint(child->getRangeLow());
    box.addPoint(child->getRangeHigh());
  }
  // When no child counts, the box is empty and the former range is kept instead of being
  // overwritten by a meaningless one.
  if (!box.isEmpty()) setRange(box.minPoint(), box.maxPoint());
}

MsV7IdState MsV7Element::getLinkage7D2F(std::uint32_t& id) const {
  id = m_id;
  return m_idState;
}

void MsV7Element::setLinkage7D2F(MsV7IdState state, std::uint32_t id) {
  m_idState = state;
  m_id = id;
}

// Changes the state and keeps the number. Going from Stored to InMemory, for instance, stops
// writeLinkages from writing the id while getLinkage7D2F still reports it.
void MsV7Element::setLinkage7D2FFlag(MsV7IdState state) { m_idState = state; }

std::span<const MsV7DatabaseLinkage> MsV7Element::getDatabaseLinkages() const {
  if (!m_extras) return {};
  return m_extras->databaseLinkages;
}

void MsV7Element::addDatabaseLinkage(const MsV7DatabaseLinkage& linkage) {
  extras().databaseLinkages.push_back(linkage);
}

const MsV7IdRecord* MsV7Element::getIdRecord() const {
  return m_extras && m_extras->idRecord ? &*m_extras->idRecord : nullptr;
}

void MsV7Element::setIdRecord(const MsV7IdRecord& record) { extras().idRecord = record; }

// Counts children and all their descendants but not the element itself: three children, one of
// them with two of its own, give 5.
std::size_t MsV7Element::getComponentCount() const {
  std::size_t count = children().size();
  for (const auto& child : children()) count += child->getComponentCount();
  return count;
}

MsV7Element* MsV7Element::getChild(std::size_t index) const {
  return index < children().size() ? children()[index].get() : nullptr;
}

// Takes ownership and marks the child as a component, which ends up as bit 7 of its first word.
// The vector is made for the first child, so that childless elements keep a null pointer.
void MsV7Element::addChild(std::unique_ptr<MsV7Element> child, Place place) {
  if (!child) return;
  child->m_complex = true;
  if (!m_children) m_children = std::make_unique<MsV7Elements>();
  m_children->insert(place == Place::First ? m_children->begin() : m_children->end(), std::move(child));
}

// Moving the pointer out first leaves this element with no children at all, not with a vector of
// null entries. The detached elements keep their complex flag; a caller that makes them top-level
// has to clear it.
MsV7Elements MsV7Element::detachChildren() {
  const std::unique_ptr<MsV7Elements> children = std::move(m_children);
  return children ? std::move(*children) : MsV7Elements();
}

// Also true for an element without children.
bool MsV7Element::allChildrenEmpty() const {
  return std::ranges::all_of(children(), [](const auto& child) { return child->isEmpty(); });
}

Status MsV7Element::peekHeader(MsByteStream& stream, MsV7ElementHeaderPeek& peek) {
  std::span<const std::uint8_t> start, rest;
  if (Status status = stream.readView(start, 4); failed(status)) return status;
  peek.fromBytes(start);
  // An element under 18 words has no display header. Reading on would take bytes of whatever
  // follows it, or fail at the end of the stream.
  if (!peek.longEnough) return Status::Ok;
  if (Status status = stream.readView(rest, 2 * v7::kGraphicHeaderWords - 4); failed(status)) return status;
  // One span is laid over both views, from the start of the first, so the stream has to give
  // consecutive bytes that lie next to each other in memory.
  peek.fromBytes({start.data(), 2 * std::size_t{v7::kGraphicHeaderWords}});
  return Status::Ok;
}

// The first word holds the level in bits 0 to 5, the complex flag in bit 7, the type in bits 8 to
// 14 and the deleted flag in bit 15. 0x0385 is thus a component of type 3 on level 5. Bit 6 is
// left to read.
void MsV7ElementHeaderPeek::fromBytes(std::span<const std::uint8_t> element) {
  const std::uint8_t* words = element.data();
  const std::uint16_t first = v7::wordAt(words, 0);
  level = first & 0x3F;
  complex = first & 0x80;
  type = first >> 8 & 0x7F;
  deleted = first & 0x8000;
  wordsToFollow = v7::wordAt(words, 1);
  totalWords = wordsToFollow + 2;
  longEnough = totalWords >= v7::kGraphicHeaderWords;
  // Of the display header only the two words that tell the kinds of one type apart.
  const bool hasDisplayHeader = longEnough && element.size() >= 2 * std::size_t{v7::kGraphicHeaderWords};
  graphicGroup = hasDisplayHeader ? v7::wordAt(words, 14) : 0;
  symbology = hasDisplayHeader ? v7::wordAt(words, 17) : 0;
}

// Leaves the stream on word 14, behind the range.
Status MsV7Element::read(MsByteStream& stream) {
  std::span<const std::uint8_t> header;
  if (Status status = stream.readView(header, 2 * v7::kHeaderWords); failed(status)) return status;
  const std::uint8_t* words = header.data();
  const std::uint16_t first = v7::wordAt(words, 0);
  m_level = first & 0x3F;
  m_reserved = first & 0x40;
  m_complex = first & 0x80;
  m_type = first >> 8 & 0x7F;
  m_deleted = first & 0x8000;
  m_wordsToFollow = v7::wordAt(words, 1);
  // At first the element ends where its own words do; setWordCount can replace this with another
  // count.
  m_wordCount = m_wordsToFollow + 2;
  m_rangeLow = {rangeValue(words, 2), rangeValue(words, 4), rangeValue(words, 6)};
  m_rangeHigh = {rangeValue(words, 8), rangeValue(words, 10), rangeValue(words, 12)};
  return Status::Ok;
}

Status MsV7Element::write(MsByteStream& stream) {
  std::array<std::uint16_t, v7::kHeaderWords> words;
  words[0] = static_cast<std::uint16_t>(m_level | m_reserved << 6 | m_complex << 7 | m_type << 8 | m_deleted << 15);
  // The count may still be provisional here, as fixWordCounts overwrites it when the size is
  // known.
  words[1] = static_cast<std::uint16_t>(m_wordsToFollow);
  // Elements that draw nothing stand for the whole design plane.
  if (m_type == v7::type::kApplication || (m_type == v7::type::kSettings && m_level == v7::settings::kColorTable)) {
    // Written without the offset: read back through rangeValue, these are the lowest and highest
    // 32-bit integers on each axis.
    std::fill_n(&words[2], 6, std::uint16_t{0});
    std::fill_n(&words[8], 6, std::uint16_t{0xFFFF});
  } else {
    const std::int32_t range[] = {m_rangeLow.x,  m_rangeLow.y,  m_rangeLow.z,
                                  m_rangeHigh.x, m_rangeHigh.y, m_rangeHigh.z};
    for (int i = 0; i < 6; ++i) {
      storeInteger(&words[2 + 2 * i], static_cast<std::uint32_t>(range[i]) ^ kRangeOffset);
    }
  }
  return stream.writeBytes(words.data(), sizeof words);
}

Status MsV7Element::readChild(MsByteStream& stream, bool is3D, MsV7Element*& child) {
  child = nullptr;
  const std::uint32_t start = stream.tell();
  std::unique_ptr<MsV7Element> element;
  // Creating the element only peeks at its header, so the stream must return to the start before
  // read. For a kind without a class it returns Ok at once and the stream stays behind the peeked
  // words; the caller has to move it to the next element.
  if (Status status = createFromStream(stream, is3D, element); failed(status) || !element) return status;
  stream.seek(start);
  if (Status status = element->read(stream); failed(status)) return status;
  // The child is handed out after its read succeeded; a failed one is destroyed here and never
  // joins the components.
  child = element.get();
  addChild(std::move(element));
  return Status::Ok;
}

// Each branch checks the size before it reads, and a linkage that is too short or unknown is
// ignored with Ok.
Status MsV7Element::readLinkage(std::uint32_t size, std::uint8_t, std::uint16_t id, MsByteStream& stream) {
  if (id == v7::linkage::kElementId && size >= 4) {
    if (Status status = stream.readUInt32(m_id); failed(status)) return status;
    m_idState = MsV7IdState::Stored;
  } else if (id == v7::linkage::kShortDatabase && size >= 6) {
    MsV7DatabaseLinkage linkage;
    std::uint32_t link;
    if (Status status = stream.readUInt16(linkage.entityNumber); failed(status)) return status;
    if (Status status = stream.readUInt32(link); failed(status)) return status;
    // The short form has a link of 24 bits, so the top byte is dropped.
    linkage.link = link & 0xFFFFFF;
    addDatabaseLinkage(linkage);
  } else if (v7::linkage::isDatabase(id) && size >= 12) {
    MsV7DatabaseLinkage linkage;
    stream.skip(2);
    if (Status status = stream.readUInt16(linkage.entityNumber); failed(status)) return status;
    if (Status status = stream.readUInt64(linkage.link); failed(status)) return status;
    addDatabaseLinkage(linkage);
  } else if (id == v7::linkage::kFeatureRecord && size == 12) {
    MsV7IdRecord record;
    MsV7FieldReader reader(stream);
    record.fields(reader);
    if (failed(reader.status())) return reader.status();
    setIdRecord(record);
  }
  return Status::Ok;
}

// The low byte of each head word counts the words behind it: 3 for an id (linkage id and two
// words), 7 for a database linkage or feature record. A new field needs that count raised. Ids
// that are InMemory stay out of the file.
Status MsV7Element::writeLinkages(MsByteStream& stream) {
  MsV7FieldWriter writer(stream);
  if (m_idState == MsV7IdState::Stored) {
    writer.word(0x1003);
    writer.word(v7::linkage::kElementId);
    writer.plainInteger(m_id);
  }
  if (m_extras) {
    for (const MsV7DatabaseLinkage& linkage : m_extras->databaseLinkages) {
      writer.word(0x1007);
      writer.word(v7::linkage::kDatabase);
      writer.word(0x0F81);
      writer.word(linkage.entityNumber);
      // The 64-bit link goes out with its low half first.
      writer.plainInteger(static_cast<std::uint32_t>(linkage.link));
      writer.plainInteger(static_cast<std::uint32_t>(linkage.link >> 32));
    }
    if (m_extras->idRecord) {
      writer.word(0x1007);
      writer.word(v7::linkage::kFeatureRecord);
      m_extras->idRecord->fields(writer);
    }
  }
  return writer.status();
}

// Expects the stream on word 0 and overwrites word 1. Bytes are rounded up to words, less the
// first two: 36 bytes give 18 - 2 = 16.
Status MsV7Element::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t, std::uint32_t) {
  stream.seek(stream.tell() + 2);
  return stream.writeUInt16(static_cast<std::uint16_t>((ownBytes + 1) / 2 - 2));
}

std::uint32_t MsV7Element::estimateWords() const {
  // An id linkage takes four words: head, linkage id and two for the number. One in memory is
  // counted too.
  std::uint32_t words = v7::kHeaderWords + (m_idState == MsV7IdState::None ? 0 : 4);
  for (const auto& child : children()) words += child->estimateWords();
  return words;
}

Status MsV7Element::readWordList(std::uint32_t size, MsByteStream& stream, MsV7WordList& list) {
  std::uint16_t count;
  std::uint16_t check;
  if (Status status = stream.readUInt16(count); failed(status)) return status;
  if (Status status = stream.readUInt16(check); failed(status)) return status;
  // Count and check take four bytes of the size, so six values need at least 16.
  if (size < 4 + 2u * count) return Status::EndOfStream;
  std::span<const std::uint8_t> words;
  if (Status status = stream.readView(words, 2u * count); failed(status)) return status;
  // The list points at the stream's bytes and copies nothing, so it must not outlive them. The
  // check is passed on for the caller to compare.
  list = MsV7WordList(words.data(), count, check);
  return Status::Ok;
}

Status MsV7Element::writeWordListLinkage(MsByteStream& stream, std::span<const std::uint16_t> values,
                                         std::uint16_t seed) {
  const std::uint32_t start = stream.tell();
  std::uint16_t check = seed;
  // With seed 0x1234 and values 1 and 3 the check is 0x1236.
  for (std::uint16_t value : values) check ^= value;
  MsV7FieldWriter writer(stream);
  writer.word(0x1000);
  writer.word(v7::linkage::kWordList);
  writer.word(static_cast<std::uint16_t>(values.size()));
  writer.word(check);
  if (failed(writer.status())) return writer.status();
  if (Status status = stream.writeBytes(values.data(), static_cast<std::uint32_t>(values.size_bytes())); failed(status))
    return status;
  // The head was written without a length; it is completed now that the end of the linkage is
  // known.
  return patchUserDataLinkageHead(stream, start);
}

Status MsV7Element::fromDwgEntity(const KyDbObject*, bool& handled) {
  handled = true;
  return Status::Ok;
}

void MsV7Element::splitChildren(MsV7Database& database, MsV7Elements& before) {
  if (!m_children) return;
  *m_children = splitEach(std::move(*m_children), database, &before);
  // Pieces that replaced a child did not come through addChild and lack the flag.
  for (const auto& child : *m_children) child->m_complex = true;
}

namespace {

// All pieces are drawn like the whole; the first one stands for it with tags and databases.
void handOnToPieces(MsV7Element& whole, const MsV7Elements& pieces) {
  if (pieces.empty()) return;
  const MsV7GrElement* graphic = MsV7GrElement::cast(&whole);
  if (const MsLineStyleModifiers* modifiers = graphic ? graphic->getModifiers() : nullptr) {
    for (const auto& piece : pieces) {
      if (MsV7GrElement* drawn = MsV7GrElement::cast(piece.get())) drawn->modifiers() = *modifiers;
    }
  }
  MsV7Element& first = *pieces.front();
  std::uint32_t id = 0;
  // One piece alone takes the id, since an id shared by several would no longer name one element.
  // A whole without an id leaves the piece's own untouched.
  if (const MsV7IdState state = whole.getLinkage7D2F(id); state != MsV7IdState::None) first.setLinkage7D2F(state, id);
  if (const MsV7IdRecord* record = whole.getIdRecord()) first.setIdRecord(*record);
  // Linkages that the piece already has take precedence; adding the whole's would double them.
  if (!first.getDatabaseLinkages().empty()) return;
  for (const MsV7DatabaseLinkage& linkage : whole.getDatabaseLinkages()) first.addDatabaseLinkage(linkage);
}

}  // namespace

// Keeps the order. If B of A, B, C is preceded by D, the result is A, D, B, C, or A, B, C with D
// in the before list when there is one. An element replaced by no pieces drops out.
MsV7Elements MsV7Element::splitEach(MsV7Elements elements, MsV7Database& database, MsV7Elements* before) {
  MsV7Elements result;
  result.reserve(elements.size());
  auto moveTo = [](MsV7Elements& from, MsV7Elements& to) {
    to.insert(to.end(), std::make_move_iterator(from.begin()), std::make_move_iterator(from.end()));
  };
  for (auto& element : elements) {
    MsV7Elements replacements;
    MsV7Elements preceding;
    const MsV7Split split =
        element->isGraphic() ? element->splitIfOversized(database, replacements, preceding) : MsV7Split::Kept;
    if (split == MsV7Split::Preceded || split == MsV7Split::PrecededAndReplaced)
      moveTo(preceding, before ? *before : result);
    if (split == MsV7Split::Replaced || split == MsV7Split::PrecededAndReplaced) {
      // Must come before the move, which leaves null pointers in replacements. The replaced
      // element is still alive here, as it stays in the list passed in.
      handOnToPieces(*element, replacements);
      moveTo(replacements, result);
    } else {
      result.push_back(std::move(element));
    }
  }
  return result;
}
