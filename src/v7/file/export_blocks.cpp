// Blocks become shared cell definitions; the figure that marks points becomes one too.
#include <algorithm>

#include "core/entity_filters.h"
#include "core/trans_context.h"
#include "platform/host/db_database.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"
#include "v7/file/export.h"

namespace {

struct Block {
  KyDbObjectId id;
  KyString name;
};

// Only the id and the name are kept, so no record stays open while the names are chosen. Dependent
// blocks are left out, and one record that cannot be opened ends the whole collection.
Status collectBlocks(const KyDbDatabase& drawing, std::vector<Block>& blocks) {
  const KyDbOpened<KyDbBlockTable> table(drawing.symbolTableId(SymbolTable::Block), OpenMode::Read);
  if (!table) return table.status();
  for (auto it = table->newIterator(); !it->done(); it->step()) {
    if (checkUserBreak()) return Status::LimitReached;
    const KyDbOpened<KyDbBlockTableRecord> block(it->recordId(), OpenMode::Read);
    if (!block) return block.status();
    if (isExportableBlock(*block) && !block->isDependent()) blocks.push_back({it->recordId(), block->name()});
  }
  return Status::Ok;
}

}  // namespace

// The point cell takes its name from the same makeV7Name as the blocks, so the name that comes
// back is the one to record and not the literal.
Status exportPointSymbolToV7() {
  const KyDbDatabase* drawing = currentDwgDatabase();
  MsV7Database* file = currentV7Database();
  if (!drawing || !file) return Status::Busy;
  auto definition = std::make_unique<MsV7SharedCellDef>(file->is3D());
  const Status status = definition->buildPointDisplay(static_cast<std::uint16_t>(drawing->pdmode()), drawing->pdsize());
  if (failed(status)) return status;
  const KyString name = file->makeV7Name(L"POINT", MsV7Database::NameSide::V7);
  file->setPointCellName(name);
  definition->setDefinitionName(name);
  MsV7SharedCellDef::addToFile(*file, std::move(definition));
  file->model().getSettings()->setRange(drawing->extmin(), drawing->extmax());
  return Status::Ok;
}

Status exportBlocksToV7() {
  KyDbDatabase* drawing = currentDwgDatabase();
  MsV7Database* file = currentV7Database();
  if (!drawing || !file) return Status::InvalidInput;
  std::vector<Block> blocks;
  if (Status status = collectBlocks(*drawing, blocks); failed(status)) return status;

  // A cell name has six characters. The shortest names choose first, so that those that fit stay as they are.
  std::vector<Block*> byLength;
  // These pointers hold only as long as blocks does not grow. Sorting them leaves blocks itself in
  // the order of the table, which is the order in which the definitions are written below.
  for (Block& block : blocks) byLength.push_back(&block);
  // A stable sort keeps names of equal length in table order, so the same drawing gives the same
  // names. DOOR, with four letters, chooses before DOORFRAME with nine.
  std::ranges::stable_sort(byLength, {}, [](const Block* block) { return block->name.length(); });
  for (Block* block : byLength) block->name = file->makeV7Name(block->name, MsV7Database::NameSide::V7);

  for (const Block& block : blocks) {
    if (checkUserBreak()) return Status::LimitReached;
    if (file->getBlockElementId(block.id)) continue;  // made on the way, for a reference in another block
    const KyDbOpened<KyDbBlockTableRecord> record(block.id, OpenMode::Read);
    if (!record) return record.status();
    auto definition = std::make_unique<MsV7SharedCellDef>(file->is3D());
    bool handled = false;
    if (Status status = definition->fromDwgEntity(record.get(), handled); failed(status)) return status;
    // A block that was not handled is dropped with its definition and gets no element in the file;
    // the export goes on with the next.
    if (!handled) continue;
    definition->setDefinitionName(block.name);
    // The name has to be set before, since the definition is moved away here. The entry made for
    // the block is what the check at the top of the loop finds.
    file->setBlockElement(block.id, &MsV7SharedCellDef::addToFile(*file, std::move(definition)));
  }
  return Status::Ok;
}
