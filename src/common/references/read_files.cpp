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

void reserveAttachedDrawings(MsDatabaseBase& design) {
  struct Shown {
    MsDatabaseBase* file;
    std::int32_t depth;  // how many levels of references show below it
  };
  MsTransNameMaps* maps = activeNameMaps();
  std::deque<Shown> waiting{{&design, std::numeric_limits<std::int32_t>::max()}};
  std::unordered_set<MsDatabaseBase*> met{&design};
  for (; maps && !waiting.empty(); waiting.pop_front()) {
    const auto [file, depth] = waiting.front();
    for (const MsAttachedFile& attached : file->getAttachedFiles()) {
      MsDatabaseBase* next = nullptr;
      if (hasExtension(attached.path, L".dwg")) {
        maps->addUniqueName(attached.path);
      } else if (depth > 0 && succeeded(openAttachedFile(attached.path, next)) && next && met.insert(next).second) {
        waiting.push_back({next, std::min(depth - 1, attached.nestDepth)});
      }
    }
  }
}

namespace {

class UnderlaySources {
 public:
  explicit UnderlaySources(MsTransNameMaps& maps) : m_maps(maps) {}

  void collect(const KyDbDatabase& drawing) {
    if (!m_met.insert(&drawing).second) return;
    const KyString path = getDatabaseFileName(const_cast<KyDbDatabase&>(drawing));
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
      const KyString name = findHostFile(definition->sourceFileName(), 1);
      const KyString found = resolveReferenceFilePath(name, name, drawingPath, HostSearch::Yes);
      // A source that is missing is looked for beside the new design.
      m_maps.addUniqueName(found.isEmpty() ? expectedReferencePath(name, getReferenceOutputFolder()) : found);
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
  std::unordered_set<const KyDbDatabase*> m_met;
  FileSet m_read;
};

}  // namespace

void reserveUnderlaySources(const KyDbDatabase& drawing) {
  if (MsTransNameMaps* maps = activeNameMaps()) UnderlaySources(*maps).collect(drawing);
}
