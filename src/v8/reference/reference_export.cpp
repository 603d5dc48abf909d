// External references, underlays and the viewports of layouts as attachments.
#include "common/references/attached_files.h"
#include "common/references/attachment_labels.h"
#include "common/references/clips.h"
#include "common/references/xref_export.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_underlay.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "v8/file/database.h"
#include "v8/reference/reference_attachment.h"
#include "v8/reference/underlay.h"
#include "v8/tables/level.h"
#include "v8/views/view_to_reference.h"

// Sorts by the entity's class: a viewport, an underlay or a block reference. Anything else is
// InvalidInput, with handled left false.
Status MsReferenceAttachment::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  m_viewport.reset();
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  if (KyDbViewport::cast(object)) {
    // This converter is kept as a member and outlives the call, while the one for an underlay
    // lasts only for the call.
    m_viewport = std::make_unique<MsViewToReference>(*this);
    return m_viewport->fromDwgEntity(object, handled);
  }
  if (KyDbDgnReference::cast(object)) return MsUnderlay(*this).fromDwgEntity(object, handled);
  const auto* reference = KyDbBlockReference::cast(object);
  return reference ? exportXrefAttachment(*reference, *file, handled) : Status::InvalidInput;
}

Status MsReferenceAttachment::exportXrefAttachment(const KyDbBlockReference& reference, MsDatabase& file,
                                                   bool& handled) {
  MsExportedReference exported;
  // When the reference is not handled, this returns before any name, flag or placement of the
  // attachment has been changed.
  if (Status status = exportXrefToReferenceFile(reference, file.getTransOptions(), handled, exported);
      failed(status) || !handled) {
    return status;
  }
  const KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Read);
  if (!block) return block.status();
  setFile(exported.path);
  const std::optional<MsAttachmentLabels> labels = findLabels(reference);
  // Labels can be there without a logical name. The block's name then stands in for it, while the
  // description still comes from the labels.
  const bool isNamed = labels && !labels->logicalName.isEmpty();
  m_description = labels ? labels->description : splitPath(exported.path).name;
  m_modelName = exported.modelName;
  m_logicalName = file.legalizeReferenceName(isNamed ? labels->logicalName : block->name());
  // A negative depth means that none was stored, and the attachment keeps the depth it has.
  if (labels && labels->nestDepth >= 0) m_nestDepth = static_cast<std::uint16_t>(labels->nestDepth);
  m_flags.doNotDisplayAsNested = block->isFromOverlayReference();  // what it attaches itself shows
  m_flags.displayed = showsReference(reference);
  // The drawing has one frame setting for all its references, so each attachment gets the same
  // answer.
  m_flags.clipFrameShown = currentDwgDatabase()->xclipFrame() != 0;
  if (exported.drawingPath.isEmpty() &&
      hasExtension(exported.path, L".dwg")) {  // the missing drawing itself is attached, and an import counts it anew
    // This must come before placeLike, which takes the reference origin and the scale from these
    // units; a zero global origin makes the reference origin zero.
    exported.units.globalOrigin = {};
    exported.units.unit *= dwgReferenceScale(exported.path, ScaleMode::TrueScale);
  }
  return placeLike(reference, reference.blockTransform(), reference.scaleFactors().x, exported.units, file);
}

void MsReferenceAttachment::setFile(const KyString& path) {
  m_fullFileSpec = path;
  m_attachName = makeRelativePath(path, currentV8Database()->getFileName());  // looked for first
}

// The scale is the entity's along its x axis; what the others differ by stays in the rotation.
Status MsReferenceAttachment::placeLike(const KyDbEntity& entity, const KyGeMatrix3d& transform, double scale,
                                        const MsReferenceUnits& attached, const MsDatabase& file) {
  m_flags.scale = MsReferenceFlags::Scale::True;
  // The reverse of computePlacement, which multiplies by the unit factor: an entity scaled by 50
  // whose units give a factor of 25 is stored with a scale of 2.
  m_scale = std::abs(scale) / computeReferenceScale(attached, ScaleMode::TrueScale);
  // Only the size of the x scale is divided out. Factors of (2, 4, -2) leave (1, 2, -1) in the
  // matrix, so stretching and mirroring are kept there.
  setRotation(transform * KyGeMatrix3d::scaling(1.0 / std::abs(scale)));
  m_masterOrigin = convertPointDwg2Dgn(KyGePoint3d() + transform.translationPart(), GlobalOrigin::Add);
  // This point of the attached model falls on the master origin.
  m_referenceOrigin = attached.globalOrigin;

  std::uint64_t id = 0;
  // A layer that belongs to no element leaves the level as it is.
  const MsLevels* levels = file.findElementIdForDwgId(entity.layer(), id) ? file.getLevelHeader() : nullptr;
  if (const MsLevel* level = levels ? levels->findByEntryId(id) : nullptr) setLevelId(level->getLevelId());

  std::vector<KyGePoint3d> polygon;
  bool isMask = false;
  if (Status status = readReferenceClip(entity, polygon, isMask); failed(status)) return status;
  // Has to follow the placement above, because the clip points are counted from the master origin.
  if (!polygon.empty()) setClipFromWorldPolygon(polygon, isMask);
  return Status::Ok;
}
