#include "v7/element/dash_scales.h"

#include <algorithm>

#include "core/session/scopes.h"
#include "core/values/colors.h"
#include "core/values/nesting.h"
#include "core/values/tolerance.h"
#include "platform/host/database/db_database.h"
#include "v7/element/graphic_element.h"
#include "v7/file/database.h"

namespace {

constexpr std::uint32_t kFirstNamedStyle = 8;

std::uint32_t lineStyleWithin(MsBlockStack references, const KyDbEntity& entity) {
  const MsBlockScope inside(references);
  std::uint32_t style = 0;
  (void)convertLineStyleDwg2DgnV7(entity.linetype(), style, &entity);
  return style;
}

// Drawing units of the running conversion in a master unit.
double unitsPerMaster(MsV7Database& file) {
  return file.getActiveModel()->getSettings()->getMasterUnitRatio() / MsTransContext::current()->unitScale();
}

}  // namespace

std::uint32_t MsV7DashScales::lineStyleOf(const KyDbEntity& entity) const {
  std::uint32_t style = 0;
  (void)convertLineStyleDwg2DgnV7(entity.linetype(), style, &entity);  // there is a file
  const bool isOfReference = style == 0 && !m_place.empty() && MsTransContext::current()->blockReferences().empty();
  return isOfReference ? lineStyleWithin(m_place, entity) : style;
}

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

KyDbObjectId MsV7DashScales::findDashedReference(KyDbObjectId block, const KyDbDatabase& drawing, int depth) {
  const auto [known, isNew] = m_dashedReferences.try_emplace(block);  // also while a block that shows itself leads here
  if (!isNew || depth > kDeepestNesting) return known->second;
  for (const KyDbObjectId id : drawing.referencesTo(block)) {
    const KyDbOpened<KyDbEntity> reference(id, OpenMode::Read);
    if (!reference) continue;
    const bool hasDashes =
        lineStyleWithin({}, *reference) != 0 || !findDashedReference(reference->ownerId(), drawing, depth + 1).isNull();
    if (hasDashes) return m_dashedReferences[block] = id;
  }
  return {};
}

MsV7DashedPlace::MsV7DashedPlace(const KyDbBlockTableRecord& block, const KyDbEntity* converted, MsV7Database& file)
    : m_scales(file.conversionData<MsV7DashScales>()), m_saved(std::exchange(m_scales.m_place, {})) {
  const KyDbDatabase& drawing = *block.database();
  KyDbObjectId next = m_scales.findDashedReference(block.objectId(), drawing);
  while (!next.isNull() && std::ssize(m_references) <= kDeepestNesting) {
    const KyDbOpened<KyDbEntity>& reference = m_references.emplace_back(next, OpenMode::Read);
    if (!reference) break;
    m_scales.m_place.insert(m_scales.m_place.begin(), reference.get());
    next = m_scales.findDashedReference(reference->ownerId(), drawing);
  }
  if (converted && m_scales.m_place.empty()) m_scales.m_place = {converted};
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
