/*
 * Carries view groups, named views and viewports between the design file and the drawing of the
 * current context, in both directions. On import a view group is turned into a tile layout, which
 * is written to the viewport table, while named views become view records; the active settings and
 * the first view of a sheet are read from groups too. On export the group of a model is found or
 * created by name, and viewports are appended to it one by one. The number of viewports already in
 * the group gives the next its view number, so the order of adding counts. New elements are paired
 * with the ids of their drawing objects.
 */
#include "v8/translate/view_steps.h"

#include "common/drawing/import_frame.h"
#include "common/drawing/view_records.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_layout.h"
#include "v8/file/dictionary.h"
#include "v8/file/file_header.h"
#include "v8/file/known_design.h"
#include "v8/tables/level.h"
#include "v8/tables/line_style.h"
#include "v8/translate/conversion.h"
#include "v8/translate/export_tables.h"
#include "v8/translate/import_tables.h"
#include "v8/translate/table_entries.h"
#include "v8/views/frozen_levels.h"
#include "v8/views/view.h"
#include "v8/views/view_group.h"
#include "v8/views/viewport.h"

// ---- Import

namespace {

// The target is what the camera looks at, where the file has one that can be used.
MsViewportSettings settingsOf(const MsView& view) {
  constexpr double kFar = 1e20;
  // The view direction points from the target to the camera: a camera at (0, 0, 10) with direction
  // (0, 0, 1) and distance 10 looks at (0, 0, 0). Without a camera both position and distance are
  // zero, and so is the target.
  const KyGePoint3d target = view.getCameraPosition() - view.getViewDirection() * view.getCameraDistance();
  // A NaN fails these comparisons as well, so it also falls back to the origin.
  const bool isUsable = std::abs(target.x) < kFar && std::abs(target.y) < kFar && std::abs(target.z) < kFar;
  return view.toSettings(convertPointDgn2Dwg(isUsable ? target : KyGePoint3d()));
}

MsViewWindow windowOf(const MsView& view) {
  KyGePoint2d origin = view.getRelativeOrigin(), corner = view.getRelativeCorner();
  // A window whose fractions are all zero holds no place on the screen and gets a default one.
  if (std::max({std::abs(origin.x), std::abs(origin.y), std::abs(corner.x), std::abs(corner.y)}) < kTiny) {
    origin = {0.0, 0.2};
    corner = {0.8, 0.8};
  }
  const auto onScreen = [](double fraction) { return std::clamp(fraction, 0.0, 1.0); };
  // Stored fractions run down from the top, those of a tile up from the bottom, so y is flipped
  // and the corners change roles: origin (0, 0) with corner (0.5, 0.4) gives low (0, 0.6) and high
  // (0.5, 1).
  const KyGePoint2d low{onScreen(origin.x), onScreen(1 - corner.y)}, high{onScreen(corner.x), onScreen(1 - origin.y)};
  // A window that lies off the screen is clamped to a line or a point; it takes the whole screen
  // instead.
  if (high.x - low.x < kTiny || high.y - low.y < kTiny) return {{{0.0, 0.0}, {1.0, 1.0}}, view.getViewNumber()};
  return {{low, high}, view.getViewNumber()};
}

MsViewportLayout layoutOf(const MsViewGroup& group) {
  MsViewportLayout layout;
  std::vector<std::uint8_t> shown;  // counted from 1, like the group's order
  for (const MsView* view : group.views()) {
    // Views on other screens get no tile, and must therefore leave the order below too.
    if (view->getScreenNumber() != 0) continue;
    layout.addWindow(windowOf(*view));
    layout.setViewSettings(view->getViewNumber(), settingsOf(*view));
    shown.push_back(view->getViewNumber() + 1);
  }
  std::vector<std::uint8_t> order = group.getZOrder();
  // With views 0 and 2 shown, shown holds 1 and 3, and an order of 2, 3, 1 shrinks to 3, 1.
  std::erase_if(order, [&](std::uint8_t view) { return std::ranges::count(shown, view) == 0; });
  layout.setViewOrder(order, shown.size());
  layout.computeLayout();
  return layout;
}

void finishTile(const MsViewportSettings& view, KyDbViewportTableRecord& record) {
  clipView(view, record);
  // A zero x axis is the sign that the view has no usable coordinate system; the tile then gets
  // the world axes.
  const bool hasAxes = !view.acsXAxis.isZeroLength();
  record.setUcs(view.acsOrigin, hasAxes ? view.acsXAxis : KyGeVector3d::kUnitX,
                hasAxes ? view.acsYAxis : KyGeVector3d::kUnitY);  // it refuses only what are no axes
  record.setIconAtOrigin(true);
}

// The active group comes first, then the first of the file, but either counts only if it shows the
// model. Otherwise the dictionary is asked for one that does, and the result may be null.
const MsViewGroup* findGroupToShow(MsDatabase& file, std::int32_t modelIndex) {
  const MsDgnDictionary& dictionary = file.getDictionary();
  const MsViewGroup* group = dictionary.findViewGroupById(file.getFileHeader()->getActiveViewGroupId());
  if (!group) group = file.findFirstViewGroup();
  return group && group->showsModel(modelIndex) ? group : dictionary.findViewGroupForModel(modelIndex);
}

}  // namespace

// A record that the drawing has under the name stays as it is.
Status importViews() {
  const MsV8Conversion conversion;
  if (!conversion || !conversion.file->getViewHeader()) return Status::InvalidInput;
  const KyDbOpened<KyDbViewTable> table(conversion.drawing->symbolTableId(SymbolTable::View), OpenMode::Write);
  if (!table) return table.status();
  return forEachNewRecord<KyDbViewTableRecord>(*conversion.file->getViewHeader(), [&](MsTableEntry& view, auto record) {
    KyDbObjectId id;
    // A failed lookup means that the name is free. If it is taken, the new record is dropped and
    // the view is paired with the present one, so that its element id still leads to a record.
    if (failed(table->getAt(record->name(), id))) {
      const KyDbOpened<KyDbViewTableRecord> added = table->add(std::move(record));
      if (!added || failed(view.finishDwgObject(*added))) return Status::Ok;  // costs only this view
      id = added->objectId();
    }
    conversion.file->setDwgIdForElement(view.getElementId(), id);
    return Status::Ok;
  });
}

Status importViewports() {
  const MsV8Conversion conversion;
  const MsModel* model = conversion && conversion.file->getFileHeader() ? conversion.file->getActiveModel() : nullptr;
  const MsViewGroup* group = model ? findGroupToShow(*conversion.file, model->getIndex()) : nullptr;
  // Having no group to show is no failure: the drawing keeps the viewports it has.
  if (!group || fillsUsedDrawing(*conversion.file)) return Status::Ok;
  if (isElementLimitReached()) return Status::LimitReached;
  const KyDbOpened<KyDbViewportTable> table(conversion.drawing->symbolTableId(SymbolTable::Viewport), OpenMode::Write);
  if (!table) return table.status();
  MsViewportLayout layout = layoutOf(*group);
  return writeTiles(layout, *table, finishTile);
}

std::optional<bool> isLevelHidden(const MsViewGroup* group, std::uint64_t attachment, std::uint32_t levelId) {
  return group ? group->isLevelOffInAllViews(attachment, levelId) : std::nullopt;
}

// A setting that the drawing refuses stays as it was; only the weight fails the step.
Status importActiveSettings(const MsViewGroup& group) {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  KyDbDatabase& drawing = *conversion.drawing;
  if (KyCmColor color; succeeded(convertColorDgn2Dwg(group.getActiveColour(), color))) drawing.setCecolor(color);
  KyDbObjectId id;
  if (conversion.file->findDwgLayerIdForLevel(group.getActiveLevel(), id)) drawing.setClayer(id);
  if (succeeded(getDwgLinetypeId(static_cast<std::uint32_t>(group.getActiveStyle()), id))) {
    drawing.setCeltype(id);
  }
  // Without a view, the display of line weights and the attribute mode stay as they were.
  if (const MsView* view = group.getFirstView()) {
    const MsViewFlags flags = view->getViewFlags();
    drawing.setLineWeightDisplay(flags[MsViewFlags::kLineWeights]);
    (void)drawing.setAttmode(flags[MsViewFlags::kTagsHidden] ? 0 : 1);
  }
  // The weight comes last, so that its failure cannot keep the other settings from being applied.
  return drawing.setCelweight(static_cast<std::int16_t>(convertLineWeightDgn2Dwg(group.getActiveWeight())));
}

MsSheetView findSheetView(MsModel& sheet) {
  const MsViewGroup* group = sheet.file().getDictionary().findViewGroupForModel(sheet.getIndex());
  // Without a group the caller gets the defaults of the struct: a size of 1 by 1 and nothing
  // frozen.
  if (!group) return {};
  const MsViewportSettings view = group->getFirstView()->toSettings({});  // paper has no other target
  // The corner lies half the size from the centre: a centre of (210, 148.5) and a size of 420 by
  // 297 give (0, 0).
  MsSheetView shown{
      {view.center.x - view.width / 2, view.center.y - view.height / 2, 0.0}, view.width, view.height, view.center, {}};
  shown.frozenLayers = findLayersToFreeze(sheet.file(), [&](const MsLevel& level) {
    // Comparing with true leaves out levels that the views do not know, for which the optional is
    // empty.
    return level.isDisplayed() && isLevelHidden(group, 0, level.getLevelId()) == true;
  });
  return shown;
}

// ---- Export

namespace {

Status addViewport(const KyDbObject& source, MsViewGroup& group, MsDatabase& file) {
  auto viewport = std::make_unique<MsViewport>();
  bool handled = false;
  if (Status status = viewport->fromDwgEntity(&source, handled); failed(status)) return status;
  // The number is taken before the viewport joins the group, so the first gets 0 and the second 1.
  // Only the first gets the flag below.
  viewport->setViewNumber(static_cast<std::uint16_t>(group.getChildCount()));
  if (group.getChildCount() == 0) viewport->setViewPortFlag();
  file.registerElement(*viewport);
  file.setElementIdForDwgId(source.objectId(), viewport->getElementId());
  // The move empties the pointer, so this must follow the registering and pairing above.
  group.addChild(std::move(viewport));
  return Status::Ok;
}

// What hides in one view of the known design and shows in another is one layer in the drawing. The views are those that
// its tiles were made from, unless it has others now.
void keepLevelsOfViews(const MsViewGroup& group, MsDatabase& file) {
  const auto& known = file.conversionData<MsKnownDesign>();
  const ViewGroup* stored = known.findViewGroup();
  if (!stored) return;
  MsViewGroup before;
  before.readFromViewGroup(*stored);
  const MsViewportLayout layout = layoutOf(before);
  // Tiles and viewports are matched by position alone, which makes sense only while their numbers
  // agree. With another count the levels are left as they were exported.
  if (layout.tiles().size() != group.getChildCount()) return;
  for (std::size_t i = 0; i < group.getChildCount(); ++i) {
    auto* viewport = dynamic_cast<MsViewport*>(group.getChild(i));
    if (!viewport) continue;
    const MsLevels& levels = *file.getLevelHeader();
    viewport->setLevels(known.getLevelsOf(*stored, layout.tiles()[i].view, layout.tiles(), levels));
  }
}

// Whichever model is active when the file is opened, its group tells what the user works with.
Status makeViewGroup(const KyString& modelName, MsDatabase& file, MsViewGroup*& group) {
  MsActiveSettings active;
  // The settings are looked up first, so a failure here creates no group.
  if (Status status = findActiveSettings(active); failed(status)) return status;
  group = file.getDictionary().findOrCreateViewGroup(modelName);
  // Level and style are optional and leave the group untouched when absent; weight and colour are
  // set in any case.
  if (active.levelId) group->setActiveLevel(*active.levelId);
  if (active.lineStyle) group->setActiveStyle(static_cast<std::int32_t>(*active.lineStyle));
  group->setActiveWeight(active.weight);
  group->setActiveColour(active.color);
  return Status::Ok;
}

}  // namespace

// A view is dropped without a failure when the file lacks the application that MsView::keepSight
// looks up, so the applications must be exported before the views.
Status exportViewsToV8() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  MsViews* views = conversion.file->getViewHeader();
  if (!views) return Status::MissingObject;
  const auto add = [views](std::unique_ptr<MsView> made) { return views->add(std::move(made)); };
  return forEachRecord<KyDbViewTable, KyDbViewTableRecord>(*conversion.drawing, [&](const auto& record) {
    MsView* view = nullptr;
    return exportRecord(record, *conversion.file, add, view);
  });
}

Status exportModelViewportsToV8(const KyString& modelName) {
  const MsV8Conversion conversion;
  if (!conversion) return Status::Ok;
  MsViewGroup* group = nullptr;
  if (Status status = makeViewGroup(modelName, *conversion.file, group); failed(status)) return status;
  const auto add = [&](const KyDbViewportTableRecord& tile) {
    // Tiles of other saved arrangements, and those beyond the limit of a group, are passed over
    // with Ok so that the walk goes on.
    const bool isWanted =
        tile.name().equalsNoCase(kActiveViewports) && group->getChildCount() < MsViewGroup::kMostViews;
    return isWanted ? addViewport(tile, *group, *conversion.file) : Status::Ok;
  };
  const Status status = forEachRecord<KyDbViewportTable, KyDbViewportTableRecord>(*conversion.drawing, add);
  // This has to wait for the last tile, because it compares the count of viewports with that of
  // the known design.
  if (succeeded(status)) keepLevelsOfViews(*group, *conversion.file);
  return status;
}

Status exportSheetViewportToV8(const KyDbLayout& layout, const KyString& modelName) {
  const MsV8Conversion conversion;
  if (!conversion) return Status::Ok;
  MsViewGroup* group = nullptr;
  if (Status status = makeViewGroup(modelName, *conversion.file, group); failed(status)) return status;
  const KyDbOpened<KyDbBlockTableRecord> block(layout.blockRecord(), OpenMode::Read);
  if (!block) return block.status();
  for (auto it = block->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbViewport> viewport(it->entityId(), OpenMode::Read);
    // Only the first viewport in the order of the block is exported; the walk ends with it.
    if (viewport) return addViewport(*viewport, *group, *conversion.file);
    // Entities of another class are skipped, but one that cannot be opened for another reason ends
    // the step. A block without viewports gives Ok and leaves the group without a new child.
    if (viewport.status() != Status::OtherClass) return Status::MissingObject;
  }
  return Status::Ok;
}

std::uint64_t findViewGroupId(const KyString& modelName) {
  const MsDatabase* file = currentV8Database();
  const MsViewGroup* group = file ? file->findDictionaryItem(modelName) : nullptr;
  return group ? group->getDgnElementId() : 0;
}
