// Where every export begins: what it was asked for goes to the session, and the driver of the chosen generation runs.
#include "core/session/drivers.h"
#include "core/session/scopes.h"
#include "platform/host/runtime/rx.h"
#include "platform/system/folders.h"
#include "v7/translate/export.h"
#include "v8/translate/export.h"

namespace {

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
  if (session.isOutermost()) {
    session.exportOptions = options;
    if (request.origin && !session.exportOrigin) session.exportOrigin = usedOrigin(*request.origin);
  }
  const MsMappingScope mapping(options.mappingSetupName, TransDirection::Export);
  const bool isV8 = getExportFormat() == DgnFormat::V8;
  const KyString seeds = !seedFolder.isEmpty() ? seedFolder : isV8 ? moduleFolder() : moduleFolder() + L"\\v7";
  const Status status = (isV8 ? exportDwgToV8 : exportDwgToV7)(session, drawing, path, options, seeds, request);
  if (failed(status) && !session.failedEntity.isEmpty()) {
    kyutPrintf(L"\n%s cannot be converted", session.failedEntity.c_str());
  }
  return status;
}
