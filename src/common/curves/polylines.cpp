/*
 * Translates between host entities and plain lists of world points with a start and an end width.
 * Reading tries one entity class after another and reports what it found; writing builds a
 * polyline in one plane, or a spline of degree 1 where the points share none. spreadWidths works
 * on a finished polyline and expects its vertices to match the points index for index.
 */
#include "common/curves/polylines.h"

#include <algorithm>

#include "core/geometry/geometry.h"
#include "core/geometry/polyline_vertices.h"
#include "core/values/tolerance.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_spline.h"

Status getEntityWidths(const KyDbEntity& entity, MsWidths& widths) {
  widths = {};
  double unused;
  if (const KyDbPolyline* polyline = KyDbPolyline::cast(&entity)) {
    // The vertex at which the last open segment starts: of five vertices it is number 3. With
    // fewer than two vertices there is no segment and the widths stay 0.
    const int last = polyline->numVerts() - 2;
    if (last < 0 || !polyline->hasWidth()) return Status::Ok;
    if (Status status = polyline->getWidthsAt(0, widths.start, unused); failed(status)) return status;
    return polyline->getWidthsAt(last, unused, widths.end);
  }
  const KyDb2dPolyline* polyline = KyDb2dPolyline::cast(&entity);
  if (!polyline) return Status::Ok;
  std::vector<MsWidths> ofVertices;
  const Status status = visitVertices<KyDb2dVertex>(*polyline, [&](const KyDb2dVertex& vertex) {
    ofVertices.push_back({vertex.startWidth(), vertex.endWidth()});
  });
  // Both widths are held against the first start width, so a first vertex that tapers from 2 to 3
  // already fails.
  const auto isEven = [&](const MsWidths& one) {
    return std::abs(one.start - ofVertices[0].start) < kTiny && std::abs(one.end - ofVertices[0].start) < kTiny;
  };
  // Two vertices make one segment, whose widths the first vertex holds even if it tapers. With
  // three or more, 2-2 everywhere gives 2-2, while a single deviating vertex leaves both at 0.
  if (ofVertices.size() == 2 || (!ofVertices.empty() && std::ranges::all_of(ofVertices, isEven)))
    widths = ofVertices[0];
  return status;
}

Status getPolylineVertices(const KyDbEntity& entity, bool& taken, std::vector<KyGePoint3d>& points) {
  taken = false;
  if (const KyDbPolyline* polyline = KyDbPolyline::cast(&entity)) {
    taken = true;
    // This branch and the spline one replace the contents of points, while the vertex polylines
    // below append to them. Pass an empty vector to get the same result from all.
    points.resize(static_cast<std::size_t>(polyline->numVerts()));
    for (int i = 0; i < polyline->numVerts(); ++i) {
      if (Status status = polyline->getPointAt(i, points[static_cast<std::size_t>(i)]); failed(status)) return status;
    }
  } else if (const KyDb2dPolyline* polyline = KyDb2dPolyline::cast(&entity)) {
    taken = polyline->polyType() == Polyline2dType::Simple;
    if (!taken) return Status::Ok;
    return visitVertices<KyDb2dVertex>(
        *polyline, [&](const KyDb2dVertex& vertex) { points.push_back(polyline->vertexPosition(vertex)); });
  } else if (const KyDb3dPolyline* polyline = KyDb3dPolyline::cast(&entity)) {
    taken = polyline->polyType() == Polyline3dType::Simple;
    if (!taken) return Status::Ok;
    return visitVertices<KyDb3dPolylineVertex>(
        *polyline, [&](const KyDb3dPolylineVertex& vertex) { points.push_back(vertex.position()); });
  } else if (const KyDbSpline* spline = KyDbSpline::cast(&entity)) {
    taken = isStraightSpline(*spline);
    // A curved spline leaves no points, so the loop is skipped and taken stays false.
    points.resize(taken ? static_cast<std::size_t>(spline->numControlPoints()) : 0);
    for (std::size_t i = 0; i < points.size(); ++i) {
      if (Status status = spline->getControlPointAt(static_cast<int>(i), points[i]); failed(status)) return status;
    }
  }
  return Status::Ok;
}

Status createPolyline(const std::vector<KyGePoint3d>& points, KyGeVector3d normal,
                      std::unique_ptr<KyDbPolyline>& polyline) {
  // The elevation below is a distance only with a unit normal: for (0, 0, 2) and a point at height
  // 5 the product would be 10 instead of 5.
  normal = normal.isZeroLength() ? KyGeVector3d::kUnitZ : normal.normal();
  auto made = std::make_unique<KyDbPolyline>(static_cast<int>(points.size()));
  if (Status status = made->setNormal(normal); failed(status)) return status;
  const double elevation = points.empty() ? 0.0 : normal.dotProduct(points[0].toVector());
  if (Status status = made->setElevation(elevation); failed(status)) return status;
  for (const KyGePoint3d& point : points) {
    KyGePoint2d vertex;
    if (Status status = wcsToEcsPoint2d(point, vertex, normal); failed(status)) return status;
    if (Status status = made->addVertexAt(made->numVerts(), vertex); failed(status)) return status;
  }
  // Handed over only when complete; after a failure the caller's pointer is unchanged.
  polyline = std::move(made);
  return Status::Ok;
}

Status spreadWidths(const std::vector<KyGePoint3d>& points, const MsWidths& widths, KyDbPolyline& polyline) {
  double length = 0.0;
  for (std::size_t i = 1; i < points.size(); ++i) length += points[i].distanceTo(points[i - 1]);
  // Points that all coincide have no length to spread a change over, and dividing by it would
  // fail, so they get the start width.
  if (std::abs(widths.start - widths.end) < kTiny || length == 0.0) return polyline.setConstantWidth(widths.start);

  const double growth = (widths.end - widths.start) / length;
  // For points at 0, 1 and 4 on a line and widths from 1 to 3 the growth is 0.5 per unit: the
  // first segment runs from 1 to 1.5, the second from 1.5 to 3.
  double width = widths.start;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const double next = width + growth * points[i].distanceTo(points[i - 1]);
    if (Status status = polyline.setWidthsAt(static_cast<int>(i) - 1, width, next); failed(status)) return status;
    width = next;
  }
  return Status::Ok;
}

Status getFilledOutline(const KyDbFilledCorners& area, std::vector<KyGePoint3d>& points) {
  points.resize(4);
  for (int i = 0; i < 4; ++i) {
    if (Status status = area.getPointAt(i, points[static_cast<std::size_t>(i)]); failed(status)) return status;
  }
  // The host stores the corners in a zigzag, 0-1 and 2-3 being opposite edges, so going round
  // means 0, 1, 3, 2. Only a solid is reduced to three points.
  if (area.isA() == KyDbSolid::desc() && points[2] == points[3]) {
    points.pop_back();
  } else {
    std::swap(points[2], points[3]);
  }
  return Status::Ok;
}

void closeOutline(std::vector<KyGePoint3d>& points) {
  // A lone point is not repeated, and a last point within the tolerance of the first counts as
  // closing already.
  if (points.size() > 1 && points.front().distanceTo(points.back()) > kTiny) points.push_back(points.front());
}

std::unique_ptr<KyDbEntity> createStraightSpline(const std::vector<KyGePoint3d>& points) {
  // A curve of degree 1 runs straight from pole to pole, and clamped knots make it reach the first
  // and the last.
  const std::vector<double> knots = generateKnotVector(static_cast<int>(points.size()), 1, KnotType::Clamped);
  return std::make_unique<KyDbSpline>(1, false, false, false, points, knots, std::vector<double>(), 0.0,
                                      KyGeKnotVector::globalKnotTolerance);
}

bool isStraightSpline(const KyDbSpline& spline) {
  // Closed and periodic ones are left out because their control points alone do not tell that the
  // line returns to its start.
  return spline.degree() == 1 && !spline.isClosed() && !spline.isPeriodic();
}
