// Where a drawing comes to lie in the design plane of a version 7 file, whose coordinates are 32-bit integers.
#pragma once

#include "core/values/design_plane.h"

class KyDbBlockTableRecord;
class KyDbDatabase;
class MsModelBase;
class MsModelSettingsBase;

// Without settings a unit of the drawing is one of resolution.
DesignPlane designPlaneOf(const MsModelSettingsBase* settings, const KyDbDatabase* drawing, bool masterUnits);

// The identity when the extents fit the design plane, else the way of their middle to its own, in whole master units;
// what is too large in itself is scaled too, by a power of ten. What shows enlarged is scaled until its whole units of
// resolution are fine enough for that, as far as it fits. Database and model are those of the current context when
// null.
KyGeMatrix3d computeV7PlacementTransform(const KyDbExtents& extents, bool masterUnits, KyDbDatabase* database,
                                         MsModelBase* model, double shownScale = 1.0);
// For the block as it lies around its base point.
KyGeMatrix3d computeBlockV7PlacementTransform(const KyDbBlockTableRecord& block, MsModelBase* model,
                                              double shownScale = 1.0);

// A drawing keeps its coordinates: the file's global origin takes up the way.
struct MsPlaceInPlane {
  KyGeMatrix3d placement;    // a scaling, or the identity
  KyGePoint3d globalOrigin;  // UORs
};
// The model's own origin stays where the drawing fits with it, but not around zero.
MsPlaceInPlane findPlaceInPlane(const KyDbBlockTableRecord& layout, bool masterUnits, MsModelBase& model);
// With the point in the middle of the plane; null: the centre of the extents.
MsPlaceInPlane placeAroundPoint(const KyDbBlockTableRecord& layout, const KyGePoint3d* point, bool masterUnits,
                                MsModelBase& model);
