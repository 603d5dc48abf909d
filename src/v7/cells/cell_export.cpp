// Everything that has no element of its own becomes a cell of what it shows: its parts, or what it draws.
#include "common/blocks/cell_contents.h"
#include "common/drawing/entity_filters.h"
#include "core/session/losses.h"
#include "core/session/scopes.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_ole.h"
#include "platform/host/entities/db_parts.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "v7/annotation/tag.h"
#include "v7/annotation/text.h"
#include "v7/cells/cell.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/factories.h"
#include "v7/file/database.h"
#include "v7/translate/export.h"

namespace {

using Pieces = std::vector<std::unique_ptr<KyDbObject>>;

// Fills one cell during a single call of fillFrom and owns neither the cell nor the file. The ways
// in differ by how an entity yields its parts; what they make ends as children of the cell, in the
// order in which it was added.
class CellFiller {
 public:
  CellFiller(MsV7Cell& cell, MsV7Database& file) : m_cell(cell), m_file(file) {}

  Status convertDwgTableToV7Cell(const KyDbTable& table);
  Status convertDwgMInsertToV7Cell(const KyDbMInsertBlock& array);
  Status convertDwgMLeaderToV7Cell(const KyDbMLeader& leader);
  Status explodeDwgEntityIntoV7Cell(const KyDbEntity& entity);
  Status captureDwgEntityIntoV7Cell(const KyDbEntity& entity);

 private:
  std::unique_ptr<MsV7Element> makeElement(const KyDbEntity& entity) const;
  MsV7Element* addPiece(const KyDbEntity& piece, const KyGiTextStyle* style = nullptr);
  Status addTableEntity(const KyDbEntity& entity, const KyGeMatrix3d& transform);

  MsV7Cell& m_cell;
  MsV7Database& m_file;
};

// The element gets its file here, before its caller has it convert anything. It has the dimension
// of the cell, as components must match their cell.
std::unique_ptr<MsV7Element> CellFiller::makeElement(const KyDbEntity& entity) const {
  std::unique_ptr<MsV7Element> element = MsV7Element::createFromDwgEntity(&entity, m_cell.is3D());
  if (element) element->setDefinition(&m_file);
  return element;
}

// Null when no element can say what the piece is; the others still make a picture.
MsV7Element* CellFiller::addPiece(const KyDbEntity& piece, const KyGiTextStyle* style) {
  std::unique_ptr<MsV7Element> element = makeElement(piece);
  if (!element) return recordLostV7Entity(piece), nullptr;
  // A style matters only when the piece became a text element; other pieces take the usual
  // conversion even if a style came with them.
  MsV7Text* text = style ? MsV7Text::cast(element.get()) : nullptr;
  bool handled = false;
  const Status status = text ? text->fromDwgTextWithStyle(static_cast<const KyDbText&>(piece), *style, handled)
                             : element->fromDwgEntity(&piece, handled);
  if (failed(status) || !handled) return recordLostV7Entity(piece), nullptr;
  // The cell owns the element after the move. This pointer stays good for callers that still add
  // extended data or a color.
  MsV7Element* added = element.get();
  m_cell.addChild(std::move(element));
  return added;
}

// ---- Tables: their contents stand in a block of their own.

Status CellFiller::convertDwgTableToV7Cell(const KyDbTable& table) {
  const KyDbOpened<KyDbBlockTableRecord> block(table.block(), OpenMode::Read);
  if (!block) return block.status();
  const MsBlockScope inside(table);
  // Attribute definitions are passed over without being recorded as lost. A failed status from an
  // entity fails the whole table.
  const Status status = forEachEntity(*block, [&](const KyDbEntity& entity) {
    return entity.isA() == KyDbAttributeDefinition::desc() ? Status::Ok
                                                           : addTableEntity(entity, table.blockTransform());
  });
  if (failed(status)) return status;
  // This replaces the anonymous name that fromDwgEntity gave the cell before it was filled.
  m_cell.setName(m_file.cellNameOf(*block));
  m_cell.setOrigin(convertPointDwg2Dgn(table.position(), GlobalOrigin::Add));
  return exportNestedAttachmentsToV7(table, table.ownerId(), m_file);
}

// Works with two forms of the entity: the transformed copy supplies the geometry, while the
// original supplies the look and the object id under which the element is mapped. The entity in
// the table's block stays untouched.
Status CellFiller::addTableEntity(const KyDbEntity& entity, const KyGeMatrix3d& transform) {
  const std::unique_ptr<KyDbEntity> placed = looseCopy(entity);
  if (Status status = placed->transformBy(transform); failed(status)) return status;
  std::unique_ptr<MsV7Element> element = makeElement(entity);
  if (!element) return recordLostV7Entity(entity), Status::Ok;
  bool handled = false;
  Status status = element->fromDwgEntity(placed.get(), handled);
  if (failed(status)) return status;
  // A loss is no failure here: Ok lets the loop go on to the next entity of the table.
  if (!handled) return recordLostV7Entity(entity), Status::Ok;
  if (MsV7GrElement* graphic = MsV7GrElement::cast(element.get())) {
    // The qualified name calls the base version instead of the override, so the geometry taken
    // from the placed copy stays while the common properties are taken from the original.
    status = graphic->MsV7GrElement::fromDwgEntity(&entity, handled);  // how it looks in the drawing
    if (failed(status) || !handled) return status;
  }
  m_file.mapElementToBlock(entity.objectId(), element.get());
  m_cell.addChild(std::move(element));
  return Status::Ok;
}

// ---- Arrays of a block: one instance for each place.

Status CellFiller::convertDwgMInsertToV7Cell(const KyDbMInsertBlock& array) {
  // Each place comes as an insert of its own, and its instance is a shared cell instead of a copy
  // of the block's contents. A failure at one place ends the walk.
  return forEachPlace(array, [&](const KyDbMInsertBlock& placed) {
    auto instance = std::make_unique<MsV7SharedCell>(m_cell.is3D());
    bool handled = false;
    const Status status = instance->fromDwgEntity(&placed, handled);
    if (succeeded(status) && handled) m_cell.addChild(std::move(instance));
    // When the place is the array itself, its attachments are not exported from here; only those
    // of the other places are, under the array's owner.
    if (failed(status) || &placed == &array) return status;
    return exportNestedAttachmentsToV7(placed, array.ownerId(), m_file);
  });
}

// ---- Leaders with contents: the attributes of their blocks become tags.

Status CellFiller::convertDwgMLeaderToV7Cell(const KyDbMLeader& leader) {
  const MsBlockScope inside(leader);
  // Runs while the leader is being exploded, so the tags become children before the parts do. An
  // attribute that cannot become a tag is recorded under its tag name and the others go on.
  const auto addTags = [&](const KyDbAttribute& attribute, KyDbObjectId) {
    MsV7Tags tags;
    if (failed(MsV7Tag::fromDwgAttributeInCell(attribute, m_cell.is3D(), tags)))
      return recordLoss(MsLoss::LostAttribute, attribute.tag());
    for (auto& tag : tags) m_cell.addChild(std::move(tag));
  };
  std::vector<std::unique_ptr<KyDbEntity>> parts;
  if (Status status = explodeWithAttributes(leader, parts, addTags); failed(status)) return status;
  // Parts go through addPiece one by one. Its result can be dropped because it has already
  // recorded what was lost, and the constant Ok keeps one lost part from stopping those behind it.
  for (const auto& whole : parts) {
    (void)forEachTextPart(*whole, [&](const KyDbEntity& part) { return (void)addPiece(part), Status::Ok; });
  }
  return Status::Ok;
}

// ---- What comes apart, and what can only draw itself.

Status CellFiller::explodeDwgEntityIntoV7Cell(const KyDbEntity& entity) {
  // An entity that refuses to explode is captured from its own drawing instead. Ok does not mean
  // that something was added: fillFrom looks at the number of children for that.
  Pieces pieces;
  if (failed(entity.explode(pieces))) return captureDwgEntityIntoV7Cell(entity);
  for (const auto& piece : pieces) {
    const KyDbEntity* part = KyDbEntity::cast(piece.get());
    if (!part) break;
    // Extended data needs an element to hang on, so a lost piece takes its own with it.
    if (MsV7Element* element = addPiece(*part)) exportXDataToV7(*part, *element, &m_cell);
  }
  return Status::Ok;
}

Status CellFiller::captureDwgEntityIntoV7Cell(const KyDbEntity& entity) {
  const KyRxClass* kind = entity.isA();
  // Pieces of these kinds take the color of the cell in place of the one they were drawn with. The
  // cell must have its color by now, which is why fromDwgEntity runs the base conversion before
  // fillFrom. Proxies get here only when they could not be exploded.
  const bool hasOneColor = kind == KyDbArcAlignedText::desc() || kind == KyDbShape::desc() ||
                           kind == KyDbSpline::desc() || kind == KyDb2dPolyline::desc() ||
                           kind == KyDb3dPolyline::desc() || entity.isAProxy();
  forEachDrawnPart(entity, [&](const KyDbEntity& piece, const KyGiTextStyle* style) {
    MsV7Element* element = addPiece(piece, style);
    if (!element) return;
    exportXDataToV7(piece, *element, &m_cell);
    if (MsV7GrElement* graphic = MsV7GrElement::cast(element); graphic && hasOneColor) {
      graphic->setColor(m_cell.getColor());
    }
  });
  return Status::Ok;
}

// The cast accepts every kind of dimension, while leaders, multilines and regions must be of
// exactly that class. What is not named here gets captured.
bool comesApart(const KyDbEntity& entity) {
  return KyDbDimension::cast(&entity) || entity.isA() == KyDbLeader::desc() || entity.isA() == KyDbMline::desc() ||
         entity.isA() == KyDbRegion::desc() || entity.isAProxy();
}

}  // namespace

// Takes the common properties first, then the contents, then the range. An object that is no
// entity gives Ok with handled false; a null one gives NullObject.
Status MsV7Cell::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return object ? Status::Ok : Status::NullObject;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  if (Status status = MsV7GrElement::fromDwgEntity(entity, handled); failed(status) || !handled) return status;
  // The base set this for the properties alone. Whether the cell as a whole is handled depends on
  // its contents.
  handled = false;
  m_name = MsV7Database::kAnonymousCell;
  const Status status = fillFrom(*entity, *file, handled);
  // The range comes last, since it needs the children and the origin, which a table sets while it
  // is converted.
  if (!failed(status) && handled) computeRange();
  return status;
}

Status MsV7Cell::fillFrom(const KyDbEntity& entity, MsV7Database& file, bool& handled) {
  const KyRxClass* kind = entity.isA();
  if (kind == KyDbHatch::desc()) {
    const Status status = fromDwgHatch(static_cast<const KyDbHatch&>(entity), handled);
    // Only the status for a hatch that is too dense goes on from here. A hatch matches none of the
    // kinds below, so it ends in captureDwgEntityIntoV7Cell.
    if (status != kHatchTooDense) return status;
    recordLoss(MsLoss::DenseHatch, entity);  // the host draws its outlines
  }
  if (kind == KyDbOle2Frame::desc()) return fromDwgOleFrame(entity, handled);
  if (kind == KyDbFcf::desc()) return explodeDwgEntity(&entity, handled, m_is3D);

  CellFiller filler(*this, file);
  const bool isTable = kind == KyDbTable::desc();
  const bool isArray = kind == KyDbMInsertBlock::desc();
  Status status;
  if (isTable) {
    status = filler.convertDwgTableToV7Cell(static_cast<const KyDbTable&>(entity));
  } else if (isArray) {
    status = filler.convertDwgMInsertToV7Cell(static_cast<const KyDbMInsertBlock&>(entity));
  } else if (kind == KyDbMLeader::desc()) {
    status = filler.convertDwgMLeaderToV7Cell(static_cast<const KyDbMLeader&>(entity));
  } else {
    status = comesApart(entity) ? filler.explodeDwgEntityIntoV7Cell(entity) : filler.captureDwgEntityIntoV7Cell(entity);
  }
  // A table or an array counts as handled even without children. For the others no children means
  // that nothing could be shown, and handled stays false.
  handled = !failed(status) && (isTable || isArray || getChildCount() != 0);
  return status;
}
