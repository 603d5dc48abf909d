/*
 * Makes what stands for a cell in a drawing: a point in its stead, or the attributes of its block
 * reference. Attributes are placed by the reference's block transform, so that has to be set
 * beforehand.
 */
#include "v7/cells/cell_placement.h"

#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"

Status makeV7CellPoint(MsV7GrElement& element, const KyGePoint3d& origin, const KyGeMatrix3d& transform,
                       std::unique_ptr<KyDbObject>& point) {
  auto made = std::make_unique<KyDbPoint>(convertPointDgn2Dwg(origin));
  // The cell's own Z axis becomes the normal; an identity transform gives (0, 0, 1).
  const KyGeVector3d normal = KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(transform);
  if (Status status = made->setNormal(normal); failed(status)) return status;
  if (Status status = element.applySymbology(*made); failed(status)) return status;
  point = std::move(made);
  return Status::Ok;
}

Status appendAttribute(const KyDbAttributeDefinition& definition, const KyString& value,
                       KyDbBlockReference& reference) {
  if (definition.isConstant()) return Status::Ok;
  auto attribute = std::make_unique<KyDbAttribute>(KyGePoint3d(), value, definition.tag());
  Status status = attribute->setAttributeFromBlock(&definition, reference.blockTransform());
  if (succeeded(status)) status = reference.appendAttribute(attribute.get());
  // Ownership is given up only after the reference has accepted the attribute; on a failure the
  // pointer still deletes it.
  if (succeeded(status)) (void)attribute.release()->close();  // the reference's now; closing it cannot fail
  return status;
}

Status appendEmptyAttributes(KyDbObjectId blockId, KyDbBlockReference& reference) {
  const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
  if (!block) return block.status();
  for (const KyDbObjectId id : block->entityIds()) {
    const KyDbOpened<KyDbAttributeDefinition> definition(id, OpenMode::Read);
    // Whatever does not open as an attribute definition is passed over, while a failed append ends
    // the walk.
    if (Status status = definition ? appendAttribute(*definition, {}, reference) : Status::Ok; failed(status)) {
      return status;
    }
  }
  return Status::Ok;
}
