// The module as its users have it: the built file, loaded at run time by a host that links nothing of it, and freed
// while the drawings that it filled live on.
#include <dlfcn.h>

#include <filesystem>
#include <fstream>
#include <optional>
#include <regex>

#include "api/dgnio.h"
#include "tests/support/attached_plans.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"
#include "tests/support/own_support_folder.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/test_folder.h"

namespace {

// The module lies beside the test program, so the path holds wherever the tests are started.
const std::string kModule = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "KyDGNIO.qmx";

// Loads the module anew for each test and calls it only through looked-up symbols. The two handles
// are those of the design opened last.
class LoadedModule : public HostFixture {
 protected:
  LoadedModule() {
    useOwnSupportFolder(folder());
    setModuleAvailable(L"kyismobj21.qmx", true);
    // The support folder and the image module are set up before this, so that the module finds
    // them when it loads. It sits in an optional so that a test can free it early.
    module.emplace(kModule);
    if (!module->isLoaded()) throw std::runtime_error(module->error());
  }

  // Throws for a missing symbol, so a test stops with its name instead of calling through null.
  // The module must still be loaded.
  template <class Function>
  Function& exported(const char* name) const {
    Function* function = module->function<Function>(name);
    if (!function) throw std::runtime_error(name);
    return *function;
  }
// decltype takes the type from the header's declaration without using the function, so nothing has
// to be linked.
#define DGN(name) exported<decltype(name)>(#name)

  // Replaces both handles without closing the earlier ones; a test that opens two designs must
  // keep copies.
  void open(const KyString& design) {
    file = DGN(DGNLoadFile)(design, {}, dgnaccess::kRead, dgnaccess::kShareRead);
    item = DGN(DGNGetItem)(file, 0);
  }
  void close() { (void)DGN(DGNCloseItem)(item), (void)DGN(DGNCloseFile)(file); }

  std::optional<KyRxModuleLoader> module;
  DgnFileHandle file = nullptr;
  DgnItemHandle item = nullptr;
};

// Answers every note and question of a conversion, which then goes on.
struct Listener {
  std::function<void(const MsReportRecord&)> hear;
  // A plain function, as the interface wants a function pointer; the object comes back through the
  // untyped argument. The 1 is returned whatever the listener does.
  static std::uint8_t answer(MsReportRecord* record, void* listener) {
    return static_cast<Listener*>(listener)->hear(*record), 1;
  }
};

// Saves under the same name each time, so that two texts of one drawing cannot differ by their
// path.
std::string textOf(KyDbDatabase& drawing, const TestFolder& folder) {
  EXPECT_EQ(drawing.saveAs(folder.path(L"drawing.dwg")), Status::Ok);
  return folder.read("drawing.dwg");
}

}  // namespace

TEST_F(LoadedModule, ExportsAllThatItsHeaderDeclares) {
  std::ifstream header(DGNIO_HEADER);
  const std::string text{std::istreambuf_iterator<char>(header), {}};
  // Finds DGNIO_EXPORT at the start of a line and takes the word right before the first
  // parenthesis as the function's name.
  const std::regex declaration(R"(\nDGNIO_EXPORT [^(]*?(\w+)\()");
  int count = 0;
  for (std::sregex_iterator found(text.begin(), text.end(), declaration), end; found != end; ++found, ++count) {
    const std::string name = (*found)[1];
    // The symbol is only looked up and never called, so any function type does.
    EXPECT_NE(module->function<void()>(name.c_str()), nullptr) << name;
  }
  // Guards against a header whose declarations no longer match the pattern, for which the loop
  // would check nothing.
  EXPECT_GT(count, 40);
}

TEST_F(LoadedModule, LeavesDrawingsThatNeedItNoMore) {
  writeBitmap(path(L"scan.bmp"), 20, 10);
  Drawing source;
  fillWithEveryKind(source, KyGeMatrix3d());
  addImage(source, path(L"scan.bmp")).close();
  auto place = std::make_unique<KyDbUCSTableRecord>();
  ASSERT_EQ(place->setName(L"Site"), Status::Ok);
  Drawing::write<KyDbUCSTable>(source.database.symbolTableId(SymbolTable::Ucs))->add(std::move(place)).close();

  const TestFolder work;
  std::vector<std::unique_ptr<Drawing>> drawings;
  std::vector<std::string> texts;
  // Opens, converts and closes a design, then keeps both the drawing and its text from the time
  // when the module was still loaded.
  const auto import = [&](const wchar_t* design, std::uint32_t references) {
    open(path(design));
    MsDgnImportOptions options;
    options.translationOption = references;
    options.conversionMode = 1;
    drawings.push_back(std::make_unique<Drawing>());
    EXPECT_EQ(DGN(DGNConvertItemEx)(item, &options, &drawings.back()->database), Status::Ok);
    close();
    texts.push_back(textOf(drawings.back()->database, work));
  };
  // Three imports for each version leave six drawings: the plan alone, then the site with its
  // reference taken in either way.
  for (const bool isV8 : {false, true}) {
    ASSERT_EQ(DGN(DGNExport)(path(L"plan.dgn").c_str(), {}, &source.database, nullptr, isV8), Status::Ok);
    Plan{.lines = {{{0, 0, 0}, {4, 3, 0}}}, .attachments = {{.file = "plan.dgn"}}}.save(path(L"site.dgn"), isV8);
    constexpr std::uint32_t kUnderlays = 1, kDrawings = 2;
    import(L"plan.dgn", kDrawings);
    import(L"site.dgn", kDrawings);
    import(L"site.dgn", kUnderlays);
  }
  // From here on the module is empty, so neither open() nor close() may be called.
  module.reset();
  // RTLD_NOLOAD gives a handle only for a library that is already in memory; null therefore proves
  // that the module is really gone.
  ASSERT_EQ(::dlopen(kModule.c_str(), RTLD_NOW | RTLD_NOLOAD), nullptr) << "the module is still there";
  // Saving calls into every object of a drawing. One whose code lay in the module would crash
  // here, and anything lost would change the text.
  for (std::size_t i = 0; i < drawings.size(); ++i) EXPECT_EQ(textOf(drawings[i]->database, work), texts[i]);
}

// The question comes in the middle of a conversion, which goes on with what the host has given back.
TEST_F(LoadedModule, ConvertsToTheEndWhateverItsHostCloses) {
  for (const bool isV8 : {false, true}) {
    SCOPED_TRACE(isV8);
    Plan{.lines = {{{0, 0, 0}, {1, 0, 0}}}}.save(path(L"door.dgn"), isV8);
    Plan{.lines = {{{0, 0, 0}, {2, 0, 0}}}, .attachments = {{.file = "door.dgn"}}}.save(path(L"site.dgn"), isV8);
    Drawing first, second;
    MsDgnImportOptions options;
    open(path(L"door.dgn"));
    // Copies the handles, since the next open() overwrites them.
    const std::pair door(file, item);
    open(path(L"site.dgn"));
    const std::pair site(file, item);
    ASSERT_EQ(DGN(DGNConvertItemEx)(item, &options, &first.database), Status::Ok);  // door's drawing is there now

    int questions = 0;
    Listener host{[&](const MsReportRecord& record) {
      if (record.kind != MsReportRecord::Kind::Question) return;
      ++questions;
      // Closes both designs, the running one included, while the conversion waits for its answer.
      // The closes beyond the first must do no harm.
      for (int i = 0; i < 3; ++i)  // more often than it opened
        for (const auto& design : {door, site}) std::tie(file, item) = design, close();
    }};
    EXPECT_EQ(DGN(DGNConvertItemEx2)(item, &options, &second.database, Listener::answer, &host), Status::Ok);
    EXPECT_EQ(questions, 1);
    // One line is the site's own, the other comes from the door attached to it.
    EXPECT_EQ(visibleLines(second.database).size(), 2u);
    // The closes were not just ignored: once the conversion is over, neither design is open.
    for (const auto& design : {door, site}) EXPECT_EQ(DGN(DGNGetVersion)(design.first), DgnVersion::NotOpen);
  }
}

TEST_F(LoadedModule, HandsOutNoFilerUntilAConversionHasReturned) {
  for (const bool isV8 : {false, true}) {
    SCOPED_TRACE(isV8);
    // No file none.dgn is written, which gives each conversion something to report.
    Plan{.lines = {{{0, 0, 0}, {2, 0, 0}}}, .attachments = {{.file = "none.dgn"}}}.save(path(L"site.dgn"), isV8);
    open(path(L"site.dgn"));
    Drawing drawing, streamed;
    KyDbDatabase* into = &streamed.database;
    int notes = 0;
    Listener host{[&](const MsReportRecord&) {
      ++notes;
      EXPECT_EQ(DGN(InitializeDgnFiler)(item, {}, &into), nullptr);
    }};
    MsDgnImportOptions options;
    EXPECT_EQ(DGN(DGNConvertItemEx2)(item, &options, &drawing.database, Listener::answer, &host), Status::Ok);
    EXPECT_EQ(DGN(DGNConvertItem2)(item, 0, &drawing.database, nullptr, Listener::answer, &host), Status::Ok);
    // Shows that the listener was called, for otherwise its check for null would have proved
    // nothing.
    EXPECT_GE(notes, 2);

    // The same call that gave null inside the conversions must work once they have returned.
    DgnFiler* filer = DGN(InitializeDgnFiler)(item, {}, &into);
    ASSERT_NE(filer, nullptr);
    KyDbObjectIdArray ids;
    std::uint32_t level = 0;
    HSLAttributes* none = nullptr;
    EXPECT_TRUE(filer->nextEntities(ids, level, none));
    // The filer is given back before its item is closed.
    DGN(UninitializeDgnFiler)(filer);
    close();
  }
}
