// Lines with stacked fractions become lines of plain text.
#include "text/fragment_layout.h"

#include <gtest/gtest.h>

#include "tests/support/geometry.h"
#include "tests/support/host_fixture.h"

namespace {

using Alignment = MsTextStackTable::Alignment;

struct Laid {
  MsTextFragments fragments;
  MsTextStackTable stacks;
};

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
  const std::pair<const wchar_t*, bool> cases[] = {
      {L"a\\S1/2;b", true}, {L"\\S1#2;", true}, {L"a\\S1^2;", false}, {L"a\\S1/2; \\S3^4;", false}, {L"ab", false}, {L"", false}};
  for (auto [contents, needed] : cases) {
    const Laid laid = explode(contents);
    EXPECT_EQ(needsFragmentLayout(laid.fragments, laid.stacks), needed) << KyString(contents).toUtf8();
  }
}

TEST(FragmentLayout, StackTableKnowsKindAndAlignment) {
  MsTextStackTable stacks;
  stacks.parse(L"\\A1;\\S1#2;x\\\\S\\A2;\\S/3;\\S4;", MsTextStackTable::Separators::V7);
  ASSERT_EQ(stacks.stacks().size(), 3u);
  EXPECT_EQ(stacks.getKind(0), MsTextStackTable::Kind::Diagonal);
  EXPECT_EQ(stacks.getAlignment(0), Alignment::Center);
  EXPECT_EQ(stacks.getAlignment(1), Alignment::Top);
  EXPECT_FALSE(stacks.stacks()[1].hasNumerator);
  EXPECT_TRUE(stacks.stacks()[1].hasDenominator);
  EXPECT_EQ(stacks.getKind(2), MsTextStackTable::Kind::Bar);
  EXPECT_EQ(stacks.getAlignment(9), Alignment::Center);
}

TEST(FragmentLayout, WhatFollowsAFractionMovesAlongItsLine) {
  for (Alignment alignment : {Alignment::Bottom, Alignment::Center, Alignment::Top}) {
    for (double rotation : {0.0, 0.5, 3.0}) {
      const KyString code = KyString().format(L"\\A%d;", static_cast<int>(alignment));
      Laid laid = explode(code + L"a\\S1/2;b\\Pcc\\S3/4;", rotation);
      const KyGePoint3d firstLine = laid.fragments[0].location;
      layoutFragmentsVertical(laid.fragments, alignment);
      ASSERT_EQ(laid.fragments.size(), 5u);
      EXPECT_EQ(laid.fragments[1].text, L" 1/2");
      EXPECT_EQ(laid.fragments[2].text, L" b");
      EXPECT_EQ(laid.fragments[4].text, L" 3/4");
      // Letters of a fraction are 0.7 high: lower by the difference, or by half of it.
      const double lift = 0.15 * static_cast<int>(alignment);
      const auto at = [&](double along, double up) {
        return firstLine + KyGeVector3d{along, up, 0.0}.transformBy(KyGeMatrix3d::rotation(rotation, {0, 0, 1}));
      };
      EXPECT_TRUE(isNear(laid.fragments[1].location, at(1.0, lift)));
      EXPECT_TRUE(isNear(laid.fragments[2].location, at(1.0 + 4 * 0.7, 0.0)));
      EXPECT_TRUE(isNear(laid.fragments[4].location, at(2.0, lift - 5.0 / 3.0)));
    }
  }
}

TEST(FragmentLayout, LinesOfACentredTextStayApart) {
  Laid laid = explode(L"\\A1;\\S1/2; metres wide\\Pb", 0.0, TextAttachment::TopCenter);
  const KyGePoint3d second = laid.fragments.back().location;
  layoutFragmentsVertical(laid.fragments, Alignment::Center);
  EXPECT_EQ(laid.fragments.front().text, L"1/2");
  EXPECT_EQ(laid.fragments.back().text, L"b");
  EXPECT_TRUE(isNear(laid.fragments.back().location, second));
}
