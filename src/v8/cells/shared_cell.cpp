// Instances between a file and the block references of a drawing. Components can take their level and symbology from
// the instance; such an instance gets a variant of the definition's block.
#include "v8/cells/shared_cell.h"

#include "common/blocks/shared_cells.h"
#include "common/blocks/skewed_blocks.h"
#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/values/byte_stream.h"
#include "core/values/units.h"
#include "platform/dgn/element/cells.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/cells/cell.h"
#include "v8/cells/components.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimstyle/arrowhead_cells.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"

namespace {

// Bits 0 to 5 are kept of the override word that an instance has in the file. The value for points
// has bit 7 in addition.
constexpr std::uint16_t kOverrideBits = 0x3F;
constexpr std::uint16_t kPointOverrides = 0xBF;  // the figure takes everything from the point

// The numbers of a clip linkage. Behind them stand four bytes of zeros, the number of points, and the points.
template <class Clip, class Visit>
void forEachNumber(Clip& clip, Visit visit) {
  // Reading and writing share this order, so they cannot drift apart: nine numbers of the matrix
  // row by row, three of the origin and two distances, 14 doubles or 112 bytes. Another order
  // would misread the clips in existing files.
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) visit(clip.matrix(row, column));
  }
  for (auto* number : {&clip.origin.x, &clip.origin.y, &clip.origin.z, &clip.frontDistance, &clip.backDistance}) {
    visit(*number);
  }
}

}  // namespace

MsSharedCell::MsSharedCell(bool is3d) : MsGrElement(dgntype::kSharedCell, is3d) {}
// Defined here because the header only declares MsCellClip, and the unique_ptr needs the whole
// type to delete it.
MsSharedCell::~MsSharedCell() = default;

// Only the origin is a length and is converted to drawing units. The matrix holds rotation and
// scale, which are the same in both.
KyGeMatrix3d MsSharedCell::getTransform() const {
  return m_matrix.ToMatrix().setTranslationPart(convertPointDgn2Dwg(m_origin).toVector());
}

// The id is tried first, since two definitions can have names that are hard to tell apart. An
// instance that was read has id 0 and goes by name, as does one whose id is not found.
MsSharedCellDef* MsSharedCell::findDefinition(const MsDatabase& file) const {
  const MsDgnDictionary& dictionary = file.getDictionary();
  MsSharedCellDef* definition = m_definitionId ? dictionary.findSharedCellDefById(m_definitionId) : nullptr;
  return definition ? definition : dictionary.findSharedCellDefByName(m_definitionName);
}

void MsSharedCell::getRange() {
  const MsDatabase* file = currentV8Database();
  const MsSharedCellDef* definition = file ? findDefinition(*file) : nullptr;
  if (!definition) return;  // one that was read has the range of its header
  KyDbExtents box(definition->range().lowPoint(), definition->range().highPoint());
  // The box of the definition is in units of the file, so the origin goes in unconverted, unlike
  // in getTransform.
  box.transformBy(m_matrix.ToMatrix().setTranslationPart(m_origin.toVector()));
  setRange(MsElementRange::between(box.minPoint(), box.maxPoint()));
}

// ---- The file.

Status MsSharedCell::fromElement(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::MissingObject;
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  if (!ICellQuery::IsSharedCell(handle)) return Status::InvalidInput;
  (void)ICellQuery::ExtractName(handle, m_definitionName);  // without one it places nothing
  m_origin = DisplayHandler::GetTransformOrigin(handle);
  m_matrix = DisplayHandler::GetOrientation(handle);
  // The orientation comes without scale, so the scale is multiplied into the columns, which are
  // the axes of the cell. Turned by 90 degrees with scale (2, 1, 1), the first column (0, 1, 0)
  // becomes (0, 2, 0): the cell's own X is stretched. If there is no scale to extract, the plain
  // orientation stays.
  if (KyGeVector3d scale; succeeded(ICellQuery::ExtractScale(handle, scale))) {
    m_matrix = rotMatrix::FromColumns(m_matrix.GetColumn(0) * scale.x, m_matrix.GetColumn(1) * scale.y,
                                      m_matrix.GetColumn(2) * scale.z);
  }
  const scOverride* overrides = ISharedCellQuery::GetSharedCellOverrides(handle);
  m_overrideFlags = overrides ? overrides->word & kOverrideBits : 0;
  return Status::Ok;
}

Status MsSharedCell::readExtraData(MsByteStream& stream, std::uint16_t linkageId) {
  return linkageId == dgnlinkage::kSharedCellClip ? readClipData(stream)
                                                  : MsGrElement::readExtraData(stream, linkageId);
}

// A damaged clip is none: the instance shows whole.
Status MsSharedCell::readClipData(MsByteStream& stream) {
  auto clip = std::make_unique<MsCellClip>();
  bool isSound = true;
  const auto read = [&](double& number) {
    // Once a number fails, no more are read and the clip stays unsound. Infinite numbers and NaN
    // count as failures.
    isSound = isSound && succeeded(stream.readDouble(number)) && std::isfinite(number);
  };
  forEachNumber(*clip, read);
  const auto readRing = [&](std::vector<KyGePoint2d>& ring) {
    std::uint32_t count = 0;
    // The count is compared with the bytes that are left before memory is taken for it. With 16
    // bytes a point and 160 bytes left, a count of 11 is refused. The ring then stays empty, which
    // drops the clip for the points but not for the hidden ring.
    if (failed(stream.readUInt32(count)) || count > stream.remaining() / sizeof(KyGePoint2d)) return;
    ring.resize(count);
    for (KyGePoint2d& point : ring) read(point.x), read(point.y);
  };
  stream.skip(4);
  readRing(clip->points);
  readRing(clip->hidden);  // other programs write none
  // The member is set only when everything has been read, so no half-read clip can reach
  // finishDwgObject.
  if (isSound && !clip->points.empty()) m_clip = std::move(clip);
  return Status::Ok;
}

// Needs a clip, which writeExtraData has tested. The layout must match readClipData number for
// number.
Status MsSharedCell::writeClipData(MsByteStream& stream) const {
  FirstFailure result;
  forEachNumber(*m_clip, [&](double number) { result.add(stream.writeRaw64(number)); });
  const auto writeRing = [&](const std::vector<KyGePoint2d>& ring) {
    result.add(stream.writeUInt32(static_cast<std::uint32_t>(ring.size())));
    for (const KyGePoint2d& point : ring) result.add(stream.writePoint2d(point));
  };
  // These are the four bytes that the reader skips.
  result.add(stream.writeUInt32(0));
  writeRing(m_clip->points);
  if (!m_clip->hidden.empty()) writeRing(m_clip->hidden);
  return result.status();
}

Status MsSharedCell::createElement(EditElementHandle& handle, DgnModelRef& model) {
  SharedCellHandler::CreateSharedCellElement(handle, m_definitionName, m_origin, m_matrix, is3d(), &model);
  return handle.IsValid() ? Status::Ok : Status::InvalidInput;
}

Status MsSharedCell::toElement(EditElementHandle& handle) {
  if (Status status = MsGrElement::toElement(handle); failed(status)) return status;
  if (!m_description.isEmpty() && failed(SharedCellHandler::SetDescription(handle, m_description))) {
    return Status::LinkageRefused;
  }
  // Only the point display cell gets overrides here; they must be on the element before it is
  // completed below.
  if (m_definitionName == MsSharedCellDef::kPointDisplay) {
    SharedCellHandler::SetSharedCellOverrides(handle, {kPointOverrides});
  }
  return failed(SharedCellHandler::CreateSharedCellComplete(handle)) ? Status::LinkageRefused : Status::Ok;
}

Status MsSharedCell::writeExtraData(EditElementHandle& handle) {
  if (Status status = MsGrElement::writeExtraData(handle); failed(status) || !m_clip) return status;
  MsByteStream stream(MsByteStream::ReadWrite);
  const Status status = writeClipData(stream);
  return failed(status) ? status : appendUserDataLinkage(handle, dgnlinkage::kSharedCellClip, stream);
}

// ---- To a drawing.

Status MsSharedCell::toDwgPoint(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  auto point = std::make_unique<KyDbPoint>(convertPointDgn2Dwg(m_origin));
  point->setNormal(m_matrix.GetColumn(2));  // without depth it stays upright
  if (double thickness; getThickness(thickness)) {
    if (Status status = point->setThickness(convertLengthDgn2Dwg(thickness)); failed(status)) return status;
  }
  return postDwgEntity(std::move(point), target, ids);
}

// Null when there is nothing to place.
Status MsSharedCell::findBlock(MsDatabase& file, KyDbObjectId& block, double& scale) const {
  MsSharedCellDef* definition = findDefinition(file);
  // A missing definition is reported as a loss and not as a failure: the block stays null, and the
  // drawing goes on without this instance.
  if (!definition) return recordLoss(MsLoss::UndefinedCell, m_definitionName), Status::Ok;
  if (!definition->nesting().fits()) return Status::Ok;
  if (Status status = definition->findOrMakeBlock(block); failed(status) || block.isNull()) return status;
  // Key 0 means the plain block. Any other key gets a block of its own, made once and then found
  // by its name: all instances of Door with element id 77 and key 5 share Door$#@5#77.
  if (const std::uint16_t key = variantKey(getSharedCellOverrides(), m_overrideFlags)) {
    // The file finds it in any letter case, which is all that tells some definitions apart.
    const KyString name = KyString().format(L"%s$#@%d", m_definitionName.c_str(), int{key}) + L"#" +
                          std::to_wstring(definition->getElementId());
    block = file.findSharedCellBlockId(name);
    if (block.isNull()) {
      if (Status status = definition->makeVariantBlock(key, block); failed(status)) return status;
      file.setSharedCellBlockId(name, block);
    }
  } else {
    // Set for the plain block only; with a variant the caller's 1.0 stands.
    scale = scaleOfCellBlock(*definition, file);
  }
  if (!definition->nesting().place()) block = {};
  return Status::Ok;
}

Status MsSharedCell::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (m_definitionName == MsSharedCellDef::kPointDisplay) return toDwgPoint(target, ids);
  if (!isComponent() && isReferenceBindMode()) return MsCell::toDwgPoint(*this, m_matrix.GetColumn(2), target, ids);
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  KyDbObjectId block;
  double scale = 1.0;
  if (Status status = findBlock(*file, block, scale); failed(status) || block.isNull()) return status;

  // The extra scale stands on the right, so it acts on the block before the instance is turned and
  // moved. With 0.5 here and an instance scale of 4 the block shows at 2, and the origin does not
  // shift.
  const KyGeMatrix3d place = getTransform() * KyGeMatrix3d::scaling(scale);
  auto reference = std::make_unique<KyDbBlockReference>(convertPointDgn2Dwg(m_origin), block);
  Status status = reference->setBlockTransform(place);
  // InvalidInput is taken as a matrix that a block reference cannot hold, such as a skewed one.
  // The function is passed along unrun, so that a further block is added only if it is called for.
  if (status == Status::InvalidInput) {
    const auto add = [&] { return addBlock(m_definitionName, m_description, *file); };
    status = file->conversionData<MsSkewedBlocks>().place(place, *file, add, *reference);
  }
  if (failed(status)) return status;
  return postDwgEntity(std::move(reference), target, ids);
}

Status MsSharedCell::finishDwgObject(KyDbObject& object) {
  if (Status status = MsGrElement::finishDwgObject(object); failed(status)) return status;
  // The clip is put on in this step and not in appendToDwg. A point made from this cell is no
  // block reference and passes through unchanged.
  KyDbBlockReference* reference = m_clip ? KyDbBlockReference::cast(&object) : nullptr;
  return reference ? applyCellClip(*m_clip, *reference) : Status::Ok;
}
