// Lines. A line can stand for a point, a ray or a construction line of a drawing.
#pragma once

#include "common/curves/lines.h"
#include "v8/geometry/path_element.h"

// Holds a line as two points and a host record, and works out from both whether it is a plain
// line, a ray or a construction line. Because the kind is not stored, it follows the points when
// they move. The derived classes differ only in the dimension they pass on, which decides whether
// heights, thickness and tilted normals count.
class MsLine : public MsPathElement {
 public:
  explicit MsLine(bool is3d) : MsPathElement(dgntype::kLine, is3d) {}

  // In UORs; the height counts only in 3D. Setters leave the range.
  const KyGePoint3d& startPoint() const { return m_points[0]; }
  const KyGePoint3d& endPoint() const { return m_points[1]; }
  // In 2D the point (1, 2, 5) is kept as (1, 2, 0). Call getRange() once both ends are in place.
  void setStartPoint(const KyGePoint3d& point) { m_points[0] = {point.x, point.y, is3d() ? point.z : 0.0}; }
  void setEndPoint(const KyGePoint3d& point) { m_points[1] = {point.x, point.y, is3d() ? point.z : 0.0}; }

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status readExtraData(MsByteStream& stream, std::uint16_t linkageId) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  // A result of Ok is not enough to go by: handled tells whether the entity was taken.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  [[nodiscard]] Status writeExtraData(EditElementHandle& handle) override;

  void getRange() override;
  bool countsForRange() const override;
  KyGePoint3d getOrigin() const override { return m_points[0]; }
  bool getStartPoint(KyGePoint3d& point) const override;
  bool getEndPoint(KyGePoint3d& point) const override;
  [[nodiscard]] Status getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const override;
  void strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                        double elevation) const override;

  void appendPlanePoints(std::vector<KyGePoint3d>& points) const override;
  bool fitsPolyline() const override { return true; }
  [[nodiscard]] Status appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const override;
  bool standsForChain() const override { return true; }

 private:
  // Takes the widths by value, since it may even them out before use.
  [[nodiscard]] Status toDwgPolyline(MsWidths widths, std::unique_ptr<KyDbObject>& object) const;

  MsLineKind kind() const { return m_hostLine.kindBetween(m_points[0], m_points[1]); }

  // Filled from the linkage or from the drawing's entity, and written back only when endless.
  MsHostLine m_hostLine;
  std::array<KyGePoint3d, 2> m_points;
};

class MsLine2D final : public MsLine {
 public:
  MsLine2D() : MsLine(false) {}
};

class MsLine3D final : public MsLine {
 public:
  MsLine3D() : MsLine(true) {}
};
