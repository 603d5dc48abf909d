// Tells the host of a drawing that the design plane of a version 7 file holds only scaled, and what lies so far out.
#pragma once

#include "platform/host/runtime/ky_string.h"

class KyDbBlockTableRecord;
class KyDbEntity;
class KyGeMatrix3d;

void reportPlacement(const KyGeMatrix3d& placement, const KyDbBlockTableRecord& layout);
KyString toldFarEntity(const KyDbEntity& entity);  // "line on layer Walls at 1, 2"
KyString coarseSeed();                             // the one that holds what lies far apart, as notes name it
