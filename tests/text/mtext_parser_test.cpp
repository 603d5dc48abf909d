/*
 * Checks the record that reads the codes of a paragraph text and then takes in the fragments of
 * the exploded entity. parseDwgMText has to come first: it yields the plain text and files breaks,
 * indents and paragraph formats under positions in it. Fragments added afterwards, by
 * collectDwgFragments or addFragment, become runs that carry those breaks and the codes of their
 * fields.
 */
#include "text/mtext_parser.h"

#include <gtest/gtest.h>

#include "platform/host/annotation/db_field.h"
#include "tests/support/host_fixture.h"

namespace {

using Breaks = std::vector<MsTextBreak>;
constexpr MsTextBreak kTab = MsTextBreak::Tab, kParagraph = MsTextBreak::Paragraph;

// Parses without a field. The entity is gone when this returns, so the tests look only at what the
// record holds. The height matters for indents.
MsTextRunRecord parse(const KyString& contents, double textHeight = 1.0) {
  KyDbMText text;
  EXPECT_EQ(text.setContents(contents), Status::Ok);
  EXPECT_EQ(text.setTextHeight(textHeight), Status::Ok);
  MsTextRunRecord record;
  EXPECT_EQ(record.parseDwgMText(nullptr, &text), Status::Ok);
  return record;
}

Breaks breaksAt(const MsTextRunRecord& record, std::size_t index) {
  const Breaks* breaks = record.getBreaks(index);
  // A position without breaks gives null; an empty list in its place lets a missing break fail as
  // a comparison.
  return breaks ? *breaks : Breaks();
}

}  // namespace

TEST(MTextParser, TellsTextFromCodes) {
  // Complete codes vanish with their braces, while broken ones stay as text: \U+ needs four
  // hexadecimal digits, so \U+00G1 is kept whole. A stack leaves both halves without its
  // separator, and a lone backslash at the end is dropped.
  const std::pair<const wchar_t*, const wchar_t*> cases[] = {{L"{\\fArial|b1;a}\\C1;b\\Lc\\l", L"abc"},
                                                             {L"C:\\\\x \\{1\\}", L"C:\\x {1}"},
                                                             {L"\\U+00B1", L"\xB1"},
                                                             {L"\\U+00", L"\\U+00"},
                                                             {L"\\U+00G1", L"\\U+00G1"},
                                                             {L"a\\U", L"a\\U"},
                                                             {L"\\Hx", L"\\Hx"},  // without an end
                                                             {L"\\zx", L"\\zx"},
                                                             {L"x\\S1/2;y", L"x12y"},
                                                             {L"\\Sab;c", L"\\Sc"},
                                                             {L"5% %", L"5% %"},
                                                             {L"a\\", L"a"}};
  for (auto [contents, plain] : cases) EXPECT_EQ(parse(contents).plainText(), plain);
}

TEST(MTextParser, BreaksStandAtTheirPlaceInThePlainText) {
  const MsTextRunRecord record = parse(L"A  \\P\nB\tC\t\tD");
  EXPECT_EQ(record.plainText(), L"ABCD");
  // Breaks are filed under the index of the letter that follows them. \P and the line feed both
  // stand before B, which has index 1 because the blanks ahead of a break are not kept.
  EXPECT_EQ(breaksAt(record, 1), (Breaks{kParagraph, kParagraph}));
  EXPECT_EQ(breaksAt(record, 2), (Breaks{kTab}));
  EXPECT_EQ(breaksAt(record, 3), (Breaks{kTab, kTab}));
}

// A letter that takes two codes, half of one, and one that can't be shown.
TEST(MTextParser, LinesEndWhereTheyDidAfterCodesOfLetters) {
  for (const KyString code : {L"\\U+D842\\U+DFB7", L"\\U+D842", L"\\U+0085"}) {
    KyDbMText text;
    ASSERT_EQ(text.setContents(code + L"a\\Pb"), Status::Ok);
    MsTextRunRecord record;
    ASSERT_EQ(record.parseDwgMText(nullptr, &text), Status::Ok);
    // The break reaches the first run only if the record counts the letters of a code just as the
    // fragments show them; a count that is off would put it elsewhere.
    record.collectDwgFragments(text);
    ASSERT_EQ(record.runs().size(), 2u) << code.toUtf8();
    EXPECT_EQ(record.runs()[0].breaks, (Breaks{kParagraph})) << code.toUtf8();
  }
}

TEST(MTextParser, ParagraphFormatsMergeOrKeepTheFirst) {
  const MsTextRunRecord record = parse(L"\\pi1,l2,t4,6;\\pxi3,qc;\\psa1.5;x", 10.0);
  const MsIndentCode* indents = record.getIndentCode(0);
  ASSERT_TRUE(indents);
  // The i of the second code replaces that of the first and is multiplied by the height, 3 * 10 =
  // 30. The l and t of the first code remain.
  EXPECT_EQ(indents->code, L"pi30.000000l2.000000t4.000000,6.000000");
  const MsParagraphFormat* format = record.getParagraphFormat(0);
  ASSERT_TRUE(format && format->alignment);
  EXPECT_EQ(*format->alignment, MsParagraphFormat::Alignment::Center);
  // The first code that holds a format wins: qc came before sa1.5, so the spacing is not taken.
  EXPECT_FALSE(format->hasLineSpacing);

  // Within one code alignment and spacing go together, and the same spacing is taken when no other
  // format precedes it.
  const MsTextRunRecord spaced = parse(L"\\psa1.5,qr;x");
  ASSERT_TRUE(spaced.getParagraphFormat(0));
  EXPECT_EQ(*spaced.getParagraphFormat(0)->alignment, MsParagraphFormat::Alignment::Right);
  const MsTextRunRecord atLeast = parse(L"\\psa1.5;x");
  EXPECT_TRUE(atLeast.getParagraphFormat(0)->isAtLeast);
  EXPECT_EQ(atLeast.getParagraphFormat(0)->factor, 1.5);
}

TEST(MTextParser, RunsEndWhereFieldsDo) {
  KyDbMText text;
  const KyString contents = L"by %<\\KyVar Author>%%<\\KyVar Filename>%, x \\Pend";
  ASSERT_EQ(text.setContents(contents), Status::Ok);
  KyDbField field(contents);  // both show "####"
  MsTextRunRecord record;
  ASSERT_EQ(record.parseDwgMText(&field, &text), Status::Ok);
  EXPECT_EQ(record.plainText(), L"by ########, xend");

  KyDbMText evaluated;
  // The fragments come from a second entity that holds the values of the fields as text. Nothing
  // in them shows where one "####" ends and the next begins; the record has to cut there by what
  // it parsed before.
  ASSERT_EQ(evaluated.setContents(field.getFieldCode(KyDbField::kValues)), Status::Ok);
  evaluated.explodeFragments([&](const KyDbMTextFragment& fragment) { return record.addFragment(fragment), true; });
  struct Run {
    KyString text, code;
    double x;
  };
  // Letters are one unit wide: "by " ends at 3, and the two values of four letters end at 7 and
  // 11. The last run starts a new line at 0.
  const Run expected[] = {{L"by ", L"", 0},
                          {L"####", L"\\KyVar Author", 3},
                          {L"####", L"\\KyVar Filename", 7},
                          {L", x", L"", 11},
                          {L"end", L"", 0}};
  ASSERT_EQ(record.runs().size(), std::size(expected));
  for (std::size_t i = 0; i < std::size(expected); ++i) {
    const MsTextRun& run = record.runs()[i];
    EXPECT_EQ(run.fragment.text, expected[i].text);
    EXPECT_EQ(run.fieldCode, expected[i].code);
    // Each value fits into one run, which therefore both starts and ends its field; runs of plain
    // text do neither or have no code.
    EXPECT_EQ(run.startsField && run.endsField, !run.fieldCode.isEmpty());
    EXPECT_NEAR(run.fragment.location.x, expected[i].x, 1e-9);
  }
  EXPECT_EQ(record.runs()[3].breaks, (Breaks{kParagraph}));
}

TEST(MTextParser, TheFieldOfASingleLineHoldsNoCodes) {
  KyDbMText text;
  const KyDbField field(L"C:\\PLAN %<\\KyVar Author>%");
  MsTextRunRecord record;
  ASSERT_EQ(record.parseDwgMText(&field, &text, MsTextRunRecord::FieldOf::Text), Status::Ok);
  // Read as paragraph text, the \P of "\PLAN" would be a break and leave "LAN".
  EXPECT_EQ(record.plainText(), L"C:\\PLAN ####");
  // A field alone is not enough: without an entity the call fails.
  EXPECT_EQ(record.parseDwgMText(&field, nullptr), Status::MissingObject);
}
