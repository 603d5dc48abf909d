// What other programs leave in their files: marked headers, deleted elements, tables for other screens.
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/v7_cells.h"
#include "tests/support/v7_import.h"

using namespace v7words;

namespace {

class ForeignDesign : public V7Import {
 protected:
  static constexpr double kMetre = 1000000;
  static Words lineTo(double x, Header header = {}) { return line(header, {0, 0, 0}, {x * kMetre, 0, 0}); }

  static Words colorTable(std::uint16_t screen, std::uint8_t red) {  // every colour is that red
    Words body{0, 0, 0, 0, screen};
    for (int pair = 0; pair < 128; ++pair) body.insert(body.end(), {red, static_cast<std::uint16_t>(red << 8), 0});
    body.resize(422);
    return plainElement(5, 1, body);
  }
};

TEST_F(ForeignDesign, AComplexHeaderThatIsMarkedAsAComponentCountsUnlessItLiesWithinAnother) {
  const Words chain = complex(12, {}, {lineTo(1), line({}, {kMetre, 0, 0}, {kMetre, kMetre, 0})});
  const Words marked = component(chain);
  Words damaged = complex(14, {}, {chain});
  damaged[0] =
      static_cast<std::uint16_t>((damaged[0] & 0x80FF) | 2 << 8);  // too short for the cell that it claims to be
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
  design.add(deleted(sharedCellDef({}, {.name = "DOOR"}, {lineTo(7)})));
  design.add(deleted(sharedCellDef({}, {.name = "GONE"}, {lineTo(7)})));
  ASSERT_EQ(import(design.add(sharedCell({}, {.name = "DOOR"}))), Status::Ok);
  EXPECT_EQ(drawing.database.extmax().x, 1);
  EXPECT_FALSE(record<KyDbBlockTableRecord>(SymbolTable::Block, L"GONE"));
}

TEST_F(ForeignDesign, OnlyTheLiveColorTableOfTheFirstScreenCounts) {
  for (const Words& other : {deleted(colorTable(0, 20)), colorTable(1, 20)}) {
    Drawing made;
    ASSERT_EQ(import(V7Design().add(colorTable(0, 201)).add(other).add(lineTo(1, {.color = 3})), made), Status::Ok);
    const KyCmColor color = entitiesOf(made.database.modelSpaceId()).at(0)->color();
    EXPECT_EQ(std::tuple(color.red(), color.green(), color.blue()), std::tuple(201, 0, 0));
  }
}

TEST_F(ForeignDesign, LevelsAreNamedOnlyByLiveEntriesThatHaveAName) {
  V7Design design;
  design.add(deleted(levelNames({{4, "OLD"}}))).add(levelNames({{2, ""}, {3, "  "}, {4, "NEW"}}));
  for (int level : {2, 3, 4}) design.add(lineTo(1, {.level = level}));
  ASSERT_EQ(import(design), Status::Ok);
  std::vector<KyString> layers;
  for (const KyDbEntity* entity : entities()) layers.push_back(entity->layerName());
  EXPECT_EQ(layers, (std::vector<KyString>{L"2", L"3", L"NEW"}));
}

TEST_F(ForeignDesign, AFillOfAnotherColorIsDrawnBelowItsOutline) {
  const Words fill = linkage(0x41, {0x0802, 0, 3, 0, 0, 0});
  const auto corner = [](double x, double y) { return join({integer(int(x * kMetre)), integer(int(y * kMetre))}); };
  const Words triangle =
      element(6, {.color = 1}, join({{4}, corner(0, 0), corner(1, 0), corner(0, 1), corner(0, 0)}), {fill});
  const Words sides =
      complex(14, {.color = 1}, {lineString({}, {{0, 0, 0}, {kMetre, 0, 0}, {0, kMetre, 0}, {0, 0, 0}})}, {fill});
  for (const Words& filled : {triangle, sides}) {
    const std::vector<Words> parts{lineTo(1), filled, lineTo(2)};
    const std::pair<const char*, V7Design> places[] = {
        {"model space", V7Design().add(parts[0]).add(parts[1]).add(parts[2])},
        {"a cell", V7Design().add(cell({}, "TREE", {}, parts))},
        {"a definition", V7Design().add(sharedCellDef({}, {.name = "TREE"}, parts)).add(sharedCell({}, {"TREE"}))}};
    for (const auto& [place, design] : places) {
      Drawing made;
      ASSERT_EQ(import(design, made), Status::Ok);
      KyDbObjectId block = made.database.modelSpaceId();
      if (const auto* reference = KyDbBlockReference::cast(entitiesOf(block).at(0))) block = reference->block();
      std::vector<const KyRxClass*> kinds;
      for (const KyDbEntity* entity : drawOrderOf(block)) kinds.push_back(entity->isA());
      EXPECT_EQ(kinds, (std::vector<const KyRxClass*>{KyDbLine::desc(), KyDbHatch::desc(), KyDbPolyline::desc(),
                                                      KyDbLine::desc()}))
          << place;
    }
  }
}

TEST_F(ForeignDesign, LineStyleModifiersBecomeTheLinetypeScaleAndExtendedData) {
  constexpr int kScaleAndDashScale = 3;
  const Words modifiers =
      linkage(0x79F9, join({plainInteger(0), plainInteger(kScaleAndDashScale), vax(2.5), vax(0.5)}));
  ASSERT_EQ(
      import(V7Design().add(element(3, {}, join({integer(0), integer(0), integer(1000), integer(0)}), {modifiers}))),
      Status::Ok);
  const KyDbEntity& entity = *entities().at(0);
  EXPECT_EQ(entity.linetypeScale(), 2.5);
  EXPECT_EQ(entity.extendedData(L"PEXO_DGNLS"),
            (KyDbXData{{1001, KyString(L"PEXO_DGNLS")}, {1071, kScaleAndDashScale}, {1040, 2.5}, {1040, 0.5}}));
}

}  // namespace
