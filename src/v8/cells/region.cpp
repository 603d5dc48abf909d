// Cells that stand for a filled area: a solid with its holes, a cell with a fill of its own, and the associative region
// that follows other elements. In a drawing they are hatches.
#include "common/fills/boundaries.h"
#include "core/session/losses.h"
#include "core/values/units.h"
#include "platform/dgn/element/cells.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "v8/cells/cell.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"
#include "v8/geometry/complex_shape.h"
#include "v8/geometry/mline.h"

namespace {

bool coversArea(const MsAreaFill* fill) { return fill && (fill->isSolid || fill->hasGradient); }

// A child cell with a single child does not count: a group is the solid plus at least one hole.
// Only direct children are looked at, so deeper groups go unnoticed.
bool holdsHoles(const MsElement& element) {
  for (std::size_t i = 0; i < element.getChildCount(); ++i) {
    const MsCell* group = MsCell::cast(element.getChild(i));
    if (group && group->getChildCount() > 1) return true;
  }
  return false;
}

// Such a cell is filled between the lines of its multilines, each in its own plane.
bool holdsMultiline(const MsElement& element) {
  for (std::size_t i = 0; i < element.getChildCount(); ++i) {
    if (element.getChild(i)->getType() == dgntype::kMLine) return true;
  }
  return false;
}

void setLevelOfTree(MsElement& element, std::uint32_t level) {
  element.setLevelId(level);
  for (std::size_t i = 0; i < element.getChildCount(); ++i) setLevelOfTree(*element.getChild(i), level);
}

// False means that the element is not graphic, that building it failed or that the handle stayed
// invalid. The callers decide what this costs: the first loop of a region ends it, any other
// boundary is merely left out.
bool buildBoundary(MsElement& element, DgnModelRef& model, EditElementHandle& handle) {
  MsGrElement* graphic = MsGrElement::cast(&element);
  if (!graphic) return false;
  graphic->setInvisible(false);  // the region hides it
  return succeeded(graphic->buildElement(handle, model)) && handle.IsValid();
}

// The first loop is the solid, all others are its holes.
Status addRegionBoundaries(const MsElements& loops, DgnModelRef& model, ElementAgenda& boundary) {
  EditElementHandle solid;
  ElementAgenda holes;
  for (const auto& loop : loops) {
    EditElementHandle handle;
    const bool isValid =
        buildBoundary(*loop, model, handle) && GroupedHoleHandler::IsValidGroupedHoleComponentType(handle);
    // Nothing can be cut without a solid, so a bad first loop ends the region. A bad later loop is
    // dropped: of loops A, B and C with B invalid, A becomes the solid and C its one hole.
    if (!solid.IsValid() && !isValid) return Status::DgnLibraryFailed;
    if (isValid) (solid.IsValid() ? holes.emplace_back() : solid) = handle;
  }
  // Without holes the solid itself is the boundary and no group is made. An empty list of loops
  // adds nothing and still gives Ok, which is why createAssocRegionElement tests the agenda
  // afterwards.
  if (holes.empty()) {
    if (solid.IsValid()) boundary.push_back(solid);
    return Status::Ok;
  }
  // The new agenda entry is what the call fills in. It stays there after a failure, so the agenda
  // must not be used then.
  const DgnLibraryStatus status = GroupedHoleHandler::CreateGroupedHoleElement(boundary.emplace_back(), solid, holes);
  return failed(status) ? Status::DgnLibraryFailed : Status::Ok;
}

// Children go behind what the loops have added. One that cannot be built, or that the region does
// not accept as a boundary, is skipped without a status.
void addRegionChildren(const MsCell& cell, DgnModelRef& model, ElementAgenda& boundary) {
  for (std::size_t i = 0; i < cell.getChildCount(); ++i) {
    EditElementHandle handle;
    if (buildBoundary(*cell.getChild(i), model, handle) &&
        AssocRegionCellHeaderHandler::IsValidRegionBoundaryType(handle)) {
      boundary.push_back(handle);
    }
  }
}

// None unless all are in the file: those in the same definition are not, yet.
std::vector<dependencyRoot> buildRegionRoots(const std::vector<std::uint64_t>& ids) {
  const MsDatabase* file = currentV8Database();
  std::vector<dependencyRoot> roots;
  for (const std::uint64_t id : ids) {
    const std::uint64_t written = file ? file->findMappedId(id) : 0;
    // One id that has no written counterpart empties the whole result, so a region never follows
    // just a part of its elements. With ids 5, 6 and 7 and only 6 unmapped, the roots are empty
    // and not two.
    if (written == 0) return {};
    roots.push_back({written});
  }
  return roots;
}

}  // namespace

// ---- To hatches.

bool MsCell::getGroupedHoleFill(const MsAreaFill*& fill) const {
  // True when the children are one filled solid with its holes, or nothing but nested groups of
  // that kind. The fill comes out through the parameter, which can also be set when the answer is
  // false; toDwgHatches uses it in either case.
  if (!isGraphic() || !isHole()) return false;
  std::size_t groups = 0, holes = 0;
  bool lastSolidIsFilled = false;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsGrElement* child = MsGrElement::cast(getChild(i));
    if (!child || !child->isGraphic()) continue;
    if (!child->isHole()) {
      // Any fill counts here, even a mere pattern, while the parameter takes only a solid fill or
      // a gradient. So the cell can pass as a group and still give no fill.
      lastSolidIsFilled = child->getAreaFill() != nullptr;
      if (coversArea(child->getAreaFill())) fill = child->getAreaFill();
    } else if (const MsAreaFill* inner = nullptr; cast(child) && cast(child)->getGroupedHoleFill(inner)) {
      // A nested hole cell is a group only if it passes this same test; one that fails counts as a
      // plain hole below, and its fill is dropped.
      ++groups;
      if (inner) fill = inner;
    } else {
      ++holes;
    }
  }
  // A filled solid with three holes has 4 - 0 - 3 = 1 child left over and passes. A child that is
  // not graphic was skipped above but is still in the count, so it makes the left-over 2 and the
  // test fails.
  return (lastSolidIsFilled && getChildCount() - groups - holes == 1) || groups == getChildCount();
}

// A solid that has only a pattern gives the cell no fill: it shows as a block then.
bool MsCell::isFilled() const {
  const MsAreaFill* own = getAreaFill();
  const MsAreaFill* ofSolid = nullptr;
  return coversArea(own) || (own && own->hasPattern) || (getGroupedHoleFill(ofSolid) && ofSolid);
}

// Only a pattern shows between open curves.
bool MsCell::boundsFill(const MsElement& component) const {
  // The fill is that of this cell at every depth, since the recursion below changes the component
  // and not the cell. A line in a nested cell is therefore judged by the pattern of the outermost
  // one.
  const MsAreaFill* own = getAreaFill();
  if (isOpenCurve(component)) return own && own->hasPattern;
  if (component.getType() != dgntype::kCell) return isClosedCurve(component) || component.getType() == dgntype::kMLine;
  // One child that cannot bound the fill rules out its whole cell; an empty cell passes.
  for (std::size_t i = 0; i < component.getChildCount(); ++i) {
    if (!boundsFill(*component.getChild(i))) return false;
  }
  return true;
}

bool MsCell::findFillPlane(MsFillPlace& place) const {
  // True does not promise a plane: for a flat cell or one with multilines the place is left as it
  // was. A caller that needs the plane of the whole cell must test for multilines first, as
  // toDwgHatches does.
  return !is3d() || holdsMultiline(*this) || computeFillPlane(*this, place.normal, place.elevation);
}

// Settles the fill first, then lets the children make their hatches, and last makes the one of
// this cell. The ids of them all are collected in the same array.
Status MsCell::toDwgHatches(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  const MsAreaFill* ofSolid = nullptr;
  const bool isGroupedHole = getGroupedHoleFill(ofSolid);
  // This return comes before the loop, so nested cells in a cell without any fill are not visited
  // from here either.
  if (!getAreaFill() && !ofSolid) return Status::Ok;
  // A copy, because the fill of the solid is merged into it below and the element must keep its
  // own.
  MsAreaFill fill = getAreaFill() ? *getAreaFill() : MsAreaFill();
  // A pattern of the cell wins over the fill of its solid. What getGroupedHoleFill hands out is
  // either solid or has a gradient, so the second branch can count on the gradient.
  if (ofSolid && !fill.hasPattern) {
    if (ofSolid->isSolid) {
      fill.isSolid = true, fill.fillColor = ofSolid->fillColor;
    } else {
      fill.hasGradient = true, fill.gradient = ofSolid->gradient;
    }
  }

  for (std::size_t i = 0; i < getChildCount(); ++i) {
    MsGrElement* child = MsGrElement::cast(getChild(i));
    // Multilines get the merged fill of this cell, also within a solid with holes, and so must
    // come before the test that skips the other children of such a group.
    if (const auto* mline = dynamic_cast<const MsMLine*>(child)) {
      if (Status status = mline->toDwgFillHatches(target, ids, fill); failed(status)) return status;
    }
    // The children of a solid with holes are the outlines of this one fill. Hatches of their own
    // would cover the holes.
    if (!child || isGroupedHole) continue;
    Status status = Status::Ok;
    if (MsCell* nested = cast(child)) {
      status = nested->toDwgHatches(target, ids);
    } else if (child->getType() == dgntype::kComplexShape && child->getAreaFill()) {
      status = createElementFillHatches(*child, target, ids);
    }
    if (failed(status)) return status;
  }

  MsFillPlace place;
  // Multilines have had their hatches in the loop above. Where no plane is found the cell gets no
  // hatch of its own, and the conversion goes on.
  if (holdsMultiline(*this) || !findFillPlane(place)) return Status::Ok;
  place.origin = convertPointDgn2Dwg(range().lowPoint());
  // A hatch is tied to one outline at most. A region with two roots, or with holes, is still
  // hatched from its loops but no longer follows anything, and that is reported.
  if (isAssociativeRegion() && !followsOneOutline()) recordLoss(MsLoss::HatchTie);
  // In the block of a cell the boundary has been moved already, and the hatch is yet to be.
  const KyDbObjectId boundary = findDwgBoundary(target.objectId(), *file);
  if (!boundary.isNull() && !file->hasCellForBlock(target.objectId())) place.boundary.append(boundary);
  return createFillHatches(target, ids, fill, place);
}

// The outline of what it follows takes the place of all loops, so a region with holes cannot.
bool MsCell::followsOneOutline() const { return m_region && m_region->roots.size() == 1 && !holdsHoles(*this); }

// It must lie in the block of the hatch, since any other has coordinates of its own.
KyDbObjectId MsCell::findDwgBoundary(KyDbObjectId block, const MsDatabase& file) const {
  KyDbObjectIdArray made;
  if (!followsOneOutline()) return {};
  // The followed element must have become exactly one entity. If it was split into several, none
  // of them is the whole outline.
  if (!file.findDwgIdsForElement(file.findDependencyTarget(m_region->roots[0]), made) || made.length() != 1) return {};
  const KyDbOpened<KyDbEntity> entity(made[0], OpenMode::Read);
  // Null tells the callers to keep the loops that the hatch has of its own.
  return entity && entity->ownerId() == block && !KyDbBlockReference::cast(entity.get()) ? made[0] : KyDbObjectId();
}

// ---- A boundary that is converted after its region.

bool MsCell::dependenciesResolvable() {
  // False asks for a later try: some followed element has no entity yet, here or in a nested cell.
  // Without a file there is nothing to look up, so nothing is waited for.
  if (!MsGrElement::dependenciesResolvable()) return false;
  const MsDatabase* file = currentV8Database();
  if (!file) return true;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    if (MsCell* nested = cast(getChild(i)); nested && !nested->dependenciesResolvable()) return false;
  }
  return !m_region || std::ranges::all_of(m_region->roots, [&](std::uint64_t root) {
    KyDbObjectId made;
    return file->findDwgIdForElement(file->findDependencyTarget(root), made);
  });
}

// Ties a hatch that toDwgHatches had to make from its own loops because the boundary had no entity
// then. Whatever stands in the way before the loops are changed leaves an untied hatch and gives
// Ok.
Status MsCell::postProcessDependencies() {
  if (Status status = MsGrElement::postProcessDependencies(); failed(status) || !getAreaFill()) return status;
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  KyDbObjectId hatchId;
  if (!isAssociativeRegion() || !file->findDwgIdForElement(getElementId(), hatchId)) return Status::Ok;
  const KyDbOpened<KyDbHatch> hatch(hatchId, OpenMode::Write);
  KyDbObjectIdArray followed;
  // A hatch that already follows something was tied when it was made, and must not get the outline
  // a second time.
  if (!hatch || failed(hatch->getAssocObjIds(followed)) || !followed.isEmpty()) return Status::Ok;
  const KyDbObjectId boundaryId = findDwgBoundary(hatch->ownerId(), *file);
  const int ownLoops = hatch->numLoops();
  if (boundaryId.isNull() || (ownLoops != 0 && hatch->loopTypeAt(0) & hatchloop::kNotClosed)) return Status::Ok;

  followed.append(boundaryId);
  if (failed(hatch->setAssociative(true))) return Status::Ok;
  // The new loop is added before the old ones go, so a refusal leaves the hatch with its own
  // loops, and only the associative flag has to be taken back.
  if (failed(hatch->appendLoop(hatchloop::kExternal, followed))) return hatch->setAssociative(false);
  // The new loop stands last, so removing index 0 once for each old loop leaves just that one: a,
  // b, new becomes b, new and then new.
  for (int i = 0; i < ownLoops; ++i) {
    if (Status status = hatch->removeLoopAt(0); failed(status)) return status;
  }
  // The reactor is the other half of the tie: through it the hatch is told when its boundary
  // changes.
  const KyDbOpened<KyDbObject> boundary(boundaryId, OpenMode::Write);
  return boundary ? boundary->addReactorId(hatchId) : boundary.status();
}

// ---- To a file.

Status MsCell::resolveDependencies() {
  // The way back from a drawing: the entities that the hatch follows are turned into element ids,
  // which buildRegionRoots later maps to the ids in the file.
  if (Status status = MsGrElement::resolveDependencies(); failed(status) || !m_region) return status;
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  KyDbObjectId hatchId;
  if (!file->findDwgIdForElement(getElementId(), hatchId)) return Status::Ok;
  const KyDbOpened<KyDbHatch> hatch(hatchId, OpenMode::Read);
  if (!hatch || !followsOutline(*hatch)) return Status::Ok;
  KyDbObjectIdArray followed;
  if (Status status = hatch->getAssocObjIds(followed); failed(status)) return status;
  std::vector<std::uint64_t> roots;
  for (const KyDbObjectId id : followed) {
    // The ids are gathered in a local list, so an entity without an element leaves the roots of
    // the region untouched.
    if (!file->findElementIdForDwgId(id, roots.emplace_back())) return Status::Ok;  // it cannot follow a part
  }
  m_region->roots = std::move(roots);
  return Status::Ok;
}

// The same test that decides in createAssocRegionElement whether the region will be associative. A
// region without any roots fails it too.
bool MsCell::findsBoundaries() const { return m_region && !buildRegionRoots(m_region->roots).empty(); }

// Needs a region: m_region is used without a test. The loops come first and the children behind
// them, and a failure among the loops ends it all.
Status MsCell::createAssocRegionElement(EditElementHandle& handle, DgnModelRef& model) {
  // The hatch could have been on layer "0" of a block, whose owner gave its level to the region.
  for (const auto& loop : m_region->boundaries) setLevelOfTree(*loop, getLevelId());
  for (std::size_t i = 0; i < getChildCount(); ++i) setLevelOfTree(*getChild(i), getLevelId());
  ElementAgenda boundary;
  if (Status status = addRegionBoundaries(m_region->boundaries, model, boundary); failed(status)) return status;
  addRegionChildren(*this, model, boundary);
  if (boundary.empty()) return Status::DgnLibraryFailed;

  const std::vector<dependencyRoot> roots = buildRegionRoots(m_region->roots);
  // A component can be written before the elements it follows, which then have no id to refer to.
  // The region is made all the same, but without its tie.
  if (isComponent() && isAssociativeRegion() && roots.empty()) recordLoss(MsLoss::HatchTie);
  RegionParams params;
  params.SetAssociative(!roots.empty());
  params.SetInvisibleBoundary(true);
  params.SetFloodParams(getOrCreateAreaFill().islandStyle, 1.0);
  const KyGePoint3d anySeed;  // a flooded region needs one
  // The span only points at the seed, so that must be a named variable that lives until the call
  // below.
  const std::span<const KyGePoint3d> seeds = getSeedPoints().empty() ? std::span(&anySeed, 1) : getSeedPoints();
  const DgnLibraryStatus status =
      AssocRegionCellHeaderHandler::CreateAssocRegionElement(handle, boundary, roots, seeds, params);
  return failed(status) || !handle.IsValid() ? Status::DgnLibraryFailed : Status::Ok;
}
