/*
 * Keeps a rotation as a scalar q0 and three parts along the axis. The setters go through
 * initFromMatrix, and what turns points, vectors or texts goes through toMatrix. These two have
 * opposite senses: a pure rotation that is set and read back comes out transposed. The formulas
 * count on unit length, and nothing here normalizes.
 */
#include "core/geometry/quaternion.h"

#include <algorithm>
#include <cmath>

#include "core/values/tolerance.h"
#include "platform/host/annotation/db_text.h"

// Of four parts whose squares make 1. A smaller one is inexact, and so would be what is divided by it.
constexpr double kLargeEnough = 0.5;

// Takes a pure rotation. The diagonal gives one part, and sums or differences of mirrored entries,
// divided by four times that part, give the others. A quarter turn with m(1, 0) = 1, m(0, 1) = -1
// and m(2, 2) = 1 makes q0 and q3 both about -0.707.
void MsQuaternion::initFromMatrix(const KyGeMatrix3d& m) {
  auto& [q0, q1, q2, q3] = m_q;
  q0 = -0.5 * std::sqrt(m(0, 0) + m(1, 1) + m(2, 2) + 1.0);
  if (std::abs(q0) > kLargeEnough) {
    const double f = -0.25 / q0;
    q1 = (m(1, 2) - m(2, 1)) * f;
    q2 = (m(2, 0) - m(0, 2)) * f;
    q3 = (m(0, 1) - m(1, 0)) * f;
  } else if (m(0, 0) > m(1, 1) && m(0, 0) > m(2, 2)) {  // also for a root of less than nothing
    // With q0 no larger than 0.5, the greatest diagonal entry marks the largest other part, which
    // is then at least 0.5 and fit to divide by.
    q1 = 0.5 * std::sqrt(m(0, 0) + 1.0 - m(1, 1) - m(2, 2));
    const double f = 0.25 / q1;
    q2 = (m(0, 1) + m(1, 0)) * f;
    q3 = (m(0, 2) + m(2, 0)) * f;
    q0 = (m(2, 1) - m(1, 2)) * f;
  } else if (m(1, 1) <= m(2, 2)) {
    q3 = 0.5 * std::sqrt(m(2, 2) + 1.0 - m(0, 0) - m(1, 1));
    const double f = 0.25 / q3;
    q1 = (m(0, 2) + m(2, 0)) * f;
    q2 = (m(1, 2) + m(2, 1)) * f;
    q0 = (m(1, 0) - m(0, 1)) * f;
  } else {
    q2 = 0.5 * std::sqrt(m(1, 1) + 1.0 - m(0, 0) - m(2, 2));
    const double f = 0.25 / q2;
    q1 = (m(0, 1) + m(1, 0)) * f;
    q3 = (m(1, 2) + m(2, 1)) * f;
    q0 = (m(0, 2) - m(2, 0)) * f;
  }
}

MsQuaternion& MsQuaternion::setFromMatrix(const KyGeMatrix3d& matrix) {
  initFromMatrix(matrix);
  return *this;
}

void MsQuaternion::setFromRotMatrix(const double (&rows)[9]) {
  KyGeMatrix3d matrix;
  for (int entry = 0; entry < 9; ++entry) matrix(entry / 3, entry % 3) = rows[entry];
  initFromMatrix(matrix);
}

KyGeMatrix3d MsQuaternion::toMatrix() const {
  const auto [q0, q1, q2, q3] = m_q;
  KyGeMatrix3d m;
  m(0, 0) = 1.0 - 2.0 * (q2 * q2 + q3 * q3);
  m(0, 1) = 2.0 * (q1 * q2 + q0 * q3);
  m(0, 2) = 2.0 * (q1 * q3 - q0 * q2);
  m(1, 0) = 2.0 * (q1 * q2 - q0 * q3);
  m(1, 1) = 1.0 - 2.0 * (q1 * q1 + q3 * q3);
  m(1, 2) = 2.0 * (q2 * q3 + q0 * q1);
  m(2, 0) = 2.0 * (q1 * q3 + q0 * q2);
  m(2, 1) = 2.0 * (q2 * q3 - q0 * q1);
  m(2, 2) = 1.0 - 2.0 * (q1 * q1 + q2 * q2);
  return m;
}

void MsQuaternion::toRotMatrix(double (&rows)[9]) const {
  const KyGeMatrix3d matrix = toMatrix();
  for (int entry = 0; entry < 9; ++entry) rows[entry] = matrix(entry / 3, entry % 3);
}

void MsQuaternion::toAngleAxis(double& angle, KyGeVector3d& axis) const {
  const double scalar = std::clamp(m_q[0], -1.0, 1.0);  // rounding can carry it past 1
  angle = 2.0 * std::acos(scalar);
  // Near no turn or a full one the sine nears zero and gives no axis, so Z stands in. An identity
  // matrix sets q0 to -1 and thus yields 2 pi, not 0.
  axis = KyGeVector3d::kUnitZ;
  if (std::abs(std::abs(scalar) - 1.0) >= kTiny) axis = KyGeVector3d{m_q[1], m_q[2], m_q[3]} / std::sin(angle / 2.0);
}

KyGePoint3d MsQuaternion::rotatePoint(const KyGePoint3d& point) const {
  return KyGePoint3d(point).transformBy(toMatrix());
}
KyGeVector3d MsQuaternion::rotateVector(const KyGeVector3d& vector) const {
  return KyGeVector3d(vector).transformBy(toMatrix());
}
KyGeVector3d MsQuaternion::inverseRotateVector(const KyGeVector3d& vector) const {
  return KyGeVector3d(vector).transformBy(toMatrix().inverse());
}
KyGePoint3d MsQuaternion::inverseRotateXyz(const KyGePoint3d& point) const {
  return KyGePoint3d(point).transformBy(toMatrix().inverse());
}

// Looks only at the type of the text: the angle comes from the quaternion, and is left alone on
// failure.
Status MsQuaternion::getTextRotation(const KyDbEntity* text, double& angle) const {
  if (!text) return Status::MissingObject;
  if (!KyDbText::cast(text) && !KyDbMText::cast(text)) return Status::NothingMade;
  const KyGeVector3d normal = rotateVector(KyGeVector3d::kUnitZ);
  KyGeVector3d reference = KyGeVector3d::kUnitZ.crossProduct(normal);
  // The cross product vanishes here, so X or -X takes its place.
  if (normal.isParallelTo(KyGeVector3d::kUnitZ)) reference = {normal.z > 0.0 ? 1.0 : -1.0, 0.0, 0.0};
  // From the turned X to the reference about -normal is the same angle as from the reference to
  // the turned X about normal.
  angle = rotateVector(KyGeVector3d::kUnitX).angleTo(reference, -normal);
  return Status::Ok;
}
