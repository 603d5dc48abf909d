// B-spline curves, given by poles or by points that they run through. In a drawing they are splines, and with widths
// fitted polylines.
#pragma once

#include "common/curves/splines.h"
#include "v8/geometry/path_element.h"

class KyDb2dPolyline;
struct MSBsplineCurve;
struct MSInterpolationCurve;

struct MsBSplineCurveParams {
  bool curveDisplay = true;
  bool polygonDisplay = false;
  bool hasFitPoints = false;  // the poles are these, and the curve has the two tangents
  KyGeVector3d startTangent;
  KyGeVector3d endTangent;
};

class MsBSplineCurve final : public MsPathElement {
 public:
  explicit MsBSplineCurve(bool is3d) : MsPathElement(dgntype::kBSplineCurve, is3d) {}

  void setShape(MsSplineShape shape);  // a curve of the host, with its poles in UORs

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;  // nothing for a filled one
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  // Of a spline, a helix or a fitted polyline.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;

  // The poles, and knots and weights where there are any: none of them is a child.
  std::size_t getComponentCount() const override {
    return std::size_t{!m_shape.poles.empty()} + !m_shape.knots.empty() + !m_shape.weights.empty();
  }
  void getRange() override { setRange(MsElementRange::around(m_shape.poles)); }
  bool getStartPoint(KyGePoint3d& point) const override;  // on the curve
  bool getEndPoint(KyGePoint3d& point) const override;
  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;  // closed: its own loop

  void appendPlanePoints(std::vector<KyGePoint3d>& points) const override;
  bool standsForChain() const override { return !getAreaFill(); }

 private:
  void readLibraryCurve(const MSBsplineCurve& curve);
  void readLibraryCurve(const MSInterpolationCurve& curve);
  [[nodiscard]] Status takePolylineLook(const KyDb2dPolyline& polyline);

  // With all its knots. None when the poles make no curve.
  std::optional<MsSplineShape> getShape() const;
  bool isClosed() const;
  std::optional<MsWidths> getPolylineWidths() const;
  bool findPlane(KyGeVector3d& normal) const;
  [[nodiscard]] Status createDwgEntity(std::unique_ptr<KyDbEntity>& entity) const;
  std::unique_ptr<KyDbEntity> toDwgSpline(MsSplineShape shape) const;

  MsSplineShape m_shape;  // in UORs; its knots are none, fit its poles or go round
  MsBSplineCurveParams m_params;
};
