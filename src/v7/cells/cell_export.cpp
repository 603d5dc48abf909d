// Everything that has no element of its own becomes a cell of what it shows: its parts, or what it draws.
#include "common/blocks/block_references.h"
#include "common/drawing/graphics_capture.h"
#include "core/session/trans_context.h"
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
#include "v7/file/database.h"
#include "v7/file/export.h"

namespace {

using Pieces = std::vector<std::unique_ptr<KyDbObject>>;

void takeSymbology(KyDbEntity& entity, const KyDbEntity& from) {  // all of these take any value of another entity
  (void)entity.setLinetype(from.linetype());
  (void)entity.setLinetypeScale(from.linetypeScale());
  (void)entity.setLineWeight(from.lineWeight());
  (void)entity.setColor(from.color());
}

class CellFiller {
 public:
  CellFiller(MsV7Cell& cell, MsV7Database& file, MsBlockStack blocks)
      : m_cell(cell), m_file(file), m_blocks(blocks.begin(), blocks.end()) {}

  Status addTable(const KyDbTable& table);
  Status addArray(const KyDbMInsertBlock& array);
  Status addLeader(const KyDbMLeader& leader);
  Status addParts(const KyDbEntity& entity);
  Status addDrawing(const KyDbEntity& entity);

 private:
  std::unique_ptr<MsV7Element> makeElement(const KyDbEntity& entity) const;
  MsV7Element* addPiece(const KyDbEntity& piece, const KyGiTextStyle* style = nullptr);
  Status addTableEntity(const KyDbEntity& entity, const KyGeMatrix3d& transform);
  Status explodeWithTags(const KyDbEntity& entity, Pieces& result);
  void addTags(const KyDbBlockReference& reference);

  MsV7Cell& m_cell;
  MsV7Database& m_file;
  std::vector<const KyDbEntity*> m_blocks;  // around what is being converted
};

std::unique_ptr<MsV7Element> CellFiller::makeElement(const KyDbEntity& entity) const {
  std::unique_ptr<MsV7Element> element = MsV7Element::createFromDwgEntity(&entity, m_cell.is3D());
  if (element) element->setDefinition(&m_file);
  return element;
}

// Null when no element can say what the piece is; the others still make a picture.
MsV7Element* CellFiller::addPiece(const KyDbEntity& piece, const KyGiTextStyle* style) {
  std::unique_ptr<MsV7Element> element = makeElement(piece);
  if (!element) return nullptr;
  MsV7Text* text = style ? MsV7Text::cast(element.get()) : nullptr;
  bool handled = false;
  const Status status = text
                            ? text->fromDwgTextWithStyle(static_cast<const KyDbText&>(piece), *style, handled, m_blocks)
                            : element->fromDwgEntity(&piece, handled, m_blocks);
  if (failed(status) || !handled) return nullptr;
  MsV7Element* added = element.get();
  m_cell.addChild(std::move(element));
  return added;
}

// ---- Tables: their contents stand in a block of their own.

Status CellFiller::addTable(const KyDbTable& table) {
  const KyDbOpened<KyDbBlockTableRecord> block(table.block(), OpenMode::Read);
  if (!block) return block.status();
  m_blocks.push_back(&table);
  for (auto at = block->newIterator(); !at->done(); at->step()) {
    const KyDbOpened<KyDbEntity> entity(at->entityId(), OpenMode::Read);
    if (!entity) return entity.status();
    if (entity->isA() == KyDbAttributeDefinition::desc()) continue;
    if (Status status = addTableEntity(*entity, table.blockTransform()); failed(status)) return status;
  }
  m_cell.setName(m_file.makeV7Name(block->name(), MsV7Database::NameSide::V7));
  m_cell.setOrigin(convertPointDwg2Dgn(table.position(), GlobalOrigin::Add));
  return Status::Ok;
}

Status CellFiller::addTableEntity(const KyDbEntity& entity, const KyGeMatrix3d& transform) {
  const std::unique_ptr<KyDbEntity> placed(static_cast<KyDbEntity*>(entity.clone()));
  if (Status status = placed->transformBy(transform); failed(status)) return status;
  std::unique_ptr<MsV7Element> element = makeElement(entity);
  if (!element) return Status::Ok;
  bool handled = false;
  Status status = element->fromDwgEntity(placed.get(), handled, m_blocks);
  if (failed(status) || !handled) return status;
  if (MsV7GrElement* graphic = MsV7GrElement::cast(element.get())) {
    status = graphic->MsV7GrElement::fromDwgEntity(&entity, handled, m_blocks);  // how it looks in the drawing
    if (failed(status) || !handled) return status;
  }
  m_file.mapElementToBlock(entity.objectId(), element.get());
  m_cell.addChild(std::move(element));
  return Status::Ok;
}

// ---- Arrays of a block: one instance for each place.

Status CellFiller::addArray(const KyDbMInsertBlock& array) {
  const KyGeMatrix3d toWorld =
      KyGeMatrix3d::planeToWorld(array.normal()) * KyGeMatrix3d::rotation(array.rotation(), KyGeVector3d::kUnitZ);
  for (int row = 0; row < array.rows(); ++row) {
    for (int column = 0; column < array.columns(); ++column) {
      KyGeVector3d offset{column * array.columnSpacing(), row * array.rowSpacing(), 0.0};
      offset.transformBy(toWorld);
      // The first one stands where the array does, and is asked for the images in its block.
      const bool isFirst = row == 0 && column == 0;
      const std::unique_ptr<KyDbEntity> moved(isFirst ? nullptr : static_cast<KyDbEntity*>(array.clone()));
      if (moved) {
        if (Status status = moved->transformBy(KyGeMatrix3d::translation(offset)); failed(status)) return status;
      }
      auto instance = std::make_unique<MsV7SharedCell>(m_cell.is3D());
      bool handled = false;
      const KyDbEntity* placed = isFirst ? &array : moved.get();
      if (Status status = instance->fromDwgEntity(placed, handled, m_blocks); failed(status)) return status;
      if (handled) m_cell.addChild(std::move(instance));
    }
  }
  return Status::Ok;
}

// ---- Leaders with contents: the attributes of their blocks become tags.

Status CellFiller::addLeader(const KyDbMLeader& leader) {
  m_blocks.push_back(&leader);
  Pieces pieces;
  if (Status status = explodeWithTags(leader, pieces); failed(status)) return status;
  for (const auto& piece : pieces) {
    if (piece->isA() != KyDbAttributeDefinition::desc()) (void)addPiece(static_cast<const KyDbEntity&>(*piece));
  }
  return Status::Ok;
}

Status CellFiller::explodeWithTags(const KyDbEntity& entity, Pieces& result) {
  Pieces pieces;
  if (Status status = entity.explode(pieces); failed(status)) return status;
  for (auto& piece : pieces) {
    if (!KyDbEntity::cast(piece.get())) continue;
    if (piece->isA() != KyDbBlockReference::desc()) {
      result.push_back(std::move(piece));
      continue;
    }
    const auto& reference = static_cast<const KyDbBlockReference&>(*piece);
    if (isInsideBlock(m_blocks, reference.block())) continue;
    m_blocks.push_back(&reference);
    addTags(reference);
    Pieces inner;
    const Status status = explodeWithTags(reference, inner);
    m_blocks.pop_back();
    if (failed(status)) return status;
    for (auto& part : inner) {
      takeSymbology(static_cast<KyDbEntity&>(*part), reference);
      result.push_back(std::move(part));
    }
  }
  return Status::Ok;
}

void CellFiller::addTags(const KyDbBlockReference& reference) {
  for (int i = 0; i < reference.numAttributes(); ++i) {
    const KyDbOpened<KyDbAttribute> attribute = reference.openAttribute(i, OpenMode::Read);
    if (!attribute) continue;
    const std::unique_ptr<KyDbAttribute> shown(static_cast<KyDbAttribute*>(attribute->clone()));
    takeSymbology(*shown, reference);
    MsV7Tags tags;
    if (failed(MsV7Tag::fromDwgAttributeInCell(*shown, false, m_blocks, tags))) continue;
    for (auto& tag : tags) m_cell.addChild(std::move(tag));
  }
}

// ---- What comes apart, and what can only draw itself.

Status CellFiller::addParts(const KyDbEntity& entity) {
  Pieces pieces;
  if (failed(entity.explode(pieces))) return addDrawing(entity);
  for (const auto& piece : pieces) {
    const KyDbEntity* part = KyDbEntity::cast(piece.get());
    if (!part) break;
    if (MsV7Element* element = addPiece(*part)) exportXDataToV7(*part, *element, &m_cell);
  }
  return Status::Ok;
}

Status CellFiller::addDrawing(const KyDbEntity& entity) {
  MsGiWorldDraw capture;
  capture.seedTraitsFromEntity(&entity);
  (void)entity.worldDraw(&capture);  // true asks to be drawn for each view, which no design file can
  const MsCapturedEntities drawn = capture.takeCapturedEntities();
  if (drawn.size() == 1 && drawn.front()->isA() == entity.isA()) return Status::Ok;  // it only shows itself
  const KyRxClass* kind = entity.isA();
  const bool hasOneColor = kind == KyDbArcAlignedText::desc() || kind == KyDbShape::desc() ||
                           kind == KyDbSpline::desc() || kind == KyDb2dPolyline::desc() ||
                           kind == KyDb3dPolyline::desc() || entity.isAProxy();
  for (const auto& piece : drawn) {
    MsV7Element* element = addPiece(*piece, capture.getCapturedTextStyle(*piece));
    if (!element) continue;
    exportXDataToV7(*piece, *element, &m_cell);
    if (MsV7GrElement* graphic = MsV7GrElement::cast(element); graphic && hasOneColor) {
      graphic->setColor(m_cell.getColor());
    }
  }
  return Status::Ok;
}

bool comesApart(const KyDbEntity& entity) {
  return KyDbDimension::cast(&entity) || entity.isA() == KyDbLeader::desc() || entity.isA() == KyDbMline::desc() ||
         entity.isA() == KyDbRegion::desc() || entity.isAProxy();
}

}  // namespace

Status MsV7Cell::fromDwgEntity(const KyDbObject* object, bool& handled, MsBlockStack blocks) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return object ? Status::Ok : Status::NullObject;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  if (Status status = MsV7GrElement::fromDwgEntity(entity, handled, blocks); failed(status) || !handled) return status;
  handled = false;
  const Status status = fillFrom(*entity, *file, handled, blocks);
  if (!failed(status) && handled) computeRange();
  return status;
}

Status MsV7Cell::fillFrom(const KyDbEntity& entity, MsV7Database& file, bool& handled, MsBlockStack blocks) {
  const KyRxClass* kind = entity.isA();
  if (kind == KyDbHatch::desc()) return fromDwgHatch(static_cast<const KyDbHatch&>(entity), handled);
  if (kind == KyDbOle2Frame::desc()) return fromDwgOleFrame(entity, handled);
  if (kind == KyDbFcf::desc()) return explodeDwgEntity(&entity, handled, m_is3D, blocks);

  CellFiller filler(*this, file, blocks);
  const bool isTable = kind == KyDbTable::desc();
  const bool isArray = kind == KyDbMInsertBlock::desc();
  Status status;
  if (isTable) {
    status = filler.addTable(static_cast<const KyDbTable&>(entity));
  } else if (isArray) {
    status = filler.addArray(static_cast<const KyDbMInsertBlock&>(entity));
  } else if (kind == KyDbMLeader::desc()) {
    status = filler.addLeader(static_cast<const KyDbMLeader&>(entity));
  } else {
    status = comesApart(entity) ? filler.addParts(entity) : filler.addDrawing(entity);
  }
  handled = !failed(status) && (isTable || isArray || getChildCount() != 0);
  return status;
}
