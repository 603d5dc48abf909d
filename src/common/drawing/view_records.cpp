/*
 * Takes a view's direction and twist into one rotation and back, and writes view settings into
 * drawing records. viewTwistOf relies on viewDirectionOf to cancel the direction before it reads
 * the angle. writeTiles sends each tile's record through showView and then through the caller's
 * finish step, which can thus still change what was set.
 */
#include "common/drawing/view_records.h"

#include <cmath>
#include <utility>

KyGeMatrix3d viewRotation(double twist, const KyGeVector3d& direction) {
  return KyGeMatrix3d::rotation(twist, KyGeVector3d::kUnitZ) * KyGeMatrix3d::worldToPlane(direction);
}

// The twist turns about Z and leaves that axis alone, so the inverse takes Z straight back to the
// direction.
KyGeVector3d viewDirectionOf(const KyGeMatrix3d& rotation) {
  KyGeVector3d direction = KyGeVector3d::kUnitZ;
  direction.transformBy(rotation.inverse());
  return direction.isZeroLength() ? KyGeVector3d::kUnitZ : direction;
}

// With the direction cancelled only the turn about Z is left: a twist of pi/2 takes X to (0, 1),
// and atan2(1, 0) gives pi/2.
double viewTwistOf(const KyGeMatrix3d& rotation) {
  KyGeVector3d planeXAxis = KyGeVector3d::kUnitX;
  planeXAxis.transformBy(rotation * KyGeMatrix3d::planeToWorld(viewDirectionOf(rotation)));
  return std::atan2(planeXAxis.y, planeXAxis.x);
}

// A centre of (5, 3), width 4, height 2 and depth 10 give (3, 2, -10) on the screen, which the
// inverse turns into world axes.
KyGeVector3d viewCornerOffset(const MsViewportSettings& view, double depth) {
  KyGeVector3d corner{view.center.x - view.width / 2, view.center.y - view.height / 2, -depth};
  corner.transformBy(viewRotation(view.twist, view.viewDirection).inverse());
  return corner;
}

void showView(const MsViewportSettings& view, KyDbAbstractViewTableRecord& record) {
  record.setTarget(view.target);
  record.setViewDirection(view.viewDirection);
  record.setViewTwist(view.twist);
  record.setWidth(view.width);
  record.setHeight(view.height);
  record.setCenterPoint(view.center);
}

Status writeTiles(MsViewportLayout& layout, KyDbViewportTable& table, const MsFinishTile& finish) {
  const auto fill = [&](const MsViewWindow& tile, KyDbViewportTableRecord& record) {
    const MsViewportSettings& view = layout.getViewSettings(tile.view);
    (void)record.setName(kActiveViewports);  // any number of records may have it
    showView(view, record);
    record.setLowerLeftCorner(tile.minimum);
    record.setUpperRightCorner(tile.maximum);
    record.setGridEnabled(view.showsGrid);
    record.setIconEnabled(view.showsUcsIcon);
    finish(view, record);
  };
  const auto existing = table.newIterator();
  // In an empty table there is nothing to reuse, so the first tile gets a new record too.
  bool isFirst = !existing->done();
  for (const MsViewWindow& tile : layout.tiles()) {
    if (std::exchange(isFirst, false)) {
      const KyDbOpened<KyDbViewportTableRecord> record(existing->recordId(), OpenMode::Write);
      if (!record) return record.status();
      fill(tile, *record);
    } else {
      auto record = std::make_unique<KyDbViewportTableRecord>();
      fill(tile, *record);
      if (const auto added = table.add(std::move(record)); !added) return added.status();
    }
  }
  return Status::Ok;
}
