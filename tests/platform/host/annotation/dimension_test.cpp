/*
 * Checks dimensions, leaders and tolerance frames by what they measure, write and draw. Tests of
 * pure geometry or text use free-standing objects and look at measurement(), formatMeasurement()
 * or the parts from explode(). Tests of blocks, arrows by name, associations and attached text add
 * the object to a Drawing and reach it by id, because those need a database. There an object is
 * opened for writing, changed and closed again before its results are read, so the write handles
 * live for one statement or one inner scope.
 */
#include "platform/host/annotation/db_dimension.h"

#include <gtest/gtest.h>

#include "data/drawing.h"
#include "platform/host/annotation/db_dim_assoc.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"

namespace {

const KyGeVector3d kZ{0.0, 0.0, 1.0};

// The second point lies 3 higher than the first, but the dimension measures along angle 0 and so
// gives 10, not the slanted distance. Its dimension line runs at y = 20.
std::unique_ptr<KyDbRotatedDimension> tenLong() {
  return std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d{}, KyGePoint3d{10.0, 3.0, 0.0},
                                                KyGePoint3d{0.0, 20.0, 0.0});
}

// Picks the parts of one kind and keeps their order, which callers rely on when they take front(),
// back() or an index. The pointers are borrowed: parts must outlive the result.
template <class T>
std::vector<const T*> partsOf(const std::vector<std::unique_ptr<KyDbObject>>& parts) {
  std::vector<const T*> found;
  for (const std::unique_ptr<KyDbObject>& part : parts)
    if (auto* object = T::cast(part.get())) found.push_back(object);
  return found;
}

// What a reader of the drawing finds in a dimension's block.
struct BlockContents {
  // Entities that could be opened, in the order of the block. If the block itself cannot be read,
  // this stays empty and text stays null.
  std::vector<KyDbObjectId> ids;
  const KyDbMText* text = nullptr;
  int arrows = 0;
  explicit BlockContents(KyDbObjectId block) {
    auto* record = kydbPeek<KyDbBlockTableRecord>(block);
    if (!record) return;
    for (KyDbObjectId id : record->entityIds()) {
      auto* entity = kydbPeek<KyDbEntity>(id);
      if (!entity) continue;
      ids.push_back(id);
      if (auto* found = KyDbMText::cast(entity)) text = found;
      // Arrowheads are counted as solids, so arrows drawn through a block reference do not show up
      // in this number.
      arrows += KyDbSolid::cast(entity) != nullptr;
    }
  }
};

}  // namespace

TEST(Dimension, EachKindMeasuresItsOwnWay) {
  const KyGePoint3d o{}, x{10.0, 0.0, 0.0}, y{0.0, 10.0, 0.0}, diagonal{3.0, 4.0, 0.0}, through{7.0, 7.0, 0.0};
  const KyGePoint3d behind{-7.0, -7.0, 0.0};
  auto value = [](const KyDbDimension& dimension) { return dimension.measurement(); };
  // From the origin to (3, 4) the distance is 3 along X, 4 along Y and 5 straight across.
  EXPECT_NEAR(value(KyDbRotatedDimension(0.0, o, diagonal, y)), 3.0, 1e-12);
  EXPECT_NEAR(value(KyDbRotatedDimension(0.5 * kPi, o, diagonal, y)), 4.0, 1e-12);
  EXPECT_NEAR(value(KyDbAlignedDimension(o, diagonal, y)), 5.0, 1e-12);
  // The last point chooses the side of the angle: (7, 7) lies between the two arms and gives a
  // quarter turn, (-7, -7) lies outside and gives the other three quarters. Swapping the arms
  // changes nothing.
  EXPECT_NEAR(value(KyDb3PointAngularDimension(o, x, y, through)), 0.5 * kPi, 1e-12);
  EXPECT_NEAR(value(KyDb3PointAngularDimension(o, x, y, behind)), 1.5 * kPi, 1e-12);
  EXPECT_NEAR(value(KyDb3PointAngularDimension(o, y, x, through)), 0.5 * kPi, 1e-12);
  // An arc dimension measures length, not angle: radius 10 times half of pi is 5 pi.
  EXPECT_NEAR(value(KyDbArcDimension(o, x, y, through)), 5.0 * kPi, 1e-12);
  // The lines meet at the origin at 45 degrees. The point (9, 2) lies within that sector; (0, 9)
  // in the next case lies in the neighbouring one, which gives 180 - 45 = 135 degrees.
  EXPECT_NEAR(value(KyDb2LineAngularDimension(o, x, {1.0, 1.0, 0.0}, {2.0, 2.0, 0.0}, {9.0, 2.0, 0.0})), 0.25 * kPi,
              1e-9);
  EXPECT_NEAR(value(KyDb2LineAngularDimension(o, x, {1.0, 1.0, 0.0}, {2.0, 2.0, 0.0}, {0.0, 9.0, 0.0})), 0.75 * kPi,
              1e-9);
  // Parallel lines have no vertex to measure from, and the result is then exactly 0.
  EXPECT_EQ(value(KyDb2LineAngularDimension(o, x, {0.0, 1.0, 0.0}, {1.0, 1.0, 0.0}, y)), 0.0);  // parallel
  EXPECT_NEAR(value(KyDbRadialDimension(o, diagonal, 0.0)), 5.0, 1e-12);
  // The two points are the ends of the diameter, so the same input as for the radius gives 5 here
  // too, not 10.
  EXPECT_NEAR(value(KyDbDiametricDimension(o, diagonal, 0.0)), 5.0, 1e-12);
  // The two further points shape the jogged leader and have no part in the radius.
  EXPECT_NEAR(value(KyDbRadialDimensionLarge(o, diagonal, {1.0, 1.0, 0.0}, {2.0, 2.0, 0.0})), 5.0, 1e-12);
  KyDbOrdinateDimension ordinate(false, diagonal, x);
  ordinate.setOrigin({0.0, 1.0, 0.0});
  EXPECT_NEAR(value(ordinate), 3.0, 1e-12);
}

TEST(Dimension, ATransformationTakesTheMeasureAlong) {
  // Turned, mirrored and tilted dimensions measure the same; scaled ones in proportion.
  const KyGeMatrix3d moves[] = {KyGeMatrix3d::rotation(0.8, kZ, {1.0, 2.0, 0.0}),
                                KyGeMatrix3d::rotation(1.3, {1.0, 0.4, 0.0}),
                                KyGeMatrix3d::mirroring(KyGePlane({}, {1.0, 3.0, 0.0})),
                                KyGeMatrix3d::rotation(0.5, kZ) * KyGeMatrix3d::scaling(2.0)};
  // The matrices are a turn about a point off the origin, a tilt out of the XY plane, a mirroring,
  // and a turn that also doubles the size.
  for (const KyGeMatrix3d& matrix : moves) {
    KyDbRotatedDimension rotated(0.3, {}, {10.0, 3.0, 0.0}, {0.0, 20.0, 0.0});
    // The arc point lies behind the vertex, so the angle is 270 degrees. If mirroring lost track
    // of the side, the result would drop to 90.
    KyDb3PointAngularDimension angular({}, {10.0, 0.0, 0.0}, {0.0, 10.0, 0.0}, {-7.0, -7.0, 0.0});
    KyDbOrdinateDimension ordinate(true, {3.0, 4.0, 0.0}, {3.0, 9.0, 0.0});
    double length = rotated.measurement(), angle = angular.measurement(), along = ordinate.measurement();
    ASSERT_EQ(rotated.transformBy(matrix), Status::Ok);
    ASSERT_EQ(angular.transformBy(matrix), Status::Ok);
    ASSERT_EQ(ordinate.transformBy(matrix), Status::Ok);
    // Lengths grow with the scale factor, so they double for the last matrix; the angle below must
    // not take the factor at all.
    EXPECT_NEAR(rotated.measurement(), length * matrix.scale(), 1e-9);
    EXPECT_NEAR(angular.measurement(), angle, 1e-9);
    EXPECT_NEAR(ordinate.measurement(), along * matrix.scale(), 1e-9);
  }
}

TEST(Dimension, WritesItsValueByTheSettings) {
  struct Case {
    double value;
    // Changes the settings of a fresh dimension before it is formatted; an empty function leaves
    // the defaults, which write two decimals.
    std::function<void(KyDbDimension&)> set;
    // In the override "<>" stands for the measured value, an empty string means the value alone,
    // and "." suppresses the text.
    const wchar_t* override;
    const wchar_t* text;
  };
  // The rows using it scale back by 1 / kMetre and land on a tie: 40.25 rounded to halves must
  // become 40 1/2 and 31.5 rounded to whole units must become 32. Plain rounding of a value a hair
  // below the tie would give 40 and 31.
  constexpr double kMetre = 0.0254;  // of an inch: halves that come back from metres a hair too small
  // In feet and inches 41.5 splits into 3 * 12 + 5.5, and 35.999 rounds to 36 first, so that it
  // carries over to 3' instead of showing 12 inches. With fractions, setDimdec gives the power of
  // two in the denominator: 1 means halves, 2 quarters. The lower tolerance is stored as an amount
  // below the value, so 0.1 is written as -0.10 and -0.1 as +0.10; equal amounts merge into one
  // plus-minus sign. As limits, 0.2 and 0.1 around 10 become 10.20 and 9.90.
  const Case cases[] = {
      {12.5, [](KyDbDimension&) {}, L"", L"12.50"},
      {12.5, [](KyDbDimension& d) { d.setDimzin(8), d.setDimdsep(L','); }, L"about <> m", L"about 12,5 m"},
      {0.5, [](KyDbDimension& d) { d.setDimzin(12); }, L"", L".5"},
      {0.001, [](KyDbDimension&) {}, L"", L"0.00"},
      {12.5, [](KyDbDimension&) {}, L".", L""},
      {12.5, [](KyDbDimension& d) { d.setDimpost(L"%%c<> H7\\X"); }, L"<>", L"%%c12.50 H7\\P"},
      {12.5, [](KyDbDimension& d) { d.setDimpost(L" mm"); }, L"", L"12.50 mm"},
      {12.5, [](KyDbDimension& d) { d.setDimlfac(2.0), d.setDimdec(0); }, L"", L"25"},
      {12.5, [](KyDbDimension& d) { d.setDimlunit(1); }, L"", L"1.25E+01"},
      {41.5, [](KyDbDimension& d) { d.setDimlunit(3); }, L"", L"3'-5.50\""},
      {41.25, [](KyDbDimension& d) { d.setDimlunit(4), d.setDimfrac(2); }, L"", L"3'-5 1/4\""},
      {36.25, [](KyDbDimension& d) { d.setDimlunit(4), d.setDimfrac(2); }, L"", L"3'-0 1/4\""},
      {0.25, [](KyDbDimension& d) { d.setDimlunit(4), d.setDimfrac(2); }, L"", L"1/4\""},
      {35.999, [](KyDbDimension& d) { d.setDimlunit(4); }, L"", L"3'"},
      {5.75, [](KyDbDimension& d) { d.setDimlunit(5); }, L"", L"5\\S3/4;"},
      {40.25 * kMetre,
       [](KyDbDimension& d) { d.setDimlfac(1 / kMetre), d.setDimlunit(4), d.setDimdec(1), d.setDimfrac(2); }, L"",
       L"3'-4 1/2\""},
      {13.25 * kMetre,
       [](KyDbDimension& d) { d.setDimlfac(1 / kMetre), d.setDimlunit(5), d.setDimdec(1), d.setDimfrac(2); }, L"",
       L"13 1/2"},
      {31.5 * kMetre, [](KyDbDimension& d) { d.setDimlfac(1 / kMetre), d.setDimdec(0); }, L"", L"32"},
      {10.0, [](KyDbDimension& d) { d.setDimtol(true), d.setDimtp(0.1), d.setDimtm(0.1); }, L"", L"10.00\u00B10.10"},
      {10.0, [](KyDbDimension& d) { d.setDimtol(true), d.setDimtp(0.2), d.setDimtm(0.1); }, L"",
       L"10.00{\\A1;\\S+0.20^-0.10;}"},
      {10.0, [](KyDbDimension& d) { d.setDimtol(true), d.setDimtp(0.2), d.setDimtm(-0.1); }, L"",
       L"10.00{\\A1;\\S+0.20^+0.10;}"},  // a hole that is larger in any case
      {10.0, [](KyDbDimension& d) { d.setDimtol(true), d.setDimtp(-0.1), d.setDimtm(0.2); }, L"",
       L"10.00{\\A1;\\S-0.10^-0.20;}"},
      {10.0, [](KyDbDimension& d) { d.setDimlim(true), d.setDimtp(0.2), d.setDimtm(0.1); }, L"",
       L"{\\A1;\\S10.20^9.90;}"},
      {25.4, [](KyDbDimension& d) { d.setDimalt(true), d.setDimaltf(1 / 25.4), d.setDimapost(L"[] in"); }, L"",
       L"25.40 [1.00 in]"}};
  for (const Case& c : cases) {
    // The second point lies on the X axis at the wanted value, so the measurement equals it before
    // setDimlfac scales it.
    KyDbAlignedDimension dimension({}, {c.value, 0.0, 0.0}, {0.0, 5.0, 0.0});
    c.set(dimension);
    KyString text;
    ASSERT_EQ(dimension.formatMeasurement(text, c.override), Status::Ok);
    EXPECT_EQ(text.toUtf8(), KyString(c.text).toUtf8());
  }
}

TEST(Dimension, WritesAnglesAndRoundSizes) {
  // 0.53 radians are about 30.367 degrees, which is 30 degrees 22 minutes and a third of a second,
  // or about 33.74 gradians. The expected texts below are this one angle in different units.
  const KyGePoint3d o{}, x{10.0, 0.0, 0.0}, slanted{10.0 * std::cos(0.53), 10.0 * std::sin(0.53), 0.0};
  KyDb3PointAngularDimension angle(o, x, slanted, {9.0, 1.0, 0.0});
  // Each pair holds the angular unit and the precision. For degrees, minutes and seconds a
  // precision of 3 reaches the seconds, though it writes no decimals.
  const std::pair<std::pair<int, int>, const wchar_t*> cases[] = {
      {{0, 0}, L"30%%d"}, {{0, 2}, L"30.37%%d"}, {{1, 3}, L"30%%d22'0\""}, {{2, 1}, L"33.7g"}, {{3, 2}, L"0.53r"}};
  KyString text;
  for (auto [format, expected] : cases) {
    angle.setDimaunit(format.first);
    angle.setDimadec(format.second);
    (void)angle.formatMeasurement(text, L"");
    EXPECT_EQ(text.toUtf8(), KyString(expected).toUtf8());
  }
  (void)KyDbRadialDimension(o, x, 0.0).formatMeasurement(text, L"");
  // The R, like the diameter sign below, comes from the kind of dimension; no prefix was set.
  EXPECT_EQ(text, L"R10.00");
  (void)KyDbDiametricDimension(o, x, 0.0).formatMeasurement(text, L"");
  EXPECT_EQ(text, L"%%c10.00");
}

TEST(Dimension, ItsBlockHoldsWhatItShows) {
  Drawing drawing;
  KyDbObjectId id = drawing.add(tenLong());
  // Adding the dimension to the drawing is enough to have its block made; nothing here asks for
  // it.
  KyDbObjectId block = Drawing::read<KyDbRotatedDimension>(id)->block();
  ASSERT_FALSE(block.isNull());
  EXPECT_TRUE(kydbPeek<KyDbBlockTableRecord>(block)->name().startsWith(L"*D"));
  BlockContents contents(block);
  ASSERT_TRUE(contents.text);
  EXPECT_EQ(contents.text->contentsText(), L"10.00");
  // The text sits in the middle of the dimension line: halfway from 0 to 10, at height 20.
  EXPECT_TRUE(isNear(contents.text->location(), {5.0, 20.0, 0.0}));
  EXPECT_EQ(contents.arrows, 2);

  (void)Drawing::write<KyDbRotatedDimension>(id)->setSecondExtensionPoint({12.0, 0.0, 0.0});
  // The block is refilled in place and keeps its id, so whatever refers to it sees the new
  // contents.
  EXPECT_EQ(Drawing::read<KyDbRotatedDimension>(id)->block(), block);
  EXPECT_EQ(BlockContents(block).text->contentsText(), L"12.00");
}

TEST(Dimension, ItsDashesHaveItsLinetypeScale) {
  auto dimension = tenLong();
  ASSERT_EQ(dimension->setLinetypeScale(2.5), Status::Ok);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(dimension->explode(parts), Status::Ok);
  const auto lines = partsOf<KyDbLine>(parts);
  // Two extension lines and at least one piece of dimension line; the latter may be split around
  // the text.
  ASSERT_GE(lines.size(), 3u);
  for (const KyDbLine* line : lines) EXPECT_EQ(line->linetypeScale(), 2.5);
}

TEST(Dimension, ExtensionLinesOfFixedLengthReachNoFurtherDown) {
  const std::unique_ptr<KyDbRotatedDimension> dimension = tenLong();
  dimension->setDimfxlenOn(true);
  // The fixed length is multiplied by the overall scale: 0.5 * 4 = 2, so the extension lines start
  // at 20 - 2 = 18 instead of near the measured points at heights 0 and 3.
  dimension->setDimfxlen(0.5);
  dimension->setDimscale(4.0);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(dimension->explode(parts), Status::Ok);
  int extensions = 0;
  for (const KyDbLine* line : partsOf<KyDbLine>(parts)) {
    // Level lines belong to the dimension line; what remains are the extension lines.
    if (line->startPoint().y == line->endPoint().y) continue;
    EXPECT_NEAR(line->startPoint().y, 18.0, 1e-12);
    ++extensions;
  }
  EXPECT_EQ(extensions, 2);
}

TEST(Dimension, ACentreMarkCanHaveCentreLines) {
  KyDbRadialDimension radius({0.0, 0.0, 0.0}, {10.0, 0.0, 0.0}, 3.0);  // with its text outside
  const auto countLines = [&](double dimcen) {
    radius.setDimcen(dimcen);
    std::vector<std::unique_ptr<KyDbObject>> parts;
    EXPECT_EQ(radius.explode(parts), Status::Ok);
    return partsOf<KyDbLine>(parts).size();
  };
  // The radius draws lines of its own, so the mark is judged by the difference from a drawing
  // without one.
  const std::size_t without = countLines(0.0);
  EXPECT_EQ(countLines(1.0), without + 2);
  // A positive size adds the two strokes of the cross. A negative one adds four centre lines to
  // these, six in all.
  EXPECT_EQ(countLines(-1.0), without + 6);
}

TEST(Dimension, TheSignOfAnArcLengthTurnsWithItsText) {
  const KyGePoint3d ends[] = {{1.0, 10.0, 0.0}, {-1.0, 10.0, 0.0}}, above{0.0, 12.0, 0.0};
  // The directions are those for an unturned dimension, whose text reads along X: in front is then
  // to the left, above is up.
  const std::pair<int, KyGeVector3d> cases[] = {{0, {-1.0, 0.0, 0.0}}, {1, {0.0, 1.0, 0.0}}};  // in front, above
  for (const auto& [symbol, towards] : cases) {
    for (double angle : {0.0, 1.0, -1.2}) {
      KyDbArcDimension dimension({}, ends[0], ends[1], above);
      dimension.setArcSymbol(symbol);
      ASSERT_EQ(dimension.transformBy(KyGeMatrix3d::rotation(angle, kZ)), Status::Ok);
      std::vector<std::unique_ptr<KyDbObject>> parts;
      ASSERT_EQ(dimension.explode(parts), Status::Ok);
      // The sign is taken as the last arc among the parts. The reference stays valid after the
      // temporary vector is gone, because parts owns the object.
      const KyDbArc& sign = *partsOf<KyDbArc>(parts).back();
      KyGePoint3d tip;
      // The point halfway along the sign's arc stands for the place of the sign.
      ASSERT_EQ(sign.getPointAtParam(0.5 * (sign.startAngle() + sign.endAngle()), tip), Status::Ok);
      const KyGeVector3d fromText = tip - partsOf<KyDbMText>(parts).front()->location();
      // A dot product of unit vectors above 0.999 allows a deviation of about 2.5 degrees. The
      // expected direction is turned by the same angle as the dimension.
      EXPECT_GT(fromText.normal().dotProduct(KyGeVector3d(towards).rotateBy(angle, kZ)), 0.999) << symbol << angle;
    }
  }
}

TEST(Dimension, WhatOthersPutIntoItsBlockStays) {
  Drawing drawing;
  KyDbObjectId id = drawing.add(tenLong());
  KyDbObjectId block = Drawing::read<KyDbRotatedDimension>(id)->block();
  // All generated parts go first, so that the line added next is the one thing left in the block.
  for (KyDbObjectId part : BlockContents(block).ids) (void)Drawing::write<KyDbEntity>(part)->erase();
  KyDbObjectId own = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{}, KyGePoint3d{1.0, 1.0, 0.0}), block);

  (void)Drawing::write<KyDbRotatedDimension>(id)->setTextOverride(L"changed");
  // A new text would normally refill the block. Here that neither removes the foreign line nor
  // puts generated parts beside it.
  EXPECT_EQ(BlockContents(block).ids, std::vector{own});
  std::vector<std::unique_ptr<KyDbObject>> parts;
  (void)Drawing::read<KyDbRotatedDimension>(id)->explode(parts);
  // explode() hands out what the block holds, the single line, rather than parts worked out anew
  // from the dimension.
  EXPECT_EQ(parts.size(), 1u);
}

TEST(Dimension, ACopyGetsABlockOfItsOwn) {
  Drawing drawing;
  KyDbObjectId id = drawing.add(tenLong());
  std::unique_ptr<KyDbObject> copy = Drawing::read<KyDbRotatedDimension>(id)->copy();
  // copy() returns the base type, so ownership is released and wrapped again as a dimension before
  // it can be added.
  KyDbObjectId copyId = drawing.add(std::unique_ptr<KyDbDimension>(static_cast<KyDbDimension*>(copy.release())));
  // With a shared block, a change to either dimension would redraw the other one as well.
  EXPECT_NE(Drawing::read<KyDbDimension>(copyId)->block(), Drawing::read<KyDbDimension>(id)->block());
}

TEST(Dimension, AnswersTheStylesValueForWhatItNeverSet) {
  Drawing drawing;
  {
    // The inner scope closes the style before the dimension reads from it.
    KyDbOpened<KyDbDimStyleTableRecord> style(drawing.database.dimstyle(), OpenMode::Write);
    ASSERT_TRUE(style);
    style->setDimtxt(7.0);
    style->setDimasz(3.0);
  }
  KyDbAlignedDimension dimension({}, {1.0, 0.0, 0.0}, {}, nullptr, drawing.database.dimstyle());
  dimension.setDimasz(4.0);
  // Three sources in turn: the text size comes from the style, the arrow size from the dimension's
  // own value of 4, which wins over the style's 3, and the unit from the default, as neither set
  // it.
  EXPECT_EQ(dimension.dimtxt(), 7.0);
  EXPECT_EQ(dimension.dimasz(), 4.0);
  EXPECT_EQ(dimension.dimlunit(), 2);
}

TEST(Dimension, ArrowsComeByName) {
  Drawing drawing;
  KyDbObjectId id = drawing.add(tenLong());
  {
    KyDbOpened<KyDbRotatedDimension> dimension = Drawing::write<KyDbRotatedDimension>(id);
    EXPECT_EQ(dimension->setDimblk1(L"_OBLIQUE"), Status::Ok);
    EXPECT_EQ(dimension->setDimblk2(L"_NONE"), Status::Ok);
    // A failed call leaves the earlier choice in place: the second end still has "_NONE", or there
    // would be another insert below.
    EXPECT_EQ(dimension->setDimblk2(L"NO SUCH ARROW"), Status::KeyNotFound);
    // Lets the two ends have different arrows; the names set above are for one end each.
    dimension->setDimsah(true);
  }
  std::vector<std::unique_ptr<KyDbObject>> parts;
  (void)Drawing::read<KyDbRotatedDimension>(id)->explode(parts);
  auto inserts = partsOf<KyDbBlockReference>(parts);
  ASSERT_EQ(inserts.size(), 1u);  // "_NONE" draws nothing
  // The remaining arrow belongs to the first end, where the dimension line at height 20 stands
  // above the first point.
  EXPECT_TRUE(isNear(inserts[0]->position(), {0.0, 20.0, 0.0}));
  EXPECT_NE(tenLong()->setDimblk1(L"_OBLIQUE"), Status::Ok);  // no drawing to hold the block
}

TEST(Dimension, FollowsTheLineItIsTiedTo) {
  Drawing drawing;
  KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{}, KyGePoint3d{10.0, 0.0, 0.0}));
  auto made =
      std::make_unique<KyDbAlignedDimension>(KyGePoint3d{}, KyGePoint3d{10.0, 0.0, 0.0}, KyGePoint3d{0.0, 5.0, 0.0});
  KyDbObjectId dimension = drawing.add(std::move(made)), id;
  // Without an association the lookup fails with KeyNotFound, which tells this case from a real
  // error.
  EXPECT_EQ(kydbGetDimAssocId(dimension, id), Status::KeyNotFound);
  auto association = std::make_unique<KyDbDimAssoc>();
  // Point 0 of the dimension is tied to the start of the line and point 1 to its end; 10 * index
  // gives the matching coordinates, x = 0 and x = 10.
  for (auto [index, type] : {std::pair(0, SnapType::Start), std::pair(1, SnapType::End)}) {
    auto reference = std::make_unique<KyDbOsnapPointRef>(KyGePoint3d{10.0 * index, 0.0, 0.0});
    reference->setSnapType(type);
    reference->setMainPath({{line}, 0});
    ASSERT_EQ(association->setPointRef(index, reference), Status::Ok);
  }
  // Posting takes a plain pointer, so until it succeeds the unique_ptr still owns the association
  // and frees it if the test stops here.
  ASSERT_EQ(kydbPostDimAssoc(dimension, association.get(), id), Status::Ok);
  // From here on the database owns the object. It must be released and closed, not deleted by the
  // unique_ptr.
  ASSERT_EQ(association.release()->close(), Status::Ok);

  (void)Drawing::write<KyDbLine>(line)->transformBy(KyGeMatrix3d::translation({0.0, 100.0, 0.0}));
  ASSERT_EQ(kydbUpdateDimension(dimension), Status::Ok);
  // Both tied points moved up by 100, and the dimension line went along from 5 to 105, keeping its
  // distance.
  EXPECT_TRUE(isNear(Drawing::read<KyDbAlignedDimension>(dimension)->dimensionLinePoint(), {0.0, 105.0, 0.0}));

  (void)Drawing::write<KyDbLine>(line)->setEndPoint({30.0, 100.0, 0.0});
  ASSERT_EQ(kydbUpdateDimension(dimension), Status::Ok);
  EXPECT_NEAR(Drawing::read<KyDbAlignedDimension>(dimension)->measurement(), 30.0, 1e-12);
  // Stretching the line moves one tied point along the measured direction, so the length becomes
  // 30 while the dimension line stays at 105.
  EXPECT_TRUE(isNear(Drawing::read<KyDbAlignedDimension>(dimension)->dimensionLinePoint(), {0.0, 105.0, 0.0}));
}

TEST(Leader, ReachesItsTextWithAHookLine) {
  Drawing drawing;
  auto note = std::make_unique<KyDbMText>();
  note->setContents(L"note");
  note->setAttachment(TextAttachment::MiddleLeft);
  note->setLocation({10.0, 10.0, 0.0});
  KyDbObjectId text = drawing.add(std::move(note)), id = drawing.add(std::make_unique<KyDbLeader>());
  {
    KyDbOpened<KyDbLeader> leader = Drawing::write<KyDbLeader>(id);
    leader->setDimasz(1.0);
    (void)leader->appendVertex({});
    (void)leader->appendVertex({10.0, 10.0, 0.0});
    // A vertex equal to the last one is refused, as it would make a segment without length.
    EXPECT_FALSE(leader->appendVertex({10.0, 10.0, 0.0}));
    // The hook line depends on the annotation: the same vertices have none until the text is
    // attached.
    EXPECT_FALSE(leader->hasHookLine());
    ASSERT_EQ(leader->attachAnnotation(text), Status::Ok);
  }
  // Attaching also registers the leader with the text, so that the text can notify it of changes.
  EXPECT_EQ(kydbPeek<KyDbMText>(text)->reactorIds(), std::vector{id});
  KyDbOpened<KyDbLeader> leader = Drawing::read<KyDbLeader>(id);
  EXPECT_TRUE(leader->hasHookLine());
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(leader->explode(parts), Status::Ok);
  auto lines = partsOf<KyDbLine>(parts);
  ASSERT_EQ(lines.size(), 2u);
  // The hook line is as long as the arrow, 1, and ends at the text at x = 10, so it starts at x =
  // 9. The sloping segment leads to that point.
  EXPECT_TRUE(isNear(lines[1]->startPoint(), {9.0, 10.0, 0.0}));
  EXPECT_EQ(partsOf<KyDbSolid>(parts).size(), 1u);
  // Closed early so that the loop can open the same leader for writing.
  leader.close();
  for (double x : {10.0, -10.0}) {  // a level one reaches the text by itself, from either side
    (void)Drawing::write<KyDbLeader>(id)->setVertexAt(1, {x, 0.0, 0.0});
    EXPECT_FALSE(Drawing::read<KyDbLeader>(id)->hasHookLine()) << x;
  }
}

TEST(ToleranceFrame, HasABoxForEachPartAndARowForEachLine) {
  // "%%v" ends a box and a line break ends a row. The empty boxes after A are dropped, which
  // leaves three boxes in the first row and one in the second.
  KyDbFcf frame(L"{\\Fgdt;j}%%v{\\Fgdt;n}0.05%%vA%%v%%v\nB%%v", {}, kZ, {1.0, 0.0, 0.0});
  frame.setDimtxt(2.0);
  frame.setDimgap(1.0);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(frame.explode(parts), Status::Ok);
  std::string texts;
  for (const KyDbText* text : partsOf<KyDbText>(parts)) texts += "[" + text->textString().toUtf8() + "]";
  // A change of font splits the text within a box, so the second box yields both [n] and [0.05]:
  // five texts in four boxes.
  EXPECT_EQ(texts, "[j][n][0.05][A][B]");
  // A box adds three lines and its row one more to close it: 3 * 3 + 1 for the first row and 3 + 1
  // for the second, 14 in all.
  EXPECT_EQ(partsOf<KyDbLine>(parts).size(), 3u * 3u + 1u + 3u + 1u);  // boxes share their sides
  KyArray<KyGePoint3d> corners;
  (void)frame.getBoundingPoints(corners);
  // A row is as high as the text with a gap on both sides, 2 + 2 * 1 = 4. The location is the
  // middle of the first row's left side, so the frame reaches from 2 down to 2 - 2 * 4 = -6.
  EXPECT_TRUE(isNear(corners[0], {0.0, 2.0, 0.0}));
  EXPECT_TRUE(isNear(corners[3], {4.0 + 12.0 + 4.0, -6.0, 0.0}));
}

TEST(Dimension, TextsAndHalfLinesKeepTheirSide) {
  KyDbRotatedDimension length(0.0, {}, {100, 0, 0}, {0, 10, 0}, nullptr, {});
  for (const int just : {2, 4}) {  // at the second extension line, and above it
    ASSERT_EQ(length.setDimjust(just), Status::Ok);
    // The dimension is 100 long, so a text beyond 80 is near the second extension line and not
    // centred at 50.
    EXPECT_GT(length.textPosition().x, 80) << just;
  }
  // Suppresses the first half of the dimension line, so no part of it may lie left of the middle
  // at x = 50.
  ASSERT_EQ(length.setDimsd1(true), Status::Ok);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(length.explode(parts), Status::Ok);
  for (const auto& part : parts) {
    const auto* line = KyDbLine::cast(part.get());
    const bool isAlong = line && line->startPoint().y == 10 && line->endPoint().y == 10;
    // Parts that do not run along the dimension line, such as extension lines and arrows, pass
    // unchecked.
    EXPECT_TRUE(!isAlong || std::min(line->startPoint().x, line->endPoint().x) >= 50);
  }
}

TEST(Dimension, AnglesAndLeadersFollowATransformation) {
  KyDbRotatedDimension length(0.0, {}, {100, 0, 0}, {0, 10, 0}, nullptr, {});
  ASSERT_EQ(length.setOblique(1.0), Status::Ok);
  ASSERT_EQ(length.setTextRotation(0.3), Status::Ok);
  ASSERT_EQ(length.transformBy(KyGeMatrix3d::rotation(0.5, KyGeVector3d::kUnitZ)), Status::Ok);
  // The text's own rotation takes up the turn: 0.3 + 0.5.
  EXPECT_NEAR(length.textRotation(), 0.8, 1e-9);
  KyGeMatrix3d mirror;
  // Turns the identity matrix into a mirroring that flips X.
  mirror(0, 0) = -1;
  ASSERT_EQ(length.transformBy(mirror), Status::Ok);
  // The turn by 0.5 leaves the slant at 1.0, and the mirroring reverses its sign. Slants that
  // differ by pi describe the same line, so the remainder is compared.
  EXPECT_NEAR(std::remainder(length.oblique(), kPi), -1.0, 1e-9);

  KyDbRadialDimension radius({}, {2, 0, 0}, 3.0, nullptr, {});
  ASSERT_EQ(radius.transformBy(KyGeMatrix3d::scaling(2.0)), Status::Ok);
  // The leader length is a plain number, not a point, so it has to be scaled separately: 3 * 2 =
  // 6.
  EXPECT_NEAR(radius.leaderLength(), 6.0, 1e-9);
}
