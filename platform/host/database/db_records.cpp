// The records of all symbol tables but the block table.
#include "platform/host/database/db_database.h"

namespace {

// Origin and axes as every record with a coordinate system saves them.
void visitUcs(KyDbFields& fields, KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) {
  // Shared by view and viewport records, so both keep their coordinate system under the same three
  // names.
  fields.field("ucsOrigin", origin);
  fields.field("ucsXAxis", xAxis);
  fields.field("ucsYAxis", yAxis);
}

}  // namespace

// Layers -------------------------------------------------------------------------------------------------------------

Status KyDbLayerTableRecord::setIsFrozen(bool frozen) {
  // The current layer of a drawing cannot be frozen, and its flag then stays as it was. Thawing is
  // not restricted, nor is a layer that is not yet in a database.
  if (frozen && isResident() && database()->clayer() == objectId()) return Status::Refused;
  m_isFrozen = frozen;
  return Status::Ok;
}

KyDbObjectId KyDbLayerTableRecord::linetype() const {
  // A null id stands for the continuous linetype of the layer's own database. It is resolved on
  // each call and not stored; a layer outside a database gives back the null id.
  return m_linetype.isNull() && isResident() ? database()->continuousLinetypeId() : m_linetype;
}

Status KyDbLayerTableRecord::setLinetype(KyDbObjectId id) {
  // The peek finds nothing for a null id, an erased object or one of another class, so this setter
  // cannot bring back the null default.
  if (!kydbPeek<KyDbLinetypeTableRecord>(id)) return Status::InvalidInput;
  m_linetype = id;
  return Status::Ok;
}

void KyDbLayerTableRecord::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  // Visited directly, so loading does not pass through the checks of the setters. The linetype
  // goes out as stored: a null id stays null and is not replaced by the continuous one.
  fields.field("isFrozen", m_isFrozen);
  fields.field("linetype", m_linetype);
}

// Linetypes ----------------------------------------------------------------------------------------------------------

const KyDbLinetypeTableRecord::Dash& KyDbLinetypeTableRecord::at(int index) const {
  // Stands in for an index out of range, so reading past the end gives default values. With three
  // dashes, 0 to 2 are real and -1 or 3 end up here.
  static const Dash none;
  return index >= 0 && index < numDashes() ? m_dashes[static_cast<std::size_t>(index)] : none;
}

// The setters below share this range check and differ only in the member they pass. It never adds
// a dash: setNumDashes has to make room first, or the answer is IndexOutOfRange.
template <class T>
Status KyDbLinetypeTableRecord::set(int index, T Dash::*member, const T& value) {
  if (index < 0 || index >= numDashes()) return Status::IndexOutOfRange;
  m_dashes[static_cast<std::size_t>(index)].*member = value;
  return Status::Ok;
}

Status KyDbLinetypeTableRecord::setNumDashes(int count) {
  if (count < 0) return Status::InvalidInput;
  // Dashes that remain keep their values. Going from 2 to 4 adds two default dashes at the end;
  // going back to 2 drops them with all that was set on them.
  m_dashes.resize(static_cast<std::size_t>(count));
  return Status::Ok;
}

Status KyDbLinetypeTableRecord::setDashLengthAt(int index, double length) { return set(index, &Dash::length, length); }
Status KyDbLinetypeTableRecord::setShapeStyleAt(int index, KyDbObjectId style) {
  return set(index, &Dash::shapeStyle, style);
}
Status KyDbLinetypeTableRecord::setShapeOffsetAt(int index, const KyGeVector2d& offset) {
  return set(index, &Dash::offset, offset);
}
Status KyDbLinetypeTableRecord::setShapeScaleAt(int index, double scale) { return set(index, &Dash::scale, scale); }
Status KyDbLinetypeTableRecord::setShapeRotationAt(int index, double rotation) {
  return set(index, &Dash::rotation, rotation);
}
Status KyDbLinetypeTableRecord::setTextAt(int index, const KyString& text) { return set(index, &Dash::text, text); }

void KyDbLinetypeTableRecord::Dash::visitFields(KyDbFields& fields) {
  fields.field("length", length);
  fields.field("shapeStyle", shapeStyle);
  fields.field("shapeNumber", shapeNumber);
  fields.field("offset", offset);
  fields.field("scale", scale);
  fields.field("rotation", rotation);
  fields.field("text", text);
}

void KyDbLinetypeTableRecord::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.list("dashes", m_dashes);
}

// Text styles --------------------------------------------------------------------------------------------------------

Status KyDbTextStyleTableRecord::setFileName(const KyString& name) {
  m_fileName = name;
  // A style names either a font file or a typeface. A file name drops the typeface but leaves
  // bold, italic, charset, pitch and family; an empty name clears only the file and keeps the
  // typeface.
  if (!name.isEmpty()) m_typeface.clear();
  return Status::Ok;
}

// After a file name was set, the typeface is empty while the other values are still those of the
// last setFont, so look at the typeface first.
Status KyDbTextStyleTableRecord::font(KyString& typeface, bool& bold, bool& italic, int& charset, int& pitch,
                                      int& family) const {
  typeface = m_typeface;
  bold = m_isBold;
  italic = m_isItalic;
  charset = m_charset;
  pitch = m_pitch;
  family = m_family;
  return Status::Ok;
}

Status KyDbTextStyleTableRecord::setFont(const KyString& typeface, bool bold, bool italic, int charset, int pitch,
                                         int family) {
  m_typeface = typeface;
  m_isBold = bold;
  m_isItalic = italic;
  m_charset = charset;
  m_pitch = pitch;
  m_family = family;
  // The counterpart of setFileName: a typeface drops the file name, while an empty one changes the
  // other values and keeps the file.
  if (!typeface.isEmpty()) m_fileName.clear();
  return Status::Ok;
}

void KyDbTextStyleTableRecord::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  // File name and typeface are visited as members, not through their setters, so loading one does
  // not clear the other.
  fields.field("fileName", m_fileName);
  visitProperties(fields);
  visitRangedProperties(fields);
  fields.field("typeface", m_typeface);
  fields.field("isBold", m_isBold);
  fields.field("isItalic", m_isItalic);
  fields.field("charset", m_charset);
  fields.field("pitch", m_pitch);
  fields.field("family", m_family);
}

// Dimension styles, views, viewports ---------------------------------------------------------------------------------

void KyDbDimStyleTableRecord::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitSettings(fields);
}

Status KyDbViewTableRecord::getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const {
  origin = m_ucsOrigin;
  xAxis = m_ucsXAxis;
  yAxis = m_ucsYAxis;
  // The outputs are filled even when the view has no coordinate system of its own; only the status
  // tells the difference.
  return m_hasUcs ? Status::Ok : Status::NotApplicable;
}

Status KyDbViewTableRecord::setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis) {
  m_ucsOrigin = origin;
  m_ucsXAxis = xAxis;
  m_ucsYAxis = yAxis;
  m_hasUcs = true;
  return Status::Ok;
}

// The world system set this way counts as the view's own, so getUcs answers Ok afterwards.
Status KyDbViewTableRecord::setUcsToWorld() { return setUcs({}, {1.0, 0.0, 0.0}, {0.0, 1.0, 0.0}); }

void KyDbViewTableRecord::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  // Saved beside the axes, since their values alone do not show whether they were ever set.
  fields.field("hasUcs", m_hasUcs);
  visitUcs(fields, m_ucsOrigin, m_ucsXAxis, m_ucsYAxis);
}

Status KyDbViewportTableRecord::getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const {
  origin = m_ucsOrigin;
  xAxis = m_ucsXAxis;
  yAxis = m_ucsYAxis;
  // A viewport record has no flag like that of a view: it always has a coordinate system, so the
  // answer is always Ok.
  return Status::Ok;
}

Status KyDbViewportTableRecord::setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis,
                                       const KyGeVector3d& yAxis) {
  m_ucsOrigin = origin;
  m_ucsXAxis = xAxis;
  m_ucsYAxis = yAxis;
  return Status::Ok;
}

void KyDbViewportTableRecord::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  visitUcs(fields, m_ucsOrigin, m_ucsXAxis, m_ucsYAxis);
}
