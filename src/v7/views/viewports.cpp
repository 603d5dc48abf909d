/*
 * Turns the views that a design has on the screen into the tiles of a drawing, and tiles or a
 * paper sheet back into such views. collect has to succeed before anything else is called, since
 * the other methods use the file and its header without asking. Import runs from buildLayout
 * through writeTiles to fillViewportRecord. Export chooses views with viewsOfTiles, writes them
 * with exportView, and takes the grid and the coordinate system from one viewport. It changes the
 * header and the application elements of the file in place.
 */
#include "v7/views/viewports.h"

#include <numeric>

#include "common/drawing/symbol_tables.h"
#include "common/drawing/view_records.h"
#include "common/references/viewport_scale.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "v7/element/application.h"
#include "v7/file/database.h"
#include "v7/geometry/design_cube.h"
#include "v7/views/view.h"

namespace {

// In fractions of the screen. It serves views without a usable rectangle, and the one view of a
// sheet.
constexpr MsViewWindow kWholeScreen{{{0.0, 0.0}, {1.0, 1.0}}, 0};

// On paper the model stands before and behind it, in the scale of each viewport.
MsV7ShownDepths depthsOfPaper(const KyDbViewport& sheet) {
  // Starts with 0 to 0, so the plane of the paper itself is included even when no viewport stands
  // on it.
  MsV7ShownDepths onPaper;
  const KyDbOpened<KyDbBlockTableRecord> block(sheet.ownerId(), OpenMode::Read);
  if (!block) return onPaper;
  for (const KyDbObjectId id : block->entityIds()) {
    const auto* viewport = kydbPeek<KyDbViewport>(id);
    // Skips entities that aren't viewports, and the sheet's own viewport, which would otherwise
    // count as its own content.
    if (!viewport || viewport == &sheet) continue;
    const MsV7ShownDepths shown = depthsOfModel(MsViewportSettings::fromViewport(*viewport));
    const double scale = getViewportScale(viewport);
    // The model's depths count from the viewport's target. The elevation shifts them and the scale
    // brings them to paper size: -100 to 20 at elevation 0 and scale 0.5 become -50 to 10.
    onPaper.low = std::min(onPaper.low, (shown.low + viewport->elevation()) * scale);
    onPaper.high = std::max(onPaper.high, (shown.high + viewport->elevation()) * scale);
  }
  return onPaper;
}

}  // namespace

// Only the header is required. Without the application elements a view fills the whole screen, has
// no switches and gets a square grid.
Status MsV7ViewportBuilder::collect() {
  m_file = currentV7Database();
  if (!m_file) return Status::MissingObject;
  m_header = m_file->getFileHeader();
  m_applicationTcb = m_file->getApplicationTcb();
  m_applicationViewport = m_file->getApplicationViewport();
  return m_header ? Status::Ok : Status::InvalidInput;
}

// The file counts the lines of the screen from the top.
MsViewWindow MsV7ViewportBuilder::viewWindow(unsigned view) const {
  MsViewWindow window = kWholeScreen;
  window.view = static_cast<std::uint8_t>(view);
  if (!m_applicationViewport) return window;
  const MsCornerRect &screen = m_applicationViewport->getScreenRect(), &own = *m_applicationViewport->getViewRect(view);
  const double width = screen.maximum.x - screen.minimum.x, height = screen.maximum.y - screen.minimum.y;
  // Clamped, so a rectangle that reaches beyond the screen is cut at its edge.
  auto x = [&](double value) { return std::clamp((value - screen.minimum.x) / width, 0.0, 1.0); };
  auto y = [&](double value) { return std::clamp(1.0 - (value - screen.minimum.y) / height, 0.0, 1.0); };
  // Turning y over swaps its ends, so the rectangle's maximum gives the low corner. On a screen
  // from 0 to 1000, a view from 0 to 250 gives 0.75 to 1.0, the top quarter.
  const KyGePoint2d low{x(own.minimum.x), y(own.maximum.y)}, high{x(own.maximum.x), y(own.minimum.y)};
  // A rectangle with no width or height left after the cut is ignored, and the view keeps the
  // whole screen.
  if (high.x - low.x >= kTiny && high.y - low.y >= kTiny) {
    window.minimum = low;
    window.maximum = high;
  }
  return window;
}

// Serves the import and viewsOfTiles alike, so that an export finds the tiles in the same
// arrangement in which an import makes them. Views that are off take no part.
MsViewportLayout MsV7ViewportBuilder::buildLayout() const {
  MsViewportLayout layout;
  for (unsigned number = 0; number < MsV7DgnFileHeader::kViewCount; ++number) {
    const MsV7ViewBlock& view = *m_header->getView(number);
    if (!view.isOn()) continue;
    const MsViewWindow window = viewWindow(number);
    std::optional<std::uint16_t> switches;
    if (m_applicationTcb) switches = m_applicationTcb->getViewRecord(number)->flags;
    layout.setViewSettings(window.view, viewToSettings(view, switches, m_header->is3D()));
    layout.addWindow(window);
  }
  // Has to wait until all windows are in, since the tiles depend on each other.
  layout.computeLayout();
  return layout;
}

void MsV7ViewportBuilder::writeViewports(KyDbViewportTable& table) {
  MsViewportLayout layout = buildLayout();
  const auto finish = [this](const auto& settings, auto& record) { fillViewportRecord(settings, record); };
  (void)writeTiles(layout, table, finish);  // refused: the drawing has fewer tiles
}

void MsV7ViewportBuilder::fillViewportRecord(const MsViewportSettings& settings,
                                             KyDbViewportTableRecord& record) const {
  const double grid = convertLengthDgn2Dwg(m_header->getGridUnit());
  // The ratio is that of y to x, so a grid of 2 with a ratio of 1.5 becomes 2 by 3. A missing,
  // zero or negative ratio makes the grid square.
  const double ratio = m_applicationTcb ? m_applicationTcb->getGridRatio() : 0.0;
  record.setGridIncrements({grid, ratio > 0.0 ? grid * ratio : grid});
  record.setGridMajor(static_cast<std::int16_t>(m_header->getGridPerReference()));
  // Axes without length, or a system that the record refuses, leave the record's own in place. The
  // icon moves to the origin only when the design's system was taken over.
  if (const MsV7DgnFileSubHeader* subHeader = m_file->getFileSubHeader()) {
    KyGeVector3d x, y;
    subHeader->getAxes(x, y);
    if (!x.isZeroLength() && !y.isZeroLength() &&
        succeeded(record.setUcs(convertPointDgn2Dwg(subHeader->getOrigin()), x, y))) {
      record.setIconAtOrigin(true);
    }
  }
  record.setUcsFollowMode(false);
  // This is one setting for the whole drawing: a single view that shows line weights turns it on,
  // and none turns it off.
  KyDbDatabase* drawing = settings.showsLineWeights ? currentDwgDatabase() : nullptr;
  if (drawing) drawing->setLineWeightDisplay(true);
}

void MsV7ViewportBuilder::exportView(unsigned number, const MsViewportSettings& settings, const MsV7ShownDepths& shown,
                                     const MsCornerRect& window) {
  MsV7ViewBlock view;  // what the old one didn't show, such as dimensions, the drawing does
  MsV7TcbViewRecord record;
  settingsToView(settings, shown, m_header->is3D(), view, &record.flags);
  view.setOn(true);
  // The block was made afresh and knows no levels, so the header keeps those that it has for this
  // view.
  m_header->setView(number, view, MsV7DgnFileHeader::Levels::Keep);
  if (m_applicationTcb) m_applicationTcb->setViewRecord(number, record);
  if (!m_applicationViewport) return;
  const MsCornerRect& screen = m_applicationViewport->getScreenRect();
  const double width = screen.maximum.x - screen.minimum.x, height = screen.maximum.y - screen.minimum.y;
  // The reverse of viewWindow, again with y turned over: on a screen from 0 to 1000, a window from
  // 0.75 to 1.0 becomes 0 to 250.
  m_applicationViewport->setViewRect(
      number, {{window.minimum.x * width + screen.minimum.x, (1.0 - window.maximum.y) * height + screen.minimum.y},
               {window.maximum.x * width + screen.minimum.x, (1.0 - window.minimum.y) * height + screen.minimum.y}});
}

// The grid and the coordinate system are those of the file, so the first viewport decides.
template <class Viewport>
Status MsV7ViewportBuilder::exportGridAndUcs(const Viewport& viewport) {
  const KyGePoint2d grid = viewport.gridIncrements();
  m_header->setGridUnit(convertLengthDwg2Dgn(grid.x));
  m_header->setGridPerReference(static_cast<std::uint16_t>(viewport.gridMajor()));
  // The reverse of the ratio in fillViewportRecord. With an x of about zero there is nothing to
  // divide by, and the old ratio stays.
  if (m_applicationTcb && std::abs(grid.x) > kTiny) m_applicationTcb->setGridRatio(grid.y / grid.x);
  KyGePoint3d origin;
  KyGeVector3d x, y;
  if (Status status = viewport.getUcs(origin, x, y); failed(status)) return status;
  const KyGePoint3d placed = convertPointDwg2Dgn(origin, GlobalOrigin::Add);
  // An origin outside the design plane can't be stored. For the world's own system nothing is lost
  // by that, for another one the loss is recorded.
  if (!isInsideDesignPlane(placed, m_header->is3D())) {
    const bool isWorld =
        origin == KyGePoint3d() && x.isEqualTo(KyGeVector3d::kUnitX) && y.isEqualTo(KyGeVector3d::kUnitY);
    if (!isWorld) recordLoss(MsLoss::FarUcs);
    return Status::Ok;  // without a system of its own a design shows the world's
  }
  auto subHeader = std::make_unique<MsV7DgnFileSubHeader>(m_header->is3D());
  subHeader->setOrigin(placed);
  subHeader->setAxes(x, y);
  m_file->addElement(std::move(subHeader));
  return Status::Ok;
}

// Each view hides levels of its own, so a tile goes back to the one that it was made of. Where the drawing has more or
// fewer tiles now, so are the views.
std::vector<unsigned> MsV7ViewportBuilder::viewsOfTiles(std::size_t count) {
  // Reads the views that are on in the header now, so it has to run before exportView changes
  // them.
  const MsViewportLayout before = buildLayout();
  std::vector<unsigned> views;
  for (const MsViewWindow& tile : before.tiles()) views.push_back(tile.view);
  if (views.size() == count) return views;
  // The old arrangement no longer fits, so the views are renewed and handed out from 0: three
  // tiles take views 0, 1 and 2. Tiles beyond kViewCount get none.
  m_header->renewViews();
  views.resize(std::min<std::size_t>(count, MsV7DgnFileHeader::kViewCount));
  std::iota(views.begin(), views.end(), 0u);
  return views;
}

Status MsV7ViewportBuilder::exportActiveViewports(const KyDbViewportTable& table) {
  std::vector<KyDbObjectId> tiles;
  for (auto at = table.newIterator(); !at->done(); at->step()) {
    const KyDbOpened<KyDbViewportTableRecord> record(at->recordId(), OpenMode::Read);
    if (!record) return record.status();
    // The active arrangement is a group of records that share this one name, one for each tile.
    if (record->name().equalsNoCase(kActiveViewports)) tiles.push_back(at->recordId());
  }
  // Without tiles the header keeps its views as they are.
  if (tiles.empty()) return Status::Ok;
  const std::vector<unsigned> views = viewsOfTiles(tiles.size());
  // There are never more views than tiles, so the index holds for both lists.
  for (std::size_t i = 0; i < views.size(); ++i) {
    const KyDbOpened<KyDbViewportTableRecord> record(tiles[i], OpenMode::Read);
    const MsViewportSettings settings = MsViewportSettings::fromViewTableRecord(*record);
    exportView(views[i], settings, depthsOfModel(settings), {record->lowerLeftCorner(), record->upperRightCorner()});
    if (i > 0) continue;
    if (Status status = exportGridAndUcs(*record); failed(status)) return status;
  }
  return Status::Ok;
}

void MsV7ViewportBuilder::hideOnPaper(const std::unordered_set<KyDbObjectId>& frozen, const KyDbDatabase& drawing) {
  // Several layers can share a level, so the layers are all gathered before any level is judged.
  MsV7LevelDisplay display;
  const auto add = [&](const KyDbLayerTableRecord& layer) {
    std::uint8_t level = 0;
    if (m_file->getLevelForLayer(layer.objectId(), level)) display.add(level, layer, frozen.contains(layer.objectId()));
    return Status::Ok;
  };
  (void)forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(drawing, add);  // the others stay on
  // Level numbers of a V7 design run from 1 to 63.
  for (unsigned level = 1; level <= 63; ++level)
    if (display.isHidden(level)) m_header->setLevelDisplay(level, false);
  display.recordShownLayers();
}

Status MsV7ViewportBuilder::exportPaperViewport(const KyDbViewport& viewport) {
  // A sheet needs one view: the one behind the only tile if there was just one, otherwise view 0
  // of the renewed ones.
  exportView(viewsOfTiles(1).front(), MsViewportSettings::fromViewport(viewport), depthsOfPaper(viewport),
             kWholeScreen);
  KyDbObjectIdArray frozen;
  if (Status status = viewport.getFrozenLayerList(frozen); failed(status)) return status;
  // With nothing frozen the level display of the header isn't touched.
  if (!frozen.isEmpty()) hideOnPaper({frozen.begin(), frozen.end()}, *viewport.database());
  return exportGridAndUcs(viewport);
}
