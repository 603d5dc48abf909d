// The design plane of a version 7 file, whose coordinates are 32-bit integers, as the units of a drawing count in it.
#pragma once

#include "platform/host/geometry/ge.h"

class DesignPlane {
 public:
  // Flat files have no heights.
  DesignPlane(double uorsPerUnit, double uorsPerMaster, bool isFlat)
      : m_uorsPerUnit(uorsPerUnit), m_uorsPerMaster(uorsPerMaster), m_isFlat(isFlat) {}

  // See computeV7PlacementTransform.
  KyGeMatrix3d fit(KyDbExtents extents, double shownScale = 1.0) const;
  bool holds(const KyDbExtents& extents, const KyGePoint3d& origin) const;  // where the drawing's 0,0,0 lies, in UORs

  KyGePoint3d toDesign(const KyGeVector3d& way) const { return KyGePoint3d() + way * m_uorsPerUnit; }
  KyGePoint3d inWholeMasterUnits(const KyGePoint3d& origin) const;

 private:
  double m_uorsPerUnit;
  double m_uorsPerMaster;
  bool m_isFlat;
};
