/*
 * Tests the string class: taking parts, searching, splitting, formatting and matching against
 * wildcard patterns. Most tests are tables that convert results to narrow text, so that a failure
 * prints legibly. The edge cases are positions outside the text, empty arguments and results too
 * long for the buffer.
 */
#include "util/zl_string.h"

#include <gtest/gtest.h>

#include "util/wildcard.h"

namespace {

using enum LetterCase;

// Works on its own copy, so that an in-place replacement can stand in a table row. A count of 0
// sets no limit.
ZlString replaced(ZlString text, const ZlString& old, const ZlString& by, LetterCase letterCase, int count) {
  text.replace(old, by, letterCase, count);
  return text;
}

TEST(ZlString, PartsStayWithinTheText) {
  const ZlString text = L"abcdef", padded = L"xyXYplanxy";
  // A negative start counts as 0 without shortening the length. Searching for a set that does not
  // occur gives the whole text back. Replacement goes on behind the inserted text, or replacing a
  // by aa would never end.
  const std::pair<ZlString, const char*> kCases[] = {
      {text.mid(-3, 2), "ab"},
      {text.mid(4, 9), "ef"},
      {text.mid(6, 1), ""},
      {text.mid(2, 0), ""},
      {text.right(2), "ef"},
      {text.right(9), "abcdef"},
      {text.afterLastOf(L"bd"), "ef"},
      {text.afterLastOf(L"x"), "abcdef"},
      {text.beforeFirstOf(L"ec"), "ab"},
      {text.beforeFirstOf(L"x"), "abcdef"},
      {padded.trimmed(L"xy"), "XYplan"},
      {padded.trimmedLeft(L"xy", Ignore), "planxy"},
      {ZlString(L"xxx").trimmed(L"x"), ""},
      {text.trimmed(nullptr), "abcdef"},
      {replaced(L"aAaa", L"a", L"aa", Exact, 0), "aaAaaaa"},
      {replaced(L"aAaa", L"a", L"-", Ignore, 2), "--aa"},
      {replaced(text, L"", L"-", Exact, 0), "abcdef"},
  };
  for (const auto& [found, wanted] : kCases) EXPECT_EQ(found.toAnsi(), wanted);
}

TEST(ZlString, SearchesBeginAtTheirStart) {
  const ZlString text = L"ab.ab.";
  EXPECT_EQ(text.find(L"ab", 1), 3);
  EXPECT_EQ(text.find(L"ab", 4), -1);
  // The start is the last place where a match may begin: from 3 the second ab is found, from 2
  // only the first.
  EXPECT_EQ(text.reverseFind(L"ab", 3), 3);
  EXPECT_EQ(text.reverseFind(L"ab", 2), 0);
  EXPECT_EQ(text.reverseFind(L"ab", -1), -1);
  EXPECT_EQ(text.findLastNotOf(L".b"), 3);
  EXPECT_FALSE(ZlString(L"b.").endsWith(L"ab."));
}

TEST(ZlString, SplitsIntoTokens) {
  ZlString rest = L"one::two";
  EXPECT_EQ(rest.splitFirst(L"::").toAnsi(), "one");
  // Without a further separator the whole rest is the token, and nothing remains.
  EXPECT_EQ(rest.splitFirst(L"::").toAnsi(), "two");
  EXPECT_TRUE(rest.isEmpty());
}

TEST(ZlString, FormatsWhatFitsItsBuffer) {
  ZlString text;
  text.format(L"%s-%03d", L"plan", 7);
  EXPECT_EQ(text.toAnsi(), "plan-007");
  text.format(L"%s", KyString(1023, L'x').c_str());
  EXPECT_EQ(text.length(), 1023);
  // The text is both target and argument, so it must be read before it is cleared; otherwise a
  // lone exclamation mark would remain. The 1024 characters no longer fit, and the result is empty
  // rather than cut.
  text.format(L"%s!", text.c_str());
  EXPECT_TRUE(text.isEmpty());

  const KyString arguments[] = {L"%2", L"b"};
  // Inserted arguments are not expanded again: the %2 that comes from the first one stays as text.
  text.formatMessage(L"%2 of %1%n100%%", arguments);
  EXPECT_EQ(text.toAnsi(), "b of %2\r\n100%");
  text.formatMessage(L"no %3", arguments);
  EXPECT_TRUE(text.isEmpty());
}

TEST(Wildcard, PatternLists) {
  // Commas separate alternatives and a backquote makes the next character literal. A tilde negates
  // only at the start of a pattern or set, and a bracket without its end stands for itself. One
  // blank in the pattern takes a run of blanks, but needs at least one.
  const struct {
    const wchar_t* text;
    const wchar_t* patterns;
    bool matches;
    LetterCase letterCase = Exact;
  } kCases[] = {
      {L"c:\\a", L"[a-z]:*,[A-Z]:*", true},
      {L"C:", L"[a-z]:*,[A-Z]:*", true},
      {L"\\\\c:\\a", L"[a-z]:*,[A-Z]:*", false},
      {L"a.dgn.bak", L"~*.dgn", true},
      {L"a.dgn", L"~*.dgn", false},
      {L"\u00E47-x", L"@#.?", true},
      {L"7", L"@,.", false},
      {L"a", L"#,.", false},
      {L"", L"*", true},
      {L"", L"?", false},
      {L"a   b", L"a b", true},
      {L"ab", L"a b", false},
      {L"a,*", L"a`,`*", true},
      {L"a,b", L"a`,`*", false},
      {L"a~", L"a~", true},
      {L"d", L"[~a-c]", true},
      {L"B", L"[~a-c]", false, Ignore},
      {L"-]", L"[a-][`]]", true},
      {L"[a`", L"[a`", true},
      {L"\u00C4B", L"\u00E4b", false},
      {L"\u00C4B", L"\u00E4b", true, Ignore},
  };
  for (const auto& row : kCases)
    EXPECT_EQ(ZlString(row.text).matchesAny(row.patterns, row.letterCase), row.matches)
        << ZlString(row.text).toAnsi() << " against " << ZlString(row.patterns).toAnsi();
}

TEST(Wildcard, ManyStarsEndInTime) {
  // Trying every way to share 200 letters among 50 stars would take practically forever, above all
  // when the closing b makes each of them fail.
  ZlString stars;
  for (int i = 0; i < 50; ++i) stars.append(L"*a");
  const ZlString text = KyString(200, L'a');
  EXPECT_TRUE(matchWildcard(text, stars, Exact));
  EXPECT_FALSE(matchWildcard(text, stars + L"b", Exact));
}

}  // namespace
