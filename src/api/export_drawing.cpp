// Where every export begins: what it was asked for goes to the session, and the driver of the chosen generation runs.
#include "core/session/drivers.h"
#include "core/session/scopes.h"
#include "v7/file/export.h"

namespace {

MsDgnExportOrigin usedOrigin(const MsDgnExportOrigin& asked) {
  MsDgnExportOrigin origin = asked;
  if (origin.automaticFit) origin.moveToOrigin = false;
  if (!origin.moveToOrigin) origin.basePoint.reset();
  return origin;
}

}  // namespace

Status exportToDgn(MsTransSession& session, KyDbDatabase* drawing, const KyString& path,
                   const MsDgnExportOptions& options, const KyString&, const MsExportRequest& request) {
  if (!drawing || path.isEmpty()) return Status::InvalidInput;
  if (session.isOutermost()) {
    session.exportOptions = options;
    if (request.origin && !session.exportOrigin) session.exportOrigin = usedOrigin(*request.origin);
  }
  const MsMappingScope mapping(options.mappingSetupName, TransDirection::Export);
  if (getExportFormat() == DgnFormat::V8) return Status::NotAvailable;  // V8 files can't be written yet
  return exportDwgToV7(session, drawing, path, options, request);
}
