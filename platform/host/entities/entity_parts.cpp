/*
 * Copies entities through a matrix and handles lists of parts for exploding, drawing and
 * measuring. appendMovedCopy first lets a plain copy take the matrix; on refusal a curve is
 * rebuilt as an ellipse or a polyline of points, and another entity is exploded so that its parts
 * go through the same steps. The other public functions work on parts that already exist, and
 * nothing is kept between calls.
 */
#include "platform/host/entities/entity_parts.h"

#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"

namespace {

// An affine picture of a circle or an ellipse, from the pictures of two perpendicular radii and two parameters.
std::unique_ptr<KyDbEntity> ellipseThrough(const KyGePoint3d& center, const KyGeVector3d& p, const KyGeVector3d& q,
                                           double start, double end) {
  // After the matrix, p and q need not be perpendicular. This angle turns them into the real axes,
  // the longer one as major: for p = (1, 0) and q = (0, 2) it is half of atan2(0, -3), a quarter
  // turn, so major becomes q.
  double turn = 0.5 * std::atan2(2.0 * p.dotProduct(q), p.dotProduct(p) - q.dotProduct(q));
  KyGeVector3d major = p * std::cos(turn) + q * std::sin(turn);
  KyGeVector3d minor = q * std::cos(turn) - p * std::sin(turn);
  KyGeVector3d normal = p.crossProduct(q).normal();
  // A matrix that squashes the curve to a line leaves no normal; the null result sends
  // appendMovedCopy on to movedPoints.
  if (normal.isZeroLength() || major.isZeroLength()) return nullptr;
  // start and end count from p, but the ellipse counts from its major axis, so the point at the
  // old parameter is found first and its angle measured.
  auto polarAngle = [&](double parameter) {
    return major.angleTo(p * std::cos(parameter) + q * std::sin(parameter), normal);
  };
  auto ellipse = std::make_unique<KyDbEllipse>();
  constexpr double kFullTurnSlack = 1e-7;  // radians
  bool isFull = end - start > kTwoPi - kFullTurnSlack;
  // Rounding can make the ratio of a circle slightly more than 1, hence the limit.
  Status status = ellipse->set(center, normal, major, std::min(minor.length() / major.length(), 1.0),
                               isFull ? 0.0 : polarAngle(start), isFull ? kTwoPi : polarAngle(end));
  return succeeded(status) ? std::move(ellipse) : nullptr;
}

std::unique_ptr<KyDbEntity> movedRoundCurve(const KyDbCurve& curve, const KyGeMatrix3d& matrix) {
  KyGePoint3d center;
  KyGeVector3d first, second;
  if (auto* circle = KyDbCircle::cast(&curve)) {
    center = circle->center();
    first = circle->normal().perpendicularVector() * circle->radius();
    // second must lie a quarter turn after first about the normal; the other order would run the
    // parameters backwards.
    second = circle->normal().crossProduct(first);
  } else if (auto* arc = KyDbArc::cast(&curve)) {
    center = arc->center();
    first = arc->normal().perpendicularVector() * arc->radius();
    second = arc->normal().crossProduct(first);
  } else if (auto* ellipse = KyDbEllipse::cast(&curve)) {
    center = ellipse->center();
    first = ellipse->majorAxis();
    second = ellipse->minorAxis();
  } else {
    return nullptr;
  }
  double start = 0.0, end = kTwoPi;
  if (failed(curve.startParam(start)) || failed(curve.endParam(end))) return nullptr;
  return ellipseThrough(center.transformBy(matrix), first.transformBy(matrix), second.transformBy(matrix), start, end);
}

std::unique_ptr<KyDbEntity> movedPoints(const KyDbCurve& curve, const KyGeMatrix3d& matrix) {
  std::vector<KyGePoint3d> points;
  curve.strokePoints(points);
  if (points.size() < 2) return nullptr;
  for (KyGePoint3d& point : points) point.transformBy(matrix);
  bool isClosed = curve.isClosed();
  // The closed flag already brings the line back to the start; a repeated last point would add a
  // piece of no length.
  if (isClosed && points.front().isEqualTo(points.back())) points.pop_back();
  return std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, points, isClosed);
}

}  // namespace

void appendMovedCopy(const KyDbEntity& entity, const KyGeMatrix3d& matrix, EntityList& parts) {
  std::unique_ptr<KyDbObject> copy = entity.copy();
  if (succeeded(static_cast<KyDbEntity&>(*copy).transformBy(matrix))) {
    parts.push_back(std::move(copy));
    return;
  }
  if (auto* curve = KyDbCurve::cast(&entity)) {
    std::unique_ptr<KyDbEntity> moved = movedRoundCurve(*curve, matrix);
    if (!moved) moved = movedPoints(*curve, matrix);
    if (!moved) return;
    moved->setPropertiesFrom(entity);
    parts.push_back(std::move(moved));
    return;
  }
  EntityList inner;
  if (failed(entity.explode(inner))) return;
  for (const std::unique_ptr<KyDbObject>& part : inner)
    if (auto* partEntity = KyDbEntity::cast(part.get())) appendMovedCopy(*partEntity, matrix, parts);
}

void resolveByBlock(KyDbEntity& part, const KyDbEntity& owner) {
  KyDbDatabase* database = owner.layer().database();  // a copy is in none itself
  if (part.color().isByBlock()) part.setColor(owner.color());
  if (part.lineWeight() == lineweight::kByBlock) (void)part.setLineWeight(owner.lineWeight());
  if (part.transparency().method() == TransparencyMethod::ByBlock) part.setTransparency(owner.transparency());
  // Linetype and layer are compared with ids of the database, so without one they stay; color,
  // line weight and transparency are settled above.
  if (!database) return;
  if (part.linetype() == database->byBlockLinetypeId()) (void)part.setLinetype(owner.linetype());
  if (part.layer().isNull() || part.layer() == database->layerZeroId()) (void)part.setLayer(owner.layer());
}

// Stops at the first part for which nested() returns true and hands that on.
bool drawParts(const EntityList& parts, KyGiWorldDraw* draw) {
  for (const std::unique_ptr<KyDbObject>& part : parts)
    if (draw->geometry().nested(*part)) return true;
  return false;
}

Status extentsOfParts(const EntityList& parts, KyDbExtents& extents) {
  extents = KyDbExtents();
  for (const std::unique_ptr<KyDbObject>& part : parts) {
    KyDbExtents box;
    auto* entity = KyDbEntity::cast(part.get());
    if (entity && succeeded(entity->getGeomExtents(box))) extents.addExtents(box);
  }
  return extents.isEmpty() ? Status::NoExtents : Status::Ok;
}
