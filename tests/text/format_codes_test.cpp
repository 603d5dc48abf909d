/*
 * Checks the functions that turn %% and \U+ codes into letters or line flags, and those that
 * escape plain text for paragraph text. The tests pass literals to free functions, so they share
 * no state and can run in any order.
 */
#include "text/format_codes.h"

#include <gtest/gtest.h>

#include "tests/support/host_fixture.h"

TEST(FormatCodes, LinesAboveAndBelowComeAndGo) {
  EXPECT_EQ(applyUnderlineOverlineCodes(L"AB", true, true), L"%%u%%oAB%%u%%o");
  EXPECT_EQ(applyUnderlineOverlineCodes(L"AB", false, false), L"AB");
  MsPlainText plain = convertDwgFormatCodes(L"%%Uroom %<12>%%%u");
  EXPECT_EQ(plain.text, L"room 12");
  EXPECT_TRUE(plain.isUnderlined);
  EXPECT_FALSE(plain.isOverlined);
  // Of three percent signs in a row the first is a letter here and the other two begin the code.
  plain = convertDwgFormatCodes(L"%%o5%%%o");
  EXPECT_EQ(plain.text, L"5%");
  EXPECT_TRUE(plain.isOverlined);
  plain = convertDwgFormatCodes(L"%%u%%U%%o%%oplain%%u%%o");  // no letter stands between two codes
  EXPECT_EQ(plain.text, L"plain");
  EXPECT_FALSE(plain.isUnderlined || plain.isOverlined);
}

TEST(FormatCodes, LettersTakeThePlaceOfTheirCodes) {
  const struct {
    const wchar_t *text, *everywhere, *inWesternPage;
  } cases[] = {{L"18 m%%178", L"18 m\u00B2", L"18 m\u00B2"},
               {L"18 m\\U+00B2 %%c5", L"18 m\u00B2 %%c5", L"18 m\u00B2 %%c5"},
               {L"\\U+221E", L"\u221E", L"\\U+221E"},  // or it would be a question mark
               {L"a\\U+0000%%010", L"a\\U+0000%%010", L"a\\U+0000%%010"},
               {L"\\U+D842\\U+DFB7%%063", L"\U00020BB7?", L"\\U+D842\\U+DFB7?"},
               {L"\\U+D842", L"\\U+D842", L"\\U+D842"}};
  // A letter outside the code page keeps its code, as U+221E does in 1252. Two halves of a pair
  // join: D842 and DFB7 make U+20BB7. Half a pair alone and control codes such as %%010 stay as
  // written.
  for (const auto& c : cases) {
    EXPECT_EQ(convertLetterCodes(c.text), c.everywhere);
    EXPECT_EQ(convertLetterCodes(c.text, 1252), c.inWesternPage);
  }
}

TEST(FormatCodes, LinesAtSomeLettersOnlyAreTold) {
  // Only codes ahead of the first letter cover the whole text. %%d is a letter itself, so the
  // lines after it cover just the 5.
  for (const wchar_t* text : {L"%%uUnder%%u rest", L"a%%ob", L"%%d%%U%%o5"}) EXPECT_TRUE(isLinedInPart(text));
  for (const wchar_t* text : {L"plain", L"%%uall%%u", L"%%o%%u%%c5", L"100%"}) EXPECT_FALSE(isLinedInPart(text));
}

TEST(FormatCodes, PlainTextStaysPlainInAParagraph) {
  const std::pair<const wchar_t*, const wchar_t*> cases[] = {
      {L"C:\\PLAN {1}", L"C:\\\\PLAN \\{1\\}"},
      {L"a\\b %<\\KyVar Author>% \\c", L"a\\\\b %<\\KyVar Author>% \\\\c"},
      {L"%<\\KyExpr %<\\a>% + {1}>% {", L"%<\\KyExpr %<\\a>% + {1}>% \\{"},
      {L"%<\\open", L"%<\\\\open"},
      {L"plain", L"plain"}};
  // A closed field is copied as it is, with the fields and braces inside it; a "%<" that is never
  // closed is escaped like other text.
  for (auto [text, escaped] : cases) EXPECT_EQ(escapeMTextContents(text), escaped);
}

TEST(FormatCodes, RunsNeverMakeAFieldTogether) {
  KyString contents = L"x";
  // Empty braces part a "%" from a "<" wherever they would meet, both between two runs and within
  // one.
  for (const wchar_t* run : {L"%", L"<5>%y", L"%<a>%"}) appendRunText(contents, run);
  EXPECT_EQ(contents, L"x%{}<5>%y%{}<a>%");
  EXPECT_EQ(escapeStackText(L"%<c>%"), L"%\\<c>%");
}
