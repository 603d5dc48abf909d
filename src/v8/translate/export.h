// The export of a drawing into a new V8 file. Hosts and references enter it through exportToDgn, which serves both
// versions.
#pragma once

#include "core/session/drivers.h"

[[nodiscard]] Status exportDwgToV8(MsTransSession& session, KyDbDatabase* drawing, const KyString& path,
                                   const MsDgnExportOptions& options, const KyString& seedFolder,
                                   const MsExportRequest& request);
