// Exports the fixture's drawing and imports the design into another one:
//
//   class Texts : public V7RoundTrip {};
//   TEST_F(Texts, ...) {
//     drawing.add(std::make_unique<KyDbText>(KyGePoint3d{1, 2, 0}, L"ABC"));
//     EXPECT_EQ(comeBack(Dimension::In2D).size(), 1u);
//   }
#pragma once

#include "platform/host/entities/db_entity.h"
#include "tests/support/v7_export.h"

class V7RoundTrip : public V7Export {
 protected:
  enum class Dimension : bool { In2D, In3D };

  // What lies in the other drawing's model space, in order.
  std::vector<const KyDbEntity*> comeBack(Dimension dimension) { return comeBack(dimension, drawing); }
  std::vector<const KyDbEntity*> comeBack(Dimension dimension, Drawing& from) {
    std::vector<const KyDbEntity*> all = goAndComeBack(Version::V7, dimension == Dimension::In3D, from);
    EXPECT_EQ(readDesign(target()), Status::Ok);
    return all;
  }
};
