// A drawing that holds one of every kind of entity, nested and mirrored blocks, and texts of every justification, each
// with looks of its own. An image is among them when the host's image module is loaded.
#pragma once

#include "data/drawing.h"
#include "platform/host/geometry/ge.h"

// In cells, ten in a row, then moved to that place. -> what stands in each cell.
std::vector<std::string> fillWithEveryKind(Drawing& drawing, const KyGeMatrix3d& place, KyDbObjectId block = {});
// The kind in whose cell the point lies, or "elsewhere".
std::string richKindAt(const std::vector<std::string>& kinds, const KyGePoint3d& point);
