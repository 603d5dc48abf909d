/*
 * Takes line styles from V8 design files to linetypes and back, and checks names, dash lengths,
 * texts and units on the way. The tests work at three depths: whole files go through the
 * round-trip fixture, the style table is filled by hand or from header elements, and single
 * entries are converted against an open file. In the whole-file tests, the dashes of a style's own
 * definition come back once a WithLineStyleTranslator object exists, so the place where a test
 * declares it decides what the imports before and after it give.
 */
#include "v8/tables/line_style.h"

#include "core/session/trans_context.h"
#include "data/v8_design.h"
#include "platform/dgn/tables/levels.h"
#include "platform/dgn/tables/line_styles.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/notes.h"
#include "tests/support/sub_unit_import.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"
#include "v8/file/database.h"
#include "v8/tables/line_style_def.h"

namespace {

class LineStyles : public V8RoundTrip {
 protected:
  void addLine(KyDbObjectId linetype) {
    auto line = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0});
    (void)Drawing::write<KyDbLine>(drawing.add(std::move(line)))->setLinetype(linetype);
  }
  // The text sits on dash 1, the gap of 0.2 behind the first stroke. The tests below count on that
  // index and on these numbers when they look for stroke 1, an offset of -0.1 or a scale of 0.1.
  KyDbObjectId addGasLine() {
    const KyDbObjectId id = addLinetype(drawing, L"Gas", {0.5, -0.2, -0.25});
    const auto gas = Drawing::write<KyDbLinetypeTableRecord>(id);
    (void)gas->setShapeStyleAt(1, drawing.database.textstyle());
    (void)gas->setTextAt(1, L"GAS");
    (void)gas->setShapeScaleAt(1, 0.1);
    (void)gas->setShapeOffsetAt(1, {-0.1, -0.05});
    (void)gas->setShapeRotationAt(1, 0.5);
    return id;
  }
  // One level for each style, under the style's number as its name; the model is 100 metres wide.
  Status importLevelsWith(V8Design& design, std::initializer_list<std::int32_t> styles) {
    // The id is raised before use, so levels are numbered from 1 in the order of the list.
    for (DgnLevelId id = 0; const std::int32_t style : styles) {
      design.addLevel(++id, L"L" + std::to_wstring(style)).SetByLevelLineStyle({style});
    }
    // 1000000 units for 100 metres make 10000 units to the metre, which is also the measure for
    // coordinates that tests add to a design themselves.
    design.add(design.line({0, 0, 0}, {1000000, 0, 0}));
    return import(design);
  }
  // Finds the level by the name that importLevelsWith gave it, so the style must have been in that
  // list; -3 is looked up as "L-3".
  KyDbObjectId linetypeOfLevel(std::int32_t style) const {
    return record<KyDbLayerTableRecord>(SymbolTable::Layer, L"L" + std::to_wstring(style))->linetype();
  }
};

TEST_F(LineStyles, EveryNumberHasALinetype) {
  V8Design design;
  // The entry has a name but an empty definition, so the dashes expected for number 8 can come
  // from nothing but its name.
  ASSERT_TRUE(succeeded(design.file().GetLineStyleMapP()->AddEntry({8, L"( Dashed )", {}})));
  ASSERT_TRUE(succeeded(design.file().GetLineStyleMapP()->AddEntry({-3, L"Undefined", {}})));
  // Covers the kinds of number side by side: 0 and 99 have no entry in the map, 2 is known without
  // one, 8 has a name with a pattern, and -3 has a name that nothing defines.
  ASSERT_EQ(importLevelsWith(design, {0, 2, 8, -3, 99}), Status::Ok);

  EXPECT_EQ(nameOf(linetypeOfLevel(2)), L"DGN2");
  EXPECT_EQ(dashesOf(linetypeOfLevel(2)), (std::vector{0.4, -0.4}));
  EXPECT_EQ(dashesOf(linetypeOfLevel(8)), (std::vector{0.5, -0.25}));
  for (std::int32_t solid : {0, 99}) EXPECT_EQ(nameOf(linetypeOfLevel(solid)), L"Continuous") << solid;

  // Whoever has its definition finds it again.
  EXPECT_EQ(nameOf(linetypeOfLevel(-3)), L"Undefined");
  // The linetype stays empty but keeps its name, which is what lets the export below write the
  // entry again under "Undefined".
  EXPECT_EQ(dashesOf(linetypeOfLevel(-3)), std::vector<double>());
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const V8Design returned = V8Design::open(target());
  const LsMapEntry* undefined = returned.file().GetLineStyleMapP()->Find(L"Undefined");
  ASSERT_TRUE(undefined);
  // The way back must not turn the empty linetype into a definition of its own.
  EXPECT_FALSE(undefined->definition);
}

TEST_F(LineStyles, WhatLiesFarFromAllOthersLengthensNoDashes) {
  V8Design design;
  design.add(design.line({100000, 0, 0}, {200000, 0, 0}));
  // At 10000 units to the metre this is a line of 5 centimetres, 1800 kilometres away. If dash
  // lengths followed the full extent of the model, it would stretch them; they must stay at the
  // 0.4 that the 100 metre model gives.
  design.add(design.line({-18000000000, 0, 0}, {-18000000000 + 500, 0, 0}));
  ASSERT_EQ(importLevelsWith(design, {2}), Status::Ok);
  EXPECT_EQ(dashesOf(linetypeOfLevel(2)), (std::vector{0.4, -0.4}));
}

TEST_F(LineStyles, OnlyTheTranslatorBringsADefinitionBack) {
  addLine(addGasLine());
  // Without the translator the linetype arrives with no dashes. The same drawing then makes the
  // trip again with the translator in place, so the difference is due to it alone.
  EXPECT_EQ(dashesOf(onlyOf<KyDbLine>(comeBack()).linetype()), std::vector<double>());
  const WithLineStyleTranslator translator;
  // Declared outside the lambda, as notesOf hands back the notes and the linetype has to be
  // carried out separately.
  KyDbObjectId linetype;
  EXPECT_EQ(notesOf([&] { linetype = onlyOf<KyDbLine>(comeBack()).linetype(); }),
            std::vector<KyString>{L"Line styles became linetypes without their texts and shapes: 1 (Gas)."});
  EXPECT_EQ(nameOf(linetype), L"Gas");
  EXPECT_EQ(dashesOf(linetype), (std::vector{0.5, -0.2, -0.25}));
}

TEST_F(LineStyles, ADashAsShortAsADotStaysADash) {
  // In a linetype a length of 0 is a dot, so 0.0001 and 0.00005 must not be rounded down to it.
  // The real dot in the middle shows that the two kinds stay apart.
  addLine(addLinetype(drawing, L"Fine", {0.0001, -0.25, 0, -0.25, 0.00005, -0.1}));
  const WithLineStyleTranslator translator;
  EXPECT_EQ(dashesOf(onlyOf<KyDbLine>(comeBack()).linetype()), (std::vector{0.0001, -0.25, 0.0, -0.25, 0.00005, -0.1}));
}

TEST_F(LineStyles, DashesKeepTheirLengthInSubUnits) {
  addLine(addLinetype(drawing, L"Fence", {0.5, -0.25}));
  // Exporting needs no translator; it is set up afterwards, for the imports.
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const WithLineStyleTranslator translator;
  Drawing inMillimetres;
  ASSERT_EQ(importInSubUnits(target(), inMillimetres.database), Status::Ok);
  const KyDbLine& line = onlyOf<KyDbLine>(entitiesOf(inMillimetres.database.modelSpaceId()));
  // Makes sure that the import really was in sub-units: the 10 metre line must measure 10000
  // before its dashes of 0.5 and 0.25 metres can be expected as 500 and 250.
  ASSERT_NEAR(line.endPoint().x, 10000.0, 1e-6);
  EXPECT_EQ(dashesOf(line.linetype()), (std::vector{500.0, -250.0}));

  // Writes over the first file, this time from a drawing in millimetres. Read back in metres, 500
  // must be 0.5 again, so a factor applied twice or left out on either way would show.
  ASSERT_EQ(DGNSaveDatabaseEx(target().c_str(), nullptr, nullptr, &inMillimetres.database, true, nullptr, nullptr,
                              DgnUnitsChoice::Sub, {}, nullptr),
            Status::Ok);
  Drawing inMetres;
  ASSERT_EQ(importFile(target(), inMetres), Status::Ok);
  EXPECT_EQ(dashesOf(onlyOf<KyDbLine>(entitiesOf(inMetres.database.modelSpaceId())).linetype()),
            (std::vector{0.5, -0.25}));
}

TEST_F(LineStyles, ALinetypeWithTextIsWrittenAsACompoundInMasterUnits) {
  (void)drawing.database.setLunits(4);  // inches, into a model in metres
  addLine(addGasLine());
  ASSERT_EQ(exportDrawing(), Status::Ok);

  const V8Design design = V8Design::open(target());
  const LsMapEntry* entry = design.file().GetLineStyleMapP()->Find(L"Gas");
  ASSERT_TRUE(entry && entry->definition);
  // std::get throws when the component is of another kind, so these lines also check the build of
  // the definition: a compound whose first part is a stroke pattern and whose second is a point
  // component.
  const auto& parts = std::get<std::shared_ptr<LsCompoundComponent>>(entry->definition->GetComponent())->parts;
  ASSERT_EQ(parts.size(), 2u);
  const auto& pattern = *std::get<std::shared_ptr<LsStrokePatternComponent>>(parts[0].component);
  EXPECT_EQ(pattern.name, L"LC-Gas");
  // One drawing unit is an inch, and a master unit is a metre: 0.5 inches become 0.0127 metres.
  EXPECT_DOUBLE_EQ(pattern.strokes.at(0).length, 0.5 * 0.0254);
  EXPECT_FALSE(pattern.strokes.at(1).IsDash());
  const LsSymbolReference& symbol = std::get<std::shared_ptr<LsPointComponent>>(parts[1].component)->symbols.at(0);
  // Strokes count from 0 like the dashes of the linetype, so the text stays on the gap behind the
  // first stroke.
  EXPECT_EQ(symbol.stroke, 1u);
  // Offsets are converted like lengths: -0.1 inches become -0.00254 metres.
  EXPECT_DOUBLE_EQ(symbol.x, -0.1 * 0.0254);
  EXPECT_DOUBLE_EQ(symbol.symbol->GetStoredUnitScale(), 10.0);
  EXPECT_EQ(symbol.symbol->texts.at(0).GetString(), L"GAS");
}

TEST_F(LineStyles, NamesAndDefinitionsOfTheirHeadersBecomeLineStyles) {
  V8Design().save(path(L"design.dgn"));
  MsDatabase file;
  ASSERT_EQ(file.open(path(L"design.dgn")), Status::Ok);
  const auto names = MsElement::createForTableType(dgntype::kTableHeader, dgntable::kLineStyleNames);
  const auto definitions = MsElement::createForTableType(dgntype::kTableHeader, dgntable::kLineStyleDefs);
  ASSERT_TRUE(names && definitions);
  for (const wchar_t* name : {L"Fence", L"{ Curtain }", L"Fence"}) {
    auto entry = std::make_unique<MsLineStyleName>(name);
    // Both numbers are taken from the count before the child is added: "Fence" gets -3 and 70, "{
    // Curtain }" -4 and 71, and the second "Fence" -5 and 72.
    entry->styleNumber = static_cast<std::int32_t>(-3 - names->getChildCount());
    entry->definitionId = 70 + names->getChildCount();
    names->addChild(std::move(entry));
  }
  auto definition = std::make_unique<MsLineStyleDef>(MsLineStyleDef::Type::Strokes);
  // 71 is the id that "{ Curtain }" refers to; nothing is supplied for 70 and 72.
  definition->setElementId(71);
  definitions->addChild(std::move(definition));

  MsLineStyles styles;
  styles.setDatabase(file);
  // The casts rely on the table types passed to createForTableType above; each header must go with
  // its own parameter.
  ASSERT_EQ(styles.loadFromHeaders(static_cast<MsLineStyleNameHeader*>(names.get()),
                                   static_cast<MsLineStyleDefHeader*>(definitions.get())),
            Status::Ok);
  // Three names make two styles, as the repeated "Fence" is dropped and the first one keeps its
  // number -3.
  ASSERT_EQ(styles.getCount(), 2u);
  EXPECT_FALSE(styles.findByNumber(-3)->getDefinition());
  const MsLineStyle* curtain = styles.findByNumber(-4);
  ASSERT_TRUE(curtain && curtain->getDefinition());
  // The definition was made without a name here and takes that of the entry which refers to it.
  EXPECT_EQ(curtain->getDefinition()->getName(), L"{ Curtain }");
  // The same name gives 0 on the loaded entry, which has a definition, and 14 on a bare one, so a
  // style with its own definition is not mistaken for the built-in one.
  EXPECT_EQ(curtain->getNameEntry()->getBuiltInIndex(), 0);
  EXPECT_EQ(MsLineStyleName(L"{ Curtain }").getBuiltInIndex(), 14);
}

TEST(LineStyleTable, NumbersThatItGivesMeetNoneThatItHas) {
  MsLineStyles styles;
  // The counter lives in the lambda, hence mutable; it gives the styles the element ids 1 to 4.
  auto add = [&, count = 0](const wchar_t* name, std::int32_t number) mutable {
    auto style = std::make_unique<MsLineStyle>(name);
    style->setStyleNumber(number);
    style->setElementId(++count);
    return styles.addLineStyle(std::move(style));
  };
  const MsLineStyle* first = add(L"A", 3);
  add(L"B", -5);
  // A style number of 0 asks the table for one. It takes the number below the lowest in use: after
  // 3 and -5 that is -6, and the next is -7.
  EXPECT_EQ(add(L"C", 0)->getStyleNumber(), -6);
  const MsLineStyle* twin = add(L"A", 0);
  EXPECT_EQ(styles.findByNumber(-7), twin);
  // Two styles may share a name. Looking up the name gives the one added first, while the twin is
  // found by its number.
  EXPECT_EQ(styles.findByName(L"A"), first);
}

// Single entries against an open file in metres.
class LineStyleEntries : public LineStyles {
 protected:
  void SetUp() override {
    V8Design().save(path(L"design.dgn"));
    ASSERT_EQ(file.open(path(L"design.dgn")), Status::Ok);
    // Has to come before the context is made, which is handed the active model.
    file.setActiveModel(file.getModels().getAt(HiddenModels::Included, 0));
    context.emplace(&drawing.database, &file, TransDirection::Import, file.getActiveModel());
  }
  // Converts one entry and passes ownership of the record to the caller. Throws if the conversion
  // fails or makes nothing, so tests can use the result without checking it.
  static std::unique_ptr<KyDbLinetypeTableRecord> toLinetype(MsElement& entry) {
    std::unique_ptr<KyDbObject> made;
    if (failed(entry.toDwgEntity(made)) || !made) throw std::runtime_error("no linetype");
    return std::unique_ptr<KyDbLinetypeTableRecord>(KyDbLinetypeTableRecord::cast(made.release()));
  }
  // Declared before the context, which gets its address: members are destroyed in reverse order,
  // so the file outlasts the context.
  MsDatabase file;
  // Optional because it can be built only after SetUp has opened the file.
  std::optional<MsTransContext> context;
};

TEST_F(LineStyleEntries, BuiltInNamesHaveTheirPatterns) {
  MsLineStyle cable(L"{ Cable / Tele }"), again(L"{ Cable Tele }"), unknown(L"( dashed )");
  const auto linetype = toLinetype(cable);
  // The slash is dropped from the name, as is one of the blanks around it. That makes it equal to
  // the name of the next style, which therefore gets a 1 at its end.
  EXPECT_EQ(linetype->name(), L"{ Cable Tele }");
  EXPECT_EQ(linetype->textAt(4), L"T");
  EXPECT_EQ(toLinetype(again)->name(), L"{ Cable Tele }1");
  // Differs from the "( Dashed )" of the first test in one capital letter and finds no pattern, so
  // case counts.
  EXPECT_EQ(toLinetype(unknown)->comments(), L"Continuous");
}

TEST_F(LineStyleEntries, ADefinitionGivesItsLinetypeBack) {
  MsLineStyleDef definition;
  bool handled = false;
  ASSERT_EQ(definition.fromDwgLinetype(kydbPeek<KyDbObject>(addGasLine()), 1, handled), Status::Ok);
  const auto linetype = toLinetype(definition);
  EXPECT_EQ(dashesOf(*linetype), (std::vector{0.5, -0.2, -0.25}));
  EXPECT_EQ(linetype->textAt(1), L"GAS");
  EXPECT_NEAR(linetype->shapeScaleAt(1), 0.1, 1e-9);
  EXPECT_NEAR(linetype->shapeRotationAt(1), 0.5, 1e-9);

  MsLineSymbol& symbol = definition.parts.at(1)->symbols.at(0);
  symbol.place = MsLineSymbol::Place::Centre;
  // Centring moves the text back by half of its gap: the gap is 0.2 long, so the offset of -0.1
  // becomes -0.1 - 0.1 = -0.2.
  EXPECT_NEAR(toLinetype(definition)->shapeOffsetAt(1).x, -0.2, 1e-9);
  // The pattern has three strokes, 0 to 2, so 3 is the first index past the end.
  symbol.stroke = 3;
  std::unique_ptr<KyDbObject> none;
  EXPECT_EQ(definition.toDwgEntity(none), Status::InvalidIndex);
  // The symbol still refers to stroke 3, but with a second pattern the conversion gives an empty
  // linetype instead of that error.
  definition.parts.push_back(std::make_unique<MsLineStyleDef>(MsLineStyleDef::Type::Strokes));
  EXPECT_EQ(toLinetype(definition)->numDashes(), 0);  // two patterns are more than a linetype can show
}

TEST_F(LineStyleEntries, AStandardStyleThatCannotBeMadeIsSolid) {
  // Must stay open until getDwgLinetypeId has returned, as it is this reader that keeps the new
  // record out. The call still reports Ok and falls back to a solid line.
  const auto table = Drawing::read<KyDbLinetypeTable>(drawing.database.symbolTableId(SymbolTable::Linetype));
  KyDbObjectId linetype;  // the table takes no record while it is being read
  EXPECT_EQ(getDwgLinetypeId(3, linetype), Status::Ok);
  EXPECT_EQ(nameOf(linetype), L"Continuous");
}

}  // namespace
