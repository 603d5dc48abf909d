#include "v7/cells/component_import.h"

#include "common/blocks/attributes.h"
#include "common/blocks/cell_contents.h"
#include "common/drawing/entity_order.h"
#include "common/drawing/import_frame.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/scopes.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/annotation/tag.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"

MsV7ComponentImport::MsV7ComponentImport(const MsV7GrElement& owner, KyDbBlockTableRecord& block, MsV7Database& file)
    : m_owner(owner), m_block(block), m_file(file) {}

namespace {

// Where the pieces stand of what was too large for one element. Each has one place, in which its components count as
// those of the owner; a file that places one again gets blocks.
class PlacedPieces {
 public:
  bool place(const MsV7SharedCellDef& piece, const MsV7GrElement& instance) {
    return piece.isSplitPart() && m_instances.try_emplace(&piece, &instance).first->second == &instance;
  }

 private:
  std::unordered_map<const MsV7SharedCellDef*, const MsV7GrElement*> m_instances;
};

}  // namespace

MsPostTarget MsV7ComponentImport::target() const { return {&m_block, &m_file, &m_transform}; }

Status MsV7ComponentImport::convertChildrenToDwg() {
  if (Status status = convertChildrenOf(m_owner); failed(status)) return status;
  setDrawOrder(m_block, m_drawn);  // fills can go below their outlines
  return Status::Ok;
}

Status MsV7ComponentImport::convertChildrenOf(const MsV7GrElement& parent) {
  for (std::size_t i = 0; i < parent.getChildCount(); ++i) {
    MsV7GrElement* component = MsV7GrElement::cast(parent.getChild(i));
    if (!component) {
      if (parent.getChild(i)->getType() == v7::type::kRasterHeader) recordLoss(MsLoss::EmbeddedImage);
      continue;
    }
    const MsV7SharedCellDef* placed = definitionOf(*component);
    if (placed && &parent == &m_owner && m_file.conversionData<PlacedPieces>().place(*placed, *component)) {
      if (Status status = convertChildrenOf(*placed); failed(status)) return status;
      continue;
    }
    const MsV7SymbologyScope inherited(*component, m_inherited);
    if (Status status = convert(*component); endsImport(status)) return status;
  }
  return Status::Ok;
}

const MsV7SharedCellDef* MsV7ComponentImport::definitionOf(const MsV7GrElement& component) const {
  if (component.getType() != v7::type::kSharedCell) return nullptr;
  return m_file.findSharedCellDef(static_cast<const MsV7SharedCell&>(component).getDefinitionName());
}

Status MsV7ComponentImport::convert(MsV7GrElement& component) {
  if (MsV7Tag* tag = MsV7Tag::cast(&component)) return convertTag(*tag);
  if (component.getType() == v7::type::kSharedCellDef) {
    return convertDefinition(static_cast<MsV7SharedCellDef&>(component));
  }
  KyDbObjectIdArray made;
  const Status status = convertElement(component, target(), made);
  m_drawn.append(made);
  // What a cell within a block shows has its values at the reference to that block.
  const bool needsTags = !m_owner.isComplex() || m_owner.getType() != v7::type::kCell;
  const MsV7SharedCellDef* placed = needsTags && !made.isEmpty() ? definitionOf(component) : nullptr;
  return succeeded(status) && placed && placed->holdsTags() ? collectNestedTags(made[0]) : status;
}

// A definition that stands among the components instead of in front of them: its block, and one reference to it.
Status MsV7ComponentImport::convertDefinition(MsV7SharedCellDef& definition) {
  if (definition.isEmpty() || !definition.nesting().fits()) return Status::Ok;
  KyDbOpened<KyDbBlockTableRecord> block = definition.addEmptyBlock(m_file);
  if (!block) return block.status();
  if (Status status = definition.fillBlock(m_file, *block); failed(status)) return status;
  const KyDbObjectId id = block->objectId();
  block.close();
  const KyString& name = definition.getDefinitionName();
  m_file.conversionData<MsV7SharedCellBlocks>().setSharedCellBlockId(name, definition.getSymbologyFlags(), id);
  if (!definition.nesting().place()) return Status::Ok;

  auto placed = std::make_unique<KyDbBlockReference>(convertPointDgn2Dwg(definition.getStoredOrigin()), id);
  if (Status status = placed->transformBy(m_transform); failed(status)) return status;
  const KyDbOpened<KyDbBlockReference> reference = appendCountedEntityWithId(&m_block, std::move(placed));
  if (!reference) return reference.status();
  m_drawn.append(reference->objectId());
  return inheritFromOwner(*reference, m_file.getLayerZeroId(), m_file.getByBlockLinetypeId(),
                          m_inherited != 0 || m_owner.getViewIndependent());
}

// ---- Tags become attribute definitions, or texts when the import asks for it.

Status MsV7ComponentImport::convertTag(MsV7Tag& tag) {
  std::unique_ptr<KyDbAttributeDefinition> definition;
  if (Status status = tag.toDwgAttributeDefinition(m_owner, KyGePoint3d::kOrigin, definition); failed(status)) {
    return status;
  }
  if (!definition) return Status::Ok;
  const KyString value = definition->textString();
  // Cells that are alike share the block, and each reference has its own value.
  const bool isValueOfCell = m_owner.getType() == v7::type::kCell && !definition->isConstant();
  if (isValueOfCell && !getCellImportOption()) {
    if (Status status = definition->setTextString(tag.showDefault(m_owner)); failed(status)) return status;
  }
  // The instances of a shared cell show their own.
  if (getCellImportOption() && !isValueOfCell && !definition->isConstant()) return Status::Ok;
  if (!noteAttributeDefinition(*definition, value)) return Status::Ok;
  std::unique_ptr<KyDbEntity> shown = std::move(definition);
  if (getCellImportOption()) shown = textOfAttribute(static_cast<KyDbAttributeDefinition&>(*shown));
  return postConvertedEntity(&tag, std::move(shown), target(), m_drawn);
}

// False when the block has it: an export writes the attribute definitions of nested blocks into the outer one too.
bool MsV7ComponentImport::noteAttributeDefinition(const KyDbAttributeDefinition& definition, const KyString& value) {
  const double tolerance = convertLengthDgn2Dwg(2.0) * m_nestedScale;  // both places were rounded
  if (m_placedTags.hasWithin(tolerance, definition.tag(), definition.alignmentPoint())) return false;
  m_placedTags.add(definition.tag(), definition.alignmentPoint());
  m_attributes.push_back({std::make_unique<KyDbAttributeDefinition>(definition), value});
  return true;
}

// The block of the instance holds those of the blocks within it already. Definitions that each place the next twice
// would double them at every step, so there is an end to them; a tag that finds no attribute makes its own.
Status MsV7ComponentImport::collectNestedTags(KyDbObjectId instance) {
  constexpr std::size_t kMostNestedTags = 200;
  if (m_nestedTags >= kMostNestedTags) return Status::Ok;
  const KyDbOpened<KyDbBlockReference> reference(instance, OpenMode::Read);
  if (!reference) return reference.status();
  const KyDbOpened<KyDbBlockTableRecord> inner(reference->block(), OpenMode::Read);
  if (!inner) return inner.status();
  const KyGeMatrix3d asMade = m_transform.inverse() * reference->blockTransform();
  m_nestedScale = std::max(m_nestedScale, asMade.scale());
  return forEachEntity(*inner, [&](const KyDbEntity& entity) {
    const auto* definition = KyDbAttributeDefinition::cast(&entity);
    // Constant ones show in their own block.
    if (!definition || definition->isConstant() || ++m_nestedTags > kMostNestedTags) return Status::Ok;
    std::unique_ptr<KyDbEntity> moved = movedCopy(*definition, asMade);
    if (!noteAttributeDefinition(static_cast<KyDbAttributeDefinition&>(*moved), {})) return Status::Ok;
    if (!m_transform.isIdentity()) (void)moved->transformBy(m_transform);  // refused: it stays as it was made
    const KyDbOpened<KyDbEntity> added = appendCountedEntityWithId(&m_block, std::move(moved));
    return added ? Status::Ok : added.status();
  });
}
