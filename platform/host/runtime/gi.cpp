/*
 * Implements a text style that lives outside a database and copies it from and to a text style
 * record. A font is given either by file name or by typeface, and each setter clears the other,
 * because writing back chooses by whether the typeface is empty. Reading from a record may leave
 * both filled. The copying functions open the record themselves and pass on its status if that
 * fails.
 */
#include "platform/host/runtime/gi.h"

#include "platform/host/database/db_tables.h"

bool KyGiDrawable::worldDraw(KyGiWorldDraw*) const { return false; }

// The flags arrive in another order than the members are declared, with overlined before
// underlined; as they are all bool, a swapped pair would still compile.
KyGiTextStyle::KyGiTextStyle(const KyString& fileName, const KyString& bigFontFileName, double textSize, double xScale,
                             double obliquingAngle, double trackingPercent, bool vertical, bool backward,
                             bool upsideDown, bool overlined, bool underlined)
    : m_fileName(fileName),
      m_bigFontFileName(bigFontFileName),
      m_textSize(textSize),
      m_xScale(xScale),
      m_obliquingAngle(obliquingAngle),
      m_trackingPercent(trackingPercent),
      m_backward(backward),
      m_upsideDown(upsideDown),
      m_vertical(vertical),
      m_underlined(underlined),
      m_overlined(overlined) {}

Status KyGiTextStyle::setFileName(const KyString& name) {
  m_fileName = name;
  // A typeface left here would win over the new file name in toKyDbTextStyle().
  m_typeface.clear();
  return Status::Ok;
}

Status KyGiTextStyle::font(KyString& typeface, bool& bold, bool& italic, int& charset, int& pitch, int& family) const {
  typeface = m_typeface;
  bold = m_bold;
  italic = m_italic;
  charset = m_charset;
  pitch = m_pitch;
  family = m_family;
  return Status::Ok;
}

Status KyGiTextStyle::setFont(const KyString& typeface, bool bold, bool italic, int charset, int pitch, int family) {
  m_fileName.clear();
  m_typeface = typeface;
  m_bold = bold;
  m_italic = italic;
  m_charset = charset;
  m_pitch = pitch;
  m_family = family;
  return Status::Ok;
}

Status KyGiTextStyle::setStyleName(const KyString& name) {
  m_styleName = name;
  return Status::Ok;
}

Status KyGiTextStyle::fromKyDbTextStyle(const KyDbObjectId& styleId) {
  KyDbOpened<KyDbTextStyleTableRecord> record(styleId, OpenMode::Read);
  if (!record) return record.status();
  KyString typeface;
  bool bold = false, italic = false;
  int charset = 0, pitch = 0, family = 0;
  // The font goes into locals first, so a failure here leaves this style untouched.
  if (Status status = record->font(typeface, bold, italic, charset, pitch, family); failed(status)) return status;
  setFont(typeface, bold, italic, charset, pitch, family);
  // Must follow setFont(), which clears the file name. It is assigned directly because
  // setFileName() would wipe the typeface just taken over.
  m_fileName = record->fileName();
  m_bigFontFileName = record->bigFontFileName();
  m_styleName = record->name();
  m_textSize = record->textSize();
  m_xScale = record->xScale();
  m_obliquingAngle = record->obliquingAngle();
  m_trackingPercent = record->trackingPercent();
  m_backward = record->isBackward();
  m_upsideDown = record->isUpsideDown();
  m_vertical = record->isVertical();
  m_underlined = record->isUnderlined();
  m_overlined = record->isOverlined();
  return Status::Ok;
}

Status KyGiTextStyle::toKyDbTextStyle(const KyDbObjectId& styleId) const {
  KyDbOpened<KyDbTextStyleTableRecord> record(styleId, OpenMode::Write);
  if (!record) return record.status();
  // The setters whose status is checked come first, and a failure ends the copy there. Nothing
  // here takes back values already set, so the record can be left partly changed.
  Status status = m_typeface.isEmpty() ? record->setFileName(m_fileName)
                                       : record->setFont(m_typeface, m_bold, m_italic, m_charset, m_pitch, m_family);
  if (failed(status)) return status;
  if (status = record->setTextSize(m_textSize); failed(status)) return status;
  if (status = record->setXScale(m_xScale); failed(status)) return status;
  record->setBigFontFileName(m_bigFontFileName);  // plain values are never refused
  record->setObliquingAngle(m_obliquingAngle);
  record->setTrackingPercent(m_trackingPercent);
  record->setIsBackward(m_backward);
  record->setIsUpsideDown(m_upsideDown);
  record->setIsVertical(m_vertical);
  record->setIsUnderlined(m_underlined);
  record->setIsOverlined(m_overlined);
  // Last, since callers live with a name that another style has.
  return m_styleName.isEmpty() || m_styleName == record->name() ? Status::Ok : record->setName(m_styleName);
}

Status KyGiTextStyle::loadStyleRec(KyDbDatabase*) const { return Status::Ok; }  // fonts are never opened
