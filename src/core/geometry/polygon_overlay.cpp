// Subtraction and union of two polygons. The result is always one ring: parts that lie apart, and holes, hang together
// by edges that lie on each other.
#include "core/geometry/polygon_clipper.h"
#include "core/geometry/polygon_edge_boxes.h"

namespace polygon {

HeightTable::HeightTable(const Points& ring) {
  m_edges.reserve(ring.size());
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const KyGePoint2d &a = ring[i], &b = ring[(i + 1) % ring.size()];
    m_edges.push_back(a.y < b.y ? Edge{a, b, b.y} : Edge{b, a, a.y});
  }
  std::sort(m_edges.begin(), m_edges.end(), [](const Edge& a, const Edge& b) { return a.low.y < b.low.y; });
  for (std::size_t i = 1; i < m_edges.size(); ++i) {
    m_edges[i].reach = std::max(m_edges[i].reach, m_edges[i - 1].reach);
  }
}

bool HeightTable::contains(const KyGePoint2d& point) const {
  const auto above = std::upper_bound(m_edges.begin(), m_edges.end(), point.y,
                                      [](double height, const Edge& edge) { return height < edge.low.y; });
  bool inside = false;
  for (auto edge = above; edge != m_edges.begin() && std::prev(edge)->reach >= point.y;) {
    --edge;
    const KyGePoint2d &low = edge->low, &high = edge->high;
    if (high.y < point.y) continue;
    if (high.y == low.y) {
      if (point.x >= std::min(low.x, high.x) && point.x <= std::max(low.x, high.x)) return true;
      continue;
    }
    const double x = low.x + (high.x - low.x) * (point.y - low.y) / (high.y - low.y);
    if (std::abs(x - point.x) < kTiny) return true;
    // The upper end of an edge is the next edge's, so a vertex where the ring turns back counts twice or not at all.
    if (x > point.x && point.y < high.y) inside = !inside;
  }
  return inside;
}

namespace {

enum class Operation { Subtract, Unite };

// Where an edge of the one polygon meets an edge of the other.
struct Meeting {
  std::size_t edge[2];
  double parameter[2];
  KyGePoint2d point;
  bool visited = false;
};

struct Stop {
  KyGePoint2d point;
  int meeting;  // -1 for a vertex
};

// One polygon with the meetings strung along its edges.
class Ring {
 public:
  Ring(const Points& points, const std::vector<Meeting>& meetings, int side) : m_places(meetings.size()) {
    std::vector<int> order(meetings.size());
    for (std::size_t i = 0; i < order.size(); ++i) order[i] = static_cast<int>(i);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) {
      const Meeting &first = meetings[static_cast<std::size_t>(a)], &second = meetings[static_cast<std::size_t>(b)];
      if (first.edge[side] != second.edge[side]) return first.edge[side] < second.edge[side];
      return first.parameter[side] < second.parameter[side];
    });
    auto next = order.begin();
    m_stops.reserve(points.size() + meetings.size());
    for (std::size_t edge = 0; edge < points.size(); ++edge) {
      m_stops.push_back({points[edge], -1});
      for (; next != order.end() && meetings[static_cast<std::size_t>(*next)].edge[side] == edge; ++next) {
        place(*next, m_stops.size());
        m_stops.push_back({meetings[static_cast<std::size_t>(*next)].point, *next});
      }
    }
  }

  const Stop& operator[](std::size_t at) const { return m_stops[at]; }
  std::size_t size() const { return m_stops.size(); }
  std::size_t step(std::size_t at, bool forward) const {
    if (forward) return at + 1 == m_stops.size() ? 0 : at + 1;
    return at == 0 ? m_stops.size() - 1 : at - 1;
  }
  std::size_t placeOf(int meeting) const { return m_places[static_cast<std::size_t>(meeting)]; }

  // Two meetings at one point stand in the order in which the other ring passes there.
  void orderEqualMeetings(const Ring& other) {
    for (std::size_t first = 0; first < size(); ++first) {
      const std::size_t second = step(first, true);
      const int a = m_stops[first].meeting, b = m_stops[second].meeting;
      if (a < 0 || b < 0 || a == b || !samePlace(m_stops[first].point, m_stops[second].point)) continue;
      const KyGePoint2d& behind = other.firstElsewhere(other.placeOf(a), false);
      const KyGePoint2d& ahead = other.firstElsewhere(other.placeOf(b), true);
      if (crossing(m_stops[step(first, false)].point, behind, m_stops[step(second, true)].point, ahead)) {
        std::swap(m_stops[first], m_stops[second]);
        place(a, second);
        place(b, first);
      }
    }
  }

 private:
  void place(int meeting, std::size_t at) { m_places[static_cast<std::size_t>(meeting)] = at; }
  const KyGePoint2d& firstElsewhere(std::size_t from, bool forward) const {
    std::size_t at = step(from, forward);
    while (at != from && samePlace(m_stops[at].point, m_stops[from].point)) at = step(at, forward);
    return m_stops[at].point;
  }

  std::vector<Stop> m_stops;
  std::vector<std::size_t> m_places;  // of each meeting
};

std::vector<Meeting> findMeetings(const Points& a, const Points& b) {
  std::vector<Meeting> meetings;
  const EdgeBoxes boxes(b);
  for (std::size_t i = 0; i < a.size(); ++i) {
    const auto mayCross = [edge = Box::around(a[i], a[(i + 1) % a.size()])](const Box& box) { return box.meets(edge); };
    for (std::size_t j = 0; (j = boxes.next(j, mayCross)) < b.size(); ++j) {
      if (const auto found = crossing(a[i], a[(i + 1) % a.size()], b[j], b[(j + 1) % b.size()])) {
        meetings.push_back({{i, j}, {found->first, found->second}, found->point});
      }
    }
  }
  return meetings;
}

// Follows a from a vertex outside b once around. At a meeting that was not visited before it turns off along b, to the
// next meeting, and goes on along a from there: backwards when a part of a lies that way that was left out so far.
Points trace(const Points& a, const Points& b, std::vector<Meeting>& meetings, Operation operation) {
  const HeightTable insideA(a), insideB(b);
  Ring ringA(a, meetings, 0), ringB(b, meetings, 1);
  ringB.orderEqualMeetings(ringA);
  ringA.orderEqualMeetings(ringB);
  const auto meeting = [&](int index) -> Meeting& { return meetings[static_cast<std::size_t>(index)]; };

  std::vector<char> kept(ringA.size());
  std::size_t start = ringA.size(), firstMeeting = ringA.size();
  for (std::size_t i = ringA.size(); i-- > 0;) {
    const bool isVertex = ringA[i].meeting < 0;
    kept[i] = !isVertex || !insideB.contains(ringA[i].point);
    if (!isVertex) firstMeeting = i;
    if (isVertex && kept[i]) start = i;
  }
  if (start == ringA.size()) start = firstMeeting;

  Points result;
  std::size_t current = start;
  bool forward = true;
  do {
    if (kept[current]) result.push_back(ringA[current].point);
    if (const int here = ringA[current].meeting; here >= 0) {
      if (meeting(here).visited) {
        forward = true;
      } else {
        meeting(here).visited = true;
        std::size_t at = ringB.placeOf(here);
        const KyGePoint2d &from = ringB[at].point, &to = ringB[ringB.step(at, true)].point;
        const bool inside = insideA.contains(from + (to - from) / 2.0);
        const bool forwardOnB = operation == Operation::Subtract ? inside : !inside && !samePlace(from, to);
        do {
          at = ringB.step(at, forwardOnB);
          result.push_back(ringB[at].point);
        } while (ringB[at].meeting < 0);

        meeting(ringB[at].meeting).visited = true;
        current = ringA.placeOf(ringB[at].meeting);
        std::size_t behind = ringA.step(current, false);
        while (ringA[behind].meeting < 0) behind = ringA.step(behind, false);
        forward = meeting(ringA[behind].meeting).visited;
      }
    }
    current = ringA.step(current, forward);
  } while (current != start);
  return result;
}

double signedArea(const Points& ring) {
  double area = 0.0;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    area += (ring[i] - ring[0]).cross(ring[(i + 1) % ring.size()] - ring[0]);
  }
  return area;
}

// Both rings as one, tied together at their closest vertices. A hole must run against its outline, a second outline
// along with the first one.
Points join(const Points& a, const Points& b, bool asHole) {
  std::size_t fromA = 0, fromB = 0;
  double closest = 1e300;
  const EdgeBoxes boxes(b);
  for (std::size_t i = 0; i < a.size(); ++i) {
    const auto mayBeCloser = [&](const Box& box) {
      const KyGeVector2d gap = box.gapTo(a[i]);
      return gap.dotProduct(gap) < closest;
    };
    for (std::size_t j = 0; (j = boxes.next(j, mayBeCloser)) < b.size(); ++j) {
      const KyGeVector2d gap = a[i] - b[j];
      if (const double distance = gap.dotProduct(gap); distance < closest) {
        closest = distance;
        fromA = i;
        fromB = j;
      }
    }
  }
  const bool sameWay = (signedArea(a) < 0.0) == (signedArea(b) < 0.0);
  Points result;
  result.reserve(a.size() + b.size() + 2);
  for (std::size_t i = 0; i <= a.size(); ++i) result.push_back(a[(fromA + i) % a.size()]);
  for (std::size_t i = 0; i <= b.size(); ++i) {
    result.push_back(b[(fromB + (sameWay != asHole ? i : b.size() - i)) % b.size()]);
  }
  return result;
}

}  // namespace
}  // namespace polygon

MsPolygonClipper MsPolygonClipper::subtract(const MsPolygonClipper& from, const MsPolygonClipper& mask) {
  if (from.isEmpty() || mask.isEmpty()) return from;
  const polygon::Points a = from.points(), b = mask.points();
  if (auto meetings = polygon::findMeetings(a, b); !meetings.empty()) {
    return MsPolygonClipper(polygon::trace(a, b, meetings, polygon::Operation::Subtract));
  }
  if (polygon::HeightTable(a).containsAll(b)) return MsPolygonClipper(polygon::join(a, b, true));
  return polygon::HeightTable(b).containsAll(a) ? MsPolygonClipper() : from;
}

MsPolygonClipper MsPolygonClipper::unite(const MsPolygonClipper& first, const MsPolygonClipper& second) {
  if (first.isEmpty()) return second;
  if (second.isEmpty()) return first;
  const polygon::Points a = first.points(), b = second.points();
  if (auto meetings = polygon::findMeetings(a, b); !meetings.empty()) {
    return MsPolygonClipper(polygon::trace(a, b, meetings, polygon::Operation::Unite));
  }
  if (polygon::HeightTable(a).containsAll(b)) return first;
  if (polygon::HeightTable(b).containsAll(a)) return second;
  return MsPolygonClipper(polygon::join(a, b, false));
}
