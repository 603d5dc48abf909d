/*
 * Walks once through the contents of a paragraph text, gathers the plain text, and files fields,
 * breaks and paragraph formats in the run record under the length that the plain text has at that
 * moment. Each handler returns the place where reading goes on, and that is what moves the loop.
 * Tabs, hard blanks and paragraph ends leave no character in the plain text, so the places in the
 * record fit this plain text and not the raw contents. Output and counters live in the object and
 * are not reset, so one parser serves one parse.
 */
#include "text/mtext_contents_parser.h"

#include "platform/host/annotation/text_codes.h"
#include "platform/system/code_pages.h"

namespace {

constexpr std::size_t npos = std::wstring_view::npos;

MsParagraphFormat::Alignment alignmentOf(wchar_t letter) {
  constexpr std::wstring_view kLetters = L"lcrjd";  // in the order of the enumeration
  const std::size_t index = kLetters.find(letter);
  // The enumeration starts with None, hence the 1: "c" is found at 1 and becomes 2, Center. An
  // unknown letter becomes None.
  return static_cast<MsParagraphFormat::Alignment>(index == npos ? 0 : index + 1);
}

}  // namespace

KyString MsMTextContentsParser::parse(const KyString& contents, const std::vector<KyString>& fieldCodes) {
  KyString text = contents;
  text.replace(L"\n", L"\\P");
  // Only a view of the local string: text must stay unchanged from here on, and the view is not
  // valid after the return.
  m_contents = text;
  for (std::size_t at = 0; at < m_contents.size();) {
    switch (const wchar_t letter = m_contents[at]) {
      case L'\\':
        // A backslash that ends the contents has no code behind it and is dropped.
        at = at + 1 < m_contents.size() ? controlCode(at + 1) : at + 1;
        break;
      case L'%':
        at = field(at, fieldCodes);
        break;
      case L'\t':
        at = tabs(at);
        break;
      case L'{':
      case L'}':
        ++at;
        break;
      default:
        m_out += letter;
        ++at;
    }
  }
  return KyString(std::move(m_out));
}

std::size_t MsMTextContentsParser::field(std::size_t at, const std::vector<KyString>& fieldCodes) {
  const std::size_t start = at + 2;
  const bool begins = m_contents.substr(at).starts_with(L"%<");
  const std::size_t end = begins ? m_contents.find(L">%", start) : npos;
  // The test for npos comes first, as start may lie behind the end, where substr would throw. Of
  // an outer field only the percent sign is written here; the loop then goes on and meets the
  // inner one.
  if (end == npos || m_contents.substr(start, end - start).find(L"%<") != npos) {
    m_out += L'%';
    return at + 1;
  }
  if (m_nextFieldCode < fieldCodes.size()) {
    // Must come before the value is appended, while the length of the plain text is still the
    // field's start. "ab%<12>%" gives start 2 and length 2, and reading goes on at 8. When the
    // codes run out, the value stays as ordinary text.
    m_record.m_fields.push_back({m_out.size(), end - start, fieldCodes[m_nextFieldCode++]});
  }
  m_out += m_contents.substr(start, end - start);
  return end + 2;
}

std::size_t MsMTextContentsParser::asText(std::size_t at) {
  m_out += L'\\';
  m_out += m_contents[at];
  return at + 1;
}

std::size_t MsMTextContentsParser::controlCode(std::size_t at) {
  switch (const wchar_t letter = m_contents[at]) {
    case L'A':
    case L'C':
    case L'F':
    case L'H':
    case L'Q':
    case L'T':
    case L'W':
    case L'c':
    case L'f': {
      // The argument of these codes is skipped up to its semicolon; without one, the code stays as
      // text.
      const std::size_t end = m_contents.find(L';', at);
      return end == npos ? asText(at) : end + 1;
    }
    case L'K':
    case L'L':
    case L'N':
    case L'O':
    case L'k':
    case L'l':
    case L'o':
      return at + 1;
    case L'~':
      m_record.appendBreaks(m_out.size(), {MsTextBreak::HardBlank});
      return at + 1;
    case L'P':
      return paragraphs(at);
    case L'S':
      return stack(at);
    case L'U':
      // The coded letter is read from its backslash, one place back, so its length counts from
      // there too.
      if (const CodedLetter code = codedLetterAt(m_contents, at - 1); code.length > 0) {
        m_out += code.letter;
        return at - 1 + code.length;
      }
      return asText(at);
    case L'p':
      return paragraphFormat(at);
    case L'\\':
    case L'{':
    case L'}':
      m_out += letter;
      return at + 1;
    default:
      return asText(at);
  }
}

std::size_t MsMTextContentsParser::tabs(std::size_t at) {
  std::vector<MsTextBreak> breaks;
  for (; at < m_contents.size() && m_contents[at] == L'\t'; ++at) breaks.push_back(MsTextBreak::Tab);
  m_record.appendBreaks(m_out.size(), breaks);
  return at;
}

std::size_t MsMTextContentsParser::paragraphs(std::size_t at) {
  // Cuts the blanks before the paragraph end, but not into a fraction. With nothing but blanks,
  // npos + 1 wraps to 0. In "a\P  \Pb" the second cut goes back to length 1, so both breaks stand
  // at place 1.
  m_out.erase(std::max(m_out.find_last_not_of(L' ') + 1, m_stackEnd));
  m_record.moveBreaksBack(m_out.size());
  std::vector<MsTextBreak> breaks{MsTextBreak::Paragraph};
  for (++at; m_contents.substr(at).starts_with(L"\\P"); at += 2) breaks.push_back(MsTextBreak::Paragraph);
  m_record.appendBreaks(m_out.size(), breaks);
  return at;
}

std::size_t MsMTextContentsParser::stack(std::size_t at) {
  const TextStack stack = textStackAt(m_contents, at + 1);
  if (stack.separator) {
    // The separator is left out: a fraction of 1 and 2 adds "12".
    m_out += stack.numerator + stack.denominator;
    m_stackEnd = m_out.size();
  } else {
    asText(at);
  }
  return stack.end;
}

std::size_t MsMTextContentsParser::paragraphFormat(std::size_t at) {
  const std::size_t end = m_contents.find(L';', at);
  if (end == npos) return asText(at);
  const std::wstring_view code = m_contents.substr(at, end - at);
  // Stays set for the rest of the contents, and must be set before takeIndents reads it: after a
  // "px" code, "pi2" is stored as "pxi2".
  m_hasExtendedIndents |= code.size() > 1 && code[1] == L'x';
  takeIndents(code);
  takeAlignment(code);
  takeLineSpacing(code);
  return end + 1;
}

void MsMTextContentsParser::takeIndents(std::wstring_view code) {
  // Finding one of these letters also proves that code[1] exists, since the code begins with "p".
  if (code.find_first_of(L"ilt") == npos) return;
  KyString indents(code);
  if (m_hasExtendedIndents && code[1] != L'x') indents.insert(1, L"x");
  m_record.setParagraphIndentCode(m_out.size(), {m_textHeight, indents});
}

void MsMTextContentsParser::takeAlignment(std::wstring_view code) {
  // npos + 1 wraps to 0, so 0 means that there is no "q".
  const std::size_t letter = code.find(L'q') + 1;
  if (letter == 0 || letter >= code.size()) return;
  MsParagraphFormat format;
  format.alignment = alignmentOf(code[letter]);
  m_record.setParagraphFormat(m_out.size(), format);
}

void MsMTextContentsParser::takeLineSpacing(std::wstring_view code) {
  const std::size_t letter = code.find(L's') + 1;
  if (letter == 0 || letter >= code.size()) return;
  MsParagraphFormat format;
  format.hasLineSpacing = true;
  if (code[letter] != L'*') {
    format.isAtLeast = code[letter] == L'a';
    // Without a comma the count becomes huge and substr stops at the end of the code. "sa1.2,qc"
    // leaves "1.2" here.
    const std::wstring_view value = code.substr(letter + 1, code.find(L',', letter) - letter - 1);
    const bool hasNumber = value.find_first_of(L"0123456789") != npos;
    format.factor = hasNumber ? leadingNumber(value) : 1.0;
  }
  m_record.setParagraphFormat(m_out.size(), format);
}
