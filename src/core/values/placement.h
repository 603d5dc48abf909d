// Where a drawing comes to lie in the design plane of a version 7 file, whose coordinates are 32-bit integers.
#pragma once

#include "core/values/design_plane.h"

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

// The design whose file an export replaces, as far as there is one. Others may attach it, which they do by its plane.
struct MsReplacedDesign {
  double uor = 0.0;  // metres in a unit of resolution; 0: no design
  KyGePoint3d globalOrigin{};
  double drawingScale = 1.0;  // at which it holds its drawing
  bool isUnread = false;      // there is a file, which nobody could read

  bool hasResolutionOf(MsModelBase& model) const;
  bool isMovedBy(MsModelBase& model, double drawingScale) const;  // as those that attach it see it
};

// A drawing keeps its coordinates: the file's global origin takes up the way.
struct MsPlaceInPlane {
  KyGeMatrix3d placement;    // a scaling, or the identity
  KyGePoint3d globalOrigin;  // UORs
};
// The origin is the model's own, where the drawing fits with it, or else zero; for drawings that don't fit around zero
// a new one.
MsPlaceInPlane findPlaceInPlane(const KyDbBlockTableRecord& layout, bool masterUnits, MsModelBase& model);
// With the point in the middle of the plane; null: the centre of the extents.
MsPlaceInPlane placeAroundPoint(const KyDbBlockTableRecord& layout, const KyGePoint3d* point, bool masterUnits,
                                MsModelBase& model);
