// The codes that a drawing's texts carry inside their string.
#pragma once

#include <cstdint>
#include <span>

#include "platform/host/runtime/ky_string.h"
#include "platform/system/code_pages.h"

// The text between the codes that draw a line below or above it.
KyString applyUnderlineOverlineCodes(const KyString& text, bool underlined, bool overlined);

// A single line without those codes and without the marks around fields.
struct MsPlainText {
  KyString text;
  bool isUnderlined = false;
  bool isOverlined = false;
};
MsPlainText convertDwgFormatCodes(const KyString& text);

bool isLinedInPart(const KyString& text);  // some letters of a single line have a line below or above, others don't

// The letters themselves in place of codes like "\U+00B2" and "%%178". Those that can't be shown, or that the code page
// has nothing for, keep their codes.
KyString convertLetterCodes(const KyString& text, int page = kUnicodePage);

// What follows a run of a text node.
enum class MsTextBreak : std::uint8_t { Tab = 1, Paragraph = 2, HardBlank = 3 };
KyString breakCodesToDwg(std::span<const MsTextBreak> breaks);

// The text of a run, and a half of a fraction, as contents of a paragraph text: nothing in them is a code there, nor
// together with what stands before them.
void appendRunText(KyString& contents, const KyString& text);
KyString escapeStackText(const KyString& text);

// Plain text as contents of a paragraph text: "\", "{" and "}" get a backslash, but for what stands in fields.
KyString escapeMTextContents(const KyString& text);
// The same for the string of a single line, whose own codes for letters and lines become what a paragraph text has.
KyString convertLineToMTextContents(const KyString& text);
