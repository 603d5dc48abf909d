// Colours, weights and line styles in both directions: built in, resolved for V7 elements, and as the user maps them.
#include "core/values/colors.h"

#include <gtest/gtest.h>

#include "core/session/scopes.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/module_fixture.h"

namespace {

// No conversion here is expected to give this number, so a call that reports Ok without setting
// its result is noticed.
constexpr std::uint32_t kUntouched = 999;

KyCmColor importColor(std::uint32_t dgnColor) {
  KyCmColor color = KyCmColor::fromIndex(99);
  EXPECT_EQ(convertColorDgn2Dwg(dgnColor, color), Status::Ok);
  return color;
}

// Texts go another way than entities, to the same end.
std::uint32_t exportColor(const KyCmColor& color, const KyDbEntity* entity = nullptr) {
  std::uint32_t dgnColor = kUntouched, textColor = kUntouched;
  EXPECT_EQ(convertColorDwg2Dgn(color, dgnColor, entity), Status::Ok);
  EXPECT_EQ(convertEntityColorDwg2Dgn(KyCmEntityColor(color.color()), textColor, entity), Status::Ok);
  EXPECT_EQ(textColor, dgnColor);
  return dgnColor;
}

std::uint32_t exportWeight(std::int32_t weight, const KyDbEntity* entity = nullptr) {
  std::uint32_t dgnWeight = kUntouched;
  EXPECT_EQ(convertLineWeightDwg2Dgn(weight, dgnWeight, entity), Status::Ok);
  return dgnWeight;
}

// Both files have the default colours: 0 white, 1 blue, 2 green, 3 red.
struct ColorsTest : ModuleFixture {
  // Adds a mapping with one colour pair to the current settings, which the fixture's setup member
  // provides. The item is filled before it is moved into the mapping. The reference returned comes
  // from the list by name, because the local owner ends with this function.
  static IDgnMappingSetup& addMapping(const KyString& name, MappingKind kind, std::uint32_t dgnColor,
                                      const KyCmColor& dwgColor) {
    MsTransSetupBase& settings = *currentTransSetup();
    DgnOwned<IDgnMappingItemColor> item = settings.createMappingItemColor();
    item->setDgnColor(dgnColor);
    item->setDwgColor(dwgColor);
    DgnOwned<IDgnMappingSetup> mapping = settings.createMappingSetup();
    mapping->setName(name);
    mapping->setKind(kind);
    mapping->addColorItem(std::move(item));
    EXPECT_TRUE(settings.getMappingSetups().add(mapping));
    return *settings.getMappingSetups().findByName(name);
  }
  // Extends a mapping that is already in the list, so this has to happen before a scope puts the
  // mapping to use.
  static void mapWeight(IDgnMappingSetup& mapping, std::int32_t dgnWeight, std::int32_t lineWeight) {
    DgnOwned<IDgnMappingItemLineWeight> item = currentTransSetup()->createMappingItemLineWeight();
    item->setDgnWeight(dgnWeight, false);
    item->setDwgLineWeight(lineWeight, false);
    mapping.addLineWeightItem(std::move(item));
  }
  template <class Table, class Record>
  KyDbObjectId addRecord(SymbolTable kind, const wchar_t* name) {
    auto record = std::make_unique<Record>();
    (void)record->setName(name);
    // Table and record stay open until the end of this statement, long enough to read the id, and
    // are closed when the function returns.
    return KyDbOpened<Table>(drawing.symbolTableId(kind), OpenMode::Write)->add(std::move(record))->objectId();
  }
  // Teal is a true colour that the palette does not have, so it cannot turn into an index.
  const KyCmColor red = KyCmColor::fromIndex(3), blue = KyCmColor::fromIndex(1), teal = KyCmColor::fromRgb(1, 130, 131);
  // A colour made without arguments means by layer, and index 0 means by block.
  const KyCmColor byLayer, byBlock = KyCmColor::fromIndex(0);
  MsTransSetupScope setup;
  KyDbDatabase drawing;
  FakeDesignFile v8, v7{L"C:\\old.dgn", DgnFormat::V7};
};

TEST_F(ColorsTest, AColourIsAnIndexWhereThePaletteHasItAndComesBackAsItWas) {
  MsRgbTable table = MsColorTable().getColors();
  // Entry 1 now holds red, so it has to arrive as index 3. A conversion that merely copied the
  // number would give 1.
  std::swap(table[1], table[3]);  // no longer the numbers of the palette
  table[20] = {1, 130, 131};
  v8.colors = MsColorTable(table);
  KyCmColor unused;
  // Without a context there is no design file whose table could be asked.
  EXPECT_EQ(convertColorDgn2Dwg(1, unused), Status::MissingObject);

  MsTransContext context(&drawing, &v8, TransDirection::Import, nullptr);
  const std::pair<std::uint32_t, KyCmColor> cases[] = {
      {0, KyCmColor::fromIndex(7)}, {1, red}, {3, blue}, {20, teal}, {kDgnByLevel, byLayer}, {kDgnByCell, byBlock}};
  for (int pass = 0; pass < 2; ++pass) {  // the second one finds them cached
    for (const auto& [dgnColor, color] : cases) {
      std::uint16_t index = kUntouched;
      EXPECT_EQ(convertColorDgn2DwgIndex(dgnColor, index), Status::Ok);
      EXPECT_EQ(index, color.colorIndex()) << dgnColor;
      EXPECT_EQ(importColor(dgnColor), color) << dgnColor;
      // The way back also goes through the colours of the table: red returns to entry 1, and teal
      // to entry 20.
      EXPECT_EQ(exportColor(color), dgnColor);
    }
  }
}

// Offices plot by these numbers, and both palettes hold many colours twice.
TEST_F(ColorsTest, ColoursKeepTheirNumbers) {
  MsRgbTable partners = MsColorTable().getColors();
  // Entries 8 and 176 now have the same RGB value. A search by RGB alone would return one number
  // for both, but the loop wants 8 back for 8 and 176 for 176.
  partners[8] = partners[176];  // a pen of his own
  for (const MsColorTable& table : {MsColorTable(MsColorTable::Palette::Dwg), MsColorTable(partners)}) {
    v8.colors = table;
    MsTransContext context(&drawing, &v8, TransDirection::Import, nullptr);
    for (std::uint32_t number = 1; number < 255; ++number) {
      if (number == 7 || number == 24) continue;  // where the palettes differ
      EXPECT_EQ(exportColor(importColor(number)), number);
      if (number == 8) continue;         // drawings have no number for it
      std::uint16_t index = kUntouched;  // in paragraphs
      EXPECT_EQ(convertColorDgn2DwgIndex(number, index), Status::Ok);
      EXPECT_EQ(index, number);
    }
  }
}

// Whatever the table of the design that an export replaces. The background's entry is for masks alone.
TEST_F(ColorsTest, EveryPenFindsAPlaceInAnyTable) {
  // Pens 1 to 255 all ask for a place at once. In the third table, which is all zeros, the entries
  // are alike, so hardly a pen finds its colour there beforehand.
  std::vector<MsNumberedColor> pens;
  for (std::uint16_t number = 1; number < 256; ++number)
    pens.push_back(*numberedColorOf(KyCmEntityColor(KyCmColor::fromIndex(number).color())));
  for (const MsRgbTable& colors :
       {MsColorTable(MsColorTable::Palette::Dwg).getColors(), MsColorTable().getColors(), MsRgbTable{}}) {
    v8.colors = MsColorTable(colors);
    // Room is made before the context is opened and the first colour is converted, so the entries
    // stay put while the loop compares them.
    v8.colors.makeRoomFor(pens);
    MsTransContext context(&drawing, &v8, TransDirection::Import, nullptr);
    for (std::uint16_t number = 1; number < 256; ++number) {
      const std::uint32_t entry = exportColor(KyCmColor::fromIndex(number));
      // A pen placed on the background's entry would be taken for a mask.
      EXPECT_NE(entry, kBackgroundColor);
      EXPECT_EQ(importColor(entry), KyCmColor::fromIndex(number));
    }
  }
}

// People draw most with these, often only after the first export.
TEST_F(ColorsTest, TrueColoursLeaveCommonPensTheirPlaces) {
  constexpr std::uint8_t kPens[] = {4, 6, 9, 10, 20, 130, 240, 250, 254};
  // With 255 the loop below adds no pens, and the nine true colours stand alone. With 8 it adds
  // 247 pens, from 8 to 254, which makes 256 colours together with the true ones.
  for (const int firstUsed : {255, 8}) {  // none but true colours, and all numbers from 8 on
    std::vector<MsNumberedColor> colors;
    for (int number = firstUsed; number < 255; ++number) {
      const auto pen = static_cast<std::uint8_t>(number);
      colors.push_back({pen, paletteColor(pen)});
    }
    for (const std::uint8_t pen : kPens) {
      const MsRgb rgb = paletteColor(pen);
      // Flipping the lowest bit of blue gives a colour next to the pen's own but not equal to it,
      // so it needs an entry of its own. The number 0 marks it as having no pen number.
      colors.push_back({0, {rgb.red, rgb.green, static_cast<std::uint8_t>(rgb.blue ^ 1)}});
    }
    MsColorTable table(MsColorTable::Palette::Dwg);
    table.makeRoomFor(colors);
    // Pens 4 and 6 are in neither list of used pens and must keep their entries all the same.
    for (const std::uint8_t pen : kPens) EXPECT_EQ(table.getColor(pen), paletteColor(pen)) << firstUsed << ' ' << +pen;
  }
}

TEST_F(ColorsTest, WeightsGoToTheirNeighboursOnTheOtherSide) {
  // Several weights share a neighbour: 11 and 13 both give 158, and 20 ends at 211, the largest
  // one expected here. The negative results stand for by layer and default.
  const std::pair<std::uint32_t, std::int32_t> imports[] = {
      {0, 0}, {1, 13}, {11, 158}, {13, 158}, {14, 200}, {20, 211}, {kDgnByLevel, -1}, {kDgnDefaultWeight, -3}};
  for (auto [dgnWeight, weight] : imports) EXPECT_EQ(convertLineWeightDgn2Dwg(dgnWeight), weight);

  // The default is looked up when -3 is exported: 70 lies at design weight 5.
  hostServices().setDefaultLineWeight(70);
  // 211 is the last weight with a place of its own; 212 lies outside the range and falls to 0, not
  // to the nearest weight.
  const std::pair<std::int32_t, std::uint32_t> exports[] = {{5, 0},  {25, 2},           {211, 15},       {212, 0},
                                                            {-3, 5}, {-1, kDgnByLevel}, {-2, kDgnByCell}};
  for (auto [weight, dgnWeight] : exports) EXPECT_EQ(exportWeight(weight), dgnWeight);
}

// V7 elements get plain numbers where V8 ones can say by level. The conversion therefore has to
// find the layer, or the block reference around the entity, that the value really comes from.
TEST_F(ColorsTest, AV7ElementCarriesWhatItsLayerOrItsBlockReferenceGivesIt) {
  const KyDbObjectId zero = drawing.layerZeroId();
  auto addLayer = [&](const wchar_t* name) {
    return addRecord<KyDbLayerTable, KyDbLayerTableRecord>(SymbolTable::Layer, name);
  };
  auto addLinetype = [&](const wchar_t* name, std::uint32_t lineStyle) {
    KyDbObjectId id = addRecord<KyDbLinetypeTable, KyDbLinetypeTableRecord>(SymbolTable::Linetype, name);
    v7.setLineStyleForLinetype(id, lineStyle);
    return id;
  };
  // The second layer is left out of the maps below, so a lookup for it finds nothing and the
  // result is 0.
  const KyDbObjectId walls = addLayer(L"Walls"), unknown = addLayer(L"Never exported");
  v7.layerZero = zero;
  v7.byLayer = drawing.byLayerLinetypeId(), v7.byBlock = drawing.byBlockLinetypeId();
  v7.continuous = drawing.continuousLinetypeId();
  v7.layerColors = {{zero, 8}, {walls, 9}};
  v7.layerWeights = {{zero, 8}, {walls, 9}};
  v7.layerLinetypes = {{zero, addLinetype(L"Eight", 8)}, {walls, addLinetype(L"Nine", 9)}};

  // Colour, weight and line style have the same number: 3 of their own, 8 on layer "0", 9 on the walls.
  enum class From { Layer, Block, Own };
  const KyDbObjectId three = addLinetype(L"Three", 3);
  // Makes an entity whose colour, weight and line style all come from the same source, so that one
  // expected number serves for the three conversions.
  auto entity = [&](From from, KyDbObjectId layer) {
    auto made = std::make_unique<KyDbBlockReference>();
    (void)made->setLayer(layer);
    made->setColor(from == From::Own ? red : from == From::Block ? byBlock : byLayer);
    (void)made->setLineWeight(from == From::Own     ? 40
                              : from == From::Block ? lineweight::kByBlock
                                                    : lineweight::kByLayer);
    (void)made->setLinetype(from == From::Own ? three : from == From::Block ? v7.byBlock : v7.byLayer);
    return made;
  };
  const auto own = entity(From::Own, walls), ofBlock = entity(From::Block, walls), onZero = entity(From::Layer, zero),
             onWalls = entity(From::Layer, walls), onUnknown = entity(From::Layer, unknown);
  // The blocks go from the outermost to the innermost. An entity by block asks the last one: in
  // {own, ofBlock} that one passes the question on to own, giving 3, while in {own, onWalls} it
  // answers with its layer, giving 9. An entity on layer "0" takes the layer of the reference
  // around it, further out if that one lies on "0" too. An entity on the walls keeps its 9, and by
  // block without any block gives 0.
  const struct {
    const KyDbEntity* entity;
    std::vector<const KyDbEntity*> blocks;
    std::uint32_t expected;
  } cases[] = {{onZero.get(), {}, 8},
               {onUnknown.get(), {}, 0},
               {ofBlock.get(), {}, 0},
               {onWalls.get(), {own.get()}, 9},
               {onZero.get(), {own.get()}, 9},  // which lies on the walls
               {onZero.get(), {own.get(), onZero.get()}, 9},
               {ofBlock.get(), {own.get(), ofBlock.get()}, 3},
               {ofBlock.get(), {own.get(), onWalls.get()}, 9}};

  MsTransContext context(&drawing, &v7, TransDirection::Export, nullptr);
  std::uint32_t lineStyle = kUntouched;
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    // The scope ends with the pass, so the blocks of one case do not reach the next.
    const MsBlockScope inside(c.blocks);
    EXPECT_EQ(exportColor(c.entity->color(), c.entity), c.expected);
    EXPECT_EQ(exportWeight(c.entity->lineWeight(), c.entity), c.expected);
    EXPECT_EQ(convertLineStyleDwg2DgnV7(c.entity->linetype(), lineStyle, c.entity), Status::Ok);
    EXPECT_EQ(lineStyle, c.expected);
  }
  // The newer context makes V8 the current format. The same entity may now stay by level, and the
  // V7 line style conversion refuses with Busy.
  MsTransContext other(&drawing, &v8, TransDirection::Export, nullptr);
  EXPECT_EQ(exportColor(byLayer, onWalls.get()), kDgnByLevel);
  EXPECT_EQ(convertLineStyleDwg2DgnV7(three, lineStyle), Status::Busy);
}

// Red is mapped to by level, which V8 can store. A V7 element cannot, so the mapping is passed
// over there and red gets its usual 3. The mapped weight 17 is a plain number and holds for both
// formats. Blue and weight 70 are not in the mapping and go the built-in way.
TEST_F(ColorsTest, AnExportMappingGoesFirstUnlessAV7ElementCannotHoldIt) {
  IDgnMappingSetup& mapping = addMapping(L"Office", MappingKind::Export, kDgnByLevel, red);
  mapWeight(mapping, 17, 40);
  MsMappingScope scope(L"Office", TransDirection::Export);
  for (FakeDesignFile* file : {&v8, &v7}) {
    MsTransContext context(&drawing, file, TransDirection::Export, nullptr);
    EXPECT_EQ(exportColor(red), file == &v8 ? kDgnByLevel : 3u);
    EXPECT_EQ(exportColor(blue), 1u);
    EXPECT_EQ(exportWeight(40), 17u);
    EXPECT_EQ(exportWeight(70), 5u);
  }
}

TEST_F(ColorsTest, AMappingHoldsForItsScopeAndTheOneAroundItComesBack) {
  mapWeight(addMapping(L"Outer", MappingKind::Import, 3, teal), 2, 211);
  addMapping(L"Inner", MappingKind::Import, 1, teal);
  MsMappingScope outer(L"Outer", TransDirection::Import);
  MsTransContext context(&drawing, &v8, TransDirection::Import, nullptr);
  // Asked before, between and after the inner scopes. The direction and the name of the setup are
  // compared too, since a scope changes them along with the mapping.
  auto expectOuter = [&] {
    EXPECT_EQ(importColor(3), teal);
    EXPECT_EQ(importColor(1), blue);
    EXPECT_EQ(convertLineWeightDgn2Dwg(2), 211);
    EXPECT_EQ(getDirectionFlag(), TransDirection::Import);
    EXPECT_EQ(currentTransSetup()->getImportOptions().mappingSetupName, L"Outer");
  };
  expectOuter();
  {
    MsMappingScope inner(L"Inner", TransDirection::Import);
    // The inner mapping replaces the outer one and does not add to it, so colour 3 and weight 2
    // fall back to the built-in values. Colour 3 was converted to teal just before; a cached
    // answer that outlived the change of mapping would show up here.
    EXPECT_EQ(importColor(3), red);
    EXPECT_EQ(importColor(1), teal);
    EXPECT_EQ(convertLineWeightDgn2Dwg(2), 30);
  }
  expectOuter();
  {
    // An empty name selects no mapping but still turns the direction round, and the end of the
    // scope has to undo that as well.
    MsMappingScope otherWay(L"", TransDirection::Export);
    EXPECT_EQ(getDirectionFlag(), TransDirection::Export);
  }
  expectOuter();
}

}  // namespace
