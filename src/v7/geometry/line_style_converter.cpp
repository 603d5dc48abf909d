#include "v7/geometry/line_style_converter.h"

#include "core/session/trans_context.h"
#include "core/values/line_styles.h"
#include "core/values/units.h"
#include "v7/file/database.h"

namespace {

// The dashes are fractions of the model's width.
double dashUnit(MsV7Database& file) {
  KyGePoint3d low, high;
  file.getActiveModel()->getSettings()->getRange(low, high);
  const double width = convertLengthDgn2Dwg(high.x - low.x);
  return width < 1e-7 ? 1.0 : width;
}

}  // namespace

Status MsV7LineStyleConverter::getLinetypeId(std::uint32_t lineStyle, KyDbObjectId& linetype) {
  MsV7Database* file = currentV7Database();
  if (!currentDwgDatabase() || !file) return Status::InvalidInput;
  if (file->getLinetypeForLineStyle(lineStyle, linetype)) return Status::Ok;
  if (Status status = generateStandardLinetype(dashUnit(*file), lineStyle, linetype); failed(status)) return status;
  file->setIndexId(lineStyle, linetype);
  return Status::Ok;
}
