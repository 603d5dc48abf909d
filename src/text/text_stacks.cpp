#include "text/text_stacks.h"

#include <algorithm>

void MsTextStackTable::parse(const KyString& contents, Separators separators) {
  *this = {};
  const std::wstring_view ends = separators == Separators::V7 ? L"/#^;" : L"/#^~;";
  Alignment alignment = Alignment::Bottom;
  for (std::size_t at = 0; at + 1 < contents.length(); ++at) {
    if (contents[at] != L'\\') continue;
    const wchar_t code = contents[++at];
    if (code == L'A') {
      const std::size_t end = std::min(contents.str().find_first_not_of(L"0123456789", at + 1), contents.length());
      const std::wstring_view number = contents.view().substr(at + 1, end - at - 1);
      alignment = number == L"1" ? Alignment::Center : number == L"2" ? Alignment::Top : Alignment::Bottom;
      at = end - 1;
    } else if (code == L'S') {
      const std::size_t start = at + 1;
      const std::size_t separator = std::min(contents.findAnyOf(ends, start), contents.length());
      Stack stack{.alignment = alignment, .hasNumerator = separator > start};
      at = separator;
      if (separator < contents.length() && contents[separator] != L';') {
        if (contents[separator] == L'#') stack.kind = Kind::Diagonal;
        if (contents[separator] == L'^' || contents[separator] == L'~') stack.kind = Kind::NoBar;
        at = std::min(contents.find(L";", separator), contents.length());
        stack.hasDenominator = at > separator + 1;
      }
      m_stacks.push_back(stack);
    }
  }
}

bool MsTextStackTable::hasKind(Kind kind) const {
  return std::any_of(m_stacks.begin(), m_stacks.end(), [=](const Stack& stack) { return stack.kind == kind; });
}

MsTextStackTable::Kind MsTextStackTable::getKind(std::size_t index) const {
  return index < m_stacks.size() ? m_stacks[index].kind : Kind::Diagonal;
}

MsTextStackTable::Alignment MsTextStackTable::getAlignment(std::size_t index) const {
  return index < m_stacks.size() ? m_stacks[index].alignment : Alignment::Center;
}
