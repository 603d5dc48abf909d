/*
 * Finds the scaling and global origin with which a drawing fits the integer plane of a design.
 * designPlaneOf turns the unit settings into a plane, extentsToPlace picks the extents that have
 * to fit, and the plane's fit yields a scale below 1 where they are too large. In that case
 * findPlaceInPlane asks findFarEntities for strays that it can leave out, before it settles first
 * the scale and then the origin. Blocks take the shorter way through
 * computeBlockV7PlacementTransform, which leaves no entities out by name and chooses no origin.
 */
#include "core/values/placement.h"

#include "core/geometry/block_extents.h"
#include "core/geometry/geometry.h"
#include "core/session/drawing_symbols.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"

namespace {

constexpr double kAstray = 20.0;  // times the size of all that lies nearer; the boundary around a house does

// Metres in one drawing unit, as far as the model's units are known.
double hostUnitFactor(const KyDbDatabase* drawing, const MsModelSettingsBase* settings, bool masterUnits) {
  // Outside inches, a drawing unit counts as one master or sub unit of a known system, so that its
  // ratio cancels out in uorsPerHostUnit.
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
  // With 1000 UORs to a master unit and 10 sub units in it, a sub unit has 100; a count of 0
  // leaves the master's figure.
  if (!masterUnits && subUnits != 0) uors /= subUnits;
  return hostUnit / (masterUnits ? settings->getMasterUnitRatio() : settings->getSubUnitRatio()) * uors;
}

KyGePoint3d nearestPoint(const KyDbExtents& extents, const KyGePoint3d& to) {
  const KyGePoint3d low = extents.minPoint(), high = extents.maxPoint();
  // A point inside the extents comes back unchanged. Clamping needs low <= high, so empty extents
  // must not come here; findFarEntities drops them beforehand.
  return {std::clamp(to.x, low.x, high.x), std::clamp(to.y, low.y, high.y), std::clamp(to.z, low.z, high.z)};
}

double sizeOf(const KyDbExtents& extents) {
  return extents.isEmpty() ? 0.0 : extents.minPoint().distanceTo(extents.maxPoint());
}

// Without insertion points and what external references show, unless there is nothing else.
KyDbExtents ownExtents(const KyDbBlockTableRecord& block, const KyDbExtents& all) {
  const KyDbExtents own = MsOwnExtents().of(block);
  return own.isEmpty() ? all : own;
}

// Of a drawing that only shows others: without the strays of these, which their designs leave out.
KyDbExtents extentsOfReferences(const KyDbBlockTableRecord& block, const DesignPlane& plane) {
  KyDbExtents extents;
  for (const KyDbObjectId id : block.entityIds()) {
    const auto* reference = kydbPeek<KyDbBlockReference>(id);
    const auto* shown = reference ? kydbPeek<KyDbBlockTableRecord>(reference->block()) : nullptr;
    const KyDbDatabase* drawing = shown ? shown->xrefDatabase() : nullptr;
    if (!drawing) continue;
    const auto& model = *kydbPeek<KyDbBlockTableRecord>(drawing->modelSpaceId());
    const MsFarEntities far = findFarEntities(model, plane);
    KyDbExtents rest = far.shownInAll > 0 ? far.rest : extentsOfReferences(model, plane);
    // One reference without usable extents voids those gathered so far, as a partial sum would
    // pass for the room of them all.
    if (!far.areFewAstray() || rest.isEmpty()) return {};
    rest.transformBy(reference->blockTransform());
    extents.addExtents(rest);
  }
  return extents;
}

// As much as fits, also enlarged: insertion points can lie outside, and what external references show too.
KyDbExtents extentsToPlace(const KyDbBlockTableRecord& block, const DesignPlane& plane, double shownScale = 1.0) {
  const DesignPlane enlarged = plane.scaledBy(std::max(shownScale, 1.0));
  KyDbExtents extents;
  for (const InsertionPoints points : {InsertionPoints::Count, InsertionPoints::LeaveOut}) {
    extents = computeBlockExtents(&block, points);
    const bool holdsBase = points == InsertionPoints::LeaveOut || plane.holdsBase(extents, shownScale);
    if (holdsBase && !(enlarged.fit(extents).scale() < 1.0)) return extents;
  }
  // Neither way fits, so external references no longer count beside the block's own entities, and
  // stand in only where it has none.
  const KyDbExtents own = MsOwnExtents().of(block);
  const KyDbExtents rest = own.isEmpty() ? extentsOfReferences(block, plane) : own;
  return rest.isEmpty() ? extents : rest;
}

// Designs attach each other by their planes, and so keep the origin that they begin with, where the drawing fits.
KyGePoint3d chooseOrigin(const KyDbBlockTableRecord& layout, const KyDbExtents& extents, const DesignPlane& plane,
                         const MsModelSettingsBase& settings) {
  const KyGePoint3d origin = settings.getGlobalOrigin();
  const bool holds = plane.holds(extents, origin) || plane.holds(ownExtents(layout, extents), origin);
  // An origin less than 1 UOR from zero that holds just the block's own entities is passed over;
  // as zero fails for the whole extents, originFor then makes a new one.
  if (holds && (origin.distanceTo({}) >= 1.0 || plane.holds(extents, {}))) return origin;
  return plane.holds(extents, {}) ? KyGePoint3d() : plane.originFor(extents);
}

const MsModelSettingsBase* settingsOf(MsModelBase* model) { return model ? model->getSettings() : nullptr; }

}  // namespace

DesignPlane designPlaneOf(const MsModelSettingsBase* settings, const KyDbDatabase* drawing, bool masterUnits) {
  return {uorsPerHostUnit(settings, hostUnitFactor(drawing, settings, masterUnits), masterUnits),
          settings ? settings->getUorPerStorage() : 1.0, settings && !settings->is3D()};
}

KyGeMatrix3d computeV7PlacementTransform(const KyDbExtents& extents, bool masterUnits, KyDbDatabase* database,
                                         MsModelBase* model) {
  const MsTransContext* context = MsTransContext::current();
  // A context is needed just to fill in a missing model or drawing; without it and one of these,
  // the result is the identity.
  if ((!model || !database) && !context) return {};
  if (!model && context->dgnDatabase()) model = context->dgnDatabase()->getActiveModel();
  if (!database) database = context->dwgDatabase();
  return designPlaneOf(settingsOf(model), database, masterUnits).fit(extents);
}

KyGeMatrix3d computeBlockV7PlacementTransform(const KyDbBlockTableRecord& block, MsModelBase* model,
                                              double shownScale) {
  const DesignPlane plane = designPlaneOf(settingsOf(model), block.database(), usesMasterUnits());
  KyDbExtents extents = extentsToPlace(block, plane, shownScale);
  // The base point moves to zero: with a base at x = 100, extents from 100 to 110 become 0 to 10.
  extents.transformBy(KyGeMatrix3d::translation(KyGePoint3d::kOrigin - block.origin()));
  return plane.fit(extents, shownScale);
}

MsFarEntities findFarEntities(const KyDbBlockTableRecord& layout, const DesignPlane& plane) {
  struct Drawn {
    KyDbObjectId id;
    KyDbExtents extents;
    bool isShown;
    double distance = 0.0;  // from the middle of what shows
  };
  std::vector<Drawn> drawn;
  MsOwnExtents own;
  for (const KyDbObjectId id : layout.entityIds()) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
    const KyDbExtents extents = entity ? own.of(*entity) : KyDbExtents();
    if (!extents.isEmpty()) drawn.push_back({id, extents, !isOnHiddenLayer(*entity)});
  }
  MsFarEntities found;
  // Shown entities come first, so that the median below is taken from them alone; sorting by
  // distance later mixes both kinds again.
  const auto hidden = std::ranges::partition(drawn, &Drawn::isShown).begin();
  found.shownInAll = static_cast<std::size_t>(hidden - drawn.begin());
  if (found.shownInAll == 0) return found;
  KyGePoint3d middle;
  for (double KyGePoint3d::*axis : {&KyGePoint3d::x, &KyGePoint3d::y, &KyGePoint3d::z}) {
    // Unlike a mean, the median hardly moves for a stray: centres at 1, 2, 3 and 1000000000 give
    // 3.
    const auto median = drawn.begin() + (hidden - drawn.begin()) / 2;
    std::ranges::nth_element(drawn.begin(), median, hidden, {},
                             [axis](const Drawn& one) { return centreOf(one.extents).*axis; });
    middle.*axis = centreOf(median->extents).*axis;
  }
  const KyGePoint3d origin = plane.toDesign(-middle.toVector());
  for (Drawn& one : drawn) one.distance = nearestPoint(one.extents, middle).distanceTo(middle);
  std::ranges::stable_sort(drawn, {}, &Drawn::distance);  // the rest grows with each that joins it
  for (const Drawn& one : drawn) {
    const bool isHeld = plane.holds(one.extents, origin);
    if (!isHeld) found.ids.push_back(one.id);
    // Goes from near to far, so the limit grows with what has joined: a rest 500 across still
    // takes a shown entity up to 10000 away. A hidden one outside the plane is astray at any
    // distance. While the rest is empty its size is 0, and a shown entity outside the plane joins
    // only if its extents reach the middle.
    if (isHeld || (one.isShown && one.distance <= kAstray * sizeOf(found.rest))) {
      found.rest.addExtents(one.extents);
    } else {
      found.astray.insert(one.id);
      found.shownAstray += one.isShown;
    }
  }
  std::ranges::sort(found.ids, {}, &KyDbObjectId::asU64);  // as they were drawn
  return found;
}

MsPlaceInPlane findPlaceInPlane(const KyDbBlockTableRecord& layout, bool masterUnits,
                                const MsModelSettingsBase& settings) {
  const DesignPlane whole = designPlaneOf(&settings, layout.database(), masterUnits);
  KyDbExtents extents = extentsToPlace(layout, whole);
  std::unordered_set<KyDbObjectId> leftOut;
  if (whole.fit(extents).scale() < 1.0) {
    MsFarEntities far = findFarEntities(layout, whole);
    // Shown strays may be at most one in 20: of 100 shown entities 5 can go, but with 6 all stay
    // and the scale shrinks instead. Hidden ones count in neither number.
    if (!far.astray.empty() && far.areFewAstray()) {
      extents = far.rest;
      leftOut = std::move(far.astray);
    }
  }
  const double scale = whole.fit(extents).scale();
  // The plane is scaled before the origin is chosen, as the unscaled one would not hold extents
  // that fit only once reduced.
  const DesignPlane plane = whole.scaledBy(scale);
  const KyGePoint3d origin = chooseOrigin(layout, extents, plane, settings);
  MsOwnExtents own;
  // findFarEntities judged by a plane around the median; the final one can lie and scale
  // differently, so strays that it holds after all are kept.
  std::erase_if(leftOut, [&](KyDbObjectId id) { return plane.holds(own.of(*kydbPeek<KyDbEntity>(id)), origin); });
  return {KyGeMatrix3d::scaling(scale), origin, std::move(leftOut)};
}

MsPlaceInPlane placeAroundPoint(const KyDbBlockTableRecord& layout, const KyGePoint3d* point, bool masterUnits,
                                const MsModelSettingsBase& settings) {
  const DesignPlane plane = designPlaneOf(&settings, layout.database(), masterUnits);
  const KyGePoint3d middle = point ? *point : centreOf(extentsToPlace(layout, plane));
  // The placement stays the identity and leftOut empty, even where the extents exceed the plane.
  return {{}, plane.toDesign(-middle.toVector())};
}
