// The scale between the active model of the current context (the master) and a model that it attaches. On the side of
// the drawing each of the two counts in a unit of its own, and from its own global origin.
#pragma once

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

class MsModelBase;
class MsModelSettingsBase;

struct MsReferenceUnits {  // the defaults stand for a model of which nothing is known
  double uor = 1.0;        // metres in one unit of resolution
  double unit = 1.0;       // metres in one unit of the drawing or underlay that stands for the model
  KyGePoint3d globalOrigin;
  bool isUnknownSystem = false;  // neither metric nor English

  KyGePoint3d toDrawing(const KyGePoint3d& point) const {
    return KyGePoint3d() + (point - globalOrigin) * (uor / unit);
  }
  KyGePoint3d toDesign(const KyGePoint3d& point) const { return globalOrigin + point.toVector() * (unit / uor); }
};

MsReferenceUnits computeReferenceUnits(MsModelBase* model);  // as an import of it counts; null: the defaults
MsReferenceUnits computeUnderlayUnits(const MsModelSettingsBase& settings, bool useMasterUnits);
MsReferenceUnits computeExportedUnits(const MsModelSettingsBase& settings, int drawingLunits);
MsReferenceUnits unitsOfMaster();

// What an attachment's scale of 1 means: a metre shows as a metre, or a UOR as a UOR. Models of which only one has
// units of a known system are compared by their UORs in any case.
enum class ScaleMode : bool { Uors, TrueScale };
ScaleMode usableScaleMode(ScaleMode mode, const MsReferenceUnits& attached);
// The scale of the block reference or underlay for an attachment's scale of 1.
double computeReferenceScale(const MsReferenceUnits& attached, ScaleMode mode);
double dwgReferenceScale(const KyString& drawingPath, ScaleMode mode);  // the same for an attached drawing

struct MsReferencePlacement {
  KyGeMatrix3d transform;
  double scale = 1.0;  // which the transform holds too
};
