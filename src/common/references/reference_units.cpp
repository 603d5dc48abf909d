/*
 * Finds how many metres one unit counts on either side of an attachment, and from that the scale
 * at which the attached model is placed. Each compute function picks the unit for its direction,
 * and unitsOf joins it with the UOR, the global origin and the kind of unit system. The scale
 * functions compare such a record with that of the master, which is read from the current context
 * at each call, so that context must be in place first.
 */
#include "common/references/reference_units.h"

#include "common/references/attached_files.h"
#include "core/session/reference_files.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"

namespace {

int hostUnitOf(double metres) {
  // 0 stands for a scale that no unit of the host has.
  int unit = 0;
  return findUnitByScale(metres, unit) ? unit : 0;
}

MsReferenceUnits unitsOf(const MsModelSettingsBase& settings, double unit) {
  return {.uor = settings.getUorRatio(),
          .unit = unit,
          .globalOrigin = settings.getGlobalOrigin(),
          .isUnknownSystem = !unitsystem::isKnown(settings.getSubUnitCode())};
}

const MsModelSettingsBase* masterSettings() {
  MsDatabaseBase* file = currentDgnDatabase();
  MsModelBase* model = file ? file->getActiveModel() : nullptr;
  return model ? model->getSettings() : nullptr;
}

bool drawingCountsInInches(const KyString& path) {
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  // A drawing that cannot be read counts as one without inches.
  return succeeded(drawing.readDwgFile(path)) && countsInInches(drawing.lunits());
}

}  // namespace

MsReferenceUnits computeReferenceUnits(MsModelBase* model) {
  const MsUnitsInfo* record = model ? findReferenceModelRecord(*model) : nullptr;
  if (!record) return {};
  const MsUnitsReading reading = readUnitsInfo(*record, usesMasterUnits() ? UnitsChoice::Master : UnitsChoice::Sub);
  const bool takesHostUnit = model->getDatabase()->isV7() || isDgnImportUnitConversionOn();
  return unitsOf(*model->getSettings(),
                 takesHostUnit ? unitConversionToMeters(reading.scale, reading.lunits) : reading.scale);
}

MsReferenceUnits computeUnderlayUnits(const MsModelSettingsBase& settings, bool useMasterUnits) {
  const double master = settings.getMasterUnitRatio(), sub = settings.getSubUnitRatio();
  // Feet with inches count in inches even when master units are wanted: 0.3048 over 0.0254 gives
  // 0.0254.
  const bool isFeetAndInches = hostUnitOf(master) == insunits::kFeet && hostUnitOf(sub) == insunits::kInches;
  return unitsOf(settings, useMasterUnits && !isFeetAndInches ? master : sub);
}

MsReferenceUnits computeExportedUnits(const MsModelSettingsBase& settings, int drawingLunits) {
  if (countsInInches(drawingLunits)) return unitsOf(settings, kMetresPerInch);
  const bool master = usesMasterUnits();
  if (!unitsystem::isKnown(master ? settings.getMasterUnitCode() : settings.getSubUnitCode())) {
    return unitsOf(settings, 1.0);
  }
  return unitsOf(settings, master ? settings.getMasterUnitRatio() : settings.getSubUnitRatio());
}

MsReferenceUnits unitsOfMaster() {
  const MsModelSettingsBase* settings = masterSettings();
  return settings ? unitsOf(*settings, MsTransContext::current()->unitScale()) : MsReferenceUnits();
}

ScaleMode usableScaleMode(ScaleMode mode, const MsReferenceUnits& attached) {
  return unitsOfMaster().isUnknownSystem == attached.isUnknownSystem ? mode : ScaleMode::Uors;
}

double computeReferenceScale(const MsReferenceUnits& attached, ScaleMode mode) {
  const MsReferenceUnits master = unitsOfMaster();
  // With a master in metres and an attached unit of 0.001, true scale is 0.001. If the master's
  // UOR is 0.0001 and the attached one 0.00001, comparing UORs gives ten times that, 0.01.
  const double trueScale = attached.unit / master.unit;
  return usableScaleMode(mode, attached) == ScaleMode::TrueScale ? trueScale : trueScale * master.uor / attached.uor;
}

// Only a drawing that shows feet and inches tells its unit.
double dwgReferenceScale(const KyString& drawingPath, ScaleMode mode) {
  constexpr double kUorOfDrawing = 0.0001;  // metres
  const MsModelSettingsBase* settings = masterSettings();
  const KyDbDatabase* host = currentDwgDatabase();
  if (!settings || !host || countsInInches(host->lunits())) return 1.0;
  const bool isInches = drawingCountsInInches(drawingPath);
  const double masterUnit = settings->getMasterUnitRatio();
  const double chosenUnit = usesMasterUnits() ? masterUnit : settings->getSubUnitRatio();
  // The empty record counts as a known system, so a master of an unknown one falls back to UORs.
  if (usableScaleMode(mode, {}) == ScaleMode::TrueScale) {
    // For a master unit of 1 m and a chosen sub-unit of 0.001 m this is 1000, or 25.4 for a
    // drawing in inches.
    return (isInches && hostUnitOf(masterUnit) != 0 ? kMetresPerInch : masterUnit) / chosenUnit;
  }
  return unitsOfMaster().uor * (isInches ? kMetresPerInch : 1.0) / kUorOfDrawing / chosenUnit;
}
