// The loops of host hatches as components of complex shapes.
#include "common/fills/hatch_edges.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_spline.h"
#include "v7/geometry/bspline_curve.h"
#include "v7/geometry/complex_shape.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/line_string.h"
#include "v7/geometry/polyline_parts.h"

namespace {

constexpr std::size_t kStrokedVertices = 88;

template <class Point>
void addStroked(MsV7ComplexShape& shape, const KyDbSpline& spline) {
  std::vector<KyGePoint3d> stroke;
  spline.strokePoints(stroke);
  std::vector<Point> points;
  points.reserve(stroke.size());
  for (const KyGePoint3d& point : stroke) points.push_back(fromSpace<Point>(point));
  for (auto& piece : cutIntoLineStrings<Point>(shape, points, MsV7Cut::Full, kStrokedVertices)) {
    shape.addChild(std::move(piece));
  }
}

// With its poles in UORs.
void addSpline(MsV7ComplexShape& shape, MsSplineShape edge) {
  // A spline with more poles than the limit for this dimension can't become one curve element, so
  // it is stroked and added as line strings.
  if (edge.poles.size() > v7::poleLimit(shape.is3D())) {
    const KyDbSpline spline(edge.degree, !edge.weights.empty(), edge.isClosed, false, edge.poles, edge.knots,
                            edge.weights);
    return shape.is3D() ? addStroked<KyGePoint3d>(shape, spline) : addStroked<KyGePoint2d>(shape, spline);
  }
  auto curve = std::make_unique<MsV7BSplineCurve>(shape.is3D());
  // The looks have to come before the shape, whose components take them over from the curve.
  curve->takeLooks(shape);
  curve->setShape(std::move(edge));
  curve->computeRange();
  shape.addChild(std::move(curve));
}

// Straight edges that follow each other share a line string, which takes a tenth of the words.
class EdgeParts {
 public:
  EdgeParts(MsV7ComplexShape& shape, const KyDbHatch& hatch) : m_shape(shape), m_hatch(hatch) {}

  Status add(const KyGeCurve2d& edge, HatchEdgeType type) {
    MsComponent part;
    if (Status status = componentOfHatchEdge(edge, type, m_hatch, m_shape.is3D(), part); failed(status)) return status;
    if (part.kind == MsComponent::Kind::Line) return addLine(part), Status::Ok;
    // Lines are held back in m_straight, while other edges go to the shape at once. What is held
    // has to go in first, so that the components keep the order of the loop.
    finish();
    if (part.kind == MsComponent::Kind::Spline) {
      addSpline(m_shape, splineOfHatchEdge(static_cast<const KyGeNurbCurve2d&>(edge), std::move(part.points)));
    } else {
      addPart(m_shape, part);
    }
    return Status::Ok;
  }
  void finish() {
    if (m_straight.points.empty()) return;
    m_straight.kind = m_straight.points.size() > 2 ? MsComponent::Kind::LineString : MsComponent::Kind::Line;
    addPart(m_shape, m_straight);
    m_straight.points.clear();
  }

 private:
  void addLine(const MsComponent& line) {
    std::vector<KyGePoint3d>& points = m_straight.points;
    // The edges A-B, B-C and C-D become one line string of A, B, C, D. A full string or a gap ends
    // it, and the next one begins with the start of its own line, so pieces cut at the limit still
    // meet.
    const bool goesOn = !points.empty() && points.size() < v7::vertexLimit(m_shape.is3D()) &&
                        points.back().distanceTo(line.points[0]) < v7::kSmallestGap;
    if (!goesOn) {
      finish();
      points.push_back(line.points[0]);
    }
    points.push_back(line.points[1]);
  }

  MsV7ComplexShape& m_shape;
  const KyDbHatch& m_hatch;
  MsComponent m_straight;  // as far as it goes
};

Status addPolylineLoop(MsV7ComplexShape& shape, const KyDbHatch& hatch, int index) {
  MsPolylineOutline outline;
  // The outline is read in full before the shape is touched, so a loop that can't be read adds no
  // components.
  if (Status status = readHatchPolylineLoop(hatch, index, outline); failed(status)) return status;
  buildFromPolyline(shape, outline);
  return Status::Ok;
}

}  // namespace

Status MsV7ComplexShape::addHatchLoop(const KyDbHatch& hatch, int index) {
  if (index < 0 || index >= hatch.numLoops()) return Status::InvalidInput;
  if (hatch.loopTypeAt(index) & hatchloop::kPolyline) return addPolylineLoop(*this, hatch, index);

  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  if (Status status = readHatchEdges(hatch, index, edges, types); failed(status)) return status;
  // Found before orientHatchEdge gets at the edges. A clockwise loop is turned by taking its edges
  // from the last to the first, each one reversed: three edges come as 2, 1, 0.
  const bool isReversed = isHatchLoopClockwise(edges, types);
  EdgeParts parts(*this, hatch);
  for (int i = 0; i < edges.length(); ++i) {
    const int at = isReversed ? edges.length() - 1 - i : i;
    orientHatchEdge(*edges[at], hatch, isReversed, is3D());
    if (Status status = parts.add(*edges[at], types[at]); failed(status)) return status;
  }
  // Straight edges at the end of the loop are still held back; without this call a square of four
  // lines would add nothing.
  parts.finish();
  return Status::Ok;
}
