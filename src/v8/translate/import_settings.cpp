/*
 * Carries units, readout, layer looks, header variables and summary information from a V8 file
 * into the drawing. Each public function fetches the current conversion by itself and can be
 * called without arguments, which lets convertV8Model run three of them in a loop. Header
 * variables and summary information are left alone in a drawing that was already in use, and level
 * overrides then spare the user's own references.
 */
#include "v8/translate/import_settings.h"

#include "common/drawing/import_frame.h"
#include "common/drawing/readout.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/name_maps.h"
#include "core/values/colors.h"
#include "platform/host/database/db_layout.h"
#include "v8/file/dictionary.h"
#include "v8/file/doc_properties.h"
#include "v8/file/file_header.h"
#include "v8/reference/attached_levels.h"
#include "v8/translate/conversion.h"
#include "v8/translate/view_steps.h"

Status importUnits() {
  const MsV8Conversion conversion;
  MsModelBase* model = currentDgnModel();
  const MsModelSettingsBase* settings = conversion && model ? model->getSettings() : nullptr;
  // No context, model or settings means that there are no units to take over, which is no failure;
  // a file without a header is one.
  if (!settings) return Status::Ok;
  const MsDgnFileHeader* header = conversion.file->getFileHeader();
  if (!header) return Status::MissingObject;
  // The import option chooses between the unit of the model and the one that the drawing has.
  const DrawingUnit unit = isDgnImportUnitConversionOn() ? DrawingUnit::OfModel : DrawingUnit::OfDrawing;
  if (Status status = importLinearUnits(*settings, unit, *conversion.drawing); failed(status)) return status;
  return importReadout(header->getReadoutPrecision(),
                       convertAngleFormatDgn2Dwg({header->getAnglePrecision(), header->getAngleMode()}),
                       *conversion.drawing);
}

namespace {

// All attachments that show through a block hide the same layers of it; the first one gives the other looks.
MsAttachedLevels levelsBehind(const KyString& blockName, const MsV8Conversion& conversion) {
  const KyDbObjectId block = findRecord(*conversion.drawing, SymbolTable::Block, blockName);
  // Stays 0 when the loop finds no reference that came from an element of the file.
  std::uint64_t attachment = 0;
  for (KyDbObjectId reference : conversion.drawing->referencesTo(block)) {
    // Stops at the first reference that has an element, since one attachment is enough for all
    // layers of the block.
    if (conversion.file->findElementIdForDwgId(reference, attachment)) break;
  }
  return {*conversion.file, attachment};
}

}  // namespace

Status applyReferenceLevelOverrides() {
  const MsV8Conversion conversion;
  if (!conversion || !conversion.file->getFileHeader()) return Status::InvalidInput;
  // Keeps the levels per reference name, so the search through a block's references runs once and
  // not for each of its layers. Case does not count: PLAN and Plan share one entry.
  std::unordered_map<KyString, MsAttachedLevels, KyStringNoCaseHash, KyStringNoCaseEqual> attachments;
  const bool isInUse = fillsUsedDrawing(*conversion.file);
  const auto apply = [&](KyDbLayerTableRecord& layer) {
    KyString reference, name;
    // The tests run from left to right: only a resolved, dependent layer gets its name split, and
    // only a successful split leaves a reference and a name to use below.
    if (!layer.isDependent() || !layer.isResolved() || !splitDependentName(layer.name(), reference, name) ||
        (isInUse && isUsersReference(layer.xrefBlock()))) {
      return Status::Ok;
    }
    auto known = attachments.find(reference);
    // emplace returns an iterator and a flag; the iterator points to the new entry just as find
    // would have.
    if (known == attachments.end()) known = attachments.emplace(reference, levelsBehind(reference, conversion)).first;
    return known->second.applyTo(layer, name);
  };
  // Opened for writing, because applyTo changes the layer records in place.
  return forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(*conversion.drawing, apply, OpenMode::Write);
}

Status importHeaderVariables() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  // A drawing in use keeps its own variables, and that counts as success.
  if (!currentDgnModel() || fillsUsedDrawing(*conversion.file)) return Status::Ok;
  const MsDgnFileHeader* header = conversion.file->getFileHeader();
  if (!header) return Status::InvalidInput;
  KyDbDatabase& drawing = *conversion.drawing;
  if (Status status = drawing.setPsltscale(header->getPaperSpaceLineStyleScale()); failed(status)) return status;
  // A scale that the drawing refuses is no reason to give up an import that is complete.
  if (header->getActiveLineStyleScaleOn()) (void)drawing.setCeltscale(header->getActiveLineStyleScale());
  const MsViewGroup* group = conversion.file->getDictionary().findViewGroupOf(conversion.file->getActiveModel());
  // Without a view group for the active model, the scales above are all that is taken over.
  if (!group) return Status::Ok;
  // The file says that the frame is hidden and the drawing that it is shown, hence the negation.
  drawing.setSplframe(!conversion.file->noSplineFrame());
  drawing.setFillmode(true);
  return importActiveSettings(*group);
}

Status importSummaryInfo() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::MissingObject;
  if (fillsUsedDrawing(*conversion.file)) return Status::Ok;
  KyDbDatabase& drawing = *conversion.drawing;
  KyDbSummaryInfo info;
  // The drawing's present information is read first and the file's properties are laid over it, so
  // a field that they do not touch keeps its value when all is written back.
  if (Status status = kydbGetSummaryInfo(&drawing, info); failed(status)) return status;
  if (Status status = conversion.file->getDocProperties().applyToHostSummaryInfo(info); failed(status)) return status;
  if (Status status = kydbPutSummaryInfo(info, &drawing); failed(status)) return status;

  const std::vector<std::uint8_t> thumbnail = conversion.file->readThumbnail();
  // An empty thumbnail leaves the one in the drawing alone.
  if (thumbnail.empty()) return Status::Ok;
  if (Status status = drawing.setThumbnailBitmap(thumbnail); failed(status)) return status;
  // The same picture also goes to the layout of the current space, reached through its block.
  const KyDbOpened<KyDbBlockTableRecord> space(drawing.currentSpaceId(), OpenMode::Read);
  if (!space) return space.status();
  const KyDbOpened<KyDbLayout> layout(space->layout(), OpenMode::Write);
  return layout ? layout->setThumbnail(thumbnail) : layout.status();
}
