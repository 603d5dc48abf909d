// What an export writes into a V8 file, from which seed, and what it leaves when it fails.
#include <filesystem>

#include "api/filer/filer_attributes.h"
#include "common/dimensions/leader_lines.h"
#include "common/drawing/flatness.h"
#include "common/drawing/map_xdata.h"
#include "core/session/drivers.h"
#include "core/session/scopes.h"
#include "core/session/setup_interfaces.h"
#include "data/v8_design.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/system/folders.h"
#include "tests/support/geometry.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/mapping_setups.h"
#include "tests/support/notes.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"
#include "v8/element/factories.h"

namespace {

// Exports a drawing to a V8 file through several entry points and checks the outcome in two ways:
// by reading the raw elements of the target, or by importing the target into a second drawing. The
// drawing and the target path belong to the fixture, so within a test each export starts from what
// earlier steps added and meets the file that an earlier export left. Checks that go by index rely
// on elements and returned entities lying in the order in which the test added them. Tests with a
// mapping must install the setup and also name it in the options of the export or the import.
class V8Export : public V8RoundTrip {
 protected:
  // The line starts at the origin, so the end alone decides whether it is flat: {1, 1, 0} is, {1,
  // 1, 0.001} is not.
  KyDbObjectId addLine(const KyGePoint3d& end, KyDbObjectId block = {}) {
    return drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), end), block);
  }
  Status exportWithSeed(const KyString& seed) {
    return DGNExport(target().c_str(), {}, &drawing.database, seed.c_str(), true);
  }
  // Null ids mean no selection, not an empty one: the test of the tags passes null and still finds
  // its line in the file.
  Status exportOnly(const KyDbObjectIdArray* ids, DgnTagSets* sets, const MsDgnExportOptions& options = {}) {
    return DGNSaveDatabaseEx(target().c_str(), nullptr, nullptr, &drawing.database, true, sets, ids,
                             DgnUnitsChoice::Master, options, nullptr);
  }
  // Each with a line. The mapping setup "Office" puts them all on "All".
  KyDbObjectIdArray addLayersWithOneTarget(std::initializer_list<const wchar_t*> names) {
    MappedNames mapped;
    KyDbObjectIdArray layers;
    for (const KyString name : names) {
      // The name in the design comes first in a pair, that in the drawing second. With both pairs,
      // layer "Old" goes out to level "All", and a level "Old" comes in to layer "All", so the
      // same setup merges the names in either direction.
      mapped.insert(mapped.end(), {{L"All", name}, {name, L"All"}});
      const KyDbObjectId layer = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, name)->objectId();
      // EXPECT and not ASSERT, because ASSERT returns without a value and so does not compile in a
      // function that returns one.
      EXPECT_EQ(Drawing::write<KyDbLine>(addLine({1, 0, 0}))->setLayer(layer), Status::Ok);
      layers.append(layer);
    }
    useMappingSetup(mapped);
    return layers;
  }
  // Opens the target anew at each call, so it shows the latest export. The data is copied out
  // because the design is gone when the function returns.
  std::vector<DgnElementData> written() const {
    const V8Design design = V8Design::open(target());
    std::vector<DgnElementData> elements;
    for (const ElementHandle& element : design.elements()) elements.push_back(element.GetElementRef()->data);
    return elements;
  }
};

// Three exports follow one another on the same drawing. A flat drawing with the 3D seed gives 3D
// elements, and with the 2D seed 2D ones; once the model itself has depth, the 2D seed is refused.
TEST_F(V8Export, TheCallersSeedDecidesAboutTheDimensionAndKeepsItsModels) {
  for (bool is3d : {false, true}) {
    V8Design seed(is3d);
    seed.addModel(L"Layout1", DgnModelType::Sheet);
    seed.save(path(is3d ? L"3d.dgn" : L"2d.dgn"));
  }
  addLine({1, 1, 0});
  addLine({1, 1, 0}, record<KyDbBlockTableRecord>(SymbolTable::Block, L"*Paper_Space")->objectId());
  ASSERT_EQ(exportWithSeed(path(L"3d.dgn")), Status::Ok);
  EXPECT_TRUE(written().at(0).is3d());
  // The seed brings its first model and its sheet, and the export adds one more. The sheet of the
  // seed is thus kept beside the new one and not replaced.
  EXPECT_EQ(V8Design::open(target()).file().GetModelIndexCollection().size(), 3u);

  const KyDbObjectId paper = record<KyDbBlockTableRecord>(SymbolTable::Block, L"*Paper_Space")->objectId();
  addLine({1, 1, 5}, paper);  // a layout has a dimension of its own
  ASSERT_EQ(exportWithSeed(path(L"2d.dgn")), Status::Ok);
  EXPECT_FALSE(written().at(0).is3d());
  const auto file = V8Design::open(target());
  // The model of the layout is the last in the index. It is 3D because of the line that ends at z
  // = 5, although the first model stays 2D.
  EXPECT_TRUE(file.file().LoadRootModelById(file.file().GetModelIndexCollection().back().id)->Is3d());

  addLine({1, 1, 0.001});
  // Read just before the export that fails, so that the comparison below is with the file of the
  // second export, byte for byte.
  const std::string before = readFile(L"out.dgn");
  EXPECT_EQ(exportWithSeed(path(L"2d.dgn")), Status::InvalidInput);
  EXPECT_EQ(static_cast<DgnError>(getLastErrorCode()), DgnError::UnsupportedForm);
  EXPECT_EQ(readFile(L"out.dgn"), before);
}

TEST_F(V8Export, TakesItsSeedFromTheFolderThatItIsGiven) {
  V8Design seed;
  // The extra model marks this seed: finding it in the target proves that the export started from
  // this file.
  seed.addModel(L"Title block");
  std::filesystem::create_directory(folder() + "/seeds");
  seed.save(path(L"seeds\\seed2d.dgn"));
  // This entry point is given its session by the caller. The setup scope is declared first and so
  // outlives the session.
  const MsTransSetupScope setup;
  MsTransSession session;
  std::map<KyString, KyString> models;
  ASSERT_EQ(exportToDgn(session, &drawing.database, target(), {}, path(L"seeds"), {.modelNames = &models}), Status::Ok);
  EXPECT_EQ(V8Design::open(target()).file().GetModelIndexCollection().at(1).name, L"Title block");
  // The map tells only of what came from the drawing; the seed's "Title block" is in the file but
  // not in here.
  EXPECT_EQ(models, (std::map<KyString, KyString>{{L"Model", L"Model"}}));
}

TEST_F(V8Export, AFullDiskLeavesTheOldTarget) {
  writeFile(L"out.dgn", "old");
  failWrites(target(), 100);
  // The failed write is reported as FileNotFound even though a target exists, and the old content
  // must still be there in full.
  EXPECT_EQ(exportDrawing(), Status::FileNotFound);
  EXPECT_EQ(readFile(L"out.dgn"), "old");
}

TEST_F(V8Export, TellsOfLinetypesThatFindNoRoomOnTheirWay) {
  (void)Drawing::write<KyDbLine>(addLine({10, 0, 0}))->setLinetype(addLinetype(drawing, L"Fence", {0.5, -0.25}));
  // Nothing creates this folder, so the linetype cannot be carried over by way of a temporary
  // file. That costs the line its dashes, but the export still returns Ok and the loss shows only
  // in the note.
  setFolder(SystemFolder::Temporary, path(L"nowhere"));
  const std::vector<KyString> notes = notesOf([&] { EXPECT_EQ(exportDrawing(), Status::Ok); });
  EXPECT_EQ(notes,
            std::vector<KyString>{L"Linetypes that could not be written, so that lines in them are solid: 1 (Fence)."});
}

TEST_F(V8Export, TellsWhatItLeftOut) {
  addLine({1, 1, 0});
  // Two of the same kind on the same layer, to see that they share one note with a count of 2 and
  // do not give one note each.
  for (int i = 0; i < 2; ++i) drawing.add(std::make_unique<KyDbFace>());
  std::vector<KyString> notes;
  // The function captures nothing and gets its list through the data pointer that is passed along
  // with it. The comma lets one statement both store the text and return 1.
  const auto listen = [](MsReportRecord* record, void* data) -> std::uint8_t {
    return static_cast<std::vector<KyString>*>(data)->push_back(record->text), 1;
  };
  for (bool writeV8 : {true, false}) {
    // Both rounds write into the same list, so without this the second would also see the note of
    // the first.
    notes.clear();
    ASSERT_EQ(DGNExport2(target().c_str(), {}, &drawing.database, nullptr, writeV8, listen, &notes), Status::Ok);
    EXPECT_EQ(notes,
              std::vector<KyString>{L"Entities of a kind that design files lack were left out: 2 (face on layer 0)."});
  }
}

// The part is a line of length 3 in a drawing of its own, attached as an external reference and
// inserted at x = 5. Only that insertion is asked for; the line to x = 100 is there to be left
// out.
TEST_F(V8Export, BindsReferencesInACopyAndWritesOnlyWhatIsAskedFor) {
  Drawing part;
  part.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{3, 0, 0}));
  ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&drawing.database, path(L"part.dwg"), L"PART", block), Status::Ok);
  ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(L"part.dwg"), Status::Ok);
  // The reference now has a relative path only, so the drawing gets a name in the folder of
  // part.dwg, from which the path can be resolved.
  drawing.database.setFilename(path(L"site.dwg"));
  KyDbObjectIdArray wanted;
  wanted.append(drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 0, 0}, block)));
  addLine({100, 0, 0});
  MsDgnExportOptions options;
  options.translationOption = 1;
  ASSERT_EQ(exportOnly(&wanted, nullptr, options), Status::Ok);

  // Binding must not touch the user's drawing: there the block is still an external reference
  // after the export.
  EXPECT_TRUE(kydbPeek<KyDbBlockTableRecord>(block)->isFromExternalReference());
  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  EXPECT_NO_THROW(onlyOf<KyDbBlockReference>(entitiesOf(copy.database.modelSpaceId())));
  // The insertion at 5 plus the length of 3 gives 8. Had the unwanted line been written as well,
  // this would be 100.
  EXPECT_NEAR(copy.database.extmax().x, 8, 1e-9);
}

// The user has moved the tabs, and chosen all that he can.
TEST_F(V8Export, SheetsComeInTheOrderOfTheirTabsWithAllViewsThatWereChosen) {
  KyDbObjectIdArray chosen;
  chosen.append(addLine({4, 3, 0}));
  // The sheets are made as C, B, A but get the tabs 3, 2, 1, so the order of creation is the
  // reverse of the order of the tabs.
  for (int tab = 3; const wchar_t* name : {L"C", L"B", L"A"}) {
    KyDbObjectId layout, sheet;
    ASSERT_EQ(KyDbLayoutManager().createLayout(name, layout, sheet, &drawing.database), Status::Ok);
    const auto opened = Drawing::write<KyDbLayout>(layout);
    ASSERT_EQ(opened->initialize(), Status::Ok);
    opened->setTabOrder(tab--);
    for (int view = 0; view < 2; ++view) {
      auto viewport = std::make_unique<KyDbViewport>();
      (void)viewport->setCenterPoint({50.0 + 100 * view, 50, 0});
      (void)viewport->setWidth(90);
      (void)viewport->setHeight(80);
      // Only the two views are chosen. The viewport that stands for the sheet itself is not in the
      // list, yet it must come back too, which makes three for each layout.
      chosen.append(drawing.add(std::move(viewport), sheet));
    }
  }
  ASSERT_EQ(exportOnly(&chosen, nullptr), Status::Ok);
  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  std::map<int, std::pair<KyString, int>> viewsOfTab;  // each with the sheet itself
  for (const KyDbDictionary::Entry& entry : kydbPeek<KyDbDictionary>(copy.database.layoutDictionaryId())->entries()) {
    const auto* layout = kydbPeek<KyDbLayout>(entry.id);
    // The map is keyed by tab, so two layouts with the same tab would overwrite each other and the
    // comparison would find too few.
    if (!layout->modelType()) viewsOfTab[layout->tabOrder()] = {layout->name(), layout->getViewportArray().length()};
  }
  EXPECT_EQ(viewsOfTab, (std::map<int, std::pair<KyString, int>>{{1, {L"A", 3}}, {2, {L"B", 3}}, {3, {L"C", 3}}}));
}

TEST_F(V8Export, DataOfTheMappingApplicationGoesBackIntoTheElement) {
  (void)addRecord<KyDbRegAppTableRecord>(drawing, SymbolTable::RegApp, kMapApplication);
  // Code 1001 names the application that owns the data. After it each key is a string under 1000,
  // followed by the item with its value.
  KyDbXData data{{1001, KyString(kMapApplication)}};
  // Weight, style and colour each come twice. The second value lies one beyond the range (weights
  // end at 31, styles at 7, colours at 0xFFFFFF) and must be ignored, so that the first one
  // stands. The graphic group of 70000 does not fit into 16 bits and must arrive uncut.
  for (const auto& [key, value] :
       std::initializer_list<std::pair<const wchar_t*, KyDbXDataItem>>{{L"igds_graphic_group", {1071, 70000}},
                                                                       {L"igds_weight", {1070, std::int16_t{9}}},
                                                                       {L"igds_weight", {1070, std::int16_t{32}}},
                                                                       {L"igds_style", {1071, 3}},
                                                                       {L"igds_style", {1071, 8}},
                                                                       {L"igds_color", {1071, 0xFF0000}},
                                                                       {L"igds_color", {1071, 0x1000000}},
                                                                       {L"WALLS.WIDTH", {1040, 0.24}},
                                                                       {L"WALLS.NAME", {1071, 1}}}) {
    data.insert(data.end(), {{1000, KyString(key)}, value});
  }
  ASSERT_EQ(Drawing::write<KyDbEntity>(addLine({1, 1, 0}))->setExtendedData(data), Status::Ok);
  constexpr std::uint16_t kText = 1, kDouble = 4, kTag = 37;
  CDgnTagSets sets;
  sets.add(CDgnTagSet(L"WALLS", 1, {{L"NAME", 1, kText}, {L"WIDTH", 2, kDouble}}, CDgnTagSet::Names::InAnyCase));
  ASSERT_EQ(exportOnly(nullptr, &sets), Status::Ok);

  const std::vector<DgnElementData> elements = written();
  // The line and a single tag. WIDTH has a real number for a definition of type kDouble, whereas
  // NAME has an integer where the definition wants text, so it yields no tag.
  ASSERT_EQ(elements.size(), 2u);
  const DgnDisplayHeader& line = elements[0].display;
  EXPECT_EQ(line.graphicGroup, 70000u);
  EXPECT_EQ(line.weight, 9u);
  EXPECT_EQ(line.lineStyle, 3);
  // The element stores an index into a colour table, so the test looks up the colour behind it and
  // does not depend on which index was picked.
  EXPECT_EQ(KyCmEntityColor::lookUpRGB(static_cast<std::uint8_t>(line.color)), 0xFF0000u);
  EXPECT_EQ(elements[1].type, kTag);
}

TEST_F(V8Export, ALeaderIsJoinedToItsTextAndFramesIt) {
  auto made = std::make_unique<KyDbMText>();
  made->setContents(L"NOTE");
  made->setLocation({10, 5, 0});
  const KyDbObjectId textId = drawing.add(std::move(made));
  const auto& text = *kydbPeek<KyDbMText>(textId);
  KyArray<KyGePoint3d> box;
  ASSERT_EQ(text.getBoundingPoints(box), Status::Ok);
  const KyDbObjectId leaderId = drawing.add(std::make_unique<KyDbLeader>());
  {
    // Opened in a block of its own, so that the leader is closed again before findAttachedLeader
    // looks for it.
    const auto leader = Drawing::write<KyDbLeader>(leaderId);
    leader->appendVertex({20, -20, 0});
    leader->appendVertex({9, 5, 0});
    leader->setDimgap(0.5);
    leader->setDimasz(2);
    leader->setDimtad(1);
    ASSERT_EQ(leader->attachAnnotation(textId), Status::Ok);
  }
  KyDbObjectId found;
  EXPECT_TRUE(findAttachedLeader(text, found) && found == leaderId);

  const MsTransContext context(&drawing.database, nullptr, TransDirection::Export, nullptr);  // a unit is a UOR
  const auto leader = Drawing::write<KyDbLeader>(leaderId);
  // The vertex lies once to the left of the text and once to its right. The segment begins one
  // arrow (dimasz 2) behind the vertex and ends 4.5 beyond it on the side of the text: from 7 to
  // 13.5 for x = 9, and from 32 to 25.5 for x = 30.
  for (const auto& [x, towardsText] : {std::pair(9.0, 1.0), {30.0, -1.0}}) {
    leader->setVertexAt(1, {x, 5, 0});
    KyGePoint3d start, end;
    ASSERT_TRUE(leader->hasHookLine() && computeFrameSegment(box, 4, {0, 0, 1}, leader.get(), start, end));
    EXPECT_TRUE(isNear(start, {x - 2 * towardsText, 5, 0}));
    EXPECT_TRUE(isNear(end, {x + 4.5 * towardsText, 5, 0}));
  }
  // The vertex is still at x = 30 from the loop above. The scale multiplies gap and arrow but not
  // the 4 in the length: at 50 the gap is 25, the segment starts 100 to the right of the vertex
  // and ends 29 to its left. A scale of 0 counts as 1.
  for (const auto& [dimscale, gap] : {std::pair{1.0, 0.5}, {50.0, 25.0}, {0.0, 0.5}}) {
    leader->setDimscale(dimscale);
    // Set again in each round, because the previous one ended with the negative gap.
    leader->setDimgap(0.5);
    KyGePoint3d start, end;
    ASSERT_TRUE(computeFrameSegment(box, 4, {0, 0, 1}, leader.get(), start, end));
    EXPECT_NEAR(start.x - 30, 4 * gap, 1e-9) << dimscale;  // an arrow is four gaps long
    EXPECT_NEAR(30 - end.x, 4 + gap, 1e-9) << dimscale;
    // A negative gap asks for a frame around the text; its distance from the text is the absolute
    // value.
    leader->setDimgap(-0.5);
    std::vector<KyGePoint3d> frame;
    ASSERT_TRUE(computeTextFramePoints(&text, leader.get(), frame));
    ASSERT_EQ(frame.size(), 5u);
    // The box lists its corners row by row, so the lower right one is number 3. The frame runs
    // around the text, so there the same corner is number 2, and a fifth point closes it.
    EXPECT_TRUE(isNear(frame[0], box[0] + KyGeVector3d{-gap, gap, 0})) << dimscale;
    EXPECT_TRUE(isNear(frame[2], box[3] + KyGeVector3d{gap, -gap, 0})) << dimscale;
    EXPECT_EQ(frame[4], frame[0]);
  }
}

TEST_F(V8Export, LinetypesFindTheirLineStylesByNameAndByTheUsersMapping) {
  // One linetype per row, with the line style the user maps it to, the name it has after the way
  // there and back, and whether the element carries one of the standard codes. A prefix such as
  // "Site$0$" is dropped, but "Border$1" is no such prefix and stays. A number is a standard code
  // only as the target of a mapping: "Hidden" mapped to "3" returns as DGN3, while a linetype that
  // is itself called "3" remains a custom one.
  const struct {
    const wchar_t *linetype, *mappedTo, *returned;
    bool isStandard;
  } cases[] = {{L"DGN4", nullptr, L"DGN4", true},
               {L"Site$0$DGN2", nullptr, L"DGN2", true},
               {L"Site$0$Fence", nullptr, L"Fence", false},
               {L"Hidden", L"3", L"DGN3", true},
               {L"3", nullptr, L"3", false},
               {L"X$0$5", nullptr, L"5", false},
               {L"Border$1", nullptr, L"Border$1", false},
               {L"Border", L"( Dashed )", L"( Dashed )", false}};
  MappedNames mapped;
  for (const auto& c : cases) {
    (void)Drawing::write<KyDbLine>(addLine({10, 0, 0}))->setLinetype(addLinetype(drawing, c.linetype, {0.5, -0.25}));
    if (c.mappedTo) mapped.emplace_back(c.mappedTo, c.linetype);
  }
  useMappingSetup({}, mapped);
  // Stays alive to the end of the test, since both the export and the import need it.
  const WithLineStyleTranslator translator;
  MsDgnExportOptions options;
  options.mappingSetupName = L"Office";
  ASSERT_EQ(exportDrawing(options), Status::Ok);
  Drawing returned;
  ASSERT_EQ(importFile(target(), returned), Status::Ok);
  const std::vector<DgnElementData> elements = written();
  const std::vector<const KyDbEntity*> lines = entitiesOf(returned.database.modelSpaceId());
  for (std::size_t i = 0; const auto& c : cases) {
    // Standard codes run from 0 to 7. The cast turns a negative style number into a very large
    // one, so it cannot pass for one of them.
    EXPECT_EQ(static_cast<std::uint32_t>(elements.at(i).display.lineStyle) < 8, c.isStandard) << i;
    const KyDbObjectId linetype = lines.at(i++)->linetype();
    EXPECT_EQ(nameOf(linetype), c.returned);
    // A mapped linetype may take the dashes of its line style; the others must keep their own.
    EXPECT_TRUE(c.mappedTo || dashesOf(linetype) == std::vector({0.5, -0.25})) << i;
  }
}

TEST_F(V8Export, LayersThatHideGetAnotherLevelThanThoseThatShow) {
  const KyDbObjectIdArray layers = addLayersWithOneTarget({L"Old", L"Walls"});
  // Both layers go to "All", but one level cannot be off and on at once. "Old" therefore moves to
  // "All1", and the layer that shows keeps the plain name although it comes second.
  Drawing::write<KyDbLayerTableRecord>(layers[0])->setIsOff(true);
  MsDgnExportOptions options;
  options.mappingSetupName = L"Office";
  ASSERT_EQ(exportDrawing(options), Status::Ok);
  Drawing returned;
  // Imported without a mapping, so that the layer names are those of the levels in the file.
  ASSERT_EQ(importFile(target(), returned), Status::Ok);
  const std::vector<const KyDbEntity*> lines = entitiesOf(returned.database.modelSpaceId());
  EXPECT_EQ(lines.at(0)->layerName(), L"All1");
  EXPECT_EQ(lines.at(1)->layerName(), L"All");
  EXPECT_TRUE(kydbPeek<KyDbLayerTableRecord>(lines[0]->layer())->isOff());
  EXPECT_FALSE(kydbPeek<KyDbLayerTableRecord>(lines[1]->layer())->isOff());
}

// The mapping counts on the way there or back.
TEST_F(V8Export, AViewHidesWhatSharesALayerOnlyTogether) {
  const KyDbObjectIdArray layers = addLayersWithOneTarget({L"Old", L"Walls"});
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A", layout, sheet, &drawing.database), Status::Ok);
  ASSERT_EQ(Drawing::write<KyDbLayout>(layout)->initialize(), Status::Ok);
  // The first view freezes only one of the two layers that will become one, the second view
  // freezes both.
  for (const KyDbObjectIdArray& frozen : {KyDbObjectIdArray({layers[0]}), layers}) {
    auto view = std::make_unique<KyDbViewport>();
    view->setWidth(12), view->setHeight(8);
    ASSERT_EQ(Drawing::write<KyDbViewport>(drawing.add(std::move(view), sheet))->freezeLayers(frozen), Status::Ok);
  }
  // With the mapping on export the file has just the level "All"; with the mapping on import the
  // file still has two levels, which meet in one layer. The outcome has to be the same.
  for (const bool isForExport : {true, false}) {
    MsDgnExportOptions there;
    MsDgnImportOptions back;
    (isForExport ? there.mappingSetupName : back.mappingSetupName) = L"Office";
    Drawing returned;
    // An ASSERT that fails in here leaves only the lambda; the test itself goes on to compare the
    // notes.
    const std::vector<KyString> notes = notesOf([&] {
      ASSERT_EQ(exportDrawing(there), Status::Ok);
      ASSERT_EQ(importFile(target(), returned, back), Status::Ok);
    });
    // Only the first view loses something: hiding "Old" there would hide "Walls" as well, so the
    // merged layer shows again.
    EXPECT_EQ(notes, std::vector<KyString>{L"Levels that references or views of sheets hide show again: 1 (Old)."});
    std::vector<int> frozen;  // in the sheet itself and its two views
    for (const KyDbEntity* entity :
         entitiesOf(recordOf<KyDbBlockTableRecord>(returned, SymbolTable::Block, L"*Paper_Space")->objectId())) {
      KyDbObjectIdArray hidden;
      // The result of the cast is used unchecked, which relies on the sheet holding nothing but
      // viewports.
      ASSERT_EQ(KyDbViewport::cast(entity)->getFrozenLayerList(hidden), Status::Ok);
      frozen.push_back(hidden.length());
    }
    EXPECT_EQ(frozen, (std::vector{0, 0, 1})) << isForExport;
  }
}

TEST_F(V8Export, BoundLinetypesShareANameOnlyWithTheSameDashes) {
  const std::vector<double> wide{12, -6}, fine{0.5, -0.25};
  // Without their prefixes three of these would be called "Fence" and two "Hedge". Dashes decide
  // who may share: "site$0$Fence" joins "Fence", while "plan$0$Fence" has finer dashes and needs a
  // linetype of its own.
  const std::pair<const wchar_t*, const std::vector<double>&> linetypes[] = {{L"plan$0$Fence", fine},
                                                                             {L"Fence", wide},
                                                                             {L"site$0$Fence", wide},
                                                                             {L"plan$0$Hedge", fine},
                                                                             {L"site$0$Hedge", wide}};
  for (const auto& [name, dashes] : linetypes) {
    (void)Drawing::write<KyDbLine>(addLine({10, 0, 0}))->setLinetype(addLinetype(drawing, name, dashes));
  }
  const WithLineStyleTranslator translator;
  const auto lines = comeBack();
  for (std::size_t i = 0; const auto& [name, dashes] : linetypes)
    EXPECT_EQ(dashesOf(lines.at(i++)->linetype()), dashes) << i;
  EXPECT_EQ(nameOf(lines[1]->linetype()), L"Fence");
  EXPECT_EQ(lines[2]->linetype(), lines[1]->linetype());
}

TEST_F(V8Export, BlocksThatNestWithoutEndDoNotExhaustTheTestForFlatness) {
  KyDbObjectId inner = drawing.addBlock(L"B");
  addLine({1, 1, 1}, inner);
  for (int i = 0; i < 30000; ++i) {
    const KyDbObjectId outer = drawing.addBlock(L"B" + std::to_wstring(i));
    // The exchange hands the previous block to the reference and makes the new block the one to be
    // wrapped next. After the loop inner is the outermost of 30001 blocks.
    drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), std::exchange(inner, outer)), outer);
  }
  bool is3d = false;
  // The only line with depth lies in the innermost block, so the answer is true only if the search
  // gets down through all 30000 references. A search that calls itself for each level could run
  // out of stack on the way.
  EXPECT_EQ(blockNeeds3d(kydbPeek<KyDbBlockTableRecord>(inner), FollowReferences::No, v8::takes, is3d), Status::Ok);
  EXPECT_TRUE(is3d);
}

}  // namespace
