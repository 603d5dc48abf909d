// Line strings: open chains of straight segments.
#pragma once

#include "v8/geometry/point_list.h"

// Adds to the point list what an open chain needs: its conversion to and from drawing entities,
// its two ends, and its part in hatch loops and outlines. The vertices themselves stay in
// MsPointList, and these methods reach them through it. The derived classes only fix the
// dimension, which decides whether planes, normals and thickness are looked at.
class MsLineString : public MsPointList {
 public:
  explicit MsLineString(bool is3d) : MsPointList(dgntype::kLineString, is3d) {}

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;

  // Unlike getStartPoint(), this cannot report that the chain is empty.
  KyGePoint3d getOrigin() const override { return getVertexAt(0); }
  bool getStartPoint(KyGePoint3d& point) const override;
  bool getEndPoint(KyGePoint3d& point) const override;
  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;
  void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                        double elevation) const override;

  bool fitsPolyline() const override { return true; }
  MsWidths getComponentWidths(bool inShape) const override { return getTaper(inShape); }
  [[nodiscard]] Status appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const override;
};

class MsLineString2D final : public MsLineString {
 public:
  MsLineString2D() : MsLineString(false) {}
};

class MsLineString3D final : public MsLineString {
 public:
  MsLineString3D() : MsLineString(true) {}
};
