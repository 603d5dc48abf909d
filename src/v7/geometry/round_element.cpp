#include "v7/geometry/round_element.h"

#include "v7/geometry/coordinates.h"
#include "v7/geometry/rounded_fields.h"

namespace {

constexpr double kTiny = 1e-7;
constexpr double kTwoPi = 2 * std::numbers::pi;

}  // namespace

template <class Point>
template <class Io>
void MsV7RoundElement<Point>::fields(Io& io) {
  if (getType() == v7::type::kArc) {
    io.angle(m_start);
    io.signedAngle(m_sweep);
  }
  io.vax(m_primary);
  io.vax(m_secondary);
  m_orientation.fields(io);
  io.vax(m_origin.x);
  io.vax(m_origin.y);
  if constexpr (kV7Axes<Point> == 3) io.vax(m_origin.z);
}

template <class Point>
Status MsV7RoundElement<Point>::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7RoundedReader reader(stream);
  fields(reader);
  m_check = reader.check();
  m_keepsFractions = false;
  return reader.status();
}

template <class Point>
Status MsV7RoundElement<Point>::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7RoundedWriter writer(stream);
  fields(writer);
  m_check = writer.check();
  return writer.status();
}

template <class Point>
Status MsV7RoundElement<Point>::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                            MsByteStream& stream) {
  if (id != v7::linkage::kWordList) return MsV7GrElement::readLinkage(size, header, id, stream);
  m_keepsFractions = true;
  return readRoundedFractions(size, stream, *this, m_check);
}

template <class Point>
Status MsV7RoundElement<Point>::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7GrElement::writeLinkages(stream); failed(status)) return status;
  return m_keepsFractions ? writeRoundedFractions(stream, *this, m_check) : Status::Ok;
}

template <class Point>
Point MsV7RoundElement<Point>::getPointAtAngle(double angle) const {
  const KyGeVector3d offset{m_primary * std::cos(angle), m_secondary * std::sin(angle), 0.0};
  return fromSpace<Point>(inSpace(m_origin) + m_orientation.toDesign(offset));
}

template <class Point>
bool MsV7RoundElement<Point>::isFullTurn() const {
  return m_sweep == 0.0 || std::abs(std::abs(m_sweep) - kTwoPi) <= 1e-6;  // some files leave it at 0
}

template <class Point>
bool MsV7RoundElement<Point>::isAngleInSweep(double angle) const {
  const double start = m_sweep < 0.0 ? m_start + m_sweep : m_start;
  const double turn = std::fmod(angle - start + kTiny, kTwoPi);
  return isFullTurn() || (turn < 0.0 ? turn + kTwoPi : turn) <= std::abs(m_sweep) + 2 * kTiny;
}

template <class Point>
void MsV7RoundElement<Point>::computeRange() {
  const KyGeVector3d a = m_orientation.toDesign({m_primary, 0.0, 0.0});
  const KyGeVector3d b = m_orientation.toDesign({0.0, m_secondary, 0.0});
  std::vector<Point> points{getPointAtAngle(m_start), getPointAtAngle(m_start + m_sweep)};
  for (double KyGeVector3d::*axis : {&KyGeVector3d::x, &KyGeVector3d::y, &KyGeVector3d::z}) {
    const double furthest = std::atan2(b.*axis, a.*axis);
    for (double angle : {furthest, furthest + std::numbers::pi}) {
      if (isAngleInSweep(angle)) points.push_back(getPointAtAngle(angle));
    }
  }
  const KyDbExtents range = rangeOfV7Points<Point>(points);
  setRange(range.minPoint(), range.maxPoint());
}

template class MsV7RoundElement<KyGePoint2d>;
template class MsV7RoundElement<KyGePoint3d>;
