/*
 * Checks how hatch pattern files are read from memory, how their numbers are written, and when two
 * pattern lines count as equal. The first test goes through a helper that wraps a string as bytes,
 * and looks at the resulting list field by field; the others run tables of cases directly against
 * the formatter and the comparison.
 */
#include "core/values/hatch_patterns.h"

#include <gtest/gtest.h>

namespace {

MsHatchPatterns parsed(std::string_view text) {
  MsHatchPatterns patterns;
  parsePatFile({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}, patterns);
  return patterns;
}

TEST(HatchPatterns, FilesAreReadLineByLine) {
  const MsHatchPatterns patterns = parsed(
      "; a title\r\n*P1, diagonal\r\n45, 0,0, 0,.125\r\n;between\r\n  -30.5,1,2,3\r\n*P2\r\nrubbish\r\n\r\n"
      "0,0,0,0,1,.5,-.25,0,\r\n*Empty");
  ASSERT_EQ(patterns.size(), 3u);
  // The text after the comma in the heading is not part of the name.
  EXPECT_EQ(patterns[0].name, L"P1");
  ASSERT_EQ(patterns[0].lines.size(), 2u);
  EXPECT_TRUE(isSamePatternLine(patterns[0].lines[0], {45, 0, 0, 0, 0.125, {}}));
  EXPECT_TRUE(isSamePatternLine(patterns[0].lines[1], {-30.5, 1, 2, 3, 0, {}}));
  // Neither "rubbish" nor the blank line ends P2, so the line of numbers after them still belongs
  // to it.
  ASSERT_EQ(patterns[1].lines.size(), 1u);
  // The comma at the end adds no fourth dash.
  EXPECT_EQ(patterns[1].lines[0].dashes, (std::vector<double>{0.5, -0.25, 0}));
  EXPECT_EQ(patterns[2].name, L"Empty");
  EXPECT_TRUE(parsed("").empty());
  // Numbers before the first heading have no pattern to go to and are dropped.
  EXPECT_TRUE(parsed("45,0,0,0,1\r\n").empty());
}

TEST(HatchPatterns, NumbersAreWrittenAsShortAsTheyGo) {
  const struct {
    double value;
    const wchar_t* text;
  } cases[] = {{90, L",90"},
               {0.99999999, L",1"},
               {-2.99999999, L",-3"},
               {-0.125, L",-0.125"},
               {2.5, L",2.5"},
               {-1e-9, L",0"},
               {3e10,
                L",3"
                L"0000000000"}};
  for (const auto& c : cases) EXPECT_EQ(formatPatNumber(c.value), c.text);
  EXPECT_EQ(formatPatNumber(2.5, false), L"2.5");
  // By default -1e-9 becomes 0; the tiny third argument keeps the digits of a small number.
  EXPECT_EQ(formatPatNumber(1.23e-8, false, 1e-19), L"0.0000000123");
}

TEST(HatchPatterns, LinesAreTheSameWhateverFullTurnsTheyMade) {
  const MsHatchPatternLine line{0, 1, 2, 3, 4, {5, -6}};
  const struct {
    MsHatchPatternLine other;
    bool same;
  } cases[] = {{{360, 1, 2, 3, 4, {5, -6}}, true},
               {{180, 1, 2, 3, 4, {5, -6}}, false},
               {{0, 1, 2, 3, 4, {5}}, false},
               {{0, 1, 2, 3, 4, {5, -6.001}}, false},
               {{0, 1.000001, 2, 3, 4, {5, -6}}, true}};
  for (const auto& c : cases) EXPECT_EQ(isSamePatternLine(line, c.other), c.same);
  // Only 8.1e-6 lies between these offsets, yet they differ, while 1e-6 on a value of 1 passed
  // above.
  EXPECT_FALSE(isSamePatternLine({0, 0, 0, 0, 4.2e-6, {}}, {0, 0, 0, 0, 1.23e-5, {}}));
}

}  // namespace
