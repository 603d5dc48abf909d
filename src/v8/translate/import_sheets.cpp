/*
 * Turns the sheet models of a V8 file into layouts of the drawing. importSheets picks the sheets
 * that belong to the imported model, gives each a legal name and a layout, and fills the layout's
 * block through MsSpaceImport. The first sheet takes over an unused layout if there is one, and
 * later sheets get new ones. Names of the layouts that stay must be reserved before the first
 * sheet is named, and the layout manager is used only after a check that the host offers one.
 */
#include "v8/translate/import_sheets.h"

#include "common/drawing/import_frame.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/first_failure.h"
#include "core/session/reference_files.h"
#include "core/session/scopes.h"
#include "core/session/support_files.h"
#include "platform/dgn/file/model.h"
#include "platform/host/runtime/services.h"
#include "platform/system/paths.h"
#include "v8/element/element.h"
#include "v8/file/database.h"
#include "v8/translate/import_space.h"
#include "v8/translate/view_steps.h"

namespace {

// The host's layout manager, set up for a drawing.
class LayoutManager {
 public:
  // Setup and clearing are a pair around each use: in LayoutManager(drawing)->deleteLayout(...)
  // the temporary lives until the end of the full expression, so the setup holds during the call
  // and is cleared right after it.
  explicit LayoutManager(KyDbDatabase& drawing) : m_drawing(drawing) { kydbDoSetupForLayouts(&drawing); }
  ~LayoutManager() { kydbClearSetupForLayouts(&m_drawing); }
  LayoutManager(const LayoutManager&) = delete;
  LayoutManager& operator=(const LayoutManager&) = delete;
  static bool isAvailable() { return kydbHostApplicationServices() != nullptr; }
  // Uses the host's services without a test, so callers have to ask isAvailable first.
  KyDbLayoutManager* operator->() const { return kydbHostApplicationServices()->layoutManager(); }

 private:
  KyDbDatabase& m_drawing;
};

struct UnusedLayout {
  KyDbObjectId id;
  KyString name;
};

// Unused: its block holds nothing but the viewport of the sheet itself.
std::optional<UnusedLayout> findUnusedLayout(const KyDbDatabase& drawing, const KyString& blockName) {
  const KyDbOpened<KyDbBlockTableRecord> block(findRecord(drawing, SymbolTable::Block, blockName), OpenMode::Read);
  if (!block) return std::nullopt;
  const auto it = block->newIterator();
  // Steps over the first entity only if it is a viewport. An empty block and one with a single
  // viewport both count as unused; a viewport followed by a line does not.
  if (!it->done() && KyDbOpened<KyDbViewport>(it->entityId(), OpenMode::Read)) it->step();
  const KyDbOpened<KyDbLayout> layout(block->layout(), OpenMode::Read);
  if (!it->done() || !layout) return std::nullopt;
  return UnusedLayout{block->layout(), layout->name()};
}

// The names of the layouts that stay are not given out again.
Status reserveLayoutNames(const KyDbDatabase& drawing, KyDbObjectId except, MsDatabase& file) {
  const KyDbOpened<KyDbDictionary> layouts(drawing.layoutDictionaryId(), OpenMode::Read);
  if (!layouts) return layouts.status();
  for (const KyDbDictionary::Entry& entry : layouts->entries()) {
    // Called for its effect on the file's names, so the result is dropped. The excepted layout is
    // about to be renamed, and its name stays free for a sheet.
    if (entry.id != except) (void)file.legalizeExportName(entry.name, NameSide::Host);
  }
  return Status::Ok;
}

// Takes the unused one when there is one.
Status makeLayout(const KyString& name, std::optional<UnusedLayout> unused, KyDbDatabase& drawing,
                  KyDbObjectId& block) {
  // Holds the unused layout's id; otherwise createLayout fills it in.
  KyDbObjectId id = unused ? unused->id : KyDbObjectId();
  const Status made = unused ? LayoutManager(drawing)->renameLayout(unused->name, name, &drawing)
                             : LayoutManager(drawing)->createLayout(name, id, block, &drawing);
  if (failed(made)) return made;
  const KyDbOpened<KyDbLayout> layout(id, OpenMode::Write);
  if (!layout) return layout.status();
  // Renaming gives no block, so it is read from the layout, which serves both ways.
  block = layout->blockRecord();
  if (Status status = layout->initialize(); failed(status)) return status;
  return kydbEndPlotInitialize(layout.get());
}

Status showSheet(const KyDbBlockTableRecord& space, const MsSheetView& view) {
  // Stops after the first viewport that opens, the one of the sheet itself; other entities are
  // skipped, and a space without a viewport is left as it is.
  for (auto it = space.newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbViewport> viewport(it->entityId(), OpenMode::Write);
    if (!viewport) continue;
    // Collects the results so that each setter runs even when an earlier one was refused; the
    // status is asked for at the end.
    FirstFailure setters;
    // The view gives a corner but the viewport wants its centre: a corner at (0, 0) with width 420
    // and height 297 gives (210, 148.5).
    setters.add(viewport->setCenterPoint(view.corner + KyGeVector3d{view.width / 2, view.height / 2, 0.0}));
    setters.add(viewport->setWidth(view.width));
    setters.add(viewport->setHeight(view.height));
    setters.add(viewport->setCustomScale(1.0));
    setters.add(viewport->setViewDirection({0.0, 0.0, 1.0}));
    setters.add(viewport->setViewCenter(view.center));
    setters.add(viewport->setLayer(space.database()->layerZeroId()));
    if (!view.frozenLayers.isEmpty()) setters.add(viewport->freezeLayers(view.frozenLayers));
    return setters.status();
  }
  return Status::Ok;
}

Status importSheet(MsModel& sheet, KyDbObjectId block) {
  // This scope and the origin below last until the function returns, so the walk, the viewport and
  // endSpace all work with the sheet's model and origin.
  const MsActiveModelScope active(&sheet);
  const MsGlobalOriginGuard origin(sheet.getSettings() ? sheet.getSettings()->getGlobalOrigin() : KyGePoint3d());
  const KyDbOpened<KyDbBlockTableRecord> space(block, OpenMode::Write);
  if (!space) return space.status();
  // The tree is used without a test here, as convertV8Model gives up at the start when there is
  // none.
  activeModelTree()->addRoot(&sheet);
  MsSpaceImport import(sheet, *space);
  if (Status status = import.importElements(); failed(status)) return status;
  if (Status status = showSheet(*space, findSheetView(sheet)); failed(status)) return status;
  return import.endSpace();
}

// A file that was moved still counts as the one that it names.
bool namesFile(const MsReferenceNames& reference, const KyString& path) {
  // A reference that names no file at all means a model of its own file.
  if (reference.fullFileSpec.isEmpty() && reference.attachName.isEmpty()) return true;
  const KyString found = resolveReferenceFilePath(reference.fullFileSpec, reference.attachName, path, HostSearch::No);
  if (!found.isEmpty() && isSameFile(found, path)) return true;
  // The last resort compares name and extension only: a reference to C:/old/plan.dgn counts as
  // D:/new/PLAN.DGN, whatever the folders are.
  const PathParts named = splitPath(reference.fullFileSpec), own = splitPath(path);
  return named.name.equalsNoCase(own.name) && named.extension.equalsNoCase(own.extension);
}

// Of its own file, by their names; the default one may have none.
std::vector<KyString> findShownModels(MsModel& sheet) {
  std::vector<KyString> names;
  MsDatabase& file = sheet.file();
  for (std::uint32_t i = 0; i < sheet.getReferenceCount(); ++i) {
    // An attachment without reference names in the file is skipped, as is one that names another
    // file.
    const std::optional<MsReferenceNames> reference = file.findReference(sheet.getReferenceAt(i)->getElementId());
    if (reference && namesFile(*reference, file.getFileName())) names.push_back(reference->modelName);
  }
  return names;
}

// A cover or a schedule, which shows no model of its file, comes with the first one.
bool comesWith(MsModel& model, MsModel& sheet) {
  MsModels& models = model.file().getModels();
  const std::vector<KyString> shown = findShownModels(sheet);
  const auto isShown = [&](MsModel& one) {
    // A reference without a model name means the default model, which is the first one in the list
    // that skips hidden models.
    const bool isDefault = models.getAt(HiddenModels::Skipped, 0) == &one;
    return std::ranges::any_of(
        shown, [&](const KyString& name) { return name.isEmpty() ? isDefault : name.equalsNoCase(one.getName()); });
  };
  if (isShown(model)) return true;
  MsModel* first = nullptr;
  for (std::uint32_t i = 0; MsModel* one = models.getAt(HiddenModels::Skipped, i); ++i) {
    if (one->isSheet()) continue;
    // Another model that the sheet shows has the better claim. With models A and B, a sheet that
    // shows only B comes with B and not with A, while a cover that shows neither comes with A.
    if (isShown(*one)) return false;
    if (!first) first = one;
  }
  return first == &model;
}

bool takesSheets(MsModel& model) {
  // A drawing in use gets no sheets, whatever the option says.
  if (fillsUsedDrawing(model.file())) return false;
  const std::uint32_t option = model.file().getSettingsRecord().translationOption;
  // The option is asked only for the current model; for any other model the sheets are taken.
  return &model != currentDgnModel() || option < referencemode::kFirstWithoutSheets;
}

}  // namespace

Status deleteSpareLayout(KyDbDatabase& drawing) {
  const std::optional<UnusedLayout> spare = findUnusedLayout(drawing, L"*Paper_Space0");
  // No spare layout, or a host without these services, is a normal case and leaves the drawing as
  // it is.
  if (!spare || !LayoutManager::isAvailable()) return Status::Ok;
  return LayoutManager(drawing)->deleteLayout(spare->name, &drawing);
}

Status importSheets(MsModel& model, KyDbDatabase& drawing) {
  if (!takesSheets(model) || !LayoutManager::isAvailable()) return Status::Ok;
  MsDatabase& file = model.file();
  std::optional<UnusedLayout> unused = findUnusedLayout(drawing, L"*Paper_Space");
  // Has to come before the loop: the sheets' names are made legal against the names that are
  // reserved here.
  if (Status status = reserveLayoutNames(drawing, unused ? unused->id : KyDbObjectId(), file); failed(status))
    return status;
  for (std::uint32_t i = 0; i < file.getModels().getCount(HiddenModels::Skipped); ++i) {
    MsModel* sheet = file.getModels().getAt(HiddenModels::Skipped, i);
    // The model that is being imported is passed over even if it is a sheet itself, since it
    // already fills model space.
    if (sheet == &model || !sheet->isSheet() || !comesWith(model, *sheet)) continue;
    const KyString name = file.legalizeExportName(sheet->getName(), NameSide::Host);
    KyDbObjectId block;
    // exchange hands over the unused layout and leaves the variable empty, so only the first sheet
    // that gets here can take it and the next ones create their own.
    if (Status status = makeLayout(name, std::exchange(unused, {}), drawing, block); failed(status)) return status;
    if (Status status = importSheet(*sheet, block); failed(status)) return status;
  }
  return Status::Ok;
}
