/*
 * Turns the attribute texts of a block reference, and of the references nested in it, into tags
 * appended to the model, all of which point at the one element passed in. The walk supplies each
 * text with its path of references, and the last reference in that path decides whether the text
 * gives a tag.
 */
#include "v7/translate/export_attributes.h"

#include "core/session/losses.h"
#include "core/session/scopes.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/annotation/tag.h"
#include "v7/cells/shared_cell.h"

namespace {

bool isCell(const MsV7Element& element) {
  return element.getType() == v7::type::kSharedCell || element.getType() == v7::type::kCell;
}

}  // namespace

// Only the first element recorded for the object is looked at, so a cell that comes later in the
// list does not count.
MsV7Element* MsV7AttributeExport::cellOf(const KyDbEntity& reference) const {
  std::vector<MsV7Element*> elements;
  return m_file.getElementIdsForObject(reference.objectId(), elements) && isCell(*elements[0]) ? elements[0] : nullptr;
}

Status MsV7AttributeExport::exportReferenceAttributesToV7(const KyDbBlockReference& reference, MsV7Element& element) {
  if (!isCell(element)) return Status::Ok;
  const auto wasExported = [&](const KyDbBlockReference& nested) { return cellOf(nested) != nullptr; };
  const bool isFrozen = m_file.isLayerFrozen(reference.layer());
  return m_walk.run(reference, wasExported, [&](const KyDbTaggedText& text, const MsAttributeWalk::Place& place) {
    const MsV7Element* owner = place.references.size() == 1 ? &element : cellOf(*place.references.back());
    if (KyDbAttributeDefinition::cast(&text) && owner->getType() != v7::type::kSharedCell) return;
    const MsBlockScope inside(place.references);
    const KyDbObjectId block = static_cast<const KyDbBlockReference&>(*place.references.back()).block();
    MsV7Tags tags;
    if (failed(MsV7Tag::exportBlockAttributes(text, block, element, place.transform, m_file.is3D(), tags))) {
      return recordLoss(MsLoss::LostAttribute, text.tag());  // the others still get theirs
    }
    for (auto& tag : tags) {
      if (place.isHidden) tag->setInvisible();
      if (isFrozen) tag->setLevel(element.getLevel());  // a design hides each element by its own level
      // The tag names its target by id, so both elements get theirs before the append, where Keep
      // leaves them as they are.
      m_file.storeElementId(*tag);
      tag->setTargetElementId(m_file.storeElementId(element));
      m_file.model().appendElement(std::move(tag), MsV7Model::Ids::Keep);
    }
  });
}
