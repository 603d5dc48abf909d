// The edges of one hatch loop while the components of an element add to it: 2D curves in host coordinates, in the plane
// of the hatch.
#pragma once

#include "platform/host/entities/hatch_loop.h"

class MsHatchLoop {
 public:
  const KyGeCurveArray& curves() const { return m_curves; }
  const KyGeEdgeTypeArray& edgeTypes() const { return m_edgeTypes; }
  bool isEmpty() const { return m_curves.isEmpty(); }

  void appendCurve(KyGeCurvePtr curve, HatchEdgeType edgeType) {  // null is ignored
    if (!curve) return;
    m_curves.append(std::move(curve));
    m_edgeTypes.append(edgeType);
  }
  void appendSegment(const KyGePoint2d& start, const KyGePoint2d& end) {
    appendCurve(std::make_shared<KyGeLineSeg2d>(start, end), HatchEdgeType::Line);
  }

 private:
  KyGeCurveArray m_curves;
  KyGeEdgeTypeArray m_edgeTypes;
};
