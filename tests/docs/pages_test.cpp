// The pages for users stay true: their commands run as they stand there, and do what the pages say.
#include <filesystem>
#include <fstream>
#include <set>

#include "data/drawing.h"
#include "data/v7_design.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/attached_plans.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/table_records.h"

namespace {

namespace fs = std::filesystem;
using Names = std::set<std::string>;

// What stands between ```kind and ```, one after the other, also within lists.
std::string blocksOf(const std::string& page, const std::string& kind) {
  // A fence may stand anywhere in its line, which is how blocks within lists are found. The text
  // after the backticks must equal the kind exactly, so a bare closing fence, or one of another
  // kind, ends the collecting. Lines keep their indentation.
  std::ifstream file(fs::path(DGNIO_PROJECT) / page);
  std::string line, text;
  for (bool isInside = false; std::getline(file, line);) {
    const std::size_t fence = line.find("```");
    if (fence != line.npos) {
      isInside = line.substr(fence) == "```" + kind;
    } else if (isInside) {
      text += line + "\n";
    }
  }
  return text;
}

// Runs the commands of a page by bash in the test's own folder, which is made to look like a built
// project through symbolic links.
class Pages : public HostFixture {
 protected:
  // The commands find the programs and sources where they lie in the project.
  Pages() {
    // The programs are expected beside the running test, wherever the build has put it; the pages
    // look for them in build/release/bin.
    const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path(), bin = folder() + "/build/release/bin";
    fs::create_directories(bin);
    for (const auto& entry : fs::directory_iterator(programs)) fs::create_symlink(entry, bin / entry.path().filename());
    for (const char* room : {"src", "platform"})
      fs::create_symlink(fs::path(DGNIO_PROJECT) / room, folder() + "/" + room);
  }
  // remove_all deletes a symbolic link itself and does not follow it, so the sources and programs
  // of the project stay.
  ~Pages() override {
    for (const char* name : {"build", "src", "platform"}) fs::remove_all(folder() + "/" + name);
  }

  // With set -e the first failing command ends the script and its code fails the test. The
  // function g++ sends the compiler calls of the pages to the compiler that the build names;
  // "command" skips shell functions, so it cannot call itself when that compiler is also named
  // g++.
  void run(const std::string& commands) const {
    writeFile(L"commands", "set -e\ng++() { command " DGNIO_COMPILER " \"$@\"; }\n" + commands);
    const auto [code, text] = runDgnio(folder(), "commands", "", "bash");
    EXPECT_EQ(code, 0) << commands << text;
  }
  // Gives names without their endings, from this folder alone and not from those below it. The
  // ending is compared with its case, so PLOT.DGN does not count as ".dgn".
  Names files(const std::string& below, const std::string& ending) const {
    Names names;
    for (const auto& entry : fs::directory_iterator(folder() + "/" + below)) {
      if (entry.path().extension() == ending) names.insert(entry.path().stem());
    }
    return names;
  }
};

// Writes a drawing with a single line from the origin along x, in place of any earlier one. The
// ASSERT leaves only this helper; the test that called it goes on.
void saveWithLine(const KyString& path, double length) {
  Drawing drawing;
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{length, 0, 0}));
  ASSERT_EQ(drawing.database.saveAs(path), Status::Ok);
}

}  // namespace

TEST_F(Pages, TheFirstConvertsAPlanAndAFolder) {
  Plan{.lines = {{{0, 0, 0}, {5, 0, 0}}}}.save(path(L"plan.dgn"), false);
  // The blank in the name makes commands fail that don't quote their paths.
  saveWithLine(path(L"other plan.dwg"), 3);
  run(blocksOf("README.md", "sh"));
  EXPECT_EQ(files("", ".dgn"), (Names{"plan", "copy"}));
  EXPECT_EQ(files("exported", ".dgn"), (Names{"plan", "other plan"}));
}

// Twice, with a change in between.
TEST_F(Pages, ProjectsAndArchivesAttachTheDrawingsThatTheyBecome) {
  for (const char* name : {"base", "plans"}) fs::create_directories(folder() + "/archive/" + name);
  Plan{.lines = {{{0, 0, 0}, {5, 0, 0}}}}.save(path(L"archive\\base\\map.dgn"), false);
  // The attachment is named relative to the folder of PLOT.DGN and has to lead to the converted
  // map afterwards.
  Plan{.lines = {}, .attachments = {{.file = "..\\base\\map.dgn"}}}.save(path(L"archive\\plans\\PLOT.DGN"), false);
  saveWithLine(path(L"yard.dwg"), 4);
  {
    Drawing site;
    KyDbObjectId yard;
    ASSERT_EQ(attachXref(&site.database, path(L"yard.dwg"), L"yard", yard), Status::Ok);
    // The yard lies 10 along x, so its line shows from 10 to 10 plus its length.
    site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{10, 0, 0}, yard));
    ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  }
  // The second round finds the results of the first already there and must bring the new length
  // through: the line ends at 14, then at 17.
  for (const double length : {4.0, 7.0}) {
    saveWithLine(path(L"yard.dwg"), length);
    run("PATH=$PATH:$PWD/build/release/bin\n" + blocksOf("docs/projects.md", "sh"));
    EXPECT_EQ(files("exported", ".dgn"), (Names{"site", "yard"}));
    EXPECT_EQ(files("imported", ".dwg"), (Names{"site", "yard"}));
    KyDbDatabase site(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(site.readDwgFile(path(L"imported\\site.dwg")), Status::Ok);
    // Without this the reference to the yard stays unresolved and its line would not be among the
    // visible ones.
    ASSERT_EQ(kydbResolveCurrentXRefs(&site), Status::Ok);
    const std::vector<ShownLine> lines = visibleLines(site);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_NEAR(lines[0].end.x, 10 + length, 1e-6);
  }
  EXPECT_EQ(files("drawings/plans", ".dwg"), (Names{"PLOT"}));
  // The raw string holds two backslashes, as the text of the drawing doubles them. The ending
  // shows that the attachment names the converted drawing and no longer the design.
  EXPECT_NE(readFile(L"drawings/plans/PLOT.dwg").find(R"(base\\map.dwg")"), std::string::npos);
}

TEST_F(Pages, TheSettingsCountInMillimetresAndNameALayer) {
  fs::create_directories(folder() + "/.config/dgnio");
  writeFile(L".config/dgnio/DgnSetups.ini", blocksOf("docs/settings.md", "ini"));
  V7Design design;
  // The design stores the name with one byte for each character, so the umlaut is 0xE4; drawing
  // and printed text must have it as U+00E4.
  design.add(v7words::levelNames({{5, "W\xE4nde"}}));
  // The 3000000 units must become 3000 in the drawing, which counts in millimetres, and 3 metres
  // after the export.
  design.add(v7words::line({.level = 5}, {0, 0, 0}, {3000000, 0, 0})).save(path(L"plan.dgn"));
  run("PATH=$PATH:$PWD/build/release/bin\n"
      "dgnio import plan.dgn plan.dwg --mapping Office\n"
      "dgnio export plan.dwg copy.dgn --mapping Office\n"
      "dgnio info copy.dgn > copy\n");
  const std::string drawing = readFile(L"plan.dwg"), copy = readFile(L"copy");
  EXPECT_NE(drawing.find("\"A-W\u00E4nde\""), std::string::npos);
  EXPECT_NE(drawing.find("  endPoint 3000 0 0\n"), std::string::npos);
  EXPECT_NE(copy.find("level W\u00E4nde\n"), std::string::npos) << copy;
  EXPECT_NE(copy.find("to 3 0 0 metres"), std::string::npos) << copy;

  // And another mapping keeps line weights.
  Drawing pens;
  for (const std::int16_t weight : {-3, 18, 25, 35, 50})  // the first is the default
    (void)Drawing::write<KyDbLine>(pens.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0})))
        ->setLineWeight(weight);
  ASSERT_EQ(pens.database.saveAs(path(L"pens.dwg")), Status::Ok);
  // The import writes over pens.dwg, so the weights read below have made the whole trip.
  run("PATH=$PATH:$PWD/build/release/bin\n"
      "dgnio export pens.dwg pens.dgn --mapping Pens\n"
      "dgnio import pens.dgn pens.dwg --mapping Pens\n");
  // The line break at the end keeps a weight from matching the start of a longer number.
  for (const char* weight : {"-3", "18", "25", "35", "50"})
    EXPECT_NE(readFile(L"pens.dwg").find(std::string("  lineWeight ") + weight + "\n"), std::string::npos) << weight;
}

// In both versions, with line styles and images, for which the module needs its companions, and with a reference.
TEST_F(Pages, TheFirstHostMakesTheSameDrawingsAsDgnio) {
  writeBitmap(path(L"scan.bmp"), 20, 10);
  {
    Drawing drawing;
    fillWithEveryKind(drawing, KyGeMatrix3d());
    addImage(drawing, path(L"scan.bmp")).close();
    const KyDbObjectId dashed = addLinetype(drawing, L"DASHED", {0.5, -0.25});
    const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{5, 0, 0}));
    ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLinetype(dashed), Status::Ok);
    ASSERT_EQ(drawing.database.saveAs(path(L"rich.dwg")), Status::Ok);
  }
  fs::create_directories(folder() + "/designs");
  Plan{.lines = {{{0, 0, 0}, {5, 0, 0}}}}.save(path(L"designs\\map.dgn"), false);
  Plan{.lines = {}, .attachments = {{.file = "map.dgn"}}}.save(path(L"designs\\plot.dgn"), false);
  // The program under test is the one printed on the page: its source is saved here and built by
  // the page's shell block, which must also set $bin and leave site.dwg behind for the lines that
  // follow.
  writeFile(L"import.cpp", blocksOf("docs/host.md", "cpp"));
  // expectSame puts the host's drawing aside, lets dgnio write another from the same design, and
  // compares the two byte by byte. A difference makes cmp fail and so ends the script.
  run(blocksOf("docs/host.md", "sh") +
      "expectSame() {\n"  // under one name, as drawings tell of their source by the way there
      "  mv $2 own.dwg\n"
      "  $bin/dgnio import $1 $2\n"
      "  cmp $2 own.dwg\n"
      "}\n"
      "expectSame $bin/site-plan.dgn site.dwg\n"
      "$bin/import designs/plot.dgn plot.dwg\n"
      "expectSame designs/plot.dgn plot.dwg\n"
      "for version in --v7 --v8; do\n"
      "  $bin/dgnio export rich.dwg rich.dgn $version\n"
      "  $bin/import rich.dgn back.dwg\n"
      "  expectSame rich.dgn back.dwg\n"
      "done\n");
}
