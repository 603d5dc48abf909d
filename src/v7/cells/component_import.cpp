#include "v7/cells/component_import.h"

#include "core/session/options.h"
#include "core/session/scopes.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/annotation/tag.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"

MsV7ComponentImport::MsV7ComponentImport(const MsV7GrElement& owner, KyDbBlockTableRecord& block,
                                         KyDbObjectId blockTable, MsV7Database& file)
    : m_owner(owner), m_block(block), m_blockTable(blockTable), m_file(file) {}

Status MsV7ComponentImport::convertAll() {
  for (std::size_t i = 0; i < m_owner.getChildCount(); ++i) {
    MsV7GrElement* component = MsV7GrElement::cast(m_owner.getChild(i));
    if (!component) continue;
    const std::uint16_t saved = component->setSymbologyFlags(m_inherited);
    const Status status = convert(*component);
    component->setSymbologyFlags(saved);
    if (MsV7Database::endsImport(status)) return status;
  }
  return Status::Ok;
}

Status MsV7ComponentImport::convert(MsV7GrElement& component) {
  if (MsV7Tag* tag = MsV7Tag::cast(&component)) return convertTag(*tag);
  std::vector<std::unique_ptr<KyDbEntity>> texts;
  if (Status status = component.toDwgTextNode(texts); failed(status)) return status;
  if (!texts.empty()) {
    const MsPostTarget target{&m_block, &m_file, false, m_blockTable, &m_transform};
    KyDbObjectIdArray ids;
    return postConvertedEntities(&component, texts, target, ids);
  }
  std::unique_ptr<KyDbObject> object;
  if (Status status = component.applyToDwgEntity(object); failed(status)) return status;
  const bool throughBlockTable = !object;
  if (throughBlockTable) {
    if (Status status = component.toDwgSharedCell(m_blockTable, object); failed(status)) return status;
  }
  if (!object) return convertDirectly(component);
  if (KyDbBlockTableRecord::cast(object.get())) {
    std::unique_ptr<KyDbBlockTableRecord> record(static_cast<KyDbBlockTableRecord*>(object.release()));
    return convertDefinition(static_cast<MsV7SharedCellDef&>(component), std::move(record));
  }
  if (component.getType() == v7::type::kSharedCell) {
    if (Status status = convertTagsWithin(static_cast<MsV7SharedCell&>(component), {}); failed(status)) return status;
  }
  if (!KyDbEntity::cast(object.get())) return Status::Ok;
  return post(component, std::unique_ptr<KyDbEntity>(static_cast<KyDbEntity*>(object.release())), throughBlockTable);
}

// Elements that append what they make themselves.
Status MsV7ComponentImport::convertDirectly(MsV7GrElement& component) {
  KyDbObjectIdArray ids;
  if (Status status = component.convertToDwg(m_blockTable, m_block, ids); failed(status)) return status;
  if (ids.isEmpty()) {
    if (Status status = component.appendToDwg(m_block, ids); failed(status)) return status;
  }
  if (m_transform.isIdentity()) return Status::Ok;
  for (const KyDbObjectId id : ids) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Write);
    if (!entity) return entity.status();
    (void)entity->transformBy(m_transform);  // refused: it stays as it was made
  }
  return Status::Ok;
}

Status MsV7ComponentImport::post(MsV7GrElement& element, std::unique_ptr<KyDbEntity> entity, bool throughBlockTable) {
  const MsPostTarget target{&m_block, &m_file, throughBlockTable, m_blockTable, &m_transform};
  KyDbObjectIdArray ids;
  return postConvertedEntity(&element, std::move(entity), target, ids);
}

// A definition that stands among the components instead of in front of them: its block, and one reference to it.
Status MsV7ComponentImport::convertDefinition(MsV7SharedCellDef& definition,
                                              std::unique_ptr<KyDbBlockTableRecord> record) {
  const KyString& name = definition.getDefinitionName();
  if (Status status = record->setName(m_file.makeV7Name(name, MsV7Database::NameSide::Host)); failed(status)) {
    return status;
  }
  KyDbOpened<KyDbBlockTable> table(m_blockTable, OpenMode::Write);
  if (!table) return table.status();
  KyDbOpened<KyDbBlockTableRecord> block = table->add(std::move(record));
  if (!block) return block.status();
  table.close();
  if (Status status = definition.applyColorAndConvert(m_blockTable, *block); failed(status)) return status;
  const KyDbObjectId id = block->objectId();
  block.close();
  m_file.setSharedCellBlockId(name, id);

  auto placed = std::make_unique<KyDbBlockReference>(convertPointDgn2Dwg(definition.getStoredOrigin()), id);
  if (Status status = placed->transformBy(m_transform); failed(status)) return status;
  const KyDbOpened<KyDbBlockReference> reference = appendCountedEntityWithId(&m_block, std::move(placed));
  if (!reference) return reference.status();
  if (Status status = reference->setLayer(m_file.getLayerZeroId()); failed(status)) return status;
  if (Status status = reference->setLinetype(m_file.getByBlockLinetypeId()); failed(status)) return status;
  if (m_inherited == 0 && !m_owner.getViewIndependent()) return Status::Ok;
  if (Status status = reference->setColorIndex(0); failed(status)) return status;
  return reference->setLineWeight(lineweight::kByBlock);
}

// ---- Tags become attribute definitions, or texts when the import asks for it.

Status MsV7ComponentImport::convertTag(MsV7Tag& tag) {
  std::unique_ptr<KyDbAttributeDefinition> definition;
  if (Status status = tag.toDwgAttributeDefinition(m_owner, KyGePoint3d::kOrigin, definition); failed(status)) {
    return status;
  }
  if (!definition || holdsAttributeDefinition(*definition)) return Status::Ok;
  return postAttributeDefinition(tag, std::move(definition));
}

Status MsV7ComponentImport::postAttributeDefinition(MsV7Tag& tag, std::unique_ptr<KyDbAttributeDefinition> definition) {
  m_attributeDefinitions.emplace_back(definition->tag(), definition->alignmentPoint());
  if (!getCellImportOption()) return post(tag, std::move(definition));
  auto text = std::make_unique<KyDbText>();
  text->copyTextFrom(*definition);
  if (Status status = text->setPropertiesFrom(*definition); failed(status)) return status;
  return post(tag, std::move(text));
}

// An export writes the attribute definitions of nested blocks into the outer one too, which may have had them already.
bool MsV7ComponentImport::holdsAttributeDefinition(const KyDbAttributeDefinition& definition) const {
  const double tolerance = convertLengthDgn2Dwg(2.0);  // both places were rounded
  return std::any_of(m_attributeDefinitions.begin(), m_attributeDefinitions.end(), [&](const auto& known) {
    return known.first == definition.tag() && known.second.distanceTo(definition.alignmentPoint()) <= tolerance;
  });
}

// The transform places the definition that the instance is a component of in this block.
Status MsV7ComponentImport::convertTagsWithin(const MsV7SharedCell& instance, const KyGeMatrix3d& transform) {
  const MsV7SharedCellDef* definition = m_file.findSharedCellDef(instance.getDefinitionName());
  KyGePoint3d origin;
  if (!definition || !definition->holdsTags()) return Status::Ok;
  if (std::find(m_inside.begin(), m_inside.end(), definition) != m_inside.end()) return Status::Ok;
  if (!instance.getOrigin(origin)) origin = KyGePoint3d::kOrigin;
  const KyGeMatrix3d placement = transform * instance.getDwgTransform(origin);

  const MsGlobalOriginGuard ownCoordinates(KyGePoint3d::kOrigin);
  m_inside.push_back(definition);
  Status status = Status::Ok;
  for (std::size_t i = 0; i < definition->getChildCount() && !failed(status); ++i) {
    MsV7Element* component = definition->getChild(i);
    if (component->getType() == v7::type::kSharedCell) {
      status = convertTagsWithin(static_cast<const MsV7SharedCell&>(*component), placement);
    } else if (MsV7Tag* tag = MsV7Tag::cast(component)) {
      std::unique_ptr<KyDbAttributeDefinition> made;
      status = tag->toDwgAttributeDefinition(*definition, KyGePoint3d::kOrigin, made);
      if (failed(status) || !made || made->isConstant()) continue;  // constant ones show in their own block
      (void)made->transformBy(placement);                           // refused: it stays as it was made
      if (!holdsAttributeDefinition(*made)) status = postAttributeDefinition(*tag, std::move(made));
    }
  }
  m_inside.pop_back();
  return status;
}
