#include "v8/dimstyle/terminator_blocks.h"

#include <cmath>

#include "common/drawing/symbol_tables.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimstyle/dim_style_record.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/tables/line_style.h"
#include "v8/text/style_conversion.h"

namespace {

// At the host's arrow size, which is three terminator heights, the cell has the size of the terminator.
KyGeScale3d scaleToUnitSize(const MsSharedCellDef& definition, const MsTerminatorLook& look) {
  const double arrowSize = convertLengthDgn2Dwg(3.0 * look.height);
  const auto factor = [&](double size, std::int64_t extent) {
    return (extent == 0 ? 1.0 : size / std::abs(static_cast<double>(extent))) / arrowSize;
  };
  return {factor(look.width, definition.getRangeExtentX()), factor(look.height, definition.getRangeExtentY()),
          factor(look.height, definition.getRangeExtentZ())};
}

Status appendWithLook(KyDbBlockTableRecord& block, std::unique_ptr<KyDbEntity> entity, const MsTerminatorLook& look) {
  KyDbObjectId linetype;
  KyCmColor color;
  if (Status status = getDwgLinetypeId(look.lineStyle, linetype); failed(status)) return status;
  if (Status status = convertColorDgn2Dwg(look.color, color); failed(status)) return status;
  if (Status status = entity->setLinetype(linetype); failed(status)) return status;
  if (Status status = entity->setLineWeight(convertLineWeightDgn2Dwg(look.weight)); failed(status)) return status;
  if (Status status = entity->setColor(color); failed(status)) return status;
  return appendCountedEntityWithId(&block, std::move(entity)).status();
}

}  // namespace

Status createTerminatorBlock(KyDbObjectId blockTable, const MsSharedCellDef& definition, KyDbObjectId cellBlock,
                             const MsTerminatorLook& look) {
  MsDatabase* file = currentV8Database();
  const bool hasSize = look.height >= kTiny && look.width >= kTiny;
  KyDbObjectId made;
  if (!hasSize || !file || file->findDimSymbolBlockId(definition.getElementId(), made)) return Status::Ok;

  const auto block = addBlock(blockTable, file->legalizeBlockName(definition.getName(), NameSide::Host));
  if (!block) return block.status();
  file->setDimSymbolBlockId(definition.getElementId(), block->objectId());

  auto cell = std::make_unique<KyDbBlockReference>(KyGePoint3d::kOrigin, cellBlock);
  if (Status status = cell->setScaleFactors(scaleToUnitSize(definition, look)); failed(status)) return status;
  if (Status status = appendWithLook(*block, std::move(cell), look); failed(status)) return status;
  return appendWithLook(*block, std::make_unique<KyDbLine>(KyGePoint3d::kOrigin, KyGePoint3d{-1.0, 0.0, 0.0}), look);
}

Status findOrMakeTerminatorBlock(KyDbObjectId blockTable, const KyString& cellName, const MsTerminatorLook& look,
                                 KyDbObjectId& block) {
  block = {};
  const MsDatabase* file = currentV8Database();
  MsSharedCellDef* definition = file ? file->getDictionary().findSharedCellDefByName(cellName) : nullptr;
  if (!definition) return Status::Ok;
  if (Status status = definition->findOrMakeBlock(blockTable, block); failed(status) || block.isNull()) return status;
  if (Status status = createTerminatorBlock(blockTable, *definition, block, look); failed(status)) return status;
  if (KyDbObjectId made; file->findDimSymbolBlockId(definition->getElementId(), made)) block = made;
  return Status::Ok;
}

Status buildTerminatorBlocks(KyDbObjectId blockTable, const DimStyleRecord& style, MsTerminatorBlocks& blocks) {
  MsTerminatorLook look{std::abs(style.textHeight * style.terminatorHeight),
                        std::abs(style.textHeight * style.terminatorWidth)};
  if (style.dimLineStyleOverride) look.lineStyle = static_cast<std::uint32_t>(style.dimLineStyle);
  if (style.dimLineWeightOverride) look.weight = style.dimLineWeight;
  if (style.dimLineColorOverride) look.color = style.dimLineColor;
  for (const KyString* name :
       {&style.arrow.cellName, &style.origin.cellName, &style.dot.cellName, &style.stroke.cellName,
        &style.noteTerminatorCellName, &style.prefixSymbol.cellName, &style.suffixSymbol.cellName}) {
    if (name->isEmpty()) continue;
    KyDbObjectId block;
    // The host's own arrowheads went into the design as cells, and need no fitting.
    const MsTerminatorLook fitted = findArrowheadName(*name) ? MsTerminatorLook() : look;
    if (Status status = findOrMakeTerminatorBlock(blockTable, *name, fitted, block); failed(status)) return status;
    if (!block.isNull()) blocks[*name] = block;
  }
  return Status::Ok;
}

Status dimensionTextStyleForFont(std::uint32_t font, KyDbObjectId& style) {
  return findOrCreateDwgTextStyle(style, 0, font);
}
