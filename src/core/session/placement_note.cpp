/*
 * Builds the message that a drawing had to be scaled to fit into a version 7 design plane.
 * reportPlacement decides from the scale whether the drawing is too wide or too small; for a wide
 * one it also looks for the few entities that lie far from the rest, and goes into block
 * references to name the part at fault. The text is put together piece by piece, so each piece
 * brings its own leading space.
 */
#include "core/session/placement_note.h"

#include <algorithm>
#include <span>

#include "core/geometry/block_extents.h"
#include "core/geometry/geometry.h"
#include "core/session/losses.h"
#include "core/session/module_state.h"
#include "core/session/report.h"
#include "core/session/trans_context.h"
#include "core/values/placement.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/system/folders.h"

namespace {

// Of a block that reaches too far for the sake of a few things, the first of these.
KyString toldFarPart(const KyDbEntity& entity, const DesignPlane& plane) {
  const auto* reference = KyDbBlockReference::cast(&entity);
  const auto* block = reference ? kydbPeek<KyDbBlockTableRecord>(reference->block()) : nullptr;
  if (!block) return toldFarEntity(entity);
  // The block's entities are measured in the block's own coordinates, so the plane is adapted by
  // the scale of the reference first.
  const MsFarEntities far = findFarEntities(*block, plane.scaledBy(reference->blockTransform().scale()));
  const auto stray = std::ranges::find_if(far.ids, [&](KyDbObjectId id) { return far.astray.contains(id); });
  // The part is named only when few things in the block are astray and one of them is among the
  // far ones; otherwise the reference itself is named.
  return toldFarEntity(stray != far.ids.end() && far.areFewAstray() ? *kydbPeek<KyDbEntity>(*stray) : entity);
}

// The entities that a plane around the others doesn't hold.
KyString nameFarEntities(const KyDbBlockTableRecord& layout, const DesignPlane& plane) {
  constexpr std::size_t kNamesTold = 3;
  const MsFarEntities far = findFarEntities(layout, plane);
  const std::size_t count = far.ids.size();
  // Names help only when the far entities are exceptions. Up to three are named unless they are
  // all there is; more than three may be at most a tenth. With 4 far of 40, 40 > 40 is false and
  // they are named; with 4 of 39 the result is empty.
  const bool isWideAsAWhole = count == far.shownInAll || (count > kNamesTold && 10 * count > far.shownInAll);
  if (isWideAsAWhole) return {};
  KyString names;
  for (const KyDbObjectId id : std::span(far.ids).first(std::min(count, kNamesTold))) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
    names += (names.isEmpty() ? L"" : L", ") + toldFarPart(*entity, plane);
  }
  return count > kNamesTold ? names + L" and others" : names;
}

// Lengths were taken as master units, and the drawing says the smaller unit of the design, or none.
bool countsInSubUnits(const KyDbDatabase& drawing, const MsModelSettingsBase& settings) {
  int unit = 0;
  const bool isKnown = findUnitByScale(settings.getSubUnitRatio(), unit);
  return usesMasterUnits() && isKnown && (drawing.insunits() == unit || drawing.insunits() == 0);
}

}  // namespace

KyString toldFarEntity(const KyDbEntity& entity) {
  const KyDbExtents extents = MsOwnExtents().of(entity);
  const KyGePoint3d place = centreOf(extents);
  // An entity without extents has no centre worth telling, so its place is left out.
  return toldObject(entity) +
         (extents.isEmpty() ? KyString() : KyString().format(L" at %.10g, %.10g", place.x, place.y));
}

KyString coarseSeed() { return L"\"" + moduleFolder() + L"\\v7\\coarse.dgn\" for plans in metres"; }

void reportPlacement(const KyGeMatrix3d& placement, const KyDbBlockTableRecord& layout) {
  if (placement.isIdentity()) return;
  // Needs a current context whose design file has an active model; neither is checked here.
  const MsModelSettingsBase& settings = *MsTransContext::current()->dgnDatabase()->getActiveModel()->getSettings();
  const KyDbDatabase& drawing = *layout.database();
  // A scale below 1 means that the drawing was shrunk to fit: 0.5 gives "too wide" and "scaled by
  // 0.5".
  const bool isTooWide = placement.scale() < 1.0;
  KyString note = KyString().format(L"The drawing is too %s for version 7 and was scaled by %g.",
                                    isTooWide ? L"wide" : L"small", placement.scale());
  const KyString far = isTooWide ? nameFarEntities(layout, designPlaneOf(&settings, &drawing, usesMasterUnits())) : L"";
  if (!far.isEmpty()) note += L" Far from the rest: " + far + L".";
  // The sub unit variant ends in "or", so that the seed advice added next completes the sentence
  // as a second way to keep the size.
  note +=
      isTooWide && countsInSubUnits(drawing, settings) ? L" It keeps its size in sub units, or" : L" It keeps its size";
  note += isTooWide ? L" with a seed of a coarser resolution, such as " + coarseSeed() + L"."
                    : KyString(L" with a seed of a finer resolution.");
  reportMessageOnce(moduleState().losses.prefix() + note);
}
