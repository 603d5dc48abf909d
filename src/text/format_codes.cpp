/*
 * Translates between the codes inside drawing strings, the letters they stand for and the contents
 * of paragraph texts. Single-line strings are walked code by code with textCodeAt, and underline
 * and overline are toggles whose state is carried from letter to letter. Text on its way into a
 * paragraph text is escaped so that its own characters don't act as codes there, while whole
 * fields are left as they are in escapeMTextContents. Escaping comes before codes are inserted,
 * since it would otherwise put backslashes before those too.
 */
#include "text/format_codes.h"

#include <optional>
#include <utility>
#include <vector>

#include "platform/host/annotation/text_codes.h"

namespace {

// Where fields stand: from "%<" to behind the ">%" that belongs to it. Fields inside others are not listed.
struct Range {
  std::size_t start;
  std::size_t end;
};
// Keeps the open "%<" on a stack. A "%<" that is never closed yields no range, but closed fields
// behind it still do. The ranges come out in text order and don't overlap, which
// escapeMTextContents relies on.
std::vector<Range> findFields(std::wstring_view text) {
  std::vector<std::size_t> open;
  std::vector<Range> fields;
  for (std::size_t at = 0; at + 1 < text.size(); ++at) {
    if (text[at] == L'%' && text[at + 1] == L'<') {
      open.push_back(at++);
    } else if (text[at] == L'>' && text[at + 1] == L'%' && !open.empty()) {
      while (!fields.empty() && fields.back().start > open.back()) fields.pop_back();
      fields.push_back({open.back(), at + 2});
      open.pop_back();
      ++at;
    }
  }
  return fields;
}

KyString withBackslashes(std::wstring_view text, std::wstring_view before) {
  KyString escaped;
  for (wchar_t letter : text) {
    if (before.find(letter) != before.npos) escaped += L'\\';
    escaped += letter;
  }
  return escaped;
}

constexpr std::wstring_view kCodeLetters = L"\\{}";

struct Lines {
  bool below = false;
  bool above = false;
  bool operator==(const Lines&) const = default;
};
// The lines at each letter that a single line shows.
template <class Visit>
void visitLetters(const KyString& text, Visit visit) {
  // Both start off, and each "%%u" or "%%o" flips its own. Codes that show nothing don't reach the
  // visitor, so a toggle at the very end has no effect on the result.
  Lines lines;
  for (std::size_t at = 0; at < text.length();) {
    const bool canBeCode = text[at] == L'%' || text[at] == L'>';
    const TextCode code = canBeCode ? textCodeAt(text, at) : TextCode{};
    const KyString letters = text.mid(at, code.length).toLower();
    if (letters == L"%%u") lines.below = !lines.below;
    if (letters == L"%%o") lines.above = !lines.above;
    if (code.length == 0 || code.shown > 0) visit(lines);
    // At least one character is passed, or a letter without a code would hold the loop forever.
    at += std::max<std::size_t>(code.length, 1);
  }
}

}  // namespace

KyString applyUnderlineOverlineCodes(const KyString& text, bool underlined, bool overlined) {
  if (!underlined && !overlined) return text;
  KyString codes;
  if (underlined) codes += L"%%u";
  if (overlined) codes += L"%%o";
  // The same codes serve at both ends, as the second occurrence switches the line off: "%%uAB%%u".
  return codes + text + codes;
}

MsPlainText convertDwgFormatCodes(const KyString& text) {
  MsPlainText plain{text};
  if (!text.contains(L"%")) return plain;  // every code has one
  // One lined letter is enough to set a flag for the whole text, so this has to read the codes
  // before they are erased below. isLinedInPart tells whether the flags hold for every letter.
  visitLetters(text, [&](const Lines& lines) {
    plain.isUnderlined |= lines.below;
    plain.isOverlined |= lines.above;
  });
  for (const KyString code : {L"%%u", L"%%U", L"%%o", L"%%O", L"%<", L">%"}) {
    // Again from the start: what is left can be a code in its turn.
    for (std::size_t at; (at = plain.text.find(code)) != KyString::npos;) plain.text.erase(at, code.length());
  }
  return plain;
}

// "%%uAB%%u C" is lined in part, "%%uAB%%u" is not. A text that shows no letters gives false.
bool isLinedInPart(const KyString& text) {
  if (!text.contains(L"%%")) return false;
  std::optional<Lines> first;
  bool differ = false;
  visitLetters(text, [&](const Lines& lines) {
    if (!first) first = lines;
    differ |= lines != *first;
  });
  return differ;
}

KyString convertLetterCodes(const KyString& text, int page) {
  if (!text.contains(L"\\U+") && !text.contains(L"%%")) return text;
  const auto isReadable = [page](wchar_t letter) {
    const bool isControl = letter < 0x20 || (letter >= 0x7F && letter < 0xA0);
    if (isControl || (letter >= 0xD800 && letter < 0xE000)) return false;
    // A result of "?" is taken to mean that the page lacks the letter, so a real question mark has
    // to be let through first.
    return letter == L'?' || page == kUnicodePage || wideToBytes({&letter, 1}, page) != "?";
  };
  KyString letters;
  for (std::size_t at = 0; at < text.length();) {
    const TextCode code = text[at] == L'\\' || text[at] == L'%' ? textCodeAt(text, at) : TextCode{};
    const CodedLetter coded = code.length ? codedLetterAt(text, at) : CodedLetter{};
    const std::size_t length = std::max({coded.length, code.length, std::size_t{1}});
    // A code that isn't replaced is copied whole, so that its tail isn't read as the start of
    // another.
    letters += coded.length && isReadable(coded.letter) ? KyString(1, coded.letter) : text.mid(at, length);
    at += length;
  }
  return letters;
}

KyString breakCodesToDwg(std::span<const MsTextBreak> breaks) {
  KyString text;
  for (MsTextBreak code : breaks) {
    if (code == MsTextBreak::Tab) text += L'\t';
    if (code == MsTextBreak::Paragraph) text += L"\\P";
    if (code == MsTextBreak::HardBlank) text += L"\\~";
  }
  return text;
}

void appendRunText(KyString& contents, const KyString& text) {
  constexpr const wchar_t* kApart = L"{}";  // an empty group keeps "%" and "<" from beginning a field
  // The pair can also arise across two runs: "50%" followed by "<b" becomes "50%{}<b".
  if (contents.endsWith(L"%") && text.startsWith(L"<")) contents += kApart;
  KyString escaped = withBackslashes(text, kCodeLetters);
  // Comes after the escaping, which would otherwise turn the inserted braces into visible ones.
  escaped.replace(L"%<", KyString(L"%") + kApart + L"<");
  contents += escaped;
}

// Besides the usual letters, "/", "#" and "^" would split the stack and ";" would end it, so "1/2"
// becomes "1\/2".
KyString escapeStackText(const KyString& text) {
  KyString escaped = withBackslashes(text, L"\\{};/#^");
  escaped.replace(L"%<", L"%\\<");
  return escaped;
}

// "{%<\A>%}" becomes "\{%<\A>%\}": only the stretches between the fields are escaped.
KyString escapeMTextContents(const KyString& text) {
  if (text.findAnyOf(kCodeLetters) == KyString::npos) return text;
  KyString escaped;
  std::size_t at = 0;
  for (const Range& field : findFields(text)) {
    escaped += withBackslashes(text.view().substr(at, field.start - at), kCodeLetters);
    escaped += text.view().substr(field.start, field.end - field.start);
    at = field.end;
  }
  return escaped + withBackslashes(text.view().substr(at), kCodeLetters);
}

KyString convertLineToMTextContents(const KyString& text) {
  // Letters are decoded first: "\U+007B" becomes "{" and then "\{", whereas escaping first would
  // double the backslash of the code.
  const KyString escaped = escapeMTextContents(convertLetterCodes(text));
  KyString contents;
  bool isUnderlined = false, isOverlined = false;
  for (std::size_t at = 0; at < escaped.length();) {
    const std::size_t length = escaped[at] == L'%' ? std::max<std::size_t>(textCodeAt(escaped, at).length, 1) : 1;
    const std::wstring_view code = escaped.view().substr(at, length);
    if (code == L"%%u" || code == L"%%U") {
      // std::exchange returns the state before the flip, so the first code opens with "\L" and the
      // next closes with "\l".
      contents += std::exchange(isUnderlined, !isUnderlined) ? L"\\l" : L"\\L";
    } else if (code == L"%%o" || code == L"%%O") {
      contents += std::exchange(isOverlined, !isOverlined) ? L"\\o" : L"\\O";
    } else if (code == L"%<") {  // the value of a field has no codes
      // Without a closing mark the rest of the text is copied. Limiting to the length - 2 before
      // adding 2 keeps npos from wrapping round.
      const std::size_t end = std::min(escaped.find(L">%", at + 2), escaped.length() - 2) + 2;
      contents += escaped.view().substr(at, end - at);
      at = end;
      continue;
    } else {
      contents += code;
    }
    at += length;
  }
  return contents;
}
