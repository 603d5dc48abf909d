// What covers what in the order of drawing: by boxes, as it looks from above.
#pragma once

#include "platform/host/geometry/ge.h"

class KyDbEntity;
class MsBlockTests;

bool isShown(const KyDbEntity& entity);                            // by itself and its layer
KyDbExtents shownBoxOf(const KyDbEntity& entity);                  // empty for what shows nothing
bool coversOthers(const KyDbEntity& entity, MsBlockTests& tests);  // a fill, an image, or what holds a fill
bool overlap(const KyDbExtents& a, const KyDbExtents& b);
// The line of a curve can lead around the box, though theirs overlap; of anything else the boxes count.
bool reachesInto(const KyDbEntity& entity, const KyDbExtents& box);
// So can all that a block shows, such as the frame of a sheet.
bool partReachesInto(const KyDbEntity& entity, const KyDbExtents& box);
