// Dimension elements of a file become host dimensions that show the value of the design.
#include "platform/host/annotation/db_leader.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/sub_unit_import.h"
#include "tests/v8/dimension/dimension_fixture.h"

// Each test builds dimension elements from a kind number, points in a plane and a change to the
// style, lets arrive() import the design, and compares the returned host entities with values
// worked out by hand from the points. shown() gives the text that a dimension displays. The Bool
// parameter runs the suite twice, flat and tilted, and at() and normal() carry expected points and
// directions into the plane of that run.
INSTANTIATE_TEST_SUITE_P(FlatAndTilted, V8Dimensions, ::testing::Bool());

namespace {

// Copies the root text part of a text element into one segment. A failing ASSERT leaves just this
// helper, so the calling test runs on.
void setText(EditElementHandle& element, std::uint32_t segment, const EditElementHandle& text) {
  ASSERT_FALSE(failed(ITextEdit::ReplaceTextPart(element, {segment}, *ITextQuery::GetTextPart(text, {}))));
}

}  // namespace

TEST_P(V8Dimensions, EveryKindBecomesItsHostDimension) {
  struct Case {
    std::vector<std::uint8_t> kinds;
    std::vector<KyGePoint2d> points;
    bool measuresAngle;
    const char* name;
    const wchar_t* shown;
  };
  // Lengths run along x: 3.5 - 1 = 2.5, not the slanted distance. An angle has its vertex in the
  // first point, so arms (2, 0) and (-1, 1) enclose 135 degrees, and a quarter arc of radius 2 is
  // 3.14 long. From (1, 1) to (4, 5) is 5, or 10 as a diameter; kind 14 has that centre in its
  // third point.
  for (const Case& c : {
           Case{{1, 2, 3, 4, 15}, {{1, 1}, {3.5, 2}}, false, "KyDbRotatedDimension", L"2.5"},
           Case{{5, 6, 7, 8, 9, 10, 50, 51}, {{1, 1}, {3, 1}, {0, 2}}, true, "KyDb3PointAngularDimension", L"135%%d"},
           Case{{5, 6}, {{1, 1}, {3, 1}, {1, 3}}, false, "KyDbArcDimension", L"3.14"},
           Case{{11, 17}, {{1, 1}, {4, 5}, {7, 9}}, false, "KyDbRadialDimension", L"5"},
           Case{{12, 18}, {{1, 1}, {4, 5}, {7, 9}}, false, "KyDbDiametricDimension", L"10"},
           Case{{13}, {{1, 1}, {4, 5}, {9, 0}}, false, "KyDbRotatedDimension", L"%%c10"},
           Case{{14}, {{0, 0}, {4, 5}, {1, 1}}, false, "KyDbRotatedDimension", L"%%c5"},
       }) {
    for (std::uint8_t kind : c.kinds) {
      // Kinds 5 and 6 stand in two rows: property 1025 decides whether they arrive as an angle or
      // as an arc length.
      design.add(element(kind, c.points, [&](DimensionStyle& style) { style.SetBooleanProp(c.measuresAngle, 1025); }));
    }
    const auto made = arrive();
    ASSERT_EQ(made.size(), c.kinds.size()) << c.name;
    for (const KyDbEntity* entity : made) {
      ASSERT_STREQ(entity->isA()->name(), c.name);
      EXPECT_EQ(shown(*KyDbDimension::cast(entity)), c.shown) << c.name;
      EXPECT_TRUE(isNear(KyDbDimension::cast(entity)->normal(), normal())) << c.name;
      EXPECT_NEAR(KyDbDimension::cast(entity)->elevation(), at(0, 0).toVector().dotProduct(normal()), 1e-9) << c.name;
    }
  }
}

// Four points give three lengths. Four points of an angle, the first being its vertex, give two
// angles, so the last length is at index 2 and the last angle at index 4.
TEST_P(V8Dimensions, ChainsAndStacksMakeOneDimensionForEachSegment) {
  for (bool isStacked : {false, true}) {
    const auto stack = [&](std::uint8_t kind) {
      return [=](DimensionStyle& style) {
        style.SetTemplateFlagProp(isStacked, kind, 316);
        style.SetTemplateFlagProp(4, kind, 712);  // a dot where two meet
        // Each further segment of a stack lies this much farther out: the third length is at -1 -
        // 2 * 0.5 = -2 instead of -1, the second angle at radius 3.5 instead of 3.
        style.SetDoubleProp(kMetre / 2, 317);
        style.SetBooleanProp(true, 1025);
      };
    };
    EditElementHandle lengths = element(1, {{0, 0}, {2, 0}, {5, 0}, {9, 0}}, stack(1));
    IDimensionEdit::SetHeight(lengths, -kMetre);
    IDimensionEdit::SetWitnessVisibility(lengths, 2, false);
    design.add(lengths);
    design.add(element(5, {{0, 0}, {2, 0}, {2, 2}, {-2, 2}}, stack(5)));
    const auto made = arrive();
    ASSERT_EQ(made.size(), 5u);
    const auto& last = *KyDbRotatedDimension::cast(made[2]);
    // A stack measures from the first point, 9 - 0, a chain from the previous one, 9 - 5. Likewise
    // the arms at 0, 45 and 135 degrees give 135 or 90 below.
    EXPECT_EQ(shown(last), isStacked ? L"9" : L"4");
    EXPECT_TRUE(isNear(last.dimensionLinePoint(), at(0, isStacked ? -2 : -1)));
    EXPECT_TRUE(isNear(last.secondExtensionPoint(), at(9, 0)));
    EXPECT_EQ(last.dimse1(), !isStacked);
    EXPECT_EQ(nameOf(last.dimblk1()), isStacked ? L"_OPEN30" : L"_SMALL");
    const auto& angle = *KyDb3PointAngularDimension::cast(made[4]);
    EXPECT_EQ(shown(angle), isStacked ? L"135%%d" : L"90%%d");
    EXPECT_NEAR(angle.arcPoint().distanceTo(at(0, 0)), isStacked ? 3.5 : 3.0, 1e-9);
  }
}

TEST_P(V8Dimensions, ClockwiseAnglesTakeTheOtherSide) {
  EditElementHandle angle = element(5, {{0, 0}, {2, 0}, {0, 2}}, [](auto& style) { style.SetBooleanProp(true, 1025); });
  IDimensionEdit::SetAngularDimensionClockWiseSweep(angle, true);
  EXPECT_EQ(shown(onlyOf<KyDbDimension>(arrive(angle))), L"270%%d");
}

TEST_P(V8Dimensions, OrdinatesMeasureAcrossTheirLeadersAndSpreadThem) {
  EditElementHandle ordinates =
      element(16, {{1, 1}, {0, 3}, {0, 3.1}}, [](DimensionStyle& style) { style.SetTemplateFlagProp(1, 16, 316); });
  // This drops the ordinate of the base point, so three points leave two dimensions; further down,
  // two points with nothing hidden also give two.
  IDimensionEdit::SetWitnessVisibility(ordinates, 0, false);
  for (int segment : {0, 1}) IDimensionEdit::SetTextOffset(ordinates, segment, {4 * kMetre, 0});
  const auto made = arrive(ordinates);
  ASSERT_EQ(made.size(), 2u);
  EXPECT_EQ(shown(*KyDbDimension::cast(made[0])), L"2");
  EXPECT_EQ(shown(*KyDbDimension::cast(made[1])), L"2.1");
  // At y = 3.1 it would crowd the ordinate at 3, so it moves to 3 + 1.5 * 0.25 = 3.375. The 4 is
  // the text offset.
  EXPECT_TRUE(isNear(KyDbOrdinateDimension::cast(made[1])->leaderEnd(), at(4, 3.375)));  // 1.5 text heights on

  const auto startAt5 = [](auto& style) { style.SetBooleanProp(true, 1056), style.SetDoubleProp(5 * kMetre, 1057); };
  const auto counted = arrive(element(16, {{1, 1}, {0, 3}}, startAt5));
  ASSERT_EQ(counted.size(), 2u);
  EXPECT_EQ(shown(*KyDbDimension::cast(counted[0])), L"5");
  EXPECT_EQ(shown(*KyDbDimension::cast(counted[1])), L"7");
}

TEST_P(V8Dimensions, TheStyleTellsHowTheValueIsWritten) {
  // The third and fourth members give the units in a metre, 10000 / 3048 feet or 10000 / 254
  // inches, so the measured 3.048 m are 10 feet or 120 inches.
  const UnitDefinition metre{1, 2, 1, 1, L"m"}, millimetre{1, 2, 1000, 1, L"mm"};
  const UnitDefinition foot{1, 1, 10000, 3048, L"'"}, inch{1, 1, 10000, 254, L"\""};
  // 901 holds the lower and 909 the upper deviation: as limits they read 3.048 + 0.5 = 3.55 over
  // 3.048 - 1 = 2.05.
  const auto tolerance = [](DimensionStyle& style, double lower) {
    style.SetBooleanProp(true, 903);
    style.SetDoubleProp(1, 906);
    style.SetDoubleProp(lower * kMetre, 901);
    style.SetDoubleProp(0.5 * kMetre, 909);
  };
  struct Case {
    StyleChange change;
    const wchar_t* shown;
  };
  // Two decimals turn 3.048 into 3.05. A factor of 2 in property 304 reaches the second unit too:
  // 6.096 is written 6.1, and 2 * 120 inches give 240.
  for (const Case& c : {
           Case{[](auto& s) { s.SetBooleanProp(true, 1039), s.SetBooleanProp(true, 806); }, L"3,05"},
           Case{[](auto& s) { s.SetDoubleProp(10, 304); }, L"30.48"},
           Case{[&](auto& s) { s.SetUnitsProp(metre, millimetre, 1048), s.SetIntegerProp(2, 1066); }, L"3048"},
           Case{[&](auto& s) { s.SetUnitsProp(foot, inch, 1048); }, L"10"},
           Case{[&](auto& s) { s.SetUnitsProp(foot, inch, 1048), s.SetIntegerProp(6, 1066); }, L"10'-0\""},
           Case{[](auto& s) { s.SetTemplateFlagProp(1, 1, 610), s.SetCharProp('m', 607); }, L"%%c3.05m"},
           Case{[](auto& s) { s.SetCharProp('~', 612), s.SetIntegerProp(1, 614), s.SetCharProp('x', 617); }, L"~3.05"},
           Case{
               [&](auto& s) { s.SetBooleanProp(true, 821), s.SetUnitsProp(inch, inch, 1053), s.SetDoubleProp(2, 304); },
               L"6.1\\P [240]"},
           Case{[&](auto& s) { tolerance(s, 0.5); }, L"3.05\u00B10.5"},
           Case{[&](auto& s) { tolerance(s, 0.5), s.SetUnitsProp(millimetre, millimetre, 1048); }, L"3048\u00B1500"},
           Case{[&](auto& s) { tolerance(s, 0.5), s.SetBooleanProp(true, 904); }, L"3.05{\\A1;\\S+0.5^-0.5;}"},
           Case{[&](auto& s) { tolerance(s, 1), s.SetBooleanProp(true, 902); }, L"{\\A1;\\S3.55^2.05;}"},
           Case{[&](auto& s) { s.SetUnitsProp(millimetre, metre, 1048), s.SetIntegerProp(1, 1066); }, L"3048mm"},
           Case{[&](auto& s) { s.SetUnitsProp(metre, millimetre, 1048), s.SetIntegerProp(3, 1066); }, L"3048mm"},
       }) {
    EXPECT_EQ(shown(onlyOf<KyDbDimension>(arrive(element(1, {{0, 0}, {3.048, 0}}, c.change)))), c.shown);
  }
}

TEST_P(V8Dimensions, TheToleranceOfAnAngleIsNoLength) {
  EditElementHandle angle = element(5, {{0, 0}, {2, 0}, {0, 2}}, [](DimensionStyle& style) {
    for (DimStyleProp flag : {1025, 903}) style.SetBooleanProp(true, flag);
    style.SetDoubleProp(1, 906);
    for (DimStyleProp side : {901, 909}) style.SetDoubleProp(2 * kMetre, side);
  });
  EXPECT_EQ(shown(onlyOf<KyDbDimension>(arrive(angle))), L"90%%d\u00B12%%d");
  // Degrees must not follow the unit of the drawing: a tolerance converted like a length would
  // read 2000 in millimetres.
  Drawing inMillimetres;
  ASSERT_EQ(importInSubUnits(path(L"design.dgn"), inMillimetres.database), Status::Ok);
  const auto made = entitiesOf(inMillimetres.database.modelSpaceId());
  EXPECT_EQ(shown(onlyOf<KyDbDimension>(made)), L"90%%d\u00B12%%d");
}

TEST_P(V8Dimensions, ASegmentKeepsItsOwnText) {
  EditElementHandle lengths = element(1, {{0, 0}, {2, 0}, {5, 0}});
  // The star stands for the measured value, 5 - 2 = 3. Segment 0 has no text of its own and shows
  // its plain value.
  setText(lengths, 1, design.text(L"about * m\\Xbelow", {}, 2500));
  const auto made = arrive(lengths);
  ASSERT_EQ(made.size(), 2u);
  EXPECT_EQ(shown(*KyDbDimension::cast(made[0])), L"2");
  EXPECT_EQ(shown(*KyDbDimension::cast(made[1])), L"about 3 m\\Pbelow");
}

TEST_P(V8Dimensions, ACellStandsForItsTerminator) {
  design.addDefinition(L"Tick", {design.line({0, 0, 0}, {100, 100, 0})});
  const auto& length = onlyOf<KyDbDimension>(arrive(element(1, {{0, 0}, {2, 0}}, [](DimensionStyle& style) {
    style.SetTemplateFlagProp(3, 1, 713);
    style.SetIntegerProp(2, 724);
    style.SetStringProp(L"TICK", 721);
    style.SetDoubleProp(1, 735);
  })));
  // The arrowhead block holds a reference to the cell, which was found although TICK and Tick
  // differ in case.
  const auto* cell = KyDbBlockReference::cast(entitiesOf(length.dimblk1()).at(0));
  ASSERT_TRUE(cell);
  EXPECT_EQ(nameOf(cell->block()), L"Tick");
  EXPECT_EQ(nameOf(length.dimblk2()), L"_OPEN30");
}

TEST_P(V8Dimensions, CentreMarksAreLines) {
  const auto mark = [&](double size) {
    return arrive(element(19, {{1, 1}, {3, 1}}, [=](DimensionStyle& style) { style.SetDoubleProp(size, 302); }));
  };
  EXPECT_EQ(mark(kMetre / 2).size(), 2u);
  // A negative size adds four lines to the two of the cross. The one at index 2 runs from 1 + 0.5
  // = 1.5 to the given point of the circle at x = 3.
  const auto lines = mark(-kMetre / 2);
  ASSERT_EQ(lines.size(), 6u);
  EXPECT_TRUE(isNear(KyDbLine::cast(lines[2])->startPoint(), at(1.5, 1)));
  EXPECT_TRUE(isNear(KyDbLine::cast(lines[2])->endPoint(), at(3, 1)));
}

TEST_P(V8Dimensions, LabelLinesTellLengthAndDirection) {
  if (isTilted()) {  // the direction is that seen from above
    const auto& text = onlyOf<KyDbMText>(arrive(element(52, {{0, 0}, {3, 4}})));
    EXPECT_TRUE(text.contentsText().startsWith(L"5\n"));
    EXPECT_TRUE(isNear(text.normal(), normal()));
    return;
  }
  // The line (3, -4) is 5 long and points 53.1301 degrees below x, hence 306.8699. Format 7 shows
  // nothing, yet its empty text still arrives as an entity.
  for (const auto& [format, contents] :
       {std::pair{0, L"5\n306.8699%%d"}, {5, L" \n5"}, {8, L"5\t306.8699%%d\n "}, {7, L""}}) {
    EditElementHandle label = element(52, {{0, 0}, {3, -4}}, [&](auto& style) { style.SetIntegerProp(format, 1077); });
    IDimensionEdit::SetTextOffset(label, 0, {2.5 * kMetre, 0});
    const auto& text = onlyOf<KyDbMText>(arrive(label));
    EXPECT_EQ(text.contentsText(), contents);
    EXPECT_TRUE(isNear(text.location(), {1.5, -2, 0}));
  }
}

TEST_P(V8Dimensions, NotesAreLeadersWithTheirText) {
  for (double side : {1.0, -1.0}) {
    EditElementHandle note = element(53, {{0, 0}, {side, 1}, {3 * side, 1}}, [](DimensionStyle& style) {
      style.SetIntegerProp(2, 736);
      style.SetDoubleProp(1, 811);
    });
    setText(note, 0, design.text(L"2*4 stud", {}, 2500));
    const auto made = arrive(note);
    ASSERT_EQ(made.size(), 2u);
    const auto& text = *KyDbMText::cast(made[1]);
    EXPECT_EQ(KyDbLeader::cast(made[0])->annotation(), text.objectId());
    EXPECT_EQ(nameOf(KyDbLeader::cast(made[0])->dimldrblk()), L"_OBLIQUE");
    EXPECT_EQ(letters(text.contentsText()), L"2*4 stud");
    EXPECT_TRUE(isNear(text.direction(), at(1, 0) - at(0, 0)));
    // The location is the left edge of the text on both sides, so on the left its width comes off
    // as well: -3 - 0.25 - width.
    EXPECT_TRUE(isNear(text.location(), at(side > 0 ? 3.25 : -3.25 - text.actualWidth(), 1.125)));
  }
  const auto& curved =
      onlyOf<KyDbLeader>(arrive(element(53, {{0, 0}, {2, 2}}, [](auto& style) { style.SetBooleanProp(true, 405); })));
  EXPECT_TRUE(curved.isSpline());
  EXPECT_EQ(curved.numVertices(), 4);
  EXPECT_TRUE(isNear(curved.lastVertex(), at(2, 2)));
}

// The first five lack a second point, the third point of a radius, a kind with a host dimension,
// or a usable number. The measurable one is added last, so it arrives only if the others are
// skipped without ending the import.
TEST_P(V8Dimensions, WhatCannotBeMeasuredIsLeftOut) {
  design.add(element(1, {{0, 0}}));
  design.add(element(11, {{0, 0}, {1, 0}}));
  design.add(element(30, {{0, 0}, {1, 0}}));
  design.add(element(1, {{0, 0}, {1, 0}}, [](auto& style) { style.SetDoubleProp(0, 809); }));
  design.add(element(1, {{0, 0}, {1, 0}}, [](auto& style) { style.SetDoubleProp(std::nan(""), 202); }));
  design.add(element(1, {{0, 0}, {7, 0}}));
  EXPECT_EQ(shown(onlyOf<KyDbDimension>(arrive())), L"7");
}

TEST_P(V8Dimensions, ADimensionInItsOwnProxyCellEnds) {
  EditElementHandle inner = element(1, {{0, 0}, {1, 0}});
  EditElementHandle outer = element(1, {{0, 0}, {7, 0}});
  const DgnElementId cell = design.addDefinition(L"Proxy", {inner});
  // The cell's id exists only once the definition is added. From here on inner names the very cell
  // that contains it, so following proxy cells without a stop would never end; the import must
  // settle on inner's own value, 1.
  for (EditElementHandle* one : {&inner, &outer}) IDimensionEdit::SetProxyCell(*one, cell, {}, {});
  const KyDbDimension& made = onlyOf<KyDbDimension>(arrive(outer));
  EXPECT_EQ(shown(onlyOf<KyDbDimension>(entitiesOf(made.block()))), L"1");
}

TEST_P(V8Dimensions, ADimensionOfAStyleOfTheFileShowsTheValueOfTheDesign) {
  const auto style = DimensionStyle::Create(L"Millimetres", design.file());
  ASSERT_FALSE(failed(style->Add()));
  style->SetUnitsProp({1, 2, 1, 1, L"m"}, {1, 2, 1000, 1, L"mm"}, 1048);
  style->SetIntegerProp(2, 1066);
  style->SetAccuracyProp(0x81, 1001);
  ASSERT_FALSE(failed(style->Replace()));
  design.setGlobalOrigin({5 * kMetre, 0, 0});
  const auto& made = onlyOf<KyDbLinearDimension>(
      arrive(element(1, {{0, 0}, {2.50025, 0}}, [&](DimensionStyle& own) { own = *style; })));
  EXPECT_EQ(kydbPeek<KyDbDimStyleTableRecord>(made.style())->name(), L"Millimetres");
  EXPECT_EQ(made.dimdec(), 1);
  // The measurement stays in metres and the factor converts it: 2.50025 * 1000 = 2500.25.
  EXPECT_NEAR(made.measurement() * made.dimlfac(), 2500.25, 1e-6);
  EXPECT_TRUE(isNear(made.firstExtensionPoint(), at(0, 0) - KyGeVector3d{5, 0, 0}));
}
