/*
 * Stores arcs and ellipses, and translates between their stored fields and a geometry in space.
 * One list of fields drives both reading and writing, so the two cannot drift apart. As with point
 * lists, the body holds rounded values, a linkage can add what was lost, and m_check from the body
 * must be there before the linkage is handled.
 */
#include "v7/geometry/round_element.h"

#include "v7/geometry/coordinates.h"
#include "v7/geometry/rounded_fields.h"

template <class Point>
template <class Io>
void MsV7RoundElement<Point>::fields(Io& io) {
  // The order of these calls is the order in the file. Other types than arcs store no angles, so
  // reading them leaves m_start and m_sweep as they are.
  if (getType() == v7::type::kArc) {
    io.angle(m_start);
    io.signedAngle(m_sweep);
  }
  io.vax(m_primary);
  io.vax(m_secondary);
  m_orientation.fields(io);
  io.vax(m_origin.x);
  io.vax(m_origin.y);
  if constexpr (kAxes<Point> == 3) io.vax(m_origin.z);
}

template <class Point>
Status MsV7RoundElement<Point>::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7RoundedReader reader(stream);
  fields(reader);
  m_check = reader.check();
  // The values are rounded ones until readLinkage brings the fractions.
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
  return readRoundedFractions(size, stream, *this, m_check, m_keepsFractions);
}

template <class Point>
double MsV7RoundElement<Point>::getRounding() const {
  // Radians, by the angles in steps of 1/360000 degree, or by what is left of them with their fractions.
  constexpr double kAngles = 2e-7, kFractions = 8e-12;
  // An angle error times the larger radius is the distance a point can be off: with a radius of
  // 10000 that is 0.002, or 0.00000008 with fractions.
  return (m_keepsFractions ? kFractions : kAngles) * std::max(m_primary, m_secondary);
}

template <class Point>
Status MsV7RoundElement<Point>::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7GrElement::writeLinkages(stream); failed(status)) return status;
  return m_keepsFractions ? writeRoundedFractions(stream, *this, m_check) : Status::Ok;
}

template <class Point>
MsArcGeometry MsV7RoundElement<Point>::geometry() const {
  // The axes are unit vectors turned into the design. Their lengths travel apart from them, as
  // primary and secondary.
  return {.center = inSpace(m_origin),
          .x = m_orientation.toDesign(KyGeVector3d::kUnitX),
          .y = m_orientation.toDesign(KyGeVector3d::kUnitY),
          .primary = m_primary,
          .secondary = m_secondary,
          .start = m_start,
          .sweep = m_sweep,
          .is3D = kAxes<Point> == 3};
}

template <class Point>
void MsV7RoundElement<Point>::setGeometry(const MsArcGeometry& geometry) {
  // The range is not updated, so computeRange has to follow. In 2D the normal is ignored and just
  // the turn of x about +Z is kept.
  m_origin = fromSpace<Point>(geometry.center);
  m_orientation.setAxes(geometry.x, geometry.normal());
  m_primary = geometry.primary;
  m_secondary = geometry.secondary;
  m_start = geometry.start;
  m_sweep = geometry.sweep;
}

template <class Point>
Point MsV7RoundElement<Point>::pointAtAngle(double angle) const {
  return fromSpace<Point>(geometry().pointAtAngle(angle));
}

template <class Point>
void MsV7RoundElement<Point>::computeRange() {
  // The box is found in space and its two corners then go through the same rounding to a range as
  // the points of a point list.
  const KyDbExtents box = geometry().extents();
  const Point corners[] = {fromSpace<Point>(box.minPoint()), fromSpace<Point>(box.maxPoint())};
  const KyDbExtents range = rangeOfV7Points<Point>(corners);
  setRange(range.minPoint(), range.maxPoint());
}

template class MsV7RoundElement<KyGePoint2d>;
template class MsV7RoundElement<KyGePoint3d>;
