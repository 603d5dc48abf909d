#include "v7/geometry/line.h"

#include "v7/file/fields.h"
#include "v7/geometry/coordinates.h"

namespace {
KyGePoint3d lowest(const KyGePoint2d& a, const KyGePoint2d& b) {
  return {std::min(a.x, b.x), std::min(a.y, b.y), -2147483648.0};
}
KyGePoint3d highest(const KyGePoint2d& a, const KyGePoint2d& b) {
  return {std::max(a.x, b.x), std::max(a.y, b.y), 2147483647.0};
}
KyGePoint3d lowest(const KyGePoint3d& a, const KyGePoint3d& b) {
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
}
KyGePoint3d highest(const KyGePoint3d& a, const KyGePoint3d& b) {
  return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}
}  // namespace

template <class Point>
void MsV7LineBase<Point>::computeRange() {
  setRange(lowest(start(), end()), highest(start(), end()));
}

template <class Point>
Status MsV7LineBase<Point>::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  m_keepsFractions = false;
  return readV7Points<Point>(stream, m_points, m_check);
}

template <class Point>
Status MsV7LineBase<Point>::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  return writeV7Points<Point>(stream, m_points, m_check);
}

template <class Point>
Status MsV7LineBase<Point>::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                        MsByteStream& stream) {
  if (id == v7::linkage::kWordList) {
    m_keepsFractions = true;
    return readV7Fractions<Point>(size, stream, m_points, m_check);
  }
  if (id != v7::linkage::kHostLineKind) return MsV7GrElement::readLinkage(size, header, id, stream);
  std::uint32_t kind;
  if (Status status = stream.readUInt32(kind); failed(status)) return status;
  m_hostKind = static_cast<HostKind>(kind);
  return Status::Ok;
}

template <class Point>
Status MsV7LineBase<Point>::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7GrElement::writeLinkages(stream); failed(status)) return status;
  if (m_hostKind != HostKind::Line) {
    MsV7FieldWriter writer(stream);
    writer.word(0x1003);
    writer.word(v7::linkage::kHostLineKind);
    writer.plainInteger(static_cast<std::uint32_t>(m_hostKind));
    if (failed(writer.status())) return writer.status();
  }
  return m_keepsFractions ? writeV7Fractions<Point>(stream, m_points, m_check) : Status::Ok;
}

template <class Point>
std::uint32_t MsV7LineBase<Point>::estimateWords() const {
  constexpr bool is3D = std::is_same_v<Point, KyGePoint3d>;
  return MsV7GrElement::estimateWords() + wordsForPoints(2, is3D) + wordListLinkageWords(2, is3D) +
         (m_hostKind == HostKind::Line ? 0 : 4);
}

template class MsV7LineBase<KyGePoint2d>;
template class MsV7LineBase<KyGePoint3d>;
