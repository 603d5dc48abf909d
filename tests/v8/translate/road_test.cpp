// Drawings into V8 files on disk and back, through the functions that the module exports.
#include "tests/support/v8_round_trip.h"

namespace {

class V8Road : public V8RoundTrip {};

TEST_F(V8Road, ALineOnALayerComesBackThere) {
  auto made = std::make_unique<KyDbLayerTableRecord>();
  ASSERT_EQ(made->setName(L"Walls"), Status::Ok);
  made->setColor(KyCmColor::fromIndex(3));
  const KyDbObjectId walls = Drawing::write<KyDbLayerTable>(drawing.database.symbolTableId(SymbolTable::Layer))
                                 ->add(std::move(made))
                                 ->objectId();
  auto line = std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 0}, KyGePoint3d{500000.25, 5400000.125, 0});
  line->setLayer(walls);
  drawing.add(std::move(line));

  for (Dimension dimension : {Dimension::In2D, Dimension::In3D}) {
    const KyDbLine& returned = onlyOf<KyDbLine>(comeBack(dimension));
    EXPECT_LT(returned.startPoint().distanceTo({1, 2, 0}), 1e-6);
    EXPECT_LT(returned.endPoint().distanceTo({500000.25, 5400000.125, 0}), 1e-6);
    EXPECT_EQ(returned.layerName(), L"Walls");
    EXPECT_TRUE(returned.color().isByLayer());
    EXPECT_EQ(recordOf<KyDbLayerTableRecord>(*back, SymbolTable::Layer, L"Walls")->color().colorIndex(), 3);
  }
}

}  // namespace
