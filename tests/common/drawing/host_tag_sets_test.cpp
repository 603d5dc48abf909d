#include "common/drawing/host_tag_sets.h"

#include <gtest/gtest.h>

#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/dgnio_interfaces.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/module_fixture.h"

namespace {

struct ExportedTagSets : ModuleFixture {};

struct Column : DgnColumn {
  const wchar_t* getName() override { return L"area"; }
  std::uint32_t getType() override { return 3; }
};
struct TagSet : DgnTagSet {
  explicit TagSet(const wchar_t* setName) : name(setName) {}
  const wchar_t* name;
  Column column;
  const wchar_t* getName() override { return name; }
  std::uint32_t getColumnCount() override { return 1; }
  // Lends a pointer to the member, so the column lives as long as its set. The index can be
  // ignored because there is one column.
  bool getColumn(DgnColumn*& out, std::int32_t) override { return out = &column, true; }
};
struct TagSets : DgnTagSets {
  std::vector<TagSet> sets;
  std::uint32_t getCount() override { return static_cast<std::uint32_t>(sets.size()); }
  bool getAt(DgnTagSet*& set, std::int32_t index) override { return set = &sets[index], true; }
};

TEST_F(ExportedTagSets, ARefusedTagSetIsReportedAndHasNoId) {
  KyDbDatabase drawing;
  FakeDesignFile file;
  file.refusedTagSet = L"doors";
  // The export call gets neither drawing nor file, so this context must exist while it runs.
  MsTransContext context(&drawing, &file, TransDirection::Export, nullptr);
  TagSets sets;
  sets.sets = {TagSet(L"doors"), TagSet(L"rooms")};
  MsExportedTagSets exported;
  // The refusal shows in the status, but does not stop the set after it.
  EXPECT_EQ(exportTagSetDefinitions(&sets, exported), Status::LinkageRefused);
  EXPECT_EQ(exported.at(L"doors").elementId, 0u);
  EXPECT_NE(exported.at(L"rooms").elementId, 0u);
  // Column type 3 arrives as tag type 4: types are translated, not copied.
  EXPECT_EQ(exported.at(L"rooms").tags.at(L"area").type, 4);
  // No list counts as success and clears earlier results.
  EXPECT_EQ(exportTagSetDefinitions(nullptr, exported), Status::Ok);
  EXPECT_TRUE(exported.empty());
}

}  // namespace
