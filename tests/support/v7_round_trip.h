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
    KyDbObjectId upright;  // makes the design a 3D one
    if (dimension == Dimension::In3D) {
      upright = from.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0, 0, 1}));
    }
    EXPECT_EQ(DGNExport(target().c_str(), {}, &from.database, nullptr, false), Status::Ok);
    EXPECT_EQ(readDesign(target()), Status::Ok);
    EXPECT_EQ(design->is3D(), dimension == Dimension::In3D);
    if (!upright.isNull()) (void)Drawing::write<KyDbLine>(upright)->erase();

    auto fresh = std::make_unique<Drawing>();
    EXPECT_EQ(importFile(target(), *fresh), Status::Ok);
    std::vector<const KyDbEntity*> all = entitiesOf(fresh->database.modelSpaceId());
    if (!upright.isNull() && !all.empty()) all.pop_back();
    back = std::move(fresh);
    return all;
  }

  std::unique_ptr<Drawing> back;
};
