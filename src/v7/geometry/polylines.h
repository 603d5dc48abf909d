// The host polylines that lines, line strings and shapes become, and the widths that both sides know.
#pragma once

#include "platform/host/entities/db_polyline.h"

class MsV7GrElement;

struct MsV7Widths {  // drawing units
  double start = 0.0;
  double end = 0.0;
  bool isVisible() const { return std::abs(start) > 1e-7 || std::abs(end) > 1e-7; }
};

// Of an element; none when it has neither.
std::optional<MsV7Widths> getDwgWidths(const MsV7GrElement& element);
void setDgnWidths(MsV7GrElement& element, const MsV7Widths& widths);
// Of a polyline: where its first segment starts and its last one ends. Vertex polylines have them only when they are
// one segment, all other entities none.
[[nodiscard]] Status getEntityWidths(const KyDbEntity& entity, MsV7Widths& widths);
// The world positions of all vertices of a polyline. Fitted ones, whose curve runs elsewhere, and other entities are
// not taken.
[[nodiscard]] Status getPolylineVertices(const KyDbEntity& entity, bool& taken, std::vector<KyGePoint3d>& points);

// Through the points, in the plane of the normal through the first one.
[[nodiscard]] Status createPolyline(const std::vector<KyGePoint3d>& points, KyGeVector3d normal,
                                    std::unique_ptr<KyDbPolyline>& polyline);
// One width for all, or widths that change evenly along the whole length.
[[nodiscard]] Status spreadWidths(const std::vector<KyGePoint3d>& points, const MsV7Widths& widths,
                                  KyDbPolyline& polyline);
