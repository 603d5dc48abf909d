// The factors between design file and drawing in one context, worked out once and not for every coordinate.
#pragma once

#include "platform/host/geometry/ge.h"

class MsScales {
 public:
  MsScales() = default;  // for no context: nothing changes
  MsScales(double unitScale, double uorScale, const KyGeMatrix3d& placement)
      : toDwg(uorScale / unitScale),
        toDgn(unitScale / uorScale),
        placementScale(placement.scale()),
        isPlaced(!placement.isIdentity(KyGeTol{0.0, 0.0})),
        m_unitScale(unitScale),
        m_uorScale(uorScale) {
    if (isPlaced) inversePlacement = placement.inverse();
  }
  bool isFor(double unitScale, double uorScale) const { return m_unitScale == unitScale && m_uorScale == uorScale; }

  double toDwg = 1.0;  // without the placement
  double toDgn = 1.0;
  double placementScale = 1.0;
  bool isPlaced = false;  // the placement is not the identity
  KyGeMatrix3d inversePlacement;

 private:
  double m_unitScale = 0.0;
  double m_uorScale = 0.0;
};
