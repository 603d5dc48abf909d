#include "common/drawing/entity_order.h"

#include <algorithm>

#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_layout.h"

namespace {

// Of equal numbers the first in the order counts; null without viewports.
Status findSheetViewport(const KyDbObjectIdArray& ids, KyDbObjectId& sheet) {
  sheet = {};
  int lowest = 0;
  for (KyDbObjectId id : ids) {
    const KyDbOpened<KyDbObject> object(id, OpenMode::Read);
    if (!object) return object.status();
    const KyDbViewport* viewport = KyDbViewport::cast(object.get());
    if (!viewport || (!sheet.isNull() && viewport->number() >= lowest)) continue;
    sheet = id;
    lowest = viewport->number();
  }
  return Status::Ok;
}

}  // namespace

Status collectExportOrder(KyDbBlockTableRecord& block, SpaceKind space, KyDbObjectIdArray& ids) {
  ids.setLength(0);
  KyDbSortentsTable* table = nullptr;
  if (succeeded(block.getSortentsTable(table, OpenMode::Read))) {
    const KyDbOpened<KyDbSortentsTable> sorted(table);
    if (Status status = sorted->getFullDrawOrder(ids); failed(status)) return status;
  } else {
    for (auto it = block.newIterator(); !it->done(); it->step()) ids.append(it->entityId());
  }
  if (space == SpaceKind::Model) return Status::Ok;

  KyDbObjectId sheet;
  if (Status status = findSheetViewport(ids, sheet); failed(status) || sheet.isNull()) return status;
  const auto place = std::ranges::find(ids, sheet);
  std::rotate(ids.begin(), place, place + 1);
  return Status::Ok;
}
