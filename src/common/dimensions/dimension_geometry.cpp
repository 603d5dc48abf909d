/*
 * Builds host dimensions from measured points and works out where their texts, leaders, extension
 * lines and centre marks lie. The text functions rest on drawnTextHeight and on a width measured
 * with a temporary text, so the settings and the text style must be in place before they are
 * asked. Texts above the line get their distance from one shared helper, which is added for a
 * drawn text and taken off again to find where a value begins. Text sizes that come in units of
 * the design pass through the running conversion first. Angles are radians, counted in the plane
 * of the dimension's normal.
 */
#include "common/dimensions/dimension_geometry.h"

#include <cmath>

#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/geometry/ge.h"

namespace {

// A scale of 0 counts as 1, since as a factor it would make the text height and the gap vanish.
double scaleOf(const KyDbDimension& dimension) {
  return std::abs(dimension.dimscale()) < kTiny ? 1.0 : std::abs(dimension.dimscale());
}

// The paragraph texts that the dimension draws.
template <class Visit>
Status forEachDrawnText(const KyDbDimension& dimension, Visit visit) {
  if (dimension.block().isNull()) return Status::NullObjectId;
  const KyDbOpened<KyDbBlockTableRecord> block(dimension.block(), OpenMode::Read);
  if (!block) return block.status();
  for (KyDbObjectId id : block->entityIds()) {
    // Lines, arrowheads and other entities of the block don't open as a paragraph text and are
    // passed over.
    if (const KyDbOpened<KyDbMText> text(id, OpenMode::Read); text) visit(*text);
  }
  return Status::Ok;
}

// Lays the value out in a temporary text that is not added to a drawing, with the dimension's own
// style and text override. The size is written only when each step succeeded.
Status measureValue(const KyDbDimension& dimension, double textHeight, KyGePoint2d& size) {
  KyString shown;
  if (Status status = dimension.formatMeasurement(shown, dimension.textOverride()); failed(status)) return status;
  KyDbMText text;
  if (Status status = text.setContents(shown); failed(status)) return status;
  if (Status status = text.setTextHeight(textHeight); failed(status)) return status;
  if (Status status = text.setTextStyle(dimension.dimtxsty()); failed(status)) return status;
  size = {text.actualWidth(), text.actualHeight()};
  return Status::Ok;
}

// By the settings: a picture that came from a design can write the value in another way, or as lines of a block.
double drawnTextWidth(const KyDbDimension& dimension) {
  // A dimension without a block, or a value that can't be measured, has width 0. Callers that add
  // half the width then stay at the point they started from.
  KyGePoint2d size;
  const bool isDrawn = !dimension.block().isNull();
  return isDrawn && succeeded(measureValue(dimension, drawnTextHeight(dimension), size)) ? size.x : 0.0;
}

double lineAngleOf(const KyDbLinearDimension& dimension) {
  // A rotated dimension stores its angle. For the others the line runs along the two measured
  // points.
  if (const auto* rotated = KyDbRotatedDimension::cast(&dimension)) return rotated->rotation();
  return angleInPlane(dimension.secondExtensionPoint() - dimension.firstExtensionPoint(), dimension.normal());
}

bool turnsWithPoints(const DimLineEnds& measured, double rotation, const KyGeVector3d& normal) {
  // The product of sine and cosine vanishes at each multiple of 90 degrees, so one test covers
  // both axes of the plane.
  if (std::abs(std::sin(rotation) * std::cos(rotation)) < kTiny) return false;
  const KyGeVector3d along = directionInPlane(normal, rotation), across = normal.crossProduct(along);
  const KyGeVector3d between = measured.end - measured.start;
  const double rounding = convertLengthDgn2Dwg(1.0);  // version 7 has its points in whole units
  // The points must be apart along the line, and across it by no more than one design unit. If
  // that unit is 0.001, an offset of 0.0005 across is taken for rounding, while 0.002 keeps the
  // rotation.
  return std::abs(between.dotProduct(along)) > rounding && std::abs(between.dotProduct(across)) <= rounding;
}

// The two ends of the line that a dimension of a circle measures; false for other classes, derived ones too.
bool getCircleLine(const KyDbDimension& dimension, KyGePoint3d& start, KyGePoint3d& end) {
  // The class is compared exactly, which is what makes the static cast valid.
  if (dimension.isA() == KyDbRadialDimension::desc()) {
    const auto& radial = static_cast<const KyDbRadialDimension&>(dimension);
    return start = radial.center(), end = radial.chordPoint(), true;
  }
  if (dimension.isA() == KyDbRadialDimensionLarge::desc()) {
    const auto& radial = static_cast<const KyDbRadialDimensionLarge&>(dimension);
    return start = radial.center(), end = radial.chordPoint(), true;
  }
  if (dimension.isA() == KyDbDiametricDimension::desc()) {
    const auto& diametric = static_cast<const KyDbDiametricDimension&>(dimension);
    return start = diametric.chordPoint(), end = diametric.farChordPoint(), true;
  }
  return false;
}

}  // namespace

KyGeVector3d readableInPlane(const KyGeVector3d& direction, const KyGeVector3d& normal) {
  const double angle = angleInPlane(direction, normal);
  // Directions above 90 and up to 270 degrees are reversed: 180 becomes 0 and 270 becomes 90,
  // while 90 stays. The tolerance moves both limits the same way, so upright texts read from the
  // same side in spite of rounding.
  return angle > kPi / 2 + kTiny && angle <= 3 * kPi / 2 + kTiny ? -direction : direction;
}

double obliqueOf(const KyDbLinearDimension& dimension) {
  // An oblique angle of 0 stands for extension lines at a right angle, so callers get 90 degrees
  // and can use its sine.
  return std::abs(dimension.oblique()) < kTiny ? kPi / 2 : dimension.oblique();
}

void placeInPlane(KyDbDimension& dimension, const KyGeVector3d& normal, const KyGePoint3d& point) {
  dimension.setNormal(normal);  // neither can fail
  // The elevation is the distance of the plane from the origin along the normal: the point (3, 4,
  // 5) with the normal (0, 0, 1) gives 5.
  dimension.setElevation(point.toVector().dotProduct(normal));
}

KyGePoint3d pointOnArc(const KyGePoint3d& centre, const KyGePoint3d& towards, double radius, double turn,
                       const KyGeVector3d& axis) {
  // The other point only gives the direction, and its own distance has no effect. It must not
  // coincide with the centre.
  return centre + (towards - centre).normal().rotateBy(turn, axis) * radius;
}

std::unique_ptr<KyDbLinearDimension> makeLinearDimension(double rotation, const DimLineEnds& measured,
                                                         const KyGePoint3d& linePoint, const KyGeVector3d& normal,
                                                         DimPlace place, KyDbObjectId style) {
  const auto& [first, second] = measured;
  // An aligned dimension takes no rotation, so it is chosen only where the points alone give the
  // same line.
  if (place == DimPlace::Alone && turnsWithPoints(measured, rotation, normal)) {
    return std::make_unique<KyDbAlignedDimension>(first, second, linePoint, nullptr, style);
  }
  return std::make_unique<KyDbRotatedDimension>(rotation, first, second, linePoint, nullptr, style);
}

std::unique_ptr<KyDbCenteredArcDimension> makeArcDimension(DimArcMeasure measure, const DimArc& arc,
                                                           KyDbObjectId style) {
  // The middle tells the side, and goes on doing so when an arm moves. Two arms that lie on each other make a full
  // turn.
  const double sweep = (arc.first - arc.centre).angleTo(arc.second - arc.centre, arc.axis);
  // A sweep of 90 degrees puts the point at 45. For a full turn it lies opposite the arms, at 180
  // degrees, because half of 0 would put it on them.
  const double middle = sweep < kTiny ? kPi : sweep / 2;
  const KyGePoint3d through = pointOnArc(arc.centre, arc.first, arc.radius, middle, arc.axis);
  if (measure == DimArcMeasure::Length) {
    return std::make_unique<KyDbArcDimension>(arc.centre, arc.first, arc.second, through, nullptr, style);
  }
  return std::make_unique<KyDb3PointAngularDimension>(arc.centre, arc.first, arc.second, through, nullptr, style);
}

double computeLeaderLength(const KyGePoint3d& centre, const KyGePoint3d& onCircle, const KyGePoint3d& text) {
  // With a radius of 5 and a text 8 from the centre on the same ray, the leader is 3 long.
  return onCircle.distanceTo(centre) <= text.distanceTo(centre) ? text.distanceTo(onCircle) : 0.0;
}

DimOrdinateAxes::DimOrdinateAxes(const KyGeVector3d& leader, const KyGeVector3d& across, const KyGeVector3d& normal) {
  const double angle = angleInPlane(leader, normal);
  const KyGeVector3d planeX = normal.perpendicularVector();
  // A leader along the plane's y axis belongs to an x ordinate and one along the x axis to a y
  // ordinate. Any other direction turns the host's axes until their x axis follows the leader, and
  // the distance is then measured along the given vector.
  if (std::abs(std::cos(angle)) < kTiny) {
    usesX = true;
    measured = planeX;
  } else if (std::abs(std::sin(angle)) < kTiny) {
    measured = normal.crossProduct(planeX);
  } else {
    rotation = angle;
    measured = across;
  }
}

DimLeaderSpread::DimLeaderSpread(const KyGeVector3d& measured, double textHeight)
    : m_measured(measured), m_spacing(1.5 * std::abs(textHeight)) {}

KyGeVector3d DimLeaderSpread::stepAside(std::size_t index, const KyGePoint3d& point) {
  const double place = point.toVector().dotProduct(m_measured);
  // Room grows with each leader since the last free one. With a spacing of 3 and points at 0, 1, 2
  // and 10, the first stays, the next two move to 3 and 6, and the last stays because 10 is beyond
  // 9. The first leader asked has room 0 and stays too. An index below the last free one would
  // wrap around in the unsigned difference.
  const double room = m_spacing * static_cast<double>(index - m_lastFreeIndex.value_or(index));
  if (std::abs(place - m_lastFree) < room) return m_measured * (m_lastFree + room - place);
  m_lastFree = place;
  m_lastFreeIndex = index;
  return {};
}

std::vector<DimLineEnds> computeCentreMarkLines(const DimCentreMark& mark) {
  const KyGeVector3d right = mark.normal.perpendicularVector();
  const KyGeVector3d up = mark.normal.crossProduct(right);
  const double size = std::abs(mark.size);
  std::vector<DimLineEnds> lines;
  for (const KyGeVector3d& axis : {right, up}) lines.push_back({mark.centre + axis * size, mark.centre - axis * size});
  // With size 2, gap 1 and reach 10 the cross goes from -2 to 2 on both axes and each chosen side
  // gets a line from 3 to 10. A reach below 3 leaves the cross alone.
  const double start = size + mark.gap;
  if (mark.reach < start) return lines;
  using namespace centremark;
  for (const auto& [side, direction] : {std::pair{kRight, right}, {kLeft, -right}, {kUp, up}, {kDown, -up}}) {
    if (mark.sides & side) lines.push_back({mark.centre + direction * start, mark.centre + direction * mark.reach});
  }
  return lines;
}

double extensionOffsetBesideLength(double textHeight) {
  // The default is read once from fresh settings and kept for later calls.
  static const double kUsual = KyDbDimSettings().dimexo();
  return std::min(textHeight / 4, kUsual);
}

void applyExtensionOffset(KyDbDimSettings& settings, double offset, double textHeight) {
  // An offset of -3 switches on a fixed length of 3. An offset of 0 or more switches it off and
  // leaves the stored length alone.
  const bool hasLength = offset < 0.0;
  settings.setDimfxlenOn(hasLength);
  if (hasLength) settings.setDimfxlen(-offset);
  settings.setDimexo(hasLength ? extensionOffsetBesideLength(textHeight) : offset);
}

Status measureDimensionText(const KyDbDimension& dimension, double textHeight, KyGePoint2d& size) {
  return measureValue(dimension, std::abs(convertLengthDgn2Dwg(textHeight)), size);
}

double computeDimensionTextSpace(const KyDbDimension& dimension, double textHeight, double textOffset,
                                 DimTextDirection direction) {
  const double height = std::abs(convertLengthDgn2Dwg(textHeight));
  const double offset = std::abs(convertLengthDgn2Dwg(textOffset));
  KyGePoint2d size;
  const bool isMeasured = succeeded(measureDimensionText(dimension, textHeight, size));
  const auto* linear = KyDbLinearDimension::cast(&dimension);
  // Two text heights are enough for a single line; a taller value takes its own height and the
  // offset. With height 1 and offset 0.5, a value 3 high needs 3.5.
  if (!linear) return isMeasured && size.y > 2.0 * height ? offset + size.y : 2.0 * height;
  if (direction == DimTextDirection::AlongLine) {
    // One more text height is added here: the same value, 3 high with offset 0.5, needs 4.5.
    return isMeasured && size.y > 2.5 * height ? offset + size.y + height : 2.5 * height;
  }
  const double slope = std::sin(lineAngleOf(*linear));
  // Beside a level line the width of a horizontal text does not count, so its height decides, as
  // it does when nothing could be measured.
  if (!isMeasured || std::abs(slope) < kTiny) return 3.0 * height;
  const double across = std::sin(obliqueOf(*linear));
  // The space is counted along the extension lines. Where they lean by 30 degrees to the dimension
  // line, the sine is 0.5, and 2.5 heights across become 5 along them.
  if (2.5 * height > std::abs(slope * size.x) && std::abs(across) > kTiny) return std::abs(2.5 * height / across);
  // This is the text width projected onto the extension lines. For an upright dimension line with
  // extension lines at right angles the cosine is -1, and the whole width counts.
  return std::abs(std::cos(obliqueOf(*linear) + lineAngleOf(*linear)) * size.x);
}

Status computeRotatedTextPosition(const KyDbLinearDimension& dimension, const KyGeVector3d& along,
                                  const KyGeVector3d& offset, KyGePoint3d& position) {
  KyGeMatrix3d toWorld;
  dimension.planeMatrix(toWorld);
  // The crossing is computed in the plane's coordinates, where it has two dimensions, and the
  // start is taken back to the world before the world vectors are added.
  const KyGeMatrix3d toPlane = toWorld.inverse();
  const KyGePoint3d measured = dimension.firstExtensionPoint().transformBy(toPlane);
  const KyGePoint3d onLine = dimension.dimensionLinePoint().transformBy(toPlane);
  const KyGeVector2d line = atAngle(lineAngleOf(dimension));
  const KyGeVector2d extension = atAngle(lineAngleOf(dimension) + obliqueOf(dimension));
  const double across = line.cross(extension);
  if (std::abs(across) < kTiny) return Status::InvalidInput;
  // The distance from the measured point along the extension line to the dimension line. With a
  // level line through (7, 3), an upright extension line and the measured point (2, 0), it is 3
  // and the start is (2, 3). Parallel lines would divide by zero and have returned before.
  const double reach = line.cross({onLine.x - measured.x, onLine.y - measured.y}) / across;
  KyGePoint3d start{measured.x + extension.x * reach, measured.y + extension.y * reach, onLine.z};
  position = start.transformBy(toWorld) + along * (0.5 * drawnTextWidth(dimension)) + offset;
  return Status::Ok;
}

KyGePoint3d textCentreFromRecord(const KyDbDimension& dimension, const KyGePoint3d& location,
                                 const KyGeVector3d& direction, TextAttachment attachment) {
  // The attachments run in rows of three, so the remainder is the column. For a width of 4 the
  // centre lies 2 ahead of a left end, 2 behind a right end, and at the location itself for the
  // middle.
  const int column = (static_cast<int>(attachment) - 1) % 3;  // left, centre, right
  return location + direction * (drawnTextWidth(dimension) / 2 * (1 - column));
}

KyGePoint3d findRadialTextPoint(const KyDbDimension& dimension) {
  KyGePoint3d start;
  KyGePoint3d end;
  if (!getCircleLine(dimension, start, end)) return dimension.textPosition();
  if (start.distanceTo(end) < kTiny) return {};
  KyGeMatrix3d plane;
  dimension.planeMatrix(plane);
  const KyGeVector3d level = KyGeVector3d(KyGeVector3d::kUnitX).transformBy(plane);
  KyGePoint3d point;
  const KyGeLine3d line(start, end - start);
  // The level line runs through the text along the plane's x axis. A radius from (0, 0) towards
  // (3, 3) with its text at (7, 5) gives (5, 5); a level radius has no such crossing.
  return line.intersectWith(KyGeLine3d(dimension.textPosition(), level), point) ? point : dimension.textPosition();
}

double drawnTextHeight(const KyDbDimension& dimension) {
  const KyDbOpened<KyDbTextStyleTableRecord> style(dimension.dimtxsty(), OpenMode::Read);
  // A height fixed in the text style is taken as it stands. Otherwise the dimension's own height
  // is multiplied by its scale: 2.5 at scale 2 gives 5.
  const bool isFixed = style && std::abs(style->textSize()) >= kTiny;
  return std::abs(isFixed ? style->textSize() : dimension.dimtxt() * scaleOf(dimension));
}

namespace {

KyGeVector3d liftFor(const KyDbDimension& dimension, const KyGeVector3d& along, double height) {
  if (dimension.dimtad() == 0) return {};
  // The height comes in already scaled, and only the gap still needs it: gap 1, scale 2 and height
  // 4 give 4. Above is meant as the text is read, so a line that runs from right to left gets the
  // same lift.
  const double lift = std::abs(dimension.dimgap()) * scaleOf(dimension) + height / 2;
  const KyGeVector3d& normal = dimension.normal();
  return normal.crossProduct(readableInPlane(along, normal)) * lift;
}

}  // namespace

KyGeVector3d computeTextLift(const KyDbDimension& dimension, const KyGeVector3d& along) {
  return liftFor(dimension, along, drawnTextHeight(dimension));
}

KyGeVector3d computeDrawnTextLift(const KyDbDimension& dimension, const KyGeVector3d& along) {
  double height = drawnTextHeight(dimension);
  (void)forEachDrawnText(dimension, [&](const KyDbMText& text) {  // without a picture it is one line
    // Only a text with a paragraph break can raise the height. A single line keeps the nominal
    // one, so the result equals that of computeTextLift.
    if (text.contentsText().contains(L"\\P")) height = std::max(height, text.actualHeight());
  });
  return liftFor(dimension, along, height);
}

Status computeLinearTextPoint(const KyDbDimension& dimension, const KyGeVector3d& along, KyGePoint3d& point) {
  if (dimension.block().isNull()) return Status::NullObjectId;
  // The text position is the centre, so half the width and the lift are taken off to get back to
  // the beginning on the line.
  point = dimension.textPosition() - along * (drawnTextWidth(dimension) / 2) - computeTextLift(dimension, along);
  return Status::Ok;
}

DimTolerance findToleranceMode(const KyDbDimSettings& settings) {
  // Limits come first and hide the other switch. The last comparison is exact on purpose, as
  // lowerDimTolerance keeps deviations apart by as little as 1e-9.
  if (settings.dimlim()) return DimTolerance::Limits;
  if (!settings.dimtol()) return DimTolerance::None;
  return settings.dimtp() == settings.dimtm() ? DimTolerance::Symmetric : DimTolerance::Deviations;
}

std::pair<KyGePoint3d, KyGePoint3d> computeAngularExtensionPoints(DimLineEnds first, DimLineEnds second,
                                                                  const KyGePoint3d& centre,
                                                                  const KyGePoint3d& arcPoint,
                                                                  const KyGeVector3d& normal) {
  // A line has no direction of its own, so the first is reversed when the two point away from each
  // other. The angle between them is then at most 90 degrees, possibly counted the long way round.
  if ((first.end - first.start).dotProduct(second.end - second.start) < 0.0) std::swap(first.start, first.end);
  double angle = (first.end - first.start).angleTo(second.end - second.start, normal);
  if (angle > kPi) {
    // An angle of 330 degrees from first to second is 30 from second to first, so the lines change
    // places.
    angle = 2 * kPi - angle;
    std::swap(first, second);
  }
  const KyGeVector3d toArc = arcPoint - centre;
  // On the arc, on the side of the centre where the arc point lies between the lines.
  const auto onArc = [&](const DimLineEnds& line, bool isFirst) {
    // The end farther from the centre gives the direction, because the nearer one can lie on the
    // centre itself.
    const bool isStartFarther = centre.distanceTo(line.start) > centre.distanceTo(line.end);
    const KyGeVector3d direction = ((isStartFarther ? line.start : line.end) - centre).normal();
    if (direction.isZeroLength()) return line.end;
    const double turn = isFirst ? direction.angleTo(toArc, normal) : toArc.angleTo(direction, normal);
    // Take lines at 0 and 60 degrees and an arc point at 90. For the first line the turn is 90,
    // neither below 60 nor above 240, so its point goes to the opposite side, at 180. For the
    // second it is 330, so its point stays at 60.
    const bool isOnThisSide = turn < angle || turn > angle + kPi;
    return centre + direction * (isOnThisSide ? toArc.length() : -toArc.length());
  };
  std::pair<KyGePoint3d, KyGePoint3d> points{onArc(first, true), onArc(second, false)};
  // In that example the way from 180 to 60 is 240 degrees, so the points are exchanged, and the
  // arc from 60 to 180 contains the arc point at 90.
  if ((points.first - centre).angleTo(points.second - centre, normal) > kPi) std::swap(points.first, points.second);
  return points;
}

bool angularPointsNeedSwap(const KyGePoint3d& centre, const KyGePoint3d& arcPoint, const KyGePoint3d& first,
                           const KyGePoint3d& second, const KyGeVector3d& normal) {
  const double radius = centre.distanceTo(arcPoint);
  if (radius < kTiny || first.isEqualTo(centre) || second.isEqualTo(centre)) return false;
  // Both points are moved onto the circle and seen from the arc point. With points at 0 and 90
  // degrees and the arc point at 45, the angle between the views is 225 degrees, so they stay. An
  // arc point at 225 degrees sees them 45 apart, and they must change places.
  const KyGeVector3d toFirst = centre + (first - centre).normal() * radius - arcPoint;
  const KyGeVector3d toSecond = centre + (second - centre).normal() * radius - arcPoint;
  // An arc point that falls on one of the two gives no view direction, and the order is left
  // alone.
  return !toFirst.isZeroLength() && !toSecond.isZeroLength() && toFirst.angleTo(toSecond, normal) < kPi;
}

MsQuaternion linearPlaneQuaternion(const KyGeVector3d& normal, double angle) {
  const KyGeMatrix3d toWorld = KyGeMatrix3d::planeToWorld(normal);
  KyGeMatrix3d axes;
  axes.setAxes({}, KyGeVector3d{std::cos(angle), std::sin(angle), 0.0}.transformBy(toWorld).normal(),
               KyGeVector3d{-std::sin(angle), std::cos(angle), 0.0}.transformBy(toWorld).normal(), normal);
  // The axes form a rotation, so the transposed matrix is its inverse; the design's quaternion is
  // made from that one.
  return MsQuaternion().setFromMatrix(axes.transpose());
}

KyGeVector3d dimensionNormal(const KyGeVector3d& axis) {
  // The tolerance keeps a trace of rounding in z from reversing the normal of an upright plane.
  return axis.z < -kTiny ? -axis : axis;  // an upright plane keeps its side
}

KyGeVector3d viewPlaneNormal(const KyGeMatrix3d& viewRotation) {
  // Written as a negation, the test also catches a determinant that is not a number, besides flat
  // and mirrored matrices. They all get the world's z axis, and the inverse is taken only of a
  // matrix that has one.
  if (!(viewRotation.determinant() >= kTiny)) return KyGeVector3d::kUnitZ;
  return KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(viewRotation.inverse()).normal();
}
