/*
 * Keeps a leader as a row of vertices and a plane, and turns it into plain entities: lines or a
 * spline, with an arrowhead at the first vertex. Drawing and extents both go through explode, so a
 * change there reaches them too. The annotation is held by id and looked up again on each call, so
 * its present place and width decide about the hook line and the line along a text. Sizes and
 * colors come from the dimension settings.
 */
#include "platform/host/annotation/db_leader.h"

#include "platform/host/annotation/text_frame.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/entities/entity_parts.h"
#include "platform/host/geometry/ge.h"

namespace {

// A scale of zero, or one too small to use, counts as 1.0, so the arrow and the gap do not shrink
// to nothing.
double scaleOf(const KyDbLeader& leader) {
  double scale = std::abs(leader.dimscale());
  return scale > 1e-9 ? scale : 1.0;
}

// What the annotation reads along, and how far; none for a block or a missing one.
struct Annotation {
  // A unit vector, so that dot products with it are lengths along the text.
  KyGeVector3d direction;
  KyGePoint3d start;
  double width = 0.0;
};
std::optional<Annotation> findAnnotation(KyDbObjectId id) {
  KyArray<KyGePoint3d> corners;
  if (auto* text = kydbPeek<KyDbMText>(id)) {
    (void)text->getBoundingPoints(corners);  // always has its four points
  } else if (auto* frame = kydbPeek<KyDbFcf>(id)) {
    (void)frame->getBoundingPoints(corners);  // as above
  } else {
    return std::nullopt;
  }
  // The first two corners are the top left and top right ones, so their difference runs the way
  // the text reads.
  KyGeVector3d across = corners[1] - corners[0];
  // A text without width gives no direction to normalize and counts as no annotation.
  if (across.isZeroLength()) return std::nullopt;
  return Annotation{across.normal(), corners[0], across.length()};
}

}  // namespace

bool KyDbLeader::appendVertex(const KyGePoint3d& point) {
  // Refuses a point equal to the last one only; setVertexAt makes no such check, so explode still
  // has to skip lines without length.
  if (!m_vertices.empty() && m_vertices.back().isEqualTo(point)) return false;
  m_vertices.push_back(point);
  return true;
}

bool KyDbLeader::setVertexAt(int index, const KyGePoint3d& point) {
  if (index < 0 || index >= numVertices()) return false;
  m_vertices[static_cast<std::size_t>(index)] = point;
  return true;
}

KyGePoint3d KyDbLeader::vertexAt(int index) const {
  return index < 0 || index >= numVertices() ? KyGePoint3d() : m_vertices[static_cast<std::size_t>(index)];
}

bool KyDbLeader::hasHookLine() const {
  std::optional<Annotation> annotation = findAnnotation(m_annotation);
  if (!annotation || numVertices() < 2 || m_isSpline) return false;
  constexpr double kNearlyLevel = 0.2617993877991494;  // 15 degrees: flatter lines reach the text by themselves
  // The angle lies between 0 and 180 degrees, and both ends are level: 10 and 170 degrees need no
  // hook line, 45 does.
  double angle = (m_vertices.back() - m_vertices[m_vertices.size() - 2]).angleTo(annotation->direction);
  return angle > kNearlyLevel && angle < kPi - kNearlyLevel;
}

Status KyDbLeader::attachAnnotation(KyDbObjectId id) {
  if (!id.isNull()) {
    auto* annotation = kydbPeek<KyDbEntity>(id);
    if (!annotation) return Status::MissingObject;
    // The annotation stores the leader's id as its reactor, so the leader must have one first.
    if (!isResident()) return Status::NotInDatabase;
    KyDbOpened<KyDbEntity> opened(id, OpenMode::Write);  // fails when the caller still has it open for write himself
    if (Status status = annotation->addReactorId(objectId()); failed(status)) return status;
  }
  // Set last: after any of the failures above the leader keeps its former annotation.
  m_annotation = id;
  return Status::Ok;
}

Status KyDbLeader::transformBy(const KyGeMatrix3d& matrix) {
  for (KyGePoint3d& vertex : m_vertices) vertex.transformBy(matrix);
  KyGePoint3d point = m_plane.pointOnPlane();
  KyGeVector3d x = directionInPlane(normal(), 0.0), y = normal().crossProduct(x);
  KyGeVector3d turned = x.transformBy(matrix).crossProduct(y.transformBy(matrix)).normal();
  // Mirroring within the plane reverses the cross product; turning it back keeps the normal on its
  // side. A half turn about an axis in the plane has a positive determinant, and there the normal
  // does turn over.
  if (turned.dotProduct(normal()) < 0.0 && matrix.determinant() < 0.0) turned = -turned;
  if (turned.isZeroLength()) return Status::CannotTransform;
  m_plane = KyGePlane(point.transformBy(matrix), turned);
  m_annotationOffset.transformBy(matrix);
  return Status::Ok;
}

Status KyDbLeader::getGeomExtents(KyDbExtents& extents) const {
  EntityList parts;
  (void)explode(parts);  // always answers Ok
  return extentsOfParts(parts, extents);
}

Status KyDbLeader::explode(EntityList& parts) const {
  if (numVertices() < 2) return Status::Ok;
  double scale = scaleOf(*this), arrowSize = std::abs(dimasz()) * scale;
  auto add = [&](std::unique_ptr<KyDbEntity> part) {
    part->setPropertiesFrom(*this);
    // ByBlock in the dimension settings means no choice of their own: the part keeps the color it
    // took from the leader. The same goes for the line weight.
    if (KyCmColor color = dimclrd(); !color.isByBlock()) part->setColor(color);
    if (std::int16_t weight = dimlwd(); weight != lineweight::kByBlock) (void)part->setLineWeight(weight);
    parts.push_back(std::move(part));
  };
  auto addLine = [&](const KyGePoint3d& from, const KyGePoint3d& to) {
    if (!from.isEqualTo(to)) add(std::make_unique<KyDbLine>(from, to));
  };

  std::vector<KyGePoint3d> points = m_vertices;
  if (std::optional<Annotation> annotation = findAnnotation(m_annotation)) {
    // The last vertex is where the text begins, or ends: a hook line comes in level, a text above the line stands on
    // it.
    double middle = (annotation->start - points.back()).dotProduct(annotation->direction) + 0.5 * annotation->width;
    // With the text starting 2 beyond the last vertex and 10 wide, the middle is at 7 and the line
    // goes on along the text. If the text ends at the vertex, its start is at -10 and its middle
    // at -5, so the line runs against the reading direction.
    KyGeVector3d towards = middle < 0.0 ? -annotation->direction : annotation->direction;
    // The hook goes in before the last vertex, which stays the end. For a vertex at x = 10, a text
    // to the right and an arrow size of 2, the hook starts at x = 8.
    if (hasHookLine()) points.insert(points.end() - 1, points.back() - towards * arrowSize);
    if (dimtad() == 1 && KyDbMText::cast(kydbPeek<KyDbEntity>(m_annotation)))
      points.push_back(points.back() + towards * (std::abs(dimgap()) * scale + annotation->width));
  }
  // Two points make a plain line even when the leader is a spline.
  if (m_isSpline && points.size() > 2) {
    add(std::make_unique<KyDbSpline>(points, 4, 0.0));
  } else {
    for (std::size_t i = 1; i < points.size(); ++i) addLine(points[i - 1], points[i]);
  }

  // Taken after the hook line is in: with just two vertices the arrow then follows the line that
  // is really drawn, from the tip to the start of the hook. It points outwards, towards the tip.
  KyGeVector3d direction = (points[0] - points[1]).normal();
  if (!m_hasArrowhead || arrowSize <= 1e-9 || direction.isZeroLength()) return Status::Ok;
  KyDbObjectId block = dimldrblk();
  // The leader's own arrow block comes first, then the first of two separate arrows or the common
  // one. If none leads to a block record, the filled triangle below is drawn.
  if (block.isNull()) block = dimsah() ? dimblk1() : dimblk();
  if (auto* record = kydbPeek<KyDbBlockTableRecord>(block)) {
    if (record->entityIds().empty()) return Status::Ok;  // "_NONE"
    auto insert = std::make_unique<KyDbBlockReference>(points[0], block);
    insert->setNormal(normal());
    insert->setRotation(angleInPlane(direction, normal()));
    insert->setScaleFactors({arrowSize, arrowSize, arrowSize});
    add(std::move(insert));
    return Status::Ok;
  }
  KyGePoint3d back = points[0] - direction * arrowSize;
  // Half the width is a sixth of the length, so an arrow 3 long is 1 wide. The solid takes four
  // corners, so the tip is given twice.
  KyGeVector3d half = normal().crossProduct(direction) * (arrowSize / 6.0);
  add(std::make_unique<KyDbSolid>(back + half, back - half, points[0], points[0]));
  return Status::Ok;
}

Status KyDbLeader::plane(KyGePlane& plane, Planarity& kind) const {
  plane = m_plane;
  kind = Planarity::Planar;
  return Status::Ok;
}

void KyDbLeader::planeMatrix(KyGeMatrix3d& matrix) const {
  matrix = planeMatrixThrough(normal(), m_plane.pointOnPlane());
}

bool KyDbLeader::worldDraw(KyGiWorldDraw* draw) const {
  EntityList parts;
  (void)explode(parts);  // always answers Ok
  return drawParts(parts, draw);
}

void KyDbLeader::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.field("style", m_style);
  visitProperties(fields);
  fields.list("vertices", m_vertices);
  KyGePoint3d point = m_plane.pointOnPlane();
  KyGeVector3d planeNormal = normal();
  fields.field("pointOnPlane", point);
  fields.field("normal", planeNormal);
  // The plane is stored as a point and a normal, so reading has to build it again from the two.
  if (fields.isReading()) m_plane = KyGePlane(point, planeNormal);
  fields.field("annotation", m_annotation);
  visitSettings(fields);
}
