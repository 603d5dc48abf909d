/*
 * Checks how line styles of a design become linetype records of a drawing. Standard styles go by
 * number, and named ones are looked for in a translator module, among the built-in styles, in the
 * drawing and in the host's linetype file. Both fixtures keep an import context alive, through
 * which the conversion finds the drawing and the design file. The count of posted elements in the
 * design file shows how many records were really made.
 */
#include "core/values/line_styles.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "core/session/posting.h"
#include "core/session/scopes.h"
#include "core/values/line_style_bridge.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/host_fixture.h"

namespace {

// The context points to the drawing and the file, so both are declared before it and outlive it.
struct StandardLinetypes : testing::Test {
  KyDbObjectId linetypeOf(std::uint32_t lineStyle, double unit = 100.0) {
    KyDbObjectId id;
    EXPECT_EQ(generateStandardLinetype(unit, lineStyle, id), Status::Ok);
    return id;
  }
  KyDbDatabase drawing;
  FakeDesignFile file;
  MsTransContext context{&drawing, &file, TransDirection::Import, nullptr};
};

TEST_F(StandardLinetypes, ScaleWithTheUnitAndAreMadeOnce) {
  for (std::uint32_t style = 1; style <= 7; ++style) {
    const KyDbObjectId id = linetypeOf(style);
    const KyDbOpened<KyDbLinetypeTableRecord> record(id, OpenMode::Read);
    ASSERT_TRUE(record) << style;
    EXPECT_EQ(record->name(), L"DGN" + KyString(std::to_wstring(style)));
    // Gaps are stored as negative lengths, so the absolute values have to add up to the length of
    // the pattern.
    double length = 0.0;
    for (int i = 0; i < record->numDashes(); ++i) length += std::abs(record->dashLengthAt(i));
    EXPECT_NEAR(record->patternLength(), length, 1e-12);
    // Asking again with a unit of 1 instead of 100 returns the record already made, so the first
    // unit used in a drawing settles the lengths.
    EXPECT_EQ(linetypeOf(style, 1.0), id);
  }
  const KyDbOpened<KyDbLinetypeTableRecord> dashDot(linetypeOf(4), OpenMode::Read);
  // The loop made this record with a unit of 100, and that is where 1.6 and -0.4 come from.
  EXPECT_DOUBLE_EQ(dashDot->patternLength(), 1.6);
  EXPECT_DOUBLE_EQ(dashDot->dashLengthAt(3), -0.4);
}

TEST_F(StandardLinetypes, AnythingElseIsASolidLine) {
  // Zero, the first number past the seven styles and one too large for a signed 32-bit integer all
  // succeed and give Continuous.
  for (std::uint32_t style : {0u, 8u, 4000000000u}) {
    const KyDbOpened<KyDbLinetypeTableRecord> record(linetypeOf(style), OpenMode::Read);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->name(), L"Continuous");
  }
}

// ---- Named styles

// The host's linetype file knows "Fence". A translator is there only for the tests that load one.
struct NamedLinetypes : HostFixture {
  NamedLinetypes() {
    std::filesystem::create_directory(folder() + "/support");
    // Both files get the same entry, so that Fence is found whichever of the two is read.
    for (const wchar_t* name : {L"support/default.lin", L"support/defaultiso.lin"})
      writeFile(name, "*Fence,From the host\nA,1,-1\n");
    hostServices().setRootFolders(path(L""), path(L""));
    file.setActiveModel(&model);
    // Gives the design file a fallback linetype, which a mere lookup returns when it finds
    // nothing.
    file.continuous = drawing.continuousLinetypeId();
  }
  // The entry points and the limit are set through free functions and not held by the fixture, so
  // they are reset here to keep them from reaching the next test.
  ~NamedLinetypes() override {
    lsTransLoadEntryPoints(false, nullptr);
    setImportElementLimit(0);
  }
  // The style is the name in the design, and the name is the one wanted for the record. The two
  // may differ, and the record comes back open for reading.
  KyDbOpened<KyDbLinetypeTableRecord> convert(const KyString& style, const KyString& name,
                                              LinetypeSearch search = LinetypeSearch::CreateWhenMissing) {
    KyDbObjectId id;
    EXPECT_EQ(convertLineStyleDgn2Dwg(style, name, id, DgnFileKind::V7, nullptr, search), Status::Ok);
    return {id, OpenMode::Read};
  }
  MsTransSetupScope setup;
  KyDbDatabase drawing;
  FakeDesignFile file{L"C:\\plan.dgn", DgnFormat::V7};
  // Refers to a model that the file owns, so it must be declared after the file.
  FakeModel& model = file.addModel(L"Plan");
  MsTransContext context{&drawing, &file, TransDirection::Import, nullptr};
};

TEST_F(NamedLinetypes, BuiltInNamesAreSpeltExactly) {
  // A result of 0 means that the style is not built in. Blanks and case count: "{ Leader Line}" is
  // style 20, but one more blank before the brace makes it unknown.
  const std::pair<const wchar_t*, int> cases[] = {
      {L"( Border )", 1},      {L"{ Cable / Tele }", 12}, {L"{ Cable Tele }", 12}, {L"{ Leader Line}", 20},
      {L"{ Leader Line }", 0}, {L"{ Wide Dash }", 26},    {L"( dashed )", 0}};
  for (auto [name, number] : cases) EXPECT_EQ(getBuiltInIndex(name), number) << name;
}

TEST_F(NamedLinetypes, DashesAndLettersOfBuiltInStylesCountInMasterUnits) {
  // The unit is the number of drawing units in a master unit. With tenths it is 10, so the pattern
  // of 17 becomes 170; a foot drawn in inches gives 12, so the gap of 1.5 becomes 18.
  const struct {
    const wchar_t* name;
    double master, sub;  // in metres
    bool masterUnits;
    double unit;
  } cases[] = {
      {L"Metres", 1.0, 0.1, true, 1.0}, {L"Tenths", 1.0, 0.1, false, 10.0}, {L"Inches", 0.3048, 0.0254, true, 12.0}};
  model.settings.subNumerator = 1.0;
  for (const auto& c : cases) {
    model.settings.masterDenominator = c.master, model.settings.subDenominator = c.sub;
    currentTransSetup()->setMasterUnits(getDirectionFlag(), c.masterUnits);
    // Each case asks for another name, as a record that exists would be returned with its old
    // lengths.
    const auto cable = convert(L"{ Cable Tele }", c.name);
    ASSERT_TRUE(cable);
    EXPECT_EQ(cable->name(), c.name);
    EXPECT_EQ(cable->comments(), L"Cable/Telephone - Compound");
    ASSERT_EQ(cable->numDashes(), 6);
    EXPECT_DOUBLE_EQ(cable->dashLengthAt(1), -1.5 * c.unit);
    EXPECT_DOUBLE_EQ(cable->patternLength(), 17.0 * c.unit);
    EXPECT_EQ(cable->textAt(4), L"T");
    EXPECT_FALSE(cable->shapeStyleAt(4).isNull());
    EXPECT_DOUBLE_EQ(cable->shapeScaleAt(4), c.unit);
    EXPECT_DOUBLE_EQ(cable->shapeOffsetAt(4).x, -0.3 * c.unit);
  }
  EXPECT_EQ(file.getPostedCount(), 3u);
}

TEST_F(NamedLinetypes, OtherStylesComeFromTheDrawingOrTheHostsFileOrKeepTheirName) {
  const KyDbObjectId fence = convert(L"Fence", L"Fence")->objectId();
  // The record is found by the wanted name, though the style is another one.
  EXPECT_EQ(convert(L"Another", L"Fence")->objectId(), fence);
  EXPECT_EQ(convert(L"Fence", L"Fence")->comments(), L"From the host");
  const KyDbObjectId hedge = convert(L"Hedge", L"Hedge")->objectId();
  // An unknown style still gets a record, without dashes, so that its name is not lost.
  EXPECT_EQ(kydbPeek<KyDbLinetypeTableRecord>(hedge)->numDashes(), 0);
  EXPECT_EQ(kydbPeek<KyDbLinetypeTableRecord>(hedge)->name(), L"Hedge");
  // The style already has its record, so the new name Hedge1 is not used.
  EXPECT_EQ(convert(L"Hedge", L"Hedge1")->objectId(), hedge);
  EXPECT_EQ(convert(L"( Dashed )", L"Dashed", LinetypeSearch::LookUpOnly)->objectId(), file.continuous);
  // Only Fence and Hedge were made; the repeated calls and the lookup posted nothing.
  EXPECT_EQ(file.getPostedCount(), 2u);
}

TEST_F(NamedLinetypes, NothingIsMadeBeyondTheElementLimit) {
  setImportElementLimit(1);
  // With 2 posted and 1 allowed, even a built-in style is refused, and the id stays null.
  file.setPostedCount(2);
  KyDbObjectId id;
  EXPECT_EQ(
      convertLineStyleDgn2Dwg(L"( Dot )", L"Dot", id, DgnFileKind::V7, nullptr, LinetypeSearch::CreateWhenMissing),
      Status::LimitReached);
  EXPECT_TRUE(id.isNull());
}

// Knows every style but "Hedge", and can read only "River".
bool definitionExists(const KyString& style, const KyString&) { return style != L"Hedge"; }
// Fills a record that the caller has already made and passes in. Any result but 0 means failure,
// and then the caller has to remove that record again.
int extractDefinition(const KyString& style, KyDbDatabase*, KyDbObjectId& linetype) {
  if (style != L"River") return 1;
  KyDbOpened<KyDbLinetypeTableRecord> record(linetype, OpenMode::Write);
  return static_cast<int>(record ? record->setNumDashes(9) : record.status());
}

TEST_F(NamedLinetypes, TheTranslatorGoesFirstAndWhatItCannotReadLeavesNoRecord) {
  EXPECT_EQ(lsTransLSDefExists(L"River", file.getFileName()), Status::NotAvailable);
  constexpr const wchar_t* kModule = L"KyDgnLsTrans.qmx";
  setModuleAvailable(kModule, true);
  setExportedSymbol(kModule, "LSTRANSLSDefExists", reinterpret_cast<void*>(definitionExists));
  setExportedSymbol(kModule, "LSTRANSExtractLSDef", reinterpret_cast<void*>(extractDefinition));
  // The module loads without this function, so asking for a name by id gives NotAvailable while
  // the other calls work.
  setExportedSymbol(kModule, "LSTRANSGetLSNameById", nullptr);
  ASSERT_TRUE(KyRxDynamicLinker().loadModule(kModule, false, false));
  lsTransLoadEntryPoints(true, moduleHandle(kModule));
  KyString name;
  EXPECT_EQ(lsTransLSDefExists(L"Hedge", file.getFileName()), Status::UnknownDefinition);
  EXPECT_EQ(lsTransGetLSNameById(file.getFileName(), 8, name), Status::NotAvailable);

  // River is read by the translator and keeps its style name as the comment. The translator fails
  // on the other two, which then come from the built-in styles and the host's file under their
  // plain names, so no failed record holds on to them.
  const struct {
    const wchar_t *style, *name, *comments;
    int dashes;
  } cases[] = {{L"River", L"Water", L"River", 9},
               {L"( Dashed )", L"Dashed", L"Dashed line stroke pattern", 2},
               {L"Fence", L"Fence", L"From the host", 2}};
  for (const auto& c : cases) {
    const auto record = convert(c.style, c.name);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->name(), c.name);
    EXPECT_EQ(record->comments(), c.comments);
    EXPECT_EQ(record->numDashes(), c.dashes);
  }
  EXPECT_EQ(file.getPostedCount(), 3u);
}

}  // namespace
