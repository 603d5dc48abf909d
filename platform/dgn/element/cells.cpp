/*
 * Builds and reads cells, shared cells, their definitions and the extra components of embedded
 * objects, which all share one body type. The element type and the kind in the body together tell
 * them apart, and cellHandlerOf picks the handler by that kind. Creators make a plain cell first,
 * add the children, and only then mark it and attach content. Shared cells are tied to their
 * definition by name alone, which is looked up in the file when it is needed.
 */
#include "platform/dgn/element/cells.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/element/bodies.h"
#include "platform/dgn/element/curves.h"
#include "platform/dgn/file/contents.h"

using namespace dgnelement;

namespace {

// A grouped hole has no kind of its own: it is Plain and known by its hole bit. The kind is
// archived with the body and also decides whether content follows it.
enum class CellKind : std::uint8_t { Plain, Brep, Signature, Note, Region, Ole };

// What regions and embedded objects hold besides.
struct CellContent {
  RegionParams region;
  std::vector<dependencyRoot> roots;
  std::vector<KyGePoint3d> seedPoints;
  DgnOleInfo oleInfo;
  std::vector<std::uint8_t> oleData;
  DGN_FIELDS(region, roots, seedPoints, oleInfo, oleData)
};

// Of cells, shared cells and definitions.
struct CellBody final : DgnElementBody {
  // bodyOf compares this with kind() before its static cast, so the two must agree.
  static constexpr DgnBodyKind kKind = DgnBodyKind::Cell;
  KyString name;
  KyString description;
  KyGePoint3d origin;
  rotMatrix matrix;
  CellKind cellKind = CellKind::Plain;
  bool scalesMultilines = false;
  scOverride overrides;
  std::shared_ptr<CellContent> content;  // of regions and embedded objects, and only of them

  // The factors are the lengths of the columns, and a mirrored matrix, whose triple product is
  // negative, gets its sign on z whichever axis was mirrored. Columns (-2,0,0), (0,3,0), (0,0,1)
  // give a product of -6 and so the scale (2, 3, -1).
  KyGeVector3d scale() const {
    const KyGeVector3d x = matrix.GetColumn(0), y = matrix.GetColumn(1), z = matrix.GetColumn(2);
    return {x.length(), y.length(), x.crossProduct(y).dotProduct(z) < 0.0 ? -z.length() : z.length()};
  }

  DgnBodyKind kind() const override { return kKind; }
  void archive(DgnArchive& io) override {
    // cellKind has to pass through the archive before the test below, because on loading the test
    // depends on the value just read.
    io(name, description, origin, matrix, cellKind, scalesMultilines, overrides);
    if (cellKind == CellKind::Region || cellKind == CellKind::Ole) io(content);
  }
  // Only the origin counts here; the extents of a shared cell's definition come from
  // addDefinitionToRange.
  void addToRange(KyDbExtents& range) const override { range.addPoint(origin); }
  KyGePoint3d transformOrigin() const override { return origin; }
  // Divides each column by its factor from scale(). Because a mirror sits in the sign of z, what
  // remains is free of mirroring: the example at scale() gives (-1,0,0), (0,1,0), (0,0,-1), whose
  // determinant is 1.
  rotMatrix orientation() const override {
    const KyGeVector3d factors = scale();
    const auto axis = [&](int column, double factor) {
      // A column of length zero can't be divided, so the matching column of a default matrix takes
      // its place.
      return factor != 0.0 ? matrix.GetColumn(column) / factor : rotMatrix().GetColumn(column);
    };
    return rotMatrix::FromColumns(axis(0, factors.x), axis(1, factors.y), axis(2, factors.z));
  }
};

// The element type is tested as well as the kind, because shared cells and definitions also have
// Plain bodies and store components have Ole ones. Without that test they would pass for cells.
CellBody* cellOfKind(const ElementHandle& handle, CellKind kind) {
  CellBody* body = bodyOf<CellBody>(handle);
  return body && body->cellKind == kind && handle.GetElementType() == kCell ? body : nullptr;
}

// Only a plain cell changes. One that already has another kind keeps it, and an element that is no
// cell is passed over silently.
void mark(EditElementHandle& cell, CellKind kind) {
  if (CellBody* body = cellOfKind(cell, CellKind::Plain)) body->cellKind = kind;
}

DgnLibraryStatus createCell(EditElementHandle& out, std::uint16_t type, const KyString& name, const KyGePoint3d& origin,
                            const rotMatrix& matrix, bool is3d, DgnModelRef* model) {
  auto body = std::make_unique<CellBody>();
  body->name = name;
  // A 2D cell drops the z of its origin, while the matrix is taken as it is.
  body->origin = {origin.x, origin.y, is3d ? origin.z : 0.0};
  body->matrix = matrix;
  return createDgnElement(out, type, std::move(body), is3d, model);
}

// A cell at the origin, in the model and dimension of its first child.
DgnLibraryStatus createCellOf(EditElementHandle& out, const KyString& name, std::span<EditElementHandle> children) {
  out = {};
  // All children are checked before anything is created, so a bad one leaves out empty. As out was
  // cleared just above, it must not be one of the children itself.
  if (children.empty() || !std::ranges::all_of(children, &ElementHandle::IsValid)) return DgnLibraryStatus::Refused;
  const ElementHandle& first = children.front();
  DgnLibraryStatus status = createCell(out, kCell, name, {}, {}, first.GetElementData()->is3d(), first.GetDgnModelP());
  for (EditElementHandle& child : children) {
    // After the first failure no further child is added, and that status is the one returned.
    if (succeeded(status)) status = Handler::AddChildElement(out, child);
  }
  return status;
}

// Expects a fresh plain cell. Kind and content must be set together, since readContent
// dereferences the content of any cell of the kind asked for, and archive passes it on only for
// Region and Ole.
void giveContent(EditElementHandle& cell, CellKind kind, CellContent content) {
  mark(cell, kind);
  bodyOf<CellBody>(cell)->content = std::make_shared<CellContent>(std::move(content));
}

// Copies one member of the content out. For an element of another kind the status is Refused and
// value stays unchanged.
template <class Value>
DgnLibraryStatus readContent(const ElementHandle& handle, CellKind kind, Value CellContent::*member, Value& value) {
  const CellBody* body = cellOfKind(handle, kind);
  if (body) value = (*body->content).*member;
  return refusedUnless(body);
}

constexpr std::size_t kMostStoreBytes = 130'870;  // of an object's bytes in one element

// What doesn't fit into the cell itself follows in components that are not drawn.
DgnLibraryStatus addStoreComponent(EditElementHandle& cell, std::span<const std::uint8_t> data) {
  auto body = std::make_unique<CellBody>();
  // The kind must be Ole although this is no cell: archive skips the content of a Plain body, and
  // the bytes would be lost on saving.
  body->cellKind = CellKind::Ole;
  body->content = std::make_shared<CellContent>();
  body->content->oleData.assign(data.begin(), data.end());
  EditElementHandle piece;
  const bool is3d = cell.GetElementData()->is3d();
  const DgnLibraryStatus status = createDgnElement(piece, kStoreComponent, std::move(body), is3d, cell.GetDgnModelP());
  if (failed(status)) return status;
  // createDgnElement makes graphic elements, so the flag is taken away again before the piece
  // joins the cell.
  piece.GetElementDataP()->flags &= ~DgnElementData::kGraphic;
  return Handler::AddChildElement(cell, piece);
}

// Clears the bit as well as setting it, so a bit left from earlier use can't survive on the solid.
void setHoleBit(EditElementHandle& element, bool hole) {
  std::uint16_t& properties = element.GetElementDataP()->display.properties;
  properties = hole ? properties | DgnDisplayHeader::kHole : properties & ~DgnDisplayHeader::kHole;
}

}  // namespace

std::unique_ptr<DgnElementBody> makeCellBody() { return std::make_unique<CellBody>(); }

// An element without a cell body is treated like a plain cell, so there is always a handler to
// return.
const Handler& cellHandlerOf(const ElementRefBase& cell) {
  const CellBody* body = bodyOf<CellBody>(&cell);
  switch (body ? body->cellKind : CellKind::Plain) {
    case CellKind::Brep:
      return theHandler<BrepCellHeaderHandler>;
    case CellKind::Signature:
      return theHandler<DigitalSignatureCellHeaderHandler>;
    case CellKind::Note:
      return theHandler<NoteCellHeaderHandler>;
    case CellKind::Region:
      return theHandler<AssocRegionCellHeaderHandler>;
    case CellKind::Ole:
      return theHandler<OleCellHeaderHandler>;
    default:
      return theHandler<MstnCellHeaderHandler>;
  }
}

// Instances carry the same name in the same kind of body, so the type test keeps them from being
// taken for definitions. The pointer leads into the body and is good only as long as that stays.
const KyString* sharedCellDefName(const ElementRefBase& element) {
  const CellBody* body = element.data.type == kSharedCellDef ? bodyOf<CellBody>(&element) : nullptr;
  return body ? &body->name : nullptr;
}

bool addDefinitionToRange(const ElementRefBase& sharedCell, DgnFile& file, KyDbExtents& range) {
  const CellBody* body = bodyOf<CellBody>(&sharedCell);
  const ElementRefBase* definition = body ? ISharedCellQuery::FindDefinitionByName(body->name, file) : nullptr;
  if (!definition) return false;
  // Uses the range stored with the definition, which must therefore be up to date before its
  // instances are measured.
  KyDbExtents placed = storedRange(*definition);
  // The matrix scales and rotates about the definition's own origin, and the translation then
  // moves the result to the instance. A definition reaching from 0 to 10 in x, with a scale of 2
  // and an origin at x = 100, covers 100 to 120.
  placed.transformBy(body->matrix.ToMatrix().setTranslationPart(body->origin.toVector()));
  range.addExtents(placed);
  return true;
}

// Cells marked as another kind answer false here, even though their element type is the same.
bool ICellQuery::IsNormalCell(const ElementHandle& handle) { return cellOfKind(handle, CellKind::Plain); }
bool ICellQuery::IsSharedCell(const ElementHandle& handle) { return handle.GetElementType() == kSharedCell; }
bool ICellQuery::IsSharedCellDefinition(const ElementHandle& handle) {
  return handle.GetElementType() == kSharedCellDef;
}

DgnLibraryStatus ICellQuery::ExtractName(const ElementHandle& handle, KyString& name) {
  const CellBody* body = bodyOf<CellBody>(handle);
  // The cut affects only the copy handed out; the body keeps the full name, and
  // addDefinitionToRange searches with that.
  if (body) name = body->name.left(511);
  return refusedUnless(body);
}

DgnLibraryStatus ICellQuery::ExtractDescription(const ElementHandle& handle, KyString& description) {
  const CellBody* body = bodyOf<CellBody>(handle);
  if (body) description = body->description.left(1023);
  return refusedUnless(body);
}

DgnLibraryStatus ICellQuery::ExtractScale(const ElementHandle& handle, KyGeVector3d& scale) {
  const CellBody* body = bodyOf<CellBody>(handle);
  if (body) scale = body->scale();
  return refusedUnless(body);
}

// Names the definition through the file's index instead of walking the elements. The caller gets a
// plain pointer and doesn't own the element.
ElementRefBase* ISharedCellQuery::FindDefinitionByName(const KyString& name, DgnFile& file) {
  const auto found = file.contents().sharedCellDefs.find(name);
  return found == file.contents().sharedCellDefs.end() ? nullptr : found->second;
}

// The pointer leads into the element's body, so it must not outlive the element.
const scOverride* ISharedCellQuery::GetSharedCellOverrides(const ElementHandle& handle) {
  const CellBody* body = IsSharedCell(handle) ? bodyOf<CellBody>(handle) : nullptr;
  return body ? &body->overrides : nullptr;
}

DgnLibraryStatus CellHandlerBase::SetDescription(EditElementHandle& handle, const KyString& description) {
  CellBody* body = bodyOf<CellBody>(handle);
  if (body) body->description = description;
  return refusedUnless(body);
}

DgnLibraryStatus MstnCellHeaderHandler::CreateCellElement(EditElementHandle& out, const KyString& name,
                                                          const KyGePoint3d& origin, const rotMatrix& matrix, bool is3d,
                                                          DgnModelRef* model) {
  return createCell(out, kCell, name, origin, matrix, is3d, model);
}

// Marking changes which handler cellHandlerOf returns. It also ends IsNormalCell for the cell, so
// even with a hole bit it no longer passes as a region boundary.
void BrepCellHeaderHandler::Mark(EditElementHandle& cell) { mark(cell, CellKind::Brep); }
void DigitalSignatureCellHeaderHandler::Mark(EditElementHandle& cell) { mark(cell, CellKind::Signature); }
void NoteCellHeaderHandler::Mark(EditElementHandle& cell) { mark(cell, CellKind::Note); }

bool GroupedHoleHandler::IsValidGroupedHoleComponentType(const ElementHandle& handle) {
  const std::optional<CurveVector> curves = ICurvePathQuery::ElementToCurveVector(handle);
  if (!curves) return false;
  // For a spline element the curve's own closed flag is enough, even when the path as a whole is
  // not reported as closed.
  const MSBsplineCurve* spline = handle.GetElementType() == kSpline ? curves->front()->GetBsplineCurveCP() : nullptr;
  return curves->IsClosedPath() || (spline && spline->closed);
}

DgnLibraryStatus GroupedHoleHandler::CreateGroupedHoleElement(EditElementHandle& out, EditElementHandle& solid,
                                                              ElementAgenda& holes) {
  // The solid goes first, and the loop below relies on that place to tell it from the holes.
  ElementAgenda children{solid};
  children.insert(children.end(), holes.begin(), holes.end());
  if (const DgnLibraryStatus status = createCellOf(out, {}, children); failed(status)) return status;
  // Compares addresses, not contents, so only the first entry is taken as the solid.
  for (EditElementHandle& child : children) setHoleBit(child, &child != &children.front());
  // The bit on the cell itself is what IsValidRegionBoundaryType looks for in a plain cell.
  setHoleBit(out, true);
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus IAssocRegionQuery::GetRoots(const ElementHandle& handle, std::vector<dependencyRoot>& roots) {
  return readContent(handle, CellKind::Region, &CellContent::roots, roots);
}

DgnLibraryStatus IAssocRegionQuery::GetSeedPoints(const ElementHandle& handle, std::vector<KyGePoint3d>& points) {
  return readContent(handle, CellKind::Region, &CellContent::seedPoints, points);
}

DgnLibraryStatus IAssocRegionQuery::GetParams(const ElementHandle& handle, RegionParams& params) {
  return readContent(handle, CellKind::Region, &CellContent::region, params);
}

// A plain cell without the hole bit is refused unless its handler offers curves.
bool AssocRegionCellHeaderHandler::IsValidRegionBoundaryType(const ElementHandle& handle) {
  return handlerAs<ICurvePathQuery>(handle) ||
         (IsNormalCell(handle) && (handle.GetElementData()->display.properties & DgnDisplayHeader::kHole));
}

DgnLibraryStatus AssocRegionCellHeaderHandler::CreateAssocRegionElement(EditElementHandle& out, ElementAgenda& boundary,
                                                                        std::span<const dependencyRoot> roots,
                                                                        std::span<const KyGePoint3d> seedPoints,
                                                                        const RegionParams& params) {
  // The children go in while the cell is still plain; a failure returns before any region content
  // is attached.
  if (const DgnLibraryStatus status = createCellOf(out, {}, boundary); failed(status)) return status;
  giveContent(out, CellKind::Region,
              {params, {roots.begin(), roots.end()}, {seedPoints.begin(), seedPoints.end()}, {}, {}});
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus OleCellHeaderHandler::CreateOleElement(EditElementHandle& out, const DgnOleInfo& info,
                                                        const KyString& name, std::span<const KyGePoint3d> outline,
                                                        std::span<const std::uint8_t> data, bool is3d,
                                                        DgnModelRef* model) {
  // Cleared here already, because the shape can fail before createCellOf gets to do it.
  out = {};
  EditElementHandle shape;
  DgnLibraryStatus status = ShapeHandler::CreateShapeElement(shape, outline, is3d, model);
  if (succeeded(status)) status = createCellOf(out, name, {&shape, 1});
  if (failed(status)) return status;
  // Taking the smaller size also covers short and empty data: the cell then holds all there is and
  // the loop below does not run.
  const auto first = data.first(std::min(data.size(), kMostStoreBytes));
  giveContent(out, CellKind::Ole, {{}, {}, {}, info, {first.begin(), first.end()}});
  // Pieces are appended in the order of the data, on which ExtractOleData depends. For 300,000
  // bytes the cell takes 130,870, the first component another 130,870 and the second the last
  // 38,260.
  for (std::size_t at = first.size(); succeeded(status) && at < data.size(); at += kMostStoreBytes) {
    status = addStoreComponent(out, data.subspan(at, std::min(data.size() - at, kMostStoreBytes)));
  }
  return status;
}

// info is filled only when the answer is true. A store component answers false, since it is not of
// the cell type.
bool OleCellHeaderHandler::IsOleElement(const ElementHandle& handle, DgnOleInfo& info) {
  return succeeded(readContent(handle, CellKind::Ole, &CellContent::oleInfo, info));
}

DgnLibraryStatus OleCellHeaderHandler::ExtractOleData(const ElementHandle& handle, std::vector<std::uint8_t>& data) {
  // Replaces whatever data held with the cell's own part; the components are then appended to it.
  const DgnLibraryStatus status = readContent(handle, CellKind::Ole, &CellContent::oleData, data);
  if (failed(status)) return status;
  for (const ElementRefPtr& child : handle.GetDescriptor()->GetComponents()) {
    // The outline is a child too, so children of other types are passed over.
    const CellBody* piece = child->data.type == kStoreComponent ? bodyOf<CellBody>(child.get()) : nullptr;
    if (piece && piece->content)
      data.insert(data.end(), piece->content->oleData.begin(), piece->content->oleData.end());
  }
  return status;
}

DgnLibraryStatus SharedCellDefHandler::CreateSharedCellDefElement(EditElementHandle& out, const KyString& name,
                                                                  bool is3d, DgnModelRef* model) {
  // A definition has no placement of its own, hence the default origin and matrix; each instance
  // brings its own.
  return createCell(out, kSharedCellDef, name, {}, {}, is3d, model);
}

void SharedCellDefHandler::SetMlineScaleOption(EditElementHandle& handle, bool scaled) {
  if (CellBody* body = bodyOf<CellBody>(handle)) body->scalesMultilines = scaled;
}

DgnLibraryStatus SharedCellHandler::CreateSharedCellElement(EditElementHandle& out, const KyString& name,
                                                            const KyGePoint3d& origin, const rotMatrix& matrix,
                                                            bool is3d, DgnModelRef* model) {
  // The name is stored without a lookup. Until a definition of that name exists,
  // addDefinitionToRange returns false for the instance.
  return createCell(out, kSharedCell, name, origin, matrix, is3d, model);
}

void SharedCellHandler::SetSharedCellOverrides(EditElementHandle& handle, scOverride overrides) {
  // Any cell body accepts the overrides, but GetSharedCellOverrides gives them back only for
  // instances.
  if (CellBody* body = bodyOf<CellBody>(handle)) body->overrides = overrides;
}

DgnLibraryStatus SharedCellHandler::CreateSharedCellComplete(EditElementHandle& handle) {
  // Only checks that the element is an instance; nothing in it is changed.
  return refusedUnless(IsSharedCell(handle));
}
