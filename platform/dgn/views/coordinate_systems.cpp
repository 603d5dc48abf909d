#include "platform/dgn/views/coordinate_systems.h"

#include "platform/dgn/file/contents.h"

void IACSManager::Traverse(IACSTraversalHandler& handler, DgnModelRef* model) {
  if (!model || !model->GetDgnModelP()) return;
  const auto systems = model->GetDgnModelP()->coordinateSystems().all();  // a copy: the handler may delete
  for (const auto& system : systems) {
    if (handler.HandleACSTraversal(std::make_shared<IAuxCoordSys>(*system))) return;
  }
}

DgnLibraryStatus IACSManager::SaveACS(IAuxCoordSys& system, DgnModelRef* model) {
  if (!model || !model->GetDgnModelP()) return DgnLibraryStatus::Refused;
  model->GetDgnFileP()->contents().store(model->GetDgnModelP()->coordinateSystems(), system);
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus IACSManager::Delete(const KyString& name, DgnModelRef* model) {
  if (!model || !model->GetDgnModelP()) return DgnLibraryStatus::Refused;
  DgnRecordTable<IAuxCoordSys>& systems = model->GetDgnModelP()->coordinateSystems();
  return refusedUnless(systems.remove(systems.find(name)));
}
