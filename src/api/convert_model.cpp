// The entry of every import. It stands here because only the module's frame knows files of all versions.
#include "core/session/drivers.h"
#include "core/session/scopes.h"
#include "core/values/line_style_bridge.h"
#include "v7/translate/import.h"
#include "v8/translate/import.h"

Status convertModel(MsTransSession& session, MsModelBase* model, const MsDgnImportOptions& options,
                    std::uint16_t optionWord, KyDbDatabase* drawing, BindReferences bind) {
  MsDatabaseBase* file = model ? model->getDatabase() : nullptr;
  if (!file || !drawing) return Status::InvalidInput;
  if (session.isOutermost() || session.importOptions()) session.importOptions() = options;
  MsLoadedDgnFileScope loaded(file->getFileName());
  MsMappingScope mapping(options.mappingSetupName, TransDirection::Import);
  if (!file->isV7()) return importV8Model(model, options, optionWord, drawing, bind);
  return v7::importModelSpace(model, options, optionWord, drawing, bind);
}
