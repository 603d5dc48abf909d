#include "v7/geometry/line_style_converter.h"

#include <algorithm>

#include "core/session/trans_context.h"
#include "core/values/line_styles.h"
#include "v7/file/database.h"

namespace {

// As long as nobody has set the range of a design, it spans the whole plane; one that was set reaches to points far
// from all that has dashes. What is drawn tells the size then.
double widthOfDesign(MsV7Database& file) {
  constexpr double kWholePlane = 4294967295.0;
  KyGePoint3d low, high;
  file.getActiveModel()->getSettings()->getRange(low, high);
  const double width = high.x - low.x;
  const MsDrawnWidth& drawn = file.getDrawnWidth();
  if (drawn.isEmpty()) return width < kWholePlane ? width : 0.0;
  return std::min(width, drawn.width());
}

}  // namespace

Status MsV7LineStyleConverter::getLinetypeId(std::uint32_t lineStyle, KyDbObjectId& linetype) {
  MsV7Database* file = currentV7Database();
  if (!currentDwgDatabase() || !file) return Status::InvalidInput;
  if (file->getLinetypeForLineStyle(lineStyle, linetype)) return Status::Ok;
  const double dashUnit = standardDashUnit(widthOfDesign(*file));
  if (Status status = generateStandardLinetype(dashUnit, lineStyle, linetype); failed(status)) return status;
  file->setLinetypeForLineStyle(lineStyle, linetype);
  return Status::Ok;
}
