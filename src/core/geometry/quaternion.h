// The orientation of an element in a 3D design file.
#pragma once

#include <array>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/status.h"

class KyDbEntity;

// Reading a matrix and making one follow opposite conventions, as the stored elements do: toMatrix of what
// initFromMatrix made of M is the transpose of M.
class MsQuaternion {
 public:
  constexpr MsQuaternion() = default;  // not the identity, which is (1, 0, 0, 0)
  constexpr MsQuaternion(double scalar, double x, double y, double z) : m_q{scalar, x, y, z} {}

  double& operator[](int element) { return m_q[static_cast<std::size_t>(element)]; }
  double operator[](int element) const { return m_q[static_cast<std::size_t>(element)]; }

  void initFromMatrix(const KyGeMatrix3d& matrix);
  MsQuaternion& setFromMatrix(const KyGeMatrix3d& matrix);
  void setFromRotMatrix(const double (&rows)[9]);
  KyGeMatrix3d toMatrix() const;
  void toRotMatrix(double (&rows)[9]) const;

  KyGeVector3d rotateVector(const KyGeVector3d& vector) const;
  KyGeVector3d inverseRotateVector(const KyGeVector3d& vector) const;

  // The angle that a text or multi-line text of the host takes in the plane of this orientation.
  [[nodiscard]] Status getTextRotation(const KyDbEntity* text, double& angle) const;

  // ---- No conversion calls these.
  void toAngleAxis(double& angle, KyGeVector3d& axis) const;
  KyGePoint3d rotatePoint(const KyGePoint3d& point) const;
  KyGePoint3d inverseRotateXyz(const KyGePoint3d& point) const;

 private:
  std::array<double, 4> m_q{0.0, 0.0, 0.0, 1.0};  // scalar, x, y, z
};
