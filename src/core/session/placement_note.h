// Tells the host of a drawing that the design plane of a version 7 file holds only scaled, and what lies so far out.
#pragma once

class KyDbBlockTableRecord;
class KyGeMatrix3d;

void reportPlacement(const KyGeMatrix3d& placement, const KyDbBlockTableRecord& layout);
