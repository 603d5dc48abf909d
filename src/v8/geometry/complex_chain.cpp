/*
 * Turns complex chains into drawing objects, and passes their ends, hatch edges and strokes on
 * from their components. toDwgEntity tries a sole component by itself, then a block reference,
 * then one polyline. It makes no object when the import option asks for separate parts or when no
 * plane is found for the polyline, and appendToDwg tests the same two conditions before it
 * converts the components one by one.
 */
#include "v8/geometry/complex_chain.h"

#include "common/fills/hatch_loop.h"
#include "core/session/options.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"

// Searches through other complex elements too, so a chain inside a shape inside this chain counts.
// Null children are skipped.
bool needsChainSplit(const MsElement& chain) {
  for (std::size_t i = 0; i < chain.getChildCount(); ++i) {
    const MsElement* child = chain.getChild(i);
    if (!child) continue;
    if (child->getType() == dgntype::kComplexChain || (child->isComplexHeader() && needsChainSplit(*child)))
      return true;
  }
  return false;
}

Status MsComplexChain::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  object.reset();
  if (isEmpty() || getChainImportOption()) return Status::Ok;
  // The object is then made by the component's own toDwgEntity, without a polyline or block around
  // it.
  if (const MsPathElement* only = getChildCount() == 1 ? cast(getChild(0)) : nullptr) {
    // Only a polyline shows the widths of a line or an arc.
    const bool needsPolyline = only->fitsPolyline() && only->getType() != dgntype::kCurve && hasWidths();
    if (only->standsForChain() && !only->isInvisible() && !needsPolyline) return getChild(0)->toDwgEntity(object);
  }
  if (needsBlock()) {
    KyDbObjectId block;
    if (Status status = createComplexBlock(L"DGN_COMPLEXCHAIN", block); failed(status)) return status;
    return complete(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block), object);
  }
  const std::optional<Plane> plane = findPlane();
  if (!plane) return Status::Ok;
  std::unique_ptr<KyDbPolyline> polyline;
  if (Status status = buildPolylineEntity(*plane, polyline); failed(status)) return status;
  return complete(std::move(polyline), object);
}

Status MsComplexChain::finishDwgObject(KyDbObject& object) {
  if (Status status = MsGrElement::finishDwgObject(object); failed(status)) return status;
  // Comes last, so nothing is recorded for an object that the base class failed to finish.
  recordComponents(object);
  return Status::Ok;
}

Status MsComplexChain::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  return getChainImportOption() || !findPlane() ? convertSeparately(target, ids) : Status::Ok;
}

bool MsComplexChain::getStartPoint(KyGePoint3d& point) const {
  const MsGrElement* first = getChildCount() > 0 ? MsGrElement::cast(getChild(0)) : nullptr;
  return first && first->getStartPoint(point);
}

bool MsComplexChain::getEndPoint(KyGePoint3d& point) const {
  const MsGrElement* last = getChildCount() > 0 ? MsGrElement::cast(getChild(getChildCount() - 1)) : nullptr;
  return last && last->getEndPoint(point);
}

Status MsComplexChain::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop&) const {
  MsHatchLoop loop;
  int type = loopType();
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    // For component 0 this compares the end of the last with the start of the first, so a chain of
    // touching lines that does not return to its start is marked too. Gaps are not bridged here.
    if (getComponentGap(*this, i)) type = hatchloop::kNotClosed;
    if (Status status = getChild(i)->getHatchLoopCurves(hatch, loop); failed(status)) return status;
  }
  return loop.isEmpty() ? Status::Ok : hatch.appendLoop(type, loop.curves(), loop.edgeTypes());
}

void MsComplexChain::strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                                      double elevation) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) getChild(i)->strokeToSegments(segments, normal, elevation);
}
