// Hatches as regions and back, and the filled cells of other programs.
#include <filesystem>

#include "common/fills/hatch_loop.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/runtime/services.h"
#include "tests/support/hatch_area.h"
#include "tests/support/notes.h"
#include "tests/v8/cells/cell_fixture.h"
#include "tests/v8/geometry/polylines.h"

namespace {

// Checks that hatches go out as V8 regions and return with their area, look, links and draw order,
// and that filled elements built directly in a design import as hatches where they can. Areas are
// the main evidence: hatchArea is compared with a value worked out from the loops, so a lost hole
// shows as a difference. The first tests send drawings through the fixture's trips, and the later
// ones mostly fill a V8Design, import it and look at the entities.
std::vector<KyGePoint2d> square(double low, double high) {
  return {{low, low}, {high, low}, {high, high}, {low, high}};
}

class V8Regions : public V8CellFixture {
 protected:
  V8Regions() {  // patterns are written beside the host's
    std::filesystem::create_directory(folder() + "/support");
    // Points the host's root folders at the test's own folder, so that the pattern WALL is found
    // in the files written next.
    hostServices().setRootFolders(path(L""), path(L""));
    for (const wchar_t* name : {L"support/default.pat", L"support/defaultiso.pat"}) {
      // WALL has two families of lines in the pat format: level ones 0.5 apart, and upright ones 1
      // apart, each shifted by 0.2 along its length, with dashes and gaps of 0.5.
      writeFile(name, "*WALL\n0, 0,0, 0,0.5\n90, 0.25,0, 0.2,1, 0.5,-0.5\n");
    }
  }
  // 36 with a hole of 4 and a round one.
  static std::unique_ptr<KyDbHatch> hatchWithHoles() {
    auto hatch = std::make_unique<KyDbHatch>();
    EXPECT_EQ(hatch->appendLoop(hatchloop::kExternal, square(10, 16), {0, 0, 0, 0}), Status::Ok);
    EXPECT_EQ(hatch->appendLoop(hatchloop::kOutermost, square(11, 13), {0, 0, 0, 0}), Status::Ok);
    // Two bulges of 1 are two half circles, so these points make a circle of diameter 1 and area
    // 0.785. What is left of the hatch is 36 - 4 - 0.785 = 31.215.
    EXPECT_EQ(hatch->appendLoop(hatchloop::kDefault, {{14, 15}, {15, 15}}, {1, 1}), Status::Ok);
    return hatch;
  }
  // A solid of 81 with a hole of 9; the hole lies that much higher.
  void addGroupedHole(V8Design& design, double rise) {
    EditElementHandle solid = design.shape({metres(0, 0), metres(9, 0), metres(9, 9), metres(0, 9)}), group;
    ASSERT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(solid, 3));
    ElementAgenda holes{design.shape({metres(3, 3, rise), metres(6, 3, rise), metres(6, 6, rise), metres(3, 6, rise)})};
    ASSERT_TRUE(succeeded(GroupedHoleHandler::CreateGroupedHoleElement(group, solid, holes)));
    design.add(group);
  }
};

}  // namespace

TEST_F(V8Regions, HatchesOfEveryKindComeBackWithTheirHolesAndPlane) {
  const std::function<Status(KyDbHatch&)> kinds[] = {
      [](KyDbHatch& hatch) { return hatch.setColorIndex(1); },
      [](KyDbHatch& hatch) { return hatch.setHatchStyle(HatchStyle::Outer); },
      [](KyDbHatch& hatch) { return hatch.setVisibility(Visibility::Invisible); },
      [](KyDbHatch& hatch) {
        (void)hatch.setGradientColors({KyCmColor::fromIndex(1), KyCmColor::fromIndex(5)}, {0.0f, 1.0f});
        hatch.setGradientAngle(0.4);
        return hatch.setGradientName(L"INVSPHERICAL");
      },
      [](KyDbHatch& hatch) {
        (void)hatch.setGradientColors({KyCmColor::fromIndex(3), KyCmColor::fromIndex(7)}, {0.0f, 1.0f});
        hatch.setGradientOneColorMode(true);
        hatch.setShadeTintValue(0.3f);
        return hatch.setGradientName(L"LINEAR");
      },
      [](KyDbHatch& hatch) {
        (void)hatch.setPatternSpace(0.7);
        hatch.setPatternAngle(0.3);
        hatch.setPatternDouble(true);
        hatch.setOriginPoint({0.2, 0.1});
        return hatch.setPattern(HatchPatternType::UserDefined, L"USER");
      },
      [](KyDbHatch& hatch) {
        (void)hatch.setPatternScale(1.3);
        hatch.setPatternAngle(0.2);
        return hatch.setPattern(HatchPatternType::PreDefined, L"WALL");
      }};
  for (const KyGeMatrix3d& place : {KyGeMatrix3d(), KyGeMatrix3d::planeToWorld({0, 0, -1}),
                                    moved(0, 0, 3) * KyGeMatrix3d::rotation(0.5, KyGeVector3d::kUnitX)}) {
    // The first two places are level, one facing up and one facing down, so place(2, 2) is exactly
    // 1 or -1 and a 2D design can hold them. The third is turned out of level, with cos 0.5, about
    // 0.88, and needs 3D.
    const bool isFlat = std::abs(place(2, 2)) == 1;
    for (const auto& setKind : kinds) {
      SCOPED_TRACE(testing::Message() << &setKind - kinds << (isFlat ? " flat " : " tilted ") << place(2, 2));
      Drawing source;
      std::unique_ptr<KyDbHatch> made = hatchWithHoles();
      ASSERT_EQ(setKind(*made), Status::Ok);
      ASSERT_EQ(made->transformBy(place), Status::Ok);
      // This refers to the hatch inside source, so source has to outlive the comparisons. The
      // values are those after the transform.
      const KyDbHatch& before = *kydbPeek<KyDbHatch>(source.add(std::move(made)));
      const Dimension dimension = isFlat ? Dimension::In2D : Dimension::In3D;
      comeBack(dimension, source);
      const std::unique_ptr<Drawing> once = std::move(back);
      const auto& now = dynamic_cast<const KyDbHatch&>(*comeBack(dimension, *once).at(0));
      // The margin is well below 0.785, so even the loss of the small round hole is caught.
      EXPECT_NEAR(hatchArea(now), 31.21, 0.1);
      EXPECT_EQ(now.visibility(), before.visibility());
      EXPECT_EQ(now.isSolidFill(), before.isSolidFill());
      EXPECT_EQ(now.color().colorIndex(), before.color().colorIndex());
      EXPECT_EQ(now.gradientName(), before.gradientName());
      if (before.isGradient()) {
        // An angle alone depends on the axes that go with the normal. Both may return differently
        // as long as together they give the same direction in space.
        EXPECT_TRUE(isNear(directionIn(now.normal(), now.gradientAngle()),
                           directionIn(before.normal(), before.gradientAngle())));
      }
      EXPECT_EQ(now.gradientOneColorMode(), before.gradientOneColorMode());
      EXPECT_EQ(now.getShadeTintValue(), before.getShadeTintValue());
      KyDbExtents was, is;
      ASSERT_EQ(before.getGeomExtents(was), Status::Ok);
      ASSERT_EQ(now.getGeomExtents(is), Status::Ok);
      EXPECT_TRUE(isNear(is.minPoint(), was.minPoint(), 1e-6) && isNear(is.maxPoint(), was.maxPoint(), 1e-6));
      expectSameLines(shownLines(back->database), shownLines(source.database));
    }
  }
}

TEST_F(V8Regions, APatternKeepsItsOpenLoop) {
  std::unique_ptr<KyDbHatch> hatch = hatchWithHoles();
  ASSERT_EQ(hatch->setPattern(HatchPatternType::PreDefined, L"WALL"), Status::Ok);
  // Two sides that do not lead back to (20, 5). The loop goes in after the three closed ones, so
  // it is looked for at index 3.
  MsHatchLoop open;
  open.appendSegment({20, 5}, {24, 5});
  open.appendSegment({24, 5}, {24, 19});
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal | hatchloop::kNotClosed, open.curves(), open.edgeTypes()),
            Status::Ok);
  drawing.add(std::move(hatch));
  const auto& returned = onlyOf<KyDbHatch>(comeBack());
  ASSERT_EQ(returned.numLoops(), 4);
  EXPECT_TRUE(returned.loopTypeAt(3) & hatchloop::kNotClosed);
}

TEST_F(V8Regions, AnAssociativeHatchStillFollowsItsBoundary) {
  auto hatch = std::make_unique<KyDbHatch>();
  hatch->setAssociative(true);
  const KyDbObjectId hatchId = drawing.add(std::move(hatch));  // below its boundary
  KyDbObjectIdArray boundary;
  boundary.append(drawing.add(std::make_unique<KyDbCircle>(KyGePoint3d{5, 5, 0}, KyGeVector3d::kUnitZ, 2.0)));
  // The loop is given by object ids and not by points, which ties the hatch to the circle. It is
  // added only now because the circle had no id when the hatch was made.
  ASSERT_EQ(Drawing::write<KyDbHatch>(hatchId)->appendLoop(hatchloop::kExternal, boundary), Status::Ok);
  const auto all = comeBackTwice();
  ASSERT_EQ(all.size(), 2u);
  const bool isFirst = KyDbHatch::cast(all[0]);
  // The hatch may come first or second. If it is first, isFirst counts as 1, so all[0] is the
  // hatch and all[1] the circle; otherwise the two indices change places.
  const KyDbHatch& returned = *KyDbHatch::cast(all[!isFirst]);
  KyDbObjectIdArray followed;
  ASSERT_EQ(returned.getAssocObjIds(followed), Status::Ok);
  ASSERT_EQ(followed.length(), 1);
  EXPECT_EQ(followed[0], all[isFirst]->objectId());
  EXPECT_NEAR(hatchArea(returned), 4 * 3.1416, 0.1);

  // With a hole that follows nothing, the hole counts more.
  ASSERT_EQ(Drawing::write<KyDbHatch>(hatchId)->appendLoop(hatchloop::kDefault, square(4, 5), {0, 0, 0, 0}),
            Status::Ok);
  double area = 0;
  const std::vector<KyString> notes = notesOf([&] {
    for (const KyDbEntity* entity : comeBack())
      area += KyDbHatch::cast(entity) ? hatchArea(*KyDbHatch::cast(entity)) : 0;
  });
  EXPECT_NEAR(area, 4 * 3.1416 - 1, 0.1);
  EXPECT_EQ(notes, std::vector<KyString>{L"Hatches no longer change with their outlines: 1."});
}

TEST_F(V8Regions, AHatchInABlockNoLongerFollowsWhichIsTold) {
  const KyDbObjectId block = drawing.addBlock(L"ROOM", {5, 6, 0});
  KyDbObjectIdArray boundary;
  boundary.append(drawing.add(std::make_unique<KyDbCircle>(KyGePoint3d{5, 5, 0}, KyGeVector3d::kUnitZ, 2.0), block));
  auto hatch = std::make_unique<KyDbHatch>();
  hatch->setAssociative(true);
  const KyDbObjectId id = drawing.add(std::move(hatch), block);
  // Hatch and circle stand in the same block, and the link is given up all the same. One note is
  // expected for the one hatch.
  ASSERT_EQ(Drawing::write<KyDbHatch>(id)->appendLoop(hatchloop::kExternal, boundary), Status::Ok);
  EXPECT_EQ(notesOf([&] { (void)comeBack(); }),
            std::vector<KyString>{L"Hatches no longer change with their outlines: 1."});
}

// The host shows a rectangle whose sides were picked in this order.
TEST_F(V8Regions, AHatchOfLinesInAnyOrderKeepsItsArea) {
  MsHatchLoop sides;
  sides.appendSegment({0, 0}, {5, 0});
  // The second side starts at (5, 3), not at (5, 0) where the first ended. To close the ring the
  // sides have to be sorted, and the last one run backwards, from (0, 3) to (0, 0).
  sides.appendSegment({5, 3}, {0, 3});
  sides.appendSegment({5, 0}, {5, 3});
  sides.appendSegment({0, 0}, {0, 3});
  auto hatch = std::make_unique<KyDbHatch>();
  ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal, sides.curves(), sides.edgeTypes()), Status::Ok);
  drawing.add(std::move(hatch));
  EXPECT_NEAR(hatchArea(onlyOf<KyDbHatch>(comeBack())), 15, 0.1);
}

TEST_F(V8Regions, AnAssociativeHatchKeepsItsPlaceInTheDrawOrder) {
  const auto addCircle = [&](double radius) {
    return drawing.add(std::make_unique<KyDbCircle>(KyGePoint3d(), KyGeVector3d::kUnitZ, radius));
  };
  const auto addHatch = [&] {
    auto hatch = std::make_unique<KyDbHatch>();
    hatch->setAssociative(true);
    return drawing.add(std::move(hatch));
  };
  const auto follow = [](KyDbObjectId hatch, KyDbObjectId outline) {
    ASSERT_EQ(Drawing::write<KyDbHatch>(hatch)->appendLoop(hatchloop::kExternal, KyDbObjectIdArray({outline})),
              Status::Ok);
  };
  // The hatch is added before its outline to stand below it and gets its loop afterwards; the
  // second hatch follows the same circle from above. Neither link may move its hatch next to the
  // other.
  const KyDbObjectId below = addHatch();
  const KyDbObjectId outline = addCircle(2);
  follow(below, outline);
  follow(addHatch(), outline);
  addCircle(1);
  comeBackTwice();
  std::vector<const KyRxClass*> drawn;
  for (const KyDbEntity* entity : drawOrderOf(back->database.modelSpaceId())) drawn.push_back(entity->isA());
  EXPECT_EQ(drawn, (std::vector{KyDbHatch::desc(), KyDbCircle::desc(), KyDbHatch::desc(), KyDbCircle::desc()}));
}

TEST_F(V8Regions, ARegionFindsABoundaryThatComesLaterUnlessThatIsACell) {
  for (const bool isWithinCell : {false, true}) {
    V8Design design;
    const auto outline = [&] { return design.shape({metres(0, 0), metres(4, 0), metres(4, 4)}); };
    const DgnElementId cellId = design.add(design.cell(L"ROOM", {}, {outline()}));
    // The later outline has no id yet when the region is made, so its id is foretold as cellId + 4
    // and checked when it is added. Adding other elements in between changes that number.
    const DgnElementId root = isWithinCell ? cellId : cellId + 4;
    ElementAgenda boundary{outline()};
    EditElementHandle region;
    const dependencyRoot roots[] = {{root}};
    ASSERT_TRUE(succeeded(AssocRegionCellHeaderHandler::CreateAssocRegionElement(region, boundary, roots, {}, {})));
    ASSERT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(region, 3));
    design.add(region);
    ASSERT_EQ(design.add(outline()), cellId + 4);
    design.save(path(L"design.dgn"));
    Drawing fresh;
    ASSERT_EQ(importFile(path(L"design.dgn"), fresh), Status::Ok);
    const auto all = entitiesOf(fresh.database.modelSpaceId());
    const auto hatch = std::ranges::find_if(all, [](const KyDbEntity* entity) { return KyDbHatch::cast(entity); });
    ASSERT_NE(hatch, all.end());
    // A region whose root is the cell still becomes a hatch of the right size, 4 * 4 / 2 = 8, but
    // follows nothing.
    EXPECT_EQ(KyDbHatch::cast(*hatch)->associative(), !isWithinCell);
    EXPECT_NEAR(hatchArea(*KyDbHatch::cast(*hatch)), 8, 0.1);
  }
}

TEST_F(V8Regions, ASolidWithHolesIsOneHatch) {
  V8Design design;
  addGroupedHole(design, 0);
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_NEAR(hatchArea(only<KyDbHatch>()), 72, 0.2);
}

TEST_F(V8Regions, ASolidWithHolesThatIsNotFlatShowsItsOutline) {
  V8Design design(true);
  // With the hole 1 metre higher, no single plane holds both outlines. Instead of a hatch, a block
  // with two entities is expected, and the hole's edge keeps its height.
  addGroupedHole(design, 1);
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(entitiesOf(only<KyDbBlockReference>().block()).size(), 2u);
  EXPECT_TRUE(shows({3, 3, 1}, {6, 3, 1}));
}

// The line bounds nothing, and the words are none of the outline.
TEST_F(V8Regions, AFilledCellKeepsWhatItsHatchDoesNotShow) {
  V8Design design;
  const auto outline = [&] { return design.shape({metres(0, 0), metres(4, 0), metres(4, 4)}); };
  const auto addFilled = [&](std::initializer_list<EditElementHandle> components) {
    EditElementHandle cell = design.cell(L"ROOM", {}, components);
    ASSERT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(cell, 3));
    design.add(cell);
  };
  const EditElementHandle line = design.line(metres(5, 0), metres(9, 0));
  addFilled({outline(), line, design.text(L"hall", metres(1, 1), 1000)});
  addFilled({line, design.line(metres(9, 0), metres(9, 4))});
  addFilled({outline(), design.cell(L"DOOR", {}, {design.line(metres(1, 1), metres(2, 1))})});
  ASSERT_EQ(import(design), Status::Ok);
  // The first cell gives a hatch and one entity for the rest, the second a single entity as it has
  // no closed outline, and the third a hatch and the door: 2 + 1 + 2 = 5, with the hatches at 0
  // and 3.
  ASSERT_EQ(entities().size(), 5u);
  for (const std::size_t hatch : {0, 3}) {
    EXPECT_NEAR(hatchArea(dynamic_cast<const KyDbHatch&>(*entities()[hatch])), 8, 0.1);
  }
  EXPECT_EQ(shownTexts(drawing).size(), 1u);
  // The line from (5, 0) is in two cells and is expected twice. The sides of the triangles are not
  // listed, since the hatches stand in for the outlines.
  expectSameLines(shownLines(drawing.database),
                  {{{5, 0, 0}, {9, 0, 0}}, {{5, 0, 0}, {9, 0, 0}}, {{9, 0, 0}, {9, 4, 0}}, {{1, 1, 0}, {2, 1, 0}}});
}
