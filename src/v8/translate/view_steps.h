// The steps of both drivers that read or fill view groups and their views. All work on the current context.
#pragma once

#include <optional>

#include "platform/host/database/db_object.h"

class KyDbLayout;
class MsModel;
class MsViewGroup;

// Whether all open views of the group hide a level of the model (attachment 0) or of one of its attachments (by the DGN
// id). Nothing without a group, or when its views do not know the level.
std::optional<bool> isLevelHidden(const MsViewGroup* group, std::uint64_t attachment, std::uint32_t levelId);

// The current colour, weight, layer and linetype, and what the first view shows.
[[nodiscard]] Status importActiveSettings(const MsViewGroup& group);

struct MsSheetView {  // what the layout of a sheet shows first, in drawing units
  KyGePoint3d corner;
  double width = 1.0;
  double height = 1.0;
  KyGePoint2d center;
  KyDbObjectIdArray frozenLayers;  // there only
};
MsSheetView findSheetView(MsModel& sheet);

[[nodiscard]] Status exportViewsToV8();
// The view group of a layout bears the name of its model.
[[nodiscard]] Status exportModelViewportsToV8(const KyString& modelName);
[[nodiscard]] Status exportSheetViewportToV8(const KyDbLayout& layout, const KyString& modelName);
std::uint64_t findViewGroupId(const KyString& modelName);  // its DGN id, once it is saved; 0 without one
