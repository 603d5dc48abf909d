/*
 * Gathers outlines into loops for a hatch: an element supplies its own boundary through a virtual
 * call, while a row of points becomes straight segments.
 */
#include "v7/fills/hatch_loops.h"

#include "v7/element/graphic_element.h"

Status appendAsLoop(const MsV7GrElement& element, KyDbHatch& hatch, MsV7HatchLoops& loops) {
  MsV7HatchLoop loop;
  // The loop is handed over only after success, so a failed boundary leaves the list as it was.
  if (Status status = element.appendHatchBoundary(loop, hatch); failed(status)) return status;
  loops.append(std::move(loop));
  return Status::Ok;
}

template <class Point>
Status appendStraightEdges(MsV7HatchLoop& loop, int loopType, std::span<const Point> points, KyDbHatch& hatch) {
  std::vector<KyGeLineSeg2d> edges;
  // The edges are gathered aside first, so a failure adds no segment to the loop.
  if (Status status = appendStraightEdges<Point>(edges, points, hatch); failed(status)) return status;
  for (const KyGeLineSeg2d& edge : edges) loop.appendSegment(loopType, edge.startPoint(), edge.endPoint());
  return Status::Ok;
}

template Status appendStraightEdges(MsV7HatchLoop&, int, std::span<const KyGePoint2d>, KyDbHatch&);
template Status appendStraightEdges(MsV7HatchLoop&, int, std::span<const KyGePoint3d>, KyDbHatch&);
