#include "v7/geometry/line_style_converter.h"

#include "core/session/trans_context.h"
#include "core/values/line_styles.h"
#include "v7/file/database.h"

Status MsV7LineStyleConverter::getLinetypeId(std::uint32_t lineStyle, KyDbObjectId& linetype) {
  MsV7Database* file = currentV7Database();
  if (!currentDwgDatabase() || !file) return Status::InvalidInput;
  if (file->getLinetypeForLineStyle(lineStyle, linetype)) return Status::Ok;
  const double dashUnit = standardDashUnit(*file->getActiveModel()->getSettings());
  if (Status status = generateStandardLinetype(dashUnit, lineStyle, linetype); failed(status)) return status;
  file->setIndexId(lineStyle, linetype);
  return Status::Ok;
}
