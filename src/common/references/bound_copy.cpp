/*
 * Saves a drawing into a temporary folder, reads that file into a second database and binds the
 * references there. In between, the paths of references, images and underlays are resolved as seen
 * from the source drawing, because relative ones would otherwise count from the temporary folder
 * when binding looks for the files. The first step that fails ends the work with its status.
 */
#include "common/references/bound_copy.h"

#include "core/session/options.h"
#include "core/session/reference_files.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_underlay.h"
#include "platform/system/paths.h"

MsBoundCopy::MsBoundCopy() = default;

MsBoundCopy::~MsBoundCopy() = default;

Status MsBoundCopy::make(KyDbDatabase& drawing) {
  m_folder.emplace();
  if (m_folder->path().isEmpty()) return Status::FileNotFound;
  const KyString source = getDatabaseFileName(drawing);
  const PathParts parts = splitPath(source);
  // The copy keeps the file name of the drawing, so plan.dwg stays plan.dwg in the new folder; a
  // drawing without a name gets a fixed one.
  const KyString path = m_folder->path() + (parts.name.isEmpty() ? KyString(L"KyDgn.tmp") : parts.fileName());
  if (Status status = drawing.saveAs(path); failed(status)) return status;
  m_copy = std::make_unique<KyDbDatabase>(KyDbDatabase::Contents::Empty);
  if (Status status = m_copy->readDwgFile(path); failed(status)) return status;
  if (Status status = fixCopyReferencePaths(*m_copy, source); failed(status)) return status;
  return bindReferenceXrefs(*m_copy, TransDirection::Export);
}

namespace {

KyString findFromSource(const KyString& path, const KyString& sourceFileName) {
  return resolveReferenceFilePath(path, path, sourceFileName, HostSearch::Yes);
}

Status fixReferencePaths(KyDbDatabase& copy, const KyString& sourceFileName) {
  const KyDbOpened<KyDbBlockTable> table(copy.symbolTableId(SymbolTable::Block), OpenMode::Read);
  if (!table) return table.status();
  for (auto it = table->newIterator(); !it->done(); it->step()) {
    KyDbOpened<KyDbBlockTableRecord> block(it->recordId(), OpenMode::Read);
    if (!block) return block.status();
    if (block->path().isEmpty() || copy.referencesTo(it->recordId()).empty()) continue;
    const KyString found = findFromSource(block->path(), sourceFileName);
    // A reference whose file is not found keeps its path, and the others are still mended.
    if (found.isEmpty()) continue;
    // The record is open for read here, so it is closed before it is opened again for write;
    // records that need no change are never opened for write.
    block.close();
    block = KyDbOpened<KyDbBlockTableRecord>(it->recordId(), OpenMode::Write);
    if (!block) return block.status();
    if (Status status = block->setPathName(found); failed(status)) return status;
  }
  return Status::Ok;
}

// An image or an underlay that cannot be loaded is exported by its name alone.
void load(KyDbRasterImageDef& image) { (void)image.loadImage(); }
void load(KyDbDgnDefinition& underlay) { (void)underlay.load({}); }

template <class Definition>
Status fixDefinitionPaths(KyDbObjectId dictionaryId, const KyString& sourceFileName) {
  // A drawing without this dictionary has no such definitions, which is no failure.
  if (dictionaryId.isNull()) return Status::Ok;
  const KyDbOpened<KyDbDictionary> dictionary(dictionaryId, OpenMode::Read);
  if (!dictionary) return dictionary.status();
  for (const KyDbDictionary::Entry& entry : dictionary->entries()) {
    const KyDbOpened<Definition> definition(entry.id, OpenMode::Write);
    if (!definition) continue;
    const KyString found = findFromSource(definition->sourceFileName(), sourceFileName);
    if (found.isEmpty()) continue;
    if (Status status = definition->setSourceFileName(found); failed(status)) return status;
    // Loading comes after the new path is set, so that it reads from there; its result does not
    // stop the loop.
    load(*definition);
  }
  return Status::Ok;
}

KyDbObjectId underlayDictionary(const KyDbDatabase& drawing) {
  const KyDbOpened<KyDbDictionary> named(drawing.namedObjectsId(), OpenMode::Read);
  KyDbObjectId id;
  // When the entry is missing the id stays null, which fixDefinitionPaths takes as nothing to do.
  if (named) (void)named->getAt(KyDbUnderlayDefinition::dictionaryKey(KyDbDgnDefinition::desc()), id);  // or null
  return id;
}

}  // namespace

Status fixCopyReferencePaths(KyDbDatabase& copy, const KyString& sourceFileName) {
  if (Status status = fixReferencePaths(copy, sourceFileName); failed(status)) return status;
  const Status status =
      fixDefinitionPaths<KyDbRasterImageDef>(KyDbRasterImageDef::imageDictionary(&copy), sourceFileName);
  return failed(status) ? status : fixDefinitionPaths<KyDbDgnDefinition>(underlayDictionary(copy), sourceFileName);
}
