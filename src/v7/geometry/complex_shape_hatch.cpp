// The loops of host hatches as components of complex shapes.
#include "common/fills/hatch_edges.h"
#include "core/geometry/geometry.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/bspline_curve.h"
#include "v7/geometry/complex_shape.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/line.h"
#include "v7/geometry/line_string.h"
#include "v7/geometry/polyline_parts.h"

namespace {

constexpr std::size_t kStrokedVertices = 88;

template <class Point>
class LoopBuilder {
 public:
  LoopBuilder(MsV7ComplexShape& shape, const KyDbHatch& hatch) : m_shape(shape), m_hatch(hatch) {}

  Status build(const KyGeCurveArray& edges, const KyGeEdgeTypeArray& types, bool reversed) {
    for (int i = 0; i < edges.length(); ++i) {
      const int at = reversed ? edges.length() - 1 - i : i;
      if (!edges[at]) return Status::MissingObject;
      orientHatchEdge(*edges[at], m_hatch, reversed, kIs3D);
      if (Status status = addEdge(*edges[at], types[at]); failed(status)) return status;
    }
    return Status::Ok;
  }

 private:
  static constexpr bool kIs3D = kV7Axes<Point> == 3;
  static constexpr std::size_t kPoleLimit = kIs3D ? 67 : 101;
  using Line = std::conditional_t<kIs3D, MsV7Line3D, MsV7Line2D>;

  Status addEdge(const KyGeCurve2d& edge, HatchEdgeType type) {
    switch (type) {
      case HatchEdgeType::Line:
        return addLine(edge);
      case HatchEdgeType::CircularArc:
      case HatchEdgeType::EllipticalArc:
        return addArc(*arcOfHatchEdge(edge, type));
      case HatchEdgeType::Spline:
        return addSpline(static_cast<const KyGeNurbCurve2d&>(edge));
    }
    return Status::NullObject;
  }

  // Edges of 2D elements have been turned to face the viewer.
  Status toWorld(const KyGePoint2d& point, KyGePoint3d& world) const {
    if constexpr (kIs3D) return ecsToWcsPoint(point, world, m_hatch.normal(), m_hatch.elevation());
    world = inSpace(point);
    return Status::Ok;
  }

  Status addLine(const KyGeCurve2d& edge) {
    KyGePoint3d start, end;
    if (Status status = toWorld(edge.startPoint(), start); failed(status)) return status;
    if (Status status = toWorld(edge.endPoint(), end); failed(status)) return status;
    auto line = std::make_unique<Line>();
    line->setStartPoint(toDgnPoint<Point>(start));
    line->setEndPoint(toDgnPoint<Point>(end));
    add(std::move(line));
    return Status::Ok;
  }

  Status addArc(const MsHatchArc& edge) {
    KyGePoint3d center;
    if (Status status = toWorld(edge.center, center); failed(status)) return status;
    auto arc = std::make_unique<MsV7Arc<Point>>();
    arc->setOrigin(toDgnPoint<Point>(center));
    arc->setPrimaryAxis(convertLengthDwg2Dgn(edge.primary));
    arc->setSecondaryAxis(convertLengthDwg2Dgn(edge.secondary));
    arc->setStartAngle(edge.start);
    arc->setSweepAngle(edge.sweep);
    MsV7Orientation<Point> orientation;
    if constexpr (kIs3D) {
      orientation.setQuaternion(orientationOfHatchArc(edge, m_hatch));
    } else {
      orientation.setRotation(edge.rotation);
    }
    arc->setOrientation(orientation);
    add(std::move(arc));
    return Status::Ok;
  }

  Status addSpline(const KyGeNurbCurve2d& edge) {
    int degree;
    bool rational, periodic;
    KyGeKnotVector knots;
    std::vector<KyGePoint2d> poles;
    std::vector<double> weights;
    edge.getDefinitionData(degree, rational, periodic, knots, poles, weights);
    std::vector<KyGePoint3d> placed(poles.size());
    for (std::size_t i = 0; i < poles.size(); ++i) {
      if (Status status = toWorld(poles[i], placed[i]); failed(status)) return status;
    }
    if (poles.size() > kPoleLimit) {
      addStroked(KyDbSpline(degree, rational, edge.isClosed(), false, placed, knots.knots(), weights));
      return Status::Ok;
    }
    for (KyGePoint3d& pole : placed) pole = inSpace(toDgnPoint<Point>(pole));
    auto curve = std::make_unique<MsV7BSplineCurve>(kIs3D);
    copyLevelAndSymbology(*curve, m_shape);
    curve->setShape({degree, edge.isClosed(), std::move(placed), knots.knots(), std::move(weights)});
    add(std::move(curve));
    return Status::Ok;
  }

  void addStroked(const KyDbSpline& spline) {
    std::vector<KyGePoint3d> stroke;
    spline.strokePoints(stroke);
    std::vector<Point> points;
    points.reserve(stroke.size());
    for (const KyGePoint3d& point : stroke) points.push_back(toDgnPoint<Point>(point));
    for (auto& piece : cutIntoLineStrings<Point>(m_shape, points, MsV7Cut::Full, kStrokedVertices)) {
      m_shape.addChild(std::move(piece));
    }
  }

  void add(std::unique_ptr<MsV7GrElement> part) {
    copyLevelAndSymbology(*part, m_shape);
    part->computeRange();
    m_shape.addChild(std::move(part));
  }

  MsV7ComplexShape& m_shape;
  const KyDbHatch& m_hatch;
};

Status addPolylineLoop(MsV7ComplexShape& shape, const KyDbHatch& hatch, int index) {
  int type;
  std::vector<KyGePoint2d> points;
  std::vector<double> bulges;
  if (Status status = hatch.getLoopAt(index, type, points, bulges); failed(status)) return status;
  KyDbPolyline outline(static_cast<int>(points.size()));
  if (Status status = outline.setNormal(hatch.normal()); failed(status)) return status;
  if (Status status = outline.setElevation(hatch.elevation()); failed(status)) return status;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const double bulge = i < bulges.size() ? bulges[i] : 0.0;
    if (Status status = outline.addVertexAt(outline.numVerts(), points[i], bulge); failed(status)) return status;
  }
  return addPolylineParts(shape, outline);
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
  if (is3D()) return LoopBuilder<KyGePoint3d>(*this, hatch).build(edges, types, reversed);
  return LoopBuilder<KyGePoint2d>(*this, hatch).build(edges, types, reversed);
}
