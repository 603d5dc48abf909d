// Complex chains: open sequences of lines, line strings, arcs and curves.
#pragma once

#include "v8/geometry/complex_element.h"

class MsComplexChain final : public MsComplexElement {
 public:
  explicit MsComplexChain(bool is3d) : MsComplexElement(dgntype::kComplexChain, is3d) {}

  // One polyline where the components allow it, else a reference to a block of them,
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& object) override;
  // else one by one.
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;

  bool isComplete() const override { return true; }       // nobody counts its components
  bool getStartPoint(KyGePoint3d& point) const override;  // of its first component
  bool getEndPoint(KyGePoint3d& point) const override;    // of its last one
  // A loop of its own, which is marked when it does not close.
  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;
  void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                        double elevation) const override;
};

// Whether another chain lies within it. The import then takes it apart into runs without one.
bool needsChainSplit(const MsElement& chain);
