// What arcs and ellipses have in common: two axes, an orientation and a centre, and the record that holds them. An
// ellipse is a full turn, which its record leaves unsaid.
#pragma once

#include "common/curves/arcs.h"
#include "platform/host/geometry/ge.h"
#include "v7/element/graphic_element.h"
#include "v7/geometry/orientation.h"

template <class Point>
class MsV7RoundElement : public MsV7GrElement {
 public:
  // Half lengths in UORs; either can be the longer one. Setters leave the range.
  double getPrimaryAxis() const { return m_primary; }
  double getSecondaryAxis() const { return m_secondary; }
  const Point& getOrigin() const { return m_origin; }
  const MsV7Orientation<Point>& getOrientation() const { return m_orientation; }
  void setPrimaryAxis(double length) { m_primary = length; }
  void setSecondaryAxis(double length) { m_secondary = length; }
  void setRadius(double radius) { m_primary = m_secondary = radius; }
  void setOrigin(const Point& origin) { m_origin = origin; }
  void setOrientation(const MsV7Orientation<Point>& orientation) { m_orientation = orientation; }
  MsArcGeometry geometry() const;
  void setGeometry(const MsArcGeometry& geometry);

  Point pointAtAngle(double angle) const;  // parametric, from the primary axis

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  double getRounding() const override;

  template <class Io>
  void fields(Io& io);  // the body

 protected:
  explicit MsV7RoundElement(std::uint8_t type) : MsV7GrElement(type) {}

  double m_start = 0.0;
  double m_sweep = kTwoPi;  // negative: clockwise
  double m_primary = 1.0;
  double m_secondary = 1.0;
  MsV7Orientation<Point> m_orientation;
  Point m_origin;

 private:
  std::uint16_t m_check = 0;     // over the angles and the orientation as last read or written
  bool m_keepsFractions = true;  // an element of another program comes back without them
};
