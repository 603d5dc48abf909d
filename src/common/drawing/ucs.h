// What the coordinate system of a design file needs to become a UCS record.
#pragma once

#include "platform/host/geometry/ge.h"

inline constexpr const wchar_t* kAnonymousUcsName = L"AnonymousAcs";

inline bool areUcsAxes(const KyGeVector3d& x, const KyGeVector3d& y) {
  return !x.isZeroLength() && !y.isZeroLength() && x.isPerpendicularTo(y);
}
