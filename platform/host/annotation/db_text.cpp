/*
 * Handles single-line texts, whose place is given either by the start of the baseline or by an
 * alignment point. With any but the default alignment, updateAlignment works out the position from
 * that point, the text's size and its rotation. This happens when the object is closed, so a
 * changed string or height has its old position until then. Widths come from the host's estimate
 * by character count, which alignment and extents share.
 */
#include "platform/host/annotation/db_text.h"

#include "platform/host/annotation/text_frame.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"

namespace {

// Letters below the baseline take this part of the height: texts aligned at their bottom stand that much higher.
constexpr double kLineDescent = 0.3;

// A missing style counts as horizontal.
bool isVerticalStyle(KyDbObjectId textStyle) {
  auto* style = kydbPeek<KyDbTextStyleTableRecord>(textStyle);
  return style && style->isVertical();
}

}  // namespace

KyDbText::KyDbText(const KyGePoint3d& position, const KyString& text, KyDbObjectId textStyle, double height,
                   double rotation)
    : m_position(position), m_height(height), m_rotation(rotation), m_textString(text), m_textStyle(textStyle) {}

// Copies the fields of the text itself and leaves the general entity properties alone; a new field
// has to be added here by hand.
void KyDbText::copyTextFrom(const KyDbText& text) {
  m_position = text.m_position;
  m_alignmentPoint = text.m_alignmentPoint;
  m_normal = text.m_normal;
  m_height = text.m_height;
  m_rotation = text.m_rotation;
  m_thickness = text.m_thickness;
  m_textString = text.m_textString;
  m_textStyle = text.m_textStyle;
  m_horizontalMode = text.m_horizontalMode;
  m_verticalMode = text.m_verticalMode;
  m_isMirroredInX = text.m_isMirroredInX;
  m_isMirroredInY = text.m_isMirroredInY;
  m_widthFactor = text.m_widthFactor;
  m_oblique = text.m_oblique;
}

double KyDbText::actualWidth() const {
  return hostTextWidth(hostShownCharacters(m_textString), m_height, m_widthFactor);
}

Status KyDbText::setDefaultsFrom(const KyDbDatabase* database) {
  if (!database) return Status::NullObject;
  // A style that is already set stays.
  if (m_textStyle.isNull()) m_textStyle = database->textstyle();
  return Status::Ok;
}

Status KyDbText::updateAlignment(const KyDbDatabase*) {
  bool isBetweenPoints = m_horizontalMode == TextHorizontalMode::Aligned || m_horizontalMode == TextHorizontalMode::Fit;
  // With default alignment the position itself counts, and texts between two points on the
  // baseline keep theirs as well; neither is moved.
  if (hasDefaultAlignment() || (isBetweenPoints && m_verticalMode == TextVerticalMode::Baseline)) return Status::Ok;

  // How far the alignment point lies from the start of the baseline, in parts of the text's width and of its height.
  double along = 0.0;
  if (m_horizontalMode == TextHorizontalMode::Center || m_horizontalMode == TextHorizontalMode::Middle) along = 0.5;
  if (m_horizontalMode == TextHorizontalMode::Right) along = 1.0;
  double up = 0.0;
  // For a height of 10 this gives y = -3, and since y is subtracted below, the baseline lies 3
  // above the alignment point.
  if (m_verticalMode == TextVerticalMode::Bottom) up = -kLineDescent;
  if (m_verticalMode == TextVerticalMode::Middle || m_horizontalMode == TextHorizontalMode::Middle) up = 0.5;
  // Comes last, so a top alignment wins over the half height set just before.
  if (m_verticalMode == TextVerticalMode::Top) up = 1.0;

  double x = along * actualWidth();
  double y = up * m_height;
  if (isVerticalStyle(m_textStyle)) {  // the letters hang below one another, the modes count down the column
    x = 0.0;
    // Four centered letters of height 2 give y = -4, so the column starts 4 above the alignment
    // point and hangs down evenly past it.
    y = -along * static_cast<double>(hostShownCharacters(m_textString)) * m_height;
  }
  // Mirrored letters run the other way from the position, so the offset changes its sign with
  // them.
  if (m_isMirroredInX) x = -x;
  if (m_isMirroredInY) y = -y;
  KyGeVector3d direction = directionInPlane(m_normal, m_rotation);
  // The offsets lead from the start of the baseline to the alignment point, so going back
  // subtracts them: a right-aligned text 20 wide starts 20 before its point.
  m_position = m_alignmentPoint - direction * x - m_normal.crossProduct(direction) * y;
  return Status::Ok;
}

void KyDbText::closing() {
  (void)updateAlignment();  // has nothing to refuse
}

Status KyDbText::transformBy(const KyGeMatrix3d& matrix) {
  TextFrame frame{m_normal, directionInPlane(m_normal, m_rotation), std::tan(m_oblique), m_isMirroredInX,
                  m_isMirroredInY};
  double heightFactor = 1.0, lengthFactor = 1.0;
  // Built with the old normal, before it is replaced, to be carried through the matrix as a
  // vector.
  KyGeVector3d thickness = m_normal * m_thickness;
  if (!frame.transformBy(matrix, WhenMirrored::MirrorInX, heightFactor, lengthFactor)) return Status::CannotTransform;
  m_position.transformBy(matrix);
  m_alignmentPoint.transformBy(matrix);
  m_normal = frame.normal;
  m_rotation = angleInPlane(frame.direction, frame.normal);
  // The frame holds the slant as a tangent; it goes back to an angle within the limits for
  // obliquing.
  m_oblique = std::clamp(std::atan(frame.slant), -1.48335, 1.4835);
  m_isMirroredInX = frame.isMirroredInX;
  m_height *= heightFactor;
  // The width factor is relative to the height: scaling all by 3 leaves it alone, stretching only
  // the length by 2 doubles it. The lower limit keeps it above zero.
  m_widthFactor = std::max(m_widthFactor * lengthFactor / heightFactor, 1e-5);
  // The dot product keeps the part along the new normal with its sign, so the thickness can turn
  // negative.
  m_thickness = thickness.transformBy(matrix).dotProduct(frame.normal);
  return Status::Ok;
}

Status KyDbText::getGeomExtents(KyDbExtents& extents) const {
  std::size_t characters = hostShownCharacters(m_textString);
  if (characters == 0) return Status::NoExtents;
  double left = 0.0, right = hostTextWidth(characters, m_height, m_widthFactor), bottom = 0.0, top = m_height;
  if (isVerticalStyle(m_textStyle)) {
    // A vertical column is centered on the position and hangs down from it, one height for each
    // character.
    right = 0.5 * m_height * m_widthFactor;
    left = -right;
    top = 0.0;
    bottom = -static_cast<double>(characters) * m_height;
  }
  double mirrorX = m_isMirroredInX ? -1.0 : 1.0, mirrorY = m_isMirroredInY ? -1.0 : 1.0;
  KyGeVector3d along = directionInPlane(m_normal, m_rotation);
  KyGeVector3d up = m_normal.crossProduct(along) * mirrorY;
  along = along * mirrorX;
  extents = KyDbExtents();
  // The slant moves a corner sideways in proportion to its height, so all four corners are needed;
  // the baseline ones at y = 0 stay put.
  for (double x : {left, right})
    for (double y : {bottom, top}) extents.addPoint(m_position + along * (x + y * std::tan(m_oblique)) + up * y);
  return Status::Ok;
}

Status KyDbText::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(m_position, m_normal);
  kind = Planarity::Planar;
  return Status::Ok;
}

void KyDbText::planeMatrix(KyGeMatrix3d& matrix) const { matrix = planeMatrixThrough(m_normal, m_position); }

bool KyDbText::worldDraw(KyGiWorldDraw* draw) const {
  if (m_textString.isEmpty()) return false;
  KyGiTextStyle style;
  if (!m_textStyle.isNull()) (void)style.fromKyDbTextStyle(m_textStyle);  // without the style: plain letters
  style.setTextSize(m_height);
  style.setXScale(m_widthFactor);
  style.setObliquingAngle(m_oblique);
  if (m_isMirroredInX) style.setBackward(true);
  if (m_isMirroredInY) style.setUpsideDown(true);
  // The style holds for the whole string, so a code anywhere in it underlines all of the text.
  if (m_textString.contains(L"%%u") || m_textString.contains(L"%%U")) style.setUnderlined(true);
  if (m_textString.contains(L"%%o") || m_textString.contains(L"%%O")) style.setOverlined(true);
  return draw->geometry().styledText(m_position, m_normal, directionInPlane(m_normal, m_rotation), m_textString, -1,
                                     false, style);
}

void KyDbText::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  visitRangedProperties(fields);
}

Status kydbForceTextAdjust(const KyDbObjectIdArray& texts) {
  Status result = Status::Ok;
  for (KyDbObjectId id : texts) {
    KyDbOpened<KyDbText> text(id, OpenMode::Write);  // closing it aligns it
    // Erased texts are passed over without an error. Other failures do not stop the loop; the
    // first of them is what the caller gets.
    if (!text && text.status() != Status::ObjectErased && succeeded(result)) result = text.status();
  }
  return result;
}
