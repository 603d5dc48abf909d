#include "sources.h"

#include <filesystem>

#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_underlay.h"
#include "platform/system/paths.h"

void requireNoSource(const std::string& target, const std::string& source) {
  std::error_code missing;
  if (!std::filesystem::equivalent(target, source, missing)) return;
  throw Failure(target + ": the conversion reads this file and must not replace it (status " +
                std::to_string(statusNumber(Status::WriteFailed)) + ")");
}

void requireNoReference(const std::string& target, const DesignFile& file) {
  KyArray<MsDgnReferenceRecord*> records;
  DGN(DGNGetReferenceFiles)(file.handle(), records);
  for (MsDgnReferenceRecord* listed : records) {
    const std::unique_ptr<MsDgnReferenceRecord> record(listed);
    requireNoSource(target, toLinuxPath(record->path));
  }
}

void requireNoReference(const std::string& target, const KyDbDatabase& drawing) {
  for (KyDbObjectId id : kydbPeek<KyDbBlockTable>(drawing.symbolTableId(SymbolTable::Block))->recordIds()) {
    const auto* block = kydbPeek<KyDbBlockTableRecord>(id);
    const KyDbDatabase* attached = block ? block->xrefDatabase() : nullptr;
    KyString path;
    if (attached && succeeded(attached->getFilename(path))) requireNoSource(target, toLinuxPath(path));
  }
  KyDbObjectId id;
  const auto* named = kydbPeek<KyDbDictionary>(drawing.namedObjectsId());
  if (failed(named->getAt(KyDbUnderlayDefinition::dictionaryKey(KyDbDgnDefinition::desc()), id))) return;
  KyString own;
  (void)drawing.getFilename(own);  // it was read from one
  const PathParts place = splitPath(own);
  const auto* underlays = kydbPeek<KyDbDictionary>(id);
  for (const KyDbDictionary::Entry& entry : underlays ? underlays->entries() : std::vector<KyDbDictionary::Entry>()) {
    const auto* underlay = kydbPeek<KyDbUnderlayDefinition>(entry.id);
    if (!underlay) continue;
    for (const KyString& folder : {KyString(), place.drive + place.folder})
      requireNoSource(target, toLinuxPath(folder + underlay->sourceFileName()));
  }
}
