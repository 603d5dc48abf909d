/*
 * Fills the header's dimension settings from a style, and visits the header's fields for loading
 * and saving in one fixed sequence.
 */
#include "platform/host/database/db_header.h"

#include "platform/host/database/db_tables.h"

Status KyDbHeader::setDimstyleData(const KyDbDimStyleTableRecord* style) {
  if (!style) return Status::InvalidInput;
  m_dimSettings = style->effectiveSettings();
  return Status::Ok;
}

Status KyDbHeader::setDimstyleData(KyDbObjectId styleId) {
  return setDimstyleData(kydbPeek<KyDbDimStyleTableRecord>(styleId));
}

void KyDbHeader::setAnnotationScale(const KyDbAnnotationScale* scale) {
  m_annotationScale = scale ? std::optional(*scale) : std::nullopt;
}

void KyDbHeader::visitHeader(KyDbFields& fields) {
  visitRangedProperties(fields);
  visitProperties(fields);
  m_dimSettings.visitSettings(fields);
  // Only the factor is saved, so it travels as a plain optional double. A reader that finds none
  // leaves m_annotationScale as it was.
  std::optional<double> scale = m_annotationScale ? std::optional(m_annotationScale->factor) : std::nullopt;
  fields.optional("annotationScale", scale);
  if (fields.isReading() && scale) m_annotationScale = {*scale};
  m_summary.visitFields(fields);
  fields.field("thumbnail", m_thumbnail);
}
