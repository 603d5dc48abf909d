// Version 7 designs of one project attach each other by their design planes: each must show the others in their place,
// also when one of them is exported again by itself.
#include "data/v7_design.h"
#include "tests/app/references_fixture.h"

namespace {

// Exports drawings with attached parts to version 7 designs, imports the designs again and
// compares the lines that show, mostly at coordinates so large that a design has to move or scale
// its plane. A plot or part is saved first, then attached to a site and placed in it, and the site
// is exported with it. Several tests then change the part and export it by itself, so the earlier
// design of the site has to find it in its new plane. Names such as plot.dwg and site.dgn are used
// again between passes, so the loops over cases remove the designs before the next one.
class ProjectPlanes : public References {
 protected:
  // Lines of 5 from these points on.
  void savePlot(const KyGePoint3d& at, const std::vector<double>& sheds) const {
    // Saving again under plot.dwg replaces the plot of the last call, which is how the tests add a
    // shed and take it out. A failed assertion leaves this helper alone; the calling test goes on.
    Drawing plot;
    for (const double x : sheds) {
      // For at = {150000, 0, 0} and sheds {0, 300000} this gives lines from 150000 to 150005 and
      // from 450000 to 450005.
      const KyGePoint3d start = at + KyGeVector3d{x, 0, 0};
      plot.add(std::make_unique<KyDbLine>(start, start + KyGeVector3d{5, 0, 0}));
    }
    ASSERT_EQ(plot.database.saveAs(path(L"plot.dwg")), Status::Ok);
  }
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(V7, ProjectPlanes, testing::Values(false));

// Something far out moves the plane of the plot by 300 km, or scales it, until it is taken out again.
TEST_P(ProjectPlanes, ASiteExportedAgainShowsWhatLiesFarOut) {
  // In the first case the far line begins at 450000, in the second at 500000. The flag says
  // whether the export after its removal must tell again that other designs need a new export.
  const struct {
    double x, far;
    bool isToldAgain;  // an origin that has moved stays, a scale does not
  } cases[] = {{150000, 300000, false}, {0, 500000, true}};
  for (const auto& [x, far, isToldAgain] : cases) {
    SCOPED_TRACE(x);
    savePlot({x, 0, 0}, {0});
    Drawing site;
    site.add(std::make_unique<KyDbLine>(KyGePoint3d{x, 0, 0}, KyGePoint3d{x, 9, 0}));
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&site.database, path(L"plot.dwg"), L"plot", block), Status::Ok);
    site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{7, 3, 0}, block));
    ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
    run("export site.dwg site.dgn");
    // The far line has to come first and go second: the second pass checks what is left of the
    // change that the first one made to plot.dgn.
    for (const bool isFar : {true, false}) {
      savePlot({x, 0, 0}, isFar ? std::vector{0.0, far} : std::vector{0.0});
      const bool isTold = run("export plot.dwg plot.dgn").find("until these are exported again") != std::string::npos;
      // With the moved origin the note comes once, for the far line. With the scale it comes
      // twice, as taking the line out changes the plane back.
      EXPECT_EQ(isTold, isFar || isToldAgain);
      EXPECT_EQ(run("export site.dwg site.dgn").find("edge"), std::string::npos);
      EXPECT_EQ(run("import site.dgn back.dwg --references bind"), "");
      // The plot is placed at {7, 3, 0}, so its line from 150000 to 150005 shows from 150007 to
      // 150012 at y 3. The far one then begins at 450007.
      Lines expected{{{x, 0, 0}, {x, 9, 0}}, {{x + 7, 3, 0}, {x + 12, 3, 0}}};
      if (isFar) expected.push_back({{x + far + 7, 3, 0}, {x + far + 12, 3, 0}});
      expectPicture(L"back.dwg", expected);
    }
    // A plot.dgn left here would hand its moved plane to the next case, which has to begin with a
    // new one.
    for (const char* name : {"/site.dgn", "/plot.dgn"}) std::filesystem::remove(folder() + name);
  }
}

// Once as it lies, once turned about its first line and twice as large. The sheet shows the site's own line.
TEST_P(ProjectPlanes, ASiteShowsWhatWasAddedToItsPlotInItsPlace) {
  // The places go from the origin to one with millions in x, a negative y and a height, so that
  // all three coordinates of the origin have to come through.
  for (const KyGePoint3d& at : {KyGePoint3d{0, 0, 0}, {200000, 150000, 0}, {3549990, -214000, 431}}) {
    SCOPED_TRACE(at.x);
    savePlot(at, {0});
    Drawing site;
    site.add(std::make_unique<KyDbLine>(at, at + KyGeVector3d{0, 9, 0}));
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&site.database, path(L"plot.dwg"), L"plot", block), Status::Ok);
    site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    // A quarter turn at scale 2 takes {x, y, z} to {-2y, 2x, 2z}, and this point brings the first
    // line back to where it was. For {200000, 150000, 0} it is {500000, -250000, 0}, and 500000 -
    // 300000 = 200000, -250000 + 400000 = 150000.
    auto turned = std::make_unique<KyDbBlockReference>(KyGePoint3d{at.x + 2 * at.y, at.y - 2 * at.x, -at.z}, block);
    turned->setRotation(kQuarter), turned->setScaleFactors({2, 2, 2});
    site.add(std::move(turned));
    const KyDbObjectId paper = layOutPaper(site, 420, 297);
    auto view = std::make_unique<KyDbViewport>();
    view->setCenterPoint({100, 100, 0}), view->setWidth(50), view->setHeight(50);
    // The view looks at the start of the site's line, which therefore lands in the middle of the
    // viewport, at {100, 100} on the sheet.
    view->setViewCenter({at.x, at.y});
    site.add(std::move(view), paper);
    ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
    EXPECT_EQ(run("export site.dwg site.dgn").find("edge"), std::string::npos);

    // The site is not exported after this. Its design has to show the second line at the right
    // place through the plot's new design alone.
    savePlot(at, {0, 60});
    EXPECT_EQ(run("export plot.dwg plot.dgn"), "");
    EXPECT_EQ(run("import site.dgn back.dwg --references bind"), "");
    Lines expected{{at, at + KyGeVector3d{0, 9, 0}}};
    // The second line begins 60 along x. In the turned reference it runs along y instead, from 2 *
    // 60 = 120 to 130.
    for (const double x : {0.0, 60.0}) {
      expected.push_back({at + KyGeVector3d{x, 0, 0}, at + KyGeVector3d{x + 5, 0, 0}});
      expected.push_back({at + KyGeVector3d{0, 2 * x, 0}, at + KyGeVector3d{0, 2 * x + 10, 0}});
    }
    expectPicture(L"back.dwg", expected);
    // The same picture has to survive the way through underlays, where the new design again.dgn
    // attaches the designs that the first export made.
    run("import site.dgn shown.dwg --references underlay");
    EXPECT_EQ(run("export shown.dwg again.dgn"), "");
    EXPECT_EQ(run("import again.dgn back.dwg --references bind"), "");
    expectPicture(L"back.dwg", expected);
    run("import \"site - Layout1.dgn\" sheet.dwg --references bind");
    // The frame begins and ends in its lower left corner, 100 - 50 / 2 = 75. The lines of the plot
    // are not expected on the sheet.
    expectPicture(L"sheet.dwg", {{{100, 100, at.z}, {100, 109, at.z}}, {{75, 75, 0}, {75, 75, 0}}});  // and its frame
    for (const char* name : {"/site.dgn", "/plot.dgn", "/again.dgn", "/site - Layout1.dgn"}) {
      std::filesystem::remove(folder() + name);
    }
  }
}

// Clips lie along the axes of the view, and reach beyond the plane where the reference itself doesn't.
TEST_P(ProjectPlanes, AClipInATurnedViewStaysWhole) {
  const KyGePoint3d at{150000, 170000, 0};
  Drawing main;
  const KyDbObjectId tiles = main.database.symbolTableId(SymbolTable::Viewport);
  // The twist turns the view of model space against the axes of the drawing, while the clip below
  // is a box along those axes.
  Drawing::write<KyDbViewportTableRecord>(kydbPeek<KyDbViewportTable>(tiles)->recordIds().at(0))->setViewTwist(0.8);
  const KyDbObjectId part = attachPart(main, {at, at + KyGeVector3d{5, 0, 0}});
  clip(main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), part)),
       box(at.x - 1, at.y - 1, at.x + 6, at.y + 1));
  main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{9, 0, 0}));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("main.dwg"), "");
  open(L"out\\back.dwg");
  const KyDbBlockReference& back = *all<KyDbBlockReference>().at(0);
  // The clip reaches 1 above the line. A point on the line is therefore inside, and one 2 above it
  // must be outside; a clip that was lost or widened would show both.
  EXPECT_TRUE(clipShows(back, at + KyGeVector3d{3, 0, 0}));
  EXPECT_FALSE(clipShows(back, at + KyGeVector3d{3, 2, 0}));
}

// The plane reaches 2147 m from its middle to each side.
TEST_P(ProjectPlanes, AClipFarFromWhereItsReferenceBeginsStaysWhole) {
  V7Design(false).save(path(L"fine.dgn"));
  Drawing main;
  // The line from 2000 to 2010 shows from -2100 + 2 * 2000 = 1900 to 1920. Insertion point and
  // clip both lie within 2147 of the middle, but the clip's edge at 1904 is 4004 away from the
  // insertion point.
  const KyDbObjectId id = main.add(
      std::make_unique<KyDbBlockReference>(KyGePoint3d{-2100, 0, 0}, attachPart(main, {{2000, 0, 0}, {2010, 0, 0}})));
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(id)->setScaleFactors({2, 2, 2}), Status::Ok);
  clip(id, box(1898, -1, 1904, 1));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("main.dwg", "--seed fine.dgn"), "");
  open(L"out\\back.dwg");
  const auto references = all<KyDbBlockReference>();
  ASSERT_EQ(references.size(), 1u);
  EXPECT_TRUE(clipShows(*references[0], {1901, 0, 0}));
  EXPECT_FALSE(clipShows(*references[0], {1905, 0, 0}));
}

// It has a block that was drawn in its place, far from its base point.
TEST_P(ProjectPlanes, ABoundSurveyLiesWhereAHouseInMillimetresShowsIt) {
  const KyGePoint3d corner{3568012.34, 5344034.56, 0}, far = corner + KyGeVector3d{0, 3, 0};
  Drawing survey, house;
  survey.add(std::make_unique<KyDbLine>(corner, corner + KyGeVector3d{7, 0, 0}));
  const KyDbObjectId hut = survey.addBlock(L"hut");
  survey.add(std::make_unique<KyDbLine>(far, far + KyGeVector3d{7, 0, 0}), hut);
  survey.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), hut));
  ASSERT_EQ(survey.database.saveAs(path(L"survey.dwg")), Status::Ok);
  const KyDbObjectId block = house.addBlock(L"survey");
  ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(L"survey.dwg"), Status::Ok);
  // The scale of 1000 takes the corner to 1000 times its coordinates, and this insertion point
  // takes them off again. The corner shows at the origin, the line is 7000 long, and the hut's
  // line lies 3 * 1000 above it.
  const KyGePoint3d base = KyGePoint3d() - corner.toVector() * 1000;
  const KyDbObjectId id = house.add(std::make_unique<KyDbBlockReference>(base, block));
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(id)->setScaleFactors({1000, 1000, 1000}), Status::Ok);
  ASSERT_EQ(house.database.saveAs(path(L"house.dwg")), Status::Ok);
  run("export house.dwg house.dgn --sub-units --references bind");
  run("import house.dgn back.dwg --sub-units");
  expectPicture(L"back.dwg", {{{0, 0, 0}, {7000, 0, 0}}, {{0, 3000, 0}, {7000, 3000, 0}}});
}

// The site counts in metres, and the partner's design of the hall in millimetres, which it keeps.
TEST_P(ProjectPlanes, AHallInAnotherUnitStaysOneFile) {
  std::filesystem::create_directory(folder() + "/out");
  V7Design(false, {"mm", "um", 1000, 1}).save(path(L"out\\hall.dgn"));
  Drawing site;
  const KyDbObjectId block = site.addBlock(L"hall");
  // The path is set by hand because hall.dwg is first saved in the loop below. The site is saved
  // while its hall does not exist yet.
  ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(L"hall.dwg"), Status::Ok);
  const KyDbObjectId id = site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{7, 0, 0}, block));
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(id)->setScaleFactors({0.001, 0.001, 0.001}), Status::Ok);
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  // The first pass meets the partner's design, the second one the design that the first pass left.
  // At a scale of 0.001 a hall of 5000 shows from 7 to 12, one of 6000 from 7 to 13.
  for (const double length : {5.0, 6.0}) {
    Drawing hall;
    (void)hall.database.setInsunits(4);
    hall.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1000 * length, 0, 0}));
    ASSERT_EQ(hall.database.saveAs(path(L"hall.dwg")), Status::Ok);
    for (const std::string name : {"hall", "site"}) run("export " + name + ".dwg out/" + name + ".dgn --overwrite");
    // A hall written in the unit of the site under a name of its own would appear here as a third
    // file.
    EXPECT_EQ(files("out"), (Names{"hall.dgn", "site.dgn"}));
    run("import out/site.dgn back.dwg --references bind");
    expectPicture(L"back.dwg", {{{7, 0, 0}, {7 + length, 0, 0}}});
  }
  const std::string hall = readFile(L"out/hall.dgn");
  V7Design(false).save(path(L"metres.dgn"));
  // Now the seed brings another unit to the site. Even with leave to overwrite, hall.dgn has to
  // keep its bytes, as out/site.dgn still attaches it.
  run("export site.dwg out/other.dgn --overwrite --seed metres.dgn");
  EXPECT_TRUE(readFile(L"out/hall.dgn") == hall);
}
