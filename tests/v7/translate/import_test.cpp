// Designs become drawings: units, layers and line styles, and the walk over the elements.
#include "tests/support/geometry.h"
#include "tests/support/mapping_setups.h"
#include "tests/support/v7_import.h"
#include "tests/support/v7_words.h"
#include "v7/annotation/raster.h"
#include "v7/geometry/line.h"
#include "v7/translate/draw_order.h"

using v7words::join;
using v7words::Words;

namespace {

// Each test but the last lays out a V7 design, imports it and looks at the layers, entities and
// variables of the drawing. import fills the fixture's drawing unless another is passed, and a
// test that imports more than once uses a different one for each run, so that nothing left by one
// run can answer for the next. layer() yields null for an unknown name, which is how the tests
// show that a layer was not made. The last test drives MsV7DrawOrder directly.
class V7DesignImport : public V7Import {
 protected:
  const KyDbLayerTableRecord* layer(const KyString& name) const {
    return record<KyDbLayerTableRecord>(SymbolTable::Layer, name);
  }
};

// The default V7Design has 1000000 units of resolution to the master unit, so this line arrives
// with a length of 1.
Words line(const v7words::Header& header, double x = 1000000) { return v7words::line(header, {0, 0, 0}, {x, 0, 0}); }

struct LevelName {
  std::uint16_t level;
  std::string name, description = "";
};
Words namedLevels(const std::vector<LevelName>& names) {
  Words body{0, 421, 0x0200, 0, 0, 0, static_cast<std::uint16_t>(names.size())};
  for (const auto& [level, name, description] : names) {
    body = join({body, {level}, v7words::ansi(name, 34), v7words::ansi(description, 66), {0}});
  }
  // The body has a fixed length: a short list is padded with zeros, while a longer one would be
  // cut here although the count in the seventh word still included every name.
  body.resize(423, 0);
  return v7words::plainElement(66, 6, body);
}

}  // namespace

TEST_F(V7DesignImport, ALineArrivesOnTheLayerOfItsLevel) {
  ASSERT_EQ(import(V7Design().add(line({.level = 5, .color = 3, .weight = 2}))), Status::Ok);
  const auto& made = only<KyDbLine>();
  EXPECT_TRUE(isNear(made.startPoint(), {0, 0, 0}));
  EXPECT_TRUE(isNear(made.endPoint(), {1, 0, 0}));
  ASSERT_NE(layer(L"5"), nullptr);
  EXPECT_EQ(made.layer(), layer(L"5")->objectId());
  EXPECT_TRUE(isNear(drawing.database.extmax(), {1, 0, 0}));
}

// What cannot be converted costs itself; a host that stops the import keeps what was made until then.
TEST_F(V7DesignImport, OneDamagedElementDoesNotEndTheImport) {
  class Damaged final : public MsV7Element {
   public:
    Damaged() : MsV7Element(v7::type::kLine) {}
    Status toDwgEntity(std::unique_ptr<KyDbObject>&) override { return Status::IndexOutOfRange; }
  };
  V7Design design;
  design.add(v7words::element(50, {}, Words(9))).add(v7words::deleted(line({}))).add(line({}));
  // An element whose conversion fails cannot be spelled out in words, so it is put into the file's
  // database. The good line appended after it shows that the walk goes on past the failure.
  prepare = [](MsV7Database& file) {
    file.model().appendElement(std::make_unique<Damaged>(), MsV7Model::Ids::Keep);
    file.model().appendElement(std::make_unique<MsV7Line2D>(), MsV7Model::Ids::Keep);
  };
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_EQ(entities().size(), 2u);

  Drawing stopped;
  hostServices().setSystemVariable(L"DGNIMPORTMAX", 2);  // the layer counts
  // The layer and the first line use up the limit of 2, so the second good line is no longer made.
  EXPECT_EQ(import(design, stopped), Status::LimitReached);
  EXPECT_EQ(entitiesOf(stopped.database.modelSpaceId()).size(), 1u);
}

TEST_F(V7DesignImport, AnEmptyDesignHasItsExtentsAtTheOrigin) {
  // Extents left from before must not survive an import that brings no entities.
  drawing.database.setExtmax({5, 5, 5});
  ASSERT_EQ(import(V7Design()), Status::Ok);
  EXPECT_TRUE(isNear(drawing.database.extmin(), {0, 0, 0}));
  EXPECT_TRUE(isNear(drawing.database.extmax(), {0, 0, 0}));
}

TEST_F(V7DesignImport, LevelsBecomeLayersWithTheirNames) {
  V7Design design;
  for (const int level : {5, 7, 8}) design.add(line({.level = level}));
  // A slash is not allowed in a layer name, so "A/B" becomes "A B" and the description keeps the
  // original spelling. Level 5 has no name here and falls back on its number.
  design.add(namedLevels({{7, "A/B"}, {8, "W", "Load bearing walls"}}));
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_NE(layer(L"5"), nullptr);
  ASSERT_NE(layer(L"A B"), nullptr);
  EXPECT_EQ(layer(L"A B")->description(), L"A/B");
  ASSERT_NE(layer(L"W"), nullptr);
  EXPECT_EQ(layer(L"W")->description(), L"Load bearing walls");
  EXPECT_EQ(layer(L"7"), nullptr);
}

TEST_F(V7DesignImport, ADesignWithoutAResolutionGetsTheDefaultOne) {
  ASSERT_EQ(import(V7Design(false, {.uorPerSub = 0}).add(line({}, 30000))), Status::Ok);
  // A length of 30000 that arrives as 3 shows a default of 10000 units of resolution to the master
  // unit; the stored 0 could not be divided by.
  EXPECT_TRUE(isNear(only<KyDbLine>().startPoint(), {0, 0, 0}));
  EXPECT_TRUE(isNear(only<KyDbLine>().endPoint(), {3, 0, 0}));
}

TEST_F(V7DesignImport, UnitsFollowTheDesign) {
  struct Case {
    V7Design::Units units;
    int lunits, insunits, measurement;
  };
  // Metres give decimal units (2), insertion in metres (6) and metric measurement (1); feet with
  // inches give engineering units (3), inches (1) and imperial measurement (0). Labels that are
  // not known, such as xx and yy, are treated like metres.
  for (const Case& c : {Case{{"m", "mm", 1000, 1000}, 2, 6, 1}, Case{{"ft", "in", 12, 1000}, 3, 1, 0},
                        Case{{"xx", "yy", 10, 1000}, 2, 6, 1}}) {
    Drawing fresh;
    ASSERT_EQ(import(V7Design(false, c.units), fresh), Status::Ok) << c.units.master;
    EXPECT_EQ(fresh.database.lunits(), c.lunits) << c.units.master;
    EXPECT_EQ(fresh.database.insunits(), c.insunits) << c.units.master;
    EXPECT_EQ(fresh.database.measurement(), c.measurement) << c.units.master;
  }
}

TEST_F(V7DesignImport, LayersAreOnAsTheViewsShowTheirLevels) {
  V7Design design;
  // Level 7 is named "0" and so meets the layer that every drawing already has, instead of making
  // a new one.
  design.add(line({.level = 5})).add(line({.level = 7})).add(namedLevels({{7, "0"}}));
  // Level n has bit n - 1, so 0xFFAF, with bits 4 and 6 clear, leaves out levels 5 and 7.
  design.setHeaderWords(48, {0xFFAF});  // the one view that is on shows neither level 5 nor level 7
  design.setHeaderWords(1206, {5});     // the active level
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_TRUE(layer(L"5")->isOff());
  EXPECT_EQ(drawing.database.clayer(), layer(L"5")->objectId());
  EXPECT_TRUE(layer(L"0")->isOff()) << "the current layer until then";
}

TEST_F(V7DesignImport, ConstructionElementsCanBeHidden) {
  for (bool shown : {true, false}) {
    V7Design design;
    design.add(line({.level = 5, .elementClass = 2})).add(line({.level = 5}));
    if (!shown) design.setHeaderWords(46, {0xA2DC});
    Drawing target;
    ASSERT_EQ(import(design, target), Status::Ok);
    const auto made = entitiesOf(target.database.modelSpaceId());
    ASSERT_EQ(made.size(), 2u);
    const auto* construction = kydbPeek<KyDbLayerTableRecord>(made[0]->layer());
    // A layer is on or off as a whole, so hidden construction elements need one of their own; on
    // the shared layer "5" they would take the ordinary line out of sight too.
    EXPECT_EQ(construction->name(), shown ? L"5" : L"5(Construction)");
    EXPECT_EQ(construction->isOff(), !shown);
    EXPECT_EQ(made[0]->layer() == made[1]->layer(), shown);
  }
}

TEST_F(V7DesignImport, TheMappingSetupNamesLayersAndLinetypes) {
  // Layer names ignore case, so WALLS and walls are one layer, and the lines of levels 5 and 7
  // both end up on it.
  useMappingSetup({{L"5", L"WALLS"}, {L"7", L"walls"}});
  V7Design design;
  design.add(line({.level = 5})).add(line({.level = 7})).add(line({.level = 9}));
  MsDgnImportOptions options;
  options.mappingSetupName = L"Office";
  ASSERT_EQ(import(design, drawing, options), Status::Ok);
  ASSERT_NE(layer(L"WALLS"), nullptr);
  EXPECT_EQ(entities()[1]->layer(), layer(L"WALLS")->objectId());
  EXPECT_NE(layer(L"9"), nullptr);
  EXPECT_EQ(layer(L"5"), nullptr);
}

// References lie as the update sequence has them, number 0 being the design itself, and images by their order bytes.
TEST_F(V7DesignImport, ReferencesLieInTheirOrder) {
  class Reference final : public MsV7GrElement {
   public:
    explicit Reference(std::uint32_t number) : MsV7GrElement(v7::type::kApplication, 5), m_number(number) {}
    bool getReferenceNumber(std::uint32_t& number) const override { return number = m_number, true; }

   private:
    std::uint32_t m_number;
  };
  MsV7Database file;
  auto sequence = std::make_unique<MsV7UpdateSequence>();
  for (std::uint32_t number : {2, 0, 1}) sequence->append(number);
  file.addElement(std::move(sequence));
  const auto addImage = [](MsV7DrawOrder& to, std::uint16_t place, KyDbObjectId id) {
    MsV7RasterRefAttachment image;
    // The order is set by writing the image out as words, changing word 54 and reading the words
    // back in.
    Words words = writeWords(image);
    words[54] = place;
    readWords(words, image);
    to.add(image, KyDbObjectIdArray({id}));
  };
  MsV7DrawOrder order(file);
  std::vector<KyDbObjectId> ids;
  for (int i = 0; i < 6; ++i) ids.push_back(drawing.add(std::make_unique<KyDbLine>()));
  order.add(MsV7Line2D(), KyDbObjectIdArray({ids[0]}));
  order.add(Reference(1), KyDbObjectIdArray({ids[1]}));
  order.add(Reference(2), KyDbObjectIdArray({ids[2]}));
  order.add(MsV7Line2D(), KyDbObjectIdArray({ids[3]}));
  addImage(order, 2, ids[4]);
  addImage(order, 1, ids[5]);
  KyDbOpened<KyDbBlockTableRecord> modelSpace(drawing.database.modelSpaceId(), OpenMode::Write);
  order.applyDrawOrder(*modelSpace);
  KyDbSortentsTable* table = nullptr;
  ASSERT_EQ(modelSpace->getSortentsTable(table, OpenMode::Read), Status::Ok);
  KyDbObjectIdArray drawn;
  EXPECT_EQ(KyDbOpened<KyDbSortentsTable>(table)->getFullDrawOrder(drawn), Status::Ok);
  // The images come first, place 1 before place 2. The sequence 2, 0, 1 then gives reference 2,
  // the design's own two lines in the order they were added, and reference 1.
  EXPECT_EQ(drawn.items(), (std::vector{ids[5], ids[4], ids[2], ids[0], ids[3], ids[1]}));
}
