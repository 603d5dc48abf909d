// Dimensions along a straight line: lengths, diameters measured as lengths, ordinates.

#include "platform/host/geometry/ge.h"
#include "v8/dimension/dimension_import.h"

// How the dimension lines of one element lie.
struct MsDimensionImport::LinearFrame {
  KyGeVector3d outwards;  // along the extension lines
  KyGePoint3d linePoint;  // of the next dimension
  double rotation = 0.0;
  double oblique = 0.0;
};

// Turns n points into n - 1 host dimensions that share one frame, worked out once from the
// element's axes and height.
Status MsDimensionImport::convertLinear() {
  if (m_points.size() < 2) return Status::Ok;
  KyGeVector3d extension = m_record.axisY();
  // In three dimensions the extension lines follow the text angle, counted from the x axis: pi / 2
  // gives (0, 1, 0) in the element's axes.
  if (m_element.is3d() && m_record.textAngle) {
    extension = m_record.axis({std::cos(*m_record.textAngle), std::sin(*m_record.textAngle), 0.0});
  }
  const KyGeVector3d normal = getNormal();
  const KyGeVector3d toLine = extension * m_record.height;
  // At height zero the dimension line runs through the first point and gives no direction, so one
  // square to the x axis in the plane is taken.
  const KyGeVector3d outwards = (toLine.isZeroLength() ? normal.crossProduct(m_record.axisX()) : toLine).normal();
  // The slant is taken modulo pi, since extension lines that go up or down lie alike: 3 pi / 2 and
  // pi / 2 both give pi / 2.
  LinearFrame frame{outwards, toHost(m_points[0].point + toLine), angleInPlane(m_record.axisX(), normal),
                    std::fmod(m_record.axisX().angleTo(outwards, normal), kPi)};

  const std::size_t last = m_points.size() - 1;
  for (std::size_t i = 1; i <= last; ++i) {
    const Segment segment{i, placeInChain(i, last)};
    // Stacked dimensions start at point 0, others at the point before: four points give 0-1, 0-2,
    // 0-3 or 0-1, 1-2, 2-3.
    if (Status status = convertLinearSegment(segment, m_style.isStacked ? 0 : i - 1, frame); failed(status))
      return status;
  }
  return Status::Ok;
}

Status MsDimensionImport::convertLinearSegment(const Segment& segment, std::size_t first, LinearFrame& frame) {
  const std::size_t second = segment.point;
  auto dimension = append(makeLinearDimension(frame.rotation, {hostPoint(first), hostPoint(second)}, frame.linePoint,
                                              getNormal(), segment.place, m_dimStyle));
  if (!dimension) return dimension.status();
  recordSegment(*dimension, segment.point);
  placeInPlane(*dimension, hostPoint(first));
  dimension->setOblique(frame.oblique);
  dimension->setDimse1(m_points[first].isWitnessHidden);
  dimension->setDimse2(m_points[second].isWitnessHidden);
  const DimJustification justification = m_points[segment.point].justification;
  applyJustification(*dimension, justification);
  applyText(*dimension, segment.point);
  applyDimensionOverrides(*dimension, segment);
  // The step is asked of the finished dimension, after its text and overrides. The frame is passed
  // by reference, so the next segment lies further out.
  if (m_style.isStacked) frame.linePoint = frame.linePoint + frame.outwards * stackStep(*dimension);

  // placeLinearText needs the id to open the dimension again after the close.
  const KyDbObjectId id = dimension->objectId();
  dimension.close();  // only what it draws now tells how wide its text is
  return justification == DimJustification::Free ? placeLinearText(id, segment.point) : Status::Ok;
}

// Where its own text stands; the value alone begins at an offset from the start of the dimension line.
Status MsDimensionImport::placeLinearText(KyDbObjectId id, std::size_t point) const {
  const KyDbOpened<KyDbLinearDimension> dimension(id, OpenMode::Write);
  if (!dimension) return dimension.status();
  KyGePoint3d position;
  if (const auto found = m_texts.find(point); found != m_texts.end()) {
    const Text& text = found->second;
    position = textCentreFromRecord(*dimension, text.location, text.direction, text.attachment);
  } else {
    const KyGeVector3d along = m_record.axisX().normal();
    const KyGeVector3d offset = hostTextOffset(point) + computeTextLift(*dimension, along);
    // When no position can be computed, the text goes back to the host's centred place, dimjust 0.
    if (failed(computeRotatedTextPosition(*dimension, along, offset, position))) return dimension->setDimjust(0);
  }
  return dimension->setTextPosition(position);
}

Status MsDimensionImport::convertDiameterLinear() {
  // The points are the centre, one end, and then either the other end or a place for the dimension
  // line.
  if (m_points.size() < 3) return Status::InvalidInput;
  const bool isThroughCentre = m_record.kind == dimkind::kDiameterInView;
  const KyGePoint3d centre = hostPoint(0);
  const KyGePoint3d first = hostPoint(1);
  // In view, the second end is the first one mirrored at the centre: 8 with the centre at 5 gives
  // 2.
  const KyGePoint3d second = isThroughCentre ? centre - (first - centre) : hostPoint(2);
  const KyGePoint3d linePoint = isThroughCentre ? hostPoint(2) : centre;
  const double rotation = angleInPlane(second - first, getNormal());
  const auto dimension =
      append(std::make_unique<KyDbRotatedDimension>(rotation, first, second, linePoint, nullptr, m_dimStyle));
  if (!dimension) return dimension.status();
  placeInPlane(*dimension, first);
  applyJustification(*dimension, DimJustification::Centred);
  applyText(*dimension, 0);
  // Read after applyText, so that the sign also goes before a text of its own. %%c is the host's
  // diameter sign and <> the measured value: "5 max" becomes "%%c5 max", and an empty text
  // "%%c<>".
  const KyString& text = dimension->textOverride();
  dimension->setTextOverride(L"%%c" + (text.isEmpty() ? KyString(L"<>") : text));
  applyDimensionOverrides(*dimension, {});
  return Status::Ok;
}

// The leaders run along the element's x axis.
Status MsDimensionImport::convertOrdinate() {
  const DimOrdinateAxes axes(m_record.axisX(), m_record.axisY(), getNormal());
  const KyGeVector3d across = m_element.is3d() ? m_record.axisY() : axes.measured;
  const double start = m_style.hasStartValue() ? convertLengthDgn2Dwg(m_style.settings.value1057) : 0.0;
  // The origin moves back by the start value: a start of 100 makes the first point read 100, and
  // one 10 further on 110.
  const KyGePoint3d origin = hostPoint(0) - axes.measured.normal() * start;
  DimLeaderSpread spread(axes.measured, m_style.textHeight);
  for (std::size_t i = 0; i < m_points.size(); ++i) {
    const DimPoint& at = m_points[i];
    // A hidden point gets no dimension, but the others keep their numbers, by which their texts
    // are applied.
    if (at.isWitnessHidden) continue;
    const KyGeVector3d aside = m_style.isStacked ? spread.stepAside(i, at.point) : KyGeVector3d();
    const KyGePoint3d end = at.point + aside + m_record.axisX() * at.textOffset.x + across * at.textOffset.y;
    const auto dimension =
        append(std::make_unique<KyDbOrdinateDimension>(axes.usesX, hostPoint(i), toHost(end), nullptr, m_dimStyle));
    if (!dimension) return dimension.status();
    recordSegment(*dimension, i);
    placeInPlane(*dimension, hostPoint(0));
    dimension->setOrigin(origin);
    dimension->setAxisRotation(axes.rotation);
    applyText(*dimension, i);
    applyDimensionOverrides(*dimension, {i});
  }
  return Status::Ok;
}
