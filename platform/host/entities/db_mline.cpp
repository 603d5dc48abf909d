/*
 * Turns a row of vertices and a style into parallel lines, joints and caps. For each vertex,
 * axisAt() gives the direction of travel and miterAt() the line across it on which the elements
 * are placed. getParametersAt() supplies the distances, either stored with the vertex or worked
 * out from the style's offsets. elementPoint() combines these into world points, from which
 * explode() builds ordinary lines and arcs. Drawing and extents both go through explode(), so they
 * follow the same geometry.
 */
#include "platform/host/entities/db_mline.h"

#include <algorithm>

#include "platform/host/database/db_dictionary.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/geometry/plane_move.h"

namespace {

// Gives a part the looks of a style element, where the style has any of its own.
void setLooks(KyDbEntity& part, const KyDbMlineStyle& style, std::size_t element) {
  // Has to run after setPropertiesFrom(), since it replaces just the colour and linetype that the
  // element sets itself and leaves the rest inherited from the multiline.
  double offset = 0.0;
  KyCmColor color;
  KyDbObjectId linetype;
  if (failed(style.getElementAt(static_cast<int>(element), offset, color, linetype))) return;
  constexpr std::uint16_t kForeground = 7;  // "no colour of its own"
  if (color.colorIndex() != kForeground) part.setColor(color);
  if (!linetype.isNull()) (void)part.setLinetype(linetype);
}

}  // namespace

Status KyDbMline::appendSeg(const KyGePoint3d& vertex) {
  // The parameters start empty, which tells getParametersAt() to work them out from the style.
  m_vertices.push_back({vertex, {}});
  return Status::Ok;
}

KyGePoint3d KyDbMline::vertexAt(int index) const {
  return has(index) ? m_vertices[static_cast<std::size_t>(index)].position : KyGePoint3d();
}

KyGeVector3d KyDbMline::axisAt(int index) const {
  const int count = numVertices();
  // The first vertex ahead that stands elsewhere, else the last one behind.
  for (int step = 1; has(index) && step < count; ++step) {
    // An open multiline doesn't wrap round, so its last vertex falls through to the search behind
    // and takes the direction of the run that arrives there.
    if (!m_closedMline && index + step >= count) break;
    // Coincident vertices are stepped over, as they give no direction.
    const KyGeVector3d along = vertexAt((index + step) % count) - vertexAt(index);
    if (!along.isZeroLength()) return along.normal();
  }
  for (int before = index - 1; has(index) && before >= 0; --before)
    if (const KyGeVector3d along = vertexAt(index) - vertexAt(before); !along.isZeroLength()) return along.normal();
  // Reached when the index is out of range or no vertex stands elsewhere; callers get a unit
  // vector even then.
  return KyGeVector3d::kUnitX;
}

KyGeVector3d KyDbMline::miterAt(int index) const {
  const int count = numVertices();
  // The side is to the left of the direction of travel, seen against the normal: with normal Z and
  // travel along X it is Y. Positive offsets therefore lie on the left.
  const KyGeVector3d ahead = axisAt(index), side = m_normal.crossProduct(ahead).normal();
  const bool isStart = index == 0, isEnd = index == count - 1;
  if (!m_closedMline && (isStart || isEnd)) {
    // A right angle, in radians, is used when there is no style; it makes the end run straight
    // across.
    double angle = 0.5 * kPi;
    if (const auto* style = kydbPeek<KyDbMlineStyle>(m_style))
      angle = isStart ? style->startAngle() : style->endAngle();
    return KyGeVector3d(ahead).rotateBy(angle, m_normal);
  }
  KyGeVector3d behind;
  for (int step = 1; step < count && behind.isZeroLength(); ++step)
    behind = vertexAt(index) - vertexAt((index + count - step) % count);
  // The sum of the two unit sides halves the corner. Travel along X and then along Y has the sides
  // (0, 1, 0) and (-1, 0, 0), giving a miter of about (-0.707, 0.707, 0).
  const KyGeVector3d middle = side + m_normal.crossProduct(behind.normal()).normal();
  return middle.isZeroLength() ? side : middle.normal();  // a run that turns back has no miter
}

std::vector<double> KyDbMline::offsets() const {
  std::vector<double> result;
  const auto* style = kydbPeek<KyDbMlineStyle>(m_style);
  for (int i = 0; style && i < style->numElements(); ++i) {
    double offset = 0.0;
    KyCmColor color;
    KyDbObjectId linetype;
    // An element that can't be read is left out, so the result may be shorter than the style's
    // list.
    if (succeeded(style->getElementAt(i, offset, color, linetype))) result.push_back(offset * m_scale);
  }
  if (result.empty() || m_justification == MlineJustification::Zero) return result;
  // The elements run from the largest offset to the smallest.
  const double shift = m_justification == MlineJustification::Top ? result.front() : result.back();
  // Moves the chosen outer element onto the vertices. Offsets 0.5 and -0.5 at scale 2 are 1 and
  // -1; Top makes them 0 and -2, Bottom 2 and 0.
  for (double& offset : result) offset -= shift;
  return result;
}

Status KyDbMline::getParametersAt(int index, KyDbMlineParameters& parameters) const {
  // Lets a caller name the end of the closing segment by the vertex count.
  if (m_closedMline && index == numVertices()) index = 0;
  if (!has(index)) return Status::IndexOutOfRange;
  parameters.clear();
  const std::vector<ElementList>& own = m_vertices[static_cast<std::size_t>(index)].parameters;
  // Stored parameters win over computed ones, even if the style has changed since they were set.
  if (!own.empty()) {
    for (const ElementList& element : own) parameters.push_back(element.distances);
    return Status::Ok;
  }
  // Axis and miter are unit vectors, so the length of their cross product is the sine of the angle
  // between them.
  const double sine = axisAt(index).crossProduct(miterAt(index)).length();
  // Going along a slanting miter takes a longer distance to reach the same offset: at a
  // right-angled corner the sine is about 0.707, so offset 1 becomes about 1.414. The 0.0 starts
  // the line at the vertex, and with no end given it runs the full segment. A sine near zero would
  // make the distance explode, so the plain offset is used.
  for (double offset : offsets()) parameters.push_back({sine > 1e-9 ? offset / sine : offset, 0.0});
  return Status::Ok;
}

Status KyDbMline::setParametersAt(int index, const KyDbMlineParameters& parameters) {
  if (!has(index)) return Status::IndexOutOfRange;
  std::vector<ElementList>& own = m_vertices[static_cast<std::size_t>(index)].parameters;
  // The new lists replace the old ones entirely; passing none brings back the computed values.
  own.clear();
  for (const std::vector<double>& distances : parameters) own.push_back({distances});
  return Status::Ok;
}

Status KyDbMline::transformBy(const KyGeMatrix3d& matrix) {
  const PlaneMove move(m_normal, matrix);
  // Checked before anything changes. A matrix that distorts the plane would need a different
  // factor for each direction, which one scale can't express.
  if (!move.keepsShape) return Status::CannotTransform;
  for (Vertex& vertex : m_vertices) {
    vertex.position.transformBy(matrix);
    // Stored distances need the factor themselves, whereas computed ones get it through m_scale.
    for (ElementList& element : vertex.parameters)
      for (double& distance : element.distances) distance *= move.scale;
  }
  m_normal = move.normal;  // turned over by a mirror, so that every line stays on its side
  m_scale *= move.scale;
  return Status::Ok;
}

KyGePoint3d KyDbMline::elementPoint(int vertex, std::size_t element) const {
  KyDbMlineParameters parameters;
  // A vertex without a distance for this element stands in for the element's point, so callers
  // have a position in any case.
  if (failed(getParametersAt(vertex, parameters)) || element >= parameters.size() || parameters[element].empty())
    return vertexAt(vertex);
  return vertexAt(vertex) + miterAt(vertex) * parameters[element][0];
}

void KyDbMline::addLines(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  const auto* style = kydbPeek<KyDbMlineStyle>(m_style);
  // A closed multiline has one segment more, from the last vertex back to the first.
  const int segments = m_closedMline ? numVertices() : numVertices() - 1;
  for (int i = 0; style && i < segments; ++i) {
    KyDbMlineParameters parameters;
    (void)getParametersAt(i, parameters);  // i is a vertex
    for (std::size_t element = 0; element < parameters.size(); ++element) {
      const KyGePoint3d from = elementPoint(i, element), to = elementPoint((i + 1) % numVertices(), element);
      const double length = from.distanceTo(to);
      const std::vector<double>& distances = parameters[element];
      // Entry 0 is the distance along the miter; from entry 1 on come pairs of start and end along
      // the segment. On a segment of length 10, {1, 0, 3, 5} draws 0 to 3 and 5 to 10, since a
      // missing last end means the end of the segment.
      for (std::size_t at = 1; at < distances.size(); at += 2) {
        const double start = std::clamp(distances[at], 0.0, length);
        const double end = at + 1 < distances.size() ? std::clamp(distances[at + 1], 0.0, length) : length;
        // Skips empty stretches, and with them segments of zero length, by which the next line
        // would divide.
        if (!(end > start)) continue;
        const KyGeVector3d along = (to - from) / length;
        // A stretch that reaches the end uses the point itself, so neighbouring segments meet
        // without a rounding gap.
        auto line = std::make_unique<KyDbLine>(from + along * start, end == length ? to : from + along * end);
        line->setPropertiesFrom(*this);
        line->setNormal(m_normal);
        setLooks(*line, *style, element);
        parts.push_back(std::move(line));
      }
    }
  }
}

void KyDbMline::addCap(bool isStart, std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  const auto* style = kydbPeek<KyDbMlineStyle>(m_style);
  // A cap joins two lines, so it needs at least two elements; this also keeps the last index from
  // being 0 below.
  if (!style || style->numElements() < 2 || (isStart ? m_supressStartCaps : m_supressEndCaps)) return;
  const int vertex = isStart ? 0 : numVertices() - 1;
  const auto last = static_cast<std::size_t>(style->numElements() - 1);
  auto add = [&](auto part, std::size_t element) {
    part->setPropertiesFrom(*this);
    setLooks(*part, *style, element);
    parts.push_back(std::move(part));
  };
  // The straight cap crosses from the first element to the last and takes the looks of the first.
  if (isStart ? style->startSquareCap() : style->endSquareCap())
    add(std::make_unique<KyDbLine>(elementPoint(vertex, 0), elementPoint(vertex, last)), 0);
  const bool isRound = isStart ? style->startRoundCap() : style->endRoundCap();
  const bool hasInnerArcs = isStart ? style->startInnerArcs() : style->endInnerArcs();
  // Four elements give the pairs 0-3 and 1-2; three give 0-2, and the middle one gets no arc.
  for (std::size_t outer = 0; outer < last - outer; ++outer) {  // pairs of lines, from the outermost inwards
    // The outermost pair follows the round cap setting, the pairs within it the inner arcs
    // setting.
    if (!(outer == 0 ? isRound : hasInnerArcs)) continue;
    // Half a turn, counter-clockwise, away from the lines: behind the start from left to right, ahead of the end back.
    const KyGePoint3d from = elementPoint(vertex, isStart ? outer : last - outer);
    const KyGePoint3d to = elementPoint(vertex, isStart ? last - outer : outer);
    const KyGePoint3d center = from + (to - from) * 0.5;
    // The arc's angles count from the normal's perpendicularVector(), so the start point is
    // measured against that. Adding half a turn ends the arc at the opposite point.
    const double angle = m_normal.perpendicularVector().angleTo(from - center, m_normal);
    add(std::make_unique<KyDbArc>(center, m_normal, 0.5 * from.distanceTo(to), angle, angle + kPi), outer);
  }
}

Status KyDbMline::explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const {
  const auto* style = kydbPeek<KyDbMlineStyle>(m_style);
  // Returns before anything is appended, so the caller's list stays as it was.
  if (!style || numVertices() < 2) return Status::NotApplicable;
  addLines(parts);
  // Joints stand at every vertex of a closed multiline but only at the inner ones of an open one,
  // whose ends belong to the caps: of four vertices, 1 and 2.
  for (int i = m_closedMline ? 0 : 1; style->showMiters() && i < numVertices() - (m_closedMline ? 0 : 1); ++i) {
    // The lower limit of 1 keeps a style without elements from giving the index -1.
    const auto last = static_cast<std::size_t>(std::max(style->numElements(), 1) - 1);
    auto joint = std::make_unique<KyDbLine>(elementPoint(i, 0), elementPoint(i, last));
    joint->setPropertiesFrom(*this);
    parts.push_back(std::move(joint));
  }
  if (!m_closedMline) {
    addCap(true, parts);
    addCap(false, parts);
  }
  return Status::Ok;
}

Status KyDbMline::getGeomExtents(KyDbExtents& extents) const {
  if (m_vertices.empty()) return Status::NoExtents;
  std::vector<std::unique_ptr<KyDbObject>> parts;
  (void)explode(parts);  // without a style the vertices count
  extents = KyDbExtents();
  // The cast holds because explode() makes only lines and arcs here. Measuring the parts takes in
  // offsets and round caps that lie beyond the vertices.
  for (const auto& part : parts)
    if (KyDbExtents box; succeeded(static_cast<const KyDbEntity&>(*part).getGeomExtents(box))) extents.addExtents(box);
  // Also covers a single vertex and a style whose elements draw nothing.
  if (extents.isEmpty())
    for (const Vertex& vertex : m_vertices) extents.addPoint(vertex.position);
  return Status::Ok;
}

Status KyDbMline::plane(KyGePlane& plane, Planarity& kind) const {
  // Without vertices the plane passes through the default point that vertexAt() returns.
  plane = KyGePlane(vertexAt(0), m_normal);
  kind = Planarity::Planar;
  return Status::Ok;
}

bool KyDbMline::worldDraw(KyGiWorldDraw* draw) const {
  std::vector<std::unique_ptr<KyDbObject>> parts;
  (void)explode(parts);  // nothing to see without a style
  // A true answer from nested() ends the drawing at once and is passed on to the caller.
  for (const auto& part : parts)
    if (draw->geometry().nested(*part)) return true;
  return false;
}

void KyDbMline::ElementList::visitFields(KyDbFields& fields) { fields.list("distances", distances); }

void KyDbMline::Vertex::visitFields(KyDbFields& fields) {
  fields.field("position", position);
  fields.list("parameters", parameters);
}

void KyDbMline::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  // Each vertex writes or reads its own lists through its visitFields(), which nests the distances
  // inside the parameters.
  fields.list("vertices", m_vertices);
}
