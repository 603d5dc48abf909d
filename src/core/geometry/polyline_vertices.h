// The vertices of polylines that hold them as objects, whether the polyline stands in a drawing or not.
#pragma once

#include "platform/host/entities/db_polyline.h"

// Visits them in order; a vertex that cannot be opened ends the walk with its status.
template <class Vertex, class Polyline, class Visit>
[[nodiscard]] Status visitVertices(const Polyline& polyline, Visit visit) {
  for (auto at = polyline.vertexIterator(); !at->done(); at->step()) {
    if (const auto* loose = Vertex::cast(at->vertex())) {
      visit(*loose);
      continue;
    }
    Vertex* vertex = nullptr;
    if (Status status = polyline.openVertex(vertex, at->vertexId(), OpenMode::Read); failed(status)) return status;
    visit(*KyDbOpened<Vertex>(vertex));
  }
  return Status::Ok;
}
