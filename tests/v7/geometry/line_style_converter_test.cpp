/*
 * Imports designs with lines in the styles 0 to 7 and checks the linetypes these get: their names,
 * and a first dash whose length follows the width of the design. That width comes from the range
 * in the header or, where none was set, from the elements. The last step exports the drawing of
 * the first import, which works only because the designs in between go into drawings of their own.
 */
#include "v7/geometry/line_style_converter.h"

#include "tests/support/v7_export.h"

namespace {

class V7LineStyles : public V7Export {};

}  // namespace

TEST_F(V7LineStyles, AreLinetypesWhoseDashesFollowTheWidthOfTheDesign) {
  V7Design lines(false, {.uorPerSub = 1});
  const v7words::Words low = v7words::integer(0), high = v7words::integer(100000);
  lines.setHeaderWords(1216, v7words::join({low, low, low, high, high, high}));
  for (int style = 0; style < 8; ++style)
    lines.add(v7words::line({.style = style}, {0, 0, 0}, {100000, 10.0 * style, 0}));
  ASSERT_EQ(import(lines), Status::Ok);
  ASSERT_EQ(entities().size(), 8u);
  for (int style = 0; style < 8; ++style) {
    const auto& linetype = *kydbPeek<KyDbLinetypeTableRecord>(entities()[style]->linetype());
    EXPECT_EQ(linetype.name(), style ? KyString().format(L"DGN%d", style) : KyString(L"Continuous"));
    EXPECT_EQ(linetype.numDashes() == 0, style == 0);
  }
  // The range is 100000 wide at an uorPerSub of 1, which gives 0.4.
  EXPECT_NEAR(kydbPeek<KyDbLinetypeTableRecord>(entities()[2]->linetype())->dashLengthAt(0), 0.4, 1e-9);

  // A range that nobody has set says nothing; what is drawn does, but for a line without an end and points.
  Drawing other;
  V7Design unset(false, {.uorPerSub = 10});
  unset.add(v7words::levelNames({{1, "ROADS"}}))
      .add(v7words::line({.style = 2}, {-250000, 0, 0}, {250000, 40000, 0}))
      .add(v7words::line({}, {0, 0, 0}, {2147483647.0, 5, 0}))
      .add(v7words::line({}, {9e8, 0, 0}, {9e8, 0, 0}));
  ASSERT_EQ(import(unset, other), Status::Ok);
  const auto* dashed = recordOf<KyDbLinetypeTableRecord>(other, SymbolTable::Linetype, L"DGN2");
  // The dashed line runs from -250000 to 250000. With an uorPerSub of 10 this is 50000, half of
  // the first design, so the dash halves to 0.2.
  EXPECT_NEAR(dashed->dashLengthAt(0), 0.2, 1e-9);

  // Nor does a text that somebody left far from all others.
  Drawing littered;
  // Each add changes the same design, so the earlier lines take part again. If the line beyond 9e8
  // counted, the width would be about 1820 times as large.
  ASSERT_EQ(
      import(unset.add(v7words::line({}, {0, 0, 0}, {900, 5, 0})).add(v7words::line({}, {9e8, 0, 0}, {9.1e8, 5, 0})),
             littered),
      Status::Ok);
  dashed = recordOf<KyDbLinetypeTableRecord>(littered, SymbolTable::Linetype, L"DGN2");
  EXPECT_NEAR(dashed->dashLengthAt(0), 0.2, 1e-9);

  // One that was set reaches to points far away.
  Drawing wide;
  ASSERT_EQ(import(unset.setRange({-250000, 0, 0}, {9e8, 40000, 0}), wide), Status::Ok);
  dashed = recordOf<KyDbLinetypeTableRecord>(wide, SymbolTable::Linetype, L"DGN2");
  EXPECT_NEAR(dashed->dashLengthAt(0), 0.2, 1e-9);

  ASSERT_EQ(exportDrawing(), Status::Ok);
  const std::vector<MsV7Element*> exported = elements(v7::type::kLine);
  ASSERT_EQ(exported.size(), 8u);
  for (int style = 0; style < 8; ++style) EXPECT_EQ(MsV7GrElement::cast(exported[style])->getLineStyle(), style);
}
