// Complex shapes: closed outlines made of lines, line strings, arcs and curves.
#pragma once

#include "v7/geometry/complex_element.h"

class KyDbHatch;

class MsV7ComplexShape final : public MsV7ComplexGraphBase {
 public:
  explicit MsV7ComplexShape(bool is3D) : MsV7ComplexGraphBase(v7::type::kComplexShape, is3D) {}
  bool isClosed() const override { return true; }

  // Of polylines, wipeouts and hatches; a hatch becomes a solid fill whatever its pattern.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  bool getNormal(KyGeVector3d& normal) const override;

  // Adds the edges of one closed loop as components with the level and symbology of this element, counter-clockwise.
  [[nodiscard]] Status addHatchLoop(const KyDbHatch& hatch, int index);
};
