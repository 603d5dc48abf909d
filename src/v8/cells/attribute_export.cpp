#include "v8/cells/attribute_export.h"

#include "common/blocks/attributes.h"
#include "core/session/losses.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/file/database.h"

namespace {

struct ValueWalk : MsAttributeWalk {  // constants show in their definition
  ValueWalk() : MsAttributeWalk(Finds::Values) {}
};

const MsElement* elementOf(const KyDbEntity& entity, const MsDatabase& file) {
  std::uint64_t id = 0;
  return file.findElementIdForDwgId(entity.objectId(), id) ? file.findElement(id) : nullptr;
}

// An attribute that cannot be converted costs only itself.
Status forEachAttribute(const KyDbBlockReference& reference, bool is3d, MsDatabase& file,
                        const std::function<void(const KyDbEntity& attribute, MsTags& lines)>& visit) {
  const auto follows = [&](const KyDbBlockReference& nested) {  // an array has its tags among its components
    return nested.isA() != KyDbMInsertBlock::desc() && elementOf(nested, file);
  };
  const auto convert = [&](const KyDbTaggedText& attribute, const MsAttributeWalk::Place& place) {
    const auto& owner = static_cast<const KyDbBlockReference&>(*place.references.back());
    MsTags lines;
    if (failed(MsTag::exportBlockAttributes(attribute, owner.block(), place.index, place.transform, is3d, lines)))
      return recordLoss(MsLoss::LostAttribute, attribute.tag());
    const MsElement* nested = place.references.size() > 1 ? elementOf(owner, file) : nullptr;
    for (const auto& tag : lines) {
      if (nested && tag->getLevelId() == v8::kDefaultLevel) tag->setLevelId(nested->getLevelId());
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
