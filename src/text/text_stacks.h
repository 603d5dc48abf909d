// The stacked fractions of a paragraph text, in order of appearance.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/host/runtime/ky_string.h"

class MsTextStackTable {
 public:
  enum class Kind : std::uint8_t { Bar = 0, Diagonal = 1, NoBar = 2 };      // "/", "#", "^"
  enum class Alignment : std::uint8_t { Bottom = 0, Center = 1, Top = 2 };  // of the line around it
  enum class Separators : std::uint8_t { V7, V8 };                          // V8 also takes "~"
  struct Stack {
    Kind kind = Kind::Bar;
    Alignment alignment = Alignment::Bottom;
    bool hasNumerator = false;
    bool hasDenominator = false;
  };

  void parse(const KyString& contents, Separators separators);

  const std::vector<Stack>& stacks() const { return m_stacks; }
  bool hasKind(Kind kind) const;
  Alignment getAlignment(std::size_t index) const;  // past the end: centre

  Stack takeNext();  // of those that show any text

 private:
  std::vector<Stack> m_stacks;
  std::size_t m_next = 0;
};
