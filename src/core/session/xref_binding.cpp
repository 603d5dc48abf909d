#include <algorithm>

#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/reference_files.h"
#include "core/session/support_files.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/runtime/services.h"

namespace {

bool isXref(const KyDbBlockTableRecord& block) {
  return block.isFromExternalReference() || block.isFromOverlayReference();
}

// The ids, so that blocks can be opened for write and erased on the way.
Status listBlocks(const KyDbDatabase& drawing, std::vector<KyDbObjectId>& blocks) {
  KyDbOpened<KyDbBlockTable> table(drawing.symbolTableId(SymbolTable::Block), OpenMode::Read);
  if (!table) return table.status();
  for (auto it = table->newIterator(); !it->done(); it->step()) blocks.push_back(it->recordId());
  return Status::Ok;
}

// The drawing the user works on and what it references: bound into it, they would put it into itself.
std::vector<KyString> protectedPaths() {
  std::vector<KyString> paths;
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  KyDbDatabase* working = services ? services->workingDatabase() : nullptr;
  if (!working) return paths;
  paths.push_back(getDatabaseFileName(*working));
  std::vector<KyDbObjectId> blocks;
  (void)listBlocks(*working, blocks);  // without its blocks the drawing itself is still protected
  for (KyDbObjectId id : blocks) {
    KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
    if (block && !block->isLayout() && isXref(*block)) paths.push_back(findHostFile(block->path(), 1));
  }
  return paths;
}

KyDbObjectIdArray referencesOf(const KyDbBlockTableRecord& block) {
  KyDbObjectIdArray ids;
  if (failed(block.getBlockReferenceIds(ids))) ids.setLength(0);  // not referenced
  return ids;
}

bool isReferencedFrom(const KyDbDatabase& drawing, const KyDbObjectIdArray& references) {
  return std::any_of(references.begin(), references.end(), [&](KyDbObjectId id) {
    KyDbOpened<KyDbBlockReference> reference(id, OpenMode::Read);
    return reference && reference->database() == &drawing;
  });
}

KyString findFrom(const KyDbDatabase& drawing, const KyString& path) {
  KyString own;
  return resolveReferenceFilePath(path, path, succeeded(drawing.getFilename(own)) ? own : KyString(), HostSearch::Yes);
}

// What is bound has references of its own. One to a drawing that shows elsewhere was left out because it leads back
// there.
void tellLostReferences(const KyDbDatabase& root, const KyDbObjectIdArray& bound) {
  std::vector<const KyDbDatabase*> drawings{&root};
  FileSet shown;
  std::vector<std::pair<KyString, KyString>> unresolved;  // the path as it stands, and the file
  for (std::size_t i = 0; i < drawings.size(); ++i) {
    const KyDbDatabase& drawing = *drawings[i];
    if (KyString path; succeeded(drawing.getFilename(path))) shown.add(path);
    std::vector<KyDbObjectId> blocks(bound.begin(), bound.end());
    if (&drawing != &root && failed(listBlocks(drawing, blocks = {}))) continue;
    for (KyDbObjectId id : blocks) {
      const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
      if (!block || !isXref(*block) || !isReferencedFrom(drawing, referencesOf(*block))) continue;
      if (const KyDbDatabase* inner = block->xrefDatabase()) {
        if (!std::ranges::count(drawings, inner)) drawings.push_back(inner);
      } else if (&drawing != &root && !block->isUnloaded() && !block->isOverlay()) {
        unresolved.emplace_back(block->path(), findFrom(drawing, block->path()));
      }
    }
  }
  for (const auto& [path, found] : unresolved) {
    if (found.isEmpty() || !shown.contains(found))
      recordLossOnce(found.isEmpty() ? MsLoss::MissingReference : MsLoss::UnreadableReference, path);
  }
}

void eraseObject(KyDbObjectId id) {
  if (KyDbOpened<KyDbObject> object(id, OpenMode::Write); object) (void)object->erase();
}

}  // namespace

Status bindReferenceXrefs(KyDbDatabase& drawing, TransDirection direction) {
  std::vector<KyString> excluded;
  if (direction == TransDirection::Import) {
    excluded = protectedPaths();
  } else if (Status status = kydbResolveCurrentXRefs(&drawing); failed(status)) {
    return status;
  }

  std::vector<KyDbObjectId> blocks;
  if (Status status = listBlocks(drawing, blocks); failed(status)) return status;
  KyDbObjectIdArray bound;
  for (KyDbObjectId id : blocks) {
    KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
    if (!block) return block.status();
    if (!isXref(*block)) continue;
    KyDbObjectIdArray references = referencesOf(*block);
    if (!isReferencedFrom(drawing, references)) continue;
    KyString path;
    if (Status status = block->pathName(path); failed(status)) return status;
    if (std::none_of(excluded.begin(), excluded.end(),
                     [&](const KyString& other) { return isSameFile(other, path); })) {
      bound.append(id);
      continue;
    }
    block.close();
    for (KyDbObjectId reference : references) eraseObject(reference);
    eraseObject(id);
  }
  if (bound.isEmpty()) return Status::Ok;
  if (lacksNestedXrefs(drawing)) recordLoss(MsLoss::CutReferenceRing);
  if (direction == TransDirection::Export) tellLostReferences(drawing, bound);  // an import has told of them
  return bindXrefs(&drawing, bound);
}
