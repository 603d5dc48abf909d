#include "v8/cells/components.h"

#include "common/blocks/cell_contents.h"
#include "common/blocks/shared_cells.h"
#include "common/drawing/entity_filters.h"
#include "common/drawing/import_frame.h"
#include "core/session/losses.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/cells/cell.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/file/database.h"

KyDbOpened<KyDbBlockTableRecord> addBlock(KyDbObjectId blockTable, const KyString& name, const KyString& description,
                                          MsDatabase& file, KyDbObjectId* existing) {
  using Added = KyDbOpened<KyDbBlockTableRecord>;
  if (blockTable.isNull()) return Added(Status::NullObjectId);
  const KyDbOpened<KyDbBlockTable> table(blockTable, OpenMode::Write);
  if (!table) return Added(table.status());
  for (;;) {
    auto record = std::make_unique<KyDbBlockTableRecord>();
    const KyString legal = file.legalizeBlockName(name, NameSide::Host);
    Status status = record->setName(legal);
    if (succeeded(status)) status = record->setComments(limitNameLength(description, NameSide::Host));
    if (failed(status)) return Added(status);
    Added added = table->add(std::move(record));
    if (added || added.status() != Status::DuplicateRecordName) return added;
    if (existing) return Added(table->getAt(legal, *existing));
  }
}

// ---- Into a block.

bool MsComponentImport::goesToLayerZero(const MsElement& component) const {
  return m_owner == Owner::Definition && component.getLevelId() == v8::kDefaultLevel;
}

Status MsComponentImport::convert(MsElement& component, bool isByBlock) {
  if (MsSharedCellDef* definition = MsSharedCellDef::cast(&component)) return convertDefinition(*definition, isByBlock);
  MsDwgEntities entities;
  if (Status status = component.toDwgEntities(entities); failed(status)) return status;
  if (!entities.empty()) {
    for (const auto& entity : entities) {
      if (entity && goesToLayerZero(component)) (void)entity->setLayer(m_file.getLayerZeroId());  // a new one takes it
    }
    KyDbObjectIdArray ids;
    return postConvertedEntities(&component, entities, {&m_block, &m_file, false, m_blockTable, &m_matrix}, ids);
  }
  std::unique_ptr<KyDbObject> object;
  if (Status status = component.toDwgEntity(object); failed(status)) return status;
  const bool throughBlockTable = !object;
  if (throughBlockTable) {
    if (Status status = component.toDwgObject(m_blockTable, object); failed(status)) return status;
  }
  if (!object) return convertDirectly(component);
  if (!KyDbEntity::cast(object.get())) return Status::Ok;
  return post(component, std::unique_ptr<KyDbEntity>(static_cast<KyDbEntity*>(object.release())), throughBlockTable);
}

Status MsComponentImport::post(MsElement& component, std::unique_ptr<KyDbEntity> entity, bool throughBlockTable) {
  if (entity && goesToLayerZero(component)) (void)entity->setLayer(m_file.getLayerZeroId());  // a new one takes it
  KyDbObjectIdArray ids;
  const MsPostTarget target{&m_block, &m_file, throughBlockTable, m_blockTable, &m_matrix};
  return postConvertedEntity(&component, std::move(entity), target, ids);
}

// Elements that append what they make themselves.
Status MsComponentImport::convertDirectly(MsElement& component) {
  KyDbObjectIdArray ids;
  if (Status status = component.toDwgBlock(m_blockTable, m_block, ids); failed(status)) return status;
  if (ids.isEmpty()) {
    if (Status status = component.convertToDwg(m_block, ids); failed(status)) return status;
  }
  const bool moves = !m_matrix.isIdentity();
  if (!moves && !goesToLayerZero(component)) return Status::Ok;
  for (const KyDbObjectId id : ids) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Write);
    if (!entity) return entity.status();
    // What is refused stays as it was made.
    if (goesToLayerZero(component)) (void)entity->setLayer(m_file.getLayerZeroId());
    if (moves) (void)entity->transformBy(m_matrix);
  }
  return Status::Ok;
}

// Its block, and one reference to it at the origin of the design.
Status MsComponentImport::convertDefinition(MsSharedCellDef& definition, bool isByBlock) {
  if (definition.isEmpty() || !definition.nesting().fits()) return Status::Ok;
  KyDbObjectId block;
  if (Status status = definition.makeVariantBlock(m_blockTable, definition.getSharedCellOverrides(), block);
      failed(status) || !definition.nesting().place()) {
    return status;
  }
  m_file.setDwgIdForElement(definition.getElementId(), block);
  auto placed = std::make_unique<KyDbBlockReference>(convertPointDgn2Dwg({}), block);
  if (Status status = placed->transformBy(m_matrix); failed(status)) return status;
  const KyDbOpened<KyDbBlockReference> reference = appendCountedEntityWithId(&m_block, std::move(placed));
  if (!reference) return reference.status();
  return inheritFromOwner(*reference, m_file.getLayerZeroId(), m_file.getByBlockLinetypeId(), isByBlock);
}

Status goOnAfterComponent(Status status) {
  if (succeeded(status) || endsImport(status)) return status;
  recordLoss(MsLoss::LostComponent);
  return Status::Ok;
}

// ---- From entities.

Status forEachTextPart(KyDbEntity& entity, const std::function<Status(const KyDbEntity&)>& visit) {
  if (entity.isA() != KyDbMText::desc()) return visit(entity);
  std::vector<MsTextPart> parts;
  if (failed(explodeMTextColumns(static_cast<KyDbMText*>(&entity), parts))) return Status::Ok;
  for (const MsTextPart& part : parts) {
    if (Status status = visit(*part.entity); failed(status)) return status;
  }
  return Status::Ok;
}

namespace {

Status fill(MsElement& component, const KyDbEntity& entity, const KyGeMatrix3d* matrix, bool& handled) {
  if (!matrix) return component.fromDwgEntity(&entity, handled);
  const std::unique_ptr<KyDbEntity> copy(static_cast<KyDbEntity*>(entity.clone()));
  if (Status status = copy->transformBy(*matrix); failed(status)) return status;
  if (MsCell* cell = MsCell::cast(&component)) return cell->fromDwgCopy(*copy, entity, *matrix, handled);
  return component.fromDwgEntity(copy.get(), handled);  // the copy names the layer and linetype of the entity
}

}  // namespace

Status fillComponent(std::unique_ptr<MsElement>& component, const KyDbEntity& entity, const KyGeMatrix3d* matrix) {
  bool handled = false;
  const Status status = component && !isAttachment(*component) ? fill(*component, entity, matrix, handled) : Status::Ok;
  if (failed(status) || !handled) component.reset();
  return status;
}

bool isAttachment(const MsElement& element) {
  return element.getType() == dgntype::kReference || element.getType() == dgntype::kRasterFrame;
}
