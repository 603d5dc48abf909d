/*
 * Grows one polyline at its end: addVertex projects a world point along the polyline's normal into
 * its plane, and the other adding methods pass their points through it. A vertex carries the
 * widths and bulge of the segment that leaves it, so components go in drawing order and close()
 * comes last. The first failure is returned, and vertices added before it stay.
 */
#include "common/curves/outlines.h"

#include "common/curves/points.h"
#include "core/geometry/geometry.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"

Status MsOutlineBuilder::addVertex(const KyGePoint3d& point, const MsWidths& widths, double bulge) {
  KyGePoint2d vertex;
  if (Status status = wcsToEcsPoint2d(point, vertex, m_polyline.normal()); failed(status)) return status;
  return m_polyline.addVertexAt(m_polyline.numVerts(), vertex, bulge, widths.start, widths.end);
}

Status MsOutlineBuilder::addVertices(std::span<const KyGePoint3d> points, const MsWidths& widths) {
  for (const KyGePoint3d& point : points) {
    if (Status status = addVertex(point, widths); failed(status)) return status;
  }
  return Status::Ok;
}

Status MsOutlineBuilder::addTaperedVertices(std::span<const KyGePoint3d> points, const MsWidths& widths) {
  for (std::size_t i = 0; i < points.size(); ++i) {
    // Each point starts a segment, the last one too: four points with widths from 0 to 4 get 0-1,
    // 1-2, 2-3 and 3-4.
    if (Status status = addVertex(points[i], widths.step(i, points.size())); failed(status)) return status;
  }
  return Status::Ok;
}

Status MsOutlineBuilder::addArc(const MsArcGeometry& arc, const MsWidths& widths) {
  // A bulge is positive counterclockwise about the polyline's normal, so an arc that faces the
  // other way needs the opposite sign.
  const double sweep = arc.normal().dotProduct(m_polyline.normal()) > 0.0 ? arc.sweep : -arc.sweep;
  const KyGePoint3d start = toDwgPoint(arc.startPoint(), arc.is3D);
  // A quarter circle gives tan(pi/8), about 0.414, and a half circle 1. A full turn would need
  // tan(pi/2), which has no finite value, hence the two halves below.
  if (!arc.isFullTurn()) return addVertex(start, widths, std::tan(sweep / 4));
  const double halfTurn = sweep < 0.0 ? -1.0 : 1.0;
  if (Status status = addVertex(start, widths, halfTurn); failed(status)) return status;
  return addVertex(toDwgPoint(arc.pointAtAngle(arc.start + kPi), arc.is3D), widths, halfTurn);
}

Status MsOutlineBuilder::close() {
  KyGePoint2d start, end;
  const int count = m_polyline.numVerts();
  if (count == 0) return Status::Ok;
  if (Status status = m_polyline.getPointAt(0, start); failed(status)) return status;
  if (Status status = m_polyline.getPointAt(count - 1, end); failed(status)) return status;
  double width = 0.0;
  if (Status status = m_polyline.getWidthsAt(count - 1, width, width); failed(status)) return status;
  return start == end ? Status::Ok : m_polyline.addVertexAt(count, start, 0.0, width, width);
}
