/*
 * Checks the conversion between wide text and the bytes of a code page, then the small helpers for
 * numbers, environment names and the clock. Conversions take a page, a limit in bytes and a flag
 * for losses; without a page they use the one set by setAnsiPage. Characters a page lacks are
 * replaced by something similar or a question mark, and both count as a loss.
 */
#include "platform/system/code_pages.h"

#include "platform/system/clock.h"
#include "tests/support/host_fixture.h"

using CodePagesTest = HostFixture;

TEST_F(CodePagesTest, EveryByteOfTheWesternPageComesBack) {
  std::string all;
  // Zero is left out because it ends the text, so the character for byte n stands at n - 1.
  for (int i = 1; i < 256; ++i) all.push_back(static_cast<char>(i));
  KyString text = bytesToWide(all);
  bool lost = true;
  EXPECT_EQ(text.length(), 255u);
  EXPECT_EQ(text[0x80 - 1], L'\u20AC');
  // The western page assigns nothing to 0x81. It passes as the character of the same number, so
  // the way back still finds it.
  EXPECT_EQ(text[0x81 - 1], 0x81);
  EXPECT_EQ(wideToBytes(text, 1252, std::string::npos, &lost), all);
  EXPECT_FALSE(lost);
}

TEST_F(CodePagesTest, TextIsConvertedAndLossesAreTold) {
  // A readable substitute is still a loss: "m²" becomes "m2" and sets the flag. One character may
  // also turn into several, as the ligature does with "fl".
  const struct {
    int page;
    KyString text;
    std::string bytes;
    bool lost;
  } cases[] = {
      {1252, L"a\u0416\u20ACz", "a?\x80z", true},
      {1251, L"\u0416\u20AC\u0E01z", "\xC6\x88?z", true},
      {1251, L"18 m² ∅12 Wände", "18 m2 O12 Wande", true},  // plans stay readable
      {1252, L"Wyjście ∅12 −0,12",
       "Wyjscie \xD8"
       "12 -0,12",
       true},
      {850, L"„ł“ – ⌀…", ",,l\" - \x9D...", true},
      {1252, L"Wohn\xFB02\u00E4che Ku\u0308che",
       "Wohnfl\xE4"
       "che Kuche",
       true},  // out of a PDF
      {949, L"∅", "\xA8\xAA", true},
      {1250, L"½½½", " 1/2  1/2  1/2 ", true},
      {936, L"¥12",
       "\xA3\xA4"
       "12",
       true},
      {932, L"\u8868A\u2252\u0E01",
       "\x95\x5C"
       "A\x81\xE0?",
       true},
      {936, L"\u4E2D", "\xD6\xD0", false},
      {949, L"\uAC00\uAC02", "\xB0\xA1\x81\x41", false},
      {950, L"\u4E00", "\xA4\x40", false},
      {28595, L"\u0416", "\xB6", false},
      {1258, L"\u00E2", "\xE2", false},
      {65001, L"\u0416\U0001D11E", "\xD0\x96\xF0\x9D\x84\x9E", false},
      {1200, L"a\u0416", std::string("a\0\x16\x04", 4), false},
      {4711, L"\u0416\u00E4", "?\xE4", true},  // an unknown page counts as the western one
  };
  for (const auto& c : cases) {
    // Starting from the opposite value shows that the flag is written in both cases, not only on a
    // loss.
    bool lost = !c.lost;
    EXPECT_EQ(wideToBytes(c.text, c.page, std::string::npos, &lost), c.bytes) << c.page;
    EXPECT_EQ(lost, c.lost) << c.page;
    // Only rows without loss can be read back to the same text.
    EXPECT_TRUE(c.lost || bytesToWide(c.bytes, c.page) == c.text) << c.page;
  }
  setAnsiPage(1251);
  EXPECT_EQ(KyString(L"\u0416").toAnsi(), "\xC6");
  EXPECT_EQ(KyString::fromAnsi("\xC6"), L"\u0416");
}

TEST_F(CodePagesTest, AMissingPageIsNoticedWhereItMatters) {
  setAnsiPage(4711);
  // Plain ASCII is the same in the western fallback, so a missing page does no harm yet. An
  // unknown page named in the call does not count either; only the byte C6, read with the missing
  // ANSI page, sets the mark.
  EXPECT_EQ(bytesToWide("plan") + KyString::fromUtf8(wideToBytes(L"plan")), L"planplan");
  EXPECT_EQ(wideToBytes(L"\u00E4", 4712), "\xE4");
  EXPECT_FALSE(missesAnsiPage());
  EXPECT_EQ(bytesToWide("\xC6"), L"\u00C6");
  EXPECT_TRUE(missesAnsiPage());
}

TEST_F(CodePagesTest, BrokenPairsBecomeOneQuestionMark) {
  // 95 5C is one character although 5C alone is a backslash. 85 FF is no pair and gives a single
  // question mark for both bytes.
  EXPECT_EQ(bytesToWide("\x95\x5C\x85\xFFz", 932), L"\u8868?z");
  EXPECT_EQ(bytesToWide("\x95 z", 932), L"? z");  // a blank is no second half
  EXPECT_EQ(bytesToWide("z\x95", 932), L"z?");
  EXPECT_EQ(bytesToWide(std::string("ab\0cd", 5), 932), L"ab");
}

TEST_F(CodePagesTest, LimitsNeverCutACharacter) {
  // The limit counts bytes. On page 932 the text needs 1 + 2 + 2, so a limit of 4 stops after 3;
  // in UTF-8 it needs 1 + 3 + 3, so 6 stops after 4.
  const struct {
    int page;
    std::size_t limit;
    std::string bytes;
  } cases[] = {{932, 4, "a\x95\x5C"},       {932, 5, "a\x95\x5C\x95\x5C"},    {932, 0, ""},
               {65001, 6, "a\xE8\xA1\xA8"}, {1200, 3, std::string("a\0", 2)}, {1252, 2, "a?"}};
  for (const auto& c : cases) {
    bool lost = false;
    EXPECT_EQ(wideToBytes(L"a\u8868\u8868", c.page, c.limit, &lost), c.bytes) << c.page << " " << c.limit;
    // Text that was cut counts as lost too, and only the row with page 932 and limit 5 holds
    // everything.
    EXPECT_EQ(lost, !(c.page == 932 && c.limit == 5));
  }
}

TEST_F(CodePagesTest, NumbersAreReadUpToWhatIsNone) {
  EXPECT_EQ(leadingInteger(L" -12.9x"), -12);
  EXPECT_EQ(leadingInteger(L"+5e3"), 5);
  EXPECT_EQ(leadingInteger(L"x5"), 0);
  // Too large a number stops at the largest int instead of wrapping.
  EXPECT_EQ(leadingInteger(L"99999999999"), 2147483647);
  EXPECT_EQ(leadingNumber(L" 12.5e1mm"), 125.0);
  EXPECT_EQ(leadingNumber(L"-.5,7"), -0.5);
  EXPECT_EQ(leadingNumber(L""), 0.0);
}

TEST_F(CodePagesTest, EnvironmentNamesAreExpanded) {
  ::setenv("DGNIO_Test", "C:\\plans", 1);
  EXPECT_EQ(expandEnvironment(L"%DGNIO_Test%\\a"), L"C:\\plans\\a");
  // "% %" encloses no known name, so its second sign is free to open %dgnio_test%. Names match in
  // any case, and unknown ones stay with their signs.
  EXPECT_EQ(expandEnvironment(L"100% %dgnio_test%%none%%"), L"100% C:\\plans%none%%");
  ::unsetenv("DGNIO_Test");
  EXPECT_EQ(expandEnvironment(L"%DGNIO_Test%"), L"%DGNIO_Test%");
}

TEST_F(CodePagesTest, OneClockStandsBehindBothTimes) {
  setClock(1'000'000'000);
  EXPECT_EQ(secondsSince1970(), 1'000'000'000);
  // File times count steps of 100 ns since 1601: (1000000000 + 11644473600) * 10000000.
  EXPECT_EQ(fileTimeNow(), 126444736000000000u);
  setTickCount(0xFFFFFFFFu);
  EXPECT_EQ(tickCount(), 0xFFFFFFFFu);
  setLastError(static_cast<std::uint32_t>(-3));
  EXPECT_EQ(getLastError(), 0xFFFFFFFDu);
}
