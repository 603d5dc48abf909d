// How a host dimension looks: lines, colours, place of the text, arrowheads. Its settings take any value, so that their
// setters cannot fail; only an arrowhead that is set by name can.
#include "core/values/units.h"
#include "v7/annotation/dimension_import.h"
#include "v7/geometry/line_style_converter.h"

namespace {

constexpr double kTiny = 1e-7;

enum Terminator : std::uint8_t { kNone = 0, kArrow = 1, kStroke = 2, kOrigin = 3, kDot = 4 };

}  // namespace

Status MsV7DimensionImport::applyStyle(KyDbDimension& dimension, const Segment& segment) {
  if (Status status = applyLinesAndColours(dimension); failed(status)) return status;
  if (Status status = applyTextStyle(dimension); failed(status)) return status;
  applySymbols(dimension);
  applyUnits(dimension, segment.isAngle);
  applyTolerance(dimension);
  return applyTerminators(dimension, segment);
}

double MsV7DimensionImport::getDivisor() const {
  const double scale = std::abs(m_record.scale);
  return scale < kTiny ? 1.0 : scale;
}

double MsV7DimensionImport::toHostSize(double length) const { return convertLengthDgn2Dwg(length / getDivisor()); }

void MsV7DimensionImport::applyJustification(KyDbDimension& dimension, MsV7DimPoint::Text text) {
  constexpr int kJustifications[] = {0, 1, 0, 2};  // centred, beside the first, beside the second extension line
  if (text != MsV7DimPoint::Text::Free) (void)dimension.setDimjust(kJustifications[static_cast<int>(text)]);
}

Status MsV7DimensionImport::applyLinesAndColours(KyDbDimension& dimension) {
  const bool isRound = v7::dimension::isRound(m_record.kind);
  KyDbObjectId linetype;
  KyDbObjectId extensionLinetype;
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
  dimension.setDimtofl(isRound ? m_record.terminators[0] != kNone : m_record.forcesDimensionLine);
  dimension.setDimexe(std::abs(toHostSize(m_record.extensionBeyond)));
  if (m_record.extensionOffset < 0.0) {
    dimension.setDimfxlenOn(true);
    dimension.setDimfxlen(std::abs(toHostSize(m_record.extensionOffset)));
  } else {
    dimension.setDimexo(toHostSize(m_record.extensionOffset));
  }
  dimension.setDimltype(linetype);
  dimension.setDimltex1(extensionLinetype);
  dimension.setDimltex2(extensionLinetype);
  dimension.setDimlwd(weightOf(m_element.getWeight()));
  dimension.setDimlwe(weightOf(m_record.extensionWeight));
  dimension.setDimclrd(color);
  dimension.setDimclre(extensionColor);
  return Status::Ok;
}

Status MsV7DimensionImport::applyTextStyle(KyDbDimension& dimension) {
  using TextPlace = MsV7DimRecord::TextPlace;
  KyDbObjectId style;
  if (Status status = m_file->createTextStyleForFont(m_record.font, false, style); failed(status)) return status;
  KyCmColor color;
  const std::uint8_t colorNumber = m_record.hasTextColor ? m_record.textColor : m_element.getColor();
  if (Status status = convertColorDgn2Dwg(colorNumber, color); failed(status)) return status;

  if (!style.isNull()) dimension.setDimtxsty(style);
  dimension.setDimclrt(color);

  const bool hasWidth = std::abs(m_record.textWidth) >= kTiny;
  const double height = std::abs(toHostSize(m_record.textHeight)) * (hasWidth ? 1.0 : 1e-7);
  if (height >= kTiny) {
    dimension.setDimtxt(height);
    if (!hasWidth) dimension.setDimtmove(0);
  }
  const double gap = std::abs(toHostSize(m_record.textGap));
  const bool isFramed = m_record.textFrame == 1 || m_record.textFrame == 2;
  dimension.setDimgap(isFramed ? -gap : gap);

  const bool isInline = m_record.textPlace == TextPlace::Inline;
  if (isInline || m_record.textPlace == TextPlace::Above) dimension.setDimtad(isInline ? 0 : 1);
  if (m_record.textPlace == TextPlace::Horizontal) dimension.setTextRotation(0.0);
  dimension.setDimtih(isInline);
  dimension.setDimtoh(isInline);
  dimension.setFitOption(3);  // whatever fits best moves
  if (auto* arc = KyDbArcDimension::cast(&dimension)) arc->setArcSymbol(m_record.hasArcSymbolAbove ? 1 : 2);
  return Status::Ok;
}

// Which terminator the two ends have. In a chain two dimensions share an end, and only one of them draws it.
std::pair<std::uint8_t, std::uint8_t> MsV7DimensionImport::chooseTerminators(const Segment& segment) const {
  const auto& [outer, first, second, joint] = m_record.terminators;
  const auto orFirst = [first = first](std::uint8_t terminator) { return terminator ? terminator : first; };
  if (v7::dimension::isLinear(m_record.kind)) {
    const bool beginsElement = segment.place == Place::Alone || segment.place == Place::First;
    if (m_record.isStacked) return {beginsElement ? orFirst(outer) : first, second};
    switch (segment.place) {
      case Place::Alone:
        return {orFirst(outer), second};
      case Place::First:
        return {orFirst(outer), joint ? std::uint8_t{kNone} : second};
      case Place::Middle:
        return joint ? std::pair{joint, std::uint8_t{kNone}} : std::pair{first, second};
      case Place::Last:
        return {orFirst(joint), second};
    }
  }
  if (m_record.kind == 7 || m_record.kind == 8) {
    if (!m_record.isStacked && segment.place == Place::First) return {joint, second};
    if (m_record.isStacked || segment.place != Place::Middle) return {kArrow, kArrow};
  }
  return {first, second};
}

// A block name, or the block itself where a cell of the design stands for the arrowhead. Neither: it stays as it is.
MsV7DimensionImport::Arrowhead MsV7DimensionImport::findArrowhead(std::uint8_t terminator) const {
  if (terminator == kNone) return {.name = L"_NONE"};
  if (terminator > kDot) return {};
  if (const auto& terminators = m_element.blocks().terminators) {
    const MsV7DimTerminators::Terminator& own = terminators->items[terminator - 1u];
    if (own.kind == MsV7DimTerminators::Kind::Cell) {
      Arrowhead cell;
      (void)m_file->getSharedCellBlockId(own.cell, cell.block);  // null when the design has no such cell
      return cell;
    }
  }
  switch (terminator) {
    case kArrow:
      return {.name = m_record.arrowheadForm == 0 ? L"_OPEN30" : m_record.arrowheadForm == 1 ? L"_CLOSED" : nullptr};
    case kStroke:
      return {.name = L"_OBLIQUE"};
    case kOrigin:
      return {.name = L"ORIGIN"};
    default:
      return {.name = m_record.arrowheadForm == 2 ? L"_DOTSMALL" : L"_SMALL"};
  }
}

Status MsV7DimensionImport::applyTerminators(KyDbDimension& dimension, const Segment& segment) {
  dimension.setDimasz(std::abs(toHostSize(3.0 * m_record.terminatorSize)));
  if (m_record.arrowOrientation == 1 || m_record.arrowOrientation == 3) {
    dimension.setArrowFlip1(true);
    dimension.setArrowFlip2(true);
  } else if (m_record.arrowOrientation == 2) {
    dimension.setDimtix(true);
  }

  auto [first, second] = chooseTerminators(segment);
  if (segment.isExchanged) std::swap(first, second);
  dimension.setDimsah(true);
  const Arrowhead firstHead = findArrowhead(first);
  if (!firstHead.block.isNull()) dimension.setDimblk1(firstHead.block);
  if (firstHead.name) {
    if (Status status = dimension.setDimblk1(firstHead.name); failed(status)) return status;
  }
  const Arrowhead secondHead = findArrowhead(second);
  if (!secondHead.block.isNull()) dimension.setDimblk2(secondHead.block);
  if (secondHead.name) {
    if (Status status = dimension.setDimblk2(secondHead.name); failed(status)) return status;
  }

  dimension.setDimcen(m_record.hasCentreMark ? std::abs(toHostSize(m_record.centreMarkSize)) : 0.0);
  // A forced line through the circle would take the place of the mark.
  if (m_record.hasCentreMark && v7::dimension::measuresCircle(m_record.kind)) dimension.setDimtofl(false);
  return Status::Ok;
}
