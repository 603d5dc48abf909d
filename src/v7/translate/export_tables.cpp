// What the tables of a drawing become: numbers of line styles, levels with names, saved views, coordinate systems.
#include <algorithm>
#include <map>
#include <optional>
#include <unordered_set>

#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/trans_context.h"
#include "core/session/trans_setup.h"
#include "core/values/colors.h"
#include "core/values/name_rules.h"
#include "core/values/standard_linetypes.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "v7/file/database.h"
#include "v7/file/known_design.h"
#include "v7/multilines/mline_style.h"
#include "v7/translate/export.h"
#include "v7/views/viewports.h"

namespace {

// Both sides of the running conversion, looked up when a Target is made. Either pointer may be
// null, so the exports test the whole before they use one, and each answers a missing side with a
// status of its own.
struct Target {
  KyDbDatabase* drawing = currentDwgDatabase();
  MsV7Database* file = currentV7Database();
  explicit operator bool() const { return drawing && file; }
};

}  // namespace

// Gives linetypes their V7 style numbers. Without a mapping setup for export nothing is registered
// and the result is still Ok; the same holds for a linetype whose name has no entry in the built
// mapping, or an empty one.
Status exportLinetypesToV7() {
  const Target target;
  if (!target) return Status::Busy;
  const IDgnMappingSetup* mapping = currentMappingSetup(TransDirection::Export);
  if (!mapping) return Status::Ok;
  const MsNameMap userMap = exportLineTypeEntries(*mapping);
  const MsNameMap styles = buildExportLineTypeMapping(*target.drawing, userMap);
  return forEachRecord<KyDbLinetypeTable, KyDbLinetypeTableRecord>(*target.drawing, [&](const auto& linetype) {
    const KyDbObjectId id = linetype.objectId();
    const auto style = styles.find(linetype.name());
    // Elements carry the style that "by layer" or "by block" leads to.
    if (style == styles.end() || style->second.isEmpty() || id == target.drawing->byLayerLinetypeId() ||
        id == target.drawing->byBlockLinetypeId()) {
      return Status::Ok;
    }
    // Where the name comes from decides how it is read: a target the user chose is looked up as a
    // standard style as it stands, any other goes through the lookup for names that an import
    // gives.
    const bool isMapped = userTarget(userMap, linetype.name());
    // An optional, in which 0 is a full answer: "Continuous" yields a held 0, and the test below
    // asks whether there is a value, not whether it differs from zero. Only an empty one makes the
    // file allocate a key for a named style.
    const auto standard = style->second.equalsNoCase(L"Continuous") ? 0u
                          : isMapped                                ? standardLineStyle(style->second)
                                                                    : standardLineStyleOfImport(style->second);
    MsV7Database& file = *target.file;
    const std::uint32_t number = standard ? *standard : file.allocateNameMapKey(file.makeLineStyleName(style->second));
    // Both directions are kept. Several linetypes may arrive at one number, such as two that are
    // mapped to "Continuous" and both get 0, so the second call can come more than once for the
    // same number.
    file.setLineStyleForLinetype(id, number);
    file.setLinetypeForLineStyle(number, id);
    return Status::Ok;
  });
}

namespace {

// How many names list() puts into one element before it starts the next: ten names fill elements
// of 4, 4 and 2.
constexpr std::size_t kEntriesInElement = 4;

// Carries layers over to levels. Call add() for the layers first, then nameEmptyLevels(), then
// showLevels(): the last two go by m_isKnown, which add() fills. Called too early,
// nameEmptyLevels() would list levels that add() names again.
class LayerExport {
 public:
  LayerExport(MsV7Database& file, std::vector<MsLevelOfLayer> levels)
      : m_file(file), m_known(file.conversionData<MsV7KnownDesign>()) {
    // The pair copies its key before the level is moved into its second member. If two entries
    // name the same layer, the first stays.
    for (MsLevelOfLayer& level : levels) m_levels.emplace(level.layer, std::move(level));
  }

  Status add(const KyDbLayerTableRecord& layer) {
    // Layers of a resolved external reference are left out here; those of an unresolved one go on
    // like the drawing's own.
    if (layer.isDependent() && layer.isResolved()) return Status::Ok;
    const KyDbObjectId id = layer.objectId();
    // Noted before the search for a level, as is the linetype below, so the file learns both even
    // for a layer that has no level and leaves at the next return.
    if (layer.name().equalsNoCase(L"DEFPOINTS")) m_file.setDefpointsLayerId(id);
    m_file.setLayerLinetype(id, layer.linetype());
    const auto found = m_levels.find(layer.name());
    if (found == m_levels.end()) return Status::Ok;
    const MsLevelOfLayer& level = found->second;
    const bool showsLevel = level.isUsed || !level.isShared;  // empty layers that share one count for nothing
    if (showsLevel) name(level, layer);

    // Both conversions come before the file gets any of the layer's settings. If one fails, the
    // layer has no colour, weight or level in the file, though its name may already stand in the
    // list.
    std::uint32_t color = 0, weight = 0;
    if (Status status = convertColorDwg2Dgn(layer.color(), color); failed(status)) return status;
    if (Status status = convertLineWeightDwg2Dgn(layer.lineWeight(), weight); failed(status)) return status;
    m_file.setLayerColor(id, static_cast<std::uint8_t>(color));
    m_file.setLayerWeight(id, static_cast<std::uint8_t>(weight));
    m_file.setLayerFrozen(id, layer.isFrozen());
    // Set for an unused layer of a shared level too, which returns just below. It can still be the
    // current layer, and its level is then found as the active one.
    m_file.setLevelForLayer(id, static_cast<std::uint8_t>(level.levelNumber));
    if (!showsLevel) return Status::Ok;
    m_display.add(level.levelNumber, layer);
    // One known layer makes the whole level known. The entry counts even when it stays false:
    // nameEmptyLevels() asks only whether the number is there.
    m_isKnown[level.levelNumber] |= level.isKnown;
    m_levelCodes[layer.name()] = level.levelNumber;
    return Status::Ok;
  }

  // Those on which the drawing has nothing stay in the list: a later export would give their numbers away.
  void nameEmptyLevels() {
    // Levels that add() has met are passed over, since they have their names by then. The rest are
    // listed under the names the known design has for them and kept.
    for (const MsV7KnownDesign::Level& level : m_known.getLevels())
      if (!level.isShared() && !m_isKnown.contains(level.number)) {
        list(level.number, level.shortName, level.description);
        m_known.keepLevel(level.number);
      }
  }

  // Each view of the seed has levels of its own on. A layer says only whether any view shows it, so the views stay as
  // they are where that is still true.
  void showLevels() const {
    MsV7DgnFileHeader& header = *m_file.getFileHeader();
    for (const auto& [level, isKnown] : m_isKnown) {
      if (isKnown) m_known.keepLevel(level);
      // With a known level, the two are equal just when the seed contradicts the drawing. Level 5
      // on in one view alone and shown by its layer: true against false, the views stay. The layer
      // off instead: false against false, so the level is switched off. Shown but off in all
      // views: true against true, so it is switched on. A level that is not known is always set.
      const bool isShown = m_display.isShown(level);
      if (!isKnown || isShown == header.isLevelOffInAllViews(level)) header.setLevelDisplay(level, isShown);
    }
  }

  const MsV7LevelDisplay& display() const { return m_display; }
  const std::unordered_map<KyString, std::uint32_t>& levelCodes() const { return m_levelCodes; }

 private:
  // Further layers of a level stand in the list by their descriptions alone.
  void name(const MsLevelOfLayer& level, const KyDbLayerTableRecord& layer) {
    // A shared level's entry has an empty name and carries the layer's name as its description.
    // Otherwise the level's own name is listed, described by the whole name if there is one and by
    // the layer's description if not.
    if (level.isShared)
      list(level.levelNumber, {}, toCodePageLetters(layer.name()));
    else
      list(level.levelNumber, level.level, level.wholeName.isEmpty() ? layer.description() : level.wholeName);
  }
  void list(std::uint32_t level, const KyString& name, const KyString& description) {
    // The file owns the element, and m_names only points to the last one made. It is null until
    // the first name, so a drawing that lists nothing gets no element for it.
    if (!m_names || m_names->getEntryCount() == kEntriesInElement)
      m_names = m_file.addElement(std::make_unique<MsV7NamedLevel>());
    m_names->addEntry(static_cast<int>(level), name, description);
  }

  MsV7Database& m_file;
  MsV7KnownDesign& m_known;
  std::unordered_map<KyString, MsLevelOfLayer> m_levels;
  std::unordered_map<KyString, std::uint32_t> m_levelCodes;
  MsV7LevelDisplay m_display;
  // Holds the levels that add() has shown, with true for those that the known design already had.
  // Both the presence of a number and its value are read.
  std::map<std::uint32_t, bool> m_isKnown;  // by level
  MsV7NamedLevel* m_names = nullptr;        // the one that still takes names
};

// What becomes of the layers' names. Layers that the user maps to one level share it by his wish.
void recordLostLayers(const std::vector<MsLevelOfLayer>& levels, const MsNameMap& userMap, const Target& conversion) {
  // Expects a target that has been tested, and levels that have not been moved away yet. Nothing
  // here changes the file.
  const auto& known = conversion.file->conversionData<MsV7KnownDesign>();
  std::optional<std::unordered_set<KyDbObjectId>> used;
  // The set of used layers is made at the first question and then kept, so a drawing with no
  // doubtful layer never asks for it.
  const auto isUsed = [&](const KyString& layer) {
    if (!used) used = findUsedLayers(*conversion.drawing);
    return used->contains(findRecord(*conversion.drawing, SymbolTable::Layer, layer));
  };
  // A level is told once, by the first of its layers that is neither shared nor known. Later ones
  // with the same number add nothing.
  std::unordered_set<std::uint32_t> told;
  for (const MsLevelOfLayer& level : levels) {
    const KyString* target = userTarget(userMap, level.layer);
    const KyString& wanted = target ? *target : level.layer;
    if (level.isShared) {
      if (level.isUsed) recordLoss(MsLoss::SharedLevel, level.layer);
    } else if (!level.isKnown && told.insert(level.levelNumber).second) {
      // The number already has a name in the known design, yet a layer that is not known takes it
      // now. This is told only if the layer is in use.
      if (known.namesLevel(level.levelNumber) && isUsed(level.layer)) recordLoss(MsLoss::ReusedLevel, level.layer);
      // Compared without case against what the user asked for, or else the layer's own name:
      // "Walls" that becomes "WALLS" is no change, "Walls" that becomes "WALLS1" is told.
      if (!level.level.equalsNoCase(wanted) && !isBoundName(wanted))
        recordChangedName(MsLoss::ChangedLayer, wanted, level.level);
    }
  }
}

Status recordLostSettings(const KyDbDatabase& drawing) {
  std::optional<std::unordered_set<KyDbObjectId>> used;
  return forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(drawing, [&](const KyDbLayerTableRecord& layer) {
    // The host makes that layer with the first dimension, and never plots it.
    const bool isLost = (layer.isLocked() || !layer.isPlottable()) && !layer.name().equalsNoCase(L"DEFPOINTS");
    // Cheap tests come first, so the used layers are collected only once a locked or unplotted
    // layer turns up that is not from a reference.
    if (!isLost || layer.isDependent()) return Status::Ok;
    if (!used) used = findUsedLayers(drawing);
    if (used->contains(layer.objectId())) recordLoss(MsLoss::LayerSetting, layer.name());
    return Status::Ok;
  });
}

}  // namespace

// Losses, the record of shown layers and the merged symbol numbers belong to the model layout
// alone; other layouts still get their names, levels and display.
Status exportLayersToV7(bool isModelLayout) {
  const Target target;
  if (!target) return Status::Busy;
  const MsNameMap userMap = layerEntries(TransDirection::Export);
  MsNameRegistry levelNames;
  std::vector<MsLevelOfLayer> levels = MsV7Database::findLevelsOfLayers(
      target.drawing, userMap, levelNames, &target.file->conversionData<MsV7KnownDesign>());
  if (isModelLayout) {
    recordLostLayers(levels, userMap, target);
    if (Status status = recordLostSettings(*target.drawing); failed(status)) return status;
  }
  // Takes the levels over, so recordLostLayers() has to be done with them before this.
  LayerExport layers(*target.file, std::move(levels));
  const Status status = forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(
      *target.drawing, [&layers](const auto& layer) { return layers.add(layer); });
  if (failed(status)) return status;

  layers.nameEmptyLevels();
  layers.showLevels();
  if (isModelLayout) layers.display().recordShownLayers();
  if (isModelLayout) mergeDrawingSymbolNumbers(getDatabaseFileName(*target.drawing), layers.levelCodes());
  std::uint8_t active = 0;
  // If the current layer has no level in the file, the header keeps the active level it had.
  if (target.file->getLevelForLayer(target.drawing->clayer(), active))
    target.file->getFileHeader()->setActiveLevel(active);
  return Status::Ok;
}

namespace {

// Makes an element of the kind for every record. Those that cannot be converted are left out.
template <class Table, class Record>
Status exportRecords(const MsV7ElementHeaderPeek& kind) {
  const Target target;
  if (!target) return Status::NullObject;
  return forEachRecord<Table, Record>(*target.drawing, [&](const auto& record) {
    std::unique_ptr<MsV7Element> element = MsV7Element::createFromHeader(kind, target.file->is3D());
    bool handled = false;
    // A record that fails or is not handled counts as Ok, so one bad view does not end the walk
    // over the others.
    if (!element || failed(element->fromDwgEntity(&record, handled)) || !handled) return Status::Ok;
    // The model owns the element from here and the local pointer is empty. The mapping and the
    // registration have to go through the pointer that comes back.
    MsV7Element* added = target.file->model().appendElement(std::move(element), MsV7Model::Ids::Keep);
    target.file->mapElementToBlock(record.objectId(), added);
    return added->registerWith(*target.file);
  });
}

// Saved views and coordinate systems are told apart by their symbology word.
MsV7ElementHeaderPeek settingsKind(std::uint16_t symbology) {
  MsV7ElementHeaderPeek kind;
  kind.type = v7::type::kSettings;
  kind.level = v7::settings::kNamedSetting;
  kind.longEnough = true;
  kind.symbology = symbology;
  return kind;
}

}  // namespace

// The symbology word alone separates the two exports: 0 makes saved views, 1 below makes
// coordinate systems.
Status exportViewsToV7() { return exportRecords<KyDbViewTable, KyDbViewTableRecord>(settingsKind(0)); }
Status exportUcsToV7() { return exportRecords<KyDbUCSTable, KyDbUCSTableRecord>(settingsKind(1)); }

Status exportViewportsToV7(const KyDbLayout& layout) {
  const Target target;
  if (!target) return Status::MissingObject;
  // True for the first layout that gets here. Later layouts still add their application viewport
  // below but then return and leave the views alone.
  const bool isFirst = target.file->createApplicationTcb();  // which a file has once, and its views are set then
  target.file->createApplicationViewport();
  MsV7ViewportBuilder views;
  if (!isFirst || failed(views.collect())) return Status::Ok;
  // A viewport that has no view in the design leaves the views as the seed had them.
  if (layout.modelType()) {
    const KyDbOpened<KyDbViewportTable> table(target.drawing->symbolTableId(SymbolTable::Viewport), OpenMode::Read);
    if (!table) return table.status();
    (void)views.exportActiveViewports(*table);
    return Status::Ok;
  }
  // In a layout's list the first viewport is the sheet itself, and the others are windows on the
  // model. Only the sheet sets a view here, and an empty list changes nothing.
  const KyDbObjectIdArray viewports = layout.getViewportArray();
  if (viewports.isEmpty()) return Status::Ok;
  if (const KyDbOpened<KyDbViewport> sheet(viewports[0], OpenMode::Read); sheet)
    (void)views.exportPaperViewport(*sheet);
  return Status::Ok;
}

Status exportMLineStyleToV7() {
  const Target target;
  if (!target) return Status::InvalidInput;
  auto element = std::make_unique<MsV7MLineStyle>();
  // No style to convert is no failure: the fresh element is dropped and the file stays as it was.
  if (failed(element->fromCurrentDwgStyle())) return Status::Ok;  // a design does without one
  MsV7Element* added = target.file->model().appendElement(std::move(element), MsV7Model::Ids::Keep);
  return added->registerWith(*target.file);
}
