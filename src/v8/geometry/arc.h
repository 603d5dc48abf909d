// Arcs of circles and ellipses. A full turn is an arc too.
#pragma once

#include "platform/host/geometry/ge.h"
#include "v8/geometry/round_element.h"

class MsArc : public MsRoundElement {
 public:
  // The sweep is a quarter turn until a reader or setGeometry replaces the geometry.
  explicit MsArc(bool is3d) : MsRoundElement(dgntype::kArc, is3d) { m_geometry.sweep = kPi / 2; }

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;

  void getRange() override;
  bool getStartPoint(KyGePoint3d& point) const override;
  bool getEndPoint(KyGePoint3d& point) const override;
  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;
  void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                        double elevation) const override;

  void appendPlanePoints(std::vector<KyGePoint3d>& points) const override { m_geometry.appendDefiningPoints(points); }
  // A polyline segment can bulge along a circle but not along an ellipse, so elliptical arcs are
  // refused.
  bool fitsPolyline() const override { return m_geometry.isCircular(); }
  [[nodiscard]] Status appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const override;
  // A complex chain with an arc as its sole component may thus be written as that arc. The chain
  // still prefers a polyline when it has widths and the arc is circular, because an arc entity
  // cannot show them.
  bool standsForChain() const override { return true; }
};

class MsArc2D final : public MsArc {
 public:
  MsArc2D() : MsArc(false) {}
};

class MsArc3D final : public MsArc {
 public:
  MsArc3D() : MsArc(true) {}
};
