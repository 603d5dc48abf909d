// Dimensions of angles, arcs, radii and diameters, and centre marks.
#include <cmath>

#include "common/dimensions/dimension_geometry.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "v7/annotation/dimension_import.h"
#include "v7/annotation/radius_point.h"
#include "v7/geometry/round_element.h"

// Point 0 is the centre, point 1 the start, and each later point ends one arc dimension. As in
// createLinear, a chain moves the start along, whereas a stack keeps it and enlarges the radius.
Status MsV7DimensionImport::createAngular() {
  KyGePoint3d centre;
  KyGePoint3d first;
  KyGePoint3d next;
  if (m_points.size() < 3 || !getPoint(0, centre) || !getPoint(1, first)) return Status::Ok;
  const KyGeVector3d normal = getNormal();
  // The offset of the first measured point is a distance beyond it along the radius. Both are
  // design lengths, so they are added before the conversion.
  double radius = convertLengthDgn2Dwg(centre.distanceTo(first) + m_points[1].offset);
  // A record without a step gets one worked out from each finished dimension at the end of the
  // loop; until then step is zero, and the first pass does not use it.
  const bool hasStep = std::abs(m_record.stackStep) >= kTiny;
  double step = hasStep ? std::abs(convertLengthDgn2Dwg(m_record.stackStep)) : 0.0;
  const KyGePoint3d hostCentre = toHost(centre);
  const KyGePoint3d inPlane = toHost(first);
  KyGePoint3d from = inPlane;
  for (std::size_t i = 2; i < m_points.size(); ++i) {
    if (!getPoint(i, next)) return Status::Ok;
    // The first arc keeps the base radius. With radius 20 and step 5 the third arc lies at 30.
    if (i > 2 && m_record.isStacked) radius += step;
    const KyGePoint3d to = toHost(next);
    const DimArcMeasure measure = m_record.measuresAngle ? DimArcMeasure::Angle : DimArcMeasure::Length;
    const KyDbOpened<KyDbCenteredArcDimension> dimension =
        append(makeArcDimension(measure, {hostCentre, from, to, radius, normal}, m_file->getDimStyleId()));
    if (!dimension) return dimension.status();
    m_file->markDwgDimension(dimension->objectId(), i);
    placeInPlane(*dimension, normal, inPlane);
    applyDimensionText(*dimension, i);
    const MsV7DimPoint& point = m_points[i];
    applyJustification(*dimension, point.text);
    // Keeps centred text between the extension lines even where the host would find it too tight.
    if (point.text == DimJustification::Centred) dimension->setDimtix(true);
    const Segment segment{
        .point = i, .place = i == 2 ? DimPlace::First : DimPlace::Middle, .isAngle = m_record.measuresAngle};
    if (Status status = applyDimensionStyle(*dimension, segment); failed(status)) return status;
    if (point.text == DimJustification::Free) {  // once it is known how high the text is
      // The offset is a length along the arc, and dividing by the radius makes it an angle: 5 on a
      // radius of 10 turns by 0.5 radians. A radius near zero has no usable angle and would divide
      // by zero.
      const double turn = radius < kTiny ? 0.0 : convertLengthDgn2Dwg(point.offset) / radius;
      const KyGePoint3d onArc = pointOnArc(hostCentre, to, radius, turn, normal);
      // The tangent at that place, square to the radius in the plane of the dimension; the text is
      // lifted relative to it.
      const KyGeVector3d along = normal.crossProduct(onArc - hostCentre).normal();
      dimension->setTextPosition(onArc + computeTextLift(*dimension, along));
    }
    // Has to follow applyDimensionStyle, because the room needed depends on the text as it is
    // finally set. The result serves the next arc of the stack.
    if (!hasStep) {
      step = computeDimensionTextSpace(*dimension, m_record.textHeight, m_record.stackedTextOffset,
                                       DimTextDirection::AlongLine);
    }
    if (!m_record.isStacked) from = to;
  }
  return Status::Ok;
}

// Needs three points: centre, a point on the circle and the text. Unlike createDiametric it makes
// nothing when the text point cannot be had.
Status MsV7DimensionImport::createRadial() {
  KyGePoint3d centre;
  KyGePoint3d onCircle;
  KyGePoint3d text;
  if (!getPoint(0, centre) || !getPoint(1, onCircle) || !getPoint(2, text)) return Status::Ok;
  const KyGeVector3d normal = getNormal();
  // Has to come before the conversions below, so that the chord point and the leader length both
  // belong to the point facing the text.
  movePointOntoCircleDirection(centre, text, normal, onCircle);
  const KyGePoint3d hostCentre = toHost(centre);
  const KyGePoint3d chordPoint = toHost(onCircle);
  const KyGePoint3d textPoint = toHost(text);
  const double leader = computeLeaderLength(hostCentre, chordPoint, textPoint);
  const KyDbOpened<KyDbRadialDimension> dimension =
      append(std::make_unique<KyDbRadialDimension>(hostCentre, chordPoint, leader, nullptr, m_file->getDimStyleId()));
  if (!dimension) return dimension.status();
  placeInPlane(*dimension, normal, hostCentre);
  // Set explicitly, so that the text stands where the design has it and not where the leader
  // length alone would put it.
  dimension->setTextPosition(textPoint);  // cannot fail
  applyDimensionText(*dimension, 0);
  return applyDimensionStyle(*dimension, {});
}

// The text point is optional here. Without it the leader length is zero and the point on the
// circle is used as it is; a third point that exists but cannot be read makes no dimension.
Status MsV7DimensionImport::createDiametric() {
  KyGePoint3d centre;
  KyGePoint3d onCircle;
  if (!getPoint(0, centre) || !getPoint(1, onCircle)) return Status::Ok;
  const KyGeVector3d normal = getNormal();
  double leader = 0.0;
  if (m_points.size() > 2) {
    KyGePoint3d text;
    if (!getPoint(2, text)) return Status::Ok;
    // Worked out in design units and then converted, whereas createRadial passes points that are
    // already in host units.
    leader = convertLengthDgn2Dwg(computeLeaderLength(centre, onCircle, text));
    movePointOntoCircleDirection(centre, text, normal, onCircle);
  }
  // The second end is the first one mirrored at the centre: centre 5 and point 8 on an axis give
  // 2.
  const KyDbOpened<KyDbDiametricDimension> dimension = append(std::make_unique<KyDbDiametricDimension>(
      toHost(onCircle), toHost(centre - (onCircle - centre)), leader, nullptr, m_file->getDimStyleId()));
  if (!dimension) return dimension.status();
  placeInPlane(*dimension, normal, toHost(centre));
  applyDimensionText(*dimension, 0);
  return applyDimensionStyle(*dimension, {});
}

// Of the circle that the centre is tied to, where it is tied to one.
double MsV7DimensionImport::measuredRadius(const KyGePoint3d& centre, const KyGePoint3d& onCircle) const {
  // Reads the first point without checking that there is one; createCentreMark has fetched it with
  // getPoint before.
  const auto& tie = m_points[0].association;
  const MsV7Element* circle =
      tie && tie->kind == MsV7AssocPoint::Kind::Arc ? m_file->findElementById(tie->elementId) : nullptr;
  // The casts below are unchecked, so the type has to be established here. Other ties, and
  // elements that are not found, fall back to the distance between the two points.
  const bool isRound = circle && (circle->getType() == v7::type::kArc || circle->getType() == v7::type::kEllipse);
  if (!isRound) return onCircle.distanceTo(centre);
  // The dimension's own 3D flag selects the template, which takes for granted that the circle is
  // of the same kind. Of an ellipse the primary axis counts as the radius.
  return m_element.is3D() ? static_cast<const MsV7RoundElement<KyGePoint3d>*>(circle)->getPrimaryAxis()
                          : static_cast<const MsV7RoundElement<KyGePoint2d>*>(circle)->getPrimaryAxis();
}

// A cross, and lines from it past the circle where the element asks for them.
Status MsV7DimensionImport::createCentreMark() {
  KyGePoint3d centre;
  KyGePoint3d onCircle;
  if (!getPoint(0, centre) || !getPoint(1, onCircle)) return Status::Ok;
  // How far the lines run from the centre, in design units. All sizes of the mark stay in these
  // units, and only the computed line ends go through toHost.
  const double reach = measuredRadius(centre, onCircle) + m_record.extensionBeyond;
  DimCentreMark mark{centre, getNormal(), m_record.centreMarkSize, m_record.extensionOffset, reach};
  if (dimkind::isRound(m_record.kind)) mark.sides = m_record.centreMarkExtensions;
  // A negative size asks a plain centre mark for lines on all sides and overrides the flags taken
  // above.
  if (m_record.kind == dimkind::kCentreMark && m_record.centreMarkSize < 0.0) mark.sides = centremark::kAllSides;
  for (const DimLineEnds& ends : computeCentreMarkLines(mark)) {
    // The mark becomes separate lines, not a dimension, so no style is applied. If one cannot be
    // appended, those before it remain.
    const auto line = append(std::make_unique<KyDbLine>(toHost(ends.start), toHost(ends.end)), Record::No);
    if (!line) return line.status();
  }
  return Status::Ok;
}
