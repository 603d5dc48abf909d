// Lines with stacked fractions become lines of plain text.
#include "text/fragment_layout.h"

#include <gtest/gtest.h>

#include "tests/support/geometry.h"
#include "tests/support/host_fixture.h"
#include "text/text_styles.h"

namespace {

using Alignment = MsTextStackTable::Alignment;

// Two views of the same contents: the fragments know places and sizes, the table knows what kind
// each stack is and how it is aligned.
struct Laid {
  MsTextFragments fragments;
  MsTextStackTable stacks;
};

// The contents are read twice, once by the entity, which places the fragments, and once by the
// table, which looks at the codes themselves. The callback returns true for each fragment so that
// all of them are gathered.
Laid explode(const KyString& contents, double rotation = 0.0, TextAttachment attachment = TextAttachment::TopLeft) {
  KyDbMText text;
  EXPECT_EQ(text.setContents(contents), Status::Ok);
  EXPECT_EQ(text.setRotation(rotation), Status::Ok);
  EXPECT_EQ(text.setAttachment(attachment), Status::Ok);
  Laid laid;
  text.explodeFragments([&](const KyDbMTextFragment& fragment) { return laid.fragments.push_back(fragment), true; });
  laid.stacks.parse(contents, MsTextStackTable::Separators::V7);
  return laid;
}

}  // namespace

TEST(FragmentLayout, OnlyWholeFractionsWithABarAreFlattened) {
  // One stack without a bar is enough to leave the whole text alone: 1/2 next to 3^4 is not
  // flattened.
  const std::pair<const wchar_t*, bool> cases[] = {{L"a\\S1/2;b", true}, {L"\\S1#2;", true},
                                                   {L"a\\S1^2;", false}, {L"a\\S1/2; \\S3^4;", false},
                                                   {L"ab", false},       {L"", false}};
  for (auto [contents, needed] : cases) {
    const Laid laid = explode(contents);
    EXPECT_EQ(needsFragmentLayout(laid.fragments, laid.stacks), needed) << KyString(contents).toUtf8();
  }
}

TEST(FragmentLayout, StackTableKnowsKindAndAlignment) {
  MsTextStackTable stacks;
  // The doubled backslash after x is a letter, so the S behind it opens no stack and three stacks
  // remain. \A holds for the stacks after it: the first is centred by \A1, the second is at the
  // top by \A2.
  stacks.parse(L"\\A1;\\S1#2;x\\\\S\\A2;\\S/3;\\S4;", MsTextStackTable::Separators::V7);
  ASSERT_EQ(stacks.stacks().size(), 3u);
  EXPECT_EQ(stacks.stacks()[0].kind, MsTextStackTable::Kind::Diagonal);
  EXPECT_EQ(stacks.getAlignment(0), Alignment::Center);
  EXPECT_EQ(stacks.getAlignment(1), Alignment::Top);
  EXPECT_FALSE(stacks.stacks()[1].hasNumerator);
  EXPECT_TRUE(stacks.stacks()[1].hasDenominator);
  EXPECT_EQ(stacks.stacks()[2].kind, MsTextStackTable::Kind::Bar);
  // An index past the last stack gives Center, not the alignment that was set last.
  EXPECT_EQ(stacks.getAlignment(9), Alignment::Center);
  for (auto [separators, kind] : {std::pair{MsTextStackTable::Separators::V7, MsTextStackTable::Kind::Bar},
                                  {MsTextStackTable::Separators::V8, MsTextStackTable::Kind::NoBar}}) {
    // The same "~" draws a bar by the V7 separators and none by those of V8.
    stacks.parse(L"\\S1~2;", separators);
    EXPECT_TRUE(stacks.hasKind(kind));
  }
}

TEST(FragmentLayout, WhatFollowsAFractionMovesAlongItsLine) {
  for (Alignment alignment : {Alignment::Bottom, Alignment::Center, Alignment::Top}) {
    for (double rotation : {0.0, 0.5, 3.0}) {
      const KyString code = KyString().format(L"\\A%d;", static_cast<int>(alignment));
      Laid laid = explode(code + L"a\\S1/2;b\\Pcc\\S3/4;", rotation);
      // Taken before the layout, which changes the fragments in place.
      const KyGePoint3d firstLine = laid.fragments[0].location;
      layoutFragmentsVertical(laid.fragments, alignment);
      ASSERT_EQ(laid.fragments.size(), 5u);
      EXPECT_EQ(laid.fragments[1].text, L" 1/2");
      EXPECT_EQ(laid.fragments[2].text, L" b");
      EXPECT_EQ(laid.fragments[4].text, L" 3/4");
      // Letters of a fraction are 0.7 high: lower by the difference, or by half of it.
      const double lift = 0.15 * static_cast<int>(alignment);
      // Gives a place by its distance along and above the first line, turned with the text, so
      // that the same numbers hold for each rotation.
      const auto at = [&](double along, double up) {
        return firstLine + KyGeVector3d{along, up, 0.0}.transformBy(KyGeMatrix3d::rotation(rotation, {0, 0, 1}));
      };
      EXPECT_TRUE(isNear(laid.fragments[1].location, at(1.0, lift)));
      // The blank put before the fraction counts: " 1/2" is four letters of 0.7, so b starts at 1
      // + 2.8 = 3.8.
      EXPECT_TRUE(isNear(laid.fragments[2].location, at(1.0 + 4 * 0.7, 0.0)));
      // The fraction of the second line starts behind the two letters of "cc", and that line lies
      // 5/3 of the letter height below the first.
      EXPECT_TRUE(isNear(laid.fragments[4].location, at(2.0, lift - 5.0 / 3.0)));
    }
  }
}

TEST(FragmentLayout, HalfAFractionGetsNoStroke) {
  for (const wchar_t* contents : {L"a\\S1/;b", L"a\\S/1;b"}) {
    Laid laid = explode(contents);
    layoutFragmentsVertical(laid.fragments, Alignment::Bottom);
    ASSERT_EQ(laid.fragments.size(), 3u);
    // Trimmed, because only the digit matters here and not a blank that may part it from the a.
    EXPECT_EQ(laid.fragments[1].text.trimmed(), L"1");
  }
}

TEST(FragmentLayout, LinesOfACentredTextStayApart) {
  Laid laid = explode(L"\\A1;\\S1/2; metres wide\\Pb", 0.0, TextAttachment::TopCenter);
  // The short second line starts to the right of the wide first one. Its b must still not count as
  // something that follows the fraction, so its place is kept for comparison.
  const KyGePoint3d second = laid.fragments.back().location;
  layoutFragmentsVertical(laid.fragments, Alignment::Center);
  EXPECT_EQ(laid.fragments.front().text, L"1/2");
  EXPECT_EQ(laid.fragments.back().text, L"b");
  EXPECT_TRUE(isNear(laid.fragments.back().location, second));
}

TEST(FragmentLayout, OnlyWhatFollowsAFractionMovesAndOnlyByWhatThatGained) {
  struct Case {
    const wchar_t* contents;
    std::vector<std::pair<const wchar_t*, double>> laid;  // texts and where they start
  };
  // In the third case the stack was 0.7 wide and "1/2" takes 3 * 0.7 = 2.1, a gain of 1.4. The
  // text "ab" moves from its tab stop at 4 to 5.4. It also gets a leading blank one letter wide,
  // so c moves from 8 to 8 + 1.4 + 1 = 10.4. In the first two cases nothing follows the fraction
  // on its line, and nothing moves.
  const Case cases[] = {{L"Qty\t12\tpcs\\P\\S1/2;", {{L"Qty", 0}, {L"12", 4}, {L"pcs", 8}, {L"1/2", 0}}},
                        {L"10\\~mm \\S1/2;", {{L"10", 0}, {L"mm ", 3}, {L" 1/2", 6}}},
                        {L"\\S1/2;\tab\tc", {{L"1/2", 0}, {L" ab", 5.4}, {L"c", 10.4}}},
                        {L"%%c1\\S1/2;%%D\\LA", {{L"%%c1", 0}, {L" 1/2", 2}, {L" %%D", 4.8}, {L"A", 6.8}}}};
  for (const Case& one : cases) {
    SCOPED_TRACE(KyString(one.contents).toUtf8());
    Laid laid = explode(one.contents);
    layoutFragmentsVertical(laid.fragments, Alignment::Bottom);
    ASSERT_EQ(laid.fragments.size(), one.laid.size());
    for (std::size_t i = 0; i < one.laid.size(); ++i) {
      EXPECT_EQ(laid.fragments[i].text, one.laid[i].first);
      EXPECT_NEAR(laid.fragments[i].location.x, one.laid[i].second, 1e-9) << i;
    }
  }
}

TEST(FragmentLayout, AcrossAColumnAFractionTakesThePlaceOfItsHalves) {
  Laid laid = explode(L"a\\S1/2;b");
  const KyGePoint3d last = laid.fragments.back().location;
  const KyGePoint3d top = laid.fragments[1].location;
  // The fraction goes where its upper half stood and gets no leading blank, and the b after it
  // does not move, unlike in the vertical layout.
  layoutFragmentsHorizontal(laid.fragments);
  ASSERT_EQ(laid.fragments.size(), 3u);
  EXPECT_EQ(laid.fragments[1].text, L"1/2");
  EXPECT_TRUE(isNear(laid.fragments[1].location, top));
  EXPECT_TRUE(isNear(laid.fragments[2].location, last));
}

TEST(FragmentLayout, EverySymbolIsOneLetterWide) {
  KyDbMTextFragment fragment;
  // With all three factors at 1 the width is simply the number of letters.
  fragment.height = fragment.widthFactor = fragment.trackingFactor = 1.0;
  // Codes for lines take no room. The "%%" at the end of "100%%" has no letter after it, so it is
  // measured as two percent signs.
  for (const auto& [text, letters] : {std::pair{L"%%c%%D%%p", 3.0}, {L"%%uab%%u", 2.0}, {L"100%%", 5.0}, {L"a", 1.0}}) {
    fragment.text = text;
    EXPECT_NEAR(measureDwgFragment(fragment, false).x, letters, 1e-9);
  }
}
