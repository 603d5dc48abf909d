/*
 * Works out how long dashes become when lines pass between a drawing and a design, and records a
 * loss for sheets on which their length changes visibly. Styles below kFirstNamedStyle need no
 * lookup; for the others the linetype is compared with known dashes. MsV7DashScales remembers
 * these comparisons by style number, and also whether the drawing has dashes at all, so one object
 * belongs to one conversion. The free functions at the end store a scale in an element and find
 * the one for the way back to a drawing.
 */
#include "v7/element/dash_scales.h"

#include <unordered_set>

#include "common/drawing/readout.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/values/tolerance.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "v7/element/graphic_element.h"
#include "v7/file/database.h"

namespace {

constexpr std::uint32_t kFirstNamedStyle = 8;

// Drawing units of the running conversion in a master unit.
double unitsPerMaster(MsV7Database& file) {
  return file.getActiveModel()->getSettings()->getMasterUnitRatio() / MsTransContext::current()->unitScale();
}

// Outside of its sheets.
bool holdsDashes(const KyDbDatabase& drawing) {
  // Object ids are unique within a drawing, so linetypes and layers can share one set. The
  // linetypes must all be in before the layers are looked at.
  std::unordered_set<KyDbObjectId> dashed;  // linetypes, and layers of these
  (void)forEachRecord<KyDbLinetypeTable, KyDbLinetypeTableRecord>(drawing, [&](const auto& linetype) {
    if (linetype.numDashes() > 0) dashed.insert(linetype.objectId());
    return Status::Ok;
  });
  if (dashed.empty()) return false;
  (void)forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(drawing, [&](const auto& layer) {
    if (dashed.contains(layer.linetype())) dashed.insert(layer.objectId());
    return Status::Ok;
  });
  const auto isDashed = [&](KyDbObjectId id) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
    if (!entity) return false;
    // An entity that takes its linetype from the layer is judged by the layer, any other by its
    // own linetype.
    return dashed.contains(entity->linetype() == drawing.byLayerLinetypeId() ? entity->layer() : entity->linetype());
  };
  bool found = false;
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, [&](const KyDbBlockTableRecord& block) {
    // Model space has a layout like the sheets do, so it needs the exception to be searched.
    if (!block.layout().isNull() && block.objectId() != drawing.modelSpaceId()) return Status::Ok;
    // After the first hit the loops over the remaining blocks end at once.
    for (auto it = block.newIterator(); !found && !it->done(); it->step()) found = isDashed(it->entityId());
    return Status::Ok;
  });
  return found;
}

}  // namespace

std::optional<double> MsV7DashScales::scaleOf(const KyDbEntity& entity, std::uint32_t lineStyle, MsV7Database& file) {
  if (lineStyle == 0) return std::nullopt;
  // A scale of zero or less says nothing usable and counts as 1.
  const double own = entity.linetypeScale() > kTiny ? entity.linetypeScale() : 1.0;
  const bool isNamed = lineStyle >= kFirstNamedStyle;
  // The factors multiply: a drawing scale of 2 and an entity scale of 0.5 give 1 for style 3, and
  // then no scale is returned. A named style adds the factor from its comparison.
  const double scale = m_scaleOfDrawing * own * (isNamed ? dashesOf(lineStyle, file).scale : 1.0);
  // An import in another unit converts what is written, so that 1 says something too.
  const bool isConverted = isNamed && dashesOf(lineStyle, file).followsUnit;
  return isConverted || std::abs(scale - 1.0) > kTiny ? std::optional(scale) : std::nullopt;
}

const MsKnownDashes& MsV7DashScales::dashesOf(std::uint32_t lineStyle, MsV7Database& file) {
  // The entry is made before the lookups, so a style without a linetype or name keeps its default
  // entry and is not looked up again.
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
  // Style 0 has no dashes and gets length 0; the other numbered styles count as 1.
  if (lineStyle < kFirstNamedStyle) return {.scale = lineStyle == 0 ? 0.0F : 1.0F};
  const MsKnownDashes& dashes = dashesOf(lineStyle, file);
  return {static_cast<float>(dashes.scale), dashes.followsUnit};
}

// A drawing can keep them as long on paper as its scale says, and lengthen them by its annotation scale in model space
// only; in a design they grow and shrink with what a view shows.
void MsV7DashScales::tellLengthIn(const KyDbViewport& view, double scaleOfView) {
  const KyDbDatabase& drawing = *view.database();
  // With psltscale on, the scale of the view does not affect the dashes on paper; in the design it
  // always does.
  const double before = drawing.ltscale() * (drawing.psltscale() ? 1.0 : scaleOfView);
  const double after = linetypeScaleOfModel(drawing) * scaleOfView;
  constexpr double kVisible = 1.25;
  // Differences of up to a quarter are let pass. Lengths of 1 and 0.85 stay within 1.25 times the
  // smaller, 1.06, while 1 and 0.5 do not.
  if (std::max(before, after) <= kVisible * std::min(before, after)) return;
  // Searching the drawing means opening its entities, so it waits until a view differs, and the
  // answer is kept for later views.
  if (!m_isDrawingDashed) m_isDrawingDashed = holdsDashes(drawing);
  if (!*m_isDrawingDashed) return;
  // The block that owns the view leads to its sheet. If it cannot be opened, the null id yields no
  // sheet and nothing is recorded.
  const KyDbOpened<KyDbBlockTableRecord> paper(view.ownerId(), OpenMode::Read);
  const KyDbOpened<KyDbLayout> sheet(paper ? paper->layout() : KyDbObjectId(), OpenMode::Read);
  if (sheet) recordLossOnce(MsLoss::DashesOnPaper, sheet->name());
}

// Sets flag and value together and leaves the other modifiers of the element alone.
void setDashScale(MsV7GrElement& element, double scale) {
  MsLineStyleModifiers& record = element.modifiers();
  record.flags |= MsLineStyleModifiers::kScale;
  record.scale = scale;
}

double dashScaleToDwg(std::uint32_t lineStyle, MsV7Database& file) {
  const double scale = lineStyle < kFirstNamedStyle ? 1.0 : unitsPerMaster(file);
  KyString name;
  // A scale of 1 needs no lookup, and a style whose name is a built-in one is not scaled by the
  // unit.
  if (scale == 1.0 || (file.getLineStyleName(lineStyle, name) && getBuiltInIndex(name) != 0)) return 1.0;
  KyDbObjectId id;
  // Without a linetype to look at, the scale of the unit stands; only a linetype known to have no
  // dashes brings it back to 1.
  if (!file.getLinetypeForLineStyle(lineStyle, id)) return scale;
  const KyDbOpened<KyDbLinetypeTableRecord> linetype(id, OpenMode::Read);
  return linetype && linetype->numDashes() == 0 ? 1.0 : scale;
}
