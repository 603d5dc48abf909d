/*
 * Stores four corner points and moves, measures, tests and draws them. Drawing takes its order
 * from the virtual outline(), so filled areas differ from faces without drawing code of their own.
 * Filled areas also carry a normal and a thickness through a transform before the base class moves
 * the corners.
 */
#include "platform/host/entities/db_face.h"

#include "platform/host/geometry/plane_move.h"
#include "platform/host/geometry/points_plane.h"

Status KyDbFourCorners::cornerAt(int index, KyGePoint3d& point) const {
  if (index < 0 || index > 3) return Status::IndexOutOfRange;
  point = m_corners[index];
  return Status::Ok;
}

Status KyDbFourCorners::setCornerAt(int index, const KyGePoint3d& point) {
  if (index < 0 || index > 3) return Status::IndexOutOfRange;
  m_corners[index] = point;
  return Status::Ok;
}

Status KyDbFourCorners::transformBy(const KyGeMatrix3d& matrix) {
  for (KyGePoint3d& corner : m_corners) corner.transformBy(matrix);
  return Status::Ok;
}

Status KyDbFourCorners::getGeomExtents(KyDbExtents& extents) const {
  extents = KyDbExtents();
  for (const KyGePoint3d& corner : m_corners) extents.addPoint(corner);
  return Status::Ok;
}

bool KyDbFourCorners::isPlanar() const {
  return pointsPlanarity({std::begin(m_corners), std::end(m_corners)}) != Planarity::NonPlanar;
}

Status KyDbFourCorners::plane(KyGePlane& plane, Planarity& kind) const {
  kind = pointsPlanarity({std::begin(m_corners), std::end(m_corners)}, &plane);
  return Status::Ok;
}

bool KyDbFourCorners::worldDraw(KyGiWorldDraw* draw) const {
  std::vector<KyGePoint3d> points;
  // Corners 2 and 3 are neighbours in both outline orders, so a triangle stored as a, b, c, c
  // yields three points either way.
  for (int corner : outline())  // three corners are given as four with the last one twice
    if (points.empty() || !(points.back() == m_corners[corner])) points.push_back(m_corners[corner]);
  return draw->geometry().polygon(static_cast<int>(points.size()), points.data());
}

void KyDbFourCorners::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  const char* const names[] = {"corner0", "corner1", "corner2", "corner3"};
  for (int i = 0; i < 4; ++i) fields.field(names[i], m_corners[i]);
}

Status KyDbFilledCorners::transformBy(const KyGeMatrix3d& matrix) {
  const PlaneMove move(m_normal, matrix);
  // Without a positive scale the normal and thickness stay, while the corners still move. A
  // negative thicknessScale goes into the normal: thickness 5 with -2 becomes 10 along the
  // reversed normal, so thickness keeps its sign.
  if (move.scale > 0.0) {
    m_normal = move.thicknessScale < 0.0 ? -move.normal : move.normal;
    m_thickness *= std::abs(move.thicknessScale);
  }
  return BaseClass::transformBy(matrix);
}

void KyDbFilledCorners::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
}
