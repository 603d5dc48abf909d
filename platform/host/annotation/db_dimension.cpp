/*
 * Keeps a dimension's graphics in a block and rebuilds them from its points and settings. When the
 * dimension closes, draw() fills a DimDrawing and the finished entities go into the block. Extents
 * and display both go through explode(), which copies the block's entities if others replaced them
 * and draws afresh otherwise. m_firstDrawn, the id of the first entity drawn into the block, tells
 * the two cases apart, and m_blockOwner keeps a copy from touching its source's block.
 */
#include "platform/host/annotation/db_dimension.h"

#include "platform/host/annotation/dim_drawing.h"
#include "platform/host/annotation/text_frame.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/entity_parts.h"
#include "platform/host/geometry/plane_move.h"

// The angle becomes a direction in the old plane, goes through the matrix and is measured again in
// the new plane. With the normal z and a quarter turn about it, 0 becomes pi/2.
double DimMove::turned(double angle) const {
  return angleInPlane(directionInPlane(oldNormal, angle).transformBy(matrix), newNormal);
}

KyGePoint3d KyDbDimension::textPosition() const {
  if (m_hasTextPosition) return m_textPosition;
  // Without a set position the whole dimension is laid out just to learn where its text lands.
  DimDrawing drawing(*this);
  draw(drawing);
  return drawing.toWorld(drawing.textPlace());
}

Status KyDbDimension::setTextPosition(const KyGePoint3d& position) {
  m_textPosition = position;
  m_hasTextPosition = true;
  return Status::Ok;
}

KyDbObjectId KyDbDimension::block() const { return m_block; }

Status KyDbDimension::transformBy(const KyGeMatrix3d& matrix) {
  PlaneMove plane(m_normal, matrix);
  // Refused before anything is changed, so that a failed call leaves the dimension as it was.
  if (plane.scale <= 0.0) return Status::CannotTransform;
  // Texts are read from the side of the normal: a mirror in the plane must not turn it over.
  DimMove move{matrix, m_normal, plane.normal, plane.scale};
  if (matrix.determinant() < 0.0 && plane.normal.dotProduct(m_normal) < 0.0) move.newNormal = -plane.normal;

  std::vector<KyGePoint3d*> points = definingPoints();
  for (KyGePoint3d* point : points) point->transformBy(matrix);
  m_textPosition.transformBy(matrix);
  if (m_textRotation != 0.0) m_textRotation = move.turned(m_textRotation);
  // Runs while m_normal still holds the old normal; move carries both, for angles that a class
  // keeps beside its points.
  moved(move);
  m_normal = move.newNormal;
  // Taken after the points have moved: with the normal z and a first point (3, 4, 5) it is 5.
  // definingPoints() must answer at least one point.
  m_elevation = m_normal.dotProduct(points.front()->toVector());
  // Clears m_firstDrawn, so the next closing redraws even a block that others had filled.
  drawAnew();
  return Status::Ok;
}

Status KyDbDimension::getGeomExtents(KyDbExtents& extents) const {
  EntityList parts;
  (void)explode(parts);  // always answers Ok
  return extentsOfParts(parts, extents);
}

std::vector<std::unique_ptr<KyDbEntity>> KyDbDimension::graphics() const {
  DimDrawing drawing(*this);
  draw(drawing);
  return drawing.finish();
}

Status KyDbDimension::explode(EntityList& parts) const {
  // The caller's list may already hold parts, which resolveByBlock below must not touch.
  std::size_t first = parts.size();
  if (isBlockReplaced()) {
    for (KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(m_block)->entityIds())
      if (auto* entity = kydbPeek<KyDbEntity>(id)) parts.push_back(entity->copy());
  } else {
    for (std::unique_ptr<KyDbEntity>& part : graphics()) parts.push_back(std::move(part));
  }
  for (std::size_t i = first; i < parts.size(); ++i) resolveByBlock(static_cast<KyDbEntity&>(*parts[i]), *this);
  return Status::Ok;
}

Status KyDbDimension::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(KyGePoint3d::kOrigin + m_normal * m_elevation, m_normal);
  kind = Planarity::Planar;
  return Status::Ok;
}

void KyDbDimension::planeMatrix(KyGeMatrix3d& matrix) const {
  matrix = KyGeMatrix3d::planeToWorld(m_normal).setTranslationPart(m_normal * m_elevation);
}

bool KyDbDimension::worldDraw(KyGiWorldDraw* draw) const {
  EntityList parts;
  (void)explode(parts);  // always answers Ok
  return drawParts(parts, draw);
}

void KyDbDimension::visitFields(KyDbFields& fields) {
  // Asked before the fields below can overwrite the ids that the answer depends on.
  const bool wasReplaced = isBlockReplaced();
  BaseClass::visitFields(fields);
  fields.field("style", m_style);
  visitProperties(fields);
  if (fields.present("textPosition", m_hasTextPosition)) {
    fields.field("textPosition", m_textPosition);
    m_hasTextPosition = true;
  }
  visitSettings(fields);
  fields.field("block", m_block);
  fields.field("blockOwner", m_blockOwner);
  fields.field("firstDrawn", m_firstDrawn);
  // The block's own id stands in for the lost one: it equals no entity in the block, so
  // isBlockReplaced() goes on answering true and closing() leaves the contents alone.
  if (wasReplaced && m_firstDrawn.isNull()) m_firstDrawn = m_block;  // in another drawing, where it never was
}

// True when the block is this dimension's, and no longer begins with what was drawn into it.
bool KyDbDimension::isBlockReplaced() const {
  auto* block = kydbPeek<KyDbBlockTableRecord>(m_block);
  if (!block || m_firstDrawn.isNull()) return false;
  // Compares just the first entity that can be peeked; what others append behind it does not count
  // as a replacement. A block with none left counts as replaced.
  for (KyDbObjectId id : block->entityIds())
    if (kydbPeek<KyDbEntity>(id)) return id != m_firstDrawn;
  return true;
}

void KyDbDimension::closing() {
  if (!isErased() && !isBlockReplaced()) refreshBlock();
}

void KyDbDimension::erased(bool isErased) {
  // A copy may still name its source's block until it is closed itself; erasing the copy must not
  // take that block along.
  if (m_blockOwner != objectId()) return;
  if (KyDbOpened<KyDbBlockTableRecord> block(m_block, OpenMode::Write, true); block)
    (void)block->erase(isErased);  // an unused block at worst
}

// While others have the block or its table open the graphics stay as they are; the next closing makes up for it.
void KyDbDimension::refreshBlock() {
  KyDbOpened<KyDbBlockTableRecord> block;
  if (m_blockOwner == objectId()) block = KyDbOpened<KyDbBlockTableRecord>(m_block, OpenMode::Write);
  if (block) {
    for (KyDbObjectId id : block->entityIds())
      if (KyDbOpened<KyDbEntity> old(id, OpenMode::Write); old) (void)old->erase();  // open for write: cannot fail
  } else {
    KyDbOpened<KyDbBlockTable> table(database()->symbolTableId(SymbolTable::Block), OpenMode::Write);
    if (!table) return;
    KyString name;
    // The empty name forces a first round. With handle 42 it tries "*D42", and if the table has
    // that, "*D43", until a name is free.
    for (std::uint64_t number = objectId().handle(); name.isEmpty() || table->has(name); ++number)
      name = KyString(L"*D" + std::to_wstring(number));
    auto record = std::make_unique<KyDbBlockTableRecord>();
    (void)record->setName(name);
    block = table->add(std::move(record));
    if (!block) return;
    m_block = block->objectId();
    m_blockOwner = objectId();
  }
  // Cleared first, so that the loop keeps the id of the first entity the block takes. If nothing
  // is drawn it stays null, and the block does not count as replaced.
  m_firstDrawn = KyDbObjectId();
  m_blockPosition = KyGePoint3d();  // in world coordinates
  for (std::unique_ptr<KyDbEntity>& part : graphics()) {
    KyDbOpened<KyDbEntity> entity = block->append(std::move(part));
    if (entity && m_firstDrawn.isNull()) m_firstDrawn = entity->objectId();
  }
}
