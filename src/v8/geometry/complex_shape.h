// Complex shapes: closed outlines made of lines, line strings, arcs and curves, and the fills of whatever has
// components.
#pragma once

#include "v8/geometry/complex_element.h"

class MsComplexShape final : public MsComplexElement {
 public:
  explicit MsComplexShape(bool is3d) : MsComplexElement(dgntype::kComplexShape, is3d) {}

  void reverseComponentOrder();  // each keeps its own direction

  // One polyline where the components allow it, else a reference to a block of them, else one by one.
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& object) override;

  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;  // a loop of its own
  void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                        double elevation) const override;

 private:
  [[nodiscard]] Status toDwgBlockReference(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
};

// The plane in which the fill of a 3D element with components lies. False when they lie in none.
bool computeFillPlane(const MsGrElement& element, KyGeVector3d& normal, double& elevation);
// The hatches of its fill, within the entities of the boundary or else its own outline. Their ids go behind the others.
// MissingObject without a fill.
[[nodiscard]] Status createElementFillHatches(const MsGrElement& element, KyDbBlockTableRecord& target,
                                              KyDbObjectIdArray& ids, const KyDbObjectIdArray& boundary = {});
