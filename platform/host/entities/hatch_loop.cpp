/*
 * Turns hatch boundaries from one form into another: entities into a loop, a loop into edges,
 * edges into rings of points. outlineOf flattens entities to the hatch's plane through
 * OutlineReader, which fills the loop either with points and bulges or with edges. allEdges brings
 * both forms to edges, and rings samples these and has RingBuilder join them end to end. Whether
 * the rings close decides if straighten replaces the loop and, together with flatness, if
 * outlineOf accepts the outline. While a loop has points, allEdges ignores its edges, so points
 * must become edges before more is added.
 */
#include "platform/host/entities/hatch_loop.h"

#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/geometry/ge.h"

namespace {

// More than a turn shows nothing more, and a damaged drawing can say any number.
template <class Arc>
int piecesOf(const KyGeCurve2d& curve) {
  constexpr double kStep = kPi / 60.0;
  const auto& arc = static_cast<const Arc&>(curve);
  // One piece covers up to 3 degrees: an arc of 100 degrees gets 34.
  return static_cast<int>(std::ceil(std::min(kTwoPi, std::abs(arc.endAng() - arc.startAng())) / kStep));
}

void samplePoints(const HatchEdge& edge, std::vector<KyGePoint2d>& points) {
  int pieces = 1;
  if (edge.type == HatchEdgeType::CircularArc) {
    pieces = piecesOf<KyGeCircArc2d>(*edge.curve);
  } else if (edge.type == HatchEdgeType::EllipticalArc) {
    pieces = piecesOf<KyGeEllipArc2d>(*edge.curve);
  } else if (edge.type == HatchEdgeType::Spline) {
    pieces = 16 * static_cast<const KyGeNurbCurve2d&>(*edge.curve).numControlPoints();
  }
  // n pieces need n + 1 points, so a line gives its two ends and a spline with 10 control points
  // gives 161. The lower limit serves arcs without sweep, which come out as 0 pieces, and the
  // upper one bounds the work for huge splines.
  edge.curve->getSamplePoints(std::clamp(pieces, 1, 10000) + 1, points);
}

// Puts sampled edges end to end.
class RingBuilder {
 public:
  explicit RingBuilder(std::vector<std::vector<KyGePoint2d>> pieces) : m_pieces(std::move(pieces)) {
    KyDbExtents box;
    for (const auto& piece : m_pieces)
      for (const KyGePoint2d& point : piece) box.addPoint({point.x, point.y, 0.0});
    const double size = box.isEmpty() ? 0.0 : box.minPoint().distanceTo(box.maxPoint());
    // Both tolerances grow with the outline: at a size of 100, m_near is 0.100001, while m_same
    // adds just 0.0000001 to the basic tolerance.
    m_same = KyGeContext::gTol.equalPoint + 1e-9 * size;
    m_near = 1e-6 + 1e-3 * size;  // design files round the ends of arcs and lines, each in its own way
  }

  std::vector<HatchRing> build(bool& isClosed) {
    std::vector<HatchRing> rings;
    isClosed = !m_pieces.empty();
    while (moveToUnused()) {
      // Taking a piece leaves it empty, and empty means used from then on. Each piece given to the
      // builder must therefore hold points, which rings sees to.
      HatchRing ring = std::exchange(m_pieces[m_unused], {});
      while (continues(ring)) {
      }
      const double gap = ring.front().distanceTo(ring.back());
      // One open ring makes the whole result open, but it is still returned. In a closed ring the
      // last point repeats the first and is dropped, so users join the last to the first
      // themselves, as straighten does.
      if (gap > m_near || ring.size() < 3) isClosed = false;
      if (gap <= m_near) ring.pop_back();
      rings.push_back(std::move(ring));
    }
    return rings;
  }

 private:
  bool moveToUnused() {
    while (m_unused < m_pieces.size() && m_pieces[m_unused].empty()) ++m_unused;
    return m_unused < m_pieces.size();
  }

  // Adds the piece that begins or ends where the ring ends; false when the ring is done.
  bool continues(HatchRing& ring) {
    if (!moveToUnused()) return false;
    const KyGePoint2d end = ring.back();
    const double toStart = ring.size() > 1 ? end.distanceTo(ring.front()) : 1e300;
    std::size_t best = m_pieces.size();
    // A ring that has closed takes just a piece that truly touches. An open one takes none farther
    // away than its own start: with m_near 0.1 and the start 0.04 away, a piece at 0.05 is passed
    // over and one at 0.03 can be added.
    double bestGap = toStart <= m_same ? m_same : std::min(m_near, toStart);
    bool bestReversed = false;
    for (std::size_t i = m_unused; i < m_pieces.size(); ++i) {
      const std::vector<KyGePoint2d>& piece = m_pieces[i];
      if (piece.empty()) continue;
      const double forward = end.distanceTo(piece.front()), backward = end.distanceTo(piece.back());
      if (std::min(forward, backward) <= bestGap) {
        best = i;
        bestGap = std::min(forward, backward);
        bestReversed = backward < forward;
      }
      if (bestGap <= m_same && best != m_pieces.size()) break;
      if (toStart <= m_same) break;  // only the piece that comes next can go on from a ring that has closed
    }
    if (best == m_pieces.size()) return false;
    std::vector<KyGePoint2d> piece = std::exchange(m_pieces[best], {});
    if (bestReversed) std::reverse(piece.begin(), piece.end());
    // The piece's first point is left out, as the ring's end already stands for it.
    ring.insert(ring.end(), piece.begin() + 1, piece.end());
    return true;
  }

  std::vector<std::vector<KyGePoint2d>> m_pieces;
  std::size_t m_unused = 0;  // all before it are part of a ring
  double m_same;
  double m_near;
};

}  // namespace

std::vector<HatchEdge> HatchLoop::allEdges() const {
  if (points.empty()) return edges;
  std::vector<HatchEdge> result;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const KyGePoint2d &start = points[i], &end = points[(i + 1) % points.size()];
    const double bulge = bulges.empty() ? 0.0 : bulges[i];
    // Equal points have no chord to bend, so they get a line whatever the bulge; rings drops it.
    if (KyGeCircArc2d::isStraight(bulge) || start == end)
      result.push_back({HatchEdgeType::Line, std::make_shared<KyGeLineSeg2d>(start, end)});
    else
      result.push_back(
          {HatchEdgeType::CircularArc, std::make_shared<KyGeCircArc2d>(KyGeCircArc2d::fromBulge(start, end, bulge))});
  }
  return result;
}

std::vector<HatchRing> HatchLoop::rings(bool& isClosed) const {
  std::vector<std::vector<KyGePoint2d>> pieces;
  for (const HatchEdge& edge : allEdges()) {
    std::vector<KyGePoint2d> piece;
    samplePoints(edge, piece);
    // Three or more points stay even when the ends meet, as in a full circle; two equal points are
    // dropped.
    if (piece.size() > 2 || (piece.size() == 2 && !(piece[0] == piece[1]))) pieces.push_back(std::move(piece));
  }
  return RingBuilder(std::move(pieces)).build(isClosed);
}

bool HatchLoop::straighten() {
  bool isClosed = false;
  // The rings must be taken before the lists are cleared, and an open outline leaves the loop
  // unchanged.
  const std::vector<HatchRing> corners = rings(isClosed);
  if (!isClosed) return false;
  type &= ~hatchloop::kPolyline;
  points.clear();
  bulges.clear();
  edges.clear();
  for (const HatchRing& ring : corners)
    for (std::size_t i = 0; i < ring.size(); ++i)
      edges.push_back({HatchEdgeType::Line, std::make_shared<KyGeLineSeg2d>(ring[i], ring[(i + 1) % ring.size()])});
  return true;
}

void HatchLoop::transformBy(const KyGeMatrix2d& matrix) {
  for (KyGePoint2d& point : points) point.transformBy(matrix);
  if (matrix.determinant() < 0.0)
    for (double& bulge : bulges) bulge = -bulge;
  for (HatchEdge& edge : edges) {
    // Curves are shared with copies of the edge, such as those allEdges returns, so each is cloned
    // before it moves.
    edge.curve = edge.curve->clone();
    edge.curve->transformBy(matrix);
  }
}

namespace {

// Gathers outlines in the plane of a normal; heights above it tell whether they lie in one plane.
class OutlineReader {
 public:
  OutlineReader(const KyGeVector3d& normal, HatchLoop& loop)
      : m_normal(normal), m_toPlane(KyGeMatrix3d::worldToPlane(normal)), m_loop(loop) {}

  bool add(const KyDbEntity& entity) {
    if (auto* polyline = KyDbPolyline::cast(&entity)) return addPolyline(*polyline);
    if (auto* polyline = KyDbVertexPolyline::cast(&entity)) return add(*polyline->outline());
    if (auto* line = KyDbLine::cast(&entity)) {
      addEdge(HatchEdgeType::Line, KyGeLineSeg2d(flat(line->startPoint()), flat(line->endPoint())));
      return true;
    }
    if (auto* curve = KyDbRoundCurve::cast(&entity)) return addRound(*curve);
    if (auto* spline = KyDbSpline::cast(&entity)) return addSpline(*spline);
    return false;
  }
  bool isFlat() const {
    // The heights may differ by a millionth of the outline's diagonal plus 1e-6: for a diagonal of
    // 1000 that is 0.001001.
    return m_heights.isEmpty() || m_heights.maxPoint().z - m_heights.minPoint().z <=
                                      1e-6 + 1e-6 * m_heights.minPoint().distanceTo(m_heights.maxPoint());
  }

 private:
  KyGePoint2d flat(const KyGePoint3d& point) {
    const KyGePoint3d moved = KyGePoint3d(point).transformBy(m_toPlane);
    // Each flattened point leaves its height behind for isFlat; the overload for vectors does not,
    // as a vector has no place.
    m_heights.addPoint(moved);
    return {moved.x, moved.y};
  }
  KyGeVector2d flat(const KyGeVector3d& vector) const {
    const KyGeVector3d moved = KyGeVector3d(vector).transformBy(m_toPlane);
    return {moved.x, moved.y};
  }
  template <class Curve>
  void addEdge(HatchEdgeType type, const Curve& curve) {
    m_loop.edges.push_back({type, std::make_shared<Curve>(curve)});
  }
  bool isParallel(const KyGeVector3d& normal) const { return m_normal.isParallelTo(normal, {1e-6, 1e-6}); }

  bool addParts(const KyDbEntity& entity) {
    std::vector<std::unique_ptr<KyDbObject>> parts;
    if (failed(entity.explode(parts))) return false;
    for (const auto& part : parts)
      if (!add(static_cast<const KyDbEntity&>(*part))) return false;
    return true;
  }

  bool addPolyline(const KyDbPolyline& polyline) {
    if (!isParallel(polyline.normal())) return false;
    // A loop has room for one polyline as points, so just a closed one that finds the loop empty
    // is kept whole; others are exploded and enter as edges.
    if (!polyline.isClosed() || !m_loop.points.empty() || !m_loop.edges.empty()) return addParts(polyline);
    // Seen from behind, an arc bends the other way, so the bulges change sign when the normals
    // oppose.
    const bool isTurned = m_normal.dotProduct(polyline.normal()) < 0.0;
    for (int i = 0; i < polyline.numVerts(); ++i) {
      KyGePoint3d point;
      double bulge = 0.0;
      if (failed(polyline.getPointAt(i, point)) || failed(polyline.getBulgeAt(i, bulge))) return false;
      m_loop.points.push_back(flat(point));
      if (polyline.hasBulges()) m_loop.bulges.push_back(isTurned ? -bulge : bulge);
    }
    return true;
  }

  bool addRound(const KyDbRoundCurve& curve) {
    double start = 0.0, end = 0.0;
    KyGePoint3d first, quarter;  // the ends of both half axes
    if (!isParallel(curve.normal()) || failed(curve.startParam(start)) || failed(curve.endParam(end)) ||
        failed(curve.getPointAtParam(0.0, first)) || failed(curve.getPointAtParam(0.5 * kPi, quarter)))
      return false;
    const KyGePoint2d center = flat(curve.center());
    const KyGeVector2d a = flat(first - curve.center()), b = flat(quarter - curve.center());
    // a and b are the flattened half axes at parameters 0 and a quarter turn. For a circular arc
    // their cross product shows the direction: a = (1, 0) and b = (0, -1) give -1, so it runs
    // clockwise. An ellipse carries this in b itself.
    if (KyDbEllipse::cast(&curve))
      addEdge(HatchEdgeType::EllipticalArc, KyGeEllipArc2d(center, a, b, a.length(), b.length(), start, end));
    else
      addEdge(HatchEdgeType::CircularArc, KyGeCircArc2d(center, a.length(), start, end, a, a.cross(b) < 0.0));
    return true;
  }

  bool addSpline(const KyDbSpline& spline) {
    int degree = 0;
    bool isRational = false, isClosed = false, isPeriodic = false;
    std::vector<KyGePoint3d> points;
    std::vector<double> knots, weights;
    double pointTolerance = 0.0, knotTolerance = 0.0;
    if (failed(spline.getNurbsData(degree, isRational, isClosed, isPeriodic, points, knots, weights, pointTolerance,
                                   knotTolerance)))
      return false;
    std::vector<KyGePoint2d> flatPoints;
    for (const KyGePoint3d& point : points) flatPoints.push_back(flat(point));
    addEdge(HatchEdgeType::Spline,
            KyGeNurbCurve2d(degree, KyGeKnotVector(knots), flatPoints, weights, isClosed || isPeriodic));
    return true;
  }

  KyGeVector3d m_normal;
  KyGeMatrix3d m_toPlane;
  HatchLoop& m_loop;
  KyDbExtents m_heights;
};

}  // namespace

bool outlineOf(const std::vector<KyDbObjectId>& ids, const KyGeVector3d& normal, HatchLoop& loop) {
  OutlineReader reader(normal, loop);
  for (KyDbObjectId id : ids) {
    const auto* entity = kydbPeek<KyDbEntity>(id);
    if (!entity) return false;
    if (KyDbHatch::cast(entity)) continue;
    // A polyline kept as points becomes edges before the next entity. allEdges has to run first,
    // since it reads the points and bulges cleared after it.
    if (!loop.points.empty()) loop.edges = loop.allEdges(), loop.points.clear(), loop.bulges.clear();
    if (!reader.add(*entity)) return false;
  }
  bool isClosed = false;
  (void)loop.rings(isClosed);
  return isClosed && reader.isFlat();
}
