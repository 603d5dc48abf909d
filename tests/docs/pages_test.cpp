// The pages for users stay true: their commands run as they stand there, and do what the pages say.
#include <filesystem>
#include <fstream>
#include <set>

#include "data/drawing.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/attached_plans.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"
#include "tests/support/rich_drawing.h"

namespace {

namespace fs = std::filesystem;
using Names = std::set<std::string>;

// What stands between ```kind and ```, one after the other.
std::string blocksOf(const std::string& page, const std::string& kind) {
  std::ifstream file(fs::path(DGNIO_PROJECT) / page);
  std::string line, text;
  for (bool isInside = false; std::getline(file, line);) {
    if (line.starts_with("```")) {
      isInside = line == "```" + kind;
    } else if (isInside) {
      text += line + "\n";
    }
  }
  return text;
}

class Pages : public HostFixture {
 protected:
  // The commands find the programs and sources where they lie in the project.
  Pages() {
    const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path(), bin = folder() + "/build/release/bin";
    fs::create_directories(bin);
    for (const auto& entry : fs::directory_iterator(programs)) fs::create_symlink(entry, bin / entry.path().filename());
    for (const char* room : {"src", "platform"})
      fs::create_symlink(fs::path(DGNIO_PROJECT) / room, folder() + "/" + room);
  }
  ~Pages() override {
    for (const char* name : {"build", "src", "platform"}) fs::remove_all(folder() + "/" + name);
  }

  void run(const std::string& commands) const {
    writeFile(L"commands", "set -e\ng++() { " DGNIO_COMPILER " \"$@\"; }\n" + commands);
    const auto [code, text] = runDgnio(folder(), "commands", "", "bash");
    EXPECT_EQ(code, 0) << commands << text;
  }
  Names files(const std::string& below, const std::string& ending) const {
    Names names;
    for (const auto& entry : fs::directory_iterator(folder() + "/" + below)) {
      if (entry.path().extension() == ending) names.insert(entry.path().stem());
    }
    return names;
  }
};

void saveWithLine(const KyString& path, double length) {
  Drawing drawing;
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{length, 0, 0}));
  ASSERT_EQ(drawing.database.saveAs(path), Status::Ok);
}

}  // namespace

TEST_F(Pages, TheFirstConvertsAPlanAndAFolder) {
  Plan{.lines = {{{0, 0, 0}, {5, 0, 0}}}}.save(path(L"plan.dgn"), false);
  saveWithLine(path(L"other plan.dwg"), 3);
  run(blocksOf("README.md", "sh"));
  EXPECT_EQ(files("", ".dgn"), (Names{"plan", "copy"}));
  EXPECT_EQ(files("dgn", ".dgn"), (Names{"plan", "other plan"}));
}

// Twice, with a change in between.
TEST_F(Pages, AProjectGoesThereAndBack) {
  saveWithLine(path(L"floor.dwg"), 4);
  {
    Drawing site;
    KyDbObjectId floor;
    ASSERT_EQ(attachXref(&site.database, path(L"floor.dwg"), L"floor", floor), Status::Ok);
    site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{10, 0, 0}, floor));
    ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  }
  for (const double length : {4.0, 7.0}) {
    saveWithLine(path(L"floor.dwg"), length);
    run("PATH=$PATH:$PWD/build/release/bin\n" + blocksOf("docs/projects.md", "sh"));
    EXPECT_EQ(files("dgn", ".dgn"), (Names{"floor", "site"}));
    EXPECT_EQ(files("dgn/dwg", ".dwg"), (Names{"floor-Default", "site-Default"}));
    KyDbDatabase site(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(site.readDwgFile(path(L"dgn\\dwg\\site-Default.dwg")), Status::Ok);
    ASSERT_EQ(kydbResolveCurrentXRefs(&site), Status::Ok);
    const std::vector<ShownLine> lines = visibleLines(site);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_NEAR(lines[0].end.x, 10 + length, 1e-6);
  }
}

// In both versions, with line styles and images, for which the module needs its companions.
TEST_F(Pages, TheFirstHostMakesTheSameDrawingsAsDgnio) {
  writeBitmap(path(L"scan.bmp"), 20, 10);
  {
    Drawing drawing;
    fillWithEveryKind(drawing, KyGeMatrix3d());
    addImage(drawing, path(L"scan.bmp")).close();
    ASSERT_EQ(drawing.database.saveAs(path(L"rich.dwg")), Status::Ok);
  }
  writeFile(L"import.cpp", blocksOf("docs/host.md", "cpp"));
  run(blocksOf("docs/host.md", "sh") +
      "$bin/dgnio import $bin/site-plan.dgn expected.dwg\n"
      "cmp site.dwg expected.dwg\n"
      "for version in --v7 --v8; do\n"
      "  $bin/dgnio export rich.dwg rich.dgn $version\n"
      "  $bin/import rich.dgn rich.dwg\n"
      "  $bin/dgnio import rich.dgn expected.dwg\n"
      "  cmp rich.dwg expected.dwg\n"
      "done\n");
}
