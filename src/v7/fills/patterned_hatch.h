// Patterns: lines in one or two directions, or a cell that is repeated. They are only read.
#pragma once

#include "core/geometry/quaternion.h"
#include "v7/fills/hatch_base.h"

class MsV7PatternedHatch : public MsV7HatchBase {
 public:
  // Lengths in UORs, angles in radians. Of a cell pattern, spacing lies between rows and second spacing between
  // columns.
  double getSpacing() const { return m_spacing; }
  double getSecondSpacing() const { return m_secondSpacing; }
  double getScale() const { return m_scale; }

  bool isSolidFill() const override { return false; }
  [[nodiscard]] Status read(std::uint32_t size, MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream&) override { return Status::Ok; }
  std::uint32_t getSizeInWords() const override { return 0; }

 protected:
  bool getHatchNormal(KyGeVector3d& normal) const override;
  [[nodiscard]] Status fillHatch(KyDbHatch& hatch, const KyGePoint3d& reference) const override;

 private:
  enum Flag : std::uint32_t {  // each says that its value counts
    kSpacing = 0x1,
    kAngle = 0x2,
    kSecondSpacing = 0x4,
    kSecondAngle = 0x8,
    kScale = 0x10,
    kCellName = 0x20,
    kCarried = 0x40,
    kSymbology = 0x80 | 0x100 | 0x200,
    kColor = 0x200,
    kRotation = 0x800,
    kOffset = 0x1000,
  };
  bool has(Flag flag) const { return m_flags & flag; }
  [[nodiscard]] Status applySymbology(KyDbHatch& hatch) const;
  [[nodiscard]] Status setLinePattern(KyDbHatch& hatch) const;
  [[nodiscard]] Status setCellPattern(KyDbHatch& hatch) const;

  std::uint32_t m_flags = 0;
  double m_spacing = 0.0;
  double m_secondSpacing = 0.0;
  double m_angle = 0.0;
  double m_secondAngle = 0.0;
  double m_scale = 1.0;
  MsQuaternion m_rotation;
  KyGePoint3d m_offset;  // of the pattern from the reference point
  KyString m_cellName;
  std::uint8_t m_color = 0;
  std::uint8_t m_weight = 0;
  std::uint8_t m_lineStyle = 0;
};
