/*
 * Turns the lines, arcs and ellipses of a design into edges in the plane of a hatch, converting
 * units on the way. The functions that take the hatch itself for writing also set its elevation
 * from 3D input, while those that take a normal only project. Arcs and ellipses go through
 * PlaneArc first, which holds their axes as the plane sees them, and then become circular or
 * elliptical edges.
 */
#include "common/fills/boundaries.h"

#include "common/drawing/symbol_tables.h"
#include "core/geometry/geometry.h"
#include "core/values/tolerance.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"

namespace {

// Corners A, A, B, B, C give the edges A-B and B-C. Nothing joins the last corner to the first; a
// caller that wants a closed outline has to repeat the first one.
void appendEdges(std::vector<KyGeLineSeg2d>& edges, const std::vector<KyGePoint2d>& corners) {
  const KyGePoint2d* last = corners.data();
  for (const KyGePoint2d& corner : corners) {
    if (corner == *last) continue;
    edges.emplace_back(*last, corner);
    last = &corner;
  }
}

Status toPlane(const KyGePoint3d& point, bool is3D, const KyGeVector3d& normal, KyGePoint2d& inPlane) {
  return wcsToEcsPoint2d(toDwgPoint(point, is3D), inPlane, is3D ? normal : KyGeVector3d::kUnitZ);
}

// An arc as the plane of a hatch sees it.
struct PlaneArc {
  Status project(const MsArcGeometry& arc, const KyDbHatch& hatch) {
    // Flat designs use the Z axis whatever the normal of the hatch is.
    const KyGeVector3d normal = arc.is3D ? KyGeVector3d(hatch.normal()) : KyGeVector3d::kUnitZ;
    primary = convertLengthDgn2Dwg(arc.primary);
    secondary = convertLengthDgn2Dwg(arc.secondary);
    if (Status status = toPlane(arc.center, arc.is3D, normal, center); failed(status)) return status;
    if (Status status = wcsToEcsVector2d(arc.x, x, normal); failed(status)) return status;
    return wcsToEcsVector2d(arc.y, y, normal);
  }
  bool isCircular() const { return std::abs(primary - secondary) < kTiny; }

  KyGePoint2d center;
  KyGeVector2d x, y;
  double primary = 0.0, secondary = 0.0;
};

}  // namespace

Status setHatchElevation(KyDbHatch& hatch, const KyGePoint3d& point) {
  // The elevation is the distance of the plane from the origin along the normal: a converted point
  // (3, 4, 5) and the normal (0, 0, 1) give 5.
  return hatch.setElevation(hatch.normal().dotProduct(toDwgPoint(point).toVector()));
}

template <class Point>
Status appendStraightEdges(std::vector<KyGeLineSeg2d>& edges, std::span<const Point> points, KyDbHatch& hatch,
                           bool is3D) {
  if (points.empty()) return Status::Ok;
  if (is3D) {
    // The first point alone sets the elevation, so the others are taken to lie in the same plane.
    if (Status status = setHatchElevation(hatch, inSpace(points.front())); failed(status)) return status;
  }
  std::vector<KyGePoint2d> corners;
  if (Status status = toDwgPlane<Point>(points, hatch.normal(), corners, is3D); failed(status)) return status;
  appendEdges(edges, corners);
  return Status::Ok;
}

template <class Point>
void appendStraightPieces(std::vector<KyGeLineSeg2d>& pieces, std::span<const Point> points, const KyGeVector3d& normal,
                          bool is3D) {
  std::vector<KyGePoint2d> corners;
  if (succeeded(toDwgPlane<Point>(points, normal, corners, is3D))) appendEdges(pieces, corners);
}

void appendArcPieces(std::vector<KyGeLineSeg2d>& pieces, const MsArcGeometry& arc, int chords,
                     const KyGeVector3d& normal) {
  std::vector<KyGePoint2d> corners;
  for (const KyGePoint3d& point : arc.chordPoints(chords)) {
    // One failing point drops the whole arc, as the pieces are only added after the loop.
    if (failed(toPlane(point, arc.is3D, normal, corners.emplace_back()))) return;
  }
  appendEdges(pieces, corners);
}

Status createGapEdge(const KyGePoint3d& start, const KyGePoint3d& end, bool is3D, const KyGeVector3d& normal,
                     KyGeLineSeg2d& edge) {
  KyGePoint2d from, to;
  if (Status status = toPlane(start, is3D, normal, from); failed(status)) return status;
  if (Status status = toPlane(end, is3D, normal, to); failed(status)) return status;
  edge = KyGeLineSeg2d(from, to);
  return Status::Ok;
}

Status createArcEdge(const MsArcGeometry& arc, KyDbHatch& hatch, HatchEdge& edge) {
  if (arc.is3D) {
    if (Status status = setHatchElevation(hatch, arc.center); failed(status)) return status;
  }
  PlaneArc seen;
  if (Status status = seen.project(arc, hatch); failed(status)) return status;
  auto& [center, x, y, primary, secondary] = seen;

  const bool isBackwards = arc.sweep < 0.0;
  // A sweep of zero stands for the full turn.
  const double sweep = arc.sweep == 0.0 ? kTwoPi : std::abs(arc.sweep);
  double start = isBackwards ? -arc.start : arc.start;
  if (seen.isCircular()) {
    // Either a negative sweep or axes that the plane sees mirrored turn the arc clockwise; both
    // together cancel out.
    const bool isClockwise = isBackwards != (x.cross(y) < 0.0);
    // Angles now count from the X axis of the plane, and clockwise ones the other way round. With
    // x at 90 degrees, a start of 0 and a sweep of -90, the arc runs from -90 to 0 clockwise,
    // which is from 90 down to 0.
    start += isClockwise ? -x.angle() : x.angle();
    edge = {HatchEdgeType::CircularArc,
            std::make_shared<KyGeCircArc2d>(center, primary, start, start + sweep, KyGeVector2d::kUnitX, isClockwise)};
    return Status::Ok;
  }
  // The start was negated above; turning y round as well keeps each point in place while the sweep
  // becomes positive.
  if (isBackwards) y = -y;
  if (primary < secondary) {
    // The longer axis has to come first. With y as the new x, angles shrink by a quarter turn: the
    // point at pi/2, the tip of the old y, is now at 0. The pair holds copies, so x is still
    // intact when it is read.
    std::tie(x, y) = std::pair{y, -x};
    std::swap(primary, secondary);
    start -= kPi / 2;
  }
  if (!x.isPerpendicularTo(y)) x = KyGeVector2d::kUnitX, y = KyGeVector2d::kUnitY;
  edge = {HatchEdgeType::EllipticalArc,
          std::make_shared<KyGeEllipArc2d>(center, x, y, primary, secondary, start, start + sweep)};
  return Status::Ok;
}

Status createEllipseEdge(const MsArcGeometry& ellipse, const KyDbHatch& hatch, HatchEdge& edge) {
  PlaneArc seen;
  if (Status status = seen.project(ellipse, hatch); failed(status)) return status;
  const auto& [center, x, y, primary, secondary] = seen;
  if (seen.isCircular()) {
    edge = {HatchEdgeType::CircularArc, std::make_shared<KyGeCircArc2d>(center, primary)};
    return Status::Ok;
  }
  // A closed ellipse needs no start, so only the axes matter. Lengths 2 and 5 with y at (0, 1)
  // give a major axis of (0, -1) with 5 and a minor one of (1, 0) with 2.
  const KyGeVector2d major = (primary < secondary ? -y : x).normal();
  edge = {HatchEdgeType::EllipticalArc,
          std::make_shared<KyGeEllipArc2d>(center, major, KyGeVector2d{-major.y, major.x}, std::max(primary, secondary),
                                           std::min(primary, secondary))};
  return Status::Ok;
}

// The template bodies are in this file, so each point type that other files use needs a line here.
#define INSTANTIATE(Point)                                                                                    \
  template Status appendStraightEdges(std::vector<KyGeLineSeg2d>&, std::span<const Point>, KyDbHatch&, bool); \
  template void appendStraightPieces(std::vector<KyGeLineSeg2d>&, std::span<const Point>, const KyGeVector3d&, bool);
INSTANTIATE(KyGePoint2d)
INSTANTIATE(KyGePoint3d)

bool followsOutline(const KyDbHatch& hatch) {
  // An owner that can't be read counts as not following. The prefix test also catches numbered
  // names such as "*U12".
  const auto* owner = kydbPeek<KyDbBlockTableRecord>(hatch.ownerId());
  return hatch.associative() && owner && !owner->name().startsWith(L"*D") && !owner->name().startsWith(kAnonymousBlock);
}
