// Cells in drawings: a block with the components and a reference to it where the cell stands.
#include "common/blocks/alike_blocks.h"
#include "common/blocks/block_nesting.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/options.h"
#include "core/session/scopes.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/cells/cell.h"
#include "v7/cells/cell_placement.h"
#include "v7/cells/component_import.h"
#include "v7/file/database.h"
#include "v7/fills/hatch_base.h"
#include "v7/geometry/arc.h"

namespace {

// Has to run before the components are converted, or each would bring its own fill besides the
// common one.
void skipSolidFills(const MsV7Cell& cell) {
  for (std::size_t i = 0; i < cell.getChildCount(); ++i) {
    if (MsV7GrElement* component = MsV7GrElement::cast(cell.getChild(i))) component->setSkipSolidFills(true);
  }
}

// A mirror turned the direction of its arcs. Those that run forward in the symbol do so in every cell.
void runArcsForward(const MsV7Cell& cell) {
  for (std::size_t i = 0; i < cell.getChildCount(); ++i) {
    if (cell.getChild(i)->getType() != v7::type::kArc) continue;
    // The cast holds because findOrMakeBlock calls this for 2D cells only.
    auto& arc = static_cast<MsV7Arc2D&>(*cell.getChild(i));
    if (arc.getSweepAngle() >= 0.0) continue;
    // The start moves to the old end before the sweep changes its sign: start 90 with sweep -60
    // becomes start 30 with sweep 60, the same curve. In the other order the start would come out
    // as 150.
    arc.setStartAngle(arc.getStartAngle() + arc.getSweepAngle());
    arc.setSweepAngle(-arc.getSweepAngle());
  }
}

bool hasSolidFill(const MsV7Fills* fills) {
  return fills && std::any_of(fills->begin(), fills->end(), [](const auto& fill) { return fill->isSolidFill(); });
}

}  // namespace

KyGePoint3d MsV7Cell::getDwgOrigin() const {
  return m_is3D ? convertPointDgn2Dwg(m_origin) : convertPoint2dTo3dDgn2Dwg({m_origin.x, m_origin.y});
}

Status MsV7Cell::importAsPoint(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  std::unique_ptr<KyDbObject> made;
  // A 2D cell passes the identity, so its point keeps the normal along Z.
  if (Status status = makeV7CellPoint(*this, m_origin, m_is3D ? m_transform : KyGeMatrix3d(), made); failed(status)) {
    return status;
  }
  return postConvertedEntity(this, takeAs<KyDbEntity>(std::move(made)), {.block = &target, .file = file}, ids);
}

// Puts the components into a block, then a reference to it into the target, then attributes and
// fills. OLE frames and solid hatches are sorted out before bind mode is asked, so they do not
// shrink to points. An empty cell adds nothing and is no error.
Status MsV7Cell::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (m_isOleFrame) return toDwgOleFrame(target, ids);
  if (isSolidHatch()) return toDwgSolidHatch(target, ids);
  if (isReferenceBindMode()) return importAsPoint(target, ids);
  if (isEmpty()) return Status::Ok;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;

  // Holes and their solid are filled together, once for the whole cell.
  const bool isFilledTogether = isGroupedHoleCell() && hasSolidFill(getFirstComponentFills());
  if (isFilledTogether) skipSolidFills(*this);
  KyDbObjectId block;
  KyGeMatrix3d turn;
  std::vector<MsV7BlockAttribute> attributes;
  MsNesting nesting;
  // A cell that nests too deep is left out with Ok, before any block is made for it. The scope
  // below covers the components only and ends before the reference is placed.
  if (!nesting.fits()) return Status::Ok;
  {
    const MsNestingScope inside(nesting);
    if (Status status = findOrMakeBlock(*file, turn, block, attributes); failed(status)) return status;
  }
  if (!nesting.place()) return Status::Ok;

  auto placed = std::make_unique<KyDbBlockReference>(getDwgOrigin(), block);
  // The turn applies first, about the block's own origin, and the move second. With a quarter turn
  // and the cell at (10, 5), a block point (1, 0) goes to (0, 1) and lands at (10, 6).
  const KyGeMatrix3d toPlace = KyGeMatrix3d::translation(getDwgOrigin().toVector()) * turn;
  if (Status status = placed->setBlockTransform(toPlace); failed(status)) return status;
  if (Status status = applySymbology(*placed); failed(status)) return status;
  const KyDbOpened<KyDbBlockReference> reference = appendCountedEntityWithId(&target, std::move(placed));
  if (!reference) return reference.status();
  file->addObjectIdForElement(this, reference->objectId());
  ids.append(reference->objectId());
  // The attributes take their places from the reference's transform, so they come after it has
  // been set.
  for (const auto& [definition, value] : attributes) {
    if (Status status = appendAttribute(*definition, value, *reference); failed(status)) return status;
  }
  if (Status status = finishDwgObject(*reference); failed(status)) return status;

  if (isFilledTogether) {
    for (const auto& fill : *getFirstComponentFills()) {
      if (!fill->isSolidFill()) continue;
      fill->setOwner(this);  // whose outline has the holes
      const Status status = fill->toDwgHatch(target, ids, m_origin);
      // The fill goes back to the first component before the status is looked at, so a failure
      // leaves the owner right as well.
      fill->setOwner(cast(getChild(0)));
      if (failed(status)) return status;
    }
  }
  return createDwgHatches(target, ids, m_origin);
}

// The turn is that of the cell's reference to the block. The attributes are those of this cell: a block that is shared
// can have more definitions.
Status MsV7Cell::findOrMakeBlock(MsV7Database& file, KyGeMatrix3d& turn, KyDbObjectId& block,
                                 std::vector<MsV7BlockAttribute>& attributes) {
  // A new block is filled each time and only then compared with those of earlier cells, as the
  // comparison needs finished contents.
  const KyDbOpened<KyDbBlockTableRecord> made = addUnnamedBlock();
  if (!made) return made.status();

  if (!m_is3D && m_transform.determinant() < 0.0) runArcsForward(*this);
  // Kept so that the count can go back if the new block turns out to be a duplicate.
  const std::uint64_t posted = file.getPostedCount();
  {
    // Components are measured from the cell's origin while this lives: one at 1050 in a cell at
    // 1000 lies at 50. Equal cells in different places thus give equal blocks, and the reference
    // adds the origin again.
    const MsGlobalOriginGuard ownCoordinates(m_origin);
    MsV7ComponentImport import(*this, *made, file);
    import.setSymbologyFlags(getSymbologyFlags());
    if (Status status = import.convertChildrenToDwg(); failed(status)) {
      (void)eraseWithContents(*made);  // the import ends anyway
      return status;
    }
    if (!getCellImportOption()) attributes = import.takeAttributes();
  }
  // Others of this name need not be alike.
  const bool isAnonymous = m_name.isEmpty() || isNamedByExport();
  const KyString name = isAnonymous ? KyString() : m_name;
  // Gives back either the new block or an earlier one that is alike, and sets the turn that the
  // reference needs. An empty name goes in for anonymous cells.
  block = file.conversionData<MsBlocksOfCells>().findOrAdd(name, *made, m_transform, true, turn);
  // The reference will apply the turn to these definitions, so its inverse goes in first; the two
  // cancel out and the attributes stand where this cell has them.
  for (const MsV7BlockAttribute& attribute : attributes) (void)attribute.definition->transformBy(turn.inverse());
  if (block != made->objectId()) {
    // The new block is a duplicate. The ids of its objects must be forgotten before they are
    // erased, or the components would stay mapped to them.
    file.forgetObjectsOfComponents(*this);
    file.setPostedCount(posted);
    return eraseWithContents(*made);
  }
  return isAnonymous ? nameAnonymously(*made) : made->setName(file.makeV7Name(m_name, MsV7Database::NameSide::Host));
}
