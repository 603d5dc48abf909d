// Where a text or a text node stands: a point and, in 2D files, an angle; in 3D files an orientation.
#pragma once

#include "core/geometry/quaternion.h"
#include "core/values/v7_numbers.h"

class KyDbText;

class MsV7TextPlace {
 public:
  explicit MsV7TextPlace(bool is3D) : m_is3D(is3D) {}

  bool is3D() const { return m_is3D; }
  const KyGePoint3d& getOrigin() const { return m_origin; }  // UORs; z 0 in 2D
  void setOrigin(const KyGePoint3d& origin) { m_origin = origin; }
  double getRotation() const { return m_rotation; }  // 2D
  void setRotation(double rotation) { m_rotation = rotation; }
  const MsQuaternion& getOrientation() const { return m_orientation; }  // 3D
  void setOrientation(const MsQuaternion& orientation) { m_orientation = orientation; }

  // Between the design and the frame of the text: x along the line, y upwards.
  KyGeVector3d toDesign(const KyGeVector3d& vector) const;
  KyGeVector3d toText(const KyGeVector3d& vector) const;
  void move(const KyGeVector3d& vector) { m_origin = m_origin + toDesign(vector); }  // in the frame of the text
  void turnAround();                                                                 // by half a turn

  // From a drawing, with the angle in the plane of the normal. Writing in a 2D file is never seen from behind: what is
  // has to be mirrored upwards.
  enum class Seen : std::uint8_t { FromFront, FromBehind };
  Seen setFromDwg(const KyGePoint3d& position, const KyGeVector3d& normal, double rotation);
  // To a drawing: normal and rotation.
  [[nodiscard]] Status orientDwgText(KyDbText& text) const;
  // Points of the design in the drawing, and back.
  KyGePoint3d toDwg(const KyGePoint3d& point) const;
  KyGePoint3d fromDwg(const KyGePoint3d& point) const;

  template <class Io>
  void fields(Io& io) {  // high words first
    if (m_is3D) {
      for (int i = 0; i < 4; ++i) io.scaled(m_orientation[i]);
    } else {
      io.angle(m_rotation);
    }
    io.coordinate(m_origin.x);
    io.coordinate(m_origin.y);
    if (m_is3D) io.coordinate(m_origin.z);
  }

  // How it is turned, with low words first and in as much room for both dimensions.
  template <class Io>
  void plainTurn(Io& io) {
    std::int32_t parts[4] = {convertRadiansToV7Angle(m_rotation), 0, 0, 0};
    for (int i = 0; i < 4; ++i) {
      if (m_is3D) parts[i] = convertDoubleToV7Scaled(m_orientation[i]);
      io.plainInteger(parts[i]);
      if (Io::kReads && m_is3D) m_orientation[i] = convertV7ScaledToDouble(parts[i]);
    }
    if (Io::kReads && !m_is3D) m_rotation = convertV7AngleLongToRadians(parts[0]);
  }

 private:
  bool m_is3D;
  KyGePoint3d m_origin;
  double m_rotation = 0.0;
  MsQuaternion m_orientation{1.0, 0.0, 0.0, 0.0};
};
