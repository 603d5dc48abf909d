// The named coordinate systems of a model.
#pragma once

#include <memory>

#include "platform/dgn/base/geometry.h"
#include "platform/host/runtime/ky_string.h"

class DgnModelRef;

struct IAuxCoordSys {
  DgnElementId id = 0;
  DGN_PROPERTY(KyString, GetName, SetName, name)

  // What holds no numbers is refused, and changes nothing.
  const KyGePoint3d& GetOrigin() const { return origin; }
  DgnLibraryStatus SetOrigin(const KyGePoint3d& newValue);
  const rotMatrix& GetRotation() const { return rotation; }  // its rows are the axes
  DgnLibraryStatus SetRotation(const rotMatrix& newValue);

  KyGePoint3d origin;
  rotMatrix rotation;
  DGN_FIELDS(id, name, origin, rotation)
};

class IACSTraversalHandler {
 public:
  virtual ~IACSTraversalHandler() = default;
  virtual bool HandleACSTraversal(std::shared_ptr<IAuxCoordSys> system) = 0;  // a copy; true ends the walk
};

struct IACSManager {
  static IACSManager GetManager() { return {}; }
  static std::shared_ptr<IAuxCoordSys> CreateACS() { return std::make_shared<IAuxCoordSys>(); }
  static void Traverse(IACSTraversalHandler& handler, DgnModelRef* model);
  [[nodiscard]] static DgnLibraryStatus SaveACS(IAuxCoordSys& system, DgnModelRef* model);  // over one of its name
  static DgnLibraryStatus Delete(const KyString& name, DgnModelRef* model);
};
