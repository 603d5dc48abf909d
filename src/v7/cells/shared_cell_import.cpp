// Shared cells in drawings: a definition becomes a block, an instance a reference to it. Components can take their
// level and symbology from the instance; such an instance gets a variant of the block.
#include "common/blocks/block_references.h"
#include "core/geometry/polygon_clipper.h"
#include "core/session/options.h"
#include "core/session/scopes.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/cells/cell_placement.h"
#include "v7/cells/component_import.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"

namespace {

constexpr std::uint16_t kVariantFlags =
    v7::inherited::kLevel | v7::inherited::kColor | v7::inherited::kWeight | v7::inherited::kLineStyle;

KyGeMatrix3d diagonalOf(const KyGeMatrix3d& matrix) {
  KyGeMatrix3d diagonal;
  for (int i = 0; i < 3; ++i) diagonal(i, i) = matrix(i, i);
  return diagonal.setTranslationPart(matrix.translationPart());
}

}  // namespace

KyGeMatrix3d MsV7SharedCellBase::getDwgTransform(const KyGePoint3d& origin) const {
  KyGeMatrix3d transform = getTransform();
  for (int column = 0; column < 3; ++column) {
    const KyGeVector3d axis{transform(0, column), transform(1, column), transform(2, column)};
    if (axis.length() < 1e-7) {
      transform.setToIdentity();
      break;
    }
  }
  return transform.setTranslationPart(convertPointDgn2Dwg(origin).toVector());
}

// ---- Definitions.

Status MsV7SharedCellDef::toDwgSharedCell(KyDbObjectId, std::unique_ptr<KyDbObject>& record) {
  if (!currentV7Database()) return Status::Busy;
  if (!isEmpty()) record = std::make_unique<KyDbBlockTableRecord>();
  return Status::Ok;
}

Status MsV7SharedCellDef::applyColorAndConvert(KyDbObjectId blockTable, KyDbObject& record) {
  KyDbBlockTableRecord* block = KyDbBlockTableRecord::cast(&record);
  if (!block) return Status::MissingObject;
  if (blockTable.isNull()) return Status::NullObjectId;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;
  if (m_isConverting) return Status::Ok;  // it contains itself

  struct Mark {
    explicit Mark(bool& mark) : m_mark(mark) { m_mark = true; }
    ~Mark() { m_mark = false; }
    bool& m_mark;
  } const mark(m_isConverting);
  const MsGlobalOriginGuard ownCoordinates(KyGePoint3d::kOrigin);
  const std::uint16_t base = getViewIndependent() ? v7::inherited::kSymbology : 0;
  MsV7ComponentImport import(*this, *block, blockTable, *file);
  import.setTransform(getDwgTransform(KyGePoint3d::kOrigin));
  import.setSymbologyFlags(base | getSymbologyFlags());
  const Status status = import.convertAll();
  m_holdsTags = import.foundTags();
  return status;
}

// ---- Instances.

Status MsV7SharedCell::toDwgSharedCell(KyDbObjectId blockTable, std::unique_ptr<KyDbObject>& result) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;
  KyGePoint3d origin;
  if (!getOrigin(origin)) return Status::Ok;
  if (!isComplex() && isReferenceBindMode()) return makeV7CellPoint(*this, origin, getTransform(), result);

  MsV7SharedCellDef* definition = file->findSharedCellDef(getDefinitionName());
  KyDbObjectId blockId;
  if (!definition || definition->isConverting() || !file->getSharedCellBlockId(getDefinitionName(), blockId)) {
    return Status::Ok;
  }
  if (blockId.isNull()) return Status::InvalidInput;
  KyDbObjectId placedId = blockId;
  if (Status status = findVariantBlock(blockTable, *definition, *file, placedId); failed(status)) return status;

  auto reference = std::make_unique<KyDbBlockReference>(convertPointDgn2Dwg(origin), placedId);
  const KyGeMatrix3d transform = getDwgTransform(origin);
  Status status = reference->setBlockTransform(transform);
  if (status == Status::InvalidInput) status = reference->setBlockTransform(diagonalOf(transform));  // skewed
  if (failed(status)) return status;
  if (Status colored = applyColor(*reference); failed(colored)) return colored;
  if (!isComplex() && definition->holdsTags()) {
    if (Status added = appendBlockAttributes(blockId, *reference, AttributeValues::Empty); failed(added)) return added;
  }
  result = std::move(reference);
  return applyToDwgEntity(result);
}

// Leaves the id alone when the components keep what they are.
Status MsV7SharedCell::findVariantBlock(KyDbObjectId blockTable, MsV7SharedCellDef& definition, MsV7Database& file,
                                        KyDbObjectId& block) const {
  std::uint16_t key = getSymbologyFlags();  // of the definition that this instance is a component of
  if (key & v7::inherited::kLineStyle) {
    key = kVariantFlags | v7::inherited::kSymbology;
  } else if (key == 0) {
    key = m_flags & kVariantFlags;
  }
  if (key == 0) return Status::Ok;
  KyString name;
  name.format(L"%s#$@%d", getDefinitionName().c_str(), static_cast<int>(key));
  const KyDbObjectId known = file.findBlockIdNoCase(name);
  if (!known.isNull()) return block = known, Status::Ok;

  std::unique_ptr<KyDbObject> made;
  if (Status status = definition.toDwgSharedCell(blockTable, made); failed(status)) return status;
  std::unique_ptr<KyDbBlockTableRecord> record(KyDbBlockTableRecord::cast(made.release()));
  if (!record) return Status::MissingObject;
  const KyString blockName = file.makeV7Name(getDefinitionName(), MsV7Database::NameSide::Host);
  if (Status status = record->setName(blockName); failed(status)) return status;
  KyDbOpened<KyDbBlockTable> table(blockTable, OpenMode::Write);
  if (!table) return table.status();
  const KyDbOpened<KyDbBlockTableRecord> variant = table->add(std::move(record));
  if (!variant) return variant.status();
  table.close();
  block = variant->objectId();
  file.setBlockIdNoCase(name, block);  // before it is filled: the definition may contain itself

  const std::uint16_t saved = definition.setSymbologyFlags(key);
  const Status status = definition.applyColorAndConvert(blockTable, *variant);
  definition.setSymbologyFlags(saved);
  return status;
}

Status MsV7SharedCell::finishDwgBlockReference(KyDbObjectId, KyDbObjectId id) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  KyDbOpened<KyDbObject> object(id, OpenMode::Read);
  if (!object) return object.status();
  const KyDbBlockReference* reference = KyDbBlockReference::cast(object.get());
  if (!reference) return Status::Ok;
  for (const KyDbObjectId attribute : reference->attributeIds()) file->addExportedId(attribute);
  if (!m_clip) return Status::Ok;

  MsPolygonClipper polygon;
  for (std::size_t i = 0; i + 1 < m_clip->points.size(); ++i) {
    const KyGePoint2d& point = m_clip->points[i];
    polygon.appendNode({convertLengthDgn2Dwg(point.x), convertLengthDgn2Dwg(point.y)});
  }
  polygon.clean();
  KyArray<KyGePoint2d> boundary;
  polygon.toPointArray(boundary);
  if (boundary.isEmpty()) return Status::Ok;
  const KyGePoint3d& origin = m_clip->origin;
  KyGeMatrix3d inBlock = m_clip->matrix;
  inBlock.setTranslationPart(
      {convertLengthDgn2Dwg(origin.x), convertLengthDgn2Dwg(origin.y), convertLengthDgn2Dwg(origin.z)});
  const KyGeMatrix3d transform = reference->blockTransform() * inBlock;
  object.close();
  const KyGeVector3d normal = KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(transform);
  return addClipFilterToBlockReference(boundary, transform, normal, id, m_clip->frontDistance, m_clip->backDistance,
                                       false);
}
