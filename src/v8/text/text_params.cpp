/*
 * Converts indents, tab stops and line spacing between the design's lengths and the codes and
 * factors of a drawing's paragraph text. toDwgCode writes only a change from the paragraph before,
 * and fromDwgCode applies such a change to the values already held, so paragraphs must be handled
 * in order.
 */
#include "v8/text/text_params.h"

#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "text/mtext_parser.h"
#include "text/text_placement.h"

namespace {

constexpr double kLineDistance = 1.66;                      // between baselines, in letter heights
constexpr double kLeastSpacing = 0.25, kMostSpacing = 4.0;  // the drawing's limits

// With two decimals, and with more where those would move the text.
KyString lengthText(double length) {
  // 1.25 gives "1.25", while 0.3333 is a third of a hundredth off and gives "0.33330000".
  const bool isRound = std::abs(length * 100.0 - std::round(length * 100.0)) < 1e-5;
  return KyString().format(isRound ? L"%.2f" : L"%.8f", length);
}

}  // namespace

KyString MsTextIndentation::toDwgCode(const MsTextIndentation& before, std::optional<double> textHeight) const {
  if (*this == before) return {};
  const auto counted = [&](double length) { return lengthText(length / textHeight.value_or(1.0)); };
  const double indent = convertLengthDgn2Dwg(paragraphIndent);
  KyString code = textHeight ? L"\\pxi" : L"\\pi";
  // The first line is written relative to the indent. With an indent of 2, a first line at 3 and a
  // stop at 5, the code is \pi1.00,l2.00,t5.00; and with a text height of 2 it is
  // \pxi0.50,l1.00,t2.50;
  code += counted(convertLengthDgn2Dwg(firstLineIndent) - indent) + L",l" + counted(indent);
  KyString stops;
  for (double stop : tabStops) {
    const double place = convertLengthDgn2Dwg(stop);  // in the drawing the indent is a stop by itself
    if (std::abs(stop) <= kTiny || std::abs(place - indent) <= kTiny) continue;
    stops += (stops.isEmpty() ? L"" : L",") + counted(place);
  }
  // A bare ",t" is written when only the paragraph before had stops, as fromDwgCode clears the old
  // ones on seeing the letter.
  if (!stops.isEmpty() || !before.tabStops.empty()) code += L",t" + stops;
  return code + L";";
}

void MsTextIndentation::fromDwgCode(const MsIndentCode& code) {
  // Taken before the indent changes, so that the first line keeps its distance: with an indent of
  // 2 and a first line at 3, a code with only l4 gives 4 and 5.
  double firstLine = firstLineIndent - paragraphIndent;
  // Removes the stop that an earlier call added for the indent; the new indent is added again
  // below.
  if (!tabStops.empty() && tabStops.back() == paragraphIndent) tabStops.pop_back();
  for (double value : code.valuesOf(L'i')) firstLine = convertLengthDwg2Dgn(value);
  for (double value : code.valuesOf(L'l')) paragraphIndent = convertLengthDwg2Dgn(value);
  if (code.code.contains(L"t")) tabStops.clear();
  for (double value : code.valuesOf(L't')) {
    if (value != 0.0) tabStops.push_back(convertLengthDwg2Dgn(value));
  }
  if (std::abs(paragraphIndent) > kTiny) tabStops.push_back(paragraphIndent);
  firstLineIndent = paragraphIndent + firstLine;
}

void MsTextParagraph::setLineSpacing(bool isAtLeast, double dwgFactor, double textHeight) {
  lineSpacingType = isAtLeast ? MsLineSpacingType::AtLeast : MsLineSpacingType::Exact;
  // getDwgFactor undoes this: factor 1.5 at height 100 is stored as 249, and 249 / 166 is 1.5
  // again.
  lineSpacing = isAtLeast ? dwgFactor : dwgFactor * textHeight * kLineDistance;
}

double MsTextParagraph::getDwgFactor(double textHeight) const {
  const double factor = lineSpacingType == MsLineSpacingType::AtLeast ? lineSpacing
                        : lineSpacingType == MsLineSpacingType::Exact
                            ? std::abs(lineSpacing) / (textHeight * kLineDistance)
                            : getLineSpacingFactor(lineSpacing, textHeight);
  const double limited = std::clamp(factor, kLeastSpacing, kMostSpacing);
  // A factor outside the limits becomes 1, not the nearest limit: 5 gives 1. Only a rounding error
  // at the edge is pulled back.
  return std::abs(factor - limited) < kTiny ? limited : 1.0;
}
