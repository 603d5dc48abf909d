// What attachments, viewports, clips and frozen layers hide stays hidden, and shows again where the drawing shows it.
#include "data/v7_design.h"
#include "platform/host/annotation/db_attribute.h"
#include "tests/app/references_fixture.h"
#include "tests/support/images.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_words.h"

namespace {

// The test parameter chooses the design version, true for V8. Most tests build drawings, send them
// through a design file and compare the picture, with helpers of References such as
// exportAndImport() and expectPicture().
class Hidden : public References {
 protected:
  static KyDbObjectId addLayer(Drawing& to, const KyString& name) {
    return addRecord<KyDbLayerTableRecord>(to, SymbolTable::Layer, name)->objectId();
  }
  static void addLine(Drawing& to, KyDbObjectId layer, const KyGePoint3d& start, KyDbObjectId block = {}) {
    // The line runs one unit to the right of its start, so a start of (0, 1) in a reference at (5,
    // 0) is expected as (5, 1) to (6, 1).
    const KyDbObjectId line = to.add(std::make_unique<KyDbLine>(start, start + KyGeVector3d{1, 0, 0}), block);
    ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLayer(layer), Status::Ok);
  }
  // Layers that came with a reference are found under the name of its block, as in "room|Doors",
  // and only after it is attached.
  static KyDbObjectId layerOf(const Drawing& in, const KyString& name) {
    KyDbObjectId id;
    EXPECT_EQ(kydbPeek<KyDbLayerTable>(in.database.symbolTableId(SymbolTable::Layer))->getAt(name, id), Status::Ok);
    return id;
  }
  // Freezes the layer in this viewport alone; the layer record keeps its own state.
  static void freeze(KyDbObjectId viewport, KyDbObjectId layer) {
    KyDbObjectIdArray one;
    one.append(layer);
    ASSERT_EQ(Drawing::write<KyDbViewport>(viewport)->freezeLayers(one), Status::Ok);
  }
  // A set of names can be compared across databases, where ids cannot, and does not depend on the
  // order of the list.
  static Names frozenIn(const KyDbViewport& viewport) {
    KyDbObjectIdArray layers;
    EXPECT_EQ(viewport.getFrozenLayerList(layers), Status::Ok);
    Names names;
    for (const KyDbObjectId layer : layers) names.insert(nameOf(layer).toUtf8());
    return names;
  }
  // As a partner makes it, with a wall above.
  void saveRoomWithLevel(const std::string& name, const KyString& file) const {
    // The design is put where the export writes, so that the export meets it there.
    std::filesystem::create_directory(folder() + "/out");
    if (isV8()) {
      V8Design room;
      room.addLevel(2, KyString::fromUtf8(name)), room.addLevel(3, L"A-WALL-FULL-EXISTING");
      // The coordinates are in units of resolution, of which 1e4 make one drawing unit. The two
      // lines thus match those that the test draws from (0, 0) and (0, 1).
      room.add(room.line({0, 0, 0}, {1e4, 0, 0}), 2), room.add(room.line({0, 1e4, 0}, {1e4, 1e4, 0}), 3);
      room.save(path(file));
    } else {
      V7Design room(false, {.uorPerSub = 10});
      room.add(v7words::levelNames({{2, name}, {3, "WALL"}})).add(v7words::line({.level = 2}, {0, 0, 0}, {1e4, 0, 0}));
      room.add(v7words::line({.level = 3}, {0, 1e4, 0}, {1e4, 1e4, 0})).save(path(file));
    }
  }
  // Looks at the drawing opened last, so a call such as expectPicture() must come first. A block
  // counts as a reference if it has a path.
  std::size_t countXrefs() const {
    std::size_t count = 0;
    for (KyDbObjectId id : kydbPeek<KyDbBlockTable>(opened->symbolTableId(SymbolTable::Block))->recordIds()) {
      const auto* block = kydbPeek<KyDbBlockTableRecord>(id);
      count += block && !block->path().isEmpty();
    }
    return count;
  }
  // Lines of the default weight come back with what that is.
  void store(Drawing& drawing, const KyString& name) const {
    // The weight is set in the drawing itself and not just in the saved file, because
    // expectSameBack() compares this same object with the result.
    for (KyDbObjectId id : kydbPeek<KyDbLayerTable>(drawing.database.symbolTableId(SymbolTable::Layer))->recordIds())
      Drawing::write<KyDbLayerTableRecord>(id)->setLineWeight(30);
    ASSERT_EQ(drawing.database.saveAs(path(name)), Status::Ok);
  }
  // Compares both ways, so that neither something hidden too much nor something shown again gets
  // through.
  void expectSameBack(const Drawing& drawing, const KyString& name) {
    const ShownDrawing wanted(drawing.database), found(open(name));
    for (const auto& mark : wanted.missingFrom(found)) ADD_FAILURE() << "lost " << mark.what << " at " << mark.at.x;
    for (const auto& mark : found.missingFrom(wanted)) ADD_FAILURE() << "shows " << mark.what << " at " << mark.at.x;
  }
};
INSTANTIATE_TEST_SUITE_P(Versions, Hidden, testing::Bool(), [](auto info) { return info.param ? "V8" : "V7"; });

TEST_P(Hidden, EachAttachmentHidesItsOwnLevels) {
  // The lines at y = 0, 1 and 2 lie on levels 1, 2 and 3, so the y of a line in the result tells
  // its level.
  save({.lines = {{{0, 0, 0}, {1, 0, 0}}, {{0, 1, 0}, {1, 1, 0}, 2}, {{0, 2, 0}, {1, 2, 0}, 3}}}, L"room.dgn");
  const auto room = [](double x, std::vector<int> levelsOff) {
    return PlanAttachment{.file = "room.dgn", .at = {x, 0, 0}, .levelsOff = std::move(levelsOff)};
  };
  save({.lines = {{{0, 0, 0}, {5, 0, 0}}},
        .attachments = {room(10, {2}), room(20, {1, 3}), room(30, {}), room(40, {2})}},
       L"plan.dgn");
  const Lines expected{{{0, 0, 0}, {5, 0, 0}},   {{10, 0, 0}, {11, 0, 0}}, {{10, 2, 0}, {11, 2, 0}},
                       {{20, 1, 0}, {21, 1, 0}}, {{30, 0, 0}, {31, 0, 0}}, {{30, 1, 0}, {31, 1, 0}},
                       {{30, 2, 0}, {31, 2, 0}}, {{40, 0, 0}, {41, 0, 0}}, {{40, 2, 0}, {41, 2, 0}}};
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  expectPicture(L"plan.dwg", expected);
  // The sets of hidden levels are {2}, {1, 3} and the empty one; the attachments at 10 and 40
  // share the first.
  EXPECT_EQ(countXrefs(), 3u) << "two attachments hide the same";
  // These are the two designs, plan.dwg and a single drawing for the room.
  EXPECT_EQ(files().size(), 4u) << "the room was converted once";
  exportAndImport("plan.dwg");
  expectPicture(L"out\\back.dwg", expected);
  run("import plan.dgn bound.dwg --references bind");
  expectPicture(L"bound.dwg", expected);
  // An underlay does not keep the levels hidden. The number adds up over the attachments, 1 + 2 +
  // 0 + 1 = 4, while each name is listed once.
  EXPECT_NE(run("import plan.dgn under.dwg --references underlay").find("show again: 4 (Two, One, Three)"),
            std::string::npos);
}

TEST_P(Hidden, AReferenceShowsWhatItsOwnDrawingHides) {
  Drawing room, plan;
  const KyDbObjectId doors = addLayer(room, L"Doors"), common = addLayer(room, L"Defpoints");  // of all drawings
  addLine(room, doors, {0, 0, 0});
  const KyDbObjectId mark = room.add(std::make_unique<KyDbText>(KyGePoint3d(), L"+"));
  ASSERT_EQ(Drawing::write<KyDbText>(mark)->setLayer(common), Status::Ok);
  // Both layers are off in the room, but the plan turns on just the one of the doors. The state in
  // the plan has to decide for the reference.
  for (const KyDbObjectId layer : {doors, common}) Drawing::write<KyDbLayerTableRecord>(layer)->setIsOff(true);
  ASSERT_EQ(room.database.saveAs(path(L"room.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&plan.database, path(L"room.dwg"), L"room", block), Status::Ok);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  // The plan has this layer only once the reference is attached, so the order of these steps
  // matters.
  Drawing::write<KyDbLayerTableRecord>(layerOf(plan, L"room|Doors"))->setIsOff(false);
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("plan.dwg"), "");
  expectPicture(L"out\\back.dwg", {{{0, 0, 0}, {1, 0, 0}}});
}

TEST_P(Hidden, LevelsThatShareALayerHideOnlyTogether) {
  // Levels One and Two both go to the layer All, while level Three has no entry here and keeps a
  // layer to itself.
  writeFile(L"DgnSetups.ini",
            "[Office]\nName=Office\nLayerCount=2\nDGNLevel0=One\nDWGLayer0=All\nDGNLevel1=Two\nDWGLayer1=All\n");
  save({.lines = {{{0, 0, 0}, {1, 0, 0}}, {{0, 1, 0}, {1, 1, 0}, 2}, {{0, 2, 0}, {1, 2, 0}, 3}}}, L"room.dgn");
  save({.lines = {{{0, 0, 0}, {5, 0, 0}}},
        .attachments = {{.file = "room.dgn", .at = {10, 0, 0}, .levelsOff = {1, 3}},
                        {.file = "room.dgn", .at = {20, 0, 0}, .levelsOff = {1, 2}},
                        {.file = "room.dgn", .at = {30, 0, 0}, .levelsOff = {1, 3}, .isDisplayed = false}}},
       L"plan.dgn");
  for (const std::string name : {"plan", "next"}) {  // which finds the drawing of the room
    const std::string notes = run("import plan.dgn " + name + ".dwg --mapping Office --set DGNMAPPINGPATH=.");
    EXPECT_NE(notes.find("Levels that references or views of sheets hide show again: 1 (One).\n"), notes.npos) << notes;
    expectPicture(
        KyString::fromUtf8(name + ".dwg"),
        {{{0, 0, 0}, {5, 0, 0}}, {{10, 0, 0}, {11, 0, 0}}, {{10, 1, 0}, {11, 1, 0}}, {{20, 2, 0}, {21, 2, 0}}});
  }
}

// The site shows the room twice, once without its furniture.
TEST_P(Hidden, LayersOfNestedReferencesStayOffWhenBound) {
  Drawing room, site, plan;
  addLine(room, addLayer(room, L"Furn"), {0, 0, 0});
  addLine(room, addLayer(room, L"Walls"), {0, 1, 0});
  ASSERT_EQ(room.database.saveAs(path(L"room.dwg")), Status::Ok);
  // Attaching the same file under two names gives each its own layers, room1|Furn and room2|Furn.
  // With one name, switching off the furniture would affect both places.
  for (const int n : {1, 2}) {
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&site.database, path(L"room.dwg"), L"room" + std::to_wstring(n), block), Status::Ok);
    site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{10.0 * n, 0, 0}, block));
  }
  Drawing::write<KyDbLayerTableRecord>(layerOf(site, L"room1|Furn"))->setIsOff(true);
  ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&plan.database, path(L"site.dwg"), L"site", block), Status::Ok);
  plan.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{0, 5, 0}, block));
  ASSERT_EQ(plan.database.saveAs(path(L"plan.dwg")), Status::Ok);
  exportAndImport("plan.dwg", "--references bind");
  // The site is moved up by 5, so furniture lies at y = 5 and walls at y = 6. The missing line at
  // (10, 5) is the furniture of room1; merging the layers of both rooms when binding would bring
  // it back or lose the one at (20, 5).
  expectPicture(L"out\\back.dwg", {{{10, 6, 0}, {11, 6, 0}}, {{20, 5, 0}, {21, 5, 0}}, {{20, 6, 0}, {21, 6, 0}}});
}

// A design that is there is kept, and spells its levels in its own way, or has no room for their whole names.
TEST_P(Hidden, LayersOfADesignThatIsKeptStayFrozen) {
  for (const KyString name : {L"1 100", L"A-FURN-FULL-EXISTING"}) {
    Drawing room, site;
    addLine(room, addLayer(room, name), {0, 0, 0});
    addLine(room, addLayer(room, L"A-WALL-FULL-EXISTING"), {0, 1, 0});
    ASSERT_EQ(room.database.saveAs(path(L"room.dwg")), Status::Ok);
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&site.database, path(L"room.dwg"), L"room", block), Status::Ok);
    site.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 0, 0}, block));
    // Frozen in the site alone: the drawing of the room was saved before and still shows the
    // layer.
    ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(layerOf(site, L"room|" + name))->setIsFrozen(true), Status::Ok);
    ASSERT_EQ(site.database.saveAs(path(L"site.dwg")), Status::Ok);
    // For this name the export meets a design in which the level is called "1:100", and must still
    // match it with the layer "1 100".
    if (name == L"1 100") saveRoomWithLevel("1:100", L"out\\room.dgn");
    // The second trip meets the designs that the first one left in the folder out, which covers
    // the long name too.
    for (int trip = 0; trip < 2; ++trip) {
      exportAndImport("site.dwg");
      expectPicture(L"out\\back.dwg", {{{5, 1, 0}, {6, 1, 0}}});
    }
    // Otherwise the design of the room made for one name would be found by the export for the
    // next.
    std::filesystem::remove_all(folder() + "/out");
  }
}

TEST_P(Hidden, EachViewportAndThePaperFreezeTheirOwnLayers) {
  Drawing main;
  const KyDbObjectId walls = addLayer(main, L"Walls"), chairs = addLayer(main, L"Chairs"),
                     notes = addLayer(main, L"Notes");
  addLine(main, walls, {0, 0, 0});
  addLine(main, chairs, {0, 1, 0});
  KyDbObjectId paper = layOutPaper(main, 60, 40);
  // The first entity of the layout is the viewport of the paper itself, so this hides notes drawn
  // on the sheet.
  freeze(kydbPeek<KyDbBlockTableRecord>(paper)->entityIds().at(0), notes);
  for (const double x : {10, 40}) {
    auto viewport = std::make_unique<KyDbViewport>();
    viewport->setCenterPoint({x, 20, 0}), viewport->setWidth(12), viewport->setHeight(8);
    (void)viewport->setCustomScale(2);
    // The left viewport hides the chairs and the right one the walls. Chairs drawn on the paper
    // must show all the same.
    freeze(main.add(std::move(viewport), paper), x == 10 ? chairs : walls);
  }
  addLine(main, notes, {50, 1, 0}, paper);
  addLine(main, chairs, {50, 3, 0}, paper);
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);

  exportAndImport("main.dwg");
  if (!isV8()) {
    EXPECT_EQ(run("import 'out/main - Layout1.dgn' out/sheet.dwg"), "");
    // An outline starts at the centre less half the size: 10 - 12 / 2 = 4 and 20 - 8 / 2 = 16, and
    // for the other 40 - 6 = 34.
    const KyGePoint3d frame{4, 16, 0}, other{34, 16, 0};  // where these outlines begin and end
    // At scale 2 the wall from (0, 0) lands at (10, 20) and is 2 long. The chair from (0, 1) lands
    // in the other viewport at (40, 20 + 2).
    return expectPicture(L"out\\sheet.dwg", {{{10, 20, 0}, {12, 20, 0}},
                                             {{40, 22, 0}, {42, 22, 0}},
                                             {{50, 3, 0}, {51, 3, 0}},
                                             {frame, frame},
                                             {other, other}});
  }
  // The id in paper belonged to the drawing that was built above, so it is replaced by that of the
  // layout in the drawing just opened.
  ASSERT_EQ(
      kydbPeek<KyDbBlockTable>(open(L"out\\back.dwg").symbolTableId(SymbolTable::Block))->getAt(L"*Paper_Space", paper),
      Status::Ok);
  const auto viewports = all<KyDbViewport>(paper);
  ASSERT_EQ(viewports.size(), 3u);
  EXPECT_EQ(frozenIn(*viewports[0]), Names{"Notes"});
  EXPECT_EQ(frozenIn(*viewports[1]), Names{"Chairs"});
  EXPECT_EQ(frozenIn(*viewports[2]), Names{"Walls"});
  const auto lines = all<KyDbLine>();
  ASSERT_EQ(lines.size(), 2u);
  // What one viewport hides must not be switched off for the whole drawing.
  for (const KyDbLine* line : lines) EXPECT_FALSE(kydbPeek<KyDbLayerTableRecord>(line->layer())->isOff());
}

// Three seats, of which the clip cuts one and hides another.
TEST_P(Hidden, TheClipOfAnArrayStaysWhereItIs) {
  Drawing drawing;
  const KyDbObjectId seat = drawing.addBlock(L"SEAT", {1, 0, 0});
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{1, 0, 0}, KyGePoint3d{5, 0, 0}), seat);
  auto array = std::make_unique<KyDbMInsertBlock>();
  array->setBlock(seat), array->setColumns(3), array->setColumnSpacing(10);
  // The block has its base at x = 1, so the seats cover 0 to 4, 10 to 14 and 20 to 24. The clip
  // ends at 12: it keeps the first, cuts the second and hides the third.
  clip(drawing.add(std::move(array)), box(-1, -1, 12, 1));
  store(drawing, L"hall.dwg");
  exportAndImport("hall.dwg");
  expectSameBack(drawing, L"out\\back.dwg");
}

TEST_P(Hidden, AttributesWithinAClippedOrFrozenReference) {
  Drawing drawing;
  const KyDbObjectId plan = drawing.addBlock(L"PLAN"), door = drawing.addBlock(L"DOOR");
  const KyDbObjectId furniture = addLayer(drawing, L"Furniture"), notes = addLayer(drawing, L"Notes");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), door);
  drawing.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d(), L"", L"NUMBER", L""), door);
  // The attribute lies on Notes whatever the layer of its door is, so freezing the layer of the
  // door does not by itself freeze that of the attribute.
  const auto addDoor = [&](double x, const wchar_t* number, KyDbObjectId layer, KyDbObjectId owner) {
    const KyDbObjectId id = drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{x, 0, 0}, door), owner);
    const auto reference = Drawing::write<KyDbBlockReference>(id);
    const KyDbOpened<KyDbAttribute> attribute(new KyDbAttribute({x, 1, 0}, number, L"NUMBER"));
    attribute->setHeight(1);
    ASSERT_EQ(reference->appendAttribute(attribute.get()), Status::Ok);
    ASSERT_EQ(attribute->setLayer(notes), Status::Ok);
    ASSERT_EQ(reference->setLayer(layer), Status::Ok);
  };
  const KyDbObjectId zero = drawing.database.layerZeroId();
  addDoor(1, L"A", zero, plan), addDoor(6, L"B", zero, plan), addDoor(12, L"C", zero, plan);
  addDoor(25, L"D", zero, plan), addDoor(9, L"F", furniture, plan), addDoor(40, L"G", furniture, {});
  ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(furniture)->setIsFrozen(true), Status::Ok);
  // The plan is moved by 100, so the clip from 104 to 118 takes in B at 106, F at 109 and C at
  // 112. A at 101 and D at 125 fall outside. G stands in the model at 40, away from the clip.
  clip(drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{100, 0, 0}, plan)), box(104, -2, 118, 5));
  store(drawing, L"doors.dwg");
  exportAndImport("doors.dwg");
  expectSameBack(drawing, L"out\\back.dwg");
  std::string shown;
  for (const auto* reference : all<KyDbBlockReference>()) {
    for (const KyDbObjectId id : reference->attributeIds()) {
      const auto* attribute = kydbPeek<KyDbAttribute>(id);
      // A minus marks an invisible attribute. A and D must come back that way, while F and G are
      // not made invisible but depend on their layer.
      shown += attribute->textString().toUtf8() + (attribute->isInvisible() ? "- " : " ");
      const KyString text = attribute->textString();
      const bool isFrozen = text == L"F" || (text == L"G" && !isV8());  // thawed, it shows again
      // Notes is not frozen, so F can stay hidden only by moving to the frozen layer of its door.
      EXPECT_EQ(nameOf(attribute->layer()), isFrozen ? L"Furniture" : L"Notes") << text.toUtf8();
    }
  }
  for (const char* wanted : {"A- ", "B ", "C ", "D- ", "F ", "G "})
    EXPECT_NE(shown.find(wanted), std::string::npos) << shown;
}

// Design files attach images to the model, so that the layers around one in a block are told by its own alone.
TEST_P(Hidden, AnImageInABlockFreezesWithTheLayerThatHidesIt) {
  loadImageModule();
  writeBitmap(path(L"photo.bmp"), 200, 100);
  Drawing drawing;
  const KyDbObjectId photos = addLayer(drawing, L"Photos"), survey = addLayer(drawing, L"Survey"),
                     roads = addLayer(drawing, L"Roads"), inner = drawing.addBlock(L"INNER"),
                     outer = drawing.addBlock(L"OUTER");
  ASSERT_EQ(addImage(drawing, path(L"photo.bmp"), inner)->setLayer(photos), Status::Ok);
  // The places are 100 apart, so that x / 100 tells in the result which reference an image came
  // from.
  const auto place = [&](double x, KyDbObjectId block, KyDbObjectId layer, KyDbObjectId owner = {}) {
    const KyDbObjectId id = drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{x, 0, 0}, block), owner);
    ASSERT_EQ(Drawing::write<KyDbBlockReference>(id)->setLayer(layer), Status::Ok);
  };
  place(0, inner, survey, outer);
  // At 100 no frozen layer is involved, at 200 it is the layer of the reference, and at 300 that
  // of the inner reference in OUTER. At 400 both Roads and Survey are frozen.
  place(100, inner, photos), place(200, inner, survey), place(300, outer, photos), place(400, outer, roads);
  const KyDbObjectId attic = addLayer(drawing, L"Attic"), dark = drawing.addBlock(L"DARK");
  ASSERT_EQ(addImage(drawing, path(L"photo.bmp"), dark)->setLayer(attic), Status::Ok);
  place(500, dark, survey);
  (void)Drawing::write<KyDbLayerTableRecord>(attic)->setIsOff(true);
  for (const KyDbObjectId layer : {survey, roads})
    ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(layer)->setIsFrozen(true), Status::Ok);
  store(drawing, L"photos.dwg");
  exportAndImport("photos.dwg");
  open(L"out\\back.dwg");
  Names found;
  for (const auto* image : all<KyDbRasterImage>()) {
    const auto& layer = *kydbPeek<KyDbLayerTableRecord>(image->layer());
    KyGePoint3d at;
    KyGeVector3d u, v;
    image->getOrientation(at, u, v);
    found.insert(std::to_string(std::lround(at.x / 100)) + " " + layer.name().toUtf8() +
                 (layer.isFrozen() || layer.isOff() ? ", frozen" : "") +
                 (image->visibility() == Visibility::Invisible ? ", invisible" : ""));
  }
  // An image hidden by one layer takes that layer in place of Photos, so thawing Survey shows it
  // again. The sets must be equal, so for V7 the images at 400 and 500 must not come back at all.
  Names wanted{"1 Photos", "2 Survey, frozen", "3 Survey, frozen"};
  if (isV8()) wanted.insert({"4 Photos, invisible", "5 Attic, frozen, invisible"});  // two layers hide them
  EXPECT_EQ(found, wanted);
}

}  // namespace
