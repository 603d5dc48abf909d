// Which files references come from and go to, and what is told when one cannot come along.
#include "platform/system/paths.h"
#include "tests/app/references_fixture.h"
#include "tests/support/images.h"

namespace fs = std::filesystem;

namespace {

// Builds small projects of drawings and designs in a folder of their own, runs exports and imports
// on them, and checks the files that arise, the notes that are told and the lines that show. Parts
// differ mostly by the y of their one line, so a picture tells which file was really attached.
// Conversions go largely into the folder out, which is made before each test, and the test
// parameter chooses between versions 7 and 8. A part has to be saved and attached before the
// drawing that places it is saved, and the commands then read these files from disk. Many tests
// run a command twice or change files in between, as the choice of names depends on what already
// lies there.
class ReferenceFiles : public References {
 protected:
  void SetUp() override { fs::create_directory(folder() + "/out"); }
  // The spaces on both sides let it stand between a file name and a further option, as in
  // "out/main.dgn --v7 --overwrite".
  std::string version() const { return isV8() ? " --v8 " : " --v7 "; }
  static bool tells(const std::string& notes, const std::string& text) { return notes.find(text) != std::string::npos; }

  // A drawing with one line, attached under its name.
  KyDbObjectId attach(Drawing& to, const KyString& name, const ShownLine& line) const {
    // The part is saved under its whole name, but the block gets the last piece alone: "src\\site"
    // becomes src\site.dwg with a block "site". The returned block shows nothing until the caller
    // places a reference to it.
    Drawing part;
    part.add(std::make_unique<KyDbLine>(line.start, line.end));
    EXPECT_EQ(part.database.saveAs(path(name + L".dwg")), Status::Ok);
    KyDbObjectId block;
    EXPECT_EQ(attachXref(&to.database, path(name + L".dwg"), splitPath(name).name, block), Status::Ok);
    return block;
  }
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Versions, ReferenceFiles, testing::Bool(), [](auto info) { return info.param ? "V8" : "V7"; });

// The exports of site.dwg and deep.dwg would naturally be called out/site.dgn and out/deep.dgn,
// and both names belong to designs that the underlay needs. The attachment of deep.dgn is hidden,
// so its line is not in the expected picture, yet its file has to stay too.
TEST_P(ReferenceFiles, AnExportReplacesNoUnderlaySource) {
  save(kOneLine, L"out\\deep.dgn");
  save({.lines = {{{0, 7, 0}, {1, 7, 0}}}, .attachments = {{.file = "deep.dgn", .isDisplayed = false}}},
       L"out\\site.dgn");
  const std::string source = readFile(L"out/site.dgn"), attached = readFile(L"out/deep.dgn");
  Drawing main;
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(main, L"site", {{0, 0, 0}, {1, 0, 0}})));
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(main, L"deep", {{0, 3, 0}, {1, 3, 0}})));
  addUnderlay(main, path(L"out\\site.dgn"));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  for (const char* options : {"", "--overwrite"}) {
    EXPECT_EQ(run("export main.dwg out/main.dgn" + version() + options), "");
    EXPECT_EQ(readFile(L"out/site.dgn"), source);
    EXPECT_EQ(readFile(L"out/deep.dgn"), attached);
    run("import out/main.dgn out/back.dwg --overwrite");
    expectPicture(L"out\\back.dwg", {{{0, 0, 0}, {1, 0, 0}}, {{0, 3, 0}, {1, 3, 0}}, {{0, 7, 0}, {1, 7, 0}}});
  }
  // Here the underlay's source is itself the named target of the export, and it still has to keep
  // its bytes.
  run("export main.dwg out/site.dgn" + version(), 1);
  EXPECT_EQ(readFile(L"out/site.dgn"), source);
}

// Both have no heights, but only a design in space can look at them so.
TEST_P(ReferenceFiles, AFlatPlanTakesAlongWhatIsSeenFromAside) {
  Drawing garden, main;
  garden.add(std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 0}, KyGePoint3d{4, 2, 0}));
  const KyDbObjectId tiles = garden.database.symbolTableId(SymbolTable::Viewport);
  // The garden has no heights, but its saved view looks along {1, 1, 1}, so it cannot be treated
  // like a plan seen from above.
  Drawing::write<KyDbViewportTableRecord>(kydbPeek<KyDbViewportTable>(tiles)->recordIds().at(0))
      ->setViewDirection({1, 1, 1});
  ASSERT_EQ(garden.database.saveAs(path(L"garden.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&main.database, path(L"garden.dwg"), L"garden", block), Status::Ok);
  // The garden's line from {1, 2} to {4, 2} moves by {10, 5} and shows from {11, 7} to {14, 7}.
  // The shed is seen from above and stays where it was drawn.
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{10, 5, 0}, block));
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{}, attach(main, L"shed", {{0, 7, 0}, {1, 7, 0}})));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_EQ(run("export main.dwg out/main.dgn" + version()), "");
  EXPECT_EQ(run("import out/main.dgn out/back.dwg"), "");
  expectPicture(L"out\\back.dwg", {{{11, 7, 0}, {14, 7, 0}}, {{0, 7, 0}, {1, 7, 0}}});
}

// The main drawing is flat while one end of the roof's line lies at 2.5. That height has to come
// back, although nothing in the main drawing itself asks for a design in space.
TEST_P(ReferenceFiles, ADrawingInSpaceComesAlongWithAFlatOne) {
  Drawing main;
  main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{5, 0, 0}));
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(main, L"roof 1:50", {{1, 2, 0}, {4, 2, 2.5}})));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_EQ(run("export main.dwg out/main.dgn" + version()), "");
  EXPECT_EQ(run("import out/main.dgn out/back.dwg"), "");
  expectPicture(L"out\\back.dwg", {{{0, 0, 0}, {5, 0, 0}}, {{1, 2, 0}, {4, 2, 2.5}}});
}

// Three files named "site", and none is taken for another or replaced.
TEST_P(ReferenceFiles, OfOneNameStayApart) {
  fs::create_directories(folder() + "/src/old");
  save(kOneLine, L"src\\site.dgn");
  save({.lines = {{{0, 1, 0}, {1, 1, 0}}}}, L"src\\old\\site.dgn");
  Drawing main;
  // Each of the three has its own y: 1 for the design in old, 0 for the one in src and 2 for the
  // drawing. Two taken for one would leave a line missing.
  addUnderlay(main, path(L"src\\old\\site.dgn"));
  addUnderlay(main, path(L"src\\site.dgn"));
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(main, L"src\\site", {{0, 2, 0}, {1, 2, 0}})));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  const std::string drawing = readFile(L"src/site.dwg");
  // In the second pass the result lies in src, beside the sources. There the name site.dgn is
  // taken by a source of an underlay, and site.dwg by the drawing that the export reads.
  for (const std::string out : {"out", "src"}) {
    EXPECT_EQ(run("export main.dwg " + out + "/main.dgn" + version()), "");
    EXPECT_EQ(run("import " + out + "/main.dgn " + out + "/back.dwg --overwrite"), "");
    expectPicture(KyString::fromUtf8(out) + L"\\back.dwg",
                  {{{0, 0, 0}, {1, 0, 0}}, {{0, 1, 0}, {1, 1, 0}}, {{0, 2, 0}, {1, 2, 0}}});
  }
  // The import back into src must not have put its own site.dwg in place of the source.
  EXPECT_EQ(readFile(L"src/site.dwg"), drawing);
}

// Whoever converts a folder into another one goes on with the files of the same name.
TEST_P(ReferenceFiles, AreNotReplacedByThoseOfTheirNeighbours) {
  fs::create_directory(folder() + "/old");
  Drawing main, roof;
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(main, L"old\\roof", {{0, 2, 0}, {1, 2, 0}})));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  ASSERT_EQ(roof.database.saveAs(path(L"roof.dwg")), Status::Ok);
  // The order matters: main goes first and brings the design of old/roof.dwg into out. Then the
  // other roof, which is empty, asks for out/roof.dgn; if it took the file that main shows, the
  // line at y 2 would be gone.
  for (const std::string name : {"main", "roof"}) run("export " + name + ".dwg out/" + name + ".dgn" + version());
  run("import out/main.dgn out/back.dwg");
  expectPicture(L"out\\back.dwg", {{{0, 2, 0}, {1, 2, 0}}});

  if (isV8()) return;  // there a design beside the plan is shown in place of one of its name elsewhere
  save(kOneLine, L"site.dgn");
  save({.lines = {{{0, 1, 0}, {1, 1, 0}}}}, L"old\\site.dgn");
  save({.lines = {}, .attachments = {{.file = "site.dgn"}, {.file = "old/site.dgn"}}}, L"plan.dgn");
  // The same the other way: the plan brings two designs called site, then site.dgn is imported by
  // its own name into the same folder. Both lines of the plan have to remain.
  for (const std::string name : {"plan", "site"}) run("import " + name + ".dgn out/" + name + ".dwg");
  expectPicture(L"out\\plan.dwg", {{{0, 0, 0}, {1, 0, 0}}, {{0, 1, 0}, {1, 1, 0}}});
}

// OG1 and OG-1 come when OG has long had to take another name.
TEST_P(ReferenceFiles, LeaveTheirNumberToTheNextPlan) {
  const ShownLine shown{{0, 0, 0}, {1, 0, 0}};
  const Plan next{.lines = {{{0, 7, 0}, {1, 7, 0}}}};
  save(kOneLine, L"OG.dgn");
  save({.lines = {}, .attachments = {{.file = "OG.dgn"}}}, L"plan.dgn");
  // This empty drawing takes the name OG.dwg, so the import of the plan has to give its copy of OG
  // another one.
  ASSERT_EQ(Drawing().database.saveAs(path(L"out\\OG.dwg")), Status::Ok);
  run("import plan.dgn out/plan.dwg");
  // If that copy were called OG1 or OG-1, one of these imports would replace it, and the plan
  // would show the line at y 7 in place of its own.
  for (const std::string name : {"OG1", "OG-1"}) {
    save(next, KyString::fromUtf8(name + ".dgn"));
    run("import " + name + ".dgn out/" + name + ".dwg --overwrite");
  }
  expectPicture(L"out\\plan.dwg", {shown});

  Drawing main;
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(main, L"OG", shown)));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  // Now for designs: out/OG.dgn is taken by a foreign one, and empty drawings called OG1 and OG-1
  // are exported after the plan.
  save(next, L"out\\OG.dgn");
  run("export main.dwg out/main.dgn" + version());
  for (const std::string name : {"OG1", "OG-1"}) {
    ASSERT_EQ(Drawing().database.saveAs(path(KyString::fromUtf8(name + ".dwg"))), Status::Ok);
    run("export " + name + ".dwg out/" + name + ".dgn --overwrite" + version());
  }
  run("import out/main.dgn back.dwg");
  expectPicture(L"back.dwg", {shown});
}

TEST_P(ReferenceFiles, LeaveAVariantOfTheirCopyAlone) {
  save(kOneLine, L"OG.dgn");
  save({.lines = {}, .attachments = {{.file = "OG.dgn"}}}, L"plan.dgn");
  // With OG.dwg taken, the copy is called OG--1.dwg, which is read below.
  ASSERT_EQ(Drawing().database.saveAs(path(L"out\\OG.dwg")), Status::Ok);
  run("import plan.dgn out/plan.dwg");
  // One more line break makes a file that resembles the copy in all but its last byte. The next
  // import may replace its own copy, but not this file, even with leave to overwrite.
  const std::string variant = readFile(L"out/OG--1.dwg") + "\n";
  writeFile(L"out/OG1.dwg", variant);
  run("import plan.dgn out/plan.dwg --overwrite");
  EXPECT_EQ(readFile(L"out/OG1.dwg"), variant);
}

// A dot begins no extension there: EG would wait for its own name for ever.
TEST_P(ReferenceFiles, MayHaveADotInTheirName) {
  for (const wchar_t* name : {L"EG.dgn", L"EG.old.dgn"}) save(kOneLine, name);
  save({.lines = {}, .attachments = {{.file = "EG.old.dgn"}}}, L"plan.dgn");
  run("import plan.dgn out/plan.dwg");
  // The result keeps "EG.old" whole. It is neither cut to EG, which is the name of the other
  // design, nor given a number.
  EXPECT_EQ(files("out"), (Names{"EG.old.dwg", "plan.dwg"}));
}

// Each folder has a plan of that name.
TEST_P(ReferenceFiles, OneThatIsMissingIsNoOtherOfItsName) {
  // The three lines tell the plans apart. Were the missing plan replaced by another one of its
  // name, a line would show at a place where none is expected.
  const ShownLine own{{0, 3, 0}, {1, 3, 0}}, shown{{0, 0, 0}, {1, 0, 0}}, missing{{0, 7, 0}, {1, 7, 0}};
  fs::create_directories(folder() + "/there");
  fs::create_directories(folder() + "/gone");
  Drawing plan;
  plan.add(std::make_unique<KyDbLine>(own.start, own.end));
  for (const auto& [name, line] : {std::pair(L"there", shown), {L"gone", missing}}) {
    Drawing part;
    part.add(std::make_unique<KyDbLine>(line.start, line.end));
    const KyString way = KyString(name) + L"\\plan.dwg";
    ASSERT_EQ(part.database.saveAs(path(way)), Status::Ok);
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&plan.database, path(way), name, block), Status::Ok);
    // The path is made relative again after attaching, so that the folder in it is what
    // distinguishes the three files called plan.dwg.
    ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(way), Status::Ok);
    plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  }
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  // Moved away rather than deleted, as the end of the test puts it back. From here until then one
  // reference leads nowhere.
  fs::rename(folder() + "/gone/plan.dwg", folder() + "/later");
  run("export plan.dwg out/plan.dgn" + version());
  const std::string copied =
      "Copies are attached in place of your own drawings, which stay as they are: 1 (" + folder() + "/there/plan.dwg).";
  EXPECT_TRUE(tells(run("import out/plan.dgn plan.dwg"), copied));
  expectPicture(L"plan.dwg", {own, shown});
  run("export plan.dwg plan.dgn" + version());  // beside the drawing
  run("import plan.dgn plan.dwg");
  expectPicture(L"plan.dwg", {own, shown});
  // No command runs after this. The third line can come back only if plan.dwg still holds the path
  // to the folder gone after two trips through a design.
  fs::rename(folder() + "/later", folder() + "/gone/plan.dwg");
  expectPicture(L"plan.dwg", {own, shown, missing});
}

// It still tells of the import that it began as.
TEST_P(ReferenceFiles, ADrawingSavedUnderAnotherNameIsTheUsersOwn) {
  save(kOneLine, L"frame.dgn");
  save({.lines = {}, .attachments = {{.file = "frame.dgn"}}}, L"plan.dgn");
  run("import plan.dgn plan.dwg");
  const std::string begun = readFile(L"frame.dwg"), end = "endPoint 1 0 0";
  // A copy byte for byte, so own.dwg carries all that the import wrote into frame.dwg.
  writeFile(L"own.dwg", begun);
  Drawing site;
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&site.database, path(L"own.dwg"), L"own", block), Status::Ok);
  site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  run("export site.dwg out/site.dgn" + version());
  // The change works on a copy of the text, and begun stays as it was. The line is now 3 long and
  // was drawn after the export, so out/site.dgn still holds it with a length of 1.
  const std::string drawn = std::string(begun).replace(begun.find(end), end.size(), "endPoint 3 0 0");
  writeFile(L"own.dwg", drawn);
  EXPECT_TRUE(tells(run("import out/site.dgn site.dwg --overwrite"), "in place of your own drawings"));
  EXPECT_TRUE(readFile(L"own.dwg") == drawn);
  // A length of 1 shows that the site attaches a copy made from the design, while own.dwg keeps
  // the line of 3.
  expectPicture(L"site.dwg", {{{0, 0, 0}, {1, 0, 0}}});
}

// Then both sides go on with one plan.
TEST_P(ReferenceFiles, ACopyCanTakeThePlaceOfTheUsersOwn) {
  Drawing site;
  site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(site, L"garden", {{0, 0, 0}, {1, 0, 0}})));
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  run("export site.dwg out/site.dgn" + version());
  run("import out/site.dgn site.dwg");
  // The first import left garden.dwg alone and wrote garden--1.dwg beside it. The rename puts this
  // copy in the place of the user's drawing.
  fs::rename(folder() + "/garden--1.dwg", folder() + "/garden.dwg");
  std::string back = readFile(L"site.dwg");
  const std::string copy = "garden--1.dwg";
  ASSERT_NE(back.find(copy), back.npos);
  // The site still names the copy, so the path in its text has to follow the rename, or the export
  // below would miss the garden.
  writeFile(L"site.dwg", back.replace(back.find(copy), copy.size(), "garden.dwg"));
  run("export site.dwg out/site.dgn --overwrite" + version());
  run("import out/site.dgn site.dwg --overwrite");
  // One design for the garden, and below no new garden--1.dwg: the file under the old name is now
  // known as the import's own and is replaced in place.
  EXPECT_EQ(files("out"), (Names{"garden.dgn", "site.dgn"}));
  EXPECT_FALSE(fs::exists(folder() + "/garden--1.dwg"));
  expectPicture(L"site.dwg", {{{0, 0, 0}, {1, 0, 0}}});
}

// As scripts do, so that nobody opens half a drawing.
TEST_P(ReferenceFiles, ADrawingThatGotItsNameAfterItsImportIsAttached) {
  fs::create_directory(folder() + "/base");
  save(kOneLine, L"base\\site.dgn");
  save({.lines = {}, .attachments = {{.file = "base/site.dgn"}}}, L"plan.dgn");
  // The drawing is written under a passing name, so what it records of its import cannot include
  // the name under which it is found later.
  run("import base/site.dgn out/site.tmp.dwg");
  fs::rename(folder() + "/out/site.tmp.dwg", folder() + "/out/site.dwg");
  run("import plan.dgn out/plan.dwg --overwrite");
  // A second drawing of site.dgn, under a number, would show that the renamed one was not
  // recognised.
  EXPECT_EQ(files("out"), (Names{"site.dwg", "plan.dwg"}));
}

// Else nobody could import that design by its name any more.
TEST_P(ReferenceFiles, AreSpelledAsTheirDesigns) {
  save(kOneLine, L"SITE.dgn");
  save({.lines = {}, .attachments = {{.file = "site.dgn"}}}, L"plan.dgn");
  // The attachment spells the design in small letters, the file has capitals. The plan is imported
  // first and last, so the drawing it writes and the one made by name have to be the same file in
  // either order.
  for (const std::string name : {"plan", "SITE", "plan"}) run("import " + name + ".dgn out/" + name + ".dwg");
  EXPECT_EQ(files("out"), (Names{"SITE.dwg", "plan.dwg"}));
  expectPicture(L"out\\plan.dwg", {{{0, 0, 0}, {1, 0, 0}}});
}

// Those that version 7 cannot hold become alike.
TEST_P(ReferenceFiles, WhateverTheirNamesAreFound) {
  const KyString longName = L"21034 Neubau Wohnhaus Lindenallee Ausführungsplanung Grundriss EG Index ";
  Drawing main;
  Lines expected;
  for (const KyString& name :
       {KyString(L"Стены"), KyString(L"Двери"), longName + L"A", longName + L"B", KyString(L"plan")}) {
    // The count of lines so far gives the y, from 0 for the first name to 4 for "plan". If two
    // long names, which differ in their last letter alone, fell together, one of these heights
    // would be missing.
    const ShownLine line{{0, 1.0 * expected.size(), 0}, {2, 1.0 * expected.size(), 0}};
    main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(main, name, line)));
    expected.push_back(line);
  }
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  fs::rename(folder() + "/plan.dwg", folder() + "/Plan.dwg");  // a reference may spell it otherwise
  run("export main.dwg out/main.dgn" + version());
  // The design takes its spelling from the file on disk and not from the reference, which still
  // says "plan".
  EXPECT_TRUE(files("out").contains("Plan.dgn"));
  run("import out/main.dgn out/back.dwg");
  expectPicture(L"out\\back.dwg", expected);
}

TEST_P(ReferenceFiles, AnImportReplacesNoDrawingThatADesignAttaches) {
  Drawing own;
  own.add(std::make_unique<KyDbLine>(KyGePoint3d{0, 7, 0}, KyGePoint3d{1, 7, 0}));
  ASSERT_EQ(own.database.saveAs(path(L"site-Default.dwg")), Status::Ok);
  const std::string source = readFile(L"site-Default.dwg");
  save(kOneLine, L"site.dgn");
  save({.lines = {{{0, 3, 0}, {1, 3, 0}}}, .attachments = {{.file = "site-Default.dwg"}}}, L"late.dgn");
  // The drawing site-Default.dwg is attached by late.dgn, which comes after site.dgn. Names for
  // the drawings of site.dgn therefore have to be chosen with regard to attachments further on.
  save({.lines = {}, .attachments = {{.file = "site.dgn"}, {.file = "late.dgn"}}}, L"plan.dgn");
  for (const char* options : {"", "--overwrite"}) {
    run("import plan.dgn plan.dwg " + std::string(options));
    EXPECT_EQ(readFile(L"site-Default.dwg"), source);
    Lines expected{{{0, 0, 0}, {1, 0, 0}}, {{0, 3, 0}, {1, 3, 0}}};
    // This line lies two attachments deep, below late.dgn, and is expected with version 8 alone.
    if (isV8()) expected.push_back({{0, 7, 0}, {1, 7, 0}});
    expectPicture(L"plan.dwg", expected);
  }
  // Here the attached drawing is named as the target itself, and has to stay as it is.
  run("import late.dgn site-Default.dwg", 1);
  EXPECT_EQ(readFile(L"site-Default.dwg"), source);
}

TEST_P(ReferenceFiles, ALinkLeadsToNoSource) {
  save(kOneLine, L"site.dgn");
  save({.lines = {}, .attachments = {{.file = "site.dgn"}}}, L"plan.dgn");
  run("import plan.dgn plan.dwg");
  // The three sources are read as one text, so a change in whichever of them shows in a single
  // comparison.
  const auto files = [&] { return readFile(L"plan.dgn") + readFile(L"site.dgn") + readFile(L"site.dwg"); };
  const std::string sources = files();
  for (const std::string to : {"plan.dgn", "site.dgn"}) {
    // A link cannot be made where a file already lies, so the one of the last pass, or what the
    // import put there, goes first. Removing a link leaves the file it leads to.
    fs::remove(folder() + "/out/site.dwg");
    // The path counts from the folder of the link, so "../plan.dgn" is the source beside out. An
    // import that wrote through out/site.dwg would destroy it.
    fs::create_symlink("../" + to, folder() + "/out/site.dwg");
    run("import plan.dgn out/plan.dwg --overwrite");
  }
  // The same for an export: the name it wants for the design of site.dwg is a link to that very
  // drawing.
  fs::create_symlink("../site.dwg", folder() + "/out/site.dgn");
  run("export plan.dwg out/plan.dgn --overwrite" + version());
  EXPECT_TRUE(files() == sources);
}

// Also when the next delivery comes in another folder.
TEST_P(ReferenceFiles, AProtectedDrawingIsKeptAndNothingIsWrittenElsewhere) {
  fs::create_directory(folder() + "/next");
  save(kOneLine, L"site.dgn");
  for (const KyString& place : {KyString(), KyString(L"next\\")})
    save({.lines = {}, .attachments = {{.file = "site.dgn"}}}, place + L"plan.dgn");
  run("import plan.dgn out/plan.dwg");
  // This sets the permissions to reading by the owner alone, which takes away the leave to write.
  fs::permissions(folder() + "/out/site.dwg", fs::perms::owner_read);
  for (const std::string place : {"", "next/"}) {
    // The new delivery moves the line to y 7, so the drawing would have to be written again. The
    // picture below still has it at y 0, as the protected file is kept and the plan goes on
    // showing it.
    save({.lines = {{{0, 7, 0}, {1, 7, 0}}}}, KyString::fromUtf8(place) + L"site.dgn");
    const std::string notes = run("import " + place + "plan.dgn out/plan.dwg --overwrite");
    EXPECT_TRUE(tells(notes, "Write-protected drawings of references")) << notes;
    EXPECT_FALSE(fs::exists(folder() + "/" + place + "site.dwg"));
    // No way out under another name either: a second drawing of the site would appear in this
    // list.
    EXPECT_EQ(files("out"), (Names{"plan.dwg", "site.dwg"}));
    expectPicture(L"out\\plan.dwg", {{{0, 0, 0}, {1, 0, 0}}});
  }
  run("import next/plan.dgn out/plan.dwg");  // without leave to replace any, each delivery shows its own
  expectPicture(L"out\\plan.dwg", {{{0, 7, 0}, {1, 7, 0}}});
}

// A partner's design gives way to a drawing that was made of it, also where it is a copy; others stay as they are.
TEST_P(ReferenceFiles, OnlyTheDesignsOfAReferenceGiveWayToIt) {
  save({.lines = {{{0, 1, 0}, {1, 1, 0}}}}, L"site.dgn");
  save({.lines = {}, .attachments = {{.file = "site.dgn"}}}, L"plan.dgn");
  for (const std::string name : {"plan", "site"}) run("import " + name + ".dgn out/" + name + ".dwg");
  for (const std::string name : {"copy", "other"}) {
    fs::create_directory(folder() + "/" + name);
    for (const std::string file : {"/plan.dgn", "/site.dgn"}) fs::copy(folder() + file, folder() + "/" + name + file);
  }
  // This comes after the copying, which would otherwise bring the partner's line back. Now "copy"
  // holds the same site as the import began from, and "other" a different one under that name.
  save({.lines = {{{0, 9, 0}, {1, 9, 0}}}}, L"other\\site.dgn");
  const std::string others = readFile(L"other/site.dgn");
  for (const std::string to : {"copy", "other", "."}) {
    // Counted before the export. In "copy" and "." the exported site takes the place of site.dgn
    // and the count stays; in "other" it has to go beside it and adds one file.
    const Names before = files(to);
    run("export out/plan.dwg " + to + "/plan.dgn --overwrite");
    EXPECT_EQ(files(to).size(), before.size() + (to == "other" ? 1 : 0)) << to;
  }
  EXPECT_TRUE(readFile(L"other/site.dgn") == others);
  EXPECT_TRUE(files("other").contains("site--1.dgn"));
}

// The second of two houses began as a copy of the first, which shows it beside its own floor.
TEST_P(ReferenceFiles, OfHousesInARowStayApart) {
  for (const char* name : {"H1", "H2", "out/H1", "out/H2"}) fs::create_directory(folder() + "/" + name);
  for (const KyString house : {L"H1", L"H2"}) save(kOneLine, house + L"\\floor.dgn");
  // The floor of H2 comes first, 5 above the house's own. Both floors have the same lines and the
  // same file name, so the folder is what tells them apart.
  save({.lines = {}, .attachments = {{.file = "..\\H2\\floor.dgn", .at = {0, 5, 0}}, {.file = "floor.dgn"}}},
       L"H1\\site.dgn");
  for (const std::string name : {"H1/floor", "H2/floor", "H1/site"})
    run("import " + name + ".dgn out/" + name + ".dwg");
  const std::string text = readFile(L"out/H2/floor.dwg"), end = "endPoint 1 0 0";
  ASSERT_NE(text.find(end), text.npos);
  // The floor of H2 is now 3 long, and the export of H1's site has to write it somewhere. In H1
  // the name floor.dgn belongs to the other floor.
  writeFile(L"out/H2/floor.dwg", std::string(text).replace(text.find(end), end.size(), "endPoint 3 0 0"));
  run("export out/H1/site.dwg H1/site.dgn --overwrite" + version());
  run("import H1/floor.dgn back.dwg");
  // A length of 3 here would mean that the changed floor of H2 had replaced the one of H1.
  expectPicture(L"back.dwg", {{{0, 0, 0}, {1, 0, 0}}});
}

// The partner has sent the changed floor alone, and puts it beside his site.
TEST_P(ReferenceFiles, OfADeliveryInPartsGiveWayInACopyOfAll) {
  for (const char* name : {"first", "next", "all"}) fs::create_directory(folder() + "/" + name);
  save(kOneLine, L"first\\floor.dgn");
  save({.lines = {{{0, 7, 0}, {1, 7, 0}}}}, L"next\\floor.dgn");
  save({.lines = {}, .attachments = {{.file = "floor.dgn"}}}, L"first\\site.dgn");
  // The folder is cut off, so "first/floor" and "next/floor" both go to out/floor.dwg. The later
  // one brings the changed floor, which the site then shows.
  for (const std::string name : {"first/floor", "first/site", "next/floor"})
    run("import " + name + ".dgn out/" + name.substr(name.find('/') + 1) + ".dwg");
  // The folder "all" gets the site of the first delivery and the floor of the next one. This pair
  // was never imported together from one folder.
  for (const std::string name : {"first/site.dgn", "next/floor.dgn"})
    fs::copy_file(folder() + "/" + name, folder() + "/all" + name.substr(name.find('/')));
  run("export out/site.dwg all/site.dgn --overwrite" + version());
  // The floor has to be replaced in its place; a floor with a number beside it would show that it
  // was taken for a foreign design.
  EXPECT_EQ(files("all"), (Names{"floor.dgn", "site.dgn"}));
}

// 2 to the power of 12 places, and more ways through nine drawings than could ever be gone.
TEST_P(ReferenceFiles, AreReadOnceHoweverTheyAttachEachOther) {
  const auto attachments = [](int count, const char* stem, int without) {
    std::vector<PlanAttachment> all;
    for (int i = 0; i < count; ++i) {
      if (i != without) all.push_back({.file = stem + std::to_string(i) + ".dgn", .at = {0, double(i), 0}});
    }
    return all;
  };
  // Each of nine designs attaches the eight others, so there is a way back to it from each of
  // them. An import that followed attachments without remembering what it has read would not end.
  for (int i = 0; i < 9; ++i) {
    save({.lines = kOneLine.lines, .attachments = attachments(9, "all", i)},
         (L"all" + std::to_wstring(i) + L".dgn").c_str());
  }
  run("import all0.dgn out/all.dwg");
  // The target all.dwg and one drawing for each of the nine designs, as all0.dgn is also attached
  // by the others.
  EXPECT_EQ(files("out").size(), 10u);
  const std::string notes = run("import all0.dgn bound.dwg --references bind");
  EXPECT_EQ(tells(notes, "left out"), isV8()) << notes;  // version 7 shows only the first of them

  for (int level = 0; level < 12; ++level) {
    const std::string next = "level" + std::to_string(level + 1) + ".dgn";
    // Each level shows the next one twice, the second time 2 to the power of its number further
    // along x. Twelve levels give 4096 places from only thirteen files.
    save({.lines = {}, .attachments = {{.file = next}, {.file = next, .at = {std::exp2(level), 0, 0}}}},
         (L"level" + std::to_wstring(level) + L".dgn").c_str());
  }
  save(kOneLine, L"level12.dgn");
  if (!isV8()) return;
  for (const std::string mode : {"convert", "bind"}) {
    EXPECT_EQ(run("import level0.dgn levels.dwg --references " + mode), "");
    // The offsets 1 + 2 + 4 and so on up to 2048 add up to 4095, and the line of level12.dgn is 1
    // long. So the last one ends at x 4096.
    EXPECT_EQ(visibleLines(open(L"levels.dwg")).size(), 4096u);
    EXPECT_EQ(opened->extmax(), (KyGePoint3d{4096, 0, 0}));
  }
}

// An array inside a block stands twice, once turned.
TEST_P(ReferenceFiles, EveryPlaceOfAnArrayIsAttached) {
  Drawing main;
  const KyDbObjectId part = attach(main, L"part", {{0, 0, 0}, {1, 0, 0}}), group = main.addBlock(L"group", {1, 0, 0});
  const auto addArray = [&](KyDbObjectId owner) {
    auto array = std::make_unique<KyDbMInsertBlock>();
    // The array begins at 1, the base point of the group, so that the group's insertion point
    // falls on its first place.
    array->setBlock(part), array->setPosition({1, 0, 0});
    array->setRows(2), array->setColumns(2);
    array->setRowSpacing(5), array->setColumnSpacing(10);
    main.add(std::move(array), owner);
  };
  addArray({});
  addArray(group);
  auto placed = std::make_unique<KyDbBlockReference>(KyGePoint3d{100, 0, 0}, group);
  placed->setRotation(kQuarter);
  main.add(std::move(placed));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  Lines expected;
  // Two columns 10 apart and two rows 5 apart, in two arrays, make eight lines. The quarter turn
  // takes {x, y} to {-y, x}: for x 10 and y 5 the plain array shows {11, 5} to {12, 5}, the turned
  // one {95, 10} to {95, 11}.
  for (double x : {0, 10}) {
    for (double y : {0, 5}) {
      expected.push_back({{1 + x, y, 0}, {2 + x, y, 0}});
      expected.push_back({{100 - y, x, 0}, {100 - y, x + 1, 0}});
    }
  }
  EXPECT_EQ(exportAndImport("main.dwg"), "");
  expectPicture(L"out\\back.dwg", expected);
  run("export main.dwg out/main.dgn --references bind" + version());
  run("import out/main.dgn out/bound.dwg");
  for (const ShownLine& line : expected)
    EXPECT_TRUE(shows(visibleLines(open(L"out\\bound.dwg")), line.start, line.end));
}

TEST_P(ReferenceFiles, ThatNoLongerShowAreTold) {
  Drawing site, main;
  site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(site, L"deep", {{0, 0, 0}, {1, 0, 0}})));
  // The second reference is hidden, so its loss changes nothing that was seen. The note below
  // therefore counts one, "deep", and does not name "old".
  const KyDbObjectId hidden =
      site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), attach(site, L"old", {{0, 0, 0}, {1, 0, 0}})));
  ASSERT_EQ(Drawing::write<KyDbEntity>(hidden)->setVisibility(Visibility::Invisible), Status::Ok);
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&main.database, path(L"site.dwg"), L"site", block), Status::Ok);
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  for (int i = 0; i < 2; ++i)  // the second time the design of the site is kept
    EXPECT_EQ(tells(run("export main.dwg out/main.dgn" + version()),
                    "site.dwg: References do not show on sheets or within other references in version 7: 1 (deep)"),
              !isV8());
  EXPECT_EQ(run("import out/main.dgn out/bound.dwg --references bind"), "");  // it loses nothing that showed

  // A folder name of 70 letters makes the path of the underlay too long for version 7, which has
  // to be told; version 8 must not complain.
  const std::string far(70, 'f');
  fs::create_directory(folder() + "/" + far);
  Drawing under;
  save(kOneLine, KyString::fromUtf8(far) + L"\\site.dgn");
  addUnderlay(under, path(KyString::fromUtf8(far) + L"\\site.dgn"));
  ASSERT_EQ(under.database.saveAs(path(L"under.dwg")), Status::Ok);
  EXPECT_EQ(tells(run("export under.dwg out/under.dgn" + version()), "path is too long"), !isV8());
}

TEST_P(ReferenceFiles, AnImageIsFoundBesideItsDrawing) {
  loadImageModule();
  fs::create_directory(folder() + "/src");
  writeBitmap(path(L"src\\a.bmp"), 200, 100);
  writeBitmap(path(L"a.bmp"), 10, 10);  // another one, in the folder where the user works
  {
    Drawing drawing;
    // The drawing knows its place before the images come in, as the definition is about to name
    // its file without a folder.
    drawing.database.setFilename(path(L"src\\p.dwg"));
    const KyDbOpened<KyDbRasterImage> image = addImage(drawing, path(L"src\\a.bmp"));
    ASSERT_EQ(image->setClipPolygon(KyDbRasterImage::kPolygon, roundClip(12)), Status::Ok);
    const auto definition = Drawing::write<KyDbRasterImageDef>(image->definition());
    // With the bare name there are two candidates, the image of 200 by 100 beside the drawing and
    // the one of 10 by 10 in the working folder.
    ASSERT_EQ(definition->setSourceFileName(L"a.bmp"), Status::Ok);
    ASSERT_EQ(definition->loadImage(), Status::Ok);
    addImage(drawing, L"lost.bmp");
    ASSERT_EQ(drawing.database.saveAs(path(L"src\\p.dwg")), Status::Ok);
  }
  // The drawing is closed by now, and its text is changed on disk. Without the recorded size the
  // export has to learn it from the image file.
  std::string text = readFile(L"src/p.dwg");  // of a program that recorded no size
  for (const std::string size : {"  width 200\n", "  height 100\n"}) {
    ASSERT_NE(text.find(size), std::string::npos);
    text.erase(text.find(size), size.length());
  }
  writeFile(L"src/p.dwg", text);
  EXPECT_TRUE(tells(run("export src/p.dwg out/p.dgn" + version()), "(lost.bmp)"));
  EXPECT_TRUE(tells(run("import out/p.dgn out/back.dwg"),
                    "Images are missing, as their files were not found or cannot be read: 1"));
  open(L"out\\back.dwg");
  // The lost image comes back too, as a reference to a file that is not there. The width of 200
  // below shows that the other one was found beside its drawing.
  ASSERT_EQ(all<KyDbRasterImage>().size(), 2u);
  EXPECT_TRUE(all<KyDbRasterImage>()[0]->isClipped());
  EXPECT_EQ(all<KyDbRasterImage>()[0]->imageSize().width, 200);
  EXPECT_TRUE(all<KyDbRasterImage>()[0]->displayOption(ImageOption::Show));

  // Without the file the size is unknown again, and the clip cannot be brought back. It counts
  // one, as the lost image had no clip.
  std::filesystem::remove(folder() + "/src/a.bmp");
  EXPECT_TRUE(tells(run("import out/p.dgn out/whole.dwg"),
                    "Clips of images whose files were not found or cannot be read were left out: 1 ("));
}

// Nothing is known of the units of a drawing that is missing.
TEST_P(ReferenceFiles, AMissingDrawingKeepsItsScale) {
  Drawing main;
  const KyDbObjectId part = attach(main, L"part", {{0, 0, 0}, {1, 0, 0}});
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 7, 0}, part));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  // The part goes after main.dwg has been saved, so the reference and its path are there but the
  // units of the part cannot be read.
  fs::remove(folder() + "/part.dwg");
  for (const std::string options : {"", " --sub-units"}) {
    run("export main.dwg out/main.dgn" + version() + options);
    run("import out/main.dgn out/back.dwg" + options);
    open(L"out\\back.dwg");
    const KyDbBlockReference& back = *all<KyDbBlockReference>().at(0);
    // A guess at the units would show here as a factor other than 1, with sub-units as well as
    // without.
    EXPECT_NEAR(back.scaleFactors().x, 1, 1e-6) << options;
    EXPECT_LT(back.position().distanceTo({5, 7, 0}), 1e-3) << options;
  }
}

// Somebody is still copying it there.
TEST_P(ReferenceFiles, AHalfDrawingStaysAttached) {
  Drawing main;
  const KyDbObjectId part = attach(main, L"part", {{0, 0, 0}, {1, 0, 0}});
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 7, 0}, part));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  const std::string whole = readFile(L"part.dwg"), note = "cannot be read: 1 (" + folder() + "/part.dwg).\n";
  // The first half of the text is there, so the file exists but does not read as a drawing. Export
  // and import both have to name it in the same words.
  writeFile(L"part.dwg", whole.substr(0, whole.size() / 2));
  EXPECT_TRUE(tells(run("export main.dwg out/main.dgn" + version()), note));
  EXPECT_TRUE(tells(run("import out/main.dgn out/back.dwg"), note));
  writeFile(L"part.dwg", whole);
  // With the whole file back, the reference shows its line again at {5, 7}, without another export
  // or import. It kept its path, its place and, as the next check says, its block name.
  expectPicture(L"out\\back.dwg", {{{5, 7, 0}, {6, 7, 0}}});
  EXPECT_EQ(kydbPeek<KyDbBlockTableRecord>(all<KyDbBlockReference>().at(0)->block())->name(), L"part");
}

TEST_P(ReferenceFiles, OneInTheNextFolderIsNotTheDesignItself) {
  save({.lines = {{{0, 7, 0}, {1, 7, 0}}}}, L"out\\plan.dgn");
  // The attached design has the same file name as the one that attaches it, and lies one folder
  // further down. Taken for the design itself it would be left out as a circle, and the line at y
  // 7 would be missing.
  save({.lines = kOneLine.lines, .attachments = {{.file = "out\\plan.dgn"}}}, L"plan.dgn");
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  expectPicture(L"plan.dwg", {{{0, 0, 0}, {1, 0, 0}}, {{0, 7, 0}, {1, 7, 0}}});
}

// Whoever calls dgnio in a folder that has files of the same names gets those of the drawing.
TEST_P(ReferenceFiles, OnesOfTheSameNamesInTheWorkingFolderDontCount) {
  save({.lines = {{{0, 7, 0}, {1, 7, 0}}}}, L"out\\site.dgn");
  save({.lines = kOneLine.lines, .attachments = {{.file = "site.dgn"}}}, L"out\\plan.dgn");
  run("import out/plan.dgn out/plan.dwg --references underlay");
  // The target site.dgn bears the name of the underlay's source in out. In the second pass it
  // already lies in the working folder, where a search by bare name would find it first.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(run("export out/plan.dwg site.dgn" + version()), "");

  const auto saveGrid = [&](const KyString& name, double y) {
    Drawing grid;
    grid.add(std::make_unique<KyDbLine>(KyGePoint3d{0, y, 0}, KyGePoint3d{1, y, 0}));
    ASSERT_EQ(grid.database.saveAs(path(name)), Status::Ok);
  };
  // The grid at y 3 lies in the working folder, the one at y 5 beside the beams that attach it.
  saveGrid(L"grid.dwg", 3), saveGrid(L"out\\grid.dwg", 5);
  Drawing beams, main;
  KyDbObjectId block;
  beams.database.setFilename(path(L"out\\beams.dwg"));
  // The path has no folder, so what it means depends on where beams.dwg lies. The grid has to be
  // looked for there, even when main.dwg in the folder above leads to it.
  ASSERT_EQ(attachXref(&beams.database, L"grid.dwg", L"grid", block), Status::Ok);
  beams.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  ASSERT_EQ(beams.database.saveAs(path(L"out\\beams.dwg")), Status::Ok);
  ASSERT_EQ(attachXref(&main.database, path(L"out\\beams.dwg"), L"beams", block), Status::Ok);
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_EQ(run("export main.dwg main.dgn --references bind" + version()), "");
  EXPECT_EQ(run("import main.dgn back.dwg"), "");
  expectPicture(L"back.dwg", {{{0, 5, 0}, {1, 5, 0}}});
}

// All came in one folder, and the survey has the name of the plan.
TEST_P(ReferenceFiles, ADrawingOfThePlansNameShowsBesideIt) {
  Drawing survey;
  survey.add(std::make_unique<KyDbLine>(KyGePoint3d{0, 7, 0}, KyGePoint3d{1, 7, 0}));
  ASSERT_EQ(survey.database.saveAs(path(L"plan.dwg")), Status::Ok);
  // There is no folder "surveys", so the survey has to be found beside the design, under the name
  // that an import of plan.dgn would itself take. The result is therefore called back.dwg.
  save({.lines = kOneLine.lines, .attachments = {{.file = "surveys\\plan.dwg"}}}, L"plan.dgn");
  run("import plan.dgn back.dwg");
  expectPicture(L"back.dwg", {{{0, 0, 0}, {1, 0, 0}}, {{0, 7, 0}, {1, 7, 0}}});
}

// Beside the design lies another file of that name.
TEST_P(ReferenceFiles, AnotherFileOfTheNameIsTold) {
  if (!isV8()) return;
  fs::create_directory(folder() + "/old");
  save(kOneLine, L"site.dgn");
  save({.lines = {{{0, 3, 0}, {1, 3, 0}}}}, L"old\\site.dgn");
  V8Design design;
  std::shared_ptr<DgnAttachment> made;
  // The attachment is made from the design in old, and then its file name is changed to the bare
  // one. Name and recorded path now lead to two different files, and the import has to tell that
  // it took the one beside the plan.
  ASSERT_TRUE(succeeded(
      design.model()->CreateDgnAttachment(made, *DgnDocumentMoniker::CreateFromFileName(path(L"old\\site.dgn")), {})));
  made->attachFileName = L"site.dgn";
  ASSERT_TRUE(succeeded(made->Write()));
  design.save(path(L"plan.dgn"));
  EXPECT_TRUE(tells(run("import plan.dgn plan.dwg"), "not the one in their path: 1"));
}
