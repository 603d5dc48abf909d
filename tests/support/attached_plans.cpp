/*
 * Writes a plan given in metres as a V7 or V8 design file, and works out which lines a drawing
 * still shows. Plan::save picks the writer; both take points through Units and clips through
 * clipPoints, so a plan means the same in either version. visibleLines starts at model space and
 * goes down through blocks and external references, dropping what layers hide and asking clipShows
 * about the middle of each line at every reference on the way up.
 */
#include "tests/support/attached_plans.h"

#include <limits>

#include "data/v7_design.h"
#include "data/v8_design.h"
#include "platform/dgn/file/attachment.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_underlay.h"

namespace {

constexpr const char* kLevelNames[] = {"", "One", "Two", "Three"};

// Turns metres into file units; uor is the length of one such unit in metres. In feet an inch has
// 8000 of them in both versions, otherwise a metre has 10,000 in V8 and 1,000,000 in V7. Only
// files in feet have an origin away from zero: x = 0.3048 m becomes 500000 + 96000 = 596000.
struct Units {
  Units(bool isInFeet, bool isV8)
      : uor(isInFeet ? 0.0254 / 8000
            : isV8   ? 1e-4
                     : 1e-6),
        origin(isInFeet ? KyGePoint3d{5e5, -7e5, 0} : KyGePoint3d()) {}
  KyGePoint3d operator()(const KyGePoint3d& metres) const { return origin + metres.toVector() / uor; }
  double uor;
  KyGePoint3d origin;
};

// Closes each ring by repeating its first corner and puts a separator before each mask. A
// rectangle with one rectangular mask gives 5 + 1 + 5 = 11 points. The separator is not divided by
// uor, since it has to arrive as the exact value. Corners are relative to the attachment point, so
// no origin is added.
std::vector<KyGePoint2d> clipPoints(const PlanAttachment& attachment, double uor, double separator) {
  std::vector<KyGePoint2d> points;
  const auto add = [&](const std::vector<KyGePoint2d>& ring) {
    for (std::size_t i = 0; !ring.empty() && i <= ring.size(); ++i) {
      points.push_back({ring[i % ring.size()].x / uor, ring[i % ring.size()].y / uor});
    }
  };
  add(attachment.clip);
  for (const auto& mask : attachment.masks) points.push_back({separator, separator}), add(mask);
  return points;
}

v7words::Words v7Attachment(const PlanAttachment& attachment, const Units& master) {
  using namespace v7words;
  // "from" lies in the attached file and takes that file's units and origin, while "at" and the
  // clip take those of the plan.
  const Units own(attachment.isInFeet, false);
  const auto point = [](const KyGePoint3d& at) {
    return join({integer(std::llround(at.x)), integer(std::llround(at.y)), integer(std::llround(at.z))});
  };
  std::uint16_t levels = 0xFFFF;
  // Level 1 is the lowest bit, so switching off level 2 leaves 0xFFFD. Levels must lie between 1
  // and 16.
  for (int level : attachment.levelsOff) levels &= static_cast<std::uint16_t>(~(1 << (level - 1)));
  const double cos = std::cos(attachment.angle), sin = std::sin(attachment.angle);
  const std::vector<KyGePoint2d> clip = clipPoints(attachment, master.uor, -2147483648.0);
  // Fields are found by their position, and Words(n) fills the stretches between them, so a change
  // in one length moves all that follows. The scale includes the ratio of the units: a file in
  // feet attached to a plan in metres at scale 1 gets 0.0254 / 8000 / 1e-6 = 3.175. The number of
  // clip points comes last, directly before the points.
  Words body = join({{static_cast<std::uint16_t>(attachment.file.size())},
                     ansi(attachment.file.substr(0, 65), 66),
                     {0x6E, static_cast<std::uint16_t>(attachment.isDisplayed ? 2 : 0)},
                     Words(8),
                     {levels, 0xFFFF, 0xFFFF, 0xFFFF},
                     Words(28),
                     point(own(attachment.from)),
                     vax(cos),
                     vax(-sin),
                     vax(sin),
                     vax(cos),
                     Words(20),
                     vax(attachment.scale * own.uor / master.uor),
                     point(master(attachment.at)),
                     Words(12 + 22 + 64 + 2),
                     {static_cast<std::uint16_t>(clip.size())}});
  for (const KyGePoint2d& corner : clip) {
    body = join({body, integer(std::llround(corner.x)), integer(std::llround(corner.y))});
  }
  return element(5, {.level = 9}, body);
}

void saveV7(const Plan& plan, const KyString& path) {
  using namespace v7words;
  const Units units(plan.isInFeet, false);
  V7Design design(false, plan.isInFeet ? V7Design::Units{"ft", "in", 12, 8000} : V7Design::Units{});
  // The same origin that Units adds to each point, so that a reader can take it off again.
  design.setHeaderWords(1240, join({vax(units.origin.x), vax(units.origin.y)}));
  design.add(levelNames({{1, kLevelNames[1]}, {2, kLevelNames[2]}, {3, kLevelNames[3]}}));
  for (const PlanLine& one : plan.lines) design.add(line({.level = one.level}, units(one.start), units(one.end)));
  for (const PlanAttachment& attachment : plan.attachments) design.add(v7Attachment(attachment, units));
  design.save(path);
}

void saveV8(const Plan& plan, const KyString& path) {
  const Units units(plan.isInFeet, true);
  V8Design design;
  if (plan.isInFeet) {
    ModelInfo info = design.model()->GetModelInfo();
    info.masterUnit = info.storageUnit = {1, 1, 1.0, 0.3048, L"ft"};
    info.subUnit = {1, 1, 1.0, 0.0254, L"in"};
    // Units per foot, 12 inches of 8000 each. It has to agree with the uor in Units, or all points
    // change their size.
    info.uorPerStorage = 12 * 8000;
    info.globalOrigin = units.origin;
    design.model()->SetModelInfo(info);
  }
  for (DgnLevelId level : {1, 2, 3}) design.addLevel(level, KyString::fromUtf8(kLevelNames[level]));
  for (const PlanLine& line : plan.lines) design.add(design.line(units(line.start), units(line.end)), line.level);
  design.save(path);  // an attachment finds the levels of its file beside this one

  // Attachments are added to the reopened file, in a second pass. A plan that switches off levels
  // of an attachment needs the attached file to be there already, so save that one first.
  design = V8Design::open(path);
  for (const PlanAttachment& one : plan.attachments) {
    std::shared_ptr<DgnAttachment> made;
    (void)design.model()->CreateDgnAttachment(
        made, *DgnDocumentMoniker::CreateFromFileName(KyString::fromUtf8(one.file)), KyString::fromUtf8(one.model));
    made->masterOrigin = units(one.at);
    made->referenceOrigin = Units(one.isInFeet, true)(one.from);
    made->rotation = rotMatrix::FromAngle(one.angle);
    // The plain scale, without the ratio of units that v7Attachment multiplies in.
    made->scale = one.scale;
    made->nestDepth = 99;
    made->displayed = one.isDisplayed;
    // V8 stores doubles, so the separator is the largest double instead of the lowest 32-bit
    // integer.
    made->clipPoints = clipPoints(one, units.uor, std::numeric_limits<double>::max());
    for (int level : one.levelsOff) made->GetFileLevelCacheR().GetLevel(level)->SetDisplay(false);
    if (!one.levelsOff.empty()) made->GetFileLevelCacheR().Write();
    (void)made->Write();
  }
  design.save(path);
}

// Counts the edges that a ray to the right crosses; an odd number means inside. In a square from 0
// to 4, the point (1, 2) crosses only the edge at x = 4. Comparing with > on both ends counts a
// corner shared by two edges once and skips level edges, which would divide by zero. An empty ring
// holds nothing.
bool isInside(const KyArray<KyGePoint2d>& ring, const KyGePoint3d& point) {
  bool inside = false;
  for (int i = 0; i < ring.length(); ++i) {
    const KyGePoint2d &a = ring[i], &b = ring[(i + 1) % ring.length()];
    if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y)) inside ^= 1;
  }
  return inside;
}

// linesOf takes a null result as a layer that is neither frozen nor off.
const KyDbLayerTableRecord* layerNamed(const KyDbDatabase& drawing, const KyString& name) {
  KyDbObjectId id;
  (void)kydbPeek<KyDbLayerTable>(drawing.symbolTableId(SymbolTable::Layer))->getAt(name, id);
  return kydbPeek<KyDbLayerTableRecord>(id);
}

// In the coordinates of the block. Layers are those of the outermost drawing, behind the prefix; layer "0" within a
// reference is the one that this lies on. A reference shows on a layer that is off, but not on a frozen one.
std::vector<ShownLine> linesOf(const KyDbBlockTableRecord& block, const KyDbDatabase& drawing, const KyString& prefix,
                               const KyDbLayerTableRecord* ofReference = nullptr) {
  std::vector<ShownLine> lines;
  for (KyDbObjectId id : block.entityIds()) {
    const auto* entity = kydbPeek<KyDbEntity>(id);
    if (!entity || entity->visibility() == Visibility::Invisible) continue;
    const auto* layer =
        ofReference && entity->layerName() == L"0" ? ofReference : layerNamed(drawing, prefix + entity->layerName());
    if (layer && layer->isFrozen()) continue;
    const auto* curve = KyDbCurve::cast(entity);
    // Not clipped here: the clip belongs to the reference that shows this block, so the caller
    // applies it.
    if (curve && !(layer && layer->isOff())) {
      ShownLine& line = lines.emplace_back();
      (void)curve->getStartPoint(line.start), (void)curve->getEndPoint(line.end);
    }
    const auto* reference = KyDbBlockReference::cast(entity);
    if (!reference) continue;
    const auto* inner = kydbPeek<KyDbBlockTableRecord>(reference->block());
    const KyDbDatabase* external = inner->xrefDatabase();
    // An external reference starts a new prefix with its block name, so level "One" in block "a"
    // is looked up as "a|One". An ordinary block keeps the prefix, as its layers belong to the
    // same file.
    for (ShownLine line : external ? linesOf(*kydbPeek<KyDbBlockTableRecord>(external->modelSpaceId()), drawing,
                                             inner->name() + L"|", layer)
                                   : linesOf(*inner, drawing, prefix, layer)) {
      // Transformed before the clip is asked, because clipShows expects a point where the
      // reference lies, not one inside its block. A line two references deep has to pass both
      // clips.
      line.start.transformBy(reference->blockTransform());
      line.end.transformBy(reference->blockTransform());
      if (clipShows(*reference, line.start + (line.end - line.start) / 2)) lines.push_back(line);
    }
  }
  return lines;
}

}  // namespace

void Plan::save(const KyString& path, bool isV8) const { (isV8 ? saveV8 : saveV7)(*this, path); }

std::vector<ShownLine> visibleLines(const KyDbDatabase& drawing) {
  return linesOf(*kydbPeek<KyDbBlockTableRecord>(drawing.modelSpaceId()), drawing, {});
}

bool clipShows(const KyDbEntity& entity, const KyGePoint3d& point) {
  if (const auto* underlay = KyDbDgnReference::cast(&entity)) {
    // The boundary is in the underlay's own coordinates, so the point is taken back there first.
    return !underlay->isClipped() ||
           isInside(underlay->clipBoundary(), KyGePoint3d(point).transformBy(underlay->transform().inverse()));
  }
  // The cast is unchecked: whatever is not an underlay must be a block reference.
  const auto& reference = static_cast<const KyDbBlockReference&>(entity);
  KyDbFilter* found = nullptr;
  // Without a spatial filter nothing is cut away.
  if (failed(KyDbIndexFilterManager::getFilter(&reference, KyDbSpatialFilter::desc(), OpenMode::Read, found)))
    return true;
  const KyDbOpened<KyDbSpatialFilter> filter(KyDbSpatialFilter::cast(found));
  KyArray<KyGePoint2d> ring;
  KyGeVector3d normal;
  double unused = 0.0;
  bool isEnabled = true;
  (void)filter->getDefinition(ring, normal, unused, unused, unused, isEnabled);
  KyGeMatrix3d clipToWorld, toBlock;
  filter->getClipSpaceToWCSMatrix(clipToWorld);
  filter->getOriginalInverseBlockXform(toBlock);
  // Read from the right: from clip space to the world as it was when the clip was made, from there
  // into the block, and out to where the reference lies now. The inverse brings the point into
  // clip space, so a clip follows a reference that was moved later.
  const KyGeMatrix3d toClip = (reference.blockTransform() * toBlock * clipToWorld).inverse();
  // An inverted clip hides its inside, so the two flags must differ for the point to show.
  return isInside(ring, KyGePoint3d(point).transformBy(toClip)) != filter->isInverted();
}
