/*
 * Joins rings into one closed walk. The constructor grows a tree from ring 0, each round tying on
 * the untied ring nearest to it; asOneRing then walks the tree and goes round each tied ring at
 * the vertex where it hangs. Each tie is run there and back, so two rings of four points give ten.
 */
#include "core/geometry/polygon_ties.h"

#include <map>
#include <utility>

#include "core/geometry/polygon_edge_boxes.h"

namespace polygon {
namespace {

// Each ring is tied on where it lies closest to those before it, so that no tie crosses another ring.
class Bundle {
 public:
  explicit Bundle(const std::vector<Points>& rings) : m_rings(rings), m_ties(rings.size()) {
    std::size_t newest = 0;
    for (std::size_t left = rings.size() - 1; left > 0; --left) {
      m_ties[newest].isTied = true;
      std::size_t next = newest;
      for (std::size_t ring = 0; ring < rings.size(); ++ring) {
        if (m_ties[ring].isTied) continue;
        // Earlier rounds compared the rings tied before and kept the closest tie, so only the
        // newest is left to try.
        findTie(newest, ring);
        if (m_ties[next].isTied || m_ties[ring].distance < m_ties[next].distance) next = ring;
      }
      newest = next;
      m_tiedAt[{m_ties[newest].parent, m_ties[newest].from}].push_back(newest);
    }
  }

  Points asOneRing() const {
    Points all;
    // The first tie hangs on ring 0, so the lowest key is one of its vertices.
    append(all, 0, m_tiedAt.begin()->first.second);
    all.pop_back();  // the ring closes itself
    return all;
  }

 private:
  struct Tie {
    bool isTied = false;
    double distance = Box::kFar;  // squared
    std::size_t parent = 0, from = 0, to = 0;
  };

  void findTie(std::size_t parent, std::size_t ring) {
    const Points &a = m_rings[parent], &b = m_rings[ring];
    Tie& tie = m_ties[ring];
    const EdgeBoxes boxes(b);
    for (std::size_t i = 0; i < a.size(); ++i) {
      const auto mayBeCloser = [&](const Box& box) {
        const KyGeVector2d gap = box.gapTo(a[i]);
        return gap.dotProduct(gap) < tie.distance;
      };
      for (std::size_t j = 0; (j = boxes.next(j, mayBeCloser)) < b.size(); ++j) {
        const KyGeVector2d gap = a[i] - b[j];
        if (const double distance = gap.dotProduct(gap); distance < tie.distance) tie = {false, distance, parent, i, j};
      }
    }
  }

  void append(Points& all, std::size_t ring, std::size_t start) const {
    const Points& points = m_rings[ring];
    all.push_back(points[start]);
    // Runs up to the size, to end on the start again; what hangs at the start is met only then,
    // not twice.
    for (std::size_t i = 1; i <= points.size(); ++i) {
      const std::size_t vertex = (start + i) % points.size();
      all.push_back(points[vertex]);
      const auto tied = m_tiedAt.find({ring, vertex});
      if (tied == m_tiedAt.end()) continue;
      for (const std::size_t other : tied->second) {
        append(all, other, m_ties[other].to);
        all.push_back(points[vertex]);
      }
    }
  }

  const std::vector<Points>& m_rings;
  std::vector<Tie> m_ties;
  std::map<std::pair<std::size_t, std::size_t>, std::vector<std::size_t>> m_tiedAt;  // by ring and vertex
};

}  // namespace

// Bundle needs at least two rings: with one, nothing is tied and asOneRing has no first key.
Points tieRings(const std::vector<Points>& rings) {
  return rings.size() == 1 ? rings.front() : Bundle(rings).asOneRing();
}

}  // namespace polygon
