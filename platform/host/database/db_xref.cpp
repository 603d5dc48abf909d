#include "platform/host/database/db_xref.h"

#include <list>
#include <map>
#include <set>
#include <vector>

#include "platform/host/database/db_clone.h"
#include "platform/host/database/object_state.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

// What a drawing has loaded for its external references, and owns until it is gone: the blocks only look at it. Each
// file is read once and serves all that refer to it. Only drawings that lead back to each other need more: what shows
// in one of them depends on those around it.
class KyDbXrefPool {
 public:
  using File = std::pair<std::uint64_t, std::uint64_t>;  // device and number on it
  static File fileOf(const FileIdentity& identity) { return {identity.device, identity.inode}; }

  struct Drawing {
    FileIdentity identity;
    std::unique_ptr<KyDbDatabase> database;
    std::set<File> shown;    // its own file and those that show in it
    std::set<File> refused;  // files around it that references in it lead back to
  };

  template <class IsAround>
  const Drawing* find(const FileIdentity& identity, IsAround isAround) {
    const std::list<Drawing>& all = m_drawings[fileOf(identity)];
    const Drawing* nearest = nullptr;
    for (const Drawing& drawing : all) {
      if (drawing.identity != identity || std::ranges::any_of(drawing.shown, isAround)) continue;
      if (std::ranges::all_of(drawing.refused, isAround)) return &drawing;
      nearest = &drawing;
    }
    m_isCut |= isFull(identity);
    return isFull(identity) ? nearest : nullptr;
  }
  bool isFull(const FileIdentity& identity) const {
    constexpr std::size_t kMostForms = 8;  // enough for four that all refer to each other
    const auto known = m_drawings.find(fileOf(identity));
    return known != m_drawings.end() && known->second.size() >= kMostForms;
  }
  const Drawing* add(Drawing drawing) { return &m_drawings[fileOf(drawing.identity)].emplace_back(std::move(drawing)); }
  bool isCut() const { return m_isCut; }

 private:
  std::map<File, std::list<Drawing>> m_drawings;
  bool m_isCut = false;
};

namespace {

// Never destroyed, as databases may outlive the end of main(), nor on the heap: they also end when memory is short.
std::unordered_map<const KyDbDatabase*, KyDbXrefPool>& pools() {
  using Pools = std::unordered_map<const KyDbDatabase*, KyDbXrefPool>;
  alignas(Pools) static std::byte place[sizeof(Pools)];
  static auto& byRoot = *new (place) Pools;
  return byRoot;
}

}  // namespace

void kydbForgetXrefs(const KyDbDatabase& root) {
  const auto pool = pools().extract(&root);  // out of the list first: the drawings in it have none of their own
}

// References that lead back to a drawing around them stay unresolved, so that no chain of drawings closes to a ring.
class KyDbXrefLoader {
 public:
  explicit KyDbXrefLoader(KyDbDatabase& root) : m_pool(pools()[&root]), m_around(1) {
    KyString path;
    if (succeeded(root.getFilename(path))) (void)fileIdentity(path, m_around[0].identity);  // unsaved: no file
  }
  Status load(KyDbBlockTableRecord& block);
  void loadAll(KyDbDatabase& database, bool withOverlays);

 private:
  Status read(const KyString& path, const FileIdentity& identity, const KyDbXrefPool::Drawing*& drawing);
  bool isAround(KyDbXrefPool::File file) const {
    return std::ranges::any_of(m_around,
                               [&](const auto& outer) { return KyDbXrefPool::fileOf(outer.identity) == file; });
  }

  KyDbXrefPool& m_pool;
  std::vector<KyDbXrefPool::Drawing> m_around;  // from the root inwards
};

namespace {

// By the way from the drawing that refers to it, as given, beside that drawing, or where the host finds files.
KyString findDrawing(const KyDbDatabase& database, const KyString& path) {
  KyString own, found;
  std::vector<KyString> candidates{path};
  if (succeeded(database.getFilename(own))) {
    const KyString folder = splitPath(own).folderPath();
    candidates = {folder + path, path, folder + splitPath(path).fileName()};
  }
  for (const KyString& candidate : candidates)
    if (fileExists(candidate)) return candidate;
  (void)hostServices().findFile(path, 1, found);  // stays empty when there is none
  return found;
}

bool isExternal(const KyDbBlockTableRecord& block) { return block.xrefStatus() != XrefStatus::NotAnXref; }

template <class Action>
void forEachXref(KyDbDatabase& database, Action action) {
  const auto* blocks = kydbPeek<KyDbBlockTable>(database.symbolTableId(SymbolTable::Block));
  for (KyDbObjectId id : std::vector(blocks->recordIds()))
    if (auto* block = kydbPeek<KyDbBlockTableRecord>(id); block && isExternal(*block)) action(*block);
}

bool haveSameDashes(const KyDbLinetypeTableRecord& a, const KyDbLinetypeTableRecord& b) {
  bool isSame = a.numDashes() == b.numDashes() && a.patternLength() == b.patternLength();
  for (int i = 0; isSame && i < a.numDashes(); ++i) isSame = a.dashLengthAt(i) == b.dashLengthAt(i);
  return isSame;
}

// Those of the other drawing whose dashes have changed since they came here.
void renewLinetypes(KyDbDatabase& database, const KyDbBlockTableRecord& block, KyDbCloner& cloner) {
  const auto* linetypes = kydbPeek<KyDbLinetypeTable>(database.symbolTableId(SymbolTable::Linetype));
  const KyDbObjectId external = block.xrefDatabase()->symbolTableId(SymbolTable::Linetype);
  for (KyDbObjectId source : kydbPeek<KyDbLinetypeTable>(external)->recordIds()) {
    const auto* linetype = kydbPeek<KyDbLinetypeTableRecord>(source);
    KyDbObjectId old;
    if (!linetype || failed(linetypes->getAt(block.name() + L"|" + linetype->name(), old))) continue;
    if (haveSameDashes(*linetype, *kydbPeek<KyDbLinetypeTableRecord>(old))) continue;
    if (KyDbOpened<KyDbObject> outdated(old, OpenMode::Write); !outdated || failed(outdated->erase())) continue;
    const KyDbObjectId renewed = cloner.copyOf(source);
    for (KyDbObjectId id : kydbPeek<KyDbLayerTable>(database.symbolTableId(SymbolTable::Layer))->recordIds()) {
      auto* layer = kydbPeek<KyDbLayerTableRecord>(id);
      if (layer && layer->linetype() == old) (void)layer->setLinetype(renewed);
    }
  }
}

// The layers of the other drawing become "block|layer" here.
void addDependents(KyDbDatabase& database, KyDbBlockTableRecord& block) {
  KyDbDatabase& external = *block.xrefDatabase();
  KyDbCloner cloner(database, block.name(), CloneNames::Dependent, block.objectId());
  renewLinetypes(database, block, cloner);
  const auto* layers = kydbPeek<KyDbLayerTable>(database.symbolTableId(SymbolTable::Layer));
  for (KyDbObjectId id : kydbPeek<KyDbLayerTable>(external.symbolTableId(SymbolTable::Layer))->recordIds()) {
    const auto* layer = kydbPeek<KyDbLayerTableRecord>(id);
    if (layer && !layer->isDependent() && !layers->has(block.name() + L"|" + layer->name())) (void)cloner.copyOf(id);
  }
}

Status attach(KyDbDatabase* database, const KyString& path, const KyString& blockName, bool isOverlay,
              KyDbObjectId& blockId) {
  blockId = KyDbObjectId();
  if (!database) return Status::InvalidInput;
  if (findDrawing(*database, path).isEmpty()) return Status::FileNotFound;
  auto record = std::make_unique<KyDbBlockTableRecord>();
  if (Status status = record->setName(blockName); failed(status)) return status;
  (void)record->setPathName(path);
  record->setIsOverlay(isOverlay);
  auto* blocks = kydbPeek<KyDbBlockTable>(database->symbolTableId(SymbolTable::Block));
  KyDbOpened<KyDbBlockTableRecord> block = blocks->add(std::move(record));
  if (!block) return block.status();
  if (Status status = KyDbXrefLoader(*database).load(*block); failed(status)) {
    (void)block->erase();  // nobody has seen it
    return status;
  }
  blockId = block->objectId();
  return Status::Ok;
}

}  // namespace

Status KyDbXrefLoader::load(KyDbBlockTableRecord& block) {
  const KyString path = findDrawing(*block.database(), block.path());
  FileIdentity identity;
  block.m_wasNotFound = path.isEmpty() || !fileIdentity(path, identity);
  if (block.m_wasNotFound) return Status::FileNotFound;
  const KyDbXrefPool::File file = KyDbXrefPool::fileOf(identity);
  if (isAround(file)) return m_around.back().refused.insert(file), Status::Refused;
  const auto around = [this](KyDbXrefPool::File other) { return isAround(other); };
  const KyDbXrefPool::Drawing* drawing = m_pool.find(identity, around);
  if (!drawing) {
    if (Status status = read(path, identity, drawing); failed(status)) return status;
  }
  KyDbXrefPool::Drawing& outer = m_around.back();
  outer.shown.insert(drawing->shown.begin(), drawing->shown.end());
  std::ranges::copy_if(drawing->refused, std::inserter(outer.refused, outer.refused.end()), around);
  block.releaseXref();
  block.m_xrefDatabase.reset(drawing->database.get());
  block.m_isUnloaded = false;
  addDependents(*block.database(), block);
  return Status::Ok;
}

Status KyDbXrefLoader::read(const KyString& path, const FileIdentity& identity, const KyDbXrefPool::Drawing*& drawing) {
  if (m_pool.isFull(identity)) return Status::Refused;
  auto database = std::make_unique<KyDbDatabase>(KyDbDatabase::Contents::Empty);
  if (Status status = database->readDwgFile(path); failed(status)) return status;
  const KyDbXrefPool::File file = KyDbXrefPool::fileOf(identity);
  KyDbDatabase& loaded = *database;
  m_around.push_back({identity, std::move(database), {file}, {}});
  loadAll(loaded, false);  // what a reference overlays is its own affair
  m_around.back().refused.erase(file);
  drawing = m_pool.add(std::move(m_around.back()));
  m_around.pop_back();
  return Status::Ok;
}

void KyDbXrefLoader::loadAll(KyDbDatabase& database, bool withOverlays) {
  forEachXref(database, [&](KyDbBlockTableRecord& block) {
    const bool isWanted = !block.isUnloaded() && (withOverlays || !block.isOverlay());
    if (isWanted && !block.xrefDatabase()) (void)load(block);  // one that cannot be found stays unresolved
  });
}

Status attachXref(KyDbDatabase* database, const KyString& path, const KyString& blockName, KyDbObjectId& block) {
  return attach(database, path, blockName, false, block);
}

Status overlayXref(KyDbDatabase* database, const KyString& path, const KyString& blockName, KyDbObjectId& block) {
  return attach(database, path, blockName, true, block);
}

Status kydbResolveCurrentXRefs(KyDbDatabase* database, bool /*useThumbnails*/, bool newOnly) {
  if (!database) return Status::InvalidInput;
  if (!newOnly) {
    forEachXref(*database, [](KyDbBlockTableRecord& block) { block.releaseXref(); });
    kydbForgetXrefs(*database);
  }
  KyDbXrefLoader(*database).loadAll(*database, true);
  return Status::Ok;
}

// Binding ------------------------------------------------------------------------------------------------------------

namespace {

// "block|name" becomes an ordinary symbol. The records stay the same: entities and viewports refer to them.
void releaseDependents(KyDbDatabase& database, const KyDbBlockTableRecord& block, KyDbCloner& cloner, BindNames names) {
  const KyDbDatabase& external = *block.xrefDatabase();
  for (SymbolTable kind : {SymbolTable::Layer, SymbolTable::Linetype}) {
    const auto* table = kydbPeek<KyDbSymbolTable>(database.symbolTableId(kind));
    const auto* externalTable = kydbPeek<KyDbSymbolTable>(external.symbolTableId(kind));
    for (KyDbObjectId id : table->recordIds()) {
      auto* record = kydbPeek<KyDbSymbolTableRecord>(id);
      if (!record || record->xrefBlock() != block.objectId()) continue;
      const KyString name = record->name().mid(block.name().length() + 1);
      KyDbObjectId source, same;
      const bool isThere = succeeded(externalTable->getAt(name, source));
      record->setXrefBlock(KyDbObjectId());
      if (names == BindNames::Merged && succeeded(table->getAt(name, same))) {
        KyDbOpened<KyDbObject> redundant(id, OpenMode::Write);
        if (redundant) (void)redundant->erase();
      } else {
        (void)record->setName(names == BindNames::Merged ? name : kydbBoundName(*table, block.name(), name));
        same = id;
      }
      if (isThere) cloner.setCopy(source, same);
    }
  }
}

void bind(KyDbDatabase& database, KyDbBlockTableRecord& block, BindNames names,
          const std::shared_ptr<KyDbCloner::Drawings>& drawings) {
  KyDbCloner cloner(database, block.name(), names == BindNames::Merged ? CloneNames::Merged : CloneNames::Bound);
  cloner.shareDrawings(drawings);
  releaseDependents(database, block, cloner, names);
  cloner.copyEntities(*kydbPeek<KyDbBlockTableRecord>(block.xrefDatabase()->modelSpaceId()), block);
  block.clearXrefFlags();
}

}  // namespace

Status bindXrefs(KyDbDatabase* database, const KyDbObjectIdArray& blocks, BindNames names, Unresolved unresolved) {
  if (!database) return Status::InvalidInput;
  for (KyDbObjectId id : blocks) {
    const auto* block = kydbPeek<KyDbBlockTableRecord>(id);
    if (!block || !isExternal(*block)) return Status::InvalidInput;
    if (!block->xrefDatabase() && unresolved == Unresolved::Fail) return Status::FileNotFound;
  }
  const auto drawings = std::make_shared<KyDbCloner::Drawings>();
  for (KyDbObjectId id : blocks) {
    KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Write);
    if (!block) return block.status();
    if (block->xrefDatabase()) bind(*database, *block, names, drawings);
  }
  return Status::Ok;
}

bool lacksNestedXrefs(const KyDbDatabase& database) {
  const auto pool = pools().find(&database);
  return pool != pools().end() && pool->second.isCut();
}
