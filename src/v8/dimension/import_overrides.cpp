// How a host dimension looks: extension lines, the text and what stands around it, arrowheads.
#include "v8/dimension/dimension_import.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/dimstyle/dim_values.h"
#include "v8/dimstyle/terminator_blocks.h"
#include "v8/tables/line_style.h"
#include "v8/text/text_style.h"

namespace {

KyString surround(const DimAffixBlock& affixes, const KyString& text) {
  return textOf(affixes.prefix) + text + textOf(affixes.suffix);
}

// As it stands behind a length. The host puts the marks of feet and inches there itself.
KyString labelOf(const DimUnitBlock& units, DimValueFormat format, int hostFormat) {
  if (dimunits::isFeetAndInches(hostFormat)) return {};
  if (format == DimValueFormat::MasterLabel) return units.master.label;
  return format == DimValueFormat::SubLabel ? units.sub.label : KyString();
}

}  // namespace

void MsDimensionImport::applyDimensionOverrides(KyDbDimension& dimension, const Segment& segment) const {
  // A colour, linetype or arrowhead that cannot be had is no reason to show another value.
  (void)applyDimensionLineOverrides(dimension);
  (void)applyExtensionLineOverrides(dimension);
  (void)applyTextOverrides(dimension);
  const double toleranceFactor = applyUnitOverrides(dimension);
  applyAffixes(dimension);
  (void)applyTerminatorOverrides(dimension, segment);
  applyToleranceOverrides(dimension, toleranceFactor);
  followStyle(dimension);
}

double MsDimensionImport::getDivisor() const {
  const double scale = std::abs(m_style.getDimensionScale());
  return scale < kTiny ? 1.0 : scale;
}

double MsDimensionImport::toHostSize(double length) const {
  return std::abs(convertLengthDgn2Dwg(length)) / getDivisor();
}

// The entity has the symbology of the element, which is that of the dimension line: a style of its own mind must not
// hold over it. A text of another weight leaves the entity to that one.
Status MsDimensionImport::applyDimensionLineOverrides(KyDbDimension& dimension) const {
  KyCmColor color;
  KyDbObjectId linetype;
  if (Status status = convertColorDgn2Dwg(m_element.getColor(), color); failed(status)) return status;
  if (Status status = getDwgLinetypeId(static_cast<std::uint32_t>(m_element.getLineStyle()), linetype); failed(status))
    return status;
  const auto weight = static_cast<std::int16_t>(convertLineWeightDgn2Dwg(m_element.getWeight()));
  const bool hasTextWeight = m_style.hasTextWeight && m_style.textWeight != kDgnByCell;
  if (hasTextWeight) {
    const auto ofText = static_cast<std::int16_t>(convertLineWeightDgn2Dwg(m_style.textWeight));
    if (Status status = dimension.setLineWeight(ofText); failed(status)) return status;
  }
  if (!dimension.dimclrd().isByBlock() && dimension.dimclrd() != color) dimension.setDimclrd(color);
  const bool isOfEntity = dimension.dimlwd() == lineweight::kByBlock && !hasTextWeight;
  if (!isOfEntity && dimension.dimlwd() != weight) dimension.setDimlwd(weight);
  return goesByEntity(dimension.dimltype()) || dimension.dimltype() == linetype ? Status::Ok
                                                                                : dimension.setDimltype(linetype);
}

bool MsDimensionImport::goesByEntity(KyDbObjectId linetype) const {
  return linetype.isNull() || linetype == m_file.getByBlockLinetypeId();
}

bool MsDimensionImport::hasOwnExtensionLooks(const KyDbDimension& dimension) const {
  std::uint32_t point = 0;
  return m_file.findDimensionSegmentByObject(&dimension, point) && point < m_points.size() &&
         m_points[point].usesAltSymbology;
}

bool MsDimensionImport::hasPartInColorOfBlock(const KyDbDimension& dimension) const {
  const bool isTextOfBlock = m_style.hasTextColor && m_style.textColor == kDgnByCell;
  return isTextOfBlock || (m_style.extLineColor == kDgnByCell && hasOwnExtensionLooks(dimension));
}

// A part that looks like the block around goes by the entity, which then has to do so too, beside a line of its own.
void MsDimensionImport::leaveLooksToBlock(KyDbDimension& dimension) const {
  const bool hasOwn = hasOwnExtensionLooks(dimension);
  if (hasPartInColorOfBlock(dimension)) {
    if (dimension.dimclrd().isByBlock() && !dimension.color().isByBlock()) dimension.setDimclrd(dimension.color());
    (void)dimension.setColorIndex(0);  // here and below: each can be by block
  }
  if (hasOwn && m_style.extLineWeight == kDgnByCell) {
    if (dimension.dimlwd() == lineweight::kByBlock) dimension.setDimlwd(dimension.lineWeight());
    (void)dimension.setLineWeight(lineweight::kByBlock);
  }
  if (hasOwn && m_style.extLineStyle == v8::kStyleByCell) {
    if (goesByEntity(dimension.dimltype())) dimension.setDimltype(dimension.linetype());
    (void)dimension.setLinetype(m_file.getByBlockLinetypeId());
  }
}

Status MsDimensionImport::applyExtensionLineOverrides(KyDbDimension& dimension) const {
  const bool isRound = dimkind::isRound(m_record.kind);
  dimension.setDimtofl(isRound ? m_style.terminators.outer != terminator::kNone : m_style.joinsWhenTextOutside);
  dimension.setDimexe(toHostSize(m_style.extensionBeyond));
  applyExtensionOffset(dimension, std::copysign(toHostSize(m_style.extensionOffset), m_style.extensionOffset),
                       toHostSize(m_style.textHeight));

  if (!hasOwnExtensionLooks(dimension)) return Status::Ok;
  KyDbObjectId linetype;
  KyCmColor color;
  if (Status status = getDwgLinetypeId(static_cast<std::uint32_t>(m_style.extLineStyle), linetype); failed(status)) {
    return status;
  }
  if (Status status = convertColorDgn2Dwg(m_style.extLineColor, color); failed(status)) return status;
  dimension.setDimltex1(linetype);
  dimension.setDimltex2(linetype);
  dimension.setDimlwe(static_cast<std::int16_t>(convertLineWeightDgn2Dwg(m_style.extLineWeight)));
  return dimension.setDimclre(color);
}

Status MsDimensionImport::applyTextOverrides(KyDbDimension& dimension) const {
  if (const double height = toHostSize(m_style.textHeight); height >= kTiny) dimension.setDimtxt(height);
  dimension.setFitOption(3);  // whatever fits best moves
  const std::uint8_t above = m_style.options().textAboveCode;
  if (m_style.isTextInline || above <= 2) dimension.setDimtad(m_style.isTextInline ? 0 : above == 1 ? 2 : 1);
  const double gap = toHostSize(m_style.isTextInline ? m_style.inlineMargin : m_style.textLift);
  dimension.setDimgap(m_style.isTextFramed() ? -gap : gap);
  dimension.setDimtih(m_style.isTextHorizontal);
  dimension.setDimtoh(m_style.isTextHorizontal);
  if (auto* arc = KyDbArcDimension::cast(&dimension)) arc->setArcSymbol(m_style.hasArcSymbol ? 1 : 2);
  const int movement = !m_style.ballChainBlock ? 0 : m_style.ballChainBlock->chainType ? 1 : 2;
  if (movement != dimension.dimtmove()) dimension.setDimtmove(movement);

  if (m_style.hasTextColor) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(m_style.textColor, color); failed(status)) return status;
    dimension.setDimclrt(color);
  }
  return applyTextStyle(dimension);
}

// An element whose letters are others than those of its style goes by its own.
Status MsDimensionImport::applyTextStyle(KyDbDimension& dimension) const {
  MsDimStyleHeader* styles = m_file.getDimStyleHeader();
  if (!styles) return Status::MissingObject;
  const MsDimStyle* entry = styles->getTable().findByElementId(m_record.dimStyleId);
  const MsTextStyles* textStyles = m_file.getTextStyleHeader();
  const MsTextStyle* own = textStyles ? textStyles->findByElementId(m_record.textStyleId) : nullptr;
  if (own && own->getFontNumber() == m_style.textFont && hasLettersOf(*own, m_style.textHeight, m_style.textWidth)) {
    KyDbObjectId id;
    const bool isOther = m_file.findDwgIdForElement(own->getElementId(), id) && id != dimension.dimtxsty();
    return isOther ? dimension.setDimtxsty(id) : Status::Ok;
  }
  const MsTextStyle* ofStyle = entry && textStyles ? textStyles->findByStyleNumber(entry->textStyleNumber) : nullptr;
  const bool isFirst = !entry || entry->styleNumber == 1;
  if (!isFirst && (!ofStyle || entry->textFontOverride || m_style.textFont == 0)) return Status::Ok;
  if (ofStyle && ofStyle->getFontNumber() == m_style.textFont) return Status::Ok;
  KyDbObjectId style;
  if (Status status = dimensionTextStyleForFont(m_style.textFont, style); failed(status)) return status;
  return style.isNull() ? Status::Ok : dimension.setDimtxsty(style);
}

// Around the value, from the inside outwards. A text of the element's own stands around all of it.
void MsDimensionImport::applyAffixes(KyDbDimension& dimension) const {
  const bool hasSignInText = dimkind::isDiameterLinear(m_record.kind);
  const KyString prefix = hasSignInText ? L"" : dimSymbolText(m_style.prefixSign);
  const DimAffixBlock& inner = m_style.hasSecondaryUnits ? m_style.upperAffixes : m_style.mainAffixes;
  const bool isAngle = KyDb3PointAngularDimension::cast(&dimension);
  const KyString label =
      isAngle ? KyString() : labelOf(m_style.primaryUnits, m_style.primaryFormat, dimension.dimlunit());
  const KyString value = prefix + surround(inner, L"<>" + label) + dimSymbolText(m_style.suffixSign);
  if (m_style.hasSecondaryUnits && isAngle) {  // it shows one value all the same
    dimension.setDimpost(value);
  } else if (m_style.hasSecondaryUnits) {
    // The secondary value goes below the line, unless the text has its own place for it.
    dimension.setDimpost(dimension.textOverride().contains(L"[]") ? value : value + L"\\X");
    const DimUnitBlock& units = m_style.secondaryUnits ? *m_style.secondaryUnits : m_style.primaryUnits;
    const KyString secondaryLabel = labelOf(units, m_style.secondaryFormat, dimension.dimaltu());
    dimension.setDimapost(surround(m_style.lowerAffixes, L"[]" + secondaryLabel));
  } else {
    dimension.setDimpost(surround(m_style.symbolCharacters, value));
  }
}

// The filled arrow is set too, since the host's style may have another.
DimArrowhead MsDimensionImport::usualArrowhead(std::uint8_t terminator) const {
  const bool isFilled = terminator == terminator::kArrow && m_style.arrowheadForm == terminator::kFilled;
  return {.name = isFilled ? L"" : arrowheadName(terminator, m_style.arrowheadForm)};
}

DimArrowhead MsDimensionImport::findArrowhead(std::uint8_t terminator) const {
  const bool hasSlot = terminator >= terminator::kArrow && terminator <= terminator::kDot;
  return hasSlot ? m_terminatorCells[terminator - 1u].value_or(usualArrowhead(terminator)) : usualArrowhead(terminator);
}

Status MsDimensionImport::applyTerminatorOverrides(KyDbDimension& dimension, const Segment& segment) const {
  dimension.setDimasz(toHostSize(3.0 * m_style.terminatorHeight));
  applyArrowOrientation(dimension, m_style.arrowOrientation);
  if (dimkind::isRound(m_record.kind))
    dimension.setDimcen(m_style.hasCentreMark ? convertLengthDgn2Dwg(m_style.centreSize) : 0.0);
  if (m_style.hasCentreMark) dimension.setDimtofl(false);

  if (m_record.kind == dimkind::kOrdinate) return Status::Ok;  // whose leader has no arrowhead
  const auto [first, second] = chooseTerminators(m_style.terminators, m_record.kind, m_style.isStacked, segment.place);
  return setArrowheads(dimension, findArrowhead(first), findArrowhead(second));
}
