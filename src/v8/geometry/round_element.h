// What arcs and ellipses have in common: a centre, two axes and the part of the turn that is drawn.
#pragma once

#include "common/curves/arcs.h"
#include "v8/geometry/path_element.h"

struct rotMatrix;

class MsRoundElement : public MsPathElement {
 public:
  // In UORs and radians. Setters leave the range.
  const MsArcGeometry& geometry() const { return m_geometry; }
  void setGeometry(const MsArcGeometry& geometry) { m_geometry = geometry; }
  void setPrimaryAxis(double length) { m_geometry.primary = length; }
  void setSecondaryAxis(double length) { m_geometry.secondary = length; }

  KyGePoint3d getOrigin() const override { return m_geometry.center; }

 protected:
  MsRoundElement(std::uint32_t type, bool is3d) : MsPathElement(type, is3d) { m_geometry.is3D = is3d; }

  // The header too. InvalidInput for an arc where a closed ellipse is expected, and the other way round.
  [[nodiscard]] Status readGeometry(const ElementHandle& handle, bool isEllipse);
  rotMatrix getAxes() const;

  MsArcGeometry m_geometry;
};
