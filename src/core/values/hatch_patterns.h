// Hatch patterns and the host's pattern files.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

struct MsHatchPatternLine {
  double angle = 0.0;  // degrees
  double baseX = 0.0;
  double baseY = 0.0;
  double offsetX = 0.0;        // along the line
  double offsetY = 0.0;        // to the next line
  std::vector<double> dashes;  // negative for gaps
};

struct MsHatchPattern {
  KyString name;
  std::vector<MsHatchPatternLine> lines;
};

using MsHatchPatterns = std::vector<MsHatchPattern>;

// Fills an empty list from the host's pattern file; without one it stays empty.
void loadPatFile(MsHatchPatterns& patterns);
void parsePatFile(std::span<const std::uint8_t> bytes, MsHatchPatterns& patterns);  // appends

// Writes the pattern as a file of its own beside the host's. When its name stands for another pattern there, it gets a
// number.
[[nodiscard]] Status writePatFile(MsHatchPattern& pattern);

KyString formatPatNumber(double value, bool leadingComma = true);
bool isSamePatternLine(const MsHatchPatternLine& a, const MsHatchPatternLine& b);
