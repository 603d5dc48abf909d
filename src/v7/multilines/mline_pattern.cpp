/*
 * Gives the hatch of a multiline's pattern its boundary. The pattern knows only two line numbers
 * and asks the multiline that owns it for the band between them, which is built from vertices and
 * offsets in drawing units.
 */
#include "v7/multilines/mline_pattern.h"

#include "common/curves/multilines.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/coordinates.h"
#include "v7/multilines/mline.h"

Status MsV7MLinePattern::collectLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  MsV7HatchLoop loop;
  const auto& owner = static_cast<const MsV7MLine&>(*getOwner());  // only a multiline makes these patterns
  if (Status status = owner.appendHatchBoundary(loop, hatch, m_firstLine, m_secondLine); failed(status)) return status;
  // An empty boundary is no failure; the hatch just gets no loop from it.
  if (!loop.isEmpty()) loops.append(std::move(loop));
  return Status::Ok;
}

Status MsV7MLine::appendHatchBoundary(MsV7HatchLoop& loop, const KyDbHatch& hatch, std::size_t firstLine,
                                      std::size_t secondLine) const {
  std::vector<KyGePoint3d> vertices;
  for (const KyGePoint3d& vertex : vertexPoints()) vertices.push_back(toDwgPoint(vertex));
  // Stored order, which the two line numbers count in.
  const std::vector<double> offsets = m_look.getDwgOffsets();
  std::vector<KyGeLineSeg2d> edges;
  const Status status = appendBandEdges(edges, vertices, {offsets, firstLine, secondLine, normal()}, hatch.normal());
  // Edges found before a failure are added too, but collectLoops then drops the loop.
  for (const KyGeLineSeg2d& edge : edges) loop.appendSegment(hatchloop::kExternal, edge.startPoint(), edge.endPoint());
  return status;
}
