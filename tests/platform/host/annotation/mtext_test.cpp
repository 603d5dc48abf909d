/*
 * Lays out multiline text and checks the fragments it breaks into: their text, their format and
 * where they stand. The helpers build a text from a contents string and gather its fragments, so
 * that a test can compare them with expected strings or points. Later tests check the bounding box
 * under transformations, the splitting into single-line texts, and a field whose value is shown in
 * place of its code. Sizes are easy to work out, since a plain letter is as wide as it is high and
 * a new text is 1 high.
 */
#include <gtest/gtest.h>

#include "data/drawing.h"
#include "platform/host/annotation/db_field.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"

namespace {

// Each fragment is copied, so the list can be used after the walk has ended. The callback returns
// true every time, because the tests need the fragments up to the last one.
std::vector<KyDbMTextFragment> fragmentsOf(const KyDbMText& text) {
  std::vector<KyDbMTextFragment> fragments;
  text.explodeFragments([&](const KyDbMTextFragment& fragment) {
    fragments.push_back(fragment);
    return true;
  });
  return fragments;
}

// "AB@0,-1 CD@0,-2.66..." would be hard to read: texts and places apart.
std::string texts(const std::vector<KyDbMTextFragment>& fragments) {
  std::string joined;
  for (const KyDbMTextFragment& fragment : fragments) joined += "[" + fragment.text.toUtf8() + "]";
  return joined;
}

// A width of 0 turns wrapping off, so that only the codes in the contents split the text. The
// wrapping tests pass a real width.
KyDbMText paragraph(const wchar_t* contents, double width = 0.0) {
  KyDbMText text;
  text.setContents(contents);
  text.setWidth(width);
  return text;
}

}  // namespace

TEST(MText, CodesBecomePieces) {
  // Paragraph breaks, tabs, stacks and changes of format start a new piece. Blanks before \\P are
  // dropped, but those at the start of a paragraph or the end of the text stay. A stack without a
  // numerator still yields an empty upper piece. Field markers vanish only as a pair, so the last
  // %< is shown.
  const std::pair<const wchar_t*, const char*> cases[] = {
      {L"one\\Ptwo\nthree", "[one][two][three]"},
      {L"a {\\H2x;big} b", "[a ][big][ b]"},
      {L"50% \\{x\\} C:\\\\D", "[50% {x} C:\\D]"},
      {L"\\U+00B15 \\U+00",
       "[\xC2\xB1"
       "5 \\U+00]"},                            // a code cut short is text
      {L"\\Hx \\y\\Kk\\~l", "[\\Hx \\yk][l]"},  // no semicolon, no such code, none shown
      {L"1\\S1/2;", "[1][1][2]"},
      {L"\\S/2;", "[][2]"},
      {L"end  \\P  start ", "[end][  start ]"},
      {L"a\tb", "[a][b]"},
      {L"by %<me>%, 5%<", "[by me, 5%<]"},
      {L"%%c20", "[%%c20]"},
      {L"\\", ""}};
  for (auto [contents, pieces] : cases)
    EXPECT_EQ(texts(fragmentsOf(paragraph(contents))), pieces) << KyString(contents).toUtf8();
}

TEST(MText, PiecesKnowTheirFormat) {
  std::vector<KyDbMTextFragment> pieces = fragmentsOf(
      paragraph(L"{\\fArial|b1|i0|c0|p34;\\C1;\\LA\\l}{\\Fromans,big;\\H3;\\W0.5x;\\T1.2;\\Q15;\\OB}\\H0.5x;C"));
  // Each pair of braces restores the format that stood before it, which leaves three pieces: A, B
  // and C.
  ASSERT_EQ(pieces.size(), 3u);
  EXPECT_EQ(pieces[0].typeface, L"Arial");
  EXPECT_TRUE(pieces[0].bold && !pieces[0].italic && pieces[0].isUnderlined);
  // Only the low 16 bits are compared with the index from \\C1; the bits above them are left out
  // of the test.
  EXPECT_EQ(pieces[0].color.packed() & 0xFFFFu, 1u);
  EXPECT_EQ(pieces[1].fontName, L"romans");
  EXPECT_EQ(pieces[1].bigFontName, L"big");
  EXPECT_EQ(pieces[1].height, 3.0);
  EXPECT_EQ(pieces[1].widthFactor, 0.5);
  EXPECT_EQ(pieces[1].trackingFactor, 1.2);
  // The slant is written in degrees and kept in radians: 15 degrees are pi / 12.
  EXPECT_NEAR(pieces[1].obliqueAngle, kPi / 12.0, 1e-12);
  EXPECT_TRUE(pieces[1].isOverlined && !pieces[1].isUnderlined);
  // \\H3 sets a height, while \\H0.5x multiplies the current one. The 3 ended with its braces, so
  // this is 1 * 0.5 and not 3 * 0.5.
  EXPECT_EQ(pieces[2].height, 0.5);
  EXPECT_TRUE(pieces[2].fontName.isEmpty() && pieces[2].typeface.isEmpty());
  // Pieces of different heights share a baseline, and the next one starts where the extents of the
  // last one end.
  EXPECT_TRUE(isNear(pieces[2].location, pieces[1].location + KyGeVector3d{pieces[1].extents.x, 0.0, 0.0}));
}

TEST(MText, LinesStandWhereDesignFilesPutThem) {
  // Letters 3 high; a factor of (spacing / height + 1) * 0.6 sets the baselines a letter and a spacing apart.
  KyDbMText text = paragraph(L"ABCD\\PEF");
  text.setTextHeight(3.0);
  text.setLineSpacingStyle(LineSpacing::Exactly);
  (void)text.setLineSpacingFactor((1.5 / 3.0 + 1.0) * 0.6);
  struct Case {
    TextAttachment attachment;
    KyGePoint3d first, second;
  };
  // The baselines are 3 + 1.5 = 4.5 apart, which makes the text 3 + 4.5 = 7.5 high. At the middle
  // its top is at 3.75 and the first baseline at 0.75. The lines are 12 and 6 wide, so centring
  // starts them at -6 and -3. At the bottom the last baseline stays 0.99 above the insertion
  // point, and the first is at 0.99 + 4.5 = 5.49.
  const Case cases[] = {{TextAttachment::TopLeft, {0.0, -3.0, 0.0}, {0.0, -7.5, 0.0}},
                        {TextAttachment::MiddleCenter, {-6.0, 0.75, 0.0}, {-3.0, -3.75, 0.0}},
                        {TextAttachment::BottomRight, {-12.0, 5.49, 0.0}, {-6.0, 0.99, 0.0}}};
  for (const Case& c : cases) {
    text.setAttachment(c.attachment);
    std::vector<KyDbMTextFragment> pieces = fragmentsOf(text);
    ASSERT_EQ(pieces.size(), 2u);
    EXPECT_TRUE(isNear(pieces[0].location, c.first)) << int(c.attachment);
    EXPECT_TRUE(isNear(pieces[1].location, c.second)) << int(c.attachment);
  }
}

TEST(MText, WrapsAtBlanks) {
  // Five letters fit in a line. \"aa bb\" fills it exactly and still fits, while \"aa   bb\" would
  // need 7 and breaks. The blanks at a break are dropped.
  const std::pair<const wchar_t*, const char*> cases[] = {
      {L"aa bb cc dd", "[aa bb][cc dd]"},
      {L"aa {\\C1;bb}cc dd", "[aa][bb][cc][dd]"},  // a word of two colours stays together: aa / bbcc / dd
      {L"abcdefgh ij", "[abcdefgh][ij]"},          // a word longer than the line stands alone
      {L"  abcdefgh", "[  abcdefgh]"},
      {L"aa   bb  cc", "[aa][bb][cc]"}};
  for (auto [contents, pieces] : cases)
    EXPECT_EQ(texts(fragmentsOf(paragraph(contents, 5.0))), pieces) << KyString(contents).toUtf8();
  std::vector<KyDbMTextFragment> pieces = fragmentsOf(paragraph(L"aa {\\C1;bb}cc dd", 5.0));
  // The change of colour splits the word into two pieces but not into two lines: cc follows on the
  // same baseline, after the two letters of bb.
  EXPECT_NEAR(pieces[1].location.y, pieces[2].location.y, 1e-12);
  EXPECT_NEAR(pieces[1].location.x, 0.0, 1e-12);
  EXPECT_NEAR(pieces[2].location.x, 2.0, 1e-12);
}

TEST(MText, ParagraphsHaveIndentsTabsAndAlignment) {
  std::vector<KyDbMTextFragment> pieces =
      fragmentsOf(paragraph(L"\\pi-1.00,l2.00,t4.00,7.00;a\tb\tc\\P\\pi0,l0,t;\\pqr;de", 10.0));
  ASSERT_EQ(pieces.size(), 4u);
  // The first line starts at the left indent plus its own: 2 - 1 = 1. The tabs then lead to the
  // stops at 4 and 7.
  EXPECT_NEAR(pieces[0].location.x, 1.0, 1e-12);
  EXPECT_NEAR(pieces[1].location.x, 4.0, 1e-12);
  EXPECT_NEAR(pieces[2].location.x, 7.0, 1e-12);
  // The second paragraph clears indents and stops and is set to the right, so two letters in a
  // column of 10 start at 8.
  EXPECT_NEAR(pieces[3].location.x, 8.0, 1e-12);  // at the right end of the column
}

TEST(MText, AFractionIsTwoPiecesOneAboveTheOther) {
  KyDbMText text = paragraph(L"x\\A1;\\S10/3;y");
  std::vector<KyDbMTextFragment> pieces = fragmentsOf(text);
  ASSERT_EQ(pieces.size(), 4u);
  EXPECT_TRUE(pieces[1].isStackTop && pieces[2].isStackBottom);
  EXPECT_GT(pieces[1].location.y, pieces[2].location.y + pieces[2].height);
  // \\A1 centres the stack on its line: halfway between the top of the numerator and the baseline
  // of the denominator lies the middle of the x, 0.5 above its baseline.
  EXPECT_NEAR(0.5 * (pieces[1].location.y + pieces[1].height + pieces[2].location.y), pieces[0].location.y + 0.5,
              1e-12);
  // The wider part sets the width of the stack. Its two digits are 0.7 wide each, so y starts at 1
  // + 1.4 = 2.4.
  EXPECT_NEAR(pieces[3].location.x, 1.0 + 2.0 * 0.7, 1e-12);
}

TEST(MText, BoundingPointsAndTransformationsAgree) {
  KyDbMText text = paragraph(L"A C\\PD", 4.0);
  text.setLocation({5.0, 6.0, 0.0});
  text.setRotation(0.5 * kPi);
  // This height is a property of its own: the measured height below does not follow it, but a
  // scaling by 3 takes it to 21.
  text.setHeight(7.0);
  KyArray<KyGePoint3d> corners;
  ASSERT_EQ(text.getBoundingPoints(corners), Status::Ok);
  // One letter of 1 plus the distance to the second baseline, which is 5/3 of the text height at
  // the default spacing.
  double height = 1.0 + 5.0 / 3.0;
  EXPECT_TRUE(isNear(corners[0], {5.0, 6.0, 0.0}));           // top left
  // After a quarter turn the text runs along +y and its lines follow each other along +x, so the
  // width of 3 is added to y and the height to x.
  EXPECT_TRUE(isNear(corners[1], {5.0, 9.0, 0.0}));           // top right
  EXPECT_TRUE(isNear(corners[2], {5.0 + height, 6.0, 0.0}));  // bottom left
  EXPECT_NEAR(text.actualWidth(), 3.0, 1e-12);
  EXPECT_NEAR(text.actualHeight(), height, 1e-12);

  KyGeMatrix3d matrix = KyGeMatrix3d::rotation(0.9, {1.0, 1.0, 0.0}) * KyGeMatrix3d::scaling(3.0) *
                        KyGeMatrix3d::mirroring(KyGePlane({}, {1.0, 0.0, 0.0}));
  ASSERT_EQ(text.transformBy(matrix), Status::Ok);
  KyArray<KyGePoint3d> moved;
  (void)text.getBoundingPoints(moved);
  // The corners measured after the transformation must be the old ones moved, in the same order,
  // even though the matrix also mirrors.
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(isNear(moved[i], corners[i].transformBy(matrix))) << i;
  EXPECT_NEAR(text.height(), 21.0, 1e-12);
}

TEST(MText, ExplodesIntoLinesOfText) {
  KyDbMText text = paragraph(L"\\LAB\\l\\P\\C3;C");
  text.setRotation(0.5 * kPi);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(text.explode(parts), Status::Ok);
  ASSERT_EQ(parts.size(), 2u);
  auto* first = KyDbText::cast(parts[0].get());
  auto* second = KyDbText::cast(parts[1].get());
  ASSERT_TRUE(first && second);
  // A single-line text has no \\L, so the underline is written as a pair of %%u around the
  // letters.
  EXPECT_EQ(first->textString(), L"%%uAB%%u");
  // The first baseline is one letter below the top, at (0, -1), and the quarter turn brings that
  // to (1, 0).
  EXPECT_TRUE(isNear(first->position(), {1.0, 0.0, 0.0}));
  EXPECT_NEAR(first->rotation(), 0.5 * kPi, 1e-12);
  EXPECT_EQ(second->colorIndex(), 3);
}

TEST(MText, ShowsTheValuesOfItsField) {
  Drawing drawing;
  KyDbSummaryInfo info;
  info.setAuthor(L"Ann");
  drawing.database.setSummaryInfo(info);
  const KyString code = L"by %<\\KyVar Author \\f \"%tc1\">%";
  KyDbObjectId id = drawing.add(std::make_unique<KyDbMText>());
  {
    // The text has to be closed again before it can be opened for reading, and the end of this
    // block does that.
    KyDbOpened<KyDbMText> text = Drawing::write<KyDbMText>(id);
    text->setContents(code);
    auto field = std::make_unique<KyDbField>(code);
    // The field is evaluated before the text receives it, so that the text has a value to show
    // instead of the code.
    ASSERT_EQ(field->evaluate(63, &drawing.database), Status::Ok);
    ASSERT_EQ(text->setField(L"TEXT", field), Status::Ok);
  }
  EXPECT_EQ(texts(fragmentsOf(*Drawing::read<KyDbMText>(id))), "[by ANN]");
}
