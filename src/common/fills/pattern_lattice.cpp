#include "common/fills/pattern_lattice.h"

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
    width = std::abs(convertLengthDgn2Dwg(cell.columnSpacing / scale + cellHigh.x - cellLow.x));
    height = std::abs(convertLengthDgn2Dwg(cell.rowSpacing / scale + cellHigh.y - cellLow.y));
  }
  bool hasSize() const { return width >= kTiny && height >= kTiny; }
  KyGeVector2d step(int columns, int rows) const { return {columns * width, rows * height}; }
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

struct Steps {  // of tiles, to the next place where a line meets itself
  int columns = 1;
  int rows = 0;
};

// The fewest columns after which the line has climbed a whole number of rows, or so nearly that nobody sees it turn.
// Fewer columns make a pattern of fewer lines.
Steps stepsToRepeat(const KyGeVector2d& line, const Tile& tile) {
  constexpr double kTurn = 1e-3;  // in rows for each column
  if (line.x == 0.0) return line.y == 0.0 ? Steps() : Steps{0, line.y < 0.0 ? -1 : 1};
  const double climb = line.y / tile.height / (std::abs(line.x) / tile.width);
  for (int columns = 1;; ++columns) {
    const double rows = std::round(columns * climb);
    if (!(std::abs(columns * climb - rows) > columns * kTurn)) {
      return {line.x < 0.0 ? -columns : columns, static_cast<int>(rows)};
    }
  }
}

// Along and across the line, to the next parallel one that runs through a copy of the cell.
KyGeVector2d offsetToNextLine(const KyGeVector2d& along, const Steps& steps, const Tile& tile) {
  KyGeVector2d toCopy = tile.step(1, 0);
  for (int column = 0; column < std::abs(steps.columns); ++column) {
    for (const int side : {1, -1}) {
      const int rows = steps.rows * column + side;  // times the columns: no copy lies closer to the line
      if (rows % steps.columns == 0) toCopy = tile.step(column, rows / steps.columns);
    }
  }
  const KyGeVector2d offset{along.dotProduct(toCopy), along.cross(toCopy)};
  return offset.y < 0.0 ? -offset : offset;
}

void addPatternLine(const KyGeLineSeg2d& piece, const Tile& tile, MsHatchPattern& pattern) {
  const KyGePoint2d start{snapped(piece.startPoint().x, tile.low.x, tile.width),
                          snapped(piece.startPoint().y, tile.low.y, tile.height)};
  const KyGePoint2d end{snapped(piece.endPoint().x, tile.low.x, tile.width),
                        snapped(piece.endPoint().y, tile.low.y, tile.height)};
  const Steps steps = stepsToRepeat(end - start, tile);
  const KyGeVector2d toRepeat = tile.step(steps.columns, steps.rows), along = toRepeat / toRepeat.length();
  const KyGeVector2d offset = offsetToNextLine(along, steps, tile);
  const double angle = along.angle() * 180.0 / kPi, length = start.distanceTo(end), gap = toRepeat.length() - length;

  MsHatchPatternLine& added = pattern.lines.emplace_back();
  added.angle = angle < 0.0 ? angle + 360.0 : angle;
  added.baseX = start.x - tile.low.x;
  added.baseY = start.y - tile.low.y;
  added.offsetX = offset.x;
  added.offsetY = offset.y;
  added.dashes.push_back(length);
  if (gap > kTiny * length) added.dashes.push_back(-gap);
}

}  // namespace

Status addCellPatternLines(const MsPatternCell& cell, std::span<const KyGeLineSeg2d> pieces, MsHatchPattern& pattern) {
  Tile tile(cell.localLow, cell.localHigh, cell);
  if (!tile.hasSize()) return Status::NothingMade;
  if (!pieces.empty() && !tile.contains(pieces.front().startPoint())) {
    tile = Tile(cell.rangeLow, cell.rangeHigh, cell);  // a definition that was moved has its old local range
    if (!tile.hasSize()) return Status::NothingMade;
  }
  for (const KyGeLineSeg2d& piece : pieces) addPatternLine(piece, tile, pattern);
  return Status::Ok;
}
