/*
 * Scales line widths between the unit of the modifier record and resolution units, by one factor
 * from the active model of the conversion.
 */
#include "core/values/line_style_modifiers.h"

#include "core/session/trans_context.h"

namespace {

// Resolution units in a unit of the record; 1 when no conversion tells.
double uorsPerStoredUnit() {
  const MsTransContext* context = MsTransContext::current();
  MsDatabaseBase* file = context ? context->dgnDatabase() : nullptr;
  MsModelBase* model = file ? file->getActiveModel() : nullptr;
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  if (!settings) return 1.0;
  // With ratios of 1.0 and 0.001 and a usable 10 per storage unit the factor is 10000, so a stored
  // 0.5 becomes 5000.
  return settings->getMasterUnitRatio() / settings->getStorageUnitRatio() *
         usableUorPerStorage(settings->getUorPerStorage());
}

}  // namespace

// Negative widths become 0 in this direction only.
double convertWidthToMaster(double storedWidth) { return std::max(0.0, storedWidth * uorsPerStoredUnit()); }
double convertWidthToStorage(double dgnLength) { return dgnLength / uorsPerStoredUnit(); }
