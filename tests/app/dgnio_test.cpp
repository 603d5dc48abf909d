// The program at the command line: what it prints, its exit code, and that it leaves a target alone when it fails.
#include <sys/wait.h>

#include <cstdio>

#include "tests/support/host_fixture.h"
#include "tests/support/v7_design.h"

namespace {

class Dgnio : public HostFixture {
 protected:
  Dgnio() { V7Design().add(v7words::line({}, {0, 0, 0}, {1000000, 0, 0})).save(path(L"plan.dgn")); }

  // Exit code and everything printed; names of files are those in the test's folder.
  std::pair<int, std::string> run(const std::string& arguments) const {
    const std::string command = "cd " + folder() + " && HOME=" + folder() + " " DGNIO_PROGRAM " " + arguments + " 2>&1";
    std::FILE* output = ::popen(command.c_str(), "r");
    std::string text;
    for (int character; (character = std::fgetc(output)) != EOF;) text += static_cast<char>(character);
    return {WEXITSTATUS(::pclose(output)), text};
  }
};

}  // namespace

TEST_F(Dgnio, TakesADesignToADrawingAndBack) {
  EXPECT_EQ(run("import plan.dgn plan.dwg"), std::pair(0, std::string()));
  EXPECT_NE(readFile(L"plan.dwg").find("  endPoint 1 0 0\n"), std::string::npos);
  EXPECT_EQ(run("export plan.dwg copy.dgn"), std::pair(0, std::string()));
  const auto [code, text] = run("info copy.dgn");
  EXPECT_EQ(code, 0);
  EXPECT_NE(text.find("master unit 1 m, metres"), std::string::npos) << text;
  EXPECT_EQ(run("scan copy.dgn").second.find("elements to convert: yes"), 0u);
}

TEST_F(Dgnio, SaysInOneLineWhatIsWrong) {
  writeFile(L"picture.png", std::string(4000, 'p'));
  writeFile(L"empty.dgn", "");
  writeFile(L"old.dwg", "kept");
  const std::pair<const char*, const char*> kCases[] = {
      {"import none.dgn old.dwg", "none.dgn: there is no such file (status 72)"},
      {"import picture.png old.dwg", "picture.png: it is no design file, or a damaged one (status -2)"},
      {"import . old.dwg", ".: it is a folder (status 72)"},
      {"import empty.dgn old.dwg", "empty.dgn: it is empty (status 72)"},
      {"import plan.dgn old.dwg --model Cellar", "plan.dgn: there is no model Cellar"},
      {"import plan.dgn old.dwg --set DGNIMPORTMAX=1",
       "plan.dgn: the limit of elements (DGNIMPORTMAX) was reached (status 180)"},
      {"import plan.dgn none/new.dwg", "none/new.dwg: its folder does not exist (status 1012)"},
      {"export old.dwg plan.dgn", "old.dwg: it is no drawing (status 1013)"}};
  const std::string design = readFile(L"plan.dgn");
  for (const auto& [arguments, message] : kCases) {
    EXPECT_EQ(run(arguments), std::pair(1, "dgnio: " + std::string(message) + "\n")) << arguments;
  }
  EXPECT_EQ(readFile(L"old.dwg"), "kept");
  EXPECT_EQ(readFile(L"plan.dgn"), design);
  EXPECT_EQ(run("import plan.dgn").first, 2);
}
