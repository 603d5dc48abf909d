// The pattern between two lines of a multiline, or over its whole width.
#pragma once

#include "v7/fills/patterned_hatch.h"

class MsV7MLinePattern final : public MsV7PatternedHatch {
 public:
  // Line numbers in stored order; twice the same is the whole width.
  MsV7MLinePattern(std::size_t firstLine, std::size_t secondLine) : m_firstLine(firstLine), m_secondLine(secondLine) {}

 protected:
  [[nodiscard]] Status collectLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const override;

 private:
  std::size_t m_firstLine;
  std::size_t m_secondLine;
};
