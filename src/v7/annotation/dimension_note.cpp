// Label lines, which become a text with length and direction of a line, and notes, which become a leader with a text.
// Plain values of host texts and leaders take anything, so that their setters cannot fail.
#include <cmath>

#include "common/dimensions/dimension_geometry.h"
#include "core/values/formats.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"
#include "v7/annotation/dimension_import.h"

namespace {

// Puts the value in place of the first star; further stars stay. Text without a star gives way to
// the value altogether, so an empty text yields the bare value, while "L = *" with 12.5 yields "L
// = 12.5".
KyString replaceStarWithValue(const KyString& text, const KyString& value) {
  const std::size_t star = text.find(L"*");
  return star == KyString::npos ? value : text.left(star) + value + text.mid(star + 1);
}

// Writes a length with as many decimals as the record's accuracy asks for. The caller has already
// converted and scaled it.
KyString lengthText(double length, const MsV7DimRecord& record) {
  const std::uint8_t code = decimalsToDimAccuracy(record.primaryAccuracy());
  const MsDimAccuracy accuracy = convertDimAccuracyDgn2Dwg(code);
  // Only code 0 and decimal accuracies with at least one place give a usable count. Anything else,
  // such as a fraction, is written with four places.
  const bool isKnown = code == 0 || (accuracy.kind == dimunits::kDecimal && accuracy.precision > 0);
  const int places = isKnown ? accuracy.precision : 4;
  // Halves go up, however the value is represented.
  const double scale = std::pow(10.0, places);
  // Lifts a value at or above the half by a twentieth of the last place, too little to reach
  // another digit otherwise. With two places 1.125 gives 112.5, becomes 1.1255 and is written
  // 1.13, while 1.124 stays 1.12.
  if (length * scale - std::floor(length * scale) >= 0.5) length += 0.05 / scale;
  return formatDecimal(length, places, record.keepsTrailingZeros);
}

// Takes radians. Without minutes it writes one decimal number, in which a right angle counts 90,
// or 100 in gradians; otherwise it splits the angle into degrees, minutes and seconds.
KyString angleText(double angle, const MsV7DimRecord& record) {
  if (!record.showsMinutes) {
    return formatDecimal(angle * (record.isInGradians ? 200.0 : 180.0) / kPi, 4, record.keepsTrailingZeros) + L"%%d";
  }
  KyString text;
  // The parts below are cut off, not rounded, so the rounding has to happen once up here. 29
  // degrees 59' 59.99996" then carries over to 30 degrees 0' 0.0000" and never shows 60 seconds.
  const double degrees = angle * 180.0 / kPi + 0.00005 / 3600.0;  // half of the last place
  const double minutes = (degrees - std::floor(degrees)) * 60.0;
  const double seconds = (minutes - std::floor(minutes)) * 60.0;
  // Four percent signs in the format leave two, which with the d behind them are the host's code
  // for the degree sign.
  text.format(record.keepsLeadingZeros ? L"%02d%%%%d%02d'" : L"%d%%%%d%d'", static_cast<int>(degrees),
              static_cast<int>(minutes));
  KyString secondsText;
  // The fraction is padded to four digits, since 7.05 seconds would otherwise lose its zero and
  // read 7.5 instead of 7.0500.
  secondsText.format(L"%d.%04d", static_cast<int>(seconds),
                     static_cast<int>((seconds - std::floor(seconds)) * 10000.0));
  if (!record.keepsTrailingZeros) dropTrailingZeros(secondsText);
  return text + secondsText + L"\"";
}

}  // namespace

// Builds one text of two lines, length above and angle below, that lies along the measured line.
Status MsV7DimensionImport::createLabelLine() {
  KyGePoint3d start;
  KyGePoint3d end;
  if (m_points.size() != 2 || !getPoint(0, start) || !getPoint(1, end)) return Status::Ok;
  // Kept before the association may overwrite start: a tied label stays at its own point, while
  // length and direction come from the whole segment.
  KyGePoint3d location = start;
  if (const auto& association = m_points[0].association) {
    (void)getAssocSegmentEnds(*association, m_record.rotation, start, end);  // of other ties the points stay
  }
  KyGeVector3d along = (end - start).normal();
  // Ends that coincide still need a direction for the text; the angle is then written as zero.
  if (along.isZeroLength()) along = KyGeVector3d::kUnitX;
  if (!m_points[0].association) location = start + along * m_points[0].offset;

  const double scale = std::abs(m_record.scale) > kTiny ? std::abs(m_record.scale) : 1.0;
  const double angle = KyGeVector3d::kUnitX.angleTo(along, KyGeVector3d::kUnitZ);
  const KyString length = lengthText(convertLengthDgn2Dwg(start.distanceTo(end)) * scale, m_record);
  const KyString first = m_element.getText(0, MsV7Dimension::Units::Primary);
  const KyString second = m_element.getText(0, MsV7Dimension::Units::Secondary);
  // The range leaves out 90 degrees and includes 270. At 135 degrees the text is turned round to
  // stay readable, but the angle it states is still 135.
  const bool isUpsideDown = angle > kPi / 2 && angle <= 3 * kPi / 2;

  KyDbObjectId style;
  if (Status status = m_file->createTextStyleForFont(m_record.font, false, style); failed(status)) return status;
  auto text = std::make_unique<KyDbMText>();
  text->setNormal(getNormal());
  (void)text->setDirection(isUpsideDown ? -along : along);
  text->setTextStyle(style.isNull() ? m_file->getStandardTextStyleId() : style);
  text->setTextHeight(std::abs(convertLengthDgn2Dwg(m_record.textHeight)));
  text->setAttachment(TextAttachment::MiddleCenter);
  text->setLocation(toHost(location));
  text->setContents(replaceStarWithValue(first, length + findUnitLabel()) + L"\n" +
                    replaceStarWithValue(second, angleText(angle, m_record)));
  return append(std::move(text)).status();
}

// Makes a leader through all points and then, if the element has one, the text at its end. The
// vertices are gathered before the leader is appended, so an unreadable point leaves nothing
// behind.
Status MsV7DimensionImport::createNote() {
  auto made = std::make_unique<KyDbLeader>();
  for (std::size_t i = 0; i < m_points.size(); ++i) {
    KyGePoint3d point;
    if (!getPoint(i, point)) return Status::Ok;
    made->appendVertex(toHost(point));
  }
  if (m_points.size() < 2) return Status::Ok;
  if (m_element.is3D()) {
    // A matrix that flattens the z axis gives a zero normal, which cannot define a plane, so the
    // plain z axis takes its place.
    const KyGeVector3d normal = KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(m_matrix);
    made->setPlane(KyGePlane(made->vertexAt(0), normal.isZeroLength() ? KyGeVector3d::kUnitZ : normal.normal()));
  }
  const KyDbOpened<KyDbLeader> leader = append(std::move(made));
  if (!leader) return leader.status();

  const bool isAbove = m_record.textPlace == MsV7DimRecord::TextPlace::Above;
  leader->setDimlwd(lineweight::kByBlock);
  leader->setDimclrd(KyCmColor::fromIndex(0));  // by block
  // Has to match toHostSize, which divides by the same value: at a scale of 2 a size of 6 is
  // stored as 3, and the host draws it as 6 again.
  leader->setDimscale(getDivisor());
  leader->setDimasz(toHostSize(m_record.noteArrowSize));
  leader->setDimgap(toHostSize(m_record.textGap));
  leader->setDimtad(isAbove && !m_record.isTextFramed() ? 1 : 0);
  leader->setDimtxt(toHostSize(m_record.textHeight));
  const DimArrowhead head = findArrowhead(m_record.terminators[2]);
  if (Status status = setArrowhead(*leader, DimArrowEnd::Leader, head); failed(status)) return status;
  // The test for a negative offset also protects createNoteText, which casts it to an unsigned
  // index.
  const bool hasText = m_points[1].hasTwoStrings && m_points[1].textOffset >= 0 && !m_element.textAt(0).isEmpty();
  return hasText ? createNoteText(*leader) : Status::Ok;
}

// Beside the last vertex, away from the leader and readable: above the line, centred on it, or level behind a landing.
Status MsV7DimensionImport::createNoteText(KyDbLeader& leader) {
  const KyString contents = m_element.textAt(static_cast<std::size_t>(m_points[1].textOffset));
  const int last = leader.numVertices() - 1;
  if (contents.isEmpty() || last < 1) return Status::Ok;
  KyDbObjectId style;
  if (Status status = m_file->createTextStyleForFont(m_record.font, false, style); failed(status)) return status;

  const KyGeVector3d& normal = leader.normal();
  const double height = std::abs(convertLengthDgn2Dwg(m_record.textHeight));
  const double gap = std::abs(convertLengthDgn2Dwg(m_record.textGap));
  const bool isAbove = m_record.textPlace == MsV7DimRecord::TextPlace::Above;
  // Direction of the last segment, pointing out of the leader. This is why at least two vertices
  // are required above.
  KyGeVector3d away = (leader.vertexAt(last) - leader.vertexAt(last - 1)).normal();
  const double angle = angleInPlane(away, normal);
  // True while the leader ends within a quarter turn of the plane's reference direction, both
  // limits included. At 120 degrees it is false, and the text is read against the leader.
  const bool runsAlong = angle <= kPi / 2 || angle >= 3 * kPi / 2;
  // For the remaining text places a landing one text height long is added. From here on away is
  // the direction of the landing, so the text lies level however steep the leader is.
  if (!isAbove && m_record.textPlace != MsV7DimRecord::TextPlace::Inline) {
    away = runsAlong ? normal.perpendicularVector() : -normal.perpendicularVector();
    leader.appendVertex(leader.lastVertex() + away * height);
  }
  const KyGeVector3d direction = runsAlong ? away : -away;
  KyGePoint3d location = leader.lastVertex() + away * gap;
  // Draws the leader on across the gap up to the text. Only unframed text above the line leaves it
  // at its old end. It must happen before the location is lifted.
  if (!isAbove || m_record.textFrame != 0) leader.setVertexAt(leader.numVertices() - 1, location);
  // The text hangs from its top edge, so the lift includes its height: with height 3 and gap 1 the
  // top lies 4 above the line and the bottom 1.
  if (isAbove) location = location + normal.crossProduct(direction) * (height + gap);

  auto made = std::make_unique<KyDbMText>();
  made->setNormal(normal);
  (void)made->setDirection(direction);
  made->setTextStyle(style.isNull() ? m_file->getStandardTextStyleId() : style);
  made->setTextHeight(height);
  made->setContents(contents);
  made->setLocation(location);
  if (isAbove) {
    made->setAttachment(runsAlong ? TextAttachment::TopLeft : TextAttachment::TopRight);
  } else {
    // The attached side is the one facing the leader, so that the text grows away from it in both
    // reading directions.
    made->setAttachment(runsAlong ? TextAttachment::MiddleLeft : TextAttachment::MiddleRight);
  }
  KyDbOpened<KyDbMText> text = append(std::move(made), Record::No);
  if (!text) return text.status();
  const KyDbObjectId id = text->objectId();
  text.close();  // the leader opens it itself
  return leader.attachAnnotation(id);
}
