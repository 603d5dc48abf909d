// Ellipses and circles, always whole: those with ends are arcs.
#pragma once

#include "v8/geometry/round_element.h"

// Works on the geometry kept by the round element base. The two classes below differ only in the
// 3D flag they pass on.
class MsEllipse : public MsRoundElement {
 public:
  explicit MsEllipse(bool is3d) : MsRoundElement(dgntype::kEllipse, is3d) {}

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  // Takes circles and ellipses. For other objects it returns Ok with handled false.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;

  // fromDwgEntity calls this once the geometry is read, so it must not rely on a range set
  // earlier.
  void getRange() override;
  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;
  void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                        double elevation) const override;

  // Adds three points in drawing coordinates: the centre and two on the outline.
  void appendPlanePoints(std::vector<KyGePoint3d>& points) const override;
};

class MsEllipse2D final : public MsEllipse {
 public:
  MsEllipse2D() : MsEllipse(false) {}
};

class MsEllipse3D final : public MsEllipse {
 public:
  MsEllipse3D() : MsEllipse(true) {}
};
