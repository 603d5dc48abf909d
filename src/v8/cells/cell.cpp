/*
 * Reads a cell from a design file into a tree of components and writes such a tree back as an
 * element. Reading first settles the kind of the cell, and that choice then steers how the
 * children are read, how the element is created and whether its children are added one by one.
 * Plain cells also take over name, description, origin and matrix, while the other kinds return
 * before that. Calls for hatch loops and strokes are passed on to the children.
 */
#include "v8/cells/cell.h"

#include "platform/dgn/element/cells.h"
#include "platform/system/code_pages.h"
#include "v8/cells/store_component.h"

MsCell::MsCell(bool is3d) : MsGrElement(dgntype::kCell, is3d) { setComplexHeader(true); }
MsCell::~MsCell() = default;

bool MsCell::isAssociativeRegion() const { return m_region && !m_region->roots.empty(); }

Status MsCell::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    if (Status status = getChild(i)->getHatchLoopCurves(hatch, loop); failed(status)) return status;
  }
  return Status::Ok;
}

void MsCell::strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal,
                              double elevation) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) getChild(i)->strokeToSegments(segments, normal, elevation);
}

// DGNNote_01_2.5_0.5_0.5_ names the frame, the size of the arrow and two gaps.
void MsCell::parseNoteBlockName() {
  const std::wstring name(m_name.view());
  std::size_t at = name.find(L'_');
  if (!name.starts_with(L"DGNNote") || at == name.npos || name.size() < at + 3) return;
  const KyString frame = name.substr(at + 1, 2);
  at = name.find(L'_', at + 1);
  std::array<double, 3> numbers{};
  // For DGNNote_01_2.5_0.5_0.5_ the search starts at the underscore behind 01 and yields 2.5, 0.5
  // and 0.5. Each number needs an underscore behind it. If one is missing, the method returns
  // before it touches m_noteInfo, so no half-read settings remain.
  for (double& number : numbers) {
    // Without this test npos + 1 would wrap to 0 and the search would start again at the front of
    // the name.
    const std::size_t end = at == name.npos ? at : name.find(L'_', at + 1);
    if (end == name.npos) return;
    number = leadingNumber(std::wstring_view(name).substr(at + 1, end - at - 1));
    at = end;
  }
  if (!m_noteInfo) m_noteInfo = std::make_unique<MsCellNoteInfo>();
  m_noteInfo->frame = static_cast<std::uint8_t>(frame.asDeci(2));
  m_noteInfo->arrowRatio = numbers[0];
  m_noteInfo->gapRatios = {numbers[1], numbers[2]};
}

// ---- Reading.

Status MsCell::fromElement(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::MissingObject;
  // Solids and signatures have nothing that a drawing could show.
  if (handlerAs<BrepCellHeaderHandler>(handle) || handlerAs<DigitalSignatureCellHeaderHandler>(handle)) {
    return Status::Ok;
  }
  // The kind has to be known before anything calls readChildren(), which chooses by it.
  if (handlerAs<NoteCellHeaderHandler>(handle)) m_kind = Kind::Note;
  if (handlerAs<OleCellHeaderHandler>(handle)) m_kind = Kind::Ole;
  if (handlerAs<AssocRegionCellHeaderHandler>(handle)) m_kind = Kind::Region;
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;

  switch (m_kind) {
    case Kind::Note:
      return readNoteChildren(handle);
    case Kind::Ole:
      addChild(std::make_unique<MsDgnStoreComponent>());
      return getChild(0)->fromElement(handle);
    case Kind::Region:
      return readRegion(handle);
    case Kind::Plain:
      break;
  }
  if (!ICellQuery::IsNormalCell(handle)) return Status::Ok;
  (void)ICellQuery::ExtractName(handle, m_name);  // a cell does without both
  (void)ICellQuery::ExtractDescription(handle, m_description);
  m_origin = DisplayHandler::GetTransformOrigin(handle);
  m_matrix = DisplayHandler::GetOrientation(handle).ToMatrix();
  KyGeVector3d scale;
  // The scale is multiplied from the right, so it acts along the cell's own axes before the
  // rotation: a scale of 2, 1, 1 doubles the first column only. If there is none, the matrix stays
  // a plain orientation.
  if (succeeded(ICellQuery::ExtractScale(handle, scale))) {
    KyGeMatrix3d scaling;
    scaling(0, 0) = scale.x, scaling(1, 1) = scale.y, scaling(2, 2) = scale.z;
    m_matrix = m_matrix * scaling;
  }
  return Status::Ok;
}

Status MsCell::readChildren(const ElementHandle& handle) {
  // The children of these two kinds are added by fromElement(), and reading them here again would
  // double them.
  return m_kind == Kind::Ole || m_kind == Kind::Note ? Status::Ok : readExposedChildren(handle);
}

// Without its dimension, which is the leader and stands in the model too.
Status MsCell::readNoteChildren(const ElementHandle& handle) {
  for (const ElementHandle component : ChildElemIter(handle)) {
    if (!component.GetElementData()->isGraphic() || component.GetElementType() == dgntype::kDimension) continue;
    addChild(createFromElement(component, is3d()));
  }
  return Status::Ok;
}

Status MsCell::readRegion(const ElementHandle& handle) {
  if (Status status = readAssocRegionSeeds(handle); failed(status)) return status;
  m_region = std::make_unique<Region>();
  std::vector<dependencyRoot> roots;
  // The region exists from here on even if it has no roots, which is why isAssociativeRegion()
  // asks for roots and not just for a region.
  if (failed(IAssocRegionQuery::GetRoots(handle, roots))) return Status::Ok;  // it follows nothing
  for (const dependencyRoot& root : roots) m_region->roots.push_back(root.elementId);
  return Status::Ok;
}

// ---- Writing.

Status MsCell::createElement(EditElementHandle& handle, DgnModelRef& model) {
  if (m_kind == Kind::Ole) return getChild(0) ? getChild(0)->createElement(handle, model) : Status::WrongObjectType;
  if (m_kind == Kind::Region) return createAssocRegionElement(handle, model);
  // The matrix is not handed over, because the components are already transformed by it. They
  // follow in addChildElements().
  MstnCellHeaderHandler::CreateCellElement(handle, m_name, m_origin, {}, is3d(), &model);
  return handle.IsValid() ? Status::Ok : Status::InvalidInput;
}

Status MsCell::toElement(EditElementHandle& handle) {
  if (Status status = MsGrElement::toElement(handle); failed(status) || m_description.isEmpty()) return status;
  return failed(MstnCellHeaderHandler::SetDescription(handle, m_description)) ? Status::LinkageRefused : Status::Ok;
}

// The library makes the children of the others itself.
Status MsCell::addChildElements(EditElementHandle& handle) {
  return m_kind == Kind::Ole || m_kind == Kind::Region ? Status::Ok : MsGrElement::addChildElements(handle);
}
