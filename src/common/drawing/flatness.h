// Whether a drawing fits a 2D design file: everything in it lies in the XY plane and looks along Z.
#pragma once

#include "common/drawing/entity_filters.h"

// External references and overlays can be looked into or passed over.
enum class FollowReferences : bool { No, Yes };

// What the version doesn't take counts for nothing.
[[nodiscard]] Status layoutNeeds3d(KyDbObjectId layout, FollowReferences follow, MsTakesEntity takes, bool& needs3d);
[[nodiscard]] Status blockNeeds3d(const KyDbBlockTableRecord* block, FollowReferences follow, MsTakesEntity takes,
                                  bool& needs3d);
// Looks at the views of the drawing's screen tiles and at their coordinate systems.
[[nodiscard]] Status viewportsNeed3d(const KyDbDatabase* drawing, FollowReferences follow, bool& needs3d);
