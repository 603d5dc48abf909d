// How much room the entities of a block take.
#pragma once

#include <cstdint>
#include <unordered_map>

#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge.h"

class KyDbBlockTableRecord;
class KyDbEntity;

// The box around the entities of a block and the insertion points of its references. Without an entity that has
// extents it runs from 0 to 0; without a block it is empty.
enum class InsertionPoints : std::uint8_t { Count, LeaveOut };
KyDbExtents computeBlockExtents(const KyDbBlockTableRecord* block, InsertionPoints points = InsertionPoints::Count);

// Without insertion points, hidden attributes and what external references show, at any depth. Each block is measured
// once.
class MsOwnExtents {
 public:
  KyDbExtents of(const KyDbBlockTableRecord& block) { return look(block).extents; }
  KyDbExtents of(const KyDbEntity& entity);

 private:
  struct Contents {
    bool holdsUncounted = true;  // references or hidden attributes
    KyDbExtents extents;
  };
  bool holdsUncounted(const KyDbEntity& entity);
  const Contents& contentsOf(KyDbObjectId id);
  Contents look(const KyDbBlockTableRecord& block);

  std::unordered_map<KyDbObjectId, Contents> m_contents;
  int m_depth = 0;
};
