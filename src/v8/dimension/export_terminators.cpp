// Arrowheads, tolerance and text movement of an exported dimension, and the cell that shows it as the host drew it.
#include "core/values/colors.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimension/dimension_export.h"
#include "v8/dimstyle/arrowhead_cells.h"
#include "v8/dimstyle/dim_values.h"
#include "v8/file/dictionary.h"
#include "v8/tables/level.h"

// The usual arrow is the filled one; blocks take the places of stroke and origin.
Status MsDimensionExport::exportTerminators(const KyDbDimension& dimension) {
  // The width is the arrow size in design units and the height a third of it: 6 gives 6 by 2.
  // exportArrowBlock counts on this ratio.
  m_style.terminatorWidth = toDgnSize(dimension.dimasz());
  m_style.terminatorHeight = m_style.terminatorWidth / 3.0;
  m_style.arrowheadForm = terminator::kFilled;
  // One flipped arrow alone changes nothing. Text kept inside is tested second and so wins over
  // turned arrows.
  if (dimension.arrowFlip1() && dimension.arrowFlip2()) m_style.arrowOrientation = arrowplace::kTurned;
  if (dimension.dimtix()) m_style.arrowOrientation = arrowplace::kTextInside;

  DimTerminatorChoice& ends = m_style.terminators;
  if (m_record.kind == dimkind::kOrdinate || std::abs(dimension.dimasz()) < kTiny * kTiny) {
    ends.first = ends.second = terminator::kNone;
    return Status::Ok;
  }
  KyDbObjectId first = dimension.dimsah() ? dimension.dimblk1() : dimension.dimblk();
  KyDbObjectId second = dimension.dimsah() ? dimension.dimblk2() : dimension.dimblk();
  // Where the arms of an angle are exchanged, its first point is the host's second, so the blocks
  // have to change places too.
  if (const auto arms = findArms(dimension); arms && arms->areExchanged) std::swap(first, second);
  if (Status status = exportArrowBlock(first, terminator::kStroke, ends.first); failed(status)) return status;
  // Equal blocks share the stroke slot, so one cell serves both ends; a different second block
  // needs the origin slot, or it would overwrite the first.
  return exportArrowBlock(second, second == first ? terminator::kStroke : terminator::kOrigin, ends.second);
}

// Puts the cell of a block into a slot and tells through terminator what the end shows. A null
// block leaves terminator as it was; a block that yields no definition gives none.
Status MsDimensionExport::exportArrowBlock(KyDbObjectId block, std::uint8_t slot, std::uint8_t& terminator) {
  if (block.isNull()) return Status::Ok;
  MsArrowheadCell cell;
  if (Status status = exportArrowhead(block, m_file, cell); failed(status)) return status;
  terminator = cell.definition ? slot : terminator::kNone;
  if (!cell.definition) return Status::Ok;
  // Worked out from the height, not from the width itself, so a second call for the same block
  // doesn't shrink it twice: a size of 6 has the height 2, and a fitted width of 0.5 gives 3 each
  // time.
  if (cell.fittedWidth) m_style.terminatorWidth = 3.0 * m_style.terminatorHeight * *cell.fittedWidth;
  m_style.terminatorSlots[slot - 1u] = {.type = dimterminator::kKindCell, .cellName = cell.definition->getName()};
  m_element.m_dependencies.setDimCellRoot(cell.definition->getElementId(), slot);
  return writeOnce(*cell.definition);
}

Status MsDimensionExport::findArrowCell(KyDbObjectId block, MsSharedCellDef*& cell) {
  if (Status status = exportArrowheadAsItIs(block, m_file, cell); failed(status)) return status;
  return cell ? writeOnce(*cell) : Status::Ok;
}

// An element id of 0 marks a cell that is still to be written, so a cell shared by several arrows
// isn't added again.
Status MsDimensionExport::writeOnce(MsSharedCellDef& cell) {
  return cell.getDgnElementId() == 0 ? m_file.getDictionary().addToDictionaryModel(cell) : Status::Ok;
}

// Needs the text sizes in the style and, for lengths, the factor that exportUnitSettings stores,
// so it has to run after them.
void MsDimensionExport::exportTolerance(const KyDbDimension& dimension) {
  const DimTolerance mode = findToleranceMode(dimension);
  if (mode == DimTolerance::None) return;
  const MsModelSettingsBase* model = m_file.getActiveModel() ? m_file.getActiveModel()->getSettings() : nullptr;
  // Tolerances of an angle need the model's scale for degrees; without a model they are converted
  // like lengths.
  const bool isAngle = model && m_style.measuresAngle && dimkind::isAngular(m_record.kind);
  const double unit = isAngle ? uorsPerDegree(*model) : convertLengthDwg2Dgn(m_unitFactor);
  const double factor = dimension.dimtfac();
  m_style.showsLimits = mode == DimTolerance::Limits;
  m_style.tolerance = DimToleranceBlock{.areTwoValues = mode != DimTolerance::Symmetric,
                                        .textSize = factor * m_style.textHeight,
                                        .lower = dimension.dimtm() * unit,
                                        .upper = dimension.dimtp() * unit,
                                        .inlineMargin = factor * m_style.inlineMargin,
                                        .lift = factor * m_style.textLift};
  // Deviations stand one above the other through the stacked format. Real fractions use the same
  // field, so a value that shows them keeps its format.
  if (mode == DimTolerance::Deviations && !showsFractions(dimension)) {
    m_style.fractionFormat = dimfraction::kStacked;
    m_style.fractionAlignment = static_cast<std::uint8_t>(dimension.dimtolj() & 3);
  }
}

void MsDimensionExport::exportTextMovement(const KyDbDimension& dimension) {
  if (dimension.dimtmove() == 0) return;
  const bool hasLeader = dimension.dimtmove() == 1;
  m_style.ballChainBlock = DimBallChainBlock{.chainType = hasLeader, .hasElbow = hasLeader};
}

// What the host drew by block would take the symbology of the element.
void MsDimensionExport::giveEntitySymbology(MsGrElement& part) const {
  for (std::size_t i = 0; i < part.getChildCount(); ++i) {
    MsGrElement* child = MsGrElement::cast(part.getChild(i));
    if (!child) continue;
    // A by-cell value is replaced where the element differs from the entity; where they agree, it
    // already gives the right look.
    if (child->getColor() == kDgnByCell && m_element.getColor() != m_entity.color) child->setColor(m_entity.color);
    if (child->getWeight() == kDgnByCell && m_element.getWeight() != m_entity.weight) child->setWeight(m_entity.weight);
    if (child->getLineStyle() == v8::kStyleByCell && m_element.getLineStyle() != m_entity.lineStyle)
      child->setLineStyle(m_entity.lineStyle);
    giveEntitySymbology(*child);
  }
}

Status MsDimensionExport::exportProxyCell(const KyDbDimension& dimension) {
  // The translation is taken out before the test, because a mere shift can be shown: it goes into
  // the position below.
  if (!KyGeMatrix3d(m_moved).setTranslationPart({}).isIdentity()) return Status::Ok;  // a cell can't show it turned
  // A cell found for the block is used as it is; symbology, level and writing concern a new one.
  MsSharedCellDef* cell = findSharedCellDefOfBlock(dimension.block(), m_file);
  if (!cell) {
    const Status made = exportBlockIdAsSharedCellDef(dimension.block(), cell);
    if (failed(made)) return made == Status::Incomplete ? Status::Ok : made;  // an empty block needs no proxy
    giveEntitySymbology(*cell);
    std::uint64_t levelId = 0;
    if (m_file.findElementIdForDwgId(m_file.getLayerZeroId(), levelId)) {
      if (const auto* level = dynamic_cast<MsLevel*>(m_file.findElement(levelId)))
        cell->setLevelId(level->getLevelId());
    }
    if (Status status = m_file.getDictionary().addToDictionaryModel(*cell); failed(status)) return status;
  }
  const KyGePoint3d position = KyGePoint3d(dimension.blockPosition()).transformBy(m_moved);
  m_record.proxyCell = {cell->getElementId(), convertPointDwg2Dgn(position, GlobalOrigin::Add),
                        KyGeMatrix3d::planeToWorld(dimension.normal())};
  m_element.m_dependencies.setDimCellRoot(cell->getElementId(), MsAttrDependencyMgr::kProxyCell);
  return Status::Ok;
}
