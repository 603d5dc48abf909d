// Complex chains and shapes: elements whose geometry is that of their components, one behind the other. The free
// functions serve cells too.
#pragma once

#include "v8/geometry/path_element.h"

class KyDbPolyline;
struct MsComponent;
struct MsPolylineOutline;

class MsComplexElement : public MsPathElement {
 public:
  bool isClosed() const { return getType() == dgntype::kComplexShape; }

  [[nodiscard]] Status readChildren(const ElementHandle& handle) override { return readExposedChildren(handle); }
  bool isEmpty() const override { return allChildrenEmpty(); }
  void appendPlanePoints(std::vector<KyGePoint3d>& points) const override;

  // Of a polyline of any kind.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createElement(EditElementHandle& handle, DgnModelRef& model) override;
  // Without a source the components take the element's level, colour, line style and weight.
  [[nodiscard]] Status convertPolylineComponentsDwg2Dgn(const MsPolylineOutline& outline, const KyDbEntity* source);

 protected:
  MsComplexElement(std::uint32_t type, bool is3d) : MsPathElement(type, is3d) { setComplexHeader(true); }

  struct Plane {
    KyGeVector3d normal{0.0, 0.0, 1.0};
    double elevation = 0.0;
  };
  // None: the components lie in no plane, or on one line and have no widths that would need one.
  std::optional<Plane> findPlane() const;
  bool hasWidths() const;  // any component
  // Of all components and, across the gaps between them, of none. Those of a chain within belong to the same loop.
  [[nodiscard]] Status appendEdges(KyDbHatch& hatch, MsHatchLoop& loop) const;
  bool needsBlock() const;

  // The three ways into a drawing. No polyline is made of fewer than two vertices.
  [[nodiscard]] Status buildPolylineEntity(const Plane& plane, std::unique_ptr<KyDbPolyline>& polyline);
  [[nodiscard]] Status createComplexBlock(const wchar_t* baseName, KyDbObjectId& block);
  [[nodiscard]] Status convertComponents(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  // Without a block. The first entity stands for the whole with its extended data.
  [[nodiscard]] Status convertSeparately(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids);
  // Dimensions look there for the one entity that stands for all components.
  void recordComponents(const KyDbObject& object);

 private:
  [[nodiscard]] Status appendComponent(std::size_t index, MsOutlineBuilder& outline) const;
  [[nodiscard]] Status addGapVertex(std::size_t index, MsWidths widths, MsOutlineBuilder& outline) const;
  [[nodiscard]] Status closeGaps(KyDbBlockTableRecord& block);

  PooledVector<std::uint32_t> m_firstVertices;  // of the components, while their polyline is on its way
};

// Where a component starts elsewhere than the one before it ends; before the first one comes the last. In UORs.
struct MsComponentGap {
  KyGePoint3d start, end;
};
std::optional<MsComponentGap> getComponentGap(const MsElement& element, std::size_t component);
// The straight way across it, in the plane of a normal. False without a gap.
bool componentGapSegment(const MsGrElement& element, std::size_t component, const KyGeVector3d& normal,
                         KyGeLineSeg2d& segment);

// Appends what tells the plane of the components, up to the first that has no such points. False when none was found.
bool collectComponentPoints(const MsElement& element, std::vector<KyGePoint3d>& points);

std::unique_ptr<MsPathElement> createComponent(const MsComponent& component, bool is3d);  // null for a spline
