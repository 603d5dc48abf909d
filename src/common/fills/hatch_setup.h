// What makes a host hatch of a fill, whatever the version of its file: patterns of spaced lines, patterns that the
// host does not know, and boundaries that the hatch follows.
#pragma once

#include <optional>

#include "core/values/hatch_patterns.h"

class KyDbHatch;

// The name of the cell that an export makes of a hatch begins so.
inline constexpr const wchar_t* kHatchCellName = L"DWG Hatch: ";

struct MsSpacedLines {
  double spacing = 0.0;  // UORs
  double angle = 0.0;
};
// The hatch has the angle of the first direction already.
[[nodiscard]] Status setSpacedLinePattern(KyDbHatch& hatch, const MsSpacedLines& first,
                                          const std::optional<MsSpacedLines>& second);

// The name of a pattern file and of the entry in it, for a name from a design file.
KyString customPatternName(const KyString& name);
[[nodiscard]] Status setSolidPattern(KyDbHatch& hatch);
// Through a pattern file. Where none can be written the area is filled solid, so that it shows at all, and that is
// told.
[[nodiscard]] Status setCustomPatternOrSolid(KyDbHatch& hatch, MsHatchPattern& pattern);

void followBoundaryObjects(const KyDbHatch& hatch);  // those that its loops were made of tell it when they change
bool hasOpenLoop(const KyDbHatch& hatch);            // of one that was evaluated
