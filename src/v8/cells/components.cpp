/*
 * Makes and names the blocks that cells and shared cell definitions become, converts components
 * into them, and on the way back fills elements from entities. For an import, convert and post
 * both end in take, which gathers the ids of what was made in m_drawn; applyDrawOrder hands that
 * list on, so it has to come last. A definition among the components takes another path: it gets a
 * block of its own and a reference in the block that is being filled. For an export, fillComponent
 * leaves a null pointer wherever nothing usable came of the entity.
 */
#include "v8/cells/components.h"

#include "common/blocks/cell_contents.h"
#include "common/blocks/shared_cells.h"
#include "common/drawing/entity_filters.h"
#include "common/drawing/entity_order.h"
#include "common/drawing/import_frame.h"
#include "common/drawing/symbol_tables.h"
#include "common/fills/hatch_setup.h"
#include "core/session/losses.h"
#include "core/session/posting.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/cells/cell.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimension/dimension.h"
#include "v8/file/database.h"

namespace {

// Only the start is compared, so a hatch cell counts whatever pattern name follows the prefix, as
// fromDwgHatch puts it together.
bool isAnonymous(const KyString& name) {
  return name.isEmpty() || name.startsWith(L"*") || name.startsWith(kHatchCellName);  // as exports name cells
}

}  // namespace

KyDbOpened<KyDbBlockTableRecord> addBlock(const KyString& name, const KyString& description, MsDatabase& file,
                                          KyDbObjectId* existing) {
  using Added = KyDbOpened<KyDbBlockTableRecord>;
  // This way out does not look for a block of that name and leaves existing as it was, so the id
  // has to come from the returned block.
  if (isAnonymous(name)) {
    Added added = addUnnamedBlock();
    const Status status = added ? nameBlock(*added, name, description, file) : added.status();
    return failed(status) ? Added(status) : std::move(added);
  }
  const KyDbOpened<KyDbBlockTable> table = openBlockTable();
  if (!table) return Added(table.status());
  for (;;) {
    // The record is moved into the table's add, so each round needs a new one.
    auto record = std::make_unique<KyDbBlockTableRecord>();
    const KyString legal = file.legalizeBlockName(name, NameSide::Host);
    Status status = record->setName(legal);
    if (succeeded(status)) status = record->setComments(limitNameLength(description, NameSide::Host));
    if (failed(status)) return Added(status);
    Added added = table->add(std::move(record));
    // Success and every error but a duplicate name end the loop here. A further round counts on
    // legalizeBlockName to give another name than before.
    if (added || added.status() != Status::DuplicateRecordName) return added;
    // The lookup takes the legalized name, not the one passed in. The result then carries just the
    // status of the lookup and no open block.
    if (existing) return Added(table->getAt(legal, *existing));
  }
}

Status nameBlock(KyDbBlockTableRecord& block, const KyString& name, const KyString& description, MsDatabase& file) {
  if (Status status = block.setComments(limitNameLength(description, NameSide::Host)); failed(status)) return status;
  if (isAnonymous(name)) return nameAnonymously(block);
  // Starts as a duplicate so that the loop runs at least once. The block is there already, so only
  // its name is tried again.
  Status status = Status::DuplicateRecordName;
  while (status == Status::DuplicateRecordName) status = block.setName(file.legalizeBlockName(name, NameSide::Host));
  return status;
}

// ---- Into a block.

Status MsComponentImport::convert(MsElement& component, bool isByBlock) {
  // Such a reference bypasses take: it is not in m_drawn, and inheritFromOwner sees to its layer.
  if (MsSharedCellDef* definition = MsSharedCellDef::cast(&component)) return convertDefinition(*definition, isByBlock);
  KyDbObjectIdArray made;
  const MsPostTarget place{&m_block, &m_file, &m_matrix};
  const Status status = convertElement(component, place, made);
  return failed(status) ? status : take(component, made);
}

Status MsComponentImport::post(MsElement& component, std::unique_ptr<KyDbEntity> entity) {
  KyDbObjectIdArray made;
  const MsPostTarget place{&m_block, &m_file, &m_matrix};
  const Status status = postConvertedEntity(&component, std::move(entity), place, made);
  return failed(status) ? status : take(component, made);
}

Status MsComponentImport::take(const MsElement& component, const KyDbObjectIdArray& made) {
  m_drawn.append(made);
  // Layer zero is what makes an entity in a block follow the layer of the reference. Components of
  // a cell keep the layer they were converted with.
  if (m_owner != Owner::Definition || component.getLevelId() != v8::kDefaultLevel) return Status::Ok;
  for (const KyDbObjectId id : made) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Write);
    if (Status status = entity ? entity->setLayer(m_file.getLayerZeroId()) : entity.status(); failed(status))
      return status;
  }
  return Status::Ok;
}

void MsComponentImport::applyDrawOrder() { setDrawOrder(m_block, m_drawn); }

// Its block, and one reference to it at the origin of the design.
Status MsComponentImport::convertDefinition(MsSharedCellDef& definition, bool isByBlock) {
  if (definition.isEmpty() || !definition.nesting().fits()) return Status::Ok;
  KyDbObjectId block;
  // One return serves two cases: a failure passes on its error, while a refused place() returns
  // Ok, with the block made but no reference to it.
  if (Status status = definition.makeVariantBlock(definition.getSharedCellOverrides(), block);
      failed(status) || !definition.nesting().place()) {
    return status;
  }
  m_file.setDwgIdForElement(definition.getElementId(), block);
  // The matrix brings the reference into the space of the block. If the design origin converts to
  // 0,0 and the cell stands at 5,3, it lands at -5,-3, and the cell's own reference at 5,3 brings
  // it back to 0,0.
  auto placed = std::make_unique<KyDbBlockReference>(convertPointDgn2Dwg({}), block);
  if (Status status = placed->transformBy(m_matrix); failed(status)) return status;
  const KyDbOpened<KyDbBlockReference> reference = appendCountedEntityWithId(&m_block, std::move(placed));
  if (!reference) return reference.status();
  return inheritFromOwner(*reference, m_file.getLayerZeroId(), m_file.getByBlockLinetypeId(), isByBlock);
}

// Turns a failure that need not end the import into Ok, so that a loop over components can return
// on failed() and still pass over a bad one.
Status goOnAfterComponent(Status status) {
  if (succeeded(status) || endsImport(status)) return status;
  recordLoss(MsLoss::LostComponent);
  return Status::Ok;
}

// ---- From entities.

namespace {

Status fill(MsElement& component, const KyDbEntity& entity, const KyGeMatrix3d* matrix, bool& handled) {
  if (!matrix) return component.fromDwgEntity(&entity, handled);
  const std::unique_ptr<KyDbEntity> copy = looseCopy(entity);
  if (Status status = copy->transformBy(*matrix); failed(status)) return status;
  if (MsCell* cell = MsCell::cast(&component)) return cell->fromDwgCopy(*copy, entity, *matrix, handled);
  if (auto* dimension = dynamic_cast<MsDimension*>(&component))
    return dimension->fromDwgCopy(*copy, entity, *matrix, handled);
  return component.fromDwgEntity(copy.get(), handled);
}

}  // namespace

Status fillComponent(std::unique_ptr<MsElement>& component, const KyDbEntity& entity, const KyGeMatrix3d* matrix) {
  bool handled = false;
  // A null component and an attachment give Ok with handled still false, and so end as null.
  // Callers must test the pointer as well as the status.
  const Status status = component && !isAttachment(*component) ? fill(*component, entity, matrix, handled) : Status::Ok;
  if (failed(status) || !handled) component.reset();
  return status;
}

bool isAttachment(const MsElement& element) {
  return element.getType() == dgntype::kReference || element.getType() == dgntype::kRasterFrame;
}
