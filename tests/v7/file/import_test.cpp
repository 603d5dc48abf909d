// Designs become drawings: units, layers and line styles, and the walk over the elements.
#include "platform/host/db_layout.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_import.h"

using v7words::join;
using v7words::Words;

namespace {

class V7DesignImport : public V7Import {
 protected:
  // Returns null when the drawing has no such layer, which the tests use to show that a name was
  // not taken.
  const KyDbLayerTableRecord* layer(const KyString& name) const {
    return record<KyDbLayerTableRecord>(SymbolTable::Layer, name);
  }
};

Words line(const v7words::Header& header, double x = 1000000) { return v7words::line(header, {0, 0, 0}, {x, 0, 0}); }

// The entry count in the seventh word comes from the list, and the body is filled up to its fixed
// length of 423 words.
Words namedLevels(const std::vector<std::pair<int, std::string>>& names) {
  Words body{0, 421, 0x0200, 0, 0, 0, static_cast<std::uint16_t>(names.size())};
  for (const auto& [level, name] : names) {
    body = join({body, {static_cast<std::uint16_t>(level)}, v7words::ansi(name, 34), Words(34, 0)});
  }
  body.resize(423, 0);
  return v7words::plainElement(66, 6, body);
}

}  // namespace

TEST_F(V7DesignImport, LevelsBecomeLayersWithTheirNames) {
  V7Design design;
  design.add(line({.level = 5})).add(line({.level = 7})).add(namedLevels({{7, "A/B"}}));
  ASSERT_EQ(import(design), Status::Ok);
  EXPECT_NE(layer(L"5"), nullptr);
  ASSERT_NE(layer(L"A B"), nullptr);
  // The slash is not allowed in a layer name and becomes a blank, so the description keeps the
  // name as the design had it. The number 7 is then no layer name any more.
  EXPECT_EQ(layer(L"A B")->description(), L"A/B");
  EXPECT_EQ(layer(L"7"), nullptr);
}

TEST_F(V7DesignImport, UnitsFollowTheDesign) {
  struct Case {
    V7Design::Units units;
    int lunits, insunits, measurement;
  };
  // Names that are not known, xx and yy, give the same settings as metres, whatever their ratio.
  // Only the pair of feet and inches changes all three values.
  for (const Case& c : {Case{{"m", "mm", 1000, 1000}, 2, 6, 1}, Case{{"ft", "in", 12, 1000}, 3, 1, 0},
                        Case{{"xx", "yy", 10, 1000}, 2, 6, 1}}) {
    // Each case needs a new drawing, because the import sets the units of the database that it
    // fills.
    Drawing fresh;
    ASSERT_EQ(import(V7Design(false, c.units), fresh), Status::Ok) << c.units.master;
    EXPECT_EQ(fresh.database.lunits(), c.lunits) << c.units.master;
    EXPECT_EQ(fresh.database.insunits(), c.insunits) << c.units.master;
    EXPECT_EQ(fresh.database.measurement(), c.measurement) << c.units.master;
  }
}
