// Ellipses and circles, always whole: those with ends are arcs.
#pragma once

#include "v7/geometry/round_element.h"

// The base keeps origin, orientation and the rest of the geometry; this class has no state of its
// own.
template <class Point>
class MsV7Ellipse : public MsV7RoundElement<Point> {
 public:
  MsV7Ellipse() : MsV7RoundElement<Point>(v7::type::kEllipse) {}

  std::uint32_t estimateWords() const override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  // Overridden as a whole because one ellipse can give both an outline and hatches.
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  bool getNormal(KyGeVector3d& normal) const override;
  // Makes a single loop, for which it calls appendHatchBoundary on this same element.
  [[nodiscard]] Status collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;
  // The elevation is not used: the pieces depend on the geometry and the normal alone.
  void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                           double elevation) const override;

 private:
  using MsV7RoundElement<Point>::m_orientation;
  using MsV7RoundElement<Point>::m_origin;
};

using MsV7Ellipse2D = MsV7Ellipse<KyGePoint2d>;
using MsV7Ellipse3D = MsV7Ellipse<KyGePoint3d>;
