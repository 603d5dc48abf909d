// Subtraction, union and intersection of two polygons. The result is always one ring: parts that lie apart, and holes,
// hang together by edges that lie on each other.
#include <array>
#include <numbers>
#include <unordered_map>
#include <utility>

#include "core/geometry/polygon_clipper.h"
#include "core/geometry/polygon_edge_boxes.h"
#include "core/geometry/polygon_ties.h"

namespace polygon {
namespace {

enum class Operation { Subtract, Unite, Intersect };

// The vertices of both polygons and the places where they meet, each once.
class Nodes {
 public:
  explicit Nodes(double tolerance) : m_tolerance(tolerance) {}

  std::size_t at(const KyGePoint2d& point) {
    for (const double x : {-m_tolerance, m_tolerance}) {
      for (const double y : {-m_tolerance, m_tolerance}) {
        const auto [first, last] = m_cells.equal_range(cellOf({point.x + x, point.y + y}));
        for (auto near = first; near != last; ++near) {
          if (m_points[near->second].distanceTo(point) < m_tolerance) return near->second;
        }
      }
    }
    m_cells.emplace(cellOf(point), m_points.size());
    m_points.push_back(point);
    return m_points.size() - 1;
  }
  const KyGePoint2d& operator[](std::size_t node) const { return m_points[node]; }
  std::size_t size() const { return m_points.size(); }

 private:
  std::size_t cellOf(const KyGePoint2d& point) const {
    const std::hash<double> hash;
    const double size = 4 * m_tolerance;
    return hash(std::floor(point.x / size)) * 31 + hash(std::floor(point.y / size));
  }

  double m_tolerance;
  Points m_points;
  std::unordered_multimap<std::size_t, std::size_t> m_cells;
};

// A part of an edge, between two nodes. No other one meets it but at its ends.
struct Piece {
  std::size_t low, high;        // nodes, the lower one first
  std::array<bool, 2> bounds;   // of which polygon it is outline. One that runs there and back has none there.
  KyGePoint2d lowEnd, highEnd;  // as the overlay looks at them
  double reach = 0.0;           // the greatest height of this piece and all before it
};

double extentOf(const Points& ring) {
  double extent = 0.0;
  for (const KyGePoint2d& point : ring) extent = std::max({extent, std::abs(point.x), std::abs(point.y)});
  return extent;
}

class Overlay {
 public:
  Overlay(const Points& a, const Points& b) : m_nodes(toleranceFor(a, b)), m_tolerance(toleranceFor(a, b)) {
    for (const Points* ring : {&a, &b}) {
      for (std::size_t i = 0; i <= ring->size(); ++i) m_path.push_back(m_nodes.at((*ring)[i % ring->size()]));
      if (ring == &a) m_secondRing = m_path.size();
    }
    cutEdges();
    makePieces();
  }

  // The outlines of the result, which lies on their left.
  std::vector<Points> outlines(Operation operation) {
    m_next.assign(m_nodes.size(), {});
    for (const Piece& piece : m_pieces) {
      const std::array<bool, 2> right = sidesRightOf(piece);
      const auto isKept = [&](bool inA, bool inB) {
        if (operation == Operation::Intersect) return inA && inB;
        return operation == Operation::Subtract ? inA && !inB : inA || inB;
      };
      const bool keepsRight = isKept(right[0], right[1]);
      if (keepsRight == isKept(right[0] != piece.bounds[0], right[1] != piece.bounds[1])) continue;
      if (keepsRight) {
        m_next[piece.high].push_back(piece.low);
      } else {
        m_next[piece.low].push_back(piece.high);
      }
    }
    std::vector<Points> rings;
    for (std::size_t node = 0; node < m_nodes.size(); ++node) {
      while (!m_next[node].empty()) {
        if (Points ring = takeRing(node); ring.size() > 2) rings.push_back(std::move(ring));
      }
    }
    return rings;
  }

 private:
  struct Cut {
    std::size_t edge;
    double parameter;
    std::size_t node;
  };

  static double toleranceFor(const Points& a, const Points& b) {
    constexpr double kRounding = 1e-14;
    return std::max(kTiny, kRounding * std::max(extentOf(a), extentOf(b)));
  }

  // Edge i runs from node i of the path to the next. The one from ring to ring is none.
  bool isEdge(std::size_t edge) const {
    return edge + 1 < m_path.size() && edge + 1 != m_secondRing && m_path[edge] != m_path[edge + 1];
  }

  void cutEdges() {
    const EdgeBoxes boxes(m_path.size(), [&](std::size_t i) { return m_nodes[m_path[i]]; });
    const std::size_t edges = m_path.size();
    for (std::size_t i = 0; i < edges; ++i) {
      if (!isEdge(i)) continue;
      const KyGeVector2d margin{m_tolerance, m_tolerance};
      const KyGePoint2d from = m_nodes[m_path[i]], to = m_nodes[m_path[i + 1]];
      const Box near = Box::around(from - margin, from + margin).with(Box::around(to - margin, to + margin));
      const auto mayMeet = [&](const Box& box) { return box.meets(near); };
      for (std::size_t j = i + 1; (j = boxes.next(j, mayMeet)) < edges; ++j) {
        if (isEdge(j)) cutWhereTheyMeet(i, j);
      }
    }
    std::sort(m_cuts.begin(), m_cuts.end(), [](const Cut& a, const Cut& b) {
      return a.edge != b.edge ? a.edge < b.edge : a.parameter < b.parameter;
    });
  }

  void cutWhereTheyMeet(std::size_t i, std::size_t j) {
    bool touch = false;
    for (const auto& [edge, other] : {std::pair(i, j), std::pair(j, i)}) {
      for (const std::size_t end : {m_path[other], m_path[other + 1]}) touch |= cutAt(edge, end);
    }
    if (touch) return;
    const auto found = crossing(m_nodes[m_path[i]], m_nodes[m_path[i + 1]], m_nodes[m_path[j]], m_nodes[m_path[j + 1]]);
    if (!found) return;
    const std::size_t node = m_nodes.at(found->point);
    m_cuts.push_back({i, found->first, node});
    m_cuts.push_back({j, found->second, node});
  }

  // False when the node does not lie on the edge.
  bool cutAt(std::size_t edge, std::size_t node) {
    if (node == m_path[edge] || node == m_path[edge + 1]) return true;
    const KyGePoint2d& from = m_nodes[m_path[edge]];
    const KyGeVector2d along = m_nodes[m_path[edge + 1]] - from, reach = m_nodes[node] - from;
    const double parameter = reach.dotProduct(along) / along.dotProduct(along);
    if (!(parameter > 0.0 && parameter < 1.0) || (reach - along * parameter).length() >= m_tolerance) return false;
    m_cuts.push_back({edge, parameter, node});
    return true;
  }

  void makePieces() {
    std::unordered_map<std::uint64_t, std::size_t> known;
    const auto add = [&](std::size_t from, std::size_t to, bool isSecond) {
      if (from == to) return;
      const std::uint64_t key = std::uint64_t{std::min(from, to)} << 32 | std::max(from, to);
      const auto [place, isNew] = known.try_emplace(key, m_pieces.size());
      if (isNew) m_pieces.push_back(pieceBetween(from, to));
      bool& bounds = m_pieces[place->second].bounds[isSecond];
      bounds = !bounds;
    };
    auto cut = m_cuts.begin();
    for (std::size_t edge = 0; edge < m_path.size(); ++edge) {
      if (!isEdge(edge)) continue;
      std::size_t from = m_path[edge];
      for (; cut != m_cuts.end() && cut->edge == edge; ++cut)
        add(std::exchange(from, cut->node), cut->node, edge >= m_secondRing);
      add(from, m_path[edge + 1], edge >= m_secondRing);
    }
    std::sort(m_pieces.begin(), m_pieces.end(), [](const Piece& a, const Piece& b) { return a.lowEnd.y < b.lowEnd.y; });
    double reach = -Box::kFar;
    for (Piece& piece : m_pieces) piece.reach = reach = std::max(reach, piece.highEnd.y);
  }

  // Seen at an angle at which hardly anybody draws: of a level piece nobody could tell the right side.
  Piece pieceBetween(std::size_t from, std::size_t to) const {
    constexpr double kAngle = 0.7390851;
    Piece piece{from, to, {}, m_nodes[from], m_nodes[to]};
    for (KyGePoint2d* end : {&piece.lowEnd, &piece.highEnd}) end->rotateBy(kAngle, {});
    if (piece.lowEnd.y > piece.highEnd.y) {
      std::swap(piece.low, piece.high);
      std::swap(piece.lowEnd, piece.highEnd);
    }
    return piece;
  }

  // Whether each polygon lies there: when an odd number of its pieces does beyond.
  std::array<bool, 2> sidesRightOf(const Piece& piece) const {
    const KyGePoint2d middle = piece.lowEnd + (piece.highEnd - piece.lowEnd) / 2.0;
    std::array<bool, 2> lies{};
    const auto above = std::upper_bound(m_pieces.begin(), m_pieces.end(), middle.y,
                                        [](double height, const Piece& other) { return height < other.lowEnd.y; });
    for (auto other = above; other != m_pieces.begin() && std::prev(other)->reach > middle.y;) {
      --other;
      const KyGePoint2d &low = other->lowEnd, &high = other->highEnd;
      if (&*other == &piece || high.y <= middle.y) continue;
      if (low.x + (high.x - low.x) * (middle.y - low.y) / (high.y - low.y) <= middle.x) continue;
      for (const std::size_t side : {0, 1}) lies[side] = lies[side] != other->bounds[side];
    }
    return lies;
  }

  // Around one part: where several ways go on, the first one to the left of where it came from.
  Points takeRing(std::size_t start) {
    const std::size_t second = m_next[start].front();
    Points ring{m_nodes[start]};
    std::size_t from = start, at = second;
    while (!m_next[at].empty()) {
      const auto way = nextWay(from, at);
      from = at;
      at = *way;
      if (from == start && at == second) {
        m_next[from].erase(way);
        dropNeedless(ring);
        return ring;
      }
      m_next[from].erase(way);
      ring.push_back(m_nodes[from]);
    }
    std::erase(m_next[start], second);  // rounding has torn it
    return {};
  }

  std::vector<std::size_t>::iterator nextWay(std::size_t from, std::size_t at) {
    const KyGeVector2d back = m_nodes[from] - m_nodes[at];
    const auto turn = [&](std::size_t to) {  // clockwise, from the way back
      const KyGeVector2d way = m_nodes[to] - m_nodes[at];
      const double angle = std::atan2(way.cross(back), way.dotProduct(back));
      return angle > 0.0 ? angle : angle + 2 * std::numbers::pi;
    };
    std::vector<std::size_t>& ways = m_next[at];
    if (ways.size() == 1) return ways.begin();
    return std::min_element(ways.begin(), ways.end(), [&](std::size_t a, std::size_t b) { return turn(a) < turn(b); });
  }

  // Where the other polygon only touched a straight edge.
  static void dropNeedless(Points& ring) {
    constexpr double kStraight = 1e-12;
    for (std::size_t i = ring.size(); i-- > 0 && ring.size() > 3;) {
      const std::size_t count = ring.size();
      const KyGeVector2d before = ring[i] - ring[(i + count - 1) % count], behind = ring[(i + 1) % count] - ring[i];
      const double scale = before.length() * behind.length();
      if (std::abs(before.cross(behind)) <= kStraight * scale && before.dotProduct(behind) > 0.0) {
        ring.erase(ring.begin() + static_cast<std::ptrdiff_t>(i));
      }
    }
  }

  Nodes m_nodes;
  double m_tolerance;
  std::vector<std::size_t> m_path;  // both rings, each back to its first node
  std::size_t m_secondRing = 0;     // where it begins there
  std::vector<Cut> m_cuts;
  std::vector<Piece> m_pieces;                   // by height
  std::vector<std::vector<std::size_t>> m_next;  // of each node: those to which the outlines run from there
};

double signedArea(const Points& ring) {
  double area = 0.0;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    area += (ring[i] - ring[0]).cross(ring[(i + 1) % ring.size()] - ring[0]);
  }
  return area;
}

// It runs the way of the first polygon.
MsPolygonClipper combine(const MsPolygonClipper& first, const MsPolygonClipper& second, Operation operation) {
  const Points a = first.points();
  const std::vector<Points> outlines = Overlay(a, second.points()).outlines(operation);
  if (outlines.empty()) return {};
  Points ring = tieRings(outlines);
  if (signedArea(a) < 0.0) std::reverse(ring.begin(), ring.end());
  return MsPolygonClipper(ring);
}

}  // namespace
}  // namespace polygon

MsPolygonClipper MsPolygonClipper::subtract(const MsPolygonClipper& from, const MsPolygonClipper& mask) {
  if (from.isEmpty() || mask.isEmpty()) return from;
  return polygon::combine(from, mask, polygon::Operation::Subtract);
}

MsPolygonClipper MsPolygonClipper::unite(const MsPolygonClipper& first, const MsPolygonClipper& second) {
  if (first.isEmpty()) return second;
  if (second.isEmpty()) return first;
  return polygon::combine(first, second, polygon::Operation::Unite);
}

MsPolygonClipper MsPolygonClipper::intersect(const MsPolygonClipper& first, const MsPolygonClipper& second) {
  if (first.isEmpty() || second.isEmpty()) return {};
  return polygon::combine(first, second, polygon::Operation::Intersect);
}
