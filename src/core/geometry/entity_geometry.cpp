/*
 * Reduces host entities to plain points: the two ends of anything that is one straight segment,
 * and the outline of an image as a ring in the world. The other outline functions all start from
 * getImageOutline, which flattens the corners into the image's plane, splits self-crossings there
 * and lifts the ring back. They then project its points again for their own coordinates. Failures
 * are passed on as a status, so the outputs count only after success.
 */
#include "core/geometry/entity_geometry.h"

#include "core/geometry/geometry.h"
#include "core/geometry/polygon_clipper.h"
#include "core/values/units.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_polyline.h"

namespace {

constexpr double kUnboundedLength = 1e6;  // of a line without end

bool hasTwoVertices(const KyDbVertexPolyline& polyline) {
  int count = 0;
  // Stops at the third vertex, so a long polyline costs no full walk.
  for (auto it = polyline.vertexIterator(); !it->done() && count < 3; it->step()) ++count;
  return count == 2;
}

// The polyline when it is of the exact class and runs straight through its vertices.
template <class Polyline, class Type>
const Polyline* simplePolyline(const KyDbEntity* entity, Type simple) {
  // The class must match exactly: an entity of a derived class is refused, and the cast below
  // relies on this check.
  if (entity->isA() != Polyline::desc()) return nullptr;
  const auto* polyline = static_cast<const Polyline*>(entity);
  return polyline->polyType() == simple ? polyline : nullptr;
}

const KyDbVertexPolyline* twoVertexPolyline(const KyDbEntity* entity) {
  const KyDbVertexPolyline* polyline = simplePolyline<KyDb2dPolyline>(entity, Polyline2dType::Simple);
  if (!polyline) polyline = simplePolyline<KyDb3dPolyline>(entity, Polyline3dType::Simple);
  return polyline && hasTwoVertices(*polyline) ? polyline : nullptr;
}

KyGeVector3d planeNormal(const KyDbRasterImage& image) {
  KyGePoint3d origin;
  KyGeVector3d u, v;
  image.getOrientation(origin, u, v);
  // Both axes are brought to length 1 first, so the size of the image has no say in the zero test.
  // Axes that are parallel span no plane, and +z stands in.
  const KyGeVector3d normal = u.normal().crossProduct(v.normal());
  return normal.isZeroLength() ? KyGeVector3d::kUnitZ : normal.normal();
}

}  // namespace

bool isStraightLineEntity(const KyDbEntity* entity) {
  if (!entity) return false;
  if (entity->isA() == KyDbLine::desc()) return true;
  if (entity->isA() == KyDbPolyline::desc()) {
    const auto& polyline = static_cast<const KyDbPolyline&>(*entity);
    // This asks for bulges in the whole polyline, while getLinearEntityEndPoints looks at the type
    // of the first segment.
    return polyline.numVerts() == 2 && !polyline.hasBulges();
  }
  return twoVertexPolyline(entity) != nullptr;
}

Status getLinearEntityEndPoints(const KyDbEntity* entity, KyGePoint3d& start, KyGePoint3d& end) {
  if (!entity) return Status::MissingObject;
  const KyRxClass* kind = entity->isA();
  if (kind == KyDbLine::desc()) {
    const auto& line = static_cast<const KyDbLine&>(*entity);
    start = line.startPoint();
    end = line.endPoint();
    return Status::Ok;
  }
  if (kind == KyDbRay::desc() || kind == KyDbXline::desc()) {
    const auto& line = static_cast<const KyDbUnboundedLine&>(*entity);
    const KyGeVector3d length = line.unitDir() * kUnboundedLength;
    // A construction line is centred on its base point: through 0,0 along x it runs from -500000
    // to 500000. A ray from there runs from 0 to 1000000.
    start = kind == KyDbRay::desc() ? line.basePoint() : line.basePoint() - length / 2.0;
    end = start + length;
    return Status::Ok;
  }
  if (kind == KyDbPoint::desc()) {
    // A point counts as a line of no length, so callers must cope with equal ends.
    start = end = static_cast<const KyDbPoint&>(*entity).position();
    return Status::Ok;
  }
  if (kind == KyDbPolyline::desc()) {
    const auto& polyline = static_cast<const KyDbPolyline&>(*entity);
    if (polyline.numVerts() != 2 || polyline.segType(0) == SegmentType::Arc) return Status::InvalidInput;
    const Status status = polyline.getPointAt(0, start);
    return failed(status) ? status : polyline.getPointAt(1, end);
  }
  const KyDbVertexPolyline* polyline = twoVertexPolyline(entity);
  if (!polyline) return Status::InvalidInput;
  // The two vertices lie at parameters 0 and 1. If the first lookup fails, end is left as it was.
  const Status status = polyline->getPointAtParam(0.0, start);
  return failed(status) ? status : polyline->getPointAtParam(1.0, end);
}

Status getImageOutline(const KyDbEntity* image, std::vector<KyGePoint3d>& outline, KyGeVector3d& normal) {
  outline.clear();
  const KyDbRasterImage* raster = KyDbRasterImage::cast(image);
  if (!raster) return Status::InvalidInput;
  KyArray<KyGePoint3d> vertices;
  // An outline without vertices returns the status of the call itself, which may be Ok; outline is
  // then empty and normal untouched.
  if (Status status = raster->outline(vertices); failed(status) || vertices.isEmpty()) return status;
  normal = planeNormal(*raster);
  std::vector<KyGePoint2d> corners;
  if (Status status = wcsToEcsPoints2d(vertices.items(), corners, normal); failed(status)) return status;
  if (corners.size() > 1 && corners.front() == corners.back()) corners.pop_back();  // a ring closes itself
  MsPolygonClipper ring(corners);
  ring.splitSelfIntersections();
  // The flattened corners have lost their height along the normal. All lie in one plane, so the
  // dot product of the unit normal with any vertex gives it back: normal 0,0,1 and a vertex at z =
  // 5 give 5.
  return ecsToWcsPoints(ring.points(), outline, normal, normal.dotProduct(vertices[0].toVector()));
}

Status dwgImageOutline2d(const KyDbEntity* image, std::vector<KyGePoint2d>& outline) {
  outline.clear();
  std::vector<KyGePoint3d> points;
  KyGeVector3d normal;
  if (Status status = getImageOutline(image, points, normal); failed(status)) return status;
  for (const KyGePoint3d& point : points) outline.push_back(convertPoint3dTo2dDwg2Dgn(point, GlobalOrigin::Add));
  return Status::Ok;
}

Status dwgImageOutline3d(const KyDbEntity* image, std::vector<KyGePoint2d>& outline, KyGeVector3d& normal,
                         double& elevation) {
  std::vector<KyGePoint3d> points;
  if (Status status = getImageOutline(image, points, normal); failed(status)) return status;
  // An empty outline fails here, so points.front() below has a point to read.
  if (Status status = wcsToEcsPoints2d(points, outline, normal); failed(status)) return status;
  elevation = normal.dotProduct(points.front().toVector());
  for (KyGePoint2d& point : outline) point = convertPoint2dDwg2Dgn(point, GlobalOrigin::Add);
  return Status::Ok;
}

Status buildOutlinePolyline(const KyDbEntity* image, KyDbPolyline& polyline, bool inOwnPlane) {
  std::vector<KyGePoint3d> outline;
  KyGeVector3d normal;
  if (Status status = getImageOutline(image, outline, normal); failed(status)) return status;
  // The outline is projected onto the world's xy plane instead, and the elevation of the polyline
  // is left alone.
  if (!inOwnPlane) normal = KyGeVector3d::kUnitZ;
  polyline.setNormal(normal);
  if (inOwnPlane && !outline.empty()) polyline.setElevation(normal.dotProduct(outline[0].toVector()));
  std::vector<KyGePoint2d> corners;
  if (Status status = wcsToEcsPoints2d(outline, corners, normal); failed(status)) return status;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    // Two corners can fall together in the projection, as the ends of an edge along z do when the
    // outline is flattened. They get one vertex.
    if (i > 0 && !isNotEqualPoint2d(corners[i], corners[i - 1])) continue;
    if (Status status = polyline.addVertexAt(polyline.numVerts(), corners[i]); failed(status)) return status;
  }
  return polyline.setClosed(true);
}
