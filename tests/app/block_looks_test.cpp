// What entities take from the references around them, in both generations: by block from the innermost one, and on
// layer "0" from the layer that it shows on.
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/conversion_fixture.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/shown_texts.h"

namespace {

class BlockLooks : public ConversionFixture, public testing::WithParamInterface<bool> {
 protected:
  bool isV8() const { return GetParam(); }
  KyDbObjectId addLayer(const KyString& name, std::uint16_t color) {
    auto layer = std::make_unique<KyDbLayerTableRecord>();
    EXPECT_EQ(layer->setName(name), Status::Ok);
    layer->setColor(KyCmColor::fromIndex(color));
    layer->setLineWeight(30);
    return Drawing::write<KyDbLayerTable>(drawing.database.symbolTableId(SymbolTable::Layer))
        ->add(std::move(layer))
        ->objectId();
  }
  // A line and a number in the same colour: 0 is by block, 256 by layer.
  KyDbObjectId addDesk(const KyString& name, std::uint16_t color) {
    const KyDbObjectId desk = drawing.addBlock(name, {1, 0, 0});
    const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{2, 0, 0}), desk);
    for (const KyDbObjectId id : {line, addAttributeDefinition(drawing, desk, L"NO", L"", {0, 1, 0})})
      (void)Drawing::write<KyDbEntity>(id)->setColorIndex(color);
    return desk;
  }
  void place(KyDbObjectId block, double x, std::uint16_t color, KyDbObjectId layer, KyDbObjectId owner = {}) {
    const std::map<KyString, KyString> number{{L"NO", L"D" + std::to_wstring(color)}};
    const KyDbObjectId id = placeBlock(drawing, block, KyGeMatrix3d::translation({x, 0, 0}), number, owner);
    const auto reference = Drawing::write<KyDbBlockReference>(id);
    (void)reference->setColorIndex(color);
    (void)reference->setLayer(layer);
  }
};

}  // namespace

TEST_P(BlockLooks, ComeFromTheRightReference) {
  const KyDbObjectId walls = addLayer(L"Walls", 3), rooms = addLayer(L"Rooms", 5);
  const KyDbObjectId byBlock = addDesk(L"A", 0), byLayer = addDesk(L"B", 256);
  place(byBlock, 0, 1, walls);
  place(byLayer, 5, 1, walls);
  const KyDbObjectId plan = drawing.addBlock(L"PLAN");
  place(byBlock, 10, 2, walls, plan);
  place(byBlock, 15, 256, walls, plan);  // the colour of a layer through a reference
  place(byLayer, 20, 2, walls, plan);
  // On the layer of the outer reference, which version 7 can't say in a block that has other colours too.
  if (isV8()) place(byLayer, 25, 2, drawing.database.layerZeroId(), plan);
  place(plan, 30, 6, rooms);
  const ShownDrawing before(drawing.database);
  goAndComeBack(isV8() ? Generation::V8 : Generation::V7, false, drawing);
  const ShownDrawing after(back->database);
  ASSERT_FALSE(before.isEmpty());
  for (const auto& [at, what] : before.missingFrom(after)) ADD_FAILURE() << "lost " << what << " at " << at.x;
  for (const auto& [at, what] : after.missingFrom(before)) ADD_FAILURE() << "new " << what << " at " << at.x;
}

INSTANTIATE_TEST_SUITE_P(Versions, BlockLooks, testing::Bool(),
                         [](const auto& info) { return info.param ? "v8" : "v7"; });
