// The entities of a drawing on their way into a V8 file: blocks become shared cell definitions, the entities of a
// layout the elements of a model, attributes tags. All work on the current context.
#pragma once

#include "core/session/drivers.h"
#include "core/session/reference_files.h"

class KyDbEntity;
class MsElement;
class MsModel;

[[nodiscard]] Status exportBlocksToV8();
// In draw order. The elements are written into the model's file at the end.
[[nodiscard]] Status exportLayoutEntitiesToV8(KyDbObjectId layout, MsModel& model, const MsExportRequest& request);

// What a mapping application kept of a design element goes back into the element. Values of the given tag sets (null:
// none) become tags in the model.
void exportMapXDataToV8(const KyDbEntity& entity, MsElement& element, MsModel& model, const MsExportedTagSets* tagSets);
