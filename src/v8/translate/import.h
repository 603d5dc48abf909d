// The import of a V8 model. Hosts and references enter it through convertModel, which serves both generations.
#pragma once

#include "core/session/drivers.h"

[[nodiscard]] Status importV8Model(MsModelBase* model, const MsDgnImportOptions& options, std::uint16_t optionWord,
                                   KyDbDatabase* drawing, BindReferences bind);
