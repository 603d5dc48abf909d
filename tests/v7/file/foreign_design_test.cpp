// What other programs leave in their files: marked headers, deleted elements, tables for other screens.
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/notes.h"
#include "tests/support/v7_cells.h"
#include "tests/support/v7_import.h"

using namespace v7words;

namespace {

class ForeignDesign : public V7Import {
 protected:
  // Units of resolution in one drawing unit of these designs, so lineTo(1) ends at x = 1 in the
  // drawing.
  static constexpr double kMetre = 1000000;
  static Words lineTo(double x, Header header = {}) { return line(header, {0, 0, 0}, {x * kMetre, 0, 0}); }

  static Words colorTable(std::uint16_t screen, std::uint8_t red) {  // every colour is that red
    Words body{0, 0, 0, 0, screen};
    // Three words hold two colours of three bytes each. With 201 the bytes are 201, 0, 0, 201, 0,
    // 0, the low half of a word first, so 128 rounds fill 256 entries.
    for (int pair = 0; pair < 128; ++pair) body.insert(body.end(), {red, static_cast<std::uint16_t>(red << 8), 0});
    body.resize(422);
    return plainElement(5, 1, body);
  }
};

TEST_F(ForeignDesign, AComplexHeaderThatIsMarkedAsAComponentCountsUnlessItLiesWithinAnother) {
  const Words chain = complex(12, {}, {lineTo(1), line({}, {kMetre, 0, 0}, {kMetre, kMetre, 0})});
  const Words marked = component(chain);
  Words damaged = complex(14, {}, {chain});
  // Replaces the type in the upper byte by 2 and keeps the topmost bit and the level. The chain
  // inside must vanish together with this header and not turn up as an element of its own.
  damaged[0] =
      static_cast<std::uint16_t>((damaged[0] & 0x80FF) | 2 << 8);  // too short for the cell that it claims to be
  // A marked header counts as an element when no other complex element encloses it. The numbers
  // show it: four elements side by side give four entities, while chains within a surface, a
  // deleted or a damaged element add none.
  const struct {
    const char* what;
    std::vector<Words> elements;
    std::size_t entities;
  } cases[] = {
      {"alone and behind others", {marked, lineTo(2), marked, marked}, 4},
      {"a cell", {component(cell({}, "DOOR", {}, {lineTo(1), chain}))}, 1},
      {"within a solid", {complex(19, {}, {chain, chain})}, 0},
      {"within and behind a marked surface", {component(complex(18, {}, {chain})), marked}, 1},
      {"within a deleted one", {deleted(component(complex(14, {}, {chain}))), marked}, 1},
      {"within a damaged one", {damaged}, 0},
      {"no header", {component(lineTo(1))}, 0},
  };
  for (const auto& c : cases) {
    V7Design design;
    for (const Words& element : c.elements) design.add(element);
    Drawing made;
    ASSERT_EQ(import(design, made), Status::Ok) << c.what;
    EXPECT_EQ(entitiesOf(made.database.modelSpaceId()).size(), c.entities) << c.what;
  }
}

TEST_F(ForeignDesign, DeletedDefinitionsDefineNothing) {
  V7Design design;
  design.add(sharedCellDef({}, {.name = "DOOR"}, {lineTo(1)}));
  // The deleted definition has the same name but a line seven times as long, so the extent of the
  // drawing tells which of the two was used.
  design.add(deleted(sharedCellDef({}, {.name = "DOOR"}, {lineTo(7)})));
  design.add(deleted(sharedCellDef({}, {.name = "GONE"}, {lineTo(7)})));
  ASSERT_EQ(import(design.add(sharedCell({}, {.name = "DOOR"}))), Status::Ok);
  EXPECT_EQ(drawing.database.extmax().x, 1);
  EXPECT_FALSE(record<KyDbBlockTableRecord>(SymbolTable::Block, L"GONE"));
}

TEST_F(ForeignDesign, OnlyTheLiveColorTableOfTheFirstScreenCounts) {
  // Both other tables come behind the right one and have another red, so a rule by which the last
  // table wins would give 20 instead of 201.
  for (const Words& other : {deleted(colorTable(0, 20)), colorTable(1, 20)}) {
    Drawing made;
    ASSERT_EQ(import(V7Design().add(colorTable(0, 201)).add(other).add(lineTo(1, {.color = 3})), made), Status::Ok);
    // The line has colour 3, but any index would do, since all entries of a table are alike.
    const KyCmColor color = entitiesOf(made.database.modelSpaceId()).at(0)->color();
    EXPECT_EQ(std::tuple(color.red(), color.green(), color.blue()), std::tuple(201, 0, 0));
  }
}

TEST_F(ForeignDesign, LevelsAreNamedOnlyByLiveEntriesThatHaveAName) {
  V7Design design;
  // The deleted table stands first, so it must be skipped and not merely replaced. Names that are
  // empty or blank leave the level with its number.
  design.add(deleted(levelNames({{4, "OLD"}}))).add(levelNames({{2, ""}, {3, "  "}, {4, "NEW"}}));
  for (int level : {2, 3, 4}) design.add(lineTo(1, {.level = level}));
  ASSERT_EQ(import(design), Status::Ok);
  std::vector<KyString> layers;
  for (const KyDbEntity* entity : entities()) layers.push_back(entity->layerName());
  EXPECT_EQ(layers, (std::vector<KyString>{L"2", L"3", L"NEW"}));
}

TEST_F(ForeignDesign, AFillOfAnotherColorIsDrawnBelowItsOutline) {
  // Carries colour 3, while the elements that it is attached to have colour 1, so fill and outline
  // become two entities.
  const Words fill = linkage(0x41, {0x0802, 0, 3, 0, 0, 0});
  const auto corner = [](double x, double y) { return join({integer(int(x * kMetre)), integer(int(y * kMetre))}); };
  const Words triangle =
      element(6, {.color = 1}, join({{4}, corner(0, 0), corner(1, 0), corner(0, 1), corner(0, 0)}), {fill});
  const Words sides =
      complex(14, {.color = 1}, {lineString({}, {{0, 0, 0}, {kMetre, 0, 0}, {0, kMetre, 0}, {0, 0, 0}})}, {fill});
  for (const Words& filled : {triangle, sides}) {
    const std::vector<Words> parts{lineTo(1), filled, lineTo(2)};
    // The same three elements are tried in each kind of container, because the drawing order has
    // to be kept in blocks as well as in model space.
    const std::pair<const char*, V7Design> places[] = {
        {"model space", V7Design().add(parts[0]).add(parts[1]).add(parts[2])},
        {"a cell", V7Design().add(cell({}, "TREE", {}, parts))},
        {"a definition", V7Design().add(sharedCellDef({}, {.name = "TREE"}, parts)).add(sharedCell({}, {"TREE"}))}};
    for (const auto& [place, design] : places) {
      Drawing made;
      ASSERT_EQ(import(design, made), Status::Ok);
      KyDbObjectId block = made.database.modelSpaceId();
      // For the cell and the definition the model space holds just a reference, and the order to
      // look at is that of the block behind it.
      if (const auto* reference = KyDbBlockReference::cast(entitiesOf(block).at(0))) block = reference->block();
      std::vector<const KyRxClass*> kinds;
      for (const KyDbEntity* entity : drawOrderOf(block)) kinds.push_back(entity->isA());
      // The hatch belongs directly below its own outline, yet above the line that came before it.
      // Moving it to the very bottom would put it below that line.
      EXPECT_EQ(kinds, (std::vector<const KyRxClass*>{KyDbLine::desc(), KyDbHatch::desc(), KyDbPolyline::desc(),
                                                      KyDbLine::desc()}))
          << place;
    }
  }
}

TEST_F(ForeignDesign, LinkagesOfAnyApplicationLeaveThoseBehindThemInPlace) {
  const Words fill = linkage(0x41, {0x0802, 0, 3, 0, 0, 0});
  const Words triangle = shape({.color = 1}, {{0, 0, 0}, {kMetre, 0, 0}, {0, kMetre, 0}});
  for (const std::uint16_t kind : {0x10, 0x12, 0x18, 0x30, 0x32, 0x50, 0x70, 0x90, 0xB0, 0xD0}) {
    // Four words, the first of which tells in its low byte that three follow. If the length were
    // misread for one of these kinds, the fill behind would be missed and one entity would be left
    // instead of two.
    const Words other{static_cast<std::uint16_t>(kind << 8 | 3), 0x0ABC, 1, 2};
    Drawing made;
    ASSERT_EQ(import(V7Design().add(withLinkages(triangle, {other, fill})), made), Status::Ok);
    EXPECT_EQ(entitiesOf(made.database.modelSpaceId()).size(), 2u) << std::hex << kind;
  }
  // Longer ones count in larger units.
  Words other(40, 7);
  // The low byte is 20. Taken as a count of words it would end the linkage within these 40, but
  // here it stands for 80 words, so the linkage reaches past them and swallows the fill.
  other[0] = 0x5214;
  ASSERT_EQ(import(V7Design().add(withLinkages(triangle, {other, fill}))), Status::Ok);
  EXPECT_EQ(entities().size(), 1u) << "the fill lies within the linkage of 80 words";
}

TEST_F(ForeignDesign, AComplexShapeNeedsNoZeroWordsBeforeItsFill) {
  const Words sides = lineString({}, {{0, 0, 0}, {kMetre, 0, 0}, {0, kMetre, 0}, {0, 0, 0}});
  Words filled = complex(14, {.color = 1}, {sides}, {linkage(0x41, {0x0802, 0, 3, 0, 0, 0})});
  filled.erase(filled.begin() + 20, filled.begin() + 24);
  // Both lengths have to follow the four erased words: word 1 for the header alone and word 18 for
  // the header with its components. Otherwise the reader would look for the line string in the
  // wrong place.
  filled[1] -= 4, filled[18] -= 4;
  ASSERT_EQ(import(V7Design().add(filled)), Status::Ok);
  EXPECT_EQ(entities().size(), 2u);
}

TEST_F(ForeignDesign, ComponentsWithoutLooksTakeThoseOfTheHeader) {
  const Header looks{.level = 5, .color = 3, .weight = 4, .style = 2}, none{.level = 0};
  std::vector<KyGePoint3d> points;  // in no plane
  // The remainders by 3 and 5 change at different rates, which keeps the points from lying in a
  // common plane.
  for (int i = 0; i < 30; ++i) points.push_back({i * kMetre, i % 3 * kMetre, i % 5 * kMetre});
  // A quarter turn, as angles count 360000 to the degree. The two axes differ in length, so it is
  // no circular arc.
  const Words elliptical = element(
      16, none, join({integer(0), integer(90 * 360000), vax(kMetre), vax(2 * kMetre), integer(0), vax(0), vax(0)}));
  for (const bool is3D : {true, false}) {
    const Words own = line({.level = 7, .color = 9}, {0, 0, 0}, {kMetre, 0, 0}, Fractions::None, is3D);
    const std::vector<Words> parts{is3D ? lineString(none, points, true) : elliptical, own};
    Drawing made;
    ASSERT_EQ(import(V7Design(is3D).add(complex(12, looks, parts)), made), Status::Ok);
    std::vector<const KyDbEntity*> pieces = entitiesOf(made.database.modelSpaceId());
    // The 2D chain arrives as a reference to a block that holds its pieces, the 3D one as separate
    // entities in model space. The looks must come out the same on both ways.
    if (!is3D) pieces = entitiesOf(KyDbBlockReference::cast(pieces.at(0))->block());
    ASSERT_GE(pieces.size(), 2u);
    EXPECT_EQ(pieces[0]->layerName(), L"5");
    EXPECT_EQ(pieces[0]->colorIndex(), 3);
    EXPECT_EQ(pieces[0]->linetypeName(), L"DGN2");
    EXPECT_GT(pieces[0]->lineWeight(), 0);
    // The second component has a level and a colour of its own and keeps them against those of the
    // header.
    EXPECT_EQ(pieces[1]->layerName(), L"7");
    EXPECT_EQ(pieces[1]->colorIndex(), 9);
  }
}

TEST_F(ForeignDesign, ALineThatAPatternFollowsIsHidden) {
  constexpr int kClassWord = 16;
  Words followed = lineTo(1), pattern = lineTo(2);
  Words chain = complex(12, {}, {followed});
  // The chain was put together from a copy before this loop, so its component does not have these
  // bits. That the chain is hidden follows from its own header.
  for (Words* element : {&followed, &chain}) (*element)[kClassWord] |= 5;
  pattern[kClassWord] |= 1;
  ASSERT_EQ(import(V7Design().add(followed).add(pattern).add(chain)), Status::Ok);
  std::vector<bool> areShown;
  for (const KyDbEntity* entity : entities()) areShown.push_back(entity->visibility() == Visibility::Visible);
  EXPECT_EQ(areShown, (std::vector<bool>{false, true, false}));
}

TEST_F(ForeignDesign, OnlyLinksToARowAreKeptOrToldAsLost) {
  // The number of the row serves as the expected number of notes too. Row 0 gives no note and no
  // data; with row 1 the line on its own keeps its link as extended data, and the one within the
  // chain leaves a single note.
  for (const std::uint16_t row : {0, 1}) {
    const Words linked = withLinkages(lineTo(1), {linkage(0x5E62, {0x0F81, 0, row, 0, 0, 0})});
    const V7Design design = V7Design().add(linked).add(complex(12, {}, {linked}));  // which has no link itself
    Drawing made;
    // A fatal assertion leaves only this lambda, not the test, so the checks below run even after
    // a failed import.
    const auto notes = notesOf([&] { ASSERT_EQ(import(design, made), Status::Ok); });
    EXPECT_EQ(notes.size(), row) << "links";
    EXPECT_EQ(entitiesOf(made.database.modelSpaceId())[0]->extendedData().empty(), row == 0);
  }
}

TEST_F(ForeignDesign, UnitNamesCanBePaddedWithBlanks) {
  const V7Design::Units units{.master = "' ", .sub = "\" ", .subPerMaster = 12, .uorPerSub = 1000};
  ASSERT_EQ(import(V7Design(false, units).add(line({}, {0, 0, 0}, {60000, 0, 0}))), Status::Ok);
  // 60000 units at 1000 to the inch make 60. Measured in feet the line would end at 5.
  EXPECT_EQ(drawing.database.extmax().x, 60);  // inches
}

TEST_F(ForeignDesign, WithoutAViewThatIsOnAllLevelsShow) {
  V7Design design;
  // Clears the settings of all eight views, 59 words each, so no view is on and none has a level
  // switched on. Taken literally that would turn every layer off.
  design.setHeaderWords(46, Words(8 * 59, 0));
  ASSERT_EQ(import(design.add(lineTo(1, {.level = 5}))), Status::Ok);
  EXPECT_FALSE(record<KyDbLayerTableRecord>(SymbolTable::Layer, L"5")->isOff());
}

TEST_F(ForeignDesign, LineStyleModifiersBecomeTheLinetypeScaleAndExtendedData) {
  constexpr int kScaleAndDashScale = 3;
  // The flags tell which values are given: bit 0 for the scale and bit 1 for the dash scale, which
  // makes 3.
  const Words modifiers =
      linkage(0x79F9, join({plainInteger(0), plainInteger(kScaleAndDashScale), vax(2.5), vax(0.5)}));
  ASSERT_EQ(
      import(V7Design().add(element(3, {}, join({integer(0), integer(0), integer(1000), integer(0)}), {modifiers}))),
      Status::Ok);
  const KyDbEntity& entity = *entities().at(0);
  EXPECT_EQ(entity.linetypeScale(), 2.5);
  // An entity has room for the scale only, so the flags and both values are kept in the extended
  // data too, in the order in which the linkage had them.
  EXPECT_EQ(entity.extendedData(L"PEXO_DGNLS"),
            (KyDbXData{{1001, KyString(L"PEXO_DGNLS")}, {1071, kScaleAndDashScale}, {1040, 2.5}, {1040, 0.5}}));
}

TEST_F(ForeignDesign, WideLinesGrowWithTheScaleOfTheirStyle) {
  constexpr int kScaleAndWidths = 0x19, kInSteps = 0x2000;
  const auto wide = [](int flags, double width) {
    // Start and end get the same width, since a polyline has a constant width only if they agree.
    const Words modifiers =
        linkage(0x79F9, join({plainInteger(0), plainInteger(flags), vax(2.5), vax(width), vax(width)}));
    return element(3, {}, join({integer(0), integer(0), integer(1000), integer(0)}), {modifiers});
  };
  ASSERT_EQ(import(V7Design().add(wide(kScaleAndWidths, 100)).add(wide(kScaleAndWidths | kInSteps, 250000))),
            Status::Ok);
  ASSERT_EQ(entities().size(), 2u);
  for (std::size_t i = 0; i < 2; ++i) {
    double width = 0.0;
    ASSERT_EQ(KyDbPolyline::cast(entities()[i])->getConstantWidth(width), Status::Ok);
    // The first width is multiplied by the scale of the style, 100 * 2.5 = 250. The second is
    // given in units of resolution and is not scaled: 250000 / 1000000 = 0.25.
    EXPECT_EQ(width, i == 0 ? 250 : 0.25);
  }
}

}  // namespace
