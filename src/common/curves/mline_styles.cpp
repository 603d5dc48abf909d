#include "common/curves/mline_styles.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/host/database/db_dictionary.h"

namespace {

double dwgCapAngle(double angle) {
  constexpr double kDegree = std::numbers::pi / 180.0;
  if (!std::isfinite(angle)) return 90.0 * kDegree;
  const double rest = std::fmod(angle, std::numbers::pi);
  const bool isHalfTurn = rest < 0.0 || (rest == 0.0 && angle > 0.0);
  return std::clamp(isHalfTurn ? rest + std::numbers::pi : rest, 15.0 * kDegree, 165.0 * kDegree);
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
