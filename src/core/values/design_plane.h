// The design plane of a version 7 file, whose coordinates are 32-bit integers, as the units of a drawing count in it.
// Origins are in units of resolution (UORs) and say where 0,0,0 of the drawing lies.
#pragma once

#include "platform/host/geometry/ge.h"

class DesignPlane {
 public:
  static constexpr double kLowest = -2147483648.0, kHighest = 2147483647.0;  // coordinates, on every axis

  // Flat files have no heights.
  DesignPlane(double uorsPerUnit, double uorsPerMaster, bool isFlat)
      : m_uorsPerUnit(uorsPerUnit), m_uorsPerMaster(uorsPerMaster), m_isFlat(isFlat) {}
  DesignPlane scaledBy(double scale) const { return {m_uorsPerUnit * scale, m_uorsPerMaster, m_isFlat}; }

  KyGePoint3d toDesign(const KyGeVector3d& way) const { return KyGePoint3d() + way * m_uorsPerUnit; }
  bool holds(const KyDbExtents& extents, const KyGePoint3d& origin) const;
  // Whether the plane reaches from a block that shows enlarged to its base point: that of a survey in metres, which is
  // moved to a house in millimetres, lies far out.
  bool holdsBase(const KyDbExtents& extents, double shownScale) const;

  // The identity when the extents lie in the plane. What is too large in itself is scaled by a power of ten, and what
  // then lies too far out moves to the middle, by whole master units. What shows enlarged is scaled until its whole
  // units of resolution are fine enough for that, as far as it fits.
  KyGeMatrix3d fit(const KyDbExtents& extents, double shownScale = 1.0) const;
  // Around what lies far out. The steps between such origins are as wide as the plane allows, so that drawings of one
  // region get the same, whoever exports them.
  KyGePoint3d originFor(const KyDbExtents& extents) const;

 private:
  KyDbExtents measure(const KyDbExtents& extents) const;  // in UORs
  double scaleFor(const KyDbExtents& extents, double shownScale) const;
  KyGePoint3d originInSteps(const KyDbExtents& extents, double step) const;

  double m_uorsPerUnit;
  double m_uorsPerMaster;
  bool m_isFlat;
};
