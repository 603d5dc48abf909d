// The outline of closed elements as a hatch takes it: loops of 2D curves in host coordinates, in the hatch's plane.
#pragma once

#include "common/fills/boundaries.h"
#include "common/fills/hatch_loop.h"

class KyDbHatch;
class MsV7GrElement;

class MsV7HatchLoop : public MsHatchLoop {
 public:
  int type() const { return m_type; }
  void setType(int type) { m_type = type; }
  void clear() { *this = MsV7HatchLoop(); }

  // The type of the last curve is that of the loop: hatchloop::kExternal, or kDefault for holes and full ellipses.
  void appendCurve(int loopType, KyGeCurvePtr curve, HatchEdgeType edgeType) {
    if (curve) m_type = loopType;
    MsHatchLoop::appendCurve(std::move(curve), edgeType);
  }
  void appendSegment(int loopType, const KyGePoint2d& start, const KyGePoint2d& end) {
    m_type = loopType;
    MsHatchLoop::appendSegment(start, end);
  }

 private:
  int m_type = hatchloop::kDefault;
};

class MsV7HatchLoops {
 public:
  void append(MsV7HatchLoop loop) { m_loops.push_back(std::move(loop)); }
  auto begin() const { return m_loops.begin(); }
  auto end() const { return m_loops.end(); }
  std::size_t size() const { return m_loops.size(); }

 private:
  std::vector<MsV7HatchLoop> m_loops;
};

// The boundary of an element as one loop.
[[nodiscard]] Status appendAsLoop(const MsV7GrElement& element, KyDbHatch& hatch, MsV7HatchLoops& loops);

// Straight edges from point to point, those of an element in UORs. Points of 3D elements go into the plane of the
// hatch, whose elevation follows the first one. Points that coincide with the one before add nothing.
template <class Point>
[[nodiscard]] Status appendStraightEdges(MsV7HatchLoop& loop, int loopType, std::span<const Point> points,
                                         KyDbHatch& hatch);
