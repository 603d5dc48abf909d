#include "v7/element/dash_scales.h"

#include "core/values/tolerance.h"
#include "platform/host/database/db_tables.h"
#include "v7/element/graphic_element.h"
#include "v7/file/database.h"

namespace {

constexpr std::uint32_t kFirstNamedStyle = 8;

// Drawing units of the running conversion in a master unit.
double unitsPerMaster(MsV7Database& file) {
  return file.getActiveModel()->getSettings()->getMasterUnitRatio() / MsTransContext::current()->unitScale();
}

}  // namespace

std::optional<double> MsV7DashScales::scaleOf(const KyDbEntity& entity, std::uint32_t lineStyle, MsV7Database& file) {
  if (lineStyle == 0) return std::nullopt;
  const double own = entity.linetypeScale() > kTiny ? entity.linetypeScale() : 1.0;
  const bool isNamed = lineStyle >= kFirstNamedStyle;
  const double scale = m_scaleOfDrawing * own * (isNamed ? dashesOf(lineStyle, file).scale : 1.0);
  // An import in another unit converts what is written, so that 1 says something too.
  const bool isConverted = isNamed && !dashesOf(lineStyle, file).isBuiltIn;
  return isConverted || std::abs(scale - 1.0) > kTiny ? std::optional(scale) : std::nullopt;
}

const MsKnownDashes& MsV7DashScales::dashesOf(std::uint32_t lineStyle, MsV7Database& file) {
  const auto [known, isNew] = m_dashes.try_emplace(lineStyle);
  MsKnownDashes& dashes = known->second;
  KyDbObjectId id;
  KyString name;
  if (!isNew || !file.getLinetypeForLineStyle(lineStyle, id) || !file.getLineStyleName(lineStyle, name)) return dashes;
  const KyDbOpened<KyDbLinetypeTableRecord> linetype(id, OpenMode::Read);
  if (!linetype) return dashes;
  const bool isMetric = file.getActiveModel()->getSettings()->getMasterUnitCode() != unitsystem::kEnglish;
  return dashes = compareWithKnownDashes(*linetype, name, isMetric, unitsPerMaster(file));
}

MsV7DashLength MsV7DashScales::lengthOf(std::uint32_t lineStyle, MsV7Database& file) {
  if (lineStyle < kFirstNamedStyle) return {.scale = lineStyle == 0 ? 0.0F : 1.0F};
  const MsKnownDashes& dashes = dashesOf(lineStyle, file);
  return {static_cast<float>(dashes.scale), !dashes.isBuiltIn};
}

void setDashScale(MsV7GrElement& element, double scale) {
  MsLineStyleModifiers& record = element.modifiers();
  record.flags |= MsLineStyleModifiers::kScale;
  record.scale = scale;
}

double dashScaleToDwg(std::uint32_t lineStyle, MsV7Database& file) {
  const double scale = lineStyle < kFirstNamedStyle ? 1.0 : unitsPerMaster(file);
  KyString name;
  const bool isBuiltIn = scale != 1.0 && file.getLineStyleName(lineStyle, name) && getBuiltInIndex(name) != 0;
  return isBuiltIn ? 1.0 : scale;
}
