/*
 * Ties the type number of an element to the handler that answers for it, and a body kind to the
 * function that makes an empty body. GetHandler is the hub: handlerAs asks it for the handler and
 * casts that to the wanted interface. The static operations go straight to the element instead,
 * reading its type, its body or its children, so they give the same answer whichever handler they
 * are called through.
 */
#include "platform/dgn/element/handler.h"

#include "platform/dgn/element/bodies.h"
#include "platform/dgn/element/cells.h"
#include "platform/dgn/element/curves.h"
#include "platform/dgn/element/dimension.h"
#include "platform/dgn/element/multiline.h"
#include "platform/dgn/element/raster.h"
#include "platform/dgn/element/tags.h"

using namespace dgnelement;

// Neither switch has a default: the compiler names the kind that lacks its case.

std::unique_ptr<DgnElementBody> makeDgnBody(DgnBodyKind kind) {
  // None, like a value outside the enumeration, ends at the nullptr below.
  switch (kind) {
    case DgnBodyKind::Cell:
      return makeCellBody();
    case DgnBodyKind::Tag:
      return makeTagBody();
    case DgnBodyKind::TagSet:
      return makeTagSetBody();
    case DgnBodyKind::Text:
      return makeTextBody();
    case DgnBodyKind::Multiline:
      return makeMultilineBody();
    case DgnBodyKind::Dimension:
      return makeDimensionBody();
    case DgnBodyKind::Raster:
      return makeRasterBody();
    case DgnBodyKind::Points:
      return makePointsBody();
    case DgnBodyKind::Arc:
      return makeArcBody();
    case DgnBodyKind::Spline:
      return makeSplineBody();
    case DgnBodyKind::Interpolation:
      return makeInterpolationBody();
    case DgnBodyKind::None:
      break;
  }
  return nullptr;
}

// handlerAs remembers its answers by the address of the handler, so what is returned here must
// live on and never change its class. Only a cell is passed on with its element; for the others
// the type number decides. A type not listed gets the plain handler.
const Handler& ElementHandle::GetHandler() const {
  switch (static_cast<Type>(GetElementType())) {
    case kCell:
      return cellHandlerOf(*m_element);
    case kLine:
      return theHandler<LineHandler>;
    case kLineString:
      return theHandler<LineStringHandler>;
    case kShape:
      return theHandler<ShapeHandler>;
    case kTextNode:
    case kText:
      return theHandler<TextHandlerBase>;
    case kCurve:
      return theHandler<CurveHandler>;
    case kChain:
      return theHandler<ChainHeaderHandler>;
    case kComplexShape:
      return theHandler<ComplexShapeHandler>;
    case kEllipse:
      return theHandler<EllipseHandler>;
    case kArc:
      return theHandler<ArcHandler>;
    case kPointString:
      return theHandler<PointStringHandler>;
    case kSpline:
      return theHandler<BSplineCurveHandler>;
    case kDimension:
      return theHandler<DimensionHandler>;
    case kSharedCellDef:
      return theHandler<SharedCellDefHandler>;
    case kSharedCell:
      return theHandler<SharedCellHandler>;
    case kMultiline:
      return theHandler<MultilineHandler>;
    case kTag:
      return theHandler<TagElementHandler>;
    case kTagSet:
      return theHandler<TagSetHandler>;
    case kRaster:
      return theHandler<RasterFrameHandler>;
    case kStoreComponent:
      break;
  }
  return theHandler<Handler>;
}

// Goes by the type alone, so a cell without children yet counts too. createDgnElement relies on
// that to set kHasComponents on a new header.
bool Handler::ExposeChildren(const ElementHandle& handle) {
  const std::uint16_t type = handle.GetElementType();
  return type == kCell || type == kChain || type == kComplexShape || type == kSharedCellDef;
}

DgnLibraryStatus Handler::CreateElement(EditElementHandle& out, std::uint16_t type, bool is3d, DgnModelRef* model) {
  return createDgnElement(out, type, nullptr, is3d, model);
}

// The child is shared, not copied: later changes through its handle show in the parent. An element
// can't be its own child, since the walks that give ids and ranges would never end.
DgnLibraryStatus Handler::AddChildElement(EditElementHandle& header, EditElementHandle& child) {
  ElementRefBase* parent = header.GetDescriptor();
  if (!parent || !child.IsValid() || parent == child.GetDescriptor()) return DgnLibraryStatus::Refused;
  child.GetElementDataP()->flags |= DgnElementData::kComponent;
  parent->ensureExtras().children.push_back(child.GetDescriptor());
  return DgnLibraryStatus::Ok;
}

// The ranges follow when the header is added to a model.
DgnLibraryStatus Handler::AddChildComplete(EditElementHandle& header) { return refusedUnless(header.IsValid()); }

// Goes down through first children until one has a body: a chain without a body that starts with a
// line gives the line's origin. Without any body the result is a default point.
KyGePoint3d DisplayHandler::GetTransformOrigin(const ElementHandle& handle) {
  const ElementRefBase* element = handle.GetDescriptor();
  while (element && !element->body && !element->GetComponents().empty()) element = element->GetComponents()[0].get();
  return element && element->body ? element->body->transformOrigin() : KyGePoint3d();
}

// Unlike the origin, this isn't sought in the children.
rotMatrix DisplayHandler::GetOrientation(const ElementHandle& handle) {
  const ElementRefBase* element = handle.GetDescriptor();
  return element && element->body ? element->body->orientation() : rotMatrix();
}
