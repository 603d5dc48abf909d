// Where two elements of a V7 file cross: lines, line strings, shapes, arcs and ellipses. All points are in UORs.
#pragma once

#include "v7/annotation/assoc_point.h"

class MsV7GrElement;

// For an element class that exists for 2D and for 3D points: calls visit with the element as what it is. False when it
// is no such element.
template <template <class> class Element, class Visit>
bool visitAs(const MsV7GrElement& element, Visit visit) {
  if (const auto* flat = dynamic_cast<const Element<KyGePoint2d>*>(&element)) return visit(*flat);
  const auto* spatial = dynamic_cast<const Element<KyGePoint3d>*>(&element);
  return spatial && visit(*spatial);
}

// From a vertex to the next one; of a line: from the start, or with any other index from its end.
bool getElementSegment(const MsV7GrElement& element, std::size_t index, KyGePoint3d& start, KyGePoint3d& end);

// The association point is one of the two kinds of intersections. It says which segments count, and which of several
// points. In a 3D file a line string and a line cross as they are seen along the normal.
bool intersectV7Elements(const MsV7GrElement& first, const MsV7GrElement& second, const MsV7AssocPoint& point,
                         const KyGeVector3d& normal, KyGePoint3d& place);
