/*
 * Works out from geometry how deep each closed loop of a hatch is nested, and from that which
 * loops are outlines and which are holes. readOutlines picks the loops that the style admits and
 * samples them, findContainers lists for each the loops around it, and findHatchIslands turns the
 * lengths of these lists into depths. Loops at an odd depth become holes of a loop one level
 * further out. Containers are indices into the vector of outlines, while loop and owner are loop
 * numbers of the hatch; the two differ as soon as a loop is passed over.
 */
#include "common/fills/hatch_islands.h"

#include <algorithm>
#include <cmath>

#include "common/fills/hatch_edges.h"
#include "core/values/tolerance.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"

namespace {

struct Outline {
  MsHatchIsland island;
  std::vector<KyGePoint2d> points;
  KyGePoint2d low, high;
  double area = 0.0;            // without a sign
  std::vector<int> containers;  // outlines around this one
};

void measure(Outline& outline) {
  const std::vector<KyGePoint2d>& points = outline.points;
  if (points.empty()) return;
  outline.low = outline.high = points.front();
  double twiceArea = 0.0;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const KyGePoint2d &a = points[i], &b = points[(i + 1) % points.size()];
    outline.low = {std::min(outline.low.x, a.x), std::min(outline.low.y, a.y)};
    outline.high = {std::max(outline.high.x, a.x), std::max(outline.high.y, a.y)};
    // Taking the corners relative to the first one keeps the products small, so an outline far
    // from the origin does not lose its area to rounding.
    twiceArea += (a - points.front()).cross(b - points.front());
  }
  outline.area = std::abs(twiceArea) / 2.0;
}

// 1 within the outline, -1 outside, 0 on its edge.
int sideOf(const Outline& outline, const KyGePoint2d& point, double tolerance) {
  bool isInside = false;
  for (std::size_t i = 0; i < outline.points.size(); ++i) {
    const KyGePoint2d &a = outline.points[i], &b = outline.points[(i + 1) % outline.points.size()];
    if (point.y < std::min(a.y, b.y) - tolerance || point.y > std::max(a.y, b.y) + tolerance) continue;
    const KyGeVector2d edge = b - a, toPoint = point - a;
    const double across = edge.cross(toPoint), along = edge.dotProduct(toPoint), length = edge.length();
    // Both products carry the length of the edge as a factor, which is why the tolerance is
    // multiplied by it instead of dividing.
    if (std::abs(across) <= tolerance * length && along >= -tolerance * length &&
        along <= (length + tolerance) * length) {
      return 0;
    }
    // Counts the edges that a ray to the right crosses; an odd number means inside. Comparing with
    // > at both ends makes a corner at the height of the point count for one of two edges that
    // pass through it, not for both.
    if ((a.y > point.y) != (b.y > point.y) && (across > 0.0) == (b.y > a.y)) isInside = !isInside;
  }
  return isInside ? 1 : -1;
}

// Loops may touch, and arcs were sampled: some points have to agree.
bool contains(const Outline& outer, const Outline& inner) {
  constexpr int kSure = 3;
  const double tolerance = kTiny + 1e-7 * outer.low.distanceTo(outer.high);
  if (inner.low.x < outer.low.x - tolerance || inner.low.y < outer.low.y - tolerance ||
      inner.high.x > outer.high.x + tolerance || inner.high.y > outer.high.y + tolerance) {
    return false;
  }
  int inside = 0;
  // Corners and midpoints vote until one side leads by three. A triangle whose corners touch the
  // outline gets 0 for each of them and 1 for each midpoint inside, together 3. A tie counts as
  // contained, as with two equal loops.
  for (std::size_t i = 0; i < inner.points.size() && std::abs(inside) < kSure; ++i) {
    const KyGePoint2d &a = inner.points[i], &b = inner.points[(i + 1) % inner.points.size()];
    inside += sideOf(outer, a, tolerance) + sideOf(outer, a + (b - a) / 2.0, tolerance);
  }
  return inside >= 0;
}

std::vector<Outline> readOutlines(const KyDbHatch& hatch) {
  std::vector<Outline> outlines;
  for (int i = 0; i < hatch.numLoops(); ++i) {
    const int type = hatch.loopTypeAt(i);
    const bool isPassedOver = hatch.hatchStyle() == HatchStyle::Ignore && !(type & hatchloop::kExternal);
    if (type & hatchloop::kNotClosed || isPassedOver) continue;
    outlines.emplace_back().island.loop = i;
  }
  for (Outline& outline : outlines) {
    KyGeCurveArray edges;
    KyGeEdgeTypeArray types;
    // A single loop has nothing to be compared with, so it is not sampled.
    if (outlines.size() == 1 || failed(readHatchEdges(hatch, outline.island.loop, edges, types))) continue;
    for (int i = 0; i < edges.length(); ++i) appendPointsAlong(*edges[i], types[i], outline.points);
    measure(outline);
  }
  return outlines;
}

// From left to right, so that only outlines which reach as far are compared.
void findContainers(std::vector<Outline>& outlines) {
  std::vector<int> order(outlines.size()), reached;
  for (std::size_t i = 0; i < order.size(); ++i) order[i] = static_cast<int>(i);
  std::ranges::sort(order, {}, [&](int i) { return outlines[static_cast<std::size_t>(i)].low.x; });
  const auto at = [&](int i) -> Outline& { return outlines[static_cast<std::size_t>(i)]; };
  for (const int next : order) {
    // The loops still to come begin no further left than this one, so an outline that ends before
    // it can meet none of them.
    std::erase_if(reached, [&](int i) { return at(i).high.x < at(next).low.x; });
    for (const int other : reached) {
      // Only the larger of two can contain the other; with equal areas it is the one that comes
      // first. Two equal loops thus never contain each other.
      const bool isLarger = std::pair(at(other).area, -other) > std::pair(at(next).area, -next);
      const int outer = isLarger ? other : next, inner = isLarger ? next : other;
      if (contains(at(outer), at(inner))) at(inner).containers.push_back(outer);
    }
    reached.push_back(next);
  }
}

}  // namespace

std::vector<MsHatchIsland> findHatchIslands(const KyDbHatch& hatch) {
  std::vector<Outline> outlines = readOutlines(hatch);
  findContainers(outlines);
  const auto isShown = [&](int around) {
    // Normal shows every depth, Outer the depths 0 and 1, and the remaining style depth 0 alone.
    return hatch.hatchStyle() == HatchStyle::Normal || around < (hatch.hatchStyle() == HatchStyle::Outer ? 2 : 1);
  };
  // All depths have to be known before the next loop compares a loop with its containers.
  for (Outline& outline : outlines) outline.island.around = static_cast<int>(outline.containers.size());
  std::vector<MsHatchIsland> islands;
  for (Outline& outline : outlines) {
    MsHatchIsland& island = outline.island;
    if (!isShown(island.around)) continue;
    for (const int container : outline.containers) {
      const MsHatchIsland& around = outlines[static_cast<std::size_t>(container)].island;
      // With four loops nested in one another the depths are 0, 1, 2, 3: the second is a hole of
      // the first, the third an outline of its own, and the fourth a hole of the third.
      if (around.around + 1 == island.around && island.around % 2 == 1) island.owner = around.loop;
    }
    islands.push_back(island);
  }
  // An outline thus comes before its holes; loops of equal depth keep the order of the hatch.
  std::ranges::stable_sort(islands, {}, &MsHatchIsland::around);
  return islands;
}

bool isOpenHatchLoopShown(const KyDbHatch& hatch, int loopType) {
  if (!(loopType & hatchloop::kNotClosed)) return false;
  // For open loops the flags of the type decide, not the nesting.
  switch (hatch.hatchStyle()) {
    case HatchStyle::Outer:
      return loopType & (hatchloop::kExternal | hatchloop::kOutermost);
    case HatchStyle::Ignore:
      return loopType & hatchloop::kExternal;
    default:
      return true;
  }
}
