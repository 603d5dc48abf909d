/*
 * Splits the area of a hatch in two along a line parallel to an axis of its plane and returns each
 * side as a new hatch with the same normal and elevation. cutHatchArea samples the loops into
 * rings of corners, chooses one line for all of them and clips each ring against it twice, with
 * opposite signs. Rings and loops share their indices, so that a ring the line leaves whole can be
 * copied from its source loop.
 */
#include "common/fills/hatch_cut.h"

#include <algorithm>

#include "common/fills/hatch_edges.h"
#include "platform/host/entities/db_hatch.h"

namespace {

using Corners = std::vector<KyGePoint2d>;
using Axis = double KyGePoint2d::*;

struct Line {
  Axis axis;
  double at;
};

Corners cornersOf(const KyDbHatch& hatch, int loop, double sag) {
  Corners corners;
  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  if (failed(readHatchEdges(hatch, loop, edges, types))) return corners;
  for (int i = 0; i < edges.length(); ++i) appendPointsAlong(*edges[i], types[i], corners, sag);
  return corners;
}

// Across the longer side of the outline.
Line chooseLine(const std::vector<Corners>& rings) {
  const auto range = [&](Axis axis) {
    const auto [low, high] = std::ranges::minmax(rings.front(), {}, axis);
    return std::pair(low.*axis, high.*axis);
  };
  const auto x = range(&KyGePoint2d::x), y = range(&KyGePoint2d::y);
  const bool isWide = x.second - x.first >= y.second - y.first;
  const Axis axis = isWide ? &KyGePoint2d::x : &KyGePoint2d::y;
  const auto [low, high] = isWide ? x : y;
  std::vector<double> places;
  for (const Corners& ring : rings)
    for (const KyGePoint2d& corner : ring) places.push_back(corner.*axis);
  // The median shares the corners out between the parts. Corners at 0, 0, 4, 4, 10, 10 put the
  // line at 4. A rectangle with 0, 0, 10, 10 gives 10, which is its rim and would cut nothing off,
  // so the middle of the range, 5, is taken.
  const auto middle = places.begin() + static_cast<std::ptrdiff_t>(places.size() / 2);
  std::ranges::nth_element(places, middle);
  const bool isWithin = *middle > low && *middle < high;
  return {axis, isWithin ? *middle : (low + high) / 2};
}

// The part of the ring where side times the way from the line is not negative. It may run to and fro on the line.
Corners partOf(const Corners& ring, const Line& line, double side) {
  Corners part;
  const auto wayTo = [&](const KyGePoint2d& corner) { return side * (corner.*line.axis - line.at); };
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const KyGePoint2d &from = ring[i], &to = ring[(i + 1) % ring.size()];
    const double start = wayTo(from), end = wayTo(to);
    if (start >= 0.0) part.push_back(from);
    // A corner on the line has been added itself and goes to both sides; only opposite signs need
    // a crossing. From 2 to -1 it lies 2/3 of the way along.
    if (start * end >= 0.0) continue;
    KyGePoint2d crossing = from + (to - from) * (start / (start - end));
    // Rounding may leave the crossing just beside the line; the exact value lets both parts meet
    // on it.
    crossing.*line.axis = line.at;
    part.push_back(crossing);
  }
  return part;
}

Status copyLoop(const KyDbHatch& from, int loop, KyDbHatch& to) {
  int type;
  Corners points;
  std::vector<double> bulges;
  if (succeeded(from.getLoopAt(loop, type, points, bulges))) return to.appendLoop(type, points, bulges);
  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  if (Status status = from.getLoopAt(loop, type, edges, types); failed(status)) return status;
  return to.appendLoop(type, edges, types);
}

}  // namespace

std::vector<std::unique_ptr<KyDbHatch>> cutHatchArea(const KyDbHatch& hatch, std::span<const int> loops, double sag) {
  std::vector<Corners> rings;
  for (const int loop : loops) rings.push_back(cornersOf(hatch, loop, sag));
  if (rings.empty() || rings.front().empty()) return {};
  const Line line = chooseLine(rings);
  std::vector<std::unique_ptr<KyDbHatch>> parts;
  for (const double side : {-1.0, 1.0}) {
    auto part = std::make_unique<KyDbHatch>();
    part->setNormal(hatch.normal());
    part->setElevation(hatch.elevation());
    for (std::size_t i = 0; i < rings.size(); ++i) {
      const Corners corners = partOf(rings[i], line, side);
      // A ring that comes back unchanged is copied, which keeps its type and its arcs; a clipped
      // one has only straight edges left.
      const bool isWhole = corners.size() == rings[i].size() && corners == rings[i];
      if (corners.size() < 3) continue;
      const Status status = isWhole ? copyLoop(hatch, loops[i], *part) : part->appendLoop(0, corners, {});
      if (failed(status)) return {};
    }
    parts.push_back(std::move(part));
  }
  return parts;
}
