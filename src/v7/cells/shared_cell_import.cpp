// Shared cells in drawings: a definition becomes a block, an instance a reference to it. Components can take their
// level and symbology from the instance; such an instance gets a variant of the block.
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/scopes.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/cells/cell_placement.h"
#include "v7/cells/component_import.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"

namespace {

KyGeMatrix3d diagonalOf(const KyGeMatrix3d& matrix) {
  KyGeMatrix3d diagonal;
  for (int i = 0; i < 3; ++i) diagonal(i, i) = matrix(i, i);
  return diagonal.setTranslationPart(matrix.translationPart());
}

}  // namespace

KyGeMatrix3d MsV7SharedCellBase::getDwgTransform(const KyGePoint3d& origin) const {
  KyGeMatrix3d transform = getTransform();
  for (int column = 0; column < 3; ++column) {
    const KyGeVector3d axis{transform(0, column), transform(1, column), transform(2, column)};
    if (axis.length() < kTiny) {
      transform.setToIdentity();
      break;
    }
  }
  return transform.setTranslationPart(convertPointDgn2Dwg(origin).toVector());
}

// ---- Definitions.

Status MsV7SharedCellDef::toDwgSharedCell(KyDbObjectId, std::unique_ptr<KyDbObject>& record) {
  if (!currentV7Database()) return Status::Busy;
  if (!isEmpty()) record = std::make_unique<KyDbBlockTableRecord>();
  return Status::Ok;
}

Status MsV7SharedCellDef::applyColorAndConvert(KyDbObjectId blockTable, KyDbObject& record) {
  KyDbBlockTableRecord* block = KyDbBlockTableRecord::cast(&record);
  if (!block) return Status::MissingObject;
  if (blockTable.isNull()) return Status::NullObjectId;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;
  if (m_nesting.isOpen()) return Status::Ok;  // it contains itself

  const MsNestingScope inside(m_nesting);
  const MsGlobalOriginGuard ownCoordinates(KyGePoint3d::kOrigin);
  const std::uint16_t base = getViewIndependent() ? celloverride::kSymbology : 0;
  MsV7ComponentImport import(*this, *block, blockTable, *file);
  import.setTransform(getDwgTransform(KyGePoint3d::kOrigin));
  import.setSymbologyFlags(base | getSymbologyFlags());
  const Status status = import.convertChildrenToDwg();
  m_holdsTags = import.foundTags();
  return status;
}

Status MsV7SharedCellDef::findOrMakeBlock(KyDbObjectId blockTable, MsV7Database& file, KyDbObjectId& block) {
  if (file.getSharedCellBlockId(getDefinitionName(), block) || isEmpty()) return Status::Ok;
  const Status status = makeBlock(blockTable, file, 0, block);
  if (block.isNull()) return status;
  addElementCount(1);
  file.setSharedCellBlockId(getDefinitionName(), block);
  return status;
}

Status MsV7SharedCellDef::makeBlock(KyDbObjectId blockTable, MsV7Database& file, std::uint16_t flags,
                                    KyDbObjectId& block) {
  const auto added = addBlock(blockTable, file.makeV7Name(getDefinitionName(), MsV7Database::NameSide::Host));
  if (!added) return added.status();
  block = added->objectId();

  const MsV7SymbologyScope inherited(*this, flags);
  return applyColorAndConvert(blockTable, *added);
}

// ---- Instances.

Status MsV7SharedCell::toDwgSharedCell(KyDbObjectId blockTable, std::unique_ptr<KyDbObject>& result) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;
  KyGePoint3d origin;
  if (!getOrigin(origin)) return Status::Ok;
  if (!isComplex() && isReferenceBindMode()) return makeV7CellPoint(*this, origin, getTransform(), result);

  MsV7SharedCellDef* definition = file->findSharedCellDef(getDefinitionName());
  KyDbObjectId blockId;
  if (!definition) return recordLoss(MsLoss::UndefinedCell, getDefinitionName()), Status::Ok;
  if (!definition->nesting().fits()) return Status::Ok;
  if (Status status = definition->findOrMakeBlock(blockTable, *file, blockId); failed(status)) return status;
  if (blockId.isNull()) return Status::Ok;
  KyDbObjectId placedId = blockId;
  if (Status status = findVariantBlock(blockTable, *definition, *file, placedId); failed(status)) return status;
  if (!definition->nesting().place()) return Status::Ok;

  auto reference = std::make_unique<KyDbBlockReference>(convertPointDgn2Dwg(origin), placedId);
  const KyGeMatrix3d transform = getDwgTransform(origin);
  Status status = reference->setBlockTransform(transform);
  if (status == Status::InvalidInput) status = reference->setBlockTransform(diagonalOf(transform));  // skewed
  if (failed(status)) return status;
  if (Status colored = applyColor(*reference); failed(colored)) return colored;
  if (!isComplex() && definition->holdsTags()) {
    if (Status added = appendEmptyAttributes(blockId, *reference); failed(added)) return added;
  }
  result = std::move(reference);
  return applyToDwgEntity(result);
}

// Leaves the id alone when the components keep what they are.
Status MsV7SharedCell::findVariantBlock(KyDbObjectId blockTable, MsV7SharedCellDef& definition, MsV7Database& file,
                                        KyDbObjectId& block) const {
  const std::uint16_t key = variantKey(getSymbologyFlags(), m_flags);
  if (key == 0) return Status::Ok;
  KyString name;
  name.format(L"%s#$@%d", getDefinitionName().c_str(), static_cast<int>(key));
  const KyDbObjectId known = file.findBlockIdNoCase(name);
  if (!known.isNull()) return block = known, Status::Ok;

  const Status status = definition.makeBlock(blockTable, file, key, block);
  if (succeeded(status)) file.setBlockIdNoCase(name, block);
  return status;
}

Status MsV7SharedCell::finishDwgBlockReference(KyDbObjectId, KyDbObjectId id) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  KyDbOpened<KyDbObject> object(id, OpenMode::Read);
  if (!object) return object.status();
  const KyDbBlockReference* reference = KyDbBlockReference::cast(object.get());
  if (!reference) return Status::Ok;
  for (const KyDbObjectId attribute : reference->attributeIds()) file->addExportedId(attribute);
  object.close();
  return m_clip ? applyCellClip(*m_clip, id) : Status::Ok;
}
