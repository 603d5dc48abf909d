// The format codes of paragraph texts. What is shown here is character for character what exporters of paragraph texts
// count: unknown and cut-off codes are text, hard blanks are none.
#include <charconv>

#include "platform/host/annotation/mtext_layout.h"
#include "platform/host/annotation/text_codes.h"
#include "platform/host/geometry/ge.h"

namespace {

// A number with a full stop; the text goes on behind it. Nothing when there is none.
std::optional<double> takeNumber(std::wstring_view& text) {
  // Everything that looks like part of a number is taken off, even when it does not parse: "1.5x"
  // leaves "x" and "-;" leaves ";".
  std::string digits;
  for (wchar_t c : text) {
    if (!((c >= L'0' && c <= L'9') || c == L'.' || c == L'-' || c == L'+')) break;
    digits.push_back(static_cast<char>(c));
  }
  text.remove_prefix(digits.size());
  // std::from_chars knows no leading plus sign and would refuse "+2" without this.
  if (digits.starts_with('+')) digits.erase(0, 1);
  double value = 0.0;
  auto result = std::from_chars(digits.data(), digits.data() + digits.size(), value);
  return result.ec == std::errc() ? std::optional(value) : std::nullopt;
}

// "2.5" is a size, "1.5x" a factor on the present one.
double sizeFrom(std::wstring_view value, double present) {
  // takeNumber moves value on behind the number, so that the "x" can be looked for at its front.
  // With 2 present, "1.5x" gives 3 and "1.5" gives 1.5; a zero, negative or missing number keeps
  // 2.
  std::optional<double> number = takeNumber(value);
  if (!number || *number <= 0.0) return present;
  return value.starts_with(L'x') ? present * *number : *number;
}

}  // namespace

// Codes that know their own length set the position and continue; the rest takes one character and
// reaches the increment at the end. Plain characters go to show one by one, which compares each
// with a blank to find places to break.
void MTextLayout::interpret(std::wstring_view contents) {
  for (std::size_t at = 0; at < contents.size();) {
    switch (contents[at]) {
      case L'\\':
        at = interpretCode(contents, at + 1);
        continue;
      case L'\n':
        endParagraph();
        break;
      case L'\t':
        toNextTab();
        break;
      case L'{':
        m_outerFormats.push_back(m_format);
        // Characters behind the brace need a piece of their own, since a piece keeps the format it
        // was opened with.
        m_isPieceOpen = false;
        break;
      case L'}':
        // A closing brace without an opening one changes no format and shows nothing.
        if (!m_outerFormats.empty()) {
          m_format = std::move(m_outerFormats.back());
          m_outerFormats.pop_back();
        }
        m_isPieceOpen = false;
        break;
      case L'%': {
        if (contents.substr(at).starts_with(L"%<")) {  // a field shows what stands between its marks
          std::size_t end = contents.find(L">%", at + 2), inner = contents.find(L"%<", at + 2);
          // Only an innermost field counts: a second "%<" before the ">%", or no ">%" at all,
          // leaves the "%" as text. The contents go straight to show, so backslashes in them are
          // not read as codes.
          if (end != contents.npos && end < inner) {
            for (wchar_t c : contents.substr(at + 2, end - at - 2)) show({&c, 1});
            at = end + 2;
            continue;
          }
        } else if (TextCode code = textCodeAt(contents, at); code.length > 0) {
          // The code stays in the piece as written and only the width follows what it shows: "%%c"
          // adds three characters but one cell.
          show(contents.substr(at, code.length), code.shown);
          at += code.length;
          continue;
        }
        show(L"%");
        break;
      }
      default:
        show(contents.substr(at, 1));
    }
    ++at;
  }
}

// At the letter behind the backslash; answers where the text goes on.
std::size_t MTextLayout::interpretCode(std::wstring_view contents, std::size_t at) {
  if (at >= contents.size()) return at;  // a backslash at the very end shows nothing
  constexpr std::wstring_view kWithValue = L"ACFHQTWcfp";
  wchar_t letter = contents[at];
  const bool hasValue = kWithValue.find(letter) != kWithValue.npos;
  // A code that lacks its ";" is not applied and ends up behind the switch, so a last "\H2.5"
  // shows as it stands.
  if (const std::size_t end = hasValue ? contents.find(L';', at) : contents.npos; end != contents.npos) {
    std::wstring_view value = contents.substr(at + 1, end - at - 1);
    letter == L'p' ? setParagraph(value) : setFormat(letter, value);
    m_isPieceOpen = false;
    return end + 1;
  }
  switch (letter) {
    case L'\\':
    case L'{':
    case L'}':
      show(contents.substr(at, 1));
      return at + 1;
    case L'P':
      endParagraph();
      return at + 1;
    case L'S':
      return interpretStack(contents, at + 1);
    case L'U':
      // The position goes back to the backslash, where the code begins. Without four hex digits
      // "\U" is shown as text.
      if (const CodedLetter code = codedLetterAt(contents, at - 1); code.length > 0) {
        show({&code.letter, 1});
        return at - 1 + code.length;
      }
      break;
    case L'~':
      // A hard blank only moves m_x: no character is added and no break is noted, so the line
      // cannot part here. Closing the piece makes the next letters start at the new place.
      m_x += cellWidth();
      m_isPieceOpen = false;
      return at + 1;
    case L'L':
    case L'l':
    case L'O':
    case L'o':
      (letter == L'L' || letter == L'l' ? m_format.isUnderlined : m_format.isOverlined) = letter < L'a';
      m_isPieceOpen = false;
      return at + 1;
    case L'K':
    case L'k':
    case L'N':
      return at + 1;
  }
  show(L"\\");
  show(contents.substr(at, 1));
  return at + 1;
}

void MTextLayout::setFormat(wchar_t letter, std::wstring_view value) {
  std::wstring_view rest = value;
  switch (letter) {
    case L'A':
      // The cast cuts decimals off, so "1.9" gives 1; a missing number gives 0.
      m_format.stackAlignment = static_cast<int>(std::clamp(takeNumber(rest).value_or(0.0), 0.0, 2.0));
      break;
    case L'C':
      if (std::optional<double> index = takeNumber(rest); index && *index >= 0.0 && *index <= 256.0)
        m_format.color = KyCmEntityColor(KyCmColor::fromIndex(static_cast<std::uint16_t>(*index)).color());
      break;
    case L'c':  // a true colour, red in the low byte
      if (std::optional<double> rgb = takeNumber(rest); rgb && *rgb >= 0.0 && *rgb <= 0xFFFFFF) {
        // For example 16711680 is 0xFF0000 and gives red 0, green 0, blue 255.
        auto packed = static_cast<std::uint32_t>(*rgb);
        m_format.color = KyCmEntityColor(KyCmColor::fromRgb(packed & 0xFF, packed >> 8 & 0xFF, packed >> 16).color());
      }
      break;
    case L'F':
    case L'f':
      setFont(letter == L'F', value);
      break;
    case L'H':
      m_format.height = sizeFrom(value, m_format.height);
      break;
    case L'W':
      m_format.widthFactor = sizeFrom(value, m_format.widthFactor);
      break;
    case L'T':
      m_format.tracking = sizeFrom(value, m_format.tracking);
      break;
    case L'Q':
      m_format.oblique = takeNumber(rest).value_or(0.0) * kDegree;
      break;
  }
}

// "file,big" or "face|b0|i0|c0|p0"
void MTextLayout::setFont(bool isFile, std::wstring_view value) {
  std::size_t bar = value.find(L'|');
  std::wstring_view name = value.substr(0, bar);
  m_format.isBold = value.find(L"|b1") != value.npos;
  m_format.isItalic = value.find(L"|i1") != value.npos;
  m_format.fontName.clear();
  m_format.bigFontName.clear();
  m_format.typeface.clear();
  if (!isFile) {
    m_format.typeface = KyString(name);
    return;
  }
  std::size_t comma = name.find(L',');
  m_format.fontName = KyString(name.substr(0, comma));
  if (comma != name.npos) m_format.bigFontName = KyString(name.substr(comma + 1));
}

// "i" first-line indent, "l" indent, "t" tab stops, "q" alignment, "s" spacing; from the first code with an "x" in
// front on in letter heights.
void MTextLayout::setParagraph(std::wstring_view value) {
  // The unit stays for later paragraph codes too. The "x" itself and commas match no letter in the
  // loop and are passed over.
  if (value.starts_with(L'x')) m_indentUnit = m_textHeight;
  while (!value.empty()) {
    wchar_t letter = value.front();
    value.remove_prefix(1);
    if (letter == L'i') m_paragraph.firstIndent = m_indentUnit * takeNumber(value).value_or(0.0);
    if (letter == L'l') m_paragraph.indent = m_indentUnit * takeNumber(value).value_or(0.0);
    if (letter == L't') {
      // New stops replace the old ones. With a text height of 2.5, "xt4,8" sets 10 and 20.
      m_paragraph.tabs.clear();
      while (std::optional<double> stop = takeNumber(value)) {
        m_paragraph.tabs.push_back(m_indentUnit * *stop);
        if (value.starts_with(L',')) value.remove_prefix(1);
      }
    }
    if ((letter == L'q' || letter == L's') && !value.empty()) {
      wchar_t kind = value.front();
      value.remove_prefix(1);
      if (letter == L'q') m_paragraph.alignment = kind;
      // "s*" keeps the present spacing; otherwise the number behind the kind counts, so "sm1.5"
      // gives 1.5, and less than 0.25 becomes 0.25.
      if (letter == L's' && kind != L'*') m_paragraph.spacing = std::max(takeNumber(value).value_or(1.0), 0.25);
    }
  }
  // The first-line indent can still take effect while the line has no pieces; later it waits for
  // the next paragraph.
  if (m_pieces.size() == m_line.firstPiece) m_x = lineStart(true);
}
