#include "v8/geometry/round_element.h"

#include <algorithm>

#include "platform/dgn/element/curves.h"
#include "platform/host/geometry/ge.h"

rotMatrix MsRoundElement::getAxes() const {
  return rotMatrix::FromColumns(m_geometry.x, m_geometry.y, m_geometry.normal());
}

Status MsRoundElement::readGeometry(const ElementHandle& handle, bool isEllipse) {
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  const std::optional<CurveVector> curves = ICurvePathQuery::ElementToCurveVector(handle);
  const _dEllipse3d* stored = curves && curves->front() ? curves->front()->GetArcCP() : nullptr;
  if (!stored || (stored->IsFullEllipse() && curves->IsClosedPath()) != isEllipse) return Status::InvalidInput;

  MsArcGeometry arc;
  rotMatrix axes;
  stored->GetScaledRotMatrix(arc.center, axes, arc.primary, arc.secondary, arc.start, arc.sweep);
  const KyGeVector3d x = axes.GetColumn(0), normal = x.crossProduct(axes.GetColumn(1));
  const double all = arc.center.x + arc.center.y + arc.center.z + arc.primary + arc.secondary + arc.start + arc.sweep;
  if (!std::isfinite(all + normal.length())) return Status::InvalidInput;

  arc.is3D = is3d();
  arc.sweep = std::clamp(arc.sweep, -kTwoPi, kTwoPi);  // the host would drop the full turn
  if (!normal.isZeroLength()) arc.setAxes(x, normal);
  if (!is3d()) arc.center.z = 0.0;
  if (!is3d() && normal.z < 0.0) {  // seen from behind, it runs the other way round
    arc.start = -arc.start;
    arc.sweep = -arc.sweep;
  }
  m_geometry = arc;
  return Status::Ok;
}
