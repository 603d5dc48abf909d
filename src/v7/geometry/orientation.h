// How arcs and ellipses lie: a 2D element is turned about +Z, a 3D one has a quaternion.
#pragma once

#include <cmath>

#include "core/geometry/quaternion.h"
#include "core/values/tolerance.h"

template <class Point>
class MsV7Orientation;

template <>
class MsV7Orientation<KyGePoint2d> {
 public:
  double getRotation() const { return m_rotation; }  // radians, counter-clockwise
  void setRotation(double rotation) { m_rotation = rotation; }
  void setAxes(const KyGeVector3d& x, const KyGeVector3d& /*normal*/) {
    m_rotation = KyGeVector3d::kUnitX.angleTo(x, KyGeVector3d::kUnitZ);
  }
  // From the element's own axes to the design's.
  KyGeVector3d toDesign(const KyGeVector3d& v) const {
    const double c = std::cos(m_rotation), s = std::sin(m_rotation);
    return {c * v.x - s * v.y, s * v.x + c * v.y, v.z};
  }
  template <class Io>
  void fields(Io& io) {
    io.angle(m_rotation);
  }

 private:
  double m_rotation = 0.0;
};

template <>
class MsV7Orientation<KyGePoint3d> {
 public:
  void setAxes(const KyGeVector3d& x, const KyGeVector3d& normal) {  // any length, at a right angle
    KyGeMatrix3d axes;
    axes.setAxes({}, x.normal(), normal.crossProduct(x).normal(), normal.normal());
    m_quaternion.setFromMatrix(axes.transpose());
  }
  KyGeVector3d toDesign(const KyGeVector3d& v) const {
    double size = 0.0;
    for (int i = 0; i < 4; ++i) size += m_quaternion[i] * m_quaternion[i];
    return size < kTiny ? v : m_quaternion.rotateVector(v);  // some files hold zeros
  }
  template <class Io>
  void fields(Io& io) {
    for (int i = 0; i < 4; ++i) io.scaled(m_quaternion[i]);
  }

 private:
  MsQuaternion m_quaternion;
};
