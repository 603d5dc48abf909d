// Curves through their points; the first two and the last two only give the directions at the ends. They are only
// imported. Where the DGN library reports other geometry for one, a wrapper of that kind stands in as its proxy.
#pragma once

#include "v8/geometry/point_list.h"

class MsCurve : public MsPointList {
 public:
  explicit MsCurve(bool is3d) : MsPointList(dgntype::kCurve, is3d) {}

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status toDwgEntities(MsDwgEntities& entities) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;  // never takes one
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;

  bool getStartPoint(KyGePoint3d& point) const override;  // false with a proxy, and with too few points
  bool getEndPoint(KyGePoint3d& point) const override;
  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;
  void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                        double elevation) const override;

  void appendPlanePoints(std::vector<KyGePoint3d>& points) const override;
  bool fitsPolyline() const override { return !m_proxy; }
  MsWidths getComponentWidths(bool inShape) const override;
  [[nodiscard]] Status appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const override;
  bool standsForChain() const override { return !m_proxy || m_proxy->getType() != dgntype::kPointString; }

 private:
  bool hasEnoughPoints() const { return getVertexCount() >= (is3d() ? 6 : 3); }
  // In UORs. A 2D curve is followed closely, of a 3D one the points on it are joined.
  std::vector<KyGePoint3d> getVertices() const;
  std::vector<KyGePoint3d> getDwgVertices() const;

  std::unique_ptr<MsElement> m_proxy;  // with one the curve has no points
};

class MsCurve2D final : public MsCurve {
 public:
  MsCurve2D() : MsCurve(false) {}
};

class MsCurve3D final : public MsCurve {
 public:
  MsCurve3D() : MsCurve(true) {}
};
