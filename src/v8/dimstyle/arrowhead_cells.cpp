/*
 * Exports the block of an arrowhead as a shared cell and recognizes such cells again on import. A
 * block that merely wraps a cell fitted to a terminator is unwrapped, and the cell inside is
 * exported with its width; another block goes out whole and gets a mark in its xdata. The mark has
 * the length of one arrow size in the units of the design. On import, findArrowSizeOfCell looks
 * for that mark, and isOwnArrowhead and scaleOfCellBlock rest on what it finds.
 */
#include "v8/dimstyle/arrowhead_cells.h"

#include "common/dimensions/arrowheads.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/dgn/element/element.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/file/model.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/cells/tag.h"
#include "v8/element/xdata.h"
#include "v8/element/xdata_linkage.h"
#include "v8/file/database.h"

namespace {

constexpr wchar_t kMark[] = L"Arrowhead";

struct FittedCell {
  KyDbObjectId block;
  std::optional<double> width;  // none for a cell without one
};

// The cell at the origin, a third of the arrow size high, and a tail behind it.
std::optional<FittedCell> findFittedCell(KyDbObjectId id) {
  const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
  // The order counts as well as the number: the reference to the cell comes first, the tail
  // second.
  if (!block || block->entityIds().size() != 2) return std::nullopt;
  const KyDbOpened<KyDbEntity> first(block->entityIds()[0], OpenMode::Read),
      second(block->entityIds()[1], OpenMode::Read);
  const auto* cell = KyDbBlockReference::cast(first.get());
  const auto* tail = KyDbLine::cast(second.get());
  if (!cell || !tail || cell->position() != KyGePoint3d::kOrigin || tail->startPoint() != KyGePoint3d::kOrigin ||
      tail->endPoint() != KyGePoint3d{-1.0, 0.0, 0.0}) {
    return std::nullopt;
  }
  KyDbExtents extents;
  if (failed(cell->getGeomExtents(extents))) return std::nullopt;
  constexpr double kHeight = 1.0 / 3.0, kRounding = 1e-3;  // a design counts the size of a cell in whole units
  const KyGeVector3d size = extents.maxPoint() - extents.minPoint();
  // Heights from about 0.3323 to 0.3343 pass, and so does a cell with no height, which could not
  // be scaled to a third.
  if (size.y >= kTiny && std::abs(size.y - kHeight) > kRounding) return std::nullopt;
  return FittedCell{cell->block(), size.x >= kTiny ? std::optional(size.x) : std::nullopt};
}

// Ok with a null definition means that there is nothing to place: the block is empty, or its
// export was incomplete. Callers have to test the definition as well as the status.
Status findOrExportCell(KyDbObjectId block, MsDatabase& file, MsSharedCellDef*& definition) {
  definition = nullptr;
  {
    const KyDbOpened<KyDbBlockTableRecord> record(block, OpenMode::Read);
    if (!record || record->newIterator()->done()) return record.status();
  }
  // An existing definition is taken first, so that a block used by several styles does not become
  // several cells.
  if ((definition = findSharedCellDefOfBlock(block, file))) return Status::Ok;
  const Status status = exportBlockIdAsSharedCellDef(block, definition);
  return status == Status::Incomplete ? (definition = nullptr, Status::Ok) : status;
}

void mark(MsSharedCellDef& definition, MsDatabase& file) {
  const std::uint64_t application = findOwnApplicationId(file);
  // A cell that has the mark keeps it as it is, so exporting the same block again adds no second
  // one.
  if (application == 0 || findArrowSizeOfCell(definition, file)) return;
  // findArrowSizeOfCell expects these three items next to each other and in this order.
  const std::vector<MsXDataValue> items{{xdatacode::kApplication, application},
                                        {xdatacode::kText, KyString(kMark)},
                                        {xdatacode::kReal, convertLengthDwg2Dgn(1.0)}};
  for (const MsXDataValue& item : items) definition.addXDataItem(item);
  // Without an element there is nothing to append the linkage to; the items then stand in the
  // definition alone.
  if (definition.getDgnElementId() == 0) return;
  EditElementHandle written(definition.getDgnElementId(), &file.getDgnFile()->GetDictionaryModel());
  appendXDataLinkage(written, items);
}

}  // namespace

Status exportArrowheadAsItIs(KyDbObjectId block, MsDatabase& file, MsSharedCellDef*& definition) {
  if (Status status = findOrExportCell(block, file, definition); failed(status)) return status;
  if (definition) mark(*definition, file);
  return Status::Ok;
}

Status exportArrowhead(KyDbObjectId block, MsDatabase& file, MsArrowheadCell& cell) {
  const std::optional<FittedCell> fitted = findFittedCell(block);
  // fittedWidth stays as the caller had it on this way.
  if (!fitted) return exportArrowheadAsItIs(block, file, cell.definition);
  cell.fittedWidth = fitted->width;
  // No mark here: the inner block is an ordinary cell, and on import it must not pass for an
  // arrowhead.
  return findOrExportCell(fitted->block, file, cell.definition);
}

std::optional<double> findArrowSizeOfCell(const MsSharedCellDef& definition, const MsDatabase& file) {
  const std::span<const MsXDataValue> items = definition.getXDataItems();
  // Written as i + 2 because size() - 2 would wrap round for fewer than two items.
  for (std::size_t i = 0; i + 2 < items.size(); ++i) {
    const auto* text = std::get_if<KyString>(&items[i + 1].value);
    const auto* size = std::get_if<double>(&items[i + 2].value);
    if (text && size && *text == kMark && *size > 0.0 && std::isfinite(*size) && opensOwnXData(items[i], file))
      return *size;
  }
  return std::nullopt;
}

bool isOwnArrowhead(const MsSharedCellDef& definition, const MsDatabase& file) {
  return findArrowheadName(definition.getName()) && findArrowSizeOfCell(definition, file);
}

double scaleOfCellBlock(const MsSharedCellDef& definition, const MsDatabase& file) {
  // The size is there whenever isOwnArrowhead holds, so it can be taken without a test. A mark
  // that converts to 2.5 drawing units gives 2.5; a cell without the mark or without an
  // arrowhead's name gives 1.
  return isOwnArrowhead(definition, file) ? convertLengthDgn2Dwg(*findArrowSizeOfCell(definition, file)) : 1.0;
}
