// The host entities that line strings and shapes become or come from: their vertices and their widths.
#pragma once

#include "common/curves/widths.h"
#include "platform/host/entities/db_polyline.h"

class KyDbFilledCorners;
class KyDbSpline;

// Of a polyline: where its first segment starts and its last one ends. Vertex polylines have them when they are one
// segment or equally wide everywhere, all other entities none.
[[nodiscard]] Status getEntityWidths(const KyDbEntity& entity, MsWidths& widths);
// The world positions of all vertices of a polyline or a straight spline. Fitted ones, whose curve runs elsewhere, and
// other entities are not taken.
[[nodiscard]] Status getPolylineVertices(const KyDbEntity& entity, bool& taken, std::vector<KyGePoint3d>& points);
// The corners of a solid or trace as they go round; a solid whose last two are the same is a triangle.
[[nodiscard]] Status getFilledOutline(const KyDbFilledCorners& area, std::vector<KyGePoint3d>& points);
void closeOutline(std::vector<KyGePoint3d>& points);  // repeats the first point unless the last one does

// Through the points, in the plane of the normal through the first one.
[[nodiscard]] Status createPolyline(const std::vector<KyGePoint3d>& points, KyGeVector3d normal,
                                    std::unique_ptr<KyDbPolyline>& polyline);
// Through points that lie in no plane: a spline of degree 1.
std::unique_ptr<KyDbEntity> createStraightSpline(const std::vector<KyGePoint3d>& points);
bool isStraightSpline(const KyDbSpline& spline);  // which a design holds as a line string
// One width for all, or widths that change evenly along the whole length.
[[nodiscard]] Status spreadWidths(const std::vector<KyGePoint3d>& points, const MsWidths& widths,
                                  KyDbPolyline& polyline);
