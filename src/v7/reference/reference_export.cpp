// External references, underlays and the viewports of a layout as attachments.
#include <unordered_set>

#include "common/blocks/cell_contents.h"
#include "common/drawing/block_tests.h"
#include "common/drawing/symbol_tables.h"
#include "common/drawing/view_records.h"
#include "common/references/attachment_labels.h"
#include "common/references/clips.h"
#include "common/references/underlays.h"
#include "common/references/viewport_scale.h"
#include "common/references/xref_export.h"
#include "core/geometry/geometry.h"
#include "core/session/drawing_symbols.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/session.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_underlay.h"
#include "util/maps.h"
#include "v7/element/dash_scales.h"
#include "v7/file/database.h"
#include "v7/geometry/design_cube.h"
#include "v7/reference/reference.h"

namespace {

// The element counts its words in 16 bits; this leaves room for linkages.
constexpr std::size_t kMostClipPoints = 15000;

// Reached through the design file's conversionData, so the counts run on from one element to the
// next. takeNames draws the reference numbers here, and fromViewport counts the viewports of each
// layout block.
class AttachmentNumbers {
 public:
  // Numbers rise from 1 to kLastNumber, and from then on kLastNumber is given out again and again,
  // so numbers are distinct only below it. The test before the increment keeps the counter from
  // passing the limit.
  std::uint8_t nextReferenceNumber() {
    return m_nextReference == MsV7Reference::kLastNumber ? m_nextReference : m_nextReference++;
  }
  void setOwnerCount(KyDbObjectId owner, std::uint32_t count) { m_viewports[owner] = count; }
  std::uint32_t getOwnerCount(KyDbObjectId owner) const {  // viewports of a layout's block so far
    return findValue(m_viewports, owner).value_or(0);
  }

 private:
  // Starts at 1 because the draw order takes number 0 for the file's own elements.
  std::uint8_t m_nextReference = 1;
  std::unordered_map<KyDbObjectId, std::uint32_t> m_viewports;
};

KyString linetypeOf(const KyDbLayerTableRecord& layer) {  // as its own drawing calls it
  const KyDbOpened<KyDbLinetypeTableRecord> linetype(layer.linetype(), OpenMode::Read);
  // Lower case makes the later comparison blind to case, and a linetype that cannot be opened
  // counts as an empty name. The name goes in as a copy, since the same call writes to it.
  KyString reference, name = linetype ? linetype->name().toLower() : KyString();
  (void)splitDependentName(KyString(name), reference, name);
  return name;
}

// The design of a reference belongs to all that attach it, and an attachment has no colours of its own.
bool hasOtherLooksHere(const KyDbBlockTableRecord& reference) {
  // One differing layer is enough, and the walk goes on without harm once it is found. A walk that
  // fails counts as no difference, so nothing is told on incomplete knowledge.
  bool isOther = false;
  const auto compare = [&](const KyDbLayerTableRecord& there, const KyDbLayerTableRecord* here) {
    // A layer without a counterpart here has nothing to compare, and the looks of a hidden one do
    // not matter.
    if (!here || isHidden(*here)) return;
    isOther |= !(here->color() == there.color()) || here->lineWeight() != there.lineWeight() ||
               linetypeOf(*here) != linetypeOf(there);
  };
  return succeeded(forEachAttachedLayer(reference, OpenMode::Read, compare)) && isOther;
}

// A layer that is frozen here hides the blocks on it whole, the level of a reference only what lies on it.
void tellPartsThatShow(const KyDbBlockTableRecord& reference, MsBlockTests& tests) {
  // Works in two passes: the layers first, then the block references in the model space of the
  // attached drawing that lie on a layer frozen only here. Such a block is told of when at least
  // one of the layers its own parts lie on is not hidden here, since those parts go on showing.
  std::unordered_set<KyDbObjectId> hidden;
  std::unordered_map<KyDbObjectId, KyString> frozen;  // here only
  const auto sort = [&](const KyDbLayerTableRecord& there, const KyDbLayerTableRecord* here) {
    if (!here || !isHidden(*here)) return;
    // Both collections use ids of the attached drawing, because the entities met in the second
    // pass name their layers by those.
    hidden.insert(there.objectId());
    if (here->isFrozen() && !there.isFrozen()) frozen.try_emplace(there.objectId(), here->name());
  };
  // Without a layer frozen only here the model space need not be walked at all.
  if (failed(forEachAttachedLayer(reference, OpenMode::Read, sort)) || frozen.empty()) return;
  const KyDbOpened<KyDbBlockTableRecord> space(reference.xrefDatabase()->modelSpaceId(), OpenMode::Read);
  const auto tell = [&](const KyDbEntity& entity) {
    const auto* inserted = KyDbBlockReference::cast(&entity);
    const auto layer = frozen.find(entity.layer());
    // Ok lets the walk go on to the next entity.
    if (!inserted || layer == frozen.end()) return Status::Ok;
    const auto shows = [&](KyDbObjectId own) { return !hidden.contains(own); };
    if (std::ranges::any_of(tests.looksOf(inserted->block()).ownLayers, shows))
      recordLossOnce(MsLoss::ThawedInBlock, layer->second);
    return Status::Ok;
  };
  if (space) (void)forEachEntity(*space, tell);  // only a note hangs on it
}

MsClippedSpace spaceOf(const KyDbBlockReference& reference) {
  const KyDbBlockReference level({}, reference.block());
  KyDbExtents extents;
  // A block without extents gets a space of no height at the origin.
  if (failed(level.getGeomExtents(extents))) extents.set({}, {});
  return {reference.blockTransform() * level.blockTransform().inverse(), extents.minPoint().z, extents.maxPoint().z};
}

}  // namespace

Status MsV7Reference::fromDwgEntity(const KyDbObject* object, bool& handled) {
  // The flag tells the caller whether an element was made. It is cleared again after the base
  // class has set it, so that only the branch that really makes the attachment can set it. An
  // object of another kind ends with Ok and the flag false.
  handled = false;
  if (!object) return Status::InvalidInput;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  handled = false;
  setLevel(v7::application::kReference);
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  if (const auto* reference = KyDbBlockReference::cast(object))
    return fromXrefBlockReference(*reference, *file, handled);
  if (const auto* underlay = KyDbDgnReference::cast(object)) return fromDgnUnderlay(*underlay, *file, handled);
  const auto* viewport = KyDbViewport::cast(object);
  return viewport ? fromViewport(*viewport, *file, handled) : Status::Ok;
}

Status MsV7Reference::fromXrefBlockReference(const KyDbBlockReference& reference, MsV7Database& file, bool& handled) {
  // The steps depend on each other: the export yields the path, units and drawing that the rest
  // needs, takeNames may still refuse the element, and the clip comes after place because its
  // points are measured from the master origin.
  MsExportedReference exported;
  if (Status status = exportXrefToReferenceFile(reference, file.getTransOptions(), handled, exported);
      failed(status) || !handled) {
    return status;
  }
  const KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Read);
  if (!block) return block.status();
  const MsAttachmentLabels labels = findLabels(reference).value_or(MsAttachmentLabels());
  // The block name stands in for a missing logical name. A refused name is no failure: the status
  // is Ok and no element is made.
  handled = takeNames(exported.path, labels.logicalName.isEmpty() ? block->name() : labels.logicalName, file);
  if (!handled) return Status::Ok;
  m_description = labels.description;
  // Any context but the root means that this file is itself being attached. A reference in it that
  // is no overlay would show through in the drawing, but not in the design, so that is told.
  const bool isNested = MsTransContext::current() != MsTransContext::root();
  if (isNested && !block->isOverlay() && showsReference(reference))
    recordLoss(MsLoss::HiddenNestedReference, block->name());
  if (!isNested && hasOtherLooksHere(*block)) recordLossOnce(MsLoss::ReferenceLooks, block->name());
  setDisplay(showsReference(reference), exported.isFlat);
  // Without an exported drawing there are no symbol numbers and no placement to look up: the
  // levels stay on and the placement is the default matrix.
  const bool isMissing = exported.drawingPath.isEmpty();
  if (!isMissing) takeHiddenLevels(exported.drawingPath, block->name(), reference.layer());
  if (!isNested && showsReference(reference)) tellPartsThatShow(*block, file.conversionData<MsBlockTests>());
  const KyGeMatrix3d placement = isMissing ? KyGeMatrix3d() : getPlacementMatrix(exported.drawingPath);
  // The anchor is the point that the placement carries to the origin. If the placement shifts by
  // (100, 0, 0), the anchor is (-100, 0, 0), and place turns it back into (0, 0, 0) before it
  // becomes the reference origin.
  place(reference.blockTransform(), KyGePoint3d().transformBy(placement.inverse()), exported.units, placement, [&] {
    // Run only when the first origins do not fit. A reference without extents is represented by
    // its insertion point.
    KyDbExtents extents;
    return succeeded(reference.getGeomExtents(extents)) ? centreOf(extents) : reference.position();
  });
  return takeClipOf(reference, [&] { return spaceOf(reference); });
}

Status MsV7Reference::fromDgnUnderlay(const KyDbDgnReference& underlay, MsV7Database& file, bool& handled) {
  MsUnderlaySource source;
  if (Status status = findUnderlaySource(underlay, source); failed(status)) return status;
  // An underlay whose source has no path is left unhandled without a failure.
  handled = !source.path.isEmpty() && takeNames(source.path, source.itemName, file);
  if (!handled) return Status::Ok;
  if (MsTransContext::current() != MsTransContext::root() && showsUnderlay(underlay))
    recordLoss(MsLoss::HiddenNestedReference, source.path);
  setDisplay(showsUnderlay(underlay), source.isFlat);
  // The anchor is the origin of the attached design, and no placement has to be undone. The middle
  // is known in the axes of the underlay and has to pass through its transform.
  place(underlay.transform(), {}, source.units, {},
        [&] { return KyGePoint3d(source.middle).transformBy(underlay.transform()); });
  return takeClipOf(underlay, [&] {
    // The height is spread evenly about the middle: a middle at z 5 with height 4 gives a space
    // from 3 to 7.
    return MsClippedSpace{underlay.transform(), source.middle.z - source.height / 2,
                          source.middle.z + source.height / 2};
  });
}

// The layout has a file of its own, which attaches that of model space. Its first viewport is the paper itself.
Status MsV7Reference::fromViewport(const KyDbViewport& viewport, MsV7Database& file, bool& handled) {
  // The count goes up before any early return, so a viewport that cannot be exported still uses up
  // its number and the later ones keep theirs. The second viewport to arrive for a layout becomes
  // "Viewport 1".
  auto& numbers = file.conversionData<AttachmentNumbers>();
  const std::uint32_t number = numbers.getOwnerCount(viewport.ownerId());
  numbers.setOwnerCount(viewport.ownerId(), number + 1);
  const double scale = getViewportScale(&viewport);
  MsExportedReference model;
  // The scale must be normal because place divides by it; zero, infinity and NaN are turned away
  // here. The file of model space must have been exported before its layouts, or the viewport
  // stays unhandled.
  if (number == 0 || !std::isnormal(scale) || !findExportedReference(getDatabaseFileName(*currentDwgDatabase()), model))
    return Status::Ok;
  handled = takeNames(model.path, KyString().format(L"Viewport %d", static_cast<int>(number)), file);
  if (!handled) return Status::Ok;
  setDisplay(viewport.isOn(), false);
  if (viewport.isFrontClipOn() || viewport.isBackClipOn()) recordLoss(MsLoss::ClipDepth);
  KyDbObjectIdArray frozen;
  if (Status status = viewport.getFrozenLayerList(frozen); failed(status)) return status;
  // The empty block name selects the drawing's own layers, and without a layer of the reference no
  // special rule applies to layer "0".
  takeHiddenLevels(model.drawingPath, {}, {}, frozen);
  if (file.getTransOptions().translationOption != exportmode::kSkip)
    recordHiddenReferences(*currentDwgDatabase(), Overlays::Shown, frozen);

  // Unit length is needed, as the elevation is measured along this vector.
  const KyGeVector3d direction = KyDbNormal(viewport.viewDirection());
  const KyGeMatrix3d toView = viewRotation(viewport.twistAngle(), direction);
  // The model point that appears at the centre of the viewport. The view centre is given in the
  // axes of the view and is turned back into those of the model. With target (0, 0, 0), elevation
  // 0, centre (10, 5) and no rotation it is (10, 5, 0).
  const KyGePoint3d shown =
      viewport.viewTarget() - viewport.elevation() * direction +
      KyGeVector3d{viewport.viewCenter().x, viewport.viewCenter().y, 0.0}.transformBy(toView.inverse());
  // Read from right to left: the shown point moves to the origin, the view is turned and scaled,
  // and the result moves to the viewport's centre on paper. With shown (10, 5, 0), no rotation,
  // scale 0.5 and centre (100, 50, 0), the model point (12, 5, 0) lands on (101, 50, 0).
  const KyGeMatrix3d toPaper = KyGeMatrix3d::translation(viewport.centerPoint().toVector()) *
                               KyGeMatrix3d::scaling(scale) * toView * KyGeMatrix3d::translation(-shown.toVector());
  const KyGeMatrix3d placement = getPlacementMatrix(model.drawingPath);
  // With the shown point as anchor, both origins lie at the middle of the viewport, near the clip
  // that is measured from them.
  place(toPaper, shown, model.units, placement, [&] { return viewport.centerPoint(); });
  file.conversionData<MsV7DashScales>().tellLengthIn(viewport, scale);
  // A clip that cannot be made does not cost the viewport: it stays handled and shows the whole
  // plane.
  if (failed(setClipFromViewport(viewport))) setFullPlaneClip();
  return Status::Ok;
}

// False, and the host is told, when the element cannot hold the name of the file.
bool MsV7Reference::takeNames(const KyString& path, const KyString& logicalName, MsV7Database& file) {
  m_fileName = makeRelativePath(path, file.getFileName());
  if (!fitReferenceFileName(m_fileName)) {
    recordLoss(MsLoss::LongFileName, path);
    return false;
  }
  // Tests whether the name as stored still leads back to the file. If not, the attachment is kept
  // all the same and only the loss of the folder is told.
  const bool isBeside = m_fileName == path || isSameFile(resolveRelativePath(m_fileName, file.getFileName()), path);
  if (!isBeside) recordLoss(MsLoss::LostReferenceFolder, path);
  // A logical name with a character above 127 is passed on as empty, so makeReferenceName gets
  // plain ASCII or nothing.
  const bool isAscii = std::ranges::all_of(logicalName.view(), [](wchar_t character) { return character < 128; });
  m_logicalName = file.makeReferenceName(isAscii ? logicalName : KyString());
  // Drawn last, so that an attachment refused for its file name uses up no number.
  m_number = file.conversionData<AttachmentNumbers>().nextReferenceNumber();
  return true;
}

void MsV7Reference::setDisplay(bool isDisplayed, bool isFlat) {
  // The flag is only ever cleared here; for a displayed reference it stays as it was.
  if (!isDisplayed) m_displayFlags &= ~kDisplayed;
  if (m_is3D && isFlat) m_fileFlags |= kFlatInSpace;
}

// The transform leads from the attached drawing into this one. The anchor, a point of the former, becomes both origins;
// where 32 bits cannot name it, as with survey coordinates, the middle of what shows does, or of a design plane.
void MsV7Reference::place(const KyGeMatrix3d& transform, const KyGePoint3d& anchor, const MsReferenceUnits& attached,
                          const KyGeMatrix3d& attachedPlacement,
                          const std::function<KyGePoint3d()>& findMiddleOfShown) {
  // Read from right to left: out of the placement of the attached design into its drawing, through
  // the transform into this drawing, then into the placement of the current design.
  const KyGeMatrix3d matrix = MsTransContext::current()->placement() * transform * attachedPlacement.inverse();
  // The length of the transformed X axis stands for the scale of all axes. If the matrix doubles,
  // the length is 2, and dividing by it below leaves the rotation alone in m_matrix.
  const double scale = KyGeVector3d(KyGeVector3d::kUnitX).transformBy(matrix).length();
  // Stored as a ratio between the units of the two designs; computeTransform multiplies by the
  // same factor on the way back.
  m_scale = scale / computeReferenceScale(attached, ScaleMode::Uors);
  const int size = m_is3D ? 3 : 2;
  // Row by row, as getMatrix reads it. In 2D, index 2 is row 1, column 0.
  for (int i = 0; i < size * size; ++i) m_matrix[i] = matrix(i / size, i % size) / scale;

  // Both origins name the same spot, one in each design. That pairing is what fixes the shift, and
  // moveOrigins has to keep it.
  m_referenceOrigin = attached.toDesign(KyGePoint3d(anchor).transformBy(attachedPlacement));
  m_masterOrigin = convertPointDwg2Dgn(KyGePoint3d(anchor).transformBy(transform), GlobalOrigin::Add);
  if (hasOriginsInPlane()) return;
  // Where the zero point of the attached design falls in the master. With origins 100 and 500,
  // scale 2 and no rotation it is 500 - 100 * 2 = 300.
  const KyGePoint3d middleOfAttached =
      m_masterOrigin + (KyGePoint3d() - m_referenceOrigin).transformBy(getMatrix()) * m_scale;
  const KyGePoint3d shown = convertPointDwg2Dgn(findMiddleOfShown(), GlobalOrigin::Add);
  // Planes that overlap at all do so between their middles.
  const KyGePoint3d between = KyGePoint3d() + middleOfAttached.toVector() / (1.0 + m_scale);
  // The first candidate that fits ends the search. A failed try has moved the origins too, but
  // always as a pair, so the next can start from there. The last candidate is equally far from
  // both middles, each measured in its own units: with the attached middle at 300 and scale 2 it
  // is 100, and (300 - 100) / 2 is 100 as well.
  if (moveOrigins(shown) || moveOrigins(middleOfAttached) || moveOrigins({}) || moveOrigins(between)) return;
  recordFileLoss(MsLoss::MovedReference, m_fileName);
  (void)moveOrigins(shown);  // it moves least
}

// The reference stays where it is, and its origins come to lie at this point of the master. False when 32 bits cannot
// name them.
bool MsV7Reference::moveOrigins(const KyGePoint3d& master) {
  const KyGeMatrix3d matrix = getMatrix();
  // The inverse of the way from reference to master: the distance from the old master origin is
  // turned back and divided by the scale.
  KyGePoint3d from = m_referenceOrigin + (master - m_masterOrigin).transformBy(matrix.inverse()) / m_scale;
  // The reference origin has to be whole, so the master origin is worked out anew from the rounded
  // value instead of taking the point asked for. With origins 0 and 1000 and scale 4, asking for
  // 1010 gives 2.5, rounded to 3, and a master origin of 1012.
  from = {std::round(from.x), std::round(from.y), std::round(from.z)};
  // Must come before the reference origin is replaced, since it needs the old one.
  m_masterOrigin = m_masterOrigin + (from - m_referenceOrigin).transformBy(matrix) * m_scale;
  m_referenceOrigin = from;
  return hasOriginsInPlane();
}

bool MsV7Reference::hasOriginsInPlane() const {
  return isInsideDesignPlane(m_referenceOrigin, m_is3D) && isInsideDesignPlane(m_masterOrigin, m_is3D);
}

// The layers that are off or frozen, in one viewport too, among those of an external reference or, without a name, the
// drawing's own. What lies on layer "0" of an external reference shows and hides with the layer of the reference.
void MsV7Reference::takeHiddenLevels(const KyString& drawingPath, const KyString& blockName, KyDbObjectId ownLayer,
                                     const KyDbObjectIdArray& frozenHere) {
  // Level numbers are known only for a drawing with recorded symbol numbers. Without them all
  // levels are left as they are.
  const MsSymbolNumbers* numbers = findDrawingSymbolNumbers(drawingPath);
  if (!numbers) return;
  const std::unordered_set<KyDbObjectId> frozen(frozenHere.begin(), frozenHere.end());
  MsV7LevelDisplay display;
  const KyDbOpened<KyDbLayerTableRecord> own(ownLayer, OpenMode::Read);
  const auto ofLayerZero = numbers->levelCodes.find(L"0");
  if (own && ofLayerZero != numbers->levelCodes.end()) display.add(ofLayerZero->second, *own);
  const auto take = [&](const KyDbLayerTableRecord& layer) {
    KyString reference, name = layer.name();
    // With a block name, only layers that split into that reference and a rest are taken, and the
    // rest is looked up as the name. Without one, each layer is looked up under its full name.
    if (!blockName.isEmpty() && !(splitDependentName(layer.name(), reference, name) && reference == blockName))
      return Status::Ok;
    const auto level = numbers->levelCodes.find(name);
    if (level != numbers->levelCodes.end()) display.add(level->second, layer, frozen.contains(layer.objectId()));
    return Status::Ok;
  };
  (void)forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(*currentDwgDatabase(), take);  // the others stay on
  // Levels are switched off only after every layer has been added, because several layers may
  // share one of the 63 levels and the outcome depends on all of them.
  for (unsigned level = 1; level <= 63; ++level)
    if (display.isHidden(level)) m_levelsOn.set(level, false);
  display.recordShownLayers();
}

// Clips of version 7 reach straight up and down, those of drawings along an axis of their own.
Status MsV7Reference::takeClipOf(const KyDbEntity& reference, const std::function<MsClippedSpace()>& measure) {
  std::vector<KyGePoint3d> polygon;
  bool isMask = false;
  if (Status status = readReferenceClip(reference, polygon, isMask); failed(status)) return status;
  // Changes the polygon in place and returns how far the result is off, or nothing if the clip
  // cannot be made upright. The space is passed as a function, so that it is measured only on
  // demand.
  const std::optional<double> offset = standClipUpright(polygon, measure);
  if (!offset) {
    recordFileLoss(MsLoss::LostClip, m_fileName);
    // An empty polygon makes setClipFromHostPoints choose the full plane, so the reference shows
    // unclipped.
    polygon.clear();
  } else if (convertLengthDwg2Dgn(*offset) > 1.0) {
    // A deviation of up to one unit of the design goes untold.
    recordFileLoss(MsLoss::UprightClip, m_fileName);
  }
  setClipFromHostPoints(polygon, isMask);
  return Status::Ok;
}

Status MsV7Reference::setClipFromViewport(const KyDbViewport& viewport) {
  std::vector<KyGePoint3d> outline;
  if (viewport.isClipEntityOn()) {
    const KyDbOpened<KyDbEntity> entity(viewport.clipEntityId(), OpenMode::Read);
    if (!entity) return entity.status();
    if (Status status = boundaryFromEntities(*entity, outline); failed(status)) return status;
    // A midpoint on the first edge makes four points of three without changing the shape: (0, 0),
    // (4, 0), (0, 3) becomes (0, 0), (2, 0), (4, 0), (0, 3).
    if (outline.size() == 3) outline.insert(outline.begin() + 1, outline[0] + (outline[1] - outline[0]) / 2.0);
  } else {
    const double x = std::abs(viewport.width() / 2), y = std::abs(viewport.height() / 2);
    // A viewport without noticeable width or height yields no clip, which the caller answers with
    // the full plane.
    if (!(convertLengthDwg2Dgn(std::min(x, y)) >= kTiny)) return Status::NothingMade;
    for (const KyGeVector3d& corner : {KyGeVector3d{-x, -y, 0.0}, {x, -y, 0.0}, {x, y, 0.0}, {-x, y, 0.0}}) {
      outline.push_back(viewport.centerPoint() + corner);
    }
  }
  setClipFromHostPoints(outline, false);
  return Status::Ok;
}

void MsV7Reference::setClipFromHostPoints(const std::vector<KyGePoint3d>& polygon, bool isMask) {
  if (polygon.size() < 2) return setFullPlaneClip();
  // Points are picked at even steps over the whole outline instead of cutting off its end. Of
  // 20000 points 15000 remain, and the indexes run 0, 1, 2, 4, 5, 6, 8.
  const std::size_t count = std::min(polygon.size(), kMostClipPoints);
  if (count < polygon.size()) recordFileLoss(MsLoss::ThinnedClip, m_fileName);
  const KyGeMatrix3d fromMaster = clipToMaster(*currentV7Database()).inverse();
  // Reads the master origin at each call, so the same function gives the new offsets after the
  // origins have moved below.
  const auto offsetOf = [&](const KyGePoint3d& corner) {
    return (convertPointDwg2Dgn(corner, GlobalOrigin::Add) - m_masterOrigin).transformBy(fromMaster);
  };
  const auto isFar = [&](const KyGePoint3d& corner) {
    const KyGeVector3d offset = offsetOf(corner);
    return std::max(std::abs(offset.x), std::abs(offset.y)) > kPlaneEdge;
  };
  const KyGePoint3d before = m_masterOrigin;
  // Offsets too large for the plane are made smaller by moving the origins to the first corner. If
  // the origins do not fit there, they go back to where they were.
  if (std::ranges::any_of(polygon, isFar) && !moveOrigins(convertPointDwg2Dgn(polygon.front(), GlobalOrigin::Add))) {
    (void)moveOrigins(before);
  }
  m_clipPoints.clear();
  for (std::size_t i = 0; i < count; ++i) {
    const KyGeVector3d offset = offsetOf(polygon[i * polygon.size() / count]);
    m_clipPoints.push_back({std::max(offset.x, -kPlaneEdge), std::max(offset.y, -kPlaneEdge)});  // never a separator
  }
  // The ring is stored closed, its first point repeated at the end, and that has to be done before
  // it may be turned into a mask.
  if (isNotEqualPoint2d(m_clipPoints.front(), m_clipPoints.back())) {
    m_clipPoints.push_back(KyGePoint2d(m_clipPoints.front()));
  }
  if (isMask) convertClipToMask();
}
