// How a drawing becomes V7 design files: one file for each layout, made in this order: settings and tables, then the
// layout's entities with what is attached to them.
#pragma once

#include "common/drawing/host_tag_sets.h"
#include "core/session/drivers.h"
#include "platform/host/geometry/ge.h"

class KyDbBlockTableRecord;
class KyDbEntity;
class KyDbLayout;
class MsV7Database;
class MsV7Element;

// Writes the model layout to the path and every paper layout that has a paper size to a file of its own beside it.
[[nodiscard]] Status exportDwgToV7(MsTransSession& session, KyDbDatabase* drawing, const KyString& path,
                                   const MsDgnExportOptions& options, const KyString& seedFolder,
                                   const MsExportRequest& request);
// One layout into a new design that has its header.
[[nodiscard]] Status exportLayoutToV7(KyDbDatabase& drawing, KyDbObjectId layout, MsV7Database& file,
                                      const MsExportRequest& request);

// The tables of the drawing that is being converted.
[[nodiscard]] Status exportLinetypesToV7();
[[nodiscard]] Status exportLayersToV7(bool isModelLayout);
[[nodiscard]] Status exportBlocksToV7(bool isModelLayout);  // and the figure that marks points; of a sheet only this
[[nodiscard]] Status exportUnplacedBlocksToV7();  // behind the entities, which make the blocks that they place
[[nodiscard]] Status exportViewsToV7();
[[nodiscard]] Status exportViewportsToV7(const KyDbLayout& layout);
[[nodiscard]] Status exportMLineStyleToV7();
[[nodiscard]] Status exportUcsToV7();

// The caller's tag sets, and a list of what they became.
[[nodiscard]] Status exportTagSetsToV7(DgnTagSets& sets, MsExportedTagSets& exported);

// Extended data becomes database linkages and properties of the element, and tags that point at it. They go to the
// model, or into the cell that the element is a component of. Only with tag sets does it become values of them.
void exportXDataToV7(const KyDbEntity& entity, MsV7Element& element, MsV7Element* cell = nullptr,
                     const MsExportedTagSets* tagSets = nullptr);
