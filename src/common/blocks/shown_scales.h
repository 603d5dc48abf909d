// How large a drawing shows its blocks. Design files whose coordinates are whole numbers need a block the finer, the
// more it is enlarged.
#pragma once

#include <unordered_map>
#include <vector>

#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;

class MsShownScales {
 public:
  // The largest factor by which the block shows anywhere, through all nesting; 1 when nothing places it.
  double of(const KyDbBlockTableRecord& block);

 private:
  struct Place {
    KyDbObjectId owner;
    double scale;
  };
  void findPlaces();
  double scaleOf(KyDbObjectId block, int depth);

  const KyDbDatabase* m_drawing = nullptr;  // that of the places
  std::unordered_map<KyDbObjectId, std::vector<Place>> m_places;
  std::unordered_map<KyDbObjectId, double> m_scales;
};
