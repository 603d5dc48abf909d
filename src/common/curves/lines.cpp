/*
 * Tells endless lines from bounded ones, keeps that difference in a linkage body, and builds rays,
 * construction lines and wide lines from two points. An MsHostLine remembers kind and length on
 * export; after it is read back, kindBetween compares the present ends with that length to choose
 * the kind for createUnboundedLine. The other functions find normals and planes, also for points
 * on one line, which fix no plane by themselves.
 */
#include "common/curves/lines.h"

#include <algorithm>

#include "common/curves/polylines.h"
#include "core/geometry/geometry.h"
#include "core/values/byte_stream.h"
#include "core/values/tolerance.h"

MsLineKind lineKindOf(const KyDbEntity& entity) {
  if (entity.isA() == KyDbLine::desc()) return MsLineKind::Line;
  return KyDbXline::cast(&entity) ? MsLineKind::Xline : KyDbRay::cast(&entity) ? MsLineKind::Ray : MsLineKind::Line;
}

MsHostLine::MsHostLine(const KyDbEntity& entity, const KyGePoint3d& start, const KyGePoint3d& end)
    : m_kind(lineKindOf(entity)), m_length(start.distanceTo(end)) {}

// With a kept length of 100, a ray now 98 long has been trimmed and becomes a line, while one of
// 99.5 stays a ray. An unknown length of 0 keeps the kind, as no distance is less than 0.
MsLineKind MsHostLine::kindBetween(const KyGePoint3d& start, const KyGePoint3d& end) const {
  constexpr double kUntrimmed = 0.99;  // the near end of a ray may have moved
  return start.distanceTo(end) < kUntrimmed * m_length ? MsLineKind::Line : m_kind;
}

Status MsHostLine::read(MsByteStream& stream, std::uint32_t size) {
  std::uint32_t kind;
  if (Status status = stream.readUInt32(kind); failed(status)) return status;
  // The value is taken unchecked; createUnboundedLine returns null for one that is neither ray nor
  // construction line.
  m_kind = static_cast<MsLineKind>(kind);
  // A body shorter than 12 bytes holds no length, so m_length keeps its value.
  return size < kBytes ? Status::Ok : stream.readDouble(m_length);
}

Status MsHostLine::write(MsByteStream& stream) const {
  const Status status = stream.writeUInt32(static_cast<std::uint32_t>(m_kind));
  return failed(status) ? status : stream.writeRaw64(m_length);
}

std::unique_ptr<KyDbEntity> createUnboundedLine(MsLineKind kind, const KyGePoint3d& start, const KyGePoint3d& end) {
  std::unique_ptr<KyDbUnboundedLine> line;
  if (kind == MsLineKind::Ray) line = std::make_unique<KyDbRay>();
  if (kind == MsLineKind::Xline) line = std::make_unique<KyDbXline>();
  if (!line || failed(line->setUnitDir(end - start))) return nullptr;
  line->setBasePoint(kind == MsLineKind::Ray ? start : start + (end - start) / 2.0);  // cannot fail
  return line;
}

KyGeVector3d normalOfLine(const std::vector<KyGePoint3d>& points) {
  const auto distance = [&](const KyGePoint3d& point) { return point.distanceTo(points[0]); };
  // The point farthest from the first gives the steadiest direction. The list must not be empty.
  return normalAcross(*std::ranges::max_element(points, {}, distance) - points[0], KyGeVector3d::kUnitZ);
}

bool lieOnOneLine(const std::vector<KyGePoint3d>& points) {
  constexpr double kSlack = 1e-6;
  const auto reach = [&](const KyGePoint3d& point) { return point.distanceTo(points[0]); };
  const KyGeVector3d along = (*std::ranges::max_element(points, {}, reach) - points[0]).normal();
  // The cross product with a unit vector is as long as the point's distance from the line.
  return std::ranges::all_of(
      points, [&](const KyGePoint3d& point) { return along.crossProduct(point - points[0]).length() <= kSlack; });
}

bool findOutlinePlane(const std::vector<KyGePoint3d>& points, KyGeVector3d& normal, double slack) {
  if (computePointsPlane(points, normal, slack)) return true;
  // The check for an empty list must come first, because lieOnOneLine reads the first point.
  if (points.empty() || !lieOnOneLine(points)) return false;
  normal = normalOfLine(points);
  return true;
}

Status createWideLine(const KyGePoint3d& start, const KyGePoint3d& end, const KyGeVector3d& normal,
                      const MsWidths& widths, std::unique_ptr<KyDbPolyline>& polyline) {
  Status status = createPolyline({start, end}, normalAcross(end - start, normal), polyline);
  for (int vertex : {0, 1}) {
    // After a failure the polyline is not touched again, and the first bad status is returned.
    if (succeeded(status)) status = polyline->setWidthsAt(vertex, widths.start, widths.end);
  }
  return status;
}
