// Pattern cells as hatch patterns: without a conversion, lengths are UORs on both sides.
#include <gtest/gtest.h>

#include "common/fills/pattern_lattice.h"
#include "core/values/byte_stream.h"
#include "core/values/hatch_patterns.h"
#include "platform/host/entities/db_hatch.h"
#include "tests/support/v7_words.h"
#include "v7/cells/shared_cell.h"
#include "v7/fills/patterned_hatch.h"
#include "v7/geometry/line.h"

namespace {

// Passes the spacing through the binary form that the fill reads: rows before columns, behind a
// leading integer.
MsV7PatternedHatch spacing(double rows, double columns) {
  const std::vector<std::uint8_t> bytes =
      toBytes(v7words::join({v7words::plainInteger(0x5), v7words::vax(rows), v7words::vax(columns)}));
  MsByteStream stream(MsByteStream::Read, bytes);
  MsV7PatternedHatch fill;
  EXPECT_EQ(fill.read(static_cast<std::uint32_t>(bytes.size()), stream), Status::Ok);
  return fill;
}

std::unique_ptr<MsV7SharedCellDef> cellOf(const KyGePoint2d& start, const KyGePoint2d& end) {
  auto cell = std::make_unique<MsV7SharedCellDef>(false);
  auto line = std::make_unique<MsV7Line2D>();
  line->setStartPoint(start);
  line->setEndPoint(end);
  line->computeRange();
  cell->setDefinitionName(L"..\\Gr\u00FCn,B-1");
  cell->addChild(std::move(line));
  cell->computeRange();
  return cell;
}

// Rounds to the nearest multiple, so a value just short of one counts as near: 19 with a step of
// 10 gives 1, not 9.
double distanceToMultiple(double value, double step) { return std::abs(value - step * std::round(value / step)); }

}  // namespace

// Whatever copy of the cell one looks at, a dash of the pattern begins where the line does.
TEST(V7PatternCell, LinesMeetAllCopiesOfTheCell) {
  const struct {
    KyGePoint2d start, end;
    double rows, columns;  // the space between them
  } cases[] = {
      {{0, 0}, {10, 0}, 5, 0}, {{0, 0}, {6, 0}, 5, 4}, {{0, 0}, {0, 8}, 2, 3},     {{0, 0}, {10, 10}, 0, 0},
      {{0, 0}, {3, 1}, 9, 7},  {{3, 0}, {0, 1}, 9, 7}, {{0, 0}, {1, 3}, 7, 9},     {{4, 0}, {0, 4}, 6, 6},
      {{0, 0}, {4, 4}, 6, 6},  {{0, 0}, {5, 2}, 8, 5}, {{20, 30}, {15, 28}, 8, 5}, {{10, 0}, {0, 10}, 0, 0},
  };
  for (const auto& one : cases) {
    const auto cell = cellOf(one.start, one.end);
    MsHatchPattern pattern;
    ASSERT_EQ(cell->toDwgHatchPattern(spacing(one.rows, one.columns), KyDbHatch(), pattern), Status::Ok);
    // Backslash and comma become underscores, while the dots, the hyphen and the umlaut stay.
    EXPECT_EQ(pattern.name, L"DGN_.._Gr\u00FCn_B-1");
    ASSERT_EQ(pattern.lines.size(), 1u);
    const MsHatchPatternLine& line = pattern.lines[0];
    // Copies repeat at the size of the cell plus the space: a line from (0, 0) to (6, 0) with 5
    // between rows and 4 between columns gives a width of 10 and a height of 5.
    const double width = std::abs(one.end.x - one.start.x) + one.columns;
    const double height = std::abs(one.end.y - one.start.y) + one.rows;
    const double length = one.start.distanceTo(one.end);
    EXPECT_NEAR(line.dashes[0], length, 0.1);
    // From (20, 30) to (15, 28) the line starts at (5, 2), wherever the cell itself lies.
    EXPECT_NEAR(line.baseX, std::max(one.start.x - one.end.x, 0.0), 0.1);  // counted from the corner of the cell
    EXPECT_NEAR(line.baseY, std::max(one.start.y - one.end.y, 0.0), 0.1);
    double period = 0;
    // Gaps are negative lengths, so the signs have to go before adding up: 6 and -4 make a period
    // of 10.
    for (const double dash : line.dashes) period += std::abs(dash);
    const double angle = line.angle * 3.14159265358979 / 180;
    const KyGeVector2d along{std::cos(angle), std::sin(angle)};
    for (const KyGeVector2d& copy : {KyGeVector2d{width, 0}, {0, height}, {3 * width, -2 * height}}) {
      // The distance of the copy from the line, counted in line spacings; unless it is whole, no
      // line of the pattern runs through the copy.
      const double across = along.cross(copy) / line.offsetY;
      EXPECT_NEAR(across, std::round(across), 1e-3) << one.end.x << " " << one.end.y;
      // Line n begins n times offsetX further along, so that is taken off; the rest must be whole
      // periods for a dash to begin where the copy does.
      const double shift = along.dotProduct(copy) - std::round(across) * line.offsetX;
      if (line.dashes.size() == 1) continue;  // a line without gaps
      EXPECT_LT(distanceToMultiple(shift, period), 1e-2) << one.end.x << " " << one.end.y;
    }
  }
}

// A level line has no height and the rows add none, so the copies would have no step upwards.
TEST(V7PatternCell, OfNoSizeIsNone) {
  MsHatchPattern pattern;
  EXPECT_EQ(cellOf({0, 0}, {10, 0})->toDwgHatchPattern(spacing(0, 0), KyDbHatch(), pattern), Status::NothingMade);
}

TEST(PatternCell, SpacingCountsBeforeTheScale) {
  const KyGePoint3d low, high{10, 10, 0};
  const MsPatternCell cell{low, high, low, high, 20.0, 20.0, 2.0};
  const KyGeLineSeg2d piece({0, 0}, {10, 0});
  MsHatchPattern pattern;
  ASSERT_EQ(addCellPatternLines(cell, {&piece, 1}, pattern), Status::Ok);
  // A spacing of 20 at a scale of 2 leaves a gap of 10 behind the dash, which keeps the 10 of the
  // piece.
  EXPECT_EQ(pattern.lines.at(0).dashes, (std::vector<double>{10.0, -10.0}));
}
