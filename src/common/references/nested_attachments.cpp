/*
 * Gathers the images, underlays and external references at any depth in the block of a reference,
 * and later hands out a copy of each where it shows in the world. Collector goes down through the
 * blocks with a place that is passed by value, so transform, clip, layers and hiding add up on the
 * way in and need no undoing on the way out. What it learns of blocks stays in MsAttachmentBlocks
 * for the next call. forEachNestedAttachment then copies each found object, clips and moves the
 * copy, and settles its layer and visibility before the visit.
 */
#include "common/references/nested_attachments.h"

#include "common/blocks/block_nesting.h"
#include "common/blocks/block_references.h"
#include "common/blocks/cell_contents.h"
#include "common/drawing/covering.h"
#include "common/images/image_clip.h"
#include "common/references/attached_files.h"
#include "common/references/clips.h"
#include "common/references/reference_modes.h"
#include "core/geometry/polygon_clipper.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/session/trans_setup.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_underlay.h"

namespace {

// Layer "0" within a block stands for the layer of the reference around it. The last entry of
// layersAround is resolved already, so one look is enough: in a reference on Walls, a nested one
// on "0" adds Walls again, and an image on "0" in that also gets Walls.
KyDbObjectId layerOf(const KyDbEntity& entity, const MsNestedAttachment& place) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  const bool takesThatOfBlock = !place.layersAround.empty() && drawing && entity.layer() == drawing->layerZeroId();
  return takesThatOfBlock ? place.layersAround.back() : entity.layer();
}

bool isFrozen(KyDbObjectId layer) {
  const KyDbOpened<KyDbLayerTableRecord> record(layer, OpenMode::Read);
  return record && record->isFrozen();
}

// Blocks that each place the next twice double what they show at every step.
constexpr std::size_t kMostPlacesSearched = 100'000;

// One walk from one outermost reference. m_inside and the levels of m_order grow and shrink
// together with the recursion, while m_found and the lists in m_known only gain entries.
class Collector {
 public:
  Collector(const KyDbBlockReference& outermost, MsAttachmentBlocks& known, MsNestedAttachments& found)
      : m_outermost(outermost), m_known(known), m_found(found), m_order(known.drawn, known.tests) {
    const MsTransSetupBase* setup = currentTransSetup();
    const MsDatabaseBase* file = currentDgnDatabase();
    m_withUnderlays = !setup || setup->getExportDgnUnderlay();
    // Without a current design file both flags stay false: references are then neither attached
    // nor told as skipped.
    m_withReferences = file && file->getTransOptions().translationOption == exportmode::kAttach;
    m_skipsReferences = file && file->getTransOptions().translationOption == exportmode::kSkip;
  }

  // The place is that of the reference's owner, and becomes that of its block.
  Status collect(const KyDbBlockReference& reference, MsNestedAttachment place) {
    // Asked before the count, so that only places with something to find use up the limit.
    if (!hasArea(reference) || !holdsAttachments(reference.block())) return Status::Ok;
    if (++m_placesSearched > kMostPlacesSearched) {
      // The count runs on past the limit, so the loss is told once, at place 100,001. What was
      // found until then is kept, and the export goes on.
      if (m_placesSearched == kMostPlacesSearched + 1) recordLoss(MsLoss::NestedAttachments);
      return Status::Ok;
    }
    MsWorldClip clip;
    if (Status status = readReferenceClip(reference, clip.polygon, clip.isMask); failed(status)) return status;
    // The clip is in the coordinates of the reference's owner, which place.transform still stands
    // for here. It must be moved before the block's own transform is multiplied in below.
    for (KyGePoint3d& point : clip.polygon) point.transformBy(place.transform);
    // A hidden place is walked all the same, since its attachments are exported as invisible ones.
    // When the reference itself is invisible, its clip is not even applied.
    place.isHidden |= reference.visibility() == Visibility::Invisible || !place.clip.narrow(clip);
    place.layersAround.push_back(layerOf(reference, place));
    const KyDbObjectId blockId = reference.block();
    if (std::find(m_inside.begin(), m_inside.end(), blockId) != m_inside.end()) return Status::Ok;
    MsNesting nesting;
    if (!nesting.fits()) return Status::Ok;
    const MsNestingScope scope(nesting);
    const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
    if (!block) return block.status();
    // The block's transform goes to the right, so that a point passes from the block to its owner
    // first and from there to the world.
    place.transform.postMultBy(transformOfBlock(reference));
    m_inside.push_back(blockId);
    m_order.enter(*block, place.transform);
    // The status is held until both stacks are taken back, so that they match the recursion after
    // a failure too.
    const Status status = forEachEntity(*block, [&](const KyDbEntity& entity) { return collectEntity(entity, place); });
    m_order.leave();
    m_inside.pop_back();
    return status;
  }

 private:
  // In the order of drawing.
  Status collectEntity(const KyDbEntity& entity, const MsNestedAttachment& place) {
    Status status = Status::Ok;
    if (isAttachment(entity)) {
      // The entry lies in a vector that grows, so its id is set at once, before another find can
      // move it.
      found(entity, place).id = entity.objectId();
    } else if (entity.isA() == KyDbBlockReference::desc() || entity.isA() == KyDbTable::desc()) {
      status = collect(static_cast<const KyDbBlockReference&>(entity), place);
    } else if (entity.isA() == KyDbMInsertBlock::desc()) {
      status = collectArray(static_cast<const KyDbMInsertBlock&>(entity), place);
    }
    // Counts every entity, attached or not: the position must stay that of the entity in the list
    // of drawn parts, which m_order compares with.
    m_order.next();
    return status;
  }

  // Asks goesAbove once for each place, because a yes is remembered there and weighs on the places
  // that follow.
  MsNestedAttachment& found(const KyDbEntity& entity, const MsNestedAttachment& place) {
    m_known.freezes.tellShown(m_outermost, place.layersAround, {layerOf(entity, place)});
    return (m_order.goesAbove(entity) ? m_known.above : m_found).emplace_back(place);
  }

  static bool isPlacedBlock(const KyDbEntity& entity) {
    return entity.isA() == KyDbBlockReference::desc() || entity.isA() == KyDbMInsertBlock::desc() ||
           entity.isA() == KyDbTable::desc();
  }

  // Each place counts as a reference of its own.
  Status collectArray(const KyDbMInsertBlock& array, const MsNestedAttachment& place) {
    // An array of a drawing gives one attachment for each place. An array of an ordinary block is
    // entered anew for each place instead, unless nothing in it can be attached.
    const bool isAttached = showsDrawing(array);
    if (!isAttached && !holdsAttachments(array.block())) return Status::Ok;
    return forEachPlace(array, [&](const KyDbMInsertBlock& placed) {
      if (!isAttached) return collect(placed, place);
      MsNestedAttachment& added = found(placed, place);
      added.id = array.objectId();
      // The copy is a plain block reference, so it stands for this one place, while the id still
      // names the whole array.
      added.place = std::make_shared<const KyDbBlockReference>(placed);
      return Status::Ok;
    });
  }

  bool showsDrawing(const KyDbEntity& entity) const {
    if (!isPlacedBlock(entity)) return false;
    const KyDbObjectId id = static_cast<const KyDbBlockReference&>(entity).block();
    if (!isExternalReferenceBlock(id)) return false;
    // When references are skipped, asking also reports: the path is told and the answer is no, so
    // that the search goes on to the other entities.
    if (m_skipsReferences) {
      if (const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read); block)
        reportSkippedReference(block->path());
    }
    return m_withReferences;
  }

  struct SearchedBlock {
    KyDbObjectId id;
    std::vector<KyDbObjectId> placed;  // the blocks within that are still to be searched
  };

  // At any depth, and so without a call for each level: the answer is kept, and must hold wherever the block stands.
  bool holdsAttachments(KyDbObjectId blockId) {
    // The path holds the blocks from the outermost to the one being searched, each with its inner
    // blocks still to do. A block whose list runs empty is dropped and keeps the answer false.
    std::vector<SearchedBlock> path;
    bool holds = search(blockId, path);
    while (!holds && !path.empty()) {
      std::vector<KyDbObjectId>& placed = path.back().placed;
      if (placed.empty()) {
        path.pop_back();
        continue;
      }
      const KyDbObjectId inner = placed.back();
      // The id is copied and removed first, since the search can lengthen the path and so
      // invalidate the reference to this list.
      placed.pop_back();
      holds = search(inner, path);
    }
    // On success each block left on the path contains the next one, so all of them hold an
    // attachment. If A places B and B has an image, both become true. On failure the path is empty
    // and nothing changes.
    for (const SearchedBlock& around : path) m_known.holdAttachments[around.id] = true;
    return holds;
  }

  // Whether the block is known to hold one, or has one among its own entities. A block that is new joins the path.
  bool search(KyDbObjectId blockId, std::vector<SearchedBlock>& path) {
    const auto [known, isNew] =
        m_known.holdAttachments.try_emplace(blockId, false);  // also the answer for a block that contains itself
    if (!isNew) return known->second;
    const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
    if (!block) return false;
    // Joins before its entities are read, so that a hit among them marks this block too.
    path.push_back({blockId, {}});
    for (auto at = block->newIterator(); !at->done(); at->step()) {
      const KyDbOpened<KyDbEntity> entity(at->entityId(), OpenMode::Read);
      if (!entity) continue;
      // isAttachment asks only plain references about drawings; showsDrawing also finds arrays of
      // them.
      if (isAttachment(*entity) || showsDrawing(*entity)) return true;
      if (isPlacedBlock(*entity)) {
        path.back().placed.push_back(static_cast<const KyDbBlockReference&>(*entity).block());
      }
    }
    return false;
  }

  bool isAttachment(const KyDbEntity& entity) const {
    // Compares the exact class, so that an array, though it is a block reference too, goes to
    // collectArray and not in here as a single one.
    const KyRxClass* kind = entity.isA();
    if (kind == KyDbRasterImage::desc()) return true;
    if (kind == KyDbDgnReference::desc()) return m_withUnderlays;
    return kind == KyDbBlockReference::desc() && showsDrawing(entity);
  }

  const KyDbBlockReference& m_outermost;
  MsAttachmentBlocks& m_known;
  MsNestedAttachments& m_found;
  MsNestedOrder m_order;
  bool m_withUnderlays = true;
  bool m_withReferences = false;
  bool m_skipsReferences = false;
  std::size_t m_placesSearched = 0;
  std::vector<KyDbObjectId> m_inside;  // blocks; a damaged one can contain itself
};

}  // namespace

// Each call has a collector of its own, so the limit on places starts at zero for each outermost
// reference, while the findings in known carry over.
Status collectNestedAttachments(const KyDbBlockReference& reference, const KyGeMatrix3d& transform,
                                MsAttachmentBlocks& known, MsNestedAttachments& attachments) {
  return Collector(reference, known, attachments)
      .collect(reference, {.id = {}, .place = {}, .transform = transform, .clip = {}, .layersAround = {}});
}

std::vector<std::unique_ptr<KyDbBlockReference>> furtherPlacesOfReference(const KyDbEntity& entity) {
  std::vector<std::unique_ptr<KyDbBlockReference>> places;
  if (entity.isA() != KyDbMInsertBlock::desc()) return places;
  const auto& array = static_cast<const KyDbMInsertBlock&>(entity);
  if (!isExternalReferenceBlock(array.block())) return places;
  (void)forEachPlace(array, [&](const KyDbMInsertBlock& placed) {  // the visit never fails
    // The first place is the array itself, recognised by its address. An array of 3 by 2 gives
    // five further places.
    if (&placed != &array) places.push_back(std::make_unique<KyDbBlockReference>(placed));
    return Status::Ok;
  });
  return places;
}

namespace {

// What the image's own clip and the one around leave of it.
Status clipImage(KyDbRasterImage& image, const MsNestedAttachment& found) {
  KyGePoint3d origin;
  KyGeVector3d u, v;
  image.getOrientation(origin, u, v);
  const KyDbPixelSize size = image.imageSize();
  // The image still stands in its block, so the clip is brought there from the world. This must
  // happen before the image is transformed.
  const KyGeMatrix3d fromWorld = found.transform.inverse();
  MsPolygonClipper around;
  for (const KyGePoint3d& point : found.clip.polygon) {
    const KyGeVector3d inImage = KyGePoint3d(point).transformBy(fromWorld) - origin;
    // The share of the way along u: 0 at the origin, 1 at the far edge. Pixel rows count from the
    // top, so up is turned round: in an image of 200 by 100 pixels, a quarter right and a quarter
    // up is pixel (50, 75).
    const double right = inImage.dotProduct(u) / u.dotProduct(u);
    const double up = inImage.dotProduct(v) / v.dotProduct(v);
    around.appendNode({size.width * right, size.height * (1.0 - up)});
  }
  // A clip that is switched off doesn't count, and the whole image is the start.
  const bool isCut = image.isClipped() && image.displayOption(ImageOption::Clip);
  const MsPolygonClipper own(isCut ? image.clipPolygon().items()
                                   : MsPixelRing{{0, 0}, {size.width, 0}, {size.width, size.height}, {0, size.height}});
  const MsPolygonClipper visible =
      found.clip.isMask ? MsPolygonClipper::subtract(own, around) : MsPolygonClipper::intersect(own, around);
  // An image with nothing left stays in the export, but isn't shown.
  if (visible.isEmpty()) return image.setDisplayOption(ImageOption::Show, false);
  MsPixelRing ring = visible.points();
  // Closes the ring: four corners become five points.
  ring.push_back(KyGePoint2d(ring.front()));
  if (Status status = image.setDisplayOption(ImageOption::Clip, true); failed(status)) return status;
  return image.setClipPolygon(KyDbRasterImage::kPolygon, KyArray<KyGePoint2d>(ring));
}

// Takes the copy of a nested object to where it shows.
Status placeAttachment(KyDbEntity& copy, const MsNestedAttachment& found) {
  const KyGeMatrix3d& transform = found.transform;
  if (KyDbRasterImage* image = KyDbRasterImage::cast(&copy)) {
    if (found.isClipped()) {
      if (Status status = clipImage(*image, found); failed(status)) return status;
    }
    if (image->color().isByBlock()) image->setColor(KyCmColor());  // by layer, since it leaves its block
    return image->transformBy(transform);
  }
  if (KyDbBlockReference* reference = KyDbBlockReference::cast(&copy)) {
    // The reference's own transform acts first, then that of the blocks around it.
    return reference->setBlockTransform(transform * reference->blockTransform());
  }
  KyDbDgnReference* underlay = KyDbDgnReference::cast(&copy);
  if (!underlay) return Status::Ok;
  return underlay->setTransform(transform * underlay->transform());
}

}  // namespace

namespace {

// Its own layer hides it by itself, and shows it again once it is thawed. So does one around it, where that alone hides
// an image: the image goes there.
void hideAsAround(KyDbEntity& copy, const MsNestedAttachment& found) {
  std::vector<KyDbObjectId> frozen;
  for (const KyDbObjectId layer : found.layersAround) {
    if (layer != copy.layer() && isFrozen(layer) && !std::ranges::count(frozen, layer)) frozen.push_back(layer);
  }
  if (!found.isHidden && frozen.empty()) return;
  // An image can lie on one layer only. With two frozen layers around it, thawing one would show
  // it too early, so it is made invisible instead, as is everything that isn't an image.
  const bool isHiddenByOne = !found.isHidden && frozen.size() == 1 && isShown(copy);
  if (isHiddenByOne && KyDbRasterImage::cast(&copy)) return moveToLayer(copy, frozen[0]);
  (void)copy.setVisibility(Visibility::Invisible);
}

// Of a copy that stands where it shows. False when nothing of it is left.
bool takeClip(const KyDbEntity& copy, const MsNestedAttachment& found, MsWorldClip& clip) {
  // An image has been cut in its pixels already, and without a clip around there is nothing to
  // add. The clip then stays empty.
  if (!found.isClipped() || KyDbRasterImage::cast(&copy)) return true;
  // An own clip that can't be read counts as none, and the one around still applies.
  if (failed(readReferenceClip(copy, clip.polygon, clip.isMask))) clip = {};
  return clip.narrow(found.clip);
}

}  // namespace

void forEachNestedAttachment(const MsNestedAttachments& found, const MsAttachmentVisit& visit) {
  for (const MsNestedAttachment& item : found) {
    // A place in an array has no object in the drawing, so the kept copy serves as the source and
    // nothing is opened.
    const KyDbOpened<KyDbEntity> object(item.place ? KyDbObjectId() : item.id, OpenMode::Read);
    const KyDbEntity* source = item.place ? item.place.get() : object.get();
    const std::unique_ptr<KyDbEntity> copy = source ? looseCopy(*source) : nullptr;
    if (copy && succeeded(placeAttachment(*copy, item))) {
      (void)copy->setLayer(layerOf(*source, item));  // one that the drawing has
      // Compares with the layer of the copy, and so must follow setLayer.
      hideAsAround(*copy, item);
      MsWorldClip clip;
      if (!takeClip(*copy, item, clip)) (void)copy->setVisibility(Visibility::Invisible);
      visit(*copy, item.id, clip);
    } else if (source) {
      // A failed copy is told in the same way as a failed move. An object that can't be opened is
      // passed over without a word.
      recordLoss(MsLoss::ShearedAttachment, *source);
    }
  }
}
