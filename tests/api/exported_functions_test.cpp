// The functions that a host calls, on real files and on handles that name nothing.
#include <stdexcept>

#include "api/settings/trans_setup.h"
#include "core/session/trans_context.h"
#include "tests/support/v7_import.h"

namespace {

// The tests hold raw handles and pair each load with its own close. The fixture keeps neither the
// file nor the item.
class ExportedFunctions : public V7Import {
 protected:
  // Names and use differ on purpose. Level 5 has a name and a line, 9 has a name but no line, and
  // 7 has a line but no name. The level list must therefore come out as "Walls" and "7", without
  // "Unused".
  static V7Design plan() {
    V7Design design;
    design.add(v7words::levelNames({{5, "Walls"}, {9, "Unused"}}));
    design.add(v7words::line({.level = 5, .style = 3}, {0, 0, 0}, {2000000, 1000000, 0}));
    design.add(v7words::line({.level = 7}, {-1000000, 0, 0}, {0, 0, 0}));
    return design;
  }
  DgnFileHandle open(const V7Design& design) {
    design.save(path(L"plan.dgn"));
    return DGNLoadFile(path(L"plan.dgn"), KyString(), 0x80000000, 1);
  }
};

// An element that ends its conversion as it was told.
class Stubborn final : public MsV7Element {
 public:
  explicit Stubborn(bool throws) : MsV7Element(v7::type::kLine), m_throws(throws) {}
  Status toDwgEntity(std::unique_ptr<KyDbObject>&) override {
    // An exception comes out of the import as InvalidInput, while the status below reaches the
    // caller as it is.
    if (m_throws) throw std::runtime_error("no more");
    return Status::LimitReached;
  }

 private:
  bool m_throws;
};

}  // namespace

TEST_F(ExportedFunctions, TellWhatADesignHolds) {
  const DgnFileHandle file = open(plan());
  ASSERT_NE(file, kInvalidDgnHandle);
  EXPECT_TRUE(DGNIsDgnFile(path(L"plan.dgn")));
  EXPECT_EQ(DGNGetVersion(file), DgnVersion::V7);
  ASSERT_EQ(DGNGetItemCount(file), 1u);
  // Items count from 0, so with one item the index 1 is the first one past the end. The answer is
  // the invalid handle, not null.
  EXPECT_EQ(DGNGetItem(file, 1), kInvalidDgnHandle);

  const DgnItemHandle item = DGNGetItem(file, 0);
  MsDgnItemInfo info;
  ASSERT_EQ(DGNGetItemInfo(item, info), Status::Ok);
  EXPECT_EQ(info.name, L"Default");
  EXPECT_FALSE(info.is3d);
  // A ratio of 1 to 0.001 makes 1000 sub units to a master unit, which is the factor between the
  // two extents further down.
  EXPECT_EQ(info.masterRatio, 1);
  EXPECT_EQ(info.subRatio, 0.001);
  std::uint32_t unit = 0;
  EXPECT_EQ(DGNGetItemUnits(item, true, unit), Status::Ok);
  EXPECT_EQ(unit, 6u);  // metres
  KyDbExtents extents, inSubUnits;
  EXPECT_EQ(DGNGetItemExtents(item, true, extents), Status::Ok);
  EXPECT_EQ(DGNGetItemExtents(item, false, inSubUnits), Status::Ok);
  // Extents of zero would satisfy the comparison below in both units, so a real size has to be
  // shown first.
  EXPECT_NE(extents.maxPoint().x, 0.0);
  EXPECT_NEAR(inSubUnits.maxPoint().x, 1000 * extents.maxPoint().x, 1e-6);

  std::vector<KyString> levels;
  for (std::uint32_t i = 0; i < DGNGetLevelCount(file); ++i) {
    EXPECT_EQ(DGNGetLevelName(DGNGetLevel(file, i), levels.emplace_back()), Status::Ok);
  }
  EXPECT_EQ(levels, (std::vector<KyString>{L"Walls", L"7"}));
  KyArray<KyString> styles;
  DGNGetLineStyleNames(file, styles);
  ASSERT_EQ(styles.length(), 2);
  EXPECT_EQ(styles[1], L"3");
  EXPECT_EQ(DGNGetColorTableSize(file), 256u);
  // Entries run from 0 to 255. An index past the end has no status to report and yields white,
  // just as a file handle that names nothing does.
  EXPECT_EQ(DGNGetColorTableItem(file, 256), 0xFFFFFFu);

  EXPECT_EQ(DGNCloseItem(item), Status::Ok);
  // The second close must notice that the handle has gone stale. A closed file, by contrast, may
  // be closed again and still answers Ok.
  EXPECT_EQ(DGNCloseItem(item), Status::InvalidInput);
  EXPECT_EQ(DGNCloseFile(file), Status::Ok);
  EXPECT_EQ(DGNGetVersion(file), DgnVersion::NotOpen);
}

TEST_F(ExportedFunctions, RefuseWhatIsNoDesign) {
  writeFile(L"empty.dgn", "");
  writeFile(L"picture.png", "\x89PNG\r\n\x1a\n and so on, but no design at all");
  for (const wchar_t* name : {L"none.dgn", L"empty.dgn", L"picture.png", L""}) {
    EXPECT_FALSE(DGNIsDgnFile(path(name)));
    // Both functions must agree about each file. A refused load leaves no handle, so there is
    // nothing to close here.
    EXPECT_EQ(DGNLoadFile(path(name), KyString(), 0x80000000, 1), kInvalidDgnHandle);
  }
}

TEST_F(ExportedFunctions, AnswerHandlesThatNameNothing) {
  // The handles are taken while the file is open and closed at once, which gives values that are
  // neither null nor the invalid handle but name nothing any more.
  const DgnFileHandle closed = open(plan());
  const DgnItemHandle item = DGNGetItem(closed, 0);
  const DgnLevelHandle level = DGNGetLevel(closed, 0);
  (void)DGNCloseItem(item);
  (void)DGNCloseFile(closed);

  const MsDgnImportOptions options;
  KyDbDatabase* target = &drawing.database;
  for (void* handle : {static_cast<void*>(nullptr), kInvalidDgnHandle, static_cast<void*>(item)}) {
    // Functions that use this value tell a missing handle from a stale one: null and the invalid
    // handle give NullHandle, a closed item gives InvalidInput. The others below give InvalidInput
    // for all three.
    const Status refused = handle == item ? Status::InvalidInput : Status::NullHandle;
    MsDgnItemInfo info;
    std::uint32_t number = 0;
    KyString name;
    KyDbExtents extents;
    EXPECT_EQ(DGNGetItemInfo(handle, info), refused);
    EXPECT_EQ(DGNGetItemUnits(handle, true, number), refused);
    EXPECT_EQ(DGNGetItemName(handle, name), Status::InvalidInput);
    EXPECT_EQ(DGNGetItemExtents(handle, true, extents), Status::InvalidInput);
    EXPECT_EQ(DGNCloseItem(handle), Status::InvalidInput);
    EXPECT_EQ(DGNScanDgnEx(handle, 0, number), refused);
    // Only the failure is fixed for these two, not which status reports it.
    EXPECT_TRUE(failed(DGNConvertItem(handle, 0, target)));
    EXPECT_TRUE(failed(DGNConvertItem2(handle, 0, target, nullptr, nullptr, nullptr)));
    EXPECT_EQ(DGNConvertItemEx(handle, &options, target), refused);
    EXPECT_EQ(DGNConvertItemEx2(handle, &options, target, nullptr, nullptr), refused);
    EXPECT_EQ(InitializeDgnFiler(handle, options, &target), nullptr);
  }
  for (void* handle : {static_cast<void*>(nullptr), kInvalidDgnHandle, static_cast<void*>(closed)}) {
    KyArray<MsDgnReferenceRecord*> records;
    // The array starts with one entry, so a length of 0 afterwards proves that it is emptied even
    // when the handle is refused.
    records.append(nullptr);
    DGNGetReferenceFiles(handle, records);
    EXPECT_EQ(records.length(), 0);
    EXPECT_EQ(DGNCloseFile(handle), Status::Ok);
    EXPECT_EQ(DGNSaveDatabase(handle), Status::InvalidInput);
    EXPECT_EQ(DGNChangeRefFilePaths(handle, {}, {}), Status::InvalidInput);
    EXPECT_EQ(DGNGetItemCount(handle), 0u);
    EXPECT_EQ(DGNGetItem(handle, 0), kInvalidDgnHandle);
    EXPECT_EQ(DGNGetLevelCount(handle), 0u);
    EXPECT_EQ(DGNGetLevel(handle, 0), kInvalidDgnHandle);
    EXPECT_EQ(DGNGetColorTableSize(handle), 0u);
    EXPECT_EQ(DGNGetColorTableItem(handle, 0), 0xFFFFFFu);
  }
  KyString name;
  EXPECT_EQ(DGNGetLevelName(nullptr, name), Status::NullHandle);
  EXPECT_EQ(DGNGetLevelName(kInvalidDgnHandle, name), Status::NullHandle);
  // The level was never closed by itself. Closing its file was enough to make the handle stale.
  EXPECT_EQ(DGNGetLevelName(level, name), Status::InvalidInput);
  EXPECT_EQ(DGNExport(nullptr, {}, target, nullptr, false), Status::InvalidInput);
  EXPECT_EQ(DGNExport(L"C:\\a.dgn", {}, nullptr, nullptr, false), Status::InvalidInput);
  // There is no result to check: the call passes if it returns at all.
  UninitializeDgnFiler(nullptr);
}

TEST_F(ExportedFunctions, ABrokenConversionLeavesNothingBehind) {
  for (bool throws : {false, true}) {
    // The hook puts the failing element into the loaded model behind the two lines of the plan, so
    // the conversion is already under way when it breaks off.
    prepare = [&](MsV7Database& file) {
      file.model().appendElement(std::make_unique<Stubborn>(throws), MsV7Model::Ids::Register);
    };
    Drawing other;
    EXPECT_EQ(import(plan(), other), throws ? Status::InvalidInput : Status::LimitReached);
    // Without this the second import would receive the stubborn element too and fail as the first
    // did.
    prepare = nullptr;
    // These three are reached without any handle, so whatever a broken conversion left in them
    // would meet the next one.
    EXPECT_FALSE(Dgn2DwgInProgress());
    EXPECT_EQ(MsTransContext::root(), nullptr);
    EXPECT_EQ(currentTransSetup(), nullptr);
    Drawing next;
    EXPECT_EQ(import(plan(), next), Status::Ok);
    EXPECT_EQ(entitiesOf(next.database.modelSpaceId()).size(), 2u);
  }
}
