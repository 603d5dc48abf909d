// Looks through a drawing before it is exported: how much of it can be carried over?
#include <optional>

#include "api/dgnio.h"
#include "common/drawing/entity_filters.h"
#include "core/session/guarded.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "v7/element/factories.h"
#include "v8/element/factories.h"

namespace {

enum class Level : std::uint8_t { Top, ExternalReference };

// The caller does not say which version will be written, so an entity counts as convertible when
// either version takes it.
bool isTaken(const KyDbEntity& entity) { return v7::takes(entity) || v8::takes(entity); }

// Only what is used counts, and not the blocks of dimensions.
[[nodiscard]] Status scanBlock(const KyDbBlockTableRecord& block, std::uint32_t flags,
                               std::optional<MsBlockScan>& part) {
  KyDbObjectIdArray references;
  Status status = block.getBlockReferenceIds(references);
  // A block that nothing refers to is an ordinary case, not a failure. Leaving part unset tells
  // the caller that the block has no say in the result.
  if (status == Status::NotReferenced) return Status::Ok;
  if (failed(status)) return status;
  // The names of dimension blocks begin with *D, as in *D12, and two characters are enough to tell
  // them.
  bool isDimension = block.name().left(2).equalsNoCase(L"*D");
  if (references.isEmpty() || block.name().isEmpty() || isDimension) return Status::Ok;
  return scanBlockForExport(&block, flags, isTaken, part.emplace());
}

// Paper without a size is not exported, and neither is the paper of an external reference.
[[nodiscard]] Status scanLayout(const KyDbBlockTableRecord& block, std::uint32_t flags, Level level,
                                std::optional<MsBlockScan>& part) {
  KyDbOpened<KyDbLayout> layout(block.layout(), OpenMode::Read);
  if (!layout) return layout.status();
  // Model space has no paper to test, so it is scanned at both levels, for the drawing itself and
  // for external references.
  if (!block.name().equalsNoCase(L"*Model_Space")) {
    double width = 0.0, height = 0.0;
    if (Status status = layout->getPaperSize(width, height); failed(status)) return status;
    if (level != Level::Top || width <= 0.0 || height <= 0.0) return Status::Ok;
  }
  return scanBlockForExport(&block, flags, isTaken, part.emplace());
}

using Scanned = std::unordered_set<const KyDbDatabase*>;  // references can lead to one drawing in many ways

[[nodiscard]] Status scanDrawingDatabase(const KyDbDatabase& drawing, std::uint32_t flags, Level level,
                                         Scanned& scanned, MsBlockScan& findings) {
  // The flags are worked out from the blocks of this drawing alone; the caller then merges them
  // like those of a single block.
  findings = MsBlockScan();
  bool someConverts = false, someSkipped = false;
  KyDbOpened<KyDbBlockTable> blocks(drawing.symbolTableId(SymbolTable::Block), OpenMode::Read);
  if (!blocks) return blocks.status();
  for (auto at = blocks->newIterator(); !at->done(); at->step()) {
    KyDbOpened<KyDbBlockTableRecord> block(at->id(), OpenMode::Read);
    if (!block) return block.status();

    std::optional<MsBlockScan> part;
    Status status = Status::Ok;
    if (block->isFromExternalReference() || block->isFromOverlayReference()) {
      // The two kinds of reference are switched on by separate flags, so a caller can count one
      // without the other.
      std::uint32_t wanted = block->isFromExternalReference() ? kScanExternalReferences : kScanDgnReferences;
      const KyDbDatabase* referenced = block->xrefDatabase();
      // The insert stands last, so a drawing is marked only when it really is going to be scanned.
      // It is marked before its own blocks are walked, which ends rings of references. A drawing
      // met again leaves part unset and adds nothing.
      if (referenced && flags & wanted && scanned.insert(referenced).second)
        status = scanDrawingDatabase(*referenced, flags, Level::ExternalReference, scanned, part.emplace());
    } else {
      status = block->isLayout() ? scanLayout(*block, flags, level, part) : scanBlock(*block, flags, part);
    }
    // One block or referenced drawing that fails ends the whole scan, since a partial result could
    // not be told from a full one.
    if (failed(status)) return status;

    if (!part || part->empty) continue;
    findings.empty = false;
    // A part that is not skipped entirely has something that converts. One block skipped whole and
    // one that converts whole set both flags, so the drawing ends up with allSkipped false and
    // someSkipped true.
    someConverts |= !part->allSkipped;
    someSkipped |= part->allSkipped || part->someSkipped;
  }
  findings.allSkipped = !findings.empty && !someConverts;
  findings.someSkipped = !findings.empty && someSkipped;
  return Status::Ok;
}

}  // namespace

Status DGNScanDwg(KyDbDatabase* drawing, std::uint32_t flags, DwgScanResult& result) {
  if (!drawing) return Status::InvalidInput;
  MsBlockScan findings;
  Scanned scanned;
  Status status = guarded([&] { return scanDrawingDatabase(*drawing, flags, Level::Top, scanned, findings); });
  // On failure the caller's result is left as it was.
  if (failed(status)) return status;
  // The order matters: a drawing with everything skipped has someSkipped set as well, so testing
  // that first would answer SomeConverts where nothing converts.
  result = findings.empty         ? DwgScanResult::NothingToExport
           : findings.allSkipped  ? DwgScanResult::NothingConverts
           : findings.someSkipped ? DwgScanResult::SomeConverts
                                  : DwgScanResult::AllConverts;
  return Status::Ok;
}
