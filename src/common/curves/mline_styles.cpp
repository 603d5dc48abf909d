/*
 * Copies the caps and joints of a multiline style to and from plain values, bringing the cap
 * angles into the host's range on the way in only.
 */
#include "common/curves/mline_styles.h"

#include <algorithm>
#include <cmath>

#include "platform/host/database/db_dictionary.h"
#include "platform/host/geometry/ge.h"

namespace {

double dwgCapAngle(double angle) {
  if (!std::isfinite(angle)) return 90.0 * kDegree;
  const double rest = std::fmod(angle, kPi);
  // The remainder has the sign of the angle, so -45 degrees becomes 135. A positive multiple of
  // 180 counts as 180 and is held at 165, whereas 0 is held at 15.
  const bool isHalfTurn = rest < 0.0 || (rest == 0.0 && angle > 0.0);
  return std::clamp(isHalfTurn ? rest + kPi : rest, 15.0 * kDegree, 165.0 * kDegree);
}

}  // namespace

void setDwgMLineOutline(KyDbMlineStyle& style, const MsMLineOutline& outline) {
  style.setStartAngle(dwgCapAngle(outline.start.angle));
  style.setStartInnerArcs(outline.start.innerArcs);
  style.setStartRoundCap(outline.start.round);
  style.setStartSquareCap(outline.start.square);
  style.setEndAngle(dwgCapAngle(outline.end.angle));
  style.setEndInnerArcs(outline.end.innerArcs);
  style.setEndRoundCap(outline.end.round);
  style.setEndSquareCap(outline.end.square);
  style.setShowMiters(outline.showsJoints);
}

MsMLineOutline getDwgMLineOutline(const KyDbMlineStyle& style) {
  return {{style.startAngle(), style.startInnerArcs(), style.startRoundCap(), style.startSquareCap()},
          {style.endAngle(), style.endInnerArcs(), style.endRoundCap(), style.endSquareCap()},
          style.showMiters()};
}
