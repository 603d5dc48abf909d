/*
 * Exports small drawings into V7 design files and checks what becomes of layers, blocks, layouts,
 * origins and files that were there before. A test fills the fixture's drawing, exports it and
 * then looks at design, the file as it was read back, or imports the file into a second drawing.
 * exportDrawing() covers the plain case, reads the result into design and keeps lines as line
 * elements. Tests that need an origin, a selection or other options call the export functions
 * themselves and must call readDesign() before they look at design. elements() and ends() speak of
 * the design read last.
 */
#include <filesystem>

#include "tests/support/attached_plans.h"
#include "tests/support/geometry.h"
#include "tests/support/notes.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_export.h"

#include "common/drawing/map_xdata.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_spline.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/acs.h"
#include "v7/geometry/line.h"

namespace {

// Adds the layers and lines that most tests are made of. The lines start at the origin, so the end
// point tells which is which.
class ExportedDrawing : public V7Export {
 protected:
  // The default weight of -3 leaves the choice to the drawing. A weight that is given counts in
  // hundredths of a millimetre, so 50 is 0.50 mm.
  KyDbObjectId addLayer(const KyString& name, std::uint16_t color = 7, std::int16_t weight = -3) {
    const auto table = Drawing::write<KyDbLayerTable>(drawing.database.symbolTableId(SymbolTable::Layer));
    auto layer = std::make_unique<KyDbLayerTableRecord>();
    (void)layer->setName(name);
    layer->setColor(KyCmColor::fromIndex(color));
    layer->setLineWeight(weight);
    // The id is null when the table takes no such layer.
    const KyDbOpened<KyDbLayerTableRecord> added = table->add(std::move(layer));
    return added ? added->objectId() : KyDbObjectId();
  }
  // Without a layer the line stays on the current one, which is "0" unless a test has changed it.
  KyDbObjectId addLine(const KyGePoint3d& end, KyDbObjectId layer = {}) {
    const KyDbObjectId id = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), end));
    if (!layer.isNull()) (void)Drawing::write<KyDbLine>(id)->setLayer(layer);
    return id;
  }
  // Of the lines in the design.
  std::vector<KyGePoint3d> ends() const {
    // The points are in units of resolution, so a test multiplies its own coordinates before it
    // compares. Line strings aren't found here.
    std::vector<KyGePoint3d> found;
    for (MsV7Element* element : elements(v7::type::kLine)) {
      KyGePoint3d end;
      EXPECT_TRUE(MsV7GrElement::cast(element)->getEndPoint(end));
      found.push_back(end);
    }
    return found;
  }
};

TEST_F(ExportedDrawing, LinesKeepTheirPlaceAndTakeTheLooksOfTheirLayer) {
  const KyDbObjectId walls = addLayer(L"Walls", 1, 50);
  addLine({10, 0, 0});
  // This line gets a colour of its own below, and the third one leaves its looks to the layer. So
  // the first must keep 5, while the other takes colour 1 from Walls.
  const KyDbObjectId own = addLine({0, 20, 0}, walls);
  addLine({0, 30, 0}, walls);
  (void)Drawing::write<KyDbLine>(own)->setColorIndex(5);
  ASSERT_EQ(exportDrawing(), Status::Ok);

  const std::vector<MsV7Element*> lines = elements(v7::type::kLine);
  ASSERT_EQ(lines.size(), 3u);
  const double uors = design->model().getSettings()->getUorPerStorage();
  EXPECT_EQ(ends()[0], (KyGePoint3d{10 * uors, 0, 0}));
  EXPECT_EQ(ends()[1], (KyGePoint3d{0, 20 * uors, 0}));
  EXPECT_EQ(lines[0]->getLevel(), 63);  // layer "0"
  // Layer "0" has 63, and the numbers for other layers start at 2.
  EXPECT_EQ(lines[2]->getLevel(), 2);
  EXPECT_EQ(MsV7GrElement::cast(lines[1])->getColor(), 5);
  EXPECT_EQ(MsV7GrElement::cast(lines[2])->getColor(), 1);
  // 0.50 mm becomes weight 4.
  EXPECT_EQ(MsV7GrElement::cast(lines[2])->getWeight(), 4);
  EXPECT_EQ(MsV7GrElement::cast(lines[2])->getModifiers(), nullptr);  // a plain continuous line
  // Everything lies at z = 0, so the design has two dimensions.
  EXPECT_FALSE(design->is3D());
}

TEST_F(ExportedDrawing, LayersComeBackAsTheSameLayers) {
  const KyDbObjectId off = addLayer(L"Furniture");
  (void)Drawing::write<KyDbLayerTableRecord>(off)->setIsOff(true);
  addLine({1, 0, 0}, off);
  addLine({2, 0, 0}, addLayer(L"Doors"));
  addLine({3, 0, 0});
  ASSERT_EQ(exportDrawing(), Status::Ok);
  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  std::vector<std::string> layers;
  // The lines return in the order in which they were drawn, so their layers can be listed in that
  // order too.
  for (const KyDbEntity* line : entitiesOf(copy.database.modelSpaceId())) layers.push_back(line->layerName().toUtf8());
  EXPECT_EQ(layers, (std::vector<std::string>{"Furniture", "Doors", "0"}));
  EXPECT_TRUE(kydbPeek<KyDbLayerTableRecord>(entitiesOf(copy.database.modelSpaceId())[0]->layer())->isOff());
  EXPECT_FALSE(kydbPeek<KyDbLayerTableRecord>(entitiesOf(copy.database.modelSpaceId())[1]->layer())->isOff());
}

TEST_F(ExportedDrawing, LevelsAreSharedBehindTheLastOne) {
  // With "0" these are 65 layers for 63 levels.
  for (int i = 1; i <= 64; ++i) addLayer(KyString().format(L"A%02d", i));
  MsNameRegistry names;
  // The pairs rename layers, whatever the case of their letters. A03 and A04 get names that differ
  // in case alone and become one level, and an empty name leaves A05 as it is. That leaves 64
  // names, one more than there are levels.
  const std::vector<MsLevelOfLayer> levels = MsV7Database::findLevelsOfLayers(
      &drawing.database, {{L"a03", L"Walls"}, {L"a04", L"WALLS"}, {L"a05", L""}}, names);
  ASSERT_EQ(levels.size(), 65u);
  // One name has to share: A63 goes to level 63 together with "0" and takes its name, while A64
  // gets level 1, the last one free.
  const std::pair<std::size_t, std::pair<const wchar_t*, std::uint32_t>> expected[] = {
      {0, {L"0", 63}},  {1, {L"A01", 2}},   {3, {L"Walls", 4}}, {4, {L"Walls", 4}},
      {5, {L"A05", 5}}, {62, {L"A62", 62}}, {63, {L"0", 63}},   {64, {L"A64", 1}},
  };
  for (const auto& [index, level] : expected) {
    EXPECT_EQ(levels[index].level, level.first) << index;
    EXPECT_EQ(levels[index].levelNumber, level.second) << index;
  }
}

TEST_F(ExportedDrawing, NumberedLayersTakeTheLevelsOfTheirNumbers) {
  const struct {
    std::vector<KyString> layers;
    std::vector<std::uint32_t> levels;  // in the order of the names, "0" first
  } cases[] = {
      {{L"10", L"30", L"5", L"62"}, {63, 10, 30, 5, 62}},
      {{L"3", L"A", L"B", L"C"}, {63, 3, 1, 4, 5}},
      {{L"63", L"64", L"05"}, {1, 2, 63, 4}},
  };
  for (const auto& c : cases) {
    Drawing plan;
    for (const KyString& layer : c.layers) addRecord<KyDbLayerTableRecord>(plan, SymbolTable::Layer, layer);
    MsNameRegistry names;
    std::vector<std::uint32_t> levels;
    // Levels come in the order of the sorted names, with "0" in front, and not in the order in
    // which the layers were added.
    for (const MsLevelOfLayer& level : MsV7Database::findLevelsOfLayers(&plan.database, {}, names))
      levels.push_back(level.levelNumber);
    EXPECT_EQ(levels, c.levels) << c.layers[0].toUtf8();
  }
}

TEST_F(ExportedDrawing, NoLevelIsSharedWhileOneIsFree) {
  // 62 layers and "0" are exactly as many as there are levels, so the set must hold 63 different
  // numbers.
  for (int i = 1; i <= 62; ++i) addLayer(KyString().format(L"A%02d", i));
  MsNameRegistry names;
  std::set<std::uint32_t> levels;
  for (const MsLevelOfLayer& level : MsV7Database::findLevelsOfLayers(&drawing.database, {}, names))
    levels.insert(level.levelNumber);
  EXPECT_EQ(levels.size(), 63u);
}

// With 70 layers L66 would share the level of L03.
TEST_F(ExportedDrawing, AHiddenLayerHidesNoOther) {
  // A level is shown or hidden as a whole, and 70 layers and "0" can't have one each. The pairs
  // name a layer that is off and one that is frozen: one that others might join, one that would
  // join it, both of these together, and two that wouldn't meet. An empty name fits no layer.
  for (const auto& [hidden, frozen] :
       {std::pair<KyString, KyString>{L"L03", L""}, {L"L66", L""}, {L"L03", L"L66"}, {L"L03", L"L69"}}) {
    Drawing plan, copy;
    for (int i = 0; i < 70; ++i) {
      const auto layer = addRecord<KyDbLayerTableRecord>(plan, SymbolTable::Layer, KyString().format(L"L%02d", i));
      layer->setIsOff(layer->name() == hidden);
      ASSERT_EQ(layer->setIsFrozen(layer->name() == frozen), Status::Ok);
      // The line on layer i ends at 1 + i.
      const KyDbObjectId id = plan.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1.0 + i, 0, 0}));
      ASSERT_EQ(Drawing::write<KyDbLine>(id)->setLayer(layer->objectId()), Status::Ok);
    }
    ASSERT_EQ(takeOverTheRoad(plan, copy), Status::Ok);
    const auto lines = entitiesOf(copy.database.modelSpaceId());
    ASSERT_EQ(lines.size(), 70u);
    for (std::size_t i = 0; i < lines.size(); ++i) {
      const bool isOff = kydbPeek<KyDbLayerTableRecord>(lines[i]->layer())->isOff();
      const KyString layer = KyString().format(L"L%02d", static_cast<int>(i));
      // A frozen layer comes back as one that is off, so both names are expected here. Any other
      // layer must have stayed visible.
      EXPECT_EQ(isOff, layer == hidden || layer == frozen) << hidden.toUtf8() << " hides " << i;
    }
  }
}

TEST_F(ExportedDrawing, AnExistingFileStaysUntilTheNewOneIsComplete) {
  addLine({1, 0, 0});
  writeFile(L"out.dgn", "an old drawing");
  // The export needs a seed file from the module's folder. This folder has none, so the export
  // fails after the target was named, and the old content must still be there.
  setFolder(SystemFolder::Module, path(L"no seeds here"));
  EXPECT_EQ(DGNExport(target().c_str(), {}, &drawing.database, nullptr, false), Status::NotADesignFile);
  EXPECT_EQ(readFile(L"out.dgn"), "an old drawing");
}

// Others may attach the design that was there, by its plane.
TEST_F(ExportedDrawing, OnlyTheHeaderOfADesignThatItReplacesCounts) {
  addLine({1, 0, 0});
  // Makes a design that is no more than its header, with a global origin of 7e6 and -3e6. The
  // resolution is free, as it decides whether the new lines fit into the old plane.
  const auto designWith = [](int uorPerSub) {
    V7Design old(false, {.uorPerSub = uorPerSub});
    const std::vector<std::uint8_t> bytes =
        old.setHeaderWords(1240, v7words::join({v7words::vax(7e6), v7words::vax(-3e6)})).withoutEnd().bytes();
    return std::string(bytes.begin(), bytes.end());
  };
  const std::string old = designWith(10);
  const struct {
    const char* name;
    std::string content;
    // staysInPlace says that the new design takes over the global origin of the old one, and
    // isTold that the user gets a note because it couldn't.
    bool staysInPlace = false, isTold = false;
    std::uint64_t size = 0;
  } cases[] = {{"a design", old, true},
               {"a design with garbage behind its header", old + std::string(5000, 'x'), true},
               {"a design of another resolution", designWith(1000), true},
               {"a design too fine to hold the line", designWith(1000000000), false, true},
               {"an empty file", ""},
               {"a cut one", old.substr(0, old.size() - 1)},
               {"another program's", std::string(5000, 'x')},
               {"a huge one", old, false, false, 5'000'000'000}};  // takes no room on the disk
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The export before has replaced the file, so each case writes its own again.
    writeFile(L"out.dgn", c.content);
    // 5,000,000,000 is more than 32 bits can hold; cut to them, it would look like 705,032,704.
    if (c.size != 0) std::filesystem::resize_file(folder() + "/out.dgn", c.size);
    const std::vector<KyString> notes = notesOf([this] { ASSERT_EQ(exportDrawing(), Status::Ok); });
    // Without a usable old design the origin is zero.
    EXPECT_TRUE(isNear(design->model().getSettings()->getGlobalOrigin(),
                       c.staysInPlace ? KyGePoint3d{7e6, -3e6, 0} : KyGePoint3d()));
    // A note appears just for the design that was a proper one but too fine. Files that are no
    // designs are replaced without a word.
    EXPECT_EQ(notes.size(), c.isTold ? 1u : 0u);
  }
}

// The design of model space holds them all.
TEST_F(ExportedDrawing, SheetsKeepTheCoordinateSystemsThatFit) {
  // So far from zero that one design plane can't hold both this place and the origin of the sheet.
  const KyGePoint3d survey{3500000, 5800000, 0};
  drawing.add(std::make_unique<KyDbLine>(survey, survey + KyGeVector3d{5, 0, 0}));
  // Two coordinate systems: SITE lies by the line in model space, PAPER at zero.
  for (const KyGePoint3d& origin : {survey, KyGePoint3d{}}) {
    const auto systems = Drawing::write<KyDbUCSTable>(drawing.database.symbolTableId(SymbolTable::Ucs));
    auto ucs = std::make_unique<KyDbUCSTableRecord>();
    (void)ucs->setName(origin.x > 0 ? L"SITE" : L"PAPER");
    ucs->setOrigin(origin);
    ASSERT_TRUE(systems->add(std::move(ucs)));
  }
  KyDbObjectId layout, block;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"Sheet", layout, block, &drawing.database), Status::Ok);
  (void)kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297);
  const std::vector<KyString> notes = notesOf([this] { ASSERT_EQ(exportDrawing(), Status::Ok); });
  // The sheet has no room for SITE either, but that gives no second note.
  ASSERT_EQ(notes.size(), 1u);  // of the one that a survey has no room for
  EXPECT_TRUE(notes[0].contains(L"(PAPER)")) << notes[0].toUtf8();
  EXPECT_EQ(design->getAcsElements().size(), 1u);
  // Each sheet is a file beside the target, with the name of the layout behind that of the
  // drawing.
  ASSERT_EQ(readDesign(path(L"out - Sheet.dgn")), Status::Ok);
  ASSERT_EQ(design->getAcsElements().size(), 1u);
  EXPECT_EQ(design->getAcsElements()[0]->getName().toUtf8(), "PAPER");
}

TEST_F(ExportedDrawing, PaperLayoutsBecomeFilesOfTheirOwn) {
  KyDbLayoutManager manager;
  // Characters that a file name can't have become underscores. That gives ".._a_b" and ".._A_b",
  // which differ in case alone and would be one file where case doesn't count, so the second gets
  // a 1.
  for (const wchar_t* name : {L"..\\a/b", L"..\\A:b", L"no paper"}) {
    KyDbObjectId layout, block;
    ASSERT_EQ(manager.createLayout(name, layout, block, &drawing.database), Status::Ok);
    // A layout without a paper size gets no file, which is checked at the end.
    if (KyString(name) == L"no paper") continue;
    (void)kydbSetPaperSize(Drawing::write<KyDbLayout>(layout).get(), 420, 297);
    drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{5, 0, 0}), block);
  }
  ASSERT_EQ(exportDrawing(), Status::Ok);
  // The lines lie on the layouts, so the design of model space has none.
  EXPECT_TRUE(ends().empty());
  for (const wchar_t* file : {L"out - .._a_b.dgn", L"out - .._A_b1.dgn"}) {
    ASSERT_EQ(readDesign(path(file)), Status::Ok) << KyString(file).toUtf8();
    EXPECT_EQ(ends().size(), 1u);
  }
  EXPECT_NE(readDesign(path(L"out - no paper.dgn")), Status::Ok);
}

TEST_F(ExportedDrawing, OnlyWhatIsAskedForAndFitsIsWritten) {
  const KyDbObjectId wanted = addLine({1, 0, 0});
  // Not in the selection, so it is neither written nor counted as skipped.
  addLine({2, 0, 0});
  KyDbObjectIdArray only;
  // The two far lines go in opposite directions, so no shift of the plane could bring them in
  // together with the first.
  for (KyDbObjectId id : {wanted, addLine({1e12, 0, 0}), addLine({-1e12, 0, 0})}) only.append(id);
  KyArray<MsDgnSkippedEntity> skipped;
  MsDgnExportOrigin origin;
  // The plane stays where it is, or the export might look for a place that suits the far lines.
  origin.automaticFit = false;
  MsDgnExportOptions options;
  options.optionByte = 1;  // lines stay lines
  ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, &origin, &drawing.database, false, nullptr, &only,
                              DgnUnitsChoice::Master, options, &skipped),
            Status::Ok);
  ASSERT_EQ(readDesign(target()), Status::Ok);
  EXPECT_EQ(ends().size(), 1u);
  ASSERT_EQ(skipped.length(), 2);
  for (int i = 0; i < 2; ++i) {
    // The first of the selection was written, so the skipped ones are the second and third, in
    // that order.
    EXPECT_EQ(skipped[i].objectId, only[i + 1].asU64());
    EXPECT_EQ(skipped[i].reason, MsDgnSkippedEntity::Reason::OutsideDesignPlane);
  }
}

// The outer block is converted before the others get their turn, and takes what it references along.
TEST_F(ExportedDrawing, BlocksBecomeCellsWithTheirOwnNamesWhereSixCharactersSuffice) {
  // A cell name has six characters at most, in capitals. MyPUMP1 has seven and must be shortened,
  // but not to PUMP1, which is the name of another block, even though that block's turn comes
  // later. So it becomes UMP11.
  const KyDbObjectId outer = drawing.addBlock(L"MyPUMP1"), first = drawing.addBlock(L"PUMP1"),
                     valve = drawing.addBlock(L"Valve");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), valve);
  // Nothing refers to PUMP1, and it is still written as a cell.
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{2, 0, 0}), first);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 0, 0}, valve), outer);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{7, 8, 0}, outer));
  ASSERT_EQ(exportDrawing(), Status::Ok);

  std::vector<std::string> names;
  for (const MsV7SharedCellDef* cell : design->getSharedCellDefs()) names.push_back(cell->getDefinitionName().toUtf8());
  // The order of the definitions in the file isn't what this test is about.
  std::ranges::sort(names);
  EXPECT_EQ(names, (std::vector<std::string>{"PUMP1", "UMP11", "VALVE"}));
  auto& cell = only<MsV7SharedCell>(v7::type::kSharedCell);
  // Connects the cell with the definitions of the design, which findDefinition() needs.
  cell.setDefinition(design.get());
  ASSERT_TRUE(cell.findDefinition());
  ASSERT_EQ(cell.findDefinition()->getChildCount(), 1u);
  // The definition of the outer block refers to VALVE and holds no copy of its line.
  EXPECT_EQ(cell.findDefinition()->getChild(0)->getType(), v7::type::kSharedCell);
}

TEST_F(ExportedDrawing, ViewsCoordinateSystemsAndStylesGoAlong) {
  {
    // The block around this closes the tables and records before the export reads them.
    const auto views = Drawing::write<KyDbViewTable>(drawing.database.symbolTableId(SymbolTable::View));
    auto view = std::make_unique<KyDbViewTableRecord>();
    (void)view->setName(L"entrance hall");
    ASSERT_TRUE(views->add(std::move(view)));
    const auto systems = Drawing::write<KyDbUCSTable>(drawing.database.symbolTableId(SymbolTable::Ucs));
    auto ucs = std::make_unique<KyDbUCSTableRecord>();
    (void)ucs->setName(L"site");
    ASSERT_TRUE(systems->add(std::move(ucs)));
  }
  ASSERT_EQ(exportDrawing(), Status::Ok);
  // The view and the coordinate system made above; the elements after them are there without being
  // asked for.
  EXPECT_EQ(design->getViewElements().size(), 1u);
  EXPECT_EQ(design->getAcsElements().size(), 1u);
  EXPECT_TRUE(design->getMLineStyleElement());
  EXPECT_TRUE(design->getApplicationTcb());
  EXPECT_TRUE(design->getApplicationViewport());
  EXPECT_TRUE(design->getFileHeader()->firstViewOn());
}

// By a base point, or by its centre when none is given.
TEST_F(ExportedDrawing, MovedToTheOriginItStillComesBackToItsPlace) {
  // The line will run from 10010 to 10000, so its centre is 10005. That is also the base point of
  // the first round, and both rounds have to give the same design.
  const KyDbObjectId id = addLine({10000, 20000, 0});
  (void)Drawing::write<KyDbLine>(id)->setStartPoint({10010, 20000, 0});
  for (const std::optional<KyGePoint3d>& base : {std::optional<KyGePoint3d>({10005, 20000, 0}), {}}) {
    const MsDgnExportOrigin origin{.automaticFit = false, .moveToOrigin = true, .basePoint = base};
    ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, &origin, &drawing.database, false, nullptr, nullptr,
                                DgnUnitsChoice::Master, {}, nullptr),
              Status::Ok);
    ASSERT_EQ(readDesign(target()), Status::Ok);
    KyGePoint3d end;
    ASSERT_TRUE(only<MsV7GrElement>(v7::type::kLineString).getEndPoint(end));
    // The end at 10000 lies 5 to the left of the base point at 10005.
    EXPECT_TRUE(isNear(end, {-5 * design->model().getSettings()->getUorPerStorage(), 0, 0}, 1e-3));
    Drawing copy;
    ASSERT_EQ(importFile(target(), copy), Status::Ok);
    KyDbExtents extents;
    ASSERT_EQ(entitiesOf(copy.database.modelSpaceId()).at(0)->getGeomExtents(extents), Status::Ok);
    // The design records how far it was moved, so the import puts the line back where it was.
    EXPECT_TRUE(isNear(extents, KyDbExtents({10000, 20000, 0}, {10010, 20000, 0}), 1e-3));
  }
}

// Where something is inserted, or what it attaches lies, may be far from there.
TEST_F(ExportedDrawing, ABasePointKeepsReferencesAndBlocksThatShowAroundIt) {
  const KyGePoint3d base{469005, 4396112, 0};
  // Draws a line of length 5; without a block it goes into model space.
  const auto addLineAt = [](Drawing& to, const KyGePoint3d& start, KyDbObjectId block = {}) {
    to.add(std::make_unique<KyDbLine>(start, start + KyGeVector3d{5, 0, 0}), block);
  };
  // A reference needs a file to attach, so the plan is saved first and attached by its path. start
  // is the place within the plan and at the place where the plan is inserted.
  const auto attach = [&](const KyString& name, const KyGePoint3d& start, const KyGePoint3d& at) {
    Drawing plan;
    addLineAt(plan, start);
    ASSERT_EQ(plan.database.saveAs(path(name + L".dwg")), Status::Ok);
    KyDbObjectId block;
    ASSERT_EQ(attachXref(&drawing.database, path(name + L".dwg"), name, block), Status::Ok);
    drawing.add(std::make_unique<KyDbBlockReference>(at, block));
  };
  addLineAt(drawing, base);
  // Two ways to show something near the base: a plan drawn around its own zero and inserted at the
  // base, and one drawn at the true coordinates and inserted at zero. The block TREES is of the
  // second sort.
  attach(L"gate", {1, 2, 0}, base);
  attach(L"survey", base + KyGeVector3d{0, 7, 0}, {});
  const KyDbObjectId inPlace = drawing.addBlock(L"TREES");
  addLineAt(drawing, base + KyGeVector3d{0, 9, 0}, inPlace);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), inPlace));

  // Shows its line at (1, 2), near zero and millions of units from the base, so this one is left
  // out.
  attach(L"region", {1, 2, 0}, {});

  const MsDgnExportOrigin origin{.automaticFit = false, .moveToOrigin = true, .basePoint = base};
  KyArray<MsDgnSkippedEntity> skipped;
  ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, &origin, &drawing.database, false, nullptr, nullptr,
                              DgnUnitsChoice::Master, {}, &skipped),
            Status::Ok);
  EXPECT_EQ(skipped.length(), 1) << "which lies outside the plane";
  Drawing copy;
  ASSERT_EQ(importFile(target(), copy), Status::Ok);
  const std::vector<ShownLine> lines = visibleLines(copy.database);
  // The line itself, the gate, the survey and the trees.
  EXPECT_EQ(lines.size(), 4u);
  for (const KyGeVector3d& way : {KyGeVector3d{0, 0, 0}, {1, 2, 0}, {0, 7, 0}, {0, 9, 0}})
    EXPECT_TRUE(shows(lines, base + way, base + way + KyGeVector3d{5, 0, 0}, 1e-3)) << way.y;
}

TEST_F(ExportedDrawing, ADesignThatWouldBeEmptyIsNotWritten) {
  addLine({1, 0, 0});
  // The plane is laid around 1e9, and the line at zero is far outside it.
  const MsDgnExportOrigin origin{.automaticFit = false, .moveToOrigin = true, .basePoint = KyGePoint3d{1e9, 0, 0}};
  const auto save = [&] {
    return DGNSaveDatabaseEx(target().c_str(), nullptr, &origin, &drawing.database, false, nullptr, nullptr,
                             DgnUnitsChoice::Master, {}, nullptr);
  };
  // Every entity was left out, so the export reports that and leaves no file behind.
  EXPECT_EQ(save(), Status::NothingMade);
  EXPECT_FALSE(fileExists(target()));
  // A curve close to the base point. With one entity that fits, the same call succeeds.
  const std::vector<KyGePoint3d> curve{{1e9, 0, 0}, {1e9, 5, 0}, {1e9 + 5, 5, 0}, {1e9 + 9, 0, 0}};
  drawing.add(std::make_unique<KyDbSpline>(curve));
  EXPECT_EQ(save(), Status::Ok);
}

// The copy that this takes must not get in the way of a drawing that lies in the temporary folder itself.
TEST_F(ExportedDrawing, TakesReferencesAlongWhenAskedToAndLeavesNothingBehind) {
  Drawing part;
  part.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{3, 0, 0}));
  const KyString file = temporaryFolder() + L"site.dwg", partFile = temporaryFolder() + L"part.dwg";
  ASSERT_EQ(part.database.saveAs(partFile), Status::Ok);
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&drawing.database, partFile, L"PART", block), Status::Ok);
  // A path without a folder is sought beside the drawing, so the drawing must know its own file,
  // which is set below.
  ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setPathName(L"part.dwg"), Status::Ok);
  KyDbObjectIdArray wanted;
  // The reference alone is selected, and the line added next is not.
  wanted.append(drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{5, 0, 0}, block)));
  addLine({1, 0, 0});
  ASSERT_EQ(drawing.database.saveAs(file), Status::Ok);
  drawing.database.setFilename(file);
  Bytes before, after;
  ASSERT_TRUE(readWholeFile(file, before));

  MsDgnExportOptions options;
  // Asks for the content of the reference to be taken into the design instead of a mere
  // attachment.
  options.translationOption = 1;
  ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, nullptr, &drawing.database, false, nullptr, &wanted,
                              DgnUnitsChoice::Master, options, nullptr),
            Status::Ok);
  ASSERT_EQ(readDesign(target()), Status::Ok);
  // The line that wasn't selected would be a line string here.
  EXPECT_TRUE(elements(v7::type::kLineString).empty());
  auto& cell = only<MsV7SharedCell>(v7::type::kSharedCell);
  cell.setDefinition(design.get());
  ASSERT_TRUE(cell.findDefinition());
  // The one line of the attached drawing, now within a cell of the design.
  EXPECT_EQ(cell.findDefinition()->getChildCount(), 1u);
  ASSERT_TRUE(readWholeFile(file, after));
  // Byte for byte the same, so the export worked on a copy and left the drawing on disk alone.
  EXPECT_EQ(before, after);
  EXPECT_TRUE(deleteFile(file) && deleteFile(partFile));  // the fixture sees whether anything else is there
}

TEST_F(ExportedDrawing, ReadoutIsNoFinerThanTheFormat) {
  (void)drawing.database.setLunits(2);
  (void)drawing.database.setLuprec(8);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  // The drawing asks for eight decimals, more than the format can show. The readout has to stop at
  // its finest value.
  EXPECT_EQ(design->getFileHeader()->getLinearReadout(), 160u);
}

TEST_F(ExportedDrawing, ADrawingInUseKeepsItsCurrentLayer) {
  const KyDbObjectId walls = addLayer(L"Walls");
  addLine({5, 5, 0}, walls);
  drawing.database.setClayer(walls);
  ASSERT_EQ(exportDrawing(), Status::Ok);
  // A new drawing takes Walls as its current layer from the design. One that is in use stays on
  // "0", where its user left it.
  for (const bool isInUse : {true, false}) {
    Drawing mine;
    MsDgnImportOptions options;
    if (isInUse) options.drawingUse = MsDgnImportOptions::kIntoUsedDrawing;
    ASSERT_EQ(importFile(target(), mine, options), Status::Ok);
    // True for the drawing in use and false for the new one, so both directions are checked with
    // one comparison.
    EXPECT_EQ(mine.database.clayer() == mine.database.layerZeroId(), isInUse);
  }
}

}  // namespace
