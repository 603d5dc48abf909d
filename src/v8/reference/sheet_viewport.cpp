// A sheet that attaches the model which became model space shows it through a viewport.
#include <unordered_set>

#include "common/blocks/block_references.h"
#include "common/drawing/symbol_tables.h"
#include "common/drawing/view_records.h"
#include "common/references/clips.h"
#include "common/references/reference_units.h"
#include "core/session/first_failure.h"
#include "core/session/name_maps.h"
#include "core/session/posting.h"
#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_polyline.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/reference/reference_attachment.h"
#include "v8/tables/level.h"
#include "v8/views/frozen_levels.h"
#include "v8/views/view_group.h"

namespace {

// A clip without a boundary gives an empty list, which the callers take as no clip by points. The
// boundary lies at height 0 in the clip's own plane until toWorld carries it to the sheet.
std::vector<KyGePoint3d> onPaper(const MsReferenceClip& clip) {
  std::vector<KyGePoint3d> points;
  for (const KyGePoint2d& point : clip.boundary) {
    points.push_back(KyGePoint3d{point.x, point.y, 0.0}.transformBy(clip.toWorld));
  }
  return points;
}

// All that model space holds, with a margin of one in a hundred.
KyDbExtents wholeModel(const KyDbDatabase& drawing, const KyGeMatrix3d& toPaper) {
  KyDbExtents box(drawing.extmin(), drawing.extmax());
  box.transformBy(toPaper);
  const KyGeVector3d size = box.maxPoint() - box.minPoint();
  // The margin is measured from the shorter side and split over both ends. A model of 200 by 100
  // gets 0.5 at each end and becomes 201 by 101; one of 100 by 200 gets 0.5 across and 0.505
  // upwards, and becomes 101 by 201.01.
  const bool isTall = size.y > size.x + kTiny;
  const KyGeVector3d margin{0.005 * (isTall ? size.x : size.y), 0.005 * (isTall ? 1.01 * size.x : size.y), 0.0};
  return {box.minPoint() - margin, box.maxPoint() + margin};
}

// False when the outline runs along all four edges of the viewport, and nowhere else.
bool needsPolygonClip(const std::vector<KyGePoint3d>& outline, const KyDbViewport& viewport) {
  // The tolerance grows with the longer side, so that rounding in a large viewport does not turn a
  // rectangle into a polygon.
  const double tolerance = 1e-9 * std::max(viewport.width(), viewport.height());
  // Gives one bit for each edge that the point lies on: 1 bottom, 2 left, 4 top, 8 right. The
  // lower left corner gives 3 and the lower right one 9.
  const auto edgesAt = [&](const KyGePoint3d& point) {
    const KyGeVector3d offset = point - viewport.centerPoint();
    const auto isAt = [&](double value, double edge) { return std::abs(value - edge / 2) <= tolerance; };
    return isAt(offset.y, -viewport.height()) | isAt(offset.x, -viewport.width()) << 1 |
           isAt(offset.y, viewport.height()) << 2 | isAt(offset.x, viewport.width()) << 3;
  };
  int traced = 0;
  for (std::size_t i = 0; i < outline.size(); ++i) {
    // Both ends of a side must share an edge. From lower left to lower right, 3 & 9 leaves 1, the
    // bottom. A diagonal from lower left (3) to upper right (12) shares nothing, so the outline
    // needs a polygon.
    const int shared = edgesAt(outline[i]) & edgesAt(outline[(i + 1) % outline.size()]);
    if (shared == 0) return true;
    traced |= shared;
  }
  // An outline that stays on the edges but leaves one out is no full rectangle either.
  return traced != 0b1111;
}

// What the references of the shown model have brought along.
Status freezeNestedLayers(KyDbViewport& viewport, MsModelBase& shown) {
  const MsModelTree* tree = activeModelTree();
  const MsModelTreeNode* parent = tree ? tree->getNode(shown.getRefTreeIndex()) : nullptr;
  if (!parent) return Status::Ok;
  std::unordered_set<KyString> names;
  // Only the direct children of the shown model are walked. Their names are kept in lower case,
  // because the comparison with the layer names below ignores case.
  for (auto* node = tree->getNode(parent->firstChild); node; node = tree->getNode(node->nextSibling)) {
    names.insert(node->logicalName.toLower());
  }
  KyDbObjectIdArray layers;
  const auto collect = [&](const KyDbLayerTableRecord& layer) {
    KyString reference, name;
    if (layer.isDependent() && splitDependentName(layer.name(), reference, name) && names.contains(reference.toLower()))
      layers.append(layer.objectId());
    return Status::Ok;
  };
  // The layers are collected first and frozen in one call afterwards. When the walk fails, its
  // status is returned and nothing is frozen.
  const Status status = forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(*viewport.database(), collect);
  return failed(status) || layers.isEmpty() ? status : viewport.freezeLayers(layers);
}

// The levels that the attachment freezes, whether or not the file does too (see its writing), and those that are off
// for it in the views of the sheet.
Status freezeOwnLevels(KyDbViewport& viewport, std::uint64_t attachmentId, MsDatabase& file) {
  const MsLevels* levels = file.getDictionary().findReferenceLevelTable(attachmentId);
  const MsViewGroup* views = file.getDictionary().findViewGroupOf(file.getActiveModel());
  // The level table is found by the translator id, but the views know the attachment by the id
  // that this one is mapped to.
  const std::uint64_t idInViews = file.findMappedId(attachmentId);
  const KyDbObjectIdArray layers = findLayersToFreeze(file, [&](const MsLevel& ofFile) {
    const MsLevel* level = levels ? levels->findById(ofFile.getLevelId()) : nullptr;
    // Where both are frozen, a difference in display still counts: a level displayed in the file
    // but not in the attachment is frozen here, and one displayed in both is left to the test
    // below.
    if (level && level->isFrozen() && (!ofFile.isFrozen() || ofFile.isDisplayed() != level->isDisplayed())) return true;
    return views && ofFile.isShown() && views->isLevelOffInAllViews(idInViews, ofFile.getLevelId()) == true;
  });
  return layers.isEmpty() ? Status::Ok : viewport.freezeLayers(layers);
}

}  // namespace

Status MsReferenceAttachment::toSheetViewport(KyDbBlockTableRecord& owner, MsDatabase& file, KyDbObjectIdArray& ids) {
  {
    // The inner block closes model space again before anything is added to the drawing. With an
    // empty model space there is nothing to show, and the sheet gets no viewport.
    const KyDbOpened<KyDbBlockTableRecord> modelSpace(owner.database()->modelSpaceId(), OpenMode::Read);
    if (!modelSpace || modelSpace->newIterator()->done()) return Status::Ok;
  }
  auto made = std::make_unique<KyDbViewport>();
  // The view is computed before the viewport joins the block, so a failure here leaves nothing
  // behind in the drawing.
  if (Status status = computeSheetViewportView(*made); failed(status)) return status;
  const KyDbOpened<KyDbViewport> viewport = appendCountedEntityWithId(&owner, std::move(made));
  if (!viewport) return viewport.status();
  recordHostObject(viewport->objectId(), file, ids);

  // From here on the viewport is in the drawing. A step that fails does not keep the later ones
  // from running.
  FirstFailure steps;
  steps.add(viewport->setLayer(findLayer(file)));
  KyDbObjectId linetype;
  if (file.findDwgLinetypeForLineStyle(m_lineStyle, linetype)) steps.add(viewport->setLinetype(linetype));
  KyCmColor color;
  steps.add(convertColorDgn2Dwg(m_color, color));
  steps.add(viewport->setColor(color));
  steps.add(viewport->setLineWeight(static_cast<std::int16_t>(convertLineWeightDgn2Dwg(m_weight))));
  steps.add(freezeOwnLevels(*viewport, getElementId(), file));
  if (m_nestDepth == 0) steps.add(freezeNestedLayers(*viewport, *currentDgnModel()));
  steps.add(viewport->setIsOn(m_flags.displayed));
  // This comes after the view was computed, because the outline is compared with the centre, width
  // and height of the viewport.
  steps.add(clipViewport(*viewport, &owner, file));
  return steps.status();
}

// A viewport is as large as the clip; without one it shows the whole model.
Status MsReferenceAttachment::computeSheetViewportView(KyDbViewport& viewport) const {
  const MsReferenceUnits units = computeReferenceUnits(currentDgnModel());
  const MsReferencePlacement placement = computePlacement(units, computeReferenceScale(units, getScaleMode()));
  const auto& [toPaper, scale] = placement;
  // The scale is a divisor below, so zero, infinity and NaN are refused before anything is set.
  if (!std::isnormal(scale)) return Status::InvalidInput;
  KyDbExtents frame;
  for (const KyGePoint3d& point : onPaper(clipFromPoints())) frame.addPoint(point);
  if (frame.isEmpty()) frame = wholeModel(*currentDwgDatabase(), toPaper);
  const KyGeVector3d size = frame.maxPoint() - frame.minPoint();
  const KyGePoint3d centre = frame.minPoint() + size / 2.0;
  // Takes the centre back from paper to view coordinates. With a centre of (20, 15), a translation
  // of (5, 5) and a scale of 0.5, the view centre is (30, 20). The rotation is not undone here,
  // since the view direction and the twist angle carry it.
  const KyGeVector3d viewCentre = (centre.toVector() - toPaper.translationPart()) / std::abs(scale);

  // Dividing by the size of the scale leaves the rotation, and a mirroring if there is one, in the
  // matrix.
  const KyGeMatrix3d rotation = (toPaper * KyGeMatrix3d::scaling(1.0 / std::abs(scale))).setTranslationPart({});
  FirstFailure steps;
  steps.add(viewport.setCenterPoint({centre.x, centre.y, 0.0}));
  steps.add(viewport.setViewCenter({viewCentre.x, viewCentre.y}));
  // A clip or model without extent in one direction, such as a single line, gets a side of 1
  // instead of 0.
  steps.add(viewport.setWidth(size.x < kTiny ? 1.0 : size.x));
  steps.add(viewport.setHeight(size.y < kTiny ? 1.0 : size.y));
  steps.add(viewport.setCustomScale(std::abs(scale)));
  steps.add(viewport.setViewDirection(viewDirectionOf(rotation)));
  steps.add(viewport.setTwistAngle(viewTwistOf(rotation)));
  clipDepthOfViewport(viewport, placement);
  return steps.status();
}

// The target is the origin.
void MsReferenceAttachment::clipDepthOfViewport(KyDbViewport& viewport, const MsReferencePlacement& placement) const {
  // When both depths are zero, the viewport keeps its clip settings. When just one is, that zero
  // is a real clip, in the plane of the master origin.
  if (m_frontClipDepth == 0.0 && m_backClipDepth == 0.0) return;
  const double onPaper = convertPointDgn2Dwg(m_masterOrigin).z - placement.transform.translationPart().z;
  const auto fromTarget = [&](double depth) {
    // The height above the model's origin is brought from paper to model units. With the master
    // origin at 10, the translation at 4, a converted depth of 6 and a scale of 0.5, the distance
    // is (6 + 6) / 0.5 = 24.
    return (onPaper + convertLengthDgn2Dwg(depth)) / std::abs(placement.scale);
  };
  const auto isClip = [](double depth) { return std::abs(depth) < kNoClipDistance; };
  viewport.setIsFrontClipOn(isClip(m_frontClipDepth));
  viewport.setIsBackClipOn(isClip(m_backClipDepth));
  if (viewport.isFrontClipOn()) viewport.setFrontClipDistance(fromTarget(m_frontClipDepth));
  if (viewport.isBackClipOn()) viewport.setBackClipDistance(fromTarget(m_backClipDepth));
}

// With the owner while the viewport is made; without it later, when a clip element has become an entity.
Status MsReferenceAttachment::clipViewport(KyDbViewport& viewport, KyDbBlockTableRecord* owner,
                                           MsDatabase& file) const {
  KyDbObjectId outlineId = findClipEntity(file);
  // Clip points have no element of their own, so their outline is drawn here. A clip element that
  // is not an entity yet leaves the id null, and the viewport stays unclipped until the later
  // call.
  if (m_clipElementId == 0 && owner) {
    std::vector<KyGePoint3d> outline = onPaper(clipFromPoints());
    // The polyline is closed by its flag, so a last point that repeats the first would add a side
    // of no length.
    if (outline.size() > 1 && outline.front() == outline.back()) outline.pop_back();
    // A rectangle along the edges needs no polygon, as the viewport itself cuts there.
    if (outline.size() < 3 || !needsPolygonClip(outline, viewport)) return Status::Ok;
    auto made = std::make_unique<KyDbPolyline>();
    for (const KyGePoint3d& point : outline) {
      if (Status status = made->addVertexAt(made->numVerts(), {point.x, point.y}); failed(status)) return status;
    }
    made->setClosed(true);  // never refused
    const KyDbOpened<KyDbPolyline> polyline = appendCountedEntityWithId(owner, std::move(made));
    if (!polyline) return polyline.status();
    outlineId = polyline->objectId();
  }
  if (outlineId.isNull()) return Status::Ok;
  if (Status status = viewport.setClipEntityId(outlineId); failed(status)) return status;
  return viewport.setClipEntityOn(true);
}
