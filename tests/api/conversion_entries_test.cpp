// The entries that convert one item, alone and inside another conversion; what they answer meanwhile; the module as
// its host's database and loader see it.
#include <sys/inotify.h>
#include <unistd.h>

#include "api/module.h"
#include "core/session/posting.h"
#include "platform/host/runtime/cm.h"
#include "platform/host/runtime/rx.h"
#include "tests/support/picture.h"
#include "tests/support/v7_import.h"

namespace {

// An element that calls back in the middle of its import.
class Interlude final : public MsV7Element {
 public:
  explicit Interlude(std::function<void()> act) : MsV7Element(v7::type::kLine), m_act(std::move(act)) {}
  // Leaves the result pointer empty, so the call adds nothing to the drawing.
  Status toDwgEntity(std::unique_ptr<KyDbObject>&) override { return m_act(), Status::Ok; }

 private:
  std::function<void()> m_act;
};

class Entries : public V7Import {
 protected:
  Entries() {
    V7Design design;
    // Each line is 1000000 UORs long, which is 1 in master units (m) and 1000 in sub-units (mm).
    // The lengths in the tests below tell by this which unit was used.
    for (int i = 0; i < 3; ++i) design.add(v7words::line({}, {0, 0, 0}, {1000000, 0, 0}));
    design.save(path(L"site.dgn"));
    file = DGNLoadFile(path(L"site.dgn"), {}, 0x80000000, 1);
    item = DGNGetItem(file, 0);
  }
  // The results are ignored because a test may have closed either handle itself.
  ~Entries() override { (void)DGNCloseItem(item), (void)DGNCloseFile(file); }

  // Imports a design whose line of one metre comes behind the call.
  Status importAround(const std::function<void(MsV7Database&)>& act) {
    prepare = [&](MsV7Database& outer) {
      // The callback gets the outer database, and runs while that database is being converted.
      outer.model().appendElement(std::make_unique<Interlude>([&] { act(outer); }), MsV7Model::Ids::Register);
    };
    return import(V7Design().add(v7words::line({}, {0, 0, 0}, {1000000, 0, 0})));
  }
  static double lengthIn(const Drawing& result) {
    const auto all = entitiesOf(result.database.modelSpaceId());
    // The last entity is the one to measure: in importAround() it is the line that was converted
    // after the callback. An empty drawing gives 0, which no expected length matches.
    return all.empty() ? 0.0 : KyDbLine::cast(all.back())->endPoint().x;
  }

  DgnFileHandle file;
  DgnItemHandle item;
  const MsDgnConvertItemOptions inSubUnits{.masterUnits = 0};
};

}  // namespace

TEST_F(Entries, AnItemTakesTheCallersUnitsAndNoLimitWhateverWasExportedBefore) {
  // A limit of 1 would stop after the first line, so the three entities below show that it does
  // not apply to a single item.
  hostServices().setSystemVariable(L"DGNIMPORTMAX", 1);
  ASSERT_EQ(DGNConvertItem(item, 0, &drawing.database), Status::Ok);
  EXPECT_EQ(entities().size(), 3u);
  EXPECT_EQ(lengthIn(drawing), 1);
  // An export in master units comes in between; the next conversion must still follow its own
  // options and give 1000.
  ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, nullptr, &drawing.database, false, nullptr, nullptr,
                              DgnUnitsChoice::Master, {}, nullptr),
            Status::Ok);
  Drawing fine, streamed;
  ASSERT_EQ(DGNConvertItem2(item, 0, &fine.database, &inSubUnits, nullptr, nullptr), Status::Ok);
  EXPECT_EQ(lengthIn(fine), 1000);

  hostServices().setSystemVariable(L"DGNIMPORTMAX", 0);
  KyDbDatabase* into = &streamed.database;
  DgnFiler* filer = InitializeDgnFiler(item, {}, &into);
  // The filer has its own unit setting, apart from the options of DGNConvertItem2(). With these
  // arguments it gives 1000 as well.
  ASSERT_TRUE(filer->setTranslationOptions(1, 0));
  const wchar_t *master = nullptr, *sub = nullptr;
  ASSERT_TRUE(filer->getUnitLabels(master, sub));
  EXPECT_EQ(KyString(master) + L"/" + sub, L"m/mm");
  KyArray<KyDbObjectId> ids;
  std::uint32_t level = 0;
  HSLAttributes* none = nullptr;
  // One call is enough here to bring the line that is measured after the filer is gone.
  EXPECT_TRUE(filer->nextEntities(ids, level, none));
  UninitializeDgnFiler(filer);
  EXPECT_EQ(lengthIn(streamed), 1000);
}

TEST_F(Entries, AnExportCountsInTheUnitThatTheCallerChooses) {
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1000, 0, 0}));
  // The same line of 1000 units is 1000 m when the units are masters, and 1000 mm, or 1 m, when
  // they are sub-units. The import back counts in metres in both passes.
  for (const auto& [units, metres] : {std::pair{DgnUnitsChoice::Master, 1000}, {DgnUnitsChoice::Sub, 1}}) {
    ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, nullptr, &drawing.database, false, nullptr, nullptr, units,
                                {}, nullptr),
              Status::Ok);
    Drawing returned;
    ASSERT_EQ(importFile(target(), returned), Status::Ok);
    EXPECT_NEAR(shownLines(returned.database).at(0).end.x, metres, 1e-9);
  }
}

TEST_F(Entries, ANestedConversionLeavesTheOuterOneAsItWas) {
  Drawing inner;
  int calls = 0;
  ASSERT_EQ(importAround([&](MsV7Database& outer) {
              ++calls;
              // Read before the nested call, to compare with the limit that is in force after it.
              const std::uint64_t limit = getImportElementLimit();
              EXPECT_EQ(DGNConvertItem2(item, 0, &inner.database, &inSubUnits, nullptr, nullptr), Status::Ok);
              EXPECT_EQ(getImportElementLimit(), limit);
              // The outer import counts in metres. Had the nested one left its sub-units behind,
              // this would be 1000.
              EXPECT_EQ(DGNConvertLengthDgn2Dwg(1000000, false), 1);
              EXPECT_EQ(DGNConvertLengthDgn2Dwg(2, true), 2);
              double first = 0, second = 0;
              for (const bool inMetres : {false, true}) {
                // The setup of the running import is changed directly, and the scales must follow
                // at once.
                currentTransSetup()->setMasterUnits(TransDirection::Import, inMetres);
                const double unit = inMetres ? 1 : 1000;
                EXPECT_TRUE(DGNUnitScaleDgn2Dwg(first, second));
                EXPECT_DOUBLE_EQ(first, unit);
                // The second scale is that of one UOR: with 1000000 UORs to the metre it is 0.001
                // in sub-units and 0.000001 in metres.
                EXPECT_DOUBLE_EQ(second, 1e-6 * unit);
              }
              KyCmColor color;
              EXPECT_EQ(DGNConvertColorDgn2Dwg(3, color), Status::Ok);
              // Colour indexes of the two formats need not agree, so the RGB values are compared
              // instead.
              EXPECT_EQ(kydbiGetRGB(static_cast<std::uint8_t>(color.colorIndex())), DGNGetColorTableItem(file, 3));
              KyString active;
              // The nested conversion has a file of its own, but the outer one must be active
              // again.
              EXPECT_EQ(DGNGetActiveDGNFile(active), outer.getFileName());
              activeNameMaps()->setReferenceDrawings({path(L"made.dwg")});
              // The name was registered in lower case, so this finds it regardless of case.
              EXPECT_TRUE(DGNDwgIsFromDgnXref(path(L"MADE.dwg").c_str()));
              EXPECT_FALSE(DGNDwgIsFromDgnXref(path(L"own.dwg").c_str()));
            }),
            Status::Ok);
  // The expectations inside the callback count only if it ran, and it must run just once.
  EXPECT_EQ(calls, 1);
  // The nested conversion followed its own options even though the outer one works in metres.
  EXPECT_EQ(lengthIn(inner), 1000);
}

TEST_F(Entries, AnItemIsNotConvertedInsideItself) {
  // The guard marks the item as being converted, as if the call below came from within its own
  // conversion. The answer is then Ok with nothing added, not an error.
  const MsReentryGuard running(static_cast<MsModelBase*>(item));
  EXPECT_EQ(DGNConvertItem(item, 0, &drawing.database), Status::Ok);
  EXPECT_TRUE(entities().empty());
}

TEST_F(Entries, AUserWhoStopsAConversionKeepsTheTarget) {
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  for (bool writeV8 : {false, true}) {
    // The first pass leaves the break switched on, so it is cleared before the export that must
    // succeed.
    hostServices().setUserBreak(0);
    ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, nullptr, writeV8), Status::Ok);
    const std::string before = readFile(L"out.dgn");
    // The drawing now differs from the saved design, so an export that did replace the file would
    // show in the comparison.
    drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{2, 0, 0}));
    hostServices().setUserBreak(1);
    EXPECT_EQ(DGNExport(target().c_str(), {}, &drawing.database, nullptr, writeV8), Status::LimitReached);
    EXPECT_EQ(readFile(L"out.dgn"), before);
    Drawing stopped;
    // The break is still on, so the import stops too and must leave no entity behind.
    EXPECT_EQ(importFile(target(), stopped), Status::LimitReached);
    EXPECT_TRUE(entitiesOf(stopped.database.modelSpaceId()).empty());
  }
}

// Somebody else may be about to make a file of this name, or to read it.
TEST_F(Entries, ANewDesignAppearsOnlyWhole) {
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  // Without blocking, a read with no events fails instead of hanging the test; the loop is then
  // skipped and the comparison reports the empty list.
  const int watch = ::inotify_init1(IN_NONBLOCK);
  // A file written in place would show as IN_CREATE, while one moved to its name when finished
  // shows as IN_MOVED_TO.
  ASSERT_GE(::inotify_add_watch(watch, folder().c_str(), IN_CREATE | IN_MOVED_TO), 0);
  for (const bool writeV8 : {false, true}) {
    const KyString name = writeV8 ? L"new8.dgn" : L"new7.dgn";
    ASSERT_EQ(DGNExport(path(name).c_str(), {}, &drawing.database, nullptr, writeV8), Status::Ok);
    // The buffer is read through inotify_event pointers, so it needs the alignment of that type.
    alignas(inotify_event) char events[4096];
    const ssize_t size = ::read(watch, events, sizeof events);
    std::vector<std::uint32_t> appearances;
    for (ssize_t at = 0; at < size;) {
      const auto* event = reinterpret_cast<const inotify_event*>(events + at);
      // Events of other names, such as a file made on the way, do not count.
      if (event->name == name.toUtf8()) appearances.push_back(event->mask);
      // A record has a variable size: the name, padded to len bytes, follows the fixed part.
      at += static_cast<ssize_t>(sizeof *event + event->len);
    }
    // Exactly one event is allowed, so a file that was created first and replaced afterwards fails
    // as well.
    EXPECT_EQ(appearances, std::vector<std::uint32_t>{IN_MOVED_TO}) << name.toUtf8();
  }
  ::close(watch);
}

TEST_F(Entries, ACallbackThatThrowsGivesAStatus) {
  // Coordinates of this size make the design need a scale, as the DGNNeedScale() call confirms.
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{5e5, 5.4e6, 0}));
  V7Design().save(path(L"seed.dgn"));
  EXPECT_TRUE(DGNNeedScale(&drawing.database, path(L"seed.dgn"), true));
  const auto throws = [](MsReportRecord*, void*) -> std::uint8_t { throw std::runtime_error("not now"); };
  // The exception must not leave the entry; the caller gets InvalidInput in its place.
  EXPECT_EQ(DGNExport2(target().c_str(), {}, &drawing.database, path(L"seed.dgn").c_str(), false, throws, nullptr),
            Status::InvalidInput);
  Drawing small;
  small.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0}));
  EXPECT_FALSE(DGNNeedScale(&small.database, path(L"seed.dgn"), true));
  // The same callback goes with a drawing that needs no scale, and here the export succeeds.
  EXPECT_EQ(DGNExport2(path(L"small.dgn").c_str(), {}, &small.database, nullptr, false, throws, nullptr), Status::Ok);
}

TEST_F(Entries, TheFilerKeepsItsFileOpen) {
  KyDbDatabase* into = &drawing.database;
  DgnFiler* filer = InitializeDgnFiler(item, {}, &into);
  // Gives up the use that the fixture holds; the filer has one of its own.
  EXPECT_EQ(DGNCloseItem(item), Status::Ok);
  // The handle is set to null, so the destructor does not close this item once more.
  EXPECT_EQ(DGNCloseItem(std::exchange(item, nullptr)), Status::InvalidInput);  // that use is the filer's
  (void)DGNCloseFile(file);
  KyArray<KyDbObjectId> ids;
  std::uint32_t level = 0;
  HSLAttributes* none = nullptr;
  // The filer still delivers entities after the caller has closed both item and file.
  EXPECT_TRUE(filer->nextEntities(ids, level, none));
  UninitializeDgnFiler(filer);
  // The filer held the last use, so the file closes together with it.
  EXPECT_EQ(DGNGetVersion(file), DgnVersion::NotOpen);
}

TEST_F(Entries, TheHostsDatabaseReachesDesignsThroughItsInterface) {
  IKyDbDgnIO& host = *KyDbDgnIOServices::dgnIOHost();
  const DgnFileHandle same = host.loadFile(path(L"site.dgn").c_str(), L"", 1, 1);
  // Loading a path that is already open gives the same handle. The closes at the end belong to
  // this load and this item; those of the fixture are left to its destructor.
  EXPECT_EQ(same, file);
  ASSERT_EQ(host.getItemCount(same), 1u);
  const DgnItemHandle first = host.getItem(same, 0);
  std::uint32_t unit = 0, findings = 0;
  // The value is looked at only if the call succeeded, as it is otherwise still the 0 from above.
  EXPECT_TRUE(succeeded(host.getItemUnits(first, 0, unit)) && unit == 4);
  EXPECT_TRUE(succeeded(host.scanDgnEx(first, 0, findings)) && findings == dgnscan::kConvertible);
  EXPECT_EQ(host.convertItem(first, 0, &drawing.database), Status::Ok);
  EXPECT_EQ(entities().size(), 3u);
  EXPECT_EQ(host.closeItem(first), Status::Ok);
  EXPECT_EQ(host.closeFile(same), 0u);
}

TEST_F(Entries, StartAndUnloadBringAndTakeServiceAndCompanions) {
  constexpr const wchar_t *kService = L"KyDGNIO_QMX", *kImages = L"kyismobj21.qmx", *kLineStyles = L"KyDgnLsTrans.qmx";
  // The companion modules are not available yet: starting only prints a message.
  sendMessage(kyrxEntryPoint, 1, this);
  EXPECT_TRUE(takePrintedMessages().contains(L"\nFail to load kyismobj21.qmx."));
  sendMessage(kyrxEntryPoint, 2, this);
  // No line-style module was loaded this time, so unloading leaves the open file alone, unlike at
  // the end of the test.
  EXPECT_EQ(DGNGetVersion(file), DgnVersion::V7);

  // Both modules can be found from here on, and the second start must load them and register the
  // service.
  setModuleAvailable(kImages, true);
  setModuleAvailable(kLineStyles, true);
  sendMessage(kyrxEntryPoint, 1, this);
  EXPECT_TRUE(kyrxServiceIsRegistered(kService) && isModuleLoaded(kImages) && isModuleLoaded(kLineStyles));
  sendMessage(kyrxEntryPoint, 2, this);
  // None of the three may be left, so the parts are joined by "or".
  EXPECT_FALSE(kyrxServiceIsRegistered(kService) || isModuleLoaded(kImages) || isModuleLoaded(kLineStyles));
  EXPECT_EQ(DGNGetVersion(file), DgnVersion::NotOpen);  // files may hold objects of the line-style module
}
