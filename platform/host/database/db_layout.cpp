// Layouts, the layout manager, the plot-settings validator.
#include "platform/host/database/db_layout.h"

#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"

// In a drawing the layout is compared with the model space block. Outside one there is no database
// to ask, so a layout without a block record counts as model.
bool KyDbLayout::modelType() const {
  return isResident() ? m_blockRecord == database()->modelSpaceId() : m_blockRecord.isNull();
}

Status KyDbLayout::getPaperSize(double& width, double& height) const {
  width = m_paperWidth;
  height = m_paperHeight;
  return Status::Ok;
}

Status KyDbLayout::getCustomPrintScale(double& numerator, double& denominator) const {
  numerator = m_printScaleNumerator;
  denominator = m_printScaleDenominator;
  return Status::Ok;
}

// The ids come in the order of the block's entities, and the array is empty when the block record
// cannot be reached.
KyDbObjectIdArray KyDbLayout::getViewportArray() const {
  KyDbObjectIdArray ids;
  if (const auto* block = kydbPeek<KyDbBlockTableRecord>(m_blockRecord))
    for (KyDbObjectId id : block->entityIds())
      if (kydbPeek<KyDbViewport>(id)) ids.append(id);
  return ids;
}

// Gives a paper layout its first viewport. Calling it again changes nothing, because a layout that
// already has a viewport returns Ok early, as does the model layout.
Status KyDbLayout::initialize() {
  if (!isResident()) return Status::NotInDatabase;
  auto* block = kydbPeek<KyDbBlockTableRecord>(m_blockRecord);
  if (!block) return Status::UnknownObject;
  if (modelType() || !getViewportArray().isEmpty()) return Status::Ok;
  // Declared out here so that a block opened below stays open for write until after the append.
  KyDbOpened<KyDbBlockTableRecord> opened;  // the caller may hold it open
  if (!block->isOpenForWrite()) {
    opened = KyDbOpened<KyDbBlockTableRecord>(m_blockRecord, OpenMode::Write);
    if (!opened) return opened.status();
  }
  return block->append(std::make_unique<KyDbViewport>()).status();
}

void KyDbLayout::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
}

Status kydbEndPlotInitialize(KyDbLayout* layout) { return layout ? layout->initialize() : Status::InvalidInput; }

namespace {

// The limits are where the paper lies in drawing units: the plot origin and the margins say how far it reaches below
// and left of (0, 0), which quarter turns exchange.
Status layLimitsAlongPaper(KyDbLayout& layout) {
  const double paperUnit = layout.paperUnits() == PaperUnits::Inches ? 25.4 : 1.0;  // in millimetres
  // Drawing units per millimetre of paper. At 1:50 this is 50 for metric paper and 50 / 25.4,
  // about 1.97, for inches. The numerator must not be zero, which setCustomPrintScale ensures for
  // the values it sets.
  const double scale = layout.printScaleDenominator() / layout.printScaleNumerator() / paperUnit;
  // Example at 1:1 in millimetres, origin (0, 0), margin3 5, margin2 10, paper 210 x 297: the
  // limits run from (-5, -10) to (205, 287).
  KyGePoint2d beyond{layout.plotOrigin().x + layout.margin3(), layout.plotOrigin().y + layout.margin2()};
  KyGeVector2d size{layout.paperWidth(), layout.paperHeight()};
  // One or three quarter turns exchange the axes: the same example then runs from (-10, -5) to
  // (287, 205). Two turns give the same limits as none.
  if (layout.plotRotation() % 2 != 0) std::swap(beyond.x, beyond.y), std::swap(size.x, size.y);
  const KyGePoint2d corner{-beyond.x * scale, -beyond.y * scale};
  layout.setLimitsMin(corner);
  return layout.setLimitsMax({corner.x + size.x * scale, corner.y + size.y * scale});
}

}  // namespace

Status kydbSetPaperSize(KyDbLayout* layout, double width, double height) {
  // Written as negated comparisons so that NaN is refused as well.
  if (!layout || !(width >= 0.0) || !(height >= 0.0)) return Status::InvalidInput;
  layout->setPaperWidth(width);
  layout->setPaperHeight(height);
  return layLimitsAlongPaper(*layout);
}

// The parameters come in the order 3, 2, 1, 4. Only margins 3 and 2 move the limits; the other two
// are just stored.
Status kydbSetPaperMargins(KyDbLayout* layout, double margin3, double margin2, double margin1, double margin4) {
  if (!layout) return Status::InvalidInput;
  layout->setMargin1(margin1);
  layout->setMargin2(margin2);
  layout->setMargin3(margin3);
  layout->setMargin4(margin4);
  return layLimitsAlongPaper(*layout);
}

// The database set here is the one the layout manager falls back on when a call names none.
void kydbDoSetupForLayouts(KyDbDatabase* database) { hostServices().layoutManager()->setDatabase(database); }
void kydbClearSetupForLayouts(KyDbDatabase*) { hostServices().layoutManager()->setDatabase(nullptr); }

// Layout manager -----------------------------------------------------------------------------------------------------

KyDbDatabase* KyDbLayoutManager::target(KyDbDatabase* database) const {
  // A database given by the caller wins, then the one set for the manager, then the host's working
  // database. The result may still be null, so callers check it.
  if (database) return database;
  return m_database ? m_database : hostServices().workingDatabase();
}

Status KyDbLayoutManager::deleteLayout(const KyString& name, KyDbDatabase* database) {
  database = target(database);
  if (!database) return Status::InvalidInput;
  auto* layouts = kydbPeek<KyDbDictionary>(database->layoutDictionaryId());
  KyDbObjectId id;
  if (Status status = layouts->getAt(name, id); failed(status)) return status;
  KyDbOpened<KyDbLayout> layout(id, OpenMode::Write);
  if (!layout) return layout.status();
  // The model layout cannot be deleted.
  if (layout->modelType()) return Status::Refused;
  KyDbOpened<KyDbBlockTableRecord> block(layout->blockRecord(), OpenMode::Write);
  if (!block) return block.status();
  // The block goes first: if it cannot be erased, the layout stays as well.
  if (Status status = block->erase(); failed(status)) return status;
  // The current space must not remain on the erased block, so the drawing falls back to model
  // space.
  if (database->currentSpaceId() == block->objectId()) (void)database->setCurrentSpace(database->modelSpaceId());
  return layout->erase();
}

Status KyDbLayoutManager::renameLayout(const KyString& oldName, const KyString& newName, KyDbDatabase* database) {
  database = target(database);
  if (!database) return Status::InvalidInput;
  auto* layouts = kydbPeek<KyDbDictionary>(database->layoutDictionaryId());
  KyDbOpened<KyDbLayout> layout;
  KyDbLayout* found = nullptr;
  // Opened for write before the dictionary is touched, so a layout that cannot be opened keeps its
  // old entry.
  if (Status status = layouts->getAt(oldName, found, OpenMode::Write); failed(status)) return status;
  layout = KyDbOpened<KyDbLayout>(found);
  // The name is kept twice, as the dictionary's key and in the layout itself. The layout's copy
  // changes only once the dictionary has accepted the new key.
  if (Status status = layouts->setName(oldName, newName); failed(status)) return status;
  return layout->setName(newName);
}

Status KyDbLayoutManager::createLayout(const KyString& name, KyDbObjectId& layoutId, KyDbObjectId& blockId,
                                       KyDbDatabase* database) {
  // Both ids stay null unless the layout and its block have both been added.
  layoutId = blockId = KyDbObjectId();
  database = target(database);
  if (!database) return Status::InvalidInput;
  auto* layouts = kydbPeek<KyDbDictionary>(database->layoutDictionaryId());
  auto* blocks = kydbPeek<KyDbBlockTable>(database->symbolTableId(SymbolTable::Block));

  KyString blockName = L"*Paper_Space";
  // Takes the first free name: with *Paper_Space and *Paper_Space0 in use, the new block becomes
  // *Paper_Space1.
  for (int number = 0; blocks->has(blockName); ++number) blockName.format(L"*Paper_Space%d", number);
  auto newLayout = std::make_unique<KyDbLayout>();
  newLayout->setName(name);
  // Counted before the new entry is added: with two layouts present, the new one gets tab order 2.
  newLayout->setTabOrder(layouts->numEntries());
  KyDbOpened<KyDbLayout> layout = layouts->setAt(name, std::move(newLayout));
  if (!layout) return layout.status();
  auto newBlock = std::make_unique<KyDbBlockTableRecord>();
  (void)newBlock->setName(blockName);
  // Layout and block refer to each other. The layout is added first so that its id exists here;
  // its own link to the block follows at the end, once the block has an id.
  newBlock->setLayout(layout->objectId());
  KyDbOpened<KyDbBlockTableRecord> block = blocks->add(std::move(newBlock));
  if (!block) {
    (void)layout->erase();  // nobody has seen it
    return block.status();
  }
  layoutId = layout->objectId();
  blockId = block->objectId();
  return layout->setBlockRecord(blockId);
}

// Plot settings ------------------------------------------------------------------------------------------------------

Status KyDbPlotSettingsValidator::refreshLists(KyDbLayout* layout) {
  return layout ? Status::Ok : Status::InvalidInput;  // there are no printers to list
}

Status KyDbPlotSettingsValidator::setPlotRotation(KyDbLayout* layout, int quarterTurns) {
  // Rotation counts quarter turns, not degrees: 90 degrees is 1, and 90 itself is refused.
  if (!layout || quarterTurns < 0 || quarterTurns > 3) return Status::InvalidInput;
  layout->setPlotRotation(quarterTurns);
  return layLimitsAlongPaper(*layout);
}

Status KyDbPlotSettingsValidator::setCustomPrintScale(KyDbLayout* layout, double numerator, double denominator) {
  // Zero is refused too, since the limits are computed by dividing by the numerator.
  if (!layout || !(numerator > 0.0) || !(denominator > 0.0)) return Status::InvalidInput;
  layout->setPrintScaleNumerator(numerator);
  layout->setPrintScaleDenominator(denominator);
  return layLimitsAlongPaper(*layout);
}

Status KyDbPlotSettingsValidator::setPlotOrigin(KyDbLayout* layout, double x, double y) {
  if (!layout) return Status::InvalidInput;
  // The origin shifts the limits the opposite way: at 1:1 in millimetres without rotation, an x of
  // 20 moves them 20 units to the left.
  layout->setPlotOrigin({x, y});
  return layLimitsAlongPaper(*layout);
}

Status KyDbPlotSettingsValidator::setPlotType(KyDbLayout* layout, int type) {
  // The type has no influence on the limits, so they are not laid anew.
  return layout && type >= 0 && type <= 5 ? layout->setPlotType(type) : Status::InvalidInput;
}
