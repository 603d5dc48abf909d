// Whether a drawing fits a 2D design file: everything in it lies in the XY plane and looks along Z.
#pragma once

#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;
class KyDbEntity;

// External references and overlays can be looked into or passed over.
enum class FollowReferences : bool { No, Yes };

[[nodiscard]] Status layoutNeeds3d(KyDbObjectId layout, FollowReferences follow, bool& needs3d);
// Looks at the views of the drawing's screen tiles and at their coordinate systems.
[[nodiscard]] Status viewportsNeed3d(const KyDbDatabase* drawing, FollowReferences follow, bool& needs3d);
[[nodiscard]] Status blockNeeds3d(const KyDbBlockTableRecord* block, FollowReferences follow, bool& needs3d);
