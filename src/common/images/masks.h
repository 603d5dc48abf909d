// Masks: areas that a design fills in the colour of its background, and that a drawing holds as wipeouts. As hatches
// they would print black.
#pragma once

#include <memory>
#include <vector>

#include "platform/host/entities/db_image.h"

class KyDbBlockTableRecord;
class KyDbHatch;

// Through the first point of the outline, in the plane of the normal, on the smallest square from a corner of its box.
// That of a flat design faces away.
[[nodiscard]] Status makeWipeout(const std::vector<KyGePoint3d>& outline, const KyGeVector3d& normal, bool is3D,
                                 std::unique_ptr<KyDbWipeout>& wipeout);
// Erases the hatch and puts a mask without a frame in its place, whose id it gives back. Where there can be no masks
// the hatch stays, and so does one of several loops, as a mask has a single outline.
[[nodiscard]] Status replaceByMask(KyDbHatch& hatch, KyDbBlockTableRecord& target, KyDbObjectId& id);
