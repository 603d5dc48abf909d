/*
 * Carries coordinate systems between the auxiliary coordinate systems of a model and the UCS
 * records of a drawing, with MsGroupDataACS as the form in between. From a model, a traversal
 * fills one wrapper for each system; toDwgEntity then creates a record with its name, and
 * finishDwgObject gives it origin and axes. The other way, fromDwgEntity fills the wrapper and
 * writeToAuxCoordSys hands it to the library. The axes are the rows of the library's rotation
 * matrix.
 */
#include "v8/element/acs.h"

#include "common/drawing/ucs.h"
#include "core/values/units.h"
#include "platform/dgn/views/coordinate_systems.h"
#include "platform/host/database/db_tables.h"
#include "v8/file/database.h"

namespace {

class MsGroupDataACSMgr final : public IACSTraversalHandler {
 public:
  bool HandleACSTraversal(std::shared_ptr<IAuxCoordSys> system) override {
    if (system) m_systems.emplace_back(std::make_unique<MsGroupDataACS>())->readFromAuxCoordSys(*system);
    return false;
  }
  std::vector<std::unique_ptr<MsGroupDataACS>> takeAll() { return std::exchange(m_systems, {}); }

 private:
  std::vector<std::unique_ptr<MsGroupDataACS>> m_systems;
};

}  // namespace

std::vector<std::unique_ptr<MsGroupDataACS>> collectAuxCoordSystems(DgnModelRef& model) {
  MsGroupDataACSMgr collector;
  IACSManager::Traverse(collector, &model);
  return collector.takeAll();
}

void deleteAllAuxCoordSystems(DgnModelRef& model) {
  // The collection is complete before the first deletion, so the traversal does not run over a set
  // that is being changed.
  for (const auto& system : collectAuxCoordSystems(model)) {
    if (!system->getName().isEmpty()) IACSManager::Delete(system->getName(), &model);
  }
}

bool MsGroupDataACS::hasValidAxes() const { return areUcsAxes(m_axes[0], m_axes[1]); }

void MsGroupDataACS::readFromAuxCoordSys(const IAuxCoordSys& system) {
  const rotMatrix& rotation = system.GetRotation();
  m_axes = {rotation.GetRow(0), rotation.GetRow(1), rotation.GetRow(2)};
  m_origin = system.GetOrigin();
  if (!system.GetName().isEmpty()) m_name = system.GetName();
}

Status MsGroupDataACS::writeToAuxCoordSys(IAuxCoordSys& system) const {
  rotMatrix rotation = rotMatrix::FromColumns(m_axes[0], m_axes[1], m_axes[2]);
  // readFromAuxCoordSys took the axes from the rows. They go in as columns here, and the
  // transposition makes them rows again.
  rotation.Transpose();
  if (failed(system.SetRotation(rotation)) || failed(system.SetOrigin(m_origin))) return Status::NotAdded;
  if (!m_name.isEmpty()) system.SetName(m_name);
  return Status::Ok;
}

Status MsGroupDataACS::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbUCSTableRecord* record = KyDbUCSTableRecord::cast(object);
  MsDatabase* file = currentV8Database();
  if (!record || record->name().isEmpty() || !file) return Status::MissingObject;
  m_name = file->legalizeUcsName(record->name(), NameSide::Dgn);
  m_origin = convertPointDwg2Dgn(record->origin(), GlobalOrigin::Add);
  // Only X and Y come from the record. The third axis is their cross product: (1,0,0) x (0,1,0) =
  // (0,0,1).
  m_axes = {record->xAxis(), record->yAxis(), record->xAxis().crossProduct(record->yAxis())};
  handled = true;
  return Status::Ok;
}

Status MsGroupDataACS::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  if (!hasValidAxes()) return Status::Ok;
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  auto record = std::make_unique<KyDbUCSTableRecord>();
  const KyString name = file->legalizeUcsName(m_name.isEmpty() ? kAnonymousUcsName : m_name, NameSide::Host);
  if (Status status = record->setName(name); failed(status)) return status;
  object = std::move(record);
  return Status::Ok;
}

Status MsGroupDataACS::finishDwgObject(KyDbObject& object) {
  KyDbUCSTableRecord* record = KyDbUCSTableRecord::cast(&object);
  if (!record) return Status::MissingObject;
  const bool isValid = hasValidAxes();
  record->setOrigin(convertPointDgn2Dwg(m_origin));
  // Lengths are brought to 1, so (0,2,0) becomes (0,1,0). Invalid axes are replaced as a pair, so
  // an own axis is not mixed with a default one.
  record->setXAxis(isValid ? m_axes[0].normal() : KyGeVector3d::kUnitX);
  record->setYAxis(isValid ? m_axes[1].normal() : KyGeVector3d::kUnitY);
  return Status::Ok;
}
