// What a host gets of references that the program at the command line does not ask for.
#include <filesystem>
#include <set>

#include "common/references/nested_attachments.h"
#include "core/session/reference_files.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/system/folders.h"
#include "tests/support/attached_plans.h"
#include "tests/support/conversion_fixture.h"
#include "tests/support/images.h"
#include "tests/support/notes.h"
#include "tests/support/sub_unit_import.h"

namespace fs = std::filesystem;

namespace {

// Runs each TEST_P below once with false and once with true. The parameter goes to the saving of
// the plans and to DGNExport, so both kinds of design file face the same expectations. Where a
// result differs between them, the test asks GetParam() itself.
class HostReferences : public ConversionFixture, public testing::WithParamInterface<bool> {
 protected:
  // Writes two designs: a site with one line from (0,0,0) to (1,0,0), and a plan without lines of
  // its own that attaches a file at (0,3,0). A line seen in the plan's drawing has therefore come
  // through the reference. folderName is put straight before the file name, so it must end with a
  // backslash. With another name in attached, site.dgn is still written but not attached.
  void savePlan(const KyString& folderName = {}, const std::string& attached = "site.dgn") const {
    Plan{.lines = {{{0, 0, 0}, {1, 0, 0}}}}.save(path(folderName + L"site.dgn"), GetParam());
    Plan{.lines = {}, .attachments = {{.file = attached, .at = {0, 3, 0}}}}.save(path(folderName + L"plan.dgn"),
                                                                                 GetParam());
  }
  const KyDbBlockTableRecord& block() const {
    return *kydbPeek<KyDbBlockTableRecord>(only<KyDbBlockReference>().block());
  }
  // Names without their paths, subfolders included but not what lies in them. It is a set because
  // directory_iterator promises no order, and tests compare the folder before and after.
  std::set<std::string> files() const {
    std::set<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder())) names.insert(entry.path().filename());
    return names;
  }
  // Makes its drawing, so that the host is asked about that the next time.
  void importAsReference(const std::string& design) {
    // This plan is a throwaway. What counts is the drawing of the reference that its import leaves
    // in the folder, such as asks.dwg for asks.dgn.
    Plan{.lines = {}, .attachments = {{.file = design}}}.save(path(L"before.dgn"), GetParam());
    Drawing before;
    EXPECT_EQ(importFile(path(L"before.dgn"), before), Status::Ok);
  }
  // Runs that within the conversion, whenever the host is asked about a drawing that is there.
  Status importAsking(const KyString& name, std::function<void()> onQuestion) {
    const DgnFileHandle file = DGNLoadFile(path(name), KyString(), 0x80000000, 1);
    const DgnItemHandle item = DGNGetItem(file, 0);
    const MsDgnImportOptions options;
    // The lambda captures nothing, so the address of onQuestion travels through the data pointer.
    // Every record is answered with 1, whether it is a question or not.
    const auto answer = [](MsReportRecord* record, void* data) -> std::uint8_t {
      if (record->kind == MsReportRecord::Kind::Question) (*static_cast<std::function<void()>*>(data))();
      return 1;
    };
    const Status status = DGNConvertItemEx2(item, &options, &drawing.database, answer, &onQuestion);
    // The item is closed before the file it came from, and both are closed after a failed
    // conversion too, since the status is returned last.
    EXPECT_EQ(DGNCloseItem(item), Status::Ok);
    EXPECT_EQ(DGNCloseFile(file), Status::Ok);
    return status;
  }
  // The site's line moved by the attachment point: (0,0,0) to (1,0,0), plus (0,3,0).
  bool showsTheSite() const { return shows(visibleLines(drawing.database), {0, 3, 0}, {1, 3, 0}); }
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Versions, HostReferences, testing::Bool());

TEST_P(HostReferences, TheDrawingGoesToTheFirstFolderThatTakesIt) {
  for (const char* name : {"/archive", "/documents"}) fs::create_directory(folder() + name);
  savePlan(L"archive\\");
  // Without the write permission the designs in the folder can still be read, but no drawing can
  // be created beside them. The plans must therefore be saved before this. The folder named in the
  // options was never created, which leaves the documents folder.
  fs::permissions(folder() + "/archive", fs::perms::owner_read | fs::perms::owner_exec);
  MsDgnImportOptions options;
  options.drawingFolder = path(L"nowhere");
  setFolder(SystemFolder::Documents, path(L"documents"));
  EXPECT_EQ(importFile(path(L"archive\\plan.dgn"), drawing, options), Status::Ok);
  // Removing files from a folder needs write permission on it, so the rights come back before the
  // test ends.
  fs::permissions(folder() + "/archive", fs::perms::owner_all);
  EXPECT_EQ(block().path(), path(L"documents\\site.dwg"));
  EXPECT_EQ(block().name(), L"site - Default");
  EXPECT_TRUE(showsTheSite());
}

// Whatever lies there of an earlier import, in whatever units. The survey does not show through the site.
TEST_P(HostReferences, AnItemComesWithItsReferencesBoundAsTheyAreNow) {
  savePlan();
  // Leaves a drawing of the site as it is now, with a line that ends at x = 1. The site is then
  // saved anew with a line to x = 2, so a stale drawing would show in the bound result.
  ASSERT_EQ(importFile(path(L"plan.dgn"), drawing), Status::Ok);
  Plan{.lines = {{{0, 8, 0}, {1, 8, 0}}}}.save(path(L"survey.dgn"), GetParam());
  Plan{.lines = {{{0, 0, 0}, {2, 0, 0}}}, .attachments = {{.file = "survey.dgn"}}}.save(path(L"site.dgn"), GetParam());
  const std::set<std::string> before = files();
  // The units change there and back, so that a result kept from one round would be wrong in the
  // next.
  for (const std::uint8_t inMetres : {1, 0, 1}) {
    Drawing bound;
    EXPECT_EQ(importBound(path(L"plan.dgn"), bound.database, {.masterUnits = inMetres}), Status::Ok);
    // The site's line lies at y = 3 and ends at x = 2 in metres, and at y = 3000 and x = 2000
    // otherwise.
    const double unit = inMetres ? 1 : 1000;
    const std::vector<ShownLine> lines = visibleLines(bound.database);
    EXPECT_TRUE(shows(lines, {0, 3 * unit, 0}, {2 * unit, 3 * unit, 0}));
    EXPECT_EQ(lines.size(), GetParam() ? 2u : 1u);
    // Bound content belongs to the drawing itself, so no block may still refer to another file.
    EXPECT_TRUE(findReferenceBlocks(bound.database).empty());
  }
  EXPECT_EQ(files(), before);
}

// The host converts another plan with the same site while it is asked about a drawing.
TEST_P(HostReferences, WhatIsBoundWithinAnImportLeavesItWhole) {
  savePlan();
  Plan{.lines = {}}.save(path(L"first.dgn"), GetParam());
  // The order matters: first.dgn is attached before the site, so the question about its drawing
  // comes while the site is still to be done.
  Plan{.lines = {}, .attachments = {{.file = "first.dgn"}, {.file = "site.dgn", .at = {0, 3, 0}}}}.save(
      path(L"outer.dgn"), GetParam());
  importAsReference("first.dgn");
  Drawing other;
  const auto convertOther = [&] { EXPECT_EQ(importBound(path(L"plan.dgn"), other.database), Status::Ok); };
  EXPECT_EQ(importAsking(L"outer.dgn", convertOther), Status::Ok);
  EXPECT_EQ(visibleLines(other.database).size(), 1u);
  EXPECT_TRUE(showsTheSite());
  // Binding writes no files, as the test above shows, so this drawing comes from the outer import,
  // which has to make it in spite of the conversion in between.
  EXPECT_TRUE(files().contains("site.dwg"));
}

// The drawing of b is in the making, and an empty one in its place would stay there when the program is stopped.
TEST_P(HostReferences, ARingLeavesNoEmptyDrawingOnTheWay) {
  Plan{.lines = {}, .attachments = {{.file = "b.dgn"}, {.file = "asks.dgn"}}}.save(path(L"a.dgn"), GetParam());
  Plan{.lines = {}, .attachments = {{.file = "a.dgn"}}}.save(path(L"b.dgn"), GetParam());
  Plan{.lines = {}}.save(path(L"asks.dgn"), GetParam());
  importAsReference("asks.dgn");
  std::set<std::string> onTheWay;
  // Gathers the names over all questions, so a file that was there at just one of them is still
  // noticed.
  const auto look = [&] { onTheWay.merge(files()); };
  EXPECT_EQ(importAsking(L"a.dgn", look), Status::Ok);
  // Proves that the host was asked at all. Without it, the next expectation would also hold for a
  // callback that never ran.
  EXPECT_TRUE(onTheWay.contains("asks.dwg"));
  EXPECT_FALSE(onTheWay.contains("b.dwg"));
  EXPECT_TRUE(files().contains("b.dwg"));
}

// Its user can save it in another folder.
TEST_P(HostReferences, AUsedDrawingNamesThemByTheirFullPaths) {
  savePlan();
  // The site's drawing lies in the same folder as this one, so a relative path would do; the full
  // one is expected because the drawing is in use.
  drawing.database.setFilename(path(L"house.dwg"));
  MsDgnImportOptions options;
  options.drawingUse = MsDgnImportOptions::kIntoUsedDrawing;
  ASSERT_EQ(importFile(path(L"plan.dgn"), drawing, options), Status::Ok);
  EXPECT_EQ(block().path(), path(L"site.dwg"));
}

// With another run, while this one makes a drawing of the site.
TEST_P(HostReferences, WhatTheUserImportsByNameMeanwhileStays) {
  Plan{.lines = {}}.save(path(L"asks.dgn"), GetParam());
  // The site attaches asks.dgn so that a question falls into the making of the site's own drawing.
  // The user's import below leaves the asks.dwg that the question is about.
  Plan{.lines = {{{0, 0, 0}, {1, 0, 0}}}, .attachments = {{.file = "asks.dgn"}}}.save(path(L"site.dgn"), GetParam());
  Plan{.lines = {}, .attachments = {{.file = "site.dgn", .at = {0, 3, 0}}}}.save(path(L"plan.dgn"), GetParam());
  Drawing users;
  users.database.setFilename(path(L"site.dwg"));
  ASSERT_EQ(importFile(path(L"site.dgn"), users), Status::Ok);
  // Called twice: first to learn what the saved file looks like, then from within the import.
  // Comparing the two rests on one database giving the same bytes at each saving.
  const auto import = [&] { EXPECT_EQ(users.database.saveAs(path(L"site.dwg")), Status::Ok); };
  import();
  const std::string before = readFile(L"site.dwg");
  // The import must find no drawing of the site when it starts, or it would not make one of its
  // own.
  fs::remove(folder() + "/site.dwg");
  EXPECT_EQ(importAsking(L"plan.dgn", import), Status::Ok);
  // Compared inside EXPECT_TRUE so that a failure does not print the whole binary file.
  EXPECT_TRUE(readFile(L"site.dwg") == before);
  EXPECT_TRUE(showsTheSite());
}

TEST_P(HostReferences, AnAttachedDrawingIsTakenAsItIs) {
  Drawing site;
  site.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  savePlan({}, "site.dwg");
  ASSERT_EQ(importFile(path(L"plan.dgn"), drawing), Status::Ok);
  // The site.dgn beside it holds the same line, so the picture alone cannot tell which file was
  // used. The name can: a converted site.dgn gives "site - Default".
  EXPECT_EQ(block().name(), L"site");
  EXPECT_TRUE(showsTheSite());
}

// A drawing that cannot be written ends the whole import, with a single note and no partial file
// left. Compare the next test, where the import goes on without the reference.
TEST_P(HostReferences, AnImportEndsWhenADrawingFindsNoRoom) {
  savePlan();
  failWrites(path(L"site.dwg"), 100);
  const std::vector<KyString> notes =
      notesOf([&] { EXPECT_EQ(importFile(path(L"plan.dgn"), drawing), Status::WriteFailed); });
  EXPECT_EQ(notes, std::vector{path(L"site.dwg") + L": the drawing of this reference could not be written."});
  EXPECT_FALSE(fs::exists(folder() + "/site.dwg"));
}

// No disk takes the name of its drawing, however much room there is.
TEST_F(ConversionFixture, AReferenceWithTooLongANameCostsItselfAlone) {
  // With its ending the name has 250 characters, which is below the usual limit of 255, so the
  // plan itself can be saved.
  const std::string name = std::string(246, 'n') + ".dgn";
  const KyString plan = path(KyString::fromUtf8(name));  // which attaches itself
  Plan{.lines = {{{0, 5, 0}, {1, 5, 0}}}, .attachments = {{.file = name}}}.save(plan, true);
  const std::vector<KyString> notes = notesOf([&] { EXPECT_EQ(importFile(plan, drawing), Status::Ok); });
  EXPECT_EQ(notes.size(), 2u);
  EXPECT_EQ(visibleLines(drawing.database).size(), 1u);
}

// The second reference cannot be written, after the first was.
TEST_P(HostReferences, AnExportThatFailsLeavesOldFilesWhole) {
  for (const wchar_t* name : {L"first", L"second"}) {
    KyDbObjectId id;
    ASSERT_EQ(KyDbDatabase().saveAs(path(KyString(name) + L".dwg")), Status::Ok);
    ASSERT_EQ(attachXref(&drawing.database, path(KyString(name) + L".dwg"), name, id), Status::Ok);
    drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), id));
  }
  // The first export succeeds and makes the old files that the second one must not harm.
  ASSERT_EQ(DGNExport(target().c_str(), MsDgnExportOptions(), &drawing.database, nullptr, GetParam()), Status::Ok);
  const std::string second = readFile(L"second.dgn"), out = readFile(L"out.dgn");
  // Two ways to fail: a write that breaks off, and a file that is write-protected from the start.
  // The note names a reason for the latter alone.
  if (GetParam()) {
    failWrites(path(L"second.dgn"), 0);
  } else {
    fs::permissions(folder() + "/second.dgn", fs::perms::owner_read);
  }
  MsDgnExportOptions options;
  options.conversionMode = 1;
  const std::vector<KyString> notes = notesOf([&] {
    EXPECT_EQ(DGNExport(target().c_str(), options, &drawing.database, nullptr, GetParam()), Status::WriteFailed);
  });
  const KyString reason = GetParam() ? L"." : L": it is write-protected.";
  EXPECT_EQ(notes, std::vector{path(L"second.dgn") + L": the design of this reference could not be written" + reason});
  EXPECT_TRUE(readFile(L"second.dgn") == second);
  // The main design was free to be written, yet it stays as it was because one of its references
  // failed.
  EXPECT_TRUE(readFile(L"out.dgn") == out);
  std::set<std::string> names = files();
  names.erase("first.dgn");  // complete, and may stay
  // The full list also shows that no temporary file is left behind.
  EXPECT_EQ(names, (std::set<std::string>{"DgnSetups.ini", "first.dwg", "second.dwg", "second.dgn", "out.dgn"}));
}

TEST_F(ConversionFixture, BlocksThatDoubleAnImageAtEveryStepComeToAnEnd) {
  loadImageModule();
  KyDbObjectId inner = drawing.addBlock(L"holder");
  drawing.add(std::make_unique<KyDbRasterImage>(), inner);
  // Every level holds two references to the one below, so 40 levels lead to the single image by
  // 2^40 ways, about a million million. Following them all would not end in useful time.
  for (int level = 0; level < 40; ++level) {
    const KyDbObjectId outer = drawing.addBlock(KyString().format(L"level%d", level));
    for (const double x : {0.0, 1.0})
      drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{x, 0, 0}, inner), outer);
    inner = outer;
  }
  MsAttachmentBlocks known;
  MsNestedAttachments found;
  EXPECT_EQ(collectNestedAttachments(KyDbBlockReference(KyGePoint3d(), inner), {}, known, found), Status::Ok);
  // The search has to stop by itself and still report Ok: it keeps many finds, but far fewer than
  // there are.
  EXPECT_GT(found.size(), 10'000u);
  EXPECT_LT(found.size(), 100'000u);
}
