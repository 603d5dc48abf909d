// V8 files that were made without the module, into drawings.
#include <numbers>

#include "core/session/scopes.h"
#include "core/session/session.h"
#include "data/v8_design.h"
#include "platform/dgn/element/area_fill.h"
#include "platform/dgn/file/attachment.h"
#include "platform/dgn/tables/levels.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/runtime/services.h"
#include "tests/support/geometry.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"
#include "v8/file/database.h"
#include "v8/translate/import_space.h"
#include "v8/translate/table_entries.h"

namespace {

// Builds designs element by element, imports them into a drawing and checks the entities, layouts,
// blocks and units that come out. Coordinates in the design are multiples of kMetre, which comes
// back as one unit of the drawing. Many tests tell their lines apart by length alone: lineTo()
// gives each a different right end, and rightEnds() turns a list of entities into numbers that
// show their order. Importing a design also leaves it as design.dgn, which some tests then import
// again.
constexpr double kMetre = 10000;

class V8Import : public V8RoundTrip {
 protected:
  // The priority goes into the display header of the element; that of a level is set apart from it
  // and counts first.
  EditElementHandle lineTo(double x, std::int32_t priority = 0) const {
    EditElementHandle line = design.line({0, 0, 0}, {x * kMetre, 0, 0});
    line.GetElementDataP()->display.priority = priority;
    return line;
  }
  // Keeps the order of the entities. The ends are rounded to six decimals so that the tests can
  // compare them with == and still notice a difference of a millionth.
  static std::vector<double> rightEnds(const std::vector<const KyDbEntity*>& entities) {
    std::vector<double> ends;
    for (const KyDbEntity* entity : entities) {
      KyDbExtents extents;
      EXPECT_EQ(entity->getGeomExtents(extents), Status::Ok);
      ends.push_back(std::round(extents.maxPoint().x * 1e6) / 1e6);
    }
    return ends;
  }
  std::vector<KyString> layoutNames() const {
    std::vector<KyString> names;
    for (const auto& entry : kydbPeek<KyDbDictionary>(drawing.database.layoutDictionaryId())->entries())
      names.push_back(entry.name);
    return names;
  }

  V8Design design;
};

TEST_F(V8Import, TakesTheModelThatIsAskedForAroundItsOrigin) {
  design.add(lineTo(1));
  // Origin and lines from here on belong to the model that was added last.
  design.addModel(L"Cellar");
  design.setGlobalOrigin({2 * kMetre, 0, 0});
  design.add(lineTo(7));
  design.addModel(L"Empty");
  ASSERT_EQ(import(design, {}, L"Cellar"), Status::Ok);
  // The line runs from 0 to 7 and the origin lies at 2, so it comes in from -2 to 5. The line of
  // the first model must not appear beside it.
  EXPECT_TRUE(isNear(only<KyDbLine>().endPoint(), {5, 0, 0}));
  EXPECT_TRUE(isNear(drawing.database.extmin(), {-2, 0, 0}));

  Drawing empty;
  ASSERT_EQ(importFile(path(L"design.dgn"), empty, {}, L"Empty"), Status::Ok);
  // A model without elements must leave extents of zero, not the inverted ones of an empty box.
  EXPECT_EQ(empty.database.extmax(), KyGePoint3d());
}

TEST_F(V8Import, PrioritiesOfLevelsAndThenOfElementsAreTheDrawOrder) {
  design.addLevel(1, L"Above").SetDisplayPriority(5);
  design.addLevel(2, L"Below").SetDisplayPriority(-5);
  design.add(lineTo(6, -100), 1);
  design.add(lineTo(5, 7));
  design.add(lineTo(3));
  design.add(lineTo(4));
  design.add(lineTo(2, -7));
  design.add(lineTo(1, 100), 2);
  ASSERT_EQ(import(design), Status::Ok);
  // The level counts before the element: the line to 6 is on top despite its priority of -100, and
  // the line to 1 at the bottom despite 100. Between them the priorities -7, 0, 0 and 7 give 2, 3,
  // 4, 5, where the two equal ones keep their order in the file.
  EXPECT_EQ(rightEnds(drawOrderOf(drawing.database.modelSpaceId())), (std::vector<double>{1, 2, 3, 4, 5, 6}));
}

TEST_F(V8Import, AFillLiesBelowItsOutline) {
  EditElementHandle shape = design.shape({{0, 0, 0}, {kMetre, 0, 0}, {0, kMetre, 0}});
  ASSERT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(shape, 3));
  design.add(shape);
  ASSERT_EQ(import(design), Status::Ok);
  const std::vector<const KyDbEntity*> drawn = drawOrderOf(drawing.database.modelSpaceId());
  ASSERT_EQ(drawn.size(), 2u);
  // One shape becomes two entities, and the hatch has to come first or it would cover the outline.
  EXPECT_TRUE(KyDbHatch::cast(drawn[0]) && KyDbPolyline::cast(drawn[1]));
}

TEST_F(V8Import, AChainWithinAChainComesBeforeTheRunThatLeadsUpToIt) {
  const auto step = [&](double from) { return design.line({from * kMetre, 0, 0}, {(from + 1) * kMetre, 0, 0}); };
  design.addLevel(1, L"Fence");
  EditElementHandle chain = design.chain(false, {step(0), step(1), design.chain(false, {step(2), step(3)}), step(4)});
  // Set in the header of the chain, so the polyline made from its steps has to take it from there.
  chain.GetElementDataP()->display.properties |= DgnDisplayHeader::kInvisible;
  ElementPropertiesSetter setter;
  setter.SetThickness(3 * kMetre);
  setter.Apply(chain);
  design.add(chain, 1);
  ASSERT_EQ(import(design), Status::Ok);
  // The inner chain covers 2 to 4 and is made first, then the run of steps before it from 0 to 2,
  // and last the step from 4 to 5. That is why the run is the second entity below.
  ASSERT_EQ(rightEnds(entities()), (std::vector<double>{4, 2, 5}));
  const KyDbEntity& run = *entities()[1];
  EXPECT_EQ(run.layerName(), L"Fence");
  EXPECT_EQ(run.visibility(), Visibility::Invisible);
  EXPECT_NEAR(static_cast<const KyDbPolyline&>(run).thickness(), 3, 1e-9);
}

TEST_F(V8Import, TheElementLimitEndsItAndLeavesWhatWasMade) {
  for (int i = 1; i <= 50; ++i) design.add(lineTo(i));
  hostServices().setSystemVariable(L"DGNIMPORTMAX", 20);
  // The import ends early, but what it has made so far remains usable: at most 20 of the 50 lines.
  EXPECT_EQ(import(design), Status::LimitReached);
  ASSERT_FALSE(entities().empty());
  EXPECT_LE(entities().size(), 20u);
  // Each line is longer than the one before, so the last one made sets the extents. This shows
  // that they are brought up to date even when the import stops at the limit.
  EXPECT_EQ(drawing.database.extmax().x, rightEnds(entities()).back());
}

TEST_F(V8Import, DefinitionsBecomeBlocksUnlessTheyPictureADimension) {
  for (const wchar_t* name : {L"*D1", L"Unused"}) design.addDefinition(name, {lineTo(1)});
  ASSERT_EQ(import(design), Status::Ok);
  std::vector<KyString> filled;
  for (KyDbObjectId id : kydbPeek<KyDbSymbolTable>(drawing.database.symbolTableId(SymbolTable::Block))->recordIds()) {
    // The model has no elements of its own, so the blocks of the model and of the layouts are
    // empty and drop out here.
    if (kydbPeek<KyDbBlockTableRecord>(id) && !entitiesOf(id).empty()) filled.push_back(nameOf(id));
  }
  // "*D1" is the name of a block that pictures a dimension, so it yields no block with content,
  // whereas "Unused" arrives although nothing refers to it.
  EXPECT_EQ(filled, std::vector<KyString>{L"Unused"});
  EXPECT_TRUE(record<KyDbRegAppTableRecord>(SymbolTable::RegApp, L"DWG_XDATUM"));
}

TEST_F(V8Import, AStyleThatFailsCostsOnlyItself) {
  struct Style : MsTableEntry {
    Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override {
      // The object is made even where the method then fails. So the status has to decide whether
      // it becomes a record, not the mere presence of an object.
      object = std::make_unique<KyDbMlineStyle>();
      return getName() == L"SECOND" ? Status::InvalidInput : Status::Ok;
    }
  } styles[3];
  MsTable table;
  for (std::uint64_t i = 0; const wchar_t* name : {L"FIRST", L"SECOND", L"THIRD"}) {
    Style& style = styles[i++];
    // The index has already moved on, so the ids are 1, 2 and 3 and none is 0.
    style.setElementId(i);
    style.setName(name);
    table.add(style);
  }
  std::vector<KyString> arrived;
  const auto note = [&](const MsTableEntry& entry, auto) { return arrived.push_back(entry.getName()), Status::Ok; };
  // The failure of "SECOND" is not passed on: the loop goes on to "THIRD" and reports Ok.
  EXPECT_EQ(forEachNewRecord<KyDbMlineStyle>(table, note), Status::Ok);
  EXPECT_EQ(arrived, (std::vector<KyString>{L"FIRST", L"THIRD"}));
}

TEST_F(V8Import, TheUnitOfTheModelBecomesTheDrawingsOnlyWhenTheHostAsks) {
  constexpr int kMillimetres = 4, kMetres = 6;
  design.add(lineTo(2));
  for (const auto& [isOn, unit] : {std::pair(0, kMillimetres), {1, kMetres}}) {
    hostServices().setSystemVariable(L"DGNIMPORTUNITCONVERSION", isOn, 5003);
    ASSERT_EQ(import(design), Status::Ok);
    EXPECT_EQ(drawing.database.insunits(), unit);
    // Only the unit of the drawing changes, the number stays 2 in both rounds. Both imports go
    // into the same drawing, so the latest line is at the back.
    EXPECT_EQ(rightEnds(entities()).back(), 2);
  }
}

// Two millionths lie between both feet, which are four feet in a state's grid.
TEST_F(V8Import, SurveyFeetCountAsFeetAndKeepTheirNumbers) {
  constexpr int kFeet = 2;
  ModelInfo info = design.model()->GetModelInfo();
  // The fraction says that 3937 feet make 1200 metres.
  info.masterUnit = info.subUnit = {1, 1, 3937, 1200, L"ft"};
  ASSERT_FALSE(failed(design.model()->SetModelInfo(info)));
  design.add(lineTo(1200));
  hostServices().setSystemVariable(L"DGNIMPORTUNITCONVERSION", 1, 5003);
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(drawing.database.insunits(), kFeet);
  // With the international foot of 0.3048 m the result would be 3937.007874, which the rounding to
  // six decimals does not hide.
  EXPECT_EQ(rightEnds(entities()).back(), 3937);
}

TEST_F(V8Import, TheSpareLayoutGoesUnlessItIsInUse) {
  Drawing used;
  const KyDbObjectId paper = recordOf<KyDbBlockTableRecord>(used, SymbolTable::Block, L"*Paper_Space0")->objectId();
  // One line is enough to count the second layout as used.
  used.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 1, 0}), paper);
  ASSERT_EQ(import(design), Status::Ok);
  // The drawing had a second layout on *Paper_Space0 as well; being empty, it is gone after the
  // import.
  EXPECT_EQ(layoutNames(), (std::vector<KyString>{L"Model", L"Layout1"}));
  ASSERT_EQ(importFile(path(L"design.dgn"), used), Status::Ok);
  ASSERT_TRUE(kydbPeek<KyDbBlockTableRecord>(paper));
  EXPECT_EQ(entitiesOf(paper).size(), 1u);
}

TEST_F(V8Import, ThePaperOfASheetIsThePageSetupOfItsLayout) {
  using std::numbers::pi;
  constexpr double kMillimetre = kMetre / 1000;
  // The origin is (10, 20) on a sheet of 300 by 200, and each quarter turn measures it from
  // another corner: after one turn it is (-20, 200 - 10), after two (300 - 10, 200 - 20), after
  // three (300 - 20, -10). A rotation of -pi counts as two turns, and 1.75 pi, half-way between
  // three and four, as none.
  const struct {
    double rotation;
    int quarterTurns;
    KyGePoint2d origin;
  } cases[] = {{0, 0, {-10, -20}},
               {pi / 2, 1, {-20, 190}},
               {-pi, 2, {290, 180}},
               {1.5 * pi, 3, {280, -10}},
               {1.75 * pi, 0, {-10, -20}}};
  DgnModel& sheet = design.addModel(L"A3", DgnModelType::Sheet);
  for (const auto& c : cases) {
    ModelInfo info = sheet.GetModelInfo();
    // A fresh definition for each case, so that nothing is left over from the one before.
    info.sheet = SheetDef();
    info.sheet->origin = {10 * kMillimetre, 20 * kMillimetre};
    info.sheet->rotation = c.rotation;
    info.sheet->width = 300 * kMillimetre;
    info.sheet->height = 200 * kMillimetre;
    info.sheet->margins.fill(5 * kMillimetre);
    ASSERT_FALSE(failed(sheet.SetModelInfo(info)));
    design.save(path(L"design.dgn"));
    MsDatabase file;
    ASSERT_EQ(file.open(path(L"design.dgn")), Status::Ok);
    const MsTransSetupScope setup;
    MsTransContext context(&drawing.database, &file, TransDirection::Import,
                           file.getModels().getAt(HiddenModels::Skipped, 0));
    MsModel& model = *file.findModelByName(L"A3");
    // The context was made with the first model, so it has to be switched to the sheet before its
    // settings are read.
    context.activateModel(&model);
    const auto layout =
        Drawing::write<KyDbLayout>(record<KyDbBlockTableRecord>(SymbolTable::Block, L"*Paper_Space")->layout());
    ASSERT_EQ(importPageSetup(*layout, *model.getSettings()), Status::Ok);
    EXPECT_EQ(layout->plotRotation(), c.quarterTurns);
    // The margins are added to the sheet on both sides: 300 + 5 + 5, and the height likewise 200 +
    // 5 + 5.
    EXPECT_NEAR(layout->paperWidth(), 310, 1e-9);
    EXPECT_NEAR(layout->paperHeight(), 210, 1e-9);
    EXPECT_NEAR(layout->plotOrigin().x, c.origin.x, 1e-9);
    EXPECT_NEAR(layout->plotOrigin().y, c.origin.y, 1e-9);
    EXPECT_NEAR(layout->printScaleDenominator(), 0.001, 1e-12);  // a millimetre of paper in the drawing's metres
  }
}

TEST_F(V8Import, SheetsOfNoOtherModelBecomeLayouts) {
  // Only the sheet that shows "Cellar" of the design itself is dropped, because that is not the
  // model being imported. "South" stays: neither the other folder nor the capital letters in its
  // names make it the sheet of another model.
  const struct {
    const wchar_t *sheet, *file, *model;
  } sheets[] = {{L"North", L"design.dgn", L""},
                {L"Of another file", L"site.dgn", L""},
                {L"Of another model", L"design.dgn", L"Cellar"},
                {L"South", L"elsewhere\\DESIGN.dgn", L"DEFAULT"}};
  design.addModel(L"Cellar");
  for (const auto& one : sheets) {
    DgnModel& sheet = design.addModel(one.sheet, DgnModelType::Sheet);
    design.add(lineTo(3));
    std::shared_ptr<DgnAttachment> attachment;
    ASSERT_FALSE(
        failed(sheet.CreateDgnAttachment(attachment, *DgnDocumentMoniker::CreateFromFileName(one.file), one.model)));
    ASSERT_FALSE(failed(attachment->Write()));
  }
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(layoutNames(), (std::vector<KyString>{L"Model", L"North", L"Of another file", L"South"}));
  // The lines were added to the sheets, so the model space gets none of them.
  EXPECT_TRUE(entities().empty());
  const std::vector<const KyDbEntity*> north =
      entitiesOf(record<KyDbBlockTableRecord>(SymbolTable::Block, L"*Paper_Space")->objectId());
  // The viewport of the sheet itself has to be the first entity of the layout.
  EXPECT_TRUE(KyDbViewport::cast(north.at(0)));
  EXPECT_EQ(std::ranges::count(north, KyDbLine::desc(), &KyDbEntity::isA), 1);
}

}  // namespace
