// The lightweight polyline: vertices, segments and offsets. What it has in common with other curves stands in
// db_polyline_curve.cpp.
#include <algorithm>

#include "platform/host/entities/db_polyline.h"

// Bulges, widths and identifiers are each either empty or as long as m_points, and every insertion
// has to keep that. A list that is needed for the first time is filled for the old vertices, then
// gets the new entry. With three vertices and no bulges, inserting at 1 with bulge 0.5 gives 0, 0,
// 0 and then 0, 0.5, 0, 0.
Status KyDbPolyline::addVertexAt(int index, const KyGePoint2d& point, double bulge, double startWidth, double endWidth,
                                 int identifier) {
  if (index < 0 || index > numVerts()) return Status::IndexOutOfRange;
  // Taken before the insertion, since the lists are first filled for the old vertices only.
  const std::size_t count = m_points.size();
  m_points.insert(m_points.begin() + index, point);
  if (bulge != 0.0 && m_bulges.empty()) m_bulges.assign(count, 0.0);
  if (bulge != 0.0 || !m_bulges.empty()) m_bulges.insert(m_bulges.begin() + index, bulge);
  if (identifier != 0 && m_identifiers.empty()) m_identifiers.assign(count, 0);
  if (identifier != 0 || !m_identifiers.empty()) m_identifiers.insert(m_identifiers.begin() + index, identifier);
  // Negative widths are resolved now, so a list never stores them as a marker.
  const Widths widths{startWidth < 0.0 ? m_constantWidth : startWidth, endWidth < 0.0 ? m_constantWidth : endWidth};
  const bool differs = widths.start != m_constantWidth || widths.end != m_constantWidth;
  if (differs && m_widths.empty()) m_widths.assign(count, {m_constantWidth, m_constantWidth});
  if (differs || !m_widths.empty()) m_widths.insert(m_widths.begin() + index, widths);
  return Status::Ok;
}

Status KyDbPolyline::getPointAt(int index, KyGePoint2d& point) const {
  if (!has(index)) return Status::IndexOutOfRange;
  point = m_points[static_cast<std::size_t>(index)];
  return Status::Ok;
}

Status KyDbPolyline::getPointAt(int index, KyGePoint3d& point) const {
  KyGePoint2d flat;
  if (Status status = getPointAt(index, flat); failed(status)) return status;
  // The elevation is the z coordinate in the plane's own frame, so it has to be set before the
  // turn into the world.
  point = KyGePoint3d{flat.x, flat.y, m_elevation}.transformBy(KyGeMatrix3d::planeToWorld(m_normal));
  return Status::Ok;
}

Status KyDbPolyline::setPointAt(int index, const KyGePoint2d& point) {
  if (!has(index)) return Status::IndexOutOfRange;
  m_points[static_cast<std::size_t>(index)] = point;
  return Status::Ok;
}

Status KyDbPolyline::getBulgeAt(int index, double& bulge) const {
  if (!has(index)) return Status::IndexOutOfRange;
  bulge = m_bulges.empty() ? 0.0 : m_bulges[static_cast<std::size_t>(index)];
  return Status::Ok;
}

Status KyDbPolyline::setBulgeAt(int index, double bulge) {
  if (!has(index)) return Status::IndexOutOfRange;
  // Setting 0 while the list is empty needs no storage, as empty already reads as 0 everywhere.
  if (m_bulges.empty() && bulge != 0.0) m_bulges.assign(m_points.size(), 0.0);
  if (!m_bulges.empty()) m_bulges[static_cast<std::size_t>(index)] = bulge;
  return Status::Ok;
}

Status KyDbPolyline::getWidthsAt(int index, double& startWidth, double& endWidth) const {
  if (!has(index)) return Status::IndexOutOfRange;
  const Widths widths =
      m_widths.empty() ? Widths{m_constantWidth, m_constantWidth} : m_widths[static_cast<std::size_t>(index)];
  startWidth = widths.start;
  endWidth = widths.end;
  return Status::Ok;
}

Status KyDbPolyline::setWidthsAt(int index, double startWidth, double endWidth) {
  if (!has(index)) return Status::IndexOutOfRange;
  // The other vertices get the constant width they had until now, so only this one changes.
  if (m_widths.empty()) m_widths.assign(m_points.size(), {m_constantWidth, m_constantWidth});
  m_widths[static_cast<std::size_t>(index)] = {startWidth < 0.0 ? m_constantWidth : startWidth,
                                               endWidth < 0.0 ? m_constantWidth : endWidth};
  return Status::Ok;
}

// Compares values, since a list may exist although its widths all agree. With a list of 2
// throughout and a constant width of 0 the answer is 2.
Status KyDbPolyline::getConstantWidth(double& width) const {
  const double first = m_widths.empty() ? m_constantWidth : m_widths[0].start;
  for (const Widths& widths : m_widths)
    if (widths.start != first || widths.end != first) return Status::NotApplicable;
  width = first;
  return Status::Ok;
}

Status KyDbPolyline::setConstantWidth(double width) {
  // Written as a negation so that NaN is refused along with negative widths.
  if (!(width >= 0.0)) return Status::InvalidInput;
  m_constantWidth = width;
  // Without a list each vertex reads the constant width, so this resets them all at once.
  m_widths.clear();
  return Status::Ok;
}

bool KyDbPolyline::hasWidth() const {
  if (m_widths.empty()) return m_constantWidth > 0.0;
  return std::any_of(m_widths.begin(), m_widths.end(), [](const Widths& w) { return w.start > 0.0 || w.end > 0.0; });
}

// Uses the same test as segmentAt, so a list whose bulges all count as straight answers false.
bool KyDbPolyline::hasBulges() const { return !std::ranges::all_of(m_bulges, KyGeCircArc2d::isStraight); }

void KyDbPolyline::minimizeMemory() {
  m_points.shrink_to_fit();
  m_bulges.shrink_to_fit();
  m_widths.shrink_to_fit();
  m_identifiers.shrink_to_fit();
}

// Four vertices give 4 segments when closed and 3 when open; two closed ones give 2, there and
// back.
int KyDbPolyline::segmentCount() const { return numVerts() < 2 ? 0 : m_closed ? numVerts() : numVerts() - 1; }

// The index must be that of an existing vertex, which callers check. The remainder leads the last
// segment back to the start: of 4 vertices, segment 3 ends at (3 + 1) % 4 = 0. A bulge that counts
// as straight becomes exactly 0, which segType relies on.
KyDbPolyline::Segment KyDbPolyline::segmentAt(int index) const {
  const auto i = static_cast<std::size_t>(index);
  const bool isLine = m_bulges.empty() || KyGeCircArc2d::isStraight(m_bulges[i]);
  return {m_points[i], m_points[(i + 1) % m_points.size()], isLine ? 0.0 : m_bulges[i]};
}

SegmentType KyDbPolyline::segType(int index) const {
  if (!has(index)) return SegmentType::Empty;
  if (index >= segmentCount()) return SegmentType::Point;
  const Segment segment = segmentAt(index);
  // Tested before the bulge, so a segment of no length is Coincident even if it has one.
  if (segment.start == segment.end) return SegmentType::Coincident;
  return segment.bulge == 0.0 ? SegmentType::Line : SegmentType::Arc;
}

Status KyDbPolyline::getLineSegAt(int index, KyGeLineSeg2d& line) const {
  if (index < 0 || index >= segmentCount()) return Status::IndexOutOfRange;
  const Segment segment = segmentAt(index);
  line = KyGeLineSeg2d(segment.start, segment.end);
  return Status::Ok;
}

Status KyDbPolyline::getLineSegAt(int index, KyGeLineSeg3d& line) const {
  if (index < 0 || index >= segmentCount()) return Status::IndexOutOfRange;
  const Segment segment = segmentAt(index);
  const KyGeMatrix3d frame = KyGeMatrix3d::planeToWorld(m_normal);
  line = KyGeLineSeg3d(KyGePoint3d{segment.start.x, segment.start.y, m_elevation}.transformBy(frame),
                       KyGePoint3d{segment.end.x, segment.end.y, m_elevation}.transformBy(frame));
  return Status::Ok;
}

Status KyDbPolyline::getArcSegAt(int index, KyGeCircArc2d& arc) const {
  // Arc is answered only for an existing segment, so segmentAt needs no further check. The failure
  // tells a vertex without an arc from an index without a vertex.
  if (segType(index) != SegmentType::Arc) return has(index) ? Status::NotApplicable : Status::IndexOutOfRange;
  const Segment segment = segmentAt(index);
  arc = KyGeCircArc2d::fromBulge(segment.start, segment.end, segment.bulge);
  return Status::Ok;
}

// Moves each vertex along the miter of its two neighbouring segments. For the open path (0,0),
// (10,0), (10,10) and distance 1 the sides are (0,-1) and (1,0); at the corner fold is 1 and the
// miter (1,-1), so the vertex goes to (11,-1). Nothing is added to copies unless it succeeds.
Status KyDbPolyline::offsetCopies(double distance, std::vector<std::unique_ptr<KyDbPolyline>>& copies) const {
  const int count = numVerts(), segments = segmentCount();
  std::vector<KyGeVector2d> sides(static_cast<std::size_t>(segments));  // to the right of each segment, unit length
  for (int i = 0; i < segments; ++i) {
    const KyGeVector2d along = (segmentAt(i).end - segmentAt(i).start).normal();
    if (!along.isZeroLength()) sides[static_cast<std::size_t>(i)] = {along.y, -along.x};
  }
  // The next segment of some length, forwards or backwards from one; segments of no length have no side.
  auto sideFrom = [&](int segment, int step) {
    for (int tries = 0; tries < segments; ++tries, segment += step) {
      // Steps back reach -1 at the lowest, so adding the count once is enough: (-1 + 4) % 4 = 3.
      if (m_closed) segment = (segment + segments) % segments;
      if (segment < 0 || segment >= segments) break;
      if (!sides[static_cast<std::size_t>(segment)].isZeroLength()) return sides[static_cast<std::size_t>(segment)];
    }
    return KyGeVector2d{};
  };

  auto result = std::make_unique<KyDbPolyline>(*this);
  // An empty list means straight segments throughout.
  result->m_bulges.clear();
  for (int i = 0; i < count; ++i) {
    KyGeVector2d before = sideFrom(i - 1, -1), behind = sideFrom(i, 1);
    // An end of an open path has one neighbour; using it twice gives fold 2 and a miter equal to
    // that side, so the end moves squarely.
    if (before.isZeroLength()) before = behind;
    if (behind.isZeroLength()) behind = before;
    if (before.isZeroLength()) return Status::NotApplicable;  // all vertices in one place
    // Dividing the sum by this gives a vector whose projection on either side is 1, so both
    // segments shift by exactly the distance. It nears 0 as the path folds back, where the miter
    // would grow without bound.
    const double fold = 1.0 + before.dotProduct(behind);
    const KyGeVector2d miter = fold > 1e-9 ? (before + behind) / fold : before;  // a path that turns back has no miter
    result->m_points[static_cast<std::size_t>(i)] = m_points[static_cast<std::size_t>(i)] + miter * distance;
  }
  copies.push_back(std::move(result));
  return Status::Ok;
}
