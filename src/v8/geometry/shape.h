// Shapes: polygons, whose last vertex repeats the first, and the areas that they fill or wipe out.
#pragma once

#include "v8/geometry/point_list.h"

// Both dimensions share this class. The two final subclasses below do no more than pass the is3d
// flag, so a change here reaches 2D and 3D shapes alike.
class MsShape : public MsPointList {
 public:
  explicit MsShape(bool is3d) : MsPointList(dgntype::kShape, is3d) {}

  bool isDegenerate() const;  // no two vertices lie apart

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;

  // As the last vertex repeats the first, this is also the point where the outline closes.
  KyGePoint3d getOrigin() const override { return getVertexAt(0); }
  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;
  void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                        double elevation) const override;

  // Says yes without a look at the vertices, so whoever goes on to appendPolylineVertices must
  // still check its Status.
  bool fitsPolyline() const override { return true; }
  [[nodiscard]] Status appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const override;

 private:
  // The points come by value, so work on them here leaves the caller's list as it was.
  [[nodiscard]] Status postPolyline(std::vector<KyGePoint3d> points, const KyGeVector3d& normal,
                                    KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
};

class MsShape2D final : public MsShape {
 public:
  MsShape2D() : MsShape(false) {}
};

class MsShape3D final : public MsShape {
 public:
  MsShape3D() : MsShape(true) {}
};
