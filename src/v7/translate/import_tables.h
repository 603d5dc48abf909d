// The tables of the drawing that an import fills before it converts elements, so that these find their layers
// and linetypes. All work on the current context, and are called in the order of this file.
#pragma once

#include "platform/host/runtime/status.h"

namespace v7 {

[[nodiscard]] Status importUnits();  // and readout formats
[[nodiscard]] Status importLineStyles();
[[nodiscard]] Status createLayersForLevels();
[[nodiscard]] Status importViews();
[[nodiscard]] Status importViewports();
[[nodiscard]] Status importUcsTable();
[[nodiscard]] Status importMLineStyle();

[[nodiscard]] Status importTables();  // all of them but the units

// Behind the elements, which make the blocks that they place.
[[nodiscard]] Status importUnplacedCells();

}  // namespace v7
