// The entities of a drawing on their way into a V8 file: blocks become shared cell definitions, the entities of a
// layout the elements of a model, attributes tags. All work on the current context.
#pragma once

#include "core/session/drivers.h"
#include "v8/file/model.h"

class KyDbLayout;

[[nodiscard]] Status exportBlocksToV8();
// In draw order. The elements are written into the model's file at the end.
[[nodiscard]] Status exportLayoutEntitiesToV8(const KyDbLayout& layout, MsModel& model, const MsExportRequest& request,
                                              MsModel::Wrappers afterwards);

// What an element may answer for an entity that it has taken, though not with all that it names.
inline constexpr Status kConvertedAnyway{433};
