#include "common/blocks/cell_contents.h"

#include "platform/host/annotation/db_text.h"
#include "tests/support/geometry.h"
#include "tests/support/host_fixture.h"

using CellContents = HostFixture;

// The host finds the start of a justified text from its point, square to the baseline.
TEST_F(CellContents, AJustifiedTextStartsWhereItShouldWhenItsBlockSlantsIt) {
  KyGeMatrix3d uneven;
  uneven(0, 0) = 2.0;
  const KyGeMatrix3d mirrored = KyGeMatrix3d::rotation(0.4, KyGeVector3d{1, 1, 0}) * uneven * KyGeMatrix3d::scaling(-1);
  for (const KyGeMatrix3d& matrix : {KyGeMatrix3d::translation({1, 2, 3}), uneven, mirrored}) {
    KyDbText text({}, L"HALL", {}, 1.5, 0.6);
    text.setHorizontalMode(TextHorizontalMode::Center);
    text.setVerticalMode(TextVerticalMode::Top);
    text.setAlignmentPoint({5, 7, 0});
    ASSERT_EQ(text.updateAlignment(), Status::Ok);
    const KyGePoint3d start = KyGePoint3d(text.position()).transformBy(matrix);
    ASSERT_EQ(transformEntity(text, matrix), Status::Ok);
    ASSERT_EQ(text.updateAlignment(), Status::Ok);
    EXPECT_TRUE(isNear(text.position(), start, 1e-9)) << text.position().x << " " << text.position().y;
  }
}
