// Boxes around runs of a ring's edges, around pairs of those and so on, so that a search for the edges near a place or
// a line passes over most of a large ring and still meets the rest in ring order.
#pragma once

#include <bit>
#include <limits>

#include "core/geometry/polygon_segments.h"

namespace polygon {

struct Box {
  static constexpr double kFar = std::numeric_limits<double>::infinity();
  double left = kFar, bottom = kFar, right = -kFar, top = -kFar;

  static Box around(const KyGePoint2d& point) { return {point.x, point.y, point.x, point.y}; }
  static Box around(const KyGePoint2d& a, const KyGePoint2d& b) { return around(a).with(around(b)); }
  Box with(const Box& other) const {
    return {std::min(left, other.left), std::min(bottom, other.bottom), std::max(right, other.right),
            std::max(top, other.top)};
  }

  bool meets(const Box& other) const {
    return left <= other.right && other.left <= right && bottom <= other.top && other.bottom <= top;
  }
  KyGeVector2d gapTo(const KyGePoint2d& point) const {
    return {point.x - std::max(left, std::min(point.x, right)), point.y - std::max(bottom, std::min(point.y, top))};
  }
  // Of the infinite line. It rounds as onOneLine does, so that no point which passes there is missed here.
  bool isNearLine(const KyGePoint2d& from, const KyGePoint2d& to, double tolerance) const {
    const KyGeVector2d along = to - from;
    const KyGePoint2d leftmost{along.y > 0.0 ? left : right, along.x > 0.0 ? top : bottom};
    const KyGePoint2d rightmost{along.y > 0.0 ? right : left, along.x > 0.0 ? bottom : top};
    const double reach = tolerance * along.length();
    return !(along.cross(leftmost - from) < -reach || along.cross(rightmost - from) > reach);
  }
};

// Edge i begins at point i.
class EdgeBoxes {
 public:
  template <class PointAt>
  EdgeBoxes(std::size_t count, PointAt pointAt) : m_count(count) {
    if (count <= kRun) return;
    m_firstRun = std::bit_ceil((count + kRun - 1) / kRun);
    m_boxes.resize(2 * m_firstRun);
    for (std::size_t edge = 0; edge < count; ++edge) {
      Box& run = m_boxes[m_firstRun + edge / kRun];
      run = run.with(Box::around(pointAt(edge), pointAt((edge + 1) % count)));
    }
    for (std::size_t box = m_firstRun - 1; box > 0; --box) m_boxes[box] = m_boxes[2 * box].with(m_boxes[2 * box + 1]);
  }
  explicit EdgeBoxes(const Points& ring) : EdgeBoxes(ring.size(), [&](std::size_t node) { return ring[node]; }) {}

  // For a start of an edge that was moved.
  void widen(std::size_t edge, const KyGePoint2d& start) {
    if (m_boxes.empty() || edge >= m_count) return;
    for (std::size_t box = m_firstRun + edge / kRun; box > 0; box /= 2) {
      m_boxes[box] = m_boxes[box].with(Box::around(start));
    }
  }

  // The first edge from that one on that may be wanted, or the count of edges. The caller tests the edge itself.
  template <class MayHold>
  std::size_t next(std::size_t edge, MayHold mayHold) const {
    if (m_boxes.empty() || edge >= m_count || edge % kRun != 0) return edge;
    for (std::size_t box = m_firstRun + edge / kRun;;) {
      if (!mayHold(m_boxes[box])) {
        box >>= std::countr_one(box);  // up to the first box that has a neighbour on its right
        if (box == 0) return m_count;
        ++box;
      } else if (box < m_firstRun) {
        box *= 2;
      } else {
        return std::min((box - m_firstRun) * kRun, m_count);
      }
    }
  }

 private:
  static constexpr std::size_t kRun = 8;  // edges in one smallest box; a ring with no more needs none

  std::size_t m_count;
  std::size_t m_firstRun = 0;
  std::vector<Box> m_boxes;  // box 1 holds all; box i holds 2i and 2i + 1
};

}  // namespace polygon
