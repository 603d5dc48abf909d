// The translation setup as conversions see it: the settings that a host edits, and what only the module asks.
#pragma once

#include <memory>

#include "core/session/module_state.h"
#include "core/session/setup_interfaces.h"

class MsTransSetupBase : public IDgnTransSetup {
 public:
  // Lengths in master units, else in sub units: the setting of the direction that the module-wide flag tells.
  virtual bool isMasterUnitsForCurrentDirection() const = 0;
  virtual bool keepsHostLinearUnits() const = 0;  // the drawing's linear-unit format stays as it is
  virtual const KyString& getExportSeedPath() const = 0;
  virtual void setExportSeedPath(const KyString& path) = 0;
  virtual KyString findExportLevelName(const KyString& layerName) const = 0;  // empty: the layer keeps its own name
};

std::unique_ptr<MsTransSetupBase> makeTransSetup();  // with default settings; its body stands beside the class

inline MsTransSetupBase* currentTransSetup() { return moduleState().currentSetup; }  // null: none
bool usesMasterUnits();  // as the current setup says for the current direction; true without a setup
