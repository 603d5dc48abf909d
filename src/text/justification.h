// Justification codes of design files, from 0 (left top) to 24 (right descender), and what a drawing has for them.
#pragma once

#include "platform/host/annotation/db_text.h"

struct MsTextModes {
  TextHorizontalMode horizontal = TextHorizontalMode::Left;
  TextVerticalMode vertical = TextVerticalMode::Baseline;
  bool operator==(const MsTextModes&) const = default;
};
inline MsTextModes textModesOf(const KyDbText& text) { return {text.horizontalMode(), text.verticalMode()}; }

// How a text fills the space between two points; Fitted stretches its letters, Aligned scales them.
enum class MsTextFill : std::uint8_t { None, Aligned, Fitted };

MsTextModes convertTextJustDgn2Dwg(int justification, MsTextFill fill = MsTextFill::None);
std::uint8_t convertTextJustDwg2Dgn(const MsTextModes& modes);

// Of text nodes, which become paragraph texts.
TextAttachment convertTextJustDgn2Attachment(int justification);
std::uint8_t convertAttachmentDwg2Dgn(TextAttachment attachment);

TextAttachment convertTextModesToAttachment(const MsTextModes& modes);

// The origin of such a text lies on its baseline: left, left margin, centre, right margin, right.
constexpr bool isBaselineJustification(int justification) {
  return justification >= 2 && justification <= 14 && justification % 3 == 2;
}
