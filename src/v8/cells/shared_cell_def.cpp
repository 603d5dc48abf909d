// Definitions between a file and the blocks of a drawing.
#include "v8/cells/shared_cell_def.h"

#include "common/drawing/import_frame.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/scopes.h"
#include "core/values/units.h"
#include "platform/dgn/element/cells.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/database/db_database.h"
#include "v8/cells/components.h"
#include "v8/cells/tag.h"
#include "v8/dimstyle/arrowhead_cells.h"
#include "v8/element/xdata.h"
#include "v8/file/database.h"

MsSharedCellDef::MsSharedCellDef(bool is3d) : MsGrElement(dgntype::kSharedCellDef, is3d) { setComplexHeader(true); }

Status MsSharedCellDef::fromElement(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::MissingObject;
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  if (!ICellQuery::IsSharedCellDefinition(handle)) return Status::InvalidInput;
  (void)ICellQuery::ExtractName(handle, m_name);  // the dictionary refuses one without
  (void)ICellQuery::ExtractDescription(handle, m_description);
  // Instances compute their own range from this one, so it must be known before theirs is asked
  // for.
  getRange();
  return Status::Ok;
}

Status MsSharedCellDef::createElement(EditElementHandle& handle, DgnModelRef& model) {
  SharedCellDefHandler::CreateSharedCellDefElement(handle, m_name, is3d(), &model);
  if (!handle.IsValid()) return Status::InvalidIndex;
  SharedCellDefHandler::SetMlineScaleOption(handle, true);
  return Status::Ok;
}

Status MsSharedCellDef::toElement(EditElementHandle& handle) {
  if (Status status = MsGrElement::toElement(handle); failed(status) || m_description.isEmpty()) return status;
  return failed(SharedCellDefHandler::SetDescription(handle, m_description)) ? Status::NotAdded : Status::Ok;
}

// ---- To a drawing.

Status MsSharedCellDef::applyPointDisplay(const MsDatabase& file) const {
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing || !file.getRegAppHeader()) return Status::MissingObject;
  // Point mode and size hold for the whole drawing, so one that was already in use keeps its own.
  if (fillsUsedDrawing(file)) return Status::Ok;
  const std::span<const MsXDataValue> items = getXDataItems();
  // Looks for an application item followed by an integer and a number. Values of 34, 2.0 and 500.0
  // behind the item set mode 34 and the converted length of 500.0; without the third, the size is
  // 2.0 as it stands. The loop does not stop at a match, so a later set wins.
  for (std::size_t i = 0; i + 2 < items.size(); ++i) {
    const auto* mode = std::get_if<std::int16_t>(&items[i + 1].value);
    const auto* size = std::get_if<double>(&items[i + 2].value);
    if (!mode || !size || !opensOwnXData(items[i], file)) continue;
    (void)drawing->setPdmode(*mode);  // what the drawing refuses stays as it is
    // Behind the size as it was comes the one in UORs, where it is a length and no share of the view.
    const auto* length = i + 3 < items.size() ? std::get_if<double>(&items[i + 3].value) : nullptr;
    (void)drawing->setPdsize(length ? convertLengthDgn2Dwg(*length) : *size);
  }
  return Status::Ok;
}

Status MsSharedCellDef::findOrMakeBlock(KyDbObjectId& block) {
  block = {};
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  // This definition only carries settings. It leaves the block null, and callers then place
  // nothing.
  if (m_name == kPointDisplay) return applyPointDisplay(*file);
  // The first instance makes the block and later ones find it by the element id. An empty
  // definition gets none, which is no failure.
  if (file->findDwgIdForElement(getElementId(), block) || isEmpty()) return Status::Ok;
  Status status = Status::Ok;
  // References to an arrowhead of the host count on its block, which is one arrow size long.
  if (isOwnArrowhead(*this, *file)) block = findRecord(*currentDwgDatabase(), SymbolTable::Block, m_name);
  if (block.isNull()) {
    const KyDbOpened<KyDbBlockTableRecord> added = addBlock(m_name, m_description, *file, &block);
    // An id without an open record is a block to be used as it is; only the lack of both is a
    // failure. Just a record that was opened here is filled.
    if (!added && block.isNull()) return added.status();
    if (added) {
      block = added->objectId();
      addElementCount(1);
      status = fillBlock(0, *added);
    }
  }
  // The ids are stored even if filling failed, so the next instance finds this block and does not
  // make another. They must be known before the dependencies are processed.
  file->setDwgIdForElement(getElementId(), block);
  file->setElementIdForDwgId(block, getElementId());
  return failed(status) ? status : postProcessDependencies();
}

// Leaves the element ids alone, as they belong to the plain block. The caller has to remember the
// variant, or each instance would get a new one.
Status MsSharedCellDef::makeVariantBlock(std::uint16_t overrides, KyDbObjectId& block) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  const KyDbOpened<KyDbBlockTableRecord> added = addBlock(m_name, m_description, *file);
  if (!added) return added.status();
  block = added->objectId();
  return fillBlock(overrides, *added);
}

// Both guards last until the return: the block gets coordinates of its own without the global
// origin, and insertBlock reads the overrides of the variant from the definition.
Status MsSharedCellDef::fillBlock(std::uint16_t overrides, KyDbBlockTableRecord& block) {
  const MsGlobalOriginGuard ownCoordinates(KyGePoint3d::kOrigin);
  const MsOverrideScope ofVariant(*this, overrides);
  return insertBlock(block);
}

Status MsSharedCellDef::insertBlock(KyDbBlockTableRecord& block, const KyGeMatrix3d& matrix) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  // A definition that no longer fits leaves the block without components and reports Ok.
  if (!m_nesting.fits()) return Status::Ok;
  // Must be held while the components are converted, because instances among them can lead to
  // further definitions.
  const MsNestingScope inside(m_nesting);
  const std::uint16_t overrides = getSharedCellOverrides() | (getPropertyFlag12() ? celloverride::kSymbology : 0);
  MsComponentImport import(MsComponentImport::Owner::Definition, block, matrix, *file);
  const auto convert = [&](MsElement& component) {
    const MsTag* tag = MsTag::cast(&component);
    // A tag becomes an attribute definition; everything else takes the common way, which is told
    // whether overrides are in force.
    if (!tag) return import.convert(component, overrides != 0);
    std::unique_ptr<KyDbAttributeDefinition> definition;
    const Status status = tag->toDwgAttributeDefinition(block.name(), definition);
    return failed(status) ? status : import.post(component, std::move(definition));
  };
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    MsGrElement* component = MsGrElement::cast(getChild(i));
    if (!component || !component->isGraphic()) continue;
    // The component carries the overrides while it is converted. An instance within the definition
    // thus sees them in its own findBlock and picks a variant too.
    const MsOverrideScope ofComponent(*component, overrides);
    // A failed component ends the block only if goOnAfterComponent returns a failure for it;
    // otherwise the next one is converted.
    if (Status status = goOnAfterComponent(convert(*component)); failed(status)) return status;
  }
  import.applyDrawOrder();
  return Status::Ok;
}
