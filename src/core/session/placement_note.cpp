#include "core/session/placement_note.h"

#include "core/geometry/block_extents.h"
#include "core/geometry/geometry.h"
#include "core/session/report.h"
#include "core/session/trans_context.h"
#include "core/values/placement.h"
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
    if (++count > kNamesTold) return names + L", ...";
    const KyDbOpened<KyDbEntity> entity(one.id, OpenMode::Read);
    const std::string_view kind = entity->isA()->name();
    const KyGePoint3d place = centreOf(one.extents);
    names += (count > 1 ? L", " : L"") + KyString(std::wstring(kind.begin(), kind.end())) + L" " +
             entity->handleText() + KyString().format(L" at %.10g, %.10g", place.x, place.y);
  }
  return names;
}

}  // namespace

void reportPlacement(const KyGeMatrix3d& placement, const KyDbBlockTableRecord& layout) {
  if (placement.isIdentity()) return;
  MsModelBase* model = MsTransContext::current()->dgnDatabase()->getActiveModel();
  const bool isTooLarge = placement.scale() < 1.0;
  KyString far;
  if (isTooLarge) {
    far = nameFarEntities(layout, designPlaneOf(model->getSettings(), layout.database(), usesMasterUnits()));
  }
  KyString note = KyString().format(L"The drawing does not fit the design plane of the seed: it was scaled by %g.",
                                    placement.scale());
  if (!far.isEmpty()) note += L" Far from the rest lies " + far + L".";
  reportMessageOnce(note + L" It keeps its size in version 8, or with a seed of a " +
                    (isTooLarge ? L"coarser" : L"finer") + L" resolution.");
}
