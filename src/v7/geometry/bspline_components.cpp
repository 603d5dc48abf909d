/*
 * Stores the knots or weights of a B-spline behind the common element data, as scaled numbers of
 * four bytes each.
 */
#include "v7/geometry/bspline_components.h"

#include "v7/geometry/rounded_fields.h"

Status MsV7BSplineValues::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  // A count that exceeds the data is cut to what is left: 10 values with 24 bytes remaining become
  // 6.
  m_values.resize(std::min<std::size_t>(m_values.size(), stream.remaining() / 4));
  MsV7RoundedReader reader(stream);
  for (double& value : m_values) reader.scaled(value);
  return reader.status();
}

Status MsV7BSplineValues::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7RoundedWriter writer(stream);
  for (double value : m_values) writer.scaled(value);
  return writer.status();
}

std::uint32_t MsV7BSplineValues::estimateWords() const {
  return MsV7GrElement::estimateWords() + 2 * static_cast<std::uint32_t>(m_values.size());
}
