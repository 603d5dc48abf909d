#include "v8/cells/attribute_export.h"

#include <ranges>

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
void takeLooksOf(const KyDbBlockReference& reference, KyDbEntity& text, MsDatabase& file) {
  if (text.layer() == file.getLayerZeroId()) (void)text.setLayer(reference.layer());
  takeLooksByBlock(text, reference);
}

std::unique_ptr<KyDbEntity> resolvedCopy(const KyDbTaggedText& text, std::span<const KyDbEntity* const> references,
                                         MsDatabase& file) {
  std::unique_ptr<KyDbEntity> copy = looseCopy(text);
  for (const KyDbEntity* reference : references | std::views::reverse)
    takeLooksOf(static_cast<const KyDbBlockReference&>(*reference), *copy, file);
  return copy;
}

// An attribute that cannot be converted costs only itself.
Status forEachAttribute(const KyDbBlockReference& reference, bool is3d, MsDatabase& file,
                        const std::function<void(const KyDbEntity& attribute, MsTags& lines)>& visit) {
  const auto follows = [&](const KyDbBlockReference& nested) {  // an array has its tags among its components
    return nested.isA() != KyDbMInsertBlock::desc() && elementOf(nested, file);
  };
  const auto convert = [&](const KyDbTaggedText& attribute, const MsAttributeWalk::Place& place) {
    const auto& owner = static_cast<const KyDbBlockReference&>(*place.references.back());
    const std::span nested = std::span(place.references).subspan(1);
    const std::unique_ptr<KyDbEntity> resolved = nested.empty() ? nullptr : resolvedCopy(attribute, nested, file);
    const auto& shown = resolved ? static_cast<const KyDbTaggedText&>(*resolved) : attribute;
    MsTags lines;
    if (failed(MsTag::exportBlockAttributes(shown, owner.block(), place.index, place.transform, is3d, lines)))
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
