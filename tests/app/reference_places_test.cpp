// Where references and images lie among the entities of their drawing, and where their files are when a project moves.
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/app/references_fixture.h"
#include "tests/support/images.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/table_records.h"

namespace {

// Each test runs twice, as the suite is instantiated with both values of a bool, and the bodies
// ask isV8() which version they are in. The common trip saves drawings to the fixture's folder,
// sends plan.dwg through exportAndImport and compares it with what comes back as out\back.dwg.
// Other tests give their own commands to run() and look at pictures, notes or the names of the
// files.
class ReferencePlaces : public References {
 protected:
  // GoogleTest makes a new fixture for each test, so the module is loaded before a body creates
  // its first raster image or wipeout.
  ReferencePlaces() { loadImageModule(); }

  // Adds a filled box and returns its id, which callers use to move the fill to another layer. The
  // block is handed on to Drawing::add, as a null id when the caller names none.
  static KyDbObjectId fill(Drawing& drawing, const std::vector<KyGePoint2d>& box, int color, KyDbObjectId block = {}) {
    const auto corner = [&](std::size_t i) { return KyGePoint3d{box[i].x, box[i].y, 0}; };
    // The corners of the box run around it, but a solid takes them in zigzag order, so the last
    // two are swapped. Passed on as they are, they would give a bow tie instead of a rectangle.
    auto solid = std::make_unique<KyDbSolid>(corner(0), corner(1), corner(3), corner(2));
    EXPECT_EQ(solid->setColor(KyCmColor::fromIndex(static_cast<std::int16_t>(color))), Status::Ok);
    return drawing.add(std::move(solid), block);
  }

  // A drawing with a line of that length, or with a reference.
  void draw(const KyString& name, double length, const KyString& reference = {}) const {
    Drawing drawing;
    // A reference wins over the length, so callers that name one pass 0 as the length.
    if (reference.isEmpty()) {
      drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{length, 0, 0}));
    } else {
      // The path is written straight into the block record, without attachXref, so the file need
      // not exist at this time. AReferenceThatComesLateReplacesTheLastOne relies on it: it draws
      // site.dwg before plan.dwg, and in its second month there is no plan.dwg beside it at all.
      const KyDbObjectId block = drawing.addBlock(L"attached");
      ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(reference), Status::Ok);
      drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    }
    // A failed ASSERT leaves this helper but not the test that called it, so the caller goes on
    // and fails again at whatever needs the file.
    ASSERT_EQ(drawing.database.saveAs(path(name)), Status::Ok);
  }
  // References are drawn at the origin and unscaled, so the length of the one line tells which
  // file a reference has led to, also through a drawing in between.
  void expectLength(const KyString& name, double length) { expectPicture(name, {{{0, 0, 0}, {length, 0, 0}}}); }

  // Compares two drawings as they are shown, not entity by entity, so an import may build the same
  // picture from other entities.
  void expectTheSame(const KyString& name, const KyString& other) {
    const ShownDrawing before(open(name), {}, 1, 9);
    const ShownDrawing after(open(other), {}, 1, 9);
    // Gives one failure for each direction, with the first mark as a sample and the number of all
    // of them. ADD_FAILURE doesn't end the test, so both directions are told.
    const auto tell = [](const std::vector<ShownDrawing::Mark>& marks, const char* how) {
      if (marks.empty()) return;
      ADD_FAILURE() << how << marks[0].what << " at " << marks[0].at.x << " " << marks[0].at.y << ", and "
                    << marks.size();
    };
    // Both directions are needed: the first finds what the trip has lost, the second what it has
    // added. A picture with something extra would pass the first one alone.
    tell(before.missingFrom(after), "lacks ");
    tell(after.missingFrom(before), "has ");
  }
};

}  // namespace

// testing::Bool() gives false and true, which the lambda turns into the suffixes V7 and V8, so a
// failing test names its version.
INSTANTIATE_TEST_SUITE_P(Versions, ReferencePlaces, testing::Bool(),
                         [](auto info) { return info.param ? "V8" : "V7"; });

// The second trip has references on top, below everything and, in version 8, in between.
TEST_P(ReferencePlaces, ATitleLiesAboveTheFieldOfItsReference) {
  Drawing field;
  // The field is 20 by 8, and its reference in the plan is placed at 1, 2. It thus covers 1 to 21
  // across and 2 to 10 up, and the title at 3, 4 with its height of 2 starts within it.
  fill(field, box(0, 0, 20, 8), 3);
  ASSERT_EQ(field.database.saveAs(path(L"field.dwg")), Status::Ok);
  Drawing plan;
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&plan.database, path(L"field.dwg"), L"field", block), Status::Ok);
  // What is added later lies higher, so the order of the add calls is what this test is about:
  // reference, title, fill and, in version 8, one more reference and a mask.
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{1, 2, 0}, block));
  auto title = std::make_unique<KyDbText>();
  title->setTextString(L"Title"), title->setPosition({3, 4, 0}), title->setHeight(2);
  plan.add(std::move(title));
  // From 14 to 18 across and 0 to 30 up, this fill crosses the reference below it, and in version
  // 8 also the one that follows, so a wrong order shows in both places.
  fill(plan, box(14, 0, 18, 30), 5);
  if (isV8()) {
    // This one covers 8 to 28 across and 15 to 23 up, so it lies on the second fill. The mask of 3
    // by 3 at 10, 17 then hides a piece of it, which leaves the reference between other things.
    plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{8, 15, 0}, block));
    auto mask = std::make_unique<KyDbWipeout>();
    (void)mask->setOrientation({10, 17, 0}, {3, 0, 0}, {0, 3, 0});
    plan.add(std::move(mask));
  }
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  expectTheSame(L"plan.dwg", L"out\\back.dwg");
  // The second trip writes to out again, so the first result is moved away as a whole folder,
  // together with the files that its references need.
  std::filesystem::rename(folder() + "/out", folder() + "/first");
  // Imports tie the fills of version 7 to their outlines.
  const std::string untied = "Hatches no longer change with their outlines: 1 (on layer 0).\n";
  // In version 7 the note comes twice, once for the plan's own fill and once for the fill of
  // field.dwg, which is named behind the drawing that attaches it.
  EXPECT_EQ(exportAndImport("first/back.dwg"),
            isV8() ? "" : "first/back.dwg: " + untied + "first/back.dwg: field.dwg: " + untied);
  // The comparison is again with the first plan and not with the result of the first trip, so
  // small losses of both trips would add up.
  expectTheSame(L"plan.dwg", L"out\\back.dwg");
}

// In version 7 all images lie below the line, and one of the references. The sheet, which was there first, has a fill.
TEST_P(ReferencePlaces, APlanLiesAboveWhatItIsDrawnOn) {
  writeBitmap(path(L"photo.bmp"), 200, 100);
  Drawing survey, plan;
  fill(survey, box(0, 0, 20, 8), 3);
  ASSERT_EQ(survey.database.saveAs(path(L"survey.dwg")), Status::Ok);
  const KyDbObjectId sheet = plan.addBlock(L"sheet");
  auto frame = std::make_unique<KyDbPolyline>();
  for (const KyGePoint2d& corner : box(-5, -5, 95, 30)) (void)frame->addVertexAt(frame->numVerts(), corner);
  (void)frame->setClosed(true), (void)frame->setLineWeight(30);
  plan.add(std::move(frame), sheet);
  // The fill is in the upper right corner of the sheet, from 20 to 30 up, while surveys and photo
  // end at 8. It touches none of them, so its place among them can't show.
  fill(plan, box(70, 20, 95, 30), 5, sheet);
  // The sheet is an ordinary block of the plan and is placed first, so it lies below the surveys,
  // the photo and the line.
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), sheet));
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&plan.database, path(L"survey.dwg"), L"survey", block), Status::Ok);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  ASSERT_EQ(addImage(plan, path(L"photo.bmp"))->setOrientation({30, 0, 0}, {16, 0, 0}, {0, 8, 0}), Status::Ok);
  // At height 4 the line runs from 2 to 70. It crosses the first survey, which ends at 20, and the
  // photo from 30 to 46, and must be seen on both.
  auto line = std::make_unique<KyDbLine>(KyGePoint3d{2, 4, 0}, KyGePoint3d{70, 4, 0});
  (void)line->setLineWeight(30);  // the default would come back as what it is
  plan.add(std::move(line));
  // The second survey covers 60 to 80 and is added after the line, so it must hide the last
  // stretch of it, from 60 to 70. Together the two references ask for one file both below and
  // above the same line.
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{60, 0, 0}, block));
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  expectTheSame(L"plan.dwg", L"out\\back.dwg");
}

// The survey's own layers show all the same.
TEST_P(ReferencePlaces, APlanLiesAboveASurveyWhoseLayerIsOff) {
  Drawing survey, plan;
  // The fill gets a layer of its own in the survey. On layer 0 it would follow the layer of the
  // reference and vanish with it.
  const KyDbObjectId green = addRecord<KyDbLayerTableRecord>(survey, SymbolTable::Layer, L"Green")->objectId();
  ASSERT_EQ(Drawing::write<KyDbEntity>(fill(survey, box(0, 0, 20, 8), 3))->setLayer(green), Status::Ok);
  ASSERT_EQ(survey.database.saveAs(path(L"survey.dwg")), Status::Ok);
  // Called once before and once after the reference is added, so that one line is older and one
  // newer than it. At height 20 a line is clear of the survey's fill, which ends at 8; at height 4
  // it crosses it.
  const auto addLine = [&](double y) {
    const KyDbObjectId line = plan.add(std::make_unique<KyDbLine>(KyGePoint3d{2, y, 0}, KyGePoint3d{70, y, 0}));
    (void)Drawing::write<KyDbEntity>(line)->setLineWeight(30);
  };
  addLine(20);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&plan.database, path(L"survey.dwg"), L"survey", block), Status::Ok);
  const KyDbObjectId off = addRecord<KyDbLayerTableRecord>(plan, SymbolTable::Layer, L"Off")->objectId();
  Drawing::write<KyDbLayerTableRecord>(off)->setIsOff(true);
  const KyDbObjectId reference = plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  // It is the reference that goes to the layer that is off, not the fill. The order still matters,
  // because the fill is seen.
  ASSERT_EQ(Drawing::write<KyDbEntity>(reference)->setLayer(off), Status::Ok);
  addLine(4);
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  expectTheSame(L"plan.dwg", L"out\\back.dwg");
}

// Its layer is off, but not that of the fill: in version 7 a line that is drawn on the photo gives way to it.
TEST_P(ReferencePlaces, APhotoLiesAboveTheFillOfASymbol) {
  writeBitmap(path(L"photo.bmp"), 200, 100);
  Drawing plan;
  const KyDbObjectId lawn = plan.addBlock(L"lawn");
  const KyDbObjectId green = addRecord<KyDbLayerTableRecord>(plan, SymbolTable::Layer, L"Green")->objectId();
  // The lawn is 40 by 20 and lies on its own layer, so it stays visible when the symbol that shows
  // it goes to a layer that is off.
  ASSERT_EQ(Drawing::write<KyDbEntity>(fill(plan, box(0, 0, 40, 20), 3, lawn))->setLayer(green), Status::Ok);
  const KyDbObjectId off = addRecord<KyDbLayerTableRecord>(plan, SymbolTable::Layer, L"Off")->objectId();
  Drawing::write<KyDbLayerTableRecord>(off)->setIsOff(true);
  const KyDbObjectId symbol = plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), lawn));
  ASSERT_EQ(Drawing::write<KyDbEntity>(symbol)->setLayer(off), Status::Ok);
  // The photo covers 5 to 21 across and 5 to 13 up, all of it within the lawn. If it came back
  // below the symbol, nothing of it would be seen.
  ASSERT_EQ(addImage(plan, path(L"photo.bmp"))->setOrientation({5, 5, 0}, {16, 0, 0}, {0, 8, 0}), Status::Ok);
  // From 6, 6 to 9, 7 the line is wholly on the photo and newer than it, so lawn, photo and line
  // make three levels.
  plan.add(std::make_unique<KyDbLine>(KyGePoint3d{6, 6, 0}, KyGePoint3d{9, 7, 0}));
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  // Version 7 has to name the photo in its notes, and version 8 must not. The pictures are not
  // compared, as the one of version 7 is known to differ.
  EXPECT_EQ(exportAndImport("plan.dwg").find("photo.bmp") != std::string::npos, !isV8());
}

// Version 7 has numbers for 255.
TEST_P(ReferencePlaces, ManyLieAboveAFill) {
  Drawing field;
  fill(field, box(0, 0, 2, 1), 3);
  ASSERT_EQ(field.database.saveAs(path(L"field.dwg")), Status::Ok);
  Drawing plan;
  // The large fill comes first, so all the references have to stay above it.
  fill(plan, box(0, 0, 60, 60), 5);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&plan.database, path(L"field.dwg"), L"field", block), Status::Ok);
  // 270 is more than the 255 numbers. They stand in 15 rows of 18, 3 apart, with i / 18 cut to a
  // whole row: the last one, 269, is in column 17 and row 14, at 52, 43. Each field is 2 by 1, so
  // they don't overlap and all stay within the fill of 60 by 60.
  for (int i = 0; i < 270; ++i)
    plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{1.0 + i % 18 * 3, 1.0 + i / 18 * 3, 0}, block));
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  expectTheSame(L"plan.dwg", L"out\\back.dwg");
}

// The right half of the triangle is cut off by the reference, and the left half where that shows what lies outside.
TEST_P(ReferencePlaces, AnImageKeepsItsOwnClipWithinAClippedBlock) {
  writeBitmap(path(L"logo.bmp"), 200, 100);
  for (const bool isInverted : {false, true}) {
    SCOPED_TRACE(isInverted);
    Drawing plan;
    // The base point of 1, 1 and the insertion at 5, 5 shift the contents by 4 in both directions.
    // An export that forgets the base point would be off by 1.
    const KyDbObjectId frame = plan.addBlock(L"frame", {1, 1, 0});
    fill(plan, box(0, 0, 30, 20), 2, frame);
    // The image is made in the plan first and then copied, and the copy goes into the block. The
    // first one is erased, as it would otherwise be shown beside the block.
    const KyDbObjectId drawn = addImage(plan, path(L"logo.bmp"))->objectId();
    // copy() gives a pointer to a base type, so its ownership is released and taken up again under
    // the real type, which is known from the peek.
    std::unique_ptr<KyDbRasterImage> image(
        static_cast<KyDbRasterImage*>(kydbPeek<KyDbRasterImage>(drawn)->copy().release()));
    ASSERT_EQ(Drawing::write<KyDbRasterImage>(drawn)->erase(), Status::Ok);
    ASSERT_EQ(image->setOrientation({4, 4, 0}, {20, 0, 0}, {0, 10, 0}), Status::Ok);
    // The polygon counts in pixels, and 200 pixels make 20 units. The tip at pixel 100 is thus 10
    // units from the image's left edge at 4, at 14 in the block and at 18 in the plan, just where
    // the box of the clip ends.
    ASSERT_EQ(image->setClipPolygon(KyDbRasterImage::kPolygon,
                                    KyArray<KyGePoint2d>(std::vector<KyGePoint2d>{{0, 100}, {200, 100}, {100, 0}})),
              Status::Ok);
    plan.add(std::move(image), frame);
    // The block's clip comes on top of the image's own, so what is seen must satisfy both.
    // Inverted, the box hides what is inside and leaves the other half.
    clip(plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 5, 0}, frame)), box(2, 2, 18, 26), isInverted);
    ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    EXPECT_EQ(exportAndImport("plan.dwg"), "");
    expectTheSame(L"plan.dwg", L"out\\back.dwg");
  }
}

// A design attaches it below the whole block or above it, which is told where neither is right. The frames lead around.
TEST_P(ReferencePlaces, AnImageInABlockCoversWhatItCovered) {
  writeBitmap(path(L"photo.bmp"), 200, 100);
  // The image covers 0 to 20 across and 0 to 10 up. A fill at 60 is away from it, while one from
  // -1 to 21 lies under it. With something under the image and a line over it, as in the cases 2
  // and 4, neither place is right, and this must be told. The other cases have a neighbour on one
  // side at most.
  const struct {
    std::vector<KyGePoint2d> fill;
    bool isLineBelow, isLineAbove, isTold;
  } cases[] = {{box(60, 0, 80, 10), false, true, false},
               {box(-1, -1, 21, 11), false, false, false},
               {box(-1, -1, 21, 11), false, true, true},
               {box(60, 0, 80, 10), true, false, false},
               {box(60, 0, 80, 10), true, true, true}};
  for (const auto& one : cases) {
    // The distance from the start of the array is the number of the case, counted from 0.
    SCOPED_TRACE(&one - cases);
    Drawing plan;
    const KyDbObjectId block = plan.addBlock(L"garden", {1, 1, 0});
    const auto add = [&](std::unique_ptr<KyDbEntity> entity) {
      (void)entity->setLineWeight(30);  // the default would come back as what it is
      plan.add(std::move(entity), block);
    };
    // The frames are the first and the last entity of the block, so the image is never its lowest
    // or highest one. They keep 2 and 3 units away from its lower left corner and reach far beyond
    // it on the other sides, so they touch neither the image nor the fill beneath it.
    const auto addFrame = [&](double margin) {
      auto frame = std::make_unique<KyDbPolyline>();
      for (const KyGePoint2d& corner : box(-margin, -margin, 90, 30))
        (void)frame->addVertexAt(frame->numVerts(), corner);
      (void)frame->setClosed(true);
      add(std::move(frame));
    };
    addFrame(2);
    fill(plan, one.fill, 3, block);
    if (one.isLineBelow) add(std::make_unique<KyDbLine>(KyGePoint3d{2, 4, 0}, KyGePoint3d{18, 4, 0}));
    // As in the test before, the image is made in the plan, copied for the block and erased where
    // it was.
    const KyDbObjectId drawn = addImage(plan, path(L"photo.bmp"))->objectId();
    std::unique_ptr<KyDbRasterImage> image(
        static_cast<KyDbRasterImage*>(kydbPeek<KyDbRasterImage>(drawn)->copy().release()));
    ASSERT_EQ(Drawing::write<KyDbRasterImage>(drawn)->erase(), Status::Ok);
    ASSERT_EQ(image->setOrientation({}, {20, 0, 0}, {0, 10, 0}), Status::Ok);
    add(std::move(image));
    if (one.isLineAbove) add(std::make_unique<KyDbLine>(KyGePoint3d{2, 6, 0}, KyGePoint3d{18, 6, 0}));
    addFrame(3);
    auto placed = std::make_unique<KyDbBlockReference>(KyGePoint3d{50, 40, 0}, block);
    // Rotation, scale and the base point of 1, 1 all have to reach the image when it is attached
    // apart from its block; a missing one moves or turns it against the frames.
    placed->setRotation(0.7), placed->setScaleFactors({2, 2, 2});
    plan.add(std::move(placed));
    ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    const std::string notes = exportAndImport("plan.dwg");
    EXPECT_EQ(notes.find("between other things of their block") != notes.npos, one.isTold) << notes;
    const bool isBelowAll = !isV8() && one.isLineBelow;  // as all images of a file without a fill below them
    // A told case has a wrong picture by its nature, so there is nothing to compare. Beyond those,
    // this leaves out case 3 in version 7, where the line that the photo should hide lies above
    // it.
    if (!one.isTold && !isBelowAll) expectTheSame(L"plan.dwg", L"out\\back.dwg");
  }
}

// The host can't move such a reference, as the base point asks for. One without a width shows a line at most.
// One in its own block, one in a block in a cell; and the whole table once more within a block.
TEST_P(ReferencePlaces, LogosInATableStayWhereTheyAre) {
  writeBitmap(path(L"logo.bmp"), 200, 100);
  Drawing plan;
  const KyDbObjectId contents = plan.addBlock(L"*T1"), logo = plan.addBlock(L"LOGO"), sheet = plan.addBlock(L"SHEET");
  // One image lies directly in the block that the table draws, the other in the block of a logo,
  // which the next statement places in that same block.
  for (const KyDbObjectId block : {contents, logo}) addImage(plan, path(L"logo.bmp"), block);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{30, 5, 0}, logo), contents);
  // The null id puts the first table into the drawing itself, the second goes into the sheet. Both
  // show the same block of contents.
  for (const KyDbObjectId owner : {KyDbObjectId(), sheet}) {
    auto table = std::make_unique<KyDbTable>();
    table->setBlock(contents);
    // The right factor works first: the contents are turned about their origin and then moved, so
    // the shift by 70, -20 is not turned itself.
    ASSERT_EQ(table->setBlockTransform(KyGeMatrix3d::translation({70, -20, 0}) *
                                       KyGeMatrix3d::rotation(kQuarter, KyGeVector3d::kUnitZ)),
              Status::Ok);
    plan.add(std::move(table), owner);
  }
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{200, 100, 0}, sheet));
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  // Two images for each of the two tables. They are counted in the model space of the result, so
  // none may be left within a block there.
  EXPECT_EQ(all<KyDbRasterImage>(open(L"out\\back.dwg").modelSpaceId()).size(), 4u);
  expectTheSame(L"plan.dwg", L"out\\back.dwg");
}

TEST_P(ReferencePlaces, ABlockWithoutHeightKeepsItsSize) {
  // The two rounds must give the same picture, with and without a base point in the outer block.
  for (const KyGePoint3d& base : {KyGePoint3d{}, KyGePoint3d{2, 3, 0}}) {
    Drawing plan;
    const KyDbObjectId inner = plan.addBlock(L"inner"), outer = plan.addBlock(L"outer", base);
    plan.add(std::make_unique<KyDbLine>(KyGePoint3d{1, 1, 0}, KyGePoint3d{2, 1, 0}), inner);
    // The first scale has no height, which doesn't matter to a flat line. The second has no width
    // and is the one that the note counts as left out.
    for (const KyGeScale3d& scale : {KyGeScale3d{3, 2, 0}, KyGeScale3d{0, 2, 2}}) {
      auto placed = std::make_unique<KyDbBlockReference>(KyGePoint3d{7, 7, 0}, inner);
      placed->setScaleFactors(scale);
      plan.add(std::move(placed), outer);
    }
    // The base point is added to the insertion, which cancels it out, so the contents are shifted
    // by 100 in both rounds.
    plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{100, 0, 0} + base.toVector(), outer));
    ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    EXPECT_EQ(exportAndImport("plan.dwg"),
              "plan.dwg: Entities that could not be converted were left out: 1 (block reference in block outer).\n");
    // The inner line from 1, 1 to 2, 1 is scaled by 3 and 2 and placed at 7, 7, which gives 10, 9
    // to 13, 9. The outer block adds 100.
    expectPicture(L"out\\back.dwg", {{{110, 9, 0}, {113, 9, 0}}});
  }
}

TEST_P(ReferencePlaces, WhatIsBoundFindsItsFiles) {
  // Plan, site and survey are in sibling folders, so a path that is relative to one of them leads
  // nowhere from another.
  for (const char* name : {"plan", "site", "survey"}) std::filesystem::create_directory(folder() + "/" + name);
  save(kOneLine, L"survey\\survey.dgn");
  writeBitmap(path(L"site\\photo.bmp"), 20, 10);
  Drawing site, plan;
  const KyDbObjectId definition = addImage(site, path(L"site\\photo.bmp"))->definition();
  (void)Drawing::write<KyDbRasterImageDef>(definition)->setSourceFileName(L"photo.bmp");  // the site has no folder yet
  ASSERT_EQ(site.database.saveAs(path(L"site\\site.dwg")), Status::Ok);
  std::string text = readFile(L"site/site.dwg");
  const std::string height = "\n  height 10\n";
  // Without this check a missing entry would pass unseen: adding the 13 characters of the text to
  // npos wraps round to 12, and the words would go in near the start of the file.
  ASSERT_NE(text.find(height), text.npos);
  // The height of 10 is that of the bitmap, so the words land in the entry of the image's
  // definition.
  writeFile(L"site/site.dwg", text.insert(text.find(height) + height.size(), "  isLoaded yes\n"));
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&plan.database, path(L"site\\site.dwg"), L"site", block), Status::Ok);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{1, 2, 0}, block));
  // This path is relative to the folder of the plan, which is saved there afterwards, while the
  // photo's is relative to the folder of the site.
  addUnderlay(plan, L"..\\survey\\survey.dgn");
  ASSERT_EQ(plan.database.saveAs(path(L"plan\\plan.dwg")), Status::Ok);
  // Binding brings the site's contents into the plan's design, so the name photo.bmp must be
  // looked up from the site's folder. A file that isn't found would give a note, and none is
  // expected.
  EXPECT_EQ(run("export plan/plan.dwg plan/plan.dgn --references bind " + std::string(isV8() ? "--v8" : "--v7")), "");
  // The result goes to the top folder, so neither of the relative paths would fit by chance.
  EXPECT_EQ(run("import plan/plan.dgn back.dwg"), "");
  open(L"back.dwg");
  const auto images = all<KyDbRasterImage>();
  ASSERT_EQ(images.size(), 1u);
  EXPECT_TRUE(images[0]->displayOption(ImageOption::Show));
}

TEST_P(ReferencePlaces, AnUnderlayIsFoundWhenTheWholeProjectMoves) {
  // The order matters, as create_directory makes one level at a time and needs job to be there for
  // the other two.
  for (const char* name : {"job", "job/plan", "job/survey"}) std::filesystem::create_directory(folder() + "/" + name);
  save(kOneLine, L"job\\survey\\survey.dgn");
  Drawing plan;
  addUnderlay(plan, L"..\\survey\\survey.dgn");
  ASSERT_EQ(plan.database.saveAs(path(L"job\\plan\\plan.dwg")), Status::Ok);
  EXPECT_EQ(run("export job/plan/plan.dwg job/plan/plan.dgn " + std::string(isV8() ? "--v8" : "--v7")), "");
  // Nothing is left under the old name, so a full path in the design would now lead nowhere.
  std::filesystem::rename(folder() + "/job", folder() + "/archive");
  EXPECT_EQ(run("import archive/plan/plan.dgn archive/plan/back.dwg"), "");
  expectPicture(L"archive\\plan\\back.dwg", {{{0, 0, 0}, {1, 0, 0}}});
  // The same design once more, this time with its reference as an underlay, to see that a path
  // written by an import survives a move too.
  run("import archive/plan/plan.dgn archive/plan/under.dwg --references underlay");
  std::filesystem::rename(folder() + "/archive", folder() + "/new");
  // No notes means that the underlay was found from the drawing's new place.
  EXPECT_EQ(run("export new/plan/under.dwg new/plan/under.dgn"), "");
}

// Each sheet shows its own floor, also when it is converted again, and when the project has moved in between.
TEST_P(ReferencePlaces, FloorsOfOneNameStayApart) {
  const std::vector<std::string> floors{"EG", "OG"};
  // The lines are of one length but at heights 0 and 1, so a picture tells at once whose floor it
  // shows.
  const auto lineOf = [](std::size_t floor) { return ShownLine{{0, 1.0 * floor, 0}, {5, 1.0 * floor, 0}}; };
  std::filesystem::create_directories(folder() + "/job/plots");
  for (std::size_t i = 0; i < floors.size(); ++i) {
    const KyString name = KyString::fromUtf8(floors[i]);
    std::filesystem::create_directory(folder() + "/job/" + floors[i]);
    Drawing plan, sheet;
    plan.add(std::make_unique<KyDbLine>(lineOf(i).start, lineOf(i).end));
    ASSERT_EQ(plan.database.saveAs(path(L"job\\" + name + L"\\plan.dwg")), Status::Ok);
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&sheet.database, path(L"job\\" + name + L"\\plan.dwg"), L"plan", block), Status::Ok);
    // attachXref is given the full path of a file that exists. The path is then made relative to
    // plots, so that it holds after the move.
    ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(L"..\\" + name + L"\\plan.dwg"), Status::Ok);
    sheet.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    ASSERT_EQ(sheet.database.saveAs(path(L"job\\plots\\" + name + L".dwg")), Status::Ok);
    // The same arrangement in designs: each floor has a site.dgn of its own, attached by a sheet
    // in plots. Files of one name thus meet in one folder on import as well as on export.
    save({.lines = {{lineOf(i).start, lineOf(i).end}}}, L"job\\" + name + L"\\site.dgn");
    save({.lines = {}, .attachments = {{.file = "..\\" + floors[i] + "\\site.dgn"}}},
         L"job\\plots\\" + name + L"-site.dgn");
  }
  Names made;
  std::string plots = "job/plots/";
  // The first round runs in job, the second in the moved project and the third there with leave to
  // overwrite.
  for (const std::string options : {"", "", " --overwrite"}) {
    for (const std::string& floor : floors) {
      const std::string sheet = plots + floor;
      run("export " + sheet + ".dwg " + sheet + ".dgn" + (isV8() ? " --v8" : " --v7") + options);
      run("import " + sheet + "-site.dgn " + sheet + "-site.dwg" + options);
    }
    // The first round sets the names, so its own comparison can't fail. The later ones must
    // neither add a file nor lose one.
    if (made.empty()) made = files(plots);
    EXPECT_EQ(files(plots), made);
    for (std::size_t i = 0; i < floors.size(); ++i) {
      expectPicture(KyString::fromUtf8(plots + floors[i] + "-site.dwg"), {lineOf(i)});
      run("import " + plots + floors[i] + ".dgn back.dwg");
      expectPicture(L"back.dwg", {lineOf(i)});
    }
    // This happens after the first round alone, as plots begins with archive/ from then on.
    if (plots.starts_with("job/")) std::filesystem::rename(folder() + "/job", folder() + "/archive");
    plots = "archive/plots/";
  }
}

// The old ones stay where they are. Somebody's own sheet and design show what the site attaches, also after a month in
// which nobody gave leave to replace anything.
TEST_P(ReferencePlaces, AProjectFromANewFolderReplacesTheLastOne) {
  const std::string version = isV8() ? " --v8" : " --v7";
  // Writes a drawing that shows nothing but a reference at height y. The path goes into the record
  // as it is given, so it is looked up beside the drawing.
  const auto attach = [&](const KyString& to, const KyString& name, double y) {
    Drawing drawing;
    const KyDbObjectId block = drawing.addBlock(L"plan");
    ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(name), Status::Ok);
    drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(0, y, 0), block));
    ASSERT_EQ(drawing.database.saveAs(path(to)), Status::Ok);
  };
  std::filesystem::create_directories(folder() + "/proj");
  for (const int month : {1, 2, 3, 4}) {
    SCOPED_TRACE(month);
    const std::string from = std::to_string(month) + "/";
    const KyString source = KyString::fromUtf8(from);
    // The line is as long as the number of the month, so a length tells which delivery a picture
    // comes from.
    const ShownLine line{{0, 0, 0}, {1.0 * month, 0, 0}};
    std::filesystem::create_directory(folder() + "/" + from);
    Drawing plan;
    plan.add(std::make_unique<KyDbLine>(line.start, line.end));
    ASSERT_EQ(plan.database.saveAs(path(source + L"plan.dwg")), Status::Ok);
    attach(source + L"site.dwg", L"plan.dwg", 0);
    attach(source + L"own.dwg", L"plan.dwg", 5);
    save({.lines = {{line.start, line.end}}}, source + L"floor.dgn");
    save({.lines = {}, .attachments = {{.file = "floor.dgn"}}}, source + L"house.dgn");
    if (month == 2 || month == 3) {  // without leave: nothing is replaced, and each shows its own
      for (const std::string& command :
           {"export " + from + "site.dwg proj/site.dgn" + version, "import " + from + "house.dgn proj/house.dwg"}) {
        const std::string notes = run(command);
        EXPECT_NE(notes.find("was kept"), notes.npos) << notes;
        // That is one line in the second month and two in the third.
        EXPECT_EQ(std::ranges::count(notes, '\n'), month - 1) << notes;  // each time it takes one more name
      }
      // Even without leave the drawing named in the command shows this month's line. Leave is
      // about the files of its references, which get another name instead.
      expectPicture(L"proj\\house.dwg", {line});
    }
    // The third month ends before anything is replaced, so in the fourth the files of the second
    // are still there under the plain names, with others beside them.
    if (month == 3) continue;
    run("export " + from + "site.dwg proj/site.dgn --overwrite" + version);
    run("import " + from + "house.dgn proj/house.dwg --overwrite");
    // Made once and not written again. In later months these two change because the files that
    // they attach, plan.dgn and floor.dwg, are replaced under the same names.
    if (month == 1) run("export 1/own.dwg proj/own.dgn" + version), attach(L"proj\\own.dwg", L"floor.dwg", 5);
    expectPicture(L"proj\\house.dwg", {line});
    expectPicture(L"proj\\own.dwg", {{{0, 5, 0}, {1.0 * month, 5, 0}}});
    // The design is checked through a drawing with its references bound, so this shows the
    // plan.dgn that lies in proj now.
    run("import proj/own.dgn own.dwg --references bind");
    expectPicture(L"own.dwg", {{{0, 5, 0}, {1.0 * month, 5, 0}}});
  }
}

// The second delivery lacks a file, which comes with the third.
TEST_P(ReferencePlaces, AReferenceThatComesLateReplacesTheLastOne) {
  std::filesystem::create_directory(folder() + "/proj");
  for (const int month : {1, 2, 3}) {
    const std::string from = std::to_string(month) + "/";
    const KyString source = KyString::fromUtf8(from);
    std::filesystem::create_directory(folder() + "/" + from);
    draw(source + L"site.dwg", 0, L"plan.dwg");
    save({.lines = {}, .attachments = {{.file = "floor.dgn"}}}, source + L"house.dgn");
    // In the second month neither plan.dwg nor floor.dgn comes along, while the drawing and the
    // design that attach them do.
    if (month != 2)
      draw(source + L"plan.dwg", month), save({.lines = {{{}, {1.0 * month, 0, 0}}}}, source + L"floor.dgn");
    run("export " + from + "site.dwg proj/site.dgn --overwrite" + (isV8() ? " --v8" : " --v7"));
    run("import " + from + "house.dgn proj/house.dwg --overwrite");
  }
  // Exactly these four: a numbered name would mean that the third delivery didn't recognize the
  // files of the first as their own.
  EXPECT_EQ(files("proj"), (Names{"floor.dwg", "house.dwg", "plan.dgn", "site.dgn"}));
  expectLength(L"proj\\house.dwg", 3);
}

// Both work in folders of the same names. What they have made there tells so, and a third one has other files there.
TEST_P(ReferencePlaces, WhatTwoHousesSendStaysApart) {
  const std::string version = isV8() ? " --v8" : " --v7";
  for (const char* name : {"dwg", "dgn", "1", "2"}) std::filesystem::create_directory(folder() + "/" + name);
  // With a target, drawings become designs in dgn, and these are imported into the target. Without
  // one, both the drawings and the designs are taken from the same folder, and the results go to
  // dgn and dwg.
  const auto convert = [&](const std::string& from, const std::string& to) {
    for (const std::string name : {"floor", "site"}) {
      run("export " + from + name + ".dwg dgn/" + name + ".dgn --overwrite" + version);
      run("import " + (to.empty() ? from : "dgn/") + name + ".dgn " + (to.empty() ? "dwg/" : to) + name + ".dwg");
    }
  };
  // Both houses draw in dwg and export to dgn, under equal names, and their lines are 1 and 2
  // long. The designs are moved away at the end of each turn, so the second house starts with an
  // empty dgn.
  for (const std::string house : {"1/", "2/"}) {
    draw(L"dwg\\floor.dwg", std::stoi(house)), draw(L"dwg\\site.dwg", 0, L"floor.dwg");
    convert("dwg/", house);
    for (const char* name : {"floor.dgn", "site.dgn"})
      std::filesystem::rename(folder() + "/dgn/" + name, folder() + "/" + house + name);
  }
  // The files of the first house are converted first and take the plain names in dgn and dwg.
  convert("1/", "");
  // The site of the second house also wants a floor in dgn and in dwg. Even with leave to
  // overwrite it must not take those of the first, though both were made from folders of the same
  // names.
  run("export 2/site.dwg dgn/other.dgn --overwrite" + version);
  run("import 2/site.dgn dwg/other.dwg --overwrite");
  expectLength(L"dwg\\site.dwg", 1);
  expectLength(L"dwg\\other.dwg", 2);
  // The designs are checked as well, bound into drawings of their own.
  for (const std::string name : {"site", "other"})
    run("import dgn/" + name + ".dgn " + name + ".dwg --references bind");
  expectLength(L"site.dwg", 1);
  expectLength(L"other.dwg", 2);
}

// One has the name that a partner wants, the other is his own, which the user works on.
TEST_P(ReferencePlaces, ADesignOfAnotherDrawingStays) {
  const std::string version = isV8() ? " --v8" : " --v7";
  for (const char* name : {"out", "maps"}) std::filesystem::create_directory(folder() + "/" + name);
  draw(L"EG.dwg", 1), draw(L"plan.dwg", 2), draw(L"maps\\base.dwg", 3);
  draw(L"site.dwg", 0, L"plan.dwg"), draw(L"town.dwg", 0, L"maps\\base.dwg");
  save(kOneLine, L"out\\base.dgn");
  // This gives out/plan.dgn, made from EG.dwg, so the name that the reference of site.dwg would
  // take belongs to another drawing.
  run("export EG.dwg out/plan.dgn" + version);
  // The other design is somebody's own and not an export. Importing it makes a base.dwg, while
  // town.dwg attaches the base.dwg in maps.
  run("import out/base.dgn base.dwg");
  const auto designs = [&] { return readFile(L"out/plan.dgn") + readFile(L"out/base.dgn"); };
  const std::string before = designs();
  for (const auto& [name, length] : {std::pair("site", 2), {"town", 3}}) {
    // Leave to overwrite covers the design named in the command and earlier copies of its
    // references, but not these two, which come from elsewhere.
    run(std::string("export ") + name + ".dwg out/" + name + ".dgn --overwrite" + version);
    run(std::string("import out/") + name + ".dgn back.dwg --references bind");
    expectLength(L"back.dwg", length);
  }
  // Comparing inside EXPECT_TRUE keeps the contents of whole files out of a failure's message.
  EXPECT_TRUE(designs() == before);
}

// In any order; what somebody has changed in one of them since shows, and stays.
TEST_P(ReferencePlaces, DesignsThatAreImportedOneByOneAttachEachOther) {
  save(kOneLine, L"floor.dgn");
  save({.lines = {}, .attachments = {{.file = "floor.dgn"}}}, L"house.dgn");
  // The house alone makes floor.dwg for its reference, then the floor is imported by name, and
  // then the house again. All three must settle on one floor.dwg, as the list of files shows.
  for (const std::string name : {"house", "floor", "house"})
    run("import " + name + ".dgn " + name + ".dwg --overwrite");
  EXPECT_EQ(files(), (Names{"floor.dgn", "floor.dwg", "house.dgn", "house.dwg"}));
  const std::string text = readFile(L"floor.dwg"), end = "endPoint 1 0 0";
  ASSERT_NE(text.find(end), text.npos);
  // The drawing is text, so the line is made longer by hand, from 1 to 3. The reference in
  // house.dwg has to show this.
  writeFile(L"floor.dwg", std::string(text).replace(text.find(end), end.size(), "endPoint 3 0 0"));
  // In spite of the leave to overwrite, the changed floor must be attached as it is. A fresh
  // import would bring back the length of 1.
  run("import house.dgn house.dwg --overwrite");
  expectPicture(L"house.dwg", {{{0, 0, 0}, {3, 0, 0}}});

  std::filesystem::create_directory(folder() + "/out");
  run("export house.dwg out/house.dgn" + std::string(isV8() ? " --v8" : " --v7"));
  EXPECT_EQ(files("out"), (Names{"floor.dgn", "house.dgn"}));
}

TEST_P(ReferencePlaces, AreFoundWhereverAnArchiveGoes) {
  for (const char* name : {"base", "plans"}) std::filesystem::create_directories(folder() + "/job/" + name);
  save(kOneLine, L"job\\base\\site.dgn");
  save({.lines = {}, .attachments = {{.file = "..\\base\\site.dgn"}}}, L"job\\plans\\plan.dgn");
  // The site is imported by name first, so the plan finds a drawing of its reference in base and
  // attaches that, rather than making another one beside itself.
  run("import job/base/site.dgn job/base/site.dwg");
  run("import job/plans/plan.dgn job/plans/plan.dwg");
  EXPECT_EQ(files("job/plans"), (Names{"plan.dgn", "plan.dwg"}));
  std::filesystem::rename(folder() + "/job", folder() + "/archive");
  // The path from plan.dwg to the site leads over the sibling folder, so it holds after the move
  // if it was written as a relative one.
  expectPicture(L"archive\\plans\\plan.dwg", {{{0, 0, 0}, {1, 0, 0}}});
}

// The second delivery lacks the plan, and the third one comes without leave to replace it.
TEST_P(ReferencePlaces, APlanIsReplacedHoweverOldItIs) {
  for (const int month : {1, 2, 3, 4}) {
    const std::string from = std::to_string(month) + "/";
    std::filesystem::create_directory(folder() + "/" + from);
    save({.lines = {}, .attachments = {{.file = "plan.dgn"}}}, KyString::fromUtf8(from) + L"site.dgn");
    // Lines as long as the month again, to tell the deliveries apart.
    if (month != 2) save({.lines = {{{0, 0, 0}, {1.0 * month, 0, 0}}}}, KyString::fromUtf8(from) + L"plan.dgn");
    run("import " + from + "site.dgn site.dwg" + (month == 3 ? "" : " --overwrite"));
  }
  // The plain name has to hold the fourth delivery. A length of 1 would mean that the plan of the
  // first was taken for a stranger's file after the months between.
  expectPicture(L"plan.dwg", {{{0, 0, 0}, {4, 0, 0}}});
}

// In drawings that somebody names and in those of references. The office's logo stays where it is.
TEST_P(ReferencePlaces, ImagesAreFoundWhereverTheirProjectGoes) {
  for (const char* name : {"job/img", "job/plans", "archive"})
    std::filesystem::create_directories(folder() + "/" + name);
  Drawing site;
  // One image is within the project and one outside of it.
  for (const KyString image : {L"job\\img\\photo.bmp", L"logo.bmp"}) {
    writeBitmap(path(image), 20, 10);
    addImage(site, path(image));
  }
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  run("export site.dwg job/plans/site.dgn" + std::string(isV8() ? " --v8" : " --v7"));
  save({.lines = {}, .attachments = {{.file = "site.dgn"}}}, L"job\\plans\\plan.dgn");
  // The same design twice: once as a drawing that the command names, once as site.dwg, which the
  // import of the plan makes for its reference.
  run("import job/plans/site.dgn job/plans/own.dwg");
  run("import job/plans/plan.dgn job/plans/plan.dwg");
  // The project moves one level deeper. The photo moves along, so its path must be relative, but
  // the logo doesn't: ..\..\logo.bmp would now lead into archive, so that path must be a full one.
  std::filesystem::rename(folder() + "/job", folder() + "/archive/job");
  for (const KyString name : {L"own", L"site"}) {
    open(L"archive\\job\\plans\\" + name + L".dwg");
    // The names are those of the files that were found on opening, not the paths as they are
    // stored.
    std::set<KyString> found;
    for (const auto& image : all<KyDbRasterImage>())
      found.insert(kydbPeek<KyDbRasterImageDef>(image->definition())->activeFileName());
    EXPECT_EQ(found, (std::set{path(L"archive\\job\\img\\photo.bmp"), path(L"logo.bmp")}));
  }
}

// With leave to replace; but a partner's own design is kept without it.
TEST_P(ReferencePlaces, KeepTheirNamesOnEveryTrip) {
  const std::string version = isV8() ? " --v8" : " --v7";
  for (const char* name : {"1", "2", "3", "4", "his"}) std::filesystem::create_directory(folder() + "/" + name);
  save(kOneLine, L"his\\base.dgn");
  save({.lines = {}, .attachments = {{.file = "base.dgn", .at = {0, 3, 0}}}}, L"his\\site.dgn");
  // The cases share their folders and run in this order. The first goes back and forth through
  // four folders, the second converts with two settings of units, which give two different
  // drawings of the base, and the third repeats a trip within the partner's own folder, where
  // base.dgn must remain the only one.
  const struct {
    std::vector<std::string> commands;
    std::string folder;
    Names files;
  } cases[] = {
      {{"import his/site.dgn 1/site.dwg", "export 1/site.dwg 2/site.dgn" + version, "import 2/site.dgn 3/site.dwg",
        "export 3/site.dwg 4/site.dgn" + version, "import 4/site.dgn 4/site.dwg"},
       "4",
       {"base.dgn", "base.dwg", "site.dgn", "site.dwg"}},
      {{"import his/site.dgn 1/site.dwg --sub-units --overwrite", "import his/site.dgn 1/site.dwg --overwrite"},
       "1",
       {"base.dwg", "base--1.dwg", "site.dwg"}},
      {{"import his/site.dgn his/site.dwg", "export his/site.dwg his/new.dgn" + version,
        "import his/site.dgn his/site.dwg", "export his/site.dwg his/new.dgn" + version},
       "his",
       {"base.dgn", "base.dwg", "new.dgn", "site.dgn", "site.dwg"}},
  };
  for (const auto& one : cases) {
    for (const std::string& command : one.commands) run(command);
    EXPECT_EQ(files(one.folder), one.files);
    // The partner attaches his base at height 3, so each trip has to keep the offset too.
    expectPicture(KyString::fromUtf8(one.folder + "/site.dwg"), {{{0, 3, 0}, {1, 3, 0}}});
  }
}

// A version 7 design doesn't show the references of its references, also where somebody has imported those by name.
TEST_P(ReferencePlaces, ADrawingThatShowsMoreIsNotAttached) {
  save(kOneLine, L"base.dgn");
  save({.lines = {{{0, 2, 0}, {1, 2, 0}}}, .attachments = {{.file = "base.dgn"}}}, L"site.dgn");
  save({.lines = {}, .attachments = {{.file = "site.dgn"}}}, L"town.dgn");
  Lines shown{{{0, 2, 0}, {1, 2, 0}}};
  // The line of base.dgn is two references away from the town, so it is expected in version 8
  // alone.
  if (isV8()) shown.push_back({{0, 0, 0}, {1, 0, 0}});
  run("import town.dgn town.dwg");
  // This writes site.dwg by name, and now with its own reference. The town from the import before
  // attaches that file, so in version 7 it would show more than its design does, which is told.
  const std::string notes = run("import site.dgn site.dwg");
  EXPECT_EQ(notes.find("show its references too") != notes.npos, !isV8()) << notes;
  // In version 7 the town can't use this site.dwg any more and gets one of its own, site--1.dwg.
  // In version 8 both want the same contents, so one file is enough.
  run("import town.dgn town.dwg");
  expectPicture(L"town.dwg", shown);
  EXPECT_EQ(files().contains("site--1.dwg"), !isV8());
}

TEST_P(ReferencePlaces, BindingTellsWhatItsReferencesLack) {
  Drawing site, plan;
  KyDbObjectId id;
  for (const wchar_t* name : {L"gone", L"torn"}) {
    // Both files must be whole drawings while they are attached. They are spoiled further down,
    // after the site and the plan have been saved.
    ASSERT_EQ(KyDbDatabase().saveAs(path(KyString(name) + L".dwg")), Status::Ok);
    ASSERT_EQ(attachXref(&site.database, path(KyString(name) + L".dwg"), name, id), Status::Ok);
    site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), id));
  }
  site.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  // The plan attaches the site alone, so what is missing lies one level deeper and is met while
  // the site is being bound.
  ASSERT_EQ(attachXref(&plan.database, path(L"site.dwg"), L"site", id), Status::Ok);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), id));
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  std::filesystem::remove(folder() + "/gone.dwg");
  writeFile(L"torn.dwg", "no drawing");
  // A file that is gone and one that can't be read get a note each, with the full path and under
  // the name of the drawing that was exported.
  EXPECT_EQ(exportAndImport("plan.dwg", "--references bind"),
            "plan.dwg: References are missing, as their files were not found: 1 (" + folder() +
                "/gone.dwg).\nplan.dwg: References are missing, as their files cannot be read: "
                "1 (" +
                folder() + "/torn.dwg).\n");
}
