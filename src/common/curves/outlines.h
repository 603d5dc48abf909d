// The components of a complex chain or shape as one polyline. Each adds the vertices at which its segments start; where
// it ends is left to the next one.
#pragma once

#include <span>

#include "common/curves/arcs.h"
#include "common/curves/widths.h"

class KyDbPolyline;

class MsOutlineBuilder {
 public:
  explicit MsOutlineBuilder(KyDbPolyline& polyline) : m_polyline(polyline) {}  // which has its plane

  // Points are those of the drawing's world.
  [[nodiscard]] Status addVertex(const KyGePoint3d& point, const MsWidths& widths, double bulge = 0.0);
  [[nodiscard]] Status addVertices(std::span<const KyGePoint3d> points, const MsWidths& widths);  // all alike
  [[nodiscard]] Status addTaperedVertices(std::span<const KyGePoint3d> points, const MsWidths& widths);
  // A circular one. A full turn takes two vertices.
  [[nodiscard]] Status addArc(const MsArcGeometry& arc, const MsWidths& widths);
  // A vertex on the first one closes the outline; the polyline itself stays open.
  [[nodiscard]] Status close();

 private:
  KyDbPolyline& m_polyline;
};
