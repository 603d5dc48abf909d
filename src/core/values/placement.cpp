#include "core/values/placement.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "core/session/report.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_underlay.h"

namespace {

constexpr double kDesignPlane = 2147483647.0;  // the largest coordinate on every axis
constexpr double kMostEnlarged = 3.0;          // so that no more than one unit or two get lost

// Metres in one drawing unit, as far as the model's units are known.
double hostUnitFactor(const KyDbDatabase* drawing, const MsModelSettingsBase* settings, bool masterUnits) {
  if (drawing && countsInInches(drawing->lunits())) return kMetresPerInch;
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

double reachOf(const KyDbExtents& extents) {
  const KyGePoint3d &low = extents.minPoint(), &high = extents.maxPoint();
  return std::max(std::abs(std::max({high.x, high.y, high.z})), std::abs(std::min({low.x, low.y, low.z})));
}

KyGePoint3d centreOf(const KyDbExtents& extents) {
  return extents.minPoint() + (extents.maxPoint() - extents.minPoint()) / 2.0;
}

KyGePoint3d inWhole(double unit, const KyGePoint3d& point) {
  const auto round = [unit](double value) { return std::round(value / unit) * unit + 0.0; };  // no "-0"
  return {round(point.x), round(point.y), round(point.z)};
}

// The plane of a model, as the units of a drawing count in it.
class DesignPlane {
 public:
  DesignPlane(const MsModelSettingsBase* settings, const KyDbDatabase* drawing, bool masterUnits)
      : m_uorsPerUnit(uorsPerHostUnit(settings, hostUnitFactor(drawing, settings, masterUnits), masterUnits)),
        m_uorsPerMaster(settings ? settings->getUorPerStorage() : 1.0),
        m_isFlat(settings && !settings->is3D()) {}

  KyGeMatrix3d fit(KyDbExtents extents, double shownScale = 1.0) const {
    if (extents.isEmpty()) return {};
    if (m_isFlat) flatten(extents);
    double uors = reachOf(extents) * m_uorsPerUnit;
    if (reachOf(extents) < 1e-10 || !std::isfinite(uors) || !(uors > 0.0)) return {};
    KyGeVector3d shift;
    if (uors > kDesignPlane) {
      shift = -inWhole(m_uorsPerMaster / m_uorsPerUnit, centreOf(extents)).toVector();
      extents.transformBy(KyGeMatrix3d::translation(shift));
      uors = std::max(reachOf(extents) * m_uorsPerUnit, 1.0);
    }
    double scale = 1.0;
    for (; uors > kDesignPlane; uors /= 10.0) scale /= 10.0;
    const auto isTooCoarse = [&] { return shownScale > kMostEnlarged * scale && uors < kDesignPlane / 100.0; };
    for (; uors < 1.0 || isTooCoarse(); uors *= 10.0) scale *= 10.0;
    return KyGeMatrix3d::scaling(scale).setTranslationPart(shift * scale);
  }

  bool holds(const KyDbExtents& extents, const KyGePoint3d& origin) const {
    KyDbExtents placed = extents;
    placed.transformBy(KyGeMatrix3d::translation(origin.toVector()) * KyGeMatrix3d::scaling(m_uorsPerUnit));
    if (m_isFlat) flatten(placed);
    return reachOf(placed) <= kDesignPlane;
  }

  KyGePoint3d toDesign(const KyGeVector3d& way) const { return KyGePoint3d() + way * m_uorsPerUnit; }
  KyGePoint3d inWholeMasterUnits(const KyGePoint3d& origin) const { return inWhole(m_uorsPerMaster, origin); }
  double width() const { return 2.0 * kDesignPlane / m_uorsPerUnit; }  // in units of the drawing

 private:
  static void flatten(KyDbExtents& extents) {
    const KyGePoint3d &low = extents.minPoint(), &high = extents.maxPoint();
    extents.set({low.x, low.y, 0.0}, {high.x, high.y, 0.0});
  }

  double m_uorsPerUnit;
  double m_uorsPerMaster;
  bool m_isFlat;  // the file has no heights
};

// Without insertion points and what external references show, at any depth.
class OwnExtents {
 public:
  KyDbExtents of(const KyDbBlockTableRecord& block) { return look(block).extents; }

  KyDbExtents of(const KyDbEntity& entity) {
    KyDbExtents extents;
    if (KyDbUnderlayReference::cast(&entity)) return extents;
    const auto* reference = KyDbBlockReference::cast(&entity);
    const Contents* shown = reference ? &contentsOf(reference->block()) : nullptr;
    if (!shown || !shown->holdsReferences) {
      (void)entity.getGeomExtents(extents);  // without any the box stays empty
      return extents;
    }
    extents = shown->extents;
    if (!extents.isEmpty()) extents.transformBy(reference->blockTransform());
    return extents;
  }

 private:
  struct Contents {
    bool holdsReferences = true;
    KyDbExtents extents;
  };

  // Drawings can show a block thousands of times. One that shows itself, or lies too deep, counts as empty there.
  const Contents& contentsOf(KyDbObjectId id) {
    constexpr int kDeepest = 256;
    const auto [known, isNew] = m_contents.try_emplace(id);
    Contents& contents = known->second;
    if (!isNew || m_depth == kDeepest) return contents;
    ++m_depth;
    const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
    contents = block ? look(*block) : Contents();
    --m_depth;
    return contents;
  }

  Contents look(const KyDbBlockTableRecord& block) {
    Contents contents{.holdsReferences = !block.path().isEmpty(), .extents = {}};
    if (contents.holdsReferences) return contents;
    for (const KyDbObjectId id : block.entityIds()) {
      const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
      if (!entity) continue;
      const auto* reference = KyDbBlockReference::cast(entity.get());
      contents.holdsReferences |=
          KyDbUnderlayReference::cast(entity.get()) || (reference && contentsOf(reference->block()).holdsReferences);
      contents.extents.addExtents(of(*entity));
    }
    return contents;
  }

  std::unordered_map<KyDbObjectId, Contents> m_contents;
  int m_depth = 0;
};

// As much as fits: insertion points can lie outside, and what external references show too.
KyDbExtents extentsToPlace(const KyDbBlockTableRecord& block, const DesignPlane& plane) {
  KyDbExtents extents;
  for (const InsertionPoints points : {InsertionPoints::Count, InsertionPoints::LeaveOut}) {
    extents = computeBlockExtents(&block, points);
    if (!(plane.fit(extents).scale() < 1.0)) return extents;
  }
  const KyDbExtents own = OwnExtents().of(block);
  return own.isEmpty() ? extents : own;
}

// "KyDbPoint 2F at 0, 0": the entities that a plane around the others doesn't hold.
KyString nameFarEntities(const KyDbBlockTableRecord& layout, double planeWidth) {
  constexpr std::size_t kNamesTold = 3;
  struct Drawn {
    KyDbObjectId id;
    KyDbExtents extents;
  };
  std::vector<Drawn> drawn;
  OwnExtents own;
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
  for (Drawn& one : drawn) {
    one.extents.transformBy(KyGeMatrix3d::translation(-middle.toVector()));
    if (reachOf(one.extents) <= planeWidth / 2.0) continue;
    if (++count > kNamesTold) return names + L", ...";
    const KyDbOpened<KyDbEntity> entity(one.id, OpenMode::Read);
    const std::string_view kind = entity->isA()->name();
    const KyGePoint3d place = centreOf(one.extents) + middle.toVector();
    names += (count > 1 ? L", " : L"") + KyString(std::wstring(kind.begin(), kind.end())) + L" " +
             entity->handleText() + KyString().format(L" at %.10g, %.10g", place.x, place.y);
  }
  return names;
}

const MsModelSettingsBase* settingsOf(MsModelBase* model) { return model ? model->getSettings() : nullptr; }

}  // namespace

KyDbExtents computeBlockExtents(const KyDbBlockTableRecord* block, InsertionPoints points) {
  KyDbExtents extents;
  if (!block) return extents;
  for (auto it = block->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
    KyDbExtents own;
    if (!entity || failed(entity->getGeomExtents(own))) continue;
    extents.addExtents(own);
    if (points == InsertionPoints::Count && entity->isA() == KyDbBlockReference::desc()) {
      extents.addPoint(static_cast<const KyDbBlockReference&>(*entity).position());
    }
  }
  return extents.isEmpty() ? KyDbExtents({}, {}) : extents;
}

KyGeMatrix3d computeV7PlacementTransform(const KyDbExtents& extents, bool masterUnits, KyDbDatabase* database,
                                         MsModelBase* model, double shownScale) {
  const MsTransContext* context = MsTransContext::current();
  if ((!model || !database) && !context) return {};
  if (!model && context->dgnDatabase()) model = context->dgnDatabase()->getActiveModel();
  if (!database) database = context->dwgDatabase();
  return DesignPlane(settingsOf(model), database, masterUnits).fit(extents, shownScale);
}

KyGeMatrix3d computeBlockV7PlacementTransform(const KyDbBlockTableRecord& block, MsModelBase* model,
                                              double shownScale) {
  const DesignPlane plane(settingsOf(model), block.database(), usesMasterUnits());
  KyDbExtents extents = extentsToPlace(block, plane);
  extents.transformBy(KyGeMatrix3d::translation(KyGePoint3d::kOrigin - block.origin()));
  return plane.fit(extents, shownScale);
}

MsPlaceInPlane findPlaceInPlane(const KyDbBlockTableRecord& layout, bool masterUnits, MsModelBase& model) {
  const DesignPlane plane(model.getSettings(), layout.database(), masterUnits);
  const KyDbExtents extents = extentsToPlace(layout, plane);
  const KyGeMatrix3d fitted = plane.fit(extents);
  const KyGeVector3d way = fitted.translationPart();
  if (way.isZeroLength()) return {fitted, {}};
  const KyGePoint3d seedOrigin = model.getSettings()->getGlobalOrigin();
  if (plane.holds(extents, seedOrigin)) return {{}, seedOrigin};
  return {KyGeMatrix3d::scaling(fitted.scale()), plane.inWholeMasterUnits(plane.toDesign(way))};
}

MsPlaceInPlane placeAroundPoint(const KyDbBlockTableRecord& layout, const KyGePoint3d* point, bool masterUnits,
                                MsModelBase& model) {
  const DesignPlane plane(model.getSettings(), layout.database(), masterUnits);
  const KyGePoint3d middle = point ? *point : centreOf(extentsToPlace(layout, plane));
  return {{}, plane.toDesign(-middle.toVector())};
}

void reportPlacement(const KyGeMatrix3d& placement, const KyDbBlockTableRecord& layout) {
  if (placement.isIdentity()) return;
  const MsTransContext& context = *MsTransContext::current();
  const DesignPlane plane(settingsOf(context.dgnDatabase()->getActiveModel()), layout.database(), usesMasterUnits());
  const bool isTooLarge = placement.scale() < 1.0;
  const KyString far = isTooLarge ? nameFarEntities(layout, plane.width()) : KyString();
  KyString note = KyString().format(L"The drawing does not fit the design plane of the seed: it was scaled by %g.",
                                    placement.scale());
  if (!far.isEmpty()) note += L" Far from the rest lies " + far + L".";
  reportMessageOnce(note + L" It keeps its size in version 8, or with a seed of a " +
                    (isTooLarge ? L"coarser" : L"finer") + L" resolution.");
}
