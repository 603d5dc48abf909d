// One 2D polygon, the ring behind every clip boundary: cleaned, combined with others, cut to a box.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_array.h"

class MsPolygonClipper {
 public:
  MsPolygonClipper() = default;
  explicit MsPolygonClipper(const std::vector<KyGePoint2d>& points);

  void clear() { m_ring.clear(); }
  void appendNode(const KyGePoint2d& point);
  bool isEmpty() const { return m_ring.empty(); }

  // Without an overlap the parts are joined by a bridge, two edges that lie on each other.
  static MsPolygonClipper subtract(const MsPolygonClipper& from, const MsPolygonClipper& mask);
  static MsPolygonClipper unite(const MsPolygonClipper& first, const MsPolygonClipper& second);
  static MsPolygonClipper intersect(const MsPolygonClipper& first, const MsPolygonClipper& second);

  void clean();  // as clip boundaries are kept: simple, and without needless points
  void clipToBox(const KyGePoint2d& minimum, const KyGePoint2d& maximum);
  void splitSelfIntersections();
  void removeCoincidentNodes();
  void removeCollinearNodes();
  bool hasCoincidentVertices() const;
  void separateCoincidentVertices();

  // Append the points in ring order.
  void toPointArray(KyArray<KyGePoint2d>& points) const;
  void toPointVector(std::vector<KyGePoint2d>& points) const;
  std::vector<KyGePoint2d> points() const;

 private:
  struct Node {
    KyGePoint2d point;
    std::uint32_t id;  // the two nodes at a crossing that was split share one
  };
  struct Side {
    double KyGePoint2d::*across;
    double KyGePoint2d::*along;
    double place;
    double inward;  // 1 or -1
  };
  bool clipToSide(const Side& side);  // false when no node lies inside
  void moveEdgesApart(std::size_t first, std::size_t second);

  std::vector<Node> m_ring;
  std::uint32_t m_nextId = 0;
};
