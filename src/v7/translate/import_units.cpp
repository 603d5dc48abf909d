/*
 * Carries the units and readout formats of the current design model into the drawing, linear units
 * first, then the linear readout together with the angles. Without a drawing, file, model or
 * settings it changes nothing and succeeds, while a missing file header is an error.
 */
#include "common/drawing/readout.h"
#include "core/session/trans_context.h"
#include "v7/element/application.h"
#include "v7/file/database.h"
#include "v7/translate/import_tables.h"

Status v7::importUnits() {
  KyDbDatabase* drawing = currentDwgDatabase();
  const MsV7Database* file = currentV7Database();
  MsModelBase* model = currentDgnModel();
  const MsModelSettingsBase* settings = drawing && file && model ? model->getSettings() : nullptr;
  if (!settings) return Status::Ok;
  const MsV7DgnFileHeader* header = file->getFileHeader();
  if (!header) return Status::MissingObject;

  if (Status status = importLinearUnits(*settings, DrawingUnit::OfModel, *drawing); failed(status)) return status;
  // These values stand where the file has no application settings.
  MsDwgAngleFormat angles{.aunits = 0, .auprec = 4};
  if (const MsV7ApplicationTcb* application = file->getApplicationTcb()) {
    angles = convertV7AngleFormatDgn2Dwg({application->getAnglePrecisionCode(), header->getAngleFormat()});
  }
  return importReadout(header->getLinearReadout(), angles, *drawing);
}
