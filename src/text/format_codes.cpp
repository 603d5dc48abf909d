#include "text/format_codes.h"

#include <vector>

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

KyString breakCodesToDwg(std::span<const MsTextBreak> breaks) {
  KyString text;
  for (MsTextBreak code : breaks) {
    if (code == MsTextBreak::Tab) text += L'\t';
    if (code == MsTextBreak::Paragraph) text += L"\\P";
  }
  return text;
}

KyString doubleBackslashes(const KyString& text) {
  KyString doubled = text;
  doubled.replace(L"\\", L"\\\\");
  return doubled;
}

KyString escapeMTextContents(const KyString& text) {
  if (text.findAnyOf(L"\\{}") == KyString::npos) return text;
  KyString escaped;
  std::size_t at = 0;
  const auto escapeUntil = [&](std::size_t end) {
    for (; at < end; ++at) {
      if (text[at] == L'\\' || text[at] == L'{' || text[at] == L'}') escaped += L'\\';
      escaped += text[at];
    }
  };
  for (const Range& field : findFields(text)) {
    escapeUntil(field.start);
    escaped += text.view().substr(at, field.end - at);
    at = field.end;
  }
  escapeUntil(text.length());
  return escaped;
}
