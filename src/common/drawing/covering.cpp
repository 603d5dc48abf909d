/*
 * Tells whether an entity is shown, which box it fills, whether it can cover others and whether it
 * reaches into a given box. The tests for reach go from coarse to fine: overlap() compares boxes,
 * reachesInto() follows the outline of a curve, and partReachesInto() takes a block reference
 * apart first. All of them look at x and y and ignore z. coversOthers() leaves the contents of
 * blocks and model spaces to the MsBlockTests it is given, whose stored answers serve repeated
 * calls.
 */
#include "common/drawing/covering.h"

#include <algorithm>

#include "common/blocks/block_references.h"
#include "common/drawing/block_tests.h"
#include "common/drawing/entity_kinds.h"
#include "common/references/clips.h"
#include "core/session/drawing_symbols.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_underlay.h"

namespace {

// What an underlay shows is not known here: it may lie anywhere within its clip, and have fills.
const KyDbExtents kEverywhere({-1e300, -1e300, -1e300}, {1e300, 1e300, 1e300});

// The model space of the drawing behind an external reference; null for anything else.
KyDbObjectId findExternalSpace(const KyDbEntity& entity) {
  const auto* reference = KyDbBlockReference::cast(&entity);
  const KyDbOpened<KyDbBlockTableRecord> block(reference ? reference->block() : KyDbObjectId(), OpenMode::Read);
  const KyDbDatabase* external = block ? block->xrefDatabase() : nullptr;
  return external ? external->modelSpaceId() : KyDbObjectId();
}

bool runsThrough(const KyGePoint3d& start, const KyGePoint3d& end, const KyDbExtents& box) {
  // The stretch of the line, as fractions of its length, that lies within the box on both axes.
  // From (0, 0) to (10, 10) with a box of x 2 to 4 and y 6 to 8, x leaves 0.2 to 0.4 and y asks
  // for 0.6 to 0.8, so nothing remains.
  double from = 0.0, to = 1.0;
  for (double KyGePoint3d::*axis : {&KyGePoint3d::x, &KyGePoint3d::y}) {
    const double run = end.*axis - start.*axis;
    const double low = box.minPoint().*axis - start.*axis, high = box.maxPoint().*axis - start.*axis;
    // A line parallel to an axis cannot be divided by its run: it either misses the box or sets no
    // limit on this axis.
    if (run == 0.0 && (low > 0.0 || high < 0.0)) return false;
    if (run == 0.0) continue;
    // Min and max put the two crossings in order when the line runs backwards.
    from = std::max(from, std::min(low / run, high / run));
    to = std::min(to, std::max(low / run, high / run));
  }
  return from <= to;
}

}  // namespace

bool isShown(const KyDbEntity& entity) {
  if (entity.visibility() != Visibility::Visible) return false;
  const auto* view = KyDbViewport::cast(&entity);
  return view ? view->isOn() : !isOnHiddenLayer(entity);  // a hidden layer takes only the frame from a view
}

bool overlap(const KyDbExtents& a, const KyDbExtents& b) {
  // The comparisons are strict, so boxes that only share an edge do not overlap, and an empty box
  // overlaps nothing.
  return !a.isEmpty() && !b.isEmpty() && a.minPoint().x < b.maxPoint().x && b.minPoint().x < a.maxPoint().x &&
         a.minPoint().y < b.maxPoint().y && b.minPoint().y < a.maxPoint().y;
}

KyDbExtents shownBoxOf(const KyDbEntity& entity) {
  KyDbExtents box;
  if (const auto* underlay = KyDbDgnReference::cast(&entity)) {
    // An underlay that is switched off keeps an empty box and so reaches nowhere.
    if (underlay->isOn() && failed(underlay->getGeomExtents(box))) box = kEverywhere;
    return box;
  }
  const KyDbOpened<KyDbBlockTableRecord> external(findExternalSpace(entity), OpenMode::Read);
  if (!external) {
    (void)entity.getGeomExtents(box);
  } else if (succeeded(external->getGeomExtents(box))) {
    // The extents are in the external drawing's coordinates and need the reference's transform.
    // The cast holds because findExternalSpace() gives an id only for block references.
    box.transformBy(static_cast<const KyDbBlockReference&>(entity).blockTransform());
  }
  return box;
}

bool coversOthers(const KyDbEntity& entity, MsBlockTests& tests) {
  // A viewport shows the model space, so it covers others as soon as something in there is filled.
  if (KyDbViewport::cast(&entity)) return !tests.isBlockWithoutFills(entity.database()->modelSpaceId());
  const KyDbObjectId external = findExternalSpace(entity);
  // Must come before the test for plain references, which an external reference would pass as
  // well.
  if (!external.isNull()) return !tests.isBlockWithoutFills(external);
  if (const auto* reference = KyDbBlockReference::cast(&entity)) return !tests.isBlockWithoutFills(reference->block());
  return KyDbRasterImage::cast(&entity) || KyDbDgnReference::cast(&entity) || hidesWhatLiesBelow(entity);
}

bool reachesInto(const KyDbEntity& entity, const KyDbExtents& box) {
  const auto* curve = KyDbCurve::cast(&entity);
  std::vector<KyGePoint3d> points;
  if (!curve || failed(boundaryFromEntities(entity, points)) || points.empty()) return overlap(shownBoxOf(entity), box);
  // Adds the closing edge, which the list of points leaves out. Only the outline counts: a closed
  // curve that runs right round the box without crossing it does not reach into it.
  if (curve->isClosed()) points.push_back(KyGePoint3d(points.front()));
  for (std::size_t i = 1; i < points.size(); ++i) {
    if (runsThrough(points[i - 1], points[i], box)) return true;
  }
  return false;
}

bool partReachesInto(const KyDbEntity& entity, const KyDbExtents& box) {
  const auto* reference = KyDbBlockReference::cast(&entity);
  const bool isArray = KyDbMInsertBlock::cast(&entity) != nullptr;  // of as many parts as one likes
  if (!reference || isArray || !findExternalSpace(entity).isNull()) return reachesInto(entity, box);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  // Spares the costly explosion when not even the whole reference comes near the box.
  if (!overlap(shownBoxOf(entity), box)) return false;
  // The boxes already overlap here, so without parts to look at the answer is yes.
  if (failed(reference->explode(parts))) return true;
  // Attributes hang on the reference rather than in its block, so they are asked separately, by
  // their boxes.
  for (int i = 0; i < reference->numAttributes(); ++i) {
    const KyDbOpened<KyDbAttribute> attribute = reference->openAttribute(i, OpenMode::Read);
    if (attribute && isShown(*attribute) && overlap(shownBoxOf(*attribute), box)) return true;
  }
  return std::ranges::any_of(parts, [&](const std::unique_ptr<KyDbObject>& part) {
    const KyDbEntity* shown = KyDbEntity::cast(part.get());
    // Blocks within the block are not taken apart again; reachesInto() judges them by their boxes.
    return shown && isShown(*shown) && !isAttached(*shown) && reachesInto(*shown, box);
  });
}
