// Point strings: single points, or points that are joined. They are only imported.
#pragma once

#include "v8/geometry/point_list.h"

class MsPointString : public MsPointList {
 public:
  explicit MsPointString(bool is3d) : MsPointList(dgntype::kPointString, is3d) {}

  bool isContinuous() const { return !isHole(); }

  [[nodiscard]] Status fromElement(const ElementHandle& handle) override;
  [[nodiscard]] Status toDwgEntities(MsDwgEntities& entities) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;  // nothing for several single points
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;  // appends a point
};

class MsPointString2D final : public MsPointString {
 public:
  MsPointString2D() : MsPointString(false) {}
};

class MsPointString3D final : public MsPointString {
 public:
  MsPointString3D() : MsPointString(true) {}
};
