// How the entities of an import lie above each other: references in the order of the file's update sequence, images
// below or above everything, all else in the order of the file.
#pragma once

#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;
class MsV7Database;
class MsV7Element;

class MsV7DrawOrder {
 public:
  explicit MsV7DrawOrder(const MsV7Database& file, std::size_t elementCount = 0) : m_file(file) {
    m_entries.reserve(elementCount);
  }

  void add(const MsV7Element& element, const KyDbObjectIdArray& ids);  // the entities that it became, the lowest first
  void applyDrawOrder(KyDbBlockTableRecord& block);

 private:
  struct Place {
    std::int32_t order = 0;
    std::uint8_t amongRasters = 0;
    auto operator<=>(const Place&) const = default;
  };
  struct MsDrawOrderRecord {
    KyDbObjectId id;
    Place place;
  };
  Place placeOf(const MsV7Element& element);

  const MsV7Database& m_file;
  PooledVector<MsDrawOrderRecord> m_entries;
  bool m_isFileOrder = true;
};
