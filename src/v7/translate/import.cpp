/*
 * Fills a drawing's model space from a V7 design. importModelSpace() checks its input and hands
 * the work to runModelImport(), which gets importDesign() as a callback. That one goes through
 * fixed stages: losses from reading, units, linetype scale, symbol names, tables, elements,
 * unplaced cells. Apart from the scale, a stage that fails ends the import with its status,
 * whereas a single failed element is mostly just recorded as a loss.
 */
#include "v7/translate/import.h"

#include "common/drawing/import_frame.h"
#include "common/drawing/readout.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "v7/file/database.h"
#include "v7/translate/draw_order.h"
#include "v7/translate/import_tables.h"

namespace {

Status importElements(MsV7Database& file, KyDbBlockTableRecord& modelSpace) {
  // Counted once before the loop, so elements that join the model during the import are not
  // visited.
  const std::size_t count = file.model().getElementCount();
  MsV7DrawOrder drawOrder(file);
  KyDbObjectIdArray ids;
  for (std::size_t i = 0; i < count; ++i) {
    // Leaves at once, so the entities made so far stay in the block but applyDrawOrder() is not
    // reached.
    if (checkUserBreak() || isElementLimitReached()) return Status::LimitReached;
    MsV7Element* element = file.model().getElementAt(i);
    if (v7::isSkippedOnImport(element->getType(), element->getLevel())) continue;
    // The list is reused and must be emptied, or the draw order would credit this element with the
    // entities of earlier ones.
    ids.setLength(0);
    const Status status = v7::importElement(element, &modelSpace, &file, ids);
    // Before the status is judged, so whatever a failed element did produce is still passed on for
    // ordering.
    drawOrder.add(*element, ids);
    if (endsImport(status)) return status;
    if (failed(status)) recordLoss(MsLoss::FailedElement);
  }
  drawOrder.applyDrawOrder(modelSpace);
  return Status::Ok;
}

// Dashes of references count by the scale of the drawing that shows them, which serves those that tell none.
void importLinetypeScale(MsV7Database& file, KyDbDatabase& drawing) {
  // A drawing that was already in use keeps its own scale.
  if (fillsUsedDrawing(file)) return;
  std::optional<double> scale = file.getLinetypeScale();
  const KyDbDatabase* shownIn = MsTransContext::root()->dwgDatabase();
  // Only a design without a scale borrows one, and only from a different drawing. With no scale
  // and no such drawing nothing is set.
  if (!scale && shownIn && shownIn != &drawing) scale = linetypeScaleOfModel(*shownIn);
  if (scale) (void)drawing.setLtscale(*scale);  // one that is refused leaves the drawing its own
}

void recordReadLosses(MsV7Database& file) {
  const MsV7Database::ReadLosses& losses = file.readLosses();
  recordLoss(MsLoss::SolidElement, {}, losses.solids);
  recordLoss(MsLoss::UnreadElement, {}, losses.unread);
  const KyString unit = file.getFileHeader()->getMasterUnitName();
  if (MsV7Unit known; !lookupV7Unit(unit, known)) recordLoss(MsLoss::UnknownUnit, unit);
  if (losses.isCutOff) recordFileLoss(MsLoss::CutOffDesign, file.getFileName());
}

}  // namespace

Status v7::importModelSpace(MsModelBase* model, const MsDgnImportOptions& options, std::uint16_t optionWord,
                            KyDbDatabase* drawing, BindReferences bind) {
  auto* file = model ? static_cast<MsV7Database*>(model->getDatabase()) : nullptr;
  if (!file || !drawing) return Status::InvalidInput;
  return runModelImport(*model, options, optionWord, *drawing, bind, [&](bool& attachedReferences) {
    const Status status = importDesign(*file, *drawing);
    // Read after importDesign(), and also when that failed, so the caller learns of references
    // attached before the failure.
    attachedReferences = file->areReferencesAttached();
    return status;
  });
}

Status v7::importDesign(MsV7Database& file, KyDbDatabase& drawing) {
  recordReadLosses(file);
  if (Status status = importUnits(); failed(status)) return status;
  importLinetypeScale(file, drawing);
  if (Status status = file.collectDwgSymbolNames(drawing); failed(status)) return status;
  // Stays open for writing until the function returns, as elements are appended to it throughout.
  KyDbOpened<KyDbBlockTableRecord> modelSpace(drawing.modelSpaceId(), OpenMode::Write);
  if (!modelSpace) return modelSpace.status();

  if (Status status = importTables(); failed(status)) return status;
  if (Status status = importElements(file, *modelSpace); failed(status)) return status;
  if (Status status = importUnplacedCells(); failed(status)) return status;
  if (!fillsUsedDrawing(file)) drawing.setSplframe(file.hasFramedBSplines());
  return Status::Ok;
}

// For settings and application elements the type is not enough: the level decides, and those on
// other levels are imported.
bool v7::isSkippedOnImport(std::uint8_t type, std::uint8_t level) {
  switch (type) {
    case v7::type::kSharedCellDef:
    case v7::type::kFileHeader:
      return true;
    case v7::type::kSettings:
      return level == v7::settings::kNamedSetting;
    case v7::type::kApplication:
      return level == v7::application::kMLineStyle;
    default:
      return false;
  }
}

Status v7::importElement(MsV7Element* element, KyDbBlockTableRecord* target, MsV7Database* file,
                         KyDbObjectIdArray& ids) {
  if (!element || !target || !file) return Status::MissingObject;
  // A deleted element succeeds with no ids added, so it is not counted as a loss.
  if (element->isDeleted()) return Status::Ok;

  return convertElement(*element, {.block = target, .file = file}, ids);
}
