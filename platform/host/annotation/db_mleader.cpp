/*
 * Keeps leader lines together with one content, a block or a text, and breaks them up into lines,
 * a block reference or a copy of the text. Drawing and extents use those same parts. The attribute
 * values are stored by the id of their definition and become attributes only when the block
 * reference is built.
 */
#include "platform/host/annotation/inner_text.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/entity_parts.h"

void KyDbMLeader::AttributeValue::visitFields(KyDbFields& fields) {
  fields.field("definition", definition);
  fields.field("value", value);
}

int KyDbMLeader::appendLeaderLine(const std::vector<KyGePoint3d>& vertices) {
  m_lines.push_back({vertices});
  return numLeaderLines() - 1;
}

Status KyDbMLeader::getFirstVertex(int leaderLine, KyGePoint3d& point) const {
  // A wrong index and a line without vertices give different statuses; in both cases the point is
  // left as it was.
  if (leaderLine < 0 || leaderLine >= numLeaderLines()) return Status::IndexOutOfRange;
  const std::vector<KyGePoint3d>& vertices = m_lines[static_cast<std::size_t>(leaderLine)].vertices;
  if (vertices.empty()) return Status::NotApplicable;
  point = vertices.front();
  return Status::Ok;
}

Status KyDbMLeader::setText(const KyDbMText* text) {
  // Keeps a copy, so later changes to the caller's text do not show here. Null removes the text.
  m_text = text ? std::make_shared<const KyDbMText>(*text) : nullptr;
  return Status::Ok;
}

Status KyDbMLeader::setAttributeValue(KyDbObjectId definition, const KyString& value) {
  // Each definition has one entry at most: a second value for it replaces the first.
  for (AttributeValue& known : m_values)
    if (known.definition == definition) return known.value = value, Status::Ok;
  m_values.push_back({definition, value});
  return Status::Ok;
}

Status KyDbMLeader::transformBy(const KyGeMatrix3d& matrix) {
  if (m_text) {
    // The stored text is const and may be shared, so a copy is moved and then put in its place.
    // This comes before the lines and the block position: if the text refuses the matrix, nothing
    // has moved yet.
    auto moved = std::make_shared<KyDbMText>(*m_text);
    if (Status status = moved->transformBy(matrix); failed(status)) return status;
    m_text = std::move(moved);
  }
  for (Line& line : m_lines)
    for (KyGePoint3d& vertex : line.vertices) vertex.transformBy(matrix);
  m_blockPosition.transformBy(matrix);
  return Status::Ok;
}

Status KyDbMLeader::getGeomExtents(KyDbExtents& extents) const {
  EntityList parts;
  (void)explode(parts);  // always answers Ok
  return extentsOfParts(parts, extents);
}

Status KyDbMLeader::explode(EntityList& parts) const {
  auto add = [&](std::unique_ptr<KyDbEntity> part) {
    part->setPropertiesFrom(*this);
    parts.push_back(std::move(part));
  };
  for (const Line& line : m_lines)
    for (std::size_t i = 1; i < line.vertices.size(); ++i)
      add(std::make_unique<KyDbLine>(line.vertices[i - 1], line.vertices[i]));
  // A block wins over a text when both are set. The text keeps its own properties, while the other
  // parts take those of the leader.
  if (m_blockContentId.isNull()) {
    if (m_text) parts.push_back(m_text->copy());
    return Status::Ok;
  }
  auto reference = std::make_unique<KyDbBlockReference>(m_blockPosition, m_blockContentId);
  for (const AttributeValue& value : m_values) {
    KyDbOpened<KyDbAttributeDefinition> definition(value.definition, OpenMode::Read);
    // A value whose definition cannot be opened is left out; the rest of the block still appears.
    if (!definition) continue;
    auto attribute = std::make_unique<KyDbAttribute>();
    attribute->setTextString(value.value);
    if (failed(attribute->setAttributeFromBlock(definition.get(), reference->blockTransform()))) continue;
    // The reference takes the attribute over only when appending succeeds; otherwise the
    // unique_ptr still owns it and deletes it.
    if (succeeded(reference->appendAttribute(attribute.get()))) (void)attribute.release();
  }
  add(std::move(reference));
  return Status::Ok;
}

bool KyDbMLeader::worldDraw(KyGiWorldDraw* draw) const {
  EntityList parts;
  (void)explode(parts);  // always answers Ok
  return drawParts(parts, draw);
}

void KyDbMLeader::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.list("lines", m_lines);
  fields.list("attributeValues", m_values);
  visitInnerText(fields, "text", m_text);
}
