// The block of a design that is missing names the drawing that it would become, and tells of the design: an export
// gives it back under its own name.
#pragma once

#include <optional>

#include "common/references/reference_units.h"
#include "platform/host/runtime/ky_string.h"

class KyDbBlockTableRecord;

struct MsMissingDesign {
  KyString path;
  KyString model;          // empty: the first
  MsReferenceUnits units;  // that its reference was placed by
};
void tellMissingDesign(KyDbBlockTableRecord& block, const MsMissingDesign& design);
std::optional<MsMissingDesign> findMissingDesign(const KyDbBlockTableRecord& block);
