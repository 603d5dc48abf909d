// Arrowheads of the drawing as cells of the design. A cell is fitted into the size that a terminator has; the block of
// an arrowhead has its own size, in arrow sizes, so its cell says how long one of them is, and comes back as it was.
#pragma once

#include <optional>

#include "platform/host/database/db_object.h"
#include "platform/host/runtime/status.h"
#include "v8/element/element_types.h"

class MsDatabase;
class MsSharedCellDef;

struct MsArrowheadCell {
  MsSharedCellDef* definition = nullptr;  // null for an empty block
  std::optional<double> fittedWidth{};    // in arrow sizes: the terminator's, when createTerminatorBlock made the block
};
// Made when it is missing. One without a DGN id is not in the file yet.
[[nodiscard]] Status exportArrowhead(KyDbObjectId block, MsDatabase& file, MsArrowheadCell& cell);
[[nodiscard]] Status exportArrowheadAsItIs(KyDbObjectId block, MsDatabase& file, MsSharedCellDef*& definition);

// Import: the length in UORs of an arrow size, for the cell of an arrowhead only.
std::optional<double> findArrowSizeOfCell(const MsSharedCellDef& definition, const MsDatabase& file);
// The host's own arrowheads are one arrow size long, and stand in a drawing for the cells that they were in the design.
bool isOwnArrowhead(const MsSharedCellDef& definition, const MsDatabase& file);
double scaleOfCellBlock(const MsSharedCellDef& definition, const MsDatabase& file);  // for a reference to it
