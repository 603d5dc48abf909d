// Cells and shared cells in drawings. A metre has a million UORs.
#include <numbers>

#include "platform/host/database/db_filter.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "tests/support/geometry.h"
#include "tests/support/images.h"
#include "tests/support/picture.h"
#include "tests/support/v7_cells.h"
#include "tests/support/v7_dimension.h"
#include "tests/support/v7_import.h"

using v7words::CellPlace;
using v7words::Words;

namespace {

// Factor from metres to file units. The tests build elements in file units but expect results in
// metres, so one step of the file is 1e-6 in the drawing.
constexpr double kMetre = 1e6;

// Takes metres and leaves z at 0, also in 3D. The ends are coordinates of the design and not
// offsets from a cell's origin: a component of a cell that stands at x = 3 starts at 3 and not at
// 0.
Words line(double x1, double y1, double x2, double y2, bool is3D = false, int color = 0) {
  return v7words::line({.color = color}, {x1 * kMetre, y1 * kMetre, 0}, {x2 * kMetre, y2 * kMetre, 0},
                       v7words::Fractions::None, is3D);
}

Words fill(std::uint16_t color) { return v7words::linkage(0x41, {0x0802, 0, color, 0, 0, 0}); }

KyGeMatrix3d turnedByDegrees(double degrees) {
  return KyGeMatrix3d::rotation(degrees * std::numbers::pi / 180, KyGeVector3d::kUnitZ);
}

// The helpers look only at the fixture's own `drawing`. A test that imports into a local `Drawing`
// has to use the free functions `shownLines`, `::shows` and `entitiesOf` on that one instead.
class V7Cells : public V7Import {
 protected:
  bool shows(const KyGePoint3d& start, const KyGePoint3d& end) {
    // The `::` is needed because the member of the same name hides the free function. The lines
    // are collected anew on each call, so tests with hundreds of lines collect them once and call
    // the free function themselves.
    return ::shows(shownLines(drawing.database), start, end);
  }
  // Gives null when no block has the name, which one test relies on to show that a block was not
  // made. The others dereference the result directly.
  const KyDbBlockTableRecord* block(const KyString& name) const {
    return record<KyDbBlockTableRecord>(SymbolTable::Block, name);
  }
  const KyDbBlockReference& reference(std::size_t index) const {
    // The cast is to a reference, so an entity of another kind throws and fails the test rather
    // than being read as a block reference.
    return dynamic_cast<const KyDbBlockReference&>(*entities().at(index));
  }
};

}  // namespace

TEST_F(V7Cells, ShowTheirComponentsInPlaceAlsoNested) {
  for (const bool is3D : {false, true}) {
    V7Design design(is3D);
    const CellPlace inner{"INNER", {3 * kMetre, kMetre, 0}, {}, is3D};
    const CellPlace outer{"OUTER", {2 * kMetre, kMetre, 0}, {}, is3D};
    // Both lines and both origins are in coordinates of the design, whatever the depth. An
    // importer that added the outer origin (2, 1) once more to the nested line would show it from
    // (5, 2) instead of (3, 1).
    design.add(v7words::cell({}, outer, {line(2, 1, 5, 1, is3D), v7words::cell({}, inner, {line(3, 1, 3, 4, is3D)})}));
    Drawing target;
    ASSERT_EQ(import(design, target), Status::Ok);
    const std::vector<ShownLine> lines = shownLines(target.database);
    EXPECT_EQ(lines.size(), 2u);
    EXPECT_TRUE(::shows(lines, {2, 1, 0}, {5, 1, 0}));
    EXPECT_TRUE(::shows(lines, {3, 1, 0}, {3, 4, 0}));
    // Only the outer cell may stand in model space. The inner one belongs to the block of the
    // outer.
    const auto placed = entitiesOf(target.database.modelSpaceId());
    ASSERT_EQ(placed.size(), 1u);
    EXPECT_TRUE(isNear(dynamic_cast<const KyDbBlockReference&>(*placed[0]).position(), {2, 1, 0}));
  }
}

// Each part of a town's valves leads to a row of its own.
TEST_F(V7Cells, ShareABlockWhateverRowsTheirPartsLeadTo) {
  V7Design design;
  for (const std::uint16_t row : {1, 2}) {
    const Words link = v7words::linkage(0x5E62, {0x0F81, 7, row, 0, 0, 0});
    // Seen from the cell's origin at x = row, both lines run from 0 to 1. Only the row number in
    // the linkage tells the two cells apart, and it must not lead to a second block.
    const Words part = v7words::withLinkages(line(row, 0, row + 1, 0), {link});
    design.add(v7words::cell({}, {"VALVE", {row * kMetre, 0, 0}}, {part}));
  }
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(reference(0).block(), reference(1).block());
}

// Cells of one name can hold different components; those that are alike share a block.
TEST_F(V7Cells, ShareABlockOnlyWhenTheyAreAlike) {
  // The name is taken before the import starts, so the cells' blocks have to be numbered from
  // DOOR$1, and the block that was there must stay empty.
  drawing.addBlock(L"DOOR");
  V7Design design;
  auto door = [&](double x, double y, const Words& component) {
    design.add(v7words::cell({}, {"DOOR", {x * kMetre, y * kMetre, 0}}, {component}));
  };
  door(0, 0, line(0, 0, 1, 0));
  // Less its origin this is again a line from (0, 0) to (1, 0), so it has to share the block of
  // the first door.
  door(1.234567, 7, line(1.234567, 7, 2.234567, 7));
  // The cell itself carries no rotation here; only its component points another way. It therefore
  // counts as different and gets DOOR$2.
  door(5, 5, line(5, 5, 5, 6));  // turned
  door(9, 0, line(9, 0, 10, 0, false, 3));
  door(12, 0, line(12, 0, 13.000001, 0));  // a step of the file more
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), 5u);
  EXPECT_EQ(reference(0).block(), reference(1).block());
  EXPECT_EQ(block(L"DOOR$1")->objectId(), reference(0).block());
  EXPECT_EQ(block(L"DOOR$2")->objectId(), reference(2).block());
  EXPECT_EQ(block(L"DOOR$3")->objectId(), reference(3).block());
  // The line of the last door is 1.000001 long where the first has 1. The comparison may not round
  // away a single step of the file.
  EXPECT_NE(reference(4).block(), reference(0).block());
  EXPECT_TRUE(block(L"DOOR")->entityIds().empty());
  EXPECT_TRUE(shows({1.234567, 7, 0}, {2.234567, 7, 0}));
  EXPECT_TRUE(shows({5, 5, 0}, {5, 6, 0}));

  V7Design inSpace(true);
  // Seen from above, both lamps are a line from (0, 0) to (1, 0). Only the height of the far end,
  // 0 or 2, keeps them apart.
  for (const double height : {0.0, 2.0}) {
    const KyGePoint3d end{kMetre, 0, height * kMetre};
    inSpace.add(v7words::cell({}, {.name = "LAMP", .is3D = true},
                              {v7words::line({}, {}, end, v7words::Fractions::None, true)}));
  }
  Drawing lamps;
  ASSERT_EQ(import(inSpace, lamps), Status::Ok);
  const auto made = entitiesOf(lamps.database.modelSpaceId());
  ASSERT_EQ(made.size(), 2u);
  EXPECT_NE(dynamic_cast<const KyDbBlockReference&>(*made[0]).block(),
            dynamic_cast<const KyDbBlockReference&>(*made[1]).block());
}

// A road of lamps: however they are turned, mirrored and scaled, each shows where it stands, and there is one block.
TEST_F(V7Cells, ShareABlockHoweverTheyAreTurned) {
  // The three sides differ in length, so no turn or mirroring maps the triangle onto itself. With
  // a regular figure a wrong orientation could still show lines in the right places.
  const std::vector<KyGePoint3d> corners = {{0, 0, 0}, {0.37, 0.05, 0}, {0.3, 0.21, 0}};
  std::vector<ShownLine> shown;
  V7Design design;
  for (int i = 0; i < 200; ++i) {
    KyGeMatrix3d mirror;
    if (i % 3 == 0) mirror(1, 1) = -1.0;
    // The corner is mirrored first, then scaled, then turned. Every third lamp is mirrored and
    // every fifth is 2.5 times as large, so all combinations occur: lamp 0 has both, lamp 1
    // neither, lamp 3 only the mirror and lamp 5 only the scale.
    const KyGeMatrix3d turn = turnedByDegrees(11.3 + 7.77 * i) * KyGeMatrix3d::scaling(i % 5 ? 1.0 : 2.5) * mirror;
    const KyGePoint3d origin{std::round(3.1234567 * i * kMetre), std::round(0.7654321 * i * kMetre), 0};
    // Gives the corner in whole file units. Rounding moves it by up to half a unit along each
    // axis, so the lamps are not exact copies of each other, and sharing a block needs a
    // comparison that allows for this. The parameter is a copy because `transformBy` changes the
    // point it is called on.
    const auto place = [&](KyGePoint3d corner) {
      corner = origin + corner.transformBy(turn).toVector() * kMetre;
      return KyGePoint3d(std::round(corner.x), std::round(corner.y), 0);
    };
    std::vector<Words> lines;
    for (std::size_t from = 0; from < corners.size(); ++from) {
      // The remainder closes the triangle: from corner 2 the line goes back to corner 0.
      const KyGePoint3d start = place(corners[from]), end = place(corners[(from + 1) % corners.size()]);
      lines.push_back(v7words::line({}, start, end, v7words::Fractions::None, false));
      // Keeps the rounded ends, as the file holds them, and not the ideal ones.
      shown.push_back({KyGePoint3d() + start.toVector() / kMetre, KyGePoint3d() + end.toVector() / kMetre});
    }
    design.add(v7words::cell({}, {"LAMP", origin, turn}, lines));
  }
  ASSERT_EQ(import(design), Status::Ok);
  std::set<KyDbObjectId> blocks;
  for (std::size_t i = 0; i < entities().size(); ++i) blocks.insert(reference(i).block());
  EXPECT_EQ(blocks.size(), 1u);
  EXPECT_TRUE(block(L"LAMP"));
  const std::vector<ShownLine> now = shownLines(drawing.database);
  // 200 lamps of three lines each make 600. The equal count rules out stray lines, which the
  // search below would not notice.
  ASSERT_EQ(now.size(), shown.size());
  // The tolerance is two steps of the file: one block stands in for lamps that were each rounded
  // differently, so the ends cannot match exactly.
  for (const ShownLine& line : shown) ASSERT_TRUE(::shows(now, line.start, line.end, 2e-6)) << line.start.x;
}

// The edges of a fill begin elsewhere in each cell, and run the other way in a mirrored one.
TEST_F(V7Cells, ShareABlockAlsoWithFilledCirclesMasksAndPoints) {
  loadImageModule();
  V7Design design;
  for (int i = 0; i < 6; ++i) {
    KyGeMatrix3d mirror;
    if (i % 2) mirror(1, 1) = -1.0;
    const KyGeMatrix3d turn = turnedByDegrees(11.7 * i) * mirror;
    const KyGePoint3d origin{3.0 * kMetre * i, kMetre, 0};
    // Maps metres within the pump to file units of the design, through the same turn and origin
    // that the cell's header gets. Otherwise the components would not agree with the placement.
    const auto at = [&](double x, double y) {
      return origin + KyGePoint3d{x, y, 0}.transformBy(turn).toVector() * kMetre;
    };
    const KyGePoint3d centre = at(0.4, 0.3);
    // Within the pump the oval is turned by 20 degrees. The mirror comes before the turn and
    // reverses that angle, so pump 1 has 11.7 - 20 = -8.3, which is written as 351.7. Pump 2 is
    // not mirrored and has 23.4 + 20 = 43.4.
    const double rotation = 11.7 * i + (i % 2 ? -20 : 20);
    // No rotation is passed for the circle, although the pump is turned. The pumps must share a
    // block all the same.
    const Words round = v7words::ellipse({}, centre, 0.2 * kMetre, 0.2 * kMetre);
    const Words oval =
        v7words::ellipse({}, centre, 0.5 * kMetre, 0.3 * kMetre, rotation < 0 ? rotation + 360 : rotation);
    design.add(v7words::cell({}, {"PUMP", origin, turn},
                             {v7words::withLinkages(v7words::shape({}, {at(0, 0), at(1, 0), at(0, 2)}), {fill(255)}),
                              v7words::withLinkages(round, {fill(3)}), v7words::withLinkages(oval, {fill(3)}),
                              v7words::line({}, centre, centre)}));
  }
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), 6u);
  for (std::size_t i = 1; i < 6; ++i) EXPECT_EQ(reference(i).block(), reference(0).block()) << i;
}

// Each fill gives way to a mask.
TEST_F(V7Cells, ShareABlockWithARoundMaskAlsoNested) {
  loadImageModule();
  const auto valve = [](double x) {
    const Words ring = v7words::ellipse({}, {x * kMetre, 0, 0}, kMetre, kMetre);
    return v7words::cell({}, {"VALVE", {x * kMetre, 0, 0}}, {v7words::withLinkages(ring, {fill(255)})});
  };
  V7Design design;
  // The third valve has the same contents as the others but lies inside another cell, so its mask
  // has to be made within a nested block.
  design.add(valve(0)).add(valve(5)).add(v7words::cell({}, {"PUMP", {9 * kMetre, 0, 0}}, {valve(9)}));
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), 3u);
  EXPECT_EQ(reference(1).block(), reference(0).block());
  // The single entity shows that nothing of the nested valve, such as its mask, is put beside it
  // in the block of PUMP.
  EXPECT_EQ(entitiesOf(reference(2).block()).size(), 1u);
}

// A dimension would measure what its block holds, and not what shows.
TEST_F(V7Cells, KeepTheirComponentsAsTheyLieUnlessTheyAreFlatSymbols) {
  // The dimension is 5 m long in the design while its cell claims a scale of 2. If that scale went
  // into the block reference, the block would hold a dimension of 2.5 m and it would measure that.
  v7words::Dimension length{.points = {{{0, 0, 0}}, {{5 * kMetre, 0, 0}}}};
  length.points[0].offset = kMetre;
  KyGeMatrix3d stretch;
  // Stretches x alone. Unlike the even scales of the lamps, this must not be moved into the block
  // reference.
  stretch(0, 0) = 2.0;
  const KyGeMatrix3d turn = turnedByDegrees(30);
  V7Design design;
  design.add(v7words::cell({}, {"DETAIL", {}, turn * KyGeMatrix3d::scaling(2.0)}, {length.words()}));
  design.add(v7words::cell({}, {"DOOR", {}, turn * stretch}, {line(0, 0, 1, 1)}));
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), 2u);
  // Both cells stand at the origin, so an identity transform means that the components went into
  // the block just as they lie in the design.
  for (std::size_t i = 0; i < 2; ++i) EXPECT_TRUE(reference(i).blockTransform().isIdentity()) << i;
}

// The corners of surveyed houses differ in height by as little as the file can say.
TEST_F(V7Cells, StandAsTheyDidHoweverLittleTheyLean) {
  V7Design design(true);
  std::vector<ShownLine> shown;
  for (int i = 0; i < 6; ++i) {
    // Two corners are 1e-6 higher than the others, a single unit of the file over a width of 12 m.
    // Treating the house as flat would lose that.
    std::vector<KyGePoint3d> corners = {{0, 0, 0}, {0, 8, 0}, {12, 8, 1e-6}, {12, 0, 1e-6}};
    for (KyGePoint3d& corner : corners) {
      // Turns and moves the corner in metres first. The next step scales to file units and rounds,
      // and it has to come last, so that the corners compared later are the ones the file holds.
      // The height becomes exactly 1 unit.
      corner.transformBy(KyGeMatrix3d::translation({20.0 * i, 5, 0}) * turnedByDegrees(50.0 * i));
      corner = {std::round(corner.x * kMetre), std::round(corner.y * kMetre), std::round(corner.z * kMetre)};
    }
    design.add(
        v7words::cell({}, {"", {20.0 * i * kMetre, 5 * kMetre, 0}, {}, true}, {v7words::shape({}, corners, true)}));
    for (std::size_t from = 0; from < 4; ++from)
      shown.push_back({KyGePoint3d() + corners[from].toVector() / kMetre,
                       KyGePoint3d() + corners[(from + 1) % 4].toVector() / kMetre});
  }
  ASSERT_EQ(import(design), Status::Ok);
  const std::vector<ShownLine> now = shownLines(drawing.database);
  for (const ShownLine& line : shown) EXPECT_TRUE(::shows(now, line.start, line.end, 2e-6)) << line.start.x;
}

// From above, a mirrored instance looks like one that was turned over.
TEST_F(V7Cells, StayApartWhenWhatLiesWithinDiffersInHeight) {
  V7Design design(true);
  const KyGePoint3d start{0, 0, 5 * kMetre}, end{kMetre, 0, 5 * kMetre};
  design.add(v7words::sharedCellDef({}, {"ROOF", {}, {}, true}, {v7words::line({}, start, end, {}, true)}));
  // Both turns flip y. With `up` at 1 that is a mirror image and the roof stays at height 5; with
  // -1 it is half a turn about the x axis, which puts the roof at -5.
  for (const double up : {1.0, -1.0}) {
    KyGeMatrix3d turn;
    turn(1, 1) = -1.0;
    turn(2, 2) = up;
    // The houses have the same name and look the same from above. If they shared a block, one of
    // the two heights expected below would be missing.
    design.add(v7words::cell({}, {"HOUSE", {}, {}, true}, {v7words::sharedCell({}, {"ROOF", {}, turn, true})}));
  }
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_TRUE(shows({0, 0, 5}, {1, 0, 5}));
  EXPECT_TRUE(shows({0, 0, -5}, {1, 0, -5}));
}

// A mirror turns the direction in which an arc runs.
TEST_F(V7Cells, ShareABlockWithTheirMirrorImagesAlsoWithArcs) {
  V7Design design;
  const KyGePoint3d left{3 * kMetre, kMetre, 0}, right{8 * kMetre, kMetre, 0};
  KyGeMatrix3d mirror;
  mirror(0, 0) = -1;
  design.add(v7words::cell({}, {"DOOR", left}, {line(3, 1, 3, 2), v7words::arc({}, left, kMetre, 0, 90)}));
  // Mirrored in x, the arc that starts at 0 and sweeps 90 starts at 180 and sweeps -90. It runs
  // from (7, 1) to (8, 2).
  design.add(v7words::cell({}, {"DOOR", right, mirror}, {line(8, 1, 8, 2), v7words::arc({}, right, kMetre, 180, -90)}));
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(reference(0).block(), reference(1).block());
  KyDbExtents shown;
  // The extents show whether the sweep was reversed along with the mirror. An arc from 180 that
  // swept +90 would reach down to y = 0, while the box has to begin at y = 1.
  ASSERT_EQ(reference(1).getGeomExtents(shown), Status::Ok);
  EXPECT_TRUE(isNear(shown.minPoint(), {7, 1, 0}, 1e-6));
  EXPECT_TRUE(isNear(shown.maxPoint(), {8, 2, 0}, 1e-6));
}

TEST_F(V7Cells, WithoutContentsMakeNothing) {
  V7Design design;
  // The second cell is not empty itself but holds only an empty one. It has to vanish as well, and
  // not leave a reference to a block without contents.
  design.add(v7words::cell({}, {"EMPTY"}, {})).add(v7words::cell({}, {"EMPTY"}, {v7words::cell({}, {"IN"}, {})}));
  // A cell without a name but with a line does count. It is the one entity that remains, and its
  // block is anonymous.
  design.add(v7words::cell({}, {""}, {line(0, 0, 1, 0)}));
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(entities().size(), 1u);
  EXPECT_TRUE(kydbPeek<KyDbBlockTableRecord>(reference(0).block())->isAnonymous());
}

// A solid with holes is one area: its fill is made once, for the cell, and leaves the holes free.
TEST_F(V7Cells, WithHolesAreFilledAroundThem) {
  // Builds a filled square by editing the words of a shape. The corners are in file units here,
  // not in metres.
  auto square = [&](double low, double high, int properties) {
    const v7words::Header header{.level = 5, .properties = properties};
    Words shape = v7words::shape(header, {{low, low, 0}, {high, low, 0}, {high, high, 0}, {low, high, 0}});
    // Has to be measured before the fill is appended. Word 15 then gets the number of words that
    // follow it in the bare shape, which is where the linkage begins.
    const std::size_t body = shape.size() - 18;
    shape[15] = static_cast<std::uint16_t>(body + 2);
    shape[16] |= 0x0800;
    shape = v7words::join({shape, fill(3)});
    // Word 1 counts the words after the first two. It is set after the join, so that it includes
    // the linkage.
    shape[1] = static_cast<std::uint16_t>(shape.size() - 2);
    return shape;
  };
  V7Design design;
  // The properties of the squares differ only in the top bit: 0x6200 for the outer one and 0xE200
  // for the inner one, which is the hole. The inner square, from 3 to 6, lies wholly within the
  // outer one, from 0 to 9.
  design.add(v7words::cell({.properties = 0xE200}, {"RING", {kMetre, kMetre, 0}},
                           {square(0, 9 * kMetre, 0x6200), square(3 * kMetre, 6 * kMetre, 0xE200)}));
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), 2u);
  const KyDbHatch* hatch = nullptr;
  // Keeps the first hatch found, since the order of the reference and the hatch in model space
  // does not matter.
  for (const KyDbEntity* entity : entities()) hatch = hatch ? hatch : KyDbHatch::cast(entity);
  ASSERT_TRUE(hatch);
  // One loop is the outer edge and the other the hole. With a single loop the hole would be filled
  // too.
  EXPECT_EQ(hatch->numLoops(), 2);
  EXPECT_EQ(hatch->layer(), record<KyDbLayerTableRecord>(SymbolTable::Layer, L"5")->objectId());  // not the header's
  // The block may not hold a hatch as well, or the area would be filled twice.
  for (const KyDbEntity* part : entitiesOf(block(L"RING")->objectId())) EXPECT_FALSE(KyDbHatch::cast(part));
}

TEST_F(V7Cells, InstancesStandTurnedScaledMirroredAndSkewed) {
  KyGeMatrix3d mirrored;
  mirrored(0, 0) = -1;
  KyGeMatrix3d wide;
  wide(0, 0) = 3;
  KyGeMatrix3d upright = KyGeMatrix3d::rotation(std::numbers::pi / 2, KyGeVector3d::kUnitX);
  // The order of the factors matters. `wide * turnedByDegrees(30)` stretches after the turn, so
  // the axes are no longer at right angles and the instance is skewed. `turnedByDegrees(200) *
  // wide * mirrored` stretches along the symbol's own axes and keeps them square.
  const struct {
    KyGeMatrix3d transform;
    // Set for transforms that lift the symbol out of the plane. They are skipped for 2D designs.
    bool only3D;
  } cases[] = {{{}, false},
               {turnedByDegrees(30), false},
               {KyGeMatrix3d::scaling(0.25), false},
               {mirrored, false},
               {turnedByDegrees(200) * wide * mirrored, false},
               {wide * turnedByDegrees(30), false},
               {mirrored * wide * turnedByDegrees(-70) * wide, false},
               {upright * wide * turnedByDegrees(40) * upright * wide, true},
               {upright, true}};
  for (const bool is3D : {false, true}) {
    for (const auto& one : cases) {
      if (one.only3D && !is3D) continue;
      V7Design design(is3D);
      design.add(v7words::sharedCellDef({}, {"ARM", {}, {}, is3D}, {line(0, 0, 1, 2, is3D)}));
      design.add(v7words::sharedCellDef({}, {"BODY", {}, {}, is3D},
                                        {v7words::sharedCell({}, {"ARM", {kMetre, 0, 0}, turnedByDegrees(90), is3D})}));
      design.add(v7words::sharedCell({}, {"BODY", {10 * kMetre, 20 * kMetre, 0}, one.transform, is3D}));
      Drawing target;
      ASSERT_EQ(import(design, target), Status::Ok);
      // The transform acts about the origin of BODY, and only then is the result moved to (10,
      // 20).
      const KyGeMatrix3d place = KyGeMatrix3d::translation({10, 20, 0}) * one.transform;
      const std::vector<ShownLine> lines = shownLines(target.database);
      ASSERT_EQ(lines.size(), 1u);
      // Within BODY, the line of ARM from (0, 0) to (1, 2) is turned by 90 degrees and moved by 1
      // in x, so it runs from (1, 0) to (-1, 1). The mirrored case then shows it from (9, 20) to
      // (11, 21).
      EXPECT_TRUE(::shows(lines, KyGePoint3d{1, 0, 0}.transformBy(place), KyGePoint3d{-1, 1, 0}.transformBy(place)))
          << (&one - cases) << (is3D ? " 3D" : " 2D");
    }
  }
}

// The global origin moves the design, not what lies inside definitions.
TEST_F(V7Cells, StandRightInADesignWithAGlobalOrigin) {
  V7Design design;
  // The global origin is (2, 1, 0), in file units. It is to be subtracted once from whatever is
  // placed in the design.
  design.setHeaderWords(1240, v7words::join({v7words::vax(2 * kMetre), v7words::vax(kMetre), v7words::vax(0)}));
  design.add(v7words::sharedCellDef({}, {"ARM"}, {line(0, 0, 1, 0)}));
  design.add(v7words::sharedCell({}, {"ARM", {5 * kMetre, 5 * kMetre, 0}}));
  design.add(v7words::cell({}, {"CELL", {3 * kMetre, 1 * kMetre, 0}},
                           {line(3, 1, 4, 1), v7words::sharedCell({}, {"ARM", {3 * kMetre, 2 * kMetre, 0}})}));
  ASSERT_EQ(import(design), Status::Ok);
  // The instance at (5, 5) shows at (3, 4). If the line inside the definition were shifted as
  // well, it would start at (1, 3).
  EXPECT_TRUE(shows({3, 4, 0}, {4, 4, 0}));
  EXPECT_TRUE(shows({1, 0, 0}, {2, 0, 0}));
  // The instance within the cell is given in coordinates of the design, like the line beside it,
  // so (3, 2) becomes (1, 1).
  EXPECT_TRUE(shows({1, 1, 0}, {2, 1, 0}));
}

TEST_F(V7Cells, ADefinitionThatContainsItselfEnds) {
  V7Design design;
  const Words again = v7words::sharedCell({}, {"A", {kMetre, 0, 0}}, 0x08);
  // A contains itself directly and also by way of B. The flags differ from use to use, and as they
  // affect which block an instance gets, A can come round again in another guise before the
  // recursion repeats itself.
  design.add(v7words::sharedCellDef({}, {"A"}, {line(0, 0, 1, 0), v7words::sharedCell({}, {"B"}, 0x10), again}));
  design.add(v7words::sharedCellDef({}, {"B"}, {line(0, 0, 0, 1), again}));
  design.add(v7words::sharedCell({}, {"A"}, 0x08)).add(v7words::sharedCell({}, {"B"}, 0x20));
  ASSERT_EQ(import(design), Status::Ok);
  // Cutting the recursion must not drop the two instances placed in the design.
  EXPECT_EQ(entities().size(), 2u);
}

TEST_F(V7Cells, ADefinitionCanStandBehindTheOneThatPlacesIt) {
  V7Design design;
  // OUTER asks for INNER before the definition of INNER has been read.
  design.add(v7words::sharedCellDef({}, {"OUTER"}, {v7words::sharedCell({}, {"INNER", {kMetre, 0, 0}})}));
  design.add(v7words::sharedCellDef({}, {"INNER"}, {line(0, 0, 0, 2)}));
  ASSERT_EQ(import(design.add(v7words::sharedCell({}, {"OUTER"}))), Status::Ok);
  EXPECT_TRUE(shows({1, 0, 0}, {1, 2, 0}));
  // INNER must be made only once. A second block would have had to take the name INNER$1.
  EXPECT_EQ(block(L"INNER$1"), nullptr);
}

TEST_F(V7Cells, ALongChainOfDefinitionsIsCutAndCanBeExported) {
  constexpr int kCount = 2000;
  // With -1 each definition places the one before it, with 1 the one after it, which has not been
  // read yet. The last link names a definition that does not exist: "-1" or "2000".
  for (const int step : {-1, 1}) {
    V7Design design;
    for (int i = 0; i < kCount; ++i) {
      const Words inner = v7words::sharedCell({}, {std::to_string(i + step)});
      design.add(v7words::sharedCellDef({}, {std::to_string(i)}, {line(0, 0, 1, 0), inner}));
    }
    // Places the end from which the whole chain hangs: 1999 when the links run backwards, 0 when
    // they run forwards.
    design.add(v7words::sharedCell({}, {std::to_string(step < 0 ? kCount - 1 : 0)}, 0x08));
    Drawing target;
    ASSERT_EQ(import(design, target), Status::Ok);
    // Each level adds one line, so 100 lines mean that 100 of the 2000 levels are kept.
    EXPECT_EQ(shownLines(target.database).size(), 100u);
    EXPECT_EQ(DGNExport(path(L"out.dgn").c_str(), {}, &target.database, nullptr, false), Status::Ok);
  }
}

TEST_F(V7Cells, InstancesFollowThePointThatTheyAreTiedTo) {
  V7Design design;
  const Words id = v7words::linkage(0x7D2F, v7words::plainInteger(7));
  // A line from (2, 0) to (4, 8), whose middle is (3, 4). Its linkage carries the number 7, by
  // which the instance finds it.
  const Words ends = v7words::join(
      {v7words::integer(2 * kMetre), v7words::integer(0), v7words::integer(4 * kMetre), v7words::integer(8 * kMetre)});
  Words tied = v7words::sharedCell({}, {"ARM"}, 0x40);
  const Words middleOfLine{7, 0, 0, 1, 2, 0x0100};
  // Overwrites words 74 to 79, so the shared cell must already be at least 80 words long. The
  // first of them is the number of the element it is tied to.
  std::copy(middleOfLine.begin(), middleOfLine.end(), tied.begin() + 74);
  Words lost = tied;
  lost[74] = 8;  // an element that is gone
  design.add(v7words::sharedCellDef({}, {"ARM"}, {line(0, 0, 1, 0)}));
  design.add(v7words::element(3, {}, ends, {id})).add(tied).add(lost);
  ASSERT_EQ(import(design), Status::Ok);
  // The line and the instance tied to it are all that remains. The instance whose element is gone
  // makes no entity.
  ASSERT_EQ(entities().size(), 2u);
  EXPECT_TRUE(isNear(reference(1).position(), {3, 4, 0}));
}

TEST_F(V7Cells, ShrinkToPointsWhereReferencesAreBound) {
  V7Design design;
  design.add(v7words::sharedCellDef({}, {"ARM"}, {line(0, 0, 1, 0)}));
  design.add(v7words::sharedCell({}, {"ARM", {5 * kMetre, 0, 0}}));
  design.add(v7words::cell({}, {"DOOR", {6 * kMetre, 0, 0}}, {line(6, 0, 7, 0)}));
  MsDgnImportOptions options;
  options.optionWord = 2;
  ASSERT_EQ(import(design, drawing, options), Status::Ok);
  ASSERT_EQ(entities().size(), 2u);
  for (const double x : {5.0, 6.0}) {
    // The comparison serves as an index: 5.0 picks entity 0, the shared cell, and 6.0 picks entity
    // 1, the plain cell. Each has to become a point at its origin.
    const KyDbPoint* point = KyDbPoint::cast(entities()[x == 6.0]);
    ASSERT_TRUE(point);
    EXPECT_TRUE(isNear(point->position(), {x, 0, 0}));
  }
}

TEST_F(V7Cells, ShowDefinitionsAmongTheirComponents) {
  V7Design design;
  design.add(v7words::cell({}, {"DOOR", {5 * kMetre, 0, 0}},
                           {v7words::sharedCellDef({}, {"ARM", {6 * kMetre, 0, 0}}, {line(0, 0, 1, 0)})}));
  ASSERT_EQ(import(design), Status::Ok);
  // The definition shows at its own origin although no instance places it. The origin of DOOR, (5,
  // 0), is not added to the (6, 0) of the definition.
  EXPECT_TRUE(shows({6, 0, 0}, {7, 0, 0}));
}

TEST_F(V7Cells, ComponentsTakeFromTheInstanceWhatItsFlagsSay) {
  V7Design design;
  design.add(
      v7words::sharedCellDef({}, {"ARM"}, {v7words::line({.level = 7, .color = 3, .weight = 4}, {}, {9, 0, 0})}));
  // The values are chosen to tell the bits apart. 0x08 and 0x0A differ only in 0x02, which changes
  // nothing in the components, so these two share a block. 0x2A adds 0x20 and needs another.
  const int flags[] = {0, 0x08, 0x0A, 0x2A, 0x01, 0x10};
  for (const int flag : flags) design.add(v7words::sharedCell({.level = 2, .color = 5}, {"ARM"}, flag));
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), std::size(flags));
  EXPECT_EQ(reference(0).block(), block(L"ARM")->objectId());
  EXPECT_EQ(reference(1).block(), reference(2).block());
  for (std::size_t i = 0; i < std::size(flags); ++i) {
    const KyDbEntity& part = *entitiesOf(reference(i).block()).at(0);
    EXPECT_EQ(part.color().isByBlock(), (flags[i] & 0x08) != 0) << flags[i];
    EXPECT_EQ(part.lineWeight() == lineweight::kByBlock, (flags[i] & 0x10) != 0) << flags[i];
    EXPECT_EQ(part.linetypeName().equalsNoCase(L"ByBlock"), (flags[i] & 0x20) != 0) << flags[i];
    // A component on layer 0 follows the layer of its instance. Without the bit 0x01 it stays on
    // layer 7, where the definition has it.
    EXPECT_EQ(part.layerName(), (flags[i] & 0x01) != 0 ? L"0" : L"7") << flags[i];
  }
}

// The inner instance has looks of its own for its components; the outer one passes on only its layer.
TEST_F(V7Cells, FlagsOfAnInstanceJoinThoseFromAround) {
  V7Design design;
  design.add(v7words::sharedCellDef({}, {"SYM"}, {line(0, 0, 1, 0)}));
  // 0x3B contains the bits for layer, colour, weight and line type, so the line of SYM takes all
  // of these from the instance inside OUTER.
  design.add(v7words::sharedCellDef({}, {"OUTER"}, {v7words::sharedCell({.color = 3, .weight = 4}, {"SYM"}, 0x3B)}));
  ASSERT_EQ(import(design.add(v7words::sharedCell({.level = 2}, {"OUTER"}, 0x01))), Status::Ok);
  const auto& inner = dynamic_cast<const KyDbBlockReference&>(*entitiesOf(reference(0).block()).at(0));
  // The outer instance has only the layer bit, so the inner one keeps its own colour and weight.
  // Its weight of 4 arrives as a line weight of 53.
  EXPECT_FALSE(inner.color().isByBlock());
  EXPECT_EQ(inner.lineWeight(), 53);
  const KyDbEntity& part = *entitiesOf(inner.block()).at(0);
  EXPECT_TRUE(part.color().isByBlock());
  EXPECT_EQ(part.lineWeight(), lineweight::kByBlock);
  EXPECT_EQ(part.layerName(), L"0");
}

TEST_F(V7Cells, GetOneBlockForEachDefinitionAndUse) {
  V7Design design;
  design.add(v7words::sharedCellDef({}, {"Tree"}, {line(0, 0, 1, 0)}));
  design.add(v7words::sharedCellDef({}, {"TREE"}, {line(0, 0, 0, 1)}));  // another one
  design.add(v7words::sharedCellDef({}, {"LEAF"}, {line(0, 0, 1, 1)}));
  // SPARE gets a block although nothing places it, and so does LEAF, which only SPARE uses.
  design.add(v7words::sharedCellDef({}, {"SPARE"}, {v7words::sharedCell({}, {"LEAF"}, 0x08)}));  // not placed
  design.add(v7words::sharedCell({}, {"Tree"}, 0x08)).add(v7words::sharedCell({}, {"TREE"}, 0x08));
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_TRUE(shows({0, 0, 0}, {1, 0, 0}));
  EXPECT_TRUE(shows({0, 0, 0}, {0, 1, 0}));
  std::vector<KyString> names;
  for (const KyDbObjectId id :
       kydbPeek<KyDbBlockTable>(drawing.database.symbolTableId(SymbolTable::Block))->recordIds()) {
    const auto* record = kydbPeek<KyDbBlockTableRecord>(id);
    // Model space and the paper spaces are block records too and would spoil the list of names.
    if (!record->isLayout()) names.push_back(record->name());
  }
  // Block names ignore case, so TREE has to step aside to TREE$1. LEAF has a single block, for the
  // one way in which it is used, and it comes after SPARE, although it is defined first.
  EXPECT_EQ(names, (std::vector<KyString>{L"Tree", L"TREE$1", L"SPARE", L"LEAF"}));
}

TEST_F(V7Cells, ClipsLieWhereTheInstanceIs) {
  V7Design design;
  design.setHeaderWords(1240, v7words::join({v7words::vax(2 * kMetre), v7words::vax(kMetre), v7words::vax(0)}));
  design.add(v7words::sharedCellDef({}, {"ARM"}, {line(0, 0, 4, 0)}));
  // The clip is given in the instance's own coordinates, and its last point repeats the first. The
  // filter has to hold four points, without the repetition.
  const std::vector<KyGePoint2d> square{{0, 0}, {kMetre, 0}, {kMetre, kMetre}, {0, kMetre}, {0, 0}};
  design.add(
      v7words::sharedCell({}, {"ARM", {12 * kMetre, 6 * kMetre, 0}, turnedByDegrees(90)}, 0, {v7words::clip(square)}));
  ASSERT_EQ(import(design), Status::Ok);
  KyDbFilter* found = nullptr;
  ASSERT_EQ(KyDbIndexFilterManager::getFilter(&reference(0), KyDbSpatialFilter::desc(), OpenMode::Read, found),
            Status::Ok);
  const KyDbOpened<KyDbSpatialFilter> filter(KyDbSpatialFilter::cast(found));
  KyArray<KyGePoint2d> points;
  KyGeVector3d normal;
  double elevation, front, back;
  bool enabled;
  ASSERT_EQ(filter->getDefinition(points, normal, elevation, front, back, enabled), Status::Ok);
  ASSERT_EQ(points.length(), 4);
  // Less the global origin, the instance stands at (10, 5). Turned by 90 degrees, the corner (1,
  // 1) of the clip moves to (-1, 1) and so lies at (9, 6). Without the turn it would be at (11,
  // 6). Any of the four points may be this one, as the order is left open.
  const bool hasCorner = std::any_of(points.begin(), points.end(), [](const KyGePoint2d& point) {
    return point.distanceTo({9, 6}) < 1e-6;
  });
  EXPECT_TRUE(hasCorner) << points[0].x << " " << points[0].y;
}
