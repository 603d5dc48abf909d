/*
 * Turns one dimension into separate entities. The constructor settles the scaled sizes and
 * measures the text; after that points are projected into the dimension's plane, the drawing is
 * worked out there in two dimensions, and each part is lifted back to the world as it is made.
 * placeText has to run before lineAroundText and arcAroundText, which cut their gap around the
 * place and angle it stores. finish adds the text last and hands the collected parts to the
 * caller.
 */
#include "platform/host/annotation/dim_drawing.h"

#include "platform/host/annotation/text_frame.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/geometry/ge.h"

namespace {

constexpr double kTiny = 1e-9;

// Turned by half a turn where it would be read upside down.
double readable(double angle) {
  // The remainder lies within half a turn either way. 135 degrees becomes -45, and -90 becomes 90
  // while 90 stays, so vertical text reads from the same side whichever way its line was drawn.
  angle = std::remainder(angle, 2.0 * kPi);
  if (angle > 0.5 * kPi + 1e-6) return angle - kPi;
  return angle <= -0.5 * kPi + 1e-6 ? angle + kPi : angle;
}

}  // namespace

DimDrawing::DimDrawing(const KyDbDimension& dimension)
    : m_dimension(dimension), m_settings(dimension.effectiveSettings()) {
  // A scale of zero counts as 1, or every size would vanish.
  m_scale = std::abs(m_settings.dimscale()) > kTiny ? std::abs(m_settings.dimscale()) : 1.0;
  // The sizes drop their signs here; addText and centerMark go back to the settings where a sign
  // has a meaning.
  m_arrowSize = scaled(std::abs(m_settings.dimasz()));
  m_gap = scaled(std::abs(m_settings.dimgap()));
  m_textHeight = scaled(std::abs(m_settings.dimtxt()));
  // A text style with a height of its own beats dimtxt, and that height is not multiplied by
  // dimscale.
  if (auto* style = kydbPeek<KyDbTextStyleTableRecord>(m_settings.dimtxsty()); style && style->textSize() > kTiny)
    m_textHeight = style->textSize();
  dimension.planeMatrix(m_toWorld);
  m_toPlane = m_toWorld.inverse();

  // Without text the width stays 0, which keeps the lines unbroken and makes addText do nothing.
  if (failed(dimension.formatMeasurement(m_text, dimension.textOverride())) || m_text.isEmpty()) return;
  KyDbMText text;
  text.setTextHeight(m_textHeight);
  text.setTextStyle(m_settings.dimtxsty());
  text.setContents(m_text);
  m_textWidth = text.actualWidth();
  m_textBoxHeight = text.actualHeight();
}

KyGePoint2d DimDrawing::toPlane(const KyGePoint3d& point) {
  KyGePoint3d local = point;
  local.transformBy(m_toPlane);
  // The first point fixes the height for the whole drawing. Later points lose their own z, and
  // toWorld uses 0 if no point has come through here yet.
  if (!m_height) m_height = local.z;
  return {local.x, local.y};
}

KyGePoint3d DimDrawing::toWorld(const KyGePoint2d& point) const {
  KyGePoint3d world{point.x, point.y, m_height.value_or(0.0)};
  return world.transformBy(m_toWorld);
}

KyGeVector2d DimDrawing::directionToPlane(const KyGeVector3d& direction) const {
  KyGeVector3d local = direction;
  local.transformBy(m_toPlane);
  return {local.x, local.y};
}

KyGePoint2d DimDrawing::placeText(const KyGePoint2d& usual, double lineAngle) {
  // The later assignment wins: the readable line angle, then horizontal if both dimtih and dimtoh
  // are set, then the dimension's own rotation, where 0 means none. A text position of its own
  // replaces the place but keeps this angle.
  m_textAngle = readable(lineAngle);
  if (m_settings.dimtih() && m_settings.dimtoh()) m_textAngle = 0.0;
  if (m_dimension.textRotation() != 0.0) m_textAngle = m_dimension.textRotation();
  if (m_dimension.hasOwnTextPosition()) return m_textPlace = toPlane(m_dimension.textPosition());
  m_textPlace = usual;
  if (m_settings.dimtad() != 0)
    m_textPlace = usual + atAngle(m_textAngle + 0.5 * kPi) * (m_gap + 0.5 * m_textBoxHeight);
  return m_textPlace;
}

void DimDrawing::add(std::unique_ptr<KyDbEntity> part, DimLine kind) {
  bool isExtension = kind != DimLine::Dimension;
  KyDbObjectId linetype = kind == DimLine::Dimension        ? m_settings.dimltype()
                          : kind == DimLine::FirstExtension ? m_settings.dimltex1()
                                                            : m_settings.dimltex2();
  KyDbDatabase* database = m_dimension.layer().database();  // a copy is in none itself
  if (linetype.isNull() && database) linetype = database->byBlockLinetypeId();
  part->setColor(isExtension ? m_settings.dimclre() : m_settings.dimclrd());
  (void)part->setLineWeight(isExtension ? m_settings.dimlwe() : m_settings.dimlwd());
  if (!linetype.isNull()) (void)part->setLinetype(linetype);
  (void)part->setLinetypeScale(m_dimension.linetypeScale());
  m_parts.push_back(std::move(part));
}

void DimDrawing::line(const KyGePoint2d& from, const KyGePoint2d& to, DimLine kind) {
  if (from.distanceTo(to) <= kTiny) return;
  add(std::make_unique<KyDbLine>(toWorld(from), toWorld(to)), kind);
}

double DimDrawing::textReach(const KyGeVector2d& direction) const {
  KyGeVector2d along = atAngle(m_textAngle);
  // Half the turned text box projected on the direction, plus the gap. A box 4 by 1 with a gap of
  // 0.5 reaches 2.5 along the text and 1.0 across it.
  return 0.5 * (m_textWidth * std::abs(direction.dotProduct(along)) +
                m_textBoxHeight * std::abs(direction.cross(along))) +
         m_gap;
}

void DimDrawing::lineAroundText(const KyGePoint2d& from, const KyGePoint2d& to) {
  KyGeVector2d direction = (to - from).normal();
  double length = from.distanceTo(to), reach = textReach(direction);
  // Distance of the text's centre from the start, along the line. With length 10, middle 5 and
  // reach 2 the pieces run from 0 to 3 and from 7 to 10; a piece that the text covers up to its
  // end is left out.
  double middle = (m_textPlace - from).dotProduct(direction);
  bool isOnLine = std::abs((m_textPlace - from).cross(direction)) < 0.5 * m_textBoxHeight;
  if (!isTextInLine() || !isOnLine || middle + reach <= 0.0 || middle - reach >= length) {
    line(from, to);
    return;
  }
  if (middle - reach > 0.0) line(from, from + direction * (middle - reach));
  if (middle + reach < length) line(from + direction * (middle + reach), to);
}

void DimDrawing::arc(const KyGePoint2d& center, double radius, double start, double end) {
  // An empty or backward sweep draws nothing, and arcAroundText relies on this for a piece the
  // text has swallowed.
  if (radius <= kTiny || end - start <= kTiny) return;
  add(std::make_unique<KyDbArc>(toWorld(center), m_dimension.normal(), radius, start, end), DimLine::Dimension);
}

void DimDrawing::arcAroundText(const KyGePoint2d& center, double radius, double start, double end) {
  if (radius <= kTiny) return;
  KyGeVector2d toText = m_textPlace - center;
  double reach = textReach(atAngle(toText.angle() + 0.5 * kPi)) / radius;
  // Moves the text's angle into the first turn after start, so that it compares with end. For a
  // start of 350 degrees and text at 10 degrees this gives 370.
  double middle = start + std::fmod(toText.angle() - start + 4.0 * kPi, 2.0 * kPi);
  if (!isTextInLine() || std::abs(toText.length() - radius) > 0.5 * m_textBoxHeight || middle - reach >= end) {
    arc(center, radius, start, end);
    return;
  }
  arc(center, radius, start, middle - reach);
  arc(center, radius, middle + reach, end);
}

void DimDrawing::extensionLine(const KyGePoint2d& measured, const KyGePoint2d& foot, const KyGeVector2d& direction,
                               DimLine kind) {
  if (kind == DimLine::FirstExtension ? m_settings.dimse1() : m_settings.dimse2()) return;
  // Negative when the foot lies against the direction; flipping it makes offset and extension run
  // towards the dimension line and past it.
  double length = (foot - measured).dotProduct(direction);
  KyGeVector2d towards = length < 0.0 ? -direction : direction;
  length = std::abs(length);
  double start = scaled(m_settings.dimexo());
  // The fixed length counts back from the dimension line: with length 10, offset 0.5 and fixed
  // length 3 the line starts at 7. A fixed length of 20 leaves the offset in charge.
  if (m_settings.dimfxlenOn()) start = std::max(start, length - scaled(std::abs(m_settings.dimfxlen())));
  double end = length + scaled(m_settings.dimexe());
  if (start < end) line(measured + towards * start, measured + towards * end, kind);
}

void DimDrawing::arrow(const KyGePoint2d& tip, const KyGeVector2d& direction, DimArrow which) {
  if (m_arrowSize <= kTiny) return;
  bool isFirst = which == DimArrow::First;
  KyDbObjectId block = !m_settings.dimsah() ? m_settings.dimblk()
                       : isFirst            ? m_settings.dimblk1()
                                            : m_settings.dimblk2();
  if (auto* record = kydbPeek<KyDbBlockTableRecord>(block)) {
    if (record->entityIds().empty()) return;  // "_NONE"
    auto insert = std::make_unique<KyDbBlockReference>(toWorld(tip), block);
    insert->setNormal(m_dimension.normal());
    insert->setRotation(direction.angle());
    insert->setScaleFactors({m_arrowSize, m_arrowSize, m_arrowSize});
    add(std::move(insert), DimLine::Dimension);
    return;
  }
  // Without a block a filled triangle is drawn, a third as wide as long, with the tip given twice
  // to fill four corners. Its size holds only for a unit direction, while the insert above uses
  // just the angle.
  KyGePoint2d back = tip - direction * m_arrowSize;
  KyGeVector2d half = KyGeVector2d{-direction.y, direction.x} * (m_arrowSize / 6.0);
  add(std::make_unique<KyDbSolid>(toWorld(back + half), toWorld(back - half), toWorld(tip), toWorld(tip)),
      DimLine::Dimension);
}

void DimDrawing::centerMark(const KyGePoint2d& center, double radius) {
  double size = scaled(std::abs(m_settings.dimcen()));
  if (size <= kTiny) return;
  for (KyGeVector2d axis : {KyGeVector2d{1.0, 0.0}, KyGeVector2d{0.0, 1.0}}) {
    line(center - axis * size, center + axis * size);
    // Only a negative dimcen adds centre lines. For -0.1 and radius 1 the cross reaches 0.1 each
    // way and the lines run from 0.2 to 1.1.
    if (m_settings.dimcen() >= 0.0 || radius <= 2.0 * size) continue;
    line(center + axis * (2.0 * size), center + axis * (radius + size));  // centre lines, past the circle
    line(center - axis * (2.0 * size), center - axis * (radius + size));
  }
}

void DimDrawing::addText() {
  if (m_textWidth <= 0.0) return;
  auto text = std::make_unique<KyDbMText>();
  // The normal goes first, since the rotation is measured in its plane.
  text->setNormal(m_dimension.normal());
  text->setRotation(m_textAngle);
  text->setAttachment(TextAttachment::MiddleCenter);
  text->setLocation(toWorld(m_textPlace));
  text->setTextHeight(m_textHeight);
  text->setTextStyle(m_settings.dimtxsty());
  text->setContents(m_text);
  text->setColor(m_settings.dimclrt());
  (void)text->setLineWeight(lineweight::kByBlock);
  m_parts.push_back(std::move(text));
  if (m_settings.dimgap() >= 0.0) return;

  KyGeVector2d along = atAngle(m_textAngle) * (0.5 * m_textWidth + m_gap);  // a negative gap frames the text
  KyGeVector2d up = atAngle(m_textAngle + 0.5 * kPi) * (0.5 * m_textBoxHeight + m_gap);
  KyGePoint2d corners[] = {m_textPlace - along - up, m_textPlace + along - up, m_textPlace + along + up,
                           m_textPlace - along + up};
  for (int i = 0; i < 4; ++i) line(corners[i], corners[(i + 1) % 4]);
}

std::vector<std::unique_ptr<KyDbEntity>> DimDrawing::finish() {
  addText();
  return std::move(m_parts);
}
