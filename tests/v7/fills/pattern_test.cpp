// Pattern linkages of closed elements.
#include <filesystem>
#include <numbers>

#include "core/session/module_state.h"
#include "core/values/v7_numbers.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/runtime/services.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "v7/cells/shared_cell.h"
#include "v7/fills/filled_hatch.h"
#include "v7/geometry/bspline_curve.h"
#include "v7/geometry/line.h"

namespace {

using v7words::join;
using v7words::Words;

// A quarter turn in radians.
constexpr double kQuarter = std::numbers::pi / 2;

// Builds closed shapes from raw words, so that a test can set the flags and fields of a pattern
// linkage itself, and imports them to look at the hatch that comes out. pattern() packs one
// linkage, square() puts it on a plain outline through shape(), and hatchOf() imports the element
// and opens its hatch.
class V7Pattern : public V7Conversion {
 protected:
  V7Pattern() {  // patterns that the host does not know become files beside its own
    std::filesystem::create_directory(folder() + "/support");
    writeFile(L"support/default.pat", "");
    writeFile(L"support/defaultiso.pat", "");
    hostServices().setRootFolders(path(L""), path(L""));
  }
  // A shape of corners in metres.
  std::unique_ptr<MsV7Element> shape(std::vector<KyGePoint3d> corners, const std::vector<Words>& linkages) {
    // The 1000 is the height of the file's origin in units, which the import takes off; the metre
    // added to z below makes up for it. A corner at z = 1 is written as 2000 and comes back as
    // (2000 - 1000) / 1000 = 1.
    useFile(true, {0, 0, 1000});
    // The outline repeats its first corner, and the count in front of the points includes it: four
    // corners give 5.
    corners.push_back(KyGePoint3d(corners.front()));
    Words body{static_cast<std::uint16_t>(corners.size())};
    for (const KyGePoint3d& p : corners) {
      for (const double metres : {p.x, p.y, p.z + 1}) body = join({body, v7words::integer(int(1000 * metres))});
    }
    return elementOf(v7words::element(6, {.color = 3}, body, linkages));
  }
  static Words pattern(std::uint32_t flags, const Words& fields, std::size_t missing = 0) {
    Words data = join({v7words::plainInteger(flags), fields});
    // The words are cut off before the linkage is made of them, so a test can end in the middle of
    // a field. missing must not exceed the size of the data, or the unsigned difference wraps
    // round.
    data.resize(data.size() - missing);
    return v7words::linkage(0x7D28, data);
  }
  // A square of 4 m at the height of 1 m, with that linkage.
  std::unique_ptr<MsV7Element> square(std::uint32_t flags, const Words& fields, std::size_t missing = 0) {
    return shape({{0, 0, 1}, {4, 0, 1}, {4, 4, 1}, {0, 4, 1}}, {pattern(flags, fields, missing)});
  }
  KyDbOpened<KyDbHatch> hatchOf(MsV7Element& element) {
    const KyDbObjectIdArray& ids = importAll(element);
    EXPECT_EQ(ids.length(), 2);
    return Drawing::read<KyDbHatch>(ids[ids.length() - 1]);
  }
};

}  // namespace

TEST_F(V7Pattern, LinesInOneOrTwoDirections) {
  struct Case {
    double spacing, angle, secondSpacing, secondAngle;
    int directions;
  };
  // The third case turns the second lines back by three quarters, which is the direction of a
  // quarter forwards. The fourth turns them by a half, so both sets run parallel and must still
  // come out as two.
  for (const Case& c :
       {Case{500, 0.5, 0, 0, 1}, Case{500, 0, 500, kQuarter, 2}, Case{500, 0.3, 500, 0.3 - 3 * kQuarter, 2},
        Case{500, 0, 500, 2 * kQuarter, 2}, Case{500, 0, 800, kQuarter, 2}}) {
    const bool hasSecond = c.secondSpacing > 0;
    // The fields stand in the order spacing, angle, second spacing, second angle; flags 0x3 go
    // with the first two, 0xF with all four.
    Words fields = join({v7words::vax(c.spacing), v7words::vax(c.angle)});
    if (hasSecond) fields = join({fields, v7words::vax(c.secondSpacing), v7words::vax(c.secondAngle)});
    auto hatch = hatchOf(*square(hasSecond ? 0xF : 0x3, fields));
    ASSERT_TRUE(hatch);
    EXPECT_NEAR(hatch->elevation(), 1.0, 1e-9);
    ASSERT_EQ(hatch->numPatternDefinitions(), c.directions);
    for (int i = 0; i < c.directions; ++i) {
      double angle, baseX, baseY, offsetX, offsetY;
      std::vector<double> dashes;
      ASSERT_EQ(hatch->getPatternDefinitionAt(i, angle, baseX, baseY, offsetX, offsetY, dashes), Status::Ok);
      // A line has the same direction after half a turn, so the sine is compared: it is 0 for a
      // difference of 0 and of pi alike.
      EXPECT_NEAR(std::sin(angle - (i ? c.secondAngle : c.angle)), 0.0, 1e-5);
      EXPECT_NEAR(std::hypot(offsetX, offsetY), (i ? c.secondSpacing : c.spacing) / 1000, 1e-6);
    }
    EXPECT_GT(hatch->numHatchLines(), 0);
  }
  const Words offset = join({v7words::plainInteger(100), v7words::plainInteger(200), v7words::plainInteger(0)});
  const auto moved = hatchOf(*square(0x1001, join({v7words::vax(500), offset})));
  EXPECT_TRUE(isNear(inSpace(moved->originPoint()), {0.1, 0.2, 0}, 1e-6));
}

// Its angle is that of a viewer from above, whichever way the outline runs.
TEST_F(V7Pattern, LiesInThePlaneOfItsOutline) {
  // The second outline is the first run backwards: the order of its corners gives (0, 1, -1), yet
  // the hatch must face up like the first. The last runs clockwise seen from above and must face
  // up too.
  const struct {
    std::vector<KyGePoint3d> corners;
    KyGeVector3d normal;
  } cases[] = {{{{0, 0, 0}, {4, 0, 0}, {4, 3, 3}, {0, 3, 3}}, {0, -1, 1}},
               {{{0, 3, 3}, {4, 3, 3}, {4, 0, 0}, {0, 0, 0}}, {0, -1, 1}},
               {{{0, 5, 0}, {4, 5, 0}, {4, 5, 3}, {0, 5, 3}}, {0, -1, 0}},
               {{{0, 4, 2}, {4, 4, 2}, {4, 0, 2}, {0, 0, 2}}, {0, 0, 1}}};
  for (const auto& one : cases) {
    const auto hatch = hatchOf(*shape(one.corners, {pattern(0x1, v7words::vax(500))}));
    ASSERT_TRUE(hatch);
    EXPECT_TRUE(isNear(hatch->normal(), one.normal.normal(), 1e-6));
    KyDbExtents box;
    ASSERT_EQ(hatch->getGeomExtents(box), Status::Ok);
    EXPECT_TRUE(isNear(box.minPoint(),
                       {0, std::min(one.corners[0].y, one.corners[2].y), std::min(one.corners[0].z, one.corners[2].z)},
                       1e-6));
    EXPECT_NEAR(box.maxPoint().z, std::max(one.corners[0].z, one.corners[2].z), 1e-6);
    EXPECT_GT(hatch->numHatchLines(), 3);
  }
}

// The solid fill comes first, the outline next and the lines last, whichever linkage stands first
// in the element. Both hatches follow the one outline.
TEST_F(V7Pattern, ShowsOnTheColourBelowIt) {
  const Words solid = v7words::linkage(0x41, {0x0802, 0, 3, 0, 0, 0}), lines = pattern(0x1, v7words::vax(500));
  for (const std::vector<Words>& linkages : {std::vector{solid, lines}, std::vector{lines, solid}}) {
    const auto element = shape({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}, linkages);
    const KyDbObjectIdArray& ids = importAll(*element);
    ASSERT_EQ(ids.length(), 3);
    for (const int i : {0, 2}) {
      const auto hatch = Drawing::read<KyDbHatch>(ids[i]);
      ASSERT_TRUE(hatch);
      EXPECT_EQ(hatch->isSolidFill(), i == 0);
      KyDbObjectIdArray followed;
      ASSERT_EQ(hatch->getAssocObjIds(followed), Status::Ok);
      EXPECT_EQ(followed.items(), std::vector{ids[1]});
    }
  }
}

TEST_F(V7Pattern, OrColourOfASplineLiesInItsPlane) {
  useFile(true);
  MsV7BSplineCurve curve(true);
  curve.setShape({2, true, {{0, 0, 2000}, {4000, 0, 2000}, {4000, 3000, 5000}, {0, 3000, 5000}}, {}, {}});
  replaceFillsBySolid(curve, 5);
  const KyDbObjectIdArray& ids = importAll(curve);
  ASSERT_EQ(ids.length(), 2);
  KyDbExtents outline, fill;
  ASSERT_EQ(Drawing::read<KyDbEntity>(ids[1])->getGeomExtents(outline), Status::Ok);
  ASSERT_EQ(Drawing::read<KyDbHatch>(ids[0])->getGeomExtents(fill), Status::Ok);
  EXPECT_TRUE(isNear(fill.minPoint(), outline.minPoint(), 0.02) && isNear(fill.maxPoint(), outline.maxPoint(), 0.02));
}

TEST_F(V7Pattern, ColourOfItsOwnCountsOnlyWhenTheFlagsSaySo) {
  // The same word follows the spacing in both elements, and only the flags differ. Under 0x81 the
  // hatch has the colour that it also has without that word; under 0x201 it takes another.
  const Words fields = join({v7words::vax(500), {static_cast<std::uint16_t>(5 << 8 | 2 << 3)}});
  const KyCmColor ofShape = hatchOf(*square(0x81, fields))->color();
  const KyCmColor own = hatchOf(*square(0x201, fields))->color();
  EXPECT_NE(ofShape.color(), own.color());
  EXPECT_EQ(hatchOf(*square(0x1, v7words::vax(500)))->color().color(), ofShape.color());
}

TEST_F(V7Pattern, OfACellRepeatsItsLines) {
  std::vector<std::uint16_t> name;
  encodeRadix50(L"BRICK ", name);
  // square() sets up the file through useFile, so the cell is defined after it.
  const auto shape = square(0x25, join({v7words::vax(500), v7words::vax(1000), name}));
  MsV7SharedCellDef cell(true);
  auto line = std::make_unique<MsV7Line3D>();
  line->setEndPoint({1000, 0, 0});
  line->computeRange();
  cell.addChild(std::move(line));
  cell.computeRange();
  cell.setDefinitionName(L"BRICK");
  file().addSharedCellDef(L"BRICK", cell, MsV7Database::SameName::Replace);

  const auto hatch = hatchOf(*shape);
  ASSERT_TRUE(hatch);
  EXPECT_EQ(hatch->patternName(), L"DGN_BRICK");
  ASSERT_EQ(hatch->numPatternDefinitions(), 1);
  double angle, baseX, baseY, offsetX, offsetY;
  std::vector<double> dashes;
  ASSERT_EQ(hatch->getPatternDefinitionAt(0, angle, baseX, baseY, offsetX, offsetY, dashes), Status::Ok);
  // The spacings are gaps between copies of the cell, added to its own size. The cell is flat, so
  // its rows stand 0.5 apart; along a row, 1 m of line is followed by a gap of 1000 units, which
  // gives the dashes 1 and -1, the minus marking the gap.
  EXPECT_NEAR(std::hypot(offsetX, offsetY), 0.5, 2e-3);
  ASSERT_EQ(dashes.size(), 2u);
  EXPECT_NEAR(dashes[0], 1, 1e-2);
  EXPECT_NEAR(dashes[1], -1, 1e-2);
}

TEST_F(V7Pattern, OfAMissingCellOrCutShortIsLeftOut) {
  std::vector<std::uint16_t> name;
  encodeRadix50(L"BRICK ", name);
  EXPECT_EQ(importAll(*square(0x20, name)).length(), 1);
  EXPECT_EQ(std::exchange(moduleState().losses, {}).takeNotes().size(), 1u);
  // The flags announce two fields, but the second lacks its last two words: the outline is
  // imported without a pattern.
  EXPECT_EQ(importAll(*square(0x3, join({v7words::vax(500), v7words::vax(0)}), 2)).length(), 1);
}
