/*
 * Brings the loops of a hatch into the order, direction and terms that elements of a design file
 * need. readHatchEdges comes first: it refuses incomplete loops and chains the edges, and
 * isHatchLoopClockwise relies on that chain. Its answer can decide whether orientHatchEdge
 * reverses the edges, which has to happen before componentOfHatchEdge turns them into components.
 * Both the components and the sampled points take their arcs from arcOfHatchEdge, so one rule for
 * angles and sweeps holds throughout.
 */
#include "common/fills/hatch_edges.h"

#include <algorithm>
#include <limits>

#include "common/curves/points.h"
#include "core/geometry/geometry.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"

namespace {

// Points along an edge that tell on which side its bow lies; none for an edge that cannot be told.
std::vector<KyGePoint2d> pointsAlong(const KyGeCurve2d* edge, HatchEdgeType type) {
  std::vector<KyGePoint2d> points;
  if (!edge) return points;
  switch (type) {
    case HatchEdgeType::Line:
      edge->getSamplePoints(2, points);
      break;
    case HatchEdgeType::CircularArc:
    case HatchEdgeType::EllipticalArc:
      edge->getSamplePoints(3, points);
      break;
    case HatchEdgeType::Spline:
      if (const auto* spline = dynamic_cast<const KyGeSplineEnt2d*>(edge)) {
        for (int i = 0; i < spline->numControlPoints(); ++i) points.push_back(spline->controlPointAt(i));
      }
      break;
  }
  return points;
}

struct NextEdge {
  int edge = 0;
  double gap = 0.0;
  bool isTurned = false;  // it ends where it should begin
};

// Of the edges from first to last, the one with the nearest end. One that meets the point is as good as any other.
NextEdge findNextEdge(const KyGeCurveArray& edges, int first, int last, const KyGePoint2d& point, double same) {
  NextEdge next{first, std::numeric_limits<double>::infinity()};
  // The search ends at the first edge within the tolerance, so edges that already follow one
  // another keep their order.
  for (int i = first; i < last && next.gap > same; ++i) {
    const double toStart = point.distanceTo(edges[i]->startPoint()), toEnd = point.distanceTo(edges[i]->endPoint());
    if (std::min(toStart, toEnd) < next.gap) next = {i, std::min(toStart, toEnd), toEnd < toStart};
  }
  return next;
}

// The host shows a loop whose edges stand in any order and direction, with gaps that nobody sees. A ring has closed
// when no edge is as near as its own start; then the next one begins.
void putEndToEnd(KyGeCurveArray& edges, KyGeEdgeTypeArray& types) {
  const int count = edges.length();
  double size = 0.0;
  for (int i = 0; i < count; ++i) size = std::max(size, edges[0]->startPoint().distanceTo(edges[i]->endPoint()));
  // The tolerance grows with the extent of the loop, because rounding in the coordinates does too:
  // an extent of 1,000,000 adds 0.001.
  const double same = KyGeContext::gTol.equalPoint + 1e-9 * size;
  KyGePoint2d start, end;  // of the ring
  for (int i = 0; i < count; ++i) {
    const double toStart = end.distanceTo(start);
    const bool hasClosed = i == 0 || toStart <= same;
    // Once the ring has closed, only the edge that stands next is tried; otherwise all that are
    // left compete.
    NextEdge next = findNextEdge(edges, i, hasClosed ? i + 1 : count, end, same);
    // Suppose the ring's end is 0.3 from its start. With the nearest edge 5 away the ring counts
    // as closed and edge i begins another; with one 0.1 away the ring goes on.
    const bool beginsRing = i == 0 || (next.gap > same && (hasClosed || toStart < next.gap));
    if (beginsRing) next = {i};
    // The edge that gives up its place moves to where the chosen one stood and stays among those
    // still to be placed. Its type must move with it.
    std::swap(edges[i], edges[next.edge]);
    std::swap(types[i], types[next.edge]);
    if (next.isTurned) edges[i]->reverseParam();
    if (beginsRing) start = edges[i]->startPoint();
    end = edges[i]->endPoint();
  }
}

}  // namespace

Status readHatchEdges(const KyDbHatch& hatch, int index, KyGeCurveArray& edges, KyGeEdgeTypeArray& types) {
  int type;
  if (Status status = hatch.getLoopAt(index, type, edges, types); failed(status)) return status;
  // The code that follows dereferences the edges without a test and looks up types by the index of
  // the edge, so a loop with a null edge or unequal arrays is refused here.
  const bool isWhole =
      edges.length() == types.length() && std::ranges::all_of(edges, [](const auto& edge) { return edge != nullptr; });
  if (!isWhole) return Status::MissingObject;
  putEndToEnd(edges, types);
  return Status::Ok;
}

bool isHatchLoopClockwise(const KyGeCurveArray& edges, const KyGeEdgeTypeArray& types) {
  if (edges.length() != types.length()) return false;
  std::vector<KyGePoint2d> outline;
  for (int i = 0; i < edges.length(); ++i) {
    const std::vector<KyGePoint2d> points = pointsAlong(edges[i].get(), types[i]);
    if (points.empty()) return false;
    outline.insert(outline.end(), points.begin(), points.end());
  }
  if (outline.size() < 3) return false;
  double area = 0.0;  // twice
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const KyGePoint2d &a = outline[i], &b = outline[(i + 1) % outline.size()];
    // The sum is positive for a counter-clockwise outline: the unit square (0,0), (1,0), (1,1),
    // (0,1) gives 0 + 0 + 2 + 0, twice its area.
    area += (a.x - b.x) * (a.y + b.y);
  }
  return area < 0.0;
}

void orientHatchEdge(KyGeCurve2d& edge, const KyDbHatch& hatch, bool reversed, bool is3D) {
  if (reversed) edge.reverseParam();
  // A 2D element has no normal to carry the view from behind, so the edge itself is mirrored about
  // the y axis: (3, 2) becomes (-3, 2). In 3D the normal does this when the points are placed.
  if (!is3D && hatch.normal().z < 0.0) {
    edge.transformBy(KyGeMatrix2d().setToMirroring(KyGeLine2d(KyGePoint2d::kOrigin, KyGeVector2d::kUnitY)));
  }
}

std::optional<MsHatchArc> arcOfHatchEdge(const KyGeCurve2d& edge, HatchEdgeType type) {
  MsHatchArc arc;
  double end;
  bool isClockwise;
  // The casts below are unchecked, so the type has to be the one that was read with this edge.
  if (type == HatchEdgeType::CircularArc) {
    const auto& circle = static_cast<const KyGeCircArc2d&>(edge);
    arc = {circle.center(), circle.radius(), circle.radius(), circle.refVec().angle(), circle.startAng(), 0.0};
    end = circle.endAng();
    isClockwise = circle.isClockWise();
  } else if (type == HatchEdgeType::EllipticalArc) {
    const auto& ellipse = static_cast<const KyGeEllipArc2d&>(edge);
    arc = {ellipse.center(),      ellipse.majorRadius(),
           ellipse.minorRadius(), ellipse.majorAxis().angle(),
           ellipse.startAng(),    0.0};
    end = ellipse.endAng();
    isClockwise = ellipse.isClockWise();
  } else {
    return std::nullopt;
  }
  // Angles of a clockwise arc count the other way round. From 0 to a quarter turn it becomes 2 pi
  // to 3/2 pi, which makes the sweep -pi/2.
  if (isClockwise) {
    arc.start = kTwoPi - arc.start;
    end = kTwoPi - end;
  }
  arc.sweep = end - arc.start;
  // A full turn loses its direction and its starting point here: it runs from 0 by +2 pi, even if
  // the edge was clockwise.
  if (std::abs(std::abs(arc.sweep) - kTwoPi) < 1e-5) {
    arc.start = 0.0;
    arc.sweep = kTwoPi;
  }
  return arc;
}

void appendPointsAlong(const KyGeCurve2d& edge, HatchEdgeType type, std::vector<KyGePoint2d>& points, double sag) {
  int pieces = 1;
  if (const std::optional<MsHatchArc> arc = arcOfHatchEdge(edge, type)) {
    constexpr double kMost = 4096.0;
    const double radius = std::max(arc->primary, arc->secondary);
    // A chord over the angle t leaves a circle by about r * t * t / 8, so half a turn takes pi *
    // sqrt(r / (8 * sag)) chords. Radius 8 and sag 0.01 give 31.4, and a full circle 62 + 1 = 63
    // pieces. The limit of 4096 goes before the sag.
    const double ofHalfTurn = sag > 0.0 ? std::min(kMost, kPi * std::sqrt(radius / (8.0 * sag))) : 32.0;
    pieces += static_cast<int>(ofHalfTurn * std::min(kTwoPi, std::abs(arc->sweep)) / kPi);  // a damaged one says more
  } else if (type == HatchEdgeType::Spline) {
    // Splines get eight pieces for each control point; the sag has no influence on them.
    pieces = 8 * static_cast<const KyGeNurbCurve2d&>(edge).numControlPoints();
  }
  std::vector<KyGePoint2d> along;
  edge.getSamplePoints(pieces + 1, along);
  points.insert(points.end(), along.begin(), along.end() - 1);
}

MsQuaternion orientationOfHatchArc(const MsHatchArc& arc, const KyDbHatch& hatch) {
  // The arc is first turned within its plane, then the plane is laid into the world. For a
  // rotation the transpose is the inverse, and the quaternion is made from that.
  const KyGeMatrix3d axes =
      KyGeMatrix3d::planeToWorld(hatch.normal()) * KyGeMatrix3d::rotation(arc.rotation, KyGeVector3d::kUnitZ);
  return MsQuaternion().setFromMatrix(axes.transpose());
}

Status componentOfHatchEdge(const KyGeCurve2d& edge, HatchEdgeType type, const KyDbHatch& hatch, bool is3D,
                            MsComponent& component) {
  // Edges of 2D elements have been turned to face the viewer.
  const auto place = [&](const KyGePoint2d& point, KyGePoint3d& placed) {
    KyGePoint3d world = inSpace(point);
    const Status status = is3D ? ecsToWcsPoint(point, world, hatch.normal(), hatch.elevation()) : Status::Ok;
    placed = toDgnPoint(world, is3D);
    return status;
  };
  if (const std::optional<MsHatchArc> round = arcOfHatchEdge(edge, type)) {
    component.kind = MsComponent::Kind::Arc;
    MsArcGeometry& arc = component.arc;
    arc.is3D = is3D;
    arc.primary = convertLengthDwg2Dgn(round->primary);
    arc.secondary = convertLengthDwg2Dgn(round->secondary);
    arc.start = round->start;
    arc.sweep = round->sweep;
    arc.setAxes(is3D ? orientationOfHatchArc(*round, hatch).rotateVector(KyGeVector3d::kUnitX)
                     : KyGeVector3d{std::cos(round->rotation), std::sin(round->rotation), 0.0},
                hatch.normal());
    return place(round->center, arc.center);
  }
  if (type != HatchEdgeType::Line && type != HatchEdgeType::Spline) return Status::NullObject;
  component.kind = type == HatchEdgeType::Line ? MsComponent::Kind::Line : MsComponent::Kind::Spline;
  // Points are added to those the component already holds, so it should come in empty.
  for (const KyGePoint2d& point : pointsAlong(&edge, type)) {
    if (Status status = place(point, component.points.emplace_back()); failed(status)) return status;
  }
  return Status::Ok;
}

Status readHatchPolylineLoop(const KyDbHatch& hatch, int index, MsPolylineOutline& outline) {
  int type;
  std::vector<KyGePoint2d> points;
  std::vector<double> bulges;
  if (Status status = hatch.getLoopAt(index, type, points, bulges); failed(status)) return status;
  outline.isLightweight = true;
  outline.normal = hatch.normal();
  outline.vertices.resize(points.size());
  for (std::size_t i = 0; i < points.size(); ++i) {
    MsPolylineOutline::Vertex& vertex = outline.vertices[i];
    // Missing bulges count as 0, a straight segment. The points stay in drawing units, unlike
    // those of componentOfHatchEdge.
    vertex.bulge = i < bulges.size() ? bulges[i] : 0.0;
    const Status status = ecsToWcsPoint(points[i], vertex.point, outline.normal, hatch.elevation());
    if (failed(status)) return status;
  }
  return Status::Ok;
}
