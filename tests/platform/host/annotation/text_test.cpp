/*
 * Checks single-line text: how its position is worked out from the alignment point, how it takes
 * transformations, and how many characters its codes show. The position is brought up to date by
 * updateAlignment, or by closing the text in a drawing. Transformations are judged by points on
 * the drawn letters, taken before and after, because normal, rotation and mirror flags can
 * describe the same picture in more than one way.
 */
#include "platform/host/annotation/db_text.h"

#include <gtest/gtest.h>

#include "data/drawing.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"

namespace {

std::vector<KyGeMatrix3d> someMoves() {
  KyGeMatrix3d sheared;
  // Adds half of y to x, which makes upright letters lean.
  sheared(0, 1) = 0.5;
  KyGeMatrix3d unequal;
  unequal(0, 0) = 3.0;
  return {KyGeMatrix3d::translation({5.0, -3.0, 2.0}),
          KyGeMatrix3d::rotation(0.7, {0.0, 0.0, 1.0}, {1.0, 2.0, 0.0}) * KyGeMatrix3d::scaling(2.5),
          KyGeMatrix3d::rotation(1.1, {1.0, 2.0, 3.0}),
          KyGeMatrix3d::mirroring(KyGePlane({}, {1.0, 0.0, 0.0})),
          KyGeMatrix3d::mirroring(KyGePlane({}, {1.0, 2.0, 0.5})),
          KyGeMatrix3d::mirroring(KyGePlane({}, {0.0, 0.0, 1.0})),
          sheared,
          unequal * KyGeMatrix3d::rotation(0.3, {0.0, 0.0, 1.0})};
}

// The corners of a text as it is drawn, whichever way it is described.
std::vector<KyGePoint3d> letterFrame(const KyDbText& text) {
  // The rotation is measured in the plane of the text, so the direction of the baseline has to be
  // brought into the world by way of the normal.
  KyGeVector3d along = KyGeVector3d{std::cos(text.rotation()), std::sin(text.rotation()), 0.0}.transformBy(
      KyGeMatrix3d::planeToWorld(text.normal()));
  KyGeVector3d up = text.normal().crossProduct(along) * (text.isMirroredInY() ? -1.0 : 1.0);
  // This comes after up has been worked out: turning the baseline round first would also turn the
  // cross product, and the letters would stand on their heads.
  if (text.isMirroredInX()) along = -along;
  KyGeVector3d slanted = (up + along * std::tan(text.oblique())) * text.height();
  // Start, end of the baseline and top of the slanted first edge are enough to show a wrong place,
  // width, height, slant or mirror.
  return {text.position(), text.position() + along * text.actualWidth(), text.position() + slanted};
}

}  // namespace

TEST(Text, ThePositionFollowsTheAlignmentPoint) {
  using H = TextHorizontalMode;
  using V = TextVerticalMode;
  struct Case {
    H horizontal;
    V vertical;
    KyGePoint3d position;
  };
  // Four letters 2 high are 8 wide; the alignment point is (100, 50).
  const Case cases[] = {{H::Center, V::Baseline, {96.0, 50.0, 0.0}}, {H::Right, V::Baseline, {92.0, 50.0, 0.0}},
                        {H::Middle, V::Baseline, {96.0, 49.0, 0.0}}, {H::Left, V::Top, {100.0, 48.0, 0.0}},
                        {H::Left, V::Bottom, {100.0, 50.6, 0.0}},    {H::Right, V::Middle, {92.0, 49.0, 0.0}},
                        {H::Left, V::Baseline, {1.0, 2.0, 0.0}},     {H::Aligned, V::Baseline, {1.0, 2.0, 0.0}},
                        {H::Fit, V::Baseline, {1.0, 2.0, 0.0}}};
  for (const Case& c : cases) {
    // %%u switches underlining and shows nothing, so this counts as four letters.
    KyDbText text({1.0, 2.0, 0.0}, L"AB%%uCD", {}, 2.0);
    text.setAlignmentPoint({100.0, 50.0, 0.0});
    text.setHorizontalMode(c.horizontal);
    text.setVerticalMode(c.vertical);
    ASSERT_EQ(text.updateAlignment(), Status::Ok);
    // Center moves back half the width, 100 - 4 = 96, and Middle also goes down half the height,
    // 50 - 1 = 49. Bottom lifts the baseline by 0.6 to leave room below it. Left on the baseline,
    // Aligned and Fit keep the position they were given.
    EXPECT_TRUE(isNear(text.position(), c.position)) << int(c.horizontal) << " " << int(c.vertical);
  }
}

TEST(Text, AlignmentTurnsWithTheTextAndItsMirrors) {
  KyDbText text({}, L"ABCD", {}, 2.0, 0.5 * kPi);
  text.setHorizontalMode(TextHorizontalMode::Right);
  text.setVerticalMode(TextVerticalMode::Top);
  (void)text.updateAlignment();
  // The text runs along +y, so Right moves it back 8 in y, and Top moves it down by its height,
  // which is now +2 in x.
  EXPECT_TRUE(isNear(text.position(), {2.0, -8.0, 0.0}));
  (void)text.mirrorInX(true);
  (void)text.updateAlignment();
  // Mirrored letters run along -y, so the same step back now leads to +8.
  EXPECT_TRUE(isNear(text.position(), {2.0, 8.0, 0.0}));
}

TEST(Text, ClosingInADrawingAlignsIt) {
  Drawing drawing;
  auto text = std::make_unique<KyDbText>(KyGePoint3d{}, L"ABCD", KyDbObjectId(), 2.0);
  text->setHorizontalMode(TextHorizontalMode::Center);
  text->setAlignmentPoint({10.0, 0.0, 0.0});
  KyDbObjectId id = drawing.add(std::move(text));
  // Nothing here calls updateAlignment; adding and closing did the work: 10 - 8 / 2 = 6.
  EXPECT_TRUE(isNear(Drawing::read<KyDbText>(id)->position(), {6.0, 0.0, 0.0}));
}

TEST(Text, EveryTransformationMovesTheLettersAsDrawn) {
  for (const KyGeMatrix3d& matrix : someMoves()) {
    for (bool isMirrored : {false, true}) {
      KyDbText text({3.0, 1.0, 0.0}, L"ABCD", {}, 2.0, 0.4);
      (void)text.setWidthFactor(0.8);
      (void)text.setOblique(0.2);
      (void)text.mirrorInX(isMirrored);
      // The frame has to be taken now, as transformBy changes the text itself.
      std::vector<KyGePoint3d> before = letterFrame(text);
      ASSERT_EQ(text.transformBy(matrix), Status::Ok);
      std::vector<KyGePoint3d> after = letterFrame(text);
      for (std::size_t i = 0; i < before.size(); ++i)
        EXPECT_TRUE(isNear(after[i], before[i].transformBy(matrix), 1e-9)) << i;
    }
  }
}

TEST(Text, AMirrorInThePlaneKeepsTheNormal) {
  KyDbText text({3.0, 1.0, 0.0}, L"A");
  ASSERT_EQ(text.transformBy(KyGeMatrix3d::mirroring(KyGePlane({}, {1.0, 0.0, 0.0}))), Status::Ok);
  // The mirror swaps left and right within the plane, so it is kept as a flag and the normal is
  // not reversed.
  EXPECT_TRUE(isNear(text.normal(), {0.0, 0.0, 1.0}));
  EXPECT_TRUE(text.isMirroredInX());
}

TEST(Text, RefusesWhatNoLetterCanBe) {
  KyDbText text;
  EXPECT_NE(text.setWidthFactor(0.0), Status::Ok);
  EXPECT_NE(text.setOblique(1.5), Status::Ok);
  KyGeMatrix3d flat;
  // Squeezes y to nothing, which would leave letters without a height.
  flat(1, 1) = 0.0;
  EXPECT_EQ(text.transformBy(flat), Status::CannotTransform);
  KyDbExtents extents;
  EXPECT_EQ(text.getGeomExtents(extents), Status::NoExtents);
}

TEST(TextCodes, CountWhatIsShown) {
  const std::pair<const wchar_t*, std::size_t> cases[] = {
      {L"abc", 3},  {L"", 0},    {L"%%uabc%%u", 3}, {L"45%%d", 3},    {L"%%065x", 2}, {L"%%%", 1},
      {L"100%", 4}, {L"%%z", 3}, {L"%<now>%", 3},   {L"\\U+00B1", 1}, {L"\\U+00", 5}, {L"a\\b", 3}};
  // A character code such as %%065 or \\U+00B1 counts as one. Codes that are unknown or cut short
  // count letter by letter, so %%z is 3 and \\U+00 is 5. Field markers are not counted.
  for (auto [text, shown] : cases) EXPECT_EQ(hostShownCharacters(text), shown) << KyString(text).toUtf8();
}
