// How the entities of an import lie above each other: references in the order of the file's update sequence, images
// below or above everything, all else in the order of the file.
#pragma once

#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;
class MsV7Database;
class MsV7Element;

class MsV7DrawOrder {
 public:
  explicit MsV7DrawOrder(const MsV7Database& file) : m_file(file) {}

  void add(const MsV7Element& element, const KyDbObjectIdArray& ids);  // the entities that it became, the lowest first
  void applyDrawOrder(KyDbBlockTableRecord& block);

 private:
  struct Place {
    std::int32_t order = 0;
    std::uint8_t amongRasters = 0;
    auto operator<=>(const Place&) const = default;
  };
  struct Run {  // entities of one place, up to the next run's first
    Place place;
    int first = 0;
  };
  Place placeOf(const MsV7Element& element);

  const MsV7Database& m_file;
  KyDbObjectIdArray m_ids;  // in file order
  std::vector<Run> m_runs;
};
