/*
 * Fills the tables of the current drawing from the current V7 design, and notes in the
 * MsV7Database which linetype, layer or object came of a style number, level or element, so that
 * the conversion can look them up. importTables runs its steps in a fixed order and stops at the
 * first that fails. Views and coordinate systems share importRecords: the element makes a record,
 * the table takes it, and the element then completes it. Where fillsUsedDrawing holds, the drawing
 * keeps its current layer and viewports, and no multiline style is converted. importUnplacedCells
 * stands apart and makes the blocks that no element has called for.
 */
#include "v7/translate/import_tables.h"

#include <ranges>

#include "common/drawing/import_frame.h"
#include "common/drawing/new_dashes.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/scopes.h"
#include "core/session/session.h"
#include "core/values/line_styles.h"
#include "core/values/standard_linetypes.h"
#include "core/values/symbol_mapping.h"
#include "platform/host/database/db_database.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/acs.h"
#include "v7/file/database.h"
#include "v7/geometry/line_style_converter.h"
#include "v7/multilines/mline_style.h"
#include "v7/views/view.h"
#include "v7/views/viewports.h"

namespace {

// The linetype of one line style. Styles that the user maps are only looked up, in the drawing and the host's files.
Status findOrMakeLinetype(std::uint32_t number, const KyString& style, const KyString& linetypeName, bool mappedByUser,
                          KyDbObjectId& linetype) {
  // The user's mapping is asked first, so it also overrides a standard number. The remaining
  // standard numbers are resolved by number alone, the others by name.
  if (!mappedByUser && number < kStandardLineStyles) return MsV7LineStyleConverter::getLinetypeId(number, linetype);
  return convertLineStyleDgn2Dwg(style, linetypeName, linetype, DgnFileKind::V7, nullptr,
                                 mappedByUser ? LinetypeSearch::LookUpOnly : LinetypeSearch::CreateWhenMissing);
}

// Else the name as the design spells it, which the layer may have had to change.
KyString descriptionOf(const MsV7NamedLevel::Entry* level) {
  if (!level) return {};
  return level->description.isEmpty() ? level->name : level->description;
}

// A null id means that the name or the record was refused. Only a layer that stands in the table
// is counted.
KyDbObjectId addLayer(KyDbLayerTable& table, const KyString& name, const KyString& description, bool isOff) {
  auto record = std::make_unique<KyDbLayerTableRecord>();
  if (failed(record->setName(name))) return {};
  record->setIsOff(isOff);
  record->setDescription(description);
  const KyDbOpened<KyDbLayerTableRecord> added = table.add(std::move(record));
  if (!added) return {};
  addElementCount(1);
  return added->objectId();
}

// Each element makes a record, which it completes when the record stands in its table.
template <class Record, class Element>
Status importRecords(SymbolTable kind, const std::vector<Element*>& elements, MsV7Database& file) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::MissingObject;
  // Returning here keeps the table from being opened for writing when the design has nothing to
  // put into it.
  if (elements.empty()) return Status::Ok;
  KyDbOpened<KyDbSymbolTable> table(drawing->symbolTableId(kind), OpenMode::Write);
  if (!table) return table.status();
  for (Element* element : elements) {
    if (isElementLimitReached()) return Status::LimitReached;
    std::unique_ptr<KyDbObject> object;
    // An element that makes no record, one of another class, or one that the table refuses costs
    // only itself, and the loop goes on with the next.
    if (failed(element->toDwgEntity(object))) continue;
    std::unique_ptr<Record> record = takeAs<Record>(std::move(object));
    if (!record) continue;
    const KyDbOpened<Record> added = table->add(std::move(record));
    if (!added) continue;
    addElementCount(1);
    // When completing fails, the record stays in the table and stays counted, but the file is told
    // no id for the element.
    if (succeeded(element->finishDwgObject(*added))) file.addObjectIdForElement(element, added->objectId());
  }
  return Status::Ok;
}

}  // namespace

// Walks the numbers that the design uses: number to style name, style name to linetype name, and
// that to a linetype found or made. Without a translation setup nothing is assigned, and this is
// no error.
Status v7::importLineStyles() {
  const IDgnMappingSetup* setup = currentTransSetup() ? currentMappingSetup(TransDirection::Import) : nullptr;
  if (!setup) return Status::Ok;
  MsV7Database* file = currentV7Database();
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!file || !drawing) return Status::Busy;

  MsNameRegistry& hostNames = file->namesOf(MsV7NameKind::HostLinetype);
  const MsNameMap userMap = importLineTypeEntries(*setup, file->getFileName(), hostNames);
  const MsNameMap linetypeNames =
      buildImportLineStyleMapping(file->getFileName(), file->getLineStylesToMap(), userMap, hostNames);
  recordUsersLinetypes(linetypeNames, userMap);
  std::vector<std::uint32_t> numbers;
  file->collectUsedLineStyles(numbers);
  for (std::uint32_t number : numbers) {
    if (isElementLimitReached()) return Status::LimitReached;
    KyString style;
    // A standard number without a name goes by its digits. What is still empty then falls back to
    // "0", so the lookups below have a name to work with.
    if (!file->getLineStyleName(number, style) && number < kStandardLineStyles) style = std::to_wstring(number);
    if (style.isEmpty()) style = L"0";
    // A style that the mapping doesn't contain keeps its own name as that of the linetype.
    const auto mapped = linetypeNames.find(style);
    const KyString& name = mapped == linetypeNames.end() ? style : mapped->second;
    // A linetype that the drawing already has under this name is used as it is. Conversion starts
    // only when there is none.
    KyDbObjectId linetype = findRecord(*drawing, SymbolTable::Linetype, name);
    if (linetype.isNull()) {
      // The user's map is searched by the style name in lower case. An entry whose target is blank
      // after trimming doesn't count as mapped, so its linetype may still be created.
      const auto user = userMap.find(toLowerCase(style));
      const bool mappedByUser = user != userMap.end() && !trimName(user->second).isEmpty();
      if (Status status = findOrMakeLinetype(number, style, name, mappedByUser, linetype); failed(status))
        return status;
    }
    // A search can succeed and yet find nothing, as with a mapped name that is only looked up.
    // Such a number gets the continuous linetype, so the file never notes a null id for it.
    file->setLinetypeForLineStyle(number, linetype.isNull() ? file->getContinuousLinetypeId() : linetype);
  }
  return Status::Ok;
}

// Levels reach their layers by name, so several levels can share one. A layer that the drawing
// already has keeps its state and description; only new ones take theirs from the level, apart
// from the layer that was current, which is dealt with at the end.
Status v7::createLayersForLevels() {
  MsV7Database* file = currentV7Database();
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!file || !drawing) return Status::Busy;
  KyDbOpened<KyDbLayerTable> table(drawing->symbolTableId(SymbolTable::Layer), OpenMode::Write);
  if (!table) return table.status();

  const MsV7DgnFileHeader* header = file->getFileHeader();
  const MsNameMap layerNames =
      file->findLayersOfLevels(layerEntries(TransDirection::Import), file->namesOf(MsV7NameKind::HostLayer));
  const KyDbObjectId oldCurrent = drawing->clayer();
  std::optional<bool> turnOldCurrentOff;  // the first of its levels decides
  std::unordered_map<std::uint32_t, KyString> nameOfLevel;
  for (std::uint32_t i = 0; i < file->getLevelCount(); ++i) {
    if (isElementLimitReached()) return Status::LimitReached;
    const MsV7Level* level = file->getLevel(i);
    const std::uint32_t number = level->getLevelNumber();
    KyDbObjectId layer;
    // A number that already has a layer keeps it, so where two levels carry the same number the
    // first one counts.
    if (file->getLayerIdForLevel(number, layer)) continue;
    // The lookup needs an entry for the name of each level that gets here, which
    // findLayersOfLevels has to supply.
    const KyString& name = layerNames.at(level->getLevelName());
    // Without a header no level counts as off.
    const bool isOff = header && header->isLevelOffInAllViews(number);
    if (succeeded(table->getAt(name, layer))) {
      // Only remembered here, because the layer is still the current one. It is turned off below,
      // after another has taken its place. Level 0 has no say.
      if (layer == oldCurrent && number != 0 && !turnOldCurrentOff) turnOldCurrentOff = isOff;
    } else {
      layer = addLayer(*table, name, descriptionOf(file->findLevelEntry(number)), isOff);
      if (layer.isNull()) continue;  // its elements ask for a layer again
    }
    file->setLayerForLevel(number, layer);
    nameOfLevel.emplace(number, name);
  }
  // Holds only the levels that got their layer in this run, so nothing is merged when all of them
  // had one before.
  if (!nameOfLevel.empty()) mergeReferenceFileLevelNames(file->getFileName(), nameOfLevel);

  KyDbObjectId current;
  if (fillsUsedDrawing(*file)) return Status::Ok;
  if (!header || !file->getLayerIdForLevel(header->getActiveLevel(), current)) return Status::Ok;
  drawing->setClayer(current);
  // When the active level lies on the layer that was current before, that layer stays on, even if
  // the first of its levels is off in all views.
  if (turnOldCurrentOff.value_or(false) && current != oldCurrent) {
    if (KyDbOpened<KyDbLayerTableRecord> old(oldCurrent, OpenMode::Write); old) old->setIsOff(true);
  }
  return Status::Ok;
}

Status v7::importViews() {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  return importRecords<KyDbViewTableRecord>(SymbolTable::View, file->getViewElements(), *file);
}

Status v7::importUcsTable() {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  return importRecords<KyDbUCSTableRecord>(SymbolTable::Ucs, file->getAcsElements(), *file);
}

Status v7::importViewports() {
  const MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  if (fillsUsedDrawing(*file)) return Status::Ok;
  MsV7ViewportBuilder builder;
  if (failed(builder.collect())) return Status::Ok;  // without a header there are no views
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::MissingObject;
  // Set for the drawing as a whole, before the tiles are written and whatever the switches of the
  // single views say.
  drawing->setFillmode(true);
  const KyDbOpened<KyDbViewportTable> table(drawing->symbolTableId(SymbolTable::Viewport), OpenMode::Write);
  if (!table) return table.status();
  builder.writeViewports(*table);
  return Status::Ok;
}

Status v7::importMLineStyle() {
  if (isElementLimitReached()) return Status::LimitReached;
  const MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  // A null style, in a used drawing or a design without one, leaves the step with nothing to do
  // and counts as success.
  const MsV7MLineStyle* style = fillsUsedDrawing(*file) ? nullptr : file->getMLineStyleElement();
  const Status status = style ? style->toDwgStyle() : Status::Ok;
  return endsImport(status) ? status : Status::Ok;  // a damaged one costs itself
}

// The units are not among these steps, so a caller runs importUnits itself. What the earlier steps
// wrote stays in the drawing when a later one fails.
Status v7::importTables() {
  for (Status (*step)() :
       {importLineStyles, createLayersForLevels, importViews, importViewports, importUcsTable, importMLineStyle}) {
    if (Status status = step(); failed(status)) return status;
  }
  return Status::Ok;
}

Status v7::importUnplacedCells() {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  const auto& blocks = file->conversionData<MsV7SharedCellBlocks>();
  // What places a definition stands behind it, and can need no more than a variant.
  for (MsV7SharedCellDef* definition : std::views::reverse(file->getSharedCellDefs())) {
    // Asked anew in each turn, since making one block can also make those of the cells placed in
    // it. Dots and split parts get no block here.
    if (blocks.hasSharedCellBlock(definition->getDefinitionName()) || definition->isDot() || definition->isSplitPart())
      continue;
    // A break by the user is reported with the same status as the element limit.
    if (checkUserBreak() || isElementLimitReached()) return Status::LimitReached;
    KyDbObjectId block;
    const Status status = definition->findOrMakeBlock(*file, 0, block);
    // Other failures cost only this definition. The id of the block isn't needed here.
    if (endsImport(status)) return status;
  }
  return Status::Ok;
}
