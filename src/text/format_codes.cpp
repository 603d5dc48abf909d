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

}  // namespace

KyString applyUnderlineOverlineCodes(const KyString& text, bool underlined, bool overlined) {
  if (!underlined && !overlined) return text;
  KyString codes;
  if (underlined) codes += L"%%u";
  if (overlined) codes += L"%%o";
  return codes + text + codes;
}

MsPlainText convertDwgFormatCodes(const KyString& text) {
  MsPlainText plain{text};
  if (!text.contains(L"%")) return plain;  // every code has one
  const auto remove = [&](const wchar_t* code) {
    bool found = false;
    // Again from the start: what is left can be a code in its turn.
    for (std::size_t at; (at = plain.text.find(code)) != KyString::npos; found = true) {
      plain.text.erase(at, KyString(code).length());
    }
    return found;
  };
  plain.isUnderlined = remove(L"%%u");
  plain.isUnderlined |= remove(L"%%U");
  plain.isOverlined = remove(L"%%o");
  plain.isOverlined |= remove(L"%%O");
  remove(L"%<");
  remove(L">%");
  return plain;
}

bool isLinedInPart(const KyString& text) {
  if (!text.contains(L"%%")) return false;
  bool isUnderlined = false, isOverlined = false;
  std::optional<std::pair<bool, bool>> first;
  for (std::size_t at = 0; at < text.length();) {
    const std::size_t length = text[at] == L'%' ? std::max<std::size_t>(textCodeAt(text, at).length, 1) : 1;
    const KyString code = text.mid(at, length).toLower();
    at += length;
    if (code == L"%%u") {
      isUnderlined = !isUnderlined;
    } else if (code == L"%%o") {
      isOverlined = !isOverlined;
    } else if (first.value_or(std::pair{isUnderlined, isOverlined}) != std::pair{isUnderlined, isOverlined}) {
      return true;
    } else {
      first = {isUnderlined, isOverlined};
    }
  }
  return false;
}

KyString convertUnicodeCodes(const KyString& text) {
  if (!text.contains(L"\\U+")) return text;
  KyString letters;
  for (std::size_t at = 0; at < text.length();) {
    const std::size_t length = text[at] == L'\\' ? textCodeAt(text, at).length : 0;
    letters += length ? static_cast<wchar_t>(std::stoul(text.mid(at + 3, 4).str(), nullptr, 16)) : text[at];
    at += length ? length : 1;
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
  if (contents.endsWith(L"%") && text.startsWith(L"<")) contents += kApart;
  KyString escaped = withBackslashes(text, kCodeLetters);
  escaped.replace(L"%<", KyString(L"%") + kApart + L"<");
  contents += escaped;
}

KyString escapeStackText(const KyString& text) {
  KyString escaped = withBackslashes(text, L"\\{};/#^");
  escaped.replace(L"%<", L"%\\<");
  return escaped;
}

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
  const KyString escaped = escapeMTextContents(convertUnicodeCodes(text));
  KyString contents;
  bool isUnderlined = false, isOverlined = false;
  for (std::size_t at = 0; at < escaped.length();) {
    const std::size_t length = escaped[at] == L'%' ? std::max<std::size_t>(textCodeAt(escaped, at).length, 1) : 1;
    const std::wstring_view code = escaped.view().substr(at, length);
    if (code == L"%%u" || code == L"%%U") {
      contents += std::exchange(isUnderlined, !isUnderlined) ? L"\\l" : L"\\L";
    } else if (code == L"%%o" || code == L"%%O") {
      contents += std::exchange(isOverlined, !isOverlined) ? L"\\o" : L"\\O";
    } else if (code == L"%<") {  // the value of a field has no codes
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
