// Views as a drawing keeps them, by direction and twist, and as design files do, by a rotation from the world to the
// screen: first into the plane that the view looks at, then by the twist.
#pragma once

#include <functional>

#include "common/drawing/viewport_layout.h"
#include "platform/host/database/db_tables.h"

inline constexpr const wchar_t* kActiveViewports = L"*Active";  // the name of every tile on the screen

KyGeMatrix3d viewRotation(double twist, const KyGeVector3d& direction);
KyGeVector3d viewDirectionOf(const KyGeMatrix3d& rotation);
double viewTwistOf(const KyGeMatrix3d& rotation);  // -pi to pi

// From the target to the lower left corner of the view, that far behind the target.
KyGeVector3d viewCornerOffset(const MsViewportSettings& view, double depth);

void showView(const MsViewportSettings& view, KyDbAbstractViewTableRecord& record);

// The first tile takes the table's first record, the others get new ones. A record has its view, corners, grid switch
// and icon when it is handed on to be finished.
using MsFinishTile = std::function<void(const MsViewportSettings& view, KyDbViewportTableRecord& record)>;
[[nodiscard]] Status writeTiles(MsViewportLayout& layout, KyDbViewportTable& table, const MsFinishTile& finish);
