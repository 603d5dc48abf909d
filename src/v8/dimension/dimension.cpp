/*
 * Carries dimensions between design elements and the record that MsDimension holds. Reading takes
 * the style and kind first, then the geometry, the points, and the segments and texts that are
 * tied to those points. Writing makes a bare element from a style, and toElement then fills it and
 * queues its references in the conversion data of the file. finishDimensionReferences empties that
 * queue and writes the references with translated ids, so it has to run once the elements they
 * name have their mapped ids.
 */
#include "v8/dimension/dimension.h"

#include <algorithm>

#include "platform/dgn/element/dimension.h"
#include "platform/dgn/file/model.h"
#include "v8/dimension/proxy_picture.h"
#include "v8/file/database.h"
#include "v8/text/font.h"
#include "v8/text/style_conversion.h"
#include "v8/text/text_node.h"

namespace {

constexpr std::uint8_t kDimensionClass = 3;
constexpr Status kLibraryRefused = Status::NotADesignFile;

// Asked both when reading and when writing, so the kinds left out here never fail because the
// library has no height for them.
bool usesHeight(std::uint8_t kind) {
  return !dimkind::measuresCircle(kind) && kind != dimkind::kOrdinate && kind != dimkind::kCentreMark &&
         kind != dimkind::kLabelLine && kind != dimkind::kNote;
}

bool areNumbers(std::span<const double> values) {
  return std::ranges::all_of(values, [](double value) { return std::isfinite(value); });
}

// The point that carries the text of a segment; null where the element has too few.
template <class Points>
auto* textPointOf(const ElementHandle& handle, int segment, Points& points) {
  // A negative number becomes a huge index in the cast, so the one comparison below covers it as
  // well. The pointer handed back is good only until the list of points grows.
  const auto index = static_cast<std::size_t>(DimensionHandler::GetTextPointNo(handle, segment));
  return index < points.size() ? &points[index] : nullptr;
}

// Keeps references only, so both styles have to outlive it. createElement holds them in local
// variables until the element is made.
class DimCreateData final : public IDimCreateData {
 public:
  DimCreateData(const DimensionStyle& style, const DgnTextStyle& textStyle) : m_style(style), m_textStyle(textStyle) {}
  const DimensionStyle& GetDimStyle() const override { return m_style; }
  const DgnTextStyle* GetTextStyle() const override { return &m_textStyle; }

 private:
  const DimensionStyle& m_style;
  const DgnTextStyle& m_textStyle;
};

// What toElement leaves for finishDimensionReferences. The ids inside are still those of the
// translator, because the elements they name may not be written yet.
struct WrittenDimension {
  EditElementHandle handle;
  MsAttrDependencyMgr dependencies;
  std::optional<DimProxyCell> proxyCell;
};
using WrittenDimensions = std::vector<WrittenDimension>;

// False when one of its elements is not in the file.
bool takeDgnIds(MsAttrDepGenericEntryIDValue& root, const MsDatabase& file) {
  // An id of 0 means no reference and passes. An id without a mapping is overwritten with 0, so
  // after a failure the root is partly translated and must be thrown away.
  const auto take = [&](std::uint64_t& id) { return id == 0 || (id = file.findMappedId(id)) != 0; };
  if (!take(root.assocElementId) || !take(root.assocElementId2)) return false;
  // Only a crossing keeps element ids in these two fields. In other forms assocParameter holds a
  // plain value such as a vertex count of 5, which must not be looked up as an element.
  return root.assocType != dimassoc::kIntersection || (take(root.assocParameter) && take(root.assocReferenceId2));
}

// Builds a new set and leaves the given one as it was. A root whose element has no mapped id is
// left out by itself, and the remaining roots of the same dependency are still written.
MsAttrDependencyMgr withDgnIds(const MsAttrDependencyMgr& dependencies, const MsDatabase& file) {
  MsAttrDependencyMgr written;
  for (std::size_t i = 0; i < dependencies.getCount(); ++i) {
    const MsAttrDependencyBase& dependency = *dependencies.getAt(i);
    for (std::size_t k = 0; k < dependency.getRootCount(); ++k) {
      // Tested before the generic form, because a cell root carries a single id and is put back
      // through a call of its own.
      if (const auto* cell = dependency.getRoot<MsAttrDepGenericEntrySigleId>(k)) {
        if (const auto id = file.findMappedId(cell->elementId)) written.setDimCellRoot(id, dependency.getAppValue());
      } else if (auto root = *dependency.getRoot(k); takeDgnIds(root, file)) {
        written.addGenericRoot(root, dependency.getAppValue());
      }
    }
  }
  return written;
}

}  // namespace

MsDimension::MsDimension(bool is3d) : MsGrElement(dgntype::kDimension, is3d) { setElementClass(kDimensionClass); }

MsDimension::~MsDimension() = default;

Status MsDimension::fromElement(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::InvalidInput;
  if (!handle.GetDgnFileP()) return Status::NoDgnObject;
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  // The handler is asked first, so an element that does not answer dimension queries ends up
  // without a style and is refused below.
  const auto style = handlerAs<IDimensionQuery>(handle) ? IDimensionQuery::GetDimensionStyle(handle) : nullptr;
  if (!style) return Status::FileNotFound;
  m_record.dimStyleId = style->GetID();
  if (const auto textStyle = style->GetTextStyleProp()) m_record.textStyleId = textStyle->GetID();
  // Has to be set before readGeometry, which decides by the kind whether a height is read.
  m_record.kind = static_cast<std::uint8_t>(IDimensionQuery::GetDimensionType(handle));
  if (Status status = readGeometry(handle); failed(status)) return status;
  // Points go before segments and text parts, since both of those look up their point in this
  // list.
  if (Status status = readPoints(handle); failed(status)) return status;
  if (Status status = readSegments(handle); failed(status)) return status;
  if (m_record.kind != dimkind::kCentreMark) readTextParts(handle);

  std::optional<double> annotationScale;
  // The scale has a value only when the call returns true, so an element without one passes on an
  // empty optional, not a made-up scale.
  if (double scale; IAnnotationHandler::HasAnnotationScale(handle, scale)) annotationScale = scale;
  return m_record.style.readFrom(*style, m_record.kind, annotationScale);
}

Status MsDimension::readGeometry(const ElementHandle& handle) {
  rotMatrix rotation, view;
  if ((usesHeight(m_record.kind) && failed(IDimensionQuery::GetHeight(handle, m_record.height))) ||
      failed(IDimensionQuery::GetRotationMatrix(handle, rotation)) ||
      failed(IDimensionQuery::GetViewRotation(handle, view)) ||
      failed(IDimensionQuery::GetAngularDimensionClockWiseSweep(handle, m_record.isClockwise))) {
    return kLibraryRefused;
  }
  // The library can succeed and still hand over infinite or undefined numbers from a damaged
  // element, so these are checked apart from the status.
  if (!std::isfinite(m_record.height) || !areNumbers(rotation.form) || !areNumbers(view.form)) {
    return Status::InvalidInput;
  }
  if (!is3d()) {
    const auto flat = [&](int column) {
      return KyGeVector3d{rotation.GetColumn(column).x, rotation.GetColumn(column).y, 0.0};
    };
    // A 2D dimension keeps only the flat part of its first two axes, with the third set straight
    // up. Both flat columns are computed from the old rotation before the assignment replaces it.
    rotation = rotMatrix::FromColumns(flat(0), flat(1), KyGeVector3d::kUnitZ);
  }
  m_record.dimRotation = rotation.ToMatrix();
  m_record.viewRotation = view.ToMatrix();

  DimProxyCell proxy;
  // Reuses rotation for its result, which is possible only because the dimension's own rotation
  // has already been stored above.
  if (IDimensionQuery::GetProxyCell(handle, proxy.definitionId, proxy.origin, rotation)) {
    proxy.rotation = rotation.ToMatrix();
    // A picture with an unusable origin, or one that is out of date, is dropped without failing.
    // The dimension itself is still read.
    if (std::isfinite(proxy.origin.toVector().length()) && !isPictureOutdated(handle)) m_record.proxyCell = proxy;
  }
  return Status::Ok;
}

Status MsDimension::readPoints(const ElementHandle& handle) {
  for (int index = 0; index < IDimensionQuery::GetNumPoints(handle); ++index) {
    // Each point is added before it is read, so positions in the record match the library's
    // indexes. After a failure the last point may be half filled.
    DimPoint& at = m_record.points.emplace_back();
    bool isVisible = true;
    if (failed(IDimensionQuery::ExtractPoint(handle, at.point, index)) ||
        failed(IDimensionQuery::GetWitnessVisibility(handle, isVisible, index)) ||
        failed(IDimensionQuery::GetWitnessUseAltSymbology(handle, at.usesAltSymbology, index))) {
      return kLibraryRefused;
    }
    at.isWitnessHidden = !isVisible;
    // The length is not finite as soon as one coordinate is not, so a single test covers all
    // three.
    if (!std::isfinite(at.point.toVector().length())) return Status::InvalidInput;
  }
  return Status::Ok;
}

Status MsDimension::readSegments(const ElementHandle& handle) {
  for (int segment = 0; segment < IDimensionQuery::GetNumSegments(handle); ++segment) {
    DimPoint* at = textPointOf(handle, segment, m_record.points);
    // A segment whose text point is absent is passed over and does not make the element fail.
    if (!at) continue;
    std::uint32_t justification = 0;
    if (failed(IDimensionQuery::GetTextOffset(handle, segment, at->textOffset)) ||
        failed(IDimensionQuery::GetJustification(handle, segment, justification))) {
      return kLibraryRefused;
    }
    // A value above the last known justification is not cast to the enumeration, and the point
    // keeps its default.
    if (justification <= static_cast<std::uint32_t>(DimJustification::AtSecond)) {
      at->justification = static_cast<DimJustification>(justification);
    }
    if (!std::isfinite(at->textOffset.toVector().length())) return Status::InvalidInput;
  }
  return Status::Ok;
}

void MsDimension::readTextParts(const ElementHandle& handle) {
  for (DgnTextPartId id : ITextQuery::GetTextPartIds(handle)) {
    const DimPoint* at = textPointOf(handle, static_cast<int>(id.segment), m_record.points);
    std::shared_ptr<TextBlock> block = at ? ITextQuery::GetTextPart(handle, id) : nullptr;
    if (!block) continue;
    const double angle = block->GetOrientation().GetRow(0).angleTo(block->GetOrientation().GetRow(1));
    if (m_textBlocks.empty() && angle > 0.0) m_record.textAngle = angle;
    // Stores the position of the point and not its address, so the text stays tied to it if the
    // list is moved later.
    m_textBlocks.push_back({static_cast<std::size_t>(at - m_record.points.data()), std::move(block)});
  }
}

Status MsDimension::readExtraData(MsByteStream& stream, std::uint16_t linkageId) {
  // Other linkages belong to the base class, so only the dependency data is taken from the stream
  // here.
  if (linkageId != dgnlinkage::kDependency) return MsGrElement::readExtraData(stream, linkageId);
  (void)m_dependencies.parse(stream);  // with a damaged one the dimension still measures
  return Status::Ok;
}

// Covers the measured points alone, without the text. Each extent is then made one unit larger
// than the points give, also where they share a coordinate.
void MsDimension::getRange() {
  std::vector<KyGePoint3d> points;
  for (const DimPoint& at : m_record.points) points.push_back(at.point);
  MsElementRange range = MsElementRange::around(points);
  for (std::int64_t& extent : range.extent) ++extent;
  setRange(range);
}

Status MsDimension::createElement(EditElementHandle& handle, DgnModelRef& model) {
  const MsDatabase* file = currentV8Database();
  if (!file || !file->getTextStyleHeader()) return Status::MissingObject;
  DgnFile& target = *model.GetDgnFileP();
  const MsElement* entry = file->findElement(m_record.dimStyleId);
  auto style = entry ? DimensionStyle::GetByID(entry->getDgnElementId(), target) : nullptr;
  if (!style) {
    // When the recorded style is not found in the target, the first style there takes its place. A
    // text style that cannot be found has no such substitute here and ends the creation.
    const auto all = DimStyleCollection(target);
    if (!all.empty()) style = all.front();
  }
  const auto textStyle = findDgnTextStyle(file->getTextStyleHeader()->findByEntryId(m_record.textStyleId), target);
  if (!style || !textStyle) return Status::NoDgnObject;
  const DimCreateData data(*style, *textStyle);
  const bool isMade = !failed(DimensionHandler::CreateDimensionElement(handle, data, m_record.kind, is3d(), &model));
  return isMade ? Status::Ok : Status::DgnLibraryFailed;
}

// Expects the handle that createElement has made. The base class, geometry and text come first.
// The style is then fetched from the element, changed, and applied to it in one call near the end.
Status MsDimension::toElement(EditElementHandle& handle) {
  MsDatabase* file = currentV8Database();
  if (!handlerAs<IDimensionEdit>(handle)) return Status::InvalidInput;
  if (!file) return Status::MissingObject;
  if (Status status = MsGrElement::toElement(handle); failed(status)) return status;
  if (Status status = writeGeometry(handle); failed(status)) return status;
  if (Status status = writeText(handle); failed(status)) return status;
  const auto style = IDimensionQuery::GetDimensionStyle(handle);
  if (!style) return kLibraryRefused;
  m_record.style.writeTo(*style, m_record.kind);
  if (MsFonts* fonts = file->getFontHeader()) style->SetFontProp(fonts->getNumberInFile(m_record.style.textFont), 307);
  const MsTextStyles* textStyles = file->getTextStyleHeader();
  const MsTextStyle* textStyle = textStyles ? textStyles->findByEntryId(m_record.textStyleId) : nullptr;
  // When the text style is unknown in the target, the dimension style keeps the one it already
  // has.
  if (const auto inFile = textStyle ? findDgnTextStyle(textStyle, *handle.GetDgnFileP()) : nullptr) {
    style->SetTextStyleProp(*inFile);
  }
  if (failed(IDimensionEdit::ApplyDimensionStyle(handle, *style))) return kLibraryRefused;
  // Queued as the last step, so a dimension that failed earlier is never given references.
  file->conversionData<WrittenDimensions>().push_back({handle, m_dependencies, m_record.proxyCell});
  return Status::Ok;
}

Status MsDimension::writeGeometry(EditElementHandle& handle) const {
  // The first refusal skips the remaining calls of this chain. The points and segments below are
  // still written, and the refusal is reported at the end.
  bool isRefused = failed(IDimensionEdit::SetRotationMatrix(handle, rotMatrix::FromMatrix(m_record.dimRotation))) ||
                   failed(IDimensionEdit::SetAngularDimensionClockWiseSweep(handle, m_record.isClockwise)) ||
                   (usesHeight(m_record.kind) && failed(IDimensionEdit::SetHeight(handle, m_record.height)));
  for (int index = 0; const DimPoint& at : m_record.points) {
    // The point has to be inserted first, because the two witness settings address it by its
    // index. Counting from 0 assumes that the element has no points yet.
    isRefused |= failed(IDimensionEdit::InsertPoint(handle, at.point)) ||
                 failed(IDimensionEdit::SetWitnessVisibility(handle, index, !at.isWitnessHidden)) ||
                 failed(IDimensionEdit::SetWitnessUseAltSymbology(handle, index, at.usesAltSymbology));
    ++index;
  }
  // The number of segments is asked only now that all the points are in.
  for (int segment = 0; segment < IDimensionQuery::GetNumSegments(handle); ++segment) {
    const DimPoint* at = textPointOf(handle, segment, m_record.points);
    if (!at) continue;
    isRefused |=
        failed(IDimensionEdit::SetJustification(handle, segment, static_cast<std::uint32_t>(at->justification))) ||
        failed(IDimensionEdit::SetTextOffset(handle, segment, at->textOffset));
  }
  return isRefused ? kLibraryRefused : Status::Ok;
}

// An exported dimension has one segment.
Status MsDimension::writeText(EditElementHandle& handle) {
  // Without a text to export, the text part of the element is left untouched.
  if (!m_exportText) return Status::Ok;
  std::vector<std::shared_ptr<TextBlock>> blocks;
  if (Status status = m_exportText->toTextBlocks(blocks, *handle.GetDgnModelP()); failed(status)) return status;
  if (blocks.empty()) return Status::Ok;
  // Only the first block is used, for segment 0, and any others are ignored.
  const bool isRefused = failed(ITextEdit::ReplaceTextPart(handle, DimensionTextPartId::Create(0), *blocks.front()));
  return isRefused ? kLibraryRefused : Status::Ok;
}

Status finishDimensionReferences(MsDatabase& file) {
  // The list is taken out of the file before the loop, so a second call finds nothing to repeat.
  // After an early return the dimensions not yet reached are not kept either.
  for (WrittenDimension& written : std::exchange(file.conversionData<WrittenDimensions>(), {})) {
    const std::optional<DimProxyCell>& proxy = written.proxyCell;
    // Id 0 stands both for no picture and for a picture cell without a mapped id. In both cases
    // the picture is skipped and the dependencies are still written.
    if (const std::uint64_t cell = proxy ? file.findMappedId(proxy->definitionId) : 0) {
      const rotMatrix rotation = rotMatrix::FromMatrix(proxy->rotation);
      if (failed(IDimensionEdit::SetProxyCell(written.handle, cell, proxy->origin, rotation))) return kLibraryRefused;
      if (Status status = noteDrawnValues(written.handle); failed(status)) return status;
    }
    if (Status status = withDgnIds(written.dependencies, file).writeAll(written.handle); failed(status)) return status;
  }
  return Status::Ok;
}
