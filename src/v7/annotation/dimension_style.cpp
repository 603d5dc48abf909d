// How a host dimension looks: lines, colours, place of the text, arrowheads. Its settings take any value, so that their
// setters cannot fail; only an arrowhead that is set by name can.
#include "common/dimensions/dimension_geometry.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "v7/annotation/dimension_import.h"
#include "v7/cells/shared_cell.h"
#include "v7/geometry/line_style_converter.h"

// Expects applyDimensionText to have run: applySymbols takes the text override apart, and
// applyUnits asks whether alternate units are on. The order in here matters too, since
// applyTerminators may take back the inner dimension line that applyLinesAndColours has set.
Status MsV7DimensionImport::applyDimensionStyle(KyDbDimension& dimension, const Segment& segment) {
  if (Status status = applyLinesAndColours(dimension); failed(status)) return status;
  if (Status status = applyTextAndSymbols(dimension); failed(status)) return status;
  applyUnits(dimension, segment.isAngle);
  applyTolerance(dimension);
  return applyTerminators(dimension, segment);
}

// The scale as a divisor: without its sign, and 1 where it is practically zero, so that callers
// can divide by it unchecked.
double MsV7DimensionImport::getDivisor() const {
  const double scale = std::abs(m_record.scale);
  return scale < kTiny ? 1.0 : scale;
}

// The host multiplies its sizes by the overall scale, which applyUnits and createNote set to the
// same divisor. Dividing here keeps the drawn size: 6 at scale 2 is stored as 3.
double MsV7DimensionImport::toHostSize(double length) const { return convertLengthDgn2Dwg(length / getDivisor()); }

Status MsV7DimensionImport::applyLinesAndColours(KyDbDimension& dimension) {
  const bool isRound = dimkind::isRound(m_record.kind);
  KyDbObjectId linetype;
  KyDbObjectId extensionLinetype;
  // Linetypes and colours are all looked up before the first setter, so a failure leaves the
  // dimension's lines unchanged.
  if (Status status = MsV7LineStyleConverter::getLinetypeId(m_element.getLineStyle(), linetype); failed(status)) {
    return status;
  }
  if (Status status = MsV7LineStyleConverter::getLinetypeId(m_record.extensionStyle, extensionLinetype);
      failed(status)) {
    return status;
  }
  KyCmColor color;
  KyCmColor extensionColor;
  if (Status status = convertColorDgn2Dwg(m_element.getColor(), color); failed(status)) return status;
  if (Status status = convertColorDgn2Dwg(m_record.extensionColor, extensionColor); failed(status)) return status;
  const auto weightOf = [](std::uint8_t weight) { return static_cast<std::int16_t>(convertLineWeightDgn2Dwg(weight)); };
  // Round dimensions draw the line inside the circle only if their first terminator exists; the
  // others follow their own flag.
  dimension.setDimtofl(isRound ? m_record.terminators[0] != terminator::kNone : m_record.forcesDimensionLine);
  dimension.setDimexe(std::abs(toHostSize(m_record.extensionBeyond)));
  applyExtensionOffset(dimension, toHostSize(m_record.extensionOffset), std::abs(toHostSize(m_record.textHeight)));
  dimension.setDimltype(linetype);
  dimension.setDimltex1(extensionLinetype);
  dimension.setDimltex2(extensionLinetype);
  dimension.setDimlwd(weightOf(m_element.getWeight()));
  dimension.setDimlwe(weightOf(m_record.extensionWeight));
  dimension.setDimclrd(color);
  dimension.setDimclre(extensionColor);
  return Status::Ok;
}

Status MsV7DimensionImport::applyTextAndSymbols(KyDbDimension& dimension) {
  using TextPlace = MsV7DimRecord::TextPlace;
  KyDbObjectId style;
  if (Status status = m_file->createTextStyleForFont(m_record.font, false, style); failed(status)) return status;
  KyCmColor color;
  // Text without a colour of its own takes that of the element.
  const std::uint8_t colorNumber = m_record.hasTextColor ? m_record.textColor : m_element.getColor();
  if (Status status = convertColorDgn2Dwg(colorNumber, color); failed(status)) return status;

  // Without a style for the font, the text style from the dimension style stays in force.
  if (!style.isNull()) dimension.setDimtxsty(style);
  dimension.setDimclrt(color);

  const bool hasWidth = std::abs(m_record.textWidth) >= kTiny;
  // Text without width keeps only a kTiny share of its height, which makes it practically
  // invisible. The test below then passes just for heights from about 1 up: 2.5 is set, 0.5 is
  // not.
  const double height = std::abs(toHostSize(m_record.textHeight)) * (hasWidth ? 1.0 : kTiny);
  if (height >= kTiny) {
    dimension.setDimtxt(height);
    if (!hasWidth) dimension.setDimtmove(0);
  }
  const double gap = std::abs(toHostSize(m_record.textGap));
  // The host reads a negative gap as a request for a frame around the text, with the amount still
  // the distance.
  dimension.setDimgap(m_record.isTextFramed() ? -gap : gap);

  const bool isInline = m_record.textPlace == TextPlace::Inline;
  if (isInline || m_record.textPlace == TextPlace::Above) dimension.setDimtad(isInline ? 0 : 1);
  // Replaces the rotation that createLinearSegment has set before it applies the style.
  if (m_record.textPlace == TextPlace::Horizontal) dimension.setTextRotation(0.0);
  // For inline text both flags are on and hold it horizontal inside and outside the extension
  // lines; otherwise it follows the dimension line.
  dimension.setDimtih(isInline);
  dimension.setDimtoh(isInline);
  dimension.setFitOption(3);  // whatever fits best moves
  // The cast gives null for all but arc length dimensions, the only ones with this symbol. 1 puts
  // it above the text, 2 leaves it out.
  if (auto* arc = KyDbArcDimension::cast(&dimension)) arc->setArcSymbol(m_record.hasArcSymbolAbove ? 1 : 2);
  applySymbols(dimension);
  return Status::Ok;
}

// A cell of the design can stand for the terminator.
DimArrowhead MsV7DimensionImport::findArrowhead(std::uint8_t terminator) const {
  const auto& own = m_element.blocks().terminators;
  // Terminators are counted from 1 but stored from index 0. The range has to be checked before the
  // lookup below, as 0 would wrap round to a huge index.
  const bool canBeCell = own && terminator >= terminator::kArrow && terminator <= terminator::kDot;
  if (!canBeCell || own->items[terminator - 1u].kind != MsV7DimTerminatorBlock::Kind::Cell) {
    return {.name = arrowheadName(terminator, m_record.arrowheadForm)};
  }
  DimArrowhead cell;
  // The definition may be missing or nested too deeply to fit; the arrowhead then goes back with
  // neither block nor name.
  MsV7SharedCellDef* definition = m_file->findSharedCellDef(own->items[terminator - 1u].cell);
  if (definition && definition->nesting().fits()) {  // without a block the arrowhead stays as it is
    (void)definition->findOrMakeBlock(*m_file, 0, cell.block);
  }
  return cell;
}

// Picks both arrowheads from the record's codes by the kind of dimension, stacking and the place
// in the chain, and then settles the centre mark.
Status MsV7DimensionImport::applyTerminators(KyDbDimension& dimension, const Segment& segment) {
  dimension.setDimasz(std::abs(toHostSize(3.0 * m_record.terminatorSize)));
  applyArrowOrientation(dimension, m_record.arrowOrientation);
  const auto& codes = m_record.terminators;
  auto [first, second] =
      chooseTerminators({codes[0], codes[1], codes[2], codes[3]}, m_record.kind, m_record.isStacked, segment.place);
  // createLinear has handed over the points of such a segment in reverse, so the arrowheads change
  // places to stay with their points.
  if (segment.isExchanged) std::swap(first, second);
  if (Status status = setArrowheads(dimension, findArrowhead(first), findArrowhead(second)); failed(status))
    return status;

  // The host would take a negative size as a wish for centre lines, so the sign is dropped. Zero
  // draws no mark.
  dimension.setDimcen(m_record.hasCentreMark ? std::abs(toHostSize(m_record.centreMarkSize)) : 0.0);
  // Overrides what applyLinesAndColours has chosen, so it must run after it.
  if (m_record.hasCentreMark) dimension.setDimtofl(false);
  return Status::Ok;
}
