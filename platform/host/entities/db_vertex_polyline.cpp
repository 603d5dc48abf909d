// Polylines whose vertices are objects.
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/geometry/nurbs.h"
#include "platform/host/geometry/plane_move.h"

namespace {

constexpr int kStrokesToSpan = 8;

bool isComputed(VertexType type) { return type == VertexType::SplineFit || type == VertexType::CurveFit; }

// The vertices that the eye sees: the computed ones, or all while there are none.
template <class Vertex, class Action>
void forEachSeen(const KyDbPartList& vertices, Action action) {
  // Two passes are needed: a control vertex can stand before the first computed one, so whether to
  // leave it out is known only after a look at the whole list.
  bool isFitted = false;
  auto look = [&](const Vertex& vertex) { return isFitted |= isComputed(vertex.vertexType()), Status::Ok; };
  auto take = [&](const Vertex& vertex) {
    if (!isFitted || vertex.vertexType() != VertexType::SplineControl) action(vertex);
    return Status::Ok;
  };
  (void)vertices.forEach<Vertex>(look);  // neither ever stops
  (void)vertices.forEach<Vertex>(take);
}

// The control vertices lead a uniform curve of degree 2 or 3, which begins at the first and ends at the last of them,
// or runs round all of them. -> points on it, and where each lies among the control vertices, from 0 to 1.
struct FittedCurve {
  std::vector<KyGePoint3d> points;
  std::vector<double> parts;
};

// Fewer than four controls cannot carry degree 3, so they get degree 2 even when a cubic is
// wanted: three controls give 2, four give 3 unless isQuadratic is set.
FittedCurve fitControlPoints(const std::vector<KyGePoint3d>& controls, bool isQuadratic, bool isClosed) {
  const int degree = isQuadratic || controls.size() < 4 ? 2 : 3;
  const NurbsCurve curve(degree, controls, {}, {}, isClosed);
  FittedCurve fitted;
  for (double at : curve.steps(kStrokesToSpan)) {
    fitted.points.push_back(curve.pointAt(at));
    // Maps the curve's parameter range to 0 to 1, whatever the knots are: on a curve from 2 to 6,
    // the parameter 3 becomes (3 - 2) / (6 - 2) = 0.25.
    fitted.parts.push_back((at - curve.start()) / (curve.end() - curve.start()));
  }
  // Both lists lose their last entry together, because splineFit reads parts by the index of a
  // point. The closed flag of the polyline draws the piece back to the start.
  if (isClosed && fitted.points.size() > 1) {  // the last point is the first
    fitted.points.pop_back();
    fitted.parts.pop_back();
  }
  return fitted;
}

}  // namespace

void KyDbVertexIterator::skipErased() {
  while (!done() && !m_vertices.at(m_index)) ++m_index;
}

void KyDbVertexPolyline::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.field("closed", m_closed);
  m_vertices.visitFields("vertices", fields);
}

// This and the next three build a new outline for each call and ask that, so parameters are those
// of the outline. Fitted vertices count, the control vertices hidden by them do not. Each call
// walks the whole vertex list, which matters in a loop.
Status KyDbVertexPolyline::getPointAtParam(double parameter, KyGePoint3d& point) const {
  return outline()->getPointAtParam(parameter, point);
}

Status KyDbVertexPolyline::getParamAtPoint(const KyGePoint3d& point, double& parameter) const {
  return outline()->getParamAtPoint(point, parameter);
}

Status KyDbVertexPolyline::distanceAtParam(double parameter, double& distance) const {
  return outline()->distanceAtParam(parameter, distance);
}

Status KyDbVertexPolyline::paramAtDistance(double distance, double& parameter) const {
  return outline()->paramAtDistance(distance, parameter);
}

Status KyDb2dPolyline::appendVertex(std::unique_ptr<KyDb2dVertex>& vertex) { return m_vertices.append(*this, vertex); }

Status KyDb2dPolyline::openVertex(KyDb2dVertex*& vertex, KyDbObjectId id, OpenMode mode) const {
  return kydbOpenObject(vertex, id, mode);
}

// A vertex's own z is ignored: the height comes from the polyline's elevation, and the point is
// then turned from the plane of the normal to the world. A vertex at (2, 3, 7) with elevation 5 is
// taken as (2, 3, 5) in that plane.
KyGePoint3d KyDb2dPolyline::vertexPosition(const KyDb2dVertex& vertex) const {
  const KyGePoint3d& position = vertex.position();
  return KyGePoint3d{position.x, position.y, m_elevation}.transformBy(KyGeMatrix3d::planeToWorld(m_normal));
}

Status KyDb2dPolyline::splineFit() {
  // Earlier fitted points go first; otherwise collect would take them for controls, and each
  // further call would fit a curve to the last one. What is left becomes the controls.
  m_vertices.removeIf<KyDb2dVertex>([](const KyDb2dVertex& vertex) { return isComputed(vertex.vertexType()); });
  std::vector<KyGePoint3d> controls;
  std::vector<double> widths;
  auto collect = [&](KyDb2dVertex& vertex) {
    controls.push_back(vertex.position());
    widths.push_back(vertex.startWidth());
    widths.push_back(vertex.endWidth());
    return vertex.setVertexType(VertexType::SplineControl);
  };
  if (Status status = m_vertices.forEach<KyDb2dVertex>(collect); failed(status)) return status;
  if (controls.size() < 2) return Status::NotApplicable;
  if (m_polyType != Polyline2dType::Quadratic) m_polyType = Polyline2dType::Cubic;

  const FittedCurve fitted = fitControlPoints(controls, m_polyType == Polyline2dType::Quadratic, m_closed);
  // Of the collected widths, just the first vertex's start width and the last one's end width
  // matter; the fitted points taper evenly between them. From 1 to 3, a point at part 0.25 gets 1
  // + 2 * 0.25 = 1.5.
  auto widthAt = [&](double part) { return widths.front() + (widths.back() - widths.front()) * part; };
  for (std::size_t i = 0; i < fitted.points.size(); ++i) {
    // Each piece ends as wide as the next one begins, so no step shows. The last vertex has no
    // successor and uses 1.0, which on a closed curve is the end of the piece back to the start.
    const double next = i + 1 < fitted.parts.size() ? fitted.parts[i + 1] : 1.0;
    auto vertex = std::make_unique<KyDb2dVertex>(fitted.points[i], 0.0, widthAt(fitted.parts[i]), widthAt(next));
    vertex->setVertexType(VertexType::SplineFit);
    if (Status status = m_vertices.appendAndClose(*this, vertex); failed(status)) return status;
  }
  return Status::Ok;
}

// Builds a new polyline in the same plane from the vertices that forEachSeen lets through. Their z
// is dropped, since the elevation holds the height. The caller owns the result, and changes to it
// do not reach this object.
std::unique_ptr<KyDbCurve> KyDb2dPolyline::outline() const {
  auto polyline = std::make_unique<KyDbPolyline>(m_vertices.length());
  polyline->setPropertiesFrom(*this);
  polyline->setNormal(m_normal);
  polyline->setElevation(m_elevation);
  polyline->setThickness(m_thickness);
  polyline->setClosed(m_closed);
  polyline->setPlinegen(m_isLinetypeGenerationOn);
  forEachSeen<KyDb2dVertex>(m_vertices, [&](const KyDb2dVertex& vertex) {
    (void)polyline->addVertexAt(polyline->numVerts(), {vertex.position().x, vertex.position().y}, vertex.bulge(),
                                vertex.startWidth(), vertex.endWidth());
  });
  return polyline;
}

Status KyDb2dPolyline::transformBy(const KyGeMatrix3d& matrix) {
  const FlatMove move(m_normal, m_elevation, matrix);
  // The bulges must be looked at before anything changes: whether the matrix is possible depends
  // on them, and a refusal here leaves the polyline as it was.
  bool hasBulges = false;
  (void)m_vertices.forEach<KyDb2dVertex>(
      [&](const KyDb2dVertex& v) { return hasBulges |= !KyGeCircArc2d::isStraight(v.bulge()), Status::Ok; });
  if (!move.isPossible(hasBulges)) return Status::CannotTransform;
  m_normal = move.normal;
  m_elevation = move.elevation;
  m_thickness *= std::abs(move.plane.thicknessScale);
  m_defaultStartWidth *= move.plane.scale;
  m_defaultEndWidth *= move.plane.scale;
  return m_vertices.forEach<KyDb2dVertex>([&](KyDb2dVertex& vertex) {
    const KyGePoint2d point = KyGePoint2d{vertex.position().x, vertex.position().y}.transformBy(move.matrix);
    vertex.setPosition({point.x, point.y, vertex.position().z});
    // A mirror swaps left and right, so an arc must bend to the other side: 0.5 becomes -0.5.
    vertex.setBulge(move.isMirrored ? -vertex.bulge() : vertex.bulge());
    vertex.setStartWidth(vertex.startWidth() * move.plane.scale);
    return vertex.setEndWidth(vertex.endWidth() * move.plane.scale);
  });
}

Status KyDb2dPolyline::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  return outline()->explode(parts);
}

KyDb3dPolyline::KyDb3dPolyline(Polyline3dType type, const std::vector<KyGePoint3d>& points, bool closed)
    : m_polyType(type) {
  m_closed = closed;
  for (const KyGePoint3d& point : points) {
    auto vertex = std::make_unique<KyDb3dPolylineVertex>(point);
    (void)appendVertex(vertex);  // only a resident polyline can refuse one
  }
}

Status KyDb3dPolyline::appendVertex(std::unique_ptr<KyDb3dPolylineVertex>& vertex) {
  return m_vertices.append(*this, vertex);
}

Status KyDb3dPolyline::openVertex(KyDb3dPolylineVertex*& vertex, KyDbObjectId id, OpenMode mode) const {
  return kydbOpenObject(vertex, id, mode);
}

Status KyDb3dPolyline::splineFit() {
  m_vertices.removeIf<KyDb3dPolylineVertex>([](const auto& vertex) { return isComputed(vertex.vertexType()); });
  std::vector<KyGePoint3d> controls;
  auto collect = [&](KyDb3dPolylineVertex& vertex) {
    controls.push_back(vertex.position());
    return vertex.setVertexType(VertexType::SplineControl);
  };
  if (Status status = m_vertices.forEach<KyDb3dPolylineVertex>(collect); failed(status)) return status;
  if (controls.size() < 2) return Status::NotApplicable;
  if (m_polyType != Polyline3dType::Quadratic) m_polyType = Polyline3dType::Cubic;
  // The loop runs over a member of the returned temporary, which the range-based for keeps alive
  // to its end. The points are complete before the first append, so appending cannot disturb them.
  for (const KyGePoint3d& point :
       fitControlPoints(controls, m_polyType == Polyline3dType::Quadratic, m_closed).points) {
    auto vertex = std::make_unique<KyDb3dPolylineVertex>(point);
    vertex->setVertexType(VertexType::SplineFit);
    if (Status status = m_vertices.appendAndClose(*this, vertex); failed(status)) return status;
  }
  return Status::Ok;
}

std::unique_ptr<KyDbCurve> KyDb3dPolyline::outline() const {
  std::vector<KyGePoint3d> points;
  forEachSeen<KyDb3dPolylineVertex>(m_vertices, [&](const auto& vertex) { points.push_back(vertex.position()); });
  if (m_closed && points.size() > 1) points.push_back(points.front());
  // Three points give 0, 0, 1, 2, 2, that is points plus degree plus one knots. With them, the
  // parameter of a vertex is its number: 1.5 lies halfway between the second and the third.
  std::vector<double> knots{0.0};  // the numbers of the vertices, the outer ones twice
  for (std::size_t i = 0; i < points.size(); ++i) knots.push_back(static_cast<double>(i));
  knots.push_back(knots.back());
  return std::make_unique<KyDbSpline>(1, false, false, false, points, knots);
}

Status KyDb3dPolyline::transformBy(const KyGeMatrix3d& matrix) {
  return m_vertices.forEach<KyDb3dPolylineVertex>(
      [&](KyDb3dPolylineVertex& v) { return v.setPosition(KyGePoint3d(v.position()).transformBy(matrix)); });
}

Status KyDb3dPolyline::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  std::vector<KyGePoint3d> points;
  outline()->strokePoints(points);
  // Joins neighbouring stroke points with lines and passes over equal ones, which would give lines
  // of no length: A, A, B leaves the one line from A to B.
  for (std::size_t i = 1; i < points.size(); ++i) {
    if (points[i] == points[i - 1]) continue;
    auto line = std::make_unique<KyDbLine>(points[i - 1], points[i]);
    line->setPropertiesFrom(*this);
    parts.push_back(std::move(line));
  }
  return Status::Ok;
}
