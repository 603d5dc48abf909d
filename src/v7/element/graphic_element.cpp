/*
 * Carries the display data shared by drawing elements between memory and the element stream: four
 * header words, then linkages for modifiers and fills. Reading fills the header members first,
 * after which readLinkage sorts linkages by id and passes unknown ones to the base class. Writing
 * goes the other way: header, linkages, and then the counts, which are patched in place once the
 * sizes are known. Modifiers and fills live in an extras record that is made only when something
 * is stored, so const getters must cope without it. The last part holds fallbacks for outline
 * queries and walks over child components.
 */
#include "v7/element/graphic_element.h"

#include "core/values/linkages.h"
#include "v7/element/dash_scales.h"
#include "v7/element/element_extras.h"
#include "v7/element/factories.h"
#include "v7/element/fields.h"
#include "v7/element/words.h"
#include "v7/file/levels.h"

// The flag is what cast() tests before its static_cast, so it must be set for this class and those
// derived from it.
MsV7GrElement::MsV7GrElement(std::uint8_t type, std::uint8_t level) : MsV7Element(type, level) { m_graphic = true; }

MsV7GrElement::~MsV7GrElement() = default;

// The attribute index is left out because it tells where this element's own linkages begin, not
// how it looks.
void MsV7GrElement::copyHeaderProperties(const MsV7GrElement& from) {
  setLevel(from.getLevel());
  m_graphicGroup = from.m_graphicGroup;
  m_properties = from.m_properties;
  m_lineStyle = from.m_lineStyle;
  m_weight = from.m_weight;
  m_color = from.m_color;
}

// Modifiers are touched only when the source has a record. The style is compared after the header
// copy, so a source whose record merely repeats its header style adds no style here.
void MsV7GrElement::takeLooks(const MsV7GrElement& from) {
  copyHeaderProperties(from);
  const MsLineStyleModifiers* record = from.getModifiers();
  if (!record) return;
  if (record->lineStyle != m_lineStyle) setModifierStyle(record->lineStyle);
  if (record->has(MsLineStyleModifiers::kScale)) setDashScale(*this, record->scale);
}

// Elements without extras share one empty list, so asking does not create any.
const MsV7Fills& MsV7GrElement::getFillLinkages() const {
  static const MsV7Fills none;
  return m_extras ? m_extras->fills : none;
}

MsV7Fills& MsV7GrElement::fillLinkages() { return extras().fills; }

const MsV7Fills* MsV7GrElement::getFirstComponentFills() const {
  const MsV7GrElement* first = cast(getChild(0));
  return first ? &first->getFillLinkages() : nullptr;
}

// The cell itself must carry the hole bit. Its first graphic component must be solid and the later
// ones holes: solid, hole, hole passes, while solid, solid or hole, solid fails. Components that
// are not graphic count towards the two but are otherwise passed over.
bool MsV7GrElement::isGroupedHoleCell() const {
  if (getType() != v7::type::kCell || !isHole() || getChildCount() < 2) return false;
  bool isFirst = true;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7GrElement* component = cast(getChild(i));
    if (!component) continue;
    const bool isNested = component->getType() == v7::type::kCell || component->getType() == v7::type::kMLine;
    if (isNested || component->isHole() == isFirst) return false;
    isFirst = false;
  }
  return true;
}

const MsLineStyleModifiers* MsV7GrElement::getModifiers() const {
  return m_extras && m_extras->modifiers ? &*m_extras->modifiers : nullptr;
}

// A new record starts with the header's style, so adding just a scale or width does not change
// which style is drawn.
MsLineStyleModifiers& MsV7GrElement::modifiers() {
  std::optional<MsLineStyleModifiers>& record = extras().modifiers;
  if (!record) {
    record.emplace().flags = 0;
    record->lineStyle = m_lineStyle;
  }
  return *record;
}

// Styles 0 to 7 fit the three bits of the header, so only 8 and above count here. On false the
// argument is untouched, which collectLineStyles relies on to keep the header style.
bool MsV7GrElement::getModifierStyle(std::uint32_t& lineStyle) const {
  constexpr std::uint32_t kFirstNamed = 8;
  const MsLineStyleModifiers* record = getModifiers();
  if (!record || record->lineStyle < kFirstNamed) return false;
  lineStyle = record->lineStyle;
  return true;
}

void MsV7GrElement::setModifierMode(bool on) {
  modifiers().flags |= on ? MsLineStyleModifiers::kModeOn : MsLineStyleModifiers::kModeOff;
}

bool MsV7GrElement::getRotationModifiers(std::array<double, 4>& quaternion) const {
  const MsLineStyleModifiers* record = getModifiers();
  if (!record || !record->has(MsLineStyleModifiers::kRotation)) return false;
  quaternion = record->rotation;
  return true;
}

void MsV7GrElement::collectLineStyles(MsV7LineStyleUse& used, MsV7LineStyleSettings*) const {
  std::uint32_t style = m_lineStyle;
  (void)getModifierStyle(style);  // which counts before the other
  used.add(style);
}

Status MsV7GrElement::read(MsByteStream& stream) {
  if (Status status = MsV7Element::read(stream); failed(status)) return status;
  std::span<const std::uint8_t> view;
  if (Status status = stream.readView(view, 8); failed(status)) return status;
  m_graphicGroup = v7::wordAt(view.data(), 0);
  m_attributeIndex = v7::wordAt(view.data(), 1);
  // Bits 4 to 7 are dropped here and so are not written back; the low four bits are the element
  // class.
  m_properties = v7::wordAt(view.data(), 2) & 0xFF0F;
  // Three bits of style, five of weight, eight of colour: 0x0A1B gives style 3, weight 3 and
  // colour 10.
  const std::uint16_t symbology = v7::wordAt(view.data(), 3);
  m_lineStyle = symbology & 0x7;
  m_weight = symbology >> 3 & 0x1F;
  m_color = static_cast<std::uint8_t>(symbology >> 8);
  return Status::Ok;
}

// The attribute index written here is provisional; fixWordCounts replaces it. The symbology fields
// are joined without masks, so they must already be within 3 and 5 bits, as the setters ensure.
Status MsV7GrElement::write(MsByteStream& stream) {
  if (Status status = MsV7Element::write(stream); failed(status)) return status;
  const std::uint16_t words[] = {m_graphicGroup, m_attributeIndex, m_properties,
                                 static_cast<std::uint16_t>(m_lineStyle | m_weight << 3 | m_color << 8)};
  return stream.writeBytes(words, sizeof words);
}

// The stored index counts words from word 16, so 36 means word 52. Zero leaves the answer to the
// base class.
std::uint32_t MsV7GrElement::getLinkageStart() const {
  return m_attributeIndex ? m_attributeIndex + 16u : MsV7Element::getLinkageStart();
}

Status MsV7GrElement::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id, MsByteStream& stream) {
  if (id == v7::linkage::kLineStyleModifiers) return readModifiers(size, stream);
  std::unique_ptr<MsV7HatchBase> fill = createFillLinkage(id);
  if (!fill) return MsV7Element::readLinkage(size, header, id, stream);
  // A fill joins the list only after it was read whole; on failure it is discarded with the local
  // pointer.
  if (Status status = fill->read(size, stream); failed(status)) return status;
  fill->setOwner(this);
  fillLinkages().push_back(std::move(fill));
  return Status::Ok;
}

// Ends quietly where the linkage does; what it does not hold keeps its value.
Status MsV7GrElement::readModifiers(std::uint32_t size, MsByteStream& stream) {
  MsLineStyleModifiers& record = modifiers();
  MsV7FieldReader reader(stream);
  // Takes the bytes off the remaining size only when they are there. Once 8 bytes no longer fit,
  // no later value does either, so nothing is read past the linkage.
  auto fits = [&size](std::uint32_t bytes) { return size >= bytes && (size -= bytes, true); };
  if (!fits(4)) return Status::Ok;
  reader.plainInteger(record.lineStyle);
  if (!fits(4)) return reader.status();
  reader.plainInteger(record.flags);
  // The table gives the order of the values in the file, and writeModifiers must walk the same
  // one.
  for (const MsLineStyleModifiers::Value& value : MsLineStyleModifiers::kValues) {
    if (record.has(value.flag) && fits(8)) reader.vax(record.*value.member);
  }
  if (record.has(MsLineStyleModifiers::kRotation)) {
    for (double& part : record.rotation) {
      if (fits(8)) reader.vax(part);
    }
  }
  return reader.status();
}

// Needs an existing record; writeLinkages checks for it. The start is kept because the head is
// patched after the body is written.
Status MsV7GrElement::writeModifiers(MsByteStream& stream) const {
  const MsLineStyleModifiers& record = *getModifiers();
  const std::uint32_t start = stream.tell();
  MsV7FieldWriter writer(stream);
  writer.word(0x1000);
  writer.word(v7::linkage::kLineStyleModifiers);
  writer.plainInteger(record.lineStyle);
  writer.plainInteger(record.flags);
  for (const MsLineStyleModifiers::Value& value : MsLineStyleModifiers::kValues) {
    if (record.has(value.flag)) writer.vax(record.*value.member);
  }
  if (record.has(MsLineStyleModifiers::kRotation)) {
    for (double part : record.rotation) writer.vax(part);
  }
  writer.zeros(4);
  if (failed(writer.status())) return writer.status();
  return patchUserDataLinkageHead(stream, start);
}

Status MsV7GrElement::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7Element::writeLinkages(stream); failed(status) || !m_extras) return status;
  if (m_extras->modifiers) {
    if (Status status = writeModifiers(stream); failed(status)) return status;
  }
  for (const auto& fill : m_extras->fills) {
    if (Status status = fill->write(stream); failed(status)) return status;
  }
  return Status::Ok;
}

Status MsV7GrElement::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                    std::uint32_t componentBytes) {
  const std::uint32_t start = stream.tell();
  if (Status status = MsV7Element::fixWordCounts(stream, ownBytes, linkageBytes, componentBytes); failed(status)) {
    return status;
  }
  // Counts are in words, so an odd byte length is rounded up first.
  ownBytes += ownBytes & 1;
  // The inverse of getLinkageStart: 120 own bytes with 16 of linkages give 104 / 2 - 16 = 36.
  const auto attributeIndex = static_cast<std::uint16_t>((ownBytes - linkageBytes) / 2 - 16);
  stream.seek(start + 2 * 15);
  if (Status status = stream.writeUInt16(attributeIndex); failed(status) || linkageBytes == 0) return status;
  // Writing the index leaves the stream at the properties word, so no second seek is needed.
  // Without linkages that word stays as write() left it.
  return stream.writeUInt16(m_properties | kHasAttributes);
}

Status MsV7GrElement::fixCountsWithComponents(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                              std::uint32_t componentBytes) {
  const std::uint32_t start = stream.tell();
  // Named with its class so that an override which calls this helper is not entered again.
  if (Status status = MsV7GrElement::fixWordCounts(stream, ownBytes, linkageBytes, componentBytes); failed(status)) {
    return status;
  }
  stream.seek(start + 2 * v7::kCountWord);
  // The count covers the words that follow the count word itself, components included.
  return stream.writeUInt16(static_cast<std::uint16_t>((ownBytes + componentBytes) / 2 - v7::kCountWord - 1));
}

std::uint32_t MsV7GrElement::estimateWords() const {
  std::uint32_t words = MsV7Element::estimateWords() + 4;
  if (!m_extras) return words;
  words += 8 * static_cast<std::uint32_t>(m_extras->databaseLinkages.size());
  if (const MsLineStyleModifiers* record = getModifiers()) {
    // Head, style and flags take 6 words and the closing zeros 2, which leaves one to spare. Each
    // VAX double adds 4.
    words += 6 + 3;
    for (const MsLineStyleModifiers::Value& value : MsLineStyleModifiers::kValues)
      words += record->has(value.flag) ? 4 : 0;
    words += record->has(MsLineStyleModifiers::kRotation) ? 16 : 0;
  }
  for (const auto& fill : m_extras->fills) words += fill->getSizeInWords();
  return words;
}

bool MsV7GrElement::getReferenceNumber(std::uint32_t& number) const {
  number = 0;
  return true;
}

// Defaults for classes without an outline. The status versions answer Ok and add nothing, so a
// caller does not take the lack of an outline for an error.
bool MsV7GrElement::getStartPoint(KyGePoint3d&) const { return false; }
bool MsV7GrElement::getEndPoint(KyGePoint3d&) const { return false; }
bool MsV7GrElement::appendVertices(std::vector<KyGePoint3d>&) const { return false; }
Status MsV7GrElement::collectHatchLoops(MsV7HatchLoops&, KyDbHatch&) const { return Status::Ok; }
Status MsV7GrElement::appendHatchBoundary(MsV7HatchLoop&, KyDbHatch&) const { return Status::Ok; }
void MsV7GrElement::appendCurvePieces2d(std::vector<KyGeLineSeg2d>&, const KyGeVector3d&, double) const {}

bool MsV7GrElement::getNormal(KyGeVector3d& normal) const {
  normal = KyGeVector3d::kUnitZ;
  return true;
}

// The largest value among the components, down through nested ones; 0 without any.
double MsV7GrElement::getRounding() const {
  double most = 0.0;
  for (std::size_t i = 0; i < getChildCount(); ++i)
    if (const MsV7GrElement* component = cast(getChild(i))) most = std::max(most, component->getRounding());
  return most;
}

bool MsV7GrElement::collectComponentVertices(std::vector<KyGePoint3d>& points) const {
  // Gathered apart first, so that a component which fails halfway leaves the caller's points
  // unchanged. Without children the result is true and nothing is added.
  std::vector<KyGePoint3d> collected;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7GrElement* component = cast(getChild(i));
    if (!component || !component->appendVertices(collected)) return false;
  }
  points.insert(points.end(), collected.begin(), collected.end());
  return true;
}
