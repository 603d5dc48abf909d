/*
 * Converts between whole ellipses and the host's circles and ellipses, and gives their outline to
 * hatches. The geometry itself is kept by the base class; the methods here read it through
 * geometry() and pass it to shared helpers. An ellipse without usable geometry is left out without
 * an error.
 */
#include "v7/geometry/ellipse.h"

#include "v7/fills/hatch_loops.h"
#include "v7/geometry/coordinates.h"

template <class Point>
std::uint32_t MsV7Ellipse<Point>::estimateWords() const {
  const bool is3D = kAxes<Point> == 3;
  return MsV7GrElement::estimateWords() + (is3D ? 28 : 18) + this->wordListLinkageWords(is3D ? 4 : 1, false);
}

// Other entities return Ok with handled false. The cast to KyDbRoundCurve relies on that test, and
// the range on the geometry set just before it.
template <class Point>
Status MsV7Ellipse<Point>::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  if (!KyDbCircle::cast(object) && !KyDbEllipse::cast(object)) return Status::Ok;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;

  this->setGeometry(readDwgEllipse(static_cast<const KyDbRoundCurve&>(*object), kAxes<Point> == 3));
  this->computeRange();
  return Status::Ok;
}

// The outline is made even when it is not shown, since a null one tells that there is nothing to
// draw, hatches included. A shown outline is posted before the hatches, and a failure there ends
// the call.
template <class Point>
Status MsV7Ellipse<Point>::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  std::unique_ptr<KyDbEntity> outline = createDwgEllipse(this->geometry());
  if (!outline) return Status::Ok;
  const Status status = this->showsOutline() ? this->postDwgEntity(std::move(outline), target, ids) : Status::Ok;
  if (failed(status)) return status;
  return this->createDwgHatches(target, ids, inSpace(m_origin));
}

template <class Point>
bool MsV7Ellipse<Point>::getNormal(KyGeVector3d& normal) const {
  normal = m_orientation.toDesign(KyGeVector3d::kUnitZ);
  return true;
}

template <class Point>
Status MsV7Ellipse<Point>::collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  return appendAsLoop(*this, hatch, loops);
}

// Without radii the loop stays empty and the status is Ok. The loop is only touched once the edge
// has been made.
template <class Point>
Status MsV7Ellipse<Point>::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  const MsArcGeometry geometry = this->geometry();
  if (!geometry.hasRadii()) return Status::Ok;
  HatchEdge edge;
  if (Status status = createEllipseEdge(geometry, hatch, edge); failed(status)) return status;
  loop.appendCurve(hatchloop::kDefault, std::move(edge.curve), edge.type);
  return Status::Ok;
}

// A hexagon.
template <class Point>
void MsV7Ellipse<Point>::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                             double) const {
  appendArcPieces(pieces, this->geometry(), 6, normal);
}

template class MsV7Ellipse<KyGePoint2d>;
template class MsV7Ellipse<KyGePoint3d>;
