// B-spline curves of design files as splines of a drawing, and as edges of its hatches.
#include "core/geometry/geometry.h"
#include "core/geometry/polyline_vertices.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_spline.h"
#include "v7/file/database.h"
#include "v7/geometry/bspline_curve.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/hatch_loops.h"

namespace {

constexpr double kTiny = 1e-7;

template <class T>
void repeatFirst(std::vector<T>& values, std::size_t count) {
  values.reserve(values.size() + count);
  std::copy_n(values.begin(), count, std::back_inserter(values));
}

// From 0 to 1, in even steps.
std::vector<double> evenKnots(const MsV7BSplineShape& shape) {
  std::vector<double> knots = generateKnotVector(static_cast<int>(shape.poles.size()), shape.degree,
                                                 shape.isClosed ? KnotType::Uniform : KnotType::Clamped);
  const double start = knots.front(), span = knots.back() - start;
  for (double& knot : knots) knot = (knot - start) / span;
  return knots;
}

// The control vertices alone; the others lie on the curve that they give.
template <class Vertex, class Polyline, class Position>
Status shapeOfFit(const Polyline& polyline, bool isCubic, Position position, MsV7BSplineShape& shape) {
  const Status status = visitVertices<Vertex>(polyline, [&](const Vertex& vertex) {
    if (vertex.vertexType() == VertexType::SplineControl) shape.poles.push_back(position(vertex));
  });
  const int most = std::max(1, static_cast<int>(shape.poles.size()) - 1);
  shape.degree = std::min(isCubic ? 3 : 2, most);
  shape.isClosed = polyline.isClosed();
  return status;
}

Status shapeOfSpline(const KyDbSpline& spline, MsV7BSplineShape& shape) {
  bool isRational, isPeriodic;
  double poleTolerance, knotTolerance;
  return spline.getNurbsData(shape.degree, isRational, shape.isClosed, isPeriodic, shape.poles, shape.knots,
                             shape.weights, poleTolerance, knotTolerance);
}

}  // namespace

std::optional<MsV7BSplineShape> MsV7BSplineCurve::getShape() const {
  MsV7BSplineShape shape{m_degree, m_isClosed, poles(), {}, valuesOf(v7::type::kBSplineWeight)};
  const auto degree = static_cast<std::size_t>(m_degree);
  if (shape.poles.size() <= degree) return std::nullopt;
  if (!shape.weights.empty()) shape.weights.resize(shape.poles.size(), 1.0);

  const std::vector<double> inner = valuesOf(v7::type::kBSplineKnot);
  if (inner.empty()) {
    if (m_isClosed) {
      repeatFirst(shape.poles, degree);
      if (!shape.weights.empty()) repeatFirst(shape.weights, degree);
    }
    shape.knots = evenKnots(shape);
    return shape;
  }
  shape.knots.assign(degree + 1, 0.0);
  for (double knot : inner) {
    // The list of a closed curve can reach over its ends.
    if (!m_isClosed || (knot >= kTiny && knot <= 1.0 - kTiny)) shape.knots.push_back(knot);
  }
  shape.knots.insert(shape.knots.end(), degree + 1, 1.0);
  return shape;
}

KyGePoint3d MsV7BSplineCurve::toDwg(const KyGePoint3d& pole) const {
  return m_is3D ? toDwgPoint(pole) : toDwgPoint(KyGePoint2d{pole.x, pole.y});
}

std::unique_ptr<KyDbSpline> MsV7BSplineCurve::createDwgSpline(bool convert) const {
  std::optional<MsV7BSplineShape> shape = getShape();
  if (!shape) return nullptr;
  if (convert) {
    for (KyGePoint3d& pole : shape->poles) pole = toDwg(pole);
  }
  return std::make_unique<KyDbSpline>(shape->degree, m_isRational, m_isClosed, m_isClosed, shape->poles, shape->knots,
                                      shape->weights, 0.0, KyGeKnotVector::globalKnotTolerance);
}

Status MsV7BSplineCurve::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  std::unique_ptr<KyDbSpline> spline = createDwgSpline(true);
  if (!spline) return Status::Ok;
  if (Status status = postDwgEntity(std::move(spline), target, ids); failed(status)) return status;
  if (MsV7Database* file = currentV7Database()) file->countBSplineCurve(m_showsPoles);
  return createDwgHatches(target, ids, poles().front());
}

Status MsV7BSplineCurve::fromDwgEntity(const KyDbObject* object, bool& handled, MsBlockStack blocks) {
  handled = false;
  MsV7BSplineShape shape;
  Status status = Status::Ok;
  if (const KyDbSpline* spline = KyDbSpline::cast(object)) {
    status = shapeOfSpline(*spline, shape);
  } else if (const KyDb2dPolyline* flat = KyDb2dPolyline::cast(object)) {
    const auto position = [&](const KyDb2dVertex& vertex) { return flat->vertexPosition(vertex); };
    status = shapeOfFit<KyDb2dVertex>(*flat, flat->polyType() == Polyline2dType::Cubic, position, shape);
  } else if (const KyDb3dPolyline* polyline = KyDb3dPolyline::cast(object)) {
    const auto position = [](const KyDb3dPolylineVertex& vertex) { return vertex.position(); };
    status =
        shapeOfFit<KyDb3dPolylineVertex>(*polyline, polyline->polyType() == Polyline3dType::Cubic, position, shape);
  } else {
    return Status::Ok;
  }
  if (failed(status)) return status;
  if (status = MsV7GrElement::fromDwgEntity(object, handled, blocks); failed(status) || !handled) return status;

  for (KyGePoint3d& pole : shape.poles) pole = toDgnPoint<KyGePoint3d>(pole);
  const KyDbDatabase* drawing = currentDwgDatabase();
  m_showsPoles = drawing && drawing->splframe();
  setShape(shape);
  return Status::Ok;
}

bool MsV7BSplineCurve::getStartPoint(KyGePoint3d& point) const {
  const std::vector<KyGePoint3d> all = poles();
  if (!all.empty()) point = all.front();
  return !all.empty();
}

bool MsV7BSplineCurve::getEndPoint(KyGePoint3d& point) const {
  const std::vector<KyGePoint3d> all = poles();
  if (!all.empty()) point = all.back();
  return !all.empty();
}

bool MsV7BSplineCurve::appendVertices(std::vector<KyGePoint3d>& points) const {
  for (const KyGePoint3d& pole : poles()) points.push_back(toDwg(pole));
  return true;
}

Status MsV7BSplineCurve::collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  MsV7HatchLoop loop;
  if (!m_isClosed) return Status::Ok;
  if (Status status = appendHatchBoundary(loop, hatch); failed(status)) return status;
  if (!loop.isEmpty()) loops.append(std::move(loop));
  return Status::Ok;
}

Status MsV7BSplineCurve::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  const std::optional<MsV7BSplineShape> shape = getShape();
  if (!shape) return Status::Ok;
  std::vector<KyGePoint3d> poles;
  for (const KyGePoint3d& pole : shape->poles) poles.push_back(toDwg(pole));
  std::vector<KyGePoint2d> points;
  if (m_is3D) {
    KyGeVector3d normal;
    if (!computePointsPlane(poles, normal)) return Status::Ok;
    if (Status status = hatch.setElevation(hatch.normal().dotProduct(poles[0].toVector())); failed(status))
      return status;
    if (Status status = wcsToEcsPoints2d(poles, points, hatch.normal()); failed(status)) return status;
  } else {
    for (const KyGePoint3d& pole : poles) points.push_back({pole.x, pole.y});
  }

  auto curve = std::make_shared<KyGeNurbCurve2d>();
  if (m_kind == Kind::Poles || valuesOf(v7::type::kBSplineKnot).empty()) {
    *curve = KyGeNurbCurve2d(shape->degree, KyGeKnotVector(shape->knots), points, shape->weights, false);
  } else if (m_kind == Kind::Interpolation && points.size() >= 3) {
    // The last two poles only give the directions at the ends.
    const std::size_t last = points.size() - 1;
    std::vector<KyGePoint2d> through(points.begin(), points.end() - 2);
    if (m_isClosed) through.push_back(points[0]);
    curve->setFitTangents((points[last - 1] - points[0]).normal(), (points[last - 2] - points[last]).normal());
    curve->setFitData(shape->degree, through, KyGeContext::gTol);
  } else {
    return Status::Ok;
  }
  loop.appendCurve(hatchloop::kExternal, std::move(curve), HatchEdgeType::Spline);
  return Status::Ok;
}
