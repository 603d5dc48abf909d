/*
 * Tests the translator that fills a linetype from the definition in a design file. The file is not
 * passed to the call: a MsLoadedDgnFileScope announces it, and the scopes nest. The last test
 * compares whole version 7 trips with and without the translator.
 */
#include "data/v8_design.h"
#include "platform/dgn/tables/line_styles.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"

namespace {

class LineStyleTranslator : public V8RoundTrip {
 protected:
  // A file that defines "Hedge" as one dash of that length and a gap.
  KyString saveHedge(const KyString& name, double dash) {
    LsDefinition hedge;
    const auto pattern = std::make_shared<LsStrokePatternComponent>();
    // The second stroke leaves the dash flag at its default and so is the gap; a length of 3.0
    // reads back as 3.0 and -1.0.
    pattern->strokes = {{.length = dash, .dash = true}, {.length = 1.0}};
    hedge.SetComponent(pattern);
    const V8Design design;
    EXPECT_TRUE(succeeded(design.file().GetLineStyleMapP()->AddEntry({8, L"Hedge", hedge})));
    design.save(path(name));
    return path(name);
  }
  Status extractHedge() { return lsTransExtractLSDef(L"Hedge", &drawing.database, linetype); }

  // Starts without dashes, so those found later must come from an extraction.
  KyDbObjectId linetype = addLinetype(drawing, L"Hedge", {});
};

TEST_F(LineStyleTranslator, ReadsTheFileThatWasAnnouncedLast) {
  const WithLineStyleTranslator translator;
  const MsLoadedDgnFileScope outer(saveHedge(L"outer.dgn", 2.0));
  {
    const MsLoadedDgnFileScope inner(saveHedge(L"inner.dgn", 3.0));
    ASSERT_EQ(extractHedge(), Status::Ok);
    EXPECT_EQ(dashesOf(linetype), (std::vector{3.0, -1.0}));
  }
  // With the inner scope gone, the outer file counts again, and its 2.0 replaces the 3.0 already
  // in the linetype.
  ASSERT_EQ(extractHedge(), Status::Ok);
  EXPECT_EQ(dashesOf(linetype), (std::vector{2.0, -1.0}));

  // A length that is not a number must make the extraction fail before it touches the linetype,
  // which keeps the dashes of the last good file.
  const MsLoadedDgnFileScope damaged(saveHedge(L"damaged.dgn", std::nan("")));
  EXPECT_NE(extractHedge(), Status::Ok);
  EXPECT_EQ(dashesOf(linetype), (std::vector{2.0, -1.0}));
}

TEST_F(LineStyleTranslator, ChangesNothingInTheImportOfAVersion7File) {
  for (KyDbObjectId id :
       {linetype, addLinetype(drawing, L"( Dashed )", {1, -1}), addLinetype(drawing, L"DGN3", {1, -1})}) {
    const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0}));
    (void)Drawing::write<KyDbLine>(line)->setLinetype(id);
  }
  const auto linetypesAfterTheTrip = [&] {
    std::vector<std::pair<KyString, std::vector<double>>> all;
    for (const KyDbEntity* line : goAndComeBack(Version::V7, false, drawing)) {
      all.emplace_back(nameOf(line->linetype()), dashesOf(line->linetype()));
    }
    return all;
  };
  // Has to run before the translator exists, as it is the measure for the second trip.
  const auto without = linetypesAfterTheTrip();
  // Entry 1 is "( Dashed )". It went out with dashes of 1 and came back with 0.5 and -0.25, so its
  // name decided the pattern.
  ASSERT_EQ(without.at(1).second, (std::vector{0.5, -0.25}));
  const WithLineStyleTranslator translator;
  EXPECT_EQ(linetypesAfterTheTrip(), without);
}

}  // namespace
