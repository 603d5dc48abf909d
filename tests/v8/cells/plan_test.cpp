// Drawings with blocks, and with entities that only a cell can say, there and back twice.
#include "common/blocks/block_references.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/entities/db_ole.h"
#include "platform/system/ole.h"
#include "tests/v8/cells/cell_fixture.h"

namespace {

// Sends drawings out as V8 design files, reads them back and checks that lines, words, attributes
// and clips are still what they were. A test fills the fixture's drawing or one of its own, and a
// trip leaves its result in back, which the next trip fills anew. Many tests make two trips in a
// row, because a change made by one may only show when its result is sent out again.
class V8Plan : public V8CellFixture {
 protected:
  KyDbObjectId addText(const KyString& words, const KyGePoint3d& location, KyDbObjectId block = {}) {
    auto text = std::make_unique<KyDbMText>();
    text->setLocation(location);
    text->setContents(words);
    return drawing.add(std::move(text), block);
  }
  // Six doors with attributes of every kind: two in a room that stands twice, and two by themselves.
  KyDbObjectId addDoors() {
    // Neither base point is the origin, so a trip that loses it or counts it twice shifts the
    // picture.
    const KyDbObjectId door = drawing.addBlock(L"DOOR", {1, 1, 0}), room = drawing.addBlock(L"ROOM", {10, 20, 0});
    addLine({1, 1, 0}, {2, 3, 0}, door);
    addAttributeDefinition(drawing, door, L"KIND", L"oak", {1, 4, 0}, Attribute::Constant);
    addAttributeDefinition(drawing, door, L"NOTE", L"a\\Pb", {1, 9, 0}, Attribute::MultiLine);
    addAttributeDefinition(drawing, door, L"NAME", L"", {2, 2, 0});
    addAttributeDefinition(drawing, door, L"PRICE", L"0", {3, 2, 0}, Attribute::Invisible);
    addLine({10, 20, 0}, {30, 20, 0}, room);
    addText(L"first\\Psecond", {12, 30, 0}, room);
    placeBlock(drawing, door, moved(12, 21) * turned(0.5), {{L"NAME", L"D1"}}, room);
    placeBlock(drawing, door, moved(22, 21), {{L"NAME", L"D2"}}, room);
    placeBlock(drawing, door, moved(-40, 3) * turned(2) * scaled(2, 2),
               {{L"NAME", L"D3"}, {L"PRICE", L"120"}, {L"NOTE", L"opens\\Pinwards"}});
    // An empty PRICE is not the same as none: this door returns with (PRICE=), while D1, which is
    // given no PRICE, returns with its NAME alone.
    placeBlock(drawing, door, moved(-60, 3) * scaled(-1, 1), {{L"NAME", L"mirrored"}, {L"PRICE", L""}});
    placeBlock(drawing, room, moved(100, 50) * turned(1));
    placeBlock(drawing, room, moved(200, 50) * scaled(3, 3));
    return door;
  }
  // Compares with the first drawing and not with the result of the first trip, so losses of both
  // trips add up. What a test reads from back afterwards is the result of the second trip.
  void expectSameTwice(Dimension dimension) {
    comeBackTwice(dimension);
    expectSameLines(shownLines(back->database), shownLines(drawing.database));
    expectSame(shownTexts(*back), shownTexts(drawing));
  }
};

// Uses EXPECT because ASSERT cannot leave a function that returns a value. If the polygon stays
// empty, the search for the corners fails as well.
std::vector<KyGePoint3d> clipOf(const KyDbEntity* reference) {
  std::vector<KyGePoint3d> polygon;
  bool found = false;
  EXPECT_EQ(getClipPolygonOfBlockReference(KyDbBlockReference::cast(reference), {}, found, polygon), Status::Ok);
  return polygon;
}

}  // namespace

TEST_F(V8Plan, BlocksShowTheSamePictureAndWords) {
  addDoors();
  const KyDbObjectId window = drawing.addBlock(L"WINDOW", {5, -2, 0});
  addLine({5, -2, 0}, {7, -1, 0}, window);
  addAttributeDefinition(drawing, window, L"KIND", L"?", {5, 0, 0});
  for (int i = 0; i < 100; ++i) {
    // Odd windows are mirrored and the second scale runs through 1, 2 and 3, so six combinations
    // take turns while the angle grows. Window 5 stands at x = 35, turned by 0.5 and scaled by -1
    // and 3.
    const KyGeMatrix3d place = moved(7 * i, -100) * turned(0.1 * i) * scaled(i % 2 ? -1 : 1, 1 + i % 3);
    placeBlock(drawing, window, place, {{L"KIND", L"steel " + std::to_wstring(i)}});
  }
  for (const Dimension dimension : kBoth) {
    expectSameTwice(dimension);
    EXPECT_EQ(blockNames(*back), (std::vector<std::string>{"DOOR", "ROOM", "WINDOW"}));
    const auto all = entitiesOf(back->database.modelSpaceId());
    // Two doors and two rooms come before the 100 windows. The test has to stop if there are
    // fewer, since fixed indices are read below.
    ASSERT_GE(all.size(), 104u);
    // The two paragraphs of NOTE return as two attributes with the same tag, and the brackets
    // stand for PRICE being invisible.
    EXPECT_EQ(attributesOf(all[0]), "NOTE=opens NOTE=inwards NAME=D3 (PRICE=120)");
    EXPECT_EQ(attributesOf(all[1]), "NAME=mirrored (PRICE=)");
    EXPECT_EQ(attributesOf(all[2]), "NAME=D1 NAME=D2");
    EXPECT_EQ(attributesOf(all[4]), "KIND=steel 0");
  }
}

TEST_F(V8Plan, ArraysTablesAndLeadersShowTheSamePictureAndWords) {
  const KyDbObjectId door = addDoors();
  const KyDbObjectId contents = drawing.addBlock(L"*T1");
  addLine({0, 0, 0}, {9, 0, 0}, contents);
  addText(L"Total", {1, -1, 0}, contents);
  // A reference inside the table's block has to pass through two transforms, its own and the
  // table's.
  placeBlock(drawing, door, moved(5, -5), {{L"NAME", L"in table"}}, contents);
  auto table = std::make_unique<KyDbTable>();
  table->setBlock(contents);
  ASSERT_EQ(table->setBlockTransform(moved(300, 300) * turned(0.3)), Status::Ok);
  drawing.add(std::move(table));
  expectSameTwice(Dimension::In2D);

  Drawing others;
  const KyDbObjectId seat = others.addBlock(L"SEAT", {1, 0, 0});
  others.add(std::make_unique<KyDbLine>(KyGePoint3d{1, 0, 0}, KyGePoint3d{2, 0, 0}), seat);
  addAttributeDefinition(others, seat, L"KIND", L"oak", {1, 3, 0}, Attribute::Constant);
  const KyDbObjectId row = addAttributeDefinition(others, seat, L"ROW", L"?", {1, 1, 0});
  auto array = std::make_unique<KyDbMInsertBlock>();
  array->setBlock(seat);
  array->setPosition({10, 10, 0});
  array->setRows(2);
  array->setRowSpacing(20);
  addAttributes(others.add(std::move(array)), {{L"ROW", L"A"}});
  auto leader = std::make_unique<KyDbMLeader>();
  leader->appendLeaderLine({{40, 0, 0}, {50, 5, 0}});
  leader->setBlockContentId(seat);
  leader->setBlockPosition({50, 5, 0});
  ASSERT_EQ(leader->setAttributeValue(row, L"17"), Status::Ok);
  others.add(std::move(leader));
  EXPECT_EQ(attributesOf(comeBack(Dimension::In2D, others).at(1)), "ROW=17");
  // The first result is moved out before it is sent again, so that it stays alive while back is
  // filled with the new one.
  const std::unique_ptr<Drawing> once = std::move(back);
  comeBack(Dimension::In2D, *once);
  expectSameLines(shownLines(back->database), shownLines(others.database));
  // Places count from the base point (1, 0). ROW lies 1 above it, so the array at (10, 10) shows A
  // at (10, 11) and, one row spacing of 20 higher, at (10, 31); the leader's block at (50, 5)
  // shows 17 at (50, 6). The constant oak lies 3 above the base, which gives 13, 33 and 8.
  expectSame(shownTexts(*back), {{"17", {50, 6, 0}},
                                 {"A", {10, 11, 0}},
                                 {"A", {10, 31, 0}},
                                 {"oak", {10, 13, 0}},
                                 {"oak", {10, 33, 0}},
                                 {"oak", {50, 8, 0}}});
}

TEST_F(V8Plan, AToleranceFrameKeepsItsBoxesAndWords) {
  drawing.add(std::make_unique<KyDbFcf>(L"A%%v0.5", KyGePoint3d{4, 5, 0}, KyGeVector3d::kUnitZ, KyGeVector3d::kUnitX));
  KyDbExtents before, now;
  ASSERT_EQ(entities()[0]->getGeomExtents(before), Status::Ok);
  ASSERT_EQ(onlyOf<KyDbBlockReference>(comeBackTwice()).getGeomExtents(now), Status::Ok);
  EXPECT_TRUE(isNear(now.minPoint(), before.minPoint(), 1e-3));
  EXPECT_TRUE(isNear(now.maxPoint(), before.maxPoint(), 1e-3));
  const Shown shown = shownTexts(*back);
  ASSERT_EQ(shown.size(), 2u);
  // The %%v parts the frame into two boxes. The words are expected in sorted order, digits before
  // letters, although A is in the first box.
  EXPECT_EQ(shown[0].first + " " + shown[1].first, "0.5 A");
}

TEST_F(V8Plan, WhatNoElementCanSayComesApartOrDrawsItself) {
  std::unique_ptr<KyDbStoredEntity> wholes[] = {std::make_unique<KyDbProxyEntity>(), std::make_unique<KyDbShape>(),
                                                std::make_unique<KyDbArcAlignedText>()};
  for (auto& whole : wholes) {
    const auto x = static_cast<double>(&whole - wholes);
    // Part and whole get different colours, 1 and 5, so the result tells which was used. The line
    // of the proxy keeps its own.
    std::unique_ptr<KyDbEntity> part = std::make_unique<KyDbLine>(KyGePoint3d{x, 0, 0}, KyGePoint3d{x, 2, 0});
    (void)part->setColorIndex(1);
    ASSERT_EQ(whole->appendPart(part), Status::Ok);
    (void)whole->setColorIndex(5);
    drawing.add(std::move(whole));
  }
  std::vector<int> colors;
  for (const KyDbEntity* cell : comeBack()) {
    colors.push_back(entitiesOf(dynamic_cast<const KyDbBlockReference&>(*cell).block()).at(0)->color().colorIndex());
  }
  EXPECT_EQ(colors, (std::vector<int>{1, 5, 5}));  // shapes and letters have one colour
  expectSameLines(shownLines(back->database), shownLines(drawing.database));
}

TEST_F(V8Plan, AFramedTextAtALeaderGetsItsFrame) {
  const KyDbObjectId text = addText(L"note", {20, 10, 0});
  auto leader = std::make_unique<KyDbLeader>();
  leader->appendVertex({0, 0, 0});
  leader->appendVertex({18, 9, 0});
  // A negative gap asks for a frame around the text, at a distance of its absolute value.
  leader->setDimgap(-0.5);
  ASSERT_EQ(Drawing::write<KyDbLeader>(drawing.add(std::move(leader)))->attachAnnotation(text), Status::Ok);
  const auto* cell = KyDbBlockReference::cast(comeBack().at(0));
  ASSERT_TRUE(cell);
  KyDbExtents frame, words;
  ASSERT_EQ(entitiesOf(cell->block()).back()->getGeomExtents(frame), Status::Ok);
  ASSERT_EQ(entities()[0]->getGeomExtents(words), Status::Ok);
  // The frame's extents are in the block's coordinates, so the position of the reference is added
  // to compare them with the text in the drawing. The right side must then lie one gap, 0.5,
  // beyond the words.
  EXPECT_NEAR(frame.maxPoint().x + cell->position().x, words.maxPoint().x + 0.5, 1e-3);
  expectSame({shownTexts(*back).at(0)}, shownTexts(drawing));
}

TEST_F(V8Plan, AnOleObjectComesBackByteForByteWhereItWas) {
  const auto storage = IStorage::create();
  Bytes cells(300'000);
  for (std::size_t i = 0; i < cells.size(); ++i) cells[i] = static_cast<std::uint8_t>(i * i >> 7);
  storage->createStream(L"Workbook")->setBytes(cells);
  COleClientItem item;
  ASSERT_TRUE(item.setStorage(*storage));
  item.setExtent({600, 300});
  auto made = std::make_unique<KyDbOle2Frame>();
  // The corners go upper left, upper right, lower left, lower right. The frame is 6 wide and 3
  // high, the same 2 to 1 as the extent of 600 by 300.
  ASSERT_EQ(made->setPosition({{10, 8, 0}, {16, 8, 0}, {10, 5, 0}, {16, 5, 0}}), Status::Ok);
  made->setUserType(L"Worksheet");
  ASSERT_EQ(Drawing::write<KyDbOle2Frame>(drawing.add(std::move(made)))->setOleClientItem(item), Status::Ok);
  drawing.add(std::make_unique<KyDbOle2Frame>());  // an empty one is left out

  const auto& frame = onlyOf<KyDbOle2Frame>(comeBackTwice());
  EXPECT_TRUE(frame.getOleClientItem()->storage()->openStream(L"Workbook")->bytes() == cells);
  EXPECT_EQ(frame.getOleClientItem()->extent(1).width, 600);
  EXPECT_EQ(frame.userType(), L"Worksheet");
  EXPECT_TRUE(isNear(frame.position().upperLeft, {10, 8, 0}));
  EXPECT_TRUE(isNear(frame.position().lowerRight, {16, 5, 0}));
}

TEST_F(V8Plan, ClipsComeBackWhereTheyWereWhateverTheGlobalOrigin) {
  V8Design seed;
  // An origin away from zero makes a clip that is written or read without regard to it come back
  // shifted.
  seed.setGlobalOrigin(metres(30, -7));
  seed.save(path(L"seed2d.dgn"));
  const KyDbObjectId block = drawing.addBlock(L"Map", {3, 0, 0});
  addLine({3, 0, 0}, {13, 0, 0}, block);
  const KyDbObjectId id = placeBlock(drawing, block, moved(50, 20) * turned(0.5) * scaled(-1, 2));
  const KyArray<KyGePoint2d> corners({{42, 15}, {45, 16}, {44, 20}});
  for (const bool isInverted : {false, true}) {
    ASSERT_EQ(addClipFilterToBlockReference(corners, {}, KyGeVector3d::kUnitZ, id, kNoClipDistance, kNoClipDistance,
                                            isInverted),
              Status::Ok);
    Drawing returned;
    ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, path(L"seed2d.dgn").c_str(), true), Status::Ok);
    EXPECT_TRUE(isNear(V8Design::open(target()).model()->GetModelInfo().globalOrigin, metres(30, -7)));
    ASSERT_EQ(importFile(target(), returned), Status::Ok);
    const KyDbEntity* reference = comeBack(Dimension::In2D, returned).at(0);
    const std::vector<KyGePoint3d> polygon = clipOf(reference);
    for (const KyGePoint2d& corner : corners) {
      const auto isThere = [&](const KyGePoint3d& point) {
        // The point's own z is used, so only x and y count. A match with one point of the polygon
        // is enough, because the order and the first corner may change.
        return point.distanceTo({corner.x, corner.y, point.z}) < 1e-4;
      };
      EXPECT_TRUE(std::ranges::any_of(polygon, isThere)) << isInverted << " " << corner.x;
    }
    KyDbFilter* filter = nullptr;
    ASSERT_EQ(KyDbIndexFilterManager::getFilter(KyDbBlockReference::cast(reference), KyDbSpatialFilter::desc(),
                                                OpenMode::Read, filter),
              Status::Ok);
    EXPECT_EQ(KyDbOpened<KyDbSpatialFilter>(KyDbSpatialFilter::cast(filter))->isInverted(), isInverted);
  }
}

TEST_F(V8Plan, PointsKeepTheirLookAndTheirMarker) {
  ASSERT_EQ(drawing.database.setPdmode(34), Status::Ok);
  ASSERT_EQ(drawing.database.setPdsize(0.5), Status::Ok);
  addLine({}, {1, 0, 0}, drawing.addBlock(L"POINT_DISPLAY"));  // a block of the marker's name stays a block
  auto point = std::make_unique<KyDbPoint>(KyGePoint3d{3, 4, 0});
  (void)point->setColorIndex(1);
  point->setThickness(2);
  drawing.add(std::move(point));
  const auto& returned = dynamic_cast<const KyDbPoint&>(*comeBack(Dimension::In3D).at(0));
  EXPECT_TRUE(isNear(returned.position(), {3, 4, 0}));
  EXPECT_NEAR(returned.thickness(), 2, 1e-9);
  EXPECT_EQ(returned.color().colorIndex(), 1);
  EXPECT_EQ(back->database.pdmode(), 34);
  EXPECT_EQ(back->database.pdsize(), 0.5);
  // The marker takes the name POINT_DISPLAY in the file, so the drawing's own block returns under
  // another. As this is the only name, the marker itself has not become a block, and its parts are
  // counted in the written file instead.
  EXPECT_EQ(blockNames(*back), std::vector<std::string>{"POINT_DISPLAY$1"});
  V8Design written = V8Design::open(target());
  EXPECT_EQ(ISharedCellQuery::FindDefinitionByName(L"POINT_DISPLAY", written.file())->GetComponents().size(), 3u);

  ASSERT_EQ(drawing.database.setLunits(4), Status::Ok);  // in feet and inches, which become metres
  // A positive size is a length and is converted: 12 inches of 0.0254 metres are 0.3048. A
  // negative size is not a length in drawing units, so -5 has to stay -5.
  for (const auto& [size, returnedSize] : {std::pair{12.0, 0.3048}, std::pair{-5.0, -5.0}}) {
    ASSERT_EQ(drawing.database.setPdsize(size), Status::Ok);
    (void)comeBack(Dimension::In3D);
    EXPECT_NEAR(back->database.pdsize(), returnedSize, 1e-9);
  }
}

TEST_F(V8Plan, ABlockThatHoldsItselfEnds) {
  const KyDbObjectId block = drawing.addBlock(L"A");
  addLine({}, {1, 0, 0}, block);
  // Following this reference would go on without end, each copy 2 further to the right. Only the
  // block's own line is expected back, from (0, 5) to (1, 5), and no copy of it at (2, 5).
  placeBlock(drawing, block, moved(2, 0), {}, block);
  placeBlock(drawing, block, moved(0, 5));
  comeBack();
  expectSameLines(shownLines(back->database), {{{0, 5, 0}, {1, 5, 0}}});
}
