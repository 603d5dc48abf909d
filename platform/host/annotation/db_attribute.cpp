/*
 * Gives attributes and their definitions a second form, a paragraph held beside the single-line
 * text. While there is a paragraph, drawing and extents come from it alone, but transforms move
 * both so that the single line is in place when the paragraph is dropped. Copies share the
 * paragraph, so a change builds a new one and swaps the pointer.
 */
#include "platform/host/annotation/db_attribute.h"

#include "platform/host/annotation/inner_text.h"

Status KyDbTaggedText::setMultiLineText(const KyDbMText* text) {
  // The copy is made before the old paragraph is let go, so passing the object's own
  // multiLineText() works.
  m_paragraph = text ? std::make_shared<const KyDbMText>(*text) : nullptr;
  return Status::Ok;
}

Status KyDbTaggedText::transformBy(const KyGeMatrix3d& matrix) {
  if (m_paragraph) {
    auto moved = std::make_shared<KyDbMText>(*m_paragraph);
    // A paragraph that can't be transformed ends the call with both texts as they were.
    if (Status status = moved->transformBy(matrix); failed(status)) return status;
    m_paragraph = std::move(moved);
  }
  return KyDbText::transformBy(matrix);
}

Status KyDbTaggedText::getGeomExtents(KyDbExtents& extents) const {
  return m_paragraph ? m_paragraph->getGeomExtents(extents) : KyDbText::getGeomExtents(extents);
}

bool KyDbTaggedText::worldDraw(KyGiWorldDraw* draw) const {
  return m_paragraph ? m_paragraph->worldDraw(draw) : KyDbText::worldDraw(draw);
}

void KyDbTaggedText::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  visitInnerText(fields, "paragraph", m_paragraph);
}

KyDbAttributeDefinition::KyDbAttributeDefinition(const KyGePoint3d& position, const KyString& text, const KyString& tag,
                                                 const KyString& prompt, KyDbObjectId textStyle)
    : m_prompt(prompt) {
  m_position = position;
  m_textString = text;
  m_tag = tag;
  m_textStyle = textStyle;
}

Status KyDbAttributeDefinition::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  if (!isMultiLine()) return Status::NotApplicable;
  std::vector<std::unique_ptr<KyDbObject>> lines;
  Status status = multiLineText()->explode(lines);
  for (const std::unique_ptr<KyDbObject>& line : lines) {
    // Copying the whole definition keeps tag, prompt and flags for every line; the paragraph is
    // then dropped and the line's text put in. The cast relies on the paragraph exploding into
    // KyDbText objects.
    auto definition = std::make_unique<KyDbAttributeDefinition>(*this);
    definition->setMultiLineText(nullptr);
    definition->copyTextFrom(static_cast<const KyDbText&>(*line));
    parts.push_back(std::move(definition));
  }
  return status;
}

KyDbAttribute::KyDbAttribute(const KyGePoint3d& position, const KyString& text, const KyString& tag,
                             KyDbObjectId textStyle) {
  m_position = position;
  m_textString = text;
  m_tag = tag;
  m_textStyle = textStyle;
}

Status KyDbAttribute::setAttributeFromBlock(const KyDbAttributeDefinition* definition,
                                            const KyGeMatrix3d& blockTransform) {
  if (!definition) return Status::NullObject;
  // The transform is applied to a copy, so the definition in the block stays put, and a failure
  // returns before this attribute has changed.
  KyDbAttributeDefinition placed(*definition);
  if (Status status = placed.transformBy(blockTransform); failed(status)) return status;
  // Saved because copyTextFrom brings the definition's default string along with the text
  // properties.
  KyString value = m_textString;
  copyTextFrom(placed);
  m_textString = value;
  m_tag = placed.tag();
  m_isInvisible = placed.isInvisible();
  m_isConstant = placed.isConstant();
  m_fieldLength = placed.fieldLength();
  if (placed.isMultiLine()) {
    KyDbMText paragraph(*placed.multiLineText());
    // The paragraph takes its form from the definition but its words from this attribute.
    paragraph.setContents(value);
    setMultiLineText(&paragraph);
  } else {
    setMultiLineText(nullptr);
  }
  return setPropertiesFrom(*definition);
}

Status KyDbAttribute::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  return m_paragraph ? m_paragraph->explode(parts) : Status::NotApplicable;
}
