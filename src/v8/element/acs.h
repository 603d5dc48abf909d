// Auxiliary coordinate systems: each named one of a model is a UCS record of the drawing.
#pragma once

#include <array>

#include "v8/element/element.h"

struct IAuxCoordSys;

class MsGroupDataACS final : public MsElement {
 public:
  MsGroupDataACS() : MsElement(dgntype::kGroupData, dgntable::kCoordinateSystem) {}

  const KyString& getName() const { return m_name; }
  bool hasValidAxes() const;

  void readFromAuxCoordSys(const IAuxCoordSys& system);
  [[nodiscard]] Status writeToAuxCoordSys(IAuxCoordSys& system) const;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;  // nothing without valid axes
  [[nodiscard]] Status finishDwgObject(KyDbObject& object) override;

 private:
  std::array<KyGeVector3d, 3> m_axes;
  KyGePoint3d m_origin;
  KyString m_name;
};

std::vector<std::unique_ptr<MsGroupDataACS>> collectAuxCoordSystems(DgnModelRef& model);
void deleteAllAuxCoordSystems(DgnModelRef& model);  // those with a name
