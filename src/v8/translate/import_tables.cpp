/*
 * Fills the drawing's symbol tables and style dictionaries from the current V8 design file, one
 * kind of entry per function. Application names, linetypes, layers and the three kinds of styles
 * are found or added by name, then registered in the file under the source element's id, where
 * later steps look them up. A drawing for which fillsUsedDrawing holds keeps its linetype scale
 * and its current styles. importTables runs the steps in an order that matters, as layers refer to
 * linetypes and blocks to both, and stops at the first step that fails.
 */
#include "v8/translate/import_tables.h"

#include "common/drawing/host_xdata.h"
#include "common/drawing/import_frame.h"
#include "common/drawing/new_dashes.h"
#include "common/drawing/readout.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/values/line_styles.h"
#include "core/values/standard_linetypes.h"
#include "core/values/symbol_mapping.h"
#include "core/values/tolerance.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/tables/line_styles.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/file/dictionary.h"
#include "v8/file/file_header.h"
#include "v8/tables/level.h"
#include "v8/tables/line_style.h"
#include "v8/tables/line_style_def.h"
#include "v8/tables/mline_style.h"
#include "v8/tables/reg_app.h"
#include "v8/text/text_style.h"
#include "v8/translate/conversion.h"
#include "v8/translate/table_entries.h"
#include "v8/translate/view_steps.h"

namespace {

// A name that the table already has yields the existing id, and the new record is destroyed on
// return. Otherwise the table takes the record over.
Status findOrAddRegApp(KyDbRegAppTable& table, std::unique_ptr<KyDbRegAppTableRecord> record, KyDbObjectId& id) {
  if (succeeded(table.getAt(record->name(), id))) return Status::Ok;
  const KyDbOpened<KyDbRegAppTableRecord> added = table.add(std::move(record));
  if (added) id = added->objectId();
  return added.status();
}

}  // namespace

Status importRegApps() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  MsDatabase& file = *conversion.file;
  if (!file.getRegAppHeader()) return Status::MissingObject;
  const KyDbOpened<KyDbRegAppTable> table(conversion.drawing->symbolTableId(SymbolTable::RegApp), OpenMode::Write);
  if (!table) return table.status();
  const Status status =
      forEachNewRecord<KyDbRegAppTableRecord>(*file.getRegAppHeader(), [&](MsTableEntry& entry, auto record) {
        // Copied before the record is moved away, because the name is still needed to register the
        // application with the file.
        const KyString name = record->name();
        KyDbObjectId id;
        const Status added = findOrAddRegApp(*table, std::move(record), id);
        // An application whose name the drawing refuses is left out without a registration and the
        // others go on. Any other failure is handed back to the loop.
        if (failed(added)) return added == Status::UnusableName ? Status::Ok : added;
        file.addRegAppName(name);
        file.setDwgIdForElement(entry.getElementId(), id);
        return Status::Ok;
      });
  if (failed(status)) return status;

  // The translator's own application comes after those of the file. If the file has brought one of
  // the same name, the lookup finds it and nothing is added.
  auto own = std::make_unique<KyDbRegAppTableRecord>();
  if (Status named = own->setName(kBookkeepingApplication); failed(named)) return named;
  KyDbObjectId id;
  return findOrAddRegApp(*table, std::move(own), id);
}

namespace {

// True only if both sides can be inspected: without a map entry, a definition or a linetype that
// opens, no loss is claimed.
bool hasLostSymbols(const KyString& lineStyle, KyDbObjectId id) {
  const LsMapEntry* entry = currentV8Database()->getDgnFile()->GetLineStyleMapP()->Find(lineStyle);
  const KyDbOpened<KyDbLinetypeTableRecord> linetype(id, OpenMode::Read);
  return entry && entry->definition && linetype && definesSymbols(*entry->definition) && !hasSymbols(*linetype);
}

// An existing linetype of that name is taken as it is, without a conversion or a check for losses.
// For a name that the user chose, the conversion may only look the linetype up, not create one.
Status findOrMakeLinetype(const MsLineStyle& style, const KyString& linetypeName, bool isUsersChoice,
                          const KyDbDatabase& drawing, KyDbObjectId& linetype) {
  linetype = findRecord(drawing, SymbolTable::Linetype, linetypeName);
  if (!linetype.isNull()) return Status::Ok;
  const KyString& name = style.getName();
  const Status status =
      convertLineStyleDgn2Dwg(name, linetypeName, linetype, DgnFileKind::V8, style.getNameEntry() ? &name : nullptr,
                              isUsersChoice ? LinetypeSearch::LookUpOnly : LinetypeSearch::CreateWhenMissing);
  // The id falls back to the continuous linetype whatever the status says, so a style without a
  // counterpart still has something to be registered with.
  if (linetype.isNull()) linetype = drawing.continuousLinetypeId();
  // Losses are reported only for a linetype derived from the style itself, not for the user's
  // choice or the continuous fallback.
  const bool isOwn = !isUsersChoice && linetype != drawing.continuousLinetypeId();
  if (isOwn && hasLostSymbols(name, linetype)) recordLoss(MsLoss::LineStyleSymbol, name);
  return status;
}

// The annotation scale wins if the model asks for it, then the model's own scale, then the file's.
// A model scale of 0 with a file scale of 2.5 gives 2.5.
double lineStyleScaleOf(const MsModelSettings& settings, double ofFile) {
  if (settings.getLineStyleScaleIsAnnotationScale()) return settings.getAnnotationScale();
  return settings.getLineStyleScale() > kTiny ? settings.getLineStyleScale() : ofFile;
}

// A model with another scale than its file is one whose dashes follow the annotation scale; those on paper keep the
// file's.
Status importLineStyleScale(MsDatabase& file, KyDbDatabase& drawing) {
  MsModel* model = file.getActiveModel();
  const MsModelSettings* settings = model ? model->getSettings() : nullptr;
  if (!settings || !file.getFileHeader()) return Status::InvalidInput;
  const double ofFile = file.getFileHeader()->getLineStyleScale();
  double scale = lineStyleScaleOf(*settings, ofFile);
  // Written as a negation so that NaN is turned away along with zero and negative scales. The
  // drawing and the context then keep what they have.
  if (!(scale > kTiny)) return Status::Ok;
  double& ofEntities = MsTransContext::current()->designLinetypeScale;
  // In a used drawing only the context learns the scale, for the entities to come; the drawing's
  // own settings stay untouched.
  if (fillsUsedDrawing(file)) return ofEntities = scale, Status::Ok;
  // The scales are compared by their ratio, and the test of ofFile before it prevents a division
  // by zero. With 2 for the file and 4 for the model, the annotation scale becomes 0.5 and the
  // drawing's linetype scale 2, and 2 / 0.5 gives the model's 4 again.
  if (!settings->getLineStyleScaleIsAnnotationScale() && ofFile > kTiny && std::abs(scale / ofFile - 1.0) > kTiny) {
    const KyDbAnnotationScale annotationScale{ofFile / scale};
    drawing.setAnnotationScale(&annotationScale);
    (void)drawing.setMsltscale(true);
    scale = ofFile;
  }
  (void)drawing.setLtscale(scale);  // one that is refused leaves the drawing its own
  // Read back from the drawing instead of taken from scale, since a refused value would otherwise
  // make the entities disagree with the drawing.
  ofEntities = linetypeScaleOfModel(drawing);
  return Status::Ok;
}

}  // namespace

Status importLineStyles() {
  // Without a mapping setup the whole step is skipped and counts as a success, the linetype scale
  // included.
  const IDgnMappingSetup* setup = currentTransSetup() ? currentMappingSetup(TransDirection::Import) : nullptr;
  if (!setup) return Status::Ok;
  const MsV8Conversion conversion;
  if (!conversion) return Status::Busy;
  MsDatabase& file = *conversion.file;
  // The user's entries are read first because the file's own mapping is built from them. Both go
  // to the file before the first style is resolved.
  const MsNameMap userMap =
      importLineTypeEntries(*setup, file.getFileName(), file.namesOf(MsNameKind::LineStyle, NameSide::Host));
  const MsNameMap linetypeNames = file.buildOwnImportLineStyleMapping(userMap);
  file.applyNameMapping(linetypeNames, userMap);
  recordUsersLinetypes(linetypeNames, userMap);

  for (const MsLineStyle* style : file.getLineStyles()->styles()) {
    if (isElementLimitReached()) return Status::LimitReached;
    bool isUsersChoice = false;
    // Of a plain number the mapping tells what the standard style becomes, which this one is not.
    const KyString name = standardLineStyleOfNumber(style->getName())
                              ? file.legalizeLineStyleName(style->getName(), NameSide::Host)
                              : file.resolveDwgLinetypeName(style->getName(), isUsersChoice);
    KyDbObjectId linetype;
    // The id is valid only for a successful status here: a failure ends the step before the style
    // is registered.
    if (Status status = findOrMakeLinetype(*style, name, isUsersChoice, *conversion.drawing, linetype); failed(status))
      return status;
    // Registered three ways, by element id, by style number and by name, because a line style can
    // be referred to by any of them.
    file.setDwgIdForElement(style->getElementId(), linetype);
    file.setLinetypeForLineStyle(static_cast<std::uint32_t>(style->getStyleNumber()), linetype);
    file.setLineStyleNameMapping(style->getName(), name, TransDirection::Import);
    if (!fillsUsedDrawing(file)) conversion.drawing->setCeltype(linetype);
  }
  return importLineStyleScale(file, *conversion.drawing);
}

namespace {

// Turns levels into layers one at a time and remembers the layers by lower-cased name, so one
// object has to serve the whole level table.
class LevelImport {
 public:
  LevelImport(MsDatabase& file, KyDbLayerTable& table) : m_file(file), m_table(table) {
    m_layerNames = file.buildOwnImportLevelMapping(layerEntries(TransDirection::Import));
    // Without an active model the view group stays null, and isLevelHidden is asked with that.
    if (const MsModel* model = file.getActiveModel())
      m_views = file.getDictionary().findViewGroupForModel(model->getIndex());
  }

  Status add(MsLevel& level) {
    // The mapping is searched with the level's name as stored, while a level that is not in it
    // gets a name made from the trimmed one.
    const auto mapped = m_layerNames.find(level.getName());
    const KyString name = mapped != m_layerNames.end()
                              ? mapped->second
                              : m_file.legalizeLayerName(level.getTrimmedName(), NameSide::Host);
    // Of the levels that share a layer the first gives it its looks.
    KyDbObjectId& layer = m_layers[toLowerCase(name)];
    // The reference points into m_layers, so filling it also records the layer for the levels that
    // follow. If two levels map to "Walls" and "WALLS", both use the key "walls": the first finds
    // or makes the layer, the second is only registered.
    if (layer.isNull()) {
      // The lookup fills the id as it succeeds, which is why update can use it at once.
      const Status status = succeeded(m_table.getAt(name, layer)) ? update(level, layer) : make(level, name, layer);
      if (failed(status)) return status;
    }
    // Still null if the level yielded no layer record. The level is marked and the import goes on;
    // as the map entry stays null, a later level of the same name tries again.
    if (layer.isNull()) {
      m_file.markLevelFailed(level.getLevelId());
      return Status::Ok;
    }
    m_file.setDwgIdForElement(level.getElementId(), layer);
    m_file.setElementIdForDwgId(layer, level.getElementId());
    m_file.setDwgLayerIdForLevel(level.getLevelId(), layer);
    m_file.setLevelNameMapping(level.getName(), name, TransDirection::Import);
    return Status::Ok;
  }

 private:
  Status make(MsLevel& level, const KyString& name, KyDbObjectId& id) {
    std::unique_ptr<KyDbObject> object;
    if (Status status = level.toDwgEntity(object); failed(status)) return status;
    // An object of another kind is dropped and the id left null, which add takes as a failed level
    // and not as an error.
    auto record = takeAs<KyDbLayerTableRecord>(std::move(object));
    if (!record) return Status::Ok;
    // The name settled in add replaces the one that the conversion gave the record, so that the
    // table and m_layers agree.
    if (Status status = record->setName(name); failed(status)) return status;
    const KyDbOpened<KyDbLayerTableRecord> layer = m_table.add(std::move(record));
    if (!layer) return layer.status();
    id = layer->objectId();
    addElementCount(1);
    // Finishing works on the record that is in the table, so it has to follow the add.
    if (Status status = level.finishDwgObject(*layer); failed(status)) return status;
    // Only a definite yes turns the layer off; an unknown visibility leaves it on.
    return isLevelHidden(m_views, 0, level.getLevelId()) == true ? layer->setIsOff(true) : Status::Ok;
  }

  // The user's layers keep their looks in a drawing that he works on, and their lock in any.
  Status update(MsLevel& level, KyDbObjectId id) const {
    if (fillsUsedDrawing(m_file)) return Status::Ok;
    const KyDbOpened<KyDbLayerTableRecord> layer(id, OpenMode::Write);
    if (!layer) return layer.status();
    // Read before the update, which may overwrite the lock. Afterwards a lock is only put back: a
    // layer that was unlocked keeps what the level says.
    const bool wasLocked = layer->isLocked();
    if (Status status = level.updateDwgRecord(*layer); failed(status)) return status;
    if (wasLocked) layer->setIsLocked(true);
    return level.finishDwgObject(*layer);
  }

  MsDatabase& m_file;
  KyDbLayerTable& m_table;
  const MsViewGroup* m_views = nullptr;
  MsNameMap m_layerNames;                               // by the level's name
  std::unordered_map<KyString, KyDbObjectId> m_layers;  // by their own, lower-cased
};

}  // namespace

Status importLevels(CurrentLayer current) {
  const MsV8Conversion conversion;
  if (!conversion || !conversion.file->getLevelHeader()) return Status::InvalidInput;
  MsDatabase& file = *conversion.file;
  const KyDbOpened<KyDbLayerTable> table(conversion.drawing->symbolTableId(SymbolTable::Layer), OpenMode::Write);
  if (!table) return table.status();
  LevelImport import(file, *table);
  for (const auto& [id, entry] : file.getLevelHeader()->entriesById()) {
    if (isElementLimitReached()) return Status::LimitReached;
    if (Status status = import.add(static_cast<MsLevel&>(*entry)); failed(status)) return status;
  }
  // The caller's wish to keep the current layer is met before the file header is needed, so a
  // missing header matters only for the other case.
  if (current == CurrentLayer::Kept) return Status::Ok;
  if (!file.getFileHeader()) return Status::NotADesignFile;
  KyDbObjectId layer;
  // An active level without a layer leaves the drawing's current layer alone and is no error.
  if (!file.findDwgLayerIdForLevel(file.getFileHeader()->getActiveLevel(), layer)) return Status::Ok;
  return conversion.drawing->setClayer(layer);
}

namespace {

// The styles that keep their names come first, so that those that need another one cannot take theirs.
std::vector<MsTextStyle*> textStylesInOrder(const MsDatabase& file) {
  std::vector<MsTextStyle*> styles;
  for (const auto& [id, entry] : file.getTextStyleHeader()->entriesById()) {
    styles.push_back(static_cast<MsTextStyle*>(entry));
  }
  const auto isNew = [&file](const MsTextStyle* style) { return !file.hasDwgTextStyleName(style->getName()); };
  // The partition moves the styles with free names to the front, and the reversal turns round just
  // that front part. Of A, B, C and D, with the names A and C already in the drawing, the order
  // becomes D, B, A, C.
  std::reverse(styles.begin(), std::stable_partition(styles.begin(), styles.end(), isNew));
  return styles;
}

Status importTextStyle(MsTextStyle& style, KyDbTextStyleTable& table, MsDatabase& file) {
  std::unique_ptr<KyDbObject> object;
  if (Status status = style.toDwgEntity(object); failed(status)) return status;
  auto record = takeAs<KyDbTextStyleTableRecord>(std::move(object));
  if (!record) return Status::Ok;
  KyString name = record->name();
  KyDbObjectId id;
  // Tells three cases apart: a free name is added as it is, a taken one is added under a new
  // unique name, and a taken "Standard" adds nothing and uses the drawing's record.
  const bool isTaken = succeeded(table.getAt(name, id));
  if (!isTaken || !name.equalsNoCase(L"Standard")) {
    if (isTaken) name = file.makeUniqueTextStyleName(name);
    if (Status status = record->setName(name); failed(status)) return status;
    const KyDbOpened<KyDbTextStyleTableRecord> added = table.add(std::move(record));
    if (!added) return added.status();
    id = added->objectId();
    addElementCount(1);
    if (Status status = style.finishDwgObject(*added); failed(status)) return status;
  }
  // Done by id and outside the block above, so that it serves a newly added style and the
  // drawing's own "Standard" alike.
  if (Status status = style.fillDwgStyle(id); failed(status)) return status;
  file.setDwgIdForElement(style.getElementId(), id);
  // Registered under the final name, which differs from the style's own if that was taken.
  file.setDwgTextStyleIdForName(name, id);
  return Status::Ok;
}

}  // namespace

Status importTextStyles() {
  const MsV8Conversion conversion;
  if (!conversion || !conversion.file->getTextStyleHeader()) return Status::InvalidInput;
  MsDatabase& file = *conversion.file;
  const KyDbOpened<KyDbTextStyleTable> table(conversion.drawing->symbolTableId(SymbolTable::TextStyle),
                                             OpenMode::Write);
  if (!table) return table.status();
  for (MsTextStyle* style : textStylesInOrder(file)) {
    if (isElementLimitReached()) return Status::LimitReached;
    if (Status status = importTextStyle(*style, *table, file); failed(status)) return status;
  }
  if (fillsUsedDrawing(file)) return Status::Ok;
  const MsDgnFileHeader* header = file.getFileHeader();
  const MsTextStyle* active =
      header ? file.getTextStyleHeader()->findByElementId(header->getActiveTextStyleId()) : nullptr;
  KyDbObjectId id;
  // No header, no active style or a style that was not converted all leave the drawing's current
  // text style as it is.
  return active && file.findDwgIdForElement(active->getElementId(), id) ? conversion.drawing->setTextstyle(id)
                                                                        : Status::Ok;
}

// The standard style, whose name is never changed, takes the drawing's own over.
Status importMultilineStyles() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  const MsMLineStyles* styles = conversion.file->getMLineStyleHeader();
  // A file without multiline styles is complete, so this is a success, unlike a missing text style
  // table.
  if (!styles) return Status::Ok;
  const KyDbOpened<KyDbDictionary> dictionary(conversion.drawing->mlineStyleDictionaryId(), OpenMode::Write);
  if (!dictionary) return dictionary.status();
  return forEachNewRecord<KyDbMlineStyle>(*styles, [&](MsTableEntry& entry, auto style) {
    const KyString name = style->name();
    KyDbObjectId id;
    const bool isTaken = succeeded(dictionary->getAt(name, id));
    // Only one branch runs, so the new style is moved away only if its name is free. If it is
    // taken, the style survives to be copied from below.
    const auto added =
        isTaken ? KyDbOpened<KyDbMlineStyle>(id, OpenMode::Write) : dictionary->setAt(name, std::move(style));
    // The check of isTaken must come before the copy, because style is empty after the move. A
    // style that cannot be added, opened or copied is skipped without ending the import.
    if (!added || (isTaken && failed(added->copyFrom(*style)))) return Status::Ok;
    if (!isTaken) addElementCount(1);
    conversion.file->setDwgIdForElement(entry.getElementId(), added->objectId());
    const bool isActive = entry.getName() == styles->getActiveStyleName() && !fillsUsedDrawing(*conversion.file);
    return isActive ? conversion.drawing->setCmlstyleID(added->objectId()) : Status::Ok;
  });
}

// A style of a name that the drawing has takes that record over.
Status importDimensionStyles() {
  const MsV8Conversion conversion;
  if (!conversion || !conversion.file->getDimStyleHeader()) return Status::MissingObject;
  KyDbDatabase& drawing = *conversion.drawing;
  const MsDimStyles& styles = conversion.file->getDimStyleHeader()->getTable();
  // Noted before the loop, which may make another style the drawing's current one.
  conversion.file->setDefaultDwgDimStyleId(drawing.dimstyle());
  const KyDbOpened<KyDbDimStyleTable> table(drawing.symbolTableId(SymbolTable::DimStyle), OpenMode::Write);
  if (!table) return table.status();
  return forEachNewRecord<KyDbDimStyleTableRecord>(styles, [&](MsTableEntry& entry, auto record) {
    KyDbObjectId id;
    const bool isTaken = succeeded(table->getAt(record->name(), id));
    // For a taken name the new record is not used at all; the existing one is opened and changed
    // by finishDwgObject below.
    const auto style =
        isTaken ? KyDbOpened<KyDbDimStyleTableRecord>(id, OpenMode::Write) : table->add(std::move(record));
    if (!style) return Status::Ok;
    if (!isTaken) addElementCount(1);
    // Only a status that ends the whole import is passed on. After any other failure the style
    // stays in the table but is not registered for its element.
    if (Status status = entry.finishDwgObject(*style); failed(status)) {
      return endsImport(status) ? status : Status::Ok;
    }
    conversion.file->setDwgIdForElement(entry.getElementId(), style->objectId());
    // An id of 0 means that no style is active, and must not match an entry whose id is 0 too.
    const bool isActive = styles.getActiveStyleId() != 0 && styles.getActiveStyleId() == entry.getDgnElementId();
    if (!isActive || fillsUsedDrawing(*conversion.file)) return Status::Ok;
    // The current style and the drawing's own dimension values are set separately, both from this
    // record, so that they agree.
    if (Status status = drawing.setDimstyle(style->objectId()); failed(status)) return status;
    return drawing.setDimstyleData(style.get());
  });
}

// The pictures of dimensions are left out: a dimension of the drawing makes its own.
Status importBlocks() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  const MsDgnDictionary& dictionary = conversion.file->getDictionary();
  for (std::uint32_t i = 0; i < dictionary.getSharedCellDefCount(); ++i) {
    // A break by the user is reported as the same status as a reached limit, so callers cannot
    // tell them apart.
    if (isElementLimitReached() || checkUserBreak()) return Status::LimitReached;
    MsSharedCellDef& definition = *dictionary.getSharedCellDefAt(i);
    if (definition.getName().startsWith(L"*D")) continue;
    KyDbObjectId block;
    // A definition that cannot become a block is passed over, unless the status is one that ends
    // the import.
    if (Status status = definition.findOrMakeBlock(block); endsImport(status)) return status;
  }
  return Status::Ok;
}

Status importTables(CurrentLayer current) {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  if (Status status = importRegApps(); failed(status)) return status;
  if (Status status = importLineStyles(); failed(status)) return status;
  if (Status status = importLevels(current); failed(status)) return status;
  // Must wait for the levels: update reads the lock of an existing layer to restore it, and would
  // find none if the layers were unlocked earlier.
  MsTransContext::current()->unlockHostLayers();
  if (Status status = importTextStyles(); failed(status)) return status;
  if (Status status = importMultilineStyles(); failed(status)) return status;
  if (Status status = importDimensionStyles(); failed(status)) return status;
  if (Status status = importBlocks(); failed(status)) return status;
  if (Status status = importViews(); failed(status)) return status;
  return importViewports();
}
