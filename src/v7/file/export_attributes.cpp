/*
 * Turns the attributes of block references into tags that target the cell which the outermost
 * reference became. The public add starts with an empty chain of references and no transform; the
 * private one extends both for each reference, writes its attributes and then goes on through
 * addNested into the references within its block. What a block holds is gathered once in
 * m_contents and serves the later references to it.
 */
#include "v7/file/export_attributes.h"

#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/annotation/tag.h"
#include "v7/cells/shared_cell.h"

namespace {

bool isCell(const MsV7Element& element) {
  return element.getType() == v7::type::kSharedCell || element.getType() == v7::type::kCell;
}

}  // namespace

Status MsV7AttributeExport::add(const KyDbBlockReference& reference, MsV7Element& element) {
  return add(reference, element, Place{.outermost = &element, .references = {}, .transform = {}});
}

// The pointer handed out outlives the insertions made for nested blocks, because an unordered_map
// does not move its elements when it grows.
Status MsV7AttributeExport::contentsOf(KyDbObjectId blockId, const Contents*& contents) {
  const auto [known, isNew] = m_contents.try_emplace(blockId);
  contents = &known->second;
  if (!isNew) return Status::Ok;
  const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
  if (!block) return block.status();
  for (auto it = block->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
    if (!entity) return entity.status();
    const auto* definition = KyDbAttributeDefinition::cast(entity.get());
    if (definition && definition->isConstant()) known->second.constants.push_back(it->entityId());
    if (KyDbBlockReference::cast(entity.get())) known->second.references.push_back(it->entityId());
  }
  return Status::Ok;
}

Status MsV7AttributeExport::add(const KyDbBlockReference& reference, MsV7Element& element, const Place& outer) {
  const Contents* contents = nullptr;
  if (!isCell(element)) return Status::Ok;
  if (Status status = contentsOf(reference.block(), contents); failed(status)) return status;

  Place place = outer;
  place.references.push_back(&reference);
  for (int i = 0; i < reference.numAttributes(); ++i) {
    const KyDbOpened<KyDbAttribute> attribute = reference.openAttribute(i, OpenMode::Read);
    if (attribute) addTags(*attribute, place);  // others were erased
  }
  // Attributes lie in the space around the reference, so they are done before this step. Constant
  // definitions and nested references lie in the space of the block and need its transform too.
  place.transform.postMultBy(reference.blockTransform());
  if (element.getType() == v7::type::kSharedCell) {
    for (KyDbObjectId id : contents->constants) {
      const KyDbOpened<KyDbAttributeDefinition> definition(id, OpenMode::Read);
      if (definition) addTags(*definition, place);
    }
  }
  for (KyDbObjectId nested : contents->references) addNested(nested, place);
  return Status::Ok;
}

void MsV7AttributeExport::addTags(const KyDbTaggedText& attribute, const Place& place) {
  MsV7Tags tags;
  if (failed(MsV7Tag::exportBlockAttributes(attribute, *place.outermost, place.transform, m_file.is3D(),
                                            place.references, tags))) {
    return;  // the others still get theirs
  }
  for (auto& tag : tags) {
    // Tag and target get their ids first, and the append is told to keep them. After the move the
    // tag must not be used.
    m_file.storeElementId(*tag);
    tag->setTargetElementId(m_file.storeElementId(*place.outermost));
    m_file.model().appendElement(std::move(tag), MsV7Model::Ids::Keep);
  }
}

void MsV7AttributeExport::addNested(KyDbObjectId referenceId, const Place& place) {
  const KyDbOpened<KyDbBlockReference> reference(referenceId, OpenMode::Read);
  std::vector<MsV7Element*> elements;
  if (!reference || !m_file.getElementIdsForObject(referenceId, elements)) return;
  // Without this check a block that holds itself would recurse without end. If A holds B and B
  // holds A, the chain is A, B when the inner A is met, and the walk stops there.
  const bool isWithinItself = std::ranges::any_of(place.references, [&](const KyDbEntity* outer) {
    return static_cast<const KyDbBlockReference*>(outer)->block() == reference->block();
  });
  if (isWithinItself) return;
  for (MsV7Element* element : elements) (void)add(*reference, *element, place);  // the others still get their tags
}
