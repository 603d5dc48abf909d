// The way that the entries of most tables take, in either direction.
#pragma once

#include "common/drawing/symbol_tables.h"
#include "core/session/posting.h"
#include "v8/file/database.h"
#include "v8/file/table.h"

// Has every entry with a name make its record, and hands both on. An entry that makes none costs only itself.
template <class Record, class Add>
[[nodiscard]] Status forEachNewRecord(const MsTable& table, Add add) {
  for (const auto& [id, entry] : table.entriesById()) {
    if (isElementLimitReached()) return Status::LimitReached;
    std::unique_ptr<KyDbObject> object;
    if (entry->getName().isEmpty() || failed(entry->toDwgEntity(object))) continue;
    std::unique_ptr<Record> record = takeAs<Record>(std::move(object));
    if (!record) continue;
    if (Status status = add(*entry, std::move(record)); failed(status)) return status;
  }
  return Status::Ok;
}

// Fills a new entry from a record, and pairs the record with the entry that the table answers for it: the new one, or
// the one that has the name already. Null, with Ok, for a record that makes none.
template <class Entry, class Add>
[[nodiscard]] Status exportRecord(const KyDbObject& record, MsDatabase& file, Add add, Entry*& entry) {
  entry = nullptr;
  auto made = std::make_unique<Entry>();
  bool handled = false;
  if (Status status = made->fromDwgEntity(&record, handled); failed(status) || !handled) return status;
  entry = add(std::move(made));
  if (!entry) return Status::Ok;
  file.registerElement(*entry);
  file.setElementIdForDwgId(record.objectId(), entry->getElementId());
  return Status::Ok;
}
