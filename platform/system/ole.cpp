/*
 * Copies storages into and out of an item.
 */
#include "platform/system/ole.h"

bool COleClientItem::setStorage(const IStorage& storage) {
  // Filled aside first, so that a failed copy leaves the old storage.
  auto copy = IStorage::create();
  if (!copy || !storage.copyTo(*copy)) return false;
  m_storage = std::move(copy);
  return true;
}

bool loadOleObject(const IStorage& storage, COleClientItem& item) { return item.setStorage(storage); }

bool saveOleObject(const COleClientItem& item, IStorage& storage) {
  return item.storage() && item.storage()->copyTo(storage);
}
