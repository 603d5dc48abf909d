/*
 * Turns entities of a drawing into loose ones that a cell can hold: copied, moved, exploded, and
 * with looks that no longer depend on the block or leader around them. looseCopy is the base of
 * the moved copies, of the places of an array and of the explosion of a reference. takeApart
 * explodes recursively and relies on the block stack of the current MsTransContext, onto which it
 * puts a reference before it enters it. Looks by block are settled level by level through
 * takeLooksByBlock, so a nested part takes them from a reference whose own looks were settled one
 * level further out.
 */
#include "common/blocks/cell_contents.h"

#include "common/blocks/attributes.h"
#include "common/blocks/block_references.h"
#include "common/drawing/entity_filters.h"
#include "common/drawing/entity_order.h"
#include "common/drawing/graphics_capture.h"
#include "core/session/drawing_symbols.h"
#include "core/session/losses.h"
#include "core/session/scopes.h"
#include "core/values/nesting.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/system/storage.h"

Status forEachEntity(const KyDbBlockTableRecord& block, const std::function<Status(KyDbEntity&)>& visit) {
  // The block is opened anew by its id and closed again before the first visit. Only the ids are
  // kept, so this open is not in the way of a visitor that opens the block itself.
  KyDbOpened<KyDbBlockTableRecord> record(block.objectId(), OpenMode::Read);
  if (!record) return record.status();
  KyDbObjectIdArray ids;
  if (Status status = collectExportOrder(*record, SpaceKind::Model, ids); failed(status)) return status;
  record.close();
  for (const KyDbObjectId id : ids) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
    // An entity that cannot be opened is not visited, but its status goes the same way as that of
    // a failed visit. What rememberFailedEntity returns decides whether the loop goes on.
    const Status status = rememberFailedEntity(id, entity ? visit(*entity) : entity.status());
    if (failed(status)) return status;
  }
  return Status::Ok;
}

std::unique_ptr<KyDbEntity> looseCopy(const KyDbEntity& entity) {
  std::unique_ptr<KyDbEntity> copy(static_cast<KyDbEntity*>(entity.clone()));
  copy->setPropertiesFrom(entity);  // a copy takes any: what the entity doesn't name, only a drawing can tell
  const auto* reference = KyDbBlockReference::cast(&entity);
  if (!reference) return copy;
  auto& placed = static_cast<KyDbBlockReference&>(*copy);
  const KyGeScale3d& scale = reference->scaleFactors();
  // A scale of (2, 3, 0) becomes (2, 3, 1); x and y stay as they are.
  if (scale.z == 0.0) placed.setScaleFactors({scale.x, scale.y, 1.0});  // or the host could not move it
  // Attributes are paired by their index in the reference and in its clone. A pair of which one
  // side cannot be opened keeps what the clone has.
  for (int i = 0; i < reference->numAttributes(); ++i) {
    const auto from = reference->openAttribute(i, OpenMode::Read);
    const auto to = placed.openAttribute(i, OpenMode::Write);
    if (from && to) to->setPropertiesFrom(*from);
  }
  return copy;
}

void moveToLayer(KyDbEntity& copy, KyDbObjectId layer) {  // all of it fits any entity
  // The old layer has to be read before setLayer below, as by layer would mean the new one from
  // then on. A part by layer on a red layer thus gets red as its own color.
  const KyDbOpened<KyDbLayerTableRecord> own(copy.layer(), OpenMode::Read);
  if (own && own->name() != L"0") {  // what lies there looks as the layer of its reference says
    if (copy.color().isByLayer()) copy.setColor(own->color());
    if (copy.lineWeight() == lineweight::kByLayer) (void)copy.setLineWeight(own->lineWeight());
  }
  (void)copy.setLayer(layer);
}

// For a justified text, the offset from its position to its alignment point is split before the
// transformation, and only the share square to the baseline is kept in up. After a slant, up may
// lean along the new baseline, and that lean is taken off the alignment point. With x += y, a
// level text at (0, 0) aligned at (5, 2) has up (0, 2), which becomes (2, 2); the alignment point,
// now at (7, 2), goes back to (5, 2).
Status transformEntity(KyDbEntity& entity, const KyGeMatrix3d& matrix) {
  KyDbText* text = KyDbText::cast(&entity);
  const bool isJustified = text && !text->hasDefaultAlignment();
  // A function rather than a value, as the rotation and the normal of the text differ before and
  // after the transformation.
  const auto along = [&] {
    return KyGeVector3d{std::cos(text->rotation()), std::sin(text->rotation()), 0.0}.transformBy(
        KyGeMatrix3d::planeToWorld(text->normal()));
  };
  KyGeVector3d up;
  if (isJustified) {
    up = text->alignmentPoint() - text->position();
    up = up - along() * along().dotProduct(up);
  }
  // From here on the text has its new direction, so up must have been taken before. Other entities
  // are done at this point.
  if (Status status = entity.transformBy(matrix); failed(status) || !isJustified) return status;
  up.transformBy(matrix);
  text->setAlignmentPoint(text->alignmentPoint() - along() * along().dotProduct(up));
  return Status::Ok;
}

std::unique_ptr<KyDbEntity> movedCopy(const KyDbEntity& entity, const KyGeMatrix3d& matrix) {
  std::unique_ptr<KyDbEntity> copy = looseCopy(entity);
  (void)transformEntity(*copy, matrix);  // refused: it stays where it is
  return copy;
}

KyGeVector3d offsetInArray(const KyDbMInsertBlock& array, int row, int column) {
  // Columns run along x and rows along y of the array itself; its rotation is applied first, then
  // the tilt of its plane. With a column spacing of 10 and a rotation of 90 degrees about z,
  // column 2 of row 0 lies at (0, 20, 0).
  const KyGeVector3d offset{column * array.columnSpacing(), row * array.rowSpacing(), 0.0};
  return KyGeVector3d(offset).transformBy(KyGeMatrix3d::planeToWorld(array.normal()) *
                                          KyGeMatrix3d::rotation(array.rotation(), KyGeVector3d::kUnitZ));
}

Status forEachPlace(const KyDbMInsertBlock& array, const std::function<Status(const KyDbMInsertBlock&)>& visit) {
  for (int row = 0; row < array.rows(); ++row) {
    for (int column = 0; column < array.columns(); ++column) {
      // Goes row by row. A moved copy lives only until its visit returns, so a visitor must not
      // keep its address.
      const KyGeVector3d offset = offsetInArray(array, row, column);
      // The first one is the array itself, which has an owner in the drawing.
      const auto moved = row == 0 && column == 0 ? nullptr : movedCopy(array, KyGeMatrix3d::translation(offset));
      // The copy took its clip along, so the clip is given the same offset to make good for that.
      if (moved) moveClipBack(static_cast<KyDbMInsertBlock&>(*moved), offset);
      if (Status status = visit(moved ? static_cast<KyDbMInsertBlock&>(*moved) : array); failed(status)) return status;
    }
  }
  return Status::Ok;
}

void takeLooksByBlock(KyDbEntity& part, const KyDbEntity& reference, KyDbObjectId shownOn) {  // all fits any entity
  const KyDbDatabase& drawing = *currentDwgDatabase();
  const KyDbObjectId layer = shownOn.isNull() ? reference.layer() : shownOn;
  // Only a part on a third layer needs the looks of the reference's layer spelled out. On the same
  // layer, or on layer "0", it can take over by layer as such.
  const bool isOnOther = part.layer() != layer && part.layer() != drawing.layerZeroId();
  // For the null id nothing opens, and other then stands for "nothing to spell out".
  const KyDbOpened<KyDbLayerTableRecord> other(isOnOther ? layer : KyDbObjectId(), OpenMode::Read);
  // By layer on layer "0" of a block is as the layer of whatever shows that block: the part goes on being by block.
  const bool isOfOuter = other && layer == drawing.layerZeroId() && MsTransContext::current()->noGlobalOrigin;
  // Settles one look of the part. One that is not by block stays. If the reference has it by layer
  // and other is open, the value of that layer is taken, otherwise that of the reference, which
  // may itself be by layer. A part by block on layer B, in a reference by layer on a blue layer A,
  // becomes blue; on A it becomes by layer.
  const auto take = [&](bool isByBlock, bool isByLayer, const auto& takeFrom) {
    if (!isByBlock || (isByLayer && isOfOuter)) return;
    if (isByLayer && other)
      takeFrom(*other);
    else
      takeFrom(reference);
  };
  take(part.color().isByBlock(), reference.color().isByLayer(), [&](const auto& from) { part.setColor(from.color()); });
  take(part.lineWeight() == lineweight::kByBlock, reference.lineWeight() == lineweight::kByLayer,
       [&](const auto& from) { (void)part.setLineWeight(from.lineWeight()); });
  // Linetypes are told apart by the ids of the drawing's two special records, not by a constant as
  // line weights are.
  take(part.linetype() == drawing.byBlockLinetypeId(), reference.linetype() == drawing.byLayerLinetypeId(),
       [&](const auto& from) { (void)part.setLinetype(from.linetype()); });
}

namespace {

void visitAttributes(const KyDbBlockReference& reference, const MsAttributeVisit& visit) {
  for (int i = 0; i < reference.numAttributes(); ++i) {
    const KyDbOpened<KyDbAttribute> attribute = reference.openAttribute(i, OpenMode::Read);
    if (!attribute) continue;
    // The attribute is open for read only and belongs to the drawing, so its looks are settled on
    // a clone, which is gone after the visit.
    const std::unique_ptr<KyDbAttribute> shown(static_cast<KyDbAttribute*>(attribute->clone()));
    takeLooksByBlock(*shown, reference);
    visit(*shown, reference.block());
  }
}

// The host hands by layer down to parts on other layers too. By block they can still be told, and get the right looks.
Status explodeWithItsLooks(const KyDbBlockReference& reference, std::vector<std::unique_ptr<KyDbObject>>& pieces) {
  // Only the copy is made by block. The reference must keep its looks, as takeLooksByBlock reads
  // them from it once the pieces are there.
  const std::unique_ptr<KyDbEntity> bare = looseCopy(reference);
  (void)bare->setColorIndex(0);
  (void)bare->setLineWeight(lineweight::kByBlock);
  (void)bare->setLinetype(currentDwgDatabase()->byBlockLinetypeId());
  const Status status = bare->explode(pieces);
  for (const auto& piece : pieces)
    if (KyDbEntity* part = KyDbEntity::cast(piece.get())) takeLooksByBlock(*part, reference);
  return status;
}

// Adds the parts of one level and calls itself for the plain references among the pieces, so that
// parts ends up flat, in the order of the explosion. On a failure, what was added before stays in
// parts.
Status takeApart(const KyDbEntity& entity, std::vector<std::unique_ptr<KyDbEntity>>& parts,
                 const MsAttributeVisit& visit) {
  // Taken anew at each level, so that it holds the references entered on the way here.
  const MsBlockStack around = MsTransContext::current()->blockReferences();
  std::vector<std::unique_ptr<KyDbObject>> pieces;
  const auto* whole = KyDbBlockReference::cast(&entity);
  if (Status status = whole ? explodeWithItsLooks(*whole, pieces) : entity.explode(pieces); failed(status))
    return status;
  for (auto& piece : pieces) {
    const KyDbEntity* shown = KyDbEntity::cast(piece.get());
    // This test comes first: an attached piece is noted as a loss and never becomes a part,
    // whatever its class.
    if (shown && isAttached(*shown)) {
      recordLoss(MsLoss::AttachedToLeader, fileOfAttached(*shown));
    } else if (const auto* definition = KyDbAttributeDefinition::cast(piece.get())) {
      if (definition->isConstant() && !definition->isInvisible()) parts.push_back(textOfAttribute(*definition));
    } else if (piece->isA() != KyDbBlockReference::desc()) {
      KyDbEntity* part = KyDbEntity::cast(piece.get());
      if (!part) continue;
      if (part->layer().isNull()) (void)part->setLayer(entity.layer());  // the text of a leader has none of its own
      if (part->linetype().isNull()) (void)part->setLinetype(currentDwgDatabase()->byLayerLinetypeId());
      // The piece gives up the object before parts takes it over, or both would delete it. Pieces
      // that are no entities were skipped above and go away with the vector.
      piece.release();
      parts.emplace_back(part);
    } else if (const auto& reference = static_cast<const KyDbBlockReference&>(*piece);
               !isInsideBlock(around, reference.block()) && std::ssize(around) < kDeepestNesting) {
      const MsBlockScope inside(reference);
      // Comes after the scope is opened, so that the visitor finds the reference on the stack.
      visitAttributes(reference, visit);
      if (Status status = takeApart(reference, parts, visit); failed(status)) return status;
    }
  }
  return Status::Ok;
}

}  // namespace

Status explodeWithAttributes(const KyDbEntity& leader, std::vector<std::unique_ptr<KyDbEntity>>& parts,
                             const MsAttributeVisit& visit) {
  if (!isOnHiddenLayer(leader)) return takeApart(leader, parts, visit);
  // The layer of a leader hides all of it, on whatever layers its parts lie.
  const auto visitHidden = [&](const KyDbAttribute& attribute, KyDbObjectId block) {
    // The visitor gets a changed clone, as the attribute comes in as const.
    const std::unique_ptr<KyDbAttribute> hidden(static_cast<KyDbAttribute*>(attribute.clone()));
    moveToLayer(*hidden, leader.layer());
    visit(*hidden, block);
  };
  const Status status = takeApart(leader, parts, visitHidden);
  // Done after the whole explosion, as takeLooksByBlock compares the layers that the parts had on
  // their own. It also runs after a failure, for the parts gathered until then.
  for (const auto& part : parts) moveToLayer(*part, leader.layer());
  return status;
}

void forEachDrawnPart(const KyDbEntity& entity,
                      const std::function<void(const KyDbEntity&, const KyGiTextStyle*)>& visit) {
  MsGiWorldDraw capture;
  // Must come before the drawing: what the entity draws without setting traits of its own takes
  // those it starts with.
  capture.seedTraitsFromEntity(&entity);
  (void)entity.worldDraw(&capture);  // true asks to be drawn for each view, which no design file can
  const MsCapturedEntities drawn = capture.takeCapturedEntities();
  // A single part of the entity's own class would lead a caller that handles parts like entities
  // back to here without end.
  if (drawn.size() == 1 && drawn.front()->isA() == entity.isA()) return;
  for (const auto& part : drawn) visit(*part, capture.getCapturedTextStyle(*part));
}

KyDbOleRectangle oleRectangleOf(const KyGePoint3d& lowInDesign, const KyGePoint3d& highInDesign) {
  const KyGePoint3d low = convertPointDgn2Dwg(lowInDesign), high = convertPointDgn2Dwg(highInDesign);
  // The order is upper left, upper right, lower left, lower right. Corners (1, 2, 5) and (4, 6, 9)
  // in drawing units give (1, 6, 5), (4, 6, 5), (1, 2, 5) and (4, 2, 5). They are not sorted, so
  // the first must be the lower left one.
  return {{low.x, high.y, low.z}, {high.x, high.y, low.z}, low, {high.x, low.y, low.z}};
}

bool isDrawnByItsOwnProgram(const IStorage& object) {
  return object.classId() == makeClassId(0x7AABBB95, 0x79BE, 0x4C0F, {0x80, 0x24, 0xEB, 0x6A, 0xF2, 0x71, 0x23, 0x1C});
}
