#include "common/references/read_files.h"

#include <deque>
#include <limits>

#include "common/references/attached_files.h"
#include "core/design/database_base.h"
#include "core/session/options.h"
#include "core/session/reference_files.h"
#include "core/session/session.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_underlay.h"
#include "platform/system/paths.h"

namespace {

// What the design attaches, and what those designs show. One that is met again is not followed again.
void reserveAttachedFiles(MsTransNameMaps& maps, MsDatabaseBase& design, std::unordered_set<MsDatabaseBase*>& met) {
  struct Shown {
    MsDatabaseBase* file;
    std::int32_t depth;  // how many levels of references show below it
  };
  std::deque<Shown> waiting;
  if (met.insert(&design).second) waiting.push_back({&design, std::numeric_limits<std::int32_t>::max()});
  for (; !waiting.empty(); waiting.pop_front()) {
    const auto [file, depth] = waiting.front();
    maps.reserveFile(file->getFileName());  // a link can lead to it
    for (const MsAttachedFile& attached : file->getAttachedFiles()) {
      maps.reserveFile(attached.path);
      MsDatabaseBase* next = nullptr;
      if (depth > 0 && succeeded(openAttachedFile(attached.path, next)) && next && met.insert(next).second) {
        waiting.push_back({next, std::min(depth - 1, attached.nestDepth)});
      }
    }
  }
}

class UnderlaySources {
 public:
  UnderlaySources(MsTransNameMaps& maps, const KyString& target) : m_maps(maps), m_target(target) {}

  void collect(const KyDbDatabase& drawing) {
    if (!m_met.insert(&drawing).second) return;
    const KyString path = getDatabaseFileName(const_cast<KyDbDatabase&>(drawing));
    if (!isSameFile(path, m_target)) m_maps.reserveFile(path);  // a link can lead to it; a host can save in place
    collectDefinitions(drawing, path);
    const KyDbOpened<KyDbBlockTable> table(drawing.symbolTableId(SymbolTable::Block), OpenMode::Read);
    if (!table) return;
    for (auto it = table->newIterator(); !it->done(); it->step()) {
      const KyDbOpened<KyDbBlockTableRecord> block(it->recordId(), OpenMode::Read);
      if (!block || block->path().isEmpty()) continue;
      if (const KyDbDatabase* shown = block->xrefDatabase()) {
        collect(*shown);
      } else {
        collectUnloaded(resolveReferenceFilePath(block->path(), block->path(), path, HostSearch::Yes));
      }
    }
  }

 private:
  void collectDefinitions(const KyDbDatabase& drawing, const KyString& drawingPath) {
    const KyDbOpened<KyDbDictionary> named(drawing.namedObjectsId(), OpenMode::Read);
    KyDbObjectId id;
    if (!named || failed(named->getAt(KyDbUnderlayDefinition::dictionaryKey(KyDbDgnDefinition::desc()), id))) return;
    const KyDbOpened<KyDbDictionary> definitions(id, OpenMode::Read);
    if (!definitions) return;
    for (const KyDbDictionary::Entry& entry : definitions->entries()) {
      const KyDbOpened<KyDbDgnDefinition> definition(entry.id, OpenMode::Read);
      if (!definition) continue;
      const KyString& name = definition->sourceFileName();
      const KyString found = resolveReferenceFilePath(name, name, drawingPath, HostSearch::Yes);
      // A source that is missing is looked for beside the new design.
      m_maps.reserveFile(found.isEmpty() ? expectedReferencePath(name, getReferenceOutputFolder()) : found);
      // A design that cannot hold the path finds the file by its name beside itself.
      const KyString beside = getReferenceOutputFolder() + splitPath(name).fileName();
      if (!beside.equalsNoCase(m_target)) m_maps.reserveFile(beside);
      MsDatabaseBase* design = nullptr;
      if (succeeded(openAttachedFile(found, design)) && design) reserveAttachedFiles(m_maps, *design, m_designs);
    }
  }

  // What a reference overlays is not loaded with it, but it is exported with it.
  void collectUnloaded(const KyString& path) {
    if (path.isEmpty() || m_read.contains(path)) return;
    m_read.add(path);
    KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
    if (succeeded(drawing.readDwgFile(path))) collect(drawing);
    m_met.erase(&drawing);  // another one can get its address
  }

  MsTransNameMaps& m_maps;
  const KyString& m_target;
  std::unordered_set<const KyDbDatabase*> m_met;
  std::unordered_set<MsDatabaseBase*> m_designs;
  FileSet m_read;
};

}  // namespace

void reserveAttachedFiles(MsDatabaseBase& design) {
  std::unordered_set<MsDatabaseBase*> met;
  if (MsTransNameMaps* maps = activeNameMaps()) reserveAttachedFiles(*maps, design, met);
}

void reserveUnderlaySources(const KyDbDatabase& drawing, const KyString& target) {
  if (MsTransNameMaps* maps = activeNameMaps()) UnderlaySources(*maps, target).collect(drawing);
}
