// A shared cell definition as the pattern of a hatch.
#include "common/fills/hatch_setup.h"
#include "common/fills/pattern_lattice.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/cells/shared_cell.h"
#include "v7/fills/patterned_hatch.h"

Status MsV7SharedCellDef::toDwgHatchPattern(const MsV7PatternedHatch& fill, const KyDbHatch& hatch,
                                            MsHatchPattern& pattern) const {
  pattern.name = customPatternName(getDefinitionName());
  std::vector<KyGeLineSeg2d> pieces;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    // A component that the cast turns down adds no curves, and the others still count. All of them
    // go into the plane that the normal and elevation of the hatch give.
    const MsV7GrElement* component = cast(getChild(i));
    if (component) component->appendCurvePieces2d(pieces, hatch.normal(), hatch.elevation());
  }
  // The values are matched by position, so their order must follow the members of MsPatternCell.
  const MsPatternCell cell{getLocalLow(),     getLocalHigh(),          getRangeLow(),  getRangeHigh(),
                           fill.getSpacing(), fill.getSecondSpacing(), fill.getScale()};
  return addCellPatternLines(cell, pieces, pattern);
}
