// Text nodes as other programs leave them, with letters of 1000 by 1000 UORs and lines 2000 apart.
#include "text/paragraph_layout.h"

#include <gtest/gtest.h>

#include "tests/support/geometry.h"

namespace {

constexpr double kLetter = 1000.0;

// One text of a node: where it starts, how many letters it has and, if known, how wide it really
// is in its font.
struct Piece {
  double x, y;
  int letters = 1;
  std::optional<double> measured = {};
};

std::optional<MsParagraphLayout> layOut(const std::vector<Piece>& pieces, TextAttachment attachment,
                                        double lineSpacing = 1000.0, bool isVertical = false) {
  MsNodeParagraph node{.texts = {},
                       .letterHeight = kLetter,
                       .letterWidth = kLetter,
                       .lineSpacing = lineSpacing,
                       .attachment = attachment,
                       .hook = {0, 0},
                       .isVertical = isVertical};
  for (const Piece& piece : pieces) {
    // The width by the count of letters, which a narrow or wide font does not keep; the measured
    // width is handed on beside it.
    const double width = piece.letters * kLetter;
    node.texts.push_back({{piece.x, piece.y}, kLetter, width, piece.measured});
  }
  return layOutParagraph(node);
}

// "|" for the end of a line, "_" for a blank, and indents in tenths of a letter before the texts, "a", "b"...
std::string written(const MsParagraphLayout& layout) {
  std::string all;
  char letter = 'a';
  double indent = 0.0;
  for (const MsParagraphLayout::Gap& gap : layout.gaps) {
    // Counts have to be zero or more, since a negative one would turn into a huge size.
    all.append(static_cast<std::size_t>(gap.lines), '|').append(static_cast<std::size_t>(gap.blanks), '_');
    // An indent is written only where it changes, starting from 0: "7a|0b|7c" goes in by 0.7
    // letters, back to the edge and in again.
    if (gap.indent != indent) all += std::to_string(std::lround(gap.indent * 10.0));
    indent = gap.indent;
    all += letter++;
  }
  return all;
}

}  // namespace

TEST(ParagraphLayout, TextsTellWhereTheyStand) {
  using enum TextAttachment;
  struct Case {
    const char* what;
    std::vector<Piece> pieces;
    TextAttachment attachment;
    std::string written;
    double factor;
    KyGeVector2d shift;
  };
  const Case cases[] = {
      {"as the node says", {{0, -1000}, {0, -3000}, {0, -7000}}, TopLeft, "a|b||c", 1.2, {0, 0}},
      {"two on one line", {{0, -1000, 2}, {2000, -1000}, {5000, -1000}}, TopLeft, "ab__c", 1.2, {0, 0}},
      {"behind a tab", {{0, -1000, 2, 2000}, {2100, -1000, 1, 1000}, {3000, -1000}}, TopLeft, "a_bc", 1.2, {0, 0}},
      {"in a narrow font", {{0, -1000, 4, 2000}, {2050, -1000, 2, 1000}, {3400, -1000}}, TopLeft, "ab_c", 1.2, {0, 0}},
      {"in a wide font", {{0, -1000, 4, 6000}, {6000, -1000}}, TopLeft, "ab", 1.2, {0, 0}},
      {"unmeasured", {{0, -1000, 4}, {4100, -1000, 2}, {6400, -1000}}, TopLeft, "ab_c", 1.2, {0, 0}},
      {"moved away", {{9000, 700}, {9000, -1300}}, TopLeft, "a|b", 1.2, {9000, 1700}},
      {"moved by a rounding", {{1.5, -1001}, {0, -3001}}, TopLeft, "a|b", 1.2, {0, 0}},
      {"indented", {{700, -1000}, {0, -3000}, {700, -5000}}, TopLeft, "7a|0b|7c", 1.2, {0, 0}},
      {"wider apart", {{0, -1000}, {0, -3500}, {0, -6000}}, TopLeft, "a|b|c", 1.5, {0, 0}},
      {"much closer, with an empty line", {{0, -1000}, {0, -2200}, {0, -4600}}, TopLeft, "a|b||c", 0.72, {0, 0}},
      {"centred", {{-2000, 500, 4}, {-1000, -1500, 2}}, MiddleCenter, "a|b", 1.2, {0, 0}},
      {"centred elsewhere", {{3000, 1000, 4}, {4000, -1000, 2}}, MiddleCenter, "a|b", 1.2, {5000, 500}},
      {"centred in a narrow font", {{-1400, 0, 4, 2800}, {-700, -2000, 2, 1400}}, TopCenter, "a|b", 1.2, {0, 1000}},
      {"on the right", {{-4000, 330, 4}}, BottomRight, "a", 1.2, {0, 0}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const std::optional<MsParagraphLayout> layout = layOut(c.pieces, c.attachment);
    // Ends the test at the first text without a layout, since the lines below read from it.
    ASSERT_TRUE(layout);
    EXPECT_EQ(written(*layout), c.written);
    EXPECT_NEAR(layout->lineSpacingFactor, c.factor, 1e-9);
    EXPECT_NEAR(layout->shift.x, c.shift.x, 1e-9);
    EXPECT_NEAR(layout->shift.y, c.shift.y, 1e-9);
  }
}

TEST(ParagraphLayout, NoParagraphTextShowsLinesThatStandAnyhow) {
  using enum TextAttachment;
  // Steps of 2000 and 3000 have no common line distance. In the fourth case the lines have their
  // middles at 2000 and 1000, in the last their ends at 4000 and 2000, so neither fits its
  // attachment.
  const std::tuple<const char*, std::vector<Piece>, TextAttachment> cases[] = {
      {"uneven", {{0, 0}, {0, -2000}, {0, -5000}}, TopLeft},
      {"upwards", {{0, 0}, {0, 2000}}, TopLeft},
      {"too far apart", {{0, 0}, {0, -500000}}, TopLeft},
      {"neither centred nor on one side", {{0, 0, 4}, {0, -2000, 2}}, TopCenter},
      {"ending apart", {{0, 0, 4}, {0, -2000, 2}}, TopRight}};
  for (const auto& [what, pieces, attachment] : cases) EXPECT_FALSE(layOut(pieces, attachment)) << what;
  // A single line has no distance to measure, so the node's own spacing counts: (1000 + 6000) /
  // (1000 * 5/3) = 4.2.
  EXPECT_FALSE(layOut({{0, 0}}, TopLeft, 6000.0)) << "of one line, with more room between lines than drawings know";
}

TEST(ParagraphLayout, ColumnsOfVerticalTextAreLines) {
  // Here x runs along a column and y across the columns. The first column ends at 5000 and the
  // second at 1000, so they are not centred to each other, but vertical text with this attachment
  // is accepted with columns that start level. The gap from 2000 to 4000 makes two blanks.
  const auto layout = layOut({{0, 0, 2}, {4000, 0}, {0, -2000}}, TextAttachment::TopCenter, 1000.0, true);
  ASSERT_TRUE(layout);
  EXPECT_EQ(written(*layout), "a__b|c");
}
