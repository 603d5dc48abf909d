/*
 * Reads and writes elements that consist of a counted list of points. Whole coordinates go into
 * the body and their fractions into a linkage, tied together by m_check. The body therefore has to
 * be read or written before the linkages.
 */
#include "v7/geometry/point_list.h"

#include "core/values/byte_stream.h"

template <class Point>
void MsV7PointList<Point>::computeRange() {
  const KyDbExtents range = rangeOfV7Points<Point>(m_points);
  setRange(range.minPoint(), range.maxPoint());
}

template <class Point>
void MsV7PointList<Point>::takeVertices(PooledVector<Point> points) {
  m_points = std::move(points);
  // Giving up fractions that are all zero raises the limit to 101: 100 such points in 2D then fit,
  // where 97 would be the most. Points with real fractions keep them and stay too many.
  if (hasTooManyVertices() && lieOnWholeUnits<Point>(m_points)) m_keepsFractions = false;
}

template <class Point>
Status MsV7PointList<Point>::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  std::uint16_t count;
  if (Status status = stream.readUInt16(count); failed(status)) return status;
  // A coordinate takes 4 bytes, so a count of 500 with 80 bytes left gives 10 points in 2D.
  m_points.resize(std::min<std::size_t>(count, stream.remaining() / (4 * kAxes<Point>)));
  // Stays off unless readLinkage finds the fractions later.
  m_keepsFractions = false;
  return readV7Points<Point>(stream, m_points, m_check);
}

template <class Point>
Status MsV7PointList<Point>::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  if (Status status = stream.writeUInt16(static_cast<std::uint16_t>(m_points.size())); failed(status)) return status;
  return writeV7Points<Point>(stream, m_points, m_check);
}

template <class Point>
Status MsV7PointList<Point>::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                         MsByteStream& stream) {
  if (id != v7::linkage::kWordList) return MsV7GrElement::readLinkage(size, header, id, stream);
  return readV7Fractions<Point>(size, stream, m_points, m_check, m_keepsFractions);
}

template <class Point>
Status MsV7PointList<Point>::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7GrElement::writeLinkages(stream); failed(status)) return status;
  return m_keepsFractions ? writeV7Fractions<Point>(stream, m_points, m_check) : Status::Ok;
}

template <class Point>
std::uint32_t MsV7PointList<Point>::estimateWords() const {
  constexpr bool is3D = kAxes<Point> == 3;
  const auto count = static_cast<std::uint32_t>(m_points.size());
  // The 1 is the word for the count. The fractions are counted in even when m_keepsFractions is
  // off.
  return MsV7GrElement::estimateWords() + 1 + wordsForPoints(count, is3D) + wordListLinkageWords(count, is3D);
}

template class MsV7PointList<KyGePoint2d>;
template class MsV7PointList<KyGePoint3d>;
