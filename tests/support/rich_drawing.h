// A drawing that holds one of every kind of entity, nested and mirrored blocks, and texts of every justification, each
// with looks of its own. An image is among them when the host's image module is loaded.
#pragma once

#include "data/drawing.h"
#include "platform/host/geometry/ge.h"

// In cells of 20 x 20 from the origin, then moved to that place.
void fillWithEveryKind(Drawing& drawing, const KyGeMatrix3d& place);
