// What entities take from the references around them, in both versions: by block from the innermost one, and on
// layer "0" from the layer that it shows on.
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/runtime/services.h"
#include "platform/system/folders.h"
#include "tests/support/conversion_fixture.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/shown_texts.h"
#include "tests/support/table_records.h"

namespace {

// Builds small drawings of nested blocks, sends each through a design file and back, and compares
// what is shown before and after. The parameter picks the version: false is 7, true is 8. Helpers
// add layers, blocks and references to the fixture's drawing; the trip leaves its result in back,
// and the comparison reports what was lost or is new. All looks have to be set before the trip,
// since the drawing is read again as it then stands. One test imports into a drawing of its own
// instead, and one repeats the trip three times.
class BlockLooks : public ConversionFixture, public testing::WithParamInterface<bool> {
 protected:
  BlockLooks() { hostServices().setRootFolders(moduleFolder(), moduleFolder()); }  // where linetypes are
  bool isV8() const { return GetParam(); }
  // Gives each layer the lineweight 30, so that layers made here differ in name and colour only
  // until a test changes more on the record.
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
    // The number gets the same colour index as the line, so one reference tests geometry and
    // attribute text under the same rule.
    for (const KyDbObjectId id : {line, addAttributeDefinition(drawing, desk, L"NO", L"", {0, 1, 0})})
      (void)Drawing::write<KyDbEntity>(id)->setColorIndex(color);
    return desk;
  }
  // Puts one reference into owner, the block to nest it in. Its number reads D and the colour
  // index, as D2 or D256, so that a report of a lost text tells which reference it belonged to.
  // Colour and layer are set on the reference itself once it exists.
  void place(KyDbObjectId block, double x, std::uint16_t color, KyDbObjectId layer, KyDbObjectId owner = {}) {
    const std::map<KyString, KyString> number{{L"NO", L"D" + std::to_wstring(color)}};
    const KyDbObjectId id = placeBlock(drawing, block, KyGeMatrix3d::translation({x, 0, 0}), number, owner);
    const auto reference = Drawing::write<KyDbBlockReference>(id);
    (void)reference->setColorIndex(color);
    (void)reference->setLayer(layer);
  }
  // That the drawing shows what it showed, after a trip through that version.
  void comeBackTheSame(bool is3d = false) {
    goAndComeBack(isV8() ? Version::V8 : Version::V7, is3d, drawing);
    expectTheSame(back->database);
  }
  void expectTheSame(const KyDbDatabase& returned) const {
    // Both sides are reduced to what they show, so the returned drawing may be built from other
    // entities and blocks as long as the same things appear in the same places.
    const ShownDrawing before(drawing.database), after(returned);
    // Two drawings that show nothing would agree, and the test would pass without having tested
    // anything.
    EXPECT_FALSE(before.isEmpty());
    // One entry for each kind of difference: try_emplace keeps the first place and ignores later
    // ones, so thirty lost lines of one look give one failure. The prefixes keep a lost look apart
    // from a new one.
    std::map<std::string, double> differences;
    for (const auto& [at, what] : before.missingFrom(after)) differences.try_emplace("lost " + what, at.x);
    for (const auto& [at, what] : after.missingFrom(before)) differences.try_emplace("new " + what, at.x);
    for (const auto& [what, x] : differences) ADD_FAILURE() << what << " at " << x;
  }
};

}  // namespace

TEST_P(BlockLooks, ComeFromTheRightReference) {
  const KyDbObjectId walls = addLayer(L"Walls", 3), rooms = addLayer(L"Rooms", 5);
  const KyDbObjectId byBlock = addDesk(L"A", 0), byLayer = addDesk(L"B", 256);
  // Here the by-block desk takes the reference's own colour 1, while the by-layer desk at 5 takes
  // 3 from Walls and must ignore the 1.
  place(byBlock, 0, 1, walls);
  place(byLayer, 5, 1, walls);
  const KyDbObjectId plan = drawing.addBlock(L"PLAN");
  place(byBlock, 10, 2, walls, plan);
  place(byBlock, 15, 256, walls, plan);  // the colour of a layer through a reference
  place(byLayer, 20, 2, walls, plan);
  place(byLayer, 25, 2, drawing.database.layerZeroId(), plan);  // on the layer of the outer reference
  const KyDbObjectId tag = drawing.addBlock(L"TAG");            // its number lies on a layer of its own
  const KyDbObjectId number = addAttributeDefinition(drawing, tag, L"NO", L"", {});
  (void)Drawing::write<KyDbEntity>(number)->setColorIndex(0);
  (void)Drawing::write<KyDbEntity>(number)->setLayer(walls);
  // The number is by block, its reference by layer on layer "0", and that shows on the layer of
  // the outer reference. So it takes 5 from Rooms, although it lies on Walls, whose colour is 3.
  place(tag, 35, 256, drawing.database.layerZeroId(), plan);
  // None of the references within PLAN is by block, so the 6 given here must not show up anywhere.
  // Only the layer of this reference reaches inwards, to the desk at 25 and the tag at 35.
  place(plan, 30, 6, rooms);
  place(plan, 90, 256, rooms);
  comeBackTheSame();
}

// Which the host can ask for.
TEST_P(BlockLooks, AreThoseOfTextsInPlaceOfAttributes) {
  const KyDbObjectId walls = addLayer(L"Walls", 3);
  place(addDesk(L"A", 0), 0, 1, walls);
  place(addDesk(L"B", 256), 5, 1, walls);
  ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, nullptr, isV8()), Status::Ok);
  // A drawing of its own, because the import takes other options than the usual trip. It is
  // compared with the same original.
  Drawing withTexts;
  MsDgnImportOptions options;
  options.cellOption = 1;
  ASSERT_EQ(importFile(target(), withTexts, options), Status::Ok);
  expectTheSame(withTexts.database);
}

TEST_P(BlockLooks, OfItsPartsComeFromSeveralPlaces) {
  const KyDbObjectId walls = addLayer(L"Walls", 3), rooms = addLayer(L"Rooms", 5), texts = addLayer(L"Texts", 6);
  const KyDbObjectId zero = drawing.database.layerZeroId();
  const KyDbObjectId chair = drawing.addBlock(L"CHAIR", {1, 0, 0});
  // By layer, by block and a colour of its own on layer "0", then by layer and by block on a layer
  // that has its own colour 6. The loop lays them 0.5 apart, so that no line covers another.
  const struct {
    std::uint16_t color;
    KyDbObjectId layer;
  } parts[] = {{256, zero}, {0, zero}, {4, zero}, {256, texts}, {0, texts}};
  for (double y = 0; const auto& part : parts) {
    const KyDbObjectId id = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{0, y, 0}, KyGePoint3d{2, y, 0}), chair);
    (void)Drawing::write<KyDbEntity>(id)->setColorIndex(part.color);
    (void)Drawing::write<KyDbEntity>(id)->setLayer(part.layer);
    y += 0.5;
  }
  place(chair, 0, 1, walls);
  place(chair, 5, 256, rooms);
  place(chair, 10, 256, rooms);
  const KyDbObjectId room = drawing.addBlock(L"ROOM");
  place(chair, 0, 2, zero, room);
  // By block within ROOM, so the by-block parts look one reference further out: they get 1 in the
  // room at 20, and 3 from Walls in the room at 40, which is by layer itself.
  place(chair, 5, 0, walls, room);
  place(chair, 10, 256, zero, room);
  place(room, 20, 1, rooms);
  place(room, 40, 256, walls);

  // Taken once and compared after every trip, so that small changes which add up over the trips
  // are found too.
  const ShownDrawing before(drawing.database);
  std::size_t blocks = 0;
  for (int trip = 1; trip <= 3; ++trip) {
    SCOPED_TRACE(trip);
    // The last result is the source of the next trip, which fills back anew. It is moved out first
    // and lives until the end of this pass.
    const std::unique_ptr<Drawing> last = std::move(back);
    goAndComeBack(isV8() ? Version::V8 : Version::V7, false, last ? *last : drawing);
    const ShownDrawing after(back->database);
    for (const auto& [at, what] : before.missingFrom(after)) ADD_FAILURE() << "lost " << what << " at " << at.x;
    for (const auto& [at, what] : after.missingFrom(before)) ADD_FAILURE() << "new " << what << " at " << at.x;
    std::size_t found = 0;
    const KyDbOpened<KyDbBlockTable> table(back->database.symbolTableId(SymbolTable::Block), OpenMode::Read);
    for (auto it = table->newIterator(); !it->done(); it->step()) ++found;
    // The first trip may change the number of blocks, as the drawing gets the definitions that the
    // import makes. From then on it has to stay: 9 after the first trip means 9 after the second
    // and third.
    EXPECT_TRUE(trip == 1 || found == blocks) << found << " blocks, " << blocks << " before";
    blocks = found;
  }
}

TEST_P(BlockLooks, OfWallsAndChainsComeFromTheReferenceToo) {
  const KyDbObjectId walls = addLayer(L"Walls", 3), house = drawing.addBlock(L"HOUSE");
  auto wall = std::make_unique<KyDbMline>();
  wall->setStyle(drawing.database.cmlstyleID());
  for (const KyGePoint3d& corner : {KyGePoint3d{0, 0, 0}, KyGePoint3d{6, 0, 0}, KyGePoint3d{6, 4, 0}})
    ASSERT_EQ(wall->appendSeg(corner), Status::Ok);
  auto chain = std::make_unique<KyDbPolyline>();
  (void)chain->addVertexAt(0, {1, 1});
  (void)chain->addVertexAt(1, {3, 2}, 0.4);  // open, so that this bulge shows nothing
  // Both are by block, so the wall and the chain have to show 1 in the reference at 0 and the 3 of
  // Walls in that at 20.
  for (const KyDbObjectId id : {drawing.add(std::move(wall), house), drawing.add(std::move(chain), house)})
    (void)Drawing::write<KyDbEntity>(id)->setColorIndex(0);
  place(house, 0, 1, walls);
  place(house, 20, 256, walls);
  // The trip in space adds one like it.
  const KyDbObjectId upright = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0, 0, 1}));
  (void)Drawing::write<KyDbEntity>(upright)->setLineWeight(30);
  comeBackTheSame(true);
}

// The same block on layers that differ in their dashes only, the solid one first.
TEST_P(BlockLooks, HaveDashesAsLongAsThoseOfEachReference) {
  const WithLineStyleTranslator translator;
  const std::pair<const wchar_t*, KyDbObjectId> looks[] = {
      {L"Solid", drawing.database.continuousLinetypeId()},
      {L"Hidden", addLinetype(drawing, L"DASHED", {25, -12.5})},
      {L"Axes", addLinetype(drawing, L"CENTER", {2.5, -0.5, 0.5, -0.5})}};
  const KyDbObjectId cupboard = drawing.addBlock(L"CUPBOARD"), tick = drawing.addBlock(L"TICK");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{2, 0, 0}), cupboard);
  const KyDbObjectId red = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{2, 1, 0}), cupboard);
  (void)Drawing::write<KyDbEntity>(red)->setColorIndex(1);  // so that references share a definition by their colour
  // The arrowhead of the dimensions below. Its line is by block, so it takes its dashes from the
  // dimension and through that from the layer.
  const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{-1, -1, 0}, KyGePoint3d{1, 1, 0}), tick);
  (void)Drawing::write<KyDbEntity>(line)->setLinetype(drawing.database.byBlockLinetypeId());
  for (double x = 0; const auto& [name, linetype] : looks) {
    const KyDbObjectId layer = addLayer(name, 3);
    (void)Drawing::write<KyDbLayerTableRecord>(layer)->setLinetype(linetype);
    place(cupboard, x, 256, layer);
    const KyDbObjectId dimension = drawing.add(
        std::make_unique<KyDbAlignedDimension>(KyGePoint3d{x, 5, 0}, KyGePoint3d{x + 9, 5, 0}, KyGePoint3d{x, 8, 0}));
    (void)Drawing::write<KyDbDimension>(dimension)->setLayer(layer);
    (void)Drawing::write<KyDbDimension>(dimension)->setDimblk(L"TICK");
    x += 20;
  }
  comeBackTheSame();
}

TEST_P(BlockLooks, KeepFillsInTheColourOfEachReference) {
  const WithLineStyleTranslator translator;
  const KyDbObjectId linetype = addLinetype(drawing, L"DASHED", {25, -12.5});
  const KyDbObjectId column = drawing.addBlock(L"COLUMN");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{3, 0, 0}, KyGePoint3d{5, 0, 0}), column);
  // The corners of a solid go in zigzag: the third lies above the first and the fourth above the
  // second. Given around the square they would make a bow tie.
  drawing.add(std::make_unique<KyDbSolid>(KyGePoint3d{0, 0, 0}, KyGePoint3d{2, 0, 0}, KyGePoint3d{0, 2, 0},
                                          KyGePoint3d{2, 2, 0}),
              column);
  for (double x = 0; const wchar_t* name : {L"Black", L"Red"}) {
    const KyDbObjectId layer = addLayer(name, 1);
    // Only the first layer, at x 0, becomes true black in place of index 1. The second keeps its
    // red, so the two fills must not end up in one shared colour.
    if (x == 0) Drawing::write<KyDbLayerTableRecord>(layer)->setColor(KyCmColor::fromRgb(0, 0, 0));
    (void)Drawing::write<KyDbLayerTableRecord>(layer)->setLinetype(linetype);
    place(column, x, 256, layer);
    x += 20;
  }
  comeBackTheSame();
}

TEST_P(BlockLooks, HideAReferenceOnAFrozenLayerAlsoWithinABlock) {
  const KyDbObjectId cold = addLayer(L"Cold", 3), texts = addLayer(L"Texts", 6), walls = addLayer(L"Walls", 5);
  (void)Drawing::write<KyDbLayerTableRecord>(cold)->setIsFrozen(true);
  const KyDbObjectId door = drawing.addBlock(L"DOOR"), flat = drawing.addBlock(L"FLAT");
  const KyDbObjectId leaf = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{2, 1, 0}), door);
  (void)Drawing::write<KyDbEntity>(leaf)->setLayer(texts);
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{9, 0, 0}), flat);
  // The leaf of the door lies on Texts, which is not frozen. It has to stay hidden all the same,
  // because this reference is on the frozen layer. The line of FLAT keeps the drawing from being
  // empty.
  place(door, 3, 256, cold, flat);
  // x grows before it is used, so the flats stand at 40 and 60. The first is on the leaf's own
  // layer, which must not bring the leaf back.
  for (double x = 20; const KyDbObjectId layer : {texts, walls}) place(flat, x += 20, 256, layer);
  comeBackTheSame();
}

// By block, and on a layer that looks otherwise.
TEST_P(BlockLooks, OfABalloonComeFromTheLayerOfItsLeader) {
  const WithLineStyleTranslator translator;
  const KyDbObjectId notes = addLayer(L"Notes", 5), texts = addLayer(L"Texts", 2);
  (void)Drawing::write<KyDbLayerTableRecord>(notes)->setLinetype(addLinetype(drawing, L"DASHED", {12.7, -6.35}));
  Drawing::write<KyDbLayerTableRecord>(notes)->setLineWeight(53);
  const KyDbObjectId balloon = drawing.addBlock(L"BALLOON");
  auto ring = std::make_unique<KyDbCircle>(KyGePoint3d(), KyGeVector3d::kUnitZ, 1);
  (void)ring->setColorIndex(0);
  (void)ring->setLineWeight(lineweight::kByBlock);
  (void)ring->setLinetype(drawing.database.byBlockLinetypeId());
  (void)ring->setLayer(texts);
  drawing.add(std::move(ring), balloon);
  KyDbObjectId contents = balloon, number;
  // Takes contents and number by reference: the leaders added after these change below get the
  // numbered block and the value 17, the earlier ones the plain ring.
  const auto addLeader = [&](double x, KyDbObjectId layer, KyDbObjectId owner = {}) {
    auto leader = std::make_unique<KyDbMLeader>();
    leader->appendLeaderLine({{x, 0, 0}, {x + 3, 5, 0}, {x + 7, 5, 0}});
    leader->setBlockContentId(contents);
    if (!number.isNull()) (void)leader->setAttributeValue(number, L"17");
    leader->setBlockPosition({x + 8, 5, 0});
    (void)leader->setLayer(layer);
    drawing.add(std::move(leader), owner);
  };
  addLeader(0, notes);
  const KyDbObjectId plan = drawing.addBlock(L"PLAN");
  addLeader(20, drawing.database.layerZeroId(), plan);  // by layer on that of the reference
  place(plan, 0, 256, notes);
  const KyDbObjectId off = addLayer(L"Off", 1), frozen = addLayer(L"Frozen", 1);  // hide all of their leaders
  Drawing::write<KyDbLayerTableRecord>(off)->setIsOff(true);
  (void)Drawing::write<KyDbLayerTableRecord>(frozen)->setIsFrozen(true);
  contents = drawing.addBlock(L"NUMBERED");
  number = addAttributeDefinition(drawing, contents, L"NUMBER", L"?", {});
  (void)Drawing::write<KyDbEntity>(number)->setLayer(texts);
  addLeader(40, off), addLeader(60, frozen);
  comeBackTheSame();
}

// The names make the version readable in reports and filters, as in
// Versions/BlockLooks.ComeFromTheRightReference/v8.
INSTANTIATE_TEST_SUITE_P(Versions, BlockLooks, testing::Bool(),
                         [](const auto& info) { return info.param ? "v8" : "v7"; });
