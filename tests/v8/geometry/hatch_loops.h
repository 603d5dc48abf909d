// A hatch loop with a straight, a circular and an elliptical edge.
#pragma once

#include <gtest/gtest.h>

#include "common/fills/hatch_loop.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"

// A box of 4 by 2, clockwise, with half a circle on its right and half an ellipse on its left.
inline void appendClockwiseLoop(KyDbHatch& hatch) {
  MsHatchLoop loop;
  loop.appendSegment({1, 3}, {5, 3});
  loop.appendCurve(std::make_shared<KyGeCircArc2d>(KyGePoint2d{5, 2}, 1, -kPi / 2, kPi / 2, KyGeVector2d{1, 0}, true),
                   HatchEdgeType::CircularArc);
  loop.appendSegment({5, 1}, {1, 1});
  loop.appendCurve(std::make_shared<KyGeEllipArc2d>(KyGePoint2d{1, 2}, KyGeVector2d{-1, 0}, KyGeVector2d{0, 1}, 2, 1,
                                                    -kPi / 2, kPi / 2),
                   HatchEdgeType::EllipticalArc);
  ASSERT_EQ(hatch.appendLoop(hatchloop::kExternal, loop.curves(), loop.edgeTypes()), Status::Ok);
}
