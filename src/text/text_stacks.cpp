#include "text/text_stacks.h"

#include <algorithm>

#include "platform/host/annotation/text_codes.h"

void MsTextStackTable::parse(const KyString& contents, Separators separators) {
  *this = {};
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
      const TextStack text = textStackAt(contents, at + 1);
      Stack stack{.alignment = alignment,
                  .hasNumerator = text.separator && !text.numerator.empty(),
                  .hasDenominator = !text.denominator.empty()};
      if (text.separator == L'#') stack.kind = Kind::Diagonal;
      if (text.separator == L'^' || (text.separator == L'~' && separators == Separators::V8)) stack.kind = Kind::NoBar;
      m_stacks.push_back(stack);
      at = text.end - 1;
    }
  }
}

MsTextStackTable::Stack MsTextStackTable::takeNext() {
  while (m_next < m_stacks.size()) {
    if (const Stack& stack = m_stacks[m_next++]; stack.hasNumerator || stack.hasDenominator) return stack;
  }
  return {.kind = Kind::Diagonal, .alignment = Alignment::Center};
}

bool MsTextStackTable::hasKind(Kind kind) const {
  return std::any_of(m_stacks.begin(), m_stacks.end(), [=](const Stack& stack) { return stack.kind == kind; });
}

MsTextStackTable::Alignment MsTextStackTable::getAlignment(std::size_t index) const {
  return index < m_stacks.size() ? m_stacks[index].alignment : Alignment::Center;
}
