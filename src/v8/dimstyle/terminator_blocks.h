// Cells as arrowheads. The host scales an arrowhead by the arrow size, so each such cell gets a block of unit size that
// shows it, with a tail from the origin to (-1, 0).
#pragma once

#include <map>

#include "common/dimensions/arrowheads.h"
#include "core/values/colors.h"
#include "v8/element/element_types.h"

class MsSharedCellDef;
struct DimStyleRecord;

struct MsTerminatorLook {
  double height = 0.0;  // UORs
  double width = 0.0;
  std::uint32_t lineStyle = v8::kStyleByCell;
  std::uint32_t weight = kDgnByCell;
  std::uint32_t color = kDgnByCell;
};

// One for each cell and conversion; none for a terminator without size.
[[nodiscard]] Status createTerminatorBlock(const MsSharedCellDef& definition, KyDbObjectId cellBlock,
                                           const MsTerminatorLook& look);

// The arrowhead that shows the current file's cell of that name: its terminator block, its own block where it gets
// none, or the host's own arrowhead of that name. Blocks are made when they are missing. Neither, and no failure, when
// the file has no such cell.
[[nodiscard]] Status findOrMakeArrowhead(const KyString& cellName, const MsTerminatorLook& look, DimArrowhead& head);
[[nodiscard]] Status findOrMakeTerminatorBlock(MsSharedCellDef& definition, const MsTerminatorLook& look,
                                               KyDbObjectId& block);

using MsTerminatorBlocks = std::map<KyString, DimArrowhead>;  // by the cell's name
[[nodiscard]] Status buildTerminatorBlocks(const DimStyleRecord& style, MsTerminatorBlocks& blocks);

// The host's text style for a text that has this font and nothing else.
[[nodiscard]] Status dimensionTextStyleForFont(std::uint32_t font, KyDbObjectId& style);
