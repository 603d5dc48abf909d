// Host dimensions and leaders go through a V8 file and still measure.
#include "common/dimensions/dimension_geometry.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/sub_unit_import.h"
#include "tests/support/table_records.h"
#include "tests/v8/dimension/dimension_fixture.h"

namespace {

// Host dimensions and leaders are put into the drawing source; trip() writes it to a V8 file,
// reads that into the drawing back and returns the entities in the order in which they were added.
// Results are compared through value(), the text that the settings give now, shown(), the text in
// the picture, and showSame(), for the picture as it is or drawn anew. Moving back into source
// chains trips, and startOver() begins a fresh case. length() supplies the dimension that many
// tests vary: it measures 40 along x, with its line at y = 20.
KyDbRotatedDimension length() { return {0.0, {0, 0, 0}, {40, 5, 0}, {12, 20, 0}}; }

}  // namespace

TEST_P(V8Dimensions, EveryClassComesBackWithItsLinesAndItsText) {
  for (bool hasOwnPlace : {false, true}) {
    startOver();
    std::vector<KyDbObjectId> ids;
    // The parameter is a copy of its own class, so that the settings can be changed before add()
    // stores it.
    const auto put = [&](auto dimension) {
      dimension.setDimtad(hasOwnPlace);
      if (hasOwnPlace) dimension.setTextPosition({31, 27, 0});
      ids.push_back(add(dimension));
    };
    put(length());
    put(KyDbRotatedDimension(kPi / 2, {0, 0, 0}, {5, 40, 0}, {20, 3, 0}));
    put(KyDbRotatedDimension(2.5, {0, 0, 0}, {-30, 25, 0}, {10, 10, 0}));
    put(KyDbAlignedDimension({0, 0, 0}, {30, 40, 0}, {20, 0, 0}));
    // This angle and the next have the same vertex and the same two arms; the arc point alone
    // picks the side. Through (21, 21) it is 90 degrees, through (-21, -21) it is 270.
    put(KyDb3PointAngularDimension({1, 1, 0}, {1, 11, 0}, {21, 1, 0}, {21, 21, 0}));
    put(KyDb3PointAngularDimension({1, 1, 0}, {21, 1, 0}, {1, 11, 0}, {-21, -21, 0}));
    KyDbArcDimension arc({0, 0, 0}, {20, 0, 0}, {-12, 16, 0}, {0, 30, 0});
    arc.setArcSymbol(1);  // above the text, the only place that a design has for it
    put(arc);
    // From (1, 1) to (13, 17) is (12, 16), a radius of 20. The diameters below span (24, 32),
    // which is 40, once with a leader and once with a leader length of 0.
    put(KyDbRadialDimension({1, 1, 0}, {13, 17, 0}, 10));
    put(KyDbDiametricDimension({13, 17, 0}, {-11, -15, 0}, 10));
    put(KyDbDiametricDimension({13, 17, 0}, {-11, -15, 0}, 0));
    // Both axes, with leaders to either side. Measured from the origin (2, 3), the point (10, 15)
    // reads 8 in x and 12 in y. These skip put(), so their text stays at its usual place in both
    // rounds.
    for (bool usesX : {false, true}) {
      for (const KyGePoint3d& end : {KyGePoint3d{35, 40, 0}, {-25, -30, 0}}) {
        KyDbOrdinateDimension ordinate(usesX, {10, 15, 0}, end);
        ordinate.setOrigin({2, 3, 0});
        ids.push_back(add(ordinate));
      }
    }
    const auto made = trip();
    ASSERT_EQ(made.size(), ids.size());
    for (std::size_t i = 0; i < ids.size(); ++i) {
      const auto& before = *kydbPeek<KyDbDimension>(ids[i]);
      const KyDbDimension* after = KyDbDimension::cast(made[i]);
      ASSERT_TRUE(after) << i;
      EXPECT_NEAR(after->measurement(), before.measurement(), 1e-7) << i;
      // The settings must still write the same value, while the next check asks that the picture
      // has a text at all.
      EXPECT_EQ(value(*after), value(before)) << i;
      EXPECT_FALSE(shown(*after).isEmpty()) << i;
      EXPECT_TRUE(isNear(after->textPosition(), before.textPosition(), 1e-6)) << i << hasOwnPlace;
      EXPECT_TRUE(isNear(after->normal(), normal())) << i;
      // The two ways fail for different reasons: the first compares the picture that came along,
      // the second what the returned points and settings draw without it.
      for (Drawn how : {Drawn::AsItIs, Drawn::Anew}) EXPECT_TRUE(showSame(before, *after, how)) << i << hasOwnPlace;
    }
  }
}

TEST_P(V8Dimensions, ASecondTripChangesNothingMore) {
  KyDbRotatedDimension dimension = length();
  dimension.setTextOverride(L"about <>");
  dimension.setTextPosition({50, 30, 0});
  dimension.setDimscale(2);
  const KyDbObjectId id = add(dimension);
  ASSERT_EQ(Drawing::write<KyDbDimension>(id)->setDimblk(L"_OBLIQUE"), Status::Ok);
  const KyDbDimension& first = onlyOf<KyDbDimension>(trip());
  // The drawing changes its owner but stays alive, so the reference first remains valid while the
  // next trip fills a new back.
  source = std::move(back);
  const KyDbDimension& second = *KyDbDimension::cast(trip().at(0));
  EXPECT_EQ(second.textOverride(), first.textOverride());
  EXPECT_EQ(shown(second), L"about 40.00");
  EXPECT_EQ(nameOf(second.dimblk1()), L"_OBLIQUE");
  EXPECT_TRUE(isNear(second.textPosition(), at(50, 30), 1e-6));
  EXPECT_TRUE(showSame(first, second, Drawn::Anew));
}

// Their settings return a little different, so that the value is written wider or narrower than in the picture.
TEST_P(V8Dimensions, AMovedTextDoesNotWanderFromTripToTrip) {
  const auto put = [&](const std::function<void(KyDbDimension&)>& change) {
    // The text sits far from a line of 24 units. If its place were worked out from the width of
    // the value, a value of another width would shift it a little on each trip.
    KyDbRotatedDimension dimension(0.0, {0, 0, 0}, {24, 5, 0}, {12, 20, 0});
    dimension.setTextPosition({160, 30, 0});
    change(dimension);
    add(dimension);
  };
  put([](auto& d) { d.setDimlunit(4), d.setDimzin(0); });
  put([](auto& d) { d.setDimzin(8), d.setDimtol(true), d.setDimtp(0.2), d.setDimtm(0.2), d.setDimtzin(0); });
  std::vector<KyGePoint3d> places;
  for (int round = 1; round <= 3; ++round) {
    const auto made = trip();
    ASSERT_EQ(made.size(), 2u);
    for (std::size_t i = 0; i < made.size(); ++i) {
      const auto& dimension = *KyDbDimension::cast(made[i]);
      // Proves that the case is a real one: the value written now differs from the text in the
      // picture.
      EXPECT_NE(value(dimension), shown(dimension)) << i;
      // The places after the first trip are the measure for the later ones. A small shift in each
      // trip would add up and show by the third.
      if (round == 1) places.push_back(dimension.textPosition());
      EXPECT_TRUE(isNear(dimension.textPosition(), places[i], 1e-6)) << i << ", trip " << round;
    }
    source = std::move(back);
  }
}

TEST_P(V8Dimensions, ClassesThatADesignLacksComeBackAsTheirKin) {
  // The lines y = 0 and y = x meet at (0, 0), which becomes the vertex. The arc point (-10, 20)
  // lies between the directions 45 and 180 degrees, so the angle is 135 degrees, or 0.75 pi.
  add(KyDb2LineAngularDimension({5, 0, 0}, {15, 0, 0}, {5, 5, 0}, {15, 15, 0}, {-10, 20, 0}));
  add(KyDbRadialDimensionLarge({0, 0, 0}, {60, 80, 0}, {40, 50, 0}, {50, 65, 0}));
  const auto made = trip();
  ASSERT_EQ(made.size(), 2u);
  EXPECT_NEAR(KyDb3PointAngularDimension::cast(made[0])->measurement(), 0.75 * kPi, 1e-7);
  EXPECT_TRUE(isNear(KyDb3PointAngularDimension::cast(made[0])->center(), at(0, 0), 1e-7));
  EXPECT_NEAR(KyDbRadialDimension::cast(made[1])->measurement(), 100, 1e-7);
}

// Their extension lines begin where the measured lines end, and each keeps its own settings.
TEST_P(V8Dimensions, AnglesBetweenLinesAreDrawnAnewAsTheyWere) {
  // The lines cross at the origin and reach beyond it on both sides, so the arc point decides
  // which end of each line an extension line starts from.
  const DimLineEnds level{{-3, 0, 0}, {8, 0, 0}}, upright{{0, 5, 0}, {0, -4, 0}};
  std::vector<KyDbObjectId> ids;
  for (const KyGePoint3d& arcPoint : {KyGePoint3d{20, 20, 0}, {-20, 20, 0}, {-20, -20, 0}}) {
    // Either line comes first once, because the order of the lines decides which of them is the
    // first end.
    for (const auto& [first, second] : {std::pair{level, upright}, {upright, level}}) {
      ids.push_back(add(KyDb2LineAngularDimension(first.start, first.end, second.start, second.end, arcPoint)));
      const auto angle = Drawing::write<KyDbDimension>(ids.back());
      // Extension line and arrowhead are changed at one end only, so that swapped ends show up in
      // the comparison.
      angle->setDimse1(true), angle->setDimexo(1), angle->setDimsah(true);
      ASSERT_EQ(angle->setDimblk2(L"_OBLIQUE"), Status::Ok);
    }
  }
  const auto made = trip();
  ASSERT_EQ(made.size(), ids.size());
  for (std::size_t i = 0; i < ids.size(); ++i) {
    EXPECT_TRUE(showSame(*kydbPeek<KyDbDimension>(ids[i]), *KyDbDimension::cast(made[i]), Drawn::Anew)) << i;
  }
}

TEST_P(V8Dimensions, SettingsOfOneDimensionSurvive) {
  using D = KyDbRotatedDimension;
  // The index in a failure message is the row in this list. Rows combine settings that share the
  // written text: limits of 0.1 and 0.2 turn 40.00 into 40.10 over 39.80, and a dimlfac of 2
  // doubles the main value to 80.00, from which the alternate value must stay distinct. Others
  // move the text, slant the extension lines or change sizes, where the picture has to agree as
  // well.
  const std::vector<std::function<void(D&)>> changes{
      [](D& d) { d.setTextOverride(L"about <> in all"); },
      [](D& d) {
        d.setTextOverride(L"wide"), d.setTextPosition({50, 30, 0});
      },
      [](D& d) { d.setTextOverride(L"<>\\Xbelow"); },
      [](D& d) { d.setDimpost(L"~<>m"); },
      [](D& d) { d.setDimpost(L"%%c<>R"); },
      [](D& d) { d.setDimpost(L"L = <> mm"); },
      [](D& d) { d.setDimpost(L"<>m"), d.setTextOverride(L"(<>)"); },
      [](D& d) { d.setDimtol(true), d.setDimtp(0.5), d.setDimtm(0.5), d.setDimtzin(0); },
      [](D& d) { d.setDimtol(true), d.setDimtp(0.1), d.setDimtm(0), d.setDimtfac(0.5); },
      [](D& d) { d.setDimlim(true), d.setDimtp(0.1), d.setDimtm(0.2); },
      [](D& d) { d.setDimalt(true), d.setDimlfac(2), d.setDimpost(L"<>m\\X"), d.setDimapost(L"[]i"); },
      [](D& d) { d.setDimtad(1), d.setDimgap(-1); },
      [](D& d) { d.setDimtad(2); },
      [](D& d) { d.setDimgap(-1); },
      [](D& d) { d.setDimjust(1), d.setDimse1(true); },
      [](D& d) { d.setDimjust(2), d.setDimse2(true); },
      [](D& d) { d.setDimjust(3); },
      [](D& d) { d.setDimjust(4); },
      [](D& d) { d.setDimscale(2), d.setDimtxt(1.5), d.setDimasz(1), d.setDimexe(3); },
      [](D& d) { d.setDimfxlenOn(true), d.setDimfxlen(4), d.setArrowFlip1(true), d.setArrowFlip2(true); },
      [](D& d) { d.setOblique(1.0); },
      [](D& d) {
        d.setOblique(2.0), d.setDimensionLinePoint({12, -20, 0}), d.setTextOverride(L"<> at a slant");
      },
      [](D& d) { d.setColor(KyCmColor::fromIndex(3)), d.setDimclrd(KyCmColor::fromIndex(1)); },
      [](D& d) {
        d.setDimtmove(1), d.setTextPosition({50, 30, 0});
      },
      [](D& d) { d.setDimtmove(2); },
      [](D& d) { d.setDimdec(3), d.setDimtdec(3), d.setDimtol(true), d.setDimtp(0.1), d.setDimtm(0.1); },
      [](D& d) { d.setDimalt(true), d.setDimpost(L"<>mm\\X"), d.setDimapost(L"[]in"); },
      [](D& d) { d.setDimalt(true), d.setDimpost(L"L = <>\\X"), d.setDimaltu(4), d.setDimaltf(1); },
      [](D& d) { d.setDimalt(true), d.setTextOverride(L"<> or []"); },
  };
  std::vector<KyDbObjectId> ids;
  for (const auto& change : changes) {
    D dimension = length();
    change(dimension);
    ids.push_back(add(dimension));
  }
  const auto made = trip();
  ASSERT_EQ(made.size(), ids.size());
  for (std::size_t i = 0; i < ids.size(); ++i) {
    const auto& before = *kydbPeek<KyDbDimension>(ids[i]);
    const auto& after = *KyDbDimension::cast(made[i]);
    EXPECT_EQ(value(after), value(before)) << i;
    EXPECT_EQ(after.dimtad(), before.dimtad()) << i;
    EXPECT_EQ(after.dimtmove(), before.dimtmove()) << i;
    // Only the product sets the height on the sheet, so the two factors may come back as another
    // pair: 1.5 * 2 is 3, just as 3 * 1 is.
    EXPECT_NEAR(after.dimtxt() * after.dimscale(), before.dimtxt() * before.dimscale(), 1e-9) << i;
    EXPECT_TRUE(isNear(after.textPosition(), before.textPosition(), 1e-6)) << i;
    for (Drawn how : {Drawn::AsItIs, Drawn::Anew}) EXPECT_TRUE(showSame(before, after, how)) << i;
  }
}

TEST_P(V8Dimensions, ATextOfItsOwnLooksTheSameOnEveryTrip) {
  // Heights with an x are relative to the height around them, the 3 without it is absolute. Both
  // have to survive a dimscale of 1.5 without being scaled twice.
  for (const wchar_t* text : {L"<>{\\H0.7x;\\S+0.1^-0.2;}", L"<> {\\H0.5x;m}", L"{\\H0.5x;<>}", L"{\\H2x;A} <>",
                              L"<>\\X{\\H0.5x;below}", L"{\\H3;<>}", L"."}) {
    startOver();
    KyDbRotatedDimension dimension = length();
    dimension.setTextOverride(text);
    dimension.setDimscale(1.5);
    const KyDbObjectId id = add(dimension);
    std::unique_ptr<Drawing> original;
    for (int round = 1; round <= 2; ++round) {
      const auto& after = onlyOf<KyDbDimension>(trip());
      EXPECT_TRUE(showSame(*kydbPeek<KyDbDimension>(id), after, Drawn::Anew)) << KyString(text).toUtf8() << round;
      // id belongs to the first drawing, which must outlive the moves for the comparison in round
      // 2. Later sources are simply replaced.
      if (!original) original = std::move(source);
      source = std::move(back);
    }
  }
}

TEST_P(V8Dimensions, ArrowheadsStayAtTheirEnds) {
  const KyDbObjectId flag = source->addBlock(L"Flag");
  add(KyDbLine({0, 0, 0}, {-1, 0.5, 0}), flag);
  const std::vector<std::pair<const wchar_t*, const wchar_t*>> ends{
      {L"", L""}, {L"_OBLIQUE", L"_OBLIQUE"}, {L"_NONE", L"_DOTSMALL"}, {L"", L"ORIGIN"}, {L"Flag", L""}};
  for (const auto& [first, second] : ends) {
    const auto dimension = Drawing::write<KyDbDimension>(add(length()));
    // Without dimsah a single arrowhead serves both ends, and dimblk1 and dimblk2 would have no
    // effect.
    dimension->setDimsah(true);
    ASSERT_EQ(dimension->setDimblk1(first), Status::Ok);
    ASSERT_EQ(dimension->setDimblk2(second), Status::Ok);
  }
  const auto made = trip();
  ASSERT_EQ(made.size(), ends.size());
  for (std::size_t i = 0; i < ends.size(); ++i) {
    const auto& after = *KyDbRotatedDimension::cast(made[i]);
    // The names below are compared end by end, which makes sense only while the first end is still
    // the first.
    ASSERT_TRUE(isNear(after.firstExtensionPoint(), at(0, 0)));
    EXPECT_EQ(nameOf(after.dimblk1()), ends[i].first);
    EXPECT_EQ(nameOf(after.dimblk2()), ends[i].second);
  }
  const auto shape = entitiesOf(KyDbDimension::cast(made.back())->dimblk1());  // not fitted, and without another tail
  EXPECT_TRUE(isNear(onlyOf<KyDbLine>(shape).endPoint(), {-1, 0.5, 0}));
}

TEST_P(V8Dimensions, ArrowheadsOfAnAngleStayOnTheirArms) {
  const KyGePoint3d right{20, 0, 0}, up{0, 20, 0};
  for (const auto& [first, second] : {std::pair{right, up}, {up, right}}) {
    startOver();
    {
      // The inner block lets the write access end before trip() exports the drawing.
      const auto angle = Drawing::write<KyDbDimension>(add(KyDb3PointAngularDimension({}, first, second, {20, 20, 0})));
      angle->setDimsah(true);
      ASSERT_EQ(angle->setDimblk1(L"_OBLIQUE"), Status::Ok);
      ASSERT_EQ(angle->setDimblk2(L"_DOTSMALL"), Status::Ok);
    }
    const auto& after = onlyOf<KyDb3PointAngularDimension>(trip());
    // An angle may return with its arms exchanged. What matters is that the oblique stroke is
    // still on the arm where it was set, so the names are read according to the arm that is now
    // first.
    const bool isSameWay = static_cast<bool>(isNear(after.firstExtensionPoint(), at(first.x, first.y), 1e-6));
    EXPECT_EQ(nameOf(isSameWay ? after.dimblk1() : after.dimblk2()), L"_OBLIQUE") << first.x;
    EXPECT_EQ(nameOf(isSameWay ? after.dimblk2() : after.dimblk1()), L"_DOTSMALL") << first.x;
  }
}

TEST_P(V8Dimensions, WhatTheHostDrewIsShownAgain) {
  const KyDbObjectId id = add(length());
  const KyDbObjectId block = kydbPeek<KyDbDimension>(id)->block();
  // No dimension draws this circle by itself. If it comes back, the picture was taken from the
  // file and not made from the settings.
  source->add(std::make_unique<KyDbCircle>(at(7, 8), normal(), 1.0), block);
  const auto parts = entitiesOf(onlyOf<KyDbDimension>(trip()).block());
  ASSERT_FALSE(parts.empty());
  ASSERT_TRUE(KyDbCircle::cast(parts.back()));
  EXPECT_TRUE(isNear(KyDbCircle::cast(parts.back())->center(), at(7, 8), 1e-7));
}

TEST_P(V8Dimensions, WhatAnotherProgramChangedIsDrawnAnew) {
  using Change = std::function<void(EditElementHandle)>;
  struct Case {
    const char* name;
    Change change;
    bool isDrawnAnew;
  };
  // Moving the whole element leaves its picture valid, so the circle put into it survives. A new
  // height or another text makes the picture outdated; it is drawn anew and the circle is gone.
  for (const auto& [name, change, isDrawnAnew] : {
           Case{"moved",
                [&](auto one) {
                  moveBy(KyGeMatrix3d::translation({12345.6, -7 * kMetre, 0}), one);
                },
                false},
           Case{"farther from its line", [](auto one) { (void)IDimensionEdit::SetHeight(one, 3 * kMetre); }, true},
           Case{"another text",
                [&](auto one) {
                  const auto block = ITextQuery::GetTextPart(design.text(L"about *", {}, 2500), {});
                  ASSERT_FALSE(failed(ITextEdit::ReplaceTextPart(one, {}, *block)));
                },
                true},
       }) {
    startOver();
    const KyDbObjectId id = add(length());
    source->add(std::make_unique<KyDbCircle>(at(7, 8), normal(), 1.0), kydbPeek<KyDbDimension>(id)->block());
    trip();
    // The trip is made for its file only. That file is opened as a design and changed there, as by
    // a program that knows nothing of the host's picture.
    design = V8Design::open(target());
    const ElementHandle written = design.elements().at(0);
    change(EditElementHandle(ElementRefPtr(written.GetDescriptor()), written.GetDgnModelP()));
    const auto& made = onlyOf<KyDbDimension>(arrive());
    const auto parts = entitiesOf(made.block());
    EXPECT_EQ(std::ranges::none_of(parts, [](auto* part) { return KyDbCircle::cast(part) != nullptr; }), isDrawnAnew)
        << name;
    // After a redraw the text in the picture has to match the value, so a leftover of the old text
    // would fail here.
    if (isDrawnAnew) {
      EXPECT_EQ(shown(made), value(made)) << name;
    }
  }
}

TEST_P(V8Dimensions, APlanThatAnotherProgramTurnedShowsItsDimensionsTurned) {
  std::vector<KyDbObjectId> ids{add(length()),
                                add(KyDbAlignedDimension({0, 0, 0}, {30, 40, 0}, {20, 0, 0})),
                                add(KyDb3PointAngularDimension({1, 1, 0}, {21, 1, 0}, {1, 11, 0}, {21, 21, 0})),
                                add(KyDbRadialDimension({1, 1, 0}, {13, 17, 0}, 10)),
                                add(KyDbDiametricDimension({13, 17, 0}, {-11, -15, 0}, 10)),
                                add(KyDbOrdinateDimension(true, {10, 15, 0}, {35, 40, 0}))};
  trip();
  design = V8Design::open(target());
  const KyGePoint3d origin = design.model()->GetModelInfo().globalOrigin;
  const auto turn = KyGeMatrix3d::rotation(kPi / 2, KyGeVector3d::kUnitZ);
  // The turn is about zero of the design, which is not zero of the drawing when the model has a
  // global origin.
  for (const ElementHandle& element : design.elements()) moveBy(turn, element);
  const auto made = arrive();
  ASSERT_EQ(made.size(), ids.size());
  // Read from right to left: drawing to design coordinates, the turn, and back. With an origin 5 m
  // along x, (0, 0) becomes (5, 0), turns to (0, 5) and ends at (-5, 5).
  const auto inDrawing = KyGeMatrix3d::translation(origin.toVector() / -kMetre) * turn *
                         KyGeMatrix3d::translation(origin.toVector() / kMetre);
  for (std::size_t i = 0; i < ids.size(); ++i) {
    const auto wanted = kydbPeek<KyDbDimension>(ids[i])->copy();
    ASSERT_EQ(KyDbEntity::cast(wanted.get())->transformBy(inDrawing), Status::Ok);
    EXPECT_TRUE(showSame(*KyDbDimension::cast(wanted.get()), *KyDbDimension::cast(made[i]), Drawn::AsItIs)) << i;
  }
}

TEST_P(V8Dimensions, LeadersKeepPointsArrowheadAndText) {
  const KyDbObjectId flag = source->addBlock(L"Flag");
  add(KyDbLine({0, 0, 0}, {-1, 0.5, 0}), flag);
  KyDbLeader zigzag;
  // No three neighbouring points lie on one line, so none can be dropped without changing the
  // shape. The last one, i = 299, is at (299, 1).
  for (int i = 0; i < 300; ++i) zigzag.appendVertex({1.0 * i, 1.0 * (i % 2), 0});
  zigzag.setDimldrblk(flag);
  zigzag.setDimscale(2);
  add(zigzag);
  KyDbLeader pointing;
  for (const KyGePoint3d& vertex : {KyGePoint3d{0, 0, 0}, {10, 10, 0}, {20, 10, 0}}) pointing.appendVertex(vertex);
  const KyDbObjectId leader = add(pointing);
  KyDbMText text;
  text.setContents(L"there");
  text.setLocation({21, 11, 0});
  const KyDbObjectId annotation = add(text);
  ASSERT_EQ(Drawing::write<KyDbLeader>(leader)->attachAnnotation(annotation), Status::Ok);

  const auto made = trip();
  ASSERT_EQ(made.size(), 3u);
  const auto& first = *KyDbLeader::cast(made[0]);
  EXPECT_EQ(first.numVertices(), 300);
  EXPECT_TRUE(isNear(first.lastVertex(), at(299, 1), 1e-7));
  EXPECT_TRUE(isNear(first.normal(), normal()));
  EXPECT_EQ(nameOf(first.dimldrblk()), L"Flag");
  // The arrow size of 2.5 times the dimscale of 2 gives 5, whichever way the two factors return.
  EXPECT_NEAR(first.dimasz() * first.dimscale(), 5.0, 1e-9);
  const auto& second = *KyDbLeader::cast(made[1]);
  // A null id means the default arrowhead, which must not turn into a named block.
  EXPECT_TRUE(second.dimldrblk().isNull());
  EXPECT_EQ(second.dimtad(), 0);
  EXPECT_EQ(second.annotation(), made[2]->objectId());
}

// The leader ends at (20, 30) and its text begins just beyond. With an arrow 2.5 long the hook
// takes up the stretch from 17.5 to 20, so the last vertex returns at 20 - 2.5 = 17.5, at the same
// height.
TEST_P(V8Dimensions, ALeaderWithAHookEndsWhereItsHookBegins) {
  KyDbLeader steep;
  for (const KyGePoint3d& vertex : {KyGePoint3d{0, 0, 0}, {20, 30, 0}}) steep.appendVertex(vertex);
  const KyDbObjectId leader = add(steep);
  KyDbMText text;
  text.setContents(L"there");
  text.setLocation({20.625, 30.5, 0});
  ASSERT_EQ(Drawing::write<KyDbLeader>(leader)->attachAnnotation(add(text)), Status::Ok);
  const auto made = trip();
  ASSERT_EQ(made.size(), 2u);
  const auto& after = *KyDbLeader::cast(made[0]);
  EXPECT_TRUE(isNear(after.vertexAt(0), at(0, 0), 1e-7));
  EXPECT_TRUE(isNear(after.lastVertex(), at(17.5, 30), 1e-6));  // an arrow's length before the text
  EXPECT_EQ(after.annotation(), made[1]->objectId());
}

TEST_P(V8Dimensions, WhatABlockWithABasePointMeasuresStaysTogether) {
  // Built with at(), so in the tilted run the base point lies off the xy plane of the block's
  // contents. Those go in through source->add(), which leaves their coordinates as they are,
  // unlike the fixture's add().
  const KyGeVector3d base = at(7, 3) - at(0, 0);
  const KyDbObjectId block = source->addBlock(L"Detail");
  ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setOrigin(KyGePoint3d() + base), Status::Ok);
  const KyDbObjectId dimension = source->add(std::make_unique<KyDbRotatedDimension>(length()), block);
  KyDbLeader steep;
  for (const KyGePoint3d& vertex : {KyGePoint3d{0, 0, 0}, {20, 30, 0}}) steep.appendVertex(vertex);
  KyDbMText text;
  text.setContents(L"there");
  text.setLocation({20.625, 30.5, 0});
  const KyDbObjectId leader = source->add(std::make_unique<KyDbLeader>(steep), block);
  const KyDbObjectId annotation = source->add(std::make_unique<KyDbMText>(text), block);
  ASSERT_EQ(Drawing::write<KyDbLeader>(leader)->attachAnnotation(annotation), Status::Ok);
  // The block has to be placed in the model, since the test finds the returned block through this
  // reference.
  source->add(std::make_unique<KyDbBlockReference>(KyGePoint3d{100, 0, 0}, block));

  const auto made = entitiesOf(onlyOf<KyDbBlockReference>(trip()).block());
  ASSERT_EQ(made.size(), 3u);
  const auto& after = *KyDbDimension::cast(made[0]);
  EXPECT_EQ(value(after), L"40.00");
  // The contents come back shifted by -base, picture and measured points alike, so the same offset
  // is allowed for in both ways of drawing.
  for (Drawn how : {Drawn::AsItIs, Drawn::Anew}) {
    EXPECT_TRUE(showSame(*kydbPeek<KyDbDimension>(dimension), after, how, -base));
  }
  EXPECT_TRUE(isNear(KyDbLeader::cast(made[1])->lastVertex(), KyGePoint3d{17.5, 30, 0} - base, 1e-6));
  EXPECT_EQ(KyDbLeader::cast(made[1])->annotation(), made[2]->objectId());
}

TEST_P(V8Dimensions, AStarOfTheTextIsNotTakenForTheValue) {
  // In the text of a design a star stands for the measured value. A star of the host's text that
  // comes before the value, or in a text without one, therefore returns as the similar sign
  // U+2217; after the value it stays a plain star.
  for (const auto& [text, comesBackAs] :
       {std::pair{L"2*M8 <>", L"2\u2217M8 40.00"}, {L"see note*", L"see note\u2217"}, {L"<> * 2", L"40.00 * 2"}}) {
    startOver();
    KyDbRotatedDimension dimension = length();
    dimension.setTextOverride(text);
    add(dimension);
    EXPECT_EQ(value(onlyOf<KyDbDimension>(trip())), comesBackAs);
  }
}

TEST_P(V8Dimensions, FractionsInATextStayFractions) {
  // The first two have an empty lower or upper part, which must not be lost, nor may the dividing
  // sign change to another one.
  for (const wchar_t* stack : {L"\\S2^;", L"\\S^2;", L"\\S+0.1^-0.2;", L"\\S1/2;"}) {
    startOver();
    KyDbRotatedDimension dimension = length();
    dimension.setTextOverride(KyString(L"<> m") + stack);
    add(dimension);
    EXPECT_TRUE(value(onlyOf<KyDbDimension>(trip())).endsWith(KyString(L" m") + stack)) << KyString(stack).toUtf8();
  }
}

TEST_P(V8Dimensions, ALeaderWithoutAnArrowGetsNoneOnAnyTrip) {
  KyDbLeader leader;
  for (const KyGePoint3d& vertex : {KyGePoint3d{0, 0, 0}, {10, 10, 0}}) leader.appendVertex(vertex);
  ASSERT_EQ(Drawing::write<KyDbLeader>(add(leader))->setDimldrblk(L"_NONE"), Status::Ok);
  // The second round starts from the result of the first, so an arrowhead that crept in would be
  // found there.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(nameOf(onlyOf<KyDbLeader>(trip()).dimldrblk()), L"_NONE");
    source = std::move(back);
  }
}

TEST_P(V8Dimensions, ALeaderKeepsTheHostsArrowheadInADrawingOfOtherUnits) {
  KyDbLeader leader;
  for (const KyGePoint3d& vertex : {KyGePoint3d{0, 0, 0}, {10, 10, 0}}) leader.appendVertex(vertex);
  ASSERT_EQ(Drawing::write<KyDbLeader>(add(leader))->setDimldrblk(L"_SMALL"), Status::Ok);
  trip();
  Drawing inMillimetres;
  // The file is read a second time, in smaller units. The arrowhead has to stay the host's own
  // block by name instead of becoming a converted copy.
  ASSERT_EQ(importInSubUnits(target(), inMillimetres.database), Status::Ok);
  const auto made = entitiesOf(inMillimetres.database.modelSpaceId());
  EXPECT_EQ(nameOf(onlyOf<KyDbLeader>(made).dimldrblk()), L"_SMALL");
}

// Feet and inches go into a design in metres, and stay such a drawing.
TEST_P(V8Dimensions, AllPartsKeepTheirSizeWhenTheDrawingChangesItsUnit) {
  (void)source->database.setLunits(4);
  std::vector<KyDbObjectId> ids;
  forEachArrowheadName([&](const wchar_t* name) {
    ids.push_back(add(length()));
    // A failing ASSERT leaves only this lambda, and the loop over the names goes on.
    ASSERT_EQ(Drawing::write<KyDbDimension>(ids.back())->setDimblk(name), Status::Ok);
  });
  ids.push_back(add(length()));
  Drawing::write<KyDbDimension>(ids.back())->setDimfxlenOn(true);
  const auto made = trip();
  ASSERT_EQ(made.size(), ids.size());
  for (std::size_t i = 0; i < ids.size(); ++i) {
    // Both are copied because drawAnew() replaces the picture, and the entities in the drawings
    // should keep theirs.
    const std::unique_ptr<KyDbObject> before = kydbPeek<KyDbDimension>(ids[i])->copy(), after = made[i]->copy();
    for (Drawn how : {Drawn::AsItIs, Drawn::Anew}) {
      KyDbExtents was, is;
      for (const auto& [dimension, box] : {std::pair{before.get(), &was}, {after.get(), &is}}) {
        if (how == Drawn::Anew) KyDbDimension::cast(dimension)->drawAnew();
        ASSERT_EQ(KyDbDimension::cast(dimension)->getGeomExtents(*box), Status::Ok);
      }
      // The source counts in inches and the result in metres: 40 inches become 40 * 0.0254 =
      // 1.016. Comparing whole boxes also catches an arrowhead or extension line that kept its old
      // size.
      was.transformBy(KyGeMatrix3d::scaling(0.0254));
      EXPECT_TRUE(isNear(is, was, 1e-4)) << i << (how == Drawn::Anew);
    }
  }
}

TEST_P(V8Dimensions, AFurtherArrowheadOfTheHostKeepsNameAndSizeInAnotherUnit) {
  (void)source->database.setLunits(4);
  const KyDbObjectId tick = source->addBlock(L"_ArchTick");
  source->add(std::make_unique<KyDbLine>(KyGePoint3d{-0.5, -0.5, 0}, KyGePoint3d{0.5, 0.5, 0}), tick);
  add(length());
  Drawing::write<KyDbDimension>(add(length()))->setDimblk(tick);
  for (int round = 1; round <= 2; ++round) {
    const KyDbObjectId block = KyDbDimension::cast(trip().at(1))->dimblk1();
    EXPECT_EQ(nameOf(block), L"_ArchTick");
    KyDbExtents box;
    ASSERT_EQ(entitiesOf(block).at(0)->getGeomExtents(box), Status::Ok);
    // An arrowhead block is drawn for size 1 and scaled by the dimension. Converting its contents
    // too would shrink 0.5 to 0.5 * 0.0254 = 0.0127, and once more in round 2.
    EXPECT_TRUE(isNear(box, {{-0.5, -0.5, 0}, {0.5, 0.5, 0}}, 1e-4)) << round;
    source = std::move(back);
  }
}

TEST_P(V8Dimensions, PartsByBlockStaySoBesideOthers) {
  const WithLineStyleTranslator translator;
  using D = KyDbRotatedDimension;
  const KyCmColor red = KyCmColor::fromIndex(1);
  const KyDbObjectId dashes = addLinetype(*source, L"Long", {3, -1}), block = source->addBlock(L"Wall");
  std::vector<KyDbObjectId> ids;
  // Each row gives some parts a colour, weight or linetype of their own, while the dimension as a
  // whole is set to ByBlock. The remaining parts must still take their look from the block
  // reference.
  for (const std::function<void(D&)>& change : std::initializer_list<std::function<void(D&)>>{
           [&](D& d) { d.setDimclrd(red); }, [&](D& d) { d.setDimclre(red); }, [&](D& d) { d.setDimclrt(red); },
           [&](D& d) { d.setDimclrd(red), d.setDimclre(red); }, [&](D& d) { d.setDimlwd(30); },
           [&](D& d) { d.setDimltype(dashes); }}) {
    D dimension = length();
    (void)dimension.setColorIndex(0), (void)dimension.setLineWeight(lineweight::kByBlock);
    (void)dimension.setLinetype(source->database.byBlockLinetypeId());
    change(dimension);
    ids.push_back(add(dimension, block));
  }
  source->add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
  const auto made = entitiesOf(onlyOf<KyDbBlockReference>(trip()).block());
  ASSERT_EQ(made.size(), ids.size());
  for (std::size_t i = 0; i < ids.size(); ++i)
    EXPECT_TRUE(showSame(*kydbPeek<KyDbDimension>(ids[i]), *KyDbDimension::cast(made[i]), Drawn::Anew)) << i;
}

TEST_P(V8Dimensions, ADimensionShowsItsOwnFormatWhateverItsStyleAndTheDrawingCount) {
  using D = KyDbRotatedDimension;
  // The first row changes nothing and serves as the check that a plain dimension gains no settings
  // of its own.
  const std::vector<std::function<void(D&)>> changes{
      [](D&) {},
      [](D& d) { d.setDimdec(4), d.setDimdsep(L','); },
      [](D& d) { d.setDimdec(0); },
      [](D& d) { d.setDimzin(8); },
      [](D& d) { d.setDimlunit(4), d.setDimzin(3); },
      [](D& d) { d.setDimlunit(3), d.setDimtol(true), d.setDimtp(0.5), d.setDimtm(0.5), d.setDimtzin(1); },
      [](D& d) { d.setDimalt(true), d.setDimaltd(0), d.setDimpost(L"<>\\X"); },
  };
  for (std::int16_t lunits : {2, 4}) {
    startOver();
    (void)source->database.setLunits(lunits);
    std::vector<KyDbObjectId> ids;
    for (const auto& change : changes) {
      D dimension = length();
      change(dimension);
      ids.push_back(add(dimension));
    }
    // The arms stand at 0 and 53.13 degrees, and the value is written in radians with three
    // decimals, 0.927. The unit of angles is independent of that of lengths.
    KyDb3PointAngularDimension angle({0, 0, 0}, {20, 0, 0}, {12, 16, 0}, {30, 10, 0});
    angle.setDimaunit(3), angle.setDimadec(3);
    ids.push_back(add(angle));
    const auto made = trip();
    ASSERT_EQ(made.size(), ids.size());
    for (std::size_t i = 0; i < ids.size(); ++i) {
      EXPECT_EQ(value(*KyDbDimension::cast(made[i])), value(*kydbPeek<KyDbDimension>(ids[i]))) << lunits << ", " << i;
    }
    EXPECT_FALSE(KyDbDimension::cast(made[0])->isSet(D::Setting::dimdec));  // it still follows its style
  }
}

TEST_P(V8Dimensions, LengthsInADesignInFeetAreWrittenAsBefore) {
  const auto inFeet = [](ModelInfo& info) {
    info.masterUnit = info.storageUnit = {1, 1, 10000, 3048, L"ft"};
    info.subUnit = {1, 1, 10000, 254, L"in"};
  };
  // The formats count the drawing unit as an inch: 40.25 is 3 * 12 + 4.25, hence 3'-4.25". The
  // foot as master unit of the design must not make it 40'-3".
  for (const auto& [format, shown] : {std::pair{2, L"40.25"}, {3, L"3'-4.25\""}, {5, L"40\\S1/4;"}}) {
    // The format is set once in the style and once in the dimension, since either may be the one
    // that decides.
    for (bool isOfStyle : {false, true}) {
      startOver();
      (void)source->database.setInsunits(2);
      KyDbRotatedDimension dimension(0.0, {0, 0, 0}, {40.25, 5, 0}, {12, 20, 0});
      dimension.setStyle(source->database.dimstyle());
      (isOfStyle ? static_cast<KyDbDimSettings&>(*Drawing::write<KyDbDimStyleTableRecord>(source->database.dimstyle()))
                 : dimension)
          .setDimlunit(format);
      const KyDbObjectId id = add(dimension);
      ASSERT_EQ(value(*kydbPeek<KyDbDimension>(id)), shown);
      const auto& after = onlyOf<KyDbDimension>(trip(inFeet));
      EXPECT_EQ(value(after), shown) << isOfStyle;
    }
  }
}

TEST_P(V8Dimensions, WhatAStyleChangesItChangesInReturnedDimensionsToo) {
  using Settings = KyDbDimSettings;
  using Change = std::function<void(Settings&)>;
  const KyCmColor red = KyCmColor::fromIndex(1), green = KyCmColor::fromIndex(3), blue = KyCmColor::fromIndex(5);
  // What the style holds before the trip. The returned dimensions have to refer to it for these
  // settings instead of storing them as their own.
  const std::vector<Change> styles{
      [](Settings&) {},
      [](Settings& s) { s.setDimsah(true), (void)s.setDimblk1(L"_OBLIQUE"), (void)s.setDimblk2(L"_DOTSMALL"); },
      [&](Settings& s) { s.setDimscale(2.5), s.setDimtxt(1.8), s.setDimpost(L"~<>m"), s.setDimclrd(red); },
      [](Settings& s) { s.setDimtad(1); },
  };
  // These are applied one after another without a reset, so a failure at c may also stem from a
  // change before it.
  const std::vector<Change> changes{
      [](Settings& s) { (void)s.setDimblk(L"_SMALL"); },
      [](Settings& s) { s.setDimclrd(KyCmColor::fromIndex(0)), s.setDimlwe(35); },
      [](Settings& s) { s.setDimtxt(4.7), s.setDimasz(1.3), s.setDimexo(2.1), s.setDimexe(3.1), s.setDimgap(1.9); },
      [](Settings& s) { s.setDimscale(0.7), s.setDimlfac(7), s.setDimdec(1), s.setDimadec(1), s.setDimdsep(L','); },
      [](Settings& s) { s.setDimsah(true), (void)s.setDimblk1(L"_NONE"), (void)s.setDimblk2(L"ORIGIN"); },
      [](Settings& s) { s.setDimsah(false), (void)s.setDimblk(L"_SMALL"); },
      [&](Settings& s) { s.setDimclrd(blue), s.setDimclre(red), s.setDimclrt(blue), s.setDimlwd(50); },
      [](Settings& s) { s.setDimpost(L"[<>]"), s.setDimtad(1), s.setDimse1(true), s.setDimjust(1); },
      [](Settings& s) { s.setDimalt(true), s.setDimapost(L"[]k"); },
  };
  // With dimsah off, dimblk counts for both ends and the pair is ignored, so the effective names
  // are compared and not the stored ones.
  const auto headsOf = [](const KyDbDimension& d) {
    return std::pair(nameOf(d.dimsah() ? d.dimblk1() : d.dimblk()).toUtf8(),
                     nameOf(d.dimsah() ? d.dimblk2() : d.dimblk()).toUtf8());
  };
  for (std::size_t k = 0; k < styles.size(); ++k) {
    startOver();
    const KyDbObjectId style = addRecord<KyDbDimStyleTableRecord>(*source, SymbolTable::DimStyle, L"Plan")->objectId();
    styles[k](*Drawing::write<KyDbDimStyleTableRecord>(style));
    std::vector<KyDbObjectId> ids;
    const auto put = [&](auto entity) { entity.setStyle(style), ids.push_back(add(entity)); };
    put(length());
    // Settings of the dimension itself, which have to win over whatever the style changes later.
    const std::vector<std::function<void(KyDbDimension&)>> owns{
        [](auto& d) { d.setTextOverride(L"about <>"); },
        [](auto& d) { (void)d.setColorIndex(0); },
        [&](auto& d) { d.setDimclrd(green); },
        [](auto& d) { d.setDimsah(true), (void)d.setDimblk1(L"_OPEN30"), (void)d.setDimblk2(L"_OPEN30"); },
    };
    for (const auto& own : owns) put(length()), own(*Drawing::write<KyDbDimension>(ids.back()));
    put(KyDbAlignedDimension({0, 0, 0}, {30, 40, 0}, {20, 0, 0}));
    put(KyDb3PointAngularDimension({1, 1, 0}, {21, 1, 0}, {1, 11, 0}, {21, 21, 0}));
    put(KyDbRadialDimension({1, 1, 0}, {13, 17, 0}, 10));
    put(KyDbDiametricDimension({13, 17, 0}, {-11, -15, 0}, 10));
    put(KyDbOrdinateDimension(true, {10, 15, 0}, {35, 40, 0}));
    KyDbLeader leader;
    for (const KyGePoint3d& vertex : {KyGePoint3d{0, 0, 0}, {10, 10, 0}}) leader.appendVertex(vertex);
    put(leader);

    const auto made = trip();
    ASSERT_EQ(made.size(), ids.size());
    const KyDbLeader &pointing = *kydbPeek<KyDbLeader>(ids.back()), &returned = *KyDbLeader::cast(made.back());
    for (std::size_t c = 0; c < changes.size(); ++c) {
      // Both drawings get the same change, each through its own style id. One style is changed on
      // the returned side, so a dimension that came back with another style, or with a copied
      // setting, would lag behind its original.
      for (KyDbObjectId id : {style, returned.style()}) changes[c](*Drawing::write<KyDbDimStyleTableRecord>(id));
      // The last id is the leader, which is no dimension and is compared separately below.
      for (std::size_t i = 0; i + 1 < ids.size(); ++i) {
        const auto &before = *kydbPeek<KyDbDimension>(ids[i]), &after = *KyDbDimension::cast(made[i]);
        EXPECT_TRUE(showSame(before, after, Drawn::Anew)) << k << c << i;
        EXPECT_EQ(value(after), value(before)) << k << c << i;
        EXPECT_EQ(after.textOverride(), before.textOverride()) << k << c << i;
        EXPECT_EQ(headsOf(after), headsOf(before)) << k << c << i;
      }
      EXPECT_NEAR(returned.dimasz() * returned.dimscale(), pointing.dimasz() * pointing.dimscale(), 1e-9) << k << c;
      EXPECT_EQ(returned.dimclrd(), pointing.dimclrd()) << k << c;
    }
  }
}

TEST_P(V8Dimensions, ADimensionThatItsStyleColorsStaysByLayer) {
  const KyCmColor red = KyCmColor::fromIndex(1), green = KyCmColor::fromIndex(3);
  using Change = std::function<void(KyDbDimSettings&)>;
  // The more parts the style colours, the easier it is to take its colour for that of the whole
  // dimension. The entity itself must still be ByLayer.
  for (const Change& colors : std::initializer_list<Change>{
           [&](auto& s) { s.setDimclrd(red); },
           [&](auto& s) { s.setDimclrd(red), s.setDimclre(red); },
           [&](auto& s) { s.setDimclrd(red), s.setDimclrt(green); },
           [&](auto& s) { s.setDimclrd(red), s.setDimclre(red), s.setDimclrt(green); },
       }) {
    startOver();
    const KyDbObjectId style = addRecord<KyDbDimStyleTableRecord>(*source, SymbolTable::DimStyle, L"Plan")->objectId();
    colors(*Drawing::write<KyDbDimStyleTableRecord>(style));
    KyDbRotatedDimension dimension = length();
    dimension.setStyle(style);
    add(dimension);
    const auto& made = onlyOf<KyDbDimension>(trip());
    EXPECT_TRUE(made.color().isByLayer());
    EXPECT_TRUE(showSame(*KyDbDimension::cast(entitiesOf(source->database.modelSpaceId())[0]), made, Drawn::Anew));
  }
}

TEST_P(V8Dimensions, TheFontOfOneDimensionStaysBesideThatOfItsStyle) {
  const auto addText = [&](const wchar_t* font) {
    const auto text = addRecord<KyDbTextStyleTableRecord>(*source, SymbolTable::TextStyle, font);
    text->setFont(font, false, false, 0, 0, 0);
    return text->objectId();
  };
  const KyDbObjectId ofStyle = addText(L"Arial"), own = addText(L"Courier New");
  const auto style = addRecord<KyDbDimStyleTableRecord>(*source, SymbolTable::DimStyle, L"Plan")->objectId();
  Drawing::write<KyDbDimStyleTableRecord>(style)->setDimtxsty(ofStyle);
  for (bool hasOwn : {false, true}) {
    KyDbRotatedDimension dimension = length();
    dimension.setStyle(style);
    if (hasOwn) dimension.setDimtxsty(own);
    add(dimension);
  }
  const auto made = trip();
  ASSERT_EQ(made.size(), 2u);
  EXPECT_EQ(kydbPeek<KyDbTextStyleTableRecord>(KyDbDimension::cast(made[0])->dimtxsty())->name(), L"Arial");
  KyString typeface;
  bool bold, italic;
  int unused;
  // The own font may arrive in a text style of another name, so the typeface is compared here,
  // while that of the dimension style is known by name.
  const auto* text = kydbPeek<KyDbTextStyleTableRecord>(KyDbDimension::cast(made[1])->dimtxsty());
  ASSERT_EQ(text->font(typeface, bold, italic, unused, unused, unused), Status::Ok);
  EXPECT_EQ(typeface, L"Courier New");
}

TEST_P(V8Dimensions, TheFilledArrowStaysUnderAStyleWithBlocks) {
  ASSERT_EQ(Drawing::write<KyDbDimStyleTableRecord>(source->database.dimstyle())->setDimblk(L"_OBLIQUE"), Status::Ok);
  KyDbRotatedDimension dimension = length();
  // A null id set here is a setting of its own, the default arrowhead, and differs from no setting
  // at all, which would let the _OBLIQUE of the style through.
  dimension.setDimblk(KyDbObjectId());
  add(dimension);
  EXPECT_EQ(nameOf(onlyOf<KyDbDimension>(trip()).dimblk1()), L"");
}

TEST_P(V8Dimensions, DimensionsSeenFromBehindStillMeasure) {
  std::vector<KyDbObjectId> ids;
  // Each dimension is turned so that its normal points down, which reverses the sense of its
  // angles. The angle through (-21, -21) covers 270 degrees; taking the sense from above would
  // give the 90 on the other side.
  const auto put = [&](auto dimension) {
    (void)dimension.transformBy(KyGeMatrix3d::planeToWorld(-KyGeVector3d::kUnitZ));
    ids.push_back(add(dimension));
  };
  put(length());
  put(KyDbRotatedDimension(2.5, {0, 0, 0}, {-30, 25, 0}, {10, 10, 0}));
  put(KyDb3PointAngularDimension({1, 1, 0}, {21, 1, 0}, {1, 11, 0}, {-21, -21, 0}));
  put(KyDbArcDimension({0, 0, 0}, {20, 0, 0}, {-12, 16, 0}, {0, 30, 0}));
  put(KyDb2LineAngularDimension({5, 0, 0}, {15, 0, 0}, {5, 5, 0}, {15, 15, 0}, {-10, 20, 0}));
  put(KyDbOrdinateDimension(true, {10, 15, 0}, {35, 40, 0}));
  const auto made = trip();
  ASSERT_EQ(made.size(), ids.size());
  for (std::size_t i = 0; i < ids.size(); ++i) {
    EXPECT_NEAR(KyDbDimension::cast(made[i])->measurement(), kydbPeek<KyDbDimension>(ids[i])->measurement(), 1e-7) << i;
  }
}
