// The program at the command line: what it prints, its exit code, and that it leaves a target alone when it fails.
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>
#include <set>

#include "api/dgnio.h"
#include "data/drawing.h"
#include "data/v7_design.h"
#include "data/v8_design.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_parts.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_underlay.h"
#include "platform/system/storage.h"
#include "tests/support/attached_plans.h"
#include "tests/support/dgnio_program.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"
#include "tests/support/picture.h"
#include "tests/support/table_records.h"

namespace {

// Runs the built program through the shell in the folder of the test and compares exit codes,
// messages and files with what is expected. Sources are made there first, by the library or by an
// earlier command; then the result is searched as text, asked about with info or scan, or read
// into a new database. Most tests start from the plan.dgn that the constructor leaves, and some
// remove or replace it. Within a test the order counts, since a target that is already there
// influences the version, the resolution and the notes of the next run.
class Dgnio : public HostFixture {
 protected:
  // The line is 1000000 steps long, which is 1 metre in this design: it arrives as 1 in master
  // units and as 1000 with --sub-units.
  Dgnio() { V7Design().add(v7words::line({}, {0, 0, 0}, {1000000, 0, 0})).save(path(L"plan.dgn")); }

  // Exit code and everything printed; names of files are those in the test's folder.
  std::pair<int, std::string> run(const std::string& arguments) const { return runDgnio(folder(), arguments); }
};

}  // namespace

TEST_F(Dgnio, TakesADesignToADrawingAndBack) {
  EXPECT_EQ(run("import plan.dgn plan.dwg"), std::pair(0, std::string()));
  // Saved drawings list their fields as text, so a value can be searched for. The blanks before it
  // and the line end after it keep longer numbers from matching.
  EXPECT_NE(readFile(L"plan.dwg").find("  endPoint 1 0 0\n"), std::string::npos);
  EXPECT_EQ(run("export plan.dwg copy.dgn"), std::pair(0, std::string()));
  const auto [code, text] = run("info copy.dgn");
  EXPECT_EQ(code, 0);
  EXPECT_NE(text.find("master unit 1 m, metres"), std::string::npos) << text;
  EXPECT_NE(text.find("sub unit 0.001 m"), std::string::npos) << text;
  // The position has to be 0: the answer must be the very first thing that scan prints.
  EXPECT_EQ(run("scan copy.dgn").second.find("elements to convert: yes"), 0u);
}

TEST_F(Dgnio, ReadsAndWritesVersion7LettersInTheUsersCodePage) {
  std::filesystem::remove(folder() + "/plan.dgn");  // it has another resolution, which would be told
  struct Case {
    const char* locale;
    const wchar_t* text;
    std::string bytes;
  };
  // Literals are split where a hexadecimal escape is followed by a letter such as d or e, which
  // would otherwise be read as one more digit of it.
  for (const Case& c : {Case{"pl_PL.UTF-8", L"\u0141\u00F3d\u017A",
                             "\xA3\xF3"
                             "d\x9F"},
                        {"ru_RU.UTF-8", L"\u041F\u043B\u0430\u043D", "\xCF\xEB\xE0\xED"},
                        {"el_GR", L"\u03A3\u03C7\u03AD\u03B4\u03B9\u03BF", "\xD3\xF7\xDD\xE4\xE9\xEF"},
                        {"ja_JP.UTF-8", L"\u5E73\u9762", "\x95\xBD\x96\xCA"},
                        {"de_DE.CP850", L"T\u00FCr", "T\x81r"},
                        {"C", L"Gr\u00F6\u00DFe",
                         "Gr\xF6\xDF"
                         "e"}}) {
    // The locale stands before the command and picks the code page: Polish gives A3 for U+0141, as
    // Windows-1250 does. A page named in the locale wins over the language, so CP850 gives 81 for
    // U+00FC. Plain C gets Western letters.
    const std::string variables = "LC_ALL=" + std::string(c.locale) + " ";
    Drawing plan;
    plan.add(std::make_unique<KyDbText>(KyGePoint3d(), c.text));
    ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    EXPECT_EQ(runDgnio(folder(), "export plan.dwg plan.dgn --v7", variables), std::pair(0, std::string())) << c.locale;
    EXPECT_NE(readFile(L"plan.dgn").find(c.bytes), std::string::npos) << c.locale;
    EXPECT_EQ(runDgnio(folder(), "import plan.dgn back.dwg", variables), std::pair(0, std::string())) << c.locale;
    // The import runs under the same locale, as version 7 bytes can only be read with the page
    // they were written in. The drawing holds the text as UTF-8.
    EXPECT_NE(readFile(L"back.dwg").find(KyString(c.text).toUtf8()), std::string::npos) << c.locale;
  }
}

TEST_F(Dgnio, NeverReplacesWhatItReads) {
  namespace fs = std::filesystem;
  V7Design(false).save(path(L"seed.dgn"));
  ASSERT_EQ(run("import plan.dgn plan.dwg").first, 0);
  // A second name for the same file. Comparing paths, even resolved ones, would not find that
  // plan.dgn and same.dgn are one.
  fs::create_hard_link(folder() + "/plan.dgn", folder() + "/same.dgn");
  Drawing showing;
  auto underlay = std::make_unique<KyDbDgnDefinition>();
  underlay->setSourceFileName(L"plan.dgn");
  // A drawing that shows plan.dgn as an underlay reads that design too, so exporting it onto
  // plan.dgn has to be refused like a conversion onto its own source.
  const auto named = Drawing::write<KyDbDictionary>(showing.database.namedObjectsId());
  const auto underlays = named->setAt(L"DGN_UNDERLAYS", std::make_unique<KyDbDictionary>());
  underlays->setAt(L"plan", std::move(underlay));
  ASSERT_EQ(showing.database.saveAs(path(L"showing.dwg")), Status::Ok);
  Drawing attaching;
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&attaching.database, path(L"plan.dwg"), L"plan", block), Status::Ok);
  ASSERT_EQ(attaching.database.saveAs(path(L"attaching.dwg")), Status::Ok);
  fs::create_directory(folder() + "/house");
  Drawing house, room;
  ASSERT_EQ(KyDbDatabase().saveAs(path(L"house\\desk.dwg")), Status::Ok);
  // The room gets its name before the overlay is added, since desk.dwg is given without a folder
  // and lies beside the room, not beside the house.
  room.database.setFilename(path(L"house\\room.dwg"));
  ASSERT_EQ(overlayXref(&room.database, L"desk.dwg", L"desk", block), Status::Ok);
  ASSERT_EQ(room.database.saveAs(path(L"house\\room.dwg")), Status::Ok);
  // The desk is now two steps away from house.dwg, and by an overlay at that. It still counts as
  // read, which the last of the commands checks.
  ASSERT_EQ(attachXref(&house.database, path(L"house\\room.dwg"), L"room", block), Status::Ok);
  ASSERT_EQ(house.database.saveAs(path(L"house.dwg")), Status::Ok);

  // Names and contents together: a file that was changed, removed or added makes the two maps
  // differ.
  const auto files = [&] {
    std::map<std::string, std::string> contents;
    for (const auto& file : fs::directory_iterator(folder()))
      contents[file.path().filename()] = readFile(KyString::fromUtf8(file.path().filename().string()));
    return contents;
  };
  const auto before = files();
  // Goes up and comes back into the same folder, so the text of the path differs while the file is
  // the same.
  const std::string roundabout = "../" + fs::path(folder()).filename().string() + "/plan.dgn";
  const std::vector<std::string> commands = {
      "import plan.dgn plan.dgn",         "import plan.dgn same.dgn",      "import plan.dgn " + roundabout,
      "export plan.dwg plan.dwg",         "export plan.dwg plan.dwg --v8", "export plan.dwg seed.dgn --seed seed.dgn",
      "export showing.dwg plan.dgn --v8", "export attaching.dwg plan.dwg", "export house.dwg house/desk.dwg"};
  for (const std::string& command : commands) {
    const auto [code, text] = run(command);
    EXPECT_EQ(code, 1) << command;
    // This message goes before the others. Exporting plan.dwg onto itself could also be refused
    // for the ending of the target, as new.dwg is further down, but the reason told is the one
    // that matters more.
    EXPECT_NE(text.find("the conversion reads this file and must not replace it"), std::string::npos) << text;
  }
  EXPECT_EQ(files(), before);
}

// A shell makes two names of "*.dwg" where two drawings lie.
TEST_F(Dgnio, ReplacesNoFileOfAnotherKind) {
  for (const wchar_t* name : {L"a.dwg", L"b.dwg"}) ASSERT_EQ(Drawing().database.saveAs(path(name)), Status::Ok);
  // Leaves one design of each version, a.dgn of version 7 and b.dgn of version 8, so that both
  // kinds are tried as sources and as targets.
  for (const char* command : {"export a.dwg a.dgn", "export b.dwg b.dgn --v8"}) ASSERT_EQ(run(command).first, 0);
  writeFile(L"plan.pdf", "%PDF-1.4");
  for (const char* command : {"export a.dwg b.dwg", "export a.dwg plan.pdf", "import a.dgn b.dgn", "import b.dgn a.dgn",
                              "import b.dgn plan.pdf"}) {
    // The target is the last word of each command, behind the last blank.
    const std::string target = std::string(command).substr(std::string(command).rfind(' ') + 1);
    const auto before = readFile(KyString::fromUtf8(target));
    const auto [code, text] = run(command);
    EXPECT_EQ(code, 1) << command;
    EXPECT_TRUE(text.starts_with("dgnio: " + target + ": this file is there and would be lost")) << text;
    EXPECT_EQ(readFile(KyString::fromUtf8(target)), before) << command;
  }
  // An empty file holds nothing that could be lost, so it may be replaced whatever its name is.
  // Scripts make such files to reserve a name.
  writeFile(L"made-by-mktemp", "");
  // C.DGN and new.tmp are each written twice: the first run makes the file, the second has to
  // recognise it as one of the right kind, by its content where the ending says nothing.
  for (const char* command : {"export a.dwg made-by-mktemp", "export a.dwg made-by-mktemp --v8", "export a.dwg C.DGN",
                              "export a.dwg C.DGN", "import b.dgn new.tmp", "import a.dgn new.tmp"})
    EXPECT_EQ(run(command).first, 0) << command;
}

TEST_F(Dgnio, FollowsALinkBeforeItGoesUp) {
  namespace fs = std::filesystem;
  // The link leads to far/deep, so link/../plan is far/plan for the system. Shortening the path as
  // text would give plan, which is the source itself.
  fs::create_directories(folder() + "/far/deep");
  fs::create_directory_symlink("far/deep", folder() + "/link");
  // Without an ending the source has the very name that a wrongly shortened target would have, so
  // the mistake could not go unnoticed.
  fs::rename(folder() + "/plan.dgn", folder() + "/plan");
  const std::string source = readFile(L"plan");
  EXPECT_EQ(run("import plan link/../plan").first, 0);
  EXPECT_EQ(readFile(L"plan"), source);
  EXPECT_TRUE(fs::exists(folder() + "/far/plan"));
}

TEST_F(Dgnio, KeepsTheOldFileOfALayoutUnlessToldOtherwise) {
  Drawing drawing;
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layout, sheet, &drawing.database), Status::Ok);
  ASSERT_EQ(kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297), Status::Ok);
  // The sheet needs something on it, so that the export has a reason to write a design for it
  // beside out.dgn.
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), sheet);
  ASSERT_EQ(drawing.database.saveAs(path(L"drawing.dwg")), Status::Ok);
  writeFile(L"out - A3.dgn", "old");
  // The sheet goes to a file named after the target and the layout. One that is already there is
  // kept, and that is a note, not a failure: the exit code stays 0 and the model is exported.
  EXPECT_EQ(run("export drawing.dwg out.dgn"),
            std::pair(0, "drawing.dwg: " + folder() +
                             "/out - A3.dgn was kept as it was; --overwrite replaces it and any changes in it.\n"));
  EXPECT_EQ(readFile(L"out - A3.dgn"), "old");
  EXPECT_EQ(run("export drawing.dwg out.dgn --overwrite"), std::pair(0, std::string()));
  EXPECT_NE(readFile(L"out - A3.dgn"), "old");
}

TEST_F(Dgnio, WritesNothingBesidesItsTarget) {
  namespace fs = std::filesystem;
  // The support files lie beside the running test program, and the program under test reads them
  // too. They are watched as well, in case it writes caches or settings there.
  const fs::path program = fs::read_symlink("/proc/self/exe").parent_path();
  const auto listing = [&] {
    std::set<std::string> names;
    for (const fs::path& place : {program / "support", fs::path(folder())})
      for (const auto& file : fs::recursive_directory_iterator(place)) names.insert(file.path());
    return names;
  };
  V8Design design;
  design.addLevel(1, L"Walls");
  design.save(path(L"new.dgn"));
  fs::create_directory(folder() + "/tmp");
  // Listed after tmp has been made, so the folder itself is expected but anything left within it
  // is not. Only the two targets of the commands are added.
  std::set<std::string> expected = listing();
  expected.insert({folder() + "/new.dwg", folder() + "/back.dgn"});
  const std::string place = "TMPDIR=" + folder() + "/tmp ";
  for (const char* command : {"info new.dgn", "scan new.dgn", "import new.dgn new.dwg", "export new.dwg back.dgn --v8"})
    EXPECT_EQ(runDgnio(folder(), command, place).first, 0) << command;
  EXPECT_EQ(listing(), expected);
  // Even info, which writes no target, needs a folder for temporary files and says so in one line
  // when it can't make one.
  EXPECT_EQ(runDgnio(folder(), "info new.dgn", "TMPDIR=/nowhere "),
            std::pair(1, std::string("dgnio: /nowhere: no folder for temporary files can be made there\n")));
}

TEST_F(Dgnio, TakesBackWhatItHasBegunWhenItIsStopped) {
  namespace fs = std::filesystem;
  Drawing large;
  // So many lines make the export last long enough to be interrupted at several points.
  for (int i = 0; i < 20'000; ++i) large.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1.0 + i, 0, 0}));
  ASSERT_EQ(large.database.saveAs(path(L"large.dwg")), Status::Ok);
  fs::create_directory(folder() + "/tmp");
  // The exit code of timeout when the time ran out. Any other code means that the program ended by
  // itself.
  constexpr int kStoppedByTimeout = 124;
  int stopped = 0;
  for (const std::string version : {" --v7", " --v8"}) {
    const std::string command = "export large.dwg out.dgn" + version;
    const auto start = std::chrono::steady_clock::now();
    ASSERT_EQ(run(command), std::pair(0, std::string()));
    // The first run goes to its end and is measured. The stops are parts of that time: if it took
    // 0.5 s, they come after 0.15, 0.3 and 0.45 s, whatever the speed of the machine.
    const std::chrono::duration<double> whole = std::chrono::steady_clock::now() - start;
    for (const double part : {0.3, 0.6, 0.9}) {
      writeFile(L"out.dgn", "old");
      const std::string seconds = std::to_string(part * whole.count());
      const auto [code, text] =
          runDgnio(folder(), command, "TMPDIR=" + folder() + "/tmp timeout -s INT " + seconds + " ");
      if (code != kStoppedByTimeout) continue;  // it was quicker
      ++stopped;
      EXPECT_EQ(text, "");
      std::set<std::string> names;
      for (const auto& entry : fs::recursive_directory_iterator(folder())) names.insert(entry.path().filename());
      // The walk goes into tmp as well, so a temporary file left there or beside the target would
      // appear among the names.
      EXPECT_EQ(names, (std::set<std::string>{"large.dwg", "out.dgn", "plan.dgn", "tmp"})) << seconds << version;
    }
  }
  // At least one of the six runs has to have been caught in the middle, or the loop has checked
  // nothing.
  EXPECT_GT(stopped, 0);
}

// The next run would keep it, although the design may have changed by then.
TEST_F(Dgnio, LeavesNoDrawingOfAReferenceWhenItIsStopped) {
  // Starts the program in the background and waits in a loop until plan.dwg appears or the program
  // has ended; kill -0 only asks whether it runs. Then it ends it and returns its exit code
  // through wait. The dash after the script becomes $0, so that the program and its arguments are
  // what "$@" holds.
  const std::string stopAfterReference =
      "sh -c '\"$@\" & run=$!; while [ ! -e plan.dwg ] && kill -0 $run; do :; done; kill $run; wait $run' - ";
  // A shell reports a process ended by a signal as 128 plus the number of the signal, and 15 is
  // SIGTERM: 143.
  constexpr int kTerminated = 128 + 15;
  for (const bool isV8 : {false, true}) {
    // The reference is a single line and the site has 60000, so the import still has work to do
    // when the drawing of the reference appears.
    Plan site{.lines = std::vector<PlanLine>(60'000, {{0, 0, 0}, {1, 0, 0}}), .attachments = {{.file = "plan.dgn"}}};
    site.save(path(L"site.dgn"), isV8);
    writeFile(L"site.dwg", "old");
    EXPECT_EQ(runDgnio(folder(), "import site.dgn site.dwg", stopAfterReference).first, kTerminated);
    EXPECT_EQ(readFile(L"site.dwg"), "old");
    EXPECT_FALSE(std::filesystem::exists(folder() + "/plan.dwg"));
  }
}

TEST_F(Dgnio, WritesWhereALinkLeadsAlsoWhenNoFileIsThereYet) {
  namespace fs = std::filesystem;
  ASSERT_EQ(run("import plan.dgn plan.dwg"), std::pair(0, std::string()));
  fs::create_directory(folder() + "/real");
  for (const std::string version : {"v7", "v8"}) {
    // The link points to a file that does not exist yet; only its folder does. The path has to be
    // followed all the same, and the link must not be replaced by a file.
    fs::create_symlink("real/" + version + ".dgn", folder() + "/" + version + ".dgn");
    EXPECT_EQ(run("export plan.dwg " + version + ".dgn --" + version), std::pair(0, std::string()));
    EXPECT_TRUE(fs::is_symlink(folder() + "/" + version + ".dgn"));
    EXPECT_EQ(run("scan real/" + version + ".dgn").second.find("elements to convert: yes"), 0u) << version;
  }
}

TEST_F(Dgnio, AFailingWriteDoesNotEndTheProgram) {
  std::filesystem::create_directory(folder() + "/tmp");
  const std::string temporary = "TMPDIR=" + folder() + "/tmp ";
  ASSERT_EQ(run("import plan.dgn plan.dwg").first, 0);
  // The shell limits the size of files to 4 blocks, less than the design needs. Writing past the
  // limit also raises SIGXFSZ, which ends a process that does not ignore it, so getting this
  // message shows that the signal was dealt with.
  EXPECT_EQ(runDgnio(folder(), "export plan.dwg large.dgn --v8", temporary + "sh -c 'ulimit -f 4; \"$@\"' - "),
            std::pair(1, std::string("dgnio: large.dgn: it could not be written to the end: File too large (status "
                                     "1012)\n")));
  Drawing house;  // the note on its unit goes to a reader who has left
  ASSERT_EQ(house.database.setInsunits(2), Status::Ok);
  ASSERT_EQ(house.database.saveAs(path(L"house.dwg")), Status::Ok);
  // The reader of the pipe leaves at once, and the short sleep lets it do so before the program
  // prints. The exit code goes to a file, as the pipeline itself returns that of the reader.
  // Writing to a closed pipe raises SIGPIPE, which must not end the program.
  const std::string withoutReader = "sh -c '(sleep 0.1; \"$@\" 2>&1; echo $? >code) | :' - ";
  for (const char* command : {"info plan.dgn", "export house.dwg house.dgn"}) {
    (void)runDgnio(folder(), command, temporary + withoutReader);
    EXPECT_EQ(readFile(L"code"), "0\n") << command;
  }
  // Holds for both parts: neither the write that failed nor the runs without a reader may leave
  // temporary files.
  EXPECT_TRUE(std::filesystem::is_empty(folder() + "/tmp"));
}

TEST_F(Dgnio, SaysInOneLineWhatIsWrong) {
  writeFile(L"picture.png", std::string(4000, 'p'));
  writeFile(L"picture.dwg", std::string(4000, '\0'));
  writeFile(L"empty.dgn", "");
  writeFile(L"old.dwg", "kept");
  // A storage with nothing in it: the container of version 8 files without the content of a
  // design, as a file of another program would look to the reader.
  ASSERT_TRUE(IStorage::create()->save(path(L"other.dgn")));
  ASSERT_EQ(run("import plan.dgn fine.dwg").first, 0);
  // 256 letters and the ending make 260, more than the 255 bytes that common Linux file systems
  // allow for a name.
  const std::string longName = std::string(256, 'n') + ".dgn",
                    tooLong = ": it could not be written to the end: File name too long (status 1012)";
  // Arguments and the message that follows "dgnio: ". The number in brackets is the status of the
  // library; what the program finds out by itself, such as a missing model or mapping setup, comes
  // without one.
  const std::pair<std::string, std::string> cases[] = {
      {"import none.dgn old.dwg", "none.dgn: there is no such file (status 72)"},
      {"import picture.png old.dwg", "picture.png: it is no design file, or a damaged one (status -2)"},
      {"import fine.dwg new.dgn", "fine.dwg: it is a drawing, which dgnio export turns into a design (status -2)"},
      {"scan fine.dwg", "fine.dwg: it is a drawing, which dgnio export turns into a design (status -2)"},
      {"import other.dgn old.dwg",
       "other.dgn: it is a version 8 file of another program, which cannot be read; ask for one of version 7 (status "
       "-6)"},
      {"export fine.dwg other.dgn",
       "other.dgn: this version 8 design is damaged or of another program, and would be lost; name another target, or "
       "say --overwrite (status 1012)"},
      {"export fine.dwg new.dwg", "new.dwg: name a target that ends with .dgn (status 1012)"},
      {"import plan.dgn new.DGN", "new.DGN: name a target that ends with .dwg (status 1012)"},
      {"import plan.dgn old.dwg --mapping Mine", "--mapping Mine: the settings file has no such mapping setup"},
      {"import plan.dgn picture.dwg --overwrite",
       "picture.dwg: this drawing of another program would be lost; name another target (status 1012)"},
      {"import . old.dwg", ".: it is a folder (status 72)"},
      {"import empty.dgn old.dwg", "empty.dgn: it is empty (status 72)"},
      {"import plan.dgn old.dwg --model Cellar", "plan.dgn: there is no model Cellar"},
      {"import plan.dgn old.dwg --set DGNIMPORTMAX=1",
       "plan.dgn: the limit of elements (DGNIMPORTMAX) was reached (status 180)"},
      {"import plan.dgn none/new.dwg", "none/new.dwg: its folder does not exist (status 1012)"},
      {"import plan.dgn Plan.DGN", "Plan.DGN: a file of this name in other letter case is there (status 1012)"},
      {"import plan.dgn old.dwg --set DGNMAPPINGPATH=none",
       folder() + "/none: no settings file (DgnSetups.ini) lies there"},
      {"import /dev/null old.dwg", "/dev/null: it is no file (status 72)"},
      {"export picture.dwg plan.dgn",
       "picture.dwg: it is a file of another program, which cannot be read (status 1013)"},
      {"export plan.dgn new.dgn", "plan.dgn: it is a design, which dgnio import turns into a drawing (status 1013)"},
      {"export fine.dwg " + longName, longName + tooLong},
      {"export fine.dwg --v8 " + longName, longName + tooLong},
      {"export old.dwg plan.dgn", "old.dwg: it is no drawing (status 1013)"}};
  const std::string design = readFile(L"plan.dgn");
  for (const auto& [arguments, message] : cases) {
    // The whole output is compared, so one line is all that may be printed, without notes before
    // or after it.
    EXPECT_EQ(run(arguments), std::pair(1, "dgnio: " + message + "\n")) << arguments;
  }
  // It was the target of many of the commands above and the source of the last one, and none may
  // have touched it.
  EXPECT_EQ(readFile(L"old.dwg"), "kept");
  EXPECT_EQ(readFile(L"plan.dgn"), design);
  // Mistakes in the arguments give exit code 2 instead of 1, and the message ends with a pointer
  // to the help. Most are found before any file matters: a.dwg does not exist here.
  const std::pair<const char*, const char*> kWrongUses[] = {
      {"import plan.dgn", "import needs a design and a drawing"},
      {"import plan.dgn ''", "import needs a design and a drawing"},
      {"import plan south.dgn a.dwg",
       "import needs a design and a drawing, not 3 names: it takes one file at a time, and a name with blanks needs "
       "quotes"},
      {"export a.dwg a.dgn --v7 --v8", "--v7 and --v8 exclude each other"},
      {"import plan.dgn a.dwg -v", "unknown option -v"},
      {"inport plan.dgn a.dwg", "there is no command inport"},
      {"info plan.dgn --model Default", "info has no option --model"},
      {"import plan.dgn a.dwg --v8", "import has no option --v8"},
      {"import plan.dgn a.dwg --set DGNIMPORTMAX=abc", "--set DGNIMPORTMAX=abc: a whole number is needed"},
      {"import plan.dgn a.dwg --set DGNIMPORTMAX=-1", "--set DGNIMPORTMAX=-1: a whole number is needed"},
      {"import plan.dgn a.dwg --set DGNMAX=1", "--set DGNMAX=1: there is no such variable"}};
  for (const auto& [arguments, message] : kWrongUses) {
    EXPECT_EQ(run(arguments), std::pair(2, "dgnio: " + std::string(message) + "; dgnio --help tells how it is used\n"));
  }
  EXPECT_EQ(run("--help").first, 0);
  // Writing to /dev/full fails as on a full disk. Output that is lost like this is an error,
  // unlike a reader who has left the pipe, where the exit code stays 0.
  EXPECT_EQ(run("info plan.dgn > /dev/full").first, 1);
}

TEST_F(Dgnio, NamesAMissingSeed) {
  namespace fs = std::filesystem;
  ASSERT_EQ(run("import plan.dgn plan.dwg").first, 0);
  const fs::path installed = fs::path(dgnioProgram()).parent_path(), bare = fs::path(folder()) / "bare";
  fs::create_directory(bare);
  // The program is copied and its libraries are linked, but the seeds stay behind. It looks for
  // them beside itself, so the message has to name the bare folder.
  fs::copy_file(installed / "dgnio", bare / "dgnio");
  for (const char* library : {"libplatform.so", "KyDGNIO.qmx"}) fs::create_symlink(installed / library, bare / library);
  const std::string missing = "/v7/seed2d.dgn: there is no such file (status 72)\n";
  EXPECT_EQ(runDgnio(folder(), "export plan.dwg new.dgn", "", bare / "dgnio"),
            std::pair(1, "dgnio: " + bare.string() + missing));

  fs::create_directories(folder() + "/.config/dgnio");
  // A seed named in the settings takes the place of the program's own, and when it is missing the
  // message shows the path from the settings.
  writeFile(L".config/dgnio/DgnSetups.ini", "[EXPORTSECTION]\nSeedFileName=/none/v7/seed2d.dgn\n");
  EXPECT_EQ(run("export plan.dwg new.dgn"), std::pair(1, "dgnio: /none" + missing));
}

TEST_F(Dgnio, TakesUnitsAndAMappingSetupOfTheUsersSettings) {
  // In sub units the metre of plan.dgn counts as 1000.
  ASSERT_EQ(run("import plan.dgn fine.dwg --sub-units").first, 0);
  EXPECT_NE(readFile(L"fine.dwg").find("  endPoint 1000 0 0\n"), std::string::npos);
  for (const std::string version : {" --v7", " --v8"}) {
    // Said again on the way out, the 1000 are taken as sub units and become 1 metre, which the
    // plain import below then reads as 1. Left out here, the design would be a thousand times as
    // large.
    ASSERT_EQ(run("export fine.dwg copy.dgn --sub-units" + version), std::pair(0, std::string()));
    EXPECT_EQ(run("scan copy.dgn").second.find("elements to convert: yes"), 0u) << version;
    ASSERT_EQ(run("import copy.dgn back.dwg"), std::pair(0, std::string()));
    EXPECT_NE(readFile(L"back.dwg").find("  endPoint 1 0 0\n"), std::string::npos) << version;
  }

  const DgnOwned<IDgnTransSetup> settings(DGNCreateTransSetup());
  DgnOwned<IDgnMappingSetup> mine = settings->createMappingSetup();
  DgnOwned<IDgnMappingItemLayer> item = settings->createMappingItemLayer();
  // The line of plan.dgn lies on level 1, which this item sends to the layer Mapped.
  item->setDgnName(L"1");
  item->setDwgName(L"Mapped");
  mine->setName(L"Mine");
  mine->addLayerItem(std::move(item));
  ASSERT_TRUE(settings->getMappingSetups().add(mine) && settings->save(path(L"DgnSetups.ini")));
  const std::string before = readFile(L"DgnSetups.ini");
  // The setup is called Mine and asked for as mine, so letter case must not matter. The point
  // names the folder of the test as the place of the settings file.
  ASSERT_EQ(run("import plan.dgn plan.dwg --mapping mine --set DGNMAPPINGPATH=."), std::pair(0, std::string()));
  EXPECT_NE(readFile(L"plan.dwg").find("\"Mapped\""), std::string::npos);
  // An import only reads the settings; saving them again could change what the user wrote.
  EXPECT_EQ(readFile(L"DgnSetups.ini"), before);
}

// Also where it is damaged. Other programs can't read our version 8, and get version 7.
TEST_F(Dgnio, ADesignGivesItsVersionToTheOneThatReplacesIt) {
  ASSERT_TRUE(IStorage::create()->save(path(L"foreign.dgn")));
  V8Design().save(path(L"broken.dgn"));
  // Half of the file is too little to be read as a design, but enough to tell that it was version
  // 8.
  std::filesystem::resize_file(folder() + "/broken.dgn", std::filesystem::file_size(folder() + "/broken.dgn") / 2);
  V8Design().save(path(L"whole.dgn"));
  ASSERT_EQ(run("import plan.dgn plan.dwg").first, 0);
  // Refused without --overwrite, as what the damaged design held would be lost.
  EXPECT_EQ(run("export plan.dwg broken.dgn").first, 1);
  // The version follows the file that is replaced, even a broken one. The foreign storage gives 7,
  // as does a target that is not there yet.
  for (const auto& [name, version] : {std::pair("foreign", '7'), {"broken", '8'}, {"whole", '8'}, {"new", '7'}}) {
    const std::string target = name + std::string(".dgn");
    ASSERT_EQ(run("export plan.dwg " + target + " --overwrite").first, 0);
    EXPECT_EQ(run("info " + target).second.substr(0, 9), std::string("version ") + version) << name;
  }
}

// Partners keep details and sections as models beside the plan, and a drawing holds one of them.
TEST_F(Dgnio, ADesignOfSeveralModelsIsNotLostToOneOfThem) {
  V8Design design;
  // The empty name stands for the model that the design has from the start; the others are added,
  // and each gets a line.
  for (const wchar_t* name : {L"", L"Details", L"Section A"}) {
    if (*name) design.addModel(name);
    design.add(design.line({0, 0, 0}, {10000, 0, 0}));
  }
  design.save(path(L"office.dgn"));
  EXPECT_EQ(run("import office.dgn details.dwg --model Details"), std::pair(0, std::string()));
  // Naming a model shows that the user knows of the others, so the run above is silent. Without
  // the name, the further models are counted and listed, the one with a blank in quotes.
  EXPECT_EQ(run("import office.dgn office.dwg"),
            std::pair(0, std::string("office.dgn: The design has further models: 2 (Details, \"Section "
                                     "A\"). --model takes one of them.\n")));
  const std::string before = readFile(L"office.dgn");
  // The drawing holds one of the three models, so each way of exporting it back has to be refused,
  // whichever version is asked for.
  for (const std::string version : {"", " --v7", " --v8"}) {
    const auto [code, text] = run("export office.dwg office.dgn" + version);
    EXPECT_EQ(code, 1);
    EXPECT_TRUE(text.starts_with("dgnio: office.dgn: this design has 3 models (")) << text;
    EXPECT_EQ(readFile(L"office.dgn"), before);
  }
  EXPECT_EQ(run("export office.dwg office.dgn --overwrite"), std::pair(0, std::string()));
  const auto version = [&] { return run("info office.dgn").second.substr(0, 9); };
  EXPECT_EQ(version(), "version 8");  // as before
  // Needs no --overwrite any more: the design was replaced above and has only one model to lose.
  EXPECT_EQ(run("export office.dwg office.dgn --v7").first, 0);
  EXPECT_EQ(version(), "version 7");
}

// The drawings that an import makes lack them.
TEST_F(Dgnio, SolidsOfAPartnersDesignAreNotLostUntold) {
  // An element of type 19, which the program counts as a solid. It goes into the design twice, and
  // the note at the end has to say 2.
  const v7words::Words solid = v7words::element(19, {}, v7words::Words(20));
  V7Design().add(v7words::line({}, {0, 0, 0}, {1000, 0, 0})).add(solid).add(solid).save(path(L"plant.dgn"));
  Plan{.lines = {{{0, 0, 0}, {5, 0, 0}}}, .attachments = {{.file = "plant.dgn"}}}.save(path(L"site.dgn"), false);
  // Also makes plant.dwg from the attached design, which the exports below start from.
  ASSERT_EQ(run("import site.dgn site.dwg").first, 0);
  const std::string before = readFile(L"plant.dgn");
  const auto [code, text] = run("export plant.dwg plant.dgn");
  EXPECT_EQ(code, 1);
  EXPECT_TRUE(text.starts_with("dgnio: plant.dgn: this design has solids or surfaces")) << text;
  // Through a reference the refusal is softer: the site is exported with code 0 and only the
  // partner's file is left as it was. Exporting plant.dwg directly ends with an error.
  EXPECT_EQ(run("export site.dwg site.dgn").first, 0);
  EXPECT_EQ(readFile(L"plant.dgn"), before);
  const std::string lost = "Designs lack the solids and surfaces of the files that they replace: 2 (plant.dgn).\n";
  // With --overwrite the attached design is replaced too, and the note names the way to it: first
  // the site, then the plant.
  EXPECT_EQ(run("export site.dwg site.dgn --overwrite"), std::pair(0, "site.dwg: plant.dwg: " + lost));
}

TEST_F(Dgnio, TellsOfADrawingInAnotherUnit) {
  Drawing house;
  house.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{12000, 0, 0}));
  // Saves the same house with another unit, exports it and returns the notes only. The numbers
  // stay 12000, so what differs between the calls comes from the unit and the options.
  const auto exportIn = [&](std::int16_t unit, const std::string& options) {
    EXPECT_EQ(house.database.setInsunits(unit), Status::Ok);
    EXPECT_EQ(house.database.saveAs(path(L"house.dwg")), Status::Ok);
    std::filesystem::remove(folder() + "/house.dgn");  // one of another resolution would be told
    return run("export house.dwg house.dgn" + options).second;
  };
  constexpr std::int16_t kUnsaid = 0, kFeet = 2, kMillimetres = 4, kMetres = 6, kSurveyFeet = 21;
  const std::string changed = "house.dwg: The design has another size: the drawing's ";
  for (const std::string version : {" --v7", " --v8"}) {
    Plan{.lines = {}, .isInFeet = true}.save(path(L"feet.dgn"), version == " --v8");
    EXPECT_EQ(exportIn(kMetres, version + " --seed feet.dgn"),
              changed + "metres were taken as feet. To keep it, name a --seed that counts in the drawing's unit.\n");
    // A survey foot is 1200/3937 m against 0.3048 m, a difference of two millionths, which is not
    // worth a note.
    EXPECT_EQ(exportIn(kSurveyFeet, version + " --seed feet.dgn"), "");
    const std::string feet = changed + "feet were taken as metres.";
    // The advice depends on the version: only version 7 has seeds in other units to offer, while
    // for version 8 the drawing itself has to be scaled.
    const std::string wayOut = version == " --v7"
                                   ? " To keep it, name a --seed that counts in the drawing's unit.\n"
                                   : " To keep it, scale the drawing before: our seeds of version 8 count in metres.\n";
    EXPECT_EQ(exportIn(kFeet, version), feet + wayOut);
    // 12000 mm would become 12000 m. Sub units are millimetres here, so --sub-units is the way to
    // keep the size.
    EXPECT_EQ(exportIn(kMillimetres, version),
              changed + "millimetres were taken as metres. --sub-units keeps the size.\n");
    EXPECT_EQ(exportIn(kMetres, version), "");
    EXPECT_EQ(exportIn(kUnsaid, version),
              "house.dwg: The drawing names no unit: its numbers were taken as metres. --sub-units takes them as "
              "millimetres.\n");
    EXPECT_EQ(exportIn(kUnsaid, version + " --sub-units"), "");
    EXPECT_EQ(exportIn(kMetres, version + " --sub-units"),
              changed +
                  "metres were taken as millimetres. Without --sub-units it keeps the size, but changes it in designs "
                  "that attach it already.\n");
    EXPECT_EQ(exportIn(kMillimetres, version + " --sub-units"), "");
    // Reads the design of the export just before, which was in millimetres and sub units, so the
    // 12000 have to return unchanged.
    ASSERT_EQ(run("import house.dgn back.dwg --sub-units"), std::pair(0, std::string()));
    EXPECT_NE(readFile(L"back.dwg").find("  endPoint 12000 0 0\n"), std::string::npos);
  }
}

TEST_F(Dgnio, TellsOfADesignThatChangesItsLengths) {
  V8Design design;
  design.add(design.line({0, 0, 0}, {30000, 0, 0}));
  design.save(path(L"metres.dgn"));
  const std::string changed =
      "metres.dgn: The drawing has another size: the design's metres were taken as millimetres. Without "
      "DGNIMPORTUNITCONVERSION=0 it keeps the size.\n";
  // A thousand sub units to the millimetre and one step to each, so the 7000 steps below are 7 mm,
  // or 7000 when the drawing counts in sub units.
  V7Design part(false, {.master = "mm", .sub = "th", .subPerMaster = 1000, .uorPerSub = 1});
  part.add(v7words::line({}, {0, 0, 0}, {7000, 0, 0})).save(path(L"part.dgn"));
  const std::string inParts =
      "part.dgn: The drawing counts in parts of a millimetre, the design's own unit. Without --sub-units, or "
      "IsMasterUnits=0 in the settings, it counts in millimetres.\n";
  // Arguments, the expected note and the end of the line. With the conversion switched off, 3
  // metres stay 3 and are taken as millimetres, which is told; with --sub-units they become 3000,
  // the true size, and nothing is told.
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"part.dgn back.dwg", "", "7"},
      {"part.dgn back.dwg --sub-units", inParts, "7000"},
      {"metres.dgn back.dwg", "", "3"},
      {"metres.dgn back.dwg --set DGNIMPORTUNITCONVERSION=0", changed, "3"},
      {"metres.dgn back.dwg --set DGNIMPORTUNITCONVERSION=0 --sub-units", "", "3000"},
      {"plan.dgn back.dwg --set DGNIMPORTUNITCONVERSION=0", "", "1"}};
  for (const auto& [arguments, note, length] : cases) {
    // A drawing left by the case before may count in another unit, and replacing it would add a
    // note about that.
    std::filesystem::remove(folder() + "/back.dwg");
    EXPECT_EQ(run("import " + arguments), std::pair(0, note)) << arguments;
    EXPECT_NE(readFile(L"back.dwg").find("  endPoint " + length + " 0 0\n"), std::string::npos) << arguments;
  }
}

// What attaches the house would show it a thousandth as large.
TEST_F(Dgnio, TellsWhenSubUnitsAreSaidOnOneWayOnly) {
  Drawing house;
  house.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{9000, 0, 0}));
  // Millimetres, so the house is 9 m long. Its export and the first import agree on sub units, and
  // the drawing replaces itself in its own unit.
  ASSERT_EQ(house.database.setInsunits(4), Status::Ok);
  ASSERT_EQ(house.database.saveAs(path(L"house.dwg")), Status::Ok);
  ASSERT_EQ(run("export house.dwg house.dgn --sub-units"), std::pair(0, std::string()));
  EXPECT_EQ(run("import house.dgn house.dwg --sub-units"), std::pair(0, std::string()));
  // Now the metre is the unit and 9000 becomes 9. The program sees this by comparing with the
  // drawing that it replaces, so it does not need to know of the drawings that attach it.
  EXPECT_EQ(
      run("import house.dgn house.dwg"),
      std::pair(0, std::string("house.dgn: The drawing counts in another unit than the one that it replaces: "
                               "drawings that attach it show it in another size. --sub-units keeps the unit.\n")));
  EXPECT_EQ(run("import house.dgn house.dwg --sub-units"), std::pair(0, std::string())) << "which mends it";
}

TEST_F(Dgnio, ASheetIsNotLostToADesignWithoutOne) {
  Drawing house;
  ASSERT_EQ(house.database.saveAs(path(L"plan.dwg")), Status::Ok);
  // The drawing there has no lines on a sheet, so replacing it is allowed without --overwrite.
  EXPECT_EQ(run("import plan.dgn plan.dwg").first, 0);
  KyDbObjectId paper;
  ASSERT_EQ(kydbPeek<KyDbBlockTable>(house.database.symbolTableId(SymbolTable::Block))->getAt(L"*Paper_Space", paper),
            Status::Ok);
  // One line on the sheet is enough to change the answer: a design without a sheet can't give it
  // back, so the same import is now refused.
  house.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{9, 0, 0}), paper);
  ASSERT_EQ(house.database.saveAs(path(L"plan.dwg")), Status::Ok);
  const std::string before = readFile(L"plan.dwg");
  EXPECT_EQ(run("import plan.dgn plan.dwg").first, 1);
  EXPECT_EQ(readFile(L"plan.dwg"), before);
  EXPECT_EQ(run("import plan.dgn plan.dwg --overwrite").first, 0);
}

TEST_F(Dgnio, TellsOnceOfADrawingThatNoLongerCountsInInches) {
  constexpr std::int16_t kDecimal = 2, kArchitectural = 4, kInches = 1, kFeet = 2;
  V7Design(false, {"ft", "in", 12, 1000}).save(path(L"feet.dgn"));
  // Units of the drawing, the seed and the unit that the note names, or null where none is
  // expected. An architectural drawing in inches returns in metres from the usual seed, but in
  // inches from one in feet, so only the first is told.
  const struct {
    std::int16_t lunits, insunits;
    const char *seed, *unit;  // in which it returns
  } cases[] = {{kArchitectural, kInches, "", "metres"},
               {kDecimal, kFeet, " --seed feet.dgn", "inches"},
               {kArchitectural, kInches, " --seed feet.dgn", nullptr},
               {kDecimal, kFeet, "", nullptr}};  // its numbers are the same
  for (const auto& c : cases) {
    Drawing house;
    house.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{480, 0, 0}));
    ASSERT_EQ(house.database.setLunits(c.lunits), Status::Ok);
    ASSERT_EQ(house.database.setInsunits(c.insunits), Status::Ok);
    ASSERT_EQ(house.database.saveAs(path(L"house.dwg")), Status::Ok);
    std::filesystem::remove(folder() + "/house.dgn");
    ASSERT_EQ(run(std::string("export house.dwg house.dgn") + c.seed).first, 0);
    const std::string note = c.unit ? std::string("house.dgn: The drawing counts in ") + c.unit +
                                          " now, unlike the one that it replaces: drawings that attach it show it in "
                                          "another size.\n"
                                    : "";
    // The first import replaces a drawing in the old unit and tells of it. The second replaces the
    // result of the first, which counts in the same unit already, and has to be silent.
    EXPECT_EQ(run("import house.dgn house.dwg"), std::pair(0, note));
    EXPECT_EQ(run("import house.dgn house.dwg"), std::pair(0, std::string()));
  }
}

TEST_F(Dgnio, TakesSettingsFromAnyEditor) {
  V7Design design;
  // The level name is written with the single byte E4, while the settings below have the same
  // letter in UTF-8. The mapping works only if both are compared as letters and not as bytes.
  design.add(v7words::levelNames({{5, "W\xE4nde"}}));
  design.add(v7words::line({.level = 5}, {0, 0, 0}, {1000000, 0, 0})).save(path(L"house.dgn"));
  const std::string settings =
      "[IMPORTSECTION]\n"
      "IsMasterUnits = 0\n"
      "\n"
      "[Office]\n"
      "Name=Office\n"
      "LayerCount=1\n"
      "DGNLevel0=Wände\n"
      "DWGLayer0=A-Wände\n";
  std::filesystem::create_directories(folder() + "/.config/dgnio");
  // The mark FF FE announces UTF-16 with the low byte first, and the loop writes each unit in that
  // order: the letter U+00E4 becomes E4 00.
  std::string wide = "\xFF\xFE";
  for (const char16_t letter : KyString::fromUtf8(settings).toUtf16())
    wide += {static_cast<char>(letter), static_cast<char>(letter >> 8)};
  // The same settings as plain UTF-8, as UTF-8 with its mark EF BB BF, and as UTF-16. A mark that
  // is not skipped would spoil the first section name, and the line would not come out as 1000.
  for (const std::string& text : {settings, "\xEF\xBB\xBF" + settings, wide}) {
    writeFile(L".config/dgnio/DgnSetups.ini", text);
    // An empty XDG_CONFIG_HOME counts as one that is not set, so the settings are still looked for
    // in .config of the home folder.
    ASSERT_EQ(runDgnio(folder(), "import house.dgn house.dwg --mapping Office", "XDG_CONFIG_HOME= "),
              std::pair(0, std::string()));
    const std::string drawing = readFile(L"house.dwg");
    EXPECT_NE(drawing.find("\"A-Wände\""), std::string::npos);
    EXPECT_NE(drawing.find("  endPoint 1000 0 0\n"), std::string::npos);
    // The file keeps its encoding and its spacing, as the program must not write it back.
    EXPECT_EQ(readFile(L".config/dgnio/DgnSetups.ini"), text);
  }
}

TEST_F(Dgnio, FindsTheUsersSettingsWithoutHome) {
  writeFile(L"users", "root:x:0:0::" + folder() + ":/bin/sh\n");
  // In name spaces of its own the shell may act as root and lay the list of users from this folder
  // over /etc/passwd, unseen by the rest of the system. HOME is removed, so the home folder can
  // come from that list only.
  const std::string asUser = "unshare -rm sh -c 'mount --bind users /etc/passwd && exec env -u HOME \"$@\"' - ";
  // Tries the set-up with the command true in place of the program. Where such name spaces are not
  // allowed the test is skipped, as a failure would say nothing about the program.
  if (runDgnio(folder(), "", asUser, "true").first != 0) GTEST_SKIP() << "the list of users cannot be another one here";
  std::filesystem::create_directories(folder() + "/.config/dgnio");
  writeFile(L".config/dgnio/DgnSetups.ini", "[IMPORTSECTION]\nIsMasterUnits = 0\n");
  ASSERT_EQ(runDgnio(folder(), "import plan.dgn plan.dwg", asUser), std::pair(0, std::string()));
  // The 1000 shows that the settings were found, as without them the line would end at 1.
  EXPECT_NE(readFile(L"plan.dwg").find("  endPoint 1000 0 0\n"), std::string::npos);
}

TEST_F(Dgnio, APlanInANationalGridKeepsItsPlaceUnlessItIsTooWide) {
  Drawing plan;
  // A small plan far from the origin: only 20 by 10 m, so the place and not the size is what a
  // design has to cope with.
  plan.add(std::make_unique<KyDbLine>(KyGePoint3d{500000, 5400000, 0}, KyGePoint3d{500020, 5400010, 0}));
  ASSERT_EQ(plan.database.saveAs(path(L"grid.dwg")), Status::Ok);
  for (const std::string way : {"", "--v8"}) {
    ASSERT_EQ(run("export grid.dwg grid.dgn " + way), std::pair(0, std::string())) << way;
    EXPECT_NE(run("info grid.dgn").second.find("range 500000 5400000 0 to 500020 5400010 0"), std::string::npos) << way;
    ASSERT_EQ(run("import grid.dgn back.dwg").first, 0);
    KyDbDatabase back(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(back.readDwgFile(path(L"back.dwg")), Status::Ok);
    const std::vector<ShownLine> lines = shownLines(back);
    ASSERT_EQ(lines.size(), 1u) << way;
    // Had the plan been moved or scaled on the way, the end of the line would be off by far more
    // than this.
    EXPECT_LT(lines[0].end.distanceTo({500020, 5400010, 0}), 1e-6) << way;
  }

  plan.add(std::make_unique<KyDbLine>(KyGePoint3d{500000, 5400000, 0}, KyGePoint3d{500000, 5400010, 0}));
  // Together with the point near the origin, the plan is more than 5000 km high. That does not fit
  // into the whole-number steps of version 7 at the usual resolution.
  plan.add(std::make_unique<KyDbPoint>(KyGePoint3d{1, 2, 0}));
  ASSERT_EQ(plan.database.saveAs(path(L"wide.dwg")), Status::Ok);
  const std::string seed = std::filesystem::path(dgnioProgram()).parent_path() / "v7/coarse.dgn";
  // The note gives the factor, the entity that causes it and a way out. The exit code stays 0,
  // since a design was written.
  EXPECT_EQ(run("export wide.dwg wide.dgn"),
            std::pair(0,
                      "wide.dwg: The drawing is too wide for version 7 and was scaled by 0.01. Far from the rest: "
                      "point on layer 0 at 1, 2. It keeps its size with a seed of a coarser resolution, such as \"" +
                          seed + "\" for plans in metres.\n"));
  EXPECT_EQ(run("export wide.dwg wide2.dgn --seed " + seed), std::pair(0, std::string()));
  EXPECT_EQ(run("export wide.dwg wide2.dgn"), std::pair(0, std::string()));  // which goes on as coarse as it must be
  // The second export to the same target named no seed, and the range is still in full metres:
  // nothing was scaled.
  EXPECT_NE(run("info wide2.dgn").second.find("range 1 2 0 to 500020 5400010 0 metres"), std::string::npos);
}

// Other programs round points to the steps of the design.
TEST_F(Dgnio, PartsKeepTheirSizeAndFinestLengthsWithTheirSeeds) {
  const KyGePoint3d end{38.153, 0.047, 6.352};
  // Completed by the unit below, as v7/parts-mm.dgn, among the seeds beside the program.
  const std::string seeds = std::filesystem::path(dgnioProgram()).parent_path() / "v7/parts-";
  for (const auto& [unit, insunits] : {std::pair("mm", 4), {"inch", 1}}) {
    Drawing part;
    part.add(std::make_unique<KyDbLine>(KyGePoint3d(), end));
    (void)part.database.setInsunits(insunits);
    ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
    // An older design would pass on its resolution, and an older drawing in the other unit would
    // cause a note.
    for (const char* name : {"/part.dgn", "/back.dwg"}) std::filesystem::remove(folder() + name);
    ASSERT_EQ(run("export part.dwg part.dgn --seed " + seeds + unit + ".dgn"), std::pair(0, std::string()));
    // Reads the design back and saves it as other programs would. Only what survives their
    // rounding can return, so the tolerance of 1e-6 below depends on the steps of the seed.
    V7Design::read(path(L"part.dgn")).likeOtherPrograms().save(path(L"part.dgn"));
    ASSERT_EQ(run("import part.dgn back.dwg"), std::pair(0, std::string()));
    KyDbDatabase back(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(back.readDwgFile(path(L"back.dwg")), Status::Ok);
    EXPECT_EQ(back.insunits(), insunits);
    EXPECT_TRUE(shows(shownLines(back), {}, end, 1e-6)) << unit;
  }
}

// What to take out of a block, which itself lies nowhere near it.
TEST_F(Dgnio, TellsWhatMakesABlockTooWide) {
  Drawing site;
  const KyDbObjectId plan = site.addBlock(L"PLAN");
  // Thirty lines far out make the bulk of the block, so the single point at 1, 2 is the stray,
  // although it lies nearer to the origin.
  for (int i = 0; i < 30; ++i)
    site.add(std::make_unique<KyDbLine>(KyGePoint3d{3500000.0 + i, 0, 0}, KyGePoint3d{3500000.0 + i, 7, 0}), plan);
  site.add(std::make_unique<KyDbPoint>(KyGePoint3d{1, 2, 0}), plan);
  site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), plan));
  for (int i = 0; i < 30; ++i)
    site.add(std::make_unique<KyDbLine>(KyGePoint3d{3500000.0 + i, 9, 0}, KyGePoint3d{3500000.0 + i, 12, 0}));
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  const std::string notes = run("export site.dwg site.dgn").second;
  // The place is given in the block's own coordinates, along with its name, because that is where
  // the user has to look for it.
  EXPECT_NE(notes.find("Far from the rest: point in block PLAN at 1, 2."), notes.npos) << notes;
}

// One survey point left in a national grid, or anything on hidden layers, costs itself and no length.
TEST_F(Dgnio, StraysDoNotScaleAPlan) {
  for (const int strays : {1, 9}) {  // more than one of these only where they are hidden
    Drawing house;
    // The lines stand 1.5 apart, the last at 29 times that, 43.5. The check after the import looks
    // for that one, where scaling would show most.
    for (int i = 0; i < 30; ++i)
      house.add(std::make_unique<KyDbLine>(KyGePoint3d{1.5 * i, 0, 0}, KyGePoint3d{1.5 * i, 7.25, 0}));
    const auto survey = addRecord<KyDbLayerTableRecord>(house, SymbolTable::Layer, L"Survey");
    // A single stray is on a visible layer; nine of them are frozen.
    ASSERT_EQ(survey->setIsFrozen(strays > 1), Status::Ok);
    for (int i = 0; i < strays; ++i) {
      // The points lie 1 apart, and the note counts them all but names the first, so the expected
      // text has the same coordinates in both passes.
      const KyDbObjectId point = house.add(std::make_unique<KyDbPoint>(KyGePoint3d{3500123.0 + i, 5812345, 0}));
      ASSERT_EQ(Drawing::write<KyDbPoint>(point)->setLayer(survey->objectId()), Status::Ok);
    }
    ASSERT_EQ(house.database.saveAs(path(L"house.dwg")), Status::Ok);
    const auto [code, notes] = run("export house.dwg house.dgn");
    EXPECT_EQ(code, 0);
    EXPECT_NE(notes.find("outside the design plane were left out: " + std::to_string(strays) +
                         " (point on layer Survey at 3500123, 5812345"),
              notes.npos)
        << notes;
    ASSERT_EQ(run("import house.dgn back.dwg").first, 0);
    KyDbDatabase back(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(back.readDwgFile(path(L"back.dwg")), Status::Ok);
    const std::vector<ShownLine> lines = shownLines(back);
    ASSERT_EQ(lines.size(), 30u);
    EXPECT_TRUE(::shows(lines, {43.5, 0, 0}, {43.5, 7.25, 0}));

    Drawing site;  // nor one that shows nothing but such plans
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&site.database, path(L"house.dwg"), L"house", block), Status::Ok);
    site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{20, 0, 0}, block));
    ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
    // The strays reach the site through the attached house, and must not scale the site either.
    EXPECT_EQ(run("export site.dwg site.dgn").second.find("scaled"), std::string::npos);
  }
}

TEST_F(Dgnio, TellsHowLineStylesGetTheirDashes) {
  Drawing plan;
  const KyDbObjectId line = plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{9, 0, 0}));
  // ZAUN is in none of the program's own linetype files, and a version 7 design carries the name
  // but not the dashes.
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLinetype(addLinetype(plan, L"ZAUN", {1, -1})), Status::Ok);
  ASSERT_EQ(plan.database.saveAs(path(L"fence.dwg")), Status::Ok);
  ASSERT_EQ(run("export fence.dwg fence.dgn --v7").first, 0);
  // The line comes in solid and the exit code is 0. One note names the style, the other says where
  // its dashes could be defined.
  EXPECT_EQ(run("import fence.dgn back.dwg"),
            std::pair(0, std::string("fence.dgn: DGN line style 'ZAUN' cannot be resolved.\n"
                                     "fence.dgn: These lines are solid. Linetypes of the same names in "
                                     "support/defaultiso.lin beside dgnio, or in default.lin for designs in feet and "
                                     "inches, give them their dashes.\n")));
}

// What the program's own linetype of that name makes of them differs in length only.
TEST_F(Dgnio, DashesKeepTheirLengthInVersion7) {
  Drawing plan;
  const KyDbObjectId linetype = addLinetype(plan, L"DASHED", {0.5, -0.25});  // says no pattern length, as many do
  const KyDbObjectId leaf = plan.addBlock(L"LEAF");
  // Makes a polyline 0.5 wide with a linetype scale of 3. Each vertex goes in at index 0, so they
  // end up in reverse order; only the scale and the width are looked at later.
  const auto addWide = [&](KyDbObjectId owner, KyDbObjectId ofLine) {
    auto line = std::make_unique<KyDbPolyline>();
    for (const double x : {0, 5, 9}) EXPECT_EQ(line->addVertexAt(0, {x, x * x}, 0, 0.5, 0.5), Status::Ok);
    EXPECT_EQ(line->setLinetype(ofLine), Status::Ok);
    EXPECT_EQ(line->setLinetypeScale(3), Status::Ok);
    plan.add(std::move(line), owner);
  };
  // This one is by block and gets its dashes from the reference below; the other has the linetype
  // itself. Both ways have to give the same length.
  addWide(leaf, plan.database.byBlockLinetypeId());
  addWide({}, linetype);
  const KyDbObjectId door = plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), leaf));
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(door)->setLinetype(linetype), Status::Ok);
  ASSERT_EQ(plan.database.setLtscale(2), Status::Ok);

  // Architectural units (4) mean inches. They return as metres, with factor 0.0254, as millimetres
  // with --sub-units, with 25.4, and as inches from a seed in feet, with 1. Decimal drawings keep
  // their numbers.
  const struct {
    std::int16_t lunits;
    const char* options;
    double unit;  // of the drawing, in that of what returns
    const char* seed = "";
  } cases[] = {
      {2, "", 1}, {2, " --sub-units", 1}, {4, "", 0.0254}, {4, " --sub-units", 25.4}, {4, "", 1, " --seed feet.dgn"}};
  V7Design(false, {"ft", "in", 12, 1000}).save(path(L"feet.dgn"));
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.lunits) + c.options);
    ASSERT_EQ(plan.database.setLunits(c.lunits), Status::Ok);
    ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    // The second trip starts from the drawing of the first, so a factor that is applied once too
    // often would show up squared.
    for (int trip = 1; trip <= 2; ++trip) {
      ASSERT_EQ(run("export plan.dwg plan.dgn" + std::string(c.options) + c.seed).first, 0);
      ASSERT_EQ(run("import plan.dgn plan.dwg" + std::string(c.options)).first, 0);
    }
    KyDbDatabase back(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(back.readDwgFile(path(L"plan.dwg")), Status::Ok);
    EXPECT_EQ(back.ltscale(), 2);  // also for what attaches the plan, where only the scales of its lines count
    KyDbObjectId known, block;
    ASSERT_EQ(kydbPeek<KyDbLinetypeTable>(back.symbolTableId(SymbolTable::Linetype))->getAt(L"DASHED", known),
              Status::Ok);
    ASSERT_EQ(kydbPeek<KyDbBlockTable>(back.symbolTableId(SymbolTable::Block))->getAt(L"LEAF", block), Status::Ok);
    // The polyline was added to the model before the reference, so it is the first entity there,
    // as it is in LEAF.
    for (const KyDbObjectId owner : {back.modelSpaceId(), block}) {
      const auto* line = kydbPeek<KyDbPolyline>(kydbPeek<KyDbBlockTableRecord>(owner)->entityIds().at(0));
      ASSERT_TRUE(line);
      // Pattern and scale may each differ from the original, and only their product counts: 0.5
      // times 3 is 1.5 in the drawing's unit, which has to be 0.0381 after a change from inches to
      // metres. The linetype scale of the drawing is left out, as it stays 2.
      const double length = kydbPeek<KyDbLinetypeTableRecord>(known)->dashLengthAt(0) * line->linetypeScale();
      EXPECT_NEAR(length, 0.5 * 3 * c.unit, 1e-6 * c.unit);
      double start = 0.0, end = 0.0;
      ASSERT_EQ(line->getWidthsAt(0, start, end), Status::Ok);
      EXPECT_NEAR(start, 0.5 * c.unit, 1e-3 * c.unit);
    }
  }
}

// The support files beside the program know them, in millimetres and in inches.
TEST_F(Dgnio, LinetypesOfEveryOfficeComeBackFromVersion7) {
  const std::pair<const wchar_t*, std::vector<double>> linetypes[] = {
      {L"HIDDEN", {0.25, -0.125}},
      {L"HIDDEN2", {0.125, -0.0625}},
      {L"CENTERX2", {2.5, -0.5, 0.5, -0.5}},
      {L"DASHDOT", {0.5, -0.25, 0, -0.25}},
      {L"PHANTOM", {1.25, -0.25, 0.25, -0.25, 0.25, -0.25}},
      {L"DOT", {0, -0.25}}};
  Drawing plan;
  for (const auto& [name, dashes] : linetypes) {
    auto line = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{9, 5, 0});
    ASSERT_EQ(line->setLinetype(addLinetype(plan, name, dashes)), Status::Ok);
    plan.add(std::move(line));
  }
  V7Design(false, {"ft", "in", 12, 1000}).save(path(L"feet.dgn"));
  for (const auto& [lunits, seed] : {std::pair(2, ""), {4, " --seed feet.dgn"}}) {
    ASSERT_EQ(plan.database.setLunits(static_cast<std::int16_t>(lunits)), Status::Ok);
    ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
    // A design left from the pass before has another unit, and would be followed instead of the
    // seed that this pass names.
    for (const char* name : {"/plan.dgn", "/back.dwg"}) std::filesystem::remove(folder() + name);
    ASSERT_EQ(run("export plan.dwg plan.dgn" + std::string(seed)), std::pair(0, std::string()));
    ASSERT_EQ(run("import plan.dgn back.dwg"), std::pair(0, std::string()));
    KyDbDatabase back(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(back.readDwgFile(path(L"back.dwg")), Status::Ok);
    const std::vector<KyDbObjectId>& lines = kydbPeek<KyDbBlockTableRecord>(back.modelSpaceId())->entityIds();
    // Has to stop here if lines are missing, as the loop takes both lists by the same index.
    ASSERT_EQ(lines.size(), std::size(linetypes));
    for (std::size_t i = 0; i < std::size(linetypes); ++i) {
      const auto* line = kydbPeek<KyDbLine>(lines.at(i));
      EXPECT_EQ(nameOf(line->linetype()), linetypes[i].first);
      std::vector<double> dashes = dashesOf(line->linetype());
      // Multiplies the pattern found in the program's file by the scale of the line and rounds to
      // six decimals, so that the lengths can be compared exactly with those above. Dots stay 0
      // and gaps stay negative.
      for (double& dash : dashes) dash = std::round(dash * line->linetypeScale() * 1e6) / 1e6;
      EXPECT_EQ(dashes, linetypes[i].second) << nameOf(line->linetype()).toUtf8();
    }
  }
}

// As those of a partner, whose office has the definitions.
TEST_F(Dgnio, LineStylesThatNothingDefinesKeepNameAndScale) {
  Drawing plan;
  const KyDbObjectId pipe = addLinetype(plan, L"Gas pipe", {0.5, -0.25});
  for (const double scale : {1.0, 2.5}) {
    auto line = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{9, 5, 0});
    ASSERT_TRUE(succeeded(line->setLinetype(pipe)) && succeeded(line->setLinetypeScale(scale)));
    plan.add(std::move(line));
  }
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  ASSERT_EQ(run("export plan.dwg plan.dgn").first, 0);
  // The unit for the import and for the export after it, and the version of that export. Each pass
  // reads what the one before has written, so the third reads a design of version 8.
  const std::pair<std::string, std::string> ways[] = {{"", ""}, {" --sub-units", " --v8"}, {" --sub-units", ""}};
  for (const auto& [unit, version] : ways) {
    // Without an older drawing there is no other unit to compare with, and the style notes are all
    // that is printed.
    std::filesystem::remove(folder() + "/plan.dwg");
    ASSERT_EQ(run("import plan.dgn plan.dwg" + unit),
              std::pair(0, std::string("plan.dgn: DGN line style 'Gas pipe' cannot be resolved.\n"
                                       "plan.dgn: These lines are solid. Linetypes of the same names in "
                                       "support/defaultiso.lin beside dgnio, or in default.lin for designs in feet and "
                                       "inches, give them their dashes.\n")));
    KyDbDatabase back(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(back.readDwgFile(path(L"plan.dwg")), Status::Ok);
    std::vector<double> scales;
    for (const KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(back.modelSpaceId())->entityIds()) {
      const auto* line = kydbPeek<KyDbLine>(id);
      EXPECT_EQ(nameOf(line->linetype()), L"Gas pipe");
      scales.push_back(line->linetypeScale());
    }
    // The scale is a bare factor where no dashes are known, so it must not be converted with the
    // unit, not even after several passes.
    EXPECT_EQ(scales, (std::vector{1.0, 2.5})) << unit;
    ASSERT_EQ(run("export plan.dwg plan.dgn" + unit + version), std::pair(0, std::string()));
  }
}

// One of version 8 counts by the same linetype scale. A partner's tells none, and shows its own dashes.
TEST_F(Dgnio, AttachedDesignsKeepTheirDashesBesideThoseOfADrawing) {
  std::filesystem::remove(folder() + "/plan.dgn");  // of somebody else, so the reference would leave it alone
  Drawing plan, site;
  const KyDbObjectId line = plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{9, 5, 0}));
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLinetype(addLinetype(plan, L"DASHED", {25, -12.5})), Status::Ok);
  ASSERT_EQ(plan.database.setLtscale(0.02), Status::Ok);
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&site.database, path(L"plan.dwg"), L"plan", block), Status::Ok);
  site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  ASSERT_EQ(site.database.setLtscale(0.02), Status::Ok);
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  ASSERT_EQ(run("export site.dwg site.dgn").first, 0);

  // Imports the site with its reference bound, so that the plan becomes a block, and follows the
  // reference into that block to its first line. What it returns is the scale by which that line's
  // dashes differ from the drawing's own.
  const auto scaleInSite = [&] {
    EXPECT_EQ(run("import site.dgn back.dwg --references bind").first, 0);
    KyDbDatabase back(KyDbDatabase::Contents::Empty);
    EXPECT_EQ(back.readDwgFile(path(L"back.dwg")), Status::Ok);
    EXPECT_EQ(back.ltscale(), 0.02);
    const auto* reference =
        kydbPeek<KyDbBlockReference>(kydbPeek<KyDbBlockTableRecord>(back.modelSpaceId())->entityIds().at(0));
    const auto* shown = kydbPeek<KyDbLine>(kydbPeek<KyDbBlockTableRecord>(reference->block())->entityIds().at(0));
    return shown->linetypeScale();
  };
  // Written by the program from a drawing with the same linetype scale of 0.02, so the line needs
  // no scale of its own and keeps 1.
  ASSERT_EQ(run("export plan.dwg plan.dgn --v8").first, 0);
  EXPECT_NEAR(scaleInSite(), 1, 1e-9);
  V7Design().add(v7words::line({.style = 2}, {0, 0, 0}, {100000, 0, 0})).save(path(L"plan.dgn"));
  // The partner's design knows nothing of the 0.02 that the site applies to all dashes. A scale of
  // 50 on the line cancels it: 50 times 0.02 is 1.
  EXPECT_NEAR(scaleInSite(), 50, 1e-9);
}

TEST_F(Dgnio, CarriesImagesAndTellsWhatItLeavesOut) {
  // The design names this list only, and the list names scan.bmp, which does not exist here.
  writeFile(L"images.ini", "[ImageManager]\nImages=\nheading\n1,scan.bmp,1,0,\n");
  const v7words::Words list = v7words::join({{0x5642}, v7words::Words(6), v7words::ansi("images.ini", 12)});
  V7Design().add(v7words::element(66, {.level = 20}, list)).save(path(L"scans.dgn"));
  ASSERT_EQ(
      run("import scans.dgn scans.dwg"),
      std::pair(
          0, std::string(
                 "scans.dgn: Images are missing, as their files were not found or cannot be read: 1 (scan.bmp).\n")));
  // The image has its place in the drawing although its file is missing, so it can appear once the
  // file is there.
  EXPECT_NE(readFile(L"scans.dwg").find("\nKyDbRasterImage "), std::string::npos);

  Drawing tank;
  // A region with nothing in it can't be turned into elements of either version; the export goes
  // on without it and says so.
  tank.add(std::make_unique<KyDbRegion>());
  ASSERT_EQ(tank.database.saveAs(path(L"tank.dwg")), Status::Ok);
  for (const std::string version : {" --v7", " --v8"}) {
    EXPECT_NE(run("export tank.dwg tank.dgn" + version).second.find("left out"), std::string::npos) << version;
  }
}

TEST_F(Dgnio, AnImportedImageIsReadAndExportedAgain) {
  loadImageModule();
  writeBitmap(path(L"plan.bmp"), 200, 100);
  Drawing source;
  // The last corner repeats the first: the clip polygon is closed, and has to come back with the
  // same four points.
  const KyArray<KyGePoint2d> triangle(std::vector<KyGePoint2d>{{20, 10}, {150, 10}, {150, 90}, {20, 10}});
  ASSERT_EQ(addImage(source, path(L"plan.bmp"))->setClipPolygon(KyDbRasterImage::kPolygon, triangle), Status::Ok);
  ASSERT_EQ(source.database.saveAs(path(L"scan.dwg")), Status::Ok);
  // Each pass starts from the drawing of the one before and replaces the same design. So the image
  // goes from one version to the other and back, and at last from version 8 to version 8.
  for (const std::string version : {" --v8", " --v7", " --v8", " --v8"}) {
    SCOPED_TRACE(version);
    ASSERT_EQ(run("export scan.dwg scan.dgn" + version), std::pair(0, std::string()));
    ASSERT_EQ(run("import scan.dgn scan.dwg"), std::pair(0, std::string()));
    KyDbDatabase arrived(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(arrived.readDwgFile(path(L"scan.dwg")), Status::Ok);
    const auto first = kydbPeek<KyDbBlockTableRecord>(arrived.modelSpaceId())->newIterator();
    // An empty model gives null here, so that the next check stops the test instead of reading an
    // entity that isn't there.
    const auto* image = first->done() ? nullptr : kydbPeek<KyDbRasterImage>(first->entityId());
    ASSERT_TRUE(image);
    expectInPlace(*image);
    EXPECT_TRUE(image->displayOption(ImageOption::Show));
    EXPECT_EQ(image->clipPolygon().items(), triangle.items());
  }

  // Changes the saved text: the line that starts with u, one of the vectors that span the image,
  // becomes zero. An image without any width has no place in a design and has to be reported.
  std::string withoutWidth = readFile(L"scan.dwg");
  const std::size_t width = withoutWidth.find("\n  u ") + 1;
  writeFile(L"scan.dwg", withoutWidth.replace(width, withoutWidth.find('\n', width) - width, "  u 0 0 0"));
  for (const std::string version : {" --v7", " --v8"}) {
    EXPECT_NE(run("export scan.dwg scan.dgn" + version).second.find("left out"), std::string::npos) << version;
  }
}

TEST_F(Dgnio, ALayoutWithViewportsAndANamedViewGoesToV8AndComesBack) {
  Drawing source;
  source.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{100, 50, 0}));
  auto named = std::make_unique<KyDbViewTableRecord>();
  ASSERT_EQ(named->setName(L"Entrance"), Status::Ok);
  named->setCenterPoint({30, 40});
  ASSERT_TRUE(Drawing::write<KyDbViewTable>(source.database.symbolTableId(SymbolTable::View))->add(std::move(named)));
  auto layer = std::make_unique<KyDbLayerTableRecord>();
  ASSERT_EQ(layer->setName(L"Notes"), Status::Ok);
  KyDbObjectIdArray frozen;
  frozen.append(Drawing::write<KyDbLayerTable>(source.database.symbolTableId(SymbolTable::Layer))
                    ->add(std::move(layer))
                    ->objectId());
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layout, sheet, &source.database), Status::Ok);
  // The first viewport of a layout stands for the sheet itself, so it has to be added before the
  // two that show the model.
  auto own = std::make_unique<KyDbViewport>();  // of the sheet itself
  own->setCenterPoint({210, 150, 0});
  own->setWidth(420);
  own->setHeight(300);
  source.add(std::move(own), sheet);
  // What each viewport has to show after the trips. The second also has a twist, and below it gets
  // a frozen layer and a circle that clips it; the first has none of these, so they must not
  // spread to it.
  const struct {
    KyGePoint3d onPaper;
    KyGePoint2d inModel;
    double scale, twist;
  } wanted[] = {{{100, 120, 0}, {50, 25}, 0.02, 0.0}, {{300, 120, 0}, {-10, 70}, 3.0, 0.5}};
  for (const auto& one : wanted) {
    const auto viewport = Drawing::write<KyDbViewport>(source.add(std::make_unique<KyDbViewport>(), sheet));
    viewport->setCenterPoint(one.onPaper);
    viewport->setWidth(160);
    viewport->setHeight(90);
    viewport->setViewCenter(one.inModel);
    viewport->setTwistAngle(one.twist);
    // The first is set by a standard scale and still has to come back as the plain factor 0.02.
    ASSERT_EQ(one.twist == 0 ? viewport->setStandardScale(12) : viewport->setCustomScale(one.scale), Status::Ok);
    if (one.twist == 0) continue;
    (void)viewport->freezeLayers(frozen);
    // A radius of 45 is half of the viewport's height of 90, so the circle just fits.
    viewport->setClipEntityId(source.add(std::make_unique<KyDbCircle>(one.onPaper, KyGeVector3d::kUnitZ, 45.0), sheet));
    viewport->setClipEntityOn(true);
  }
  ASSERT_EQ(source.database.saveAs(path(L"sheets.dwg")), Status::Ok);

  for (int round = 0; round < 2; ++round) {
    SCOPED_TRACE(round);
    ASSERT_EQ(run("export sheets.dwg sheets.dgn --v8"), std::pair(0, std::string()));
    // Renamed before it is read, so that nothing in the design may depend on the file name it was
    // written under.
    std::filesystem::rename(folder() + "/sheets.dgn", folder() + "/renamed.dgn");
    ASSERT_EQ(run("import renamed.dgn sheets.dwg"), std::pair(0, std::string()));
    KyDbDatabase arrived(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(arrived.readDwgFile(path(L"sheets.dwg")), Status::Ok);
    KyDbObjectId id;
    ASSERT_EQ(kydbPeek<KyDbSymbolTable>(arrived.symbolTableId(SymbolTable::View))->getAt(L"Entrance", id), Status::Ok);
    EXPECT_LT(kydbPeek<KyDbViewTableRecord>(id)->centerPoint().distanceTo({30, 40}), 1e-6);
    ASSERT_EQ(kydbPeek<KyDbDictionary>(arrived.layoutDictionaryId())->getAt(L"A3", id), Status::Ok);
    std::vector<const KyDbViewport*> viewports;
    // Collected in the order of the sheet, on which the checks rely: the sheet's own viewport
    // first, then the two in the order of wanted.
    for (auto at = kydbPeek<KyDbBlockTableRecord>(kydbPeek<KyDbLayout>(id)->blockRecord())->newIterator(); !at->done();
         at->step()) {
      if (const auto* viewport = kydbPeek<KyDbViewport>(at->entityId())) viewports.push_back(viewport);
    }
    ASSERT_EQ(viewports.size(), 3u);
    EXPECT_TRUE(isNear(viewports[0]->centerPoint(), {210, 150, 0}, 1e-6));
    // Never set in the source; on the sheet itself the view has to be centred where the viewport
    // is.
    EXPECT_LT(viewports[0]->viewCenter().distanceTo({210, 150}), 1e-6);
    for (std::size_t i = 0; i < 2; ++i) {
      const KyDbViewport& viewport = *viewports[i + 1];
      EXPECT_TRUE(isNear(viewport.centerPoint(), wanted[i].onPaper, 1e-6));
      EXPECT_NEAR(viewport.width(), 160, 1e-6);
      EXPECT_NEAR(viewport.height(), 90, 1e-6);
      EXPECT_NEAR(viewport.customScale(), wanted[i].scale, 1e-9);
      EXPECT_NEAR(viewport.twistAngle(), wanted[i].twist, 1e-9);
      EXPECT_EQ(viewport.isClipEntityOn() && kydbPeek<KyDbCircle>(viewport.clipEntityId()), i == 1);
      ASSERT_EQ(viewport.getFrozenLayerList(frozen = {}), Status::Ok);
      // No frozen layer in the first viewport and one in the second, so the index is also the
      // expected number.
      ASSERT_EQ(frozen.length(), static_cast<int>(i));
      for (KyDbObjectId one : frozen) EXPECT_EQ(kydbPeek<KyDbLayerTableRecord>(one)->name(), L"Notes");
      // An import may put the target anywhere and shift the view centre to match. The centre is
      // measured in the twisted view, so the target is turned by the twist first; the sum of both
      // has to be the point that was wanted.
      const KyGePoint3d target =
          KyGePoint3d(viewport.viewTarget()).transformBy(KyGeMatrix3d::rotation(wanted[i].twist, KyGeVector3d::kUnitZ));
      EXPECT_LT((viewport.viewCenter() + KyGeVector2d{target.x, target.y}).distanceTo(wanted[i].inModel), 1e-6);
    }
  }
}

TEST_F(Dgnio, NamesTheEntityThatEndsAnExport) {
  writeFile(L"old.dgn", "kept");
  for (const bool isInBlock : {false, true}) {
    Drawing source;
    source.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
    const KyDbObjectId gone = source.addBlock(L"Gone"), door = source.addBlock(L"Door");
    // In the second pass the bad reference sits in Door, which is not placed anywhere. The export
    // fails all the same, since the definitions of blocks are converted too.
    const KyDbObjectId reference = source.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), gone),
                                              isInBlock ? door : source.database.modelSpaceId());
    // Erased after the reference was made, so the reference is left without a block to show.
    ASSERT_EQ(Drawing::write<KyDbObject>(gone)->erase(), Status::Ok);
    ASSERT_EQ(source.database.saveAs(path(L"plan.dwg")), Status::Ok);
    // The handle is what a user can search for in a CAD program, and it is the same in the saved
    // drawing as here.
    const std::string entity = "KyDbBlockReference " + kydbPeek<KyDbObject>(reference)->handleText().toUtf8();
    const std::string place = isInBlock ? " in block Door" : " in layout Model";
    EXPECT_EQ(run("export plan.dwg old.dgn --v8"),
              std::pair(1, "dgnio: plan.dwg: " + entity + place + " cannot be converted (status 1016)\n"));
    EXPECT_EQ(readFile(L"old.dgn"), "kept");
  }
}

// Whoever converts only what has changed would take it for whole.
TEST_F(Dgnio, LeavesNoPartOfANewDesignWhenItFails) {
  Drawing part, site;
  ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&site.database, path(L"part.dwg"), L"part", block), Status::Ok);
  site.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  ASSERT_EQ(run("export site.dwg old.dgn").first, 0);
  // The first export has written part.dgn beside the design of the site. Now it can't be replaced,
  // so the next export fails at its reference.
  std::filesystem::permissions(folder() + "/part.dgn", std::filesystem::perms::owner_read);
  EXPECT_EQ(run("export site.dwg new.dgn --overwrite").first, 1);
  // The site itself could have been converted, but a design whose reference is out of date must
  // not stay behind as if the run had succeeded.
  EXPECT_FALSE(std::filesystem::exists(folder() + "/new.dgn"));
}

// Likewise. Its sheet can't be replaced.
TEST_F(Dgnio, AnOldDesignKeepsItsDateWhenAnExportFails) {
  Drawing plan;
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A4", layout, sheet, &plan.database), Status::Ok);
  ASSERT_EQ(kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 297, 210), Status::Ok);
  // Both spaces get a line, so the export makes two files: house.dgn and one for the sheet.
  for (const KyDbObjectId space : {plan.database.modelSpaceId(), sheet})
    plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{7, 0, 0}), space);
  ASSERT_EQ(plan.database.saveAs(path(L"house.dwg")), Status::Ok);
  ASSERT_EQ(run("export house.dwg house.dgn").first, 0);
  const auto yesterday = std::filesystem::file_time_type::clock::now() - std::chrono::hours(24);
  // Set back by a day, so that any writing to the file would be seen in its date, even if the old
  // content were put back afterwards.
  std::filesystem::last_write_time(folder() + "/house.dgn", yesterday);
  std::filesystem::permissions(folder() + "/house - A4.dgn", std::filesystem::perms::owner_read);
  const std::string before = readFile(L"house.dgn");
  EXPECT_EQ(run("export house.dwg house.dgn --overwrite").first, 1);
  EXPECT_EQ(readFile(L"house.dgn"), before);
  // The second allows for file systems that store times more coarsely than the clock counts.
  EXPECT_LT(std::filesystem::last_write_time(folder() + "/house.dgn"), yesterday + std::chrono::seconds(1));
}

TEST_F(Dgnio, TakesParagraphsApartWhenAskedTo) {
  Drawing plan;
  auto text = std::make_unique<KyDbMText>();
  // \P is the mark for a new paragraph in such a text, so it has two of them.
  text->setContents(L"one\\Ptwo");
  plan.add(std::move(text));
  ASSERT_EQ(plan.database.saveAs(path(L"notes.dwg")), Status::Ok);
  ASSERT_EQ(run("export notes.dwg notes.dgn").first, 0);
  // As a rule the text returns as one entity with both paragraphs; with the option there are
  // single texts. The line break and the blank around each name keep one kind from being taken for
  // the other.
  for (const auto& [option, kind] : {std::pair{"", "\nKyDbMText "}, {" --explode-text", "\nKyDbText "}}) {
    ASSERT_EQ(run(std::string("import notes.dgn back.dwg") + option).first, 0);
    EXPECT_NE(readFile(L"back.dwg").find(kind), std::string::npos) << option;
  }
}
