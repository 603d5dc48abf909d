/*
 * Turns vectors between the frame of a text and the design, and carries its place to and from a
 * drawing. A flag fixed at construction chooses the source: the orientation in 3D, the rotation
 * angle in 2D, where z stays as it is. setFromDwg fills origin and turn together, and
 * orientDwgText hands normal and angle back; toDwg and fromDwg convert points alone.
 */
#include "v7/annotation/text_place.h"

#include "core/session/first_failure.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"
#include "text/text_placement.h"

namespace {

KyGeVector3d turned(const KyGeVector3d& vector, double angle) {
  const KyGeVector2d result = KyGeVector2d{vector.x, vector.y}.rotateBy(angle);
  return {result.x, result.y, vector.z};
}

}  // namespace

KyGeVector3d MsV7TextPlace::toDesign(const KyGeVector3d& vector) const {
  return m_is3D ? m_orientation.rotateVector(vector) : turned(vector, m_rotation);
}

KyGeVector3d MsV7TextPlace::toText(const KyGeVector3d& vector) const {
  return m_is3D ? m_orientation.inverseRotateVector(vector) : turned(vector, -m_rotation);
}

void MsV7TextPlace::turnAround() {
  // Both forms are turned, whichever the file uses. The orientation is rebuilt from its old normal
  // and the reversed x, so the text stays in its plane.
  m_rotation += kPi;
  m_orientation = alignTextOrientation(m_orientation.rotateVector(KyGeVector3d::kUnitZ),
                                       -m_orientation.rotateVector(KyGeVector3d::kUnitX));
}

MsV7TextPlace::Seen MsV7TextPlace::setFromDwg(const KyGePoint3d& position, const KyGeVector3d& normal,
                                              double rotation) {
  m_origin = fromDwg(position);
  if (m_is3D) {
    m_orientation = computeOrientation(normal, rotation);
    return Seen::FromFront;
  }
  m_rotation = rotation;
  if (normal.isEqualTo(KyGeVector3d::kUnitZ)) return Seen::FromFront;
  // A 2D file keeps just an angle, so the direction of the line in space is flattened onto the
  // plane and measured there.
  const KyGeVector3d direction = computeOrientation(normal, rotation).rotateVector(KyGeVector3d::kUnitX);
  m_rotation = std::atan2(direction.y, direction.x);
  return normal.z < 0.0 ? Seen::FromBehind : Seen::FromFront;
}

Status MsV7TextPlace::orientDwgText(KyDbText& text) const {
  double rotation = m_rotation;
  if (m_is3D) {
    if (Status status = m_orientation.getTextRotation(&text, rotation); failed(status)) return status;
  }
  FirstFailure result;
  // In 2D this is always the unit z, since turned leaves z alone.
  result.add(text.setNormal(toDesign(KyGeVector3d::kUnitZ)));
  result.add(text.setRotation(rotation));
  return result.status();
}

KyGePoint3d MsV7TextPlace::toDwg(const KyGePoint3d& point) const {
  return m_is3D ? convertPointDgn2Dwg(point) : convertPoint2dTo3dDgn2Dwg({point.x, point.y});
}

KyGePoint3d MsV7TextPlace::fromDwg(const KyGePoint3d& point) const {
  if (m_is3D) return convertPointDwg2Dgn(point, GlobalOrigin::Add);
  const KyGePoint2d inPlane = convertPoint3dTo2dDwg2Dgn(point, GlobalOrigin::Add);
  return {inPlane.x, inPlane.y, 0.0};
}
