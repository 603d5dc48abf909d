/*
 * Compares two drawings point by point, after ShownShapes has broken each into a flat list of
 * shapes. The constructor has the list filled, cuts endless lines to the box of the rest and sorts
 * the shapes into square places, in that order, since each step needs the one before. missingFrom
 * then walks along each shape, drops the points that are clipped or covered here, and asks the
 * other drawing whether it shows the same there. The index of a shape is its rank in drawing
 * order, and covering rests on it. The answer is one-sided: what only the other holds is found by
 * asking the other way round.
 */
#include "tests/support/shown_drawing.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "tests/support/shown_shapes.h"

namespace {

constexpr double kLeastPlaceSize = 20;
constexpr double kPlacesAcross = 500;  // at most, however far apart things lie
constexpr double kStep = 0.43;         // from one compared point to the next
constexpr double kTolerance = 4e-3;    // of curves as chords

// Drops the point onto the line and clamps to the ends. From (0, 0) to (10, 0) the point (13, 4)
// gives 130 / 100, clamped to 1, so the distance is 5. Here length is the squared length, and a
// segment of no length measures from its start.
double distanceToSegment(const KyGePoint3d& point, const KyGePoint3d& start, const KyGePoint3d& end) {
  const KyGeVector3d along = end - start;
  const double length = along.dotProduct(along);
  const double part = length > 0 ? std::clamp((point - start).dotProduct(along) / length, 0.0, 1.0) : 0.0;
  return point.distanceTo(start + along * part);
}

using Ring = std::vector<KyGePoint3d>;

bool isNearEdge(const std::vector<Ring>& rings, KyGePoint3d point, double distance) {
  for (const Ring& ring : rings) {
    for (std::size_t i = 0; i < ring.size(); ++i) {
      KyGePoint3d start = ring[i], end = ring[(i + 1) % ring.size()];
      // The ring is levelled to the point's height, so only the distance seen from above counts.
      start.z = end.z = point.z;
      if (distanceToSegment(point, start, end) <= distance) return true;
    }
  }
  return false;
}

// Counts the edges to the right of the point over all rings together, so a ring within another is
// a hole: in a square from 0 to 10 with one from 4 to 6 inside, (5, 5) crosses twice and is out.
bool isInside(const std::vector<Ring>& rings, const KyGePoint3d& point) {
  bool isIn = false;
  for (const Ring& ring : rings) {
    for (std::size_t i = 0; i < ring.size(); ++i) {
      const KyGePoint3d &a = ring[i], &b = ring[(i + 1) % ring.size()];
      // Level edges are skipped, which also keeps the division below from zero, and a corner
      // shared by two edges is not counted twice on the way up.
      if ((a.y > point.y) == (b.y > point.y)) continue;
      if (point.x < a.x + (point.y - a.y) / (b.y - a.y) * (b.x - a.x)) isIn = !isIn;
    }
  }
  return isIn;
}

bool holds(const KyDbExtents& box, const KyGePoint3d& point, double tolerance = kTolerance) {
  return !box.isEmpty() && point.x >= box.minPoint().x - tolerance && point.x <= box.maxPoint().x + tolerance &&
         point.y >= box.minPoint().y - tolerance && point.y <= box.maxPoint().y + tolerance;
}

// More than one unit inside on all four sides, for endless lines, whose cut ends differ between
// drawings with different boxes.
bool isWithin(const KyDbExtents& box, const KyGePoint3d& point) {
  constexpr double kMargin = 1;
  return point.x > box.minPoint().x + kMargin && point.x < box.maxPoint().x - kMargin &&
         point.y > box.minPoint().y + kMargin && point.y < box.maxPoint().y - kMargin;
}

std::string described(const std::string& looks, const std::vector<double>& sizes) {
  std::string text = looks;
  for (const double size : sizes) {
    char number[32];
    std::snprintf(number, sizeof number, ", %.3g", size);
    // Sizes of zero are left out of the text, so {2.5, 0} adds just ", 2.5".
    if (size != 0) text += number;
  }
  return text;
}

}  // namespace

ShownDrawing::ShownDrawing(const KyDbDatabase& drawing, KyDbObjectId block, double scale, int depth)
    : m_dashScale(drawing.ltscale() * scale) {
  ShownShapes(drawing, *this, depth).addSpace(block.isNull() ? drawing.modelSpaceId() : block, scale);
  cutEndlessLines();
  const KyGeVector3d size = m_box.maxPoint() - m_box.minPoint();
  // A box 30000 wide gives places of 30000 / 500 = 60, one 1000 wide stays at the least size of
  // 20.
  m_placeSize = std::max({kLeastPlaceSize, size.x / kPlacesAcross, size.y / kPlacesAcross});
  std::map<Place, std::vector<std::size_t>> places;
  for (std::size_t i = 0; i < m_shapes.size(); ++i) {
    // Such a shape keeps its index, so the drawing order stays whole, but no lookup finds it.
    if (m_shapes[i].box.isEmpty()) continue;
    const KyGeVector3d margin{kTolerance, kTolerance, 0};
    const Place low = placeOf(m_shapes[i].box.minPoint() - margin), high = placeOf(m_shapes[i].box.maxPoint() + margin);
    // A shape goes into each place that its box touches. As i only grows, the indices within a
    // place are ascending, and areaAt relies on that when it walks them backwards.
    for (long column = low.column; column <= high.column; ++column)
      for (long row = low.row; row <= high.row; ++row) places[{column, row}].push_back(i);
  }
  m_places.assign(places.begin(), places.end());
}

// Takes two passes, because the box must hold all shapes with an end before the first endless one
// is cut to it.
void ShownDrawing::cutEndlessLines() {
  constexpr double kLong = 2000;
  for (Shape& shape : m_shapes) {
    shape.isEndless = shape.points.size() == 2 && shape.points[0].distanceTo(shape.points[1]) > kLong;
    if (!shape.isEndless) m_box.addExtents(shape.box);
  }
  for (Shape& shape : m_shapes) {
    if (!shape.isEndless) continue;
    if (m_box.isEmpty()) {  // nothing tells where to cut it
      shape.box = KyDbExtents();
      continue;
    }
    const KyGePoint3d from = shape.points[0];
    const KyGeVector3d along = shape.points[1] - from;
    double first = 0, last = 1;
    // Narrows the part of the line within the box, as fractions of its length. A level line from x
    // = -1e7 to 1e7 and a box from 0 to 100 leave 0.5 to 0.500005.
    for (const auto& [at, step, low, high] : {std::tuple(from.x, along.x, m_box.minPoint().x, m_box.maxPoint().x),
                                              {from.y, along.y, m_box.minPoint().y, m_box.maxPoint().y}}) {
      // A line parallel to this side has no crossing with it, and the division would be by zero.
      if (step == 0) continue;
      first = std::max(first, std::min((low - at) / step, (high - at) / step));
      last = std::min(last, std::max((low - at) / step, (high - at) / step));
    }
    // A line that passes the box by would end before it starts; it shrinks to a single point
    // instead.
    last = std::max(first, last);
    shape.points = {from + along * first, from + along * last};
    shape.box = KyDbExtents();
    for (const KyGePoint3d& point : shape.points) shape.box.addPoint(point);
  }
}

bool ShownDrawing::isAlike(const Shape& one, const Shape& other) {
  const auto isNear = [](double a, double b) {
    // One per cent and a little more, so that values near zero can match too: 2.5 and 2.52 are
    // alike, 2.5 and 2.53 are not. Lists of different lengths never are.
    return std::abs(a - b) < 0.01 * std::max(std::abs(a), std::abs(b)) + 1e-3;
  };
  return one.looks == other.looks && std::ranges::equal(one.sizes, other.sizes, isNear);
}

ShownDrawing::Place ShownDrawing::placeOf(const KyGePoint3d& point) const {
  // Rounds down also below zero: with places of 20, x = -5 lies in column -1 and not in column 0
  // beside x = 5.
  return {std::lround(std::floor(point.x / m_placeSize)), std::lround(std::floor(point.y / m_placeSize))};
}

const std::vector<std::size_t>& ShownDrawing::shapesAt(const KyGePoint3d& point) const {
  static const std::vector<std::size_t> kNone;
  const auto found = std::lower_bound(m_places.begin(), m_places.end(), placeOf(point),
                                      [](const auto& one, const Place& place) { return one.first < place; });
  return found != m_places.end() && found->first == placeOf(point) ? found->second : kNone;
}

bool ShownDrawing::isClipped(const Shape& shape, const KyGePoint3d& point) const {
  return std::any_of(shape.clips.begin(), shape.clips.end(), [&](std::size_t clip) {
    // A plain clip hides what is outside its ring, an inverted one what is inside. A shape has to
    // pass all of its clips.
    return isInside({m_clips[clip].ring}, point) == m_clips[clip].isInverted;
  });
}

bool ShownDrawing::isCovered(std::size_t shape, const KyGePoint3d& point) const {
  for (const std::size_t i : shapesAt(point)) {
    const Shape& area = m_shapes[i];
    // Only areas drawn after the shape can cover it, so neither the shape itself nor an earlier
    // one counts.
    if (i <= shape || area.kind != Kind::Area || !holds(area.box, point) || isClipped(area, point)) continue;
    if (isInside(area.rings, point) || isNearEdge(area.rings, point, kTolerance)) return true;
  }
  return false;
}

// The uppermost.
const ShownDrawing::Shape* ShownDrawing::areaAt(const KyGePoint3d& point) const {
  const std::vector<std::size_t>& near = shapesAt(point);
  for (auto i = near.rbegin(); i != near.rend(); ++i) {
    const Shape& area = m_shapes[*i];
    if (area.kind == Kind::Area && holds(area.box, point) && !isClipped(area, point) && isInside(area.rings, point))
      return &area;
  }
  return nullptr;
}

bool ShownDrawing::shows(const Shape& wanted, const KyGePoint3d& point, double tolerance) const {
  for (const std::size_t i : shapesAt(point)) {
    const Shape& shape = m_shapes[i];
    if (!holds(shape.box, point, tolerance) || shape.paint != wanted.paint) continue;
    if (isClipped(shape, point) || isCovered(i, point)) continue;
    // An area's outline stands in for a curve of the same paint, before looks and sizes are
    // compared, since those of an area and a curve always differ.
    if (wanted.kind == Kind::Curve && shape.kind == Kind::Area && isNearEdge(shape.rings, point, tolerance))
      return true;
    if (!isAlike(shape, wanted)) continue;
    if (shape.kind == Kind::Letter) {
      const auto isNear = [&](const KyGePoint3d& a, const KyGePoint3d& b) { return a.distanceTo(b) < tolerance; };
      // Equal looks mean the same letter, so both have three corners, and comparing them checks
      // place, size, turn and slant at once.
      if (std::equal(shape.points.begin(), shape.points.end(), wanted.points.begin(), isNear)) return true;
      continue;
    }
    for (std::size_t end = 1; end < shape.points.size(); ++end)
      if (distanceToSegment(point, shape.points[end - 1], shape.points[end]) <= tolerance) return true;
  }
  return false;
}

bool ShownDrawing::hasEdgeAt(const Shape& wanted, const KyGePoint3d& point, double tolerance) const {
  return std::ranges::any_of(shapesAt(point), [&](std::size_t i) {
    const Shape& area = m_shapes[i];
    return area.kind == Kind::Area && isAlike(area, wanted) && !isClipped(area, point) &&
           isNearEdge(area.rings, point, tolerance);
  });
}

// On a grid, and at the corners of what is so small that this may miss it, such as an arrowhead.
void ShownDrawing::addAreaMarks(std::size_t index, const ShownDrawing& other, double tolerance,
                                std::vector<Mark>& missing) const {
  const Shape& shape = m_shapes[index];
  const KyGePoint3d low = shape.box.minPoint(), high = shape.box.maxPoint();
  const auto tell = [&](const KyGePoint3d& point) { missing.push_back({point, described(shape.looks, shape.sizes)}); };
  // The grid sits on multiples of the step and not on the shape's corner: from 1 it starts at 3 *
  // 0.43 = 1.29.
  for (double x = std::ceil(low.x / kStep) * kStep; x <= high.x; x += kStep) {
    for (double y = std::ceil(low.y / kStep) * kStep; y <= high.y; y += kStep) {
      const KyGePoint3d point{x, y, low.z};
      // Only where this area is the uppermost here. Points next to its edge are left out, since a
      // small shift there would put them on the other side.
      if (areaAt(point) != &shape || isNearEdge(shape.rings, point, 0.02 + tolerance)) continue;
      const Shape* there = other.areaAt(point);
      if (!there || !isAlike(*there, shape)) tell(point);
    }
  }
  // Above 0.86 in both directions the grid is enough. A long but thin area goes on to the corners.
  if (high.x - low.x > 2 * kStep && high.y - low.y > 2 * kStep) return;
  for (const Ring& ring : shape.rings) {
    for (const KyGePoint3d& corner : ring) {
      if (!isClipped(shape, corner) && !isCovered(index, corner) && !other.hasEdgeAt(shape, corner, tolerance))
        tell(corner);
    }
  }
}

void ShownDrawing::addSeenMarks(std::size_t index, const ShownDrawing& other, double tolerance,
                                std::vector<Mark>& missing) const {
  const Shape& shape = m_shapes[index];
  if (shape.kind == Kind::Area) return addAreaMarks(index, other, tolerance, missing);
  const auto check = [&](const KyGePoint3d& point) {
    // Each drawing cuts an endless line at its own box, so it is compared only well within both.
    if (shape.isEndless && !(isWithin(m_box, point) && isWithin(other.m_box, point))) return;
    if (isClipped(shape, point) || isCovered(index, point) || other.shows(shape, point, tolerance)) return;
    missing.push_back({point, described(shape.looks, shape.sizes)});
  };
  if (shape.kind == Kind::Letter) return check(shape.points[0]);
  double next = 0;  // the way to the next mark
  for (std::size_t end = 1; end < shape.points.size(); ++end) {
    const KyGePoint3d& start = shape.points[end - 1];
    const double length = start.distanceTo(shape.points[end]);
    // The rest of the step is carried into the next segment. After a length of 1 with marks at 0,
    // 0.43 and 0.86, the next mark comes 0.29 into the following one.
    for (; next <= length; next += kStep)
      check(length > 0 ? start + (shape.points[end] - start) * (next / length) : start);
    next -= length;
  }
  // The steps seldom land on the end, so a curve that stops short is caught here.
  check(shape.points.back());
}

std::vector<ShownDrawing::Mark> ShownDrawing::missingFrom(const ShownDrawing& other, double tolerance) const {
  std::vector<Mark> missing;
  for (std::size_t i = 0; i < m_shapes.size(); ++i)
    if (!m_shapes[i].box.isEmpty()) addSeenMarks(i, other, tolerance, missing);
  return missing;
}
