// Blocks as shared cell definitions, block references and points as instances.
#include "common/blocks/attribute_walk.h"
#include "common/blocks/cell_contents.h"
#include "common/drawing/entity_filters.h"
#include "common/images/image_clip.h"
#include "common/references/nested_attachments.h"
#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "core/session/scopes.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_image.h"
#include "v7/annotation/tag.h"
#include "v7/cells/block_placement.h"
#include "v7/cells/exported_blocks.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/factories.h"
#include "v7/file/database.h"
#include "v7/geometry/design_cube.h"
#include "v7/reference/reference.h"
#include "v7/translate/export.h"
#include "v7/translate/export_order.h"

namespace {

// An image without a file, for one, costs itself: the reference and the other attachments do not suffer.
void exportNestedAttachments(const MsNestedAttachments& found, MsV7Database& file) {
  forEachNestedAttachment(found, [&](const KyDbEntity& copy, KyDbObjectId, const MsWorldClip& clip) {
    std::unique_ptr<MsV7Element> element = MsV7Element::createFromDwgEntity(&copy, file.is3D());
    bool handled = false;
    if (!element || failed(element->fromDwgEntity(&copy, handled)) || !handled) return recordLostV7Entity(copy);
    if (MsV7Reference* reference = MsV7Reference::cast(element.get())) {
      // An empty polygon means that nothing cuts the reference.
      if (!clip.polygon.empty()) reference->setClipFromHostPoints(clip.polygon, clip.isMask);
    }
    // The order is noted while the pointer still owns the element; the model takes it over in the
    // next step.
    file.conversionData<MsV7ExportOrder>().add(copy, *element, file);
    file.model().appendElement(std::move(element), MsV7Model::Ids::Keep);
  });
}

}  // namespace

Status exportNestedAttachmentsToV7(const KyDbBlockReference& reference, KyDbObjectId owner, MsV7Database& file) {
  // Attachments go to the model, so only a reference that lies in a layout brings them along.
  if (owner.isNull() || isNonLayoutBlock(owner)) return Status::Ok;
  MsNestedAttachments attachments;
  const Status status = collectNestedAttachments(reference, {}, file.conversionData<MsAttachmentBlocks>(), attachments);
  // After a failure none of the attachments found so far is exported.
  if (succeeded(status)) exportNestedAttachments(attachments, file);
  return status;
}

void exportAttachmentsAboveToV7(MsV7Database& file) {
  MsNestedAttachments& above = file.conversionData<MsAttachmentBlocks>().above;
  // The list is emptied before the export starts, so a second call finds nothing and exports
  // nothing twice.
  if (!above.empty()) exportNestedAttachments(std::exchange(above, {}), file);
}

// ---- Definitions.

MsV7SharedCellDef& MsV7SharedCellDef::addToFile(MsV7Database& file, std::unique_ptr<MsV7SharedCellDef> definition) {
  // The reference is taken before the pointer is moved from; the element itself stays where it is
  // in memory.
  MsV7SharedCellDef& added = *definition;
  file.model().appendElement(std::move(definition), MsV7Model::Ids::Keep);
  file.addSharedCellDef(added.getDefinitionName(), added, MsV7Database::SameName::Keep);
  return added;
}

Status MsV7SharedCellDef::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbBlockTableRecord* block = KyDbBlockTableRecord::cast(object);
  // Another kind of object is no error: handled stays false and tells the caller.
  if (!block) return Status::Ok;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  if (block->name().startsWith(L"*D")) setClassMap(256);  // the drawing of a dimension
  auto& blocks = file->conversionData<MsV7ExportedBlocks>();
  KyGeMatrix3d placement;
  // The placement is worked out once for a block and kept, because each instance inverts the same
  // matrix to get back from the definition to the block.
  if (!blocks.getBlockMatrix(block->objectId(), placement)) {
    placement = placementOfBlock(*block, *file);
    blocks.setBlockMatrix(block->objectId(), placement);
  }
  m_enlargement = placement.scale();
  setLinkage7D2F(MsV7IdState::Stored, file->nextSequenceNumber());

  const MsV7BlockCoordinates ownCoordinates(placement);
  // The base point of the block becomes the origin of the cell: with a base point of (5, 3), an
  // entity at (7, 3) comes to (2, 0).
  const KyGeMatrix3d toOrigin = KyGeMatrix3d::translation(KyGePoint3d::kOrigin - block->origin());
  // This scope and ownCoordinates have names so that they last for the whole walk; unnamed, they
  // would end with their own statement.
  const MsNestingScope inside(m_nesting);
  const auto addPart = [&](const KyDbEntity& part) { return addEntity(part, toOrigin, *file); };
  // One entity can give several text parts, and each of them goes through addEntity as if it stood
  // alone.
  const auto add = [&](const KyDbEntity& entity) { return forEachTextPart(entity, addPart); };
  if (Status status = forEachEntity(*block, add); failed(status)) return status;
  computeRange();
  // Set only here, so a failure on the way leaves the definition unhandled.
  handled = true;
  return Status::Ok;
}

Status MsV7SharedCellDef::addEntity(const KyDbEntity& entity, const KyGeMatrix3d& toOrigin, MsV7Database& file) {
  if (entity.isA() == KyDbRasterImage::desc()) return Status::Ok;  // attached to the model
  std::unique_ptr<MsV7Element> element = MsV7Element::createFromDwgEntity(&entity, file.is3D());
  // The loss is recorded and the walk goes on, so one entity without a counterpart does not cost
  // the block.
  if (!element) return recordLostV7Entity(entity), Status::Ok;
  if (MsV7Reference::cast(element.get())) return Status::Ok;  // likewise

  // Geometry is taken from the moved copy, but ids and extended data come from the entity itself,
  // which is why both are passed on. A block whose base point is the origin needs no copy.
  const std::unique_ptr<KyDbEntity> moved = toOrigin.isIdentity() ? nullptr : movedCopy(entity, toOrigin);
  const KyDbEntity& source = moved ? *moved : entity;
  if (element->getType() == v7::type::kTag) {
    // One attribute definition may give several tags or none. Each goes through takeComponent, so
    // each gets the data and the mapping of the entity.
    MsV7Tags tags;
    const auto& definition = static_cast<const KyDbAttributeDefinition&>(source);
    if (Status status = MsV7Tag::fromDwgAttributeDefinition(definition, *this, is3D(), tags); failed(status)) {
      return status;
    }
    m_holdsTags |= !tags.empty();
    for (auto& tag : tags) takeComponent(std::move(tag), entity, file);
    return Status::Ok;
  }
  if (element->getType() == v7::type::kSharedCell) {
    // The instance needs the file before it is filled, since it finds its definition there.
    element->setDefinition(&file);
    if (const KyDbBlockReference* reference = KyDbBlockReference::cast(&source)) {
      // Only the entity itself can tell which viewports show it: a copy is in no drawing.
      const MsV7HandedLooks looks = MsV7HandedLooks::of(static_cast<const KyDbBlockReference&>(entity), file);
      // Runs before the instance is filled; it also makes the nested definition if there is none
      // yet.
      if (Status status = collectNestedAttributeTags(*reference, looks, file); failed(status)) return status;
    }
  }
  bool handled = false;
  if (Status status = element->fromDwgEntity(&source, handled); failed(status)) return status;
  if (!handled) return recordLostV7Entity(entity), Status::Ok;
  takeComponent(std::move(element), entity, file);
  return Status::Ok;
}

void MsV7SharedCellDef::takeComponent(std::unique_ptr<MsV7Element> component, const KyDbEntity& entity,
                                      MsV7Database& file) {
  MsV7Element& added = *component;
  // Each component overwrites the level, so the definition ends up on that of the last one.
  setLevel(added.getLevel());
  addChild(std::move(component));
  exportXDataToV7(entity, added, this);
  // Mapped under the id of the entity in the drawing, even where a moved copy gave the geometry.
  file.mapElementToBlock(entity.objectId(), &added);
}

// The attribute definitions of nested blocks show in the outer one, so it gets their tags.
Status MsV7SharedCellDef::collectNestedAttributeTags(const KyDbBlockReference& reference, const MsV7HandedLooks& looks,
                                                     MsV7Database& file) {
  MsV7SharedCellDef* nestedDefinition = nullptr;
  if (Status status = MsV7ExportedBlocks::findOrMake(reference, looks, file, nestedDefinition); failed(status)) {
    return status;
  }
  // A copy of the stack, because the scopes opened during the walk below must not change what is
  // compared and joined here.
  const MsBlockStack around = MsTransContext::current()->blockReferences();
  // Blocks without tags are not walked through, and a block that is already being passed through
  // is not entered again, which would never end.
  if (!nestedDefinition || !nestedDefinition->holdsTags() || isInsideBlock(around, reference.block()))
    return Status::Ok;
  // A failing attribute does not stop the walk; the failure is reported when the others are done.
  FirstFailure result;
  // Compares the exact class, so classes derived from the block reference do not count as plain.
  const auto isPlain = [](const KyDbBlockReference& nested) { return nested.isA() == KyDbBlockReference::desc(); };
  const auto addTags = [&](const KyDbTaggedText& text, const MsAttributeWalk::Place& place) {
    std::vector<const KyDbEntity*> path(around.begin(), around.end());
    // The references around this one come first, then those that the walk went through, from the
    // outside in.
    path.insert(path.end(), place.references.begin(), place.references.end());
    const MsBlockScope inside(path);
    const std::unique_ptr<KyDbEntity> moved = movedCopy(text, place.transform);
    const auto& definition = static_cast<const KyDbAttributeDefinition&>(*moved);
    MsV7Tags tags;
    result.add(MsV7Tag::fromDwgAttributeDefinition(definition, *this, is3D(), tags));
    m_holdsTags |= !tags.empty();
    // Added directly and not through takeComponent: these tags leave the level as it is and are
    // not mapped to an entity of this block.
    for (auto& tag : tags) addChild(std::move(tag));
  };
  result.add(MsAttributeWalk(MsAttributeWalk::kDefinitions).run(reference, isPlain, addTags));
  return result.status();
}

// ---- Instances.

Status MsV7SharedCell::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  if (!object) return Status::MissingObject;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  // Set before the cases part, because computeRange looks the definition up through it in both.
  m_file = file;
  if (object->isA() == KyDbPoint::desc()) {
    return fromPoint(static_cast<const KyDbPoint&>(*object), *file, handled);
  }
  const KyDbBlockReference* reference = KyDbBlockReference::cast(object);
  return reference ? fromBlockReference(*reference, *file, handled) : Status::Ok;
}

// Points show as the figure that the drawing marks them with.
Status MsV7SharedCell::fromPoint(const KyDbPoint& point, MsV7Database& file, bool& handled) {
  // Without a symbol name, points are left unhandled here, for they have no cell to show.
  if (file.getPointSymbolName().isEmpty()) return Status::Ok;
  if (Status status = MsV7GrElement::fromDwgEntity(&point, handled); failed(status) || !handled) return status;
  // The figure is put into the file only when the database hands one over. That has to happen
  // before computeRange, which needs the definition's local range.
  if (auto figure = file.takePointCell()) MsV7SharedCellDef::addToFile(file, std::move(figure));
  setDefinitionName(file.getPointSymbolName());
  setStoredOrigin(convertPointDwg2Dgn(point.position(), GlobalOrigin::Add));
  setTransform(orientationOfPoint(point));
  // The components of the figure get no looks of their own when it is built, so the point supplies
  // all four.
  m_flags |= celloverride::kLevel | celloverride::kSymbology | celloverride::kColor | celloverride::kWeight;
  computeRange();
  return Status::Ok;
}

// What lies on layer "0" of the block takes from the reference what it should take from the layer of the reference.
Status MsV7SharedCell::takeLooksOf(const KyDbBlockReference& reference, MsV7Database& file, bool& handled) {
  const KyDbObjectId block = reference.block();
  // A temporary reference carries the changed looks, so the one in the drawing is not touched.
  KyDbBlockReference shown(reference.position(), block);
  (void)shown.setPropertiesFrom(reference);  // takes any, and so do these
  // Where the sources are mixed, no single value suits all the contents, and the reference keeps
  // its own.
  const auto isOfLayer = [](const MsLookSources& from) { return from.ofLayer && !from.isMixed(); };
  const MsBlockLooks& looks = file.conversionData<MsBlockTests>().looksOf(block);
  // A red reference on a blue layer, for instance, is exported by layer when its contents take
  // their colour from the layer: they should stay blue.
  if (isOfLayer(looks.color)) shown.setColor(KyCmColor());  // by layer
  if (isOfLayer(looks.linetype)) (void)shown.setLinetype(file.getByLayerLinetypeId());
  if (isOfLayer(looks.weight)) (void)shown.setLineWeight(lineweight::kByLayer);
  return MsV7GrElement::fromDwgEntity(&shown, handled);
}

Status MsV7SharedCell::fromBlockReference(const KyDbBlockReference& reference, MsV7Database& file, bool& handled) {
  MsBlockClip clip;
  bool isClipped = false;
  if (Status status = readClipFilterOfBlockReference(&reference, isClipped, clip); failed(status)) return status;
  const bool isInverted = clip.isInverted;
  if (isClipped && isInverted) turnInvertedClip(reference, clip);

  const KyDbObjectId blockId = reference.block();
  if (blockId.isNull()) return Status::Ok;
  MsV7SharedCellDef* definition = nullptr;
  const MsV7HandedLooks looks = MsV7HandedLooks::of(reference, file);
  if (Status status = MsV7ExportedBlocks::findOrMake(reference, looks, file, definition); failed(status)) return status;
  // Done before the definition is tested, so that images and references come through even where
  // the block gives no definition.
  if (Status status = exportNestedAttachmentsToV7(reference, reference.ownerId(), file); failed(status)) {
    return status;
  }
  KyGeMatrix3d blockPlacement;
  if (!definition || !file.conversionData<MsV7ExportedBlocks>().getBlockMatrix(blockId, blockPlacement))
    return Status::Ok;
  if (Status status = takeLooksOf(reference, file, handled); failed(status) || !handled) return status;
  // The base class has set it for the looks alone. The steps below can still fail, so it is
  // cleared until the end.
  handled = false;
  const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
  if (!block) return block.status();
  setDefinitionName(definition->getDefinitionName());

  // The definition is the block moved to its base point and fitted into the design plane.
  const KyGeMatrix3d toBlock = blockPlacement.inverse();
  const KyGeMatrix3d& placement = MsTransContext::current()->placement();
  // The point of the block where the definition has its origin. With a base point of (5, 0) and a
  // placement that shifts by -10 in x, the inverse shifts by 10, and the point is (15, 0).
  const KyGePoint3d origin = block->origin() + toBlock.translationPart();
  const KyGeMatrix3d blockTransform = transformOfBlock(reference);
  setStoredOrigin(convertPointDwg2Dgn(KyGePoint3d(origin).transformBy(blockTransform), GlobalOrigin::Add));
  // A position outside the plane is recorded as a loss, but the instance is still made.
  if (!isInsideDesignPlane(getStoredOrigin(), is3D())) recordLoss(MsLoss::MovedReference, block->name());
  // The definition's enlargement is undone first: one enlarged 4 times under a reference scaled by
  // 3 gets 0.75 where the outer placement adds no scale. The translation is dropped because the
  // stored origin carries it.
  setTransform((toBlock * blockTransform * placement).setTranslationPart({}));
  if (isClipped && !clip.points.empty()) {
    m_clip = std::make_unique<MsCellClip>(makeCellClip(clip, block->origin(), blockPlacement));
    // Tested before thinning, since the number of points no longer shows the loss afterwards. The
    // limit is what the length byte of the clip linkage can count.
    if (m_clip->points.size() > kMostClipPoints) recordLoss(MsLoss::ThinnedClip, block->name());
    thinRing(m_clip->points, kMostClipPoints);
  }

  m_flags |= looks.flags;
  // Needs the file, name, origin and transform, so it follows all of them.
  computeRange();
  handled = true;
  return Status::Ok;
}
