/*
 * Binds the external references that show in a drawing into it, and erases those that would lead
 * back to the drawing being worked in or whose path lies in a given folder. The blocks that
 * findReferenceBlocks returns can be handed to bindReferenceXrefs, which passes over them. That
 * function sorts the remaining references first, erasing a ring at once and collecting the others,
 * and binds what it collected in one call at the end. The search for rings and the report of lost
 * references both walk the nested drawings through forEachShownReference.
 */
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

// The ids, so that records can be opened for write and erased on the way.
Status listRecords(const KyDbDatabase& drawing, SymbolTable kind, std::vector<KyDbObjectId>& records) {
  const KyDbOpened<KyDbSymbolTable> table(drawing.symbolTableId(kind), OpenMode::Read);
  if (!table) return table.status();
  // The ids are added to what the vector already holds, so a caller that reuses one must empty it
  // first.
  for (auto it = table->newIterator(); !it->done(); it->step()) records.push_back(it->recordId());
  return Status::Ok;
}

Status listBlocks(const KyDbDatabase& drawing, std::vector<KyDbObjectId>& blocks) {
  return listRecords(drawing, SymbolTable::Block, blocks);
}

// Empty without host services or a working drawing; bindReferenceXrefs then looks for no rings.
KyString workingFile() {
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  KyDbDatabase* working = services ? services->workingDatabase() : nullptr;
  return working ? getDatabaseFileName(*working) : KyString();
}

KyDbObjectIdArray referencesOf(const KyDbBlockTableRecord& block) {
  KyDbObjectIdArray ids;
  if (failed(block.getBlockReferenceIds(ids))) ids.setLength(0);  // not referenced
  return ids;
}

// An insert that lies in another drawing does not count, nor does one that cannot be opened.
bool isReferencedFrom(const KyDbDatabase& drawing, const KyDbObjectIdArray& references) {
  return std::any_of(references.begin(), references.end(), [&](KyDbObjectId id) {
    KyDbOpened<KyDbBlockReference> reference(id, OpenMode::Read);
    return reference && reference->database() == &drawing;
  });
}

// The search starts from the file of the drawing that holds the path, or from an empty name if
// that drawing has no file yet.
KyString findFrom(const KyDbDatabase& drawing, const KyString& path) {
  KyString own;
  return resolveReferenceFilePath(path, path, succeeded(drawing.getFilename(own)) ? own : KyString(), HostSearch::Yes);
}

// Visits the references of the root that are named, and those that show within them, with the drawing of each.
template <class Visit>
void forEachShownReference(const KyDbDatabase& root, std::vector<KyDbObjectId> blocks, Visit visit) {
  // The list is both the queue and the record of drawings already met, so a ring of references
  // ends the walk instead of repeating it. It grows inside the loop, hence the index rather than
  // an iterator.
  std::vector<const KyDbDatabase*> drawings{&root};
  for (std::size_t i = 0; i < drawings.size(); ++i) {
    const KyDbDatabase& drawing = *drawings[i];
    // Only the root uses the blocks that the caller chose. For a nested drawing the list is
    // emptied first, because listBlocks appends.
    if (&drawing != &root && failed(listBlocks(drawing, blocks = {}))) continue;
    for (KyDbObjectId id : blocks) {
      const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
      if (!block || !isXref(*block) || !isReferencedFrom(drawing, referencesOf(*block))) continue;
      // Unloaded references and overlays are passed over only below the root; the caller's own
      // blocks are visited even then.
      if (&drawing != &root && (block->isUnloaded() || block->isOverlay())) continue;
      const KyDbDatabase* inner = block->xrefDatabase();
      if (inner && !std::ranges::count(drawings, inner)) drawings.push_back(inner);
      visit(*block, drawing);
    }
  }
}

bool leadsTo(const KyString& file, const KyDbDatabase& root, KyDbObjectId reference) {
  bool leads = false;
  forEachShownReference(root, {reference}, [&](const KyDbBlockTableRecord& block, const KyDbDatabase& drawing) {
    // Files are compared after the search, not as paths are written, since two drawings can name
    // one file differently. Once a match is found, no further path is searched.
    leads = leads || isSameFile(findFrom(drawing, block.path()), file);
  });
  return leads;
}

// What is bound has references of its own. One to a drawing that shows elsewhere was left out because it leads back
// there.
void tellLostReferences(const KyDbDatabase& root, const KyDbObjectIdArray& bound) {
  FileSet shown;
  const auto addFileOf = [&](const KyDbDatabase& drawing) {
    if (KyString path; succeeded(drawing.getFilename(path))) shown.add(path);
  };
  addFileOf(root);
  // Judged only after the walk, because the drawing that accounts for a reference may be visited
  // later than the reference itself.
  std::vector<std::pair<KyString, KyString>> unresolved;  // the path as it stands, and the file
  forEachShownReference(root, {bound.begin(), bound.end()}, [&](const auto& block, const KyDbDatabase& drawing) {
    if (const KyDbDatabase* inner = block.xrefDatabase()) {
      addFileOf(*inner);
    } else if (&drawing != &root) {
      unresolved.emplace_back(block.path(), findFrom(drawing, block.path()));
    }
  });
  for (const auto& [path, found] : unresolved) {
    // If bound B refers back to the root A, the file found is A's, which is among the shown ones,
    // and nothing is told. A file that is found but shown nowhere is unreadable, and one that is
    // not found is missing.
    if (found.isEmpty() || !shown.contains(found))
      recordLossOnce(found.isEmpty() ? MsLoss::MissingReference : MsLoss::UnreadableReference, path);
  }
}

void eraseObject(KyDbObjectId id) {
  if (KyDbOpened<KyDbObject> object(id, OpenMode::Write); object) (void)object->erase();
}

// With its inserts, and with the symbols that it brought along.
void eraseReference(const KyDbDatabase& drawing, KyDbObjectId block, const KyDbObjectIdArray& inserts) {
  for (KyDbObjectId insert : inserts) eraseObject(insert);
  eraseObject(block);
  for (SymbolTable kind : {SymbolTable::Layer, SymbolTable::Linetype}) {
    std::vector<KyDbObjectId> records;
    (void)listRecords(drawing, kind, records);  // what stays is in nobody's way
    for (KyDbObjectId id : records) {
      const KyDbOpened<KyDbSymbolTableRecord> record(id, OpenMode::Write);
      // Layers and linetypes that belong to the drawing itself or to another reference stay.
      if (record && record->xrefBlock() == block) (void)record->erase();
    }
  }
}

}  // namespace

MsReferenceBlocks findReferenceBlocks(const KyDbDatabase& drawing) {
  std::vector<KyDbObjectId> blocks;
  (void)listBlocks(drawing, blocks);  // a drawing that cannot be read takes no references either
  std::erase_if(blocks, [](KyDbObjectId id) {
    const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
    return !block || !isXref(*block);
  });
  return {blocks.begin(), blocks.end()};
}

// An export resolves the references first and leaves the working name empty, so it erases none as
// a ring. An import takes them as they stand and compares them with the working file.
Status bindReferenceXrefs(KyDbDatabase& drawing, TransDirection direction, const MsReferenceBlocks& usersReferences) {
  KyString working;
  if (direction == TransDirection::Import) {
    working = workingFile();
  } else if (Status status = kydbResolveCurrentXRefs(&drawing); failed(status)) {
    return status;
  }

  std::vector<KyDbObjectId> blocks;
  if (Status status = listBlocks(drawing, blocks); failed(status)) return status;
  KyDbObjectIdArray bound;
  for (KyDbObjectId id : blocks) {
    if (usersReferences.contains(id)) continue;
    KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
    if (!block) return block.status();
    if (!isXref(*block)) continue;
    const KyDbObjectIdArray references = referencesOf(*block);
    // A reference without an insert in this drawing is neither bound nor erased.
    if (!isReferencedFrom(drawing, references)) continue;
    if (working.isEmpty() || !leadsTo(working, drawing, id)) {
      bound.append(id);
      continue;
    }
    recordLoss(MsLoss::SkippedReference, block->path());
    // The path is read before this, and the record must not be open for read when eraseReference
    // opens it for write.
    block.close();
    eraseReference(drawing, id, references);
  }
  if (bound.isEmpty()) return Status::Ok;
  if (lacksNestedXrefs(drawing)) recordLoss(MsLoss::CutReferenceRing);
  if (direction == TransDirection::Export) tellLostReferences(drawing, bound);  // an import has told of them
  return bindXrefs(&drawing, bound);
}

void eraseReferencesInto(KyDbDatabase& drawing, const KyString& folder) {
  for (KyDbObjectId id : findReferenceBlocks(drawing)) {
    KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
    // A plain comparison of the stored path's beginning: the folder "a/b" also matches "a/bc/d",
    // so a closing separator matters.
    if (!block || !block->path().startsWith(folder)) continue;
    const KyDbObjectIdArray inserts = referencesOf(*block);
    block.close();
    eraseReference(drawing, id, inserts);
  }
}
