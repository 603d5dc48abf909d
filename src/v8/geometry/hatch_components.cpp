/*
 * Turns one loop of a host hatch into the components of a complex shape. A polyline loop is read
 * as an outline and converted in one go. Other loops are taken edge by edge: each is oriented,
 * described as a component and added to the shape as a child. The range of the shape is worked out
 * last, when its children are there.
 */
#include "v8/geometry/hatch_components.h"

#include "common/fills/hatch_edges.h"
#include "platform/host/entities/db_hatch.h"
#include "v8/geometry/bspline_curve.h"

namespace {

Status addPolylineLoop(MsComplexShape& shape, const KyDbHatch& hatch, int index) {
  MsPolylineOutline outline;
  if (Status status = readHatchPolylineLoop(hatch, index, outline); failed(status)) return status;
  return shape.convertPolylineComponentsDwg2Dgn(outline, nullptr);
}

Status addEdgeLoop(MsComplexShape& shape, const KyDbHatch& hatch, int index, bool& clockwise) {
  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  if (Status status = readHatchEdges(hatch, index, edges, types); failed(status)) return status;
  // Found before the first edge is converted, because the conversion turns the edges in place. For
  // a hatch without a gradient it stays false.
  clockwise = hatch.isGradient() && isHatchLoopClockwise(edges, types);
  for (int i = 0; i < edges.length(); ++i) {
    const Status status = convertHatchEdgeDwg2Dgn(shape, *edges[i], types[i], hatch, clockwise, false);
    if (failed(status)) return status;
  }
  return Status::Ok;
}

std::unique_ptr<MsPathElement> createEdgeComponent(const KyGeCurve2d& edge, MsComponent component, bool is3d) {
  // createComponent gives null for a spline, so that kind is built here from the edge itself. The
  // cast below relies on the kind matching the edge.
  if (component.kind != MsComponent::Kind::Spline) return createComponent(component, is3d);
  auto spline = std::make_unique<MsBSplineCurve>(is3d);
  spline->setShape(splineOfHatchEdge(static_cast<const KyGeNurbCurve2d&>(edge), std::move(component.points)));
  return spline;
}

}  // namespace

Status convertHatchLoopsDwg2Dgn(MsComplexShape& shape, const KyDbHatch& hatch, int index, bool& clockwise) {
  // Cleared first, so a polyline loop or a bad index reports false.
  clockwise = false;
  if (index < 0 || index >= hatch.numLoops()) return Status::InvalidInput;
  shape.setInvisible(true);
  const Status status = hatch.loopTypeAt(index) & hatchloop::kPolyline ? addPolylineLoop(shape, hatch, index)
                                                                       : addEdgeLoop(shape, hatch, index, clockwise);
  if (succeeded(status)) shape.getRange();
  return status;
}

Status convertHatchEdgeDwg2Dgn(MsGrElement& owner, KyGeCurve2d& edge, HatchEdgeType type, const KyDbHatch& hatch,
                               bool clockwise, bool invisible) {
  // Changes the caller's edge, and must come before the component is read from it.
  orientHatchEdge(edge, hatch, clockwise, owner.is3d());
  MsComponent component;
  if (Status status = componentOfHatchEdge(edge, type, hatch, owner.is3d(), component); failed(status)) return status;
  std::unique_ptr<MsPathElement> part = createEdgeComponent(edge, std::move(component), owner.is3d());
  if (!part) return Status::MissingObject;
  part->takeLooks(owner);
  // Set after the looks are taken over, so the argument decides and not the owner, which may
  // itself be invisible.
  part->setInvisible(invisible);
  part->getRange();
  // Comes last, so a failure on the way leaves the owner without a half-made child.
  owner.addChild(std::move(part));
  return Status::Ok;
}
