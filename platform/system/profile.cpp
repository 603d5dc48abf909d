/*
 * Reads sections and values out of INI-style settings files. profileSection loads the whole file,
 * skips to the first matching heading and collects tidied lines up to the next one. profileString
 * searches those lines, so each value asked for reads the file again.
 */
#include "platform/system/profile.h"

#include "platform/system/code_pages.h"
#include "platform/system/files.h"

namespace {

constexpr std::size_t kLongestValue = 41;

KyString takeLine(std::wstring_view& text) {
  std::size_t end = std::min(text.find(L'\n'), text.size());
  KyString line = KyString(text.substr(0, end)).trimmed();
  text.remove_prefix(std::min(end + 1, text.size()));
  return line;
}

bool isHeading(const KyString& line) { return line.startsWith(L"["); }

bool isHeadingOf(const KyString& line, const KyString& section) {
  std::size_t end = line.find(L"]");
  // Text after the bracket does not count: "[ Colors ] x" is the heading of "colors".
  return isHeading(line) && end != KyString::npos && line.mid(1, end - 1).trimmed().equalsNoCase(section);
}

KyString withoutBlanksAroundEqualSign(const KyString& line) {
  // The first "=" divides the line and later ones belong to the value: "a = b = c" becomes "a=b =
  // c".
  std::size_t at = line.find(L"=");
  return at == KyString::npos ? line : line.left(at).trimmed() + L"=" + line.mid(at + 1).trimmed();
}

KyString withoutQuotes(const KyString& value) {
  // A lone quote is not a pair, hence the length test.
  bool quoted = value.length() >= 2 && (value[0] == L'"' || value[0] == L'\'') && value[value.length() - 1] == value[0];
  return quoted ? value.mid(1, value.length() - 2) : value;
}

}  // namespace

std::vector<KyString> profileSection(const KyString& path, const KyString& section) {
  std::vector<KyString> lines;
  Bytes bytes;
  if (!readWholeFile(path, bytes)) return lines;
  KyString text = textFileToWide(bytes);
  std::wstring_view rest = text;
  while (!rest.empty() && !isHeadingOf(takeLine(rest), section)) continue;
  while (!rest.empty()) {
    KyString line = takeLine(rest);
    if (isHeading(line)) break;
    if (!line.isEmpty() && line[0] != L';') lines.push_back(withoutBlanksAroundEqualSign(line));
  }
  return lines;
}

KyString profileString(const KyString& path, const KyString& section, const KyString& key) {
  for (const KyString& line : profileSection(path, section)) {
    std::size_t at = line.find(L"=");
    if (at != KyString::npos && line.left(at).equalsNoCase(key))
      return withoutQuotes(line.mid(at + 1)).left(kLongestValue);
  }
  return KyString();
}
