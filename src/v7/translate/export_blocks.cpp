// Blocks become shared cell definitions; the figure that marks points becomes one too.
#include <algorithm>
#include <unordered_set>

#include "common/drawing/entity_filters.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/cells/exported_blocks.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"
#include "v7/translate/export.h"

namespace {

// No user knows the name: of the host's arrowheads, what is bound, and what an import made of our hatches and of cells
// without a name.
bool isNamedByProgram(const KyString& name) {
  constexpr std::wstring_view kNames[] = {L"DWG H", L"AnonymousCell"};
  const KyString stem = name.left(name.view().find_last_not_of(L"0123456789") + 1);
  return name.startsWith(L"_") || isBoundName(name) || std::ranges::find(kNames, stem.view()) != std::end(kNames);
}

std::unordered_set<KyDbObjectId> placedBlocks(const KyDbDatabase& drawing) {
  std::unordered_set<KyDbObjectId> placed;
  const auto visit = [&](const KyDbBlockTableRecord& owner) {
    for (const KyDbObjectId id : owner.entityIds())
      if (const auto* reference = kydbPeek<KyDbBlockReference>(id)) placed.insert(reference->block());
    return Status::Ok;
  };
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, visit);  // what cannot be read places nothing
  return placed;
}

// Cell names have six characters. Those that fit choose first and stay as they are, then the longer ones that somebody
// sees, in the order of their age: a new block must not take the name that another one had in the last delivery.
Status nameBlocks(const KyDbDatabase& drawing, MsV7Database& file, std::vector<KyDbObjectId>& blocks) {
  const std::unordered_set<KyDbObjectId> placed = placedBlocks(drawing);
  enum class Turn : std::uint8_t { Fits, Shows, Hides };
  std::vector<std::pair<Turn, KyDbObjectId>> wishes;
  const KyDbOpened<KyDbBlockTable> table(drawing.symbolTableId(SymbolTable::Block), OpenMode::Read);
  if (!table) return table.status();
  for (auto it = table->newIterator(); !it->done(); it->step()) {
    if (checkUserBreak()) return Status::LimitReached;
    const KyDbOpened<KyDbBlockTableRecord> block(it->recordId(), OpenMode::Read);
    if (!block) return block.status();
    if (!isExportableBlock(*block) || block->isDependent()) continue;
    blocks.push_back(it->recordId());
    const bool fits = block->name().length() <= MsV7Database::kCellNameLetters, shows = placed.contains(it->recordId());
    wishes.emplace_back(fits ? Turn::Fits : shows ? Turn::Shows : Turn::Hides, it->recordId());
  }
  std::ranges::stable_sort(wishes, {}, &std::pair<Turn, KyDbObjectId>::first);
  for (const auto& [turn, id] : wishes) {
    const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
    if (!block) continue;
    const KyString& name = file.cellNameOf(*block);
    const bool isChanged = !name.equalsNoCase(block->name()) && !MsV7Database::isAnonymousCellName(name);
    if (isChanged && !isNamedByProgram(block->name())) recordChangedName(MsLoss::ChangedBlock, block->name(), name);
  }
  return Status::Ok;
}

// After the blocks have their names: the user may have given one of them that of the figure.
Status exportPointSymbol() {
  const KyDbDatabase* drawing = currentDwgDatabase();
  MsV7Database* file = currentV7Database();
  if (!drawing || !file) return Status::Busy;
  auto definition = std::make_unique<MsV7SharedCellDef>(file->is3D());
  const Status status = definition->buildPointDisplay(static_cast<std::uint16_t>(drawing->pdmode()), drawing->pdsize());
  if (failed(status)) return status;
  KyString name = file->makeV7Name(MsV7SharedCellDef::kPointName, MsV7Database::NameSide::V7);
  if (!definition->isDot() && !definition->isDeleted()) {
    name = file->nextAnonymousCellName();  // it returns as a block, and in other drawings points look otherwise
  } else if (name != MsV7SharedCellDef::kPointName) {
    name = file->makeV7Name(MsV7SharedCellDef::kOtherPointName, MsV7Database::NameSide::V7);
  }
  definition->setDefinitionName(name);
  file->setPointCell(std::move(definition));
  return Status::Ok;
}

}  // namespace

Status exportBlocksToV7(bool isModelLayout) {
  KyDbDatabase* drawing = currentDwgDatabase();
  MsV7Database* file = currentV7Database();
  if (!drawing || !file) return Status::InvalidInput;
  std::optional<MsToldLossesScope> told;
  if (!isModelLayout) {  // the model's file has all blocks, and has told their losses
    told.emplace();
    file->conversionData<MsV7ExportedBlocks>().setLossesTold();
  }
  std::vector<KyDbObjectId> blocks;
  if (Status status = nameBlocks(*drawing, *file, blocks); failed(status)) return status;
  if (Status status = exportPointSymbol(); failed(status) || !isModelLayout) return status;  // a sheet places its own
  for (KyDbObjectId block : blocks) {
    if (checkUserBreak()) return Status::LimitReached;
    const Status status = MsV7ExportedBlocks::makeForAll(block, MsV7ExportedBlocks::Dependent::Wait, *file);
    if (failed(status)) return status;
  }
  return Status::Ok;
}

Status exportUnplacedBlocksToV7() {
  const KyDbDatabase* drawing = currentDwgDatabase();
  MsV7Database* file = currentV7Database();
  if (!drawing || !file) return Status::InvalidInput;
  return forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(*drawing, [&](const KyDbBlockTableRecord& block) {
    if (checkUserBreak()) return Status::LimitReached;
    if (!isExportableBlock(block) || block.isDependent()) return Status::Ok;
    return MsV7ExportedBlocks::makeForAll(block.objectId(), MsV7ExportedBlocks::Dependent::Make, *file);
  });
}
