// Auxiliary coordinate systems of a design: the named coordinate systems of a drawing.
#pragma once

#include "v7/element/named_setting.h"

class MsV7Acs final : public MsV7NamedSetting {
 public:
  explicit MsV7Acs(bool is3D) : MsV7NamedSetting(0x4A00, 1), m_is3D(is3D) {}

  KyGePoint3d getOrigin() const { return getRangeLow(); }  // UORs; it has no range but this point
  KyGeVector3d getXAxis() const;
  KyGeVector3d getYAxis() const;

  [[nodiscard]] Status registerWith(MsV7Database& database) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;

 private:
  void readBody(MsV7FieldReader& reader) override;
  void writeBody(MsV7FieldWriter& writer) override;
  std::uint32_t bodyWords() const override { return 36; }

  bool m_is3D;
  std::array<double, 9> m_axes{1, 0, 0, 0, 1, 0, 0, 0, 1};  // x, y, z; in 2D files two values each for x and y
};
