// Elements whose body is a list of points: line strings, shapes, point strings and curves.
#pragma once

#include "v8/geometry/path_element.h"

class MsPointList : public MsPathElement {
 public:
  // In UORs; the height counts only in 3D. The range stays as it is.
  std::span<const KyGePoint3d> points() const { return m_points; }
  std::size_t getVertexCount() const { return m_points.size(); }
  KyGePoint3d getVertexAt(std::size_t index) const { return index < m_points.size() ? m_points[index] : KyGePoint3d(); }
  void appendVertex(const KyGePoint3d& point) { m_points.push_back({point.x, point.y, is3d() ? point.z : 0.0}); }
  void setPoints(std::span<const KyGePoint3d> points);

  void getRange() override;
  void appendPlanePoints(std::vector<KyGePoint3d>& points) const override;

 protected:
  using MsPathElement::MsPathElement;

  [[nodiscard]] Status readVertices(const ElementHandle& handle);  // the header too
  void setDwgPoints(std::span<const KyGePoint3d> points);
  std::vector<KyGePoint3d> getDwgPoints() const;
  // Widths, thickness and linetype generation of a polyline that is as wide everywhere.
  [[nodiscard]] Status takePolylineLook(const KyDbEntity& polyline);

 private:
  PooledVector<KyGePoint3d> m_points;
};

bool areNumbers(std::span<const KyGePoint3d> points);
// They are the element's own. None for an element that has no such thing, and when one is no number.
std::span<const KyGePoint3d> getPathPoints(const ElementHandle& handle);
// Straight edges from point to point, those of an element in UORs.
[[nodiscard]] Status appendStraightEdges(MsHatchLoop& loop, std::span<const KyGePoint3d> points, bool is3d,
                                         KyDbHatch& hatch);
