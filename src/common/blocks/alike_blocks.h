// One symbol, one block. A design stores the components of each cell as they lie there: turned, mirrored and scaled. In
// a drawing, cells that show the same but for that share a block, and their references turn it.
#pragma once

#include <unordered_map>
#include <vector>

#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge.h"

class KyDbBlockTableRecord;

// How the reference of a cell with this matrix turns, mirrors and scales its block. The identity where none should: the
// components of a cell that is skewed, or tilted in space, stay as they are. Those of a stretched one stay stretched.
// The design rounds the matrix to steps.
KyGeMatrix3d turnOfCell(const KyGeMatrix3d& matrix, bool is3D, double step);

// What the entities of a block are, and their measures apart from that.
struct MsBlockContents {
  KyString kind;                    // the same for blocks that differ in measures only
  std::vector<KyGePoint3d> points;  // in the coordinates of the block
  std::vector<KyGePoint3d> textPoints;
  std::vector<double> lengths;
  std::vector<double> factors;  // and directions
  std::vector<double> angles;
};

// The blocks that the cells of a design became.
class MsBlocksOfCells {
 public:
  // The block of that name which shows what this one does, or this one, which others find from now on. Coordinates of
  // the design are off by the rounding at most. The turn is that of the cell's reference; it is corrected for the block
  // that was found where the rounding of the cell's matrix would show.
  KyDbObjectId findOrAdd(const KyString& name, const KyDbBlockTableRecord& block, double rounding, KyGeMatrix3d& turn);

 private:
  struct Known {
    MsBlockContents contents;
    KyDbObjectId block;
  };
  std::unordered_map<KyString, std::vector<Known>> m_blocks;  // by name, kind and size
};
