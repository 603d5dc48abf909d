// What is attached within a block lies between other things of it. A design shows it below the whole block or above it.
#pragma once

#include <unordered_map>
#include <vector>

#include "common/drawing/block_tests.h"
#include "platform/host/geometry/ge.h"

class KyDbBlockTableRecord;
class KyDbEntity;

struct MsDrawnPart {
  KyDbObjectId id;
  KyDbExtents box;  // in the block; empty for what shows nothing, or is attached itself
  bool covers = false;
};
using MsDrawnParts = std::vector<MsDrawnPart>;  // of a block, in the order of drawing

class MsNestedOrder {
 public:
  using KnownBlocks = std::unordered_map<KyDbObjectId, MsDrawnParts>;
  MsNestedOrder(KnownBlocks& known, MsBlockTests& tests) : m_known(known), m_tests(tests) {}

  // A walk through a block, in the order of drawing, with those around it.
  void enter(const KyDbBlockTableRecord& block, const KyGeMatrix3d& toWorld);
  void next() { ++m_levels.back().at; }
  void leave() { m_levels.pop_back(); }

  // Of an entity of the block, or one of its places in an array. What covers or uncovers something else of the blocks
  // either way is told.
  bool goesAbove(const KyDbEntity& attached);

 private:
  struct Level {
    const MsDrawnParts* parts;
    KyGeMatrix3d toWorld;
    std::size_t at = 0;  // the part that leads to the next level, or is asked about
  };
  struct Neighbours {
    bool areBelow = false, areAbove = false;
    bool isFillBelow = false;
  };
  struct Above {
    KyDbExtents box;  // in the world
    bool covers;
  };
  const MsDrawnParts& partsOf(const KyDbBlockTableRecord& block);
  Neighbours findNeighbours(const KyDbExtents& box, const KyDbExtents& inWorld, bool covers) const;

  KnownBlocks& m_known;
  MsBlockTests& m_tests;
  std::vector<Level> m_levels;
  std::vector<Above> m_above;
};
