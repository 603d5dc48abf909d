// Where a drawing comes to lie in the design plane of a version 7 file, whose coordinates are 32-bit integers.
#pragma once

#include <unordered_set>
#include <vector>

#include "core/values/design_plane.h"
#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;
class KyDbDatabase;
class MsModelBase;
class MsModelSettingsBase;

// Without settings a unit of the drawing is one of resolution.
DesignPlane designPlaneOf(const MsModelSettingsBase* settings, const KyDbDatabase* drawing, bool masterUnits);

// See DesignPlane::fit. Database and model are those of the current context when null.
KyGeMatrix3d computeV7PlacementTransform(const KyDbExtents& extents, bool masterUnits, KyDbDatabase* database,
                                         MsModelBase* model);
// For the block as it lies around its base point.
KyGeMatrix3d computeBlockV7PlacementTransform(const KyDbBlockTableRecord& block, MsModelBase* model,
                                              double shownScale = 1.0);

struct MsFarEntities {
  std::vector<KyDbObjectId> ids;            // a plane around the middle of what shows doesn't hold these
  std::unordered_set<KyDbObjectId> astray;  // of them, those that are hidden or lie far from all others
  std::size_t shownAstray = 0;
  std::size_t shownInAll = 0;
  KyDbExtents rest;  // the room that all others take

  bool areFewAstray() const { return 20 * shownAstray <= shownInAll; }
};
MsFarEntities findFarEntities(const KyDbBlockTableRecord& layout, const DesignPlane& plane);

// A drawing keeps its coordinates: the file's global origin takes up the way.
struct MsPlaceInPlane {
  KyGeMatrix3d placement;    // a scaling, or the identity
  KyGePoint3d globalOrigin;  // UORs
  std::unordered_set<KyDbObjectId> leftOut{};
};
// What lies too far away is left out where it is hidden or little: all lengths would be wrong for its sake.
// The origin is the model's own, where the drawing fits with it, or else zero; for drawings that don't fit around zero
// a new one.
MsPlaceInPlane findPlaceInPlane(const KyDbBlockTableRecord& layout, bool masterUnits,
                                const MsModelSettingsBase& settings);
struct MsLeftOutOfPlane {  // of the layout at hand, as its file knows it
  std::unordered_set<KyDbObjectId> entities;
};
// With the point in the middle of the plane; null: the centre of the extents.
MsPlaceInPlane placeAroundPoint(const KyDbBlockTableRecord& layout, const KyGePoint3d* point, bool masterUnits,
                                const MsModelSettingsBase& settings);
