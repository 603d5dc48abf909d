/*
 * Settles the order in which entities are exported and the order in which imported ones are drawn.
 * For an export the ids are collected in draw order, with the sheet's viewport moved to the front
 * on paper, and then opened one after the other for a visitor. For an import the wanted order is
 * stored with the block only if it differs from the order of the ids.
 */
#include "common/drawing/entity_order.h"

#include <algorithm>
#include <unordered_set>

#include "common/drawing/entity_filters.h"
#include "core/session/trans_context.h"
#include "core/session/trans_setup.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_underlay.h"

namespace {

// Of equal numbers the first in the order counts; null without viewports.
Status findSheetViewport(const KyDbObjectIdArray& ids, KyDbObjectId& sheet) {
  sheet = {};
  int lowest = 0;
  for (KyDbObjectId id : ids) {
    const KyDbOpened<KyDbObject> object(id, OpenMode::Read);
    if (!object) return object.status();
    const KyDbViewport* viewport = KyDbViewport::cast(object.get());
    // The lowest number means something only once a viewport was found. Of the numbers 3, 1, 1 the
    // second viewport is kept, as an equal number does not replace it.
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
  // Only the sheet moves: A, B, S, C becomes S, A, B, C.
  std::rotate(ids.begin(), place, place + 1);
  return Status::Ok;
}

Status forEachEntityToExport(const KyDbLayout& layout, const KyDbObjectIdArray* onlyThese,
                             const MsEntityVisitor& visit) {
  KyDbOpened<KyDbBlockTableRecord> block(layout.blockRecord(), OpenMode::Read);
  if (!block) return block.status();
  KyDbObjectIdArray ids;
  const SpaceKind space = layout.modelType() ? SpaceKind::Model : SpaceKind::Paper;
  if (Status status = collectExportOrder(*block, space, ids); failed(status)) return status;
  // The walk needs only the ids from here on, so the block is not held open while visitors run.
  block.close();

  std::unordered_set<std::uint64_t> wanted;  // by handle, which a copy of the drawing has too
  if (onlyThese) {
    for (KyDbObjectId id : *onlyThese) wanted.insert(id.handle());
  }
  // Nobody can choose the sheet itself, and without it the first of its views would count as the sheet.
  const bool hasSheet = space == SpaceKind::Paper && !ids.isEmpty() && kydbPeek<KyDbViewport>(ids[0]);
  // An empty set means that everything is wanted; adding the sheet to it would cut the export down
  // to the sheet alone.
  if (hasSheet && !wanted.empty()) wanted.insert(ids[0].handle());
  const MsTransSetupBase* setup = currentTransSetup();
  const bool withUnderlays = !setup || setup->getExportDgnUnderlay();
  // The position counts entities that are passed over as well, so it is the same whether or not a
  // selection was made.
  for (int i = 0; i < ids.length(); ++i) {
    if (checkUserBreak()) return Status::LimitReached;
    if (!wanted.empty() && !wanted.contains(ids[i].handle())) continue;
    KyDbOpened<KyDbEntity> entity(ids[i], OpenMode::Read);
    // An id that belongs to something other than an entity is passed over; any other failure to
    // open ends the walk.
    if (!entity && entity.status() != Status::OtherClass) return entity.status();
    if (!entity || (!withUnderlays && entity->isA() == KyDbDgnReference::desc())) continue;
    const Status status = rememberFailedEntity(ids[i], visit(entity, static_cast<std::uint32_t>(i)));
    if (failed(status)) return status;
  }
  return Status::Ok;
}

// Rising ids stand for the order of appending, which needs no table. The list is a copy, so
// dropping ids from it does not touch the caller's.
void setDrawOrder(KyDbBlockTableRecord& block, KyDbObjectIdArray ids) {
  if (std::ranges::is_sorted(ids)) return;
  std::erase_if(ids.items(), [](KyDbObjectId id) {  // such as the parts of a text that became one
    const auto* entity = kydbPeek<KyDbEntity>(id);
    return !entity || entity->isErased();
  });
  // Dropping ids can restore the order: 1, 5, 3, 4 without an erased 5 is 1, 3, 4.
  if (std::ranges::is_sorted(ids)) return;
  KyDbSortentsTable* table = nullptr;
  // Without a table the entities are all there, in the order of appending.
  if (failed(block.getSortentsTable(table, OpenMode::Write, true))) return;
  (void)KyDbOpened<KyDbSortentsTable>(table)->setRelativeDrawOrder(ids);
}
