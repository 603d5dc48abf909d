// Dimensions along a straight line: lengths, diameters measured as lengths, ordinates.
#include <cmath>

#include "common/dimensions/dimension_geometry.h"
#include "core/values/units.h"
#include "platform/host/geometry/ge.h"
#include "v7/annotation/dimension_import.h"

// How the dimension lines of one element lie.
struct MsV7DimensionImport::LinearFrame {
  KyGeVector3d along;  // the dimension line, as its text is read
  KyGeVector3d normal;
  // Some point of the element's plane, in host coordinates. createLinear takes the first point for
  // it, and placeInPlane gets it together with normal.
  KyGePoint3d inPlane;
  double oblique = kPi / 2;  // of the extension lines, from the dimension line
};

// Makes one host dimension for each point after the first. In a chain each dimension starts where
// the last one ended; in a stack each starts at the first point and its line lies one step further
// out. Points at 0, 10 and 25 along the line give 10 and 15 chained, but 10 and 25 stacked.
Status MsV7DimensionImport::createLinear() {
  KyGePoint3d first;
  KyGePoint3d next;
  // An element with too few points is passed over with Ok, not reported as an error. A point that
  // cannot be read later in the loop ends the run the same way, and the dimensions appended before
  // it stay.
  if (m_points.size() < 2 || !getPoint(0, first) || !getPoint(1, next)) return Status::Ok;

  const KyGeVector3d toLine = axisY() * m_points[0].offset;
  // With no offset the dimension line runs through the first point and toLine has no direction, so
  // the y axis stands in. A negative offset turns outwards round, which keeps stacked lines moving
  // away from the measured points.
  const KyGeVector3d outwards = (toLine.isZeroLength() ? axisY() : toLine).normal();
  const KyGeVector3d normal = linearNormal();
  LinearFrame frame{readable(axisX(), normal), normal, toHost(first)};
  // Both angles are taken from the same reference, so their difference is the slant against the
  // dimension line: outwards at 120 degrees and the x axis at 30 give 90, which is upright. In 3D
  // the upright default stays.
  if (!m_element.is3D()) frame.oblique = angleInPlane(outwards, frame.normal) - angleInPlane(axisX(), frame.normal);

  KyGePoint3d linePoint = toHost(first + toLine);
  // The side comes from outwards alone, so the sign of the stored step must not count a second
  // time.
  const KyGeVector3d step = outwards * std::abs(convertLengthDgn2Dwg(m_record.stackStep));
  const std::size_t last = m_points.size() - 1;
  Extension from{toHost(first), m_points[0].isSuppressed};
  for (std::size_t i = 1; i <= last; ++i) {
    if (!getPoint(i, next)) return Status::Ok;
    const Extension to{toHost(next), m_points[i].isSuppressed};
    // The first dimension stays on linePoint itself. From the second on each moves by one step, so
    // with i = 3 the line lies two steps out.
    if (i > 1 && m_record.isStacked) linePoint = linePoint + step;
    // Centred text goes with exchanged ends: the points are handed over in reverse, each with its
    // own suppression flag, and applyTerminators swaps the arrowheads to match.
    const Segment segment{
        .point = i, .place = placeInChain(i, last), .isExchanged = m_points[i].text == DimJustification::Centred};
    const Status status = segment.isExchanged ? createLinearSegment(segment, to, from, linePoint, frame)
                                              : createLinearSegment(segment, from, to, linePoint, frame);
    if (failed(status)) return status;
    if (!m_record.isStacked) from = to;
  }
  return Status::Ok;
}

Status MsV7DimensionImport::createLinearSegment(const Segment& segment, const Extension& first, const Extension& second,
                                                const KyGePoint3d& linePoint, const LinearFrame& frame) {
  // The same angle turns the dimension line and, where the host does not do it alone, the text.
  const double rotation = angleInPlane(frame.along, frame.normal);
  KyDbOpened<KyDbLinearDimension> dimension = append(makeLinearDimension(
      rotation, {first.point, second.point}, linePoint, frame.normal, segment.place, m_file->getDimStyleId()));
  if (!dimension) return dimension.status();
  const KyDbObjectId id = dimension->objectId();
  // Links the host dimension to the point that it ends at, so the index must be that of the point
  // and not a running number of dimensions.
  m_file->markDwgDimension(id, segment.point);
  applyDimensionText(*dimension, segment.point);
  placeInPlane(*dimension, frame.normal, frame.inPlane);
  // Plain values of an open dimension: nothing here can fail. A text that the host turns by itself goes on doing so.
  const bool isTurnedByHost = readableInPlane(frame.along, frame.normal).isEqualTo(frame.along);
  // Only an aligned dimension whose text the host would read in the same direction is left without
  // a rotation; a fixed one would stop the text from following the line.
  if (!KyDbAlignedDimension::cast(&*dimension) || !isTurnedByHost) dimension->setTextRotation(rotation);
  dimension->setOblique(frame.oblique);
  dimension->setDimse1(first.isSuppressed);
  dimension->setDimse2(second.isSuppressed);
  const MsV7DimPoint& point = m_points[segment.point];
  applyJustification(*dimension, point.text);
  // The style has to be complete before the dimension is closed below, because text height and gap
  // decide what is drawn and so where free text goes.
  if (Status status = applyDimensionStyle(*dimension, segment); failed(status)) return status;
  if (point.text != DimJustification::Free) return Status::Ok;

  // Only what the dimension draws when it is closed tells how wide its text is.
  dimension.close();
  // The first handle ended with close, so the dimension is opened again by its id, and this can
  // fail on its own.
  dimension = KyDbOpened<KyDbLinearDimension>(id, OpenMode::Write);
  if (!dimension) return dimension.status();
  KyGePoint3d position;
  // The point's offset shifts the text along the line, and the lift moves it off the line by what
  // the drawn text needs.
  const KyGeVector3d offset = axisX() * convertLengthDgn2Dwg(point.offset) + computeDrawnTextLift(*dimension, axisX());
  // Where no position can be worked out, the text falls back to the host's centred justification
  // instead of failing the import.
  if (failed(computeRotatedTextPosition(*dimension, axisX(), offset, position))) return dimension->setDimjust(0);
  return dimension->setTextPosition(position);
}

// Measures between two opposite points of the circle, centre plus and minus the radius. The point
// on the circle gives only the length of the radius; the direction comes from where the text
// stands relative to the chosen axes.
Status MsV7DimensionImport::createDiameterLinear() {
  KyGePoint3d centre;
  KyGePoint3d onCircle;
  KyGePoint3d text;
  if (!getPoint(0, centre) || !getPoint(1, onCircle) || !getPoint(2, text)) return Status::Ok;

  // Where the text stands decides which diameter is measured.
  const bool isOblique = m_record.planeSource >= 2;
  const bool hasOwnAxes = isOblique || !isSeenFromView();
  const KyGeVector3d x = hasOwnAxes ? axisX() : viewAxis(KyGeVector3d::kUnitX);
  const KyGeVector3d y = hasOwnAxes ? axisY() : viewAxis(KyGeVector3d::kUnitY);
  const KyGeVector3d toText = text - centre;
  const double right = toText.dotProduct(x);
  const double up = toText.dotProduct(y);
  KyGeVector3d along = (x * right + y * up).normal();
  // Here the line runs through the centre towards the text. Without the oblique plane it is
  // reversed, which puts the first extension point on the side away from the text.
  if (m_record.kind == dimkind::kDiameterAlong) {
    if (!isOblique) along = -along;
  } else if (isOblique) {
    // The direction to the text turned by a quarter: right 3 and up 4 become -4 and 3 before
    // scaling to unit length.
    along = (y * right - x * up).normal();
  } else {
    // Text that stands more to the side than above gets a line along y: right 5 and up 2 choose y.
    // Equal distances choose x.
    along = std::abs(up) < std::abs(right) ? y : x;
  }
  // Text right at the centre has no direction, and a zero vector would make both extension points
  // fall together.
  if (along.isZeroLength()) along = x;

  const KyGeVector3d radius = along * onCircle.distanceTo(centre);
  const KyGePoint3d first = toHost(centre + radius);
  const KyGeVector3d normal = linearNormal();
  // The text point also serves as the point that the dimension line passes through.
  auto made = std::make_unique<KyDbRotatedDimension>(angleInPlane(along, normal), first, toHost(centre - radius),
                                                     toHost(text), nullptr, m_file->getDimStyleId());
  const KyDbOpened<KyDbRotatedDimension> dimension = append(std::move(made));
  if (!dimension) return dimension.status();
  placeInPlane(*dimension, normal, first);
  if (m_element.is3D()) dimension->setTextRotation(angleInPlane(readable(along, normal), normal));  // takes any angle
  applyJustification(*dimension, DimJustification::Centred);
  applyDimensionText(*dimension, 0);
  return applyDimensionStyle(*dimension, {});
}

// The leaders run along the element's x axis.
Status MsV7DimensionImport::createOrdinate() {
  // The first point is the common origin that the others are measured from. It goes through the
  // loop as well and gets a dimension of its own unless it is suppressed.
  KyGePoint3d point;
  if (!getPoint(0, point)) return Status::Ok;
  const KyGePoint3d origin = toHost(point);
  const KyGeVector3d normal = getNormal();
  const DimOrdinateAxes axes(axisX(), axisY(), normal);
  // One spread serves the whole loop, so that leaders of neighbouring points can be set apart from
  // each other.
  DimLeaderSpread spread(axes.measured, m_record.textHeight);
  for (std::size_t i = 0; i < m_points.size(); ++i) {
    // Tested before getPoint, so a suppressed point that cannot be read does not end the run, and
    // it takes no part in the spreading.
    if (m_points[i].isSuppressed) continue;
    if (!getPoint(i, point)) return Status::Ok;
    const KyGeVector3d aside = m_record.isStacked ? spread.stepAside(i, point) : KyGeVector3d();
    const KyGePoint3d end = point + axisX() * m_points[i].offset + aside;
    auto made = std::make_unique<KyDbOrdinateDimension>(axes.usesX, toHost(point), toHost(end), nullptr,
                                                        m_file->getDimStyleId());
    const KyDbOpened<KyDbOrdinateDimension> dimension = append(std::move(made));
    if (!dimension) return dimension.status();
    m_file->markDwgDimension(dimension->objectId(), i);
    placeInPlane(*dimension, normal, origin);
    dimension->setOrigin(origin);  // neither can fail
    dimension->setAxisRotation(axes.rotation);
    applyDimensionText(*dimension, i);
    if (Status status = applyDimensionStyle(*dimension, {.point = i}); failed(status)) return status;
  }
  return Status::Ok;
}
