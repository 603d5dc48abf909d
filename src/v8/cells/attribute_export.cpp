/*
 * Turns the attributes of a block reference, and of the references nested in its block, into tags
 * of a V8 file. Both entry points take the current V8 database and share one walk, which converts
 * an attribute and hands its tags, one for each line, to a callback. One callback adds them to the
 * active model, bound to the element of the outer reference. The other moves them to the end of
 * the caller's list and leaves the target to the caller.
 */
#include "v8/cells/attribute_export.h"

#include <algorithm>

#include "common/blocks/attribute_walk.h"
#include "common/blocks/cell_contents.h"
#include "core/session/losses.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/file/database.h"

namespace {

struct ValueWalk : MsAttributeWalk {  // constants show in their definition
  ValueWalk() : MsAttributeWalk(kValues) {}
};

const MsElement* elementOf(const KyDbEntity& entity, const MsDatabase& file) {
  std::uint64_t id = 0;
  return file.findElementIdForDwgId(entity.objectId(), id) ? file.findElement(id) : nullptr;
}

// The file keeps only the outermost reference around a text. What the text takes from one within, it gets as its own.
std::unique_ptr<KyDbEntity> resolvedCopy(const KyDbTaggedText& text, std::span<const KyDbEntity* const> references,
                                         MsDatabase& file) {
  // The references run from the outermost to the one that holds the text. One on layer zero shows
  // on the layer of the reference around it: layers A, zero and B give A, A and B here.
  const KyDbObjectId zero = file.getLayerZeroId();
  std::vector<KyDbObjectId> shownOn{references.front()->layer()};
  for (const KyDbEntity* reference : references.subspan(1))
    shownOn.push_back(reference->layer() == zero ? shownOn.back() : reference->layer());
  std::unique_ptr<KyDbEntity> copy = looseCopy(text);
  // From the inside out, so that a layer that is still zero after one step is settled by the next
  // reference. Index 0 is left out, since the file keeps that reference itself.
  for (std::size_t i = references.size() - 1; i > 0; --i) {
    if (copy->layer() == zero) (void)copy->setLayer(references[i]->layer());
    takeLooksByBlock(*copy, *references[i], shownOn[i]);
  }
  return copy;
}

// An attribute that cannot be converted costs only itself.
Status forEachAttribute(const KyDbBlockReference& reference, bool is3d, MsDatabase& file,
                        const std::function<void(const KyDbEntity& attribute, MsTags& lines)>& visit) {
  const auto follows = [&](const KyDbBlockReference& nested) {  // an array has its tags among its components
    // A nested reference that has no element in the file is not entered.
    return nested.isA() != KyDbMInsertBlock::desc() && elementOf(nested, file);
  };
  const auto convert = [&](const KyDbTaggedText& attribute, const MsAttributeWalk::Place& place) {
    const auto& owner = static_cast<const KyDbBlockReference&>(*place.references.back());
    const bool isNested = place.references.size() > 1;
    const std::unique_ptr<KyDbEntity> resolved = isNested ? resolvedCopy(attribute, place.references, file) : nullptr;
    const auto& shown = resolved ? static_cast<const KyDbTaggedText&>(*resolved) : attribute;
    MsTags lines;
    if (failed(MsTag::exportBlockAttributes(shown, owner.block(), place.transform, is3d, lines)))
      return recordLoss(MsLoss::LostAttribute, attribute.tag());
    for (const auto& tag : lines) {
      if (place.isHidden) tag->setInvisible(true);
    }
    visit(attribute, lines);
  };
  return file.conversionData<ValueWalk>().run(reference, follows, convert);
}

}  // namespace

Status exportReferenceAttributesToV8(const KyDbBlockReference& reference, const MsElement& element) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  if (element.getType() != dgntype::kCell && element.getType() != dgntype::kSharedCell) return Status::Ok;
  MsModel* model = file->getActiveModel();
  if (!model) return Status::NotADesignFile;
  const bool is3d = MsGrElement::cast(&element)->is3d();
  return forEachAttribute(reference, is3d, *file, [&](const KyDbEntity& attribute, MsTags& lines) {
    for (auto& tag : lines) {
      tag->setTargetId(element.getElementId());
      const MsElement* added = model->addElement(std::move(tag));
      // The id is recorded only when the attribute gave a single tag. With several lines no one
      // element stands for the whole attribute, and a null id could not be looked up.
      if (lines.size() == 1 && !attribute.objectId().isNull())
        file->setElementIdForDwgId(attribute.objectId(), added->getElementId());
    }
  });
}

Status collectAttributeTags(const KyDbBlockReference& reference, bool is3d, MsTags& tags) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  return forEachAttribute(reference, is3d, *file, [&](const KyDbEntity&, MsTags& lines) {
    std::ranges::move(lines, std::back_inserter(tags));
  });
}
