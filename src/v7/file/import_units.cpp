// The drawing's units and readout formats, after those of the design file.
#include "core/session/trans_context.h"
#include "core/values/formats.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "v7/file/application.h"
#include "v7/file/database.h"

namespace {

constexpr int kMetres = 6;

// Adding 128 to a listed value other than 0 changes nothing: 4 and 132 both give 3 places.
// Whatever is not listed, 8 and 128 among them, gives 4.
std::int16_t linearPrecision(std::uint32_t readout) {
  switch (readout) {
    case 0:
      return 0;
    case 1:
    case 129:
      return 1;
    case 2:
    case 130:
      return 2;
    case 4:
    case 132:
      return 3;
    case 16:
    case 144:
      return 5;
    case 32:
    case 160:
      return 6;
    default:
      return 4;
  }
}

// The order matters: the linear format is needed to look up the unit, and the unit to get the
// scale. Each setter takes effect at once, so a failure leaves the earlier values in the drawing.
Status setLinearUnits(const MsModelSettingsBase& settings, KyDbDatabase& drawing) {
  int lunits = 2;
  if (Status status = computeLunitsForModel(&settings, lunits); failed(status)) return status;
  if (Status status = drawing.setLunits(static_cast<std::int16_t>(lunits)); failed(status)) return status;
  const double ratio = usesMasterUnits() ? settings.getMasterUnitRatio() : settings.getSubUnitRatio();
  int unit = 0;
  const bool found = findUnitByScaleOrDefault(ratio, lunits, unit);
  if (Status status = drawing.setInsunits(static_cast<std::int16_t>(unit)); failed(status)) return status;
  // Without a match the default unit is written, but the drawing keeps the measurement system it
  // had.
  if (found) {
    if (Status status = drawing.setMeasurement(isMetricInsUnits(unit) ? 1 : 0); failed(status)) return status;
  }
  double metres = 1.0;
  if (Status status = kydbGetUnitsConversion(unit, kMetres, metres); failed(status)) return status;
  // The factor from the drawing's unit to metres goes to the running translation; without one it
  // is dropped, which is no error.
  if (MsTransContext* context = MsTransContext::current()) context->setUnitScale(metres);
  return Status::Ok;
}

}  // namespace

Status MsV7Database::importUnits() {
  KyDbDatabase* drawing = currentDwgDatabase();
  const MsV7Database* file = currentV7Database();
  MsModelBase* model = currentDgnModel();
  // The settings are asked for only when drawing, file and model all exist. If one is missing
  // there is nothing to import and the result is Ok, whereas a file without a header is an error.
  const MsModelSettingsBase* settings = drawing && file && model ? model->getSettings() : nullptr;
  if (!settings) return Status::Ok;
  const MsV7DgnFileHeader* header = file->getFileHeader();
  if (!header) return Status::MissingObject;

  if (Status status = setLinearUnits(*settings, *drawing); failed(status)) return status;
  if (Status status = drawing->setLuprec(linearPrecision(header->getLinearReadout())); failed(status)) return status;
  // These stand when the file has no application block: decimal degrees with four places.
  MsDwgAngleFormat angles{.aunits = 0, .auprec = 4};
  if (const MsV7ApplicationTcb* application = file->getApplicationTcb()) {
    angles = convertV7AngleFormatDgn2Dwg({application->getAnglePrecisionCode(), header->getAngleFormat()});
  }
  if (Status status = drawing->setAunits(static_cast<std::int16_t>(angles.aunits)); failed(status)) return status;
  return drawing->setAuprec(static_cast<std::int16_t>(angles.auprec));
}
