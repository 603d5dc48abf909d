// B-spline curves from a drawing into a file.
#include "common/curves/components.h"
#include "core/session/trans_context.h"
#include "platform/dgn/element/curves.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_polyline.h"
#include "v8/geometry/bspline_curve.h"

void MsBSplineCurve::setShape(MsSplineShape shape) {
  shape.dropImpliedKnots();
  shape.unrollKnots();
  m_shape = std::move(shape);
  // Must follow the assignment, since the count is taken from m_shape: poles and knots without
  // weights make 2.
  expectComponents(getComponentCount());
}

Status MsBSplineCurve::takePolylineLook(const KyDb2dPolyline& polyline) {
  MsPolylineOutline outline;
  if (Status status = outline.read(polyline); failed(status)) return status;
  // Only the start width of the first vertex and the end width of the last survive. Widths in
  // between are dropped.
  if (outline.hasWidths) setDgnWidths({outline.vertices.front().widths.start, outline.vertices.back().widths.end});
  if (outline.hasPlinegen) setDashesRunOn();
  return Status::Ok;
}

Status MsBSplineCurve::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  MsSplineShape shape;
  const Status status = entity ? readDwgSpline(*entity, shape) : Status::WrongObjectType;
  // A wrong type is no error here: the result is Ok with handled still false. A spline with fewer
  // than two poles is passed over in the same way.
  if (failed(status) || shape.poles.size() < 2) return status == Status::WrongObjectType ? Status::Ok : status;
  if (const KyDb2dPolyline* polyline = KyDb2dPolyline::cast(entity)) {
    if (Status taken = takePolylineLook(*polyline); failed(taken)) return taken;
  }
  setShape(std::move(shape));
  // Up to here the poles are in drawing units. getRange below needs them in UORs.
  for (KyGePoint3d& pole : m_shape.poles) pole = toDgn(pole);
  const KyDbDatabase* drawing = currentDwgDatabase();
  m_params.polygonDisplay = drawing && drawing->splframe();
  getRange();
  return MsGrElement::fromDwgEntity(object, handled);
}

Status MsBSplineCurve::createElement(EditElementHandle& handle, DgnModelRef& model) {
  std::vector<KyGePoint3d> poles = m_shape.poles;
  std::vector<double> weights = m_shape.weights;
  // Undoes the division made when reading, as the library expects weighted poles: (3, 2, 0) with
  // weight 2 goes out as (6, 4, 0).
  for (std::size_t i = 0; i < weights.size(); ++i) poles[i] = KyGePoint3d() + poles[i].toVector() * weights[i];
  // The library would drop the knots of a closed curve, and with them its shape: that one goes as an open curve.
  const bool isPeriodic = m_shape.isClosed && m_shape.knots.empty() && !poles.empty();
  if (isPeriodic) {
    // A periodic curve is handed over with its first pole and weight repeated at the end, so four
    // poles go out as five.
    poles.push_back(poles.front());
    if (!weights.empty()) weights.push_back(weights.front());
  }
  MSBsplineCurve curve;
  if (failed(curve.Populate(poles, weights, m_shape.knots, m_shape.degree + 1, isPeriodic))) {
    return Status::DgnLibraryFailed;
  }
  curve.curveDisplay = m_params.curveDisplay;
  curve.polygonDisplay = m_params.polygonDisplay;
  const DgnLibraryStatus made = BSplineCurveHandler::CreateBSplineCurveElement(handle, curve, is3d(), &model);
  return failed(made) ? Status::DgnLibraryFailed : Status::Ok;
}
