// Where every export begins: what it was asked for goes to the session, and the driver of the chosen version runs.
#include "common/references/read_files.h"
#include "core/session/drivers.h"
#include "core/session/scopes.h"
#include "core/session/trans_setup.h"
#include "platform/host/runtime/rx.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"
#include "v7/translate/export.h"
#include "v8/translate/export.h"

namespace {

// The files that the conversion reads are safe before the first one is written.
Status reserveFiles(MsTransSession& session, const KyDbDatabase& drawing, const KyString& target) {
  session.referenceOutputFolder = splitPath(target).folderPath();
  reserveUnderlaySources(drawing, target);
  MsTransNameMaps& maps = session.nameMaps();
  // The check comes before the target reserves its own name on the next line; the other way round,
  // each export would find its target reserved and be refused.
  if (maps.getReservedFiles().contains(target)) return Status::TargetIsOpen;
  maps.reserveFile(target);
  if (const MsTransSetupBase* setup = currentTransSetup()) maps.reserveFile(setup->getSeedFileName());
  return Status::Ok;
}

// Automatic fit wins over a move to the origin, and a base point survives only together with the
// move. Asked for all three, the result keeps automatic fit alone.
MsDgnExportOrigin usedOrigin(const MsDgnExportOrigin& asked) {
  MsDgnExportOrigin origin = asked;
  if (origin.automaticFit) origin.moveToOrigin = false;
  if (!origin.moveToOrigin) origin.basePoint.reset();
  return origin;
}

}  // namespace

Status exportToDgn(MsTransSession& session, KyDbDatabase* drawing, const KyString& path,
                   const MsDgnExportOptions& options, const KyString& seedFolder, const MsExportRequest& request) {
  if (!drawing || path.isEmpty()) return Status::InvalidInput;
  // Only the outermost call settles the options, the origin and the reserved files. A nested
  // export leaves them as they are, though its own options and request still go to the driver.
  if (session.isOutermost()) {
    session.exportOptions = options;
    if (request.origin && !session.exportOrigin) session.exportOrigin = usedOrigin(*request.origin);
    if (Status status = reserveFiles(session, *drawing, path); failed(status)) return status;
  }
  const MsMappingScope mapping(options.mappingSetupName, TransDirection::Export);
  const bool isV8 = getExportFormat() == DgnFormat::V8;
  // The caller's folder wins. Without one, V8 looks in the module's folder and any other format in
  // the v7 folder below it.
  const KyString seeds = !seedFolder.isEmpty() ? seedFolder : isV8 ? moduleFolder() : moduleFolder() + L"\\v7";
  const Status status = (isV8 ? exportDwgToV8 : exportDwgToV7)(session, drawing, path, options, seeds, request);
  if (failed(status) && !session.failedEntity.isEmpty()) {
    kyutPrintf(L"\n%s cannot be converted", session.failedEntity.c_str());
  }
  return status;
}
