// Cells in drawings: a block with the components and a reference to it where the cell stands.
#include "common/blocks/block_nesting.h"
#include "core/session/options.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/cells/cell.h"
#include "v8/cells/components.h"
#include "v8/cells/store_component.h"
#include "v8/cells/tag.h"
#include "v8/element/area_fill.h"
#include "v8/file/database.h"

namespace {

// Tags wait for the others, on which they may hang, and for the cell's reference.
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

}  // namespace

Status MsCell::toDwgPoint(MsGrElement& element, const KyGeVector3d& normal, KyDbBlockTableRecord& target,
                          KyDbObjectIdArray& ids) {
  auto point = std::make_unique<KyDbPoint>(convertPointDgn2Dwg(element.getOrigin()));
  point->setNormal(normal);  // a cell without depth stays upright
  return element.postDwgEntity(std::move(point), target, ids);
}

Status MsCell::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (isSkipped()) return Status::Ok;
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  if (isOleCell()) {
    const int before = ids.length();
    const Status status = static_cast<const MsDgnStoreComponent*>(getChild(0))->toDwgOleFrame(target, ids);
    if (ids.length() > before) file->setDwgIdForElement(getElementId(), ids[before]);
    return status;
  }
  if (isReferenceBindMode()) return toDwgPoint(*this, m_normal, target, ids);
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

// The reference is neither turned nor scaled: the components are, and are only moved to the origin of the block.
Status MsCell::toDwgReference(MsDatabase& file, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  MsNesting nesting;
  if (!nesting.fits()) return Status::Ok;
  KyDbOpened<KyDbBlockTableRecord> block =
      addBlock(m_name.isEmpty() ? KyString(L"AnonymousCell") : m_name, m_description, file);
  if (!block) return block.status();
  const KyDbObjectId blockId = block->objectId();
  file.setCellForBlock(blockId);
  file.setElementIdForDwgId(blockId, getElementId());
  file.setCellOrigin(getElementId(), m_origin);

  const KyGePoint3d origin = convertPointDgn2Dwg(m_origin);
  const KyGeMatrix3d toOrigin = KyGeMatrix3d::translation(KyGePoint3d() - origin);
  std::vector<MsTag*> tags;
  {
    const MsNestingScope inside(nesting);
    MsComponentImport import(MsComponentImport::Owner::Cell, *block, toOrigin, file);
    if (Status status = convertComponents(*this, !ids.isEmpty(), import, file, tags); failed(status)) return status;
  }
  block.close();
  if (!nesting.place()) return Status::Ok;
  if (Status status = postDwgEntity(std::make_unique<KyDbBlockReference>(origin, blockId), target, ids);
      failed(status)) {
    return status;
  }

  const KyDbObjectId reference = ids[ids.length() - 1];
  for (MsTag* tag : tags) {
    std::unique_ptr<KyDbText> text;
    if (Status status = tag->toDwgComponent(reference, text); failed(status)) return status;
    if (!text) continue;
    block = {blockId, OpenMode::Write};
    if (!block) return block.status();
    MsComponentImport import(MsComponentImport::Owner::Cell, *block, toOrigin, file);
    if (Status status = import.post(*tag, std::move(text)); failed(status)) return status;
    block.close();
  }
  return Status::Ok;
}
