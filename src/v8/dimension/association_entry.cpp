/*
 * Turns one snap of a host dimension into an entry that names an element and the place on it. The
 * object path is first resolved to a Piece, which pairs the host entity with its converted element
 * and narrows a polyline to the edge that is meant. The snap type then selects the function that
 * fills in the entry, and a snap on a crossing resolves a second path and ranks the crossing on
 * host curves. The walked edges of complex elements are kept in the conversion data of the file
 * and shared by later calls. Elements are looked up by id, so they have to be in the database
 * before this runs.
 */
#include "v8/dimension/association_entry.h"

#include "common/curves/components.h"
#include "common/curves/polylines.h"
#include "common/dimensions/snaps.h"
#include "common/drawing/symbol_tables.h"
#include "core/values/tolerance.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/geometry/ge.h"
#include "v8/dimension/dimension_record.h"
#include "v8/file/database.h"
#include "v8/geometry/complex_element.h"
#include "v8/geometry/point_list.h"
#include "v8/geometry/round_element.h"

namespace {

using Entry = MsAttrDepGenericEntryIDValue;

// The piece of an object that a snap lies on, and the element that it became: of a polyline with arcs, a component.
struct Piece {
  // Decides which form of entry is written. A piece that stays Other gets no details for key
  // points and nearest points, and rank 0 for a crossing.
  enum class Shape : std::uint8_t { Other, Straight, Round, Spline };
  KyDbOpened<KyDbEntity> entity;
  // Counted from 1 on a polyline, where anything lower means the whole polyline until
  // resolveAssociationTarget finds the edge. On multi-line text it is the index into kKeyOfNode
  // instead.
  int edge = 0;
  // Element of the block reference around the object, or 0 when the path has a single id.
  std::uint64_t outerId = 0;
  std::uint64_t elementId = 0;
  // Not owned. It can be null although elementId is set, so it is tested before the polyline steps
  // use it.
  const MsElement* element = nullptr;
  Shape shape = Shape::Other;
  std::size_t vertex = 0;  // where a straight piece begins in its element
  std::size_t vertexCount = 2;
  std::optional<double> alongPoints{};  // of a spline that became a line string: where the snap is, counted in points

  const KyDbPolyline* polyline() const { return KyDbPolyline::cast(entity.get()); }
  // A dynamic_cast of null gives null, so this may be asked without an element.
  const MsRoundElement* round() const { return dynamic_cast<const MsRoundElement*>(element); }
};

// A list of 5 vertices has 4 segments. An arc, or a list with a single vertex, counts as one
// segment, so the walk in findEdgePlaces always moves on by at least one edge per component.
std::size_t segmentCount(const MsElement& component) {
  const auto* list = dynamic_cast<const MsPointList*>(&component);
  return list && list->getVertexCount() > 1 ? list->getVertexCount() - 1 : 1;
}

// What each edge of an outline has become. Many dimensions can be tied to a long one, so it is walked once.
struct EdgePlace {
  // Points into an element of the database and is not owned. The segment beside it counts from 0
  // within this component, not within the whole outline.
  const MsElement* component;
  std::size_t segment;
};
using EdgePlaces = std::vector<EdgePlace>;
// The key is the id of the whole element, not of a component. An empty list means that the walk
// has not been done or gave nothing, and getPolylineSegment then walks again.
struct OutlineEdges {
  std::unordered_map<std::uint64_t, EdgePlaces> ofElement;
};

// Lists the edges in host order, so that index n is the place of edge n + 1. It relies on the
// components following each other in the order of the outline.
EdgePlaces findEdgePlaces(const MsElement& element, const KyDbEntity& polyline) {
  MsPolylineOutline outline;
  if (failed(outline.read(polyline))) return {};
  const auto& vertices = outline.vertices;
  const auto* complex = dynamic_cast<const MsComplexElement*>(&element);
  // The modulo compares the last vertex with the first for the closing edge. The bound on edge
  // also ends the loop below when all the vertices coincide.
  const auto isLeftOut = [&](std::size_t edge) {  // a closed element has no edges without length
    return complex && complex->isClosed() && edge < vertices.size() &&
           vertices[edge].point == vertices[(edge + 1) % vertices.size()].point;
  };
  EdgePlaces places;
  for (std::size_t index = 0; const MsElement* component = element.getChild(index); ++index) {
    for (std::size_t segment = 0, count = segmentCount(*component); segment < count; ++segment) {
      // An edge without length takes the place of the next real one, which keeps the later numbers
      // in step. If edge 1 of edges 0 to 3 has no length, segment 1 is pushed for edge 1 and again
      // for edge 2, and segment 2 then belongs to edge 3.
      do places.push_back({component, segment});
      while (isLeftOut(places.size() - 1));
    }
  }
  return places;
}

// Needs an element and an edge of at least 1, since the subtraction below is cast to an unsigned
// number. For edge 3 of a simple line string with 5 vertices it gives vertex 2 and vertexCount 5.
void getPolylineSegment(Piece& piece, MsDatabase& file) {
  std::size_t segment = static_cast<std::size_t>(piece.edge - 1);
  if (piece.element->getChildCount() > 0) {
    EdgePlaces& places = file.conversionData<OutlineEdges>().ofElement[piece.elementId];
    if (places.empty()) places = findEdgePlaces(*piece.element, *piece.entity);
    // An edge that has no place leaves the piece as it was, still naming the whole element. The
    // last edge of a closed outline gets no place when it has no length, because no segment
    // follows it.
    if (segment >= places.size()) return;
    piece.element = places[segment].component;
    piece.elementId = piece.element->getElementId();
    segment = places[segment].segment;
  }
  // Asked only after the element was exchanged for its component, because the shape wanted is that
  // of the component.
  piece.shape = piece.round() ? Piece::Shape::Round : Piece::Shape::Straight;
  piece.vertex = segment;
  piece.vertexCount = segmentCount(*piece.element) + 1;
}

// A snap on a whole polyline means the edge that its point lies on.
int findEdge(const KyDbCurve& polyline, const KyGePoint3d& point, SnapType type) {
  double parameter = 0.0, end = 0.0;
  if (failed(polyline.endParam(end))) return 1;
  if (type == SnapType::End) return std::max(static_cast<int>(end), 1);
  return succeeded(polyline.getParamAtPoint(point, parameter)) ? static_cast<int>(std::min(parameter + 1, end)) : 1;
}

// Null unless the element is a line string.
std::unique_ptr<KyDbCurve> linesOfSpline(const Piece& piece) {
  const KyDbSpline* spline = KyDbSpline::cast(piece.entity.get());
  if (!spline || !piece.element || piece.element->getType() != dgntype::kLineString) return nullptr;
  std::vector<KyGePoint3d> points;
  bool isTaken;
  if (failed(getPolylineVertices(*spline, isTaken, points))) return nullptr;
  return std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, false);
}

std::optional<Piece> resolveAssociationTarget(const KyDbObjectPath& path, const KyGePoint3d& point, SnapType type,
                                              MsDatabase& file) {
  // One id is the object itself. Of two ids the first is the block reference and the last the
  // object within it.
  if (path.ids.empty() || path.ids.size() > 2) return std::nullopt;
  Piece piece{.entity = KyDbOpened<KyDbEntity>(path.ids.back(), OpenMode::Read), .edge = path.edge};
  if (path.ids.size() == 2) {
    const MsElement* outer =
        file.findElementIdForDwgId(path.ids[0], piece.outerId) ? file.findElement(piece.outerId) : nullptr;
    // A reference attachment is refused here even though it has an element.
    if (!outer || outer->getType() == dgntype::kReference) return std::nullopt;
  }
  if (!file.findElementIdForDwgId(path.ids.back(), piece.elementId)) return std::nullopt;
  piece.element = file.findElement(piece.elementId);
  const KyDbCurve* curve = KyDbCurve::cast(piece.entity.get());
  // The snap point comes in outer coordinates while the entity keeps those of its own block, so it
  // has to go back through the path before any search on the curve.
  const KyGePoint3d place = KyGePoint3d(point).transformBy(pathTransform(path).inverse());
  const std::unique_ptr<KyDbCurve> lines = linesOfSpline(piece);
  if (double along = 0.0; lines && succeeded(lines->getParamAtPoint(place, along))) piece.alongPoints = along;
  // From here on the spline is treated as its polyline: the spline test below no longer matches,
  // and the edge is searched along the lines. The curve pointer borrows from lines, which lives
  // until the function returns.
  if (lines) curve = lines.get();
  if (KyDbLine::cast(curve) || KyDbUnboundedLine::cast(curve)) piece.shape = Piece::Shape::Straight;
  if (KyDbRoundCurve::cast(curve)) piece.shape = Piece::Shape::Round;
  if (KyDbSpline::cast(curve)) piece.shape = Piece::Shape::Spline;
  // Polylines have no shape up to this point. They get it from getPolylineSegment, and without an
  // element they remain Other.
  if (piece.element && (piece.polyline() || KyDbVertexPolyline::cast(curve))) {
    if (piece.edge < 1) piece.edge = std::max(findEdge(*curve, place, type), 1);
    getPolylineSegment(piece, file);
  }
  return piece;
}

// The host counts the angle on an arc of a polyline from the axis of its plane, the element from its own.
double arcAngle(const Piece& piece, double parameter) {
  if (!piece.polyline()) return parameter;
  const KyGeVector3d& normal = piece.polyline()->normal();
  return parameter + piece.round()->geometry().x.angleTo(normal.perpendicularVector(), normal);
}

void writeArcAssoc(Entry& entry, std::uint8_t key) {
  entry.assocType = dimassoc::kArc;
  entry.assocKey = key;
}

void writeArcAngleAssoc(Entry& entry, const Piece& piece, double parameter) {
  writeArcAssoc(entry, dimassoc::kOnArc);
  entry.setParameter(arcAngle(piece, parameter));
}

void writeCurveAssoc(Entry& entry, double parameter) {
  entry.assocType = dimassoc::kBSpline;
  entry.setParameter(parameter);
}

// Start, middle and end, counted in halves.
void writeKeyPointAssoc(Entry& entry, const Piece& piece, std::uint16_t halves, double parameter) {
  if (piece.shape == Piece::Shape::Straight) {
    entry.assocType = dimassoc::kLinear;
    entry.assocKey = static_cast<std::uint8_t>(piece.vertex);
    entry.assocWord1 = halves;
    entry.assocWord2 = 2;
    entry.assocParameter = piece.vertexCount;
  } else if (piece.shape == Piece::Shape::Spline) {
    writeCurveAssoc(entry, halves / 2.0);
  } else if (piece.shape == Piece::Shape::Round && halves != 1 && !piece.polyline()) {
    writeArcAssoc(entry, halves == 0 ? dimassoc::kStart : dimassoc::kEnd);
  } else if (piece.shape == Piece::Shape::Round && !KyDbCircle::cast(piece.entity.get())) {
    // Taken by the middle of an arc and by all three points of an arc within a polyline. The
    // middle of a full circle matches no branch and gets no details.
    writeArcAngleAssoc(entry, piece, parameter);
  }
}

void writeNearestAssoc(Entry& entry, const Piece& piece, double parameter) {
  constexpr double kEndlessReach = 1e6;  // of the line that stands for a ray, and to both sides for a construction line
  const KyDbEntity* entity = piece.entity.get();
  if (piece.shape == Piece::Shape::Round) return writeArcAngleAssoc(entry, piece, parameter);
  // Both tests are needed, since a spline that became a line string is still a spline entity but
  // has a straight shape and belongs to the projection below.
  if (const KyDbSpline* spline = KyDbSpline::cast(entity); spline && piece.shape == Piece::Shape::Spline) {
    // A design counts from 0 to 1.
    double start = 0.0, end = 0.0;
    const bool hasRange = succeeded(spline->startParam(start)) && succeeded(spline->endParam(end)) && end > start;
    // For a range from 2 to 6, parameter 3 becomes 0.25. An empty or unreadable range gives 0 and
    // so avoids a division by zero.
    return writeCurveAssoc(entry, hasRange ? (parameter - start) / (end - start) : 0.0);
  }
  if (piece.shape != Piece::Shape::Straight) return;
  // A distance of 250000 along a ray becomes 0.25. The base point of a construction line, at 0,
  // becomes 0.5 in the next step, because that line reaches to both sides.
  if (KyDbRay::cast(entity)) parameter /= kEndlessReach;
  if (KyDbXline::cast(entity)) parameter = (parameter + kEndlessReach) / (2 * kEndlessReach);
  entry.assocType = dimassoc::kProjection;
  entry.assocKey = static_cast<std::uint8_t>(piece.vertex);
  entry.assocWord1 = static_cast<std::uint16_t>(piece.vertexCount);
  entry.setParameter(parameter);
}

void writeOriginAssoc(Entry& entry, const Piece& piece, SnapType type) {
  constexpr std::uint8_t kKeyOfNode[] = {0, 0, 3, 1, 2};
  const KyDbEntity* entity = piece.entity.get();
  // Leaves before the type is set, so an object of another kind keeps an entry without details.
  if (!KyDbMText::cast(entity) && !KyDbText::cast(entity) && !KyDbBlockReference::cast(entity)) return;
  entry.assocType = dimassoc::kOrigin;
  // The range test guards the table of five keys. An insertion snap, and a node on other objects,
  // keeps the key that the entry began with.
  const bool isCorner = type == SnapType::Node && KyDbMText::cast(entity) && piece.edge >= 0 && piece.edge <= 4;
  if (isCorner) entry.assocKey = kKeyOfNode[piece.edge];
}

// ---- Which of several crossings is meant is told by its rank, counted on whole circles and endless lines.

std::unique_ptr<KyDbCurve> wholeCurve(const Piece& piece) {
  if (KyGePoint3d start, end; getStraightPiece(piece.entity.get(), piece.edge, start, end)) {
    return std::make_unique<KyDbLine>(start, end);
  }
  if (const KyDbArc* arc = KyDbArc::cast(piece.entity.get())) {
    return std::make_unique<KyDbCircle>(arc->center(), arc->normal(), arc->radius());
  }
  const KyDbPolyline* polyline = piece.polyline();
  if (!polyline) return takeAs<KyDbCurve>(piece.entity->copy());
  KyGeCircArc2d arc;
  if (failed(polyline->getArcSegAt(piece.edge - 1, arc))) return nullptr;
  // The centre is flat in the plane of the polyline. The elevation supplies the third coordinate
  // before the plane is turned into space.
  KyGePoint3d centre{arc.center().x, arc.center().y, polyline->elevation()};
  return std::make_unique<KyDbCircle>(centre.transformBy(KyGeMatrix3d::planeToWorld(polyline->normal())),
                                      polyline->normal(), arc.radius());
}

struct Crossings {
  std::vector<KyGePoint3d> points;
  // A copy of one of the points, so it can be found among them by exact comparison.
  KyGePoint3d meant;
};

std::uint8_t rankAlong(const KyDbCurve& curve, const Crossings& crossings) {
  const auto parameterAt = [&](const KyGePoint3d& point) {
    double parameter = 0.0;
    (void)curve.getParamAtPoint(point, parameter);  // one that is not found counts as the first
    // Moves the beginning of the count on a circle to an eighth of a turn. Crossings at 0.1 pi and
    // 0.5 pi become 1.85 pi and 0.25 pi, so the second one gets rank 0 and the first rank 1.
    return KyDbCircle::cast(&curve) ? std::fmod(parameter + 1.75 * kPi, 2 * kPi) : parameter;
  };
  const double meant = parameterAt(crossings.meant);
  return static_cast<std::uint8_t>(
      std::ranges::count_if(crossings.points, [&](const KyGePoint3d& point) { return parameterAt(point) < meant; }));
}

std::uint8_t rankCurveIntersection(const KyDbCurve& first, const KyDbCurve& second, const Crossings& crossings) {
  const KyDbCircle* one = KyDbCircle::cast(&first);
  if (const KyDbCircle* other = KyDbCircle::cast(&second); one && other) {
    // Rank 1 is the crossing more than half a turn from the line between the centres. With centres
    // at (0, 0) and (4, 0) and the normal upwards, (2, 1) gets 0 and (2, -1) gets 1.
    return (other->center() - one->center()).angleTo(crossings.meant - one->center(), one->normal()) > kPi;
  }
  // The count runs along the spline if there is just one, and otherwise along the second curve.
  return rankAlong(KyDbSpline::cast(&first) && !KyDbSpline::cast(&second) ? first : second, crossings);
}

std::uint8_t rankLineCurveIntersection(const Piece& piece, const KyDbCurve& curve, const Crossings& crossings) {
  constexpr double kTurnIn2d = -kPi / 2, kTurnIn3d = -0.2531;  // from the element's axis to where the count begins
  if (piece.shape == Piece::Shape::Spline) return rankAlong(curve, crossings);
  const KyDbRoundCurve* round = KyDbRoundCurve::cast(&curve);
  // The comparison below needs a pair of crossings, so any other number gives rank 0.
  if (!round || !piece.round() || crossings.points.size() != 2) return 0;
  KyGeVector3d start = piece.round()->geometry().x;
  start.rotateBy(piece.round()->is3d() ? kTurnIn3d : kTurnIn2d, round->normal());
  const KyGePoint3d& other = crossings.points[crossings.points[0] == crossings.meant ? 1 : 0];
  // In 2D with the axis along x, the count begins at (0, -1). For crossings (-1, 0) and (1, 0),
  // the one at (1, 0) lies a quarter turn on and gets 0, the other three quarters and gets 1.
  return start.angleTo(crossings.meant - other, round->normal()) > kPi;
}

std::uint8_t rankIntersection(const Piece& first, const Piece& second, const KyGePoint3d& point) {
  if (first.shape == Piece::Shape::Other || second.shape == Piece::Shape::Other) return 0;
  const bool isFirstStraight = first.shape == Piece::Shape::Straight;
  const bool hasLine = isFirstStraight || second.shape == Piece::Shape::Straight;
  // Puts the curved piece first when the other is straight. Two curved pieces keep their order, on
  // which rankCurveIntersection depends.
  const std::unique_ptr<KyDbCurve> curve = wholeCurve(isFirstStraight ? second : first);
  const std::unique_ptr<KyDbCurve> other = wholeCurve(isFirstStraight ? first : second);
  Crossings crossings;
  const IntersectMode mode = hasLine ? IntersectMode::ExtendBoth : IntersectMode::OnBoth;
  if (!curve || !other || failed(curve->intersections(*other, mode, crossings.points)) || crossings.points.size() < 2) {
    return 0;
  }
  // The snap point may differ slightly from the computed crossings, so the nearest of them stands
  // for it.
  crossings.meant = std::ranges::min(crossings.points, {}, [&](const KyGePoint3d& at) { return at.distanceTo(point); });
  return hasLine ? rankLineCurveIntersection(isFirstStraight ? second : first, *curve, crossings)
                 : rankCurveIntersection(*curve, *other, crossings);
}

// Uses fields differently from the other forms: the second element takes the place of the outer
// id, and the outer ids move to assocParameter and assocReferenceId2. takeDgnIds depends on this
// layout when it translates the ids.
void writeIntersectionAssoc(Entry& entry, const Piece& first, const Piece& second, const KyGePoint3d& point) {
  entry.assocType = dimassoc::kIntersection;
  entry.assocElementId2 = second.elementId;
  entry.assocParameter = first.outerId;
  entry.assocReferenceId2 = second.outerId;
  if (first.shape == Piece::Shape::Straight) {
    entry.assocSegCount1 = static_cast<std::uint8_t>(first.vertexCount);
    entry.assocWord1 = static_cast<std::uint16_t>(first.vertex);
  }
  if (second.shape == Piece::Shape::Straight) {
    entry.assocSegCount2 = static_cast<std::uint8_t>(second.vertexCount);
    entry.assocWord2 = static_cast<std::uint16_t>(second.vertex);
  }
  entry.assocKey = rankIntersection(first, second, point);
}

}  // namespace

// Edge 3 is read between parameters 2 and 3, and an edge below 1 counts as the first. A ray or
// construction line gives its base point and a point one unit along it. When the result is false,
// start may already have been changed.
bool getStraightPiece(const KyDbEntity* entity, int edge, KyGePoint3d& start, KyGePoint3d& end) {
  if (const KyDbLine* line = KyDbLine::cast(entity)) return start = line->startPoint(), end = line->endPoint(), true;
  if (const KyDbUnboundedLine* line = KyDbUnboundedLine::cast(entity)) {
    return start = line->basePoint(), end = start + line->unitDir(), true;
  }
  const KyDbPolyline* polyline = KyDbPolyline::cast(entity);
  const int segment = std::max(edge - 1, 0);
  if (polyline ? polyline->segType(segment) != SegmentType::Line : !KyDbVertexPolyline::cast(entity)) return false;
  const KyDbCurve& curve = *KyDbCurve::cast(entity);
  return succeeded(curve.getPointAtParam(segment, start)) && succeeded(curve.getPointAtParam(segment + 1, end));
}

std::optional<Entry> makeAssociationEntry(const KyDbOsnapPointRef& reference, const KyGePoint3d& point,
                                          MsDatabase& file) {
  SnapType type = reference.snapType();
  const std::optional<Piece> piece = resolveAssociationTarget(reference.mainPath(), point, type, file);
  if (!piece) return std::nullopt;
  if (type == SnapType::Middle && piece->alongPoints) type = SnapType::Nearest;  // the whole has it, but no segment
  Entry entry{.assocElementId = piece->elementId, .assocElementId2 = piece->outerId};
  // A spline that became a line string is measured by its points, so the host's own spline
  // parameter is used only when there is no such count.
  const double parameter = piece->alongPoints.value_or(reference.nearPointParam());
  const bool isRound = piece->shape == Piece::Shape::Round;
  switch (type) {
    case SnapType::Start:
    case SnapType::Middle:
    case SnapType::End:
      writeKeyPointAssoc(entry, *piece, type == SnapType::Start ? 0 : type == SnapType::Middle ? 1 : 2, parameter);
      break;
    case SnapType::Center:
      if (isRound) writeArcAssoc(entry, dimassoc::kCentre);
      break;
    case SnapType::Quadrant:
      if (isRound) writeArcAngleAssoc(entry, *piece, parameter);
      break;
    case SnapType::Node:
    case SnapType::Insertion:
      writeOriginAssoc(entry, *piece, type);
      break;
    case SnapType::Perpendicular:
    case SnapType::Tangent:
    case SnapType::Nearest:
      writeNearestAssoc(entry, *piece, parameter);
      break;
    case SnapType::Intersection:
    case SnapType::ApparentIntersection: {
      const std::optional<Piece> second = resolveAssociationTarget(reference.intersectionPath(), point, type, file);
      // A crossing with only one known element is dropped whole, not written as a snap on the
      // first.
      if (!second) return std::nullopt;
      writeIntersectionAssoc(entry, *piece, *second, point);
      break;
    }
    case SnapType::None:
      break;
  }
  return entry;
}
