// The two drivers that every conversion goes through: a model into a drawing, a drawing into a new design file. They
// hand the work on by the version of the file, and so live in src/api: convert_model.cpp and export_drawing.cpp.
#pragma once

#include <map>

#include "core/session/host_records.h"
#include "core/session/session.h"
#include "platform/host/database/db_object.h"
#include "platform/host/runtime/status.h"

class DgnTagSets;
class KyDbDatabase;
class MsModelBase;

// The option word goes to the model's file for the time of the call. A conversion that binds turns the references it
// made into blocks.
enum class BindReferences : bool { No, Yes };
[[nodiscard]] Status convertModel(MsTransSession& session, MsModelBase* model, const MsDgnImportOptions& options,
                                  std::uint16_t optionWord, KyDbDatabase* drawing, BindReferences bind);

// What an export can be given besides; null where the caller has none.
struct MsExportRequest {
  const KyDbObjectIdArray* onlyThese = nullptr;        // of the drawing's entities; empty: all
  DgnTagSets* tagSets = nullptr;                       // written into the design file
  std::map<KyString, KyString>* modelNames = nullptr;  // filled: layout name to model name
  const MsDgnExportOrigin* origin = nullptr;
  KyArray<MsDgnSkippedEntity>* skipped = nullptr;  // filled
};
// The folder holds the seeds; empty: the module's own. A seed file of the translation setup goes before them.
[[nodiscard]] Status exportToDgn(MsTransSession& session, KyDbDatabase* drawing, const KyString& path,
                                 const MsDgnExportOptions& options, const KyString& seedFolder,
                                 const MsExportRequest& request = {});
