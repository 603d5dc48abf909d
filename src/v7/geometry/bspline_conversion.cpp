// B-spline curves of design files as splines of a drawing, and as edges of its hatches.
#include "common/curves/components.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "v7/file/database.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/bspline_curve.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/widths.h"

// Joins the poles, knots and weights of the components into one shape in UORs, from which the
// spline, the end points and the hatch edge are built. Too few poles give no shape, and each
// caller has to allow for that.
std::optional<MsSplineShape> MsV7BSplineCurve::getShape() const {
  MsSplineShape shape{m_degree, m_isClosed, poles(), {}, valuesOf(v7::type::kBSplineWeight)};
  if (!shape.hasEnoughPoles()) return std::nullopt;
  // A list shorter than the poles is filled up with 1 and a longer one is cut, so that each pole
  // has its weight. Without a list the weights stay empty.
  if (!shape.weights.empty()) shape.weights.resize(shape.poles.size(), 1.0);
  if (const std::vector<double> inner = valuesOf(v7::type::kBSplineKnot); inner.empty()) {
    shape.setEvenKnots();
  } else {
    shape.setInnerKnots(inner, !m_isClosed);  // the list of a closed curve can reach over its ends
  }
  return shape;
}

KyGePoint3d MsV7BSplineCurve::toDwg(const KyGePoint3d& pole) const {
  return m_is3D ? toDwgPoint(pole) : toDwgPoint(KyGePoint2d{pole.x, pole.y});
}

std::unique_ptr<KyDbSpline> MsV7BSplineCurve::buildCurveGeometry(bool convert) const {
  std::optional<MsSplineShape> shape = getShape();
  if (!shape) return nullptr;
  if (convert) {
    for (KyGePoint3d& pole : shape->poles) pole = toDwg(pole);
  }
  return std::make_unique<KyDbSpline>(shape->degree, m_isRational, m_isClosed, m_isClosed, shape->poles, shape->knots,
                                      shape->weights, 0.0, KyGeKnotVector::globalKnotTolerance);
}

// Of a curve that can be a polyline in the drawing.
std::optional<MsWidths> MsV7BSplineCurve::getPolylineWidths() const {
  // A fitted polyline knows only quadratic and cubic splines, without knots or weights of their
  // own; a curve with either stays a spline and gets no widths.
  const bool isPlain = (m_degree == 2 || m_degree == 3) && valuesOf(v7::type::kBSplineKnot).empty() &&
                       valuesOf(v7::type::kBSplineWeight).empty();
  const std::optional<MsWidths> widths = isPlain ? getDwgWidths(*this) : std::nullopt;
  KyGeVector3d normal;
  // Widths that do not show, or poles that lie in no common plane, leave the curve a spline as
  // well.
  return widths && widths->isVisible() && getNormal(normal) ? widths : std::nullopt;
}

Status MsV7BSplineCurve::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  std::unique_ptr<KyDbEntity> curve = buildCurveGeometry(true);
  // A curve with too few poles makes nothing, and that counts as success.
  if (!curve) return Status::Ok;
  if (const std::optional<MsWidths> widths = getPolylineWidths()) {
    // No knots or weights go in, as getPolylineWidths answers only for curves that have none. The
    // wide curve then takes the place of the spline made above.
    MsSplineShape shape{m_degree, m_isClosed, poles(), {}, {}};
    for (KyGePoint3d& pole : shape.poles) pole = toDwg(pole);
    KyGeVector3d normal;
    if (!getNormal(normal)) return Status::InvalidInput;
    if (Status status = createWideSpline(shape, normal, *widths, curve); failed(status)) return status;
  }
  if (Status status = postDwgEntity(std::move(curve), target, ids); failed(status)) return status;
  if (MsV7Database* file = currentV7Database()) file->countBSplineCurve(m_showsPoles);
  // The hatches want their reference point in UORs, so this is the stored pole and not a converted
  // one.
  return createDwgHatches(target, ids, poles().front());
}

Status MsV7BSplineCurve::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  MsSplineShape shape;
  Status status = entity ? readDwgSpline(*entity, shape) : Status::WrongObjectType;
  // A wrong type is no failure: handled stays false for it, while other errors are passed on.
  if (failed(status)) return status == Status::WrongObjectType ? Status::Ok : status;
  if (status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;

  // The poles have to be in UORs before setShape, which makes the components and their ranges from
  // them.
  for (KyGePoint3d& pole : shape.poles) pole = toDgnPoint<KyGePoint3d>(pole);
  const KyDbDatabase* drawing = currentDwgDatabase();
  // Whether poles show is one setting for the whole drawing, so the curve takes it from there.
  m_showsPoles = drawing && drawing->splframe();
  setShape(std::move(shape));
  return takeWidths(*entity);
}

// Those of a fitted polyline; other curves have none.
Status MsV7BSplineCurve::takeWidths(const KyDbEntity& entity) {
  MsPolylineOutline outline;
  if (!KyDb2dPolyline::cast(&entity)) return Status::Ok;
  if (Status status = outline.read(entity); failed(status) || !outline.hasWidths) return status;
  // Only the two ends count: the start width of the first vertex and the end width of the last.
  // Whatever the vertices between them have is dropped.
  setDgnWidths(*this, {outline.vertices.front().widths.start, outline.vertices.back().widths.end});
  return Status::Ok;
}

bool MsV7BSplineCurve::getStartPoint(KyGePoint3d& point) const {
  const std::optional<MsSplineShape> shape = getShape();
  if (shape) point = shape->startPoint();
  return shape.has_value();
}

bool MsV7BSplineCurve::getEndPoint(KyGePoint3d& point) const {
  const std::optional<MsSplineShape> shape = getShape();
  if (shape) point = shape->endPoint();
  return shape.has_value();
}

bool MsV7BSplineCurve::appendVertices(std::vector<KyGePoint3d>& points) const {
  // Vertices go out in drawing coordinates, whereas the start and end points above stay in UORs.
  for (const KyGePoint3d& pole : poles()) points.push_back(toDwg(pole));
  return true;
}

bool MsV7BSplineCurve::getNormal(KyGeVector3d& normal) const {
  normal = KyGeVector3d::kUnitZ;
  std::vector<KyGePoint3d> points;
  // A 2D curve has unit Z without a look at its poles. Those of a 3D curve must fit one plane
  // within the rounding; on false the normal is no answer.
  return !m_is3D || (appendVertices(points) && findV7Plane(points, normal, getRounding()));
}

Status MsV7BSplineCurve::collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  MsV7HatchLoop loop;
  // An open curve encloses nothing, so it adds no loop and still succeeds.
  if (!m_isClosed) return Status::Ok;
  if (Status status = appendHatchBoundary(loop, hatch); failed(status)) return status;
  if (!loop.isEmpty()) loops.append(std::move(loop));
  return Status::Ok;
}

Status MsV7BSplineCurve::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  const std::optional<MsSplineShape> shape = getShape();
  if (!shape) return Status::Ok;
  std::vector<KyGePoint2d> points;
  if (Status status = polesInHatch(shape->poles, m_is3D, hatch, points, getV7PlaneSlack(getRounding()));
      failed(status) || points.empty())
    return status;

  std::shared_ptr<KyGeNurbCurve2d> curve;
  // Without stored knots the poles decide, whatever the kind. With knots, an interpolation of
  // fewer than three points or any remaining kind adds no edge.
  if (m_kind == Kind::Poles || valuesOf(v7::type::kBSplineKnot).empty()) {
    curve = createSplineEdge(*shape, points);
  } else if (m_kind == Kind::Interpolation && points.size() >= 3) {
    // The last two poles only give the directions at the ends.
    const std::size_t last = points.size() - 1;
    // With points 0 to 5, the curve passes through 0 to 3, starts in the direction from 0 to 4 and
    // has its end direction from 5 to 3. A closed one comes back to point 0.
    std::vector<KyGePoint2d> through(points.begin(), points.end() - 2);
    if (m_isClosed) through.push_back(points[0]);
    curve = createFitEdge(shape->degree, through, (points[last - 1] - points[0]).normal(),
                          (points[last - 2] - points[last]).normal());
  } else {
    return Status::Ok;
  }
  loop.appendCurve(hatchloop::kExternal, std::move(curve), HatchEdgeType::Spline);
  return Status::Ok;
}
