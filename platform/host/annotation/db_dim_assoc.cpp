/*
 * Ties dimensions and leaders to points on other entities. kydbPostDimAssoc stores an association
 * and enters it among the dimension's reactors, which is where the lookup and kydbUpdateDimension
 * find it again. An update asks each reference for its present place: the path is followed through
 * block references to an entity, the snap type picks a point on it, and the point is carried into
 * the drawing's coordinates. The dimension then moves as a whole or point by point, and a
 * reference that finds no place leaves its point alone.
 */
#include "platform/host/annotation/db_dim_assoc.h"

#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"

namespace {

// The point that a snap type means on an entity, in its owner's coordinates.
Status snapPoint(const KyDbEntity& entity, SnapType type, int edge, KyGePoint3d& point) {
  if (type == SnapType::Center) {
    if (auto* circle = KyDbCircle::cast(&entity)) return point = circle->center(), Status::Ok;
    if (auto* arc = KyDbArc::cast(&entity)) return point = arc->center(), Status::Ok;
    if (auto* ellipse = KyDbEllipse::cast(&entity)) return point = ellipse->center(), Status::Ok;
    KyGeCircArc2d segment;
    // Edges count from 1 and segments from 0, so edge 3 asks for segment 2.
    if (auto* polyline = KyDbPolyline::cast(&entity); polyline && succeeded(polyline->getArcSegAt(edge - 1, segment))) {
      // The segment's center is flat, in the polyline's own plane; elevation and normal are needed
      // to bring it into space.
      const KyGePoint3d inPlane{segment.center().x, segment.center().y, polyline->elevation()};
      return kydbEcs2Wcs(inPlane, point, polyline->normal()) ? Status::Ok : Status::NotApplicable;
    }
    return Status::NotApplicable;
  }
  if (type == SnapType::Node || type == SnapType::Insertion) {
    if (auto* node = KyDbPoint::cast(&entity)) return point = node->position(), Status::Ok;
    if (auto* insert = KyDbBlockReference::cast(&entity)) return point = insert->position(), Status::Ok;
    const bool isNode = type == SnapType::Node;
    if (auto* text = KyDbText::cast(&entity))
      return point = isNode || text->hasDefaultAlignment() ? text->position() : text->alignmentPoint(), Status::Ok;
    auto* paragraph = KyDbMText::cast(&entity);  // its numbered nodes are corners, which nothing follows
    if (paragraph && !(isNode && edge > 0)) return point = paragraph->location(), Status::Ok;
    return Status::NotApplicable;
  }
  auto* curve = KyDbCurve::cast(&entity);
  // The share of the edge or curve to go along; -1 marks snap types that have no such place.
  double along = type == SnapType::Start ? 0.0 : type == SnapType::Middle ? 0.5 : type == SnapType::End ? 1.0 : -1.0;
  if (!curve || along < 0.0) return Status::NotApplicable;
  // One unit of parameter is one edge here: the middle of edge 3 is at 3 - 1 + 0.5 = 2.5. With
  // edge 0 the polyline is treated as one whole curve below.
  if (edge > 0 && (KyDbPolyline::cast(curve) || KyDbVertexPolyline::cast(curve)))
    return curve->getPointAtParam(edge - 1 + along, point);
  if (along == 0.0) return curve->getStartPoint(point);
  if (along == 1.0) return curve->getEndPoint(point);
  // The middle is measured by length, since equal steps of the parameter need not be equally long:
  // a curve of length 10 gives the point at distance 5.
  double end = 0.0, length = 0.0;
  if (Status status = curve->endParam(end); failed(status)) return status;
  if (Status status = curve->distanceAtParam(end, length); failed(status)) return status;
  return curve->pointAtDistance(0.5 * length, point);
}

// The entity at the end of a path, and what carries its coordinates to the drawing's.
const KyDbEntity* followPath(const KyDbObjectPath& path, KyGeMatrix3d& toWorld) {
  if (path.ids.empty()) return nullptr;
  // Everything before the last id must be a block reference, outermost first. Multiplying on the
  // right makes the innermost transform act first: for ids A, B, line the result is A * B. The
  // caller passes in an identity matrix.
  for (std::size_t i = 0; i + 1 < path.ids.size(); ++i) {
    auto* insert = kydbPeek<KyDbBlockReference>(path.ids[i]);
    if (!insert) return nullptr;
    toWorld.postMultBy(insert->blockTransform());
  }
  return kydbPeek<KyDbEntity>(path.ids.back());
}

Status intersectionPoint(const KyDbEntity& first, const KyDbEntity& second, const KyGePoint3d& near,
                         KyGePoint3d& point) {
  auto* curve = KyDbCurve::cast(&first);
  std::vector<KyGePoint3d> points;
  if (!curve) return Status::NotApplicable;
  if (Status status = curve->intersections(second, IntersectMode::ExtendBoth, points); failed(status)) return status;
  if (points.empty()) return Status::NotApplicable;
  // Curves may cross several times; the crossing nearest to the reference's stored point is taken,
  // so that the association does not jump to another one.
  point = *std::min_element(points.begin(), points.end(), [&](const KyGePoint3d& a, const KyGePoint3d& b) {
    return a.distanceTo(near) < b.distanceTo(near);
  });
  return Status::Ok;
}

KyDbObjectId findAssociation(KyDbObjectId dimension) {
  auto* entity = kydbPeek<KyDbEntity>(dimension);
  if (!entity) return {};
  // The first reactor that is an association counts; a null id means there is none.
  for (KyDbObjectId id : entity->reactorIds())
    if (kydbPeek<KyDbDimAssoc>(id)) return id;
  return {};
}

// Edges are counted from 0 by some who make references: the edge that leads to the reference's own point is meant.
void correctEdge(KyDbOsnapPointRef& reference) {
  KyGePoint3d place;
  if (failed(reference.findPoint(place)) || place.isEqualTo(reference.point(), {1e-6, 1e-6})) return;
  KyDbObjectPath path = reference.mainPath();
  int edge = path.edge;
  // For edge 2 this tries 3, then 1, and keeps the first that meets the stored point within 1e-6.
  // For edge 0 the second try would be -1, which is passed over.
  for (int nearby : {edge + 1, edge - 1}) {
    path.edge = nearby;
    reference.setMainPath(path);
    if (nearby >= 0 && succeeded(reference.findPoint(place)) && place.isEqualTo(reference.point(), {1e-6, 1e-6}))
      return;
  }
  // Neither neighbour fits, so the edge tried last is replaced by the one given.
  path.edge = edge;
  reference.setMainPath(std::move(path));
}

}  // namespace

void KyDbObjectPath::visitFields(KyDbFields& fields) {
  fields.list("ids", ids);
  fields.field("edge", edge);
}

Status KyDbOsnapPointRef::findPoint(KyGePoint3d& point) const {
  KyGeMatrix3d toWorld;
  const KyDbEntity* entity = followPath(m_mainPath, toWorld);
  if (!entity) return Status::MissingObject;
  if (m_snapType == SnapType::Intersection || m_snapType == SnapType::ApparentIntersection) {
    KyGeMatrix3d otherToWorld;
    const KyDbEntity* other = followPath(m_intersectionPath, otherToWorld);
    // Crossings are computed without the path transforms, so both entities must lie directly in
    // the drawing, not inside a block reference.
    bool isInDrawing = m_mainPath.ids.size() == 1 && m_intersectionPath.ids.size() == 1;
    return other && isInDrawing ? intersectionPoint(*entity, *other, m_point, point) : Status::NotApplicable;
  }
  KyGePoint3d place;
  // The result goes to a local first, so the caller's point is untouched on failure.
  if (Status status = snapPoint(*entity, m_snapType, m_mainPath.edge, place); failed(status)) return status;
  point = place.transformBy(toWorld);
  return Status::Ok;
}

void KyDbOsnapPointRef::visitFields(KyDbFields& fields) {
  visitProperties(fields);
  std::vector<KyDbObjectPath> paths{m_mainPath, m_intersectionPath};
  fields.list("paths", paths);
  // A list read with fewer than two paths is filled up with empty ones, so both moves below have a
  // source.
  paths.resize(2);
  m_mainPath = std::move(paths[0]);
  m_intersectionPath = std::move(paths[1]);
}

Status KyDbDimAssoc::setPointRef(int index, std::unique_ptr<KyDbOsnapPointRef>& reference) {
  if (index < 0 || index >= kMaxPointRefs) return Status::IndexOutOfRange;
  // Ownership passes here; with an index out of range the caller still holds the reference.
  m_references[static_cast<std::size_t>(index)] = std::move(reference);
  return Status::Ok;
}

const KyDbOsnapPointRef* KyDbDimAssoc::pointRef(int index) const {
  return index < 0 || index >= kMaxPointRefs ? nullptr : m_references[static_cast<std::size_t>(index)].get();
}

void KyDbDimAssoc::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  // Slots may have gaps, so each reference is written with its index: slots 0 and 2 in use give
  // two entries, numbered 0 and 2.
  struct Numbered {
    int index = 0;
    KyDbOsnapPointRef reference;
    void visitFields(KyDbFields& to) {
      to.field("index", index);
      reference.visitFields(to);
    }
  };
  std::vector<Numbered> references;
  for (int i = 0; i < kMaxPointRefs; ++i)
    if (const KyDbOsnapPointRef* reference = pointRef(i)) references.push_back({i, *reference});
  fields.list("references", references);
  if (!fields.isReading()) return;
  // Slots not named in the data must end up empty, so the old references go first.
  m_references = {};
  for (const Numbered& numbered : references) {
    auto reference = std::make_unique<KyDbOsnapPointRef>(numbered.reference);
    if (failed(setPointRef(numbered.index, reference))) fields.refuse("index");
  }
}

Status kydbGetDimAssocId(KyDbObjectId dimension, KyDbObjectId& association) {
  association = findAssociation(dimension);
  return association.isNull() ? Status::KeyNotFound : Status::Ok;
}

Status kydbPostDimAssoc(KyDbObjectId dimension, KyDbDimAssoc* association, KyDbObjectId& id, bool) {
  if (!association) return Status::NullObject;
  KyDbOpened<KyDbEntity> entity(dimension, OpenMode::Write);
  if (!entity) return entity.status();
  // A dimension has one association at most; a second would be hidden behind the first in
  // findAssociation.
  if (!findAssociation(dimension).isNull()) return Status::DuplicateKey;
  for (int i = 0; i < KyDbDimAssoc::kMaxPointRefs; ++i) {
    if (!association->pointRef(i)) continue;
    // pointRef gives a const view, so a copy is corrected and put in the slot in its place.
    auto reference = std::make_unique<KyDbOsnapPointRef>(*association->pointRef(i));
    correctEdge(*reference);
    (void)association->setPointRef(i, reference);  // the index is one that was there
  }
  association->setDimObjId(dimension);
  if (Status status = entity->database()->addObject(association, id); failed(status)) return status;
  // Without this entry findAssociation could not reach the stored association from the dimension.
  return entity->addReactorId(id);
}

Status kydbUpdateDimension(KyDbObjectId id) {
  auto* association = kydbPeek<KyDbDimAssoc>(findAssociation(id));
  if (!association) return Status::KeyNotFound;
  KyDbOpened<KyDbEntity> entity(id, OpenMode::Write);
  if (!entity) return entity.status();
  if (auto* leader = KyDbLeader::cast(entity.get())) {
    KyGePoint3d place;
    // Of a leader, just the first vertex follows, by reference 0; if that finds no place, the
    // leader stays and the result is still Ok.
    if (association->pointRef(0) && succeeded(association->pointRef(0)->findPoint(place)))
      leader->setVertexAt(0, place);
    return Status::Ok;
  }
  auto* dimension = KyDbDimension::cast(entity.get());
  if (!dimension) return Status::WrongObjectType;

  struct Move {
    KyGePoint3d* point;
    KyGeVector3d by;
  };
  // The shifts are all collected before any point changes, so measuredCenter is asked about the
  // dimension as it was.
  std::vector<Move> moves;
  int movable = 0;
  for (int i = 0; i < KyDbDimAssoc::kMaxPointRefs; ++i) {
    KyGePoint3d* point = dimension->associatedPoint(i);
    // Counts the points the dimension has, with or without a reference, for the comparison with
    // the number of moves below.
    movable += point != nullptr;
    const KyDbOsnapPointRef* reference = association->pointRef(i);
    KyGePoint3d place;
    if (!point || !reference || failed(reference->findPoint(place))) continue;  // this one stays where it is
    std::optional<KyGePoint3d> center = dimension->measuredCenter();
    bool isCenter = center && reference->snapType() == SnapType::Center;
    // With a center snap the point may lie away from the center, so it is shifted by as much as
    // the center moved: center (0,0) going to (5,0) takes a point at (3,0) to (8,0).
    moves.push_back({point, place - (isCenter ? *center : *point)});
  }
  constexpr double kRounding = 1e-9;
  // An empty list ends here too, so moves.front() below has an element to give.
  if (std::all_of(moves.begin(), moves.end(), [](const Move& move) { return move.by.length() <= kRounding; }))
    return Status::Ok;
  // Points that all move alike take the whole dimension along, dimension line and text too.
  bool isMovedWhole = static_cast<int>(moves.size()) == movable &&
                      std::all_of(moves.begin(), moves.end(),
                                  [&](const Move& move) { return (move.by - moves.front().by).length() <= 1e-6; });
  // With three movable points and two moves this is not taken, even if both shifts agree, because
  // the third point has to stay.
  if (isMovedWhole) return dimension->transformBy(KyGeMatrix3d::translation(moves.front().by));
  for (const Move& move : moves) *move.point = *move.point + move.by;
  // The points were written directly into the dimension, so its picture has to be made again from
  // them.
  dimension->drawAnew();
  return Status::Ok;
}
