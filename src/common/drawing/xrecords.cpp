/*
 * Reads and writes the value lists that a dictionary keeps under a name. Both functions swallow
 * failures: reading gives an empty list, and writing hands the record to the dictionary only once
 * its items are set, so no half-filled entry appears.
 */
#include "common/drawing/xrecords.h"

std::vector<KyDbXrecordItem> readXrecord(KyDbObjectId dictionary, const wchar_t* name) {
  const KyDbOpened<KyDbDictionary> entries(dictionary, OpenMode::Read);
  KyDbObjectId id;
  if (!entries || failed(entries->getAt(name, id))) return {};
  const KyDbOpened<KyDbXrecord> record(id, OpenMode::Read);  // another kind of object can have that name
  return record ? record->items() : std::vector<KyDbXrecordItem>();
}

void addXrecord(KyDbObjectId dictionary, const wchar_t* name, const std::vector<KyDbXrecordItem>& items) {
  auto record = std::make_unique<KyDbXrecord>();
  const KyDbOpened<KyDbDictionary> entries(dictionary, OpenMode::Write);
  if (entries && succeeded(record->setItems(items))) (void)entries->setAt(name, std::move(record));
}
