/*
 * Turns a host dimension or leader into the record of a dimension element. fromDwgCopy picks the
 * builder; for a dimension this looks up the style, builds the geometry, lets the base class take
 * the general properties and then copies the settings one theme at a time. The themes share state,
 * so their order counts: the scale enters later sizes, and the line settings save the entity's own
 * symbology before the element gets that of its dimension line, which the text settings then
 * compare. Text beyond the bare value becomes a text node that the element keeps for writing.
 */
#include "v8/dimension/dimension_export.h"

#include "core/session/losses.h"
#include "core/values/colors.h"
#include "platform/host/annotation/db_field.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_tables.h"

#include "text/text_conversion.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/dimstyle/dim_values.h"
#include "v8/dimstyle/lost_settings.h"
#include "v8/text/style_conversion.h"
#include "v8/text/text_node.h"

namespace {

// By block is what the element has.
Status takeColor(const KyCmColor& color, std::uint32_t ofElement, std::uint32_t& taken) {
  // The fallback is the colour of the host entity as saved in m_entity, not what the element has
  // by the time of the call.
  if (Status status = convertColorDwg2Dgn(color, taken); failed(status)) return status;
  if (taken == kDgnByCell) taken = ofElement;
  return Status::Ok;
}

Status takeWeight(std::int16_t weight, std::uint32_t ofElement, std::uint32_t& taken) {
  if (Status status = convertLineWeightDwg2Dgn(weight, taken); failed(status)) return status;
  if (taken == kDgnByCell) taken = ofElement;
  return Status::Ok;
}

// So is a linetype that was not exported.
std::int32_t lineStyleOf(KyDbObjectId linetype, std::int32_t ofElement) {
  std::int32_t style = 0;
  // A null id, a failed lookup and a by-cell style all end at the element's own style.
  const bool isKnown = !linetype.isNull() && succeeded(MsDimStyle::lineStyleForLinetype(linetype, style));
  return isKnown && style != v8::kStyleByCell ? style : ofElement;
}

// The contents of a paragraph text that shows the same, with "*" for the value.
KyString toDesignText(const KyString& hostText) {
  KyString text = hostText;
  // Stars typed as text must be protected before the value mark becomes a star, or the two could
  // not be told apart. If that fails, the loss is recorded and the text goes on.
  if (!keepStarsFromValue(text)) recordLoss(MsLoss::DimensionStar, hostText);
  text = valueMarkToStar(text);
  text.replace(L"%%C", L"%%c");
  text.replace(L"%%P", L"%%p");
  text.replace(L"%%D", L"%%d");
  // Doubles the backslash, so that the paragraph shows the code as letters instead of obeying it.
  // unescapeDimensionText takes one away again on the way back.
  text.replace(L"\\X", L"\\\\X");
  return text;
}

// A field that can be opened goes before the override: its code is used without the enclosing
// marks. If nothing is left of it, the override counts after all.
KyString ownTextOf(const KyDbDimension& dimension) {
  const KyDbOpened<KyDbField> field = openTextField(dimension);
  if (!field) return dimension.textOverride();
  KyString text = field->getFieldCode(KyDbField::kValues);
  text.replace(L"%<", L"");
  text.replace(L">%", L"");
  return text.isEmpty() ? dimension.textOverride() : text;
}

// Maps dimfrac 0 to stacked, 2 to unstacked and the rest to diagonal. Only stacked fractions take
// an alignment, with dimtolj held to 0 to 2.
void takeFractionFormat(const KyDbDimension& dimension, DimElementStyle& style) {
  if (!showsFractions(dimension)) return;
  const int format = dimension.dimfrac();
  style.hasUnstackedFractions = format == 2;
  style.fractionFormat = format == 0   ? dimfraction::kStacked
                         : format == 2 ? dimfraction::kOfFont
                                       : dimfraction::kDiagonal;
  if (format == 0) style.fractionAlignment = static_cast<std::uint8_t>(std::clamp(dimension.dimtolj(), 0, 2));
}

}  // namespace

Status MsDimension::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  return entity ? fromDwgCopy(*entity, *entity, {}, handled) : Status::InvalidInput;
}

// Values are read from the copy, but the id that is kept is the original's. The handled flag
// starts as false, so early returns need not set it.
Status MsDimension::fromDwgCopy(const KyDbEntity& copy, const KyDbEntity& original, const KyGeMatrix3d& matrix,
                                bool& handled) {
  handled = false;
  const KyDbDimension* dimension = KyDbDimension::cast(&copy);
  const KyDbLeader* leader = KyDbLeader::cast(&copy);
  if (!dimension && !leader) return Status::InvalidInput;
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  m_source = original.objectId();
  MsDimensionExport builder(*this, *file, matrix);
  return leader ? builder.fromLeader(*leader, handled) : builder.fromDimension(*dimension, handled);
}

Status MsDimensionExport::takeDimStyle(KyDbObjectId style) {
  // A style without a counterpart in the design is no error. One whose id is known but whose
  // element is not a dimension style is.
  if (style.isNull() || !m_file.findElementIdForDwgId(style, m_record.dimStyleId)) return Status::Ok;
  return dynamic_cast<MsDimStyle*>(m_file.findElement(m_record.dimStyleId)) ? Status::Ok : Status::MissingObject;
}

Status MsDimensionExport::fromDimension(const KyDbDimension& dimension, bool& handled) {
  if (Status status = takeDimStyle(dimension.style()); failed(status)) return status;
  // Returns Ok with handled still false, so the caller learns that the dimension was not taken
  // rather than that it failed.
  if (dimension.block().isNull() || !buildGeometry(dimension)) return Status::Ok;
  // The qualified call is needed: the override in MsDimension would start another export of the
  // same dimension and never end. It also has to come before the settings, which read the
  // symbology it leaves on the element.
  if (Status status = m_element.MsGrElement::fromDwgEntity(&dimension, handled); failed(status)) return status;
  return handled ? fromDwgDimensionSettings(dimension) : Status::Ok;
}

Status MsDimensionExport::fromDwgDimensionSettings(const KyDbDimension& dimension) {
  // First, because toDgnSize multiplies by this scale. Lines must also come before text, which
  // compares the element's symbology with m_entity.
  takeScale(dimension);
  if (Status status = exportLineSettings(dimension); failed(status)) return status;
  if (Status status = exportTextSettings(dimension); failed(status)) return status;
  if (Status status = exportUnitSettings(dimension); failed(status)) return status;
  if (Status status = exportTerminators(dimension); failed(status)) return status;
  exportTolerance(dimension);
  recordLostSettings(dimension);
  exportTextMovement(dimension);
  computeRangeFromDwg(dimension);
  return exportProxyCell(dimension);
}

void MsDimensionExport::takeScale(const KyDbDimSettings& settings) {
  // A scale of 0 leaves m_scale at 1.0, so that sizes do not vanish; -2 counts as 2.
  if (std::abs(settings.dimscale()) < kTiny) return;
  m_scale = std::abs(settings.dimscale());
  m_style.setDimensionScale(m_scale);
}

Status MsDimensionExport::exportLineSettings(const KyDbDimension& dimension) {
  m_style.extensionBeyond = toDgnSize(dimension.dimexe());
  // The sign tells two meanings apart: a positive offset is the gap at the measured point, a
  // negative one the fixed length of the extension line.
  m_style.extensionOffset = dimension.dimfxlenOn() ? -toDgnSize(dimension.dimfxlen()) : toDgnSize(dimension.dimexo());
  m_style.joinsWhenTextOutside = dimension.dimtofl();
  if (!dimension.dimtofl() && std::abs(dimension.dimcen()) > kTiny) {
    m_style.hasCentreMark = dimkind::isRound(m_record.kind);
    // For round kinds the sign of dimcen is kept, since the host uses a negative value for centre
    // lines. Other kinds get the plain size and no mark.
    m_style.centreSize =
        convertLengthDwg2Dgn(m_style.hasCentreMark ? dimension.dimcen() : std::abs(dimension.dimcen()));
  }

  // Must be saved before the setters below. Otherwise parts that are by block would resolve to the
  // looks of the dimension line instead of the entity's.
  m_entity = {m_element.getColor(), m_element.getWeight(), m_element.getLineStyle()};
  std::uint32_t color = 0, weight = 0;
  if (Status status = takeColor(dimension.dimclre(), m_entity.color, m_style.extLineColor); failed(status))
    return status;
  if (Status status = takeWeight(dimension.dimlwe(), m_entity.weight, m_style.extLineWeight); failed(status))
    return status;
  if (Status status = takeColor(dimension.dimclrd(), m_entity.color, color); failed(status)) return status;
  if (Status status = takeWeight(dimension.dimlwd(), m_entity.weight, weight); failed(status)) return status;
  m_style.extLineStyle = lineStyleOf(dimension.dimltex1(), m_entity.lineStyle);
  m_element.setColor(color);
  m_element.setWeight(weight);
  m_element.setLineStyle(lineStyleOf(dimension.dimltype(), m_entity.lineStyle));
  return Status::Ok;
}

Status MsDimensionExport::exportTextSettings(const KyDbDimension& dimension) {
  // Other lengths count in text heights, so there must be one.
  if (const double height = convertLengthDwg2Dgn(drawnTextHeight(dimension)); height >= kTiny) {
    // The width is provisional, for a dimension without a text style. A height near zero leaves
    // both as they were.
    m_style.textHeight = m_style.textWidth = height;
  }
  const bool isOfCircle = KyDbRadialDimension::cast(&dimension) || KyDbDiametricDimension::cast(&dimension);
  // The element has one flag where the host has two, for text outside and inside. Both must be on,
  // except for radii and diameters, where the one for outside is enough.
  m_style.isTextHorizontal = dimension.dimtoh() && (dimension.dimtih() || isOfCircle);
  // The sign of dimgap is no part of the distance. With -0.5 the margin comes from 0.5, and the
  // sign only sets the option below.
  m_style.textLift = m_style.inlineMargin = std::abs(toDgnSize(dimension.dimgap()));
  // Depends on the height set above: a height of 3 gives 7.5. stackStep in the import reads it as
  // the distance between stacked dimensions.
  m_style.stackOffset = 2.5 * m_style.textHeight;
  m_style.isTextInline = dimension.dimtad() == 0;
  m_style.options().textAboveCode = dimension.dimtad() == 2;
  m_style.options().value837 = dimension.dimgap() < 0.0;
  takeFractionFormat(dimension, m_style);
  if (const auto* arc = KyDbArcDimension::cast(&dimension)) m_style.hasArcSymbol = arc->arcSymbol() != 2;

  if (const KyDbObjectId id = textStyleOf(dimension); !id.isNull()) {
    MsDwgStyleRecord textStyle;
    if (Status status = readDwgTextStyle(id, textStyle); failed(status)) return status;
    m_style.textFont = textStyle.font;
    // A height of 3 with a width factor of 0.8 gives a width of 2.4.
    m_style.textWidth = m_style.textHeight * textStyle.widthFactor;
    if (textStyle.dgnStyle) m_record.textStyleId = textStyle.dgnStyle->getElementId();
  }
  const KyDbDimStyleTableRecord* style = kydbPeek<KyDbDimStyleTableRecord>(dimension.style());
  const bool hasStylesColor = !style || style->dimclrt() == dimension.dimclrt();
  // The text can go without its own colour only if it is by block, agrees with the style and the
  // dimension line has the entity's colour. A different line colour now sits on the element, and
  // the text would wrongly follow it.
  m_style.hasTextColor = !dimension.dimclrt().isByBlock() || !hasStylesColor || m_element.getColor() != m_entity.color;
  // The text keeps the entity's weight, so it needs its own as soon as the dimension line's
  // differs.
  m_style.hasTextWeight = m_element.getWeight() != m_entity.weight;
  m_style.textWeight = m_style.hasTextWeight ? m_entity.weight : kDgnByLevel;
  if (Status status = takeColor(dimension.dimclrt(), m_entity.color, m_style.textColor); failed(status)) return status;

  const DimAffixes longAffixes = exportAffixes(dimension);
  KyString text = ownTextOf(dimension);
  if (text.isEmpty()) text = L"<>";
  if (text == L".") text = L" ";  // that shows nothing either, and stays in a design
  // Affixes that did not fit the element go around the value. With an empty text and the suffix "
  // typ." left over, "<>" becomes "<> typ." and is exported as text; with nothing left over it
  // stays "<>" and no node is made.
  text.replace(L"<>", longAffixes.prefix + L"<>" + longAffixes.suffix);
  return text == L"<>" ? Status::Ok : exportTextOverride(text, dimension);
}

// Builds a temporary paragraph with the looks and place of the dimension's text and lets the text
// node convert it. The element gets the node only if it was taken; otherwise it shows the value
// alone.
Status MsDimensionExport::exportTextOverride(const KyString& text, const KyDbDimension& dimension) {
  KyDbMText paragraph;  // plain values: nothing here can fail
  paragraph.setContents(toDesignText(text));
  paragraph.setTextStyle(dimension.dimtxsty());
  paragraph.setTextHeight(drawnTextHeight(dimension));
  paragraph.setColor(dimension.dimclrt());
  paragraph.setNormal(planeNormal(dimension.normal()));
  (void)paragraph.setDirection(readableInPlane(m_record.axisX(), paragraph.normal()));
  // The host gives the middle of the text as its position, so the paragraph has to hang by its
  // middle too.
  paragraph.setAttachment(TextAttachment::MiddleCenter);
  paragraph.setLocation(dimension.textPosition());
  std::unique_ptr<MsTextNode> node = MsTextNode::create(m_element.is3d());
  node->setForOneBlock();
  bool isTaken = false;
  if (Status status = node->fromDwgEntity(&paragraph, isTaken); failed(status)) return status;
  if (isTaken) m_element.m_exportText = std::move(node);
  return Status::Ok;
}

void MsDimensionExport::computeRangeFromDwg(const KyDbDimension& dimension) {
  KyDbExtents extents;
  // Without extents from the host, the range is worked out from the element's own data.
  if (failed(dimension.getGeomExtents(extents))) return m_element.getRange();
  m_element.setRange(MsElementRange::between(convertPointDwg2Dgn(extents.minPoint(), GlobalOrigin::Add),
                                             convertPointDwg2Dgn(extents.maxPoint(), GlobalOrigin::Add)));
}
