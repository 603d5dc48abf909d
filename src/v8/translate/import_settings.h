// What the settings of a file and its model become in the drawing. All work on the current context: the units before
// anything else, the others when all spaces are filled.
#pragma once

#include "platform/host/runtime/status.h"

[[nodiscard]] Status importUnits();
// The layers that came with external references take the looks that the attachments give their levels.
[[nodiscard]] Status applyReferenceLevelOverrides();
[[nodiscard]] Status importHeaderVariables();
[[nodiscard]] Status importSummaryInfo();  // with the thumbnail
