/*
 * Takes the geometry, coordinate system and levels of a viewport or a model space tile, and writes
 * them into one view of a view group. fromDwgEntity() gathers everything in members, and
 * writeToViewGroup() copies them to the view whose number was set by setViewNumber(). The switches
 * start from the settings of the current drawing, which a tile then overrides with its own.
 */
#include "v8/views/viewport.h"

#include <algorithm>

#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "v8/file/database.h"
#include "v8/tables/level.h"
#include "v8/views/frozen_levels.h"
#include "v8/views/view.h"

namespace {

MsViewFlags flagsOfDrawing() {
  // The numbers without a name in MsViewFlags are set here too. Without a current drawing this
  // list is the whole answer.
  MsViewFlags flags = MsViewFlags::with({2, 4, 6, 7, 11, 12, 13, 16, 18, 34, 35, 37, 49, 50});
  if (const KyDbDatabase* drawing = currentDwgDatabase()) {
    flags.set(MsViewFlags::kFill, drawing->fillmode());
    flags.set(MsViewFlags::kLineWeights, drawing->lineWeightDisplay());
    flags.set(MsViewFlags::kCamera, drawing->cameraDisplay());
    flags.set(MsViewFlags::kClipFrames, drawing->xclipFrame() != 0);
  }
  return flags;
}

MsViewFlags flagsOfTile(const KyDbViewportTableRecord& tile) {
  MsViewFlags flags = flagsOfDrawing();
  // These two flags are inverted: they are set when the tile does not clip.
  flags.set(MsViewFlags::kNoBackClip, !tile.backClipEnabled());
  flags.set(MsViewFlags::kNoFrontClip, !tile.frontClipEnabled());
  flags.set(MsViewFlags::kGrid, tile.gridEnabled());
  flags.set(MsViewFlags::kAcsTriad, tile.iconEnabled());
  return flags;
}

// A window counts y downwards.
ViewPortInfo::Rectangle windowOf(const KyDbViewportTableRecord& tile) {
  constexpr double kWholeScreen = 100000;
  const auto part = [](double fraction) {
    // Fractions outside 0 to 1 are held at the edges, and NaN becomes 0.
    return fraction > 0.0 ? static_cast<std::int32_t>(std::min(fraction, 1.0) * kWholeScreen) : 0;
  };
  const KyGePoint2d low = tile.lowerLeftCorner(), high = tile.upperRightCorner();
  // Low and high change places in y: a tile from (0, 0.5) to (0.5, 1), the upper left quarter,
  // gives 0, 0, 50000, 50000.
  return {part(low.x), part(1 - high.y), part(high.x), part(1 - low.y)};
}

}  // namespace

template <class Viewport>
Status MsViewport::takeUcs(const Viewport& viewport) {
  KyGePoint3d origin;
  KyGeVector3d x, y;
  if (Status status = viewport.getUcs(origin, x, y); failed(status)) return status;
  // The system is replaced as a whole, so a name that was set before, as for a tile, must be
  // carried over.
  const KyString name = m_acs.GetName();
  m_acs = makeAuxCoordSystem(origin, x, y);
  m_acs.SetName(name);
  return Status::Ok;
}

Status MsViewport::fromDwgEntity(const KyDbObject* object, bool& handled) {
  Status status = Status::MissingObject;
  if (const KyDbViewport* sheet = KyDbViewport::cast(object)) {
    MsViewportSettings view = MsViewportSettings::fromViewport(*sheet);
    // The middle of the viewport on the sheet replaces the centre of what it shows, as this view
    // looks at the sheet itself.
    view.center = {sheet->centerPoint().x, sheet->centerPoint().y};
    m_geometry = makeViewGeometry(view, flagsOfDrawing());
    if (const MsDatabase* file = currentV8Database()) {
      for (const std::uint64_t id : findFrozenLevels(*sheet, *file)) {
        const MsLevel* level = file->getLevelHeader()->findByEntryId(id);
        if (!level) continue;
        // Only hidden levels are listed; the others are left as the view has them.
        m_levels.push_back({level->getLevelId(), false});
        if (!level->isDisplayed()) recordLoss(MsLoss::ThawedOnPaper, level->getName());  // the view tells no difference
      }
    }
    status = takeUcs(*sheet);
  } else if (const KyDbViewportTableRecord* tile = KyDbViewportTableRecord::cast(object)) {
    m_geometry = makeViewGeometry(MsViewportSettings::fromViewTableRecord(*tile), flagsOfTile(*tile));
    m_window.relative = windowOf(*tile);
    setViewPortFlag();
    // A tile whose coordinate system has no record keeps the name empty and still takes the axes
    // below.
    if (const KyDbOpened<KyDbUCSTableRecord> named(tile->ucsName(), OpenMode::Read); named)
      m_acs.SetName(named->name());
    status = takeUcs(*tile);
  }
  // An object of neither class ends here with MissingObject and is not handled.
  handled = succeeded(status);
  return status;
}

void MsViewport::writeToViewGroup(ViewGroup& group, DgnModelRef& model) const {
  ViewInfo& view = group.GetViewInfoR(m_number);
  view.SetGeomInfo(m_geometry);
  view.SetAuxCoordinateSystem(m_acs);
  // The levels are set on this model only, not on its attachments.
  for (const auto& [level, isShown] : m_levels) view.SetLevelDisplay(model, level, isShown);
  group.SetViewPortInfo(m_window, m_number);
}
