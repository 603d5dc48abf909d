// Areas can be filled with a cell that is repeated in rows and columns. Drawings only know patterns of parallel lines,
// so every straight piece of the cell becomes a family of dashed lines that meets all of its copies.
#pragma once

#include <span>

#include "core/values/hatch_patterns.h"
#include "platform/host/geometry/ge_curves.h"

struct MsPatternCell {              // in UORs
  KyGePoint3d localLow, localHigh;  // of its contents
  KyGePoint3d rangeLow, rangeHigh;  // as its header tells
  double rowSpacing = 0.0;          // these two are not scaled with the cell
  double columnSpacing = 0.0;
  double scale = 1.0;
};

// The pieces are in drawing units. NothingMade: the cell has no size.
[[nodiscard]] Status addCellPatternLines(const MsPatternCell& cell, std::span<const KyGeLineSeg2d> pieces,
                                         MsHatchPattern& pattern);
