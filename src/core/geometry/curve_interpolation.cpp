/*
 * Samples a smooth curve through given points. Each segment between two neighbouring points
 * becomes a cubic in the distance along its chord, and adjoining cubics share the tangent at their
 * common point, worked out from the slopes of the four segments around it. The samples are spaced
 * evenly over the summed chord lengths, and copies of the last curve point fill the result up to
 * its promised size.
 */
#include "core/geometry/curve_interpolation.h"

#include <array>
#include <cmath>
#include <limits>

#include "core/values/tolerance.h"

namespace {

struct Segment {
  double length = 0.0001;  // also of a segment between two equal points, which has no slope
  std::array<double, 3> slope{};
};

std::array<double, 3> coordinates(const KyGePoint3d& point) { return {point.x, point.y, point.z}; }

Segment segmentBetween(const KyGePoint3d& from, const KyGePoint3d& to) {
  Segment segment;
  const double length = from.distanceTo(to);
  if (length < kTiny) return segment;
  segment.length = length;
  const KyGeVector3d slope = (to - from) / length;
  segment.slope = {slope.x, slope.y, slope.z};
  return segment;
}

// The mean of the slopes around the point, each weighted by how much the curve bends on the other side.
std::array<double, 3> tangentAt(const std::vector<Segment>& segments, std::size_t point) {
  std::array<double, 3> tangent{};
  for (std::size_t axis = 0; axis < 3; ++axis) {
    const auto slope = [&](std::size_t segment) { return segments[segment].slope[axis]; };
    // Slopes of 0, 0, 1 and 3 give before = 2 and behind = 0, so the tangent is 0 and follows the
    // straight side. The point must have two segments on either side, so it runs from 2 to count -
    // 3.
    const double before = std::abs(slope(point + 1) - slope(point));
    const double behind = std::abs(slope(point - 1) - slope(point - 2));
    // Along x a bend that is all but nothing counts as none.
    const double least = axis == 0 ? kTiny : std::numeric_limits<double>::denorm_min();
    const bool straight = before < least && behind < least;
    tangent[axis] = straight ? (slope(point - 1) + slope(point)) / 2.0
                             : (before * slope(point - 1) + behind * slope(point)) / (before + behind);
  }
  return tangent;
}

}  // namespace

void interpolateCurvePoints(const std::vector<KyGePoint3d>& points, std::vector<KyGePoint3d>& curve, int order) {
  const std::size_t count = points.size();
  if (count < 3 || order < 1) return;
  const std::size_t wanted = static_cast<std::size_t>(order) * count;
  const std::size_t start = curve.size();
  const auto made = [&] { return curve.size() - start; };
  curve.reserve(start + wanted);

  if (count >= 6) {
    std::vector<Segment> segments;
    segments.reserve(count - 1);
    for (std::size_t i = 0; i + 1 < count; ++i) segments.push_back(segmentBetween(points[i], points[i + 1]));
    double length = 0.0;
    for (std::size_t i = 2; i + 4 <= count; ++i) length += segments[i].length;

    // Three places are kept for the padding. Six points with order 4 leave one segment of 18 + 3 =
    // 21 steps: its first point, 20 samples and 3 copies of points[3] make 24.
    const std::size_t sampled = (static_cast<std::size_t>(order) - 1) * count;
    const double step = length / static_cast<double>(sampled + 3);
    double along = step;
    std::array<double, 3> tangent = tangentAt(segments, 2);
    for (std::size_t i = 2; i + 4 <= count; ++i) {
      const double d = segments[i].length;
      const std::array<double, 3> from = coordinates(points[i]), to = coordinates(points[i + 1]);
      const std::array<double, 3> next = tangentAt(segments, i + 1);
      std::array<double, 3> square, cube;
      for (std::size_t axis = 0; axis < 3; ++axis) {
        // These coefficients let the cubic leave from with slope tangent and reach to at u = d
        // with slope next.
        const double slope = (to[axis] - from[axis]) / d;
        square[axis] = (3.0 * slope - 2.0 * tangent[axis] - next[axis]) / d;
        cube[axis] = (tangent[axis] + next[axis] - 2.0 * slope) / (d * d);
      }
      const auto at = [&](std::size_t axis, double u) {
        return from[axis] + u * (tangent[axis] + u * (square[axis] + u * cube[axis]));
      };
      curve.push_back(points[i]);
      for (; along < d && made() < sampled + i + 1; along += step) {
        curve.push_back({at(0, along), at(1, along), at(2, along)});
      }
      // The rest carries over into the next segment, so the spacing does not start anew at each
      // point.
      along -= d;
      tangent = next;
    }
  }
  while (made() < wanted) curve.push_back(points[count - 3]);
}
