/*
 * Translates text justification between the numeric codes of design files and the two forms a
 * drawing has for it: a pair of horizontal and vertical modes, or one attachment point. Most
 * conversions split the value into a column and a row, and tables serve where arithmetic does not
 * fit. The functions share no state and answer unknown values with a fallback. The forms of the
 * drawing have no margin columns, so a trip there and back can change a code: 4 returns as 1.
 */
#include "text/justification.h"

namespace {

// Codes 0 to 14: columns from left to right, the two outer ones with a margin beside them, each with its top, middle
// and baseline. From 16 on: the lower edge of letters like "g".
constexpr int kLastRegular = 14;

bool isRegular(int justification) { return justification >= 0 && justification <= kLastRegular; }

// Margin codes join their outer column: 3 to 5 go left, 9 to 11 right. Unknown codes count as
// left.
int columnOf(int justification) {  // 0 left, 1 centre, 2 right
  if (isRegular(justification)) return justification < 6 ? 0 : justification < 9 ? 1 : 2;
  return justification == 20 ? 1 : justification == 22 || justification == 24 ? 2 : 0;
}

// Attachments count row by row from 1: row 2, column 1 gives 8.
TextAttachment attachmentAt(int row, int column) { return static_cast<TextAttachment>(1 + 3 * row + column); }

}  // namespace

MsTextModes convertTextJustDgn2Dwg(int justification, MsTextFill fill) {
  if (fill == MsTextFill::Fitted) return {TextHorizontalMode::Fit, TextVerticalMode::Baseline};
  if (fill == MsTextFill::Aligned) return {TextHorizontalMode::Aligned, TextVerticalMode::Baseline};
  const auto column = static_cast<TextHorizontalMode>(columnOf(justification));
  if (!isRegular(justification)) {
    // Only the even codes 16 to 24 are descender codes; 15 or a negative one ends at the left top.
    const bool isKnown = justification > 0 && justification <= 24 && justification % 2 == 0;
    return {column, isKnown ? TextVerticalMode::Bottom : TextVerticalMode::Top};
  }
  constexpr TextVerticalMode kRows[] = {TextVerticalMode::Top, TextVerticalMode::Middle, TextVerticalMode::Baseline};
  // Each column holds its rows in the same order: 7 is in column 1 with remainder 1, so centre and
  // middle.
  return {column, kRows[justification % 3]};
}

std::uint8_t convertTextJustDwg2Dgn(const MsTextModes& modes) {
  const auto column = static_cast<int>(modes.horizontal);
  constexpr std::uint8_t kBaseline[] = {2, 8, 14, 2, 7, 14};
  if (modes.vertical == TextVerticalMode::Baseline) return column < 6 ? kBaseline[column] : 0;
  // Modes past the three columns have an entry for the baseline only; with another row they become
  // 0, left top.
  if (column > 2) return 0;
  switch (modes.vertical) {
    case TextVerticalMode::Bottom:
      return static_cast<std::uint8_t>(16 + 4 * column);
    case TextVerticalMode::Middle:
      return static_cast<std::uint8_t>(1 + 6 * column);
    default:
      return static_cast<std::uint8_t>(6 * column);
  }
}

TextAttachment convertTextJustDgn2Attachment(int justification) {
  // Baseline and descender codes share the bottom row: 14 and 24 both give 9, which
  // convertAttachmentDwg2Dgn turns into 24.
  const int row = isRegular(justification) ? justification % 3 : 2;
  return attachmentAt(row, columnOf(justification));
}

std::uint8_t convertAttachmentDwg2Dgn(TextAttachment attachment) {
  constexpr std::uint8_t kCodes[] = {0, 0, 6, 12, 1, 7, 13, 16, 20, 24};
  const auto index = static_cast<std::size_t>(attachment);
  return index < std::size(kCodes) ? kCodes[index] : 0;
}

TextAttachment convertTextModesToAttachment(const MsTextModes& modes) {
  const auto column = static_cast<int>(modes.horizontal);
  if (modes.vertical == TextVerticalMode::Baseline) {
    const bool isMiddle = modes.horizontal == TextHorizontalMode::Middle;
    return attachmentAt(2, column <= 2 ? column : isMiddle ? 1 : 0);
  }
  if (column > 2) return TextAttachment::TopLeft;
  return attachmentAt(3 - static_cast<int>(modes.vertical), column);  // from the top down
}
