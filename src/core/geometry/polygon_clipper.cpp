/*
 * Keeps a polygon as a ring of nodes and reshapes it in place: cutting it to a box, splitting it
 * where it crosses itself, and moving apart vertices and edges that lie on each other. Each node
 * carries a number, and the two nodes made for one crossing share theirs, which tells meeting
 * edges from crossing ones. Boxes around the edges narrow down the pairs to test and must be
 * rebuilt or widened when nodes change. clean runs the repairs in an order where each step
 * prepares the next.
 */
#include "core/geometry/polygon_clipper.h"

#include <cmath>

#include "core/geometry/polygon_edge_boxes.h"

namespace {

using polygon::Box;
using polygon::EdgeBoxes;
using polygon::samePlace;

constexpr double kApart = 1e-6;  // how far vertices and edges that lie on each other are moved apart

KyGeVector2d unitTowards(const KyGePoint2d& from, const KyGePoint2d& to) { return (to - from).normal(); }

template <class Node>
EdgeBoxes boxesOf(const std::vector<Node>& ring) {
  return EdgeBoxes(ring.size(), [&](std::size_t node) { return ring[node].point; });
}

auto mayHoldPlace(const KyGePoint2d& place) {
  return [place](const Box& box) { return box.gapTo(place).length() <= kTiny; };
}

}  // namespace

MsPolygonClipper::MsPolygonClipper(const std::vector<KyGePoint2d>& points) {
  m_ring.reserve(points.size());
  for (const KyGePoint2d& point : points) appendNode(point);
}

void MsPolygonClipper::appendNode(const KyGePoint2d& point) {
  // What is no number has no place in any order of heights.
  if (std::isfinite(point.x) && std::isfinite(point.y)) m_ring.push_back({point, m_nextId++});
}

void MsPolygonClipper::toPointArray(KyArray<KyGePoint2d>& points) const { toPointVector(points.items()); }

void MsPolygonClipper::toPointVector(std::vector<KyGePoint2d>& points) const {
  // Appends to what the caller's list already holds.
  points.reserve(points.size() + m_ring.size());
  for (const Node& node : m_ring) points.push_back(node.point);
}

std::vector<KyGePoint2d> MsPolygonClipper::points() const {
  std::vector<KyGePoint2d> points;
  toPointVector(points);
  return points;
}

void MsPolygonClipper::clipToBox(const KyGePoint2d& minimum, const KyGePoint2d& maximum) {
  constexpr auto x = &KyGePoint2d::x, y = &KyGePoint2d::y;
  // Each side names the coordinate it limits, the one it runs along, its place and the sign that
  // makes inside positive. For a maximum x of 10, a node at 12 has depth -2.
  const Side sides[] = {
      {x, y, minimum.x, 1.0}, {x, y, maximum.x, -1.0}, {y, x, minimum.y, 1.0}, {y, x, maximum.y, -1.0}};
  for (const Side& side : sides) {
    if (!clipToSide(side)) return;
  }
}

bool MsPolygonClipper::clipToSide(const Side& side) {
  const auto [across, along, place, inward] = side;
  const std::size_t count = m_ring.size();
  const auto depth = [&, across = across, place = place, inward = inward](std::size_t node) {
    return (m_ring[node % count].point.*across - place) * inward;
  };
  std::size_t outside = 0;
  while (outside < count && depth(outside) >= 0.0) ++outside;
  if (outside == count) return true;
  std::size_t start = outside + count;  // the last node inside before the first one outside
  while (start > outside && depth(start) <= 0.0) --start;
  // No node lies strictly inside this side, and clipToBox stops.
  if (start == outside) return false;

  // Every run of nodes between two inside ones gives way to its two points on the side, unless it only touches it.
  const auto onSide = [&, across = across, along = along, place = place](std::size_t inside, std::size_t beyond) {
    const KyGePoint2d &from = m_ring[inside % count].point, &to = m_ring[beyond % count].point;
    KyGePoint2d point;
    // Set rather than computed, so the node lies exactly on the side. One end is strictly inside
    // and the other is not, so the division below is never by 0.
    point.*across = place;
    point.*along = from.*along + (to.*along - from.*along) * (place - from.*across) / (to.*across - from.*across);
    return Node{point, m_nextId++};
  };
  std::vector<Node> clipped;
  std::size_t head = 0;
  for (std::size_t node = start; node < start + count;) {
    clipped.push_back(m_ring[node % count]);
    std::size_t next = node + 1;
    bool leaves = false;
    // Nodes on the side itself have depth 0 and do not make the run leave.
    for (; depth(next) <= 0.0; ++next) leaves = leaves || depth(next) < 0.0;
    if (leaves) {
      clipped.push_back(onSide(node, node + 1));
      head = clipped.size();
      clipped.push_back(onSide(next, next - 1));
    } else {
      for (std::size_t touching = node + 1; touching < next; ++touching) clipped.push_back(m_ring[touching % count]);
    }
    node = next;
  }
  // The ring starts at the last point where it comes back in. The square 0,0 4,0 4,4 0,4 cut at x
  // = 2 becomes 2,4 0,4 0,0 2,0.
  std::rotate(clipped.begin(), clipped.begin() + static_cast<std::ptrdiff_t>(head), clipped.end());
  m_ring = std::move(clipped);
  return true;
}

void MsPolygonClipper::splitSelfIntersections() {
  // Each split takes one crossing away. Rounding could make new ones for ever, so no more are made than there can be.
  std::size_t splitsLeft = m_ring.size() * m_ring.size() / 2;
  EdgeBoxes boxes = boxesOf(m_ring);
  for (std::size_t v = 0; v < m_ring.size(); ++v) {
    const auto mayCross = [&](const Box& box) { return box.meets(Box::around(m_ring[v].point, m_ring[v + 1].point)); };
    for (std::size_t u = v + 2; (u = boxes.next(u, mayCross)) < m_ring.size() && splitsLeft > 0; ++u) {
      const Node &from = m_ring[v], &to = m_ring[v + 1], &otherFrom = m_ring[u],
                 &otherTo = m_ring[(u + 1) % m_ring.size()];
      // Edges that share a node meet without crossing. After a split this also covers the edges
      // around X, as both its nodes have one id.
      if (from.id == otherFrom.id || from.id == otherTo.id || to.id == otherFrom.id || to.id == otherTo.id) continue;
      const auto crossing = polygon::crossing(from.point, to.point, otherFrom.point, otherTo.point);
      if (!crossing) continue;

      // v, X, u back to w, X, behind u: the ring no longer crosses itself at X but touches itself there.
      const Node split{crossing->point, m_nextId++};
      const auto first = m_ring.begin() + static_cast<std::ptrdiff_t>(v) + 1;
      const auto last = m_ring.begin() + static_cast<std::ptrdiff_t>(u) + 1;
      // The bow tie 0,0 2,2 2,0 0,2 becomes 0,0 1,1 2,0 2,2 1,1 0,2. The later copy of X goes in
      // first, so that the place after v is still right for the other.
      std::reverse(first, last);
      m_ring.insert(last, split);
      m_ring.insert(m_ring.begin() + static_cast<std::ptrdiff_t>(v) + 1, split);
      // The new nodes have shifted the places that the boxes are known by.
      boxes = boxesOf(m_ring);
      --splitsLeft;
      u = v + 1;  // the edge from v is a shorter one now: test it against all others again
    }
  }
}

void MsPolygonClipper::clean() {
  // Edges without length have no direction, so coincident nodes go before the search for edges in
  // line. A split leaves X in the ring twice, which is why coincident vertices are looked for
  // again at the end.
  removeCoincidentNodes();
  removeCollinearNodes();
  separateCoincidentVertices();
  splitSelfIntersections();
  if (hasCoincidentVertices()) separateCoincidentVertices();
}

void MsPolygonClipper::removeCoincidentNodes() {
  for (std::size_t node = 0; node + 1 < m_ring.size(); ++node) {
    if (m_ring[node].point.isEqualTo(m_ring[node + 1].point)) {
      m_ring.erase(m_ring.begin() + static_cast<std::ptrdiff_t>(node) + 1);
    }
  }
}

void MsPolygonClipper::removeCollinearNodes() {
  EdgeBoxes boxes = boxesOf(m_ring);
  std::size_t removed = 0;  // all before the edges that are still searched, which the boxes know by their old places
  for (std::size_t e = 0; e < m_ring.size(); ++e) {
    const auto mayLieInLine = [&](const Box& box) {
      return box.isNearLine(m_ring[e].point, m_ring[e + 1].point, kApart);
    };
    // In the ring 0,0 1,0 2,0 2,2 the node 1,0 goes, and 2,0 is then node 1 of the ring but still
    // box 2. Adding removed and taking it off again translates between the two.
    for (std::size_t f = e + 1; (f = boxes.next(f + removed, mayLieInLine) - removed) < m_ring.size(); ++f) {
      const KyGePoint2d &first = m_ring[e].point, &firstEnd = m_ring[e + 1].point;
      const KyGePoint2d &second = m_ring[f].point, &secondEnd = m_ring[(f + 1) % m_ring.size()].point;
      if (first.isEqualTo(firstEnd)) break;
      if (second.isEqualTo(secondEnd) || !polygon::onOneLine(first, firstEnd, second, secondEnd, kApart)) continue;
      if (f == e + 1) {
        m_ring.erase(m_ring.begin() + static_cast<std::ptrdiff_t>(f));
        ++removed;
        f = e;  // the longer edge is tested from the start again
      } else {
        moveEdgesApart(e, f);
        // second and secondEnd refer to the nodes just moved, so the boxes grow to hold their new
        // points and later searches still find them.
        boxes.widen(f + removed, second);
        boxes.widen(f + 1 + removed, secondEnd);
      }
    }
  }
}

// Each end moves a little along the edge on its other side.
void MsPolygonClipper::moveEdgesApart(std::size_t first, std::size_t second) {
  const std::size_t count = m_ring.size();
  const auto point = [&](std::size_t node) -> KyGePoint2d& { return m_ring[node % count].point; };
  for (const std::size_t edge : {first, second}) {
    // Adding count - 1 instead of taking 1 away keeps the index from going below 0 at the first
    // node.
    const KyGeVector2d back = unitTowards(point(edge), point(edge + count - 1));
    const KyGeVector2d ahead = unitTowards(point(edge + 1), point(edge + 2));
    // For an edge from 0,0 to 1,0 that is reached from 0,1, the start moves to 0,0.000001: the
    // neighbouring edge keeps its direction and only this one shifts.
    point(edge) = point(edge) + back * kApart;
    point(edge + 1) = point(edge + 1) + ahead * kApart;
  }
}

bool MsPolygonClipper::hasCoincidentVertices() const {
  const EdgeBoxes boxes = boxesOf(m_ring);
  for (std::size_t v = 0; v + 2 < m_ring.size(); ++v) {
    for (std::size_t u = v + 1; (u = boxes.next(u, mayHoldPlace(m_ring[v].point))) < m_ring.size(); ++u) {
      if (samePlace(m_ring[v].point, m_ring[u].point)) return true;
    }
  }
  return false;
}

void MsPolygonClipper::separateCoincidentVertices() {
  EdgeBoxes boxes = boxesOf(m_ring);
  for (std::size_t v = 0; v + 2 < m_ring.size(); ++v) {
    // The search ends before the last node, because the move below needs a node after u.
    for (std::size_t u = v + 1; (u = boxes.next(u, mayHoldPlace(m_ring[v].point))) + 1 < m_ring.size(); ++u) {
      KyGePoint2d& point = m_ring[u].point;
      if (!samePlace(m_ring[v].point, point)) continue;
      const KyGeVector2d back = unitTowards(point, m_ring[u - 1].point);
      const KyGeVector2d both = back + unitTowards(point, m_ring[u + 1].point);
      const bool cancels = std::abs(both.x) < kTiny && std::abs(both.y) < kTiny;
      // The vertex moves into its own corner: at 1,1 between 0,1 and 1,0 it goes diagonally
      // towards 0,0. Where the ring runs straight through, the two directions cancel and it slides
      // back along the edge it came by.
      point = point + (cancels ? back : both.normal()) * kApart;
      boxes.widen(u, point);
    }
  }
}
