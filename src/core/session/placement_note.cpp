#include "core/session/placement_note.h"

#include "core/geometry/block_extents.h"
#include "core/geometry/geometry.h"
#include "core/session/module_state.h"
#include "core/session/report.h"
#include "core/session/trans_context.h"
#include "core/values/placement.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"

namespace {

// "KyDbPoint 2F at 0, 0": the entities that a plane around the others doesn't hold.
KyString nameFarEntities(const KyDbBlockTableRecord& layout, const DesignPlane& plane) {
  constexpr std::size_t kNamesTold = 3;
  struct Drawn {
    KyDbObjectId id;
    KyDbExtents extents;
  };
  std::vector<Drawn> drawn;
  MsOwnExtents own;
  for (const KyDbObjectId id : layout.entityIds()) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
    const KyDbExtents extents = entity ? own.of(*entity) : KyDbExtents();
    if (!extents.isEmpty()) drawn.push_back({id, extents});
  }
  if (drawn.size() < 2) return {};
  KyGePoint3d middle;
  for (double KyGePoint3d::*axis : {&KyGePoint3d::x, &KyGePoint3d::y, &KyGePoint3d::z}) {
    const auto median = drawn.begin() + static_cast<std::ptrdiff_t>(drawn.size() / 2);
    std::ranges::nth_element(drawn, median, {}, [axis](const Drawn& one) { return centreOf(one.extents).*axis; });
    middle.*axis = centreOf(median->extents).*axis;
  }
  KyString names;
  std::size_t count = 0;
  for (const Drawn& one : drawn) {
    if (plane.holds(one.extents, plane.toDesign(-middle.toVector()))) continue;
    if (++count > kNamesTold) continue;
    const KyDbOpened<KyDbEntity> entity(one.id, OpenMode::Read);
    const std::string_view kind = entity->isA()->name();
    const KyGePoint3d place = centreOf(one.extents);
    names += (count > 1 ? L", " : L"") + KyString(std::wstring(kind.begin(), kind.end())) + L" " +
             entity->handleText() + KyString().format(L" at %.10g, %.10g", place.x, place.y);
  }
  const bool isWideAsAWhole = count == drawn.size() || (count > kNamesTold && 10 * count > drawn.size());
  if (isWideAsAWhole) return {};
  return count > kNamesTold ? names + L" and others" : names;
}

// Lengths were taken as master units, and the drawing says the smaller unit of the design, or none.
bool countsInSubUnits(const KyDbDatabase& drawing, const MsModelSettingsBase& settings) {
  int unit = 0;
  const bool isKnown = findUnitByScale(settings.getSubUnitRatio(), unit);
  return usesMasterUnits() && isKnown && (drawing.insunits() == unit || drawing.insunits() == 0);
}

}  // namespace

void reportPlacement(const KyGeMatrix3d& placement, const KyDbBlockTableRecord& layout) {
  if (placement.isIdentity()) return;
  const MsModelSettingsBase& settings = *MsTransContext::current()->dgnDatabase()->getActiveModel()->getSettings();
  const KyDbDatabase& drawing = *layout.database();
  const bool isTooWide = placement.scale() < 1.0;
  KyString note = KyString().format(L"The drawing is too %s for version 7 and was scaled by %g.",
                                    isTooWide ? L"wide" : L"small", placement.scale());
  const KyString far = isTooWide ? nameFarEntities(layout, designPlaneOf(&settings, &drawing, usesMasterUnits())) : L"";
  if (!far.isEmpty()) note += L" Far from the rest lies " + far + L".";
  note +=
      isTooWide && countsInSubUnits(drawing, settings) ? L" It keeps its size in sub units, or" : L" It keeps its size";
  reportMessageOnce(moduleState().losses.prefix() + note + L" with a seed of a " + (isTooWide ? L"coarser" : L"finer") +
                    L" resolution.");
}
