// Wide text. One character is one code point of 4 bytes here; files hold UTF-16 or a code page.
#pragma once

#include <algorithm>
#include <compare>
#include <cstdarg>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

class KyString {
 public:
  static constexpr std::size_t npos = std::wstring::npos;

  KyString() = default;
  KyString(const wchar_t* text) : m_text(text ? text : L"") {}
  KyString(std::wstring text) : m_text(std::move(text)) {}
  explicit KyString(std::wstring_view text) : m_text(text) {}
  KyString(std::size_t count, wchar_t character) : m_text(count, character) {}

  static KyString fromUtf8(std::string_view bytes);  // invalid bytes become U+FFFD
  static KyString fromUtf16(std::u16string_view units);
  static KyString fromAnsi(std::string_view bytes);  // process page, see setAnsiPage
  std::string toUtf8() const;
  std::u16string toUtf16() const;
  std::string toAnsi() const;  // what does not fit becomes "?"

  const wchar_t* c_str() const { return m_text.c_str(); }
  const std::wstring& str() const { return m_text; }
  std::wstring_view view() const { return m_text; }
  operator std::wstring_view() const { return m_text; }

  std::size_t length() const { return m_text.size(); }
  bool isEmpty() const { return m_text.empty(); }
  void clear() { m_text.clear(); }
  wchar_t operator[](std::size_t index) const { return m_text[index]; }
  wchar_t& operator[](std::size_t index) { return m_text[index]; }
  auto begin() const { return m_text.begin(); }
  auto end() const { return m_text.end(); }

  std::size_t find(std::wstring_view what, std::size_t from = 0) const { return m_text.find(what, from); }
  std::size_t findLast(std::wstring_view what) const { return m_text.rfind(what); }
  std::size_t findAnyOf(std::wstring_view characters, std::size_t from = 0) const {
    return m_text.find_first_of(characters, from);
  }
  bool contains(std::wstring_view what) const { return find(what) != npos; }
  bool startsWith(std::wstring_view what) const { return view().starts_with(what); }
  bool endsWith(std::wstring_view what) const { return view().ends_with(what); }

  KyString left(std::size_t count) const { return KyString(view().substr(0, count)); }
  KyString right(std::size_t count) const { return KyString(view().substr(length() - std::min(count, length()))); }
  KyString mid(std::size_t from, std::size_t count = npos) const {
    return from >= length() ? KyString() : KyString(view().substr(from, count));
  }

  KyString& append(std::wstring_view text) {
    m_text.append(text);
    return *this;
  }
  KyString& operator+=(std::wstring_view text) { return append(text); }
  KyString& operator+=(wchar_t character) {
    m_text.push_back(character);
    return *this;
  }
  friend KyString operator+(KyString left, std::wstring_view right) {
    left.append(right);
    return left;
  }
  friend KyString operator+(const wchar_t* left, const KyString& right) { return KyString(left) += right.view(); }

  std::size_t replace(std::wstring_view what, std::wstring_view by);  // -> number of replacements
  void erase(std::size_t from, std::size_t count = npos) { m_text.erase(from, count); }
  void insert(std::size_t at, std::wstring_view text) { m_text.insert(at, text); }
  KyString trimmed() const;  // blanks, tabs and line ends at both ends

  int compare(std::wstring_view other) const;        // ordinal: -1, 0, 1
  int compareNoCase(std::wstring_view other) const;  // folded character by character, independent of the locale
  bool equalsNoCase(std::wstring_view other) const { return compareNoCase(other) == 0; }
  KyString toLower() const;
  KyString toUpper() const;

  // "%d", "%03d", "%x", "%s" (wide text), "%f", "%.2f" ... with a full stop in numbers whatever the locale.
  KyString& format(const wchar_t* pattern, ...);
  static KyString vformat(const wchar_t* pattern, std::va_list arguments);

  // Kind 2 answers all ones when there is no digit or something follows the digits, every other kind 0.
  std::uint32_t asUDeci(int errorKind = 0) const;
  std::int32_t asDeci(int errorKind = 0) const;

  friend bool operator==(const KyString& a, const KyString& b) { return a.m_text == b.m_text; }
  friend bool operator==(const KyString& a, const wchar_t* b) { return a.m_text == b; }
  friend auto operator<=>(const KyString& a, const KyString& b) { return a.m_text <=> b.m_text; }

 private:
  std::wstring m_text;
};

// The lower-case letter, the same in every locale. Names are hashed and compared through it on every element's way.
wchar_t foldCase(wchar_t character);
bool isAlphabetic(wchar_t character);  // a letter of any script

template <>
struct std::hash<KyString> {
  std::size_t operator()(const KyString& text) const noexcept { return std::hash<std::wstring>()(text.str()); }
};

// Hash and equality for maps whose keys compare without regard to case.
struct KyStringNoCaseHash {
  std::size_t operator()(const KyString& text) const noexcept;
};
struct KyStringNoCaseEqual {
  bool operator()(const KyString& a, const KyString& b) const noexcept { return a.equalsNoCase(b); }
};
