// Block references and points as instances.
#include "common/blocks/shared_cells.h"
#include "common/references/nested_attachments.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/cells/shared_cell.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/reference/reference_attachment.h"

namespace {

// One that cannot be attached costs only itself.
void attach(const MsNestedAttachments& found, bool is3d, MsModel& model) {
  forEachNestedAttachment(found, [&](const KyDbEntity& copy, KyDbObjectId original, const MsWorldClip& clip) {
    std::unique_ptr<MsElement> attachment = MsElement::createForEntity(&copy, is3d);
    bool handled = false;
    if (!attachment || failed(attachment->fromDwgEntity(&copy, handled)) || !handled) return;
    if (MsReferenceAttachment* attached = MsReferenceAttachment::cast(attachment.get())) {
      if (!clip.polygon.empty()) attached->setClipFromWorldPolygon(clip.polygon, clip.isMask);
      // References are recorded under the id of the original, not that of the copy; other
      // attachments are added without a record.
      const MsElement& added = *model.addReferenceOnTop(std::move(attachment));
      model.file().setElementIdForDwgId(original, added.getElementId());
    } else {
      model.addElement(std::move(attachment));
    }
  });
}

}  // namespace

Status MsSharedCell::exportNestedAttachments(const KyDbBlockReference& reference, KyDbObjectId owner,
                                             MsDatabase& file) const {
  MsModel* model = file.getActiveModel();
  // Goes on only for a reference that stands in a layout. One inside a block has no model of its
  // own to attach to.
  if (!model || owner.isNull() || isNonLayoutBlock(owner)) return Status::Ok;
  MsNestedAttachments found;
  const Status status = collectNestedAttachments(reference, {}, file.conversionData<MsAttachmentBlocks>(), found);
  if (succeeded(status)) attach(found, is3d(), *model);
  return status;
}

void exportAttachmentsAbove(MsModel& model) {
  MsNestedAttachments& above = model.file().conversionData<MsAttachmentBlocks>().above;
  // The list is emptied before the loop, so that a second call attaches nothing twice.
  if (!above.empty()) attach(std::exchange(above, {}), model.getSettings()->is3D(), model);
}

Status MsSharedCell::fromDwgEntity(const KyDbObject* object, bool& handled) {
  if (Status status = MsGrElement::fromDwgEntity(object, handled); failed(status)) return status;
  // The base class may have set it; here it depends on the definition alone.
  handled = false;
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  if (object && object->isA() == KyDbPoint::desc()) {
    fromDwgPoint(static_cast<const KyDbPoint&>(*object));
  } else {
    const KyDbBlockReference* reference = KyDbBlockReference::cast(object);
    if (!reference) return Status::MissingObject;
    if (Status status = fromDwgBlockReference(*reference, *file); failed(status)) return status;
  }
  // False for a reference whose block yielded no definition, and for a point as long as the file
  // has no point display.
  handled = findDefinition(*file) != nullptr;
  getRange();
  return Status::Ok;
}

void MsSharedCell::fromDwgPoint(const KyDbPoint& point) {
  m_definitionName = MsSharedCellDef::kPointDisplay;
  m_origin = convertPointDwg2Dgn(point.position(), GlobalOrigin::Add);
  m_matrix = rotMatrix::FromMatrix(orientationOfPoint(point));
  // Compared after the conversion and by its absolute value, so that a negative thickness is kept
  // too.
  if (const double thickness = convertLengthDwg2Dgn(point.thickness()); std::abs(thickness) > kTiny) {
    setThickness(thickness);
  }
}

// Names no definition when the block yields none, as one does that holds this very reference.
Status MsSharedCell::fromDwgBlockReference(const KyDbBlockReference& reference, MsDatabase& file) {
  if (reference.block().isNull()) return Status::InvalidInput;
  // Opened even when the definition exists already, because the clip below needs the base point.
  const KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Read);
  if (!block) return block.status();
  MsSharedCellDef* definition = findSharedCellDefOfBlock(reference.block(), file);
  if (!definition) {
    const Status status = exportBlockAsSharedCellDef(*block, definition, file);
    // A reference to block A inside A comes here while A is open. The export is Incomplete, the
    // reference goes without a definition, and the rest of A is still converted.
    if (failed(status)) return status == Status::Incomplete ? Status::Ok : status;
  }
  m_definitionId = definition->getElementId();
  m_definitionName = definition->getName();
  m_description = definition->getDescription();
  m_matrix = rotMatrix::FromMatrix(transformOfBlock(reference));
  // Needs no correction for the base point, which the definition has at zero. With a base point of
  // (100, 50, 0) and a position of (7, 3, 0) the origin is just the converted (7, 3, 0).
  m_origin = convertPointDwg2Dgn(reference.position(), GlobalOrigin::Add);

  MsBlockClip clip;
  bool isClipped = false;
  // A clip that cannot be read costs only the clip; the reference is converted whole.
  if (failed(readClipFilterOfBlockReference(&reference, isClipped, clip))) isClipped = false;
  m_isClipInverted = isClipped && clip.isInverted;
  // Has to come before makeCellClip, which takes the points as they are by then.
  if (m_isClipInverted) turnInvertedClip(reference, clip);
  if (isClipped && !clip.points.empty()) m_clip = std::make_unique<MsCellClip>(makeCellClip(clip, block->origin(), {}));
  return exportNestedAttachments(reference, reference.ownerId(), file);
}
