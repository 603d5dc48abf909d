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
  if (edge.poles.size() > v7::poleLimit(shape.is3D())) {
    const KyDbSpline spline(edge.degree, !edge.weights.empty(), edge.isClosed, false, edge.poles, edge.knots,
                            edge.weights);
    return shape.is3D() ? addStroked<KyGePoint3d>(shape, spline) : addStroked<KyGePoint2d>(shape, spline);
  }
  auto curve = std::make_unique<MsV7BSplineCurve>(shape.is3D());
  copyLevelAndSymbology(*curve, shape);
  curve->setShape(std::move(edge));
  curve->computeRange();
  shape.addChild(std::move(curve));
}

Status addEdge(MsV7ComplexShape& shape, const KyGeCurve2d& edge, HatchEdgeType type, const KyDbHatch& hatch) {
  MsComponent component;
  if (Status status = componentOfHatchEdge(edge, type, hatch, shape.is3D(), component); failed(status)) return status;
  if (component.kind == MsComponent::Kind::Spline) {
    addSpline(shape, splineOfHatchEdge(static_cast<const KyGeNurbCurve2d&>(edge), std::move(component.points)));
  } else {
    addPart(shape, component);
  }
  return Status::Ok;
}

Status addPolylineLoop(MsV7ComplexShape& shape, const KyDbHatch& hatch, int index) {
  MsPolylineOutline outline;
  if (Status status = readHatchPolylineLoop(hatch, index, outline); failed(status)) return status;
  buildFromPolyline(shape, outline);
  return Status::Ok;
}

}  // namespace

Status MsV7ComplexShape::addHatchLoop(const KyDbHatch& hatch, int index, bool& reversed) {
  reversed = false;
  if (index < 0 || index >= hatch.numLoops()) return Status::InvalidInput;
  if (hatch.loopTypeAt(index) & hatchloop::kPolyline) return addPolylineLoop(*this, hatch, index);

  int type;
  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  if (Status status = hatch.getLoopAt(index, type, edges, types); failed(status)) return status;
  if (edges.length() != types.length()) return Status::MissingObject;
  reversed = sortHatchLoopEdges(edges, types) && isHatchLoopClockwise(edges, types);
  for (int i = 0; i < edges.length(); ++i) {
    const int at = reversed ? edges.length() - 1 - i : i;
    if (!edges[at]) return Status::MissingObject;
    orientHatchEdge(*edges[at], hatch, reversed, is3D());
    if (Status status = addEdge(*this, *edges[at], types[at], hatch); failed(status)) return status;
  }
  return Status::Ok;
}
