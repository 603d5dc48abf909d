/*
 * Checks, walks, stores and removes the auxiliary coordinate systems kept in a model's table.
 * Callers work on copies: Traverse hands them out, and a change reaches the model when SaveACS
 * stores it. A null reference, or one without a model behind it, is refused, or ends the walk
 * before it starts.
 */
#include "platform/dgn/views/coordinate_systems.h"

#include <algorithm>
#include <cmath>

#include "platform/dgn/file/contents.h"

DgnLibraryStatus IAuxCoordSys::SetOrigin(const KyGePoint3d& newValue) {
  if (!std::isfinite(newValue.x) || !std::isfinite(newValue.y) || !std::isfinite(newValue.z)) {
    return DgnLibraryStatus::Refused;
  }
  origin = newValue;
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus IAuxCoordSys::SetRotation(const rotMatrix& newValue) {
  // One infinite or NaN entry refuses the whole matrix; whether the rows are perpendicular or of
  // unit length is not checked.
  if (!std::ranges::all_of(newValue.form, [](double value) { return std::isfinite(value); })) {
    return DgnLibraryStatus::Refused;
  }
  rotation = newValue;
  return DgnLibraryStatus::Ok;
}

void IACSManager::Traverse(IACSTraversalHandler& handler, DgnModelRef* model) {
  if (!model || !model->GetDgnModelP()) return;
  const auto systems = model->GetDgnModelP()->coordinateSystems().all();  // a copy: the handler may delete
  for (const auto& system : systems) {
    // The handler gets a second copy, so what it changes there leaves the table alone.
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
