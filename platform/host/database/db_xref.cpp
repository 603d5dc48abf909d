#include "platform/host/database/db_xref.h"

#include "platform/host/database/db_clone.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

// Loads the drawings behind external references. It knows the files that it is inside of, so that references which lead
// back to one of them stay unresolved and no chain of drawings closes to a ring.
class KyDbXrefLoader {
 public:
  explicit KyDbXrefLoader(KyDbDatabase& root) { enter(root); }

  Status load(KyDbBlockTableRecord& block);
  void loadAll(KyDbDatabase& database, bool withOverlays);

 private:
  void enter(const KyDbDatabase& database) {
    FileIdentity identity;
    KyString path;
    if (succeeded(database.getFilename(path))) (void)fileIdentity(path, identity);  // unsaved: matches no file
    m_inside.push_back(identity);
  }
  std::vector<FileIdentity> m_inside;
};

namespace {

// As given, beside the drawing that refers to it, or where the host finds files.
KyString findDrawing(const KyDbDatabase& database, const KyString& path) {
  if (fileExists(path)) return path;
  KyString own, found;
  if (succeeded(database.getFilename(own))) {
    const PathParts parts = splitPath(own), wanted = splitPath(path);
    const KyString folder = parts.drive + parts.folder;
    for (const KyString& candidate : {folder + path, folder + wanted.name + wanted.extension})
      if (fileExists(candidate)) return candidate;
  }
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

// The layers of the other drawing become "block|layer" here.
void addDependents(KyDbDatabase& database, KyDbBlockTableRecord& block) {
  KyDbDatabase& external = *block.xrefDatabase();
  KyDbCloner cloner(database, block.name(), CloneNames::Dependent, block.objectId());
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
  const bool isRing = std::ranges::any_of(m_inside, [&](const FileIdentity& outer) {
    return outer.inode == identity.inode && outer.device == identity.device;
  });
  if (isRing) return Status::Refused;
  auto database = std::make_unique<KyDbDatabase>(KyDbDatabase::Contents::Empty);
  if (Status status = database->readDwgFile(path); failed(status)) return status;
  m_inside.push_back(identity);
  loadAll(*database, false);  // what a reference overlays is its own affair
  m_inside.pop_back();
  block.m_xrefDatabase = std::move(database);
  block.m_isUnloaded = false;
  addDependents(*block.database(), block);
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
  if (!newOnly) forEachXref(*database, [](KyDbBlockTableRecord& block) { block.releaseXref(); });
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

void bind(KyDbDatabase& database, KyDbBlockTableRecord& block, BindNames names) {
  KyDbCloner cloner(database, block.name(), names == BindNames::Merged ? CloneNames::Merged : CloneNames::Bound);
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
  for (KyDbObjectId id : blocks) {
    KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Write);
    if (!block) return block.status();
    if (block->xrefDatabase()) bind(*database, *block, names);
  }
  return Status::Ok;
}
