// What the geometry of single host entities comes down to: end points, outlines of images.
#pragma once

#include <vector>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/status.h"

class KyDbEntity;
class KyDbPolyline;

// A line, or a polyline that is one straight segment.
bool isStraightLineEntity(const KyDbEntity* entity);
// Of a line, ray, construction line, point or a polyline that is one straight segment.
[[nodiscard]] Status getLinearEntityEndPoints(const KyDbEntity* entity, KyGePoint3d& start, KyGePoint3d& end);

// The outline of a raster image or wipeout, without self-crossings, in the world.
[[nodiscard]] Status getImageOutline(const KyDbEntity* image, std::vector<KyGePoint3d>& outline, KyGeVector3d& normal);
[[nodiscard]] Status buildOutlinePolyline(const KyDbEntity* image, KyDbPolyline& polyline, bool inOwnPlane);

// ---- No conversion calls these. They give the outline in DGN coordinates.
[[nodiscard]] Status dwgImageOutline2d(const KyDbEntity* image, std::vector<KyGePoint2d>& outline);
[[nodiscard]] Status dwgImageOutline3d(const KyDbEntity* image, std::vector<KyGePoint2d>& outline, KyGeVector3d& normal,
                                       double& elevation);
