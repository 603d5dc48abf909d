/*
 * Puts the module-wide state and the utility state back to their starting values, and tells
 * whether lengths count as master units.
 */
#include "core/session/module_state.h"

#include <utility>

#include "core/session/trans_setup.h"
#include "util/util_state.h"

void resetModuleState() {
  ModuleState fresh;
  fresh.openFiles = moduleState().openFiles;
  moduleState() = std::move(fresh);
  resetUtilState();
}

bool usesMasterUnits() {
  const MsTransSetupBase* setup = currentTransSetup();
  return !setup || setup->isMasterUnitsForCurrentDirection();
}
