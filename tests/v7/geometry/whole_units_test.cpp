// Geometry as other programs write it: every coordinate in whole units of resolution, but the arcs between them exact.
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_import.h"

using namespace v7words;

namespace {

class WholeUnits : public V7Import {
 protected:
  static constexpr V7Design::Units kUnits{.uorPerSub = 10};
  // With 10 units to the sub-unit, 10000 units of resolution make one drawing unit: 4.25 * kMetre
  // is written as 42500 and read back as 4.25.
  static constexpr double kMetre = 10000;

  // Of the only polyline.
  std::vector<KyGePoint3d> verticesOf(const V7Design& design) {
    // Each call imports into a drawing of its own, so one test can look at several designs and
    // still find a single polyline in each.
    Drawing made;
    EXPECT_EQ(import(design, made), Status::Ok);
    const auto& polyline = onlyOf<KyDbPolyline>(entitiesOf(made.database.modelSpaceId()));
    std::vector<KyGePoint3d> vertices(static_cast<std::size_t>(polyline.numVerts()));
    for (int i = 0; i < polyline.numVerts(); ++i) EXPECT_EQ(polyline.getPointAt(i, vertices[i]), Status::Ok);
    return vertices;
  }
};

// An outline on a slope of its own.
std::vector<KyGePoint3d> slopingOutline(int number, const std::vector<KyGePoint2d>& corners) {
  // The axis lies in the XY plane and both angle and axis change with the number: 0.2 radians
  // about X for 0, 1.63 about (1, 3.3, 0) for 11. Once turned, the corners rarely fall on whole
  // units.
  const KyGeMatrix3d slope = KyGeMatrix3d::rotation(0.2 + 0.13 * number, KyGeVector3d{1, 0.3 * number, 0}.normal());
  std::vector<KyGePoint3d> points;
  for (const KyGePoint2d& corner : corners) points.push_back(KyGePoint3d{corner.x, corner.y, 0}.transformBy(slope));
  return points;
}

const Words kFill = linkage(0x41, {0x0802, 0, 3, 0, 0, 0});

}  // namespace

// Each slope brings a filled shape, a filled complex shape of two line strings that meet in p[2]
// and p[0], and a line string with a width. Twelve slopes must therefore give 24 hatches and 12
// wide polylines.
TEST_F(WholeUnits, SlopingAreasKeepTheirFillAndSlopingLinesTheirWidth) {
  const std::vector<KyGePoint2d> corners{{1234.4, 777.7}, {61234.4, 3777.7}, {54321.1, 43210.9}, {-4321.3, 31313.3}};
  const Words widths = linkage(0x79F9, join({plainInteger(0), plainInteger(0x18), vax(700), vax(700), {0, 0}}));
  V7Design design(true, kUnits);
  constexpr int kSlopes = 12;
  for (int i = 0; i < kSlopes; ++i) {
    const std::vector<KyGePoint3d> p = slopingOutline(i, corners);
    design.add(withLinkages(shape({}, p, true), {kFill}));
    design.add(
        complex(14, {}, {lineString({}, {p[0], p[1], p[2]}, true), lineString({}, {p[2], p[3], p[0]}, true)}, {kFill}));
    design.add(withLinkages(lineString({}, {p[0], p[1], p[2], p[3]}, true), {widths}));
  }
  ASSERT_EQ(import(design), Status::Ok);
  int fills = 0, wide = 0, others = 0;
  for (const KyDbEntity* entity : entities()) {
    const KyDbPolyline* polyline = KyDbPolyline::cast(entity);
    fills += KyDbHatch::cast(entity) != nullptr;
    wide += polyline && polyline->hasWidth();
    // Whatever is neither a polyline nor a hatch lands here and fails the test. Outlines without a
    // width are polylines too, and are counted nowhere.
    others += !polyline && !KyDbHatch::cast(entity);
  }
  EXPECT_EQ(std::tuple(fills, wide, others), std::tuple(2 * kSlopes, kSlopes, 0));
}

TEST_F(WholeUnits, ALineAndAnArcMeetInOneVertex) {
  const auto chain = [](const Words& arc) {
    return V7Design(false, kUnits)
        .add(complex(12, {},
                     {line({}, {0, 0, 0}, {3 * kMetre, 0, 0}), arc,
                      line({}, {4.25 * kMetre, 0.3349 * kMetre, 0}, {6 * kMetre, 9 * kMetre, 0})}));
  };
  // The arc starts at (3, 0) and ends at 3 + 2.5 cos(-60°) = 4.25 and 2.5 - 2.5 sin 60° =
  // 0.33493649. That is 3349.36 units, while the next line starts at 3349, so a gap below one unit
  // must not add a fifth vertex.
  const std::vector<KyGePoint3d> vertices =
      verticesOf(chain(arc({}, {3 * kMetre, 2.5 * kMetre, 0}, 2.5 * kMetre, -90, 30)));
  ASSERT_EQ(vertices.size(), 4u);
  EXPECT_TRUE(isNear(vertices[2], {4.25, 0.3349, 0}, 1e-4));

  // A gap of one unit between two lines is one.
  EXPECT_EQ(verticesOf(chain(line({}, {3 * kMetre, 1, 0}, {4.25 * kMetre, 0.3349 * kMetre, 0}))).size(), 5u);

  // A quarter of an ellipse about (3, 0.33493649), from (3, 0) to (4.25, 0.33493649). Its half
  // axes differ, so no circular arc can stand for it, and the chain becomes a block with three
  // entities instead of one polyline.
  const Words elliptical =
      element(16, {},
              join({integer(-90 * 360000), integer(90 * 360000), vax(1.25 * kMetre), vax(0.33493649 * kMetre),
                    integer(0), vax(3 * kMetre), vax(0.33493649 * kMetre)}));
  ASSERT_EQ(import(chain(elliptical)), Status::Ok);
  EXPECT_EQ(entitiesOf(only<KyDbBlockReference>().block()).size(), 3u);
}

TEST_F(WholeUnits, CurvesInAChainAreFollowedInSpaceAsInThePlane) {
  std::vector<KyGePoint3d> through;
  for (const KyGePoint2d& point : {KyGePoint2d{-1, -2}, {-0.5, -1}, {0, 0}, {1, 2}, {3, 2}, {4, 0}, {4.5, -1}, {5, -2}})
    through.push_back({point.x * kMetre, point.y * kMetre, 0});
  std::vector<KyGePoint3d> vertices[2];
  for (const bool is3D : {false, true}) {
    Words curve = lineString({}, through, is3D);
    // Only the high byte, the type, is replaced: the curve keeps the words of a line string, with
    // 11 as its type.
    curve[0] = static_cast<std::uint16_t>((curve[0] & 0xFF) | 11 << 8);
    // The line starts at the sixth of the eight points, where the curve ends. The two points
    // beyond each end only give it its direction there.
    const Words next = line({}, {4 * kMetre, 0, 0}, {9 * kMetre, 0, 0}, Fractions::None, is3D);
    vertices[is3D] = verticesOf(V7Design(is3D, kUnits).add(complex(12, {}, {curve, next})));
  }
  // More than twenty vertices show that the curve was followed and not drawn straight from point
  // to point. The sizes must agree before the loop uses one index for both.
  EXPECT_GT(vertices[0].size(), 20u);
  ASSERT_EQ(vertices[1].size(), vertices[0].size());
  for (std::size_t i = 0; i < vertices[0].size(); ++i) EXPECT_TRUE(isNear(vertices[1][i], vertices[0][i])) << i;
}
