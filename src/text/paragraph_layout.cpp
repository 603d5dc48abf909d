#include "text/paragraph_layout.h"

#include <algorithm>

#include "text/text_placement.h"

namespace {

constexpr double kMost = 100.0;  // lines and blanks in one place: a damaged text can lie anywhere
constexpr double kLeastSpacing = 0.25, kMostSpacing = 4.0;  // of lines: the drawing's limits
constexpr double kFactorOfStep = 0.6;                       // the drawing's factor for a step of one letter height
constexpr double kRounding = 1e-3;                          // of sizes, in parts of the height
constexpr double kWidestJoint = 0.2;                        // in letters
constexpr double kUors = 2.0;                               // how far rounding moves one text from another

// What stands on one baseline: its height, and from where to where it reaches.
struct Line {
  double y;
  double start, end;
  double measuredEnd;
};

bool isOnNewLine(const MsNodeText& text, double y, const MsNodeParagraph& node) {
  return std::abs(text.start.y - y) > 0.5 * node.letterHeight;
}

std::vector<Line> linesOf(const MsNodeParagraph& node) {
  std::vector<Line> lines;
  for (const MsNodeText& text : node.texts) {
    const double start = text.start.x;
    if (lines.empty() || isOnNewLine(text, lines.back().y, node)) lines.push_back({text.start.y, start, start, start});
    lines.back().start = std::min(lines.back().start, start);
    lines.back().end = std::max(lines.back().end, start + text.width);
    lines.back().measuredEnd = std::max(lines.back().measuredEnd, start + text.measured.value_or(text.width));
  }
  return lines;
}

// The step between baselines that is near to the given one and leads to every line; 0 without one.
double fitLineStep(const std::vector<Line>& lines, double step, double slack) {
  std::vector<double> steps{0.0};
  for (std::size_t i = 1; i < lines.size(); ++i) {
    const double more = std::round((lines[i - 1].y - lines[i].y) / step);
    if (!(more >= 1.0 && more <= kMost)) return 0.0;
    steps.push_back(steps.back() + more);
  }
  const double fitted = (lines.front().y - lines.back().y) / steps.back();
  for (std::size_t i = 1; i < lines.size(); ++i) {
    if (std::abs(lines.front().y - fitted * steps[i] - lines[i].y) > slack) return 0.0;
  }
  return std::abs(fitted - step) * steps.back() <= kUors ? step : fitted;  // or it would wander from trip to trip
}

// The usual step, or else the least that there is; 0 when the lines stand unevenly.
double findLineStep(const std::vector<Line>& lines, double usual, double slack) {
  if (const double step = fitLineStep(lines, usual, slack); step > 0.0) return step;
  double least = lines[0].y - lines[1].y;
  for (std::size_t i = 2; i < lines.size(); ++i) least = std::min(least, lines[i - 1].y - lines[i].y);
  return fitLineStep(lines, least, slack);
}

// What all lines are centred on or end at: the usual place, or else that of the first line. None when they disagree.
std::optional<double> findAnchor(const std::vector<Line>& lines, double column, double usual, double slack) {
  const auto anchorOf = [&](const Line& line, double Line::*end) {
    return line.start + column * (line.*end - line.start);
  };
  for (const bool isUsual : {true, false}) {
    for (double Line::*end : {&Line::end, &Line::measuredEnd}) {
      const double place = isUsual ? usual : anchorOf(lines.front(), end);
      const auto leadsThere = [&](const Line& line) { return std::abs(anchorOf(line, end) - place) <= slack; };
      if (std::ranges::all_of(lines, leadsThere)) return place;
    }
  }
  return std::nullopt;
}

double columnOf(const MsNodeParagraph& node) {  // 0 left, 0.5 centre, 1 right
  return 0.5 * ((static_cast<int>(node.attachment) - 1) % 3);
}

std::optional<KyGeVector2d> findShift(const MsNodeParagraph& node, const std::vector<Line>& lines) {
  const double column = columnOf(node);
  const std::optional<double> x = column == 0.0
                                      ? std::ranges::min(lines, {}, &Line::start).start
                                      : findAnchor(lines, column, node.hook.x, 0.25 * node.letterWidth + kUors);
  if (!x) return std::nullopt;
  const double y = getParagraphHang(node.attachment, lines.front().y, lines.back().y, node.letterHeight);
  const auto visible = [&](double way) { return std::abs(way) <= kRounding * node.letterHeight + kUors ? 0.0 : way; };
  return KyGeVector2d{visible(*x - node.hook.x), visible(y - node.hook.y)};
}

// How far behind the end of a text another one can begin that belongs to the same word. Whoever measures as we do
// leaves no gap there.
double widestJoint(const MsNodeText& text) {
  const bool isCounted = text.measured && std::abs(*text.measured - text.width) <= 2.0 * kUors;
  return isCounted ? 2.0 * kUors : kWidestJoint * text.advance;
}

// Ends of lines, or blanks where a tab was: at least one, or two numbers would become one.
MsParagraphLayout::Gap gapBetween(const MsNodeText& before, const MsNodeText& next, double lineStep,
                                  const MsNodeParagraph& node) {
  if (isOnNewLine(next, before.start.y, node)) {
    const double lines = std::round(std::abs(next.start.y - before.start.y) / lineStep);
    return {.lines = static_cast<int>(std::clamp(lines, 1.0, kMost))};
  }
  const double distance = next.start.x - before.start.x;
  if (distance - before.measured.value_or(before.width) <= widestJoint(before)) return {};
  const double blanks = std::round((distance - before.width) / before.advance);
  return {.blanks = static_cast<int>(std::clamp(blanks, 1.0, kMost))};
}

// Lines that begin further right than others are indented. In other columns they begin anywhere.
double indentOf(const MsNodeText& first, const MsNodeParagraph& node) {
  if (node.isVertical || columnOf(node) != 0.0) return 0.0;
  const auto startOf = [](const MsNodeText& text) { return text.start.x; };
  const double distance = first.start.x - startOf(std::ranges::min(node.texts, {}, startOf));
  return distance > kUors ? std::round(distance / node.letterHeight / kRounding) * kRounding : 0.0;
}

std::vector<MsParagraphLayout::Gap> findGaps(const MsNodeParagraph& node, double lineStep) {
  std::vector<MsParagraphLayout::Gap> gaps;
  for (std::size_t i = 0; i < node.texts.size(); ++i) {
    const MsNodeText& text = node.texts[i];
    gaps.push_back(i == 0 ? MsParagraphLayout::Gap() : gapBetween(node.texts[i - 1], text, lineStep, node));
    const bool beginsLine = i == 0 || gaps[i].lines > 0;
    gaps[i].indent = beginsLine ? indentOf(text, node) : gaps[i - 1].indent;
  }
  return gaps;
}

}  // namespace

std::optional<MsParagraphLayout> layOutParagraph(const MsNodeParagraph& node) {
  const double height = node.letterHeight;
  double step = height + std::abs(node.lineSpacing);
  double factor = getLineSpacingFactor(node.lineSpacing, height);
  std::optional<KyGeVector2d> shift = KyGeVector2d();
  if (!node.isVertical) {
    const std::vector<Line> lines = linesOf(node);
    if (lines.size() > 1) {
      step = findLineStep(lines, step, 0.1 * height + kUors);
      factor = kFactorOfStep * step / height;
    }
    shift = step > 0.0 ? findShift(node, lines) : std::nullopt;
  }
  if (!shift || factor > kMostSpacing) return std::nullopt;
  return MsParagraphLayout{std::max(factor, kLeastSpacing), *shift, findGaps(node, step)};
}
