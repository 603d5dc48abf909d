/*
 * Ties points of a dimension to the objects they were measured on. findDimTies() says which
 * element point belongs at which index of the association, and tieDimension() asks its callback
 * for a reference to each and posts what it gets. makePointReference() builds such a reference by
 * trial: a snap is set on it, the host is asked where that leads, and the place is compared with
 * the wanted point. Because a failed trial stays set, the order of trials matters, and the last
 * one is what the reference keeps.
 */
#include "common/dimensions/snaps.h"

#include <array>

#include "common/dimensions/dimension_kinds.h"
#include "core/values/tolerance.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"

namespace {

constexpr KyGeTol kSamePlace{1e-6, 1e-6};

// Leaves the reference with that snap, whether or not it leads to the reference's own point.
bool trySnap(KyDbOsnapPointRef& reference, SnapType type, int edge) {
  KyDbObjectPath path = reference.mainPath();
  path.edge = edge;
  reference.setMainPath(std::move(path));
  reference.setSnapType(type);
  KyGePoint3d place;
  return succeeded(reference.findPoint(place)) && place.isEqualTo(reference.point(), kSamePlace);
}

bool hasEdges(const KyDbEntity* entity) { return KyDbPolyline::cast(entity) || KyDbVertexPolyline::cast(entity); }

// On the edge that the design names, counted from 1: long outlines need not be searched then.
std::optional<double> parameterOnEdge(const KyDbPolyline& outline, int edge, const KyGePoint3d& point) {
  // A closed outline of 4 vertices has edges 1 to 4, an open one only 1 to 3.
  const int count = outline.numVerts(), last = outline.isClosed() ? count : count - 1;
  if (edge < 1 || edge > last) return std::nullopt;
  // A polyline of this one edge, in the same plane and with the same bulge, gives a parameter from
  // 0 to 1 along it.
  KyDbPolyline single(2);
  single.setNormal(outline.normal());
  single.setElevation(outline.elevation());
  KyGePoint2d start, end;
  double bulge = 0.0, along = 0.0;
  // The remainder leads the last edge of a closed outline back to vertex 0.
  const bool isRead = succeeded(outline.getPointAt(edge - 1, start)) &&
                      succeeded(outline.getBulgeAt(edge - 1, bulge)) &&
                      succeeded(outline.getPointAt(edge % count, end)) &&
                      succeeded(single.addVertexAt(0, start, bulge)) && succeeded(single.addVertexAt(1, end));
  if (!isRead || failed(single.getParamAtPoint(point, along))) return std::nullopt;
  // The end of the closing edge is the start of the outline, so it gets parameter 0 rather than
  // the count. Elsewhere halfway along edge 3 gives 2.5.
  const bool isBackAtStart = edge == count && along + kTiny >= 1.0;
  return isBackAtStart ? 0.0 : edge - 1 + along;
}

// Of the reference's own point; nothing beside the curve.
std::optional<double> parameterOn(const KyDbEntity* entity, const KyDbOsnapPointRef& reference, int edge) {
  const KyDbCurve* curve = KyDbCurve::cast(entity);
  // The curve is asked in its own coordinates, so the point goes back through the blocks around
  // it.
  const KyGePoint3d point = KyGePoint3d(reference.point()).transformBy(pathTransform(reference.mainPath()).inverse());
  if (const KyDbPolyline* outline = KyDbPolyline::cast(entity)) {
    constexpr int kNumbers = 256;  // a design keeps one byte of the edge's number
    // With edge 3 named and 600 vertices, edges 3, 259 and 515 are tried. If none holds the point,
    // the whole curve is searched below.
    for (int named = edge; named <= outline->numVerts(); named += kNumbers) {
      if (const std::optional<double> found = parameterOnEdge(*outline, named, point)) return found;
    }
  }
  double parameter = 0.0;
  if (!curve || failed(curve->getParamAtPoint(point, parameter))) return std::nullopt;
  return parameter;
}

// Parameter 2.5 lies on edge 3. The tolerance lifts a value just under 2 to the vertex, which
// counts as the start of edge 3.
int edgeAt(double parameter) { return static_cast<int>(parameter + kTiny) + 1; }

SnapType typeOfFraction(double fraction) {
  if (std::abs(fraction) < kTiny) return SnapType::Start;
  if (std::abs(fraction - 1.0) < kTiny) return SnapType::End;
  return std::abs(fraction - 0.5) < kTiny ? SnapType::Middle : SnapType::None;
}

// Ends and middles are followed when the object changes. What the design says is tried first; a polyline is only ever
// tied by one of its edges, since the middle of the whole moves with every vertex. So does that of a spline, which is
// tied by it only where the design names the middle of the whole curve.
bool snapToVertex(KyDbOsnapPointRef& reference, const DimSnap& snap, std::optional<int> edgeAtPoint, bool isSpline) {
  const bool isOfWhole = !isSpline || snap.kind != DimSnap::Kind::Segment;
  const std::array types{isOfWhole ? typeOfFraction(snap.fraction.value_or(0.0)) : SnapType::None, SnapType::Start,
                         SnapType::End, isSpline ? SnapType::None : SnapType::Middle};
  const int found = edgeAtPoint.value_or(snap.edge);
  for (SnapType type : types) {
    // A vertex belongs to two edges, and the parameter gives the later one. At the end of an open
    // outline of 4 vertices that is edge 4, which does not exist, so edge 3 has to be tried too.
    for (int edge : {snap.edge, found, found - 1}) {
      // Where the object has edges, numbers below 1 are left out; other curves may be tried with
      // 0.
      if ((edge > 0 || !edgeAtPoint) && trySnap(reference, type, edge)) return true;
    }
  }
  return false;
}

void snapToCentre(KyDbOsnapPointRef& reference, int named, const KyDbEntity* entity) {
  const KyDbPolyline* polyline = KyDbPolyline::cast(entity);
  // The named edge may not fit the host's polyline, so the others follow, and edge 0 comes last.
  // The final check in makePointReference() judges whatever is left set.
  if (polyline && trySnap(reference, SnapType::Center, named)) return;
  for (int edge = 1; polyline && edge <= polyline->numVerts(); ++edge) {
    if (trySnap(reference, SnapType::Center, edge)) return;
  }
  trySnap(reference, SnapType::Center, 0);
}

void snapToCurve(KyDbOsnapPointRef& reference, const DimSnap& snap, const KyDbEntity* entity) {
  const std::optional<double> parameter = parameterOn(entity, reference, snap.edge);
  std::optional<int> edge;
  // Stays empty for objects without edges, which is how snapToVertex() tells them apart.
  if (hasEdges(entity)) edge = parameter ? edgeAt(*parameter) : snap.edge;
  const bool isCrossing = snap.kind == DimSnap::Kind::Intersection;
  const bool isSpline = KyDbSpline::cast(entity);
  const bool isFraction = snap.kind == DimSnap::Kind::Segment && !isSpline;
  // A fraction such as 0.25 is neither an end nor the middle, so the vertex snaps are skipped for
  // it.
  const bool isOddFraction = isFraction && typeOfFraction(snap.fraction.value_or(0.0)) == SnapType::None;
  if (!isCrossing && !isOddFraction && snapToVertex(reference, snap, edge, isSpline)) return;

  // The result is not used, because the parameter that Nearest may need is set only afterwards.
  // makePointReference() asks for the place again once everything is set.
  trySnap(reference,
          isCrossing   ? SnapType::Intersection
          : isFraction ? SnapType::None
                       : SnapType::Nearest,
          edge.value_or(snap.edge));
  // On a spline the parameter found on the host's curve is used instead of the design's number.
  const std::optional<double> said = isSpline ? std::nullopt : snap.fraction;  // of the design's curve
  if (!isFraction) reference.setNearPointParam(said.value_or(parameter.value_or(0.0)));
}

}  // namespace

KyGeMatrix3d pathTransform(const KyDbObjectPath& path) {
  KyGeMatrix3d toDrawing;
  // The last id is the object itself and adds no transform. For a path of block A, block B and a
  // line the product is A times B, so a point goes through B first.
  for (std::size_t i = 0; i + 1 < path.ids.size(); ++i) {
    if (const KyDbOpened<KyDbBlockReference> block(path.ids[i], OpenMode::Read); block) {
      toDrawing.postMultBy(block->blockTransform());
    }
  }
  return toDrawing;
}

std::unique_ptr<KyDbOsnapPointRef> makePointReference(const KyGePoint3d& point, const DimSnap& snap,
                                                      KyDbObjectPath path, KyDbObjectPath crossing) {
  // The object is the last id of the path, so an empty path has nothing to open.
  if (path.ids.empty()) return nullptr;
  const KyDbOpened<KyDbEntity> entity(path.ids.back(), OpenMode::Read);
  auto reference = std::make_unique<KyDbOsnapPointRef>(point);
  reference->setMainPath(std::move(path));
  reference->setIntersectionPath(std::move(crossing));
  if (snap.kind == DimSnap::Kind::Insertion || snap.kind == DimSnap::Kind::Node) {
    trySnap(*reference, snap.kind == DimSnap::Kind::Node ? SnapType::Node : SnapType::Insertion, snap.edge);
  } else if (snap.kind == DimSnap::Kind::Centre) {
    snapToCentre(*reference, snap.edge, entity.get());
  } else {
    snapToCurve(*reference, snap, entity.get());
  }
  KyGePoint3d place;
  // Only a place that is found and differs rejects the reference; one whose place cannot be found
  // is kept.
  const bool isElsewhere = succeeded(reference->findPoint(place)) && !place.isEqualTo(point, kSamePlace);
  return isElsewhere ? nullptr : std::move(reference);
}

std::vector<DimTie> findDimTies(std::uint8_t kind, std::size_t segment, bool isStacked, bool isExchanged) {
  if (kind == dimkind::kNote) return {{0, 0}};
  if (dimkind::isRound(kind)) return {{0, 1}};
  if (kind == dimkind::kOrdinate) return {{segment, 1}};
  if (dimkind::isLinear(kind) && segment >= 1) {
    // Segment 3 ties points 2 and 3 to indices 0 and 1. Stacked dimensions all start at point 0,
    // and exchanging swaps the two indices.
    return {{isStacked ? 0 : segment - 1, isExchanged}, {segment, !isExchanged}};
  }
  // Point 0 goes to index 2. Stacked segment 3 then ties points 1 and 3 to indices 0 and 1;
  // unstacked it ties points 2 and 3.
  if (dimkind::isAngular(kind) && segment >= 2) return {{0, 2}, {isStacked ? 1 : segment - 1, 0}, {segment, 1}};
  return {};
}

void tieDimension(KyDbObjectId id, const std::vector<DimTie>& ties,
                  const std::function<std::unique_ptr<KyDbOsnapPointRef>(std::size_t point)>& makeReference) {
  KyDbObjectId associationId;
  if (ties.empty() || succeeded(kydbGetDimAssocId(id, associationId))) return;
  auto association = std::make_unique<KyDbDimAssoc>();
  bool isTied = false;
  for (const DimTie& tie : ties) {
    std::unique_ptr<KyDbOsnapPointRef> reference = makeReference(tie.point);
    // One tied point is enough, so a missing reference does not stop the others.
    isTied |= reference && succeeded(association->setPointRef(tie.index, reference));
  }
  if (!isTied || failed(kydbPostDimAssoc(id, association.get(), associationId))) return;
  // Until here the unique_ptr deletes the association on every early return. After posting it must
  // let go, and the opened object takes over closing it.
  const KyDbOpened<KyDbDimAssoc> posted(association.release());  // the drawing's now
  (void)kydbUpdateDimension(id);                                 // what it cannot move stays
}
