/*
 * Generates the numbered linetypes in an in-memory drawing and checks their names, dash lengths
 * and reuse. The generator is not handed a drawing, so the fixture keeps a context with one alive
 * during each test. A line style number goes through linetypeOf, and the returned id is opened for
 * reading.
 */
#include "core/line_styles.h"

#include <gtest/gtest.h>

#include "core/trans_context.h"
#include "platform/host/db_database.h"
#include "tests/support/fake_design_file.h"

namespace {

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
    double length = 0.0;
    // Entries can be negative, like the -0.4 below, so the full length is the sum of absolute
    // values.
    for (int i = 0; i < record->numDashes(); ++i) length += std::abs(record->dashLengthAt(i));
    EXPECT_NEAR(record->patternLength(), length, 1e-12);
    // Another unit still yields the same id: the style number alone decides reuse.
    EXPECT_EQ(linetypeOf(style, 1.0), id);
  }
  const KyDbOpened<KyDbLinetypeTableRecord> dashDot(linetypeOf(4), OpenMode::Read);
  EXPECT_DOUBLE_EQ(dashDot->patternLength(), 1.6);
  EXPECT_DOUBLE_EQ(dashDot->dashLengthAt(3), -0.4);
}

TEST_F(StandardLinetypes, AnythingElseIsASolidLine) {
  // Zero, the first number after 7, and one beyond the signed 32-bit range.
  for (std::uint32_t style : {0u, 8u, 4000000000u}) {
    const KyDbOpened<KyDbLinetypeTableRecord> record(linetypeOf(style), OpenMode::Read);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->name(), L"Continuous");
  }
}

}  // namespace
