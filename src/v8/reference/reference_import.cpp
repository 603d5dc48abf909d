// Whether an attachment becomes anything in the drawing, what it becomes, and where that lies.
#include "common/drawing/import_frame.h"
#include "common/references/attached_files.h"
#include "common/references/reference_modes.h"
#include "common/references/underlays.h"
#include "common/references/xref_import.h"
#include "core/session/losses.h"
#include "core/session/session.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/text_helpers.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/system/files.h"
#include "v8/file/database.h"
#include "v8/reference/attached_levels.h"
#include "v8/reference/reference_attachment.h"
#include "v8/tables/level.h"

namespace {

// The determinant covers the linear part and the length covers the translation; both have to be
// finite.
bool isFinite(const KyGeMatrix3d& matrix) {
  return std::isfinite(matrix.determinant()) && std::isfinite(matrix.translationPart().length());
}

// A file can hold any numbers; a reference that has no size or no place is left out.
bool isUsable(const MsReferencePlacement& placement) {
  // The finite test is needed as well, because NaN is unequal to 0.0 and would pass the second
  // one. A mirrored placement has a negative determinant and is accepted.
  return isFinite(placement.transform) && placement.transform.determinant() != 0.0;
}

// Also the one that was current before, which is frozen when the import ends.
bool isFrozen(const KyDbLayerTableRecord& layer, const MsDatabase& file) {
  std::uint64_t id = 0;
  // The level is asked only when the drawing is not one already in use and the layer belongs to an
  // element; otherwise the layer's own state decides alone.
  const bool isNew = !fillsUsedDrawing(file) && file.findElementIdForDwgId(layer.objectId(), id);
  const MsLevel* level = isNew ? file.getLevelHeader()->findByEntryId(id) : nullptr;
  return layer.isFrozen() || (level && level->isFrozen());
}

}  // namespace

// Ok with empty ids means that the attachment was left out on purpose, which is not a failure.
// Errors are returned only for what should have been converted.
Status MsReferenceAttachment::appendToDwg(KyDbBlockTableRecord& owner, KyDbObjectIdArray& ids) {
  ids = {};
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  if (isTooDeep(*file)) return Status::Ok;
  const MsDgnImportOptions& options = file->getSettingsRecord();
  MsTransContext* context = MsTransContext::current();
  if (options.drawingUse == MsDgnImportOptions::kIntoUsedDrawing && m_flags.doNotDisplayAsNested) {
    if (context == MsTransContext::root()) reportSkippedReference(findFile(*file));  // within others none would show
    return Status::Ok;
  }
  // Set before the attached file is converted, because isTooDeep reads it from the contexts within
  // as the depth of an enclosing one.
  context->setNestDepth(m_nestDepth);

  // Both questions probe the disk, so the content found there counts for more than the name's
  // extension.
  switch (chooseReferenceRoad(options, isDgnFile(Probe::Yes), isOtherFile(Probe::Yes))) {
    case ReferenceRoad::Drawing:
      tellOtherFile(*file);
      return importAsXref(owner, *file, ids);
    case ReferenceRoad::Underlay:
      tellOtherFile(*file);
      return importAsUnderlay(owner, *file, ids);
    case ReferenceRoad::LeftOut:
      reportSkippedReference(findFile(*file));
      return Status::Ok;
  }
  return Status::Ok;
}

// The bare name is looked for beside the design before the whole path is tried, which is that of another computer
// often.
void MsReferenceAttachment::tellOtherFile(const MsDatabase& file) const {
  if (file.getSettingsRecord().translationOption & referencemode::kInsideSelfAttachment) return;  // told outside
  // Only when a file also lies at the full path can the one that was found be a different one, so
  // otherwise nothing is told.
  const KyString wanted = expectedReferencePath(m_fullFileSpec, file.getFileName());
  if (!m_fullFileSpec.isEmpty() && fileExists(wanted)) reportOtherFile(wanted, findFile(file), file.getFileName());
}

// Each enclosing context holds the nest depth of the attachment that led on from it.
bool MsReferenceAttachment::isTooDeep(MsDatabase& file) const {
  const MsTransContext* enclosing = MsTransContext::current()->previous();
  // The outermost file has no enclosing depth to compare with; the option alone decides, and 0
  // leaves out its attachments.
  if (!enclosing) return getConversionOptionValue() == 0;
  // A shallow import accepts attachments one context down, and none from the second on.
  if (isImportShallow() && enclosing->previous()) return true;
  const bool isSheetView = file.getActiveModel() && file.getActiveModel()->isSheet() && !isOtherFile(Probe::Yes);
  // A depth has to reach as far as the context is away. With a depth of 1 on the outermost
  // context, an attachment one context down passes (1 < 1 is false) and one two down is too deep
  // (1 < 2). A sheet that shows a model of its own file starts at 0, which grants one level more.
  // A negative depth sets no limit.
  for (std::int32_t levels = isSheetView ? 0 : 1; enclosing; enclosing = enclosing->previous(), ++levels) {
    if (enclosing->getNestDepth() >= 0 && enclosing->getNestDepth() < levels) return true;
  }
  return false;
}

KyString MsReferenceAttachment::findFile(const MsDatabase& file) const {
  if (namesNoFile()) return file.getFileName();
  const KyString found = findAttachedFile(file.getFileName(), m_fullFileSpec, m_attachName);
  if (!found.isEmpty()) return found;
  // Nothing was found, so this is only where the file would lie; a caller still has to ask whether
  // it exists. The full path goes before the name as typed.
  return expectedReferencePath(m_fullFileSpec.isEmpty() ? m_attachName : m_fullFileSpec, file.getFileName());
}

bool MsReferenceAttachment::isDgnFile(Probe probe) const {
  if (namesNoFile()) return true;
  // Without a probe or a current database the path stays empty, and the extensions of the stored
  // names decide.
  const MsDatabase* file = probe == Probe::Yes ? currentV8Database() : nullptr;
  if (const KyString path = file ? findFile(*file) : KyString(); fileExists(path)) {
    MsDatabaseBase* attached = nullptr;
    // A file that is there is judged by opening it: one named .dgn that yields no database is not
    // taken for a DGN file.
    return succeeded(openAttachedFile(path, attached)) && attached;
  }
  return hasExtension(getAttachName(Prefix::Stripped), L".dgn") || hasExtension(m_fullFileSpec, L".dgn");
}

bool MsReferenceAttachment::isOtherFile(Probe probe) const {
  if (namesNoFile()) return false;
  const MsDatabase* file = currentV8Database();
  if (!file) return true;
  const auto isOwn = [&](const KyString& path) { return !path.isEmpty() && isSameFile(path, file->getFileName()); };
  // The stored names are compared first, and the search on the disk runs only if neither is this
  // file and the caller allows it.
  return !isOwn(m_attachName) && !isOwn(m_fullFileSpec) && !(probe == Probe::Yes && isOwn(findFile(*file)));
}

KyDbObjectId MsReferenceAttachment::findLayer(MsDatabase& file) const {
  KyDbObjectId layer;
  // Falls back to layer zero, so that an attachment whose level has no layer still lies on one.
  return file.findDwgLayerIdForLevel(getLevelId(), layer) ? layer : file.getLayerZeroId();
}

// Then the file has it as not displayed, and it must show again with its layer.
bool MsReferenceAttachment::isHiddenByLayer(MsDatabase& file, LayerHides when) const {
  const KyDbOpened<KyDbLayerTableRecord> layer(findLayer(file), OpenMode::Read);
  return layer && (isFrozen(*layer, file) || (when == LayerHides::WhenFrozenOrOff && layer->isOff()));
}

ScaleMode MsReferenceAttachment::getScaleMode() const {
  return m_flags.scale == MsReferenceFlags::Scale::True ? ScaleMode::TrueScale : ScaleMode::Uors;
}

// The factor is the scale of the drawing's object for an attachment's scale of 1.
MsReferencePlacement MsReferenceAttachment::computePlacement(const MsReferenceUnits& attached,
                                                             double unitFactor) const {
  KyGeMatrix3d rotation = m_rotation.ToMatrix();
  // The negated comparison also catches NaN; a rotation without size is replaced by none, while
  // the scale is kept.
  if (!(std::abs(rotation.determinant()) >= kTiny)) rotation = {};
  KyGeVector3d toOrigin = attached.toDrawing(m_referenceOrigin).toVector();
  // The reference origin is scaled by the factor that belongs to the attached units and not by
  // unitFactor, which can differ when a drawing is attached as it is.
  toOrigin = toOrigin.transformBy(rotation) * (m_scale * computeReferenceScale(attached, getScaleMode()));

  MsReferencePlacement placement{rotation * KyGeMatrix3d::scaling(m_scale * unitFactor), m_scale * unitFactor};
  // Solves the placement formula for its constant part. Without rotation, with a scale of 2,
  // factors of 1, a master origin at 10 and a reference origin at 4, the translation is 10 - 8 =
  // 2, and the reference point 4 lands on 2 + 2 x 4 = 10.
  placement.transform.setTranslationPart(convertPointDgn2Dwg(m_masterOrigin).toVector() - toOrigin);
  return placement;
}

void MsReferenceAttachment::recordHostObject(KyDbObjectId id, MsDatabase& file, KyDbObjectIdArray& ids) const {
  // Kept in both directions. postProcessDependencies finds the object through the first link when
  // it sets the clip.
  file.setDwgIdForElement(getElementId(), id);
  file.setElementIdForDwgId(id, getElementId());
  ids.append(id);
}

Status MsReferenceAttachment::importAsXref(KyDbBlockTableRecord& owner, MsDatabase& file, KyDbObjectIdArray& ids) {
  const KyString path = findFile(file);
  MsDatabaseBase* attached = nullptr;
  if (Status status = openAttachedFile(path, attached); failed(status)) return status;
  // Opening can succeed without giving a database; a .dwg file is then attached as it is, without
  // a model to look up.
  const bool isDrawing = !attached && hasExtension(path, L".dwg");
  if (!attached && !isDrawing && !isDgnFile(Probe::No)) {
    // Reporting and returning Ok leaves out this one attachment and lets the import go on. A
    // missing file with a .dgn name does not end here, because isDgnFile goes by the name without
    // a probe.
    return (fileExists(path) ? reportUnreadableReference : reportMissingReference)(path), Status::Ok;
  }
  MsModelBase* model = findModelByName(attached, m_modelName);
  // A model that is missing is taken to count like its master.
  const MsReferenceUnits units = model || isDrawing ? computeReferenceUnits(model) : unitsOfMaster();
  const MsReferencePlacement placement = computePlacement(
      units, isDrawing ? dwgReferenceScale(path, getScaleMode()) : computeReferenceScale(units, getScaleMode()));
  // Checked before anything is added to the owner.
  if (!isUsable(placement)) return Status::InvalidInput;
  if (!isDgnImportUnitConversionOn()) MsTransContext::current()->setReferenceScale(placement.scale);

  // The low byte of the option word is replaced by the raster flag: 0x1234 becomes 0x1201 with
  // rasters shown and 0x1200 without. An attachment that is not displayed merely because its layer
  // is frozen is passed on as displayed. The callbacks hold references to locals and parameters,
  // so they must not outlive this call.
  const MsXrefRequest request{
      .path = path,
      .modelName = m_modelName,
      .options = file.getSettingsRecord(),
      .optionWord = static_cast<std::uint16_t>((file.getOptionWord() & 0xFF00) | m_flags.showRasterReferences),
      .placement = placement,
      .layer = findLayer(file),
      .isDisplayed = m_flags.displayed || isHiddenByLayer(file, LayerHides::WhenFrozen),
      .isOverlay = m_flags.doNotDisplayAsNested,
      .labels = {m_logicalName, m_description, m_nestDepth},
      .makeBlockName = [&](const KyString& name) { return file.legalizeBlockName(name, NameSide::Host); },
      .findHiddenLayers = [&] { return MsAttachedLevels(file, getElementId()).findHiddenLayers(); }};
  MsXrefResult result;
  if (Status status = convertReferenceToXref(owner, request, result); failed(status)) return status;
  // Whether it is a view on a sheet is known only from the conversion's result; the viewport is
  // then made here in place of a block reference.
  if (result.isSheetView) return toSheetViewport(owner, file, ids);
  if (result.reference.isNull()) return Status::Ok;
  if (result.isPlaceholder) file.requestXrefResolve();
  recordHostObject(result.reference, file, ids);
  return Status::Ok;
}

Status MsReferenceAttachment::importAsUnderlay(KyDbBlockTableRecord& owner, MsDatabase& file, KyDbObjectIdArray& ids) {
  const KyString path = findFile(file);
  MsModelBase* model = nullptr;
  // Ok without a model is passed on as Ok, so the attachment is left out without an error.
  if (Status status = openReferenceTarget(path, m_modelName, m_logicalName, m_nestDepth, model);
      failed(status) || !model)
    return status;
  const MsReferenceUnits units = computeUnderlayUnits(*model->getSettings(), usesMasterUnits());
  const MsUnderlayRequest request{
      .path = path,
      .modelName = model->getName(),
      .placement = computePlacement(units, computeReferenceScale(units, getScaleMode())),
      .layer = findLayer(file),
      .isOn = m_flags.displayed || isHiddenByLayer(file, LayerHides::WhenFrozenOrOff),
      .showsRasters = m_flags.showRasterReferences,
      .makeDefinitionName = [&](const KyString& name) { return file.legalizeUnderlayName(name); }};
  if (!isUsable(request.placement)) return Status::InvalidInput;
  const MsAttachedLevels levels(file, getElementId());
  // The levels that this attachment hides are taken out by the callback, which asks the
  // attachment's own level data by element id.
  recordShownLevels(*model, [&](const MsLevelbase& level) { return levels.hides(level); });
  KyDbObjectId id;
  // The links are recorded only after this has succeeded, so a failed underlay leaves no null id
  // behind.
  if (Status status = appendUnderlay(owner, request, id); failed(status)) return status;
  recordHostObject(id, file, ids);
  return Status::Ok;
}
