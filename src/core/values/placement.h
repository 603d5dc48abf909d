// Where a drawing comes to lie in the design plane of a version 7 file, whose coordinates are 32-bit integers.
#pragma once

#include "platform/host/geometry/ge.h"

class KyDbBlockTableRecord;
class KyDbDatabase;
class MsModelBase;

// The box around the entities of a block and the insertion points of its references. Without an entity that has
// extents it runs from 0 to 0; without a block it is empty.
KyDbExtents computeBlockExtents(const KyDbBlockTableRecord* block);

// The identity when the extents fit the design plane, else a scaling by a power of ten; what lies far from the origin
// compared with its size is then moved there too. What shows enlarged is scaled until its whole units of resolution are
// fine enough for that, as far as it fits. Database and model are those of the current context when null.
KyGeMatrix3d computeV7PlacementTransform(const KyDbExtents& extents, bool masterUnits, KyDbDatabase* database,
                                         MsModelBase* model, double shownScale = 1.0);
// For the block as it lies around its base point.
KyGeMatrix3d computeBlockV7PlacementTransform(const KyDbBlockTableRecord& block, MsModelBase* model,
                                              double shownScale = 1.0);

void reportPlacement(const KyGeMatrix3d& placement);  // tells the host of one that changes the drawing
