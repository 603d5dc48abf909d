// What the viewports of a sheet show, hide and cut off on their way through design files.
#include "platform/host/entities/db_polyline.h"
#include "tests/app/references_fixture.h"
#include "tests/support/table_records.h"

namespace {

// Helpers for looking into the sheet of an imported drawing. viewportsIn opens the file, and layer
// then searches the drawing held in opened, so a test calls viewportsIn before it asks for a layer
// by name.
class SheetReferences : public References {
 protected:
  // Works on whichever model of the design is current, so the same call attaches to the plan first
  // and to the sheet once that has been added. Callers go on to set depth and clipping on the
  // result, and save the design after that.
  static DgnAttachment& attach(const V8Design& design, const KyString& file) {
    std::shared_ptr<DgnAttachment> made;
    EXPECT_TRUE(
        succeeded(design.model()->CreateDgnAttachment(made, *DgnDocumentMoniker::CreateFromFileName(file), {})));
    EXPECT_TRUE(succeeded(made->Write()));
    return *made;
  }
  // The sheet's own viewport comes first in the result, so those that a test made start at index 1
  // and the counts below are one higher than the number added.
  std::vector<const KyDbViewport*> viewportsIn(const KyString& name) {
    KyDbObjectId paper;
    EXPECT_EQ(kydbPeek<KyDbBlockTable>(open(name).symbolTableId(SymbolTable::Block))->getAt(L"*Paper_Space", paper),
              Status::Ok);
    return all<KyDbViewport>(paper);
  }
  // An unknown name fails the test here. The default id that it leaves would otherwise just look
  // like a layer that no viewport freezes.
  KyDbObjectId layer(const KyString& name) const {
    KyDbObjectId id;
    EXPECT_EQ(kydbPeek<KyDbLayerTable>(opened->symbolTableId(SymbolTable::Layer))->getAt(name, id), Status::Ok);
    return id;
  }
  static bool freezes(const KyDbViewport& viewport, KyDbObjectId layer) {
    KyDbObjectIdArray frozen;
    EXPECT_EQ(viewport.getFrozenLayerList(frozen), Status::Ok);
    return std::ranges::count(frozen, layer) > 0;
  }
};

}  // namespace

// The parameter is true for the tests of V8 and false for those of V7Sheets.
INSTANTIATE_TEST_SUITE_P(V8, SheetReferences, testing::Values(true));

TEST_P(SheetReferences, AreCutByAnyPolygonAndHideWhatIsNestedTooDeep) {
  save({.lines = {{{0, 0, 0}, {1, 0, 0}}}}, L"site.dgn");
  V8Design design;
  design.add(design.line({0, 0, 0}, {4e4, 4e4, 0}));
  attach(design, L"site.dgn");
  design.addModel(L"Sheet", DgnModelType::Sheet);
  // With depth 0 the site must stay hidden, which a viewport can only express by freezing the
  // site's layer. With depth 1 it shows. The viewports come back in this order, at index 1 and 2.
  for (const int depth : {0, 1}) {
    DgnAttachment& shown = attach(design, L"plan.dgn");
    shown.nestDepth = depth;
    // A triangle can't be expressed by a viewport's width and height, so it has to come back as a
    // clip entity. The design counts 10000 to a drawing unit: the last corner, {1e4, 3e4}, is
    // expected at {1, 3}.
    shown.clipPoints = {{-1e4, -1e4}, {3e4, -1e4}, {1e4, 3e4}};
  }
  design.save(path(L"plan.dgn"));
  EXPECT_EQ(run("import plan.dgn plan.dwg"), "");
  const auto viewports = viewportsIn(L"plan.dwg");
  ASSERT_EQ(viewports.size(), 3u);
  const KyDbObjectId nested = layer(L"site - Default|One");
  EXPECT_TRUE(freezes(*viewports[1], nested));
  EXPECT_FALSE(freezes(*viewports[2], nested));
  ASSERT_TRUE(viewports[1]->isClipEntityOn());
  const auto* outline = kydbPeek<KyDbPolyline>(viewports[1]->clipEntityId());
  ASSERT_TRUE(outline);
  ASSERT_EQ(outline->numVerts(), 3);
  KyGePoint3d corner;
  EXPECT_EQ(outline->getPointAt(2, corner), Status::Ok);
  EXPECT_LT(corner.distanceTo({1, 3, 0}), 1e-6);
}

// One viewport is on and freezes a layer of a reference, the other is off. The drawing makes the
// trip twice, with the reference attached and then bound, because only binding keeps what is
// frozen of it.
TEST_P(SheetReferences, StayOffAndLookAtTheSameTarget) {
  Drawing main;
  main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{4, 0, 0}));
  Drawing part;
  {
    // The braces end this write access to the layer table before the database is saved.
    const KyDbOpened<KyDbLayerTable> layers(part.database.symbolTableId(SymbolTable::Layer), OpenMode::Write);
    auto walls = std::make_unique<KyDbLayerTableRecord>();
    ASSERT_EQ(walls->setName(L"Walls"), Status::Ok);
    ASSERT_TRUE(layers->add(std::move(walls)));
  }
  ASSERT_EQ(part.database.saveAs(path(L"part.dwg")), Status::Ok);
  KyDbObjectId block;
  // The layer part|Walls is there to be looked up only after the reference has been attached.
  ASSERT_EQ(attachXref(&main.database, path(L"part.dwg"), L"part", block), Status::Ok);
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  KyDbObjectId paper, frozen;
  ASSERT_EQ(kydbPeek<KyDbBlockTable>(main.database.symbolTableId(SymbolTable::Block))->getAt(L"*Paper_Space", paper),
            Status::Ok);
  ASSERT_EQ(kydbPeek<KyDbLayerTable>(main.database.symbolTableId(SymbolTable::Layer))->getAt(L"part|Walls", frozen),
            Status::Ok);
  ASSERT_EQ(Drawing::write<KyDbLayout>(kydbPeek<KyDbBlockTableRecord>(paper)->layout())->initialize(), Status::Ok);
  for (const bool isOn : {true, false}) {
    auto viewport = std::make_unique<KyDbViewport>();
    viewport->setWidth(12), viewport->setHeight(8), viewport->setIsOn(isOn);
    const KyDbObjectId id = main.add(std::move(viewport), paper);
    if (isOn) {
      // The pointer has been moved into the drawing by now, so the viewport is reached through its
      // id.
      ASSERT_EQ(Drawing::write<KyDbViewport>(id)->freezeLayers(KyDbObjectIdArray({frozen})), Status::Ok);
    }
  }
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  const std::string notes = exportAndImport("main.dwg");
  // The loss is reported rather than silent: one layer, frozen by the viewport that is on, is
  // counted and named.
  EXPECT_NE(
      notes.find("Viewports show layers of references that they freeze: 1 (part|Walls). Those of bound references"),
      std::string::npos)
      << notes;
  const auto viewports = viewportsIn(L"out\\back.dwg");
  ASSERT_EQ(viewports.size(), 3u);
  EXPECT_TRUE(viewports[1]->isOn());
  EXPECT_FALSE(viewports[2]->isOn());

  // The files of the first trip are still there, hence the overwriting. Binding makes the layer
  // the drawing's own and turns part|Walls into part$0$Walls. Opening the new back.dwg also makes
  // layer search that one.
  exportAndImport("main.dwg", "--references bind --overwrite");
  const KyDbViewport* bound = viewportsIn(L"out\\back.dwg").at(1);
  EXPECT_TRUE(freezes(*bound, layer(L"part$0$Walls")));

  // Reads the first record of the viewport table, which is a view of model space and not one of
  // the sheet's viewports.
  const auto targetOf = [](const KyDbDatabase& drawing) {
    const auto* table = kydbPeek<KyDbViewportTable>(drawing.symbolTableId(SymbolTable::Viewport));
    return kydbPeek<KyDbViewportTableRecord>(table->recordIds().at(0))->target();
  };
  EXPECT_LT(targetOf(*opened).distanceTo({}), 1e-9);
}

// What is hidden everywhere shows again when its layer does, but not where a viewport hides it.
TEST_P(SheetReferences, KeepWhatTheyFreezeOfHiddenLayersAndWhatTheyCutOff) {
  Drawing main;
  main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{4, 0, 3}));
  KyDbObjectIdArray hidden;
  // The two bits give the four combinations: L0 is visible, L1 off, L2 frozen and L3 both.
  for (const int how : {0, 1, 2, 3}) {
    const auto layer = addRecord<KyDbLayerTableRecord>(main, SymbolTable::Layer, L"L" + std::to_wstring(how));
    layer->setIsOff(how & 1);
    ASSERT_EQ(layer->setIsFrozen(how & 2), Status::Ok);
    hidden.append(layer->objectId());
  }
  KyDbObjectId paper;
  ASSERT_EQ(kydbPeek<KyDbBlockTable>(main.database.symbolTableId(SymbolTable::Block))->getAt(L"*Paper_Space", paper),
            Status::Ok);
  ASSERT_EQ(Drawing::write<KyDbLayout>(kydbPeek<KyDbBlockTableRecord>(paper)->layout())->initialize(), Status::Ok);
  // Clipping on both sides, only in front, only behind, and none. The second has its front plane
  // at distance 0, right through the target, which must not be mistaken for no clipping. Only the
  // first freezes layers, so the others show that nothing gets frozen merely for being hidden in
  // the drawing.
  const struct {
    bool isFrozen, hasFront, hasBack;
    double front, back;
  } cases[] = {{true, true, true, 5, -4}, {false, true, false, 0, 0}, {false, false, true, 0, -3}, {}};
  // The length of {1, -2, 2} is 3, so this is a unit vector and the dot product further down gives
  // a true distance.
  const KyGeVector3d direction = KyGeVector3d{1, -2, 2} / 3;
  const KyGePoint3d target{10, 20, 3};
  for (const auto& one : cases) {
    auto viewport = std::make_unique<KyDbViewport>();
    viewport->setWidth(12), viewport->setHeight(8), (void)viewport->setCustomScale(0.5);
    viewport->setViewTarget(target), viewport->setViewDirection(direction);
    viewport->setIsFrontClipOn(one.hasFront), viewport->setFrontClipDistance(one.front);
    viewport->setIsBackClipOn(one.hasBack), viewport->setBackClipDistance(one.back);
    const KyDbObjectId id = main.add(std::move(viewport), paper);
    if (one.isFrozen) {
      ASSERT_EQ(Drawing::write<KyDbViewport>(id)->freezeLayers(hidden), Status::Ok);
    }
  }
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("main.dwg"), "");
  const auto viewports = viewportsIn(L"out\\back.dwg");
  ASSERT_EQ(viewports.size(), 1 + std::size(cases));
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    SCOPED_TRACE(i);
    const KyDbViewport& viewport = *viewports[i + 1];
    for (const wchar_t* name : {L"L0", L"L1", L"L2", L"L3"})
      EXPECT_EQ(freezes(viewport, layer(name)), cases[i].isFrozen) << KyString(name).toUtf8();
    EXPECT_EQ(viewport.isFrontClipOn(), cases[i].hasFront);
    EXPECT_EQ(viewport.isBackClipOn(), cases[i].hasBack);
    // Clip distances count from the target along the view direction, and the target may come back
    // elsewhere on that line. If it moved by 2, a front plane at 5 would read 3, and 3 + 2 is 5
    // again. Without clipping both sides of the comparison are 0.
    const double moved = (viewport.viewTarget() - target).dotProduct(direction);
    EXPECT_NEAR(cases[i].hasFront ? viewport.frontClipDistance() + moved : 0, cases[i].front, 1e-6);
    EXPECT_NEAR(cases[i].hasBack ? viewport.backClipDistance() + moved : 0, cases[i].back, 1e-6);
  }
}

// A cover, a plan and a schedule, whose table is a drawing of its own.
TEST_P(SheetReferences, SheetsWithoutAViewComeBackInTheirPlace) {
  Drawing main;
  main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{4, 0, 0}));
  const KyDbObjectId table = attachPart(main, {{1, 1, 0}, {2, 1, 0}});
  const std::vector<KyString> names{L"Cover", L"A-101", L"Schedule"};
  for (const KyString& name : names) {
    KyDbObjectId layout, paper;
    ASSERT_EQ(KyDbLayoutManager().createLayout(name, layout, paper, &main.database), Status::Ok);
    ASSERT_EQ(Drawing::write<KyDbLayout>(layout)->initialize(), Status::Ok);
    if (name == L"Cover") main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{7, 0, 0}), paper);
    if (name == L"A-101") main.add(std::make_unique<KyDbViewport>(), paper);
    if (name == L"Schedule") main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), table), paper);
  }
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  EXPECT_EQ(exportAndImport("main.dwg"), "");
  // Moves the first result out of the way, so that the second trip starts from it and what is read
  // from out afterwards is new.
  std::filesystem::rename(folder() + "/out", folder() + "/first");
  EXPECT_EQ(exportAndImport("first/back.dwg"), "");

  std::vector<KyString> found;
  std::vector<std::size_t> entities;  // the first one is the sheet's own viewport
  for (KyDbObjectId id :
       kydbPeek<KyDbBlockTable>(open(L"out\\back.dwg").symbolTableId(SymbolTable::Block))->recordIds()) {
    const auto* block = kydbPeek<KyDbBlockTableRecord>(id);
    // Model space is a layout too, but not a sheet.
    if (!block->isLayout() || id == opened->modelSpaceId()) continue;
    found.push_back(kydbPeek<KyDbLayout>(block->layout())->name());
    entities.push_back(block->entityIds().size());
  }
  EXPECT_EQ(found, names);
  // Parentheses make this three times 2, where braces would make it 3 and 2. Each sheet holds its
  // own viewport and the one entity it was given.
  EXPECT_EQ(entities, std::vector<std::size_t>(3, 2));
}

// A line of paper is as long on the plotter, and lengths are read as before or as the design's unit wants it.
TEST_P(SheetReferences, PlotInTheirSizeWhateverTheirDesignCountsIn) {
  save({.lines = {}, .isInFeet = true}, L"feet.dgn");
  // Length times numerator by denominator gives paper units, and inches are turned into
  // millimetres. The line of 17 at a denominator of 0.5 plots as 34: 34 mm on metric paper, 863.6
  // mm on paper in inches.
  const auto plottedLine = [this] {  // in millimetres
    const std::vector<const KyDbViewport*> views = viewportsIn(L"back.dwg");
    const auto* layout = kydbPeek<KyDbLayout>(kydbPeek<KyDbBlockTableRecord>(views.at(0)->ownerId())->layout());
    const KyDbLine& line = *all<KyDbLine>(views.at(0)->ownerId()).at(0);
    return line.startPoint().distanceTo(line.endPoint()) * layout->printScaleNumerator() /
           layout->printScaleDenominator() * (layout->paperUnits() == PaperUnits::Inches ? 25.4 : 1);
  };
  // The value set in the drawing, then what is expected back from a design in metres and from one
  // in feet. 3 and 4 read as feet and inches, so a design in feet turns 2 into 3 and 5 into 4,
  // while one in metres turns 4 into 2.
  struct Readout {
    int sent, inMetres, inFeet;  // LUNITS
  };
  for (const Readout& readout : {Readout{2, 2, 3}, {4, 2, 4}, {5, 5, 4}}) {
    for (const bool isMetric : {false, true}) {
      for (const bool isInFeet : {false, true}) {
        SCOPED_TRACE(testing::Message() << readout.sent << " " << isMetric << " " << isInFeet);
        Drawing main;
        ASSERT_EQ(main.database.setLunits(readout.sent), Status::Ok);
        ASSERT_EQ(main.database.setMeasurement(isMetric), Status::Ok);
        const KyDbObjectId paper = layOutPaper(main, 34 * 25.4, 22 * 25.4);
        const auto layout = Drawing::write<KyDbLayout>(kydbPeek<KyDbBlockTableRecord>(paper)->layout());
        layout->setPaperUnits(isMetric ? PaperUnits::Millimetres : PaperUnits::Inches);
        layout->setPrintScaleDenominator(0.5);
        main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{17, 0, 0}), paper);
        main.add(std::make_unique<KyDbViewport>(), paper);
        main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{4, 0, 0}));
        ASSERT_EQ(main.database.saveAs(path(L"back.dwg")), Status::Ok);
        std::filesystem::remove(folder() + "/back.dgn");  // it would go on in its unit
        // Each trip starts from the drawing that the last one wrote, so a scale applied twice
        // would show as a growing or shrinking line. plottedLine also opens the new back.dwg, so
        // it has to run before lunits is read.
        for (int trip = 1; trip <= 3; ++trip) {
          run("export back.dwg back.dgn --v8 " + std::string(isInFeet ? "--seed feet.dgn" : ""));
          run("import back.dgn back.dwg");
          EXPECT_NEAR(plottedLine(), isMetric ? 34 : 34 * 25.4, 1e-6) << trip;
          EXPECT_EQ(opened->lunits(), isInFeet ? readout.inFeet : readout.inMetres) << trip;
        }
      }
    }
  }
}

namespace {
class V7Sheets : public References {};
}  // namespace

INSTANTIATE_TEST_SUITE_P(V7, V7Sheets, testing::Values(false));

// Version 7 plots every level, and what the drawing doesn't plot would appear.
TEST_P(V7Sheets, HaveTheFramesThatArePlotted) {
  Drawing main;
  main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 1, 0}));
  const KyDbObjectId paper = layOutPaper(main, 420, 297);
  for (const wchar_t* name : {L"Views", L"Unplotted", L"Defpoints"}) {
    const auto layer = addRecord<KyDbLayerTableRecord>(main, SymbolTable::Layer, name);
    // Defpoints is set to plot like Views, yet no frame is expected from it: its name alone rules
    // it out. Making a KyString compares the text and not the pointers.
    layer->setIsPlottable(name != KyString(L"Unplotted"));
    auto view = std::make_unique<KyDbViewport>();
    view->setCenterPoint({100, 70, 0}), view->setWidth(80), view->setHeight(30);
    view->setColor(KyCmColor::fromIndex(3)), (void)view->setLayer(layer->objectId());
    main.add(std::move(view), paper);
  }
  auto cut = std::make_unique<KyDbViewport>();  // along an outline that the sheet has already
  cut->setCenterPoint({300, 70, 0}), cut->setWidth(80), cut->setHeight(30);
  // The circle is added first because the viewport needs its id. It is drawn on the sheet anyway,
  // so a frame for this viewport would double it.
  cut->setClipEntityId(
      main.add(std::make_unique<KyDbCircle>(KyGePoint3d{300, 70, 0}, KyGeVector3d::kUnitZ, 15), paper));
  cut->setClipEntityOn(true);
  main.add(std::move(cut), paper);
  ASSERT_EQ(main.database.saveAs(path(L"main.dwg")), Status::Ok);
  run("export main.dwg main.dgn --v7");
  EXPECT_EQ(run("import 'main - Layout1.dgn' sheet.dwg"), "");
  open(L"sheet.dwg");
  // All four viewports still show their plan, with or without a frame.
  EXPECT_EQ(all<KyDbBlockReference>().size(), 4u);
  const auto frames = all<KyDbPolyline>();
  ASSERT_EQ(frames.size(), 1u);
  EXPECT_EQ(frames[0]->layerName(), L"Views");
  EXPECT_EQ(frames[0]->color().colorIndex(), 3);
  KyDbExtents box;
  ASSERT_EQ(frames[0]->getGeomExtents(box), Status::Ok);
  // The frame is the viewport's rectangle: 100 ± 40 gives 60 to 140, and 70 ± 15 gives 55 to 85.
  EXPECT_LT(box.minPoint().distanceTo({60, 55, 0}), 1e-3);
  EXPECT_LT(box.maxPoint().distanceTo({140, 85, 0}), 1e-3);
}

// They attach a copy under a shorter one, which the next export replaces.
TEST_P(V7Sheets, ShowAPlanWhoseNameIsTooLongForThem) {
  Drawing main;
  const KyDbObjectId tree = main.addBlock(L"TREE"), stamp = main.addBlock(L"STAMP");
  for (const KyDbObjectId block : {tree, stamp})
    main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 1, 0}), block);
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{3, 4, 0}, tree));
  const KyDbObjectId paper = layOutPaper(main, 420, 297);
  main.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{3, 4, 0}, stamp), paper);
  for (const double x : {200.0, 100.0}) {  // the first one is the sheet's own
    auto view = std::make_unique<KyDbViewport>();
    view->setCenterPoint({x, 70, 0}), view->setWidth(80), view->setHeight(30);
    main.add(std::move(view), paper);
  }
  const std::string name = "P1234_ARC_GR_EG_5_A_Grundriss_Erdgeschoss_Ausfuehrungsplanung_Vorabzug";
  ASSERT_EQ(main.database.saveAs(path(KyString::fromUtf8(name + ".dwg"))), Status::Ok);
  // The added line changes the plan on every trip, so the copy equals it only if it was written
  // anew. The list of files shows that no further copies pile up, with or without overwriting.
  for (int trip = 0; trip < 3; ++trip) {
    main.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1.0 + trip, 1, 0}));
    ASSERT_EQ(main.database.saveAs(path(KyString::fromUtf8(name + ".dwg"))), Status::Ok);
    run("export " + name + ".dwg " + name + ".dgn --v7" + (trip == 1 ? " --overwrite" : ""));
    // The name has 70 characters and the copy keeps the first 61, up to the end of
    // "Ausfuehrungsplanung".
    EXPECT_EQ(files(), (Names{name + ".dwg", name + ".dgn", name.substr(0, 61) + ".dgn", name + " - Layout1.dgn"}));
    EXPECT_TRUE(readFile(KyString::fromUtf8(name + ".dgn")) ==
                readFile(KyString::fromUtf8(name.substr(0, 61) + ".dgn")));
  }
  EXPECT_EQ(run("import '" + name + " - Layout1.dgn' sheet.dwg"), "");
  const KyDbDatabase& sheet = open(L"sheet.dwg");
  const auto* blocks = kydbPeek<KyDbBlockTable>(sheet.symbolTableId(SymbolTable::Block));
  // STAMP is placed on the paper itself, so the sheet needs its definition.
  EXPECT_TRUE(blocks->has(L"STAMP"));
  EXPECT_FALSE(blocks->has(L"TREE"));  // which only the plan places
  EXPECT_FALSE(visibleLines(sheet).empty());
}
