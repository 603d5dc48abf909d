/*
 * Checks the string class where its results are easily wrong: Unicode conversion, case folding,
 * formatting, reading integers and replacing text. Most tests run a table of inputs, and the
 * conversions are checked in both directions. The expected values rely on wchar_t holding a whole
 * character, as it does on Linux.
 */
#include "platform/host/runtime/ky_string.h"

#include <gtest/gtest.h>

TEST(KyStringTest, UnicodeComesBackFromEveryForm) {
  // The second row lies beyond 16 bits: one wide character, two UTF-16 units (D834 DD1E) and four
  // UTF-8 bytes.
  const struct {
    std::string utf8;
    std::u16string utf16;
    std::wstring text;
  } cases[] = {{"A\xC3\xA9\xE2\x82\xAC", u"A\u00e9\u20ac", L"A\u00e9\u20ac"},
               {"\xF0\x9D\x84\x9E!", u"\xD834\xDD1E!", L"\U0001D11E!"},
               {"", u"", L""}};
  for (const auto& c : cases) {
    EXPECT_EQ(KyString::fromUtf8(c.utf8).str(), c.text);
    EXPECT_EQ(KyString::fromUtf16(c.utf16).str(), c.text);
    EXPECT_EQ(KyString(c.text).toUtf8(), c.utf8);
    EXPECT_EQ(KyString(c.text).toUtf16(), c.utf16);
  }
}

TEST(KyStringTest, DamagedUnicodeNeitherStopsNorSwallowsWhatFollows) {
  // Each byte that cannot be used gives one U+FFFD, and reading goes on with the next byte. E2 82
  // before "z" thus gives two marks, and the z survives.
  const struct {
    std::string bytes;
    std::wstring text;
  } cases[] = {
      {"a\xFFz", L"a\uFFFDz"},                            // no first byte
      {"a\xE2\x82z", L"a\uFFFD\uFFFDz"},                  // cut sequence
      {"\xC0\xAF", L"\uFFFD\uFFFD"},                      // overlong
      {"\xED\xA0\x80", L"\uFFFD\uFFFD\uFFFD"},            // half of a pair
      {"\xF4\x90\x80\x80", L"\uFFFD\uFFFD\uFFFD\uFFFD"},  // beyond the last character
      {"\xF0\x9D", L"\uFFFD\uFFFD"},
  };
  for (const auto& c : cases) EXPECT_EQ(KyString::fromUtf8(c.bytes).str(), c.text) << c.bytes;

  // Halves in the wrong order form no pair. They pass through UTF-16 unchanged, but UTF-8 has no
  // form for them, so each becomes EF BF BD there.
  std::u16string lone = {u'a', 0xDC00, 0xD800, u'b'};
  EXPECT_EQ(KyString::fromUtf16(lone).toUtf16(), lone);
  EXPECT_EQ(KyString::fromUtf16(lone).toUtf8(),
            "a\xEF\xBF\xBD\xEF\xBF\xBD"
            "b");
}

TEST(KyStringTest, CaseIsFoldedCharacterByCharacterInEveryLocale) {
  EXPECT_TRUE(KyString(L"\u00C4NDERUNG \u0416").equalsNoCase(L"\u00E4nderung \u0436"));
  EXPECT_FALSE(KyString(L"B\u0130NA").equalsNoCase(L"BINA"));
  // Texts that are equal without case need equal hashes, or a hash table would miss them.
  EXPECT_EQ(KyStringNoCaseHash()(L"W\u00C4NDE"), KyStringNoCaseHash()(L"w\u00E4nde"));
  EXPECT_EQ(KyString(L"\u00E4b\u0436").toUpper(), L"\u00C4B\u0416");
  EXPECT_EQ(KyString(L"a").compareNoCase(L"B"), -1);
  EXPECT_EQ(KyString(L"ab").compareNoCase(L"A"), 1);
  // With case the code decides: "a" (0x61) comes after "B" (0x42), the reverse of the result
  // without case.
  EXPECT_EQ(KyString(L"a").compare(L"B"), 1);
}

TEST(KyStringTest, FormatTakesWideTextAndTheTextItReadsFrom) {
  KyString text;
  EXPECT_EQ(text.format(L"%08d|%x|%-4s|%.2f|%%", 12, 255, L"\u00E4b", 1.005), L"00000012|ff|\u00E4b  |1.00|%");
  text = KyString(5000, L'x');
  // The argument points into the string being written, so the result must be complete before the
  // old text is given up.
  text.format(L"<%s>", text.c_str());
  EXPECT_EQ(text.length(), 5002u);
  EXPECT_EQ(text.left(2) + text.right(2), L"<xx>");
}

TEST(KyStringTest, IntegersReportWhatTheyCannotRead) {
  // The argument 2 makes unreadable text give all ones, 0 makes it give zero. A minus sign wraps,
  // so -2 is 0xFFFFFFFE, and 4294967296 is the first number too large.
  const struct {
    const wchar_t* text;
    std::uint32_t strict;
    std::uint32_t lenient;
  } cases[] = {{L"01", 1, 1},           {L" -2", 0xFFFFFFFE, 0xFFFFFFFE},
               {L"+7", 7, 7},           {L"", ~0u, 0},
               {L"-", ~0u, 0},          {L"12a", ~0u, 0},
               {L"4294967296", ~0u, 0}, {L"99999999999999999999999", ~0u, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(KyString(c.text).asUDeci(2), c.strict) << KyString(c.text).toUtf8();
    EXPECT_EQ(KyString(c.text).asUDeci(0), c.lenient) << KyString(c.text).toUtf8();
  }
  EXPECT_EQ(KyString(L"x").asDeci(2), -1);
}

TEST(KyStringTest, ReplaceCountsAndNeverReadsItsOwnResult) {
  KyString text = L"a.b..c";
  // Each of the three dots is doubled once. Searching the inserted dots again would never end.
  EXPECT_EQ(text.replace(L".", L".."), 3u);
  EXPECT_EQ(text, L"a..b....c");
  EXPECT_EQ(text.replace(L"", L"x"), 0u);
  EXPECT_EQ(KyString(L"\t a b \r\n").trimmed(), L"a b");
  EXPECT_EQ(KyString(L" \t").trimmed(), L"");
}
