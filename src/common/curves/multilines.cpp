/*
 * Works out where the lines of a multiline start, stop and have gaps, and outlines the band
 * between two of them for a hatch. An MsMLineSegment is used in a fixed order: read loads one
 * segment and forgets earlier gaps, cut collects new ones, and write merges them into the lists
 * and stores these at the same vertex. The band needs no host multiline, only vertices and
 * offsets, which it shifts sideways into rings.
 */
#include "common/curves/multilines.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "core/geometry/geometry.h"
#include "core/values/tolerance.h"

namespace {

// The first number in a line's list is its distance along the miter; the starts and stops follow
// it.
double distanceOnMiter(const KyDbMlineParameters& lines, std::size_t line) {
  return line < lines.size() && !lines[line].empty() ? lines[line].front() : 0.0;
}

using Path = std::vector<KyGePoint2d>;

bool isSamePlace(const KyGePoint2d& a, const KyGePoint2d& b) { return a.distanceTo(b) < kTiny; }

// The path moved to its left, with mitred corners.
Path offsetPath(const Path& path, bool isClosed, double distance) {
  const std::size_t count = path.size();
  auto sideOf = [&](std::size_t segment) {
    const KyGeVector2d along = (path[(segment + 1) % count] - path[segment % count]).normal();
    return KyGeVector2d{-along.y, along.x};
  };
  Path result;
  for (std::size_t i = 0; i < count; ++i) {
    // The ends of an open path have one segment only, which then serves as both sides and gives a
    // plain square offset.
    const KyGeVector2d before = sideOf(isClosed || i > 0 ? i + count - 1 : i);
    const KyGeVector2d after = sideOf(isClosed || i + 1 < count ? i : i + count - 1);
    const double spread = 1.0 + before.dotProduct(after);  // 0 where the path turns back
    // At a right angle from east to north the sides are (0, 1) and (-1, 0) and spread is 1, so a
    // distance of 2 moves the corner by (-2, 2). Where the path turns back, the division would be
    // by 0.
    result.push_back(path[i] + (spread < kTiny ? before : (before + after) / spread) * distance);
  }
  return result;
}

void appendRing(std::vector<KyGeLineSeg2d>& edges, const Path& ring) {
  for (std::size_t i = 0; i < ring.size(); ++i) edges.emplace_back(ring[i], ring[(i + 1) % ring.size()]);
}

}  // namespace

std::vector<std::size_t> placesInDwgStyle(std::span<const double> offsets) {
  std::vector<std::size_t> order(offsets.size()), places(offsets.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, std::greater(), [&](std::size_t line) { return offsets[line]; });
  // Turns the sorted order round: offsets -1, 2, 0 give the order 1, 2, 0 and so the places 2, 0,
  // 1. Equal offsets keep their order.
  for (std::size_t i = 0; i < order.size(); ++i) places[order[i]] = i;
  return places;
}

Status MsMLineSegment::read(const KyDbMline& mline, int vertex) {
  const int next = vertex + 1 < mline.numVertices() ? vertex + 1 : mline.closedMline() ? 0 : vertex;
  if (Status status = mline.getParametersAt(vertex, m_lines); failed(status)) return status;
  if (Status status = mline.getParametersAt(next, m_nextLines); failed(status)) return status;
  const KyGeVector3d axis = mline.axisAt(vertex), miter = mline.miterAt(vertex);
  m_vertex = vertex;
  m_length = mline.vertexAt(vertex).distanceTo(mline.vertexAt(next));
  m_sine = axis.crossProduct(miter).length();
  m_startCosine = axis.dotProduct(miter);
  m_endCosine = axis.dotProduct(mline.miterAt(next));
  m_gaps.clear();
  return Status::Ok;
}

double MsMLineSegment::lineStart(std::size_t line) const { return m_startCosine * distanceOnMiter(m_lines, line); }

double MsMLineSegment::lineEnd(std::size_t line) const {
  return m_length + m_endCosine * distanceOnMiter(m_nextLines, line);
}

std::span<const double> MsMLineSegment::distances(std::size_t line) const {
  return line < m_lines.size() && !m_lines[line].empty() ? std::span(m_lines[line]).subspan(1)
                                                         : std::span<const double>();
}

void MsMLineSegment::cut(std::size_t line, double from, double to) {
  // Written so that a NaN as the end is refused too. The start may be negative, and the end may be
  // kToTheEnd.
  if (line >= m_lines.size() || m_lines[line].empty() || !std::isfinite(from) || !(to > std::max(from, 0.0))) return;
  m_gaps.push_back({line, from, to});
}

Status MsMLineSegment::write(KyDbMline& mline) {
  if (m_gaps.empty() || m_length < kTiny || m_sine <= kTiny) return Status::Ok;
  std::sort(m_gaps.begin(), m_gaps.end());
  // All these lists are reset before any gap goes in; doing it in the next loop would wipe earlier
  // gaps of the same line.
  for (const Gap& gap : m_gaps) m_lines[gap.line] = {m_lines[gap.line].front(), 0.0};
  for (const Gap& gap : m_gaps) {
    std::vector<double>& list = m_lines[gap.line];  // it ends with the place where the line last starts
    // Relies on the sorting. Gaps 2 to 5, 4 to 7 and 9 to kToTheEnd turn a list with start 0 into
    // 0, 2, 7, 9 and infinity, which is then dropped because the line never starts again.
    if (gap.from <= list.back() + kTiny) {
      list.back() = std::max(list.back(), gap.to);
    } else {
      list.insert(list.end(), {gap.from, gap.to});
    }
  }
  for (std::vector<double>& list : m_lines) {
    if (!list.empty() && list.back() == kToTheEnd) list.pop_back();
  }
  return mline.setParametersAt(m_vertex, m_lines);
}

Status appendBandEdges(std::vector<KyGeLineSeg2d>& edges, const std::vector<KyGePoint3d>& vertices,
                       const MsMLineBand& band, const KyGeVector3d& hatchNormal) {
  if (std::max(band.firstLine, band.secondLine) >= band.offsets.size()) return Status::Ok;
  const bool isWhole = band.firstLine == band.secondLine;
  const double left = isWhole ? std::ranges::max(band.offsets) : band.offsets[band.firstLine];
  const double right = isWhole ? std::ranges::min(band.offsets) : band.offsets[band.secondLine];

  Path path;
  if (Status status = wcsToEcsPoints2d(vertices, path, hatchNormal); failed(status)) return status;
  // A segment without length has no direction to offset from.
  path.erase(std::unique(path.begin(), path.end(), isSamePlace), path.end());
  // A ring needs three different vertices besides the repeated one; A B A stays an open path that
  // turns back.
  const bool isClosed = path.size() > 3 && isSamePlace(path.front(), path.back());
  if (isClosed) path.pop_back();
  if (path.size() < 2) return Status::Ok;

  // Seen from behind, left and right change places.
  const double seenFrom = band.normal.dotProduct(hatchNormal) < 0.0 ? -1.0 : 1.0;
  Path leftSide = offsetPath(path, isClosed, seenFrom * left), rightSide = offsetPath(path, isClosed, seenFrom * right);
  // With the right side reversed, an open band is one ring, up the left and back down the right:
  // three vertices give six edges.
  std::ranges::reverse(rightSide);
  if (!isClosed) leftSide.insert(leftSide.end(), rightSide.begin(), rightSide.end());
  appendRing(edges, leftSide);
  if (isClosed) appendRing(edges, rightSide);
  return Status::Ok;
}
