// Shared cells in drawings: a definition becomes a block, an instance a reference to it. Components can take their
// level and symbology from the instance; such an instance gets a variant of the block.
#include "common/blocks/skewed_blocks.h"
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

// Keeps the turn and scale of the element but replaces its translation with the given origin,
// converted for the drawing. A single axis column shorter than kTiny would make the matrix
// singular, so the whole matrix then falls back to identity and the cell is placed unturned and
// unscaled.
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

Status MsV7SharedCellDef::fillBlock(MsV7Database& file, KyDbBlockTableRecord& block) {
  if (m_nesting.isOpen()) return Status::Ok;  // it contains itself

  const MsNestingScope inside(m_nesting);
  // Until the block is full the global origin is zero, so the children keep coordinates relative
  // to the cell. The place of an instance comes in later, through its reference.
  const MsGlobalOriginGuard ownCoordinates(KyGePoint3d::kOrigin);
  const std::uint16_t base = getViewIndependent() ? celloverride::kSymbology : 0;
  // The contents shrink here by the enlargement, and toDwgEntity multiplies it back into each
  // reference. With an enlargement of 10, a length of 50 becomes 5 in the block and 50 again where
  // it is placed. Changing one side alone would resize the cells.
  MsV7ComponentImport import(*this, block, file);
  import.setTransform(KyGeMatrix3d::scaling(1.0 / m_enlargement) * getDwgTransform(KyGePoint3d::kOrigin));
  import.setSymbologyFlags(base | getSymbologyFlags());
  const Status status = import.convertChildrenToDwg();
  // toDwgEntity asks for this through holdsTags to decide whether a reference needs attributes.
  m_holdsTags = import.foundTags();
  return status;
}

KyDbOpened<KyDbBlockTableRecord> MsV7SharedCellDef::addEmptyBlock(MsV7Database& file) const {
  if (m_isSplitPart || MsV7Database::isAnonymousCellName(getDefinitionName())) return addAnonymousBlock();
  return addBlock(file.makeV7Name(getDefinitionName(), MsV7Database::NameSide::Host));
}

Status MsV7SharedCellDef::findOrMakeBlock(MsV7Database& file, std::uint16_t flags, KyDbObjectId& block) {
  // An empty definition without a block gives Ok and leaves the id null, so callers have to test
  // the id as well as the status.
  if (file.conversionData<MsV7SharedCellBlocks>().getSharedCellBlockId(getDefinitionName(), flags, block) || isEmpty())
    return Status::Ok;
  const auto added = addEmptyBlock(file);
  if (!added) return added.status();
  block = added->objectId();
  addElementCount(1);
  // Stored before the block is filled: an instance of the same cell with the same flags, met among
  // the contents, then finds this block instead of adding another. Name and flags form the key
  // together, which is how variants stay apart.
  file.conversionData<MsV7SharedCellBlocks>().setSharedCellBlockId(getDefinitionName(), flags, block);

  const MsV7SymbologyScope inherited(*this, flags);
  return fillBlock(file, *added);
}

// ---- Instances.

Status MsV7SharedCell::toDwgEntity(std::unique_ptr<KyDbObject>& result) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;
  KyGePoint3d origin;
  if (!getOrigin(origin)) return Status::Ok;
  MsV7SharedCellDef* definition = findDefinition();
  // A drawing that hides its points makes a deleted definition of their figure.
  const bool isDot = definition ? definition->isDot() : MsV7SharedCellDef::isPointName(getDefinitionName());
  // Decided before a missing definition counts as a loss, because a dot can be known by its name
  // alone.
  const bool isPoint = isDot || (!isComplex() && isReferenceBindMode());
  if (isPoint) return makeV7CellPoint(*this, origin, getTransform(), result);

  // Ok with an empty result means that nothing is drawn for this instance and the import goes on.
  if (!definition) return recordLoss(MsLoss::UndefinedCell, getDefinitionName()), Status::Ok;
  if (!definition->nesting().fits()) return Status::Ok;
  KyDbObjectId block;
  const std::uint16_t flags = variantKey(getSymbologyFlags(), m_flags);
  if (Status status = definition->findOrMakeBlock(*file, flags, block); failed(status)) return status;
  if (block.isNull() || !definition->nesting().place()) return Status::Ok;

  auto reference = std::make_unique<KyDbBlockReference>(convertPointDgn2Dwg(origin), block);
  KyGeMatrix3d transform = getDwgTransform(origin) * KyGeMatrix3d::scaling(definition->getEnlargement());
  // The first column is the placed X axis, and its length is the scale in the plane: a quarter
  // turn with scale 2 gives the column (0, 2), so Z gets 2.
  if (!is3D()) transform(2, 2) = std::hypot(transform(0, 0), transform(1, 0));  // a flat design has no scale along Z
  Status status = reference->setBlockTransform(transform);
  // Only InvalidInput, the answer to a matrix that the reference does not take, leads to
  // MsSkewedBlocks. It gets the same matrix and a way to add empty blocks. Other failures are
  // returned below.
  if (status == Status::InvalidInput) {
    const auto add = [&] { return definition->addEmptyBlock(*file); };
    status = file->conversionData<MsSkewedBlocks>().place(transform, *file, add, *reference);
  }
  if (failed(status)) return status;
  if (Status colored = applyColor(*reference); failed(colored)) return colored;
  // Has to come after findOrMakeBlock, since the answer is known only once fillBlock has run.
  if (!isComplex() && definition->holdsTags()) {
    if (Status added = appendEmptyAttributes(block, *reference); failed(added)) return added;
  }
  if (Status looks = applySymbology(*reference); failed(looks)) return looks;
  result = std::move(reference);
  return Status::Ok;
}

Status MsV7SharedCell::finishDwgObject(KyDbObject& object) {
  if (Status status = MsV7GrElement::finishDwgObject(object); failed(status)) return status;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  KyDbBlockReference* reference = KyDbBlockReference::cast(&object);
  // A cell that was turned into a point is no reference and needs nothing more than the base class
  // did.
  if (!reference) return Status::Ok;
  for (const KyDbObjectId attribute : reference->attributeIds()) file->addImportedText(attribute);
  if (!m_clip) return Status::Ok;
  const MsV7SharedCellDef* definition = findDefinition();
  // The matrix of the reference contains the enlargement, so the clip has to take it into account
  // too.
  return applyCellClip(*m_clip, *reference, definition ? definition->getEnlargement() : 1.0);
}
