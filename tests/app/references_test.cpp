// Designs that attach each other and drawings with external references, through the program and files on disk.
#include "platform/dgn/views/views.h"
#include "platform/host/annotation/db_leader.h"
#include "tests/app/references_fixture.h"
#include "tests/support/table_records.h"

// Each test of the suite runs once for V7 and once for V8, and the version ends its name in the
// test report.
INSTANTIATE_TEST_SUITE_P(Versions, References, testing::Bool(), [](auto info) { return info.param ? "V8" : "V7"; });

TEST_P(References, BecomeDrawingsAndDesignsAgain) {
  savePlan();
  // An empty answer is part of the check: a conversion that loses nothing must not tell anything.
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  EXPECT_EQ(files(), (Names{"plan.dgn", "plan.dwg", "site.dgn", "site.dwg", "tree.dgn", "tree.dwg"}));
  expectPicture(L"plan.dwg", planPicture());
  ASSERT_EQ(all<KyDbBlockReference>().size(), 2u);
  // Both attachments hide the same levels of the same file, so they can share one block and one
  // site.dwg. Their place, turn, scale and clip belong to the two references.
  EXPECT_EQ(all<KyDbBlockReference>()[0]->block(), all<KyDbBlockReference>()[1]->block());
  // The site's own drawing keeps the lines on levels 2 and 3, which just the plan hides. It counts
  // in inches, and 0.0254 brings it to the metres in which the lines were given.
  expectPicture(L"site.dwg",
                {{{1, 1, 0}, {3, 1, 0}}, {{1, 2, 0}, {3, 2, 0}}, {{1, 3, 0}, {3, 3, 0}}, {{8, 1, 0}, {8, 2, 0}}},
                0.0254);

  run("import plan.dgn again.dwg");  // with the drawings that are there
  expectPicture(L"again.dwg", planPicture());

  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  // The exported design must still name its reference, and the two designs must lie beside it.
  // Otherwise the picture below could also come from a copy that was bound.
  EXPECT_NE(run("info out/main.dgn").find("site"), std::string::npos);
  EXPECT_TRUE(files("out").contains("site.dgn") && files("out").contains("tree.dgn"));
  expectPicture(L"out\\back.dwg", planPicture());
}

TEST_P(References, AreBoundOrSkipped) {
  savePlan();
  // Runs twice: now with nothing but designs in the folder, and later with site.dwg and tree.dwg
  // there. Binding must not attach those either, so the bytes of the result must not hold any path
  // to a drawing.
  const auto bindPlan = [&] {
    EXPECT_EQ(run("import plan.dgn bound.dwg --references bind"), "");
    expectPicture(L"bound.dwg", planPicture());
    EXPECT_EQ(readFile(L"bound.dwg").find(".dwg"), std::string::npos);
  };
  bindPlan();
  // The plan attaches the site twice, yet the count is 1, as the note counts what is left out and
  // not how often it is placed.
  EXPECT_NE(run("import plan.dgn alone.dwg --references skip").find("References were left out: 1 ("),
            std::string::npos);
  expectPicture(L"alone.dwg", {planPicture()[0]});
  EXPECT_EQ(files(), (Names{"plan.dgn", "site.dgn", "tree.dgn", "bound.dwg", "alone.dwg"}));

  // From the innermost file outwards, so that each drawing finds those of its references made
  // already. The plan.dwg of the last round is what the exports below read.
  for (const std::string name : {"tree", "site", "plan"}) run("import " + name + ".dgn " + name + ".dwg");
  bindPlan();
  const std::string notes = exportAndImport("plan.dwg", "--references bind");
  EXPECT_EQ(notes, isV8() ? "" : "plan.dwg: Blocks have other names in version 7: 1 (\"site - Default\" is FAULT).\n");
  // For a bound reference it is enough that the turned copy of the site arrived: its line ends at
  // (20, 14), as in planPicture().
  const Lines bound = visibleLines(open(L"out\\back.dwg"));
  EXPECT_TRUE(std::ranges::any_of(bound, [](const ShownLine& line) {
    return line.end.distanceTo({20, 14, 0}) < 1e-3;
  }));
  EXPECT_NE(exportAndImport("plan.dwg", "--references skip").find("left out"), std::string::npos);
  expectPicture(L"out\\back.dwg", {planPicture()[0]});
  // The export that bound its references wrote into this folder too, so this shows that neither
  // binding nor skipping leaves designs of references behind.
  EXPECT_EQ(files("out"), (Names{"main.dgn", "back.dwg"}));
}

// With what they attach themselves, but not what they overlay.
TEST_P(References, OverlaysShowWhereNothingIsAttached) {
  Drawing room, plan;
  room.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  const KyDbObjectId attached = attachPart(room, {{2, 0, 0}, {3, 0, 0}});
  KyDbObjectId overlaid, block;
  // The same part.dwg comes in twice under two names, attached as "part" and overlaid as "stray".
  // The two can then be told apart by their place alone.
  ASSERT_EQ(overlayXref(&room.database, path(L"part.dwg"), L"stray", overlaid), Status::Ok);
  room.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{0, 3, 0}, attached));
  room.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{0, 6, 0}, overlaid));
  ASSERT_EQ(room.database.saveAs(path(L"room.dwg")), Status::Ok);
  ASSERT_EQ(overlayXref(&plan.database, path(L"room.dwg"), L"room", block), Status::Ok);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{10, 10, 0}, block));
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);

  // The room stands at (10, 10). Its attached part adds (0, 3) to a line that starts at (2, 0),
  // which gives (12, 13). The overlaid one would start at (12, 16) and must be absent.
  const Lines shown{{{10, 10, 0}, {11, 10, 0}}, {{12, 13, 0}, {13, 13, 0}}};
  exportAndImport("plan.dwg", "--references bind");
  expectPicture(L"out\\back.dwg", shown);
  // The designs of the bound export go first, so that the next one starts in an empty folder.
  std::filesystem::remove_all(folder() + "/out");
  EXPECT_EQ(exportAndImport("plan.dwg"), isV8()
                                             ? ""
                                             : "plan.dwg: room.dwg: References do not show on sheets or within other "
                                               "references in version 7: 1 (part). Those that are bound do.\n");
  expectPicture(L"out\\back.dwg", isV8() ? shown : Lines{shown[0]});
  // In version 8 the reference comes back as an overlay, in version 7 as a plain attachment.
  EXPECT_EQ(kydbPeek<KyDbBlockTableRecord>(all<KyDbBlockReference>().at(0)->block())->isOverlay(), isV8());
}

TEST_P(References, ThatAreSkippedInBlocksAreTold) {
  Drawing nested;
  // The part is placed in the block "group" and not in model space, so the export must look into
  // blocks to find what it leaves out.
  const KyDbObjectId part = attachPart(nested, {{0, 0, 0}, {1, 0, 0}}), group = nested.addBlock(L"group", {1, 0, 0});
  nested.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), part), group);
  nested.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), group));
  ASSERT_EQ(nested.database.saveAs(path(L"nested.dwg")), Status::Ok);
  const std::string version = isV8() ? "--v8" : "--v7";
  const std::string told = "nested.dwg: References were left out: 1 (" + folder() + "/part.dwg).\n";
  EXPECT_EQ(run("export nested.dwg nested.dgn --references skip " + version), told);
  // A second reference to the same part, now directly in model space. The note stays the same word
  // for word, since one file is told once wherever it is placed.
  nested.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), part));
  ASSERT_EQ(nested.database.saveAs(path(L"nested.dwg")), Status::Ok);
  EXPECT_EQ(run("export nested.dwg nested.dgn --references skip " + version), told);
}

TEST_P(References, BecomeUnderlaysAndAttachmentsAgain) {
  savePlan();
  // Levels 2 and 3 are hidden in each of the two attachments, which makes 4. An underlay shows its
  // design with all levels, so the note must say so.
  EXPECT_EQ(run("import plan.dgn plan.dwg --references underlay"),
            "plan.dgn: Levels that references or views of sheets hide show again: 4 (Two, Three).\n");
  // The three designs and plan.dwg: an underlay refers to the design itself, and no drawing of the
  // site is written.
  EXPECT_EQ(files().size(), 4u);
  open(L"plan.dwg");
  const auto underlays = all<KyDbDgnReference>();
  ASSERT_EQ(underlays.size(), 2u);
  EXPECT_EQ(underlays[0]->definition(), underlays[1]->definition());
  // The site counts in inches, so its point (3, 1) in metres is divided by 0.0254. The underlay's
  // transform must bring it to (20, 14), the same end as in planPicture().
  const KyGePoint3d inInches{3 / 0.0254, 1 / 0.0254, 0};
  EXPECT_LT(KyGePoint3d(inInches).transformBy(underlays[0]->transform()).distanceTo({20, 14, 0}), 1e-4);
  // The clip reaches from x = 39 to 44 in the plan, so x = 43 lies within it and x = 45 does not.
  EXPECT_TRUE(clipShows(*underlays[1], {43, 3, 0}));
  EXPECT_FALSE(clipShows(*underlays[1], {45, 3, 0}));

  std::filesystem::create_directory(folder() + "/out");
  std::filesystem::copy(folder() + "/site.dgn", folder() + "/out");  // a V7 file may have room for the name only
  std::filesystem::copy(folder() + "/tree.dgn", folder() + "/out");
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  Lines withAllLevels = planPicture();
  // The hidden lines at heights 2 and 3 of the site lie n = 1 and 2 above its first line. Turned
  // and doubled they move left to x = 18 and 16; in the clipped copy they move up to y = 1 and 2.
  for (double n : {1, 2}) {
    withAllLevels.push_back({{20 - 2 * n, 10, 0}, {20 - 2 * n, 14, 0}});
    withAllLevels.push_back({{40, n, 0}, {42, n, 0}});
  }
  expectPicture(L"out\\back.dwg", withAllLevels);
}

TEST_P(References, UnderlaysMayBeClippedByTwoCorners) {
  save({.lines = {{{0, 0, 0}, {1, 0, 0}}, {{3, 0, 0}, {4, 0, 0}}}}, L"row.dgn");
  for (const double tilt : {0.0, 1.2}) {
    SCOPED_TRACE(tilt);
    // The second round tips the underlay out of the plane by 1.2 radians about the y axis, so a
    // clip that is worked out in the plane of the drawing alone would not pass.
    const KyGeMatrix3d tilted = KyGeMatrix3d::rotation(tilt, KyGeVector3d::kUnitY);
    const auto at = [&](double x) { return KyGePoint3d{x, 0, 0}.transformBy(tilted); };
    Drawing main;
    {
      const auto underlay = Drawing::write<KyDbDgnReference>(addUnderlay(main, path(L"row.dgn")));
      KyArray<KyGePoint2d> corners;
      // Two opposite corners, not a ring. They reach from x = -1 to 2, which keeps the line from 0
      // to 1 and drops the one from 3 to 4.
      corners.items() = {{-1, -1}, {2, 1}};
      ASSERT_EQ(underlay->setTransform(tilted), Status::Ok);
      ASSERT_EQ(underlay->setClipBoundary(corners), Status::Ok);
      ASSERT_EQ(underlay->setIsClipped(true), Status::Ok);
    }
    ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
    exportAndImport("main.dwg", "--overwrite");
    expectPicture(L"out\\back.dwg", {{at(0), at(1)}});
    // Back as an underlay, the clip is asked at the middles of both lines: 0.5 must show and 3.5
    // must not.
    run("import out/main.dgn out/under.dwg --references underlay");
    open(L"out\\under.dwg");
    const KyDbDgnReference& back = *all<KyDbDgnReference>().at(0);
    EXPECT_TRUE(clipShows(back, at(0.5)));
    EXPECT_FALSE(clipShows(back, at(3.5)));
  }
}

TEST_P(References, AnUnderlayShowsAgainWhenItsFileIsBack) {
  Drawing main;
  // The file does not exist while the drawing is saved and exported. The attachment must be
  // written nevertheless, as the import further down relies on it.
  addUnderlay(main, path(L"lost.dgn"));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_NE(run("export main.dwg main.dgn " + std::string(isV8() ? "--v8" : "--v7")).find("not found: 1"),
            std::string::npos);
  // Put where the underlay's path leads. The design from the export is not made anew, so the line
  // can appear just because the attachment kept its name.
  save(kOneLine, L"lost.dgn");
  EXPECT_EQ(run("import main.dgn back.dwg"), "");
  EXPECT_EQ(visibleLines(open(L"back.dwg")).size(), 1u);
}

// A layer that is off hides only what lies on layer "0" of a reference.
TEST_P(References, HiddenOnesStayHidden) {
  const Lines own{{{0, 0, 0}, {5, 0, 0}}};
  // What lies on layer "0" of the part takes the layer of the reference and goes when that is off.
  // The line on "Walls" has a layer of its own and stays.
  const ShownLine onLayerZero{{1, 1, 0}, {2, 1, 0}}, onWalls{{1, 2, 0}, {2, 2, 0}};
  {
    Drawing part;
    const auto walls = addRecord<KyDbLayerTableRecord>(part, SymbolTable::Layer, L"Walls");
    part.add(std::make_unique<KyDbLine>(onLayerZero.start, onLayerZero.end));
    const KyDbObjectId wall = part.add(std::make_unique<KyDbLine>(onWalls.start, onWalls.end));
    ASSERT_EQ(Drawing::write<KyDbLine>(wall)->setLayer(walls->objectId()), Status::Ok);
    ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
  }
  save({.lines = {{{1, 3, 0}, {2, 3, 0}}}}, L"under.dgn");
  for (const std::string how :
       {"off", "frozen", "off within a block", "frozen within a block", "invisible", "unloaded"}) {
    SCOPED_TRACE(how);
    // In the cases within a block, the part sits in "outer", and it is the reference to "outer"
    // that gets the layer. The result must be the same as without the block.
    const bool isOff = how.starts_with("off"), isInBlock = how.ends_with("block");
    Drawing plan;
    plan.add(std::make_unique<KyDbLine>(own[0].start, own[0].end));
    KyDbObjectId block, outer;
    ASSERT_EQ(attachXref(&plan.database, path(L"part.dwg"), L"part", block), Status::Ok);
    if (isInBlock) {
      outer = plan.addBlock(L"outer");
      plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block), outer);
    }
    const KyDbObjectId id = plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), isInBlock ? outer : block));
    {
      const auto layer = addRecord<KyDbLayerTableRecord>(plan, SymbolTable::Layer, L"Parts");
      layer->setIsOff(isOff);
      ASSERT_EQ(layer->setIsFrozen(how.starts_with("frozen")), Status::Ok);
      const auto reference = Drawing::write<KyDbBlockReference>(id);
      ASSERT_EQ(reference->setLayer(layer->objectId()), Status::Ok);
      if (how == "invisible") (void)reference->setVisibility(Visibility::Invisible);
      // The underlay has no layers of the drawing inside it, so it must vanish when its layer is
      // off, just as when that is frozen. No expected line ever stands for it.
      if (isOff || how == "frozen") {
        const auto underlay = Drawing::write<KyDbEntity>(addUnderlay(plan, path(L"under.dgn")));
        ASSERT_EQ(underlay->setLayer(layer->objectId()), Status::Ok);
      }
    }
    ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    if (how == "unloaded") {
      // The saved file is text here. The entry goes in right before the path of the first
      // reference, and so into the record of the part.
      std::string text = readFile(L"plan.dwg");
      const std::size_t at = text.find("\n  path ");
      ASSERT_NE(at, text.npos);
      writeFile(L"plan.dwg", text.insert(at, "\n  isUnloaded yes"));
    }
    std::filesystem::remove_all(folder() + "/out");
    const std::string notes = exportAndImport("plan.dwg");
    Lines expected = own;
    if (isOff) expected.push_back(onWalls);
    // Version 7 gets the level of layer "0" hidden in the design, but on the way back the drawing
    // shows it. So for the two "off" cases both lines of the part appear, and the note must tell
    // it.
    if (isOff && !isV8()) {  // the design hides it, which a drawing cannot
      EXPECT_NE(notes.find("Levels that references or views of sheets hide show again: 1 (0)"), std::string::npos)
          << notes;
      expected.push_back(onLayerZero);
    }
    expectPicture(L"out/back.dwg", expected);
    if (!isV8() || how != "frozen") continue;
    // Proves that the frozen part and underlay were kept and not dropped: with all layers thawed,
    // the plan's line, the two of the part and that of the underlay make 4.
    for (KyDbObjectId id : kydbPeek<KyDbLayerTable>(opened->symbolTableId(SymbolTable::Layer))->recordIds())
      ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(id)->setIsFrozen(false), Status::Ok);
    EXPECT_EQ(visibleLines(*opened).size(), 4u) << "the part and the underlay show with their layer";
  }
}

TEST_P(References, MayBeOfTheOtherVersion) {
  // The site gets the version that the plan does not have. Its line runs from (1, 1) to (3, 1),
  // and with (1, 1) placed at (7, 0) it shows from (7, 0) to (9, 0).
  Plan{.lines = {{{1, 1, 0}, {3, 1, 0}}}, .isInFeet = true}.save(path(L"site.dgn"), !isV8());
  save({.lines = {}, .attachments = {{.file = "site.dgn", .at = {7, 0, 0}, .from = {1, 1, 0}, .isInFeet = true}}},
       L"plan.dgn");
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  expectPicture(L"plan.dwg", {{{7, 0, 0}, {9, 0, 0}}});
}

TEST_P(References, MasksHideWhatLiesInThem) {
  Plan row;
  for (double x : {0, 2, 4, 6}) row.lines.push_back({{x, 0, 0}, {x + 1, 0, 0}});
  save(row, L"row.dgn");
  // Reaches 0.2 beyond both ends of the line that starts at x, and leaves its neighbours, which
  // are 1 away, untouched.
  const auto around = [](double x) { return box(x - 0.2, -0.5, x + 1.2, 0.5); };
  // Clip, masks and the starts of the lines that remain. The mask of the single point (1, 1) must
  // hide nothing. The third clip ends at 5.5 and so drops the line at 6, while in the last case
  // the mask covers all that the clip lets through.
  const struct {
    std::vector<KyGePoint2d> clip;
    std::vector<std::vector<KyGePoint2d>> masks;
    std::vector<double> shown;
  } cases[] = {{{}, {around(2)}, {0, 4, 6}},
               {{}, {around(0), around(4), {{1, 1}}}, {2, 6}},
               {box(-1, -1, 5.5, 1), {around(2)}, {0, 4}},
               {around(2), {box(-9, -9, 9, 9)}, {}}};
  Plan plan;
  Lines expected;
  for (const auto& one : cases) {
    // Each case has a row of its own, at y = 10, 20, 30 and 40, so that no line can be mistaken
    // for one of another case.
    const double y = 10.0 * static_cast<double>(plan.attachments.size() + 1);
    plan.attachments.push_back({.file = "row.dgn", .at = {0, y, 0}, .clip = one.clip, .masks = one.masks});
    for (double x : one.shown) expected.push_back({{x, y, 0}, {x + 1, y, 0}});
  }
  // This one adds no expected line, but must still arrive as a block reference: the count at the
  // end includes it, after the way to a design and back.
  plan.attachments.push_back({.file = "row.dgn", .isDisplayed = false});
  save(plan, L"plan.dgn");
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  expectPicture(L"plan.dwg", expected);
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  expectPicture(L"out\\back.dwg", expected);
  EXPECT_EQ(all<KyDbBlockReference>().size(), plan.attachments.size());
}

TEST_P(References, AreNotReplacedHoweverDeep) {
  savePlan();
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  // Both targets are two steps away: the plan attaches the site, and that attaches the tree. The
  // program has to follow the whole chain before it writes, and end with code 1.
  for (const char* command : {"import plan.dgn tree.dgn", "export plan.dwg tree.dwg --v8"}) {
    EXPECT_NE(run(command, 1).find("the conversion reads this file and must not replace it"), std::string::npos);
  }
}

TEST_P(References, RingsComeToAnEnd) {
  save({.lines = kOneLine.lines, .attachments = {{.file = "self.dgn", .at = {0, 5, 0}}}}, L"self.dgn");
  EXPECT_EQ(run("import self.dgn self.dwg"), "");
  // The design shows itself once more at y = 5 and not again at y = 10, so the ring closes after
  // one round.
  expectPicture(L"self.dwg", {{{0, 0, 0}, {1, 0, 0}}, {{0, 5, 0}, {1, 5, 0}}});

  save({.lines = kOneLine.lines, .attachments = {{.file = "b.dgn", .at = {0, 1, 0}}}}, L"a.dgn");
  save({.lines = kOneLine.lines, .attachments = {{.file = "a.dgn", .at = {0, 2, 0}}}}, L"b.dgn");
  Lines ring{{{0, 0, 0}, {1, 0, 0}}, {{0, 1, 0}, {1, 1, 0}}};
  // From a to b is 1 up, and from b back to a is 2 more, so the inner copy of a lies at y = 3.
  // Version 7 stops at b, as it does not show references of references.
  if (isV8()) ring.push_back({{0, 3, 0}, {1, 3, 0}});
  for (const std::string mode : {"bind", "convert"}) {
    EXPECT_EQ(run("import a.dgn a.dwg --references " + mode), "");
    expectPicture(L"a.dwg", ring);
  }
  EXPECT_EQ(files(),
            (Names{"self.dgn", "self.dwg", "self-Default-Mirror.dwg", "a.dgn", "b.dgn", "a.dwg", "a--1.dwg", "b.dwg"}));
  EXPECT_EQ(exportAndImport("b.dwg"), "");
  // The export starts from b.dwg, so out/main.dgn is already the design of b, and the ring must
  // lead back to it and not to a second file.
  EXPECT_FALSE(files("out").contains("b.dgn"));
  EXPECT_EQ(visibleLines(open(L"out\\back.dwg")).size(), isV8() ? 3u : 2u);
}

TEST_P(References, WhatIsMissingIsToldAndKeepsItsPlace) {
  save(kOneLine, L"moved.dgn");
  // A file that exists but is no design. It must be told apart from lost.dgn, which does not
  // exist: the two get different notes.
  writeFile(L"picture.dgn", std::string(4000, 'p'));
  save({.lines = {},
        .attachments = {{.file = "lost.dgn", .at = {1, 0, 0}},
                        {.file = "picture.dgn", .at = {2, 0, 0}},
                        {.file = "Q:\\jobs\\1998\\MOVED.DGN", .at = {3, 0, 0}},
                        {.file = "jobs:moved.dgn", .at = {4, 0, 0}}}},
       L"plan.dgn");
  const std::string notes = run("import plan.dgn plan.dwg");
  EXPECT_EQ(notes, "plan.dgn: References are missing, as their files were not found: 1 (" + folder() + "/lost.dgn).\n" +
                       "plan.dgn: References are missing, as their files cannot be read: 1 (" + folder() +
                       "/picture.dgn).\n" +
                       (isV8() ? ""
                               : "plan.dgn: References that show the file of this name beside the plan, not the one in "
                                 "their path: 1 (Q:\\jobs\\1998\\MOVED.DGN).\n"));
  // The last two attachments both lead to the moved.dgn beside the plan, whatever drive, folder,
  // prefix or case their names have. They stand at x = 3 and 4, and both show its one line.
  expectPicture(L"plan.dwg", {{{3, 0, 0}, {4, 0, 0}}, {{4, 0, 0}, {5, 0, 0}}});
  // The lost design keeps its place as a reference to a block without contents. Its name and path
  // are those that a conversion of the file would have used.
  const KyDbBlockReference& lost = *all<KyDbBlockReference>().at(0);
  EXPECT_EQ(lost.position(), (KyGePoint3d{1, 0, 0}));
  EXPECT_EQ(kydbPeek<KyDbBlockTableRecord>(lost.block())->name(), L"lost-Default");
  EXPECT_EQ(kydbPeek<KyDbBlockTableRecord>(lost.block())->path(), L"lost-Default.dwg");
  // Three designs, plan.dwg and a single moved.dwg for both attachments. Nothing is written for
  // the two that failed.
  EXPECT_EQ(files().size(), 5u);

  EXPECT_NE(exportAndImport("plan.dwg").find("not found: 1 (" + folder() + "/lost.dgn)"), std::string::npos);
  open(L"out\\back.dwg");
  EXPECT_EQ(all<KyDbBlockReference>().at(0)->position(), (KyGePoint3d{1, 0, 0}));
  // The missing design turns up with a line at y = 7. Its attachment still stands at (1, 0), so a
  // new import must show the line from (1, 7) to (2, 7).
  save({.lines = {{{0, 7, 0}, {1, 7, 0}}}}, L"lost.dgn");
  run("import out/main.dgn out/found.dwg");
  expectPicture(L"out\\found.dwg", {{{1, 7, 0}, {2, 7, 0}}, {{3, 0, 0}, {4, 0, 0}}, {{4, 0, 0}, {5, 0, 0}}});
}

TEST_P(References, ReplaceFilesOnlyWithLeave) {
  // The height of the line tells which state of the site a file was made from: 7 is the old one, 0
  // the new one.
  const auto saveSite = [&](double y) { save({.lines = {{{0, y, 0}, {1, y, 0}}}}, L"site.dgn"); };
  saveSite(7);
  save({.lines = {}, .attachments = {{.file = "site.dgn"}}}, L"plan.dgn");
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  const std::string old = readFile(L"site.dwg");
  saveSite(0);
  // The site has changed, but without leave its old drawing stays, and the program says so.
  EXPECT_NE(run("import plan.dgn plan.dwg").find("site.dwg was kept"), std::string::npos);
  // This run has leave to overwrite but fails at the limit. The old site.dwg must survive it byte
  // for byte, so leave to replace a file counts only for a conversion that succeeds.
  run("import plan.dgn plan.dwg --overwrite --set DGNIMPORTMAX=1", 1);
  EXPECT_EQ(readFile(L"site.dwg"), old);
  EXPECT_EQ(run("import plan.dgn plan.dwg --overwrite"), "");
  expectPicture(L"plan.dwg", {{{0, 0, 0}, {1, 0, 0}}});

  // With its drawing gone, the import must read out/site.dgn again. The export kept that file, so
  // the old line at y = 7 shows although site.dwg is new by now.
  std::filesystem::remove(folder() + "/out/site.dwg");
  EXPECT_NE(exportAndImport("plan.dwg").find("site.dgn was kept"), std::string::npos);
  expectPicture(L"out\\back.dwg", {{{0, 7, 0}, {1, 7, 0}}});
  // Once more, or the import would find the drawing that the last trip made from the old design.
  std::filesystem::remove(folder() + "/out/site.dwg");
  EXPECT_EQ(exportAndImport("plan.dwg", "--overwrite"), "");
  expectPicture(L"out\\back.dwg", {{{0, 0, 0}, {1, 0, 0}}});
}

// The part counts in inches and lies far out, so that a V7 file of it is moved and has another resolution.
TEST_P(References, InsideBlocksAreAttachedWhereTheyShow) {
  Drawing main;
  const KyDbObjectId part = attachPart(main, {{9e6, 0, 0}, {9e6 + 2, 0, 0}}, 4);
  const KyDbObjectId group = main.addBlock(L"group", {1, 0, 0});
  // The insertion point undoes the part's distance: 9e6 + 1 - 9e6 = 1, which is the base of the
  // group. So the line runs from 0 to 2 as seen from there.
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{1 - 9e6, 0, 0}, part), group);
  // This one lies 50 higher in the group. Tripled and turned it comes to x = 10 - 150 = -140,
  // outside the clip, and must not show.
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{1 - 9e6, 50, 0}, part), group);
  auto placed = std::make_unique<KyDbBlockReference>(KyGePoint3d{10, 10, 0}, group);
  placed->setRotation(kQuarter);
  // Mirrored and tripled, the line from 0 to 2 runs from 0 to -6; the quarter turn points it down.
  // From (10, 10) it then reaches (10, 4).
  placed->setScaleFactors({-3, 3, 3});
  const KyDbObjectId id = main.add(std::move(placed));
  clip(id, box(0, 0, 20, 20));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  run("export main.dwg main.dgn " + std::string(isV8() ? "--v8" : "--v7"));
  run("import main.dgn back.dwg");
  expectPicture(L"back.dwg", {{{10, 10, 0}, {10, 4, 0}}});
}

TEST_P(References, InsideBlocksTakeAllTheClipsAroundThemAndNoOthers) {
  Drawing main;
  const KyDbObjectId part = attachPart(main, {{0, 0, 0}, {1, 0, 0}});
  const KyDbObjectId inner = main.addBlock(L"inner"), outer = main.addBlock(L"outer");
  // An empty id as the target puts the reference into model space. The id comes back so that a
  // clip can be set on the new reference at once.
  const auto insert = [&](KyDbObjectId block, double x, double y, KyDbObjectId into) {
    return main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{x, y, 0}, block), into);
  };
  insert(part, 0, 0, inner);
  insert(part, 0, 5, inner);
  // The block "inner" holds the part at heights 0 and 5. This clip keeps the lower one, and the
  // inverted one after it keeps the upper.
  clip(insert(inner, 10, 0, outer), box(9, -1, 12, 1));
  clip(insert(inner, 20, 0, outer), box(19, -1, 22, 1), true);
  insert(part, 30, 0, outer);
  // The part lies at height 0 and the clip from 3 to 4, so nothing of it may show in any of the
  // three copies of "outer".
  clip(insert(part, 40, 0, outer), box(39, 3, 42, 4));
  clip(insert(part, 50, 0, outer), box(49, -1, 52, 1));
  insert(outer, 0, 100, {});
  for (const bool isInverted : {false, true}) {  // twice as large, up to x = 70 and from there on
    const KyDbObjectId large = insert(outer, 0, isInverted ? 300 : 200, {});
    Drawing::write<KyDbBlockReference>(large)->setScaleFactors({2, 2, 2});
    // Doubled, the four lines left in "outer" start at x = 20, 40, 60 and 100. The plain clip, up
    // to 70, keeps the first three, and the inverted one keeps the last.
    clip(large, box(-5, 190, 70, 350), isInverted);
  }
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  const Lines expected{{{10, 100, 0}, {11, 100, 0}}, {{20, 105, 0}, {21, 105, 0}},  {{30, 100, 0}, {31, 100, 0}},
                       {{50, 100, 0}, {51, 100, 0}}, {{20, 200, 0}, {22, 200, 0}},  {{40, 210, 0}, {42, 210, 0}},
                       {{60, 200, 0}, {62, 200, 0}}, {{100, 300, 0}, {102, 300, 0}}};
  EXPECT_EQ(exportAndImport("main.dwg"), "");
  expectPicture(L"out\\back.dwg", expected);
}

TEST_P(References, KeepTheirPlaceHoweverTheyAreTurnedAndCounted) {
  Drawing main;
  const ShownLine own{{0, 0, 0}, {1, 0, 0}}, line{{2, 1, 0}, {3, 2, 0}};
  main.add(std::make_unique<KyDbLine>(own.start, own.end));
  const KyDbObjectId part = attachPart(main, line);
  const struct {
    KyGeScale3d scale;
    KyGeVector3d normal;
  } cases[] = {{{-2, 2, 2}, {0, 0, 1}}, {{2, -3, 1}, {0, 0, 1}}, {{1, 1, 1}, {0, 0, -1}}, {{2, 2, 2}, {0, 0.6, 0.8}}};
  Lines expected{own};
  for (const auto& one : cases) {
    auto made = std::make_unique<KyDbBlockReference>(KyGePoint3d{20.0 * double(expected.size()), 7, 0}, part);
    made->setNormal(one.normal), made->setRotation(0.5), made->setScaleFactors(one.scale);
    ShownLine& shown = expected.emplace_back(line);
    // The expected line comes from the transform of the reference itself, so it needs no numbers
    // worked out by hand for each case.
    shown.start.transformBy(made->blockTransform()), shown.end.transformBy(made->blockTransform());
    const KyGePoint3d middle = shown.start + (shown.end - shown.start) / 2;
    // The clip is much smaller than the line and lies around its middle as seen from above. Even a
    // small shift or a wrong mirror of the clip would make the line vanish.
    clip(main.add(std::move(made)), box(middle.x - 0.3, middle.y - 0.3, middle.x + 0.3, middle.y + 0.3));
  }
  for (const KyDbObjectId view :
       kydbPeek<KyDbViewportTable>(main.database.symbolTableId(SymbolTable::Viewport))->recordIds())
    Drawing::write<KyDbViewportTableRecord>(view)->setViewTwist(0.7);  // the clips of version 7 lie in it
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  for (const char* options : {"", "--sub-units", "--set DGNIMPORTUNITCONVERSION=1"}) {
    SCOPED_TRACE(options);
    EXPECT_EQ(exportAndImport("main.dwg", options + std::string(" --overwrite")).find("left out"), std::string::npos);
    // exportAndImport hands the options to the export alone. This import repeats the way back with
    // the same options, so that both directions count in the same units.
    run("import out/main.dgn out/back.dwg --overwrite " + std::string(options));
    expectPicture(L"out\\back.dwg", expected);
  }
}

TEST_P(References, LieRightInEveryChoiceOfUnits) {
  save({.lines = {{{1, 1, 0}, {3, 1, 0}}}}, L"site.dgn");
  const double height = isV8() ? 0 : 5;  // means nothing in a flat design
  // The point (1, 1) of the site goes to (7, 2), so its line shows from there to (9, 2). The clip
  // reaches from x = 7.5 to 8.5 and holds the middle of that line.
  save({.lines = kOneLine.lines,
        .attachments = {{.file = "site.dgn", .at = {7, 2, 0}, .from = {1, 1, height}, .clip = box(0.5, -1, 1.5, 1)}},
        .isInFeet = true},
       L"plan.dgn");
  save({.lines = {}, .isInFeet = true}, L"seed.dgn");
  const auto expectBothLines = [&](const KyString& name) {
    open(name);
    const KyDbLine& metre = *all<KyDbLine>().at(0);
    // The plan's own line is one metre long, so its end tells how many units of the drawing make a
    // metre; in inches that is 39.37. The factor is worked out before expectPicture() opens the
    // file again and ends this reference.
    expectPicture(name, {{{0, 0, 0}, {1, 0, 0}}, {{7, 2, 0}, {9, 2, 0}}}, 1 / metre.endPoint().x);
  };
  for (const std::string options : {"", "--sub-units", "--set DGNIMPORTUNITCONVERSION=1"}) {
    SCOPED_TRACE(options);
    EXPECT_EQ(run("import plan.dgn plan.dwg --overwrite " + options), "");
    expectBothLines(L"plan.dwg");
    std::filesystem::remove_all(folder() + "/out");
    const std::string notes = exportAndImport("plan.dwg", "--seed seed.dgn " + options);
    // The seed counts in feet and the site does not, so the export has to warn. Exactly one line
    // is expected from the export and the import together.
    EXPECT_TRUE(notes.starts_with("plan.dwg: Designs of references in other units are too large or small when"))
        << notes;
    EXPECT_EQ(std::ranges::count(notes, '\n'), 1) << notes;
    expectBothLines(L"out\\back.dwg");
  }
  if (!isV8()) return;  // version 7 knows no unit of a drawing
  // Used just to get part.dwg written; this drawing itself is never saved. The part is 100 inches
  // long, hence 2.54 metres from x = 7 to 9.54.
  Drawing unused;
  (void)attachPart(unused, {{0, 0, 0}, {100, 0, 0}}, 4);
  save({.lines = {}, .attachments = {{.file = "part.dwg", .at = {7, 5, 0}}}}, L"metres.dgn");
  EXPECT_EQ(run("import metres.dgn metres.dwg"), "");
  expectPicture(L"metres.dwg", {{{7, 5, 0}, {9.54, 5, 0}}});
  EXPECT_EQ(run("import metres.dgn millimetres.dwg --sub-units --overwrite"), "");
  expectPicture(L"millimetres.dwg", {{{7, 5, 0}, {9.54, 5, 0}}}, 0.001);
}

// A file that is there for a reference, but counts in another unit.
TEST_P(References, AreNotTakenFromATripInOtherUnits) {
  save(kOneLine, L"site.dgn");
  save({.lines = {}, .attachments = {{.file = "site.dgn", .at = {7, 2, 0}}}}, L"plan.dgn");
  const Lines expected{{{7, 2, 0}, {8, 2, 0}}};
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  EXPECT_EQ(run("import plan.dgn fine.dwg --sub-units"), "");
  // Looked at after the second import, so this also shows that the trip in finer units left the
  // plan's site.dwg as it was.
  expectPicture(L"plan.dwg", expected);
  expectPicture(L"fine.dwg", expected, 0.001);
  std::filesystem::create_directory(folder() + "/out");
  // Both rounds share the folder, so the second meets what the first left there in the other unit.
  // Export and import take the same option, which brings the numbers back unchanged in either
  // unit.
  for (const std::string options : {"", " --sub-units"}) {
    run("export plan.dwg out/plan.dgn " + std::string(isV8() ? "--v8" : "--v7") + options);
    run("import out/plan.dgn out/back.dwg" + options);
    expectPicture(L"out\\back.dwg", expected);
  }
}

// Nothing is known of its units, and the plan's own are the best guess. Once it is found, it lies where it should.
TEST_P(References, AMissingFileCountsLikeThePlan) {
  save({.lines = {},
        .attachments = {{.file = "lost.dgn", .at = {2.54, 0, 0}, .from = {0, 0.254, 0}, .isInFeet = true}},
        .isInFeet = true},
       L"plan.dgn");
  run("import plan.dgn plan.dwg");
  open(L"plan.dwg");
  const KyDbBlockReference& lost = *all<KyDbBlockReference>().at(0);
  // In inches, 2.54 metres are 100 and 0.254 are 10. The point (0, 10) of the lost design has to
  // fall on (100, 0), so the reference itself stands at (100, -10).
  EXPECT_LT(lost.position().distanceTo({100, -10, 0}), 1e-3);
  EXPECT_NEAR(lost.scaleFactors().x, 1, 1e-6);
  save({.lines = {}, .isInFeet = true}, L"seed.dgn");
  exportAndImport("plan.dwg", "--seed seed.dgn");
  // The design that turns up has its line begin at the point that the attachment names, so the
  // line must begin where the attachment stands, at 2.54.
  save({.lines = {{{0, 0.254, 0}, {0.254, 0.254, 0}}}, .isInFeet = true}, L"lost.dgn");
  run("import out/main.dgn out/found.dwg");
  expectPicture(L"out\\found.dwg", {{{2.54, 0, 0}, {2.794, 0, 0}}}, 0.0254);
}

// In version 7 the last of them share levels with the first, and L61 with layer "0".
TEST_P(References, AHiddenLayerAmongManyHidesNoOther) {
  constexpr int kLayers = 70;
  const auto nameOf = [](int i) { return KyString().format(L"L%02d", i); };
  Drawing part;
  Lines all;
  for (int i = 0; i < kLayers; ++i) {
    all.push_back({{0, 1.0 * i, 0}, {1, 1.0 * i, 0}});
    const KyDbObjectId line = part.add(std::make_unique<KyDbLine>(all.back().start, all.back().end));
    const auto layer = addRecord<KyDbLayerTableRecord>(part, SymbolTable::Layer, nameOf(i));
    ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLayer(layer->objectId()), Status::Ok);
  }
  // A line on layer "0", behind the 70 others. The place of a line in the list is thus the number
  // of its layer, on which the erase further down relies.
  all.push_back({{2, 0, 0}, {3, 0, 0}});
  part.add(std::make_unique<KyDbLine>(all.back().start, all.back().end));
  ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
  for (const int hidden : {3, 61, 66}) {
    Drawing plan;
    KyDbObjectId block, layer;
    ASSERT_EQ(attachXref(&plan.database, path(L"part.dwg"), L"part", block), Status::Ok);
    plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    const auto* layers = kydbPeek<KyDbLayerTable>(plan.database.symbolTableId(SymbolTable::Layer));
    // Attaching the part has brought its layers into the plan under names such as "part|L03".
    // Turning one of those off leaves the part's own file as it is.
    ASSERT_EQ(layers->getAt(L"part|" + nameOf(hidden), layer), Status::Ok);
    Drawing::write<KyDbLayerTableRecord>(layer)->setIsOff(true);
    ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    const std::string notes = exportAndImport("plan.dwg", "--overwrite");
    // Version 7 has too few levels to hide one layer alone, so it shows everything and says so.
    // Version 8 hides exactly the chosen line without this note.
    EXPECT_EQ(notes.find("Hidden layers show") != std::string::npos, !isV8()) << notes;  // all the same
    Lines expected = all;
    if (isV8()) expected.erase(expected.begin() + hidden);
    expectPicture(L"out\\back.dwg", expected);
    std::filesystem::remove_all(folder() + "/out");
  }
}

// The conversion of the inner copy works on the same open file as the one around it.
// The levels of version 8 cannot have the first name, and take the second in its place.
TEST_P(References, HiddenLayersOfADesignThatIsKeptStayHidden) {
  Drawing part;
  // "A.110" and "A 110" are different layers, but would be one level if the first name were simply
  // adapted to version 8. The height of each line tells which layer it lies on.
  const std::pair<const wchar_t*, double> layers[] = {{L"A.110", 1}, {L"A 110", 2}, {L"Walls", 3}};
  for (const auto& [name, y] : layers) {
    const KyDbObjectId line = part.add(std::make_unique<KyDbLine>(KyGePoint3d{0, y, 0}, KyGePoint3d{1, y, 0}));
    const auto layer = addRecord<KyDbLayerTableRecord>(part, SymbolTable::Layer, name);
    ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLayer(layer->objectId()), Status::Ok);
  }
  ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
  for (const auto& [hidden, y] : layers) {
    Drawing plan;
    KyDbObjectId block, layer;
    ASSERT_EQ(attachXref(&plan.database, path(L"part.dwg"), L"part", block), Status::Ok);
    plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    const auto* table = kydbPeek<KyDbLayerTable>(plan.database.symbolTableId(SymbolTable::Layer));
    ASSERT_EQ(table->getAt(KyString(L"part|") + hidden, layer), Status::Ok);
    ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(layer)->setIsFrozen(true), Status::Ok);
    ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    // The second trip finds the designs and drawings of the first in the folder, where they are
    // kept. The frozen layer must stay hidden then too, and so must the next one, as the folder is
    // not emptied in between.
    for (int i = 0; i < 2; ++i) {
      exportAndImport("plan.dwg");
      Lines expected;
      for (const auto& other : layers)
        if (other.second != y) expected.push_back({{0, other.second, 0}, {1, other.second, 0}});
      expectPicture(L"out\\back.dwg", expected);
    }
  }
}

TEST_P(References, APlanThatShowsItselfKeepsItsOtherAttachments) {
  save({.lines = {{{0, 0, 0}, {1, 0, 0}}, {{5, 0, 0}, {6, 0, 0}}}}, L"site.dgn");
  // The clip on the site keeps the line from 0 to 1 and drops the one from 5 to 6. Those on the
  // plan's own copies are 1 high, so they hold the plan's line but not the site, which lies 1
  // above it.
  save({.lines = {{{0, 0, 0}, {1, 0, 0}, 2}},
        .attachments = {{.file = "site.dgn", .at = {0, 1, 0}, .clip = box(-1, -1, 2, 1)},
                        {.file = "plan.dgn", .at = {0, 10, 0}, .clip = box(-1, -0.5, 2, 0.5)},
                        {.file = "plan.dgn", .at = {0, 20, 0}, .clip = box(-1, -0.5, 2, 0.5)}}},
       L"plan.dgn");
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  Lines expected;
  for (double y : {0, 1, 10, 20}) expected.push_back({{0, y, 0}, {1, y, 0}});
  expectPicture(L"plan.dwg", expected);
  // The plan's line lies on level 2, and the copies of the plan inside itself must not cost it
  // that layer.
  EXPECT_EQ(all<KyDbLine>().at(0)->layerName(), L"Two");
}

// The origin of survey coordinates lies far outside the plane that a V7 file can name.
TEST_P(References, AnUnderlayInSurveyCoordinatesKeepsItsPlace) {
  V8Design site;
  // With 1e4 units to the metre, the line's coordinates as the design shows them are about 500 and
  // 6000 kilometres, although it is stored at zero. The attachment must still put its start at (3,
  // 4).
  site.setGlobalOrigin({-5e9, -6e10, 0});
  site.add(site.line({0, 0, 0}, {1e4, 0, 0}));
  std::filesystem::create_directory(folder() + "/out");
  site.save(path(L"out\\site.dgn"));
  // The plan is version 8 in both runs. The parameter matters for the export below.
  Plan{.lines = {{{0, 5, 0}, {1, 5, 0}}}, .attachments = {{.file = "out\\site.dgn", .at = {3, 4, 0}}}}.save(
      path(L"plan.dgn"), true);
  EXPECT_EQ(run("import plan.dgn plan.dwg --references underlay"), "");
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  expectPicture(L"out\\back.dwg", {{{0, 5, 0}, {1, 5, 0}}, {{3, 4, 0}, {4, 4, 0}}});
}

// Clips of version 7 reach straight up and down, that of the drawing across the slope.
TEST_P(References, ARoofThatSlopesShowsTheSamePartOfItself) {
  Drawing roof, main;
  for (const double y : {0, 4, 8}) roof.add(std::make_unique<KyDbLine>(KyGePoint3d{0, y, 3}, KyGePoint3d{1, y, 3}));
  ASSERT_EQ(roof.database.saveAs(path(L"roof.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&main.database, path(L"roof.dwg"), L"roof", block), Status::Ok);
  const double s = std::numbers::sqrt2 / 2;
  const KyGeVector3d normal{0, -s, s};
  // The reference stands at (3, 2, 20), and up the slope is (0, s, s), so it lies at (2 + 20) * s
  // in the plane of the clip.
  const double bottom = 22 * s;  // of the reference in the plane of the clip, whose y runs up the slope
  const KyDbObjectId id = main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{3, 2, 20}, block));
  Drawing::write<KyDbBlockReference>(id)->setNormal(normal);
  // The clip reaches from 3 to 5 up the slope and so holds the line at 4, but not those at 0 and
  // 8. That line is lifted by 3 along the normal: y = 2 + 4s - 3s and z = 20 + 4s + 3s.
  clip(id, box(2, bottom + 3, 5, bottom + 5), false, normal);
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("main.dwg"), "");
  expectPicture(L"out\\back.dwg", {{{3, 2 + s, 20 + 7 * s}, {4, 2 + s, 20 + 7 * s}}});
}

TEST_P(References, AClipOfManyPointsLeavesTheFileWhole) {
  Drawing main;
  const KyDbObjectId id =
      main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attachPart(main, {{0, 0, 0}, {1, 0, 0}})));
  main.add(std::make_unique<KyDbLine>(KyGePoint3d{0, 5, 0}, KyGePoint3d{1, 5, 0}));
  std::vector<KyGePoint2d> circle;
  // 20000 steps of a quarter turn divided by 5000 make one full circle, of radius 500 about the
  // origin. The part lies well inside, so it shows with this clip as well as without any.
  for (int i = 0; i < 20000; ++i) circle.push_back(KyGePoint2d{500, 0}.rotateBy(i * kQuarter / 5000, {}));
  clip(id, circle);
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  if (isV8()) {
    EXPECT_EQ(run("export main.dwg main.dgn --v8"), "");
    // One more than the circle has, since the ring is closed by repeating its first point.
    EXPECT_EQ(V8Design::open(path(L"main.dgn")).model()->GetDgnAttachmentsP()->at(0)->clipPoints.size(), 20001u);
  } else {
    EXPECT_NE(run("export main.dwg main.dgn --v7").find("Clips with too many points"), std::string::npos);
  }
  run("import main.dgn back.dwg");
  // The second line belongs to the plan itself and shows that the design can still be read to its
  // end after so long a clip.
  expectPicture(L"back.dwg", {{{0, 5, 0}, {1, 5, 0}}, {{0, 0, 0}, {1, 0, 0}}});
}

// The block at the end of the chain is placed once more by itself, and there its reference must come through.
TEST_P(References, OneInBlocksThatNestWithoutEndIsLeftOut) {
  Drawing main;
  const KyDbObjectId holder = main.addBlock(L"holder");
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attachPart(main, {{0, 0, 0}, {1, 0, 0}})), holder);
  // Each round wraps the block before it in a new one, so the part ends up 5000 blocks below the
  // last. The program has to give up in order and tell it.
  KyDbObjectId inner = holder;
  for (int level = 0; level < 5000; ++level) {
    const KyDbObjectId outer = main.addBlock(KyString().format(L"level%d", level));
    main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), inner), outer);
    main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0, 1, 0}), outer);
    inner = outer;
  }
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), inner));
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{0, 5, 0}, holder));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_NE(exportAndImport("main.dwg").find("nest more than"), std::string::npos);
  const Lines lines = visibleLines(open(L"out\\back.dwg"));
  // The copy at the bottom of the chain is gone, while the one through "holder" alone, at y = 5,
  // is there. Giving up on a block in one place must not mark it as done for the others.
  EXPECT_FALSE(shows(lines, {0, 0, 0}, {1, 0, 0}));
  EXPECT_TRUE(shows(lines, {0, 5, 0}, {1, 5, 0}));
}

// A V7 layout is a file that attaches the one of model space; a V8 sheet comes back as a layout.
TEST_P(References, ViewportsShowWhatTheyShowed) {
  for (const KyGeVector3d& direction : {KyGeVector3d{0, 0, 1}, {0, -1, 0}}) {
    const bool isFromAbove = direction.z == 1;
    SCOPED_TRACE(isFromAbove);
    Drawing main;
    main.add(std::make_unique<KyDbLine>(KyGePoint3d{100, 50, 0}, KyGePoint3d{104, 50, 0}));
    main.add(std::make_unique<KyDbLine>(KyGePoint3d{200, 50, 0}, KyGePoint3d{204, 50, 0}));
    KyDbObjectId paper = layOutPaper(main, 60, 40);
    auto viewport = std::make_unique<KyDbViewport>();
    viewport->setCenterPoint({30, 20, 0}), viewport->setWidth(12), viewport->setHeight(8);
    // The middle of the view lies 2 units above the target. After the quarter turn that is the
    // middle of the line from x = 100 to 104; the other line is 100 units further and far outside.
    viewport->setViewTarget({100, 50, 0}), viewport->setViewCenter({0, 2});
    viewport->setViewDirection(direction), viewport->setElevation(isFromAbove ? 0 : 5);
    viewport->setTwistAngle(kQuarter), (void)viewport->setCustomScale(0.5);
    main.add(std::move(viewport), paper);
    ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
    exportAndImport("main.dwg", "--overwrite");
    if (!isV8()) {
      // The quotes keep the file name, which has blanks, together as one argument.
      EXPECT_EQ(run("import 'out/main - Layout1.dgn' out/sheet.dwg --overwrite"), "");
      // The elevation of 5 at half scale. The line itself is 4 long and so 2 on paper, from y = 19
      // to 21.
      const double height = isFromAbove ? 0 : 2.5;  // above the paper
      expectPicture(L"out\\sheet.dwg",
                    {{{30, 19, height}, {30, 21, height}}, {{24, 16, 0}, {24, 16, 0}}});  // its frame
      continue;
    }
    ASSERT_EQ(kydbPeek<KyDbBlockTable>(open(L"out\\back.dwg").symbolTableId(SymbolTable::Block))
                  ->getAt(L"*Paper_Space", paper),
              Status::Ok);
    ASSERT_EQ(all<KyDbViewport>(paper).size(), 2u);
    // The viewport of the paper itself comes first; the one that was drawn is the second.
    const KyDbViewport& back = *all<KyDbViewport>(paper)[1];
    EXPECT_EQ(back.centerPoint(), (KyGePoint3d{30, 20, 0}));
    EXPECT_NEAR(back.width(), 12, 1e-9);
    EXPECT_NEAR(back.height(), 8, 1e-9);
    EXPECT_NEAR(back.customScale(), 0.5, 1e-9);
    EXPECT_LT((back.viewDirection() - direction).length(), 1e-9);
    EXPECT_NEAR(back.twistAngle(), kQuarter, 1e-9);
    // Turned by a quarter, (x, y) becomes (-y, x). From above the old target (100, 50) gives (-50,
    // 100), and the old centre adds 2. From the front the target's height is 0, which gives (0,
    // 102).
    EXPECT_LT(back.viewCenter().distanceTo({isFromAbove ? -50.0 : 0.0, 102}), 1e-9);  // from a target at the origin
    EXPECT_FALSE(back.isClipEntityOn());
  }
}

namespace {

class V8References : public References {
 protected:
  // Attaches to the model that the design works on at that moment, which addModel changes. Callers
  // set the other fields through the returned reference, before they save the design.
  static DgnAttachment& attach(const V8Design& design, const KyString& file, const KyString& model = {}) {
    std::shared_ptr<DgnAttachment> made;
    EXPECT_TRUE(
        succeeded(design.model()->CreateDgnAttachment(made, *DgnDocumentMoniker::CreateFromFileName(file), model)));
    EXPECT_TRUE(succeeded(made->Write()));
    return *made;
  }
};

}  // namespace

// The parameter stays, as the inherited helpers ask isV8(), but it is always true here.
INSTANTIATE_TEST_SUITE_P(Versions, V8References, testing::Values(true));

TEST_P(V8References, NamesOfModelsStayInTheFolderAndApart) {
  V8Design design;
  Lines expected;
  // All three are attached before the first addModel, while the default model is still the current
  // one. The models they name come into being afterwards.
  for (const wchar_t* name : {L"..\\..\\x", L"A/B", L"A:B"}) attach(design, L"plan.dgn", name);
  for (const wchar_t* name : {L"..\\..\\x", L"A/B", L"A:B"}) {
    design.addModel(name);
    const auto y = static_cast<double>(expected.size());
    design.add(design.line({0, 1e4 * y, 0}, {1e4, 1e4 * y, 0}));
    expected.push_back({{0, y, 0}, {1, y, 0}});
  }
  design.save(path(L"plan.dgn"));
  EXPECT_EQ(run("import plan.dgn plan.dwg"),
            "plan.dgn: The design has further models: 3 (..\\..\\x, A/B, A:B). --model takes one of them.\n");
  // Characters that would lead out of the folder or cannot stand in a name become "_". "A:B" would
  // then be "plan-A_B" like "A/B", so it gets a numbered name.
  EXPECT_EQ(files(), (Names{"plan.dgn", "plan.dwg", "plan-.._.._x.dwg", "plan-A_B.dwg", "plan--1.dwg"}));
  expectPicture(L"plan.dwg", expected);
  EXPECT_NE(run("import plan.dgn plan.dwg").find("plan-A_B.dwg was kept"), std::string::npos);
}

TEST_P(V8References, EachModelOfEachFileIsAnUnderlayOfItsOwn) {
  V8Design site, plan;
  site.addModel(L"Detail");
  site.save(path(L"site.dgn"));
  for (const wchar_t* model : {L"Default", L"Detail"}) {
    attach(plan, L"site.dgn", model).displayed = model == KyString(L"Detail");
  }
  V8Design().save(path(L"barn.dgn"));
  attach(plan, L"barn.dgn", L"Default").displayed = false;
  plan.save(path(L"plan.dgn"));
  EXPECT_EQ(run("import plan.dgn plan.dwg --references underlay"), "");
  open(L"plan.dwg");
  std::vector<KyString> models;
  std::set<KyDbObjectId> definitions;
  for (const auto* underlay : all<KyDbDgnReference>()) {
    definitions.insert(underlay->definition());
    models.push_back(kydbPeek<KyDbDgnDefinition>(underlay->definition())->itemName());
    EXPECT_EQ(underlay->isOn(), models.back() == L"Detail");
  }
  EXPECT_EQ(models, (std::vector<KyString>{L"Default", L"Detail", L"Default"}));
  // Neither the file nor the model is enough to tell definitions apart: two share site.dgn, and
  // two have a model named "Default". Three underlays need three definitions.
  EXPECT_EQ(definitions.size(), models.size());
}

TEST_P(V8References, FollowNestDepthScaleModeAndClipElement) {
  savePlan();
  V8Design design;
  DgnAttachment& site = attach(design, L"site.dgn");
  site.scaleMode = 2;  // a UOR for a UOR: the site's are smaller
  // A unit of the site is 0.0254 / 8000 metres and one of the plan 1e-4, so this ratio of about
  // 0.032 brings the site in at its true size.
  site.scale = 0.0254 / 8000 / 1e-4;
  site.referenceOrigin = {5e5, -7e5, 0};
  // A circle about (2, 1) with radius 1.5. The middles of the site's lines lie 0, 1 and 2 away
  // from there, so the third is cut off. The circle itself is drawn too and starts at (3.5, 1).
  site.clipElementId = design.add(design.ellipse({2e4, 1e4, 0}, 1.5e4, 1.5e4));
  attach(design, L"site.dgn", L"Cellar");
  // A scale of zero cannot be placed, so this one is counted as left out. The attachment before it
  // names a model that the site does not have, and gets a note of its own.
  attach(design, L"site.dgn").scale = 0;
  DgnAttachment& strip = attach(design, L"site.dgn");  // its clip stays level, whatever turns
  strip.masterOrigin = {1e5, 0, 0}, strip.referenceOrigin = {5e5, -7e5, 0};
  // Four wide and from 0.5 to 1.5 high, which holds the line at height 1 alone. If the quarter
  // turn of the clip were applied, the box would lie elsewhere and lose it.
  strip.clipPoints = {{0, 5e3}, {4e4, 5e3}, {4e4, 15e3}, {0, 15e3}};
  strip.rotateClipping = false, strip.clipRotation = rotMatrix::FromAngle(kQuarter);
  DgnAttachment& withoutTwo = attach(design, L"site.dgn");  // in the views alone
  withoutTwo.masterOrigin = {2e5, 0, 0}, withoutTwo.referenceOrigin = {5e5, -7e5, 0};
  ViewInfo& view = design.file().GetViewGroups().at(0)->GetViewInfoR(0);
  // The view must count as open, or its choice of levels would not matter to what is shown.
  view.geometry.flags[0] |= ViewGeomInfo::kOpen;
  view.SetLevelDisplay(withoutTwo, 2, false);
  design.save(path(L"plan.dgn"));
  const std::string notes = run("import plan.dgn plan.dwg");
  EXPECT_NE(notes.find("as their files lack the model: 1 (Cellar in "), std::string::npos) << notes;
  EXPECT_NE(notes.find("left out: 1."), std::string::npos) << notes;
  EXPECT_FALSE(files().contains("tree.dwg"));
  expectPicture(L"plan.dwg", {{{1, 1, 0}, {3, 1, 0}},
                              {{1, 2, 0}, {3, 2, 0}},
                              {{3.5, 1, 0}, {3.5, 1, 0}},
                              {{11, 1, 0}, {13, 1, 0}},
                              {{21, 1, 0}, {23, 1, 0}},
                              {{21, 3, 0}, {23, 3, 0}}});
  // The attachment still belongs to the open design, so a change and a second save are enough.
  // With a depth of 1 the site's own reference has to be converted as well.
  site.nestDepth = 1;  // now with the tree
  design.save(path(L"plan.dgn"));
  run("import plan.dgn plan.dwg --overwrite");
  EXPECT_TRUE(files().contains("tree.dwg"));
}

// Somebody has imported the site with all that it attaches.
TEST_P(V8References, ShowNoMoreThanTheirNestDepth) {
  save({.lines = {{{0, 3, 0}, {1, 3, 0}}}}, L"bench.dgn");
  save({.lines = {{{0, 2, 0}, {1, 2, 0}}}, .attachments = {{.file = "bench.dgn"}}}, L"garden.dgn");
  save({.lines = {{{0, 1, 0}, {1, 1, 0}}}, .attachments = {{.file = "garden.dgn"}}}, L"site.dgn");
  // Leaves a site.dwg on disk that shows garden and bench as well. The imports below must not take
  // it for a depth that shows less.
  for (const std::string name : {"garden", "site"}) run("import " + name + ".dgn " + name + ".dwg --overwrite");
  Lines expected;
  for (const int depth : {0, 1, 2}) {
    V8Design design;
    attach(design, L"site.dgn").nestDepth = depth;
    design.save(path(L"plan.dgn"));
    run("import plan.dgn plan.dwg --overwrite");
    // The site's line is at height 1, the garden's at 2 and the bench's at 3, so each further step
    // of depth adds just one line to those before.
    expected.push_back({{0, depth + 1.0, 0}, {1, depth + 1.0, 0}});
    expectPicture(L"plan.dwg", expected);
  }
}

TEST_P(V8References, ModelsOfOneFileShareCellsButNotTheirDrawings) {
  V8Design design;
  design.addLevel(1, L"One");
  design.addDefinition(L"Post", {design.line({0, 0, 0}, {1e4, 0, 0})});
  // One shared definition is placed in three models, all on level 1. Each model's own copy must
  // end up in the drawing of that model.
  design.add(design.sharedCell(L"Post", {0, 1e4, 0}), 1);
  DgnAttachment& detail = attach(design, L"plan.dgn", L"Detail");
  detail.masterOrigin = {0, 1e5, 0};
  const DgnElementId cell = design.add(design.cell(
      L"Frame", {3e4, 2e4, 0}, {design.shape({{-1e4, 9e4, 0}, {2e4, 9e4, 0}, {2e4, 11e4, 0}, {-1e4, 11e4, 0}})}));
  // The id after that of the cell is its shape, which reaches from x = -1 to 2 and y = 9 to 11. It
  // keeps the detail's post at (0, 10) and drops the one at (5, 10).
  detail.clipElementId = cell + 1;  // the shape in it
  design.addModel(L"Detail");
  design.add(design.sharedCell(L"Post", {0, 0, 0}), 1);
  design.add(design.sharedCell(L"Post", {5e4, 0, 0}), 1);
  design.addModel(L"Sheet", DgnModelType::Sheet);
  design.add(design.sharedCell(L"Post", {0, 0, 0}), 1);
  attach(design, L"plan.dgn");
  attach(design, L"plan.dgn", L"Detail");
  design.save(path(L"plan.dgn"));
  // The sheet is not counted as a further model. What is left out is the detail on that sheet,
  // since the picture below still has the detail of the plan.
  EXPECT_EQ(run("import plan.dgn plan.dwg"),
            "plan.dgn: The design has further models: 1 (Detail). --model takes one of them.\n"
            "plan.dgn: References were left out: 1 (Detail in " +
                folder() + "/plan.dgn).\n");
  expectPicture(L"plan.dwg", {{{0, 1, 0}, {1, 1, 0}}, {{0, 10, 0}, {1, 10, 0}}, {{-1, 9, 0}, {-1, 9, 0}}});
  // Just the plan's own post counts here. If posts of the detail or the sheet had strayed into
  // this model space, there would be more on layer "One".
  EXPECT_EQ(std::ranges::count(all<KyDbBlockReference>(), KyString(L"One"), &KyDbEntity::layerName), 1);
}

TEST_P(V8References, AChainOfModelsHasAnEnd) {
  V8Design design;
  // Each round attaches the model that the same round then creates and makes current. The result
  // is one long chain from the default model through 102 others, which the program must end by
  // itself and tell so.
  for (int i = 0; i < 102; ++i) {
    const KyString name = std::to_wstring(i).c_str();
    attach(design, L"plan.dgn", name).nestDepth = -1;
    design.addModel(name);
  }
  design.save(path(L"plan.dgn"));
  EXPECT_NE(run("import plan.dgn plan.dwg").find("References were left out"), std::string::npos);
}

// New leaders would get arrowheads.
TEST_P(V8References, DimensionStylesWithoutArrowheadsStaySoWhenTheyAreBound) {
  Drawing part, plan;
  const KyDbObjectId style = addRecord<KyDbDimStyleTableRecord>(part, SymbolTable::DimStyle, L"Notes")->objectId();
  ASSERT_EQ(Drawing::write<KyDbDimStyleTableRecord>(style)->setDimldrblk(L"_NONE"), Status::Ok);
  auto leader = std::make_unique<KyDbLeader>();
  for (const double x : {0.0, 5.0}) leader->appendVertex({x, x, 0});
  ASSERT_EQ(leader->setStyle(style), Status::Ok);
  // The leader puts the style to use in the part, so that binding has a reason to bring it along.
  part.add(std::move(leader));
  ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&plan.database, path(L"part.dwg"), L"part", block), Status::Ok);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  exportAndImport("plan.dwg", "--references bind");
  const KyDbDatabase& back = open(L"out\\back.dwg");
  std::vector<KyString> arrowheads;
  for (KyDbObjectId id : kydbPeek<KyDbDimStyleTable>(back.symbolTableId(SymbolTable::DimStyle))->recordIds()) {
    const auto* found = kydbPeek<KyDbDimStyleTableRecord>(id);
    // Binding may put something before the name of the style, hence contains(). Exactly one style
    // must match, and its arrowhead must still be "_NONE".
    if (found->name().contains(L"Notes")) arrowheads.push_back(nameOf(found->dimldrblk()));
  }
  EXPECT_EQ(arrowheads, std::vector<KyString>{L"_NONE"});
}

TEST_P(V8References, AViewportWithoutAClipShowsTheWholeModel) {
  V8Design design;
  design.setGlobalOrigin({3e4, 5e4, 0});
  design.add(design.line({13e4, 25e4, 0}, {17e4, 27e4, 0}));  // from (10, 20) to (14, 22)
  design.addModel(L"Sheet", DgnModelType::Sheet);
  design.setGlobalOrigin({-1e4, 0, 0});
  DgnAttachment& shown = attach(design, L"plan.dgn");
  // Less the global origins, the point (10, 20) of the model falls on (5, 5) of the sheet. The
  // line's other end is (4, 2) away, turned (-2, 4), halved (-1, 2), and so lies at (4, 7).
  shown.referenceOrigin = {13e4, 25e4, 0}, shown.masterOrigin = {4e4, 5e4, 0};
  shown.scale = 0.5, shown.rotation = rotMatrix::FromAngle(kQuarter);
  design.save(path(L"plan.dgn"));
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  KyDbObjectId paper;
  ASSERT_EQ(
      kydbPeek<KyDbBlockTable>(open(L"plan.dwg").symbolTableId(SymbolTable::Block))->getAt(L"*Paper_Space", paper),
      Status::Ok);
  const KyDbViewport& viewport = *all<KyDbViewport>(paper).at(1);
  // The line covers x = 4 to 5 and y = 5 to 7 on the sheet, with its middle at (4.5, 6). The
  // viewport must be just a little larger than these 1 by 2.
  EXPECT_LT(viewport.centerPoint().distanceTo({4.5, 6, 0}), 1e-6);
  // The middle of the line in the model is (12, 21), which the quarter turn brings to (-21, 12).
  EXPECT_LT(viewport.viewCenter().distanceTo({-21, 12}), 1e-6);
  EXPECT_NEAR(viewport.width(), 1.01, 1e-6);
  EXPECT_NEAR(viewport.height(), 2.0101, 1e-6);
}

// The empty drawing that keeps the place of b in the ring does not stay.
TEST_P(V8References, ARingThatFailsLeavesNoEmptyDrawing) {
  save({.lines = kOneLine.lines, .attachments = {{.file = "b.dgn"}}}, L"a.dgn");
  // The 99 lines exceed the limit of 50 that the import gets below, while a.dgn with its one line
  // stays under it. So the failure comes in b, in the middle of the ring.
  save({.lines = std::vector(99, kOneLine.lines[0]), .attachments = {{.file = "a.dgn"}}}, L"b.dgn");
  run("import a.dgn a.dwg --set DGNIMPORTMAX=50", 1);
  // The finished inner copy of a stays as a--1.dwg. Neither b.dwg nor a.dwg may be there after the
  // failure.
  EXPECT_EQ(files(), (Names{"a.dgn", "b.dgn", "a--1.dwg"}));
}
