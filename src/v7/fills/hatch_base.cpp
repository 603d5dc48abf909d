/*
 * Turns the fill of a V7 element into a host hatch, while the subclass supplies normal, pattern
 * and order against the outline. toDwgHatch appends an empty hatch to the target, has buildHatch
 * give it plane, pattern and boundary, and erases it when no usable loops come out. The ids passed
 * in are the entities that the owner has become: they serve as boundary, and the new hatch joins
 * them.
 */
#include "v7/fills/hatch_base.h"

#include "common/fills/hatch_setup.h"
#include "common/images/masks.h"
#include "core/values/units.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/element/graphic_element.h"
#include "v7/file/database.h"
#include "v7/fills/hatch_loops.h"

Status MsV7HatchBase::toDwgHatch(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids, const KyGePoint3d& reference) {
  if (!m_owner) return Status::NothingMade;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  KyGeVector3d normal = KyGeVector3d::kUnitZ;
  // Without a normal there is no plane to fill, which counts as success with nothing made.
  if (!getHatchNormal(normal)) return Status::Ok;

  auto made = std::make_unique<KyDbHatch>();
  if (Status status = made->setLayer(getOutline().getDwgLayer(*file)); failed(status)) return status;
  KyDbOpened<KyDbHatch> hatch = appendCountedEntityWithId(&target, std::move(made));
  if (!hatch) return hatch.status();
  if (Status status = buildHatch(*hatch, normal, reference, ids); failed(status)) {
    (void)hatch->erase();  // half of one would only be in the way
    return status;
  }

  (void)hatch->evaluateHatch();  // its loops tell what came out
  // A hatch dropped here is no failure: the result is that of erasing it, and ids stays unchanged.
  if (hatch->numLoops() <= 0 || hasOpenLoop(*hatch)) return hatch->erase();
  KyDbObjectId id = hatch->objectId();
  const bool isHatch = m_owner->getType() == v7::type::kCell;  // of an export; earlier ones had black in that colour
  if (isMask() && !isHatch) {
    if (Status status = replaceByMask(*hatch, target, id); failed(status)) return status;
  }
  // The front of the list is for hatches that go below the outline, the end for those that go
  // above.
  ids.insertAt(goesBelowOutline() ? 0 : ids.length(), id);
  file->addObjectIdForElement(m_owner, id);
  return Status::Ok;
}

// The header of a grouped hole can lie on no level.
const MsV7GrElement& MsV7HatchBase::getOutline() const {
  // Falls back to the owner when the first child is no graphic element.
  const MsV7GrElement* first = m_owner->isGroupedHoleCell() ? MsV7GrElement::cast(m_owner->getChild(0)) : nullptr;
  return first ? *first : *m_owner;
}

Status MsV7HatchBase::buildHatch(KyDbHatch& hatch, const KyGeVector3d& normal, const KyGePoint3d& reference,
                                 const KyDbObjectIdArray& made) const {
  if (Status status = hatch.setNormal(normal); failed(status)) return status;
  // The distance of the hatch plane from the origin along the normal, which must therefore be set
  // first. With normal (0, 0, 1) and a converted reference of (5, 7, 2) it is 2.
  const double elevation = hatch.normal().dotProduct(convertPointDgn2Dwg(reference).toVector());
  if (Status status = hatch.setElevation(elevation); failed(status)) return status;
  if (Status status = fillHatch(hatch, reference); failed(status)) return status;
  return addBoundary(hatch, made);
}

// The entities that the owner has become, so that the hatch follows when they are changed; or else the owner's
// geometry.
Status MsV7HatchBase::addBoundary(KyDbHatch& hatch, const KyDbObjectIdArray& made) const {
  if (Status status = hatch.setAssociative(true); failed(status)) return status;
  // A mask always takes its loops from the owner's geometry. For other fills that is the way out
  // when the entities cannot form a boundary, and the associative flag is then taken back.
  if (!isMask() && associateBoundary(hatch, made)) return Status::Ok;
  if (Status status = hatch.setAssociative(false); failed(status)) return status;
  MsV7HatchLoops loops;
  if (Status status = collectLoops(loops, hatch); failed(status)) return status;
  for (const MsV7HatchLoop& loop : loops) {
    if (Status status = hatch.appendLoop(loop.type(), loop.curves(), loop.edgeTypes()); failed(status)) return status;
  }
  return Status::Ok;
}

bool MsV7HatchBase::associateBoundary(KyDbHatch& hatch, KyDbObjectIdArray made) {
  // An element with several fills has its earlier hatches in the list already, and these are no
  // boundary. The list is a copy, so the caller's keeps them.
  std::erase_if(made.items(), [](KyDbObjectId id) { return KyDbOpened<KyDbHatch>(id, OpenMode::Read).get(); });
  if (failed(hatch.appendLoop(hatchloop::kDefault, made))) return false;
  followBoundaryObjects(hatch);
  return true;
}

Status MsV7HatchBase::collectLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  return m_owner->collectHatchLoops(loops, hatch);
}
