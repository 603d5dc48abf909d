#include "v7/cells/cell_placement.h"

#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"

Status makeV7CellPoint(MsV7GrElement& element, const KyGePoint3d& origin, const KyGeMatrix3d& transform,
                       std::unique_ptr<KyDbObject>& point) {
  auto made = std::make_unique<KyDbPoint>(convertPointDgn2Dwg(origin));
  const KyGeVector3d normal = KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(transform);
  if (Status status = made->setNormal(normal); failed(status)) return status;
  point = std::move(made);
  return element.applyToDwgEntity(point);
}

Status appendBlockAttributes(KyDbObjectId blockId, KyDbBlockReference& reference, AttributeValues values) {
  const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
  if (!block) return block.status();
  if (!block->hasAttributeDefinitions()) return Status::Ok;
  for (const KyDbObjectId id : block->entityIds()) {
    const KyDbOpened<KyDbAttributeDefinition> definition(id, OpenMode::Read);
    if (!definition || definition->isConstant()) continue;  // constant ones show by themselves
    auto attribute = std::make_unique<KyDbAttribute>();
    Status status = attribute->setAttributeFromBlock(definition.get(), reference.blockTransform());
    if (!failed(status) && values == AttributeValues::OfDefinitions) {
      status = attribute->setTextString(definition->textString());
    }
    if (!failed(status)) status = reference.appendAttribute(attribute.get());
    if (failed(status)) return status;
    (void)attribute.release()->close();  // the reference's now; closing an open object cannot fail
  }
  return Status::Ok;
}
