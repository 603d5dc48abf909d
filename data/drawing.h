// A drawing in memory, for whoever needs entities in one.
#pragma once

#include "platform/host/database/db_database.h"

// Wraps a database so that entities and blocks can be added in one call and are referred to by id
// afterwards. Each call opens the record it needs and closes it on return, so calls can follow one
// another freely. A null id means failure.
struct Drawing {
  KyDbDatabase database;

  Drawing() { (void)database.setInsunits(6); }  // metres

  // Appends to model space, or to another block, and closes.
  template <class T>
  KyDbObjectId add(std::unique_ptr<T> entity, KyDbObjectId block = {}) {
    KyDbOpened<KyDbBlockTableRecord> record(block.isNull() ? database.modelSpaceId() : block, OpenMode::Write);
    if (!record) return {};
    KyDbOpened<T> added = record->append(std::move(entity));
    return added ? added->objectId() : KyDbObjectId();
  }
  KyDbObjectId addBlock(const KyString& name, const KyGePoint3d& origin = {}) {
    KyDbOpened<KyDbBlockTable> table(database.symbolTableId(SymbolTable::Block), OpenMode::Write);
    auto record = std::make_unique<KyDbBlockTableRecord>();
    // The record is named before it enters the table; if a step here fails, the unique_ptr frees
    // it.
    if (!table || failed(record->setName(name)) || failed(record->setOrigin(origin))) return {};
    KyDbOpened<KyDbBlockTableRecord> added = table->add(std::move(record));
    return added ? added->objectId() : KyDbObjectId();
  }
  template <class T>
  static KyDbOpened<T> read(KyDbObjectId id) {
    return KyDbOpened<T>(id, OpenMode::Read);
  }
  template <class T>
  static KyDbOpened<T> write(KyDbObjectId id) {
    return KyDbOpened<T>(id, OpenMode::Write);
  }
};
