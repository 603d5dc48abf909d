// The tables of the drawing that an import fills before it converts elements, so that these find their layers,
// linetypes, styles and blocks. All work on the current context, and are called in the order of this file.
#pragma once

#include "platform/host/database/db_object.h"

[[nodiscard]] Status importRegApps();
[[nodiscard]] Status importLineStyles();
enum class CurrentLayer : bool { OfActiveLevel, Kept };
[[nodiscard]] Status importLevels(CurrentLayer current);
[[nodiscard]] Status importTextStyles();
[[nodiscard]] Status importMultilineStyles();
[[nodiscard]] Status importDimensionStyles();
[[nodiscard]] Status importBlocks();  // the block table must be closed
[[nodiscard]] Status importViews();
[[nodiscard]] Status importViewports();

// All of them. Locked layers are unlocked behind the levels, until the context ends.
[[nodiscard]] Status importTables(CurrentLayer current);
