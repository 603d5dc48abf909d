/*
 * Refuses a target that is the same file as one the conversion reads. Designs are followed through
 * what they attach; drawings through their references, overlays and design underlays, each of
 * which leads into the walk through designs. Both walks use a list that grows while it is worked
 * through. They are skipped when the target does not exist yet, because a new file cannot be one
 * of the sources.
 */
#include "sources.h"

#include <algorithm>
#include <filesystem>
#include <list>

#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_underlay.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

// With the error code, a path that cannot be examined counts as absent instead of throwing.
bool exists(const std::string& path) {
  std::error_code missing;
  return std::filesystem::exists(path, missing);
}

// Beside the drawing first, as the conversion looks for it.
KyString findSource(const KyString& folder, const KyString& name) {
  return fileExists(folder + name) ? folder + name : name;
}

std::vector<std::string> referencesOf(const DesignFile& file) {
  KyArray<MsDgnReferenceRecord*> records;
  DGN(DGNGetReferenceFiles)(file.handle(), records);
  std::vector<std::string> paths;
  for (MsDgnReferenceRecord* listed : records) {
    // The module hands over plain pointers, and each record is freed here after its path is taken.
    const std::unique_ptr<MsDgnReferenceRecord> record(listed);
    paths.push_back(toLinuxPath(record->path));
  }
  return paths;
}

std::vector<std::string> referencesOf(const std::string& path) {
  try {
    return referencesOf(DesignFile(path));
  } catch (const Failure&) {  // missing, damaged or a drawing: the conversion tells what it cannot read
    return {};
  }
}

// Neither these designs nor those that they attach, however deep.
void requireNoDesign(const std::string& target, std::vector<std::string> paths) {
  // An index, because push_back may move the elements. Paths already listed are not added again,
  // so two designs that attach each other end the loop after both were seen.
  for (std::size_t i = 0; i < paths.size(); ++i) {
    requireNoSource(target, paths[i]);
    for (const std::string& next : referencesOf(paths[i]))
      if (std::ranges::find(paths, next) == paths.end()) paths.push_back(next);
  }
}

// The drawings that show in a drawing, however deep, and the designs under them.
class DrawingSources {
 public:
  DrawingSources(const std::string& target, const KyDbDatabase& drawing) : m_target(target), m_drawings{&drawing} {}

  void check() {
    for (std::size_t i = 0; i < m_drawings.size(); ++i) {
      KyString own;
      (void)m_drawings[i]->getFilename(own);  // it was read from one
      // Names in a drawing are looked for beside that drawing, not beside the first one.
      const PathParts place = splitPath(own);
      checkReferences(*m_drawings[i], place.folderPath());
      checkUnderlays(*m_drawings[i], place.folderPath());
    }
  }

 private:
  void checkReferences(const KyDbDatabase& drawing, const KyString& folder) {
    for (KyDbObjectId id : kydbPeek<KyDbBlockTable>(drawing.symbolTableId(SymbolTable::Block))->recordIds()) {
      const auto* block = kydbPeek<KyDbBlockTableRecord>(id);
      // Blocks without a path are the drawing's own and lead to no other file.
      if (!block || block->path().isEmpty()) continue;
      KyString path;
      if (const KyDbDatabase* attached = block->xrefDatabase()) {
        if (succeeded(attached->getFilename(path))) requireNoSource(m_target, toLinuxPath(path));
        // Drawings may refer to each other in a circle, so each database is listed once.
        if (std::ranges::find(m_drawings, attached) == m_drawings.end()) m_drawings.push_back(attached);
      } else {  // overlaid by a reference: not loaded with it, but exported with it
        readOverlay(findSource(folder, block->path()));
      }
    }
  }

  void readOverlay(const KyString& path) {
    const std::string file = toLinuxPath(path);
    if (!exists(file) || std::ranges::find(m_overlays, file) != m_overlays.end()) return;
    requireNoSource(m_target, file);
    // Noted before it is read, so that a file that cannot be read is not tried again either.
    m_overlays.push_back(file);
    KyDbDatabase& drawing = m_read.emplace_back(KyDbDatabase::Contents::Empty);
    if (succeeded(drawing.readDwgFile(path))) m_drawings.push_back(&drawing);
  }

  void checkUnderlays(const KyDbDatabase& drawing, const KyString& folder) {
    KyDbObjectId id;
    const auto* named = kydbPeek<KyDbDictionary>(drawing.namedObjectsId());
    // Without this dictionary the drawing has no design underlays.
    if (failed(named->getAt(KyDbUnderlayDefinition::dictionaryKey(KyDbDgnDefinition::desc()), id))) return;
    const auto* underlays = kydbPeek<KyDbDictionary>(id);
    for (const KyDbDictionary::Entry& entry : underlays ? underlays->entries() : std::vector<KyDbDictionary::Entry>())
      if (const auto* underlay = kydbPeek<KyDbUnderlayDefinition>(entry.id))
        requireNoDesign(m_target, {toLinuxPath(findSource(folder, underlay->sourceFileName()))});
  }

  const std::string& m_target;
  std::vector<const KyDbDatabase*> m_drawings;
  std::vector<std::string> m_overlays;
  // A list, since m_drawings holds pointers to its elements: they stay where they are when another
  // one is added, which a vector would not promise.
  std::list<KyDbDatabase> m_read;
};

}  // namespace

void requireNoSource(const std::string& target, const std::string& source) {
  std::error_code missing;
  // This compares the files themselves, not their names, so links to the same file are found too.
  // When either is missing the answer is false and nothing is refused.
  if (std::filesystem::equivalent(target, source, missing))
    refuseTarget(target, "the conversion reads this file and must not replace it");
}

void requireNoReference(const std::string& target, const DesignFile& file) {
  if (exists(target)) requireNoDesign(target, referencesOf(file));
}

void requireNoReference(const std::string& target, const KyDbDatabase& drawing) {
  if (exists(target)) DrawingSources(target, drawing).check();
}
