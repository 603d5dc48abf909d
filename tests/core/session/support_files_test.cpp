// The host's support files, and the paths that are made from names in drawings and design files.
#include "core/session/support_files.h"

#include <filesystem>

#include "core/session/session.h"
#include "core/session/trans_context.h"
#include "core/values/hatch_patterns.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "tests/support/host_fixture.h"

namespace {

struct SupportFiles : HostFixture {
  SupportFiles() {
    for (const char* root : {"/first", "/second"}) std::filesystem::create_directories(folder() + root + "/support");
    hostServices().setRootFolders(path(L"first"), path(L"second\\"));
    hostServices().setProgramName(L"host");
    (void)drawing.setMeasurement(1);
  }
  KyDbDatabase drawing;
  MsTransContext context{&drawing, nullptr, TransDirection::Import, nullptr};
};

TEST_F(SupportFiles, TheSettingsFileLiesWhereTheHostSaysAndIsMadeWhenMissing) {
  EXPECT_EQ(getSettingsFilePath(), path(L"first\\support\\DgnSetups.ini"));
  EXPECT_EQ(readFile(L"first/support/DgnSetups.ini"), "");
  writeFile(L"second/DgnSetups.ini", "kept");
  // Both spellings of the folder must give one path, and neither call may empty a file that is
  // already there.
  for (const wchar_t* chosen : {L"second", L"second\\"}) {
    hostServices().setSystemVariable(L"DGNMAPPINGPATH", path(chosen));
    EXPECT_EQ(getSettingsFilePath(), path(L"second\\DgnSetups.ini"));
  }
  EXPECT_EQ(readFile(L"second/DgnSetups.ini"), "kept");
}

TEST_F(SupportFiles, ThePatternFileFollowsTheMeasurementAndIsSoughtInBothRoots) {
  KyString place, name;
  EXPECT_EQ(findPatFile(place, name), Status::FileNotFound);
  writeFile(L"second/support/hostiso.pat", "*P1\r\n45,0,0,0,1\r\n");
  // The measurement picks the name before the roots are searched: host.pat in the first root does
  // not win over hostiso.pat in the second.
  writeFile(L"first/support/host.pat", "");
  EXPECT_EQ(findPatFile(place, name), Status::Ok);
  EXPECT_EQ(place + name, path(L"second\\support\\hostiso.pat"));

  MsHatchPatterns patterns;
  loadPatFile(patterns);
  loadPatFile(patterns);
  EXPECT_EQ(patterns.size(), 1u);

  (void)drawing.setMeasurement(0);
  EXPECT_EQ(findPatFile(place, name), Status::Ok);
  EXPECT_EQ(place + name, path(L"first\\support\\host.pat"));
}

// The empty hostiso.pat fixes the folder: pattern files are written beside it, in first/support.
struct PatternWriting : SupportFiles {
  PatternWriting() { writeFile(L"first/support/hostiso.pat", ""); }
  static MsHatchPattern pattern(const KyString& name, double angle = 45) {
    return {name, {{angle, 0, 0, 0, 0.125, {}}}};
  }
  MsTransSession session;
};

// The first 45 degree pattern takes P, and an equal one shares it. At 30 degrees P is taken by
// something else, so P1 is made, and 60 degrees goes on to P2. 390 is 30 plus a full turn and
// finds P1 again.
TEST_F(PatternWriting, ANameThatStandsForAnotherPatternGetsANumber) {
  const struct {
    double angle;
    const wchar_t* name;
  } cases[] = {{45, L"P"}, {45, L"P"}, {30, L"P1"}, {60, L"P2"}, {390, L"P1"}};
  for (const auto& c : cases) {
    MsHatchPattern written = pattern(L"P", c.angle);
    EXPECT_EQ(writePatFile(written), Status::Ok);
    EXPECT_EQ(written.name, c.name) << c.angle;
  }
  EXPECT_EQ(readFile(L"first/support/P.pat"), "*P\r\n45,0,0,0,0.125\r\n");
  EXPECT_EQ(readFile(L"first/support/P1.pat"), "*P1\r\n30,0,0,0,0.125\r\n");
}

// P.pat holds 30 degrees from the start, so 45 becomes P1. Deleting P1.pat does not free the
// number: the session remembers the name, and the next new pattern becomes P2.
TEST_F(PatternWriting, EachFileIsLookedAtOnce) {
  writeFile(L"first/support/P.pat", "*P\r\n30,0,0,0,0.125\r\n");
  for (const double angle : {45, 30, 45}) {
    MsHatchPattern written = pattern(L"P", angle);
    EXPECT_EQ(writePatFile(written), Status::Ok);
    EXPECT_EQ(written.name, angle == 30 ? L"P" : L"P1");
    ASSERT_TRUE(deleteFile(path(L"first\\support\\P1.pat")));
  }
  // Numbers are written without an exponent and without the noise behind 1000000. The two patterns
  // differ by less than 0.00001 in one offset and still count as different, hence P2 and P3.
  MsHatchPattern small{L"P", {{0, 1e6 + 1e-10, 0, 0, 4.2e-6, {}}}}, other = small;
  other.lines[0].offsetY = 1.23e-5;
  ASSERT_EQ(writePatFile(small), Status::Ok);
  ASSERT_EQ(writePatFile(other), Status::Ok);
  EXPECT_EQ(readFile(L"first/support/P2.pat"), "*P2\r\n0,1000000,0,0,0.0000042\r\n");
  EXPECT_EQ(readFile(L"first/support/P3.pat"), "*P3\r\n0,1000000,0,0,0.0000123\r\n");
}

TEST_F(PatternWriting, AFailedWriteIsReportedAndLeavesNoFile) {
  const KyString file = path(L"first\\support\\P.pat");
  failWrites(file, 3);
  MsHatchPattern written = pattern(L"P");
  EXPECT_EQ(writePatFile(written), Status::FileNotFound);
  // A partial file left here would occupy the name P for later patterns.
  EXPECT_FALSE(fileExists(file));
}

TEST_F(PatternWriting, ANameCannotLeadOutOfTheSupportFolder) {
  // The backslash, slash, colon and tab each turn into an underscore. The two dots may stay, since
  // without a separator behind them they are part of a plain file name.
  MsHatchPattern written = pattern(L"..\\a/b:c\t");
  EXPECT_EQ(writePatFile(written), Status::Ok);
  EXPECT_EQ(written.name, L".._a_b_c_");
  EXPECT_TRUE(fileExists(path(L"first\\support\\.._a_b_c_.pat")));
}

TEST_F(SupportFiles, AReferenceIsConvertedAgainAsModeAndUserSay) {
  using Reply = MsReportRecord::Reply;
  struct User {
    Reply reply;
    bool goesOn;
  };
  const MsReportCallback ask = [](MsReportRecord* record, void* user) -> std::uint8_t {
    record->reply = static_cast<User*>(user)->reply;
    return static_cast<User*>(user)->goesOn;
  };
  // All and None decide alone. Under Ask, operation 1 converts and 0 does not, whatever the user
  // would reply; with 2 the reply counts. If the callback returns false, the call returns false
  // too and the path is not noted as handled.
  struct {
    ConversionMode mode;
    std::uint32_t operation;
    User user;
    bool reconvert;
  } cases[] = {
      {ConversionMode::All, 0, {Reply::No, true}, true},   {ConversionMode::None, 1, {Reply::Yes, true}, false},
      {ConversionMode::Ask, 1, {Reply::No, true}, true},   {ConversionMode::Ask, 0, {Reply::Yes, true}, false},
      {ConversionMode::Ask, 2, {Reply::Yes, true}, true},  {ConversionMode::Ask, 2, {Reply::No, true}, false},
      {ConversionMode::Ask, 2, {Reply::Yes, false}, false}};
  for (auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    MsTransSession session;
    const MsReportScope scope(ask, &c.user);
    setCurrentConversionMode(c.mode);
    // Starting from the opposite value exposes a call that leaves the result unset.
    bool reconvert = !c.reconvert;
    EXPECT_EQ(shouldReconvertReference(path(L"a.dgn"), c.operation, reconvert), c.user.goesOn);
    EXPECT_EQ(reconvert, c.reconvert);
    EXPECT_EQ(session.nameMaps().isHandledReferencePath(path(L"a.dgn")), c.user.goesOn);
  }
}

// The base file lies three folders deep, in C:\a\b\Ж. Two steps up lead to C:\a; four would pass
// the root, so that path comes back unchanged. Forward slashes become backslashes on the way.
TEST(Paths, RelativeOnesAreResolvedAgainstTheirBaseFile) {
  const struct {
    const wchar_t *path, *resolved;
  } cases[] = {{L"..\\..\\ref.dgn", L"C:\\a\\ref.dgn"},
               {L"../x\\ref.dgn", L"C:\\a\\b\\x\\ref.dgn"},
               {L"./ref.dgn", L"C:\\a\\b\\\u0416\\ref.dgn"},
               {L"\u4E2D.dgn", L"C:\\a\\b\\\u0416\\\u4E2D.dgn"},
               {L"D:\\x.dgn", L"D:\\x.dgn"},
               {L"..\\..\\..\\..\\ref.dgn", L"..\\..\\..\\..\\ref.dgn"}};
  for (const auto& c : cases) EXPECT_EQ(resolveRelativePath(c.path, L"C:\\a\\b\\\u0416\\m.dgn"), c.resolved);

  // A single leading backslash still counts as relative. Blank text, a drive behind spaces, a
  // server path and a URL in capitals do not.
  for (const wchar_t* path : {L"..\\a.dgn", L"a.dgn", L"\\a.dgn"}) EXPECT_TRUE(isRelativePath(path)) << path;
  for (const wchar_t* path : {L"  ", L" C:\\a.dgn", L"\\\\server\\a.dgn", L"HTTPS://server/a.dgn"})
    EXPECT_FALSE(isRelativePath(path)) << path;
}

TEST(Paths, NewFilesGetFreeNamesBesideTheirDrawing) {
  const KyString plan = L"C:\\a\\plan.dwg";
  EXPECT_EQ(makeLayoutFileName(plan, L"Model", true), plan);
  EXPECT_EQ(makeLayoutFileName(plan, L"Sheet1", false), L"C:\\a\\plan - Sheet1.dgn");
  EXPECT_EQ(makeLayoutFileName(plan, L"x\\..\\../D:\n", false), L"C:\\a\\plan - x_.._.._D__.dgn");
  // A.dwg is taken, and a1.dwg blocks A1 because case is ignored, so 2 is the first free number.
  EXPECT_EQ(makeUniqueFileName(L"", L"A", L".dwg", {L"A.dwg", L"a1.dwg"}), L"A2.dwg");
}

}  // namespace
