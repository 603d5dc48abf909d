// One symbol, one block. A design stores the components of each cell as they lie there: turned, mirrored and scaled. In
// a drawing, cells that surely show the same but for that share a block, and their references turn it. These are flat
// symbols of lines, arcs, plain texts and solid fills. All others keep their components as they lie, and share a block
// only with cells that have the very same.
#pragma once

#include <map>
#include <unordered_map>
#include <vector>

#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge.h"

class KyDbBlockTableRecord;

// What the turn of a symbol changes: where its parts lie, and how large they are.
struct MsSymbolMeasures {
  std::vector<KyGePoint3d> points;
  std::vector<double> lengths;  // radii and sizes of letters, which no design rounds to its steps
};

// The blocks that the cells of a design became.
class MsBlocksOfCells {
 public:
  // The block of that name which shows what this one does, or this one, which others find from now on. The matrix is
  // that of the cell, whose components the block holds as they lie about its origin. Where these lie in whole steps of
  // the file, turning them has moved them a little, and the matrix is cut as well. The answer is for a reference that
  // turns it like this.
  KyDbObjectId findOrAdd(const KyString& name, const KyDbBlockTableRecord& block, const KyGeMatrix3d& matrix,
                         bool isInSteps, KyGeMatrix3d& turn);

 private:
  struct Known {
    MsSymbolMeasures measures;
    KyGeMatrix3d turn;
    KyDbObjectId block;
  };
  std::unordered_map<KyString, std::multimap<double, Known>> m_blocks;  // by name and kind, then by a sum of measures
  std::unordered_map<KyDbObjectId, double> m_reaches;  // from its origin, of each block that a symbol places
};
