// Which loops of a host hatch bound what it shows. The host fills by how many loops lie around a place, whatever the
// loops' types say; the outlines and holes of a design file say themselves what they are.
#pragma once

#include <vector>

class KyDbHatch;

struct MsHatchIsland {
  int loop = 0;
  int around = 0;  // so many other loops
  int owner = -1;  // the loop whose hole this one is
  bool isHole() const { return owner >= 0; }
};

// The closed loops that count in the hatch's style, each behind those around it.
std::vector<MsHatchIsland> findHatchIslands(const KyDbHatch& hatch);

// Whether the loop is open, and the hatch's style lets one of its type count.
bool isOpenHatchLoopShown(const KyDbHatch& hatch, int loopType);
