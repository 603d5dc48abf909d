#include "core/values/placement.h"

#include <algorithm>
#include <cmath>

#include "core/session/report.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/runtime/services.h"

namespace {

constexpr double kDesignPlane = 2147483647.0;  // the largest coordinate on every axis
constexpr double kMostEnlarged = 3.0;          // so that no more than one unit or two get lost

// Metres in one drawing unit, as far as the model's units are known.
double hostUnitFactor(const KyDbDatabase* drawing, const MsModelSettingsBase* settings, bool masterUnits) {
  double factor = 1.0;
  if (drawing && countsInInches(drawing->lunits())) {
    return succeeded(kydbGetUnitsConversion(1, 6, factor)) ? factor : 1.0;
  }
  if (!drawing || !settings) return 1.0;
  const std::uint32_t system = masterUnits ? settings->getMasterUnitCode() : settings->getSubUnitCode();
  if (!unitsystem::isKnown(system)) return 1.0;
  return masterUnits ? settings->getMasterUnitRatio() : settings->getSubUnitRatio();
}

double uorsPerHostUnit(const MsModelSettingsBase* settings, double hostUnit, bool masterUnits) {
  if (!settings) return 1.0;
  double uors = settings->getUorPerStorage();
  const std::int32_t subUnits = settings->getSubUnitsPerMaster();
  if (!masterUnits && subUnits != 0) uors /= subUnits;
  return hostUnit / (masterUnits ? settings->getMasterUnitRatio() : settings->getSubUnitRatio()) * uors;
}

}  // namespace

KyDbExtents computeBlockExtents(const KyDbBlockTableRecord* block) {
  KyDbExtents extents;
  if (!block) return extents;
  for (auto it = block->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
    KyDbExtents own;
    if (!entity || failed(entity->getGeomExtents(own))) continue;
    extents.addExtents(own);
    if (entity->isA() == KyDbBlockReference::desc()) {
      extents.addPoint(static_cast<const KyDbBlockReference&>(*entity).position());
    }
  }
  return extents.isEmpty() ? KyDbExtents({}, {}) : extents;
}

KyGeMatrix3d computeV7PlacementTransform(const KyDbExtents& extents, bool masterUnits, KyDbDatabase* database,
                                         MsModelBase* model, double shownScale) {
  const MsTransContext* context = MsTransContext::current();
  if (extents.isEmpty() || ((!model || !database) && !context)) return {};
  const KyGePoint3d &low = extents.minPoint(), &high = extents.maxPoint();
  const double reach =
      std::max(std::abs(std::max({high.x, high.y, high.z})), std::abs(std::min({low.x, low.y, low.z})));
  if (reach < 1e-10) return {};

  if (!model && context->dgnDatabase()) model = context->dgnDatabase()->getActiveModel();
  if (!database) database = context->dwgDatabase();
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  double uors = reach * uorsPerHostUnit(settings, hostUnitFactor(database, settings, masterUnits), masterUnits);
  if (!std::isfinite(uors) || !(uors > 0.0)) return {};

  const bool fits = uors >= 1.0 && uors <= kDesignPlane;
  double scale = 1.0;
  for (; uors > kDesignPlane; uors /= 10.0) scale /= 10.0;
  const auto isTooCoarse = [&] { return shownScale > kMostEnlarged * scale && uors < kDesignPlane / 100.0; };
  for (; uors < 1.0 || isTooCoarse(); uors *= 10.0) scale *= 10.0;
  if (scale == 1.0) return {};
  KyGeMatrix3d placement = KyGeMatrix3d::scaling(scale);
  const KyGeVector3d diagonal = high - low;
  const KyGePoint3d centre = low + diagonal / 2.0;
  if (!fits && centre.toVector().length() > 10.0 * diagonal.length()) {
    placement.setTranslationPart(-centre.toVector() * scale);
  }
  return placement;
}

void reportPlacement(const KyGeMatrix3d& placement) {
  if (placement.isIdentity()) return;
  const KyGeVector3d shift = placement.translationPart() / placement.scale() + KyGeVector3d();  // no "-0"
  KyString note = L"The drawing does not fit the design plane of the seed: it was ";
  if (!shift.isZeroLength()) note += KyString().format(L"moved by %.10g, %.10g, %.10g and ", shift.x, shift.y, shift.z);
  note += KyString().format(L"scaled by %g.", placement.scale());
  reportMessageOnce(note + L" It keeps its place in version 8, or with a seed of a coarser resolution.");
}

KyGeMatrix3d computeBlockV7PlacementTransform(const KyDbBlockTableRecord& block, MsModelBase* model,
                                              double shownScale) {
  KyDbExtents extents = computeBlockExtents(&block);
  extents.transformBy(KyGeMatrix3d::translation(KyGePoint3d::kOrigin - block.origin()));
  return computeV7PlacementTransform(extents, usesMasterUnits(), block.database(), model, shownScale);
}
