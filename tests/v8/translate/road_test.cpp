// Drawings into V8 files on disk and back, through the functions that the module exports.
#include "core/values/element_numbers.h"
#include "data/v8_design.h"
#include "platform/dgn/tables/color_map.h"
#include "platform/dgn/tables/levels.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/database/db_hyperlink.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/geometry.h"
#include "tests/support/notes.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"
#include "v8/file/file_header.h"

namespace {

// A test fills the drawing, and comeBack sends it through a file at target() into a new drawing,
// "back", whose entities it returns. Entities, ids and handles of the first drawing mean nothing
// in the second, so the tests compare names, places and colours.
class V8Road : public V8RoundTrip {
 protected:
  KyDbObjectId addLayer(const KyString& name, std::uint16_t color) {
    const auto layer = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, name);
    layer->setColor(KyCmColor::fromIndex(color));
    return layer->objectId();
  }
  // The lines share their start, so the tests tell them apart by their ends. A null layer leaves
  // the line on the one that it gets by default.
  KyDbObjectId addLine(const KyGePoint3d& end, KyDbObjectId layer = {}, KyDbObjectId block = {}) {
    auto line = std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 0}, end);
    if (!layer.isNull()) (void)line->setLayer(layer);
    return drawing.add(std::move(line), block);
  }
  KyDbObjectId paper(int index) const {  // the block of a layout of a new drawing
    return record<KyDbBlockTableRecord>(SymbolTable::Block, index ? L"*Paper_Space0" : L"*Paper_Space")->objectId();
  }
  // The order of the members matters, as a test compares them as a list.
  void addGroup(const KyString& name, const std::vector<KyDbObjectId>& members) {
    const auto groups = Drawing::write<KyDbDictionary>(drawing.database.groupDictionaryId());
    const auto group = groups->setAt(name, std::make_unique<KyDbGroup>());
    for (KyDbObjectId id : members) ASSERT_EQ(group->appendMember(id), Status::Ok);
  }
  // Reads the file on disk, so an export has to come first.
  std::vector<KyString> modelNames() const {
    std::vector<KyString> names;
    for (const auto& model : V8Design::open(target()).file().GetModelIndexCollection()) names.push_back(model.name);
    return names;
  }
};

TEST_F(V8Road, ALineOnALayerComesBackThere) {
  // Large coordinates with fractions that binary numbers hold exactly: what gets lost beyond 1e-6
  // is then lost by the conversion and not by the test.
  addLine({500000.25, 5400000.125, 0}, addLayer(L"Walls", 3));
  for (Dimension dimension : {Dimension::In2D, Dimension::In3D}) {
    const KyDbLine& line = onlyOf<KyDbLine>(comeBack(dimension));
    EXPECT_TRUE(isNear(line.startPoint(), {1, 2, 0}, 1e-6));
    EXPECT_TRUE(isNear(line.endPoint(), {500000.25, 5400000.125, 0}, 1e-6));
    EXPECT_EQ(line.layerName(), L"Walls");
    // The line must still ask its layer for the colour, and not have the 3 of that layer written
    // into it.
    EXPECT_TRUE(line.color().isByLayer());
    EXPECT_EQ(recordOf<KyDbLayerTableRecord>(*back, SymbolTable::Layer, L"Walls")->color().colorIndex(), 3);
  }
}

// Those who measure and fill the shapes of a design still can when it comes back.
TEST_F(V8Road, AnOutlineReturnsAsWhatItWas) {
  V8Design design;
  // The shape and the line string have the same three points, so just being closed or open tells
  // them apart.
  design.add(design.shape({{0, 0, 0}, {50000, 0, 0}, {50000, 30000, 0}}));
  design.add(design.lineString({{0, 0, 0}, {50000, 0, 0}, {50000, 30000, 0}}));
  // The arc has the radius 20000 and sweeps 3 radians, so it ends at about (-19800, 2822), where
  // the line takes over. The line of the first chain leads back to the start of the arc at (20000,
  // 0). That of the second ends at (0, 9000) and leaves the chain open.
  design.add(design.chain(true, {design.arc({0, 0, 0}, 20000, 0, 3), design.line({-19800, 2822, 0}, {20000, 0, 0})}));
  design.add(design.chain(false, {design.arc({0, 0, 0}, 20000, 0, 3), design.line({-19800, 2822, 0}, {0, 9000, 0})}));
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const V8Design written = V8Design::open(target());
  std::vector<int> types;
  for (const ElementHandle& element : written.elements()) types.push_back(element.GetElementType());
  // The elements must come back in the order in which they were added, each with its type.
  EXPECT_EQ(types,
            (std::vector<int>{dgntype::kShape, dgntype::kLineString, dgntype::kComplexShape, dgntype::kComplexChain}));

  V8Design terrain(true);
  // The four points don't lie in one plane, so this line string can't be kept as a flat outline
  // with one height.
  terrain.add(terrain.lineString({{0, 0, 0}, {50000, 0, 9000}, {50000, 30000, 0}, {0, 30000, 7000}}));
  terrain.save(path(L"terrain.dgn"));
  Drawing site;
  ASSERT_EQ(importFile(path(L"terrain.dgn"), site), Status::Ok);
  // Written over the file it came from, and it must neither change its type nor appear twice.
  ASSERT_EQ(DGNExport(path(L"terrain.dgn").c_str(), {}, &site.database, nullptr, true), Status::Ok);
  const std::vector<ElementHandle> lines = V8Design::open(path(L"terrain.dgn")).elements();
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_EQ(lines[0].GetElementType(), dgntype::kLineString);
}

TEST_F(V8Road, ADrawingComesBackWithAllThatBelongsToIt) {
  // The order of adding is the order in which the entities are expected later: circle, outline and
  // the two references of the door. A new entity in the model space must go last, or the indexes
  // below shift.
  const KyDbObjectId circle =
      drawing.add(std::make_unique<KyDbCircle>(KyGePoint3d{5, 6, 0}, KyGeVector3d{0, 0, 1}, 1.25));
  auto square = std::make_unique<KyDbPolyline>();
  for (int i = 0; const KyGePoint2d corner : {KyGePoint2d{0, 0}, {3, 0}, {3, 3}, {0, 3}})
    (void)square->addVertexAt(i++, corner);
  // The outline has four vertices and is closed by its flag, not by a fifth vertex.
  square->setClosed(true);
  (void)square->setLayer(addLayer(L"Walls", 1));
  const KyDbObjectId outline = drawing.add(std::move(square));
  const KyDbObjectId door = drawing.addBlock(L"Door");
  addLine({2, 2, 0}, {}, door);
  for (double x : {10.0, 20.5}) drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{x, 1, 0}, door));
  addGroup(L"ROOM", {circle, outline});
  addRecord<KyDbUCSTableRecord>(drawing, SymbolTable::Ucs, L"Site")->setOrigin({7, 8, 0});
  (void)addRecord<KyDbRegAppTableRecord>(drawing, SymbolTable::RegApp, L"NOTES");
  // Extended data names its application under the code 1001 and holds a handle under 1005. Handles
  // are given out anew in the other drawing, so the expected data is built a second time from the
  // outline that came back.
  const auto pointsAt = [](KyDbObjectId id) {
    return KyDbXData{{1001, KyString(L"NOTES")}, {1005, kydbPeek<KyDbObject>(id)->handleText()}};
  };
  ASSERT_EQ(Drawing::write<KyDbEntity>(circle)->setExtendedData(pointsAt(outline)), Status::Ok);
  const std::vector<KyDbHyperlink> links{{L"https://example.org/plan", L"The plan"}};
  ASSERT_EQ(KyDbEntityHyperlinkPE::setHyperlinks(Drawing::write<KyDbEntity>(outline).get(), links), Status::Ok);
  KyDbSummaryInfo summary;
  summary.setTitle(L"Ground floor");
  (void)summary.addCustom(L"Client", L"Town");
  drawing.database.setSummaryInfo(summary);
  // Both sheets get a viewport and a line whose end tells them apart: y is 100 on the first and
  // 101 on the second.
  for (int sheet : {0, 1}) {
    ASSERT_EQ(Drawing::write<KyDbLayout>(kydbPeek<KyDbBlockTableRecord>(paper(sheet))->layout())->initialize(),
              Status::Ok);
    drawing.add(std::make_unique<KyDbViewport>(), paper(sheet));
    addLine({100, 100.0 + sheet, 0}, {}, paper(sheet));
  }

  const std::vector<const KyDbEntity*> all = comeBack();
  EXPECT_EQ(modelNames(), (std::vector<KyString>{L"Model", L"Layout1", L"Layout2"}));
  ASSERT_EQ(all.size(), 4u);
  // Each entity is passed on its own, which checks its class and gives access to it as such.
  const auto& round = onlyOf<KyDbCircle>({all[0]});
  EXPECT_TRUE(isNear(round.center(), {5, 6, 0}, 1e-6));
  EXPECT_NEAR(round.radius(), 1.25, 1e-6);
  const auto& walls = onlyOf<KyDbPolyline>({all[1]});  // it runs once around, and ends on its first vertex
  ASSERT_EQ(walls.numVerts(), 5);
  for (int i = 0; const KyGePoint3d& expected : {KyGePoint3d{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {0, 0, 0}}) {
    KyGePoint3d vertex;
    EXPECT_EQ(walls.getPointAt(i++, vertex), Status::Ok);
    EXPECT_TRUE(isNear(vertex, expected, 1e-6));
  }
  EXPECT_EQ(all[1]->layerName(), L"Walls");
  const auto &first = onlyOf<KyDbBlockReference>({all[2]}), &second = onlyOf<KyDbBlockReference>({all[3]});
  // Both references must share one block. A definition that was converted once for each reference
  // would still look right otherwise.
  EXPECT_EQ(first.block(), second.block());
  EXPECT_EQ(nameOf(first.block()), L"Door");
  EXPECT_TRUE(isNear(second.position(), {20.5, 1, 0}, 1e-6));
  EXPECT_TRUE(isNear(onlyOf<KyDbLine>(entitiesOf(first.block())).endPoint(), {2, 2, 0}, 1e-6));

  KyDbObjectId group;
  ASSERT_EQ(kydbPeek<KyDbDictionary>(back->database.groupDictionaryId())->getAt(L"ROOM", group), Status::Ok);
  // The group must hold the entities of the new drawing, in the old order.
  EXPECT_EQ(kydbPeek<KyDbGroup>(group)->members(), (std::vector{all[0]->objectId(), all[1]->objectId()}));
  const auto* site = recordOf<KyDbUCSTableRecord>(*back, SymbolTable::Ucs, L"Site");
  ASSERT_TRUE(site);
  EXPECT_TRUE(isNear(site->origin(), {7, 8, 0}, 1e-6));
  EXPECT_EQ(all[0]->extendedData(L"NOTES"), pointsAt(all[1]->objectId()));
  std::vector<KyDbHyperlink> returned;
  EXPECT_EQ(KyDbEntityHyperlinkPE::hyperlinks(all[1], returned), Status::Ok);
  EXPECT_EQ(returned, links);
  for (int sheet : {0, 1}) {
    KyDbObjectId layout;
    const KyString name = L"Layout" + std::to_wstring(sheet + 1);
    ASSERT_EQ(kydbPeek<KyDbDictionary>(back->database.layoutDictionaryId())->getAt(name, layout), Status::Ok) << sheet;
    // The sheet holds a viewport besides the line, so the line is looked for by its class.
    const auto onPaper = entitiesOf(kydbPeek<KyDbLayout>(layout)->blockRecord());
    const auto line = std::ranges::find(onPaper, KyDbLine::desc(), &KyDbEntity::isA);
    ASSERT_NE(line, onPaper.end());
    EXPECT_TRUE(isNear(KyDbLine::cast(*line)->endPoint(), {100, 100.0 + sheet, 0}, 1e-6));
  }
  EXPECT_EQ(back->database.summaryInfo().title(), L"Ground floor");
  EXPECT_EQ(back->database.summaryInfo().numCustom(), 1);
}

TEST_F(V8Road, LayersWhoseLegalNamesAreAlikeStayApart) {
  // The full stop becomes a space, so both layers would be called "A B" and could fall together.
  // Their colours, 1 and 2, show that each line still has its own. The names aren't checked, as
  // one of them has to change.
  addLine({3, 0, 0}, addLayer(L"A.B", 1));
  addLine({4, 0, 0}, addLayer(L"A B", 2));
  const std::vector<const KyDbEntity*> lines = comeBack();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(kydbPeek<KyDbLayerTableRecord>(lines[0]->layer())->color().colorIndex(), 1);
  EXPECT_EQ(kydbPeek<KyDbLayerTableRecord>(lines[1]->layer())->color().colorIndex(), 2);
}

TEST_F(V8Road, SettingsComeBack) {
  KyDbDatabase& settings = drawing.database;
  const KyDbObjectId dimStyle = addRecord<KyDbDimStyleTableRecord>(drawing, SymbolTable::DimStyle, L"Fine")->objectId();
  settings.setDimstyle(dimStyle);
  // The style that is set last, "Notes", is the current one. The other is there so that taking the
  // first one found would fail.
  for (const wchar_t* name : {L"Titles", L"Notes"}) {
    settings.setTextstyle(addRecord<KyDbTextStyleTableRecord>(drawing, SymbolTable::TextStyle, name)->objectId());
  }
  // The current layer is another than layer 0, which is frozen next.
  settings.setClayer(addLayer(L"Work", 5));
  (void)Drawing::write<KyDbLayerTableRecord>(settings.layerZeroId())->setIsFrozen(true);
  (void)settings.setLtscale(2.5);
  settings.setPsltscale(true);
  (void)settings.setAunits(2);
  (void)settings.setCelweight(53);
  // The precision of lengths comes back as 6 at most, so 8 returns as 6. That of angles returns
  // unchanged up to 8.
  const struct { std::int16_t luprec, auprec, returnedLuprec; } cases[] = {{0, 0, 0}, {3, 4, 3}, {6, 7, 6}, {8, 8, 6}};
  for (const auto& c : cases) {
    (void)settings.setLuprec(c.luprec);
    (void)settings.setAuprec(c.auprec);
    // Each round exports the same drawing with other precisions. What is checked after the loop
    // comes from the last round.
    comeBack();
    EXPECT_EQ(back->database.luprec(), c.returnedLuprec);
    EXPECT_EQ(back->database.auprec(), c.auprec);
  }
  EXPECT_EQ(back->database.aunits(), 2);
  EXPECT_EQ(back->database.ltscale(), 2.5);
  EXPECT_TRUE(back->database.psltscale());
  EXPECT_EQ(nameOf(back->database.clayer()), L"Work");
  EXPECT_TRUE(kydbPeek<KyDbLayerTableRecord>(back->database.layerZeroId())->isFrozen());
  EXPECT_EQ(nameOf(back->database.textstyle()), L"Notes");
  EXPECT_EQ(nameOf(back->database.dimstyle()), L"Fine");
  // The header is read from the file itself, since an import wouldn't show whether these two
  // values were written there.
  MsDgnFileHeader header;
  ASSERT_EQ(header.readFromFile(V8Design::open(target()).file()), Status::Ok);
  // The drawing's lineweight of 53 is the weight 4 in the design.
  EXPECT_EQ(header.getActiveWeight(), 4u);  // the drawing takes it from the view
  EXPECT_EQ(header.getActiveLevel(), 1u);   // "Work"
}

TEST_F(V8Road, DashesThatFollowTheAnnotationScaleStillDoSo) {
  // One to fifty, as a factor of 0.02.
  const KyDbAnnotationScale oneToFifty{0.02};
  drawing.database.setAnnotationScale(&oneToFifty);
  ASSERT_EQ(drawing.database.setMsltscale(true), Status::Ok);
  ASSERT_EQ(drawing.database.setLtscale(1.5), Status::Ok);
  comeBack();
  // The annotation scale must not be multiplied into this value, which would make it 75 or 0.03.
  // It is kept apart and applies through the setting below.
  EXPECT_EQ(back->database.ltscale(), 1.5);
  EXPECT_TRUE(back->database.msltscale());
  ASSERT_TRUE(back->database.annotationScale());
  EXPECT_NEAR(back->database.annotationScale()->factor, 0.02, 1e-12);
}

TEST_F(V8Road, TheDashesOfAModelMayFollowItsAnnotationScaleButNotThoseOfADrawing) {
  V8Design seed;
  ModelInfo info = seed.model()->GetModelInfo();
  // With this flag the dashes of the seed follow its annotation scale, so the seed by itself
  // arrives with a linetype scale of 50.
  info.lineStyleScaleIsAnnotationScale = true;
  info.annotationScaleFactor = 50;
  ASSERT_FALSE(failed(seed.model()->SetModelInfo(info)));
  seed.save(path(L"seed.dgn"));
  Drawing ofSeed, returned;
  ASSERT_EQ(importFile(path(L"seed.dgn"), ofSeed), Status::Ok);
  EXPECT_EQ(ofSeed.database.ltscale(), 50);
  // The drawing has a scale of its own and doesn't follow the annotation scale. If the flag of the
  // seed outlasted the export, the 2.5 wouldn't return.
  ASSERT_EQ(drawing.database.setLtscale(2.5), Status::Ok);
  ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, path(L"seed.dgn").c_str(), true), Status::Ok);
  ASSERT_EQ(importFile(target(), returned), Status::Ok);
  EXPECT_EQ(returned.database.ltscale(), 2.5);
}

TEST_F(V8Road, TheDrawOrderComesBack) {
  const KyDbObjectId first = addLine({3, 0, 0}), second = addLine({4, 0, 0});
  KyDbSortentsTable* table = nullptr;
  // The last argument has the table created, as a new drawing needn't have one.
  ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(drawing.database.modelSpaceId())
                ->getSortentsTable(table, OpenMode::Write, true),
            Status::Ok);
  // Puts the second line below the first. The table is held just for this statement, so it is
  // closed again before the export reads it.
  ASSERT_EQ(KyDbOpened<KyDbSortentsTable>(table)->setRelativeDrawOrder(KyDbObjectIdArray({second, first})), Status::Ok);
  comeBack();
  // The line that ends at x = 4 was added last but is drawn first.
  EXPECT_EQ(KyDbLine::cast(drawOrderOf(back->database.modelSpaceId()).at(0))->endPoint().x, 4);
}

TEST_F(V8Road, ABlockKeepsItsContentsWhenTheSeedHasOneOfItsName) {
  V8Design seed;
  // The names differ just in case and the contents in kind: a line here, a circle in the drawing.
  seed.addDefinition(L"DOOR", {seed.line({0, 0, 0}, {1e4, 0, 0})});
  seed.save(path(L"seed.dgn"));
  const KyDbObjectId door = drawing.addBlock(L"Door");
  drawing.add(std::make_unique<KyDbCircle>(KyGePoint3d(), KyGeVector3d::kUnitZ, 2.0), door);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{10, 0, 0}, door));
  ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, path(L"seed.dgn").c_str(), true), Status::Ok);
  Drawing arrived;
  ASSERT_EQ(importFile(target(), arrived), Status::Ok);
  const auto& reference = onlyOf<KyDbBlockReference>(entitiesOf(arrived.database.modelSpaceId()));
  // Fails if the block holds the line of the seed, be it instead of the circle or next to it.
  EXPECT_NEAR(onlyOf<KyDbCircle>(entitiesOf(reference.block())).radius(), 2, 1e-6);
}

TEST_F(V8Road, TheSeedsElementsKeepTheirLevelsAndColours) {
  V8Design seed;
  // The seed uses level 1, which is also the number that the first layer of a drawing would get.
  // The layer below must therefore move to another one.
  seed.addLevel(1, L"Title").SetByLevelColor({5});
  EditElementHandle frame = seed.line({0, 0, 0}, {1e4, 0, 0}), title = seed.line({0, 0, 0}, {2e4, 0, 0});
  frame.GetElementDataP()->display.color = 3;
  title.GetElementDataP()->display.color = 0xFFFFFFFF;
  seed.add(std::move(frame), 1), seed.add(std::move(title), 1);
  DgnColorMap colors = DgnColorMap::GetForFile(seed.file());
  // These values are searched for after the trip: (10, 120, 10) is 0x0A780A for the frame, and
  // (90, 80, 70) is 0x5A5046 for the level. If the colours of the drawing replaced the table of
  // the seed, both would be wrong.
  colors.GetColor(3) = {10, 120, 10}, colors.GetColor(5) = {90, 80, 70};
  ASSERT_TRUE(succeeded(DgnColorMap::SetForFile(colors, seed.file())));
  seed.save(path(L"seed.dgn"));

  const KyDbObjectId old = addLayer(L"Walls-Old", 1);
  // Frozen, so that a mix-up with the seed's level shows: "Title" would then be frozen as well.
  ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(old)->setIsFrozen(true), Status::Ok);
  addLine({9, 9, 0}, old);
  ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, path(L"seed.dgn").c_str(), true), Status::Ok);
  Drawing arrived;
  ASSERT_EQ(importFile(target(), arrived), Status::Ok);
  const auto all = entitiesOf(arrived.database.modelSpaceId());
  // The two lines of the seed come first and that of the drawing third.
  ASSERT_EQ(all.size(), 3u);
  EXPECT_EQ(all[0]->layerName(), L"Title");
  EXPECT_EQ(all[0]->color().color() & 0xFFFFFF, 0x0A780Au);
  const auto* layer = recordOf<KyDbLayerTableRecord>(arrived, SymbolTable::Layer, L"Title");
  EXPECT_FALSE(layer->isFrozen());
  EXPECT_EQ(layer->color().color() & 0xFFFFFF, 0x5A5046u);
  EXPECT_EQ(all[2]->layerName(), L"Walls-Old");
  const auto* walls = recordOf<KyDbLayerTableRecord>(arrived, SymbolTable::Layer, L"Walls-Old");
  EXPECT_TRUE(walls->isFrozen());
  // The index must survive too, although the file has the seed's table of colours.
  EXPECT_EQ(walls->color().colorIndex(), 1);
}

TEST_F(V8Road, ADrawingInUseKeepsItsLayersStylesAndSettings) {
  addLine({5, 5, 0}, addLayer(L"Walls", 3));
  drawing.database.setClayer(record<KyDbLayerTableRecord>(SymbolTable::Layer, L"Walls")->objectId());
  ASSERT_EQ(drawing.database.setLtscale(3), Status::Ok);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  // The same file goes into two drawings that were prepared alike, once as a drawing in use and
  // once as a new one.
  for (const bool isInUse : {true, false}) {
    Drawing mine;
    // Each setting gets a value that the file doesn't have, so that it is clear afterwards which
    // side won.
    ASSERT_EQ(mine.database.setLtscale(7.5), Status::Ok);
    const KyDbObjectId dimstyle = mine.database.dimstyle();
    ASSERT_EQ(Drawing::write<KyDbDimStyleTableRecord>(dimstyle)->setDimtxt(9), Status::Ok);
    const KyDbObjectId zero = mine.database.layerZeroId();
    Drawing::write<KyDbLayerTableRecord>(zero)->setColor(KyCmColor::fromIndex(5));
    Drawing::write<KyDbLayerTableRecord>(zero)->setIsLocked(true);
    MsDgnImportOptions options;
    if (isInUse) options.drawingUse = MsDgnImportOptions::kIntoUsedDrawing;
    ASSERT_EQ(importFile(target(), mine, options), Status::Ok);
    EXPECT_EQ(kydbPeek<KyDbLayerTableRecord>(zero)->color().colorIndex(), isInUse ? 5 : 7);
    // The lock stays in both cases, unlike the colour, which is replaced when the drawing isn't in
    // use.
    EXPECT_TRUE(kydbPeek<KyDbLayerTableRecord>(zero)->isLocked());
    EXPECT_EQ(nameOf(mine.database.clayer()), isInUse ? L"0" : L"Walls");
    EXPECT_EQ(mine.database.ltscale(), isInUse ? 7.5 : 3);
    // The current dimension style is the same record in both cases. What differs is whether its
    // text height of 9 is left alone.
    EXPECT_EQ(mine.database.dimstyle(), dimstyle);
    EXPECT_EQ(kydbPeek<KyDbDimStyleTableRecord>(dimstyle)->dimtxt() == 9, isInUse);
  }
}

TEST_F(V8Road, AnAttributeThatIsLostIsToldOf) {
  const KyDbObjectId door = drawing.addBlock(L"Door");
  addLine({2, 2, 0}, {}, door);
  const KyDbObjectId style = addRecord<KyDbTextStyleTableRecord>(drawing, SymbolTable::TextStyle, L"Gone")->objectId();
  auto attribute = std::make_unique<KyDbAttribute>(KyGePoint3d(), L"17", L"ROOM");
  ASSERT_EQ(attribute->setTextStyle(style), Status::Ok);
  const KyDbObjectId reference = drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), door));
  // The pointer is given up after the call has succeeded. If the assertion fails, the attribute
  // still belongs to this function and is deleted.
  ASSERT_EQ(Drawing::write<KyDbBlockReference>(reference)->appendAttribute(attribute.get()), Status::Ok);
  (void)attribute.release()->close();
  // Erased after the attribute has taken it, as the attribute must refer to a style that is gone
  // when the export reaches it.
  ASSERT_EQ(Drawing::write<KyDbObject>(style)->erase(), Status::Ok);
  // The loss of an attribute doesn't make the export fail, so the note with its number and tag is
  // the one sign of it.
  EXPECT_EQ(notesOf([&] { EXPECT_EQ(exportDrawing(), Status::Ok); }),
            std::vector<KyString>{L"Attributes that could not be converted were left out: 1 (ROOM)."});
}

TEST_F(V8Road, AnEmptyLayoutIsNoModelAndMayBeTheCurrentOne) {
  addLine({3, 0, 0});
  // The height of 5 makes this sheet need three dimensions. The first sheet stays empty.
  addLine({3, 0, 5}, {}, paper(1));
  // The current space is the very sheet that gets no model, so the export can't rely on finding
  // one for it.
  ASSERT_EQ(drawing.database.setCurrentSpace(paper(0)), Status::Ok);
  EXPECT_EQ(comeBack().size(), 1u);
  ASSERT_EQ(modelNames(), (std::vector<KyString>{L"Model", L"Layout2"}));
  const V8Design design = V8Design::open(target());
  // Model 1 is the second sheet here, as the empty one takes no number.
  EXPECT_TRUE(design.file().FindLoadedModelById(1)->Is3d());  // each model has the dimension that it needs
}

TEST_F(V8Road, TheStandardMultilineStyleComesBackAsTheDrawingsOwn) {
  const KyDbObjectId standard = drawing.database.cmlstyleID();
  // A further element makes this style differ from the one that a new drawing has under the same
  // name. If that one were kept on the way back, the number of elements below would show it.
  ASSERT_EQ(Drawing::write<KyDbMlineStyle>(standard)->addElement(2.0, KyCmColor::fromIndex(1),
                                                                 drawing.database.byLayerLinetypeId()),
            Status::Ok);
  auto wall = std::make_unique<KyDbMline>();
  wall->setStyle(standard);
  wall->setJustification(MlineJustification::Zero);
  for (double x : {0.0, 10.0}) ASSERT_EQ(wall->appendSeg({x, 0, 0}), Status::Ok);
  drawing.add(std::move(wall));
  const KyDbObjectId style = onlyOf<KyDbMline>(comeBack()).style();
  // The style must arrive in the drawing's own standard style and not as a copy next to it, which
  // is why the dictionary may have just one entry.
  EXPECT_EQ(style, back->database.cmlstyleID());
  EXPECT_EQ(kydbPeek<KyDbMlineStyle>(style)->numElements(), kydbPeek<KyDbMlineStyle>(standard)->numElements());
  EXPECT_EQ(kydbPeek<KyDbDictionary>(back->database.mlineStyleDictionaryId())->entries().size(), 1u);
}

}  // namespace
