// Everything that has no element of its own becomes a cell of what it shows: its parts, or what it draws.
#include <unordered_set>

#include "common/blocks/block_nesting.h"
#include "common/blocks/cell_contents.h"
#include "common/dimensions/leader_lines.h"
#include "common/drawing/entity_filters.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/values/colors.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_mline.h"
#include "v8/cells/attribute_export.h"
#include "v8/cells/cell.h"
#include "v8/cells/components.h"
#include "v8/cells/shared_cell.h"
#include "v8/cells/store_component.h"
#include "v8/element/factories.h"
#include "v8/file/database.h"
#include "v8/geometry/line.h"
#include "v8/geometry/shape.h"
#include "v8/text/text_node.h"

namespace {

KyGePoint3d toDesign(const KyGePoint3d& point) { return convertPointDwg2Dgn(point, GlobalOrigin::Add); }

// What is by cell within a table that is by level, is by level itself.
void applyTableSymbology(MsElement& element, const MsGrElement& table) {
  MsGrElement* part = MsGrElement::cast(&element);
  if (!part) return;
  // A part by cell in a table by level becomes by level. If the table has a colour of its own, say
  // 3, the part stays by cell, and a part with its own colour keeps it in either case.
  const auto resolved = [](auto own, auto ofTable, auto byCell, auto byLevel) {
    return own == byCell && ofTable == byLevel ? byLevel : own;
  };
  part->setColor(resolved(part->getColor(), table.getColor(), kDgnByCell, kDgnByLevel));
  part->setWeight(resolved(part->getWeight(), table.getWeight(), kDgnByCell, kDgnByLevel));
  part->setLineStyle(resolved(part->getLineStyle(), table.getLineStyle(), v8::kStyleByCell, v8::kStyleByLevel));
  // Deeper parts are compared with the table too, not with the part that holds them.
  for (std::size_t i = 0; i < part->getChildCount(); ++i) applyTableSymbology(*part->getChild(i), table);
}

std::uint32_t dgnColorOf(const KyCmColor& color) {
  std::uint32_t converted = 0;
  // A colour that cannot be converted falls back to by cell, so callers need no error path.
  return failed(convertColorDwg2Dgn(color, converted)) ? kDgnByCell : converted;
}

// It lives in the conversion data of the file, so that a cell filled within another one sees the
// blocks that the outer cell has open.
struct OpenContents : std::unordered_set<KyDbObjectId> {};  // blocks whose entities are going into a cell

// The block whose entities go into the entity's cell; null for most.
KyDbObjectId contentsOf(const KyDbEntity& entity) {
  if (const KyDbTable* table = KyDbTable::cast(&entity)) return table->block();
  const KyDbMLeader* leader = KyDbMLeader::cast(&entity);
  return leader ? leader->blockContentId() : KyDbObjectId();
}

// Null unless it has a line.
KyDbOpened<KyDbLeader> openAttachedLeader(const KyDbEntity& entity) {
  KyDbObjectId id;
  if (!findAttachedLeader(entity, id)) return {};
  KyDbOpened<KyDbLeader> leader(id, OpenMode::Read);
  if (leader && leader->numVertices() < 2) return {};
  return leader;
}

}  // namespace

Status MsCell::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return object ? Status::Ok : Status::MissingObject;
  // The opened leader is a temporary that lasts until the end of this statement, so it stays open
  // for the whole of fillFrom().
  return fillFrom(*entity, openAttachedLeader(*entity).get(), handled);
}

Status MsCell::fromDwgCopy(const KyDbEntity& copy, const KyDbEntity& original, const KyGeMatrix3d& matrix,
                           bool& handled) {
  // The leader is looked up from the original, because nothing is attached to the copy. It is then
  // moved by the same matrix, so that it ends at the copy again.
  const KyDbOpened<KyDbLeader> leader = openAttachedLeader(original);
  const std::unique_ptr<KyDbEntity> moved = leader ? movedCopy(*leader, matrix) : nullptr;
  return fillFrom(copy, KyDbLeader::cast(moved.get()), handled);
}

// Shared by both ways in. The entity counts as handled only if something was put into the cell; an
// Ok with handled still false means that there was nothing to make.
Status MsCell::fillFrom(const KyDbEntity& entity, const KyDbLeader* leader, bool& handled) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  if (Status status = MsGrElement::fromDwgEntity(&entity, handled); failed(status) || !handled) return status;
  // The base class has set it to true for its own part. It is taken back so that the early returns
  // below do not report an empty cell as done.
  handled = false;
  // In a damaged drawing a table or a leader can stand in its own block.
  OpenContents& open = file->conversionData<OpenContents>();
  const KyDbObjectId block = contentsOf(entity);
  MsNesting nesting;
  // The depth is tested before the block is inserted, so a refusal for depth leaves no entry
  // behind. A block that is already open ends the recursion here, without an error.
  if (!nesting.fits() || (!block.isNull() && !open.insert(block).second)) return Status::Ok;
  const MsNestingScope inside(nesting);
  const Status status = addContents(entity, leader, *file);
  // Before the status is looked at: after a failure the block would otherwise count as open for
  // the rest of the conversion. A null id was never inserted, so erasing it changes nothing.
  open.erase(block);
  if (failed(status)) return status;
  // A hatch with closed loops may have no children at all, as those loops are kept in the region.
  handled = getChildCount() != 0 || (m_region && !m_region->boundaries.empty());
  if (!handled) return Status::Ok;
  // Only now, because blocks and OLE frames bring their name along in addContents().
  if (m_name.isEmpty()) m_name = kAnonymousBlock;
  expectComponents(getComponentCount());
  getRange();
  return Status::Ok;
}

// By the exact class: one derived from these may show something else.
Status MsCell::addContents(const KyDbEntity& entity, const KyDbLeader* leader, MsDatabase& file) {
  const KyRxClass* kind = entity.isA();
  if (kind == KyDbBlockReference::desc() || kind == KyDbTable::desc()) {
    return fromDwgBlockReference(static_cast<const KyDbBlockReference&>(entity), file);
  }
  if (kind == KyDbMInsertBlock::desc()) return fromDwgMInsert(static_cast<const KyDbMInsertBlock&>(entity), file);
  if (kind == KyDbHatch::desc()) return fromDwgHatch(static_cast<const KyDbHatch&>(entity));
  // A proxy is treated like a region: taken apart if it can be, otherwise captured from what it
  // draws.
  if (kind == KyDbRegion::desc() || entity.isAProxy()) return fromDwgRegion(entity);
  if (kind == KyDbMText::desc()) return fromDwgMText(static_cast<const KyDbMText&>(entity), leader);
  if (kind == KyDbMline::desc()) return fromDwgMline(entity);
  if (kind == KyDbOle2Frame::desc()) return fromDwgOle(static_cast<const KyDbOle2Frame&>(entity));
  if (kind == KyDbMLeader::desc()) return fromDwgMLeader(static_cast<const KyDbMLeader&>(entity));
  // These last two ways return no status. If they yield nothing, fillFrom() sees it from the
  // missing children.
  if (kind == KyDbFcf::desc()) {
    fromDwgFcf(static_cast<const KyDbFcf&>(entity), leader);
  } else {
    fromDwgByCapture(entity);
  }
  return Status::Ok;
}

// ---- Blocks: tables, whose contents stand in one, and arrays.

Status MsCell::fromDwgBlockReference(const KyDbBlockReference& reference, MsDatabase& file) {
  const KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Read);
  if (!block) return block.status();
  setLevelId(0);
  // Names of anonymous blocks are kept as they are; the others are made to fit the rules of the
  // design file.
  m_name = block->isAnonymous() ? block->name() : file.legalizeBlockName(block->name(), NameSide::Dgn);
  m_description = limitNameLength(block->comments(), NameSide::Dgn);
  m_origin = toDesign(reference.position());
  if (m_kind == Kind::Note) parseNoteBlockName();
  // The components of a cell lie at their final places, so each one is moved by the whole
  // transform of the reference. A null pointer spares that step where the transform changes
  // nothing.
  const KyGeMatrix3d transform = reference.blockTransform();
  const Status status = forEachEntity(*block, [&](KyDbEntity& entity) {
    if (entity.isA() == KyDbAttributeDefinition::desc()) return Status::Ok;
    return forEachTextPart(entity, [&](const KyDbEntity& part) {
      std::unique_ptr<MsElement> component = createForEntity(&part, is3d());
      const Status status = fillComponent(component, part, transform.isIdentity() ? nullptr : &transform);
      // A part without a component passes its status on: Ok skips it, a failure is returned. Once
      // there is a component, its status is no longer looked at.
      if (!component) return status;
      if (reference.isA() == KyDbTable::desc()) applyTableSymbology(*component, *this);
      if (MsGrElement* graphic = MsGrElement::cast(component.get())) graphic->inheritLevelFromOwner(part, reference);
      file.registerWrapperTree(*component);
      // The id is that of the entity in the block and not of the part, since a text may have been
      // split. This has to come before addChild(), which leaves the pointer empty.
      file.setElementIdForDwgId(entity.objectId(), component->getElementId());
      addChild(std::move(component));
      return Status::Ok;
    });
  });
  return failed(status) ? status : MsSharedCell(is3d()).exportNestedAttachments(reference, reference.ownerId(), file);
}

// One instance for each place, and its tags behind it.
Status MsCell::fromDwgMInsert(const KyDbMInsertBlock& array, MsDatabase& file) {
  return forEachPlace(array, [&](const KyDbMInsertBlock& placed) {
    std::unique_ptr<MsElement> instance = std::make_unique<MsSharedCell>(is3d());
    if (Status status = fillComponent(instance, placed); !instance) return status;
    if (&placed != &array) {
      // The owner comes from the array and not from the instance that was placed for this step.
      const Status status = MsSharedCell::cast(instance.get())->exportNestedAttachments(placed, array.ownerId(), file);
      if (failed(status)) return status;
    }
    file.registerElement(*instance);
    // The id is read before the instance is moved into the cell, because the tags below still need
    // it.
    const std::uint64_t instanceId = instance->getElementId();
    addChild(std::move(instance));
    MsTags tags;
    // The status is returned only after the loop, so tags that were collected before a failure
    // still reach the cell.
    const Status status = collectAttributeTags(placed, is3d(), tags);
    for (auto& tag : tags) {
      tag->setTargetId(instanceId);
      addChild(std::move(tag));
    }
    return status;
  });
}

// ---- What comes apart.

Status MsCell::addPart(const KyDbEntity& part, const KyDbEntity& owner) {
  std::unique_ptr<MsElement> component = createForEntity(&part, is3d());
  const Status status = fillComponent(component, part);
  // The loss is recorded here, since fromDwgMLeader() drops the status that is returned below. The
  // other caller, addParts(), stops at a failure.
  if (!component) recordLostEntity(part, v8::takes);
  if (MsGrElement* graphic = MsGrElement::cast(component.get())) graphic->inheritLevelFromOwner(part, owner);
  addChild(std::move(component));
  return status;
}

Status MsCell::addParts(const std::vector<std::unique_ptr<KyDbObject>>& parts, const KyDbEntity& owner) {
  for (const auto& part : parts) {
    const KyDbEntity* entity = KyDbEntity::cast(part.get());
    // Parts that are no entities are passed over. The first failure ends the loop, and the parts
    // added before it stay in the cell.
    if (Status status = entity ? addPart(*entity, owner) : Status::Ok; failed(status)) return status;
  }
  return Status::Ok;
}

Status MsCell::fromDwgRegion(const KyDbEntity& region) {
  std::vector<std::unique_ptr<KyDbObject>> parts;
  // If the region does not come apart, it is captured from what it draws. A multiline has no such
  // second way and returns its failure.
  if (succeeded(region.explode(parts))) return addParts(parts, region);
  fromDwgByCapture(region);
  return Status::Ok;
}

Status MsCell::fromDwgMline(const KyDbEntity& multiline) {
  std::vector<std::unique_ptr<KyDbObject>> parts;
  const Status status = multiline.explode(parts);
  return failed(status) ? status : addParts(parts, multiline);
}

// A part or an attribute that cannot be converted costs only itself.
Status MsCell::fromDwgMLeader(const KyDbMLeader& leader) {
  const auto addTags = [&](const KyDbAttribute& attribute, KyDbObjectId block) {
    MsTags tags;
    if (failed(MsTag::exportBlockAttributes(attribute, block, {}, is3d(), tags)))
      return recordLoss(MsLoss::LostAttribute, attribute.tag());
    for (auto& tag : tags) {
      tag->inheritLevelFromOwner(attribute, leader);
      addChild(std::move(tag));
    }
  };
  MsDwgEntities parts;
  if (Status status = explodeWithAttributes(leader, parts, addTags); failed(status)) return status;
  if (KyGePoint3d tip; succeeded(leader.getFirstVertex(0, tip))) m_origin = toDesign(tip);
  for (const auto& whole : parts) {
    (void)forEachTextPart(*whole, [&](const KyDbEntity& part) { return (void)addPart(part, leader), Status::Ok; });
  }
  return Status::Ok;
}

Status MsCell::fromDwgOle(const KyDbOle2Frame& frame) {
  // The kind makes createElement() hand the work to the store, which is child 0, and keeps
  // addChildElements() from adding it a second time.
  m_kind = Kind::Ole;
  m_name = frame.userType();
  m_origin = toDesign(frame.location());
  std::unique_ptr<MsElement> store = std::make_unique<MsDgnStoreComponent>();
  const Status status = fillComponent(store, frame);
  // The store is added even if filling it failed; the caller learns of that from the status.
  addChild(std::move(store));
  return status;
}

// ---- What a leader points from: the leader itself becomes a dimension, which ends before its hook.

bool MsCell::addLeaderPart(std::unique_ptr<MsGrElement> part, const KyDbLeader& leader) {
  bool handled = false;
  // The qualified call goes past the part's own override. Only the general properties are taken
  // from the leader, and the points that the caller has set stay. On failure the part is dropped
  // and the cell is unchanged.
  if (failed(part->MsGrElement::fromDwgEntity(&leader, handled))) return false;
  if (std::uint32_t color; succeeded(getEntityDgnColor(&leader, color))) part->setColor(color);
  if (std::uint32_t weight; succeeded(getEntityDgnWeight(&leader, weight))) part->setWeight(weight);
  part->getRange();
  addChild(std::move(part));
  return true;
}

bool MsCell::connectLeader(const KyDbLeader& leader, const KyArray<KyGePoint3d>& box, double width,
                           const KyGeVector3d& normal) {
  KyGePoint3d start, end;
  // Without a segment nothing is touched, so the caller keeps its origin.
  if (!computeFrameSegment(box, width, normal, &leader, start, end)) return false;
  auto line = std::make_unique<MsLine>(is3d());
  line->setStartPoint(start);
  line->setEndPoint(end);
  m_origin = line->startPoint();
  const bool hasLine = start.distanceTo(end) > kTiny;  // a leader can end at the frame of its text
  // True also when no line is needed: with start and end at the same point the distance is 0, the
  // origin is set and no child is added.
  return !hasLine || addLeaderPart(std::move(line), leader);
}

Status MsCell::fromDwgMText(const KyDbMText& text, const KyDbLeader* leader) {
  std::unique_ptr<MsElement> node = MsTextNode::create(is3d());
  if (Status status = fillComponent(node, text); !node) return status;
  addChild(std::move(node));
  if (!leader) return Status::Ok;

  constexpr int kTextAboveLine = 1;
  // Without a hook, and with the text not above the line, the leader meets the text at its last
  // vertex, which becomes the origin. Otherwise a line has to join the two. If that cannot be
  // found or made, the text stays alone, without a frame.
  if (!leader->hasHookLine() && leader->dimtad() != kTextAboveLine) {
    m_origin = toDesign(leader->lastVertex());
  } else if (KyArray<KyGePoint3d> box;
             failed(text.getBoundingPoints(box)) || !connectLeader(*leader, box, text.actualWidth(), text.normal())) {
    return Status::Ok;
  }
  std::vector<KyGePoint3d> corners;
  // A negative gap is how a dimension style asks for a frame: -0.09 draws one, 0.09 does not.
  if (leader->dimgap() >= 0.0 || !computeTextFramePoints(&text, leader, corners)) return Status::Ok;
  auto frame = std::make_unique<MsShape>(is3d());
  frame->setPoints(corners);
  // Only a text that got its frame is marked as a note, with the default settings.
  if (addLeaderPart(std::move(frame), *leader)) m_noteInfo = std::make_unique<MsCellNoteInfo>();
  return Status::Ok;
}

// ---- What can only draw itself.

// Null when no element can say what the part is; the others still make a picture.
MsGrElement* MsCell::addDrawnPart(const KyDbEntity& part, const KyGiTextStyle* style) {
  std::unique_ptr<MsElement> component = createForEntity(&part, is3d());
  // With a style the text is filled from that style and not through fillComponent(). A part that
  // has a style but did not become a text takes the general way below.
  if (MsText* text = style ? MsText::cast(component.get()) : nullptr) {
    if (bool handled = false; failed(text->fromDwgText(&part, *style, handled)) || !handled) return nullptr;
  } else if (failed(fillComponent(component, part))) {
    return nullptr;
  }
  // Taken before the move. The cell owns the component from then on, and callers use the pointer
  // only to set its colour. It is also null for a component that is not graphic.
  MsGrElement* added = MsGrElement::cast(component.get());
  addChild(std::move(component));
  return added;
}

void MsCell::fromDwgFcf(const KyDbFcf& frame, const KyDbLeader* leader) {
  const std::uint32_t lineColor = dgnColorOf(frame.dimclrd()), textColor = dgnColorOf(frame.dimclrt());
  forEachDrawnPart(frame, [&](const KyDbEntity& part, const KyGiTextStyle* style) {
    // The colour goes by what the part became: texts take that of dimension text, everything else
    // that of dimension lines.
    if (MsGrElement* added = addDrawnPart(part, style)) added->setColor(MsText::cast(added) ? textColor : lineColor);
  });
  if (!leader || getChildCount() == 0) return;
  // This origin holds unless connectLeader() finds a segment and replaces it.
  m_origin = toDesign(leader->lastVertex());
  KyArray<KyGePoint3d> box;
  // The width is measured between the first two corners, so the box needs at least two: (0,0) and
  // (4,0) give 4.
  if (!leader->hasHookLine() || failed(frame.getBoundingPoints(box)) || box.length() < 2) return;
  (void)connectLeader(*leader, box, box[0].distanceTo(box[1]), frame.normal());  // the frame stands without it
}

void MsCell::fromDwgByCapture(const KyDbEntity& entity) {
  // For these kinds the colour of the cell replaces what each part was drawn with. Parts of other
  // entities keep the colours of their own.
  const bool hasOneColor =
      entity.isAProxy() || entity.isA() == KyDbArcAlignedText::desc() || entity.isA() == KyDbShape::desc();
  forEachDrawnPart(entity, [&](const KyDbEntity& part, const KyGiTextStyle* style) {
    if (MsGrElement* added = addDrawnPart(part, style); added && hasOneColor) added->setColor(getColor());
  });
}
