// Dimensions between points along a straight line: rotated, aligned, ordinate.
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/dim_drawing.h"
#include "platform/host/annotation/text_frame.h"
#include "platform/host/geometry/ge.h"

// Only the part of the distance along the dimension line counts, and the order of the points does
// not matter. From (0,0) to (3,4) a line at angle 0 measures 3; an aligned one, whose angle
// follows the points, measures 5.
double KyDbLinearDimension::measurement() const {
  KyGeVector3d along = directionInPlane(m_normal, lineAngle());
  return std::abs((m_secondExtensionPoint - m_firstExtensionPoint).dotProduct(along));
}

std::vector<KyGePoint3d*> KyDbLinearDimension::definingPoints() {
  return {&m_firstExtensionPoint, &m_secondExtensionPoint, &m_dimensionLinePoint};
}

// The dimension line point is not offered: index 2 gives null, although definingPoints lists three
// points.
KyGePoint3d* KyDbLinearDimension::associatedPoint(int index) {
  return index == 0 ? &m_firstExtensionPoint : index == 1 ? &m_secondExtensionPoint : nullptr;
}

void KyDbLinearDimension::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
}

void KyDbLinearDimension::draw(DimDrawing& drawing) const {
  KyGePoint2d first = drawing.toPlane(m_firstExtensionPoint), second = drawing.toPlane(m_secondExtensionPoint);
  KyGePoint2d onLine = drawing.toPlane(m_dimensionLinePoint);
  constexpr double kStraight = 1e-7;  // radians
  double angle = lineAngle();
  KyGeVector2d along = atAngle(angle);
  // The oblique angle is counted from the dimension line, not from the perpendicular; one near
  // zero stands for the usual right angle.
  KyGeVector2d extension = atAngle(angle + (std::abs(m_oblique) < kStraight ? 0.5 * kPi : m_oblique));
  double across = along.cross(extension);  // the sine of the angle between the two
  // An oblique angle near half a turn makes the extension lines parallel to the dimension line.
  // They would not meet it and foot would divide by almost zero, so the right angle is used
  // instead.
  if (std::abs(across) < kStraight) {
    extension = atAngle(angle + 0.5 * kPi);
    across = 1.0;
  }
  // Slides a measured point along the extension direction onto the dimension line. With that line
  // at angle 0 through (0,10) and upright extension lines, (3,4) has 6 / 1 to go and lands on
  // (3,10).
  auto foot = [&](const KyGePoint2d& measured) {
    return measured + extension * (along.cross(onLine - measured) / across);
  };
  KyGePoint2d start = foot(first), end = foot(second);
  double length = start.distanceTo(end);
  // Runs from the first foot to the second, so it can oppose the line angle; feet that coincide
  // take the direction of the line.
  KyGeVector2d direction = length > 1e-9 ? (end - start) / length : along;

  const KyDbDimSettings& settings = drawing.settings();
  // The least distance from an end to the text middle that leaves space for arrow and gap: arrows
  // of 2.5, text 6 wide and a gap of 0.625 make 6.125.
  double room = 0.5 * drawing.textWidth() + drawing.arrowSize() + drawing.gap(), textAt = 0.5 * length;
  if (settings.dimjust() == 1 || settings.dimjust() == 3) textAt = room;
  if (settings.dimjust() == 2 || settings.dimjust() == 4) textAt = length - room;
  drawing.placeText(start + direction * textAt, angle);

  drawing.extensionLine(first, start, extension, DimLine::FirstExtension);
  drawing.extensionLine(second, end, extension, DimLine::SecondExtension);

  // Arrows that have no room between the extension lines point inwards, each with a piece of line behind it.
  bool isTight = length < 2.0 * drawing.arrowSize() + (settings.dimtad() == 0 ? drawing.textWidth() : 0.0);
  // A flip reverses what the fit has chosen, so a flipped arrow of a tight dimension goes back
  // between the extension lines. With arrows of 2.5 and text 6 wide in the line, tight means
  // shorter than 11.
  bool isFirstOutside = isTight != arrowFlip1(), isSecondOutside = isTight != arrowFlip2();
  double tail = 2.0 * drawing.arrowSize(), beyond = drawing.scaled(settings.dimdle());
  if (!settings.dimsd1()) {
    drawing.arrow(start, isFirstOutside ? direction : -direction, DimArrow::First);
    if (isFirstOutside) drawing.line(start - direction * tail, start);
  }
  if (!settings.dimsd2()) {
    drawing.arrow(end, isSecondOutside ? -direction : direction, DimArrow::Second);
    if (isSecondOutside) drawing.line(end, end + direction * tail);
  }
  if (isTight && !settings.dimtofl()) return;
  // A suppressed half stops at the middle and gets no overrun; with both suppressed the two ends
  // coincide there.
  KyGePoint2d lineStart = settings.dimsd1() ? start + direction * (0.5 * length) : start - direction * beyond;
  KyGePoint2d lineEnd = settings.dimsd2() ? start + direction * (0.5 * length) : end + direction * beyond;
  drawing.lineAroundText(lineStart, lineEnd);
}

KyDbRotatedDimension::KyDbRotatedDimension(double rotation, const KyGePoint3d& firstExtensionPoint,
                                           const KyGePoint3d& secondExtensionPoint,
                                           const KyGePoint3d& dimensionLinePoint, const wchar_t* text,
                                           KyDbObjectId style)
    : KyDbLinearDimension(text, style), m_rotation(rotation) {
  m_firstExtensionPoint = firstExtensionPoint;
  m_secondExtensionPoint = secondExtensionPoint;
  m_dimensionLinePoint = dimensionLinePoint;
}

void KyDbRotatedDimension::moved(const DimMove& move) {
  double rotation = move.turned(m_rotation);
  // The oblique angle is relative to the line, so both directions are turned and their difference
  // is kept, within half a turn either way. This needs the old m_rotation, hence the order. If
  // turned negates angles, 30 with an oblique 60 degrees becomes -30 with -60. Zero is left alone,
  // as it means the right angle.
  if (m_oblique != 0.0) m_oblique = std::remainder(move.turned(m_rotation + m_oblique) - rotation, 2.0 * kPi);
  m_rotation = rotation;
}

KyDbAlignedDimension::KyDbAlignedDimension(const KyGePoint3d& firstExtensionPoint,
                                           const KyGePoint3d& secondExtensionPoint,
                                           const KyGePoint3d& dimensionLinePoint, const wchar_t* text,
                                           KyDbObjectId style)
    : KyDbLinearDimension(text, style) {
  m_firstExtensionPoint = firstExtensionPoint;
  m_secondExtensionPoint = secondExtensionPoint;
  m_dimensionLinePoint = dimensionLinePoint;
}

double KyDbAlignedDimension::lineAngle() const {
  return angleInPlane(m_secondExtensionPoint - m_firstExtensionPoint, m_normal);
}

KyDbOrdinateDimension::KyDbOrdinateDimension(bool useXAxis, const KyGePoint3d& definingPoint,
                                             const KyGePoint3d& leaderEnd, const wchar_t* text, KyDbObjectId style)
    : KyDbDimension(text, style), m_useXAxis(useXAxis), m_definingPoint(definingPoint), m_leaderEnd(leaderEnd) {}

// With the origin at (10,0), no axis rotation and the point at (14,7), this gives 4 along the x
// axis and 7 along the other. The leader end has no influence.
double KyDbOrdinateDimension::measurement() const {
  KyGeVector3d axis = directionInPlane(m_normal, m_axisRotation + (m_useXAxis ? 0.0 : 0.5 * kPi));
  return std::abs((m_definingPoint - m_origin).dotProduct(axis));
}

std::vector<KyGePoint3d*> KyDbOrdinateDimension::definingPoints() {
  return {&m_definingPoint, &m_leaderEnd, &m_origin};
}

KyGePoint3d* KyDbOrdinateDimension::associatedPoint(int index) { return index == 1 ? &m_definingPoint : nullptr; }

void KyDbOrdinateDimension::moved(const DimMove& move) { m_axisRotation = move.turned(m_axisRotation); }

void KyDbOrdinateDimension::draw(DimDrawing& drawing) const {
  KyGePoint2d point = drawing.toPlane(m_definingPoint), end = drawing.toPlane(m_leaderEnd);
  // The leader runs across the measured axis; where its end stands aside it has a step half-way.
  double angle = m_axisRotation + (m_useXAxis ? 0.5 * kPi : 0.0);
  KyGeVector2d along = atAngle(angle), across = {-along.y, along.x};
  double length = (end - point).dotProduct(along), aside = (end - point).dotProduct(across);
  if (length < 0.0) {
    // From here on along leads towards the leader end and length is positive; the angle used for
    // the text stays as it was.
    along = -along;
    length = -length;
  }
  double start = std::min(drawing.scaled(drawing.settings().dimexo()), length);
  if (std::abs(aside) < 1e-9) {
    drawing.line(point + along * start, end, DimLine::FirstExtension);
  } else {
    // Limited to half the length so that two steps fit. A length of 20 with arrows of 2.5 gives a
    // step of 5: straight to 10, slanting to 15, straight to the end.
    double step = std::min(2.0 * drawing.arrowSize(), 0.5 * length);
    KyGePoint2d before = point + along * std::max(length - 2.0 * step, start);
    drawing.line(point + along * start, before, DimLine::FirstExtension);
    drawing.line(before, end - along * step, DimLine::FirstExtension);
    drawing.line(end - along * step, end, DimLine::FirstExtension);
  }
  drawing.placeText(end + along * (drawing.gap() + 0.5 * drawing.textWidth()), angle);
}
