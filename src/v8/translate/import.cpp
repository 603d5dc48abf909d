/*
 * Brings one V8 model, with its sheets and settings, into a drawing. importV8Model checks its
 * arguments and passes convertV8Model as a callback to runModelImport. The conversion goes from
 * units to symbol names and tables, then to model space and sheets, and last to what needs filled
 * spaces: waiting extended data, level overrides and settings. When the file fills a drawing that
 * is already in use, its current layer and spare layout are left alone.
 */
#include "v8/translate/import.h"

#include "common/drawing/import_frame.h"
#include "v8/element/xdata.h"
#include "v8/tables/level.h"
#include "v8/translate/conversion.h"
#include "v8/translate/import_settings.h"
#include "v8/translate/import_sheets.h"
#include "v8/translate/import_space.h"
#include "v8/translate/import_tables.h"

namespace {

// Compares addresses within the list that skips hidden models, so a hidden model counts as not
// found and importV8Model refuses it.
bool isVisibleModel(MsModelBase& model) {
  const MsModelsBase& models = model.getDatabase()->getModels();
  for (std::uint32_t i = 0; i < models.getCount(HiddenModels::Skipped); ++i) {
    if (models.getAt(HiddenModels::Skipped, i) == &model) return true;
  }
  return false;
}

Status importModelSpace(MsModel& model, KyDbDatabase& drawing) {
  const KyDbOpened<KyDbBlockTableRecord> space(drawing.modelSpaceId(), OpenMode::Write);
  if (!space) return space.status();
  MsSpaceImport import(model, *space);
  // endSpace works on what the walk has left pending, so it must come second, and it is not
  // reached when the walk fails.
  if (Status status = import.importElements(); failed(status)) return status;
  return import.endSpace();
}

// A layer cannot be frozen while it is the current one.
Status freezeFormerCurrentLayer(KyDbObjectId former, const MsDatabase& file, const KyDbDatabase& drawing) {
  std::uint64_t id = 0;
  // Nothing to do when the layer is still current or when no level of the file became this layer.
  if (drawing.clayer() == former || !file.findElementIdForDwgId(former, id)) return Status::Ok;
  const MsLevel* level = file.getLevelHeader()->findByEntryId(id);
  if (!level || !level->isFrozen()) return Status::Ok;
  const KyDbOpened<KyDbLayerTableRecord> layer(former, OpenMode::Write);
  return layer ? layer->setIsFrozen(true) : layer.status();
}

Status convertV8Model(MsModel& model, KyDbDatabase& drawing) {
  if (!activeModelTree()) return Status::Busy;
  MsDatabase& file = model.file();
  if (Status status = importUnits(); failed(status)) return status;
  file.resetTransState();
  MsTransContext::current()->activateModel(&model);
  if (Status status = file.collectDwgSymbolNames(drawing); failed(status)) return status;

  const bool isInUse = fillsUsedDrawing(file);
  // Read before importTables, which may make another layer current; the last step needs the former
  // one.
  const KyDbObjectId currentLayer = drawing.clayer();
  if (Status status = importTables(isInUse ? CurrentLayer::Kept : CurrentLayer::OfActiveLevel); failed(status))
    return status;
  recordCurrentFileSymbols();
  if (!isInUse) {
    if (Status status = deleteSpareLayout(drawing); failed(status)) return status;
  }
  if (Status status = importModelSpace(model, drawing); failed(status)) return status;
  if (Status status = importSheets(model, drawing); failed(status)) return status;
  // Only a status that ends the import counts here; other failures of the extended data are passed
  // over.
  if (Status status = finishWaitingXData(file); endsImport(status)) return status;
  for (Status (*step)() : {applyReferenceLevelOverrides, importHeaderVariables, importSummaryInfo}) {
    if (Status status = step(); failed(status)) return status;
  }
  return freezeFormerCurrentLayer(currentLayer, file, drawing);
}

}  // namespace

Status importV8Model(MsModelBase* model, const MsDgnImportOptions& options, std::uint16_t optionWord,
                     KyDbDatabase* drawing, BindReferences bind) {
  // The order matters: isVisibleModel uses the model's database without a check of its own.
  if (!model || !drawing || !model->getDatabase() || !isVisibleModel(*model)) return Status::InvalidInput;
  auto& v8Model = static_cast<MsModel&>(*model);
  return runModelImport(*model, options, optionWord, *drawing, bind, [&](bool& attachedReferences) {
    const Status status = convertV8Model(v8Model, *drawing);
    // Read after the conversion, and also when that failed, so the caller learns of requested
    // references either way.
    attachedReferences = v8Model.file().isXrefResolveRequested();
    if (bind == BindReferences::No && MsTransContext::current() == MsTransContext::root()) flushReportMessages();
    return status;
  });
}
