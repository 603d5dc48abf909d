/*
 * Makes host blocks from the cells that a dimension style names for its terminators and symbols.
 * buildTerminatorBlocks works out one look from the style and asks findOrMakeArrowhead for each
 * name, which prefers an arrowhead of the host and otherwise looks up the cell.
 * findOrMakeTerminatorBlock then takes the cell's own block if it has unit size already, or has
 * createTerminatorBlock wrap it in a scaled one. The wrapping blocks are remembered in the file's
 * conversion data, so a cell is wrapped once for all styles.
 */
#include "v8/dimstyle/terminator_blocks.h"

#include <cmath>

#include "common/drawing/symbol_tables.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "util/maps.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimstyle/arrowhead_cells.h"
#include "v8/dimstyle/dim_style_record.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/tables/line_style.h"
#include "v8/text/style_conversion.h"

namespace {

constexpr double kSameSize = 1e-9;

// The key is the cell alone, without the look: a second style that uses the cell with another size
// or colour gets the block made for the first.
class DimSymbolBlocks {  // by cell definition
 public:
  void setDimSymbolBlockId(std::uint64_t definitionId, KyDbObjectId block) { m_blocks[definitionId] = block; }
  bool findDimSymbolBlockId(std::uint64_t definitionId, KyDbObjectId& block) const {
    return lookUp(m_blocks, definitionId, block);
  }

 private:
  std::unordered_map<std::uint64_t, KyDbObjectId> m_blocks;
};

// At the host's arrow size, which is three terminator heights, the cell has the size of the terminator.
KyGeScale3d scaleToUnitSize(const MsSharedCellDef& definition, const MsTerminatorLook& look) {
  // Take a height of 100 UORs, a width of 200, 100 UORs to a drawing unit and a cell 50 wide and
  // 25 high. The arrow size is 3 and both factors are 4 / 3; the host multiplies by 3 again, so
  // the cell grows by 4 to 200 by 100. The caller makes sure that the height is not zero, as it is
  // a divisor.
  const double arrowSize = convertLengthDgn2Dwg(3.0 * look.height);
  const auto factor = [&](double size, std::int64_t extent) {
    // A cell without extent in a direction, such as a flat one in Z, cannot be fitted there and
    // keeps its size at the host's arrow size.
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

// The host's further arrowheads stand in the drawing under names that begin like this: a user's own block with one can
// be a symbol too, and keeps its name for that.
constexpr wchar_t kArrowheadPrefix[] = L"_";

// The block that shows an arrowhead in its right size has its name, and that of the cell behind it has none.
Status nameTerminatorBlock(const MsSharedCellDef& definition, KyDbObjectId cellBlock, MsDatabase& file,
                           KyString& name) {
  const KyDbOpened<KyDbBlockTableRecord> ofCell(cellBlock, OpenMode::Write);
  if (!ofCell) return ofCell.status();
  // Both must hold: a known arrow size and a name with the prefix. Other cells keep their block's
  // name, and the new block gets one made from the cell's name.
  const bool isArrowhead = findArrowSizeOfCell(definition, file) && ofCell->name().startsWith(kArrowheadPrefix);
  // The name is copied before the cell's block gives it up, and the caller adds the new block
  // after that, since two blocks cannot share a name.
  name = isArrowhead ? ofCell->name() : file.legalizeBlockName(definition.getName(), NameSide::Host);
  return isArrowhead ? nameAnonymously(*ofCell) : Status::Ok;
}

}  // namespace

Status createTerminatorBlock(const MsSharedCellDef& definition, KyDbObjectId cellBlock, const MsTerminatorLook& look) {
  MsDatabase* file = currentV8Database();
  KyDbObjectId made;
  if (!file || file->conversionData<DimSymbolBlocks>().findDimSymbolBlockId(definition.getElementId(), made))
    return Status::Ok;
  const std::optional<double> arrowSize = findArrowSizeOfCell(definition, *file);
  const bool hasSize = look.height >= kTiny && look.width >= kTiny;
  // Without a known arrow size the terminator's own size is needed for scaling. If that is missing
  // too, no block is made, and findOrMakeTerminatorBlock stays with the cell's own.
  if (!arrowSize && !hasSize) return Status::Ok;

  KyString name;
  if (Status status = nameTerminatorBlock(definition, cellBlock, *file, name); failed(status)) return status;
  const auto block = addBlock(name);
  if (!block) return block.status();
  file->conversionData<DimSymbolBlocks>().setDimSymbolBlockId(definition.getElementId(), block->objectId());

  auto cell = std::make_unique<KyDbBlockReference>(KyGePoint3d::kOrigin, cellBlock);
  // An arrowhead drawn for an arrow size of 4 drawing units is scaled by 0.25 in all directions,
  // so its proportions stay, while other cells are fitted to width and height separately.
  const double factor = arrowSize ? 1.0 / convertLengthDgn2Dwg(*arrowSize) : 1.0;
  const KyGeScale3d scale = arrowSize ? KyGeScale3d{factor, factor, factor} : scaleToUnitSize(definition, look);
  if (Status status = cell->setScaleFactors(scale); failed(status)) return status;
  if (arrowSize) return appendWithLook(*block, std::move(cell), {});  // each style gives it its own looks
  if (Status status = appendWithLook(*block, std::move(cell), look); failed(status)) return status;
  // The tail is one unit long, so it grows with the arrow size: at 3 it reaches 3 units back from
  // the tip.
  return appendWithLook(*block, std::make_unique<KyDbLine>(KyGePoint3d::kOrigin, KyGePoint3d{-1.0, 0.0, 0.0}), look);
}

Status findOrMakeTerminatorBlock(MsSharedCellDef& definition, const MsTerminatorLook& look, KyDbObjectId& block) {
  // A null block without failure means that the cell gives none, and the caller gets it as it is.
  // A version 8 file must be current, as the pointer to it is used unchecked below;
  // findOrMakeArrowhead sees to that by finding the definition in it.
  if (Status status = definition.findOrMakeBlock(block); failed(status) || block.isNull()) return status;
  MsDatabase& file = *currentV8Database();
  const std::optional<double> arrowSize = findArrowSizeOfCell(definition, file);
  // A cell drawn for an arrow size of 1 needs no wrapping, as the host's scaling fits it directly.
  if (arrowSize && std::abs(convertLengthDgn2Dwg(*arrowSize) - 1.0) < kSameSize) return Status::Ok;
  if (Status status = createTerminatorBlock(definition, block, look); failed(status)) return status;
  KyDbObjectId made;
  if (file.conversionData<DimSymbolBlocks>().findDimSymbolBlockId(definition.getElementId(), made)) block = made;
  return Status::Ok;
}

Status findOrMakeArrowhead(const KyString& cellName, const MsTerminatorLook& look, DimArrowhead& head) {
  // The host's own arrowheads went into the design as cells, and need no fitting.
  if ((head.name = findArrowheadName(cellName))) return Status::Ok;
  const MsDatabase* file = currentV8Database();
  MsSharedCellDef* definition = file ? file->getDictionary().findSharedCellDefByName(cellName) : nullptr;
  return definition ? findOrMakeTerminatorBlock(*definition, look, head.block) : Status::Ok;
}

Status buildTerminatorBlocks(const DimStyleRecord& style, MsTerminatorBlocks& blocks) {
  // Terminator sizes are multiples of the text height: 0.5 at a text height of 1000 UORs gives
  // 500. What the style does not override stays by cell.
  MsTerminatorLook look{std::abs(style.textHeight * style.terminatorHeight),
                        std::abs(style.textHeight * style.terminatorWidth)};
  if (style.dimLineStyleOverride) look.lineStyle = static_cast<std::uint32_t>(style.dimLineStyle);
  if (style.dimLineWeightOverride) look.weight = style.dimLineWeight;
  if (style.dimLineColorOverride) look.color = style.dimLineColor;
  for (const KyString* name :
       {&style.arrow.cellName, &style.origin.cellName, &style.dot.cellName, &style.stroke.cellName,
        &style.noteTerminatorCellName, &style.prefixSymbol.cellName, &style.suffixSymbol.cellName}) {
    // Symbols without a cell are passed over. Symbols that share a cell share one entry, as the
    // map goes by name.
    if (name->isEmpty()) continue;
    DimArrowhead head;
    if (Status status = findOrMakeArrowhead(*name, look, head); failed(status)) return status;
    // A cell that the file does not have gets no entry, so a name missing from the map means that
    // there is no arrowhead for it.
    if (head.name || !head.block.isNull()) blocks[*name] = head;
  }
  return Status::Ok;
}

Status dimensionTextStyleForFont(std::uint32_t font, KyDbObjectId& style) {
  return findOrCreateDwgTextStyle(style, 0, font);
}
