#include "platform/host/runtime/ky_string.h"

#include <wctype.h>

#include <cstdarg>
#include <cstdio>
#include <optional>

#include "platform/host/runtime/utf8.h"
#include "platform/system/code_pages.h"

namespace {

constexpr wchar_t kReplacement = 0xFFFD;

locale_t makeUtf8Locale() {
  const locale_t locale = newlocale(LC_ALL_MASK, "C.UTF-8", nullptr);
  if (!locale) throw std::bad_alloc();
  return locale;
}

}  // namespace

locale_t utf8Locale() {
  static const locale_t locale = makeUtf8Locale();
  return locale;
}

namespace {

// Lower-case letters of the first 65536 characters; asking the locale for each one costs ten times as much.
struct FoldTable {
  std::uint16_t lower[0x10000];
  FoldTable() {
    for (unsigned i = 0; i < 0x10000; ++i) lower[i] = static_cast<std::uint16_t>(towlower_l(i, utf8Locale()));
    lower[L'İ'] = L'İ';  // BİNA and BINA are two names
  }
  wchar_t fold(wchar_t character) const {
    auto code = static_cast<std::uint32_t>(character);
    return static_cast<wchar_t>(code < 0x10000 ? lower[code] : towlower_l(code, utf8Locale()));
  }
};

const FoldTable& foldTable() {
  static const FoldTable table;
  return table;
}

bool isSurrogate(std::uint32_t code) { return code >= 0xD800 && code < 0xE000; }

// One character from the front of `bytes`, which it shortens. Overlong forms, surrogates and cut sequences are invalid;
// an invalid sequence costs one byte.
wchar_t takeUtf8(std::string_view& bytes) {
  auto byte = [&](std::size_t i) { return static_cast<std::uint8_t>(bytes[i]); };
  std::uint8_t first = byte(0);
  std::size_t size = first < 0x80 ? 1 : first < 0xC2 ? 0 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : first < 0xF5 ? 4 : 0;
  std::uint32_t code = size < 2 ? first : first & (0x7F >> size);
  bool valid = size != 0 && size <= bytes.size();
  for (std::size_t i = 1; valid && i < size; ++i) {
    valid = (byte(i) & 0xC0) == 0x80;
    code = code << 6 | (byte(i) & 0x3F);
  }
  constexpr std::uint32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
  valid = valid && code >= kSmallest[size] && code <= 0x10FFFF && !isSurrogate(code);
  bytes.remove_prefix(valid ? size : 1);
  return valid ? static_cast<wchar_t>(code) : kReplacement;
}

}  // namespace

void appendUtf8(std::string& bytes, char32_t code) {
  if (code > 0x10FFFF || isSurrogate(code)) code = kReplacement;
  auto add = [&](std::uint32_t byte) { bytes.push_back(static_cast<char>(byte)); };
  if (code < 0x80) {
    add(code);
  } else if (code < 0x800) {
    add(0xC0 | code >> 6);
    add(0x80 | (code & 0x3F));
  } else if (code < 0x10000) {
    add(0xE0 | code >> 12);
    add(0x80 | (code >> 6 & 0x3F));
    add(0x80 | (code & 0x3F));
  } else {
    add(0xF0 | code >> 18);
    add(0x80 | (code >> 12 & 0x3F));
    add(0x80 | (code >> 6 & 0x3F));
    add(0x80 | (code & 0x3F));
  }
}

namespace {

struct FullStopLocale {  // numbers with a full stop, whatever the program's locale
  locale_t before = uselocale(utf8Locale());
  ~FullStopLocale() { uselocale(before); }
};

// The host's patterns mean wide text by "%s"; the C library's mean it by "%ls".
std::wstring toLibraryPattern(const wchar_t* pattern) {
  std::wstring result;
  for (const wchar_t* at = pattern; *at; ++at) {
    result += *at;
    if (*at != L'%') continue;
    while (at[1] && std::wcschr(L"-+ #0123456789.*", at[1])) result += *++at;
    if (at[1] == L's') result += L'l';
    if (at[1]) result += *++at;
  }
  return result;
}

}  // namespace

wchar_t foldCase(wchar_t character) { return foldTable().fold(character); }
bool isAlphabetic(wchar_t character) { return iswalpha_l(static_cast<wint_t>(character), utf8Locale()) != 0; }

std::size_t KyStringNoCaseHash::operator()(const KyString& text) const noexcept {
  const FoldTable& table = foldTable();
  std::uint64_t hash = 0xCBF29CE484222325u;
  for (wchar_t character : text.view())
    hash = (hash ^ static_cast<std::uint32_t>(table.fold(character))) * 0x100000001B3u;
  return hash ^ hash >> 32;
}

KyString KyString::fromUtf8(std::string_view bytes) {
  std::wstring text;
  text.reserve(bytes.size());
  while (!bytes.empty()) text.push_back(takeUtf8(bytes));
  return text;
}

std::string KyString::toUtf8() const {
  std::string bytes;
  bytes.reserve(m_text.size());
  for (wchar_t character : m_text) appendUtf8(bytes, static_cast<std::uint32_t>(character));
  return bytes;
}

// A lone half of a pair stays as it is, both ways, so that a file's text comes back unchanged.
KyString KyString::fromUtf16(std::u16string_view units) {
  std::wstring text;
  text.reserve(units.size());
  for (std::size_t i = 0; i < units.size(); ++i) {
    std::uint32_t code = units[i];
    bool pair =
        code >= 0xD800 && code < 0xDC00 && i + 1 < units.size() && units[i + 1] >= 0xDC00 && units[i + 1] < 0xE000;
    if (pair) code = 0x10000 + ((code - 0xD800) << 10) + (units[++i] - 0xDC00u);
    text.push_back(static_cast<wchar_t>(code));
  }
  return text;
}

std::u16string KyString::toUtf16() const {
  std::u16string units;
  units.reserve(m_text.size());
  for (wchar_t character : m_text) {
    auto code = static_cast<std::uint32_t>(character);
    if (code > 0x10FFFF) code = kReplacement;
    if (code >= 0x10000) units.push_back(static_cast<char16_t>(0xD7C0 + (code >> 10)));
    units.push_back(static_cast<char16_t>(code >= 0x10000 ? 0xDC00 + (code & 0x3FF) : code));
  }
  return units;
}

KyString KyString::fromAnsi(std::string_view bytes) { return bytesToWide(bytes); }
std::string KyString::toAnsi() const { return wideToBytes(m_text); }

std::size_t KyString::replace(std::wstring_view what, std::wstring_view by) {
  std::size_t at = what.empty() ? npos : find(what);
  if (at == npos) return 0;
  std::wstring result;
  std::size_t count = 0;
  std::size_t done = 0;
  for (; at != npos; at = find(what, done), ++count) {
    result.append(m_text, done, at - done).append(by);
    done = at + what.size();
  }
  m_text = result.append(m_text, done);
  return count;
}

KyString KyString::trimmed() const {
  constexpr wchar_t kBlanks[] = L" \t\r\n";
  std::size_t first = m_text.find_first_not_of(kBlanks);
  return first == npos ? KyString() : mid(first, m_text.find_last_not_of(kBlanks) + 1 - first);
}

int KyString::compare(std::wstring_view other) const {
  int order = view().compare(other);
  return (order > 0) - (order < 0);
}

int KyString::compareNoCase(std::wstring_view other) const {
  const FoldTable& table = foldTable();
  std::size_t common = std::min(length(), other.size());
  for (std::size_t i = 0; i < common; ++i) {
    if (m_text[i] == other[i]) continue;
    wchar_t a = table.fold(m_text[i]);
    wchar_t b = table.fold(other[i]);
    if (a != b) return a < b ? -1 : 1;
  }
  return (length() > other.size()) - (length() < other.size());
}

KyString KyString::toLower() const {
  KyString result = *this;
  for (wchar_t& character : result.m_text) character = foldCase(character);
  return result;
}

KyString KyString::toUpper() const {
  KyString result = *this;
  for (wchar_t& character : result.m_text)
    character = static_cast<wchar_t>(towupper_l(static_cast<wint_t>(character), utf8Locale()));
  return result;
}

KyString KyString::vformat(const wchar_t* pattern, std::va_list arguments) {
  std::wstring translated = toLibraryPattern(pattern);
  FullStopLocale scope;
  std::wstring text(256, L'\0');
  constexpr std::size_t kLongest = std::size_t{1} << 24;
  int size = -1;
  while (size < 0 && text.size() <= kLongest) {  // the library doesn't say how much room it wants
    std::va_list again;
    va_copy(again, arguments);
    size = std::vswprintf(text.data(), text.size(), translated.c_str(), again);
    va_end(again);
    if (size < 0) text.resize(text.size() * 4);
  }
  text.resize(static_cast<std::size_t>(std::max(size, 0)));
  return text;
}

KyString& KyString::format(const wchar_t* pattern, ...) {
  std::va_list arguments;
  va_start(arguments, pattern);
  KyString result = vformat(pattern, arguments);  // the arguments may point into this text
  va_end(arguments);
  return *this = std::move(result);
}

namespace {

std::optional<std::int64_t> parseInteger(std::wstring_view text) {
  std::size_t at = std::min(text.find_first_not_of(L' '), text.size());
  bool negative = at < text.size() && text[at] == L'-';
  if (at < text.size() && (text[at] == L'-' || text[at] == L'+')) ++at;
  if (at == text.size()) return std::nullopt;
  std::int64_t value = 0;
  for (; at < text.size(); ++at) {
    if (text[at] < L'0' || text[at] > L'9') return std::nullopt;
    value = value * 10 + (text[at] - L'0');
    if (value > 0xFFFFFFFF) return std::nullopt;
  }
  return negative ? -value : value;
}

}  // namespace

std::uint32_t KyString::asUDeci(int errorKind) const {
  std::optional<std::int64_t> value = parseInteger(m_text);
  return value ? static_cast<std::uint32_t>(*value) : errorKind == 2 ? ~0u : 0u;
}

std::int32_t KyString::asDeci(int errorKind) const { return static_cast<std::int32_t>(asUDeci(errorKind)); }
