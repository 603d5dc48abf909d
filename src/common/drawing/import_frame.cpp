/*
 * Surrounds a model import with the state it needs and then completes the drawing. runModelImport
 * notes the external references that exist beforehand, sets options, context and global origin for
 * the caller's import function, and afterwards binds or resolves references, rescales dashes and
 * updates the extents. While it runs, the innermost session holds an ImportState, from which
 * isUsersReference and mayShareReference answer. A failed import does not skip the steps behind
 * it; the statuses gather in one FirstFailure.
 */
#include "common/drawing/import_frame.h"

#include "common/drawing/new_dashes.h"
#include "common/references/attached_files.h"
#include "common/references/read_files.h"
#include "common/references/reference_modes.h"
#include "common/references/sources.h"
#include "core/session/first_failure.h"
#include "core/session/options.h"
#include "core/session/reference_files.h"
#include "core/session/scopes.h"
#include "core/session/support_files.h"
#include "core/session/temporary_folder.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/runtime/services.h"

namespace {

// Whatever the caller asked for, references become drawings, so that there is something to bind.
MsDgnImportOptions optionsForBinding(MsDgnImportOptions options, const KyString& folder) {
  // Only the mode bits are replaced; the other bits of the translation option stay as the caller
  // set them.
  options.translationOption = (options.translationOption & ~referencemode::kModeBits) | referencemode::kDrawings;
  options.drawingFolder = folder;
  return options;
}

Status bindDrawingsIn(const KyString& folder, KyDbDatabase& drawing, const MsReferenceBlocks& usersReferences) {
  // Erasing and forgetting follow even when binding failed, because the folder was made for this
  // import alone and nothing may go on pointing into it. The caller still gets the status of the
  // binding.
  const Status status = bindReferenceXrefs(drawing, TransDirection::Import, usersReferences);
  eraseReferencesInto(drawing, folder);
  if (MsTransNameMaps* maps = activeNameMaps()) maps->forgetDrawingsIn(folder);
  return status;
}

struct ImportState final : MsDriverState {
  ImportState(MsReferenceBlocks references, BindReferences binds)
      : usersReferences(std::move(references)), bind(binds) {}
  MsReferenceBlocks usersReferences;
  BindReferences bind;
};

// Null when no session runs, when it has no driver state, or when that state is of another type.
const ImportState* currentState() {
  const MsTransSession* session = MsTransSession::innermost();
  return session ? dynamic_cast<const ImportState*>(session->driverState.get()) : nullptr;
}

// Locked layers too.
void adjustTexts(KyDbDatabase& drawing, const KyDbObjectIdArray& texts) {
  if (texts.isEmpty()) return;
  const std::vector<KyDbObjectId> locked = unlockLockedLayers(&drawing);
  (void)kydbForceTextAdjust(texts);  // one that cannot be adjusted stays where the design has it
  relockLayers(locked);
}

Status updateExtents(KyDbDatabase& drawing) {
  KyDbOpened<KyDbBlockTableRecord> modelSpace(drawing.modelSpaceId(), OpenMode::Read);
  if (!modelSpace) return modelSpace.status();
  const bool isEmpty = modelSpace->newIterator()->done();
  // Closed first, so that the record is not held open while the extents are computed or set.
  modelSpace.close();
  if (!isEmpty) return drawing.updateExt();
  drawing.setExtmin({});
  drawing.setExtmax({});
  return Status::Ok;
}

}  // namespace

bool fillsUsedDrawing(const MsDatabaseBase& file) {
  // An import nested in another gets false, even with the same setting in its file.
  return file.getSettingsRecord().drawingUse == MsDgnImportOptions::kIntoUsedDrawing &&
         MsTransContext::current() == MsTransContext::root();
}

KyString nameByTheWay(const KyString& path, const KyString& drawingPath, const MsDatabaseBase& file) {
  // A way such as "..\img\a.png" climbs one folder and is kept; "..\..\img\a.png" climbs two, so
  // the full path is returned.
  const KyString way = makeRelativePath(path, drawingPath);
  const bool isSavedElsewhere = file.getSettingsRecord().drawingUse == MsDgnImportOptions::kIntoUsedDrawing;
  return isSavedElsewhere || way.startsWith(L"..\\..\\") ? path : way;
}

bool isUsersReference(KyDbObjectId block) {
  const ImportState* state = currentState();
  return state && state->usersReferences.contains(block);
}

bool mayShareReference(KyDbObjectId block) {
  // currentState() cannot be null on the right-hand side: isUsersReference was true there, and
  // that needs a state.
  return !isUsersReference(block) || currentState()->bind == BindReferences::No;
}

Status runModelImport(MsModelBase& model, const MsDgnImportOptions& options, std::uint16_t optionWord,
                      KyDbDatabase& drawing, BindReferences bind, const MsModelImport& import) {
  if (!currentTransSetup()) return Status::OutOfMemory;
  MsDatabaseBase& file = *model.getDatabase();
  // Drawings that are only made to be bound: older ones elsewhere may show what the references showed then.
  std::optional<MsTemporaryFolder> drawings;
  // An empty path means that there is no folder to work in; the import ends here, before it has
  // touched the drawing.
  if (bind == BindReferences::Yes && drawings.emplace().path().isEmpty()) return Status::FileNotFound;
  // Taken before anything is attached, since later the user's references could not be told from
  // new ones. The session state gets a copy; this set is needed again for binding and naming.
  const MsReferenceBlocks usersReferences = findReferenceBlocks(drawing);
  if (MsTransSession* session = MsTransSession::innermost())
    session->driverState = std::make_unique<ImportState>(usersReferences, bind);
  // What the import adds gets handles from this one on. Layers with a lower handle count as the
  // user's when the dashes are fitted.
  const std::uint64_t firstNew = drawing.nextHandle();
  MsNewDashes dashes{.firstOfImport = firstNew};
  FirstFailure steps;
  {
    // The guards and the context last until this block closes. The steps behind it run without
    // them, so MsTransContext::current() is then null or that of an enclosing import.
    const MsImportOptionsGuard optionsGuard(file, drawings ? optionsForBinding(options, drawings->path()) : options,
                                            optionWord);
    const MsTransContext context(&drawing, &file, TransDirection::Import, &model);
    const MsModelSettingsBase* settings = model.getSettings();
    const MsGlobalOriginGuard originGuard(settings ? settings->getGlobalOrigin() : KyGePoint3d());
    if (MsTransContext::root() == &context && referencemode::of(options) != referencemode::kOwnFileOnly) {
      reserveAttachedFiles(file);
    }
    bool attachedReferences = false;
    // A failure is noted and not returned, so what did get into the drawing still passes through
    // the steps below.
    steps.add(import(attachedReferences));
    // Both values are copied out now, because the context ends with the block and the dashes are
    // fitted after it.
    dashes.designLinetypeScale = context.designLinetypeScale;
    dashes.usersLinetypes = MsTransContext::root()->usersLinetypes();
    adjustTexts(drawing, file.getImportedTexts());
    if (MsTransContext::root() == &context && !fillsUsedDrawing(file)) {
      const MsReferenceSource source = sourceOfImport(model, file.getFileName(), model.getName());
      const bool showsNested = !file.getAttachedFiles().empty() || !findReferenceBlocks(drawing).empty();
      tellSource(drawing, getDatabaseFileName(drawing), source, showsNested);
    }
    // References that are to be bound are left out here; bindDrawingsIn deals with them once the
    // context has ended.
    if (bind == BindReferences::No && attachedReferences) steps.add(kydbResolveCurrentXRefs(&drawing, false, true));
    if (bind == BindReferences::No && MsTransContext::root() == &context)
      nameReferencesByTheWay(drawing, getDatabaseFileName(drawing), options, usersReferences);
  }
  Status bound = Status::Ok;
  // There is a folder exactly when bind is BindReferences::Yes, so in other imports bound stays
  // Ok.
  if (drawings) {
    const MsReentryGuard guard(&model);
    bound = bindDrawingsIn(drawings->path(), drawing, usersReferences);
    steps.add(bound);
  }
  // fitNewDashes opens the new entities for writing and needs their layers unlocked.
  const std::vector<KyDbObjectId> locked = unlockLockedLayers(&drawing);
  fitNewDashes(drawing, firstNew, dashes);
  relockLayers(locked);
  // After a failed binding the extents and the layer table stay as they are. The status returned
  // may be that of an earlier step.
  if (failed(bound)) return steps.status();
  steps.add(updateExtents(drawing));
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  // Left to the outermost import, whose own context is gone by now, and done only for the drawing
  // that the host is working in.
  if (!MsTransContext::current() && services && services->workingDatabase() == &drawing) applyCurDwgLayerTableChanges();
  return steps.status();
}
