/*
 * Sets clip polygons on block references and underlays, reads them back, combines them, and
 * gathers outlines from entities. Setting folds boundary and masks into one polygon; a block
 * reference takes it in the plane of the clip, an underlay gets it projected onto its own plane.
 * Reading gives closed polygons in the world, which can then narrow one another or be stood
 * upright. An empty polygon read back means that all is shown, so a clip that hides everything
 * needs a shape of its own.
 */
#include "common/references/clips.h"

#include "common/blocks/block_references.h"
#include "core/geometry/geometry.h"
#include "core/geometry/polygon_clipper.h"
#include "core/session/losses.h"
#include "core/values/tolerance.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_underlay.h"

namespace {

using Points = std::vector<KyGePoint3d>;

// Drops closing points that repeat the first: A B C A becomes A B C. A B A shrinks to two points
// and comes back empty, which callers take as no ring.
MsClipRing openRing(MsClipRing ring) {
  while (ring.size() > 1 && isEqualPoint2d(ring.front(), ring.back())) ring.pop_back();
  return ring.size() < 3 ? MsClipRing() : ring;
}

MsClipRing rectangle(const KyGePoint3d& low, const KyGePoint3d& high) {
  return {{low.x, low.y}, {high.x, low.y}, {high.x, high.y}, {low.x, high.y}};
}

// In the plane of the clip, around the rings and all that the reference shows.
KyDbExtents boxAround(const KyDbEntity& reference, const std::vector<MsClipRing>& rings, const KyGeMatrix3d& toWorld) {
  KyDbExtents box;
  const bool hasExtents = succeeded(reference.getGeomExtents(box));
  if (hasExtents) {
    // The extents come in world coordinates, while the rings are in the plane of the clip.
    box.transformBy(toWorld.inverse());
  } else {
    box = {};
  }
  for (const MsClipRing& ring : rings) {
    for (const KyGePoint2d& point : ring) box.addPoint({point.x, point.y, 0.0});
  }
  if (box.isEmpty()) box.addPoint({});
  // The host cannot tell how far an underlay or a missing drawing reaches.
  constexpr double kUnknownReach = 1000.0;
  const KyGeVector3d size = box.maxPoint() - box.minPoint();
  const double longest = std::max(size.x, size.y);
  // Contents 100 long get a margin of 20 on each side, or of 100000 when the extents are unknown.
  // A box without size counts as 1 long, so the margin is never zero.
  const double margin = (longest > kTiny ? longest : 1.0) * (hasExtents ? 0.2 : kUnknownReach);
  return {box.minPoint() - KyGeVector3d{margin, margin, 0.0}, box.maxPoint() + KyGeVector3d{margin, margin, 0.0}};
}

MsClipRing cleanClipPolygon(MsPolygonClipper polygon) {
  polygon.clean();
  return openRing(polygon.points());
}

// The polygon falls onto the underlay along the axis of the clip. Seen edge on, the underlay stays whole.
Status clipUnderlay(KyDbUnderlayReference& underlay, const MsClipRing& polygon, const KyGeMatrix3d& toWorld) {
  const KyGeMatrix3d toUnderlay = underlay.transform().inverse() * toWorld;
  const KyGeVector3d axis = KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(toUnderlay).normal();
  if (std::abs(axis.z) < kTiny) return Status::Ok;
  MsPolygonClipper own;
  for (const KyGePoint2d& point : polygon) {
    const KyGePoint3d moved = KyGePoint3d{point.x, point.y, 0.0}.transformBy(toUnderlay);
    // Slides the point along the axis until its z is 0. With the axis (0.6, 0, 0.8), the point (5,
    // 0, 4) moves back by 5 lengths of it to (2, 0, 0).
    const KyGePoint3d fallen = moved - axis * (moved.z / axis.z);
    own.appendNode({fallen.x, fallen.y});
  }
  KyArray<KyGePoint2d> boundary;
  boundary.items() = cleanClipPolygon(own);
  if (boundary.isEmpty()) return Status::Ok;
  if (Status status = underlay.setClipBoundary(boundary); failed(status)) return status;
  return underlay.setIsClipped(true);
}

// An underlay has no inverted clip, so the flag is dropped for it; callers may pass true for block
// references only. Other kinds of entities are left as they are.
Status setPolygon(KyDbEntity& reference, const MsClipRing& polygon, const KyGeMatrix3d& toWorld, bool isInverted) {
  if (auto* underlay = KyDbDgnReference::cast(&reference)) return clipUnderlay(*underlay, polygon, toWorld);
  auto* block = KyDbBlockReference::cast(&reference);
  if (!block) return Status::Ok;
  KyArray<KyGePoint2d> points;
  points.items() = polygon;
  const KyGeVector3d normal = KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(toWorld).normal();
  return addClipFilter(*block, points, toWorld, normal, kNoClipDistance, kNoClipDistance, isInverted);
}

// One beside all that the reference shows, so that it hides the whole.
MsClipRing computeDegenerateClip(const KyDbExtents& box) {
  const KyGeVector3d size = box.maxPoint() - box.minPoint();
  // The box already has its margin, so what lies below its low corner is clear of the contents.
  // Contents from 0 to 100 give a box from -20 to 120 and a clip from -48 to -20.
  return rectangle(box.minPoint() - 0.2 * size, box.minPoint());
}

}  // namespace

Status hideByClip(KyDbEntity& reference, const KyGeMatrix3d& toWorld) {
  return setPolygon(reference, computeDegenerateClip(boxAround(reference, {}, toWorld)), toWorld, false);
}

Status setReferenceClip(KyDbEntity& reference, const MsReferenceClip& clip) {
  MsClipRing boundary = openRing(clip.boundary);
  std::vector<MsClipRing> masks;
  for (const MsClipRing& mask : clip.masks) {
    if (MsClipRing ring = openRing(mask); !ring.empty()) masks.push_back(std::move(ring));
  }
  if (masks.empty()) return boundary.empty() ? Status::Ok : setPolygon(reference, boundary, clip.toWorld, false);
  // A single mask without a boundary fits a block reference as an inverted clip, with no need to
  // make up an outer edge.
  if (boundary.empty() && masks.size() == 1 && KyDbBlockReference::cast(&reference)) {
    return setPolygon(reference, masks.front(), clip.toWorld, true);
  }

  const KyDbExtents box = boxAround(reference, masks, clip.toWorld);
  // Masks need something to be cut from. The box encloses them with a margin, so each becomes a
  // hole and doesn't touch the edge.
  if (boundary.empty()) boundary = rectangle(box.minPoint(), box.maxPoint());
  MsPolygonClipper hidden(masks.front());
  for (std::size_t i = 1; i < masks.size(); ++i) hidden = MsPolygonClipper::unite(hidden, MsPolygonClipper(masks[i]));
  MsClipRing shown = cleanClipPolygon(MsPolygonClipper::subtract(MsPolygonClipper(boundary), hidden));
  // Masks that cover the whole boundary leave no polygon. An empty ring would stand for no bounds,
  // so the reference is hidden by a clip beside it.
  if (shown.empty()) shown = computeDegenerateClip(box);
  return setPolygon(reference, shown, clip.toWorld, false);
}

Status readReferenceClip(const KyDbEntity& reference, Points& polygon, bool& isMask) {
  polygon.clear();
  isMask = false;
  if (const auto* block = KyDbBlockReference::cast(&reference)) {
    bool found = false;
    MsBlockClip clip;
    if (Status status = readClipFilterOfBlockReference(block, found, clip); failed(status) || !found) return status;
    // Written as a negation so that a scale that is not a number is refused too, along with zero
    // and negative ones.
    if (!(clip.inverseBlockTransform.scale() > 0.0)) return Status::InvalidInput;
    isMask = clip.isInverted;
    // The polygon that is returned has no room for front and back limits, so their loss is
    // recorded.
    if (std::min(clip.frontDistance, clip.backDistance) < kNoClipDistance) recordLoss(MsLoss::ClipDepth);
    const Status status = getClipPolygonOfBlockReference(block, {}, found, polygon);
    if (!found) polygon.clear();
    return status;
  }
  const auto* underlay = KyDbDgnReference::cast(&reference);
  if (!underlay || !underlay->isClipped() || underlay->clipBoundary().length() < 2) return Status::Ok;
  MsClipRing ring(underlay->clipBoundary().begin(), underlay->clipBoundary().end());
  // Two points are opposite corners: (1, 2) and (5, 4) give a rectangle from x 1 to 5 and y 2 to
  // 4.
  if (ring.size() == 2) ring = rectangle({ring[0].x, ring[0].y, 0.0}, {ring[1].x, ring[1].y, 0.0});
  if (!isEqualPoint2d(ring.front(), ring.back())) ring.push_back(KyGePoint2d(ring.front()));
  for (const KyGePoint2d& point : ring) {
    polygon.push_back(KyGePoint3d{point.x, point.y, 0.0}.transformBy(underlay->transform()));
  }
  return Status::Ok;
}

bool MsWorldClip::narrow(const MsWorldClip& other) {
  if (other.polygon.empty()) return true;
  if (polygon.empty()) return *this = other, true;
  const KyGeMatrix3d toWorld = planeOfOutline(polygon), toPlane = toWorld.inverse();
  // The plane's matrix only rotates, so the outline lies at some height above its origin. That
  // height is dropped for the flat clipping and put back afterwards.
  const double elevation = KyGePoint3d(polygon.front()).transformBy(toPlane).z;
  const auto inPlane = [&](const Points& outline) {
    MsClipRing ring;
    for (const KyGePoint3d& point : outline) {
      const KyGePoint3d moved = KyGePoint3d(point).transformBy(toPlane);
      ring.push_back({moved.x, moved.y});
    }
    return MsPolygonClipper(openRing(ring));
  };
  const MsPolygonClipper own = inPlane(polygon), others = inPlane(other.polygon);
  // Two masks hide all that either hides; a mask and a window leave the window less the mask; two
  // windows leave what they share. Only the first case gives a mask again.
  const MsPolygonClipper both = isMask && other.isMask ? MsPolygonClipper::unite(own, others)
                                : isMask               ? MsPolygonClipper::subtract(others, own)
                                : other.isMask         ? MsPolygonClipper::subtract(own, others)
                                                       : MsPolygonClipper::intersect(own, others);
  isMask &= other.isMask;
  polygon.clear();
  for (const KyGePoint2d& point : both.points()) {
    polygon.push_back(KyGePoint3d{point.x, point.y, elevation}.transformBy(toWorld));
  }
  // The polygon is now empty, which would otherwise read as unclipped, so callers must heed the
  // result.
  if (polygon.empty()) return false;
  polygon.push_back(KyGePoint3d(polygon.front()));
  return true;
}

KyGeMatrix3d planeOfOutline(const Points& outline) {
  KyGeVector3d normal;
  if (!computePointsPlane(outline, normal)) return {};
  // The normal is turned upwards so that an outline gives the same plane whichever way it runs.
  return KyGeMatrix3d::planeToWorld(normal.z < 0.0 ? -normal : normal);
}

std::optional<double> standClipUpright(Points& polygon, const std::function<MsClippedSpace()>& measure) {
  KyGeVector3d axis;
  // An outline without a plane, or one that lies level, needs no change, and the space is not
  // measured.
  if (!computePointsPlane(polygon, axis) || std::hypot(axis.x, axis.y) < kTiny) return 0.0;
  const MsClippedSpace clipped = measure();
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  clipped.toWorld.getAxes(origin, x, y, z);
  const KyGeVector3d normal = x.crossProduct(y).normal();
  // Nearer to edge on than this, the outline that is left is too narrow to tell its corners apart.
  constexpr double kEdgeOn = 1e-3;
  const double slope = axis.dotProduct(normal);
  // Either the old direction or the vertical runs almost within the plane of the drawing. This is
  // decided before any point moves.
  if (std::min(std::abs(slope), std::abs(normal.z)) < kEdgeOn) return std::nullopt;
  // A step along the old axis that rises by one along the drawing's normal. For the axis (0.6, 0,
  // 0.8) over a level drawing it is (0.75, 0, 1).
  const KyGeVector3d perHeight = axis / slope;
  const KyGePoint3d middle = origin + z * ((clipped.bottom + clipped.top) / 2);
  // Each point slides along the old axis to the plane halfway between bottom and top, where both
  // clips then cut alike. With the step above, a point 4 over that plane moves by -3 in x.
  for (KyGePoint3d& point : polygon) point = point - perHeight * (point - middle).dotProduct(normal);
  const double height = std::abs(z.dotProduct(normal)) * (clipped.top - clipped.bottom) / 2;
  // Away from the middle the two directions part evenly, so the error is greatest at both ends: a
  // drawing 2 thick is off by 0.75 there.
  return height * (perHeight - KyGeVector3d(KyGeVector3d::kUnitZ) / normal.z).length();
}

// ---- Outlines of entities.

namespace {

constexpr int kPointsOfCurve = 30;
constexpr int kDeepestBlock = 32;

// Without the point at the end.
Status sample(const KyDbCurve& curve, double start, double end, int count, Points& points) {
  // From 0 to 3 with a count of 30 the steps are 0.1 and the last point is at 2.9, so joined
  // segments don't repeat their common point.
  for (int i = 0; i < count; ++i) {
    if (Status status = curve.getPointAtParam(start + (end - start) * i / count, points.emplace_back()); failed(status))
      return status;
  }
  return Status::Ok;
}

Status outlineOfCurve(const KyDbCurve& curve, Points& points) {
  double start = 0.0, end = 0.0;
  if (KyDbUnboundedLine::cast(&curve)) return Status::Ok;
  if (Status status = curve.startParam(start); failed(status)) return status;
  if (Status status = curve.endParam(end); failed(status)) return status;
  Status status = Status::Ok;
  if (const auto* polyline = KyDbPolyline::cast(&curve)) {
    for (int i = 0; i < end && succeeded(status); ++i) {
      // Segment i covers the parameters i to i + 1. A straight one needs its start only, as the
      // next segment or the end point completes it.
      status = sample(curve, i, i + 1, polyline->segType(i) == SegmentType::Arc ? kPointsOfCurve : 1, points);
    }
  } else if (KyDb2dPolyline::cast(&curve) || KyDb3dPolyline::cast(&curve)) {
    status = sample(curve, start, end, static_cast<int>(std::lround(end - start)), points);
  } else {
    status = sample(curve, start, end, KyDbLine::cast(&curve) ? 1 : kPointsOfCurve, points);
  }
  // A closed curve would end on its first point again, so only an open one gets its end added.
  return failed(status) || curve.isClosed() ? status : curve.getEndPoint(points.emplace_back());
}

// The pieces of an outline can run either way.
void appendRun(Points run, bool isSecond, Points& points) {
  if (!points.empty() && !run.empty()) {
    const auto gapTo = [&](const KyGePoint3d& point) {
      return std::min(point.distanceTo(run.front()), point.distanceTo(run.back()));
    };
    // The first piece was placed before its neighbour was known, so it may be turned when the
    // second arrives; later the start is fixed. (5,0)-(0,0) followed by (9,0)-(5,0) turns both and
    // gives (0,0), (5,0), (9,0).
    if (isSecond && gapTo(points.front()) < gapTo(points.back())) std::ranges::reverse(points);
    if (points.back().distanceTo(run.back()) < points.back().distanceTo(run.front())) std::ranges::reverse(run);
    if (points.back() == run.front()) points.pop_back();
  }
  points.insert(points.end(), run.begin(), run.end());
}

Status outlineOf(const KyDbEntity& entity, KyDbObjectIdArray& inside, Points& points) {
  if (const auto* curve = KyDbCurve::cast(&entity)) return outlineOfCurve(*curve, points);
  if (const auto* face = KyDbFace::cast(&entity)) {
    for (int i = 0; i < 4; ++i) {
      if (Status status = face->getVertexAt(i, points.emplace_back()); failed(status)) return status;
    }
    return Status::Ok;
  }
  const auto* reference = KyDbBlockReference::cast(&entity);
  // The list holds the blocks being walked just now, not all that were seen: a block inside itself
  // adds nothing, but one that is inserted twice side by side counts twice.
  if (!reference || inside.length() >= kDeepestBlock || std::ranges::count(inside, reference->block()) != 0) {
    return Status::Ok;
  }
  const KyDbOpened<KyDbBlockTableRecord> block(reference->block(), OpenMode::Read);
  if (!block) return block.status();
  inside.append(reference->block());
  int runs = 0;
  for (auto at = block->newIterator(); !at->done(); at->step()) {
    const KyDbOpened<KyDbEntity> part(at->entityId(), OpenMode::Read);
    Points run;
    if (Status status = part ? outlineOf(*part, inside, run) : part.status(); failed(status)) return status;
    // Each level applies its own transform, so points of nested blocks reach the outer coordinates
    // step by step.
    for (KyGePoint3d& point : run) point.transformBy(reference->blockTransform());
    // Only pieces that have points are counted, so that texts and the like between them don't use
    // up the turn of the second.
    if (!run.empty()) appendRun(std::move(run), ++runs == 2, points);
  }
  inside.setLength(inside.length() - 1);
  return Status::Ok;
}

}  // namespace

Status boundaryFromEntities(const KyDbEntity& entity, Points& points) {
  KyDbObjectIdArray inside;
  Points own;
  if (Status status = outlineOf(entity, inside, own); failed(status)) return status;
  // The outline is gathered apart, so a failure leaves the caller's points untouched. Passing
  // false keeps those from being turned; only the new run may be.
  appendRun(std::move(own), false, points);
  return Status::Ok;
}
