/*
 * Builds the outline of the band between two lines of a multiline, as a loop for a hatch. The
 * pattern names the lines, and the multiline flattens its vertices into the plane of the hatch,
 * drops repeated points and shifts the path once for each side. An open path gives one outline
 * around the band, a closed one gives two rings in the same loop.
 */
#include "v7/geometry/mline_pattern.h"

#include <algorithm>

#include "core/geometry/geometry.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/hatch_loops.h"
#include "v7/geometry/mline.h"

namespace {

using Path = std::vector<KyGePoint2d>;

bool isSamePlace(const KyGePoint2d& a, const KyGePoint2d& b) { return a.distanceTo(b) < 1e-7; }

// The path moved to its left, with mitred corners.
Path offsetPath(const Path& path, bool isClosed, double distance) {
  // Needs two points or more and no equal neighbours, since the direction of a segment without
  // length is undefined. For a left turn from (0,0) over (10,0) to (10,10), the sides at the
  // corner are (0,1) and (-1,0) and spread is 1, so a distance of 1 moves the corner to (9,1).
  const std::size_t count = path.size();
  auto sideOf = [&](std::size_t segment) {
    const KyGeVector2d along = (path[(segment + 1) % count] - path[segment % count]).normal();
    return KyGeVector2d{-along.y, along.x};
  };
  Path result;
  for (std::size_t i = 0; i < count; ++i) {
    // The ends of an open path have one segment, which then serves as both before and after.
    const KyGeVector2d before = sideOf(isClosed || i > 0 ? i + count - 1 : i);
    const KyGeVector2d after = sideOf(isClosed || i + 1 < count ? i : i + count - 1);
    const double spread = 1.0 + before.dotProduct(after);  // 0 where the path turns back
    result.push_back(path[i] + (spread < 1e-7 ? before : (before + after) / spread) * distance);
  }
  return result;
}

void appendPath(MsV7HatchLoop& loop, const Path& path, bool isClosed) {
  for (std::size_t i = 0; i + 1 < path.size(); ++i) loop.appendSegment(hatchloop::kExternal, path[i], path[i + 1]);
  if (isClosed) loop.appendSegment(hatchloop::kExternal, path.back(), path.front());
}

}  // namespace

Status MsV7MLinePattern::collectLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  MsV7HatchLoop loop;
  const auto& owner = static_cast<const MsV7MLine&>(*getOwner());  // only a multiline makes these patterns
  if (Status status = owner.appendBand(m_firstLine, m_secondLine, hatch, loop); failed(status)) return status;
  // A line number that does not exist, or too short a path, leaves the loop empty without an
  // error.
  if (!loop.isEmpty()) loops.append(std::move(loop));
  return Status::Ok;
}

Status MsV7MLine::appendBand(std::size_t firstLine, std::size_t secondLine, const KyDbHatch& hatch,
                             MsV7HatchLoop& loop) const {
  const std::vector<MsV7MLineProfile>& profiles = m_look.profiles;
  if (std::max(firstLine, secondLine) >= profiles.size()) return Status::Ok;
  double left = profiles[firstLine].offset, right = profiles[secondLine].offset;
  // The same line twice means the whole width: with offsets 0, 5 and -5 the band runs from 5 to
  // -5.
  if (firstLine == secondLine) {
    for (const MsV7MLineProfile& profile : profiles) {
      left = std::max(left, profile.offset);
      right = std::min(right, profile.offset);
    }
  }

  std::vector<KyGePoint3d> vertices;
  for (const KyGePoint3d& vertex : vertexPoints()) vertices.push_back(toDwgPoint(vertex));
  Path path;
  if (Status status = wcsToEcsPoints2d(vertices, path, hatch.normal()); failed(status)) return status;
  path.erase(std::unique(path.begin(), path.end(), isSamePlace), path.end());
  // More than three points, so that a path out and back again, A B A, still counts as open.
  const bool isClosed = path.size() > 3 && isSamePlace(path.front(), path.back());
  if (isClosed) path.pop_back();
  if (path.size() < 2) return Status::Ok;

  // Seen from behind, left and right change places, so the offsets change sign.
  const double seenFrom = normal().dotProduct(hatch.normal()) < 0.0 ? -1.0 : 1.0;
  const Path leftSide = offsetPath(path, isClosed, seenFrom * convertLengthDgn2Dwg(left));
  Path rightSide = offsetPath(path, isClosed, seenFrom * convertLengthDgn2Dwg(right));
  // Reversed, the right side leads back from the end of the left one, so an open band closes
  // without crossing itself. In a closed band the two rings run in opposite directions.
  std::reverse(rightSide.begin(), rightSide.end());
  if (isClosed) {
    appendPath(loop, leftSide, true);
    appendPath(loop, rightSide, true);
  } else {
    Path around = leftSide;
    around.insert(around.end(), rightSide.begin(), rightSide.end());
    appendPath(loop, around, true);
  }
  return Status::Ok;
}
