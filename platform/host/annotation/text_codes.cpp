/*
 * Finds the codes inside texts and measures texts by what they show. textCodeAt tells how many
 * characters a code takes and shows; codedLetterAt reads the number in such a stretch, and
 * hostShownCharacters adds up the shown characters for the width that KyGiTextStyle::extents
 * gives. textStackAt works by itself and splits a fraction into its halves.
 */
#include "platform/host/annotation/text_codes.h"

#include <optional>

#include "platform/host/runtime/gi.h"

namespace {

bool isHexDigit(wchar_t character) {
  return (character >= L'0' && character <= L'9') || (character >= L'a' && character <= L'f') ||
         (character >= L'A' && character <= L'F');
}

}  // namespace

TextCode textCodeAt(std::wstring_view text, std::size_t at) {
  auto allOf = [&](std::size_t from, std::size_t count, auto test) {
    return text.size() >= from + count && std::all_of(text.begin() + from, text.begin() + from + count, test);
  };
  auto isDigit = [](wchar_t c) { return c >= L'0' && c <= L'9'; };
  std::wstring_view rest = text.substr(at);
  if (rest.starts_with(L"%<") || rest.starts_with(L">%")) return {2, 0};
  if (rest.starts_with(L"\\U+") && allOf(at + 3, 4, isHexDigit)) return {7, 1};
  if (!rest.starts_with(L"%%") || rest.size() < 3) return {};
  if (allOf(at + 2, 3, isDigit)) return {5, 1};
  constexpr std::wstring_view kSwitches = L"uUoO";
  constexpr std::wstring_view kSymbols = L"cCdDpP%";
  if (kSwitches.find(rest[2]) != kSwitches.npos) return {3, 0};
  if (kSymbols.find(rest[2]) != kSymbols.npos) return {3, 1};
  return {};
}

namespace {

std::optional<char16_t> numberOfCode(std::wstring_view code) {
  // The length alone tells the kinds apart: textCodeAt gives 5 only for codes like "%%178" and 7
  // only for those like "\U+00B2", which both yield 178. Other input could make std::stoul throw.
  if (code.size() != 5 && code.size() != 7) return std::nullopt;
  const bool isDecimal = code.size() == 5;
  return static_cast<char16_t>(std::stoul(std::wstring(code.substr(isDecimal ? 2 : 3)), nullptr, isDecimal ? 10 : 16));
}

}  // namespace

CodedLetter codedLetterAt(std::wstring_view text, std::size_t at) {
  const std::size_t length = textCodeAt(text, at).length;
  const std::optional<char16_t> unit = numberOfCode(text.substr(at, length));
  if (!unit) return {};
  const std::wstring_view rest = text.substr(at + length);
  if (const std::optional<char16_t> next = numberOfCode(rest.substr(0, textCodeAt(rest, 0).length))) {
    // Two units join to one character only as a surrogate pair. Three decimal digits end at 999,
    // far below surrogates, so both codes are then seven long and 2 * length is 14.
    const KyString pair = KyString::fromUtf16(std::u16string{*unit, *next});
    if (pair.length() == 1) return {2 * length, pair[0]};
  }
  return {length, static_cast<wchar_t>(*unit)};
}

TextStack textStackAt(std::wstring_view contents, std::size_t at) {
  constexpr std::wstring_view kSeparators = L"#/^~";
  TextStack stack;
  std::size_t rank = kSeparators.npos, split = 0;
  for (; at < contents.size() && contents[at] != L';'; ++at) {
    if (contents[at] == L'\\' && at + 1 < contents.size()) {
      ++at;
    } else if (std::size_t found = kSeparators.find(contents[at]); found < rank) {
      // A lower rank wins and an equal one changes nothing: in "1^2/3" the "/" displaces the "^",
      // which gives "1^2" over "3".
      rank = found;
      split = stack.numerator.size();
    }
    stack.numerator += contents[at];
  }
  stack.end = at + 1;
  if (rank == kSeparators.npos) return stack;
  stack.separator = kSeparators[rank];
  // The numerator still holds the whole text with its separator, so the denominator has to be
  // copied before the erase.
  stack.denominator = stack.numerator.substr(split + 1);
  stack.numerator.erase(split);
  return stack;
}

std::size_t hostShownCharacters(std::wstring_view text) {
  std::size_t shown = 0;
  for (std::size_t at = 0; at < text.size();) {
    // Most texts have no codes: only these three characters can begin one.
    TextCode code;
    if (wchar_t c = text[at]; c == L'%' || c == L'\\' || c == L'>') code = textCodeAt(text, at);
    at += code.length ? code.length : 1;
    shown += code.length ? code.shown : 1;
  }
  return shown;
}

KyGePoint2d KyGiTextStyle::extents(const KyString& text, bool, int length, bool raw) const {
  std::wstring_view measured = text.view().substr(0, length < 0 ? text.length() : static_cast<std::size_t>(length));
  // "%%c50" counts as five characters when raw and as three otherwise.
  std::size_t characters = raw ? measured.size() : hostShownCharacters(measured);
  return {hostTextWidth(characters, m_textSize, m_xScale, m_trackingPercent), m_textSize};
}
