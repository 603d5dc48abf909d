// The import of a V7 design into the model space of a drawing. Hosts and references enter it through convertModel,
// which serves both versions.
#pragma once

#include "core/session/drivers.h"
#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;
class MsV7Database;
class MsV7Element;

namespace v7 {

[[nodiscard]] Status importModelSpace(MsModelBase* model, const MsDgnImportOptions& options, std::uint16_t optionWord,
                                      KyDbDatabase* drawing, BindReferences bind);
[[nodiscard]] Status importDesign(MsV7Database& file, KyDbDatabase& drawing);  // in the current context

// For those who walk the elements themselves.
bool isSkippedOnImport(std::uint8_t type, std::uint8_t level);  // converted by a table step, or not at all
[[nodiscard]] Status importElement(MsV7Element* element, KyDbBlockTableRecord* target, MsV7Database* file,
                                   KyDbObjectIdArray& ids);

}  // namespace v7
