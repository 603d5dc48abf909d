// Cells in drawings: a block with the components and a reference to it where the cell stands.
#include <unordered_set>

#include "common/blocks/alike_blocks.h"
#include "common/blocks/block_nesting.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/options.h"
#include "core/values/units.h"
#include "platform/dgn/element/tags.h"
#include "platform/dgn/file/model.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/cells/cell.h"
#include "v8/cells/components.h"
#include "v8/cells/store_component.h"
#include "v8/cells/tag.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"

namespace {

// Tags wait for the others, on which they may hang.
Status convertComponents(const MsCell& cell, bool hasHatch, MsComponentImport& import, MsDatabase& file,
                         std::vector<MsTag*>& tags) {
  for (std::size_t i = 0; i < cell.getChildCount(); ++i) {
    MsElement& child = *cell.getChild(i);
    if (hasHatch && cell.boundsFill(child)) continue;
    if (child.getType() != dgntype::kCell && !file.isLevelConvertible(child.getLevelId())) {
      file.markConverted(child);
      continue;
    }
    MsGrElement* component = MsGrElement::cast(&child);
    if (!component || !component->isGraphic()) continue;
    component->setPropertyFlag12(cell.getPropertyFlag12());
    if (MsTag* tag = MsTag::cast(component)) {
      tags.push_back(tag);
      continue;
    }
    const MsOverrideScope overrides(*component, cell.getSharedCellOverrides());
    if (Status status = goOnAfterComponent(import.convert(*component, cell.getPropertyFlag12())); failed(status))
      return status;
  }
  import.applyDrawOrder();
  return Status::Ok;
}

// What tags of the model hang on, by the ids of the file.
class TaggedElements {
 public:
  bool hasAmongComponentsOf(const MsElement& parent, MsDatabase& file) {
    if (!std::exchange(m_isFilled, true)) fill(file);
    for (std::size_t i = 0; !m_ids.empty() && i < parent.getChildCount(); ++i) {
      const MsElement& component = *parent.getChild(i);
      if (m_ids.contains(component.getDgnElementId()) || hasAmongComponentsOf(component, file)) return true;
    }
    return false;
  }

 private:
  void fill(MsDatabase& file) {
    const MsModel* model = file.getActiveModel();
    const DgnElementList* elements =
        model && model->getDgnModel() ? model->getDgnModel()->GetGraphicElementsP() : nullptr;
    for (std::size_t i = 0; elements && i < elements->size(); ++i) {
      const ElementHandle element((*elements)[i], model->getDgnModel());
      ElementHandle target;
      if (element.GetElementType() == dgntype::kTag && TagElementHandler::GetTargetElement(element, target))
        m_ids.insert(target.GetElementId());
    }
  }

  std::unordered_set<DgnElementId> m_ids;
  bool m_isFilled = false;
};

// As all things do in designs that were in version 7 before. Headers at 0,0 say nothing.
bool isInSteps(const KyGePoint3d& point) {
  const auto isWhole = [](double value) { return value != 0.0 && std::abs(std::remainder(value, 1.0)) < 1e-3; };
  return isWhole(point.x) && isWhole(point.y);
}

// Their block gives way to one that shows the same.
void forgetObjectsOfComponents(const MsElement& parent, MsDatabase& file) {
  for (std::size_t i = 0; i < parent.getChildCount(); ++i) {
    file.setDwgIdsForElement(parent.getChild(i)->getElementId(), {});
    forgetObjectsOfComponents(*parent.getChild(i), file);
  }
}

// Those of the cell itself stay: they wait for its reference. The others show with the block.
Status convertTagsOfComponents(const MsCell& cell, MsComponentImport& import, const MsDatabase& file,
                               std::vector<MsTag*>& tags) {
  const auto others = std::ranges::stable_partition(tags, [&](const MsTag* tag) { return tag->isValueOf(cell, file); });
  for (MsTag* tag : others) {
    std::unique_ptr<KyDbText> text;
    Status status = tag->toDwgComponent(text);
    if (succeeded(status) && text) status = import.post(*tag, std::move(text));
    if (failed(status)) return status;
  }
  tags.erase(others.begin(), others.end());
  return Status::Ok;
}

}  // namespace

Status MsCell::toDwgPoint(MsGrElement& element, const KyGeVector3d& normal, KyDbBlockTableRecord& target,
                          KyDbObjectIdArray& ids) {
  auto point = std::make_unique<KyDbPoint>(convertPointDgn2Dwg(element.getOrigin()));
  point->setNormal(normal);  // a cell without depth stays upright
  return element.postDwgEntity(std::move(point), target, ids);
}

Status MsCell::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  if (isOleCell()) {
    const int before = ids.length();
    const Status status = static_cast<const MsDgnStoreComponent*>(getChild(0))->toDwgOleFrame(target, ids);
    if (ids.length() > before) file->setDwgIdForElement(getElementId(), ids[before]);
    return status;
  }
  if (isReferenceBindMode()) {
    const KyGeVector3d up = KyGeVector3d::kUnitZ;
    return toDwgPoint(*this, is3d() ? KyGeVector3d(up).transformBy(m_matrix) : up, target, ids);
  }
  if (isEmpty()) return Status::Ok;
  if (isFilled()) {
    if (MsFillPlace place; findFillPlane(place)) return toDwgFilledArea(*file, target, ids);
    for (std::size_t i = 0; isHole() && i < getChildCount(); ++i) {  // no hatch bends: its outline shows instead
      if (MsGrElement* component = MsGrElement::cast(getChild(i))) component->removeAreaFill();
    }
  }
  return toDwgReference(*file, target, ids);
}

// A hatch says all of the outlines that bound it. Every other component shows in a block, and so do all without one.
Status MsCell::toDwgFilledArea(MsDatabase& file, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (Status status = toDwgHatches(target, ids); failed(status)) return status;
  if (ids.isEmpty()) return toDwgReference(file, target, ids);
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    if (!boundsFill(*getChild(i))) return toDwgReference(file, target, ids);
  }
  return Status::Ok;
}

// The turn is that of the cell's reference to the block. The tags are the values of this cell alone.
Status MsCell::findOrMakeBlock(MsDatabase& file, bool hasHatch, KyGeMatrix3d& turn, KyDbObjectId& blockId,
                               std::vector<MsTag*>& tags) {
  const KyDbOpened<KyDbBlockTableRecord> block = addUnnamedBlock();
  if (!block) return block.status();
  blockId = block->objectId();
  const KyGeMatrix3d toOrigin = KyGeMatrix3d::translation(KyGePoint3d() - convertPointDgn2Dwg(m_origin));
  file.setCellForBlock(blockId);  // which the components ask for
  file.setElementIdForDwgId(blockId, getElementId());
  file.setCellMovement(getElementId(), toOrigin);
  const std::uint64_t posted = file.getPostedCount();
  MsComponentImport import(MsComponentImport::Owner::Cell, *block, toOrigin, file);
  Status status = convertComponents(*this, hasHatch, import, file, tags);
  if (succeeded(status)) status = convertTagsOfComponents(*this, import, file, tags);
  if (failed(status)) return status;

  // A tag beside the cell can hang on a component, and shows there: with this cell alone.
  if (!file.conversionData<TaggedElements>().hasAmongComponentsOf(*this, file)) {
    blockId = file.conversionData<MsBlocksOfCells>().findOrAdd(m_name, *block, m_matrix, isInSteps(m_origin), turn);
    file.setCellMovement(getElementId(), turn.inverse() * toOrigin);
  }
  if (blockId == block->objectId()) return nameBlock(*block, m_name, m_description, file);
  file.setPostedCount(posted);
  forgetObjectsOfComponents(*this, file);
  return eraseWithContents(*block);
}

Status MsCell::toDwgReference(MsDatabase& file, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  KyGeMatrix3d turn;
  KyDbObjectId block;
  std::vector<MsTag*> tags;
  MsNesting nesting;
  if (!nesting.fits()) return Status::Ok;
  {
    const MsNestingScope inside(nesting);
    if (Status status = findOrMakeBlock(file, !ids.isEmpty(), turn, block, tags); failed(status)) return status;
  }
  if (!nesting.place()) return Status::Ok;

  const KyGePoint3d origin = convertPointDgn2Dwg(m_origin);
  auto placed = std::make_unique<KyDbBlockReference>(origin, block);
  Status status = placed->setBlockTransform(KyGeMatrix3d::translation(origin.toVector()) * turn);
  if (succeeded(status)) status = postDwgEntity(std::move(placed), target, ids);
  const KyDbObjectId reference = succeeded(status) ? ids[ids.length() - 1] : KyDbObjectId();
  for (std::size_t i = 0; i < tags.size() && succeeded(status); ++i) status = tags[i]->toDwgCellAttribute(reference);
  return status;
}
