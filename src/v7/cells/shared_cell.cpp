/*
 * Reads, writes and measures shared cell definitions and instances as elements of a v7 file. One
 * template lays out the fields they share for both directions, while the derived classes decide
 * what the first word and the twelve origin bytes mean. Reading or writing the element also
 * computes a check over the origin, which the linkage with the origin's fractions then uses, so
 * linkages have to follow their element. An instance looks its definition up by name through the
 * file whenever it needs it, and takes its local range from there.
 */
#include "v7/cells/shared_cell.h"

#include "v7/annotation/assoc_point.h"
#include "v7/element/fields.h"
#include "v7/element/words.h"
#include "v7/file/database.h"
#include "v7/geometry/coordinates.h"

namespace {

constexpr std::uint16_t kSplitLinkage = 0x5237;
constexpr std::uint32_t kSplitSignature = 0x65427270;
constexpr std::uint16_t kEnlargementLinkage = 0x56EB;  // a definition has it when it was scaled
constexpr std::size_t kNameBytes = 15;                 // and a zero

// A clip linkage counts its words in one byte: those before the points, two behind them, and eight for each point.
constexpr std::uint32_t kClipWords = 63;
// Fourteen reals of 8 bytes make 112; four zero bytes, the count and two more zero bytes make 120.
constexpr std::uint32_t kClipBytesBeforePoints = 120;  // behind the linkage id
// A clip of one point: 4 bytes for length and id, 120 before the point, 16 for the point and 4
// behind it.
constexpr std::uint32_t kSmallestClip = 144;
// With 24 points the length is 63 + 192 = 255, the most that its byte can hold.
static_assert(kClipWords + 8 * MsV7SharedCell::kMostClipPoints <= 255);

// Used by reader and writer alike, so a change in the order here changes both. The count comes
// last because the points follow it.
template <class Io>
void clipFields(Io& io, MsCellClip& clip, std::uint16_t& count) {
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) io.real(clip.matrix(row, column));
  }
  io.real(clip.origin.x);
  io.real(clip.origin.y);
  io.real(clip.origin.z);
  io.real(clip.frontDistance);
  io.real(clip.backDistance);
  io.zeros(4);
  io.word(count);
  io.zeros(2);
}

}  // namespace

template <class Io>
void MsV7SharedCellBase::fields(Io& io) {
  io.word(m_classMap);
  for (std::uint16_t& levels : m_levelMap) io.word(levels);
  for (KyGePoint3d* corner : {&m_localLow, &m_localHigh}) {
    io.plainCoordinate(corner->x);
    io.plainCoordinate(corner->y);
    io.plainCoordinate(corner->z);
  }
  const int axes = m_is3D ? 3 : 2;
  for (int row = 0; row < axes; ++row) {
    for (int column = 0; column < axes; ++column) io.vax(m_transform(row, column));
  }
  // A 2D cell stores four of the nine entries. The five others are filled up, so the fields behind
  // the matrix keep the same place as in 3D.
  if (!m_is3D) io.zeros(5 * 8);  // the place of the other entries
}

Status MsV7SharedCellBase::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  std::uint16_t firstWord = 0;
  reader.word(firstWord);
  reader.zeros(4);
  fields(reader);
  if (failed(reader.status())) return reader.status();
  // Has to happen before takeOrigin: an instance learns from its flags whether the origin bytes
  // are coordinates at all.
  takeFirstWord(firstWord);

  std::span<const std::uint8_t> origin;
  if (Status status = stream.readView(origin, kOriginBytes); failed(status)) return status;
  takeOrigin(origin.first<kOriginBytes>());
  m_check = 0;
  // An exclusive or over the six 16-bit words of the origin, taken from the raw bytes whatever
  // they mean.
  for (std::uint32_t word = 0; word < kOriginBytes / 2; ++word) m_check ^= v7::wordAt(origin.data(), word);

  std::uint32_t id = 0;
  reader.plainInteger(id);
  // A stored zero stands for no id, and write puts it there in the same sense.
  if (id != 0) setLinkage7D2F(MsV7IdState::Stored, id);
  reader.ansiText<kNameBytes>(m_name);
  return reader.status();
}

void MsV7SharedCellBase::takeOrigin(std::span<const std::uint8_t, kOriginBytes> stored) {
  std::array<std::int32_t, 3> values;
  // Only whole units are stored here; what lies behind the decimal point comes later, with the
  // fractions linkage.
  std::memcpy(values.data(), stored.data(), kOriginBytes);
  m_origin = {static_cast<double>(values[0]), static_cast<double>(values[1]), static_cast<double>(values[2])};
}

Status MsV7SharedCellBase::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  writer.word(getFirstWord());
  writer.zeros(4);
  fields(writer);

  const std::array<std::int32_t, 3> origin{roundToInt(m_origin.x), roundToInt(m_origin.y), roundToInt(m_origin.z)};
  std::uint32_t sum = 0;
  for (std::int32_t value : origin) {
    writer.plainInteger(value);
    sum ^= static_cast<std::uint32_t>(value);
  }
  // Folding the upper half onto the lower gives the same value as read's loop over single words.
  // For an x of 0x00010002 and zeros otherwise, both give 1 ^ 2 = 3.
  m_check = static_cast<std::uint16_t>(sum ^ sum >> 16);

  std::uint32_t id;
  const MsV7IdState state = getLinkage7D2F(id);
  // The id is used only in the Stored state; in others a zero is written.
  writer.plainInteger(state == MsV7IdState::Stored ? id : 0);
  writer.ansiText<kNameBytes>(m_name);
  writer.byte(0);
  return writer.status();
}

Status MsV7SharedCellBase::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                       MsByteStream& stream) {
  if (id != v7::linkage::kWordList) return MsV7GrElement::readLinkage(size, header, id, stream);
  bool haveFractions;
  // The fractions go straight into m_origin, so the whole units must be there already.
  return readV7Fractions<KyGePoint3d>(size, stream, {&m_origin, 1}, m_check, haveFractions);
}

Status MsV7SharedCellBase::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7GrElement::writeLinkages(stream); failed(status)) return status;
  return writeV7Fractions<KyGePoint3d>(stream, {&m_origin, 1}, m_check);
}

// ---- Definitions.

Status MsV7SharedCellDef::registerWith(MsV7Database& database) {
  database.addSharedCellDef(getDefinitionName(), *this, MsV7Database::SameName::Replace);
  return Status::Ok;
}

// The word holds the number of words behind it, so the words up to and including itself are added
// to get the whole length.
void MsV7SharedCellDef::takeFirstWord(std::uint16_t wordsBehind) { setWordCount(v7::kCountWord + 1 + wordsBehind); }

Status MsV7SharedCellDef::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id, MsByteStream& stream) {
  if (id == kSplitLinkage) {
    std::uint32_t signature;
    if (Status status = stream.readUInt32(signature); failed(status)) return status;
    // A linkage with another signature is passed over without an error and does not take back a
    // marker that was already set.
    m_isSplitPart |= signature == kSplitSignature;
    return Status::Ok;
  }
  if (id == kEnlargementLinkage) {
    double enlargement;
    if (Status status = stream.readDouble(enlargement); failed(status)) return status;
    // A value that is not a number fails both comparisons, so it is passed over too.
    if (enlargement > 1e-12 && enlargement < 1e12) m_enlargement = enlargement;  // else it is damaged
    return Status::Ok;
  }
  return MsV7SharedCellBase::readLinkage(size, header, id, stream);
}

Status MsV7SharedCellDef::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7SharedCellBase::writeLinkages(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  if (m_isSplitPart) {
    // The low byte counts the words that follow: one for the id and two for the signature here,
    // one and four for the real below. With the header word itself these are the 4 and 6 words in
    // estimateWords.
    writer.word(0x1003);
    writer.word(kSplitLinkage);
    writer.plainInteger(kSplitSignature);
  }
  if (m_enlargement != 1.0) {
    writer.word(0x1005);
    writer.word(kEnlargementLinkage);
    writer.real(m_enlargement);
  }
  return writer.status();
}

Status MsV7SharedCellDef::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                        std::uint32_t componentBytes) {
  return fixCountsWithComponents(stream, ownBytes, linkageBytes, componentBytes);
}

std::uint32_t MsV7SharedCellDef::estimateWords() const {
  return MsV7SharedCellBase::estimateWords() + 100 + (m_isSplitPart ? 4 : 0) + (m_enlargement != 1.0 ? 6 : 0);
}

void MsV7SharedCellDef::computeRange() {
  MsV7SharedCellBase::computeRange();
  // Components lie in the definition's own coordinates, so its range and its local range are the
  // same.
  setLocalRange(getRangeLow(), getRangeHigh());
}

// ---- Instances.

MsV7SharedCellDef* MsV7SharedCell::findDefinition() const {
  return m_file ? m_file->findSharedCellDef(getDefinitionName()) : nullptr;
}

void MsV7SharedCell::takeOrigin(std::span<const std::uint8_t, kOriginBytes> stored) {
  if (m_flags & kAssociated) {
    // The bytes are kept as they are until getOrigin resolves them, which needs other elements of
    // the file.
    std::copy(stored.begin(), stored.end(), m_association.begin());
  } else {
    MsV7SharedCellBase::takeOrigin(stored);
  }
}

bool MsV7SharedCell::getOrigin(KyGePoint3d& origin) const {
  // The stored origin is handed out even when the result is false, unless resolving has changed
  // it.
  origin = getStoredOrigin();
  if (!(m_flags & kAssociated)) return true;
  MsByteStream record(MsByteStream::Read, m_association);
  MsV7AssocPoint point;
  const KyGeVector3d normal = KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(getTransform());
  return succeeded(readV7AssocPoint(point, record)) && resolveV7AssocPoint(point, normal, origin);
}

void MsV7SharedCell::computeRange() {
  if (const MsV7SharedCellDef* definition = findDefinition()) {
    // Without a definition the local range stays as it was read or last set.
    setLocalRange(definition->getLocalLow(), definition->getLocalHigh());
  }
  KyDbExtents box(getLocalLow(), getLocalHigh());
  // The box is turned and scaled around zero and then shifted. A local box from (0, 0) to (10, 5),
  // doubled and placed at (100, 100), ranges from there to (120, 110). An association is not
  // resolved for this.
  box.transformBy(KyGeMatrix3d(getTransform()).setTranslationPart({}));
  const KyGeVector3d origin = getStoredOrigin().toVector();
  setRange(box.minPoint() + origin, box.maxPoint() + origin);
}

Status MsV7SharedCell::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id, MsByteStream& stream) {
  // A clip of another form or too short for one point is skipped, and the instance shows whole.
  if (id == v7::linkage::kSharedCellClip)
    return header == 0x10 && size >= kSmallestClip ? readClip(size, stream) : Status::Ok;
  return MsV7SharedCellBase::readLinkage(size, header, id, stream);
}

Status MsV7SharedCell::readClip(std::uint32_t size, MsByteStream& stream) {
  auto clip = std::make_unique<MsCellClip>();
  std::uint16_t count = 0;
  MsV7FieldReader reader(stream);
  clipFields(reader, *clip, count);
  if (failed(reader.status())) return reader.status();
  // The count is held against the size of the linkage before memory is taken for it. The caller
  // has made sure that size is at least 144, so the subtraction cannot wrap; 144 allows (144 -
  // 120) / 16 = 1 point.
  if (count == 0 || count > (size - kClipBytesBeforePoints) / sizeof(KyGePoint2d)) return Status::Ok;
  clip->points.resize(count);
  for (KyGePoint2d& point : clip->points) {
    if (Status status = stream.readPoint2d(point); failed(status)) return status;
  }
  // Set only after the last point was read, so a failure leaves no half clip behind.
  m_clip = std::move(clip);
  return Status::Ok;
}

Status MsV7SharedCell::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7SharedCellBase::writeLinkages(stream); failed(status)) return status;
  return m_clip ? writeClip(stream) : Status::Ok;
}

Status MsV7SharedCell::writeClip(MsByteStream& stream) const {
  auto count = static_cast<std::uint16_t>(m_clip->points.size());
  MsV7FieldWriter writer(stream);
  // Five points give 63 + 40 = 103, so the word is 0x1067. With more than 24 points the sum would
  // run into the upper byte, so the ring must be thinned before it gets here.
  writer.word(static_cast<std::uint16_t>(0x1000 | (kClipWords + 8 * count)));
  writer.word(v7::linkage::kSharedCellClip);
  clipFields(writer, *m_clip, count);
  for (const KyGePoint2d& point : m_clip->points) {
    writer.real(point.x);
    writer.real(point.y);
  }
  writer.zeros(4);  // the length counts two words more
  return writer.status();
}

std::uint32_t MsV7SharedCell::estimateWords() const {
  const std::size_t ofClip = m_clip ? kClipWords + 8 * m_clip->points.size() : 0;
  return MsV7SharedCellBase::estimateWords() + 92 + static_cast<std::uint32_t>(ofClip);
}
