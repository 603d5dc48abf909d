// What complex chains and shapes ask of their components, and how they are made of a polyline.
#include "v8/geometry/complex_element.h"

#include "common/curves/components.h"
#include "common/fills/boundaries.h"
#include "common/fills/hatch_loop.h"
#include "core/values/tolerance.h"
#include "platform/dgn/element/curves.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "v8/element/factories.h"
#include "v8/geometry/arc.h"
#include "v8/geometry/line.h"
#include "v8/geometry/line_string.h"

namespace {

// Components are apart when the file can tell it, however far from its origin they lie, and the drawing too.
bool areApart(const KyGePoint3d& a, const KyGePoint3d& b) {
  // The tolerance grows with the distance from the origin, where doubles get coarser: at a length
  // of 1e15 it is 4 UORs. The largest difference along one axis is measured, not the distance.
  constexpr double kRounding = 4e-15;
  const double width = std::max({std::abs(a.x - b.x), std::abs(a.y - b.y), std::abs(a.z - b.z)});
  return width > std::max(kTiny, kRounding * a.toVector().length()) && convertLengthDgn2Dwg(width) >= kTiny;
}

}  // namespace

std::optional<MsComponentGap> getComponentGap(const MsElement& element, std::size_t component) {
  const std::size_t count = element.getChildCount();
  if (component >= count) return std::nullopt;
  // Component 0 is preceded by the last one, so its gap is the one that closes the ring. A lone
  // component is compared with itself, end against start. An empty result can also mean that an
  // end point could not be had.
  const MsGrElement* before = MsGrElement::cast(element.getChild(component == 0 ? count - 1 : component - 1));
  const MsGrElement* behind = MsGrElement::cast(element.getChild(component));
  MsComponentGap gap;
  if (!before || !behind || !before->getEndPoint(gap.start) || !behind->getStartPoint(gap.end)) return std::nullopt;
  return areApart(gap.start, gap.end) ? std::optional(gap) : std::nullopt;
}

bool componentGapSegment(const MsGrElement& element, std::size_t component, const KyGeVector3d& normal,
                         KyGeLineSeg2d& segment) {
  const std::optional<MsComponentGap> gap = getComponentGap(element, component);
  return gap && succeeded(createGapEdge(gap->start, gap->end, element.is3d(), normal, segment));
}

// A null child ends the search with false, but the points found before it stay in the list. Nested
// elements are searched with the same list.
bool collectComponentPoints(const MsElement& element, std::vector<KyGePoint3d>& points) {
  for (std::size_t i = 0; i < element.getChildCount(); ++i) {
    const MsElement* child = element.getChild(i);
    if (!child) return false;
    if (v8::is(child->getType(), MsElementTrait::HasComponents)) {
      if (!collectComponentPoints(*child, points)) return false;
      continue;
    }
    const MsPathElement* path = MsPathElement::cast(child);
    // A point string, or a child that is no path, ends the search at this level and still counts
    // as success.
    if (!path || child->getType() == dgntype::kPointString) return true;
    path->appendPlanePoints(points);
  }
  return !points.empty();
}

Status MsComplexElement::appendEdges(KyDbHatch& hatch, MsHatchLoop& loop) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    // The gap before component 0 lies between the last and the first, so it is filled only when
    // the element is closed. The segment has to go in before the component to keep the loop in
    // order.
    const bool hasBefore = i > 0 || isClosed();
    if (KyGeLineSeg2d gap; hasBefore && componentGapSegment(*this, i, hatch.normal(), gap)) {
      loop.appendSegment(gap.startPoint(), gap.endPoint());
    }
    const MsElement& component = *getChild(i);
    // A nested chain adds its edges to this same loop. Its getHatchLoopCurves would append a
    // separate loop to the hatch instead.
    const Status status = component.getType() == dgntype::kComplexChain
                              ? static_cast<const MsComplexElement&>(component).appendEdges(hatch, loop)
                              : component.getHatchLoopCurves(hatch, loop);
    if (failed(status)) return status;
  }
  return Status::Ok;
}

void MsComplexElement::appendPlanePoints(std::vector<KyGePoint3d>& points) const {
  (void)collectComponentPoints(*this, points);  // what was found counts
}

std::unique_ptr<MsPathElement> createComponent(const MsComponent& component, bool is3d) {
  switch (component.kind) {
    case MsComponent::Kind::Arc: {
      auto arc = std::make_unique<MsArc>(is3d);
      arc->setGeometry(component.arc);
      return arc;
    }
    case MsComponent::Kind::Line: {
      auto line = std::make_unique<MsLine>(is3d);
      // A line keeps just the first and last point, so the component must have at least one.
      line->setStartPoint(component.points.front());
      line->setEndPoint(component.points.back());
      return line;
    }
    case MsComponent::Kind::LineString: {
      auto lineString = std::make_unique<MsLineString>(is3d);
      lineString->setPoints(component.points);
      return lineString;
    }
    default:
      return nullptr;
  }
}

Status MsComplexElement::convertPolylineComponentsDwg2Dgn(const MsPolylineOutline& outline, const KyDbEntity* source) {
  // Flat elements get no thickness. In 3D two values are kept: the one as read for arcs, and the
  // one adjusted by the normal for this element and its other parts.
  const double thickness = is3d() ? outline.thickness : 0.0, upward = upwardThickness(thickness, outline.normal);
  setDgnThickness(upward);
  if (outline.evenWidth > 0.0) setDgnWidths({outline.evenWidth, outline.evenWidth});
  if (outline.hasPlinegen) setDashesRunOn();

  // The vertex limit is passed along so that a long run is cut into several line strings instead
  // of one that a file could not hold.
  for (const MsComponent& component : cutIntoComponents(outline, {is3d(), isClosed(), kMaxDgnVertices})) {
    std::unique_ptr<MsPathElement> part = createComponent(component, is3d());
    if (bool handled; source) {
      // Calls the base version on purpose, for the general properties alone. The part's own
      // override would look for its own kind of entity: that of an arc passes over a polyline
      // without reading anything.
      if (Status status = part->MsGrElement::fromDwgEntity(source, handled); failed(status)) return status;
    } else {
      part->takeLooks(*this);
    }
    // Widths and thickness are set after the general properties, so that the component's own
    // values stand, and before getRange, which counts the thickness in.
    if (component.widths) part->setDgnWidths(*component.widths);
    part->setDgnThickness(component.kind == MsComponent::Kind::Arc ? thickness : upward);  // an arc has a side
    part->getRange();
    addChild(std::move(part));
  }
  return Status::Ok;
}

Status MsComplexElement::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  // The status for a null object depends on the kind: MissingObject for a closed element,
  // InvalidInput for an open one.
  if (!object) return isClosed() ? Status::MissingObject : Status::InvalidInput;
  const KyDbEntity* polyline = KyDbPolyline::cast(object);
  if (!polyline) polyline = KyDbVertexPolyline::cast(object);
  if (!polyline) return Status::Ok;

  MsPolylineOutline outline;
  if (Status status = outline.read(*polyline); failed(status)) return status;
  // Set between reading and cutting, because the cutting goes by the outline.
  if (KyDb3dPolyline::cast(polyline)) outline.isOnlyLines = true;
  // An outline that gives no components returns Ok with handled still false.
  if (Status status = convertPolylineComponentsDwg2Dgn(outline, polyline); failed(status) || getChildCount() == 0)
    return status;
  // The count and the range both need the components, so they come after the conversion.
  if (isClosed()) expectComponents(getComponentCount());
  getRange();
  return MsGrElement::fromDwgEntity(object, handled);
}

Status MsComplexElement::createElement(EditElementHandle& handle, DgnModelRef& model) {
  // Makes the header alone, as a shape or a chain depending on isClosed(). The components are not
  // passed in. The handle is tested too, since success without a valid element is of no use to the
  // caller.
  const DgnLibraryStatus made = ChainHeaderHandler::CreateChainHeaderElement(handle, isClosed(), is3d(), &model);
  return failed(made) || !handle.IsValid() ? Status::DgnLibraryFailed : Status::Ok;
}
