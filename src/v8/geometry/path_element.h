// The base of lines and curves: what a complex chain or shape asks of a component beside its ends, hatch edges and
// chords (getStartPoint, getEndPoint, getHatchLoopCurves, strokeToSegments), and how one entity gets into the drawing.
#pragma once

#include <optional>

#include "common/curves/widths.h"
#include "core/geometry/geometry.h"
#include "v8/element/graphic_element.h"

class MsOutlineBuilder;

class MsPathElement : public MsGrElement {
 public:
  static const MsPathElement* cast(const MsElement* element) { return dynamic_cast<const MsPathElement*>(element); }

  // Points of the drawing that lie in the plane of the element, if it has one: vertices, poles, points of an arc.
  virtual void appendPlanePoints(std::vector<KyGePoint3d>& points) const = 0;
  // Whether it can be segments of a polyline; a complex element with one that cannot becomes a block.
  virtual bool fitsPolyline() const { return false; }
  virtual MsWidths getComponentWidths(bool inShape) const;  // in that polyline; the base takes them as Even
  // The vertices at which its segments start.
  [[nodiscard]] virtual Status appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const;
  // Whether a chain of this component alone is the one entity that its toDwgEntity makes.
  virtual bool standsForChain() const { return false; }

  // In drawing units; none when it has neither. A missing one is 0, or with Even the end takes the start's.
  enum class LoneWidth : std::uint8_t { Tapers, Even };
  std::optional<MsWidths> getDwgWidths(LoneWidth lone) const;
  MsWidths getTaper(bool inShape) const;  // of many segments, which in a chain need a start width to have any
  void setDgnWidths(const MsWidths& widths);
  void setDgnThickness(double thickness);  // one that is all but 0 is left out

 protected:
  using MsGrElement::MsGrElement;

  KyGePoint3d toDwg(const KyGePoint3d& point) const;  // a 2D element lies at height 0 on both sides
  KyGePoint3d toDgn(const KyGePoint3d& point) const;
  std::optional<double> getDwgThickness() const;
  int loopType() const;      // of a hatch loop that it closes
  bool drawsWidths() const;  // lines show their widths only in a line style of the file's table
  void setRangeFrom(const KyGePoint3d& low, const KyGeVector3d& extent);  // both are cut toward zero
  void widenRange();                                                      // in x and y, by half the larger width

  // Gives the new entity its symbology and hands it over; null is no failure.
  [[nodiscard]] Status complete(std::unique_ptr<KyDbEntity> entity, std::unique_ptr<KyDbObject>& object) const;
};

inline KyGePoint3d wholeUors(const KyGePoint3d& point) {
  return {std::trunc(point.x), std::trunc(point.y), std::trunc(point.z)};
}

// Takes a thickness along the normal to that side, and back.
inline double upwardThickness(double thickness, const KyGeVector3d& normal) {
  return facesAway(normal) ? -thickness : thickness;
}

// That of the plane in which a fill lies in 3D: its pattern can have one of its own. Only a solid fill, which has no
// direction, takes the side of the outline.
KyGeVector3d fillNormal(const MsAreaFill& fill, const KyGeVector3d& outlineNormal);
