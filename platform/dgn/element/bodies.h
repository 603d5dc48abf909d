// What the library's sources know of each other's element bodies, and the part of an element that most lack.
#pragma once

#include "platform/dgn/element/area_fill.h"
#include "platform/dgn/element/body.h"
#include "platform/dgn/element/links.h"
#include "platform/dgn/element/properties.h"
#include "platform/host/runtime/ky_string.h"

namespace dgnelement {
enum Type : std::uint16_t {
  kCell = 2,
  kLine = 3,
  kLineString = 4,
  kShape = 6,
  kTextNode = 7,
  kCurve = 11,
  kChain = 12,
  kComplexShape = 14,
  kEllipse = 15,
  kArc = 16,
  kText = 17,
  kPointString = 22,
  kSpline = 27,
  kDimension = 33,
  kSharedCellDef = 34,
  kSharedCell = 35,
  kMultiline = 36,
  kTag = 37,
  kStoreComponent = 38,
  kTagSet = 39,
  kRaster = 94,
};
}  // namespace dgnelement

struct DgnElementExtras : Pooled {
  std::vector<ElementRefPtr> children;
  std::vector<std::uint8_t> linkages;
  std::optional<double> thickness;
  std::optional<std::uint32_t> solidFill;
  // At most one each: vectors, so that they take no room until they are there.
  std::vector<LineStyleParams> lineStyleParams;
  std::vector<GradientSymb> gradient;
  std::vector<PatternParams> pattern;
  std::vector<DgnLink> links;
  DGN_FIELDS(children, linkages, thickness, solidFill, lineStyleParams, gradient, pattern, links)
};

// Empty bodies, to be loaded.
std::unique_ptr<DgnElementBody> makeDgnBody(DgnBodyKind kind);  // null for a kind that is none
std::unique_ptr<DgnElementBody> makePointsBody();
std::unique_ptr<DgnElementBody> makeArcBody();
std::unique_ptr<DgnElementBody> makeSplineBody();
std::unique_ptr<DgnElementBody> makeInterpolationBody();
std::unique_ptr<DgnElementBody> makeCellBody();
std::unique_ptr<DgnElementBody> makeTagBody();
std::unique_ptr<DgnElementBody> makeTagSetBody();
std::unique_ptr<DgnElementBody> makeTextBody();
std::unique_ptr<DgnElementBody> makeMultilineBody();
std::unique_ptr<DgnElementBody> makeDimensionBody();
std::unique_ptr<DgnElementBody> makeRasterBody();

const Handler& cellHandlerOf(const ElementRefBase& cell);

template <class Kind>
const Kind theHandler{};

// The name under which the dictionary model finds an element; null for another kind of element.
const KyString* sharedCellDefName(const ElementRefBase& element);
const KyString* tagSetName(const ElementRefBase& element);

KyDbExtents storedRange(const ElementRefBase& element);
// Of the element and its children. False when the definition of a shared cell among them is not in the file.
bool updateRange(ElementRefBase& element, DgnFile& file);
bool addDefinitionToRange(const ElementRefBase& sharedCell, DgnFile& file, KyDbExtents& range);
