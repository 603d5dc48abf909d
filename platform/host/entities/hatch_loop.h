// One boundary loop of a hatch: a closed polyline, or edges of four kinds.
#pragma once

#include "platform/host/entities/db_entity.h"

namespace hatchloop {  // bits of a loop's type
constexpr int kDefault = 0x0;
constexpr int kExternal = 0x1;
constexpr int kPolyline = 0x2;
constexpr int kOutermost = 0x10;
constexpr int kNotClosed = 0x20;
}  // namespace hatchloop

using KyGeEdgeTypeArray = KyArray<HatchEdgeType>;

struct HatchEdge {
  HatchEdgeType type = HatchEdgeType::Line;
  KyGeCurvePtr curve = std::make_shared<KyGeLineSeg2d>();  // never changed in place: copies of a hatch share it
  void visitFields(KyDbFields& fields);
};

using HatchRing = std::vector<KyGePoint2d>;  // corners, the first not repeated

struct HatchLoop {
  int type = hatchloop::kDefault;
  std::vector<KyGePoint2d> points;  // of a polyline loop
  std::vector<double> bulges;       // as many, or none
  std::vector<HatchEdge> edges;     // of any other loop
  std::vector<KyDbObjectId> sources;

  std::vector<HatchEdge> allEdges() const;  // those of a polyline loop too
  // The loop as rings of points on its edges, arcs in steps of 3 degrees. The edges need not stand in order.
  // isClosed tells whether all of them closed; gaps that nobody sees count as closed.
  std::vector<HatchRing> rings(bool& isClosed) const;
  void transformBy(const KyGeMatrix2d& matrix);
  bool straighten();  // rings of lines in place of all edges; false, and nothing done, when it is open
  void visitFields(KyDbFields& fields);
};

// The outline of closed entities in the plane of a hatch; false when they make none.
bool outlineOf(const std::vector<KyDbObjectId>& ids, const KyGeVector3d& normal, HatchLoop& loop);
