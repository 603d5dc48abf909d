// Dimensions of angles, arcs, radii and diameters.
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/dim_drawing.h"
#include "platform/host/annotation/text_frame.h"
#include "platform/host/geometry/ge.h"

namespace {

// The counter-clockwise turn, at least 0 and below 2 pi. Two full turns are added because fmod
// keeps the sign of its first argument: from 350 to 10 degrees gives 380 and so 20. It holds while
// the difference is not below minus two turns.
double turnTo(double from, double to) { return std::fmod(to - from + 4.0 * kPi, 2.0 * kPi); }

struct Sweep {  // counter-clockwise
  double start = 0.0;
  double turn = 0.0;
};

// From one direction to the other, by the side on which the arc point lies.
Sweep sweepOver(double first, double second, double through) {
  // From 10 to 100 degrees with the arc point at 50, the point lies 40 into a turn of 90, so the
  // sweep is 90 from 10. At 200 it lies 190 in, past the turn, and the other side is taken: 270
  // from 100. The start is one of the arguments unchanged, which the callers compare against.
  double turn = turnTo(first, second);
  return turnTo(first, through) <= turn ? Sweep{first, turn} : Sweep{second, 2.0 * kPi - turn};
}

// The arc of an angular dimension with arrows and text; the sweep begins at the first or at the second measured point.
void drawArc(DimDrawing& drawing, const KyDbDimension& dimension, const KyGePoint2d& center, double radius,
             const Sweep& sweep, bool beginsAtFirst) {
  double middle = sweep.start + 0.5 * sweep.turn, end = sweep.start + sweep.turn;
  // The text follows the tangent: at the top of the circle, 90 degrees, its angle is 0. It is
  // placed before the arc, which has to leave room for it.
  drawing.placeText(center + atAngle(middle) * radius, middle - 0.5 * kPi);
  drawing.arcAroundText(center, radius, sweep.start, end);
  bool isTight = radius * sweep.turn < 2.0 * drawing.arrowSize();
  // With outwards -1 at the start and 1 at the end, the tangent leads out of the sweep. A tight
  // arc or a flip turns the arrow round; both together cancel out.
  auto arrow = [&](double angle, double outwards, DimArrow which, bool isFlipped) {
    KyGeVector2d direction = atAngle(angle + outwards * 0.5 * kPi);
    drawing.arrow(center + atAngle(angle) * radius, isTight != isFlipped ? -direction : direction, which);
  };
  // When the sweep begins at the second point, the arrow kinds and flips change places too, so
  // that they stay with their own measured points.
  arrow(sweep.start, -1.0, beginsAtFirst ? DimArrow::First : DimArrow::Second,
        beginsAtFirst ? dimension.arrowFlip1() : dimension.arrowFlip2());
  arrow(end, 1.0, beginsAtFirst ? DimArrow::Second : DimArrow::First,
        beginsAtFirst ? dimension.arrowFlip2() : dimension.arrowFlip1());
}

// A radius: from the centre or from the text to the circle, the arrow on the circle.
void drawRadius(DimDrawing& drawing, const KyGePoint2d& center, const KyGePoint2d& onCircle, double leaderLength,
                bool isThroughCenter, bool hasOwnText) {
  double radius = center.distanceTo(onCircle);
  KyGeVector2d direction = radius > 1e-9 ? (onCircle - center) / radius : KyGeVector2d{1.0, 0.0};
  double half = 0.5 * drawing.textWidth() + drawing.gap();
  // The leader length runs from the circle to the near edge of the text: radius 10, length 5 and
  // half 4 put the text middle 19 from the centre. Without a leader the text goes to the centre of
  // a diameter or half-way along a radius.
  KyGePoint2d usual = leaderLength > 1e-9 ? onCircle + direction * (leaderLength + half)
                      : isThroughCenter   ? center
                                          : center + direction * (0.5 * radius);
  KyGePoint2d text = drawing.placeText(usual, direction.angle());
  // Text with its own position is judged by the place that placeText returned, whatever the leader
  // length says.
  bool isInside = hasOwnText ? text.distanceTo(center) < radius : leaderLength <= 1e-9;
  KyGePoint2d farEnd = isThroughCenter ? center - direction * radius : center;
  if (isInside) {
    drawing.lineAroundText(farEnd, onCircle);
    drawing.arrow(onCircle, direction, DimArrow::First);
    if (isThroughCenter) drawing.arrow(farEnd, -direction, DimArrow::Second);
    return;
  }
  // With the text outside, the line stops before it by half, and the arrow sits outside the circle
  // pointing in. Inside the circle there is then either a full line or just the centre mark.
  KyGeVector2d towards = (text - onCircle).normal();
  drawing.lineAroundText(onCircle, text - towards * half);
  drawing.arrow(onCircle, -direction, DimArrow::First);
  if (drawing.settings().dimtofl()) {
    drawing.line(farEnd, onCircle);
  } else {
    drawing.centerMark(center, radius);
  }
}

}  // namespace

KyDbCenteredArcDimension::KyDbCenteredArcDimension(const KyGePoint3d& center, const KyGePoint3d& firstExtensionPoint,
                                                   const KyGePoint3d& secondExtensionPoint, const KyGePoint3d& arcPoint,
                                                   const wchar_t* text, KyDbObjectId style)
    : KyDbDimension(text, style),
      m_center(center),
      m_firstExtensionPoint(firstExtensionPoint),
      m_secondExtensionPoint(secondExtensionPoint),
      m_arcPoint(arcPoint) {}

std::vector<KyGePoint3d*> KyDbCenteredArcDimension::definingPoints() {
  return {&m_center, &m_firstExtensionPoint, &m_secondExtensionPoint, &m_arcPoint};
}

// The order differs from definingPoints, which begins with the centre; here the centre is index 2.
KyGePoint3d* KyDbCenteredArcDimension::associatedPoint(int index) {
  KyGePoint3d* points[] = {&m_firstExtensionPoint, &m_secondExtensionPoint, &m_center};
  return index >= 0 && index < 3 ? points[index] : nullptr;
}

void KyDbCenteredArcDimension::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
}

// Only directions from the centre matter, not distances. The arc point chooses the side, so the
// result, in radians, can exceed pi.
double KyDbCenteredArcDimension::sweptAngle() const {
  auto angle = [this](const KyGePoint3d& point) { return angleInPlane(point - m_center, m_normal); };
  return sweepOver(angle(m_firstExtensionPoint), angle(m_secondExtensionPoint), angle(m_arcPoint)).turn;
}

void KyDbCenteredArcDimension::draw(DimDrawing& drawing) const {
  KyGePoint2d center = drawing.toPlane(m_center);
  KyGePoint2d first = drawing.toPlane(m_firstExtensionPoint), second = drawing.toPlane(m_secondExtensionPoint);
  KyGePoint2d through = drawing.toPlane(m_arcPoint);
  double radius = center.distanceTo(through), firstAngle = (first - center).angle();
  Sweep sweep = sweepOver(firstAngle, (second - center).angle(), (through - center).angle());
  auto extend = [&](const KyGePoint2d& measured, DimLine kind) {
    KyGeVector2d direction = (measured - center).normal();
    drawing.extensionLine(measured, center + direction * radius, direction, kind);
  };
  extend(first, DimLine::FirstExtension);
  extend(second, DimLine::SecondExtension);
  // The exact comparison of doubles works because sweepOver hands back the very value it was
  // given. An angle computed afresh might differ in the last bit and swap the arrows.
  drawArc(drawing, *this, center, radius, sweep, sweep.start == firstAngle);
}

double KyDb3PointAngularDimension::measurement() const { return sweptAngle(); }

// The radius is that of the first measured point, not of the drawn arc, so pulling the dimension
// outwards does not change the length. Radius 10 and a quarter turn give about 15.7.
double KyDbArcDimension::measurement() const { return sweptAngle() * center().distanceTo(firstExtensionPoint()); }

void KyDbArcDimension::draw(DimDrawing& drawing) const {
  // This has to come first, since the symbol below is set by the width, place and angle of the
  // text it places.
  KyDbCenteredArcDimension::draw(drawing);
  if (m_arcSymbol == 2 || drawing.textWidth() <= 0.0) return;
  double size = 0.5 * drawing.textHeight();  // a small arc, in front of the text or above it
  // The offset is given in the text's own directions and then turned with it. For text 2.5 high
  // and 6 wide, size is 1.25: the arc's centre lies 1.875 above the text middle, or 4.25 before
  // and 1.25 below it.
  KyGeVector2d aside =
      m_arcSymbol == 1 ? KyGeVector2d{0.0, 1.5 * size} : KyGeVector2d{-0.5 * drawing.textWidth() - size, -size};
  double angle = drawing.textAngle();
  drawing.arc(drawing.textPlace() + aside.rotateBy(angle), size, angle + 0.25 * kPi, angle + 0.75 * kPi);
}

KyDb2LineAngularDimension::KyDb2LineAngularDimension(const KyGePoint3d& firstLineStart, const KyGePoint3d& firstLineEnd,
                                                     const KyGePoint3d& secondLineStart,
                                                     const KyGePoint3d& secondLineEnd, const KyGePoint3d& arcPoint,
                                                     const wchar_t* text, KyDbObjectId style)
    : KyDbDimension(text, style),
      m_firstLineStart(firstLineStart),
      m_firstLineEnd(firstLineEnd),
      m_secondLineStart(secondLineStart),
      m_secondLineEnd(secondLineEnd),
      m_arcPoint(arcPoint) {}

std::vector<KyGePoint3d*> KyDb2LineAngularDimension::definingPoints() {
  return {&m_firstLineStart, &m_firstLineEnd, &m_secondLineStart, &m_secondLineEnd, &m_arcPoint};
}

KyGePoint3d* KyDb2LineAngularDimension::associatedPoint(int) { return nullptr; }

// The two arms, from where the lines meet, between which the arc point lies; false for parallel lines.
bool KyDb2LineAngularDimension::findArms(KyGePoint3d& center, KyGeVector3d& first, KyGeVector3d& second) const {
  first = (m_firstLineEnd - m_firstLineStart).normal();
  second = (m_secondLineEnd - m_secondLineStart).normal();
  double across = first.crossProduct(second).dotProduct(m_normal);
  // Both directions have length 1, so across is the sine of the angle between the lines. On false
  // the center is left untouched, though first and second have been overwritten.
  if (std::abs(across) < 1e-9) return false;
  auto cross = [this](const KyGeVector3d& a, const KyGeVector3d& b) { return a.crossProduct(b).dotProduct(m_normal); };
  center = m_firstLineStart + first * (cross(m_secondLineStart - m_firstLineStart, second) / across);
  KyGeVector3d toArc = m_arcPoint - center;
  // Taken as a sum of shares of both directions, toArc has a negative share where an arm points
  // away from the arc, and that arm is reversed. With directions (1,0) and (0,1) and toArc (-2,3),
  // the first arm becomes (-1,0) and the second stays.
  if (cross(toArc, second) / across < 0.0) first = -first;
  // The first line's direction is computed again because first may just have been reversed, which
  // would turn the result of this test round.
  if (cross(toArc, (m_firstLineEnd - m_firstLineStart).normal()) / across > 0.0) second = -second;
  return true;
}

double KyDb2LineAngularDimension::measurement() const {
  KyGePoint3d center;
  KyGeVector3d first, second;
  return findArms(center, first, second) ? first.angleTo(second) : 0.0;
}

void KyDb2LineAngularDimension::draw(DimDrawing& drawing) const {
  KyGePoint3d corner;
  KyGeVector3d firstArm, secondArm;
  // Parallel lines have no corner to draw an arc around, so just the text appears, at the arc
  // point.
  if (!findArms(corner, firstArm, secondArm)) {
    drawing.placeText(drawing.toPlane(m_arcPoint), 0.0);
    return;
  }
  KyGePoint2d center = drawing.toPlane(corner), through = drawing.toPlane(m_arcPoint);
  double radius = center.distanceTo(through);
  // Extension lines begin at the end of each line that reaches furthest along its arm.
  auto extend = [&](const KyGeVector3d& arm, const KyGePoint3d& start, const KyGePoint3d& end, DimLine kind) {
    KyGeVector2d direction = drawing.directionToPlane(arm);
    // A line lying from 2 to 6 along its arm gets an extension from 6 to a radius of 10. One
    // wholly behind the corner has a negative reach, and its extension starts at the corner; one
    // that reaches the arc gets none.
    double reach = std::max((start - corner).dotProduct(arm), (end - corner).dotProduct(arm));
    if (reach < radius)
      drawing.extensionLine(center + direction * std::max(reach, 0.0), center + direction * radius, direction, kind);
    return direction.angle();
  };
  double first = extend(firstArm, m_firstLineStart, m_firstLineEnd, DimLine::FirstExtension);
  double second = extend(secondArm, m_secondLineStart, m_secondLineEnd, DimLine::SecondExtension);
  Sweep sweep = sweepOver(first, second, (through - center).angle());
  drawArc(drawing, *this, center, radius, sweep, sweep.start == first);
}

KyDbRadialDimension::KyDbRadialDimension(const KyGePoint3d& center, const KyGePoint3d& chordPoint, double leaderLength,
                                         const wchar_t* text, KyDbObjectId style)
    : KyDbDimension(text, style), m_center(center), m_chordPoint(chordPoint), m_leaderLength(leaderLength) {}

double KyDbRadialDimension::measurement() const { return m_center.distanceTo(m_chordPoint); }
std::vector<KyGePoint3d*> KyDbRadialDimension::definingPoints() { return {&m_center, &m_chordPoint}; }
KyGePoint3d* KyDbRadialDimension::associatedPoint(int index) { return index == 1 ? &m_chordPoint : nullptr; }
// The leader length is a plain number, not a defining point, so it has to be scaled separately.
void KyDbRadialDimension::moved(const DimMove& move) { m_leaderLength *= move.scale; }

void KyDbRadialDimension::draw(DimDrawing& drawing) const {
  KyGePoint2d center = drawing.toPlane(m_center);
  drawRadius(drawing, center, drawing.toPlane(m_chordPoint), m_leaderLength, false, hasOwnTextPosition());
}

KyDbRadialDimensionLarge::KyDbRadialDimensionLarge(const KyGePoint3d& center, const KyGePoint3d& chordPoint,
                                                   const KyGePoint3d& overrideCenter, const KyGePoint3d& jogPoint,
                                                   const wchar_t* text, KyDbObjectId style)
    : KyDbDimension(text, style),
      m_center(center),
      m_chordPoint(chordPoint),
      m_overrideCenter(overrideCenter),
      m_jogPoint(jogPoint) {}

double KyDbRadialDimensionLarge::measurement() const { return m_center.distanceTo(m_chordPoint); }
std::vector<KyGePoint3d*> KyDbRadialDimensionLarge::definingPoints() {
  return {&m_center, &m_chordPoint, &m_overrideCenter, &m_jogPoint};
}
KyGePoint3d* KyDbRadialDimensionLarge::associatedPoint(int index) { return index == 1 ? &m_chordPoint : nullptr; }

void KyDbRadialDimensionLarge::draw(DimDrawing& drawing) const {
  KyGePoint2d center = drawing.toPlane(m_center), onCircle = drawing.toPlane(m_chordPoint);
  KyGePoint2d drawnCenter = drawing.toPlane(m_overrideCenter), jog = drawing.toPlane(m_jogPoint);
  // The direction comes from the true centre, as the measurement does, while the line is drawn
  // from m_overrideCenter.
  KyGeVector2d direction = (onCircle - center).normal();
  // Two parallel pieces of line with a step between them at the jog point.
  auto along = [&](const KyGePoint2d& from, double offset) {
    // Carries a point parallel to the direction until it is level with the jog, then on by the
    // offset. With direction (1,0), drawn centre (0,0), jog (10,1), chord point (20,2) and half
    // 1.25, the step runs from (8.75,0) to (11.25,2).
    return from + direction * ((jog - from).dotProduct(direction) + offset);
  };
  double half = 0.5 * drawing.arrowSize();
  KyGePoint2d before = along(drawnCenter, -half), behind = along(onCircle, half);
  drawing.placeText(behind + (onCircle - behind) * 0.5, direction.angle());
  drawing.line(drawnCenter, before);
  drawing.line(before, behind);
  drawing.lineAroundText(behind, onCircle);
  drawing.arrow(onCircle, direction, DimArrow::First);
}

KyDbDiametricDimension::KyDbDiametricDimension(const KyGePoint3d& chordPoint, const KyGePoint3d& farChordPoint,
                                               double leaderLength, const wchar_t* text, KyDbObjectId style)
    : KyDbDimension(text, style),
      m_chordPoint(chordPoint),
      m_farChordPoint(farChordPoint),
      m_leaderLength(leaderLength) {}

double KyDbDiametricDimension::measurement() const { return m_chordPoint.distanceTo(m_farChordPoint); }
std::vector<KyGePoint3d*> KyDbDiametricDimension::definingPoints() { return {&m_chordPoint, &m_farChordPoint}; }
KyGePoint3d* KyDbDiametricDimension::associatedPoint(int index) { return index == 1 ? &m_chordPoint : nullptr; }
void KyDbDiametricDimension::moved(const DimMove& move) { m_leaderLength *= move.scale; }

void KyDbDiametricDimension::draw(DimDrawing& drawing) const {
  KyGePoint2d onCircle = drawing.toPlane(m_chordPoint);
  // No centre is stored: it is the middle between the two chord points, and drawRadius finds the
  // far end again by mirroring through it.
  KyGePoint2d center = onCircle + (drawing.toPlane(m_farChordPoint) - onCircle) * 0.5;
  drawRadius(drawing, center, onCircle, m_leaderLength, true, hasOwnTextPosition());
}
