/*
 * Reads and writes text made of bracketed sections with key=value lines, and holds it as a sorted
 * map of sections, each a sorted map of keys. Parsing runs once through the text and remembers the
 * section it is in. Writing walks the maps, so a file comes out in sorted order and not in the
 * order in which it was read.
 */
#include "api/settings/ini_file.h"

#include "platform/system/code_pages.h"
#include "platform/system/files.h"

namespace {

constexpr std::wstring_view kLineEnd = L"\r\n";

// A line end inside a name or a value would come back as other keys and sections.
void appendOneLine(KyString& text, const KyString& part) {
  for (wchar_t character : part) text += character == L'\r' || character == L'\n' ? L' ' : character;
}

// The text between the first "[" and the first "]"; without "[" from the start of the line.
KyString sectionName(const KyString& line) {
  std::size_t open = line.find(L"[");
  std::size_t start = open == KyString::npos ? 0 : open + 1;
  std::size_t close = line.find(L"]");
  // "[a]" gives "a" and "a]" gives "a" too, but in "]a[b]" the first "]" stands before the start,
  // which gives no name.
  return close == KyString::npos || close < start ? KyString() : line.mid(start, close - start);
}

}  // namespace

bool IniFile::read(const KyString& path) {
  Bytes bytes;
  if (!readWholeFile(path, bytes)) return false;
  parse(textFileToWide(bytes));
  return true;
}

void IniFile::parse(const KyString& text) {
  KyString current;
  for (std::size_t start = 0; start < text.length();) {
    // The last line may lack a line end: the search then fails, and its result is cut down to the
    // length of the text.
    std::size_t end = std::min(text.find(kLineEnd, start), text.length());
    KyString line = text.mid(start, end - start).trimmed();
    start = end + kLineEnd.size();

    if (std::size_t equals = line.find(L"="); equals != KyString::npos) {
      // The first "=" divides the line, so "a=b=c" is key "a" with value "b=c". A line that begins
      // with "=" is dropped, and keys ahead of any header go under the empty section name.
      if (equals > 0) m_sections[current][line.left(equals)] = line.mid(equals + 1);
    } else if (KyString name = sectionName(line); !name.isEmpty()) {
      // A header starts its section afresh: keys from an earlier section of that name are lost.
      m_sections[name].clear();
      current = name;
    }
  }
}

bool IniFile::write(const KyString& path) const {
  KyString text;
  for (const auto& [name, section] : m_sections) {
    text += L'[';
    appendOneLine(text, name);
    text += L"]\r\n";
    for (const auto& [key, value] : section) {
      appendOneLine(text, key);
      text += L'=';
      appendOneLine(text, value);
      text += kLineEnd;
    }
  }

  // The byte order mark of UTF-16 with the low byte first, the order in which the loop writes each
  // unit.
  Bytes bytes{0xFF, 0xFE};
  for (char16_t unit : text.toUtf16()) {
    bytes.push_back(static_cast<std::uint8_t>(unit));
    bytes.push_back(static_cast<std::uint8_t>(unit >> 8));
  }
  return writeWholeFile(path, bytes);
}

bool IniFile::getString(const KyString& section, const KyString& key, KyString& value) const {
  value.clear();
  auto keys = m_sections.find(section);
  if (keys == m_sections.end()) return false;
  auto found = keys->second.find(key);
  if (found == keys->second.end()) return false;
  value = found->second;
  return true;
}

bool IniFile::getInt(const KyString& section, const KyString& key, int defaultValue, int& value) const {
  KyString text;
  bool found = getString(section, key, text);
  value = found ? leadingInteger(text) : defaultValue;
  return found;
}

void IniFile::setString(const KyString& section, const KyString& key, const KyString& value) {
  if (!section.isEmpty() && !key.isEmpty()) m_sections[section][key] = value;
}
