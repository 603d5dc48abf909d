#include "common/fills/pattern_lattice.h"

#include <algorithm>
#include <limits>

#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/geometry/ge.h"

namespace {

struct Tile {             // the cell with the space to its neighbours, in drawing units
  KyGePoint2d low, high;  // of the cell
  double width = 0.0;
  double height = 0.0;

  Tile(const KyGePoint3d& cellLow, const KyGePoint3d& cellHigh, const MsPatternCell& cell)
      : low(convertPoint2dDgn2Dwg({cellLow.x, cellLow.y})), high(convertPoint2dDgn2Dwg({cellHigh.x, cellHigh.y})) {
    const double scale = std::abs(cell.scale) < kTiny ? 1.0 : cell.scale;
    width = convertLengthDgn2Dwg(cell.columnSpacing / scale + cellHigh.x - cellLow.x);
    height = convertLengthDgn2Dwg(cell.rowSpacing / scale + cellHigh.y - cellLow.y);
  }
  bool hasSize() const { return std::abs(width) >= kTiny && std::abs(height) >= kTiny; }
  bool contains(const KyGePoint2d& point) const {
    return point.x >= low.x && point.y >= low.y && point.x <= high.x && point.y <= high.y;
  }
};

// Lines only meet their copies when their ends lie on a grid. It has 256 steps; those beyond start anew.
double snapped(double value, double low, double size) {
  const double step = size / 200.0;
  const double count = std::floor((value - low) / step + 0.5);
  return low + step * (count - 256.0 * std::floor(count / 256.0));
}

double fullAngle(const KyGeVector2d& direction) {  // 0 to below 2 pi
  const double angle = direction.angle();
  return angle < 0.0 ? angle + 2 * kPi : angle;
}
double angleBetween(const KyGeVector2d& from, const KyGeVector2d& to) { return fullAngle(to) - fullAngle(from); }

bool isNear(double angle, std::initializer_list<double> others) {
  return std::any_of(others.begin(), others.end(), [&](double other) { return std::abs(angle - other) < kTiny; });
}

struct Steps {  // of tiles, to the next place where a line meets itself
  int columns = 1;
  int rows = 0;
};

// The fewest columns after which the line has climbed a whole number of rows, or nearly so.
Steps stepsToRepeat(const KyGeVector2d& line, const Tile& tile) {
  const double climb = std::abs(line.y) * tile.width / (std::abs(line.x) * tile.height);
  const double closeEnough = std::max(line.length() / (10 * tile.width * tile.height), 1e-5);
  Steps best;
  double smallest = std::numeric_limits<double>::infinity();
  for (int columns = 1;; ++columns) {
    const double rows = columns * climb;
    const double nearest = rows - std::floor(rows) > 0.5 ? std::ceil(rows) : std::floor(rows);
    const double difference = std::abs(rows - nearest);
    if (difference < smallest) {
      smallest = difference;
      best = {columns, static_cast<int>(std::min(nearest, 1e9))};
    }
    if (!(difference > closeEnough)) return best;
  }
}

// From a line to the next parallel one that runs through a copy of the cell: the closest within the steps.
KyGeVector2d offsetToNextLine(const KyGeVector2d& direction, double angle, const Steps& steps, const Tile& tile) {
  const bool isFlat = angle < kPi / 4 || (angle > 3 * kPi / 4 && angle < 5 * kPi / 4) || angle > 7 * kPi / 4;
  const double toAxis = angleBetween(direction, isFlat ? KyGeVector2d::kUnitY : KyGeVector2d::kUnitX);
  const double size = isFlat ? tile.height : tile.width;
  KyGeVector2d offset{size * std::cos(toAxis), size * std::sin(toAxis)};

  const double climb = std::abs(direction.y * tile.width / direction.x);
  const int last = std::abs(steps.columns);
  for (int column = 1; column <= last; ++column) {
    const double height = column * climb;
    double row = std::floor(height / tile.height);
    const bool isUpperHalf = height - row * tile.height > 0.5 * tile.height;
    if (isUpperHalf) ++row;
    if (column == last && row > 0) --row;  // the last one is the line itself
    const KyGeVector2d toCopy{std::copysign(column * tile.width, steps.columns),
                              std::copysign(row * tile.height, steps.rows)};
    const double turn = angleBetween(direction, toCopy);
    const double across = toCopy.length() * std::sin(turn);
    if (std::abs(across) < std::abs(offset.y) && std::abs(across) > kTiny) {
      offset = {toCopy.length() * std::cos(turn), across};
    }
  }
  return offset;
}

// False for a line that cannot be repeated.
bool addPatternLine(const KyGeLineSeg2d& piece, const Tile& tile, MsHatchPattern& pattern) {
  const KyGePoint2d start{snapped(piece.startPoint().x, tile.low.x, tile.width),
                          snapped(piece.startPoint().y, tile.low.y, tile.height)};
  const KyGePoint2d end{snapped(piece.endPoint().x, tile.low.x, tile.width),
                        snapped(piece.endPoint().y, tile.low.y, tile.height)};
  const KyGeVector2d line = end - start;
  double angle = fullAngle(line);
  const double length = line.length();
  KyGeVector2d offset;
  double gap = 0.0;
  if (isNear(angle, {0.0, kPi, 2 * kPi})) {
    offset = {0.0, tile.height};
    gap = tile.width - length;
  } else if (isNear(angle, {kPi / 2, 3 * kPi / 2})) {
    offset = {0.0, tile.width};
    gap = tile.height - length;
  } else if (std::abs(line.x) < kTiny) {
    return false;
  } else if (std::abs(line.x - tile.width) < 1e-5 && std::abs(line.y - tile.height) < 1e-5) {
    const double size = line.x * line.y < 0.0 ? tile.height : tile.width;
    offset = {size * std::cos(angle), size * std::sin(angle)};
  } else {
    Steps steps = stepsToRepeat(line, tile);
    if (line.x < 0.0) steps.columns = -steps.columns;
    if (line.y < 0.0) steps.rows = -steps.rows;
    const KyGePoint2d repeat{start.x + steps.columns * tile.width, start.y + steps.rows * tile.height};
    gap = end.distanceTo(repeat);
    const KyGeVector2d direction = repeat - start;
    angle = fullAngle(direction);
    offset = offsetToNextLine(direction, angle, steps, tile);
  }
  if (std::abs(offset.y) < kTiny) offset.y = kTiny;

  MsHatchPatternLine& added = pattern.lines.emplace_back();
  added.angle = angle * 180.0 / kPi;
  added.baseX = start.x - tile.low.x;
  added.baseY = start.y - tile.low.y;
  added.offsetX = offset.x;
  added.offsetY = offset.y;
  added.dashes.push_back(length);
  if (std::abs(gap) > kTiny) added.dashes.push_back(-gap);
  return true;
}

}  // namespace

Status addCellPatternLines(const MsPatternCell& cell, std::span<const KyGeLineSeg2d> pieces, MsHatchPattern& pattern) {
  Tile tile(cell.localLow, cell.localHigh, cell);
  if (!tile.hasSize()) return Status::NothingMade;
  if (!pieces.empty() && !tile.contains(pieces.front().startPoint())) {
    tile = Tile(cell.rangeLow, cell.rangeHigh, cell);  // a definition that was moved has its old local range
    if (!tile.hasSize()) return Status::NothingMade;
  }
  for (const KyGeLineSeg2d& piece : pieces) {
    if (!addPatternLine(piece, tile, pattern)) return Status::NothingMade;
  }
  return Status::Ok;
}
