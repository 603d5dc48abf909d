// B-spline curves from a file into a drawing.
#include "v8/geometry/bspline_curve.h"

#include <algorithm>

#include "common/curves/lines.h"
#include "common/curves/points.h"
#include "core/geometry/geometry.h"
#include "platform/dgn/element/curves.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"
#include "v8/geometry/point_list.h"

namespace {

// Those of the active range, from 0 to 1.
std::vector<double> activeKnots(const MSBsplineCurve& curve) {
  // Both ends of the range are inclusive. A range that is reversed or reaches outside the stored
  // knots gives an empty list, so the iterators below stay within bounds.
  int first = 0, last = 0;
  curve.GetKnotRange(first, last);
  if (first < 0 || last < first || static_cast<std::size_t>(last) >= curve.knots.size()) return {};
  std::vector<double> knots(curve.knots.begin() + first, curve.knots.begin() + last + 1);
  // Knots 2, 3, 5 become 0, 1/3, 1. When they are all equal the scaling is skipped, as it would
  // divide by zero.
  if (const double low = knots.front(), high = knots.back(); high > low) {
    for (double& knot : knots) knot = (knot - low) / (high - low);
  }
  return knots;
}

// Knots that do not fit the poles count as none.
void readKnots(const MSBsplineCurve& curve, MsSplineShape& shape) {
  if (curve.knots.empty() || !shape.hasEnoughPoles()) return;
  // Just an open curve with its full set keeps the knots as stored. For a closed curve, or one
  // with fewer knots, the active ones are handed over as inner knots.
  const bool isFull = curve.knots.size() == static_cast<std::size_t>(curve.NumberAllocatedKnots());
  if (isFull && !shape.isClosed) {
    shape.knots = curve.knots;
  } else {
    shape.setInnerKnots(activeKnots(curve), false);
  }
  // Knots must not decrease, so one that falls back is raised to its predecessor: 0, 0.5, 0.4, 1
  // becomes 0, 0.5, 0.5, 1. What still does not fit is cleared, and getShape then supplies even
  // knots.
  for (std::size_t i = 1; i < shape.knots.size(); ++i) shape.knots[i] = std::max(shape.knots[i], shape.knots[i - 1]);
  if (!shape.knotsFitPoles() && !shape.knotsGoRound()) shape.knots.clear();
}

}  // namespace

Status MsBSplineCurve::fromElement(const ElementHandle& handle) {
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  const std::optional<CurveVector> curves = ICurvePathQuery::ElementToCurveVector(handle);
  // Only the first primitive is read. An element that yields none is invalid input.
  const ICurvePrimitive* primitive = curves ? curves->front() : nullptr;
  if (!primitive) return Status::InvalidInput;
  if (const MSBsplineCurve* curve = primitive->GetBsplineCurveCP()) {
    readLibraryCurve(*curve);
  } else if (const MSInterpolationCurve* through = primitive->GetInterpolationCurveCP()) {
    readLibraryCurve(*through);
  } else if (const DgnPoints* points = primitive->GetAkimaCurveCP()) {
    if (MSBsplineCurve akima; succeeded(akima.InitAkima(*points))) readLibraryCurve(akima);  // else: too few points
  }
  // Tested after the reading, so that poles which became unusable when divided by their weights
  // are caught as well.
  return areNumbers(m_shape.poles) ? Status::Ok : Status::InvalidInput;
}

void MsBSplineCurve::readLibraryCurve(const MSBsplineCurve& curve) {
  m_params.curveDisplay = curve.curveDisplay;
  m_params.polygonDisplay = curve.polygonDisplay;
  // The order is the degree plus one: 4 gives degree 3. Orders below 1 count as 1, which keeps the
  // degree from going negative.
  m_shape.degree = std::max(curve.order, 1) - 1;
  m_shape.isClosed = curve.closed;
  m_shape.poles = curve.poles;
  if (curve.rational && curve.weights.size() == curve.poles.size()) m_shape.weights = curve.weights;
  // The library stores poles multiplied by their weights, while m_shape holds them plain: (6, 4,
  // 0) with weight 2 becomes (3, 2, 0). A weight that is zero or not finite counts as 1 and leaves
  // its pole alone. createElement multiplies them again.
  for (std::size_t i = 0; i < m_shape.weights.size(); ++i) {
    double& weight = m_shape.weights[i];
    if (weight == 0.0 || !std::isfinite(weight)) weight = 1.0;
    m_shape.poles[i] = KyGePoint3d() + m_shape.poles[i].toVector() / weight;
  }
  readKnots(curve, m_shape);
}

// Without knots its points count as poles.
void MsBSplineCurve::readLibraryCurve(const MSInterpolationCurve& curve) {
  // The knots are not copied. Their presence alone decides whether the points are fit points, and
  // getShape then asks for two points rather than for enough poles.
  m_params = {curve.curveDisplay, curve.polygonDisplay, !curve.knots.empty(), curve.startTangent, curve.endTangent};
  m_shape.degree = std::max(curve.order, 1) - 1;
  m_shape.poles = curve.fitPoints;
}

// Works on a copy, so knots filled in here do not reach m_shape or the component count. Callers
// take an empty result as nothing to draw, not as a failure.
std::optional<MsSplineShape> MsBSplineCurve::getShape() const {
  if (m_params.hasFitPoints) return m_shape.poles.size() > 1 ? std::optional(m_shape) : std::nullopt;
  if (!m_shape.hasEnoughPoles()) return std::nullopt;
  MsSplineShape shape = m_shape;
  if (!shape.knots.empty()) return shape;
  shape.setEvenKnots();
  // With five even knots from 0 to 1, 0 becomes 1/6 and 1 becomes 5/6, and the steps between them
  // stay equal.
  if (const double count = static_cast<double>(shape.knots.size()); shape.isClosed) {  // a step short of 0 and of 1
    for (double& knot : shape.knots) knot = (knot * (count - 1) + 1) / (count + 1);
  }
  return shape;
}

bool MsBSplineCurve::getStartPoint(KyGePoint3d& point) const {
  const std::optional<MsSplineShape> shape = getShape();
  // A curve through fit points begins at the first of them. One given by poles need not touch its
  // first pole, so its start is computed from the shape. Without a shape the point is left as it
  // was.
  if (shape) point = m_params.hasFitPoints ? shape->poles.front() : shape->startPoint();
  return shape.has_value();
}

bool MsBSplineCurve::getEndPoint(KyGePoint3d& point) const {
  const std::optional<MsSplineShape> shape = getShape();
  if (shape) point = m_params.hasFitPoints ? shape->poles.back() : shape->endPoint();
  return shape.has_value();
}

// A file keeps no knots for a closed curve, so one that needs them is an open curve whose ends meet.
bool MsBSplineCurve::isClosed() const {
  KyGePoint3d start, end;
  // The ends are compared after conversion, so they meet if they do so in the drawing. Two poles
  // are too few to enclose anything.
  return m_shape.isClosed ||
         (m_shape.poles.size() > 2 && getStartPoint(start) && getEndPoint(end) && toDwg(start) == toDwg(end));
}

void MsBSplineCurve::appendPlanePoints(std::vector<KyGePoint3d>& points) const {
  for (const KyGePoint3d& pole : m_shape.poles) points.push_back(toDwg(pole));
}

// Only a flat curve can be a polyline, and thus have widths.
std::optional<MsWidths> MsBSplineCurve::getPolylineWidths() const {
  KyGeVector3d normal;
  const std::optional<MsWidths> widths = getDwgWidths(LoneWidth::Even);
  return widths && findPlane(normal) ? widths : std::nullopt;
}

bool MsBSplineCurve::findPlane(KyGeVector3d& normal) const {
  normal = KyGeVector3d::kUnitZ;
  // A 2D curve lies flat by definition and keeps the unit Z normal set above. For a 3D one the
  // poles decide, already converted to drawing coordinates.
  if (!is3d()) return true;
  std::vector<KyGePoint3d> poles;
  appendPlanePoints(poles);
  return findOutlinePlane(poles, normal);
}

Status MsBSplineCurve::createDwgEntity(std::unique_ptr<KyDbEntity>& entity) const {
  if (MsDatabase* file = currentV8Database()) file->countSplineFrame(m_params.polygonDisplay);
  std::optional<MsSplineShape> shape = getShape();
  // Ok with a null entity means that the poles make no curve, so callers have to test the entity
  // as well as the status.
  if (!shape) return Status::Ok;
  if (const std::optional<MsWidths> widths = getPolylineWidths()) {
    // The wide spline starts from the stored shape, without the even knots that getShape may have
    // filled in.
    MsSplineShape drawn = m_shape;
    for (KyGePoint3d& pole : drawn.poles) pole = toDwg(pole);
    KyGeVector3d normal;
    return findPlane(normal) ? createWideSpline(drawn, normal, *widths, entity) : Status::InvalidInput;
  }
  entity = toDwgSpline(std::move(*shape));
  return Status::Ok;
}

std::unique_ptr<KyDbEntity> MsBSplineCurve::toDwgSpline(MsSplineShape shape) const {
  for (KyGePoint3d& pole : shape.poles) pole = toDwg(pole);
  if (m_params.hasFitPoints) {
    return std::make_unique<KyDbSpline>(shape.poles, m_params.startTangent, m_params.endTangent, shape.degree + 1);
  }
  // The two flags differ: isClosed() is also true for an open curve whose ends meet, while
  // shape.isClosed tells only what is stored.
  return std::make_unique<KyDbSpline>(shape.degree, !shape.weights.empty(), isClosed(), shape.isClosed, shape.poles,
                                      shape.knots, shape.weights);
}

Status MsBSplineCurve::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  std::unique_ptr<KyDbEntity> entity;
  // A filled curve is left to appendToDwg, which posts the curve first and then the hatches bound
  // to it.
  if (Status status = getAreaFill() ? Status::Ok : createDwgEntity(entity); failed(status)) return status;
  return complete(std::move(entity), object);
}

Status MsBSplineCurve::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  std::unique_ptr<KyDbEntity> entity;
  if (Status status = createDwgEntity(entity); failed(status) || !entity) return status;
  if (Status status = postDwgEntity(std::move(entity), target, ids); failed(status)) return status;
  const MsAreaFill* fill = getAreaFill();
  if (!fill || !isClosed() || getPolylineWidths()) return Status::Ok;

  MsFillPlace place;
  // The curve just posted is the last id. Nothing else may be posted in between, or the hatch
  // would take the wrong boundary.
  place.boundary.append(ids[ids.length() - 1]);
  place.origin = convertPointDgn2Dwg(range().lowPoint());
  if (is3d()) {
    std::vector<KyGePoint3d> poles;
    appendPlanePoints(poles);
    // Poles without a common plane leave the curve in the drawing without its fill.
    if (!computePointsPlane(poles, place.normal)) return Status::Ok;
    place.normal = fillNormal(*fill, place.normal);
    // This is the height of the plane along the final normal, so it must follow fillNormal: the
    // pole (3, 4, 7) gives 7 for (0, 0, 1) but -7 for (0, 0, -1).
    place.elevation = place.normal.dotProduct(poles.front().toVector());
  }
  return postFillHatches(target, ids, place);
}

Status MsBSplineCurve::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const {
  const std::optional<MsSplineShape> shape = getShape();
  if (!shape) return Status::Ok;
  std::vector<KyGePoint2d> points;
  if (Status status = polesInHatch(shape->poles, is3d(), hatch, points); failed(status) || points.empty())
    return status;
  const KyGeVector3d normal = is3d() ? hatch.normal() : KyGeVector3d::kUnitZ;
  KyGeVector2d start, end;
  if (Status status = wcsToEcsVector2d(m_params.startTangent, start, normal); failed(status)) return status;
  if (Status status = wcsToEcsVector2d(m_params.endTangent, end, normal); failed(status)) return status;
  const auto edge =
      m_params.hasFitPoints ? createFitEdge(shape->degree, points, start, end) : createSplineEdge(*shape, points);

  // One that is closed bounds an area by itself.
  MsHatchLoop own;
  (isClosed() ? own : loop).appendCurve(edge, HatchEdgeType::Spline);
  // An open curve went into the caller's loop, which leaves this one empty and nothing to add
  // here.
  return own.isEmpty() ? Status::Ok : hatch.appendLoop(loopType(), own.curves(), own.edgeTypes());
}
